/*
 * Checks the display settings: what a drawing mode switches on, what is refused, and which values
 * come from the environment. VN_GpropsInit fills a local set of properties but also writes a
 * global flag, so a test that changes the environment initialises again at the end.
 */
#include "core/model/graflist/gprops.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(DisplayProperties, ModesSetWhatTheyImply)
{
    // Textured drawing implies shading, but shading doesn't imply textures. Matte asked for
    // together with shading is stored as the textured type with the matte flag set. Drawing by
    // element switches matte off again.
    const struct {
        int mode, type, shade, textured, matte;
    } cases[] = {{VN_DRAW_WIRE, VN_DRAW_WIRE, 0, 0, 0},
                 {VN_DRAW_SHADED, VN_DRAW_SHADED, 1, 0, 0},
                 {VN_DRAW_WIRE | VN_DRAW_SHADED, VN_DRAW_WIRE | VN_DRAW_SHADED, 1, 0, 0},
                 {VN_DRAW_TEXTURED, VN_DRAW_TEXTURED, 1, 1, 0},
                 {VN_DRAW_SHADED | VN_DRAW_MATTE, VN_DRAW_TEXTURED, 1, 1, 1},
                 {VN_DRAW_BY_ELEMENT, VN_DRAW_BY_ELEMENT, 1, 1, 0}};

    VN_GraphicProps props = {};
    VN_GpropsInit(&props);
    // The properties aren't initialised again between the cases, so their order matters.
    for (const auto &given : cases) { // the last two keep some settings of the former one
        EXPECT_EQ(VN_gpropsSetDisplayMode(&props, given.mode), 0);
        EXPECT_EQ(props.dispType, given.type) << given.mode;
        EXPECT_EQ(props.material.shade, given.shade) << given.mode;
        EXPECT_EQ(props.texture.active, given.textured) << given.mode;
        EXPECT_EQ(props.material.matte, given.matte) << given.mode;
    }
    // A refused mode returns an error and leaves the properties alone, so the type from the last
    // case is still there.
    EXPECT_EQ(VN_gpropsSetDisplayMode(&props, 5), VN_DRAW_BAD_MODE);
    EXPECT_EQ(VN_gpropsSetDisplayMode(nullptr, VN_DRAW_WIRE), VN_DRAW_BAD_MODE);
    EXPECT_EQ(props.dispType, VN_DRAW_BY_ELEMENT);
}

TEST(DisplayProperties, KeepTheirBackgroundWithoutAPalette)
{
    const VN_RGBA background = VN_GPROPS.wireBg;
    VN_gpropsSetPaletteEntries(/*entries=*/nullptr, /*on=*/1);
    EXPECT_EQ(VN_GPROPS.wireBg.red, background.red);
    EXPECT_EQ(VN_GPROPS.palette, nullptr);
}

TEST(DisplayProperties, EnvironmentSwitchesCountWhenSetToNothing)
{
    VN_GraphicProps props = {};
    setenv("VN_OVERLOAD_HIDDEN", "", 1);
    setenv("VN_SHADE_HIGHLIGHT_WIDTH", "3.5", 1);
    // The environment is read in this call, so the variables must be set before it and a later
    // change needs another call.
    VN_GpropsInit(&props);
    EXPECT_EQ(props.useHiddenForMatte, 1);
    EXPECT_EQ(VN_useHiddenForMatte, 1);
    EXPECT_EQ(props.highlightWidth, 3.5f);

    // Removed again so that later tests in this process don't inherit them. The next call must
    // then bring back the defaults.
    unsetenv("VN_OVERLOAD_HIDDEN");
    unsetenv("VN_SHADE_HIGHLIGHT_WIDTH");
    VN_GpropsInit(&props);
    EXPECT_EQ(VN_useHiddenForMatte, 0);
    EXPECT_EQ(props.highlightWidth, 2.0f);
    EXPECT_EQ(props.glbVar, &VN_GPROPS);
}
