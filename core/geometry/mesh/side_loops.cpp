/*
 * Turns a loose set of directed sides into closed loops and finds which contour each hole lies in.
 * vn_cancelSides removes sides that run against each other, in place. vn_findLoops chains sides
 * end to start, flattens the loops along the normal and tells contours from holes by the sign of
 * their area. Its loops hold indices into `sides`, and `outer` is an index into the returned
 * vector, so neither may be reordered while the result is in use.
 */
#include "core/geometry/mesh/side_loops.h"

#include <algorithm>
#include <cmath>

#include "core/system/vector_operators.h"

void vn_cancelSides(std::vector<vn_MeshSide> &sides)
{
    std::vector<int32_t> order;
    for (size_t i = 0; i < sides.size(); ++i)
        if (sides[i].from != sides[i].to)
            order.push_back(int32_t(i));
    const auto keyOf = [&](int32_t i) {
        const vn_MeshSide &side = sides[size_t(i)];
        return std::make_pair(std::min(side.from, side.to), std::max(side.from, side.to));
    };
    // Brings the sides between the same two vertices together, whatever their direction, and in
    // their former order within such a group.
    std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) {
        return std::make_pair(keyOf(a), a) < std::make_pair(keyOf(b), b);
    });

    // The sides left between two vertices all have the same direction.
    std::vector<int32_t> kept;
    for (size_t first = 0, last; first < order.size(); first = last) {
        int balance = 0;
        // Counts sides towards the higher vertex as 1 and the others as -1. For 3-5, 5-3 and 3-5
        // the balance is 1, so only the first side stays; for 3-5 and 5-3 it is 0 and both go.
        for (last = first; last < order.size() && keyOf(order[last]) == keyOf(order[first]); ++last)
            balance += sides[size_t(order[last])].from < sides[size_t(order[last])].to ? 1 : -1;
        for (size_t i = first; i < last && balance != 0; ++i)
            if (const int direction = sides[size_t(order[i])].from < sides[size_t(order[i])].to ? 1 : -1;
                direction * balance > 0) {
                kept.push_back(order[i]);
                balance -= direction;
            }
    }
    if (kept.size() == sides.size())
        return;

    // Back in ascending order, kept[i] is never less than i, so the copying below doesn't
    // overwrite a side that is still to be read.
    std::sort(kept.begin(), kept.end());
    for (size_t i = 0; i < kept.size(); ++i)
        sides[i] = sides[size_t(kept[i])];
    sides.resize(kept.size());
}

// Polygons that touch only in a vertex become separate loops. A hole that touches the contour becomes part of it.
static std::vector<std::vector<int32_t>>
traceLoops(const std::vector<vn_MeshSide> &sides, const std::vector<VN_Dvector> &positions, VN_Dvector normal)
{
    std::vector<int32_t> byStart(sides.size());
    for (size_t i = 0; i < sides.size(); ++i)
        byStart[i] = int32_t(i);
    // Sorted by start vertex, so that `follow` can find the sides leaving a vertex by binary
    // search. The index breaks ties and keeps the result repeatable.
    std::sort(byStart.begin(), byStart.end(), [&](int32_t a, int32_t b) {
        return std::make_pair(sides[size_t(a)].from, a) < std::make_pair(sides[size_t(b)].from, b);
    });
    std::vector<bool> used(sides.size());

    // If several sides start at a vertex, chooses the one with only the polygon's area between it and the arriving side
    const auto follow = [&](const vn_MeshSide &side) {
        auto candidate = std::partition_point(byStart.begin(), byStart.end(),
                                              [&](int32_t i) { return sides[size_t(i)].from < side.to; });
        const VN_Dvector here = positions[size_t(side.to)], back = positions[size_t(side.from)] - here;
        int32_t best = -1;
        double least = 0;
        for (; candidate != byStart.end() && sides[size_t(*candidate)].from == side.to; ++candidate) {
            if (used[size_t(*candidate)])
                continue;
            const VN_Dvector next = positions[size_t(sides[size_t(*candidate)].to)] - here;
            // The angle is measured clockwise, seen against the normal, from the way back to the
            // candidate, which sweeps the area left of the arriving side. Arriving eastwards,
            // north gives 90 degrees, straight on 180 and south 270, so north wins. Going straight
            // back gives 0, which becomes a full turn and the last choice.
            double angle = -std::atan2(dot(normal, cross(back, next)), dot(back, next));
            if (angle <= 0)
                angle += 2 * M_PI;
            if (best < 0 || angle < least) {
                best = *candidate;
                least = angle;
            }
        }
        return best;
    };

    std::vector<std::vector<int32_t>> loops;
    for (const int32_t start : byStart) {
        if (used[size_t(start)])
            continue;
        // A loop is closed only when it returns to its first side, since it may pass the first vertex earlier.
        std::vector<int32_t> loop = {start};
        // The first side stays unused until the loop ends, otherwise `follow` could never return
        // it.
        int32_t next = follow(sides[size_t(start)]);
        for (; next >= 0 && next != start; next = follow(sides[size_t(next)])) {
            used[size_t(next)] = true;
            loop.push_back(next);
        }
        used[size_t(start)] = true;
        // A chain that ends nowhere, or has fewer than three sides, is dropped, but its sides stay
        // used.
        if (next == start && loop.size() > 2)
            loops.push_back(std::move(loop));
    }
    return loops;
}

struct FlatLoop {
    std::vector<VN_Fcoor2D> points;
    // Twice the real area, since the sum isn't halved: a square with side 1 has 2. That is enough
    // for comparing loops.
    double area; // negative for a hole
};

static bool isInside(const FlatLoop &loop, double x, double y)
{
    bool inside = false;
    for (size_t i = 0, k = loop.points.size() - 1; i < loop.points.size(); k = i++) {
        const VN_Fcoor2D &a = loop.points[i], &b = loop.points[k];
        // Counts the sides crossed by a ray towards greater x. A corner exactly at height y
        // belongs to only one of the two cases, so it isn't counted twice, and a level side is
        // skipped before the division by its height.
        if ((a.y > y) != (b.y > y) && x < (double(b.x) - a.x) * (y - a.y) / (double(b.y) - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

// Tests the middles of the hole's sides and takes the majority, since the hole may touch the contour.
static bool contains(const FlatLoop &outer, const FlatLoop &hole)
{
    int balance = 0;
    for (size_t i = 0; i < hole.points.size(); ++i) {
        const VN_Fcoor2D &a = hole.points[i], &b = hole.points[(i + 1) % hole.points.size()];
        // If one side of a four-sided hole lies on the contour and is taken as outside, the
        // balance is still 3 - 1 = 2. A tie counts as not contained.
        balance += isInside(outer, 0.5 * (double(a.x) + b.x), 0.5 * (double(a.y) + b.y)) ? 1 : -1;
    }
    return balance > 0;
}

// A hole without a contour becomes a polygon, although it turns the wrong way. Otherwise the surface wouldn't be
// closed.
std::vector<vn_SideLoop> vn_findLoops(const std::vector<vn_MeshSide> &sides,
                                      const std::vector<VN_Dvector> &positions, VN_Dvector normal)
{
    std::vector<vn_SideLoop> loops;
    for (std::vector<int32_t> &loop : traceLoops(sides, positions, normal))
        loops.push_back({std::move(loop), -1});
    if (loops.size() < 2)
        return loops;

    // Picks an axis well away from the normal, because the cross product with a nearly parallel
    // one would almost vanish. A normal along x takes the y axis.
    const VN_Dvector aside = std::fabs(normal.x) < 0.7 ? VN_Dvector{1, 0, 0} : VN_Dvector{0, 1, 0};
    VN_Dvector right = cross(aside, normal);
    // The limit avoids a division by zero for a zero normal; the areas are then 0 and no loop
    // counts as a hole.
    right *= 1 / std::max(length(right), 1e-300);
    const VN_Dvector up = cross(normal, right);
    std::vector<FlatLoop> flat;
    for (const vn_SideLoop &loop : loops) {
        FlatLoop flatLoop = {{}, 0};
        for (const int32_t side : loop.sides) {
            // Measured from a point of the mesh rather than the origin, so that float keeps the
            // detail of a small polygon far away from it.
            const VN_Dvector offset =
                positions[size_t(sides[size_t(side)].from)] - positions[size_t(sides[0].from)];
            flatLoop.points.push_back({float(dot(right, offset)), float(dot(up, offset))});
        }
        for (size_t i = 0; i < flatLoop.points.size(); ++i) {
            const VN_Fcoor2D &a = flatLoop.points[i], &b = flatLoop.points[(i + 1) % flatLoop.points.size()];
            flatLoop.area += double(a.x) * b.y - double(a.y) * b.x;
        }
        flat.push_back(std::move(flatLoop));
    }

    for (size_t hole = 0; hole < loops.size(); ++hole)
        for (size_t i = 0; flat[hole].area < 0 && i < loops.size(); ++i) {
            const int32_t best = loops[hole].outer;
            if (flat[i].area > -flat[hole].area && (best < 0 || flat[i].area < flat[size_t(best)].area) &&
                contains(flat[i], flat[hole]))
                loops[hole].outer = int32_t(i);
        }
    return loops;
}
