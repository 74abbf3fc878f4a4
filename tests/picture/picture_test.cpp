/*
 * Checks the picture file format byte by byte, in both directions. Expected files are put together
 * from head, which gives the first 104 bytes, and text, which adds packets and pixel data; the
 * fixture writes such bytes to a file and reads them into its one picture. Other tests send random
 * planes through a file, cut or damage files, and use standard streams in place of names. The last
 * one checks which file a name leads to. As the picture is shared by all reads of a test, loops
 * dispose of it before the next successful read.
 */
#include "core/picture/picture.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <random>
#include <string>
#include <vector>

#include "tests/folder.h"

using Bytes = std::vector<uint8_t>;

// Taking numbers instead of a string literal keeps zero bytes, which would end a literal.
static std::string text(std::initializer_list<int> bytes)
{
    return {bytes.begin(), bytes.end()};
}

// Returns a file's bytes up to its packets. Size and ratio are in file order.
static std::string head(std::initializer_list<int> size = {0, 2, 0, 1}, const char *id = "PICT")
{
    std::string bytes = text({0x53, 0x80, 0xF6, 0x34, 0x40, 0x6C, 0xCC, 0xCD}) + "No comment...";
    // Pads the comment with zeros to 80 bytes after the 8 bytes of magic number and version. The
    // id then lies at 88, the size at 92, the ratio at 96 and the fields at 100, all with the high
    // byte first.
    bytes.resize(88);
    return bytes + id + text(size) + text({0x3F, 0x80, 0, 0, 0, 3, 0, 0x43});
}

class Picture : public FolderTest
{
  protected:
    // Also runs after tests that read nothing or have already disposed of the picture.
    ~Picture() override { VN_pictureDispose(&picture); }

    int read(const std::string &bytes) { return VN_pictureRead(write("made.pic", bytes).c_str(), &picture); }

    Bytes plane(const uint8_t *pixels) const
    {
        return pixels ? Bytes(pixels, pixels + picture.width * picture.height) : Bytes{};
    }

    VN_Picture picture{};
};

TEST_F(Picture, IsWrittenByteForByte)
{
    uint8_t red[] = {10, 10}, green[] = {20, 20}, blue[] = {30, 30}, alpha[] = {1, 2};
    VN_Picture two = {2, 1, 1, VN_FIELD_BOTH, VN_PICTURE_COMPLETE, red, green, blue, nullptr};

    std::string expected = head();
    // The writer ends the header with 0, where head has 0x43, although the picture is marked
    // complete.
    expected[103] = 0;
    ASSERT_EQ(1, VN_pictureWrite(path("plain").c_str(), &two, /*comment=*/nullptr));
    // The packet means: no other follows, 8 bits, packed, and channels 0xE0 for red, green and
    // blue. Then 0x81 repeats one pixel twice, with its three values side by side.
    EXPECT_EQ(expected + text({0, 8, 2, 0xE0, 0x81, 10, 20, 30}), bytesOf(path("plain.pic")));

    two.alpha = alpha;
    // Alpha gets a packet of its own, announced by the 1 in front of the first. Its data follow
    // the colours of the row: 1 means two single values. A suffix that is already there isn't
    // added again.
    ASSERT_EQ(1, VN_pictureWrite(path("alpha.pic").c_str(), &two, /*comment=*/nullptr));
    EXPECT_EQ(expected + text({1, 8, 2, 0xE0, 0, 8, 2, 0x10, 0x81, 10, 20, 30, 1, 1, 2}),
              bytesOf(path("alpha.pic")));
}

// A row given by its runs {value, length}; value -1 stands for pixels that all differ from their neighbours.
struct Row {
    std::vector<std::pair<int, int>> pixels;
    std::vector<int> chunks; // first bytes of the row in the file, without long lists of values
    size_t size;
};

// A first byte n below 128 precedes n + 1 single pixels, and 129 to 254 repeat one pixel n - 127
// times. From 128 equal pixels on, 128 is followed by a count of two bytes. 70000 needs two such
// runs, 65535 and 17 x 256 + 113 = 4465.
static const Row rows[] = {
    {{{7, 1}}, {0, 7}, 2},
    {{{7, 2}, {8, 1}}, {129, 7, 0, 8}, 4},
    {{{1, 1}, {2, 1}, {3, 2}}, {1, 1, 2, 129, 3}, 5},
    {{{7, 127}}, {254, 7}, 2},
    {{{7, 128}}, {128, 0, 128, 7}, 4},
    {{{7, 70000}}, {128, 255, 255, 7, 128, 17, 113, 7}, 8},
    {{{-1, 128}}, {127}, 129},
    {{{-1, 129}}, {127}, 131},
    // The 128th pixel belongs to the full chunk, though an equal one follows.
    {{{-1, 127}, {200, 2}}, {127}, 131},
    {{{-1, 126}, {200, 2}}, {125}, 129},
};

TEST(PictureRow, HasTheChunksOfTheFormatAndComesBack)
{
    for (const Row &row : rows) {
        Bytes pixels;
        for (auto [value, length] : row.pixels)
            for (int i = 0; i < length; ++i)
                pixels.push_back(uint8_t(value < 0 ? i : value));
        SCOPED_TRACE(pixels.size());

        FILE *file = tmpfile();
        const int width = int(pixels.size());
        ASSERT_EQ(1, VN_channelWriteMixed(file, width, 1, pixels.data(), nullptr, nullptr, nullptr));
        EXPECT_EQ(row.size, size_t(ftell(file)));
        // Besides going back to the start, this is needed between writing and reading the same
        // stream.
        rewind(file);
        for (int byte : row.chunks)
            EXPECT_EQ(byte, getc(file));
        rewind(file);

        Bytes back(width);
        EXPECT_EQ(1, VN_channelRead1mixed(file, width, back.data()));
        EXPECT_EQ(pixels, back);
        fclose(file);
    }
}

// All lengths of runs and chunks occur, in one to four channels.
TEST_F(Picture, ComesBackAsItWas)
{
    const int width = 3000, height = 40;
    std::mt19937 random(1);
    Bytes planes[4];
    // The chance of repeating the last value grows by 2.5 % per row, from 0 to 97.5 %, so upper
    // rows give short chunks and lower ones long runs. i > 0 keeps back() away from an empty
    // plane.
    for (Bytes &plane : planes)
        for (int i = 0; i < width * height; ++i)
            plane.push_back(i > 0 && random() % 1000 < 25u * (i / width) ? plane.back() : random() % 3);
    VN_Picture made = {width,           height, 0.5f, 2, 0, planes[0].data(), nullptr, planes[2].data(),
                       planes[3].data()};

    ASSERT_EQ(1, VN_pictureWrite(path("made").c_str(), &made, /*comment=*/nullptr));
    ASSERT_EQ(1, VN_pictureRead(path("made").c_str(), &picture));
    EXPECT_EQ(planes[0], plane(picture.red));
    EXPECT_EQ(Bytes(width * height, 0), plane(picture.green)); // this plane was missing
    EXPECT_EQ(planes[2], plane(picture.blue));
    EXPECT_EQ(planes[3], plane(picture.alpha));
    EXPECT_EQ(0.5f, picture.ratio);
    EXPECT_EQ(VN_FIELD_EVEN, picture.fields);
}

// Packets in any order, unpacked ones, sample types that are read as bytes, and an icon at the end
TEST_F(Picture, OfOtherProgramsIsRead)
{
    // The first packet has red and alpha (0x90), the second, unpacked one green and blue (0x60),
    // and a row of one is followed by the same row of the other. So 128 0 3 1 2 sets three pixels
    // to red 1 and alpha 2, and 3 4 5 6 7 8 are pairs of green and blue.
    ASSERT_EQ(1, read(head({0, 3, 0, 2}) + text({9, 8, 2, 0x90, 0, 16, 0x10, 0x60}) +
                      text({128, 0, 3, 1, 2, /**/ 3, 4,      5, 6, 7, 8, /**/ 2,
                            1,   2, 3, 4, 5, 6,      /**/ 1, 1, 1, 1, 1, 1}) +
                      "iconICON"));
    EXPECT_EQ((Bytes{1, 1, 1, 1, 3, 5}), plane(picture.red));
    EXPECT_EQ((Bytes{3, 5, 7, 1, 1, 1}), plane(picture.green));
    EXPECT_EQ((Bytes{4, 6, 8, 1, 1, 1}), plane(picture.blue));
    EXPECT_EQ((Bytes{2, 2, 2, 2, 4, 6}), plane(picture.alpha));
    EXPECT_EQ(VN_PICTURE_COMPLETE, picture.renderMark);
}

TEST_F(Picture, WithoutPixelRatioGetsOneFromItsSize)
{
    for (auto [width, ratio] : {std::pair{720, 1.0f}, {320, 0.0f}}) {
        // The width is split into two bytes, 720 = 2 x 256 + 208, and the height is 486. No pixels
        // follow, which isn't an error.
        std::string bytes = head({width >> 8, width & 255, 1, 0xE6}) + text({0, 8, 2, 0xE0});
        bytes.replace(96, 4, 4, '\0');
        ASSERT_EQ(1, read(bytes));
        EXPECT_EQ(ratio, picture.ratio);
        VN_pictureDispose(&picture);
    }
}

// What was read up to there is kept, all else is 0. The chunk of the last row would write beyond the row.
TEST_F(Picture, EndsWhereItsDataEnd)
{
    const std::string start = head({0, 2, 0, 3}) + text({0, 8, 2, 0x80});
    // The pictures have three rows of two red pixels. The first file ends after one row; in the
    // second the 2 announces three pixels, so neither 7 nor the 8 of the next row is taken; the
    // third ends within a count.
    for (const std::string &rest :
         {text({1, 5, 6}), text({1, 5, 6, 2, 7, 7, 7, 1, 8, 8}), text({1, 5, 6, 128, 0})}) {
        ASSERT_EQ(1, read(start + rest));
        EXPECT_EQ((Bytes{5, 6, 0, 0, 0, 0}), plane(picture.red));
        VN_pictureDispose(&picture);
    }
}

TEST_F(Picture, TellsWhyAFileIsRefused)
{
    // The 1 promises another packet. Without it the file is refused, unlike one that lacks only
    // pixels.
    const std::string content = head() + text({1, 8, 2, 0xE0});
    std::string otherMagic = content;
    otherMagic[3] = 0x35;
    const std::string name = path("made.pic");

    const struct {
        std::string bytes, message;
    } files[] = {
        {content.substr(0, 87), "Cannot read input file " + name + "\n"},
        {otherMagic, "The file " + name + " is not a Lumacast file.\n"},
        {head({0, 2, 0, 1}, "PICK"), "File " + name + " is not a Lumacast Picture file.\n"},
        {head({0, 2, 0x80, 0}), "Picture " + name + " has invalid size 2 x 32768\n"},
        {head({0, 0, 0, 1}), "Picture " + name + " has invalid size 0 x 1\n"},
        {content, "Cannot read input file " + name + "\n"}, // the next packet is missing
        {content + text({0, 8, 2, 0x80}), "Cannot read input file " + name + "\n"}, // red twice
        {content + text({0, 8, 2, 0x00}), "Cannot read input file " + name + "\n"}, // no channel
    };
    for (const auto &[bytes, message] : files) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, read(bytes));
        EXPECT_EQ(message + "\n", testing::internal::GetCapturedStderr());
        // After a refusal no plane is left behind, so the next file can be read without disposing
        // of anything.
        EXPECT_EQ(nullptr, picture.red);
    }
}

TEST_F(Picture, TellsThatTheDiskIsFull)
{
    Bytes plane(100 * 100);
    VN_Picture made = {100, 100, 1, VN_FIELD_BOTH, 0, plane.data(), plane.data(), plane.data(), nullptr};
    // Every write to /dev/full fails for lack of space. 100 equal pixels pack into 4 bytes, so the
    // file would have only 508 bytes, and with the usual buffering the error appears as late as
    // the final flush.
    ASSERT_EQ(0, symlink("/dev/full", path("full.pic").c_str()));

    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_pictureWrite(path("full").c_str(), &made, /*comment=*/nullptr));
    EXPECT_EQ("Cannot finish writing full.pic: No space left on device\n\n",
              testing::internal::GetCapturedStderr());
}

TEST_F(Picture, GoesThroughStandardStreams)
{
    Bytes red = {1, 1, 1, 2}, green = {3, 4, 5, 6}, blue = {7, 7, 7, 7};
    VN_Picture made = {2, 2, 1, VN_FIELD_BOTH, 0, red.data(), green.data(), blue.data(), nullptr};

    // Test output still in the buffer would otherwise end up in the picture.
    fflush(stdout);
    const int output = dup(STDOUT_FILENO), input = dup(STDIN_FILENO);
    FILE *file = fopen(path("stream").c_str(), "wb+");
    dup2(fileno(file), STDOUT_FILENO);
    const int written = VN_pictureWrite("-", &made, /*comment=*/nullptr);
    dup2(output, STDOUT_FILENO);

    // Duplicated descriptors share one position, so going back here also lets standard input start
    // at the first byte.
    rewind(file);
    dup2(fileno(file), STDIN_FILENO);
    const int isRead = VN_pictureRead("-", &picture);
    dup2(input, STDIN_FILENO);
    fclose(file);
    close(output);
    close(input);

    // Checked only now, because a failed ASSERT leaves the test at once and would have left the
    // streams redirected.
    ASSERT_EQ(1, written);
    ASSERT_EQ(1, isRead);
    EXPECT_EQ(green, plane(picture.green));
    // A stream gets one unpacked packet per channel, and a row holds all its red values, then
    // green, then blue.
    EXPECT_EQ(head({0, 2, 0, 2}).substr(0, 103) + text({0, 1, 8, 0, 0x80, 1, 8, 0, 0x40, 0, 8, 0, 0x20}) +
                  text({1, 1, 3, 4, 7, 7, 1, 2, 5, 6, 7, 7}),
              bytesOf(path("stream")));
}

TEST_F(Picture, FilesAreFoundWithAndWithoutTheirSuffix)
{
    write("both", "");
    write("both.pic", "");
    write("bare", "");
    write("film.0007.pic", "");
    // The order matters: bare must be read before bare.pic is written, and new.pic exists only
    // through the case before it. The suffix is preferred when reading, and a frame number also
    // finds its form with four digits.
    const struct {
        const char *name, *mode, *opened;
    } cases[] = {
        {"both", "rb", "both.pic"},        {"bare", "rb", "bare"},
        {"bare", "wb", "bare.pic"},        {"new", "wb", "new.pic"},
        {"new.pic", "rb", "new.pic"},      {"shot.12", "wb", "shot.12.pic"},
        {"film.7", "rb", "film.0007.pic"}, {"film.7.pic", "rb", "film.0007.pic"},
        {"film.7", "wb", "film.7.pic"},
    };
    for (const auto &[name, mode, opened] : cases) {
        char *directory, *base;
        FILE *file = VN_vantOpen(path(name).c_str(), ".pic", mode, &directory, &base, /*report=*/1);
        ASSERT_NE(nullptr, file) << name;
        EXPECT_STREQ(opened, base);
        EXPECT_EQ(folder, directory);
        fclose(file);
        // Both name parts are allocated for the caller, who frees them.
        free(directory);
        free(base);
    }

    char *base;
    testing::internal::CaptureStderr();
    EXPECT_EQ(nullptr,
              VN_vantOpen(path("none").c_str(), ".pic", "rb", /*directory=*/nullptr, &base, /*report=*/1));
    EXPECT_EQ(path("none") + ": No such file or directory\n", testing::internal::GetCapturedStderr());
    // A failed call sets the name to null, so there is nothing to free.
    EXPECT_EQ(nullptr, base);
}
