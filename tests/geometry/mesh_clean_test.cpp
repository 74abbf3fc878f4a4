/*
 * Runs VN_newMeshCleanup on small meshes with known results and on large random ones, where only
 * general rules can be checked. The cleanup has two parts, joining vertices within a distance and
 * joining polygons within an angle, and most tests switch on just one of them. Each test builds a
 * mesh, sets marks or attributes where it needs them, cleans up once or twice and then looks at
 * the same mesh, which is changed in place. Where edges are marked by hand, this happens after
 * VN_meshUpdate and before the cleanup.
 */
#include <cmath>
#include <gtest/gtest.h>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

// The vertices of each polygon in order, including the -1 that separates a hole from its contour.
static std::vector<std::vector<int>> polygonsOf(const VN_Mesh *mesh)
{
    std::vector<std::vector<int>> polygons(size_t(mesh->nbPolygons));
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            polygons[size_t(i)].push_back(mesh->polygons[i].nodes[k].vertex);
    return polygons;
}

TEST(MeshCleanup, VerticesPolygonsAndStraightLines)
{
    using Polygons = std::vector<std::vector<int>>;
    // The results are compared exactly, so the numbering and the first node of each polygon count
    // too. In the second case vertices 1 and 3 coincide, as do 2 and 5. The single vertices 0 and
    // 4 become 0 and 1, the joined ones follow as 2 and 3, and {3, 4, 5} turns into {2, 1, 3}.
    const struct {
        const char *what;
        std::vector<VN_Vector> positions;
        Polygons polygons;
        float distance, degrees;
        bool joinPolygons;
        Polygons cleaned;
    } cases[] = {
        {"at a distance of 0 nothing is joined, and what no polygon uses goes",
         {{0, 0, 0}, {9, 9, 9}, {1, 0, 0}, {1, 1, 0}, {1, 0, 0}, {2, 0, 0}, {1, 1, 0}},
         {{0, 2, 3}, {4, 5, 6}},
         0,
         0,
         false,
         {{0, 1, 2}, {3, 4, 5}}},
        {"two triangles whose sides coincide get common vertices, behind the others",
         {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 0, 0}, {2, 0, 0}, {1, 1, 0}},
         {{0, 1, 2}, {3, 4, 5}},
         0.01f,
         0,
         false,
         {{0, 2, 3}, {2, 1, 3}}},
        {"the third vertex is nearer to the second, and joins the first with it",
         {{0, 0, 0}, {0.05f, 0, 0}, {0.09f, 0, 0}, {1, 1, 0}, {0, 1, 0}, {-1, 1, 0}},
         {{0, 3, 4}, {1, 4, 5}, {2, 5, 3}},
         0.1f,
         0,
         false,
         {{3, 0, 1}, {3, 1, 2}, {3, 2, 0}}},
        {"a square loses a side and a triangle everything; the last polygon takes its place",
         {{0, 0, 0},
          {1, 0, 0},
          {1, 1, 0},
          {1, 1.001f, 0},
          {5, 0, 0},
          {6, 0, 0},
          {6, 0.001f, 0},
          {8, 1, 0},
          {9, 1, 0},
          {9, 2, 0}},
         {{4, 5, 6}, {0, 1, 2, 3}, {7, 8, 9}},
         0.01f,
         0,
         false,
         {{2, 3, 4}, {0, 1, 5}}},
        {"a side that leads out and back goes",
         {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 2, 0}},
         {{0, 1, 2, 3, 2}},
         0,
         0,
         false,
         {{0, 1, 2}}},
        {"triangles in one plane become a square",
         {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
         {{0, 1, 2}, {0, 2, 3}},
         0,
         1,
         true,
         {{0, 1, 2, 3}}},
        {"a ring of them becomes a polygon with a hole",
         {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}},
         {{0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}},
         0,
         1,
         true,
         {{0, 1, 2, 3, -1, 4, 7, 6, 5}}},
        {"a vertex on the straight edge between two polygons goes, those on the border stay",
         {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 1}, {1, 1, 1}, {0, 1, 1}, {0, 1, -1}, {2, 1, -1}},
         {{0, 1, 2, 3, 4, 5}, {2, 1, 0, 6, 7}},
         0,
         1,
         false,
         {{0, 1, 2, 3, 4}, {1, 0, 5, 6}}},
    };
    for (const auto &c : cases) {
        MeshPtr mesh = makeMesh(c.positions, c.polygons);
        VN_meshUpdate(mesh.get());
        // The table gives degrees, but the function takes radians. Vertices are joined only in
        // cases with a distance above 0.
        VN_newMeshCleanup(mesh.get(), c.distance, c.degrees * 0.0174533f, c.distance > 0, c.joinPolygons,
                          /*neighboursOnly=*/0);
        EXPECT_EQ(polygonsOf(mesh.get()), c.cleaned) << c.what;
        EXPECT_TRUE(VN_validMesh(mesh.get(), /*verbose=*/1)) << c.what;
    }
}

// One run must close a hole with any number of corners, in any order of their vertices.
TEST(MeshCleanup, AHoleClosesInOneRun)
{
    // The inner ring has a radius of 0.4, so all its points are within the distance of 1 from each
    // other. On the outer ring of radius 40, even 64 corners are about 3.9 apart and must stay.
    for (const int corners : {5, 64})
        for (const bool neighboursOnly : {false, true}) {
            std::vector<VN_Vector> positions(size_t(2 * corners));
            std::vector<std::vector<int>> sides;
            // 37 has no common factor with 5 or 64, so each vertex is used exactly once, but in a
            // scattered order: 0, 2, 4, 1, 3 for five corners. For i = corners the result is 0
            // again, which closes the ring.
            const auto vertexAt = [=](int i) { return i * 37 % corners; };
            for (int i = 0; i < corners; ++i) {
                const float angle = 6.2831853f * float(i) / float(corners);
                const VN_Vector out = {std::cos(angle), std::sin(angle), 0};
                const int vertex = vertexAt(i), nextVertex = vertexAt(i + 1);
                positions[size_t(vertex)] = VN_Vector{5, 5, 0} + out * 0.4f;
                positions[size_t(corners + vertex)] = VN_Vector{5, 5, 0} + out * 40;
                sides.push_back({vertex, corners + vertex, corners + nextVertex, nextVertex});
            }
            MeshPtr mesh = makeMesh(positions, sides);
            VN_meshUpdate(mesh.get());
            VN_newMeshCleanup(mesh.get(), /*distance=*/1, /*angle=*/0, /*mergeVertices=*/1,
                              /*mergePolygons=*/0, neighboursOnly);
            // The inner ring has shrunk to a single vertex, which stands behind the others and
            // lies in the centre. Only the outer sides remain open.
            EXPECT_EQ(mesh->nbVertices, corners + 1) << neighboursOnly;
            EXPECT_EQ(openEdges(mesh.get()), corners) << neighboursOnly;
            EXPECT_LT(length(mesh->vertices[mesh->nbVertices - 1].position - VN_Vector{5, 5, 0}), 1e-4f);
        }
}

// After one run on a cloud of loose triangles, no two vertices may be closer than the distance.
TEST(MeshCleanup, OneRunJoinsAllThatIsCloser)
{
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> triangles;
    uint32_t random = 1;
    // A simple generator gives the same cloud everywhere. The multiplication wraps around at 32
    // bits as intended, and the upper 24 bits fit into a float without rounding, so the values run
    // from 0 to just below 1.
    const auto nextRandom = [&] {
        return float((random = random * 1664525 + 1013904223) >> 8) / float(1 << 24);
    };
    for (int i = 0; i < 1500; ++i)
        positions.push_back({nextRandom(), nextRandom(), nextRandom()});
    for (int i = 0; i < 1500; i += 3)
        triangles.push_back({i, i + 1, i + 2});
    MeshPtr mesh = makeMesh(positions, triangles);
    VN_meshUpdate(mesh.get());
    constexpr float distance = 0.1f;
    VN_newMeshCleanup(mesh.get(), distance, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0,
                      /*neighboursOnly=*/0);
    // Joining everything into a few vertices would also keep them apart, so a good number must be
    // left.
    EXPECT_GT(mesh->nbVertices, 200) << "only what is close";
    // Every pair is compared. The factor of 0.9999 leaves room for rounding.
    for (int i = 0; i < mesh->nbVertices; ++i)
        for (int k = 0; k < i; ++k)
            ASSERT_GE(length(mesh->vertices[i].position - mesh->vertices[k].position), 0.9999f * distance);
}

// Points that are joined over several edges fold the surface. Where more than two polygons would meet at an edge, the
// sheets must be separated, but nothing may be lost.
TEST(MeshCleanup, AFoldedSurfaceIsSound)
{
    constexpr int size = 40;
    uint32_t random = 1;
    // Divided by 2^25, the 24 bits give shifts from 0 to just below 0.5, which make the grid
    // uneven.
    const auto nextRandom = [&] {
        return float((random = random * 1664525 + 1013904223) >> 8) / float(1 << 25);
    };
    // All these distances are greater than the spacing of the grid, so whole groups of neighbours
    // are joined and the sheet folds.
    for (const float distance : {2.f, 3.f, 5.f}) {
        MeshPtr mesh(VN_meshGrid(size, size, 1, 1));
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position += {nextRandom(), nextRandom(), nextRandom()};
        for (int i = 0; i < mesh->nbPolygons; ++i)
            mesh->polygons[i].flags = VN_POLYGON_SELECTED;
        // The cleanup must not print anything. The capture ends before VN_validMesh runs, so what
        // that reports can still be seen.
        testing::internal::CaptureStderr();
        VN_newMeshCleanup(mesh.get(), distance, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0,
                          /*neighboursOnly=*/0);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        EXPECT_TRUE(VN_validMesh(mesh.get(), /*verbose=*/1)) << distance;
        // The flags must survive, although polygons are rebuilt or moved.
        EXPECT_EQ(mesh->polygons[0].flags, VN_POLYGON_SELECTED) << distance;
        float volume = 0, surface = 0;
        VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
        // Folding may cost some surface, but at least 0.6 * 40 * 40 = 960 must remain. Code that
        // simply dropped the polygons in conflict would fall below this.
        EXPECT_GT(surface, 0.6f * size * size) << distance;
    }
}

TEST(MeshCleanup, SheetsThatMeetInAPointAreSeparated)
{
    uint32_t random = 4;
    const auto nextRandom = [&] {
        // The shifts now go up to 2, twice the spacing, so that the narrow strip crosses itself in
        // many places.
        return float((random = random * 1664525 + 1013904223) >> 8) / float(1 << 23);
    };
    MeshPtr crumpled(VN_meshGrid(3, 20, 1, 1));
    for (int i = 0; i < crumpled->nbVertices; ++i)
        crumpled->vertices[i].position += {nextRandom(), nextRandom(), nextRandom()};
    VN_newMeshCleanup(crumpled.get(), /*distance=*/0.5f, /*angle=*/0, /*mergeVertices=*/1,
                      /*mergePolygons=*/0, /*neighboursOnly=*/0);
    EXPECT_TRUE(VN_validMesh(crumpled.get(), /*verbose=*/1));
    EXPECT_GT(crumpled->nbPolygons, 50);
}

TEST(MeshCleanup, PolygonsStayApartWhereTheirLookChanges)
{
    enum { NOTHING, COLOUR, COORDINATES, MATERIAL };
    for (const int what : {NOTHING, COLOUR, COORDINATES, MATERIAL}) {
        MeshPtr mesh = makeGrid(2, 1);
        // In each round only one attribute of the second square differs from the first. With
        // NOTHING the colour is copied and the rest is 0, to show that the squares do join if
        // nothing keeps them apart.
        for (int k = 0; k < 4; ++k)
            mesh->polygons[1].nodes[k].color = what == COLOUR ? 0xffu : mesh->polygons[0].nodes[0].color;
        // A difference at a single node is enough to keep the polygons separate.
        mesh->polygons[1].nodes[0].u = what == COORDINATES ? 0.5f : 0;
        mesh->polygons[1].material = what == MATERIAL;
        VN_meshUpdate(mesh.get());
        VN_newMeshCleanup(mesh.get(), /*distance=*/0, /*angle=*/0.01f, /*mergeVertices=*/0,
                          /*mergePolygons=*/1, /*neighboursOnly=*/0);
        EXPECT_EQ(mesh->nbPolygons, what == NOTHING ? 1 : 2) << what;
    }
}

// An edge that the user marked keeps its mark. If it is joined with others, the mark still covers only the marked
// length.
TEST(MeshCleanup, KeepsMarkedEdges)
{
    // Two rows of squares that meet along the X axis at an angle. The lower row has its own points there
    const std::vector<VN_Vector> positions = {
        {0, 1, 0}, {1, 1, 0}, {2, 1, 0}, {3, 1, 0}, {0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0},
        {0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {0, 0, 1}, {1, 0, 1}, {2, 0, 1}, {3, 0, 1}};
    // Vertices 4 to 7 and 8 to 11 lie in the same places, so the rows are connected only once the
    // cleanup has joined them.
    const std::vector<std::vector<int>> squares = {{4, 5, 1, 0},   {5, 6, 2, 1},    {6, 7, 3, 2},
                                                   {12, 13, 9, 8}, {13, 14, 10, 9}, {14, 15, 11, 10}};
    for (const int marked : {0, 1, 2, 3}) { // how many of the three edges along the bend are marked, from the left
        MeshPtr mesh = makeMesh(positions, squares);
        VN_meshUpdate(mesh.get());
        // The mark is set on the edges of the upper row alone. The edges of the lower row at the
        // same place have none, and joining the two must not lose it.
        for (int i = 0; i < marked; ++i)
            vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 4 + i, 5 + i)).flags |= VN_EDGE_HARD_BY_HAND;
        VN_newMeshCleanup(mesh.get(), /*distance=*/0.01f, /*angle=*/0.01f, /*mergeVertices=*/1,
                          /*mergePolygons=*/1, /*neighboursOnly=*/0);
        // Each row becomes one polygon. The rows meet at a right angle, far more than the 0.01
        // allowed, so the bend between them stays.
        ASSERT_EQ(mesh->nbPolygons, 2);
        std::vector<float> hard;
        // Edges are numbered from 1, so the last one is nbEdges itself.
        for (int e = 1; e <= mesh->nbEdges; ++e)
            if (const VN_Edge &edge = vn_meshEdge(mesh.get(), e); edge.flags & VN_EDGE_HARD_BY_HAND)
                hard.push_back(
                    length(mesh->vertices[edge.vertex1].position - mesh->vertices[edge.vertex2].position));
        // The marked pieces become one edge, as long as their number: with two of three marked, a
        // single hard edge of length 2. The vertex where the mark ends must stay, or the mark
        // would spread to the whole 3 or be lost.
        EXPECT_EQ(hard, marked ? std::vector{float(marked)} : std::vector<float>()) << marked;
    }
}

// Joining two polygons removes the edge between them, unless its mark is visible. Booleans mark edges as hard even
// between coplanar polygons, where this makes no difference.
TEST(MeshCleanup, EdgesStayWhereTheirMarkIsSeen)
{
    // A rise of 0.1 over a length of 1 is a bend of about 0.1 radians, within the 0.2 allowed
    // below. The angle alone would therefore join the squares in every case, and only the mark can
    // keep them apart. A hard mark does so only at a bend, VN_EDGE_VISIBLE even in a plane.
    const struct {
        int mark;
        float bend;
        int polygons;
    } cases[] = {{0, 0.1f, 1},
                 {VN_EDGE_HARD_BY_HAND, 0.1f, 2},
                 {VN_EDGE_HARD_BY_HAND, 0, 1},
                 {VN_EDGE_VISIBLE, 0, 2},
                 {VN_EDGE_HIDDEN, 0.1f, 1}};
    for (const auto &[mark, bend, polygons] : cases) {
        MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {2, 0, bend}, {0, 1, 0}, {1, 1, 0}, {2, 1, bend}},
                                {{0, 1, 4, 3}, {1, 2, 5, 4}});
        VN_meshUpdate(mesh.get());
        // Vertices 1 and 4 are the ends of the side that the two squares share.
        vn_meshEdge(mesh.get(), vn_meshFindEdge(mesh.get(), 1, 4)).flags |= uint16_t(mark);
        VN_newMeshCleanup(mesh.get(), /*distance=*/0, /*angle=*/0.2f, /*mergeVertices=*/0,
                          /*mergePolygons=*/1, /*neighboursOnly=*/0);
        EXPECT_EQ(polygons, mesh->nbPolygons) << mark << " " << bend;
    }
}

// A ball of triangles without common vertices, as some programs write it
TEST(MeshCleanup, LooseTrianglesBecomeAClosedBall)
{
    MeshPtr ball(VN_meshSphere(100, 20, 30));
    VN_meshTriangulate(ball.get());
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> triangles;
    // Each corner gets a vertex of its own, so neighbouring triangles have equal positions but
    // nothing in common.
    for (const std::vector<int> &triangle : polygonsOf(ball.get())) {
        triangles.emplace_back();
        for (const int vertex : triangle) {
            triangles.back().push_back(int(positions.size()));
            positions.push_back(ball->vertices[vertex].position);
        }
    }
    MeshPtr loose = makeMesh(positions, triangles);
    VN_meshUpdate(loose.get());
    VN_newMeshCleanup(loose.get(), /*distance=*/0.01f, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0,
                      /*neighboursOnly=*/0);
    // The distance of 0.01 is tiny beside a ball of size 100, so exactly the copies of each point
    // may be joined, and the counts must return to those of the ball.
    EXPECT_EQ(loose->nbVertices, ball->nbVertices);
    EXPECT_EQ(loose->nbPolygons, ball->nbPolygons);
    // An edge on the border would be a seam where two triangles were not connected.
    for (int e = 1; e <= loose->nbEdges; ++e)
        ASSERT_FALSE(vn_meshEdge(loose.get(), e).flags & VN_EDGE_BORDER) << "a border";
    // A second run joins polygons only. The two triangles of a square lie in one plane, while
    // neighbouring squares meet at more than 0.01 radians and stay apart.
    VN_newMeshCleanup(loose.get(), /*distance=*/0, /*angle=*/0.01f, /*mergeVertices=*/0, /*mergePolygons=*/1,
                      /*neighboursOnly=*/0);
    EXPECT_EQ(loose->nbPolygons, 20 * 30) << "squares again";
}
