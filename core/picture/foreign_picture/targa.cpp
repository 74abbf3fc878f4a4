/*
 * Reads and writes Targa pictures with colour map, true colours or greys, packed or not. The
 * reader checks the header, reads the colour map and then fetches each row as 32-bit values, which
 * a function for the kind of picture turns into planes. The object that fetches the values lives
 * as long as the whole picture, since a packet may cross the end of a row. The writer always
 * stores 32 bits per pixel, from the bottom row up.
 */
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"

// Targa files, little-endian. A pixel is a value of 1 to 4 bytes, with blue in the lowest bits, then green, red and
// alpha.

enum TargaType {
    TARGA_EMPTY = 0,
    TARGA_MAPPED = 1,
    TARGA_COLOURS = 2,
    TARGA_GREY = 3,
    TARGA_PACKED = 8, // added to one of the three types above
};

namespace
{
struct Header {
    int idLength, mapType, type, mapFirst, mapLength, mapBits, width, height, depth, descriptor;

    // Type 10, for example, is 8 + 2: packed true colours.
    int kind() const { return type & ~TARGA_PACKED; }
    int alphaBits() const { return descriptor & 15; }
    bool rightToLeft() const { return descriptor & 16; }
    bool topFirst() const { return descriptor & 32; }
    // The number of passes over the picture; in each pass the rows lie this far apart.
    int interleave() const { return descriptor & 64 ? 2 : descriptor & 128 ? 4 : 1; }
};

// Converts samples of 1 to 8 bits to bytes
class Samples
{
  public:
    explicit Samples(int bits) : bits(bits), highest((1u << bits) - 1)
    {
        // Scales i * 255 / highest with rounding. With 5 bits highest is 31, and 16 becomes (8160
        // + 31) / 62 = 132. Values above highest give 255; they are needed for alpha, which may
        // have more bits than a colour.
        for (uint32_t i = 0; i < 256; ++i)
            bytes[i] = uint8_t(std::min(255u, (i * 510 + highest) / (2 * highest)));
    }

    // Index 0 is blue, 1 green and 2 red. With 5 bits red is found by a shift of 10.
    uint8_t colour(uint32_t value, int index) const { return bytes[value >> index * bits & highest]; }
    uint8_t alpha(uint32_t value, int alphaBits) const
    {
        // A single bit cannot use the table, which is scaled for the bits of a colour.
        if (alphaBits == 1)
            return value >> 3 * bits & 1 ? 255 : 0;
        // Alpha lies above the three colours. The descriptor can state up to 15 bits, so the value
        // is limited to the last index of the table.
        return bytes[std::min(255u, uint32_t(uint64_t{value} >> 3 * bits) & ((1u << alphaBits) - 1))];
    }

  private:
    const int bits; // 1 to 8
    const uint32_t highest;
    uint8_t bytes[256];
};
} // namespace

static Header readHeader(ByteReader &in)
{
    Header header;
    header.idLength = in.byte();
    header.mapType = in.byte();
    header.type = in.byte();
    header.mapFirst = in.little16();
    header.mapLength = in.little16();
    header.mapBits = in.byte();
    in.skip(4); // position of the picture
    header.width = in.little16();
    header.height = in.little16();
    header.depth = in.byte();
    header.descriptor = in.byte();

    return header;
}

static void describe(const Header &header)
{
    // Rounds up to whole bytes: 15 bits take 2.
    fprintf(stderr, "width = %d\theight = %d\npixel size = %d byte(s)\n", header.width, header.height,
            (header.depth - 1) / 8 + 1);
    fputs(header.mapType ? "Space is reserved in the file for a colour map.\n"
                         : "There is no colour map in the file.\n",
          stderr);
    fprintf(stderr, "Image type = %d\n", header.type);

    static const char *const kinds[] = {nullptr, "colour-mapped", "true-colour", "black and white"};
    if (header.type == TARGA_EMPTY)
        fputs("No image data included.\n", stderr);
    else if (header.kind() <= TARGA_GREY)
        fprintf(stderr, "%s %s image.\n", header.type & TARGA_PACKED ? "Run-length encoded" : "Uncompressed,",
                kinds[header.kind()]);
}

static uint32_t valueOf(const uint8_t *bytes, int size)
{
    // The first byte is the lowest: 0x34, 0x12 gives 0x1234.
    uint32_t value = 0;
    for (int i = 0; i < size; ++i)
        value |= uint32_t(bytes[i]) << 8 * i;

    return value;
}

namespace
{
// Reads the pixel values of one row after the other. Packets may continue in the next row.
struct Values {
    // left, isRun and repeated carry an unfinished packet from one call of next to the following
    // one.
    ByteReader &in;
    const int size; // bytes per value
    const bool isPacked;
    int left = 0; // values left in the current packet
    bool isRun = false;
    uint32_t repeated = 0;

    void next(uint32_t *to, int count);
};
} // namespace

void Values::next(uint32_t *to, int count)
{
    for (int n; count > 0 && !in.ended; to += n, count -= n, left -= n) {
        if (left == 0 && isPacked) {
            const int code = in.byte();
            isRun = code & 128;
            // The lower 7 bits hold the count minus one, so 0x83 is a run of 4 values and 0x03 is
            // followed by 4 separate ones.
            left = (code & 127) + 1;
            if (isRun)
                if (const uint8_t *value = in.nextBytes(size))
                    repeated = valueOf(value, size);
        } else if (left == 0) {
            // Without packing, the rest of the row is treated as one literal packet.
            left = count;
        }
        // A packet may be longer than the row. A run of 10 in rows of 4 values is used as 4, 4 and
        // 2, with left going from 10 to 6 to 2.
        n = std::min(left, count);
        if (isRun) {
            std::fill_n(to, n, repeated);
            continue;
        }

        // At the end of a cut file only the whole values still present are taken. The others keep
        // the 0 that decode put there.
        const int available = int(std::min<size_t>(n, in.left() / size));
        const uint8_t *bytes = in.nextBytes(size_t(available) * size);
        // Gives the same values as valueOf on a little-endian machine, but in one step.
        if (size == 4)
            memcpy(to, bytes, size_t(4) * available);
        else
            for (int i = 0; i < available; ++i)
                to[i] = valueOf(bytes + i * size, size);
        in.ended |= available < n;
    }
}

// The rows of the picture in the order of the file; row 0 is the top one.
static std::vector<int> orderOfRows(const Header &header)
{
    // With 5 rows, top first and an interleave of 2, the order is 0, 2, 4, 1, 3; with the bottom
    // row first it is 4, 2, 0, 3, 1.
    std::vector<int> order;
    for (int first = 0; first < header.interleave(); ++first)
        for (int y = first; y < header.height; y += header.interleave())
            order.push_back(header.topFirst() ? y : header.height - 1 - y);

    return order;
}

// Reads the colour map, red first. Indexes without an entry are black.
static std::vector<uint8_t> readMap(ByteReader &in, const Header &header)
{
    std::vector<uint8_t> colours;
    const int size = (header.mapBits + 7) / 8;
    // An entry of 15 or 16 bits has 5 bits per colour, one of 24 or 32 bits has 8.
    const Samples samples(std::min(header.mapBits / 3, 8));
    // The map may start at an index above 0. The entries before it, and those missing from a cut
    // file, stay 0 and thus black.
    colours.resize(size_t(3) * (header.mapFirst + header.mapLength));
    for (int i = 0; i < header.mapLength; ++i) {
        const uint8_t *entry = in.nextBytes(size);
        if (!entry)
            break;
        for (int k = 0; k < 3; ++k)
            colours[3 * (header.mapFirst + i) + k] = samples.colour(valueOf(entry, size), 2 - k);
    }

    return colours;
}

// Looks up the colours of a row of indexes
static void mapRow(const uint32_t *from, const std::vector<uint8_t> &map, const VN_Picture &row)
{
    for (int x = 0; x < row.width; ++x) {
        static constexpr uint8_t black[3] = {};
        const uint8_t *colour = from[x] < map.size() / 3 ? &map[size_t(3) * from[x]] : black;
        row.red[x] = colour[0];
        row.green[x] = colour[1];
        row.blue[x] = colour[2];
    }
}

static void greyRow(const uint32_t *from, bool hasAlpha, const VN_Picture &row)
{
    for (int x = 0; x < row.width; ++x) {
        row.red[x] = row.green[x] = row.blue[x] = uint8_t(from[x]);
        // With 16 bits the second byte is alpha.
        if (row.alpha)
            row.alpha[x] = hasAlpha ? uint8_t(from[x] >> 8) : 255;
    }
}

static void colourRow(const uint32_t *from, const Samples &samples, int alphaBits, const VN_Picture &row)
{
    for (int x = 0; x < row.width; ++x) {
        row.red[x] = samples.colour(from[x], 2);
        row.green[x] = samples.colour(from[x], /*index=*/1);
        row.blue[x] = samples.colour(from[x], /*index=*/0);
        if (row.alpha)
            row.alpha[x] = samples.alpha(from[x], alphaBits);
    }
}

static bool isUsable(const Header &header)
{
    const int kind = header.kind();
    if (kind < TARGA_MAPPED || kind > TARGA_GREY || header.type > (TARGA_GREY | TARGA_PACKED))
        return false;
    // The limits hold for every file with a map, even if its pixels do not use it, because decode
    // has to read past it. From 8 bits on, Samples gets at least 2 bits per colour.
    if (header.mapType ? header.mapBits < 8 || header.mapBits > 32 : kind == TARGA_MAPPED)
        return false;

    // At least 3 bits must remain for the colours, one for each, since Samples needs 1 bit or
    // more.
    return header.depth >= 8 && header.depth <= 32 && header.depth - header.alphaBits() >= 3;
}

static bool decode(ByteReader &in, VN_Picture *picture, bool verbose, bool opaque)
{
    const Header header = readHeader(in);
    if (in.ended)
        return false;
    // Comes before the check, so files that are then refused are described as well.
    if (verbose)
        describe(header);
    if (!isUsable(header))
        return false;

    in.skip(header.idLength);
    // The map lies before the pixels, so it must be read even if the picture has true colours.
    const std::vector<uint8_t> map = header.mapType ? readMap(in, header) : std::vector<uint8_t>();
    const bool isMapped = header.kind() == TARGA_MAPPED;
    if (!makePlanes(picture, header.width, header.height, !isMapped && header.alphaBits() > 0))
        return false;

    // 16 bits with 1 bit of alpha give 15 / 3 = 5 bits per colour. With 32 bits each colour has a
    // byte, whatever number of alpha bits is stated.
    const Samples samples(header.depth == 32 ? 8 : std::min((header.depth - header.alphaBits()) / 3, 8));
    Values values{in, (header.depth + 7) / 8, (header.type & TARGA_PACKED) != 0};
    std::vector<uint32_t> from(header.width);
    for (const int y : orderOfRows(header)) {
        if (in.ended)
            break;
        // Otherwise a cut row would repeat pixels of the row before.
        std::fill(from.begin(), from.end(), 0);
        values.next(from.data(), header.width);
        // This must happen while the values are still in the order of the file, before they are
        // turned into planes.
        if (header.rightToLeft())
            std::reverse(from.begin(), from.end());

        const VN_Picture row = VN_pictureFromRow(*picture, y);
        if (isMapped)
            mapRow(from.data(), map, row);
        else if (header.kind() == TARGA_GREY)
            greyRow(from.data(), header.depth == 16, row);
        else
            colourRow(from.data(), samples, header.alphaBits(), row);
        // On request alpha becomes all or nothing: only 0 stays transparent, even 1 becomes 255.
        for (int x = 0; row.alpha && opaque && x < row.width; ++x)
            row.alpha[x] = row.alpha[x] ? 255 : 0;
    }

    // If a single bit of alpha is 0 everywhere, the picture is opaque: many programs never set it.
    const size_t pixels = size_t(header.width) * size_t(header.height);
    if (uint8_t *alpha = picture->alpha;
        alpha && header.alphaBits() == 1 && std::count(alpha, alpha + pixels, 0) == ptrdiff_t(pixels))
        std::fill_n(alpha, pixels, 255);

    // A file whose pixels end too early still counts as read.
    return true;
}

// Equal neighbours form a run, other pixels form literal packets. A packet includes its 128th pixel even if the next
// one is equal.
static void packRow(ByteWriter &out, const uint32_t *row, int width)
{
    for (int start = 0, length; start < width; start += length) {
        length = 1;
        // The pixels A A A B C C become a run of 3, a literal B and a run of 2, with the header
        // bytes 0x82, 0x00 and 0x81. The literal packet stops before a pixel that equals its
        // successor, so that this pair can start a run. The test for the last pixel comes before
        // the comparison and keeps it inside the row.
        const bool isRun = start + 1 < width && row[start + 1] == row[start];
        if (isRun)
            while (length < 128 && start + length < width && row[start + length] == row[start])
                ++length;
        else
            while (length < 128 && start + length < width &&
                   (length == 127 || start + length + 1 == width ||
                    row[start + length] != row[start + length + 1]))
                ++length;
        // Runs have at least 2 pixels, so their byte lies between 129 and 255; literal packets use
        // 0 to 127.
        out.byte(isRun ? length + 127 : length - 1);
        out.append(row + start, size_t(4) * (isRun ? 1 : length));
    }
}

static bool encode(ByteWriter &out, const VN_Picture &picture, bool isPacked)
{
    // Neither an identification text nor a colour map.
    out.zeros(2);
    out.byte(isPacked ? TARGA_COLOURS | TARGA_PACKED : TARGA_COLOURS);
    // Five bytes for the map and four for the position of the picture.
    out.zeros(9);
    out.little16(picture.width);
    out.little16(picture.height);
    out.byte(32);
    // Only the number of alpha bits is set. The bit for the top row first stays 0, which is why
    // the loop below starts with the last row.
    out.byte(picture.alpha ? 8 : 0);

    // Each word has the bytes of a pixel in the order of the file.
    std::vector<uint32_t> pixels(picture.width);
    for (int y = picture.height - 1; y >= 0; --y) {
        const VN_Picture row = VN_pictureFromRow(picture, y);
        for (int x = 0; x < row.width; ++x) {
            const uint8_t bytes[] = {row.blue[x], row.green[x], row.red[x],
                                     row.alpha ? row.alpha[x] : uint8_t{255}};
            // Copying the bytes keeps their order on any machine, and packRow can compare whole
            // pixels as single numbers.
            memcpy(&pixels[x], bytes, 4);
        }
        if (isPacked)
            packRow(out, pixels.data(), row.width);
        else
            out.append(pixels.data(), size_t(4) * row.width);
    }

    return true;
}

int VN_pictureReadTarga(const char *name, VN_Picture *picture, int describe, int opaque, double ratio)
{
    // The suffix in capitals is used only if no readable file with the small one exists.
    const bool isLowerCase = access((std::string(name) + ".tga").c_str(), R_OK) == 0;
    const int done =
        readForeign(name, isLowerCase ? ".tga" : ".TGA", picture,
                    [=](ByteReader &in, VN_Picture *to) { return decode(in, to, describe, opaque); });
    // The ratio is not taken from the file; it is the caller's value and is set only after
    // success.
    if (done == 1)
        picture->ratio = float(ratio);

    return done == 1;
}

int VN_pictureWriteTarga(const char *name, VN_Picture *picture, int uncompressed)
{
    return writeForeign(name, "tga", picture, [=](ByteWriter &out, const VN_Picture &from) {
        return encode(out, from, !uncompressed);
    });
}
