// The simulation in the evaluation of the scene: which chains are simulated in a frame, and the keys that it leaves.

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot.h"
#include "core/anim/savekey.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/scaling.h"

// ---- Keys

static void addRawKey(__VN_Model *chain, __VN_Model *model, fcurve *curve, float time, float value,
                      float speed, float acceleration)
{
    if (const VN_Fcvkey *present = curve->nbKeys ? VN_fcvGetKeyFrame(curve, time) : nullptr;
        present && vn_fkeyType(*present) != VN_KEY_RAW)
        vn_dynaKeepOwnKey(chain, model, curve->type, *present);

    VN_Fcvkey *key =
        VN_fkeyCreate(time, value, 0, VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER, VN_INTERP_LINEAR);
    if (!key)
        return;
    vn_fkeySetType(*key, VN_KEY_RAW);
    key->rightSlope = speed;
    key->leftSlope = acceleration;

    // Runs come to the end of long curves, where a search from the first key would take longer with each frame.
    const VN_Fcvkey *last =
        std::lower_bound(curve->keys, curve->keys + curve->nbKeys, time - 0.5f / VN_frameRate,
                         [](const VN_Fcvkey &each, float at) { return each.time < at; });
    VN_fcurveAddKeyAfter(curve, key, std::max(int(last - curve->keys) - 1, 0), 0, 1);
}

static void keyVector(__VN_Model *chain, __VN_Model *model, int firstType, float time, VN_Vector value,
                      VN_Vector speed, VN_Vector acceleration, const bool left[3])
{
    __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);
    for (int i = 0; elem && i < 3; ++i)
        if (fcurve *curve = left[i] ? nullptr : VN_fcurveCheckAdd(elem, firstType + i))
            addRawKey(chain, model, curve, time, (&value.x)[i], (&speed.x)[i], (&acceleration.x)[i]);
}

static void keyPlace(__VN_Model *chain, float time)
{
    int index;
    __VN_Elem *elem = VN_edGetElemFromModel(chain, &index);
    if (elem && VN_elemdictFindRelatedElem(vn_currentDict(), elem, 1, VN_RELGR_TRANSFO, VN_REL_EXPLICIT_PATH,
                                           VN_cid.id[VN_CHAP_MODELS], nullptr, nullptr)) {
        VN_modelAnimPlotTrajectory(elem, chain, index, time);
        return;
    }

    static constexpr bool all[3] = {};
    const __VN_KineInfo &state = *vn_firstBody(chain)->kineInfo;
    keyVector(chain, chain, VN_FCV_MODEL_TRANSLATION_X, time, chain->trans, vn_speedInFather(chain, state.v),
              vn_speedInFather(chain, state.a), all);
}

// What is held or locked keeps the animation that it follows.
static void keyState(__VN_Model *chain, float time)
{
    const __VN_DynaChnVars &vars = *chain->chnVars;
    if (!vars.posLock)
        keyPlace(chain, time);
    vn_eachBody(chain, [&](__VN_Model *body) {
        const bool first = !body->jntVars->parentJnt && vars.rotLock;
        const bool locked[3] = {first && vars.rotLockX, first && vars.rotLockY, first && vars.rotLockZ};
        keyVector(chain, body, VN_FCV_MODEL_ROTATION_X, time, body->vrot * float(180 / M_PI),
                  body->kineInfo->w, body->kineInfo->dw, locked);
    });
    chain->chnVars->simExist = 1;
}

// ---- Segments

static void startSegment(__VN_Model *chain, fcurve *transitions, float time, float duration)
{
    __VN_DynaChnVars &vars = *chain->chnVars;
    // It goes on as its animation had it move.
    vn_eachBody(chain, [=](__VN_Model *body) { vn_modelMeasureStep(body, duration); });
    if (__VN_Model *first = vn_firstBody(chain); vars.posLock)
        first->kineInfo->pos -= first->kineInfo->v * duration; // where it was a frame ago
    keyState(chain, time);
    VN_simseginfoRecordTransition(chain, VN_secToFrame(time), 1);
    vars.inSegment = 1;
    if (transitions->nbKeys % 4 != 0)
        vn_dynaTransitionKey(chain, VN_frameEnd - 1);
}

static void endSegment(__VN_Model *chain, const fcurve *transitions, float time)
{
    __VN_DynaChnVars &vars = *chain->chnVars;
    const int end = vars.transKey + 1;
    const float endTime =
        end < transitions->nbKeys ? transitions->keys[end].time : VN_frameToSec(VN_frameEnd);
    if (!vars.inSegment || endTime > time + 0.0001f)
        return;

    vars.inSegment = 0;
    if (vars.transKey < transitions->nbKeys - 3)
        vars.transKey += 4;
    else
        vars.segmentsDone = 1;
}

static void simulateFrame(const std::vector<__VN_Model *> &chains, float time, float duration)
{
    std::vector<__VN_Model *> due;
    for (__VN_Model *chain : chains) {
        fcurve *transitions = vn_dynaTransitionCurve(chain);
        __VN_DynaChnVars *vars = chain->chnVars;
        const bool simulated = chain->role == VN_ALGO_DYN_CHAIN || chain->role == VN_ALGO_DYN_MODEL;
        if (!transitions || !vars || vars->freeze || !simulated || !vn_firstBody(chain))
            continue;

        const int start = vars->transKey;
        if (!vars->inSegment && !vars->segmentsDone && start < transitions->nbKeys &&
            transitions->keys[start].time <= time + 0.0001f)
            startSegment(chain, transitions, time, duration);
        due.push_back(chain);
    }
    if (!vn_simulateTogether(due, duration))
        return;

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

// ---- In the evaluation

static thread_local std::vector<__VN_Model *> waiting;

void vn_dynaSimulateLater(__VN_Model *chain)
{
    if (std::find(waiting.begin(), waiting.end(), chain) == waiting.end())
        waiting.push_back(chain);
}

void vn_dynaSimulateWaiting(float time, float duration)
{
    if (waiting.empty())
        return;
    const std::vector<__VN_Model *> chains = std::move(waiting);
    waiting.clear();
    simulateFrame(chains, time, duration);
}

// ---- After a load or a copy

void VN_dynamicChainsUpdate()
{
    const VN_GrafList *list = vn_currentGrafList();
    std::vector<std::pair<__VN_Model *, uint32_t>> marks; // what bodies weigh is in no file
    for (const __VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        if (__VN_Model *model = vn_grafnodeModel(node)) {
            marks.emplace_back(model, model->changed);
            VN_modeldynaConstrListClean(model);
            if (model->chnVars) {
                VN_dynaSimulationCheckExistence(model);
                VN_dynachnSetChnListPtrs(model);
            }
        }
    vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) { VN_dynachnGeometryUpdate(chain); });
    for (const auto &[model, changed] : marks)
        model->changed = changed;
}
