#pragma once

#include <stdint.h>

enum VN_EventType : int32_t;
enum VN_ShownPart : int32_t;
struct VN_Event;

// Keys that the user can configure. A held key switches a mode on while it is held ("supra keys"); a quick key repeats
// a menu choice or a click ("direct keys"). Both are stored in the user's key file.

struct _VN_supraKeysequence {
    int32_t keys[4]; // GL devices, followed by -1 for unused places. Passed by value
};

// A held-key mode, with the keys that switch it on
struct VN_HeldMode {
    int32_t id;
    char token[40];
    int32_t litGroup; // = -1; the panel group that is lit while the mode is on
    int32_t side;     // 0: the group is in the first panel, otherwise in the second
    char description[40];
    char keyTexts[4][40];
    _VN_supraKeysequence sequences[4]; // zero until VN_initSupraKeys or VN_defaultSupraKeys is called
};

struct VN_DirectKey {
    int32_t menuId, menuSelection, module;
    _VN_supraKeysequence keys;
    char description[40], keyText[40];
    void *group;       // not owned: a VN_Group, or for VN_EVENT_LEARNED the view
    VN_EventType type; // VN_EVENT_MENU, VN_EVENT_CONTROL or VN_EVENT_LEARNED, otherwise VN_EVENT_NONE
    int32_t x, y, custom;
};

// From 2 to 60, the words after the prefix are the names in the key file
enum VN_TSupraMode : int32_t {
    VN_KEYMODE_NIL,
    VN_KEYMODE_COLORBOX,
    VN_KEYMODE_SELECT,
    VN_KEYMODE_DELETE,
    VN_KEYMODE_COPY,
    VN_KEYMODE_ZOOM,
    VN_KEYMODE_RECTANGULAR_SELECT,
    VN_KEYMODE_RECTANGULAR_UNSELECT,
    VN_KEYMODE_RECTANGULAR_ZOOM,
    VN_KEYMODE_TAG,
    VN_KEYMODE_SLOPE,
    VN_KEYMODE_INTERPOLATION,
    VN_KEYMODE_MOVE,
    VN_KEYMODE_REFRESH_SCENE,
    VN_KEYMODE_REFRESH_ALL,
    VN_KEYMODE_NEXTFRAME,
    VN_KEYMODE_PREVIOUSFRAME,
    VN_KEYMODE_FIRSTFRAME,
    VN_KEYMODE_LASTFRAME,
    VN_KEYMODE_HISTORY,
    VN_KEYMODE_ORBIT,
    VN_KEYMODE_DOLLY,
    VN_KEYMODE_SELECTBYNAME,
    VN_KEYMODE_FRAMESELECTION,
    VN_KEYMODE_FRAMESELECTIONALL,
    VN_KEYMODE_FRAME,
    VN_KEYMODE_FRAMEALL,
    VN_KEYMODE_MEMOCAM1,
    VN_KEYMODE_MEMOCAM2,
    VN_KEYMODE_MEMOCAM3,
    VN_KEYMODE_MEMOCAM4,
    VN_KEYMODE_ESCAPEMODE,
    VN_KEYMODE_NEXTKEY,
    VN_KEYMODE_PREVIOUSKEY,
    VN_KEYMODE_POLYGON,
    VN_KEYMODE_SCALE,
    VN_KEYMODE_ROTATION,
    VN_KEYMODE_TRANSLATION,
    VN_KEYMODE_HORIZONTAL_ZOOM,
    VN_KEYMODE_VERTICAL_ZOOM,
    VN_KEYMODE_MODEL,
    VN_KEYMODE_MOTION,
    VN_KEYMODE_ACTOR,
    VN_KEYMODE_MATTER,
    VN_KEYMODE_TOOLS,
    VN_KEYMODE_OBJMANIP,
    VN_KEYMODE_TAGMANIP,
    VN_KEYMODE_CENTERMANIP,
    VN_KEYMODE_TEXTUREMANIP,
    VN_KEYMODE_POLYGONMANIP,
    VN_KEYMODE_MANIP1,
    VN_KEYMODE_MANIP2,
    VN_KEYMODE_MANIP3,
    VN_KEYMODE_MANIP4,
    VN_KEYMODE_MANIP5,
    VN_KEYMODE_LEARNMODE,
    VN_KEYMODE_INTERACTIVE_UPDATE,
    VN_KEYMODE_CUSTOM_LAYOUT,
    VN_KEYMODE_RAYCASTPOLYGON,
    VN_KEYMODE_HIGHLIGHTPOLYGON,
    VN_KEYMODE_ZADOZOVUZU_TRIGGER,
    VN_KEYMODE_COUNT
};

// The modes that VN_checkSupra may act on. DELETE includes copying
enum : int32_t {
    VN_KEYS_ALL = -1,
    VN_KEYS_CAMERA = 0x01,
    VN_KEYS_DELETE = 0x02,
    VN_KEYS_SELECT = 0x04,
    VN_KEYS_EDIT = 0x08,
    VN_KEYS_HISTORY = 0x10
};

extern VN_TSupraMode VN_supraMode; // the present mode
extern int32_t vn_supraDisabled;
void VN_defaultSupraKeys(); // fills the table with the factory settings
int VN_ValidateSupraKeys(); // after reading a key file: modes without keys get factory keys; 0: there were such modes

// The 61 records, which may be edited; null before the program has started: the functions below must not be called then
VN_HeldMode *VN_getSupraKeyStruct();
const char *VN_getSupraModeToken(int mode); // from the factory settings
const char *VN_getSupraDescription(int mode);
const char *VN_getSupraKeyDescription(int mode, int sequence); // sequence and place: 0 to 3, not checked
int VN_getSupraKey(int mode, int sequence, int index);         // GL device; -1: none
int VN_getSupraIdKey(int mode);                                // panel group; -1: none
int VN_getSupraSide(int mode);
int VN_supraString2supraKey(const char *name);   // GL device for a name such as "SPACEKEY"; -1: unknown
const char *VN_supraKey2SupraString(int device); // null: no key has this device
int VN_isSupraModeValid(VN_TSupraMode mode);     // 1 while its keys are held
int vn_isSelectMode();                           // 1 while the keys of SELECT are held
void VN_SupraKeyDisable();                       // for a command with its own loop: no held-key modes
void VN_SupraKeyEnable();                        // must be called on every way out of that loop
// Runs the command of a held key. 0: only for ESCAPEMODE, which the module handles
int VN_fastKey(VN_Event *event);
void VN_displayMessages(VN_TSupraMode mode); // shows the help of a mode; NIL: that of the module

// Handles a click while a mode is on. allowed: bits VN_KEYS_, -1: all. Returns 1 if a mode took the click, even if
// `allowed` forbade the action
int VN_checkSupra(VN_Event *event, int allowed);
void VN_supraDialog(); // lets the user edit the held keys
void VN_QuickDialog(); // lets the user edit the quick keys

enum VN_KeyFileOperation : int { VN_KEYFILE_LOAD, VN_KEYFILE_SAVE, VN_KEYFILE_LEARN };

// operation: a VN_KeyFileOperation; LEARN lets the user define a quick key. Returns 0 if it failed
int VN_userSetupFileLoadSave(int operation);

// Returns the index of a new quick key. With a wrong index, the functions below return null, -1 or 0, or do nothing
int VN_CreateNewUserQkey();
const char *VN_getQuickDescription(int key);
void VN_setQuickDescription(int key, const char *text); // cut at 39 characters
const char *VN_getKeyDescription(int key);              // its keys as a text
void VN_setKeyDescription(int key, const char *text);
int VN_getQuickKeySequence(int key, int index); // GL device
void VN_setQuickSequence(int key, int index, int device);
int VN_getQuickModule(int key);
void VN_setQuickModule(int key, int module);
int VN_getQuickGroupId(int key); // the id of the group, not the stored pointer
void VN_setQuickGroup(int key, int groupId);
int VN_getQuickMenuId(int key);
void VN_setQuickMenuId(int key, int menuId);
int VN_getQuickMenuSelection(int key);
void VN_setQuickMenuSelection(int key, int entry);
int VN_getQuickType(int key); // a VN_EventType, -1 for a wrong index
void VN_setQuickType(int key, int type);
int VN_getX(int key); // where the learned click was, on the screen; -1: the key repeats no click in a view
void VN_setX(int key, int x);
int VN_getY(int key);
void VN_setY(int key, int y);
int VN_getCustom(int key); // 1: the menu entry belongs to a custom effect
void VN_setCustom(int key, int custom);

// Shows the keys of quick keys in the menus; table null: all quick keys
void VN_setKbShortcuts(VN_DirectKey *table, int count);

void vn_toggleShown(VN_ShownPart part); // also redraws the views

// ---- Held-key modes (ui/keymode/). `keys` are always filled as by vn_getKeySequence ----

// Returns the mode that the held keys select. pressed: the key pressed last, 0: none. count: length of the mode's key
// sequence
VN_TSupraMode vn_findCurrentMode(int pressed, const int keys[4], int *count);
void vn_enterSupraMode(VN_TSupraMode mode, bool isRepeated = false); // isRepeated: auto-repeat, without help
VN_TSupraMode vn_heldModeOfKeys(int pressed, const int keys[4]); // a mode that changes what clicks do, or NIL
void vn_enterHeldMode(); // for keys that went down while a menu, a dialog or a command read the keyboard
void vn_leaveSupraMode(VN_TSupraMode mode);
// 1: its keys are still held; 0: it ended, and another mode may have begun
int vn_deactivateSupraMode(VN_TSupraMode mode);
void VN_initSupraKeys(); // removes the keys of all modes; then read a key file or call VN_defaultSupraKeys

// ---- Quick keys (ui/keymode/) ----

// Searches from the quick key `first` on; -1: none
int vn_findDirectKey(int pressed, const int keys[4], int *count, int first);
int VN_handleDirectKey(int key); // repeats its action; 0: key is -1
