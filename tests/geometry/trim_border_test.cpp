/*
 * Checks how trim lines behave near the border and the seams of a surface's parameter range: which
 * edge a point belongs to, how a line is carried along the edges, and how it is cut, joined or
 * closed there. Lines turns lists of points into a VN_TrimStatus, borderOf supplies the range, a
 * vn_ function changes the status in place, and then expectPoints compares the points or areaOf
 * the signed areas. Surfaces are declared before the Lines that refer to them, so they outlive the
 * status. New statuses start from defaults that outlast a single test, so the test that changes
 * them also resets them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <stdlib.h>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/auto_border.h"
#include "core/geometry/trim/for_effects/border_walk.h"
#include "core/geometry/trim/for_effects/clipping_stack.h"
#include "core/geometry/trim/for_effects/crossing_pieces.h"
#include "core/geometry/trim/for_effects/image_points.h"
#include "core/geometry/trim/for_effects/seam_cut.h"
#include "core/geometry/trim/for_effects/seam_join.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/geometry/trim/trim.h"
#include "tests/geometry/sample_nurbs.h"

namespace
{
// The default for `flags` lets the tables below write unmarked points as {u, v}. Marked ones add
// IN, OUT or VN_TRIM_BORDER_END as a third value.
struct Point {
    double u, v;
    int flags = 0;
};
using Points = std::vector<Point>;

constexpr int IN = VN_TRIM_COMES_IN, OUT = VN_TRIM_GOES_OUT;

// Trim lines on a surface
class Lines
{
  public:
    // Builds a status that the object owns, with one line for each list. An empty list gives a
    // line without points, which several tests use as the place for a function's output.
    explicit Lines(const std::vector<Points> &lines, int dir = 0) : status(vn_trimStatAllocate())
    {
        // The count has to be set before vn_trimLineAllocate, which gets nothing but the status to
        // tell it how many lines are needed.
        status->numLines = int32_t(lines.size());
        vn_trimLineAllocate(status);
        for (size_t i = 0; i < lines.size(); ++i) {
            status->lines[i]->dir = dir;
            for (const Point &point : lines[i]) {
                vn_trmDataIns(status->lines[i], point.u, point.v);
                // vn_trmDataIns takes no flags, so the mark is written afterwards to the point
                // that was just appended, which is `last`.
                status->lines[i]->last->flags = point.flags;
            }
        }
    }
    ~Lines() { vn_trimStatDispose(status); }
    // A copy would hold the same status, and both destructors would dispose of it.
    Lines(const Lines &) = delete;
    Lines &operator=(const Lines &) = delete;

    VN_trimLine *operator[](int i) const { return status->lines[i]; }
    // The pointer is fixed but what it points to is not: the functions under test change numLines
    // and the lines, and some tests set srf here before the call.
    VN_TrimStatus *const status;
};
} // namespace

// A surface whose parameters go from `start` to `start` + 1, with steps of a quarter
static vn_Border borderOf(bool closedU, bool closedV, double start = 0)
{
    return {{start, start + 1, closedU, .25}, {start, start + 1, closedV, .25}};
}

// Compares positions only, so tests that care about flags check them separately. Surplus points
// are counted but not compared, as `expected` has no entry for them. The count is then checked
// against the list and against numPts, which must agree with the real length of the chain.
static void expectPoints(const VN_trimLine &line, const Points &expected, const char *what)
{
    size_t i = 0;
    for (const VN_trimData *point = line.first; point; point = point->next, ++i)
        if (i < expected.size()) {
            EXPECT_NEAR(expected[i].u, point->u, 1e-9) << what << ", point " << i;
            EXPECT_NEAR(expected[i].v, point->v, 1e-9) << what << ", point " << i;
        }
    EXPECT_EQ(expected.size(), i) << what;
    EXPECT_EQ(line.numPts, int(i)) << what;
}

// Above 0 for a line that runs counterclockwise
static double areaOf(const VN_trimLine &line)
{
    // Sums the cross products of neighbouring points, with the last one paired with the first. A
    // line therefore counts as closed without repeating its first point, and a repeated one adds
    // 0. The square from .2 to .8 gives .36, or -.36 when it runs clockwise.
    double area = 0;
    for (const VN_trimData *point = line.first; point; point = point->next) {
        const VN_trimData *next = point->next ? point->next : line.first;
        area += (point->u * next->v - next->u * point->v) / 2;
    }
    return area;
}

TEST(TrimBorder, PointsBelongToEdges)
{
    // The nearest edge exists even in the middle, while the band is limited: .02 from an edge is
    // inside it, .1 is not. Ties are fixed too: {.5, .5} is equally far from four edges and goes
    // to VN_EDGE_U_END, {.02, .02} goes to VN_EDGE_U_START. The last row lies beyond the border
    // and still belongs to the edge that it passed.
    const struct {
        double u, v;
        int nearest, band;
    } cases[] = {
        {.5, .5, VN_EDGE_U_END, VN_NO_EDGE},          {.01, .02, VN_EDGE_U_START, VN_EDGE_U_START},
        {.02, .01, VN_EDGE_V_START, VN_EDGE_V_START}, {.02, .02, VN_EDGE_U_START, VN_EDGE_U_START},
        {.7, .9, VN_EDGE_V_END, VN_NO_EDGE},          {.5, 1.01, VN_EDGE_V_END, VN_EDGE_V_END},
    };
    // The run from 3 to 4 fails if a distance is measured from 0 instead of from the start of the
    // range.
    for (const double start : {0.0, 3.0})
        for (const auto &row : cases) {
            const vn_Border border = borderOf(/*closedU=*/false, /*closedV=*/false, start);
            EXPECT_EQ(row.nearest, vn_nearestEdge(border, start + row.u, start + row.v))
                << row.u << " " << row.v;
            EXPECT_EQ(row.band, vn_edgeBand(border, start + row.u, start + row.v)) << row.u << " " << row.v;
        }
}

TEST(TrimBorder, PointsSnapToEdgesAndCorners)
{
    // A point 1e-6 from its edge is moved onto it and marked, one at 1e-5 stays untouched. Near a
    // corner both coordinates are moved, and `edge` changes to the other edge that meets there:
    // VN_EDGE_U_START becomes VN_EDGE_V_START at {0, 0}.
    const struct {
        Point from, to;
        vn_BorderEdge edge, then;
    } cases[] = {
        {{1e-6, .5}, {0, .5, VN_TRIM_BORDER_END}, VN_EDGE_U_START, VN_EDGE_U_START},
        {{1e-5, .5}, {1e-5, .5}, VN_EDGE_U_START, VN_EDGE_U_START},
        {{1e-6, 1e-6}, {0, 0, VN_TRIM_BORDER_END}, VN_EDGE_U_START, VN_EDGE_V_START},
        {{1 - 1e-6, 1 - 1e-6}, {1, 1, VN_TRIM_BORDER_END}, VN_EDGE_V_END, VN_EDGE_U_END},
    };
    for (const auto &row : cases) {
        VN_trimData point = {row.from.u, row.from.v, 0, nullptr};
        vn_BorderEdge edge = row.edge;
        vn_snapToEdge(borderOf(/*closedU=*/false, /*closedV=*/false), &point, &edge);
        EXPECT_EQ(row.then, edge) << row.from.u;
        EXPECT_EQ(row.to.flags, point.flags) << row.from.u;
        // The comparison is exact on purpose: a snapped coordinate must equal the limit itself,
        // and a point that isn't snapped must not change at all.
        EXPECT_EQ(row.to.u, point.u);
        EXPECT_EQ(row.to.v, point.v);
    }
}

TEST(TrimBorder, TellsWhatLiesOnTheWayAlongIt)
{
    const vn_Border border = borderOf(/*closedU=*/false, /*closedV=*/false, 3);
    const VN_trimData left = {3, 3.5, 0, nullptr}, top = {3.5, 4, 0, nullptr}, right = {4, 3.5, 0, nullptr},
                      higher = {3, 3.7, 0, nullptr};
    // The signs below fit a walk from a to c that goes up the left edge, over the top and down the
    // right edge. The result is 1 if b is met on the way, otherwise -1. From top to left, for
    // instance, the walk passes right and then the corner {3, 3}.
    const auto side = [&](const VN_trimData &a, const VN_trimData &b, const VN_trimData &c) {
        const auto edge = [&](const VN_trimData &point) { return vn_nearestEdge(border, point.u, point.v); };
        return vn_perimeterSide(border, &a, &b, &c, edge(a), edge(b), edge(c));
    };
    EXPECT_EQ(1, side(left, top, right));
    EXPECT_EQ(-1, side(left, right, top));
    EXPECT_EQ(-1, side(right, top, left));
    EXPECT_EQ(-1, side(top, left, right));
    EXPECT_EQ(1, side(top, right, left)) << "over the start";
    // Here a and c are one point, so the way between them has no length or is a full round. The
    // sign then depends on whether b lies further up than a.
    EXPECT_EQ(1, side(left, higher, left));
    EXPECT_EQ(-1, side(higher, left, higher));
}

TEST(TrimBorder, WaysAlongEdgesHaveEvenSteps)
{
    // On an ordinary edge the steps count from `from`, and a step that would leave a short rest is
    // dropped: from 0 to .6 there is no point at .5, as only .1 would remain. Along a seam the
    // points stay at fixed multiples of .25, whatever the ends are, so that walks in both
    // directions meet the same points. In the last row both ends are already in the line, at its
    // end and its beginning, and only .25 is added.
    const struct {
        const char *what;
        bool closedV;
        Points line;
        double from, to;
        Points expected;
    } cases[] = {
        {"a whole edge", false, {}, 0, 1, {{0, 0}, {.25, 0}, {.5, 0}, {.75, 0}, {1, 0}}},
        {"no short last step", false, {}, 0, .6, {{0, 0}, {.25, 0}, {.6, 0}}},
        {"a seam has its own steps", true, {}, .1, .6, {{.1, 0}, {.25, 0}, {.5, 0}, {.6, 0}}},
        {"and back the same", true, {}, .6, .1, {{.6, 0}, {.5, 0}, {.25, 0}, {.1, 0}}},
        {"from a step of the seam", true, {}, .25, .6, {{.25, 0}, {.5, 0}, {.6, 0}}},
        {"ends that are there", false, {{.5, 0}, {0, 0}}, 0, .5, {{.5, 0}, {0, 0}, {.25, 0}}},
    };
    for (const double start : {0.0, 3.0})
        for (const auto &row : cases) {
            // Works on its own copy, so the row can be used again for the next start. Rebuilding a
            // point from two values drops its flags, which doesn't matter as expectPoints ignores
            // them.
            const auto moved = [&](Points points) {
                for (Point &point : points)
                    point = {point.u + start, point.v + start};
                return points;
            };
            const Lines lines({moved(row.line)});
            vn_addEdgeStepsU(borderOf(/*closedU=*/false, row.closedV, start), lines[0], start,
                             start + row.from, start + row.to);
            expectPoints(*lines[0], moved(row.expected), row.what);
        }
}

TEST(TrimBorder, WaysGoRoundCorners)
{
    // The step is as long as an edge, so nothing is inserted between corners and the expected
    // lists stay short.
    const vn_Border border = {{0, 1, false, 1}, {0, 1, false, 1}}; // a border of corners only
    // Rising means up the left edge, right along the top, down the right edge and back along the
    // bottom. From .2 to .8 on the left edge the way is direct, but from .8 to .2 the target lies
    // behind, so the path passes four corners first. A start that is itself a corner must not
    // appear twice, and without an exit edge nothing is added.
    const struct {
        const char *what;
        bool rising;
        vn_BorderEdge exit, entry;
        VN_Dpoint2D from, to;
        Points expected;
    } cases[] = {
        {"ahead", true, VN_EDGE_U_START, VN_EDGE_U_START, {0, .2}, {0, .8}, {{0, .2}, {0, .8}}},
        {"all round",
         true,
         VN_EDGE_U_START,
         VN_EDGE_U_START,
         {0, .8},
         {0, .2},
         {{0, .8}, {0, 1}, {1, 1}, {1, 0}, {0, 0}, {0, .2}}},
        {"the other way",
         false,
         VN_EDGE_U_START,
         VN_EDGE_V_END,
         {0, .5},
         {.9, 1},
         {{0, .5}, {0, 0}, {1, 0}, {1, 1}, {.9, 1}}},
        {"from a corner", true, VN_EDGE_U_START, VN_EDGE_V_END, {0, 1}, {.9, 1}, {{0, 1}, {.9, 1}}},
        {"from no edge", true, VN_NO_EDGE, VN_EDGE_V_END, {0, 1}, {.9, 1}, {}},
    };
    for (const auto &row : cases) {
        const Lines lines(std::vector<Points>(1));
        (row.rising ? vn_addBorderPathPos : vn_addBorderPathNeg)(border, lines[0], row.exit, row.entry,
                                                                 row.from, row.to);
        expectPoints(*lines[0], row.expected, row.what);
    }
}

TEST(TrimBorder, PointsMeetAcrossSeams)
{
    const SurfacePtr square = makeSquare();
    // The ends u = 0 and u = 1 are one place only while the surface is closed in U. V stays open
    // in both rounds, so the same pair in V remains two different points.
    for (const bool closed : {false, true}) {
        square->uDir.closed = closed;
        EXPECT_EQ(closed ? VN_POINT_ACROSS_U : VN_POINT_OTHER, vn_uniqueD(square.get(), 0, .3, 1, .3));
        EXPECT_EQ(VN_POINT_OTHER, vn_uniqueD(square.get(), .3, 0, .3, 1));
        EXPECT_EQ(VN_POINT_SAME, vn_uniqueD(square.get(), .3, .3, .300005, .300005));
    }
    square->uDir.closed = 0;

    const double knots[] = {0, 0, 0, 1, 3, 3, 3};
    EXPECT_EQ(.5, vn_getEdgeSteps(knots, 6, 4));
    for (const double start : {0.0, 3.0}) {
        const vn_BorderRange range = borderOf(/*closedU=*/true, /*closedV=*/false, start).u;
        // Over the seam the way from .1 to .7 is .1 down to the start and .3 from the end, .4
        // together. The seam is met after a quarter of it, so the other coordinate is .2 + (.6 -
        // .2) / 4 = .3. Exchanging the two points must not change this.
        EXPECT_NEAR(.3, vn_seamCrossValue(range, start + .1, .2, start + .7, .6), 1e-9);
        EXPECT_NEAR(.3, vn_seamCrossValue(range, start + .7, .6, start + .1, .2), 1e-9);
    }
}

TEST(TrimBorder, SurfacesGetALoopRoundThemForHoles)
{
    for (const bool keeps : {false, true}) {
        const SurfacePtr srf = makeSquare();
        const Lines lines({{{.2, .2}, {.8, .2}, {.8, .8}, {.2, .8}}});
        vn_trmCrvBBox(borderOf(/*closedU=*/false, /*closedV=*/false), lines[0]);
        EXPECT_EQ(1, vn_handleAutoBorder(srf.get(), keeps, lines[0]));
        // Stops the test here if the count is wrong, as trims[0] is read below.
        ASSERT_EQ(keeps ? 0 : 1, srf->noTrims);
        EXPECT_EQ(!keeps, srf->autoBorder);
        if (!keeps) {
            EXPECT_EQ(1, srf->trims[0]->boundary);
            EXPECT_NEAR(1, areaOf(*srf->trims[0]->trimLine), 1e-9);
        }
    }

    // An island, and a hole that is cut round it: the border must become the first trim
    const SurfacePtr srf = makeSquare();
    ASSERT_TRUE(
        vn_nurbsTrimByLines(srf.get(), {{{.4, .4}, {.6, .4}, {.6, .6}, {.4, .6}}}, trimOpIntersection));
    ASSERT_EQ(1, srf->noTrims);
    // The address is kept to show later that the same trim has moved to place 1, rather than been
    // replaced by another one.
    const VN_NurbsCompCrv *island = srf->trims[0];
    const Lines lines({{{.2, .2}, {.8, .2}, {.8, .8}, {.2, .8}}});
    vn_trmCrvBBox(borderOf(/*closedU=*/false, /*closedV=*/false), lines[0]);
    EXPECT_EQ(1, vn_handleAutoBorder(srf.get(), false, lines[0]));
    ASSERT_EQ(2, srf->noTrims);
    EXPECT_EQ(island, srf->trims[1]);
    EXPECT_NEAR(1, areaOf(*srf->trims[0]->trimLine), 1e-9);
}

TEST(TrimBorder, ImagesGoToTheLinesThatTheyContinue)
{
    const SurfacePtr srf = makeSquare();
    // Stretches the surface tenfold in x and y while its parameters still go from 0 to 1, so
    // lengths in space and lengths in parameters differ.
    for (int i = 0; i < srf->noPoints; ++i) {
        srf->points[i].x *= 10;
        srf->points[i].y *= 10;
    }
    const struct {
        const char *what;
        int lines;
        std::vector<VN_Dpoint2D> images;
        std::vector<Points> expected;
    } cases[] = {
        {"as many as lines", 2, {{.5, 0}, {.1, 0}}, {{{.1, 0}}, {{.5, 0}}}},
        {"near ones share a line", 2, {{.5, 0}, {.1, 0}, {.11, 0}}, {{{.1, 0}}, {{.5, 0}}}},
        {"as far from the source, but apart", 3, {{.5, 0}, {0, .5}}, {{{.5, 0}}, {{0, .5}}, {}}},
    };
    for (const auto &row : cases) {
        const Lines lines(std::vector<Points>(row.lines));
        lines.status->srf = srf.get();
        // The array is handed over to the status, and the test doesn't free it. Entry 1 is filled
        // because 1 is the index passed to vn_addImageData.
        lines.status->sourcePoints = static_cast<VN_DblPnt *>(calloc(2, sizeof(VN_DblPnt)));
        lines.status->sourcePoints[1] = VN_nurbsSrfValue(srf.get(), 0, 0);
        std::vector<VN_DblPnt> points(row.images.size());
        vn_addImageData(lines.status, 1, int(row.images.size()), row.images.data(), points.data(),
                        /*crossed=*/true);
        for (int i = 0; i < row.lines; ++i) {
            expectPoints(*lines[i], row.expected[i], row.what);
            EXPECT_EQ(lines[i]->numPts, lines.status->imageCount[i]) << row.what;
            // With `crossed` set, a newly added point has to carry the mark for coming in.
            EXPECT_TRUE(!lines[i]->last || lines[i]->last->flags == IN) << row.what;
        }
    }
}

TEST(TrimBorder, TwoPlanesMeetInALine)
{
    const VN_DblPnt point = {1, 2, 3};
    // The three bits of i switch the x, y and z parts of the direction on, so 5 gives {2, 0, .5}.
    // This covers directions along the axes, in the coordinate planes and across them. 0 gives no
    // direction, for which the function must return 0.
    for (int i = 0; i < 8; ++i) {
        const VN_Dvector offset = {i & 1 ? 2.0 : 0, i & 2 ? -3.0 : 0, i & 4 ? .5 : 0};
        float p[8];
        ASSERT_EQ(i != 0, vn_divLnTo2Planes(point, offset, p)) << i;
        for (const float *plane : {p, p + 4}) {
            EXPECT_NEAR(0, plane[0] * point.x + plane[1] * point.y + plane[2] * point.z + plane[3], 1e-5)
                << i;
            EXPECT_NEAR(0, i ? plane[0] * offset.x + plane[1] * offset.y + plane[2] * offset.z : 0, 1e-5)
                << i;
            // Both normals have length 1. Without a direction the first plane is still a proper
            // one, but the second consists of zeros.
            EXPECT_NEAR(i || plane == p ? 1 : 0, std::hypot(plane[0], plane[1], plane[2]), 1e-5) << i;
        }
        // Both planes could pass every check above and still be the same one, which would not
        // determine a line. The cosine of their normals must therefore stay away from 1.
        const double cosine = p[0] * p[4] + p[1] * p[5] + p[2] * p[6];
        EXPECT_LT(std::fabs(cosine), .999) << i << ": one plane twice";
    }
}

TEST(TrimBorder, LinesGetPointsAtTheSeam)
{
    // New points are set 1e-5 inside the two sides of the seam, not on it, so that they can still
    // be told apart by their parameter.
    constexpr double LOW = 1e-5, HIGH = 1 - 1e-5;
    // A pair is bridged if the way over the seam is shorter than the one inside: .98 to .03 is .05
    // over the seam and .95 inside, while .6 to .3 is .7 against .3. Each new point takes the
    // other coordinate from its own neighbour, here .5 and .4, without interpolation.
    const struct {
        const char *what;
        bool closedU, closedV;
        Points line, expected;
    } bridges[] = {
        {"over U", true, false, {{.98, .5}, {.03, .4}}, {{.98, .5}, {HIGH, .5}, {LOW, .4}, {.03, .4}}},
        {"over V", false, true, {{.5, .03}, {.4, .98}}, {{.5, .03}, {.5, LOW}, {.4, HIGH}, {.4, .98}}},
        {"the nearer seam",
         true,
         true,
         {{.98, .5}, {.03, .5}},
         {{.98, .5}, {HIGH, .5}, {LOW, .5}, {.03, .5}}},
        {"nearer inside", true, false, {{.6, .5}, {.3, .5}}, {{.6, .5}, {.3, .5}}},
        {"no seam", false, false, {{.98, .5}, {.03, .5}}, {{.98, .5}, {.03, .5}}},
    };
    for (const auto &row : bridges) {
        const Lines lines({row.line});
        vn_seamBridge(borderOf(row.closedU, row.closedV), lines[0], lines[0]->first);
        expectPoints(*lines[0], row.expected, row.what);
    }

    // The line crosses the seam once without a mark, and once at its mark
    const Points line = {{.02, .4, IN}, {.02, .8}, {.98, .8}, {.9, .5}};
    const Lines crossing({line});
    vn_fixSeamCrossOne(borderOf(/*closedU=*/true, /*closedV=*/false), crossing[0]);
    // The mark on the first point places the crossing between the last and the first one, so the
    // new points go to the end. Both get the mean of .5 and .4. The jump from .02 to .98 has no
    // mark and gets no points.
    expectPoints(*crossing[0], {line[0], line[1], line[2], line[3], {HIGH, .45}, {LOW, .45}},
                 "behind the last");
}

// The two halves of a box over the seam. The second half also runs upwards, so it must be reversed
TEST(TrimBorder, HalvesOfAnOutlineBecomeOne)
{
    constexpr double LOW = 1e-5, HIGH = 1 - 1e-5;
    // Half b is inserted just before the marked point of a, with a pair of points at the seam on
    // either side of it. If the mark is on the first point, that place is the end of the line,
    // otherwise it is in the middle.
    const struct {
        const char *what;
        Points a, b, expected;
    } cases[] = {
        {"end to end",
         {{.9, .2, IN}, {.8, .5}, {.9, .8}},
         {{.1, .2}, {.2, .5}, {.1, .8}},
         {{.9, .2},
          {.8, .5},
          {.9, .8},
          {HIGH, .8},
          {LOW, .8},
          {.1, .8},
          {.2, .5},
          {.1, .2},
          {LOW, .2},
          {HIGH, .2}}},
        {"in the middle",
         {{.8, .5}, {.9, .8}, {.9, .2, IN}},
         {{.2, .5}, {.1, .8}, {.1, .2}},
         {{.8, .5},
          {.9, .8},
          {HIGH, .8},
          {LOW, .8},
          {.1, .8},
          {.2, .5},
          {.1, .2},
          {LOW, .2},
          {HIGH, .2},
          {.9, .2}}},
    };
    for (const auto &row : cases) {
        const Lines lines({row.a, row.b});
        vn_fixSeamCrossTwo(borderOf(/*closedU=*/true, /*closedV=*/false), lines.status);
        ASSERT_EQ(1, lines.status->numLines) << row.what;
        expectPoints(*lines[0], row.expected, row.what);
        EXPECT_EQ(1, lines[0]->dir) << row.what << ": clockwise, over the seam";
    }

    // Halves with 13 and 10 points are not joined, and both lines must remain.
    const Lines unlike({Points(13, {.9, .5}), Points(10, {.1, .5})});
    vn_fixSeamCrossTwo(borderOf(/*closedU=*/true, /*closedV=*/false), unlike.status);
    EXPECT_EQ(2, unlike.status->numLines);
}

// A clamp with two arms of .5 by .2 and .5 by .1, which enter over the right border
TEST(TrimBorder, LinesThatLeaveAreCutIntoPieces)
{
    const Points arms = {{.5, .3}, {.5, .1}, {.99, .1, OUT}, {.99, .8, IN},
                         {.5, .8}, {.5, .7}, {.99, .7, OUT}, {.99, .3, IN}};
    // Tries both directions and each of the eight starting points, so that the beginning of the
    // line may fall on a crossing, next to one or inside an arm.
    for (const bool clockwise : {false, true})
        for (size_t start = 0; start < arms.size(); ++start) {
            Points line;
            // Runs one step past the end, so the first point is repeated as the last and the line
            // is closed explicitly.
            for (size_t i = 0; i <= arms.size(); ++i)
                line.push_back(arms[(start + i) % arms.size()]);
            if (clockwise) {
                std::reverse(line.begin(), line.end());
                // Where the line left, the reversed one comes in. Subtracting from IN + OUT
                // exchanges the two marks, and unmarked points keep 0.
                for (Point &point : line)
                    point.flags = point.flags ? IN + OUT - point.flags : 0;
            }
            const Lines lines({line}, clockwise ? 1 : -1);
            ASSERT_EQ(0,
                      vn_splitAtCrossings(borderOf(/*closedU=*/false, /*closedV=*/false), lines.status, 0));
            ASSERT_EQ(2, lines.status->numLines) << start;
            const double a = areaOf(*lines[0]), b = areaOf(*lines[1]);
            // The order of the pieces depends on the start, so they are compared by size. The ends
            // at .99 must have been moved to 1, as an arm would otherwise have .49 * .2 = .098
            // instead of .1. Both areas are positive, also for a clockwise line.
            EXPECT_NEAR(.05, std::min(a, b), 1e-9) << clockwise << start;
            EXPECT_NEAR(.1, std::max(a, b), 1e-9) << clockwise << start;
        }

    // Without room for more lines, they stay as they are
    const Lines full(std::vector<Points>(vn_mostTrimLines, arms), /*dir=*/-1);
    EXPECT_EQ(1, vn_splitAtCrossings(borderOf(/*closedU=*/false, /*closedV=*/false), full.status, 0));
    expectPoints(*full[0], arms, "no room");
}

TEST(TrimBorder, LinesOverTheSeamAreCutAlongIt)
{
    // The first line goes once round from .6 to 1.6, and the loops hold what lies on its left. The
    // area below it is .5 * .3 - .2 * .4 + .4 * .5 + .3 * .3 = .36, which leaves .64. The clamp
    // has two arms of .3 by .1 and a bar of .1 by .6, together .12. The seam cuts off the tips of
    // both arms, hence three loops.
    const struct {
        const char *what;
        Points line;
        int loops;
        double area;
    } cases[] = {
        {"round the surface, with a fold at the seam",
         {{.6, .3}, {.9, .3}, {.1, .3}, {.1, .4}, {.9, .4}, {.9, .5}, {.1, .5}, {.3, .5}, {.3, .3}},
         2,
         .64},
        {"a clamp with both arms over the seam",
         {{.8, .1}, {.1, .1}, {.1, .2}, {.9, .2}, {.9, .8}, {.1, .8}, {.1, .9}, {.8, .9}},
         3,
         .12},
    };
    for (const auto &row : cases)
        for (const bool overV : {false, true})
            for (const bool back : {false, true}) {
                Points line = row.line;
                if (overV)
                    for (Point &point : line)
                        std::swap(point.u, point.v);
                if (back != overV) // mirroring exchanges the left and the right side of a line
                    std::reverse(line.begin(), line.end());
                const Lines lines({line}, back ? 1 : -1);
                const auto cut = overV ? vn_cutSeamCrossV : vn_cutSeamCrossU;
                EXPECT_EQ(0, cut(borderOf(!overV, overV), lines.status, 0));
                EXPECT_EQ(row.loops, lines.status->numLines) << row.what;
                double area = 0;
                for (int i = 0; i < lines.status->numLines; ++i)
                    area += areaOf(*lines[i]);
                // The sum must be positive for both directions, so loops cut from a clockwise line
                // have to come out counterclockwise.
                EXPECT_NEAR(row.area, area, 1e-9) << row.what << overV << back;
            }
}

TEST(TrimBorder, NewLinesBeginWithTheDefaults)
{
    // Returns a copy of a fresh status that has already been disposed of. Its plain values can be
    // compared, but what its pointers refer to must not be touched.
    const auto begin = [] {
        VN_TrimStatus *status = vn_trimStatAllocate();
        const VN_TrimStatus begun = *status;
        vn_trimStatDispose(status);
        return begun;
    };
    const SurfacePtr srf = makeSquare();
    VN_TrimStatus former = begin();
    former.srf = srf.get();
    former.step = 3;
    former.dz = -2;
    vn_updateTrimStatus(&former);
    EXPECT_EQ(3, begin().step);
    EXPECT_EQ(-2, begin().dz);
    EXPECT_EQ(nullptr, begin().srf) << "it may be gone by now";
    // The changed step and dz would otherwise remain the defaults for later tests. The printing
    // test, for one, expects a step of 10.
    VN_initTrimStatus();
    EXPECT_EQ(10, begin().step);
}

TEST(TrimBorder, LinesAndPointsAreTakenOut)
{
    const Points two = {{.1, .1}, {.2, .2}}, three = {{.1, .1}, {.2, .1}, {.2, .2}};
    const Lines lines({{}, two, {}, three});
    // This count belongs to the line with three points. It must move along when the lines before
    // it are taken out, from index 3 to index 0.
    lines.status->imageCount[3] = 7;
    vn_countNumLines(lines.status);
    ASSERT_EQ(2, lines.status->numLines);
    vn_removeShortLines(lines.status);
    ASSERT_EQ(1, lines.status->numLines);
    expectPoints(*lines[0], three, "the long one");
    EXPECT_EQ(7, lines.status->imageCount[0]);

    // After the last point was removed, new points are added at the new end.
    vn_trmDataRem(lines.status, 0, lines[0]->first->next);
    // The argument is the point before the one to remove. The first call took out the third point,
    // so nothing is left behind the second one, and this call must change nothing.
    vn_trmDataRem(lines.status, 0, lines[0]->first->next);
    vn_trmDataIns(lines[0], .3, .3);
    expectPoints(*lines[0], {{.1, .1}, {.2, .1}, {.3, .3}}, "another end");
    // Without a point before it, the first one is removed. The line has three points, so the
    // fourth call meets an empty line and must cope with it.
    for (int i = 0; i < 4; ++i)
        vn_trmDataRem(lines.status, 0, /*before=*/nullptr);
    vn_trmDataIns(lines[0], .4, .4);
    expectPoints(*lines[0], {{.4, .4}}, "empty in between");
}

// The bounding box is stored in another order than it is printed in.
TEST(TrimBorder, PrintsNameTheBoxAndThePoints)
{
    const Lines lines({{{.1, .2}, {.5, .2}, {.5, .9, IN}}});
    lines[0]->dir = -1;
    vn_trmCrvBBox(borderOf(/*closedU=*/false, /*closedV=*/false), lines[0]);
    // Capturing must begin before the print, which goes to stderr, and GetCapturedStderr ends it
    // again.
    testing::internal::CaptureStderr();
    vn_nurbsPrintTrimLine(lines.status);
    EXPECT_EQ("\nnumber of trim curves: 1; dir: 0; ray: 1, step: 10; nSmp: 0"
              "\nind: 0; num pts: 3, dir: -1 box:  0.100   0.500   0.200   0.900"
              "\n0:  0.1000   0.2000  0\n1:  0.5000   0.2000  0\n2:  0.5000   0.9000  256",
              testing::internal::GetCapturedStderr());
}

TEST(TrimBorder, PointsPutAsideKeepTheirNumbers)
{
    const auto points = [] { return static_cast<VN_Dpoint2D *>(calloc(3, sizeof(VN_Dpoint2D))); };
    vn_ClippingStack entry;
    vn_writeStack(&entry, points(), 0, 0, 0, 0, 0, 0, 0);
    // The second write must win: the numbers read back are its own, not the zeros of the first.
    // They are all different, so two exchanged values would show. The arrays are handed over to
    // the entry, and the test doesn't free them.
    vn_writeStack(&entry, points(), 1.5, 2.5, 3.5, 4.5, 5, 6, 7);
    std::array<double, 4> d;
    std::array<int16_t, 3> s;
    vn_readStack(&entry, &d[0], &d[1], &d[2], &d[3], &s[0], &s[1], &s[2]);
    EXPECT_EQ((std::array{1.5, 2.5, 3.5, 4.5}), d);
    EXPECT_EQ((std::array<int16_t, 3>{5, 6, 7}), s);
    vn_popStack(&entry);
    EXPECT_EQ(nullptr, entry.points);
}

TEST(TrimBorder, LinesThatLeaveAreClosedAlongTheBorder)
{
    // The first line leaves at the right and returns at the top. Closing it through the corner {1,
    // 1} gives .5 * .5 = .25, while a straight closing would give about half of that. Each of the
    // two arms has .8 * .3 = .24. In the last row the line comes in at {.5, .8}, far from any
    // edge, so it can't be closed along the border.
    const struct {
        const char *what;
        Points line;
        double hole; // the area of the hole; 0: refused
    } cases[] = {
        {"round a corner", {{.5, .5}, {.99, .5}, {.5, .99, IN}}, .25},
        {"with two arms",
         {{.99, .1, IN}, {.2, .1}, {.2, .4}, {.99, .4}, {.99, .6, IN}, {.2, .6}, {.2, .9}, {.99, .9}},
         .48},
        {"back in the middle", {{.5, .5}, {.99, .5}, {.5, .8, IN}, {.01, .8}, {.01, .5, IN}}, 0},
    };
    for (const auto &row : cases)
        for (const bool back : {false, true}) {
            Points line = row.line;
            if (back) {
                std::reverse(line.begin(), line.end());
                for (size_t i = 0; i < line.size(); ++i) // a mark stands after a gap, which is now on the other side
                    line[i].flags = row.line[(line.size() - i) % line.size()].flags;
            }
            const SurfacePtr srf = makeSquare();
            const Lines lines({line});
            lines.status->srf = srf.get();
            EXPECT_EQ(row.hole == 0, vn_detectEdgeCross(lines.status)) << row.what;
            double hole = 0;
            // A refused line is not measured, as its lines need not be closed loops. `hole` then
            // stays 0, which is also the expected value.
            for (int i = 0; row.hole && i < lines.status->numLines; ++i)
                hole += areaOf(*lines[i]);
            EXPECT_NEAR(row.hole, hole, 1e-9) << row.what;
            // Success must leave trims on the surface, and a refusal must leave it without any.
            EXPECT_EQ(row.hole != 0, srf->noTrims > 0) << row.what;
        }
}

// The area of a polygon inside the unit square. The polygon is clipped at one side after the other
static double areaOnSquare(Points polygon)
{
    for (int side = 0; side < 4; ++side) {
        // Gives the signed distance from the current side, below 0 outside. Sides 0 and 1 are u =
        // 0 and v = 0, sides 2 and 3 are u = 1 and v = 1.
        const auto inside = [&](const Point &p) {
            const double coordinate = side % 2 ? p.v : p.u;
            return side < 2 ? coordinate : 1 - coordinate;
        };
        Points kept;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
            const double from = inside(a), to = inside(b);
            if (from >= 0)
                kept.push_back(a);
            // Adds the crossing only if the ends lie strictly on different sides, so a corner
            // exactly on the side isn't doubled. With distances of .3 and -.1 the share is .3 / .4
            // = .75 of the way from a to b.
            if (from * to < 0)
                kept.push_back(
                    {a.u + (b.u - a.u) * from / (from - to), a.v + (b.v - a.v) * from / (from - to)});
        }
        polygon = kept;
    }
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        area += (a.u * b.v - b.u * a.v) / 2;
    }
    return area;
}

// Stars in any position, with tips or notches beyond the border
TEST(TrimBorder, StarsCutOutWhatOfThemLiesOnTheSurface)
{
    // The fixed seed yields the same stars in every run. Another draw, or a changed order of
    // draws, alters the stars that follow.
    std::mt19937 random(7);
    const auto randomShare = [&] { return double(random() % 1000) / 1000; };
    for (int i = 0; i < 150; ++i) {
        // Gives 6 to 14 corners, an even number, so that tips and notches alternate all the way
        // round.
        const int corners = 2 * (3 + int(random() % 5)), steps = 200;
        const double x = randomShare() * 1.2 - .1, y = randomShare() * 1.2 - .1,
                     reach = .1 + .5 * randomShare(), turn = randomShare() * 6;
        Points star, all, line;
        for (int k = 0; k < corners; ++k) {
            const double angle = turn + k * 2 * M_PI / corners, out = k % 2 ? reach : reach * .4;
            star.push_back({x + out * std::cos(angle), y + out * std::sin(angle)});
        }
        // Puts 200 points on each side of the star. The division picks the side, the remainder the
        // place on it, and the modulo joins the last corner to the first.
        for (int k = 0; k < corners * steps; ++k) {
            const Point &a = star[size_t(k / steps)], &b = star[size_t(k / steps + 1) % star.size()];
            const double share = double(k % steps) / steps;
            all.push_back({a.u + (b.u - a.u) * share, a.v + (b.v - a.v) * share});
        }
        const auto isOn = [](const Point &p) { return p.u > 0 && p.u < 1 && p.v > 0 && p.v < 1; };
        // Keeps the points on the surface and marks those whose predecessor lies outside. Point 0
        // looks back to the last one, so a gap over the beginning is marked as well.
        for (size_t k = 0; k < all.size(); ++k)
            if (isOn(all[k]))
                line.push_back({all[k].u, all[k].v, isOn(all[k ? k - 1 : all.size() - 1]) ? 0 : IN});
        if (line.size() < 10)
            continue;

        const SurfacePtr srf = makeSquare();
        const Lines lines({line});
        lines.status->srf = srf.get();
        vn_detectEdgeCross(lines.status);
        double hole = 0;
        for (int k = 0; k < lines.status->numLines; ++k)
            hole += areaOf(*lines[k]);
        // The line is known only at its sampled points, so its ends lie up to a step short of the
        // border. This is why the tolerance is much wider than in the other tests.
        EXPECT_NEAR(areaOnSquare(star), hole, .01) << i;
    }
}
