/*
 * Checks that numbers are stored with their highest byte first and return in the order of the
 * host, which the expected bytes take to be little-endian. The tests write through the swapping
 * functions and compare the raw bytes of a temporary stream, or start from given bytes and read
 * them.
 */
#include <gtest/gtest.h>

#include <string.h>

#include <numeric>
#include <string>
#include <vector>

#include "core/picture/picture.h"
#include "core/system/byteorder.h"
#include "core/system/fileheader.h"

namespace
{
struct Stream {
    FILE *file = tmpfile();

    explicit Stream(const std::string &bytes = "")
    {
        fwrite(bytes.data(), 1, bytes.size(), file);
        rewind(file);
    }
    ~Stream() { fclose(file); }

    // Returns the content from the start, at most 65536 bytes, and leaves the position behind what
    // was read.
    std::string bytes()
    {
        rewind(file);
        std::string all(1 << 16, 0);
        all.resize(fread(all.data(), 1, all.size(), file));
        return all;
    }
};

TEST(ByteOrder, VectorsAreStoredBigEndianAndStayAsTheyWere)
{
    Stream stream;
    const VN_Vector vector = {1, 2, 3};
    EXPECT_EQ(VN_Vector_fwrite(&vector, 12, 1, stream.file), 1u);
    EXPECT_EQ(vector.y, 2);
    EXPECT_EQ(stream.bytes(), std::string("\x3f\x80\0\0\x40\0\0\0\x40\x40\0\0", 12));
}

TEST(ByteOrder, HeadersTurnTheirNumbersAndKeepTheirText)
{
    std::string header("\x53\x80\xF6\x34\x40\x6c\xcc\xcd"
                       "No comment...");
    // A whole header has 88 bytes. With 87 the read must report no element.
    header.resize(88);
    Stream stream(header), cut(header.substr(0, 87)), again;

    VN_FileChunk chunk;
    EXPECT_EQ(VN_FileChunk_fread(&chunk, sizeof chunk, 1, cut.file), 0u);
    ASSERT_EQ(VN_FileChunk_fread(&chunk, sizeof chunk, 1, stream.file), 1u);
    EXPECT_EQ(chunk.magic, 0x5380F634u);
    EXPECT_EQ(chunk.version, 3.7f);
    EXPECT_STREQ(chunk.comment, "No comment...");

    EXPECT_EQ(VN_FileChunk_fwrite(&chunk, sizeof chunk, 1, again.file), 1u);
    EXPECT_EQ(again.bytes(), header);

    // The numbers are turned in place, each by its own width: 720 becomes 02 d0, and 1.5 becomes
    // 3f c0 00 00.
    VN_PictChunk size = {720, 576, 1.5f, 3, 0};
    VN_fix_VN_PictChunk(&size);
    EXPECT_EQ(memcmp(&size, "\x02\xd0\x02\x40\x3f\xc0\0\0\0\3\0\0", 12), 0);
}

// Arrays of every element width that are longer than a block and end in the middle of one
TEST(ByteOrder, ArraysComeBackWhole)
{
    for (size_t width : {1, 2, 4, 8, 3}) {
        std::vector<unsigned char> written(100003 * width), read(200000 * width);
        std::iota(written.begin(), written.end(), 0);
        Stream stream;
        EXPECT_EQ(VN_byteswap_fwrite(written.data(), width, 100003, stream.file), 100003u);
        rewind(stream.file);
        // The bytes count up from 0, so a swapped first element begins with its last byte: 7 for a
        // width of 8. Widths 1 and 3 aren't swapped and begin with 0.
        EXPECT_EQ(fgetc(stream.file), width == 2 || width == 4 || width == 8 ? int(width) - 1 : 0);
        rewind(stream.file);
        EXPECT_EQ(VN_byteswap_fread(read.data(), width, 200000, stream.file), 100003u);
        read.resize(written.size());
        EXPECT_EQ(read, written) << width;
    }
}

TEST(ByteOrder, DescriptorsCountBytes)
{
    Stream stream(std::string("\0\0\1\2\7", 5));
    uint32_t numbers[3] = {};
    // The result counts bytes as read() does, so the incomplete second number is included. The
    // first four bytes, 0 0 1 2, give 256 + 2 = 258.
    EXPECT_EQ(VN_byteswap_read(fileno(stream.file), numbers, 4, 3), 5);
    EXPECT_EQ(numbers[0], 258u);
}
} // namespace
