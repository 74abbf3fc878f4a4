// Points of a path, which may be a spline or a NURBS curve.

#include <algorithm>
#include <cmath>

#include "core/anim/path/path_item.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// The curve without deformers. Its points are in the axes of the path
static void *ownCurve(const __VN_Model *path)
{
    return path->curdef < path->nbdef ? path->data[path->curdef] : path->definition;
}

// Picks the curve that the follower is put on: the path's own one, or the shown one in
// `definition`. The result is untyped, so callers pass it through asSpline or asNurbs, and compare
// it with `definition` in toAxesOfPath to learn its axes.
void *vn_pathCurveFor(const __VN_Model *path, const __VN_Model *follower)
{
    // Path and follower hang on the same other model, whose deformers bend both. The follower
    // therefore takes the unbent curve, or the bend would count twice.
    const bool isBentWith = follower && path->latdep != path && follower->latdep == path->latdep &&
                            !vn_modelHasDeformer(const_cast<__VN_Model *>(path));
    return follower == path || isBentWith ? ownCurve(path) : path->definition;
}

static VN_Spline *asSpline(const __VN_Model *path, void *curve)
{
    return path->type == VN_MODELTYPE_SPLINE ? static_cast<VN_Spline *>(curve) : nullptr;
}

static __VN_NurbsCrv *asNurbs(const __VN_Model *path, void *curve)
{
    return path->type == VN_MODELTYPE_NURBS_CURVE ? static_cast<__VN_NurbsCrv *>(curve) : nullptr;
}

VN_Spline *vn_pathSpline(const __VN_Model *path)
{
    // Null for a null path or another type of model, so callers can try this first and
    // vn_pathNurbs next.
    return path ? asSpline(path, ownCurve(path)) : nullptr;
}

__VN_NurbsCrv *vn_pathNurbs(const __VN_Model *path)
{
    return path ? asNurbs(path, ownCurve(path)) : nullptr;
}

// Converts a point of the followed curve to the axes of the path. The curve as shown is in the axes of the model whose
// deformers bend it.
static void toAxesOfPath(const __VN_Model *path, const void *followed, VN_Vector *point)
{
    // Points of the own curve are already in the axes of the path, and equal matrices make the
    // conversion needless.
    if (followed != path->definition || VN_matrixEqual(path->latdep->gmat, path->gmat))
        return;
    float intoPath[4][4];
    vn_worldToPlacement(path->gmat, intoPath);
    // Goes through the world: first out of the axes of `latdep`, then into those of the path.
    VN_vectorMultiplyMatrix(point, path->latdep->gmat, point, 1);
    VN_vectorMultiplyMatrix(point, intoPath, point, 1);
}

static bool hasPhantomEnds(const VN_Spline *spline)
{
    return spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
}

int vn_splinePathPoints(const VN_Spline *spline)
{
    // A B-spline with 6 keys has 4 points. With a single key the difference would be -1, hence the
    // lower limit.
    return std::max(spline->nbKey - (hasPhantomEnds(spline) ? 2 : 0), 0);
}

int vn_splinePathKey(const VN_Spline *spline, int point)
{
    // With phantom ends, point 0 is key 1. The result isn't limited, so the number of points gives
    // the slot behind the last point, where a new one can be inserted.
    return point + hasPhantomEnds(spline);
}

int vn_pathPoints(const __VN_Model *path)
{
    if (const VN_Spline *spline = vn_pathSpline(path))
        return vn_splinePathPoints(spline);
    const __VN_NurbsCrv *curve = vn_pathNurbs(path);
    return curve && curve->points ? curve->dir.noPoints : 0;
}

bool vn_pathPointAt(const __VN_Model *path, const __VN_Model *follower, float percentage, float *distance,
                    VN_Vector *point)
{
    if (!path)
        return false;
    void *const followed = vn_pathCurveFor(path, follower);
    if (VN_Spline *spline = asSpline(path, followed)) {
        *distance = float(percentage * 0.01 * VN_splineLength(spline));
        if (!VN_splineValue(spline, VN_splineDistanceToFactor(spline, *distance), point))
            return false;
    } else {
        __VN_NurbsCrv *curve = asNurbs(path, followed);
        if (!curve || !curve->points || !vn_nurbsDirValid(&curve->dir))
            return false;
        const double along = percentage * 0.01 * VN_nurbsCurveLength(curve);
        *distance = float(along);
        *point = toFloat(VN_nurbsCrvValue(curve, VN_nurbsDistanceToFactor(curve, along)));
    }
    toAxesOfPath(path, followed, point);
    return true;
}

// Distances below this count as being at the point.
static constexpr float AT_POINT = 0.0001f;

bool vn_pathPointAtFrame(const __VN_Model *path, const __VN_Model *follower, float u, VN_Vector *point)
{
    const int points = vn_pathPoints(path);
    // Also catches a null path and models that are neither type of curve, since these have 0
    // points. The code below relies on it.
    if (points < 1)
        return false;

    const float nearest = std::round(u);
    const bool atPoint = std::fabs(u - nearest) < AT_POINT;
    // With 5 points, a `u` of 7 gives index 4, the last point.
    const int index = int(std::clamp(nearest, 0.0f, float(points - 1)));
    void *const followed = vn_pathCurveFor(path, follower);
    if (VN_Spline *spline = asSpline(path, followed)) {
        // 2.00005 counts as point 2 and gives its stored position, even where the curve only
        // passes near it; 2.4 is evaluated on the curve.
        if (atPoint)
            *point = spline->keys[vn_splinePathKey(spline, index)].position;
        else if (!VN_splineValue(spline, u, point))
            return false;
    } else {
        const __VN_NurbsCrv *curve = asNurbs(path, followed);
        *point = toFloat(atPoint ? vn_cartesian(curve->points[index]) : VN_nurbsCrvValue(curve, u));
    }
    toAxesOfPath(path, followed, point);
    return true;
}
