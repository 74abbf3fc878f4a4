#pragma once

#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"

// Calls take(point) at the start of a curve and after each of `steps` equal steps of every segment. With
// VN_matrixDerivativePrecision in place of VN_matrixPrecision it gets the derivatives. steps >= 1
template <class Take>
void vn_splineWalk(VN_Spline *spline, int steps, void (*precision)(float[4][4], int), Take take)
{
    float basis[4][4] = {}, perStep[4][4], differences[4][4];
    VN_splineBasisMatrix(spline->type, spline->tension, basis);
    precision(perStep, steps);
    VN_matrixMultiply(perStep, basis, differences);

    const int segments = VN_splineNbSegment(spline);
    for (int segment = 0; segment < segments; ++segment) {
        VN_Vector points[4];
        vn_splineSegmentPoints(spline, segment, points);
        const vn_Lanes control[4] = {toLanes(points[0]), toLanes(points[1]), toLanes(points[2]),
                                     toLanes(points[3])};
        vn_CurveDifferences at = curveDifferences(differences, control);

        if (segment == 0)
            take(toVector(at.value()));
        for (int step = 0; step < steps; ++step) {
            at.advance();
            take(toVector(at.value()));
        }
    }
}
