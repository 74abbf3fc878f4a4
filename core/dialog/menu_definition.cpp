// Reads the definition of a menu: its id, its direction and the number of entries, then the kind and the label of each
// entry. The definition of a submenu follows its label. Each value has a line of its own; the rest of the line is a
// comment.

#include <algorithm>
#include <stdlib.h>
#include <string>
#include <vector>

#include "core/dialog/menu.h"
#include "core/dialog/menu_build.h"
#include "core/dialog/resource_text.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

// Limits the depth of submenus, since a damaged file could nest them without end.
static constexpr int DEEPEST = 16;

int vn_checkForMnemonic(const char *label, char **cleanLabel, char *mnemonic, int *position,
                        VN_mnemonicsTypes *type)
{
    std::string text = label ? label : "";
    const size_t alt = text.find('%');
    const size_t marker = alt != text.npos ? alt : text.find('@');
    const bool marked = marker != text.npos;
    if (marked)
        text.erase(marker, 1);

    *cleanLabel = stringCopy(text.c_str());
    *position = marked ? int(marker) : -1;
    *mnemonic = marked && marker < text.size() ? text[marker] : '\0';
    *type = !marked ? VN_MNEMONIC_NONE : alt != text.npos ? VN_MNEMONIC_ALT : VN_MNEMONIC_CTRL;
    return marked;
}

static int readNumberLine(FILE *file)
{
    const int value = nextNumber(file);
    skipLine(file);
    return value;
}

static VN_MenuEntry readEntry(FILE *file, VN_MenuItemType kind)
{
    char *label = vn_stringReading(file);
    VN_MenuEntry entry = vn_menuEntry(kind, "");
    free(entry.label);
    if (!vn_checkForMnemonic(label, &entry.label, entry.mnemonic, &entry.mnemonicPos, &entry.mnemonicType)) {
        // Without a marker, the first letter is the mnemonic, typed without Alt or Ctrl.
        entry.mnemonicPos = 0;
        entry.mnemonic[0] = entry.label ? entry.label[0] : '\0';
    }
    free(label);
    return entry;
}

// The effects that users have installed for this menu
static void addEffects(std::vector<VN_MenuEntry> &entries, const __VN_CustomStatus *module, int menuId)
{
    const custom_menu_list_struct *menu = module ? module->menus.next : nullptr;
    while (menu && menu->menu != menuId)
        menu = menu->next;

    for (custom_effect_list_struct *effect = menu ? menu->effects.next : nullptr; effect;
         effect = effect->next) {
        if (effect->latest != effect || !effect->name)
            continue;
        int length = 0;
        std::string label = effect->name;
        if (VN_cusEffectGetVersion(effect->name, &length) > 0)
            label.resize(std::min(label.size(), size_t(std::max(length, 0))));
        effect->menuItem = int(entries.size());
        entries.push_back(vn_menuEntry(VN_MENU_PLAIN, (label + " +").c_str()));
        entries.back().custom = 1;
    }
}

static __VN_Menu *readMenu(FILE *file, __VN_CustomStatus **lists, int listCount, int module, int depth)
{
    __VN_Menu *menu = vn_menuNew(module);
    if (!menu)
        return nullptr;

    menu->id = readNumberLine(file);
    menu->direction = readNumberLine(file);
    std::vector<VN_MenuEntry> entries;
    for (int nbLeft = readNumberLine(file); nbLeft > 0; --nbLeft) {
        const auto kind = static_cast<VN_MenuItemType>(readNumberLine(file));
        if (feof(file))
            break;
        VN_MenuEntry entry = readEntry(file, kind);
        if (entry.kind == VN_MENU_SUBMENU) {
            entry.submenu = depth < DEEPEST ? readMenu(file, lists, listCount, module, depth + 1) : nullptr;
            if (entry.submenu) {
                entry.submenu->parent = menu;
                std::swap(entry.submenu->title, entry.label);
            } else {
                entry.kind = VN_MENU_PLAIN;
            }
        }
        entries.push_back(entry);
    }
    for (int i = 0; lists && i < listCount; ++i)
        addEffects(entries, lists[i], menu->id);

    if (!vn_menuInsertEntries(menu, /*index=*/0, int(entries.size()), entries.data()))
        for (VN_MenuEntry &entry : entries)
            vn_menuFreeEntry(&entry);
    vn_menuRegister(menu);
    return menu;
}

__VN_Menu *vn_popupRead(FILE *file, __VN_CustomStatus **lists, int listCount, int moduleSlot)
{
    return file ? readMenu(file, lists, listCount, moduleSlot, /*depth=*/0) : nullptr;
}
