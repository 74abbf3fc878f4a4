#pragma once

#include <vector>

#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/regions.h"

// Makes the curves that a surface stores for its trim loops and projected curves. The points come from single samples;
// smooth curves are fitted to them within the fitting tolerance.

// Describes the curve from which the points come
struct vn_CurveStyle {
    int order; // 2: stays linear; else at most 4 is used
    int steps; // samples in each span
    // If set, parts are numbers of its curves, whose orders and steps are used instead
    const VN_NurbsCompCrv *trim = nullptr;
};
constexpr vn_CurveStyle vn_linearStyle()
{
    return {2, 1};
}

// Returns a linear curve through the (u, v) points, or null without memory
__VN_NurbsCrv *vn_polyline(const std::vector<VN_Dpoint2D> &points, bool closed);
__VN_NurbsCrv *vn_styledCurve(const std::vector<VN_Dpoint2D> &points, bool closed, vn_CurveStyle style,
                              const char *kind = "trim curve");

// Returns a smooth curve through the corners of a polyline and disposes of the latter. If the style is linear or no
// curve fits, returns the polyline itself. `kind` names the curve in messages
__VN_NurbsCrv *vn_fittedCurve(__VN_NurbsCrv *line, vn_CurveStyle style, const char *kind);

// Converts a loop in the unit square to a trim on the surface. Each stretch that comes from one part of a source
// becomes a curve. If a stretch is a complete curve of an older trim, that curve is copied unchanged
VN_NurbsCompCrv *vn_trimOfLoop(const VN_NurbsSrf &srf, const vn_RegionLoop &loop,
                               const std::vector<vn_CurveStyle> &styles);

// Returns the (u, v) samples of the curves. parts: the number of the curve that leads from each point to the next
enum vn_LastPoint : bool { VN_WITHOUT_LAST_POINT, VN_WITH_LAST_POINT }; // in a loop, it repeats the first
std::vector<VN_Dpoint2D> vn_compositePoints(const VN_NurbsCompCrv &composite, bool withLast,
                                            std::vector<int> *parts = nullptr);
std::vector<VN_Dpoint2D> vn_linePoints(const VN_trimLine &line); // without the last, which repeats the first
