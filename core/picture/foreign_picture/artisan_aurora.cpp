/*
 * Converts between planes and two simple layouts: Artisan keeps whole planes or indexes, Aurora
 * mixes the channels of each pixel. Decoders read the header, have makePlanes check the size and
 * allocate, and then copy what the file holds; encoders append to a ByteWriter in memory. If
 * pixels are missing, the decoders still return true and leave `ended` set, from which readForeign
 * knows that the file was cut.
 */
#include <algorithm>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/foreign_picture/decoders.h"
#include "core/picture/picture.h"

// Two formats without compression.

// --- Artisan: one plane after the other, or indexes into three tables

constexpr uint32_t artisanMagic = 0xDEB88BED;
enum ArtisanKind { ARTISAN_RGB = 1, ARTISAN_MAPPED = 2, ARTISAN_RGBA = 3 };

bool decodeArtisan(ByteReader &in, VN_Picture *picture)
{
    // Declarators are evaluated from left to right, so the numbers are read in the order of the
    // file. This wouldn't be certain for arguments of one call.
    const uint32_t magic = in.big32(), kind = in.big32();
    // The third number is the length of a block before the size. If it goes beyond the end,
    // `ended` is set and the size reads as 0.
    in.skip(in.big32());
    const uint32_t width = in.big32(), height = in.big32();
    // Width and height stay unsigned until makePlanes takes them as 64-bit numbers, so 0xFFFFFFFF
    // is refused as too large and can't turn into -1.
    if (in.ended || magic != artisanMagic || kind < ARTISAN_RGB || kind > ARTISAN_RGBA ||
        !makePlanes(picture, width, height, kind == ARTISAN_RGBA))
        return false;

    const size_t pixels = size_t(width) * height;
    uint8_t *const planes[] = {picture->red, picture->green, picture->blue, picture->alpha};
    if (kind != ARTISAN_MAPPED) {
        // The alpha plane is null for ARTISAN_RGB, which leaves three planes to read. A plane that
        // is cut short keeps the bytes it got.
        for (uint8_t *plane : planes)
            if (plane)
                in.copy(plane, pixels);
        return true;
    }

    const uint8_t *const tables = in.nextBytes(3 * 256);
    // nextBytes gives nothing at all if too few bytes are left. Asking only for the available ones
    // keeps the first part of a cut picture, but `ended` must then be set by hand.
    const size_t available = std::min(pixels, in.left());
    const uint8_t *const indexes = in.nextBytes(available);
    in.ended |= available < pixels;
    // The tables for red, green and blue follow each other: index 10 takes its red from byte 10,
    // green from 266 and blue from 522.
    for (int k = 0; tables && k < 3; ++k)
        for (size_t i = 0; i < available; ++i)
            planes[k][i] = tables[256 * k + indexes[i]];

    // Without complete tables no index has a colour, so the file is refused, not filled with 0.
    return tables != nullptr;
}

static bool encodeArtisan(ByteWriter &out, const VN_Picture &picture)
{
    for (uint32_t value : {artisanMagic, uint32_t(picture.alpha ? ARTISAN_RGBA : ARTISAN_RGB), 0u,
                           uint32_t(picture.width), uint32_t(picture.height)})
        out.big32(value);
    for (const uint8_t *plane : {picture.red, picture.green, picture.blue, picture.alpha})
        if (plane)
            out.append(plane, size_t(picture.width) * picture.height);

    return true;
}

int VN_pictureReadArtisan(const char *name, VN_Picture *picture)
{
    return readForeign(name, ".art", picture, decodeArtisan) == 1;
}

int VN_pictureWriteArtisan(const char *name, VN_Picture *picture)
{
    return writeForeign(name, "art", picture, encodeArtisan);
}

// --- Aurora: red, green, blue and alpha of each pixel, the lowest row first; little-endian

bool decodeAurora(ByteReader &in, VN_Picture *picture)
{
    in.skip(4);
    const int width = in.little16(), height = in.little16();
    if (in.ended || !makePlanes(picture, width, height, /*alpha=*/true))
        return false;

    // The file begins with the lowest row, so in a cut file the upper rows are missing and stay 0,
    // alpha included.
    for (int y = height - 1; y >= 0; --y) {
        const VN_Picture row = VN_pictureFromRow(*picture, y);
        const uint8_t *pixel = in.nextBytes(size_t(4) * width);
        for (int x = 0; pixel && x < width; ++x, pixel += 4) {
            row.red[x] = pixel[0];
            row.green[x] = pixel[1];
            row.blue[x] = pixel[2];
            row.alpha[x] = pixel[3];
        }
    }

    return true;
}

static bool encodeAurora(ByteWriter &out, const VN_Picture &picture, int alpha)
{
    out.zeros(4);
    out.little16(picture.width);
    out.little16(picture.height);
    // One buffer serves all rows; each row overwrites every byte of it.
    std::string pixels(size_t(4) * picture.width, 0);
    for (int y = picture.height - 1; y >= 0; --y) {
        const VN_Picture row = VN_pictureFromRow(picture, y);
        char *pixel = pixels.data();
        for (int x = 0; x < row.width; ++x, pixel += 4) {
            pixel[0] = char(row.red[x]);
            pixel[1] = char(row.green[x]);
            pixel[2] = char(row.blue[x]);
            pixel[3] = char(row.alpha ? row.alpha[x] : alpha);
        }
        out.bytes += pixels;
    }

    return true;
}

int VN_pictureReadAurora(const char *name, VN_Picture *picture)
{
    return readForeign(name, ".sim", picture, decodeAurora) == 1;
}

int writeAurora(const char *name, const VN_Picture *picture, int alpha)
{
    // A PictureEncoder has no parameter for alpha, so the lambda carries it along. It is used only
    // if the picture has no alpha plane.
    return writeForeign(name, "sim", picture, [alpha](ByteWriter &out, const VN_Picture &from) {
        return encodeAurora(out, from, alpha);
    });
}

int VN_pictureWriteAurora(const char *name, VN_Picture *picture)
{
    return writeAurora(name, picture, /*alpha=*/255);
}
