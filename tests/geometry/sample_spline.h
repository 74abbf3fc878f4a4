#pragma once

#include <memory>
#include <vector>

#include "core/geometry/spline.h"

struct SplineDisposer {
    void operator()(VN_Spline *spline) const { VN_splineDispose(&spline); }
};
using SplinePtr = std::unique_ptr<VN_Spline, SplineDisposer>;

using Loop = std::vector<VN_Vector>;

// Keys at these places; a bezier's handles lie in them
SplinePtr makeSpline(VN_SplineType type, const Loop &positions, bool closed = false);

// A curved bezier in space: handles at some length, one straight segment
SplinePtr makeBezier(bool closed = false);

VN_Vector valueAt(const SplinePtr &spline, float u);

float apart(const VN_Vector &a, const VN_Vector &b); // their distance
