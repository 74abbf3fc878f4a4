/*
 * Checks how the materials, textures and shaders that models hold become elements of the scene,
 * and how elements with equal names get new ones. The first test builds a small hierarchy, runs
 * VN_dbConvertModelInternals2DB on its top and compares the names and relations that the
 * dictionary then has. The others fill the chapter of waves with names and run
 * VN_dbCheckDuplicateNames, which numbers duplicates but leaves shared elements and those of other
 * scenes alone.
 */
#include "core/database/elemdict/elemname.h"
#include "core/database/relation.h"
#include "core/database/scenefile/model_internals.h"
#include "core/deform/envelope.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/system/alloc.h"
#include "tests/database/current_scene.h"
#include "tests/database/sample_appearance.h"

using ModelInternals = CurrentScene;

// The model gets an array for one pointer, but the material stays with the caller, who has to set
// nbMtrl back to zero before disposing of it.
static void giveMaterial(__VN_Model *model, __VN_Material *material)
{
    model->mtrl = static_cast<__VN_Material **>(VN_calloc(1, sizeof(__VN_Material *)));
    model->mtrl[0] = material;
    model->nbMtrl = 1;
}

TEST_F(ModelInternals, BecomeElementsOfTheScene)
{
    __VN_Model *wall = addModel("wall"), *brick = addModel("brick", wall), *last = addModel("last", wall);
    __VN_Material *material = sampleMaterial();
    giveMaterial(brick, material);
    last->txt = last->gTxt = sampleTexture2d("sky.pic");
    last->nbTxt = 1;
    __VN_Texture3D *grain = last->txt3D = sampleTexture3d();
    wall->envRole = VN_ENV_LOCAL;

    for (int round = 0; round < 2; ++round) { // the second round must add nothing
        VN_dbConvertModelInternals2DB(wall, /*force=*/0);
        EXPECT_EQ("wall1", names(VN_CHAP_MATERIALS));
        // Two 2D textures come from the material and one from the model last, hence bricks1 and
        // bricks2 in relations of the material and bricks3 in one of last.
        EXPECT_EQ(3, dict->chapters[chapter(VN_CHAP_TEXTURES2D)].nbElems);
        EXPECT_EQ("oak1 oak2", names(VN_CHAP_TEXTURES3D));
        EXPECT_EQ("plaster1", names(VN_CHAP_MATERIAL_SHADERS));
        EXPECT_EQ("veil1", names(VN_CHAP_SHADOW_SHADERS));
        EXPECT_EQ("rust1 rust2 rust3", names(VN_CHAP_TEXTURE2D_SHADERS));

        EXPECT_EQ("207 wall", relations(vn_elementOf(wall)));
        EXPECT_EQ("110 wall, 300 wall1", relations(vn_elementOf(brick)));
        EXPECT_EQ("110 wall, 400 bricks3, 500 oak2", relations(vn_elementOf(last)));
        EXPECT_EQ("401 bricks1, 401 bricks2, 501 oak1, 550 plaster1, 550 veil1",
                  relations(elem(VN_CHAP_MATERIALS, 0)));
    }

    VN_graflistClear(list);
    brick->nbMtrl = 0;
    disposeMaterial(material);
    // The texture is freed here by the test, so the model must let go of it first.
    last->txt3D = nullptr;
    VN_txt3dFree(nullptr, grain);
}

struct Duplicates {
    std::initializer_list<const char *> before;
    const char *after, *guards;
};

TEST_F(ModelInternals, DuplicateNamesGetNumbers)
{
    // Numbers go on behind the highest in use for the name: with a_2 present, the second a becomes
    // a_3 though a_1 is free.
    static const Duplicates cases[] = {
        {{"car", "car", "car"}, "car car_1 car_2", "the first keeps its name"},
        {{"box", "box", "box_1"}, "box box_2 box_1", "numbers go on behind the present ones"},
        {{"a", "a", "a_2"}, "a a_3 a_2", "a number that is taken is passed over"},
        {{"a", "a.1", "a"}, "a a.1 a_1", "a name between two others of one name"},
    };
    const int waves = chapter(VN_CHAP_WAVES);
    for (const Duplicates &one : cases) {
        // Each case needs an empty chapter, or the names of the one before would count as taken.
        VN_elemlistDisposeElements(&dict->chapters[waves], /*keepSelectedNodes=*/0);
        for (const char *name : one.before)
            add(VN_CHAP_WAVES, name, nullptr);
        VN_dbCheckDuplicateNames(dict);
        EXPECT_EQ(one.after, names(VN_CHAP_WAVES)) << one.guards;
    }

    // A long name must not lose the number at its end, since it would then have the file of another element.
    VN_elemlistDisposeElements(&dict->chapters[waves], /*keepSelectedNodes=*/0);
    const std::string longest(99, 'x');
    for (int i = 0; i < 2; ++i)
        add(VN_CHAP_WAVES, longest.c_str(), nullptr);
    VN_dbCheckDuplicateNames(dict);
    // The name is shortened to make room: 97 of the 99 letters and the two characters _1 give 99
    // again.
    EXPECT_EQ(longest + " " + longest.substr(2) + "_1", names(VN_CHAP_WAVES));

    // Of two elements with one name the loaded one is renamed, whatever their order.
    VN_elemlistDisposeElements(&dict->chapters[waves], /*keepSelectedNodes=*/0);
    add(VN_CHAP_WAVES, "sea", nullptr);
    elem(VN_CHAP_WAVES, add(VN_CHAP_WAVES, "sea", nullptr))->isNew = VN_ELEM_SETTLED;
    elem(VN_CHAP_WAVES, 0)->isNew = VN_ELEM_LOADING;
    VN_dbCheckDuplicateNames(dict);
    EXPECT_EQ("sea_1 sea", names(VN_CHAP_WAVES));

    // Deleted elements don't count: a scene that replaces another keeps its names.
    VN_elemlistDisposeElements(&dict->chapters[waves], /*keepSelectedNodes=*/0);
    elem(VN_CHAP_WAVES, add(VN_CHAP_WAVES, "sea", nullptr))->deleteState = VN_ELEM_DELETED;
    elem(VN_CHAP_WAVES, add(VN_CHAP_WAVES, "sea", nullptr))->isNew = VN_ELEM_LOADING;
    VN_dbCheckDuplicateNames(dict);
    // The deleted sea is still in the chapter at index 0, so the new one is looked up at index 1.
    EXPECT_STREQ("sea", elem(VN_CHAP_WAVES, 1)->listNode->name);
}

TEST_F(ModelInternals, NamesOfOtherScenesAndSharedOnesStay)
{
    add(VN_CHAP_WAVES, "sea", nullptr);
    const int shared = add(VN_CHAP_WAVES, "sea", nullptr), other = add(VN_CHAP_WAVES, "sea", nullptr);
    elem(VN_CHAP_WAVES, shared)->shared = 1;
    // The prefix stands for another scene, in which the name sea may occur again.
    elem(VN_CHAP_WAVES, other)->listNode->prefix = strdup("storm");
    vn_dbListNodeSetName(elem(VN_CHAP_WAVES, other)->listNode, "sea");
    VN_dbCheckDuplicateNames(dict);
    EXPECT_EQ("sea sea sea", names(VN_CHAP_WAVES));
}
