// Corners of polygons: normals, texture coordinates and colours

#include "core/geometry/mesh.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/corner.h"
#include "sceneapi/material.h"
#include "sceneapi/polygon.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "tests/sceneapi/models.h"

namespace
{

// Checks what can be read and set at single corners of a polygon: vertex numbers, positions,
// colours, texture coordinates and normals. Before each test the fixture makes one plate and
// collects handles to its corners, which the tests then pass to the calls under test. Two of the
// handles are special, the separator between the loops and a vertex outside every polygon, and
// much of what is checked is how the calls treat these two.
class Corners : public Models
{
  protected:
    // Makes a triangle with a triangular hole, and a vertex that no polygon uses.
    void SetUp() override
    {
        // The base class goes first, as the mesh is made in its scene.
        Models::SetUp();
        const QLN_DVector points[] = {{0, 0, 0, 1}, {9, 0, 0, 1}, {0, 9, 0, 1}, {1, 1, 0, 1},
                                      {1, 2, 0, 1}, {2, 1, 0, 1}, {5, 5, 5, 1}};
        // The count includes the separator: three corners of the outline, -1, and three of the
        // hole.
        const int count = 7, around[] = {0, 1, 2, -1, 3, 4, 5};
        ASSERT_EQ(0, QLN_meshCreate(&other, 7, points, 1, &count, around, &plate)) << said();
        QLN_SubElem polygon;
        ASSERT_EQ(0, QLN_meshGetPolygons(&other, &plate, QLN_GEOM_ORIGINAL, /*index=*/0, 1, &polygon));
        ASSERT_EQ(0, QLN_polygonGetCtrlVertices(&other, &plate, 1, &polygon, &count, corners)) << said();
        const int loose = 6;
        // The loose vertex cannot be reached through the polygon, so its handle is fetched from
        // the mesh and put behind the seven others.
        ASSERT_EQ(0, qln_meshGetCtrlVertices(&other, &plate, QLN_GEOM_ORIGINAL, /*index=*/0, 1, &loose,
                                             &corners[7]));
    }

    QLN_Elem plate;
    // 0 to 2 are the outline, 3 is the separator, 4 to 6 are the hole and 7 is the loose vertex.
    QLN_SubElem corners[8];
};

TEST_F(Corners, ReadTheFirstOfTheirLoopAtItsEnd)
{
    int numbers[8];
    ASSERT_EQ(0, qln_polyCtrlVertexGetIndices(&other, &plate, 8, corners, numbers)) << said();
    EXPECT_EQ((std::vector<int>{0, 1, 2, -1, 3, 4, 5, 6}), std::vector<int>(numbers, numbers + 8));
    QLN_DVector positions[8];
    ASSERT_EQ(0, qln_polyCtrlVertexGetPositions(&other, &plate, 7, corners, positions)) << said();
    // The separator at 3 closes the outline, so it gives the position of corner 0, while corner 4
    // is already vertex 3 of the hole, at x 1.
    EXPECT_EQ(0, positions[3].x);
    EXPECT_EQ(1, positions[4].x);
    // If the first corner passed is the separator, no loop precedes it: it gives the position of the corner that
    // follows.
    ASSERT_EQ(0, qln_polyCtrlVertexGetPositions(&other, &plate, 4, &corners[3], positions));
    EXPECT_EQ(1, positions[0].x);
}

TEST_F(Corners, HaveColoursAndCoordinatesOfTheirOwn)
{
    unsigned char red[8] = {10}, green[8] = {20}, blue[8] = {30}, alpha[8] = {40};
    ASSERT_EQ(0, QLN_polyCtrlVertexSetColors(&other, &plate, 1, corners, red, green, blue, alpha)) << said();
    const auto *mesh = static_cast<VN_Mesh *>(record(plate)->data[0]);
    // Red is in the lowest byte and alpha in the highest: 10, 20, 30 and 40 are 0a, 14, 1e and 28
    // in hexadecimal.
    EXPECT_EQ(0x281e140au, mesh->polygons[0].nodes[0].color);
    // The loose vertex has no colour and makes the call fail. Its status tells which handle was at
    // fault, and the other corners are still filled in.
    EXPECT_EQ(QLN_ERR_SUBELEMENT,
              QLN_polyCtrlVertexGetColors(&other, &plate, 8, corners, red, green, blue, alpha));
    EXPECT_EQ(VN_ERR_ERROR, corners[7].status);
    // Corner 1 was never given a colour and reads as 178, while the separator repeats the 10 of
    // corner 0.
    EXPECT_EQ(178, red[1]);
    EXPECT_EQ(10, red[3]) << "the separator";

    const float u[] = {0.25f, 0.5f}, v[] = {0.75f, 1};
    float foundU[2], foundV[2];
    ASSERT_EQ(0, QLN_polyCtrlVertexSetUVTxtCoords(&other, &plate, 2, corners, u, v)) << said();
    ASSERT_EQ(0, qln_polyCtrlVertexGetUVTxtCoords(&other, &plate, 2, corners, foundU, foundV));
    EXPECT_EQ(0.5f, foundU[1]);
    EXPECT_EQ(0.75f, foundV[0]);

    const QLN_DVector up = {0, 1, 0, 0};
    int normals = -1;
    QLN_DVector result[2];
    // Setting one normal switches the whole mesh to kept normals. The neighbour must not take over
    // the new direction: the plate lies flat in z, so its y stays 0.
    ASSERT_EQ(0, qln_polyCtrlVertexSetNormals(&other, &plate, 1, corners, &up)) << said();
    ASSERT_EQ(0, QLN_meshGetNormalsFlag(&other, &plate, &normals));
    EXPECT_EQ(QLN_NORMALS_KEPT, normals);
    ASSERT_EQ(0, qln_polyCtrlVertexGetNormals(&other, &plate, 2, corners, result));
    EXPECT_EQ(1, result[0].y);
    EXPECT_EQ(0, result[1].y);
}

TEST_F(Corners, LieWhereATextureIsProjected)
{
    QLN_Elem looks, texture, stranger;
    ASSERT_EQ(0, QLN_materialCreate(&other, &looks));
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &stranger));
    // A texture counts as related only through the material of the model; `stranger` is left out
    // of that chain on purpose.
    ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &plate, &looks)) << said();
    ASSERT_EQ(0, QLN_materialRelationCreateT2DLoc(&other, &looks, &texture)) << said();
    ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &texture, VN_T2D_XY)) << said();
    float u[8] = {}, v[8] = {};
    ASSERT_EQ(0, QLN_polyCtrlVertexComputeUVTxtCoords(&other, &plate, &texture, 3, corners, u, v)) << said();
    // Corners 0 and 1 span the full width of the plate, from x 0 to 9, and so one full texture.
    // The absolute value leaves open which way u and v run.
    EXPECT_NEAR(1, std::abs(u[1] - u[0]), 1e-4);
    EXPECT_NEAR(1, std::abs(v[2] - v[0]), 1e-4);
    EXPECT_EQ(VN_ERR_UNRELATED_TEXTURE,
              QLN_polyCtrlVertexComputeUVTxtCoords(&other, &plate, &stranger, 3, corners, u, v));
    // With UV mapping there is no projection to compute coordinates from.
    ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &texture, VN_T2D_UV));
    EXPECT_EQ(VN_ERR_UV_CONVERT,
              QLN_polyCtrlVertexComputeUVTxtCoords(&other, &plate, &texture, 3, corners, u, v));
}

TEST_F(Corners, BeyondTheMeshAreRefused)
{
    // Each number is just past its end: the polygon has corners 0 to 6, the mesh has only polygon
    // 0, and its vertices end at 6.
    corners[0].index2 = 7;
    corners[1].index = 1;
    corners[7].index2 = 7;
    int numbers[8];
    EXPECT_EQ(QLN_ERR_SUBELEMENT, qln_polyCtrlVertexGetIndices(&other, &plate, 8, corners, numbers));
    // Bad handles give -1 and do not stop the others from being answered. The -1 in the fourth
    // place is the separator, which is valid.
    EXPECT_EQ((std::vector<int>{-1, -1, 2, -1, 3, 4, 5, -1}), std::vector<int>(numbers, numbers + 8));
}

} // namespace
