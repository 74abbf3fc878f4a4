#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"

// Inserts knots without changing the shape. Each new knot adds a control point. The new control points are the entries
// at the rim of de Boor's triangle at this parameter: the left side, the last level computed, and the right side.

// Snaps *u to an existing knot and limits *times. Returns false if no knot can be inserted
static bool prepareInsertion(const VN_NurbsDir &dir, double *u, int *times, bool correct)
{
    if (!vn_nurbsDirFilled(dir) || !(*u > dir.start - NURBS_SAME && *u < dir.end + NURBS_SAME))
        return false;

    // In a closed direction the end is the same as the start.
    if (dir.closed && std::fabs(*u - dir.end) < NURBS_SAME)
        *u = dir.knots[0];
    *u = std::clamp(*u, dir.start, dir.end);
    if (correct)
        VN_nurbsKnotsCorrectMultAndValue(&dir, u, vn_nurbsInterv(&dir, *u, !dir.closed), times);
    *times = std::min(*times, dir.order - 1);
    return *times > 0;
}

namespace
{
struct Insertion {
    vn_NurbsSpan knotSpan;
    int times, count; // number of knots to insert, and of present control points

    // Copies a row of control points into a longer one and inserts. `stride` and `toStride` are the distances between
    // its points
    void insert(const VN_NurbsPoint *from, VN_NurbsPoint *to, int64_t stride, int64_t toStride) const
    {
        const auto old = [&](int i) { return from[vn_wrapped(knotSpan.first + i, count) * stride]; };
        const auto setPoint = [&](int i, const VN_NurbsPoint &point) {
            to[vn_wrapped(knotSpan.first + i, count + times) * toStride] = point;
        };

        vn_SmallBuffer<VN_NurbsPoint> entries(knotSpan.order);
        for (int i = 0; i < knotSpan.order; ++i)
            entries[i] = old(i);

        for (int level = 0; level < times; ++level) {
            const int last = knotSpan.order - 1 - level;
            setPoint(level, entries[0]);
            setPoint(times + last, entries[last]);
            for (int i = 0; i < last; ++i)
                mix(entries[i], entries[i + 1], knotSpan.share(level, i));
        }
        for (int i = 0; i < knotSpan.order - times; ++i)
            setPoint(times + i, entries[i]);

        for (int i = knotSpan.order; i < count; ++i)
            setPoint(times + i, old(i));
    }

    // Returns the new number of a control point that doesn't change, or -1
    int movedTo(int i) const
    {
        const int first = knotSpan.first, last = first + knotSpan.order - 1;
        if (first < 0)
            return i >= last && i <= count + first ? i + times : -1;
        return i <= first ? i : i >= last ? i + times : -1;
    }

  private:
    static void mix(VN_NurbsPoint &a, const VN_NurbsPoint &b, double share)
    {
        if (share == 1.0)
            return;
        if (share == 0.0)
            a = b;
        else
            a = {share * (a.x - b.x) + b.x, share * (a.y - b.y) + b.y, share * (a.z - b.z) + b.z,
                 share * (a.w - b.w) + b.w, 0};
    }
};
} // namespace

static void insertKnots(VN_NurbsDir &dir, double *knots, int span, double u, int times)
{
    std::copy(dir.knots, dir.knots + span + 1, knots);
    std::fill_n(knots + span + 1, times, u);
    std::copy(dir.knots + span + 1, dir.knots + dir.noKnots, knots + span + 1 + times);

    free(dir.knots);
    dir.knots = knots;
    dir.noKnots += times;
    dir.noPoints += times;
    vn_nurbsDirSetRange(&dir);
}

bool vn_nurbsCrvInsert(__VN_NurbsCrv *curve, double *u, int times, bool correct, int32_t *map)
{
    VN_NurbsDir &dir = curve->dir;
    if (!prepareInsertion(dir, u, &times, correct))
        return false;

    VN_NurbsPoint *points = VN_nurbsPointsAllocate(dir.noPoints + times);
    double *knots = vn_knotsAllocate(dir.noKnots + times);
    if (!points || !knots) {
        free(points);
        free(knots);
        return false;
    }

    const Insertion insertion = {vn_NurbsSpan(dir, *u), times, dir.noPoints};
    insertion.insert(curve->points, points, /*stride=*/1, /*toStride=*/1);
    for (int i = 0; map && i < dir.noPoints; ++i)
        if (insertion.movedTo(i) >= 0)
            map[i] = insertion.movedTo(i);

    free(curve->points);
    curve->points = points;
    curve->uniformity = VN_KNOTS_NON_UNIFORM;
    insertKnots(dir, knots, insertion.knotSpan.span, *u, times);
    return true;
}

int VN_nurbsCrvKnotInsert(__VN_NurbsCrv *curve, double u, int times, int correct)
{
    return vn_nurbsCrvInsert(curve, &u, times, correct, VN_gblIndex);
}

bool vn_nurbsSrfInsert(VN_NurbsSrf *srf, double *u, int times, int direction, int32_t *map)
{
    const bool inU = direction == VN_NURBS_U;
    VN_NurbsDir &dir = inU ? srf->uDir : srf->vDir;
    if (!prepareInsertion(dir, u, &times, /*correct=*/true))
        return false;

    const int lines = (inU ? srf->vDir : srf->uDir).noPoints;
    const int64_t total = int64_t(lines) * (dir.noPoints + times);
    VN_NurbsPoint *points = total > INT32_MAX ? nullptr : VN_nurbsPointsAllocate(int(total));
    double *knots = vn_knotsAllocate(dir.noKnots + times);
    if (!points || !knots) {
        free(points);
        free(knots);
        return false;
    }

    // A row or column of control points starts at line x lineStep, and its points are `stride` apart.
    const Insertion insertion = {vn_NurbsSpan(dir, *u), times, dir.noPoints};
    const int64_t stride = inU ? 1 : lines;
    const int64_t lineStep = inU ? dir.noPoints : 1, newLineStep = inU ? dir.noPoints + times : 1;
    for (int line = 0; line < lines; ++line) {
        insertion.insert(srf->points + line * lineStep, points + line * newLineStep, stride, stride);
        for (int i = 0; map && i < dir.noPoints; ++i)
            if (insertion.movedTo(i) >= 0)
                map[line * lineStep + i * stride] =
                    int32_t(line * newLineStep + insertion.movedTo(i) * stride);
    }

    free(srf->points);
    srf->points = points;
    srf->noPoints = int(total);
    srf->uniformity = VN_KNOTS_NON_UNIFORM;
    insertKnots(dir, knots, insertion.knotSpan.span, *u, times);
    VN_nurbsSrfDisposeLines(srf);
    return true;
}

int VN_nurbsSrfKnotInsert(VN_NurbsSrf *srf, double u, int times, int direction)
{
    return vn_nurbsSrfInsert(srf, &u, times, direction, VN_gblIndex);
}
