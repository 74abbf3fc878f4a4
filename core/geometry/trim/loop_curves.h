#pragma once

#include <vector>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/regions.h"

// The curves that a surface keeps of its trim loops and projected curves. Their points were found one by one; smooth
// curves are fitted through them, as far as the fitting tolerance allows.

// How the curve was made that the points come from
struct vn_CurveStyle {
    int order; // 2: straight lines stay; else at most 4
    int steps; // samples a span
    const VN_NurbsCompCrv *trim =
        nullptr; // the parts are its curves, each with an order and steps of its own
};

// Of the (u, v) points. Null without memory
__VN_NurbsCrv *vn_polyline(const std::vector<VN_Dpoint2D> &points, bool closed);
__VN_NurbsCrv *vn_trimCurve(const std::vector<VN_Dpoint2D> &points, bool closed, vn_CurveStyle style,
                            const char *kind = "trim curve");

// A smooth curve through the corners of a polyline, or, where that is not wanted or cannot be, the polyline itself, which
// it takes over. `kind`: what the user hears that it is
__VN_NurbsCrv *vn_fittedCurve(__VN_NurbsCrv *line, vn_CurveStyle style, const char *kind);

// A loop in the unit square becomes one on the surface, a curve for each stretch that comes from one part of a source.
// Curves of older trims that are still there from end to end stay as they are
VN_NurbsCompCrv *vn_trimLoop(const VN_NurbsSrf &srf, const vn_RegionLoop &loop,
                             const std::vector<vn_CurveStyle> &styles);

// The (u, v) points of the curves, without the first one again at the end. Open: the last one as well
// `parts`: which curve goes from each point to the next
std::vector<VN_Dpoint2D> vn_compositePoints(const VN_NurbsCompCrv &composite, bool open,
                                            std::vector<int> *parts = nullptr);
std::vector<VN_Dpoint2D> vn_linePoints(const VN_trimLine &line); // without the first one again
