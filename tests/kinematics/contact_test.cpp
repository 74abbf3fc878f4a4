/*
 * Checks the contact part of the body dynamics against results worked out by hand. The first tests
 * call geometric functions alone, with shapes placed by coordinates, and the solver for linear
 * systems. The others share a fixture in which a cube lies on a plane, tied to it by an obstacle
 * constraint. There detect() fills the contact record and the state in that constraint's entry,
 * from which impact, support and stability are computed, so it has to run first unless a test
 * fills the record itself.
 */
#include "core/kinematics/dynamics/contact.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "tests/kinematics/dynamics_scene.h"

// ---- Shapes

// The normal follows from the angles, which ignore a direction along Z. Bodies are pushed along the offset.
TEST(Contact, SpheresMeetShapesWithTheNormalOfWhatTheyTouch)
{
    // The faces lie at 2, 1 and 3 from the middle, and the radius is 1. A centre 0.6 beyond two
    // faces is 0.849 from their edge and touches, while 0.8 beyond both gives 1.131 and misses.
    const VN_Vector min = {-2, -1, -3}, max = {2, 1, 3};
    const struct {
        const char *name;
        VN_Vector centre;
        int touches;
        VN_Vector normal;
    } cases[] = {
        {"top", {1, 1.9f, 1}, 1, {0, 1, 0}},
        {"bottom", {1, -1.9f, 1}, 1, {0, -1, 0}},
        {"side", {-2.9f, 0.5f, 0}, 1, {-1, 0, 0}},
        {"front", {0, 0, 3.9f}, 1, {0, 0, 1}},
        {"above", {1, 2.1f, 1}, 0, {}},
        {"edge along Z", {2.6f, 1.6f, 0}, 1, {0.707f, 0.707f, 0}},
        {"edge along X", {0, 1.6f, 3.6f}, 1, {0, 0.707f, 0.707f}},
        {"edge along Y", {2.6f, 0, 3.6f}, 1, {0, 0, 1}},
        {"corner", {2.5f, 1.5f, 3.5f}, 1, {0.707f, 0.707f, 0}},
        {"past an edge", {2.8f, 1.8f, 0}, 0, {}},
    };
    for (const auto &[name, centre, touches, normal] : cases) {
        VN_Vector offset, angles;
        ASSERT_EQ(touches, vn_dynaSphereBoxContact(centre, 1, min, max, &offset, &angles)) << name;
        if (!touches)
            continue;
        float frame[4][4];
        VN_matrixXyzRotation(&angles, frame);
        // The second row of the frame is the contact normal. The offset below is a direction of
        // length 1, not the depth of the overlap.
        EXPECT_LT(length(VN_Vector{frame[1][0], frame[1][1], frame[1][2]} - normal), 1e-3f) << name;
        EXPECT_NEAR(1, length(offset), 1e-5f) << name;
    }

    VN_Vector offset, angles;
    EXPECT_EQ(0, vn_dynaSphereSphereContact({0, 3, 0}, 1, 2, &offset, &angles));
    EXPECT_EQ(1, vn_dynaSphereSphereContact({0, 2.99f, 0}, 1, 2, &offset, &angles));
    // Equal centres define no direction, but the offset must still be a usable one.
    EXPECT_EQ(1, vn_dynaSphereSphereContact({0, 0, 0}, 1, 2, &offset, &angles));
    EXPECT_FLOAT_EQ(-1, offset.y);
    // The plane has no borders, so 50 to the side still counts. The lowest point, 3 - 1 = 2, just
    // reaches it, which is enough here but not between two spheres.
    EXPECT_EQ(1, vn_dynaSpherePlaneContact({50, 3, 50}, 1, {0, 2, 0}, &offset, &angles));
}

TEST(Contact, SegmentsAreClippedToABox)
{
    VN_Vector entry, exit, normal;
    const auto clip = [&](VN_Vector from, VN_Vector to) {
        return vn_dynaClipSegmentToBox(from, to, {-1, -1, -1}, {1, 1, 1}, &entry, &exit, &normal);
    };
    EXPECT_EQ(2, clip({-3, 0, 0}, {3, 0, 0}));
    EXPECT_FLOAT_EQ(-1, entry.x);
    EXPECT_FLOAT_EQ(1, exit.x);
    // The box takes up only 0.01 of this segment, from 0.495 to 0.505 of its length, and the
    // result is 1 instead of 2.
    EXPECT_EQ(1, clip({-100, 0, 0}, {100, 0, 0}));
    EXPECT_EQ(0, clip({-3, 2, 0}, {3, 2, 0}));
    EXPECT_EQ(0, clip({-3, 0, 0}, {-2, 0, 0}));
}

TEST(Contact, LinearSystemsAreSolvedWhateverTheOrderOfTheirRows)
{
    // The rows mean 2y = 4, 4z = 12 and 5x = 5. The zero at the start of the first row makes an
    // exchange of rows necessary, and the solution 1, 2, 3 replaces the last column.
    float system[] = {0, 2, 0, 4, 0, 0, 4, 12, 5, 0, 0, 5};
    ASSERT_EQ(1, vn_dynaSolveLinearSystem(system, 3, 4, 3));
    for (int i = 0; i < 3; ++i)
        EXPECT_FLOAT_EQ(float(i + 1), system[4 * i + 3]);
    // The second row is twice the first, so there is no single solution.
    float singular[] = {1, 2, 3, 2, 4, 6};
    EXPECT_EQ(0, vn_dynaSolveLinearSystem(singular, 2, 3, 2));
}

// ---- A cube of mass 8 on a floor

class Contacts : public DynamicsScene
{
  protected:
    void SetUp() override
    {
        DynamicsScene::SetUp();
        ground = solid("ground", VN_MODELTYPE_MESH, VN_meshGrid(1, 1, 100, 100), {});
        box = body(cube("box", {2, 2, 2}, {0, 1, 0}));
        vn_dynaConstraintLink(box, VN_DYNCONS_OBSTACLE, ground, VN_OBSTACLE_PLANE);
        entry = vn_conslistFind(box, VN_DYNCONS_OBSTACLE, ground);
        VN_matrix3Copy(VN_matrix3ID, box->jntVars->absRot);
        VN_matrix3Copy(VN_matrix3ID, box->jntVars->RIt);
        // These globals outlast a test, so each test has to start with them cleared.
        vn_dynaUnsupported = vn_dynaCollisionFlag = 0;
    }

    void detect()
    {
        vn_dynaDetectCollision(box, box);
        vn_dynaFindCollisionState(box, box, weight);
    }

    __VN_Model *ground, *box;
    __VN_DynaConstrInfo *entry;
    const VN_Vector weight = {0, -80, 0};
    const float step = 0.001f;
};

TEST_F(Contacts, CornersThatDontLeaveTheFloorTouchIt)
{
    detect();
    const VN_SurfOfContact &record = *entry->surfContact;
    EXPECT_EQ(4, record.nbPoints);
    EXPECT_TRUE(near({0, 1, 0}, record.normal));
    EXPECT_FLOAT_EQ(4, record.area);

    // The cube stays where it is, but its corners now rise, so none of them counts.
    box->kineInfo->v = {0, 1, 0};
    detect();
    EXPECT_EQ(0, record.nbPoints);
    EXPECT_EQ(VN_CONTACT_NONE, entry->contactState);

    // The rotation lifts one side of the cube.
    box->kineInfo->v = {};
    // A lower corner rises at a speed equal to its x, so the two at x = 1 leave and the two at x =
    // -1 stay.
    box->kineInfo->w = {0, 0, 1};
    detect();
    EXPECT_EQ(2, record.nbPoints);
}

TEST_F(Contacts, ABodyHitsFirstAndThenRests)
{
    box->kineInfo->v = {3, -10, 0};
    detect();
    EXPECT_EQ(VN_CONTACT_COLLISION, entry->contactState);
    // The test changes nothing in between, but the entry now follows an earlier contact. The speed
    // into the floor is then gone, while the 3 along it stays.
    detect();
    EXPECT_EQ(VN_CONTACT_RESTING, entry->contactState);
    EXPECT_TRUE(near({3, 0, 0}, box->kineInfo->v));

    // The floor moves upwards and lifts the cube.
    ground->kineInfo->v = {0, 5, 0};
    detect();
    EXPECT_EQ(VN_CONTACT_RESTING, entry->contactState);
    EXPECT_TRUE(near({3, 5, 0}, box->kineInfo->v));
}

TEST_F(Contacts, AnImpactTurnsTheSpeedByElasticityAndBrakesByFriction)
{
    // Along the normal the impulse is (1 + elasticity) * 8 * 10, such as 1.5 * 80 = 120. Sideways,
    // the cube's inertia of 8 * 4 / 6 = 5.33 makes the mass felt at the lower face 1 / (1/8 +
    // 1/5.33) = 3.2, so 3.2 * 4 = 12.8 stops it. Friction allows at most friction * 80: 40 is
    // enough for that, 8 isn't.
    const struct {
        float elasticity, friction;
        VN_Vector speed, impulse;
    } cases[] = {
        {1, 0, {0, -10, 0}, {0, 160, 0}},
        {0, 0, {0, -10, 0}, {0, 80, 0}},
        {0.5f, 0, {4, -10, 0}, {0, 120, 0}},
        {1, 0, {0, 10, 0}, {0, 0, 0}}, // moves away already
        // Stopping the lower face also turns the cube, so 2/5 of the momentum is enough.
        {0, 1, {4, -10, 0}, {-12.8f, 80, 0}},
        {0, 0.5f, {4, -10, 0}, {-12.8f, 80, 0}},
        {0, 0.1f, {4, -10, 0}, {-8, 80, 0}}, // limited by friction
    };
    detect();
    // Makes this a first contact, not the continuation of the one that detect() has found.
    entry->prevContactState = VN_CONTACT_NONE;
    for (const auto &[elasticity, friction, speed, impulse] : cases) {
        box->phyProps->elast = elasticity;
        box->phyProps->mu_s = friction;
        box->kineInfo->v = speed;
        vn_resolveMultipleCollision(box, box, box->jntVars, entry, step);
        EXPECT_TRUE(near(impulse, entry->force * step, 0.01f)) << elasticity << " " << friction;
    }
}

TEST_F(Contacts, WhatRestsSticksOrSlides)
{
    detect();
    box->phyProps->mu_s = 0.5f;
    box->phyProps->mu_k = 0.25f;
    // Each axis is limited by itself. Up to 0.5 * 80 = 40 a push is held completely, so 30 meets
    // -30. Beyond that only 0.25 * 80 = 20 remains, so 60 meets -20 while the 30 along Z is still
    // held. The turning about Y follows the same limits.
    const struct {
        VN_Vector force, reaction;
        float turning, counter;
    } cases[] = {
        {{30, -80, 0}, {-30, 80, 0}, 30, -30},
        {{60, -80, -30}, {-20, 80, 30}, 60, -20},
        {{30, 10, 0}, {0, 0, 0}, 30, 0}, // is pulled upwards
    };
    // The torque is about the origin, but only what turns the box about its centre is braked.
    for (const VN_Vector centre : {VN_Vector{}, VN_Vector{0.3f, 0.1f, -0.2f}})
        for (const auto &[force, reaction, turning, counter] : cases) {
            box->chnVars->cdm = centre;
            // Cleared so that nothing of the last case is left, which matters where no reaction is
            // expected.
            entry->force = entry->moment = {};
            vn_dynaEvaluateBboxSupport(box, box, box->jntVars, entry, force,
                                       cross(centre, force) + VN_Vector{0, turning, 0});
            EXPECT_TRUE(near(reaction, entry->force)) << force.x;
            EXPECT_TRUE(near({0, counter, 0}, entry->moment)) << force.x;
        }
    box->chnVars->cdm = {};

    // A ball is braked by a smaller force, and begins to roll.
    const VN_Vector force = {40, -80, 0}, torque = {};
    vn_dynaEvaluateSphereSupport(box, box, box->jntVars, entry, &force, &torque);
    EXPECT_TRUE(near({-10, 80, 0}, entry->force));
    // The friction along -X acts below the centre, so its moment about Z is negative, as in a ball
    // that rolls towards +X.
    EXPECT_LT(entry->moment.z, 0);
}

TEST_F(Contacts, ABoxStandsWhileItsWeightIsOverItsCorners)
{
    detect();
    VN_Vector exit;
    const auto stands = [&](VN_Vector force) {
        return vn_dynaEvaluateContactStability(box, entry->surfContact, force, &exit);
    };
    EXPECT_TRUE(stands({0, -80, 0}));
    // The line of the force starts 1 above the floor and meets it at 70 / 80 = 0.875, inside the
    // corners at 1. With 90 it is 1.125, which lies outside.
    EXPECT_TRUE(stands({70, -80, 0}));
    EXPECT_FALSE(stands({90, -80, 0}));
    EXPECT_TRUE(near({1, -1, 0}, exit));
}

// The tip of a coin's rim sinks in a little, so that two of the points lie straight above each other.
TEST_F(Contacts, ATipAtOneSideDoesntCarryABody)
{
    const auto stands = [&](const std::vector<VN_Vector> &points) {
        VN_SurfOfContact &record = *entry->surfContact;
        // Points are added to those that the record holds, so the count goes back to 0 first.
        record.nbPoints = 0;
        for (const VN_Vector &point : points)
            vn_dynaContactAddPoint(point, box, &record);
        record.depth = 0.0002f;
        entry->contactState = VN_CONTACT_COLLISION;
        return vn_dynaStandsOnSeveral(box, box, entry, weight);
    };
    EXPECT_EQ(1, stands({{-1, -1, -1}, {-1, -1, 1}, {1, -1, 1}, {1, -1, -1}}));
    // These are four points too, but all lie between x = -0.67 and -0.64, to one side of the
    // centre at x = 0.
    EXPECT_EQ(
        0,
        stands({{-0.65f, -1.0002f, 0.25f}, {-0.67f, -1, 0.19f}, {-0.65f, -1, 0.25f}, {-0.64f, -1, 0.26f}}));
}
