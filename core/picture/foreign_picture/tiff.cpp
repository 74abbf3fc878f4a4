/*
 * Converts between TIFF bytes held in memory and the separate 8-bit planes of a VN_Picture.
 * libtiff gets at the bytes through callbacks on a Memory, which has to outlive the Tiff opened on
 * it, since closing may still call back. Reading goes from open to readMask or readColours, which
 * picks between the library's own RGBA conversion and readSamples, and ends with setUpright.
 * Writing goes from describe, which must set the tags before a row is written, to writeRows.
 */
#include <string.h>
#include <tiffio.h>
#include <time.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"

// TIFF files, read and written by libtiff, which knows all their variants. The library works on bytes in memory,
// without a Macintosh header.

namespace
{
// The handle that libtiff passes to each callback points to one of these. When reading, `readable`
// views bytes owned elsewhere; when writing, `writable` points to the output string and `readable`
// stays empty.
struct Memory {
    std::string_view readable;
    std::string *writable = nullptr;
    uint64_t position = 0;

    // Built anew on each call, because writeSome may resize the string, which changes its size and
    // can move its data.
    std::string_view bytes() const { return writable ? std::string_view(*writable) : readable; }
};

struct CloseTiff {
    void operator()(TIFF *tiff) const { TIFFClose(tiff); }
};
using Tiff = std::unique_ptr<TIFF, CloseTiff>;
} // namespace

static Memory &memory(thandle_t handle)
{
    return *static_cast<Memory *>(handle);
}

static tmsize_t readSome(thandle_t handle, void *to, tmsize_t count)
{
    Memory &from = memory(handle);
    const std::string_view bytes = from.bytes();
    // Gives fewer bytes near the end and 0 at or past it: with 100 bytes and position 90, a
    // request for 20 yields 10 and the next one yields 0.
    const size_t n = from.position < bytes.size() ? std::min<size_t>(count, bytes.size() - from.position) : 0;
    memcpy(to, bytes.data() + (n ? from.position : 0), n);
    from.position += n;

    return tmsize_t(n);
}

static tmsize_t writeSome(thandle_t handle, void *from, tmsize_t count)
{
    Memory &to = memory(handle);
    if (!to.writable)
        return -1;
    // The string grows only if the write passes its end. resize fills a gap left by a seek with
    // zeros, and a write over earlier bytes keeps the size.
    to.writable->resize(std::max<size_t>(to.writable->size(), to.position + count));
    memcpy(to.writable->data() + to.position, from, count);
    to.position += count;

    return count;
}

static toff_t seek(thandle_t handle, toff_t offset, int whence)
{
    Memory &in = memory(handle);
    // Other values of `whence` count from the start. The sum is unsigned and wraps, so a negative
    // offset cast to toff_t still moves backwards. A position past the end is kept: readSome then
    // gives nothing and writeSome extends the string.
    in.position = offset + (whence == SEEK_CUR ? in.position : whence == SEEK_END ? in.bytes().size() : 0);

    return in.position;
}

// Some versions of the library refuse small tiles of files that aren't mapped.
static int map(thandle_t handle, void **start, toff_t *size)
{
    // Lends out the bytes without a copy, so they must stay in place while the TIFF is open. Only
    // `readable` is offered, as a string being written can move when it grows.
    const std::string_view bytes = memory(handle).readable;
    *start = const_cast<char *>(bytes.data());
    *size = bytes.size();
    return 1;
}

static Tiff open(Memory *memory, const char *mode)
{
    static const bool quiet = [] {
        TIFFSetWarningHandler(nullptr); // most warnings are about private tags
        TIFFSetErrorHandler([](const char *, const char *format, va_list values) {
            char text[1024];
            vsnprintf(text, sizeof text, format, values);
            VN_displayStatusError(text);
        });
        return true;
    }();
    (void)quiet;

    return Tiff(TIFFClientOpen(
        "picture", mode, memory, readSome, writeSome, seek, [](thandle_t) { return 0; },
        [](thandle_t handle) { return toff_t(::memory(handle).bytes().size()); }, map,
        [](thandle_t, void *, toff_t) {}));
}

// --- reading

template <class T>
static T tag(TIFF *tiff, uint32_t which, T otherwise)
{
    // T must be the exact type that libtiff stores for this tag, such as uint16_t for the bits per
    // sample or float for a resolution: the pointer goes through variable arguments, where nothing
    // checks it.
    T value = otherwise;
    return TIFFGetFieldDefaulted(tiff, which, &value) ? value : otherwise;
}

// A mask has one bit per pixel, set where the picture is transparent. It becomes the alpha channel.
static bool readMask(TIFF *tiff, VN_Picture *picture)
{
    if (tag<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE, 1) != 1 ||
        tag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1) != 1 || TIFFIsTiled(tiff))
        return false;

    std::vector<uint8_t> bits(std::max<size_t>(TIFFScanlineSize(tiff), (picture->width + 7) / 8));
    for (int y = 0; y < picture->height; ++y) {
        if (TIFFReadScanline(tiff, bits.data(), y, 0) < 0)
            return false;
        // The leftmost pixel is in the highest bit: x = 10 is in byte 1, shifted right by 7 - 2 =
        // 5. A set bit gives alpha 0, a clear one 255.
        uint8_t *const alpha = picture->alpha + int64_t{y} * picture->width;
        for (int x = 0; x < picture->width; ++x)
            alpha[x] = bits[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
    }

    return true;
}

// --- sample sizes that the library doesn't convert itself

static uint32_t sampleAt(const uint8_t *row, size_t index, int bits)
{
    if (bits == 32 || bits == 24 || bits == 16) { // the library has already converted the byte order
        uint32_t value = 0;
        // The bytes land at the start of `value`, so samples of 16 and 24 bits count on a
        // little-endian machine.
        memcpy(&value, row + index * size_t(bits / 8), size_t(bits / 8));
        return value;
    }
    uint32_t value = 0;
    // Collects bits from the highest down, across byte borders: with 12 bits, index 1 covers bits
    // 12 to 23, so the bytes 12 34 56 (hex) give 456.
    for (size_t bit = index * size_t(bits), end = bit + size_t(bits); bit < end; ++bit)
        value = value << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
    return value;
}

// Calls visit(samples, x, y, count) for all rows, or for all rows of each tile. False: the file
// can't be read
template <class Visit>
static bool visitRows(TIFF *tiff, const VN_Picture &picture, uint16_t plane, Visit visit)
{
    if (!TIFFIsTiled(tiff)) {
        std::vector<uint8_t> samples(size_t(TIFFScanlineSize(tiff)));
        for (int y = 0; y < picture.height; ++y) {
            if (TIFFReadScanline(tiff, samples.data(), uint32_t(y), plane) < 0)
                return false;
            visit(samples.data(), 0, y, int(picture.width));
        }
        return true;
    }

    const int width = int(tag<uint32_t>(tiff, TIFFTAG_TILEWIDTH, 0)),
              height = int(tag<uint32_t>(tiff, TIFFTAG_TILELENGTH, 0));
    std::vector<uint8_t> tile(size_t(TIFFTileSize(tiff)));
    // A step of 0 would keep the loops below from ending.
    if (width < 1 || height < 1)
        return false;
    for (int top = 0; top < picture.height; top += height)
        for (int left = 0; left < picture.width; left += width) {
            if (TIFFReadTile(tiff, tile.data(), uint32_t(left), uint32_t(top), 0, plane) < 0)
                return false;
            // Tiles at the right and bottom edges are stored at full size and clipped here. With a
            // width of 100 and tiles of 64, the second tile gives 36 pixels a row, but its rows
            // are still a whole tile row apart.
            for (int y = top; y < std::min(top + height, int(picture.height)); ++y)
                visit(tile.data() + size_t(y - top) * size_t(TIFFTileRowSize(tiff)), left, y,
                      std::min(width, picture.width - left));
        }
    return true;
}

// Reads grey, RGB or indexed pixels, with up to 32 bits per sample
static bool readSamples(TIFF *tiff, int bits, int kind, VN_Picture *picture)
{
    const int perPixel = tag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1),
              colours = kind == PHOTOMETRIC_RGB ? 3 : 1;
    const bool isSeparate =
        tag<uint16_t>(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) == PLANARCONFIG_SEPARATE;
    uint16_t *palette[3] = {}; // each has 2^bits entries
    if (perPixel < colours || (kind == PHOTOMETRIC_PALETTE &&
                               !TIFFGetField(tiff, TIFFTAG_COLORMAP, &palette[0], &palette[1], &palette[2])))
        return false;

    // 64 bits wide, because with 32 bits per sample neither the shift nor sample * 255 below would
    // fit into 32.
    const uint64_t highest = (uint64_t{1} << bits) - 1;
    uint8_t *const planes[] = {picture->red, picture->green, picture->blue};
    // Stores one colour of a stretch of pixels. `first` is the sample's place within a pixel and
    // `step` the number of samples from one pixel to the next, so extra samples such as alpha are
    // stepped over.
    const auto storeSamples = [&](const uint8_t *samples, int x, int y, int count, int colour, int first,
                                  int step) {
        const int64_t index = int64_t{y} * picture->width + x;
        for (int i = 0; i < count; ++i) {
            const uint32_t sample = sampleAt(samples, size_t(i * step + first), bits);
            // Scales the full range to 0..255, rounding down: with 12 bits, 4095 gives 255 and
            // 2048 gives 127.
            const auto level = uint8_t(sample * uint64_t{255} / highest);
            if (palette[0])
                for (int k = 0; k < 3; ++k)
                    planes[k][index + i] = uint8_t(palette[k][sample] >> 8);
            else
                planes[colour][index + i] = kind == PHOTOMETRIC_MINISWHITE ? uint8_t(255 - level) : level;
        }
    };
    // Separate planes take one pass per colour; interleaved samples take a single pass that picks
    // out each colour in turn.
    for (int plane = 0; plane < (isSeparate ? colours : 1); ++plane)
        if (!visitRows(tiff, *picture, uint16_t(plane), [&](const uint8_t *samples, int x, int y, int count) {
                for (int colour = 0; colour < (isSeparate ? 1 : colours); ++colour)
                    storeSamples(samples, x, y, count, plane + colour, colour, isSeparate ? 1 : perPixel);
            }))
            return false;
    if (colours == 1 && !palette[0])
        for (uint8_t *const plane : {picture->green, picture->blue})
            std::copy_n(picture->red, int64_t{picture->width} * picture->height, plane);
    return true;
}

static bool readByLibrary(TIFF *tiff, VN_Picture *picture)
{
    const size_t pixels = size_t(picture->width) * picture->height;
    std::vector<uint32_t> words(pixels);
    if (!TIFFReadRGBAImageOriented(tiff, picture->width, picture->height, words.data(), ORIENTATION_TOPLEFT,
                                   0))
        return false;
    for (size_t i = 0; i < pixels; ++i) {
        picture->red[i] = uint8_t(TIFFGetR(words[i]));
        picture->green[i] = uint8_t(TIFFGetG(words[i]));
        picture->blue[i] = uint8_t(TIFFGetB(words[i]));
    }

    return true;
}

static bool readColours(TIFF *tiff, const char *name, VN_Picture *picture)
{
    const int bits = tag<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE, 1),
              kind = tag<uint16_t>(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK),
              format = tag<uint16_t>(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
    if (kind == PHOTOMETRIC_CIELAB)
        return tellAbout("%s has Lab colours, which can't be read", name);

    // Declares alpha as unspecified, so that the library doesn't multiply the colours by it.
    uint16_t extras, *kinds;
    if (TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &extras, &kinds) && extras > 0) {
        if (std::any_of(kinds, kinds + extras,
                        [](uint16_t extra) { return extra != EXTRASAMPLE_UNSPECIFIED; }))
            vn_printMessage(VN_SEVERITY_WARNING, "The alpha of %s is left out", VN_shortName(name));
        const std::vector<uint16_t> plain(extras, EXTRASAMPLE_UNSPECIFIED);
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, extras, plain.data());
    }

    const bool isPalette = kind == PHOTOMETRIC_PALETTE,
               isSingle = tag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL, 1) == 1,
               isConverted = bits == 8 || (bits == 16 && !isPalette) ||
                             (isSingle && (bits == 1 || bits == 2 || bits == 4)),
               isPlain = isPalette || kind == PHOTOMETRIC_RGB || kind == PHOTOMETRIC_MINISBLACK ||
                         kind == PHOTOMETRIC_MINISWHITE;
    // readSamples gets just the unsigned integer samples that the library doesn't convert, such as
    // 12-bit grey, 4-bit RGB or 16-bit indices. The rest, such as floating point or CMYK, goes to
    // the library, which may refuse it.
    return !isConverted && bits <= (isPalette ? 16 : 32) && isPlain && format == SAMPLEFORMAT_UINT
               ? readSamples(tiff, bits, kind, picture)
               : readByLibrary(tiff, picture);
}

// --- orientation

// The first row in the file can be any side of the picture, and the first column any side next to it.
static bool liesSideways(int orientation)
{
    // Relies on the four sideways orientations having consecutive values, 5 to 8, in libtiff's
    // header.
    return orientation >= ORIENTATION_LEFTTOP && orientation <= ORIENTATION_LEFTBOT;
}

static bool setUpright(int orientation, VN_Picture *picture)
{
    const bool isSideways = liesSideways(orientation),
               fromRight = orientation == ORIENTATION_TOPRIGHT || orientation == ORIENTATION_BOTRIGHT ||
                           orientation == ORIENTATION_RIGHTTOP || orientation == ORIENTATION_RIGHTBOT,
               fromBottom = orientation == ORIENTATION_BOTRIGHT || orientation == ORIENTATION_BOTLEFT ||
                            orientation == ORIENTATION_RIGHTBOT || orientation == ORIENTATION_LEFTBOT;
    if (!isSideways && !fromRight && !fromBottom)
        return true;

    VN_Picture upright;
    const int columns = picture->width, rows = picture->height;
    if (!makePlanes(&upright, isSideways ? rows : columns, isSideways ? columns : rows, picture->alpha))
        return false;
    upright.ratio = isSideways ? 1 / picture->ratio : picture->ratio;
    for (uint8_t *VN_Picture::*plane :
         {&VN_Picture::red, &VN_Picture::green, &VN_Picture::blue, &VN_Picture::alpha}) {
        const uint8_t *from = picture->*plane;
        for (int row = 0; from && row < rows; ++row)
            for (int column = 0; column < columns; ++column) {
                // Row and column are swapped first and mirrored after, within the new size. With
                // ORIENTATION_RIGHTTOP, 3 columns and 2 rows become 2 by 3, and the first pixel
                // gets x = 2 - 1 - 0 = 1 and y = 0, the upper right corner.
                const int x = isSideways ? row : column, y = isSideways ? column : row;
                (upright.*plane)[int64_t{fromBottom ? upright.height - 1 - y : y} * upright.width +
                                 (fromRight ? upright.width - 1 - x : x)] = *from++;
            }
    }
    // The old planes go before the assignment, which copies just the pointers; from then on
    // `picture` holds the new planes.
    VN_pictureDispose(picture);
    *picture = upright;
    return true;
}

// Returns 1 if the file has more pictures after the one read, 0 if it has none, and -1 if reading
// failed. macBinary is the number of bytes to skip before the TIFF data.
int VN_pictureReadTiff(const char *name, VN_Picture *picture, int macBinary)
{
    bool hasMore = false;
    const int done = readForeign(name, ".tif", picture, [&](ByteReader &in, VN_Picture *to) {
        if (in.size() < size_t(macBinary))
            return false;
        in.skip(macBinary);
        const size_t size = in.left();
        Memory file{{reinterpret_cast<const char *>(in.nextBytes(size)), size}};
        const Tiff tiff = open(&file, "r");
        if (!tiff)
            return false;

        const bool isMask =
            tag<uint16_t>(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK) == PHOTOMETRIC_MASK;
        if (!makePlanes(to, tag<uint32_t>(tiff.get(), TIFFTAG_IMAGEWIDTH, 0),
                        tag<uint32_t>(tiff.get(), TIFFTAG_IMAGELENGTH, 0), isMask))
            return false;
        const float x = tag(tiff.get(), TIFFTAG_XRESOLUTION, 1.0f),
                    y = tag(tiff.get(), TIFFTAG_YRESOLUTION, 1.0f);
        if (x > 0 && y > 0)
            to->ratio = x / y;
        hasMore = !TIFFLastDirectory(tiff.get());

        // Must be fetched before the next line overwrites the tag. With top-left declared, the
        // library hands out the rows as they are stored, so the picture isn't turned twice.
        const int orientation = tag<uint16_t>(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
        TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT); // setUpright turns it later
        return (isMask ? readMask(tiff.get(), to) : readColours(tiff.get(), name, to)) &&
               setUpright(orientation, to);
    });

    return done == 1 ? hasMore : -1;
}

// --- writing

static void describe(TIFF *tiff, const VN_Picture &picture, int planes, bool isPacked)
{
    // These tags take 16-bit values, which variable arguments pass as int, so one table of ints
    // serves them. The 32-bit and floating-point tags below need their exact argument types.
    for (const auto &[which, value] :
         {std::pair{TIFFTAG_BITSPERSAMPLE, 8},
          {TIFFTAG_SAMPLESPERPIXEL, 3},
          {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
          {TIFFTAG_PLANARCONFIG, planes},
          {TIFFTAG_COMPRESSION, isPacked ? COMPRESSION_PACKBITS : COMPRESSION_NONE},
          {TIFFTAG_RESOLUTIONUNIT, RESUNIT_NONE}})
        TIFFSetField(tiff, which, value);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, uint32_t(picture.width));
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, uint32_t(picture.height));
    // Puts a little over 8192 pixels into a strip: a width of 640 gives 12 + 1 = 13 rows. Without
    // the 1, rows wider than 8192 would give 0.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, uint32_t(8192 / picture.width + 1));
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, picture.ratio > 0 ? double(picture.ratio) : 1.0);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 1.0);

    char date[20];
    const time_t now = time(nullptr);
    tm parts;
    localtime_r(&now, &parts);
    strftime(date, sizeof date, "%Y:%m:%d %H:%M:%S", &parts);
    TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, "Image coming from a Vantor picture file.");
    TIFFSetField(tiff, TIFFTAG_SOFTWARE, "Vantor v2.1");
    TIFFSetField(tiff, TIFFTAG_DATETIME, date);
    TIFFSetField(tiff, TIFFTAG_HOSTCOMPUTER, "Iris");
}

static bool writeRows(TIFF *tiff, const VN_Picture &picture, int planes)
{
    std::vector<uint8_t> line(size_t(3) * picture.width);
    const uint8_t *const colours[] = {picture.red, picture.green, picture.blue};
    for (uint16_t plane = 0; plane < (planes == PLANARCONFIG_SEPARATE ? 3 : 1); ++plane)
        for (int y = 0; y < picture.height; ++y) {
            const int64_t row = int64_t{y} * picture.width;
            if (planes == PLANARCONFIG_SEPARATE)
                std::copy_n(colours[plane] + row, picture.width, line.data());
            else
                for (int x = 0; x < picture.width; ++x)
                    for (int k = 0; k < 3; ++k)
                        line[3 * x + k] = colours[k][row + x];
            if (TIFFWriteScanline(tiff, line.data(), y, plane) < 0)
                return false;
        }

    return true;
}

int VN_pictureWriteTiff(const char *name, VN_Picture *picture, int macBinary, int planes, int uncompressed)
{
    if (planes != PLANARCONFIG_CONTIG && planes != PLANARCONFIG_SEPARATE)
        return 0;

    return writeForeign(name, "tif tiff", picture, [=](ByteWriter &out, const VN_Picture &from) {
        Memory file{{}, &out.bytes};
        {
            // To libtiff the b means big-endian byte order, not binary mode. The block closes the
            // TIFF before wrapMacBinary runs, because TIFFClose can still write to the string.
            const Tiff tiff = open(&file, "wb");
            if (!tiff)
                return false;
            describe(tiff.get(), from, planes, planes == PLANARCONFIG_SEPARATE && !uncompressed);
            // TIFFClose returns nothing, so the flush is the last chance to notice a failed write.
            if (!writeRows(tiff.get(), from, planes) || !TIFFFlush(tiff.get()))
                return false;
        }
        if (macBinary)
            wrapMacBinary(out, name, "TIFF");
        return true;
    });
}
