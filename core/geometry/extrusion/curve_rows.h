#pragma once

#include "core/geometry/extrusion/path_frames.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

// Surfaces whose rows are moved copies of one curve: what extrusion and revolution have in common. The curve runs
// along U of a NURBS surface and along V of a patch, the rows follow each other in the other direction.

constexpr int VN_MOST_ROWS = INT16_MAX; // files hold 16 bits

// All points at 0, null beyond 16 bits of points in a direction. A patch takes the handles of a bezier curve as
// points: pass the curve expanded
VN_NurbsSrf *vn_nurbsOfRows(const __VN_NurbsCrv &curve, const VN_NurbsDir &across, int steps);
VN_Patch *vn_patchOfRows(const VN_Spline &curve, VN_SplineType type, int rows, bool closed, int steps);

// Row 0 is the curve, moved by `start`, each further row the one before moved by `step`
void vn_moveRows(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const float start[4][4],
                 const float step[4][4]);
void vn_moveRows(VN_Patch *patch, const VN_Spline &curve, const float start[4][4], const float step[4][4]);

// Each row is the curve where its frame places it
void vn_placeRows(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const std::vector<vn_PathFrame> &frames);
void vn_placeRows(VN_Patch *patch, const VN_Spline &curve, const std::vector<vn_PathFrame> &frames);

// The curve to read for a patch: itself, or a bezier's expanded copy, which goes with this record
class vn_PatchCurve
{
  public:
    explicit vn_PatchCurve(VN_Spline *curve)
        : expanded(curve->type == VN_SPLINETYPE_BEZIER ? VN_bezierExpand(curve) : nullptr),
          given(curve->type == VN_SPLINETYPE_BEZIER ? nullptr : curve)
    {
    }
    vn_PatchCurve(const vn_PatchCurve &) = delete;
    ~vn_PatchCurve() { VN_splineDispose(&expanded); }

    const VN_Spline *get() const { return given ? given : expanded; } // null without memory

  private:
    VN_Spline *expanded, *given;
};
