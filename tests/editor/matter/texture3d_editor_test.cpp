/*
 * Runs the dialog for solid textures with scripted actions and checks what it leaves on a
 * material, on a bare model and with a caller that passes its own texture. As with 2D textures,
 * user.dialogs must hold one list of actions for each opening before the dialog is called.
 * Cancelling is tried before accepting, so that both start from the same state. The last test
 * needs no user: it clicks directly on the colour ramp of the dialog and follows the five colours
 * and the places between them.
 */
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/tt/txt3d.h"
#include "dialogs/solid_texture_3d.h"
#include "editor/matter/editors.h"
#include "editor/matter/editors/colour_ramp.h"
#include "tests/editor/matter/selected_ring.h"

using User = DialogUser;

namespace
{
using enum dialogs::solid_texture_3d::Item;
} // namespace

using Texture3DEditorTest = SelectedRing;

TEST_F(Texture3DEditorTest, AMaterialGetsChangesAndLosesItsTexture)
{
    VN_materialAssociate(ring, gold, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    // One list for each of the two openings below. The first is cancelled and must leave gold
    // without a texture.
    user.dialogs = {{{CANCEL}}, {User::typed(ITERATIONS, "12"), User::typed(NAME, "veins"), {OK}}};
    VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(gold->texture3D, nullptr);
    VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr);
    __VN_Texture3D *veins = gold->texture3D;
    ASSERT_NE(veins, nullptr);
    EXPECT_STREQ(veins->name, "veins");
    // 12 was typed, and 8 is the most that is kept.
    EXPECT_EQ(veins->nbIter, 8);
    // The dialog starts with the middle one of the five colours, so the typed alpha of 0.5 will go
    // there.
    const VN_RGBA middle = veins->colors[2];

    const std::deque<User::Action> edits = {User::typed(ROTATION_X, "90"),
                                            {WOOD},
                                            User::typed(ALPHA, "0.5"),
                                            {PREVIEW},
                                            {COLOUR_MODEL},
                                            {COLOUR_MODEL},
                                            {COLOUR_MODEL}};
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {edits};
        user.dialogs[0].push_back({end});
        VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr);
        // Cancel must bring marble back even though the preview has already shown wood.
        EXPECT_EQ(veins->kind, end == OK ? VN_SOLID_WOOD : VN_SOLID_MARBLE);
        // The kind is stored in the attached txt3d as well, and both must agree after either end.
        EXPECT_EQ(veins->txt3d->type, veins->kind);
    }
    // Typed as 90 degrees and stored in radians, which is half of pi.
    EXPECT_NEAR(veins->rotation.x, 1.5707963f, 1e-6f);
    // Switching the colour model three times only changes how the colour is shown, so its red must
    // come back unchanged.
    EXPECT_EQ(veins->colors[2].red, middle.red);
    EXPECT_EQ(veins->colors[2].alpha, 0.5f);
    EXPECT_EQ(veins->nbIter, 8) << "wood doesn't need them";

    user.dialogs = {{{REMOVE}}};
    VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(gold->texture3D, nullptr);
    // Removing must take the texture out of the scene's list too, not just off the material.
    EXPECT_EQ(VN_findGlData(list, veins, VN_GRAF_TEXTURE3D), nullptr);
}

TEST_F(Texture3DEditorTest, ABareModelAndACaller)
{
    user.dialogs = {{{CANCEL}}};
    VN_txt3dDialog(/*scope=*/1, /*texture=*/nullptr, /*current=*/nullptr);
    EXPECT_EQ(ring->nbMtrl, 0) << "the material that was lent to it is gone";

    __VN_Texture3D *sample = VN_texture3DAllocate(), *made = nullptr;
    // A value that the script doesn't touch. It shows that the new texture starts from the sample
    // and not from the defaults.
    sample->exponent = 3;
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {{{WOOD}, {end}}};
        VN_txt3dDialog(/*scope=*/1, sample, &made);
        EXPECT_EQ(made != nullptr, end == OK);
    }
    ASSERT_NE(made, nullptr);
    EXPECT_EQ(made->kind, VN_SOLID_WOOD);
    EXPECT_EQ(made->exponent, 3);
    // Wood was chosen for the copy, and the caller's sample remains marble.
    EXPECT_EQ(sample->kind, VN_SOLID_MARBLE);
    VN_txt3dFree(nullptr, made);
    VN_txt3dFree(nullptr, sample);
}

TEST_F(Texture3DEditorTest, AKeyedTextureKeepsTheMaterialThatCameWithIt)
{
    // Key applies the texture to a ring that had no material, so Cancel has to leave both there.
    user.dialogs = {{{KEY}, {CANCEL}}};
    VN_txt3dDialog(/*scope=*/0, /*texture=*/nullptr, /*current=*/nullptr);
    ASSERT_EQ(ring->nbMtrl, 1);
    materials.push_back(ring->mtrl[0]);
    EXPECT_NE(ring->mtrl[0]->texture3D, nullptr);
}

TEST_F(Texture3DEditorTest, TheRampChoosesCopiesAndMoves)
{
    __VN_Texture3D *texture = VN_texture3DAllocate();
    __VN_Dialog *dialog = VN_dialogGet(dialogs::solid_texture_3d::DIALOG);
    const VN_Scroll *area = vn_dialogItem(dialog, RAMP);
    vn_ColourRamp ramp(dialog, RAMP, texture);
    const auto nothing = [] {};
    // Squares of 41 pixels below a ramp of 240, centred
    const int left = area->x1 + (area->x2 - area->x1 - 239) / 2, squares = area->y1 + 40;
    EXPECT_EQ(ramp.chosen(), &texture->colors[2]);
    ramp.click(left + 2, squares, VN_buttonLeft, nothing);
    EXPECT_EQ(ramp.chosen(), &texture->colors[0]);
    texture->colors[4].alpha = 0.5f;
    // The right button exchanges the clicked colour with the chosen one, alpha included. The alpha
    // of 0.5 set above shows that.
    ramp.click(left + 237, squares, VN_buttonRight, nothing);
    EXPECT_EQ(texture->colors[0].red, 1);
    EXPECT_EQ(texture->colors[0].alpha, 0.5f);
    EXPECT_EQ(texture->colors[4].red, 0) << "exchanged";
    // The middle button takes the colour from the ramp into the chosen entry. Between red 1 at the
    // left and 0 at the right, the middle gives about 0.5.
    ramp.click(left + 120, area->y2 - 40, VN_buttonMiddle, nothing); // the middle of the ramp
    EXPECT_NEAR(texture->colors[0].red, 0.5f, 0.02f);

    // The places must stay in rising order: an entry that is moved below its neighbour pushes it
    // along, and those on the other side stay.
    ramp.move(2, 0.1f);
    EXPECT_EQ(texture->fct1, 0.1f) << "pushed";
    EXPECT_EQ(texture->fct3, 0.75f);
    // 7 is limited to 1, and the entries above are pushed up to the same end.
    ramp.move(/*entry=*/1, 7);
    EXPECT_EQ(texture->fct3, 1);
    VN_txt3dFree(nullptr, texture);
}
