/*
 * Merges one picture into another, writing the result into the planes of the frame.
 * vn_layPicture() does the main work: it clips the layer to the frame, compares depths if there
 * are some, and has each channel value computed by mergedValue() or over(). vn_layGlow() calls it
 * twice, first to copy the layer's shape into an empty picture and at the end to add the light
 * that copyBrightEdges() and spread() have put there. Rows are stored from the top, while y counts
 * from the bottom.
 */
#include "editor/picture/lay_picture.h"

#include <stdlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "core/picture/picture.h"
#include "core/picture/picture_planes.h"
#include "core/system/status.h"

// The top value must already be multiplied by its alpha. Top 100 with alpha 128 over 200 gives 100
// + (200 * 127 + 127) / 255 = 200. The limit catches tops brighter than their alpha allows.
static uint8_t over(int top, int below, int alpha)
{
    return uint8_t(std::min(255, top + (below * (255 - alpha) + 127) / 255));
}

// Returns `fraction` of a and the rest from b.
static uint8_t mixed(int a, int b, float fraction)
{
    // A fraction outside 0 to 1 goes beyond a or b, hence the clamp: 200 and 100 give 125 at 0.25,
    // but 300, cut to 255, at 2.
    return uint8_t(std::clamp(float(a - b) * fraction + float(b), 0.0f, 255.0f));
}

// Returns a channel of a pixel after the layer is laid over it. alpha: of the layer
static uint8_t mergedValue(vn_LayerMode mode, int below, int top, int alpha, float factor)
{
    switch (mode) {
    case VN_LAYER_OVER:
    case VN_LAYER_OVER_WIDE:
        return over(top, below, alpha);
    case VN_LAYER_MIX:
        return uint8_t(std::clamp((1 - double(factor)) * below + double(factor) * top, 0.0, 255.0));
    case VN_LAYER_LIGHTER:
        return uint8_t(std::max(below, top));
    case VN_LAYER_INVERSE_LIGHTER:
        // Where the layer is transparent the frame stays as it is, not inverted. Top 200 with
        // alpha 128 counts as 100, so over 60 the result is 255 - 100 = 155.
        return uint8_t(alpha ? 255 - std::max(below, top * alpha / 255) : below);
    case VN_LAYER_GLOW:
        // Adds light and never darkens for a positive factor: 100 below, top 80, alpha 255 and
        // factor 0.5 give 140. The 0.5 at the end rounds, as the cast cuts off.
        return uint8_t(std::clamp(float(below) + factor * float(top * alpha) / 255 + 0.5f, 0.0f, 255.0f));
    case VN_LAYER_DIFFERENCE:
        return uint8_t(abs(below - top));
    case VN_LAYER_OVER_PLAIN:
        // Unlike over(), this multiplies the top by its alpha itself: 200 with alpha 128 over 100
        // gives 38300 / 255 = 150.
        return uint8_t((below * (255 - alpha) + top * alpha) / 255);
    // For BRIGHTER, vn_layPicture() has already skipped the pixels where the frame wins.
    case VN_LAYER_COPY:
    case VN_LAYER_BRIGHTER:
        break;
    }
    return uint8_t(top);
}

static int lightOf(const VN_Picture &picture, size_t pixel)
{
    int sum = 0;
    for (const uint8_t *plane : {picture.red, picture.green, picture.blue})
        sum += plane ? plane[pixel] : 0;
    return sum;
}

// The frame needs all four planes, the layer may lack some. If layerDepths is given, depths must
// be too, with a value for each pixel of the frame.
void vn_layPicture(const VN_Picture &frame, const VN_Picture &layer, int x, int y, vn_LayerMode mode,
                   float factor, float *depths, const float *layerDepths)
{
    constexpr int outside = INT16_MAX + 1; // outside any picture
    // A layer 20 high at y 10 in a frame 100 high starts at row 100 - 10 - 20 = 70. The clamps
    // keep these sums from overflowing.
    const int left = std::clamp(x, -outside, outside),
              top = frame.height - std::clamp(y, -outside, outside) - layer.height; // row of the frame
    const bool hides = mode == VN_LAYER_COPY || mode == VN_LAYER_OVER || mode == VN_LAYER_OVER_WIDE;
    for (int row = std::max(0, -top); row < layer.height && top + row < frame.height; ++row)
        for (int column = std::max(0, -left); column < layer.width && left + column < frame.width; ++column) {
            const size_t from = size_t(row) * size_t(layer.width) + size_t(column);
            const size_t to = size_t(top + row) * size_t(frame.width) + size_t(left + column);
            // Decided for the pixel as a whole, so its channels don't come from different
            // pictures. On a tie the layer wins.
            if (mode == VN_LAYER_BRIGHTER && lightOf(frame, to) > lightOf(layer, from))
                continue;
            // In mode OVER_WIDE the layer's depths are laid out like the frame, not like the
            // layer.
            const float depth = layerDepths ? layerDepths[mode == VN_LAYER_OVER_WIDE ? to : from] : 0;
            // Larger depths are nearer, and at equal depth the layer is in front.
            const bool isBehind = layerDepths && depth < depths[to];
            // The frame's alpha is read before the loop overwrites it, so that all channels use
            // the old value.
            const int alpha = layer.alpha ? layer.alpha[from] : 255, frameAlpha = frame.alpha[to];
            for (uint8_t *VN_Picture::*channel : vn_pictureChannels) {
                const uint8_t *plane = layer.*channel;
                const int layerValue = plane ? plane[from] : channel == &VN_Picture::alpha ? 255 : 0;
                uint8_t &frameValue = (frame.*channel)[to];
                // A layer behind shows through where the frame is transparent, so the two change
                // places. Modes that don't hide the frame merge the same way at any depth.
                frameValue = isBehind && hides ? over(frameValue, layerValue, frameAlpha)
                                               : mergedValue(mode, frameValue, layerValue, alpha, factor);
            }
            // Transparent pixels of the layer leave the depth alone, or they would hide what is
            // laid later.
            if (layerDepths && !isBehind && alpha > 0)
                depths[to] = depth;
        }
}

// ---- Glow

namespace
{
// The light around the layer, in a picture as large as the frame. Its alpha is that of the layer.
struct Shine {
    explicit Shine(const VN_Picture &frame) : picture(frame)
    {
        for (size_t i = 0; i < planes.size(); ++i) {
            planes[i].resize(size_t(frame.width) * size_t(frame.height));
            picture.*vn_pictureChannels[i] = planes[i].data();
        }
    }
    // The picture points into the planes of its own object, so a copy would point into the wrong
    // one.
    Shine(const Shine &) = delete;

    std::array<std::vector<uint8_t>, 4> planes;
    VN_Picture picture;
};
} // namespace

// Copies the pixels beside the layer that are brighter than the layer's adjacent pixels.
static void copyBrightEdges(const VN_Picture &frame, const VN_Picture &shine)
{
    // Both lights come from the frame, so the layer must already be laid there. Nothing happens if
    // both pixels or neither belong to the layer.
    const auto copyIfBrighter = [&](size_t inside, size_t beside) {
        if (shine.alpha[inside] && !shine.alpha[beside] && lightOf(frame, beside) > lightOf(frame, inside))
            for (uint8_t *VN_Picture::*colour : {&VN_Picture::red, &VN_Picture::green, &VN_Picture::blue})
                (shine.*colour)[beside] = (frame.*colour)[beside];
    };
    const auto width = size_t(frame.width);
    for (int y = 0; y + 1 < frame.height; ++y)
        for (size_t x = 0; x + 1 < width; ++x) {
            const size_t pixel = size_t(y) * width + x;
            // Testing four neighbours in both directions also serves the opposite four. In the top
            // row the pixel stands in for its missing neighbour, which has no effect. The loops
            // end one short so that these indexes stay within the planes.
            for (const size_t other :
                 {pixel + 1, pixel + width, pixel + width + 1, y > 0 ? pixel - width + 1 : pixel}) {
                copyIfBrighter(pixel, other);
                copyIfBrighter(other, pixel);
            }
        }
}

// Each pixel of the layer gets the average light of the lit pixels and the layer's own around it. Light decreases with
// the distance.
static void spread(const VN_Picture &shine, int radius)
{
    const int width = shine.width, height = shine.height;
    std::vector<std::array<int, 3>> light(size_t(width) * size_t(height));
    std::vector<int> counted(size_t(width + 1) * size_t(height + 1)); // pixels above and left of a corner
    // The table has an extra row and column of zeros at the start. Clamping cuts off squares that
    // reach past the picture.
    const auto corner = [&](int x, int y) -> int & {
        return counted[size_t(std::clamp(y, 0, height)) * size_t(width + 1) +
                       size_t(std::clamp(x, 0, width))];
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const size_t from = size_t(y) * size_t(width) + size_t(x);
            const bool isLit = !shine.alpha[from] && lightOf(shine, from) > 0;
            corner(x + 1, y + 1) =
                corner(x, y + 1) + corner(x + 1, y) - corner(x, y) + (isLit || shine.alpha[from]);
            // With radius 4, a lit pixel at distance 2 gives half its light, and the corners of
            // the square, more than 4 away, give none. Radius 0 makes the loops empty, so there is
            // no division by 0.
            for (int v = std::max(0, y - radius + 1); isLit && v < std::min(height, y + radius); ++v)
                for (int u = std::max(0, x - radius + 1); u < std::min(width, x + radius); ++u) {
                    const size_t to = size_t(v) * size_t(width) + size_t(u);
                    const double fraction = 1 - std::hypot(u - x, v - y) / radius;
                    if (shine.alpha[to] && fraction > 0)
                        for (size_t i = 0; i < 3; ++i)
                            light[to][i] += int(fraction * (shine.*vn_pictureChannels[i])[from]);
                }
        }
    // A second pass, since lit pixels further down also add light to the rows above.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const size_t pixel = size_t(y) * size_t(width) + size_t(x);
            // Right and bottom are exclusive: radius 2 gives a square of 3 x 3. Four corners of
            // the table yield its count without visiting the pixels. Each lit pixel that gave
            // light is counted, so the average stays within 255.
            const int left = x - radius + 1, top = y - radius + 1, right = x + radius, bottom = y + radius;
            const int count =
                corner(right, bottom) - corner(left, bottom) - corner(right, top) + corner(left, top);
            for (size_t i = 0; shine.alpha[pixel] && i < 3; ++i)
                (shine.*vn_pictureChannels[i])[pixel] = uint8_t(light[pixel][i] / std::max(count, 1));
        }
}

void vn_layGlow(const VN_Picture &frame, const VN_Picture &layer, int x, int y, int radius, float factor)
{
    const Shine shine(frame);
    VN_Picture mask = layer;
    // Without colour planes the copy writes 0 for the colours, so just the layer's alpha enters
    // the shine. A layer without alpha counts as opaque.
    mask.red = mask.green = mask.blue = nullptr;
    vn_layPicture(shine.picture, mask, x, y, VN_LAYER_COPY, /*factor=*/0);
    copyBrightEdges(frame, shine.picture);
    spread(shine.picture, std::clamp<int>(radius, 0, INT16_MAX));
    // The lit pixels beside the layer have alpha 0 in the shine, so they add nothing and the glow
    // falls on the layer itself.
    vn_layPicture(frame, shine.picture, 0, 0, VN_LAYER_GLOW, factor);
}

// ---- Functions for two pictures

int compositePicture(VN_Picture *frame, VN_Picture *layer, short x, short y, short mode, float factor)
{
    // Layers given here have colours not yet multiplied by alpha, so both OVER modes change to the
    // one that multiplies.
    const bool isOver = mode == VN_LAYER_OVER || mode == VN_LAYER_OVER_WIDE;
    vn_layPicture(*frame, *layer, x, y, isOver ? VN_LAYER_OVER_PLAIN : vn_LayerMode(mode), factor);
    return 0;
}

// Changes the first picture in place. The factor is the share it keeps: 1 leaves it as it is, 0
// replaces it with the other.
void fadePicture(VN_Picture *picture, VN_Picture *other, float factor)
{
    if (picture->width != other->width || picture->height != other->height)
        return VN_displayStatusError("The pictures have different sizes!");

    const size_t size = size_t(picture->width) * size_t(picture->height);
    for (uint8_t *VN_Picture::*channel : vn_pictureChannels) {
        uint8_t *values = picture->*channel;
        const uint8_t *otherValues = other->*channel;
        // A channel that either picture lacks is left unchanged.
        for (size_t i = 0; values && otherValues && i < size; ++i)
            values[i] = mixed(values[i], otherValues[i], factor);
    }
}
