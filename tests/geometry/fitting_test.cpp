// Curves that are fitted to rows of points

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/geometry/fitting.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_spline.h"

// Fits one bezier curve to the points. VN_fitBezCurve writes its keys to the spline in the global
// VN_cBez, so this must be set before the call. It is cleared afterwards, since the caller owns
// the spline and may free it at any time.
static SplinePtr fit(const std::vector<VN_DblPnt> &points, double tolerance)
{
    SplinePtr result = makeSpline(VN_SPLINETYPE_BEZIER, {});
    VN_cBez = result.get();
    VN_fitBezCurve(points.data(), int(points.size()), tolerance);
    VN_cBez = nullptr;
    return result;
}

// The tolerance is a squared distance.
TEST(BezierFit, StaysNearItsPointsWithFewKeys)
{
    std::vector<VN_DblPnt> spiral;
    for (int i = 0; i <= 2000; ++i) {
        const double turn = i * 0.01;
        spiral.push_back({turn * std::cos(turn), turn * std::sin(turn), turn});
    }
    // Beginning with the number of points (2001) demands that even the tightest tolerance saves
    // keys. After that, each looser tolerance must give fewer keys than the one before.
    int former = int(spiral.size());
    for (const double tolerance : {1e-6, 1e-3, 1e-1, 4.0}) {
        SCOPED_TRACE(tolerance);
        const SplinePtr curve = fit(spiral, tolerance);
        EXPECT_LT(curve->nbKey, former);
        former = curve->nbKey;

        std::vector<VN_Dvector> samples;
        for (int i = 0; i <= 200 * VN_splineNbSegment(curve.get()); ++i)
            samples.push_back(toDouble(valueAt(curve, float(i) / 200)));
        // Every 37th point is enough and keeps the search short.
        for (size_t i = 0; i < spiral.size(); i += 37) {
            double nearest = 1e9;
            for (size_t s = 1; s < samples.size(); ++s) {
                // The distance is measured to the line between two samples, not to the samples, so
                // that their spacing adds next to nothing. The clamp keeps the nearest place
                // within the leg: a quotient of 1.3, past its end, becomes 1.
                const VN_Dvector leg = samples[s] - samples[s - 1], from = spiral[i] - samples[s - 1];
                const VN_Dvector offset = from - std::clamp(dot(from, leg) / dot(leg, leg), 0.0, 1.0) * leg;
                nearest = std::min(nearest, dot(offset, offset));
            }
            // Both sides are squared: a tolerance of 4 lets the curve pass up to 2 units away.
            EXPECT_LT(nearest, tolerance + 1e-9) << "point " << i;
        }
    }
}

TEST(BezierFit, PutsHandlesAtAThirdOfAStraightLine)
{
    const SplinePtr line = fit({{0, 0, 0}, {3, 0, 0}}, 0.01);
    ASSERT_EQ(2, line->nbKey);
    // Each key gives three points: the handle before it, the key and the handle after it. On a
    // line of length 3 a third is 1, and the outer handles mirror the inner ones, at -1 and 4.
    const VN_Vector expected[] = {{-1, 0, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}};
    for (int i = 0; i < 6; ++i) {
        VN_Vector point;
        VN_bezierGetPoint(line.get(), i, &point);
        EXPECT_LT(apart(point, expected[i]), 1e-5) << i;
    }
    // Points along a straight line need no keys between the ends, and points without any extent
    // still give two keys.
    EXPECT_EQ(2, fit({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}}, 0.01)->nbKey);
    EXPECT_EQ(2, fit({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, 0.01)->nbKey) << "all in one place";
}

TEST(BezierFit, KeepsTheCornersOfACurve)
{
    // The open curve turns only at (2, 0, 0), so its two ends and this corner remain of five
    // points. In the closed square every point is a corner. In both, keys[1] is a corner, which
    // the check of the constraint needs.
    const struct {
        Loop positions;
        bool closed;
        int keys;
    } cases[] = {{{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}}, false, 3},
                 {{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}, true, 4}};
    for (const auto &c : cases) {
        const SplinePtr curve = makeSpline(VN_SPLINETYPE_LINEAR, c.positions, c.closed);
        const SplinePtr fitted(VN_fitCurve(curve.get(), /*angle=*/1.007, /*tolerance=*/0.01));
        ASSERT_NE(nullptr, fitted);
        EXPECT_EQ(c.keys, fitted->nbKey);
        EXPECT_EQ(c.closed, fitted->closed != 0);
        EXPECT_EQ(VN_HANDLES_FREE, fitted->keys[1].constraint) << "handles of a corner are free";
    }
    VN_cBez = nullptr;
}

// --- outlines

// Points along the sides of a polygon, one for each pixel, beginning `start` pixels after the first corner
static std::vector<VN_Vector> trace(const std::vector<VN_DblPnt> &corners, int start)
{
    std::vector<VN_Vector> points;
    for (size_t i = 0; i < corners.size(); ++i) {
        const VN_Dvector side = corners[(i + 1) % corners.size()] - corners[i];
        // The longer of the two extents sets the steps, so neighbours differ by one pixel along
        // that axis. From (0, 0) to (100, 10) there are 100 steps.
        const int steps = int(std::max(std::fabs(side.x), std::fabs(side.y)));
        // The end of the side is left out, as the next side begins with it. Otherwise each corner
        // would be there twice.
        for (int step = 0; step < steps; ++step) {
            const VN_Dvector point = corners[i] + side * (double(step) / steps);
            points.push_back({float(std::round(point.x)), float(std::round(point.y)), 0});
        }
    }
    // `start` must not exceed the number of points. The first point is repeated only after the
    // rotation, so that the outline closes wherever it begins.
    std::rotate(points.begin(), points.begin() + start, points.end());
    points.push_back(points[0]);
    return points;
}

static std::vector<VN_DblPnt> roundOutline(double radius)
{
    std::vector<VN_DblPnt> points;
    for (int i = 0; i < 60; ++i)
        points.push_back({radius * std::cos(i * M_PI / 30), radius * std::sin(i * M_PI / 30), 0});
    return points;
}

// The indices of all marks that are not zero, in ascending order.
static std::vector<int> marked(const std::vector<int16_t> &marks)
{
    std::vector<int> result;
    for (size_t i = 0; i < marks.size(); ++i)
        if (marks[i])
            result.push_back(int(i));
    return result;
}

TEST(ContourFit, FindsCornersWhereverTheOutlineBegins)
{
    const std::vector<VN_DblPnt> square = {{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}};
    // The corners of the square are at 0, 100, 200 and 300 of its 400 points, and a start at 50
    // shifts them to 350, 50, 150 and 250. The wedge has 100 + 20 + 100 points with corners at 0,
    // 100 and 120. Beginning at 150, these are found at 70, 170 and 190. An outline without
    // corners gets one mark, at its first point.
    const struct {
        const char *why;
        std::vector<VN_DblPnt> shape;
        int start;
        std::vector<int> corners;
    } cases[] = {
        {"within a side", square, 50, {50, 150, 250, 350}},
        {"at a corner", square, 0, {0, 100, 200, 300}},
        {"just after a corner", square, 3, {97, 197, 297, 397}},
        {"just before a corner", square, 98, {2, 102, 202, 302}},
        {"a sharp wedge", {{0, 0, 0}, {100, 10, 0}, {100, -10, 0}}, 150, {70, 170, 190}},
        {"round", roundOutline(60), 0, {0}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        std::vector<VN_Vector> points = trace(c.shape, c.start);
        my_contour contour = {int32_t(points.size()), points.data()};
        // The array has one mark more than there are points. It is filled with 7, so any entry
        // which VN_findDiscontinuity does not write itself turns up in the list of corners.
        std::vector<int16_t> marks(points.size() + 1, 7);
        VN_findDiscontinuity(&contour, marks.data());
        EXPECT_EQ(marked(marks), c.corners);
    }
}

TEST(ContourFit, FollowsTheOutline)
{
    const struct {
        const char *why;
        std::vector<VN_DblPnt> shape;
        int leastKeys, mostKeys;
        double near;
    } cases[] = {
        {"square", {{0, 0, 0}, {100, 0, 0}, {100, 100, 0}, {0, 100, 0}}, 4, 4, 1e-4},
        {"round", roundOutline(60), 3, 20, 2},
        {"as large as a few pixels", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 2, 12, 0.5},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        // Beginning one pixel after a corner puts the seam of the outline inside a side, where no
        // key is wanted: the square must still come out with exactly 4.
        std::vector<VN_Vector> points = trace(c.shape, 1);
        my_contour contour = {int32_t(points.size()), points.data()};
        std::vector<int16_t> marks(points.size() + 1);
        VN_findDiscontinuity(&contour, marks.data());
        const SplinePtr curve(VN_bezierFitContour(&contour, marks.data()));
        ASSERT_TRUE(curve && curve->closed);
        EXPECT_GE(curve->nbKey, c.leastKeys);
        EXPECT_LE(curve->nbKey, c.mostKeys);
        for (const VN_Vector &point : points) {
            float nearest = 1e9f;
            for (int i = 0; i <= 200 * VN_splineNbSegment(curve.get()); ++i)
                nearest = std::min(nearest, apart(valueAt(curve, float(i) / 200), point));
            // `near` is how far the fit itself may stray. The extra half pixel allows for the
            // rounding in trace().
            EXPECT_LT(nearest, c.near + 0.5) << point.x << " " << point.y;
        }
    }
    VN_cBez = nullptr;
}

TEST(ContourFit, OpenAndDegenerateOutlines)
{
    // An outline is closed if it returns to its first point and has some extent: three points
    // there and back are closed, four points in one place are not. Even an empty outline gives a
    // spline, only without keys.
    const struct {
        const char *why;
        std::vector<VN_Vector> points;
        bool closed;
        int keys;
    } cases[] = {{"nothing", {}, false, 0},
                 {"one point", {{1, 1, 0}}, false, 0},
                 {"a place", {{1, 1, 0}, {1, 1, 0}, {1, 1, 0}, {1, 1, 0}}, false, 0},
                 {"there and back", {{0, 0, 0}, {1, 0, 0}, {0, 0, 0}}, true, 2},
                 {"a gap of 12", {{0, 0, 0}, {6, 0, 0}, {12, 0, 0}, {12, 0, 0}}, false, 3}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.why);
        // my_contour takes a pointer to points that may be changed, so each case works on a copy.
        std::vector<VN_Vector> points = c.points;
        my_contour contour = {int32_t(points.size()), points.data()};
        std::vector<int16_t> marks(points.size() + 1);
        VN_findDiscontinuity(&contour, marks.data());
        const SplinePtr curve(VN_bezierFitContour(&contour, marks.data()));
        ASSERT_TRUE(curve);
        EXPECT_EQ(curve->nbKey, c.keys);
        EXPECT_EQ(curve->closed != 0, c.closed);
    }
    // The global is shared by all the fitting tests, and is left empty for whatever runs next.
    VN_cBez = nullptr;
}
