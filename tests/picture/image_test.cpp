/*
 * Checks in-memory images: samples of one, two and four bytes, tiles cut at an edge, colour maps,
 * and reading a whole image row by row. The colour-map tests fill a map by hand or with
 * generateColorIndex and then compare the chosen index or the entries. Two limits shape their
 * expected values: colours are matched and averaged by their upper six bits, so 255 becomes 252,
 * and the last entry of a map is left out when matching and copying. The file test uses a reader
 * that records which rows it was asked for.
 */
#include "core/picture/image.h"

#include <gtest/gtest.h>

#include <random>
#include <tuple>
#include <vector>

using Colour = std::tuple<int, int, int, int>;

static Colour colourAt(VN_ImageMem &image, int x, int y)
{
    uint8_t r, g, b, a;
    image.getPixel(x, y, &r, &g, &b, &a);
    return {r, g, b, a};
}

// Entries have no alpha; the fixed 0 only lets them be compared as a Colour.
static Colour entry(VN_ImageMem &image, int index)
{
    uint8_t r, g, b;
    image.getColorIndexValue(index, &r, &g, &b);
    return {r, g, b, 0};
}

TEST(Image, KeepsItsSamplesInEveryWidth)
{
    VN_ImageABGR image(2, 1);
    image.setPixel(1, 0, uint8_t{1}, uint8_t{2}, uint8_t{3}, uint8_t{4});
    // A pixel takes four bytes with alpha first, so pixel 1 starts at byte 4 and its samples lie
    // in reverse order.
    const uint8_t *bytes = static_cast<uint8_t *>(image.getBuffer()) + 4;
    EXPECT_EQ((std::vector<uint8_t>{4, 3, 2, 1}), std::vector<uint8_t>(bytes, bytes + 4));

    // 16-bit samples are stored by their high byte: 65280 is 0xFF00 and gives 255, 257 is 0x0101
    // and gives 1. Reading them as 16 bits multiplies by 257, so 255 comes back as 65535. A null
    // pointer skips a channel.
    image.setPixel(0, 0, uint16_t{65280}, uint16_t{257}, uint16_t{0}, uint16_t{65535});
    EXPECT_EQ(Colour(255, 1, 0, 255), colourAt(image, 0, 0));
    uint16_t wide[4];
    image.getPixel(0, 0, wide, wide + 1, static_cast<uint16_t *>(nullptr), wide + 3);
    EXPECT_EQ(65535, wide[0]);
    EXPECT_EQ(257, wide[1]);

    // The last argument is the sample size in bytes, here that of a float. 0.5 x 255 is 127.5 and
    // is cut to 127; the null green is stored as 0, replacing the 1 from before.
    float half = 0.5f, grey;
    uint8_t *sample = reinterpret_cast<uint8_t *>(&half);
    image.setPixel(0, 0, sample, nullptr, sample, nullptr, 4);
    EXPECT_EQ(Colour(127, 0, 127, 255), colourAt(image, 0, 0));
    image.setPixel(0, 0, 1.0f);
    image.getPixel(0, 0, &grey);
    EXPECT_EQ(1.0f, grey);
}

TEST(Image, TilesAreCutAtItsEdge)
{
    VN_ImageABGR image(100, 20), target(30, 30);
    for (int x = 0; x < 100; ++x)
        image.setPixel(x, 3, uint8_t(x), uint8_t{0}, uint8_t{0}, uint8_t{9});

    // Copies whole rows and pixel by pixel, into an image that is wider than the tile.
    VN_ImageMem *any = &target;
    for (int method = 0; method < 2; ++method) {
        // Going through size 0 clears the target. Otherwise the second method could pass on pixels
        // that the first one left there.
        target.setSize(0, 0);
        target.setSize(30, 30);
        // Only columns 95 to 99 exist, so they land in target columns 2 to 6, row 3 lands in row
        // 4, and column 7 stays 0. The result 0 tells that the tile was cut.
        EXPECT_EQ(0, method ? image.readTile(95, 0, 10, 10, any, 2, 1)
                            : image.readTile(95, 0, 10, 10, &target, 2, 1));
        EXPECT_EQ(Colour(95, 0, 0, 9), colourAt(target, 2, 4));
        EXPECT_EQ(Colour(99, 0, 0, 9), colourAt(target, 6, 4));
        EXPECT_EQ(Colour(0, 0, 0, 0), colourAt(target, 7, 4));
    }
    EXPECT_EQ(1, image.writeTile(0, 10, 30, 10, any, 0, 0));
    EXPECT_EQ(Colour(95, 0, 0, 9), colourAt(image, 2, 14));
}

TEST(ColourMap, TakesTheFirstOfTheNearestEntries)
{
    VN_ImageCMAP image(5, 1, 1);
    const uint8_t greys[] = {100, 104, 8, 8, 52};
    for (int i = 0; i < 5; ++i)
        image.setColorIndexValue(i, greys[i], greys[i], greys[i]);

    // 103 goes to 100 although 104 is nearer, because 103 / 4 and 100 / 4 are both 25 while 104 /
    // 4 is 26. For 8 the first of two equal entries wins.
    const struct {
        uint8_t grey;
        int index;
    } cases[] = {
        {104, 1}, {103, 0}, {8, 2}, {52, 2}, // the last entry is never used
    };
    for (const auto &[grey, index] : cases) {
        image.setPixel(0, 0, grey, grey, grey, uint8_t{0});
        EXPECT_EQ(index, image.getCPixel(0, 0)) << int(grey);
    }
    EXPECT_EQ(Colour(8, 8, 8, 255), colourAt(image, 0, 0));

    image.setColorIndexValue(0, 252, 252, 252);
    image.setColorIndexValue(1, 248, 248, 248);
    // Here 16-bit samples are divided by 257 instead of losing their low byte. 251 / 4 is 62, the
    // level of 248, whereas 252 would have level 63 and choose entry 0.
    image.setPixel(0, 0, uint16_t{64512}, uint16_t{64512}, uint16_t{64512}, uint16_t{0}); // 251, not 252
    EXPECT_EQ(1, image.getCPixel(0, 0));
}

// Searching similar entries first can find another entry than searching the whole map: 63 and 64 have no bits in
// common.
TEST(ColourMap, TilesLookAmongSimilarEntriesFirst)
{
    VN_ImageCMAP image(4, 3, 1);
    image.setColorIndexValue(0, 60, 0, 0);
    image.setColorIndexValue(1, 120, 0, 0);
    image.setColorIndexValue(2, 0, 60, 0);
    VN_ImageABGR source(3, 1);
    // 67 contains the bit 64, as 120 does but 60 doesn't. The fast search therefore takes entry 1,
    // and the full search takes entry 0, which is only 7 away.
    source.setPixel(0, 0, uint8_t{67}, uint8_t{0}, uint8_t{0}, uint8_t{0});
    source.setPixel(1, 0, uint8_t{60}, uint8_t{0}, uint8_t{0}, uint8_t{0});
    source.setPixel(2, 0, uint8_t{0}, uint8_t{255}, uint8_t{0}, uint8_t{0}); // none is similar

    const auto indexes = [&] {
        EXPECT_EQ(1, image.writeTile(0, 0, 3, 1, &source, 0, 0));
        return std::tuple(image.getCPixel(0, 0), image.getCPixel(1, 0), image.getCPixel(2, 0));
    };
    EXPECT_EQ(std::tuple(1, 0, 2), indexes());
    image.fastMatch = 0;
    EXPECT_EQ(std::tuple(0, 0, 2), indexes());

    VN_ImageCMAP copy(4, 3, 1); // a black map: only the indexes are copied
    EXPECT_EQ(1, copy.writeTile(0, 0, 3, 1, &image, 0, 0));
    EXPECT_EQ(2, copy.getCPixel(2, 0));
}

TEST(ColourMap, PartsAreCopiedAsFarAsTheyFit)
{
    VN_ImageCMAP from(6, 0, 0), to(5, 0, 0);
    for (int i = 0; i < 6; ++i)
        from.setColorIndexValue(i, uint8_t(i + 1), 0, 0);

    // Entries 3 and 4 go to 0 and 1. Entry 2 of the target stays black, though nine entries were
    // asked for.
    from.copyColorMap(3, 9, 0, &to); // entries 3 and 4: the last one isn't copied
    EXPECT_EQ(Colour(5, 0, 0, 0), entry(to, 1));
    EXPECT_EQ(Colour(0, 0, 0, 0), entry(to, 2));
    from.copyColorMap(0, 4, 2, &to); // into entries 2 and 3
    EXPECT_EQ(Colour(2, 0, 0, 0), entry(to, 3));
    EXPECT_EQ(Colour(0, 0, 0, 0), entry(to, 4));
}

TEST(ColourMap, HoldsTheColoursOfAnImage)
{
    VN_ImageABGR source(4, 1);
    source.setPixel(0, 0, uint8_t{255}, uint8_t{3}, uint8_t{0}, uint8_t{0});
    source.setPixel(1, 0, uint8_t{0}, uint8_t{7}, uint8_t{9}, uint8_t{0});
    source.setPixel(2, 0, uint8_t{1}, uint8_t{4}, uint8_t{10}, uint8_t{0}); // differs only in the low bits
    source.setPixel(3, 0, uint8_t{0}, uint8_t{0}, uint8_t{100}, uint8_t{0});

    // The second and third pixel share the levels 0 1 2, so three colours remain for four usable
    // entries. They come out in rising order of red, then green, and the spare entry stays black.
    VN_ImageCMAP few(5, 0, 0);
    few.generateColorIndex(&source);
    EXPECT_EQ(Colour(0, 0, 100, 0), entry(few, 0));
    EXPECT_EQ(Colour(0, 4, 8, 0), entry(few, 1));
    EXPECT_EQ(Colour(252, 0, 0, 0), entry(few, 2));
    EXPECT_EQ(Colour(0, 0, 0, 0), entry(few, 3));

    // A single entry is the mean of all pixels, whose levels are 63 0 0 0, 0 1 1 0 and 0 2 2 25.
    VN_ImageCMAP one(2, 0, 0);
    // Pixels count, not distinct colours: red is 63 / 4 = 15, written as 60, and blue is 29 / 4 =
    // 7, written as 28.
    one.generateColorIndex(&source);
    EXPECT_EQ(Colour(60, 0, 28, 0), entry(one, 0));

    // Two entries: the colours are split at the mean red level, 21. Two of them are below.
    VN_ImageCMAP two(3, 0, 0);
    // The split uses distinct colours, 63 / 3 = 21, but the entry is again a mean of pixels: blue
    // is (2 + 2 + 25) / 3 = 9, written as 36.
    two.generateColorIndex(&source);
    EXPECT_EQ(Colour(0, 0, 36, 0), entry(two, 0));
    EXPECT_EQ(Colour(252, 0, 0, 0), entry(two, 1));
}

TEST(ColourMap, OfManyColoursShowsAnImageWell)
{
    std::mt19937 random(1);
    VN_ImageABGR source(200, 200);
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x)
            source.setPixel(x, y, uint8_t(x), uint8_t(y), uint8_t(random() % 64), uint8_t{255});

    // The source can have up to 50 x 50 x 16 different levels, so entries must be shared. Only red
    // and green are judged below; blue is noise from a fixed seed, which keeps the result
    // repeatable.
    VN_ImageCMAP image(256, 200, 200);
    image.generateColorIndex(&source);
    image.writeTile(0, 0, 200, 200, &source, 0, 0);

    double error = 0;
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x) {
            const auto [r, g, b, a] = colourAt(image, x, y);
            error += std::abs(r - x) + std::abs(g - y);
        }
    EXPECT_LT(error / (200 * 200), 20);
}

// Rows come in the order of the file; a file that ends early says so.
class RowsFile : public VN_ImageFile
{
  public:
    int openStream(FILE *, const char *) override { return 1; }
    int openFile(const char *, const char *) override { return 1; }
    void close() override {}
    int readHeader() override { return 1; }
    int writeHeader() override { return 1; }
    // Records the row before answering, so the first two calls succeed and the third one fails
    // like a file that has ended.
    int readRow(VN_ImageMem *, int row) override
    {
        rows.push_back(row);
        return rows.size() < 3;
    }
    int writeRow(VN_ImageMem *, int) override { return 1; }
    std::vector<int> rows;
};

TEST(ImageFile, RowsAreReadInItsOrder)
{
    RowsFile file;
    file.setWidth(1);
    file.setHeight(2);
    VN_ImageABGR fits(1, 2), other(2, 2);
    // A wrong width is refused before a row is requested, which is why rows holds only 0 and 1
    // after the next call.
    EXPECT_EQ(0, file.readImage(&other));
    EXPECT_EQ(1, file.readImage(&fits));
    EXPECT_EQ((std::vector{0, 1}), file.rows);
    // With rowOrder 0 reading starts at the last row. That is the third call of readRow, so it
    // fails and row 0 isn't requested any more.
    file.rowOrder = 0;
    EXPECT_EQ(0, file.readImage(&fits));
    EXPECT_EQ((std::vector{0, 1, 1}), file.rows);

    EXPECT_EQ(1, file.setCurrentImage(1));
    // A refused number leaves currentImage as it was.
    EXPECT_EQ(0, file.setCurrentImage(2));
    EXPECT_EQ(1, file.currentImage);
}
