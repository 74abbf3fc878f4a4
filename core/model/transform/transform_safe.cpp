// Transformations that also update chains, their goals and metaball systems, and the check whether a model may be
// transformed. The caller checks first and reports a refusal.

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/follow_points.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/matrix.h"

// Decides whether a model may be scaled, turned or moved, and carries out such changes. One check
// answers a concrete request with 0 or an error, the other reports which modes are left. The
// setters pass the values on to the general transformation functions and then refresh the goals,
// preferred angles or metaballs that depend on them. The functions that add a change first compute
// the resulting absolute value from the present placement and then call the matching setter, so
// the special cases for joints, skeletons and effectors are kept in the setters.
static bool isConstrained(__VN_Model *model, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    return dict && VN_edIsItemConstrained(dict, model, chapters::models, relation, /*atTime=*/1,
                                          VN_frameToSec(VN_frameCurrent));
}

// Returns 0, or the error to report while a curve or surface deformation places the model
static int deformationRefusal(__VN_Model *model)
{
    int branch;
    if (VN_modelPatchFitting(model, &branch))
        return VN_ERR_ON_SURFACE;

    return VN_modelSplineFitting(model, &branch) ? VN_ERR_ON_CURVE : 0;
}

// The order of the tests decides which error is reported if several apply: those for any kind come
// first, and a constraint comes last. A joint turned alone gives VN_ERR_JOINT_TURNED_ALONE even if
// its orientation is constrained as well.
int VN_modelIsTransformable(__VN_Model *model, int kind, VN_SelectMode mode, int centre)
{
    const bool isAlone = mode == VN_ONLY_NODE;
    if (!model)
        return VN_ERR_PARAMETER;
    if (model->type == VN_MODELTYPE_META_SYSTEM && isAlone)
        return VN_ERR_META_SYSTEM_ALONE;
    if (const int refusal = deformationRefusal(model))
        return refusal;
    if (centre && !vn_cantFollowCentre(model, kind).empty())
        return VN_ERR_DEFORMED_CENTRE;

    const bool isJoint = model->type == VN_MODELTYPE_JOINT;
    switch (kind) {
    case VN_ATTR_MODEL_SCALING:
        if (isAlone && vn_modelIsSkeletonPart(model))
            return VN_ERR_SKELETON_SCALED_ALONE;
        return isConstrained(model, VN_REL_SCALING_CONSTRAINT) ? VN_ERR_SCALING_CONSTRAINED : 0;

    case VN_ATTR_MODEL_ROTATION:
        if (isAlone && isJoint)
            return VN_ERR_JOINT_TURNED_ALONE;
        if (isAlone && vn_modelIsChainRoot(model))
            return VN_ERR_CHAIN_ROOT_TURNED_ALONE;
        return isConstrained(model, VN_REL_ORIENTATION_CONSTRAINT) ? VN_ERR_ROTATION_CONSTRAINED : 0;

    case VN_ATTR_MODEL_TRANSLATION:
        if (isAlone && vn_modelIsChainRoot(model))
            return VN_ERR_CHAIN_ROOT_MOVED_ALONE;
        // A joint is refused in either mode. The test for a chain root comes before this one, so a
        // root moved alone gets its own error.
        if (isJoint)
            return VN_ERR_JOINT_MOVED;
        if (isAlone && model->role == VN_ALGO_DYN_EFFECTOR)
            return VN_ERR_EFFECTOR_MOVED_ALONE;
        if (centre && VN_mainGlobEnv(model))
            return VN_ERR_SKIN_CENTRE_MOVED;
        return isConstrained(model, VN_REL_POSITION_CONSTRAINT) ? VN_ERR_POSITION_CONSTRAINED : 0;

    default:
        return VN_ERR_PARAMETER;
    }
}

// Starts with every mode allowed and then narrows them. The outputs count only if 0 is returned:
// an error found after the defaults are written leaves them filled, while a null argument leaves
// them untouched.
int VN_modelTransfoModesGet(__VN_Model *model, int kind, VN_TransfoRefMode *ref, VN_TransfoHierMode *hier,
                            VN_TransfoManipMode *manip)
{
    if (!model || !ref || !hier || !manip)
        return VN_ERR_PARAMETER;

    *ref = VN_TRANSFOREF_BOTH;
    *hier = VN_TRANSFOHIER_BOTH;
    *manip = VN_TRANSFOMANIP_BOTH;
    // For a metaball system only the hierarchy mode is narrowed, and the answer is the same for
    // each kind.
    if (model->type == VN_MODELTYPE_META_SYSTEM) {
        *hier = VN_TRANSFOHIER_BRANCH;
        return 0;
    }
    if (const int refusal = deformationRefusal(model))
        return refusal;

    const bool isJoint = model->type == VN_MODELTYPE_JOINT;
    switch (kind) {
    case VN_ATTR_MODEL_SCALING:
        if (!vn_modelIsSkeletonPart(model))
            return isConstrained(model, VN_REL_SCALING_CONSTRAINT) ? VN_ERR_SCALING_CONSTRAINED : 0;
        *hier = VN_TRANSFOHIER_BRANCH;
        *manip = VN_TRANSFOMANIP_OBJECT;
        return 0;

    case VN_ATTR_MODEL_ROTATION:
        if (!isJoint && !vn_modelIsChainRoot(model))
            return isConstrained(model, VN_REL_ORIENTATION_CONSTRAINT) ? VN_ERR_ROTATION_CONSTRAINED : 0;
        *hier = VN_TRANSFOHIER_BRANCH;
        // A chain root that isn't a joint keeps both manipulation modes.
        if (isJoint)
            *manip = VN_TRANSFOMANIP_OBJECT;
        return 0;

    case VN_ATTR_MODEL_TRANSLATION:
        // The order matters: a chain root or dynamic effector is limited to its branch before the
        // test for joints could refuse it. Only a model that fits none of the cases is tested for
        // a position constraint.
        if (vn_modelIsChainRoot(model) || model->role == VN_ALGO_DYN_EFFECTOR)
            *hier = VN_TRANSFOHIER_BRANCH;
        else if (isJoint)
            return VN_ERR_JOINT_MOVED;
        else if (VN_mainGlobEnv(model))
            *manip = VN_TRANSFOMANIP_OBJECT;
        else if (isConstrained(model, VN_REL_POSITION_CONSTRAINT))
            return VN_ERR_POSITION_CONSTRAINED;
        return 0;

    default:
        return VN_ERR_PARAMETER;
    }
}

// Setting

static void touchMetaball(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_METABALL && model->definition)
        VN_metaballTouch(static_cast<VN_Metaball *>(model->definition), /*system=*/nullptr);
}

// Has to run after the new rotation is set, because it passes on the vrot that the model has now.
static void preferPresentAngles(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_JOINT)
        VN_invKinResetPrefAngle(model, VN_ALL_AXES, model->vrot);
}

void VN_modelSafeSetScaling(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode, int centre)
{
    if (!model || !v)
        return;

    // The caller's centre is overridden for skeleton parts here and when a matrix is applied, but
    // a rotation does so only for joints.
    if (vn_modelIsSkeletonPart(model))
        centre = 0;
    if (local)
        VN_modelSetScaling(model, v, mode, centre);
    else
        VN_modelSetGlobalScaling(model, v, mode, centre);

    // A change of the whole branch carries the chains below with it, so their goals have to be
    // invalidated.
    if (mode == VN_WHOLE_BRANCH)
        VN_invKinGoalInvalidate(model);
    touchMetaball(model);
}

void VN_modelSafeAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int centre)
{
    if (!model || !v)
        return;

    // Lives until the function ends, so it spans both reading the present scaling and setting the
    // new one. The factors multiply: 2 on a scaling of 1.5 sets 3.
    const vn_ShownPlacement shown(model);
    const VN_Vector scaling = vn_scaleTimes(*v, model->scal);
    VN_modelSafeSetScaling(model, &scaling, VN_IN_FATHER, mode, centre);
}

void VN_modelSafeSetRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode, int centre)
{
    if (!model || !v)
        return;

    if (model->type == VN_MODELTYPE_JOINT)
        centre = 0;
    if (local) {
        VN_modelSetRotation(model, v, mode, centre);
    } else {
        // The copy keeps the wanted angles apart from the model, whose vrot is written next and
        // may be the very vector that v points to.
        const VN_Vector angles = *v;
        model->vrot = angles; // of several equal solutions, the one nearest to these angles is taken
        VN_modelSetGlobalRotation(model, &angles, mode, centre);
    }

    preferPresentAngles(model);
    if (mode == VN_WHOLE_BRANCH)
        VN_invKinGoalInvalidate(model);
    touchMetaball(model);
}

void VN_modelSafeAddRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode, int centre)
{
    if (!model || !v)
        return;

    const vn_ShownPlacement shown(model);
    float rotation[4][4], back[4][4];
    VN_matrixXyzRotation(v, rotation);
    // Vectors are rows, so the left factor acts first. A local turn comes before mrot and is about
    // the model's own axes. Otherwise it comes after grot, about the axes of the world, and the
    // father's rotation is then taken off to get a local one.
    if (local) {
        VN_matrixMultiplySub3(rotation, model->mrot, rotation);
    } else {
        VN_matrixMultiplySub3(model->grot, rotation, rotation);
        if (model->father) {
            // The transpose of a pure rotation is its inverse.
            VN_matrixTranspose(model->father->grot, back);
            VN_matrixMultiplySub3(rotation, back, rotation);
        }
    }

    // Several sets of angles give the same matrix, so the present ones go in as a starting point.
    VN_Vector angles = model->vrot;
    VN_matrixExtractXyzRotation(rotation, &angles);
    // The result is relative to the father by now, even for a turn about world axes.
    VN_modelSafeSetRotation(model, &angles, VN_IN_FATHER, mode, centre);
}

void VN_modelSafeSetTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre)
{
    if (!model || !v)
        return;

    if (model->role == VN_ALGO_EFFECTOR) {
        // For an effector only the goal is set, since its chain places it.
        if (model->invKin) {
            model->invKin->goal = *v;
            model->invKin->goalState = VN_IKGOAL_SET;
            // Needed in either mode, since the goal itself is new.
            VN_invKinGoalInvalidate(model);
        }
    } else {
        if (local)
            VN_modelSetTranslation(model, v, mode, centre);
        else
            VN_modelSetGlobalTranslation(model, v, mode, centre);
        if (mode == VN_WHOLE_BRANCH)
            VN_invKinGoalInvalidate(model);
    }
    touchMetaball(model);
}

void VN_modelSafeAddTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre)
{
    if (!model || !v)
        return;

    const vn_ShownPlacement shown(model);
    VN_Vector point = *v;
    // A local offset is turned into the world but not scaled. If the first row of grot is (0, 1,
    // 0) and the model is at (5, 0, 0), an offset of (1, 0, 0) leads to (5, 1, 0).
    if (local)
        VN_vectorMultiplyMatrix(v, model->grot, &point, 1);
    point = {point.x + model->gtrs.x, point.y + model->gtrs.y, point.z + model->gtrs.z};
    VN_modelSafeSetTranslation(model, &point, VN_IN_WORLD, mode, centre);
}

void VN_modelSafeTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local,
                                      VN_SelectMode mode, int centre, int relative)
{
    if (!model || !matrix)
        return;

    if (vn_modelIsSkeletonPart(model))
        centre = 0;
    VN_modelTransformationMatrix(model, matrix, local, mode, centre, relative);

    preferPresentAngles(model);
    // An effector with a chain counts in either mode, because the matrix call has given it a new
    // goal instead of a translation.
    if (mode == VN_WHOLE_BRANCH || (model->role == VN_ALGO_EFFECTOR && model->invKin))
        VN_invKinGoalInvalidate(model);
}
