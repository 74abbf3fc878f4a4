/*
 * Checks that curves cut NURBS surfaces correctly, mostly by measuring what is left rather than by
 * comparing stored results. A test builds a surface and an outline, sends both through a trim
 * call, and then inspects the loops of the surface or tessellates it and adds up its triangles.
 * Areas can therefore be compared with sums worked out by hand, such as 1 - .4 * .4 for a square
 * hole in the unit square. Projected curves, which leave the surface uncut, are compared with
 * their outline by distance. Two guard objects change state of the whole process, a global flag
 * with a shared message text and an environment variable, so they must live exactly as long as the
 * checks that depend on them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <stdlib.h>
#include <string>

#include "core/construction/point_order.h"
#include "core/geometry/primitive.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/trim/bezier_tree.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/geometry/trim/tessellation.h"
#include "core/geometry/trim/trim.h"
#include "core/model/model_types.h"
#include "core/system/genlist.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/heard.h"

namespace
{
// The order counts: makeShape takes every shape from TUBE on as closed in u, and SHAPE_NAMES is
// indexed by these values. A new shape needs a name at the same position and must stand before
// NB_SHAPES, which serves as the number of shapes.
enum Shape { PLANE, HILLS, TUBE, BALL, RING, NB_SHAPES };
const char *const SHAPE_NAMES[] = {"plane", "hills", "tube", "ball", "ring"};

// Collects the messages that are printed while it lives
class Messages
{
  public:
    // The old value of the flag is kept in the same step that sets it, and the destructor puts it
    // back. The text is shared by all objects, because the handler captures nothing, so
    // constructing an object in each round of a loop also empties the text of the round before.
    Messages() : standalone(std::exchange(VN_standaloneRenderer, 1)) { all.clear(); }
    ~Messages() { VN_standaloneRenderer = standalone; }
    static std::string all;

  private:
    const Heard heard{[](const vn_Message &message) { all += message.text; }};
    const int32_t standalone;
};
std::string Messages::all;
} // namespace

// While an object of this class lives, trims stay polylines and aren't fitted by smooth curves, so that their areas are
// exact.
namespace
{
class Polylines
{
  public:
    // The last argument makes setenv replace a value that is already there. The variable applies
    // to the whole process, so the object has to be created before the first trim and must outlive
    // the last one whose area is compared exactly.
    Polylines() { setenv(NAME, "1", 1); }
    ~Polylines() { unsetenv(NAME); }

  private:
    static constexpr const char *NAME = "VN_NO_HIGH_DEGREE_TRIM";
};
} // namespace

// Shapes about 2 wide, trimmed along z; the poles of the ball lie on the y axis
static SurfacePtr makeShape(Shape shape)
{
    // Tube, ball and ring join up in u and have 8 columns; of these only the ring also joins up in
    // v. The other directions have 7 points and clamped knots.
    const bool round = shape >= TUBE, closedV = shape == RING;
    const int columns = round ? 8 : 7, rows = 7;
    // Nine knots serve 7 points of order 4, so the count is points + order - 2, without the
    // additional knot at either end of the textbook form. The parameter runs from 0 to 4 in four
    // spans.
    const std::vector<double> clamped = {0, 0, 0, 1, 2, 3, 4, 4, 4};
    SurfacePtr srf = makeSurface({4, columns, round, round ? std::vector<double>() : clamped},
                                 {4, rows, closedV, closedV ? std::vector<double>() : clamped});
    // Points are stored row by row: with 8 columns, i = 10 is column 2 of row 1. The integer
    // division is finished before the result becomes a double.
    for (int i = 0; i < columns * rows; ++i) {
        const double u = i % columns, v = i / columns, s = u / (columns - 1), t = v / (rows - 1);
        // Full turns are divided by the number of points and not by one less, because a closed
        // direction must not repeat its first point: 8 columns stand 45 degrees apart. The open
        // directions use s and t instead, which reach 1 at the last point.
        const double angle = 2 * M_PI * u / columns, tilt = 2 * M_PI * v / rows;
        const double x = 2 * s - 1, y = 2 * t - 1;
        VN_Dvector point = {x, y, 0};
        if (shape == HILLS)
            point.z = 0.4 * std::sin(3 * x) * std::cos(2 * y);
        if (shape == TUBE)
            point = {std::cos(angle), y, std::sin(angle)};
        // In the first and last row the sine is 0, so all 8 points of the row fall together at y =
        // -1.1 or 1.1. These collapsed rows are the poles.
        if (shape == BALL)
            point = {std::sin(M_PI * t) * 1.2 * std::cos(angle), -1.1 * std::cos(M_PI * t),
                     std::sin(M_PI * t) * 1.2 * std::sin(angle)};
        if (shape == RING)
            point = {(0.8 + 0.4 * std::cos(tilt)) * std::cos(angle),
                     (0.8 + 0.4 * std::cos(tilt)) * std::sin(angle), 0.4 * std::sin(tilt)};
        srf->points[i] = {point.x, point.y, point.z, 1, 0};
    }
    srf->uNoStep = srf->vNoStep = 6;
    return srf;
}

// A curve in the plane z = 3, closed by default
static CurvePtr makeOutline(const std::vector<VN_Dpoint2D> &points, int order = 2, bool closed = true)
{
    // Order 2 gives the polygon through the points. With order 4 the points only attract the
    // curve, which then runs inside a convex outline, so tests that need its true size must
    // measure the curve or allow for the difference.
    const int count = int(points.size());
    CurvePtr curve(closed ? VN_nurbsCompGetClosedNC(count, order, 10)
                          : VN_nurbsCompGetOpenNC(count, order, 10));
    for (int i = 0; i < count; ++i)
        curve->points[i] = {points[i].u, points[i].v, 3, 1, 0};
    return curve;
}

// The corners run counterclockwise if u1 < u2 and v1 < v2. Tests that depend on the direction
// write their points out or reverse them.
static std::vector<VN_Dpoint2D> box(double u1, double v1, double u2, double v2)
{
    return {{u1, v1}, {u2, v1}, {u2, v2}, {u1, v2}};
}

// Trims along `direction`. Surface and curve are both in a world that is mirrored and has an uneven scale
static bool trimBy(VN_NurbsSrf *srf, __VN_NurbsCrv *curve, trimOpType operation,
                   surfaceOpType kind = surfaceOpTrim, VN_Dvector direction = {0, 0, -1})
{
    // Surface and curve get the same matrix, so their position relative to each other is unchanged
    // and the expected areas hold without it. The negative scale in y mirrors the world, which
    // would reveal code that mixes up world and surface coordinates or relies on the orientation.
    const VN_Vector scaling = {3, -2, 0.5f}, angles = {1, 2, 3}, position = {30, -20, 10};
    float world[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &position, world);
    // The direction is given in the coordinates of the surface, not in those of the world. The
    // result is kept in a variable because the trim object has to be destroyed before the function
    // returns; the cut itself stays in `srf`.
    Trim *trim = VN_nurbsTrimCreateP(srf, curve, operation, trimProjParallel, trimCoordSurface, {}, direction,
                                     world, world, 10, kind);
    const bool isTrimmed = VN_nurbsTrimTrim(trim);
    VN_nurbsTrimDestroy(&trim);
    return isTrimmed;
}

// The triangles of a trimmed surface
struct Cover {
    double area = 0.0;     // in parameters, where the whole surface has 1
    double size = 0.0;     // projected along z
    double inverted = 0.0; // the part of `area` in triangles with the wrong orientation
    double inside = 0.0;   // of every fifth triangle: the area that lies inside the outline by more than the margin
    double outside = 0.0;
};

// Tessellates the surface and sums its triangles in parameters and in the projection along z.
// Without an outline `inside` and `outside` stay 0 and the margin has no effect.
static Cover coverOf(VN_NurbsSrf *srf, const __VN_NurbsCrv *outline, double margin)
{
    std::vector<VN_Dvector> corners;
    // The outline becomes a polygon of 100 points. The end of the curve is not sampled, since for
    // a closed curve it would repeat the start.
    for (int i = 0; outline && i < 100; ++i)
        corners.push_back(VN_nurbsCrvValue(outline, outline->dir.start +
                                                        i * (outline->dir.end - outline->dir.start) / 100));

    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    TriangulateTrimmedNurbsSrf(srf, nullptr, 0, &nbVertices, &nbTriangles, &vertices, &triangles,
                               /*indexed=*/0, /*indexes=*/nullptr);
    Cover cover;
    for (int i = 0; i < nbTriangles; ++i) {
        const VN_RVertex &a = *triangles[i].vertex[0], &b = *triangles[i].vertex[1],
                         &c = *triangles[i].vertex[2];
        // The minus sign makes triangles that run clockwise in u and v count as positive: (0, 0),
        // (0, 1), (1, 0) gives -(0 * 0 - 1 * 1) / 2 = 0.5. A triangle that is turned over lowers
        // `area` and raises `inverted`, so it can't hide in the sum.
        const double area =
            -((double(b.u) - a.u) * (double(c.v) - a.v) - (double(c.u) - a.u) * (double(b.v) - a.v)) / 2;
        cover.area += area;
        // The z part of the cross product is twice the area of the triangle seen along z. Its
        // absolute value is added, so the front and the back of a closed shape both count and
        // don't cancel out.
        const VN_Vector square = cross(b.position - a.position, c.position - a.position);
        cover.size += std::fabs(square.z) / 2;
        cover.inverted += area < 0 ? -area : 0;
        // The test against 100 edges is costly, so four of five triangles are left out. `inside`
        // and `outside` are thus samples to be compared with nearly 0, and not areas to be added
        // up.
        if (corners.empty() || i % 5)
            continue;

        const VN_Vector centre = (a.position + b.position + c.position) * (1 / 3.0f);
        bool inside = false;
        double nearest = HUGE_VAL;
        // Even-odd test: the centre is inside if a ray towards larger x crosses an odd number of
        // edges. `before` starts at the last corner, so the closing edge is included. The first
        // condition holds only if the two ends differ in y, which keeps the division below from
        // being one by 0.
        for (size_t k = 0, before = corners.size() - 1; k < corners.size(); before = k++) {
            const VN_Dvector p = corners[before], q = corners[k];
            if ((p.y > centre.y) != (q.y > centre.y) &&
                centre.x < p.x + (centre.y - p.y) / (q.y - p.y) * (q.x - p.x))
                inside = !inside;
            // The tiny addend prevents a division by 0 when two samples of the outline coincide.
            // The fraction is limited to 0 to 1, so the distance is that to the edge itself and
            // not to the endless line through it.
            const double squaredLength = (q.x - p.x) * (q.x - p.x) + (q.y - p.y) * (q.y - p.y) + 1e-20;
            const double fraction = std::clamp(
                ((centre.x - p.x) * (q.x - p.x) + (centre.y - p.y) * (q.y - p.y)) / squaredLength, 0.0, 1.0);
            nearest = std::min(nearest, std::hypot(p.x + fraction * (q.x - p.x) - centre.x,
                                                   p.y + fraction * (q.y - p.y) - centre.y));
        }
        // Triangles near the outline count for neither side, because the tessellation only
        // approximates the curve there and their centres may fall on either side of it.
        if (nearest > margin)
            (inside ? cover.inside : cover.outside) += std::fabs(area);
    }
    // The tessellation hands both arrays over to the caller. The triangles point into the
    // vertices, so neither may be freed before the loop is done.
    free(vertices);
    free(triangles);
    return cover;
}

TEST(Trim, LinesMeetTheSurfaceWhereTheyPassThroughIt)
{
    // The fixed seed gives the same surfaces and lines in each run, so a failure can be repeated.
    // Adding or removing a random call changes everything that follows it.
    std::mt19937 random(3);
    const auto randomShare = [&] { return (random() % 10000) / 10000.0; };
    int nbGrazing = 0;
    for (int i = 0; i < 400; ++i) {
        // Odd rounds go through the five shapes in turn, i = 1 being the plane and i = 9 the ring;
        // even rounds use a random layout.
        const SurfacePtr srf = i % 2 ? makeShape(Shape(i / 2 % NB_SHAPES))
                                     : makeSurface(randomLayout(random), randomLayout(random), i % 4);
        const double u = srf->uDir.start + randomShare() * (srf->uDir.end - srf->uDir.start),
                     v = srf->vDir.start + randomShare() * (srf->vDir.end - srf->vDir.start);
        // The line is built backwards from a known point of the surface: it starts three
        // directions before it, so a hit has to appear at t = 3 exactly. The direction isn't
        // normalised, so t counts directions and not units of length.
        const VN_Dvector direction = {randomShare() - 0.5, randomShare() - 0.5, randomShare() - 0.5},
                         point = VN_nurbsSrfValue(srf.get(), u, v), origin = point - direction * 3.0;
        std::vector<vn_SurfaceHit> hits;
        const vn_BezierTree *tree = vn_nurbsSrfBezierTree(srf.get());
        ASSERT_TRUE(tree);
        // The intersection may decline a line that only grazes the surface. Such lines are counted
        // instead of failing, and the limit after the loop allows at most 7 of the 400.
        if (!tree->intersect(origin, direction, &hits)) {
            ++nbGrazing;
            continue;
        }
        bool isFound = false;
        for (const vn_SurfaceHit &hit : hits) {
            // A line may pass through the surface several times, so one hit at t = 3 is enough.
            // Each of the others must still lie on the line and, with a wider tolerance, at the
            // surface point that its own u and v give.
            isFound = isFound || std::fabs(hit.t - 3) < 1e-6;
            expectNear(hit.point, origin + direction * hit.t, 1e-6);
            expectNear(hit.point, VN_nurbsSrfValue(srf.get(), hit.u, hit.v), 1e-4);
        }
        EXPECT_TRUE(isFound) << i << " at " << u << " " << v;
    }
    EXPECT_LT(nbGrazing, 8);
}

// Makes a star-shaped polygon that doesn't cross itself. The angle of point i lies between i and i
// + 0.6 steps, so angles always rise. With the fewest points, 4, neighbours are less than 1.6 / 4
// of a turn or 144 degrees apart, so the centre stays inside.
static std::vector<VN_Dpoint2D> randomStar(std::mt19937 &random, double reach)
{
    const auto randomShare = [&] { return (random() % 1000) / 1000.0; };
    const int count = 4 + int(random() % 9);
    const double size = reach * (0.1 + 0.9 * randomShare());
    const VN_Dpoint2D centre = {2 * randomShare() - 1, 2 * randomShare() - 1};
    std::vector<VN_Dpoint2D> points;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * M_PI * (i + 0.6 * randomShare()) / count,
                     radius = size * (0.4 + 0.6 * randomShare());
        points.push_back({centre.u + radius * std::cos(angle), centre.v + radius * std::sin(angle)});
    }
    return points;
}

TEST(Trim, CutAndKeptPartsAddUpToTheSurface)
{
    const Polylines polylines;
    std::mt19937 random(5);
    for (int shape = PLANE; shape < NB_SHAPES; ++shape)
        for (int i = 0; i < 30; ++i) {
            std::vector<VN_Dpoint2D> star = randomStar(random, 1.2);
            // Every second star runs clockwise, since the direction in which a closed outline is
            // drawn must not decide which part is cut away.
            if (i % 2)
                std::reverse(star.begin(), star.end());
            const CurvePtr outline = makeOutline(star, i % 3 ? 4 : 2);
            const std::string what = std::string(SHAPE_NAMES[shape]) + " " + std::to_string(i);

            const Messages messages;
            // Each operation gets its own fresh surface. The same outline removes its inside from
            // one and everything else from the other, so the two remainders must fill the surface
            // without gap or overlap.
            SurfacePtr cut = makeShape(Shape(shape)), kept = makeShape(Shape(shape));
            ASSERT_TRUE(trimBy(cut.get(), outline.get(), trimOpHole)) << what << messages.all;
            ASSERT_TRUE(trimBy(kept.get(), outline.get(), trimOpIntersection)) << what << messages.all;
            EXPECT_EQ(messages.all, "") << what;
            const double margin = 0.03;
            const Cover rest = coverOf(cut.get(), outline.get(), margin),
                        part = coverOf(kept.get(), outline.get(), margin);
            EXPECT_LT(rest.inside, 1e-4) << what;
            EXPECT_LT(rest.inverted + part.inverted, 1e-5) << what;
            // Without loops both surfaces are whole and their areas would add up to 2, so the sum
            // can't be tested. The surface must then lie on one side of the outline only.
            if (kept->noTrims == 0 && cut->noTrims == 0) {
                EXPECT_TRUE(part.inside < 1e-4 || part.outside < 1e-4) << what; // the outline misses the surface
                continue;
            }
            EXPECT_LT(part.outside, 1e-4) << what;
            EXPECT_NEAR(rest.area + part.area, 1, 3e-4) << what;
        }
}

TEST(Trim, CurvesOfEveryKindGetTheirAnswer)
{
    struct Step {
        std::vector<VN_Dpoint2D> points;
        trimOpType operation = trimOpHole;
        bool open = false;
    };
    // In this order the two diagonals cross at (.5, .5), which makes the outline an eight. Listed
    // round the square, the same corners would form a plain box.
    const std::vector<VN_Dpoint2D> eight = {{.2, .2}, {.8, .8}, {.8, .2}, {.2, .8}};
    // `size` is what remains of the unit square and `loops` the number of its trims, where the
    // outer border counts as one and 0 means untrimmed. A hole gives 1 - .4 * .4 = .84 and two
    // loops; a box over the border only notches it, 1 - .25 * .5 = .875 and one loop. Overlapping
    // holes count their common part once: 1 - .09 - .09 + .01 = .83. An island leaves 1 - .36 +
    // .04 = .68 in three loops.
    const struct {
        const char *what;
        std::vector<Step> steps;
        double size;
        int loops;
        const char *message = "";
    } cases[] = {
        {"a hole", {{box(.3, .3, .7, .7)}}, .84, 2},
        {"only the inside", {{box(.3, .3, .7, .7), trimOpIntersection}}, .16, 1},
        {"nothing to add", {{box(.3, .3, .7, .7), trimOpUnion}}, 1, 0},
        {"beside the surface", {{box(1.3, .3, 1.7, .7)}}, 1, 0},
        {"around the surface", {{box(-1, -1, 2, 2), trimOpIntersection}}, 1, 0},
        {"over the border", {{box(.75, .25, 1.5, .75)}}, .875, 1},
        {"over a corner", {{box(-.5, -.5, .5, .5)}}, .75, 1},
        {"over two borders", {{box(-.5, .25, 1.5, .5)}}, .75, 2},
        {"along the border", {{box(.75, .25, 1, .75)}}, .875, 1},
        {"along the border, the inside", {{box(.75, .25, 1, .75), trimOpIntersection}}, .125, 1},
        {"touches the border from outside", {{box(1, .2, 1.5, .5)}}, 1, 0},
        {"all borders", {{box(0, 0, 1, 1), trimOpIntersection}}, 1, 0},
        {"would leave nothing", {{box(0, 0, 1, 1)}}, 1, 0, "Nothing would be left of the surface: it stays."},
        {"crosses itself", {{eight}}, 1, 0, "Ignoring projected curve containing self intersections."},
        {"no area", {{{{.2, .2}, {.8, .2}, {.5, .2}}}}, 1, 0, "Ignoring projected curve with no area."},
        {"a straight cut", {{{{-.5, .3}, {1.5, .3}}, trimOpHole, true}}, .3, 1},
        {"a straight cut, the other side", {{{{-.5, .3}, {1.5, .3}}, trimOpIntersection, true}}, .7, 1},
        {"a straight cut from border to border", {{{{0, .3}, {1, .3}}, trimOpHole, true}}, .3, 1},
        {"a bent cut", {{{{-.5, .3}, {.5, .3}, {.5, -.5}}, trimOpHole, true}}, .85, 1},
        {"an open curve that ends inside",
         {{{{-.5, .3}, {.5, .3}}, trimOpHole, true}},
         1,
         0,
         "Ignoring projected curve that ends inside the surface."},
        {"in a hole", {{box(.2, .2, .8, .8)}, {box(.3, .3, .5, .5)}}, .64, 2},
        {"around a hole", {{box(.3, .3, .5, .5)}, {box(.2, .2, .8, .8)}}, .64, 2},
        {"an island", {{box(.2, .2, .8, .8)}, {box(.3, .3, .5, .5), trimOpUnion}}, .68, 3},
        {"only what is in a hole",
         {{box(.2, .2, .8, .8)}, {box(.3, .3, .5, .5), trimOpIntersection}},
         .68,
         3},
        {"the same hole again", {{box(.3, .3, .7, .7)}, {box(.3, .3, .7, .7)}}, .84, 2},
        {"holes that overlap", {{box(.2, .2, .5, .5)}, {box(.4, .4, .7, .7)}}, .83, 2},
        {"holes that share an edge", {{box(.2, .2, .5, .5)}, {box(.5, .2, .8, .5)}}, .82, 2},
        {"an outline and a second one",
         {{box(.2, .2, .5, .5), trimOpIntersection}, {box(.4, .4, .7, .7), trimOpUnion}},
         .17,
         1},
        {"apart from the first",
         {{box(.1, .1, .3, .3), trimOpIntersection}, {box(.4, .4, .7, .7), trimOpUnion}},
         .13,
         2},
        {"a filled hole", {{box(.3, .3, .5, .5)}, {box(.2, .2, .8, .8), trimOpUnion}}, 1, 0},
    };
    for (const auto &c : cases) {
        const Messages messages;
        const SurfacePtr srf = makeSquare();
        int isTrimmed = 1;
        // The steps act on one surface in their order, and each outline is freed at the end of its
        // statement, after the trim has used it. Only the result of the last step is kept, while
        // messages of all steps are gathered.
        for (const Step &step : c.steps)
            isTrimmed = trimBy(srf.get(), makeOutline(step.points, 2, !step.open).get(), step.operation);
        EXPECT_EQ(messages.all, c.message) << c.what;
        // Success means that no message appeared, not that something was cut: a union with a box
        // that is already covered succeeds and leaves no loops.
        EXPECT_EQ(isTrimmed, messages.all.empty()) << c.what;
        EXPECT_EQ(srf->noTrims, c.loops) << c.what;
        // A surface without loops is taken as whole and isn't tessellated; these rows must
        // therefore have size 1.
        EXPECT_NEAR(c.loops ? coverOf(srf.get(), nullptr, 0).size : 1, c.size, 1e-4) << c.what;
    }
}

// Cuts pass through poles, along seams and edges, and over borders of patches.
TEST(Trim, SolidsAreHalvedAndQuarteredExactly)
{
    const std::pair<const char *, std::function<VN_NurbsSrf *()>> solids[] = {
        {"ball", [] { return VN_nurbsSphere(1, 8, 12, 4, 4); }},
        {"quadratic ball", [] { return VN_nurbsSphere(1, 6, 8, 3, 3); }},
        {"ball of flat facets", [] { return VN_nurbsSphere(1, 8, 12, 2, 2); }},
        {"ring", [] { return VN_nurbsTorus(.3f, .8f, 8, 12, 4, 4); }},
        {"ring of flat facets", [] { return VN_nurbsTorus(.3f, .8f, 8, 12, 2, 2); }},
    };
    for (const auto &[what, make] : solids)
        for (int axis = 0; axis < 3; ++axis)
            for (const double low : {-2.0, 0.0})
                for (const trimOpType operation : {trimOpHole, trimOpIntersection}) {
                    // The outline starts at the centre line of the solid. With `low` at -2 it
                    // covers one half, and with 0 only a quarter.
                    CurvePtr outline = makeOutline(box(0, low, 2, 2));
                    for (int i = 0; i < 4; ++i) {
                        VN_NurbsPoint &p = outline->points[i];
                        // Turns the flat outline to face the chosen axis: that coordinate becomes
                        // 3 and the other two take over the old x and y. For axis 0 the point (x,
                        // y) becomes (3, y, x). The new point is complete before it is assigned,
                        // so the old values can still be read.
                        p = {axis == 0 ? 3 : p.x, axis == 1 ? 3 : p.y,
                             axis == 2 ? 3
                             : axis    ? p.y
                                       : p.x,
                             1, 0};
                    }
                    const SurfacePtr solid(make());
                    const Messages messages;
                    trimBy(solid.get(), outline.get(), operation, surfaceOpTrim,
                           {axis == 0 ? 1.0 : 0, axis == 1 ? 1.0 : 0, axis == 2 ? 1.0 : 0});
                    // By symmetry the shares in the parameters equal those of the solid. The
                    // absolute value admits surfaces of either orientation.
                    const double fraction = low < 0 ? 0.5 : 0.25;
                    EXPECT_NEAR(std::fabs(coverOf(solid.get(), nullptr, 0).area),
                                operation == trimOpHole ? 1 - fraction : fraction, 1e-4)
                        << what << " along "
                        << "xyz"[axis];
                    EXPECT_EQ(messages.all, "") << what << " along "
                                                << "xyz"[axis];
                }
}

TEST(Trim, LoopsThatNothingTouchesKeepTheirCurves)
{
    const SurfacePtr srf = makeSquare();
    trimBy(srf.get(), makeOutline(box(.1, .1, .3, .3)).get(), trimOpHole);
    // The address of the loop is remembered. Finding it again after the second cut shows that the
    // untouched hole was carried over as it was and not built anew; its place behind the border
    // loop may change.
    const VN_NurbsCompCrv *hole = srf->trims[1];
    trimBy(srf.get(), makeOutline(box(.5, .5, .7, .7)).get(), trimOpHole);
    ASSERT_EQ(srf->noTrims, 3);
    EXPECT_TRUE(srf->trims[1] == hole || srf->trims[2] == hole);
}

TEST(Trim, ASeamIsNoBorder)
{
    // The same window at four angles round the tube: beside the seam, along it on either side, and over it
    const SurfacePtr original = makeShape(TUBE);
    // The seam is found by evaluating the start of u, so the test doesn't depend on the angle at
    // which it lies. The radius is measured as well, because the tube runs inside its control
    // points and is narrower than 1.
    const VN_Dvector seam = VN_nurbsSrfValue(original.get(), original->uDir.start, 2);
    const double radius = std::hypot(seam.x, seam.z);
    double first = 0;
    // The window is 0.7 radians wide. Starting at 0.5 it lies beside the seam, at 0 and -0.7 it
    // touches the seam with one edge, and at -0.3 it reaches from -0.3 to 0.4 across it.
    for (const double from : {0.5, 0.0, -0.7, -0.3}) {
        CurvePtr window = makeOutline(box(0, -.4, .7, .4));
        for (int i = 0; i < 4; ++i) {
            // The x of the box is used as an angle, which bends the window round the tube at three
            // times its radius. Seen from the centre, a corner at height .4 meets the tube at
            // about .4 / 3.
            const double angle = std::atan2(seam.z, seam.x) + from + window->points[i].x;
            window->points[i] = {3 * radius * std::cos(angle), window->points[i].y,
                                 3 * radius * std::sin(angle), 1, 0};
        }
        const SurfacePtr tube = makeShape(TUBE);
        Trim *trim =
            VN_nurbsTrimCreateP(tube.get(), window.get(), trimOpIntersection, trimProjPerspective,
                                trimCoordGlobal, {0, 0, 0}, {}, VN_identite, VN_identite, 10, surfaceOpTrim);
        ASSERT_TRUE(VN_nurbsTrimTrim(trim)) << from;
        VN_nurbsTrimDestroy(&trim);
        const double area = coverOf(tube.get(), nullptr, 0).area;
        // The first area becomes the reference for the other angles; 0 stands for not yet set.
        first = first ? first : area;
        EXPECT_NEAR(area, first, 0.002) << from;
        EXPECT_GT(area, 0.04) << from; // two areas: the window is projected in front of the centre and behind it
    }
}

TEST(Trim, AProjectedCurveJoinsThoseOfTheSurface)
{
    // Projected from the side: one curve lies in front and one at the back, and one of them crosses the seam
    const SurfacePtr tube = makeShape(TUBE);
    CurvePtr window = makeOutline(box(-.8, -.4, -.2, .4));
    // Exchanging x and z moves the outline from the plane z = 3 to x = 3, so that it faces the
    // direction of projection along x.
    for (int i = 0; i < 4; ++i)
        std::swap(window->points[i].x, window->points[i].z);
    EXPECT_TRUE(trimBy(tube.get(), window.get(), trimOpHole, surfaceOpProject, {1, 0, 0}));
    ASSERT_EQ(tube->noProjs, 2);
    EXPECT_EQ(tube->projs[0]->count + tube->projs[1]->count, 3); // the curve over the seam has two pieces
    const VN_NurbsCompCrv *const first = tube->projs[0];

    // The next curve reaches beyond the end of the tube, so only an open part of it is left, from border to border.
    EXPECT_TRUE(trimBy(tube.get(), makeOutline(box(-.3, .5, .3, 4)).get(), trimOpHole, surfaceOpProject));
    ASSERT_EQ(tube->noProjs, 4);
    // New projections are appended: the earlier ones keep their place and their identity, and
    // index 2 is the first curve of the second call.
    EXPECT_EQ(tube->projs[0], first);
    EXPECT_FALSE(tube->projs[2]->curves[0]->dir.closed);
    EXPECT_EQ(tube->noTrims, 0);
}

TEST(Trim, SmoothCurvesLeaveSmoothHolesAndCornersStay)
{
    std::vector<VN_Dpoint2D> circle;
    for (int i = 0; i < 12; ++i)
        circle.push_back({.5 + .3 * std::cos(i * M_PI / 6), .5 + .3 * std::sin(i * M_PI / 6)});
    const CurvePtr smooth = makeOutline(circle, 4);
    const VN_Dvector first = VN_nurbsCrvValue(smooth.get(), 0);
    // The curve of order 4 runs inside its 12 points, so its radius is less than .3 and has to be
    // measured before the area can be predicted.
    const double radius = std::hypot(first.x - .5, first.y - .5);

    SurfacePtr srf = makeSquare();
    ASSERT_TRUE(trimBy(srf.get(), smooth.get(), trimOpHole));
    const __VN_NurbsCrv *hole = srf->trims[1]->curves[0];
    // A polyline would have order 2 and a point for each sample. Order 4 with few points shows
    // that the cut was fitted by a smooth curve.
    EXPECT_EQ(hole->dir.order, 4);
    EXPECT_LT(hole->dir.noPoints, 40) << "of 120 samples";
    EXPECT_NEAR(coverOf(srf.get(), nullptr, 0).size, 1 - M_PI * radius * radius, 1e-3);

    // A hole of which half lies beyond the border, and a straight cut through the rest
    srf = makeSquare();
    for (VN_Dpoint2D &point : circle)
        point.u += .5;
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(circle, 4).get(), trimOpHole));
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.5, .5, 2, 2)).get(), trimOpHole));
    // The circle is now centred on the border at (1, .5), so only its left half meets the square.
    // The box takes .5 * .5 = .25 including the upper quarter of the circle, and the lower left
    // quarter is removed in addition.
    EXPECT_NEAR(coverOf(srf.get(), nullptr, 0).size, 1 - .25 - M_PI * radius * radius / 4, 1e-3);
}

// Holes smaller than a millionth of the parameter area are dropped.
TEST(Trim, SurfacesOfManySpansHaveSmallHoles)
{
    for (const double width : {.04, .004, .0004}) {
        // With order 2, 51 points make 50 spans of length 1, so the range is 50. The hole starts
        // at .3 of a span and even the widest one ends at .34, which keeps it clear of the span
        // borders.
        const SurfacePtr srf = makeSurface({2, 51, false, {}}, {2, 51, false, {}});
        const double range = srf->uDir.end - srf->uDir.start, low = srf->uDir.start + 20.3;
        ASSERT_NEAR(range, 50, 1e-9);
        const std::vector<VN_Dpoint2D> hole = {
            {low, low}, {low + width, low}, {low + width, low + width}, {low, low + width}};
        vn_nurbsTrimByLines(srf.get(), {hole}, trimOpHole);
        // The two wider holes must survive, which makes two loops with the border. The one of
        // .0004 is dropped, and the surface then stays without any loop.
        EXPECT_EQ(srf->noTrims, width > .001 ? 2 : 0) << width;
    }
}

TEST(Trim, SmallAndNarrowHolesKeepTheirShape)
{
    const auto ellipse = [](double width, double height) {
        std::vector<VN_Dpoint2D> points;
        for (int i = 0; i < 16; ++i)
            points.push_back({.5 + width * std::cos(i * M_PI / 8), .5 + height * std::sin(i * M_PI / 8)});
        return points;
    };
    // The first hole is tiny in both directions, with an area of about .00005, and the second is
    // long but very thin, with about .0011. Differences of that size would be lost in the usual
    // tolerance of 1e-4, so the ratio of the areas is compared; its 10 percent also cover the
    // curve running inside its points.
    for (const auto &[width, height] : {std::pair(.004, .004), std::pair(.3, .0012)}) {
        const CurvePtr outline = makeOutline(ellipse(width, height), 4);
        const SurfacePtr srf = makeSquare();
        ASSERT_TRUE(trimBy(srf.get(), outline.get(), trimOpHole));
        ASSERT_EQ(srf->noTrims, 2);
        const double hole = 1 - coverOf(srf.get(), nullptr, 0).size;
        EXPECT_NEAR(hole / (M_PI * width * height), 1, 0.1) << width << " " << height;
    }
}

TEST(Trim, ASurfaceIsCutByLinesOverItsSeam)
{
    const SurfacePtr tube = makeShape(TUBE); // u from 0 to 8, v from 0 to 4
    // From u = 7 to u = 1 the line takes the short way over the seam, 2 units and not 6. The kept
    // window is split there into a loop at either end of u, hence two loops and an area of 2 / 8 *
    // 2 / 4 = .125.
    EXPECT_TRUE(vn_nurbsTrimByLines(tube.get(), {{{7, 1}, {1, 1}, {1, 3}, {7, 3}}}, trimOpIntersection));
    EXPECT_NEAR(coverOf(tube.get(), nullptr, 0).area, 2 / 8.0 * 2 / 4.0, 1e-4);
    EXPECT_EQ(tube->noTrims, 2);
}

// Lines may run in either direction, and may repeat their first point or not.
TEST(Trim, DrawnLinesCutWhatTheySurround)
{
    // `low` repeats its first point, the others don't. `low` and `apart` run counterclockwise,
    // `across` clockwise. `round` has no area of its own: its closing step from u = 7 to 1 passes
    // the seam, so it goes once round the tube.
    const std::vector<VN_Dpoint2D> low = {{.1, .1}, {.5, .1}, {.5, .5}, {.1, .5}, {.1, .1}},
                                   across = {{.3, .3}, {.3, .7}, {.7, .7}, {.7, .3}},
                                   apart = {{.6, .6}, {.9, .6}, {.9, .9}, {.6, .9}},
                                   seam = {{7, 1}, {7, 3}, {1, 3}, {1, 1}},          // on the tube
        round = {{1, 1}, {4, 1}, {7, 1}}, corner = {{7, 6}, {1, 6}, {1, 1}, {7, 1}}; // on the ring
    // With `dir` 0 the inside is removed, with 1 it is kept. Two lines that lie apart keep both
    // their pieces, .16 + .09, but lines that overlap keep only their common square of .2 * .2 =
    // .04. Going round at v = 1 leaves the 3 of 4 units above it.
    const struct {
        Shape shape;
        int dir;
        std::vector<std::vector<VN_Dpoint2D>> lines;
        double left;
        const char *what;
    } cases[] = {
        {PLANE, 0, {low, apart}, 1 - .16 - .09, "two holes"},
        {PLANE, 1, {low, apart}, .16 + .09, "two pieces"},
        {PLANE, 0, {low, across}, 1 - .16 - .16 + .04, "holes that run into each other"},
        {PLANE, 1, {low, across}, .04, "what two have in common"},
        {TUBE, 0, {seam}, 1 - 2 / 8.0 * 2 / 4.0, "a hole over the seam"},
        {TUBE, 1, {seam}, 2 / 8.0 * 2 / 4.0, "a piece over the seam"},
        {TUBE, 1, {round}, 3 / 4.0, "what lies on the left of one that goes round"},
        {RING, 0, {corner}, 1 - 2 / 8.0 * 2 / 7.0, "over both seams"},
    };
    const Polylines exact;
    for (const auto &row : cases) {
        const SurfacePtr srf = row.shape == PLANE ? makeSquare() : makeShape(row.shape);
        VN_TrimStatus *status = vn_trimStatAllocate();
        status->srf = srf.get();
        status->dir = int16_t(row.dir);
        // The number of lines has to be set before they are allocated, since the allocation
        // receives nothing but the status. Only then can points be added to them.
        status->numLines = int32_t(row.lines.size());
        vn_trimLineAllocate(status);
        for (size_t i = 0; i < row.lines.size(); ++i)
            for (const VN_Dpoint2D &point : row.lines[i])
                vn_trmDataIns(status->lines[i], point.u, point.v);
        // Returns 0 if the lines could be applied. The cut is made in the surface itself, which
        // the status merely points to, so the area is taken from `srf` directly.
        EXPECT_EQ(0, vn_detectEdgeCross(status)) << row.what;
        EXPECT_NEAR(row.left, coverOf(srf.get(), nullptr, 0).area, 1e-4) << row.what;
        vn_trimStatDispose(status);
    }
}

// The largest distance between the projected curves and an outline, both ways, seen along z
static double farthestFrom(const VN_NurbsSrf &srf, const __VN_NurbsCrv &outline)
{
    std::vector<VN_Dvector> curvePoints, outlinePoints;
    for (int i = 0; i < srf.noProjs; ++i)
        for (int k = 0; k < srf.projs[i]->count; ++k)
            for (const double u : along(srf.projs[i]->curves[k]->dir, 100)) {
                const VN_Dvector position = VN_nurbsCrvValue(srf.projs[i]->curves[k], u);
                curvePoints.push_back(VN_nurbsSrfValue(&srf, position.x, position.y));
            }
    for (const double u : along(outline.dir, 100))
        outlinePoints.push_back(VN_nurbsCrvValue(&outline, u));
    double farthest = 0;
    // One direction alone would miss a failure: stray curves show up from the curves to the
    // outline, missing ones only the other way round. With no projected curve at all the nearest
    // distance stays infinite and the comparison fails.
    for (const auto &[from, to] : {std::pair{&curvePoints, &outlinePoints}, {&outlinePoints, &curvePoints}})
        for (const VN_Dvector &point : *from) {
            double nearest = HUGE_VAL;
            for (const VN_Dvector &other : *to)
                nearest = std::min(nearest, std::hypot(other.x - point.x, other.y - point.y));
            farthest = std::max(farthest, nearest);
        }
    return farthest;
}

// The curves may cross the old seam or the new one, in one direction or in both.
TEST(Trim, CurvesStayOnTheSurfaceWhenItBeginsElsewhere)
{
    const SurfacePtr ring = makeShape(RING);
    const CurvePtr outline = makeOutline(box(.5, -.3, 1, .3));
    const struct {
        trimOpType operation;
        surfaceOpType kind;
    } cases[] = {
        {trimOpHole, surfaceOpTrim}, {trimOpIntersection, surfaceOpTrim}, {trimOpHole, surfaceOpProject}};
    for (const auto &[operation, kind] : cases) {
        SurfacePtr drawn(VN_nurbsSrfCopy(ring.get()));
        ASSERT_TRUE(trimBy(drawn.get(), outline.get(), operation, kind));
        const Cover before = coverOf(drawn.get(), outline.get(), .05);
        // The 56 values stand for 8 columns times 7 rows; steps of 5 visit 12 of them. For example
        // i = 10 starts at column 2 of row 1, and i = 0 leaves the start where it was.
        for (int i = 0; i < 56; i += 5) {
            SCOPED_TRACE(testing::Message() << operation << kind << " by " << i % 8 << ", " << i / 8);
            // Each shift begins with a fresh copy of the trimmed surface, so errors of one shift
            // can't add up in the next.
            const SurfacePtr srf(VN_nurbsSrfCopy(drawn.get()));
            vn_shiftStart(VN_MODELTYPE_NURBS_SURFACE, srf.get(), i % 8, i / 8, nullptr);
            if (kind == surfaceOpProject) {
                EXPECT_LT(farthestFrom(*srf, *outline), .04);
                continue;
            }
            const Cover after = coverOf(srf.get(), outline.get(), .05);
            EXPECT_NEAR(before.size, after.size, .02 * before.size);
            // A shift must not exchange the kept and the removed side. A hole may have no triangle
            // inside the outline beyond the margin, and an intersection none outside; exactly 0 is
            // demanded, as the margin already takes up the inaccuracy at the edge.
            EXPECT_EQ(0, operation == trimOpHole ? after.inside : after.outside);
            EXPECT_LT(after.inverted, 1e-6);
        }
    }
}

TEST(Trim, ProjectedCurvesLieUnderTheirCurve)
{
    // On the ball, the part of the curve that misses it continues on the far side. An open curve that begins above the
    // surface is closed.
    std::vector<VN_Dpoint2D> wave;
    // The wave runs from x = -.8 to 1.4 and so leaves each of the shapes on the right, where x
    // ends near 1.
    for (int i = 0; i < 12; ++i)
        wave.push_back({.2 * i - .8, .5 * std::sin(i)});
    for (const Shape shape : {PLANE, BALL, RING})
        for (const int order : {2, 4}) {
            const SurfacePtr srf = makeShape(shape);
            const CurvePtr curve = makeOutline(wave, order, /*closed=*/false);
            ASSERT_TRUE(trimBy(srf.get(), curve.get(), trimOpHole, surfaceOpProject));
            // Without this check a surface that received no curves would pass, because the loops
            // below would have nothing to measure.
            ASSERT_GT(srf->noProjs, 0);
            std::vector<VN_Dvector> curvePoints;
            for (const double u : along(curve->dir, 400))
                curvePoints.push_back(VN_nurbsCrvValue(curve.get(), u));
            double farthest = 0;
            for (int i = 0; i < srf->noProjs; ++i)
                for (int k = 0; k < srf->projs[i]->count; ++k) {
                    const __VN_NurbsCrv *piece = srf->projs[i]->curves[k];
                    for (const double parameter : along(piece->dir, 30)) {
                        const VN_Dvector position = VN_nurbsCrvValue(piece, parameter);
                        const VN_Dvector on = VN_nurbsSrfValue(srf.get(), position.x, position.y);
                        double nearest = HUGE_VAL;
                        for (const VN_Dvector &point : curvePoints)
                            nearest = std::min(nearest, std::hypot(point.x - on.x, point.y - on.y));
                        // Closed pieces are exempt from the distance, because the part that closes
                        // them doesn't lie under the curve. Their points must still be finite.
                        farthest = std::max(farthest, piece->dir.closed ? 0 : nearest);
                        EXPECT_TRUE(std::isfinite(nearest));
                    }
                }
            EXPECT_LT(farthest, .02) << SHAPE_NAMES[shape] << ", order " << order;
        }
}

namespace
{
// The curves that a function returns for the trims of a surface; the object frees them
struct Lines {
    // `count` has to be declared before `curves`: members are initialised in this order, and the
    // function that provides the curves writes their number into it. The other way round, the
    // initial 0 would overwrite that number and nothing would be disposed.
    int count = 0;
    __VN_NurbsCrv **curves;

    Lines(VN_NurbsSrf *srf, __VN_NurbsCrv **(*get)(VN_NurbsSrf *, int *)) : curves(get(srf, &count)) {}
    // A copy would hold the same pointers and free them a second time.
    Lines(const Lines &) = delete;
    ~Lines()
    {
        for (int i = 0; i < count; ++i)
            VN_nurbsCrvDispose(&curves[i]);
        free(curves);
    }
};
} // namespace

TEST(Trim, CutsAreShownWithoutTheBorderAndCanBeDeleted)
{
    // A cut over a corner, one from side to side, and a hole in each of the two remaining parts
    const auto make = [] {
        SurfacePtr srf = makeSquare();
        trimBy(srf.get(), makeOutline(box(.8, -.5, 2, .2)).get(), trimOpHole);
        trimBy(srf.get(), makeOutline(box(-.5, .4, 1.5, .5)).get(), trimOpHole);
        trimBy(srf.get(), makeOutline(box(.1, .1, .3, .3)).get(), trimOpHole);
        trimBy(srf.get(), makeOutline(box(.1, .7, .3, .9)).get(), trimOpHole);
        return srf;
    };
    // The corner takes .2 * .2, the gap .1 over the full width and each hole .2 * .2, which leaves
    // .78.
    const double size = 1 - .04 - .1 - .04 - .04;
    const struct {
        const char *what;
        double middle; // the middle of the cut, in v
        bool isWhole;
        // What deleting the cut gives back. The gap is bounded by two lines, but deleting either
        // of them restores the whole strip of .1.
        double gain;
    } cuts[] = {{"the corner", .1, false, .04},
                {"the lower side of the gap", .4, false, .1},
                {"the upper side of the gap", .5, false, .1},
                {"the lower hole", .2, true, .04},
                {"the upper hole", .8, true, .04}};
    for (const auto &cut : cuts) {
        const SurfacePtr srf = make();
        ASSERT_NEAR(coverOf(srf.get(), nullptr, 0).size, size, 1e-4);
        const Lines lines(srf.get(), VN_nurbsTrimRemvPtsOnBorder);
        ASSERT_EQ(lines.count, 5);
        int cutIndex = -1;
        for (int i = 0; i < 5; ++i) {
            const __VN_NurbsCrv &line = *lines.curves[i];
            // The order of the returned lines isn't assumed. Each is recognised by the middle of
            // its extent in v, which differs for all five cuts: the corner reaches from 0 to .2,
            // so its middle is .1.
            const auto [low, high] =
                std::minmax_element(line.points, line.points + line.dir.noPoints,
                                    [](const auto &a, const auto &b) { return a.y < b.y; });
            if (std::fabs((low->y + high->y) / 2 - cut.middle) < 1e-4)
                cutIndex = i;
        }
        ASSERT_GE(cutIndex, 0) << cut.what;
        // Lines that are complete loops have an `auxWord` of 0 or more and are closed. Those from
        // which the border was removed are open and have a negative one.
        EXPECT_EQ(lines.curves[cutIndex]->auxWord >= 0, cut.isWhole) << cut.what;
        EXPECT_EQ(bool(lines.curves[cutIndex]->dir.closed), cut.isWhole) << cut.what;

        EXPECT_TRUE(VN_nurbsNoBorderTrimDelete(srf.get(), lines.curves, cutIndex)) << cut.what;
        EXPECT_NEAR(coverOf(srf.get(), nullptr, 0).size, size + cut.gain, 1e-4) << cut.what;
    }
}

// A round hole with a rectangle over its side, and a notch in the border. Later cuts must not change their shape.
TEST(Trim, OlderCutsKeepTheirShape)
{
    std::vector<VN_Dpoint2D> circle;
    for (int i = 0; i < 12; ++i)
        circle.push_back({.4 + .2 * std::cos(i * M_PI / 6), .5 + .2 * std::sin(i * M_PI / 6)});
    const SurfacePtr srf = makeSquare();
    const auto size = [&] { return coverOf(srf.get(), nullptr, 0).size; };
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(circle, 4).get(), trimOpHole));
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.5, .4, .9, .6)).get(), trimOpHole));
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.1, -.1, .2, .1)).get(), trimOpHole));

    // How far the straight sides of the cuts are from the nearest curve: 0 if they are still straight
    const auto bend = [&] {
        // The long sides of the rectangle are followed from u = .61, because further left they
        // disappear in the round hole, which reaches almost to .6. The last two are the sides of
        // the notch.
        const double sides[][4] = {{.61, .4, .9, .4}, {.61, .6, .9, .6}, {.1, 0, .1, .1}, {.2, 0, .2, .1}};
        double largest = 0;
        for (const auto &[u1, v1, u2, v2] : sides)
            for (int i = 1; i < 8; ++i) {
                const double u = u1 + (u2 - u1) * i / 8, v = v1 + (v2 - v1) * i / 8;
                double nearest = 1;
                for (int t = 0; t < srf->noTrims; ++t)
                    for (int k = 0; k < srf->trims[t]->count; ++k) {
                        const __VN_NurbsCrv *curve = srf->trims[t]->curves[k];
                        // The samples must be dense, since the gap between them adds to the
                        // measured distance and the limit is only 1e-3.
                        for (int s = 0; s <= 2000; ++s) {
                            const VN_Dvector point = VN_nurbsCrvValue(
                                curve, curve->dir.start + s * (curve->dir.end - curve->dir.start) / 2000);
                            nearest = std::min(nearest, std::hypot(point.x - u, point.y - v));
                        }
                    }
                largest = std::max(largest, nearest);
            }
        return largest;
    };
    const double before = size();
    EXPECT_LT(bend(), 1e-3);
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.86, .38, .88, .39)).get(), trimOpHole)); // beside the rectangle
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.88, .48, .95, .52)).get(), trimOpHole));
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(circle, 4).get(), trimOpHole)) << "once more in the same place";
    ASSERT_TRUE(trimBy(srf.get(), makeOutline(box(.6, -.1, .7, .1)).get(), trimOpHole));
    // The cuts add .02 * .01 below the rectangle, .05 * .04 for the part that sticks out beyond u
    // = .9, nothing for the repeated circle and .1 * .1 for the second notch.
    EXPECT_NEAR(size(), before - .02 * .01 - .05 * .04 - .01, 2e-4);
    EXPECT_LT(bend(), 1e-3);

    const Lines lines(srf.get(), VN_nurbsTrimRemvPtsOnBorder);
    // The second notch is the only cut that starts right of .59 and below .2. The loop ends after
    // the deletion, as the lines still describe the trims from before it; the area then grows by
    // the .01 of the notch.
    for (int i = 0; i < lines.count; ++i)
        if (lines.curves[i]->points[0].x > .59 && lines.curves[i]->points[0].y < .2) {
            ASSERT_TRUE(VN_nurbsNoBorderTrimDelete(srf.get(), lines.curves, i));
            break;
        }
    EXPECT_NEAR(size(), before - .02 * .01 - .05 * .04, 2e-4);
    EXPECT_LT(bend(), 1e-3);
}

TEST(Trim, TheLastCutLeavesTheWholeSurface)
{
    const SurfacePtr srf = makeSquare();
    trimBy(srf.get(), makeOutline({{-.5, .3}, {1.5, .3}}, 2, /*closed=*/false).get(), trimOpHole);
    const Lines lines(srf.get(), VN_nurbsTrimRemvPtsOnBorder);
    ASSERT_EQ(lines.count, 1);
    EXPECT_TRUE(VN_nurbsNoBorderTrimDelete(srf.get(), lines.curves, 0));
    // The border loop exists only because of the cut, so it has to go with it: 0 is expected and
    // not 1.
    EXPECT_EQ(srf->noTrims, 0);
}

TEST(Trim, ACutRoundATubeIsOneCurveAndComesOffAsOne)
{
    const SurfacePtr tube = makeShape(TUBE);
    trimBy(tube.get(), makeOutline(box(-2, .3, 2, 2)).get(), trimOpHole);
    trimBy(tube.get(), makeOutline(box(-.9, -.4, -.5, 0)).get(), trimOpHole); // at the back, over the seam
    const Lines lines(tube.get(), VN_nurbsTrimRemvPtsOnBorder);
    // The cut round the tube counts once although it passes the seam. The window goes through the
    // front and the back wall, which adds two holes.
    ASSERT_EQ(lines.count, 3);

    // Each curve is closed in space, and the cut runs round the tube at a constant height.
    for (int i = 0; i < 3; ++i) {
        CurvePtr curve(VN_nurbsSrfExtractTrimCurve(tube.get(), i, lines.curves));
        ASSERT_TRUE(curve);
        EXPECT_TRUE(curve->dir.closed);
        const VN_Dvector start = VN_nurbsCrvValue(curve.get(), curve->dir.start);
        // The start tells the curves apart: the holes lie below y = 0, so only the cut at .3 is
        // held to a constant height.
        for (const double u : along(curve->dir, 50))
            EXPECT_TRUE(start.y < .2 || std::fabs(VN_nurbsCrvValue(curve.get(), u).y - .3) < 2e-3);
    }
}

TEST(Trim, ProjectedCurvesAreDeletedOneByOne)
{
    const SurfacePtr srf = makeSquare();
    for (const double low : {.1, .4, .7})
        trimBy(srf.get(), makeOutline(box(low, low, low + .2, low + .2)).get(), trimOpHole, surfaceOpProject);
    ASSERT_EQ(srf->noProjs, 3);
    const VN_NurbsCompCrv *last = srf->projs[2];
    // Indexes begin at 0, so 3 is just past the end and must be refused without changing the list.
    EXPECT_FALSE(VN_nurbsProjectedCurveDelete(srf.get(), 3));
    EXPECT_TRUE(VN_nurbsProjectedCurveDelete(srf.get(), 1));
    // Deleting the middle curve moves the later one up. Index 0 can therefore be deleted twice in
    // a row, and after the last curve the array itself is gone.
    EXPECT_EQ(srf->projs[1], last);
    EXPECT_TRUE(VN_nurbsProjectedCurveDelete(srf.get(), 0));
    EXPECT_TRUE(VN_nurbsProjectedCurveDelete(srf.get(), 0));
    EXPECT_EQ(srf->projs, nullptr);
}

TEST(Trim, LinesOfTrimsAreClosedAndTurnWithThem)
{
    const SurfacePtr srf = makeSquare();
    trimBy(srf.get(), makeOutline(box(.2, .3, .6, .7)).get(), trimOpHole);
    VN_NurbsCompCrv *hole = srf->trims[1];
    VN_trimCrvToLineUpdate(hole);
    VN_trimCrvToLineUpdate(hole); // replaces the first line
    // The reference is taken after the second update, because that call replaces the line which
    // the first one made.
    const VN_trimLine &line = *hole->trimLine;
    // Four corners and the repeated first one make five points, so the line is closed by its data.
    // The comparison of the ends can be exact because the last point repeats the first.
    EXPECT_EQ(line.numPts, 5);
    EXPECT_EQ(line.dir, 1);
    EXPECT_NEAR(line.uMin, .2, 1e-5);
    EXPECT_NEAR(line.vMax, .7, 1e-5);
    EXPECT_EQ(line.first->u, line.last->u);

    const double second = line.first->next->u;
    // The line is reversed in place, so the reference stays valid. Of five points the second
    // becomes the fourth, three steps from the new start, and exactly one more follows it.
    VN_trmCvrRve(hole->trimLine);
    EXPECT_EQ(line.dir, -1);
    const VN_trimData *point = line.first;
    for (int i = 0; i < 3; ++i)
        point = point->next;
    EXPECT_EQ(point->u, second);
    EXPECT_EQ(point->next->next, nullptr);
}
