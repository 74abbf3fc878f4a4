/*
 * Tests the ready-made grids, spheres and tori, both as patches and as NURBS surfaces. Grids are
 * checked for their number of points, their extent and the refusal of bad arguments. Spheres and
 * tori are sampled over the surface, and expectRound compares the points and normals with the
 * exact shape, within a tolerance because the surfaces only approximate it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"

TEST(SurfacePrimitive, PatchGridsOfEveryTypeCoverTheSameRectangle)
{
    // For 2 segments a linear row needs 2 + 1 points, a Bezier row 3 * 2 + 1, and the other two
    // types 2 + 3.
    const struct {
        VN_SplineType type;
        int points;
    } cases[] = {{VN_SPLINETYPE_LINEAR, 3},
                 {VN_SPLINETYPE_BEZIER, 7},
                 {VN_SPLINETYPE_BSPLINE, 5},
                 {VN_SPLINETYPE_CARDINAL, 5}};
    for (const auto &[type, points] : cases) {
        SCOPED_TRACE(VN_splName[type]);
        VN_Patch *patch = VN_patchGrid(2, 4, 1, 3, type, VN_SPLINETYPE_LINEAR);
        ASSERT_NE(patch, nullptr);
        EXPECT_EQ(patch->uNbPoints, points);
        EXPECT_EQ(patch->vNbPoints, 5);
        for (int u = 0; u <= 2; ++u)
            for (int v = 0; v <= 4; ++v) {
                // Starts away from the sheet, so a call that writes nothing is noticed.
                VN_Vector point = {9, 9, 9};
                VN_patchValue(patch, float(u), float(v), &point);
                // The 2 by 4 segments measure 1 by 3 and are centred on the origin, so x runs from
                // -1 to 1 and z from -6 to 6.
                EXPECT_NEAR(point.x, u - 1, 1e-5f);
                EXPECT_EQ(point.y, 0);
                EXPECT_NEAR(point.z, 3 * v - 6, 1e-5f);
            }
        VN_patchDispose(&patch);
    }
    EXPECT_EQ(VN_patchGrid(0, 4, 1, 1, VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR), nullptr);
}

TEST(SurfacePrimitive, NurbsGridsReachFromEdgeToEdge)
{
    for (int order : {2, 3, 4}) {
        SCOPED_TRACE(order);
        SurfacePtr srf(VN_nurbsGrid(4, 2, 1, 3, order, order));
        ASSERT_NE(srf, nullptr);
        // The count is segments + order - 1, here 5, 6 and 7 for 4 segments.
        EXPECT_EQ(srf->uDir.noPoints, order == 2 ? 5 : 3 + order);
        EXPECT_EQ(srf->uNoStep, order == 2 ? 1 : 3);
        // The sheet is 4 * 1 wide and 2 * 3 deep, and z falls as v grows.
        expectNear(textbookValue(*srf, srf->uDir.start, srf->vDir.start), {-2, 0, 3}, 1e-5);
        expectNear(textbookValue(*srf, srf->uDir.end, srf->vDir.end), {2, 0, -3}, 1e-5);
    }

    SurfacePtr cubic(VN_nurbsGrid(2, 2, 1, 1, 4, 2));
    EXPECT_EQ(knotsOf(cubic->uDir), (std::vector<double>{0, 0, 0, 1, 2, 2, 2}));
    // A control point lies at the mean of three successive knots, less 1 for centring: (0 + 0 + 1)
    // / 3 - 1 = -2/3 and (1 + 2 + 2) / 3 - 1 = 2/3.
    const double positions[] = {-1, -2 / 3.0, 0, 2 / 3.0, 1};
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(cubic->points[i].x, positions[i], 1e-6) << i;

    // Unlike the patch grid, no segments are not refused here but raised to the fewest that work.
    // An order of 5 is refused.
    SurfacePtr none(VN_nurbsGrid(0, 1, 1, 1, 3, 2));
    EXPECT_EQ(none->uDir.noPoints, 3); // the smallest number for this order
    EXPECT_EQ(VN_nurbsGrid(2, 2, 1, 1, 5, 2), nullptr);
}

// Checks a point of a ball of radius 2, or of a torus of radius 5 and thickness 2: it must lie on the surface, with its
// normal outwards
static void expectRound(VN_Dvector point, VN_Dvector normal, bool torus)
{
    // Distance from the y axis. For a torus, middle is the nearest point of the ring's centre
    // circle: (7, 0, 0) gives (5, 0, 0), 2 away. The division is harmless, as the torus stays
    // about 3 or more from the axis.
    const double out = std::hypot(point.x, point.z);
    const VN_Dvector middle = torus ? VN_Dvector{point.x * 5 / out, 0, point.z * 5 / out} : VN_Dvector{};
    EXPECT_NEAR(length(point - middle), 2, 0.04);
    // The cosine must exceed 0.95, so the normal may lean by about 18 degrees. A zero normal fails
    // too, since 0 is not greater than 0.
    EXPECT_GT(dot(normal, point - middle), 0.95 * length(normal) * length(point - middle));
}

TEST(SurfacePrimitive, SpheresAndToriAreRoundAndLookOutwards)
{
    for (const bool torus : {false, true}) {
        for (const VN_SplineType uType : {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL})
            for (const VN_SplineType vType : {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
                SCOPED_TRACE(testing::Message() << (torus ? "torus " : "sphere ") << uType << ", " << vType);
                PatchPtr patch(torus ? VN_patchTorus(2, 5, 12, 16, uType, vType)
                                     : VN_patchSphere(2, 12, 16, uType, vType));
                ASSERT_NE(patch, nullptr);
                // Walks slantwise over the surface: u reaches 15.84 and v 11.39, just below the 16
                // and 12 segments asked for.
                for (int i = 0; i < 100; ++i) {
                    VN_Vector point, normal;
                    VN_patchValueAndNormal(patch.get(), i * 0.16f, 0.5f + i * 0.11f, &point, &normal);
                    expectRound(toDouble(point), toDouble(normal), torus);
                }
            }
        for (const int order : {3, 4}) {
            SCOPED_TRACE(testing::Message() << (torus ? "torus " : "sphere ") << "of order " << order);
            SurfacePtr srf(torus ? VN_nurbsTorus(2, 5, 20, 24, order, order)
                                 : VN_nurbsSphere(2, 20, 24, order, order));
            ASSERT_NE(srf, nullptr);
            for (const double u : along(srf->uDir, 9))
                for (const double v : along(srf->vDir, 11)) {
                    VN_Dvector normal;
                    const VN_Dvector point =
                        VN_nurbsSrfValueAndNormal(srf.get(), u, v, &normal, nullptr, nullptr);
                    expectRound(point, normal, torus);
                }
        }
    }
}
