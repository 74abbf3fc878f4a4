#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/geometry/curve_followers.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/geometry/trim/composite.h"

// Reverses directions or exchanges U and V, without changing the shape. Everything that depends on parameters or point
// numbers is adapted.

// --- one direction

int vn_nurbsReversedPoint(const VN_NurbsDir &dir, int point)
{
    return dir.closed ? vn_wrapped(int64_t(2) - dir.order - point, dir.noPoints) : dir.noPoints - 1 - point;
}

// Replaces each knot u by first + last - u.
void vn_nurbsMirrorKnots(VN_NurbsDir &dir)
{
    const double first = dir.knots[0], last = dir.knots[dir.noKnots - 1];
    std::reverse(dir.knots, dir.knots + dir.noKnots);
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] = first + (last - dir.knots[i]);
}

// A closed direction keeps its seam, unless `movesSeam` is set.
static void reverseKnots(VN_NurbsDir &dir, bool movesSeam)
{
    if (!vn_nurbsDirFilled(dir))
        return;

    vn_nurbsMirrorKnots(dir);
    if (movesSeam && dir.closed)
        VN_shiftDirKnotsClosed(&dir, vn_wrapped(3 - dir.order, dir.noPoints));
    vn_nurbsDirSetRange(&dir);
}

// Knots that are computed from lengths may depend on the end from which they are computed. countsBack records it, so
// that they stay the same when they are computed again.
static void noteReversal(VN_NurbsDir &dir)
{
    if (vn_nurbsKnotsDependOnStart(dir))
        dir.countsBack = !dir.countsBack;
}

// `u` or `v` is null if that direction isn't reversed
static void reversePoints(VN_NurbsPoint *points, int columns, int rows, const VN_NurbsDir *u,
                          const VN_NurbsDir *v, int32_t *map, bool movesSeam)
{
    const auto reversed = [=](const VN_NurbsDir &dir, int point) {
        return movesSeam ? dir.noPoints - 1 - point : vn_nurbsReversedPoint(dir, point);
    };
    for (int i = 0; i < columns * rows; ++i) {
        const int column = i % columns, row = i / columns;
        const int other = (v ? reversed(*v, row) : row) * columns + (u ? reversed(*u, column) : column);
        if (other > i)
            std::swap(points[i], points[other]);
        if (map && other != i)
            map[i] = other;
    }
}

// --- curves

void vn_nurbsCrvReverse(__VN_NurbsCrv *curve, int32_t *map, bool movesSeam)
{
    reversePoints(curve->points, curve->dir.noPoints, /*rows=*/1, &curve->dir, /*v=*/nullptr, map, movesSeam);
    reverseKnots(curve->dir, movesSeam);
    vn_nurbsCrvDropLengths(curve);
}

void VN_nurbsCrvInverse(__VN_NurbsCrv *curve)
{
    vn_nurbsCrvReverse(curve, VN_gblIndex);
    noteReversal(curve->dir);
    if (curve->pathKeys)
        vn_curveFollowers.reversed(/*spline=*/nullptr, curve);
    VN_nurbsCrvAnimUpdate(curve);
}

// --- surfaces

// Mirroring has changed the direction in which the loop turns, so it is reversed.
static void reverseLoop(VN_NurbsCompCrv *trim)
{
    for (int i = 0; i < trim->count; ++i)
        vn_nurbsCrvReverse(trim->curves[i], /*map=*/nullptr);
    std::reverse(trim->curves, trim->curves + trim->count);
}

static void reverseTrimLine(VN_trimLine *line)
{
    if (!line)
        return;
    line->dir = -line->dir; // for the mirroring; VN_trmCvrRve changes it back
    VN_trmCvrRve(line);
}

void vn_nurbsSrfReverse(VN_NurbsSrf *srf, bool inU, bool inV, int32_t *map, bool movesSeam)
{
    const VN_NurbsDir &u = srf->uDir, &v = srf->vDir;
    reversePoints(srf->points, u.noPoints, v.noPoints, inU ? &u : nullptr, inV ? &v : nullptr, map,
                  movesSeam);
    if (inU) {
        reverseKnots(srf->uDir, movesSeam);
        noteReversal(srf->uDir);
        std::swap(srf->uStartCap, srf->uEndCap);
    }
    if (inV) {
        reverseKnots(srf->vDir, movesSeam);
        noteReversal(srf->vDir);
        std::swap(srf->vStartCap, srf->vEndCap);
    }

    if (vn_nurbsDirFilled(u) && vn_nurbsDirFilled(v)) {
        const double uSum = u.knots[0] + u.knots[u.noKnots - 1], vSum = v.knots[0] + v.knots[v.noKnots - 1];
        const auto mirror = [=](VN_NurbsCompCrv *composite) {
            vn_nurbsCompMove(composite, [=](double x, double y) {
                return VN_Dpoint2D{inU ? uSum - x : x, inV ? vSum - y : y};
            });
        };
        std::for_each_n(srf->projs, srf->noProjs, mirror);
        std::for_each_n(srf->trims, srf->noTrims, [=](VN_NurbsCompCrv *trim) {
            mirror(trim);
            if (!inU != !inV) {
                reverseLoop(trim);
                reverseTrimLine(trim->trimLine);
            }
        });
    }
    VN_nurbsSrfDisposeLines(srf);
}

void VN_nurbsSrfInverse(VN_NurbsSrf *srf, int inU, int inV)
{
    vn_nurbsSrfReverse(srf, inU, inV, VN_gblIndex);
}

// --- exchanging U and V

bool vn_nurbsSrfExchangeUV(VN_NurbsSrf *srf, int32_t *map)
{
    VN_NurbsPoint *points = VN_nurbsPointsAllocate(srf->noPoints);
    if (!points)
        return false;

    const int columns = srf->uDir.noPoints, rows = srf->vDir.noPoints;
    for (int i = 0; i < srf->noPoints; ++i) {
        const int to = i % columns * rows + i / columns;
        points[to] = srf->points[i];
        if (map)
            map[i] = to;
    }
    free(srf->points);
    srf->points = points;

    VN_nurbsSrfDisposeLines(srf); // each line stores its direction
    std::swap(srf->uDir, srf->vDir);
    std::swap(srf->uNoStep, srf->vNoStep);
    std::swap(srf->uCurveDraw, srf->vCurveDraw);
    std::swap(srf->uStartCap, srf->vStartCap);
    std::swap(srf->uEndCap, srf->vEndCap);
    std::swap(srf->uOption, srf->vOption);

    const auto exchange = [](VN_NurbsCompCrv *composite) {
        vn_nurbsCompMove(composite, [](double u, double v) { return VN_Dpoint2D{v, u}; });
    };
    std::for_each_n(srf->projs, srf->noProjs, exchange);
    std::for_each_n(srf->trims, srf->noTrims, [=](VN_NurbsCompCrv *trim) {
        exchange(trim);
        reverseTrimLine(trim->trimLine);
    });
    return true;
}

int VN_nurbsSrfSwapUV(VN_NurbsSrf *srf)
{
    return vn_nurbsSrfExchangeUV(srf, VN_gblIndex);
}
