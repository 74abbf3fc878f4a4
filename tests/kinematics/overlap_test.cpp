/*
 * Compares the overlap of two placed shapes with the result of a boolean operation, and then
 * checks its area and corners for simple bodies whose contact can be worked out by hand. A shape
 * is built once, and put into the world through a vn_PlacedShape, which points to the shape and
 * adds a matrix whose last row is the position. The shape must therefore live as long as its
 * placement is used.
 */
#include "core/kinematics/dynamics/overlap.h"

#include <algorithm>
#include <gtest/gtest.h>

#include "core/geometry/primitive.h"
#include "core/system/matrix.h"
#include "samples/shapes.h"

static vn_ContactShape skittle()
{
    // The height goes from -2.5 to 2.5. The sine is 0 at both ends, and the 0.01 keeps a small
    // radius there.
    return {vn_MeshPtr(meshOver(16, 12, true, [](double round, double up) {
        return turned(round, 0.01 + sin(M_PI * up) * (1.2 + 0.5 * sin(5 * up)), 5 * up - 2.5);
    }))};
}

static vn_ContactShape block(VN_Vector half)
{
    return {vn_MeshPtr(VN_meshCube(half, -half))};
}

// The least coordinate of all corners along an axis. 0: there are none
static float leastOf(const vn_Overlap &overlap, float VN_Vector::*axis)
{
    // A minimum of an empty range is undefined, hence the test for corners first.
    return overlap.corners.empty() ? 0 : std::ranges::min(overlap.corners, {}, axis).*axis;
}

// Contacts are found without boolean operations, which take a hundred times longer.
TEST(Overlap, IsThatOfABooleanOperation)
{
    struct {
        const char *name;
        vn_ContactShape surface, obstacle;
    } cases[] = {
        {"a skittle in a block", skittle(), vn_convexShape(VN_meshCube({2, 2, 2}, {-2, -2, -2}))},
        {"a skittle in a ball", skittle(), vn_convexShape(VN_meshSphere(2, 8, 8))},
        {"a block in a block", block({3, 1, 1}), vn_convexShape(VN_meshCube({2, 2, 2}, {-2, -2, -2}))},
        {"a skittle in a skittle", skittle(), skittle()},
        {"a block in a ring", block({1, 1, 3}), {vn_MeshPtr(VN_meshTorus(1, 3, 16, 16))}},
    };
    for (auto &[name, surface, obstacle] : cases) {
        int touching = 0;
        for (int i = 0; i < 60; ++i) {
            // The angles and the shift change at different rates, so the 60 poses include deep
            // overlaps, slight ones and misses. The shift is up to 3 along each axis.
            const float step = 0.7f * float(i);
            const VN_Vector angles = {step, 2 * step, 0.7f * step};
            vn_PlacedShape moved = {&surface, {}}, fixed = {&obstacle, {}};
            VN_matrixXyzRotation(&angles, moved.matrix);
            VN_matrixCopy(VN_identite, fixed.matrix);
            for (int axis = 0; axis < 3; ++axis)
                moved.matrix[3][axis] = 3 * sinf(step * float(axis + 1));

            const vn_Overlap actual = vn_overlapOf(moved, fixed, 3e-5f),
                             expected = vn_intersect(moved, fixed);
            touching += !actual.corners.empty();
            EXPECT_LT(length(actual.area - expected.area), 0.005f) << name << ' ' << i;
            for (const auto axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z})
                EXPECT_NEAR(leastOf(expected, axis), leastOf(actual, axis), 0.005f) << name << ' ' << i;
        }
        // Without this, shapes that never meet would pass, as two empty results are equal.
        EXPECT_GT(touching, 10) << name;
    }
}

static vn_PlacedShape turnedBy(VN_Vector angles, vn_ContactShape &shape)
{
    vn_PlacedShape placed = {&shape, {}};
    VN_matrixXyzRotation(&angles, placed.matrix);
    return placed;
}

// Points at diagonals would shift the middle of the contact, so that the ring wobbles for ever.
TEST(Overlap, OfARingHasNoCornersWithinItsFaces)
{
    vn_ContactShape ring = {vn_MeshPtr(VN_meshTorus(0.4f, 1.2f, 6, 10))}, floor = block({9, 0.5f, 9}),
                    box = vn_convexShape(VN_meshCube({9, 0.5f, 9}, {-9, -0.5f, -9}));
    const auto cornersOn = [&](vn_ContactShape &ground) {
        return vn_overlapOf(turnedBy({0.3f, 0.4f, 0.2f}, ring), turnedBy({}, ground), 1e-5f).corners.size();
    };
    // The same box once as a convex shape and once as a plain mesh. The number of corners must not
    // depend on the way by which they are found.
    const size_t onBox = cornersOn(box);
    EXPECT_EQ(onBox, cornersOn(floor));
}

TEST(Overlap, IsTheSameForSurfacesThatAreInsideOut)
{
    const VN_Vector corner = {1, 1, 1};
    // A factor of -1 swaps the corners of a cube and so turns its faces inwards.
    for (const auto &[body, ground] : {std::pair(1.0f, 1.0f), {-1, 1}, {1, -1}}) {
        vn_ContactShape box = {vn_MeshPtr(VN_meshCube(corner * body, corner * -body))},
                        floor = {vn_MeshPtr(VN_meshCube(corner * (9 * ground), corner * (-9 * ground)))};
        vn_PlacedShape above = turnedBy({}, box);
        above.matrix[3][1] = 9.9f;
        // The box reaches 0.1 into the floor with a side of 2 by 2. The expected value is twice
        // this area of 4, with a minus sign along Y.
        EXPECT_NEAR(-8, vn_overlapOf(above, turnedBy({}, floor), 1e-5f).area.y, 0.01f) << body << ground;
    }
}

// A box that is turned inside out, such as a room in which balls roll
TEST(Overlap, OfABlockInARoomIsOnlyWithTheFloor)
{
    vn_ContactShape box = block({1, 1, 1}), room = {vn_MeshPtr(VN_meshCube({-9, -9, -9}, {9, 9, 9}))};
    vn_PlacedShape inside = turnedBy({}, box);
    EXPECT_TRUE(vn_overlapOf(inside, turnedBy({}, room), 1e-5f).corners.empty());
    // The floor of the room is at -9, and the box now reaches down to -9.1.
    inside.matrix[3][1] = -8.1f;
    const vn_Overlap onFloor = vn_overlapOf(inside, turnedBy({}, room), 1e-5f);
    EXPECT_NEAR(-8, onFloor.area.y, 0.01f);
    // The corner is counted from the origin of the box: -9.1 + 8.1 = -1.
    EXPECT_NEAR(-1, leastOf(onFloor, &VN_Vector::y), 0.01f);
}

TEST(Overlap, NothingTouchesAMeshWithoutPolygons)
{
    vn_ContactShape body = block({1, 1, 1}), nothing = {vn_MeshPtr(meshOfFaces({}))};
    EXPECT_TRUE(vn_overlapOf(turnedBy({}, body), turnedBy({}, nothing), 3e-5f).corners.empty());
}
