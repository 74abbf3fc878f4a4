/*
 * Computes where points land in the picture and divides a draw into parts, leaving out those that
 * can't be seen. findSeenParts stores its marks in the draw; a list of such marks tells addParts
 * which parts to skip, and an empty list keeps them all.
 */
#include "platform/gl/point_arrays/parts.h"

#include <algorithm>

namespace gl
{

void placePoints(const PointDraw &draw, size_t from, size_t end, PlacedPoint *placed)
{
    for (size_t i = from; i < end; i++) {
        const Point at = clipPosition(draw, i);
        Spot spot = {};
        const bool isPlaced = place(draw.frame, at, spot);
        placed[i] = {spot.x, spot.y, outcode(at), isPlaced};
        if (draw.depths)
            draw.depths[i] = spot.z;
    }
}

void addParts(std::vector<Part> &parts, PointDraw &draw, size_t count, const std::vector<char> &isSeen)
{
    for (size_t from = 0; from < count; from += PART)
        if (isSeen.empty() || isSeen[from / PART])
            parts.push_back({&draw, from, std::min(from + PART, count)});
}

// Finds the parts that may be visible. Dashed lines need all parts, since the place of a dash depends on the whole line
// before it.
void findSeenParts(PointDraw &draw)
{
    // seenSteps gets one mark per reach, but addParts looks marks up by from / PART, so both sizes
    // must agree.
    static_assert(PART == REACH_SIZE);
    draw.seenSteps.clear();
    draw.seenPoints.clear();
    if (draw.reaches.empty() || draw.dashes != SOLID_LINE)
        return;
    const int spare = draw.size + 2;
    const auto place = [&](float x, float y, float z) { return Point{x, y, z, 1} * draw.clip; };
    draw.seenPoints.resize((draw.points.count + PART - 1) / PART);
    for (const Reach &reach : draw.reaches) {
        const bool isSeen =
            reach.first < reach.end && reachesInto(draw.to.box, draw.frame.viewport, reach, spare, place);
        draw.seenSteps.push_back(isSeen);
        // A reach with first 5000 and end 9000 marks entries 1 and 2. An empty reach isn't seen,
        // so `end` is past `first` here.
        if (isSeen)
            std::fill(draw.seenPoints.begin() + reach.first / PART,
                      draw.seenPoints.begin() + (reach.end - 1) / PART + 1, 1);
    }
}

} // namespace gl
