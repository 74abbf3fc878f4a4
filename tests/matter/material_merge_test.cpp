/*
 * Merges materials with equal settings and checks which ones remain and what the models refer to
 * afterwards. The tests add materials to a scene, let models wear them and call
 * VN_materialOptimize, which returns how many were merged away. Unless a test adds a texture or
 * shader, the red of the diffuse colour tells the groups apart. The first material of a group
 * replaces the rest.
 */
#include "core/database/elemdict/elemname.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/system/text.h"
#include "tests/formula.h"
#include "tests/matter/material_scene.h"

namespace
{

class MaterialMerge : public MaterialScene
{
  protected:
    __VN_Material *addMaterial(const char *name, float red)
    {
        __VN_Material *material = MaterialScene::addMaterial(name);
        material->diffuse.red = red;
        return material;
    }

    // Forced, so that a material is attached even when no polygon is selected.
    static void wear(__VN_Model *model, const std::vector<__VN_Material *> &worn)
    {
        for (__VN_Material *material : worn)
            VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    }

    void addTexture(__VN_Material *material, const char *picture)
    {
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->picName, picture);
        add(VN_CHAP_TEXTURES2D, VN_elemdictGetNewName(dict, chapter(VN_CHAP_TEXTURES2D), "t2d"), texture);
        vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
        VN_edModelSetLTexture2D(material, texture);
    }
};

TEST_F(MaterialMerge, ModelsWearTheFirstOfEachGroup)
{
    __VN_Material *global = addMaterial("global", 0.1f), *x = addMaterial("x", 0.1f);
    __VN_Material *y = addMaterial("y", 0.9f), *z = addMaterial("z", 0.9f);
    __VN_Model *model = addMesh("strip", {0, 1, 2, 3}), *other = addMesh("other", {0});
    wear(model, {global, x, y, z});
    wear(other, {z});

    // x gives way to global and z to y, so the polygon numbers 0, 1, 2, 3 become 0, 0, 1, 1 in
    // both shapes.
    EXPECT_EQ(2, VN_materialOptimize(dict, /*selectedOnly=*/0));
    // 300 is VN_REL_MODEL_MATERIAL.
    EXPECT_EQ("300 global, 300 y", relations(vn_elementOf(model)));
    EXPECT_EQ("300 y", relations(vn_elementOf(other)));
    ASSERT_EQ(2, model->nbMtrl);
    EXPECT_EQ(global, model->mtrl[0]);
    EXPECT_EQ(y, model->mtrl[1]);
    for (int shape = 0; shape < 2; ++shape)
        EXPECT_EQ((std::vector<int>{0, 0, 1, 1}), indexes(model, shape)) << "shape " << shape;
    EXPECT_EQ(0, VN_materialStillUsed(x) + VN_materialStillUsed(z));
}

// Materials with equal settings but different pictures must not be merged.
TEST_F(MaterialMerge, WhatLooksDifferentStays)
{
    __VN_Material *brick = addMaterial("brick", 0.5f), *wood = addMaterial("wood", 0.5f);
    addTexture(brick, "brick");
    addTexture(wood, "wood");
    addMaterial("shaded", 0.3f)->volumeShader = VN_udfAllocate();
    addMaterial("plain", 0.3f);
    // Brick and wood differ in their picture, shaded and plain in the volume shader. Giving both
    // pictures one name below leaves one pair to merge.
    EXPECT_EQ(0, VN_materialOptimize(dict, /*selectedOnly=*/0));

    VN_strSet(&wood->texture2D->picName, "brick");
    EXPECT_EQ(1, VN_materialOptimize(dict, /*selectedOnly=*/0));
}

TEST_F(MaterialMerge, WhatAFormulaReadsStays)
{
    addMaterial("lamp", 0.5f);
    __VN_Material *dimmer = addMaterial("dimmer", 0.5f);
    addModel("dial");
    addFormula("dial.rotx = MAT dimmer.mtdifr");
    EXPECT_EQ(0, VN_materialOptimize(dict, /*selectedOnly=*/0));
    VN_edRemoveExpressionsFromArg(dict, elemOfMaterial(dimmer)); // frees the formula
}

TEST_F(MaterialMerge, OnlySelectedOnesWhenAsked)
{
    const std::vector<__VN_Material *> equal = {addMaterial("a", 1), addMaterial("b", 1),
                                                addMaterial("c", 1)};
    // The three materials have an unselected node, a selected one and none at all. The last two
    // take part, so c is replaced by b.
    __VN_GrafNode selected{}, unselected{};
    unselected.data = equal[0];
    selected.data = equal[1];
    selected.selected = VN_SELECTED_NODE;
    elemOfMaterial(equal[0])->grafNode = &unselected;
    elemOfMaterial(equal[1])->grafNode = &selected;
    __VN_Model *model = addModel("cube");
    wear(model, {equal[2]});

    EXPECT_EQ(1, VN_materialOptimize(dict, /*selectedOnly=*/1)) << "one without a node takes part";
    EXPECT_EQ("300 b", relations(vn_elementOf(model)));
    // The nodes live on the stack of this test, so the elements must let go of them before it
    // ends. The merged material has no element any more, hence the check for null.
    for (__VN_Material *material : equal)
        if (__VN_Elem *elem = elemOfMaterial(material))
            elem->grafNode = nullptr;
}

} // namespace
