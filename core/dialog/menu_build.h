#pragma once

#include <stdint.h>

enum VN_MenuItemType : int32_t;
struct __VN_Menu;
struct VN_MenuEntry;

// Functions that build menus, for the code that reads definitions or adds entries at run time.

__VN_Menu *vn_menuNew(int module); // has only the closing entry, and is in no menu table; null: out of memory

// All fields are 0 but for a copy of the label, and its first letter as the mnemonic
VN_MenuEntry vn_menuEntry(VN_MenuItemType kind, const char *label);

// Inserts entries before `index`, at most before the closing entry. The menu takes ownership of their data. Returns 0
// if memory runs out; the data then still belongs to the caller
int vn_menuInsertEntries(__VN_Menu *menu, int index, int count, const VN_MenuEntry *entries);
void vn_menuRemoveEntries(__VN_Menu *menu, int index, int count); // keeps the closing entry
void vn_menuFreeEntry(VN_MenuEntry *entry);

const char *vn_menuEntryText(const VN_MenuEntry *entry); // its label, or the title of its submenu

// ---- The tables of menus by their ids. A menu of module -1 is in no table

void vn_menuRegister(__VN_Menu *menu);
void vn_menuForget(const __VN_Menu *menu);
__VN_Menu *vn_menuWithId(int module, int id); // or null
int vn_menuNewId(int module);                 // an id that no menu of the module has
