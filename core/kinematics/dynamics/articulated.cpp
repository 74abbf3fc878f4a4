#include "core/kinematics/dynamics/articulated.h"

#include <algorithm>

#include "core/system/check.h"

// Sets the inertia to that of the body alone, in the world's axes
static void resetInertia(vn_Body &body)
{
    body.rotary = body.turn * body.inertia * transposed(body.turn);
    body.coupling = vn_crossMatrix(body.turn * body.centre * body.mass);
    body.linear = vn_diagonal(body.mass);
}

// The inverse for a body that can turn only about some of its axes
static vn_Matrix3 inverseWithout(const bool locked[3], const vn_Body &body)
{
    vn_Matrix3 localInertia = transposed(body.turn) * body.rotary * body.turn;
    VN_Dvector *rows[3] = {&localInertia.x, &localInertia.y, &localInertia.z};
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (locked[i] || locked[j])
                (&rows[i]->x)[j] = i == j;
    localInertia = inverse(localInertia);
    for (int i = 0; i < 3; ++i)
        if (locked[i])
            (&rows[i]->x)[i] = 0;
    return body.turn * localInertia * transposed(body.turn);
}

static VN_Dvector diagonalOf(const vn_Matrix3 &m)
{
    return {m.x.x, m.y.y, m.z.z};
}

void vn_chainSetFriction(vn_Chain &chain, const std::vector<VN_Dvector> &shares)
{
    // The friction must move a joint with everything attached to it, so their inertia is added up.
    for (vn_Body &body : chain.bodies)
        resetInertia(body);
    for (size_t i = chain.bodies.size(); i-- > 0;) {
        vn_Body &body = chain.bodies[i];
        const VN_Dvector inertia = diagonalOf(transposed(body.turn) * body.rotary * body.turn);
        if (body.parent >= 0 || chain.held)
            body.friction = {inertia.x * shares[i].x, inertia.y * shares[i].y, inertia.z * shares[i].z};
        if (body.parent < 0)
            continue;
        vn_Body &parent = chain.bodies[body.parent];
        const vn_Matrix3 arm = vn_crossMatrix(parent.turn * body.offset);
        parent.rotary += body.rotary + arm * body.linear * transposed(arm) - arm * body.coupling -
                         transposed(arm * body.coupling);
        parent.coupling += body.coupling + arm * body.linear;
        parent.linear += body.linear;
    }
}

// Eliminates the joints from the equations, from the last body to the first. R, C and L stand for rotary, coupling and
// linear, B for brake, G = inverse(R + B) for gives, dw and a for the accelerations of the body, dw' and a' for those
// of its parent, and [arm] v = arm x v:
//     torque on the body   twist = R dw + C a + B (dw - dw')    so dw = G (twist + B dw' - C a)
//     motion of its place  a = a' + transposed([arm]) dw' + swing
//     load on its joint    force = transposed(C) dw + L a - push,  torque = [arm] force + B (dw' - dw)
// The factors of dw' and a' in the last line are added to the inertia of the parent. Friction uses the speed at the end
// of the step, so that it can never turn a joint back, however strong it is.
void vn_chainPrepareStep(vn_Chain &chain, double step)
{
    for (vn_Body &body : chain.bodies)
        resetInertia(body);

    for (size_t i = chain.bodies.size(); i-- > 0;) {
        vn_Body &body = chain.bodies[i];
        body.brake = body.turn * vn_diagonal(body.friction * step) * transposed(body.turn);
        body.rotary += body.brake;
        const bool anyLocked = i == 0 && (chain.locked[0] || chain.locked[1] || chain.locked[2]);
        body.gives = anyLocked ? inverseWithout(chain.locked, body) : inverse(body.rotary);

        // The joint lets the body turn, so the parent feels only the remaining part of its inertia.
        const vn_Matrix3 answer = body.gives * body.coupling;
        body.linear = body.linear - transposed(body.coupling) * answer;
        if (body.parent < 0) {
            chain.gives = chain.held ? vn_Matrix3{} : inverse(body.linear);
            continue;
        }
        VN_CHECK(body.parent < int(i));
        vn_Body &parent = chain.bodies[body.parent];
        body.arm = parent.turn * body.offset;
        const vn_Matrix3 arm = vn_crossMatrix(body.arm), dragged = body.brake * answer;
        const vn_Matrix3 lever = arm * body.linear, twisted = arm * transposed(dragged);
        parent.linear += body.linear;
        parent.coupling += lever + dragged;
        parent.rotary += lever * transposed(arm) + twisted + transposed(twisted) + body.brake -
                         body.brake * body.gives * body.brake;
    }
}

// Solves the equations above: passes everything without a factor dw' or a' on to the parent, then computes the motion
// from the first body to the last. Works for forces, which give accelerations, and for impulses, which give changes of
// velocity. base: given acceleration of the first body's place
static void solve(vn_Chain &chain, VN_Dvector base)
{
    for (size_t i = chain.bodies.size(); i-- > 0;) {
        vn_Body &body = chain.bodies[i];
        const VN_Dvector turning = body.gives * body.twist;
        body.push -= timesTransposed(turning, body.coupling);
        if (body.parent < 0)
            continue;
        vn_Body &parent = chain.bodies[body.parent];
        const VN_Dvector onward = body.push - body.linear * body.swing;
        parent.push += onward;
        parent.twist +=
            cross(body.arm, onward) + body.brake * (turning - body.gives * (body.coupling * body.swing));
    }
    for (vn_Body &body : chain.bodies) {
        if (body.parent < 0) {
            body.dv = base + chain.gives * body.push;
            body.dturn = body.gives * (body.twist - body.coupling * body.dv);
        } else {
            const vn_Body &parent = chain.bodies[body.parent];
            body.dv = parent.dv + cross(parent.dturn, body.arm) + body.swing;
            body.dturn = body.gives * (body.twist + body.brake * parent.dturn - body.coupling * body.dv);
        }
    }
}

// ---- Forces

void vn_chainAccelerate(vn_Chain &chain, double step)
{
    // Gyroscopic and centripetal forces use the velocity in the middle of the step, since that at its start would add
    // energy. With contacts they use the start, since an impact happens at once.
    const double ahead = chain.touches ? 0 : 0.5 * step;
    for (vn_Body &body : chain.bodies) {
        const VN_Dvector w = body.w + body.dw * ahead;
        const VN_Dvector lever = body.turn * body.centre * body.mass;
        const VN_Dvector momentum = body.turn * (body.inertia * (transposed(body.turn) * w));
        body.push = body.force - cross(w, cross(w, lever));
        body.twist = body.torque - cross(w, momentum);
        if (body.parent >= 0) {
            const vn_Body &parent = chain.bodies[body.parent];
            const VN_Dvector turning = parent.w + parent.dw * ahead;
            body.swing = cross(turning, cross(turning, body.arm));
        }
    }
    for (vn_Body &body : chain.bodies) {
        vn_Body *parent = body.parent < 0 ? nullptr : &chain.bodies[body.parent];
        const VN_Dvector torque = body.brake * (parent ? body.w - parent->w : body.w) * (1 / step);
        body.twist -= torque;
        if (parent)
            parent->twist += torque;
    }

    solve(chain, chain.held ? chain.heldAcceleration : VN_Dvector{0, 0, 0});
    for (vn_Body &body : chain.bodies) {
        body.a = body.dv;
        body.dw = body.dturn;
        body.w += body.dw * step;
        if (body.parent < 0) {
            body.v += body.a * step;
        } else {
            const vn_Body &parent = chain.bodies[body.parent];
            body.v = parent.v + cross(parent.w, body.arm);
        }
    }
}

void vn_chainMove(vn_Chain &chain, double step)
{
    for (vn_Body &body : chain.bodies) {
        body.turn = vn_orthonormal(vn_turnBy(body.w * step) * body.turn);
        if (body.parent < 0) {
            // The velocity at the end of the step is right for bodies at rest; for falling bodies it is half a step too
            // late.
            const VN_Dvector ahead =
                chain.touches || chain.held ? VN_Dvector{0, 0, 0} : body.a * (0.5 * step);
            body.position += (body.v - ahead) * step;
        } else {
            const vn_Body &parent = chain.bodies[body.parent];
            body.position = parent.position + parent.turn * body.offset;
            body.v = parent.v + cross(parent.w, parent.turn * body.offset);
        }
    }
}

// ---- Impulses

static void answerImpulse(vn_Chain &chain, int hit, VN_Dvector point, VN_Dvector impulse)
{
    for (vn_Body &body : chain.bodies)
        body.push = body.twist = body.swing = {0, 0, 0};
    vn_Body &body = chain.bodies[hit];
    body.push = impulse;
    body.twist = cross(point - body.position, impulse);
    solve(chain, {0, 0, 0});
}

static void applyAnswer(vn_Chain &chain)
{
    for (vn_Body &body : chain.bodies) {
        body.v += body.dv;
        body.w += body.dturn;
    }
}

void vn_chainPush(vn_Chain &chain, int body, VN_Dvector point, VN_Dvector impulse)
{
    answerImpulse(chain, body, point, impulse);
    applyAnswer(chain);
}

static vn_Matrix3 byColumns(VN_Dvector x, VN_Dvector y, VN_Dvector z)
{
    return transposed({x, y, z});
}

vn_Matrix3 vn_chainResponse(vn_Chain &chain, int hit, VN_Dvector point)
{
    const auto along = [&](VN_Dvector direction) {
        answerImpulse(chain, hit, point, direction);
        const vn_Body &body = chain.bodies[hit];
        return body.dv + cross(body.dturn, point - body.position);
    };
    return byColumns(along({1, 0, 0}), along({0, 1, 0}), along({0, 0, 1}));
}
