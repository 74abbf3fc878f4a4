#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tests/host/program.h"

// On a machine without a display, the host renders and loads no libraries for windows.
TEST_F(HostProgram, RendersWithoutADisplay)
{
    const std::string database = folder + "/db";
    ASSERT_EQ(system((built("sample_scene") + " " + database + " >/dev/null").c_str()), 0);

    unsetenv("DISPLAY");
    const Outcome refused = lumahost("--panel " + database + " sample");
    EXPECT_EQ(refused.status, 1);
    EXPECT_NE(refused.output.find("The panel needs a display"), std::string::npos) << refused.output;

    setenv("LD_DEBUG", "files", 1); // the loader reports each library that it loads
    const Outcome rendered =
        lumahost("--frames 1 --size 64x36 --output " + folder + "/ " + database + " sample");
    unsetenv("LD_DEBUG");
    EXPECT_EQ(rendered.status, 0);
    EXPECT_TRUE(std::filesystem::exists(folder + "/sample.0001.png"));
    EXPECT_NE(rendered.output.find("lumacast.so"), std::string::npos);
    EXPECT_EQ(rendered.output.find("libXm"), std::string::npos);
}
