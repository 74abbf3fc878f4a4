/*
 * Checks how the objects that a scene load has produced get linked to each other, to their
 * elements and to the nodes of the graph list. A typical test registers objects as loading
 * elements, adds relations between the element indices, runs one linking function and then looks
 * at the pointers in the objects. The fixture holds the camera and the lights and keeps
 * VN_addInDictionary at 0; a few tests set it to 1 at some point. Locals of a test are gone before
 * TearDown runs, so pointers to them have to be cleared there or by the test itself.
 */
#include "core/database/scenefile/reconnect.h"

#include <memory>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/named_selection.h"
#include "core/system/alloc.h"
#include "tests/database/current_scene.h"

namespace
{

// A scene in the middle of a load: elements have their objects, but the objects aren't linked yet.
class Reconnect : public CurrentScene
{
  protected:
    VN_Camera camera = {};
    light spot = {}, point = {};

    void SetUp() override
    {
        CurrentScene::SetUp();
        // The types have to be set before the graph list is built, since the element of a light is
        // expected to get a node of the matching type.
        spot.type = VN_LIGHT_SPOT;
        point.type = VN_LIGHT_POINT;
        VN_procData->camera = &camera;
        // This is a global, so a 0 would outlast the test if TearDown didn't put back the 1.
        VN_addInDictionary = 0;
    }
    void TearDown() override
    {
        VN_addInDictionary = 1;
        // Textures and clusters are often locals of the test body, which has returned by now. The
        // base class must not follow pointers to them, so the whole tree below each root is
        // stripped first.
        for (__VN_Model *root : models)
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model)) {
                // The array was made when the relations were applied, so it is freed here, but the
                // materials in it belong to the test. For a null pointer, free does nothing.
                free(model->mtrl);
                model->mtrl = nullptr;
                model->nbMtrl = model->nbTxt = 0;
                model->txt = model->gTxt = nullptr;
                model->txt3D = nullptr;
                model->klusters = nullptr;
            }
        CurrentScene::TearDown();
    }

    // The mark VN_ELEM_LOADING is what makes the linking functions treat the element as new;
    // compare the settled model in the test of materials. The object may be null, as for an
    // element whose object wasn't found. The result is the element's index in its chapter, which
    // relate() takes.
    int load(VN_ChapKind kind, const char *name, void *object)
    {
        const int index = add(kind, name, object);
        elem(kind, index)->isNew = VN_ELEM_LOADING;
        return index;
    }
    // The index is also stored in the model, because the tests pass model->elem to relate() and
    // find the element with vn_elementOf.
    int load(__VN_Model *model) { return model->elem = load(VN_CHAP_MODELS, model->name, model); }

    // The chapters aren't given, since they follow from the rule of the id in VN_RD. Source and
    // dest are indices within those chapters. A failed ASSERT leaves just this method, and the
    // test goes on.
    void relate(int source, int dest, int id, void *data = nullptr)
    {
        ASSERT_EQ(1, VN_elemdictAddCompleteRelation(dict, &VN_RD, source, dest, id, 1, 0, data, 1));
    }
    // Handles the relations of one id for a whole chapter, so relations of other ids that a test
    // has added stay unapplied.
    void apply(VN_ChapKind kind, int group, int id)
    {
        vn_scnRelationsFromElemDict(dict, &VN_RD, chapter(kind), group, id);
    }
};

TEST_F(Reconnect, EveryObjectOfASceneGetsItsNode)
{
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, &spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, &point, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    // The wheel is a child of the car but is loaded before it, so the elements are in another
    // order than the tree.
    __VN_Model *car = newModel("car"), *wheel = newModel("wheel", car);
    __VN_Material material = {};
    __VN_LclMap map = {};
    strcpy(point.name, "point");

    // The calls of load() in the braces run from top to bottom, which fixes the indices: the wheel
    // is model 0 and the car is model 1.
    const struct {
        VN_ChapKind kind;
        int index;
        VN_GrafType type;
    } cases[] = {
        {VN_CHAP_MODELS, load(wheel), VN_GRAF_SUBMODEL},
        {VN_CHAP_MODELS, load(car), VN_GRAF_MODEL},
        {VN_CHAP_CAMERAS, load(VN_CHAP_CAMERAS, "camera", /*object=*/nullptr), VN_GRAF_CAMERA},
        {VN_CHAP_CAMERAS, load(VN_CHAP_CAMERAS, "aim", /*object=*/nullptr), VN_GRAF_CAMERA_INTEREST},
        {VN_CHAP_LIGHTS, load(VN_CHAP_LIGHTS, "lamp", &spot), VN_GRAF_SPOT},
        {VN_CHAP_LIGHTS, load(VN_CHAP_LIGHTS, "lamp_int", &spot), VN_GRAF_SPOT_INTEREST},
        {VN_CHAP_LIGHTS, load(VN_CHAP_LIGHTS, "bulb", &point), VN_GRAF_POINT},
        {VN_CHAP_MATERIALS, load(VN_CHAP_MATERIALS, "red", &material), VN_GRAF_MATERIAL},
        {VN_CHAP_TEXTURES2D, load(VN_CHAP_TEXTURES2D, "map", &map), VN_GRAF_TEXTURE2D},
    };
    // A spot light and its interest share one object, and so do the camera and its aim. The level
    // tells them apart: "camera" and "lamp" are raised to 1, while "aim" and "lamp_int" stay as
    // they are.
    elem(VN_CHAP_CAMERAS, 0)->hierLevel = elem(VN_CHAP_LIGHTS, 0)->hierLevel = 1;
    for (const auto &given : cases)
        elem(given.kind, given.index)->colour = 77;

    VN_graflistBuildFromElemDict(dict, &VN_RD, &VN_cid, /*wholeScene=*/1);
    for (const auto &given : cases) {
        const __VN_Elem *element = elem(given.kind, given.index);
        ASSERT_NE(nullptr, element->grafNode) << element->listNode->name;
        EXPECT_EQ(given.type, element->grafNode->type) << element->listNode->name;
        // The cameras were loaded without an object, yet element and node have to agree for them
        // as well.
        EXPECT_EQ(element->data.object, element->grafNode->data);
        EXPECT_EQ(77, element->grafNode->colour);
    }
    // Building the list must not reorder the elements, because relations refer to them by index.
    EXPECT_EQ("wheel car", names(VN_CHAP_MODELS));
    EXPECT_EQ("camera aim", names(VN_CHAP_CAMERAS));
    EXPECT_STREQ("lamp", spot.name); // files of spot lights don't hold their names
    // This light had a name already, so the name of its element, "bulb", doesn't replace it.
    EXPECT_STREQ("point", point.name);
    // The name was null before and now is a string on the heap. The texture is a local, so the
    // test frees the string.
    EXPECT_STREQ("map", map.name);
    free(map.name);
}

TEST_F(Reconnect, WhatComesAloneGetsTheElementsThatItLacks)
{
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, &spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    __VN_Model *car = newModel("car");
    // The wheel gets no element here. The build has to add it, along with the relation to its
    // parent.
    newModel("wheel", car);
    load(car);
    load(VN_CHAP_CAMERAS, "aim", /*object=*/nullptr);
    load(VN_CHAP_LIGHTS, "lamp_int", &spot);

    // Each chapter starts with one element, at index 0, so the added one has index 1. For example,
    // the models become "car wheel", and relation 110 leads from the wheel to the car. For the
    // camera and the light just the interest was loaded, and the missing partner is added and
    // related to it.
    VN_graflistBuildFromElemDict(dict, &VN_RD, &VN_cid, /*wholeScene=*/0);
    EXPECT_EQ("car wheel", names(VN_CHAP_MODELS));
    EXPECT_EQ("110 car", relations(elem(VN_CHAP_MODELS, 1)));
    EXPECT_EQ("aim Camera", names(VN_CHAP_CAMERAS));
    EXPECT_EQ("1110 aim", relations(elem(VN_CHAP_CAMERAS, 1)));
    EXPECT_EQ("lamp_int Spot", names(VN_CHAP_LIGHTS));
    EXPECT_EQ("2110 lamp_int", relations(elem(VN_CHAP_LIGHTS, 1)));
    // Elements were added although the flag was 0, and the caller must find it unchanged.
    EXPECT_EQ(0, VN_addInDictionary);
}

TEST_F(Reconnect, MaterialsComeInTheOrderOfTheirRelations)
{
    __VN_Model *box = newModel("box"), *old = newModel("old");
    __VN_Material red = {}, blue = {};
    load(box);
    load(old);
    vn_elementOf(old)->isNew = VN_ELEM_SETTLED; // existed before the load
    // The elements lie in the order red, lost, blue, but the relations are added in the order
    // blue, lost, red. This shows which of the two orders counts.
    const int first = load(VN_CHAP_MATERIALS, "red", &red),
              lost = load(VN_CHAP_MATERIALS, "lost", /*object=*/nullptr),
              last = load(VN_CHAP_MATERIALS, "blue", &blue);
    for (const int material : {last, lost, first})
        relate(box->elem, material, VN_REL_MODEL_MATERIAL);
    relate(old->elem, first, VN_REL_MODEL_MATERIAL);

    apply(VN_CHAP_MODELS, VN_RELGR_RENDER, VN_REL_MODEL_MATERIAL);
    // The relation to "lost" leads to no object and takes no place, so three relations give two
    // materials without a gap.
    ASSERT_EQ(2, box->nbMtrl);
    EXPECT_EQ(&blue, box->mtrl[0]);
    EXPECT_EQ(&red, box->mtrl[1]);
    // The settled model has a relation to red too, but its materials aren't touched by the load.
    EXPECT_EQ(0, old->nbMtrl);
}

// Lists of textures are linked by a field of the texture. If two owners shared a texture, they would share the rest of
// their lists, or form a cycle.
TEST_F(Reconnect, NoTextureLiesInTwoLists)
{
    __VN_Model *one = newModel("one"), *two = newModel("two");
    __VN_LclMap maps[2] = {};
    load(one);
    load(two);
    for (__VN_LclMap &map : maps)
        load(VN_CHAP_TEXTURES2D, "map", &map);
    for (const int map : {0, 1})
        relate(one->elem, map, VN_REL_GLOBAL_TEXTURE2D);
    // The second model wants the same textures in reverse. With shared textures, maps[1] would
    // lead to maps[0], which already leads back to maps[1].
    for (const int map : {1, 0})
        relate(two->elem, map, VN_REL_GLOBAL_TEXTURE2D);

    VN_addInDictionary = 1;
    apply(VN_CHAP_MODELS, VN_RELGR_RENDER, VN_REL_GLOBAL_TEXTURE2D);
    EXPECT_EQ(2, one->nbTxt);
    // The first model keeps the loaded textures themselves, in the order of its relations, and
    // both of its pointers start at the same head.
    EXPECT_EQ(&maps[0], one->txt);
    EXPECT_EQ(&maps[0], one->gTxt);
    EXPECT_EQ(&maps[1], maps[0].next);
    EXPECT_EQ(nullptr, maps[1].next);

    // The second model may hold textures of its own but neither of the loaded ones. How many it
    // gets isn't fixed here; the length of the list just has to agree with nbTxt.
    int count = 0;
    for (__VN_LclMap *own = two->txt; own; ++count) {
        EXPECT_TRUE(own != &maps[0] && own != &maps[1]);
        // The link has to be read before the texture is disposed of. Afterwards two->txt is stale
        // until TearDown clears it.
        __VN_LclMap *next = own->next;
        VN_txt2dDispose(nullptr, &own);
        own = next;
    }
    EXPECT_EQ(two->nbTxt, count);
}

TEST_F(Reconnect, PathsWavesAndLightsFindTheirModels)
{
    __VN_Model *box = newModel("box"), *curve = newModel("curve"), icon = {};
    wave_list_struct wave = {};
    // A wave has no path of its own: the path is stored in the model that serves as its icon.
    wave.icon = &icon;
    for (__VN_Model *model : {box, curve})
        load(model);
    load(VN_CHAP_WAVES, "wave", &wave);
    load(VN_CHAP_LIGHTS, "lamp", &spot);
    load(VN_CHAP_CAMERAS, "eye", &camera);
    // The path is held by reference, so that the check sees the field as it is after apply(). The
    // source 0 is the first element of the wave, camera or light chapter.
    const struct {
        VN_ChapKind kind;
        int id, source;
        __VN_Model *&path;
    } cases[] = {{VN_CHAP_MODELS, VN_REL_MODEL_PATH, box->elem, box->path},
                 {VN_CHAP_WAVES, VN_REL_WAVE_PATH, 0, icon.path},
                 {VN_CHAP_CAMERAS, VN_REL_CAMERA_PATH, 0, camera.positionPath},
                 {VN_CHAP_CAMERAS, VN_REL_INTEREST_PATH, 0, camera.interestPath},
                 {VN_CHAP_LIGHTS, VN_REL_LIGHT_PATH, 0, spot.positionPath},
                 {VN_CHAP_LIGHTS, VN_REL_LIGHT_INTEREST_PATH, 0, spot.interestPath}};
    for (const auto &given : cases) {
        relate(given.source, curve->elem, given.id);
        apply(given.kind, VN_RELGR_TRANSFO, given.id);
        EXPECT_EQ(curve, given.path) << given.id;
    }

    // The list has one flag for each model element and is indexed by model->elem. Box is 0 and
    // curve is 1, so a single relation to the curve gives a list of two flags, {0, 1}.
    relate(0, curve->elem, VN_REL_SELECTIVE_MODELS);
    apply(VN_CHAP_LIGHTS, VN_RELGR_RENDER, VN_REL_SELECTIVE_MODELS);
    ASSERT_EQ(2, spot.selectiveCount);
    EXPECT_EQ(0, spot.selectiveList[box->elem]);
    EXPECT_EQ(1, spot.selectiveList[curve->elem]);
    free(spot.selectiveList);
}

TEST_F(Reconnect, AChainTakesItsSettingsFromTheEffector)
{
    // The joint lies between the two, so the search for the chain's root has to climb more than
    // one step from the effector.
    __VN_Model *root = newModel("root"), *effector = newModel("effector", newModel("joint", root));
    root->role = VN_ALGO_DYN_CHAIN;
    effector->role = VN_ALGO_DYN_EFFECTOR;
    __VN_DynaChnVars settings = {};
    root->chnVars = &settings;
    load(effector);
    // The relation takes over this array, so it comes from the heap and the test doesn't free it.
    auto *values = static_cast<float *>(VN_calloc(16, sizeof(float)));
    values[0] = 1;     // the position is locked
    values[5] = -2.9f; // the orientation, rounded towards zero
    values[15] = 3;    // the last setting
    relate(effector->elem, effector->elem, VN_REL_MODEL_DYNAMICS, values);

    apply(VN_CHAP_MODELS, VN_RELGR_TRANSFO, VN_REL_MODEL_DYNAMICS);
    EXPECT_EQ(1, settings.posLock);
    // Truncation turns -2.9 into -2, where rounding down would give -3.
    EXPECT_EQ(-2, settings.rotLock);
    EXPECT_EQ(3, settings.geomUpdate);
    // Once the values are in the chain's settings, the relation must no longer hold them.
    EXPECT_EQ(nullptr, vn_elementOf(effector)->forward.groups[VN_RELGR_TRANSFO].rels[0]->data);
    // The settings are a local of this test, and TearDown of the fixture doesn't clear this
    // pointer.
    root->chnVars = nullptr;
}

TEST_F(Reconnect, FittingsTakeTheStoredValues)
{
    __VN_Model *box = newModel("box"), *curve = newModel("curve"), *surface = newModel("surface");
    for (__VN_Model *model : {box, curve, surface})
        load(model);
    for (const int id : {VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING, VN_REL_NODE_SURFACE_FITTING,
                         VN_REL_BRANCH_SURFACE_FITTING}) {
        int count;
        float *values = vn_elemdictGenericRelDataAllocate(id, &count);
        // Each value is the id plus its position, so an expected number such as 223 shows both the
        // relation and the slot that a field was read from.
        for (int i = 0; i < count - 1; ++i)
            values[i] = static_cast<float>(id + i);
        values[count - 1] = id == VN_REL_BRANCH_CURVE_FITTING || id == VN_REL_NODE_SURFACE_FITTING; // 1: inactive
        // This relies on both ids of curve fittings being smaller than those of surface fittings.
        relate(box->elem, id < VN_REL_NODE_SURFACE_FITTING ? curve->elem : surface->elem, id, values);
        apply(VN_CHAP_MODELS, VN_RELGR_GEOM, id);
    }

    ASSERT_TRUE(box->nodeSplFit && box->branchSplFit && box->nodePtchFit && box->branchPtchFit);
    EXPECT_EQ(curve, box->nodeSplFit->curve);
    EXPECT_EQ(223, box->nodeSplFit->rotation);
    EXPECT_EQ(227, box->branchSplFit->translation.z);
    EXPECT_EQ(surface, box->nodePtchFit->surface);
    EXPECT_EQ(233, box->nodePtchFit->rotation.x);
    EXPECT_EQ(239, box->branchPtchFit->translation.z);
    // The stored flag has the opposite sense of the field: a last value of 1 gives active == 0.
    EXPECT_TRUE(box->nodeSplFit->active && !box->branchSplFit->active);
    EXPECT_TRUE(!box->nodePtchFit->active && box->branchPtchFit->active);

    free(box->nodeSplFit);
    free(box->branchSplFit);
    free(box->nodePtchFit);
    free(box->branchPtchFit);
    // The fixture doesn't reset these fields, so they must not keep the freed addresses.
    box->nodeSplFit = box->branchSplFit = nullptr;
    box->nodePtchFit = box->branchPtchFit = nullptr;
}

TEST_F(Reconnect, ClustersAreFoundByTheirNames)
{
    __VN_Model *car = newModel("car");
    kluster left = {}, carRight = {};
    left.name = strdup("Left");
    carRight.name = strdup("carRight");
    left.next = &carRight;
    car->klusters = &left;
    load(car);
    // The camera's address is a wrong object on purpose. An element without a matching cluster
    // must end up with null and not keep what it had.
    for (const char *name : {"carLeft", "carRight", "carGone", "c", "formerLeft"})
        relate(car->elem, load(VN_CHAP_CLUSTERS, name, &camera), VN_REL_MODEL_CLUSTER);

    vn_edUpdateClusterPointers(dict);
    // "carLeft" is the model's name followed by the cluster's name, and "carRight" is the
    // cluster's name as a whole. "c" is shorter than the model's name, so nothing can be cut off
    // its front.
    EXPECT_EQ(&left, elem(VN_CHAP_CLUSTERS, 0)->data);
    EXPECT_EQ(&carRight, elem(VN_CHAP_CLUSTERS, 1)->data);
    EXPECT_EQ(nullptr, elem(VN_CHAP_CLUSTERS, 2)->data);
    EXPECT_EQ(nullptr, elem(VN_CHAP_CLUSTERS, 3)->data);
    EXPECT_EQ(&left, elem(VN_CHAP_CLUSTERS, 4)->data); // the model had another name when the cluster was saved
    free(left.name);
    free(carRight.name);
}

TEST_F(Reconnect, WeightCurvesAreNamedAfterTheirShape)
{
    // Just the address of this number matters: it stands for the shape's object and is passed to
    // both curves as well.
    int keys = 0;
    load(VN_CHAP_SHAPES, "walkingShp", &keys);
    fcurve *curves[] = {VN_fcurveAllocate(VN_FCV_SHAPE_WEIGHTS, &keys),
                        VN_fcurveAllocate(VN_FCV_SHAPE_WEIGHTS, &keys)};
    VN_addInDictionary = 1;
    for (fcurve *curve : curves)
        VN_edFcvAdd(curve, elem(VN_CHAP_SHAPES, 0), chapter(VN_CHAP_SHAPES), 0);

    vn_edUpdateWeightFcvNames(dict);
    for (const int number : {0, 1}) {
        // Both curves have the same type and thus the same base name, so the number keeps them
        // apart. The full name starts with the first eight characters of the shape: "walkingShp"
        // becomes "walkingS".
        const std::string name = VN_fcvGetName(curves[number]) + std::to_string(number);
        EXPECT_EQ(name, vn_elementOf(curves[number])->listNode->name);
        EXPECT_EQ("walkingS." + name, curves[number]->name);
    }
    VN_edFcvDispose(&keys, chapter(VN_CHAP_SHAPES), VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS,
                    VN_ATTR_SHAPE_WEIGHTS);
    for (fcurve *&curve : curves)
        VN_fcurveDispose(&curve);
}

// A material frees its shader. If another material shared the shader, it would be left with a dangling pointer.
TEST_F(Reconnect, NoShaderHasTwoOwners)
{
    __VN_UDF *gloss = VN_udfAllocate();
    VN_udfSetName(gloss, "gloss");
    gloss->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
    const int shader = load(VN_CHAP_MATERIAL_SHADERS, "gloss", gloss);
    __VN_Material red = {}, blue = {};
    // Both materials point to the same shader element. The chapters are passed explicitly, because
    // the rule for shader instances allows any chapter on either side.
    for (__VN_Material *material : {&red, &blue})
        VN_elemdictAddUnCompleteRelation(
            dict, &VN_RD, chapter(VN_CHAP_MATERIALS), chapter(VN_CHAP_MATERIAL_SHADERS),
            load(VN_CHAP_MATERIALS, "paint", material), shader, VN_REL_SHADER_INSTANCE, 1, 0, nullptr, 1);

    VN_addInDictionary = 1; // as after all elements are read
    vn_edUpdateUdfPointers(dict, /*wholeScene=*/0);
    // The first material keeps the shader, and the second gets one of its own under the next free
    // name.
    EXPECT_EQ("550 gloss", relations(elem(VN_CHAP_MATERIALS, 0)));
    EXPECT_EQ("550 gloss1", relations(elem(VN_CHAP_MATERIALS, 1)));
    VN_edMaterialRemoveShader(&red);
    // The removed element leaves an empty place, shown as "-", so the index of "gloss1" stays
    // valid.
    EXPECT_EQ("- gloss1", names(VN_CHAP_MATERIAL_SHADERS));
    EXPECT_STREQ("gloss1", VN_udfGetName(blue.materialShader));
    VN_edMaterialRemoveShader(&blue);
}

TEST_F(Reconnect, ShadersTakeThePlaceOfTheirPlaceholders)
{
    // Owns the shaders of this test. They lie on the heap one by one, so the pointers returned
    // below stay valid when the vector grows.
    std::vector<std::unique_ptr<__VN_UDF>> made;
    const auto shader = [&](const char *name) {
        made.emplace_back(new __VN_UDF())->name = strdup(name);
        return made.back().get();
    };
    const auto own = [&](int ownerChapter, int owner, VN_ChapKind kind, int index) {
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, ownerChapter, chapter(kind), owner, index,
                                         VN_REL_SHADER_INSTANCE, 1, 0, nullptr, 1);
    };

    __VN_Material material = {};
    __VN_LclMap map = {};
    __VN_UDF *gloss = shader("gloss"), *sky = shader("sky");
    // This placeholder has the same name as the loaded shader but is another object, so the test
    // can tell whether it was replaced.
    material.materialShader = shader("gloss");
    material.volumeShader = shader("fog"); // the shader's file is missing
    load(VN_CHAP_MATERIALS, "red", &material);
    load(VN_CHAP_TEXTURES2D, "map", &map);
    own(chapter(VN_CHAP_MATERIALS), 0, VN_CHAP_MATERIAL_SHADERS,
        load(VN_CHAP_MATERIAL_SHADERS, "gloss", gloss));
    // A missing object must clear the material's field and remove the element too.
    own(chapter(VN_CHAP_MATERIALS), 0, VN_CHAP_VOLUME_SHADERS,
        load(VN_CHAP_VOLUME_SHADERS, "fog", /*object=*/nullptr));
    own(chapter(VN_CHAP_TEXTURES2D), 0, VN_CHAP_ENVIRON_SHADERS, load(VN_CHAP_ENVIRON_SHADERS, "sky", sky));

    // Two output shaders with the same name each have an element. A third shader has none.
    VN_elemdictCreateDefaultDsc(dict);
    __VN_UDF *first = shader("blur"), *second = shader("blur");
    load(VN_CHAP_OUTPUT_SHADERS, "blur", first);
    load(VN_CHAP_OUTPUT_SHADERS, "blur1", second);
    // These settings are global, so the test resets them at its end.
    VN_MentalRay &settings = VN_defaultControl.tracer;
    settings.mroutshd = static_cast<__VN_UDF **>(VN_calloc(3, sizeof(__VN_UDF *)));
    settings.mrnotshd = 3;
    settings.mroutshd[0] = shader("blur");
    settings.mroutshd[1] = shader("blur");
    __VN_UDF *unknown = settings.mroutshd[2] = shader("unknown");

    vn_edUpdateUdfPointers(dict, /*wholeScene=*/1);
    EXPECT_EQ(gloss, material.materialShader);
    EXPECT_EQ(nullptr, material.volumeShader);
    EXPECT_EQ("-", names(VN_CHAP_VOLUME_SHADERS));
    EXPECT_EQ(sky, map.shader);
    // The names are equal, so the order decides: the first "blur" gets the element "blur" and the
    // second gets "blur1".
    EXPECT_EQ(first, settings.mroutshd[0]);
    EXPECT_EQ(second, settings.mroutshd[1]);
    EXPECT_EQ("blur blur1", names(VN_CHAP_OUTPUT_SHADERS));
    // The unknown shader has to go, but whether its slot is emptied or the array gets shorter is
    // left open.
    for (int i = 0; i < settings.mrnotshd; ++i)
        EXPECT_NE(unknown, settings.mroutshd[i]);

    free(settings.mroutshd);
    settings.mroutshd = nullptr;
    settings.mrnotshd = 0;
    for (const auto &udf : made)
        free(udf->name);
}

TEST_F(Reconnect, RootModelsStandWhereTheSceneSays)
{
    __VN_Model *box = newModel("box");
    load(box);
    // Three values each for scaling, rotation and translation, so trans.x is the seventh value, 7.
    const float placement[9] = {1, 2, 3, 0.1f, 0.2f, 0.3f, 7, 8, 9};
    memcpy(vn_elementOf(box)->srt, placement, sizeof placement);
    vn_elementOf(box)->hasSrt = 1;
    vn_edUpdateRootModelSRT(dict);
    EXPECT_EQ(3, box->scal.z);
    EXPECT_FLOAT_EQ(0.2f, box->vrot.y);
    EXPECT_EQ(7, box->trans.x);
    // The placement is used once; the cleared flag keeps a later call from applying it again.
    EXPECT_EQ(0, vn_elementOf(box)->hasSrt);
}

} // namespace
