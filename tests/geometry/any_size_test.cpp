// Models are made in metres as well as in millimetres: the same shape must come out at any size.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/primitive.h"
#include "core/geometry/revolution/revolve.h"
#include "core/geometry/surface_mesh.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_spline.h"

using Numbers = std::vector<float>; // of a shape, as if its size were 1

// The points are taken by value, so the shared outline below keeps its size of 1.
static Loop sized(Loop points, float size)
{
    for (VN_Vector &point : points)
        point *= size;
    return points;
}

static vn_Profile profileOf(const Loop &points, bool closed)
{
    return {points, {{0, int(points.size()), closed}}};
}

// Takes over the mesh and frees it on return. Without a mesh the list is empty, which
// GivesTheSameShape reports as a failure.
static Numbers numbersOf(VN_Mesh *made, float size)
{
    const MeshPtr mesh(made);
    if (!mesh)
        return {};
    // The shortest corner normal starts at 1 and can only fall. A normal that gets lost because
    // its polygon is tiny brings it near 0.
    float volume, surface, leastNormal = 1;
    VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            leastNormal = std::min(leastNormal, length(mesh->polygons[i].nodes[k].normal));
    // The volume grows with the cube of the size: a unit cube made at size 10 has 1000, which
    // comes back to 1 here. Counts and normals need no scaling.
    return {float(mesh->nbVertices), float(mesh->nbPolygons), volume / size / size / size, leastNormal};
}

// An L with arms 0.4 wide. Its point at 0.4, 0.4 is the inward corner.
static const Loop corner = {{0, 0, 0}, {1, 0, 0}, {1, 0.4f, 0}, {0.4f, 0.4f, 0}, {0.4f, 1, 0}, {0, 1, 0}};
static bool tooMany;

static Numbers cleanedCircle(float size)
{
    // The points are 15 degrees apart at any size, so the cleanup has to come to the same number
    // of keys whether they are millimetres or metres apart.
    Loop points;
    for (int i = 0; i < 24; ++i)
        points.push_back(
            {size * std::cos(float(i) * float(M_PI / 12)), size * std::sin(float(i) * float(M_PI / 12)), 0});
    const SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, points, /*closed=*/true);
    VN_splineCleanup(line.get());
    return {float(line->nbKey)};
}

// Two curves with a corner where they meet
static Numbers constraintsOfJoinedCurves(float size)
{
    const SplinePtr a = makeSpline(VN_SPLINETYPE_BEZIER, sized({{0, 0, 0}, {1, 0, 0}}, size)),
                    b = makeSpline(VN_SPLINETYPE_BEZIER, sized({{0, 0, 0}, {0, 1, 0}}, size));
    // The handles move a third of the length along each line, so that the curves leave their
    // common point in directions at right angles. The merge must see this corner from handles of
    // any length.
    for (int i = 0; i < 2; ++i) {
        a->keys[i].inHandle.x -= size / 3;
        a->keys[i].outHandle.x += size / 3;
        b->keys[i].inHandle.y -= size / 3;
        b->keys[i].outHandle.y += size / 3;
    }
    VN_Vector offset = {};
    const SplinePtr joined(VN_bezierMerge(a.get(), b.get(), VN_MERGE_END_KEYS, &offset));
    Numbers constraints;
    for (int i = 0; i < joined->nbKey; ++i)
        constraints.push_back(float(joined->keys[i].constraint));
    return constraints;
}

// The bevels at top and bottom take an eighth of the size each, together half of the depth, so
// there is room for both at any size.
static Numbers bevelledExtrusion(float size)
{
    return numbersOf(
        vn_extrudeBevelled(profileOf(sized(corner, size), /*closed=*/true), VN_EXTRUDE_Z, size / 2, 1,
                           {.radius = size / 8, .steps = 3, .top = true, .side = true, .bottom = true},
                           &tooMany),
        size);
}

static Numbers pipeRoundACorner(float size)
{
    // The path turns twice by a right angle, from z to x and from x to y, so the profile has to be
    // carried round corners in two different planes.
    const SplinePtr path =
        makeSpline(VN_SPLINETYPE_LINEAR, sized({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}}, size));
    return numbersOf(vn_sweep(profileOf(sized(corner, size / 10), /*closed=*/true), path.get(), 1,
                              /*caps=*/true, &tooMany),
                     size);
}

static Numbers revolutionAboutACurve(float size)
{
    const VN_Vector line[] = {{0, 0, 0}, {0, size, 0}};
    vn_RevolutionAxis axis;
    vn_revolutionAxis(VN_REVOL_PICKED_CURVE, line, &axis);
    // The first and last points lie on the axis, where a full turn leaves them in place. The
    // polygons there end in a single point.
    const Loop profile = {{0, 0, 0}, {0.2f, 0, 0}, {0.1f, 0.5f, 0}, {0, 1, 0}};
    return numbersOf(vn_revolveToMesh(profileOf(sized(profile, size), /*closed=*/false), 8, 2 * float(M_PI),
                                      axis, /*caps=*/true, &tooMany),
                     size);
}

static MeshPtr cubeOf(float size)
{
    MeshPtr cube = makeBox();
    for (int i = 0; i < cube->nbVertices; ++i)
        cube->vertices[i].position *= size;
    // The positions were changed directly, so what the mesh derives from them has to be worked out
    // again before use.
    VN_meshUpdate(cube.get());
    return cube;
}

static Numbers bevelledCube(float size)
{
    return numbersOf(
        VN_bevelMesh(cubeOf(size).get(), VN_identite, size / 10, /*taggedOnly=*/0, VN_BEVEL_BY_DISTANCE),
        size);
}

// Each corner lies between two polygons only.
static Numbers cleanedPlate(float size)
{
    MeshPtr plate(VN_meshAllocate());
    plate->nbVertices = 24;
    plate->vertices = VN_vertexAllocate(24);
    plate->nbPolygons = 2;
    plate->polygons = VN_polygonAllocate(2);
    for (int side = 0; side < 2; ++side) {
        VN_Polygon &polygon = plate->polygons[side];
        polygon.nodes = VN_polygonNodeAllocate(24);
        polygon.nbNodes = 24;
        // The second side runs round the other way, so the two polygons lie back to back and face
        // opposite ways.
        for (int i = 0; i < 24; ++i)
            polygon.nodes[i].vertex = side ? 23 - i : i;
    }
    for (int i = 0; i < 24; ++i)
        plate->vertices[i].position = {size * std::cos(float(i) * float(M_PI / 12)),
                                       size * std::sin(float(i) * float(M_PI / 12)), 0};
    VN_meshUpdate(plate.get());
    VN_newMeshCleanup(plate.get(), /*distance=*/0, /*angle=*/0.05f, /*mergeVertices=*/0, /*mergePolygons=*/0,
                      /*neighboursOnly=*/0);
    return {float(plate->nbVertices), float(plate->nbPolygons)};
}

static Numbers axesOfTwoFaces(float size)
{
    const MeshPtr cube = cubeOf(size);
    for (const int face : {0, 3})
        cube->polygons[face].flags |= VN_POLYGON_SELECTED;
    VN_meshUpdatePolygonLists(cube.get());
    // The first row of the frame is a direction, so it is compared without dividing by the size.
    // No list gives no numbers, which the test reports.
    return cube->polygonList ? Numbers(cube->polygonList->frame[0], cube->polygonList->frame[0] + 3)
                             : Numbers();
}

// By chord lengths, a curve has no knots of its own.
static Numbers roundCurve(float size)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->uniformity = VN_KNOTS_CHORD_LENGTH;
    curve->dir.closed = 1;
    curve->dir.noPoints = 5;
    curve->points = VN_nurbsPointsAllocate(5);
    // The gaps between the points are uneven, from 0.3 to about 1.12, so knots by chord length
    // differ clearly from evenly spaced ones.
    const Loop points = {{0, 0, 0}, {0.3f, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0.5f, 0}};
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {double(size * points[i].x), double(size * points[i].y), 0, 1, 0};
    // This must come before the values below, as it sets the range from dir.start to dir.end.
    VN_knotsCrvReparametrization(curve);
    Numbers numbers;
    for (const double fraction : {0.2, 0.5, 0.9}) {
        const VN_NurbsDir &dir = curve->dir;
        // The range may grow with the chords, so points are taken at fractions of it. That
        // compares the same spots at each size.
        const VN_Dvector point = VN_nurbsCrvValue(curve, dir.start + fraction * (dir.end - dir.start));
        numbers.insert(numbers.end(), {float(point.x) / size, float(point.y) / size});
    }
    VN_nurbsCrvDispose(&curve);
    return numbers;
}

TEST(AnySize, GivesTheSameShape)
{
    const struct {
        const char *name;
        Numbers (*make)(float size);
    } cases[] = {{"a circle without straight parts", cleanedCircle},
                 {"two joined curves", constraintsOfJoinedCurves},
                 {"a bevelled extrusion with an inward corner", bevelledExtrusion},
                 {"a pipe that keeps its width", pipeRoundACorner},
                 {"a revolution about a curve", revolutionAboutACurve},
                 {"a bevelled cube", bevelledCube},
                 {"a cleaned plate", cleanedPlate},
                 {"a closed NURBS curve", roundCurve},
                 {"the axes of two selected faces", axesOfTwoFaces}};
    for (const auto &[name, make] : cases) {
        // Size 10 is the measure for sizes from 0.001 to 1000, a range of a million to one.
        const Numbers expected = make(10);
        EXPECT_FALSE(expected.empty()) << name;
        for (const float size : {0.001f, 0.02f, 0.5f, 1.0f, 1000.0f}) {
            const Numbers actual = make(size);
            EXPECT_EQ(actual.size(), expected.size()) << name << " of size " << size;
            // Only the numbers that both lists have are compared, so a list of another length
            // fails above without being read past its end.
            for (size_t i = 0; i < std::min(actual.size(), expected.size()); ++i)
                EXPECT_NEAR(actual[i], expected[i], 1e-3f) << name << " of size " << size << ", number " << i;
        }
    }
}

// Clusters refer to the points of solids that are made from it.
TEST(AnySize, AThinPipeKeepsThePointsThatItAlwaysHad)
{
    Loop points;
    // Neighbouring points are 9 degrees and about 0.016 apart. Half of the 40 keys have to stay,
    // neither more nor fewer.
    for (int i = 0; i < 40; ++i)
        points.push_back(
            {0.1f * std::cos(float(i) * float(M_PI / 20)), 0.1f * std::sin(float(i) * float(M_PI / 20)), 0});
    const SplinePtr line = makeSpline(VN_SPLINETYPE_LINEAR, points, /*closed=*/true);
    VN_splineCleanup(line.get());
    EXPECT_EQ(line->nbKey, 20);
}

// As in outlines from other programs, where the last point nearly closes the outline.
TEST(AnySize, ANearlyDoubledPointDoesNotChangeABevelledSolid)
{
    Loop outline = sized(corner, 10);
    // The new point follows the inward corner at 4, 4 and lies 1e-5 further up the same edge. That
    // is tiny beside the bevel radius of 1, but still more than the rounding of a float near 4.
    outline.insert(outline.begin() + 4, outline[3] + VN_Vector{0, 1e-5f, 0});
    const MeshPtr solid(
        vn_extrudeBevelled(profileOf(outline, /*closed=*/true), VN_EXTRUDE_Z, 5, 1,
                           {.radius = 1, .steps = 3, .top = true, .side = true, .bottom = true}, &tooMany));
    EXPECT_EQ(solid->nbVertices, 164);
}

// Seams are closed where positions differ by rounding, which far away is a hundredth of this surface.
TEST(AnySize, ASmallSurfaceFarAwayKeepsItsPoints)
{
    VN_NurbsSrf *torus = VN_nurbsTorus(1, 5, 8, 16, 4, 4);
    // The coordinates are already multiplied by the weight, so the shift must be as well. Near
    // 500000 floats are 1/32 apart, which is coarse for a torus with radii of 1 and 5.
    for (int i = 0; i < torus->noPoints; ++i)
        torus->points[i].x += 500000 * torus->points[i].w;
    const MeshPtr mesh(vn_nurbsSurfaceMesh(torus, /*textured=*/false));
    EXPECT_EQ(mesh->nbVertices, 1152);
    VN_nurbsSrfDispose(&torus);
}
