/*
 * Checks tag images byte by byte: how a row of one-bit pixels is packed into 16-bit words, and
 * what the file header contains. For the rows, a helper draws a one-row image, has it written to a
 * file in memory and returns the words, so that each expectation shows a whole row.
 */
#include <gtest/gtest.h>

#include <stdio.h>
#include <stdlib.h>

#include <string>
#include <vector>

#include "core/matter/tag_image.h"
#include "tests/database/memory_file.h"

namespace
{

using Words = std::vector<unsigned>;

// Returns the words of a row, which starts with 0 and changes at these pixels.
Words wordsOf(int width, std::vector<int> changes)
{
    VN_TagImage *image = VN_tagAllocate();
    image->width = width;
    image->height = image->nbChannels = 1;
    EXPECT_EQ(1, VN_tagAllocateChannels(image));
    // The width closes the last run, so an odd number of changes leaves the row set up to its end.
    // For width 10 and {2, 6} the list becomes 2, 6, 10: pixels 2 to 5 are set and the 10 is left
    // without a partner.
    changes.push_back(width);
    for (size_t i = 0; i + 1 < changes.size(); i += 2)
        for (int x = changes[i]; x < changes[i + 1]; ++x)
            image->channels[0][0][x / 8] |= uint8_t(0x80 >> x % 8);

    const std::string bytes = bytesOf([&](FILE *file) { EXPECT_EQ(1, vn_tagWriteScanline(file, image, 0)); });
    vn_tagDispose(&image);
    // The words are stored with the high byte first.
    Words words;
    for (size_t i = 0; i < bytes.size(); i += 2)
        words.push_back(unsigned(uint8_t(bytes[i])) << 8 | uint8_t(bytes[i + 1]));
    return words;
}

} // namespace

TEST(TagImage, RowsAreRunsAndLiterals)
{
    // The top two bits give the kind of word: 00 is followed by 14 pixels as they are, 10 by the
    // length of a run of clear pixels, 11 by that of a run of set ones. So 0x81f4 is 500 clear
    // pixels, and 0x1000, 0x8056 is 14 literal pixels and a run of 86. The longest run is 16383,
    // which leaves 3617 of 20000 for a second word.
    EXPECT_EQ(Words({0x81f4}), wordsOf(500, {}));
    EXPECT_EQ(Words({0x0f00}), wordsOf(10, {2, 6}));
    EXPECT_EQ(Words({0x3fff}), wordsOf(14, {0})); // the last word is a literal, though all pixels are equal
    EXPECT_EQ(Words({0xc00f}), wordsOf(15, {0}));
    EXPECT_EQ(Words({0x8014, 0xc014, 0x0000}), wordsOf(45, {20, 40}));
    EXPECT_EQ(Words({0x1000, 0x8056}), wordsOf(100, {1, 2}));
    EXPECT_EQ(Words({0xbfff, 0x8e21}), wordsOf(20000, {})) << "a run holds 14 bits";
}

TEST(TagImage, FileBeginsWithItsSize)
{
    const std::string folder = testing::TempDir();
    VN_TagImage *image = VN_tagAllocate();
    image->width = 0x102;
    image->height = 0x304;
    image->nbChannels = 5;
    // Both names must lead to shot.1.tag: the ending is added only where it is missing, and the .1
    // does not count as one.
    for (const char *name : {"shot.1", "shot.1.tag"}) {
        FILE *file = vn_tagWriteFileHeader((folder + name).c_str(), image);
        ASSERT_NE(nullptr, file);
        fclose(file);

        const std::string path = folder + "shot.1.tag";
        // Larger than the header, so that reading exactly 104 bytes also proves that nothing
        // follows it.
        char bytes[200];
        file = fopen(path.c_str(), "rb");
        ASSERT_NE(nullptr, file) << name;
        ASSERT_EQ(104u, fread(bytes, 1, sizeof bytes, file));
        fclose(file);
        remove(path.c_str());
        EXPECT_EQ(std::string("\x53\x80\xf6\x34\x40\x26\x66\x66No comment...", 21), std::string(bytes, 21));
        // Width 0x102 and height 0x304 have different bytes throughout, which shows the byte
        // order. The lengths are given because the text contains zero bytes.
        EXPECT_EQ(std::string("STAG\1\2\3\4\x3f\x80\0\0\0\0\0\5", 16), std::string(bytes + 88, 16));
    }
    EXPECT_EQ(nullptr, vn_tagWriteFileHeader("/no such folder/shot", image));
    vn_tagDispose(&image);
}
