// Two menus of the Motion module for the effects whose icons are selected: one shows the curves of their values in the
// f-curve editor, the other makes these curves level. Each time they open, they are filled with a submenu for each kind
// of effect.

#include <string.h>

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/edited_curves.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/playctrl.h"
#include "core/dialog/menu.h"
#include "core/kinematics/algo_type.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/system/errors.h"
#include "core/system/text.h"
#include "editor/effects/custom_effect.h"
#include "editor/fcurve_editor.h"
#include "editor/ui/menu.h"
#include "editor/view/layout.h"

namespace
{

// Numbers of the two parent menus. Their submenus get numbers of their own, so vn_cusRunCurveMenu
// recognises them by their parent.
enum { SHOW_MENU = 2050, RESET_MENU = 2051 };
// Label of entry 0 in each submenu, which stands for all values.
constexpr const char *everything = "All";

using Effects = std::map<std::string, std::vector<custom_effect_list_struct *>>; // by module and name

// Groups the effects of the selected icons, so that several instances of one effect share a
// submenu. The key, such as "module/name", is also the title of the submenu, and
// vn_cusRunCurveMenu uses it to find the group again.
Effects selectedEffects()
{
    Effects effects;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *icon = node->selected ? vn_modelOf(node) : nullptr;
        __VN_CustomStatus *module;
        // Effect stays null for nodes that aren't selected or aren't icons, and module must not be
        // read then.
        custom_effect_list_struct *effect =
            icon && icon->role == VN_ALGO_CUS_ICON ? VN_cusGetEffectByIcon(icon, &module) : nullptr;
        if (effect)
            effects[std::string(module->name) + "/" + effect->name].push_back(effect);
    }
    return effects;
}

// Calls work(effect, value, component) for each value that has a curve
template <class Work>
void eachCurve(const std::vector<custom_effect_list_struct *> &effects, Work work)
{
    for (custom_effect_list_struct *effect : effects)
        for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
            for (int i = 0; i < 4; ++i)
                if (value->fcv[i])
                    work(effect, value, i);
}

// Returns a short name, such as the curves of other objects have.
std::string labelOf(const custom_effect_list_struct *effect, const custom_value_struct *value)
{
    // Looks for the attribute with the name of the value and takes the name of its first curve. If
    // the group, the attribute or that name is missing, the value's own name is used.
    __VN_AttribGroup *group =
        VN_attdictGetAttGrpByPath(&VN_ATD, (std::string(effect->module->name) + "/" + effect->name).c_str());
    for (int i = 0; group && i < VN_attdictAttGrpGetNbAttributes(group); ++i) {
        const VN_Attribute *attribute = VN_attdictAttGrpGetAttribute(&VN_ATD, group, i);
        if (attribute && vn_textsEqual(attribute->name, value->name) && attribute->nbFcvs > 0 &&
            attribute->fcvNames[0])
            return attribute->fcvNames[0];
    }
    return value->name;
}

void showCurve(const custom_effect_list_struct *effect, const custom_value_struct *value, int component,
               bool isFirst)
{
    std::string name = std::string(effect->icon->name) + "." + labelOf(effect, value);
    // Only colours have a letter for each component: 0 gives R and 3 gives A, so the red curve is
    // named like "icon.label.R".
    if (value->type == VN_CUSTOM_COLOUR)
        name += std::string(".") + "RGBA"[component];
    VN_customFcvScnglAdd(value->fcv[component], name.c_str(), isFirst);
}

} // namespace

// Builds the submenus anew from the present selection. Returns 0 for a menu that isn't one of the
// two, and 1 if no effect is selected or a submenu couldn't be made.
int VN_cusBuildFcvMenu(int module, int menuId)
{
    if (menuId != SHOW_MENU && menuId != RESET_MENU)
        return 0;
    // Removes the submenus of the last selection, which would otherwise stay beside the new ones.
    VN_menuEmptyDynamic(module, menuId);
    const Effects effects = selectedEffects();
    for (const auto &[name, instances] : effects) {
        std::vector<const char *> labels = {everything};
        eachCurve(instances, [&](const auto *, const custom_value_struct *value, int) {
            // A value appears once, even if several of its components or several instances have
            // curves. A colour with four curves gives one label. The labels point to the names in
            // the effects and aren't copied here.
            if (std::none_of(labels.begin(), labels.end(),
                             [=](const char *label) { return strcmp(label, value->name) == 0; }))
                labels.push_back(value->name);
        });
        const std::vector<VN_MenuItemType> kinds(labels.size(), VN_MENU_PLAIN);
        // With just one label, the one for all values, no value has a curve, and the effect gets
        // no submenu.
        if (labels.size() > 1 &&
            VN_menuCreateSubmenu(module, menuId, name.c_str(), int(labels.size()), labels.data(),
                                 kinds.data(), /*data=*/nullptr, /*dataIds=*/nullptr, /*custom=*/1,
                                 /*release=*/nullptr, /*newId=*/nullptr) != 0)
            return 1;
    }
    return effects.empty();
}

int VN_cusSetupDynamicMenus()
{
    for (const int menu : {SHOW_MENU, RESET_MENU})
        if (VN_menuAttachBuildFunc(VN_MODULE_MOTION, menu, VN_cusBuildFcvMenu) != 0) {
            VN_error(VN_ERR_ERROR, "Could not create the f-curve menus for selected custom effects");
            return 0;
        }
    return 1;
}

// The number is that of a submenu, so its parent tells whether to show or to level the curves.
// False leaves the entry to the caller's search in the module's list.
bool vn_cusRunCurveMenu(int menuId, int entry)
{
    const __VN_Menu *menu = vn_menuFindMenu(VN_MODULE_MOTION, menuId);
    const int kind = menu && menu->parent ? menu->parent->id : 0;
    if ((kind != SHOW_MENU && kind != RESET_MENU) || entry < 0 || entry >= menu->count - 1)
        return false;

    const std::string wanted = menu->entries[entry].label;
    // The selection is read again instead of being kept from when the menu was built, so no
    // pointers to effects have to outlive that call.
    const Effects effects = selectedEffects();
    const auto match = effects.find(menu->title);
    // The entry does belong to these menus, even if no selected effect matches it, so the caller
    // must not search further.
    if (match == effects.end())
        return true;

    bool isFirst = true;
    // Empties the editor once, before the first curve is added.
    if (kind == SHOW_MENU)
        VN_fcvScnglClear();
    eachCurve(match->second, [&](const custom_effect_list_struct *effect, custom_value_struct *value, int i) {
        // Entry 0 takes all curves. Other entries take the values with that name, in all instances
        // and with all their components.
        if (entry > 0 && wanted != value->name)
            return;
        if (kind == SHOW_MENU)
            showCurve(effect, value, i, isFirst);
        else
            vn_cusMakeLevel(value->fcv[i], VN_fcurveFrameValue(value->fcv[i], VN_frameCurrent));
        // Comes after the return for other names, so the first curve that is really shown is
        // marked as first, even if others were passed over before it.
        isFirst = false;
    });
    // Levelling changes the values of the effects, so the scene is refreshed. Showing curves
    // changes nothing in the scene and just brings up their window.
    if (kind == RESET_MENU) {
        VN_sceneRefresh();
        return true;
    }
    VN_windowSetFcurveActive();
    return true;
}
