/*
 * Turns a picture into closed outlines around its bright or dark areas, whichever cover less. The
 * constructor sorts pixels into inside and outside by brightness, then marks the border pixels of
 * the inside. trace scans the marks row by row and lets follow walk along each outline, clearing
 * marks as it goes. Where a walk ends away from its start, jump may carry it over a gap. Since the
 * marks are used up, a Tracer can trace only once, and vn_traceContours makes a new one for each
 * call.
 */
#include "core/picture/contours.h"

#include <stdint.h>
#include <stdlib.h>

#include <algorithm>

#include "core/picture/picture.h"

namespace
{

class Tracer
{
  public:
    Tracer(const VN_Picture &picture, float threshold) : width(picture.width), height(picture.height)
    {
        const auto byte = [](const uint8_t *plane, size_t i) { return plane ? plane[i] : 0; };
        inside.resize(size_t(width) * size_t(height));
        // The threshold is a fraction of full brightness: at 0.5, a grey of 200 is above 127.5 and
        // counts as bright. A missing plane counts as 0.
        for (size_t i = 0; i < inside.size(); ++i)
            inside[i] = 0.299f * byte(picture.red, i) + 0.587f * byte(picture.green, i) +
                            0.114f * byte(picture.blue, i) >
                        threshold * 255;
        const auto bright = size_t(std::count(inside.begin(), inside.end(), true));
        // A wholly bright picture is flipped to have no inside, so it gives no contours, just like
        // a wholly dark one.
        if (2 * bright > inside.size())
            inside.flip();
        markBorders();
    }

    std::vector<std::vector<VN_Vector>> trace(int gap)
    {
        gap = std::min(gap, std::max(width, height));
        std::vector<std::vector<VN_Vector>> contours;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (isMarked(x, y))
                    contours.push_back(follow({x, y}, gap));
        return contours;
    }

  private:
    struct Pixel {
        int x, y;
    };

    // Places beyond the edge count as outside, so an area that touches the edge gets its border
    // there. The range test also guards the index.
    bool isInPicture(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
    size_t indexOf(int x, int y) const { return size_t(y) * size_t(width) + size_t(x); }
    bool isInside(int x, int y) const { return isInPicture(x, y) && inside[indexOf(x, y)]; }
    bool isMarked(int x, int y) const { return isInPicture(x, y) && marks[indexOf(x, y)]; }

    // Marks pixels of the area that have a neighbour outside. In inner corners it also marks the pixel between two such
    // pixels, so that the outline doesn't cut the corner.
    void markBorders()
    {
        marks.assign(inside.size(), false);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                if (inside[indexOf(x, y)]) {
                    if (!isInside(x - 1, y) || !isInside(x + 1, y) || !isInside(x, y - 1) ||
                        !isInside(x, y + 1))
                        marks[indexOf(x, y)] = true;
                    continue;
                }
                // With (0, 0) outside and dx = dy = 1, this marks (1, 1) if (1, 0), (0, 1), (1,
                // 1), (1, -1) and (-1, 1) are inside.
                for (const int dx : {-1, 1})
                    for (const int dy : {-1, 1})
                        if (isInside(x + dx, y) && isInside(x, y + dy) && isInside(x + dx, y + dy) &&
                            isInside(x + dx, y - dy) && isInside(x - dx, y + dy))
                            marks[indexOf(x + dx, y + dy)] = true;
            }
    }

    std::vector<VN_Vector> follow(Pixel pixel, int gap)
    {
        static constexpr Pixel steps[] = {{1, 0},  {1, 1},   {0, 1},  {-1, 1},
                                          {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
        const Pixel start = pixel;
        std::vector<VN_Vector> points;
        // Direction 4 is left. The scan has found no marks above the start or to its left, so the
        // first step goes down or right.
        int direction = 4;
        for (;;) {
            // Each round clears one mark, so the walk must end.
            marks[indexOf(pixel.x, pixel.y)] = false;
            // Rows count downwards, but the points' y grows upwards.
            points.push_back({float(pixel.x), float(-pixel.y), 0});
            // Goes straight on if possible, else takes the sharpest turn to the right, or the slightest one to the left
            bool isFound = false;
            for (const int turn : {0, 3, 2, 1, -1, -2, -3, -4}) {
                // The mask wraps around the eight directions: 6 + 3 gives 1, and 0 - 1 gives 7.
                const int next = (direction + turn) & 7;
                if (isMarked(pixel.x + steps[next].x, pixel.y + steps[next].y)) {
                    pixel = {pixel.x + steps[next].x, pixel.y + steps[next].y};
                    direction = next;
                    isFound = true;
                    break;
                }
            }
            if (!isFound) {
                // Being near the start is tested before jumping, so that a finished outline
                // doesn't run on into another one.
                const bool isClosed = std::max(abs(pixel.x - start.x), abs(pixel.y - start.y)) <= gap;
                if (isClosed || !jump(&pixel, gap))
                    break;
                direction = 0;
            }
        }
        // Repeats the first point even if the walk ended far from it.
        points.push_back(points.front());
        return points;
    }

    // Moves to the nearest marked pixel, searching in growing squares
    bool jump(Pixel *pixel, int gap) const
    {
        // Distance 1 was already tried by follow, so a gap below 2 allows no jump.
        for (int distance = 2; distance <= gap; ++distance)
            for (int dy = -distance; dy <= distance; ++dy)
                for (int dx = -distance; dx <= distance; dx += abs(dy) == distance ? 1 : 2 * distance)
                    if (isMarked(pixel->x + dx, pixel->y + dy)) {
                        *pixel = {pixel->x + dx, pixel->y + dy};
                        return true;
                    }
        return false;
    }

    const int width, height;
    std::vector<bool> inside, marks;
};
} // namespace

std::vector<std::vector<VN_Vector>> vn_traceContours(const VN_Picture &picture, float threshold, int gap)
{
    return Tracer(picture, threshold).trace(gap);
}
