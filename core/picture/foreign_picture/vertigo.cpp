/*
 * Turns the bytes of a Vertigo picture into the planes of a VN_Picture and back. decode reads the
 * header at fixed positions, refuses what it can't represent before it makes the planes, and then
 * unpacks the rows in sequence. encode writes the same layout, so a change on one side must be
 * matched on the other, and goes back to fill in the row table as it learns where each row begins.
 */
#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Vertigo pictures: a header, a table of rows, and the rows from the bottom up, with each channel packed separately.
// The file may contain only a window of the picture.

constexpr uint32_t magic = 458;
constexpr int headerSize = 232;
// The bits go down in the order in which a row's channels are packed, so VERTIGO_RED >> k is the
// bit of planes[k]: 8, 4, 2, 1.
enum VertigoChannel { VERTIGO_RED = 8, VERTIGO_GREEN = 4, VERTIGO_BLUE = 2, VERTIGO_ALPHA = 1 };
enum VertigoFields { VERTIGO_FRAME, VERTIGO_ODD, VERTIGO_EVEN, VERTIGO_MIXED }; // higher values: mixed, too

static bool decode(ByteReader &in, VN_Picture *picture, bool windowOnly)
{
    const uint32_t first = in.big32();
    in.moveTo(96);
    const uint32_t second = in.big32();
    const bool hasSquarePixels = in.byte() != 0;
    const int channels = in.byte() & 15;
    in.moveTo(110);
    const int fields = in.byte();
    in.moveTo(118);
    const int32_t width = int32_t(in.big32()), height = int32_t(in.big32());
    const bool isYuv = in.byte() == 1;
    in.skip(1);
    const int32_t left = int32_t(in.big32()), right = int32_t(in.big32());
    const int32_t bottom = int32_t(in.big32()), top = int32_t(in.big32());
    in.moveTo(headerSize);
    if (in.ended || first != magic || second != magic)
        return false;
    if (fields >= VERTIGO_MIXED || isYuv) {
        vn_printMessage(VN_SEVERITY_ERROR,
                        isYuv ? "Cannot convert Vertigo YUV file!" : "Mixed fields are not supported!");
        return false;
    }
    // The sides are inclusive. These checks keep the window inside the picture, so that the
    // unpacked rows stay within the planes.
    if (left < 0 || left > right || right >= width || bottom < 0 || bottom > top || top >= height)
        return false;

    const int windowWidth = right - left + 1, windowHeight = top - bottom + 1;
    if (!makePlanes(picture, windowOnly ? windowWidth : width, windowOnly ? windowHeight : height,
                    channels & VERTIGO_ALPHA))
        return false;
    // Without square pixels the picture fills a 4:3 frame: 640 by 480 gives 480 / 480 = 1, and 720
    // by 486 gives 486 / 540 = 0.9.
    picture->ratio = hasSquarePixels ? 1 : float(picture->height / (picture->width * 0.75));
    picture->fields = int16_t(fields == VERTIGO_FRAME ? int{VN_FIELD_BOTH} : fields);

    in.skip(size_t(6) * windowHeight); // skips the table, since the rows lie one after the other
    // `lowest` is the plane row of the first row in the file: for the whole picture, a height of
    // 480 and a bottom of 10 give 480 - 1 - 10 = 469.
    const int x = windowOnly ? 0 : left, lowest = picture->height - 1 - (windowOnly ? 0 : bottom);
    uint8_t *const planes[] = {picture->red, picture->green, picture->blue, picture->alpha};
    for (int y = 0; y < windowHeight && !in.ended; ++y)
        for (int k = 0; k < 4; ++k)
            if (channels & VERTIGO_RED >> k)
                unpackRuns(in, planes[k] + int64_t{lowest - y} * picture->width + x, windowWidth);

    return true;
}

static bool encode(ByteWriter &out, const VN_Picture &picture)
{
    const int alphaBits = picture.alpha ? 8 : 0;
    out.big32(magic);
    out.text("@(#).pic     1986/06/01 1.01", 36);
    out.zeros(56);
    out.big32(magic);
    out.byte(0); // pixels not square: the picture fills a 4:3 frame
    out.byte(VERTIGO_RED | VERTIGO_GREEN | VERTIGO_BLUE | (picture.alpha ? VERTIGO_ALPHA : 0));
    for (int bits : {8, 8, 8, alphaBits})
        out.byte(bits);
    out.zeros(4);
    out.byte(picture.fields == VN_FIELD_ODD || picture.fields == VN_FIELD_EVEN ? picture.fields
                                                                               : int{VERTIGO_FRAME});
    out.zeros(7);
    out.big32(picture.width);
    out.big32(picture.height);
    out.zeros(2);
    for (int value : {0, picture.width - 1, 0, picture.height - 1})
        out.big32(value);
    // Fills up to headerSize: the fields so far take 144 bytes, and 144 + 88 = 232.
    out.zeros(88);

    const size_t table = out.size();
    out.zeros(size_t(6) * picture.height);
    for (int y = 0; y < picture.height; ++y) {
        const VN_Picture row = VN_pictureFromRow(picture, picture.height - 1 - y);
        const size_t start = out.size();
        for (const uint8_t *plane : {row.red, row.green, row.blue, row.alpha})
            if (plane)
                packRuns(out, plane, row.width, /*shortestLast=*/3);
        if (out.size() - start > UINT16_MAX)
            return false; // the table has only 16 bits for the length of a row
        // An entry has 6 bytes: a 32-bit offset from the start of the output and a 16-bit length.
        out.patch32(table + size_t(6) * y, uint32_t(start));
        out.patch16(table + size_t(6) * y + 4, int(out.size() - start));
    }

    // The offsets were cut to 32 bits above, so a larger file would have wrong ones and is
    // refused.
    return out.size() <= UINT32_MAX;
}

int VN_pictureReadVertigo(const char *name, VN_Picture *picture, int window)
{
    return readForeign(name, ".pic", picture,
                       [=](ByteReader &in, VN_Picture *to) { return decode(in, to, window); }) == 1;
}

int VN_pictureWriteVertigo(const char *name, VN_Picture *picture)
{
    return writeForeign(name, "pic vertigo", picture, encode);
}
