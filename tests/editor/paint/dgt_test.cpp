// DGT files of the paint tool and the colour reduction, which can also contain only a palette

#include <memory>

#include "core/picture/image.h"
#include "core/picture/picture.h"
#include "editor/palette/picture_files.h"
#include "tests/built.h"
#include "tests/folder.h"

// Checks DGT and PNG files of indexed and full-colour pictures in two ways: pictures are saved and
// loaded again, and files are put together byte by byte to hold what a saved one would not. The
// bytes come from bigEndian() and image(), and pixelsOf() loads a file as it would be shown. An
// empty result stands for a file that gave no picture, which is what the tests of damaged files
// and of mere palettes expect.
class DgtFiles : public FolderTest
{
  protected:
    static void SetUpTestSuite() { setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1); }

    // Returns an entry by its levels of 5 bits, converted to 8 bits.
    static vn_PaletteEntry entry(int red, int green, int blue)
    {
        // The full range is kept: 31 becomes 255, and 3 becomes 3 * 255 / 31, rounded to 25.
        const auto shown = [](int level) { return uint8_t(vn_rescaled(level, 5, 8)); };
        return {{shown(red), shown(green), shown(blue), 255}};
    }
    static std::vector<uint32_t> pixelsOf(const std::string &path, int image = 0)
    {
        VN_PictureRGBA *picture = vn_loadPicture(path, image);
        if (!picture)
            return {};
        // The pixels must be copied before the picture is disposed of.
        const std::vector<uint32_t> pixels(picture->pixels,
                                           picture->pixels + picture->width * picture->height);
        VN_pictureDisposeRGBA(&picture);
        return pixels;
    }
    static std::string bigEndian(uint32_t value, int bytes)
    {
        std::string text;
        // The highest byte comes first: for two bytes, i is 1 and then 0 here, so 0x1009 gives
        // 0x10, 0x09.
        for (int i = bytes; i-- > 0;)
            text += char(value >> (8 * i));
        return text;
    }

    // Returns a file as a digitizer may write it, with the records in any order.
    static std::string image(int width, int height, const std::vector<uint16_t> &records,
                             const std::vector<uint16_t> &pixels)
    {
        // The first field is the length of header and records together, so it tells where the
        // pixels begin. The fixed part has 32 bytes, and a record takes two numbers of 2 bytes.
        // Four numbers, which are two records, give 40.
        std::string bytes = bigEndian(uint32_t(32 + 2 * records.size()), 4) + bigEndian(0, 4) +
                            bigEndian(uint32_t(width), 2) + bigEndian(uint32_t(height), 2) + bigEndian(0, 4) +
                            "Scan            ";
        for (const std::vector<uint16_t> *part : {&records, &pixels})
            for (const uint16_t number : *part)
                bytes += bigEndian(number, 2);
        return bytes;
    }
};

TEST_F(DgtFiles, KeepColoursAndPixels)
{
    // The level 0x13 is 10011 in bits. Its upper four are the 9 of the 0x1009 expected below, and
    // its lowest is the 0x1000.
    const vn_Palette palette = {.entries = {entry(0x13, 0, 0), entry(0, 0x1f, 0), entry(1, 2, 3)}};
    const vn_IndexedPicture picture = {2, 2, {0, 1, 2, 1}};
    const std::string file = path("few.dgt");
    ASSERT_TRUE(vn_saveIndexedPicture(file, picture, palette));

    const std::string bytes = bytesOf(file);
    // The sum is 360 bytes: the header of the file, that of the picture, sixteen records of 4
    // bytes and four pixels of 2. Only three of the records are colours of this palette.
    ASSERT_EQ(256 + 32 + 16 * 4 + 8, bytes.size()) << "records are padded to 16";
    // The first record is at 288: a number, then its colour. Of the red level 0x13, the lowest bit is stored apart.
    EXPECT_EQ(bigEndian(0x1009, 2), bytes.substr(290, 2));
    // In memory the lowest row is first, so the numbers 2 and 1, which end the picture there, open
    // the pixels of the file.
    EXPECT_EQ(bigEndian(2, 2) + bigEndian(1, 2), bytes.substr(bytes.size() - 8, 4))
        << "the highest row comes first";
    EXPECT_EQ((std::vector{palette.shown(0), palette.shown(1), palette.shown(2), palette.shown(1)}),
              pixelsOf(file));

    vn_Palette read;
    vn_IndexedPicture numbers;
    ASSERT_TRUE(vn_loadIndexedPicture(file, /*image=*/0, &numbers, &read));
    EXPECT_EQ(picture, numbers);
    EXPECT_EQ(palette.shown(2), read.shown(2));
    ASSERT_TRUE(vn_savePalette(path("alone.dgt"), palette));
    ASSERT_TRUE(vn_loadPalette(path("alone.dgt"), /*image=*/0, &read));
    // The padding records are read as colours, too, so only the first three entries can be
    // compared.
    EXPECT_EQ(16, read.size());
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(palette.shown(i), read.shown(i)) << i;
    EXPECT_TRUE(pixelsOf(path("alone.dgt")).empty());
}

TEST_F(DgtFiles, PngKeepsAPaletteExactly)
{
    vn_Palette palette;
    vn_IndexedPicture picture = {16, 16, {}};
    for (int i = 0; i < 256; ++i) {
        // Most of these values lie between the levels that 5 bits can express, so they survive
        // only if all 8 bits are stored.
        palette.entries.push_back({{uint8_t(i), uint8_t(255 - i), uint8_t(i / 2), 255}});
        // The numbers run backwards, so a loader that renumbers the colours in the order of their
        // use is noticed.
        picture.pixels.push_back(uint16_t(255 - i));
    }
    const std::string file = path("many.png");
    ASSERT_TRUE(vn_saveIndexedPicture(file, picture, palette));
    vn_Palette read;
    vn_IndexedPicture numbers;
    ASSERT_TRUE(vn_loadIndexedPicture(file, /*image=*/0, &numbers, &read));
    EXPECT_EQ(picture, numbers);
    ASSERT_EQ(256, read.size());
    for (int i = 0; i < 256; ++i)
        ASSERT_EQ(palette.shown(i), read.shown(i)) << i;
    EXPECT_EQ(palette.shown(255), pixelsOf(file)[0]) << "others see its colours";

    // With 257 colours the numbers no longer fit into 8 bits. The file is still written and shows
    // the right colours, but it can't be read back as an indexed picture.
    palette.entries.push_back({{1, 2, 3, 255}});
    ASSERT_TRUE(vn_saveIndexedPicture(file, picture, palette));
    EXPECT_FALSE(vn_loadIndexedPicture(file, /*image=*/0, &numbers, &read)) << "too many for a palette";
    EXPECT_EQ(palette.shown(255), pixelsOf(file)[0]);
}

TEST_F(DgtFiles, TakePicturesOfAllColoursAsPngDoes)
{
    // Each channel is 0 or 255, which 5 bits hold exactly, so both formats must return the same
    // pixels.
    uint32_t pixels[] = {0xff0000ff, 0xff00ff00, 0xff0000ff, 0xffffffff};
    VN_PictureRGBA picture = {};
    picture.width = 4;
    picture.height = 1;
    picture.pixels = pixels;
    for (const char *name : {"many.dgt", "many.png"}) {
        ASSERT_TRUE(vn_savePicture(path(name), picture));
        EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 4), pixelsOf(path(name))) << name;
    }
}

TEST_F(DgtFiles, HoldSeveralPictures)
{
    // The records of the first picture are not sorted by number, and its pixel 9 has no record.
    // The start gives the position of the first picture, 40, and the count of pictures. The second
    // picture follows directly after the first.
    const std::string first = image(3, 1, {7, 0x000f, 5, 0x1001}, {5, 7, 9}),
                      second = image(1, 2, {0, 0x7fff}, {0, 0}),
                      start = bigEndian(40, 4) + bigEndian(2, 4) + std::string(32, '\0');
    const std::string file = write("scan.dgt", start + first + second);
    const std::vector<uint32_t> ofFirst = pixelsOf(file);
    ASSERT_EQ(3u, ofFirst.size());
    // The number 5 has the colour 0x1001, so the red level is 2 * 1 + 1 = 3, shown as 25 or 0x19.
    // For 7 it is 2 * 15 = 30, shown as 247 or 0xf7.
    EXPECT_EQ(0xff000019u, ofFirst[0]);
    EXPECT_EQ(0xff0000f7u, ofFirst[1]);
    EXPECT_EQ(ofFirst[1], ofFirst[2]) << "numbers without a colour are the first one";
    EXPECT_EQ((std::vector<uint32_t>{0xffffffff, 0xffffffff}), pixelsOf(file, 1));
    EXPECT_TRUE(pixelsOf(file, 2).empty());
}

TEST_F(DgtFiles, AreNoPicturesWhenTheyAreDamaged)
{
    // The count claims far more pictures than the file has bytes, so it can't be used as a size
    // without a look at the length of the file.
    const std::string start = bigEndian(40, 4) + bigEndian(0xffffffff, 4) + std::string(32, '\0'),
                      content = start + image(2, 2, {0, 1}, {0, 0, 0, 0});
    EXPECT_EQ(4u, pixelsOf(write("count.dgt", content)).size())
        << "of four thousand million pictures one is there";
    const struct {
        const char *what;
        std::string bytes;
    } cases[] = {{"cut.dgt", content.substr(0, content.size() - 1)},
                 {"short.dgt", "DGT"},
                 {"far.dgt", bigEndian(0x7fffffff, 4) + content.substr(4)},
                 {"small_header.dgt", start + bigEndian(31, 4) + content.substr(44)},
                 {"large_header.dgt", start + bigEndian(0xffffffff, 4) + content.substr(44)},
                 {"no_colours.dgt", start + image(1, 1, {}, {0})},
                 {"large.dgt", start + image(0x7fff, 0x7fff, {0, 1}, {0})}};
    for (const auto &[what, bytes] : cases)
        EXPECT_TRUE(pixelsOf(write(what, bytes)).empty()) << what;
}
