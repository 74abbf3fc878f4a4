/*
 * Small meshes are edited by adding and removing vertices, edges and polygons, and each result is
 * compared with the corners, counts or refusals that are expected. A mesh must be linked before it
 * is edited, since the edits look up its edges. Polygons are rows of corners in which -1 parts the
 * contour from a hole, and a hole runs the opposite way round. VN_validMesh judges the mesh after
 * edits, while the surface shows whether an edit lost or doubled an area. The last test mixes
 * random edits and also checks the table of new polygon numbers that they fill.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "core/deform/point_remap.h"
#include "core/geometry/contour.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

// The volume is computed as well and dropped, because one call gives both values.
static float surfaceOf(VN_Mesh *mesh)
{
    float volume, surface;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    return surface;
}

// The separators are kept as -1, so an expected list can show where a hole begins.
static std::vector<int> cornersOf(const VN_Polygon &polygon)
{
    std::vector<int> vertices;
    for (int i = 0; i < polygon.nbNodes; ++i)
        vertices.push_back(polygon.nodes[i].vertex);
    return vertices;
}

// Takes the mesh over and hands it back, so that a mesh can be built and linked in one expression.
static MeshPtr linked(MeshPtr mesh)
{
    VN_meshUpdate(mesh.get());
    return mesh;
}

// A square with an L-shaped hole, whose inner corner is vertex 7
static MeshPtr makeFrame()
{
    // The contour runs counterclockwise and the hole clockwise. The square covers 100 and the L
    // covers 2 * 6 + 4 * 2 = 20, which leaves a surface of 80.
    return linked(makeMesh({{0, 0, 0},
                            {10, 0, 0},
                            {10, 10, 0},
                            {0, 10, 0},
                            {2, 2, 0},
                            {2, 8, 0},
                            {4, 8, 0},
                            {4, 4, 0},
                            {8, 4, 0},
                            {8, 2, 0}},
                           {{0, 1, 2, 3, -1, 4, 5, 6, 7, 8, 9}}));
}

// ---- Vertices

TEST(MeshVertex, ASplitEdgeHasACornerOnBothSidesWithWhatLiesBetweenItsEnds)
{
    // The two squares share the edge from 1 to 4, the middle one of the three upright edges.
    // Vertices 0 to 2 are the lower row and 3 to 5 the upper one.
    MeshPtr mesh = linked(makeGrid(2, 1));
    const int edge = vn_meshFindEdge(mesh.get(), 1, 4);
    for (int i = 0; i < 2; ++i)
        for (int k = 0; k < 4; ++k) {
            // Both polygons get the same values at a shared vertex, so both must arrive at the
            // same values for the new corner.
            VN_Node &corner = mesh->polygons[i].nodes[k];
            corner.u = float(corner.vertex);
            corner.color = corner.vertex == 1 ? 0x00204060 : 0x00406080;
            corner.normal = {corner.vertex == 1 ? 0.5f : 0, 0, 1};
        }
    vn_meshEdge(mesh.get(), edge).flags |= VN_EDGE_IS_HARD;

    // The number of a found edge can be negative, which tells its direction only. It is made
    // positive here because -1 as the edge stands for a vertex on no edge.
    VN_addVertexToMesh(mesh.get(), {1, 0.5f, 0}, abs(edge));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    for (int i = 0; i < 2; ++i) {
        const VN_Node *corner = vn_polygonCorner(mesh->polygons[i], 6);
        ASSERT_TRUE(corner);
        // The new vertex has number 6 and lies halfway, so each value is the mean of both ends: u
        // is (1 + 4) / 2 = 2.5, the colour is averaged byte by byte, as 0x20 and 0x40 give 0x30,
        // and normal.x is (0.5 + 0) / 2.
        EXPECT_EQ(corner->u, 2.5f);
        EXPECT_EQ(corner->color, 0x00305070u);
        EXPECT_EQ(corner->normal.x, 0.25f);
    }
    // The whole mask is compared, so a half that took over just a part of its bits would fail.
    for (const int end : {1, 4}) // the edge was made hard by hand, so both halves are hard
        EXPECT_EQ(vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 6, end)).flags & VN_EDGE_IS_HARD,
                  VN_EDGE_IS_HARD);
}

TEST(MeshVertex, TheThirdVertexMakesATriangle)
{
    MeshPtr mesh(VN_meshAllocate());
    for (const VN_Vector &position :
         {VN_Vector{0, 0, 0}, VN_Vector{1, 0, 0}, VN_Vector{0, 1, 0}, VN_Vector{5, 5, 5}})
        VN_addVertexToMesh(mesh.get(), position, /*edge=*/-1);
    // The fourth vertex lies off the plane of the triangle and must stay loose: the triangle keeps
    // its three corners.
    EXPECT_EQ(mesh->nbVertices, 4);
    EXPECT_EQ(cornersOf(mesh->polygons[0]), (std::vector<int>{0, 1, 2}));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
}

TEST(MeshVertex, PolygonsCloseUpWhereOneGoes)
{
    // A hole with three corners keeps two, and then disappears
    MeshPtr mesh = linked(makeMesh({{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {1, 1, 0}, {1, 2, 0}, {2, 1, 0}},
                                   {{0, 1, 2, -1, 3, 4, 5}}));
    vn_removeVertexFromMesh(mesh.get(), 3);
    // The last vertex takes over the number that became free. Vertex 5 is now vertex 3, so the
    // hole that was 3 4 5 without its first corner reads 4 3.
    EXPECT_EQ(cornersOf(mesh->polygons[0]), (std::vector<int>{0, 1, 2, -1, 4, 3}));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // One corner would be left of the hole, so the corner and its separator both go, and the three
    // corners of the contour remain.
    vn_removeVertexFromMesh(mesh.get(), 4);
    EXPECT_EQ(mesh->polygons[0].nbNodes, 3);
    // A contour with two corners is no polygon, so the polygon and its edges go too. The other
    // vertices stay, although nothing uses them.
    vn_removeVertexFromMesh(mesh.get(), 0);
    EXPECT_EQ(mesh->nbPolygons, 0);
    EXPECT_EQ(mesh->nbEdges, 0);
    EXPECT_EQ(mesh->nbVertices, 3);
}

// Removing a vertex may take an area from its polygon. Corners of a hole or of the contour must not lie in it.
TEST(MeshVertex, StaysWhereAHoleWouldLeaveItsPolygon)
{
    // These corners have the numbers 0 to 3 in each case, and the vertices in `others` count on
    // from 4.
    const VN_Vector square[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}};
    // Without vertex 0 the square ends at the line from (10, 0) to (0, 10). The hole has x + y of
    // 3 at most, so it would lie outside; without vertex 2 it stays inside. In the case with the
    // bridge, corner 6 at (2, 1) lies below the diagonal from 0 to 2 and would be cut off with
    // vertex 1.
    const struct {
        // In the case with 14 other vertices, vertex 4 is a corner twice, because a bridge to
        // vertex 12 starts there. Without it an edge would run from 11 at (10, -1) to 12 at (0,
        // 4). That edge has y = 3 at x = 2, above the hole 15 16 17, whose highest point is 1.5.
        std::vector<VN_Vector> others;
        std::vector<int> corners;
        int vertex;
        // Two shapes without a hole show the limits. The corners 0 1 4 3 may lose vertex 0
        // although the triangle that is left turns the other way round. In the last case corner 5
        // at (5, -2) would end up below the new edge from 0 to 1, so vertex 4 has to stay.
        bool isAllowed;
        const char *why;
    } cases[] = {
        {{{1, 1, 0}, {1, 2, 0}, {2, 1, 0}},
         {0, 1, 2, 3, -1, 4, 5, 6},
         0,
         false,
         "the hole lies in that corner"},
        {{{1, 1, 0}, {1, 2, 0}, {2, 1, 0}}, {0, 1, 2, 3, -1, 4, 5, 6}, 2, true, "it lies in the other one"},
        {{{1, 1, 0}, {1, 2, 0}, {2, 1, 0}}, {0, 1, 2, 3, -1, 4, 5, 6}, 4, true, "the hole gets smaller"},
        {{{1, 1, 0}, {1, 2, 0}, {2, 1, 0}},
         {0, 1, 2, 3, 0, 4, 5, 6, 4},
         1,
         false,
         "an edge leads to the hole"},
        {{{2, 2, 0}, {2, 8, 0}, {8, 8, 0}, {5, 5, 0}, {8, 2, 0}},
         {0, 1, 2, 3, -1, 4, 5, 6, 7, 8},
         7,
         true,
         "the hole's bay is empty"},
        {{{2, 2, 0}, {2, 8, 0}, {8, 8, 0}, {5, 5, 0}, {8, 2, 0}, {6.5f, 5, 0}},
         {0, 1, 9, 2, 3, -1, 4, 5, 6, 7, 8},
         7,
         false,
         "the outside reaches into the hole's bay"},
        {{{0, 0, 0},
          {1, 0.1f, 0},
          {10, 3, 0},
          {10, 10, 0},
          {-10, 10, 0},
          {-10, -10, 0},
          {10, -10, 0},
          {10, -1, 0},
          {0, 4, 0},
          {-1, 6, 0},
          {1, 6, 0},
          {2, 1, 0},
          {2, 1.5f, 0},
          {2.5f, 1, 0}},
         {4, 5, 6, 7, 8, 9, 10, 11, 4, 12, 13, 14, 12, -1, 15, 16, 17},
         4,
         false,
         "the polygon would grow over another hole"},
        {{{1, 1, 0}}, {0, 1, 4, 3}, 0, true, "without a hole any shape will do"},
        {{{5, -5, 0}, {5, 2, 0}}, {0, 4, 1, 2, 5, 3}, 4, true, "the far side stays away"},
        {{{5, -5, 0}, {5, -2, 0}}, {0, 4, 1, 2, 5, 3}, 4, false, "the far side reaches below the new edge"},
    };
    for (const auto &one : cases) {
        std::vector<VN_Vector> positions(square, square + 4);
        positions.insert(positions.end(), one.others.begin(), one.others.end());
        MeshPtr mesh = linked(makeMesh(positions, {one.corners}));
        // A faulty start would make the answer worthless, so the test stops here instead of going
        // on.
        ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << one.why;
        EXPECT_EQ(vn_mayRemoveVertex(mesh.get(), one.vertex), one.isAllowed) << one.why;
        // The permission is put to the test: the removal must leave a valid mesh. Refused removals
        // are not tried.
        if (one.isAllowed) {
            vn_removeVertexFromMesh(mesh.get(), one.vertex);
            EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << one.why;
        }
    }
}

// ---- Edges

TEST(MeshEdge, RunsOnlyThroughAPolygon)
{
    // The result is 0 for a new edge, or the reason for the refusal. The edge from 6 to 8 crosses
    // the bay of the L, which belongs to the polygon, while the one from 5 to 7 crosses the L
    // itself.
    const struct {
        int a, b, result;
        const char *why;
    } cases[] = {
        {0, 1, VN_EDGE_EXISTS, "two neighbours"},
        {0, 2, VN_EDGE_CROSSES, "across the hole"},
        {6, 8, 0, "beside the hole"},
        {5, 7, VN_EDGE_OUTSIDE, "through the hole"},
        {0, 4, 0, "from the outside to the hole"},
        {0, 11, VN_EDGE_APART, "to another polygon"},
    };
    for (const auto &one : cases) {
        MeshPtr mesh = makeFrame();
        // The mesh has polygons already, so these vertices, 10 to 12, make no triangle by
        // themselves. It is added below, to have a second polygon that shares nothing with the
        // frame.
        for (const VN_Vector &position : {VN_Vector{20, 0, 0}, VN_Vector{21, 0, 0}, VN_Vector{20, 1, 0}})
            VN_addVertexToMesh(mesh.get(), position, /*edge=*/-1);
        ASSERT_EQ(vn_addPolygonToMesh(mesh.get(), {10, 11, 12}), 0);
        const int before = mesh->nbEdges;
        EXPECT_EQ(vn_addEdgeToMesh(mesh.get(), one.a, one.b), one.result) << one.why;
        // A refusal must leave the number of edges as it was, and a success adds exactly one, even
        // where it also cuts a polygon in two.
        EXPECT_EQ(mesh->nbEdges, before + (one.result == 0)) << one.why;
        EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << one.why;
    }
}

// A vertex on a side, or on an edge that leads into the polygon, blocks a second edge between the same ends.
TEST(MeshEdge, DoesNotRunOverAVertex)
{
    const struct {
        int a, b;
        const char *why;
    } cases[] = {
        {0, 1, "a side of the outside"},
        {5, 6, "a side of the hole"},
        {0, 4, "a bridge to the hole"},
    };
    for (const auto &one : cases) {
        MeshPtr mesh = makeFrame();
        vn_addEdgeToMesh(mesh.get(), one.a, one.b); // adds the bridge; the sides exist already
        const VN_Vector &a = mesh->vertices[one.a].position, &b = mesh->vertices[one.b].position;
        // The vertex splits the edge at 40% of its length. Both ends are then no longer
        // neighbours, so the answer below is no longer that the edge exists, but that a vertex is
        // in the way. The position is computed before the call, and the references are not used
        // after it.
        VN_addVertexToMesh(mesh.get(), a + (b - a) * 0.4f, abs(vn_meshFindEdge(mesh.get(), one.a, one.b)));
        EXPECT_EQ(vn_addEdgeToMesh(mesh.get(), one.a, one.b), VN_EDGE_CROSSES) << one.why;
        // The answer must not depend on the end at which the search starts.
        EXPECT_EQ(vn_addEdgeToMesh(mesh.get(), one.b, one.a), VN_EDGE_CROSSES) << one.why;
        EXPECT_EQ(mesh->nbPolygons, 1) << one.why;
    }
}

TEST(MeshEdge, ToAHoleAndAway)
{
    MeshPtr mesh = makeFrame();
    const float surface = surfaceOf(mesh.get());
    ASSERT_EQ(vn_addEdgeToMesh(mesh.get(), 9, 1), 0);
    EXPECT_EQ(mesh->nbPolygons, 1);
    // The bridge joins both loops into one. The separator goes and each end of the bridge becomes
    // a corner twice, so 11 entries become 12.
    EXPECT_EQ(cornersOf(mesh->polygons[0]), (std::vector<int>{1, 2, 3, 0, 1, 9, 4, 5, 6, 7, 8, 9}));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);

    // The polygon lies on both sides of the edge, so a vertex on the edge is a corner of it twice
    VN_addVertexToMesh(mesh.get(), {9, 1, 0}, abs(vn_meshFindEdge(mesh.get(), 1, 9)));
    EXPECT_EQ(cornersOf(mesh->polygons[0]), (std::vector<int>{1, 2, 3, 0, 1, 10, 9, 4, 5, 6, 7, 8, 9, 10}));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);

    // This parts the hole from the contour again, but the half from 1 to 10 still stands into the
    // polygon. The mesh must be valid in that state too, before the other half goes.
    vn_removeEdgeFromMesh(mesh.get(), vn_meshFindEdge(mesh.get(), 10, 9));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    vn_removeEdgeFromMesh(mesh.get(), vn_meshFindEdge(mesh.get(), 1, 10));
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    // Four corners of the contour, the separator and six of the hole, as before the bridge.
    EXPECT_EQ(mesh->polygons[0].nbNodes, 11);
    EXPECT_FLOAT_EQ(surfaceOf(mesh.get()), surface);
}

TEST(MeshEdge, BesideAHoleItCutsOffAPocket)
{
    MeshPtr mesh = makeFrame();
    mesh->polygons[0].material = 3;
    // The edge closes the bay, whose inner corner is vertex 7. The triangle 6 7 8 becomes a
    // polygon of its own, and the hole loses that corner.
    ASSERT_EQ(vn_addEdgeToMesh(mesh.get(), 6, 8), 0);
    ASSERT_EQ(mesh->nbPolygons, 2);
    EXPECT_EQ(mesh->polygons[0].nbNodes, 10); // the contour, and a hole of five corners
    EXPECT_EQ(mesh->polygons[1].nbNodes, 3);
    // The new piece takes over the material and must face the same way as the polygon it was cut
    // from.
    EXPECT_EQ(mesh->polygons[1].material, 3);
    EXPECT_GT(mesh->polygons[1].normal.z, 0);

    vn_removeEdgeFromMesh(mesh.get(), vn_meshFindEdge(mesh.get(), 6, 8));
    // Joining the pieces gives vertex 7 back to the hole: 4 + 1 + 6 = 11.
    EXPECT_EQ(mesh->polygons[0].nbNodes, 11);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
}

// Edges cut a sieve into pieces, in any order. Each hole must go to the piece that it lies in.
TEST(MeshEdge, LeavesEachHoleInThePartAroundIt)
{
    // The frame, with a triangular hole in the bay of its own hole, and one beyond
    const MeshPtr frame = makeFrame();
    // Only edges are added to the meshes below, so vertex numbers stay as they are and this list
    // serves as their positions throughout.
    std::vector<VN_Vector> positions;
    for (int i = 0; i < frame->nbVertices; ++i)
        positions.push_back(frame->vertices[i].position);
    // The first triangle, 10 to 12, has x + y of 10.5 at most and lies in the bay, below the line
    // x + y = 12 from 6 to 8. The second, 13 to 15, lies above that line.
    positions.insert(positions.end(),
                     {{4.5f, 4.5f, 0}, {4.5f, 6, 0}, {6, 4.5f, 0}, {6, 9, 0}, {9, 9, 0}, {9, 7, 0}});
    std::vector<int> sieve = cornersOf(frame->polygons[0]);
    sieve.insert(sieve.end(), {-1, 10, 11, 12, -1, 13, 14, 15});

    // A hole is right if each of its corners lies inside the rest of the polygon, which means
    // within the contour and outside the other holes.
    const auto expectHolesInside = [&](const VN_Polygon &polygon) {
        const std::vector<int> corners = cornersOf(polygon);
        vn_eachLoop(polygon, [&](int first, int last) {
            // The row is copied without the loop and without the separator before it. The
            // separator after the loop stays, so the remaining loops are still parted. The first
            // loop is the contour and is not tested.
            std::vector<int> others(corners.begin(), corners.begin() + std::max(first - 1, 0));
            others.insert(others.end(), corners.begin() + last + 1, corners.end());
            for (int i = first; first > 0 && i <= last; ++i)
                EXPECT_TRUE(vn_pointInLoops(positions[size_t(corners[size_t(i)])], positions.data(),
                                            int(others.size()), others.data()))
                    << corners[size_t(i)];
            return true;
        });
    };
    // The fixed seed gives the same edits in each run, so a failure can be repeated.
    std::mt19937 random(3);
    int nbHolesParted = 0;
    // The first round that fails is the last one, which keeps the report short.
    for (int round = 0; round < 50 && !HasFailure(); ++round) {
        MeshPtr mesh = linked(makeMesh(positions, {sieve}));
        for (int trial = 0; trial < 100; ++trial) {
            const int a = int(random() % positions.size()), b = int(random() % positions.size());
            const int before = mesh->nbPolygons;
            // A refused pair is passed over. The edges that succeed add up within a round, so
            // later ones meet smaller and smaller pieces.
            if (a == b || vn_addEdgeToMesh(mesh.get(), a, b) != 0)
                continue;
            SCOPED_TRACE(std::to_string(a) + " to " + std::to_string(b));
            ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
            for (int i = 0; i < mesh->nbPolygons; ++i)
                expectHolesInside(mesh->polygons[i]);
            // The piece that was cut off comes last, so its number is the former count. Each of
            // its separators is a hole that had to be moved there.
            if (mesh->nbPolygons > before)
                nbHolesParted += int(std::ranges::count(cornersOf(mesh->polygons[before]), -1));
        }
    }
    // Without this the test would also pass if the cuts hardly ever gave a hole to the new piece.
    EXPECT_GT(nbHolesParted, 10);
}

// A square with a hole, and a triangle on its right side that stands up or lies over the square
TEST(MeshEdge, StaysWhereAHoleWouldLeaveItsPolygon)
{
    // The triangle hangs on the edge from 1 to 2. With its tip at (2, 5, 1) it folds back over the
    // square, so the joined outline would run in as far as x = 2, past the hole between x = 6 and
    // x = 8.
    const struct {
        VN_Vector tip;
        bool isAllowed;
        const char *why;
    } cases[] = {
        {{15, 5, 0}, true, "in one plane"},
        {{10, 5, 9}, true, "at a right angle"},
        {{2, 5, 1}, false, "over the hole"},
    };
    for (const auto &one : cases) {
        MeshPtr mesh = linked(makeMesh(
            {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {6, 4, 0}, {6, 6, 0}, {8, 5, 0}, one.tip},
            {{0, 1, 2, 3, -1, 4, 5, 6}, {2, 1, 7}}));
        ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << one.why;
        EXPECT_EQ(vn_mayRemoveEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 1, 2)), one.isAllowed) << one.why;
        // Only the square lies on this edge. Nothing is joined there, so no tip can forbid its
        // removal.
        EXPECT_TRUE(vn_mayRemoveEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 0, 1))) << one.why;
    }
}

// ---- Polygons

TEST(MeshPolygon, FitsBetweenItsNeighbours)
{
    // Neighbours must run their common edge in opposite directions. The right square runs 2 to 5,
    // so a triangle that runs 5 to 2 fits, and one that runs 2 to 5 would face the other way.
    const struct {
        std::vector<int> vertices;
        int result;
        const char *why;
    } cases[] = {
        {{2, 6, 5}, 0, "it runs back the edge that the grid runs from 2 to 5"},
        {{2, 5, 6}, VN_POLYGON_WRONG_WAY, "it runs it the same way"},
        {{1, 6, 7}, 0, "it touches at one vertex"},
    };
    for (const auto &one : cases) {
        MeshPtr mesh = linked(makeGrid(2, 1));
        // Both vertices lie outside the grid and get the numbers 6 and 7.
        VN_addVertexToMesh(mesh.get(), {3, 0, 0}, /*edge=*/-1);
        VN_addVertexToMesh(mesh.get(), {1, -1, 0}, /*edge=*/-1);
        EXPECT_EQ(vn_addPolygonToMesh(mesh.get(), one.vertices), one.result) << one.why;
        EXPECT_EQ(mesh->nbPolygons, 2 + (one.result == 0)) << one.why;
        EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1) << one.why;
    }

    MeshPtr cube = linked(makeBox());
    // The sides of the box already close the ring round each vertex, so there is no gap for
    // another polygon.
    EXPECT_EQ(vn_addPolygonToMesh(cube.get(), {0, 1, 2}), VN_POLYGON_CLOSED);

    // Three sides of a pyramid, and a sheet that touches its top. A fourth side would close the ring round the top,
    // although the sheet is there.
    MeshPtr tip =
        linked(makeMesh({{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}, {1, 0, 2}, {0, 1, 2}},
                        {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}, {0, 5, 6}}));
    EXPECT_EQ(vn_addPolygonToMesh(tip.get(), {0, 4, 1}), VN_POLYGON_CLOSED);
    EXPECT_EQ(tip->nbPolygons, 4);
    EXPECT_EQ(VN_validMesh(tip.get(), /*verbose=*/1), 1);

    MeshPtr frame = makeFrame();
    // Corners 0 and 1 belong to the contour and 9 to the hole. The triangle also runs 0 to 1 the
    // same way as the frame does, but the answer that counts is the one about the loops.
    EXPECT_EQ(vn_addPolygonToMesh(frame.get(), {0, 1, 9}), VN_POLYGON_TWO_LOOPS);
    // The hole is run backwards, so each edge is shared in opposite directions. The 20 of the L
    // and the 80 of the frame make the whole square.
    EXPECT_EQ(vn_addPolygonToMesh(frame.get(), {9, 8, 7, 6, 5, 4}), 0); // fills the hole
    EXPECT_FLOAT_EQ(surfaceOf(frame.get()), 100);
}

// ---- Random edits

// Each polygon has its own material, which shows whether the table of new numbers is right.
TEST(MeshTopology, AnyRowOfEditsLeavesASoundMeshAndTellsTheNewNumbers)
{
    std::mt19937 random(11);
    // The count must be above 0, since the remainder of a division by 0 is undefined.
    const auto randomBelow = [&](int count) { return int(random() % unsigned(count)); };
    int nbEdits[5] = {}; // split edges, new edges, removed inner and border edges, removed vertices
    for (int round = 0; round < 2000; ++round) {
        MeshPtr mesh = linked(round % 2 ? makeGrid(4, 4) : makeBox());
        // An edit can take the last polygon. The round ends then, as there would be nothing to
        // choose from.
        for (int step = 0; step < 40 && mesh->nbPolygons; ++step) {
            const int count = mesh->nbPolygons;
            for (int i = 0; i < count; ++i)
                mesh->polygons[i].material = int16_t(i);
            // The edits write to these tables through two global pointers. They are sized by the
            // old counts because they are indexed by old numbers. The polygons start with their
            // own numbers, so an edit that moves none has nothing to write.
            std::vector<int32_t> points, polygons;
            points.resize(size_t(mesh->nbVertices));
            polygons.resize(size_t(count));
            std::iota(polygons.begin(), polygons.end(), 0);
            VN_gblIndex = points.data();
            VN_gblIndex2 = polygons.data();

            const int kind = randomBelow(20);
            // Edges are numbered from 1, unlike vertices and polygons.
            const int edge = 1 + randomBelow(mesh->nbEdges);
            // The record and both positions are copied, since the edit changes the arrays they
            // come from.
            const VN_Edge record = vn_meshEdge(mesh.get(), edge);
            const VN_Vector a = mesh->vertices[record.vertex1].position,
                            b = mesh->vertices[record.vertex2].position;
            const float surface = surfaceOf(mesh.get());
            const bool isInner = record.polygon1 != -1 && record.polygon2 != -1;
            // The test for an inner edge comes first, because a border edge has -1 as one of its
            // polygons and that is no index.
            const bool isFlat = isInner && dot(mesh->polygons[record.polygon1].normal,
                                               mesh->polygons[record.polygon2].normal) > 0.99f;
            // On the box only edges between two pieces of the same side are removed, and no
            // vertices at all. On the grid, which is flat, each kind of edit may happen.
            if (kind >= 16 && round % 2 == 0 && !(isFlat && kind < 19))
                continue; // the rest of the cube would no longer be flat
            if (kind < 7) {
                // A vertex on an edge bends nothing, so the surface must stay the same on the box
                // as well as on the grid.
                VN_addVertexToMesh(mesh.get(), a + (b - a) * 0.4f, edge);
                ASSERT_NEAR(surfaceOf(mesh.get()), surface, 1e-3);
                ++nbEdits[0];
            } else if (kind < 16) {
                // Both ends come from one polygon, as an edge between different ones would be
                // refused. Either pick can hit a separator, which is no vertex.
                const VN_Polygon &polygon = mesh->polygons[randomBelow(count)];
                const int from = polygon.nodes[randomBelow(polygon.nbNodes)].vertex;
                const int to = polygon.nodes[randomBelow(polygon.nbNodes)].vertex;
                if (from != to && from != -1 && to != -1 && vn_addEdgeToMesh(mesh.get(), from, to) == 0)
                    ++nbEdits[1];
                ASSERT_TRUE(round % 2 == 0 || fabsf(surfaceOf(mesh.get()) - surface) < 1e-3f);
            } else if (kind < 19) {
                if (vn_mayRemoveEdge(mesh.get(), edge))
                    vn_removeEdgeFromMesh(mesh.get(), edge);
                // Removing an inner edge of the grid joins two flat pieces and keeps the surface.
                // A border edge takes its polygon along, so nothing is compared there.
                ASSERT_TRUE(!isInner || round % 2 == 0 || fabsf(surfaceOf(mesh.get()) - surface) < 1e-3f);
                ++nbEdits[isInner ? 2 : 3];
            } else {
                if (const int vertex = randomBelow(mesh->nbVertices); vn_mayRemoveVertex(mesh.get(), vertex))
                    vn_removeVertexFromMesh(mesh.get(), vertex);
                ++nbEdits[4];
            }

            VN_gblIndex = VN_gblIndex2 = nullptr;
            ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1)
                << "run " << round << " step " << step << " kind " << kind;
            // An old polygon is either gone, with -1 in the table, or has the number given there.
            // Its material is its old number, so a wrong entry leads to a polygon with another
            // material. For example, if polygon 5 moved to place 2, polygons[5] is 2 and the
            // material there is 5.
            for (int i = 0; i < count; ++i)
                if (polygons[size_t(i)] != -1) {
                    ASSERT_LT(polygons[size_t(i)], mesh->nbPolygons);
                    ASSERT_EQ(mesh->polygons[polygons[size_t(i)]].material, i) << "kind " << kind;
                }
        }
    }
    // Shows that the random choice reached each kind of edit often enough to mean something.
    for (int i = 0; i < 5; ++i)
        EXPECT_GT(nbEdits[i], 20) << i;
}
