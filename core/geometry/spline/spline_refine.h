#pragma once

struct VN_Spline;

// Adding keys to linear and bezier curves without changing their shape.

// Adds a key at parameter u and returns 1. Returns 0 outside of the curve, within 0.0001 of a key, and for other types
int splineRefinement(VN_Spline *spline, float u);

// The same for an existing segment and 0 < t < 1. The new key has the number segment + 1
bool vn_splineSplitSegment(VN_Spline *spline, int segment, float t);
