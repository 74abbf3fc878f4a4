/*
 * Checks the solver that bends a chain of joints so that its end comes to a goal, and the moves of
 * single joints by hand. Most tests build a chain from the fixture, bend it, call reach, and then
 * compare the miss that it returns, or the places and angles of the joints. One test works on the
 * joints of a limb directly, without models. Some tests change the global VN_glbManip and write
 * the former settings back after their cases, since other tests read the same settings.
 */
#include <gtest/gtest.h>

#include <random>

#include "core/database/reldata.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "tests/kinematics/chain_fixture.h"
#include "tests/near.h"

namespace
{
// A chain of length 10 may thus miss its goal by 0.008. The factor is needed since the size of a
// random root alone varies from 0.2 to 3.
constexpr float PRECISION = 0.0008f; // relative to the length of the chain

// A random chain in a random pose, below a root of random size; one in four is mirrored
struct AnyChain {
    // Members are initialized in the order of their declaration, so spatial has its value when the
    // chain reads it. If it were declared below chain, the chain would be built from an
    // indeterminate value.
    explicit AnyChain(Dice &dice) : spatial(dice.upTo(1)), chain(bonesFrom(dice), spatial)
    {
        const float size = dice.between(0.2f, 3);
        // A negative X mirrors the chain. size itself stays positive, so that the lengths summed
        // below need no sign.
        chain.root()->scal = {dice.upTo(3) ? size : -size, size, size};
        chain.root()->trans = dice.vector(10);
        chain.root()->vrot = dice.vector(3);
        std::vector<VN_Vector> angles;
        // A planar chain bends about Z alone, while each joint of a spatial one gets three angles.
        for (size_t i = 0; i < chain.count(); ++i)
            angles.push_back(spatial ? dice.vector(1.5f) : VN_Vector{0, 0, dice.between(-1.5f, 1.5f)});
        chain.bend(angles);

        for (size_t i = 0; i < chain.count(); ++i) {
            // A bone lies along the X axis of its joint, so the X of the son is the bone's length,
            // and the scaling of the root brings it to world units. A bone of 3 below a root of
            // size 0.5 counts as 1.5.
            const float bone = chain.joint(i)->son->trans.x * size;
            length += bone;
            longest = std::max(longest, bone);
        }
    }

    static std::vector<float> bonesFrom(Dice &dice)
    {
        // From 2 to 10 bones, since upTo can return its limit too.
        std::vector<float> bones(2 + dice.upTo(8));
        for (float &bone : bones)
            bone = dice.between(0.5f, 3);
        return bones;
    }

    VN_Vector start() const { return chain.place(0); }

    bool spatial;
    Chain chain;
    float length = 0, longest = 0;
};

// The vector must not be zero: the division would then give NaN instead of a direction.
VN_Vector unit(VN_Vector v)
{
    return v * (1 / length(v));
}

// A single sum tests three components, because infinity and NaN survive an addition, and opposite
// infinities give NaN.
bool allNumbers(const Chain &chain)
{
    const VN_Vector end = chain.end();
    bool good = std::isfinite(end.x + end.y + end.z);
    for (size_t i = 0; i < chain.count(); ++i) {
        const VN_Vector &angles = chain.joint(i)->vrot;
        good = good && std::isfinite(angles.x + angles.y + angles.z);
    }
    return good;
}
} // namespace

TEST(InverseKinematics, ReachesWhatCanBeReached)
{
    Dice dice(1);
    for (int trial = 0; trial < 5000; ++trial) {
        AnyChain any(dice);
        // If one bone is longer than all others together, the end can't reach places near the start.
        const float hole = std::max(2 * any.longest - any.length, 0.0f) + 0.01f * any.length;
        // For bones of 3, 0.5 and 0.5, the goal lies between 2.04 and 4 from the start: 2 * 3 - 4
        // = 2 is the radius of the hole, and a hundredth of the length is added as a margin. The
        // first two trials use the Z and X axes, the others a random direction.
        const VN_Vector axes[] = {{0, 0, 1}, {1, 0, 0}, unit(dice.vector(1))};
        const VN_Vector goal = any.start() + axes[std::min(trial, 2)] * dice.between(hole, any.length);

        EXPECT_LE(any.chain.reach(goal), PRECISION * any.length)
            << "trial " << trial << ", " << any.chain.count() << " joints, spatial " << any.spatial;
    }
}

TEST(InverseKinematics, FollowsAGoalThatMoves)
{
    Dice dice(2);
    for (int trial = 0; trial < 100; ++trial) {
        AnyChain any(dice);
        // The cross product is at right angles to side, so the two span a circle, and side * cos +
        // up * sin has the length 1 at each angle. The 50 steps go through 4.9 radians, about 281
        // degrees.
        const VN_Vector side = unit(dice.vector(1)), up = unit(cross(side, dice.vector(1)));
        // The goal stays outside the hole and inside the reach. For bones of 3 and 0.5 this gives
        // 2.5 + 1.05 = 3.55, which the limit of 0.95 * 3.5 = 3.325 below cuts off. Three equal
        // bones have no hole, and use 0.3 of their length.
        const float reach = std::max(2 * any.longest - any.length, 0.0f) + 0.3f * any.length;
        for (int step = 0; step < 50; ++step) {
            const float angle = 0.1f * float(step);
            const VN_Vector direction = side * std::cos(angle) + up * std::sin(angle);
            EXPECT_LE(any.chain.reach(any.start() + direction * std::min(reach, 0.95f * any.length)),
                      PRECISION * any.length)
                << "trial " << trial << ", step " << step;
        }
    }
}

// Nothing may jump in an animation: the joints must move about as far as the goal.
TEST(InverseKinematics, JointsMoveAsSmoothlyAsTheGoal)
{
    const VN_Manipulation settings = VN_glbManip;
    for (const size_t count : {2, 3, 5, 8})
        for (const int kind : {0, 1, 2, 3}) {
            // The four kinds are the combinations of planar or spatial with plain or sheared: 0 is
            // planar and plain, 1 spatial and plain, 2 planar and sheared, 3 spatial and sheared.
            const bool spatial = kind % 2, sheared = kind > 1;
            VN_glbManip.scalingMethod = sheared ? VN_SCALING_CLASSICAL : VN_SCALING_DEFAULT;
            Chain chain(std::vector<float>(count, 1), spatial);
            // Unequal scaling of the first joint distorts what is below it as soon as the other
            // joints turn.
            if (sheared)
                chain.joint(0)->scal.y = 1.5f;
            chain.bend(std::vector<VN_Vector>(count, {0, 0, 0.4f}));
            std::vector<VN_Vector> former(count + 1);
            for (int step = 0; step < 400; ++step) {
                // The goal swings through 1.6 radians while its distance changes between 0.3 and
                // 0.9 per joint, so the chain is both folded and nearly stretched on the way. The
                // Z component leads it out of the plane.
                const float angle = 0.004f * float(step), distance = 0.6f + 0.3f * std::sin(3 * angle);
                const VN_Vector goal = VN_Vector{distance * std::cos(angle), distance * std::sin(angle),
                                                 0.3f * distance * std::sin(2 * angle)} *
                                       float(count);
                chain.reach(goal);
                // In the first step there is nothing to compare with, and the jump from the bent
                // pose to the first goal is allowed. Later, a joint may move up to three times as
                // far as the goal did.
                for (size_t i = 1; i < count && step > 0; ++i)
                    ASSERT_LE(length(chain.place(i) - former[i]), 3 * length(goal - former[0]))
                        << count << " joints, spatial " << spatial << ", sheared " << sheared << ", step "
                        << step;
                for (size_t i = 1; i < count; ++i)
                    former[i] = chain.place(i);
                // The first joint stays where it is, so its entry is free to hold the former goal.
                former[0] = goal;
            }
        }
    VN_glbManip = settings;
}

TEST(InverseKinematics, APlantedFootStandsStillUnderMovingHips)
{
    for (const bool spatial : {false, true}) {
        Chain leg({20, 20, 20}, spatial);
        leg.bend({{0, 0, -1}, {0, 0, -0.6f}, {0, 0, 0.5f}});
        const VN_Vector foot = leg.end();
        for (int i = 0; i < 100; ++i) {
            // The hips move by 10 in all, against a leg of 60. The new position must be passed on
            // to the joints before the solver runs, as it starts from their places in the world.
            leg.root()->trans.x += 0.1f;
            VN_modelUpdateSonState(/*father=*/nullptr, leg.root(), VN_WITH_SUBTREE);
            ASSERT_LT(leg.reach(foot), 0.001) << "step " << i;
        }
    }
}

TEST(InverseKinematics, TheKneeOfAStretchedLegIsStill)
{
    Chain leg({0.5f, 0.5f}, /*spatial=*/false);
    leg.bend({{0, 0, 0.3f}, {0, 0, -0.4f}});
    // The goal is 1.2 from the origin, but the bones have a total length of 1, so the leg is
    // straight from here on. When the goal circles, the hip has to follow alone, and the angle of
    // the knee must stay as it is now.
    leg.reach({1.2f, 0, 0});
    const float knee = leg.joint(1)->vrot.z;
    for (int i = 0; i < 60; ++i) {
        const float angle = 0.03f * float(i);
        leg.reach({1.2f * std::cos(angle), 1.2f * std::sin(angle), 0});
        ASSERT_NEAR(knee, leg.joint(1)->vrot.z, 1e-3) << "step " << i;
    }
}

// A render may begin at any frame, so the pose must not depend on earlier frames.
TEST(InverseKinematics, AGoalBendsAChainAlikeWhereverItWasBefore)
{
    for (const bool spatial : {false, true}) {
        Chain chain({4.5f, 4, 3, 2}, spatial);
        chain.bend(std::vector<VN_Vector>(4, {0, 0, 0.06f}));
        const VN_Vector goal = {13, 1, 0};
        std::vector<VN_Vector> first;
        for (const VN_Vector before : {VN_Vector{-9, 30, 0}, {5, 6, 0}}) { // one is out of reach, the other one is near
            chain.reach(before);
            chain.reach(goal);
            // The first pass stores the places of joints 1 to 3, and the second one compares with
            // them: after three entries, first.size() < 3 is false. The goal is 13.04 away and the
            // chain 13.5 long, so the chain is almost stretched, where small differences of the
            // angles move the joints most.
            for (size_t i = 1; i < 4; ++i) {
                const VN_Vector position = chain.place(i);
                if (first.size() < 3)
                    first.push_back(position);
                else
                    EXPECT_LE(length(position - first[i - 1]), 0.001f)
                        << "joint " << i << ", spatial " << spatial;
            }
        }
    }
}

// Joints are tried one after the other, and each trial that leads away from the goal is taken back. The angles are all
// that the models get, so the end must be where these angles put it.
TEST(InverseKinematics, JointsWithLimitsStandWhereTheSolverEnded)
{
    // The standard fixes the sequence of this generator for a given seed, so each trial has the
    // same limits and target in every run.
    std::mt19937 random(4);
    const auto between = [&](float from, float to) {
        return from + (to - from) * float(random() % 1001) / 1000;
    };
    const auto anyVector = [&](float size) {
        return VN_Vector{between(-size, size), between(-size, size), between(-size, size)};
    };
    for (int trial = 0; trial < 200; ++trial) {
        VN_RelRotLimData limits[4] = {};
        LimbJoint joints[4] = {};
        for (int i = 0; i < 4; ++i) {
            for (int axis = 0; axis < 3; ++axis) {
                // Both limits of an axis are switched on together or not at all. The least angle
                // is at most 0 and the greatest at least 0, so the range can't be empty.
                limits[i].minActive[axis] = limits[i].maxActive[axis] = int(random() % 2);
                limits[i].minLimitRad[axis] = between(-1, 0);
                limits[i].maxLimitRad[axis] = between(0, 1);
            }
            joints[i].limits = &limits[i];
            joints[i].length = 1 + i;
            joints[i].bone = {joints[i].length, 0, 0};
            joints[i].angles = anyVector(1);
            // The pose must keep the limits from the beginning, as they are applied once more at
            // the end and must then change nothing.
            limbApplyLimits(joints[i]);
        }
        // The limb refers to the array of joints, so what the solver does to the angles can be
        // read from joints afterwards.
        Limb limb = {joints, /*spatial=*/trial % 2 == 0, {}, {}, VN_IKCNS_NONE, {}, {}};
        limbPoseFromAngles(limb);
        // The target can be up to 10.4 away, and the bones of 1, 2, 3 and 4 reach 10 at most. Some
        // targets are therefore out of reach, so the test asks for no more than that the end
        // doesn't move away.
        const VN_Dvector target = toDouble(anyVector(6));
        const double before = length(target - limb.end);
        limbApproachWithinLimits(limb, target, /*nearEnough=*/0.001);

        // The end that the solver believes in is kept, before the pose is computed anew from the
        // angles alone. A joint whose trial was taken back in the angles but not in the end would
        // show up as a difference.
        const VN_Dvector end = limb.end;
        for (LimbJoint &joint : joints) {
            const VN_Vector angles = joint.angles;
            limbApplyLimits(joint);
            EXPECT_EQ(0, length(angles - joint.angles)) << trial;
        }
        limbPoseFromAngles(limb);
        EXPECT_LT(length(end - limb.end), 1e-5) << trial;
        EXPECT_LE(length(target - limb.end), before + 1e-5) << trial;
    }
}

TEST(InverseKinematics, StretchesTowardsWhatIsTooFar)
{
    Dice dice(3);
    for (int trial = 0; trial < 2000; ++trial) {
        AnyChain any(dice);
        const VN_Vector direction = unit(dice.vector(1));
        // The goal is 1.01 to 100 times as far as the chain is long. The end must lie on the line
        // to the goal, at the full length, which needs all joints straight.
        any.chain.reach(any.start() + direction * any.length * dice.between(1.01f, 100));
        EXPECT_LE(length(any.chain.end() - (any.start() + direction * any.length)), PRECISION * any.length)
            << "trial " << trial << ", " << any.chain.count() << " joints, spatial " << any.spatial;
    }
}

TEST(InverseKinematics, AStretchedLimbIsTwistedAsItPrefers)
{
    Chain arm({2, 1, 2}, /*spatial=*/true);
    // Bones lie along X, so the X angle is the twist about the bone. A straight limb leaves it
    // open, and the preferred value must fill it in. The goal is 9.7 away, the arm 5 long.
    arm.joint(1)->invKin->prot = {0.3f, 0, 0.5f};
    arm.joint(2)->invKin->prot = {-0.2f, 0, 0.5f};
    arm.reach({3, 9, -2});
    EXPECT_NEAR(0.3f, arm.joint(1)->vrot.x, 1e-5);
    EXPECT_NEAR(-0.2f, arm.joint(2)->vrot.x, 1e-5);
}

TEST(InverseKinematics, NothingMakesAnythingButNumbers)
{
    const VN_Manipulation settings = VN_glbManip;
    Dice dice(4);
    for (int trial = 0; trial < 2000; ++trial) {
        VN_glbManip.scalingMethod = trial % 2 ? VN_SCALING_CLASSICAL : VN_SCALING_DEFAULT;
        AnyChain any(dice);
        __VN_Model *joint = any.chain.joint(dice.upTo(int(any.chain.count()) - 1));
        // The cases are a bone without length, a joint that shrinks all below it to a point, a
        // joint that flips two axes, a missing preferred bend, and scalings that differ by a
        // factor of 1e30.
        switch (dice.upTo(4)) {
        case 0:
            joint->son->trans = {};
            break;
        case 1:
            joint->scal = {};
            break;
        case 2:
            joint->scal = {-1, 1, -1};
            break;
        case 3:
            joint->invKin->prot = {};
            break;
        case 4:
            joint->scal = {1e15f, 1, 1e-15f};
            break;
        }
        VN_modelUpdateSonState(/*father=*/nullptr, any.chain.root(), VN_WITH_SUBTREE);

        // Close to the largest float, so that its square or a sum of two such values overflows.
        const float huge = 3e38f;
        const VN_Vector goals[] = {any.start(),
                                   any.chain.end(),
                                   {huge, huge, -huge},
                                   {NAN, 0, 0},
                                   {0, INFINITY, 0},
                                   dice.vector(5),
                                   any.start() + dice.vector(1e-4f)};
        // The goals follow each other on the same chain. An angle that became NaN for one goal
        // would also spoil the poses for the next ones.
        for (const VN_Vector &goal : goals) {
            any.chain.reach(goal);
            EXPECT_TRUE(allNumbers(any.chain)) << "trial " << trial << ", goal " << &goal - goals;
        }
    }
    VN_glbManip = settings;
}

TEST(InverseKinematics, ALimbBendsAsItPrefers)
{
    Chain arm({2, 2}, /*spatial=*/false);
    for (const float elbow : {0.5f, -0.5f}) {
        arm.joint(1)->invKin->prot.z = elbow;
        EXPECT_LE(arm.reach({3, 0, 0}), 1e-4f);
        // With bones of 2 and a goal at 3, the elbow is sqrt(4 - 1.5 * 1.5) = 1.32 beside the line
        // to the goal. A positive angle puts it below, a negative one above, so the product is
        // 0.66 in both cases, and has the wrong sign if the arm bends the other way.
        EXPECT_GT(arm.place(1).y * -elbow, 0.5f);
        EXPECT_NEAR(0, arm.place(1).z, 1e-5);
    }
}

TEST(InverseKinematics, NoGoalBendsAKneeBackwards)
{
    for (const float knee : {0.05f, 0.1f, 0.17f, 0.35f})
        for (float distance = 0.2f; distance < 3.9f; distance += 0.001f) {
            // A new leg for each distance, so that no earlier pose can help or hide a wrong bend.
            // A positive angle of the knee keeps it below the line to the goal.
            Chain leg({2, 2}, /*spatial=*/true);
            leg.bend({{0, 0, 0}, {0, 0, knee}});
            leg.reach({distance, 0, 0});
            ASSERT_LT(leg.place(1).y, 0) << knee << ", " << distance;
        }
}

// For effects that go through a chain joint by joint
TEST(InverseKinematics, EachPartCanBePlacedByItself)
{
    Dice dice(4);
    for (int round = 0; round < 20; ++round) {
        const AnyChain any(dice);
        for (__VN_Model *part = any.chain.joint(0); part; part = part->son) {
            float placed[4][4];
            VN_matrixCopy(part->gmat, placed);
            // With the identity in place of the matrix, a part that isn't computed anew can't
            // pass. The parts are visited from the first joint downwards, since each is placed by
            // the matrix of its father.
            VN_matrixCopy(VN_identite, part->gmat);
            VN_modelSpecialUpdateSonState(part->father, part);
            for (int i = 0; i < 16; ++i)
                EXPECT_NEAR(placed[i / 4][i % 4], part->gmat[i / 4][i % 4], 1e-4) << i;
        }
    }
}

// A constraint of the first joint to a point turns the plane in which the chain bends, whatever the chain's length.
TEST(InverseKinematics, PointsHoldThePlaneOfTheBends)
{
    for (const size_t count : {2, 3, 5}) {
        Chain chain(std::vector<float>(count, 1), /*spatial=*/false);
        chain.standAtOrigin();
        const VN_Vector goal = {0.6f * float(count), 0, 0};
        __VN_Model *first = chain.joint(0);
        const VN_Vector preferred = first->invKin->prot = {0, 0, 0.2f};

        // The point lies mainly along Z: its direction has a Z of 5 / 5.1 = 0.98. The chain must
        // then bend in the plane through X and this point, while its preferred angles stay.
        VN_invKinSetCnsPosition(first, VN_IKCNS_UP_VECTOR, {1, 0, 5}, /*time=*/0);
        EXPECT_TRUE(near(first->invKin->prot, preferred));
        EXPECT_LE(chain.reach(goal), PRECISION * float(count));
        EXPECT_NEAR(0, chain.place(1).y, 1e-4); // it bends in the XZ plane
        EXPECT_GT(std::fabs(chain.place(1).z), 0.1f);
        EXPECT_NEAR(1, first->invKin->upVectorDir.z / length(first->invKin->upVectorDir), 0.1);

        // Now the point gives the axis of the bends instead of a direction within their plane. Row
        // 2 of grot is the joint's Z axis, which must point along Y.
        VN_invKinSetCnsPosition(first, VN_IKCNS_PREFERRED_AXIS, {0, 3, 0}, /*time=*/0);
        EXPECT_LE(chain.reach(goal), PRECISION * float(count));
        EXPECT_NEAR(1, first->grot[2][1], 1e-4); // the axis of the bends
        EXPECT_EQ(VN_IKCNS_NONE, first->invKin->cnsType);
    }
}

// A roll turns joints about their bones, and must not move the bones.
TEST(InverseKinematics, RollsLeaveTheBonesInPlace)
{
    for (const int old : {0, 1})
        for (const size_t count : {2, 4}) {
            const VN_Manipulation settings = VN_glbManip;
            VN_glbManip.oldJointRoll = old;
            Chain chain(std::vector<float>(count, 1), /*spatial=*/false);
            const VN_Vector goal = {0.5f * float(count), 0.3f, 0.2f};
            // The X of 0.7 is the roll that the joint prefers. If it moved the bones, the end
            // would miss the goal.
            chain.joint(1)->invKin->prot = {0.7f, 0, 0.5f};
            EXPECT_LE(chain.reach(goal), PRECISION * float(count)) << count << " joints, old " << old;
            VN_glbManip = settings;
        }
}

TEST(InverseKinematics, OnlyKinematicChainsAreSolved)
{
    Chain chain({1, 1, 1}, /*spatial=*/false);
    chain.bend({{0, 0, 0.5f}, {0, 0, 0.5f}, {0, 0, 0.5f}});
    const VN_Vector end = chain.end();

    // None of these calls names an effector of a kinematic chain, so the end must stay exactly
    // where it was.
    VN_modelSolveInvKin(chain.root(), {1, 1, 0}, /*time=*/0);
    VN_modelSolveInvKin(chain.joint(0), {1, 1, 0}, /*time=*/0);
    VN_modelSolveInvKin(nullptr, {1, 1, 0}, /*time=*/0);
    chain.effector()->role = VN_ALGO_DYN_EFFECTOR;
    chain.reach({1, 1, 0});
    EXPECT_EQ(0, length(chain.end() - end));

    VN_invKinDispose(&chain.root()->invKin); // as after loading a damaged file
    chain.effector()->role = VN_ALGO_EFFECTOR;
    chain.reach({1, 1, 0});
    EXPECT_EQ(0, length(chain.end() - end));
}

// A joint with the scaling 0 shrinks everything below it to a point. The joints above must bring this point to the
// goal.
TEST(InverseKinematics, AChainMayVanishOnTheWay)
{
    Chain chain({1, 1, 1, 1}, /*spatial=*/false);
    chain.bend({{0, 0, 0.5f}, {0, 0, 0.5f}, {0, 0, 0.5f}, {0, 0, 0.5f}});
    // The joints 0 and 1 still have bones of 1 each, which is enough for a goal at a distance of
    // 1.12.
    chain.joint(2)->scal = {};
    VN_modelUpdateSonState(/*father=*/nullptr, chain.root(), VN_WITH_SUBTREE);
    EXPECT_LE(chain.reach({0.5f, 1, 0}), 0.003f);
}

TEST(InverseKinematics, PreferredAnglesStayBent)
{
    Chain planar({1, 1}, /*spatial=*/false), spatial({1, 1}, /*spatial=*/true);
    const struct {
        // An angle below 0.05 is raised to 0.05 with its sign, and 0 counts as positive, so that
        // the chain never prefers to be straight.
        float given, kept;
    } bends[] = {{0, 0.05f}, {-0.01f, -0.05f}, {0.5f, 0.5f}};
    for (const auto &bend : bends) {
        EXPECT_EQ(1, VN_invKinResetPrefAngle(planar.joint(0), VN_ALL_AXES, {1, 2, bend.given}));
        EXPECT_EQ(bend.kept, planar.joint(0)->invKin->prot.z);
    }
    EXPECT_EQ(0, planar.joint(0)->invKin->prot.y);
    // A planar joint has ignored the Y of 2 above; a spatial one takes it, and VN_ONLY_Y keeps the
    // X of 1 out.
    VN_invKinResetPrefAngle(spatial.joint(0), VN_ONLY_Y, {1, 2, 3});
    EXPECT_EQ(2, spatial.joint(0)->invKin->prot.y);
    EXPECT_EQ(0, spatial.joint(0)->invKin->prot.x);
    EXPECT_EQ(0, VN_invKinResetPrefAngle(planar.root(), VN_ALL_AXES, {}));
}

TEST(InverseKinematics, GoalsAreDroppedBelowWhatMoves)
{
    Chain chain({1, 1}, /*spatial=*/false);
    VN_InvKin *record = chain.effector()->invKin;
    // Moving the root drops a goal that is already solved, but not one that still waits to be
    // solved. Moving the effector itself keeps its goal.
    const struct {
        __VN_Model *moved;
        int32_t before, after;
    } cases[] = {{chain.root(), VN_IKGOAL_SOLVED, VN_IKGOAL_NONE},
                 {chain.root(), VN_IKGOAL_SET, VN_IKGOAL_SET},
                 {chain.effector(), VN_IKGOAL_SOLVED, VN_IKGOAL_SOLVED}};
    for (const auto &c : cases) {
        record->goalState = c.before;
        VN_invKinGoalInvalidate(c.moved);
        EXPECT_EQ(c.after, record->goalState);
    }

    record->goalState = VN_IKGOAL_SET;
    VN_InvKin *copy = VN_invKinCopy(record);
    EXPECT_EQ(VN_IKGOAL_NONE, copy->goalState);
    // The copy is a record of its own, which the test has to dispose of.
    VN_invKinDispose(&copy);
}

// ---- Joints moved by hand

TEST(JointMove, AnEffectorTakesItsBoneAlong)
{
    Chain chain({1, 1}, /*spatial=*/false);
    chain.standAtOrigin();
    chain.root()->scal = {2, 2, 2};
    VN_modelUpdateSonState(/*father=*/nullptr, chain.root(), VN_WITH_SUBTREE);

    // The target is 3 above the second joint, at a right angle to the straight chain, so the bone
    // must turn as well as stretch.
    const VN_Vector target = chain.joint(1)->gtrs + VN_Vector{0, 3, 0};
    VN_Vector offset = target - chain.end();
    vn_skeJointBranchTranslate(chain.effector(), &offset, /*aim=*/true, /*isBranch=*/false);
    EXPECT_LE(length(chain.end() - target), 1e-5f);
    EXPECT_NEAR(1.5f, chain.effector()->trans.x, 1e-5); // half as far as before, since its father is twice as large
    EXPECT_NEAR(1, chain.joint(1)->grot[0][1], 1e-5);   // the X axis points along the bone
}

TEST(JointMove, TheNextJointStaysOrFollows)
{
    Dice dice(5);
    for (const bool branch : {false, true})
        for (int trial = 0; trial < 100; ++trial) {
            Chain chain({2, 2, 2}, /*spatial=*/true);
            chain.bend({dice.vector(1), dice.vector(1), dice.vector(1)});
            const VN_Vector next = chain.joint(2)->gtrs, target = chain.joint(1)->gtrs + dice.vector(0.5f);
            VN_Vector offset = target - chain.joint(1)->gtrs;
            vn_skeJointBranchTranslate(chain.joint(1), &offset, /*aim=*/true, branch);
            EXPECT_LE(length(chain.joint(1)->gtrs - target), 1e-4f);
            // A move of a single joint leaves the next one in place, and a move of the branch
            // takes it along. One comparison covers both.
            EXPECT_EQ(!branch, length(chain.joint(2)->gtrs - next) < 1e-4f);
            EXPECT_EQ(chain.joint(1)->vrot.x, chain.joint(1)->invKin->prot.x);
        }
}

TEST(JointMove, MovesOfAnEffectorAddUpOnItsGoal)
{
    Chain chain({1, 1}, /*spatial=*/false);
    chain.standAtOrigin();
    // The end is at X = 2. The first move counts from there and sets the goal to 3; the second one
    // counts from the goal and sets it to 4. No solver runs in between, so the end stays at 2.
    VN_skeEffectorTrans(chain.effector(), {1, 0, 0}, /*absolute=*/0, /*fromPosition=*/1);
    VN_skeEffectorTrans(chain.effector(), {1, 0, 0}, /*absolute=*/0, /*fromPosition=*/0);
    EXPECT_EQ(4, chain.effector()->invKin->goal.x);
    EXPECT_EQ(2, chain.end().x);
}

TEST(InverseKinematics, ClassicScalingLeavesUnscaledChainsAlone)
{
    const VN_Manipulation settings = VN_glbManip;
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    for (const bool spatial : {false, true}) {
        Chain chain({1, 1, 1}, spatial);
        chain.bend({{0, 0, 0.5f}, {0, 0, 0.5f}, {0, 0, 0.5f}});
        EXPECT_LE(chain.reach({0, 1, 1}), 3 * PRECISION);
    }
    VN_glbManip = settings;
}
