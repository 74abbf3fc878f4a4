/*
 * Reads and writes pixels that have no header, either as one file for each plane or as one file
 * with interleaved channels. As the files do not tell their size, the caller must set width and
 * height before reading. Files that are too short or too long are accepted: only the pixels
 * present in both the file and the picture are copied. The readers create the planes themselves,
 * the writers use those of the picture.
 */
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "core/picture/foreign_picture.h"
#include "core/picture/foreign_picture/bytes.h"
#include "core/picture/picture.h"

// Formats that consist only of pixels.

// --- a file for each plane

static constexpr const char *planeSuffixes[] = {".r", ".g", ".b", ".a"};

// The name of any of the files stands for all of them.
static std::string withoutPlaneSuffix(const std::string &name)
{
    // A name that consists only of a suffix, such as ".r", is kept, since the rest would be empty.
    for (const char *suffix : planeSuffixes)
        if (name.size() > 2 && name.compare(name.size() - 2, 2, suffix) == 0)
            return name.substr(0, name.size() - 2);

    return name;
}

int VN_pictureReadRaw(const char *name, VN_Picture *picture)
{
    const std::string base = withoutPlaneSuffix(name);
    std::string planes[4];
    // All files are read before the planes are created, because only the last one decides whether
    // there is an alpha plane. The three colours are required, and only their absence is reported.
    for (int k = 0; k < 4; ++k) {
        const bool isThere =
            readBytes((base + planeSuffixes[k]).c_str(), /*suffix=*/nullptr, /*report=*/k < 3, &planes[k]);
        if (!isThere && k < 3)
            return 0;
        if (!isThere)
            planes[k].clear();
        if (k == 3 && !makePlanes(picture, picture->width, picture->height, isThere))
            return 0;
    }

    uint8_t *const to[] = {picture->red, picture->green, picture->blue, picture->alpha};
    for (int k = 0; k < 4; ++k)
        if (to[k])
            memcpy(to[k], planes[k].data(),
                   std::min(planes[k].size(), size_t(picture->width) * picture->height));

    return 1;
}

int VN_pictureWriteRaw(const char *name, VN_Picture *picture)
{
    if (picture->width < 1 || picture->height < 1)
        return tellAbout("The picture for %s has no size or no colours\n", name);

    const std::string base = withoutPlaneSuffix(name);
    const uint8_t *const planes[] = {picture->red, picture->green, picture->blue, picture->alpha};
    const size_t size = size_t(picture->width) * picture->height;
    for (int k = 0; k < 4; ++k) {
        const std::string path = base + planeSuffixes[k];
        const bool isAlpha = k == 3;
        if (isAlpha && !planes[k] && access(path.c_str(), F_OK) != 0)
            break; // an existing alpha file is overwritten below, since it would be read with the new picture
        // A missing colour plane is written as 0, a missing alpha plane as opaque.
        const std::string bytes = planes[k] ? std::string(reinterpret_cast<const char *>(planes[k]), size)
                                            : std::string(size, isAlpha ? '\xFF' : '\0');
        // The files are written one by one, so a failure leaves the earlier ones on disk.
        if (!writeBytes(path.c_str(), bytes))
            return 0;
    }

    return 1;
}

// --- interleaved

static bool readPixels(const std::string &bytes, int channels, VN_Picture *picture)
{
    if (!makePlanes(picture, picture->width, picture->height, channels == 4))
        return false;

    // Only whole pixels count: 10 bytes with 3 channels give 3 pixels, and the last byte is
    // ignored.
    const size_t pixels = std::min(size_t(picture->width) * picture->height, bytes.size() / channels);
    uint8_t *const to[] = {picture->red, picture->green, picture->blue, picture->alpha};
    for (int k = 0; k < channels; ++k)
        for (size_t i = 0; i < pixels; ++i)
            to[k][i] = uint8_t(bytes[channels * i + k]);

    return true;
}

int VN_pictureReadRgb(const char *name, VN_Picture *picture)
{
    // On entry the alpha pointer serves as a request for alpha, so it must be looked at before the
    // next line clears it.
    const bool wantsAlpha = picture->alpha != nullptr;
    picture->red = picture->green = picture->blue = picture->alpha = nullptr;

    std::string bytes;
    // Without a wish for alpha, .rgb is tried first and .rgba second; with it, only .rgba will do.
    if (!wantsAlpha && readBytes(name, ".rgb", /*report=*/false, &bytes))
        return readPixels(bytes, /*channels=*/3, picture);
    if (readBytes(name, ".rgba", /*report=*/false, &bytes))
        return readPixels(bytes, /*channels=*/4, picture);

    return tellAbout("Cannot open %s as .rgb or .rgba\n", name);
}

int VN_pictureWriteRgb(const char *name, VN_Picture *picture, int withAlpha)
{
    return writeForeign(
        name, withAlpha ? "rgba" : "rgb", picture, [=](ByteWriter &out, const VN_Picture &from) {
            const size_t pixels = size_t(from.width) * from.height, channels = withAlpha ? 4 : 3;
            // The size is set in advance because the loop writes through a pointer and does not
            // append.
            out.bytes.resize(channels * pixels);
            char *to = out.bytes.data();
            for (size_t i = 0; i < pixels; ++i, to += channels) {
                to[0] = char(from.red[i]);
                to[1] = char(from.green[i]);
                to[2] = char(from.blue[i]);
                // A picture without alpha still yields four channels if they are asked for, with
                // opaque pixels.
                if (withAlpha)
                    to[3] = char(from.alpha ? from.alpha[i] : 255);
            }
            return true;
        });
}
