// Save key for models and whole branches.

#include <vector>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/updlist/resting.h"
#include "core/anim/updlist/update_node.h"
#include "core/construction/curve_users.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/shape.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/check.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"

// Makes keys at the current frame for a model's scaling, rotation, position, shape and visibility,
// for one model or for a whole branch. A request first has to pass mayKey, then the model is
// marked as changed, and then the value goes through keyChannel to its curve, except that path and
// shape keys have functions of their own. Placements are read by vn_placementForKeys while a
// vn_WithUsersValues object exists, with rotations converted from radians to degrees. The branch
// commands collect their models and then use the same functions for each of them.
static float degrees(float angle)
{
    return float(angle * 57.29577951308232);
}

// A model with a direction constraint can only animate its own roll.
static bool isAimed(__VN_Model *model)
{
    return VN_edIsItemConstrained(vn_currentDict(), model, chapters::models, VN_REL_DIRECTION_CONSTRAINT,
                                  /*atTime=*/0,
                                  /*time=*/0);
}

// An up vector turns the chain about its length, and the key of X only adds to that.
static bool isTurnedByUpVector(__VN_Model *model)
{
    return vn_isChainJoint(model) && model->invKin &&
           VN_edIsItemConstrained(vn_currentDict(), model, chapters::models, VN_REL_UP_VECTOR_CONSTRAINT,
                                  /*atTime=*/0,
                                  /*time=*/0);
}

// Joints and effectors only go where their chain reaches, so the curves of their translation hold a goal in the world.
VN_Vector vn_placementForKeys(__VN_Model *model, int attribute)
{
    // The caller has to hold a vn_WithUsersValues object for this model, as vn_keyPlacement does
    // during its whole loop.
    VN_CHECK(vn_hasUsersValues(vn_currentDict(), model));
    if (attribute == VN_ATTR_MODEL_SCALING)
        return model->scal;

    // An aimed model has its roll in `pathParam[0]`, which becomes X, while Y and Z are 0. A roll
    // of about 1.5708 thus gives the key values 90, 0, 0.
    if (attribute == VN_ATTR_MODEL_ROTATION) {
        VN_Vector turn = isAimed(model) ? VN_Vector{model->pathParam[0], 0, 0} : model->vrot;
        // Comes after the test for a direction constraint, so it also replaces the X of a joint
        // that has both constraints.
        if (isTurnedByUpVector(model))
            turn.x = model->invKin->prot.x;
        return {degrees(turn.x), degrees(turn.y), degrees(turn.z)};
    }

    if (!vn_movesByGoal(model))
        return model->trans;
    const VN_InvKin *chain = model->invKin;
    // A goal that has been set is keyed as it is, even if the chain can't reach it. In the other
    // states, or without a chain, `gtrs` takes its place.
    return chain && chain->goalState == VN_IKGOAL_SET ? chain->goal : model->gtrs;
}

void vn_notePositionKeyed(__VN_Model *model)
{
    vn_restNoteKeyed(model);
    // vn_placementForKeys has used `gtrs` for a solved goal, so the goal is made equal to what was
    // keyed. A goal in the state VN_IKGOAL_SET was itself the keyed value and stays.
    if (vn_movesByGoal(model) && model->invKin && model->invKin->goalState == VN_IKGOAL_SOLVED)
        model->invKin->goal = model->gtrs;
}

// --- reasons to refuse a key

// The simulation moves the effector of a dynamic chain, so a path can't.
static bool mayBeMoved(const __VN_Model *model)
{
    if (model->role != VN_ALGO_DYN_EFFECTOR)
        return true;

    VN_displayStatusError("Selected model cannot have a translation path.");
    return false;
}

static bool hasShapes(const __VN_Model *model)
{
    if (vn_geometryKind(model->type))
        return true;

    VN_displayStatusError("Invalid selection for shape animation");
    return false;
}

// A template because curve and surface fittings are different types that both have `active`. A
// null fitting counts as inactive.
template <class Fitting>
static bool isActive(const Fitting *fitting)
{
    return fitting && fitting->active;
}

static bool mayKey(__VN_Model *model, int relation)
{
    // Attributes and relations share this switch, since callers pass either. The rotation of a
    // dynamic chain and an inactive fitting are refused without a message, whereas a dynamic
    // effector and a model without shapes get one in the status line.
    switch (relation) {
    case VN_ATTR_MODEL_ROTATION:
        return model->role != VN_ALGO_DYN_CHAIN;
    case VN_ATTR_MODEL_TRANSLATION:
        return mayBeMoved(model) && vn_mayKeyTranslation(model, VN_GRAF_MODEL);
    case VN_REL_MODEL_PATH:
        return mayBeMoved(model) && vn_mayKeyOnPath(model, VN_GRAF_MODEL);
    case VN_ATTR_SHAPE_INTERPOLATION:
        return hasShapes(model);
    case VN_REL_NODE_CURVE_FITTING:
        return isActive(model->nodeSplFit);
    case VN_REL_BRANCH_CURVE_FITTING:
        return isActive(model->branchSplFit);
    case VN_REL_NODE_SURFACE_FITTING:
        return isActive(model->nodePtchFit);
    case VN_REL_BRANCH_SURFACE_FITTING:
        return isActive(model->branchPtchFit);
    default:
        return true;
    }
}

static uint32_t changeOf(int relation)
{
    // Relations without a case here, such as the fittings, give 0, so the model is marked without
    // any flag.
    switch (relation) {
    case VN_ATTR_MODEL_SCALING:
        return VN_CHANGED_SCALING;
    case VN_ATTR_MODEL_ROTATION:
        return VN_CHANGED_ROTATION;
    case VN_ATTR_MODEL_TRANSLATION:
    case VN_REL_MODEL_PATH:
        return VN_CHANGED_TRANSLATION;
    case VN_ATTR_SHAPE_INTERPOLATION:
        return VN_CHANGED_GEOMETRY;
    default:
        return 0;
    }
}

// --- one channel

// Under classic scaling, the shear of the children is stored with the first curve of each transformation.
static void keepShear(__VN_Model *model, fcurve *fcv)
{
    // Testing for X stores the shear once per transformation instead of three times. The path
    // curve counts as a first curve because it stands in for all three curves of the translation.
    // A null curve is passed over.
    const bool first = fcv && (fcv->type == VN_FCV_MODEL_SCALING_X || fcv->type == VN_FCV_MODEL_ROTATION_X ||
                               fcv->type == VN_FCV_MODEL_TRANSLATION_X || fcv->type == VN_FCV_MODEL_PATH);
    if (first && VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        VN_savekeyCompensateInfo(model, fcv);
}

static void keyChannel(__VN_Model *model, int fcvType, float value)
{
    fcurve *fcv = VN_fcurveCheckAdd(vn_elementOf(model), fcvType);
    vn_keyCurve(fcv, value, VN_frameCurrent);
    // The range test needs the curve types of X, Y and Z to be consecutive. The note follows the
    // key, so it is made once for each keyed axis.
    if (fcvType >= VN_FCV_MODEL_TRANSLATION_X && fcvType <= VN_FCV_MODEL_TRANSLATION_Z)
        vn_notePositionKeyed(model);
    keepShear(model, fcv);
}

void VN_savekeyModel(__VN_Model *model, int fcvType, float value, int link)
{
    int relation, rule, component;
    VN_fcvGetRelInfo(fcvType, &relation, &rule, &component);
    if (!model || !vn_elementOf(model) || !mayKey(model, relation))
        return;

    // The caller's value is replaced for an aimed model, so that a key for a single channel agrees
    // with what vn_placementForKeys gives for all three.
    if (relation == VN_ATTR_MODEL_ROTATION && isAimed(model))
        value = fcvType == VN_FCV_MODEL_ROTATION_X ? degrees(model->pathParam[0]) : 0.0f;

    vn_modelMarkChanged(model, changeOf(relation));
    // Path and shape keys take their values from the model and ignore `value`. Only the path key
    // uses `link`.
    if (relation == VN_REL_MODEL_PATH)
        keepShear(model, vn_keyOnPath(model, VN_GRAF_MODEL, link));
    else if (relation == VN_ATTR_SHAPE_INTERPOLATION)
        VN_shapeAddKey(model, VN_ASK_TO_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    else
        keyChannel(model, fcvType, value);
}

// --- its place

void vn_keyPlacement(__VN_Model *model, int attribute)
{
    if (!model || !vn_elementOf(model) || !mayKey(model, attribute))
        return;

    const vn_WithUsersValues users(vn_currentDict(), model);
    vn_modelMarkChanged(model, changeOf(attribute));
    // Read once before the loop, so that all three axes come from the same state although each key
    // of a translation calls vn_notePositionKeyed.
    VN_Vector position = vn_placementForKeys(model, attribute);
    // Relies on the curve types of an attribute following each other as X, Y, Z: axis 2 gets the
    // first type plus 2 and the z of `position`.
    for (int axis = 0; axis < 3; ++axis)
        keyChannel(model, VN_relGetFcvType(attribute) + axis, vn_axis(position, axis));
}

void vn_keyPosition(__VN_Model *model)
{
    // A model with neither curves nor a path also takes the second way, where vn_keyOnPath makes a
    // path for it. The value 0 is not used there.
    if (vn_isKeyedByTranslation(model, VN_GRAF_MODEL))
        vn_keyPlacement(model, VN_ATTR_MODEL_TRANSLATION);
    else
        VN_savekeyModel(model, VN_FCV_MODEL_PATH, /*value=*/0, /*link=*/0);
}

void VN_savekeyObjectAll(__VN_Model *model)
{
    vn_keyPlacement(model, VN_ATTR_MODEL_SCALING);
    vn_keyPlacement(model, VN_ATTR_MODEL_ROTATION);
    vn_keyPosition(model);
}

// --- branches

// The models of a branch. Collected first, since new paths are added to the hierarchy.
static std::vector<__VN_Model *> branchOf(__VN_Model *top)
{
    std::vector<__VN_Model *> branch;
    // `top` itself comes first. For a null `top` the result is empty, so the loops of the branch
    // commands do nothing.
    for (__VN_Model *model = top; model; model = VN_modelNextSon(top, model))
        branch.push_back(model);
    return branch;
}

void vn_savekeyBranchScale(__VN_Model *model)
{
    for (__VN_Model *part : branchOf(model))
        vn_keyPlacement(part, VN_ATTR_MODEL_SCALING);
}

void vn_savekeyBranchRotate(__VN_Model *model)
{
    for (__VN_Model *part : branchOf(model))
        vn_keyPlacement(part, VN_ATTR_MODEL_ROTATION);
}

void vn_savekeyBranchTranslate(__VN_Model *model)
{
    bool metPath = false;
    for (__VN_Model *part : branchOf(model)) {
        // Only paths below the top are left out. If the selected model is a path itself, its
        // position is keyed like that of other models. The warning waits until after the loop, so
        // it appears once however many paths were met.
        if (part != model && VN_splineIsPath(part))
            metPath = true;
        else
            vn_keyPosition(part);
    }

    if (model && model->son)
        vn_modelUpdateBranch(model->father, model);
    if (metPath)
        displayStatusWarning("Cannot save translation of a path in branch mode.");
}

void vn_savekeyBranchAll(__VN_Model *model)
{
    // Translation comes last because it ends with the update of the branch, which then runs after
    // all the keys are made.
    vn_savekeyBranchScale(model);
    vn_savekeyBranchRotate(model);
    vn_savekeyBranchTranslate(model);
}

void vn_savekeyBranchHidden(__VN_Model *model, __VN_GrafNode *node)
{
    for (__VN_Model *part : branchOf(model)) {
        const __VN_GrafNode *own =
            part == model ? node : VN_findGlData(vn_currentGrafList(), part, VN_GRAF_SUBMODEL);
        // A part below the top without a node in the current list gets no key. The top uses the
        // caller's node and is keyed even if this is null, which vn_keyOfVisibility turns into 0,
        // hidden.
        if (own || part == model)
            VN_savekeyModel(part, VN_FCV_NODE_VISIBLE, vn_keyOfVisibility(own), /*link=*/0);
    }
}

// --- shapes

int vn_modelSetIDefinition(__VN_Model *model, int shape)
{
    // With `nbdef` 3, shapes 0 to 2 are accepted and 3 gives 0.
    if (!model || shape < 0 || shape >= model->nbdef)
        return 0;

    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // Shape 0 and types without a geometry kind need no transfer and count as success. Otherwise
    // the result of transferPoints decides.
    return shape == 0 || !kind || kind->transferPoints(model->data[0], model->data[shape]);
}
