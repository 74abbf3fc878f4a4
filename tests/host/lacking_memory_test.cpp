// Allocations fail while a host loads and renders a scene: the host must get the whole picture or none, and the next
// picture must be right.
#ifndef LUMACAST_CHECKS // the sanitizers have an allocator of their own

#include <gtest/gtest.h>

#include <filesystem>

#include "core/system/process.h"
#include "core/system/status.h"
#include "plugin/lumacast.h"
#include "tests/built.h"
#include "tests/folder.h"
#include "tests/refused_memory.h"

struct LackingHost : FolderTest {
    // Empty: there is no picture
    std::vector<uint32_t> pictureOf(Lumacast &tool)
    {
        tool._fullScnName = "sample.1-0.dsc";
        tool._cameraType = SIZE_TYPED;
        tool._customXres = 80;
        tool._customYres = 60;
        if (!tool.open())
            return {};
        tool._renderMethod = RENDER_BUILT_IN;
        DK_IRect2 all = tool.defaultRect(7);
        DK_Image image(all);
        if (tool.render(7, image, all) != 2 || !image.isFilled())
            return {};
        const uint32_t *pixels = image.getDataPtr();
        return {pixels, pixels + all.width() * all.height()};
    }
};

TEST_F(LackingHost, GetsTheWholePictureOrNone)
{
    ASSERT_EQ(0, system((built("sample_scene") + " " + folder + "/db >/dev/null").c_str()));
    Lumacast::_rsrcPath = std::filesystem::absolute("rsrc");
    setenv("VN_DBDIR", Lumacast::_rsrcPath.c_str(), 1);
    DevKit kit;
    Lumacast tool(kit);
    tool.init();
    tool._dbPath = folder + "/db";
    const std::vector<uint32_t> fullPicture = pictureOf(tool);
    ASSERT_FALSE(fullPicture.empty());

    leastRefused = 512;     // smaller blocks are mostly free even in a full heap
    constexpr int step = 7; // trying every block would take minutes
    int nbFailed = 0;
    for (int number = 0, wasRefused = true; wasRefused; number += step) {
        SCOPED_TRACE(number);
        std::vector<uint32_t> picture;
        untilRefusal = number;
        try {
            picture = pictureOf(tool);
        } catch (const std::bad_alloc &) { // the host handles it
        }
        wasRefused = untilRefusal.exchange(-1) < 0;
        nbFailed += picture.empty();
        ASSERT_TRUE(picture.empty() || picture == fullPicture);
        if (picture.empty()) {
            ASSERT_TRUE(pictureOf(tool) == fullPicture);
        }
    }
    EXPECT_GT(nbFailed, 5);
}

#endif
