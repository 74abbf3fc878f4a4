// Brushes that take their colours from the picture: blur and smear

#include <algorithm>
#include <utility>

#include "editor/paint/history.h"
#include "editor/paint/session.h"
#include "editor/paint/strokes.h"
#include "editor/ui/event.h"

static uint32_t blended(std::initializer_list<std::pair<uint32_t, float>> parts)
{
    uint32_t result = 0;
    for (int i = 0; i < 32; i += 8) {
        float value = 0.5f;
        for (const auto &[pixel, weight] : parts)
            value += weight * float(pixel >> i & 255);
        result |= uint32_t(std::min(value, 255.0f)) << i;
    }
    return result;
}

// ---- Blur

// Each pixel takes an eighth of each of its four neighbours, or less if the drawing colour is transparent. At the
// border of the dab, the border pixels also stand for the neighbours beyond.
bool vn_paintBlurDab(int x, int y)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    const int radius = vn_paintSession->radius;
    const vn_PaintArea window = vn_PaintArea{x, y, x, y}.widened(radius).within(clip.picture.area());
    if (clip.mode == VN_PAINT_INDEXES || window.isEmpty())
        return false;
    vn_undoAreaSave(window);
    std::vector<uint32_t> before;
    for (int row = window.y0; row <= window.y1; ++row)
        for (int column = window.x0; column <= window.x1; ++column)
            before.push_back(clip.picture.at(column, row));
    const auto pixelAt = [&](int column, int row) {
        column = std::clamp(column, window.x0, window.x1) - window.x0;
        row = std::clamp(row, window.y0, window.y1) - window.y0;
        return before[size_t(row) * size_t(window.width()) + size_t(column)];
    };

    const float side = float(vn_paintSession->colour[3]) / 255 / 8;
    const vn_PaintArea inner = vn_PaintArea{x, y, x, y}.widened(radius - 1).within(vn_paintAllowedArea());
    bool isAny = false;
    for (int row = inner.y0; row <= inner.y1; ++row)
        for (int column = inner.x0; column <= inner.x1; ++column) {
            const int dx = column - x, dy = row - y;
            if (dx * dx + dy * dy >
                (radius * radius + radius) / 2) // blurs within 0.7 times the brush's radius
                continue;
            uint32_t &pixel = clip.picture.at(column, row);
            pixel = vn_paintReplaceChannels(pixel, blended({{pixel, 1 - 4 * side},
                                                            {pixelAt(column, row + 1), side},
                                                            {pixelAt(column, row - 1), side},
                                                            {pixelAt(column - 1, row), side},
                                                            {pixelAt(column + 1, row), side}}));
            isAny = true;
        }
    return isAny;
}

// The left button keeps blurring while it is held, the others blur once.
void vn_paintBlurStroke()
{
    vn_paintStroke({.spacing = std::max(vn_paintSession->radius / 2, 1),
                    .goesOn = true, // also while the pointer rests
                    .isOnce = !vn_buttonHeld(VN_buttonLeft)},
                   vn_paintBlurDab);
}

// ---- Smear

static std::vector<uint32_t> carried; // colours that the brush carries

void vn_paintStartSmear()
{
    carried.clear();
}

// The brush starts with the colours below it. As it moves, it leaves half of what it carries and takes half of what was
// there.
bool vn_paintSmearDab(int x, int y)
{
    vn_PaintClip &clip = *vn_paintSession->clip;
    if (clip.mode == VN_PAINT_INDEXES)
        return false;
    const vn_PaintPicture &picture = clip.picture;
    const int radius = vn_paintSession->radius, size = 2 * radius + 1;
    const float weight = float(vn_paintSession->colour[3]) / 255 / 2;
    for (int i = 0; carried.size() < size_t(size) * size_t(size); ++i)
        carried.push_back(picture.at(std::clamp(x - radius + i % size, 0, picture.width - 1),
                                     std::clamp(y - radius + i / size, 0, picture.height - 1)));
    const int squaredReach = radius * (radius + 1) / 2;
    return vn_paintEachInReach(x, y, squaredReach, [&](int column, int row, int /*squaredDistance*/) {
        vn_undoAreaSave({column, row, column, row});
        uint32_t &pixel = clip.picture.at(column, row),
                 &own = carried[size_t(row - y + radius) * size_t(size) + size_t(column - x + radius)];
        const uint32_t before = pixel;
        pixel = vn_paintReplaceChannels(pixel, blended({{own, weight}, {pixel, 1 - weight}}));
        own = blended({{before, weight}, {own, 1 - weight}});
    });
}

void vn_paintSmearStroke()
{
    vn_paintStartSmear();
    vn_paintStroke({}, vn_paintSmearDab);
}
