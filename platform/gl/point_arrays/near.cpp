#include "platform/gl/point_arrays/parts.h"

#include <algorithm>
#include <atomic>

namespace gl
{

namespace
{
// Notes which pixels of a box were visited, and the nearest depth at each. If several threads visit a pixel at the same
// time, more than one may be told that it is the first.
class VisitedPixels
{
  public:
    VisitedPixels() = default;
    explicit VisitedPixels(const Box &box)
        : box(box), nearest(static_cast<size_t>(box.width()) * static_cast<size_t>(box.height()), INT32_MAX)
    {
    }
    bool empty() const { return nearest.empty(); }

    // Returns true if something as near was there before, or if the position is outside the box
    bool visit(const Spot &spot, int32_t depth = 0)
    {
        const int x = spot.column(), y = spot.row();
        if (!box.holds(x, y))
            return true;
        const std::atomic_ref pixel(
            nearest[static_cast<size_t>(y - box.bottom) * static_cast<size_t>(box.width()) +
                    static_cast<size_t>(x - box.left)]);
        if (pixel.load(std::memory_order_relaxed) <= depth)
            return true;
        pixel.store(depth, std::memory_order_relaxed);
        return false;
    }

  private:
    Box box;
    std::vector<int32_t> nearest;
};

// Collects the lines of an array that come near its target's box. Lines that continue there stay connected.
class LinePicker
{
  public:
    // isPlain: the lines give the same pixels in any order
    LinePicker(const PointDraw &lines, int spare, bool isPlain)
        : draw(lines), covered(isPlain ? VisitedPixels(draw.to.box) : VisitedPixels())
    {
        const Box &view = draw.frame.viewport, &box = draw.to.box;
        const auto toView = [](int pixel, int first, int size) {
            return 2 * static_cast<float>(pixel - first) / static_cast<float>(size) - 1;
        };
        left = toView(box.left - spare, view.left, view.width());
        right = toView(box.right + spare, view.left, view.width());
        bottom = toView(box.bottom - spare, view.bottom, view.height());
        top = toView(box.top + spare, view.bottom, view.height());
    }

    void pick(size_t from, size_t end, Lines *lines)
    {
        End before = endOf(from > 0 ? draw.course[from - 1] : -1);
        bool isJoined = false; // whether the previous point is the last one that was taken
        for (size_t i = from; i < end; i++) {
            const End now = endOf(draw.course[i]);
            const bool isTaken = before.number >= 0 && now.number >= 0 && !(now.sides & before.sides) &&
                                 !wasCovered(before, now);
            if (isTaken && !isJoined) {
                if (!lines->course.empty())
                    lines->course.push_back(-1);
                append(before.number, lines);
            }
            if (isTaken)
                append(now.number, lines);
            isJoined = isTaken;
            before = now;
        }
    }

  private:
    // An end of a line
    struct End {
        int32_t number;        // below 0: there is no point
        int sides = 0;         // one bit for each side of the box that the point lies beyond
        bool isPlaced = false; // the point is inside the box and has a valid position
        Spot spot = {};
    };

    End endOf(int32_t number) const
    {
        constexpr int BEHIND_THE_EYE = 1 << 4;
        End end = {number};
        if (number < 0)
            return end;
        const Point at = clipPosition(draw, static_cast<size_t>(number));
        end.sides = !(at.w > 0) ? BEHIND_THE_EYE
                                : (at.x < left * at.w) | (at.x > right * at.w) << 1 |
                                      (at.y < bottom * at.w) << 2 | (at.y > top * at.w) << 3;
        end.isPlaced = !end.sides && !covered.empty() && !outcode(at) && place(draw.frame, at, end.spot);
        return end;
    }

    // Whether a line of one or two pixels can be left out because other lines cover its pixels. These count as covered
    // from now on. Most edges of a fine mesh are that short.
    bool wasCovered(const End &from, const End &end)
    {
        if (!from.isPlaced || !end.isPlaced || lengthOf(from.spot, end.spot) > 1)
            return false;
        const bool isFirstCovered = covered.visit(from.spot), isLastCovered = covered.visit(end.spot);
        return isFirstCovered && isLastCovered;
    }

    void append(int32_t number, Lines *lines) const
    {
        const float *at = positionOf(draw.points, static_cast<size_t>(number));
        lines->course.push_back(static_cast<int32_t>(lines->points.size()));
        lines->points.push_back({at[0], at[1], at[2]});
    }

    const PointDraw &draw;
    float left, right, bottom, top; // of the box with a margin, where the viewport is -1 to 1
    VisitedPixels covered;          // by lines that were taken
};
} // namespace

bool findNearLines(const PointDraw &draw, std::span<const Reach> cells, PendingDraws &waiting, int spare,
                   bool isPlain, Lines *lines)
{
    if (draw.reaches.empty() || draw.dashes != SOLID_LINE)
        return false;
    const auto place = [&](float x, float y, float z) { return Point{x, y, z, 1} * draw.clip; };
    std::vector<size_t> near;
    for (size_t i = 0; i < draw.reaches.size(); i++)
        if (const Reach &reach = draw.reaches[i];
            reach.first < reach.end && reachesInto(draw.to.box, draw.frame.viewport, reach, spare, place))
            near.push_back(i);
    const auto area = [](const Box &box) { return int64_t{box.width()} * box.height(); };
    const bool isSmall =
        4 * near.size() < draw.reaches.size() || 4 * area(draw.to.box) < area(draw.frame.viewport);
    if (!isSmall || (isPlain && isWorthCoverage(draw, waiting)))
        return false;

    LinePicker picker(draw, spare, isPlain);
    std::vector<Lines> picked(near.size());
    const auto isNear = [&](size_t step) {
        return cells.empty() ||
               reachesInto(draw.to.box, draw.frame.viewport, cells[step / CELL_SIZE], spare, place);
    };
    parallelFor(near.size(), [&](size_t i) {
        const size_t last = std::min((near[i] + 1) * PART, draw.length);
        for (size_t from = near[i] * PART, end; from < last; from = end) {
            const bool isSeen = isNear(from);
            end = from + CELL_SIZE;
            while (end < last && isNear(end) == isSeen)
                end += CELL_SIZE;
            if (isSeen)
                picker.pick(from, std::min(end, last), &picked[i]);
        }
    });
    for (const auto &[points, course] : picked) {
        if (course.empty())
            continue;
        const auto first = static_cast<int32_t>(lines->points.size());
        lines->points.insert(lines->points.end(), points.begin(), points.end());
        for (const int32_t number : course)
            lines->course.push_back(number < 0 ? number : first + number);
        lines->course.push_back(-1);
    }
    return true;
}

std::vector<std::array<float, 3>> nearestSquares(const PointDraw &draw)
{
    const Box &box = draw.to.box;
    const int size = draw.size;
    VisitedPixels taken({box.left - size, box.right + size, box.bottom - size, box.top + size});
    std::vector<std::vector<std::array<float, 3>>> picked((draw.points.count + PART - 1) / PART);
    parallelFor(picked.size(), [&](size_t part) {
        for (size_t i = part * PART; i < std::min((part + 1) * PART, draw.points.count); i++) {
            Spot spot;
            if (!place(draw.frame, clipPosition(draw, i), spot) ||
                taken.visit(spot, draw.to.depth ? static_cast<int32_t>(spot.z) : 0))
                continue;
            const float *at = positionOf(draw.points, i);
            picked[part].push_back({at[0], at[1], at[2]});
        }
    });
    std::vector<std::array<float, 3>> all;
    for (const auto &part : picked)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

} // namespace gl
