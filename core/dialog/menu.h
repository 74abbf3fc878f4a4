#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_CustomStatus;
struct VN_Irect;
struct VN_MenuEntry;

// Menus: below the buttons of the control panel, in the title bars of views and in dialogs. They are trees: an entry can
// hold a further menu. Entries count from 0, and each menu ends with one more that leaves it, "EXIT POPUP": it is in the
// count, but nobody can mark, grey or remove it.
//
// Menus are read from definitions. A module adds to its own while it runs, mostly each time they open:
//
//     VN_menuAttachBuildFunc(module, 2050, fillSelections);    // is called before the menu opens
//     VN_menuEmptyDynamic(module, 2050);                       // in there: away with what it added last time
//     VN_menuCreateItem(module, 2050, "Wheels", VN_MENU_PLAIN, wheels, 0, 0, nullptr, &entry);

// made by vn_popupRead or VN_menuCreateSubmenu, freed by vn_popupFreeMenu; owned by its view, panel
// control, dialog item or parent entry
struct __VN_Menu {
    int32_t direction; // = 1; 0 opens to the left
    int32_t id;        // = -1
    int32_t width, height;
    int32_t x1, x2, y1, y2; // screen rectangle
    VN_Irect bridge;        // the shadow that a submenu throws on its parent
    int32_t count;
    int32_t current, savedCurrent; // the last choice; what it was when the menu opened
    char *title;                   // of a submenu, owned
    VN_MenuEntry *entries;         // owned
    __VN_Menu *parent;
    int32_t window; // own GL window while open
    int32_t module; // where it is known by its id: 0 to 4 the modules, 5 the views, -1 nowhere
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
    int32_t ghost;       // greyed
    char *label;         // owned; null in a submenu entry, which shows the submenu's title
    __VN_Menu *submenu;  // owned
    int32_t custom;      // 1 = a custom effect's
    int32_t mnemonicPos; // = -1
    char mnemonic[2];
    VN_mnemonicsTypes mnemonicType;
    int32_t dynamic; // added at run time
    void *userData;
    int32_t userId;
    void (*release)(void *); // called with the data that VN_menuSetUserData replaces
    char *shortcut;          // the keys that stand beside it, owned
    int32_t shortcutCustom;  // learned by the user
};

// ---- Reading ----

// new; lists: modules whose effects join, may be null; slot -1: in no table
__VN_Menu *vn_popupRead(FILE *file, __VN_CustomStatus **lists, int listCount, int moduleSlot);
void vn_popupFreeMenu(__VN_Menu *menu); // with submenus; null accepted

// In a label % marks the letter behind it for Alt, and where there is none @ for Ctrl. 1 marker found; cleanLabel is
// always new; mnemonic: one character
int vn_checkForMnemonic(const char *label, char **cleanLabel, char *mnemonic, int *position,
                        VN_mnemonicsTypes *type);

// ---- One menu ----

__VN_Menu *VN_menuFindRecursive(__VN_Menu *menu, int menuId); // itself or a submenu, or null
const char *vn_getMenuTitle(const __VN_Menu *menu);
const char *VN_getMenuItemName(const __VN_Menu *menu); // the current entry; null for none, and for a submenu
void VN_setMenuFlag(__VN_Menu *menu, int entry, int check); // and makes it the current entry
void VN_setMenuGhost(__VN_Menu *menu, int entry, int ghost);
