#pragma once

#include <stdint.h>

enum VN_MenuItemType : int32_t;
struct __VN_Menu;
struct VN_MenuEntry;

// How menus are put together, for what reads and fills them.

__VN_Menu *vn_menuNew(int module); // with the closing entry alone; in no table; null no memory

// zeroed but for a copy of the label, whose first letter finds it
VN_MenuEntry vn_menuEntry(VN_MenuItemType kind, const char *label);

// The menu takes over what the entries own; before the closing entry for a place beyond it. 0 no memory: they stay the
// caller's
int vn_menuInsertEntries(__VN_Menu *menu, int place, int count, const VN_MenuEntry *entries);
void vn_menuRemoveEntries(__VN_Menu *menu, int place, int count); // not the closing entry
void vn_menuFreeEntry(VN_MenuEntry *entry);

const char *vn_menuEntryText(const VN_MenuEntry *entry); // what it shows
