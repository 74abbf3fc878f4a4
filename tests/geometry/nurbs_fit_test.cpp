// NURBS curves that are fitted to long rows of points

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

#include "core/geometry/fitting.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

// Fits curves to rows of points and checks that they keep close to the row, do not wiggle, keep
// corners and stay valid for awkward rows. Each row first becomes a curve of order 2 in
// polyline(), which stores the coordinates multiplied by the weight 2, and this goes to
// VN_fitNurbsCurve(). The checks rest on one rule: the parameter of a fitted curve is the length
// travelled along the row, counted from 0. So farthest() finds the place of a point from its
// distance, and polygonLength() can be compared with the parameter range.
static CurvePtr polyline(const std::vector<VN_Dvector> &points, bool closed = false)
{
    CurvePtr curve(VN_nurbsCrvAllocate());
    curve->dir.order = 2;
    curve->dir.closed = closed;
    curve->dir.noPoints = int(points.size());
    curve->points = VN_nurbsPointsAllocate(int(points.size()));
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x * 2, points[i].y * 2, points[i].z * 2, 2, 0};
    VN_knotsCrvReparametrization(curve.get());
    return curve;
}

// The largest distance between the points and the curve, each at the point's length along the row
static double farthest(const __VN_NurbsCrv *curve, std::vector<VN_Dvector> row, size_t first = 0)
{
    // A closed curve may begin at a corner in the middle of the row, so the distances have to be
    // counted from that point. The row is a copy, and the caller's order stays as it was.
    std::rotate(row.begin(), row.begin() + first, row.end());
    double largest = 0, distance = 0;
    for (size_t i = 0; i < row.size(); ++i) {
        // Repeated points add a length of 0, so they are all compared with the same place on the
        // curve.
        distance += i ? length(row[i] - row[i - 1]) : 0;
        largest = std::max(largest, length(VN_nurbsCrvValue(curve, distance) - row[i]));
    }
    return largest;
}

static double polygonLength(const __VN_NurbsCrv *curve)
{
    // Adds up short chords. The sum grows with each swing of the curve, even where the curve meets
    // all the points of the row.
    double sum = 0;
    VN_Dvector last = VN_nurbsCrvValue(curve, curve->dir.start);
    for (const double u : along(curve->dir, 5000)) {
        const VN_Dvector point = VN_nurbsCrvValue(curve, u);
        sum += length(point - last);
        last = point;
    }
    return sum;
}

// The parameter t stops one step before 1: with 4 points it is 0, 0.25, 0.5 and 0.75. A closed row
// therefore doesn't repeat its first point at the end.
static std::vector<VN_Dvector> sampled(int count, const std::function<VN_Dvector(double t)> &pointAt)
{
    std::vector<VN_Dvector> points;
    for (int i = 0; i < count; ++i)
        points.push_back(pointAt(double(i) / count));
    return points;
}

TEST(NurbsFit, PassesEachPointWithinTheToleranceWithoutWigglesBetweenThem)
{
    const struct {
        const char *name;
        bool closed;
        std::vector<VN_Dvector> row;
    } cases[] = {
        {"spiral", false,
         sampled(2000,
                 [](double t) {
                     return VN_Dvector{10 * t * std::cos(20 * t), 10 * t * std::sin(20 * t), t};
                 })},
        {"uneven steps", false,
         sampled(400,
                 [](double t) {
                     // The cube makes the steps grow along the row, from nearly nothing to almost
                     // a whole unit.
                     return VN_Dvector{100 * t * t * t, std::sin(40 * t), 0};
                 })},
        {"trembling hand", false,
         sampled(700,
                 [](double t) {
                     // The second sine adds a tremor of 0.01, which is above the smallest
                     // tolerance below, equal to the middle one and far under the largest.
                     return VN_Dvector{50 * t, 5 * std::sin(9 * t) + 0.01 * std::sin(1e5 * t * t), 0};
                 })},
        {"ring", true,
         sampled(500,
                 [](double t) {
                     return VN_Dvector{5 * std::cos(2 * M_PI * t), 0, 3 * std::sin(2 * M_PI * t)};
                 })},
    };
    for (const auto &c : cases)
        for (const int order : {3, 4, 5, 7}) {
            // Starts above any real number of points, so that the first and strictest tolerance
            // passes. It begins anew for each order, as the numbers are only comparable within
            // one.
            int former = 1 << 30;
            for (const double tolerance : {1e-4, 0.01, 0.3}) {
                SCOPED_TRACE(std::string(c.name) + " order " + std::to_string(order) + " tolerance " +
                             std::to_string(tolerance));
                const CurvePtr line = polyline(c.row, c.closed);
                const CurvePtr fitted(VN_fitNurbsCurve(line.get(), order, tolerance, 60));
                // Stops here on a null result, because the following lines read the curve.
                ASSERT_TRUE(fitted && vn_nurbsDirValid(&fitted->dir));
                EXPECT_EQ(fitted->dir.order, order);
                EXPECT_EQ(fitted->dir.closed != 0, c.closed);
                // The factor leaves a thousandth of the tolerance for rounding.
                EXPECT_LE(farthest(fitted.get(), c.row), tolerance * 1.001);
                // High degrees follow a tremor badly
                const double longest = order > 4 && tolerance < 0.001 ? 1.3 : 1.02;
                // The range is the length of the row, so 1.02 lets the curve be at most 2% longer
                // than the straight steps between the points.
                EXPECT_LT(polygonLength(fitted.get()), longest * (fitted->dir.end - fitted->dir.start));
                // The tolerances rise, and a looser one must never need more control points than
                // the stricter one before it.
                EXPECT_LE(fitted->dir.noPoints, former);
                former = fitted->dir.noPoints;
            }
        }
}

// For such rows, the system of equations is nearly singular.
TEST(NurbsFit, ARowOfZigzagsWithoutCornersStaysInItsPlace)
{
    // The fixed seed gives the same rows in each run, so the row number in a failure message is
    // enough to find the case again.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> upToOne;
    // Ends at the first row that fails instead of reporting hundreds of others.
    for (int i = 0; i < 300 && !::testing::Test::HasFailure(); ++i) {
        const int order = 3 + i % 3;
        const bool closed = i % 2;
        SCOPED_TRACE("row " + std::to_string(i) + " order " + std::to_string(order));
        std::vector<VN_Dvector> row;
        for (int point = 0; point < 8 + i; ++point)
            row.push_back({point + 3 * upToOne(random), 2 * upToOne(random), upToOne(random)});
        // No turn can exceed 180 degrees, so none of the zigzags counts as a corner. The tolerance
        // runs from 0.1 down to 0.1 / 7. The temporary polyline lives until the end of this
        // statement, long enough for the fit to read it.
        const CurvePtr fitted(VN_fitNurbsCurve(polyline(row, closed).get(), order, 0.1 / (1 + i % 7), 180));
        ASSERT_TRUE(fitted && vn_nurbsDirValid(&fitted->dir));
        if (!closed) {
            EXPECT_LE(farthest(fitted.get(), row), 0.1001 / (1 + i % 7));
        }
        // A nearly singular system can throw control points far away. The curve would then become
        // much longer than its row, which this limit notices for closed rows too.
        EXPECT_LT(polygonLength(fitted.get()), 2 * (fitted->dir.end - fitted->dir.start));
    }
}

TEST(NurbsFit, KeepsCorners)
{
    // Each side has ten points
    const auto polygon = [](std::vector<VN_Dvector> corners, bool closed) {
        std::vector<VN_Dvector> row;
        // An open row has one side fewer than corners. In a closed one, the remainder leads the
        // last side back to the first corner. Each side leaves out its end, which the next side or
        // the line below adds.
        for (size_t i = 0; i + !closed < corners.size(); ++i)
            for (int step = 0; step < 10; ++step)
                row.push_back(corners[i] + (corners[(i + 1) % corners.size()] - corners[i]) * (step / 10.0));
        if (!closed)
            row.push_back(corners.back());
        return row;
    };
    const VN_Dvector square[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    const struct {
        const char *name;
        bool closed;
        std::vector<VN_Dvector> row;
        size_t first; // the point at which the curve begins
        std::vector<double> corners;
    } cases[] = {
        {"hook", false, polygon({square, square + 3}, false), 0, {4}},
        {"square", true, polygon({square, square + 4}, true), 0, {0, 4, 8, 12}},
        {"drop",
         true,
         sampled(90,
                 [](double t) {
                     // At t = 0.8 the turn is exactly pi, where both coordinates are 0 and the
                     // outline has its corner. With 90 points, that is point 72, the start
                     // expected for this case.
                     const double turn = M_PI * (2 * t - 0.6);
                     return VN_Dvector{std::sin(turn) * (1 + std::cos(turn)),
                                       -std::fabs(2 * std::cos(turn / 2)), 0};
                 }),
         72,
         {0}},
        {"paused at the corner", false, {{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 2, 0}}, 0, {2}},
    };
    for (const auto &c : cases)
        for (const int order : {3, 4, 6}) {
            SCOPED_TRACE(std::string(c.name) + " order " + std::to_string(order));
            const CurvePtr fitted(VN_fitNurbsCurve(polyline(c.row, c.closed).get(), order, 0.001, 60));
            ASSERT_TRUE(fitted && vn_nurbsDirValid(&fitted->dir));
            EXPECT_EQ(fitted->dir.closed != 0, c.closed);
            EXPECT_LE(farthest(fitted.get(), c.row, c.first), 0.00101);
            // A curve of order n can change its direction sharply where n - 1 knots coincide, for
            // example three knots for order 4. Fewer would round the corner off, and more would
            // not be valid inside a curve.
            const std::vector<double> knots = knotsOf(fitted->dir);
            for (const double corner : c.corners)
                EXPECT_EQ(std::count_if(knots.begin(), knots.end(),
                                        [=](double knot) { return std::fabs(knot - corner) < 1e-9; }),
                          order - 1)
                    << corner;
        }
}

// A drop has one corner. Its only span would leave fewer points than a closed curve needs.
TEST(NurbsFit, ASmallClosedStrokeWithOneCornerStaysVisible)
{
    // The outline leaves the origin at t = 0 and comes back to it at another angle, so the corner
    // is point 0 and farthest() needs no rotation.
    const std::vector<VN_Dvector> drop = sampled(40, [](double t) {
        return VN_Dvector{std::sin(M_PI * t), 0.5 * std::sin(2 * M_PI * t) * std::sin(M_PI * t), 0};
    });
    // The drop is only 1 wide, so the largest tolerance would even allow a curve that shrinks to
    // almost nothing. It must still be closed and valid.
    for (int order = 3; order <= 7; ++order)
        for (const double tolerance : {0.01, 0.1, 1.0}) {
            SCOPED_TRACE(std::to_string(order) + " " + std::to_string(tolerance));
            const CurvePtr fitted(
                VN_fitNurbsCurve(polyline(drop, /*closed=*/true).get(), order, tolerance, 60));
            ASSERT_TRUE(fitted && fitted->dir.closed && vn_nurbsDirValid(&fitted->dir));
            EXPECT_LE(farthest(fitted.get(), drop), tolerance * 1.001);
        }
}

TEST(NurbsFit, FewPointsGiveTheSimplestCurve)
{
    const struct {
        const char *why;
        bool closed;
        std::vector<VN_Dvector> row;
        // The expected number of control points, or 0 where the knots are checked instead. The
        // lens has two spans of order 4 with four points each, which share both corners: 4 + 4 - 2
        // = 6.
        int points;
    } cases[] = {
        {"a line", false, {{0, 0, 0}, {3, 0, 0}}, 4},
        {"a parabola", false, {{0, 0, 0}, {1, 0.3, 0}, {2, 0, 0}}, 4},
        {"a lens with two corners", true, {{0, 0, 0}, {2, 0.5, 0}, {4, 0, 0}, {2, -0.5, 0}}, 6},
        {"a hexagon turns by just the angle", true,
         sampled(6,
                 [](double t) {
                     return VN_Dvector{std::cos(2 * M_PI * t), std::sin(2 * M_PI * t), 0};
                 }),
         0},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        const CurvePtr fitted(VN_fitNurbsCurve(polyline(c.row, c.closed).get(), 4, 1e-6, 60));
        ASSERT_TRUE(fitted && vn_nurbsDirValid(&fitted->dir));
        EXPECT_LE(farthest(fitted.get(), c.row), 1.1e-6);
        // The hexagon turns by 60 degrees at each point, which is the limit itself and not yet a
        // corner. A corner would show as repeated knots, so no two neighbours may be equal.
        if (c.points)
            EXPECT_EQ(fitted->dir.noPoints, c.points);
        else
            EXPECT_TRUE(std::adjacent_find(fitted->dir.knots, fitted->dir.knots + fitted->dir.noKnots) ==
                        fitted->dir.knots + fitted->dir.noKnots);
    }

    const CurvePtr line = polyline({{0, 0, 0}, {3, 0, 0}}), dot = polyline({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}});
    const CurvePtr straight(VN_fitNurbsCurve(line.get(), 4, 0.1, 60));
    // The four control points of the line from 0 to 3 lie evenly at 0, 1, 2 and 3, which makes the
    // speed along it constant.
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(straight->points[i].x, i, 1e-12);
    // For order 2 the input itself comes back. It must not go into a second CurvePtr, as both
    // would then free the same curve.
    EXPECT_EQ(VN_fitNurbsCurve(line.get(), 2, 0.1, 60), line.get());
    EXPECT_EQ(VN_fitNurbsCurve(line.get(), 1, 0.1, 60), nullptr);
    // All points of the dot coincide, so the row has no length that could serve as a parameter.
    EXPECT_EQ(VN_fitNurbsCurve(dot.get(), 4, 0.1, 60), nullptr);
}
