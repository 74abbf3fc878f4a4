#pragma once

#include <algorithm>

struct VN_Coordsys;

// The distance, on a curve of this length, within which a place counts as the end of the curve.
inline double vn_nearCurveEnd(double length)
{
    return std::min(0.0001, 1e-5 * length);
}

// Frames along a curve, one for each sample, that turn no more than the curve does (parallel transport). The caller
// gives the tangents as yAxis, each of unit length or 0 where the curve stands still, and the xAxis of the first frame.

void vn_framesMendTangents(VN_Coordsys *frames, int last); // replaces zero tangents; before xAxis is chosen

// closed: the last frame has to match the first one
void vn_transportFrames(VN_Coordsys *frames, int last, bool closed);

VN_Coordsys vn_frameBetween(const VN_Coordsys &a, const VN_Coordsys &b, float fraction);
