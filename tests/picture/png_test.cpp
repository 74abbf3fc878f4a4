/*
 * Writes pictures with writePng and judges the files from outside. The first test hands its file
 * to a Python script that shares no code with the writer, then compares the raw bytes that the
 * script leaves with the pixels in memory. The second writes the same small pictures again and
 * again at different stack depths and expects identical files. The third covers the calls that
 * have to return false. File names contain the process number, so that test processes running side
 * by side keep apart.
 */
#include "core/picture/png.h"

#include <gtest/gtest.h>

#include <alloca.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

extern char **environ;

namespace
{

// An independent reader: it checks every checksum, unpacks the rows and writes them top down as bytes.
const char *const reader = R"(
import struct, sys, zlib
data = open(sys.argv[1], 'rb').read()
assert data[:8] == b'\x89PNG\r\n\x1a\n'
at, parts = 8, {}
while at < len(data):
    size, kind = struct.unpack('>I4s', data[at:at + 8])
    body = data[at + 8:at + 8 + size]
    assert struct.unpack('>I', data[at + 8 + size:at + 12 + size])[0] == zlib.crc32(kind + body)
    parts[kind] = body
    at += 12 + size
width, height, bits, colour, a, b, c = struct.unpack('>IIBBBBB', parts[b'IHDR'])
assert (bits, colour, a, b, c) == (8, 6, 0, 0, 0) and b'IEND' in parts
packed = zlib.decompress(parts[b'IDAT'])
stride, above, out = width * 4, bytes(width * 4), b''
assert len(packed) == (stride + 1) * height
for y in range(height):
    kind, row = packed[y * (stride + 1)], packed[y * (stride + 1) + 1:(y + 1) * (stride + 1)]
    assert kind in (0, 2)
    above = bytes((p + q) & 255 for p, q in zip(row, above)) if kind else row
    out += above
open(sys.argv[2], 'wb').write(out)
)";

// Returns the wait status of the script: 0 only if it ran to its end. A failed assertion makes
// Python exit with 1, which arrives here as another non-zero status; -1 means that the process
// could not be started.
int runReader(const std::string &png, const std::string &raw)
{
    // The argument list takes pointers to changeable characters, so each argument needs a string
    // of its own that lives until the process is started. After -c, Python puts the next two
    // arguments into sys.argv[1] and sys.argv[2].
    std::string program = "python3", option = "-c", text = reader, from = png, to = raw;
    char *arguments[] = {program.data(), option.data(), text.data(), from.data(), to.data(), nullptr};
    pid_t child;
    if (posix_spawnp(&child, "python3", nullptr, nullptr, arguments, environ) != 0)
        return -1;
    // Stays -1, and so counts as a failure, if waiting fails.
    int status = -1;
    waitpid(child, &status, 0);
    return status;
}

// The picture contains long runs, repetitions of every length, noise, and rare values that would get very long codes.
// It is big enough to be packed in three parts.
TEST(Png, OtherReadersSeeTheSamePixels)
{
    const int width = 301, height = 900;
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * height);
    uint32_t noise = 1;
    // Goes down from the last row because rows from 400 on are built from the row at y + 1, which
    // must be filled already.
    for (int y = height - 1; y >= 0; y--)
        for (int x = 0; x < width; x++) {
            noise = noise * 1664525u + 1013904223u;
            // The period is y + 1 pixels: 41 in row 40, growing by one with each row. From row 300
            // on it is at least the width of 301, so nothing repeats within the row.
            const uint32_t repeated = 0xff000000u + static_cast<uint32_t>(x % (y + 1)) * 0x10305u;
            uint32_t *pixel = &pixels[static_cast<size_t>(y) * width + x];
            // Half of all 32-bit values have no leading zero bit, a quarter have one, and so on:
            // small steps are frequent and large ones very rare. Row 899 has no row behind it and
            // starts from 0.
            const uint32_t above = y + 1 < height ? pixel[width] : 0, step = std::countl_zero(noise);
            *pixel = y < 40 ? noise : y < 350 ? repeated : y < 400 ? 0xff2040ffu : above + step;
        }

    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    const std::string stem = (folder / ("png_test_" + std::to_string(getpid()))).string();
    ASSERT_TRUE(writePng((stem + ".png").c_str(), width, height, pixels.data(), /*onAllCores=*/true));
    ASSERT_EQ(0, runReader(stem + ".png", stem + ".raw"));

    std::ifstream file(stem + ".raw", std::ios::binary);
    const std::string bytes((std::istreambuf_iterator<char>(file)), {});
    ASSERT_EQ(pixels.size() * 4, bytes.size());
    size_t wrong = 0, at = 0;
    // The reader writes the top row first, which is the last one in memory. Within a pixel the
    // lowest byte is red, the first byte of a pixel in the file, so the shifts go up from 0 to 24.
    for (int y = height - 1; y >= 0; y--)
        for (int x = 0; x < width; x++)
            for (int shift = 0; shift < 32; shift += 8)
                wrong += static_cast<uint8_t>(bytes[at++]) !=
                         static_cast<uint8_t>(pixels[static_cast<size_t>(y) * width + x] >> shift);
    EXPECT_EQ(0u, wrong);

    EXPECT_LT(std::filesystem::file_size(stem + ".png"), pixels.size()); // a quarter of the unpacked size
    std::filesystem::remove(stem + ".png");
    std::filesystem::remove(stem + ".raw");
}

// The packer's result must not depend on the address of the stack, which differs from run to run.
TEST(Png, APictureHasOneFile)
{
    const std::string path =
        std::filesystem::temp_directory_path() / ("png_file_" + std::to_string(getpid()));
    uint32_t noise = 1;
    std::vector<std::vector<uint32_t>> pictures(32, std::vector<uint32_t>(15));
    for (std::vector<uint32_t> &pixels : pictures) {
        for (uint32_t &pixel : pixels)
            pixel = noise = noise * 1664525u + 1013904223u;
        // Pixels 0 to 6 come again as pixels 8 to 14, 32 bytes later. The changed lowest bit below
        // spoils the first of these 28 bytes, which leaves a repetition of 27.
        std::copy_n(pixels.begin(), 7, pixels.begin() + 8);
        pixels[8] ^= 1; // so that the repetition begins at its second byte
    }

    std::vector<std::string> files(pictures.size());
    // Memory from alloca is held until the function returns, so every pass calls writePng 64 KiB
    // further along the stack, 2 MiB in the end. The volatile write keeps the allocation from
    // being dropped as unused.
    for (int depth = 0; depth < 32; depth++) {
        *static_cast<volatile char *>(alloca(1 << 16)) = 0;
        for (size_t i = 0; i < pictures.size(); i++) {
            ASSERT_TRUE(writePng(path.c_str(), 15, 1, pictures[i].data()));
            std::ifstream file(path, std::ios::binary);
            const std::string bytes((std::istreambuf_iterator<char>(file)), {});
            // The first pass supplies the files that the later ones are compared with.
            if (depth == 0)
                files[i] = bytes;
            EXPECT_EQ(files[i], bytes) << i << " " << depth;
        }
    }
    std::filesystem::remove(path);
}

TEST(Png, TellsWhenItCannotWrite)
{
    // One call fails for its folder, the other for its width of 0; one pixel is enough for both.
    const uint32_t pixel = 0;
    EXPECT_FALSE(writePng("/nowhere/at/all.png", 1, 1, &pixel));
    EXPECT_FALSE(writePng("/tmp/never.png", 0, 1, &pixel));
}

} // namespace
