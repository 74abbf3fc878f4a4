// Painterly effects: shared objects by other authors, which may fail

#include "core/picture/picture.h"
#include "dialogs/paint_effects.h"
#include "editor/paint/effects.h"
#include "tests/editor/database/scene_user.h"

// Applies painterly effects to tiny pictures and compares the pixels. The environment variable
// VN_PAINTERLY_FX selects the folder of the shared objects; without it, those of the installation
// are used. In the folder for tests, the first control of "Chrome" decides what happens: 0 inverts
// the picture, the numbers of the enum make it fail.
class PaintEffects : public SceneUser
{
  protected:
    enum { CRASHES = 1, LOOKS_OUTSIDE, NEVER_ENDS, GIVES_UP };

    void TearDown() override
    {
        // Variables of the environment outlive a test, so a folder or time limit left here would
        // reach the next one.
        unsetenv("VN_PAINTERLY_FX");
        unsetenv("VN_EFFECT_TIMEOUT");
        SceneUser::TearDown();
    }

    static vn_PainterlyEffect effect(const std::string &title, int firstControl)
    {
        for (vn_PainterlyEffect known : vn_paintEffectList())
            if (known.title == title) {
                // The loop works on a copy, so the value is set for the returned effect only. An
                // unknown title is reported as a failure and gives an empty effect.
                known.controls[0].value = firstControl;
                return known;
            }
        ADD_FAILURE() << "no " << title;
        return {};
    }

    static void useFolder(const char *name) { setenv("VN_PAINTERLY_FX", built(name).c_str(), 1); }
};

TEST_F(PaintEffects, AreFoundByTheirTitles)
{
    // The list doesn't depend on the libraries that exist: Chrome is in it, yet has no library
    // until the folder is changed below.
    EXPECT_EQ(42u, vn_paintEffectList().size());
    EXPECT_EQ("PainterlyEffectsVolume1/ChalkandCharcoal.so", effect("Chalk & Charcoal", 0).file());
    EXPECT_EQ("PainterlyEffectsVolume3/Sumi-e.so", effect("Sumi-e", 0).file());
    vn_PaintPicture picture = {1, 1, {5}};
    EXPECT_EQ(VN_FX_DONE, vn_paintFXApply(effect("Mosaic", 2), &picture, /*showsProgress=*/false))
        << "of the installation";
    EXPECT_EQ(VN_FX_NO_LIBRARY, vn_paintFXApply(effect("Chrome", 0), &picture, /*showsProgress=*/false));
    useFolder("3D/painterly_tests");
    EXPECT_EQ(VN_FX_DONE, vn_paintFXApply(effect("Chrome", 0), &picture, /*showsProgress=*/false));
}

// Rows of pictures start at the bottom, those of effects at the top.
TEST_F(PaintEffects, AMosaicHasTilesFromTheUpperLeftCorner)
{
    useFolder("3D/painterly");
    vn_PaintPicture picture = {4, 5, std::vector<uint32_t>(20, 0x80000000)};
    // Row 4 is the top one, so this is the upper left corner. Tiles of 4 by 4 counted from there
    // cover rows 4 to 1, and 200 / 16 = 12.5 gives the mean 0x0C. Row 0 is in the next tile and
    // stays black.
    picture.at(0, 4) = 0xFF0000C8;
    ASSERT_EQ(VN_FX_DONE, vn_paintFXApply(effect("Mosaic", 4), &picture, /*showsProgress=*/true));
    EXPECT_EQ(0x0Cu, picture.at(3, 1) & 255) << "the mean of its tile";
    EXPECT_EQ(0u, picture.at(3, 0) & 255) << "below it";
}

TEST_F(PaintEffects, ProcessThePictureInStripsOfTheirChoice)
{
    useFolder("3D/painterly_tests");
    vn_PaintPicture picture = {
        3, 2, {0xFF000000, 0xFF000001, 0xFF000002, 0x00000003, 0x00000004, 0x00000005}};
    ASSERT_EQ(VN_FX_DONE, vn_paintFXApply(effect("Chrome", 0), &picture, /*showsProgress=*/false));
    // Each bit is inverted, alpha included: 0xFF000001 becomes 0x00FFFFFE. The order of the pixels
    // shows that the strips went back to their places.
    EXPECT_EQ((std::vector<uint32_t>{0x00FFFFFF, 0x00FFFFFE, 0x00FFFFFD, 0xFFFFFFFC, 0xFFFFFFFB, 0xFFFFFFFA}),
              picture.pixels);
}

TEST_F(PaintEffects, ThatGoWrongLeaveThePicture)
{
    useFolder("3D/painterly_tests");
    // Keeps the wait for NEVER_ENDS short.
    setenv("VN_EFFECT_TIMEOUT", "0.2", 1);
    const vn_PaintPicture former = {3, 2, {1, 2, 3, 4, 5, 6}};
    for (const int fault : {GIVES_UP, LOOKS_OUTSIDE, NEVER_ENDS, CRASHES}) {
        vn_PaintPicture picture = former;
        // Even a crash of the effect must come back as a result; it may not end the calling
        // program.
        EXPECT_EQ(VN_FX_FAILED, vn_paintFXApply(effect("Chrome", fault), &picture, /*showsProgress=*/false))
            << fault;
        EXPECT_EQ(former.pixels, picture.pixels) << fault;
    }
}

TEST_F(PaintEffects, TheDialogGivesTheFormerPictureBack)
{
    using enum dialogs::paint_effects::Item;
    useFolder("3D/painterly_tests");
    const vn_PaintPicture former = {3, 2, {1, 2, 3, 4, 5, 6}};
    const auto paint = [&](std::deque<DialogUser::Action> actions) {
        vn_PaintPicture picture = former;
        user.dialogs = {std::move(actions)};
        const bool isChanged = vn_paintEffectsDialog(&picture);
        // The returned value has to agree with the pixels, whatever the dialog was told to do.
        EXPECT_EQ(isChanged, picture.pixels != former.pixels);
        return isChanged;
    };
    EXPECT_FALSE(paint({{APPLY}, {OK}})) << "it gives up";
    EXPECT_EQ("Chrome", user.seen.at(0)[TITLE]) << "the first one that is there";
    // The default 4 equals GIVES_UP, which is why applying it above changed nothing.
    EXPECT_EQ("4", user.seen.at(0)[FIRST]);
    EXPECT_FALSE(paint({DialogUser::typed(FIRST, "9"), {DEFAULT}, {OK}}));
    // The typed 9 must not have become the new default in the list.
    EXPECT_EQ(4, vn_paintEffectList()[2].controls[0].value);
}
