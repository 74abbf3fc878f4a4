/*
 * Measures, moves, thins out and groups meshes whose results can be worked out by hand. A typical
 * test builds a small mesh, lets VN_meshUpdate link it and compute its normals and lists, changes
 * one thing, and then asks VN_validMesh or a full recomputation whether links and normals still
 * agree. Polygons are lists of vertex numbers in which -1 begins a hole. Deletion also reports the
 * new numbers through two global tables, which IndexTables sets up.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>
#include <string.h>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/point_numbers.h"
#include "core/geometry/primitive.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

// ---- Whole meshes

TEST(MeshMeasure, ABoxAndASquareWithAHole)
{
    MeshPtr cube = makeBox();
    for (int i = 0; i < 8; ++i)
        cube->vertices[i].position += {10, 20, 30};
    VN_meshUpdate(cube.get());

    float volume, surface;
    VN_meshComputesVolumeSurface(cube.get(), &volume, &surface);
    // The sides are 1, 2 and 3, so the volume is 6 and the surface 22. The shift by {10, 20, 30}
    // must not show in either; the centre moves with it from {0.5, 1, 1.5}.
    EXPECT_NEAR(volume, 1 * 2 * 3, 1e-3);
    EXPECT_NEAR(surface, 2 * (2 + 3 + 6), 1e-5);
    VN_Vector centre;
    VN_meshCentroid(cube.get(), &centre);
    EXPECT_LT(length(centre - VN_Vector{10.5f, 21, 31.5f}), 1e-4f);
    EXPECT_EQ(VN_meshNbTriangles(cube.get()), 12);
    EXPECT_EQ(VN_meshPlanar(cube.get()), 1);
    cube->vertices[0].position.x -= 0.1f;
    EXPECT_EQ(VN_meshPlanar(cube.get()), 0);

    MeshPtr ball(VN_meshSphere(1, 24, 24)); // consists of triangles and quadrilaterals
    const VN_Vector middle = {30, 100, -20};
    for (int i = 0; i < ball->nbVertices; ++i)
        ball->vertices[i].position += middle;
    VN_meshCentroid(ball.get(), &centre);
    EXPECT_LT(length(centre - middle), 1e-3f);

    MeshPtr die(VN_meshCube({0.02f, 0.02f, 0.02f}, {})); // in metres
    VN_meshCentroid(die.get(), &centre);
    EXPECT_LT(length(centre - VN_Vector{0.01f, 0.01f, 0.01f}), 1e-5f);

    MeshPtr sheet(VN_meshCube({3, 3, 0.0001f}, {}));
    for (int i = 0; i < sheet->nbVertices; ++i)
        sheet->vertices[i].position += {200, 200, 0};
    VN_meshCentroid(sheet.get(), &centre);
    EXPECT_LT(length(centre - VN_Vector{201.5f, 201.5f, 0.00005f}), 1e-3f) << "thin and far from the origin";

    const VN_Vector along = {0.7f, 0.1f, 0.3f}, across = {0.2f, -0.9f, 0.4f};
    // All four corners are combinations of along and across, so the polygon lies in a plane
    // through the origin and has no volume. The centroid must then come out as the origin, not as
    // the quotient of two rounding errors.
    MeshPtr leaf = makeMesh({along * 0.3f, along * 3.1f + across, along * 5.7f, along * 1.9f - across * 1.3f},
                            {{0, 1, 2, 3}});
    VN_meshCentroid(leaf.get(), &centre);
    EXPECT_LT(length(centre), 1e-3f) << "its volume is only rounding";

    // A square of side 3 with a hole of side 1 has a surface of 9 - 1 = 8. Eight corners and one
    // hole give 8 + 2 - 2 = 8 triangles.
    MeshPtr frame =
        makeMesh({{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}, {1, 1, 0}, {1, 2, 0}, {2, 2, 0}, {2, 1, 0}},
                 {{0, 1, 2, 3, -1, 4, 5, 6, 7}});
    VN_meshUpdate(frame.get());
    VN_meshComputesVolumeSurface(frame.get(), &volume, &surface);
    EXPECT_NEAR(surface, 8, 1e-5);
    EXPECT_EQ(VN_meshNbTriangles(frame.get()), 8);
}

TEST(MeshMeasure, ACentroidGoesByAreaWhereverThePolygonLies)
{
    const VN_Vector far = {3000, -2000, 1000};
    std::vector<VN_Vector> shape = {{0, 0, 0}, {2, 0, 0}, {2, 0, 1}, {1, 0, 1}, {1, 0, 2}, {0, 0, 2}};
    for (VN_Vector &p : shape)
        p += far;
    MeshPtr mesh = makeMesh(shape, {{0, 1, 2, 3, 4, 5}});
    VN_meshUpdate(mesh.get());

    VN_Vector centre;
    EXPECT_EQ(VN_meshPolygonCentroid(mesh.get(), 0, &centre), 1);
    // The L consists of a 2 x 1 and a 1 x 1 rectangle, so its centre by area is (2 * 1 + 1 * 0.5)
    // / 3 = 5/6 in x, and likewise in z. The mean of the six corners would be 1.
    EXPECT_LT(length(centre - far - VN_Vector{5 / 6.0f, 0, 5 / 6.0f}), 1e-3f);

    mesh->polygons[0].normal = {0, 0, 0}; // without a plane, the centroid is the mean of the corners
    VN_meshPolygonCentroid(mesh.get(), 0, &centre);
    EXPECT_LT(length(centre - far - VN_Vector{1, 0, 1}), 1e-3f);
    EXPECT_EQ(VN_meshPolygonCentroid(mesh.get(), 1, &centre), 0);
}

// The short side between wide corners is used up first.
TEST(MeshMeasure, ABevelGoesAsFarWhereverThePolygonBegins)
{
    for (int first = 0; first < 4; ++first) {
        MeshPtr mesh = makeMesh({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 1, 0}},
                                {{first, (first + 1) % 4, (first + 2) % 4, (first + 3) % 4}});
        VN_meshUpdate(mesh.get());
        // At an inset d, the side of length 1 loses d at the right angle and d * (sqrt(5) - 1) / 2
        // at the corner {0, 1, 0}. It is used up when both add up to 1, at about 0.618.
        EXPECT_NEAR(vn_bevelLimit(mesh.get(), /*taggedOnly=*/false), 2 / (1 + std::sqrt(5)), 1e-6) << first;
    }
}

TEST(MeshTransform, AMirroredCubeIsRightOnceItsPolygonsAreTurned)
{
    MeshPtr mesh = makeBox();
    VN_meshUpdate(mesh.get());
    mesh->polygons[0].nodes[0].normal *= 3;

    const VN_Vector factors = {-2, 1, 1};
    float matrix[4][4], normals[4][4];
    VN_matrixScaling(&factors, matrix);
    VN_matrixTransposeInverse(matrix, normals);
    VN_meshTransform(mesh.get(), matrix, normals);
    EXPECT_NEAR(length(mesh->polygons[0].nodes[0].normal), 3, 1e-5);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1); // normals follow the mirrored polygons

    // Mirroring has turned the polygons inside out. Turned back, they face outwards, and the
    // volume is positive: 6 times the factor 2.
    vn_meshInverse(mesh.get());
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    float volume, surface;
    VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
    EXPECT_NEAR(volume, 2 * 6, 1e-5);

    // Inverting the mesh twice restores it exactly.
    MeshPtr copy(VN_meshCopy(mesh.get()));
    vn_meshInverse(mesh.get());
    vn_meshInverse(mesh.get());
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(
            memcmp(mesh->vertices[i].neighbors, copy->vertices[i].neighbors, 3 * sizeof(VN_VertexNeighbor)),
            0);
    EXPECT_EQ(memcmp(mesh->edges[0], copy->edges[0], 13 * sizeof(VN_Edge)), 0);
}

// ---- Moves

TEST(MeshMove, AMoveLeavesTheNormalsThatAFullUpdateWouldGive)
{
    MeshPtr mesh = makeGrid(6, 6);
    VN_meshUpdate(mesh.get());
    EXPECT_EQ(VN_meshMoveVertex(mesh.get(), 49, &VN_origin), 0);

    const VN_Vector up = {3, 3, 2};
    EXPECT_EQ(VN_meshMoveVertex(mesh.get(), 24, &up), 1);
    mesh->vertices[8].flags = mesh->vertices[9].flags = VN_VERTEX_TAGGED;
    float matrix[4][4];
    const VN_Vector shift = {0, 0, -1.5f};
    VN_matrixTranslation(&shift, matrix);
    VN_meshTransformSelectedVertices(mesh.get(), nullptr, /*absolute=*/0, matrix);
    EXPECT_EQ(mesh->vertices[8].position.z, -1.5f);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);

    MeshPtr full(VN_meshCopy(mesh.get()));
    // The order matters: hard edges follow from the polygon normals, and the corner normals from
    // both.
    VN_meshComputesPolygonNormal(full.get(), VN_MESH_ALL);
    VN_meshComputeHardEdge(full.get(), VN_MESH_ALL);
    VN_meshComputesVertexNormal(full.get(), VN_MESH_ALL);
    for (int e = 1; e <= full->nbEdges; ++e)
        EXPECT_EQ(vn_meshEdge(full.get(), e).flags & (VN_EDGE_HARD | VN_EDGE_BORDER),
                  vn_meshEdge(mesh.get(), e).flags & (VN_EDGE_HARD | VN_EDGE_BORDER));
    for (int i = 0; i < full->nbPolygons; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(length(full->polygons[i].nodes[k].normal - mesh->polygons[i].nodes[k].normal), 0);

    MeshPtr flat = makeGrid(6, 6);
    VN_meshTransferVertices(mesh.get(), flat.get());
    EXPECT_EQ(flat->vertices[24].position.z, 2);
    EXPECT_EQ(flat->polygons[14].nodes[2].normal.x, mesh->polygons[14].nodes[2].normal.x);
}

// ---- Removal

struct IndexTables {
    // New numbers of the vertices and polygons after a deletion, -1 for those that are gone.
    // VN_gblIndex and VN_gblIndex2 point into these vectors, which must therefore outlive the
    // deletion.
    std::vector<int32_t> points, polygons;
    explicit IndexTables(const VN_Mesh *mesh)
        : points(size_t(mesh->nbVertices)), polygons(size_t(mesh->nbPolygons))
    {
        for (size_t i = 0; i < polygons.size(); ++i)
            polygons[i] = int(i);
        VN_gblIndex = points.data();
        VN_gblIndex2 = polygons.data();
    }
    // The vectors die with this object, so the globals must not keep pointing to them.
    ~IndexTables() { VN_gblIndex = VN_gblIndex2 = nullptr; }
};

TEST(MeshRemove, TheLastPolygonsMoveIntoTheGaps)
{
    MeshPtr mesh = makeGrid(5, 1);
    VN_meshUpdate(mesh.get());
    IndexTables tables(mesh.get());
    EXPECT_EQ(VN_meshDeletePolygonSelected(mesh.get(), /*byTag=*/0), 0);

    mesh->polygons[1].flags = mesh->polygons[4].flags = VN_POLYGON_SELECTED;
    EXPECT_EQ(VN_meshDeletePolygonSelected(mesh.get(), /*byTag=*/0), 1);
    // Polygons 1 and 4 go, and polygon 3, the last one left, takes place 1. The vertices close up
    // in order instead: 5 and 11 belonged to polygon 4 alone, so 6 becomes 5 and 10 becomes 9.
    EXPECT_EQ(tables.polygons, (std::vector<int32_t>{0, -1, 2, 1, -1}));
    EXPECT_EQ(tables.points, (std::vector<int32_t>{0, 1, 2, 3, 4, -1, 5, 6, 7, 8, 9, -1}));
    EXPECT_EQ(mesh->nbPolygons, 3);
    EXPECT_EQ(mesh->nbEdges, 11);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
}

TEST(MeshRemove, WhateverGoesTheRestStaysLinked)
{
    std::mt19937 random(3);
    MeshPtr mesh = makeGrid(40, 40); // large enough for pages of edges to be freed on the way
    VN_meshUpdate(mesh.get());
    while (mesh->nbPolygons) {
        // About a third goes each time. Below five polygons all are selected, so the loop ends.
        for (int i = 0; i < mesh->nbPolygons; ++i)
            mesh->polygons[i].flags = random() % 3 == 0 || mesh->nbPolygons < 5;
        VN_meshDeletePolygonSelected(mesh.get(), /*byTag=*/0);
        ASSERT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
    }
    EXPECT_EQ(mesh->nbEdges, 0);
    EXPECT_EQ(mesh->nbVertices, 0);
}

TEST(MeshRemove, APolygonThatCouldNotBeLinkedGoesToo)
{
    MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 1, 2}, {0, 1, 3}});
    VN_meshUpdate(mesh.get());
    mesh->polygons[1].flags = VN_POLYGON_SELECTED;
    EXPECT_EQ(VN_meshDeletePolygonSelected(mesh.get(), /*byTag=*/0), 1);
    EXPECT_EQ(mesh->nbPolygons, 1);
    EXPECT_EQ(mesh->nbVertices, 3);
    EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
}

TEST(MeshRemove, ByTagOnlyPolygonsWithAllVerticesGo)
{
    MeshPtr mesh = makeGrid(3, 1);
    VN_meshUpdate(mesh.get());
    // Polygon 1 has the vertices 1, 2, 5 and 6. Three of them are tagged, which is not enough, so
    // only polygon 0 goes.
    for (const int i : {0, 1, 4, 5, 2})
        mesh->vertices[i].flags = VN_VERTEX_TAGGED;
    EXPECT_EQ(VN_meshDeletePolygonSelected(mesh.get(), /*byTag=*/1), 1);
    EXPECT_EQ(mesh->nbPolygons, 2);

    // A vertex without polygons is removed
    MeshPtr lone = makeMesh({{9, 9, 9}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{1, 2, 3}});
    VN_meshUpdate(lone.get());
    vn_meshCompressVerticesArray(lone.get(), /*vertex=*/0);
    EXPECT_EQ(lone->nbVertices, 3);
    // The last vertex, {0, 1, 0}, has moved into the gap at 0, and the polygon has to refer to it
    // by its new number.
    EXPECT_EQ(lone->vertices[0].position.y, 1);
    EXPECT_EQ(VN_validMesh(lone.get(), /*verbose=*/1), 1);
}

// ---- Selected polygons

TEST(MeshLists, GroupsOfTheSelectionShareAFrame)
{
    MeshPtr mesh = makeGrid(8, 1);
    for (const int i : {2, 3, 7})
        mesh->polygons[i].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(mesh.get());

    const __VN_MeshListNode *node = mesh->polygonList;
    // The list runs from the last selected polygon to the first. Polygons 2 and 3 touch, so they
    // share the middle of their span from 2 to 4, x = 3; polygon 7 stands alone, with its middle
    // at 7.5. Row 3 of a frame is its origin and row 1 its normal.
    for (const int i : {7, 3, 2}) {
        ASSERT_TRUE(node);
        EXPECT_EQ(node->data, &mesh->polygons[i]);
        EXPECT_NEAR(node->frame[3][0], i == 7 ? 7.5f : 3, 1e-5);
        EXPECT_EQ(node->frame[1][2], 1);
        node = node->next;
    }
    EXPECT_FALSE(node);
    EXPECT_EQ(VN_meshCntList(&mesh->vertexList), 10);
    EXPECT_EQ(VN_meshCntList(&VN_meshFindList(&mesh->vertexList, &mesh->vertices[3])->vertexPolygons), 2);

    // A frame that a tool has moved is kept in copies, but not when the lists are made anew.
    mesh->polygonList->frame[3][0] = 100;
    MeshPtr copy(VN_meshCopy(mesh.get()));
    EXPECT_EQ(copy->polygonList->frame[3][0], 100);
    // Source and target are the same mesh, so the moved frame must be read before the old lists
    // go.
    VN_meshCopyPolygonLists(mesh.get(), mesh.get());
    EXPECT_EQ(mesh->polygonList->frame[3][0], 100);
    VN_meshUpdatePolygonLists(mesh.get());
    EXPECT_NEAR(mesh->polygonList->frame[3][0], 7.5f, 1e-5);
}

TEST(MeshLists, AWholeMeshIsOneGroupAndOppositeNormalsGiveTheWorldsAxes)
{
    // Two triangles back to back, and a separate one
    MeshPtr mesh = makeMesh({{0, 0, 0}, {0, 2, 0}, {-2, 0, 0}, {9, 0, 0}, {9, 1, 0}, {8, 0, 0}},
                            {{0, 1, 2}, {2, 1, 0}, {3, 4, 5}});
    mesh->polygons[0].flags = mesh->polygons[1].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(mesh.get());
    // The two normals cancel out and give no direction, so the axes are those of the identity
    // matrix. Row 3, the origin, is left out of the comparison.
    EXPECT_EQ(memcmp(mesh->polygonList->frame, VN_identite, 3 * sizeof(float[4])), 0);

    // With the whole mesh selected, the separate triangle belongs to the same group. Its normal is
    // the one that does not cancel, so there is a z direction again.
    mesh->polygons[2].flags = VN_POLYGON_SELECTED;
    VN_meshUpdatePolygonLists(mesh.get());
    for (const __VN_MeshListNode *node = mesh->polygonList; node; node = node->next) {
        EXPECT_EQ(node->frame[0][1], -1); // the direction from corner 1 to corner 0 of the first polygon
        EXPECT_EQ(node->frame[1][2], 1);
    }
}

// ---- Corners

TEST(MeshCorners, EachGivenNormalCounts)
{
    MeshPtr mesh = makeBox();
    VN_meshUpdate(mesh.get());
    // The changes pile up: with A and B for the two normals, the corners go through (A, own), (A,
    // A), (B, A) and (B, B). With the untouched mesh that makes five states, and no two may share
    // a digest.
    std::set<uint64_t> digests = {vn_givenNormalsDigest(mesh.get(), 0, 8)};
    for (const VN_Vector &normal : {VN_Vector{0.6f, 0.8f, 0}, {0.8f, 0.6f, 0}})
        for (const int polygon : {0, 3}) {
            mesh->polygons[polygon].nodes[1].normal = normal;
            digests.insert(vn_givenNormalsDigest(mesh.get(), 0, 8));
        }
    EXPECT_EQ(digests.size(), 5u);
}

TEST(MeshCorners, AVertexNormalIsTheMeanOfItsCorners)
{
    MeshPtr mesh = makeGrid(2, 1);
    VN_meshUpdate(mesh.get());
    mesh->polygons[0].nodes[1].normal = {1, 0, 0};
    EXPECT_EQ(length(VN_computeMeshVertexNormal(mesh.get(), 1) - VN_Vector{0.5f, 0, 0.5f}), 0);

    VN_removeFaceted(mesh.get());
    EXPECT_EQ(mesh->polygons[0].nodes[1].normal.z, 1);
}
