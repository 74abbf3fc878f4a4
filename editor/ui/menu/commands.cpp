/*
 * Translates between places in menus or panels and command names by searching each module's table
 * of entries. One search gets the name at a place, the other visits the menu entries that carry a
 * name, and moving an entry to another module uses both. Marks and key texts go through all
 * modules, so a command looks the same wherever it appears.
 */
#include "editor/ui/menu/commands.h"

#include <string.h>

#include "core/model/active_module.h"
#include "editor/ui/menu.h"

static const char *commandAt(int module, int group, int menu, int entry)
{
    if (module < 0 || module >= VN_MODULE_COUNT)
        return nullptr;
    // The group counts only for buttons, which are stored with menu 0.
    for (const VN_CommandEntry &each : vn_commandEntries[module])
        if (each.menu == menu && each.entry == entry && (menu || each.group == group))
            return each.command;
    return nullptr;
}

const char *vn_commandOfEntry(int module, int menu, int entry)
{
    // Menu 0 would find a button of group 0 instead of an entry.
    return menu ? commandAt(module, /*group=*/0, menu, entry) : nullptr;
}

const char *vn_commandOfButton(int module, int group)
{
    return commandAt(module, group, /*menu=*/0, /*entry=*/0);
}

// Calls act(entry) for each menu entry of a module that has this command.
template <class Act>
static void forEntries(int module, const char *command, const Act &act)
{
    for (const VN_CommandEntry &each : vn_commandEntries[module])
        if (each.menu && strcmp(each.command, command) == 0)
            act(each);
}

int vn_entryInModule(int menu, int entry, int from, int to)
{
    const char *command = vn_commandOfEntry(from, menu, entry),
               *otherCommand = vn_commandOfEntry(to, menu, entry);
    // The number also stays when the source has no command there.
    if (!command || from == to || (otherCommand && strcmp(otherCommand, command) == 0))
        return entry;
    // If entry 3 has its command at entry 5 of the same menu in the other module, this gives 5.
    // The last match wins; -1 means the menu lacks it.
    int result = -1;
    forEntries(to, command, [&](const VN_CommandEntry &each) {
        if (each.menu == menu)
            result = each.entry;
    });
    return result;
}

void vn_markCommand(const char *command, bool on)
{
    for (int module = 0; module < VN_MODULE_COUNT; ++module)
        forEntries(module, command, [=](const VN_CommandEntry &each) {
            VN_menuStateSet(module, each.group, each.menu, each.entry, VN_MARK_CHECKED, on);
        });
}

void vn_showCommandKeys(const char *command, const char *keys, const char *heldFor)
{
    for (int module = 0; module < VN_MODULE_COUNT; ++module)
        forEntries(module, command, [=](const VN_CommandEntry &each) {
            vn_menuSetKbShortcut(module, each.menu, each.entry, keys, /*custom=*/0, heldFor);
        });
}
