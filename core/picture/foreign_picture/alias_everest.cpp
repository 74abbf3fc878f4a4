/*
 * Turns whole files of both formats into planes and back, in memory. The public functions give a
 * name and a decoder or encoder to readForeign or writeForeign, which open the files, show
 * messages and free the planes after a failed read. The decoders check the header and let
 * makePlanes allocate before they store a pixel, so what a cut file lacks stays 0. Both encoders
 * get their runs from packColours and write the colours in their own byte order.
 */
#include <string.h>

#include <algorithm>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/foreign_picture/decoders.h"
#include "core/picture/picture.h"

// Two formats that store runs of pixels in four bytes: a count and a colour. Alias stores blue first, Everest red
// first.

namespace
{
// Runs never continue in the next row.
template <class Put>
void packColours(const VN_Picture &picture, Put put)
{
    for (int y = 0; y < picture.height; ++y) {
        const VN_Picture row = VN_pictureFromRow(picture, y);
        const uint8_t *red = row.red, *green = row.green, *blue = row.blue;
        // The count has to fit into one byte, so 600 equal pixels in a row become packets of 255,
        // 255 and 90.
        for (int at = 0, n; at < row.width; at += n) {
            n = 1;
            while (n < 255 && at + n < row.width && red[at + n] == red[at] && green[at + n] == green[at] &&
                   blue[at + n] == blue[at])
                ++n;
            put(n, red[at], green[at], blue[at]);
        }
    }
}

// `colour` is red, green, blue, whatever the order in the file. The range isn't checked here:
// callers clip `count` to the pixels that remain.
void fill(const VN_Picture &picture, int64_t at, int64_t count, const uint8_t *colour)
{
    memset(picture.red + at, colour[0], count);
    memset(picture.green + at, colour[1], count);
    memset(picture.blue + at, colour[2], count);
}
} // namespace

// --- Alias

bool decodeAlias(ByteReader &in, VN_Picture *picture)
{
    const int width = in.big16(), height = in.big16();
    in.skip(6); // offsets and bits per pixel
    if (in.ended || !makePlanes(picture, width, height, /*alpha=*/false))
        return false;

    const int64_t pixels = int64_t{width} * height;
    // `at` counts through the whole picture, so a run may cross the end of a row here, although
    // packColours never writes such runs. A count of 0 paints nothing, and the loop goes on with
    // the next four bytes.
    for (int64_t at = 0, n; at < pixels; at += n) {
        const uint8_t *run = in.nextBytes(4);
        if (!run)
            break;
        // Clips the last run, which could otherwise write beyond the planes.
        n = std::min<int64_t>(run[0], pixels - at);
        const uint8_t colour[] = {run[3], run[2], run[1]};
        fill(*picture, at, n, colour);
    }

    return true;
}

static bool encodeAlias(ByteWriter &out, const VN_Picture &picture)
{
    // The last three numbers are the six bytes that decodeAlias skips.
    for (int value : {int{picture.width}, int{picture.height}, 0, picture.height - 1, 24})
        out.big16(value);
    packColours(picture, [&](int count, int red, int green, int blue) {
        out.bytes += {char(count), char(blue), char(green), char(red)};
    });

    return true;
}

int VN_pictureReadAlias(const char *name, VN_Picture *picture)
{
    // readForeign returns -1 if there is no such file, which would count as true; the comparison
    // makes it 0.
    return readForeign(name, ".als", picture, decodeAlias) == 1;
}

int VN_pictureWriteAlias(const char *name, VN_Picture *picture)
{
    return writeForeign(name, "als", picture, encodeAlias);
}

// --- Everest, whose numbers are little-endian

enum EverestStorage { EVEREST_PLAIN = 1, EVEREST_RUNS = 2 };
constexpr int everestHeader = 1024;

bool decodeEverest(ByteReader &in, VN_Picture *picture)
{
    in.skip(4);
    const int storage = in.little16();
    const bool isBottomFirst = in.little16() == 1;
    in.skip(6);
    const int width = in.little16(), height = in.little16();
    // Pixels start at byte 1024, however little of the header was used. A shorter file sets
    // `ended` here and is refused.
    in.moveTo(everestHeader);
    if (in.ended || (storage != EVEREST_PLAIN && storage != EVEREST_RUNS) ||
        !makePlanes(picture, width, height, /*alpha=*/false))
        return false;

    // A count of 0 fills the row with the last colour. A run that is longer than its row continues in the next one.
    uint8_t colour[3] = {};
    int count = 0;
    for (int y = 0; y < height && !in.ended; ++y) {
        const VN_Picture row = VN_pictureFromRow(*picture, isBottomFirst ? height - 1 - y : y);
        if (storage == EVEREST_PLAIN) {
            // A plain row that is cut short stays 0 as a whole, since nextBytes returns null
            // unless all its bytes are there.
            const uint8_t *pixel = in.nextBytes(size_t(3) * width);
            for (int x = 0; pixel && x < width; ++x, pixel += 3)
                fill(row, x, 1, pixel);
            continue;
        }
        // `count` outlives the row: with a width of 4, a run of 6 fills one row and the first 2
        // pixels of the next, and only then is another packet read.
        for (int x = 0, n; x < width; x += n, count -= n) {
            if (count == 0) {
                const uint8_t *run = in.nextBytes(4);
                if (!run)
                    break;
                count = run[0];
                if (count == 0)
                    count = width - x;
                else
                    memcpy(colour, run + 1, 3);
            }
            n = std::min(count, width - x);
            fill(row, x, n, colour);
        }
    }

    return true;
}

static bool encodeEverest(ByteWriter &out, const VN_Picture &picture)
{
    out.append("II", 2);
    // After the two letters, these put the storage at byte 4, the row order at byte 6 (0: top row
    // first) and the size at bytes 14 and 16, where decodeEverest looks for them.
    for (int value : {everestHeader, int{EVEREST_RUNS}, 0, 1, 0, 0, int{picture.width}, int{picture.height},
                      0, 0, 0xFFFF, 0xFFFF})
        out.little16(value);
    out.zeros(everestHeader - out.size());
    packColours(picture, [&](int count, int red, int green, int blue) {
        out.bytes += {char(count), char(red), char(green), char(blue)};
    });

    return true;
}

int VN_pictureReadEverest(const char *name, VN_Picture *picture)
{
    return readForeign(name, ".ima", picture, decodeEverest) == 1;
}

int VN_pictureWriteEverest(const char *name, VN_Picture *picture)
{
    return writeForeign(name, "ima", picture, encodeEverest);
}
