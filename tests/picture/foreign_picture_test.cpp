/*
 * Writes pictures in foreign file formats, reads them back and compares the planes, then checks
 * single formats against bytes put together by hand. The table of formats gives writers and
 * readers one signature, so that round trips, packets and damage can be tested in loops. Owned
 * carries the pixels in and out and frees its planes. Rounds within a test share one folder: where
 * file() looks up what was written, clear() has to empty the folder before the next format.
 */
#include <string.h>
#include <sys/stat.h>
#include <tiffio.h>

#include <algorithm>
#include <functional>
#include <random>
#include <utility>

#include "core/picture/foreign_picture.h"
#include "core/picture/picture.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "tests/folder.h"
#include "tests/heard.h"

namespace
{
// A picture that frees its planes
struct Owned : VN_Picture {
    // All planes start as null, so the destructor also works for a picture that no reader has
    // filled.
    Owned() : VN_Picture{} {}
    Owned(int columns, int rows, bool hasAlpha)
        : VN_Picture{int16_t(columns), int16_t(rows), 1, VN_FIELD_BOTH, 0, {}, {}, {}, {}}
    {
        // The loop goes over the addresses of the members, because it has to set them and to
        // recognise alpha. calloc makes the planes black; without hasAlpha, alpha stays null,
        // which means that the picture has none.
        for (uint8_t **plane : {&red, &green, &blue, &alpha})
            if (plane != &alpha || hasAlpha)
                *plane = static_cast<uint8_t *>(calloc(columns, rows));
    }
    // A copy would share the planes, and both destructors would free them.
    Owned(const Owned &) = delete;
    ~Owned() { VN_pictureDispose(this); }

    // Returns the bytes as a string, so that whole planes can be compared at once. A missing plane
    // gives an empty string and thus differs from a plane of zeros.
    std::string plane(const uint8_t *from) const
    {
        return from ? std::string(reinterpret_cast<const char *>(from), size_t(width) * height) : "";
    }
    std::string colours() const { return plane(red) + plane(green) + plane(blue); }
};

// Paints runs of all lengths between single pixels, so that packets end everywhere.
void paint(Owned &picture)
{
    // A fixed seed paints the same picture in every run.
    std::minstd_rand random(7);
    for (uint8_t *plane : {picture.red, picture.green, picture.blue, picture.alpha})
        for (int64_t at = 0, end = int64_t{picture.width} * picture.height; plane && at < end;) {
            // Two of three runs have 1 to 4 pixels, the others up to 399, cut off at the end of
            // the plane. They also cross the ends of rows, where packers have to stop. A length of
            // 0 paints nothing and the loop draws again.
            const int64_t length =
                std::min<int64_t>(random() % 3 ? random() % 4 + 1 : random() % 400, end - at);
            memset(plane + at, int(random() % 3 * 90), length);
            at += length;
        }
}

struct Format {
    const char *name;
    bool alpha; // alpha is kept
    // Both return 1 for success. Functions with other results or more parameters are wrapped in
    // the table below: VN_pictureReadTiff returns 0 for success, so its result is compared with 0.
    std::function<int(const char *, VN_Picture *)> write, read;
};

const Format formats[] = {
    {"alias", false, VN_pictureWriteAlias, VN_pictureReadAlias},
    {"artisan", true, VN_pictureWriteArtisan, VN_pictureReadArtisan},
    {"aurora", true, VN_pictureWriteAurora, VN_pictureReadAurora},
    {"everest", false, VN_pictureWriteEverest, VN_pictureReadEverest},
    {"sgi", true, VN_pictureWriteSgi, VN_pictureReadSgi},
    {"targa packed", true,
     [](auto name, auto picture) { return VN_pictureWriteTarga(name, picture, /*uncompressed=*/0); },
     [](auto name, auto picture) {
         return VN_pictureReadTarga(name, picture, /*describe=*/0, /*opaque=*/0, /*ratio=*/1);
     }},
    {"targa plain", true,
     [](auto name, auto picture) { return VN_pictureWriteTarga(name, picture, /*uncompressed=*/1); },
     [](auto name, auto picture) {
         return VN_pictureReadTarga(name, picture, /*describe=*/0, /*opaque=*/0, /*ratio=*/1);
     }},
    {"tiff together", false,
     [](auto name, auto picture) {
         return VN_pictureWriteTiff(name, picture, VN_NO_MAC_BINARY, VN_TIFF_INTERLEAVED, /*uncompressed=*/0);
     },
     [](auto name, auto picture) { return VN_pictureReadTiff(name, picture, VN_NO_MAC_BINARY) == 0; }},
    {"tiff of a Macintosh", false,
     [](auto name, auto picture) {
         return VN_pictureWriteTiff(name, picture, VN_MAC_BINARY, VN_TIFF_PLANE_AFTER_PLANE,
                                    /*uncompressed=*/0);
     },
     [](auto name, auto picture) { return VN_pictureReadTiff(name, picture, VN_MAC_BINARY) == 0; }},
    {"pict", true,
     [](auto name, auto picture) { return VN_pictureWritePict(name, picture, VN_NO_MAC_BINARY); },
     [](auto name, auto picture) { return VN_pictureReadPict(name, picture, VN_NO_MAC_BINARY); }},
    {"pict of a Macintosh", true,
     [](auto name, auto picture) { return VN_pictureWritePict(name, picture, VN_MAC_BINARY); },
     [](auto name, auto picture) { return VN_pictureReadPict(name, picture, VN_MAC_BINARY); }},
    {"vertigo", true, VN_pictureWriteVertigo,
     [](auto name, auto picture) { return VN_pictureReadVertigo(name, picture, /*window=*/0); }},
    {"rla", true,
     [](auto name, auto picture) {
         return VN_pictureWriteWavefront(name, picture, /*crop=*/0, VN_WAVEFRONT_RLA);
     },
     [](auto name, auto picture) {
         return VN_pictureReadWavefront(name, picture, /*window=*/0, VN_WAVEFRONT_RLA) == 1;
     }},
    {"rlb", true,
     [](auto name, auto picture) {
         return VN_pictureWriteWavefront(name, picture, /*crop=*/0, VN_WAVEFRONT_RLB);
     },
     [](auto name, auto picture) {
         return VN_pictureReadWavefront(name, picture, /*window=*/0, VN_WAVEFRONT_RLB) == 1;
     }},
};

class ForeignPictures : public FolderTest
{
  protected:
    // Returns the only file in the folder.
    std::string file() const { return std::filesystem::directory_iterator(folder)->path(); }
    // Most writers add their own suffix, so the next file would not replace the last one and
    // file() could return either.
    void clear() const
    {
        for (const auto &entry : std::filesystem::directory_iterator(folder))
            std::filesystem::remove(entry);
    }
};
} // namespace

TEST_F(ForeignPictures, ReadBackAsTheyWereWritten)
{
    for (const Format &format : formats)
        for (const bool alpha : {false, true})
            for (const int width : {1, 5, 131, 700}) {
                // Of the widths, 1 and 5 fit into one packet, 131 is just more than the 128 pixels
                // a Targa packet can hold, and 700 is more than one byte can count.
                Owned picture(width, 9, alpha), back;
                paint(picture);
                const std::string what =
                    format.name + std::string(alpha ? " with alpha " : " ") + std::to_string(width);
                ASSERT_EQ(1, format.write(path("picture").c_str(), &picture)) << what;
                ASSERT_EQ(1, format.read(path("picture").c_str(), &back)) << what;
                ASSERT_EQ(picture.colours(), back.colours()) << what;
                EXPECT_EQ(VN_FIELD_BOTH, back.fields) << what;
                // Formats that drop alpha must still accept a picture that has it. Without alpha
                // in the original there is nothing to compare, as a reader may supply a plane of
                // its own.
                if (format.alpha && alpha) {
                    EXPECT_EQ(picture.plane(picture.alpha), back.plane(back.alpha)) << what;
                }
                clear();
            }
}

// Single bytes and pairs in turns grow when they are packed, so that a row's length no longer fits into one byte.
TEST_F(ForeignPictures, PictKeepsRowsThatPackBadly)
{
    for (int width = 40; width <= 64; ++width)
        for (const bool alpha : {false, true}) {
            Owned picture(width, 3, alpha), back;
            int index = 0;
            // The bytes run 0, 101, 101, 6, 103, 103 and so on. If each single byte and each pair
            // gets a packet of two bytes, three bytes become four: a row of 48 pixels with four
            // planes has 192 bytes and takes 256 when packed.
            for (uint8_t *plane : {picture.alpha, picture.red, picture.green, picture.blue})
                for (int i = 0; plane && i < 3 * width; ++i, ++index)
                    plane[i] = uint8_t(index % 3 == 0 ? 2 * index : 101 + index / 3 * 2);
            ASSERT_EQ(1, VN_pictureWritePict(path("picture").c_str(), &picture, VN_NO_MAC_BINARY));
            ASSERT_EQ(1, VN_pictureReadPict(path("picture").c_str(), &back, VN_NO_MAC_BINARY));
            EXPECT_EQ(picture.colours(), back.colours()) << width << (alpha ? " with alpha" : "");
            clear();
        }
}

// The same picture, written by tools that are in common use
TEST_F(ForeignPictures, OfOtherToolsHaveTheirPixels)
{
    // One letter for each pixel: red, green, blue, yellow, white and k for black. The strings are
    // the rows from the top.
    const char *const rows[] = {"rrrrrrrrgg", "bbggggwwkk", "kkyybbrrrr"};
    int count = 0;
    // The path is relative, so the test has to be started in the folder that contains tests.
    for (const auto &entry : std::filesystem::directory_iterator("tests/picture/foreign")) {
        const std::string name = entry.path(), suffix = entry.path().extension();
        Owned picture;
        ASSERT_TRUE(suffix == ".tif"   ? VN_pictureReadTiff(name.c_str(), &picture, VN_NO_MAC_BINARY) == 0
                    : suffix == ".sgi" ? VN_pictureReadSgi(name.c_str(), &picture)
                    : suffix == ".tga" ? VN_pictureReadTarga(name.c_str(), &picture, /*describe=*/0,
                                                             /*opaque=*/0, /*ratio=*/1)
                                       : VN_pictureReadPict(name.c_str(), &picture, VN_NO_MAC_BINARY))
            << name;
        ASSERT_EQ(10, picture.width) << name;
        ASSERT_EQ(3, picture.height) << name;
        for (int i = 0; i < 30; ++i) {
            const char colour = rows[i / 10][i % 10];
            // Each channel is full for the letters whose colour contains it; yellow, for instance,
            // is red and green.
            EXPECT_EQ(strchr("ryw", colour) ? 255 : 0, picture.red[i]) << name << i;
            EXPECT_EQ(strchr("gyw", colour) ? 255 : 0, picture.green[i]) << name << i;
            EXPECT_EQ(strchr("bw", colour) ? 255 : 0, picture.blue[i]) << name << i;
        }
        ++count;
    }
    // The loop would pass without checking anything if the folder were empty. The number has to
    // change when a file is added.
    EXPECT_EQ(12, count);
}

namespace
{
// The numbers go into the tags of the file as they are: kind is one of the PHOTOMETRIC values,
// orientation runs from 1 to 8 and perPixel counts the samples, alpha included.
struct TiffKind {
    int bits, perPixel, kind, orientation;
    bool isTiled = false;
};

// Writes the samples row by row, as they are given.
void writeTiff(const std::string &path, const TiffKind &kind, int width, const std::string &samples)
{
    TIFF *const tiff = TIFFOpen(path.c_str(), "wb"); // big-endian, as 12-bit samples always are
    // Rows are filled up to whole bytes: two pixels of three 1-bit samples are 6 bits and take one
    // byte. The height follows from the number of bytes, so samples must consist of whole rows.
    const int rowBytes = (width * kind.perPixel * kind.bits + 7) / 8;
    const auto height = uint32_t(samples.size()) / uint32_t(rowBytes);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, uint32_t(width));
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
    for (const auto &[which, value] : {std::pair{TIFFTAG_BITSPERSAMPLE, kind.bits},
                                       {TIFFTAG_SAMPLESPERPIXEL, kind.perPixel},
                                       {TIFFTAG_PHOTOMETRIC, kind.kind},
                                       {TIFFTAG_ORIENTATION, kind.orientation},
                                       {TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG}})
        TIFFSetField(tiff, uint32_t(which), value);
    // RGB explains only three samples, so the fourth has to be declared as alpha.
    if (kind.perPixel == 4) {
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
    if (kind.kind == PHOTOMETRIC_PALETTE) { // from blue to red
        // Red rises from 0 to 65535 over the entries while blue falls and green stays 0. With 16
        // bits, entry 0x1234 has red 0x1234 and blue 0xEDCB.
        std::vector<uint16_t> up(size_t{1} << kind.bits), down(up.size()), none(up.size());
        for (size_t i = 0; i < up.size(); ++i)
            down[up.size() - 1 - i] = up[i] = uint16_t(i * 65535 / (up.size() - 1));
        TIFFSetField(tiff, TIFFTAG_COLORMAP, up.data(), none.data(), down.data());
    }
    // libtiff takes a buffer that it may change, for example to swap bytes, so it gets a copy.
    std::string rows = samples;
    if (kind.isTiled) {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, 16);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, 16);
        // This depends on the tile width set above. Sixteen pixels always fill whole bytes, even
        // with 1 or 12 bits a sample, so tiles can be cut out of a row by bytes.
        const auto tileBytes = size_t(TIFFTileRowSize(tiff));
        for (uint32_t top = 0; top < height; top += 16)
            for (uint32_t left = 0; left < uint32_t(width); left += 16) {
                // Tiles are written in full size; zeros fill what lies beyond the right and lower
                // edges.
                std::string tile(size_t(TIFFTileSize(tiff)), 0);
                // The last tile of a row gets only what is left. With 37 pixels of three 12-bit
                // samples a row has 167 bytes and a tile row 72, so the third tile starts at 144
                // and takes 23.
                const size_t from = left / 16 * tileBytes,
                             count = std::min(tileBytes, size_t(rowBytes) - from);
                for (uint32_t y = top; y < std::min(top + 16, height); ++y)
                    rows.copy(&tile[(y - top) * tileBytes], count, y * size_t(rowBytes) + from);
                TIFFWriteTile(tiff, tile.data(), left, top, 0, 0);
            }
    } else {
        for (uint32_t y = 0; y < height; ++y)
            TIFFWriteScanline(tiff, &rows[y * size_t(rowBytes)], y, 0);
    }
    TIFFClose(tiff);
}
} // namespace

TEST_F(ForeignPictures, StandUprightHoweverATiffLies)
{
    // The case at index i is stored with orientation i + 1, and each must come out as abc above
    // def. The first four are mirrored or turned by half; in the last four rows and columns are
    // exchanged, so they are stored 2 wide and 3 high. The second, for example, holds cba and fed,
    // mirrored from left to right.
    const struct {
        int width;
        const char *samples;
    } cases[] = {{3, "abcdef"}, {3, "cbafed"}, {3, "fedcba"}, {3, "defabc"},
                 {2, "adbecf"}, {2, "cfbead"}, {2, "fcebda"}, {2, "daebfc"}};
    for (int i = 0; i < 8; ++i) {
        writeTiff(path("lying.tif"), {8, 1, PHOTOMETRIC_MINISBLACK, i + 1}, cases[i].width, cases[i].samples);
        Owned picture;
        ASSERT_EQ(0, VN_pictureReadTiff(path("lying.tif").c_str(), &picture, VN_NO_MAC_BINARY));
        EXPECT_EQ(3, picture.width) << "orientation " << i + 1;
        EXPECT_EQ("abcdef", picture.plane(picture.red)) << "orientation " << i + 1;
        EXPECT_EQ("abcdef", picture.plane(picture.blue)) << "orientation " << i + 1;
    }
}

TEST_F(ForeignPictures, ReadTiffSamplesOfAllSizes)
{
    // Two samples share three bytes: 000 FFF 800 for the first pixel, then FFF 000 000.
    const std::string deep = {'\x00', '\x0F', '\xFF', '\x80', '\x0F', '\xFF', '\x00', '\x00', '\x00'};
    // These are in the byte order of the machine; libtiff turns them into that of the file.
    const uint32_t words[] = {0, 0xFFFFFFFF, 0x80000000, 0xFFFFFFFF, 0, 0};
    const std::string wide(reinterpret_cast<const char *>(words), sizeof words);
    const struct {
        int bits;
        std::string samples;
        // The middle value is scaled to 255 and cut off: 8 of 15 gives 136, or 0x88, and 0x800 of
        // 0xFFF gives 127.5, so 0x7F. A single bit has no middle, hence 0.
        char blue; // of the first pixel
    } cases[] = {{1, "\x50", 0}, {4, {"\x0F\x8F\0", 3}, '\x88'}, {12, deep, '\x7F'}, {32, wide, '\x7F'}};
    for (const bool isTiled : {false, true})
        for (const auto &[bits, samples, blue] : cases) {
            SCOPED_TRACE(std::to_string(bits) + (isTiled ? " bits in tiles" : " bits"));
            writeTiff(path("deep.tif"), {bits, 3, PHOTOMETRIC_RGB, 1, isTiled}, 2, samples);
            Owned picture;
            ASSERT_EQ(0, VN_pictureReadTiff(path("deep.tif").c_str(), &picture, VN_NO_MAC_BINARY));
            EXPECT_EQ(std::string("\0\xFF", 2), picture.plane(picture.red));
            EXPECT_EQ(std::string("\xFF\0", 2), picture.plane(picture.green));
            EXPECT_EQ((std::string{blue, '\0'}), picture.plane(picture.blue));
        }

    const uint16_t numbers[] = {0x1234, 0xFF00}; // more entries than a byte can address
    writeTiff(path("colours.tif"), {16, 1, PHOTOMETRIC_PALETTE, 1}, 2,
              std::string(reinterpret_cast<const char *>(numbers), sizeof numbers));
    Owned picture;
    ASSERT_EQ(0, VN_pictureReadTiff(path("colours.tif").c_str(), &picture, VN_NO_MAC_BINARY));
    // Each channel keeps the upper byte of its palette entry: 0x1234 gives red 0x12 and blue 0xED,
    // 0xFF00 gives red 0xFF and blue 0.
    EXPECT_EQ("\x12\xFF", picture.plane(picture.red));
    EXPECT_EQ(std::string("\0\0", 2), picture.plane(picture.green));
    EXPECT_EQ(std::string("\xED\0", 2), picture.plane(picture.blue));
}

TEST_F(ForeignPictures, AreTheSameInTiles)
{
    std::minstd_rand random(3);
    for (const int bits : {4, 8, 12}) {
        SCOPED_TRACE(bits);
        // 37 x 21 pixels need three by two tiles, with incomplete ones at the right and at the
        // bottom. The division comes first, so the 21 rows are each rounded up to whole bytes.
        std::string samples(size_t((37 * 3 * bits + 7) / 8 * 21), 0);
        for (char &byte : samples)
            byte = char(random());
        Owned pictures[2];
        for (const bool isTiled : {false, true}) {
            writeTiff(path("large.tif"), {bits, 3, PHOTOMETRIC_RGB, 1, isTiled}, 37, samples);
            ASSERT_EQ(0, VN_pictureReadTiff(path("large.tif").c_str(), &pictures[isTiled], VN_NO_MAC_BINARY));
        }
        EXPECT_EQ(21, pictures[1].height);
        // Not EXPECT_EQ, which would print thousands of random bytes on failure.
        EXPECT_TRUE(pictures[0].colours() == pictures[1].colours());
    }
}

TEST_F(ForeignPictures, TellWhatATiffLoses)
{
    testing::internal::CaptureStderr();
    Owned cut, lab;
    writeTiff(path("cut.tif"), {8, 4, PHOTOMETRIC_RGB, 1}, 1, "abc\x80");
    EXPECT_EQ(0, VN_pictureReadTiff(path("cut.tif").c_str(), &cut, VN_NO_MAC_BINARY));
    // The colours stay as stored; they aren't multiplied by the alpha that is dropped.
    EXPECT_EQ("abc", cut.colours());
    writeTiff(path("lab.tif"), {8, 3, PHOTOMETRIC_CIELAB, 1}, 1, "abc");
    EXPECT_EQ(-1, VN_pictureReadTiff(path("lab.tif").c_str(), &lab, VN_NO_MAC_BINARY));
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_NE(messages.npos, messages.find("The alpha of cut.tif is left out")) << messages;
    EXPECT_NE(messages.npos, messages.find("lab.tif has Lab colours")) << messages;
}

// Other programs expect rows to be split into packets exactly as before.
TEST_F(ForeignPictures, HaveTheirPackets)
{
    const struct {
        const char *format, *pixels; // grey levels
        // Only the end of the file is compared, so the header doesn't matter. Targa, for example,
        // has 0 before a single pixel and 0x81 before a run of two, each pixel with an alpha of
        // 0xFF. Some literals are split because a digit after an escape would become part of it:
        // \3 followed by 7 would be read as \37. Those with zeros need their length.
        std::string end;
    } cases[] = {
        {"alias", "AAB", "\2AAA\1BBB"},
        {"alias", "AB", "\1AAA\1BBB"},
        {"everest", "AAB", "\2AAA\1BBB"},
        {"targa packed", "PQQR", {"\0PPP\xFF\x81QQQ\xFF\0RRR\xFF", 15}},
        {"vertigo", "7777",
         "\3"
         "7\3"
         "7\3"
         "7"},
        {"vertigo", "122",
         "\xFD"
         "122\xFD"
         "122\xFD"
         "122"},
        {"rla",
         "122",
         {"\0\4\xFF"
          "1\1"
          "2\0\4\xFF"
          "1\1"
          "2\0\4\xFF"
          "1\1"
          "2",
          18}},
    };
    for (const auto &[format, pixels, end] : cases) {
        Owned picture(int(strlen(pixels)), 1, false);
        for (uint8_t *plane : {picture.red, picture.green, picture.blue})
            memcpy(plane, pixels, picture.width);
        // The name must be one from the table; the result is used without a check for the end.
        const auto match = std::find_if(std::begin(formats), std::end(formats),
                                        [&](const Format &known) { return strcmp(known.name, format) == 0; });
        ASSERT_EQ(1, match->write(path("picture").c_str(), &picture));
        const std::string bytes = bytesOf(file());
        EXPECT_EQ(end, bytes.substr(bytes.size() - end.size())) << format << " " << pixels;
        clear();
    }
}

TEST_F(ForeignPictures, OfSgiMayHaveMoreChannels)
{
    std::string bytes("\x01\xDA\0\1\0\3\0\1\0\1\0\5", 12); // one pixel with five channels
    // The header of an SGI file takes 512 bytes; the five planes follow with one byte each. Only
    // the first three are used, and the fourth must not be taken for alpha.
    bytes.resize(512);
    write("deep.sgi", bytes + "abcde");
    Owned picture;
    ASSERT_EQ(1, VN_pictureReadSgi(path("deep").c_str(), &picture));
    EXPECT_EQ("abc", picture.colours());
    EXPECT_FALSE(picture.alpha);
}

TEST_F(ForeignPictures, OfEverestMayBePlainAndBeginBelow)
{
    for (const bool isBottomFirst : {false, true}) {
        Owned picture(3, 2, false), back;
        // The black picture is written only to get a valid header. The test then changes two flags
        // in it and puts its own pixels behind.
        ASSERT_EQ(1, VN_pictureWriteEverest(path("plain").c_str(), &picture));
        std::string bytes = bytesOf(path("plain.ima")).substr(0, 1024); // the header
        bytes[4] = 1;
        bytes[6] = isBottomFirst;
        write("plain.ima", bytes + "abcdefghijklmnopqr");
        ASSERT_EQ(1, VN_pictureReadEverest(path("plain").c_str(), &back));
        // The letters are stored pixel by pixel, so red is every third one: adg in the first
        // stored row and jmp in the second. When the file begins below, the two rows change
        // places.
        EXPECT_EQ(isBottomFirst ? "jmpadgknqbehlorcfi" : "adgjmpbehknqcfilor", back.colours());
    }
}

TEST_F(ForeignPictures, OfWavefrontMayHaveSixteenBits)
{
    const struct {
        const char *what;
        // A negative count stands before that many single pixels, and any other count n before a
        // value that is repeated n + 1 times. 0xFFFF is -1 and leads one pixel, 0x31; then 1
        // repeats 0x32 twice. In the last case 7 asks for eight pixels where two are left, and the
        // rest must be dropped.
        std::string words, pixels;
    } cases[] = {{"one pixel, then a run of two", {"\xFF\xFF\0\x31\0\1\0\x32", 8}, "122"},
                 {"a run of one, then two pixels", {"\0\0\0\x31\xFF\xFE\0\x32\0\x33", 10}, "123"},
                 {"a run that is too long", {"\xFF\xFF\0\x31\0\7\0\x32", 8}, "122"}};
    for (const auto &[what, words, pixels] : cases) {
        Owned picture(3, 2, false), back;
        ASSERT_EQ(1, VN_pictureWriteWavefront(path("deep").c_str(), &picture, /*crop=*/0, VN_WAVEFRONT_RLA));
        std::string bytes = bytesOf(path("deep.rla"));
        bytes[19] = 1;                        // words in place of bytes
        bytes.resize(748);                    // the header and where the rows begin
        // With one offset for both rows, the data appended below serves twice, which is why the
        // pixels are expected twice.
        bytes.replace(744, 4, bytes, 740, 4); // both at the same place
        // Each plane starts with its length in two bytes. It counts words here, so 8 bytes give 4.
        for (int plane = 0; plane < 3; ++plane)
            bytes += std::string{'\0', char(words.size() / 2)} + words;
        write("deep.rla", bytes);
        ASSERT_EQ(1, VN_pictureReadWavefront(path("deep").c_str(), &back, /*window=*/0, VN_WAVEFRONT_RLA));
        EXPECT_EQ(pixels + pixels, back.plane(back.red)) << what;
        EXPECT_EQ(pixels + pixels, back.plane(back.blue)) << what;
    }
}

TEST_F(ForeignPictures, MayHaveOneBitOfAlpha)
{
    // Type 2, 2 x 1 pixels of 16 bits, one of them alpha, beginning at the top.
    const std::string header("\0\0\2\0\0\0\0\0\0\0\0\0\2\0\1\0\x10\x21", 18);
    const struct {
        // Pixels are stored low byte first, with alpha in the highest bit. 0xFFFF is white with
        // alpha and 0x7C01 red without. In the second case no pixel has the bit, and the picture
        // counts as opaque instead of invisible.
        const char *pixels, *alpha;                                             // a white and a red pixel
    } cases[] = {{"\xFF\xFF\1\x7C", "\xFF\0"}, {"\xFF\x7F\1\x7C", "\xFF\xFF"}}; // alpha was never set
    for (const auto &[pixels, alpha] : cases) {
        std::ofstream(path("picture.tga")) << header << std::string(pixels, 4);
        Owned picture;
        ASSERT_EQ(1, VN_pictureReadTarga(path("picture").c_str(), &picture, /*describe=*/0, /*opaque=*/0,
                                         /*ratio=*/1));
        EXPECT_EQ("\xFF\xFF", picture.plane(picture.red));
        EXPECT_EQ(std::string(alpha, 2), picture.plane(picture.alpha));
    }
}

// The file contains only a part of the picture; the rest is black.
TEST_F(ForeignPictures, MayHoldOnlyAWindow)
{
    Owned picture(640, 480, false);
    picture.green[100 * 640 + 200] = 9;
    ASSERT_EQ(1, VN_pictureWriteWavefront(path("spot").c_str(), &picture, /*crop=*/1, VN_WAVEFRONT_RLA));
    // The bounds of the stored part, two bytes each: left, right, bottom and top, with rows
    // counted from below.
    const std::string header = bytesOf(path("spot.rla")).substr(8, 8);
    EXPECT_EQ(std::string("\0\xBE\0\xD2\1\x72\1\x86", 8), header); // x from 190 to 210, y from 370 to 390

    Owned fullPicture, window;
    ASSERT_EQ(1, VN_pictureReadWavefront(path("spot").c_str(), &fullPicture, /*window=*/0, VN_WAVEFRONT_RLA));
    EXPECT_EQ(picture.colours(), fullPicture.colours());
    ASSERT_EQ(1, VN_pictureReadWavefront(path("spot").c_str(), &window, /*window=*/1, VN_WAVEFRONT_RLA));
    EXPECT_EQ(21, window.width);
    EXPECT_EQ(21, window.height);
    // Row 100 is row 479 - 100 = 379 from below, which is 390 - 379 = 11 rows under the top of the
    // window. The column is 200 - 190 = 10.
    EXPECT_EQ(9, window.green[11 * 21 + 10]);
}

TEST_F(ForeignPictures, WithoutHeaderTakeTheSizeGiven)
{
    Owned picture(7, 5, true);
    paint(picture);
    ASSERT_EQ(1, VN_pictureWriteRaw(path("planes").c_str(), &picture));
    ASSERT_EQ(1, VN_pictureWriteRgb(path("pixels").c_str(), &picture, /*withAlpha=*/1));
    Owned raw, rgb;
    // These files don't contain a size, so it must be set before reading.
    raw.width = rgb.width = 7;
    raw.height = rgb.height = 5;
    ASSERT_EQ(1, VN_pictureReadRaw(path("planes.r").c_str(), &raw)); // one file's name stands for all
    ASSERT_EQ(1, VN_pictureReadRgb(path("pixels").c_str(), &rgb));
    for (const Owned *back : {&raw, &rgb}) {
        EXPECT_EQ(picture.colours(), back->colours());
        EXPECT_EQ(picture.plane(picture.alpha), back->plane(back->alpha));
    }

    // The alpha file of an earlier picture must not be used for the next one.
    Owned opaque(7, 5, false), back;
    // The folder isn't cleared, so the files of the first picture are still there when this one is
    // written under the same name.
    ASSERT_EQ(1, VN_pictureWriteRaw(path("planes").c_str(), &opaque));
    back.width = 7;
    back.height = 5;
    ASSERT_EQ(1, VN_pictureReadRaw(path("planes").c_str(), &back));
    EXPECT_EQ(std::string(35, '\xFF'), back.plane(back.alpha));

    // A missing plane must not be replaced by a copy of another one.
    std::filesystem::remove(path("planes.g"));
    Owned incomplete;
    // With the right size given, only the missing plane can make the reader fail.
    incomplete.width = 7;
    incomplete.height = 5;
    EXPECT_EQ(0, VN_pictureReadRaw(path("planes.r").c_str(), &incomplete));
}

TEST_F(ForeignPictures, BecomeFramesOfVideo)
{
    Owned picture(640, 480, false), black(5, 1, false);
    memset(picture.red, 255, 640 * 480);
    memset(picture.green, 255, 640 * 480);
    memset(picture.blue, 255, 640 * 480);
    ASSERT_EQ(1, VN_pictureWriteYuv(path("white").c_str(), &picture, /*alphaKey=*/0));
    const std::string frame = bytesOf(path("white.yuv"));
    // A frame has 720 x 486 pixels of two bytes: 486 rows of 1440 bytes.
    ASSERT_EQ(699840u, frame.size());
    // The picture lies in the middle of the frame, (486 - 480) / 2 = 3 rows down and (720 - 640) /
    // 2 = 40 pixels in.
    const size_t first = 3 * 1440 + 40 * 2;
    // Colour and brightness take turns. Inside, 0x80 is no colour and 0xEB, or 235, is white; the
    // border has brightness 0. The next check finds the same edge on the right, 640 x 2 = 1280
    // bytes further on.
    EXPECT_EQ(std::string("\x7F\0\x7F\0\x80\xEB\x80\xEB", 8), frame.substr(first - 4, 8));
    EXPECT_EQ(std::string("\x80\xEB\x80\xEB\x7F\0\x7F\0", 8), frame.substr(first + 1280 - 4, 8));

    Owned back;
    ASSERT_EQ(1, VN_pictureReadYuv(path("white").c_str(), &back));
    EXPECT_EQ(486, back.height);
    EXPECT_FLOAT_EQ(0.9f, back.ratio);
    EXPECT_EQ(0, back.red[0]);
    // White may lose a little on the way to video levels and back.
    EXPECT_GE(back.green[720 * 240 + 360], 254);
}

// Wherever a file is damaged, either a picture with a size and planes is read, or nothing at all.
TEST_F(ForeignPictures, SurviveDamage)
{
    const int standalone = std::exchange(VN_standaloneRenderer, 1);
    const Heard heard([](const vn_Message &) {});
    for (const Format &format : formats) {
        Owned picture(40, 12, true);
        paint(picture);
        ASSERT_EQ(1, format.write(path("picture").c_str(), &picture));
        const std::string name = file(), content = bytesOf(name);

        // The seed is the same for each format, so the name and round in a message are enough to
        // repeat a failure.
        std::minstd_rand random(11);
        for (int round = 0; round < 300; ++round) {
            // Every fourth round cuts the file off, possibly to nothing; the others change one to
            // three bytes.
            std::string bytes = content;
            if (round % 4 == 0)
                bytes.resize(random() % content.size());
            for (int change = round % 4; change > 0; --change) {
                // Half of the changes fall into the first 1100 bytes, where headers lie, and the
                // rest anywhere. A third of the new values are 0xFF, which makes large sizes and
                // counts likely.
                const size_t limit = random() % 2 ? std::min<size_t>(content.size(), 1100) : content.size();
                bytes[random() % limit] = char(random() % 3 ? random() : 0xFF);
            }
            std::filesystem::remove(name); // a truncated and rewritten file would be flushed to disk each time
            std::ofstream(name, std::ios::binary) << bytes;

            Owned read;
            const int isRead = format.read(name.c_str(), &read);
            // A reader that fails must not leave planes behind, and one that succeeds must return
            // exactly 1.
            EXPECT_EQ(isRead, read.red != nullptr) << format.name << round;
            EXPECT_TRUE(!isRead || (read.width > 0 && read.height > 0)) << format.name << round;
        }
        clear();
    }
    VN_standaloneRenderer = standalone;
}

// A partly imported file would look like a success.
TEST_F(ForeignPictures, AreImportedWholeOrNotAtAll)
{
    Owned picture(40, 12, true);
    paint(picture);
    ASSERT_EQ(1, VN_pictureWrite(path("own").c_str(), &picture, /*comment=*/nullptr));
    ASSERT_EQ(1, VN_pictureExportAurora(path("own").c_str(), path("theirs").c_str(), 0));
    ASSERT_EQ(1, VN_pictureImportAurora(path("theirs").c_str(), path("back").c_str(), nullptr));
    Owned back;
    ASSERT_EQ(1, VN_pictureRead(path("back").c_str(), &back));
    EXPECT_EQ(picture.colours(), back.colours());
    EXPECT_EQ(picture.plane(picture.alpha), back.plane(back.alpha));

    // The cut falls within the file, so the importer finds its beginning in order and fails only
    // later. By then it must not have left a picture under the new name.
    std::filesystem::resize_file(path("theirs.sim"), 500);
    EXPECT_EQ(0, VN_pictureImportAurora(path("theirs").c_str(), path("half").c_str(), nullptr));
    EXPECT_FALSE(std::filesystem::exists(path("half.pic")));
}
