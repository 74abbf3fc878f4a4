#pragma once

#include <memory>
#include <vector>

#include "core/geometry/spline.h"

struct SplineDisposer {
    void operator()(VN_Spline *spline) const { VN_splineDispose(&spline); }
};
using SplinePtr = std::unique_ptr<VN_Spline, SplineDisposer>;

using Loop = std::vector<VN_Vector>;

// A spline with keys at these places. The handles of a bezier lie in its keys
SplinePtr makeSpline(VN_SplineType type, const Loop &positions, bool closed = false);

// A bezier curve in space, with handles of different lengths and one straight segment
SplinePtr makeBezier(bool closed = false);

VN_Vector valueAt(const SplinePtr &spline, float u);

float apart(const VN_Vector &a, const VN_Vector &b); // their distance
