/*
 * Checks the 3D texture record: the matrix, flags and colour ramp derived from its settings,
 * comparison and duplication, and the rule of one texture for each material or model. Records on
 * the stack must release the derived txt3d themselves, while textures entered in the database
 * belong to the fixture. Associations that are refused return 0 and explain themselves on stderr,
 * so the tests check both together.
 */
#include "core/matter/texture3d.h"

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/tt/txt3d.h"
#include "tests/database/current_scene.h"

namespace
{

class Texture3D : public CurrentScene
{
  protected:
    void TearDown() override
    {
        // The textures are freed without naming a model, so the models' pointers to them have to
        // be cleared here. Setting nbMtrl to 0 keeps the base class away from materials that lived
        // on a test's stack.
        for (__VN_Texture3D *texture : textures)
            VN_txt3dFree(/*model=*/nullptr, texture);
        for (__VN_Model *model : models) {
            model->txt3D = nullptr;
            model->nbMtrl = 0;
        }
        CurrentScene::TearDown();
    }

    __VN_Texture3D *addTexture(const char *name)
    {
        textures.push_back(VN_texture3DAllocate());
        add(VN_CHAP_TEXTURES3D, name, textures.back());
        return textures.back();
    }

    // Runs an action that must fail with 0 and returns what it wrote to stderr. An empty result
    // therefore means a silent refusal.
    static std::string messageOf(auto action)
    {
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, action());
        return testing::internal::GetCapturedStderr();
    }

    std::vector<__VN_Texture3D *> textures;
};

// The matrix scales, then rotates, then translates. Renderers use only this matrix.
TEST_F(Texture3D, PlacementAndSwitchesAreDerived)
{
    __VN_Texture3D texture = VN_defaultTxt3d;
    // The point 1 1 1 is scaled to 2 3 4, turned a quarter about Z to -3 2 4 and then moved to 7
    // 22 34. Turning before scaling would give -2 3 4 instead, so the unequal scales reveal a
    // wrong order.
    texture.scale = {2, 3, 4};
    texture.rotation = {0, 0, 1.57079632679f};
    texture.translation = {10, 20, 30};
    texture.reflection = -0.0002f;
    // Below the threshold, so this effect stays off, whereas the reflection of -0.0002 is large
    // enough to count in spite of its sign.
    texture.transparency = -0.00005f;
    VN_updTxt3dTurb(&texture);

    const VN_Vector point{1, 1, 1};
    VN_Vector placed;
    VN_vectorMultiplyMatrix(&point, texture.tform, &placed, 1);
    EXPECT_NEAR(10 - 3, placed.x, 1e-5);
    EXPECT_NEAR(20 + 2, placed.y, 1e-5);
    EXPECT_NEAR(30 + 4, placed.z, 1e-5);
    const std::vector<int> expected = {1, 1, 0, 1, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(expected, std::vector<int>(texture.effectFlags, texture.effectFlags + 10));
    // The update allocated this part, and a record on the stack has nobody else to free it.
    free(texture.txt3d);
}

// Positions from a damaged file must not lead to writes outside the colour ramp.
TEST_F(Texture3D, PositionsOutsideTheRampAreLimited)
{
    __VN_Texture3D texture = VN_defaultTxt3d;
    texture.fct1 = 5;
    texture.fct2 = -3;
    // This value doesn't fit an int, so it has to be limited while it is still a float, before it
    // becomes a position.
    texture.fct3 = 1e30f;
    texture.nbIter = 1000;
    VN_updTxt3dTurb(&texture);
    // Limits apply to the derived ramp, not to the record, so a texture that is loaded and saved
    // keeps its numbers.
    EXPECT_EQ(5, texture.fct1) << "the settings stay";
    ASSERT_TRUE(texture.txt3d);
    for (const int position : texture.txt3d->colorPos)
        EXPECT_TRUE(position >= 0 && position <= 1023) << position;
    // The 1000 iterations asked for are cut down as well.
    EXPECT_LE(texture.txt3d->nbOctaves, 8);
    free(texture.txt3d);
}

TEST_F(Texture3D, EqualWithinTheTolerance)
{
    // A frequency that is off by 0.00005 still counts as equal and one that is off by 0.0002
    // doesn't. The other rows show which parts take part at all.
    const struct {
        const char *what;
        void (*change)(__VN_Texture3D &);
        int equal;
    } cases[] = {
        {"within it", [](__VN_Texture3D &t) { t.frequency += 0.00005f; }, 1},
        {"beyond it", [](__VN_Texture3D &t) { t.frequency += 0.0002f; }, 0},
        {"a colour's alpha", [](__VN_Texture3D &t) { t.colors[4].alpha = 0.5f; }, 0},
        {"its placement", [](__VN_Texture3D &t) { t.translation.z = 1; }, 0},
        {"reflection", [](__VN_Texture3D &t) { t.reflection = 0.5f; }, 0},
        {"the pattern", [](__VN_Texture3D &t) { t.kind = 2; }, 0},
    };
    for (const auto &test : cases) {
        __VN_Texture3D a = VN_defaultTxt3d, b = VN_defaultTxt3d;
        test.change(b);
        EXPECT_EQ(test.equal, vn_texture3DEqual(&a, &b)) << test.what;
    }

    __VN_Texture3D *a = addTexture("a"), *b = addTexture("b");
    // One record has a shader and the other has none, which is enough to make them differ.
    a->udf = VN_udfAllocate();
    EXPECT_EQ(0, vn_texture3DEqual(a, b));
    EXPECT_EQ(1, vn_texture3DEqual(a, a));
}

TEST_F(Texture3D, OneForEachMaterialAndModel)
{
    __VN_Texture3D *marble = addTexture("marble"), *wood = addTexture("wood");
    // A model holds an array of pointers to materials, and this is such an array with one entry.
    __VN_Material material, *worn[] = {&material};
    VN_materialInitialize(&material);
    add(VN_CHAP_MATERIALS, "paint", &material);
    __VN_Model *model = addModel("cube");

    EXPECT_EQ(1, vn_texture3Dlassociate(&material, marble));
    EXPECT_NE(std::string::npos, messageOf([&] {
                                     // The second texture is refused and does not replace the
                                     // first.
                                     return vn_texture3Dlassociate(&material, wood);
                                 }).find("Material already has a 3D texture"));
    EXPECT_EQ(marble, material.texture3D);

    EXPECT_NE(std::string::npos, messageOf([&] {
                                     return vn_texture3Dgassociate(model, marble);
                                 }).find("Cannot associate a texture without a material"));
    model->mtrl = worn;
    model->nbMtrl = 1;
    EXPECT_EQ(1, vn_texture3Dgassociate(model, marble));
    // The model wears marble, so taking off wood returns 0, but without a message.
    EXPECT_EQ("", messageOf([&] { return VN_texture3Dgdisassociate(model, wood, /*relax=*/1); }));

    // A texture counts as used as long as a relation to it exists, and the caller may choose to keep the relation.
    EXPECT_EQ(1, VN_texture3Dldisassociate(&material, marble, /*relax=*/1));
    // With relax 0 the texture leaves the model while its relation stays, so it still counts as
    // used until the relation is removed by hand below.
    EXPECT_EQ(1, VN_texture3Dgdisassociate(model, marble, /*relax=*/0));
    EXPECT_EQ(1, VN_texture3DStillUsed(marble));
    VN_edModelRelaxGTexture3D(model, marble);
    EXPECT_EQ(0, VN_texture3DStillUsed(marble));
    // The array ends with this function, so the model must not keep pointing to it.
    model->mtrl = nullptr;
}

TEST_F(Texture3D, DuplicatesOwnWhatTheyHold)
{
    __VN_Texture3D *source = addTexture("marble");
    source->kind = 1;
    source->udf = VN_udfAllocate();

    __VN_Texture3D *copy = VN_txt3dCopy(source);
    // Both records are freed in TearDown, which is why the copy needs a shader of its own. Its
    // name is a new one, not "marble".
    textures.push_back(copy);
    EXPECT_STREQ("t3d1", copy->name);
    EXPECT_EQ(1, copy->kind);
    EXPECT_TRUE(copy->udf && copy->udf != source->udf);
    EXPECT_EQ(1, copy->effectFlags[0]);
}

} // namespace
