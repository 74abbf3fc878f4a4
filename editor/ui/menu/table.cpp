// The table of menus by module and id, and changes to menus at run time

#include <algorithm>
#include <iterator>
#include <map>
#include <stdlib.h>
#include <vector>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/editor_calls.h"
#include "core/system/text.h"
#include "editor/ui/menu.h"

struct MenuTable {
    std::map<int, __VN_Menu *> menus;
    std::vector<int> freeIds; // ids of deleted submenus, the last one on top
};
static MenuTable tables[6];

static MenuTable *tableOf(int module)
{
    return module >= 0 && module < int(std::size(tables)) ? &tables[module] : nullptr;
}

void VN_menuTableInit()
{
    for (MenuTable &table : tables)
        table = {};
}

void vn_menuRegister(__VN_Menu *menu)
{
    if (MenuTable *table = tableOf(menu->module))
        table->menus[menu->id] = menu;
}

// If another menu has the same id by now, the table keeps that one.
void vn_menuForget(const __VN_Menu *menu)
{
    MenuTable *table = tableOf(menu->module);
    if (!table)
        return;
    const auto found = table->menus.find(menu->id);
    if (found == table->menus.end() || found->second != menu)
        return;
    table->menus.erase(found);
    table->freeIds.push_back(menu->id);
}

static int newId(MenuTable &table)
{
    while (!table.freeIds.empty()) {
        const int id = table.freeIds.back();
        table.freeIds.pop_back();
        if (!table.menus.count(id))
            return id;
    }
    return table.menus.empty() ? INT16_MIN : table.menus.rbegin()->first + 1;
}

static __VN_Menu *find(int module, int menuId)
{
    const MenuTable *table = tableOf(module);
    const auto found = table ? table->menus.find(menuId) : decltype(table->menus.end()){};
    return table && found != table->menus.end() ? found->second : nullptr;
}

// ---- Entries ----

// Calls change(menu, entry) if the entry exists.
template <class Change>
static int withEntry(int module, int menuId, int entry, const Change &change)
{
    __VN_Menu *menu = find(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    if (entry < 0 || entry >= menu->count - 1)
        return VN_MENU_NO_ENTRY;
    return change(menu, menu->entries[entry]);
}

int VN_menuGetUserData(int module, int menuId, int entry, void **userData)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, const VN_MenuEntry &found) {
        *userData = found.userData;
        return VN_MENU_DONE;
    });
}

int VN_menuSetUserData(int module, int menuId, int entry, void *userData)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &found) {
        if (found.userData && found.release)
            found.release(found.userData);
        found.userData = userData;
        return VN_MENU_DONE;
    });
}

int VN_menuGetUserId(int module, int menuId, int entry, int *userId)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, const VN_MenuEntry &found) {
        *userId = found.userId;
        return VN_MENU_DONE;
    });
}

int VN_menuSetUserId(int module, int menuId, int entry, int userId)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &found) {
        found.userId = userId;
        return VN_MENU_DONE;
    });
}

void VN_setMenuGhostId(int module, int menuId, int entry, int ghost)
{
    withEntry(module, menuId, entry, [&](__VN_Menu *, VN_MenuEntry &found) {
        found.ghost = ghost;
        return VN_MENU_DONE;
    });
}

int VN_menuDeleteItem(int module, int menuId, int entry)
{
    return withEntry(module, menuId, entry, [&](__VN_Menu *menu, const VN_MenuEntry &found) {
        if (!found.dynamic)
            return VN_MENU_NOT_DYNAMIC;
        vn_menuRemoveEntries(menu, entry, 1);
        return VN_MENU_DONE;
    });
}

// ---- Menus that are filled at run time ----

static VN_MenuEntry dynamicEntry(VN_MenuItemType kind, const char *label, void *data, int dataId, int custom,
                                 VN_MenuReleaseFunc release)
{
    VN_MenuEntry entry = vn_menuEntry(kind, label);
    entry.custom = custom;
    entry.dynamic = 1;
    entry.userData = data;
    entry.userId = dataId;
    entry.release = release;
    return entry;
}

static int append(__VN_Menu *menu, VN_MenuEntry entry, int *place)
{
    const int last = menu->count - 1;
    if (!vn_menuInsertEntries(menu, last, 1, &entry)) {
        vn_menuFreeEntry(&entry);
        return VN_MENU_NO_MEMORY;
    }
    if (place)
        *place = last;
    return VN_MENU_DONE;
}

int VN_menuCreateItem(int module, int menuId, const char *label, VN_MenuItemType kind, void *data, int dataId,
                      int custom, VN_MenuReleaseFunc release, int *entry)
{
    __VN_Menu *menu = find(module, menuId);
    return menu ? append(menu, dynamicEntry(kind, label, data, dataId, custom, release), entry)
                : VN_MENU_UNKNOWN;
}

int VN_menuCreateSubmenu(int module, int id, const char *title, int count, const char *const *labels,
                         const VN_MenuItemType *kinds, void **data, int *dataIds, int custom,
                         VN_MenuReleaseFunc release, int *newIdOut)
{
    __VN_Menu *parent = find(module, id);
    if (!parent)
        return VN_MENU_UNKNOWN;
    __VN_Menu *menu = vn_menuNew(module);
    if (!menu)
        return VN_MENU_NO_MEMORY;

    menu->id = newId(*tableOf(module));
    menu->direction = parent->direction;
    menu->title = stringCopy(title ? title : "");
    menu->dynamic = 1;
    menu->parent = parent;
    vn_menuRegister(menu);

    int answer = VN_MENU_DONE;
    for (int i = 0; i < count && answer == VN_MENU_DONE; ++i)
        answer = append(menu,
                        dynamicEntry(kinds[i], labels[i], data ? data[i] : nullptr, dataIds ? dataIds[i] : 0,
                                     custom, release),
                        nullptr);
    if (answer != VN_MENU_DONE) {
        vn_popupFreeMenu(menu);
        return answer;
    }

    VN_MenuEntry holder = dynamicEntry(VN_MENU_SUBMENU, title, nullptr, 0, custom, nullptr);
    free(holder.label);
    holder.label = nullptr;
    holder.submenu = menu;
    const int newMenu = menu->id;
    answer = append(parent, holder, nullptr);
    if (answer == VN_MENU_DONE && newIdOut)
        *newIdOut = newMenu;
    return answer;
}

int VN_menuDelete(int module, int submenuId)
{
    const __VN_Menu *menu = find(module, submenuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    if (!menu->dynamic)
        return VN_MENU_NOT_DYNAMIC;

    __VN_Menu *parent = menu->parent;
    for (int i = 0; parent && i < parent->count; ++i)
        if (parent->entries[i].submenu == menu) {
            vn_menuRemoveEntries(parent, i, 1);
            return VN_MENU_DONE;
        }
    return VN_MENU_NOT_IN_PARENT;
}

int VN_menuEmptyDynamic(int module, int menuId)
{
    __VN_Menu *menu = find(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    const VN_MenuEntry *end = menu->entries + menu->count - 1;
    const VN_MenuEntry *first = std::find_if(menu->entries, menu->entries + menu->count - 1,
                                             [](const VN_MenuEntry &entry) { return entry.dynamic != 0; });
    vn_menuRemoveEntries(menu, int(first - menu->entries), int(end - first));
    return VN_MENU_DONE;
}

int VN_menuAttachBuildFunc(int module, int menuId, VN_MenuBuildFunc build)
{
    __VN_Menu *menu = find(module, menuId);
    if (!menu)
        return VN_MENU_UNKNOWN;
    menu->build = build;
    return VN_MENU_DONE;
}

int VN_menuDetachBuildFunc(int module, int menuId)
{
    return VN_menuAttachBuildFunc(module, menuId, nullptr);
}
