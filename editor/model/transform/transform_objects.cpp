// Scales, rotates and translates the selected objects: by the mouse while buttons are held, by the numbers of a dialog,
// or by one number typed into the panel. All of it is one undo step.

#include <array>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/construction/surface_frame.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/follow_points.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/geometry/patch.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scaling.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/transform/transform_keys.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/model/transform.h"
#include "editor/model/transform/moved_centres.h"
#include "editor/model/transform/objects.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/model/transform/step.h"
#include "editor/ui/module.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// Runs one interactive or typed transformation over the selected objects of a view. The commands
// at the end fill an ObjectTransform and hand it to transformObjects, which reports refused
// objects and lets vn_runPasses repeat passes while buttons are held. A pass obtains its value,
// saves undo before the first change, and sends the permitted nodes through transformNode to the
// code for their type; constraints and drawing follow. The same checks, takesPart and obstacle,
// decide what is reported, saved and changed, so these places must agree. The steps share one pass
// object, whose first flag tells afterwards whether anything changed.
VN_Vector ObjectTransform::valueFrom(const VN_Vector &shown) const
{
    // The table is indexed by TransformKind, so its order must stay scaling, rotation,
    // translation. Without typed numbers the shown values are ignored and the value read by
    // readPass is returned.
    constexpr decltype(&vn_movedByTyped) byTyped[] = {vn_scaledByTyped, vn_turnedByTyped, vn_movedByTyped};
    return typed ? byTyped[kind](group, shown, *typed, op) : value;
}

// An absolute or typed change replaces the present value; a relative one multiplies a scaling and
// is added to anything else. With a present scaling of 2, a mouse factor of 1.5 gives 3, while an
// absolute 1.5 gives 1.5.
VN_Vector ObjectTransform::changed(const VN_Vector &present, const VN_Vector &change) const
{
    return absolute || typed ? change : kind == SCALING ? vn_scaleTimes(present, change) : present + change;
}

// ---- Which objects take part ----

bool vn_isChosen(const __VN_GrafNode *node)
{
    return node->selected != VN_SELECTED_NOT && node->display != VN_SHOW_HIDDEN;
}

// Members of a selected branch are moved by its head.
static bool takesPart(const __VN_GrafNode *node)
{
    return vn_isChosen(node) && VN_grafNodeIsSelected(node);
}

static const char *refusal(const ObjectTransform &transform, const __VN_GrafNode *node)
{
    const bool isLight = vn_kindOfNode(node->type) == VN_CHAP_LIGHTS;
    const light *lig = isLight ? static_cast<const light *>(node->data) : nullptr;
    switch (transform.kind) {
    case SCALING:
        if (node->type == VN_GRAF_SUN)
            return "Cannot scale the sun";
        if (vn_kindOfNode(node->type) == VN_CHAP_CAMERAS)
            return "Cannot scale the camera";
        // A light is scaled through its area, so one without an area is refused, as are the
        // interest of a spot and an infinite light even if they have one.
        return lig && (!lig->area || node->type == VN_GRAF_SPOT_INTEREST || node->type == VN_GRAF_INFINITE)
                   ? "Cannot scale a light"
                   : nullptr;
    case ROTATION:
        if (node->type == VN_GRAF_INFINITE)
            return "Cannot rotate an infinity light";
        // A point light can be rotated only while its area is selected; the message depends on
        // whether it has an area at all.
        if (node->type == VN_GRAF_POINT && !(lig->area && lig->areaSelected))
            return lig->area ? "To turn its area, pick it by the middle button"
                             : "Cannot rotate an omni light";
        [[fallthrough]];
    case TRANSLATION:
        return node->type == VN_GRAF_SUN ? "Cannot reposition the sun" : nullptr;
    }
    return nullptr;
}

// Returns whether such a relation places the model at the current frame.
static bool isHeld(__VN_Model *model, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    // Without a dictionary nothing can hold the model. The test is made at one moment, so the
    // current frame is converted to seconds.
    return dict && VN_edIsItemConstrained(dict, model, chapters::models, relation, /*atTime=*/1,
                                          VN_frameToSec(VN_frameCurrent));
}

static bool isConstrained(__VN_Model *model, TransformKind kind)
{
    static constexpr int relations[] = {VN_REL_SCALING_CONSTRAINT, VN_REL_ORIENTATION_CONSTRAINT,
                                        VN_REL_POSITION_CONSTRAINT};
    return isHeld(model, relations[kind]);
}

// Looks up the animated boolean relation that starts at this element. A negative index means there
// is none, and a relation without data or with an inactive boolean doesn't hold the model back.
static bool followsBoolean(const __VN_Elem *elem)
{
    const int i = vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN);
    const VN_ARelation *relation = i >= 0 ? elem->forward.groups[VN_RELGR_GEOM].rels[i] : nullptr;
    return relation && relation->data && static_cast<const VN_RelAnimBoolData *>(relation->data)->active;
}

// Returns why the model can't be transformed, if it follows something else. Null: it follows nothing.
static const char *heldByRelation(const ObjectTransform &transform, __VN_Model *model)
{
    const __VN_Elem *elem = vn_elementOf(model);
    if (elem && followsBoolean(elem))
        return "It follows the first model of its boolean.";
    if (isConstrained(model, transform.kind))
        return "The model follows a constraint.";
    if (transform.kind == TRANSLATION && isHeld(model, VN_REL_EXPLICIT_PATH))
        return "The model follows its trajectory.";
    // On a curve, transformOnCurve reads only the Z angle, so a rotation restricted to X or Y
    // would have no effect.
    const bool isAside = transform.group == VN_ONLY_X || transform.group == VN_ONLY_Y;
    int branch;
    return transform.kind == ROTATION && isAside && VN_modelSplineFitting(model, &branch)
               ? "It follows a curve: only Rotate-Z turns it."
               : nullptr;
}

// Returns whether a single joint is moved, which changes the bone before it.
static bool movesBone(const ObjectTransform &transform, const __VN_GrafNode *node)
{
    // The node must have a model, as it is read here without a check: callers test this first or
    // come from model nodes.
    return transform.kind == TRANSLATION && node->selected == VN_SELECTED_NODE &&
           vn_modelOf(node)->type == VN_MODELTYPE_JOINT;
}

// Numbers arrive in two ways: with the command, in typed, or through an input kind set to typed,
// in which case typed may be null.
static bool isTyped(const ObjectTransform &transform)
{
    return transform.typed || VN_glbManip.inputKind == VN_INPUT_TYPED;
}

// Returns why a single part of a chain can't be transformed, or null. Only commands meant for it change a bone's
// length, not a simple drag.
static const char *heldByChain(const ObjectTransform &transform, const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    if (transform.kind == SCALING || node->selected != VN_SELECTED_NODE)
        return nullptr;
    if (vn_modelIsChainRoot(model))
        return "Select a chain's root with its branch: middle button.";
    return movesBone(transform, node) && !isTyped(transform)
               ? "\"Skeleton, Move Joint\" or typed numbers move joints."
               : nullptr;
}

static bool losesItsShape(const ObjectTransform &transform, __VN_Model *model)
{
    static constexpr int attributes[] = {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION,
                                         VN_ATTR_MODEL_TRANSLATION};
    int branch;
    // With a support, the fitting is changed rather than the model, so the rule for deformed
    // centres doesn't apply.
    const bool liesOnSupport = VN_modelPatchFitting(model, &branch) || VN_modelSplineFitting(model, &branch);
    return transform.centre && !liesOnSupport &&
           !vn_cantFollowCentre(model, attributes[transform.kind]).empty();
}

// Returns why the object can't be transformed, whatever else is selected. Null: it can.
static const char *ownObstacle(const ObjectTransform &transform, const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    // Asked before heldByChain, so that dragging the first joint gives this plain refusal and not
    // the advice to type numbers, which would be refused as well.
    if (model && movesBone(transform, node) && vn_jointIsFirst(model))
        return "Don't move the first joint";
    const char *reason = refusal(transform, node);
    if (!reason && model)
        reason = heldByChain(transform, node);
    if (!reason && model)
        reason = heldByRelation(transform, model);
    if (!reason && model && losesItsShape(transform, model))
        reason = VN_errorGetMsg(VN_ERR_DEFORMED_CENTRE);
    return reason;
}

// Returns whether the curve or surface that the model lies on is moved in the same pass: the model would slide along it
// as well. If the support is a descendant of the model, it doesn't count.
static bool goesWithItsSupport(const ObjectTransform &transform, __VN_Model *model)
{
    if (transform.kind != TRANSLATION)
        return false;
    int branch;
    const VN_SplFitting *along = VN_modelSplineFitting(model, &branch);
    const VN_PtchFitting *over = VN_modelPatchFitting(model, &branch);
    __VN_Model *support = over ? over->surface : along ? along->curve : nullptr;
    bool isMoved = false;
    // Climbs from the support to its ancestors and looks for one that moves it. An ancestor counts
    // only in hierarchy mode or if it is selected with its branch; selected alone, it leaves the
    // support in place. So a ball on a curve is skipped if the father of the curve is a moved
    // branch head. The test uses ownObstacle, because obstacle would call this function again.
    for (__VN_Model *above = support; above; above = above->father) {
        // The support hangs below the model itself, so its movement is no reason to skip the
        // model, even if something further down was already found to move.
        if (above == model)
            return false;
        const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), above, VN_GRAF_ANY);
        const bool takesAlong =
            above == support || VN_glbManip.hierarchyManip || (node && node->selected == VN_SELECTED_HEAD);
        isMoved |= node && takesAlong && takesPart(node) && !ownObstacle(transform, node);
    }
    return isMoved;
}

// Returns why the object isn't transformed. Null: it is.
static const char *obstacle(const ObjectTransform &transform, const __VN_GrafNode *node)
{
    const char *reason = ownObstacle(transform, node);
    __VN_Model *model = vn_modelOf(node);
    return !reason && model && goesWithItsSupport(transform, model) ? "It goes with what it lies on."
                                                                    : reason;
}

// Returns why the numbers that the user types for a hidden object change nothing. Null: they do, or it has none.
static const char *heldByHiding(const __VN_GrafNode *node)
{
    if (node->selected == VN_SELECTED_NOT || node->display != VN_SHOW_HIDDEN)
        return nullptr;
    if (vn_kindOfNode(node->type) == VN_CHAP_CAMERAS)
        return "The camera is hidden: use \"Camera, Show Camera\" first.";
    return vn_modelOf(node) && node->selected != VN_SELECTED_MEMBER // members are moved by their head
               ? "The model is hidden: use \"Show, Hide, Toggle Selected\" first."
               : nullptr;
}

static void tellRefusals(const ObjectTransform &transform, const VN_GrafList *list)
{
    // Keeps the texts already shown, so that ten refused lights with the same reason give one
    // warning instead of ten.
    std::set<std::string> told;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (const char *reason = takesPart(node)      ? obstacle(transform, node)
                                 : isTyped(transform) ? heldByHiding(node)
                                                      : nullptr;
            reason && told.insert(reason).second)
            VN_statusDisplayMessage(reason, VN_SEVERITY_WARNING);
}

static bool followsSelected(VN_GrafList *list, const __VN_Model *model)
{
    for (__VN_Model *above = VN_glbManip.hierarchyManip ? model->father : nullptr; above;
         above = above->father)
        if (VN_stateGlData(list, above) != VN_SELECTED_NOT)
            return true;
    return false;
}

// ---- Undo ----

static void saveModel(const ObjectTransform &transform, __VN_GrafNode *node)
{
    // For a fitted model, branch is replaced by the value that belongs to its fitting, as the
    // fitting is what will change.
    int branch = node->selected == VN_SELECTED_HEAD;
    VN_TrsfTarget target = VN_TRSFTARGET_MODEL;
    __VN_Model *model = vn_modelOf(node);
    if (int ofBranch; VN_modelPatchFitting(model, &ofBranch)) {
        target = VN_TRSFTARGET_SURFACE_DEFORM;
        branch = ofBranch;
    } else if (VN_modelSplineFitting(model, &ofBranch)) {
        target = VN_TRSFTARGET_CURVE_DEFORM;
        branch = ofBranch;
    }
    // Moving a joint changes the bone before it, so the chain is saved from its root and not just
    // the joint.
    if (movesBone(transform, node))
        node = VN_findGlData(vn_currentGrafList(), VN_skeChainRoot(model), VN_GRAF_MODEL);
    VN_modelSaveHistoryTransform(node, branch, transform.centre, target);
}

// Saves what the first pass is about to change, as one undo step. The filter must match the one in
// transformObjects: an object changed but not saved couldn't be restored. Cameras, lights and
// f-curves get no entry here, but still count for the name of the step.
static void save(const ObjectTransform &transform, const VN_GrafList *list, vn_MovedCentres *centres)
{
    static constexpr const char *names[] = {"scaling", "rotation", "move"}; // in the order of TransformKind
    const __VN_GrafNode *last = nullptr;
    int count = 0;
    const int opened = VN_historyOpenCluster();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!takesPart(node) || obstacle(transform, node))
            continue;
        last = node;
        ++count;
        switch (node->type) {
        case VN_GRAF_MODEL:
        case VN_GRAF_SUBMODEL:
            saveModel(transform, node);
            // A moved centre is noted before the change, since centres.moveKeysAlong works after
            // each pass with what was saved here.
            if (transform.centre && transform.kind == TRANSLATION)
                centres->save(node, node->selected == VN_SELECTED_HEAD ? VN_WHOLE_BRANCH : VN_ONLY_NODE);
            break;
        case VN_GRAF_WAVE:
            vn_waveSaveHistory(node);
            break;
        default:
            break; // the others change no geometry
        }
    }
    if (count > 0)
        vn_historyNameStep(names[transform.kind], last, count);
    if (opened)
        VN_historyCloseCluster();
}

// ---- Metaballs ----

namespace
{
// While a single metaball is dragged, its system shows all balls without the surface, which would be recomputed at each
// step.
class BallsWithoutSurface
{
  public:
    explicit BallsWithoutSurface(const VN_GrafList *list)
    {
        if (!VN_fastMeta)
            return;
        for (__VN_GrafNode *node : vn_nodes(list)) {
            const __VN_Model *model = vn_modelOf(node);
            if (!model || model->type != VN_MODELTYPE_META_SYSTEM || !model->definition ||
                node->selected != VN_SELECTED_NOT || !holdsSelectedBall(node))
                continue;
            auto *system = static_cast<VN_MetaSystem *>(model->definition);
            // Only systems that were shown are remembered, so the destructor doesn't reveal one
            // that was hidden before.
            if (system->shown)
                hidden.push_back(system);
            system->shown = 0;
        }
        if (!hidden.empty())
            vn_refreshForStep(VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    }
    ~BallsWithoutSurface()
    {
        for (VN_MetaSystem *system : hidden)
            system->shown = 1;
    }
    BallsWithoutSurface(const BallsWithoutSurface &) = delete;
    bool any() const { return !hidden.empty(); }

  private:
    static bool holdsSelectedBall(const __VN_GrafNode *system)
    {
        // The parts of the system follow it in the list, nbSub of them; the null test ends the
        // walk if the list is shorter.
        const __VN_GrafNode *node = system->next;
        for (int i = 0; i < system->nbSub && node; ++i, node = node->next)
            if (const __VN_Model *model = vn_modelOf(node);
                model && model->type == VN_MODELTYPE_METABALL && vn_isChosen(node))
                return true;
        return false;
    }

    std::vector<VN_MetaSystem *> hidden;
};
} // namespace

// ---- One pass ----

// Returns false if the user cancels.
static bool readPass(ObjectTransform &pass, HeldButtons held, int directions)
{
    // The step functions write the value and may clear isAccepted; their result says whether the
    // value is a destination or a step. Typed passes have no input to read, so they are always
    // accepted.
    int isAccepted = 1;
    if (pass.typed)
        return true;
    pass.absolute = pass.kind == SCALING ? vn_scaleStep(pass.group, held, &pass.value, &isAccepted)
                    : pass.kind == ROTATION
                        ? vn_rotationStep(pass.group, held, &pass.value, &isAccepted)
                        : vn_translationStep(pass.group, held, directions, &pass.value, &isAccepted);
    return isAccepted;
}

static bool changesNothing(const ObjectTransform &pass)
{
    // The neutral value is 1 for factors and 0 for angles and offsets. An absolute 0 is a real
    // destination, so only relative values can count as idle.
    const float idle = pass.kind == SCALING ? 1 : 0;
    return !pass.absolute && !pass.typed && pass.value.x == idle && pass.value.y == idle &&
           pass.value.z == idle;
}

static void transformNode(ObjectTransform &pass, VN_GrafList *list, __VN_GrafNode *node)
{
    switch (node->type) {
    case VN_GRAF_SUBMODEL:
        // In hierarchy mode a selected ancestor already brings this model along; transforming it
        // again would apply the change twice.
        if (followsSelected(list, vn_modelOf(node)))
            return;
        [[fallthrough]];
    case VN_GRAF_MODEL:
        return vn_transformModel(pass, node, vn_modelOf(node));
    case VN_GRAF_WAVE:
        return vn_transformWave(pass, node);
    case VN_GRAF_CAMERA:
    case VN_GRAF_CAMERA_INTEREST:
        return vn_transformCamera(pass, node);
    case VN_GRAF_SPOT:
    case VN_GRAF_SPOT_INTEREST:
    case VN_GRAF_POINT:
    case VN_GRAF_INFINITE:
        return vn_transformLight(pass, node);
    case VN_GRAF_FCURVE: {
        auto *curve = static_cast<fcurve *>(node->data);
        const VN_Vector value = pass.typed ? *pass.typed : pass.value;
        pass.kind == SCALING ? vn_scaleKeys(curve, value, /*markedOnly=*/false)
                             : vn_moveKeys(curve, value, /*markedOnly=*/false);
        return;
    }
    default:
        return;
    }
}

static void updateConstrained(const ObjectTransform &pass)
{
    // Adds the kind to the first mode of its row: with a centre, translation is
    // VN_CNSMODE_COMPENSATED_SCALING + 2. This relies on the modes following the order of
    // TransformKind.
    const int mode = pass.kind + int(pass.centre ? VN_CNSMODE_COMPENSATED_SCALING : VN_CNSMODE_SCALING);
    constexpr VN_Vector any = {1, 1, 1}; // planes ignore a rotation by 0, but a model can be turned to 0
    VN_sceneConstrUpdate(mode, float(VN_frameCurrent) / VN_frameRate, &any);
    if (!pass.lastModel)
        return;
    // Constraints may have changed the model after its values were shown, so the panel is filled
    // again.
    constexpr decltype(&VN_displayModelScal) show[] = {VN_displayModelScal, VN_displayModelRot,
                                                       VN_displayModelTrans};
    show[pass.kind](pass.lastModel, /*show=*/1);
}

// Repeats passes until the buttons are released or the user cancels; typed numbers get a single
// pass. save runs once, before the first change that isn't idle, and change runs after it with
// pass.first still true. Callers read pass.first afterwards: if it is still true, nothing was
// saved or changed.
void vn_runPasses(ObjectTransform &pass, const std::function<void()> &save,
                  const std::function<void()> &change)
{
    const Dragging dragging(pass.view);
    GridSnap snap(pass.view, VN_glbManip.inputKind);
    HeldButtons held = vn_dragButtons();
    const int directions = vn_dragDirections(held);
    const bool once = pass.typed || VN_glbManip.inputKind == VN_INPUT_TYPED;
    do {
        // Cancelling ends the loop here; what earlier passes changed isn't taken back by this
        // function.
        if (!readPass(pass, held, directions))
            return;
        if (pass.kind == TRANSLATION && !pass.absolute && !pass.typed)
            pass.value = snap(pass.value);
        // An idle mouse waits for the next refresh of the screen, so the loop doesn't spin. The
        // continue goes on to the condition below, which reads the buttons again.
        if (changesNothing(pass)) {
            gl::gsync();
            continue;
        }
        if (pass.first)
            save();
        change();
        pass.first = false;
    } while (!once && (held = vn_heldButtons()).any());
}

bool vn_refusesRotation(const ObjectTransform &pass)
{
    if (pass.kind != ROTATION || pass.view->camera->viewType != VN_VIEW_FCURVES)
        return false;
    VN_statusDisplayMessage("No rotation in the Function Curve window.", VN_SEVERITY_WARNING);
    return true;
}

// ---- The commands ----

bool vn_isShownElsewhere(const VN_GrafList *list)
{
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (vn_isChosen(node) && vn_modelOf(node) && VN_modelIsMaster(VN_modelRoot(vn_modelOf(node))))
            return true;
    return false;
}

// Computes the surfaces of patches that were only drawn as their hull during the drag.
static void finishPatches()
{
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        const __VN_Model *model = vn_modelOf(node);
        if (!model || model->type != VN_MODELTYPE_PATCH || !model->definition)
            continue;
        auto *patch = static_cast<VN_Patch *>(model->definition);
        if (patch->surfFlags & VN_SURFACE_NOT_COMPUTED) {
            patch->surfFlags &= ~VN_SURFACE_NOT_COMPUTED;
            VN_patchComputeSurface(patch);
        }
    }
}

// ---- Sons that stay in place while their father moves ----

// For each father, the transformation of one such son. If it has changed since, for instance by undo, the entry is
// outdated.
static std::unordered_map<const __VN_Model *, std::array<float, 9>> heldSons;

static std::array<float, 9> placementOf(const __VN_Model *model)
{
    // The nine numbers are compared exactly in vn_forgetHeldSons, so even the smallest change
    // makes an entry outdated.
    const VN_Vector &scaling = model->scal, &angles = model->vrot, &position = model->trans;
    return {scaling.x, scaling.y,  scaling.z,  angles.x,  angles.y,
            angles.z,  position.x, position.y, position.z};
}

static bool isKeyed(__VN_Model *model)
{
    return vn_anyCurve(vn_currentDict(), vn_elementOf(model), [](const fcurve *curve) {
        return VN_fcvGetRelGrpFromType(curve->type) == VN_RELGR_TRANSFO;
    });
}

static __VN_Model *unkeyedSon(const __VN_Model *father)
{
    // Goes along the brothers from the first son and returns the first without keys, or null if
    // there is none.
    __VN_Model *son = father->son;
    while (son && isKeyed(son))
        son = son->brother;
    return son;
}

static void noteHeldSons(const VN_GrafList *list)
{
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        const __VN_Model *model = vn_modelOf(node);
        if (!model || node->selected != VN_SELECTED_NODE)
            continue;
        if (const __VN_Model *son = unkeyedSon(model))
            heldSons[model] = placementOf(son);
    }
}

// Answers whether the noted son is still exactly where he was, and removes the entry either way,
// so a second call returns false. The son is looked up afresh: if he has been keyed meanwhile, his
// next unkeyed brother is compared instead.
bool vn_forgetHeldSons(const __VN_Model *father)
{
    const auto entry = heldSons.find(father);
    const __VN_Model *son = entry == heldSons.end() ? nullptr : unkeyedSon(father);
    const bool isHeld = son && entry->second == placementOf(son);
    heldSons.erase(father);
    return isHeld;
}

// Works on its own copy of the pass, which the steps below modify through references. The refusals
// are told once before the drag, but the obstacles are tested again in each pass.
static void transformObjects(ObjectTransform pass)
{
    __VN_Grafport *view = pass.view;
    VN_GrafList *list = view && view->camera ? vn_viewGrafList(view) : nullptr;
    if (!list || vn_transformInSchematic(view, pass.kind == TRANSLATION) || vn_refusesRotation(pass))
        return;

    tellRefusals(pass, list);
    pass.constrains = VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/0);
    pass.redrawsAll = VN_glbManip.hierarchyManip || (pass.kind == TRANSLATION && VN_shwLnk) ||
                      (pass.constrains && VN_anyVisibleCameraConstraints());
    const int elsewhere = vn_isShownElsewhere(list) ? VN_REFRESH_ALL : 0;
    vn_MoveSurfaceFrames frames(vn_MoveSurfaceFrames::STAY);
    vn_MovedCentres centres;
    {
        // The block ends the hiding of metaball surfaces before keys are set and the scene is
        // checked.
        const BallsWithoutSurface balls(list);
        pass.redrawsAll |= balls.any();
        vn_runPasses(
            pass, [&] { save(pass, list, &centres); },
            [&] {
                for (__VN_GrafNode *node : vn_nodes(list))
                    if (takesPart(node) && !obstacle(pass, node))
                        transformNode(pass, list, node);
                // Follow-up work waits until all selected objects have moved. Constraints come
                // last before the drawing, because they may depend on any of these places.
                centres.moveKeysAlong();
                frames.follow();
                if (pass.constrains)
                    updateConstrained(pass);
                const int all = pass.constrains || pass.redrawsAll ? VN_REFRESH_ALL | VN_REFRESH_DECOR : 0;
                vn_refreshForStep(elsewhere | all);
            });
    }

    // The flag is still set if the user cancelled at once or never moved the mouse, in which case
    // no keys are set.
    if (!pass.first) {
        if (const __VN_Model *surface = frames.leftBehind())
            vn_printMessage(VN_SEVERITY_WARNING, "\"%s\" follows its curves: key a common parent.",
                            surface->name);
        if (!pass.centre && !VN_glbManip.hierarchyManip)
            noteHeldSons(list);
        // In the function curve window the keys themselves were changed, so the objects are
        // evaluated from them. Elsewhere the objects were changed, and their keys are edited to
        // match unless confirmKeyEdit is set.
        if (view->camera->viewType == VN_VIEW_FCURVES)
            vn_evaluatePresentFrame(); // the objects follow their changed keys
        else if (!VN_glbAnim.confirmKeyEdit)
            VN_sceneKeyEdit(pass.kind, VN_frameCurrent, /*update=*/1);
        finishPatches();
    }
    gl::winset(VN_sysid);
    vn_checkScene();
}

// A null typed means that the mouse or the dialog supplies the values. Otherwise the pass keeps
// the pointer, so the vector must live until the command returns.
void VN_doScal(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op)
{
    transformObjects(
        {.view = view, .kind = SCALING, .group = group, .centre = centre, .typed = typed, .op = op});
}

void VN_doRot(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op)
{
    transformObjects(
        {.view = view, .kind = ROTATION, .group = group, .centre = centre, .typed = typed, .op = op});
}

void VN_doTrans(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op)
{
    transformObjects(
        {.view = view, .kind = TRANSLATION, .group = group, .centre = centre, .typed = typed, .op = op});
}
