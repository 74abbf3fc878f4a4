/*
 * Answers questions about a curve model, whether it holds a spline or a NURBS curve: closedness,
 * length, evenly spaced points, and position or derivatives at a parameter. The public functions
 * refuse null arguments, then hand a lambda to withCurve, which makes the scene current, finds the
 * geometry and wraps it in a Curve. That type hides which kind it is from the length and sampling
 * code, while evaluate treats the two kinds apart. Sampled points pass through a matrix for the
 * coordinate system asked for; evaluated ones don't.
 */
#include "sceneapi/curve.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/types.h"

namespace
{
// A spline or a NURBS curve; the other pointer is null
struct Curve {
    VN_Spline *spline;
    __VN_NurbsCrv *nurbs;

    bool isClosed() const { return spline ? spline->closed != 0 : nurbs->dir.closed != 0; }
    float length() const { return spline ? VN_splineLength(spline) : float(VN_nurbsCurveLength(nurbs)); }

    // A distance isn't a parameter, so it is converted first and the curve is evaluated at the
    // result. NURBS curves are computed in double precision and narrowed to float here.
    VN_Vector pointAt(float distance) const
    {
        VN_Vector point = {0, 0, 0};
        if (spline) {
            VN_splineValue(spline, VN_splineDistanceToFactor(spline, distance), &point);
            return point;
        }
        const VN_Dvector position = VN_nurbsCrvValue(nurbs, VN_nurbsDistanceToFactor(nurbs, distance));
        return {float(position.x), float(position.y), float(position.z)};
    }
};
} // namespace

// Calls work(curve) for the geometry that is named, with the scene made current.
template <class Work>
static int withCurve(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, int code,
                     const char *complaint, Work work)
{
    // `code` and `complaint` are used for a model of the wrong type only; the other failures below
    // have codes of their own.
    return qln_withModel(scene, el, [&](__VN_Elem *, __VN_Model *model) {
        const bool isSpline = model->type == VN_MODELTYPE_SPLINE;
        if (!isSpline && model->type != VN_MODELTYPE_NURBS_CURVE)
            return VN_error(code, complaint);
        void *geometry = QLN_modelGetData(model, geom, index);
        if (!geometry)
            return int(VN_ERR_ELEMENT);

        // The model's type alone decides the cast of the untyped pointer, so the type test above
        // has to come first.
        const Curve curve = {isSpline ? static_cast<VN_Spline *>(geometry) : nullptr,
                             isSpline ? nullptr : static_cast<__VN_NurbsCrv *>(geometry)};
        // Tested before work runs, so that the length and evaluation calls don't meet a NURBS
        // curve with too few points.
        if (curve.nurbs && !vn_nurbsDirValid(&curve.nurbs->dir))
            return VN_error(VN_ERR_ERROR, "NURBS curve has too few points");
        return work(curve);
    });
}

static constexpr const char *noCurve = "Model is not a curve";

int QLN_curveGetClosed(const QLN_Scene *scene, const QLN_Elem *el, short *closed)
{
    if (const int status =
            qln_refuseNull("QLN_curveGetClosed():", {{scene, "scn:"}, {el, "el:"}, {closed, "closed:"}}))
        return status;

    return withCurve(scene, el, QLN_GEOM_ORIGINAL, /*index=*/0, VN_ERR_ERROR, noCurve,
                     [=](const Curve &curve) {
                         *closed = curve.isClosed();
                         return 0;
                     });
}

int QLN_curveGetLength(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, float *length)
{
    if (const int status =
            qln_refuseNull("QLN_curveGetLength():", {{scene, "scn:"}, {el, "el:"}, {length, "length:"}}))
        return status;

    return withCurve(scene, el, geom, index, VN_ERR_ERROR, noCurve, [=](const Curve &curve) {
        *length = curve.length();
        return 0;
    });
}

int QLN_curveGetSamples(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, float start,
                        float distance, int coordsys, int nbRequested, QLN_DVector *vtx, int *nbvtx)
{
    // Set before the other checks, so that a call that fails reports no points.
    if (nbvtx)
        *nbvtx = 0;
    if (const int status = qln_refuseNull("QLN_curveGetSamples():",
                                          {{nbvtx, "nbvtx:"}, {vtx, "vtx:"}, {scene, "scn:"}, {el, "el:"}}))
        return status;

    return withCurve(scene, el, geom, index, VN_ERR_ERROR, noCurve, [&](const Curve &curve) {
        // A start beyond the end leaves 0 rather than a negative length.
        const float length = curve.length(), remaining = std::max(length - start, 0.0f);
        const bool fits = distance <= remaining || curve.isClosed();
        // Example: an open curve of length 10, start 4, distance 12 and 7 points. Only 6 remain,
        // so count is int(7 * 6 / 12 + 0.5) = 4. The division is reached only if distance exceeds
        // `remaining`, which is at least 0, so distance isn't 0 there.
        const int count = fits ? nbRequested : int(float(nbRequested) * remaining / distance + 0.5f);
        // In the example above, spacing is 6 / 3 = 2, the same as the 12 / 6 asked for, and the
        // points lie at 4, 6, 8 and 10. A single point gets spacing 0, which avoids a division by
        // zero.
        const float spacing = count > 1 ? (fits ? distance : remaining) / float(count - 1) : 0.0f;

        float matrix[4][4];
        if (const int status = QLN_modelGetMatrix(scene, el, coordsys, matrix))
            return status;
        // A negative count runs no pass, and *nbvtx is then set to 0.
        for (int i = 0; i < count; ++i) {
            float position = start + float(i) * spacing;
            // On a closed curve of length 10, position 13 becomes 3, while exactly 10 stays 10.
            // The test for a positive length keeps fmod from dividing by zero.
            if (curve.isClosed() && length > 0 && position > length)
                position = std::fmod(position, length);
            const VN_Vector p = curve.pointAt(position);
            const auto coordinate = [&](int axis) {
                // Points are row vectors: the matrix's fourth row holds the translation.
                return matrix[0][axis] * p.x + matrix[1][axis] * p.y + matrix[2][axis] * p.z +
                       matrix[3][axis];
            };
            // Only x, y and z are written; w keeps what the caller had there.
            vtx[i].x = coordinate(0);
            vtx[i].y = coordinate(1);
            vtx[i].z = coordinate(2);
        }
        *nbvtx = std::max(count, 0);
        return 0;
    });
}

// ---- At a parameter

static double wrapped(const VN_NurbsDir &dir, double u)
{
    // An open curve holds the parameter at its nearer end.
    if (!dir.closed)
        return std::clamp(u, dir.start, dir.end);
    // fmod keeps the sign of its first operand, so a negative rest needs one more range. With
    // start 2 and end 6, u = 7 gives 2 + 1 = 3, and u = 1 gives a rest of -1, then 2 + 3 = 5.
    const double range = dir.end - dir.start, ahead = std::fmod(u - dir.start, range);
    return dir.start + (ahead < 0 ? ahead + range : ahead);
}

using SplineFunction = int (*)(VN_Spline *, float, VN_Vector *);

// `function` serves splines and `derivative` NURBS curves, so a caller must pass two that match.
static int evaluate(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, double param,
                    QLN_DVector *result, SplineFunction function, int derivative, const char *notACurve,
                    const char *failure)
{
    // Infinity or NaN would come out of fmod as NaN, so they are refused before the scene is
    // touched.
    if (!std::isfinite(param))
        return VN_error(VN_ERR_ERROR, failure);
    return withCurve(scene, el, geom, index, QLN_ERR_ELEMENT_KIND, notACurve, [=](const Curve &curve) {
        if (curve.spline) {
            VN_Vector position;
            // The spline functions return 0 on failure, the reverse of the status codes here.
            if (!function(curve.spline, float(param), &position))
                return VN_error(VN_ERR_ERROR, failure);
            *result = {position.x, position.y, position.z, 1};
        } else if (derivative == 0) {
            // The 4D value keeps the weight in w, with x, y and z not divided by it. The other
            // branches set w to 1.
            const VN_NurbsPoint point = VN_nurbsCrvValue4D(curve.nurbs, wrapped(curve.nurbs->dir, param));
            *result = {point.x, point.y, point.z, point.w};
        } else {
            const VN_Dvector vector = VN_nurbsCrvValue(curve.nurbs, param, derivative);
            *result = {vector.x, vector.y, vector.z, 1};
        }
        return 0;
    });
}

// `argument` and `failure` must be string literals, because the preprocessor joins them to the
// neighbouring texts.
#define EVALUATE(name, argument, function, derivative, failure)                                              \
    int QLN_curveEval##name(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,         \
                            double param, QLN_DVector *result)                                               \
    {                                                                                                        \
        if (const int status = qln_refuseNull("QLN_curveEval" #name "(): ",                                  \
                                              {{scene, "pscn:"}, {el, "pelmCrv:"}, {result, argument ":"}})) \
            return status;                                                                                   \
        return evaluate(scene, el, geom, index, param, result, function, derivative,                         \
                        "QLN_curveEval" #name "(): Model is not a curve",                                    \
                        "QLN_curveEval" #name "(): Can't evaluate spline" failure);                          \
    }

// The number is the order of the derivative: 0 position, 1 tangent, 2 acceleration. The last text
// ends the message, as in "QLN_curveEvalTangent(): Can't evaluate spline tangent".
EVALUATE(Position, "pvecPos", VN_splineValue, 0, "")
EVALUATE(Tangent, "pvecTang", VN_splineTangent, 1, " tangent")
EVALUATE(Acceleration, "pvecAccel", VN_splineAcceleration, 2, " acceleration")
