#pragma once

#include <stdint.h>

#include "core/dialog/menu.h"

enum VN_EventType : int32_t;
struct __VN_Grafport;
struct VN_Canvas;
struct VN_Group;

// Menus of the panels and of the views: the user chooses from them, and the program marks and changes them.

// ---- The user chooses

int vn_popupHandle(__VN_Menu *menu, int clear, int unused); // entry, -1 none
int VN_popupList(__VN_Grafport *view, __VN_Menu *menu);     // at a view; checks the entry chosen
void VN_popupListMultiSelection(__VN_Grafport *view, __VN_Menu *menu, int *mask); // bit of each checked entry, out

// The last choice, without opening it; type 0 ghosted
void VN_popupFindLastSelect(__VN_Menu *menu, VN_EventType *type, int *menuId, int *entry, int *custom);

extern int32_t VN_glbxLow, VN_glbxHigh, VN_glbyLow, VN_glbyHigh; // bounds of the open menu
int vn_learnMode();                                              // 1 while a quick key is learned

// ---- Menus of a module's panel

__VN_Menu *vn_menuFindButtonId(int module, int group);
__VN_Menu *vn_menuFindMenu(int module, int menuId);  // submenus too
VN_Group *vn_menuFindButton(int module, int menuId); // that opens it, or a menu above it

// which 0 check mark, 1 ghost. A mark that is set before the module has its panel is there when it gets one. What isn't
// found is left, and answers 0
void VN_menuStateSet(int module, int group, int menuId, int entry, int which, int state);
int VN_menuStateGet(int module, int group, int menuId, int entry, int which);
void vn_menuPutWaitingMarks(VN_Canvas *canvas, int module);
int VN_getMenuCustom(int module, int group, int menuId, int entry); // 1: of a custom effect

// Shows the keys, as "leftctrl X", beside the entry; none: clears them. custom 1: taught by the user
void vn_menuSetKbShortcut(int module, int menuId, int entry, const char *keys, int custom,
                          const char *heldFor = nullptr);

// ---- Menus that change at run time, by module and menu. Module 5 has those of the views

void VN_menuTableInit(); // forgets all menus, frees none

// All answer one of these, and have changed nothing unless done
enum : int {
    VN_MENU_DONE,
    VN_MENU_NO_MEMORY,
    VN_MENU_UNKNOWN,
    VN_MENU_NO_ENTRY,
    VN_MENU_NOT_DYNAMIC, // it wasn't added at run time
    VN_MENU_NOT_IN_PARENT = 6
};

using VN_MenuBuildFunc = int (*)(int module, int menuId);
int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build); // fills it before it opens
int VN_menuDetachBuildFunc(int module, int menuId);

// At the end; entry out, may be null. release gets `data` when the entry goes
using VN_MenuReleaseFunc = void (*)(void *userData);
int VN_menuCreateItem(int module, int menuId, const char *label, VN_MenuItemType kind, void *data, int dataId,
                      int custom, VN_MenuReleaseFunc release, int *entry);

// An entry with a menu of its own, which gets a new id; arrays are copied, data and dataIds may be null
int VN_menuCreateSubmenu(int module, int id, const char *title, int count, const char *const *labels,
                         const VN_MenuItemType *kinds, void **data, int *dataIds, int custom,
                         VN_MenuReleaseFunc release, int *newId);
int VN_menuDeleteItem(int module, int menuId, int entry);
int VN_menuDelete(int module, int submenuId); // a submenu, with its entry
int VN_menuEmptyDynamic(int module, int menuId);

int VN_menuGetUserData(int module, int menuId, int entry, void **userData);
int VN_menuSetUserData(int module, int menuId, int entry, void *userData);
int VN_menuGetUserId(int module, int menuId, int entry, int *userId);
int VN_menuSetUserId(int module, int menuId, int entry, int userId);
void VN_setMenuGhostId(int module, int menuId, int entry, int ghost);
