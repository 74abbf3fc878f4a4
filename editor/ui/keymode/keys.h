#pragma once

#include <string>

#include "editor/ui/keymode.h"

enum VN_SelectOper : int32_t;
enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;

// Shared by the files for held keys and quick keys.

enum : int { VN_SEQUENCES_OF_MODE = 4, VN_KEYS_OF_SEQUENCE = 4 };

inline constexpr _VN_supraKeysequence vn_noKeys = {{-1, -1, -1, -1}};

// ---- Sequences ----

int vn_sequenceLength(const _VN_supraKeysequence &keys);
int vn_keysHeld(_VN_supraKeysequence keys); // 1: all of them are down; also 1 for an empty sequence

// Returns the length of a sequence if all its keys are held, else 0
int vn_lengthIfHeld(const _VN_supraKeysequence &keys, const int held[4]);
bool vn_isModeHeld(VN_TSupraMode mode, const int held[4]); // true: one of the mode's sequences is held
bool vn_hasKey(const int *keys, int key);
// In any order; false for empty sequences
bool vn_areSameKeys(const _VN_supraKeysequence &a, const _VN_supraKeysequence &b);

// Combinations with Ctrl or Alt are for mnemonics, unless they are assigned to a mode or a quick key
bool vn_hasCtrlOrAlt(const int *keys);

// ---- The table of quick keys ----

int vn_quickKeyCount();
VN_DirectKey *vn_quickKey(int key); // null for a wrong index; valid until a quick key is added or deleted
void vn_quickKeysClear();
void vn_quickKeyDelete(int key);
// Shows the text beside the menu entries of the key; "": removes it
void vn_quickKeyShow(const VN_DirectKey &key, const char *text);

void vn_learnDirectKey(); // the user does something, then chooses keys that will repeat it

// The action that a quick key repeats: an event of the panel, of a menu, or of a view's title bar
struct VN_LearnedAction {
    VN_EventType type;
    int menuId, menuSelection;
    int x, y, custom;
    void *group;
};

// Asks the user for the keys, and stores them in the quick key `key`; -1: in a new one. Returns false if cancelled
bool vn_quickKeyEdit(int key, const std::string &description, const VN_LearnedAction &action);

// ---- Dialogs and menus ----

// The dialog for choosing keys. Returns the item of dialogs/key_entry.h that ended it, or 0 if it can't be opened
int vn_getKeyDialog(const std::string &title, _VN_supraKeysequence *keys, std::string *text,
                    bool forQuickKey);

void vn_supraSetMenuShortcuts(); // shows the keys of modes beside the menu entries, then those of quick keys
int vn_userKeysLoad();           // asks for the file; 0: cancelled or failed
int vn_userKeysSave();
bool vn_userKeysSaveAtHome(); // saves to the file in the home directory that is read at the next start

// ---- Actions of the modes (modes.cpp has the table) ----

// For SCALE, ROTATION and TRANSLATION
void vn_chooseTransformation(VN_TSupraMode mode); // lights the panel group with all axes
void vn_transformAlong(VN_Event *press);          // along the axis that belongs to the button

// What a press picks depends on the button: left the model, middle its branch, right the whole tree, or the whole chain
// if the model belongs to one
struct vn_PickedModel {
    __VN_Model *part; // the model, or the root of its chain for the right button
    __VN_Model *root; // the model to be copied or deleted
    VN_SelectState state;
    bool isTree;
};
vn_PickedModel vn_pickedModel(const VN_Event &press, __VN_Model *model);

void vn_selectPicked(VN_Event *press, VN_SelectOper oper);
void vn_colourPicked(VN_Event *press); // gives the picked object the colour of the colour box
void vn_setNodeColour(__VN_GrafNode *node, int colour); // also changes the colour that is saved to files
void vn_supraDelete(VN_Event *press);
void vn_supraDuplicate(VN_Event *press);

// In views of f-curves these act on keys, in other views on points.
void vn_tagRectangle(VN_Event *press);
void vn_dragPicked(VN_Event *press);
