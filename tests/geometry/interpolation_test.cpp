/*
 * Checks that cubic curves run through given points, by evaluating them with the separate
 * textbookValue. The first test solves for the control points with vn_Interpolation directly, on
 * random open and closed rows of points. The others pass a curve which holds just data points to
 * VN_besselEndNurbsCrv and add the knots afterwards, which evaluation needs.
 */
#include "core/geometry/interpolation.h"

#include <gtest/gtest.h>

#include "tests/geometry/sample_nurbs.h"

// Knots with which the curve passes each point at the point's parameter
static std::vector<double> knotsFor(const std::vector<double> &spans, bool closed)
{
    // An open curve has its first and last knot three times: spans {1, 2} give 0 0 0 1 3 3 3, and
    // point i is at knots[i + 2]. A closed one begins with the span that leads from the last point
    // to the first: {1, 2, 3} gives 0 3 4 6, and point i is at knots[i + 1].
    std::vector<double> knots = {0};
    if (closed)
        knots.push_back(spans.back());
    else
        knots.insert(knots.end(), 2, 0);
    for (size_t i = 0; i < spans.size() - (closed ? 1 : 0); ++i)
        knots.push_back(knots.back() + spans[i]);
    if (!closed)
        knots.insert(knots.end(), 2, knots.back());
    return knots;
}

TEST(Interpolation, CurvesPassThroughTheirPointsAtTheirParameters)
{
    // The fixed seed gives the same trials in each run.
    std::mt19937 random(3);
    std::uniform_real_distribution<double> anywhere(-5, 5), anySpan(0.05, 4);
    for (int trial = 0; trial < 60; ++trial) {
        const bool closed = trial % 2;
        // Open rows have 2 to 10 points and closed ones 3 to 11.
        const int count = 2 + closed + int(random() % 9);
        SCOPED_TRACE(testing::Message() << (closed ? "closed, " : "open, ") << count << " points");

        // A closed curve has one more span, from the last point back to the first.
        std::vector<double> spans(closed ? count : count - 1);
        for (double &span : spans)
            span = anySpan(random);
        std::vector<VN_NurbsPoint> points(count);
        for (VN_NurbsPoint &point : points)
            point = {anywhere(random), anywhere(random), anywhere(random), 1, 0};

        const vn_Interpolation interpolation(spans, closed);
        const std::vector<double> knots = knotsFor(spans, closed);
        ASSERT_EQ(interpolation.nbControls(), closed ? count : count + 2);
        // A cubic curve needs four control points, even if it is closed.
        if (interpolation.nbControls() < 4)
            continue;
        CurvePtr curve = makeCurve({4, interpolation.nbControls(), closed, knots});
        interpolation.solve(points.data(), curve->points);
        for (int i = 0; i < count; ++i)
            expectNear(textbookValue(*curve, knots[closed ? i + 1 : i + 2]),
                       {points[i].x, points[i].y, points[i].z}, 1e-6);
    }
}

// Only the points are filled in, each with weight 1. The knots are left to the code under test.
static CurvePtr dataCurve(const std::vector<VN_Dvector> &points)
{
    CurvePtr curve(VN_nurbsCrvAllocate());
    curve->dir.noPoints = int(points.size());
    curve->points = VN_nurbsPointsAllocate(curve->dir.noPoints);
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x, points[i].y, points[i].z, 1, 0};
    return curve;
}

TEST(Interpolation, WithoutTangentsAParabolaIsMetEverywhere)
{
    std::vector<VN_Dvector> points;
    for (int i = 0; i < 6; ++i)
        points.push_back({double(i), 3.0 - i * i, 0.5 * i});
    // With VN_ENDS_OF_PARABOLAS the tangents passed in must be ignored. The nines would bend the
    // curve visibly if they were used.
    CurvePtr curve(
        VN_besselEndNurbsCrv(dataCurve(points).get(), VN_ENDS_OF_PARABOLAS, {9, 9, 9, 9}, {9, 9, 9, 9}));
    ASSERT_NE(curve, nullptr);
    EXPECT_EQ(curve->dir.knots, nullptr);
    VN_knotsCrvReparametrization(curve.get());
    // A cubic curve can follow a parabola exactly, so the values between the points must agree as
    // well. Point i is at u = i, and 0.25 has no rounding error, so the loop does reach 5.
    for (double u = 0; u <= 5; u += 0.25)
        expectNear(textbookValue(*curve, u), {u, 3 - u * u, 0.5 * u}, 1e-9);

    // Two points give a straight line.
    curve.reset(VN_besselEndNurbsCrv(dataCurve({{1, 5, 2}, {4, 2, 8}}).get(), VN_ENDS_OF_PARABOLAS,
                                     {9, 9, 9, 9}, {9, 9, 9, 9}));
    ASSERT_NE(curve, nullptr);
    // The two inner control points divide the line in thirds: x is 1, 2, 3, 4.
    for (int i = 0; i < 4; ++i)
        expectNear({curve->points[i].x, curve->points[i].y, curve->points[i].z},
                   {1.0 + i, 5.0 - i, 2.0 + 2 * i}, 1e-9);
}

TEST(Interpolation, GivenTangentsAreKept)
{
    const std::vector<VN_Dvector> points = {{0, 0, 0}, {1, 2, 0}, {3, 1, 1}};
    CurvePtr curve(VN_besselEndNurbsCrv(dataCurve(points).get(), VN_ENDS_GIVEN, {0, 1, 0, 1}, {3, 2, 1, 1}));
    ASSERT_EQ(curve->dir.noPoints, 5);
    VN_knotsCrvReparametrization(curve.get());
    // The tangents are given as control points, not as directions. They become the second and the
    // last but one, unchanged, hence the tolerance of 0.
    expectNear({curve->points[1].x, curve->points[1].y, curve->points[1].z}, {0, 1, 0}, 0);
    expectNear({curve->points[3].x, curve->points[3].y, curve->points[3].z}, {3, 2, 1}, 0);
    for (int i = 0; i < 3; ++i)
        expectNear(textbookValue(*curve, i), points[i], 1e-9);
}
