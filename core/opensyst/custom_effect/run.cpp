// Runs an effect: calls its shared object, or runs its commands one by one.

#include <algorithm>
#include <utility>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/settings.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

// A first run is a vn_EffectRun: goOn works through the commands until one needs the user, the
// caller answers with commandDone or addElement, and calls goOn again. When it ends well and has
// made an icon, ProgramRun adds an instance to the scene, which takes over the running programs.
// Later updates enter through vn_cusRunInstance and talk to those same programs. A result below
// zero is a failure, and the lowest one counts. Programs must stay in step with the commands, so
// both ways check for unread output and give the programs up if there is any.
custom_effect_list_struct *vn_cusDialogEffect = nullptr;

// ---- Commands that exchange no data

static bool refresh()
{
    if (VN_standaloneRenderer)
        return true;
    // Set only while the scene is redrawn, so it has to stand before the call.
    const TemporaryValue locked(VN_glbAnim.customEffectsOff, 1);
    VN_sceneRefresh();
    return true;
}

// Returns whether the command has to run now.
static bool isDue(const vn_CusRun &run, int command)
{
    // For a compositing effect, the first run skips all but a few commands and leaves the image
    // work to the updates. Other effects never run the image commands listed first.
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
    case VN_CUS_ICON:
    case VN_CUS_IMAGE_RGBZ:
    case VN_CUS_MESSAGE:
    case VN_CUS_REFRESH:
        return true;
    default:
        return run.update || !isCompositing;
    }
}

int vn_cusCommand(const vn_CusRun &run, custom_command_list_struct *command)
{
    // A skipped command counts as a success, so it doesn't lower the result of the run.
    if (!isDue(run, command->type))
        return 1;

    switch (command->type) {
    // These do nothing by themselves. The fixed models and kept tags only hold data for other
    // commands. A quit gets here only in effects with a shared object, as the loops stop before it
    // otherwise.
    case VN_CUS_NOTHING:
    case VN_CUS_QUIT:
    case VN_CUS_SHELL_ELSEWHERE:
    case VN_CUS_FIXED_MODEL:
    case VN_CUS_FIXED_HIERARCHY:
    case VN_CUS_KEPT_TAGS:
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

int vn_cusDialogResult(int answer)
{
    // Both cases end up as -1, which stops the run; only the message differs. Other negative
    // answers give no message.
    if (answer == -1)
        VN_displayStatus("Dialog canceled!");
    else if (answer == 0)
        VN_displayStatusError("The effect reported an error and can't go on.");
    return answer > 0 ? 1 : -1;
}

// ---- Runs of applied effects

static custom_effect_list_struct *newestInstance(const __VN_CustomStatus *module)
{
    custom_effect_list_struct *last = module->sceneEffects;
    while (last && last->next)
        last = last->next;
    // The first entry of the list is no instance. If the walk ends there, the scene has none.
    return last == module->sceneEffects ? nullptr : last;
}

vn_EffectRun::vn_EffectRun(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time,
                           int update, _vn_ChnDrv *driver)
    : command(effect->commands.next), module(module), effect(effect), time(time), update(update),
      driver(driver), formerInstance(newestInstance(module))
{
    // An icon from an earlier run must not pass for the result of this one. An update works on the
    // instance's existing icon, so it is kept.
    if (!update)
        effect->icon = nullptr;
}

vn_CusNeed vn_EffectRun::goOn()
{
    // The run isn't over yet. The next call of goOn resumes at the command that has been answered
    // by then.
    if (const vn_CusNeed need = work())
        return need;
    if (update)
        return VN_CUS_NEEDS_NOTHING;

    // The registered effect outlives the run, so it must not keep pointers to models that may be
    // deleted. An instance has its own.
    vn_cusForgetModels(effect);
    custom_effect_list_struct *made = newestInstance(module);
    // A new instance is recognized by a different last entry, which works because ProgramRun adds
    // it at the end.
    if (made == formerInstance || result < 0)
        return VN_CUS_NEEDS_NOTHING;
    instance = made;
    if (!vn_cusIsDso(made))
        vn_cusRelateInputs(made);
    return VN_CUS_NEEDS_NOTHING;
}

static bool isForUser(int command)
{
    return command == VN_CUS_DIALOG || command == VN_CUS_MOUSE || vn_cusIsSelect(command);
}

// Can be called repeatedly: `command` keeps the position between calls.
vn_CusNeed vn_EffectRun::runCommands(const std::function<bool(int type)> &isWanted)
{
    const bool endsAtQuit = !vn_cusIsDso(effect);
    int changed = 0;
    const vn_CusRun run = {module, effect, time, update, &changed, driver};
    while (command && result >= 0 && !(endsAtQuit && command->type == VN_CUS_QUIT)) {
        // Unwanted commands are passed over without touching the result.
        if (!isWanted(command->type))
            command = command->next;
        else if (isForUser(command->type))
            return VN_CUS_NEEDS_COMMAND;
        else
            commandDone(vn_cusCommand(run, command));
    }
    return VN_CUS_NEEDS_NOTHING;
}

void vn_EffectRun::commandDone(int answer)
{
    // Keeps the worst answer: after 1, 1 and -1 the result is -1, and the loop in runCommands
    // ends.
    result = std::min(result, answer);
    command = command->next;
}

bool vn_EffectRun::addElement(const QLN_Elem &)
{
    // No elements are accepted here, so runAlone would answer with endElements(false).
    return false;
}

void vn_EffectRun::endElements(bool) {}

void vn_EffectRun::abandonIcon(__VN_Model *icon)
{
    // An icon that isn't in the current list is left alone, and the selection is restored only if
    // a node was really removed.
    __VN_GrafNode *node = icon ? VN_findGlData(vn_currentGrafList(), icon, VN_GRAF_MODEL) : nullptr;
    if (!node)
        return;
    VN_graflistDeleteGrafnode(vn_currentGrafList(), node);
    selection.restore();
}

// Takes the place of the user: each need of the run is answered from `picked`, in order. The span
// is a copy, so the caller's array isn't changed.
int vn_EffectRun::runAlone(std::span<const QLN_Elem> picked)
{
    const auto next = [&]() -> const QLN_Elem * {
        if (picked.empty())
            return nullptr;
        const QLN_Elem *first = &picked.front();
        picked = picked.subspan(1);
        return first;
    };
    while (const vn_CusNeed need = goOn()) {
        if (need == VN_CUS_NEEDS_ELEMENT) {
            const QLN_Elem *elem = next();
            // A negative id closes one group, as does the end of the list. With A, B, -1, C the
            // elements A and B go to the first request, and C is left for the next.
            if (!elem || elem->elemid < 0)
                endElements(/*hasEnough=*/true);
            else if (!addElement(*elem))
                endElements(/*hasEnough=*/false);
        } else if (vn_cusIsSelect(command->type)) {
            const QLN_Elem *elem = next();
            // If nothing is left to pick, the selection gets null and decides about the result
            // itself.
            commandDone(vn_cusSelect(command, elem ? vn_cusModelAt(*elem) : nullptr));
        } else {
            // Nobody can answer a dialog here, so it counts as canceled and the run fails. A mouse
            // command passes.
            commandDone(command->type == VN_CUS_DIALOG ? vn_cusDialogResult(/*answer=*/-1) : 1);
        }
    }
    return result;
}

// ---- Effects with a program

// Returns false if a program has failed, or has sent more than was read, so that later answers would be misread.
// hasRunAll: false after a failed command, because answers for the commands behind it may be left over.
static bool isInStep(const custom_effect_list_struct *effect, bool hasRunAll)
{
    for (const custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        if (command->program &&
            (command->program->failed() || (hasRunAll && command->program->hasUnreadOutput())))
            return false;
    return true;
}

// Runs the commands of an instance.
static int updateProgram(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time)
{
    // Also checked before the first command: output that arrived since the last update answers no
    // command of this one and would shift all later answers. With -1 the loop doesn't start.
    int changed = 0, worst = isInStep(effect, /*hasRunAll=*/true) ? 1 : -1;
    const vn_CusRun run = {module, effect, time, /*update=*/1, &changed, /*driver=*/nullptr};
    for (custom_command_list_struct *command = effect->commands.next;
         command && command->type != VN_CUS_QUIT && worst >= 0; command = command->next)
        worst = std::min(worst, vn_cusCommand(run, command));
    // A failed command leads to the same end as a program out of step: the effect is detached.
    if (worst >= 0 && isInStep(effect, /*hasRunAll=*/true))
        return worst;

    vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s: its program doesn't work as it should. Detached.",
                    effect->name);
    // Makes later updates return early, since the commands have no program any more.
    vn_cusDisable(effect);
    VN_cusClosePipes(effect);
    return -1;
}

namespace
{

// The first run of an effect without a shared object. work is called again after each answer of
// the user; end follows once, when no command is left or one has failed.
class ProgramRun final : public vn_EffectRun
{
  public:
    ProgramRun(__VN_CustomStatus *module, custom_effect_list_struct *effect, const vn_EffectStart &start)
        : vn_EffectRun(module, effect, start.time, /*update=*/0, start.driver), hasDialog(start.hasDialog),
          isDriver(effect->kind == VN_CUS_DRIVER && start.driver)
    {
        if (isDriver)
            VN_chnDrvDialogUpd(driver);
    }

  private:
    vn_CusNeed work() override
    {
        // Without a dialog its command is skipped, and the values stay as they are.
        const auto isWanted = [this](int type) { return hasDialog || type != VN_CUS_DIALOG; };
        if (const vn_CusNeed need = runCommands(isWanted))
            return need;
        end();
        return VN_CUS_NEEDS_NOTHING;
    }

    void end()
    {
        if (!isInStep(effect, result >= 0)) { // otherwise the failed command has reported the reason
            VN_displayStatusError("Unable to complete custom effect");
            result = -1;
        }
        // Clearing the icon along with its removal leaves no pointer to it and makes `stays`
        // false.
        if (result < 0)
            abandonIcon(std::exchange(effect->icon, nullptr));
        // Adding the instance moves the programs to it. An effect that made no icon can succeed
        // too, but leaves nothing in the scene.
        const bool stays = result >= 0 && effect->icon && vn_cusAddInstance(module, effect, /*position=*/-1);
        // Has to come before the programs are closed, because their destructor uses the time
        // granted here. After a failure they don't get it and are stopped soon.
        if (result >= 0 && !stays) // the program may write a file of its own now
            for (custom_command_list_struct *each = effect->commands.next; each; each = each->next)
                if (each->program)
                    each->program->letFinish();
        if (!stays)
            VN_cusClosePipes(effect);
        if (isDriver && result >= 0)
            VN_chnDrvCusOK(driver);
    }

    const bool hasDialog, isDriver;
};

} // namespace

// ---- Running an effect

std::unique_ptr<vn_EffectRun> vn_cusBeginRun(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                             const vn_EffectStart &start)
{
    // The effect has to be loaded before, as its shared object isn't known until then; see
    // vn_cusMakeReady.
    if (vn_cusIsDso(effect))
        return vn_cusBeginDsoRun(module, effect, start);
    return std::make_unique<ProgramRun>(module, effect, start);
}

int vn_cusRunInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time)
{
    // A detached or inactive effect counts as a success, so it doesn't disturb the others.
    if (!effect->active)
        return 1;
    return vn_cusIsDso(effect)
               ? vn_cusBeginDsoRun(module, effect, {.time = time, .update = true})->runAlone({})
               : updateProgram(module, effect, time);
}

std::vector<__VN_Model *> vn_cusInputsOf(const custom_effect_list_struct *instance)
{
    // The models come in the order of the commands. One picked by two commands is listed twice.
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

// Loads an effect only if it isn't loaded yet, and reports a failure, unlike VN_cusFindEffect.
bool vn_cusMakeReady(__VN_CustomStatus *module, custom_effect_list_struct *effect)
{
    if (effect->loaded || VN_cusLoadEffect(module, effect) >= 0)
        return true;
    vn_printMessage(VN_SEVERITY_ERROR, "Error loading custom effect %s in %s", effect->name, effect->folder);
    return false;
}

int vn_cusApply(const char *module, const char *effect, const QLN_Elem *picked, int count,
                custom_effect_list_struct **instance)
{
    // Cleared first, so that it is null on each early return.
    if (instance)
        *instance = nullptr;
    __VN_CustomStatus *status = VN_cusGetStatusByName(module);
    // An unknown module gives a null status, which the lookup accepts. Both cases end in the
    // message below.
    custom_effect_list_struct *entry = VN_cusStatusGetEffectByName(status, effect);
    if (!entry) {
        vn_printMessage(VN_SEVERITY_ERROR, "There is no custom effect %s", effect ? effect : "");
        return -1;
    }

    if (!vn_cusMakeReady(status, entry))
        return -1;

    const auto run = vn_cusBeginRun(status, entry, {.time = VN_frameToSec(VN_frameCurrent)});
    // `count` must not be negative, since the cast would make it huge.
    const int result = run->runAlone({picked, size_t(count)});
    // Stays null if the run failed or left no instance in the scene.
    if (instance)
        *instance = run->instance;
    return result;
}
