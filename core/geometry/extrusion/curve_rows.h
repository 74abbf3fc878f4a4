#pragma once

#include "core/geometry/extrusion/path_frames.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"

// Surfaces whose rows are copies of one curve, as extrusion and revolution make them. The curve runs along U of a NURBS
// surface and along V of a patch; the rows follow each other in the other direction.

constexpr int VN_MOST_ROWS = INT16_MAX; // files hold 16 bits

// Make surfaces with all points at 0. Null: a direction would have more points than 16 bits can count. Patches have the
// handles of a bezier curve as points, so pass such a curve expanded
VN_NurbsSrf *vn_nurbsForRows(const __VN_NurbsCrv &curve, const VN_NurbsDir &across, int steps);
VN_Patch *vn_patchForRows(const VN_Spline &curve, VN_SplineType type, int rows, bool closed, int steps);

// Row 0 is the curve transformed by `start`; each further row is the row before transformed by `step`
void vn_placeRowsByStep(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const float start[4][4],
                        const float step[4][4]);
void vn_placeRowsByStep(VN_Patch *patch, const VN_Spline &curve, const float start[4][4],
                        const float step[4][4]);

// Each row is the curve transformed by its frame
void vn_placeRows(VN_NurbsSrf *srf, const __VN_NurbsCrv &curve, const std::vector<vn_PathFrame> &frames);
void vn_placeRows(VN_Patch *patch, const VN_Spline &curve, const std::vector<vn_PathFrame> &frames);

// The curve in the form that a patch needs: a bezier is expanded, and the copy is freed with this object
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
