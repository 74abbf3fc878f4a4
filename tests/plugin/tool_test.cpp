// The tool without a scene: size, range, messages and its answers to the host

#include <sys/statvfs.h>

#include "tests/plugin/tool_fixture.h"

using ToolAlone = ToolTest;

TEST_F(ToolAlone, ImageHasTheSizeOfTheChosenCamera)
{
    // Sizes are scaled and then rounded to whole pixels: 101 * 1.5 = 151.5 becomes 152, and 41 *
    // 0.5 = 20.5 becomes 21.
    const struct {
        const char *what;
        int cameraType;
        float scale;
        DK_IVector2 size;
    } cases[] = {
        {"the host's camera", SIZE_OF_HOST, 1, {640, 360}},
        {"the scene", SIZE_OF_SCENE, 1, {101, 50}},
        {"half a pixel counts as one", SIZE_OF_SCENE, 1.5f, {152, 75}},
        {"typed in", SIZE_TYPED, 0.5f, {30, 21}},
    };
    tool->_vantXres = 101;
    tool->_vantYres = 50;
    tool->_customXres = 60;
    tool->_customYres = 41;
    kit.camera = {640, 360};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        tool->_cameraType = test.cameraType;
        kit.globalScale = test.scale;
        EXPECT_EQ(tool->defaultRect(1), DK_IRect2({0, 0}, test.size));
        // Height by width, for example 360 / 640 = 0.5625. Without the cast, a division of
        // integers would give 0.
        EXPECT_FLOAT_EQ(tool->_aspectRatio, static_cast<float>(tool->_yres) / tool->_xres);
    }
}

TEST_F(ToolAlone, RangeComesFromTheHostUntilASceneGivesOne)
{
    kit.frameStart = 5;
    kit.frameEnd = 25;
    int start, end;

    tool->getFrameRange(start, end);
    EXPECT_EQ(std::pair(start, end), std::pair(5, 25));

    // The flag alone makes the tool answer with its own range; no scene was opened here that could
    // have set another.
    tool->_renderOptionsInitialized = 1;
    tool->getFrameRange(start, end);
    EXPECT_EQ(std::pair(start, end), std::pair(0, 1));
}

TEST_F(ToolAlone, StretchedRangeComesBackWhole)
{
    // The offset moves the start. The scale applies to the number of frames, both ends included,
    // and fractions are dropped: 10 to 20 are 11 frames, 11 * 1.5 = 16.5 leaves 16, hence 10 to
    // 25. With offset 5 and scale 0.3, 10 frames become 3, from 6 to 8.
    const struct {
        int start, end, offset;
        float scale;
        int newStart, newEnd;
    } cases[] = {
        {1, 100, 0, 2, 1, 200}, {10, 20, 0, 1.5f, 10, 25}, {1, 10, 5, 1, 6, 15}, {1, 10, 5, 0.3f, 6, 8}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.scale);
        tool->_frameStart = test.start;
        tool->_frameEnd = test.end;
        tool->_animStretchStart = tool->_animStretchPivot = test.start; // as after opening a scene
        tool->_animStretchOffset = test.offset;
        tool->_animStretchScale = test.scale;

        const int told = tool->durationUpdates;
        tool->StretchAnimation();
        EXPECT_EQ(std::pair(tool->_frameStart, tool->_frameEnd), std::pair(test.newStart, test.newEnd));
        EXPECT_EQ(tool->durationUpdates, told + 1) << "the host has to show the new range";

        // Dividing back would not be exact: 16 frames / 1.5 are 10.67, not 11.
        tool->ResetAnimation();
        EXPECT_EQ(std::pair(tool->_frameStart, tool->_frameEnd), std::pair(test.start, test.end));
        EXPECT_EQ(tool->durationUpdates, told + 2);
    }
}

TEST_F(ToolAlone, RendersNothingAndLeavesTheImage)
{
    DK_IRect2 rect = tool->defaultRect(1);
    DK_Image image(rect);

    EXPECT_EQ(tool->render(1, image, rect), 2);

    EXPECT_FALSE(image.isFilled());
    EXPECT_TRUE(DK_Tool::progress().empty());
    EXPECT_TRUE(messages.empty());
}

TEST_F(ToolAlone, MissingResourcesAreNamed)
{
    setenv("VN_DBDIR", folder.c_str(), 1);
    setenv("PELLOR3DIR", folder.c_str(), 1);
    unsetenv("VN_LOCATION");
    // The path is static and outlives this tool, so it is put back for the tests that follow.
    const std::string resources = Lumacast::_rsrcPath;

    tool->init();

    unsetenv("PELLOR3DIR");
    Lumacast::_rsrcPath = resources;
    EXPECT_EQ(messages, (std::vector<std::string>{
                            "Path not found: " + folder +
                                "/res/qlnRsrc. Looking for VN_LOCATION environment variable...\n",
                            "VN_LOCATION path not set. No way to determine PELLOR_QLN_RSRC",
                        }));
    EXPECT_EQ(Lumacast::_quillonInitialized, 0);
}

// Replaces the system's function: disks at paths ending in /full/ have no free space.
extern "C" int statvfs(const char *path, struct statvfs *disk) noexcept
{
    *disk = {};
    disk->f_bsize = 4096;
    // Only an ending with the slash matches. A folder that doesn't exist gets free space as well,
    // so /missing has to be refused for another reason than a full disk.
    disk->f_bfree = disk->f_bavail = std::string(path).ends_with("/full/") ? 0 : 1000;
    return 0;
}

TEST_F(ToolAlone, FindsAnotherFolderForThePictures)
{
    tool->_outputFileName = "shot1-0";
    std::filesystem::create_directory(folder + "/full");
    const struct {
        const char *path, *reason;
    } useless[] = {{"/missing", "Cannot write to "}, {"/full", "No disk space left to write "}};
    for (const auto &[path, reason] : useless) {
        messages.clear();
        tool->_outputFilePath = folder + path;
        EXPECT_EQ(tool->MakeRlePrefix(), 1);
        // The fixture made this folder TMPDIR, so it is where pictures go when the chosen path is
        // of no use.
        EXPECT_EQ(tool->_rlePrefix, folder + "/shot1-0");
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_TRUE(messages[0].starts_with(reason + folder + path)) << messages[0];
    }

    // 10^12 pixels exceed the 1000 * 4096 = 4,096,000 free bytes of the temporary folder, too. The
    // product also overflows a 32-bit int.
    tool->_xres = tool->_yres = 1000000;
    EXPECT_EQ(tool->MakeRlePrefix(), 0);
    // The message of the /full case is still at index 0, so this is the first one of the last
    // call.
    EXPECT_EQ(messages[1], "No disk space left to write " + folder + "/shot1-0");
}
