// Evaluates the scene at a time: sorts its update list if relations have changed, and goes through the list once.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/anim/dopesheet.h"
#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/in_sequence.h"
#include "core/anim/plot.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/anim/updlist/waiting_goals.h"
#include "core/construction/live_surface.h"
#include "core/database/elemdict.h"
#include "core/database/known_values.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/geometry/digest.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/opensyst/scene_hooks.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/user.h"
#include "platform/gl/devices.h"

int32_t vn_renderPass = 0;
int32_t VN_updateSelection = 0;

static int evaluationEnabled = 1;

int vn_evaluationIsEnabled()
{
    return evaluationEnabled;
}

void vn_enableEvaluation(int on)
{
    evaluationEnabled = on;
}

// --- one list

static bool isGeometryOfModel(const VN_UpdNode &node)
{
    return node.group == VN_RELGR_GEOM && node.chapter == chapters::models && node.element >= 0;
}

// Switches chains and bodies before anything is placed. Goals and nails don't move a chain in simulated frames, and a
// body that something follows is placed before the node that switches it.
static void switchChains(VN_UpdList *list, float time)
{
    for (const int32_t i : vn_updlistIndex(list)->switches) {
        VN_UpdNode *node = &list->nodes[i];
        __VN_Model *chain = vn_modelOf(node);
        fcurve *transitions = vn_firstCurve(node);
        float localTime;
        if (chain && chain->chnVars && transitions && VN_checkActiveTime(node, time, &localTime))
            VN_dynaAlgoTypeSet(chain, vn_dynaIsSimulatedAt(chain, transitions, localTime));
    }
}

// Each model has its own record of what its geometry still needs, since models on which it depends may be evaluated in
// between.
static void runNodes(VN_UpdList *list, float time)
{
    for (VN_UpdModel &model : vn_updlistIndex(list)->models)
        model.post = VN_UPDPOST_NONE;

    vn_exprSetUsersValues(list); // needed if all is evaluated again because an effect has failed
    switchChains(list, time);

    // The list may change while a handler runs.
    vn_WaitingGoals goals(list, time);
    const auto run = [&](int i) {
        if (i >= list->count || goals.collect(i))
            return;
        VN_UpdNode *node = &list->nodes[i];
        vn_updNodeUpdate(node, time,
                         isGeometryOfModel(*node) ? &vn_updlistIndex(list)->model(node->element)->post
                                                  : nullptr);
        if (i < list->count)
            vn_restNotePosition(list->nodes[i]);
    };
    const auto repeat = [&](const std::vector<int32_t> &parts) {
        vn_exprSetUsersValues(list, parts);
        std::ranges::for_each(parts, run);
    };
    for (int i = 0; i < list->count; ++i) {
        if (vn_putsOnPlane(list->nodes[i])) {
            vn_Resting resting(list, i);
            for (run(i); resting.beginNextRound(); run(i))
                repeat(resting.parts());
        } else {
            run(i);
        }
        if (i < list->count)
            repeat(vn_partsLeftBehind(list, i));
    }
    goals.solve();
    vn_exprNoteShown(list);
}

namespace
{
class RunningList
{
  public:
    RunningList(VN_UpdList *list, float time)
        : outer(std::exchange(running, list)), outerTime(std::exchange(runningTime, time))
    {
        vn_updListSetCurrent(list);
    }
    ~RunningList()
    {
        running = outer;
        runningTime = outerTime;
        if (outer)
            vn_updListSetCurrent(outer);
    }
    RunningList(const RunningList &) = delete;

    static bool isRunning() { return running != nullptr; }
    static float time() { return running ? runningTime : VN_frameToSec(VN_frameCurrent); }

  private:
    static VN_UpdList *running;
    static float runningTime;
    VN_UpdList *const outer;
    const float outerTime;
};
VN_UpdList *RunningList::running = nullptr;
float RunningList::runningTime = 0;
} // namespace

float vn_evaluatedTime()
{
    return RunningList::time();
}

bool vn_isEvaluating()
{
    return RunningList::isRunning() || VN_glbAnim.constraintUpdating;
}

static float frameDuration()
{
    return float(1.0 / VN_frameRate);
}

// If an effect fails, it may have changed anything, so the scene is evaluated again without it.
static void evaluate(VN_UpdList *list, float time)
{
    do {
        if (!VN_glbAnim.customEffectsOff && vn_cusHasInstances())
            VN_cusPreSceneTransfer();
        if (list)
            runNodes(list, time);
    } while (vn_cusHaveNewFailures());
}

// Objects beside the zone of the dope sheet keep what the user has set until the time changes.
static void noteEvaluation(vn_SavedState &state, float time)
{
    const bool isWhole = !VN_dopeSh.zoneShown || VN_dopeSh.nbIgnoring > 0;
    state.hasNewValues |= isWhole || state.evaluatedAt != time;
    state.evaluatedAt = time;
}

void VN_updListUpdate(VN_UpdList *list, float time)
{
    const TemporaryValue evaluating(VN_glbAnim.evaluating, VN_glbAnim.evaluating || VN_glbAnim.envOptim);
    const bool isOutermost = !RunningList::isRunning();
    const RunningList running(list, time);

    std::optional<vn_PassingTime> passing;
    if (isOutermost) {
        vn_endEditedRelations(list);
        vn_exprSetUsersValues(list);
        passing.emplace(time);
        if (list)
            vn_restSetUsersPositions(list, time);
    }
    evaluate(list, time);
    VN_sceneUpdateDynamics(VN_glbAnim.simulating);
    vn_dynaSimulateWaiting(time, frameDuration());
    if (!VN_glbAnim.customEffectsOff && vn_cusHasInstances())
        VN_cusSceneUpdate(time);
    if (isOutermost)
        vn_rememberSurfaces(list);
    if (VN_ElemDict *dict = vn_currentDict(); dict && list == &dict->updList)
        noteEvaluation(vn_savedState(dict), time);

    if (VN_glbAnim.highlightKey)
        vn_markKeyedNodes(time);
    if (VN_glbAnim.envOptim)
        VN_envSkelResetFlag(vn_currentDict());
}

template <class Visit>
static void eachListedModel(Visit visit)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node))
            visit(model);
}

void VN_sceneUpdateDynamics(int kinematic)
{
    if (vn_dynachnExist())
        eachListedModel([](__VN_Model *model) {
            if (model->chnVars && model->chnVars->geomUpdate)
                VN_dynachnGeometryUpdate(model);
        });
    if (kinematic)
        eachListedModel([](__VN_Model *model) {
            if (model->kineInfo)
                VN_modelKineStateCompute(model, frameDuration());
        });
}

void VN_updnKineStateUpdate(VN_UpdNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || VN_glbAnim.plotMode == VN_PLOT_VELOCITY)
        return;

    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
    vn_modelMeasureMotion(model, vn_evaluatedTime());
}

// A digest of all that moves models: their curves and their present positions
static uint64_t causesOfMotion(const VN_UpdList &list)
{
    vn_Digest digest;
    for (int i = 0; i < list.count; ++i)
        vn_eachCurve(&list.nodes[i], [&](const fcurve *fcv) {
            digest.add(fcv->keys, size_t(std::max(fcv->nbKeys, 0)) * sizeof(VN_Fcvkey));
            for (const int setting : {fcv->active, int(fcv->preExtrap), int(fcv->postExtrap)})
                digest.add(setting);
        });
    eachListedModel([&](const __VN_Model *model) {
        for (const VN_Vector *vector : {&model->scal, &model->vrot, &model->trans})
            digest.add(vector, sizeof *vector);
    });
    return digest.value();
}

// Whether the user has set values without a key for this time. They are lost when another time is evaluated.
static bool hasHeldValues(const VN_UpdList &list, float time)
{
    bool hasHeld = false;
    for (int i = 0; i < list.count; ++i)
        vn_eachCurve(&list.nodes[i],
                     [&](const fcurve *fcv) { hasHeld |= fcv->held && fcv->lastTime == time; });
    return hasHeld;
}

static bool hasQuickStretch(const VN_UpdList &list)
{
    return std::any_of(list.nodes, list.nodes + list.count,
                       [](const VN_UpdNode &node) { return node.relation == VN_REL_QUICK_STRETCH; });
}

// Whether this time follows the last one. A quick stretch depends on the speed of its model, which is measured between
// evaluations.
static bool followsTheLast(const VN_UpdList &list, float time)
{
    for (int i = 0; i < list.count; ++i) {
        __VN_Model *model =
            list.nodes[i].relation == VN_REL_QUICK_STRETCH ? vn_modelOf(&list.nodes[i]) : nullptr;
        const __VN_KineInfo *state = model ? model->kineInfo : nullptr;
        const float frames = state && state->isMeasured ? (time - state->time) / frameDuration() : INFINITY;
        const bool isNext = std::fabs(frames) < 0.01f || std::fabs(frames - 1) < 0.01f;
        if (model && !isNext && !vn_fcurveKinStateCheckAll(model))
            return false;
    }
    return true;
}

// Forgets the measured speeds, since coming from another time or place says nothing about a model's motion. Velocity
// controls turn by these speeds.
static void forgetMotion(const VN_UpdList &list)
{
    for (int i = 0; i < list.count; ++i)
        if (list.nodes[i].relation == VN_REL_QUICK_STRETCH)
            if (__VN_Model *model = vn_modelOf(&list.nodes[i]); model && model->kineInfo) {
                __VN_KineInfo &state = *model->kineInfo;
                state.v = state.a = state.w = state.dw = {};
                state.isMeasured = 0;
            }
}

// If the time isn't the next frame, first evaluates the two frames before it. So the result is the same as in a
// sequence of frames, to the last bit, also while a shutter is open.
static void updateAsInSequence(VN_UpdList *list, float time, bool isEdited = false)
{
    if (VN_glbAnim.simulating || VN_glbAnim.plotMode == VN_PLOT_VELOCITY ||
        (!isEdited && followsTheLast(*list, time)))
        return VN_updListUpdate(list, time);

    if (!RunningList::isRunning())
        vn_exprSetUsersValues(list);
    const vn_PassingTime passing(time); // the user hasn't gone to these frames
    forgetMotion(*list);
    const bool isWhole = time == VN_frameToSec(VN_frameCurrent);
    for (const int before : {2, 1}) {
        const TemporaryValue now(VN_frameCurrent, VN_frameCurrent - before);
        VN_updListUpdate(list,
                         isWhole ? VN_frameToSec(VN_frameCurrent) : time - float(before) * frameDuration());
    }
    VN_updListUpdate(list, time);
}

void vn_updListUpdateAsInSequence(VN_UpdList *list, float time)
{
    static uint64_t lastCauses;
    const bool isStretched = hasQuickStretch(*list);
    updateAsInSequence(list, time,
                       isStretched && causesOfMotion(*list) != lastCauses && !hasHeldValues(*list, time));
    if (isStretched)
        lastCauses = causesOfMotion(*list);
}

// --- the whole scene

vn_PrintedLists vn_printedLists = {};

void VN_sceneUpdateTopolist()
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    if (!VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE))
        VN_statusDisplayMessage("The last relation makes a cycle: cut or relax it.", VN_SEVERITY_ERROR);
    if (vn_printedLists.ofScene)
        VN_updlistDump(dict, &VN_RD, &dict->updList, /*verbose=*/1);
}

void VN_sceneUpdateItems(float time, int, VN_Camera *camera, int copyBack)
{
    vn_renderPass = camera != nullptr;
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    VN_sceneUpdateTopolist();
    {
        const TemporaryValue evaluating(VN_glbAnim.evaluating, VN_glbAnim.evaluating || !VN_glbAnim.envOptim);
        vn_updListUpdateAsInSequence(&dict->updList, time);
    }

    if (camera && copyBack && VN_procData->camera && VN_procData->camera != camera)
        *camera = *VN_procData->camera;
}

void VN_sceneUpdate(float time)
{
    if (evaluationEnabled)
        VN_sceneUpdateItems(time);
}

void VN_sceneFrameUpdate(int frame)
{
    VN_sceneUpdate(float(frame) / VN_frameRate);
}

void VN_sceneRefresh()
{
    vn_evaluatePresentFrame();
    vn_user().showScene();
}

// --- parts of it

void VN_itemUpdate(int chapter, int index, float time)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;

    // An effect may ask for an element during another evaluation, which goes on with its lists afterwards.
    const bool isInner = vn_isEvaluating();
    VN_UpdList outer;
    VN_updlistInit(&outer);
    if (isInner)
        std::swap(dict->localUpdList, outer);
    else if (dict->updList.count > 0) // deformed models read it, and it may contain deleted clusters
        VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE);

    const auto update = [&](int element) {
        VN_elemdictTopoSortElement(&VN_RD, dict, chapter, element, VN_ALL_GROUPS, VN_MAKE_LIST);
        for (int i = 0; i < dict->localUpdList.count; ++i)
            dict->localUpdList.nodes[i].isWanted = 1;
        updateAsInSequence(&dict->localUpdList, time);
    };
    update(index);
    if (chapter == chapters::models)
        if (const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index))
            if (const __VN_Model *hand = vn_handOf(vn_modelOf(elem)))
                update(hand->elem);

    if (isInner) {
        outer.dirty |= dict->localUpdList.dirty; // relations may have changed meanwhile
        std::swap(dict->localUpdList, outer);
    }
    VN_updlistDispose(&outer);
}

void VN_modelUpdate(__VN_Model *model, float time, __VN_GrafNode *)
{
    if (const __VN_Elem *elem = vn_elementOf(model))
        VN_itemUpdate(chapters::models, elem->index, time);
}

int VN_updateGeometryRelation()
{
    const bool constrains = VN_getConstraintUpdateList(VN_RELGR_GEOM, /*camera=*/0);
    bool hasSelectedMaster = false;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        hasSelectedMaster =
            hasSelectedMaster || (vn_graftypeIsModel(node->type) && node->selected != VN_SELECTED_NOT &&
                                  VN_modelIsMaster(vn_modelOf(node)));

    if (constrains)
        VN_sceneConstrUpdate(VN_CNSMODE_TAG_TRANSLATION, float(VN_frameCurrent) / VN_frameRate, &VN_origin);
    if (!constrains && !hasSelectedMaster)
        return 0;

    return 1;
}
