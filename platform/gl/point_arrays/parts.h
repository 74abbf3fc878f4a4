#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/gl/raster.h"

// Shared by the files of this folder.
//
// Lines that give the same pixels in any order are drawn by all processors at once: each takes a few arrays and draws
// them completely. For everything else, all points are placed first; then each processor takes a band of rows and draws
// the lines and squares that reach into it, in the order of the calls.
namespace gl
{

// Numbers of points, or of steps of a course
inline constexpr size_t WORTH_SHARING = 1 << 13; // for less work, starting threads would take longer
inline constexpr size_t PART = 1 << 12;          // the size of a Part

inline const float *positionOf(const Points &points, size_t number)
{
    return reinterpret_cast<const float *>(reinterpret_cast<const char *>(points.first) +
                                           number * points.stride);
}

inline Points pointsOf(const std::vector<std::array<float, 3>> &positions)
{
    return {positions.empty() ? nullptr : positions[0].data(), positions.size(), sizeof positions[0]};
}

inline PointDraw drawOf(Window &window, const Points &points, Target &&to)
{
    return {points, clipMatrix(window), frameOf(window), std::move(to), window.colour()};
}

inline bool isSame(const Box &a, const Box &b)
{
    return a.left == b.left && a.right == b.right && a.bottom == b.bottom && a.top == b.top;
}

inline Point clipPosition(const Points &points, const Matrix &clip, size_t number)
{
    const float *at = positionOf(points, number);
    return Point{at[0], at[1], at[2], 1} * clip;
}

inline Point clipPosition(const PointDraw &draw, size_t number)
{
    return clipPosition(draw.points, draw.clip, number);
}

// ---- Lines and squares of a large array that are near a small part of the picture: near.cpp ----

struct Lines {
    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> course;
};

// Returns false if the whole array should be drawn: much of it is near the box, or its coverage is known or will be
// soon. cells: as for drawlines. spare: a margin round the box, in pixels. isPlain: the lines give the same pixels in
// any order.
bool findNearLines(const PointDraw &draw, std::span<const Reach> cells, PendingDraws &waiting, int spare,
                   bool isPlain, Lines *lines);
// Keeps only the nearest of several squares on the same pixel. This is valid if only colour and depth are drawn.
std::vector<std::array<float, 3>> nearestSquares(const PointDraw &draw);

// ---- Positions of points: place.cpp ----

// A part of a draw's points or of its course, which one processor handles at a time
struct Part {
    PointDraw *draw;
    size_t from, end;
    Bands bands = {}; // of its lines or squares
    // Of dashed lines: Segment::phase for each step, and for the start of the next part
    std::vector<unsigned> phases = {};

    size_t size() const { return end - from; }
};

void placePoints(const PointDraw &draw, size_t from, size_t end, PlacedPoint *placed);
void addParts(std::vector<Part> &parts, PointDraw &draw, size_t count, const std::vector<char> &isSeen);
void findSeenParts(PointDraw &draw);

// ---- Pixels: pixels.cpp ----

// The placed points of a draw, by their numbers
struct NumberedPoints {
    const PointDraw &draw;
    const PlacedPoint *first;

    // Returns null for a break in the course, or for a number without a point
    const PlacedPoint *at(size_t step) const
    {
        const int32_t number = draw.course[step];
        return number >= 0 && static_cast<size_t>(number) < draw.points.count ? first + number : nullptr;
    }

    // Returns the point before a step, and sets `step` to it; null: a line begins at the step. Numbers without a point
    // are skipped.
    const PlacedPoint *before(size_t &step) const
    {
        while (step > 0 && draw.course[step - 1] >= 0)
            if (const PlacedPoint *point = at(--step))
                return point;
        return nullptr;
    }

    // Finds the segment that ends at a step. Returns false if it isn't visible
    bool segment(size_t step, Segment &segment) const
    {
        // Each call of before() moves `step` back: here to `from`, below to the point before `from`.
        const PlacedPoint *const end = at(step), *const from = end ? before(step) : nullptr;
        if (!from || from->outside & end->outside)
            return false;
        segment.goesOn = draw.depths && !from->outside && before(step);
        if (from->outside | end->outside)
            return cut(from, end, segment);
        segment.from = spotOf(from);
        segment.end = spotOf(end);
        return from->isPlaced && end->isPlaced;
    }

    Spot spotOf(const PlacedPoint *point) const
    {
        return {point->x, point->y, draw.depths ? draw.depths[point - first] : 0};
    }

  private:
    bool cut(const PlacedPoint *from, const PlacedPoint *end, Segment &segment) const
    {
        Vertex a = {}, b = {};
        a.at = clipPosition(draw, static_cast<size_t>(from - first));
        b.at = clipPosition(draw, static_cast<size_t>(end - first));
        return cutLine(a, b) && place(draw.frame, a.at, segment.from) && place(draw.frame, b.at, segment.end);
    }
};

void drawAll(const Part &part, const NumberedPoints &placed);
// Draws only these segments or squares, numbered from the start of the part
void drawPart(const Part &part, const NumberedPoints &placed, const Target &to,
              std::span<const uint32_t> numbers);

// ---- Dashes: dashes.cpp ----

uint16_t dashesOf(const Window &window);
// Measures the segments of a part as if lines began at its start; joinLengths corrects this.
void addLengths(Part &part, const NumberedPoints &placed);
void joinLengths(std::vector<Part> &parts);

// ---- In which order: order.cpp ----

void drawLarge(const std::vector<PointDraw *> &draws, PlacedPoints &placed);
// For lines as in shaded views: tested by depth, wide or smooth
void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length);

// ---- What large arrays cover: coverage.cpp ----

// Whether to find out which pixels the whole array covers: only if the same array was drawn several times. While the
// user drags points, the array changes with each picture.
bool isWorthCoverage(const PointDraw &draw, PendingDraws &waiting);
// Returns false if the lines have to be drawn
bool drawCoverage(const PointDraw &draw, PendingDraws &waiting);

} // namespace gl
