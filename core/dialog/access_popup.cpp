// Popup menus of dialogs: their entries, and which one is chosen

#include <stdio.h>

#include <string_view>
#include <vector>

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"

static __VN_Menu *menuOf(const __VN_Dialog *dialog, int item)
{
    const auto *popup = vn_dataOf<VN_PopupData>(dialog, item);
    return popup ? popup->menu : nullptr;
}

static const VN_MenuEntry *currentEntry(const __VN_Menu *menu)
{
    // `current` is checked against the count, since an empty menu can still have 0 there.
    return menu && menu->current >= 0 && menu->current < menu->count ? &menu->entries[menu->current]
                                                                     : nullptr;
}

void VN_setPopMenuSel(__VN_Dialog *dialog, int item, int menuId, int entry)
{
    // `menuId` is searched for from the top menu downward, so it may name a submenu. Only the menu
    // that is found gets the new choice; the functions below that read the choice look at the top
    // menu.
    __VN_Menu *topMenu = menuOf(dialog, item),
              *menu = topMenu ? VN_menuFindRecursive(topMenu, menuId) : nullptr;
    if (!topMenu)
        return;
    if (!menu || entry < 0 || entry >= menu->count) {
        // A wrong menu or entry is reported and the old choice stays.
        fprintf(stderr, "Dialog %d, item %d: menu %d has no entry %d\n", dialog->number, item, menuId, entry);
        return;
    }
    // The old mark must go before `current` changes, because `current` is what tells which entry
    // has it.
    if (currentEntry(menu))
        menu->entries[menu->current].check = 0;
    menu->current = entry;
    menu->entries[entry].check = 1;
}

void VN_setPopMenuGhost(__VN_Dialog *dialog, int item, int entry, int ghost)
{
    const __VN_Menu *menu = menuOf(dialog, item);
    // Entries count from 1 here, but from 0 in VN_setPopMenuSel. Submenus aren't searched.
    if (menu && entry >= 1 && entry <= menu->count)
        menu->entries[entry - 1].ghost = ghost;
}

int VN_popupGetSelItem(__VN_Dialog *dialog, int item)
{
    const __VN_Menu *menu = menuOf(dialog, item);
    // Counts from 0. The result 0 can also mean that the item has no popup menu.
    return menu ? menu->current : 0;
}

const char *VN_popupGetItemName(__VN_Dialog *dialog, int item)
{
    const VN_MenuEntry *entry = currentEntry(menuOf(dialog, item));
    // The label still belongs to the menu: the caller mustn't free it, nor keep it after the
    // entries are replaced.
    return entry ? entry->label : nullptr;
}

int VN_popupSelectByText(__VN_Dialog *dialog, int item, int menuId, const char *text)
{
    const __VN_Menu *menu = menuOf(dialog, item);
    if (!menu || !text)
        return 0;
    // The search runs backward, so the last of several equal labels wins. With 5 entries it starts
    // at 3; with one or none it doesn't start at all.
    int index = menu->count - 2; // the last entry closes the menu
    while (index >= 0 && (menu->entries[index].kind == VN_MENU_SUBMENU || !menu->entries[index].label ||
                          std::string_view(text) != menu->entries[index].label))
        --index;
    // Without a match the first entry is chosen all the same, and only the result 0 tells the
    // caller.
    VN_setPopMenuSel(dialog, item, menuId, index < 0 ? 0 : index);
    return index >= 0;
}

void VN_popupReplaceItemList(__VN_Dialog *dialog, int item, int menuId, int count, const char *const *labels)
{
    __VN_Menu *topMenu = menuOf(dialog, item),
              *menu = topMenu ? VN_menuFindRecursive(topMenu, menuId) : nullptr;
    if (!menu || count < 0)
        return;
    std::vector<VN_MenuEntry> entries;
    for (int i = 0; i < count; ++i) {
        entries.push_back(vn_menuEntry(VN_MENU_PLAIN, labels[i]));
        entries.back().dynamic = 1;
    }
    vn_menuRemoveEntries(menu, /*index=*/0, menu->count - 1);
    // On success the entries belong to the menu. On failure they still belong to this function,
    // which has to free them one by one.
    if (!vn_menuInsertEntries(menu, /*index=*/0, count, entries.data()))
        for (VN_MenuEntry &entry : entries)
            vn_menuFreeEntry(&entry);
    // The old index referred to a removed entry. It is reset first, so that it doesn't survive if
    // the call below refuses the choice.
    menu->current = 0;
    VN_setPopMenuSel(dialog, item, menuId, /*entry=*/0);
}
