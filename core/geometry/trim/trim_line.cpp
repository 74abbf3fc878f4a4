/*
 * Converts a surface trim between two forms, the curves of a composite and a linked list of (u, v)
 * points, and edits such lists. Towards points, the composite is sampled, the polyline closed, and
 * its box and direction set; the way back makes one closed polyline curve of the list. In both
 * directions the sign of `dir` carries the composite's boundary mark.
 */
#include "core/geometry/trim/trim_line.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/loop_curves.h"
#include "core/system/alloc.h"

VN_trimData *vn_trimDataAllocate()
{
    return static_cast<VN_trimData *>(VN_calloc(1, sizeof(VN_trimData)));
}

void vn_trmDataIns(VN_trimLine *line, double u, double v)
{
    VN_trimData *point = vn_trimDataAllocate();
    if (!point)
        return;

    point->u = u;
    point->v = v;
    // In an empty line the link to fill is `first`, otherwise the one behind `last`. Its old
    // target becomes the new point's successor, so an insertion in mid-list keeps the rest.
    VN_trimData **link = line->first ? &line->last->next : &line->first;
    point->next = std::exchange(*link, point);
    line->last = point;
    ++line->numPts;
}

// When a line is reversed, marks for a start become marks for an end, and vice versa.
static void exchangeFlags(int32_t *flags, int32_t a, int32_t b)
{
    if (*flags & a)
        *flags = (*flags & ~a) | b;
    else if (*flags & b)
        *flags = (*flags & ~b) | a;
}

void VN_trmCvrRve(VN_trimLine *line)
{
    line->dir = -line->dir;
    if (line->numPts < 2)
        return;

    VN_trimData *reversed = nullptr;
    for (VN_trimData *point = line->first; point;) {
        exchangeFlags(&point->flags, VN_TRIM_COMES_IN, VN_TRIM_GOES_OUT);
        exchangeFlags(&point->flags, VN_TRIM_BORDER_END, VN_TRIM_BORDER_START);
        VN_trimData *next = std::exchange(point->next, reversed);
        reversed = std::exchange(point, next);
    }
    // `last` still names the same node. If that was the tail, it is now the head, and the next
    // insertion lands right behind it.
    line->first = reversed;
}

void VN_trimCrvToLineUpdate(VN_NurbsCompCrv *composite)
{
    if (!composite)
        return;
    std::vector<VN_Dpoint2D> points = vn_compositePoints(*composite, VN_WITHOUT_LAST_POINT);
    if (points.empty())
        return;

    auto *line = static_cast<VN_trimLine *>(VN_calloc(1, sizeof(VN_trimLine)));
    if (!line)
        return;
    const VN_Dpoint2D &first = points.front(), &last = points.back();
    constexpr double SAME = 1e-5;
    // The samples (0,0), (1,0), (1,1), (0,1) differ in v at the ends, so (0,0) is appended and the
    // list has five points.
    if (std::fabs(first.u - last.u) >= SAME || std::fabs(first.v - last.v) >= SAME)
        points.push_back(points.front());

    const auto [uMin, uMax] = std::minmax_element(points.begin(), points.end(),
                                                  [](const auto &a, const auto &b) { return a.u < b.u; });
    const auto [vMin, vMax] = std::minmax_element(points.begin(), points.end(),
                                                  [](const auto &a, const auto &b) { return a.v < b.v; });
    line->uMin = uMin->u;
    line->uMax = uMax->u;
    line->vMin = vMin->v;
    line->vMax = vMax->v;
    line->dir = composite->boundary ? -1 : 1;
    for (const VN_Dpoint2D &point : points)
        vn_trmDataIns(line, point.u, point.v);
    // The former line is given up only here, so a composite without points or a failed allocation
    // keeps it.
    vn_delTrimLine(std::exchange(composite->trimLine, line));
}

int vn_convertTrimLineToTrimCrv(VN_NurbsCompCrv *composite)
{
    // A direction that is not set, 0, counts as a boundary.
    composite->boundary = composite->trimLine->dir <= 0;
    composite->curves = static_cast<__VN_NurbsCrv **>(VN_calloc(1, sizeof(__VN_NurbsCrv *)));
    if (composite->curves)
        composite->curves[0] = vn_polyline(vn_linePoints(*composite->trimLine), /*closed=*/true);
    composite->count = composite->curves && composite->curves[0];
    return composite->count;
}
