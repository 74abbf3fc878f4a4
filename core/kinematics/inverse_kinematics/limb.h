#pragma once

#include <span>

#include "core/kinematics/inverse_kinematics.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"

struct VN_RelRotLimData;

// What the solvers work on: consecutive joints of a chain as a flat array, with the first one's position as the origin
// and what it turns in as the axes. Models are read before and written after a solve, never within.

// Three unit vectors, square to each other, as a matrix for row vectors
struct LimbAxes {
    VN_Dvector x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};

    // out of these axes, and into them
    VN_Dvector out(VN_Dvector v) const { return v.x * x + v.y * y + v.z * z; }
    VN_Dvector in(VN_Dvector v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};

// a acts first
inline LimbAxes operator*(const LimbAxes &a, const LimbAxes &b)
{
    return {b.out(a.x), b.out(a.y), b.out(a.z)};
}

LimbAxes limbTurn(double angle, VN_Dvector axis); // about a unit vector
LimbAxes limbTurn(VN_Dvector angles);             // about X, then Y, then Z
LimbAxes limbBend(double angle);                  // about Z
LimbAxes limbAxesOf(const float matrix[4][4]);    // of a rotation

// Of the angles that make the turn, the nearest to the former ones
VN_Vector limbAngles(const LimbAxes &turn, VN_Vector former);

struct LimbJoint {
    __VN_Model *model;
    VN_InvKin *record;              // null: a damaged scene
    VN_Vector preferred;            // angles: roll about the bone, turn, bend
    const VN_RelRotLimData *limits; // null: none
    VN_Dvector bone;                // to the next joint, in the joint's own axes
    double length;                  // of the bone

    VN_Vector angles;    // the model's rotation, before and after a solve
    LimbAxes turn;       // the same while it is solved
    double bend;         // of a planar limb: the angle about Z that makes the turn
    LimbAxes formerTurn; // before the last step
    double formerBend;

    // By limbPose, in the limb's axes and from its first joint
    LimbAxes axes;
    VN_Dvector place;
};

struct Limb {
    std::span<LimbJoint> joints;
    bool spatial;      // each joint turns about three axes, else they bend in a plane
    LimbAxes above;    // what the first joint turns in, in the world
    VN_Dvector origin; // the first joint, in the world
    VN_IKCnsType held; // what decides about the plane in which it bends
    VN_Dvector holder; // towards what holds it, in the limb's axes
    VN_Dvector end;    // by limbPose: of the last bone

    VN_Dvector fromWorld(VN_Dvector point) const { return above.in(point - origin); }
    VN_Dvector toWorld(VN_Dvector point) const { return origin + above.out(point); }
};

void limbPose(Limb &limb);       // places and axes from the turns
void limbTakeAngles(Limb &limb); // turns from the angles, then the pose
double limbLength(const Limb &limb);
Limb limbBelow(const Limb &limb, size_t joint); // what hangs on it; needs the pose

// How the end moves when each joint turns: J J^T of the Jacobian J, by its rows
struct LimbMovements {
    VN_Dvector x = {}, y = {}, z = {};

    void add(VN_Dvector movement, double factor = 1);

    // (J J^T + damping)^-1 way: with J^T before it, the least turns that move the end that way, to first order. The
    // damping, a share of all movements, keeps them small where the end can hardly go
    VN_Dvector pull(VN_Dvector way, double damping) const;
};

// Where the limb can go for a target
enum LimbReach { LIMB_REACHES, LIMB_TOO_SHORT, LIMB_AT_ROOT };
LimbReach limbReach(const Limb &limb, VN_Dvector target, VN_Dvector *nearest);

// Whether the limb, or what is left of it from some joint on, is stretched towards a target out of its reach: then no
// solve brings it nearer
bool limbIsPulledOut(const Limb &limb, VN_Dvector target);

// Turns the joints so that the limb ends at the goal, a point in the world, or as near as it can get; joints at their
// limits stay there, and what hangs on them goes on alone. fromPreferred: the bends start from the preferred ones, else
// from the present ones. False: given up; the angles are as before
bool limbSolve(Limb &limb, VN_Dvector goal, bool fromPreferred);

// Rotation limits. Only the hard ones count: their damping is for models that are turned by hand
const VN_RelRotLimData *limbLimitsOf(__VN_Model *joint); // null: none
bool limbIsLimited(const LimbJoint &joint);              // one of its limits is switched on
int limbLimit(LimbJoint &joint);                         // how many of its three angles stand at a limit now

// By cyclic coordinate descent: joint after joint turns the end towards the target, as far as its limits let it
void limbApproachWithinLimits(Limb &limb, VN_Dvector target, double nearEnough);
