/*
 * Cuts meshes by planes and checks what is left through counts, the surface area and the validity
 * of the mesh. VN_meshClipPlanes keeps the part where a * x + b * y + c * z + d is at most 0 for
 * the given planes, and leaves the cut open, without a new face. VN_meshCutPlanes divides the
 * polygons along a grid of planes and keeps all the parts, so the area stays the same and a closed
 * mesh stays closed. Meshes built here are passed to VN_meshUpdate before they are measured or
 * cut.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/geometry/boolean.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

static float surfaceOf(VN_Mesh *mesh)
{
    // The volume is a second result of the call. It isn't used, since a clipped piece is open.
    float volume, surface;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    return surface;
}

TEST(PlaneCut, APieceOfACubeIsKept)
{
    // The cube reaches from 0 to 1. Half of it keeps one whole side and four halves, 1 + 4 * 0.5 =
    // 3, as the cut adds no side. A side that lies in the plane belongs to what is kept, from
    // whichever direction the plane looks.
    const struct {
        const char *what;
        std::vector<VN_PlaneCoef> planes;
        int polygons, vertices;
        float surface;
    } cases[] = {
        {"no plane", {}, 6, 8, 6},
        {"all of it behind", {{1, 0, 0, -2}}, 6, 8, 6},
        {"all of it in front", {{-1, 0, 0, 2}}, 0, 0, 0},
        {"half", {{1, 0, 0, -0.5}}, 5, 8, 3},
        {"coefficients of any size", {{40, 0, 0, -20}}, 5, 8, 3},
        {"one side lies in the plane", {{1, 0, 0, -1}}, 6, 8, 6},
        {"only that side is left", {{-1, 0, 0, 1}}, 1, 4, 1},
        {"through two edges", {{1, 1, 0, -1}}, 4, 6, 3},
        {"a quarter", {{1, 0, 0, -0.5}, {0, 1, 0, -0.5}}, 4, 8, 1.5f},
        {"what one leaves the other takes", {{1, 0, 0, -0.4}, {-1, 0, 0, 0.6}}, 0, 0, 0},
    };
    for (const auto &c : cases) {
        MeshPtr cube = makeBox({1, 1, 1});
        VN_meshUpdate(cube.get());
        const MeshPtr piece(VN_meshClipPlanes(cube.get(), int(c.planes.size()), c.planes.data()));
        // If nothing is left, the result is null and not a mesh without polygons.
        ASSERT_EQ(piece != nullptr, c.polygons > 0) << c.what;
        if (!piece)
            continue;
        EXPECT_EQ(piece->nbPolygons, c.polygons) << c.what;
        EXPECT_EQ(piece->nbVertices, c.vertices) << c.what;
        EXPECT_NEAR(surfaceOf(piece.get()), c.surface, 1e-5) << c.what;
        EXPECT_TRUE(VN_validMesh(piece.get(), /*verbose=*/1)) << c.what;
    }
}

TEST(PlaneCut, CornersTakeWhatTheyNeedAlong)
{
    MeshPtr sheet = makeGrid(/*columns=*/1, /*rows=*/1);
    for (int k = 0; k < 4; ++k) {
        VN_Node &corner = sheet->polygons[0].nodes[k];
        // Texture coordinates grow evenly with the position, so the same formula must hold at the
        // corners the cut creates.
        corner.u = 10 * sheet->vertices[corner.vertex].position.x;
        corner.v = 10 * sheet->vertices[corner.vertex].position.y;
        corner.color = corner.u > 0 ? 0xc8u : 0;
    }
    sheet->polygons[0].material = 3;
    VN_meshUpdate(sheet.get());
    const VN_PlaneCoef plane = {1, 0, 0, -0.25};
    const MeshPtr piece(VN_meshClipPlanes(sheet.get(), 1, &plane));
    ASSERT_TRUE(piece);
    EXPECT_EQ(piece->polygons[0].material, 3);
    for (int k = 0; k < 4; ++k) {
        const VN_Node &corner = piece->polygons[0].nodes[k];
        const VN_Vector position = piece->vertices[corner.vertex].position;
        EXPECT_NEAR(corner.u, 10 * position.x, 1e-5);
        EXPECT_NEAR(corner.v, 10 * position.y, 1e-5);
        // The colour goes from 0 at x = 0 to 0xc8 = 200 at x = 1, so the cut at 0.25 gives 50.
        EXPECT_EQ(corner.color, position.x > 0 ? 50u : 0);
        EXPECT_NEAR(corner.normal.z, 1, 1e-6);
    }
}

// A comb with a hole. Depending on its height, the plane cuts the teeth and the hole, or runs along the bottom of the
// gaps.
TEST(PlaneCut, ConcavePolygonsWithHolesFallIntoPieces)
{
    // The -1 ends the outline and begins the hole. The gaps between the three teeth go down to y =
    // 1, and the hole in the middle tooth reaches from 1.5 to 2.5.
    const MeshPtr comb = makeMesh({{0, 0, 0},
                                   {7, 0, 0},
                                   {7, 3, 0},
                                   {6, 3, 0},
                                   {6, 1, 0},
                                   {5, 1, 0},
                                   {5, 3, 0},
                                   {2, 3, 0},
                                   {2, 1, 0},
                                   {1, 1, 0},
                                   {1, 3, 0},
                                   {0, 3, 0},
                                   {3, 1.5f, 0},
                                   {3, 2.5f, 0},
                                   {4, 2.5f, 0},
                                   {4, 1.5f, 0}},
                                  {{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, -1, 12, 13, 14, 15}});
    VN_meshUpdate(comb.get());
    const float total = surfaceOf(comb.get());
    for (const double height : {0.5, 1.0, 1.25, 1.5, 2.0, 2.5, 2.75}) {
        const VN_PlaneCoef below = {0, 1, 0, -height}, above = {0, -1, 0, height};
        const MeshPtr low(VN_meshClipPlanes(comb.get(), 1, &below)),
            high(VN_meshClipPlanes(comb.get(), 1, &above));
        ASSERT_TRUE(low && high) << height;
        // The two planes are the same one seen from both sides, so the areas must add up without a
        // gap or an overlap.
        EXPECT_NEAR(surfaceOf(low.get()) + surfaceOf(high.get()), total, 1e-4) << height;
        EXPECT_TRUE(VN_validMesh(low.get(), /*verbose=*/1) && VN_validMesh(high.get(), /*verbose=*/1))
            << height;
        // Each tooth gives one piece here. At 1.25 the middle one has the whole hole in it, and at
        // 2 it is an arch round the rest of the hole, still in one piece.
        if (height > 1 && height < 2.5) {
            EXPECT_EQ(high->nbPolygons, 3) << height;
        }
    }
}

TEST(PlaneCut, AGridOfPlanesKeepsTheSurfaceWhole)
{
    MeshPtr cube = makeBox();
    VN_meshUpdate(cube.get());
    const VN_Vector low = {0, 0, 0}, high = {1, 1, 1};
    // One plane across x divides four of the six sides, 2 + 4 * 2 = 10. Two planes in each
    // direction divide a side into 3 * 3 parts, 6 * 9 = 54.
    for (const auto &[counts, polygons] :
         {std::pair{VN_Vector{0, 0, 0}, 6}, {{1, 0, 0}, 10}, {{2, 2, 2}, 54}}) {
        const MeshPtr cut(
            VN_meshCutPlanes(cube.get(), low, high, int(counts.x), int(counts.y), int(counts.z)));
        ASSERT_TRUE(cut);
        EXPECT_EQ(cut->nbPolygons, polygons);
        EXPECT_EQ(openEdges(cut.get()), 0);
        EXPECT_TRUE(VN_validMesh(cut.get(), /*verbose=*/1));
    }

    // So many planes are refused, since they would take minutes, and the result would be useless.
    bool tooMany = false;
    // Each of the six sides would fall into 2001 * 2001 parts, some 24 million in all.
    EXPECT_EQ(VN_meshCutPlanes(cube.get(), low, high, 2000, 2000, 2000, &tooMany), nullptr);
    EXPECT_TRUE(tooMany);
    // The flag is still true from the refused call, so this one has to set it back.
    EXPECT_TRUE(MeshPtr(VN_meshCutPlanes(cube.get(), low, high, 2, 2, 2, &tooMany)));
    EXPECT_FALSE(tooMany);

    const MeshPtr torus(VN_meshTorus(/*section=*/1, 3, 24, 40));
    // Seven planes divide the range from -4 to 4 into eight parts, so those across x lie at the
    // whole numbers from -3 to 3.
    const MeshPtr cut(VN_meshCutPlanes(torus.get(), {-4, -1, -4}, {4, 1, 4}, 7, 3, 7));
    ASSERT_TRUE(cut);
    EXPECT_EQ(openEdges(cut.get()), 0);
    EXPECT_NEAR(surfaceOf(cut.get()), surfaceOf(torus.get()), 1e-3f * surfaceOf(torus.get()));
    for (int i = 0; i < cut->nbPolygons; ++i) {
        // The start values lie outside the torus, so the first corner replaces both.
        float least = 9, most = -9;
        for (int k = 0; k < cut->polygons[i].nbNodes; ++k) {
            least = std::min(least, cut->vertices[cut->polygons[i].nodes[k].vertex].position.x);
            most = std::max(most, cut->vertices[cut->polygons[i].nodes[k].vertex].position.x);
        }
        // A polygon from 1.2 to 2 gives 2 - 1 = 1, while one from 1.8 to 2.2 would give 3 - 1 = 2.
        // The 1e-3 keeps a corner that is slightly beyond its plane from counting as the next
        // part.
        EXPECT_LE(std::ceil(most - 1e-3f) - std::floor(least + 1e-3f), 1) << "goes through a plane";
    }
}
