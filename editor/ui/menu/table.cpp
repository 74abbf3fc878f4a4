// Changes to menus at run time

#include <algorithm>
#include <stdlib.h>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/system/text.h"
#include "editor/ui/menu.h"

// ---- Entries ----

// Calls change(menu, entry) if the entry exists.
template <class Change>
static int withEntry(int module, int menuId, int entry, const Change &change)
{
    __VN_Menu *menu = vn_menuWithId(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    // The last row can't be addressed: with a count of 5, entries 0 to 3 are accepted.
    if (entry < 0 || entry >= menu->count - 1)
        return VN_MENU_NO_ENTRY;
    return change(menu, menu->entries[entry]);
}

int VN_menuGetUserData(int module, int menuId, int entry, void **userData)
{
    // *userData is written only if the entry exists, so the caller must look at the answer first.
    return withEntry(module, menuId, entry, [&](__VN_Menu *, const VN_MenuEntry &menuEntry) {
        *userData = menuEntry.userData;
        return VN_MENU_DONE;
    });
}

int VN_menuSetUserData(int module, int menuId, int entry, void *userData)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &menuEntry) {
        // The entry's old data is released before the new is stored, so userData must not be the
        // pointer that the entry already holds. The release function stays and must suit the new
        // data too.
        if (menuEntry.userData && menuEntry.release)
            menuEntry.release(menuEntry.userData);
        menuEntry.userData = userData;
        return VN_MENU_DONE;
    });
}

int VN_menuGetUserId(int module, int menuId, int entry, int *userId)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, const VN_MenuEntry &menuEntry) {
        *userId = menuEntry.userId;
        return VN_MENU_DONE;
    });
}

int VN_menuSetUserId(int module, int menuId, int entry, int userId)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &menuEntry) {
        menuEntry.userId = userId;
        return VN_MENU_DONE;
    });
}

void VN_setMenuGhostId(int module, int menuId, int entry, int ghost)
{
    // The answer is dropped: an unknown menu or entry changes nothing, and the caller isn't told.
    withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &menuEntry) {
        menuEntry.ghost = ghost;
        return VN_MENU_DONE;
    });
}

int VN_menuDeleteItem(int module, int menuId, int entry)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *menu, const VN_MenuEntry &menuEntry) {
        // Entries that were not made at run time are refused.
        if (!menuEntry.dynamic)
            return VN_MENU_NOT_DYNAMIC;
        vn_menuRemoveEntries(menu, entry, 1);
        return VN_MENU_DONE;
    });
}

// ---- Menus that are filled at run time ----

static VN_MenuEntry dynamicEntry(VN_MenuItemType kind, const char *label, void *data, int dataId, bool custom,
                                 VN_MenuReleaseFunc release)
{
    VN_MenuEntry entry = vn_menuEntry(kind, label);
    entry.custom = custom;
    // This mark is what lets VN_menuDeleteItem and VN_menuEmptyDynamic remove the entry later.
    entry.dynamic = 1;
    entry.userData = data;
    entry.userId = dataId;
    entry.release = release;
    return entry;
}

// Takes over `entry` whatever the outcome: it goes into the menu or is freed here, so callers must
// not free it.
static int append(__VN_Menu *menu, VN_MenuEntry entry, int *index)
{
    // New entries go before the last row, which stays last. With a count of 5, the new entry gets
    // index 4.
    const int last = menu->count - 1;
    if (!vn_menuInsertEntries(menu, last, 1, &entry)) {
        vn_menuFreeEntry(&entry);
        return VN_MENU_NO_MEMORY;
    }
    if (index)
        *index = last;
    return VN_MENU_DONE;
}

int VN_menuCreateItem(int module, int menuId, const char *label, VN_MenuItemType kind, void *data, int dataId,
                      int custom, VN_MenuReleaseFunc release, int *entry)
{
    __VN_Menu *menu = vn_menuWithId(module, menuId);
    return menu ? append(menu, dynamicEntry(kind, label, data, dataId, custom, release), entry)
                : VN_MENU_UNKNOWN;
}

// Builds the submenu completely, then hangs it into the parent through a holder entry. data and
// dataIds may be null, which gives each entry null and 0; labels and kinds need `count` elements.
// *newId is set only on success.
int VN_menuCreateSubmenu(int module, int id, const char *title, int count, const char *const *labels,
                         const VN_MenuItemType *kinds, void **data, int *dataIds, int custom,
                         VN_MenuReleaseFunc release, int *newId)
{
    __VN_Menu *parent = vn_menuWithId(module, id);
    if (!parent)
        return VN_MENU_UNKNOWN;
    __VN_Menu *menu = vn_menuNew(module);
    if (!menu)
        return VN_MENU_NO_MEMORY;

    menu->id = vn_menuNewId(module);
    menu->direction = parent->direction;
    menu->title = stringCopy(title ? title : "");
    menu->dynamic = 1;
    menu->parent = parent;
    vn_menuRegister(menu);

    int answer = VN_MENU_DONE;
    // The first entry that can't be added ends the loop, and its error becomes the answer.
    for (int i = 0; i < count && answer == VN_MENU_DONE; ++i)
        answer = append(menu,
                        dynamicEntry(kinds[i], labels[i], data ? data[i] : nullptr, dataIds ? dataIds[i] : 0,
                                     custom, release),
                        nullptr);
    if (answer != VN_MENU_DONE) {
        // No entry of the parent holds the menu yet, so it must be freed directly.
        vn_popupFreeMenu(menu);
        return answer;
    }

    VN_MenuEntry holder = dynamicEntry(VN_MENU_SUBMENU, title, nullptr, /*dataId=*/0, custom, nullptr);
    // The holder has no label of its own; the title is kept in the submenu.
    free(holder.label);
    holder.label = nullptr;
    holder.submenu = menu;
    // The id is read while the menu is surely still there: append takes over the holder, and with
    // it the submenu.
    const int newMenu = menu->id;
    answer = append(parent, holder, nullptr);
    if (answer == VN_MENU_DONE && newId)
        *newId = newMenu;
    return answer;
}

// Removes a submenu by removing the entry of its parent that holds it. Only menus made at run time
// can be deleted.
int VN_menuDelete(int module, int submenuId)
{
    const __VN_Menu *menu = vn_menuWithId(module, submenuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    if (!menu->dynamic)
        return VN_MENU_NOT_DYNAMIC;

    __VN_Menu *parent = menu->parent;
    for (int i = 0; parent && i < parent->count; ++i)
        if (parent->entries[i].submenu == menu) {
            // The removal changes the array that the loop runs over, so the function returns at
            // once.
            vn_menuRemoveEntries(parent, i, 1);
            return VN_MENU_DONE;
        }
    // Reached if the menu has no parent, or if no entry of the parent holds it.
    return VN_MENU_NOT_IN_PARENT;
}

int VN_menuEmptyDynamic(int module, int menuId)
{
    __VN_Menu *menu = vn_menuWithId(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    const VN_MenuEntry *end = menu->entries + menu->count - 1;
    // Everything from the first dynamic entry up to the last row goes. This relies on dynamic
    // entries standing behind the fixed ones, where append puts them. With a count of 6 and the
    // first dynamic entry at 2, entries 2 to 4 are removed; without dynamic entries the number is
    // 0.
    const VN_MenuEntry *first = std::find_if(menu->entries, menu->entries + menu->count - 1,
                                             [](const VN_MenuEntry &entry) { return entry.dynamic != 0; });
    vn_menuRemoveEntries(menu, int(first - menu->entries), int(end - first));
    return VN_MENU_DONE;
}

int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build)
{
    __VN_Menu *menu = vn_menuWithId(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    // Replaces an earlier function; null takes it away, which is how VN_menuDetachBuildFunc works.
    menu->build = build;
    return VN_MENU_DONE;
}

int VN_menuDetachBuildFunc(int module, int menuId)
{
    return VN_menuAttachBuildFunc(module, menuId, nullptr);
}
