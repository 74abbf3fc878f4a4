// Solves chains whose own joints are scaled.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/kinematics/classic_scaling/unscaled_frame.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/model/model.h"

// Gives each bone the greatest length that the scalings above it allow. If bones were too short, the limb would end up
// straight, and the solver can't bend a straight limb again.
static void setScaledBones(Limb &limb, const std::vector<VN_Dvector> &bones)
{
    double above = 1;
    for (size_t i = 0; i < bones.size(); ++i) {
        LimbJoint &joint = limb.joints[i];
        const VN_Vector &scaling = joint.model->scal;
        joint.bone = bones[i] * (above * scaling.x);
        joint.length = length(joint.bone);
        above *= std::copysign(std::max({std::fabs(scaling.x), std::fabs(scaling.y), std::fabs(scaling.z)}),
                               scaling.x);
    }
    limbPose(limb);
}

namespace
{
// The true limb, which unevenly scaled joints shear. Its end is moved to the target by the Levenberg-Marquardt method.
class ShearedLimb
{
  public:
    ShearedLimb(Limb &solved, const std::vector<VN_Dvector> &unscaledBones)
        : limb(solved), bones(unscaledBones), joints(unscaledBones.size())
    {
    }

    void approach(VN_Dvector target, double nearEnough);

  private:
    struct Joint {
        LimbAxes above; // axes of the parent's space, including the shear
        VN_Dvector arm; // from the joint to the end of the limb, in that space
        VN_Vector former;
    };

    VN_Dvector measure();
    void turnJoints(VN_Dvector offset, double damping);

    // In a planar limb, only the first joint turns about all axes.
    int firstAxis(size_t joint) const { return limb.spatial || joint == 0 ? 0 : 2; }
    VN_Dvector movement(size_t joint, int axis) const
    {
        const VN_Dvector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        return joints[joint].above.out(cross(axes[axis], joints[joint].arm));
    }

    Limb &limb;
    const std::vector<VN_Dvector> &bones;
    std::vector<Joint> joints;
};
} // namespace

// Returns the end of the limb, in the limb's axes
VN_Dvector ShearedLimb::measure()
{
    LimbAxes space;
    for (size_t i = 0; i < joints.size(); ++i) {
        LimbJoint &joint = limb.joints[i];
        const VN_Vector &scaling = joint.model->scal;
        joint.turn = limbTurn(toDouble(joint.angles));
        joints[i].above = space;
        space =
            LimbAxes{joint.turn.x * scaling.x, joint.turn.y * scaling.y, joint.turn.z * scaling.z} * space;
    }

    VN_Dvector arm = {};
    for (size_t i = joints.size(); i-- > 0;) {
        const VN_Vector &scaling = limb.joints[i].model->scal;
        const VN_Dvector inside = bones[i] + arm;
        arm = limb.joints[i].turn.out({inside.x * scaling.x, inside.y * scaling.y, inside.z * scaling.z});
        joints[i].arm = arm;
    }
    return arm;
}

void ShearedLimb::turnJoints(VN_Dvector offset, double damping)
{
    LimbMovements movements;
    for (size_t i = 0; i < joints.size(); ++i)
        for (int axis = firstAxis(i); axis < 3; ++axis)
            movements.add(movement(i, axis));
    const VN_Dvector pull = movements.pull(offset, damping);

    for (size_t i = 0; i < joints.size(); ++i) {
        LimbJoint &joint = limb.joints[i];
        const double bend = dot(movement(i, 2), pull);
        if (firstAxis(i) == 0) {
            const VN_Dvector turn = {dot(movement(i, /*axis=*/0), pull), dot(movement(i, /*axis=*/1), pull),
                                     bend};
            joint.angles = limbAngles(joint.turn * limbTurn(turn), joint.angles);
        } else {
            joint.angles.z += float(bend);
        }
        limbApplyLimits(joint);
    }
}

void ShearedLimb::approach(VN_Dvector target, double nearEnough)
{
    constexpr int mostSteps = 50;
    VN_Dvector end = measure();
    double damping = 0.001;
    for (int i = 0; i < mostSteps && damping < 1000 && length(target - end) > nearEnough; ++i) {
        for (size_t j = 0; j < joints.size(); ++j)
            joints[j].former = limb.joints[j].angles;
        turnJoints(target - end, damping);

        const VN_Dvector newEnd = measure();
        if (length(target - newEnd) < length(target - end)) {
            end = newEnd;
            damping *= 0.1;
            continue;
        }
        for (size_t j = 0; j < joints.size(); ++j)
            limb.joints[j].angles = joints[j].former;
        measure();
        damping *= 10;
    }
}

void vn_classicSolve(Limb &limb, const __VN_Model *end, VN_Dvector goal,
                     void (*solve)(const Limb &limb, VN_Dvector goal))
{
    std::vector<VN_Dvector> bones;
    for (size_t i = 1; i < limb.joints.size(); ++i)
        bones.push_back(toDouble(limb.joints[i].model->trans));
    bones.push_back(toDouble(end->trans));
    setScaledBones(limb, bones);
    const double nearEnough = 0.0008 * limbLength(limb);
    solve(limb, goal);

    const auto isSheared = [](const LimbJoint &joint) { return !vn_isUniform(joint.model->scal); };
    if (std::any_of(limb.joints.begin(), limb.joints.end(), isSheared))
        ShearedLimb(limb, bones).approach(limb.fromWorld(goal), nearEnough);
}
