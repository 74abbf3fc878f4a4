#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_EventType : int32_t;
enum VN_MenuItemType : int32_t;
enum VN_mnemonicsTypes : int32_t;
struct VN_Event;
struct VN_Irect;
struct VN_MenuEntry;
struct __VN_CustomStatus;
struct __VN_Grafport;
struct __VN_Menu;

// Menus: of the modules, of views, and inside dialogs. A module's menus are found by number.

// made by vn_popupRead or VN_menuCreateSubmenu, freed by vn_popupFreeMenu; owned by its view, panel
// control, dialog item or parent entry
struct __VN_Menu {
    int32_t direction; // = 1; 0 opens to the left
    int32_t id;        // = -1
    int32_t width, height;
    int32_t x1, x2, y1, y2; // screen rectangle
    VN_Irect bridge;        // strip between submenu and parent
    int32_t count;          // with the closing entry "EXIT POPUP"
    int32_t current, savedCurrent;
    char *title;           // of a submenu, owned
    VN_MenuEntry *entries; // owned
    __VN_Menu *parent;
    int32_t window; // own GL window while open
    int32_t module; // slot of its id table, -1 none: 0 to 4 the modules, 5 the views
    int32_t dynamic;
    int (*build)(int module, int id); // called at each opening
    int32_t shortcutColumn;
};

// others look plain and give event 7
enum VN_MenuItemType : int32_t { VN_MENU_PLAIN, VN_MENU_SUBMENU, VN_MENU_TOGGLE = 3 };
enum VN_mnemonicsTypes : int32_t { VN_MNEMONIC_NONE, VN_MNEMONIC_ALT, VN_MNEMONIC_CTRL };

struct VN_MenuEntry {
    VN_MenuItemType kind;
    int32_t check;
    int32_t ghost;
    char *label;         // owned
    __VN_Menu *submenu;  // owned, kind 1
    int32_t custom;      // 1 = a custom effect's
    int32_t mnemonicPos; // = -1
    char mnemonic[2];
    VN_mnemonicsTypes mnemonicType;
    int32_t dynamic;
    void *userData;
    int32_t userId;
    void (*release)(void *);
    char *shortcut;         // owned
    int32_t shortcutCustom; // learned by the user
};
extern int32_t VN_glbxLow, VN_glbxHigh, VN_glbyLow, VN_glbyHigh; // bounds of the open menu
// Answers of table operations: 0 done, 1 no memory, 2 no such menu, 3 entry out of range, 4 not
// dynamic, 6 entry not in its parent.

using VN_MenuBuildFunc = int (*)(int module, int menuId); // runs at each opening
using VN_MenuReleaseFunc = void (*)(void *userData);

// new; lists: modules whose effects join, may be null; slot -1: in no table
__VN_Menu *vn_popupRead(FILE *file, __VN_CustomStatus **lists, int listCount, int moduleSlot);
void vn_popupFreeMenu(__VN_Menu *menu); // with submenus; null accepted

// 1 marker found; cleanLabel is always new; mnemonic: one character
int vn_checkForMnemonic(const char *label, char **cleanLabel, char *mnemonic, int *position,
                        VN_mnemonicsTypes *type);
void vn_popupPrepared(__VN_Menu *menu, int x, int y);       // places it with its submenus
void vn_popupPosition(__VN_Menu *menu, int x, int y);       // the same
int vn_popupHandle(__VN_Menu *menu, int clear, int unused); // the user chooses; entry from 0, -1 none
int VN_popupList(__VN_Grafport *view, __VN_Menu *menu);     // the same at a view; checks the entry chosen

// bit of each checked entry, out
void VN_popupListMultiSelection(__VN_Grafport *view, __VN_Menu *menu, int *mask);

// last choice, unopened; type 0 ghosted
void VN_popupFindLastSelect(__VN_Menu *menu, VN_EventType *type, int *menuId, int *entry, int *custom);
__VN_Menu *VN_menuFindRecursive(__VN_Menu *menu, int menuId); // itself or a submenu, or null

// entry from 0, no range check; becomes the current one
void VN_setMenuFlag(__VN_Menu *menu, int entry, int check);
void VN_setMenuGhost(__VN_Menu *menu, int entry, int ghost);

// which 0 check mark, 1 ghost; nothing when not found; group: the panel's, not a first entry
void VN_menuStateSet(int module, int group, int menuId, int entry, int which, int state);
int VN_menuStateGet(int module, int group, int menuId, int entry, int which); // 0 also when not found

// They are table operations.
int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build);

// copies arrays
int VN_menuCreateSubmenu(int module, int id, const char *title, int count, const char *const *labels,
                         const VN_MenuItemType *kinds, void **data, int *dataIds, int custom,
                         VN_MenuReleaseFunc release, int *newId);
int VN_menuEmptyDynamic(int module, int menuId);
int VN_menuGetUserData(int module, int menuId, int entry, void **userData);
void VN_menuShow(VN_Event *event); // a choice in the Show menu
void VN_initShowFlag(int module);  // its check marks; modules 0 to 3
int vn_learnMode();                // 1 while a quick key is learned
