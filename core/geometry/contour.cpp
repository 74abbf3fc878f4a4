#include "core/geometry/contour.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/triangles.h"
#include "core/system/alloc.h"

// ---- Which side a point lies on

// Positive if c is on the left of the line from a to b
static double side(const VN_Vector &a, const VN_Vector &b, const VN_Vector &c)
{
    return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}

static int sign(double value)
{
    return float(value) < -0.0001f ? -1 : float(value) > 0.0001f;
}

static bool segmentsCross(const VN_Vector &p1, const VN_Vector &p2, const VN_Vector &p3, const VN_Vector &p4)
{
    if (std::max(p1.x, p2.x) < std::min(p3.x, p4.x) || std::max(p3.x, p4.x) < std::min(p1.x, p2.x) ||
        std::max(p1.y, p2.y) < std::min(p3.y, p4.y) || std::max(p3.y, p4.y) < std::min(p1.y, p2.y))
        return false;

    const int side1 = sign(side(p3, p4, p1)), side2 = sign(side(p3, p4, p2));
    const int side3 = sign(side(p1, p2, p3)), side4 = sign(side(p1, p2, p4));
    return side1 != side2 && side3 != side4 && (side1 == -side2 || side3 == -side4);
}

int VN_segmentIntersect(const VN_Vector *p1, const VN_Vector *p2, const VN_Vector *p3, const VN_Vector *p4)
{
    return segmentsCross(*p1, *p2, *p3, *p4);
}

// Calls visit(first, last) for each loop of the polygon, with the indexes of its first and its last entry
template <class Visit>
static void eachLoop(const int *indices, int count, Visit visit)
{
    for (int first = 0, i = 0; i <= count; ++i) {
        if (i < count && indices[i] != -1)
            continue;
        if (i > first)
            visit(first, i - 1);
        first = i + 1;
    }
}

// The ray from the point runs through the widest gap between the directions of the corners, so it meets no corner.
int vn_pointInLoops(const VN_Vector &point, const VN_Vector *points, int nbIndices, const int *indices)
{
    std::vector<double> angles;
    double reach = 0;
    for (int i = 0; i < nbIndices; ++i) {
        if (indices[i] == -1)
            continue;
        const VN_Vector &corner = points[indices[i]];
        const double x = corner.x - point.x, y = corner.y - point.y, z = corner.z - point.z;
        reach = std::max(reach, x * x + y * y + z * z);
        angles.push_back(std::atan2(y, x));
    }
    if (angles.empty())
        return 0;

    std::sort(angles.begin(), angles.end());
    size_t best = 0;
    double gap = 2 * M_PI + angles.front() - angles.back();
    for (size_t i = 1; i < angles.size(); ++i)
        if (angles[i] - angles[i - 1] > gap) {
            gap = angles[i] - angles[i - 1];
            best = i;
        }

    const double direction = angles[best] - gap / 2, length = 4 * std::sqrt(reach);
    const VN_Vector end = {float(point.x + length * std::cos(direction)),
                           float(point.y + length * std::sin(direction)), point.z};
    int crossings = 0;
    eachLoop(indices, nbIndices, [&](int first, int last) {
        for (int i = first, before = last; i <= last; before = i++)
            crossings += segmentsCross(point, end, points[indices[before]], points[indices[i]]);
    });
    return crossings % 2;
}

// ---- On a grid

// The bounding box of a polygon is mapped to an integer grid that is fine enough for every digit of its points. Side
// tests on the grid are exact, so contours may touch each other and themselves.

// Points that should coincide were often computed in different ways and differ in their last digits. So coordinates
// that are nearly the same become the same, separately for x and y.
static void closeGaps(std::vector<int32_t *> &values)
{
    constexpr int GAP = 1 << 9;
    std::sort(values.begin(), values.end(), [](const int32_t *a, const int32_t *b) { return *a < *b; });
    int32_t last = 0, kept = 0;
    for (size_t i = 0; i < values.size(); ++i) {
        const int32_t value = *values[i];
        if (i == 0 || value - last > GAP ||
            value - kept > 8 * GAP) // a long row of close values doesn't become one
            kept = value;
        last = value;
        *values[i] = kept;
    }
}

// Maps all points in the list to the grid
static void layOnGrid(const VN_Vector *points, const std::vector<int> &indices,
                      std::vector<VN_GridPoint> &gridPoints)
{
    constexpr double HALF = 1 << 28;
    float xMin = INFINITY, xMax = -INFINITY, yMin = INFINITY, yMax = -INFINITY;
    int last = 0;
    for (const int index : indices)
        if (index != -1) {
            const VN_Vector &point = points[index];
            xMin = std::min(xMin, point.x), xMax = std::max(xMax, point.x);
            yMin = std::min(yMin, point.y), yMax = std::max(yMax, point.y);
            last = std::max(last, index);
        }
    const double x = (double(xMin) + xMax) / 2, y = (double(yMin) + yMax) / 2,
                 half = std::max(xMax - x, yMax - y);
    const double scale = half > 0 && std::isfinite(half) ? HALF / half : 0;
    const auto toGrid = [](double value) {
        return std::fabs(value) <= HALF ? int32_t(std::lrint(value)) : 0;
    };

    gridPoints.assign(size_t(last) + 1, {0, 0});
    std::vector<int32_t *> xs, ys;
    xs.reserve(indices.size());
    ys.reserve(indices.size());
    for (const int index : indices)
        if (index != -1) {
            VN_GridPoint &place = gridPoints[size_t(index)];
            place = {toGrid((points[index].x - x) * scale), toGrid((points[index].y - y) * scale)};
            xs.push_back(&place.x);
            ys.push_back(&place.y);
        }
    closeGaps(xs);
    closeGaps(ys);
}

// The tolerance, in grid units, within which a point counts as on a line when no exact solution is found.
static constexpr int64_t NEAR = 1 << 11;

static int64_t turn(const VN_GridPoint &a, const VN_GridPoint &b, const VN_GridPoint &c)
{
    return (int64_t(b.x) - a.x) * (int64_t(c.y) - a.y) - (int64_t(b.y) - a.y) * (int64_t(c.x) - a.x);
}

// Returns 1 if c is on the left of the line from a to b, -1 on its right, 0 within `near` of it
static int sideOf(const VN_GridPoint &a, const VN_GridPoint &b, const VN_GridPoint &c, int64_t near)
{
    const int64_t value = turn(a, b, c);
    const int64_t limit = near * (std::abs(int64_t(b.x) - a.x) + std::abs(int64_t(b.y) - a.y));
    return value > limit ? 1 : value < -limit ? -1 : 0;
}

static int64_t squareBetween(const VN_GridPoint &a, const VN_GridPoint &b)
{
    const int64_t x = int64_t(a.x) - b.x, y = int64_t(a.y) - b.y;
    return x * x + y * y;
}

// For three collinear points: whether the path from a over b to c reverses at b
static bool turnsBack(const VN_GridPoint &a, const VN_GridPoint &b, const VN_GridPoint &c)
{
    return (int64_t(a.x) - b.x) * (int64_t(c.x) - b.x) + (int64_t(a.y) - b.y) * (int64_t(c.y) - b.y) > 0;
}

// For a point on the line from a to b: whether it lies strictly between them
static bool isBetween(const VN_GridPoint &a, const VN_GridPoint &b, const VN_GridPoint &point)
{
    const int64_t total = squareBetween(a, b), fromA = squareBetween(a, point), toB = squareBetween(point, b);
    return fromA > 0 && toB > 0 && fromA < total && toB < total;
}

// The number of edge tests after which a polygon is given up. Sound polygons need less than 5000 for each corner; one
// that crosses itself, as in a damaged file, could take hours.
static int64_t mostEdgeTests(size_t corners)
{
    return std::min<int64_t>(int64_t(corners) * 30000, 1000000000);
}

// ---- Holes

// Holes are joined from left to right. The bridge runs from the leftmost corner of a hole to the nearest visible corner
// on its left, so holes that aren't joined yet can't be in the way.
namespace
{
class HoleJoiner
{
  public:
    explicit HoleJoiner(const std::vector<VN_GridPoint> &gridPoints) : gridPointOf(gridPoints) {}

    bool join(const std::vector<int> &indices);
    std::vector<int> contour; // the outer contour with the holes joined so far

  private:
    struct Hole {
        std::vector<int> corners;
        size_t first; // the leftmost corner; of two, the lower one
    };

    const std::vector<VN_GridPoint> &gridPointOf; // by point index
    std::vector<VN_GridPoint> gridPoints;         // by corner of `contour`
    int64_t testsLeft = 0;

    int64_t area(const std::vector<int> &loop) const;
    bool opensTo(size_t corner, const VN_GridPoint &to, int64_t near) const;
    bool isFree(const VN_GridPoint &from, const VN_GridPoint &to, int64_t near);
    int findBridge(const Hole &hole, size_t corner, int64_t near);
    bool add(const Hole &hole);
};
} // namespace

static bool isLeft(const VN_GridPoint &a, const VN_GridPoint &b)
{
    return a.x < b.x || (a.x == b.x && a.y < b.y);
}

// Returns only the sign of the area.
int64_t HoleJoiner::area(const std::vector<int> &loop) const
{
    double sum = 0;
    const VN_GridPoint origin = gridPointOf[size_t(loop[0])];
    for (size_t i = 1; i < loop.size(); ++i)
        sum += double(turn(origin, gridPointOf[size_t(loop[i - 1])], gridPointOf[size_t(loop[i])]));
    return sum > 0 ? 1 : sum < 0 ? -1 : 0;
}

// Whether the way from the corner to `to` begins inside the contour or along its edge
bool HoleJoiner::opensTo(size_t corner, const VN_GridPoint &to, int64_t near) const
{
    const size_t count = gridPoints.size();
    const VN_GridPoint &before = gridPoints[(corner + count - 1) % count], &here = gridPoints[corner],
                       &after = gridPoints[(corner + 1) % count];
    if (turn(before, here, after) == 0 && turnsBack(before, here, after))
        return false; // a spike between two holes that touch: it has no inside

    const bool leftOfBoth[] = {sideOf(before, here, to, near) >= 0, sideOf(here, after, to, near) >= 0};
    return turn(before, here, after) > 0 ? leftOfBoth[0] && leftOfBoth[1] : leftOfBoth[0] || leftOfBoth[1];
}

bool HoleJoiner::isFree(const VN_GridPoint &from, const VN_GridPoint &to, int64_t near)
{
    testsLeft -= int64_t(gridPoints.size());
    for (size_t i = 0, before = gridPoints.size() - 1; i < gridPoints.size(); before = i++) {
        const VN_GridPoint &a = gridPoints[before], &b = gridPoints[i];
        if (std::max(a.x, b.x) < std::min(from.x, to.x) || std::min(a.x, b.x) > std::max(from.x, to.x) ||
            std::max(a.y, b.y) < std::min(from.y, to.y) || std::min(a.y, b.y) > std::max(from.y, to.y))
            continue;

        const int sideA = sideOf(from, to, a, near), sideB = sideOf(from, to, b, near);
        const int sideFrom = sideOf(a, b, from, near), sideTo = sideOf(a, b, to, near);
        const bool crosses = sideA * sideB < 0 && sideFrom * sideTo < 0;
        const bool leavesThrough = (sideFrom == 0 && sideTo < 0 && isBetween(a, b, from)) ||
                                   (sideTo == 0 && sideFrom < 0 && isBetween(a, b, to));
        if (crosses || leavesThrough || (sideB == 0 && isBetween(from, to, b)))
            return false;
    }
    return true;
}

// Returns the corner of the contour at which the bridge ends, or -1
int HoleJoiner::findBridge(const Hole &hole, size_t corner, int64_t near)
{
    const size_t count = hole.corners.size();
    const VN_GridPoint from = gridPointOf[size_t(hole.corners[corner])],
                       before = gridPointOf[size_t(hole.corners[(corner + count - 1) % count])],
                       after = gridPointOf[size_t(hole.corners[(corner + 1) % count])];

    // The nearest corner mostly fits, so searching again for the next one is cheaper than sorting all.
    std::pair<int64_t, int> tried = {-1, 0};
    while (testsLeft > 0) {
        std::pair<int64_t, int> nearest = {INT64_MAX, -1};
        for (size_t i = 0; i < gridPoints.size(); ++i)
            if (!isLeft(from, gridPoints[i])) {
                const std::pair candidate = {squareBetween(from, gridPoints[i]), int(i)};
                if (candidate < nearest && tried < candidate)
                    nearest = candidate;
            }
        if (nearest.second < 0)
            return -1;

        testsLeft -= int64_t(gridPoints.size() / 4);
        tried = nearest;
        const auto [distance, i] = nearest;
        // Where the hole touches the contour, both edges of the hole must lead inside.
        const bool opens = distance == 0 ? opensTo(size_t(i), before, near) && opensTo(size_t(i), after, near)
                                         : opensTo(size_t(i), from, near);
        if (opens && (distance == 0 || isFree(from, gridPoints[size_t(i)], near)))
            return i;
    }
    return -1;
}

// A hole that lies partly outside the contour may still have a corner from which it can be joined.
bool HoleJoiner::add(const Hole &hole)
{
    const size_t count = hole.corners.size();
    for (size_t i = 0; i < count; ++i) {
        const size_t corner = (hole.first + i) % count;
        int bridge = findBridge(hole, corner, /*near=*/0);
        if (bridge < 0)
            bridge = findBridge(hole, corner, NEAR);
        if (bridge < 0)
            continue;

        // The bridge goes there and back. If the hole touches the contour, the bridge has no length and is left out.
        std::vector<int> path(hole.corners);
        std::rotate(path.begin(), path.begin() + int64_t(corner), path.end());
        path.push_back(path.front());
        if (squareBetween(gridPointOf[size_t(path.front())], gridPoints[size_t(bridge)]) == 0)
            path.erase(path.begin());
        else
            path.push_back(contour[size_t(bridge)]);
        contour.insert(contour.begin() + bridge + 1, path.begin(), path.end());

        std::vector<VN_GridPoint> bridgePoints;
        for (const int index : path)
            bridgePoints.push_back(gridPointOf[size_t(index)]);
        gridPoints.insert(gridPoints.begin() + bridge + 1, bridgePoints.begin(), bridgePoints.end());
        return true;
    }
    return false;
}

bool HoleJoiner::join(const std::vector<int> &indices)
{
    testsLeft = mostEdgeTests(indices.size());
    std::vector<Hole> holes;
    bool hasEmptyHole = false;
    const auto addHole = [&](auto begin, auto end) { // consecutive points in the same place count once
        Hole hole = {{}, 0};
        for (auto here = begin, before = end - 1; here != end; before = here++)
            if (squareBetween(gridPointOf[size_t(*before)], gridPointOf[size_t(*here)]) > 0)
                hole.corners.push_back(*here);
        if (hole.corners.empty() && begin != end)
            hole.corners.push_back(*begin);
        hasEmptyHole |= hole.corners.empty();
        holes.push_back(std::move(hole));
    };
    auto first = indices.begin();
    for (auto end = first; (end = std::find(first, indices.end(), -1)) != indices.end(); first = end + 1)
        addHole(first, end);
    addHole(first, indices.end());
    if (hasEmptyHole)
        return false;

    contour = std::move(holes[0].corners);
    holes.erase(holes.begin());
    for (const int index : contour)
        gridPoints.push_back(gridPointOf[size_t(index)]);

    const int64_t outer = area(contour);
    for (Hole &hole : holes) {
        if (area(hole.corners) * outer > 0)
            std::reverse(hole.corners.begin(), hole.corners.end());
        const auto leftmost = std::min_element(hole.corners.begin(), hole.corners.end(), [&](int a, int b) {
            return isLeft(gridPointOf[size_t(a)], gridPointOf[size_t(b)]);
        });
        hole.first = size_t(leftmost - hole.corners.begin());
    }
    std::stable_sort(holes.begin(), holes.end(), [&](const Hole &a, const Hole &b) {
        return isLeft(gridPointOf[size_t(a.corners[a.first])], gridPointOf[size_t(b.corners[b.first])]);
    });
    return std::all_of(holes.begin(), holes.end(), [&](const Hole &hole) { return add(hole); });
}

static bool joinHoles(const std::vector<VN_GridPoint> &gridPoints, std::vector<int> &indices)
{
    if (std::find(indices.begin(), indices.end(), -1) == indices.end())
        return true;

    HoleJoiner joiner(gridPoints);
    if (!joiner.join(indices))
        return false;
    indices.swap(joiner.contour);
    return true;
}

bool vn_joinHoles(const VN_Vector *points, std::vector<int> &indices)
{
    std::vector<VN_GridPoint> gridPoints;
    layOnGrid(points, indices, gridPoints);
    return joinHoles(gridPoints, indices);
}

// ---- Ear clipping

// An ear is a corner that can be cut off without cutting any other part of the polygon. Only reflex corners can lie in
// an ear.

static int dropRepeated(int count, int *indices)
{
    int kept = 0, before = count ? indices[count - 1] : 0;
    for (int i = 0; i < count; ++i) {
        const int index = indices[i];
        if (index != before)
            indices[kept++] = index;
        before = index;
    }
    return kept;
}

void VN_ContourCutter::updateCorner(int number)
{
    Corner &corner = corners[size_t(number)];
    const VN_GridPoint &before = corners[size_t(corner.before)].at, &after = corners[size_t(corner.next)].at;
    corner.inwards = turn(before, corner.at, after) <= 0;
    if (!corner.inwards)
        return;

    Box &box = boxes[size_t(number / boxSize)];
    for (const VN_GridPoint &place : {before, corner.at, after}) {
        box.xMin = std::min(box.xMin, place.x), box.xMax = std::max(box.xMax, place.x);
        box.yMin = std::min(box.yMin, place.y), box.yMax = std::max(box.yMax, place.y);
    }
}

void VN_ContourCutter::makeRing()
{
    const int count = int(indices.size());
    corners.resize(indices.size());
    for (int i = 0; i < count; ++i) {
        const int index = indices[size_t(i)];
        corners[size_t(i)] = {gridPoints[size_t(index)], index, i + 1 < count ? i + 1 : 0,
                              i > 0 ? i - 1 : count - 1, false};
    }
    boxSize = std::max(16, int(std::sqrt(count)) / 2); // about as many corners in a box as there are boxes
    boxes.assign(size_t((count + boxSize - 1) / boxSize), Box{INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN});
    for (int i = 0; i < count; ++i)
        updateCorner(i);
}

// Whether part of the edge lies inside the triangle, not only along its border: then no line separates the two.
static bool reachesInto(const VN_GridPoint triangle[3], const VN_GridPoint &from, const VN_GridPoint &to,
                        int64_t near)
{
    for (int i = 0; i < 3; ++i) {
        const VN_GridPoint &a = triangle[i], &b = triangle[(i + 1) % 3];
        if (sideOf(a, b, from, near) <= 0 && sideOf(a, b, to, near) <= 0)
            return false;
    }
    bool left = false, right = false;
    for (int i = 0; i < 3; ++i) {
        const int side = sideOf(from, to, triangle[i], near);
        left |= side > 0;
        right |= side < 0;
    }
    return left && right;
}

// The rest of the polygon may be a path of no width that runs there and back. Its bends look like ears from one side.
bool VN_ContourCutter::runsBack(const VN_GridPoint triangle[3], const Corner &other) const
{
    const VN_GridPoint &before = corners[size_t(other.before)].at, &after = corners[size_t(other.next)].at;
    const VN_GridPoint &a = triangle[0], &b = triangle[1], &e = triangle[2];
    return squareBetween(b, other.at) <= NEAR * NEAR && sideOf(b, e, before, NEAR) == 0 &&
           sideOf(a, b, after, NEAR) == 0 && turnsBack(before, b, e) && turnsBack(after, b, a);
}

bool VN_ContourCutter::isClear(int corner, int64_t near)
{
    const Corner &a = corners[size_t(corner)], &b = corners[size_t(a.next)], &e = corners[size_t(b.next)];
    const VN_GridPoint triangle[] = {a.at, b.at, e.at};
    const auto [xMin, xMax] = std::minmax({a.at.x, b.at.x, e.at.x});
    const auto [yMin, yMax] = std::minmax({a.at.y, b.at.y, e.at.y});

    testsLeft -= int64_t(boxes.size());
    for (size_t number = 0; number < boxes.size(); ++number) {
        const Box &box = boxes[number];
        if (box.xMin > xMax || box.xMax < xMin || box.yMin > yMax || box.yMax < yMin)
            continue;

        testsLeft -= boxSize;
        const size_t end = std::min((number + 1) * size_t(boxSize), corners.size());
        for (size_t i = number * size_t(boxSize); i < end; ++i) {
            const Corner &other = corners[i];
            if (!other.inwards)
                continue;
            if (&other != &b && runsBack(triangle, other))
                return false;
            // The two edges of the ear itself don't count
            if (&other != &a && &other != &b &&
                reachesInto(triangle, other.at, corners[size_t(other.next)].at, near))
                return false;
            if (&other != &b && &other != &e &&
                reachesInto(triangle, corners[size_t(other.before)].at, other.at, near))
                return false;
        }
    }
    return true;
}

// `corner` is the one before the tip of the ear
bool VN_ContourCutter::isEar(int corner, Fit fit)
{
    const Corner &a = corners[size_t(corner)], &b = corners[size_t(a.next)], &e = corners[size_t(b.next)];
    const int64_t near = fit == EXACT ? 0 : NEAR;
    const int side = sideOf(a.at, e.at, b.at, near);
    return side < 0 ? isClear(corner, near) : side == 0 && (fit == FLAT || turnsBack(a.at, b.at, e.at));
}

// Returns the corner with the smallest triangle. Cutting it off does the least harm where the contour crosses itself.
int VN_ContourCutter::findSmallestCorner(int from, int remaining)
{
    if (testsLeft < 0)
        return from;

    testsLeft -= remaining;
    int best = from;
    int64_t least = INT64_MAX;
    for (int i = 0, corner = from; i < remaining; ++i, corner = corners[size_t(corner)].next) {
        const Corner &a = corners[size_t(corner)], &b = corners[size_t(a.next)];
        const int64_t size = std::abs(turn(a.at, b.at, corners[size_t(b.next)].at));
        if (size < least) {
            least = size;
            best = corner;
        }
    }
    return best;
}

void VN_ContourCutter::clipEars()
{
    int corner = 0, lastClip = 0;
    Fit fit = EXACT;
    testsLeft = mostEdgeTests(corners.size());
    for (int remaining = int(corners.size()); remaining > 2;) {
        const bool isHopeless = testsLeft <= 0;
        if (remaining > 3 && !isHopeless && !isEar(corner, fit)) {
            corner = corners[size_t(corner)].next;
            if (corner != lastClip)
                continue;
            // A whole round has found no ear
            if (fit != FLAT) {
                fit = Fit(fit + 1);
                continue;
            }
            corner = findSmallestCorner(corner, remaining);
        }

        Corner &a = corners[size_t(corner)], &b = corners[size_t(a.next)], &e = corners[size_t(b.next)];
        triangles.push_back({a.index, b.index, e.index});
        e.before = corner;
        b.inwards = false;
        a.next = b.next;
        updateCorner(corner);
        updateCorner(a.next);
        --remaining;
        lastClip = corner;
        fit = std::min(fit, NEARLY);
        if (isHopeless) // go on, so that triangles don't all meet at one corner: linking them takes too long
            corner = a.next;
    }
}

// Most polygons have three or four corners and are cut from the first one.
bool VN_ContourCutter::cutFew(const VN_Vector *points, const int *list, int count)
{
    if (count > 4 || std::find(list, list + count, -1) != list + count)
        return false;
    for (int i = 2; i < count; ++i)
        if (!(side(points[list[0]], points[list[i - 1]], points[list[i]]) > 0))
            return false;
    for (int i = 2; i < count; ++i)
        triangles.push_back({list[0], list[i - 1], list[i]});
    return true;
}

bool VN_ContourCutter::cut(int nbPoints, const VN_Vector *points, int nbIndices, int *list)
{
    triangles.clear();
    const int count = dropRepeated(nbIndices, list);
    if (std::any_of(list, list + count, [&](int index) { return index < -1 || index >= nbPoints; }))
        return false;
    if (count < 3 || cutFew(points, list, count))
        return true;

    indices.assign(list, list + count);
    layOnGrid(points, indices, gridPoints);
    if (!joinHoles(gridPoints, indices))
        return false;

    makeRing();
    clipEars();
    return true;
}

// Rounds to a decimal grid, which is coarser for larger coordinates.
static void roundCoordinate(float &value)
{
    const float size = std::fabs(value);
    for (const auto &[limit, grid] : {std::pair{1.0f, 1e6f}, {100.0f, 1e4f}, {10000.0f, 100.0f}})
        if (size < limit) {
            value = float(int(value * grid) / double(grid));
            return;
        }
}

int VN_triangulateContour(int nbPoints, VN_Vector *points, int nbIndices, int *indices, int *nbTriangles,
                          VN_Itriangle **triangles, int)
{
    *nbTriangles = 0;
    *triangles = nullptr;
    for (int i = 0; i < nbPoints; ++i) {
        roundCoordinate(points[i].x);
        roundCoordinate(points[i].y);
        roundCoordinate(points[i].z);
    }

    VN_ContourCutter cutter;
    if (!cutter.cut(nbPoints, points, nbIndices, indices))
        return 0;
    if (cutter.triangles.empty())
        return 1;

    *triangles = static_cast<VN_Itriangle *>(VN_malloc(cutter.triangles.size() * sizeof(VN_Itriangle)));
    if (!*triangles)
        return 0;
    std::copy(cutter.triangles.begin(), cutter.triangles.end(), *triangles);
    *nbTriangles = int(cutter.triangles.size());
    return 1;
}
