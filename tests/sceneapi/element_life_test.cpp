// Elements are made, take over settings, lose what animates them, and are deleted.

#include <string.h>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/chain_types.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "sceneapi/chain.h"
#include "sceneapi/element.h"
#include "sceneapi/expression.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// Makes a mesh with a single triangle. Points 1 and 2 lie at (size, 0, 0) and (0, size, 0), while
// point 0 isn't set and stays as VN_vertexAllocate() leaves it. The tests attach the result to a
// model, or pass it to a function that does, and don't free it themselves.
VN_Mesh *triangle(float size)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = 3;
    mesh->vertices = VN_vertexAllocate(3);
    mesh->vertices[1].position = {size, 0, 0};
    mesh->vertices[2].position = {0, size, 0};
    mesh->nbPolygons = 1;
    mesh->polygons = VN_polygonAllocate(1);
    VN_polygonInitialize(mesh->polygons, 3, /*left=*/0, /*right=*/1, 2);
    VN_meshUpdate(mesh);
    return mesh;
}

TEST_F(Scenes, GetModelsWithAndWithoutGeometry)
{
    QLN_Elem empty, shaped;
    ASSERT_EQ(1, qln_elemCreateModel(&other, /*geometry=*/nullptr, VN_MODELTYPE_MESH, &empty));
    VN_Mesh *mesh = triangle(1);
    ASSERT_EQ(1, qln_elemCreateModel(&other, mesh, VN_MODELTYPE_MESH, &shaped));
    // The model goes into the scene that was passed, although another one is current. The handle
    // must therefore carry the dictionary number of "other".
    EXPECT_EQ(other.dictIndex, shaped.ed);

    __VN_Elem *elem;
    ASSERT_EQ(0, QLN_elemQLN2VANT(&shaped, &elem));
    // Pointers are compared, not points: the model must hold the very mesh that was passed in, and
    // no copy of it.
    EXPECT_EQ(mesh, vn_modelOf(elem)->definition);
    // A caller who doesn't want a handle may pass null. The model is made all the same and the
    // call returns 0.
    EXPECT_EQ(0, qln_elemCreateModel(&other, /*geometry=*/nullptr, VN_MODELTYPE_MESH, nullptr));
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(Scenes, OnlyCamerasCanBeCopied)
{
    const QLN_Elem camera = {own.dictIndex, chapters::cameras, 0, -1, 0};
    const QLN_Elem scene = {own.dictIndex, chapters::scenes, 0, -1, 0};
    // Copying a camera onto itself succeeds without a message, since the text compared below holds
    // just the one for the pair of camera and scene.
    EXPECT_EQ(0, QLN_elemCopy(&camera, &camera));
    EXPECT_EQ(VN_ERR_NOT_IMPLEMENTED, QLN_elemCopy(&camera, &scene));
    EXPECT_EQ("7 QLN_elemCopy() for this chapter type not yet implemented|", said());
}

TEST_F(Scenes, KeepCamerasAndFathersAlive)
{
    __VN_Model *car = VN_modelAllocate("car");
    // The wheel is attached before add(), so that the car is already a father when its handle is
    // used below.
    VN_modelCreateParentship(car, VN_modelAllocate("wheel"));
    add(other, car);

    QLN_Elem el = {other.dictIndex, chapters::models, car->elem, -1, 0};
    EXPECT_EQ(VN_ERR_NOT_A_LEAF, QLN_elementDestroy(&other, &el));
    el = {own.dictIndex, chapters::cameras, 0, -1, 0};
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_elementDestroy(&own, &el));
    // A refused deletion must leave the handle as it was. After a successful one elemid would be
    // -1.
    EXPECT_EQ(0, el.elemid);
    EXPECT_EQ("85 QLN_elementDestroy: :Element is not a leaf node|"
              "16 A Camera cannot be destroyed. QLN_elementDestroy: Null or Invalid argument|",
              said());
}

TEST_F(Scenes, ADestroyedElementLeavesAnEmptyHandle)
{
    __VN_Model *wheel = VN_modelAllocate("wheel");
    add(other, wheel);
    // The 42 stands for data of the caller. Deletion resets the numbers that identify the element,
    // but must not touch this one.
    QLN_Elem el = {other.dictIndex, chapters::models, wheel->elem, -1, 42};
    ASSERT_EQ(0, QLN_elementDestroy(&other, &el)) << said();
    EXPECT_EQ(std::tuple(-1, -1, -1), std::tuple(el.ed, el.chapid, el.elemid));
    EXPECT_EQ(42, el.user_data);

    int nb;
    EXPECT_EQ(0, QLN_sceneGetNbModels(&other, &nb));
    EXPECT_EQ(0, nb);
}

// Polygons without a material of their own show the first material of the model. It can't be deleted while the model
// has others.
TEST_F(Scenes, KeepAMaterialThatPolygonsNeed)
{
    __VN_Model *car = VN_modelAllocate("car"), *wheel = VN_modelAllocate("wheel");
    add(other, car);
    add(other, wheel);
    QLN_Elem handles[2];
    __VN_Material *materials[2];
    // The functions inside work on the current graph list, so "other" has to be the current scene
    // while they run. qln_inScene() sees to that for the length of the lambda.
    qln_inScene(&other, [&] {
        for (int i = 0; i < 2; ++i) {
            materials[i] = VN_materialAllocate();
            VN_graflistAddData(vn_currentGrafList(), materials[i], VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
            VN_materialAssociate(car, materials[i], /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
            // The loop counter serves as element number. This holds because the materials are the
            // first two in this scene, so they get 0 and 1 in the order in which they are added.
            handles[i] = {other.dictIndex, chapters::materials, i, -1, 0};
        }
        // VN_materialAssociate() tells success by a value other than 0, and the lambda by 0 as
        // elsewhere, hence the negation.
        return !VN_materialAssociate(wheel, materials[0], /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    });

    // The car has both materials and this one is its first, so the deletion is refused. The wheel,
    // for which it is the sole material, must not have lost it halfway through the attempt.
    EXPECT_EQ(VN_ERR_DELETE_ELEMENT, QLN_elementDestroy(&other, &handles[0]));
    EXPECT_EQ(materials[0], car->mtrl[0]);
    EXPECT_EQ(1, wheel->nbMtrl);

    // The order matters: once the second material is gone, the first is the last one left on the
    // car and may go too. Both models then end without materials.
    EXPECT_EQ(0, QLN_elementDestroy(&other, &handles[1]));
    EXPECT_EQ(0, QLN_elementDestroy(&other, &handles[0]));
    EXPECT_EQ(0, car->nbMtrl + wheel->nbMtrl);
}

// Deformed points are in the space of the model with the deformer, here the father, which is moved by 5 units.
TEST_F(Scenes, FreezeKeepsWhatIsShown)
{
    __VN_Model *father = VN_modelAllocate("father"), *son = VN_modelAllocate("son");
    VN_modelCreateParentship(father, son);
    // data[0] takes the undeformed mesh of size 1. The definition set below is what is shown, here
    // a deformed mesh of size 3, and freezing has to bring its points into data[0].
    VN_modelAddDefinition(son, VN_MODELTYPE_MESH, triangle(1));
    add(other, father);
    son->definition = triangle(3);
    // Says whose space the shown points are in. Without it they would count as points of the son,
    // and the father's 5 units would not enter the result.
    son->latdep = father;
    father->gmat[3][0] = 5;
    son->gmat[3][1] = 2;

    ASSERT_EQ(0, QLN_sceneFreeze(&other));
    const auto *mesh = static_cast<const VN_Mesh *>(son->data[0]);
    // Point 1 is (3, 0, 0) for the father, so (8, 0, 0) in the world. The son is moved by 2 in y,
    // which makes it (8, -2, 0) in the son's own space. Point 2 goes from (0, 3, 0) over (5, 3, 0)
    // to (5, 1, 0).
    EXPECT_FLOAT_EQ(8, mesh->vertices[1].position.x);
    EXPECT_FLOAT_EQ(-2, mesh->vertices[1].position.y);
    EXPECT_FLOAT_EQ(1, mesh->vertices[2].position.y);
    EXPECT_TRUE(isCurrent(own));
}

// The pictures were projected onto the points before these were deformed by a deformer, shapes or clusters. Other
// models with the same material must keep the projection.
TEST_F(Scenes, FreezeKeepsPicturesOnTheirPoints)
{
    // The first round shows a separate mesh beside the original in data[0], as a deformer does.
    // The second changes data[0] itself, as shapes do, and keeps the original points apart.
    for (const bool isShape : {false, true}) {
        SCOPED_TRACE(isShape);
        __VN_Model *bent = VN_modelAllocate(isShape ? "shaped" : "bent"),
                   *still = VN_modelAllocate(isShape ? "plain" : "still");
        for (__VN_Model *model : {bent, still}) {
            VN_modelAddDefinition(model, VN_MODELTYPE_MESH, triangle(1));
            add(other, model);
        }
        __VN_Material *material = VN_materialAllocate();
        qln_inScene(&other, [&] {
            VN_graflistAddData(vn_currentGrafList(), material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
            __VN_LclMap *picture = VN_textureAllocate();
            picture->method = VN_T2D_XY;
            VN_graflistAddData(vn_currentGrafList(), picture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
            vn_materialAddTexture(material, picture);
            for (__VN_Model *model : {bent, still})
                VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_XY);
            return 0;
        });
        VN_Mesh *shown = isShape ? static_cast<VN_Mesh *>(bent->data[0]) : triangle(1);
        // The copy of the original has to be made before the point below is moved. Later the
        // undeformed position can't be found in the mesh any more.
        if (isShape)
            VN_modelCopyOrgDef(bent, shown);
        // Point 2 moves from (0, 1, 0) to (1, 2, 0). Its new x must survive freezing, but u must
        // stay 0 as for the old x, whereas a projection onto the moved point would follow the 1.
        shown->vertices[2].position = {1, 2, 0};
        bent->definition = shown;

        ASSERT_EQ(0, QLN_sceneFreeze(&other));
        const auto *mesh = static_cast<const VN_Mesh *>(bent->data[0]);
        EXPECT_EQ(1, mesh->vertices[2].position.x);
        EXPECT_EQ(0, mesh->polygons[0].nodes[2].u) << "above the first one, as it was";
        // The bent model now has a material of its own whose picture is fixed by UV coordinates.
        // The still one keeps the shared material, and that one its XY projection.
        EXPECT_EQ(VN_T2D_UV, bent->mtrl[0]->texture2D->method);
        EXPECT_EQ(material, still->mtrl[0]);
        EXPECT_EQ(VN_T2D_XY, material->texture2D->method);
    }
}

TEST_F(Scenes, FreezeKeepsWhatFormulasHaveMade)
{
    __VN_Model *ball = VN_modelAllocate("ball");
    add(other, ball);
    QLN_Elem handle, formula;
    ASSERT_EQ(0, QLN_sceneGetModels(&other, 1, &handle));
    ASSERT_EQ(
        0, QLN_expressionCreate(&other, &handle, "G.etrnx", /*nbvars=*/0, nullptr, nullptr, "Fc", &formula))
        << said();
    const auto show = [](int frame) {
        VN_sceneFrameUpdate(frame);
        return 0;
    };
    qln_inScene(&other, [&] { return show(5); });
    const float position = ball->trans.x;
    // With a position of 0 the last comparison would prove nothing, as a ball that no formula
    // moves stands there too.
    ASSERT_NE(0, position);
    ASSERT_EQ(0, QLN_sceneFreeze(&other)) << said();
    // "Fc" gives the current frame, so a formula that still worked would move the ball between
    // frames 5 and 9.
    qln_inScene(&other, [&] { return show(9); });
    EXPECT_EQ(position, ball->trans.x);
}

// A program needn't evaluate the scene before it reads or freezes it. The other formulas go on adding, one of them
// to the same axis.
TEST_F(Scenes, ADeletedFormulaLeavesTheUsersValue)
{
    __VN_Model *ball = VN_modelAllocate("ball"), *son = VN_modelAllocate("son");
    add(other, ball);
    ball->trans = {1, 2, 3};
    QLN_Elem handle, high, higher, wide;
    ASSERT_EQ(0, QLN_sceneGetModels(&other, 1, &handle));
    // All three formulas read the track that they write, so each adds to a value that is already
    // there: 2 + 3 + 7 = 12 in y and 1 + 5 = 6 in x.
    const auto create = [&](const char *track, const char *formula, QLN_Elem *made) {
        return QLN_expressionCreate(&other, &handle, track, /*nbvars=*/0, nullptr, nullptr, formula, made);
    };
    ASSERT_EQ(0, create("etrny", "ball.etrny + 3", &high)) << said();
    ASSERT_EQ(0, create("G.etrny", "ball.G.etrny + 7", &higher)) << said();
    ASSERT_EQ(0, create("etrnx", "ball.etrnx + 5", &wide)) << said();
    add(other, son);
    qln_inScene(&other, [&] {
        VN_modelCreateParent(VN_findGlData(vn_currentGrafList(), ball, VN_GRAF_MODEL),
                             VN_findGlData(vn_currentGrafList(), son, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        VN_sceneFrameUpdate(5);
        return 0;
    });
    ASSERT_EQ(12, ball->trans.y);
    // No frame is evaluated between this deletion and the checks. The ball must drop from 12 to 2
    // + 7 = 9 at once, the son's global position must follow, and x must keep its 6.
    ASSERT_EQ(0, QLN_elementDestroy(&other, &high)) << said();
    EXPECT_EQ(9, ball->trans.y);
    EXPECT_EQ(9, son->gtrs.y);
    EXPECT_EQ(6, ball->trans.x);
    ASSERT_EQ(0, QLN_sceneFreeze(&other)) << said();
    // Freezing has turned 9 and 6 into plain values. A formula that went on adding to them would
    // give 16 and 11 here.
    qln_inScene(&other, [&] {
        VN_sceneFrameUpdate(9);
        return 0;
    });
    EXPECT_EQ(9, ball->trans.y);
    EXPECT_EQ(6, ball->trans.x);
}

TEST_F(Scenes, FreezeEndsQuickStretches)
{
    __VN_Model *ball = VN_modelAllocate("ball");
    VN_modelAddDefinition(ball, VN_MODELTYPE_MESH, triangle(1));
    add(other, ball);
    VN_RelQSData *data;
    qln_inScene(&other, [&] {
        const int index = vn_edModelIndex(ball);
        // The ball is at both ends of the relation, which is why the same index is passed twice.
        VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_QUICK_STRETCH,
                                       /*rule=*/1, /*position=*/0, VN_QuickStretchCreateData(nullptr),
                                       /*active=*/1);
        return 0;
    });
    ASSERT_EQ(0, QLN_sceneFreeze(&other));
    qln_inScene(&other, [&] {
        EXPECT_FALSE(VN_QuickStretchGetElem(ball, /*index=*/nullptr, &data));
        return 0;
    });
}

// The skin of an automatic envelope must keep its deformed shape and not be deformed again.
TEST_F(Scenes, FreezeReleasesSkins)
{
    const QLN_Vector turns[] = {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}}, position = {0, 0, 0, 0};
    const float lengths[] = {3, 3, 3};
    QLN_Elem root;
    ASSERT_EQ(0, QLN_chainCreateByRotation(&other, /*kind=*/1, &position, 3, turns, lengths, &root))
        << said();
    __VN_Elem *elem;
    __VN_Model *chain;
    ASSERT_EQ(0, qln_elemGetModel(&other, &root, &elem, &chain));

    __VN_Model *tube = VN_modelAllocate("tube");
    VN_modelAddDefinition(tube, VN_MODELTYPE_MESH, VN_meshCube({0, -0.5f, -0.5f}, {6, 0.5f, 0.5f}));
    add(other, tube);
    // Returns the shown points in world space, three numbers for each. The definition is in the
    // space of the deforming model if there is one, else in that of the tube, so lists from before
    // and after freezing can be compared.
    const auto corners = [&] {
        const auto *mesh = static_cast<const VN_Mesh *>(tube->definition);
        const __VN_Model *carrier = tube->latdep ? tube->latdep : tube;
        std::vector<float> coordinates;
        for (int i = 0; i < mesh->nbVertices; ++i) {
            VN_Vector position;
            VN_vectorMultiplyMatrix(&mesh->vertices[i].position, carrier->gmat, &position, 1);
            coordinates.insert(coordinates.end(), {position.x, position.y, position.z});
        }
        return coordinates;
    };
    std::vector<float> rest, bent;
    qln_inScene(&other, [&] {
        const auto node = [](__VN_Model *model) {
            return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
        };
        VN_modelCreateParent(node(chain->son), node(tube), VN_KEEP_SELECTION);
        tube->envRole = VN_ENV_FLEXIBLE;
        VN_envelopSkelAssign(tube, chain, /*levels=*/100, VN_ASSMTHD_NEAREST);
        VN_sceneFrameUpdate(1);
        // This pose is kept to show later that the turn has really bent the tube.
        rest = corners();
        const VN_Vector turn = {0, 0, 0.5f};
        // Turning a joint doesn't move the skin by itself. The envelope is updated and another
        // frame evaluated before the bent points are read.
        VN_modelSetRotation(chain->son->son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_envelopHierUpdate(chain);
        VN_sceneFrameUpdate(2);
        bent = corners();
        return 0;
    });
    // If the tube were still straight, the comparison at the end would pass even with a freeze
    // that lost the deformation.
    ASSERT_NE(rest, bent);

    ASSERT_EQ(0, QLN_sceneFreeze(&other)) << said();
    // One more frame gives an envelope that is still attached the chance to deform the frozen
    // points a second time.
    qln_inScene(&other, [&] {
        VN_sceneFrameUpdate(3);
        return 0;
    });
    EXPECT_EQ(VN_ENV_NONE, tube->envRole);
    const std::vector<float> frozen = corners();
    // Points pass between spaces in float numbers, so a small difference is allowed. The index
    // printed on failure counts coordinates: 7 is the y of point 2.
    for (size_t i = 0; i < bent.size(); ++i)
        EXPECT_NEAR(bent[i], frozen[i], 1e-4) << i;
}

} // namespace
