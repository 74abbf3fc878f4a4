/*
 * Checks the plane geometry behind trim loops: where two lines meet, whether a point lies in a
 * polygon, whether one loop lies in another and whether a curve runs along the border of a
 * surface. It also checks the knots of newly made curves. The loop tests build closed curves of
 * straight pieces with newLoop, and whoever calls it must destroy the result.
 */
#include <gtest/gtest.h>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/plane_tests.h"
#include "tests/geometry/sample_nurbs.h"

TEST(PlaneTests, LinesMeetBeyondTheirPoints)
{
    VN_DblPnt point = {0, 0, 7};
    double s = -1, t = -1;
    // The lines are not limited to their two points: they meet at x = 2, twice as far as the first
    // line's second point, so s is 2 and t is .5. The z value isn't written and stays 7.
    EXPECT_EQ(vn_nurbsTrimComputeLineInter({0, 0, 0}, {1, 0, 0}, {2, -1, 0}, {2, 1, 0}, &point, &s, &t), 1);
    expectNear(point, {2, 0, 7}, 1e-12);
    EXPECT_DOUBLE_EQ(s, 2);
    EXPECT_DOUBLE_EQ(t, 0.5);

    EXPECT_EQ(vn_nurbsTrimComputeLineInter({0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}, &point, &s, &t), 0);
    // Parallel lines return 0 and leave s as the call before set it.
    EXPECT_DOUBLE_EQ(s, 2);
}

TEST(PlaneTests, AHalfLineCountsEachCrossingOnce)
{
    const std::vector<VN_DblPnt> square = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    const std::vector<VN_DblPnt> notched = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {1, 1, 0}, {0, 2, 0}};
    const std::vector<VN_DblPnt> upright = {{0, 0, 0}, {10, 0, 0}, {10, 0, 1}, {0, 0, 1}}; // in the XZ plane
    const VN_Dvector z = {0, 0, 1}, y = {0, 1, 0};
    // The half line starts at `point` and runs on through `towards`, as seen along `view`. An odd
    // number of crossings means inside. A corner belongs to two edges but must count once if the
    // line passes through there, and not change the result if it is merely touched, as at {1, 1}
    // of the notched polygon.
    const struct {
        const char *what;
        const std::vector<VN_DblPnt> &polygon;
        VN_DblPnt point, towards;
        VN_Dvector view;
        int inside;
    } cases[] = {
        {"inside", square, {.5, .5, 0}, {2, .5, 0}, z, 1},
        {"outside", square, {1.5, .5, 0}, {2, .5, 0}, z, 0},
        {"polygon behind", square, {1.5, .5, 0}, {1.6, .5, 0}, z, 0},
        {"polygon ahead", square, {-1.5, .5, 0}, {0, .5, 0}, z, 0},
        {"straight along the view", square, {.5, .5, 0}, {.5, .5, 5}, z, 0},
        {"through a corner beyond it", square, {.25, .25, 0}, {2, 2, 0}, z, 1},
        {"to each corner: 1", square, {.5, .5, 0}, {0, 0, 0}, z, 1},
        {"to each corner: 2", square, {.5, .5, 0}, {1, 0, 0}, z, 1},
        {"to each corner: 3", square, {.5, .5, 0}, {1, 1, 0}, z, 1},
        {"to each corner: 4", square, {.5, .5, 0}, {0, 1, 0}, z, 1},
        {"touches a corner, then crosses", notched, {.5, 1, 0}, {3, 1, 0}, z, 1},
        {"along an edge", square, {-1, 0, 0}, {3, 0, 0}, z, 0},
        {"a plane across x and y", upright, {5, 0, .5}, {20, 0, .7}, y, 1},
        {"the same, outside", upright, {-5, 0, .5}, {20, 0, .7}, y, 0},
    };
    for (const auto &c : cases)
        EXPECT_EQ(vn_nurbsCurveOrientPointInCurve(c.polygon.data(), int(c.polygon.size()), c.point, c.towards,
                                                  c.view),
                  c.inside)
            << c.what;
}

TEST(TrimLoop, NewCurvesCanBeEvaluated)
{
    // Open curves get points + order - 2 knots, with 5 + 4 - 2 = 7 in the first row, and end at
    // points - order + 1 = 2. Closed ones get points + 1 knots, and end at the number of points.
    const struct {
        bool closed;
        int points, order;
        std::vector<double> knots;
        double end;
    } cases[] = {{false, 5, 4, {0, 0, 0, 1, 2, 2, 2}, 2},
                 {false, 4, 2, {0, 1, 2, 3}, 3},
                 {true, 4, 2, {0, 1, 2, 3, 4}, 4},
                 {true, 5, 4, {0, 1, 2, 3, 4, 5}, 5}};
    for (const auto &c : cases) {
        CurvePtr curve(c.closed ? VN_nurbsCompGetClosedNC(c.points, c.order, 6)
                                : VN_nurbsCompGetOpenNC(c.points, c.order, 6));
        EXPECT_EQ(knotsOf(curve->dir), c.knots);
        EXPECT_EQ(curve->dir.start, 0);
        EXPECT_EQ(curve->dir.end, c.end);
        EXPECT_EQ(curve->noStep, 6);
        EXPECT_TRUE(vn_nurbsDirValid(&curve->dir));
    }
}

static CompositeCurve *newLoop(const std::vector<VN_DblPnt> &points)
{
    __VN_NurbsCrv *curve = VN_nurbsCompGetClosedNC(int(points.size()), 2, 1);
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x, points[i].y, 0, 1, 0};
    // The composite curve takes over the new curve, which is not freed here.
    return vn_nurbsCompositeCurveCreate(curve, {}, /*hole=*/1);
}

TEST(TrimLoop, KnowsWhatLiesInsideIt)
{
    const std::vector<VN_DblPnt> outer = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
    const struct {
        const char *what;
        std::vector<VN_DblPnt> points;
        int inside;
    } cases[] = {
        {"inside", {{1, 1, 0}, {2, 1, 0}, {2, 2, 0}}, 1},
        {"beside", {{5, 1, 0}, {6, 1, 0}, {6, 2, 0}}, 0},
        {"around", {{-1, -1, 0}, {9, -1, 0}, {9, 9, 0}, {-1, 9, 0}}, 0},
        {"first points in one place", {{1, 1, 0}, {1, 1, 0}, {1.00001, 1, 0}, {2, 1, 0}}, 1},
    };
    CompositeCurve *around = newLoop(outer);
    for (const auto &c : cases) {
        CompositeCurve *loop = newLoop(c.points);
        EXPECT_EQ(vn_nurbsCompCurveInCurve(loop, around), c.inside) << c.what;
        // Destroying also clears the caller's pointer, which the next line checks.
        vn_nurbsCompositeCurveDestroy(reinterpret_cast<void **>(&loop));
        EXPECT_FALSE(loop);
    }
    EXPECT_EQ(vn_nurbsCompCurveInCurve(nullptr, around), 0);
    vn_nurbsCompositeCurveDestroy(reinterpret_cast<void **>(&around));
}

TEST(TrimLoop, KnowsTheBorder)
{
    SurfacePtr square = makeSquare();
    CurvePtr curve(VN_nurbsCompGetClosedNC(5, 2, 1));
    const double corners[5][2] = {{0, 0}, {1, 0}, {1, .5}, {1, 1}, {0, 1}};
    for (int i = 0; i < 5; ++i)
        curve->points[i] = {corners[i][0], corners[i][1], 0, 1, 0};
    EXPECT_EQ(VN_nurbsSrfCrvOnBorder(square.get(), curve.get()), 1);
    // Moves the middle point of the right edge inwards. At 2e-6 the curve no longer counts as
    // lying on the border, at 5e-7 it still does.
    curve->points[2].x = 1 - 2e-6;
    EXPECT_EQ(VN_nurbsSrfCrvOnBorder(square.get(), curve.get()), 0);
    curve->points[2].x = 1 - 5e-7;
    EXPECT_EQ(VN_nurbsSrfCrvOnBorder(square.get(), curve.get()), 1);
}
