/*
 * Checks the 2D texture record and its ties to models and materials: effect switches, comparison,
 * copies, wrapping, and the chains in which textures hang. Table tests change a field in a stack
 * copy of the default record and look at the outcome. Tests whose textures own memory take them
 * from the fixture, which disposes of them at the end. Being in a chain and having a relation in
 * the database are separate things that the tests set up one after the other, and a change has to
 * travel from the texture through its material to the model.
 */
#include "core/matter/texture2d.h"

#include <string.h>

#include "core/geometry/patch.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/system/text.h"
#include "tests/database/current_scene.h"

namespace
{

class Texture2D : public CurrentScene
{
  protected:
    void TearDown() override
    {
        // The models must drop their chains before the textures go, or the base class would meet
        // pointers to freed textures when it clears the scene.
        for (__VN_Model *model : models)
            model->txt = nullptr;
        for (__VN_LclMap *texture : textures)
            VN_txt2dDispose(/*model=*/nullptr, &texture);
        CurrentScene::TearDown();
    }

    // The new record is entered in the list at once, so TearDown disposes of it even if the test
    // fails halfway.
    __VN_LclMap *newTexture()
    {
        textures.push_back(VN_textureAllocate());
        return textures.back();
    }

    std::vector<__VN_LclMap *> textures;
};

TEST_F(Texture2D, SmallAmountsHaveNoEffect)
{
    // The sign matters differently for each amount: an ambient of -0.5 switches its effect off,
    // whereas a transparency of -0.5 or a roughness of -1 switches one on. A reflection of 0.00005
    // is too small to count.
    const struct {
        const char *what;
        void (*change)(__VN_LclMap &);
        std::vector<int> on;
    } cases[] = {
        {"a new one", [](__VN_LclMap &) {}, {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE}},
        {"ambient below 0", [](__VN_LclMap &t) { t.ambient = -0.5f; }, {VN_EFFECT_DIFFUSE}},
        {"transparency below 0 inverts",
         [](__VN_LclMap &t) { t.transparency = -0.5f; },
         {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE, VN_EFFECT_TRANSPARENCY}},
        {"a trace of reflection",
         [](__VN_LclMap &t) { t.reflection = 0.00005f; },
         {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE}},
        {"roughness",
         [](__VN_LclMap &t) { t.roughness = -1; },
         {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE, VN_EFFECT_BUMP_SWITCH}},
        {"forced transparency",
         [](__VN_LclMap &t) { t.forceTransparency = 1; },
         {VN_EFFECT_AMBIENT, VN_EFFECT_DIFFUSE, VN_EFFECT_TRANSPARENCY}},
        {"a reflection map", [](__VN_LclMap &t) { t.method = VN_T2D_REFLECTION; }, {0, 1, 9}},
    };
    for (const auto &test : cases) {
        __VN_LclMap texture = VN_defaultMap;
        test.change(texture);
        VN_updTxt2dEffects(&texture);
        // Slots are collected in ascending order, so the expected lists must be sorted too.
        // Comparing whole lists also notices a switch that is on by mistake.
        std::vector<int> on;
        for (int slot = 0; slot < 10; ++slot)
            if (texture.effectOn[slot])
                on.push_back(slot);
        EXPECT_EQ(test.on, on) << test.what;
    }
}

TEST_F(Texture2D, EqualityIsOfWholeChains)
{
    // The scale has a tolerance, so a difference of 0.00009 is ignored, but blending is compared
    // exactly and 0.00001 is enough to differ. The measured geo is left out of the comparison,
    // while the support's rotation is part of it.
    const struct {
        const char *what;
        void (*change)(__VN_LclMap &);
        int equal;
    } cases[] = {
        {"what it was measured on", [](__VN_LclMap &t) { t.geo.x = 2; }, 1},
        {"the support's turn", [](__VN_LclMap &t) { t.rot.x = 1; }, 0},
        {"a scale within the tolerance", [](__VN_LclMap &t) { t.uScale = 1.00009f; }, 1},
        {"blending, however little", [](__VN_LclMap &t) { t.blending = 1.00001f; }, 0},
        {"the crop window", [](__VN_LclMap &t) { t.cropV[1] = 4; }, 0},
        {"the method", [](__VN_LclMap &t) { t.method = VN_T2D_UV; }, 0},
    };
    for (const auto &test : cases) {
        __VN_LclMap a = VN_defaultMap, b = VN_defaultMap, last = VN_defaultMap;
        test.change(b);
        EXPECT_EQ(test.equal, vn_textureEqual(&a, &b)) << test.what;
        // The changed record now comes second, behind two equal heads. The answer can be right
        // only if the comparison follows the next pointers.
        last.next = &b;
        __VN_LclMap longer = a;
        longer.next = &a;
        EXPECT_EQ(test.equal, vn_textureEqual(&last, &longer)) << test.what;
    }

    __VN_LclMap one = VN_defaultMap, two = VN_defaultMap, second = VN_defaultMap;
    // The heads are equal but one chain is longer, which makes them unequal. Two null chains count
    // as equal, a null and a real one don't.
    two.next = &second;
    EXPECT_EQ(0, vn_textureEqual(&one, &two));
    EXPECT_EQ(0, vn_textureEqual(&one, nullptr));
    EXPECT_EQ(1, vn_textureEqual(nullptr, nullptr));
}

TEST_F(Texture2D, CopiesOwnWhatTheyHold)
{
    __VN_LclMap *source = newTexture();
    VN_strSet(&source->picName, "/pictures/brick");
    source->shader = VN_udfAllocate();
    // A value of each sort is set: a plain setting, an entry of the projection matrix and the key
    // of the last measurement. The two kinds of copy below treat the last of these differently.
    source->uOffset = 0.25f;
    source->txtsup[0][1] = 0.5f;
    source->boundKey = 7;

    // File readers return a copy of a working record, so a copy must also have the projection.
    __VN_LclMap *copy = VN_textureCopy(source);
    // Source and copy are both disposed of in TearDown, so a shader shared by them would be
    // released twice. That is why the pointers have to differ.
    textures.push_back(copy);
    EXPECT_STREQ("/pictures/brick", copy->picName);
    EXPECT_EQ(0.25f, copy->uOffset);
    EXPECT_EQ(0.5f, copy->txtsup[0][1]);
    EXPECT_EQ(7, copy->boundKey);
    EXPECT_TRUE(copy->shader && copy->shader != source->shader);

    // A duplicate is a new texture of the scene, with a name of its own and without the projection.
    __VN_LclMap *duplicate = VN_txt2dCopy(source);
    textures.push_back(duplicate);
    EXPECT_STREQ("t2d1", duplicate->name);
    EXPECT_EQ(0.25f, duplicate->uOffset);
    // A key of -1 means not measured yet, so the duplicate gets a projection of its own when it is
    // first used.
    EXPECT_EQ(-1, duplicate->boundKey);
    EXPECT_EQ(VN_UPDATE_ALL, duplicate->glUpdate);

    // The pointer is saved first, because the transfer clears the field without disposing of the
    // shader. Without this copy nothing would be left to release it by.
    __VN_UDF *kept = duplicate->shader;
    VN_txt2dTransfer(source, duplicate, VN_SHADERCOPY_NONE);
    EXPECT_EQ(nullptr, duplicate->shader);
    EXPECT_EQ(1, VN_udfDispose(kept)) << "it is the caller's now";
}

// A texture that goes round a model must have no visible seam, so its scale is limited there, and is never 0.
TEST_F(Texture2D, WrapFollowsMethodAndSurface)
{
    // Stands in for a surface that closes on itself in one direction.
    VN_Patch patch{};
    patch.uClosed = 1;
    // Each case starts with a uScale of 3.5 and a vScale of 0. Where the picture goes round along
    // U, 3.5 is cut to 1; elsewhere it stays. A vScale of 0 becomes -0.0001 on the sphere and
    // remains 0 for the others. A face has no coordinates of its own, so its method changes to the
    // spherical one and then follows the same rules.
    const struct {
        const char *what;
        VN_ModelType type;
        int method, u, v, finalMethod;
        float uScale, vScale;
    } cases[] = {
        {"planar", VN_MODELTYPE_MESH, VN_T2D_XZ, 0, 0, VN_T2D_XZ, 3.5f, 0},
        {"own coordinates of a mesh", VN_MODELTYPE_MESH, VN_T2D_UV, 0, 0, VN_T2D_UV, 3.5f, 0},
        {"a face has none", VN_MODELTYPE_FACE, VN_T2D_UV, 1, 0, VN_T2D_SPHERICAL, 1, -0.0001f},
        {"a patch closed along U", VN_MODELTYPE_PATCH, VN_T2D_UV, 1, 0, VN_T2D_UV, 1, 0},
        {"cylinder", VN_MODELTYPE_MESH, VN_T2D_CYLINDRICAL, 1, 0, VN_T2D_CYLINDRICAL, 1, 0},
        {"sphere", VN_MODELTYPE_MESH, VN_T2D_SPHERICAL, 1, 0, VN_T2D_SPHERICAL, 1, -0.0001f},
    };
    for (const auto &test : cases) {
        __VN_Model *model = newModel("model");
        model->type = test.type;
        model->definition = test.type == VN_MODELTYPE_PATCH ? &patch : nullptr;
        __VN_LclMap texture = VN_defaultMap;
        texture.method = int16_t(test.method);
        texture.uScale = 3.5f;
        texture.vScale = 0;

        VN_txt2dSetWrap(model, &texture);
        EXPECT_EQ(test.u, texture.uWrap) << test.what;
        EXPECT_EQ(test.v, texture.vWrap) << test.what;
        EXPECT_EQ(test.finalMethod, texture.method) << test.what;
        EXPECT_EQ(test.uScale, texture.uScale) << test.what;
        EXPECT_EQ(test.vScale, texture.vScale) << test.what;
        // The patch lives on the stack, so the model must let go of it before TearDown clears the
        // scene.
        model->type = VN_MODELTYPE_NULL;
        model->definition = nullptr;
    }
}

// An instance may get the textures of the model that it hangs on, so it must not change their scale
TEST_F(Texture2D, OnInstancesIsAsLargeAsItWas)
{
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    // A scale of -1 or 1 wraps and 2 doesn't, but each comes out unchanged, unlike the 3.5 that is
    // cut to 1 above. Only the first entry names its type; the others take it over, which turns 1
    // and 2 into floats.
    for (const auto &[scale, wraps] : {std::pair(-1.0f, 1), {1, 1}, {2, 0}}) {
        __VN_LclMap texture = VN_defaultMap;
        texture.method = VN_T2D_UV;
        texture.uScale = scale;
        VN_txt2dSetWrap(instance, &texture);
        EXPECT_EQ(wraps, texture.uWrap) << scale;
        EXPECT_EQ(scale, texture.uScale);
    }
}

TEST_F(Texture2D, TakenOffAModelTheNextBecomesCurrent)
{
    __VN_Model *model = addModel("cube");
    __VN_LclMap *chain[3];
    for (__VN_LclMap *&texture : chain) {
        texture = newTexture();
        add(VN_CHAP_TEXTURES2D, "picture", texture);
        // The link puts the texture into the model's chain and counts it; the call after it
        // records the relation in the database. Taking a texture off has to undo both.
        vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, texture);
        VN_edModelSetGTexture2D(model, texture);
    }

    // Taking out the middle one must join its neighbours, so the first now points to the third.
    EXPECT_EQ(1, VN_texture2Dgdisassociate(model, chain[1], /*report=*/0));
    EXPECT_EQ(chain[2], model->gTxt);
    EXPECT_EQ(chain[2], chain[0]->next);

    __VN_Model *other = addModel("ball");
    // A next pointer left over from the cube would let the ball's chain run on into the cube's
    // textures. No relation is recorded for the ball, and the texture can still be taken off it.
    vn_textureLink(&other->txt, &other->gTxt, &other->nbTxt, chain[1]);
    EXPECT_EQ(nullptr, chain[1]->next) << "its former neighbours stay behind";
    EXPECT_EQ(1, VN_texture2Dgdisassociate(other, chain[1], /*report=*/0));

    // The last one has no successor, so the one before it becomes current.
    EXPECT_EQ(1, VN_texture2Dgdisassociate(model, chain[2], /*report=*/0));
    EXPECT_EQ(chain[0], model->gTxt);
    EXPECT_EQ(0, VN_texture2Dgdisassociate(model, chain[2], /*report=*/0)) << "it is gone already";
    EXPECT_EQ(1, model->nbTxt);
    EXPECT_EQ(1, VN_texture2Dgdisassociate(model, chain[0], /*report=*/0));
    EXPECT_EQ(nullptr, model->gTxt);
    EXPECT_EQ(0, model->nbTxt);
    // The relations recorded above are gone along with the chain.
    EXPECT_EQ("", relations(vn_elementOf(model)));
}

TEST_F(Texture2D, ChangesReachModelsThroughTheirMaterials)
{
    __VN_Model *model = addModel("cube");
    __VN_Material material;
    VN_materialInitialize(&material);
    add(VN_CHAP_MATERIALS, "paint", &material);
    __VN_LclMap *texture = newTexture();
    add(VN_CHAP_TEXTURES2D, "picture", texture);
    vn_textureLink(&material.texture2D, &material.lastTexture2D, &material.nbTexture2D, texture);
    VN_edModelSetLTexture2D(&material, texture);
    VN_edModelSetMaterial(model, &material);
    // The material refers to the texture twice, through its chain and as its reflection map.
    // Taking it off must clear both, or the map would outlive the tie.
    material.reflectionMap = texture;
    // The marks are cleared after the set-up, which may have set them, so that what is seen below
    // comes from the call under test.
    material.dirty = 0;
    texture->boundKey = 3;
    model->changed = 0;

    VN_texture2DSetDirty(texture);
    EXPECT_EQ(-1, texture->boundKey);
    EXPECT_EQ(1, material.dirty);
    EXPECT_EQ(uint32_t(VN_CHANGED_TEXTURES), model->changed);

    model->changed = 0;
    EXPECT_EQ(1, VN_texture2Dldisassociate(&material, texture, /*report=*/0));
    EXPECT_EQ(nullptr, material.reflectionMap);
    EXPECT_EQ(uint32_t(VN_CHANGED_TEXTURES), model->changed) << "the material has to be drawn without it";
}

} // namespace
