// Turns the joints between an effector and the next constrained joint above it, so that the effector reaches its goal.

#include "core/kinematics/inverse_kinematics/goal_solve.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/anim/updlist.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/classic_scaling/unscaled_frame.h"
#include "core/model/model.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"

static LimbJoint readJoint(__VN_Model *model, const __VN_Model *next)
{
    LimbJoint joint = {};
    joint.model = model;
    joint.record = model->invKin;
    joint.preferred = model->invKin ? model->invKin->prot : VN_Vector{};
    joint.limits = limbLimitsOf(model);
    joint.bone = toDouble(vn_scaleTimes(next->trans, model->gscl));
    joint.length = length(joint.bone);
    joint.angles = model->vrot;
    return joint;
}

static Limb readLimb(std::vector<LimbJoint> &joints, bool spatial)
{
    // With rotation limits, the result depends on the starting pose. Uses the preferred one, so that it doesn't depend
    // on the frame shown before.
    if (std::any_of(joints.begin(), joints.end(), limbIsLimited))
        for (LimbJoint &joint : joints)
            if (!VN_modelMove(joint.model))
                joint.angles = joint.preferred;

    const __VN_Model *first = joints[0].model;
    Limb limb = {};
    limb.joints = joints;
    limb.spatial = spatial;
    limb.above = limbAxesOf(first->father->grot);
    limb.origin = toDouble(first->gtrs);
    if (first->invKin) {
        limb.held = first->invKin->cnsType;
        limb.planeGuide = limb.fromWorld(vn_unscaledFrom(first, first->invKin->cnsPosition));
    }
    limbPoseFromAngles(limb);
    return limb;
}

// ---- Iterating until the end is near enough

// Puts all joints within their limits, and returns how many of them can't turn at all
static size_t applyLimits(Limb &limb)
{
    size_t locked = 0;
    for (LimbJoint &joint : limb.joints)
        locked += limbApplyLimits(joint) == 3;
    limbPoseFromAngles(limb);
    return locked;
}

// Each pass solves without limits, puts joints back within their limits, and starts again from there.
static void solveInPasses(Limb &limb, VN_Dvector goal, double nearEnough)
{
    constexpr int mostPasses = 10;
    const VN_Dvector target = limb.fromWorld(goal);
    double formerDistance = 0;
    for (int pass = 0; pass < mostPasses; ++pass) {
        if (applyLimits(limb) == limb.joints.size())
            return;
        const double distance = length(target - limb.end);
        if (distance <= nearEnough || std::fabs(distance - formerDistance) <= 0.00001 ||
            limbIsPulledOut(limb, target) || !limbSolve(limb, goal, LIMB_FROM_PRESENT_BENDS))
            return;
        formerDistance = distance;
    }
}

static void reach(Limb limb, VN_Dvector goal)
{
    const double nearEnough = 0.0008 * limbLength(limb);
    const bool limited = std::any_of(limb.joints.begin(), limb.joints.end(), limbIsLimited);
    if (limbSolve(limb, goal, LIMB_FROM_PREFERRED_BENDS) && (limited || limb.spatial))
        solveInPasses(limb, goal, nearEnough);

    if (limited) {
        applyLimits(limb);
        limbApproachWithinLimits(limb, limb.fromWorld(goal), nearEnough);
    }
}

// ---- Joints scaled to 0

static bool isZero(const VN_Vector &scaling)
{
    return std::max({std::fabs(scaling.x), std::fabs(scaling.y), std::fabs(scaling.z)}) < 0.001f;
}

// The index of the joint from which on the chain shrinks to a point; 0: none
static size_t findVanishing(std::span<const LimbJoint> joints)
{
    if (joints.size() > 2 && isZero(joints.back().model->gscl))
        for (size_t i = 1; i + 1 < joints.size(); ++i)
            if (isZero(joints[i].model->scal))
                return i;
    return 0;
}

// Solves the joints above the vanishing one first, so that the rest of the chain can reach the goal; then the joints
// below.
static void reachInTwoParts(Limb limb, VN_Dvector goal, size_t vanishing)
{
    const VN_Dvector offset = goal - limb.origin;
    const double distance = length(offset);
    const double rest = length(limb.end - limb.joints[vanishing].position);
    const VN_Dvector between = distance > 0 ? goal - offset * (rest / distance) : goal;

    Limb upper = limb;
    upper.joints = limb.joints.first(vanishing);
    limbPose(upper);
    reach(upper, between);
    limbPose(limb);
    reach(limbBelow(limb, vanishing - 1), goal);
}

static void solveOnce(const Limb &limb, VN_Dvector goal)
{
    if (const size_t vanishing = findVanishing(limb.joints))
        reachInTwoParts(limb, goal, vanishing);
    else
        reach(limb, goal);
}

// ---- Reading and writing models

// An effector keeps its role while its chain is simulated.
static bool isSolved(const __VN_Model *model)
{
    return model && (model->role == VN_ALGO_CHAIN || model->role == VN_ALGO_EFFECTOR) &&
           !vn_modelIsChainRoot(model) && model->father && !vn_modelIsChainRoot(model->father) &&
           model->father->role != VN_ALGO_DYN_CHAIN;
}

static bool isNumber(const VN_Vector &v)
{
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

static bool isClassic()
{
    return VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL;
}

vn_GoalSolve::vn_GoalSolve(__VN_Model *model, VN_Vector goal, float time) : end(model)
{
    if (!isSolved(model) || !isNumber(goal))
        return;
    int steps;
    __VN_Model *top = VN_invKinGetSubChainFirstJnt(model->father, VN_ACTIVE_CONSTRAINTS, time, &steps);
    const __VN_Model *root = VN_skeChainRoot(model);
    if (!top || !root || !root->invKin)
        return;

    joints.resize(steps + 1);
    for (__VN_Model *below = model; below != top; below = below->father)
        joints[steps--] = readJoint(below->father, below);
    limb = readLimb(joints, root->invKin->chainType == VN_CHAIN_SPATIAL);
    target = isClassic() ? vn_unscaledFrom(top, goal) : toDouble(goal);
}

void vn_GoalSolve::solve()
{
    if (isClassic())
        vn_classicSolve(limb, end, target, solveOnce);
    else
        solveOnce(limb, target);
}

void vn_GoalSolve::write() const
{
    for (const LimbJoint &joint : joints)
        if (isNumber(joint.angles))
            joint.model->vrot = joint.angles;
    if (first()->invKin)
        first()->invKin->cnsType = VN_IKCNS_NONE;
    vn_modelUpdateBranch(first()->father, first());
}

void VN_modelSolveInvKin(__VN_Model *model, VN_Vector goal, float time)
{
    vn_GoalSolve goalSolve(model, goal, time);
    if (!goalSolve.first())
        return;
    goalSolve.solve();
    goalSolve.write();
}
