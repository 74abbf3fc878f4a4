#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/curve_followers.h"
#include "core/geometry/curve_frames.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/vector_operators.h"

// Distances along a curve, by a table of chords between samples. The first call after an edit makes the table. So ask
// for the length before several threads use a curve.

static constexpr int SAMPLES = 100; // in each span

void vn_nurbsCrvDropLengths(__VN_NurbsCrv *curve)
{
    free(curve->lengthParams);
    free(curve->lengths);
    curve->lengthParams = curve->lengths = nullptr;
    curve->noLengths = 0;
}

void VN_nurbsCrvAnimUpdate(__VN_NurbsCrv *curve)
{
    if (!curve)
        return;

    vn_nurbsCrvDropLengths(curve);
    curve->flags |= VN_NURBS_PATH_CHANGED;
    vn_curveFollowers.touched(curve);
    if (curve->pathKeys)
        vn_curveFollowers.pathChanged(/*spline=*/nullptr, curve);
}

void VN_nurbsCurveUpdateLength(__VN_NurbsCrv *curve, int density, int notify)
{
    if (!curve)
        return;
    if (notify) {
        curve->flags |= VN_NURBS_CHANGED;
        VN_nurbsCrvAnimUpdate(curve);
    }

    // VN_nurbsCrvAnimUpdate may already have made a table, for a path.
    vn_nurbsCrvDropLengths(curve);
    if (!curve->points || !vn_nurbsDirValid(&curve->dir))
        return;

    int count = 0;
    VN_SampleKnotVector(&curve->dir, density, &curve->lengthParams, &count);
    curve->lengths = vn_knotsAllocate(count);
    if (!curve->lengths) {
        vn_nurbsCrvDropLengths(curve);
        return;
    }

    curve->noLengths = count;
    VN_Dvector before = VN_nurbsCrvValue(curve, curve->lengthParams[0]);
    for (int i = 1; i < count; ++i) {
        const VN_Dvector point = VN_nurbsCrvValue(curve, curve->lengthParams[i]);
        curve->lengths[i] = curve->lengths[i - 1] + length(point - before);
        before = point;
    }
}

// Making the table isn't a change, so nothing is notified.
double VN_nurbsCurveLength(__VN_NurbsCrv *curve)
{
    if (!curve)
        return 0.0;
    if (!curve->lengths || curve->noLengths < 1)
        VN_nurbsCurveUpdateLength(curve, SAMPLES);
    return curve->noLengths > 0 ? curve->lengths[curve->noLengths - 1] : 0.0;
}

// Finds `position` in the ascending array `from`, and returns the interpolated value of `to` there
static double interpolated(const double *from, const double *to, int count, double position)
{
    const int above = std::clamp(int(std::upper_bound(from, from + count, position) - from), 1, count - 1);
    const double fraction = (position - from[above - 1]) / (from[above] - from[above - 1]);
    return to[above - 1] + fraction * (to[above] - to[above - 1]);
}

double VN_nurbsDistanceToFactor(__VN_NurbsCrv *curve, double distance)
{
    const double curveLength = VN_nurbsCurveLength(curve);
    if (!curve)
        return 0.0;
    const double nearEnd = vn_nearCurveEnd(curveLength);
    if (!(std::fabs(distance) > nearEnd) || !(curveLength > 0.0))
        return curve->dir.start;
    if (std::fabs(distance - curveLength) <= nearEnd)
        return curve->dir.end;

    if (curve->dir.closed)
        distance -= std::floor(distance / curveLength) * curveLength;
    if (distance <= 0.0 || distance >= curveLength)
        return distance > 0.0 ? curve->dir.end : curve->dir.start;
    return interpolated(curve->lengths, curve->lengthParams, curve->noLengths, distance);
}

double VN_nurbsFactorToDistance(__VN_NurbsCrv *curve, double factor)
{
    const double curveLength = VN_nurbsCurveLength(curve);
    if (!(curveLength > 0.0) || !(factor > curve->lengthParams[0]))
        return 0.0;
    if (factor >= curve->lengthParams[curve->noLengths - 1])
        return curveLength;
    return interpolated(curve->lengthParams, curve->lengths, curve->noLengths, factor);
}
