// Commands: run simulations, clear them, and remove physical properties.

#include <algorithm>

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/present_frame.h"
#include "core/system/errors.h"
#include "core/system/parallel.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/user.h"

// ---- Runs

// Removes old results. A run from the start removes all, since segments and positions may have changed.
static void clearFormerRun(bool fromStart)
{
    // Frozen chains keep their former results, and so do chains for which vn_dynaTransitionRange()
    // finds no valid range.
    vn_eachChain([=](__VN_GrafNode *, __VN_Model *chain) {
        int first, last;
        if (chain->chnVars->freeze || vn_dynaTransitionRange(chain, &first, &last) != VN_TRANSITIONS_VALID)
            return;
        if (fromStart)
            VN_dynaSimulationDispose(chain, VN_ONLY_REMOVE_KEYS);
        else
            vn_dynaSimulationTrim(chain);
    });
}

// Runs frame by frame from the start of the segments, or with fromStart 0 from the current frame.
// Old results are cleared only after a range has been found, so a call that finds nothing to
// simulate leaves them as they are.
void vn_simulateSegmentLaunch(int fromStart)
{
    int first, last;
    if (!vn_dynaSegmentRange(&first, &last, VN_WITH_TRANSITIONS))
        return;
    const vn_AlwaysEvaluated evaluated;
    // Keeps the end of the segments for the message below, since `last` becomes the exclusive
    // bound of the loop.
    const int end = last;
    clearFormerRun(fromStart);

    // Starts a few frames earlier, so that the speed of bodies that are thrown by animation can be measured.
    first = fromStart ? std::max(first - 3, VN_frameStart) : VN_frameCurrent;
    // With segments from 10 to 50 in a longer scene that begins at 0, a run from the start has
    // first = 7 and last = 51, and evaluates frames 7 to 50.
    last = std::min(last + 1, VN_frameEnd);
    // This only informs. The loop then has no turn, and the steps after it still run.
    if (last <= first)
        VN_displayStatusMessage("Current frame is >= than all end transitions");

    // The scene must stand at the first frame before the segments are prepared for that frame.
    VN_sceneUpdate(VN_frameToSec(first));
    vn_prepareSegments(first, fromStart);
    const VN_KeepThreads threads;
    {
        // The flag holds for this block only. The update after the block needs the old value back,
        // or it would count as part of the run.
        const TemporaryValue simulating(VN_glbAnim.simulating, 1);
        VN_showActivity();
        VN_frameCurrent = first;
        while (VN_frameCurrent < last && !vn_simulationStopped()) {
            VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
            // Counts on before the display, so showScene() runs with the next frame number while
            // the scene still shows the frame just evaluated.
            ++VN_frameCurrent;
            vn_user().showScene();
        }
        vn_dynaRunningFlagsClear();
        vn_dynaMeshesForget();
        // The maximum matters when the loop had no turn: continuing at frame 60 after an end at 40
        // must stay at 60, not go back to 59.
        VN_frameCurrent = std::max(VN_frameCurrent - 1, first); // the last frame that was evaluated
    }
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent)); // shows the frame as it will be played
    // If a segment has no end, the run sets one at the end of the scene. It stays there when the scene becomes longer.
    if (end < VN_frameEnd)
        vn_printMessage(VN_SEVERITY_MESSAGE, "Bodies end at frame %d: \"Clear All\" removes the end.", end);
}

// With `dynamic`, all chains that aren't frozen become dynamic. Without it, each gets the role
// that its transition curve gives at `time`; a chain without a curve counts as not simulated.
static void switchRoles(float time, bool dynamic)
{
    vn_eachChain([=](__VN_GrafNode *, __VN_Model *chain) {
        if (chain->chnVars->freeze)
            return;
        fcurve *transitions = vn_dynaTransitionCurve(chain);
        VN_dynaAlgoTypeSet(chain, dynamic || (transitions && vn_dynaIsSimulatedAt(chain, transitions, time)));
    });
}

// Lets bodies settle while the frame number stays the same. The loop has no end of its own: it
// goes on until vn_simulationStopped() says so.
void vn_stabilizeLaunch()
{
    int first, last;
    if (!vn_dynaSegmentRange(&first, &last, VN_WITHOUT_TRANSITIONS))
        return;

    // Taken once, so that the roles are set back for the same moment at which they were switched.
    const float time = VN_frameToSec(VN_frameCurrent);
    vn_prepareStabilizing(VN_frameCurrent);
    switchRoles(time, /*dynamic=*/true);
    // The list is fixed for the whole run: a chain that is frozen or thawed meanwhile is not
    // noticed until the next launch.
    std::vector<__VN_Model *> chains;
    vn_eachChain([&](__VN_GrafNode *, __VN_Model *chain) {
        if (!chain->chnVars->freeze)
            chains.push_back(chain);
    });
    const VN_KeepThreads threads;
    while (!vn_simulationStopped()) {
        for (__VN_Model *chain : chains)
            if (chain->chnVars->geomUpdate)
                VN_dynachnGeometryUpdate(chain);
        // Each round advances all chains together by the duration of one frame, for example 0.04 s
        // at 25 frames per second.
        vn_simulateTogether(chains, 1.0 / VN_frameRate);
        vn_user().showScene();
    }
    switchRoles(time, /*dynamic=*/false);
    vn_dynaMeshesForget();
}

// ---- Commands on the selection

// Calls visit(chain) until it returns false. Each node is shown as unselected during its call.
template <class Visit>
static bool eachSelectedChain(Visit visit)
{
    // Collected first, so that visits, which may dispose of simulations or transitions, don't run
    // inside vn_eachChain().
    std::vector<std::pair<__VN_GrafNode *, __VN_Model *>> selected;
    vn_eachChain([&](__VN_GrafNode *node, __VN_Model *chain) {
        if (node->selected != VN_SELECTED_NOT)
            selected.emplace_back(node, chain);
    });
    for (const auto &[node, chain] : selected) {
        const TemporaryValue unselected(node->selected, VN_SELECTED_NOT);
        if (!visit(chain))
            break;
    }
    // Tells whether a chain was selected, not whether all were visited: it is true even if visit()
    // broke off.
    return !selected.empty();
}

static void sayNothingFits()
{
    displayStatusWarning("No valid item among those selected.");
}

int vn_dynaOperationCheckValidity()
{
    bool isAnySelected = false;
    vn_eachChain(
        [&](const __VN_GrafNode *node, __VN_Model *) { isAnySelected |= node->selected != VN_SELECTED_NOT; });
    if (!isAnySelected)
        sayNothingFits();
    return isAnySelected;
}

void vn_simulateSaveKey()
{
    // Indexed by the result of vn_dynaTransitionKey(), which must therefore be 0 to 2. Each
    // message appears once, however many chains were keyed.
    bool keyed[3] = {};
    if (!eachSelectedChain([&](__VN_Model *chain) {
            keyed[vn_dynaTransitionKey(chain, VN_frameCurrent)] = true;
            return true;
        }))
        sayNothingFits();
    if (keyed[VN_TRANSITION_START])
        VN_displayStatusMessage("Start transition keyed.");
    if (keyed[VN_TRANSITION_END])
        VN_displayStatusMessage("End transition keyed.");
}

// Asks once for all selected chains
static bool userAgreesToLoss()
{
    int count = 0;
    vn_eachChain([&](const __VN_GrafNode *node, const __VN_Model *chain) {
        count += node->selected != VN_SELECTED_NOT && chain->chnVars->simExist;
    });
    // Without simulated chains there is no question, and the answer is yes. Otherwise only 0, the
    // first button, agrees.
    return count == 0 || vn_dialogAskLoss(count == 1 ? "Simulation for this item will be lost."
                                                     : "Simulations for these items will be lost.",
                                          "", "Delete anyway ?", "Ok", "Cancel") == 0;
}

void vn_doOperationDynamics(int operation)
{
    // Relies on the order of the operations: those that delete must not be numbered below
    // VN_DYNA_CLEAR, or they would run without the question.
    if (operation >= VN_DYNA_CLEAR && !userAgreesToLoss())
        return;
    eachSelectedChain([=](__VN_Model *chain) {
        if (operation == VN_DYNA_SWITCH_OFF || operation == VN_DYNA_SWITCH_ON) {
            chain->chnVars->freeze = operation == VN_DYNA_SWITCH_OFF;
            return true;
        }
        VN_dynaSimulationDispose(chain, VN_BACK_TO_ANIMATION);
        // Plain clearing keeps the transitions, so the same segments can be simulated again.
        if (operation == VN_DYNA_CLEAR_ALL)
            vn_dynaTransitionsClear(chain);
        return true;
    });
    vn_evaluatePresentFrame(); // other models may depend on the bodies
}

// ---- Removing properties

void vn_dynaPropertiesRemove(__VN_Model *model)
{
    // Models attached to a joint come here too, and may have no chnVars.
    if (model->chnVars)
        VN_dynaTransitionCrvDispose(model);
    VN_dynaAlgoTypeSet(model, VN_ROLE_KINEMATIC);

    // Gathered before anything is disposed of, so that neither walk depends on properties that are
    // already gone.
    std::vector<__VN_Model *> bodies;
    // Below a dynamic model, joints and models with chnVars of their own are left out: they belong
    // to other chains and keep their properties.
    if (vn_modelIsChainRoot(model))
        vn_eachBody(model, [&](__VN_Model *body) { bodies.push_back(body); });
    else
        for (__VN_Model *below = VN_modelNextSon(model, nullptr); below;
             below = VN_modelNextSon(model, below))
            if (!below->chnVars && below->type != VN_MODELTYPE_JOINT)
                bodies.push_back(below);
    for (__VN_Model *body : bodies)
        VN_modelDynaInfoDispose(body, VN_LEAVE_SIMULATED_KEYS);
    VN_modelDynaInfoDispose(model, VN_LEAVE_SIMULATED_KEYS);
}

// False: the user cancelled
static bool removeProperties(__VN_Model *model)
{
    // "Delete" gives 0 and returns the model to its animation. "Keep" gives 1: the properties go,
    // but the simulated keys stay. Any other answer leaves the model untouched.
    if (model->chnVars && model->chnVars->simExist) {
        const int choice = vn_dialogAskLoss("This item contains simulated values.", "",
                                            "Delete it or keep it ?", "Delete", "Keep", "Cancel");
        if (choice == 0)
            VN_dynaSimulationDispose(model, VN_BACK_TO_ANIMATION);
        else if (choice != 1)
            return false;
    }
    vn_dynaPropertiesRemove(model);
    return true;
}

void vn_dodynamicInfoRemove()
{
    // Kept in full beside `owners`, because the message at the end also concerns selected models
    // that were filtered out.
    std::vector<__VN_Model *> selected;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node); model && node->selected != VN_SELECTED_NOT)
            selected.push_back(model);

    // Models attached to a joint have properties, too.
    std::vector<__VN_Model *> owners = selected;
    std::erase_if(owners, [](const __VN_Model *model) {
        return !model->chnVars && !(vn_isMovedByChain(model) && model->phyProps);
    });
    if (owners.empty())
        return sayNothingFits();

    bool isAnyRemoved = false;
    // Cancelling skips only this model; the next ones are still asked about and removed.
    for (__VN_Model *model : owners)
        isAnyRemoved |= removeProperties(model);
    vn_evaluatePresentFrame();
    // If one of two models is removed and the other, cancelled, still has phyProps, the message
    // appears. If all were cancelled, it doesn't.
    if (isAnyRemoved && std::any_of(selected.begin(), selected.end(),
                                    [](const __VN_Model *model) { return model->phyProps; }))
        VN_dialogRequest("Some items among those selected", "were invalid. Properties have been kept",
                         "for those items", "Ok");
}
