// Moves, turns and scales joints and effectors for the user.

#include <cmath>

#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling/unscaled_frame.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"

// Changes joints by hand, and keeps each bone on the X axis of its joint. vn_skeMoveJointBranch
// fits one bone to a target; vn_skeJointBranchTranslate uses it for the moved part and then for
// the next joint, which thereby keeps its place. An effector moved by VN_skeEffectorTrans only
// gets a goal, and no joint is turned there. Poses made by hand become the preferred ones, from
// which the solver starts.
static constexpr double SHORTEST_BONE = 0.2; // times the scaling of the joint

void vn_skeMoveJointBranch(__VN_Model *model, const VN_Vector &target, bool aim, bool turnsAlong)
{
    __VN_Model *joint = model ? model->father : nullptr;
    if (!joint)
        return;

    // With classic scaling, positions are unscaled here except for the joint's own scaling.
    const bool classic = VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL;
    const double size = classic ? joint->scal.x : joint->gscl.x, shortest = SHORTEST_BONE * size;
    VN_Dvector bone = vn_unscaledFrom(joint, target) - toDouble(joint->gtrs);
    const double distance = length(bone);
    // With scaling 0.5 the limit is 0.1, so a distance of 0.05 is stretched to 0.1, which makes
    // trans.x 0.2. Below 0.0001 there is no usable direction, so X is taken. Joints scaled by 1 or
    // more have no limit here.
    if (distance < shortest && size < 1)
        bone = distance < 0.0001 ? VN_Dvector{shortest, 0, 0} : bone * (shortest / distance);

    if (aim) {
        const LimbAxes above = joint->father ? limbAxesOf(joint->father->grot) : LimbAxes();
        const VN_Dvector direction = above.in(bone);
        const double across = std::hypot(direction.x, direction.y);
        // Turns the X axis onto the direction, without twist: (3, 3, 0) gives 45 degrees around Z.
        // If the bone points along Z, the angle around Z is undefined and set to 0.
        joint->vrot = toFloat(
            {0, std::atan2(-direction.z, across), across < 1e-6 ? 0 : std::atan2(direction.y, direction.x)});
    }
    const LimbAxes former = limbAxesOf(model->grot);
    VN_modelUpdateSonState(joint->father, joint, VN_MODEL_ALONE);

    if (model->son && !turnsAlong && !vn_effectorTurnsByItself(joint, model)) {
        const LimbAxes turned = limbAxesOf(joint->grot);
        // The joint has turned, so the model's former world axes are expressed in the joint's new
        // ones to keep its world rotation.
        model->vrot =
            limbAngles({turned.in(former.x), turned.in(former.y), turned.in(former.z)}, model->vrot);
    }

    // The length can't be computed if the joint is scaled to 0.
    if (std::fabs(size) >= 0.00001)
        model->trans.x = float(length(bone) / size);
    model->trans.y = model->trans.z = 0;
    VN_modelUpdateSonState(joint, model, VN_MODEL_ALONE);
}

static void preferPresentPose(__VN_Model *joint)
{
    if (joint)
        VN_invKinResetPrefAngle(joint, VN_ALL_AXES, joint->vrot);
}

void vn_skeJointBranchTranslate(__VN_Model *model, VN_Vector *offset, bool aim, bool isBranch)
{
    vn_modelMarkChanged(model, VN_CHANGED_TRANSLATION);
    *offset += model->gtrs;
    vn_skeMoveJointBranch(model, *offset, aim, isBranch);

    // Turns the moved joint towards the next one, which keeps its place in the world.
    __VN_Model *next = vn_modelIsEffector(model) ? nullptr : model->son;
    // next->gtrs still holds the old place, since only the joint and the model were updated so
    // far. It is passed as a copy because the call changes next while reading the target.
    if (next && !isBranch)
        vn_skeMoveJointBranch(next, VN_Vector(next->gtrs));

    if (__VN_Model *root = VN_skeChainRoot(model); root && root->son) {
        VN_modelUpdateSonState(root, root->son, VN_WITH_SUBTREE);
        VN_invKinGoalInvalidate(root); // otherwise a held chain would move back
    }

    if (model->role == VN_ALGO_CHAIN || model->role == VN_ALGO_EFFECTOR)
        preferPresentPose(model->father);
    if (model->role == VN_ALGO_CHAIN) {
        preferPresentPose(model);
        if (!isBranch)
            preferPresentPose(next);
    }
}

void VN_skeEffectorTrans(__VN_Model *effector, VN_Vector v, int absolute, int fromPosition)
{
    const bool pending = !fromPosition && effector->invKin && effector->invKin->goalState != VN_IKGOAL_NONE;
    // Moves add up while a goal is pending: with the goal at x = 5 and the effector still at 3, an
    // offset of 1 gives 6, not 4.
    const VN_Vector base = pending ? effector->invKin->goal : effector->gtrs;
    VN_invKinSetGoal(effector, absolute ? v : base + v);
}

void VN_skeJointRotate(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles, int absolute)
{
    const int mode = VN_glbManip.rotateMode;
    if (!absolute)
        VN_modelAddRotation(view, model, angles, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    else if (mode == VN_MANIP_GBL || mode == VN_MANIP_REF)
        VN_modelRotationRefMatrixSet(view, model, angles, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    else
        VN_modelSetRotation(model, angles, VN_ONLY_NODE, VN_POINTS_FOLLOW);

    if (model->role == VN_ALGO_CHAIN)
        preferPresentPose(model);
}
