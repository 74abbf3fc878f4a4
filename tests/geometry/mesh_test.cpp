/*
 * Checks how a mesh is stored, linked, given normals and drawn as wires. Linking turns the vertex
 * numbers of the polygons into numbered edges and, at a vertex, a fan of neighbours; hard edges
 * and corner normals build on these and on the polygon normals. vn_meshLinkAll links a plain mesh
 * at once, while vn_meshInsertIPolygon takes one polygon at a time, and both must give the same
 * result. Edge numbers start at 1, and a negative one means that the edge is run backwards.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <set>
#include <tuple>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

// ---- Mesh records

TEST(Mesh, ACopyIsWholeAndItsOwn)
{
    MeshPtr mesh = makeGrid(40, 30); // the edges fill more than one page
    mesh->creaseAngle = 30;
    mesh->flags = VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS;
    mesh->polygons[7].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(mesh.get());
    VN_meshOptimizeDisplay(mesh.get());
    ASSERT_GT(mesh->nbEdges, 2048);

    MeshPtr copy(VN_meshCopy(mesh.get()));
    EXPECT_EQ(VN_validMesh(copy.get(), /*verbose=*/1), 1);
    EXPECT_EQ(copy->creaseAngle, 30);
    EXPECT_EQ(copy->flags, mesh->flags);
    EXPECT_EQ(copy->nbEdges, mesh->nbEdges);
    // Pages hold 1024 edges, so number 2048 is the first on the third page. The grid has 40 * 31 +
    // 41 * 30 = 2470 edges.
    EXPECT_EQ(vn_meshEdge(copy.get(), 2048).vertex2, vn_meshEdge(mesh.get(), 2048).vertex2);
    ASSERT_EQ(copy->nbDisplayIndices, mesh->nbDisplayIndices);
    // One entry beyond the count holds a closing -1, which has to be copied as well.
    EXPECT_EQ(copy->displayIndices[copy->nbDisplayIndices], -1);
    ASSERT_TRUE(copy->polygonList);
    // The list must point to the copy's own polygon, not into the original, which is freed below.
    EXPECT_EQ(copy->polygonList->data, &copy->polygons[7]);

    mesh.reset();
    EXPECT_EQ(VN_validMesh(copy.get(), /*verbose=*/1), 1);
}

TEST(Mesh, PagesHoldTheEdgesThatWereAskedFor)
{
    MeshPtr mesh(VN_meshAllocate());
    // Edges count from 1, so 1024 of them reach number 1024, which lies at the start of a second
    // page. The lookup ignores the sign, and a new edge has -1 for its first vertex.
    mesh->edges = VN_edgeAllocate(1024);
    mesh->nbEdges = 1024;
    EXPECT_EQ(vn_meshEdge(mesh.get(), -1024).vertex1, -1);
    EXPECT_EQ(&vn_meshEdge(mesh.get(), 1024), mesh->edges[1]);
}

// ---- Links

// A mesh is linked on all cores. The result must be the same as if its polygons were linked one by one, since files
// refer to edges by number. The polygons are in random order, begin at random corners, and have gaps and a hole between
// them
TEST(MeshLink, AllAtOnceAndOneByOneAreTheSame)
{
    std::mt19937 random(5);
    for (int round = 0; round < 30; ++round) {
        // Five rounds with 10,000 squares, then grids with sides from 9 to 33.
        const int size = round < 5 ? 100 : 4 + round;
        MeshPtr grid = makeGrid(size, size);
        std::vector<VN_Vector> positions;
        for (int i = 0; i < grid->nbVertices; ++i)
            positions.push_back(grid->vertices[i].position);
        std::vector<std::vector<int>> polygons;
        for (int i = 0; i < grid->nbPolygons; ++i) {
            std::vector<int> corners;
            for (int k = 0; k < 4; ++k)
                corners.push_back(grid->polygons[i].nodes[k].vertex);
            std::rotate(corners.begin(), corners.begin() + random() % 4, corners.end());
            // About a quarter of the squares lose a corner. The others are dropped with a chance
            // of round / 40, so that none of them is missing in round 0 and nearly three quarters
            // are in round 29.
            if (random() % 4 == 0)
                polygons.push_back({corners[0], corners[1], corners[2]});
            else if (int(random() % 40) >= round)
                polygons.push_back(corners);
        }
        std::shuffle(polygons.begin(), polygons.end(), random);
        const int last = int(positions.size());
        positions.insert(positions.end(), {{0, 0, 9}, {9, 0, 9}, {0, 9, 9}, {1, 1, 9}, {1, 2, 9}, {2, 1, 9}});
        polygons.push_back({last, last + 1, last + 2, -1, last + 3, last + 4, last + 5});

        MeshPtr atOnce = makeMesh(positions, polygons), oneByOne = makeMesh(positions, polygons);
        ASSERT_TRUE(vn_meshLinkAll(atOnce.get()));
        for (int i = 0; i < oneByOne->nbPolygons; ++i)
            ASSERT_EQ(1, vn_meshInsertIPolygon(oneByOne.get(), i));

        ASSERT_EQ(oneByOne->nbEdges, atOnce->nbEdges);
        for (int e = 1; e <= atOnce->nbEdges; ++e) {
            const VN_Edge &a = vn_meshEdge(atOnce.get(), e), &b = vn_meshEdge(oneByOne.get(), e);
            ASSERT_EQ(std::tie(b.vertex1, b.vertex2, b.polygon1, b.polygon2),
                      std::tie(a.vertex1, a.vertex2, a.polygon1, a.polygon2));
        }
        for (int i = 0; i < atOnce->nbPolygons; ++i)
            for (int k = 0; k < atOnce->polygons[i].nbNodes; ++k)
                ASSERT_EQ(oneByOne->polygons[i].nodes[k].edge, atOnce->polygons[i].nodes[k].edge);
        for (int i = 0; i < atOnce->nbVertices; ++i) {
            const VN_Vertex &a = atOnce->vertices[i], &b = oneByOne->vertices[i];
            ASSERT_EQ(b.nbNeighbors, a.nbNeighbors);
            for (int k = 0; k < a.nbNeighbors; ++k)
                ASSERT_EQ(std::tie(b.neighbors[k].vertex, b.neighbors[k].edge, b.neighbors[k].polygon),
                          std::tie(a.neighbors[k].vertex, a.neighbors[k].edge, a.neighbors[k].polygon));
        }
    }
}

TEST(MeshLink, WhatIsNotPlainIsLeftToOneByOne)
{
    const std::vector<VN_Vector> positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The last three meshes have a polygon of two corners, one that repeats a corner, and one with
    // vertex 7 where there are only four vertices.
    for (const std::vector<std::vector<int>> &polygons :
         {std::vector<std::vector<int>>{{0, 1, 2}, {0, 1, 3}}, // both use the edge in the same direction
          {{0, 1}},
          {{0, 1, 1, 2}},
          {{0, 1, 7}}}) {
        MeshPtr mesh = makeMesh(positions, polygons);
        // A refusal leaves no edges and no neighbours behind, so that the polygons can still be
        // inserted one by one from the start.
        EXPECT_FALSE(vn_meshLinkAll(mesh.get()));
        EXPECT_EQ(nullptr, mesh->edges);
        EXPECT_EQ(0, mesh->vertices[0].nbNeighbors);
    }
}

TEST(MeshLink, ATriangleNumbersItsEdgesFromTheLastCorner)
{
    MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    EXPECT_EQ(VN_meshUpdateNodes(mesh.get(), VN_COMPUTE_CORNER_NORMALS), 1);

    ASSERT_EQ(mesh->nbEdges, 3);
    // Edge 1 runs from vertex 1 to 2, edge 2 from 2 to 0 and edge 3 from 0 to 1. A corner holds
    // the edge that begins at it, hence 3, 1, 2.
    const int ends[3][2] = {{1, 2}, {2, 0}, {0, 1}}, corners[3] = {3, 1, 2};
    for (int i = 0; i < 3; ++i) {
        const VN_Edge &edge = vn_meshEdge(mesh.get(), i + 1);
        EXPECT_EQ(edge.vertex1, ends[i][0]);
        EXPECT_EQ(edge.vertex2, ends[i][1]);
        EXPECT_EQ(edge.polygon1, 0);
        EXPECT_EQ(edge.polygon2, -1);
        EXPECT_EQ(edge.flags & VN_EDGE_BORDER, VN_EDGE_BORDER);
        EXPECT_EQ(mesh->polygons[0].nodes[i].edge, corners[i]);
    }
    // Vertex 0 reaches vertex 1 along edge 3 and vertex 2 against edge 2, hence -2. Polygon 0 lies
    // between the two entries; the -1 after the second one marks the end of an open fan.
    const VN_VertexNeighbor *fan = mesh->vertices[0].neighbors;
    ASSERT_EQ(mesh->vertices[0].nbNeighbors, 2);
    EXPECT_TRUE(fan[0].vertex == 1 && fan[0].edge == 3 && fan[0].polygon == 0);
    EXPECT_TRUE(fan[1].vertex == 2 && fan[1].edge == -2 && fan[1].polygon == -1);
}

TEST(MeshLink, WhateverTheOrderOfThePolygonsTheFansClose)
{
    // A closed fan of eight triangles round vertex 8, linked in different orders, which leave different gaps on the
    // way.
    std::vector<VN_Vector> positions;
    for (int i = 0; i < 8; ++i)
        positions.push_back({std::cos(float(i)), std::sin(float(i)), 0});
    positions.push_back({0, 0, 0});

    // Odd steps visit all eight corners. Step 1 adds neighbours in turn, whereas step 3 goes 0, 3,
    // 6, 1, 4, 7, 2, 5 and leaves separate pieces of the fan that have to be joined later.
    for (const int step : {1, 3, 5, 7})
        for (int start = 0; start < 8; ++start) {
            std::vector<std::vector<int>> polygons;
            for (int i = 0; i < 8; ++i) {
                const int corner = (start + i * step) % 8;
                polygons.push_back({8, corner, (corner + 1) % 8});
            }
            MeshPtr mesh = makeMesh(positions, polygons);
            EXPECT_EQ(VN_meshUpdateNodes(mesh.get(), VN_COMPUTE_CORNER_NORMALS), 1);
            EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
            EXPECT_EQ(mesh->nbEdges, 16);
        }
}

TEST(MeshLink, APolygonThatRunsATakenEdgeIsRefusedAndHarmless)
{
    const std::vector<VN_Vector> positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1},
                                              {1, 1, 1}, {2, 1, 1}, {1, 2, 1}};
    const std::vector<std::vector<std::vector<int>>> damaged = {
        {{0, 1, 2}, {0, 1, 3}},           // both use the edge in the same direction
        {{0, 1, 2}, {0, 1, 99}},          // no such vertex
        {{0, 1, 2}, {3, -5, 1}},          // there is no such vertex
        {{0, 1, 2}, {3}, {}, {1, -1, 2}}, // too few corners for a polygon
        {{0, 2, 1},
         {0, 3, 2},
         {0, 1, 3},
         {1, 2, 3},
         {0, 4, 5},
         {0, 5, 6},
         {0, 6, 4},
         {4, 6, 5}}, // two closed fans share a vertex
    };
    for (const auto &polygons : damaged) {
        MeshPtr mesh = makeMesh(positions, polygons);
        EXPECT_EQ(VN_meshUpdateNodes(mesh.get(), VN_COMPUTE_CORNER_NORMALS), 0);
        // The polygons that could be linked stay linked, so there are edges in spite of the
        // refusal.
        EXPECT_NE(mesh->nbEdges, 0);

        // Functions that draw or measure meshes must accept them.
        MeshPtr copy(VN_meshCopy(mesh.get()));
        VN_Vector centre;
        float volume, surface;
        // The results are not compared: the calls only have to come back from a mesh with unlinked
        // polygons.
        VN_meshCentroid(copy.get(), &centre);
        VN_meshComputesVolumeSurface(copy.get(), &volume, &surface);
        VN_meshPlanar(copy.get());
        EXPECT_EQ(VN_validMesh(copy.get(), /*verbose=*/0), 0);
    }
}

TEST(MeshLink, TwoCornersMakeALineThatBearsEverything)
{
    // The second polygon is a line back along an edge of the first; the third repeats a corner.
    // Neither has an area from which a normal could be computed.
    MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}, {1, 0}, {0, 0, 1}});
    VN_meshUpdate(mesh.get());
    EXPECT_EQ(length(mesh->polygons[1].normal), 0);
}

// ---- Normals and hard edges

TEST(MeshNormals, ACubeIsHardUntilItsCreaseAngleAllowsIt)
{
    MeshPtr mesh = makeBox({1, 1, 1});
    VN_meshUpdate(mesh.get());
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    ASSERT_EQ(mesh->nbEdges, 12);

    const auto hardEdges = [&] {
        int count = 0;
        for (int e = 1; e <= 12; ++e)
            count += (vn_meshEdge(mesh.get(), e).flags & VN_EDGE_HARD) != 0;
        return count;
    };
    EXPECT_EQ(hardEdges(), 12);
    for (int i = 0; i < 6; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(length(mesh->polygons[i].nodes[k].normal - mesh->polygons[i].normal), 0);

    // An edge that the user has made hard stays hard.
    mesh->creaseCos = -0.17f;
    // The normals of neighbouring sides have the cosine 0, which is above -0.17, so no edge but
    // the marked one is hard.
    vn_meshEdge(mesh.get(), 5).flags |= VN_EDGE_HARD_BY_HAND;
    VN_meshComputeHardEdge(mesh.get(), VN_MESH_ALL);
    EXPECT_EQ(hardEdges(), 1);

    // Clearing the flags makes the last hard edge smooth, with no need to compute the hard edges
    // again. All three normals at a vertex now count, which gives a diagonal with components of 1
    // / sqrt(3).
    vn_meshEdge(mesh.get(), 5).flags = 0;
    VN_meshComputesVertexNormal(mesh.get(), VN_MESH_ALL);
    const float fraction = 1 / std::sqrt(3.0f);
    for (int i = 0; i < 6; ++i)
        for (int k = 0; k < 4; ++k) {
            const VN_Node &corner = mesh->polygons[i].nodes[k];
            const VN_Vector outwards =
                (mesh->vertices[corner.vertex].position - VN_Vector{0.5f, 0.5f, 0.5f}) * 2;
            EXPECT_LT(length(corner.normal - outwards * fraction), 1e-6f);
        }
}

TEST(MeshNormals, HardEdgesCutAFanIntoSectors)
{
    // A ridge along y, with two squares on each side. The squares round vertex 4, in the middle, form two sectors.
    MeshPtr mesh = makeGrid(2, 2);
    // The slopes get the normals {-3, 0, 1} and {3, 0, 1}, divided by sqrt(10). Their cosine is
    // -0.8, so the ridge is hard, while two squares on the same side lie in one plane and join
    // smoothly.
    for (int i = 0; i < mesh->nbVertices; ++i)
        if (mesh->vertices[i].position.x != 1)
            mesh->vertices[i].position.z = -3;
    VN_meshUpdate(mesh.get());

    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_LT(length(mesh->polygons[i].nodes[k].normal - mesh->polygons[i].normal), 1e-6f);

    // Only marked vertices are computed. Polygons whose own normal is outdated keep the normals of their corners.
    mesh->creaseCos = -1;
    VN_meshComputeHardEdge(mesh.get(), VN_MESH_ALL);
    mesh->vertices[4].flags |= VN_VERTEX_MARKED;
    mesh->polygons[0].flags |= VN_POLYGON_CHANGED;
    VN_meshComputesVertexNormal(mesh.get(), VN_MESH_MARKED);
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k) {
            const VN_Node &corner = mesh->polygons[i].nodes[k];
            // The x parts of the two slopes cancel and leave the z axis. Polygon 0 still counts in
            // that sum, or the right side would prevail; only its own corner is not written.
            const bool changed = corner.vertex == 4 && i != 0;
            EXPECT_LT(length(corner.normal - (changed ? VN_zAxis : mesh->polygons[i].normal)), 1e-6f);
        }
}

TEST(MeshNormals, AHoleAndCollinearCorners)
{
    MeshPtr mesh = makeMesh(
        {{0, 0, 5}, {3, 0, 5}, {3, 3, 5}, {0, 3, 5}, {1, 1, 5}, {1, 2, 5}, {2, 2, 5}, {2, 1, 5}, {6, 0, 5}},
        {{0, 1, 2, 3, -1, 4, 5, 6, 7}, {1, 0, 8}});
    VN_meshUpdate(mesh.get());
    EXPECT_EQ(length(mesh->polygons[0].normal - VN_zAxis), 0);
    // The corners at x = 3, 0 and 6 lie on one line, so there is no plane; the mesh counts as
    // valid all the same.
    EXPECT_EQ(length(mesh->polygons[1].normal), 0);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
}

// ---- Wire display

// Counts how often each edge is drawn
static std::multiset<std::pair<int, int>> drawnEdges(const VN_Mesh *mesh)
{
    std::multiset<std::pair<int, int>> edges;
    // The indices form strips with -1 between them, and two vertices in a row draw an edge. The
    // pair is sorted, so that an edge drawn in either direction counts as the same.
    for (int i = 1; i < mesh->nbDisplayIndices; ++i) {
        const int from = mesh->displayIndices[i - 1], to = mesh->displayIndices[i];
        if (from != -1 && to != -1)
            edges.insert(std::minmax(from, to));
    }
    return edges;
}

TEST(MeshDisplay, EveryEdgeIsDrawnOnceOrEveryVertexIsReached)
{
    MeshPtr mesh = makeGrid(7, 5);
    VN_meshUpdate(mesh.get());
    VN_meshOptimizeDisplay(mesh.get());
    const auto all = drawnEdges(mesh.get());
    EXPECT_EQ(int(all.size()), mesh->nbEdges);
    EXPECT_EQ(std::set(all.begin(), all.end()).size(), all.size());

    mesh->flags |= VN_MESH_SPARSE_WIRE;
    VN_meshOptimizeDisplay(mesh.get());
    std::set<int> reached;
    const auto some = drawnEdges(mesh.get());
    for (const auto &[from, to] : some)
        reached.insert({from, to});
    EXPECT_EQ(int(reached.size()), mesh->nbVertices);
    // The grid has 48 vertices and 82 edges; the sparse display has to reach all the vertices with
    // fewer than 54 edges.
    EXPECT_LT(some.size(), all.size() * 2 / 3);

    MeshPtr empty(VN_meshAllocate());
    VN_meshUpdate(empty.get());
    EXPECT_EQ(empty->nbDisplayIndices, 0);
}
