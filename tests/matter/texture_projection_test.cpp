/*
 * Checks how points on a model become positions in a picture. The first tests give single points
 * and pairs to the projection functions; the others build a tube, have its render vertices made
 * and read the coordinates through the triangles. Round projections take the most care: u jumps
 * from 1 back to 0 at a seam and has no meaning at a pole, so vertices there are split and get
 * values of their own. The model merely borrows the texture and the materials of a test, and it
 * must give them back before it is disposed of.
 */
#include <gtest/gtest.h>
#include <math.h>
#include <stdlib.h>

#include <vector>

#include "core/database/settings.h"
#include "core/geometry/bound.h"
#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"
#include "tests/geometry/sample_mesh.h"

namespace
{

// A box from -1 -2 -4 to 1 2 4: its sides differ, so exchanged axes are noticed.
TEST(TextureProjection, ReferencePoints)
{
    // Each side is its largest value minus its smallest, and the centre lies halfway; the three
    // must agree because the function takes all of them as given.
    const VN_Bound bound = {-1, 1, -2, 2, -4, 4};
    const VN_Vector size = {2, 4, 8}, centre = {0, 0, 0};
    // In the flat methods v runs downwards: y 1 lies at three quarters of -2 to 2, so v is 0.25.
    // YZ takes u from z, where -2 lies at a quarter of -4 to 4. Round methods take u from the
    // angle about Y, with the seam on the side of positive x. The result is 0 away from it, 1 on
    // the half where u is low and 2 where it is high. The sphere uses the true angle, unstretched
    // by the box: y 1 with z 1 is 45 degrees from the pole, so v is 0.25.
    const struct {
        int method;
        VN_Vector point;
        float u, v;
        int seam;
    } cases[] = {
        {VN_T2D_XY, {-1, -2, 3}, 0, 1, 0},
        {VN_T2D_XY, {1, 2, 3}, 1, 0, 0},
        {VN_T2D_XY, {0.5f, 1, 0}, 0.75f, 0.25f, 0},
        {VN_T2D_XZ, {0.5f, 1, -2}, 0.75f, 0.75f, 0},
        {VN_T2D_YZ, {0.5f, 1, -2}, 0.25f, 0.25f, 0},
        {VN_T2D_CYLINDRICAL, {-1, 1, 0}, 0.5f, 0.25f, 0},
        {VN_T2D_CYLINDRICAL, {0, 0, 1}, 0.75f, 0.5f, 2},
        {VN_T2D_CYLINDRICAL, {0, 0, -1}, 0.25f, 0.5f, 1},
        {VN_T2D_CYLINDRICAL, {0, 2, 0}, 0, 0, 1}, // exactly above the centre
        {VN_T2D_SPHERICAL, {0, 1, 0}, 0, 0, 1},
        {VN_T2D_SPHERICAL, {0, -1, 0}, 0, 1, 1},
        {VN_T2D_SPHERICAL, {-1, 0, 0}, 0.5f, 0.5f, 0},
        {VN_T2D_SPHERICAL, {0, 1, 1}, 0.75f, 0.25f, 2},
        {VN_T2D_UV, {1, 1, 1}, 9, 9, 0}, // computed by the caller, as are reflections
        {VN_T2D_REFLECTION, {1, 1, 1}, 9, 9, 0},
    };
    for (const auto &test : cases) {
        __VN_LclMap texture = VN_defaultMap;
        texture.method = int16_t(test.method);
        // Starts at 9, a value that no projection here gives, so the last two cases show that the
        // pair was left untouched.
        __VN_Tcoord pair = {9, 9};
        EXPECT_EQ(test.seam, VN_mapTcoordCompute(&texture, test.point, &pair, &bound, &size, &centre));
        EXPECT_NEAR(test.u, pair.u, 1e-6) << test.method << " " << test.point.x << " " << test.point.y;
        EXPECT_NEAR(test.v, pair.v, 1e-6) << test.method << " " << test.point.x << " " << test.point.y;
    }

    __VN_LclMap texture = VN_defaultMap;
    __VN_Tcoord pair;
    const VN_Vector flat = {2, 0, 8};
    VN_mapTcoordCompute(&texture, {0, 0, 0}, &pair, &bound, &flat, &centre);
    EXPECT_EQ(1, pair.v) << "a flat model has no height to divide by";
}

TEST(TextureProjection, PlacementIsTakenBackOut)
{
    // All cases start from u 0.2 and v 0.7, and v is turned over at the end, giving 0.3. Offsets
    // go off before the division: u is (0.2 - 0.1) / 0.5 = 0.2 and v is 1 - (0.7 - 0.4) = 0.7.
    // Swapping comes before the turn, so v becomes 1 - 0.2. In the round case u is 0.2 / 0.8 =
    // 0.25, divided again by 3 - 0.8 = 2.2. That second division is left out for the scale of 0.4,
    // and for 3, where the divisor would be 0.
    const struct {
        const char *what;
        void (*change)(__VN_LclMap &);
        float u, v;
    } cases[] = {
        {"none", [](__VN_LclMap &) {}, 0.2f, 0.3f},
        {"offset and scale", [](__VN_LclMap &t) { t.uOffset = 0.1f, t.uScale = 0.5f, t.vOffset = 0.4f; },
         0.2f, 0.7f},
        {"swapped", [](__VN_LclMap &t) { t.uvSwap = 1; }, 0.7f, 0.8f},
        {"round", [](__VN_LclMap &t) { t.method = VN_T2D_SPHERICAL, t.uScale = 0.8f; }, 0.25f / 2.2f, 0.3f},
        {"round and small", [](__VN_LclMap &t) { t.method = VN_T2D_SPHERICAL, t.uScale = 0.4f; }, 0.5f, 0.3f},
        {"a scale that would divide by 0", [](__VN_LclMap &t) { t.method = VN_T2D_SPHERICAL, t.uScale = 3; },
         0.2f / 3, 0.3f},
    };
    for (const auto &test : cases) {
        __VN_LclMap texture = VN_defaultMap;
        test.change(texture);
        __VN_Tcoord pair = {0.2f, 0.7f};
        VN_txtApplyTransform(&texture, &pair);
        EXPECT_NEAR(test.u, pair.u, 1e-6) << test.what;
        EXPECT_NEAR(test.v, pair.v, 1e-6) << test.what;
    }

    __VN_LclMap texture = VN_defaultMap;
    texture.method = VN_T2D_SPHERICAL;
    texture.uScale = 0.8f;
    __VN_Tcoord pair = {0.2f, 0.7f};
    // This global switch leaves out the second division, so 0.2 / 0.8 stays 0.25. It must be set
    // back at once, since each later conversion in the process reads it.
    vn_endsAtSeam = true;
    VN_txtApplyTransform(&texture, &pair);
    vn_endsAtSeam = false;
    EXPECT_NEAR(0.25f, pair.u, 1e-6);
}

// A tube of quadrilaterals about the Y axis, from y -1 to 1.
class TexturedTube : public testing::Test
{
  protected:
    static constexpr int sides = 8;

    void SetUp() override
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->nbVertices = 2 * sides;
        mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
        mesh->nbPolygons = sides;
        mesh->polygons = VN_polygonAllocate(sides);
        for (int i = 0; i < sides; ++i) {
            // The half step keeps corners off the seam at angle 0. The last side runs from 337.5
            // to 22.5 degrees and is the one that crosses it.
            const double angle = 2 * M_PI * (i + 0.5) / sides;
            for (int top = 0; top < 2; ++top)
                mesh->vertices[2 * i + top].position = {float(cos(angle)), float(2 * top - 1),
                                                        float(sin(angle))};
            const int next = (i + 1) % sides;
            // Bottom vertices have even numbers and top ones odd numbers. The remainder in next
            // closes the ring by joining the last side to the first.
            VN_polygonInitialize(&mesh->polygons[i], 4, 2 * i, 2 * i + 1, 2 * next + 1, 2 * next);
        }
        // With this angle no edge counts as a crease, so neighbouring sides can share their
        // vertices and the counts in the tests hold.
        mesh->creaseAngle = 180;
        mesh->creaseCos = -1;
        VN_meshUpdate(mesh);

        model = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "tube");
        model->shown = 1;
        model->txt = &texture;
        model->nbTxt = 1;
        texture.method = VN_T2D_CYLINDRICAL;
    }

    void TearDown() override
    {
        // The render arrays are released here and their pointers cleared so that the disposal
        // below doesn't find them again. The texture and the materials belong to the fixture or to
        // a test's stack, so the model only forgets them.
        free(model->renVrt);
        free(model->renTri);
        free(model->tcoord);
        model->renVrt = nullptr;
        model->renTri = nullptr;
        model->tcoord = nullptr;
        model->txt = nullptr;
        model->nbMtrl = 0;
        model->mtrl = nullptr;
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }

    __VN_Model *model = nullptr;
    __VN_LclMap texture = VN_defaultMap;
};

TEST_F(TexturedTube, NoTriangleCrossesTheSeam)
{
    VN_collect(model);
    ASSERT_EQ(2 * sides, model->nbRenTri);
    // Sixteen vertices are shared, and the two triangles of the side over the seam add three each,
    // which makes 22.
    EXPECT_EQ(2 * sides + 2 * 3, model->nbRenVrt) << "two triangles at the seam have vertices of their own";
    EXPECT_EQ(model->nbRenVrt, model->nbTcoord);

    for (int i = 0; i < model->nbRenTri; ++i) {
        float lowest = 9, highest = -9;
        for (const VN_RVertex *vertex : model->renTri[i].vertex) {
            lowest = std::min(lowest, vertex->tcoords->u);
            highest = std::max(highest, vertex->tcoords->u);
            EXPECT_NEAR(vertex->position.y > 0 ? 0 : 1, vertex->tcoords->v, 1e-6);
        }
        // Each side covers an eighth of the way round. If the last one used the shared vertices,
        // it would run from 0.0625 to 0.9375 and squeeze most of the picture into one side; with
        // its own it goes on from 0.9375 to 1.0625.
        EXPECT_NEAR(1.0 / sides, highest - lowest, 1e-5) << "triangle " << i;
    }
    // The split vertices are appended behind the first sixteen, so the original ones still hold
    // values up to 1 for the sides next to the seam.
    for (int i = 0; i < 2 * sides; ++i)
        EXPECT_LE(model->renVrt[i].tcoords->u, 1) << "the neighbours' vertices stay";
}

// Code that gives polygons their own coordinates, for example when models are merged or for the external ray tracer,
// must give the same picture as a render.
TEST(TextureProjection, GoesOnOverSeamAndPoles)
{
    // When a polygon spans the seam, its low values are raised by 1, so 0.1 becomes 1.1. A pole
    // corner takes the mean of the others, after they have been raised: 0.9 and 1.1 give 1. On a
    // tube a v of 0 is an edge and not a pole, so those corners keep their own u. A flat
    // projection has no seam and stays as it was.
    const struct {
        const char *what;
        int method;
        std::vector<__VN_Tcoord> corners;
        std::vector<float> u;
    } cases[] = {
        {"beside the seam", VN_T2D_SPHERICAL, {{0.8f, 0.5f}, {0.9f, 0.5f}, {0.9f, 0.4f}}, {0.8f, 0.9f, 0.9f}},
        {"over the seam", VN_T2D_SPHERICAL, {{0.9f, 0.5f}, {0.1f, 0.5f}, {0.1f, 0.4f}}, {0.9f, 1.1f, 1.1f}},
        {"over a tube's seam", VN_T2D_CYLINDRICAL, {{0.9f, 0}, {0.1f, 0}, {0.1f, 1}}, {0.9f, 1.1f, 1.1f}},
        {"at a pole", VN_T2D_SPHERICAL, {{0.6f, 0.1f}, {0.8f, 0.1f}, {0, 0}}, {0.6f, 0.8f, 0.7f}},
        {"at a pole, over the seam", VN_T2D_SPHERICAL, {{0.9f, 0.9f}, {0.1f, 0.9f}, {0, 1}}, {0.9f, 1.1f, 1}},
        {"with two corners at a pole",
         VN_T2D_SPHERICAL,
         {{0.6f, 0.1f}, {0.8f, 0.1f}, {0, 0}, {0, 0}},
         {0.6f, 0.8f, 0.7f, 0.7f}},
        {"flat", VN_T2D_XY, {{0.9f, 0}, {0.1f, 0}, {0, 1}}, {0.9f, 0.1f, 0}},
    };
    for (const auto &test : cases) {
        __VN_LclMap texture = VN_defaultMap;
        texture.method = int16_t(test.method);
        // A copy, because the corners are changed in place and the table is const.
        std::vector<__VN_Tcoord> corners = test.corners;
        vn_txtJoinEnds(texture, corners);
        for (size_t i = 0; i < corners.size(); ++i)
            EXPECT_NEAR(test.u[i], corners[i].u, 1e-6) << test.what << " " << i;
    }
}

// Two pyramids with a common base. At their tops, each triangle needs texture coordinates of its own.
TEST_F(TexturedTube, PicturesRunStraightToPoles)
{
    // The render data is built by hand: the ring comes first, then the lower pole and the upper
    // one. The arrays come from the heap because TearDown frees them.
    model->nbRenVrt = sides + 2;
    model->renVrt = static_cast<VN_RVertex *>(VN_calloc(size_t(model->nbRenVrt), sizeof(VN_RVertex)));
    model->nbRenTri = 2 * sides;
    model->renTri = static_cast<tn *>(VN_calloc(size_t(model->nbRenTri), sizeof(tn)));
    for (int i = 0; i < sides; ++i) {
        const double angle = 2 * M_PI * (i + 0.5) / sides;
        model->renVrt[i].refPosition = {float(cos(angle)), 0, float(sin(angle))};
        for (const int end : {0, 1}) {
            VN_RVertex *top = &model->renVrt[sides + end];
            top->refPosition = {0, float(2 * end - 1), 0};
            // Even triangles go to the lower pole and odd ones to the upper, and all of them at
            // one end begin with the same vertex.
            tn &triangle = model->renTri[2 * i + end];
            triangle.vertex[0] = &model->renVrt[i];
            triangle.vertex[1] = &model->renVrt[(i + 1) % sides];
            triangle.vertex[2] = top;
        }
    }
    for (const VN_T2dMethod method : {VN_T2D_SPHERICAL, VN_T2D_CYLINDRICAL}) {
        texture.method = method;
        // The second round starts from what the first one left, so vertices that are already split
        // have to survive another projection.
        VN_textureVerts(model);
        for (int i = 0; i < model->nbRenTri; ++i) {
            // Corners are looked up through the triangle each time, because splitting may give it
            // other vertices than those it was built with.
            const auto u = [&](int corner) { return model->renTri[i].vertex[corner]->tcoords->u; };
            EXPECT_NEAR(1.0 / sides, fabs(u(0) - u(1)), 1e-5) << method << " " << i;
            // The tip lies midway between its two base corners, so the picture isn't skewed. One
            // shared vertex could not have eight such means at once.
            EXPECT_NEAR((u(0) + u(1)) / 2, u(2), 1e-5) << method << " " << i;
        }
    }
}

// The support scales the bounding box, and the translation moves the centre: the tube is 2 high, and the translation is
// half of its half height.
TEST_F(TexturedTube, SupportIsMeasuredOnceAndKept)
{
    // The element's number serves as the key under which the texture remembers its measurement.
    model->elem = 4;
    texture.scal = {1, 2, 1};
    texture.trans = {0, 0.5f, 0};
    VN_Bound bound;
    VN_Vector size, centre, again;
    // The render vertices are needed first, since the measurement goes by their reference
    // positions.
    VN_makeVertices(model, /*detail=*/-1);
    VN_txtProjectionInfo(model, &texture, &bound, &size, &centre);
    // The tube is 2 high and the support doubles that, so it reaches from -2 to 2.
    EXPECT_EQ(4, size.y);
    EXPECT_EQ(-2, bound.yMin);
    // The corners reach only about 0.924 along X, as they start half a step round, yet the width
    // is 2. A round support is measured by the distance from the axis.
    EXPECT_NEAR(2, size.x, 1e-5);
    // The centre moves by 0.5 and not by 1, so the doubled support does not double the
    // translation.
    EXPECT_NEAR(0.5, vn_txtTranslatedCentre(&texture, centre).y, 1e-6);
    EXPECT_EQ(4, texture.boundKey);

    // The vertices may move afterwards: the texture keeps its support and size until it is marked as changed.
    model->renVrt[0].refPosition = {50, 50, 50};
    VN_txtProjectionInfo(model, &texture, &bound, &size, &again);
    EXPECT_EQ(4, size.y);
    EXPECT_NEAR(0.5, vn_txtTranslatedCentre(&texture, again).y, 1e-6);

    // The model's number and the texture's key are now both -1. They are equal, but -1 means no
    // measurement, so this must not be taken for a remembered one.
    model->elem = texture.boundKey = -1;
    VN_txtProjectionInfo(model, &texture, &bound, &size, &centre);
    EXPECT_LT(50, bound.yMax) << "a model outside the scene is always measured";
}

// Both materials use the two middle vertices, and the second material has more textures than the first.
TEST_F(TexturedTube, MaterialsDoNotShareCoordinates)
{
    __VN_Material one, two, *materials[] = {&one, &two};
    VN_materialInitialize(&one);
    VN_materialInitialize(&two);
    __VN_LclMap across = VN_defaultMap, along = VN_defaultMap, depth = VN_defaultMap;
    across.uOffset = 1;
    along.method = VN_T2D_XZ;
    depth.method = VN_T2D_YZ;
    one.texture2D = &across;
    one.nbTexture2D = 1;
    two.texture2D = &along;
    along.next = &depth;
    two.nbTexture2D = 2;
    model->txt = nullptr;
    model->nbTxt = 0;
    model->mtrl = materials;
    model->nbMtrl = 2;

    // The middle corners of a square belong to both triangles.
    model->nbRenVrt = 4;
    model->renVrt = static_cast<VN_RVertex *>(VN_calloc(4, sizeof(VN_RVertex)));
    // The points are 0 0 0, 1 0 0, 0 1 0 and 1 1 1. Just the last one has a depth, and that gives
    // the second material's textures a range in z to work with.
    for (int i = 0; i < 4; ++i)
        model->renVrt[i].refPosition = {float(i & 1), float(i >> 1), float(i == 3)};
    model->nbRenTri = 2;
    model->renTri = static_cast<tn *>(VN_calloc(2, sizeof(tn)));
    for (int i = 0; i < 2; ++i) {
        model->renTri[i].material = materials[i];
        // The triangles use vertices 0 1 2 and 1 2 3, so 1 and 2 are wanted by both materials.
        for (int corner = 0; corner < 3; ++corner)
            model->renTri[i].vertex[corner] = &model->renVrt[corner + i];
    }
    VN_textureVerts(model);

    // A vertex has one run of coordinates, as long as its material has textures. The two shared
    // vertices need runs of different lengths, so both are doubled and 4 becomes 6.
    EXPECT_EQ(6, model->nbRenVrt);
    EXPECT_EQ(3 * 1 + 3 * 2, model->nbTcoord);
    for (const VN_RVertex *vertex : model->renTri[0].vertex)
        EXPECT_EQ(1 - vertex->refPosition.y, vertex->tcoords[0].v);
    // The order within a run is that of the material's chain: first the XZ texture, then the YZ
    // one.
    for (const VN_RVertex *vertex : model->renTri[1].vertex) {
        EXPECT_EQ(1 - vertex->refPosition.z, vertex->tcoords[0].v);
        EXPECT_EQ(vertex->refPosition.z, vertex->tcoords[1].u);
    }
}

// When the projection is converted to texture coordinates, the picture must still go round the tube. At the seam, no
// polygon may show the whole picture backwards.
TEST_F(TexturedTube, TheProjectionBecomesTheCornersOwnCoordinates)
{
    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCopy(mesh));
    // The checks read the second definition, which shows that the conversion reaches each level of
    // detail and not just the first.
    const auto *second = static_cast<VN_Mesh *>(model->data[1]);
    for (const auto &[swap, isMirrored] : {std::pair(0, true), {1, true}, {0, false}, {1, false}}) {
        texture.uvSwap = int16_t(swap);
        // A scale of -1 with an offset of 1 turns u into 1 - u, which mirrors the picture without
        // moving it away.
        texture.uScale = isMirrored ? -1 : 1;
        texture.uOffset = isMirrored;
        VN_meshProjection2Uv(model, &texture, /*recursive=*/0, /*material=*/-1);
        for (int i = 0; i < sides; ++i) {
            float lowest = 9, highest = -9;
            for (int k = 0; k < 4; ++k) {
                const VN_Node &corner = second->polygons[i].nodes[k];
                // A swapped texture goes round the tube along v, so that is the coordinate to
                // measure.
                lowest = std::min(lowest, swap ? corner.v : corner.u);
                highest = std::max(highest, swap ? corner.v : corner.u);
            }
            // Each side covers an eighth when mirrored. With a scale of 1 the round projection
            // divides once more by 3 - 1 = 2, which leaves a sixteenth.
            EXPECT_NEAR(1.0 / sides / (isMirrored ? 1 : 2), highest - lowest, 1e-5)
                << "polygon " << i << " swap " << swap;
        }
    }

    // Where models are merged, the picture goes round once, but about the same centre.
    texture.uvSwap = 0;
    texture.trans = {0.4f, 0, 0.2f};
    VN_meshProjection2Uv(model, &texture, /*recursive=*/0, /*material=*/-1);
    // The coordinates are copied now, because the next call writes its own into the same mesh.
    const MeshPtr twice(VN_meshCopy(mesh));
    vn_modelTakeProjection(model, model, &texture, /*material=*/-1);
    for (int i = 0; i < sides; ++i)
        for (int k = 0; k < 4; ++k)
            EXPECT_NEAR(2 * twice->polygons[i].nodes[k].u, mesh->polygons[i].nodes[k].u, 1e-5)
                << "polygon " << i;

    // The material is set in the first definition alone, and the same polygon of the second must
    // lose its coordinates as well. Polygon 2 keeps its own.
    mesh->polygons[3].material = 2;
    const float kept = mesh->polygons[2].nodes[0].u;
    VN_meshInitializeUv(model, /*recursive=*/0, /*material=*/2);
    EXPECT_EQ(0, second->polygons[3].nodes[0].u);
    EXPECT_EQ(kept, second->polygons[2].nodes[0].u);

    // Sons that show the father's materials go along if they are asked to.
    __VN_Model *son = VN_modelGetNode(VN_meshCopy(mesh), VN_MODELTYPE_MESH, "son");
    VN_modelCreateParentship(model, son);
    const VN_Node &ofSon = static_cast<VN_Mesh *>(son->data[0])->polygons[2].nodes[0];
    // Without recursion the son is left alone. With it, polygon 2 of the son is cleared too,
    // although material 2 was given to polygon 3.
    for (const int recursive : {0, 1}) {
        VN_meshInitializeUv(model, recursive, /*material=*/2);
        EXPECT_EQ(recursive ? 0 : kept, ofSon.u);
    }

    float uMin, vMin, uMax, vMax;
    // The zone is that of the current material, and one side wears it: an eighth of the way round
    // and the full height.
    model->curMtrl = 2;
    vn_getMaterialZone(model, &texture, &uMin, &vMin, &uMax, &vMax);
    EXPECT_NEAR(1.0 / sides, uMax - uMin, 1e-5);
    EXPECT_NEAR(1, vMax - vMin, 1e-5);
}

TEST_F(TexturedTube, LeftHandedScenesTurnTrianglesRound)
{
    VN_collect(model);
    // Both values are copied, since the next call makes the render data anew.
    const VN_Vector normal = model->renVrt[0].normal;
    const VN_Vector first = model->renTri[0].vertex[0]->position;
    VN_rightHand = 0;
    VN_collect(model);
    // The global is set back before the checks, so that a failure can't leave the following tests
    // in a left-handed scene.
    VN_rightHand = 1;
    EXPECT_EQ(-normal.x, model->renVrt[0].normal.x);
    // The corners come in reverse order, so the former first one is now the last. Normals and
    // order have to turn together, or the two would disagree about which side is the front.
    EXPECT_EQ(first.x, model->renTri[0].vertex[2]->position.x);

    // Collecting a hidden model must also remove what an earlier call left behind.
    model->shown = 0;
    VN_collect(model);
    EXPECT_EQ(nullptr, model->renVrt);
    EXPECT_EQ(0, model->nbTcoord);
}

TEST_F(TexturedTube, TexturesAreListedByMethod)
{
    __VN_Material one, two, *materials[] = {&one, &two};
    VN_materialInitialize(&one);
    VN_materialInitialize(&two);
    __VN_LclMap local = VN_defaultMap;
    local.method = VN_T2D_UV;
    two.texture2D = &local;
    model->mtrl = materials;
    // The model's own texture is cylindrical and the first material has none, so only the second
    // material belongs in the list.
    model->nbMtrl = 2;

    GenList *list = VN_mdlGetMatAndTxt2D(model, VN_T2D_UV);
    ASSERT_NE(nullptr, list);
    EXPECT_EQ(1, list->count);
    const auto *entry = static_cast<const VN_MatAndTxt2D *>(VN_genListGetHead(list)->data);
    EXPECT_EQ(&two, entry->material);
    EXPECT_EQ(&local, VN_genListGetHead(entry->textures)->data);
    // The entries hold lists of their own, so the matching function is passed along to release
    // them.
    VN_genListDestroy(&list, VN_matAndTxt2DDestroy);

    // Without a match the result is null and not an empty list, so callers have to check it before
    // they use it.
    EXPECT_EQ(nullptr, VN_mdlGetMatAndTxt2D(model, VN_T2D_SPHERICAL));

    // Without materials of its own, a model has those of its father
    __VN_Model *son = VN_modelAllocate("son");
    son->father = model;
    list = VN_mdlGetMatAndTxt2D(son, VN_T2D_UV);
    ASSERT_NE(nullptr, list);
    EXPECT_EQ(&two, static_cast<const VN_MatAndTxt2D *>(VN_genListGetHead(list)->data)->material);
    VN_genListDestroy(&list, VN_matAndTxt2DDestroy);
    // The father was set by hand and doesn't know this son, so the tie is cut before the son is
    // disposed of.
    son->father = nullptr;
    VN_modelDispose(&son, VN_WITHOUT_BROTHERS);
}

} // namespace
