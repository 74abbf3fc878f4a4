/*
 * Reads and writes PICT files through the byte readers and writers shared by the foreign formats.
 * The reader takes the size of the picture from the frame at the start, creates the planes and
 * then runs through the commands until the end command, a refused command or the end of the data.
 * Commands with pixels are unpacked row by row into the top left of the picture, others are
 * skipped by their length. The writer produces a single command with direct pixels, whose fields
 * have to match what the reader expects.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/packbits.h"
#include "core/picture/picture.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Macintosh pictures of version 2: a list of drawing commands. Only those that contain pixels are used.

enum PictOpcode {
    PICT_NOTHING = 0x0000,
    PICT_CLIP = 0x0001,
    PICT_VERSION = 0x0011,
    PICT_INDEXED = 0x0098,
    PICT_DIRECT = 0x009A,
    PICT_LONG_COMMENT = 0x00A1,
    PICT_END = 0x00FF,
    PICT_HEADER = 0x0C00,
    PICT_COMPRESSED = 0x8200,
};

// Free bytes before the picture proper. The size field follows them directly.
constexpr int frontSize = 512;

// The length of the data of commands without pixels; -1: unknown.
static int dataSize(int opcode)
{
    static constexpr struct {
        uint16_t opcode, size;
    } sizes[] = {
        {0x02, 8}, {0x03, 2}, {0x04, 1}, {0x05, 2},         {0x06, 4},         {0x07, 4}, {0x08, 2},
        {0x09, 8}, {0x0A, 8}, {0x0B, 4}, {0x0C, 4},         {0x0D, 2},         {0x0E, 4}, {0x0F, 4},
        {0x10, 8}, {0x15, 2}, {0x16, 2}, {0x1A, 6},         {0x1B, 6},         {0x1C, 0}, {0x1D, 6},
        {0x1E, 0}, {0x1F, 6}, {0xA0, 2}, {PICT_NOTHING, 0}, {PICT_HEADER, 24},
    };
    for (const auto &known : sizes)
        if (known.opcode == opcode)
            return known.size;

    // Not 0, because some known commands, such as 0x1C, have no data at all.
    return -1;
}

namespace
{
// The part of a pixel map's description that is needed to find and unpack its rows.
struct Pixmap {
    int rowBytes, width, height, packing, depth, components;
    bool isBitmap;
};
} // namespace

static Pixmap readPixmap(ByteReader &in)
{
    Pixmap map;
    const int rowBytes = in.big16();
    // The highest bit tells a pixel map from a bitmap and is not part of the length. For example,
    // 0x8190 is a pixel map with 0x0190 = 400 bytes per row.
    map.isBitmap = !(rowBytes & 0x8000);
    map.rowBytes = rowBytes & 0x7FFF;
    // The corners are signed: 0xFFF6 is -10, not 65526. They come in the order top, left, bottom,
    // right.
    const int top = int16_t(in.big16()), left = int16_t(in.big16());
    map.height = int16_t(in.big16()) - top;
    // The width becomes the size of a buffer, so it must not be negative. A negative height needs
    // no such care, since the loop over the rows then ends at once.
    map.width = std::max(int16_t(in.big16()) - left, 0);
    in.skip(2);
    map.packing = in.big16();
    in.skip(14); // size, resolution, type of pixels
    map.depth = in.big16();
    map.components = in.big16();
    in.skip(14);

    return map;
}

// Reads a colour table, red first. Its entries must be in order.
static std::vector<uint8_t> readColours(ByteReader &in)
{
    in.skip(6);
    // The file stores the number of entries minus one.
    const int count = in.big16() + 1;
    std::vector<uint8_t> colours;
    // Entry i must carry the number i, so that its colour lies at 3 * i. The first entry out of
    // order ends the table. The colours have 16 bits, of which the upper byte is kept.
    for (int i = 0; i < count && in.big16() == i && !in.ended; ++i)
        for (int k = 0; k < 3; ++k)
            colours.push_back(uint8_t(in.big16() >> 8));

    return colours;
}

// Unpacks each row and calls visit(y, row). The planes of a row lie one after the other.
template <class Visit>
static void readRows(ByteReader &in, const Pixmap &map, int planes, Visit visit)
{
    // One buffer serves all rows, so visit must copy what it wants to keep.
    std::vector<uint8_t> row(size_t(map.width) * planes);
    for (int y = 0; y < map.height && !in.ended; ++y) {
        // The width of the length field depends on the unpacked row: one byte below 251 bytes per
        // row, otherwise two. A wrong choice would shift all following rows.
        const size_t length = map.rowBytes < 251 ? in.byte() : in.big16();
        if (const uint8_t *packed = in.nextBytes(length)) {
            vn_unPackBit(row.data(), int64_t(row.size()), packed, int64_t(length));
            visit(y, row.data());
        }
    }
}

static bool readIndexed(ByteReader &in, VN_Picture *picture)
{
    const Pixmap map = readPixmap(in);
    // PICT stores rows of less than 8 bytes without packing and without a length, which readRows
    // cannot read.
    if (map.isBitmap || map.depth != 8 || map.rowBytes < 8) {
        VN_displayStatusError("Indexed pixels must have 8 bits.");
        return false;
    }
    const std::vector<uint8_t> colours = readColours(in);
    in.skip(18); // source and target rectangles, transfer mode

    const int width = std::min<int>(map.width, picture->width);
    readRows(in, map, /*planes=*/1, [&](int y, const uint8_t *indexes) {
        // Rows below the picture are still unpacked but not stored, so that the reader stands at
        // the next command afterwards.
        if (y >= picture->height)
            return;
        const VN_Picture row = VN_pictureFromRow(*picture, y);
        for (int x = 0; x < width; ++x) {
            const size_t entry = size_t(3) * indexes[x];
            // An index without an entry becomes black. With 16 entries the table has 48 bytes:
            // index 15 starts at 45 and is known, index 16 starts at 48 and is not.
            const bool isKnown = entry < colours.size();
            row.red[x] = isKnown ? colours[entry] : 0;
            row.green[x] = isKnown ? colours[entry + 1] : 0;
            row.blue[x] = isKnown ? colours[entry + 2] : 0;
        }
    });

    return true;
}

static bool readDirect(ByteReader &in, VN_Picture *picture)
{
    // Direct pixels have a base address of 4 bytes before the map, and no colour table after it.
    in.skip(4);
    const Pixmap map = readPixmap(in);
    in.skip(18);
    if (map.depth < 32) {
        VN_displayStatusError("Sorry, cannot handle less than 32 Bits per pixel");
        return false;
    }
    // Packing 4 stores the planes of a row one after the other; 0 is read in the same way.
    if ((map.packing != 0 && map.packing != 4) || map.components < 3 || map.components > 4) {
        VN_displayStatusError("Sorry, cannot handle this packing of pixels");
        return false;
    }

    const bool hasAlpha = map.components == 4;
    // The alpha plane is only added when a command brings one, and a later command reuses it. It
    // starts with zeros, so pixels that no command covers are transparent.
    if (hasAlpha && !picture->alpha) {
        picture->alpha = static_cast<uint8_t *>(VN_calloc(picture->width, picture->height));
        if (!picture->alpha)
            return false;
    }
    const int width = std::min<int>(map.width, picture->width);
    readRows(in, map, map.components, [&](int y, const uint8_t *from) {
        if (y >= picture->height)
            return;
        const VN_Picture row = VN_pictureFromRow(*picture, y);
        // Alpha comes first in the file. Without it the nullptr is passed over and from stays at
        // the red plane.
        for (uint8_t *plane : {hasAlpha ? row.alpha : nullptr, row.red, row.green, row.blue})
            if (plane) {
                std::copy_n(from, width, plane);
                // Advances by the width of the map, not by the number of copied pixels. If the map
                // has 100 pixels and the picture 80, 80 are copied but the next plane starts 100
                // bytes further.
                from += map.width;
            }
    });

    return true;
}

static bool readCommand(ByteReader &in, int opcode, VN_Picture *picture)
{
    switch (opcode) {
    case PICT_CLIP: {
        const int size = in.big16();
        // The size includes its own two bytes: a plain rectangle has size 10, of which 8 bytes are
        // left to skip. A size below 2 is impossible and ends the reading.
        in.skip(size - std::min(size, 2));
        return size >= 2;
    }
    case PICT_INDEXED:
        return readIndexed(in, picture);
    case PICT_DIRECT:
        return readDirect(in, picture);
    case PICT_LONG_COMMENT:
        // The kind of the comment comes before its length.
        in.skip(2);
        in.skip(in.big16());
        return true;
    case PICT_COMPRESSED:
        VN_displayStatusError("Sorry, cannot handle compressed files");
        return false;
    }

    const int size = dataSize(opcode);
    if (size < 0)
        vn_printMessage(VN_SEVERITY_WARNING, "Opcode 0x%x is not supported!\n", opcode);
    in.skip(std::max(size, 0));

    return true;
}

static bool decode(ByteReader &in, VN_Picture *picture, int macBinary)
{
    // The value of macBinary is itself added as a number of bytes. The 2 skips the size field,
    // which is not used.
    in.moveTo(size_t(frontSize) + macBinary + 2);
    const int top = int16_t(in.big16()), left = int16_t(in.big16());
    const int bottom = int16_t(in.big16()), right = int16_t(in.big16());
    int version = 0;
    // Zero words before the version are passed over.
    while (!in.ended && version == 0)
        version = in.big16();
    if (version != PICT_VERSION || in.big16() != 0x02FF) {
        VN_displayStatusError("This is not a PICT version 2 file.\n");
        return false;
    }
    if (!makePlanes(picture, right - left, bottom - top, /*alpha=*/false))
        return false;

    // A file without an end command is accepted as well; the loop then ends when no whole opcode
    // is left.
    while (in.left() >= 2) {
        const int opcode = in.big16();
        if (opcode == PICT_END)
            break;
        if (!readCommand(in, opcode, picture))
            return false;
        // Commands start at even positions, while packed rows can end at an odd one.
        if (in.position() % 2 && in.left())
            in.skip(1);
    }

    return true;
}

static void writeRectangle(ByteWriter &out, const VN_Picture &picture)
{
    for (int side : {0, 0, int{picture.height}, int{picture.width}})
        out.big16(side);
}

// Stores a row without compression, with a header byte before each 128 bytes. Returns the length
static int packPlainly(const std::vector<uint8_t> &row, uint8_t *packed)
{
    // Each header byte holds the count minus one. A row of 300 bytes becomes blocks of 128, 128
    // and 44, together 303 bytes.
    uint8_t *to = packed;
    for (size_t start = 0, count; start < row.size(); start += count) {
        count = std::min<size_t>(row.size() - start, 128);
        *to++ = uint8_t(count - 1);
        to = std::copy_n(row.data() + start, count, to);
    }
    return int(to - packed);
}

static bool encode(ByteWriter &out, const VN_Picture &picture)
{
    const int width = picture.width, planes = picture.alpha ? 4 : 3;
    // The bytes per row must stay below the flag in the highest bit: 8191 * 4 = 32764 still fits,
    // 8192 * 4 = 32768 does not.
    if (width >= 0x8000 / 4) {
        vn_printMessage(VN_SEVERITY_ERROR, "A PICT file holds at most %d pixels in a row\n", 0x8000 / 4 - 1);
        return false;
    }

    // 72 dots per inch as a fixed-point number with 16 bits after the point.
    constexpr uint32_t resolution = 72 << 16;
    // The two bytes after the front are the size, which is filled in at the end.
    out.zeros(frontSize + 2);
    writeRectangle(out, picture);
    out.big16(PICT_VERSION);
    out.big16(0x02FF);
    out.big16(PICT_HEADER);
    // Six values of 4 bytes give the 24 bytes that dataSize states for this command.
    for (uint32_t value : {uint32_t(-1), 0u, 0u, uint32_t(width) << 16, uint32_t(picture.height) << 16, 0u})
        out.big32(value);
    out.big16(PICT_CLIP);
    out.big16(10);
    writeRectangle(out, picture);

    out.big16(PICT_DIRECT);
    out.big32(0xFF);
    // Four bytes per pixel even without alpha, since the depth is given as 32 bits. readRows
    // derives the width of the length field from this value.
    out.big16(width * 4 | 0x8000);
    writeRectangle(out, picture);
    out.big16(0);
    out.big16(4); // packing: each plane of a row separately
    out.big32(0);
    out.big32(resolution);
    out.big32(resolution);
    for (int value : {16, 32, planes, 8})
        out.big16(value);
    out.zeros(12);
    writeRectangle(out, picture);
    writeRectangle(out, picture);
    out.big16(0x40);

    const bool isShort = width * 4 < 251; // the length of a row is stored in one byte
    std::vector<uint8_t> row(size_t(width) * planes), packed(row.size() + row.size() / 3 + 2);
    for (int y = 0; y < picture.height; ++y) {
        const VN_Picture from = VN_pictureFromRow(picture, y);
        // vn_packBit gets the address of buffer and may move it, so it is set anew for each row
        // and the result is taken from packed.
        uint8_t *to = row.data(), *buffer = packed.data();
        for (const uint8_t *plane : {from.alpha, from.red, from.green, from.blue})
            if (plane)
                to = std::copy_n(plane, width, to);
        int length = int(vn_packBit(&buffer, row.data(), int64_t(row.size())));
        // A short row has at most 62 pixels, or 248 bytes with alpha. Stored plainly it needs two
        // header bytes, so its 250 bytes fit the one-byte length.
        if (isShort && length > 255) // packing can enlarge a row by up to a third
            length = packPlainly(row, packed.data());
        if (isShort)
            out.byte(length);
        else
            out.big16(length);
        out.append(packed.data(), length);
    }
    out.zeros(out.size() % 2);
    out.big16(PICT_END);
    // The size counts from its own field and is only known now.
    out.patch16(frontSize, int(out.size() - frontSize));

    return true;
}

int VN_pictureReadPict(const char *name, VN_Picture *picture, int macBinary)
{
    return readForeign(name, ".pict", picture,
                       [=](ByteReader &in, VN_Picture *to) { return decode(in, to, macBinary); }) == 1;
}

int VN_pictureWritePict(const char *name, VN_Picture *picture, int macBinary)
{
    return writeForeign(name, "pict pct", picture, [=](ByteWriter &out, const VN_Picture &from) {
        if (!encode(out, from))
            return false;
        // This comes last because the positions used by encode count from the start of the bytes.
        if (macBinary)
            wrapMacBinary(out, name, "PICT");
        return true;
    });
}
