/*
 * Revolves splines and NURBS curves about a coordinate axis or a picked curve, and compares the
 * surface with the profile as rotated by turned(). Patches run from the whole angle back to the
 * profile, while NURBS surfaces begin at the profile, so the two tests count in opposite
 * directions. A picked axis is tried as a spline and as a curve with weights, each in a model that
 * has been moved. What can't be revolved has to give null.
 */
#include "core/construction/revolution.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/geometry/revolution/revolve.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

constexpr float PI = float(M_PI);

static VN_Vector turned(VN_Vector point, int axis, float angle)
{
    float matrix[4][4];
    // `axis` is used as an index, so this order has to agree with VN_REVOL_X, VN_REVOL_Y and
    // VN_REVOL_Z. A picked curve has no place here.
    const VN_Vector *axes[] = {&VN_xAxis, &VN_yAxis, &VN_zAxis};
    VN_matrixAxisRotation(angle, axes[axis], matrix);
    VN_vectorMultiplyMatrix(&point, matrix, &point, 1);
    return point;
}

TEST(Revolution, PatchesRunBackFromTheAngleToTheProfile)
{
    // A profile in the XY plane. For the Z axis it lies in the XZ plane
    const VN_Vector from = {2, 1, 0}, to = {3, 4, 0};
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL})
        for (const float angle : {PI / 2, -PI / 2, 2 * PI, -2 * PI})
            for (const int axis : {VN_REVOL_X, VN_REVOL_Y, VN_REVOL_Z}) {
                SCOPED_TRACE(testing::Message() << VN_splName[type] << " by " << angle << " about " << axis);
                // About the Z axis, a profile in the XY plane would only sweep over that plane, so
                // its y is used as z.
                const auto placed = [=](VN_Vector p) {
                    return axis == VN_REVOL_Z ? VN_Vector{p.x, 0, p.y} : p;
                };
                const SplinePtr profile = makeSpline(VN_SPLINETYPE_LINEAR, {placed(from), placed(to)});
                PatchPtr patch(VN_splineRevolutionToPatch(profile.get(), type, 8, angle, axis, nullptr,
                                                          VN_RADIUS_OF_SURFACE, 2));
                ASSERT_NE(patch, nullptr);
                // The first segment of a closed b-spline begins after its first row.
                const int ahead = patch->uClosed && type != VN_SPLINETYPE_LINEAR;
                // For an open patch, u = 0 is at the whole angle and u = 8 at the profile. Where
                // `ahead` is 1, the profile comes at u = 7 already, and u = 8 is a step beyond it,
                // at -angle / 8, which a full turn also covers.
                for (int u = 0; u <= 8; ++u)
                    for (const float v : {0.0f, 1.0f}) {
                        VN_Vector point;
                        // This takes the surface and not its points. A b-spline doesn't pass
                        // through its control points, so these have to lie further out for the
                        // surface to have the radius of the profile.
                        VN_patchValue(patch.get(), float(u), v, &point);
                        EXPECT_LT(apart(point, turned(placed(v > 0 ? to : from), axis,
                                                      angle * float(8 - u - ahead) / 8)),
                                  1e-4f)
                            << u << ", " << v;
                    }
            }
}

TEST(Revolution, NurbsSurfacesGoFromTheProfileToTheAngle)
{
    for (const int degree : {1, 2, 3})
        for (const float angle : {PI / 2, -3.0f}) {
            SCOPED_TRACE(testing::Message() << "degree " << degree << " by " << angle);
            CurvePtr profile = makeCurve({3, 5, 0, {}}, /*rational=*/true);
            SurfacePtr srf(VN_revolveNurbs(profile.get(), 4, degree, angle, VN_REVOL_X, nullptr,
                                           VN_RADIUS_OF_SURFACE, 2));
            ASSERT_NE(srf, nullptr); // the profile has been reversed
            ASSERT_TRUE(vn_nurbsDirValid(&srf->uDir) && vn_nurbsDirValid(&srf->vDir));
            // The surface has to take over the knot range of the profile as its V direction, so
            // the same v is used for both.
            for (const double v : along(profile->dir, 5)) {
                // The profile is read after the revolution, which reverses it. A value from before
                // would belong to the other end.
                const VN_Dvector point = textbookValue(*profile, v);
                expectNear(textbookValue(*srf, srf->uDir.start, v), point, 1e-5);
                expectNear(textbookValue(*srf, srf->uDir.end, v),
                           toDouble(turned(toFloat(point), VN_REVOL_X, angle)), 1e-5);
            }
        }
}

TEST(Revolution, AFullTurnOfACubicMeetsItsCircles)
{
    CurvePtr profile = makeCurve({2, 2, 0, {}});
    profile->points[0] = {2, 0, 0, 1, 0};
    profile->points[1] = {5, 3, 0, 1, 0};
    SurfacePtr srf(
        VN_revolveNurbs(profile.get(), 8, 3, -2 * PI, VN_REVOL_Y, nullptr, VN_RADIUS_OF_SURFACE, 2));
    ASSERT_NE(srf, nullptr);
    EXPECT_TRUE(srf->uDir.closed);
    // One knot for each of the 8 steps, and one for the end.
    EXPECT_EQ(knotsOf(srf->uDir), (std::vector<double>{0, 1, 2, 3, 4, 5, 6, 7, 8}));
    for (int u = 0; u < 8; ++u) {
        const VN_Dvector point = textbookValue(*srf, u, srf->vDir.start);
        // The profile was given from x = 2 to x = 5, but v starts at radius 5, because the
        // revolution has reversed it.
        EXPECT_NEAR(std::hypot(point.x, point.z), 5, 1e-4) << u;
    }
}

TEST(Revolution, ACurveInTheWorldIsAnAxisToo)
{
    // An axis that points upwards through x = 1, where its model stands. The outer keys of a cardinal spline don't
    // count.
    const std::vector<VN_Vector> keys = {{7, 7, 7}, {0, 0, 0}, {0, 5, 0}, {7, 7, 7}};
    SplinePtr spline = makeSpline(VN_SPLINETYPE_CARDINAL, keys);
    spline->phantom = 1;
    // The outer keys have to lie off the axis. Both are at the same place, so an axis from the
    // first key to the last would have no direction.
    for (size_t i = 0; i < keys.size(); ++i)
        spline->keys[i].position = keys[i];
    __VN_Model *axis = VN_modelGetNode(spline.release(), VN_MODELTYPE_SPLINE, "axis");
    axis->gmat[3][0] = 1;

    const SplinePtr profile = makeSpline(VN_SPLINETYPE_LINEAR, {{3, 0, 0}, {3, 1, 0}});
    PatchPtr patch(VN_splineRevolutionToPatch(profile.get(), VN_SPLINETYPE_LINEAR, 1, PI,
                                              VN_REVOL_PICKED_CURVE, axis, VN_RADIUS_OF_SURFACE, 1));
    ASSERT_NE(patch, nullptr);
    // Half a turn about x = 1 takes x = 3 to 1 - (3 - 1) = -1. Point 0 is at the whole angle,
    // because patches run back to the profile. Without the matrix of the axis it would be at -3.
    EXPECT_NEAR(patch->points[0].x, -1, 1e-5f);
    VN_modelDispose(&axis, VN_WITHOUT_BROTHERS);

    // The same axis as a curve whose points have weights
    CurvePtr nurbs = makeCurve({2, 2, 0, {}});
    // Coordinates are stored multiplied by the weight: 15 with weight 3 is y = 5, the same end as
    // above.
    nurbs->points[0] = {0, 0, 0, 2, 0};
    nurbs->points[1] = {0, 15, 0, 3, 0};
    axis = VN_modelGetNode(nurbs.release(), VN_MODELTYPE_NURBS_CURVE, "axis");
    axis->gmat[3][0] = 1;
    patch.reset(VN_splineRevolutionToPatch(profile.get(), VN_SPLINETYPE_LINEAR, 1, PI, VN_REVOL_PICKED_CURVE,
                                           axis, VN_RADIUS_OF_SURFACE, 1));
    ASSERT_NE(patch, nullptr);
    EXPECT_NEAR(patch->points[0].x, -1, 1e-5f);
    VN_modelDispose(&axis, VN_WITHOUT_BROTHERS);
    // Without a model there is no curve to turn about, so the result is null.
    EXPECT_EQ(VN_splineRevolutionToPatch(profile.get(), VN_SPLINETYPE_LINEAR, 1, PI, VN_REVOL_PICKED_CURVE,
                                         nullptr, VN_RADIUS_OF_SURFACE, 1),
              nullptr);
}

TEST(Revolution, TooFewStepsForTheProfileAreToldAndRefused)
{
    CurvePtr profile = makeCurve({4, 5, 0, {}});
    // The capture has to begin before the call, as the refusal must also name the least step on
    // stderr.
    testing::internal::CaptureStderr();
    EXPECT_EQ(VN_revolveNurbs(profile.get(), 2, 3, 1, VN_REVOL_Y, nullptr, VN_RADIUS_OF_SURFACE, 3), nullptr);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("at least a step of 3"), std::string::npos);
}
