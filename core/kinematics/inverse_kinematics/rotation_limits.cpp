// Rotation limits of joints. The solvers ignore them; afterwards joints are put back within their limits, and others
// compensate for it.

#include <cmath>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/kinematics/constraint/limit.h"
#include "core/kinematics/inverse_kinematics/limb.h"

const VN_RelRotLimData *limbLimitsOf(__VN_Model *joint)
{
    const VN_ARelation *rel = vn_constraintOf(joint, VN_REL_ROTATION_LIMIT);
    return rel ? static_cast<const VN_RelRotLimData *>(rel->data) : nullptr;
}

bool limbIsLimited(const LimbJoint &joint)
{
    for (int axis = 0; joint.limits && axis < 3; ++axis)
        if (joint.limits->minActive[axis] || joint.limits->maxActive[axis])
            return true;
    return false;
}

// Compares angles as plain numbers, so limbSolve wraps them beforehand. An angle exactly at a
// limit counts too: with an active maximum of 1.5, both 2 and 1.5 end as 1.5 and are counted. Only
// the angles change; the caller must derive the turn and the pose from them.
int limbApplyLimits(LimbJoint &joint)
{
    const VN_RelRotLimData *limits = joint.limits;
    if (!limits)
        return 0;

    int count = 0;
    float *const angles[] = {&joint.angles.x, &joint.angles.y, &joint.angles.z};
    for (int axis = 0; axis < 3; ++axis) {
        float &angle = *angles[axis];
        if (limits->maxActive[axis] && angle >= limits->maxLimitRad[axis])
            angle = limits->maxLimitRad[axis];
        else if (limits->minActive[axis] && angle <= limits->minLimitRad[axis])
            angle = limits->minLimitRad[axis];
        else
            continue;
        ++count;
    }
    return count;
}

// The rotation about the joint that brings the end of the limb nearest to the target. In a planar limb, only the first
// joint may turn out of the plane.
static LimbAxes turnTowards(const Limb &limb, const LimbJoint &joint, VN_Dvector target)
{
    const VN_Dvector arm = limb.end - joint.position, offset = target - joint.position;
    VN_Dvector axis = cross(arm, offset);
    if (!limb.spatial && &joint != &limb.joints[0]) {
        const VN_Dvector normal = limb.joints[0].axes.z;
        const VN_Dvector flat = offset - dot(offset, normal) * normal;
        // Without its part along the normal, the offset gives a signed angle in the plane: arm (1,
        // 0, 0), offset (0, 2, 5) and normal Z lead to atan2(2, 0), a quarter turn.
        return limbTurn(std::atan2(dot(axis, normal), dot(arm, flat)), normal);
    }

    const double sine = length(axis);
    // Parallel vectors define no axis, so the joint isn't turned then, even if the target lies
    // exactly opposite.
    return sine > 0 ? limbTurn(std::atan2(sine, dot(arm, offset)), axis * (1 / sine)) : LimbAxes();
}

void limbApproachWithinLimits(Limb &limb, VN_Dvector target, double nearEnough)
{
    constexpr int mostSweeps = 100;
    double distance = length(target - limb.end), before = INFINITY;
    // The infinite start value lets the first sweep run. Later sweeps need a minimum gain, for
    // example more than 0.00003 if nearEnough is 0.01.
    for (int sweep = 0; sweep < mostSweeps && distance > nearEnough && before - distance > 0.003 * nearEnough;
         ++sweep) {
        before = distance;
        for (size_t i = limb.joints.size(); i-- > 0;) {
            LimbJoint &joint = limb.joints[i];
            const LimbAxes above = i > 0 ? limb.joints[i - 1].axes : LimbAxes(), formerTurn = joint.turn;
            const VN_Vector former = joint.angles;
            const LimbAxes turned = joint.axes * turnTowards(limb, joint, target);
            // `turned` is in the limb's axes, but angles are relative to the joint before, so the
            // rows are converted to that joint's axes first.
            joint.angles = limbAngles({above.in(turned.x), above.in(turned.y), above.in(turned.z)}, former);
            limbApplyLimits(joint);
            joint.turn = limbTurn(toDouble(joint.angles));
            limbPose(limb);

            // Limits can spoil a turn, so it is kept only if the end comes nearer. Otherwise
            // angles, turn and pose go back together, because the next joint relies on a matching
            // pose.
            if (const double now = length(target - limb.end); now < distance) {
                distance = now;
            } else {
                joint.angles = former;
                joint.turn = formerTurn;
                limbPose(limb);
            }
        }
    }
}
