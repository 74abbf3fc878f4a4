#pragma once

#include "core/channel/channel.h"

struct custom_effect_list_struct;

// Functions on a channel setup, for the sources of this folder and the editor.

// ---- Drivers. A channel is known by its driver and its number there, in files by its number in the whole setup

int vn_chnCountChannels(const _vn_Chns &setup);
int vn_chnFirstChannel(const _vn_Chns &setup, int driver);
_vn_ChnDof *vn_chnChannel(_vn_Chns &setup, int channel); // by its number in the whole setup; null: none

// These functions update the connections, too. False: there would be too many channels or drivers
bool vn_chnAddDriver(_vn_Chns &setup, _vn_ChnDrv driver);
bool vn_chnReplaceDriver(_vn_Chns &setup, int index, _vn_ChnDrv driver); // connections follow by name
void vn_chnRemoveDriver(_vn_Chns &setup, int index); // also removes the connections that use it

// False: a connection uses a channel that is an input in one of the drivers and an output in the other
bool vn_chnMayReplace(const _vn_Chns &setup, int index, const _vn_ChnDrv &driver);

std::string vn_chnDriverName(const _vn_Chns &setup, int driver); // "glove_2" if several drivers share a name
// For example "glove_2.thumb", with the driver's name cut to fit into `width` characters
std::string vn_chnLabel(const _vn_Chns &setup, int driver, int dof, int width);

// ---- Driver programs and their descriptions

// The folder that is searched first: the one that the user has chosen last, else that of the installed drivers
const std::string &vn_chnFolder();
void vn_chnSetFolder(const std::string &folder);     // searched before all other folders from now on
bool vn_chnIsFileName(const std::string &name);      // false if it could lead out of the folder
std::string vn_chnProgram(const _vn_ChnDrv &driver); // its path; in the first folder if no folder has it

// Reads the channels from the description file; a program with a dialog is run to describe them itself. Sets the folder
// where the driver was found, and keeps its name and settings. False: a message says why
bool vn_chnDescribe(_vn_ChnDrv *driver);
// The effect with the driver's dialog, or null
custom_effect_list_struct *vn_chnDialogEffect(const _vn_ChnDrv &driver);
void vn_chnReadErrors(_vn_ChnDrv *driver);    // reads the error messages, if there is a description file
void vn_chnReadDescription(_vn_ChnDrv *driver, FILE *file, bool quoted); // quoted: messages are in quotes

// ---- Connections

struct vn_ChnRef {
    int driver, dof; // dof -1: any channel
    bool operator==(const vn_ChnRef &) const = default;
};
using vn_ChnLeaf = const VN_ExpNopNode; // a channel, parameter or number in a formula

bool vn_chnIsChannel(vn_ChnLeaf *leaf);                         // false for null
bool vn_chnIsParameter(vn_ChnLeaf *leaf);                       // false for null
vn_ChnLeaf *vn_chnTarget(const channel_item_strct &connection); // null before the formula is parsed
bool vn_chnSameTarget(vn_ChnLeaf *a, vn_ChnLeaf *b);
bool vn_chnReads(const channel_item_strct &connection, vn_ChnRef channel); // driver -1: any driver
bool vn_chnUses(const channel_item_strct &connection, vn_ChnRef channel);  // reads or drives the channel
// Returns the connection that drives the target, or null
channel_item_strct *vn_chnFindConnection(_vn_Chns &setup, vn_ChnLeaf *target);

// Null: the formula has a fault; a message shows it
VN_Expression *vn_chnParse(const std::string &text);
void vn_chnValidate(_vn_Chns &setup); // updates `valid` of all connections
bool vn_chnAddConnection(_vn_Chns &setup, channel_item_strct connection); // false: its target is taken

bool vn_chnDrivesSetting(const channel_item_strct &connection); // whether it drives a render setting

// The node of the object that the connection drives; for a camera or spot its own node, not that of its interest. Null:
// the target is a channel or a setting, or the object is gone
__VN_GrafNode *vn_chnDrivenNode(const channel_item_strct &connection);
// One side of a formula in at most `width` characters. Long names lose their middle, since the end names the parameter
std::string vn_chnShortText(const vn_ChnFormula &formula, const expr_node *node, size_t width);

// The node of the camera or spot if `node` is its interest; else `node` itself
__VN_GrafNode *vn_chnMainNode(__VN_GrafNode *node);
bool vn_chnIsSelected(const __VN_GrafNode *node); // whether it or its interest is selected; false for null
// The selected objects. Parts that are selected with their branch don't count
std::vector<__VN_GrafNode *> vn_chnSelectedObjects();

// Reads or writes the formula as target = scale x source + offset. False: the formula has another form
bool vn_chnScaling(const channel_item_strct &connection, float *scale, float *offset);
bool vn_chnSetScaling(channel_item_strct *connection, float scale, float offset);

const char *vn_chnSceneName();     // of the current scene
void vn_chnReset(_vn_Chns &setup); // removes connections and all drivers but the mouse; keeps take settings

// ---- Files

std::string vn_chnSetupText(const _vn_Chns &setup); // the content of its file
// False: the former file is kept, and a message says why
bool vn_chnWriteSetup(const char *path, const _vn_Chns &setup);

// A file that can't be read leaves *setup as it was. withDescriptions: asks the installed drivers for their channels
// again
bool vn_chnReadSetup(const char *path, _vn_Chns *setup, bool withDescriptions);
