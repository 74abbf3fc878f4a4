/*
 * Copies, frees and moves the trim loops and projected curves of a surface. Both copy functions
 * share one helper, which leaves the trim line and samples null, so a copy needs them made anew.
 * Moving instead changes control points, samples and trim line together, so that they keep
 * describing the same loop.
 */
#include "core/geometry/trim/composite.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/trim_line.h"
#include "core/system/alloc.h"

void vn_delTrimLine(VN_trimLine *line)
{
    if (!line)
        return;
    for (VN_trimData *point = line->first; point;) {
        // The link must be read before the point that holds it is freed.
        VN_trimData *next = point->next;
        free(point);
        point = next;
    }
    free(line);
}

void VN_nurbsCompDispose(VN_NurbsCompCrv **composite)
{
    if (!composite || !*composite)
        return;

    VN_NurbsCompCrv *curve = *composite;
    for (int i = 0; i < curve->count; ++i)
        VN_nurbsCrvDispose(&curve->curves[i]);
    free(curve->curves);
    vn_delTrimLine(curve->trimLine);
    free(curve->aux);
    free(curve);
    *composite = nullptr;
}

static VN_NurbsCompCrv *copyOf(int16_t boundary, const __VN_NurbsCrv *const *curves, int count)
{
    auto *copy = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    if (!copy)
        return nullptr;

    copy->boundary = boundary;
    // A record without curves is a valid copy, with a null array; null is returned only on
    // failure.
    if (count <= 0)
        return copy;

    copy->curves = static_cast<__VN_NurbsCrv **>(VN_calloc(count, sizeof(__VN_NurbsCrv *)));
    // The count rises only after a curve is copied, so if the second of three fails it is 1, and
    // disposal frees just that one.
    while (copy->curves && copy->count < count &&
           (copy->curves[copy->count] = VN_nurbsCrvCopy(curves[copy->count])))
        ++copy->count;

    // An incomplete loop would trim another region, so there is no copy without all curves.
    if (copy->count < count)
        VN_nurbsCompDispose(&copy);
    return copy;
}

VN_NurbsCompCrv *VN_nurbsCompCopy(const VN_NurbsCompCrv *composite)
{
    return composite ? copyOf(composite->boundary, composite->curves, composite->count) : nullptr;
}

VN_NurbsCompCrv *VN_nurbsCompFromCurve(const __VN_NurbsCrv *curve)
{
    return curve ? copyOf(/*boundary=*/0, &curve, /*count=*/1) : nullptr;
}

// Rebuilds the box from the moved points, as a move may swap its sides: with u to 1 - u, points at
// 0.2 and 0.6 give uMin 0.4 and uMax 0.8. A line without points keeps its box.
static void moveTrimLine(VN_trimLine *line, const std::function<VN_Dpoint2D(double u, double v)> &move)
{
    for (VN_trimData *point = line->first; point; point = point->next) {
        const VN_Dpoint2D moved = move(point->u, point->v);
        point->u = moved.u;
        point->v = moved.v;

        const bool first = point == line->first;
        line->uMin = first ? moved.u : std::min(line->uMin, moved.u);
        line->uMax = first ? moved.u : std::max(line->uMax, moved.u);
        line->vMin = first ? moved.v : std::min(line->vMin, moved.v);
        line->vMax = first ? moved.v : std::max(line->vMax, moved.v);
    }
}

void vn_nurbsCompMove(VN_NurbsCompCrv *composite, const std::function<VN_Dpoint2D(double u, double v)> &move)
{
    for (int i = 0; i < composite->count; ++i)
        for (int j = 0; j < composite->curves[i]->dir.noPoints; ++j) {
            VN_NurbsPoint &point = composite->curves[i]->points[j];
            const VN_Dvector position = vn_cartesian(point);
            const VN_Dpoint2D moved = move(position.x, position.y);
            // Control points are stored multiplied by their weight: for w = 2, a moved u of 0.5
            // becomes x = 1.0.
            point.x = moved.u * point.w;
            point.y = moved.v * point.w;
        }
    for (int i = 0; i < composite->auxCount; ++i)
        composite->aux[i] = move(composite->aux[i].u, composite->aux[i].v);
    if (composite->trimLine)
        moveTrimLine(composite->trimLine, move);
}
