/*
 * Tests commands that act on the node under the pointer and on the selection: they put materials
 * and textures on models or take them off, copy a picked model's material, step through textures
 * and turn them, and move edited shaders into a material. The fixture offers a selected cube and
 * the unselected material paint. Its run method puts a node under the pointer, calls the command
 * and returns what that wrote to standard error. The tests search this text for messages, and look
 * for results in the models, elements and relations.
 */
#include "editor/matter/pick_command.h"

#include <algorithm>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/listnode.h"
#include "core/matter/shader.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "editor/matter/associate.h"
#include "editor/matter/copy_picked.h"
#include "editor/matter/current_texture.h"
#include "editor/ui/module/client.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/matter/material_scene.h"

namespace
{

class PickCommand : public MaterialScene
{
  protected:
    void SetUp() override
    {
        MaterialScene::SetUp();
        // The mode is global, so its value is kept and put back in TearDown. One test turns the
        // mode off for a while to record the drawing.
        formerMode = VN_standaloneRenderer;
        VN_standaloneRenderer = 1;
        cube = newModel("cube");
        VN_graflistAddData(list, cube, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
        paint = VN_materialAllocate();
        materials.push_back(paint);
        paintNode = VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    }

    void TearDown() override
    {
        VN_standaloneRenderer = formerMode;
        MaterialScene::TearDown();
    }

    // A template, so that it takes plain functions as well as lambdas. The operation is passed on
    // as it is.
    template <class Command>
    std::string run(Command command, __VN_GrafNode *node, int operation)
    {
        Pointer pointer;
        Pointer::under = node;
        // GoogleTest allows one capture of standard error at a time, so each one ends before run
        // returns.
        testing::internal::CaptureStderr();
        command(&pointer.event, operation);
        return testing::internal::GetCapturedStderr();
    }

    __VN_Model *cube = nullptr;
    __VN_Material *paint = nullptr;
    __VN_GrafNode *paintNode = nullptr;

  private:
    int32_t formerMode = 0;
};

TEST_F(PickCommand, MaterialsGoOnAndOffTheSelection)
{
    run(vn_materialDialAssociate, paintNode, VN_PICK_ADD);
    EXPECT_EQ(paint, cube->mtrl[0]);
    // The same material is on the cube already, so a second one is refused with a message.
    EXPECT_NE(std::string::npos, run(vn_materialDialAssociate, paintNode, VN_PICK_ADD)
                                     .find("Take its material off first"));
    EXPECT_NE(std::string::npos,
              run(vn_materialDialAssociate, VN_findGlData(list, cube, VN_GRAF_MODEL), VN_PICK_REMOVE)
                  .find("You must pick a material.."));
    // Neither the second material nor the picked model has changed anything: the cube still wears
    // one material.
    EXPECT_EQ(1, cube->nbMtrl);
    run(vn_materialDialAssociate, paintNode, VN_PICK_REMOVE);
    EXPECT_EQ(0, cube->nbMtrl);
}

// Each selected model gets its own copy, which replaces its current material.
TEST_F(PickCommand, APickedModelGivesItsMaterial)
{
    __VN_Model *source = newModel("source"), *bare = newModel("bare");
    __VN_GrafNode *picked = VN_graflistAddData(list, source, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, bare, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
    // This command knows no operation, so the lambda drops the second argument that run passes.
    const auto copy = [](VN_Event *event, int) { vn_mtrCopyMaterialPick(event); };
    EXPECT_NE(std::string::npos, run(copy, picked, 0).find("This model has no material."));

    __VN_Material *gold = VN_materialAllocate();
    materials.push_back(gold);
    VN_graflistAddData(list, gold, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    gold->exponent = 77;
    VN_materialAssociate(source, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    VN_materialAssociate(cube, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    // A shader needs more than the pointer in its material: it is also entered as an element of
    // its chapter and related to the material. The copy must do this for its own shaders as well.
    const auto giveShader = [](__VN_Material *material, const char *name) {
        __VN_UDF *shader = material->materialShader = VN_udfAllocate();
        VN_udfSetName(shader, name);
        shader->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
        vn_udfReplace(material, chapter(VN_CHAP_MATERIALS), /*former=*/nullptr, shader);
    };
    giveShader(paint, "rust");
    giveShader(gold, "gloss");
    const char *const command = "Associate, Copy Textures";
    // Two models are selected. The cube wears paint, which nobody else uses, so paint itself is
    // overwritten and stays in place. The bare model has nothing to overwrite and gets a new
    // material.
    const std::string told = run(copy, picked, /*operation=*/0);
    EXPECT_EQ(std::string::npos, told.find(command));
    EXPECT_NE(std::string::npos, told.find("2 materials now: \"Materials, Merge All\""));
    EXPECT_EQ(77, paint->exponent) << "what the cube had";
    EXPECT_EQ(paint, cube->mtrl[0]);
    // There are three shaders: the one of gold and a copy for each of the two models. The rust
    // that paint had before must disappear with its element.
    EXPECT_EQ("gloss3 gloss1 gloss2", names(VN_CHAP_MATERIAL_SHADERS))
        << "each has its own, and no rust is left";
    ASSERT_EQ(1, bare->nbMtrl);
    EXPECT_EQ(77, bare->mtrl[0]->exponent);
    EXPECT_NE(gold, bare->mtrl[0]);
    // The command has made this material, so the test has to enter it in the list of the fixture.
    materials.push_back(bare->mtrl[0]);

    // Only materials are copied. Now that the source has a texture of its own, the message names
    // the command that copies it; before, it must not.
    vn_textureLink(&source->txt, &source->gTxt, &source->nbTxt, VN_textureAllocate());
    EXPECT_NE(std::string::npos, run(copy, picked, 0).find(command)) << "it stays behind";
}

// A curve makes the cube's former material redder. Another model uses that material, too.
TEST_F(PickCommand, ACopiedMaterialLooksLikeItsSourceInEachFrame)
{
    const auto reddens = [this](__VN_Material *material) {
        const __VN_Elem *elem = elemOfMaterial(material);
        fill(animate(VN_CHAP_MATERIALS, elem->index, VN_FCV_MATERIAL_DIFFUSE_RED), {{0, 0}, {10, 1}});
    };
    __VN_Model *source = newModel("source"), *neighbour = newModel("neighbour");
    __VN_GrafNode *picked = VN_graflistAddData(list, source, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *beside = VN_graflistAddData(list, neighbour, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Material *blue = VN_materialAllocate();
    materials.push_back(blue);
    VN_graflistAddData(list, blue, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    blue->diffuse = {0, 0, 1, 0};
    VN_materialAssociate(source, blue, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    // Two models share paint, so the copy can't be written into it without changing the neighbour.
    for (__VN_Model *model : {cube, neighbour})
        VN_materialAssociate(model, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    reddens(paint);
    const auto copy = [](VN_Event *event, int) { vn_mtrCopyMaterialPick(event); };
    run(copy, picked, /*operation=*/0);
    ASSERT_NE(paint, cube->mtrl[0]);
    materials.push_back(cube->mtrl[0]);
    // At second 5 the curve gives 5 / 10 = 0.5 for paint. The cube's new material must not have
    // this curve, and stays at red 0.
    VN_sceneUpdateItems(5, 1, nullptr, /*copyBack=*/0);
    EXPECT_EQ(0, cube->mtrl[0]->diffuse.red);
    EXPECT_EQ(1, cube->mtrl[0]->diffuse.blue);
    EXPECT_EQ(0.5f, paint->diffuse.red);
    EXPECT_EQ(paint, neighbour->mtrl[0]);

    // The cube is now the only model with this material. The source is animated: green by a curve, red by a formula.
    beside->selected = VN_SELECTED_NODE;
    fill(animate(VN_CHAP_MATERIALS, elemOfMaterial(blue)->index, VN_FCV_MATERIAL_DIFFUSE_GREEN),
         {{0, 1}, {10, 0}});
    VN_elemdictResetCurrFlag(elemOfMaterial(blue), VN_REL_EXPRESSION_LINK);
    addFormula(std::string("MAT ") + elemOfMaterial(blue)->listNode->name + ".mtdifr = 0.25");
    run(copy, picked, /*operation=*/0);
    EXPECT_EQ(paint, neighbour->mtrl[0]);
    // At second 8 the formula gives red 0.25 and the curve gives green 1 - 8 / 10 = 0.2. If paint
    // still had its former curve, its red would be 0.8.
    VN_sceneUpdateItems(8, 1, nullptr, /*copyBack=*/0);
    for (const __VN_Model *model : {cube, neighbour}) {
        EXPECT_EQ(0.25f, model->mtrl[0]->diffuse.red);
        EXPECT_NEAR(0.2f, model->mtrl[0]->diffuse.green, 1e-5f);
        EXPECT_EQ(1, model->mtrl[0]->diffuse.blue);
    }
    // The copies have formulas of their own, so they are removed from all three materials, not
    // just from the source.
    for (__VN_Material *material : {blue, cube->mtrl[0], paint})
        VN_edRemoveElemExpressions(dict, elemOfMaterial(material), chapters::materials,
                                   elemOfMaterial(material)->index);
}

TEST_F(PickCommand, TheCurrentTextureGoesRound)
{
    std::vector<__VN_LclMap *> textures;
    for (int i = 0; i < 3; ++i) {
        textures.push_back(VN_textureAllocate());
        vn_textureLink(&cube->txt, &cube->gTxt, &cube->nbTxt, textures[i]);
    }
    // Returns the position of the current texture in the vector, or 3 if it is none of them. What
    // the command prints is captured and dropped.
    const auto step = [&](void (*command)(int)) {
        testing::internal::CaptureStderr();
        command(0);
        testing::internal::GetCapturedStderr();
        return std::find(textures.begin(), textures.end(), cube->gTxt) - textures.begin();
    };
    EXPECT_EQ(0, step(vn_txtNextCurrent));
    // Going back from the first texture leads to the last one, index 2. Without a current texture,
    // going back starts there too.
    EXPECT_EQ(2, step(vn_txtPreviousCurrent));
    EXPECT_EQ(1, step(vn_txtPreviousCurrent));
    EXPECT_EQ(0, step(vn_txtPreviousCurrent));
    EXPECT_EQ(1, step(vn_txtNextCurrent));
    cube->gTxt = nullptr;
    EXPECT_EQ(2, step(vn_txtPreviousCurrent));

    __VN_GrafNode *first = VN_graflistAddData(list, textures[0], VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    Pointer pointer;
    Pointer::under = first;
    // The flash is drawn only with this mode off. The pause factor of 0 keeps the test from
    // waiting for it.
    const TemporaryValue withScreen(VN_standaloneRenderer, 0);
    const TemporaryValue atOnce(VN_pauseFactor, 0.0f);
    const auto calls = gl::record([&] { vn_texture2DDialAssociate(&pointer.event, VN_PICK_CURRENT); });
    EXPECT_EQ(textures[0], cube->gTxt);
    // A single swap means that the texture and the model are drawn in the same picture, not one
    // after the other.
    EXPECT_EQ(1, std::count(calls.begin(), calls.end(), "swapbuffers()")) << "both flash";
}

TEST_F(PickCommand, TheChosenKindOfTexturesMayBeMissing)
{
    // The cube has no textures at all, so both commands find none of their kind. Nothing is
    // expected but that they get through it.
    list->lastSelected = VN_findGlData(list, cube, VN_GRAF_MODEL);
    for (const VN_ModuleCommand &command : vn_matterModule.commands)
        if (command.name == std::string("use global textures") ||
            command.name == std::string("use local textures"))
            command.run(nullptr); // tells it
}

// The picture is projected along the mean normal of the selected polygons.
TEST_F(PickCommand, ATextureLooksAlongTheSelectedPolygons)
{
    __VN_Model *mesh = addMesh("mesh", {0, 0});
    // The fixture has selected the cube. Only the mesh shall take part here.
    VN_findGlData(list, cube, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    VN_graflistAddData(list, mesh, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
    __VN_LclMap *texture = VN_textureAllocate();
    vn_textureLink(&mesh->txt, &mesh->gTxt, &mesh->nbTxt, texture);
    add(VN_CHAP_TEXTURES2D, "texture", texture);
    VN_edModelSetGTexture2D(mesh, texture);
    auto *shape = static_cast<VN_Mesh *>(mesh->definition);
    // This normal has length 1, as 0.36 + 0.64 = 1. The second polygon points elsewhere and isn't
    // selected, so a mean over all polygons would fail the test.
    shape->polygons[0].normal = {0.6f, 0, 0.8f};
    shape->polygons[1].normal = {0, 1, 0};
    shape->polygons[0].flags |= VN_POLYGON_SELECTED;

    for (const int method : {VN_T2D_XY, VN_T2D_XZ, VN_T2D_CYLINDRICAL}) {
        texture->method = int16_t(method);
        // Cleared in each round, so that the flag can come only from this call.
        mesh->changed = 0;
        vn_txtAlignOnPolygons();
        EXPECT_TRUE(mesh->changed & VN_CHANGED_TEXTURES) << "else it is neither shown nor saved";
        float turned[4][4];
        VN_matrixXyzRotation(&texture->rot, turned);
        // Each method looks along another axis of the texture: XY along z, XZ along y, and the
        // cylinder has its axis along x. The matching row of the matrix tells where that axis
        // points after the rotation, which must be the normal.
        const float *axis = turned[method == VN_T2D_XY ? 2 : method == VN_T2D_XZ ? 1 : 0];
        EXPECT_NEAR(0.6f, axis[0], 1e-4f) << method;
        EXPECT_NEAR(0.8f, axis[2], 1e-4f) << method;
    }
    // With no polygon selected there is no normal to follow, and the angle about y must be 0.
    shape->polygons[0].flags = 0;
    vn_txtAlignOnPolygons();
    EXPECT_EQ(0, texture->rot.y);
}

TEST_F(PickCommand, SolidTexturesGoOnModelsAndMaterials)
{
    VN_materialAssociate(cube, paint, /*force=*/1, /*askProjection=*/0, 4);
    __VN_Texture3D *marble = VN_texture3DAllocate();
    __VN_GrafNode *node = VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    // The cube is selected as well, so one command has to serve a model and a material together.
    paintNode->selected = VN_SELECTED_NODE;

    run(vn_texture3DDialAssociate, node, VN_PICK_ADD);
    EXPECT_EQ(marble, cube->txt3D);
    EXPECT_EQ(marble, paint->texture3D);
    run(vn_texture3DDialAssociate, node, VN_PICK_REMOVE);
    EXPECT_EQ(nullptr, cube->txt3D);
    EXPECT_EQ(nullptr, paint->texture3D);
    // Nothing may refer to the texture any more before it is freed.
    EXPECT_EQ(0, VN_texture3DStillUsed(marble));
    VN_txt3dFree(nullptr, marble);
}

TEST_F(PickCommand, SomethingFittingMustBeSelected)
{
    // One fitting type is enough: the cube is a selected model, though no submodel is selected.
    EXPECT_EQ(1, vn_materialOpCheck(VN_GRAF_MODEL, VN_GRAF_SUBMODEL));
    testing::internal::CaptureStderr();
    // VN_GRAF_ANY adds no type here: the cube is selected, and still nothing fits.
    EXPECT_EQ(0, vn_materialOpCheck(VN_GRAF_MATERIAL, VN_GRAF_ANY));
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("Invalid selection for this operation."));

    // A hierarchy counts if any of its models is selected.
    __VN_Model *father = newModel("father");
    newModel("son", father);
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_findGlData(list, cube, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    // Only the son is selected now, yet asking for models must succeed.
    VN_findGlData(list, father->son, VN_GRAF_SUBMODEL)->selected = VN_SELECTED_NODE;
    EXPECT_EQ(1, vn_materialOpCheck(VN_GRAF_MODEL, VN_GRAF_MATERIAL));
}

// The editor returns the shaders of its working copy. If a shader is unchanged, the old one must stay, as its element
// has relations.
TEST_F(PickCommand, EditedShadersKeepTheirElements)
{
    // Both originals belong to the test. The materials get only copies, so these two can be used
    // again and are disposed of at the end.
    VN_CustomShader *brass = VN_shaderAllocate(), *rust = VN_shaderAllocate();
    __VN_Material work;
    VN_materialInitialize(&work);
    auto edit = [&](const char *name, VN_CustomShader *shader) {
        // After each move, work holds a shader that it got in exchange. It is disposed of before
        // the next one takes its place.
        VN_udfDispose(work.materialShader);
        work.materialShader = name ? VN_udfAllocate() : nullptr;
        if (name) {
            VN_udfSetName(work.materialShader, name);
            work.materialShader->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
            vn_udfSetShader(work.materialShader, VN_shaderCopy(shader));
        }
        __VN_UDF *handed = work.materialShader;
        vn_materialMoveShaders(paint, &work);
        EXPECT_EQ(handed, paint->materialShader);
        // The material takes over the very shader it is handed, so work must get another one. If
        // both kept the same pointer, it would be disposed of twice.
        EXPECT_TRUE(!handed || (work.materialShader && work.materialShader != handed));
        return names(VN_CHAP_MATERIAL_SHADERS) + ": " + relations(elemOfMaterial(paint));
    };

    // The number tells whether an element is new: "first1" and "third1" were just made and got
    // one. "second" has none, as a copy of the same brass counts as unchanged and its element was
    // only renamed.
    EXPECT_EQ("first1: 550 first1", edit("first", brass));
    EXPECT_EQ("second: 550 second", edit("second", brass));
    EXPECT_EQ("third1: 550 third1", edit("third", rust));
    // Without a shader, both the element and the relation must be gone.
    EXPECT_EQ("-: ", edit(nullptr, nullptr));

    VN_udfDispose(work.materialShader);
    VN_shaderDispose(brass);
    VN_shaderDispose(rust);
}

} // namespace
