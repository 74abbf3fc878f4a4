/*
 * Tests how a file is matched to an image format, then runs the picture and PNG modules on real
 * files. Small fake formats register themselves on construction and leave on destruction, so the
 * tests of the registry control which candidates exist and in what order. The module tests go
 * through the public calls: create or open a file, handle the header, then the pixels, then close
 * or delete. Registry, environment and standard input belong to the whole process, so what a test
 * changes there can reach later ones.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <memory>

#include "core/picture/image.h"
#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "tests/built.h"
#include "tests/folder.h"

// A format recognized by the first byte of its files, or one without signature
class Format : public VN_ImageFileFormat
{
  public:
    // A byte of 0, the default, means that the format has no signature and can be found only by
    // name or extension.
    Format(const char *name, const char *extension, char byte = 0)
        : VN_ImageFileFormat(name, extension), signature(byte)
    {
    }
    int haveSignature() override { return signature != 0; }
    // The test files hold at most one byte, so asking for a zero at index 1023 also checks that
    // the caller passes 1024 bytes and clears those the file didn't fill.
    int checkSignature(uint8_t *header) override { return header[0] == signature && header[1023] == 0; }
    int writeEnabled() override { return 0; }

  private:
    // Unsigned like the header bytes: a plain char from 0x80 up may be negative and would then
    // never equal one.
    uint8_t signature;
};

TEST(ImageFormats, AreRegisteredOnceAndLeave)
{
    // Other formats may be registered already, so the counts and indexes below are relative to
    // this one.
    const int before = VN_ImageFileFormat::formatCounter;
    {
        // The names differ only in case, so the second format is turned away: its name stays null
        // and its extension "other" is never found.
        Format first("TIFF", "tif"), again("tiff", "other");
        first.addExtension("tiff");
        EXPECT_EQ(before + 1, VN_ImageFileFormat::formatCounter);
        EXPECT_EQ(nullptr, again.name);
        EXPECT_EQ(&first, VN_ImageFileFormat::findByName("Tiff"));
        EXPECT_EQ(&first, VN_ImageFileFormat::findByExtension("a.b/shot.TIF"));
        EXPECT_EQ(&first, VN_ImageFileFormat::findByExtension("shot.tiff"));
        EXPECT_EQ(nullptr, VN_ImageFileFormat::findByExtension("shot.other"));
        // Indexes start at 0 and a new format goes to the end, so the first one added has the old
        // count as its index.
        EXPECT_EQ(&first, VN_ImageFileFormat::findByIndex(before));
        EXPECT_EQ(nullptr, VN_ImageFileFormat::findByIndex(before + 1));
    }
    // Both formats are destroyed by now. The one turned away must not lower the count a second
    // time.
    EXPECT_EQ(before, VN_ImageFileFormat::formatCounter);
    EXPECT_EQ(nullptr, VN_ImageFileFormat::findByName("TIFF"));
}

// The modules are loaded once per process, by the first test that needs them.
class ImageFiles : public FolderTest
{
  protected:
    // The list starts with an empty entry and a folder that isn't expected to exist, and the
    // search must get past both to the built modules. It has to be set before the modules are
    // loaded.
    static void SetUpTestSuite() { setenv("VN_IMAGE_PATH", (":/nowhere:" + built("3D/dso/vnl")).c_str(), 1); }
};

TEST_F(ImageFiles, AreKnownByContentThenByNameOrExtension)
{
    Format a("a", "x"), b("b", "y"), marked("marked", "z", 'M');
    const struct {
        const char *file, *bytes, *format;
        VN_ImageFileFormat *expected;
    } cases[] = {
        {"1.x", "M", nullptr, &marked},                                  // content comes first
        {"2.x", "?", "b", &a},                                           // then the order of registration
        {"3.none", "?", "B", &b},       {"4.z", "?", "marked", nullptr}, // the file lacks the signature
        {"empty.x", "", "a", nullptr},  {"5", "?", nullptr, nullptr},
    };
    // In "2.x" the extension fits a and the given name fits b, and a wins because it was
    // registered first. "4.z" fits marked by both name and extension, yet its "?" isn't the
    // signature "M". An empty file has no format even if both fit.
    for (const auto &[file, bytes, format, expected] : cases)
        EXPECT_EQ(expected, VN_ImageFileFormat::whichFormat(write(file, bytes).c_str(), format)) << file;
    EXPECT_EQ(nullptr, VN_ImageFileFormat::whichFormat(path("missing.x").c_str(), "a"));

    EXPECT_EQ(nullptr, VN_ImageCreateFile(path("made.x").c_str(), "a")); // can't be written
    // Without a format, "-" has no extension to choose one by.
    EXPECT_EQ(nullptr, VN_ImageCreateFile("-", nullptr));
}

// --- the module for Lumacast's own pictures, loaded like any other

class PictureModule : public ImageFiles
{
  protected:
    // Saves a gradient. Its first row is the lowest.
    bool save(const char *name)
    {
        VN_ImageFile *file = VN_ImageCreateFile(name, nullptr);
        if (!file)
            return false;
        VN_ImageABGR image(5, 3);
        // Red holds the column and green the row, so a swapped or shifted pixel shows up when read
        // back.
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 5; ++x)
                image.setPixel(x, y, uint8_t(x), uint8_t(y), uint8_t{0}, uint8_t{7});
        file->setWidth(5);
        file->setHeight(3);
        file->setDescription("From Paint Tool.");
        // The value 5 must be refused and 2 accepted. The chain stops at the first failure, so no
        // pixels are written after a failed header.
        const bool isWritten = !file->setPhotoMetric(5) && file->setPhotoMetric(2) &&
                               file->setSamplesPerPixel(4) && file->writeHeader() && file->writeImage(&image);
        file->close();
        delete file;
        return isWritten;
    }
};

TEST_F(PictureModule, WritesAndReadsPictures)
{
    const std::string name = path("paint.PIC");
    ASSERT_EQ(1, save(name.c_str()));

    VN_PictureRGBA picture;
    ASSERT_EQ(1, VN_pictureReadRGBA(name.c_str(), &picture));
    // Index 14 is row 2, column 4 (2 * 5 + 4). From the top byte down the value is alpha 7, blue
    // 0, green 2, red 4.
    EXPECT_EQ(0x07000204u, picture.pixels[14]);
    free(picture.pixels);

    // With the extension gone and no format given, only the content can lead to the module.
    std::filesystem::rename(name, path("other.name"));
    VN_ImageFile *file = VN_ImageOpenFile(path("other.name").c_str(), nullptr);
    ASSERT_NE(nullptr, file);
    ASSERT_EQ(1, file->readHeader());
    EXPECT_EQ(5, file->width);
    EXPECT_EQ(2, file->photoMetric);
    EXPECT_STREQ("From Paint Tool.", file->description);
    VN_ImageABGR image(5, 3);
    EXPECT_EQ(1, file->readImage(&image));
    uint8_t red, green;
    image.getPixel(4, 2, &red, &green, nullptr, nullptr);
    EXPECT_EQ(4, red);
    EXPECT_EQ(2, green);
    file->close();
    delete file;
}

// On a full disk writing must fail. An existing picture is replaced only when the new one is complete.
TEST_F(PictureModule, TellsWhatItCouldntWrite)
{
    // The link's name ends in "pic", which selects the module, while each write to its target
    // fails for lack of space.
    std::filesystem::create_symlink("/dev/full", path("full.pic"));
    EXPECT_EQ(0, save(path("full.pic").c_str()));

    const std::string name = path("older.pic");
    ASSERT_EQ(1, save(name.c_str()));
    const std::string older = bytesOf(name);
    const std::unique_ptr<VN_ImageFile> file(VN_ImageCreateFile(name.c_str(), nullptr));
    file->setWidth(5);
    file->setHeight(3);
    ASSERT_TRUE(file->writeHeader());
    VN_ImageABGR image(5, 3);
    // Only one of three rows is written, so close() must drop the new picture and leave the old
    // bytes in place.
    EXPECT_TRUE(file->writeRow(&image, 2));
    file->close();
    EXPECT_EQ(older, bytesOf(name));
}

// The first bytes are read to find the format, and the module must still get all of them.
TEST_F(PictureModule, ReadsFromAPipe)
{
    const std::string name = path("piped.pic");
    ASSERT_EQ(1, save(name.c_str()));
    const std::string bytes = bytesOf(name);

    int ends[2];
    ASSERT_EQ(0, pipe(ends));
    // Nobody reads yet, so the whole picture must fit into the pipe's buffer or this would block.
    // Closing the writing end afterwards lets the reader see the end of the data.
    ASSERT_EQ(ssize_t(bytes.size()), ::write(ends[1], bytes.data(), bytes.size()));
    ::close(ends[1]);
    const int input = dup(STDIN_FILENO);
    dup2(ends[0], STDIN_FILENO);
    ::close(ends[0]);

    VN_ImageFile *file = VN_ImageOpenFile("-", nullptr);
    const int read = file && file->readHeader();
    VN_ImageABGR image(5, 3);
    // The result is kept and checked only after standard input is restored, as a failed ASSERT
    // here would leave the pipe in place for later tests.
    const int isComplete = read && file->readImage(&image);
    delete file;
    fflush(stdin); // discards what was buffered
    dup2(input, STDIN_FILENO);
    ::close(input);
    // Clears the end-of-file mark that reading the pipe may have left on stdin.
    rewind(stdin);

    EXPECT_EQ(1, isComplete);
}

// --- the module that reads PNG

TEST_F(ImageFiles, ReadPng)
{
    const std::string completeFile = path("logo.png");
    // Alpha is in the top byte and red in the lowest. Red must come back unchanged even where
    // alpha is 0x80 or 0, so colors may not be multiplied by alpha.
    const uint32_t pixels[] = {0xff000001, 0x80000002, 0x00000003, 0xff000004, 0xff000005, 0xff000006};
    ASSERT_TRUE(writePng(completeFile.c_str(), 3, 2, pixels));

    const std::unique_ptr<VN_ImageFile> file(VN_ImageOpenFile(completeFile.c_str(), nullptr));
    ASSERT_TRUE(file && file->readHeader());
    ASSERT_EQ(3, file->width);
    ASSERT_EQ(2, file->height);
    VN_ImageABGR image(3, 2);
    ASSERT_EQ(1, file->readImage(&image));
    for (int i = 0; i < 6; ++i) {
        uint8_t red, alpha;
        image.getPixel(i % 3, i / 3, &red, nullptr, nullptr, &alpha);
        EXPECT_EQ(pixels[i], uint32_t(alpha) << 24 | red) << i;
    }

    // A truncated file is refused.
    const std::string bytes = bytesOf(completeFile);
    // The closing chunk of a PNG takes 12 bytes, so cutting 30 also removes 18 bytes before it.
    // The header is still whole, and the failure shows only when the pixels are read.
    const std::unique_ptr<VN_ImageFile> half(
        VN_ImageOpenFile(write("half.png", bytes.substr(0, bytes.size() - 30)).c_str(), nullptr));
    ASSERT_TRUE(half && half->readHeader());
    EXPECT_EQ(0, half->readImage(&image));
}

// Without a gamma in the file, a 16-bit pixel must be as bright as an 8-bit one.
TEST_F(ImageFiles, ReadDeepPng)
{
    static constexpr char bytes[] =
        "\211\120\116\107\015\012\032\012\000\000\000\015\111\110\104\122\000\000\000\001\000\000"
        "\000\001\020\000\000\000\000\152\356\107\026\000\000\000\013\111\104\101\124\170\332\143"
        "\250\251\001\000\001\167\000\371\110\261\305\074\000\000\000\000\111\105\116\104\256\102"
        "\140\202";
    // The length is given because the bytes contain zeros, and the 1 taken off is the literal's
    // own terminator.
    const std::string name = write("deep.png", std::string(bytes, sizeof bytes - 1));
    const std::unique_ptr<VN_ImageFile> file(VN_ImageOpenFile(name.c_str(), nullptr));
    ASSERT_TRUE(file && file->readHeader());
    VN_ImageABGR image(1, 1);
    ASSERT_EQ(1, file->readImage(&image));
    uint8_t red;
    image.getPixel(0, 0, &red, nullptr, nullptr, nullptr);
    EXPECT_EQ(0x7C, red);
}

// An interlaced file: each pixel is 10 brighter than the one before.
TEST_F(ImageFiles, ReadDeepPngsThatComeInPasses)
{
    static constexpr char bytes[] =
        "\211\120\116\107\015\012\032\012\000\000\000\015\111\110\104\122\000\000\000\005\000\000"
        "\000\005\020\000\000\000\001\217\223\225\354\000\000\000\110\111\104\101\124\030\323\001"
        "\075\000\302\377\000\000\000\000\050\050\000\310\310\360\360\000\024\024\000\334\334\000"
        "\144\144\170\170\214\214\000\012\012\036\036\000\156\156\202\202\000\322\322\346\346\000"
        "\062\062\074\074\106\106\120\120\132\132\000\226\226\240\240\252\252\264\264\276\276\161"
        "\227\027\161\210\150\370\220\000\000\000\000\111\105\116\104\256\102\140\202";
    const std::string name = write("passes.png", std::string(bytes, sizeof bytes - 1));
    const std::unique_ptr<VN_ImageFile> file(VN_ImageOpenFile(name.c_str(), nullptr));
    ASSERT_TRUE(file && file->readHeader());
    VN_ImageABGR image(5, 5);
    ASSERT_EQ(1, file->readImage(&image));
    for (int i = 0; i < 25; ++i) {
        uint8_t red, green, alpha;
        // The file's rows run from the top down while row 0 of the image is the lowest. For i = 7
        // this reads column 2 of row 3 and expects 70. All 25 values differ, so a pixel put in the
        // wrong place by a pass is noticed.
        image.getPixel(i % 5, 4 - i / 5, &red, &green, nullptr, &alpha);
        EXPECT_EQ(10 * i, red) << i;
        EXPECT_EQ(10 * i, green) << i;
        EXPECT_EQ(255, alpha) << i;
    }
}
