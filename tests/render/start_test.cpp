/*
 * Checks that the start routine fills in the default render settings and reads the font from the
 * resource folder. It first uses a font file written for the test, then the font in "rsrc".
 */
#include <gtest/gtest.h>

#include <stdio.h>

#include <filesystem>
#include <string>

#include "core/matter/matter_start.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/process.h"

TEST(Start, GivesRendersTheirSettingsAndTheFont)
{
    std::string folder = std::filesystem::temp_directory_path();
    const std::string font = folder + "/Vantor.fnt";
    FILE *file = fopen(font.c_str(), "w");
    ASSERT_NE(nullptr, file);
    // The values count up, so each entry shows which line it came from. The last one checked is
    // 1663, as 128 characters of 13 entries make 1664.
    for (int i = 0; i < 1700; ++i) // more than there is room for
        fprintf(file, "%x\n", i + 0xf000);
    fclose(file);

    char *former = VN_resdir;
    VN_resdir = folder.data();
    VN_matterInit();
    VN_matterInit(); // a second call has no effect
    // The path points into a local string, so the former one is put back.
    VN_resdir = former;
    remove(font.c_str());

    EXPECT_EQ(VN_RENDER_BUILT_IN, VN_defaultControl.output);
    EXPECT_EQ(500, VN_defaultControl.xres);
    EXPECT_STREQ("default", VN_defaultControl.rleprefx);
    EXPECT_EQ(100, VN_defaultControl.fade.fdstop);
    EXPECT_STREQ("out.mi", VN_defaultControl.tracer.mroutnam);
    EXPECT_STREQ("Hello World!", VN_incrust.text);
    EXPECT_EQ(0xf000 + 1663, VN_incrust.font[1663]);
    EXPECT_NE(nullptr, VN_renChunk);

    std::string shipped = "rsrc";
    VN_resdir = shipped.data();
    VN_matterInit();
    VN_resdir = former;
    EXPECT_NE(0, VN_incrust.font['N' * 13 + 9]) << "the font that comes with the system has letters";
    // The first font had a nonzero value here, so 0 also shows that it was replaced.
    EXPECT_EQ(0, VN_incrust.font[' ' * 13 + 9]);
}
