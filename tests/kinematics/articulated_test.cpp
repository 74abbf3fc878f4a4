/*
 * Simulates small trees of rods and compares their energy, momentum and joint speeds with what
 * mechanics demands. The helper run sets force and torque of the bodies afresh in each step, then
 * prepares, accelerates and moves the chain, in that order. The last test skips run: it prepares
 * one step and applies a single impulse.
 */
#include <gtest/gtest.h>

#include "core/kinematics/dynamics/articulated.h"

// Trees of rigid bodies, tested by the laws of conservation of energy and momentum
static constexpr double step = 1 / 1170.0;
static constexpr VN_Dvector gravity = {0, -910, 0};

// A rod along X of this length and mass, whose origin is its end
static vn_Body rod(double length, double mass)
{
    vn_Body body;
    body.turn = vn_diagonal(1);
    body.mass = mass;
    body.centre = {length / 2, 0, 0};
    // The inertia is taken about the end, where the origin is, so it is a third of m·l², not the
    // twelfth that holds about the centre. Length 5 and mass 1 give 8.33.
    const double across = mass * length * length / 3;
    body.inertia = vn_diagonal(VN_Dvector{mass * 0.1, across, across});
    return body;
}

// The speed v belongs to the origin of a body, not to its centre, so the kinetic energy needs a
// mixed term of v and w. The inertia is given in the axes of the body, so w is turned into them
// first.
static double energyOf(const vn_Chain &chain)
{
    double energy = 0;
    for (const vn_Body &body : chain.bodies) {
        const VN_Dvector arm = body.turn * body.centre, w = transposed(body.turn) * body.w;
        energy += body.mass * dot(body.v, body.v) / 2 + dot(w, body.inertia * w) / 2 +
                  body.mass * dot(body.v, cross(body.w, arm)) - body.mass * dot(gravity, body.position + arm);
    }
    return energy;
}

// The pull is an acceleration. Its force acts at the centre of mass and so has a torque about the
// origin, which changes as the body turns.
static void run(vn_Chain &chain, double seconds, VN_Dvector pull)
{
    for (int i = 0; i < seconds / step; ++i) {
        for (vn_Body &body : chain.bodies) {
            body.force = pull * body.mass;
            body.torque = cross(body.turn * body.centre, body.force);
        }
        vn_chainPrepareStep(chain, step);
        vn_chainAccelerate(chain, step);
        vn_chainMove(chain, step);
    }
}

TEST(Articulated, AChainThatWhipsKeepsItsEnergy)
{
    vn_Chain chain;
    chain.held = true;
    for (int i = 0; i < 4; ++i) {
        chain.bodies.push_back(rod(5, 1 + i));
        chain.bodies[i].parent = i - 1;
        chain.bodies[i].offset = {5, 0, 0};
        chain.bodies[i].position = {5.0 * i, 0, 0};
    }
    // Bodies 2 and 3 now share the joint at x = 10, so body 3 must leave the 15 that the loop gave
    // it.
    chain.bodies[3].parent = 1; // the chain has a fork
    chain.bodies[3].position = chain.bodies[2].position;

    // The masses add up to 10 and may fall by 10, which gives 91000.
    const double before = energyOf(chain), fall = 910.0 * 10 * 10; // the energy that it could gain
    for (int second = 1; second <= 10; ++second) {
        run(chain, 1, gravity);
        EXPECT_LT(energyOf(chain), before + fall * 0.02) << second;
        EXPECT_GT(energyOf(chain), before - fall * 0.03 * second) << second;
    }

    // Friction takes all energy, and even very large friction never reverses a motion.
    for (const double share : {5.0, 1e6}) {
        vn_chainSetFriction(
            chain,
            {{share, share, share}, {share, share, share}, {share, share, share}, {share, share, share}});
        const double moving = energyOf(chain);
        run(chain, 1, gravity);
        EXPECT_LE(energyOf(chain), moving + fall * 0.001) << share;
    }
    EXPECT_LT(length(chain.bodies[3].w), 0.01);
}

TEST(Articulated, AThrownPairOfRodsKeepsItsMomentum)
{
    vn_Chain chain;
    for (int i = 0; i < 2; ++i) {
        chain.bodies.push_back(rod(5, 1 + 3 * i));
        chain.bodies[i].parent = i - 1;
    }
    chain.bodies[1].offset = {5, 0, 0};
    chain.bodies[0].w = {3, 8, 2};
    chain.bodies[1].w = {-5, 1, 10};
    chain.bodies[0].v = {10, 20, 30};
    chain.bodies[1].position = {5, 0, 0};
    // The joint must not be torn at the start: w × (5, 0, 0) is (0, 10, -40), so the second rod
    // starts with (10, 30, -10).
    chain.bodies[1].v = chain.bodies[0].v + cross(chain.bodies[0].w, VN_Dvector{5, 0, 0});

    const auto momenta = [&] {
        VN_Dvector straight = {0, 0, 0}, turning = {0, 0, 0};
        for (const vn_Body &body : chain.bodies) {
            const VN_Dvector lever = body.turn * body.centre * body.mass, w = transposed(body.turn) * body.w;
            const VN_Dvector momentum = body.v * body.mass + cross(body.w, lever);
            straight += momentum;
            turning += cross(body.position, momentum) + body.turn * (body.inertia * w) + cross(lever, body.v);
        }
        return std::pair(straight, turning);
    };
    const auto before = momenta();
    const double size = length(before.first), turn = length(before.second);
    run(chain, 2, {0, 0, 0});
    const auto after = momenta();
    EXPECT_LT(length(after.first - before.first), size * 0.01);
    EXPECT_LT(length(after.second - before.second), turn * 0.03);
}

// The computation of contacts relies on this: the impulse must give the point exactly the wanted speed.
TEST(Articulated, AnImpulseGivesAPointTheSpeedThatWasForetold)
{
    vn_Chain chain;
    for (int i = 0; i < 3; ++i) {
        chain.bodies.push_back(rod(4, 2));
        chain.bodies[i].parent = i - 1;
        chain.bodies[i].offset = {4, 0, 0};
        chain.bodies[i].position = {4.0 * i, 0, 0};
    }
    chain.locked[0] = true;
    vn_chainPrepareStep(chain, step);

    const VN_Dvector point = {10, 1, 0.5}, wanted = {1, -2, 3};
    // The response maps an impulse at the point to the speed it causes there, so its inverse
    // yields the impulse for the wanted speed.
    vn_chainPush(chain, 2, point, inverse(vn_chainResponse(chain, 2, point)) * wanted);
    EXPECT_LT(length(vn_speedAt(chain.bodies[2], point) - wanted), 1e-9);
    EXPECT_NEAR(0, chain.bodies[0].w.x, 1e-12);
    const VN_Dvector joint = chain.bodies[2].position;
    EXPECT_LT(length(vn_speedAt(chain.bodies[1], joint) - chain.bodies[2].v), 1e-9);
}
