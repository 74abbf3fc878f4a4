// Points of a path, which may be a spline or a NURBS curve.

#include <algorithm>
#include <cmath>

#include "core/anim/path/path_item.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

VN_Spline *vn_pathSpline(const __VN_Model *path)
{
    return path && path->type == VN_MODELTYPE_SPLINE ? static_cast<VN_Spline *>(path->definition) : nullptr;
}

__VN_NurbsCrv *vn_pathNurbs(const __VN_Model *path)
{
    return path && path->type == VN_MODELTYPE_NURBS_CURVE ? static_cast<__VN_NurbsCrv *>(path->definition)
                                                          : nullptr;
}

static bool hasPhantomEnds(const VN_Spline *spline)
{
    return spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
}

int vn_splinePathPoints(const VN_Spline *spline)
{
    return std::max(spline->nbKey - (hasPhantomEnds(spline) ? 2 : 0), 0);
}

int vn_splinePathKey(const VN_Spline *spline, int point)
{
    return point + hasPhantomEnds(spline);
}

int vn_pathPoints(const __VN_Model *path)
{
    if (const VN_Spline *spline = vn_pathSpline(path))
        return vn_splinePathPoints(spline);
    const __VN_NurbsCrv *curve = vn_pathNurbs(path);
    return curve && curve->points ? curve->dir.noPoints : 0;
}

bool vn_pathPointAt(const __VN_Model *path, float percentage, float *distance, VN_Vector *point)
{
    if (VN_Spline *spline = vn_pathSpline(path)) {
        *distance = float(percentage * 0.01 * VN_splineLength(spline));
        return VN_splineValue(spline, VN_splineDistanceToFactor(spline, *distance), point);
    }

    __VN_NurbsCrv *curve = vn_pathNurbs(path);
    if (!curve || !curve->points || !vn_nurbsDirValid(&curve->dir))
        return false;
    const double along = percentage * 0.01 * VN_nurbsCurveLength(curve);
    *distance = float(along);
    *point = toFloat(VN_nurbsCrvValue(curve, VN_nurbsDistanceToFactor(curve, along), 0));
    return true;
}

// Distances below this count as being at the point.
static constexpr float AT_POINT = 0.0001f;

bool vn_pathPointAtFrame(const __VN_Model *path, float u, VN_Vector *point)
{
    const int points = vn_pathPoints(path);
    if (points < 1)
        return false;

    const float nearest = std::round(u);
    const bool atPoint = std::fabs(u - nearest) < AT_POINT;
    const int index = int(std::clamp(nearest, 0.0f, float(points - 1)));
    if (VN_Spline *spline = vn_pathSpline(path)) {
        if (!atPoint)
            return VN_splineValue(spline, u, point);
        *point = spline->keys[vn_splinePathKey(spline, index)].position;
        return true;
    }

    const __VN_NurbsCrv *curve = vn_pathNurbs(path);
    *point = toFloat(atPoint ? vn_cartesian(curve->points[index]) : VN_nurbsCrvValue(curve, u, 0));
    return true;
}
