#include "core/geometry/contour.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <stdlib.h>

#include "core/geometry/triangles.h"
#include "core/system/alloc.h"

// ---- Which side a point lies on

// Above 0: c is on the left of the line from a to b
template <class Point>
static double side(const Point &a, const Point &b, const Point &c)
{
    return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}

static int sign(double value)
{
    return float(value) < -0.0001f ? -1 : float(value) > 0.0001f;
}

template <class Point>
static bool segmentsCross(const Point &p1, const Point &p2, const Point &p3, const Point &p4)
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

// Calls visit(first, last) for each closed loop, the last index included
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

// A ray that leaves through the widest gap between the corners meets none of them.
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

// Edges to look at before a polygon counts as hopeless. Real ones need less than 5000 for each corner; one that
// crosses itself, as in a damaged file, could take hours.
static int64_t mostEdgeTests(size_t corners)
{
    return std::min<int64_t>(int64_t(corners) * 30000, 1000000000);
}

// ---- Holes

// first to last index of a loop, and its box
struct Loop {
    int first, last;
    VN_Vector low = {1e30f, 1e30f, 0}, high = {-1e30f, -1e30f, 0};

    int before(int i) const { return i == first ? last : i - 1; }
    int after(int i) const { return i == last ? first : i + 1; }
};

static std::vector<Loop> findLoops(const VN_Vector *points, const std::vector<int> &indices)
{
    std::vector<Loop> loops;
    int first = 0;
    for (int i = 0; i <= int(indices.size()); ++i) {
        if (i < int(indices.size()) && indices[size_t(i)] != -1)
            continue;
        loops.push_back({first, i - 1});
        first = i + 1;
    }
    for (Loop &loop : loops)
        for (int i = loop.first; i <= loop.last; ++i) {
            const VN_Vector &p = points[indices[size_t(i)]];
            loop.low = {std::min(loop.low.x, p.x), std::min(loop.low.y, p.y), 0};
            loop.high = {std::max(loop.high.x, p.x), std::max(loop.high.y, p.y), 0};
        }
    return loops;
}

struct Bridge {
    int outer, hole; // places in the list of indexes
};

struct BridgeSearch {
    const VN_Vector *points;
    const std::vector<int> &indices;
    const std::vector<Loop> &loops;
    int64_t &testsLeft;

    const VN_Vector &at(int i) const { return points[indices[size_t(i)]]; }

    // The bridge must leave the corner to the inside of the polygon: between its edges.
    bool leavesInside(const Loop &loop, int corner, const VN_Vector &to) const
    {
        const VN_Vector &here = at(corner), &before = at(loop.before(corner)),
                        &after = at(loop.after(corner));
        const int facts = (side(here, after, to) > 0.0001) + (side(before, here, to) > 0.0001) +
                          (side(before, after, here) > 0.0001); // the corner itself bends inwards
        return facts >= 2;
    }

    bool crosses(const Loop &loop, const VN_Vector &from, const VN_Vector &to) const
    {
        testsLeft -= loop.last - loop.first;
        for (int i = loop.first, before = loop.last; i <= loop.last; before = i++)
            if (segmentsCross(at(before), at(i), from, to))
                return true;
        return false;
    }

    bool isFree(const Loop &hole, const VN_Vector &from, const VN_Vector &to) const
    {
        if (crosses(loops[0], from, to) || crosses(hole, from, to))
            return false;
        for (size_t i = 1; i < loops.size(); ++i) {
            const Loop &other = loops[i];
            const VN_Vector left = {other.low.x, other.high.y, 0}, right = {other.high.x, other.low.y, 0};
            if (&other != &hole &&
                (segmentsCross(from, to, other.low, other.high) || segmentsCross(from, to, left, right)) &&
                crosses(other, from, to))
                return false;
        }
        return true;
    }

    std::optional<Bridge> find(const Loop &hole) const
    {
        for (int outer = loops[0].first; outer <= loops[0].last && testsLeft > 0; ++outer)
            for (int i = hole.first; i <= hole.last; ++i)
                if (leavesInside(loops[0], outer, at(i)) && leavesInside(hole, i, at(outer)) &&
                    isFree(hole, at(outer), at(i)))
                    return Bridge{outer, i};
        return {};
    }
};

// One hole more becomes part of the outer contour.
static void join(std::vector<int> &indices, const std::vector<Loop> &loops, const Loop &hole, Bridge bridge)
{
    std::vector<int> joined;
    joined.reserve(indices.size() + 1);
    const auto add = [&](int first, int last) {
        joined.insert(joined.end(), indices.begin() + first, indices.begin() + last + 1);
    };

    add(loops[0].first, bridge.outer);
    add(bridge.hole, hole.last);
    add(hole.first, bridge.hole);
    add(bridge.outer, loops[0].last);
    for (size_t i = 1; i < loops.size(); ++i)
        if (&loops[i] != &hole) {
            joined.push_back(-1);
            add(loops[i].first, loops[i].last);
        }
    indices.swap(joined);
}

bool vn_joinHoles(const VN_Vector *points, std::vector<int> &indices)
{
    int64_t testsLeft = mostEdgeTests(indices.size());
    for (;;) {
        const std::vector<Loop> loops = findLoops(points, indices);
        if (loops.size() == 1)
            return true;

        // A hole behind another may only be reached once that one is joined.
        const BridgeSearch search = {points, indices, loops, testsLeft};
        std::optional<Bridge> bridge;
        for (size_t i = 1; i < loops.size() && !bridge; ++i) {
            bridge = search.find(loops[i]);
            if (bridge)
                join(indices, loops, loops[i], *bridge);
        }
        if (!bridge)
            return false;
    }
}

// ---- Ears

static constexpr int boxSize = 32;

// Points that nearly meet meet: coordinates lie on a decimal grid that is coarser for larger ones.
static void roundCoordinate(float &value)
{
    const float size = std::fabs(value);
    for (const auto &[limit, grid] : {std::pair{1.0f, 1e6f}, {100.0f, 1e4f}, {10000.0f, 100.0f}})
        if (size < limit) {
            value = float(int(value * grid) / double(grid));
            return;
        }
}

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

void VN_ContourCutter::addToBox(int corner)
{
    if (boxes.empty())
        return;
    Box &box = boxes[size_t(corner / boxSize)];
    const Corner &from = corners[size_t(corner)], &to = corners[size_t(from.next)];
    box.xMin = std::min({box.xMin, from.x, to.x});
    box.xMax = std::max({box.xMax, from.x, to.x});
    box.yMin = std::min({box.yMin, from.y, to.y});
    box.yMax = std::max({box.yMax, from.y, to.y});
}

void VN_ContourCutter::makeRing(const VN_Vector *points)
{
    const int count = int(indices.size());
    corners.resize(indices.size());
    for (int i = 0; i < count; ++i) {
        const int index = indices[size_t(i)];
        corners[size_t(i)] = {points[index].x, points[index].y, index, i + 1 < count ? i + 1 : 0,
                              i > 0 ? i - 1 : count - 1};
    }
    boxes.clear();
    if (count <= 4)
        return; // a diagonal has no edges to cross
    boxes.resize(size_t((count + boxSize - 1) / boxSize), Box{1e30f, -1e30f, 1e30f, -1e30f});
    for (int i = 0; i < count; ++i)
        addToBox(i);
}

// All edges but those at the three corners of the ear
bool VN_ContourCutter::diagonalCrosses(int from, int to)
{
    const Corner &a = corners[size_t(from)], &e = corners[size_t(to)];
    const float xMin = std::min(a.x, e.x), xMax = std::max(a.x, e.x);
    const float yMin = std::min(a.y, e.y), yMax = std::max(a.y, e.y);

    testsLeft -= int64_t(boxes.size());
    for (size_t b = 0; b < boxes.size(); ++b) {
        const Box &box = boxes[b];
        if (box.xMin > xMax || box.xMax < xMin || box.yMin > yMax || box.yMax < yMin)
            continue;
        testsLeft -= boxSize;
        const int end = std::min(int(b + 1) * boxSize, int(corners.size()));
        for (int i = int(b) * boxSize; i < end; ++i) {
            const Corner &corner = corners[size_t(i)];
            if (corner.next == -1 || i == a.before || i == from || i == a.next || i == to)
                continue;
            if (segmentsCross(a, e, corner, corners[size_t(corner.next)]))
                return true;
        }
    }
    return false;
}

// The ear's first corner; `left` corners are left
bool VN_ContourCutter::isEar(int corner, int left)
{
    const Corner &a = corners[size_t(corner)], &b = corners[size_t(a.next)], &e = corners[size_t(b.next)];
    if (side(b, e, a) <= 1e-7)
        return false;
    if (left == 3)
        return true;

    // The diagonal must lie between the edges at both its ends. A bridge to a hole comes back the same way.
    const Corner &before = corners[size_t(a.before)], &after = corners[size_t(e.next)];
    if (before.index != b.index && side(a, e, before) <= 1e-7 && side(a, b, before) >= -1e-7)
        return false;
    if (after.index != b.index && side(a, e, after) <= 1e-7 && side(e, b, after) <= 1e-7)
        return false;
    return left == 4 || !diagonalCrosses(corner, b.next);
}

void VN_ContourCutter::clipEars()
{
    int at = 0, lastClip = 0;
    testsLeft = mostEdgeTests(corners.size());
    for (int left = int(corners.size()); left > 2;) {
        const bool hopeless = testsLeft <= 0;
        if (!hopeless && !isEar(at, left)) {
            at = corners[size_t(at)].next;
            if (at != lastClip)
                continue;
            // Once round and no ear: a contour that touches itself or turns the other way. Any will do.
            at = corners[size_t(at)].before;
        }

        Corner &a = corners[size_t(at)], &b = corners[size_t(a.next)], &e = corners[size_t(b.next)];
        triangles.push_back({a.index, b.index, e.index});
        a.next = b.next;
        e.before = at;
        b.next = -1;
        addToBox(at);
        --left;
        lastClip = at;
        if (hopeless) // then not all at one corner, which no mesh links in good time
            at = a.next;
    }
}

bool VN_ContourCutter::cut(int nbPoints, VN_Vector *points, int nbIndices, int *list)
{
    triangles.clear();
    for (int i = 0; i < nbPoints; ++i) {
        roundCoordinate(points[i].x);
        roundCoordinate(points[i].y);
        roundCoordinate(points[i].z);
    }

    const int count = dropRepeated(nbIndices, list);
    if (std::any_of(list, list + count, [&](int index) { return index < -1 || index >= nbPoints; }))
        return false;
    if (count < 3)
        return true;

    indices.assign(list, list + count);
    if (std::find(indices.begin(), indices.end(), -1) != indices.end() && !vn_joinHoles(points, indices))
        return false;

    makeRing(points);
    clipEars();
    return true;
}

int VN_triangulateContour(int nbPoints, VN_Vector *points, int nbIndices, int *indices, int *nbTriangles,
                          VN_Itriangle **triangles, int)
{
    *nbTriangles = 0;
    *triangles = nullptr;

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
