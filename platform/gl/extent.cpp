/*
 * Collects the bounds of what a thread draws as a growing pixel box. Points reach it singly or as
 * arrays; an array is first reduced to its range in clip space, and just the two corners of that
 * range are then placed in the window. Results stay valid only while isKnown holds, and no code
 * here sets it back to true.
 */
#include "platform/gl/extent.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

namespace gl
{

// Measurements may nest: the destructor reinstates the outer one, so they must end in reverse
// order, on the same thread.
MeasuredDrawing::MeasuredDrawing() : former(std::exchange(thread().extent, this)) {}

MeasuredDrawing::~MeasuredDrawing()
{
    thread().extent = former;
}

void MeasuredDrawing::add(const Box &pixels)
{
    // An empty box is replaced, not merged, or its own coordinates would stretch the result.
    box = box.empty() ? pixels
                      : Box{std::min(box.left, pixels.left), std::max(box.right, pixels.right),
                            std::min(box.bottom, pixels.bottom), std::max(box.top, pixels.top)};
}

void MeasuredDrawing::add(const Window &window, const Point &at, int margin)
{
    Spot spot;
    if (!place(window, at, spot)) {
        isKnown = false;
        return;
    }
    // With margin 0 and line width 3, reach is 4, so x = 100 covers 96 to 104.
    const int x = spot.column(), y = spot.row(), reach = margin + window.lineWidth + 1;
    add({x - reach, x + reach, y - reach, y + reach});
}

namespace
{
// The range of x/w and y/w of points in clip space, which differ from pixels only by scale
struct Spread {
    // Starts inverted, so that the first point sets both ends.
    Float4 low = Float4{} + INFINITY, high = Float4{} - INFINITY;
    bool isKnown = true;

    void add(Float4 position)
    {
        // Dividing by a w of 0 or less would give a meaningless position.
        isKnown &= position[3] > 0;
        position /= Float4{} + position[3];
        low = position < low ? position : low;
        high = position > high ? position : high;
    }
    void add(const Spread &other)
    {
        isKnown &= other.isKnown;
        low = other.low < low ? other.low : low;
        high = other.high > high ? other.high : high;
    }
};
} // namespace

static Spread spreadOf(const Points &points, const Matrix &clip, size_t from, size_t end)
{
    Float4 rows[4];
    std::memcpy(rows, &clip, sizeof rows);
    Spread spread;
    const char *at = reinterpret_cast<const char *>(points.first) + from * points.stride;
    for (size_t i = from; i < end && spread.isKnown; i++, at += points.stride) {
        const float *point = reinterpret_cast<const float *>(at);
        spread.add(point[0] * rows[0] + point[1] * rows[1] + point[2] * rows[2] + rows[3]);
    }
    return spread;
}

void MeasuredDrawing::add(const Window &window, const Points &points, int margin)
{
    // 20000 points make 3 parts, the last with 3616; each task writes only its own element.
    constexpr size_t PART = 1 << 13;
    const Matrix clip = clipMatrix(window);
    std::vector<Spread> parts((points.count + PART - 1) / PART);
    parallelFor(parts.size(), [&](size_t i) {
        parts[i] = spreadOf(points, clip, i * PART, std::min((i + 1) * PART, points.count));
    });
    Spread whole;
    for (const Spread &part : parts)
        whole.add(part);
    isKnown &= whole.isKnown;
    // Without points the range is still infinite and must not be placed.
    for (const Float4 &corner : {whole.low, whole.high})
        if (isKnown && !parts.empty())
            add(window, Point{corner[0], corner[1], 0, 1}, margin);
}

unsigned changes()
{
    logCall(__func__);
    const LockedWindow window;
    if (!window)
        return 0;
    // Waiting drawing may raise the counter, so it comes first.
    drawWaiting(*window);
    return window->changes;
}

} // namespace gl
