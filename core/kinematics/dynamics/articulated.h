#pragma once

#include <vector>

#include "core/kinematics/dynamics/matrix3.h"

struct __VN_DynaChnVars;
struct __VN_Model;

// The articulated-body algorithm: computes how a tree of rigid bodies, connected by ball joints, responds to forces and
// impulses. A single body is such a tree, too. Vectors are in the world unless noted. The time is proportional to the
// number of bodies.

struct vn_Body {
    VN_Dvector position = {0, 0, 0}; // of its joint; for a free single body of its centre of mass
    vn_Matrix3 turn = {};         // rotation from the body's axes to the world
    VN_Dvector v = {0, 0, 0};     // velocity of `position`
    VN_Dvector w = {0, 0, 0};     // angular velocity in radians

    __VN_Model *model = nullptr;
    int parent = -1; // index in the chain, lower than its own; -1: the first body

    double mass = 0;
    VN_Dvector centre = {0, 0, 0}; // centre of mass relative to `position`, in the body's axes
    vn_Matrix3 inertia = {};       // about `position`, in the body's axes
    VN_Dvector origin = {0, 0, 0}; // origin of its model relative to `position`, in the body's axes
    VN_Dvector offset = {0, 0, 0}; // position of its joint in the parent's axes
    // Friction of its joint about the body's axes: torque per radian per second. vn_chainSetFriction sets it
    VN_Dvector friction = {0, 0, 0};

    VN_Dvector force = {0, 0, 0}, torque = {0, 0, 0}; // input of a step, acting at `position`
    VN_Dvector a = {0, 0, 0}, dw = {0, 0, 0};         // accelerations in the last step

    // Inertia of the body with everything attached to it, at `position`: torque = rotary dw + coupling a, force =
    // transposed(coupling) dw + linear a
    vn_Matrix3 rotary, coupling, linear;
    vn_Matrix3 brake;       // friction for the present step
    vn_Matrix3 gives;       // inverse of rotary + brake, without locked axes
    VN_Dvector arm;         // from the parent's place to its own
    VN_Dvector swing;       // centripetal acceleration of its place by the parent's rotation
    VN_Dvector push, twist; // force and torque on it and on everything attached to it
    VN_Dvector dv, dturn;   // result: changes of velocity and angular velocity
};

// Converts a point from the model's axes to the world
inline VN_Dvector vn_bodyPointToWorld(const vn_Body &body, VN_Dvector point)
{
    return body.position + body.turn * (body.origin + point);
}

inline VN_Dvector vn_speedAt(const vn_Body &body, VN_Dvector point)
{
    return body.v + cross(body.w, point - body.position);
}

struct vn_Chain {
    __VN_Model *model = nullptr;
    __VN_DynaChnVars *vars = nullptr;
    std::vector<vn_Body> bodies;
    bool held = false;                       // the position of the first body is given by animation
    VN_Dvector heldAcceleration = {0, 0, 0}; // its acceleration in that case
    bool locked[3] = {};                     // locked rotation axes of the first body
    bool touches = false;                    // touches something in this step
    bool rolls = false;                      // rolls on an obstacle that isn't a body, in this step
    bool wasHeld = false, wasHit = false;    // in this frame: it rested on an obstacle; it had an impact
    bool wasFree = false;                    // in this frame: it touched nothing for some time
    bool wasAmong = false;                   // in this frame: touched several obstacles at once, one a body
    vn_Matrix3 gives = {};                   // change of velocity of the first body's place per force
};

// Sets the friction of joints from the share of the speed that it takes away per second, for each axis, independent of
// what is attached. The first body's joint only has friction if it is held
void vn_chainSetFriction(vn_Chain &chain, const std::vector<VN_Dvector> &shares);

// Prepares a step. Call it first after the rotations have changed
void vn_chainPrepareStep(vn_Chain &chain, double step);

// Computes new velocities from the forces and torques on the bodies; vn_chainMove then moves them
void vn_chainAccelerate(vn_Chain &chain, double step);
void vn_chainMove(vn_Chain &chain, double step);

// Applies an impulse to a body at a point in the world
void vn_chainPush(vn_Chain &chain, int body, VN_Dvector point, VN_Dvector impulse);

// The matrix that gives the change of a point's velocity for an impulse at that point
vn_Matrix3 vn_chainResponse(vn_Chain &chain, int body, VN_Dvector point);
