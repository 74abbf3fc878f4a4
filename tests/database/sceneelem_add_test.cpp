/*
 * Checks what happens to names, relations and indices when objects of a scene get their elements.
 * An object is handed to the add function of its kind, often with a graph node that carries its
 * type and data, and the resulting chapter is compared as a string of names. Objects with an
 * interest get two elements joined by a relation, and parts of a model are named after it. The
 * flag VN_addInDictionary decides whether elements are created at all.
 */
#include "core/deform/cluster.h"
#include "core/deform/wave.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "tests/database/current_scene.h"

namespace
{

class AddElement : public CurrentScene
{
  protected:
    __VN_GrafNode node = {}, interest = {};
};

TEST_F(AddElement, ModelsAreTiedToTheirFather)
{
    __VN_Model *car = addModel("car"), *wheel = addModel("wheel", car);
    EXPECT_EQ("110 car", relations(vn_elementOf(wheel)));

    // The name wheel is taken, so the new element becomes wheel1 and the model itself is renamed
    // to match.
    VN_edAddModel(newModel("wheel"), /*node=*/nullptr, /*rename=*/1);
    EXPECT_EQ("car wheel wheel1", names(VN_CHAP_MODELS));
    EXPECT_STREQ("wheel1", models.back()->name);
}

TEST_F(AddElement, OnlyTheSceneHasACamera)
{
    VN_Camera own = {}, other = {};
    own.name = strdup("eye");
    // The process has one scene camera. The camera other isn't it, so adding it leaves the chapter
    // empty.
    VN_procData->camera = &own;
    node.type = VN_GRAF_CAMERA, interest.type = VN_GRAF_CAMERA_INTEREST;
    node.data = interest.data = &other;
    VN_edAddCamera(&node, &interest, /*rename=*/1);
    EXPECT_EQ("", names(VN_CHAP_CAMERAS));

    node.data = interest.data = &own;
    VN_edAddCamera(&node, &interest, /*rename=*/1);
    EXPECT_EQ("Camera1 cam_int1", names(VN_CHAP_CAMERAS));
    EXPECT_EQ("1110 cam_int1", relations(elem(VN_CHAP_CAMERAS, 0)));
    // The interest is the root of the pair, and the camera hangs below it by the relation checked
    // above.
    EXPECT_EQ(0, elem(VN_CHAP_CAMERAS, 1)->hierLevel);
    EXPECT_STREQ("Camera1", own.name);
    EXPECT_EQ((std::pair{0.0f, -2.0f}),
              (std::pair{elem(VN_CHAP_CAMERAS, 0)->schemX, elem(VN_CHAP_CAMERAS, 0)->schemY}))
        << "below its interest";
    // The add has replaced the name, so this frees "Camera1" and no longer "eye".
    free(own.name);
}

TEST_F(AddElement, LightsAlwaysGetAFreeName)
{
    light spot = {}, point = {};
    strcpy(spot.name, "lamp");
    strcpy(point.name, "a_name_as_long_as_it_can_be__");
    node.data = interest.data = &spot;
    node.type = VN_GRAF_SPOT, interest.type = VN_GRAF_SPOT_INTEREST;
    VN_edAddLight(&node, &interest, 0);
    // No other light is called lamp, yet a number is added. The interest takes the finished name
    // of its light, hence lamp1_int1.
    EXPECT_EQ("lamp1 lamp1_int1", names(VN_CHAP_LIGHTS));
    EXPECT_EQ("2110 lamp1_int1", relations(elem(VN_CHAP_LIGHTS, 0)));
    EXPECT_EQ(0, spot.elemIndex);

    node.data = &point;
    VN_edAddLight(&node, /*interest=*/nullptr, 0);
    // Slots 0 and 1 belong to the spot and its interest, so the point light is in slot 2. Having
    // no interest, it has no relation.
    EXPECT_EQ("", relations(elem(VN_CHAP_LIGHTS, 2)));
    // Name and number together don't fit into the array, so the result is cut to fill it up to the
    // terminating zero.
    EXPECT_EQ(sizeof point.name - 1, strlen(point.name));
}

TEST_F(AddElement, MaterialsAndTexturesAreAddedOnce)
{
    __VN_Material material = {};
    __VN_LclMap texture = {};
    strcpy(material.name, "red");
    texture.picName = strdup("NO_NAME");
    node.type = VN_GRAF_MATERIAL;
    EXPECT_EQ(1, VN_edAddMaterial(&node, 0, &material));
    // The second call finds that the object has an element already and returns 0.
    EXPECT_EQ(0, VN_edAddMaterial(&node, 0, &material));
    node.type = VN_GRAF_TEXTURE2D;
    EXPECT_EQ(1, VN_edAddTexture2D(&node, 0, &texture));
    EXPECT_EQ(0, VN_edAddTexture2D(&node, 0, &texture));
    EXPECT_EQ("red", names(VN_CHAP_MATERIALS));
    EXPECT_EQ("t2d1", names(VN_CHAP_TEXTURES2D)); // a texture without a name gets one
    EXPECT_STREQ("t2d1", texture.name);
    free(texture.name);
    free(texture.picName);
    free(texture.fileName);
}

// Files are named after elements, so two elements must not share a name, though the names of their objects are cut.
TEST_F(AddElement, LongNamesOfMaterialsStayApart)
{
    __VN_Material first = {}, second = {};
    for (__VN_Material *material : {&first, &second}) {
        strcpy(material->name, "a_name_as_long_as_it_can_be__");
        VN_edAddMaterial(&node, /*rename=*/1, material);
    }
    // The element names keep their full length with the number at the end. Were they cut like the
    // names in the objects, the 1 and the 2 could be lost and both would be the same.
    EXPECT_EQ("a_name_as_long_as_it_can_be__1 a_name_as_long_as_it_can_be__2", names(VN_CHAP_MATERIALS));
}

TEST_F(AddElement, APictureIsRenamedByItsPath)
{
    glb_map maps[2] = {};
    VN_elemdictAddPicture(dict, "/old/wood", &maps[0], /*oncePerFile=*/0);
    VN_elemdictAddPicture(dict, "/new/wood", &maps[1], /*oncePerFile=*/0);
    // Both elements are called wood, so the path decides: /new/wood picks the second one.
    EXPECT_EQ(1, VN_edPictureElemRename("/new/wood", "/new/oak"));
    EXPECT_EQ("wood oak", names(VN_CHAP_PICTURES));
    // No picture has this path, so the name is used instead and the remaining wood becomes pine.
    // After that neither path nor name matches any more, and the last call returns 0.
    EXPECT_EQ(1, VN_edPictureElemRename("/elsewhere/wood", "/old/pine"));
    EXPECT_EQ("pine oak", names(VN_CHAP_PICTURES));
    EXPECT_EQ(0, VN_edPictureElemRename("/old/wood", "/old/pine"));
}

TEST_F(AddElement, PartsAreNamedAfterTheirModel)
{
    __VN_Model *model = addModel("box");
    // The model's list node is exchanged for one with the prefix scene, which the shape then
    // inherits as scene-boxShp. The old node must be freed first, because the element's pointer to
    // it is overwritten.
    VN_dbListNodeFree(vn_elementOf(model)->listNode);
    vn_elementOf(model)->listNode = vn_dbListNodeNamed("scene", "box");
    VN_Lattice *lattice = reinterpret_cast<VN_Lattice *>(&node);
    // One lattice serves as both node and branch lattice. It still gets two elements, boxNLat and
    // boxBLat, each with its own relation.
    model->nodeLat = model->branchLat = &lattice;
    model->nbNodeLat = model->nbBranchLat = 1;
    kluster cluster = {};
    cluster.name = strdup("Left");

    VN_edAddShape(model);
    VN_edAddLattice(model, /*branch=*/0);
    VN_edAddLattice(model, /*branch=*/1);
    VN_edAddCluster(model, &cluster);
    EXPECT_EQ("200 boxShp, 700 boxLeft, 210 boxNLat, 215 boxBLat", relations(vn_elementOf(model)));
    EXPECT_STREQ("scene-boxShp.1-0", elem(VN_CHAP_SHAPES, 0)->listNode->fullName);

    // The stranger was never added to the dictionary, so there is no element its shape could
    // belong to, and none is created.
    VN_edAddShape(newModel("stranger"));
    EXPECT_EQ("boxShp", names(VN_CHAP_SHAPES));

    // The pointers lead to local variables, while the model outlives this function. They must be
    // cleared before it is disposed of.
    model->nodeLat = model->branchLat = nullptr;
    model->nbNodeLat = model->nbBranchLat = 0;
    free(cluster.name);
}

// During a load the elements exist already: the objects are only assigned to them.
TEST_F(AddElement, NothingIsAddedDuringALoad)
{
    __VN_Model *model = newModel("box");
    const int index = add(VN_CHAP_MODELS, "box", model);
    wave_list_struct wave = {};
    node.data = &wave;
    VN_addInDictionary = 0;
    VN_edAddModel(model, /*node=*/nullptr, /*rename=*/1);
    VN_edAddShape(model);
    VN_edAddWave(/*node=*/nullptr, &wave);
    // The flag is global, so it has to be set back or later tests would add nothing either.
    VN_addInDictionary = 1;
    // Although nothing was added, the model now knows the index of the element that was waiting
    // for it.
    EXPECT_EQ(index, model->elem);
    EXPECT_STREQ("box", model->name);
    EXPECT_EQ("", names(VN_CHAP_SHAPES) + names(VN_CHAP_WAVES));
}

} // namespace
