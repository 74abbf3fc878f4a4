/*
 * Checks the functions that build ready-made meshes: a cube, round solids, the Platonic solids and
 * flat grids. The tests compare counts, extents, volumes and normals with values known from
 * geometry. Meshes go into a MeshPtr, which disposes of them, except for the cube, which is
 * disposed of by hand. The last test lowers the global VN_nbPolMax while it builds and then puts
 * it back, since the whole process shares it.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <limits>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

TEST(Primitive, ACubeLiesBetweenItsCornersAndLooksOutwards)
{
    // The arguments are two opposite corners, not a size and a place. The sides are 4, 2 and 1,
    // which gives the volume 8 and the surface 2 * (8 + 4 + 2) = 28.
    VN_Mesh *mesh = VN_meshCube({3, 2, 1}, {-1, 0, 0});
    ASSERT_NE(mesh, nullptr);
    EXPECT_EQ(mesh->nbEdges, 12);

    float volume = 0, surface = 0;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    EXPECT_FLOAT_EQ(volume, 8);
    EXPECT_FLOAT_EQ(surface, 28);
    for (int i = 0; i < 6; ++i) {
        const VN_Polygon &side = mesh->polygons[i];
        // The middle of the cube is (1, 1, 0.5). One corner of a face is enough, because an
        // outward normal has the same positive dot product with the way from the middle to each
        // point of its face.
        const VN_Vector fromMiddle = mesh->vertices[side.nodes[0].vertex].position - VN_Vector{1, 1, 0.5f};
        EXPECT_GT(dot(side.normal, fromMiddle), 0) << i;
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(side.nodes[k].color, VN_CORNER_GREY) << i;
    }
    VN_meshDispose(&mesh);
}

TEST(Primitive, EachSolidIsClosedLooksOutwardsAndHasItsSize)
{
    // The counts follow from the steps: a sphere of 10 bands and 20 meridians has 2 poles and 9
    // rings of 20 vertices, 182 in all, and 10 * 20 = 200 polygons. Coarse solids have volumes
    // that can be worked out by hand: a cone over a square of radius 2 has a base of 8, so with
    // height 3 it holds 8 * 3 / 3 = 8. A radius of -1 is expected to give the same size as 1.
    const struct {
        const char *name;
        VN_Mesh *mesh;
        int vertices, edges, polygons;
        float volume, bottom, top;
    } solids[] = {
        {"smallest sphere", VN_meshSphere(2, 2, 4), 6, 12, 8, 32 / 3.0f, -2, 2},
        {"sphere", VN_meshSphere(1, 10, 20), 182, 380, 200, 4.01940f, -1, 1},
        {"smallest cone", VN_meshCone(3, 2, 4, 1, 1), 6, 12, 8, 8, -1, 2},
        {"cone", VN_meshCone(3, 2, 4, 2, 3), 18, 36, 20, 8, -1, 2},
        {"smallest cylinder", VN_meshCylinder(3, 2, 4, 1, 1), 10, 20, 12, 24, -1.5f, 1.5f},
        {"cylinder", VN_meshCylinder(3, 2, 4, 2, 3), 26, 52, 28, 24, -1.5f, 1.5f},
        {"torus", VN_meshTorus(1, 3, 4, 4), 16, 32, 16, 24, -1, 1},
        {"tetrahedron", VN_meshTetrahedron(-1), 4, 6, 4, 0.5132f, -1 / 3.0f, 1},
        {"octahedron", VN_meshOctahedron(-1), 6, 12, 8, 4 / 3.0f, -1, 1},
        {"icosahedron", VN_meshIcosahedron(-1), 12, 30, 20, 2.53615f, -1, 1},
        {"dodecahedron", VN_meshDodecahedron(1), 20, 30, 12, 2.78516f, -0.794654f, 0.794654f},
    };
    for (const auto &solid : solids) {
        SCOPED_TRACE(solid.name);
        const MeshPtr mesh(solid.mesh);
        ASSERT_NE(mesh, nullptr);
        EXPECT_EQ(VN_validMesh(mesh.get(), /*verbose=*/1), 1);
        if (std::string(solid.name).ends_with("sphere")) {
            EXPECT_FALSE(mesh->flags & VN_MESH_CREASED) << "it is smooth, however coarse";
        }
        EXPECT_EQ(mesh->nbVertices, solid.vertices);
        EXPECT_EQ(mesh->nbEdges, solid.edges);
        EXPECT_EQ(mesh->nbPolygons, solid.polygons);
        // Edges are numbered from 1. The solid is closed if each edge has a polygon on both sides.
        for (int i = 1; i <= mesh->nbEdges; ++i)
            EXPECT_TRUE(vn_meshEdge(mesh.get(), i).polygon1 >= 0 && vn_meshEdge(mesh.get(), i).polygon2 >= 0)
                << i;

        // bottom and top can start at 0 because each of these solids reaches below and above y =
        // 0.
        float volume = 0, surface = 0, bottom = 0, top = 0;
        VN_meshComputesVolumeSurface(mesh.get(), &volume, &surface);
        EXPECT_NEAR(volume, solid.volume, 1e-4f * solid.volume);
        for (int i = 0; i < mesh->nbVertices; ++i) {
            bottom = std::min(bottom, mesh->vertices[i].position.y);
            top = std::max(top, mesh->vertices[i].position.y);
        }
        EXPECT_NEAR(bottom, solid.bottom, 1e-4f);
        EXPECT_NEAR(top, solid.top, 1e-4f);
    }
}

TEST(Primitive, ThePlatonicSolidsKeepSharpEdges)
{
    // The four builders share one signature, so one loop can call them all. Their argument is the
    // distance of the vertices from the origin.
    for (const auto make : {VN_meshTetrahedron, VN_meshOctahedron, VN_meshIcosahedron, VN_meshDodecahedron}) {
        const MeshPtr mesh(make(3));
        for (int i = 1; i <= mesh->nbEdges; ++i)
            EXPECT_TRUE(vn_meshEdge(mesh.get(), i).flags & VN_EDGE_HARD)
                << mesh->nbPolygons << " faces, edge " << i;
        for (int i = 0; i < mesh->nbVertices; ++i)
            EXPECT_NEAR(length(mesh->vertices[i].position), 3, 1e-4f)
                << mesh->nbPolygons << " faces, vertex " << i;
    }
}

TEST(Primitive, AGridLiesFlatRoundTheOriginAndLooksUp)
{
    // Two cells of width 1 by three of depth 2 need 3 * 4 = 12 vertices and span 2 by 6, half of
    // it on each side of the origin.
    const MeshPtr grid(VN_meshGrid(2, 3, 1, 2));
    ASSERT_NE(grid, nullptr);
    EXPECT_EQ(VN_validMesh(grid.get(), /*verbose=*/1), 1);
    EXPECT_EQ(grid->nbVertices, 12);
    EXPECT_EQ(grid->nbPolygons, 6);
    EXPECT_EQ(length(grid->vertices[0].position - VN_Vector{-1, 0, -3}), 0);
    EXPECT_EQ(length(grid->vertices[11].position - VN_Vector{1, 0, 3}), 0);
    for (int i = 0; i < 6; ++i)
        EXPECT_FLOAT_EQ(grid->polygons[i].normal.y, 1);

    // Without columns there is still one line of 1 * 4 vertices: a mesh without polygons, not a
    // failure.
    const MeshPtr line(VN_meshGrid(0, 3, 1, 1));
    ASSERT_NE(line, nullptr);
    EXPECT_EQ(line->nbVertices, 4);
    EXPECT_EQ(line->nbPolygons, 0);
}

TEST(Primitive, TooManyPolygonsAndTooFewStepsGiveNothing)
{
    constexpr int huge = std::numeric_limits<int>::max();
    const int32_t before = VN_nbPolMax;
    VN_nbPolMax = 12;
    // The meshes are built here, under the limit of 12. A cone of 3 * (2 + 2) polygons just fits,
    // one of 3 * (2 + 3) does not. The grid of -2 by -3 has a positive product, 6, so its signs
    // have to be checked as well. The endless row has no polygons, but its number of vertices
    // would overflow an int.
    const struct {
        const char *name;
        VN_Mesh *mesh;
        bool built;
    } cases[] = {
        {"sphere at the limit", VN_meshSphere(1, 3, 4), true},
        {"sphere beyond", VN_meshSphere(1, 2, 7), false},
        {"one band", VN_meshSphere(1, 1, 4), false},
        {"two meridians", VN_meshSphere(1, 4, 2), false},
        {"cone at the limit", VN_meshCone(1, 1, 3, 2, 2), true},
        {"cone beyond", VN_meshCone(1, 1, 3, 2, 3), false},
        {"cone without base", VN_meshCone(1, 1, 3, 0, 2), false},
        {"cylinder at the limit", VN_meshCylinder(1, 1, 3, 1, 2), true},
        {"cylinder beyond", VN_meshCylinder(1, 1, 3, 2, 1), false},
        {"cylinder whose count passes 64 bits", VN_meshCylinder(1, 1, huge, huge, huge), false},
        {"torus at the limit", VN_meshTorus(1, 2, 3, 4), true},
        {"torus beyond", VN_meshTorus(1, 2, 4, 4), false},
        {"torus of two sections", VN_meshTorus(1, 2, 4, 2), false},
        {"grid at the limit", VN_meshGrid(12, 1, 1, 1), true},
        {"grid beyond", VN_meshGrid(13, 1, 1, 1), false},
        {"grid below 0", VN_meshGrid(-2, -3, 1, 1), false},
        {"endless row without cells", VN_meshGrid(0, huge, 1, 1), false},
    };
    VN_nbPolMax = before;
    // The temporary MeshPtr disposes of each mesh at once, even of one that was built against
    // expectation.
    for (const auto &[name, mesh, built] : cases)
        EXPECT_EQ(MeshPtr(mesh) != nullptr, built) << name;
}
