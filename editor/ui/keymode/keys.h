#pragma once

#include <string>

#include "editor/ui/keymode.h"

enum VN_SelectOper : int32_t;
enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Model;
struct VN_Event;

// What the sources of held keys and quick keys share.

enum : int { VN_SEQUENCES_OF_MODE = 4, VN_KEYS_OF_SEQUENCE = 4 };

inline constexpr _VN_supraKeysequence vn_noKeys = {{-1, -1, -1, -1}};

// ---- Sequences ----

int vn_sequenceLength(const _VN_supraKeysequence &keys);
int vn_keysHeld(_VN_supraKeysequence keys); // 1 all of them are down; 1 for none

// The length of a sequence whose keys are all among those held, else 0
int vn_lengthIfHeld(const _VN_supraKeysequence &keys, const int held[4]);
bool vn_isModeHeld(VN_TSupraMode mode, const int held[4]); // one of its sequences is
bool vn_hasKey(const int *keys, int key);
bool vn_areSameKeys(const _VN_supraKeysequence &a,
                    const _VN_supraKeysequence &b); // in any order; not for none

// Combinations with these belong to the mnemonics, unless something is bound to one
bool vn_hasCtrlOrAlt(const int *keys);

// ---- Quick keys: their table ----

int vn_quickKeyCount();
VN_DirectKey *vn_quickKey(int key); // null for a wrong index; valid until one is added or deleted
void vn_quickKeysClear();
void vn_quickKeyDelete(int key);
void vn_quickKeyShow(const VN_DirectKey &key,
                     const char *text); // beside the entries that it chooses; "" no more

void vn_learnDirectKey(); // the user does something, then chooses the keys that will repeat it

// What a quick key repeats: an event of the panel, a menu or a view's title bar
struct VN_LearnedAction {
    VN_EventType type;
    int menuId, menuSelection;
    int x, y, custom;
    void *group;
};

// Asks for the keys and stores them: in quick key `key`, or in a new one for -1. False: cancelled
bool vn_quickKeyEdit(int key, const std::string &description, const VN_LearnedAction &action);

// ---- Dialogs and menus ----

// The dialog in which keys are chosen. Its answer is the item of dialogs/key_entry.h that ended it, 0 when it
// can't be opened
int vn_getKeyDialog(const std::string &title, _VN_supraKeysequence *keys, std::string *text,
                    bool forQuickKey);

void vn_supraSetMenuShortcuts(); // the keys of modes, then those that the user taught, beside the menu entries
int vn_userKeysLoad();           // asks for the file; 0 cancelled or failed
int vn_userKeysSave();
int vn_userKeysKeep(); // in the file of the home directory that the next start reads

// ---- What the modes do (modes.cpp has their table) ----

// SCALE, ROTATION and TRANSLATION
void vn_lightTransformation(VN_TSupraMode mode); // in the panel, with all axes
void vn_transformAlong(VN_Event *press);         // the axis of its button

// The button says how much of what it picks a press means: left the model, middle its branch, right the tree, or in a
// chain all of it
struct vn_PickedModel {
    __VN_Model *part;  // the model, of a chain taken whole its root
    __VN_Model *whole; // what is copied or deleted
    VN_SelectState state;
    bool isTree;
};
vn_PickedModel vn_pickedModel(const VN_Event &press, __VN_Model *model);

void vn_selectPicked(VN_Event *press, VN_SelectOper oper);
void vn_paintPicked(VN_Event *press);               // in the colour of the colour box
void vn_paintNode(__VN_GrafNode *node, int colour); // with what files keep of it
void vn_supraDelete(VN_Event *press);
void vn_supraDuplicate(VN_Event *press);

// They act on keys in a view of f-curves, on points in others.
void vn_tagRectangle(VN_Event *press);
void vn_dragPicked(VN_Event *press);
