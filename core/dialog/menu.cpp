/*
 * Builds, changes and frees menus, which are trees of entries with submenus. A new menu starts
 * with its closing entry, and inserting or removing others keeps that one last and moves the
 * remembered rows along with their entries. Freeing a menu frees its entries, which in turn free
 * their submenus.
 */
#include "core/dialog/menu.h"

#include <algorithm>
#include <stdlib.h>
#include <string.h>

#include "core/dialog/menu_build.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// ---- Entries ----

VN_MenuEntry vn_menuEntry(VN_MenuItemType kind, const char *label)
{
    VN_MenuEntry entry = {};
    entry.kind = kind;
    entry.label = stringCopy(label ? label : "");
    // The second character is already 0, so this is a string of one letter, or an empty one if
    // there is no label.
    entry.mnemonic[0] = entry.label ? entry.label[0] : '\0';
    return entry;
}

void vn_menuFreeEntry(VN_MenuEntry *entry)
{
    vn_popupFreeMenu(entry->submenu);
    free(entry->label);
    free(entry->shortcut);
    *entry = {};
}

const char *vn_menuEntryText(const VN_MenuEntry *entry)
{
    const char *text =
        entry->kind == VN_MENU_SUBMENU && entry->submenu ? entry->submenu->title : entry->label;
    return text ? text : "";
}

int vn_menuInsertEntries(__VN_Menu *menu, int index, int count, const VN_MenuEntry *entries)
{
    if (count <= 0)
        return 1;
    auto *grown = static_cast<VN_MenuEntry *>(
        VN_realloc(menu->entries, (size_t(menu->count) + size_t(count)) * sizeof(VN_MenuEntry)));
    // Neither count nor rows have changed yet, so the caller can still free its entries.
    if (!grown)
        return 0;

    menu->entries = grown;
    const int closing = menu->count - 1;
    index = std::clamp(index, 0, closing);
    // The closing entry moves too. With 4 entries, index 9 is clamped to 3; inserting 2 puts the
    // closing entry at 5.
    memmove(grown + index + count, grown + index, size_t(menu->count - index) * sizeof(VN_MenuEntry));
    // Copies the records with their pointers, not the labels or submenus behind them, so the
    // caller must not free those afterwards.
    std::copy(entries, entries + count, grown + index);
    menu->count += count;
    // The closing entry can't be the current one: a menu that was empty starts with its first entry.
    for (int32_t *row : {&menu->current, &menu->savedCurrent})
        if (*row >= index && *row < closing)
            *row += count;
    return 1;
}

void vn_menuRemoveEntries(__VN_Menu *menu, int index, int count)
{
    index = std::max(index, 0);
    // count is limited before the addition, so that a huge value can't overflow. With 6 entries,
    // index 2 and count 10 give end 5, which leaves the closing entry alone.
    const int end = std::min(index + std::min(count, menu->count), menu->count - 1);
    if (index >= end)
        return;

    std::for_each(menu->entries + index, menu->entries + end,
                  [](VN_MenuEntry &entry) { vn_menuFreeEntry(&entry); });
    std::copy(menu->entries + end, menu->entries + menu->count, menu->entries + index);
    menu->count -= end - index;
    // Removing entries 2 and 3 turns row 5 into 3 and row 3, whose entry is gone, into 0; row 1
    // stays.
    for (int32_t *row : {&menu->current, &menu->savedCurrent})
        *row = *row >= end ? *row - (end - index) : *row >= index ? 0 : *row;
}

// ---- Menus ----

__VN_Menu *vn_menuNew(int module)
{
    auto *menu = static_cast<__VN_Menu *>(VN_calloc(1, sizeof(__VN_Menu)));
    auto *closing = static_cast<VN_MenuEntry *>(VN_calloc(1, sizeof(VN_MenuEntry)));
    // One of the two may have been allocated; free accepts null for the other.
    if (!menu || !closing) {
        free(menu);
        free(closing);
        return nullptr;
    }
    *closing = vn_menuEntry(VN_MENU_PLAIN, "EXIT POPUP");
    menu->direction = 1;
    menu->id = -1;
    menu->module = module;
    menu->entries = closing;
    menu->count = 1;
    return menu;
}

void vn_popupFreeMenu(__VN_Menu *menu)
{
    if (!menu)
        return;

    // Must come before the memory is freed, or the menu table would keep a pointer to it.
    vn_menuForget(menu);
    for (int i = 0; i < menu->count; ++i)
        vn_menuFreeEntry(&menu->entries[i]);
    free(menu->entries);
    free(menu->title);
    free(menu);
}

__VN_Menu *VN_menuFindRecursive(__VN_Menu *menu, int menuId)
{
    // Null ends the search here, so entries without a submenu need no check below. The menu itself
    // is compared first, then each submenu with all that it holds.
    if (!menu || menu->id == menuId)
        return menu;
    for (int i = 0; i < menu->count; ++i)
        if (__VN_Menu *result = VN_menuFindRecursive(menu->entries[i].submenu, menuId))
            return result;
    return nullptr;
}

const char *vn_getMenuTitle(const __VN_Menu *menu)
{
    return menu ? menu->title : nullptr;
}

static VN_MenuEntry *entryOf(const __VN_Menu *menu, int entry)
{
    // Numbers outside the menu give null, and the callers then change nothing.
    return menu && entry >= 0 && entry < menu->count ? &menu->entries[entry] : nullptr;
}

const char *VN_getMenuItemName(const __VN_Menu *menu)
{
    const VN_MenuEntry *entry = entryOf(menu, menu ? menu->current : 0);
    return entry && entry->kind != VN_MENU_SUBMENU ? entry->label : nullptr;
}

void VN_setMenuFlag(__VN_Menu *menu, int entry, int check)
{
    if (VN_MenuEntry *marked = entryOf(menu, entry)) {
        marked->check = check;
        // Also when the mark is taken away. Marks of other entries stay, so a caller that wants a
        // single one must clear the rest.
        menu->current = entry;
    }
}

void VN_setMenuGhost(__VN_Menu *menu, int entry, int ghost)
{
    if (VN_MenuEntry *marked = entryOf(menu, entry))
        marked->ghost = ghost;
}
