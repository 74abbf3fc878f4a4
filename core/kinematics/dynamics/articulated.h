#pragma once

#include <vector>

#include "core/kinematics/dynamics/matrix3.h"

struct __VN_DynaChnVars;
struct __VN_Model;

// The articulated-body algorithm: how a tree of rigid bodies, tied together by ball joints, answers forces and impulses on
// any of them. A body alone is such a tree too. All vectors are those of the world; the time grows with the number of bodies
// of the chain.

struct vn_Body {
    VN_Dvector place = {0, 0, 0}; // of its joint; of a body that moves freely its centre of mass
    vn_Matrix3 turn = {};         // from its axes to the world's
    VN_Dvector v = {0, 0, 0};     // velocity of its place
    VN_Dvector w = {0, 0, 0};     // angular velocity, radians

    __VN_Model *model = nullptr;
    int parent = -1; // in its chain, always before the body; -1: the first one

    double mass = 0;
    VN_Dvector centre = {0, 0, 0}; // of mass, from its place, own axes
    vn_Matrix3 inertia = {};       // about its place, own axes
    VN_Dvector origin = {0, 0, 0}; // of its model, from its place, own axes
    VN_Dvector offset = {0, 0, 0}; // of its joint, in the parent's axes
    // Of its joint, about its own axes: torque against each radian a second. vn_chainBrake sets it
    VN_Dvector friction = {0, 0, 0};

    VN_Dvector force = {0, 0, 0}, torque = {0, 0, 0}; // given for the step, at its place
    VN_Dvector a = {0, 0, 0}, dw = {0, 0, 0};         // what forces made of it in the last step

    // What the body and all that hangs on it oppose to being moved at its place: torque = rotary dw + coupling a, force =
    // transposed(coupling) dw + linear a
    vn_Matrix3 rotary, coupling, linear;
    vn_Matrix3 brake;       // friction in a step
    vn_Matrix3 gives;       // inverse of rotary and brake, without locked axes
    VN_Dvector arm;         // from the parent's place to its own
    VN_Dvector swing;       // acceleration of its place by the parent's turning
    VN_Dvector push, twist; // given to it, and to what hangs on it
    VN_Dvector dv, dturn;   // the answer
};

// Where a point of its model is; own axes
inline VN_Dvector vn_pointOf(const vn_Body &body, VN_Dvector point)
{
    return body.place + body.turn * (body.origin + point);
}

inline VN_Dvector vn_speedAt(const vn_Body &body, VN_Dvector point)
{
    return body.v + cross(body.w, point - body.place);
}

struct vn_Chain {
    __VN_Model *model = nullptr;
    __VN_DynaChnVars *vars = nullptr;
    std::vector<vn_Body> bodies;
    bool held = false;                    // the first body's place moves as it is told
    VN_Dvector heldBy = {0, 0, 0};        // its acceleration then
    bool locked[3] = {};                  // axes of the first body that don't turn by themselves
    bool touches = false;                 // anything, in this step
    bool rolls = false;                   // on what isn't a body, in this step
    bool wasHeld = false, wasHit = false; // in this frame: it rested on an obstacle; it met one
    bool wasFree = false;                 // and it touched nothing for a while
    bool wasAmong = false;                // and it touched several obstacles at once, a body among them
    vn_Matrix3 gives = {};                // how the first body's place answers a force
};

// Friction that takes that share of a joint's speed in a second, by its axes, whatever hangs on it. The first body's joint has
// none when it isn't held
void vn_chainBrake(vn_Chain &chain, const std::vector<VN_Dvector> &shares);

// After the bodies have turned, before anything else
void vn_chainArticulate(vn_Chain &chain, double step);

// One step under the forces and torques of the bodies: their velocities. Places follow by vn_chainMove
void vn_chainAccelerate(vn_Chain &chain, double step);
void vn_chainMove(vn_Chain &chain, double step);

// An impulse on one body, at a point of the world
void vn_chainPush(vn_Chain &chain, int body, VN_Dvector point, VN_Dvector impulse);

// How much faster the point goes for an impulse there, by its direction
vn_Matrix3 vn_chainGives(vn_Chain &chain, int body, VN_Dvector point);
