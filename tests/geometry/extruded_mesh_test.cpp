/*
 * Checks meshes made by moving a profile straight, with bevels, along a path or round an axis.
 * profileOf turns lists of points into the profile that the builders take, and expectClosed then
 * demands a valid mesh without open edges. Volumes are compared with values worked out by hand,
 * and counts of vertices and polygons with the rings and bands that the steps should give. The
 * polygon limit is a global variable, so the test that lowers it has to put it back.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/construction/extrusion.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/revolution/revolve.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_spline.h"

constexpr float PI = float(M_PI);

static const Loop square = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
static const Loop hole = {{1, 1, 0}, {1, 2, 0}, {2, 1, 0}}; // runs clockwise, with an area of 0.5
static const Loop corner = {{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {1, 1, 0}, {1, 4, 0}, {0, 4, 0}};

// All loops share one array of points, and each loop stores its first index and its length. The
// loop has to be recorded before its points are added, since the size of the array is its first
// index: square and hole become {0, 4} and {4, 3}.
static vn_Profile profileOf(const std::vector<Loop> &loops, bool closed = true)
{
    vn_Profile profile;
    for (const Loop &loop : loops) {
        profile.loops.push_back({int(profile.points.size()), int(loop.size()), closed});
        profile.points.insert(profile.points.end(), loop.begin(), loop.end());
    }
    return profile;
}

static float volumeOf(const MeshPtr &mesh)
{
    float volume = 0, surface = 0;
    VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
    return volume;
}

static void expectClosed(const MeshPtr &mesh)
{
    ASSERT_NE(mesh, nullptr);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // Edges are numbered from 1, hence the inclusive end. A negative polygon number means that the
    // edge has a polygon on one side only, which is a gap in the surface.
    for (int i = 1; i <= mesh->nbEdges; ++i)
        EXPECT_TRUE(vn_meshEdge(mesh.get(), i).polygon1 >= 0 && vn_meshEdge(mesh.get(), i).polygon2 >= 0)
            << i;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            EXPECT_EQ(mesh->polygons[i].nodes[k].color, VN_CORNER_GREY) << i << ", " << k;
}

// Keeps the entries of -1 that separate the outline of a polygon from its holes, so a cap with a
// hole can be compared as a whole.
static std::vector<int> cornersOf(const VN_Polygon &polygon)
{
    std::vector<int> corners;
    for (int i = 0; i < polygon.nbNodes; ++i)
        corners.push_back(polygon.nodes[i].vertex);
    return corners;
}

TEST(ExtrudedMesh, FacesBecomeSolidsWithTunnels)
{
    bool tooMany;
    // Seven points in three rings make 21 vertices; seven sides in two steps plus two caps make 16
    // polygons. Vertices are numbered ring by ring, so the first side joins 3 and 0 to 7 and 10,
    // each 7 higher. The lower cap lists its ring backwards and the upper one forwards, so that
    // both look outwards. The volume is 3 * (16 - 0.5).
    const MeshPtr mesh(
        vn_extrudeStraight(profileOf({square, hole}), VN_EXTRUDE_Z, 3, 2, /*caps=*/true, &tooMany));
    expectClosed(mesh);
    EXPECT_NEAR(volumeOf(mesh), 3 * 15.5f, 1e-3f);
    EXPECT_EQ(mesh->nbVertices, 21);
    ASSERT_EQ(mesh->nbPolygons, 16);
    // Files refer to polygons and vertices by number, so their order is fixed.
    EXPECT_EQ(cornersOf(mesh->polygons[0]), (std::vector<int>{3, 0, 7, 10}));
    EXPECT_EQ(cornersOf(mesh->polygons[14]), (std::vector<int>{3, 2, 1, 0, -1, 6, 5, 4}));
    EXPECT_EQ(cornersOf(mesh->polygons[15]), (std::vector<int>{14, 15, 16, 17, -1, 18, 19, 20}));

    // Four points of an open loop have three sides between them, and caps are left out although
    // they are asked for.
    const MeshPtr open(vn_extrudeStraight(profileOf({square}, /*closed=*/false), VN_EXTRUDE_Z, 3, 1,
                                          /*caps=*/true, &tooMany));
    EXPECT_EQ(open->nbPolygons, 3); // without caps
}

TEST(ExtrudedMesh, PolygonsAreMadeUpToTheLimit)
{
    // A square in n steps has 4n + 2 polygons, so the limit of 10 just admits 2 steps, while 3
    // steps need 14. The former limit is kept for the last line of the test. For INT32_MAX steps
    // the number does not even fit an int, and the refusal has to come all the same.
    const int former = std::exchange(VN_nbPolMax, 10);
    bool tooMany;
    {
        // The object lifts the limit only while it lives, so the 14 polygons pass inside this
        // block and the stricter checks have to come after it.
        const vn_ScopedHigherPolygonLimit inAnOlderScene;
        EXPECT_NE(
            MeshPtr(vn_extrudeStraight(profileOf({square}), VN_EXTRUDE_Z, 3, 3, /*caps=*/true, &tooMany)),
            nullptr);
    }
    const MeshPtr just(vn_extrudeStraight(profileOf({square}), VN_EXTRUDE_Z, 3, 2, /*caps=*/true, &tooMany));
    EXPECT_NE(just, nullptr);
    EXPECT_EQ(vn_extrudeStraight(profileOf({square}), VN_EXTRUDE_Z, 3, 3, /*caps=*/true, &tooMany), nullptr);
    EXPECT_TRUE(tooMany);
    EXPECT_EQ(vn_extrudeStraight(profileOf({square}), VN_EXTRUDE_Z, 3, INT32_MAX, /*caps=*/true, &tooMany),
              nullptr);
    EXPECT_TRUE(tooMany);

    // The steps of a bevel count for the limit, too. Numbers beyond any memory are refused.
    const vn_Bevel bevel = {.radius = 0.1f, .steps = 2, .top = true, .side = false, .bottom = false};
    // A top bevel of 2 steps adds two bands to the one of the depth: 4 * (1 + 2) + 2 = 14 fits
    // exactly. A second step in depth would make 18.
    VN_nbPolMax = 14;
    EXPECT_NE(MeshPtr(vn_extrudeBevelled(profileOf({square}), VN_EXTRUDE_Z, 3, 1, bevel, &tooMany)), nullptr);
    EXPECT_EQ(vn_extrudeBevelled(profileOf({square}), VN_EXTRUDE_Z, 3, 2, bevel, &tooMany), nullptr);
    EXPECT_TRUE(tooMany);
    EXPECT_EQ(vn_extrudeBevelled(profileOf({square}), VN_EXTRUDE_Z, 3, INT32_MAX, bevel, &tooMany), nullptr);
    EXPECT_TRUE(tooMany);
    EXPECT_EQ(vn_extrudeBevelled(
                  profileOf({square}), VN_EXTRUDE_Z, 3, 1,
                  {.radius = 0.1f, .steps = INT32_MAX, .top = true, .side = true, .bottom = true}, &tooMany),
              nullptr);
    EXPECT_TRUE(tooMany);
    VN_nbPolMax = former;
}

// ---- Bevels

TEST(ExtrudedMesh, BevelledSolidsAreClosedAndSmallerByTheirEdges)
{
    // Away from corners, a bevel of radius r removes (1 - pi / 4) r^2 for each unit of its edge.
    const float radius = 0.2f, removed = (1 - PI / 4) * radius * radius;
    const struct {
        const char *name;
        std::vector<Loop> loops;
        vn_Bevel bevel;
        int axis;
        float depth, area, edge, sharp; // sharp: the number of convex corners of the contour that are rounded
    } cases[] = {{"no edge",
                  {square},
                  {.radius = radius, .steps = 8, .top = false, .side = false, .bottom = false},
                  VN_EXTRUDE_Z,
                  3,
                  16,
                  16,
                  0},
                 {"both ends",
                  {square},
                  {.radius = radius, .steps = 8, .top = true, .side = false, .bottom = true},
                  VN_EXTRUDE_Z,
                  3,
                  16,
                  16,
                  0},
                 {"an end, backwards",
                  {square},
                  {.radius = radius, .steps = 8, .top = true, .side = false, .bottom = false},
                  VN_EXTRUDE_X,
                  -3,
                  16,
                  16,
                  0},
                 {"a face with a hole",
                  {square, hole},
                  {.radius = radius, .steps = 8, .top = true, .side = false, .bottom = true},
                  VN_EXTRUDE_Y,
                  3,
                  15.5f,
                  19.41f,
                  0},
                 {"an inner corner",
                  {corner},
                  {.radius = radius, .steps = 8, .top = true, .side = false, .bottom = true},
                  VN_EXTRUDE_Z,
                  3,
                  7,
                  16,
                  0},
                 {"rounded sides",
                  {square},
                  {.radius = radius, .steps = 8, .top = false, .side = true, .bottom = false},
                  VN_EXTRUDE_Z,
                  3,
                  16,
                  16,
                  4},
                 {"rounded sides and an inner corner",
                  {corner},
                  {.radius = radius, .steps = 8, .top = true, .side = true, .bottom = true},
                  VN_EXTRUDE_Z,
                  3,
                  7,
                  16,
                  4}};
    for (const auto &[name, loops, bevel, axis, depth, area, edge, sharp] : cases) {
        SCOPED_TRACE(name);
        // The profile is seen against the direction of the axis
        vn_Profile profile = profileOf(loops);
        float align[4][4], back[4][4];
        VN_matrixZAlign(axis == VN_EXTRUDE_X   ? &VN_xAxis
                        : axis == VN_EXTRUDE_Y ? &VN_yAxis
                                               : &VN_zAxis,
                        align);
        // The transpose of a rotation is its inverse. It turns the profile, drawn in the xy plane,
        // to face along the axis of the case, and the points are overwritten in place.
        VN_matrixTranspose(align, back);
        VN_vectorMultiplyMatrix(profile.points.data(), back, profile.points.data(),
                                int(profile.points.size()));

        bool tooMany;
        const MeshPtr mesh(vn_extrudeBevelled(profile, axis, depth, 3, bevel, &tooMany));
        expectClosed(mesh);
        // The two flags add up to 0, 1 or 2 bevelled ends. For "both ends" this gives 3 * 16 - 2 *
        // 16 * 0.0086 = 47.73. The tolerance below takes up what the formula leaves out: the
        // corners where bevels meet and the flat facets of the 8 steps.
        const float ends = edge * float(bevel.top + bevel.bottom);
        const float expected = std::fabs(depth) * (area - sharp * removed) - ends * removed;
        EXPECT_NEAR(volumeOf(mesh), expected, 0.05f);

        float low = 9, high = -9;
        for (int i = 0; i < mesh->nbVertices; ++i) {
            // Reads x, y or z by number, which requires VN_EXTRUDE_X, VN_EXTRUDE_Y and
            // VN_EXTRUDE_Z to be 0, 1 and 2 and the three fields to follow each other in that
            // order.
            const float coordinate = (&mesh->vertices[i].position.x)[axis];
            low = std::min(low, coordinate);
            high = std::max(high, coordinate);
        }
        // A bevel cuts into the solid and does not lengthen it, so the ends stay at 0 and at the
        // depth. With a depth of -3 the low end is -3 and the high end 0.
        EXPECT_NEAR(low, std::min(depth, 0.0f), 1e-5f);
        EXPECT_NEAR(high, std::max(depth, 0.0f), 1e-5f);
        // Corner normals may lean away from the polygon for smooth shading, but by no more than
        // about 53 degrees, whose cosine is 0.6. Separators have the vertex -1 and carry no normal
        // to check.
        for (int i = 0; i < mesh->nbPolygons; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                if (const VN_Node &node = mesh->polygons[i].nodes[k]; node.vertex >= 0) {
                    EXPECT_GT(dot(node.normal, mesh->polygons[i].normal), 0.6f) << i;
                }
    }
}

// Otherwise a letter that moves would change its polygons in most frames.
TEST(ExtrudedMesh, RightAnglesHaveAllStepsAtAnyPlace)
{
    // The sides (1, 0.1) and (-0.1, 1) are exactly at right angles, but rounding of the moved
    // coordinates makes each angle a little larger or smaller. The count must not depend on that:
    // 4 sides and 4 corners of 3 steps make 16, plus 2 caps.
    for (int i = 0; i < 50; ++i) {
        const float x = 0.3f * float(i), y = 0.7f * float(i);
        bool tooMany;
        const MeshPtr mesh(vn_extrudeBevelled(
            profileOf({{{x, y, 0}, {x + 1, y + 0.1f, 0}, {x + 0.9f, y + 1.1f, 0}, {x - 0.1f, y + 1, 0}}}),
            VN_EXTRUDE_Z, 1, 1,
            {.radius = 0.1f, .steps = 3, .top = false, .side = true, .bottom = false, .whole = true},
            &tooMany));
        EXPECT_EQ(16 + 2, mesh->nbPolygons) << i;
    }
}

TEST(ExtrudedMesh, ABevelLargerThanItsSolidTurnsNothingRound)
{
    // The radius of 3 exceeds both the depth of 1 and half the width of the square. The result
    // still has to have volume, stay below the 4 * 4 * 1 of the plain block and keep each vertex
    // within that block.
    for (const bool side : {false, true}) {
        bool tooMany;
        const MeshPtr mesh(vn_extrudeBevelled(
            profileOf({square}), VN_EXTRUDE_Z, 1, 1,
            {.radius = 3, .steps = 4, .top = true, .side = side, .bottom = true}, &tooMany));
        ASSERT_NE(mesh, nullptr);
        EXPECT_GT(volumeOf(mesh), 5);
        EXPECT_LT(volumeOf(mesh), 16);
        for (int i = 0; i < mesh->nbVertices; ++i) {
            const VN_Vector &p = mesh->vertices[i].position;
            EXPECT_TRUE(std::min({p.x, p.y, p.z}) > -1e-5f && std::max(p.x, p.y) < 4.00001f && p.z < 1.00001f)
                << i;
        }
    }
}

// Letters have such necks. A cap whose border crosses itself is shown with dark creases.
TEST(ExtrudedMesh, ABevelTooWideForANeckLeavesTheCapsWhole)
{
    // An H whose crossbar is only 0.2 high, from y = 2 to 2.2. Bevels of 0.3 from both sides would
    // need 0.6, so the inset borders would pass through each other there.
    const Loop letter = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0},    {4, 2, 0},    {4, 0, 0}, {6, 0, 0},
                         {6, 4, 0}, {4, 4, 0}, {4, 2.2f, 0}, {2, 2.2f, 0}, {2, 4, 0}, {0, 4, 0}};
    for (const bool side : {false, true}) {
        bool tooMany;
        const MeshPtr mesh(vn_extrudeBevelled(
            profileOf({letter}), VN_EXTRUDE_Z, 1, 1,
            {.radius = 0.3f, .steps = 3, .top = true, .side = side, .bottom = true}, &tooMany));
        expectClosed(mesh);
        const std::vector<int> cap = cornersOf(mesh->polygons[mesh->nbPolygons - 1]);
        // The index wraps round, so that the last line of the border leads back to the first
        // corner. A separator of -1 must not occur here; the letter has a single loop.
        const auto corner = [&](size_t i) { return mesh->vertices[cap[i % cap.size()]].position; };
        // True if the ends of one line lie strictly on opposite sides of the endless line through
        // the other, seen from the signs of two cross products. Two lines cross only if this holds
        // both ways. Neighbours share a corner, which gives a product of 0 and does not count.
        const auto separates = [&](size_t line, size_t other) {
            const VN_Vector from = corner(line), offset = corner(line + 1) - from;
            return cross(offset, corner(other) - from).z * cross(offset, corner(other + 1) - from).z < 0;
        };
        for (size_t i = 0; i < cap.size(); ++i)
            for (size_t k = 0; k < i; ++k)
                EXPECT_FALSE(separates(i, k) && separates(k, i)) << i << " " << k << " " << side;
    }
}

// The caps of such letters can also turn inside out without a crossing, and are dark then.
TEST(ExtrudedMesh, CapsLookOutwardsWhereABevelIsWiderThanTheStroke)
{
    // Runs clockwise, as a hole does, and leaves a stroke of 0.5 all round. Even the smallest
    // radius below, 0.3, needs 0.6 when bevels come from both sides of the stroke.
    const Loop inside = {{0.5f, 0.5f, 0}, {0.5f, 3.5f, 0}, {3.5f, 3.5f, 0}, {3.5f, 0.5f, 0}};
    const struct {
        const char *letter;
        vn_Profile profile;
    } cases[] = {
        {"O", profileOf({square, inside})},
        {"L", profileOf({{{0, 0, 0}, {3, 0, 0}, {3, 0.5f, 0}, {0.5f, 0.5f, 0}, {0.5f, 4, 0}, {0, 4, 0}}})}};
    for (const auto &[letter, profile] : cases)
        for (const float radius : {0.3f, 0.6f, 2.0f})
            for (const bool side : {false, true}) {
                bool tooMany;
                const MeshPtr mesh(vn_extrudeBevelled(
                    profile, VN_EXTRUDE_Z, 1, 1,
                    {.radius = radius, .steps = 3, .top = true, .side = side, .bottom = true}, &tooMany));
                expectClosed(mesh);
                // The last polygon is the cap at the far end, which has to look along the positive
                // z axis for a positive depth.
                EXPECT_GT(mesh->polygons[mesh->nbPolygons - 1].normal.z, 0) << letter << radius << side;
            }
}

// The cap of such a letter has no area, so rounding alone would tell where it looks.
TEST(ExtrudedMesh, ThinStrokesAreAllShadedAlike)
{
    // The stroke is 0.53 wide and two bevels of 0.4 would need 0.8, so the cap shrinks to a line.
    // The various positions change how the coordinates are rounded, while the shape remains the
    // same.
    for (const float left : {0.05f, 0.0637f, 0.0774f, 0.0911f, 0.1048f}) {
        bool tooMany;
        const float right = left + 0.53f;
        const Loop stroke = {{left, 0, 0}, {right, 0, 0}, {right, 3, 0}, {left, 3, 0}};
        const MeshPtr mesh(vn_extrudeBevelled(
            profileOf({stroke}), VN_EXTRUDE_Z, 1, 1,
            {.radius = 0.4f, .steps = 3, .top = true, .side = false, .bottom = true}, &tooMany));
        for (int i = 1; i < mesh->nbPolygons - 1; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
                const VN_Node &node = mesh->polygons[i].nodes[k];
                const float z = mesh->vertices[node.vertex].position.z;
                // Exact comparison picks the corners that lie on the two end planes. Their normals
                // have to point straight out of the solid, whatever the sliver of a cap would
                // suggest.
                if (z == 0 || z == 1) {
                    EXPECT_NEAR(node.normal.z, z == 0 ? -1 : 1, 1e-5f) << left;
                }
            }
    }
}

TEST(ExtrudedMesh, ABevelledCubeHasTheStatedRings)
{
    // The repeated corner and the second loop, a line without area, must leave no trace: four
    // rings of 4 corners make 16 vertices, and three bands of 4 sides with two caps make 14
    // polygons. The rings lie at the ends and one radius of 0.1 inside them.
    const Loop unit = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 1, 0}}; // with a double corner
    bool tooMany;
    const MeshPtr mesh(vn_extrudeBevelled(
        profileOf({unit, {{0.4f, 0.4f, 0}, {0.6f, 0.6f, 0}}}), VN_EXTRUDE_Z, 1, 1,
        {.radius = 0.1f, .steps = 1, .top = true, .side = false, .bottom = true}, &tooMany));
    expectClosed(mesh);
    EXPECT_EQ(mesh->nbVertices, 16);
    EXPECT_EQ(mesh->nbPolygons, 14);
    const float heights[] = {0, 0.1f, 0.9f, 1};
    for (int ring = 0; ring < 4; ++ring)
        EXPECT_NEAR(mesh->vertices[4 * ring].position.z, heights[ring], 1e-6f);
    EXPECT_LT(apart(mesh->vertices[0].position, {0.1f, 0.1f, 0}), 1e-6f);
    int hard = 0;
    // A closed solid with 16 vertices and 14 polygons has 16 + 14 - 2 = 28 edges, of which 12 have
    // to be marked as hard.
    for (int i = 1; i <= mesh->nbEdges; ++i)
        hard += (vn_meshEdge(mesh.get(), i).flags & VN_EDGE_HARD) != 0;
    EXPECT_EQ(hard, 12);
}

// ---- Along a path

TEST(ExtrudedMesh, TubesKeepTheirWidthRoundCorners)
{
    // The section has an area of 4 and its centre on the path. At a mitred corner the outer side
    // gains what the inner side loses, so the volume is 4 times the length of the path: 80 for two
    // legs of 10, and 160 for four.
    const Loop section = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
    const struct {
        const char *name;
        VN_SplineType type;
        Loop path;
        bool closed;
        float volume, tolerance;
    } cases[] = {
        {"straight", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}}, false, 40, 0.01f},
        {"one corner", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}, false, 80, 0.01f},
        {"corners in space",
         VN_SPLINETYPE_LINEAR,
         {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {10, 10, 10}, {0, 10, 10}},
         false,
         160,
         0.01f},
        {"a frame", VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true, 160, 0.01f},
        // The middle line of this frame is as long as its curve: 4 b-spline segments.
        {"a round frame",
         VN_SPLINETYPE_BSPLINE,
         {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}},
         true,
         0,
         0.3f},
    };
    for (const auto &[name, type, points, closed, volume, tolerance] : cases) {
        SCOPED_TRACE(name);
        const SplinePtr path = makeSpline(type, points, closed);
        bool tooMany;
        const MeshPtr mesh(vn_sweep(profileOf({section}), path.get(), 20, /*caps=*/true, &tooMany));
        expectClosed(mesh);
        // A volume of 0 in the table stands for a curved path, whose length is measured here.
        EXPECT_NEAR(volumeOf(mesh), volume > 0 ? volume : 4 * VN_splineLength(path.get()), tolerance);
    }
}

// The steps are so small that the path hardly turns within one.
TEST(ExtrudedMesh, SectionsFollowAFinelySampledPath)
{
    const SplinePtr path =
        makeSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}, {10, 5, 0}, {10, 10, 0}});
    const SplinePtr section =
        makeSpline(VN_SPLINETYPE_LINEAR, {{-1, 0, 0}, {1, 0, 0}, {0, 1, 0}}, /*closed=*/true);
    const MeshPtr mesh(
        VN_meshExtrudeSplineOnSpline(section.get(), /*subdivision=*/1, path.get(), 400, /*caps=*/1));
    expectClosed(mesh);
    VN_Vector tangent;
    // Five keys of an open b-spline make two segments, so 2 is the end of the path. The last
    // polygon is the cap there, and it may differ from the direction of the path by less than one
    // degree.
    VN_splineTangent(path.get(), 2, &tangent);
    VN_vectorNormalize(&tangent);
    const VN_Vector end = mesh->polygons[mesh->nbPolygons - 1].normal;
    EXPECT_GT(dot(end, tangent), 0.9999f);
}

TEST(ExtrudedMesh, ACornerIsStretchedNoMoreThanItsShorterSide)
{
    // The expected factor is the smaller of 1 / cos(half) and the limit. Half a right angle asks
    // for 1.414, which a limit of 5 allows and limits of 1 and 0.5 cut down; without a turn the
    // factor is 1.
    const struct {
        float half, limit, factor;
    } cases[] = {{PI / 4, 5, 1.41421f}, {PI / 4, 1, 1}, {PI / 4, 0.5f, 0.5f}, {0, 5, 1}};
    for (const auto &[half, limit, factor] : cases) {
        float matrix[4][4];
        VN_createMatrixZScalingForExtrusion(matrix, {0, 0, 1}, {1, 0, 0}, half, limit);
        // The stretch acts along the mitre only. The other vector is perpendicular to it and has a
        // part along z, and has to come out unchanged.
        VN_Vector mitre = {std::cos(half), std::sin(half), 0}, across = {-mitre.y, mitre.x, 2}, out;
        VN_vectorMultiplyMatrix(&mitre, matrix, &out, 1);
        EXPECT_LT(apart(out, factor * mitre), 1e-5f);
        VN_vectorMultiplyMatrix(&across, matrix, &out, 1);
        EXPECT_LT(apart(out, across), 1e-5f);
    }
}

// ---- Round an axis

TEST(ExtrudedMesh, RevolvedContoursAreClosedSolids)
{
    const Loop ring = {{2, 0, 0}, {3, 0, 0}, {3, 1, 0}, {2, 1, 0}};
    const Loop half = {{0, -1, 0}, {1, 0, 0}, {0, 1, 0}}; // from one pole to the other
    const Loop hourglass = {{0, -1, 0}, {1, -1, 0}, {0, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    // Points on the axis are not repeated for each step. The double cone has 8 vertices at its
    // waist and 2 poles, and a slice of 8 steps has 9 + 2. The hourglass has 2 * 8 + 4 = 20,
    // because its two cones touch at the middle without sharing a vertex. A full turn needs no
    // caps; a part of one gets two, as in 4 * 4 + 2 = 18.
    const struct {
        const char *name;
        Loop loop;
        bool closed;
        float angle;
        int steps, vertices, polygons;
        float area, radius; // the area of the section, and the distance of its centre from the axis
    } cases[] = {{"ring", ring, true, 2 * PI, 64, 256, 256, 1, 2.5f},
                 {"half a ring", ring, true, PI, 4, 20, 18, 1, 2.5f},
                 {"double cone", half, false, 2 * PI, 8, 10, 16, 1, 1 / 3.0f},
                 {"hourglass", hourglass, false, 2 * PI, 8, 20, 32, 1, 1 / 3.0f},
                 {"a slice of it", half, false, PI / 2, 8, 11, 18, 1, 1 / 3.0f}};
    const VN_Vector drawn[] = {{0, -3, 0}, {0, 5, 0}}; // the same axis as a curve
    for (const int kind : {VN_REVOL_Y, VN_REVOL_PICKED_CURVE})
        for (const auto &[name, loop, closed, angle, steps, vertices, polygons, area, radius] : cases) {
            SCOPED_TRACE(std::string(name) + (kind == VN_REVOL_Y ? "" : " about a curve"));
            vn_RevolutionAxis axis;
            ASSERT_TRUE(vn_revolutionAxis(kind, drawn, &axis));
            bool tooMany;
            const MeshPtr mesh(
                vn_revolveToMesh(profileOf({loop}, closed), steps, angle, axis, /*caps=*/true, &tooMany));
            expectClosed(mesh);
            EXPECT_EQ(mesh->nbVertices, vertices);
            EXPECT_EQ(mesh->nbPolygons, polygons);
            const float step = angle / float(steps);
            // A smooth solid would have area * radius * angle. Flat facets replace the angle of
            // each step by its sine, so half a ring in 4 steps has 2.5 * sin 45° * 4 = 7.07
            // instead of 7.85.
            EXPECT_NEAR(volumeOf(mesh), area * radius * std::sin(step) * float(steps), 1e-3f);
        }
}
