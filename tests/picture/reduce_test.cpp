// Reducing pictures to few colours

#include "core/picture/reduce_colours.h"

#include <gtest/gtest.h>

#include <set>

#include "core/picture/picture.h"

// Holds one picture at a time and reduces it with the settings that a test names. The tests use
// opaque greys, so that a colour can be told by its red channel alone.
class ReducedColours : public testing::Test
{
  protected:
    ~ReducedColours() override { VN_pictureDisposeRGBA(&picture); }

    // Sets a picture of this width; pixels are given as 0xaabbggrr.
    void set(int width, const std::vector<uint32_t> &pixels)
    {
        // Disposes of the former picture first, so a test may call this repeatedly; before the
        // first call the pointer is null. The number of pixels must be a multiple of the width:
        // the height is rounded down, but all pixels are copied.
        VN_pictureDisposeRGBA(&picture);
        picture = VN_PictureRGBAAllocate(width, int(pixels.size()) / width);
        std::copy(pixels.begin(), pixels.end(), picture->pixels);
    }
    // The multiplication puts the level into all three colour bytes: 10 gives 0xff0a0a0a.
    static uint32_t grey(int level) { return 0xff000000 | uint32_t(level) * 0x10101; }

    vn_Palette reduced(int size, vn_GroupColour kind = VN_AVERAGE_PIXEL, int bits = 8) const
    {
        vn_ColourCount count(bits, /*usesAlpha=*/false);
        count.add(*picture);
        return count.palette(size, kind);
    }
    // The order of palette entries is left open, but equal entries still count separately.
    static std::multiset<int> reds(const vn_Palette &palette)
    {
        std::multiset<int> levels;
        for (const vn_PaletteEntry &entry : palette.entries)
            levels.insert(entry.channels[0]);
        return levels;
    }

    VN_PictureRGBA *picture = nullptr;
};

// The two groups are 10, 10, 10, 22 and 200, 200, 204, 204. Their averages are 52 / 4 = 13 and 808
// / 4 = 202; the centres between their extremes are 16 and 202, as the centre ignores how often a
// colour occurs. With five entries for four colours, the spare one is 0.
TEST_F(ReducedColours, StandForGroupsOfThem)
{
    set(4, {grey(10), grey(10), grey(10), grey(22), grey(200), grey(200), grey(204), grey(204)});
    EXPECT_EQ((std::multiset{13, 202}), reds(reduced(2)));
    EXPECT_EQ((std::multiset{16, 202}), reds(reduced(2, VN_CENTRE)));
    EXPECT_EQ((std::multiset{0, 10, 22, 200, 204}), reds(reduced(5))) << "no more colours than there are";
    EXPECT_EQ(4, vn_colourCountOf(*picture, /*usesAlpha=*/false));
}

TEST_F(ReducedColours, AreFewerBitsWhenThereAreTooMany)
{
    // The largest product, 89999 * 181 = 16289819, is still below 2^24, so the mask cuts nothing
    // off and all 90000 colours differ.
    std::vector<uint32_t> pixels;
    for (int i = 0; i < 300 * 300; ++i)
        pixels.push_back(0xff000000 | uint32_t(i * 181 & 0xffffff));
    set(300, pixels);
    const vn_Palette palette = reduced(16);
    EXPECT_GT(8, palette.bits);
    EXPECT_EQ(16, palette.size());
}

TEST_F(ReducedColours, LockedEntriesStayInTheirPlaces)
{
    set(2, {grey(10), grey(200)});
    // With two colours for three entries, both palettes hold 0, 10 and 200. The locked 12 is
    // nearest to 10, so 10 has to go, whichever entry stood at index 2 before.
    vn_Palette former = reduced(3), made = reduced(3);
    former.entries[2] = {{12, 12, 12, 255}, true, true}; // selected, to be locked
    vn_keepLockedEntries(&made, former);
    EXPECT_EQ(0, made.selectedCount()) << "or pictures would get these alone";
    EXPECT_EQ(12, made.entries[2].channels[0]);
    EXPECT_TRUE(made.entries[2].isLocked);
    EXPECT_EQ((std::multiset{0, 12, 200}), reds(made)) << "in place of what was most like it";
}

TEST_F(ReducedColours, DitheringKeepsTheBrightness)
{
    set(32, std::vector<uint32_t>(32 * 32, grey(64)));
    // Grey 64 is nearer to black, so without dithering no pixel becomes white. With it, about a
    // quarter must: 1024 * 64 / 255 is 257, and 12 either way is allowed for the spread of the
    // errors.
    vn_Palette palette;
    palette.entries = {{{0, 0, 0, 255}}, {{255, 255, 255, 255}}};
    vn_IndexedPicture mapped;
    ASSERT_TRUE(vn_mapToPalette(*picture, palette, /*dithers=*/false, /*usesAlpha=*/false, &mapped));
    EXPECT_EQ(0, std::count(mapped.pixels.begin(), mapped.pixels.end(), 1));
    ASSERT_TRUE(vn_mapToPalette(*picture, palette, /*dithers=*/true, /*usesAlpha=*/false, &mapped));
    EXPECT_NEAR(256, double(std::count(mapped.pixels.begin(), mapped.pixels.end(), 1)), 12);

    // With white as the only selected entry, black is no longer a candidate and all 32 * 32 pixels
    // get index 1.
    palette.entries[1].isSelected = true;
    ASSERT_TRUE(vn_mapToPalette(*picture, palette, /*dithers=*/false, /*usesAlpha=*/false, &mapped));
    EXPECT_EQ(1024, std::count(mapped.pixels.begin(), mapped.pixels.end(), 1)) << "selected ones only";
    // A callback that returns false makes the mapping end with false.
    EXPECT_FALSE(vn_mapToPalette(*picture, palette, /*dithers=*/false, /*usesAlpha=*/false, &mapped,
                                 [](int) { return false; }));
}
