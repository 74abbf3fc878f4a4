/*
 * Provides the geometry that the solvers build on: rotations as three row vectors, the pose of a
 * chain, the matrix for damped steps, and tests of what a limb can reach. Turns are the input;
 * limbPose carries them down the chain and writes the axes, positions and end that limbBelow and
 * limbIsPulledOut read. After a turn changes, the limb must be posed again.
 */
#include "core/kinematics/inverse_kinematics/limb.h"

#include <algorithm>
#include <cmath>

#include "core/system/matrix.h"

// ---- Axes

LimbAxes limbTurn(double angle, VN_Dvector axis)
{
    const double s = std::sin(angle), c = std::cos(angle);
    // Rodrigues' formula, which needs a unit axis. A quarter turn about Z takes X to (0, 1, 0),
    // which becomes the first row.
    auto turned = [=](VN_Dvector v) { return c * v + s * cross(axis, v) + (1 - c) * dot(axis, v) * axis; };
    return {turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1})};
}

LimbAxes limbTurn(VN_Dvector angles)
{
    const double sx = std::sin(angles.x), cx = std::cos(angles.x);
    const double sy = std::sin(angles.y), cy = std::cos(angles.y);
    const double sz = std::sin(angles.z), cz = std::cos(angles.z);
    return {{cy * cz, cy * sz, -sy},
            {sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy},
            {cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy}};
}

LimbAxes limbBend(double angle)
{
    const double s = std::sin(angle), c = std::cos(angle);
    return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}};
}

LimbAxes limbAxesOf(const float matrix[4][4])
{
    auto row = [=](int i) { return VN_Dvector{matrix[i][0], matrix[i][1], matrix[i][2]}; };
    return {row(0), row(1), row(2)};
}

VN_Vector limbAngles(const LimbAxes &turn, VN_Vector former)
{
    const VN_Vector x = toFloat(turn.x), y = toFloat(turn.y), z = toFloat(turn.z);
    const float matrix[4][4] = {{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {0, 0, 0, 1}};
    VN_matrixExtractXyzRotation(matrix, &former);
    return former;
}

// ---- Pose

void limbPose(Limb &limb)
{
    LimbAxes axes;
    VN_Dvector position = {};
    for (LimbJoint &joint : limb.joints) {
        // A turn is relative to the joint before, so it comes first in the product. The position
        // is stored before the bone is added, because the bone leads to the next joint.
        joint.axes = axes = joint.turn * axes;
        joint.position = position;
        position += axes.out(joint.bone);
    }
    limb.end = position;
}

void limbPoseFromAngles(Limb &limb)
{
    for (LimbJoint &joint : limb.joints)
        joint.turn = limbTurn(toDouble(joint.angles));
    limbPose(limb);
}

double limbLength(const Limb &limb)
{
    double sum = 0;
    for (const LimbJoint &joint : limb.joints)
        sum += joint.length;
    return sum;
}

Limb limbBelow(const Limb &limb, size_t joint)
{
    const bool last = joint + 1 == limb.joints.size();
    Limb below = limb;
    // The span shares its joints with `limb`, so posing the part below overwrites their axes and
    // positions. The caller must pose the whole limb again before using them.
    below.joints = limb.joints.subspan(joint + 1);
    below.above = limb.joints[joint].axes * limb.above;
    below.origin = limb.toWorld(last ? limb.end : limb.joints[joint + 1].position);
    below.held = VN_IKCNS_NONE;
    limbPose(below);
    return below;
}

// ---- Movements

void LimbMovements::add(VN_Dvector movement, double factor)
{
    // Adds the outer product of the movement with itself, times the factor, so the matrix stays
    // symmetric.
    x += movement * (movement.x * factor);
    y += movement * (movement.y * factor);
    z += movement * (movement.z * factor);
}

VN_Dvector LimbMovements::pull(VN_Dvector offset, double damping) const
{
    damping *= x.x + y.y + z.z;
    const VN_Dvector a = x + VN_Dvector{damping, 0, 0}, b = y + VN_Dvector{0, damping, 0},
                     c = z + VN_Dvector{0, 0, damping};
    const double determinant = dot(a, cross(b, c));
    // Also catches NaN. The zero result makes the joints stay where they are.
    if (!(determinant > 0))
        return {};
    return (offset.x * cross(b, c) + offset.y * cross(c, a) + offset.z * cross(a, b)) * (1 / determinant);
}

// ---- Reach

// Tolerance for equal positions, in scene units. Also the distance that a stretched limb keeps from its full length
static constexpr double NEAR = 0.0001;

LimbReach limbReach(const Limb &limb, VN_Dvector target, VN_Dvector *nearest)
{
    *nearest = target;
    const double distance = length(target);
    if (distance < NEAR)
        return LIMB_AT_ROOT;

    const double total = limbLength(limb);
    if (distance > total - NEAR) {
        *nearest = target * (std::max(total - NEAR, 0.0) / distance);
        // With a total of 10, a distance of 9.99995 is shortened to 9.9999 but still counts as
        // reached; above 9.99999 the limb is too short.
        return distance > total - 0.1 * NEAR ? LIMB_TOO_SHORT : LIMB_REACHES;
    }

    // If one bone is longer than all others together, the limb can't reach places near its first joint.
    double longest = 0;
    for (const LimbJoint &joint : limb.joints)
        longest = std::max(longest, joint.length);
    const double hole = 2 * longest - total;
    const double inner = hole + (limb.joints.size() == 2 ? NEAR : 0.001 * total);
    // Bones of 5 and 3 leave a hole of 2, so a target at distance 1 moves out to 2.0001. The
    // result is still LIMB_REACHES, so callers must continue with *nearest.
    if (hole > 0 && distance <= inner)
        *nearest = target * (inner / distance);
    return LIMB_REACHES;
}

bool limbIsPulledOut(const Limb &limb, VN_Dvector target)
{
    constexpr double STRAIGHT = 0.00001; // in scene units, and in radians
    double remaining = limbLength(limb);
    for (const LimbJoint &joint : limb.joints) {
        const VN_Dvector chord = limb.end - joint.position, wanted = target - joint.position;
        const double size = length(chord), distance = length(wanted);
        const bool straight = std::fabs(remaining - size) < STRAIGHT;
        // The cross product also vanishes for opposite directions, hence the test of the dot
        // product.
        if (straight && distance > remaining - STRAIGHT && dot(chord, wanted) > 0 &&
            length(cross(chord, wanted)) < STRAIGHT * size * distance)
            return true;
        remaining -= joint.length;
    }
    return false;
}
