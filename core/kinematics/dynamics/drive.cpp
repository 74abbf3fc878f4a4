// Runs the simulation during the evaluation of a scene: selects the chains to simulate in a frame, and sets their keys.

#include <algorithm>
#include <set>
#include <utility>

#include "core/anim/fcurve/key_on_curve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/system/temporary_value.h"
#include "core/system/vector.h"

// ---- Keys

// Raw keys keep the speed and the acceleration in the place of their slopes, so that a run can continue from there.
static void addRawKey(fcurve *curve, float time, float value, float speed, float acceleration)
{
    // The slope of 0 is only a placeholder. Both sides are filled in below, and they have to be
    // allowed to differ because they hold unrelated quantities.
    VN_Fcvkey *key = VN_fkeyCreate(time, value, /*slope=*/0, VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER,
                                   VN_INTERP_LINEAR);
    if (!key)
        return;
    vn_fkeySetType(*key, VN_KEY_RAW);
    key->rightSlope = speed;
    key->leftSlope = acceleration;

    // Searches the last key by bisection, since a search from the first key takes longer with each frame.
    const VN_Fcvkey *next =
        std::lower_bound(curve->keys, curve->keys + curve->nbKeys, time - 0.5f / VN_frameRate,
                         [](const VN_Fcvkey &each, float limit) { return each.time < limit; });
    // Index of the last key more than half a frame before time, or -1. With keys at frames 0 to 10
    // and time at frame 10, the limit is 9.5, so next is key 10 and last is 9: a key already in
    // this frame doesn't count as its own predecessor. The bisection needs keys sorted by time.
    const int last = int(next - curve->keys) - 1;

    const VN_Fcvkey *present = curve->nbKeys ? VN_fcvGetKeyFrame(curve, time) : nullptr;
    // After a key that wasn't simulated, the left side holds a real slope instead of the
    // acceleration, so that the animated part before the run keeps its shape. It comes from the
    // key in this frame or, without one, from the curve at this time.
    if (last >= 0 && !vn_fkeyIsSimulated(curve->keys[last])) // arrives as it was animated
        key->leftSlope = present ? present->leftSlope : vn_keyOnCurve(curve, time).leftSlope;
    // A raw key in this frame stems from a simulation and may be lost, but a key of another type
    // is recorded before the new one goes in.
    if (present && vn_fkeyType(*present) != VN_KEY_RAW)
        vn_fcurveAddDisplaced(curve, present, /*count=*/1);
    VN_fcurveAddKeyAfter(curve, key, std::max(last, 0));
}

// Keys x, y and z on the curves firstType to firstType + 2, so the types of the three axes must be
// consecutive. A locked axis is skipped before VN_fcurveCheckAdd, so no curve is requested for it.
static void keyVector(__VN_Model *model, int firstType, float time, VN_Vector value, VN_Vector speed,
                      VN_Vector acceleration, const bool isLocked[3])
{
    __VN_Elem *elem = vn_elementOf(model);
    for (int i = 0; elem && i < 3; ++i)
        if (fcurve *curve = isLocked[i] ? nullptr : VN_fcurveCheckAdd(elem, firstType + i))
            addRawKey(curve, time, (&value.x)[i], (&speed.x)[i], (&acceleration.x)[i]);
}

static void keyPosition(__VN_Model *chain, float time)
{
    __VN_Elem *elem = vn_elementOf(chain);
    // With such a path relation, the position is plotted as a trajectory, and the translation
    // curves get no keys here.
    if (elem && VN_elemdictFindRelatedElem(vn_currentDict(), elem, VN_FORWARD, VN_RELGR_TRANSFO,
                                           VN_REL_EXPLICIT_PATH, chapters::models, nullptr, nullptr)) {
        VN_modelAnimPlotTrajectory(elem, chain, elem->index, time);
        return;
    }

    static constexpr bool noneLocked[3] = {};
    // The chain's translation is keyed with the motion of its first body, converted by
    // vn_speedInFather since trans is relative to the father. Callers must make sure that there is
    // a first body.
    const __VN_KineInfo &state = *vn_firstBody(chain)->kineInfo;
    keyVector(chain, VN_FCV_MODEL_TRANSLATION_X, time, chain->trans, vn_speedInFather(chain, state.v),
              vn_speedInFather(chain, state.a), noneLocked);
}

// Bits of __VN_DynaChnVars::formerLocks
enum { HELD_POSITION = 1, HELD_X = 2, HELD_Y = 4, HELD_Z = 8 };

// The axis locks count only while rotLock is set. Example: posLock and rotLock with X and Z locked
// give 1 + 2 + 8 = 11; without rotLock, the same flags give 1.
static int heldParts(const __VN_DynaChnVars &vars)
{
    const int turns =
        (vars.rotLockX ? HELD_X : 0) | (vars.rotLockY ? HELD_Y : 0) | (vars.rotLockZ ? HELD_Z : 0);
    return (vars.posLock ? HELD_POSITION : 0) | (vars.rotLock ? turns : 0);
}

// Locked parts get no keys, since they follow their animation.
static void keyState(__VN_Model *chain, float time)
{
    // Remembers which parts go without keys this time, so that simulateFrame can notice when one
    // of them is released.
    const int held = chain->chnVars->formerLocks = heldParts(*chain->chnVars);
    if (!(held & HELD_POSITION))
        keyPosition(chain, time);
    vn_eachBody(chain, [&](__VN_Model *body) {
        // The angle locks hold only for a body without a parent joint. The others turn freely and
        // get keys for all three angles.
        const int turns = body->jntVars->parentJnt ? 0 : held;
        const bool locked[3] = {(turns & HELD_X) != 0, (turns & HELD_Y) != 0, (turns & HELD_Z) != 0};
        // Only the angle is converted from radians to degrees; w and dw are stored as kineInfo
        // holds them.
        keyVector(body, VN_FCV_MODEL_ROTATION_X, time, body->vrot * float(180 / M_PI), body->kineInfo->w,
                  body->kineInfo->dw, locked);
    });
    chain->chnVars->simExist = 1;
}

// ---- Segments

// The animation has placed the chain in this frame, too, and given the bodies their speed.
static void startSegment(__VN_Model *chain, fcurve *transitions, float time, float duration)
{
    __VN_DynaChnVars &vars = *chain->chnVars;
    VN_dynaAlgoTypeSet(chain, VN_ROLE_DYNAMIC);
    if (__VN_Model *first = vn_firstBody(chain); vars.posLock)
        first->kineInfo->pos -= first->kineInfo->v * duration; // the position one frame ago
    keyState(chain, time);
    VN_simseginfoRecordTransition(chain, VN_secToFrame(time), /*state=*/1);
    vars.inSegment = 1;
    // Example: 6 keys leave a remainder of 2, so an end is set; 8 keys leave 0 and stay as they
    // are.
    if (transitions->nbKeys % 4 != 0) // two of the four keys of the last segment are missing: it has no end
        vn_dynaTransitionKey(chain, VN_frameEnd - 1);
}

// Closes the segment once the simulation has reached its end. transKey is the index of the
// segment's first key in groups of four, and the key after it marks the end. If that key is
// missing, the segment lasts until the end of the scene.
static void endSegment(__VN_Model *chain, const fcurve *transitions, float time)
{
    __VN_DynaChnVars &vars = *chain->chnVars;
    const int end = vars.transKey + 1;
    const float endTime =
        end < transitions->nbKeys ? transitions->keys[end].time : VN_frameToSec(VN_frameEnd);
    // The tolerance absorbs rounding of times in seconds: an end at 2 s counts as reached at
    // 1.99995 s.
    if (!vars.inSegment || endTime > time + 0.0001f)
        return;

    vars.inSegment = 0;
    // True if all four keys of this segment exist. With 8 keys, transKey 0 is below 5 and becomes
    // 4. With 6 keys, transKey 4 isn't below 3, so no segment follows.
    if (vars.transKey < transitions->nbKeys - 3)
        vars.transKey += 4; // the next segment
    else
        vars.segmentsDone = 1;
}

// ---- Animated obstacles and nails

static bool isAnimated(const __VN_Model *model)
{
    // Climbs through the fathers, since a model without animation of its own still moves with an
    // animated ancestor.
    while (model && !vn_modelIsEvaluated(model))
        model = model->father;
    return model;
}

// Evaluates only the model and what it depends on, using the sorted list for it. The simulation itself doesn't advance.
static void evaluateAt(int frame, float time)
{
    // Expects that localUpdList has just been sorted for the wanted model, as motionOf does; after
    // another sort, it would evaluate other nodes.
    const TemporaryValue simulating(VN_glbAnim.simulating, 0),
        customEffectsOff(VN_glbAnim.customEffectsOff, 1), current(VN_frameCurrent, frame);
    VN_updListUpdate(&vn_currentDict()->localUpdList, time);
}

// Finds how far an obstacle moves and turns in the coming step, by evaluating it one frame ahead
// and comparing. bodies must hold the chains and bodies simulated in this frame.
static vn_MovingObstacle motionOf(__VN_Model *model, const std::set<const void *> &bodies, float time,
                                  float duration)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    const bool isSorted = elem && VN_elemdictTopoSortElement(&VN_RD, dict, chapters::models, elem->index,
                                                             VN_ALL_GROUPS, VN_MAKE_LIST);
    const VN_UpdList &needed = dict->localUpdList;
    const bool followsBody =
        isSorted && std::any_of(needed.nodes, needed.nodes + needed.count,
                                [&](const VN_UpdNode &node) { return bodies.contains(node.object); });
    if (!isSorted || followsBody) // its next position isn't known yet, so it continues as in the last frame
        return {model, model->kineInfo->v * duration, model->kineInfo->w * duration};

    // Position and turn are copied first, because the evaluation overwrites them in the model.
    const VN_Vector position = model->gtrs;
    float turn[3][3];
    vn_matrixTo<3>(vn_matrixFrom<4>(model->grot), turn);
    evaluateAt(VN_frameCurrent + 1, time + duration);
    const vn_MovingObstacle motion = {model, model->gtrs - position, vn_turnBetween(turn, model->grot)};
    // Brings the model and what it depends on back to the current frame. The motion must be
    // computed before this, while the model still stands in the next one.
    evaluateAt(VN_frameCurrent, time);
    return motion;
}

// Collects each animated obstacle or nail once, even if several bodies refer to it, and drops
// those that stand still. kineInfo is required because motionOf may fall back on its speeds.
static std::vector<vn_MovingObstacle> movingObstacles(const std::vector<__VN_Model *> &chains, float time,
                                                      float duration)
{
    std::set<const void *> bodies;
    std::vector<__VN_Model *> obstacles;
    for (__VN_Model *chain : chains) {
        bodies.insert(chain);
        vn_eachBody(chain, [&](const __VN_Model *body) {
            bodies.insert(body);
            for (const __VN_DynaConstrInfo *entry = body->consList; entry; entry = entry->next)
                if ((entry->type == VN_DYNCONS_OBSTACLE || entry->type == VN_DYNCONS_NAIL) && entry->model &&
                    entry->model->kineInfo &&
                    std::find(obstacles.begin(), obstacles.end(), entry->model) == obstacles.end() &&
                    isAnimated(entry->model))
                    obstacles.push_back(entry->model);
        });
    }

    std::vector<vn_MovingObstacle> moving;
    // Bodies are left out only now, when the set is complete: an obstacle of the first chain can
    // be a body of the last. The simulation itself moves those.
    for (__VN_Model *model : obstacles)
        if (!bodies.contains(model))
            if (const vn_MovingObstacle motion = motionOf(model, bodies, time, duration);
                length(motion.offset) > 0 || length(motion.turning) > 0)
                moving.push_back(motion);
    return moving;
}

// ---- Simulating a frame

static void simulateFrame(const std::vector<__VN_Model *> &chains, float time, float duration)
{
    std::vector<__VN_Model *> due;
    for (__VN_Model *chain : chains) {
        fcurve *transitions = vn_dynaTransitionCurve(chain);
        __VN_DynaChnVars *vars = chain->chnVars;
        if (!transitions || !vars || vars->freeze || !vn_firstBody(chain))
            continue;
        if (vn_dynaStartsAt(chain, transitions, time))
            startSegment(chain, transitions, time, duration);
        // Must follow startSegment, which changes the role; tested earlier, a chain would miss its
        // first frame.
        if (chain->role != VN_ALGO_DYN_CHAIN && chain->role != VN_ALGO_DYN_MODEL)
            continue;

        // Example: former locks 11 and present locks 1 leave 10, so a key is set. A lock that was
        // only added, from 1 to 3, leaves 0. After startSegment the result is 0 too, since
        // keyState has just updated formerLocks.
        if (vars->formerLocks & ~heldParts(*vars)) // a lock was released: sets a key where the body was held
            keyState(chain, time);
        due.push_back(chain);
    }
    // All chains advance in one call, so that they can act on each other. If it fails, no keys are
    // set and no segment ends.
    if (!vn_simulateTogether(due, duration, movingObstacles(due, time, duration)))
        return;

    // Goes through the frame number, so that keys lie on frames instead of at a sum of rounded
    // seconds.
    const float end = VN_frameToSec(VN_secToFrame(time + duration));
    for (__VN_Model *chain : due) {
        keyState(chain, end);
        if (vn_isRootOfJoints(chain))
            VN_envelopHierUpdate(chain);
        endSegment(chain, vn_dynaTransitionCurve(chain), end);
    }
}

void VN_dynamicSimulationCompute(__VN_Model *chain, float time, float duration)
{
    simulateFrame({chain}, time, duration);
}

// ---- Chains that wait during an evaluation

static thread_local std::vector<__VN_Model *> waiting;

// A chain is queued once, or it would appear twice in the same simulation. The list belongs to the
// thread, so vn_dynaSimulateWaiting must run on the thread that queued the chains.
void vn_dynaSimulateLater(__VN_Model *chain)
{
    if (std::find(waiting.begin(), waiting.end(), chain) == waiting.end())
        waiting.push_back(chain);
}

void vn_dynaSimulateWaiting(float time, float duration)
{
    if (waiting.empty())
        return;
    // Takes the list over before simulating, so a chain queued meanwhile waits for the next call.
    // The clear is needed because a moved-from vector has no guaranteed content.
    const std::vector<__VN_Model *> chains = std::move(waiting);
    waiting.clear();
    simulateFrame(chains, time, duration);
}

// ---- After loading or copying

void VN_dynamicChainsUpdate()
{
    const VN_GrafList *list = vn_currentGrafList();
    std::vector<std::pair<__VN_Model *, uint32_t>> marks; // to restore them: masses are computed, not loaded
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node)) {
            // Must be read before the calls below, which may mark the model as changed.
            marks.emplace_back(model, model->changed);
            VN_modeldynaConstrListClean(model);
            if (model->chnVars) {
                VN_dynaSimulationCheckExistence(model);
                VN_dynachnSetChnListPtrs(model);
            }
        }
    // A second pass, so that the geometry is computed only after the constraint lists and pointers
    // of all models have been dealt with.
    vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) { VN_dynachnGeometryUpdate(chain); });
    for (const auto &[model, changed] : marks)
        model->changed = changed;
}
