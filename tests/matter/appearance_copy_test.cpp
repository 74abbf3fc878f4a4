// Materials and textures are given to another model: copied, shared or left out.

#include "core/anim/fcurve_types.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/system/text.h"
#include "tests/matter/material_scene.h"

namespace
{

// Builds one textured scene and checks what reaches a second model when appearance is copied from
// the first. SetUp gives the source two materials, a picture and a shader on one, a marble texture
// on the other, and two pictures on the mesh itself, while the target starts bare. The tests set
// flags in the global VN_glbDuplic, call the copy functions, then compare relation lists, written
// as a relation number and a name. As those flags are shared by the whole process, TearDown puts
// back the saved values. The last test leaves the meshes aside and copies curves between two
// lights.
class AppearanceCopy : public MaterialScene
{
  protected:
    void SetUp() override
    {
        // The base scene must exist first, because the calls below add materials and meshes to it.
        MaterialScene::SetUp();
        paint = addMaterial("paint");
        paint->diffuse.green = 0.25f;
        glass = addMaterial("glass");
        source = addMesh("source", {0, 1});
        target = addMesh("target", {0, 1});
        // The order matters: paint becomes slot 0 and glass slot 1, and the tests read the
        // target's copies by those indexes.
        for (__VN_Material *material : {paint, glass})
            VN_materialAssociate(source, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);

        paint->materialShader = VN_udfAllocate();
        VN_udfSetName(paint->materialShader, "rust");
        paint->materialShader->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
        VN_connectMaterialShaders(paint);

        // This picture hangs on the material's chain, so it shows up as relation 401 of paint. The
        // pictures in the loop below hang on the mesh and show up as 400.
        __VN_LclMap *picture = newPicture("stripes");
        vn_textureLink(&paint->texture2D, &paint->lastTexture2D, &paint->nbTexture2D, picture);
        VN_edModelSetLTexture2D(paint, picture);
        for (const char *name : {"dirt", "scratches"}) {
            __VN_LclMap *over = newPicture(name);
            vn_textureLink(&source->txt, &source->gTxt, &source->nbTxt, over);
            VN_edModelSetGTexture2D(source, over);
        }
        __VN_Texture3D *marble = VN_texture3DAllocate();
        VN_strSet(&marble->name, "marble");
        VN_updTxt3dTurb(marble);
        add(VN_CHAP_TEXTURES3D, "marble", marble);
        vn_texture3Dlassociate(glass, marble);
    }

    void TearDown() override
    {
        // Copies made by a test are known only to the models, so they are added to the materials
        // list before the base TearDown runs. The search keeps shared materials, and those already
        // listed, from being entered twice.
        for (__VN_Model *model : {source, target}) {
            vn_textureChainDispose(&model->txt);
            for (int i = 0; i < model->nbMtrl; ++i)
                if (std::find(materials.begin(), materials.end(), model->mtrl[i]) == materials.end())
                    materials.push_back(model->mtrl[i]);
        }
        VN_glbDuplic = former;
        MaterialScene::TearDown();
        // Shaders go after the base TearDown, since paint and its copy hold pointers to them.
        VN_udfDisposeAll();
    }

    // Registers the picture in its chapter but links it to nothing; the caller has to put it on a
    // material's or a model's chain.
    __VN_LclMap *newPicture(const char *name)
    {
        __VN_LclMap *picture = VN_textureAllocate();
        VN_strSet(&picture->name, name);
        VN_strSet(&picture->picName, "rsrc/noIcon");
        add(VN_CHAP_TEXTURES2D, name, picture);
        return picture;
    }

    // The first key of the curve for this attribute, or -1 without a curve
    static float firstKey(__VN_Elem *elem, int relation)
    {
        // A curve without keys also gives -1, so the tests use first values other than -1, such as
        // 7.
        const fcurve *fcv = VN_edFindFcv(elem, VN_RELGR_PARAM, relation);
        return fcv && fcv->nbKeys ? fcv->keys[0].value : -1;
    }

    __VN_Material *paint = nullptr, *glass = nullptr;
    __VN_Model *source = nullptr, *target = nullptr;
    // Taken when the fixture is constructed, before a test body can change the settings.
    VN_DuplicSettings former = VN_glbDuplic;
};

TEST_F(AppearanceCopy, GivesAModelMaterialsAndTexturesOfItsOwn)
{
    VN_glbDuplic.materialDup = VN_glbDuplic.materialAnim = VN_glbDuplic.txt2dLclDup =
        VN_glbDuplic.txt3dLclDup = VN_glbDuplic.txt2dGlbDup = 1;
    fill(animate(VN_CHAP_MATERIALS, elemOfMaterial(glass)->index, VN_FCV_MATERIAL_EXPONENT), {{0, 7}});
    // Slot 1 is chosen so that the target's current material, expected to be 1 as well, shows that
    // the selection is carried over.
    source->curMtrl = 1;
    VN_materialCopyShareSetup(source, target);
    VN_txtCopyFromSetup(source, target, /*force=*/0, /*fit=*/0);

    EXPECT_EQ("300 paint1, 300 glass1, 400 dirt1, 400 scratches1", relations(vn_elementOf(target)));
    // The source must keep its originals under their old names.
    EXPECT_EQ("300 paint, 300 glass, 400 dirt, 400 scratches", relations(vn_elementOf(source)));
    ASSERT_EQ(2, target->nbMtrl);
    EXPECT_EQ(1, target->curMtrl);
    EXPECT_EQ(1, source->curMtrl);
    EXPECT_EQ((std::vector<int>{0, 1}), indexes(target, 0));

    EXPECT_EQ(0.25f, target->mtrl[0]->diffuse.green);
    EXPECT_EQ("401 stripes1, 550 rust2", relations(elemOfMaterial(target->mtrl[0])));
    EXPECT_NE(paint->materialShader, target->mtrl[0]->materialShader);
    EXPECT_STREQ("marble1", target->mtrl[1]->texture3D->name);
    __VN_Elem *copied = elemOfMaterial(target->mtrl[1]);
    EXPECT_EQ(7, firstKey(copied, VN_ATTR_MATERIAL_EXPONENT));
    // Only glass was animated, so the copy of paint must have no exponent curve.
    EXPECT_EQ(-1, firstKey(elemOfMaterial(target->mtrl[0]), VN_ATTR_MATERIAL_EXPONENT));
    // The target had no textures, so its chain starts directly with the two mesh pictures.
    EXPECT_EQ(target->txt, target->gTxt);
    EXPECT_EQ(2, target->nbTxt);
}

TEST_F(AppearanceCopy, AnimatesNothingThatTheUserWantsStill)
{
    VN_glbDuplic.materialDup = VN_glbDuplic.txt2dLclDup = VN_glbDuplic.txt3dLclDup =
        VN_glbDuplic.txt2dGlbDup = 1;
    // The curve exists on glass and the material is still duplicated, so a missing curve on the
    // copy can only come from this flag.
    VN_glbDuplic.materialAnim = 0;
    fill(animate(VN_CHAP_MATERIALS, elemOfMaterial(glass)->index, VN_FCV_MATERIAL_EXPONENT), {{0, 7}});
    VN_materialCopyShareSetup(source, target);
    EXPECT_EQ(-1, firstKey(elemOfMaterial(target->mtrl[1]), VN_ATTR_MATERIAL_EXPONENT));
}

TEST_F(AppearanceCopy, SharesWhatTheSettingsSay)
{
    VN_glbDuplic.materialDup = VN_glbDuplic.txt2dGlbDup = VN_glbDuplic.txt3dGlbDup = 0;
    VN_glbDuplic.materialShr = 1;
    VN_materialCopyShareSetup(source, target);
    VN_txtCopyFromSetup(source, target, /*force=*/0, /*fit=*/0);
    // The names carry no digit: the target refers to the original materials. With txt2dGlbDup at
    // 0, no 400 entry appears.
    EXPECT_EQ("300 paint, 300 glass", relations(vn_elementOf(target)));

    // When forced, the textures of the current material and those of the model are copied, and replace the target's
    // textures.
    while (target->nbMtrl > 0)
        VN_materialDisassociate(target, target->mtrl[target->nbMtrl - 1], /*relax=*/1, /*askReset=*/0);
    source->txt->method = VN_T2D_UV;
    VN_txtCopyFromSetup(source, target, /*force=*/1, /*fit=*/1);
    // The repeated call must leave the same result as one call: two 400 entries, not four.
    VN_txtCopyFromSetup(source, target, /*force=*/1, /*fit=*/1);
    EXPECT_EQ("300 default1, 400 dirt1, 400 scratches1", relations(vn_elementOf(target)));
    // Marble belongs to glass, the source's current material here. The stripes of paint are not
    // brought along.
    EXPECT_EQ("501 marble1", relations(elemOfMaterial(target->mtrl[0])));
    EXPECT_EQ(VN_T2D_SPHERICAL, target->txt->method) << "the mesh has no coordinates for it";
}

TEST_F(AppearanceCopy, CurvesGoOnlyWhereTheyFit)
{
    light *spot = VN_newLight(VN_LIGHT_SPOT), *point = VN_newLight(VN_LIGHT_POINT);
    __VN_Elem *fromElem = vn_elementOf(spot), *toElem = vn_elementOf(point);
    const int from = fromElem->index, to = toElem->index;
    // Each pair is a key's position and its value. Both lights have an umbra curve, but only the
    // spot has a cone curve.
    fill(animate(VN_CHAP_LIGHTS, from, VN_FCV_SPOT_CONE), {{0, 30}});
    fill(animate(VN_CHAP_LIGHTS, from, VN_FCV_LIGHT_UMBRA), {{0, 0.5f}, {1, 1}});
    fill(animate(VN_CHAP_LIGHTS, to, VN_FCV_LIGHT_UMBRA), {{0, 9}});

    VN_setFcvTableEntriesFromChap(chapter(VN_CHAP_LIGHTS));
    // Copying an element onto itself is refused with 0, and the two-key curve is still there for
    // the next call.
    EXPECT_EQ(0, VN_elemdictCopyElemAnim(dict, fromElem, fromElem, chapter(VN_CHAP_LIGHTS), from, from));
    EXPECT_EQ(1, VN_elemdictCopyElemAnim(dict, fromElem, toElem, chapter(VN_CHAP_LIGHTS), from, to));
    const fcurve *copy = VN_edFindFcv(toElem, VN_RELGR_PARAM, VN_ATTR_LIGHT_UMBRA);
    ASSERT_NE(nullptr, copy);
    // Two keys show that the point light's single key of value 9 was replaced, not merged.
    EXPECT_EQ(2, copy->nbKeys);
    EXPECT_EQ(point, copy->owner);
    EXPECT_EQ(nullptr, VN_edFindFcv(toElem, VN_RELGR_PARAM, VN_ATTR_SPOT_CONE));
    VN_graflistClear(list);
    // The lights are disposed of last, because a curve's owner field points at its light.
    VN_lightDispose(spot);
    VN_lightDispose(point);
}

} // namespace
