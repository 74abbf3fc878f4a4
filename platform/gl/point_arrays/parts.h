#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/gl/raster.h"

// What the files of this folder share.
//
// Lines that leave the same pixels in any order are drawn by all processors at once, each a few arrays from their points to
// their pixels. Of all else the points are placed first; then each processor takes a band of rows, and draws there what reaches
// into it, in the order of the calls.
namespace gl
{

inline constexpr size_t WORTH_SHARING = 1 << 13; // little work is done sooner than a thread starts
inline constexpr size_t PART = 1 << 12;          // of an array, as much as one processor takes at a time

inline const float *placeOf(const Points &points, size_t number)
{
    return reinterpret_cast<const float *>(reinterpret_cast<const char *>(points.first) +
                                           number * points.stride);
}

inline Points pointsOf(const std::vector<std::array<float, 3>> &places)
{
    return {places.empty() ? nullptr : places[0].data(), places.size(), sizeof places[0]};
}

inline PointDraw drawOf(Window &window, const Points &points, Target &&to)
{
    return {points, clipMatrix(window), frameOf(window), std::move(to), window.colour()};
}

inline bool isSame(const Box &a, const Box &b)
{
    return a.left == b.left && a.right == b.right && a.bottom == b.bottom && a.top == b.top;
}

inline Point clipPlace(const Points &points, const Matrix &clip, size_t number)
{
    const float *at = placeOf(points, number);
    return Point{at[0], at[1], at[2], 1} * clip;
}

inline Point clipPlace(const PointDraw &draw, size_t number)
{
    return clipPlace(draw.points, draw.clip, number);
}

// ---- Of a large array, what reaches into a small part of the picture: near.cpp ----

struct Lines {
    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> course;
};

// False: much of the array comes near the box, or what it covers is known or about to be, so that all of it is drawn as fast.
bool pickLines(const PointDraw &draw, std::span<const Reach> cells, Waiting &waiting, int spare, bool isPlain,
               Lines *lines);
// Where nothing but colour and depth counts, the nearest of many on the same pixel is as good as all.
std::vector<std::array<float, 3>> pickSquares(const PointDraw &draw);

// ---- Placing: place.cpp ----

// Of the points or the course of a draw, as much as one processor takes at a time
struct Part {
    PointDraw *draw;
    size_t from, end;
    Bands bands = {};                  // of what it draws
    std::vector<unsigned> phases = {}; // of the segments of dashed lines

    size_t size() const { return end - from; }
};

void placePoints(const PointDraw &draw, size_t from, size_t end, PlacedPoint *places);
void addParts(std::vector<Part> &parts, PointDraw &draw, size_t count, const std::vector<char> &isSeen);
void findSeenParts(PointDraw &draw);

// ---- Pixels: pixels.cpp ----

// The points of one draw by their numbers
struct Places {
    const PointDraw &draw;
    const PlacedPoint *first;

    // Null: a break, or no such point
    const PlacedPoint *at(size_t step) const
    {
        const int32_t number = draw.course[step];
        return number >= 0 && static_cast<size_t>(number) < draw.points.count ? first + number : nullptr;
    }

    // From where a line comes to a step, which becomes that one; null: it begins there. A number without a point is passed over.
    const PlacedPoint *before(size_t &step) const
    {
        while (step > 0 && draw.course[step - 1] >= 0)
            if (const PlacedPoint *point = at(--step))
                return point;
        return nullptr;
    }

    // The piece of a line that ends at a step; false: there is none to be seen
    bool segment(size_t step, Segment &segment) const
    {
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
        a.at = clipPlace(draw, static_cast<size_t>(from - first));
        b.at = clipPlace(draw, static_cast<size_t>(end - first));
        return cutLine(a, b) && place(draw.frame, a.at, segment.from) && place(draw.frame, b.at, segment.end);
    }
};

void drawAll(const Part &part, const Places &places);
void drawPart(const Part &part, const Places &places, const Target &to, std::span<const uint32_t> numbers);

// ---- Dashes: dashes.cpp ----

uint16_t dashesOf(const Window &window);
// Where the part alone is looked at, the line that comes from the one before begins there.
void addLengths(Part &part, const Places &places);
void joinLengths(std::vector<Part> &parts);

// ---- In which order: order.cpp ----

void drawLarge(const std::vector<PointDraw *> &draws, PlacedPoints &places);
// As in shaded views: tested by depth, wide or smooth
void drawStyled(Window &window, const Points &points, const int32_t *course, size_t length);

// ---- What large arrays cover: coverage.cpp ----

// Points may move with each picture, as in a drag: then nobody asks for the rest of what the array covers.
bool isWorthCoverage(const PointDraw &draw, Waiting &waiting);
// False: they have to be drawn
bool drawCoverage(const PointDraw &draw, Waiting &waiting);

} // namespace gl
