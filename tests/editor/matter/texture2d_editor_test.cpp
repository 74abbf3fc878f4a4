/*
 * Plays scripted clicks and typed text into the dialogs for 2D textures and compares the scene
 * afterwards with the one before. Typically a test gives gold to the ring, hangs textures on it
 * with addTexture(), queues the actions in user.dialogs and then opens the dialog, which works
 * them off. The queues must be filled before the call, one for each dialog in the order of
 * opening. Results are read from the textures, from user.seen, which holds what a dialog showed,
 * or from chain(). Materials and textures that a dialog creates are handed to the fixture or
 * disposed of by the test.
 */
#include <filesystem>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/own_picture.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/model/history.h"
#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/text.h"
#include "dialogs/material_editor.h"
#include "dialogs/solid_texture_3d.h"
#include "dialogs/texture_file_2d.h"
#include "dialogs/texture_information.h"
#include "editor/info_dialog.h"
#include "editor/matter/copy_picked.h"
#include "editor/matter/editors.h"
#include "tests/built.h"
#include "tests/editor/matter/selected_ring.h"
#include "tests/editor/view/pointer.h"
#include "tests/one_command.h"

using User = DialogUser;

namespace
{
using enum dialogs::texture_file_2d::Item;
} // namespace

// Adds to the selected ring and its gold material two helpers: one extends gold's chain, the other
// writes it out as text, so that a whole chain can be compared at once before and after a dialog.
class Texture2DEditorTest : public SelectedRing
{
  protected:
    // The given name is only a wish. Once the texture belongs to the scene it is called as its
    // element is, so the tests read "a" back as "a1" and "b" as "b1".
    __VN_LclMap *addTexture(const char *name)
    {
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->name, name);
        VN_strSet(&texture->picName, "tiles");
        // Left unselected, so that the ring remains the selection from which a dialog finds the
        // textures.
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        // The first texture, the last one and the count are passed together because they must
        // change together: adding b behind a makes b the last one and raises the count to 2.
        vn_textureLink(&gold->texture2D, &gold->lastTexture2D, &gold->nbTexture2D, texture);
        VN_edModelSetLTexture2D(gold, texture);
        return texture;
    }

    // Returns names and scales.
    std::string chain() const
    {
        std::string result;
        int count = 0;
        // Follows the links from the first texture on and counts them, so that the stored number
        // can be compared with the real length of the chain.
        for (__VN_LclMap *texture = gold->texture2D; texture; texture = texture->next, ++count) {
            const __VN_Elem *elem = vn_elementOf(texture);
            // The name is kept twice, in the texture and in the list node of its element. A rename
            // or a cancel that reaches only one of them fails here, in whichever test calls
            // chain().
            EXPECT_STREQ(texture->name, elem ? elem->listNode->name : "no element");
            // std::to_string writes six decimals, and the first four characters are kept: 0.250000
            // becomes "0.25". This cuts off and doesn't round, so scales that differ only in the
            // third decimal look the same.
            result += std::string(texture->name) + " " + std::to_string(texture->uScale).substr(0, 4) + " ";
        }
        EXPECT_EQ(count, gold->nbTexture2D);
        return result;
    }
};

TEST_F(Texture2DEditorTest, GoesAlongTheTexturesAndCancelTakesAllBack)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    addTexture("a");
    addTexture("b");
    const std::string former = chain();
    // Cancel must bring back this very texture as the current one, not just an equal text from
    // chain().
    const __VN_LclMap *current = gold->lastTexture2D;

    // Goes from b to the place of a new texture, to a, and back to make the new one, which is then deleted.
    const std::deque<User::Action> edits = {User::typed(U_SCALE, "0.25"),
                                            User::typed(NAME, "bricks"),
                                            {NEXT},
                                            {NEXT},
                                            User::typed(U_SCALE, "0.5"),
                                            {ALTERNATES + 2}, // every other row is mirrored
                                            {PREVIOUS},
                                            User::typed(PICTURE, "wood"),
                                            User::typed(NAME, "planks"),
                                            {PREVIOUS},
                                            {NEXT},
                                            {REMOVE}};
    user.answers = {0, 0};
    // Cancel comes first because it must leave the chain as it was. The same edits then start from
    // the same state for OK.
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {edits};
        user.dialogs[0].push_back({end});
        // Without a texture or a chain from the caller, the dialog takes the textures from the
        // material of the selected model.
        VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
        if (end == CANCEL) {
            EXPECT_EQ(chain(), former);
            EXPECT_EQ(gold->lastTexture2D, current);
        }
    }
    // Both edited textures keep their changes, and "planks" is gone, though it was made and named
    // on the way.
    EXPECT_EQ(chain(), "a1 0.50 bricks 0.25 ");
}

TEST_F(Texture2DEditorTest, APreviewLeavesTheShader)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    __VN_LclMap *texture = addTexture("a");
    // The test keeps the pointer and compares it afterwards, so replacing the shader by an equal
    // copy would fail as well.
    __VN_UDF *shader = texture->shader = VN_udfAllocate();
    user.dialogs = {{User::typed(U_SCALE, "0.25"), {PREVIEW}, {CANCEL}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(texture->shader, shader);
    EXPECT_EQ(texture->uScale, 1);
}

// The ring has another material, too, which is its current one.
TEST_F(Texture2DEditorTest, TheListOfTexturesOpensTheChosenOne)
{
    namespace information = dialogs::texture_information;
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    addTexture("a");
    addTexture("b");
    VN_mdlAddDefaultMaterial(ring);
    // This material was made by the program, so the test adds it to the fixture's list.
    materials.push_back(ring->mtrl[1]);
    for (const int row : {0, 1}) {
        // Set anew in each pass, because opening a texture of gold may change the current
        // material. Both passes must start at the material that doesn't have the textures.
        ring->curMtrl = 1;
        user.seen.clear();
        // Three lists for three openings: the information dialog, the texture editor that its Edit
        // button opens, and the information dialog once more after the editor was cancelled.
        user.dialogs = {{{information::TEXTURES, row}, {information::USERS, 0}, {information::EDIT}},
                        {{CANCEL}},
                        {{information::EXIT}}};
        VN_textureInfoDialogBox();
        // The first list has three actions, so entry 3 is what the texture editor showed at its
        // own first action. The size is asserted because the next line would otherwise read past
        // the end.
        ASSERT_GE(user.seen.size(), 4u);
        EXPECT_EQ(user.seen[3][NAME], row == 0 ? "a1" : "b1");
    }
}

// A picture can be larger than a mesh, whatever else shows it, but not longer than a closed surface.
TEST_F(Texture2DEditorTest, ATextureThatIsEditedWithoutItsModelKeepsItsScale)
{
    __VN_Model *group = newModel("group"), *letter = newModel("letter"),
               *tile = giveMesh(newModel("tile"), {0});
    // The letter gets a face as its definition and the tile a mesh, while the group is given none,
    // so gold is shown by three different sorts of model.
    VN_modelAddDefinition(letter, VN_MODELTYPE_FACE, VN_faceAllocate());
    for (__VN_Model *model : {letter, group, tile}) {
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    }
    __VN_LclMap *texture = addTexture("a");
    texture->method = VN_T2D_UV;
    // More than the whole picture, so an editor that limited the scale to that of a closed surface
    // would change it. It must survive although only the other scale is typed.
    texture->uScale = 2.5f;
    user.dialogs = {{User::typed(V_SCALE, "3"), User::typed(TRANSPARENCY, "0.5"), {OK}}};
    // This editor is given the list node of the texture itself and no model.
    VN_smallt2dEditor(VN_findGlData(list, texture, VN_GRAF_TEXTURE2D));
    EXPECT_EQ(VN_T2D_UV, texture->method);
    EXPECT_EQ(2.5f, texture->uScale);
    EXPECT_EQ(3, texture->vScale);
    // Typing a transparency must also switch its effect on, as the number alone would not be
    // looked at.
    EXPECT_EQ(1, texture->effectOn[VN_EFFECT_TRANSPARENCY]) << "renderers look there first";
}

TEST_F(Texture2DEditorTest, ATextureIsCalledAsItsElement)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    addTexture("a");
    user.dialogs = {{User::typed(NAME, "red bricks"), {OK}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    // The typed blank comes back as an underscore, and chain() checks that texture and element
    // agree on that.
    EXPECT_EQ(chain(), "red_bricks 1.00 ");
}

// The accepted text also says what each editor shows when it opens again.
TEST_F(Texture2DEditorTest, EachControlCounts)
{
    VN_materialAssociate(ring, gold, 1, 0, VN_T2D_UV);
    // Lambdas that capture nothing convert to plain function pointers, which gives dialogs with
    // different parameters one common type for this table.
    const struct {
        void (*open)();
        int dialog, ok, cancel;
    } cases[] = {
        {[] { vn_materialDialog(); }, dialogs::material_editor::DIALOG, dialogs::material_editor::OK,
         dialogs::material_editor::CANCEL},
        {[] { VN_txt2dDialog(/*scope=*/0); }, DIALOG, OK, CANCEL},
        {[] { VN_txt3dDialog(/*scope=*/0, nullptr, nullptr); }, dialogs::solid_texture_3d::DIALOG,
         dialogs::solid_texture_3d::OK, dialogs::solid_texture_3d::CANCEL},
    };
    for (const auto &[open, dialog, ok, cancel] : cases) {
        // One list for each of the two openings below: the first works the controls and accepts,
        // the second only looks and cancels.
        user.dialogs = {User::eachControl(dialog, ok), {{cancel}}};
        open();
        open();
        // A list that is left over means that a dialog didn't open or didn't work off its actions.
        EXPECT_TRUE(user.dialogs.empty()) << dialog;
    }
}

// Not its model, but the texture itself is selected. The dialog names its shader.
TEST_F(Texture2DEditorTest, ASelectedTextureIsEdited)
{
    VN_materialAssociate(ring, gold, 1, 0, VN_T2D_UV);
    addTexture("a");
    __VN_LclMap *chosen = addTexture("b");
    chosen->shader = VN_udfAllocate();
    VN_udfSetName(chosen->shader, "ripples");
    chosen->shader->chapterId = chapter(VN_CHAP_TEXTURE2D_SHADERS);
    VN_edAddUDF(chosen, chapter(VN_CHAP_TEXTURES2D), chosen->shader);
    // Takes the selection from the ring too, so the texture's own node is the only one left from
    // which the dialog can start.
    VN_graflistUnselectAll(list);
    VN_findGlData(list, chosen, VN_GRAF_TEXTURE2D)->selected = VN_SELECTED_NODE;
    user.dialogs = {{User::typed(U_SCALE, "0.5"), {OK}}};
    VN_txt2dDialog(0, nullptr, nullptr, nullptr);
    EXPECT_EQ(chain(), "a1 1.00 b1 0.50 ");
}

TEST_F(Texture2DEditorTest, CancelGivesSwappedNamesBack)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    addTexture("a");
    addTexture("b");
    const std::string former = chain();
    // The dialog opens at b1. It is called "c" first to free its name for a1, which then frees
    // "a1" for the other. On cancel each texture's old name is held by the other one, so giving
    // the names back one after the other would meet a name in use.
    user.dialogs = {{User::typed(NAME, "c"),
                     {PREVIOUS},
                     User::typed(NAME, "b1"),
                     {NEXT},
                     User::typed(NAME, "a1"),
                     {PREVIOUS},
                     {CANCEL}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(chain(), former);
}

TEST_F(Texture2DEditorTest, ABareModelGetsAMaterialWithItsTexture)
{
    user.dialogs = {{{CANCEL}}};
    VN_txt2dDialog(/*scope=*/1, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    // The material that the model needs while its texture is edited must disappear again with
    // Cancel.
    EXPECT_EQ(ring->nbMtrl, 0);

    // The first OK must not close the dialog, since there is no picture yet. The actions behind it
    // would otherwise be left over.
    user.dialogs = {{{OK}, User::typed(PICTURE, "wood"), User::typed(U_REPEAT, "0"), {OK}}};
    VN_txt2dDialog(/*scope=*/1, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    ASSERT_EQ(ring->nbMtrl, 1);
    materials.push_back(ring->mtrl[0]);
    ASSERT_EQ(ring->nbTxt, 1) << "not without a picture, then with one";
    // A repeat of 0 was typed and is not taken over.
    EXPECT_EQ(ring->txt->uRepeat, 1);
    EXPECT_EQ(ring->gTxt, ring->txt);
    // With scope 1 the texture hangs on the ring itself and not on its material, so the test
    // disposes of it. Count and current texture are reset by hand, or they would still speak of a
    // freed texture.
    vn_textureChainDispose(&ring->txt);
    ring->nbTxt = 0;
    ring->gTxt = nullptr;
}

// Models of other programs bring such places, and no projection can replace them.
TEST_F(Texture2DEditorTest, APictureLiesWhereTheCornersOfItsMeshSay)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    const __VN_LclMap *texture = addTexture("a");
    // The new texture starts with another method than the one chosen below. If it didn't, the
    // change to VN_T2D_UV would prove nothing.
    ASSERT_EQ(texture->method, VN_T2D_XY);
    // Looks the corner up again at each call, so the last check reads the mesh that the ring has
    // after the dialog, even if it was replaced.
    const auto corner = [this]() -> VN_Node & {
        return static_cast<VN_Mesh *>(ring->definition)->polygons[1].nodes[2];
    };
    corner().u = 0.25f;
    // The entries of the method list count from 0 and the methods from 1, hence the subtraction.
    user.dialogs = {{{METHOD, VN_T2D_UV - 1}, {OK}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(texture->method, VN_T2D_UV);
    EXPECT_EQ(corner().u, 0.25f);
}

// The name must be used by the next button without a click in between.
TEST_F(Texture2DEditorTest, ATypedPictureCountsForWhateverIsClickedNext)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    __VN_LclMap *only = addTexture("a");
    const auto edit = [this](const std::deque<User::Action> &actions) {
        user.dialogs = {actions};
        VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    };
    edit({User::typedThen(PICTURE, "wood", OK)});
    EXPECT_STREQ(only->picName, "wood");
    // Key applies the name at once, so the Cancel that follows doesn't take "stone" back.
    edit({User::typedThen(PICTURE, "stone", KEY), {CANCEL}});
    EXPECT_STREQ(only->picName, "stone");
    edit({User::typedThen(PICTURE, "slate", PREVIOUS),
          {NEXT},
          {OK}}); // to the place of a new texture and back
    EXPECT_STREQ(only->picName, "slate");
    // Next leads from the only texture to the place of a new one, where typing a picture makes the
    // second texture of the chain.
    edit({{NEXT}, User::typedThen(PICTURE, "straw", OK)});
    ASSERT_EQ(gold->nbTexture2D, 2);
    EXPECT_STREQ(only->next->picName, "straw");
}

// Renderer, views and ray tracer read only Lumacast's own pictures.
TEST_F(Texture2DEditorTest, PicturesOfOtherProgramsAreConverted)
{
    const std::string folder = testing::TempDir() + "shown_pictures";
    // Converted pictures of a former run would be found as existing copies and change the names
    // that are expected below, such as "photo_1".
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    // The path is freed when it is exchanged back at the end, so it must be a copy of its own and
    // not the buffer of the string.
    char *const former = std::exchange(VN_texturePath, stringCopy(folder.c_str()));
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    __VN_LclMap *only = addTexture("a");
    // Types the name, clicks OK without leaving the field, and returns what the texture has
    // stored: the name of the converted picture, without folder and suffix.
    const auto choose = [&](const std::string &name) {
        user.dialogs = {{User::typedThen(PICTURE, name, OK)}};
        VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
        return std::string(only->picName);
    };
    // Four different colours, so a copy with exchanged rows or channels can't pass for the
    // original.
    uint32_t pixels[] = {0xff0000ff, 0xff00ff00, 0xffff0000, 0xffffffff}; // the lowest row first
    ASSERT_TRUE(writePng((folder + "/photo.png").c_str(), 2, 2, pixels));
    EXPECT_EQ(choose("photo.png"), "photo");
    VN_PictureRGBA own = {};
    ASSERT_TRUE(VN_pictureReadRGBA((folder + "/photo").c_str(), &own));
    EXPECT_TRUE(std::equal(pixels, pixels + 4, own.pixels));
    free(own.pixels);
    // The same file by its full path. Its pixels equal those of the copy that exists, so no second
    // copy is made.
    EXPECT_EQ(choose(folder + "/photo.png"), "photo") << "once more the same";
    // One changed pixel makes the file differ from its copy. The new copy takes the next free name
    // and leaves the first one as it is.
    pixels[0] = 0xff123456;
    ASSERT_TRUE(writePng((folder + "/photo.png").c_str(), 2, 2, pixels));
    EXPECT_EQ(choose("photo.png"), "photo_1") << "the other one may be in use";

    uint8_t plane[] = {10, 20, 30, 40};
    // One plane serves three channels, and the null pointer behind them leaves the picture without
    // a fourth.
    VN_Picture opaque = {2, 2, 1, VN_FIELD_BOTH, 0, plane, plane, plane, nullptr};
    ASSERT_TRUE(VN_pictureWriteTarga((folder + "/plain").c_str(), &opaque, 0));
    // First by name alone, then with the folder. Both must lead to the same copy.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(choose(i ? folder + "/plain.tga" : "plain.tga"), "plain");

    // In a numbered animation one frame stands for its series, so converting the chosen one must
    // convert the others too. The two series test this once by a direct call and once through the
    // dialog.
    only->anim = VN_T2D_NUMBERED;
    for (const char *name : {"/wave.1.png", "/wave.2.png", "/surf.1.png", "/surf.2.png"})
        ASSERT_TRUE(writePng((folder + name).c_str(), 2, 2, pixels));
    VN_standaloneRenderer = 1; // makes messages single lines
    testing::internal::CaptureStderr();
    EXPECT_EQ(vn_pictureInOwnFormat("wave.2.png", true), "wave.2");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Converting the picture, please wait...\n"
              "wave.2.png was copied to wave.2.pic, and the other frames beside it.\n");
    // Set back before the dialogs open again, as the flag holds for the whole process.
    VN_standaloneRenderer = 0;
    EXPECT_TRUE(std::filesystem::exists(folder + "/wave.1.pic"));
    // The doubled slash must not hide that the picture lies in the folder of the textures.
    EXPECT_EQ(choose(folder + "//surf.2.png"), "surf.2");
    EXPECT_TRUE(std::filesystem::exists(folder + "/surf.1.pic"));
    // Here the name of a converted picture is typed with its suffix. The field must have lost it
    // by the time of the Cancel, which is the last entry of user.seen.
    user.dialogs = {{User::typedThen(PICTURE, "wave.2.pic", SWAP), {CANCEL}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(user.seen.back()[PICTURE], "wave.2") << "else the preview looks for wave.2.1";

    free(std::exchange(VN_texturePath, former));
    std::filesystem::remove_all(folder);
}

TEST_F(Texture2DEditorTest, AMissingScriptIsTold)
{
    // After Script, the field for the picture takes the name of the script.
    user.dialogs = {{{SCRIPT}, User::typed(PICTURE, "/nowhere.txt"), {CANCEL}}};
    // The status file is open while the dialog runs. The message is then looked for in the
    // messages of the run, which outlast the deleted file.
    VN_statusInitPath();
    VN_statusOpenFile();
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    vn_statusCloseFile();
    VN_statusDeleteFile();
    EXPECT_NE(vn_messagesOfRun().find("This script can't be read"), std::string::npos) << vn_messagesOfRun();
}

TEST_F(Texture2DEditorTest, AKeyedTextureKeepsTheMaterialThatCameWithIt)
{
    // The ring has no material here, so the dialog brings one. Cancel alone would take it away
    // again, but Key has already applied the texture that lies on it.
    user.dialogs = {{User::typed(PICTURE, "wood"), {KEY}, {CANCEL}}};
    VN_txt2dDialog(/*scope=*/0, /*texture=*/nullptr, /*chain=*/nullptr, /*current=*/nullptr);
    ASSERT_EQ(ring->nbMtrl, 1);
    materials.push_back(ring->mtrl[0]);
    EXPECT_EQ(ring->mtrl[0]->nbTexture2D, 1);
}

// The ring and its twin are selected and must keep sharing their material.
TEST_F(Texture2DEditorTest, OthersKeepTheTexturesOfTheirMaterial)
{
    // The twin shares gold and is selected like the ring, the other model shares gold unselected,
    // and the source brings the textures that are fetched.
    __VN_Model *twin = newModel("twin"), *other = newModel("other"), *source = newModel("source");
    for (__VN_Model *model : {twin, other, source})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected =
            model == twin ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    __VN_Material *paper = addMaterial("paper");
    addTexture("a");
    // Paper gets two textures and gold has one, so the counts below tell whose textures a model
    // ended up with.
    vn_materialAddTexture(paper, vn_textureCopyInScene(gold->texture2D, source, VN_WITHOUT_ANIMATION));
    vn_materialAddTexture(paper, vn_textureCopyInScene(gold->texture2D, source, VN_WITHOUT_ANIMATION));
    VN_materialAssociate(source, paper, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    for (__VN_Model *model : {ring, twin, other})
        VN_materialAssociate(model, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);

    VN_Camera camera = vn_pointerCamera();
    __VN_Grafport view = {};
    view.camera = &camera;
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    view.grafList = VN_procData->grafIndex;
    // Makes the source the model that is found under the pointer, whatever the camera shows.
    Pointer::under = VN_findGlData(list, source, VN_GRAF_MODEL);
    VN_pauseFactor = 0;
    // Adding goes through a dialog for each texture of the source: one accepted and one cancelled
    // give 1 + 1 = 2. Copying asks nothing and replaces gold's one texture by the source's two, so
    // it gives 2 and not 3.
    const struct {
        void (*command)();
        std::deque<std::deque<User::Action>> dialogs;
        int count; // of textures; 0: the material stays
    } cases[] = {{vn_txtAddFromSource, {{{CANCEL}}, {{CANCEL}}}, 0},
                 {vn_txtAddFromSource, {{{OK}}, {{CANCEL}}}, 2},
                 {vn_txtCopyFromSource, {}, 2}};
    for (const auto &[command, dialogs, count] : cases) {
        SCOPED_TRACE(&command - &cases[0].command);
        user.dialogs = dialogs;
        // The click by which the command picks its source. It must wait in the queue before the
        // command starts.
        vn_pushQE(VN_EVENT_VIEW, 0, gl::LEFTMOUSE, 0, 0, &view);
        inOneCommand(command);
        // Gold is also used by a model that isn't selected, so it must stay as it is. Ring and
        // twin get another material, and both the same one.
        EXPECT_EQ(other->mtrl[0], gold);
        EXPECT_EQ(gold->nbTexture2D, 1);
        EXPECT_EQ(twin->mtrl[0], ring->mtrl[0]);
        EXPECT_EQ(ring->mtrl[0] == gold, count == 0);
        EXPECT_EQ(ring->mtrl[0]->nbTexture2D, std::max(count, 1));
        // Ends with an undo, so the next case finds gold on the ring again. Where both dialogs
        // were cancelled, there must be nothing to undo.
        for (const int redo : {0, 1, 0}) {
            EXPECT_EQ(VN_historyUndoRedo(redo), count > 0);
            EXPECT_EQ(ring->mtrl[0] == gold, !redo || count == 0);
            EXPECT_EQ(ring->mtrl[0]->nbTexture2D, redo ? std::max(count, 1) : 1);
        }
    }
    // Both are global and would reach the tests that follow.
    VN_pauseFactor = 1;
    Pointer::under = nullptr;
}

TEST_F(Texture2DEditorTest, ACallersTextureIsAddedAsItWasEdited)
{
    // The sample is a pattern that the caller keeps. The dialog edits a copy and hands it over
    // through first and current, which stay null when it is cancelled.
    __VN_LclMap *sample = VN_textureAllocate(), *first = nullptr, *current = nullptr;
    VN_strSet(&sample->picName, "tiles");
    sample->method = VN_T2D_REFLECTION;
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {{User::typed(U_SCALE, "0.5"), {end}}};
        VN_txt2dDialog(/*scope=*/1, sample, &first, &current);
        EXPECT_EQ(first != nullptr, end == OK);
    }
    ASSERT_TRUE(first && first == current);
    EXPECT_EQ(first->uScale, 0.5f);
    EXPECT_EQ(first->blending, 0) << "surroundings leave the surface alone";
    // The typed 0.5 went to the copy alone.
    EXPECT_EQ(sample->uScale, 1);
    // Chain and sample are separate textures that both belong to the test, so each is disposed of.
    VN_txt2dDispose(nullptr, &first);
    VN_txt2dDispose(nullptr, &sample);
}
