#pragma once

#include "core/channel/channel.h"

struct custom_effect_list_struct;

// What the files of this folder ask of a channel setup and change in it.

// ---- Drivers. A channel is known by its driver and its number there, in files by one number through all drivers

int vn_chnCountChannels(const _vn_Chns &setup);
int vn_chnFirstChannel(const _vn_Chns &setup, int driver);
_vn_ChnDof *vn_chnChannel(_vn_Chns &setup, int channel); // by the one number; null: there is none

// These keep connections and channels together. False: there would be too many channels or drivers
bool vn_chnAddDriver(_vn_Chns &setup, _vn_ChnDrv driver);
bool vn_chnReplaceDriver(_vn_Chns &setup, int index,
                         _vn_ChnDrv driver);         // channels are matched by their names
void vn_chnRemoveDriver(_vn_Chns &setup, int index); // with the connections that use it

// False: a connection uses one of its channels, which the new one has the other way round
bool vn_chnMayReplace(const _vn_Chns &setup, int index, const _vn_ChnDrv &driver);

std::string vn_chnDriverName(const _vn_Chns &setup, int driver); // "glove_2" where several have one name
std::string vn_chnLabel(const _vn_Chns &setup, int driver, int dof,
                        int width); // "glove_2.thumb", the driver cut

// ---- Their programs and descriptions

// Where drivers are looked for first: the folder from which the user has chosen one last, or that of the installed ones
const std::string &vn_chnFolder();
void vn_chnSetFolder(const std::string &folder);     // those before it are looked at after it
bool vn_chnIsFileName(const std::string &name);      // it can't lead out of the folder
std::string vn_chnProgram(const _vn_ChnDrv &driver); // its path; in the first folder, when none has it

// From its description, or where it has a dialog from the program itself, which is run for that. Name and settings stay,
// and it is tied to the folder where it was found. False: the user is told why
bool vn_chnDescribe(_vn_ChnDrv *driver);
custom_effect_list_struct *
vn_chnDialogEffect(const _vn_ChnDrv &driver); // the effect with its dialog, if it has one
void vn_chnReadErrors(_vn_ChnDrv *driver);    // what its errors mean, if there is a file that says it
void vn_chnReadDescription(_vn_ChnDrv *driver, FILE *file, bool quoted); // quoted: the texts of errors

// ---- Connections

struct vn_ChnRef {
    int driver, dof; // dof -1: any
    bool operator==(const vn_ChnRef &) const = default;
};
using vn_ChnLeaf = const VN_ExpNopNode;

bool vn_chnIsChannel(vn_ChnLeaf *leaf);                         // null: no
bool vn_chnIsParameter(vn_ChnLeaf *leaf);                       // null: no
vn_ChnLeaf *vn_chnTarget(const channel_item_strct &connection); // null before it is parsed
bool vn_chnSameTarget(vn_ChnLeaf *a, vn_ChnLeaf *b);
bool vn_chnReads(const channel_item_strct &connection, vn_ChnRef channel); // driver -1: any
bool vn_chnUses(const channel_item_strct &connection, vn_ChnRef channel);  // reads or drives it
channel_item_strct *vn_chnFindTarget(_vn_Chns &setup, vn_ChnLeaf *target); // null: nothing drives it

// Null: its text is wrong, and the user is told
VN_Expression *vn_chnParse(const std::string &text);
void vn_chnValidate(_vn_Chns &setup);
bool vn_chnAddConnection(_vn_Chns &setup, channel_item_strct connection); // false: its target has one already

bool vn_chnDrivesSetting(const channel_item_strct &connection); // of the scene's renders

// The node of the object that it drives; for a camera or spot not that of its interest. Null: a channel or setting, or it is gone
__VN_GrafNode *vn_chnDrivenNode(const channel_item_strct &connection);
// At most so many letters of one side, without the middle of long names: their ends tell the parameter
std::string vn_chnShortText(const vn_ChnFormula &formula, const expr_node *node, size_t width);

__VN_GrafNode *
vn_chnMainNode(__VN_GrafNode *node); // of a camera or spot, given its interest; else the node itself
bool vn_chnIsSelected(const __VN_GrafNode *node); // or its interest; null: no

// target = scale x source + offset. False: it is another formula
bool vn_chnScaling(const channel_item_strct &connection, float *scale, float *offset);
bool vn_chnSetScaling(channel_item_strct *connection, float scale, float offset);

const char *vn_chnSceneName();     // of the current scene
void vn_chnReset(_vn_Chns &setup); // no drivers, no connections; where takes are and what runs stays

// ---- Files

std::string vn_chnSetupText(const _vn_Chns &setup); // all that its file says of it
bool vn_chnWriteSetup(const char *path,
                      const _vn_Chns &setup); // false: the older file stands, and the user is told

// A file that can't be read leaves *setup as it was. describe: drivers tell anew what they offer, where they are installed
bool vn_chnReadSetup(const char *path, _vn_Chns *setup, bool describe);
