/*
 * Sets up a material and the global VN_ren by hand, runs VN_materials and checks what it derives:
 * render flags, lit colours, power tables and blur tables. VN_ren works both ways, as it supplies
 * the switches for reflection and refraction and receives the ray tracing bit. The last test goes
 * through VN_processMaterials instead, which finds textures by the relations of a dictionary.
 */
#include <math.h>

#include "core/matter/render/messages.h"
#include "core/render/frame.h"
#include "core/render/render_flags.h"
#include "tests/render/render_scene.h"

class RenderMaterials : public RenderScene
{
};

TEST_F(RenderMaterials, KnowHowLightReachesThem)
{
    struct Case {
        const char *what;
        float reflect, transp, refraction;
        int doreflct, dorefrct, method;
        uint32_t flags;
        // Compared with the masked bit itself, so 1 means that VN_TRACES_RAYS is set.
        int traced;
    };
    // What an opaque material gets. A film loses the one-sided flag, as its back shows through,
    // while refractive glass keeps it.
    constexpr uint32_t plain = VN_RENDER_SMOOTH | VN_RENDER_ONE_SIDED;
    const Case cases[] = {
        {"matt", 0, 0, 1, 1, 1, 0, plain, 0},
        {"a hundredth doesn't count", 0.01f, 0.01f, 1.5f, 1, 1, 0, plain, 0},
        {"a mirror", 0.5f, 0, 1, 1, 1, 0, plain | VN_RENDER_TRACED_REFLECTION, 1},
        {"a mirror without reflections", 0.5f, 0, 1, 0, 1, 0, plain, 0},
        {"a film shows its back", 0, 0.5f, 1, 1, 1, 0, VN_RENDER_SMOOTH | VN_RENDER_TRANSPARENT, 0},
        {"glass", 0, 0.5f, 1.5f, 1, 1, 0, plain | VN_RENDER_REFRACTIVE, 1},
        {"glass without refraction", 0, 0.5f, 1.5f, 1, 0, 0, VN_RENDER_SMOOTH | VN_RENDER_TRANSPARENT, 0},
        {"a mirror that shows a picture", 0.5f, 0, 1, 1, 1, VN_T2D_REFLECTION,
         plain | VN_RENDER_MAPPED_REFLECTION, 0},
        {"one that shows the scene too", 0.5f, 0, 1, 1, 1, VN_T2D_TRACED_REFLECTION,
         plain | VN_RENDER_TRACED_REFLECTION, 1},
    };
    writePicture("sky", 2, 2);
    __VN_Material *material = addMaterial("look");
    __VN_LclMap *texture = newTexture("sky");
    for (const Case &c : cases) {
        material->reflect = c.reflect;
        material->transp = c.transp;
        material->refraction = c.refraction;
        material->texture2D = c.method ? texture : nullptr;
        texture->method = int16_t(c.method);
        VN_ren.doreflct = int16_t(c.doreflct);
        VN_ren.dorefrct = int16_t(c.dorefrct);
        // Cleared so that a bit left by an earlier case can't pass for this one's.
        VN_ren.rtflags = 0;
        VN_materials();
        EXPECT_EQ(c.flags, material->renderFlags) << c.what;
        EXPECT_EQ(c.traced, VN_ren.rtflags & VN_TRACES_RAYS) << c.what;
    }
    EXPECT_FLOAT_EQ(0.5f, material->work.reflect);
    EXPECT_FLOAT_EQ(0.15f, material->work.litAmbient.red) << "ambient colour in the scene's ambient light";
    // The texture was attached without vn_textureLink, so it is detached by hand before TearDown
    // handles the material's links.
    material->texture2D = nullptr;
}

TEST_F(RenderMaterials, HaveTheirPowersInTables)
{
    __VN_Material *material = addMaterial("look");
    material->exponent = 2;
    VN_materials();
    // Entry 100 stands for 0.5, whose square is 0.25. Value plus slope gives the next entry, 0.505
    // squared or 0.255025, so entries are 0.005 apart.
    EXPECT_FLOAT_EQ(0.25f, material->specularTable[100].value);
    EXPECT_NEAR(0.255025f, material->specularTable[100].value + material->specularTable[100].slope, 1e-6);

    material->exponent = 0;
    VN_materials();
    for (const VN_PowEntry &entry : material->specularTable)
        EXPECT_EQ(1, entry.value);
}

TEST_F(RenderMaterials, BlurReflectionsAlikeInEachRender)
{
    __VN_Material *material = addMaterial("look");
    material->reflectBlur.amount = 0.5f;
    VN_ren.sampling = 2;
    VN_materials();
    ASSERT_NE(nullptr, material->reflectBlur.table);
    const auto *block = material->reflectBlur.table[200];
    // A copy of the nine offsets, 18 floats, so that the comparison below holds even if the second
    // call rebuilds the table in place.
    const std::vector<float> first(&block[0][0], &block[9][0]);
    EXPECT_EQ(0, block[4][0]);
    EXPECT_EQ(0, block[4][1]);
    for (int i = 0; i < 9; ++i)
        EXPECT_LE(hypotf(block[i][0], block[i][1]), 0.5f);

    VN_materials();
    const auto *again = material->reflectBlur.table[200];
    EXPECT_EQ(first, std::vector<float>(&again[0][0], &again[9][0]));
}

TEST_F(RenderMaterials, FatalErrorsLeaveTheRender)
{
    EXPECT_THROW(vn_fatal("no ", "way", 0), vn_RenderStopped);
}

TEST_F(RenderMaterials, OfARenderDictionaryFollowRelations)
{
    writePicture("sky", 2, 2);
    __VN_Material *material = addMaterial("look");
    __VN_LclMap *texture = addTexture(material, "sky");
    texture->transparency = 1;
    VN_updTxt2dEffects(texture);
    VN_processMaterials(dict);
    EXPECT_FALSE(material->renderFlags & VN_RENDER_TRANSPARENT);

    // The link made by addTexture isn't enough: the texture counts once the dictionary relates it
    // to the material. Its transparency of 1 then becomes 1/255, about 0.003922.
    VN_dictAddT2dLclRelations(dict, 0, texture);
    VN_processMaterials(dict);
    EXPECT_TRUE(material->renderFlags & VN_RENDER_TRANSPARENT);
    EXPECT_FLOAT_EQ(0.003922f, texture->renderAmount[4]);
}
