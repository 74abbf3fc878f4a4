/*
 * Turns the placed points of one Part into pixels, so the points must be placed first. Solid lines
 * of a whole part go through one loop that carries the previous point along; dashed lines and
 * chosen numbers go through NumberedPoints::segment, which looks up both ends anew each time. When
 * chosen numbers are drawn without a course, each stands for a square.
 */
#include "platform/gl/point_arrays/parts.h"

#include <utility>

namespace gl
{

static void drawSegment(const Part &part, const NumberedPoints &placed, const Target &to, uint32_t number)
{
    Segment segment;
    if (!placed.segment(part.from + number, segment))
        return;
    segment.phase = part.phases.empty() ? 0 : part.phases[number];
    drawSharedLine(to, segment, part.draw->colour, part.draw->dashes);
}

static bool isWhole(const PlacedPoint &from, const PlacedPoint &end)
{
    return !(from.outside | end.outside) && from.isPlaced && end.isPlaced;
}

// Draws solid lines, whose order doesn't matter. Most edges of a fine mesh have both ends in the same pixel.
static void drawSolid(const Part &part, const NumberedPoints &placed)
{
    constexpr size_t AHEAD = 16; // steps between a prefetch and the use of the point
    const Target &to = part.draw->to;
    size_t step = part.from;
    // before() finds the start of the first segment even in an earlier part, so a segment across
    // the border belongs to the later part. It moves `step` back, which is why the loop sets it
    // anew.
    const PlacedPoint *from = placed.before(step);
    bool isDrawn = false; // whether the pixel of `from` is drawn already
    for (step = part.from; step < part.end; step++) {
        if (step + AHEAD < part.end)
            __builtin_prefetch(placed.at(step + AHEAD));
        const PlacedPoint *const end = placed.at(step);
        if (!end) {
            // A negative number ends the line. A number without a point is skipped, and the next
            // segment starts from the point before it.
            if (part.draw->course[step] < 0)
                from = nullptr;
            continue;
        }
        const PlacedPoint *const start = std::exchange(from, end);
        if (!start) {
            isDrawn = false;
        } else if (!isWhole(*start, *end)) {
            // A cut segment may end short of the pixel of `end`, so the next one can't count on
            // that pixel.
            drawSegment(part, placed, to, static_cast<uint32_t>(step - part.from));
            isDrawn = false;
        } else if (!isDrawn || start->column() != end->column() || start->row() != end->row()) {
            drawSharedLine(to, {placed.spotOf(start), placed.spotOf(end), 0, false}, part.draw->colour,
                           SOLID_LINE);
            isDrawn = true;
        }
    }
}

static void drawSquare(const Part &part, const NumberedPoints &placed, const Target &to, uint32_t number)
{
    const size_t point = part.from + number;
    Spot spot;
    if (!placed.first[point].isPlaced || !place(part.draw->frame, clipPosition(*part.draw, point), spot))
        return;
    // With column 10, size 3 covers columns 9 to 11 and size 4 covers 8 to 11.
    const int size = part.draw->size, left = spot.column() - size / 2, low = spot.row() - size / 2;
    fill(to, {left, left + size - 1, low, low + size - 1}, part.draw->colour, static_cast<int>(spot.z));
}

void drawAll(const Part &part, const NumberedPoints &placed)
{
    if (part.draw->dashes == SOLID_LINE)
        return drawSolid(part, placed);
    for (uint32_t i = 0; i < part.size(); i++)
        drawSegment(part, placed, part.draw->to, i);
}

void drawPart(const Part &part, const NumberedPoints &placed, const Target &to,
              std::span<const uint32_t> numbers)
{
    for (const uint32_t number : numbers)
        (part.draw->course ? drawSegment : drawSquare)(part, placed, to, number);
}

} // namespace gl
