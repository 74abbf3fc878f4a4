// The menus of the modules' control panels: finding them, marking entries, and showing keys beside entries

#include <ctype.h>
#include <map>
#include <stdlib.h>
#include <string>
#include <string_view>
#include <strings.h>
#include <tuple>

#include "core/database/settings.h"
#include "core/dialog/menu.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"

// Finds menus through the groups of a module's panel, and changes the marks and key texts of their
// entries. Marks set before a module has its canvas wait in waitingMarks; vn_menuPutWaitingMarks
// must run once the panel's menus exist, to move them into the entries. For check marks, the
// setting behind an entry's command goes before the stored value, both when a menu is marked and
// when a mark is asked for. The last row of a menu can't be marked or given keys.
static constexpr int MODULES = 5; // with a panel

// Null if there is no such module or it has no panel yet; the mark functions take the second case
// as a sign to use waitingMarks.
static VN_Canvas *canvasOf(int module)
{
    return VN_network && module >= 0 && module < MODULES ? VN_network[module].canvas : nullptr;
}

static __VN_Menu *menuOfGroup(VN_Canvas *canvas, int id)
{
    const VN_Group *group =
        findGroup(canvas, PanelOrder::SECOND, [&](const VN_Group &each) { return each.id == id; });
    return group ? groupMenu(*group) : nullptr;
}

__VN_Menu *vn_menuFindButtonId(int module, int group)
{
    return menuOfGroup(canvasOf(module), group);
}

VN_Group *vn_menuFindButton(int module, int menuId)
{
    return findGroup(canvasOf(module), PanelOrder::SECOND, [&](const VN_Group &group) {
        return VN_menuFindRecursive(groupMenu(group), menuId) != nullptr;
    });
}

__VN_Menu *vn_menuFindMenu(int module, int menuId)
{
    __VN_Menu *menu = nullptr;
    // findGroup returns the group, so the test itself keeps the menu. Each failed test writes
    // null, which is then the result if no group has the menu.
    findGroup(canvasOf(module), PanelOrder::SECOND, [&](const VN_Group &group) {
        menu = VN_menuFindRecursive(groupMenu(group), menuId);
        return menu != nullptr;
    });
    return menu;
}

// ---- Marks ----

// Marks that are set before the modules have their panels. They are applied when the panels are made.
using Mark = std::tuple<int, int, int, int, bool>; // module, group, menu, entry, ghost
static std::map<Mark, int> waitingMarks;

// menuId may be the group's own menu or one nested below it. With a count of 5, entries 0 to 3 are
// accepted.
static VN_MenuEntry *entryInGroup(VN_Canvas *canvas, int group, int menuId, int entry)
{
    const __VN_Menu *menu = VN_menuFindRecursive(menuOfGroup(canvas, group), menuId);
    return menu && entry >= 0 && entry < menu->count - 1 ? &menu->entries[entry] : nullptr;
}

static int32_t &markOf(VN_MenuEntry &entry, bool ghost)
{
    return ghost ? entry.ghost : entry.check;
}

void VN_menuStateSet(int module, int group, int menuId, int entry, int markType, int state)
{
    if (VN_standaloneRenderer || module < 0 || module >= MODULES)
        return;

    VN_Canvas *canvas = canvasOf(module);
    // Any markType but 0 means ghost, so all of them share one key. A later call for the same mark
    // replaces the waiting state.
    if (!canvas)
        waitingMarks[{module, group, menuId, entry, markType != 0}] = state;
    else if (VN_MenuEntry *menuEntry = entryInGroup(canvas, group, menuId, entry))
        markOf(*menuEntry, markType != 0) = state;
}

// Returns whether the setting that this entry switches is on; -1: the entry switches no setting
static int settingOf(int module, int menuId, int entry)
{
    const char *command = vn_commandOfEntry(module, menuId, entry);
    return command ? vn_isSwitchedOn(command) : -1;
}

void vn_menuMarkSettings(__VN_Menu *menu)
{
    // Entries that switch no setting give -1 and keep the mark that VN_menuStateSet gave them.
    for (int i = 0; i < menu->count - 1; ++i)
        if (const int on = settingOf(menu->module, menu->id, i); on >= 0)
            menu->entries[i].check = on;
}

int VN_menuStateGet(int module, int group, int menuId, int entry, int markType)
{
    // Ghost marks never come from a setting, so they skip this.
    if (const int on = markType == VN_MARK_CHECKED ? settingOf(module, menuId, entry) : -1; on >= 0)
        return on;
    VN_Canvas *canvas = canvasOf(module);
    if (!canvas) {
        const auto mark = waitingMarks.find({module, group, menuId, entry, markType != 0});
        return mark != waitingMarks.end() ? mark->second : 0;
    }
    VN_MenuEntry *menuEntry = entryInGroup(canvas, group, menuId, entry);
    return menuEntry ? markOf(*menuEntry, markType != 0) : 0;
}

void vn_menuPutWaitingMarks(VN_Canvas *canvas, int module)
{
    for (auto mark = waitingMarks.begin(); mark != waitingMarks.end();) {
        // These names refer to the key inside the map, so they can't be used after the erase
        // below.
        const auto &[markedModule, group, menu, entry, ghost] = mark->first;
        if (markedModule != module) {
            ++mark;
            continue;
        }
        // A mark whose entry doesn't exist in the finished panel is dropped with the others.
        if (VN_MenuEntry *menuEntry = entryInGroup(canvas, group, menu, entry))
            markOf(*menuEntry, ghost) = mark->second;
        mark = waitingMarks.erase(mark);
    }
}

int VN_getMenuCustom(int module, int group, int menuId, int entry)
{
    const VN_MenuEntry *menuEntry = entryInGroup(canvasOf(module), group, menuId, entry);
    return menuEntry ? menuEntry->custom : 0;
}

// ---- Keys beside the entries ----

static std::string shownKeys(const char *keys)
{
    static constexpr struct {
        const char *name, *shown;
    } names[] = {{"leftshift", "LShift"}, {"rightshift", "RShift"}, {"leftalt", "LAlt"}, {"rightalt", "RAlt"},
                 {"leftctrl", "LCtrl"},   {"rightctrl", "RCtrl"},   {"backspace", "<-"}};

    std::string text;
    for (const char *c = keys ? keys : ""; *c; ++c)
        if (!isspace(static_cast<unsigned char>(*c)))
            text += *c;
    // Only a name at the very start is shortened, in upper or lower case. "LeftShift F" has become
    // "LeftShiftF" above and gives "LShiftF".
    for (const auto &[name, shown] : names) {
        const std::string_view word = name;
        if (strncasecmp(text.c_str(), name, word.size()) == 0)
            return shown + text.substr(word.size());
    }
    return text;
}

// Replaces the keys shown beside an entry. Null or blank keys remove them, and heldFor is then
// ignored. The keys "leftalt" held for "drag" give "LAlt + drag".
void vn_menuSetKbShortcut(int module, int menuId, int entry, const char *keys, int custom,
                          const char *heldFor)
{
    __VN_Menu *menu = vn_menuFindMenu(module, menuId);
    if (!menu || entry < 0 || entry >= menu->count - 1)
        return;

    std::string text = shownKeys(keys);
    if (!text.empty() && heldFor)
        text += std::string(" + ") + heldFor;
    VN_MenuEntry &shown = menu->entries[entry];
    // The entry owns its text, so the old one is freed before the copy is stored.
    free(shown.shortcut);
    shown.shortcut = text.empty() ? nullptr : stringCopy(text.c_str());
    shown.shortcutCustom = custom;
    // The new text may change the menu's width, so it and its submenus are placed again. The upper
    // corner on the side away from its submenus is passed, so the menu grows in the direction in
    // which they open.
    vn_popupPrepared(menu, menu->direction ? menu->x1 : menu->x2, menu->y2);
}
