/*
 * Checks the material dialog, the dialog of preview settings, the triangle that chooses colours,
 * and the picture of a ball that shows a material. The dialog tests select models or materials in
 * the scene list, queue the user's actions, and compare the materials before and after; depending
 * on the selection, a dialog edits one material, makes a new one or overwrites several. The
 * triangle is clicked directly at computed positions. The pictures need no scene: they are arrays
 * of pixels, of which a few are compared between materials.
 */
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/temporary_value.h"
#include "dialogs/material_editor.h"
#include "dialogs/preview_settings.h"
#include "editor/matter/editors.h"
#include "editor/matter/editors/ball.h"
#include "editor/matter/editors/colour_triangle.h"
#include "editor/matter/preview_settings.h"
#include "tests/editor/dialog_user.h"
#include "tests/matter/material_scene.h"

using User = DialogUser;

namespace
{
using enum dialogs::material_editor::Item;
} // namespace

class MaterialEditorTest : public MaterialScene
{
  protected:
    PresentUser user;

    void TearDown() override
    {
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        for (__VN_Model *model : models) // made by the editor
            while (model->nbMtrl > 0) {
                // Materials are taken from the end, and nbMtrl is read again in each round, so the
                // loop ends only because taking one off lowers the count.
                __VN_Material *worn = model->mtrl[model->nbMtrl - 1];
                VN_materialDisassociate(model, worn, /*relax=*/1, /*askReset=*/0);
                // A material can be worn by several models, as tin is by the cup and the lid in a
                // test below, or be known already. It may be entered only once.
                if (std::find(materials.begin(), materials.end(), worn) == materials.end())
                    materials.push_back(worn);
            }
        MaterialScene::TearDown();
    }

    // The flag is set on the node itself, so whatever was selected before stays selected. The test
    // with many materials needs this, as it selects three models one after the other.
    void select(void *object, VN_GrafType type)
    {
        VN_graflistAddData(list, object, type, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
    }

    // The model stays selected, so the next material dialog works on what it wears. With a null
    // material it stays bare.
    __VN_Model *addWearing(const char *name, __VN_Material *material)
    {
        __VN_Model *model = giveMesh(newModel(name), {0, 0});
        select(model, VN_GRAF_MODEL);
        if (material)
            VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
        return model;
    }
};

TEST_F(MaterialEditorTest, ChangesWhatTheUserChangedOnceAccepted)
{
    __VN_Material *gold = addMaterial("gold");
    // This has more digits than a field needs to show. If the dialog read all its fields back, a
    // rounded value would replace it.
    gold->ambient.red = 0.123456789f;
    gold->blurWidth = 4;
    __VN_LclMap *texture = VN_textureAllocate();
    vn_textureLink(&gold->texture2D, &gold->lastTexture2D, &gold->nbTexture2D, texture);
    addWearing("ring", gold);

    // The colour model is switched three times after red was typed, so a loss in converting the
    // colours would show in the diffuse or the ambient red.
    const std::deque<User::Action> edits = {User::typed(EXPONENT, "8"),
                                            User::typed(RED, "0.25"),
                                            User::typed(NAME, "brass"),
                                            {LAMBERT},
                                            {COLOUR_MODEL},
                                            {COLOUR_MODEL},
                                            {COLOUR_MODEL}};
    // The copy includes the pointers to the textures, so the cancelled round also proves that the
    // links are untouched. That round must come first, since OK changes the material.
    const __VN_Material former = *gold;
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {edits};
        user.dialogs[0].push_back({end});
        EXPECT_EQ(vn_materialDialog(), end == OK);
        if (end == CANCEL) {
            EXPECT_EQ(0, memcmp(&former, gold, sizeof former));
            // The name is stored twice, in the material and in its element. Both must stay on
            // CANCEL and change together on OK.
            EXPECT_STREQ(elemOfMaterial(gold)->listNode->name, "gold");
        }
    }
    EXPECT_STREQ(gold->name, "brass");
    EXPECT_STREQ(elemOfMaterial(gold)->listNode->name, "brass");
    EXPECT_EQ(gold->shadingModel, VN_SHADING_LAMBERT);
    EXPECT_EQ(gold->exponent, 8) << "Lambert doesn't need it, and it isn't lost";
    // While Lambert is chosen the field shows 0, but this 0 must not be written over the 8 typed
    // before.
    EXPECT_EQ(user.seen.back()[EXPONENT], "0");
    EXPECT_FLOAT_EQ(gold->diffuse.red, 0.25f);
    EXPECT_EQ(gold->ambient.red, 0.123456789f) << "what nobody typed stays exact";
    EXPECT_EQ(gold->blurWidth, 4) << "greyed while there is no blur";
    EXPECT_EQ(gold->texture2D, texture);
}

// There is no button to cancel.
TEST_F(MaterialEditorTest, PreviewsAreMadeAsTheirSettingsSay)
{
    using enum dialogs::preview_settings::Item;
    // The settings are global, so they are put back when the test ends.
    const TemporaryValue former(VN_defaultControl);
    VN_defaultControl.resautoy = 1;
    VN_defaultControl.prv.dotxt = 1;
    // Shadows start switched off, so the 1 expected below can come only from the SHADOWS button.
    VN_defaultControl.prv.doshadow = 0;
    user.dialogs = {{User::typed(WIDTH, "320"),
                     {OWN_HEIGHT},
                     User::typed(HEIGHT, "200"),
                     {SHADOWS},
                     User::typed(RIGHT, "160\r"),
                     User::typed(RAY_DEPTH, "3"),
                     {EXIT}}};
    vn_mtrPreviewSetupDialog();
    const VN_RenControl &control = VN_defaultControl;
    EXPECT_EQ(320, control.prv.xres);
    EXPECT_EQ(200, control.prv.yres);
    EXPECT_EQ(1, control.prv.doshadow);
    EXPECT_EQ(3, control.rtdepth);
    // The right edge is typed in pixels but kept as a share of the width: 160 / 320 = 0.5. This is
    // why the width is typed first.
    EXPECT_NEAR(0.5f, control.rgtsfo, 0.01f);
    EXPECT_FALSE(vn_isOpen(VN_dialogGet(dialogs::preview_settings::DIALOG)));
}

// The frame changes while the dialog is open. What the user has changed must stay.
TEST_F(MaterialEditorTest, AnimatedColoursFollowTheFrame)
{
    __VN_Material *gold = addMaterial("gold");
    addWearing("ring", gold);
    // Red rises evenly from 0 at second 0 to 1 at second 10, so it is 0.2 when the dialog opens
    // and 0.5 after the change to second 5.
    fill(animate(VN_CHAP_MATERIALS, elemOfMaterial(gold)->index, VN_FCV_MATERIAL_DIFFUSE_RED),
         {{0, 0}, {10, 1}});
    const TemporaryValue frame(VN_frameCurrent);
    // VN_frameCurrent counts frames while the update takes seconds, so both are set from the same
    // number.
    const auto show = [](int seconds) {
        VN_frameCurrent = int(float(seconds) * VN_frameRate);
        VN_sceneUpdateItems(float(seconds), 1, nullptr, /*copyBack=*/0);
    };
    show(2);
    int looks = 0;
    // This is called while the dialog is open, and its second call moves the scene on to second 5.
    // The diffuse red must follow, although the dialog began with the value of second 2.
    user.inViews = [&] {
        if (++looks == 2)
            show(5);
        return "second " + std::to_string(int(float(VN_frameCurrent) / VN_frameRate));
    };
    // Pressing BLUR twice leaves it as it was, and gives the dialog further steps in which the
    // frame can change.
    user.dialogs = {{User::typed(EXPONENT, "8"), {BLUR}, {BLUR}, {OK}}};
    EXPECT_TRUE(vn_materialDialog());
    EXPECT_FLOAT_EQ(gold->diffuse.red, 0.5f);
    EXPECT_EQ(gold->exponent, 8);
}

// Without highlights, the fields show the diffuse colour in place of the chosen specular one.
TEST_F(MaterialEditorTest, AnotherShadingKeepsAllColours)
{
    __VN_Material *gold = addMaterial("gold");
    gold->diffuse = {0, 1, 0, 0};
    gold->specular = {0, 0, 1, 0};
    addWearing("ring", gold);
    const VN_Scroll *area = vn_dialogItem(VN_dialogGet(dialogs::material_editor::DIALOG), TRIANGLE);
    User::Action toSpecular = {TRIANGLE};
    // The offset counts from the middle of the triangle's area and ends 25 below its upper edge,
    // where the specular corner is. In an area 250 high, this is 125 - 25 = 100.
    toSpecular.above = (area->y2 - area->y1) / 2 - 25;
    for (const int other : {LAMBERT, CONSTANT}) {
        // Specular is chosen first, then a shading without highlights, then Phong again. The typed
        // red must go into the specular colour, and nothing shown in between may be stored in it.
        user.dialogs = {{toSpecular, {other}, {PHONG}, User::typed(RED, "0.5"), {OK}}};
        EXPECT_TRUE(vn_materialDialog());
        EXPECT_EQ(gold->diffuse.green, 1);
        EXPECT_EQ(gold->specular.blue, 1);
        EXPECT_EQ(gold->specular.red, 0.5f) << "this colour is still chosen";
    }
}

TEST_F(MaterialEditorTest, PolygonsGetTheirNewMaterial)
{
    __VN_Material *gold = addMaterial("gold");
    __VN_Model *ring = addWearing("ring", gold);
    // The ring has one material, with index 0, so index 1 is just past the end and asks the dialog
    // for a new one.
    vn_modelMakeMaterialCurrent(ring, 1); // as for a new index
    user.dialogs = {{User::typed(NAME, "gold"),
                     User::typed(REFLECTIVITY, "1"),
                     {KEY},
                     User::typed(REFLECTIVITY, "0.5"),
                     {OK}}};
    EXPECT_TRUE(vn_materialDialog());
    // KEY was pressed in the middle of the edit, yet there is exactly one new material, with the
    // reflectivity typed last.
    ASSERT_EQ(ring->nbMtrl, 2);
    EXPECT_EQ(ring->mtrl[0], gold);
    EXPECT_EQ(gold->reflect, 0);
    EXPECT_EQ(ring->mtrl[1]->reflect, 0.5f);
    EXPECT_STRNE(ring->mtrl[1]->name, "gold") << "names are unique";

    // Two materials have the indices 0 and 1, so 2 is past the end again. After CANCEL nothing is
    // there for it to mean, and the index must go back to a valid one.
    vn_modelMakeMaterialCurrent(ring, 2);
    user.dialogs = {{{CANCEL}}};
    EXPECT_FALSE(vn_materialDialog());
    EXPECT_EQ(ring->curMtrl, 0) << "there is no third one";

    vn_modelMakeMaterialCurrent(ring, 1);
    user.dialogs = {{{DELETE}}};
    // Deleting counts as a change, so the result is true, as after OK. Only the current material,
    // index 1, is taken off.
    EXPECT_TRUE(vn_materialDialog());
    ASSERT_EQ(ring->nbMtrl, 1);
    EXPECT_EQ(ring->mtrl[0], gold);
}

TEST_F(MaterialEditorTest, ManyMaterialsAreOverwrittenOnlyWithConsent)
{
    __VN_Material *gold = addMaterial("gold"), *tin = addMaterial("tin");
    gold->exponent = tin->exponent = 5;
    addWearing("ring", gold);
    // Tin is worn twice but counts once: three models are selected, and the message speaks of 2
    // materials.
    addWearing("cup", tin);
    addWearing("lid", tin);
    // Answer 1 refuses. The command then ends without a dialog, for which no script is queued.
    // Answer 0 below consents.
    user.answers = {1};
    EXPECT_FALSE(vn_materialDialog());
    user.answers = {0};
    user.dialogs = {{{OK}}};
    // The status file is open only around the dialog, so that the messages found afterwards are
    // those of this command.
    VN_statusInitPath();
    VN_statusOpenFile();
    EXPECT_TRUE(vn_materialDialog());
    vn_statusCloseFile();
    VN_statusDeleteFile();
    EXPECT_NE(vn_messagesOfRun().find("2 materials now"), std::string::npos) << vn_messagesOfRun();
    // With several materials the dialog starts from the default one, not from any of theirs. A
    // plain OK therefore replaces the 5 in both.
    EXPECT_EQ(gold->exponent, VN_defaultMaterial.exponent);
    EXPECT_EQ(tin->exponent, VN_defaultMaterial.exponent);
    EXPECT_STREQ(gold->name, "gold") << "each keeps its name";
    EXPECT_STREQ(tin->name, "tin");
}

TEST_F(MaterialEditorTest, ATakenNameKeepsTheDialogOpen)
{
    __VN_Material *gold = VN_materialAllocate();
    materials.push_back(gold);
    select(gold, VN_GRAF_MATERIAL);
    addMaterial("tin");
    user.readsMessages = true;
    // The first OK is refused with a message, since tin has this name. The dialog stays open,
    // takes the BLUR, and the second OK succeeds without another message.
    user.dialogs = {{User::typed(NAME, "tin"), {OK}, {BLUR}, {OK}}};
    EXPECT_TRUE(vn_materialDialog());
    EXPECT_EQ(user.asked.size(), 1u);
    EXPECT_STRNE(gold->name, "tin");
    // The refused name must not remain in just one of the two places that store it.
    EXPECT_STREQ(gold->name, elemOfMaterial(gold)->listNode->name);
    EXPECT_TRUE(gold->staticBlur);
}

// The material's record has space for 29 bytes only.
TEST_F(MaterialEditorTest, LongNamesStayWhole)
{
    const std::string names[] = {"Schrankwand_Eiche_dunkelgr\u00fcn_oben",
                                 "Schrankwand_Eiche_dunkelgr\u00fcn_unten"};
    for (const std::string &name : names) {
        __VN_Material *oak = addMaterial("oak");
        addWearing("door", oak);
        // The second dialog changes nothing. It shows whether the whole name comes back into the
        // field, and whether OK then keeps it instead of the shorter one in the record.
        user.dialogs = {{User::typed(NAME, name), {OK}}, {{OK}}};
        EXPECT_TRUE(vn_materialDialog());
        EXPECT_TRUE(vn_materialDialog());
        EXPECT_EQ(user.seen.back()[NAME], name);
        EXPECT_EQ(elemOfMaterial(oak)->listNode->name, name);
        // Otherwise the next round would have two selected models, and thus several materials.
        VN_graflistUnselectAll(list);
    }
}

TEST_F(MaterialEditorTest, TheTriangleChoosesAndCopiesColours)
{
    __VN_Material *gold = addMaterial("gold");
    gold->ambient = {1, 0, 0, 0.5f};
    gold->diffuse = {0, 1, 0, 0};
    gold->specular = {0, 0, 1, 0};
    __VN_Dialog *dialog = VN_dialogGet(dialogs::material_editor::DIALOG);
    vn_ColourTriangle triangle(dialog, TRIANGLE, gold);
    const VN_Scroll *area = vn_dialogItem(dialog, TRIANGLE);
    // The triangle is equilateral, with a margin of 25 below and above. Half its base is its
    // height divided by the square root of 3, here 1.73: an area 223 high leaves 173, and half is
    // 100.
    const int middle = (area->x1 + area->x2) / 2, half = (area->y2 - area->y1 - 50) * 100 / 173,
              low = area->y1 + 25, high = area->y2 - 25;

    EXPECT_EQ(triangle.chosen(), &gold->diffuse);
    triangle.click(middle, high, /*copies=*/false);
    EXPECT_EQ(triangle.chosen(), &gold->specular);
    triangle.click(middle, low + (high - low) / 3, /*copies=*/true); // the centre
    // The centre lies a third of the height above the base, where all three corners weigh the
    // same. Red comes only from ambient and blue only from specular, so each becomes 1/3, apart
    // from the rounding to whole pixels.
    EXPECT_NEAR(gold->specular.red, 1 / 3.f, 0.02f);
    EXPECT_NEAR(gold->specular.blue, 1 / 3.f, 0.02f);
    // The lower left corner is pure ambient. Copying takes all of that colour, including its alpha
    // of 0.5, into the chosen specular one.
    triangle.click(middle - half, low, /*copies=*/true);
    EXPECT_EQ(gold->specular.red, 1);
    EXPECT_EQ(gold->specular.alpha, 0.5f);
    gold->shadingModel = VN_SHADING_CONSTANT;
    triangle.click(middle - half, low, /*copies=*/false);
    EXPECT_EQ(triangle.chosen(), &gold->diffuse) << "it has no other";
    gold->shadingModel = VN_SHADING_VERTEX_COLOUR;
    EXPECT_EQ(triangle.chosen(), nullptr);
    // No colour is chosen now, so there is nothing to copy into. The click just has to get through
    // this.
    triangle.click(middle, high, /*copies=*/true);
}

// ---- The picture

static constexpr int size = 100, centre = size * size / 2 + size / 2;

// The lowest byte is red. It is returned as an int, so that differences of two reds can be
// negative.
static int redOf(uint32_t pixel)
{
    return int(pixel & 0xff);
}

// The wall behind the ball has the colours of dialogs, which are read with the main window.
class MaterialBall : public testing::Test
{
    PresentUser user;
};

TEST_F(MaterialBall, ShowsTheMaterialBeforeTheWall)
{
    __VN_Material material = VN_defaultMaterial;
    material.shadingModel = VN_SHADING_CONSTANT;
    material.diffuse = {0.2f, 0.4f, 0.6f, 0};
    const vn_BallPicture plain = vn_ballOfMaterial(material, size);
    ASSERT_EQ(plain.size(), size_t(size * size));
    // Constant shading adds no light, so the colour arrives unchanged: 0.2, 0.4 and 0.6 times 255
    // are 0x33, 0x66 and 0x99, with red in the lowest byte.
    EXPECT_EQ(plain[centre], 0xff996633u);

    material.transp = 1; // the wall must be seen unchanged, with and without refraction
    const vn_BallPicture clear = vn_ballOfMaterial(material, size);
    EXPECT_NE(clear[centre], plain[centre]);
    // Pixel 0 is in a corner, beside the ball, so the material must not matter there.
    EXPECT_EQ(clear[0], plain[0]);
    material.refraction = 1.5f;
    const vn_BallPicture glass = vn_ballOfMaterial(material, size);
    EXPECT_EQ(glass[centre], clear[centre]) << "a ray through the middle isn't bent";
    EXPECT_NE(glass, clear);

    material = VN_defaultMaterial;
    const vn_BallPicture shiny = vn_ballOfMaterial(material, size);
    material.specular = {0, 0, 0, 0};
    const vn_BallPicture dull = vn_ballOfMaterial(material, size);
    // Row and column 66 lie 16 pixels from the middle towards the light, where the highlight adds
    // to the red. Row and column 30 below are on the side turned away.
    EXPECT_GT(redOf(shiny[size * 66 + 66]), redOf(dull[size * 66 + 66])) << "lit from the right, above";
    EXPECT_LT(redOf(dull[size * 30 + 30]), redOf(dull[size * 66 + 66]));
}

// The mirrored surroundings must not have finer details than the picture.
TEST_F(MaterialBall, IsAsSmoothWhenItMirrors)
{
    __VN_Material material = VN_defaultMaterial;
    // Counts neighbouring pixels whose red differs by more than 20. The step from the end of a row
    // to the next one counts too, but it does so in every picture, so the comparison stays fair.
    const auto jumps = [&](float mirror) {
        material.reflect = mirror;
        const vn_BallPicture ball = vn_ballOfMaterial(material, size);
        int count = 0;
        for (size_t i = 1; i < ball.size(); ++i)
            count += std::abs(redOf(ball[i]) - redOf(ball[i - 1])) > 20;
        return count;
    };
    const int dull = jumps(0);
    EXPECT_NEAR(jumps(0.5f), dull, 0.2f * float(dull));
    EXPECT_NEAR(jumps(1), dull, 0.2f * float(dull));
}

TEST_F(MaterialBall, WearsTextures)
{
    __VN_Material material = VN_defaultMaterial;
    material.shadingModel = VN_SHADING_CONSTANT;
    // The material is black and takes no light, so any red must come from the texture.
    material.diffuse = {0, 0, 0, 0};
    __VN_LclMap picture = VN_defaultMap;
    VN_updTxt2dEffects(&picture);
    const std::vector<uint32_t> red(60 * 40, 0xff0000ff);
    const vn_BallPicture flat = vn_ballOfTexture(material, picture, 60, 40, red.data(), size);
    EXPECT_GE(redOf(flat[centre]), 254);
    // 16 pixels beside the middle the texture has already ended, and the black material shows.
    EXPECT_EQ(redOf(flat[centre + 16]), 0) << "half as wide as it is";

    __VN_Texture3D *solid = VN_texture3DAllocate();
    // All its colours are the same, so the centre must be red whatever pattern the texture makes.
    for (VN_RGBA &colour : solid->colors)
        colour = {1, 0, 0, 0};
    VN_updTxt3dTurb(solid);
    EXPECT_GE(redOf(vn_ballOfTexture(material, *solid, size)[centre]), 254);
    VN_txt3dFree(nullptr, solid);
}
