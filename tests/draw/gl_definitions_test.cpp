/*
 * Checks which definitions of materials, lights and textures reach the GL, and from which ancestor
 * a model takes its material and texture. A test adds objects to dict, runs a define function
 * while gl::record collects the calls, and compares the text or number of those that matter.
 * Materials and textures remember what is already defined, so the order of the define calls within
 * a test counts: a second run without a change must send nothing.
 */
#include "draw/gl_definitions.h"

#include <algorithm>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve_types.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/picture/picture.h"
#include "draw/gl_layer.h"
#include "platform/gl/gl_test.h"
#include "tests/database/current_scene.h"

namespace
{

int stops() // a stop function that returns true at every second call
{
    // The count outlives a test. Starting from an even count, the first question is answered with
    // 0 and the second with 1, which lets one object through before the stop.
    static int asked = 0;
    return ++asked % 2 == 0;
}

struct GlDefinitions : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        gl::resetAll();
        gl::canvas(20, 20);
        gl::RGBmode();
        gl::gconfig();
        VN_glMmodeMviewing();
        props.glbVar = &shared;
    }
    void TearDown() override
    {
        gl::resetAll();
        CurrentScene::TearDown();
    }

    // Runs work and keeps the recorded calls that begin with name, each closed by a newline, so
    // that number can count the lines. An empty result means that no such call was made.
    static std::string calls(const char *name, const std::function<void()> &work)
    {
        std::string text;
        for (const std::string &call : gl::record(work))
            if (call.starts_with(name))
                text += call + "\n";
        return text;
    }
    static int number(const char *name, const std::function<void()> &work)
    {
        const std::string text = calls(name, work);
        return int(std::count(text.begin(), text.end(), '\n'));
    }

    VN_GpropsGbl shared = VN_gpropsGblDef;
    VN_GraphicProps props = {};
};

} // namespace

TEST_F(GlDefinitions, MaterialsShowWhatTheirShadingKnows)
{
    __VN_Material material = VN_defaultMaterial;
    material.ambient = {0.25f, 0, 0, 0};
    material.diffuse = {0, 0.5f, 0, 0};
    material.specular = {0, 0, 1, 0};
    material.exponent = 200;
    material.alpha = 0.5f;
    add(VN_CHAP_MATERIALS, "paint", &material);

    // The third number counts the floats after it, including the closing 0: constant shading sends
    // 4 + 2 + 2 + 1 = 9. Constant shading leaves the ambient colour out, Phong adds the specular
    // one and cuts the exponent of 200 to 128, and shadow-only sends black with alpha 0.
    const struct {
        int shading;
        const char *defined;
    } cases[] = {
        {VN_SHADING_CONSTANT, "lmdef(0, 2, 9, 3, 0, 0.5, 0, 5, 0, 7, 0.5, 0)\n"},
        {VN_SHADING_LAMBERT, "lmdef(0, 2, 13, 2, 0.25, 0, 0, 3, 0, 0.5, 0, 5, 0, 7, 0.5, 0)\n"},
        {VN_SHADING_PHONG, "lmdef(0, 2, 17, 4, 0, 0, 1, 2, 0.25, 0, 0, 3, 0, 0.5, 0, 5, 128, 7, 0.5, 0)\n"},
        {VN_SHADING_SHADOW_ONLY, "lmdef(0, 2, 13, 2, 0, 0, 0, 3, 0, 0, 0, 5, 0, 7, 0, 0)\n"}};
    for (const auto &test : cases) {
        material.shadingModel = int16_t(test.shading);
        // The fields are written directly, so the flag has to be set by hand. Defining clears it,
        // which the check after the loop relies on.
        material.dirty = 1;
        EXPECT_EQ(test.defined, calls("lmdef", [&] { VN_matDefineAll(dict, &props); }));
    }
    EXPECT_EQ("", calls("lmdef", [&] { VN_matDefineAll(dict, &props); })) << "nothing changed";
}

TEST_F(GlDefinitions, WhatWasStoppedIsDefinedByTheNextDraw)
{
    __VN_Material materials[3] = {VN_defaultMaterial, VN_defaultMaterial, VN_defaultMaterial};
    for (__VN_Material &material : materials) {
        material.dirty = 1;
        add(VN_CHAP_MATERIALS, "paint", &material);
    }

    props.stopFct = stops;
    EXPECT_EQ(1, number("lmdef", [&] { EXPECT_EQ(VN_DRAW_STOPPED, VN_matDefineAll(dict, &props)); }));

    int count = 0, *list = nullptr;
    VN_matGetDirtyList(dict, &count, &list, &props);
    // Positions count from 0: material 0 was defined, 1 and 2 are left. The list is allocated by
    // the callee and must be freed here.
    EXPECT_EQ((std::vector<int>{1, 2}), std::vector<int>(list, list + count));
    free(list);

    props.stopFct = nullptr;
    EXPECT_EQ(2, number("lmdef", [&] { EXPECT_EQ(VN_DRAW_DONE, VN_matDefineAll(dict, &props)); }));
}

TEST_F(GlDefinitions, EightLightsShineAndTheHeadLightReplacesThem)
{
    std::vector<light> lights(10, VN_defaultLight);
    lights[0].visible = 0;
    lights[2].selective = 1;
    for (light &source : lights)
        add(VN_CHAP_LIGHTS, "lamp", &source);

    EXPECT_EQ(8, number("lmbind", [&] { VN_lightDefineAll(dict, &props); }));
    ASSERT_EQ(1, VN_selLights.count);
    EXPECT_EQ(&lights[2], VN_selLights.entries[0].source);
    // Light 0 is hidden and takes no slot, so light 1 gets slot 0 and light 2 gets slot 1. Of the
    // nine visible lights the last finds no slot.
    EXPECT_EQ(1, VN_selLights.entries[0].slot);

    // Lights 1 and 2 stay visible. The next run fills two slots, so the head light must take over
    // the first and unbind the second, which is what binding 0 to 1101 does.
    for (int i = 3; i < 10; ++i)
        lights[i].visible = 0;
    VN_lightDefineAll(dict, &props);
    props.headLight = 1;
    EXPECT_EQ("lmbind(1100, 1)\nlmbind(1101, 0)\n",
              calls("lmbind", [&] { VN_lightDefineAll(dict, &props); }));
    EXPECT_EQ(0, VN_selLights.count);
}

TEST_F(GlDefinitions, ASpotLightAndItsInterestShineOnce)
{
    light spot = VN_defaultLight, lamp = VN_defaultLight;
    add(VN_CHAP_LIGHTS, "spot", &spot);
    add(VN_CHAP_LIGHTS, "interest", &spot);
    add(VN_CHAP_LIGHTS, "lamp", &lamp);
    // The spot light is listed twice but gets one definition and one slot; the lamp follows in the
    // next.
    EXPECT_EQ("lmbind(1100, 1)\nlmbind(1101, 2)\n",
              calls("lmbind", [&] { VN_lightDefineAll(dict, &props); }));
}

TEST_F(GlDefinitions, AHiddenLightDoesNotShine)
{
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT), *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    const auto shining = [&] { return number("lmdef", [&] { VN_lightDefineAll(dict, &props); }); };
    const int both = shining();
    // Selects the node of the spot light alone, so that hiding leaves its interest and the lamp
    // visible. One definition fewer must be sent.
    VN_selectGrafnode(list, VN_findGlData(list, spot, VN_GRAF_SPOT), VN_ONLY_NODE);
    VN_toggleHideGlSelected(list, /*keepSelection=*/1);
    EXPECT_EQ(both - 1, shining()) << "though its interest is still visible";
    VN_unhideGlAll(list);
    EXPECT_EQ(both, shining());
    // The nodes point to the lights, so the list is emptied before the lights are freed.
    VN_graflistClear(list);
    free(spot);
    free(lamp);
}

TEST_F(GlDefinitions, TexturesThatHaveNoPictureDontKeepTheOthersAway)
{
    std::vector<uint32_t> pixels(16, 0xff0000ff);
    VN_PictureRGBA picture = {4, 4, 1, 3, 1, pixels.data()};
    std::string red = testing::TempDir() + "red", missing = testing::TempDir() + "missing";
    ASSERT_EQ(1, VN_pictureRGBAWrite(red.c_str(), &picture, nullptr));

    // The texture without a picture comes first, so giving up at its failure would leave the
    // second one undefined.
    __VN_LclMap textures[2] = {VN_defaultMap, VN_defaultMap};
    textures[0].picName = missing.data();
    textures[1].picName = red.data();
    for (__VN_LclMap &texture : textures) {
        texture.method = VN_T2D_XY;
        texture.glTexId = add(VN_CHAP_TEXTURES2D, "cloth", &texture);
    }
    add(VN_CHAP_TEXTURES2D, "shared", &textures[1]);

    VN_txtReset(dict, &props);
    testing::internal::CaptureStderr();
    EXPECT_EQ("texdef2d(3, 3, 4, 4)\n", calls("texdef2d", [&] { VN_txtDefineAll(dict, &props); }));
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("ERROR: TEXTURE"));
    EXPECT_EQ(nullptr, props.txtCache);
    EXPECT_EQ(0, number("texdef2d", [&] { VN_txtDefine(&textures[1], &props); })) << "nothing changed";
}

TEST_F(GlDefinitions, TexturesShareAPictureUntilOneOfThemChanges)
{
    std::vector<uint32_t> pixels(16, 0xff0000ff);
    VN_PictureRGBA picture = {4, 4, 1, 3, 1, pixels.data()};
    std::string red = testing::TempDir() + "red", other = testing::TempDir() + "other";
    ASSERT_EQ(1, VN_pictureRGBAWrite(red.c_str(), &picture, nullptr));
    ASSERT_EQ(1, VN_pictureRGBAWrite(other.c_str(), &picture, nullptr));

    __VN_LclMap textures[2] = {VN_defaultMap, VN_defaultMap};
    for (__VN_LclMap &texture : textures) {
        texture.picName = red.data();
        add(VN_CHAP_TEXTURES2D, "cloth", &texture);
        texture.glTexId = 0;
    }
    VN_txtReset(dict, &props);
    EXPECT_EQ("texdef2d(2, 3, 4, 4)\n", calls("texdef2d", [&] { VN_txtDefineAll(dict, &props); }));
    EXPECT_EQ(0, textures[1].glUpdate & VN_UPDATE_PICTURE) << "nothing is left to read";

    // The other file holds the same pixels, but sharing goes by the name of the picture, so the
    // changed texture gets a definition of its own, number 3.
    textures[1].picName = other.data();
    EXPECT_EQ("texdef2d(3, 3, 4, 4)\n", calls("texdef2d", [&] { VN_txtDefineAll(dict, &props); }));

    // Both textures have one picture, but repeat it differently
    textures[0].uRepeat = 2;
    textures[1].uRepeat = 4;
    textures[1].picName = red.data();
    textures[1].glTexId = 0;
    VN_txtReset(dict, &props);
    EXPECT_EQ(2, number("texdef2d", [&] { VN_txtDefineAll(dict, &props); }));
}

// The number of repeats and some other settings belong to the definition of a texture. Any change of them must define
// it anew.
TEST_F(GlDefinitions, ATextureThatIsLaidOtherwiseIsDefinedAnew)
{
    std::vector<uint32_t> pixels(16, 0xff0000ff);
    VN_PictureRGBA picture = {4, 4, 1, 3, 1, pixels.data()};
    std::string red = testing::TempDir() + "red";
    ASSERT_EQ(1, VN_pictureRGBAWrite(red.c_str(), &picture, nullptr));
    __VN_LclMap texture = VN_defaultMap;
    texture.picName = red.data();
    texture.glTexId = add(VN_CHAP_TEXTURES2D, "cloth", &texture);
    const auto define = [&] { VN_txtDefine(&texture, &props); };
    VN_txtReset(dict, &props);
    define();
    for (const int type : {VN_FCV_TEXTURE2D_REPEATS_U, VN_FCV_TEXTURE2D_REPEATS_V, VN_FCV_TEXTURE2D_SWAP,
                           VN_FCV_TEXTURE2D_ALTERNATE_U, VN_FCV_TEXTURE2D_ALTERNATE_V}) {
        VN_AttributeValue value = {};
        ASSERT_TRUE(VN_text2dGetParam(type, &texture, nullptr, &value)) << type;
        // VN_text2dGetParam tells the type of the setting, which decides the member of the union
        // to fill. The new value has to differ from the old one, or nothing would need defining.
        value.type == VN_TYP_INTEGER ? void(value.value.i = 4) : void(value.value.h = 1);
        ASSERT_TRUE(VN_text2dSetParam(type, &texture, &value)) << type;
        EXPECT_EQ(1, number("texdef2d", define)) << type;
    }

    // Curves write the scale directly. The picture is defined as closed only if it goes exactly once round the model.
    texture.uWrap = 1;
    texture.uScale = 1;
    define();
    // Starting closed at scale 1: 0.5 opens the texture and defines it anew, 0.4 leaves it open
    // and sends nothing, 1 closes it again, and a repeated 1 sends nothing.
    for (const auto &[scale, definitions] : {std::pair(0.5f, 1), {0.4f, 0}, {1.0f, 1}, {1.0f, 0}}) {
        texture.uScale = scale;
        EXPECT_EQ(definitions, number("texdef2d", define)) << scale;
    }
}

TEST_F(GlDefinitions, ModelsTakeWhatTheNearestFatherHas)
{
    // leaf has neither material nor texture. The two are looked up separately: the texture comes
    // from son, the materials from root, one step further up.
    __VN_Model *root = newModel("root"), *son = newModel("son", root), *leaf = newModel("leaf", son);
    __VN_Material paint = VN_defaultMaterial, *painted[] = {&paint, &paint};
    __VN_LclMap cloth = VN_defaultMap;
    root->mtrl = painted;
    root->nbMtrl = 2;
    son->txt = &cloth;

    __VN_Material **materials;
    __VN_LclMap *texture;
    int count;
    VN_findMatInfo(leaf, &materials, &count, &texture);
    EXPECT_EQ(painted, materials);
    EXPECT_EQ(2, count);
    EXPECT_EQ(&cloth, texture);

    root->mtrl = nullptr;
    root->nbMtrl = 0;
    son->txt = nullptr;
    VN_findMatInfo(leaf, &materials, &count, &texture);
    // With nothing set up to the root, the result is still an array, with the default material as
    // its one entry, while the texture is null.
    EXPECT_EQ(&VN_defaultMaterial, materials[0]);
    EXPECT_EQ(1, count);
    EXPECT_EQ(nullptr, texture);
}
