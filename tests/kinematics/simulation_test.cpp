/*
 * Runs the editor's simulation on small scenes, and compares the places, turns and keys that come
 * out with the laws of motion or with what must stay unchanged. Most tests build bodies, link them
 * to their obstacles with stopBy, once for each direction in which one stops the other, and give
 * start speeds with approach. Then simulate records a run from film frame 5, and at shows a moment
 * counted from that start; the models hold the state of the frame shown last. Tests with several
 * runs freeze the bodies of a former run, so that these sit out the next.
 */
#include <algorithm>
#include <map>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics/segment.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/parenting.h"
#include "core/qstretch/quick_stretch.h"
#include "platform/gl/gl_test.h"
#include "samples/shapes.h"
#include "tests/kinematics/dynamics_scene.h"
#include "tests/kinematics/simulated_bodies.h"

TEST_F(Simulation, ThingsFall)
{
    __VN_Model *box = body(cube("box", {1, 2, 3}, {1, 2, 3}));
    simulate(30);
    for (const int frame : {0, 10, 30}) {
        at(frame);
        // The way from rest is gravity * time * time / 2: 50.6 after 10 frames and 455 after 30.
        // The tolerance grows with the way, to 0.92 at the end.
        const float time = float(frame) / 30, distance = gravity * time * time / 2;
        EXPECT_TRUE(near({1, 2 - distance, 3}, box->gtrs, 0.01f + distance * 0.002f)) << frame;
    }
}

TEST_F(Simulation, ABallBouncesToTheHeightOfItsElasticity)
{
    __VN_Model *ground = floor();
    // A hit leaves the elasticity times the former speed, and the height goes with the square of
    // the speed. After a fall of 20, an elasticity of 0.5 gives 0.25 * 20 = 5.
    const struct {
        float elasticity, height;
    } cases[] = {{1, 20}, {0.5f, 5}, {0, 0}};
    std::vector<__VN_Model *> balls;
    for (const auto &[elasticity, height] : cases) {
        // The number of balls is read before the new one is added, so they fall at X = 0, 5 and
        // 10, side by side.
        balls.push_back(ball("ball", 1, {float(5 * balls.size()), 21, 0}));
        balls.back()->phyProps->elast = elasticity;
        stopBy(balls.back(), ground, VN_OBSTACLE_PLANE);
    }

    simulate(60);
    for (size_t i = 0; i < balls.size(); ++i) {
        float highest = 0;
        // A ball falls for 6.3 frames, and reaches its highest point after at most as many more.
        for (int frame = 7; frame < 18; ++frame) {
            at(frame);
            // Less the radius, this is the gap under the ball. Its highest point may lie between
            // two frames, for which the tolerance below leaves room.
            highest = std::max(highest, balls[i]->gtrs.y - 1);
        }
        EXPECT_NEAR(cases[i].height, highest, 0.8f) << cases[i].elasticity;
        if (cases[i].elasticity == 0) {
            at(60);
            EXPECT_NEAR(0, balls[i]->gtrs.y - 1, 0.01f);
        }
    }
}

// All corners hit the floor at once. The box must not tilt, although its centre of mass is at one side.
TEST_F(Simulation, WhatFallsFlatBouncesUpright)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> boxes;
    for (const float elasticity : {0.25f, 0.6f}) {
        // The underside starts at 23.5 - 3.5 = 20.
        __VN_Model *box = body(cube("box", {4, 7, 2}, {20 * float(boxes.size()), 23.5f, 0}));
        // A child with matter of its own belongs to the mass of the box. At X = -1 it draws the
        // common centre of mass to that side, so a hit that pushed at one corner alone would tip
        // the box.
        __VN_Model *ballast = cube("ballast", {1, 5, 1}, {-1, 0, 0}, box);
        ballast->phyProps = VN_dynamatterAllocate();
        ballast->phyProps->density = 10;
        box->phyProps->elast = elasticity;
        stopBy(box, ground, VN_OBSTACLE_PLANE);
        boxes.push_back(box);
    }

    simulate(60);
    for (int frame = 0; frame <= 60; ++frame) {
        at(frame);
        // This element is the cosine of the angle between the box's Y axis and the vertical. 0.999
        // allows about 2.6 degrees, also in the frames of the hits.
        for (const __VN_Model *box : boxes)
            EXPECT_GT(box->grot[1][1], 0.999f) << box->phyProps->elast << ", frame " << frame;
    }
}

// The kind of contact of the ball itself counts, not that of its chain.
TEST_F(Simulation, ABallTurnsAsItRolls)
{
    const float slope = 0.26f, radius = 2;
    __VN_Model *rolls = ball("ball", radius, {0, radius, 0}),
               *leans = ball("ball", radius, {0, 3 * radius, 50});
    // 60 a second are 2 per frame. The ball doesn't turn at first, so it slides until friction
    // makes it roll.
    approach(rolls, VN_FCV_MODEL_TRANSLATION_X, 0, 60);
    stopBy(rolls, floor(), VN_OBSTACLE_PLANE);
    // This floor rises along X, so the ball rolls towards negative X until the kerb stops it.
    // There it leans on both, and must cease to turn.
    stopBy(leans, floor(slope), VN_OBSTACLE_PLANE);
    stopBy(leans, cube("kerb", {2, 60, 60}, {-10, 0, 50}), VN_OBSTACLE_BOX);

    simulate(60);
    // The angle by which the X axis turns within one frame, from the cross product and the dot
    // product of its two directions. It keeps its sign, and doesn't jump when the ball has made
    // half a turn.
    const auto turnAfter = [&](const __VN_Model *model, int frame) {
        at(frame);
        const VN_Vector before = {model->grot[0][0], model->grot[0][1], 0};
        at(frame + 1);
        return atan2f(before.x * model->grot[0][1] - before.y * model->grot[0][0],
                      before.x * model->grot[0][0] + before.y * model->grot[0][1]);
    };
    at(20);
    const float from = rolls->gtrs.x;
    at(21);
    const float distance = rolls->gtrs.x - from;
    EXPECT_GT(distance, 0.6f) << "it takes two sevenths of the speed to turn a ball";
    // A ball that rolls without slipping turns by the way divided by its radius. The sign is
    // negative, since rolling along X is a clockwise turn about Z.
    EXPECT_NEAR(-distance / radius, turnAfter(rolls, 20), 0.02f * distance / radius);
    EXPECT_NEAR(0, turnAfter(leans, 58), 0.005f);
}

// The kind of contact of the part that touches the ground decides how the body rests.
TEST_F(Simulation, ABallOnAFootStandsStill)
{
    // The foot reaches down to 2.5 below the centre of the ball, and so lower than the ball's
    // radius of 2. It alone meets the floor.
    __VN_Model *body = ball("ball", 2, {0, 5, 0}), *foot = cube("foot", {4, 1, 4}, {0, -2, 0}, body);
    foot->phyProps = VN_dynamatterAllocate();
    foot->phyProps->density = 1;
    stopBy(body, floor(), VN_OBSTACLE_PLANE);
    approach(body, VN_FCV_MODEL_TRANSLATION_X, 0, 20);

    simulate(60);
    // The angular velocity is read as the run has left it, with no frame shown in between. It
    // would reveal slow rocking that hardly changes the place.
    EXPECT_TRUE(near({}, body->kineInfo->w, 0.01f));
}

// A body that falls beside the top of an obstacle is thrown to that side.
TEST_F(Simulation, AHitThrowsAlikeInAllDirections)
{
    const struct {
        const char *name;
        int own, obstacle;
        VN_Vector beside;
    } cases[] = {
        {"ball on a ball, along X", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_SPHERE, {1, 0, 0}},
        {"ball on a ball, along Z", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_SPHERE, {0, 0, 1}},
        {"ball on a ball, between", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_SPHERE, {-0.6f, 0, 0.8f}},
        {"ball on a corner", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_BOX, {-2.7f, 0, 2.7f}},
        {"box on a ball, along X", VN_CONTACTKIND_BOX, VN_OBSTACLE_SPHERE, {1, 0, 0}},
        {"box on a ball, along Z", VN_CONTACTKIND_BOX, VN_OBSTACLE_SPHERE, {0, 0, 1}},
    };
    std::vector<__VN_Model *> bodies;
    for (const auto &[name, own, obstacle, beside] : cases) {
        // The cases stand 50 apart along Z. Each body starts 8 above the centre of its obstacle
        // and shifted by beside, which decides where it must fly.
        const VN_Vector position = {0, 0, 50 * float(bodies.size())},
                        start = position + beside + VN_Vector{0, 8, 0};
        __VN_Model *each =
            own == VN_CONTACTKIND_SPHERE ? ball(name, 2, start) : body(cube(name, {4, 4, 4}, start));
        stopBy(each,
               obstacle == VN_OBSTACLE_BOX
                   ? cube("corner", {4, 4, 4}, position)
                   : solid("top", VN_MODELTYPE_MESH, VN_meshSphere(2, 24, 24), position),
               obstacle);
        bodies.push_back(each);
    }

    simulate(15);
    at(15);
    std::map<std::pair<int, int>, float> distances;
    for (size_t i = 0; i < bodies.size(); ++i) {
        const auto &[name, own, obstacle, beside] = cases[i];
        const VN_Vector moved = bodies[i]->gtrs - VN_Vector{0, 0, 50 * float(i)} - beside,
                        side = beside * (1 / length(beside));
        const float distance = dot(moved, side);
        EXPECT_GT(distance, 1) << name;
        // Taken together with the distance along side, this leaves no room for a drift across: the
        // horizontal motion must be in the direction of the shift alone. The height is left out.
        EXPECT_TRUE(near(side * distance, {moved.x, 0, moved.z}, 0.02f)) << name;
        // try_emplace keeps an entry that exists and returns it. The first case of each pair of
        // kinds is thus compared with itself, and the later ones with the first: a ball thrown
        // along X, along Z or between them must get equally far.
        EXPECT_NEAR(distances.try_emplace({own, obstacle}, distance).first->second, distance, 0.02f) << name;
    }
}

// The bodies are slow, and touch at different times within a frame
TEST_F(Simulation, WhatStandsOnTheGroundMovesOffThoughOthersTouchIt)
{
    __VN_Model *ground = floor(), *slope = floor(-0.03f);
    std::vector<__VN_Model *> blocks, pair;
    for (int i = 0; i < 40; ++i) {
        // The balls advance by 36 / 30 = 1.2 per frame, and each one starts 0.03 further back than
        // the one before. The 40 balls therefore arrive at 40 different moments that are spread
        // over one whole frame. The first one has 6 to go, which takes 5 frames.
        const float z = 10 * float(i) + 20, start = -10 - 0.03f * float(i);
        __VN_Model *hits = ball("ball", 2, {start, 2, z}), *block = body(cube("block", {4, 4, 4}, {0, 2, z}));
        stopBy(hits, block, VN_OBSTACLE_BOX);
        stopBy(block, hits, VN_OBSTACLE_SPHERE);
        for (__VN_Model *each : {hits, block})
            stopBy(each, ground, VN_OBSTACLE_PLANE);
        approach(hits, VN_FCV_MODEL_TRANSLATION_X, start, 36);
        blocks.push_back(block);
    }
    for (const float x : {0.0f, 3.99f}) { // the balls touch
        // The centres are 3.99 apart and the radii add up to 4, so the balls overlap by about
        // 0.01. Their heights follow the slope, which falls by 0.03 per unit of X.
        pair.push_back(ball("pair", 2, {x, 2 - 0.03f * x, 0}));
        stopBy(pair.back(), slope, VN_OBSTACLE_PLANE);
    }
    stopBy(pair[0], pair[1], VN_OBSTACLE_SPHERE);
    stopBy(pair[1], pair[0], VN_OBSTACLE_SPHERE);

    simulate(40);
    at(40);
    for (const __VN_Model *block : blocks)
        EXPECT_GT(block->gtrs.x, 0.7f) << block->gtrs.z;
    // A single ball would roll 5/7 * 910 * 0.03 * (4/3) * (4/3) / 2, about 17, in these 40 frames.
    // Balls that brake each other wherever they touch would hardly leave their places.
    for (const __VN_Model *each : pair)
        EXPECT_GT(each->gtrs.x, 7) << "down the slope";
}

// A hit passes through a row of balls to the last one, whether they touch or stand slightly apart.
TEST_F(Simulation, AHitGoesThroughARowOfBalls)
{
    __VN_Model *ground = floor();
    std::map<float, std::vector<__VN_Model *>> rows; // from the distance between the balls to their row
    for (const float apart : {4.0f, 4.1f}) {
        std::vector<__VN_Model *> &row = rows[apart];
        // Ball 0 comes from -12, and the others wait at 1, 2 and 3 times the distance. At 4.0 they
        // touch, as their diameter is 4; at 4.1 there are gaps of 0.1. The rows lie at Z = 4000
        // and 4100, well away from each other.
        for (int i = 0; i < 4; ++i)
            row.push_back(ball("ball", 2, {i ? apart * float(i) : -12, 2, 1000 * apart}));
        for (__VN_Model *each : row) {
            stopBy(each, ground, VN_OBSTACLE_PLANE);
            for (__VN_Model *other : row)
                if (other != each)
                    stopBy(each, other, VN_OBSTACLE_SPHERE);
        }
        approach(row[0], VN_FCV_MODEL_TRANSLATION_X, -12, 200);
    }

    simulate(20);
    at(20);
    // The last ball starts at 12 or 12.3, so it must have covered more than 17.
    for (const auto &[apart, row] : rows)
        EXPECT_GT(row[3]->gtrs.x, 30) << apart;
}

// Friction makes both balls roll. This takes two sevenths of their speed, and not more.
TEST_F(Simulation, ABallThatIsHitRollsOnInPlaceOfTheOther)
{
    __VN_Model *ground = floor(), *hits = ball("hits", 3, {-20, 3, 0}), *isHit = ball("is hit", 3, {0, 3, 0});
    for (__VN_Model *each : {hits, isHit}) {
        // In a straight hit of equal masses, an elasticity of 0.9 leaves (1 - 0.9) / 2 = 5 percent
        // of the speed to the ball that hits, and gives 95 percent to the other one. Friction then
        // changes both speeds.
        each->phyProps->elast = 0.9f;
        stopBy(each, ground, VN_OBSTACLE_PLANE);
        stopBy(each, each == hits ? isHit : hits, VN_OBSTACLE_SPHERE);
    }
    approach(hits, VN_FCV_MODEL_TRANSLATION_X, -20, 150);

    simulate(20);
    const auto placesAt = [=](int frame) {
        at(frame);
        return std::pair(hits->gtrs.x, isHit->gtrs.x);
    };
    // The balls meet when the first one has gone 14 at 5 per frame, thus at about frame 3. By
    // frame 11 the hit is long over, and the way within one frame times 30 is the speed in a
    // second.
    const auto before = placesAt(11), after = placesAt(12);
    const float speed = (after.second - before.second) * 30;
    EXPECT_GT(speed, 55);
    EXPECT_LT((after.first - before.first) * 30, speed / 3);
}

// A ball must not hold back the one in front of it, even if they begin very slowly.
TEST_F(Simulation, BallsInARowRollDownASlope)
{
    for (const float slope : {0.35f, 0.02f}) {
        // along points down the slope and up away from it, so that the balls are placed with their
        // centres 2 above the tilted floor.
        const VN_Vector along = {cosf(slope), -sinf(slope), 0}, up = {sinf(slope), cosf(slope), 0};
        __VN_Model *ground = floor(-slope);
        std::vector<__VN_Model *> row;
        for (int i = 0; i < 3; ++i) {
            // Neighbours overlap by 0.01. row[0] is the uppermost ball, with the two others in its
            // way.
            row.push_back(ball("ball", 2, along * (3.99f * float(i)) + up * 2));
            stopBy(row.back(), ground, VN_OBSTACLE_PLANE);
        }
        for (__VN_Model *each : row)
            for (__VN_Model *other : row)
                if (other != each)
                    stopBy(each, other, VN_OBSTACLE_SPHERE);

        simulate(40);
        at(0);
        const float from = row[0]->gtrs.x;
        at(40);
        // A rolling solid ball gets 5/7 of the acceleration that gravity has along the slope, as
        // the rest goes into its turning. For the slope of 0.35 this makes 198 in 40 frames, of
        // which the ball must cover 70 percent.
        const float time = 40 / 30.0f, alone = 5 / 7.0f * gravity * sinf(slope) * time * time / 2;
        EXPECT_GT(row[0]->gtrs.x - from, 0.7f * alone) << slope;
        // The second slope has a row of its own. The balls of the first one must not be simulated
        // again with it.
        for (__VN_Model *each : row)
            each->chnVars->freeze = 1;
    }
}

// Thin wires have almost no inertia about their length.
TEST_F(Simulation, ThinWiresFallIntoAHeap)
{
    __VN_Model *ground = floor();
    // The inertia about the length, relative to the mass, goes with the square of the thickness.
    // That of the thinner wires is about 1100 times smaller, so the slightest push beside their
    // axis could set them spinning.
    for (const float thick : {0.1f, 0.003f}) {
        std::vector<__VN_Model *> wires;
        for (int i = 0; i < 10; ++i) {
            const float s = float(i);
            wires.push_back(cube("wire", {8, thick, thick}, {2 * sinf(2 * s), 1 + 2 * s, 2 * cosf(3 * s)}));
            wires[i]->vrot = {0, 0.5f * s, 0.3f * s};
            // The angles take effect in the world only with this update, and the run starts from
            // there.
            VN_modelUpdateSonState(/*father=*/nullptr, body(wires[i]), VN_MODEL_ALONE);
        }
        for (__VN_Model *wire : wires) {
            stopBy(wire, ground, VN_OBSTACLE_PLANE);
            for (__VN_Model *other : wires)
                if (other != wire)
                    stopBy(wire, other, VN_OBSTACLE_BOX);
        }

        simulate(60);
        at(60);
        for (__VN_Model *wire : wires) {
            // The wires start within 20 of the origin. One that was flung away by a hit would be
            // outside of 30.
            EXPECT_LT(length(wire->gtrs), 30) << thick;
            wire->chnVars->freeze = 1;
        }
    }
}

// A real coin lies flat, or now and then stands upright on its edge, but never rests in between.
TEST_F(Simulation, CoinsDontRestAtAnAngle)
{
    const struct {
        const char *what;
        int obstacle;
        float tilt; // degrees
    } cases[] = {
        {"on its edge, on a table", VN_OBSTACLE_BOX, 87.5f},
        {"on its edge, on the floor", VN_OBSTACLE_PLANE, 87.5f},
        {"flat but for a corner, on the floor", VN_OBSTACLE_PLANE, 1},
    };
    std::vector<__VN_Model *> coins;
    for (const auto &[what, obstacle, tilt] : cases) {
        // The coins lie 30 apart along Z, each with a table of its own, whose top is at height 0.
        const float angle = tilt * float(M_PI / 180), z = 30 * float(coins.size());
        // The height of the centre is chosen so that the lowest point of the tilted coin just
        // touches the top: the radius of 1.2 times the sine, and half the thickness times the
        // cosine. For 87.5 degrees this is 1.199 + 0.004 = 1.203.
        __VN_Model *coin = solid(what, VN_MODELTYPE_MESH, VN_meshCylinder(0.2f, 1.2f, 24, /*base=*/1, 1),
                                 {0, 1.2f * sinf(angle) + 0.1f * cosf(angle), z});
        coin->vrot = {angle, 0, 0};
        VN_modelUpdateSonState(/*father=*/nullptr, coin, VN_MODEL_ALONE);
        body(coin)->phyProps->elast = 0.35f;
        stopBy(coin, cube("table", {20, 1, 20}, {0, -0.5f, z}), obstacle);
        coins.push_back(coin);
    }

    simulate(90);
    at(90);
    for (const __VN_Model *coin : coins) {
        // up is 1 for a flat coin and 0 for one that stands on its edge. The smaller one of up and
        // its counterpart is 0 in both of these poses, so lean is the angle to the nearer pose: a
        // coin at 87.5 degrees gives 2.5. The limit of 1 keeps rounding from putting a negative
        // number under the root.
        const float up = fabsf(coin->grot[1][1]), lean = asinf(fminf(up, sqrtf(1 - fminf(up * up, 1))));
        EXPECT_LT(lean * 57.29578f, 0.5f) << coin->name;
    }
}

// Boxes that were exactly parallel fell through such a ground.
TEST_F(Simulation, AWideGroundCarriesCoins)
{
    __VN_Model *ground = cube("ground", {20000, 4, 20000}, {0, -2, 0});
    std::vector<__VN_Model *> coins;
    for (const float turn : {5.0f, 17.0f, 27.0f}) {
        // The three coins start in the same place. They aren't linked to each other, so they fall
        // independently, each with other angles.
        coins.push_back(
            solid("coin", VN_MODELTYPE_MESH, VN_meshCylinder(0.2f, 1.2f, 24, /*base=*/1, 1), {0, 3, 0}));
        coins.back()->vrot = {sinf(turn), turn, 0.6f * cosf(2 * turn)};
        VN_modelUpdateSonState(/*father=*/nullptr, coins.back(), VN_MODEL_ALONE);
        stopBy(body(coins.back()), ground, VN_OBSTACLE_BOX);
    }

    simulate(60);
    for (const int frame : {30, 45, 60}) {
        at(frame);
        // A coin that lies flat has its centre at 0.1, half its thickness. A value below 0.09
        // means that it has sunk in or fallen through.
        for (const __VN_Model *coin : coins)
            EXPECT_GT(coin->gtrs.y, 0.09f) << frame;
    }
}

// The box of a cone on its side is at an angle, and so is a pillar that can't turn.
TEST_F(Simulation, BodiesThatLeanRightlyStayAsTheyAre)
{
    __VN_Model *cone = solid("cone", VN_MODELTYPE_MESH, VN_meshCone(2, 1, 24, /*base=*/1, 1), {0, 0.7f, 0});
    // A quarter turn lays the axis down, and atanf(0.5f) more is the angle between the axis and
    // the side of a cone that is twice as high as its radius. So the cone rests along its side.
    cone->vrot = {float(M_PI / 2) + atanf(0.5f), 0, 0};
    __VN_Model *pillar = cube("pillar", {1, 6, 1}, {0, 3.1f, 30});
    // The tilt of less than half a degree would be straightened if the pillar were free to turn.
    // With its rotation locked it has to stay, and must not creep sideways either.
    pillar->vrot = {0.008f, 0, 0.008f};
    for (__VN_Model *model : {cone, pillar}) {
        VN_modelUpdateSonState(/*father=*/nullptr, model, VN_MODEL_ALONE);
        stopBy(body(model), cube("table", {20, 1, 20}, {0, -0.5f, model->trans.z}), VN_OBSTACLE_BOX);
    }
    cone->phyProps->contactKind = VN_CONTACTKIND_GEOMETRY;
    pillar->chnVars->rotLock = pillar->chnVars->rotLockZ = 1;

    simulate(90);
    at(30);
    const VN_Vector before = pillar->gtrs;
    at(90);
    // The cone starts at 0.7 on its side. A higher place would mean that it was raised towards one
    // of the sides of its box.
    EXPECT_LT(cone->gtrs.y, 0.7f);
    EXPECT_TRUE(near(before, pillar->gtrs, 0.01f));
}

// The second box lies away from its origin.
TEST_F(Simulation, SmallBoxesLieOnTheFloorToo)
{
    __VN_Model *ground = floor();
    // The boxes are 0.04 wide and start 0.01 above the floor, so that a tolerance with a fixed
    // size that suits larger bodies could let them hover or sink.
    const VN_Vector half = {0.02f, 0.02f, 0.02f};
    for (const VN_ContactKind kind : {VN_CONTACTKIND_BOX, VN_CONTACTKIND_GEOMETRY})
        for (const VN_Vector &middle : {VN_Vector{}, VN_Vector{0.2f, 0, 0}}) {
            __VN_Model *box = body(
                solid("box", VN_MODELTYPE_MESH, VN_meshCube(middle + half, middle - half), {0, 0.03f, 0}));
            box->phyProps->contactKind = kind;
            stopBy(box, ground, VN_OBSTACLE_PLANE);
            // Each box has a run of its own, and is then frozen before the next one is made in the
            // same place.
            simulate(60);
            at(60);
            // The middle of the mesh is measured instead of the model's position, which may lie
            // 0.2 beside the box.
            EXPECT_NEAR(0.02f, vn_pointToWorld(box, middle).y, 0.001f) << middle.x << ", kind " << kind;
            box->chnVars->freeze = 1;
        }
}

// The place of a model's centre, which the user can move, doesn't matter for what it hits.
TEST_F(Simulation, PlatesLandWhereverCentresAre)
{
    static constexpr struct {
        const char *name;
        VN_ContactKind contact;
        VN_ObstacleKind kind;
        VN_Vector centre; // of the plate, from its middle
        VN_Vector ground; // half of its size
        float above;      // height of its centre over its top
        float height;     // at which the plate's middle comes to rest
    } cases[] = {
        {"table", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_BOX, {0, -0.5f, 0}, {20, 2, 20}, -2, 0.5f},
        {"post", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_BOX, {5, 0, 0}, {2, 2, 2}, -2, 0.5f},
        {"ball", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_SPHERE, {5, 0, 0}, {2, 2, 2}, -2, 0.5f},
        // It reaches through the sheet in one step.
        {"sheet", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_BOX, {0, -0.5f, 0}, {20, 0.01f, 20}, 0, 0.5f},
        {"low table", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_BOX, {}, {20, 2, 20}, 10, 0.5f},
        {"low table, sphere", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_BOX, {}, {20, 2, 20}, 10, 7.09f},
    };
    std::vector<__VN_Model *> plates;
    for (const auto &[name, contact, kind, centre, ground, above, height] : cases) {
        // The ground's own centre lies at the height above, and middle makes up for it, so that
        // the top comes to height 0 in all cases. For the low table: 10 - 12 + 2 = 0.
        const VN_Vector half = {5, 0.5f, 5}, middle = {0, -above - ground.y, 0};
        // The mesh is shifted by -centre and the model by +centre, so the middle of the plate
        // starts at height 30 whatever the centre. Only the point that the model calls its origin
        // differs.
        __VN_Model *plate = body(solid(name, VN_MODELTYPE_MESH, VN_meshCube(half - centre, -half - centre),
                                       VN_Vector{0, 30, 0} + centre));
        plate->phyProps->contactKind = contact;
        stopBy(
            plate,
            solid("ground", VN_MODELTYPE_MESH, VN_meshCube(middle + ground, middle - ground), {0, above, 0}),
            kind);
        plates.push_back(plate);
    }

    simulate(60);
    at(60);
    for (size_t i = 0; i < plates.size(); ++i)
        EXPECT_NEAR(cases[i].height, vn_pointToWorld(plates[i], -cases[i].centre).y, 0.03f) << cases[i].name;
}

// A card has no thickness, and boolean operations miss some flat boxes on wide ground.
TEST_F(Simulation, ATiltedCardLandsOnATable)
{
    std::vector<__VN_Model *> cards;
    for (const auto &[contact, kind] :
         {std::pair(VN_CONTACTKIND_BOX, VN_OBSTACLE_BOX), {VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_GEOMETRY}}) {
        // A single flat grid without volume. Both cards start in the same place and meet tables in
        // the same place, but each is linked to its own table alone.
        __VN_Model *card = body(solid("card", VN_MODELTYPE_MESH, VN_meshGrid(1, 1, 6, 4), {0, 5, 0}));
        card->phyProps->contactKind = contact;
        card->vrot = {0, 1, 0.45f};
        VN_modelUpdateSonState(/*father=*/nullptr, card, VN_MODEL_ALONE);
        stopBy(card, cube("table", {500, 4, 500}, {0, -2, 0}), kind);
        cards.push_back(card);
    }
    simulate(60);
    at(60);
    // The top of the table is at 0, and so is the centre of a card without thickness that lies
    // flat on it.
    for (const __VN_Model *card : cards)
        EXPECT_NEAR(0, card->gtrs.y, 0.03f);
}

// It lies on its belly and its head, so its bounding box isn't parallel to the floor.
TEST_F(Simulation, AThrownSkittleSoonLiesStill)
{
    static constexpr float profile[] = {0, 1.3f, 2.5f, 3, 2.3f, 1.1f, 1.5f, 0};
    const auto surface = [](double round, double up) {
        // The rows of the mesh are matched to the list of radii. Rows 0 and 1 both lie at -8 and
        // so form the flat foot, rows 2 to 6 are 3 apart up to a height of 7, and row 7 closes the
        // head at 8.5. Rounding is needed because up * 7 may come out just below a whole number.
        const auto row = int(lround(up * 7));
        return turned(round, profile[row], 3 * std::clamp(row - 1.0, 0.0, 5.5) - 8);
    };
    std::vector<__VN_Model *> skittles;
    for (const int kind : {VN_OBSTACLE_PLANE, VN_OBSTACLE_BOX, VN_OBSTACLE_GEOMETRY}) {
        // The kind of the obstacle also serves as the place along Z, so the three skittles lie 200
        // apart.
        const float z = 200 * float(kind);
        __VN_Model *skittle = solid("skittle", VN_MODELTYPE_MESH, meshOver(16, 7, true, surface), {0, 30, z});
        skittle->vrot = {0, 0, 0.5f};
        VN_modelUpdateSonState(/*father=*/nullptr, body(skittle), VN_MODEL_ALONE);
        skittle->phyProps->contactKind = VN_CONTACTKIND_GEOMETRY;
        stopBy(skittle, cube("floor", {400, 4, 100}, {0, -2, z}), kind);
        skittles.push_back(skittle);
    }

    simulate(60); // it falls for 7 frames
    for (const int frame : {40, 50, 60}) {
        at(frame);
        for (const __VN_Model *skittle : skittles) {
            // The belly has a radius of 3 at -2 and the head one of 1.5 at 7. A skittle that lies
            // on both leans by atan(1.5 / 9) = 9.5 degrees, whose sine is the 0.165 below, with
            // the head down. At the origin the line between the two is 2.67 from the axis, and
            // 2.67 * cos(9.5 degrees) = 2.63 is the height.
            EXPECT_NEAR(2.63f, skittle->gtrs.y, 0.02f) << skittle->name << ", frame " << frame;
            EXPECT_NEAR(-0.165f, skittle->grot[1][1], 0.01f) << skittle->name << ", frame " << frame;
        }
    }
}

// Their weight is at one side, so that they rock at first.
TEST_F(Simulation, TallBlocksOnABoxStopRocking)
{
    // This comes after SetUp, which has chosen 30. The bodies are made afterwards and the run uses
    // it too.
    VN_frameRate = 25;
    __VN_Model *ground = cube("ground", {4000, 4, 400}, {0, -2, 0});
    std::vector<__VN_Model *> blocks;
    for (const auto &[height, turn] : {std::pair{32.0f, 1.6f}, {23.0f, 3.7f}}) {
        __VN_Model *block = cube("block", {6, 10, 2.5f}, {0, height, 0}),
                   *ballast = cube("ballast", {2, 2, 2.5f}, {-2, -4, 0}, block);
        // The ballast sits low at one side, so the blocks lean over when they land and swing back.
        ballast->phyProps = VN_dynamatterAllocate();
        ballast->phyProps->density = 3;
        block->vrot = {0, turn, 0.1f};
        VN_modelUpdateSonState(/*father=*/nullptr, body(block), VN_MODEL_ALONE);
        block->phyProps->elast = 0.2f;
        stopBy(block, ground, VN_OBSTACLE_BOX);
        blocks.push_back(block);
    }

    simulate(150);
    for (const __VN_Model *block : blocks) {
        at(125);
        // A corner is watched and not the centre, since it moves visibly when a block rocks in
        // place. The last 25 frames, a whole second, are compared with their beginning, so slow
        // sinking counts as well.
        const VN_Vector corner = vn_pointToWorld(block, {3, 5, 1.25f});
        for (int frame = 126; frame <= 150; ++frame) {
            at(frame);
            EXPECT_TRUE(near(corner, vn_pointToWorld(block, {3, 5, 1.25f}), 0.1f)) << frame;
        }
    }
}

// Each ball falls in a run of its own, since the steps of a run are those of its first body.
TEST_F(Simulation, ABallBouncesAlikeIfTheFrameRateChangedAfterItWasMade)
{
    __VN_Model *ground = cube("ground", {400, 4, 400}, {0, -2, 0});
    std::vector<__VN_Model *> balls;
    for (const auto &[rate, x] : {std::pair{60.0f, -50.0f}, {25.0f, 50.0f}}) {
        // The rate differs while each ball is made. After the loop it is 25 for both runs, so the
        // same heights are expected if nothing of the former rate is left in the ball.
        VN_frameRate = rate;
        balls.push_back(ball("ball", 1, {x, 30, 0}));
        stopBy(balls.back(), ground, VN_OBSTACLE_BOX);
    }

    std::vector<float> heights[2];
    for (const int falling : {0, 1}) {
        // One ball is frozen while the other one falls, and the roles change in the second round.
        balls[1 - falling]->chnVars->freeze = 1;
        balls[falling]->chnVars->freeze = 0;
        simulate(40);
        for (int frame = 0; frame <= 40; ++frame) {
            at(frame);
            heights[falling].push_back(balls[falling]->gtrs.y);
        }
    }
    // The balls must have come down to the ground, otherwise the equal heights would say nothing
    // about the bounce.
    EXPECT_LT(*std::ranges::min_element(heights[1]), 5);
    // The comparison is exact, for all 41 frames.
    EXPECT_EQ(heights[1], heights[0]);
}

// The brick has rocked before it came to rest. Then gravity tilts by 10 degrees, slightly more than friction can hold.
TEST_F(Simulation, ASlightForceMovesABrickThatHasRocked)
{
    VN_frameRate = 60;
    __VN_Model *ground = cube("ground", {2000, 4, 2000}, {0, -2, 0}),
               *brick = cube("brick", {4, 2, 3}, {0, 6, 0});
    brick->vrot = {0.3f, 0.5f, 0.2f};
    VN_modelUpdateSonState(/*father=*/nullptr, body(brick), VN_MODEL_ALONE);
    brick->phyProps->contactKind = VN_CONTACTKIND_GEOMETRY;
    brick->phyProps->mu_s = brick->phyProps->mu_k = 0.1f;
    stopBy(brick, ground, VN_OBSTACLE_BOX);
    // These are frames of the film. Counted from the start of the run they are 180 to 192, so the
    // brick has three seconds to come to rest first.
    tiltGravity(185, 197, 10);

    simulate(300);
    at(180);
    const float from = brick->gtrs.x;
    at(300);
    // With a friction of 0.1, a tilt of 10 degrees leaves 910 * (0.174 - 0.098) = 68 a second
    // squared. In the 1.8 seconds after the tilt is complete, this alone moves the brick by about
    // 110. A brick that is still held as resting stays behind.
    EXPECT_GT(brick->gtrs.x - from, 100);
}

// The cards lean on each other, and trembled until they were held. Friction can hold them up to 42 degrees.
TEST_F(Simulation, NoCardOfAHeapHangsOnASteepSlope)
{
    const std::vector<__VN_Model *> cards = fallingCards();
    // The heap has 90 frames to settle. Gravity then turns within a second to 46 degrees, 4 more
    // than friction can hold.
    tiltGravity(95, 125, 46);

    simulate(180);
    at(180);
    // Cards that have been held still must be let go again, and all six have to slide down, also
    // those that lean on others.
    for (const __VN_Model *card : cards)
        EXPECT_GT(card->gtrs.x, 100);
}

// While a card trembles, the wind presses on it now more, now less.
TEST_F(Simulation, AHeapComesToRestInTheWind)
{
    const std::vector<__VN_Model *> cards = fallingCards();
    __VN_Model *wind = VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0);
    // The Y of its scaling is the strength of the wind.
    wind->scal.y = 300;
    VN_modelUpdateSonState(/*father=*/nullptr, wind, VN_MODEL_ALONE);
    for (__VN_Model *card : cards)
        vn_dynaConstraintLink(card, VN_DYNCONS_WIND, wind, /*obstacleKind=*/0);

    simulate(240);
    for (const __VN_Model *card : cards) {
        at(180);
        VN_Vector last = card->gtrs;
        float distance = 0;
        for (int frame = 181; frame <= 240; ++frame) {
            at(frame);
            // The lengths of the steps are added up, since a card that trembles ends near the
            // place where it began. The sum over 60 frames allows less than 0.01 per frame.
            distance += length(card->gtrs - last);
            last = card->gtrs;
        }
        EXPECT_LT(distance, 0.5f);
    }
}

// Both are hit in the same step.
TEST_F(Simulation, ABallThatHitsTwoDrivesThemApartEvenly)
{
    // The gap between the waiting balls is 0.02, and the third one comes exactly between them.
    // There is no floor and no gravity, so nothing else acts on them.
    __VN_Model *hits = ball("hits", 3, {-20, 0, 0}), *left = ball("left", 3, {0, 0, -3.01f}),
               *right = ball("right", 3, {0, 0, 3.01f});
    for (__VN_Model *each : {hits, left, right}) {
        each->chnVars->gravityActive = 0;
        for (__VN_Model *other : {hits, left, right})
            if (other != each)
                stopBy(each, other, VN_OBSTACLE_SPHERE);
    }
    approach(hits, VN_FCV_MODEL_TRANSLATION_X, -20, 150);

    simulate(30);
    at(30);
    EXPECT_GT(right->gtrs.z, 20);
    // The left ball must be the mirror image of the right one. If the hits were handled one after
    // the other, the first would change the speed for the second, and the ball that hits would
    // leave the middle.
    EXPECT_TRUE(near({left->gtrs.x, 0, -left->gtrs.z}, right->gtrs, 0.1f));
    EXPECT_NEAR(0, hits->gtrs.z, 0.1f);
}

// Each card is hit by several others in the same step.
TEST_F(Simulation, AHeapOfCardsStaysTogether)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> cards;
    for (int i = 0; i < 14; ++i) {
        const float step = float(i + 1);
        __VN_Model *card =
            cube("card", {6, 0.12f, 9}, {2 * sinf(2 * step), 1 + 2 * step, 2 * cosf(3 * step)});
        card->vrot = {0.3f * sinf(step), step, 0.4f * cosf(2 * step)};
        VN_modelUpdateSonState(/*father=*/nullptr, card, VN_MODEL_ALONE);
        cards.push_back(body(card));
    }
    heap(cards, ground, VN_OBSTACLE_PLANE);

    simulate(30);
    at(30);
    // The highest card starts at 29. Being closer than 20 to the origin shows both that the cards
    // have fallen and that none was flung out of the heap.
    for (const __VN_Model *card : cards)
        EXPECT_LT(length(card->gtrs), 20);
}

// The sides of two boxes overlap very slightly. The centre of neither box lies beside the side of the other.
TEST_F(Simulation, ABoxThatFallsClosePastAnotherLeavesItThere)
{
    __VN_Model *ground = floor(), *lower = body(cube("lower", {4, 4, 4}, {0, 2, 0})),
               *upper = body(cube("upper", {4, 4, 4}, {3.99f, 4.5f, 0}));
    stopBy(lower, upper, VN_OBSTACLE_BOX);
    stopBy(upper, lower, VN_OBSTACLE_BOX);
    for (__VN_Model *each : {lower, upper})
        stopBy(each, ground, VN_OBSTACLE_PLANE);

    simulate(30);
    at(30);
    // The lower box must not be pushed aside, and the upper one must reach the floor, where its
    // centre is at half its height.
    EXPECT_TRUE(near({0, 2, 0}, lower->gtrs, 0.1f));
    EXPECT_TRUE(near({3.99f, 2, 0}, upper->gtrs, 0.1f));
}

// Each box leans on several others. Long boxes tremble most easily.
TEST_F(Simulation, AHeapOfBoxesComesToRest)
{
    __VN_Model *ground = floor();
    const struct {
        VN_Vector size;
        float turn;
    } cases[] = {{{4, 4, 4}, 1}, {{8, 1.5f, 2}, 3}};
    for (const auto &[size, turn] : cases) {
        std::vector<__VN_Model *> boxes;
        for (int i = 0; i < 16; ++i) {
            const float step = float(i);
            // Sines and cosines of different multiples scatter the boxes within 3 of the middle,
            // and each starts 4 higher than the one before, so they arrive one by one.
            __VN_Model *box = cube("box", size, {3 * sinf(2 * step), 4 + 4 * step, 3 * cosf(3 * step)});
            box->vrot = {0.3f * step + turn, 0.5f * step, 0.2f * step};
            VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
            boxes.push_back(body(box));
        }
        for (__VN_Model *box : boxes) {
            for (__VN_Model *other : boxes)
                if (other != box)
                    stopBy(box, other, VN_OBSTACLE_BOX);
            stopBy(box, ground, VN_OBSTACLE_PLANE);
        }

        simulate(120);
        at(100);
        // The places after 100 frames are the measure for the following 20. Comparing with a fixed
        // moment also finds a slow creep, which would be missed between neighbouring frames.
        std::vector<VN_Vector> positions;
        for (const __VN_Model *box : boxes)
            positions.push_back(box->gtrs);
        for (int frame = 101; frame <= 120; ++frame) {
            at(frame);
            for (size_t i = 0; i < boxes.size(); ++i)
                EXPECT_TRUE(near(positions[i], boxes[i]->gtrs, 0.01f)) << size.x << " " << i << " " << frame;
        }
        // The second heap falls in the same place, and so the first one must be out of the run.
        for (__VN_Model *box : boxes)
            box->chnVars->freeze = 1;
    }
}

// Bodies that lean on each other must move with a hanging tray, however slowly it moves.
TEST_F(Simulation, WhatLeansOnEachOtherGoesWithATrayThatHangs)
{
    __VN_Model *root = chain({0, 40, 0}, 1, 30, float(-M_PI / 2), 0.5f),
               *tray = cube("tray", {2, 30, 30}, {31, 0, 0}, root->son),
               *box = body(cube("box", {4, 4, 4}, {0, 12, 0}));
    tray->phyProps = VN_dynamatterAllocate();
    tray->phyProps->density = 20;
    // The tray was added after the chain was made, so the chain's data about its bodies must be
    // brought up to date before the run.
    VN_dynachnGeometryUpdate(root);
    // Over the 29 frames that are compared, the root moves by 0.52. A box that is held in its
    // place would fall behind by this much, five times the tolerance.
    moveFromFrame5(root, VN_FCV_MODEL_TRANSLATION_X, 0, 0.018f);
    std::vector<__VN_Model *> all = {box};
    for (const float side : {-1.0f, 1.0f}) {
        __VN_Model *plank = cube("plank", {10, 1, 3}, {4.6f * side, 13.7f, 0});
        // The planks lean against the box from both sides, one turned each way.
        plank->vrot = {0, 0, -0.6f * side};
        VN_modelUpdateSonState(/*father=*/nullptr, plank, VN_MODEL_ALONE);
        all.push_back(body(plank));
    }
    for (__VN_Model *each : all) {
        stopBy(each, tray, VN_OBSTACLE_BOX);
        for (__VN_Model *other : all)
            if (other != each)
                stopBy(each, other, VN_OBSTACLE_BOX);
    }

    simulate(39);
    at(10);
    const float from = box->gtrs.x - tray->gtrs.x;
    at(39);
    EXPECT_NEAR(from, box->gtrs.x - tray->gtrs.x, 0.1f);
}

TEST_F(Simulation, ABoxHoldsOnASlopeOrSlidesByItsFriction)
{
    const float slope = 0.5f; // the tangent is 0.546
    __VN_Model *ground = floor(slope);
    // A point on the slope, raised by 1 at a right angle to it, which is half the height of the
    // box. So a box at this place lies on the ground without a gap.
    const auto positionOf = [=](float along, float across) {
        return VN_Vector{along * std::cos(slope) - std::sin(slope), along * std::sin(slope) + std::cos(slope),
                         across};
    };
    std::vector<__VN_Model *> boxes;
    // The tangent of the slope lies between the two values: 0.6 holds the first box, 0.5 lets the
    // second one go. Once it slides, the lower friction of 0.3 counts.
    for (const float stick : {0.6f, 0.5f}) {
        __VN_Model *box = cube("box", {4, 2, 4}, positionOf(30, float(10 * boxes.size())));
        box->vrot = {0, 0, slope};
        VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
        boxes.push_back(body(box));
        box->phyProps->mu_s = stick;
        box->phyProps->mu_k = 0.3f;
        stopBy(box, ground, VN_OBSTACLE_PLANE);
    }

    simulate(20);
    at(20);
    EXPECT_TRUE(near(positionOf(30, 0), boxes[0]->gtrs, 0.05f));
    // The pull along the slope less the friction gives 910 * (0.479 - 0.263) = 197 a second
    // squared, and so 43.7 in 20 frames.
    const float time = 20 / 30.0f,
                distance = gravity * (std::sin(slope) - 0.3f * std::cos(slope)) * time * time / 2;
    EXPECT_TRUE(near(positionOf(30 - distance, 10), boxes[1]->gtrs, distance * 0.03f));
}

// Rounding moves a resting box up and down, which must not count as a jump. The friction of 0.9 is the tangent of 42
// degrees.
TEST_F(Simulation, ABoxAtRestStaysOnEverySlopeThatHoldsIt)
{
    struct Case {
        int degrees;
        __VN_Model *box;
        VN_Vector position;
    };
    std::vector<Case> cases;
    // The slopes go from 5 to 41 degrees in steps of one, and then to 43. The slope of 42 is left
    // out, as it is the limit itself, where rounding would decide.
    for (int degrees = 5; degrees <= 43; degrees += degrees == 41 ? 2 : 1) {
        const float slope = float(degrees) * float(M_PI) / 180;
        const VN_Vector position = {-std::sin(slope), std::cos(slope), 0};
        __VN_Model *box = cube("box", {2, 2, 2}, position);
        box->vrot = {0, 0, slope};
        VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
        cases.push_back({degrees, body(box), position});
        // Each box has a floor of its own with the same slope. Boxes and floors cross each other,
        // but a box is stopped by no floor but the one it is linked to.
        stopBy(box, floor(slope), VN_OBSTACLE_PLANE);
    }
    simulate(45);
    at(45);
    // Both directions are tested: below 42 degrees the box must not move, and above it must.
    for (const auto &[degrees, box, position] : cases)
        EXPECT_EQ(degrees < 42, length(box->gtrs - position) < 0.05f)
            << degrees << ": " << length(box->gtrs - position);
}

// Friction stops a box on a slope as far as it exceeds the pull of its weight, whether the box turns or not. In a pile,
// each box rests on a moving one, and is tested against the ground last.
TEST_F(Simulation, WhatSlidesComesToRest)
{
    const float speed = 60, friction = 0.5f;
    const struct {
        const char *what;
        float slope;
        int boxes;
        float spin; // in degrees a second
        float distance;
        float tolerance;
    } cases[] = {
        {"a box", -0.2f, 1, 0, speed * speed / (2 * gravity * (friction * cosf(0.2f) - sinf(0.2f))), 0.3f},
        {"one that turns", -0.2f, 1, 200, 7, 1},
        {"a pile", 0, 3, 0, 4, 2},
    };
    for (const auto &[what, slope, count, spin, distance, tolerance] : cases) {
        SCOPED_TRACE(what);
        const VN_Vector along = {cosf(slope), sinf(slope), 0}, up = {-sinf(slope), cosf(slope), 0};
        __VN_Model *ground = floor(slope);
        std::vector<__VN_Model *> boxes;
        for (int i = 0; i < count; ++i) {
            __VN_Model *box = cube("box", {4, 1, 4}, up * (0.5f + float(i)));
            box->vrot = {0, 0, slope};
            VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
            boxes.push_back(body(box));
            box->phyProps->mu_s = box->phyProps->mu_k = friction;
            // The speed is meant along the slope, so it is split between X and Y. With X alone,
            // the box would start by leaving the ground or pressing into it.
            approach(box, VN_FCV_MODEL_TRANSLATION_X, box->trans.x, speed * along.x);
            approach(box, VN_FCV_MODEL_TRANSLATION_Y, box->trans.y, speed * along.y);
            approach(box, VN_FCV_MODEL_ROTATION_Y, 0, spin);
        }
        for (__VN_Model *box : boxes) {
            for (__VN_Model *other : boxes)
                if (other != box)
                    stopBy(box, other, VN_OBSTACLE_BOX);
            stopBy(box, ground, VN_OBSTACLE_PLANE);
        }

        simulate(40);
        std::vector<VN_Vector> positions;
        at(30);
        for (const __VN_Model *box : boxes)
            positions.push_back(box->gtrs);
        at(40);
        for (size_t i = 0; i < boxes.size(); ++i) {
            // Between frames 30 and 40 nothing may move any more. The distance alone would also
            // pass for a box that happens to be there while it slides.
            EXPECT_TRUE(near(positions[i], boxes[i]->gtrs, 0.01f)) << i;
            EXPECT_NEAR(distance, dot(boxes[i]->gtrs, along), tolerance) << i;
            boxes[i]->chnVars->freeze = 1;
        }
    }
}

// "Repetitive Duplication" puts the copies of a body into a group, in which they stay bodies of their own.
TEST_F(Simulation, APileOfBoxesStandsStill)
{
    __VN_Model *ground = floor(), *group = solid("group", VN_MODELTYPE_NULL, nullptr, {3, -2, 5});
    // The turned and shifted group makes the local coordinates of its boxes differ from those in
    // the world. A simulation that mixed them up would throw this pile over.
    group->vrot = {0.3f, 0.5f, -0.4f};
    VN_modelUpdateSonState(/*father=*/nullptr, group, VN_MODEL_ALONE);
    const auto nodeOf = [this](__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); };
    const auto positionOf = [](int i) {
        // Two piles of five, 20 apart along Z. Every second box is 0.1 to the side, so that the
        // edges don't coincide.
        return VN_Vector{0.1f * float(i % 2), 1 + 2 * float(i % 5), i < 5 ? 0.0f : 20.0f};
    };
    std::vector<__VN_Model *> boxes;
    for (int i = 0; i < 10; ++i)
        boxes.push_back(body(cube("box", {2, 2, 2}, positionOf(i))));
    // The second pile moves into the group. Its expected places stay those in the world, as if it
    // had no father.
    for (int i = 5; i < 10; ++i)
        VN_modelCreateParent(nodeOf(group), nodeOf(boxes[size_t(i)]), VN_KEEP_SELECTION);
    heap(boxes, ground, VN_OBSTACLE_PLANE);

    simulate(90);
    at(90);
    for (int i = 0; i < 10; ++i)
        EXPECT_TRUE(near(positionOf(i), boxes[size_t(i)]->gtrs, 0.05f)) << i;
}

// The ground must bear the weight of both boxes.
TEST_F(Simulation, AHeavyBoxThatFallsOnALightOneStandsOnIt)
{
    __VN_Model *ground = floor(), *light = body(cube("light", {4, 4, 4}, {0, 2, 0})),
               *heavy = body(cube("heavy", {4, 4, 4}, {0, 10, 0}));
    // The density is set as a multiple of that of the light box, so the ground has to bear 21
    // times the weight of the light box. The light one must hold this load from the hit onwards,
    // in each frame, without being pressed into the ground.
    heavy->phyProps->density = 20 * light->phyProps->density;
    for (__VN_Model *each : {light, heavy}) {
        stopBy(each, ground, VN_OBSTACLE_PLANE);
        stopBy(each, each == light ? heavy : light, VN_OBSTACLE_BOX);
    }

    simulate(90);
    for (int frame = 0; frame <= 90; ++frame) {
        at(frame);
        EXPECT_TRUE(near({0, 2, 0}, light->gtrs, 0.1f)) << frame;
    }
    EXPECT_TRUE(near({0, 6, 0}, heavy->gtrs, 0.05f));
}

// Only the foot of the table touches the ground, although the bounding sphere of the plate reaches into the ground.
TEST_F(Simulation, ATableWithOneFootIsLiftedOutOfTheGround)
{
    __VN_Model *ground = cube("ground", {60, 4, 60}, {0, -2, 0}),
               *foot = cube("foot", {3, 3, 3}, {0, 1.2f, 0}),
               *plate = cube("plate", {8, 0.5f, 8}, {0, 1.75f, 0}, foot);
    plate->phyProps = VN_dynamatterAllocate();
    stopBy(body(foot), ground, VN_OBSTACLE_BOX);

    simulate(60);
    for (const int frame : {40, 50, 60}) {
        at(frame);
        EXPECT_TRUE(near({0, 1.5f, 0}, foot->gtrs, 0.03f)) << frame;
    }
}

// Each brick lies on two others, which hold it together.
TEST_F(Simulation, AWallOfBricksStandsStill)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> bricks;
    // The rows have 4, 3, 2 and 1 bricks, each shifted by half a brick against the one below, and
    // 1 + 2 * row puts them on top of each other.
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 4 - row; ++i)
            bricks.push_back(
                body(cube("brick", {2, 2, 4}, {0, 1 + 2 * float(row), 4 * float(i) + 2 * float(row)})));
    for (__VN_Model *brick : bricks) {
        stopBy(brick, ground, VN_OBSTACLE_PLANE);
        for (__VN_Model *other : bricks)
            if (other != brick)
                stopBy(brick, other, VN_OBSTACLE_BOX);
    }

    // The places of the start are the expected ones: the bricks are set without gaps, so a stable
    // wall keeps them.
    std::vector<VN_Vector> positions;
    for (const __VN_Model *brick : bricks)
        positions.push_back(brick->gtrs);
    simulate(60);
    at(60);
    for (size_t i = 0; i < bricks.size(); ++i)
        EXPECT_TRUE(near(positions[i], bricks[i]->gtrs, 0.05f)) << i;
}

// A ball hits the first domino near its top, and each domino knocks over the next. This must work in metres as in
// centimetres.
TEST_F(Simulation, DominoesFallInARow)
{
    __VN_Model *ground = floor();
    const struct {
        float friction, gap, unit;
        float upright; // the limit; close dominoes lean on each other
    } cases[] = {{0.9f, 3, 1, 0.5f},
                 {0.3f, 3, 1, 0.5f},
                 {0.9f, 2, 1, 0.8f},
                 {0.9f, 2, 0.01f, 0.8f},
                 {0.9f, 4, 0.01f, 0.5f}};
    for (const auto &[friction, gap, unit, upright] : cases) {
        SCOPED_TRACE(testing::Message() << "friction " << friction << ", gap " << gap << ", unit " << unit);
        std::vector<__VN_Model *> slabs;
        for (int i = 0; i < 6; ++i) {
            // The distance between two centres is the gap plus the thickness of 1. A slab is 8
            // high, so it reaches the next one in each of the cases.
            const VN_Vector size = {1, 8, 4}, position = {(1 + gap) * float(i), 4, 0};
            slabs.push_back(body(cube("slab", size * unit, position * unit)));
            slabs.back()->phyProps->mu_s = friction;
            slabs.back()->phyProps->mu_k = friction / 3;
        }
        // Gravity keeps its value from one case to the next, so it is set in each of them. Sizes,
        // speeds and gravity all shrink with the unit, and the fall must then take the same time:
        // for a unit of 0.01, gravity is 9.1.
        const VN_Vector pull = {1, -gravity * unit, 1};
        VN_modelSetScaling(VN_dynaConstraintGet(VN_DYNCONS_DEF_GRAVITY, /*select=*/0), &pull, VN_WHOLE_BRANCH,
                           VN_POINTS_FOLLOW);
        __VN_Model *hit = ball("ball", unit, VN_Vector{-6, 7, 0} * unit);
        // The ball replaces its X of -6 by the animation. When the run starts, it is 1 in front of
        // the first slab and moves by 2 per frame, in units of the case.
        approach(hit, VN_FCV_MODEL_TRANSLATION_X, -2.5f * unit, 60 * unit);
        std::vector<__VN_Model *> all = slabs;
        all.push_back(hit);
        for (__VN_Model *each : all) {
            stopBy(each, ground, VN_OBSTACLE_PLANE);
            for (__VN_Model *other : all)
                if (other != each)
                    stopBy(each, other, other == hit ? VN_OBSTACLE_SPHERE : VN_OBSTACLE_BOX);
        }

        simulate(40);
        at(40);
        for (size_t i = 0; i < slabs.size(); ++i) {
            // The cosine of the tilt. A limit of 0.5 asks for more than 60 degrees, and 0.8 for
            // more than 37.
            EXPECT_LT(slabs[i]->grot[1][1], upright) << "slab " << i << " stands";
            // A slab that only falls lowers its centre from 4. A higher one was thrown up by the
            // contacts.
            EXPECT_LT(slabs[i]->gtrs.y, 4 * unit) << "slab " << i << " leapt";
        }
        for (__VN_Model *each : all)
            each->chnVars->freeze = 1;
    }
}

TEST_F(Simulation, AChainThatFallsLiesOnTheFloor)
{
    __VN_Model *root = chain({0, 12, 0}, 5, 4, 0.4f, 1);
    // The root is let go, so the whole chain falls instead of hanging.
    root->chnVars->posLock = 0;
    __VN_Model *ground = floor();
    std::vector<const __VN_Model *> joints;
    // nextJnt leads from joint to joint, and each bone needs its own link to the floor.
    for (__VN_Model *joint = root->son; joint; joint = joint->nextJnt) {
        joint->phyProps->contactKind = VN_CONTACTKIND_BOX;
        stopBy(joint, ground, VN_OBSTACLE_PLANE);
        joints.push_back(joint);
    }

    simulate(120);
    std::vector<float> heights;
    std::vector<VN_Vector> positions(joints.size());
    for (int frame = 60; frame <= 120; ++frame) {
        at(frame);
        for (size_t i = 0; i < joints.size(); ++i) {
            if (frame == 60)
                heights.push_back(joints[i]->gtrs.y);
            else
                EXPECT_TRUE(near(positions[i], joints[i]->gtrs, 0.003f))
                    << i << " trembles in frame " << frame;
            // Each frame is compared with the one before, which finds trembling. A slow sinking
            // would pass this, since 60 steps of 0.003 add up to 0.18; hence the heights of frame
            // 60 are kept and compared at the end.
            positions[i] = joints[i]->gtrs;
        }
    }
    for (size_t i = 0; i < joints.size(); ++i) {
        EXPECT_NEAR(0.5f, joints[i]->gtrs.y, 0.1f) << i; // half the thickness of a bone
        EXPECT_NEAR(heights[i], joints[i]->gtrs.y, 0.02f) << i;
    }
}

// Each bone of the chain is braked like a box.
TEST_F(Simulation, AChainThatIsPushedStops)
{
    // The bones are 1 thick and lie at 0.5, so the chain rests on the floor from the start. It is
    // pushed along Z, across its bones, and all of them have to be braked.
    __VN_Model *root = chain({0, 0.5f, 0}, 5, 6, 0, 3);
    root->chnVars->posLock = 0;
    __VN_Model *ground = floor();
    for (__VN_Model *joint = root->son; joint; joint = joint->nextJnt) {
        joint->phyProps->contactKind = VN_CONTACTKIND_BOX;
        stopBy(joint, ground, VN_OBSTACLE_PLANE);
    }
    approach(root, VN_FCV_MODEL_TRANSLATION_Z, 0, 60);

    simulate(60);
    at(30);
    const VN_Vector position = root->lastJnt->gtrs;
    EXPECT_NEAR(6, position.z, 1);
    at(60);
    // Having come to a stop by frame 30, the last joint must be in the same place 30 frames later.
    EXPECT_TRUE(near(position, root->lastJnt->gtrs));
}

TEST_F(Simulation, ABoneIsStoppedByWhicheverPartMeetsABall)
{
    __VN_Model *root = chain({0, 40, 0}, 1, 20, 0, 1), *bone = root->son;
    // The second part reaches down to 40 - 6 - 2 = 32, and the top of the ball is at 28.5 + 3 =
    // 31.5. The gap of 0.5 at a distance of 18 from the joint gives the expected angle. The first
    // part is far from the ball, so a test of this part alone would let the bone fall on.
    for (const VN_Vector &position : {VN_Vector{6, 0, 0}, VN_Vector{18, -6, 0}})
        cube("part", {4, 4, 4}, position, bone)->phyProps = VN_dynamatterAllocate();
    VN_dynachnGeometryUpdate(root);
    stopBy(bone, solid("ball", VN_MODELTYPE_MESH, VN_meshSphere(3, 24, 24), {18, 28.5f, 0}),
           VN_OBSTACLE_SPHERE);
    simulate(60);
    at(60);
    EXPECT_NEAR(-0.5f / 18, bone->vrot.z, 0.02f) << "half a unit below, under the second part";
}

TEST_F(Simulation, ChainsThatHangInEachOtherAreNotThrownApart)
{
    const float down = float(-M_PI / 2);
    // The chains are 0.2 apart, less than the thickness of their bones, so they overlap deeply
    // along their whole length.
    __VN_Model *one = chain({0, 50, 0}, 2, 10, down, 0.5f), *other = chain({0.2f, 50, 0}, 2, 10, down, 0.5f);
    const auto stop = [](__VN_Model *chain, __VN_Model *by) {
        for (__VN_Model *joint = chain->son; joint; joint = joint->nextJnt) {
            joint->phyProps->contactKind = VN_CONTACTKIND_BOX;
            for (__VN_Model *obstacle = by->son; obstacle; obstacle = obstacle->nextJnt)
                stopBy(joint, obstacle, VN_OBSTACLE_BOX);
        }
    };
    stop(one, other);
    stop(other, one);
    // One frame is enough: a contact that removes the whole overlap at once would show here as a
    // leap.
    simulate(1);
    at(1);
    // The tip of the last bone, 10 beyond its joint. Two bones of 10 below the root at 50 put it
    // at 30.
    EXPECT_TRUE(near({0, 30, 0}, vn_pointToWorld(one->lastJnt, {10, 0, 0}), 0.5f));
}

// Between two frames, a body has the rotation halfway between theirs, whatever the angles. Its keys have the speed and
// the acceleration of its origin, which is a corner here. Quick stretches use them.
TEST_F(Simulation, BetweenFramesABodyTumblesOn)
{
    // The box spans from its origin to {1, 2, 3}, so the origin is the corner and moves around the
    // centre of mass as the box tumbles.
    __VN_Model *box = body(solid("box", VN_MODELTYPE_MESH, VN_meshCube({1, 2, 3}, {}), {}));
    for (int axis = 0; axis < 3; ++axis)
        approach(box, VN_FCV_MODEL_ROTATION_X + axis, 70.0f * float(axis), 600);
    simulate(60);
    const auto axisAt = [&](float frame) {
        VN_sceneUpdate((5 + frame) / 30);
        return VN_Vector{box->grot[0][0], box->grot[0][1], box->grot[0][2]};
    };
    for (int frame = 0; frame < 60; ++frame) {
        // The sum of two directions of equal length points halfway between them. The box turns by
        // 20 degrees per frame about each axis, so plain interpolation of the three angles would
        // leave this middle; the limit of 0.9995 allows 1.8 degrees.
        const VN_Vector sum = axisAt(float(frame)) + axisAt(float(frame) + 1);
        EXPECT_GT(dot(axisAt(float(frame) + 0.5f), sum), 0.9995f * length(sum)) << frame;
    }

    fcurve *places[3];
    VN_getFcvTriplet(vn_elementOf(box), &places[0], &places[1], &places[2], VN_RELGR_TRANSFO,
                     VN_ATTR_MODEL_TRANSLATION);
    for (const fcurve *place : places)
        for (int i = 2; i < 50; ++i) {
            const VN_Fcvkey &before = place->keys[i - 1], &now = place->keys[i], &after = place->keys[i + 1];
            // The frames before and after are 2/30 of a second apart, so a difference times 15 is
            // a rate per second. In these keys rightSlope holds the speed, and leftSlope the
            // acceleration, which is compared with the change of the speed.
            EXPECT_NEAR((after.value - before.value) * 15, now.rightSlope, 2) << i;
            EXPECT_NEAR((after.rightSlope - before.rightSlope) * 15, now.leftSlope, 20) << i;
        }
}

// Each run must give the same result, also after a save, when the bodies are evaluated in another order
TEST_F(Simulation, EveryRunEndsInTheSamePlaces)
{
    // The lower body sees the upper one as a sphere, and is itself a box for it.
    __VN_Model *low = body(cube("low", {2, 2, 2}, {0, 1, 0})),
               *high = body(cube("high", {2, 2, 2}, {0, 3, 0}));
    stopBy(low, floor(), VN_OBSTACLE_PLANE);
    stopBy(low, high, VN_OBSTACLE_SPHERE);
    stopBy(high, low, VN_OBSTACLE_BOX);
    high->phyProps->contactKind = VN_CONTACTKIND_BOX;

    const auto run = [=](const std::vector<__VN_Model *> &order) {
        // Each run starts from the same places and angles, which must be restored by hand, since
        // the steps below move the models directly.
        low->trans = {0, 1.2f, 0};
        high->trans = {0.4f, 4.2f, 0};
        for (__VN_Model *each : order) {
            each->vrot = {};
            VN_modelUpdateSonState(/*father=*/nullptr, each, VN_MODEL_ALONE);
        }
        // Whatever the stabilizing remembers from the last run has to be set up anew before the
        // first step, or the runs would influence each other.
        vn_prepareStabilizing(5);
        for (int frame = 0; frame < 10; ++frame)
            vn_simulateTogether(order, 1.0 / VN_frameRate);
        return std::pair(low->gtrs, high->gtrs);
    };
    const auto first = run({low, high});
    // The first repetition has the same order as the reference, and finds anything left over from
    // a run. The second one swaps the bodies, and finds a dependence on their order. A tolerance
    // of 0 asks for equal numbers.
    for (const auto &order : {std::vector{low, high}, std::vector{high, low}}) {
        const auto again = run(order);
        EXPECT_TRUE(near(first.first, again.first, 0));
        EXPECT_TRUE(near(first.second, again.second, 0));
    }
}

// A thrown ball is stretched by its motion. The simulation must measure its original shape, or each run would begin
// with the shape that the last one has left.
TEST_F(Simulation, BodiesAreMeasuredBeforeTheyStretch)
{
    __VN_Model *runner = ball("runner", 1.5f, {0, 5, 0}),
               *block = body(cube("block", {1, 4, 1}, {9, 3, 0.2f}));
    const int index = vn_elementOf(runner)->index;
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, chapter(VN_CHAP_MODELS), chapter(VN_CHAP_MODELS), index,
                                     index, VN_REL_QUICK_STRETCH, /*rule=*/1, /*position=*/0,
                                     VN_QuickStretchCreateData(/*source=*/nullptr),
                                     /*active=*/1);
    // The settings belong to the relation made above, so they can only be fetched after it exists.
    VN_RelQSData *settings;
    VN_QuickStretchGetElem(runner, /*index=*/nullptr, &settings);
    // Turns on stretching by the speed, so that the fast ball is longer along X while it flies.
    settings->effect[vn_qsEffect(VN_QS_LINEAR_VELOCITY, VN_QS_STRETCHING)].mode = 1;
    approach(runner, VN_FCV_MODEL_TRANSLATION_X, 0, 300);
    stopBy(runner, block, VN_OBSTACLE_BOX);
    stopBy(block, runner, VN_OBSTACLE_SPHERE);

    std::vector<VN_Vector> ends;
    for (int round = 0; round < 2; ++round) {
        simulate(10);
        const float(&inertia)[3][3] = runner->phyProps->inertieCdm;
        // A round body has equal inertia about X and Y. Measured in its stretched shape, the two
        // would differ. The second round would then begin with what the first has left.
        EXPECT_NEAR(inertia[0][0], inertia[1][1], 1e-3f * inertia[0][0]) << "it is round";
        at(10);
        EXPECT_GT(length(block->gtrs - VN_Vector{9, 3, 0.2f}), 1) << "it was hit";
        ends.push_back(block->gtrs);
    }
    EXPECT_TRUE(near(ends[0], ends[1], 0));
}

// After a load, the bodies are in another order.
TEST_F(Simulation, ASavedSceneSimulatesAlike)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> boxes;
    for (int i = 0; i < 6; ++i)
        boxes.push_back(body(cube(("box" + std::to_string((i * 5) % 7)).c_str(), {2, 2, 2},
                                  {0.4f * float(i % 3), 2 + 2.5f * float(i), 0.3f * float(i % 2)})));
    for (__VN_Model *box : boxes) {
        for (__VN_Model *other : boxes)
            if (other != box)
                stopBy(box, other, VN_OBSTACLE_BOX);
        stopBy(box, ground, VN_OBSTACLE_PLANE);
    }
    const auto placesAfter = [&] {
        simulate(30);
        at(30);
        // Names connect the bodies before and after the load, since the loaded models are new
        // objects. Models without chnVars, such as the floor, are no bodies and are left out.
        std::map<std::string, VN_Vector> positions;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (const __VN_Model *model = vn_modelOf(node); model && model->chnVars)
                positions[model->name] = model->gtrs;
        return positions;
    };

    nameScene("pile");
    ASSERT_EQ(1, save(db));
    const auto first = placesAfter();
    takeModels();
    clearScene();
    ASSERT_EQ(1, load(db, "pile.1-0"));
    const auto again = placesAfter();
    // From here on, the number of the old boxes is used and no longer their pointers. Comparing it
    // first also tells whether a body is missing, on which at() below would throw.
    ASSERT_EQ(boxes.size(), again.size());
    for (const auto &[name, position] : first)
        EXPECT_TRUE(near(position, again.at(name), 1e-3f)) << name;
}

TEST_F(Simulation, APendulumSwingsInItsTimeAndComesBackAsHigh)
{
    const float length = 20, down = float(-M_PI / 2);
    __VN_Model *root = chain({0, 50, 0}, 1, length, down + 0.2f, 0);

    // The period of a bone with a thickness of 1 that swings about its end
    const float period =
        2 * float(M_PI) * std::sqrt((length * length / 3 + 1 / 12.0f) / (gravity * length / 2));
    simulate(200);
    float before = 0.2f, highest = 0;
    int swings = 0;
    float last = 0;
    for (int frame = 0; frame <= 200; ++frame) {
        at(frame);
        const float angle = root->son->vrot.z - down;
        if (before > 0 && angle <= 0) { // it passes its lowest point
            ++swings;
            // The moment when the angle was 0, by a straight line between two frames. With 0.03
            // before and -0.01 now, the share is 0.25, and the pass lies a quarter of a frame
            // back.
            last = float(frame) - angle / (angle - before);
        }
        // The last 50 frames hold about two periods, so the greatest angle among them is that of a
        // whole swing. Without friction it must still be the 0.2 of the start.
        if (frame > 150)
            highest = std::max(highest, angle);
        before = angle;
    }
    // The bone starts at its highest point, so the first pass downwards comes after a quarter of a
    // period, and each further one after a whole period. The time of pass n is therefore n - 0.75
    // periods.
    EXPECT_NEAR(period, last / 30 / (float(swings) - 0.75f), period * 0.01f);
    EXPECT_NEAR(0.2f, highest, 0.005f);
}

TEST_F(Simulation, AChainFallsIntoItsHangAndRestsThere)
{
    __VN_Model *root = chain({0, 50, 0}, 4, 5, 0, 1);
    simulate(300);
    at(10);
    // The chain is in motion here, and the distance between its first two joints must still be the
    // length of the bone.
    EXPECT_GT(length(root->son->nextJnt->gtrs - root->son->gtrs), 4.99f);
    at(300);
    // lastJnt is the joint at which the last bone begins, so three bones of 5 lie between it and
    // the root: 50 - 15 = 35.
    EXPECT_TRUE(near({0, 35, 0}, root->lastJnt->gtrs, 0.5f));
    EXPECT_TRUE(near({0, 50, 0}, root->gtrs, 1e-4f));
}

// Without gravity. In the second case, the lighter ball lies a metre from its own origin
TEST_F(Simulation, BodiesThatMeetKeepTheirMomentum)
{
    for (const VN_Vector &middle : {VN_Vector{}, VN_Vector{30, 100, -20}}) {
        __VN_Model *heavy = ball("heavy", 2, {}),
                   *light = ball("light", 1, VN_Vector{15, 0.8f, 0.9f} - middle);
        auto *mesh = static_cast<VN_Mesh *>(light->definition);
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position += middle;
        // The vertices were changed directly, so both the mesh and the model must be told before
        // anything derived from the old shape is used again.
        vn_meshChanged(mesh);
        VN_modelTouchGeometry(light);
        for (__VN_Model *each : {heavy, light}) {
            each->chnVars->gravityActive = 0;
            each->phyProps->elast = 1;
        }
        stopBy(heavy, light, VN_OBSTACLE_SPHERE);
        stopBy(light, heavy, VN_OBSTACLE_SPHERE);
        animate(heavy, VN_FCV_MODEL_TRANSLATION_X, 20); // from 0 to 20 in a second

        simulate(40);
        const auto speedAt = [&](const __VN_Model *model, int frame) {
            // The centre of mass is followed, not the origin: a light ball that spins about its
            // centre carries a distant origin around with it, which would look like speed.
            const auto positionNow = [=] { return vn_pointToWorld(model, model->chnVars->cdm); };
            at(frame);
            const VN_Vector before = positionNow();
            at(frame + 1);
            return (positionNow() - before) * 30;
        };
        const float a = heavy->chnVars->mass, b = light->chnVars->mass;
        // The first speed is taken before the balls meet, the others near the end of the run.
        const VN_Vector first = speedAt(heavy, 0), heavyAfter = speedAt(heavy, 38),
                        lightAfter = speedAt(light, 38);
        EXPECT_TRUE(near(first * a, heavyAfter * a + lightAfter * b, length(first) * a * 0.02f));
        // A light ball hit by a heavier one with full elasticity leaves faster than the heavy one
        // came. The offset of 0.9 along Z makes the hit oblique, so it also gets a part along Z.
        EXPECT_GT(length(lightAfter), length(first));
        EXPECT_GT(lightAfter.z, 1);
        // Without the factor of one half, which would be the same on both sides of the comparison.
        const auto energy = [](float mass, VN_Vector speed) { return mass * dot(speed, speed); };
        EXPECT_LE(energy(a, heavyAfter) + energy(b, lightAfter), energy(a, first) * 1.01f);
        for (__VN_Model *each : {heavy, light})
            each->chnVars->freeze = 1;
    }
}

// A ball bounces off the bounding sphere of a block, while the block's own box doesn't reach the ball. The block must
// still be pushed, whichever of them is simulated first.
TEST_F(Simulation, ABodyThatIsHitFliesThoughItTouchesNothing)
{
    // One name sorts before "block" and the other one after it, which gives both orders.
    for (const char *name : {"a ball", "the ball"}) {
        __VN_Model *hits = ball(name, 2, {-10, 0, 0}), *block = body(cube("block", {4, 4, 4}, {}));
        for (__VN_Model *each : {hits, block})
            each->chnVars->gravityActive = 0;
        // The sphere around the block has a radius of 3.46, so the ball turns back while its
        // surface is still about 1.46 from the side of the block.
        stopBy(hits, block, VN_OBSTACLE_SPHERE);
        stopBy(block, hits, VN_OBSTACLE_SPHERE);
        approach(hits, VN_FCV_MODEL_TRANSLATION_X, -10, 60);

        simulate(30);
        at(20);
        const float from = hits->gtrs.x, blockFrom = block->gtrs.x;
        at(30);
        const float mass = hits->chnVars->mass, blockMass = block->chnVars->mass;
        // The ball brought 60 a second, thus 20 in the 10 frames that are compared. Both ways,
        // weighted with the masses, must add up to the same momentum.
        EXPECT_NEAR(20 * mass, (hits->gtrs.x - from) * mass + (block->gtrs.x - blockFrom) * blockMass,
                    0.2f * mass)
            << name;
        EXPECT_GT(block->gtrs.x - blockFrom, 5) << name;
        for (__VN_Model *each : {hits, block})
            each->chnVars->freeze = 1;
    }
}

// The ball rests with its whole weight on the bounding sphere of the crumb.
TEST_F(Simulation, ABallThatStopsOverACrumbLeavesItThere)
{
    __VN_Model *rolls = ball("ball", 5, {-20, 5, 0}),
               *crumb = body(cube("crumb", {0.5f, 0.5f, 0.5f}, {0, 0.25f, 0.7f})), *ground = floor();
    for (__VN_Model *each : {rolls, crumb})
        stopBy(each, ground, VN_OBSTACLE_PLANE);
    // As a sphere, the crumb of 0.5 has a radius of 0.43, and it lies 0.7 beside the path of the
    // ball.
    stopBy(rolls, crumb, VN_OBSTACLE_SPHERE);
    stopBy(crumb, rolls, VN_OBSTACLE_SPHERE);
    approach(rolls, VN_FCV_MODEL_TRANSLATION_X, -20, 60);

    simulate(40);
    at(40);
    // A ball that rolled on freely would keep 5/7 of its speed and cover 57 in this time, so being
    // near 0 means that the crumb has stopped it.
    EXPECT_NEAR(0, rolls->gtrs.x, 2);
    EXPECT_TRUE(near({0, 0.25f, 0.7f}, crumb->gtrs, 5));
}

TEST_F(Simulation, BodiesTouchWithWhatStandsForThem)
{
    // A slope, whose bounding box is much higher than its lower end: only contacts with its geometry let bodies down to
    // it.
    VN_Mesh *slope = VN_meshAllocate();
    slope->nbVertices = 8;
    slope->vertices = VN_vertexAllocate(8);
    // The bits of i choose the corner: 1 for the side along X, 2 for the top, 4 for the side along
    // Z. The top is at 2 on the left and at 10 on the right. Corner 3, for instance, is {20, 10,
    // -10}.
    for (int i = 0; i < 8; ++i)
        slope->vertices[i].position = {i & 1 ? 20.0f : -20.0f, i & 2 ? (i & 1 ? 10.0f : 2.0f) : 0.0f,
                                       i & 4 ? 10.0f : -10.0f};
    slope->nbPolygons = 6;
    slope->polygons = VN_polygonAllocate(6);
    const int faces[6][4] = {{0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2},
                             {1, 3, 7, 5}, {0, 2, 3, 1}, {4, 5, 7, 6}};
    for (int i = 0; i < 6; ++i)
        VN_polygonInitialize(&slope->polygons[i], 4, faces[i][0], faces[i][1], faces[i][2], faces[i][3]);
    VN_meshUpdate(slope);
    __VN_Model *ground = solid("slope", VN_MODELTYPE_MESH, slope, {});
    // A height of 11 is the top of the bounding box at 10 plus half a body. The bodies fall at X =
    // -15, where the surface itself is at 3, so the two ways of contact can't be confused. 0 marks
    // those that must reach the surface.
    const struct {
        const char *name;
        int own, obstacle;
        float height;
    } cases[] = {
        {"box on plane", VN_CONTACTKIND_BOX, VN_OBSTACLE_PLANE, 11},
        {"box on box", VN_CONTACTKIND_BOX, VN_OBSTACLE_BOX, 11},
        {"box on geometry", VN_CONTACTKIND_BOX, VN_OBSTACLE_GEOMETRY, 0},
        {"sphere on geometry, which counts as its box", VN_CONTACTKIND_SPHERE, VN_OBSTACLE_GEOMETRY, 11},
        {"geometry on box", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_BOX, 11},
        {"geometry on geometry", VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_GEOMETRY, 0},
    };
    std::vector<__VN_Model *> bodies;
    for (const auto &[name, own, obstacle, height] : cases) {
        __VN_Model *each = own == VN_CONTACTKIND_SPHERE ? ball(name, 1, {-15, 14, 0})
                                                        : body(cube(name, {2, 2, 2}, {-15, 14, 0}));
        each->phyProps->contactKind = own;
        // The high friction keeps the bodies from sliding down the slope before they are measured,
        // and without elasticity they don't bounce.
        each->phyProps->mu_s = each->phyProps->mu_k = 5;
        each->phyProps->elast = 0;
        stopBy(each, ground, obstacle);
        bodies.push_back(each);
    }

    simulate(60);
    at(60);
    for (size_t i = 0; i < bodies.size(); ++i) {
        if (cases[i].height > 0) {
            EXPECT_NEAR(cases[i].height, bodies[i]->gtrs.y, 0.1f) << cases[i].name;
            continue;
        }
        // The body rests on the slope, which rises from 2 to 10: its centre is 1 above it, or it touches with an edge
        const VN_Vector out = {-0.196f, 0.981f, 0}, offset = bodies[i]->gtrs - VN_Vector{-20, 2, 0};
        EXPECT_NEAR(1, dot(out, offset), 0.25f) << cases[i].name;
    }
}

// An animated obstacle carries bodies that lie on it, lifts them, and hits those in its way, at any speed and with any
// kind of contact.
TEST_F(Simulation, AnimatedObstaclesCarryLiftAndHit)
{
    struct Case {
        const char *what;
        int kind;
        float speed; // per frame
        __VN_Model *box, *obstacle;
    };
    std::vector<Case> cases;
    for (const char *what : {"cart", "lift", "bat"})
        for (const int kind : {VN_OBSTACLE_PLANE, VN_OBSTACLE_SPHERE, VN_OBSTACLE_BOX, VN_OBSTACLE_GEOMETRY})
            for (const float speed : {0.1f, 1.0f, 3.0f}) {
                // The first letter tells the cases apart: c for the cart, l for the lift and b for
                // the bat.
                const bool hits = *what == 'b';
                if (!hits && kind == VN_OBSTACLE_SPHERE)
                    continue; // nothing can lie on a sphere
                if (hits && kind == VN_OBSTACLE_PLANE)
                    continue; // a plane has no side
                // The number of cases made so far sets the place along Z, 200 apart, so skipped
                // combinations leave no gaps.
                const float z = 200 * float(cases.size());
                Case made = {what, kind, speed, nullptr, nullptr};
                made.box = body(cube("box", {2, 2, 2}, {0, hits ? 0.0f : 2.0f, z}));
                made.box->phyProps->contactKind = VN_CONTACTKIND_BOX;
                // A bat must find its box at the same height, so this one floats. The boxes on a
                // cart or lift need their weight to stay on it.
                made.box->chnVars->gravityActive = !hits;
                made.obstacle = hits ? kind == VN_OBSTACLE_SPHERE
                                           ? solid("bat", VN_MODELTYPE_MESH, VN_meshSphere(1, 16, 16), {})
                                           : cube("bat", {2, 2, 2}, {})
                                     : cube("ground", {60, 2, 60}, {});
                // The bat starts 6 to the left of the box. At 0.1 per frame it gets to -2 at frame
                // 40, where it just touches the box; at 3 per frame it would pass through the box
                // within a step.
                made.obstacle->trans = {hits ? -6.0f : 0.0f, 0, z};
                VN_modelUpdateSonState(/*father=*/nullptr, made.obstacle, VN_MODEL_ALONE);
                moveFromFrame5(made.obstacle,
                               *what == 'l' ? VN_FCV_MODEL_TRANSLATION_Y : VN_FCV_MODEL_TRANSLATION_X,
                               hits ? -6.0f : 0.0f, speed);
                stopBy(made.box, made.obstacle, kind);
                cases.push_back(made);
            }

    simulate(40);
    at(40);
    for (const Case &each : cases) {
        const std::string name =
            std::string(each.what) + " " + std::to_string(each.kind) + " at " + std::to_string(each.speed);
        const VN_Vector offset = each.box->gtrs - each.obstacle->gtrs;
        if (*each.what == 'b') {
            // The box must be in front of the bat. A negative offset would mean that the bat went
            // through it.
            EXPECT_GT(offset.x, 1.5f) << name;
        } else {
            EXPECT_NEAR(2, offset.y, 0.1f) << name;
            // An obstacle that starts suddenly first slides under the box until friction has
            // brought the box to its speed. The allowance grows with the speed: 3.5 at 1 per
            // frame, and 10.5 at 3.
            EXPECT_NEAR(0, offset.x, each.speed < 1 ? 0.05f : 3.5f * each.speed)
                << name; // since the box slides at the start
        }
    }
}

// A turntable turns a box with it, and a seesaw lifts and lowers one. The boxes must not fall off.
TEST_F(Simulation, GroundThatTurnsTakesAlongWhatLiesOnIt)
{
    const float turn = 1.5707963f;
    for (const int kind : {VN_OBSTACLE_PLANE, VN_OBSTACLE_BOX, VN_OBSTACLE_GEOMETRY}) {
        SCOPED_TRACE(kind);
        const float z = 300 * float(kind);
        __VN_Model *table = cube("table", {40, 2, 40}, {0, 0, z}),
                   *round = body(cube("box", {2, 2, 2}, {5, 2, z}));
        // The table makes a quarter turn in the 40 frames, and the seesaw below tilts by 0.2
        // radians, given in degrees since rotation keys are in degrees.
        moveFromFrame5(table, VN_FCV_MODEL_ROTATION_Y, 0, 90 / 40.0f);
        __VN_Model *seesaw = cube("seesaw", {40, 2, 10}, {100, 0, z}),
                   *lifted = body(cube("box", {2, 2, 2}, {110, 2, z}));
        moveFromFrame5(seesaw, VN_FCV_MODEL_ROTATION_Z, 0, 0.2f * 57.29578f / 40);
        for (const auto &[box, ground] : {std::pair{round, table}, {lifted, seesaw}}) {
            box->phyProps->contactKind = VN_CONTACTKIND_BOX;
            stopBy(box, ground, kind);
        }

        simulate(40);
        at(40);
        const VN_Vector offset = round->gtrs - table->gtrs;
        EXPECT_NEAR(2, offset.y, 0.1f);
        EXPECT_NEAR(5, sqrtf(offset.x * offset.x + offset.z * offset.z), 0.5f);
        // A positive turn about Y leads from X towards negative Z, so -Z is the second argument of
        // the angle. The box must have gone round by the quarter turn.
        EXPECT_NEAR(turn, atan2f(-offset.z, offset.x), 0.2f);
        const VN_Vector up = {-sinf(0.2f), cosf(0.2f), 0}, rise = lifted->gtrs - seesaw->gtrs;
        // The tilted direction at a right angle to the seesaw. Along it, the box is 2 from the
        // seesaw's centre: half the thickness of each. Its distance to the axis stays about 10, so
        // it hasn't slid down.
        EXPECT_NEAR(2, dot(up, rise), 0.15f);
        EXPECT_NEAR(10, length(rise), 0.7f);
        for (__VN_Model *box : {round, lifted})
            box->chnVars->freeze = 1;
    }
}

TEST_F(Simulation, APileGoesWithWhatCarriesIt)
{
    const struct {
        int type;
        float speed, slip; // per frame, and how far the pile slides at the start
    } cases[] = {{VN_FCV_MODEL_TRANSLATION_X, 0.1f, 0.05f},
                 {VN_FCV_MODEL_TRANSLATION_X, 1, 1.5f},
                 {VN_FCV_MODEL_TRANSLATION_Y, 0.1f, 0.01f},
                 {VN_FCV_MODEL_TRANSLATION_Y, 1, 0.01f}};
    for (const auto &[type, speed, slip] : cases) {
        __VN_Model *ground = cube("ground", {60, 2, 60}, {});
        moveFromFrame5(ground, type, 0, speed);
        std::vector<__VN_Model *> boxes;
        for (int i = 0; i < 3; ++i)
            boxes.push_back(body(cube("box", {4, 2, 4}, {0, 2 + 2 * float(i), 0})));
        for (__VN_Model *box : boxes) {
            stopBy(box, ground, VN_OBSTACLE_BOX);
            for (__VN_Model *other : boxes)
                if (other != box)
                    stopBy(box, other, VN_OBSTACLE_BOX);
        }

        simulate(40);
        at(40);
        for (int i = 0; i < 3; ++i) {
            const VN_Vector offset = boxes[i]->gtrs - ground->gtrs;
            // The ground's top is 1 above its centre, and each box is 2 high, so their centres are
            // 2, 4 and 6 above the ground, also while it rises.
            EXPECT_NEAR(2 + 2 * i, offset.y, 0.05f) << type << " at " << speed;
            // At 1 per frame sideways the pile may fall behind a little while friction speeds it
            // up, but at the slow speed the boxes must keep their places almost exactly.
            EXPECT_NEAR(0, offset.x, slip) << type << " at " << speed;
            boxes[i]->chnVars->freeze = 1;
        }
    }
}

// A fan only pushes the part of a body that lies in its stream.
TEST_F(Simulation, AFanPushesWithWhatItsStreamHolds)
{
    // The edge lengths of the boxes across the stream: some fit into it, others stick out.
    const float speeds[] = {1, 2, 3.8f, 4, 4.2f, 7, 10};
    std::vector<__VN_Model *> boxes;
    for (const int perFace : {0, 1})
        for (const float size : speeds) {
            const float z = 100 * float(boxes.size());
            __VN_Model *box = body(cube("box", {1, size, size}, {0, 0, z}));
            box->chnVars->gravityActive = 0;
            box->chnVars->windType = perFace ? VN_WIND_ON_POLYGONS : VN_WIND_ON_BODY;
            __VN_Model *fan = VN_dynaConstraintGet(VN_DYNCONS_FAN, /*select=*/0);
            // The near side of the box is at -0.5, 5 in front of the fan, whose stream is 10 long.
            fan->trans = {-5.5f, 0, z};
            fan->scal = {10, 4, 1};
            VN_modelUpdateSonState(/*father=*/nullptr, fan, VN_MODEL_ALONE);
            vn_dynaConstraintLink(box, VN_DYNCONS_FAN, fan, /*obstacleKind=*/0);
            boxes.push_back(box);
        }

    simulate(1);
    at(1);
    for (size_t i = 0; i < boxes.size(); ++i) {
        // The boxes are 1 thick with a mass of 1 per volume. The remainder maps both rounds of
        // boxes to the same sizes.
        const float size = speeds[i % std::size(speeds)], mass = size * size;
        // Halfway to the end of the stream (2 wide)
        const float held = 4 * 0.5f * fminf(size, 2) * fminf(size, 2);
        // One step of 1/30 second moves the box by force / mass / 2 / 900, so the product gives
        // the force back.
        EXPECT_NEAR(held, boxes[i]->gtrs.x * 2 * 900 * mass, held * 0.02f) << size;
    }
}

// Until the body is released, it stays in its place.
TEST_F(Simulation, ABodyThatIsLetGoFallsFromWhereItHung)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {0, 10, 0}));
    box->chnVars->posLock = 1;
    for (const int frame : {1, 20}) {
        // The keys are set at the current frame: attached from frame 1, let go at frame 20.
        // simulate later sets the current frame to 5, within the time in which the box is held.
        VN_frameCurrent = frame;
        VN_savekeyModel(box, VN_FCV_ROOT_ATTACHED, frame == 1, /*link=*/0);
    }
    simulate(40);
    at(10);
    EXPECT_NEAR(10, box->gtrs.y, 0.01f);
    at(15);
    EXPECT_NEAR(10, box->gtrs.y, 0.01f);
    at(20);
    // at(15) is frame 20 of the film, when the box is let go. Five frames later it has fallen for
    // 1/6 second: 910 / 2 / 36 = 12.6.
    EXPECT_NEAR(10 - gravity / 2 / 36, box->gtrs.y, 0.5f);
}

TEST_F(Simulation, WindFansForcesAndNailsActOnBodies)
{
    // Puts an icon of the given type into the scene and links it to the body. Its scaling holds
    // the strength along Y, and is followed by an update, as the icon acts from its place in the
    // world.
    const auto act = [](__VN_Model *on, VN_DynaConsType type, VN_Vector position, VN_Vector scaling) {
        __VN_Model *icon = VN_dynaConstraintGet(type, /*select=*/0);
        icon->trans = position;
        icon->scal = scaling;
        VN_modelUpdateSonState(/*father=*/nullptr, icon, VN_MODEL_ALONE);
        vn_dynaConstraintLink(on, type, icon, /*obstacleKind=*/0);
    };
    std::vector<__VN_Model *> boxes;
    for (int i = 0; i < 5; ++i) {
        boxes.push_back(body(cube("box", {1, 1, 1}, {0, 0, float(10 * i)})));
        boxes.back()->chnVars->gravityActive = 0;
    }
    // A strength of 4 on a mass of 1 gives 4 * 1 * 1 / 2 = 2 after a second. In the same way, the
    // force of 3 further down gives 1.5.
    act(boxes[0], VN_DYNCONS_WIND, {0, 0, 0}, {10, 4, 2});
    act(boxes[1], VN_DYNCONS_FAN, {-5, 0, 10}, {10, 4, 1});
    act(boxes[2], VN_DYNCONS_FAN, {-5, 0, 27}, {10, 4, 1}); // blows past the box
    act(boxes[3], VN_DYNCONS_FORCE, {0, 0, 0}, {1, 3, 1});
    act(boxes[4], VN_DYNCONS_NAIL, {2, 1, 40}, {0, 1, 1});

    // The results for a cube of mass 1 after a second
    simulate(30);
    at(30);
    EXPECT_TRUE(near({2, 0, 0}, boxes[0]->gtrs, 0.02f));
    // The fan's push decreases along its stream, so the result is bounded instead of computed: the
    // box starts halfway, and gets weaker wind as it moves off.
    EXPECT_GT(boxes[1]->gtrs.x, 0.5f);
    EXPECT_LT(boxes[1]->gtrs.x, 1.1f);
    EXPECT_TRUE(near({0, 0, 20}, boxes[2]->gtrs));
    EXPECT_TRUE(near({0, 1.5f, 30}, boxes[3]->gtrs, 0.02f));
    EXPECT_TRUE(near({2, 1, 40}, boxes[4]->gtrs, 0.01f));
}

// Such a chain is the joint's second child, as the bodies of joints are.
TEST_F(Simulation, AChainThatHangsFromAJointSwingsToo)
{
    __VN_Model *arm = chain({}, 2, 5, 0, 1), *hand = chain({5, 0, 0}, 2, 3, 1, 1), *end = hand,
               *cuff = cube("cuff", {1, 1, 1}, {6, 0, 0});
    for (__VN_Model *part : {hand, cuff})
        VN_modelCreateParent(VN_findGlData(list, arm->son->son, VN_GRAF_MODEL),
                             VN_findGlData(list, part, VN_GRAF_MODEL), VN_KEEP_SELECTION);
    ASSERT_EQ(1, vn_dynaConfigurationCheck(cuff));
    while (end->son)
        end = end->son;
    simulate(60);
    at(60);
    // The first bone of 5 and the two of 3 hang below each other: 5 + 3 + 3 = 11. The cuff was 1
    // beyond the second joint and stays there, at 5 + 1 = 6.
    EXPECT_TRUE(near({0, -11, 0}, end->gtrs, 0.2f));
    EXPECT_TRUE(near({0, -6, 0}, cuff->gtrs, 0.2f)) << "a part of the forearm, not a body that falls";
}

TEST_F(Simulation, AnArmHangsDownAlthoughItsHandHasKeys)
{
    const __VN_Model *arm = chain({}, 2, 5, 0, 1);
    __VN_Model *hand = arm->son->son->son;
    // The keys hold the end of the arm above 3. During the run they must not pull, so that the arm
    // hangs with its two bones of 5 straight down.
    moveFromFrame5(hand, VN_FCV_MODEL_TRANSLATION_Y, 3, 0.1f);
    simulate(60);
    at(60);
    EXPECT_TRUE(near({0, -10, 0}, hand->gtrs, 0.2f));
    for (const int frame : {-2, 61}) { // before and after the run
        at(frame);
        // Outside of the run, the keys count again: 3 before it, and more after it.
        EXPECT_GT(hand->gtrs.y, 2) << frame;
    }
}

// The first joint then has no simulated keys.
TEST_F(Simulation, AForearmBelowAFixedOneIsShownAsSimulatedAfterALoad)
{
    __VN_Model *arm = chain({}, 2, 5, 0, 1), *hand = arm->son->son->son;
    // Both locks together fix the first joint, so the forearm alone can fall.
    arm->chnVars->rotLock = arm->chnVars->rotLockZ = 1;
    moveFromFrame5(hand, VN_FCV_MODEL_TRANSLATION_Y, 3, 0.1f);
    simulate(60);
    at(60);
    const VN_Vector hanging = hand->gtrs;
    EXPECT_LT(hanging.y, -2);
    VN_dynamicChainsUpdate();
    // Showing the start first makes sure that the pose of frame 60 is really evaluated anew after
    // the update, and not left over from before.
    for (const int frame : {0, 60})
        at(frame);
    EXPECT_TRUE(near(hanging, hand->gtrs));
}

// A hand holds the ball until the ball is thrown, and hair stays on its head.
TEST_F(Simulation, ConstraintsHoldWhatASimulationDoesntMove)
{
    __VN_Model *hand = cube("hand", {1, 1, 1}, {}), *thrown = ball("ball", 1, {}),
               *hair = chain({}, 2, 5, 0, 1), *image = chain({}, 2, 5, 0, 1);
    moveFromFrame5(hand, VN_FCV_MODEL_TRANSLATION_X, 0, 0.2f);
    moveFromFrame5(hand, VN_FCV_MODEL_ROTATION_Z, 0, 3);
    for (__VN_Model *held : {thrown, hair}) {
        VN_itemSetConstraint(held, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        // The simulation of both is to begin at frame 5. Until a run exists, they still follow the
        // hand, as the first loop checks.
        vn_dynaTransitionKey(held, 5);
    }
    // The paired model shows the mirrored place of the hand, with the opposite sign here. The
    // chain isn't moved by the simulation as a whole, as its root is fixed, so the pair must keep
    // holding it.
    vn_symmetrySetPair(image, hand);
    __VN_Model *lamp = body(cube("lamp", {1, 1, 1}, {})); // attached, and with a fixed rotation
    lamp->chnVars->posLock = lamp->chnVars->rotLock = lamp->chnVars->rotLockZ = 1;
    vn_symmetrySetPair(lamp, hand);
    for (const int frame : {-3, 10}) {
        at(frame);
        EXPECT_TRUE(near(hand->gtrs, thrown->gtrs)) << frame << ", before the run";
        EXPECT_TRUE(near(hand->gtrs, hair->gtrs)) << frame << ", before the run";
    }

    simulate(30);
    for (const int frame : {-3, 10}) {
        // Before the start, the time is 0, and the ball must be at the height of the hand. After
        // 10 frames it has fallen by 50.6.
        const float time = float(std::max(frame, 0)) / 30;
        at(frame);
        EXPECT_NEAR(-gravity * time * time / 2, thrown->gtrs.y, 0.5f) << frame;
        EXPECT_TRUE(near(hand->gtrs, hair->gtrs)) << frame;
        EXPECT_TRUE(near(-hand->gtrs, image->gtrs)) << frame;
        EXPECT_TRUE(near(-hand->gtrs, lamp->gtrs)) << frame;
        EXPECT_NEAR(-hand->vrot.z, lamp->vrot.z, 1e-4f) << frame;
    }
}

// The camera makes the evaluation begin with the ball's place, and the pin looks ahead where its obstacles will be.
TEST_F(Simulation, ABallThatACameraWatchesIsThrownToo)
{
    __VN_Model *thrown = ball("ball", 1, {}), *pin = body(cube("pin", {1, 1, 1}, {90, 0, 0}));
    approach(thrown, VN_FCV_MODEL_TRANSLATION_X, 0, 60);
    stopBy(pin, thrown, VN_OBSTACLE_BOX);
    VN_Camera *camera = VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    VN_itemSetConstraint(camera, VN_GRAF_CAMERA_INTEREST, thrown, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    simulate(30);
    at(10);
    // After 10 frames, the ball has gone 60 / 3 = 20 sideways and 910 / 18 = 50.6 down.
    EXPECT_TRUE(near({20, -gravity / 18, 0}, thrown->gtrs, 0.01f));
    EXPECT_TRUE(near(thrown->gtrs, camera->interest));
}

// What a hand or goal carries is still there in the frame in which it is let go, and keeps the speed.
TEST_F(Simulation, WhatIsHeldIsThrownFromWhereItWasHeld)
{
    __VN_Model *carrier = cube("carrier", {1, 1, 1}, {}), *ball = body(cube("ball", {1, 1, 1}, {}));
    const __VN_Model *root = chain({}, 3, 5, 0, 1);
    __VN_Model *hand = root->son->son->son->son;
    // The carrier passes 12 at the start of the run with 2 per frame towards the origin. 12 is
    // within the reach of the three bones, so the hand can be there too.
    approach(carrier, VN_FCV_MODEL_TRANSLATION_X, 12, -60);
    for (__VN_Model *held : {ball, hand})
        VN_itemSetConstraint(held, VN_GRAF_MODEL, carrier, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    simulate(10);
    at(0);
    EXPECT_TRUE(near({12, 0, 0}, ball->gtrs, 0.01f));
    EXPECT_TRUE(near({12, 0, 0}, hand->gtrs, 0.01f));
    at(6);
    // The ball keeps going at 60 a second without the carrier, and so reaches X = 0 after 6
    // frames. In 0.2 seconds it has fallen 910 * 0.04 / 2 = 910 / 50.
    EXPECT_TRUE(near({0, -gravity / 50, 0}, ball->gtrs, 0.01f));
}

// The ball is older than the nail, and makes the evaluation begin with the chain.
TEST_F(Simulation, ANailHoldsAChainThatIsntSimulatedInTheSameFrame)
{
    const __VN_Model *root = chain({}, 3, 5, 0, 1);
    __VN_Model *wrist = root->son->son->son, *ball = cube("ball", {1, 1, 1}, {}),
               *nail = VN_dynaConstraintGet(VN_DYNCONS_NAIL, /*select=*/0);
    nail->trans = {6, 4, 0};
    // The nail holds the third joint, two bones from the root, whose reach of 10 covers all places
    // of the nail here. No run is made, so the chain has to follow by the evaluation alone.
    ASSERT_TRUE(vn_dynaConstraintLink(wrist, VN_DYNCONS_NAIL, nail, /*obstacleKind=*/0));
    moveFromFrame5(nail, VN_FCV_MODEL_TRANSLATION_Y, 4, -0.5f);
    VN_itemSetConstraint(ball, VN_GRAF_MODEL, wrist->son, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    // The last frame lies before the second one, so the result must not depend on moving forwards
    // in time.
    for (const int frame : {0, 10, 3}) {
        at(frame);
        EXPECT_TRUE(near({6, 4 - 0.5f * float(frame), 0}, wrist->gtrs, 0.01f)) << frame;
        EXPECT_TRUE(near(wrist->son->gtrs, ball->gtrs)) << frame;
    }
}

// The nails are as the menu makes them. Straight chains can't follow them in every direction.
TEST_F(Simulation, ANailHoldsItsJointAndTheRestHangsFromIt)
{
    struct {
        const char *where;
        int number; // of the joint, from 0
        VN_Vector position;
        float height; // of the joint in the end
        __VN_Model *nail = nullptr, *joint = nullptr;
    } cases[] = {{"at the root", 0, {0, 0, 0}, 0},
                 {"at the second joint", 1, {5, 0, 0}, 0},
                 {"at the last joint", 2, {10, 0, 0}, 0},
                 {"out of reach", 1, {80, 0, 0}, 0},
                 {"below the root", 1, {0, -5, 0}, -5},
                 {"beyond two bones", 2, {15, 0, 0}, 0},
                 {"moving", 2, {10, 0, 0}, 0}};
    for (auto &each : cases) {
        __VN_Model *root = chain({0, 0, 20.0f * float(&each - cases)}, 3, 5, 0, 1);
        each.joint = root->son;
        // Goes down from the first joint to the one that the nail shall hold.
        for (int i = 0; i < each.number; ++i)
            each.joint = each.joint->son;
        each.nail = VN_dynaConstraintGet(VN_DYNCONS_NAIL, /*select=*/0);
        each.nail->trans = root->trans + each.position;
        VN_modelUpdateSonState(/*father=*/nullptr, each.nail, VN_MODEL_ALONE);
        ASSERT_TRUE(vn_dynaConstraintLink(each.joint, VN_DYNCONS_NAIL, each.nail, /*obstacleKind=*/0))
            << each.where;
    }
    const auto &moving = std::end(cases)[-1];
    // The nail moves back to the root by 0.2 per frame. A joint that is one frame late would be
    // 0.2 off at frame 10, four times the tolerance.
    moveFromFrame5(moving.nail, VN_FCV_MODEL_TRANSLATION_X, 10, -0.2f);

    simulate(60);
    for (const auto &each : cases) {
        const __VN_Model *end = each.joint;
        while (end->son)
            end = end->son;
        EXPECT_NEAR(each.height, each.joint->gtrs.y, 0.05f) << each.where;
        // Below the nailed joint, 3 - number bones hang straight down. For the last joint this is
        // one bone, 5 below the nail.
        EXPECT_NEAR(each.height - 5 * float(3 - each.number), end->gtrs.y, 0.1f) << each.where;
    }
    // The joint above the one that can't reach its nail, 15 away with two bones of 5. The
    // stretched part must lie still in neighbouring frames.
    const __VN_Model *elbow = std::end(cases)[-2].joint->father;
    for (const int frame : {58, 59}) {
        at(frame);
        EXPECT_NEAR(0, elbow->gtrs.y, 0.05f) << "no trembling";
    }
    at(10);
    EXPECT_TRUE(near(moving.nail->gtrs, moving.joint->gtrs, 0.05f)) << "not a frame behind the nail";
}

// Nails only pull during a run, and the recorded poses don't tell to which side the user wants a knee to bend.
TEST_F(Simulation, ARunIsShownAsRecordedWhateverWasShownBefore)
{
    __VN_Model *root = chain({}, 2, 5, 0.3f, 1), *knee = root->son->son, *end = knee->son;
    const float bend = knee->invKin->prot.z;
    simulate(30);
    at(10);
    const VN_Vector recorded = end->gtrs;
    // The knee has to be bent against its preferred side in the recording. Otherwise the
    // comparisons below would hold even if showing a frame changed the preference.
    ASSERT_LT(knee->vrot.z * bend, 0);

    __VN_Model *nail = VN_dynaConstraintGet(VN_DYNCONS_NAIL, /*select=*/0);
    nail->trans = {4, 4, 0};
    VN_modelUpdateSonState(/*father=*/nullptr, nail, VN_MODEL_ALONE);
    ASSERT_TRUE(vn_dynaConstraintLink(knee, VN_DYNCONS_NAIL, nail, /*obstacleKind=*/0));
    at(-3);
    // The nail, added after the run, changes the pose outside of it, so going back to frame 10 has
    // something to undo.
    EXPECT_FALSE(near(recorded, end->gtrs));
    at(10);
    EXPECT_TRUE(near(recorded, end->gtrs));
    EXPECT_EQ(bend, knee->invKin->prot.z);

    // A frame after the run is shown, and the film begins with the run.
    at(40);
    VN_frameStart = 5;
    VN_dynaSimulationDispose(root, VN_BACK_TO_ANIMATION);
    EXPECT_EQ(bend, knee->invKin->prot.z);
}

TEST_F(Simulation, ClearingBringsTheKeysOfTheUserBack)
{
    const std::vector<int> cases[] = {{1, 5, 20, 60}, {20, 60}};
    std::vector<std::pair<__VN_Model *, fcurve *>> boxes;
    for (const std::vector<int> &frames : cases) {
        __VN_Model *box = body(cube("box", {1, 1, 1}, {}));
        fcurve *height = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_Y, nullptr);
        // The value of each key is its frame, so the box rises by 1 per frame when the run begins.
        // In the first case there are keys before, within and after the run, in the second one
        // none before it.
        for (const int frame : frames)
            VN_fcurveAddKey(height, VN_fkeyFrameCreate(frame, float(frame), /*slope=*/0, /*slopeFlags=*/0,
                                                       VN_INTERP_LINEAR));
        VN_edFcvAdd(height, vn_elementOf(box), chapter(VN_CHAP_MODELS), vn_elementOf(box)->index);
        boxes.emplace_back(box, height);
    }

    simulate(30);
    at(15);
    // The body was thrown upwards by a unit per frame.
    EXPECT_NEAR(5 + 15 - gravity * 0.25f / 2, boxes[0].first->gtrs.y, 0.5f);
    EXPECT_GT(boxes[0].second->nbKeys, 30);

    for (const std::vector<int> &frames : cases) {
        // The address within the array gives the index of the case, and so the box that belongs to
        // it.
        const auto &[box, height] = boxes[&frames - cases];
        VN_dynaSimulationDispose(box, VN_BACK_TO_ANIMATION);
        VN_dynaTransitionCrvDispose(box);
        EXPECT_EQ(VN_ALGO_NONE, box->role);
        ASSERT_EQ(int(frames.size()), height->nbKeys);
        // The keys of the user must be back with their values, also the one at frame 20, in whose
        // place the run had written its own.
        for (size_t i = 0; i < frames.size(); ++i)
            EXPECT_FLOAT_EQ(float(frames[i]), height->keys[i].value);
        EXPECT_EQ(std::string::npos, relations(vn_elementOf(box)).find("800 "));
    }
}

TEST_F(Simulation, ClearingBringsThemBackToCopiesAndAfterALoad)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {})), *copy = body(cube("copy", {1, 1, 1}, {}));
    constexpr int attributes[] = {VN_ATTR_MODEL_TRANSLATION, VN_ATTR_MODEL_ROTATION};
    for (const int attribute : attributes)
        for (int axis = 0; axis < 3; ++axis)
            animate(box, VN_relGetFcvType(attribute) + axis, 7); // this key is at frame 30
    simulate(40);
    // The copy gets its curves after the run, so they contain the recorded keys together with what
    // is needed to bring back those of the user.
    for (const int attribute : attributes)
        VN_tripleFcurveCopy(vn_elementOf(box), vn_elementOf(copy), vn_elementOf(copy)->index, attribute);

    nameScene("thrown");
    ASSERT_EQ(1, save(db));
    takeModels();
    clearScene();
    ASSERT_EQ(1, load(db, "thrown.1-0"));
    vn_eachChain([&](__VN_GrafNode *, __VN_Model *loaded) {
        VN_dynaSimulationDispose(loaded, VN_BACK_TO_ANIMATION);
        for (const int attribute : attributes)
            for (int axis = 0; axis < 3; ++axis) {
                fcurve *curve = VN_fcurveCheckAdd(vn_elementOf(loaded), VN_relGetFcvType(attribute) + axis);
                // Each curve had two keys before the run, the last one with the value 7. The check
                // covers the box and its copy alike.
                EXPECT_EQ(2, curve->nbKeys) << loaded->name;
                EXPECT_FLOAT_EQ(7, vn_fcurveLastKey(curve)->value) << loaded->name;
            }
    });
}

// The user sets a key that ends the simulation, in place of the end of the first run, and moves the body.
TEST_F(Simulation, ASecondRunBeginsAnew)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {1, 2, 3}));
    fcurve *x = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    for (const int frame : {1, 30})
        VN_fcurveAddKey(x, VN_fkeyFrameCreate(frame, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(x, vn_elementOf(box), chapter(VN_CHAP_MODELS), vn_elementOf(box)->index);
    simulate(40);
    at(10);
    VN_frameCurrent = 15;
    // At this frame the simulation now ends instead of at the end of the film.
    vn_simulateSaveKey();

    const auto end = [&] { // nothing is simulated after the end, and the user's last key is still there
        at(40);
        return std::tuple(VN_fkeyFrame(vn_fcurveLastKey(x)), vn_fkeyType(*vn_fcurveLastKey(x)) == VN_KEY_RAW,
                          box->gtrs.y);
    };
    const auto heightAt = [&](int frames) {
        at(frames);
        return box->gtrs.y;
    };
    vn_simulateSegmentLaunch(/*fromStart=*/0); // continues from there
    // The arguments may be evaluated in either order. This doesn't matter, as both sides show the
    // frames that they need themselves.
    EXPECT_EQ(std::tuple(30, false, heightAt(11)), end());

    at(-2);
    VN_frameCurrent = 3;
    const VN_Vector higher = {1, 20, -3};
    // The body is moved before the start, so the second run has to begin from the new place and
    // not from that of the first run.
    VN_modelSetTranslation(box, &higher, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    vn_simulateSegmentLaunch(/*fromStart=*/1);
    EXPECT_EQ(std::tuple(30, false, heightAt(11)), end());
    at(0);
    EXPECT_TRUE(near(higher, box->gtrs));
    // After a third of a second it has fallen by 50.6 from 20.
    EXPECT_NEAR(20 - gravity / 2 / 9, heightAt(10), 3);
}

// The top and the bottom of the board are single polygons.
TEST_F(Simulation, WhatIsInTheSlotOfABoardDoesntTouchIt)
{
    // The slot is 6 wide, from -3 to 3, and open at negative Z. The posts are 4 wide and stand at
    // Z = -4, so they fit into it without touching. The box or sphere around the board would be
    // hit, however.
    const std::vector<VN_Vector> outline = {{-9, 1, 9}, {9, 1, 9},  {9, 1, -9},  {3, 1, -9},
                                            {3, 1, 3},  {-3, 1, 3}, {-3, 1, -9}, {-9, 1, -9}};
    // The bottom has the corners in reverse order, so that it faces down while the top faces up.
    // The loop below adds the 8 sides between the two.
    Faces faces = {outline, {outline.rbegin(), outline.rend()}};
    for (VN_Vector &corner : faces[1])
        corner.y = -1;
    for (size_t i = 0; i < outline.size(); ++i) {
        const VN_Vector a = outline[i], b = outline[(i + 1) % outline.size()], down = {0, 2, 0};
        faces.push_back({b, a, a - down, b - down});
    }

    std::vector<__VN_Model *> falling;
    for (const int kind : {VN_OBSTACLE_GEOMETRY, VN_OBSTACLE_BOX, VN_OBSTACLE_SPHERE}) {
        const float x = 50 * float(kind);
        __VN_Model *post = cube("post", {4, 4, 4}, {x, -5, -4});
        falling.push_back(body(solid("board", VN_MODELTYPE_MESH, meshOfFaces(faces), {x, 0, 0})));
        falling.back()->phyProps->contactKind = VN_CONTACTKIND_GEOMETRY;
        stopBy(falling.back(), post, kind);
    }
    // The same with the roles exchanged: now the block falls through the slot of a board that
    // doesn't move.
    __VN_Model *board = solid("board", VN_MODELTYPE_MESH, meshOfFaces(faces), {-50, -5, 0});
    falling.push_back(body(cube("block", {4, 4, 4}, {-50, 0, -4})));
    stopBy(falling.back(), board, VN_OBSTACLE_GEOMETRY);

    simulate(10);
    at(10);
    // A free fall of 10 frames gives 910 / 18 = 50.6. Any contact on the way would have slowed the
    // body down.
    for (const __VN_Model *each : falling)
        EXPECT_NEAR(-gravity / 18, each->gtrs.y, 0.1f) << each->name << " at " << each->gtrs.x;
}

// The run begins after the end of one body's simulation, but within that of the other.
TEST_F(Simulation, WhatHasEndedIsntSimulatedAgainWhenOthersContinue)
{
    const __VN_Model *first = body(cube("first", {1, 1, 1}, {}));
    __VN_Model *second = body(cube("second", {1, 1, 1}, {9, 0, 0}));
    simulate(40);
    // The second body is taken out of the selection, so the key ends the simulation of the first
    // one alone.
    VN_findGlData(list, second, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    VN_frameCurrent = 10;
    vn_simulateSaveKey(); // ends the first
    vn_simulateSegmentLaunch(/*fromStart=*/1);
    at(30);
    const float height = first->gtrs.y;

    at(20);
    VN_frameCurrent = 25;
    // Continues at frame 25, long after the first body has ended at 10. Its height must stay the
    // same number, whereas a second simulation would let it fall on.
    vn_simulateSegmentLaunch(/*fromStart=*/0);
    at(30);
    EXPECT_EQ(height, first->gtrs.y);
}

// The run sees neither how the ball came to the place of its throw, nor how the root of the chain came there.
TEST_F(Simulation, WhatAnimationMovesKeepsItsSpeedWhenARunContinues)
{
    __VN_Model *thrown = body(cube("thrown", {1, 1, 1}, {})), *root = chain({0, 50, 0}, 3, 5, 0, 0.5f);
    for (__VN_Model *each : {thrown, root})
        approach(each, VN_FCV_MODEL_TRANSLATION_X, 0, 300);
    simulate(30);
    const auto end = [&] {
        at(20);
        return std::pair(thrown->gtrs, root->lastJnt->gtrs);
    };
    const auto [ball, hand] = end();
    // 300 a second for 20 frames: the fall doesn't change the motion along X.
    EXPECT_NEAR(200, ball.x, 0.01f);

    // The body goes back to its animation, so the new run has to take its speed at frame 5 from
    // the curve. The chain keeps its simulation, and its root is moved by keys.
    VN_dynaSimulationDispose(thrown, VN_BACK_TO_ANIMATION);
    VN_frameCurrent = 5;
    vn_simulateSegmentLaunch(/*fromStart=*/0);
    EXPECT_TRUE(near(ball, end().first, 0.01f));
    EXPECT_TRUE(near(hand, end().second, 0.01f));
}

// A run keys the end of the simulation at the end of the film. When the film becomes longer, that end stays.
TEST_F(Simulation, TellsWhyBodiesStopBeforeTheEndOfTheFilm)
{
    body(cube("box", {1, 1, 1}, {0, 500, 0}));
    const auto told = [](const auto &run) {
        testing::internal::CaptureStderr();
        run();
        return testing::internal::GetCapturedStderr();
    };
    // The run ends with the film at frame 15, so nothing has to be told. Later the film has 20
    // more frames, but the end that was keyed at 15 stays, and the message must name it.
    EXPECT_EQ(std::string::npos, told([&] { simulate(10); }).find("end at frame"));
    VN_frameEnd += 20;
    EXPECT_NE(std::string::npos,
              told([] { vn_simulateSegmentLaunch(/*fromStart=*/1); }).find("end at frame 15"));
}

// The next run removes the keys of the former one, so that only the key that the user has set at a later frame is left.
// The start must stay.
TEST_F(Simulation, AKeySetByHandAtALaterFrameLeavesTheStart)
{
    const VN_Vector start = {0, 20, 0};
    __VN_Model *box = body(cube("box", {1, 1, 1}, start));
    box->vrot.y = 0.5f;
    VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
    simulate(30);
    at(20);
    VN_frameCurrent = 25;
    // Rotation keys are in degrees, while vrot is in radians.
    VN_savekeyModel(box, VN_FCV_MODEL_ROTATION_Y, 90, /*link=*/0);
    const VN_Vector aside = {8, box->gtrs.y, 0};
    VN_modelSetTranslation(box, &aside, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    // Sets one key per axis at frame 25, with the components of aside read one after the other.
    for (int axis = 0; axis < 3; ++axis)
        VN_savekeyModel(box, VN_FCV_MODEL_TRANSLATION_X + axis, (&aside.x)[axis], /*link=*/0);

    // The second round begins with the keys that the first has written, and must find the same
    // start.
    for (int round = 0; round < 2; ++round) {
        vn_simulateSegmentLaunch(/*fromStart=*/1);
        at(0);
        EXPECT_TRUE(near(start, box->gtrs)) << round;
        EXPECT_NEAR(0.5f, box->vrot.y, 1e-4f) << round;
        at(10);
        EXPECT_NEAR(20 - gravity / 2 / 9, box->gtrs.y, 0.5f) << round;
    }
    VN_dynaSimulationDispose(box, VN_BACK_TO_ANIMATION);
    at(0);
    EXPECT_TRUE(near(start, box->gtrs)) << "cleared";
    // Frame 25 of the film, where the user has set the key.
    at(20);
    EXPECT_TRUE(near(aside, box->gtrs)) << "the key of the user";
}

TEST_F(Simulation, RunsThoughTheViewsEvaluateNoNewFrames)
{
    const __VN_Model *box = body(cube("box", {1, 1, 1}, {0, 0, 0}));
    // While the evaluation is off, the run has to move the bodies by itself. It is switched on
    // again before at, which depends on it.
    vn_enableEvaluation(0);
    simulate(10);
    vn_enableEvaluation(1);
    at(10);
    EXPECT_NEAR(-gravity / 2 / 9, box->gtrs.y, 0.5f);
}

// Unusual bodies must not lead to infinite or undefined numbers.
TEST_F(Simulation, OddBodiesEndTheRunToo)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> boxes = {
        body(cube("here", {2, 2, 2}, {0, 1, 0})),
        body(cube("in the same place", {2, 2, 2}, {0, 1, 0})),
        body(cube("under the floor", {2, 2, 2}, {9, -30, 0})),
        body(cube("without size", {0, 0, 0}, {20, 5, 0})),
        body(cube("without weight", {2, 2, 2}, {30, 5, 0})),
        body(cube("without end", {1e6f, 1, 1}, {0, 50, 60})),
    };
    // A density of 0 gives a body without mass, by which forces can't be divided. It must still
    // come to rest on the floor, with its centre at 1.
    boxes[4]->phyProps->density = 0;
    for (__VN_Model *box : boxes)
        for (__VN_Model *other : boxes) {
            stopBy(box, ground, VN_OBSTACLE_PLANE);
            if (other != box)
                stopBy(box, other, VN_OBSTACLE_BOX);
        }

    simulate(60);
    at(60);
    // The length is finite only if each component is, so one test per vector is enough.
    for (const __VN_Model *box : boxes)
        EXPECT_TRUE(std::isfinite(length(box->gtrs)) && std::isfinite(length(box->vrot))) << box->name;
    // The first two start in exactly the same place, where no direction leads apart. They must
    // find one and end next to each other, about the width of a box away, without being hurled
    // off.
    EXPECT_GT(length(boxes[0]->gtrs - boxes[1]->gtrs), 1.9f);
    EXPECT_LT(length(boxes[0]->gtrs - boxes[1]->gtrs), 50);
    EXPECT_NEAR(1, boxes[4]->gtrs.y, 0.1f);
}

TEST_F(Simulation, AChainHangsBackWhileItsRootIsCarriedOff)
{
    __VN_Model *root = chain({0, 50, 0}, 3, 4, float(-M_PI / 2), 0.2f);
    const auto positionAt = [](int frame) {
        // The root rests until frame 20, and then follows a parabola until frame 60. The parts fit
        // together: 0.03 * 40 * 40 = 48, and its speed there is 0.06 * 40 = 2.4 per frame. The
        // acceleration of 0.06 per frame squared is 0.06 * 900 = 54 a second squared.
        return frame < 20   ? 0
               : frame < 60 ? 0.03f * float((frame - 20) * (frame - 20))
                            : 48 + 2.4f * float(frame - 60);
    };
    fcurve *x = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    // The keys go beyond the end of the run at frame 205, so the root has a recorded place in each
    // simulated frame.
    for (int frame = 1; frame < 250; ++frame)
        VN_fcurveAddKey(
            x, VN_fkeyFrameCreate(frame, positionAt(frame), /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(x, vn_elementOf(root), chapter(VN_CHAP_MODELS), vn_elementOf(root)->index);

    // The root accelerates by 54 a second squared, and then moves at a constant speed.
    simulate(200);
    const auto hangsBack = [&](int frame) {
        at(frame);
        const VN_Vector hang = root->lastJnt->gtrs - root->gtrs;
        // The tangent of the angle by which the chain lags behind, positive when its end is to the
        // left of the root. In a steady acceleration it is the acceleration divided by gravity: 54
        // / 910 = 0.059.
        return -hang.x / -hang.y;
    };
    EXPECT_NEAR(0, hangsBack(10), 0.01f);
    EXPECT_NEAR(54 / gravity, hangsBack(50), 0.02f);
    EXPECT_NEAR(0, hangsBack(200), 0.01f);
    EXPECT_FLOAT_EQ(positionAt(205), root->gtrs.x);
}

// Spline keys follow the keys beside them, but not those of a simulation.
TEST_F(Simulation, WhatIsAnimatedBeforeAThrowStays)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {}));
    for (const int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_ROTATION_Z}) {
        fcurve *fcv = VN_fcurveAllocate(type, nullptr);
        // The values 1, 9 and 121 are far from a straight line, so the shape of the curve between
        // the keys depends on its neighbours. The key at frame 11 will lie within the run, which
        // starts at 5.
        for (const int frame : {1, 3, 11})
            VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(frame, float(frame * frame), /*slope=*/0,
                                                    /*slopeFlags=*/0, VN_INTERP_SPLINE));
        VN_edFcvAdd(fcv, vn_elementOf(box), chapter(VN_CHAP_MODELS), vn_elementOf(box)->index);
    }
    const auto approach = [&] {
        std::vector<float> positions;
        for (const int frames : {-3, -2, -1, 0}) {
            at(frames);
            positions.insert(positions.end(), {box->gtrs.x, box->vrot.z});
        }
        return positions;
    };
    // Taken before the first run, as the measure for what is shown after it.
    const std::vector<float> animated = approach();
    simulate(30);
    // The first round looks at the poses after a complete run, and then continues from frame 15,
    // so the second one looks at them after that.
    for (const char *runName : {"simulated", "continued"}) {
        const std::vector<float> shown = approach();
        for (size_t i = 0; i < animated.size(); ++i)
            EXPECT_NEAR(animated[i], shown[i], 1e-4f) << i << ", " << runName;
        VN_frameCurrent = 15;
        vn_simulateSegmentLaunch(/*fromStart=*/0);
    }
}

TEST_F(Simulation, BetweenSegmentsABodyFollowsItsAnimation)
{
    __VN_Model *box = body(cube("box", {1, 1, 1}, {}));
    fcurve *x = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    for (const int frame : {1, 100})
        VN_fcurveAddKey(
            x, VN_fkeyFrameCreate(frame, float(frame), /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(x, vn_elementOf(box), chapter(VN_CHAP_MODELS), vn_elementOf(box)->index);
    VN_frameEnd = 100;
    VN_findGlData(list, box, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    for (const int frame : {10, 20, 50, 60}) { // starts and ends of the simulation, in turns
        VN_sceneUpdate(VN_frameToSec(frame));
        VN_frameCurrent = frame;
        // The calls alternate between beginning and ending a segment, so the body is simulated
        // from 10 to 20 and from 50 to 60.
        vn_simulateSaveKey();
    }
    const fcurve *transitions = vn_dynaTransitionCurve(box);
    std::string keys;
    for (int i = 0; i < transitions->nbKeys; ++i)
        keys += std::to_string(VN_fkeyFrame(&transitions->keys[i])) +
                (transitions->keys[i].value > 0 ? "+ " : "- ");
    // A plus stands for simulated. Each segment has a minus key one frame before and one after it,
    // so that the value can't change gradually between the segments.
    EXPECT_EQ("9- 10+ 20+ 21- 49- 50+ 60+ 61- ", keys);

    vn_simulateSegmentLaunch(/*fromStart=*/1);
    const auto heightAt = [&](int frame) {
        VN_sceneUpdate(VN_frameToSec(frame));
        return box->gtrs.y;
    };
    const float fall = gravity / 2 / 9; // the way in ten frames
    EXPECT_NEAR(0, heightAt(10), 1e-4f);
    EXPECT_NEAR(-fall, heightAt(20), 0.5f);
    const float lower = heightAt(50);
    // Between the segments the body keeps the height that it had at the end of the first one,
    // while its keys lead it along X.
    EXPECT_NEAR(lower, heightAt(30), 0.01f); // its height isn't animated otherwise
    // The second segment begins at rest in Y, so it adds another fall of 50.6.
    EXPECT_NEAR(lower - fall, heightAt(60), 3);
    EXPECT_EQ(1, box->chnVars->segmentsDone);
}

TEST_F(Simulation, APinnedBodyTurnsAboutItsFreeAxisAlone)
{
    // A flap hangs from its edge, in a wind across it
    __VN_Model *flap =
        body(solid("flap", VN_MODELTYPE_MESH, VN_meshCube({10, 0.5f, 2}, {0, -0.5f, -2}), {1, 2, 3}));
    // Locks the place and two of the rotations, and leaves the turn about Z free. Without friction
    // in the joint, the flap loses nothing on its way.
    flap->chnVars->posLock = flap->chnVars->rotLock = 1;
    std::fill_n(flap->jntInfo->friction, 3, 0.0f);
    __VN_Model *wind = VN_dynaConstraintGet(VN_DYNCONS_WIND, /*select=*/0);
    wind->vrot = {0, float(M_PI / 2), 0}; // the wind blows along Z
    wind->scal.y = 1000;
    VN_modelUpdateSonState(/*father=*/nullptr, wind, VN_MODEL_ALONE);
    vn_dynaConstraintLink(flap, VN_DYNCONS_WIND, wind, /*obstacleKind=*/0);

    simulate(40);
    float lowest = 0;
    // The strong wind pushes across the hinge, so the fixed angles and the place would show any
    // part of it that got through.
    for (int frame = 1; frame <= 40; ++frame) {
        at(frame);
        lowest = std::min(lowest, flap->vrot.z);
        EXPECT_TRUE(near({1, 2, 3}, flap->gtrs));
        EXPECT_FLOAT_EQ(0, flap->vrot.x);
        EXPECT_FLOAT_EQ(0, flap->vrot.y);
    }
    // The flap starts level at an angle of 0, falls through the vertical, and rises to the same
    // height on the other side, which is at -180 degrees.
    EXPECT_NEAR(-M_PI, lowest, 0.1f); // the flap swings up on the other side
}

// Only edges meet: no corner of one plank lies inside the other.
TEST_F(Simulation, CrossedPlanksLieOnEachOther)
{
    __VN_Model *ground = floor();
    std::vector<__VN_Model *> uppers;
    for (const auto &[own, obstacle] : {std::pair(VN_CONTACTKIND_BOX, VN_OBSTACLE_BOX),
                                        std::pair(VN_CONTACTKIND_GEOMETRY, VN_OBSTACLE_GEOMETRY)}) {
        // The pair with the other kind of contact lies 50 to the side.
        const float side = own == VN_CONTACTKIND_BOX ? 0 : 50;
        __VN_Model *lower = body(cube("lower", {12, 2, 2}, {side, 1, 0})),
                   *upper = body(cube("upper", {2, 2, 12}, {side, 4, 0}));
        for (__VN_Model *plank : {lower, upper}) {
            plank->phyProps->contactKind = own;
            stopBy(plank, ground, VN_OBSTACLE_PLANE);
        }
        stopBy(lower, upper, obstacle);
        stopBy(upper, lower, obstacle);
        uppers.push_back(upper);
    }

    simulate(60);
    at(60);
    for (const __VN_Model *plank : uppers)
        EXPECT_NEAR(3, plank->gtrs.y, 0.1f) << plank->name;
}

// Two equal bodies fall side by side. One lies at its origin, the other more than a metre from it.
TEST_F(Simulation, WhereTheOriginLiesMakesNoDifference)
{
    __VN_Model *ground = floor();
    const VN_Vector far = {100, 30, -60}, half = {1, 0.5f, 1.5f};
    for (const int kind : {VN_CONTACTKIND_SPHERE, VN_CONTACTKIND_BOX, VN_CONTACTKIND_GEOMETRY}) {
        std::vector<__VN_Model *> boxes;
        for (const VN_Vector &middle : {VN_Vector{}, far}) {
            __VN_Model *box = solid("box", VN_MODELTYPE_MESH, VN_meshCube(middle + half, middle - half), {});
            box->vrot = {0.41f, 0.2f, 0.3f};
            VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
            // The position can only be found after the first update, which turns the box: then the
            // place of its middle is known, and the shift brings this middle to a height of 8. The
            // second update applies it.
            box->trans = VN_Vector{0, 8, 0} - vn_pointToWorld(box, middle);
            VN_modelUpdateSonState(/*father=*/nullptr, box, VN_MODEL_ALONE);
            boxes.push_back(body(box));
            box->phyProps->contactKind = kind;
            stopBy(box, ground, VN_OBSTACLE_PLANE);
        }

        // The bodies hit the floor after 3 frames. Later, rounding decides on which edge they tumble, but both must
        // come to rest.
        simulate(90);
        for (const int frame : {3, 6, 90}) {
            at(frame);
            // The middles are compared, which is the point {} of one box and the point far of the
            // other one. The models' positions are more than 100 apart.
            const VN_Vector own = vn_pointToWorld(boxes[0], {}), other = vn_pointToWorld(boxes[1], far);
            // Until shortly after the first hit both must move alike. At the end they may lie up
            // to 1 apart, but at the same height.
            EXPECT_TRUE(near(own, other, frame < 10 ? 0.02f : 1)) << kind << " " << frame;
            EXPECT_NEAR(own.y, other.y, 0.1f) << kind << " " << frame;
        }
    }
}
