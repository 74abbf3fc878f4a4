/*
 * Checks how the dictionary records which materials, textures and shaders a model or material
 * uses, and how attaching, replacing, copying and removing change those records. Both tests add
 * objects to dictionary chapters, call the functions under test and compare the forward render
 * relations as short texts. Indexes follow the order of adding within a chapter, so the expected
 * texts depend on the order of the calls before them.
 */
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "tests/database/current_scene.h"

namespace
{

class RenderDictionary : public CurrentScene
{
  protected:
    int addObject(VN_ChapKind kind, void *object) { return VN_dictAddElemData(dict, chapter(kind), object); }

    // The relations of an element to what it uses, as "id:index": "300:0 300:1".
    std::string uses(VN_ChapKind kind, int index)
    {
        std::string text;
        const VN_RelList &group = elem(kind, index)->forward.groups[VN_RELGR_RENDER];
        for (int i = 0; i < group.nbRels; ++i)
            text += (i ? " " : "") + std::to_string(group.rels[i]->id) + ":" +
                    std::to_string(group.rels[i]->elem);
        return text;
    }

    // Relies on a known material getting its old index when it is added again, so that several
    // models can share one.
    void useMaterial(int model, __VN_Material *material)
    {
        VN_elemdictAddRelation(dict, &VN_RD, model, addObject(VN_CHAP_MATERIALS, material),
                               VN_REL_MODEL_MATERIAL, 1, 0);
    }
};

TEST_F(RenderDictionary, ANewMaterialTakesTheCurrentPlace)
{
    __VN_Material red = {}, blue = {}, green = {};
    __VN_UDF gloss = {};
    __VN_LclMap rust = {};
    green.materialShader = &gloss;
    red.texture2D = &rust;
    // Each case is one selected model; green gets index 2 because red and blue are added first. A
    // current place inside the list is replaced, so {2, 1} turns 300:1 into 300:2. A place equal
    // to the count appends, as in {2, 2}, and a model without materials takes green whatever its
    // place, as in {0, 3}.
    const struct {
        int nbMaterials, current;
        const char *before, *after;
    } cases[] = {{0, 0, "", "300:2"},
                 {0, 3, "", "300:2"},
                 {2, 2, "300:0 300:1", "300:0 300:1 300:2"},
                 {2, 1, "300:0 300:1", "300:0 300:2"},
                 {2, 0, "300:0 300:1", "300:2 300:1"},
                 {1, 2, "300:0", "300:0"}, // a damaged model, which ends the call
                 {0, 0, "", ""}};
    std::vector<__VN_Model *> objects;
    for (__VN_Material *material : {&red, &blue})
        addObject(VN_CHAP_MATERIALS, material);
    for (const auto &given : cases) {
        __VN_Model *model = newModel("model");
        model->curMtrl = given.current;
        const int index = addObject(VN_CHAP_MODELS, model);
        // A second element for the same object would shift the indexes, and the loop at the end
        // takes model i for case i.
        EXPECT_EQ(index, addObject(VN_CHAP_MODELS, model));
        elem(VN_CHAP_MODELS, index)->selState = 1;
        for (int i = 0; i < given.nbMaterials; ++i)
            useMaterial(index, i == 0 ? &red : &blue);
        EXPECT_EQ(given.before, uses(VN_CHAP_MODELS, index));
    }

    testing::internal::CaptureStderr();
    VN_dictAttachMaterialToSelectedModels(dict, &green);
    EXPECT_EQ(
        "renutil/renu_dict, 346: VN_dictAttachMaterialToSelectedModels(): Error: mdl->currMtrl > nbMat\n",
        testing::internal::GetCapturedStderr());
    // The last model starts like the first but stays empty, since the error at the sixth ends the
    // call before its turn. The bound must follow the number of cases.
    for (int i = 0; i < 7; ++i)
        EXPECT_EQ(cases[i].after, uses(VN_CHAP_MODELS, i)) << i;
    EXPECT_EQ("550:0", uses(VN_CHAP_MATERIALS, 2));
    EXPECT_EQ("401:0", uses(VN_CHAP_MATERIALS, 0));
}

TEST_F(RenderDictionary, TexturesReplaceThoseBefore)
{
    __VN_Model *model = newModel("model"), *other = newModel("other");
    __VN_Material red = {}, blue = {};
    __VN_UDF sky = {}, grain = {};
    __VN_LclMap old = {}, map = {}, reflection = {};
    __VN_Texture3D marble = {}, wood = {};
    // Through this link one attachment carries both textures: old gets index 0, map 1 and
    // reflection 2.
    map.next = &reflection;
    map.shader = &grain;
    reflection.shader = &sky;
    reflection.method = VN_T2D_REFLECTION;
    wood.udf = &grain;
    const int index = addObject(VN_CHAP_MODELS, model), copy = addObject(VN_CHAP_MODELS, other);
    useMaterial(index, &red);
    useMaterial(index, &blue);
    // Makes blue, material 1, the current one, so the local textures below land on it and not on
    // red.
    model->curMtrl = 1;

    VN_dictAttachT2dGlobal(dict, model, &old);
    VN_dictAttachT2dGlobal(dict, model, &map);
    VN_dictAttachT2dLocal(dict, model, &old);
    EXPECT_EQ("300:0 300:1 400:1 400:2", uses(VN_CHAP_MODELS, index));
    EXPECT_EQ("", uses(VN_CHAP_MATERIALS, 0));
    EXPECT_EQ("401:0", uses(VN_CHAP_MATERIALS, 1));
    EXPECT_EQ(1, VN_elemdictRelationCheck(dict, elem(VN_CHAP_TEXTURES2D, 1), 1, VN_REL_SHADER_INSTANCE,
                                          chapter(VN_CHAP_TEXTURE2D_SHADERS)));
    // The reflection method sends this texture's shader to the environment chapter instead of the
    // 2D one.
    EXPECT_EQ(1, VN_elemdictRelationCheck(dict, elem(VN_CHAP_TEXTURES2D, 2), 1, VN_REL_SHADER_INSTANCE,
                                          chapter(VN_CHAP_ENVIRON_SHADERS)));

    VN_dictAddT3dGlbRelation(dict, index, &marble);
    const int woodIndex = addObject(VN_CHAP_TEXTURES3D, &wood);
    // An index past the end, here 2, or below 0 leaves marble in place.
    VN_dictReplaceT3dGlb(dict, index, woodIndex + 1);
    VN_dictReplaceT3dGlb(dict, index, /*texture=*/-1);
    EXPECT_EQ("300:0 300:1 400:1 400:2 500:0", uses(VN_CHAP_MODELS, index));
    VN_dictReplaceT3dGlb(dict, index, woodIndex);
    // Takes the model's index and reaches the material through the model's current place.
    VN_dictReplaceT3dLcl(dict, index, woodIndex);
    EXPECT_EQ("300:0 300:1 400:1 400:2 500:1", uses(VN_CHAP_MODELS, index));
    EXPECT_EQ("401:0 501:1", uses(VN_CHAP_MATERIALS, 1));
    EXPECT_EQ("550:0", uses(VN_CHAP_TEXTURES3D, woodIndex));

    VN_dictCopyMaterialRel(dict, elem(VN_CHAP_MODELS, index), elem(VN_CHAP_MODELS, copy));
    VN_dictCopyTexture2dRel(dict, elem(VN_CHAP_MODELS, index), elem(VN_CHAP_MODELS, copy));
    VN_dictCopyTexture3dRel(dict, elem(VN_CHAP_MODELS, index), elem(VN_CHAP_MODELS, copy));
    EXPECT_EQ(uses(VN_CHAP_MODELS, index), uses(VN_CHAP_MODELS, copy));

    // Removing from the first model must leave the copy's relations alone, which the last check
    // shows.
    VN_dictRemoveMatRelations(dict, index);
    VN_dictRemoveT2dGlobalRelations(dict, elem(VN_CHAP_MODELS, index));
    VN_dictRemoveT3dGlbRelation(dict, index);
    VN_dictRemoveT2dLocalRelations(dict, elem(VN_CHAP_MATERIALS, 1));
    VN_dictRemoveT3dLclRelation(dict, /*material=*/1);
    EXPECT_EQ("", uses(VN_CHAP_MODELS, index));
    EXPECT_EQ("", uses(VN_CHAP_MATERIALS, 1));
    EXPECT_EQ("300:0 300:1 400:1 400:2 500:1", uses(VN_CHAP_MODELS, copy));
}

} // namespace
