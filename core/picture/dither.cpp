#include "core/picture/dither.h"

#include <algorithm>
#include <math.h>
#include <vector>

#include "core/picture/picture.h"
#include "core/picture/picture_fields.h"
#include "core/picture/sample_colour.h"
#include "core/system/alloc.h"
#include "core/system/vector.h"

// The error that a row passes to the next one, with an extra pixel at each end for errors beyond the border.
using ErrorRow = std::vector<VN_RGB>;

static float clampByte(float value)
{
    return value > 0 ? std::min(value, 255.0f) : 0; // NaN gives 0
}

// Rounds a row in place. `error` has the errors of the row above, and afterwards those of this row. With clampFirst,
// values above white are cut off; else the excess is passed to the neighbours.
static void diffuse(std::vector<VN_RGB> &row, ErrorRow &error, bool clampFirst)
{
    const size_t width = row.size();
    for (size_t i = 0; i < width; ++i) {
        row[i].red += error[i + 1].red;
        row[i].green += error[i + 1].green;
        row[i].blue += error[i + 1].blue;
    }
    std::fill(error.begin(), error.end(), VN_RGB{});

    for (size_t i = 0; i < width; ++i)
        for (float VN_RGB::*channel : {&VN_RGB::red, &VN_RGB::green, &VN_RGB::blue}) {
            float &value = row[i].*channel;
            const float wanted = clampFirst ? clampByte(value) : value;
            value = clampByte(rintf(wanted));

            const float rest = wanted - value;
            if (!(fabsf(rest) > 0.0001f))
                continue;
            if (i + 1 < width)
                row[i + 1].*channel += rest * (7 / 16.0f);
            error[i].*channel += rest * (3 / 16.0f);
            error[i + 1].*channel += rest * (5 / 16.0f);
            error[i + 2].*channel += rest * (1 / 16.0f);
        }
}

// --- rendered rows

static struct {
    std::vector<VN_RGB> row;
    ErrorRow error;
    float noise;              // amplitude of the grain
    unsigned short random[3]; // state of a generator of its own, so that every frame gets the same grain
} frame;

void VN_fsDitherInit(float noise, int width)
{
    frame.row.assign(size_t(std::max(0, width)), {});
    frame.error.assign(frame.row.size() + 2, {});
    frame.noise = noise;
    // The state after srand48(54321)
    frame.random[0] = 0x330e;
    frame.random[1] = 54321;
    frame.random[2] = 0;
}

static float grain()
{
    return frame.noise * float(erand48(frame.random) - 0.5);
}

void VN_fsDitherScan(const VN_RGBAZO *row, unsigned char *r, unsigned char *g, unsigned char *b,
                     unsigned char *a, float *z)
{
    const size_t width = frame.row.size();
    for (size_t i = 0; i < width; ++i) {
        VN_RGB &colour = frame.row[i];
        colour = {255 * row[i].r, 255 * row[i].g, 255 * row[i].b};
        if (frame.noise != 0 && row[i].z != vn_noDistance) {
            colour.red += grain();
            colour.green += grain();
            colour.blue += grain();
        }
        a[i] = static_cast<unsigned char>(clampByte(255 * row[i].a));
        if (z)
            z[i] = row[i].z;
    }

    diffuse(frame.row, frame.error, /*clampFirst=*/true);
    for (size_t i = 0; i < width; ++i) {
        r[i] = static_cast<unsigned char>(frame.row[i].red);
        g[i] = static_cast<unsigned char>(frame.row[i].green);
        b[i] = static_cast<unsigned char>(frame.row[i].blue);
    }
}

// --- gradation

static VN_RGB between(VN_RGB a, VN_RGB b, float fraction)
{
    return {a.red + fraction * (b.red - a.red), a.green + fraction * (b.green - a.green),
            a.blue + fraction * (b.blue - a.blue)};
}

void VN_pictureMakeGradation(VN_Picture *picture, float r0, float g0, float b0, float r1, float g1, float b1,
                             float r2, float g2, float b2, float r3, float g3, float b3)
{
    if (!picture || picture->width <= 0 || picture->height <= 0)
        return;

    const size_t width = size_t(picture->width), height = size_t(picture->height);
    picture->ratio = 1;
    picture->fields = VN_FIELD_BOTH;
    picture->alpha = nullptr;
    picture->red = static_cast<uint8_t *>(VN_malloc(width * height));
    picture->green = static_cast<uint8_t *>(VN_malloc(width * height));
    picture->blue = static_cast<uint8_t *>(VN_malloc(width * height));
    if (!picture->red || !picture->green || !picture->blue) {
        VN_pictureDispose(picture);
        return;
    }

    // A side of one pixel has only the first colour
    const float stepX = width > 1 ? 1.0f / float(width - 1) : 0,
                stepY = height > 1 ? 1.0f / float(height - 1) : 0;
    std::vector<VN_RGB> row(width);
    ErrorRow error(width + 2);
    for (size_t y = 0; y < height; ++y) {
        const VN_RGB left = between({r0, g0, b0}, {r2, g2, b2}, float(y) * stepY);
        const VN_RGB right = between({r1, g1, b1}, {r3, g3, b3}, float(y) * stepY);
        for (size_t x = 0; x < width; ++x)
            row[x] = between(left, right, float(x) * stepX);

        diffuse(row, error, /*clampFirst=*/false);
        for (size_t x = 0; x < width; ++x) {
            picture->red[y * width + x] = uint8_t(row[x].red);
            picture->green[y * width + x] = uint8_t(row[x].green);
            picture->blue[y * width + x] = uint8_t(row[x].blue);
        }
    }
}
