/*
 * Checks ready-made circles, squares, arcs and spirals, built once as splines and once as NURBS
 * curves. A test builds a curve, samples it through valueAt or textbookValue or reads its control
 * points, and compares radius, angle or position with the exact shape. Spline forms run from their
 * start to their end and circles counterclockwise, while NURBS forms run the other way, so the
 * expected end points are swapped between the two families. Input that allows no curve has to give
 * a null pointer.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/geometry/primitive.h"
#include "core/system/process.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_spline.h"

constexpr float PI = float(M_PI);

static float angleOf(const VN_Vector &point)
{
    return std::atan2(point.y, point.x);
}

static float radiusOf(const VN_Vector &point)
{
    return std::hypot(point.x, point.y);
}

// The keys lie on the circle, while the curve between them may differ by up to `tolerance`.
static void expectOnCircle(const SplinePtr &spline, float radius, float tolerance)
{
    // Each segment gets four samples, and the loop includes the very end of the curve. Every
    // fourth sample is a key and has to match to 1e-5 of the radius; only the three between keys
    // get the caller's tolerance.
    const int segments = VN_splineNbSegment(spline.get());
    for (int i = 0; i <= segments * 4; ++i)
        EXPECT_NEAR(radiusOf(valueAt(spline, i / 4.0f)), radius, i % 4 ? tolerance : 1e-5f * radius) << i;
}

TEST(CurvePrimitive, SplineCirclesGoRoundOnceThroughTheCircle)
{
    // The tolerances are absolute and hold for the radius 2 with 12 steps. A straight chord over
    // 30 degrees sags by 2 * (1 - cos 15°) = 0.068, which fits into 0.1.
    const struct {
        VN_SplineType type;
        float tolerance;
    } cases[] = {{VN_SPLINETYPE_LINEAR, 0.1f},
                 {VN_SPLINETYPE_BEZIER, 0.1f},
                 {VN_SPLINETYPE_BSPLINE, 0.003f},
                 {VN_SPLINETYPE_CARDINAL, 0.01f}};
    for (const auto &[type, tolerance] : cases) {
        SCOPED_TRACE(VN_splName[type]);
        SplinePtr circle(VN_splineCircle(type, 2, 12));
        ASSERT_NE(circle, nullptr);
        EXPECT_EQ(circle->nbKey, 12);
        EXPECT_EQ(VN_splineNbSegment(circle.get()), 12);
        EXPECT_EQ(circle->step, type == VN_SPLINETYPE_LINEAR ? 1 : 10);
        expectOnCircle(circle, 2, tolerance);
        // Twelve keys stand 30 degrees apart, so key 3 is at 90 degrees. A clockwise circle would
        // give -90 here.
        EXPECT_NEAR(angleOf(circle->keys[3].position), PI / 2, 1e-5f); // it runs counterclockwise
    }
    EXPECT_EQ(VN_splineCircle(VN_SPLINETYPE_LINEAR, 2, 0), nullptr);
}

TEST(CurvePrimitive, ASquareIsClosedRoundItsMiddle)
{
    SplinePtr square(VN_splineSquare(3));
    ASSERT_NE(square, nullptr);
    // The length of 12 includes the fourth side, from the last key back to the first. The middles
    // of segments 0 and 1 lie on the bottom and the right side, so the square starts at (-1.5,
    // -1.5) and runs counterclockwise.
    EXPECT_FLOAT_EQ(VN_splineLength(square.get()), 12);
    EXPECT_LT(apart(valueAt(square, 0.5f), {0, -1.5f, 0}), 1e-6f);
    EXPECT_LT(apart(valueAt(square, 1.5f), {1.5f, 0, 0}), 1e-6f);
}

TEST(CurvePrimitive, SplineArcsAndFlatSpiralsRunFromTheirStartToTheirEnd)
{
    for (VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL}) {
        SCOPED_TRACE(VN_splName[type]);
        const float degree = PI / 180;
        // The end angle is smaller than the start, yet the arc has to cover the 20 degrees ahead
        // and not the 340 degrees back. Each of the 4 steps turns by 5 degrees, so a chord sags by
        // 5 * (1 - cos 2.5°) = 0.005, within the 0.01 allowed below.
        SplinePtr arc(VN_splineArc(type, 5, 350 * degree, 10 * degree, 4)); // the arc passes the angle 0
        // With equal radii and no height a spiral is the same arc, so both curves go through the
        // same checks.
        SplinePtr spiral(VN_splineSpiral(type, 5, 5, -10 * degree, 10 * degree, /*height=*/0, /*steps=*/4));
        for (const SplinePtr &curve : {std::cref(arc), std::cref(spiral)}) {
            ASSERT_NE(curve, nullptr);
            EXPECT_EQ(VN_splineNbSegment(curve.get()), 4);
            expectOnCircle(curve, 5, 0.01f);
            EXPECT_NEAR(angleOf(valueAt(curve, 0)), -10 * degree, 1e-5f);
            EXPECT_NEAR(angleOf(valueAt(curve, 4)), 10 * degree, 1e-5f);
        }
    }
    EXPECT_EQ(VN_splineArc(VN_SPLINETYPE_BEZIER, 5, 0, 1, 4), nullptr);
    EXPECT_EQ(VN_splineArc(VN_SPLINETYPE_LINEAR, 5, 0, 1, 0), nullptr);
}

TEST(CurvePrimitive, SpiralsWidenAndRise)
{
    SplinePtr spline(VN_splineSpiral(VN_SPLINETYPE_CARDINAL, 1, 3, 0, 4 * PI, /*height=*/8, /*steps=*/32));
    ASSERT_NE(spline, nullptr);
    EXPECT_LT(apart(valueAt(spline, 0), {1, 0, 0}), 1e-4f);
    // Segment 16 of 32 is halfway: one of the two turns is done, the radius is 1 + 2 / 2 = 2 and
    // the height 8 / 2 = 4.
    EXPECT_LT(apart(valueAt(spline, 16), {2, 0, 4}), 1e-4f);
    EXPECT_LT(apart(valueAt(spline, 32), {3, 0, 8}), 1e-4f);

    for (int order : {2, 4}) {
        SCOPED_TRACE(order);
        CurvePtr curve(VN_nurbsSpiral(1, 3, 0, 4 * PI, /*height=*/8, order, /*steps=*/32));
        ASSERT_NE(curve, nullptr);
        ASSERT_TRUE(vn_nurbsDirValid(&curve->dir));
        expectNear(textbookValue(*curve, curve->dir.start), {3, 0, 8}, 0.02); // the curve begins at its far end
        expectNear(textbookValue(*curve, curve->dir.end), {1, 0, 0}, 0.02);
    }
    // Control points of order 3 do not lie at the ends of the curve but one step off: a step rises
    // by 8 / 32 = 0.25, so z goes from 7.75 down to -0.25 over 33 points. The radius changes by
    // 0.0625 a step, which the 0.1 below allows for.
    CurvePtr quadratic(VN_nurbsSpiral(1, 3, 0, 4 * PI, /*height=*/8, /*order=*/3, /*steps=*/32));
    ASSERT_NE(quadratic, nullptr);
    EXPECT_EQ(quadratic->dir.noPoints, 33);
    EXPECT_NEAR(quadratic->points[0].z, 7.75, 1e-4); // one step before the end
    EXPECT_NEAR(quadratic->points[32].z, -0.25, 1e-4);
    EXPECT_NEAR(std::hypot(quadratic->points[0].x, quadratic->points[0].y), 3, 0.1);
    EXPECT_NEAR(std::hypot(quadratic->points[32].x, quadratic->points[32].y), 1, 0.1);
    EXPECT_EQ(VN_nurbsSpiral(1, 3, 0, 1, 8, 4, 0), nullptr);
}

TEST(CurvePrimitive, NurbsCirclesMeetTheCircleInEachSpan)
{
    // Order 2 draws chords, whose middles come closest to the centre at 2 * cos 15° = 1.932. Order
    // 3 stays outside the circle, and order 4 may leave it to either side by 0.001.
    const struct {
        int order;
        double least, most; // of the radius
    } cases[] = {{2, 2 * std::cos(M_PI / 12), 2}, {3, 2, 2.02}, {4, 1.999, 2.001}};
    for (const auto &[order, least, most] : cases) {
        SCOPED_TRACE(order);
        CurvePtr circle(VN_nurbsCircle(2, order, 12));
        ASSERT_NE(circle, nullptr);
        EXPECT_EQ(circle->dir.noKnots, 13);
        EXPECT_TRUE(circle->dir.closed);
        EXPECT_LT(circle->points[1].y, 0); // it runs clockwise
        double nearest = 9, farthest = 0;
        for (double u : along(circle->dir, 48)) {
            const VN_Dvector point = textbookValue(*circle, u);
            nearest = std::min(nearest, std::hypot(point.x, point.y));
            farthest = std::max(farthest, std::hypot(point.x, point.y));
        }
        EXPECT_GT(nearest, least - 1e-6);
        EXPECT_LT(farthest, most + 1e-6);
        // One of the two deviations has to stay below 1e-6, so a curve that strays both inside and
        // outside fails even when it keeps within the bounds of its case.
        EXPECT_LT(std::min(farthest - 2, 2 - nearest), 1e-6);
    }

    // Points 1 and 2 are a quarter and a half turn from the start, where a plain float cosine or
    // sine leaves a tiny remainder. The comparisons are therefore exact on purpose.
    CurvePtr square(VN_nurbsCircle(1, 2, 4));
    EXPECT_EQ(square->points[1].x, 0); // exactly 0
    EXPECT_EQ(square->points[2].y, 0);
    for (int order : {1, 5})
        EXPECT_EQ(VN_nurbsCircle(1, order, 12), nullptr) << order;
    EXPECT_EQ(VN_nurbsCircle(1, 4, 3), nullptr);
}

TEST(CurvePrimitive, NurbsArcsLieOnTheCircleFromTheEndToTheStart)
{
    for (int order : {2, 3, 4}) {
        SCOPED_TRACE(order);
        // The 8 steps of 7.5 degrees give 9 points. For order 2 the chord sags by 4 * (1 - cos
        // 3.75°) = 0.009, within the 0.02 used for all orders.
        CurvePtr arc(VN_nurbsArc(4, PI / 6, PI / 2, order, /*steps=*/8));
        ASSERT_NE(arc, nullptr);
        EXPECT_EQ(arc->dir.noPoints, 9);
        expectNear(textbookValue(*arc, arc->dir.start), {0, 4, 0}, 1e-5);
        expectNear(textbookValue(*arc, arc->dir.end), {4 * std::cos(M_PI / 6), 2, 0}, 1e-5);
        for (double u : along(arc->dir, 40)) {
            const VN_Dvector point = textbookValue(*arc, u);
            EXPECT_NEAR(std::hypot(point.x, point.y), 4, 0.02) << u;
        }
    }
}

TEST(CurvePrimitive, ACubicSpanFollowsAQuarterCircle)
{
    // Three steps give four points, which at order 4 is a single span. A cubic Bézier quarter
    // circle strays by about 0.00027 of its radius, or 0.0011 at radius 4, so the limit of 0.0012
    // leaves little room.
    CurvePtr arc(VN_nurbsArc(4, 0, PI / 2, /*order=*/4, /*steps=*/3));
    ASSERT_NE(arc, nullptr);
    expectNear(textbookValue(*arc, arc->dir.start), {0, 4, 0}, 1e-5);
    expectNear(textbookValue(*arc, arc->dir.end), {4, 0, 0}, 1e-5);
    for (double u : along(arc->dir, 20)) {
        const VN_Dvector point = textbookValue(*arc, u);
        EXPECT_NEAR(std::hypot(point.x, point.y), 4, 0.0012) << u;
    }
}

TEST(CurvePrimitive, NurbsArcsThatCannotBeBuiltAreRefusedWithAMessage)
{
    // In the first case 2 steps of order 3 form one span of 180 degrees, whose middle weight is
    // the cosine of half that angle, cos 90° = 0. The same half turn with 3 steps is split into
    // two spans and succeeds at the end of the test.
    const struct {
        const char *why;
        float start, end;
        int order, steps;
    } cases[] = {{"a weight of 0", -PI / 2, PI / 2, 3, 2},
                 {"tangents that never meet", 0, 1.5f * PI, 3, 2},
                 {"a cubic of no length", 1, 1, 4, 8},
                 {"a cubic that is one full turn", 0, 2 * PI, 4, 3},
                 {"no steps", 0, 1, 2, 0}};
    // This setting is shared by the whole process, so it has to return to 1 after the loop for the
    // tests that follow.
    VN_pauseFactor = 0;
    for (const auto &[why, start, end, order, steps] : cases) {
        // Only one capture may be open at a time, so each round has to fetch its output before the
        // next begins. The checks are EXPECT, not ASSERT, because leaving early would skip that
        // and the reset after the loop.
        testing::internal::CaptureStderr();
        EXPECT_EQ(VN_nurbsArc(1, start, end, order, steps), nullptr) << why;
        EXPECT_NE(testing::internal::GetCapturedStderr().find("be made with these values"), std::string::npos) << why;
    }
    VN_pauseFactor = 1;

    CurvePtr half(VN_nurbsArc(1, -PI / 2, PI / 2, 3, 3)); // one more step is enough
    EXPECT_NE(half, nullptr);
}
