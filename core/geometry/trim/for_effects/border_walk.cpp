/*
 * Builds paths along the border as plain lists of positions and then inserts them into a trim
 * line. A path is put together edge by edge, each edge with its two ends and the steps between
 * them, and repeated points are dropped on the way. Only the finished path touches the line, where
 * it is fitted between `last` and the point that follows.
 */
#include "core/geometry/trim/for_effects/border_walk.h"

#include <algorithm>
#include <cmath>
#include <vector>

using Polyline = std::vector<VN_Dpoint2D>;

static bool coincide(double u, double v, const VN_Dpoint2D &point)
{
    constexpr double SAME = 5e-5;
    return std::fabs(u - point.u) <= SAME && std::fabs(v - point.v) <= SAME;
}

// Drops a point that repeats the previous one, so a corner that ends one edge and starts the next
// appears once.
static void append(Polyline *path, const VN_Dpoint2D &point)
{
    if (path->empty() || !coincide(path->back().u, path->back().v, point))
        path->push_back(point);
}

// Returns the positions of the points between `from` and `to`, in this order.
static std::vector<double> stepsBetween(const vn_BorderRange &range, bool isSeam, double from, double to)
{
    std::vector<double> steps;
    if (!isSeam) {
        const double step = std::copysign(range.step, to - from);
        // Stops half a step before the end, so that the last interval isn't tiny: from 0 to 1 with
        // a step of 0.3, the points are 0.3 and 0.6.
        for (int i = 1; i * range.step < std::fabs(to - from) - range.step / 2; ++i)
            steps.push_back(from + i * step);
        return steps;
    }

    // On a seam, the positions are counted from the start of the range and not from `from`, so
    // both edges get the same ones. The added snap() keeps rounding from losing a step.
    const int count = int((range.size() + range.snap()) / range.step);
    for (int i = 1; i < count; ++i) {
        const double position = range.start + i * range.step;
        // Keeps what lies strictly between the ends. In a range of 0 to 1 with a step of 0.25, the
        // way from 0.9 to 0.3 keeps 0.5 and 0.75, which are reversed below.
        if (position > std::min(from, to) + range.snap() && position < std::max(from, to) - range.snap())
            steps.push_back(position);
    }
    if (to < from)
        std::reverse(steps.begin(), steps.end());
    return steps;
}

// fixed: the v of an edge along u, or the u of an edge along v
static void walkEdge(const vn_Border &border, bool alongU, double fixed, double from, double to,
                     Polyline *path)
{
    const auto pointAt = [&](double x) { return alongU ? VN_Dpoint2D{x, fixed} : VN_Dpoint2D{fixed, x}; };
    const vn_BorderRange &along = alongU ? border.u : border.v, &across = alongU ? border.v : border.u;
    append(path, pointAt(from));
    // An edge is a seam if the direction across it is closed: an edge at a fixed u depends on u,
    // not on v.
    for (const double x : stepsBetween(along, across.closed, from, to))
        append(path, pointAt(x));
    append(path, pointAt(to));
}

static void insert(VN_trimLine *line, Polyline path)
{
    if (line->first && !path.empty()) {
        // At the end of the list, the path leads back to the first point. An empty line has no
        // neighbours and gets the whole path, including a last point that repeats the first.
        const VN_trimData &before = *line->last, &behind = before.next ? *before.next : *line->first;
        if (coincide(behind.u, behind.v, path.back()))
            path.pop_back();
        // The path may have consisted of the one point just removed.
        if (!path.empty() && coincide(before.u, before.v, path.front()))
            path.erase(path.begin());
    }
    for (const VN_Dpoint2D &point : path)
        vn_trmDataIns(line, point.u, point.v);
}

void vn_addEdgeStepsU(const vn_Border &border, VN_trimLine *line, double v, double uFrom, double uTo)
{
    Polyline path;
    walkEdge(border, /*alongU=*/true, v, uFrom, uTo, &path);
    insert(line, path);
}

void vn_addEdgeStepsV(const vn_Border &border, VN_trimLine *line, double u, double vFrom, double vTo)
{
    Polyline path;
    walkEdge(border, /*alongU=*/false, u, vFrom, vTo, &path);
    insert(line, path);
}

// Walks whole edges until it reaches `entry`, and there only as far as the goal. From `from` and
// `to`, it takes just the coordinate along the edge; the other one comes from the table.
static void addPath(const vn_Border &border, VN_trimLine *line, bool rising, vn_BorderEdge exit,
                    vn_BorderEdge entry, VN_Dpoint2D from, VN_Dpoint2D to)
{
    if (exit == VN_NO_EDGE || entry == VN_NO_EDGE)
        return;

    // In the order in which vn_perimeterPos rises
    const struct {
        vn_BorderEdge edge;
        bool alongU;
        double fixed, start, end;
    } edges[] = {{VN_EDGE_U_START, false, border.u.start, border.v.start, border.v.end},
                 {VN_EDGE_V_END, true, border.v.end, border.u.start, border.u.end},
                 {VN_EDGE_U_END, false, border.u.end, border.v.end, border.v.start},
                 {VN_EDGE_V_START, true, border.v.start, border.u.end, border.u.start}};
    int i = 0;
    // Ends for sure, since the table has all four edges and VN_NO_EDGE has returned above.
    while (edges[i].edge != exit)
        ++i;

    Polyline path;
    double position = edges[i].alongU ? from.u : from.v;
    const double goal = entry == VN_EDGE_U_START || entry == VN_EDGE_U_END ? to.v : to.u;
    // Whether the coordinate grows in the direction of the walk. On the right edge, for example, v
    // falls while the position rises.
    const bool upwards = (edges[i].end > edges[i].start) == rising;
    // On a shared edge, the path is direct only if the goal lies ahead. If it lies behind or at
    // the start itself, the walk goes around all the corners and comes back to this edge.
    bool isLast = exit == entry && (upwards ? position < goal : goal < position);
    for (;;) {
        const auto &edge = edges[i];
        walkEdge(border, edge.alongU, edge.fixed, position,
                 isLast   ? goal
                 : rising ? edge.end
                          : edge.start,
                 &path);
        if (isLast)
            break;
        // Adding 3 modulo 4 is one step back: from the top edge, index 1, the walk goes on to 2
        // when rising and to 0 when falling.
        i = (i + (rising ? 1 : 3)) % 4;
        // A falling walk enters each edge at the end that the table calls `end`.
        position = rising ? edges[i].start : edges[i].end;
        isLast = edges[i].edge == entry;
    }
    insert(line, path);
}

void vn_addBorderPathPos(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to)
{
    addPath(border, line, /*rising=*/true, exit, entry, from, to);
}

void vn_addBorderPathNeg(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to)
{
    addPath(border, line, /*rising=*/false, exit, entry, from, to);
}
