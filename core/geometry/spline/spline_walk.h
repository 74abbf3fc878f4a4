#pragma once

#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"

// Calls walk(differences) for each segment, which then take it through `steps` equal steps. steps >= 1. fromStart: points are
// seen from the segment's first control point, where floats have room for steps that are small beside the place itself
template <class Walk>
void vn_splineEachSegment(VN_Spline *spline, int steps, void (*precision)(float[4][4], int), bool fromStart,
                          Walk walk)
{
    float basis[4][4] = {}, perStep[4][4], differences[4][4];
    VN_splineBasisMatrix(spline->type, spline->tension, basis);
    precision(perStep, steps);
    VN_matrixMultiply(perStep, basis, differences);

    const int segments = VN_splineNbSegment(spline);
    for (int segment = 0; segment < segments; ++segment) {
        VN_Vector points[4];
        vn_splineSegmentPoints(spline, segment, points);
        const vn_Lanes origin = fromStart ? toLanes(points[0]) : vn_Lanes{};
        const vn_Lanes control[4] = {toLanes(points[0]) - origin, toLanes(points[1]) - origin,
                                     toLanes(points[2]) - origin, toLanes(points[3]) - origin};
        walk(curveDifferences(differences, control));
    }
}

// Calls take(point) at the start of a curve and after each of `steps` equal steps of every segment. With
// VN_matrixDerivativePrecision in place of VN_matrixPrecision it gets the derivatives
template <class Take>
void vn_splineWalk(VN_Spline *spline, int steps, void (*precision)(float[4][4], int), Take take)
{
    bool isFirst = true;
    vn_splineEachSegment(spline, steps, precision, false, [&](vn_CurveDifferences at) {
        if (isFirst)
            take(toVector(at.value()));
        isFirst = false;
        for (int step = 0; step < steps; ++step) {
            at.advance();
            take(toVector(at.value()));
        }
    });
}
