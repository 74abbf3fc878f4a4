#include <gtest/gtest.h>
#include <stdlib.h>

#include <vector>

#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_picture.h"
#include "core/model/graflist/gprops.h"
#include "core/picture/picture.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "tests/folder.h"

class LaidOutPicture : public FolderTest
{
  protected:
    LaidOutPicture()
    {
        texture.uScale = 1;
        texture.uRepeat = texture.vRepeat = 1;
        texture.method = VN_T2D_XY;
        save("wall", 4, 4, 0xFF010203);
    }

    ~LaidOutPicture() override
    {
        VN_pictureDisposeRGBA(&made);
        VN_strSet(&texture.picName, nullptr);
        VN_strSet(&texture.frameName, nullptr);
    }

    void save(const std::string &name, int width, int height, uint32_t first)
    {
        std::vector<uint32_t> pixels(width * height);
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = first + uint32_t(i);
        VN_PictureRGBA picture = {int16_t(width), int16_t(height), 1,
                                  VN_FIELD_BOTH,  /*alpha=*/1,     pixels.data()};
        ASSERT_EQ(1, VN_pictureRGBAWrite(path(name).c_str(), &picture, /*comment=*/nullptr));
        VN_strSet(&texture.picName, path(name).c_str());
    }

    const VN_PictureRGBA &prepare(bool border = false, bool swap = false, bool rgb = false,
                                  VN_GraphicProps *props = nullptr)
    {
        VN_pictureDisposeRGBA(&made);
        made = VN_picReadCrop(&texture, border, swap, /*tile=*/1, rgb, props);
        static const VN_PictureRGBA none{};
        return made ? *made : none;
    }

    __VN_LclMap texture{};
    VN_PictureRGBA *made = nullptr;
};

// The limit is read once for each process, so each case runs in its own process.
TEST_F(LaidOutPicture, HasPowersOfTwoUpToTheLimit)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    save("large", 1000, 600, 0);
    const struct {
        const char *limit;
        int width;
    } cases[] = {{nullptr, 256}, {"OFF", 512}, {"300", 256}, {"0", 512}, {"16", 16}, {"many", 256}};
    for (const auto &[limit, width] : cases) {
        const auto check = [&] {
            unsetenv("VN_SHADE_TEXSIZE_LIMIT");
            if (limit)
                setenv("VN_SHADE_TEXSIZE_LIMIT", limit, 1);
            const VN_PictureRGBA &picture = prepare();
            _exit(picture.width == width && picture.height == width ? 0 : 1);
        };
        EXPECT_EXIT(check(), testing::ExitedWithCode(0), "") << (limit ? limit : "none");
    }
}

TEST_F(LaidOutPicture, HasThePixelsAsHardwareWantsThem)
{
    EXPECT_EQ(0xFF010204, prepare().pixels[1]);
    EXPECT_EQ(0x040201FF, prepare(/*border=*/false, /*swap=*/true).pixels[1]);
    EXPECT_EQ(0u, prepare(/*border=*/true).pixels[7]);
    EXPECT_EQ(0xFF010208, prepare(/*border=*/true).pixels[5]);

    const auto bytes = [this] { return reinterpret_cast<const uint8_t *>(made->pixels); };
    prepare(/*border=*/false, /*swap=*/false, /*rgb=*/true);
    EXPECT_EQ((std::vector<uint8_t>{1, 2, 4, 1, 2, 5}), std::vector<uint8_t>(bytes() + 3, bytes() + 9));
    prepare(/*border=*/false, /*swap=*/true, /*rgb=*/true);
    EXPECT_EQ((std::vector<uint8_t>{4, 2, 1, 5, 2, 1}), std::vector<uint8_t>(bytes() + 3, bytes() + 9));
}

// Rows of the crop window count from the top, and begin at 1.
TEST_F(LaidOutPicture, IsCroppedAndDoubled)
{
    texture.cropOn = 1;
    texture.cropU[0] = 1, texture.cropU[1] = 2;
    texture.cropV[0] = 1, texture.cropV[1] = 2;
    EXPECT_EQ(2, prepare().width);
    EXPECT_EQ(0xFF010203 + 9, made->pixels[0]);

    texture.cropU[0] = texture.cropV[0] = 0, texture.cropU[1] = texture.cropV[1] = 3;
    EXPECT_EQ(4, prepare().width);
    EXPECT_EQ(0xFF010203, made->pixels[0]);

    texture.method = VN_T2D_SPHERICAL;
    EXPECT_EQ(8, prepare().width);
    EXPECT_EQ(0xFF010203, made->pixels[4]);
}

TEST_F(LaidOutPicture, IsReadOnceForEachPreparation)
{
    VN_TxtCacheEntry entries[2] = {};
    VN_GraphicProps props{};
    props.txtCacheCount = 2;
    props.txtCache = entries;

    prepare(/*border=*/false, /*swap=*/false, /*rgb=*/false, &props);
    const std::string file = path("wall.pic");
    ASSERT_TRUE(std::filesystem::remove(file));
    prepare(/*border=*/false, /*swap=*/false, /*rgb=*/false, &props).pixels[0] =
        7; // changes only the caller's copy
    EXPECT_EQ(0xFF010203, prepare(/*border=*/false, /*swap=*/false, /*rgb=*/false, &props).pixels[0]);

    // Another order of bytes or another crop needs another entry. If the cache is full, the picture isn't kept.
    EXPECT_EQ(nullptr, prepare(/*border=*/false, /*swap=*/true, /*rgb=*/false, &props).pixels);
    save("wall", 4, 4, 0xFF010203);
    prepare(/*border=*/false, /*swap=*/true, /*rgb=*/false, &props);
    EXPECT_EQ(1, entries[1].swap);
    texture.uRepeat = 2;
    EXPECT_EQ(4, prepare(/*border=*/false, /*swap=*/false, /*rgb=*/false, &props).width);

    for (VN_TxtCacheEntry &entry : entries) {
        free(entry.name);
        free(entry.picture.pixels);
    }
}

// A lost picture is replaced by one from the resource folder, since a missing picture would end the render.
TEST_F(LaidOutPicture, OfAScriptHasAStandIn)
{
    char *const before = VN_resdir;
    char resources[] = "rsrc";
    VN_resdir = resources;
    texture.anim = VN_T2D_SCRIPT;
    VN_strSet(&texture.frameName, path("lost").c_str());

    EXPECT_EQ(64, prepare().width);
    EXPECT_EQ(0xFF, made->pixels[0] >> 24);
    EXPECT_STREQ("rsrc/noIcon", texture.frameName);
    VN_resdir = before;
}
