/*
 * Decides when chains are simulated, prepares them for a run and removes the raw keys that runs
 * leave. A chain's algorithm curve holds groups of four keys with the values 0, 1, 1, 0: the frame
 * before the start, the start, the end and the frame after it. The last group may lack its end.
 * Raw keys sit in the translation curves of the chain and the rotation curves of its bodies, and a
 * later run takes its starting motion from them. The steps share chnVars: transKey, inSegment and
 * segmentsDone give the position in the curve, simExist and freeze the state of the result.
 */
#include "core/kinematics/dynamics/segment.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <math.h>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/known_values.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

// ---- Transitions

fcurve *vn_dynaTransitionCurve(__VN_Model *chain)
{
    __VN_Elem *elem = vn_elementOf(chain);
    return elem ? VN_edFindFcv(elem, VN_RELGR_PARAM, VN_ATTR_MODEL_ALGORITHM) : nullptr;
}

// Tells whether the segment at transKey is due but not yet running. It stays true after the start
// time until inSegment is set, so a run may also enter a segment in its middle. Both chnVars and
// the curve must exist. The small tolerance absorbs rounding of frame times.
bool vn_dynaStartsAt(const __VN_Model *chain, const fcurve *transitions, float time)
{
    const __VN_DynaChnVars &vars = *chain->chnVars;
    return !vars.freeze && !vars.inSegment && !vars.segmentsDone && vars.transKey < transitions->nbKeys &&
           transitions->keys[vars.transKey].time <= time + 0.0001f;
}

bool vn_dynaIsSimulatedAt(const __VN_Model *chain, fcurve *transitions, float time)
{
    const __VN_DynaChnVars *vars = chain->chnVars;
    // The curve already reads 1 at the start frame, but the segment isn't running yet, so
    // animation still defines the pose there.
    if (VN_glbAnim.simulating && vars && vn_dynaStartsAt(chain, transitions, time))
        return false;
    const bool hasRun = !vars || vars->simExist || (VN_glbAnim.simulating && !vars->freeze);
    const auto isInSegment = [=](float moment) {
        return VN_fcurveIntegerValue(transitions, moment, VN_READ_ACTIVE_RANGE, VN_AS_SWITCH) == 1;
    };
    // The last simulated frame sets the keys of the frame after it, which is often the last one of the film.
    const float before = time - 1.0f / VN_frameRate + 0.0001f;
    // With a key of 1 at frame 50 and of 0 at frame 51, frame 51 still counts as simulated after a
    // run, because frame 50 does. During a run only the frame itself is looked at.
    return hasRun && (isInSegment(time) || (!VN_glbAnim.simulating && isInSegment(before)));
}

// Writes first and last only if it returns VN_TRANSITIONS_VALID. Keys at frames 9, 10, 50 and 51
// give 10 and 51: the range begins at the first 1 and ends with the closing 0, one frame after the
// segment's end.
int vn_dynaTransitionRange(__VN_Model *chain, int *first, int *last)
{
    const fcurve *curve = vn_dynaTransitionCurve(chain);
    if (!curve || curve->nbKeys == 0)
        return VN_TRANSITIONS_NONE;

    const VN_Fcvkey *keys = curve->keys;
    // Six keys are a full segment and an open one. Four or eight leave no segment open, and an odd
    // number is incomplete. Past this check there are at least two keys, so keys[1] can be read.
    const bool open = curve->nbKeys % 4 == 2; // the last segment has no end
    if (curve->nbKeys % 4 != 0 && !open)
        return VN_TRANSITIONS_INCOMPLETE;
    for (int i = 0; i < curve->nbKeys; ++i)
        if (keys[i].value != (i % 4 == 1 || i % 4 == 2 ? 1 : 0))
            return VN_TRANSITIONS_WITH_WRONG_VALUES;

    *first = VN_secToFrame(keys[1].time);
    *last = open ? VN_frameEnd : VN_secToFrame(keys[curve->nbKeys - 1].time);
    return VN_TRANSITIONS_VALID;
}

// Selects only this node, to show the user which curve is wrong
static void selectAlone(__VN_GrafNode *node)
{
    VN_GrafList *list = vn_currentGrafList();
    list->multiSelect = 0;
    VN_graflistUnselectAll(list);
    node->selected = VN_SELECTED_NODE;
    list->lastSelected = node;
}

// Joins the ranges of the chains that aren't frozen: 10 to 51 and 30 to 81 give 10 to 81. Returns
// 0 if nothing can run or if a curve is faulty, even when other chains are valid. With anyFrame
// the curves aren't read, and first and last keep their extreme starting values, which aren't
// frames.
int vn_dynaSegmentRange(int *first, int *last, int anyFrame)
{
    int chains = 0, frozen = 0, empty = 0;
    __VN_GrafNode *faulty = nullptr;
    int fault = 0;
    *first = INT32_MAX;
    *last = INT32_MIN;
    vn_eachChain([&](__VN_GrafNode *node, __VN_Model *chain) {
        ++chains;
        if (chain->chnVars->freeze) {
            ++frozen;
            return;
        }
        int from = 0, to = 0;
        const int range = anyFrame ? VN_TRANSITIONS_NONE : vn_dynaTransitionRange(chain, &from, &to);
        if (range == VN_TRANSITIONS_VALID) {
            *first = std::min(*first, from);
            *last = std::max(*last, to);
        } else if (range == VN_TRANSITIONS_NONE) {
            ++empty;
        } else if (!faulty) {
            // Only the first faulty chain is kept, as one node gets selected and one message
            // shown.
            faulty = node;
            fault = range;
        }
    });

    if (faulty) {
        selectAlone(faulty);
        VN_displayStatusError(fault == VN_TRANSITIONS_INCOMPLETE ? "Invalid # of keys in transition curve"
                                                                 : "Invalid keys in transition curve");
        return 0;
    }
    static constexpr char noStart[] = "Transitions are empty: \"Key Transition\" starts one.";
    // The test for no chains has to come first: with 0 chains and 0 frozen ones, the next test
    // would hold as well and give the wrong message.
    const char *reason = chains == 0                             ? "No item with physical properties found."
                         : frozen == chains                      ? "All the simulations are freezed."
                         : !anyFrame && empty == chains - frozen ? noStart
                                                                 : nullptr;
    // Some empty curves beside valid ones cause a message but don't stop the run.
    if (reason || (!anyFrame && empty > 0))
        VN_displayStatusMessage(reason ? reason : "Some transition curves are empty.");
    return !reason;
}

// vn_dynaTransitionKey sets the dynamics with this holder and VN_dynaTransitionCrvDispose relaxes
// them with it, so both have to use the same rule. A chain root without an effector stands for
// itself.
__VN_Model *vn_dynamicsHolder(__VN_Model *chain)
{
    if (!vn_modelIsChainRoot(chain))
        return chain;
    __VN_Model *end = vn_effectorOf(chain);
    return end ? end : chain;
}

static void keyAlgorithm(__VN_Model *chain, int frame, bool dynamic)
{
    // VN_savekeyModel gets no frame, so the current one is replaced until the function returns.
    const TemporaryValue now(VN_frameCurrent, frame);
    VN_savekeyModel(chain, VN_FCV_MODEL_ALGORITHM, float(dynamic), /*link=*/0);
}

// Removes the existing end of the segment at a time, since a run adds an end to the last segment.
static void removeEnd(fcurve *transitions, float time)
{
    // Segments without an end are skipped by the loop's condition. With keys at 9, 10, 50 and 51
    // and a new end at 30, the keys at 50 and 51 go: indices 2 and 3 here, 3 and 4 when counted
    // from 1.
    for (int start = 1; start + 2 < transitions->nbKeys; start += 4) {
        if (time < transitions->keys[start].time || time > transitions->keys[start + 2].time)
            continue;
        vn_fcurveRemoveKeyRange(transitions, start + 2, start + 3, VN_ALL_KEYS); // keys count from 1 here
        return;
    }
}

// Starts a segment where the chain is kinematic and ends it where the chain is dynamic. A start
// writes 0 at the frame before and 1 at the frame; an end writes 1 at the frame and 0 at the frame
// after.
vn_Transition vn_dynaTransitionKey(__VN_Model *chain, int frame)
{
    if (!vn_elementOf(chain))
        return VN_TRANSITION_REFUSED;
    if (vn_isMovedByChain(chain)) {
        displayStatusWarning("Operation not performed for an envelop/joint model");
        return VN_TRANSITION_REFUSED;
    }

    // Adds up the five frames around this one, so that 0 means kinematic throughout and 5 dynamic
    // throughout. After a start at frame 10, a key at 11 would see 0, 1, 1, 1, 1: the sum of 4
    // shows a transition too close by, and the key is refused. At 12 the sum is 5 and the segment
    // ends.
    int dynamic = 0;
    if (fcurve *curve = vn_dynaTransitionCurve(chain)) {
        for (int near = frame - 2; near <= frame + 2; ++near)
            dynamic += VN_fcurveIntegerValue(curve, VN_frameToSec(near), VN_READ_ACTIVE_RANGE, VN_AS_SWITCH);
        if (dynamic != 0 && dynamic != 5) {
            displayStatusWarning("Other transition keys already found near that frame");
            return VN_TRANSITION_REFUSED;
        }
    } else {
        VN_edElementSetDynamics(chain, vn_dynamicsHolder(chain));
    }

    const bool starts = dynamic == 0;
    // The old end has to go before the new one is keyed, or the group would have more than four
    // keys and vn_dynaTransitionRange would reject the curve.
    if (fcurve *curve = starts ? nullptr : vn_dynaTransitionCurve(chain))
        removeEnd(curve, VN_frameToSec(frame));
    keyAlgorithm(chain, starts ? frame - 1 : frame, !starts);
    keyAlgorithm(chain, starts ? frame : frame + 1, starts);
    if (starts)
        VN_simseginfoAddTransition(chain, frame);
    return starts ? VN_TRANSITION_START : VN_TRANSITION_END;
}

// The list of transitions is freed even if there is no curve, but the role changes only along with
// the removal of a curve.
void vn_dynaTransitionsClear(__VN_Model *chain)
{
    if (chain->chnVars)
        vn_dynaTransitionsFree(chain->chnVars);
    if (!vn_dynaTransitionCurve(chain))
        return;

    vn_edFcvRemove(chain, chapters::models, VN_RELGR_PARAM, VN_ATTR_MODEL_ALGORITHM, VN_ATTR_MODEL_ALGORITHM);
    VN_dynaAlgoTypeSet(chain, VN_ROLE_KINEMATIC);
}

void VN_dynaTransitionCrvDispose(__VN_Model *chain)
{
    vn_dynaTransitionsClear(chain);
    VN_edElementRelaxDynamics(chain, vn_dynamicsHolder(chain));
}

// Appends to the chain's list, which takes ownership of the entry. Without chnVars or memory
// nothing is recorded, and the caller isn't told.
void VN_simseginfoAddTransition(__VN_Model *chain, int frame)
{
    __VN_DynaChnVars *vars = chain->chnVars;
    auto *transition = vars ? static_cast<VN_SimSegInfo *>(VN_malloc(sizeof(VN_SimSegInfo))) : nullptr;
    if (!transition)
        return;

    *transition = {frame, /*state=*/1, /*next=*/nullptr};
    (vars->transLast ? vars->transLast->next : vars->transList) = transition;
    vars->transLast = transition;
}

// Changes the first entry with this frame. A frame that isn't in the list is ignored.
void VN_simseginfoRecordTransition(__VN_Model *chain, int frame, int state)
{
    for (VN_SimSegInfo *each = chain->chnVars ? chain->chnVars->transList : nullptr; each; each = each->next)
        if (each->frame == frame) {
            each->state = state;
            return;
        }
}

// ---- Preparing a run

static void putToRest(__VN_Model *model)
{
    VN_modelKineStateSetDefault(model->kineInfo);
    VN_modelKineStateRecordState(model);
}

// How animation has moved a body up to the frame before this one. A run that begins here hasn't measured it.
static __VN_KineInfo motionBefore(__VN_Model *chain, __VN_Model *body, int frame)
{
    if (frame <= VN_frameStart)
        return *body->kineInfo;

    const vn_PassingTime passing(VN_frameToSec(frame)); // the user hasn't gone to the frames before it
    // The body measures into an empty record, and its own state is put back at the end. The caller
    // gets the measured motion and decides what to take from it.
    const __VN_KineInfo state = std::exchange(*body->kineInfo, {});
    // Poses the chain at up to two earlier frames: 18 and 19 for frame 20, but only the first
    // frame of the film for the one after it. The loop steps VN_frameCurrent itself and leaves it
    // at the requested frame.
    for (VN_frameCurrent = std::max(frame - 2, VN_frameStart); VN_frameCurrent < frame; ++VN_frameCurrent) {
        const float time = VN_frameToSec(VN_frameCurrent);
        VN_modelUpdate(chain, time);
        vn_modelMeasureMotion(body, time);
    }
    VN_modelUpdate(chain, VN_frameToSec(frame));
    return std::exchange(*body->kineInfo, state);
}

// Starts with the motion that a former run left at the frame, or at rest. Returns whether there was such a motion.
static bool restoreMotion(__VN_Model *chain, int frame, bool reset)
{
    bool moves = false;
    const auto restoreOrRest = [&](__VN_Model *model) {
        if (!reset && VN_simulatedValuesGet(model, frame))
            moves = true;
        else
            putToRest(model);
    };
    if (chain->kineInfo)
        restoreOrRest(chain);
    vn_eachBody(chain, restoreOrRest);

    __VN_Model *first = vn_firstBody(chain);
    if (first && chain->kineInfo && !chain->chnVars->posLock)
        first->kineInfo->v = chain->kineInfo->v; // translation keys belong to the root
    // With a locked position, animation moves the first body, so its place and speed come from
    // there and not from the former run. Rotation keeps the values of that run.
    if (first && moves && chain->chnVars->posLock) {
        const __VN_KineInfo carried = motionBefore(chain, first, frame);
        first->kineInfo->pos = carried.pos;
        first->kineInfo->v = carried.v;
    }
    return moves;
}

// Finds the segment at a time, or else the next one
static void findSegment(__VN_DynaChnVars &vars, const fcurve *transitions, float time, bool moves)
{
    // transKey points to the first 1 of a segment, so the key after it is the end. A segment
    // without an end is never over.
    const auto isOver = [&] {
        return vars.transKey + 1 < transitions->nbKeys &&
               transitions->keys[vars.transKey + 1].time < time - 0.0001f;
    };
    // With keys at frames 9, 10, 50, 51, 79 and 80, frame 30 gives transKey 1. Frame 60 gives 5,
    // as the first segment is over, and inSegment stays 0 because the next one starts at 80.
    vars.transKey = 1;
    while (vars.transKey + 4 < transitions->nbKeys && isOver())
        vars.transKey += 4;
    vars.segmentsDone = isOver();
    // Without motion from a former run the segment isn't taken as running, even in its middle.
    // vn_dynaStartsAt then lets it start at this frame.
    vars.inSegment = moves && transitions->keys[vars.transKey].time <= time + 0.0001f;
}

// Clears the contacts of former runs, since they would change the result.
static void prepareObstacles(__VN_Model *owner)
{
    if (owner->jntVars) {
        owner->jntVars->ground = nullptr;
        owner->jntVars->tremble = {};
    }
    for (__VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next) {
        // Models with jntVars are left out, since resting them would wipe the motion just restored
        // for a body of a chain.
        if (entry->model && entry->model->kineInfo && !entry->model->jntVars)
            putToRest(entry->model);
        if (entry->surfContact) {
            entry->surfContact->nbPoints = 0;
            entry->surfContact->supportModel = nullptr;
            entry->surfContact->lastCut = {};
        }
        entry->contactState = entry->prevContactState = VN_CONTACT_NONE;
    }
}

static void prepareChains(int frame, bool onlySegments, bool fromRest)
{
    vn_simulationBegins();
    vn_eachChain([&](__VN_GrafNode *, __VN_Model *chain) {
        const fcurve *transitions = vn_dynaTransitionCurve(chain);
        // The check for two keys also protects findSegment and vn_dynaStartsAt, which read the
        // curve unchecked.
        if (chain->chnVars->freeze || (onlySegments && (!transitions || transitions->nbKeys < 2)))
            return;

        vn_dynachnDeltatCompute(chain->chnVars); // the frame rate may have changed
        // Gives the joints their records and links before motion is restored into them.
        VN_dynachnSetChnListPtrs(chain);
        const bool moves = restoreMotion(chain, frame, fromRest);
        if (onlySegments) {
            findSegment(*chain->chnVars, transitions, VN_frameToSec(frame), moves);
            // At a start the body takes over the motion of its animation, in place of the rest or
            // the old motion set above.
            if (vn_dynaStartsAt(chain, transitions, VN_frameToSec(frame)))
                vn_eachBody(chain,
                            [=](__VN_Model *body) { *body->kineInfo = motionBefore(chain, body, frame); });
        }
        prepareObstacles(chain);
        vn_eachBody(chain, prepareObstacles);
        // Comes after the motion, since restoring it may have changed the positions of bodies.
        VN_dynachnGeometryUpdate(chain);
        VN_dynachnObstacleBoundingUpdate(chain);
    });
}

void vn_prepareSegments(int frame, bool fromRest)
{
    prepareChains(frame, /*onlySegments=*/true, fromRest);
}

// Takes in chains without transition keys too, and starts them all at rest. Only frozen chains are
// left out.
void vn_prepareStabilizing(int frame)
{
    prepareChains(frame, /*onlySegments=*/false, /*fromRest=*/true);
}

void vn_dynaRunningFlagsClear()
{
    vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) { chain->chnVars->inSegment = 0; });
}

// ---- Raw keys

static std::array<fcurve *, 3> curvesOf(__VN_Model *model, int attribute)
{
    std::array<fcurve *, 3> curves = {};
    if (__VN_Elem *elem = vn_elementOf(model))
        VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO, attribute);
    return curves;
}

// Returns null for a key of the user as well, since only raw keys carry speeds in their slopes.
static const VN_Fcvkey *rawKeyAt(fcurve *curve, float time)
{
    const VN_Fcvkey *key = curve ? VN_fcvGetKeyFrame(curve, time) : nullptr;
    return key && vn_fkeyType(*key) == VN_KEY_RAW ? key : nullptr;
}

int VN_simulatedValuesGet(__VN_Model *model, int frame)
{
    if (!model->kineInfo)
        return 0;

    // Works on a copy, so that a model without raw keys at the frame keeps its state. The position
    // is kept in either case.
    __VN_KineInfo kineInfo = *model->kineInfo;
    kineInfo.v = kineInfo.a = kineInfo.w = kineInfo.dw = {};
    int isSimulated = 0;
    const float time = VN_frameToSec(frame);
    // A raw key holds the speed in its right slope and the acceleration in its left one. If only
    // the X rotation has such a key, with slopes 2 and 0.5, then w is (2, 0, 0), dw is (0.5, 0, 0)
    // and the linear speeds are 0.
    const auto readSpeeds = [&](int attribute, VN_Vector &speed, VN_Vector &acceleration) {
        const std::array<fcurve *, 3> curves = curvesOf(model, attribute);
        for (int i = 0; i < 3; ++i)
            if (const VN_Fcvkey *key = rawKeyAt(curves[i], time)) {
                (&speed.x)[i] = key->rightSlope;
                (&acceleration.x)[i] = key->leftSlope;
                isSimulated = 1;
            }
    };
    readSpeeds(VN_ATTR_MODEL_TRANSLATION, kineInfo.v, kineInfo.a);
    readSpeeds(VN_ATTR_MODEL_ROTATION, kineInfo.w, kineInfo.dw);
    if (isSimulated) {
        // Translation keys are relative to the father, so their speeds are converted. Those of
        // rotation are used as they are.
        kineInfo.v = vn_speedOutOfFather(model, kineInfo.v);
        kineInfo.a = vn_speedOutOfFather(model, kineInfo.a);
        *model->kineInfo = kineInfo;
        VN_modelKineStateRecordState(model);
    }
    return isSimulated;
}

namespace
{
// The frames in which raw keys are kept
struct KeptFrames {
    const fcurve *transitions; // null: no frames

    // Includes the frame after each segment, since the last simulated frame sets its keys there
    bool contains(float time) const
    {
        // Keys at 9, 10, 50 and 51 keep the frames 10 to 51. A segment without an end keeps
        // everything from its start on.
        for (int start = 1; transitions && start < transitions->nbKeys; start += 4)
            if (time > transitions->keys[start].time - 0.0001f &&
                (start + 2 >= transitions->nbKeys || time < transitions->keys[start + 2].time + 0.0001f))
                return true;
        return false;
    }
};
} // namespace

// Puts displaced keys of the user back into the curve, except in these frames.
static void restoreDisplacedKeys(fcurve *curve, const KeptFrames &frames)
{
    VN_Fcvkey *end = curve->displaced + curve->nbDisplaced;
    // Keys that stay displaced move to the front in their old order. Of keys at 20, 30 and 60 with
    // frames 10 to 51 kept, the one at 60 returns to the curve as a copy and nbDisplaced becomes
    // 2.
    VN_Fcvkey *firstRestored = std::stable_partition(
        curve->displaced, end, [&](const VN_Fcvkey &key) { return frames.contains(key.time); });
    for (const VN_Fcvkey *key = firstRestored; key != end; ++key)
        VN_fcurveAddKeyAfter(curve, VN_fkeyCopy(key));
    curve->nbDisplaced = int32_t(firstRestored - curve->displaced);
}

static bool differ(float a, float b)
{
    // The tolerance is relative to b but never below 1e-5: 0.01 at 1000, and 1e-5 at 1 or less.
    return std::fabs(a - b) > 1e-5f * std::max(1.0f, std::fabs(b));
}

// Resets a curve's parameter to its value before the simulation, unless the user has changed it since, in a frame
// before the simulation. A value set by the curve doesn't count, since the scene may still show a later frame.
// Returns the value in the units of keys
static float resetToStart(__VN_Model *model, const fcurve &curve)
{
    const VN_Fcvkey &first = curve.keys[0];
    const bool isTranslation =
        curve.type >= VN_FCV_MODEL_TRANSLATION_X && curve.type < VN_FCV_MODEL_TRANSLATION_X + 3;
    // Rotation keys are in degrees and vrot is in radians, so a key of 90 stands for about 1.571.
    const float unit = isTranslation ? 1 : float(M_PI / 180);
    float &value = isTranslation ? (&model->trans.x)[curve.type - VN_FCV_MODEL_TRANSLATION_X]
                                 : (&model->vrot.x)[curve.type - VN_FCV_MODEL_ROTATION_X];
    // A value that still equals lastValue was set by the curve, not by the user. Past the first
    // key's frame, the value is reset regardless. Otherwise the user's value stays and is what the
    // function returns.
    if (!differ(value, curve.lastValue * unit) || VN_frameCurrent > VN_secToFrame(first.time))
        value = first.value * unit;
    return value / unit;
}

// Calls remove(curve, model) for each curve with raw keys. frames: those that stay simulated, in which keys of the user
// stay displaced
template <class Remove>
static void eachSimulatedCurve(__VN_Model *chain, const KeptFrames &frames, Remove remove)
{
    const auto removeFromModel = [&](__VN_Model *model, int attribute) {
        // The loop runs over a copy of the three pointers, so a curve may be removed on the way.
        for (fcurve *curve : curvesOf(model, attribute)) {
            if (!curve || !VN_fcurveCheckForRawKeys(curve))
                continue;
            remove(curve, model);
            VN_fcurveDefaultSlope(curve);
            // Has to come before the count is checked, or a curve whose only remaining keys are
            // displaced would be deleted with them.
            restoreDisplacedKeys(curve, frames);
            if (curve->nbKeys == 0)
                vn_edFcvRemoveCurve(model, chapters::models, curve);
        }
    };
    removeFromModel(chain, VN_ATTR_MODEL_TRANSLATION);
    VN_dynachnSetChnListPtrs(chain); // joints may have been deleted since the run
    vn_eachBody(chain, [&](__VN_Model *body) { removeFromModel(body, VN_ATTR_MODEL_ROTATION); });
}

// Removes raw keys outside the present segments, for instance after a segment was shortened.
// Without a transition curve all raw keys go. The user's keys aren't touched.
void vn_dynaSimulationTrim(__VN_Model *chain)
{
    const KeptFrames segments = {vn_dynaTransitionCurve(chain)};
    eachSimulatedCurve(chain, segments, [&](fcurve *curve, __VN_Model *) {
        const auto isOutside = [&](const VN_Fcvkey &key) {
            return vn_fkeyType(key) == VN_KEY_RAW && !segments.contains(key.time);
        };
        VN_Fcvkey *end = std::remove_if(curve->keys, curve->keys + curve->nbKeys, isOutside);
        curve->nbKeys = int(end - curve->keys);
    });
}

void VN_dynaSimulationDispose(__VN_Model *chain, int restore)
{
    if (!vn_elementOf(chain) || !chain->chnVars || !chain->chnVars->simExist)
        return;

    if (restore) {
        if (const fcurve *curve = vn_dynaTransitionCurve(chain); curve && curve->nbKeys > 0) {
            // Moves to the frame before the simulation first, because resetToStart compares the
            // current frame with the first key.
            VN_frameCurrent = std::max(VN_secToFrame(curve->keys[0].time), VN_frameStart);
            VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
        }
        VN_dynaAlgoTypeSet(chain, VN_ROLE_KINEMATIC);
    }

    // Empty frames mean that nothing stays simulated, so all displaced keys return.
    eachSimulatedCurve(chain, {}, [](fcurve *curve, __VN_Model *model) {
        // Copied by value, since the key itself is removed below but its time is still needed.
        const VN_Fcvkey first = curve->keys[0];
        const bool isStart = vn_fkeyType(first) == VN_KEY_RAW;
        const float value = isStart ? resetToStart(model, *curve) : 0;
        if (isStart) // frames after a run prefer its last pose
            VN_invKinResetPrefAngle(model, VN_ONLY_X + curve->type - VN_FCV_MODEL_ROTATION_X, model->vrot);
        VN_fcurveRemoveRawKeys(curve);
        // A later key of the user would otherwise define the value from the first frame on. Displaced keys are restored
        // later.
        const VN_Fcvkey *next = curve->nbKeys > 0 ? curve->keys : nullptr;
        if (next && curve->nbDisplaced > 0 && curve->displaced->time < next->time)
            next = curve->displaced;
        // If the run began at frame 10 with the value 3 and the user's next key is 7 at frame 60,
        // the earlier frames would all show 7. A key of 3 at frame 10 prevents that. Without a
        // later key none is added, as the parameter itself holds the value.
        if (isStart && next && differ(value, next->value))
            VN_fcurveAddKeyAfter(curve, vn_newKey(first.time, value, curve->interp));
    });
    vn_eachBody(chain, [](__VN_Model *body) { VN_modelKineStateSetDefault(body->kineInfo); });
    vn_modelUpdateBranch(chain->father, chain);
    // Also unfreezes the chain, since there is no result left to protect.
    chain->chnVars->transKey = chain->chnVars->simExist = chain->chnVars->freeze = 0;
}

// Sets simExist from the curves themselves, looking for raw keys in the chain's translation first
// and then in rotations.
void VN_dynaSimulationCheckExistence(__VN_Model *chain)
{
    if (!chain->chnVars)
        return;

    const auto hasRawKeys = [](const std::array<fcurve *, 3> &curves) {
        return std::any_of(curves.begin(), curves.end(),
                           [](const fcurve *curve) { return curve && VN_fcurveCheckForRawKeys(curve); });
    };
    bool exists = hasRawKeys(curvesOf(chain, VN_ATTR_MODEL_TRANSLATION));
    // The first joint has no keys if its rotation is fixed, but those below have some.
    const bool isRoot = vn_isRootOfJoints(chain);
    // A root is followed down from son to son until a raw key turns up. Any other model is checked
    // once, as its own body.
    for (__VN_Model *body = isRoot ? chain->son : chain; body && !exists; body = isRoot ? body->son : nullptr)
        exists = hasRawKeys(curvesOf(body, VN_ATTR_MODEL_ROTATION));
    chain->chnVars->simExist = exists;
}
