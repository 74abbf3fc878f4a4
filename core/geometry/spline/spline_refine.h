#pragma once

struct VN_Spline;

// New keys on a linear or bezier curve that keep its shape.

// 1 = a key was added at parameter u; 0 = outside, within 0.0001 of a key, or another type of curve
int splineRefinement(VN_Spline *spline, float u);

// The same for a segment that exists, at 0 < t < 1. The new key is segment + 1
int vn_splineSplit(VN_Spline *spline, int segment, float t);
