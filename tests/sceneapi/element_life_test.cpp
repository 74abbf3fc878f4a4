// Elements come, take over settings, lose what moves them, and go

#include <string.h>

#include "core/database/elemdict.h"
#include "core/geometry/mesh.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "sceneapi/element.h"
#include "tests/sceneapi/scenes.h"

namespace
{

VN_Mesh *triangle(float size)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = 3;
    mesh->vertices = VN_vertexAllocate(3);
    mesh->vertices[1].position = {size, 0, 0};
    mesh->vertices[2].position = {0, size, 0};
    mesh->nbPolygons = 1;
    mesh->polygons = VN_polygonAllocate(1);
    VN_polygonInitialize(mesh->polygons, 3, 0, 1, 2);
    VN_meshUpdate(mesh);
    return mesh;
}

TEST_F(Scenes, GetModelsWithAndWithoutGeometry)
{
    QLN_Elem empty, shaped;
    ASSERT_EQ(1, qln_elemCreateModel(&other, nullptr, VN_MODELTYPE_MESH, &empty));
    VN_Mesh *mesh = triangle(1);
    ASSERT_EQ(1, qln_elemCreateModel(&other, mesh, VN_MODELTYPE_MESH, &shaped));
    EXPECT_EQ(other.dictIndex, shaped.ed);

    __VN_Elem *elem;
    ASSERT_EQ(0, QLN_elemQLN2VANT(&shaped, &elem));
    EXPECT_EQ(mesh, static_cast<__VN_Model *>(elem->data)->definition);
    EXPECT_EQ(0, qln_elemCreateModel(&other, nullptr, VN_MODELTYPE_MESH, nullptr));
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(Scenes, OnlyCamerasCanBeCopied)
{
    const int cameras = VN_cid.id[VN_CHAP_CAMERAS];
    const QLN_Elem camera = {own.dictIndex, cameras, 0, -1, 0};
    const QLN_Elem scene = {own.dictIndex, VN_cid.id[VN_CHAP_SCENES], 0, -1, 0};
    EXPECT_EQ(0, QLN_elemCopy(&camera, &camera));
    EXPECT_EQ(7, QLN_elemCopy(&camera, &scene));
    EXPECT_EQ("7 QLN_elemCopy() for this chapter type not yet implemented|", said());
}

TEST_F(Scenes, KeepCamerasAndFathersAlive)
{
    __VN_Model *car = VN_modelAllocate("car");
    VN_modelCreateParentship(car, VN_modelAllocate("wheel"));
    add(other, car);

    QLN_Elem el = {other.dictIndex, VN_cid.id[VN_CHAP_MODELS], car->elem, -1, 0};
    EXPECT_EQ(85, QLN_elementDestroy(&other, &el));
    el = {own.dictIndex, VN_cid.id[VN_CHAP_CAMERAS], 0, -1, 0};
    EXPECT_EQ(16, QLN_elementDestroy(&own, &el));
    EXPECT_EQ(0, el.elemid);
    EXPECT_EQ("85 QLN_elementDestroy: :Element is not a leaf node|"
              "16 A Camera cannot be destroyed. QLN_elementDestroy: Null or Invalid argument|",
              said());
}

TEST_F(Scenes, ADestroyedElementLeavesAnEmptyHandle)
{
    __VN_Model *wheel = VN_modelAllocate("wheel");
    add(other, wheel);
    QLN_Elem el = {other.dictIndex, VN_cid.id[VN_CHAP_MODELS], wheel->elem, -1, 42};
    ASSERT_EQ(0, QLN_elementDestroy(&other, &el)) << said();
    EXPECT_EQ(-1, el.ed + el.chapid - el.elemid);
    EXPECT_EQ(42, el.user_data);

    int nb;
    EXPECT_EQ(0, QLN_sceneGetNbModels(&other, &nb));
    EXPECT_EQ(0, nb);
}

// Polygons without a material of their own show the model's first one. It can't go while others stand beside it.
TEST_F(Scenes, KeepAMaterialThatPolygonsNeed)
{
    __VN_Model *car = VN_modelAllocate("car"), *wheel = VN_modelAllocate("wheel");
    add(other, car);
    add(other, wheel);
    QLN_Elem handles[2];
    __VN_Material *materials[2];
    qln_inScene(&other, [&] {
        for (int i = 0; i < 2; ++i) {
            materials[i] = VN_materialAllocate();
            VN_graflistAddData(vn_currentGrafList(), materials[i], VN_GRAF_MATERIAL, 0);
            VN_materialAssociate(car, materials[i], 1, 0, 4);
            handles[i] = {other.dictIndex, VN_cid.id[VN_CHAP_MATERIALS], i, -1, 0};
        }
        return !VN_materialAssociate(wheel, materials[0], 1, 0, 4);
    });

    EXPECT_EQ(86, QLN_elementDestroy(&other, &handles[0]));
    EXPECT_EQ(materials[0], car->mtrl[0]);
    EXPECT_EQ(1, wheel->nbMtrl);

    EXPECT_EQ(0, QLN_elementDestroy(&other, &handles[1]));
    EXPECT_EQ(0, QLN_elementDestroy(&other, &handles[0]));
    EXPECT_EQ(0, car->nbMtrl + wheel->nbMtrl);
}

// What a deformation shows lies in the axes of the model that carries it, here the father, who stands 5 units aside.
TEST_F(Scenes, FreezeKeepsWhatIsShown)
{
    __VN_Model *father = VN_modelAllocate("father"), *son = VN_modelAllocate("son");
    VN_modelCreateParentship(father, son);
    VN_modelAddDefinition(son, VN_MODELTYPE_MESH, triangle(1));
    add(other, father);
    son->definition = triangle(3);
    son->latdep = father;
    father->gmat[3][0] = 5;
    son->gmat[3][1] = 2;

    ASSERT_EQ(0, QLN_sceneFreeze(&other));
    const auto *mesh = static_cast<const VN_Mesh *>(son->data[0]);
    EXPECT_FLOAT_EQ(8, mesh->vertices[1].position.x);
    EXPECT_FLOAT_EQ(-2, mesh->vertices[1].position.y);
    EXPECT_FLOAT_EQ(1, mesh->vertices[2].position.y);
    EXPECT_TRUE(isCurrent(own));
}

} // namespace
