#pragma once

#include <span>

#include "core/kinematics/inverse_kinematics.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

struct VN_RelRotLimData;

// Data for the solvers: consecutive joints of a chain as a flat array. Positions are relative to the first joint, in
// the axes of its parent. Models are read before a solve and written after it, but not used during it.

// Three perpendicular unit vectors, the rows of a rotation matrix
struct LimbAxes {
    VN_Dvector x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};

    // Convert a vector from these axes to the outside, and back
    VN_Dvector out(VN_Dvector v) const { return v.x * x + v.y * y + v.z * z; }
    VN_Dvector in(VN_Dvector v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};

// Applies `a` first, then `b`
inline LimbAxes operator*(const LimbAxes &a, const LimbAxes &b)
{
    return {b.out(a.x), b.out(a.y), b.out(a.z)};
}

LimbAxes limbTurn(double angle, VN_Dvector axis); // `axis` is a unit vector
LimbAxes limbTurn(VN_Dvector angles);             // turns about X, then Y, then Z
LimbAxes limbBend(double angle);                  // turns about Z
LimbAxes limbAxesOf(const float matrix[4][4]);    // from a rotation matrix

// The angles of a rotation. There are several solutions; returns the one nearest to the former angles
VN_Vector limbAngles(const LimbAxes &turn, VN_Vector former);

struct LimbJoint {
    __VN_Model *model;
    VN_InvKin *record;              // null in damaged scenes
    VN_Vector preferred;            // preferred angles: x is the roll about the bone, z the bend
    const VN_RelRotLimData *limits; // null: no limits
    VN_Dvector bone;                // from this joint to the next, in its own axes
    double length;                  // length of the bone

    VN_Vector angles;    // rotation of the model, before and after a solve
    LimbAxes turn;       // the same rotation during a solve
    double bend;         // for planar limbs: the angle about Z in `turn`
    LimbAxes formerTurn; // value before the last step
    double formerBend;

    // Set by limbPose: axes and position of the joint, in the limb's axes
    LimbAxes axes;
    VN_Dvector position;
};

struct Limb {
    std::span<LimbJoint> joints;
    bool spatial;          // true: joints turn about three axes, false: they bend in a plane
    LimbAxes above;        // axes of the first joint's parent, in the world
    VN_Dvector origin;     // position of the first joint in the world
    VN_IKCnsType held;     // what defines the plane in which the limb bends
    VN_Dvector planeGuide; // position of the up vector or preferred axis, in the limb's axes
    VN_Dvector end;        // end of the last bone; set by limbPose

    VN_Dvector fromWorld(VN_Dvector point) const { return above.in(point - origin); }
    VN_Dvector toWorld(VN_Dvector point) const { return origin + above.out(point); }
};

void limbPose(Limb &limb);       // computes places and axes from the turns
void limbPoseFromAngles(Limb &limb); // sets the turns from the angles, then calls limbPose
double limbLength(const Limb &limb);
Limb limbBelow(const Limb &limb, size_t joint); // the part below a joint; call limbPose first

// How the end moves when joints turn: the rows of J J^T, where J is the Jacobian matrix
struct LimbMovements {
    VN_Dvector x = {}, y = {}, z = {};

    void add(VN_Dvector movement, double factor = 1);

    // Returns (J J^T + damping)^-1 offset. J^T times this result gives the smallest turns that move the end by
    // `offset`, to first order. The damping is relative to the size of the movements, and keeps the turns small if the
    // end can hardly move in that direction
    VN_Dvector pull(VN_Dvector offset, double damping) const;
};

// Whether a limb can reach a target
enum LimbReach { LIMB_REACHES, LIMB_TOO_SHORT, LIMB_AT_ROOT };
LimbReach limbReach(const Limb &limb, VN_Dvector target, VN_Dvector *nearest);

// Whether the limb, or the part from some joint on, is stretched towards a target that it can't reach. Solving again
// wouldn't bring it nearer
bool limbIsPulledOut(const Limb &limb, VN_Dvector target);

// Turns the joints so that the end reaches the goal, a point in the world, or comes as near as possible. Joints at
// their limits stay there, and the joints below continue alone. False: given up, and the angles are unchanged
enum { LIMB_FROM_PRESENT_BENDS, LIMB_FROM_PREFERRED_BENDS };
bool limbSolve(Limb &limb, VN_Dvector goal, bool fromPreferred);

// Rotation limits, without their damping, which is only for models that the user turns
const VN_RelRotLimData *limbLimitsOf(__VN_Model *joint); // null: no limits
bool limbIsLimited(const LimbJoint &joint);              // whether one of its limits is active
int limbApplyLimits(LimbJoint &joint);                   // applies limits; returns how many angles are at one

// Cyclic coordinate descent: one joint after the other turns the end towards the target, as far as its limits allow
void limbApproachWithinLimits(Limb &limb, VN_Dvector target, double nearEnough);
