#pragma once

#include <stdint.h>

#include "core/dialog/menu.h"

enum VN_EventType : int32_t;
struct __VN_Grafport;
struct VN_Canvas;
struct VN_Group;

// Menus of panels and views: the user chooses an entry, and the program marks and changes entries.

// ---- Choosing

int vn_popupHandle(__VN_Menu *menu, int clear = 0, int unused = 0); // returns the entry; -1: none
int VN_popupList(__VN_Grafport *view, __VN_Menu *menu);             // at a view; checks the chosen entry
void VN_popupListMultiSelection(__VN_Grafport *view, __VN_Menu *menu, int *mask); // bits of checked entries

// Returns the last choice without opening the menu; type 0: the entry is greyed
void VN_popupFindLastSelect(__VN_Menu *menu, VN_EventType *type, int *menuId, int *entry, int *custom);

extern int32_t VN_glbxLow, VN_glbxHigh, VN_glbyLow, VN_glbyHigh; // bounds of the open menu
int vn_learnMode();                                              // 1 while the user teaches a quick key

// Computes its size and the place of the shortcuts
void vn_menuFit(__VN_Menu *menu);
// Places the menu with its submenus, all inside the screen. x, y: its upper corner
void vn_popupPrepared(__VN_Menu *menu, int x, int y);

// ---- Menus of a module's panel

__VN_Menu *vn_menuFindButtonId(int module, int group);
__VN_Menu *vn_menuFindMenu(int module, int menuId);  // finds submenus too
VN_Group *vn_menuFindButton(int module, int menuId); // the button that opens the menu, or a menu above it

enum VN_MenuMark : int { VN_MARK_CHECKED, VN_MARK_GREYED };

// markType: a VN_MenuMark. Marks may be set before the module has its panel, and appear when the panel is made. If the
// entry doesn't exist, the setter does nothing and the getter returns 0
void VN_menuStateSet(int module, int group, int menuId, int entry, int markType, int state);
int VN_menuStateGet(int module, int group, int menuId, int entry, int markType);
void vn_menuPutWaitingMarks(VN_Canvas *canvas, int module);
void vn_menuMarkSettings(__VN_Menu *menu); // makes the check marks of its entries show the settings
int VN_getMenuCustom(int module, int group, int menuId, int entry); // 1: the entry belongs to a custom effect

// Shows keys beside the entry, as "leftctrl X"; without keys the text is cleared. custom 1: a quick key of the user
void vn_menuSetKbShortcut(int module, int menuId, int entry, const char *keys, int custom,
                          const char *heldFor = nullptr);

// ---- Menus that change at run time, identified by module and menu. Module 5 stands for the menus of views

// All functions below return one of these. If it isn't DONE, nothing was changed
enum : int {
    VN_MENU_DONE,
    VN_MENU_NO_MEMORY,
    VN_MENU_UNKNOWN,
    VN_MENU_NO_ENTRY,
    VN_MENU_NOT_DYNAMIC, // the entry wasn't added at run time
    VN_MENU_NOT_IN_PARENT = 6
};

using VN_MenuBuildFunc = int (*)(int module, int menuId);
int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build); // fills the menu before it opens
int VN_menuDetachBuildFunc(int module, int menuId);

// Adds an entry at the end; `entry` returns its number and may be null. `release` is called with `data` when the entry
// is deleted
using VN_MenuReleaseFunc = void (*)(void *userData);
int VN_menuCreateItem(int module, int menuId, const char *label, VN_MenuItemType kind, void *data, int dataId,
                      int custom, VN_MenuReleaseFunc release, int *entry);

// Adds an entry with a submenu, which gets a new id. The arrays are copied; data and dataIds may be null
int VN_menuCreateSubmenu(int module, int id, const char *title, int count, const char *const *labels,
                         const VN_MenuItemType *kinds, void **data, int *dataIds, int custom,
                         VN_MenuReleaseFunc release, int *newId);
int VN_menuDeleteItem(int module, int menuId, int entry);
int VN_menuDelete(int module, int submenuId); // deletes a submenu and its entry
int VN_menuEmptyDynamic(int module, int menuId);

int VN_menuGetUserData(int module, int menuId, int entry, void **userData);
int VN_menuSetUserData(int module, int menuId, int entry, void *userData);
int VN_menuGetUserId(int module, int menuId, int entry, int *userId);
int VN_menuSetUserId(int module, int menuId, int entry, int userId);
void VN_setMenuGhostId(int module, int menuId, int entry, int ghost);
