/*
 * Checks the triangles made from trimmed NURBS surfaces by measuring them instead of comparing
 * them with stored lists. A test builds a surface, often with makeSheet, attaches closed polygons
 * in its parameters through addLoop, and passes it to Result, which runs the triangulation and
 * owns the arrays it returns. On flat sheets Cover adds up the area and the open edges, which must
 * agree with figures worked out from the loops. Later tests look at vertex records, bent and
 * creased surfaces, and damaged trims.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>
#include <stdlib.h>

#include "core/geometry/mesh.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/surface_mesh.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/tessellation.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"

namespace
{
using Points = std::vector<std::pair<double, double>>;
// A closed polygon whose last point joins the first, which isn't repeated. Points alone make a
// hole; an outline needs an explicit false.
struct Loop {
    Points points;
    bool hole = true;
};

struct Result {
    int nbVertices = -1, nbTriangles = -1;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    VN_Itriangle *indexes = nullptr;

    explicit Result(VN_NurbsSrf *srf)
    {
        TriangulateTrimmedNurbsSrf(srf, /*mat=*/nullptr, /*elem=*/7, &nbVertices, &nbTriangles, &vertices,
                                   &triangles,
                                   /*indexed=*/1, &indexes);
    }
    // The destructor frees the arrays, so a copy would free them twice.
    Result(const Result &) = delete;
    ~Result()
    {
        free(vertices);
        free(triangles);
        free(indexes);
    }

    // Half the cross product of two sides: its length is the area, and its direction follows the
    // order of the corners. (0, 0), (1, 0), (0, 1) gives a z of 0.5, and the reverse order -0.5.
    VN_Vector normal(int i) const
    {
        const VN_Vector a = triangles[i].vertex[0]->position;
        return cross(triangles[i].vertex[1]->position - a, triangles[i].vertex[2]->position - a) * 0.5f;
    }
};

// Measures triangles in the plane: the covered area, the triangles with a normal downwards, and the length of the edges
// that no other triangle shares
struct Cover {
    double area = 0, border = 0;
    int inverted = 0;

    // Cells per unit. Grid corners 2e-5 apart are 6 cells apart, so neighbours can't fall
    // together, while vertices that differ by rounding do.
    static constexpr double GRID = 300000;

    explicit Cover(const Result &result)
    {
        std::map<std::array<long, 4>, int> edges;
        for (int i = 0; i < result.nbTriangles; ++i) {
            const double z = result.normal(i).z;
            area += z;
            inverted += z <= 0;
            for (int k = 0; k < 3; ++k) {
                // Corners lie on a grid of 2e-5 or on lines between grid points. The two vertices at a crease may
                // differ by rounding.
                const auto gridPoint = [&](int corner) {
                    const VN_Vector p = result.triangles[i].vertex[corner % 3]->position;
                    // The 0.3 keeps values halfway between two cells away from the point where
                    // rounding changes: 7.5 becomes 7.8, so 7.4999 and 7.5001 both give 8.
                    return std::pair(lround(p.x * GRID + 0.3), lround(p.y * GRID + 0.3));
                };
                const auto [a, b] = gridPoint(k);
                const auto [c, d] = gridPoint(k + 1);
                // Neighbours that turn the same way run along their common edge in opposite
                // directions, so the second removes the entry of the first.
                if (!edges.erase({c, d, a, b}))
                    ++edges[{a, b, c, d}];
            }
        }
        for (const auto &[edge, count] : edges)
            border += count * std::hypot(edge[2] - edge[0], edge[3] - edge[1]) / GRID;
    }
};
} // namespace

static void addLoop(VN_NurbsSrf *srf, const Loop &loop)
{
    CurvePtr curve(VN_nurbsCompGetClosedNC(int(loop.points.size())));
    for (size_t i = 0; i < loop.points.size(); ++i)
        curve->points[i] = {loop.points[i].first, loop.points[i].second, 0, 1, 0};
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(curve.get());
    trim->boundary = !loop.hole;
    VN_nurbsSrfAddTrim(srf, trim);
    VN_nurbsCompDispose(&trim);
}

// A flat sheet from 0 to 1 in both directions, whose parameters are its coordinates, with this number of cells along
// each side
static SurfacePtr makeSheet(int order, int cells)
{
    Layout layout = {order, order, 0, {}};
    for (int i = 0; i < 2 * order - 2; ++i)
        layout.knots.push_back(i < order - 1 ? 0 : 1);
    if (order == 2) // each cell is a span, so there are creases everywhere
        layout = {2, cells + 1, 0, {}};
    SurfacePtr srf = makeSurface(layout, layout);
    const int side = layout.points;
    // Evenly spaced points keep the parameters equal to the coordinates. With 4 points a side,
    // point 6 is in column 2 and row 1, so it lies at (2/3, 1/3).
    for (int i = 0; i < srf->noPoints; ++i)
        srf->points[i] = {i % side / (side - 1.0), i / side / (side - 1.0), 0, 1, 0};
    // Sheets of order 2 have one knot per point here. For 5 cells they become 0, .2, .4, .6, .8,
    // 1, in place of the knots from makeSurface.
    if (order == 2)
        for (VN_NurbsDir *dir : {&srf->uDir, &srf->vDir}) {
            for (int i = 0; i < side; ++i)
                dir->knots[i] = i / (side - 1.0);
            dir->end = 1;
        }
    // Steps count per span: order 2 has a span for each cell, order 4 one span for all cells. So
    // both get the same lines, at multiples of .2 for 5 cells.
    srf->uNoStep = srf->vNoStep = order == 2 ? 1 : cells;
    return srf;
}

// Below 0 for points that run clockwise
static double areaOf(const Points &points)
{
    double sum = 0;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++)
        sum += points[before].first * points[i].second - points[i].first * points[before].second;
    return sum / 2;
}

static double lengthOf(const Points &points)
{
    double sum = 0;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++)
        sum += std::hypot(points[i].first - points[before].first, points[i].second - points[before].second);
    return sum;
}

static Points box(double u1, double v1, double u2, double v2)
{
    return {{u1, v1}, {u2, v1}, {u2, v2}, {u1, v2}};
}

// The lines of a sheet with 5 cells lie at multiples of .2, so a box from .41 to .44 stays inside
// one cell, and sides at .2 or .4 lie on the lines.
TEST(TrimmedTriangles, CoverWhatTheLoopsLeave)
{
    const struct {
        const char *what;
        std::vector<Loop> loops;
        // What is left of the unit sheet, and the length of its open edges. A hole from .3 to .7
        // leaves 1 - .16 = .84 and 4 + 1.6 = 5.6. A hole .3 wide and .44 high at the border takes
        // .44 from the border and adds .3 + .44 + .3, which makes 4.6.
        double area, border;
    } cases[] = {
        {"one hole and no outline", {{box(.3, .3, .7, .7)}}, .84, 5.6},
        {"turned the wrong way round", {{{{.3, .3}, {.3, .7}, {.7, .7}, {.7, .3}}}}, .84, 5.6},
        {"between two lines", {{box(.41, .41, .43, .44)}}, .9994, 4.1},
        {"between two lines, too low for lines of its own", {{box(.41, .41, .43, .414)}}, .99992, 4.048},
        {"on the lines", {{box(.2, .4, .6, .8)}}, .84, 5.6},
        {"begins on a level edge", {{{{.4, .2}, {.6, .2}, {.6, .5}, {.3, .5}, {.3, .2}}}}, .91, 5.2},
        {"an outline alone", {{box(.1, .1, .5, .5), false}}, .16, 1.6},
        {"an island in a hole", {{box(.1, .1, .9, .9)}, {box(.3, .3, .5, .5), false}}, .4, 8},
        {"holes that share a corner", {{box(.2, .2, .5, .5)}, {box(.5, .5, .7, .7)}}, .87, 6},
        {"holes that share an edge", {{box(.2, .2, .5, .5)}, {box(.5, .2, .7, .5)}}, .85, 5.6},
        {"a tip on a line", {{{{.5, .4}, {.7, .7}, {.3, .7}}}}, .94, 4.4 + 2 * std::hypot(.2, .3)},
        {"a tip on the border", {{{{.5, 0}, {.7, .3}, {.3, .3}}}}, .94, 4.4 + 2 * std::hypot(.2, .3)},
        {"an edge on the border", {{box(0, .33, .3, .77)}}, .868, 4.6},
        {"a hole that reaches over its outline",
         {{box(.1, .1, .9, .9), false}, {box(.0999, .3, .35, .7)}},
         .54,
         3.7},
        {"an edge on the upper border", {{box(.33, .5, .77, 1)}}, .78, 5},
        {"beyond the border", {{box(-.5, .4, .5, .6)}}, .9, 5},
        {"small steps between lines",
         {{{{.3, .5},
            {.4, .51},
            {.4, .513},
            {.6, .52},
            {.6, .517},
            {.7, .53},
            {.6, .57},
            {.6, .573},
            {.4, .56},
            {.4, .563}}}},
         .9847,
         4.8398},
        {"nothing left", {{box(0, 0, 1, 1)}}, 0, 0},
    };
    for (const int order : {4, 2})
        for (const auto &c : cases) {
            SurfacePtr srf = makeSheet(order, 5);
            // If there is a hole in an island, the outer border must be given first.
            if (c.loops.size() > 1 && !c.loops[1].hole)
                addLoop(srf.get(), {box(0, 0, 1, 1), false});
            for (const Loop &loop : c.loops)
                addLoop(srf.get(), loop);

            const Result result(srf.get());
            const Cover cover(result);
            EXPECT_NEAR(cover.area, c.area, 1e-4) << c.what << ", order " << order;
            // Finds cracks that the area can't show: where a vertex lies on the side of a
            // neighbour that has no vertex there, the edges don't pair and the border grows.
            EXPECT_NEAR(cover.border, c.border, 1e-3) << c.what << ", order " << order;
            EXPECT_EQ(cover.inverted, 0) << c.what << ", order " << order;
            EXPECT_EQ(VN_noTrimmedTriangles(srf.get()), result.nbTriangles);
        }
}

// A random star-shaped contour, which never crosses itself
static Points randomStar(std::mt19937 &random, double u, double v, double most)
{
    const int count = 3 + int(random() % 40);
    Points points;
    for (int i = 0; i < count; ++i) {
        // The angle moves by less than .8 of a step, so the corners stay in order round the
        // centre, with at least .2 of a step between them.
        const double angle = 2 * M_PI * (i + 0.8 * (random() % 1000) / 1000) / count;
        const double radius = most * (0.2 + 0.8 * (random() % 1000) / 1000);
        points.push_back({u + radius * std::cos(angle), v + radius * std::sin(angle)});
    }
    return points;
}

TEST(TrimmedTriangles, CoverWhatRandomLoopsLeave)
{
    std::mt19937 random(1);
    for (int i = 0; i < 100; ++i) {
        SurfacePtr srf = makeSheet(i % 2 ? 4 : 2, 1 + int(random() % 12));
        // The stars have radii below .24 and centres at least .5 apart, and stay .01 away from the
        // border. So they never meet, and their areas can simply be subtracted.
        const std::vector<Loop> loops = {{box(0, 0, 1, 1), false},
                                         {randomStar(random, .25, .3, .24)},
                                         {randomStar(random, .75, .3, .24)},
                                         {randomStar(random, .5, .75, .24)}};
        double area = 0, border = 0;
        for (const Loop &loop : loops) {
            addLoop(srf.get(), loop);
            // A star of 3 corners may leave its centre outside and run clockwise, so the sign
            // comes from hole and not from the points.
            area += std::fabs(areaOf(loop.points)) * (loop.hole ? -1 : 1);
            border += lengthOf(loop.points);
        }
        const Result result(srf.get());
        const Cover cover(result);
        EXPECT_NEAR(cover.area, area, 2e-4) << i;
        EXPECT_NEAR(cover.border, border, 2e-3) << i;
        EXPECT_EQ(cover.inverted, 0) << i;
    }
}

TEST(TrimmedTriangles, RecordsAreReadyForTheRenderer)
{
    // The first trim is replaced by the automatic border.
    SurfacePtr srf = makeSheet(4, 5);
    addLoop(srf.get(), {box(.3, .3, .7, .7)});
    srf->autoBorder = 1;
    const Result result(srf.get());
    // Nothing of the hole remains: 5 by 5 cells with 2 triangles each, and 6 by 6 vertices.
    ASSERT_EQ(result.nbTriangles, 50);
    ASSERT_EQ(result.nbVertices, 36);

    for (int i = 0; i < result.nbTriangles; ++i) {
        const tn &triangle = result.triangles[i];
        const int corners[] = {result.indexes[i].a, result.indexes[i].b, result.indexes[i].c};
        for (int k = 0; k < 3; ++k)
            EXPECT_EQ(triangle.vertex[k], result.vertices + corners[k]);
        EXPECT_EQ(triangle.elemIndex, 7);
    }
    for (int i = 0; i < result.nbVertices; ++i) {
        const VN_RVertex &vertex = result.vertices[i];
        // The u of a vertex runs against the parameter, so a vertex at x = .2 has u = .8, while v
        // follows it.
        EXPECT_NEAR(vertex.u, 1 - vertex.position.x, 1e-6);
        EXPECT_NEAR(vertex.v, vertex.position.y, 1e-6);
        EXPECT_EQ(vertex.refPosition.x, vertex.position.x);
        EXPECT_EQ(vertex.color, 0xB2B2B2u);
    }
}

TEST(TrimmedTriangles, CornersLieOnTheSurface)
{
    SurfacePtr srf = makeSurface({4, 7, 0, {}}, {3, 5, 1, {}}, /*rational=*/true);
    addLoop(srf.get(), {{{.3, .6}, {2.7, 2.2}, {1.5, 4.1}, {3.5, 3.3}, {2.9, .2}}});
    const Result result(srf.get());
    ASSERT_GT(result.nbVertices, 100);
    const VN_NurbsDir &u = srf->uDir, &v = srf->vDir;
    for (int i = 0; i < result.nbVertices; ++i) {
        const VN_RVertex &vertex = result.vertices[i];
        // Turns the record back into a parameter. As u is mirrored and runs from 0 to 1, u = .25
        // in a range from 0 to 4 means 3.
        const double atU = u.start + (1 - vertex.u) * (u.end - u.start);
        const double atV = v.start + vertex.v * (v.end - v.start);
        VN_Dvector normal;
        VN_nurbsSrfValueAndNormal(srf.get(), atU, atV, &normal, nullptr, nullptr);
        expectNear(toDouble(vertex.position), textbookValue(*srf, atU, atV), 1e-5);
        expectNear(toDouble(vertex.normal), normal, 1e-4);
    }
}

TEST(TrimmedTriangles, HolesKeepTheirShapeInAShortRange)
{
    for (const double range : {1e-3, 1.0, 1e4}) {
        SurfacePtr srf = makeSheet(4, 5);
        Loop hole = {{}};
        for (int i = 0; i < 40; ++i)
            hole.points.push_back(
                {range * (.5 + .1 * std::cos(i * M_PI / 20)), range * (.5 + .1 * std::sin(i * M_PI / 20))});
        // Stretches the knots and leaves the points alone: the sheet still measures 1 by 1, but
        // its parameters run from 0 to range.
        for (VN_NurbsDir *dir : {&srf->uDir, &srf->vDir}) {
            for (int i = 0; i < dir->noKnots; ++i)
                dir->knots[i] *= range;
            dir->end = range;
        }
        addLoop(srf.get(), hole);
        const Result result(srf.get());
        EXPECT_NEAR(Cover(result).area, 1 - areaOf(hole.points) / range / range, 1e-5) << range;
    }
}

TEST(TrimmedTriangles, LongEdgesOfHolesFollowTheSurface)
{
    // A hole round a tube that has no points between its ends: no triangle may cut through the tube.
    SurfacePtr tube = makeSurface({4, 8, 1, {}}, {2, 2, 0, {}});
    for (int i = 0; i < 16; ++i)
        tube->points[i] = {std::cos(i * M_PI / 4), std::sin(i * M_PI / 4), double(i / 8), 1, 0};
    tube->uNoStep = 4;
    addLoop(tube.get(), {{{1, .5}, {4, .2}, {7, .5}, {4, .7}}});
    const Result result(tube.get());
    ASSERT_GT(result.nbTriangles, 64);
    for (int i = 0; i < result.nbTriangles; ++i)
        for (int k = 0; k < 3; ++k) {
            const VN_RVertex *const *corners = result.triangles[i].vertex;
            // Four steps in each of 8 spans make 32 steps round the tube. An edge longer than one
            // step would be a chord through it.
            EXPECT_LT(std::fabs(corners[k]->u - corners[(k + 1) % 3]->u), 1.0 / 32 + 1e-4) << i;
        }
}

TEST(TrimmedTriangles, ACreaseHasTheNormalsOfBothSides)
{
    // Two planes that meet at the parameter 1, with U and V in both orders. One hole crosses the crease, and one ends
    // at it
    for (const bool swapped : {false, true}) {
        const Layout bent = {4, 7, 0, {0, 0, 0, 1, 1, 1, 2, 2, 2}}, straight = {2, 2, 0, {}};
        SurfacePtr roof = swapped ? makeSurface(straight, bent) : makeSurface(bent, straight);
        for (int i = 0; i < 14; ++i) {
            // The first direction counts fastest. When swapped, that is the straight one with 2
            // points, so i = 5 is number 2 along the roof, on side 1.
            const int along = swapped ? i / 2 : i % 7, other = swapped ? i % 2 : i / 7;
            const double x = along / 3.0;
            roof->points[i] = {x, double(other), x < 1 ? x : 2 - x, 1, 0};
        }
        std::vector<Loop> holes = {{{{.7, .1}, {1.3, .2}, {1, .4}}}, {box(.5, .6, 1, .8)}};
        for (Loop &hole : holes) {
            // Exchanging the coordinates also mirrors the loop and turns its direction, which is
            // why the area below is taken without its sign.
            for (auto &[a, b] : hole.points)
                if (swapped)
                    std::swap(a, b);
            addLoop(roof.get(), hole);
        }

        const Result result(roof.get());
        double area = 0;
        for (int i = 0; i < result.nbTriangles; ++i) {
            const VN_Vector normal = result.normal(i);
            area += length(normal);
            // The planes meet at a right angle, so a normal of the other plane gives 0 and an
            // average of both about .71. Vertices at the crease must exist once for each side.
            for (const VN_RVertex *vertex : result.triangles[i].vertex)
                EXPECT_GT(dot(vertex->normal, normal) / length(normal), 0.999) << vertex->position.x;
        }
        // Both slopes are at 45 degrees, which stretches areas by sqrt(2). Of the 2 in parameters,
        // the triangle takes .075 and the box .5 * .2 = .1, so about 2.581 remains.
        EXPECT_NEAR(area, std::sqrt(2) * (2 - std::fabs(areaOf(holes[0].points)) - .1), 1e-4);
    }
}

TEST(TrimmedTriangles, ServeAllThatTakesSurfaces)
{
    SurfacePtr srf = makeSheet(4, 5);
    addLoop(srf.get(), {box(.3, .3, .7, .7)});
    EXPECT_EQ(VN_nurbsSrfNoTriangles(srf.get()), VN_noTrimmedTriangles(srf.get()));

    // With another number of steps, which is used only for this call
    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    VN_nurbs2Triangle(/*ref=*/nullptr, srf.get(), /*mat=*/nullptr, /*elem=*/0, &nbVertices, &vertices,
                      &nbTriangles, &triangles, /*step=*/20);
    // 20 by 20 cells have 800 triangles, and a hole of .16 leaves about 672. The 5 steps stored in
    // the surface would give far fewer.
    EXPECT_GT(nbTriangles, 600);
    EXPECT_EQ(srf->uNoStep, 5);
    free(vertices);
    free(triangles);

    VN_Mesh *mesh = vn_nurbsSurfaceMesh(srf.get(), /*textured=*/true);
    ASSERT_TRUE(mesh);
    float volume = 0, area = 0;
    VN_meshComputesVolumeSurface(mesh, &volume, &area);
    EXPECT_NEAR(area, .84, 1e-4);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < 3; ++k) {
            const VN_Node &corner = mesh->polygons[i].nodes[k];
            EXPECT_NEAR(corner.u, mesh->vertices[corner.vertex].position.x, 1e-5);
            EXPECT_NEAR(corner.v, mesh->vertices[corner.vertex].position.y, 1e-5);
        }
    VN_meshDispose(&mesh);
}

TEST(TrimmedTriangles, DamagedLoopsDoNoHarm)
{
    const Points square = box(.2, .2, .4, .4);
    const struct {
        const char *what;
        void (*damage)(VN_NurbsCompCrv *trim);
        bool remains; // whether the hole remains
    } cases[] = {
        {"no curves", [](VN_NurbsCompCrv *trim) { VN_nurbsCrvDispose(&trim->curves[0]); }, false},
        {"knots out of order", [](VN_NurbsCompCrv *trim) { trim->curves[0]->dir.knots[2] = 9; }, false},
        {"no number", [](VN_NurbsCompCrv *trim) { trim->curves[0]->points[1].x = NAN; }, true},
        {"far too many samples", [](VN_NurbsCompCrv *trim) { trim->curves[0]->noStep = 2000000000; }, false},
        {"all in one place",
         [](VN_NurbsCompCrv *trim) { std::fill_n(trim->curves[0]->points, 4, trim->curves[0]->points[0]); },
         false},
        {"crosses itself",
         [](VN_NurbsCompCrv *trim) { std::swap(trim->curves[0]->points[0], trim->curves[0]->points[1]); },
         true},
    };
    for (const auto &c : cases) {
        SurfacePtr srf = makeSheet(4, 5);
        addLoop(srf.get(), {square});
        addLoop(srf.get(), {box(.6, .6, .8, .8)});
        c.damage(srf->trims[0]);
        const Result result(srf.get());
        const double area = Cover(result).area;
        // Both holes measure .04. If the damaged one has to go, .96 also shows that the other is
        // still there. If it may stay in some shape, anything from .92 to 1 passes.
        EXPECT_NEAR(area, .96, c.remains ? .0401 : 1e-4) << c.what;
    }

    SurfacePtr srf = makeSheet(4, 5);
    addLoop(srf.get(), {square});
    // Now the surface itself is damaged: its V knots begin with 2 and end with 1. The counts must
    // become 0 instead of staying at -1.
    srf->vDir.knots[0] = 2;
    const Result none(srf.get());
    EXPECT_EQ(none.nbVertices, 0);
    EXPECT_FALSE(none.vertices || none.triangles || none.indexes);
}

// The outlines of the kept fields of a board. Outlines and holes touch each other, themselves, the border and the lines
// in as many places as possible.
static std::vector<Loop> traceFields(const std::vector<bool> &kept, int side, double bend,
                                     std::mt19937 &random)
{
    Points corners;
    for (int i = 0; i < (side + 1) * (side + 1); ++i) {
        const int x = i % (side + 1), y = i / (side + 1);
        const bool inside = x % side && y % side;
        const auto moved = [&](int coordinate) {
            // With a bend of .8 a corner moves by at most .4 of a field in each direction, so
            // neighbours keep their order.
            return (coordinate + (inside ? bend * (random() % 1000 / 1000.0 - 0.5) : 0)) / side;
        };
        corners.push_back({moved(x), moved(y)});
    }

    struct Edge {
        int from, to;
    };
    std::vector<Edge> edges; // these have a kept field on their left
    const auto isKept = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < side && y < side && kept[y * side + x];
    };
    const auto corner = [&](int x, int y) { return y * (side + 1) + x; };
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            if (!isKept(x, y))
                continue;
            // Kept fields are walked round counterclockwise: right, up, left, down. Sides between
            // two kept fields are left out. As many edges leave a corner as arrive, so a walk
            // along them can't get stuck.
            if (!isKept(x, y - 1))
                edges.push_back({corner(x, y), corner(x + 1, y)});
            if (!isKept(x + 1, y))
                edges.push_back({corner(x + 1, y), corner(x + 1, y + 1)});
            if (!isKept(x, y + 1))
                edges.push_back({corner(x + 1, y + 1), corner(x, y + 1)});
            if (!isKept(x - 1, y))
                edges.push_back({corner(x, y + 1), corner(x, y)});
        }

    std::vector<Loop> loops;
    // Where two kept fields touch only at a corner, two edges leave it and the first in the list
    // is taken. So the shuffle decides how the loops pass there.
    std::shuffle(edges.begin(), edges.end(), random);
    while (!edges.empty()) {
        Loop loop;
        const int start = edges.back().from;
        // The test for an empty loop lets the walk leave its start; it ends when it comes back
        // there.
        for (int current = start; loop.points.empty() || current != start;) {
            loop.points.push_back(corners[current]);
            const auto next = std::find_if(edges.begin(), edges.end(),
                                           [&](const Edge &edge) { return edge.from == current; });
            current = next->to;
            edges.erase(next);
        }
        // Outlines come out counterclockwise and holes clockwise, as the kept field lies on the
        // left.
        loop.hole = areaOf(loop.points) < 0;
        loops.push_back(loop);
    }
    return loops;
}

TEST(TrimmedTriangles, LoopsMayTouchEverywhere)
{
    std::mt19937 random(2);
    for (int i = 0; i < 200; ++i) {
        const int side = 2 + int(random() % 5);
        std::vector<bool> kept;
        for (int field = 0; field < side * side; ++field)
            kept.push_back(random() % 2);
        double area = 0, border = 0;
        SurfacePtr srf = makeSheet(i % 2 ? 4 : 2, 1 + int(random() % 8));
        // i % 4 / 2 is 0, 0, 1, 1, so straight and bent boards alternate in pairs, and each kind
        // is seen with both orders.
        for (const Loop &loop : traceFields(kept, side, i % 4 / 2 * 0.8, random)) {
            addLoop(srf.get(), loop);
            area += areaOf(loop.points);
            border += lengthOf(loop.points);
        }
        // No field was kept, so there are no loops to compare with.
        if (area == 0)
            continue;
        const Result result(srf.get());
        const Cover cover(result);
        EXPECT_NEAR(cover.area, area, 2e-4) << i;
        EXPECT_NEAR(cover.border, border, 1e-3) << i;
    }
}
