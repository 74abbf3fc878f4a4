// Applies an effect with the user, who picks objects and sets the values in its dialog.

#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_element.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/thread.h"
#include "editor/effects/custom_dialog.h"
#include "editor/effects/custom_effect.h"
#include "editor/model/commands.h"
#include "editor/motion/constrain.h"
#include "editor/ui/status.h"
#include "platform/gl/devices.h"

// The dialog code finds its effect in this global, so the value must be in place until
// vn_cusDialogHandle has returned.
int vn_cusShowDialog(custom_effect_list_struct *effect, bool edit)
{
    const TemporaryValue shown(vn_cusDialogEffect, effect);
    return vn_cusDialogHandle(&effect->dialog, edit, /*shader=*/nullptr, effect->description);
}

static constexpr int rightButton = 1, middleButton = 2; // bits for VN_pickGrafNode

// Shows the prompt and the meaning of the mouse buttons while the user picks, and clears both
// afterwards. The middle button is only accepted if the run may end its picking here. Returns null
// if no object was picked, and then the event tells why.
static __VN_GrafNode *pickFor(const vn_CusWanted &wanted, VN_Event **event)
{
    VN_statusDisplayMessage(wanted.prompt.c_str(), VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick object", wanted.takesSeveral ? "End Mode" : "", "Exit Custom Effect");
    __VN_GrafNode *node = VN_pickGrafNode(event, wanted.mayEnd ? rightButton | middleButton : rightButton);
    VN_statusDisplayMouse("", "", "");
    VN_displayStatus("");
    return node;
}

// ---- Commands of descriptions

static int select(const custom_effect_list_struct *effect, custom_command_list_struct *command)
{
    VN_Event *event = nullptr;
    const std::string prompt = vn_cusSelectPrompt(effect, command);
    // Without a prompt the status line is left as it is.
    const __VN_GrafNode *node =
        prompt.empty() ? VN_pickGrafNode(&event, rightButton) : pickFor({prompt}, &event);
    return vn_cusSelect(command, vn_modelOf(node));
}

int VN_cusCmd(__VN_CustomStatus *module, custom_effect_list_struct *effect,
              custom_command_list_struct *command, float time, int update, int *changed, _vn_ChnDrv *driver)
{
    // A driver exists before its dialog opens, so its values are edited. Other effects are still
    // being created at this point.
    if (command->type == VN_CUS_DIALOG)
        return vn_cusDialogResult(vn_cusShowDialog(effect, effect->kind == VN_CUS_DRIVER));
    if (command->type == VN_CUS_MOUSE) {
        VN_statusDisplayMouse(command->text ? command->text : "", "", "");
        return 1;
    }
    if (vn_cusIsSelect(command->type))
        return select(effect, command);
    return vn_cusCommand({module, effect, time, update, changed, driver}, command);
}

// ---- Effects

static void pickElement(vn_EffectRun &run)
{
    VN_Event *event = nullptr;
    __VN_GrafNode *node = pickFor(run.wanted, &event);
    // A middle click in a view ends this series of picks. The flag is false for other events, and
    // also if there is none.
    if (!node)
        return run.endElements(event && event->type == VN_EVENT_VIEW && event->code == gl::MIDDLEMOUSE);

    // The ids stay -1 unless the search below finds the element of this node.
    QLN_Elem picked = {VN_procData->dictIndex, /*chapid=*/-1, /*elemid=*/-1, /*groupid=*/0, /*user_data=*/0};
    VN_elemdictFindElemFromGrafNode(node, &picked.chapid, &picked.elemid);
    // The run decides whether the element fits. A rejected one doesn't flash, and the loop in
    // VN_cusEffect asks again if it is still needed.
    if (run.addElement(picked))
        VN_flashObject(node, /*unused=*/5);
}

int VN_cusEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                 int dialog, _vn_ChnDrv *driver)
{
    // An instance already has its elements and values, so nobody is asked and no dialog opens.
    if (update)
        return vn_cusRunInstance(module, effect, time);

    const auto run =
        vn_cusBeginRun(module, effect, {.time = time, .hasDialog = dialog != 0, .driver = driver});
    int changed = 0;
    // The run itself keeps track of its progress and returns here for what needs the user. Each
    // need must be answered before goOn() is called again: an element through addElement() or
    // endElements(), a command through commandDone() with its result. A need of 0 ends the loop,
    // and the result is then final.
    while (const vn_CusNeed need = run->goOn())
        if (need == VN_CUS_NEEDS_ELEMENT)
            pickElement(*run);
        else
            run->commandDone(VN_cusCmd(module, effect, run->command, time, update, &changed, driver));
    return run->result;
}
