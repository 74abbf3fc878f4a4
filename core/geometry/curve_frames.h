#pragma once

#include <algorithm>

struct VN_Coordsys;

// On a curve of that length, so near to an end counts as there.
inline double vn_nearCurveEnd(double length)
{
    return std::min(0.0001, 1e-5 * length);
}

// Frames along a curve, one a sample, which turn no more than the curve does (parallel transport). Given are the
// tangents, each a yAxis of unit length or 0 where the curve stands still, and the first frame's xAxis.

void vn_framesMendTangents(VN_Coordsys *frames, int last); // before the first xAxis is chosen

// closed: the last frame is to meet the first
void vn_framesCarry(VN_Coordsys *frames, int last, bool closed);

VN_Coordsys vn_frameBetween(const VN_Coordsys &a, const VN_Coordsys &b, float part);
