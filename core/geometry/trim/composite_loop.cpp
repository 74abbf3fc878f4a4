/*
 * Wraps a trim curve and its bounding box in a loop object, builds uniform curves whose points are
 * still to be filled in, and tests where a loop lies. The curve belongs to the loop from a
 * successful creation until the destroy function disposes of both. The tests work on the curves'
 * points in the (u, v) plane and don't evaluate the curves.
 */
#include "core/geometry/trim/composite.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/plane_tests.h"
#include "core/system/alloc.h"

CompositeCurve *vn_nurbsCompositeCurveCreate(__VN_NurbsCrv *curve, nurbsBbox bbox, int hole)
{
    // If memory is short, the result is null and the curve still belongs to the caller.
    auto *composite = static_cast<CompositeCurve *>(VN_calloc(1, sizeof(CompositeCurve)));
    if (composite)
        *composite = {bbox, curve, hole, /*order=*/0, /*index=*/-1, /*flags=*/0};
    return composite;
}

// Takes the address of the pointer so that it can clear it: a second call with the same variable
// then does nothing.
void vn_nurbsCompositeCurveDestroy(void **data)
{
    if (!data || !*data)
        return;

    auto *composite = static_cast<CompositeCurve *>(*data);
    VN_nurbsCrvDispose(&composite->curve);
    free(composite);
    *data = nullptr;
}

void vn_nurbsCompositeCurveDump(void *data, FILE *file)
{
    fprintf(file, "Dumping Composite curve object: %d\n", int32_t(reinterpret_cast<uintptr_t>(data)));
    const auto *composite = static_cast<const CompositeCurve *>(data);
    if (!composite) {
        fputs("Composite Curve  object is empty!\n", file);
        return;
    }

    const nurbsBbox &box = composite->bbox;
    fprintf(file, "Bbox umin %f, vmin %f, umax %f, vmax %f\n", box.min.x, box.min.y, box.max.x, box.max.y);
    fputs(composite->hole ? "Composite Curve is a hole\n" : "Composite Curve is a boundary\n", file);
    VN_nurbsCrvDump(file, composite->curve);
    fputs("\n", file);
}

// --- new curves

static __VN_NurbsCrv *newCurve(int nbPoints, int order, int steps, bool closed)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve)
        return nullptr;

    VN_NurbsDir &dir = curve->dir;
    dir.order = order;
    dir.closed = closed;
    dir.noPoints = nbPoints;
    // An open curve with 5 points of order 4 gets 5 + 4 - 2 = 7 knots; a closed one gets 5 + 1 =
    // 6, one more than it has spans.
    dir.noKnots = closed ? nbPoints + 1 : nbPoints + order - 2;
    dir.knots = vn_knotsAllocate(dir.noKnots);
    curve->points = VN_nurbsPointsAllocate(nbPoints);
    curve->noStep = steps;
    // Either array may be missing here. Whatever was allocated is already attached to the curve,
    // so disposing of the curve is enough.
    if (!dir.knots || !curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }

    // The knots are whole numbers. An open curve starts and ends at its first and last point.
    const int spans = nbPoints - order + 1;
    // The clamp makes the first and the last knot appear order - 1 times: 5 points of order 4 have
    // 2 spans and get 0, 0, 0, 1, 2, 2, 2. A closed curve counts from 0 to nbPoints.
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] = closed ? i : std::min(std::max(i - order + 2, 0), spans);
    vn_nurbsDirSetRange(&dir);
    return curve;
}

__VN_NurbsCrv *VN_nurbsCompGetOpenNC(int nbPoints, int order, int steps)
{
    return newCurve(nbPoints, order, steps, /*closed=*/false);
}

__VN_NurbsCrv *VN_nurbsCompGetClosedNC(int nbPoints, int order, int steps)
{
    return newCurve(nbPoints, order, steps, /*closed=*/true);
}

// --- position of a loop

int vn_nurbsCompositeCurvePointOnBorder(VN_DblPnt point, nurbsBbox domain)
{
    const auto isSame = [](double a, double b) { return std::fabs(a - b) < NURBS_SAME; };
    return isSame(point.x, domain.min.x) || isSame(point.x, domain.max.x) || isSame(point.y, domain.min.y) ||
           isSame(point.y, domain.max.y);
}

// Takes x as u and y as v and stops at the first point that is off the border. A curve without
// points counts as being on it.
int VN_nurbsSrfCrvOnBorder(const VN_NurbsSrf *srf, const __VN_NurbsCrv *curve)
{
    const nurbsBbox domain = {{srf->uDir.start, srf->vDir.start, 0}, {srf->uDir.end, srf->vDir.end, 0}};
    for (int i = 0; i < curve->dir.noPoints; ++i)
        if (!vn_nurbsCompositeCurvePointOnBorder({curve->points[i].x, curve->points[i].y, 0}, domain))
            return 0;
    return 1;
}

// `a` is the loop that may lie inside, `b` the one around it. A missing loop or one without points
// gives 0.
int vn_nurbsCompCurveInCurve(void *a, void *b)
{
    const auto *inner = static_cast<const CompositeCurve *>(a),
               *outer = static_cast<const CompositeCurve *>(b);
    if (!inner || !outer || inner->curve->dir.noPoints < 1 || outer->curve->dir.noPoints < 1)
        return 0;

    // The line to the first point gives the direction of the test, so the tested point must be at some distance from
    // it.
    constexpr double NEAR = 1e-4;
    const VN_NurbsPoint *points = inner->curve->points, &first = points[0];
    int tested = 0;
    // Stops at the last point at the latest, so `tested` is a valid index even if all points
    // coincide or there is just one.
    while (tested < inner->curve->dir.noPoints - 1 && std::fabs(points[tested].x - first.x) < NEAR &&
           std::fabs(points[tested].y - first.y) < NEAR)
        ++tested;

    // The outer loop is tested as the polygon through its points, in the plane with the normal (0,
    // 0, 1).
    std::vector<VN_DblPnt> polygon;
    polygon.reserve(outer->curve->dir.noPoints);
    for (int i = 0; i < outer->curve->dir.noPoints; ++i)
        polygon.push_back({outer->curve->points[i].x, outer->curve->points[i].y, 0});
    return vn_nurbsCurveOrientPointInCurve(polygon.data(), int(polygon.size()),
                                           {points[tested].x, points[tested].y, 0}, {first.x, first.y, 0},
                                           {0, 0, 1});
}
