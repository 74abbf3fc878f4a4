// Runs an effect: calls its shared object, or runs its commands one by one.

#include <utility>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/former_selection.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"

custom_effect_list_struct *vn_cusDialogEffect = nullptr;
vn_CusPicks *vn_cusPicks = nullptr;

// ---- Commands that exchange no data

static int showDialog(custom_effect_list_struct *effect)
{
    vn_cusDialogEffect = effect;
    const int answer =
        vn_cusDialogHandle(&effect->dialog, effect->kind == VN_CUS_DRIVER, nullptr, effect->description);
    vn_cusDialogEffect = nullptr;
    if (answer == -1)
        VN_displayStatus("Dialog canceled!");
    else if (answer == 0)
        VN_displayStatusError("The effect reported an error and can't go on.");
    return answer > 0 ? 1 : -1;
}

static int refresh()
{
    if (VN_standaloneRenderer)
        return 1;
    const int former = std::exchange(VN_glbAnim.customLock, 1);
    VN_sceneRefresh();
    VN_glbAnim.customLock = former;
    return 1;
}

// Returns whether the command has to run now.
static bool isDue(const vn_CusRun &run, int command)
{
    const bool isCompositing = run.effect->kind == VN_CUS_COMPOSITING;
    switch (command) {
    case VN_CUS_RESOLUTION:
    case VN_CUS_IMAGE:
    case VN_CUS_IMAGE_Z:
    case VN_CUS_COMPOSITE:
    case VN_CUS_COMPOSITE_UNDER:
    case VN_CUS_COMPOSITE_Z:
        return isCompositing && run.update;
    case VN_CUS_PROCESS:
        return !run.update; // already started
    case VN_CUS_DIALOG:
    case VN_CUS_ICON:
    case VN_CUS_IMAGE_RGBZ:
    case VN_CUS_MESSAGE:
    case VN_CUS_MOUSE:
    case VN_CUS_REFRESH:
        return true;
    default:
        return run.update || !isCompositing || vn_cusIsSelect(command);
    }
}

int VN_cusCmd(__VN_CustomStatus *module, custom_effect_list_struct *effect,
              custom_command_list_struct *command, float time, int update, int *changed, _vn_ChnDrv *driver)
{
    const vn_CusRun run = {module, effect, time, update, changed, driver};
    if (!isDue(run, command->type))
        return 1;

    switch (command->type) {
    case VN_CUS_NOTHING:
    case VN_CUS_QUIT:
    case VN_CUS_SHELL_ELSEWHERE:
    case VN_CUS_FIXED_MODEL:
    case VN_CUS_FIXED_HIERARCHY:
    case VN_CUS_KEPT_TAGS:
        return 1;
    case VN_CUS_DIALOG:
        return showDialog(effect);
    case VN_CUS_MOUSE:
        VN_statusDisplayMouse(command->text ? command->text : "", "", "");
        return 1;
    case VN_CUS_MESSAGE:
        VN_displayStatus(command->text ? command->text : "");
        return 1;
    case VN_CUS_REFRESH:
        return refresh();
    default:
        return vn_cusExchange(run, command);
    }
}

// The selection before the effect was applied, which its icon has replaced
static const vn_FormerSelection *formerSelection = nullptr;

void vn_cusAbandonIcon(__VN_Model *icon)
{
    __VN_GrafNode *node = icon ? VN_findGlData(vn_currentGrafList(), icon, VN_GRAF_MODEL) : nullptr;
    if (!node)
        return;
    VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
    if (formerSelection)
        formerSelection->restore();
}

// ---- Effects with a program

// Returns false if a program has failed, or has sent more than was read, so that later answers would be misread.
// wasAskedAll: false after a failed command, because answers for the commands behind it may be left over.
static bool isInStep(const custom_effect_list_struct *effect, bool wasAskedAll)
{
    for (const custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        if (command->program &&
            (command->program->failed() || (wasAskedAll && command->program->saidMore())))
            return false;
    return true;
}

static int runCommands(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                       int dialog, int *changed, _vn_ChnDrv *driver)
{
    int worst = 1;
    for (custom_command_list_struct *command = effect->commands.next; command; command = command->next) {
        if (command->type == VN_CUS_QUIT)
            break;
        if (command->type == VN_CUS_DIALOG && !dialog)
            continue;
        const int result = VN_cusCmd(module, effect, command, time, update, changed, driver);
        if (result < 0)
            return result;
        worst = result < worst ? result : worst;
    }
    return worst;
}

static int runProgram(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                      int dialog, _vn_ChnDrv *driver)
{
    if (effect->kind == VN_CUS_DRIVER && driver)
        VN_chnDrvDialogUpd(driver);

    int changed = 0;
    int result =
        isInStep(effect, true) ? runCommands(module, effect, time, update, dialog, &changed, driver) : -1;
    const bool hasBrokenOff = !isInStep(effect, result >= 0);
    if (hasBrokenOff)
        result = -1;

    if (update) {
        if (result < 0) {
            vn_printMessage(VN_SEVERITY_ERROR,
                            "Custom effect %s: its program doesn't work as it should. Detached.",
                            effect->name);
            vn_cusDisable(effect);
            VN_cusClosePipes(effect);
        }
        return result;
    }

    if (result < 0) {
        if (hasBrokenOff) // otherwise the failed command has reported the reason
            VN_displayStatusError("Unable to complete custom effect");
        vn_cusAbandonIcon(std::exchange(effect->icon, nullptr));
    }
    const bool stays = result >= 0 && effect->icon && vn_cusAddInstance(module, effect, -1);
    if (result >= 0 && !stays) // the program may write a file of its own now
        for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
            if (command->program)
                command->program->letFinish();
    if (!stays)
        VN_cusClosePipes(effect);
    if (effect->kind == VN_CUS_DRIVER && driver && result >= 0)
        VN_chnDrvCusOK(driver);
    return result;
}

int VN_cusEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                 int dialog, _vn_ChnDrv *driver)
{
    const auto run = [=] {
        return vn_cusIsDso(effect) ? vn_cusDsoEffect(module, effect, time, update, dialog)
                                   : runProgram(module, effect, time, update, dialog, driver);
    };
    if (update)
        return effect->active ? run() : 1;

    effect->icon = nullptr;
    const vn_FormerSelection selection;
    const vn_FormerSelection *outer = std::exchange(formerSelection, &selection);
    const int result = run();
    formerSelection = outer;
    return result;
}

// ---- Applying an effect from a menu or by its name

static custom_effect_list_struct *newestInstance(const __VN_CustomStatus *module)
{
    custom_effect_list_struct *last = module->sceneEffects;
    while (last && last->next)
        last = last->next;
    return last == module->sceneEffects ? nullptr : last;
}

std::vector<__VN_Model *> vn_cusInputsOf(const custom_effect_list_struct *instance)
{
    std::vector<__VN_Model *> inputs;
    for (const custom_command_list_struct *command = instance->commands.next; command;
         command = command->next)
        if (__VN_Model *input = vn_cusInputOf(instance, command))
            inputs.push_back(input);
    return inputs;
}

void vn_cusRelateInputs(const custom_effect_list_struct *instance)
{
    std::vector<__VN_Model *> inputs = vn_cusInputsOf(instance);
    VN_customSetRelations(instance->icon, instance->name, int(inputs.size()), inputs.data());
}

int vn_cusRunNow(__VN_CustomStatus *module, custom_effect_list_struct *effect, int dialog,
                  custom_effect_list_struct **instance)
{
    if (!effect->loaded && VN_cusLoadEffect(module, effect) < 0) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error loading custom effect %s in %s", effect->name,
                        effect->folder);
        return -1;
    }
    const custom_effect_list_struct *former = newestInstance(module);
    const int result = VN_cusEffect(module, effect, VN_frameToSec(VN_frameCurrent), 0, dialog, nullptr);
    vn_cusForgetModels(effect);
    custom_effect_list_struct *made = newestInstance(module);
    if (made == former || result < 0)
        made = nullptr;
    if (made && !vn_cusIsDso(made))
        vn_cusRelateInputs(made);
    if (instance)
        *instance = made;
    return result;
}

int vn_cusApply(const char *module, const char *effect, const QLN_Elem *picked, int count,
                custom_effect_list_struct **instance)
{
    if (instance)
        *instance = nullptr;
    __VN_CustomStatus *status = VN_cusGetStatusByName(module);
    custom_effect_list_struct *found = VN_cusStatusGetEffectByName(status, effect);
    if (!found) {
        vn_printMessage(VN_SEVERITY_ERROR, "There is no custom effect %s", effect ? effect : "");
        return -1;
    }

    vn_CusPicks picks = {picked, picked + count};
    vn_CusPicks *outer = std::exchange(vn_cusPicks, &picks);
    const int result = vn_cusRunNow(status, found, 0, instance);
    vn_cusPicks = outer;
    return result;
}
