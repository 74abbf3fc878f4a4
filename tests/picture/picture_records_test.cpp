/*
 * Checks pictures kept as packed 32-bit pixels, as separate planes and as palette indexes, and
 * what can be learned about picture files without reading their pixels. Most packed tests number
 * the pixels by row and column, so an expected list shows directly which source pixel was taken.
 * Results come in two forms with different owners: functions that return a picture leave it to
 * pixelsOf or a dispose call, while functions that fill a local record leave only its pixels to be
 * freed. The last tests share two files written before each test, one valid and one of plain text.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include <cmath>
#include <vector>

#include "core/matter/texture2d.h"
#include "core/matter/texture_picture.h"
#include "core/picture/colour_picture.h"
#include "core/picture/picture.h"
#include "tests/folder.h"

using Words = std::vector<uint32_t>;

// Returns the pixels and frees the picture, so that tests can pass a new picture directly.
static Words pixelsOf(VN_PictureRGBA *picture, int width, int height)
{
    // A null or wrongly sized picture is reported here, with -1 x -1 for null, and gives an empty
    // list. Without this check the copy below could read beyond the pixels.
    if (!picture || picture->width != width || picture->height != height) {
        ADD_FAILURE() << (picture ? picture->width : -1) << " x " << (picture ? picture->height : -1);
        VN_pictureDisposeRGBA(&picture);
        return {};
    }
    Words words(picture->pixels, picture->pixels + width * height);
    VN_pictureDisposeRGBA(&picture);
    return words;
}

class PackedPicture : public FolderTest
{
  protected:
    // Fills the first row with 11, 12, 13, ..., the second with 21, 22, ... and so on.
    void fillNumbered(int width, int height)
    {
        words.clear();
        for (int y = 1; y <= height; ++y)
            for (int x = 1; x <= width; ++x)
                words.push_back(10 * y + x);
        // The picture only borrows the memory of words. It is set last because push_back may move
        // that memory, and words mustn't grow while the picture is in use.
        picture = {int16_t(width), int16_t(height), 1, VN_FIELD_BOTH, 1, words.data()};
    }

    Words words;
    VN_PictureRGBA picture;
};

TEST_F(PackedPicture, ComesBackFromItsFile)
{
    words = {0x01020304, 0x05060708, 0xFF000010, 0x00FF0020, 0x11111111, 0x22222222};
    // The fields 1 and alpha 0 given here don't come back: the checks below expect VN_FIELD_BOTH
    // and 1.
    picture = {2, 3, 0.9f, 1, 0, words.data()};
    ASSERT_EQ(1, VN_pictureRGBAWrite(path("packed").c_str(), &picture, "SUBREGION 1 2 IN 3 4"));

    VN_PictureRGBA read;
    ASSERT_EQ(1, VN_pictureReadRGBA(path("packed").c_str(), &read));
    EXPECT_EQ(words, Words(read.pixels, read.pixels + 6));
    EXPECT_EQ(0.9f, read.ratio);
    EXPECT_EQ(VN_FIELD_BOTH, read.fields);
    EXPECT_EQ(1, read.alpha);
    free(read.pixels);

    // As separate planes, the same file is read with the rows in the opposite order.
    VN_Picture planes;
    ASSERT_EQ(1, VN_pictureRead(path("packed").c_str(), &planes));
    // Row 0 of the planes is the last row of the packed picture, 0x11111111. Element 4 is
    // therefore the first packed pixel, whose highest byte 0x01 is alpha.
    EXPECT_EQ(0x11, planes.red[0]);
    EXPECT_EQ(0x01, planes.alpha[4]);
    VN_pictureDispose(&planes);
}

TEST_F(PackedPicture, OfAFileWithoutAlphaIsOpaque)
{
    uint8_t red[] = {1, 2}, other[] = {0, 3};
    VN_Picture planes = {1, 2, 1, VN_FIELD_BOTH, 0, red, other, other, nullptr};
    ASSERT_EQ(1, VN_pictureWrite(path("opaque").c_str(), &planes, /*comment=*/nullptr));

    VN_PictureRGBA read;
    ASSERT_EQ(1, VN_pictureReadRGBA(path("opaque").c_str(), &read));
    // A packed pixel holds alpha, blue, green and red from the highest byte to the lowest. The
    // rows are turned over as well, so the planes' second pixel, 2 3 3, comes first as 0xFF030302.
    EXPECT_EQ((Words{0xFF030302, 0xFF000001}), Words(read.pixels, read.pixels + 2));
    EXPECT_EQ(0, read.alpha);
    free(read.pixels);
}

// Invalid ratios, as in damaged files, leave the width unchanged.
TEST_F(PackedPicture, IsScaledByItsPixelRatio)
{
    fillNumbered(4, 2);
    for (auto [ratio, width] : {std::pair{2.0f, 8}, {1e9f, 4}, {NAN, 4}, {-1.0f, 4}}) {
        picture.ratio = ratio;
        ASSERT_EQ(1, VN_pictureRGBAWrite(path("wide").c_str(), &picture, nullptr));
        VN_PictureRGBA read;
        ASSERT_EQ(1, VN_pictureReadRGBAScale(path("wide").c_str(), &read, /*scale=*/1));
        // The first pixel of the second row lies at index width, so this fails if the rows aren't
        // as long as the width says. The mask leaves red, where the numbers are.
        EXPECT_EQ(21u, read.pixels[read.width] & 0xFF);
        EXPECT_EQ(width, read.width);
        free(read.pixels);
    }
}

TEST_F(PackedPicture, IsTiledPlainAndMirrored)
{
    // Each tile is the picture reduced to 2 x 2, its corners 11, 14, 41 and 44. Bit 0 of the mode
    // mirrors every second tile across, bit 1 every second one down.
    const Words modes[] = {{11, 14, 11, 14, 41, 44, 41, 44, 11, 14, 11, 14, 41, 44, 41, 44},
                           {11, 14, 14, 11, 41, 44, 44, 41, 11, 14, 14, 11, 41, 44, 44, 41},
                           {11, 14, 11, 14, 41, 44, 41, 44, 41, 44, 41, 44, 11, 14, 11, 14},
                           {11, 14, 14, 11, 41, 44, 44, 41, 41, 44, 44, 41, 11, 14, 14, 11}};
    fillNumbered(4, 4);
    for (int mode = 0; mode < 4; ++mode) {
        // Tiling works through the address of the pointer, so it gets a copy of its own. The
        // fixture's pixels belong to words and mustn't be freed.
        VN_PictureRGBA *tiled = VN_resizePic(&picture, 4, 4);
        VN_generateTiledPic(&tiled, 2, 2, mode);
        EXPECT_EQ(modes[mode], pixelsOf(tiled, 4, 4)) << mode;
    }
    VN_PictureRGBA *tiled = VN_resizePic(&picture, 4, 4);
    // 4 / 1000 would make tiles without width. They are kept at one pixel, so the whole row shows
    // 11.
    VN_generateTiledPic(&tiled, 1000, 1, 0); // more tiles than there are pixels
    EXPECT_EQ((Words{11, 11, 11, 11}), Words(tiled->pixels, tiled->pixels + 4));
    VN_pictureDisposeRGBA(&tiled);
}

TEST_F(PackedPicture, TakesEverySoManyPixelOfAnother)
{
    fillNumbered(5, 4);
    VN_PictureRGBA small = {};
    VN_pictureRGBAIntegerScale(&small, &picture, 0.5f, 0.5f);
    // Columns 1 and 3 of rows 1 and 3 are taken. 5 x 0.5 is cut to a width of 2.
    EXPECT_EQ((Words{11, 13, 31, 33}), Words(small.pixels, small.pixels + 4));
    EXPECT_EQ(2, small.width);
    free(small.pixels);
}

TEST(PlanarPicture, GetsWiderAndNarrower)
{
    struct Case {
        float factor;
        std::vector<int> row;
        float ratio;
    };
    // At 0.75 a new pixel covers 4 / 3 old ones: the first is (10 + 20 / 3) / (4 / 3) = 12.5,
    // rounded to 13, and the second (20 + 60) x 2 / 3 over 4 / 3 = 40. The ratio is divided by the
    // factor, so the picture keeps its shape.
    const Case cases[] = {{2, {10, 10, 20, 20, 60, 60, 100, 100}, 0.5f},
                          {0.5f, {15, 80}, 2},
                          {0.75f, {13, 40, 90}, 4 / 3.0f},
                          {1, {10, 20, 60, 100}, 1}};
    for (const Case &c : cases) {
        // The plane comes from malloc because the picture is disposed of below. The other planes
        // are null and are passed over.
        VN_Picture picture = {4,       2,       1,      VN_FIELD_BOTH, 0, static_cast<uint8_t *>(malloc(8)),
                              nullptr, nullptr, nullptr};
        const uint8_t bytes[] = {10, 20, 60, 100, 1, 1, 1, 1};
        memcpy(picture.red, bytes, 8);
        EXPECT_EQ(1, VN_scalePictureX(&picture, c.factor));
        ASSERT_EQ(c.row.size(), size_t(picture.width));
        EXPECT_EQ(c.row, std::vector<int>(picture.red, picture.red + picture.width)) << c.factor;
        // The second row is all 1, so its last pixel shows that both rows were scaled; after the
        // flip it comes first.
        EXPECT_EQ(1, picture.red[2 * picture.width - 1]);
        EXPECT_FLOAT_EQ(c.ratio, picture.ratio);

        VN_pictureFlipY(&picture);
        EXPECT_EQ(1, picture.red[0]);
        VN_pictureDispose(&picture);
    }
}

TEST_F(PackedPicture, IsCroppedWithinItself)
{
    fillNumbered(4, 3);
    // The limits are left, right, top and bottom, counted from 0 and inclusive.
    EXPECT_EQ((Words{22, 23, 32, 33}), pixelsOf(VN_cropPic(&picture, {1, 2, 1, 2}), 2, 2));
    EXPECT_EQ((Words{12, 13}), pixelsOf(VN_cropPic(&picture, {2, 2, -5, 0}), 2, 1)); // one column becomes two
    EXPECT_EQ(words, pixelsOf(VN_cropPic(&picture, {-9, 99, -9, 99}), 4, 3));
    // A part that lies wholly outside still gives the nearest corner pixel instead of an empty
    // picture.
    EXPECT_EQ((Words{11}), pixelsOf(VN_cropPic(&picture, {-9, -8, -9, -8}), 1, 1));
}

TEST_F(PackedPicture, IsResizedAndMirrored)
{
    // A new pixel i is taken from i x (old - 1) / (new - 1): from 3 to 5 pixels these are 0, 0.5,
    // 1, 1.5 and 2. A negative size mirrors that direction, and 0 counts as 1.
    fillNumbered(3, 2);
    EXPECT_EQ(words, pixelsOf(VN_resizePic(&picture, 3, 2), 3, 2));
    EXPECT_EQ((Words{13, 12, 11, 23, 22, 21}), pixelsOf(VN_resizePic(&picture, -3, 2), 3, 2));
    EXPECT_EQ((Words{21, 22, 23, 11, 12, 13}), pixelsOf(VN_resizePic(&picture, 3, -2), 3, 2));
    // .5 and 1.5 are rounded to even
    EXPECT_EQ((Words{11, 11, 12, 13, 13}), pixelsOf(VN_resizePic(&picture, 5, 1), 5, 1));
    EXPECT_EQ((Words{11}), pixelsOf(VN_resizePic(&picture, 0, 0), 1, 1));
    EXPECT_EQ(nullptr, VN_resizePic(&picture, 40000, 1));
}

TEST_F(PackedPicture, IsDoubledForTheSeam)
{
    __VN_LclMap texture{};
    fillNumbered(2, 2);

    texture.uScale = 1;
    // The picture is put twice side by side. With a uScale below 1 a gap of zeros lies between the
    // copies, one column at 0.5, and uvSwap stacks them instead.
    EXPECT_EQ((Words{11, 12, 11, 12, 21, 22, 21, 22}), pixelsOf(VN_picEnlarge(&texture, &picture), 4, 2));
    texture.uScale = 0.5f;
    EXPECT_EQ((Words{11, 12, 0, 11, 12, 21, 22, 0, 21, 22}),
              pixelsOf(VN_picEnlarge(&texture, &picture), 5, 2));
    texture.uvSwap = 1;
    EXPECT_EQ((Words{11, 12, 21, 22, 0, 0, 11, 12, 21, 22}),
              pixelsOf(VN_picEnlarge(&texture, &picture), 2, 5));
    // uvSwap is still set here. The too large scale gives back the plain picture, and the huge
    // negative one gives none.
    texture.uScale = 9; // as in a damaged file
    EXPECT_EQ(words, pixelsOf(VN_picEnlarge(&texture, &picture), 2, 2));
    texture.uScale = -1e30f;
    EXPECT_EQ(nullptr, VN_picEnlarge(&texture, &picture));
}

// Colour-mapped pictures share the code tested above; only the differences are tested here.
TEST(ColourPicture, SharesItsPaletteWithWhatIsMadeOfIt)
{
    // 300 doesn't fit into a byte, so it shows that indexes keep their 16 bits.
    uint16_t pixels[] = {300, 2, 3, 4};
    DG_Palette palette{};
    DG_Picture picture{};
    picture.width = picture.height = 2;
    picture.palette = &palette;
    picture.pixels = pixels;
    __VN_LclMap texture{};
    texture.uScale = 1;

    for (DG_Picture *made : {VN_cropPicCI(&picture, {0, 1, 0, 1}), VN_resizePicCI(&picture, 2, 2),
                             VN_picEnlargeCI(&texture, &picture)}) {
        ASSERT_NE(nullptr, made);
        EXPECT_EQ(300, made->pixels[0]);
        // Index width + 1 is the second pixel of the second row in all three results, even in the
        // one that is 4 wide.
        EXPECT_EQ(4, made->pixels[made->width + 1]);
        EXPECT_EQ(made->width * 2 * 2, made->size);
        // The palette is a local variable here, so disposing of a result must leave it alone; the
        // next pass compares its address again.
        EXPECT_EQ(&palette, made->palette);
        VN_pictureDisposeCI(&made);
        EXPECT_EQ(nullptr, made);
    }
}

// --- Information about files

class PictureInfo : public FolderTest
{
  protected:
    PictureInfo()
    {
        uint8_t plane[6] = {};
        VN_Picture made = {3, 2, 0.5f, 1, 0, plane, plane, plane, plane};
        VN_pictureWrite(path("shot.12").c_str(), &made, "subregion 1 2\nolder");
        // The text is longer than the 104 bytes before the packets, so it is refused for its
        // content and not as too short.
        write("text.pic", std::string(200, 'x'));
    }
};

TEST_F(PictureInfo, IsFoundByFrame)
{
    int width, height, alpha;
    float ratio;
    EXPECT_EQ(1, VN_pictureGetInfo(path("shot").c_str(), 12, &width, &height, &ratio, &alpha));
    EXPECT_EQ(std::tuple(3, 2, 0.5f, 1), std::tuple(width, height, ratio, alpha));
    // This function returns 0 for success and 4 for a missing file, while VN_pictureGetInfo
    // returns 1 for success and 0 for failure. A null pointer skips a value.
    EXPECT_EQ(0, VN_pictureGetDimensions(path("shot.12").c_str(), nullptr, &height));
    EXPECT_EQ(2, height);

    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_pictureGetInfo(path("text").c_str(), -1, &width, &height, &ratio, &alpha));
    EXPECT_EQ("The file text is not a Lumacast file\n\n", testing::internal::GetCapturedStderr());
    // A failed call sets all four values to 0 and doesn't leave those of the file read before.
    EXPECT_EQ(std::tuple(0, 0, 0.0f, 0), std::tuple(width, height, ratio, alpha));
    EXPECT_EQ(4, VN_pictureGetDimensions(path("none").c_str(), &width, &height));
}

TEST_F(PictureInfo, IsPrinted)
{
    FILE *out = fopen(path("out").c_str(), "w");
    EXPECT_EQ(1, VN_pictureInfo(path("shot.12").c_str(), out));
    EXPECT_EQ(0, VN_pictureInfo(path("text").c_str(), out));
    // Closing writes out what is still buffered, so the file must be closed before it is compared.
    // Both reports are in it, also the refusal.
    fclose(out);
    EXPECT_EQ("done with version 3.700000\nsubregion 1 2\nolder\n"
              " width  = 3\n height = 2\n ratio  = 0.500000\n fields = ODD FIELD\n"
              "  - nb bits: 8\n    unsigned integer\n    mixed run-length\n    { RED GREEN BLUE }\n"
              "  - nb bits: 8\n    unsigned integer\n    mixed run-length\n    { ALPHA }\n\n"
              "The file text.pic is not a Lumacast file\n",
              bytesOf(path("out")));
}

TEST_F(PictureInfo, TheMarkOfAPartStaysInTheComment)
{
    const std::string shot = path("shot.12");
    char comment[80] = "new";

    // Only the subregion line is taken from the file and put before the new text; VN_COMMENT_READ
    // replaces the text by the whole comment.
    VN_constructPictureComment(shot.c_str(), VN_COMMENT_ADD_REGION, comment);
    EXPECT_STREQ("subregion 1 2\nnew", comment);
    VN_constructPictureComment(shot.c_str(), VN_COMMENT_READ, comment);
    EXPECT_STREQ("subregion 1 2\nolder", comment);

    // Invalid arguments must not crash.
    VN_constructPictureComment(path("none").c_str(), VN_COMMENT_READ, comment);
    VN_constructPictureComment(shot.c_str(), /*command=*/7, comment);
    EXPECT_STREQ("subregion 1 2\nolder", comment);

    // Fills the buffer to its end without a final zero. The result must be cut to 79 characters
    // and a zero, or strlen would run past the array.
    memset(comment, 'c', sizeof comment);
    VN_constructPictureComment(shot.c_str(), VN_COMMENT_ADD_REGION, comment);
    EXPECT_EQ(79u, strlen(comment));
}
