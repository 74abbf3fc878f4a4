// Finds menus by their ids. Each module has a table, and so have the views.

#include <iterator>
#include <map>
#include <vector>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"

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
    const auto entry = table->menus.find(menu->id);
    if (entry == table->menus.end() || entry->second != menu)
        return;
    table->menus.erase(entry);
    table->freeIds.push_back(menu->id);
}

int vn_menuNewId(int module)
{
    MenuTable &table = *tableOf(module);
    while (!table.freeIds.empty()) {
        const int id = table.freeIds.back();
        table.freeIds.pop_back();
        if (!table.menus.count(id))
            return id;
    }
    return table.menus.empty() ? INT16_MIN : table.menus.rbegin()->first + 1;
}

__VN_Menu *vn_menuWithId(int module, int id)
{
    const MenuTable *table = tableOf(module);
    const auto entry = table ? table->menus.find(id) : decltype(table->menus.end()){};
    return table && entry != table->menus.end() ? entry->second : nullptr;
}
