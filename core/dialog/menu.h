#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_CustomStatus;
struct VN_Irect;
struct VN_MenuEntry;

// Menus: below the buttons of the control panel, in the title bars of views and in dialogs. They are trees: an entry
// can hold a submenu. Entries count from 0. The last entry of each menu, "EXIT POPUP", closes the menu: it is included
// in the count, but can't be marked, greyed or removed.
//
// Menus are read from definitions. A module can add entries at run time, usually each time the menu opens:
//
//     VN_menuAttachBuildFunc(module, 2050, fillSelections);    // called before the menu opens
//     VN_menuEmptyDynamic(module, 2050);                       // in fillSelections: removes those added last time
//     VN_menuCreateItem(module, 2050, "Wheels", VN_MENU_PLAIN, wheels, 0, 0, nullptr, &entry);

// Created by vn_popupRead or VN_menuCreateSubmenu, and freed by vn_popupFreeMenu. Owned by its view, panel control,
// dialog item or parent entry
struct __VN_Menu {
    int32_t direction;             // 1: opens to the right, 0: to the left
    int32_t id;                    // -1: none
    int32_t width, height;         // measured when the menu opens
    int32_t x1, x2, y1, y2;        // rectangle on the screen
    VN_Irect parentShadow;         // the shadow of a submenu on its parent
    int32_t count;                 // of all entries. The last one only closes the menu
    int32_t current, savedCurrent; // the last chosen entry, and the one before the menu opened
    char *title;                   // owned; only submenus have one
    VN_MenuEntry *entries;         // owned
    __VN_Menu *parent;
    int32_t window; // GL window of the menu while it is open
    int32_t module; // whose menu table finds it by its id: 0 to 4 a module, 5 the views, -1 none
    int32_t dynamic;
    int (*build)(int module, int id); // called before each opening
    int32_t shortcutColumn;
};

// Entries of other values look plain and send VN_EVENT_OTHER
enum VN_MenuItemType : int32_t { VN_MENU_PLAIN, VN_MENU_SUBMENU, VN_MENU_TOGGLE = 3 };
enum VN_mnemonicsTypes : int32_t { VN_MNEMONIC_NONE, VN_MNEMONIC_ALT, VN_MNEMONIC_CTRL };

struct VN_MenuEntry {
    VN_MenuItemType kind;
    int32_t check;
    int32_t ghost;       // greyed
    char *label;         // owned; null for a submenu, whose title is shown instead
    __VN_Menu *submenu;  // owned
    int32_t custom;      // 1: runs a custom effect
    int32_t mnemonicPos; // place of the mnemonic in the label; -1: none
    char mnemonic[2];
    VN_mnemonicsTypes mnemonicType;
    int32_t dynamic; // added at run time
    void *userData;
    int32_t userId;
    void (*release)(void *); // frees userData when VN_menuSetUserData replaces it
    char *shortcut;          // owned; the keys shown beside the label
    int32_t shortcutCustom;  // 1: the user has defined the shortcut
};

// ---- Reading ----

// Returns a new menu. lists: modules whose custom effects are added, may be null; moduleSlot -1: in no menu table
__VN_Menu *vn_popupRead(FILE *file, __VN_CustomStatus **lists = nullptr, int listCount = 0,
                        int moduleSlot = -1);
void vn_popupFreeMenu(__VN_Menu *menu); // frees submenus, too; null is allowed

// In a label, % marks the next letter as the mnemonic for Alt; in labels without %, @ marks one for Ctrl. Returns 1 if
// there is a marker. cleanLabel is always a new copy; mnemonic is a single character
int vn_checkForMnemonic(const char *label, char **cleanLabel, char *mnemonic, int *position,
                        VN_mnemonicsTypes *type);

// ---- One menu ----

__VN_Menu *VN_menuFindRecursive(__VN_Menu *menu, int menuId); // the menu itself or a submenu, or null
const char *vn_getMenuTitle(const __VN_Menu *menu);
const char *VN_getMenuItemName(const __VN_Menu *menu);      // label of the current entry; null for submenus
void VN_setMenuFlag(__VN_Menu *menu, int entry, int check); // checks or unchecks it, and makes it current
void VN_setMenuGhost(__VN_Menu *menu, int entry, int ghost);

void VN_menuTableInit(); // forgets the ids of all menus but doesn't free them
