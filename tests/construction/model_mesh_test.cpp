/*
 * Checks how long a model's arrays of render triangles live, and how corner attributes of one mesh
 * spread to the other definitions of its model. The first test plants an old vertex array and
 * expects a conversion to drop it. The second measures the heap, since an array that was left
 * behind can't be seen in any other way.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include "core/construction/model_mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/primitive.h"
#include "core/matter/render/rendertri.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"

TEST(ModelMesh, TheNextRenderMakesItsTrianglesAnew)
{
    const SurfacePtr sheet = makeSurface({4, 6, 0, {}}, {4, 5, 0, {}});
    __VN_Model *model = VN_modelAllocate("sheet");
    model->renVrt = static_cast<VN_RVertex *>(VN_malloc(100)); // of the last frame
    model->renSource = 1;
    EXPECT_TRUE(MeshPtr(VN_nurbsConvertToMesh(model, sheet.get())));
    EXPECT_FALSE(model->renVrt);
    EXPECT_EQ(model->renSource, 0u) << "it would go without them";
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// A changed model keeps its arrays of triangles for the next frame. A deleted model must free them.
TEST(ModelMesh, WhatIsDeletedLeavesNoTriangles)
{
    // A grid of 200 by 200 makes more than 40000 triangles, so even one array that is left behind
    // exceeds the limit of 40000 tn at the end.
    constexpr int SIDE = 200, MODELS = 5;
    const auto inUse = [] {
        // Large arrays may be mapped apart from the heap and are then counted in hblkhd only, so
        // both numbers are needed.
        const struct mallinfo2 all = mallinfo2();
        return all.uordblks + all.hblkhd;
    };
    const auto showAndDelete = [] {
        __VN_Model *model = VN_modelGetNode(VN_meshGrid(SIDE, SIDE, 1, 1), VN_MODELTYPE_MESH, "grid");
        model->shown = 1;
        VN_collect(model);
        EXPECT_GT(model->nbRenTri, SIDE * SIDE);
        VN_modelTouchGeometry(model);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    };
    // The first round isn't measured: what is allocated once and then kept would look like a leak.
    showAndDelete();
    const size_t before = inUse();
    for (int i = 0; i < MODELS; ++i)
        showAndDelete();
    EXPECT_LT(inUse(), before + SIDE * SIDE * sizeof(tn));
}

TEST(MeshCorners, OtherDefinitionsTakeTextureCoordinatesAndColours)
{
    VN_Mesh *shapes[3] = {makeGrid(2, 1).release(), makeGrid(2, 1).release(), makeGrid(3, 1).release()};
    __VN_Model *model = VN_modelAllocate("grid");
    for (VN_Mesh *shape : shapes)
        ASSERT_EQ(VN_modelAddDefinition(model, VN_MODELTYPE_MESH, shape), 1);

    shapes[0]->polygons[1].nodes[2].u = 0.5f;
    shapes[0]->polygons[1].nodes[2].color = 0xFF;
    EXPECT_EQ(VN_meshUpdateDefinitions(model, shapes[0], VN_CORNER_TEXTURE),
              0); // 0: the last shape has another number of polygons
    EXPECT_EQ(shapes[1]->polygons[1].nodes[2].u, 0.5f);
    // The colour was changed too, but only texture coordinates were asked for.
    EXPECT_EQ(shapes[1]->polygons[1].nodes[2].color, 0xB2B2B2u);

    VN_modelDeleteIDefinition(model, 2);
    EXPECT_EQ(VN_meshUpdateDefinitions(model, shapes[0], VN_CORNER_COLOR), 1);
    EXPECT_EQ(shapes[1]->polygons[1].nodes[2].color, 0xFFu);
    EXPECT_EQ(VN_meshUpdateDefinitions(model, shapes[0], 0), 0);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
