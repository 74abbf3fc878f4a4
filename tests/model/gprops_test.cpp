#include "core/model/graflist/gprops.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(DisplayProperties, ModesSetWhatTheyImply)
{
    const struct {
        int mode, type, shade, textured, matte;
    } cases[] = {{4, 4, 0, 0, 0},       {8, 8, 1, 0, 0},       {0xc, 0xc, 1, 0, 0},
                 {0x10, 0x10, 1, 1, 0}, {0x88, 0x10, 1, 1, 1}, {0x1000, 0x1000, 1, 1, 0}};

    VN_GraphicProps props = {};
    VN_GpropsInit(&props);
    for (const auto &given : cases) { // the last two modes are invalid and keep the former one
        EXPECT_EQ(VN_gpropsSetDisplayMode(&props, given.mode), 0);
        EXPECT_EQ(props.dispType, given.type) << given.mode;
        EXPECT_EQ(props.material.shade, given.shade) << given.mode;
        EXPECT_EQ(props.texture.active, given.textured) << given.mode;
        EXPECT_EQ(props.material.matte, given.matte) << given.mode;
    }
    EXPECT_EQ(VN_gpropsSetDisplayMode(&props, 5), 16);
    EXPECT_EQ(VN_gpropsSetDisplayMode(nullptr, 4), 16);
    EXPECT_EQ(props.dispType, 0x1000);
}

TEST(DisplayProperties, KeepTheirBackgroundWithoutAPalette)
{
    const VN_RGBA background = VN_GPROPS.wireBg;
    VN_gpropsSetPaletteEntries(nullptr, /*on=*/1);
    EXPECT_EQ(VN_GPROPS.wireBg.red, background.red);
    EXPECT_EQ(VN_GPROPS.palette, nullptr);
}

TEST(DisplayProperties, EnvironmentSwitchesCountWhenSetToNothing)
{
    VN_GraphicProps props = {};
    setenv("VN_OVERLOAD_HIDDEN", "", 1);
    setenv("VN_SHADE_HIGHLIGHT_WIDTH", "3.5", 1);
    VN_GpropsInit(&props);
    EXPECT_EQ(props.useHiddenForMatte, 1);
    EXPECT_EQ(VN_useHiddenForMatte, 1);
    EXPECT_EQ(props.highlightWidth, 3.5f);

    unsetenv("VN_OVERLOAD_HIDDEN");
    unsetenv("VN_SHADE_HIGHLIGHT_WIDTH");
    VN_GpropsInit(&props);
    EXPECT_EQ(VN_useHiddenForMatte, 0);
    EXPECT_EQ(props.highlightWidth, 2.0f);
    EXPECT_EQ(props.glbVar, &VN_GPROPS);
}
