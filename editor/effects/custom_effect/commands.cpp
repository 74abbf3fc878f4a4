// Commands on the effect whose icon is selected

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/status.h"
#include "editor/effects/custom_dialog.h"
#include "editor/effects/custom_effect.h"
#include "editor/view/fastplay.h"

// Returns the effect of the icon that was selected last, or null after showing an error, so
// callers can simply return. A selected model that isn't an icon is an error too, as is an icon
// without an effect.
static custom_effect_list_struct *selectedEffect()
{
    const __VN_GrafNode *node = vn_currentGrafList() ? vn_currentGrafList()->lastSelected : nullptr;
    __VN_Model *icon = vn_modelOf(node);
    if (!icon || icon->role != VN_ALGO_CUS_ICON) {
        VN_displayStatusError("An icon must be selected.");
        return nullptr;
    }
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect)
        VN_displayStatusError("Icon is not active!");
    return effect;
}

// Keeps the present result of the effect as the models' own shape.
static void keepResults(const custom_effect_list_struct *effect)
{
    for (const custom_command_list_struct *command = effect->commands.next; command;
         command = command->next) {
        // These types change the shape of a model. Other commands leave nothing to keep here.
        const bool deforms = command->type == VN_CUS_REPLACE ||
                             command->type == VN_CUS_REPLACE_KEEP_NORMALS ||
                             command->type == VN_CUS_KEY_SHAPE || command->type == VN_CUS_KEY_ALL_SHAPES;
        // Keeps the whole hierarchy below the model, unless the command that names the model is of
        // the fixed type, which stands for this one alone.
        if (deforms && command->modelCommand && command->modelCommand->model)
            vn_cusTransferToData(command->modelCommand->model,
                                 /*hierarchy=*/command->modelCommand->type != VN_CUS_FIXED_MODEL);
    }

    // Effects of a shared object list their results here instead. For other effects data is null,
    // and the loop is skipped.
    const VN_CustomDsoData *data = effect->dsoData;
    const int firstRule = VN_reldictGetRelIndexFromName(&VN_RD, effect->module->name, effect->name);
    // Result line n follows rule firstRule + n, so the rules of an effect must lie next to each
    // other. If the effect has no rules, firstRule is negative and nothing is done.
    for (int line = 0; data && firstRule >= 0 && line < data->nbResLines; ++line)
        for (int i = 0; i < data->resOccurrences[line]; ++i) {
            // The results of all lines lie in one array. Those of a line are found from its start,
            // plus the number of the occurrence.
            const VN_CustomElem &result = data->results[vn_cusLineStart(data->resOccurrences, line) + i];
            if (result.chapid != chapters::models)
                continue;
            const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), result.chapid, result.elemid);
            __VN_Model *model = vn_modelOf(elem);
            const int scope = VN_reldictGetScope(&VN_RD, firstRule + line, /*result=*/1);
            // With tree scope the work starts at the root and takes in everything below. With node
            // scope just the model itself is kept, and with other scopes the model and its
            // hierarchy.
            if (model)
                vn_cusTransferToData(scope == VN_SCOPE_TREE ? VN_modelRoot(model) : model,
                                     scope != VN_SCOPE_NODE);
        }
}

void VN_cusFreeze()
{
    const custom_effect_list_struct *effect = selectedEffect();
    if (!effect)
        return;

    // Must come before the icon is deleted, because it reads the commands and results of the
    // effect. The effect isn't used after the deletion.
    keepResults(effect);
    VN_graflistDeleteGrafnode(vn_currentGrafList(),
                              VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL));
    VN_sceneRefresh(); // evaluates other effects on these models again
}

void VN_cusActivateEffect(int on)
{
    if (custom_effect_list_struct *effect = selectedEffect()) {
        // The effect stays in place with its values, so it can be attached again. The refresh
        // shows the scene with or without its result.
        effect->active = on;
        VN_fastSetDirty();
        VN_sceneRefresh();
        VN_displayStatus(on ? "Effect re-attached." : "Effect detached.");
    }
}

void VN_cusEditParameters()
{
    custom_effect_list_struct *effect = selectedEffect();
    if (!effect)
        return;
    // Checked before the dialog is filled, as filling it is followed by a call to the effect's own
    // function.
    if (vn_cusIsDso(effect) && effect->disabled)
        return VN_displayStatusError("The effect reported a fatal error and is disabled.");
    if (!effect->dialog.dialog)
        return VN_displayStatusError("This effect has no parameters.");
    // The items are filled before the effect's function is called, so that it finds the present
    // values and may change them. For a shared object the dialog then only adds the frame number
    // and doesn't fill the items again, which would undo those changes.
    vn_cusShowValues(effect->dialog.dialog, effect->dialog.values.next, VN_frameCurrent);
    if (vn_cusIsRefusal(vn_cusCall(effect, VN_CUS_ENTRY_DIALOG_EDIT, VN_CUS_STATE_DIALOG_EDIT)))
        return vn_cusDisable(effect);

    const int answer = vn_cusShowDialog(effect, /*edit=*/true);
    // Cancel doesn't disable the effect. Only a refusal by one of its functions does.
    if (vn_cusIsDso(effect) && (answer == VN_CUSDIALOG_FAILED || answer == VN_CUSDIALOG_STOPPED))
        return vn_cusDisable(effect);

    // Also done after Cancel, since values may have changed while the dialog was open, for example
    // with its Apply button.
    vn_modelMarkChanged(effect->icon, VN_CHANGED_GEOMETRY);
    vn_evaluatePresentFrame();
}

// Looks through the menus of a module for the entry and runs its effect. The result tells whether
// the entry was found, not whether the effect succeeded, so a failed effect isn't taken for a
// missing menu.
static bool runEntry(__VN_CustomStatus *module, int menuId, int entry)
{
    // Several menus in the list may have the same number. Those with another number get an empty
    // inner loop.
    for (custom_menu_list_struct *menu = module->menus.next; menu; menu = menu->next)
        for (custom_effect_list_struct *effect = menu->menu == menuId ? menu->effects.next : nullptr; effect;
             effect = effect->next)
            if (effect->menuItem == entry) {
                // The effect runs only if it could be made ready, and completion is reported only
                // for a positive result. With 0 or a negative number the user sees no message from
                // here.
                if (vn_cusMakeReady(module, effect) &&
                    VN_cusEffect(module, effect, VN_frameToSec(VN_frameCurrent), /*update=*/0, /*dialog=*/1,
                                 /*driver=*/nullptr) > 0)
                    VN_displayStatus("Custom effect completed.");
                return true;
            }
    return false;
}

static void runMenu(__VN_CustomStatus *module, int menuId, int entry)
{
    // Entries of the Motion menus may also belong to channel drivers, which have their own list.
    // It is searched second, and for this module alone.
    if (!runEntry(module, menuId, entry) &&
        !(module == &VN_cusMotion && runEntry(&VN_cusChns, menuId, entry)))
        fprintf(stderr, "custom menu %d not found on custom list!\n", menuId);
}

void VN_cusModelMenu(int menuId, int entry)
{
    runMenu(&VN_cusModel, menuId, entry);
}

void VN_cusMotionMenu(int menuId, int entry)
{
    // The curve menus are built while the program runs and aren't in the module's list, so they
    // are tried first. Once one of them has taken the entry, the list must not be searched, or it
    // would report a missing menu.
    if (!vn_cusRunCurveMenu(menuId, entry))
        runMenu(&VN_cusMotion, menuId, entry);
}

void VN_cusMatterMenu(int menuId, int entry)
{
    runMenu(&VN_cusMatter, menuId, entry);
}

void VN_cusToolsMenu(int menuId, int entry)
{
    runMenu(&VN_cusTools, menuId, entry);
}

void VN_cusActorMenu(int menuId, int entry)
{
    runMenu(&VN_cusActor, menuId, entry);
}
