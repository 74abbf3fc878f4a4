#pragma once

#include <stdint.h>

#include "core/dialog/menu.h"
#include "core/system/event.h"

struct __VN_Grafport;
struct __VN_Menu;
struct VN_Group;

extern int32_t VN_glbxLow, VN_glbxHigh, VN_glbyLow, VN_glbyHigh; // bounds of the open menu

using VN_MenuBuildFunc = int (*)(int module, int menuId);
using VN_MenuReleaseFunc = void (*)(void *userData);

// ---- The user chooses ----

int vn_popupHandle(__VN_Menu *menu, int clear, int unused); // entry, -1 none
int VN_popupList(__VN_Grafport *view, __VN_Menu *menu);     // at a view; checks the entry chosen

// bit of each checked entry, out
void VN_popupListMultiSelection(__VN_Grafport *view, __VN_Menu *menu, int *mask);

// last choice, unopened; type 0 ghosted
void VN_popupFindLastSelect(__VN_Menu *menu, VN_EventType *type, int *menuId, int *entry, int *custom);
int vn_learnMode(); // 1 while a quick key is learned

int VN_menuStateGet(int module, int group, int menuId, int entry, int which);
int VN_getMenuCustom(int module, int group, int menuId, int entry);

__VN_Menu *vn_menuFindButtonId(int module, int group);
VN_Group *vn_menuFindButton(int module, int menuId); // whose own menu it is
__VN_Menu *vn_menuFindMenu(int module, int menuId);  // submenus too

// Shows the keys, as "leftctrl X", beside the entry in every module; none: clears them. custom 1: taught by the user
void vn_menuSetKbShortcut(int menuId, int entry, const char *keys, int custom);

// ---- Menus that change at run time, by module and menu. Module 5 has those of the views ----
//
// They answer 0 done, 1 no memory, 2 no such menu, 3 no such entry, 4 not added at run time, 6 not in its parent, and
// have changed nothing unless done.

void VN_menuTableInit(); // forgets all menus, frees none
int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build);
int VN_menuDetachBuildFunc(int module, int menuId);

// at the end; entry out, may be null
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
