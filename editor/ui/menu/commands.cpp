#include "editor/ui/menu/commands.h"

#include <string_view>

#include "core/editor_calls.h"
#include "core/model/active_module.h"

static const char *commandAt(int module, int group, int menu, int entry)
{
    if (module < 0 || module >= VN_MODULE_COUNT)
        return nullptr;
    for (const VN_CommandPlace &place : vn_commandPlaces[module])
        if (place.menu == menu && place.entry == entry && (menu || place.group == group))
            return place.command;
    return nullptr;
}

const char *vn_commandOfEntry(int module, int menu, int entry)
{
    return menu ? commandAt(module, 0, menu, entry) : nullptr;
}

const char *vn_commandOfButton(int module, int group)
{
    return commandAt(module, group, 0, 0);
}

void vn_markCommand(const char *command, int on)
{
    for (int module = 0; module < VN_MODULE_COUNT; ++module)
        for (const VN_CommandPlace &place : vn_commandPlaces[module])
            if (place.menu && std::string_view(place.command) == command)
                VN_menuStateSet(module, place.group, place.menu, place.entry, 0, on);
}
