/*
 * Checks that extruding a NURBS curve gives a NURBS surface, and extruding a spline gives a patch,
 * that both begin on the profile and end at the given depth. The results are evaluated and
 * compared with the profile moved by alongAxis. The number of rows is checked as well, since it
 * depends on the steps and on the degree or type.
 */
#include "core/construction/extrusion.h"

#include <gtest/gtest.h>

#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

static VN_Vector alongAxis(int axis, float distance)
{
    return {axis == VN_EXTRUDE_X ? distance : 0, axis == VN_EXTRUDE_Y ? distance : 0,
            axis == VN_EXTRUDE_Z ? distance : 0};
}

TEST(Extrusion, NurbsCurvesMoveStraightToTheDepth)
{
    // The rows are the larger of steps + 1 and degree + 1: degree 3 with 1 step needs 4 rows, and
    // with 7 steps it has 8. A degree of 0 is accepted as well.
    const struct {
        int degree, steps, axis, rows; // rows: at least as many as the degree requires
    } cases[] = {{1, 4, VN_EXTRUDE_Y, 5}, {1, 0, VN_EXTRUDE_X, 2}, {2, 1, VN_EXTRUDE_Z, 3},
                 {3, 1, VN_EXTRUDE_X, 4}, {3, 7, VN_EXTRUDE_Z, 8}, {0, 5, VN_EXTRUDE_Y, 6}};
    for (const bool closed : {false, true}) {
        CurvePtr profile = makeCurve({4, 7, closed, {}}, /*rational=*/true);
        for (const auto &[degree, steps, axis, rows] : cases) {
            SCOPED_TRACE(testing::Message() << "degree " << degree << ", steps " << steps);
            SurfacePtr srf(VN_nurbsExtrudeToNurbs(profile.get(), degree, -8, steps, axis, 2));
            ASSERT_NE(srf, nullptr);
            EXPECT_EQ(srf->vDir.noPoints, rows);
            EXPECT_EQ(srf->vNoStep, 2);
            // Both directions have to be valid before the surface is evaluated below.
            ASSERT_TRUE(vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir));
            // Only the two borders are compared: the first has to be the profile itself, the
            // second the profile moved by -8.
            for (const double u : along(profile->dir, 6))
                for (const float end : {0.0f, 1.0f})
                    expectNear(textbookValue(*srf, u, end > 0 ? srf->vDir.end : srf->vDir.start),
                               textbookValue(*profile, u) + toDouble(alongAxis(axis, -8 * end)), 1e-5);
        }
    }
}

TEST(Extrusion, SplinesBecomePatchesThatReachFromTheCurveToTheDepth)
{
    const SplinePtr profiles[] = {
        makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {2, 0, 1}, {2, 3, 0}}, /*closed=*/true),
        makeSpline(VN_SPLINETYPE_CARDINAL, {{0, 0, 0}, {2, 0, 1}, {2, 3, 0}, {1, 1, 1}}), makeBezier(true)};
    // Three linear steps need 4 rows. The other two types also need a neighbour beyond each end to
    // reach it, which makes 6.
    const struct {
        VN_SplineType type;
        int rows;
    } cases[] = {{VN_SPLINETYPE_LINEAR, 4}, {VN_SPLINETYPE_BSPLINE, 6}, {VN_SPLINETYPE_CARDINAL, 6}};
    for (const SplinePtr &profile : profiles)
        for (const auto &[type, rows] : cases) {
            SCOPED_TRACE(testing::Message() << VN_splName[profile->type] << " along " << VN_splName[type]);
            PatchPtr patch(VN_splineExtrudeToPatch(profile.get(), type, 6, 3, VN_EXTRUDE_Y, 2));
            ASSERT_NE(patch, nullptr);
            EXPECT_EQ(patch->uNbPoints, rows);
            for (int u = 0; u <= 3; ++u)
                for (float v = 0; v <= VN_splineNbSegment(profile.get()); v += 0.5f) {
                    VN_Vector point;
                    VN_patchValue(patch.get(), float(u), v, &point);
                    EXPECT_LT(apart(point, valueAt(profile, v) + alongAxis(VN_EXTRUDE_Y, 2.0f * u)), 1e-5f)
                        << u << ", " << v;
                }
        }
}

TEST(Extrusion, WhatNoFileCanHoldIsRefused)
{
    const SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}});
    // One row more than INT32_MAX steps does not fit an int, so the request has to be refused with
    // a null pointer.
    EXPECT_EQ(VN_splineExtrudeToPatch(line.get(), VN_SPLINETYPE_LINEAR, 1, INT32_MAX, VN_EXTRUDE_Z, 3),
              nullptr);
    CurvePtr curve = makeCurve({2, 2, 0, {}});
    EXPECT_EQ(VN_nurbsExtrudeToNurbs(curve.get(), 1, 1, INT32_MAX, VN_EXTRUDE_Z, 3), nullptr);
}
