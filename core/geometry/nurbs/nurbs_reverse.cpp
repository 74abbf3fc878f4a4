#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/anim/path.h"
#include "core/deform/point_remap.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/composite.h"

// The same shape run the other way, or with its directions exchanged. What hangs on parameters and on the numbers
// of points goes along.

// --- knots

// In a closed direction the control points keep their places relative to the spans only when the knots turn about
// the right one: the spacing before knot order - 3 goes on behind it, round the seam.
static void reverseKnots(VN_NurbsDir &dir)
{
    if (!vn_nurbsDirFilled(dir))
        return;

    const int spans = dir.noKnots - 1;
    std::vector<double> gaps(spans);
    for (int i = 0; i < spans; ++i)
        gaps[i] = dir.knots[i + 1] - dir.knots[i];
    for (int i = 0; i < spans; ++i)
        dir.knots[i + 1] =
            dir.knots[i] + gaps[dir.closed ? vn_wrapped(spans + dir.order - 4 - i, spans) : spans - 1 - i];
    vn_nurbsDirSetRange(&dir);
}

// --- points

static void reversePoints(VN_NurbsPoint *points, int columns, int rows, bool inU, bool inV, int32_t *map)
{
    for (int i = 0; i < columns * rows; ++i) {
        const int u = i % columns, v = i / columns;
        const int other = (inV ? rows - 1 - v : v) * columns + (inU ? columns - 1 - u : u);
        if (other > i)
            std::swap(points[i], points[other]);
        if (map && other != i)
            map[i] = other;
    }
}

// --- curves

void vn_nurbsCrvReverse(__VN_NurbsCrv *curve, int32_t *map)
{
    reversePoints(curve->points, curve->dir.noPoints, 1, true, false, map);
    reverseKnots(curve->dir);
}

void VN_nurbsCrvInverse(__VN_NurbsCrv *curve)
{
    vn_nurbsCrvReverse(curve, VN_gblIndex);
    if (curve->pathKeys)
        vn_pathReversed(nullptr, curve);
}

// --- surfaces

namespace
{
struct Extent {
    double low, high;
};
} // namespace

static Extent extentOf(const VN_NurbsCompCrv *trim, bool inU)
{
    Extent extent = {HUGE_VAL, -HUGE_VAL};
    for (int i = 0; i < trim->count; ++i)
        for (int j = 0; j < trim->curves[i]->dir.noPoints; ++j) {
            const VN_Dvector place = vn_cartesian(trim->curves[i]->points[j]);
            const double at = inU ? place.x : place.y;
            extent = {std::min(extent.low, at), std::max(extent.high, at)};
        }
    return extent;
}

// Parameter x of the old direction is (this - x) in the reversed one. A hole in a closed direction moves as a whole
// to where it lies in the range; the outer border stays round all of it.
static double mirrorSum(const VN_NurbsDir &reversed, const VN_NurbsCompCrv *trim, bool inU)
{
    const double first = reversed.knots[0], last = reversed.knots[reversed.noKnots - 1];
    if (!reversed.closed || trim->boundary)
        return first + last;

    const double sum = first + vn_knotAt(reversed, reversed.noPoints + reversed.order - 3);
    const Extent extent = extentOf(trim, inU);
    const double middle = sum - (extent.low + extent.high) / 2.0;
    return sum + (middle > last ? first - last : middle < first ? last - first : 0.0);
}

// A mirrored loop turns the other way: run backwards it turns as before.
static void reverseLoop(VN_NurbsCompCrv *trim)
{
    for (int i = 0; i < trim->count; ++i)
        vn_nurbsCrvReverse(trim->curves[i], nullptr);
    std::reverse(trim->curves, trim->curves + trim->count);
}

static void reverseTrimLine(VN_trimLine *line)
{
    if (!line)
        return;
    line->dir = -line->dir; // mirrored, and turned back by the next
    VN_trmCvrRve(line);
}

void vn_nurbsSrfReverse(VN_NurbsSrf *srf, int inU, int inV, int32_t *map)
{
    reversePoints(srf->points, srf->uDir.noPoints, srf->vDir.noPoints, inU, inV, map);
    if (inU)
        reverseKnots(srf->uDir);
    if (inV)
        reverseKnots(srf->vDir);

    const bool hasKnots = vn_nurbsDirFilled(srf->uDir) && vn_nurbsDirFilled(srf->vDir);
    for (int i = 0; hasKnots && i < srf->noTrims; ++i) {
        VN_NurbsCompCrv *trim = srf->trims[i];
        const double uSum = inU ? mirrorSum(srf->uDir, trim, true) : 0.0;
        const double vSum = inV ? mirrorSum(srf->vDir, trim, false) : 0.0;
        vn_nurbsCompMove(trim, [=](double u, double v) {
            return VN_Dpoint2D{inU ? uSum - u : u, inV ? vSum - v : v};
        });
        if (!inU != !inV) {
            reverseLoop(trim);
            reverseTrimLine(trim->trimLine);
        }
    }
    VN_knotsSrfReparametrization(srf);
}

void VN_nurbsSrfInverse(VN_NurbsSrf *srf, int inU, int inV)
{
    vn_nurbsSrfReverse(srf, inU, inV, VN_gblIndex);
}

// --- U for V

// The lines of constant u and those of constant v change places; those of projected curves stay behind them.
static void swapLines(VN_NurbsSrf *srf)
{
    const int ofConstantU = VN_nurbsSrfNoVlines(srf), both = ofConstantU + VN_nurbsSrfNoUlines(srf);
    if (both <= srf->noLines)
        std::rotate(srf->lines, srf->lines + ofConstantU, srf->lines + both);
    else
        VN_nurbsSrfDisposeLines(srf);
}

int vn_nurbsSrfSwap(VN_NurbsSrf *srf, int32_t *map)
{
    VN_NurbsPoint *points = VN_nurbsPointsAllocate(srf->noPoints);
    if (!points)
        return 0;

    const int columns = srf->uDir.noPoints, rows = srf->vDir.noPoints;
    for (int i = 0; i < srf->noPoints; ++i) {
        const int to = i % columns * rows + i / columns;
        points[to] = srf->points[i];
        if (map)
            map[i] = to;
    }
    free(srf->points);
    srf->points = points;

    if (srf->noTrims == 0 && srf->noLines > 0)
        swapLines(srf);

    std::swap(srf->uDir, srf->vDir);
    std::swap(srf->uNoStep, srf->vNoStep);
    std::swap(srf->uCurveDraw, srf->vCurveDraw);
    std::swap(srf->uStartCap, srf->vStartCap);
    std::swap(srf->uEndCap, srf->vEndCap);
    std::swap(srf->uOption, srf->vOption);

    for (int i = 0; i < srf->noTrims; ++i) {
        vn_nurbsCompMove(srf->trims[i], [](double u, double v) { return VN_Dpoint2D{v, u}; });
        reverseTrimLine(srf->trims[i]->trimLine);
    }
    return 1;
}

int VN_nurbsSrfSwapUV(VN_NurbsSrf *srf)
{
    return vn_nurbsSrfSwap(srf, VN_gblIndex);
}
