/*
 * Adds points close to both sides of a seam where a line jumps over it, and makes one line of two
 * halves. vn_fixSeamCrossTwo decides where two lines belong together and has vn_joinTrimLineEnds
 * or vn_spliceTrimLine relink their points. Both then call keepFirstLine, bridge the two joints
 * and update the box. Points move between the lines without being copied, so `first`, `last` and
 * `numPts` must be brought up to date after relinking.
 */
#include "core/geometry/trim/for_effects/seam_join.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/for_effects/trim_status.h"

constexpr double BESIDE_SEAM = 1e-5;

static VN_trimData *endOf(const VN_trimLine &line)
{
    VN_trimData *point = line.first;
    while (point && point->next)
        point = point->next;
    return point;
}

// Makes `point` the end for a moment, so that the new points go in behind it; afterwards `last`
// must be the real end again.
static void insertBehind(VN_trimLine *line, VN_trimData *point, const VN_Dpoint2D &a, const VN_Dpoint2D &b)
{
    line->last = point;
    vn_trmDataIns(line, a.u, a.v);
    vn_trmDataIns(line, b.u, b.v);
    line->last = endOf(*line);
}

// Returns the position next to the seam, on the side of `value`.
static double besideSeam(const vn_BorderRange &range, double value, double other)
{
    return value > other ? range.end - BESIDE_SEAM : range.start + BESIDE_SEAM;
}

void vn_seamBridge(const vn_Border &border, VN_trimLine *line, VN_trimData *point)
{
    const VN_Dpoint2D p = {point->u, point->v};
    const VN_trimData &next = point->next ? *point->next : *line->first;
    const VN_Dpoint2D q = {next.u, next.v};
    const double u = std::fabs(p.u - q.u), v = std::fabs(p.v - q.v);
    const double roundU = border.u.size() - u, roundV = border.v.size() - v;
    // If both directions are closed, only the seam with the shorter way round is considered. From
    // (0.5, 0.9) to (0.5, 0.1) with ranges from 0 to 1, the way over v is 0.2 instead of 0.8, so
    // (0.5, 0.99999) and (0.5, 0.00001) are added.
    const bool overV = border.v.closed && (!border.u.closed || roundV < roundU);
    if (overV && roundV < v)
        insertBehind(line, point, {p.u, besideSeam(border.v, p.v, q.v)},
                     {q.u, besideSeam(border.v, q.v, p.v)});
    else if (!overV && border.u.closed && roundU < u)
        insertBehind(line, point, {besideSeam(border.u, p.u, q.u), p.v},
                     {besideSeam(border.u, q.u, p.u), q.v});
}

// Turns the links round in place, so the old first point becomes the end.
void vn_reverseTrimLine(VN_trimLine *line)
{
    VN_trimData *reversed = nullptr, *end = line->first;
    for (VN_trimData *point = line->first; point;) {
        VN_trimData *next = std::exchange(point->next, reversed);
        reversed = std::exchange(point, next);
    }
    line->first = reversed;
    line->last = end;
    line->dir = -line->dir;
}

// In a closed range of size 1, the step from 0.9 to 0.1 is -0.8 + 1 = 0.2.
static double shortestStep(const vn_BorderRange &range, double from, double to)
{
    const double difference = to - from;
    return range.closed && std::fabs(difference) > range.size() / 2
               ? difference - std::copysign(range.size(), difference)
               : difference;
}

void vn_trmCrvBBox(const vn_Border &border, VN_trimLine *line)
{
    if (!line->first)
        return;
    line->uMin = line->uMax = line->first->u;
    line->vMin = line->vMax = line->first->v;
    // u and v follow the line from its first point without jumping at a seam, and `area` becomes
    // twice the enclosed area. A unit square that turns left gives 2, so `dir` becomes -1.
    double area = 0, u = 0, v = 0;
    bool marked = false;
    for (const VN_trimData *point = line->first; point; point = point->next) {
        line->uMin = std::min(line->uMin, point->u);
        line->uMax = std::max(line->uMax, point->u);
        line->vMin = std::min(line->vMin, point->v);
        line->vMax = std::max(line->vMax, point->v);
        marked |= point->flags != 0;

        const VN_trimData &next = point->next ? *point->next : *line->first;
        const double du = shortestStep(border.u, point->u, next.u),
                     dv = shortestStep(border.v, point->v, next.v);
        area += u * dv - v * du;
        u += du;
        v += dv;
    }
    // A line around the surface ends a whole range away from its start, so its area says nothing
    // and `dir` keeps its value.
    const bool returnsToStart = std::fabs(u) < border.u.size() / 2 && std::fabs(v) < border.v.size() / 2;
    if (!marked && returnsToStart && area != 0)
        line->dir = area > 0 ? -1 : 1;
}

namespace
{
// The marks VN_TRIM_COMES_IN of a line
struct Marks {
    int count = 0, index = 0; // index of the last marked point
    VN_trimData *point = nullptr, *before = nullptr;
};
} // namespace

// The point before the first one is the end of the line. If there are several marks, the last one
// is returned, so callers check `count`.
static Marks marksOf(const VN_trimLine &line)
{
    Marks marks;
    int index = 0;
    VN_trimData *before = endOf(line);
    for (VN_trimData *point = line.first; point; before = std::exchange(point, point->next), ++index)
        if (point->flags & VN_TRIM_COMES_IN)
            marks = {marks.count + 1, index, point, before};
    return marks;
}

void vn_fixSeamCrossOne(const vn_Border &border, VN_trimLine *line)
{
    const Marks marks = marksOf(*line);
    const auto band = [&](const VN_trimData *point) { return vn_edgeBand(border, point->u, point->v); };
    // A gap with both ends near the border is left alone and keeps its mark.
    if (marks.count != 1 || (band(marks.point) && band(marks.before)))
        return;

    int crossU = 0, crossV = 0;
    const VN_trimData *before = endOf(*line);
    for (const VN_trimData *point = line->first; point; before = std::exchange(point, point->next)) {
        if (point == marks.point)
            continue;
        const int a = band(before), b = band(point);
        // The sum is the same for both directions of crossing. Testing a and b keeps 0, which
        // means no edge, from completing it.
        crossU += border.u.closed && a && b && a + b == VN_EDGE_U_START + VN_EDGE_U_END;
        crossV += border.v.closed && a + b == VN_EDGE_V_START + VN_EDGE_V_END;
    }

    // The mark goes even if no points are added. If the line crosses a seam exactly once
    // elsewhere, the gap is taken for the way back, and the new points lie halfway between its
    // ends in the other coordinate.
    marks.point->flags = 0;
    const VN_trimData &p = *marks.before, &q = *marks.point;
    const double u = (p.u + q.u) / 2, v = (p.v + q.v) / 2;
    if (crossU == 1)
        insertBehind(line, marks.before, {besideSeam(border.u, p.u, q.u), v},
                     {besideSeam(border.u, q.u, p.u), v});
    else if (crossV == 1)
        insertBehind(line, marks.before, {u, besideSeam(border.v, p.v, q.v)},
                     {u, besideSeam(border.v, q.v, p.v)});
}

// Completes the join after the second line's points have moved to the first.
static void keepFirstLine(const vn_Border &border, VN_TrimStatus *status)
{
    // The callers have set the second line's `first` to null, so deleting that line can't reach
    // the moved points from there.
    VN_trimLine *line = status->lines[0];
    line->numPts += std::exchange(status->lines[1]->numPts, 0);
    vn_delTrimLine(std::exchange(status->lines[1], nullptr));
    status->numLines = 1;
    line->last = endOf(*line);
    vn_trmCrvBBox(border, line);
}

void vn_joinTrimLineEnds(const vn_Border &border, VN_TrimStatus *status)
{
    VN_trimLine *a = status->lines[0], *b = status->lines[1];
    const Marks marks = marksOf(*b);
    if (marks.count > 1 || !a->first || !b->first)
        return;
    if (marks.point)
        marks.point->flags = 0;

    // a1 a2 a3 and b1 b2 b3 become a1 a2 a3 b3 b2 b1. `end` remembers a3, where the inner joint
    // is.
    vn_reverseTrimLine(b);
    VN_trimData *end = endOf(*a);
    end->next = std::exchange(b->first, nullptr);
    keepFirstLine(border, status);
    vn_seamBridge(border, a, a->last);
    vn_seamBridge(border, a, end);
    // Needed again, as the bridges can widen the box.
    vn_trmCrvBBox(border, a);
}

void vn_spliceTrimLine(const vn_Border &border, VN_TrimStatus *status, VN_trimData *p, VN_trimData *q)
{
    VN_trimLine *a = status->lines[0], *b = status->lines[1];
    // The line becomes a ring, so remove an end that repeats the first point.
    VN_trimData *end = endOf(*b), *first = b->first;
    if (end != first && std::fabs(end->u - first->u) < 1e-6 && std::fabs(end->v - first->v) < 1e-6) {
        // The first point is about to be removed, so q moves to its twin at the end.
        if (q == first)
            q = end;
        vn_trmDataRem(status, /*index=*/1, /*before=*/nullptr);
    }

    VN_trimData *behindP = p->next, *behindQ = q->next ? q->next : b->first;
    if (behindP)
        behindP->flags = 0;
    behindQ->flags = 0;

    // Reverse the ring, from q backwards to the point after q.
    end->next = b->first;
    // Each point is linked to the one handled before it, beginning with the rest of the first
    // line. With a1 a2 a3, b1 b2 b3, p = a2 and q = b1, the result is a1 a2 b1 b3 b2 a3.
    VN_trimData *rest = behindP;
    for (VN_trimData *point = behindQ;;) {
        VN_trimData *next = std::exchange(point->next, rest);
        rest = point;
        if (point == q)
            break;
        point = next;
    }
    p->next = q;
    b->first = nullptr;
    keepFirstLine(border, status);
    vn_seamBridge(border, a, behindQ);
    vn_seamBridge(border, a, p);
    vn_trmCrvBBox(border, a);
}

// An index below 0 gives the first point, one that is too large the last. The line must not be
// empty.
static VN_trimData *pointAt(const VN_trimLine &line, int index)
{
    VN_trimData *point = line.first;
    while (index-- > 0 && point->next)
        point = point->next;
    return point;
}

void vn_fixSeamCrossTwo(const vn_Border &border, VN_TrimStatus *status)
{
    VN_trimLine *&longer = status->lines[0], *&shorter = status->lines[1];
    if (std::abs(longer->numPts - shorter->numPts) > 2 || !longer->first || !shorter->first)
        return;
    if (longer->numPts < shorter->numPts)
        std::swap(longer, shorter);
    const Marks marks = marksOf(*longer);
    if (marks.count != 1)
        return;

    const auto isU = [](vn_BorderEdge edge) { return edge == VN_EDGE_U_START || edge == VN_EDGE_U_END; };
    const vn_BorderEdge markEdge = vn_edgeBand(border, marks.point->u, marks.point->v),
                        edgeBefore = vn_edgeBand(border, marks.before->u, marks.before->v);
    // If both ends of the gap are near the border, they must be on edges of the same closed
    // direction; otherwise the lines stay separate.
    if (markEdge && edgeBefore &&
        (isU(markEdge) != isU(edgeBefore) || !(isU(markEdge) ? border.u : border.v).closed))
        return;

    // The gap lies between the end and the start of the longer line, so nothing has to be opened.
    if (marks.index == 0) {
        marks.point->flags = 0;
        vn_joinTrimLineEnds(border, status);
        return;
    }
    // An extra point of the longer line lies before the mark, unless the shorter one has a mark there as well.
    const int extraPoints = longer->numPts - shorter->numPts;
    // For a mark at 5 this gives 4, or 3 with two extra points. With one extra point, a mark on
    // point 4 of the shorter line means that this point is already behind the gap, so 3 is taken.
    int index = marks.index - (extraPoints == 2 ? 2 : 1);
    if (extraPoints == 1 && index > 0 && pointAt(*shorter, index)->flags)
        --index;
    vn_spliceTrimLine(border, status, marks.before, pointAt(*shorter, index));
}
