// Undo and redo exchange the saved states of a step with the present ones.

#include <algorithm>
#include <iterator>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/expression.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/resting.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/saved_state.h"
#include "core/model/edits.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/step.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/user.h"

using namespace history;

// Evaluates the scene with the values that the user has set at this frame, without drawing it
static void evaluate(const std::optional<HandValues> &handValues)
{
    handValues ? handValues->evaluate() : VN_sceneFrameUpdate(VN_frameCurrent);
}

static void showChanges(const Changes &changes, const std::optional<HandValues> &handValues)
{
    std::optional<HandValues::Override> overridden;
    if (handValues)
        overridden.emplace(*handValues);
    vn_countEdit();

    // Only evaluating the whole scene updates everything that depends on a placement.
    if (changes.placement || !changes.geometry || !VN_updateGeometryRelation())
        VN_sceneFrameUpdate(VN_frameCurrent);
    if (overridden && overridden->releaseMoved())
        VN_sceneFrameUpdate(VN_frameCurrent);
    vn_user().showScene();
    vn_rememberSurfaces();
}

static bool replay(const Step &step, bool forward, Changes &changes)
{
    std::vector<State *> states;
    for (const auto *stepStates : {&step.newObjects, &step.states})
        for (const auto &state : *stepStates)
            states.push_back(state.get());
    if (!forward)
        std::reverse(states.begin(), states.end());
    const auto end = std::find_if_not(states.begin(), states.end(),
                                      [&](State *state) { return state->exchange(changes); });

    // If one state fails, those before it are exchanged back, so that the scene is never in between.
    if (end != states.end())
        for (auto state = std::make_reverse_iterator(end); state != states.rend(); ++state)
            (*state)->exchange(changes);
    return end == states.end();
}

// Exchanges a whole step. Returns false if nothing has changed
static bool exchange(Step &step, bool redo, Changes &changes)
{
    vn_SchematicLayout layout = vn_schematicLayout();
    bool replayed;
    {
        const TemporaryValue atOnce(VN_schemSlideItem, 0); // all boxes are placed together below
        const vn_WithUsersValues values(vn_currentDict());
        vn_Rests rests; // the present ones: changing a model's father also changes its entry
        if (step.rests) {
            vn_restNoteMoved(vn_currentDict());
            rests = vn_savedState(vn_currentDict()).rests;
        }
        replayed = replay(step, redo, changes);
        if (changes.hasRemovedObjects) // as after a deletion
            VN_elemdictRemoveAllEmptyAnim(vn_currentDict(), chapters::animation);
        if (replayed && step.sceneChanges)
            step.sceneChanges->restore(redo, changes);
        if (replayed && step.rests) {
            vn_restExchange(vn_currentDict(), *step.rests);
            step.rests = std::move(rests);
        }
    }
    if (replayed) {
        if (VN_ElemDict *dict = vn_currentDict())
            vn_savedState(dict).values.noteRestored(*dict, step.movedByTime, redo);
        std::swap(layout, step.layout);
    }
    vn_schematicSetLayout(layout);
    if (replayed) {
        if (const std::optional<Selection> &selected = redo ? step.selectedAfter : step.selectedBefore)
            selected->restore();
        countReplayed(redo);
    }
    return replayed;
}

// Replays a step at the frame where it was made, since its values belong to that frame, and then returns to the user's
// frame.
static bool replayNext(bool redo)
{
    Step *step = records() ? stepToReplay(redo) : nullptr;
    if (!step)
        return false;

    const TemporaryValue active(VN_historyActive, 1);
    const std::optional<int> &from = redo ? step->frameBefore : step->frameAfter,
                             &to = redo ? step->frameAfter : step->frameBefore;
    const bool isOtherFrame = from && vn_evaluationIsEnabled() &&
                              vn_savedState(vn_currentDict()).evaluatedAt != VN_frameToSec(*from);
    std::optional<vn_IgnoreDopeZone> wholeScene;
    if (isOtherFrame || from != to)
        wholeScene.emplace();
    std::optional<TemporaryValue<int32_t>> stepFrame;
    if (isOtherFrame) {
        stepFrame.emplace(VN_frameCurrent, *from);
        evaluate(redo ? step->handValuesBefore : step->handValuesAfter);
    }

    Changes changes;
    const bool replayed = exchange(*step, redo, changes);
    stepFrame.reset();
    if (replayed && from != to) // the command itself went to another frame
        VN_frameCurrent = std::clamp(*to, VN_frameStart, std::max(VN_frameStart, VN_frameEnd));
    changes.placement |= isOtherFrame;
    if (replayed || isOtherFrame)
        showChanges(changes, redo ? step->handValuesAfter : step->handValuesBefore);
    vn_checkScene();
    return replayed;
}

int VN_historyUndoRedo(int redo)
{
    vn_historyNextStep(); // an open command's changes so far become a step, which is undone first
    const bool replayed = replayNext(redo);
    if (commandIsOpen()) {
        const vn_WithUsersValues users(vn_currentDict());
        copySettingsBefore();
    }
    return replayed;
}

// Undo or redo as a command of its own, with a message for the user
static void replayAsCommand(bool redo)
{
    dropSettingsBefore();
    const Step *step = stepToReplay(redo);
    const std::string name = step ? step->name : "";
    const std::string past = redo ? "Done again" : "Undone";
    if (!vn_historyIsActive())
        VN_displayStatusMessage("The undo history is off.");
    else if (!step)
        VN_displayStatusMessage(redo ? "Nothing is left to do again." : "Nothing is left to undo.");
    else if (!replayNext(redo))
        VN_displayStatusMessage(redo ? "This can't be done again." : "This can't be undone.");
    else
        VN_displayStatusMessage((name.empty() ? past + "." : past + ": " + name).c_str());
}

void vn_historyUndoCommand()
{
    replayAsCommand(/*redo=*/false);
}

void vn_historyRedoCommand()
{
    replayAsCommand(/*redo=*/true);
}
