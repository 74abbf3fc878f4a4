/*
 * Checks packing and unpacking of byte runs against hand-written bytes, by round trips, and with
 * input or output that ends too early. The helpers turn the pointer interface into vectors, so
 * tests compare whole results.
 */
#include "core/picture/packbits.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <vector>

using Bytes = std::vector<uint8_t>;

static Bytes packed(const Bytes &input)
{
    // The packer allocates the output and the caller frees it, so the bytes are copied first.
    uint8_t *output = nullptr;
    const int64_t length = vn_packBit(&output, input.data(), int64_t(input.size()));
    Bytes bytes(output, output + length);
    free(output);
    return bytes;
}

static Bytes unpacked(const Bytes &input, size_t size)
{
    // Starts as zeros, so bytes that weren't unpacked show as 0.
    Bytes output(size);
    vn_unPackBit(output.data(), int64_t(size), input.data(), int64_t(input.size()));
    return output;
}

static Bytes different(int count)
{
    Bytes bytes;
    for (int i = 0; i < count; ++i)
        bytes.push_back(uint8_t(i));
    return bytes;
}

TEST(PackBits, PacksByTheSchemeAndBack)
{
    // A header n below 128 precedes n + 1 single bytes; above 128 the next byte is repeated 257 -
    // n times, so 255 means 2 and 129 means 128.
    const struct {
        Bytes bytes, start;
        size_t size;
    } cases[] = {
        {{5}, {0, 5}, 2},
        {{1, 2, 2}, {0, 1, 255, 2}, 4},
        {Bytes(128, 9), {129, 9}, 2},
        {Bytes(129, 9), {129, 9, 0, 9}, 4},
        {Bytes(130, 9), {129, 9, 255, 9}, 4},
        {different(128), {127, 0, 1}, 129},
        {different(129), {127, 0, 1}, 131},
    };
    for (const auto &[bytes, start, size] : cases) {
        const Bytes result = packed(bytes);
        // Must stop the test on failure, as std::equal reads start.size() bytes of the result.
        ASSERT_EQ(size, result.size());
        EXPECT_TRUE(std::equal(start.begin(), start.end(), result.begin()));
        EXPECT_EQ(bytes, unpacked(result, bytes.size()));
    }
    EXPECT_EQ(Bytes{}, packed({}));
}

// Packing makes these bytes longer by a third, which is more than usually reserved.
TEST(PackBits, HasRoomForTheWorstInput)
{
    Bytes bytes;
    // Gives 0 1 1 2 3 3 and so on: each three bytes become a single and a pair, 0 0 255 1, which
    // takes four.
    for (int i = 0; i < 3000; ++i)
        bytes.push_back(uint8_t(i / 3 * 2 + (i % 3 != 0)));
    const Bytes result = packed(bytes);
    EXPECT_EQ(4000u, result.size());
    EXPECT_EQ(bytes, unpacked(result, bytes.size()));
}

TEST(PackBits, StopsWithItsInputAndItsOutput)
{
    EXPECT_EQ((Bytes{7, 0}), unpacked({128, 0, 7}, 2)); // the first header has no effect
    EXPECT_EQ((Bytes{7, 0, 0}), unpacked({5, 7}, 3));
    EXPECT_EQ((Bytes{0, 0}), unpacked({255}, 2));
    // The run of 128 is cut to the two bytes of the output.
    EXPECT_EQ((Bytes{7, 7}), unpacked({129, 7}, 2));
    EXPECT_EQ((Bytes{1, 2}), unpacked({3, 1, 2, 3, 4}, 2));
}
