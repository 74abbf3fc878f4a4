#pragma once

#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"

// Calls walk(differences) for each segment. Each advance() of the differences then goes one of `steps` equal steps
// along the segment. steps >= 1. fromStart: a vn_WalkOrigin. Seen from the segment's first control point, small steps
// aren't lost in the rounding of large coordinates
enum vn_WalkOrigin : bool { VN_FROM_MODEL_ORIGIN, VN_FROM_SEGMENT_START };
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
    vn_splineEachSegment(spline, steps, precision, VN_FROM_MODEL_ORIGIN,
                         [&](vn_CurveDifferences differences) {
                             if (isFirst)
                                 take(toVector(differences.value()));
                             isFirst = false;
                             for (int step = 0; step < steps; ++step) {
                                 differences.advance();
                                 take(toVector(differences.value()));
                             }
                         });
}
