// The direction of a curve, either at a model's place on its path, or at the point nearest to a model.

#include <algorithm>
#include <cmath>

#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Tolerance for being at the end of the curve, in units of length. Within it, directionAt looks
// backwards, because there is no curve ahead to sample.
static constexpr float AT_END = 0.0001f;
static constexpr float SMALLEST_STEP = 0.001f;

namespace
{
// A spline or a NURBS curve. Distances are measured along the curve.
class Curve
{
  public:
    // The definition is only borrowed from the model. For other model types both pointers stay
    // null and length() gives 0, so callers must check the length before they use the other
    // methods, which would read a null curve.
    explicit Curve(const __VN_Model *model)
    {
        if (model->type == VN_MODELTYPE_SPLINE)
            spline = static_cast<VN_Spline *>(model->definition);
        else if (model->type == VN_MODELTYPE_NURBS_CURVE)
            nurbs = static_cast<__VN_NurbsCrv *>(model->definition);
    }

    float length() const
    {
        return spline ? VN_splineLength(spline) : nurbs ? float(VN_nurbsCurveLength(nurbs)) : 0.0f;
    }

    // At a corner, returns the direction of the segment ahead, or at the end of the curve of the one behind.
    VN_Vector directionAt(float distance, float step) const
    {
        // With length 10, distance 10 and step 0.001, the step is negative and the tangent is
        // taken at 9.9995. Half a step away from a corner, the sample lies inside one segment, so
        // the direction isn't ambiguous.
        const float signedStep = length() - distance <= AT_END ? -step : step;
        const VN_Vector tangent = tangentAt(distance + 0.5f * signedStep);
        if (tangent.x != 0.0f || tangent.y != 0.0f || tangent.z != 0.0f)
            return tangent;
        // Where the tangent vanishes, a short chord replaces it. A backward chord is negated, so
        // that the result still points along increasing distance.
        return (pointAt(distance + signedStep) - pointAt(distance)) * (signedStep < 0.0f ? -1.0f : 1.0f);
    }

    // Approximates the curve by chords, projects the position onto each and converts the parameter
    // of the closest place to a distance. The position must be in the curve's own space.
    float nearestTo(VN_Vector position) const
    {
        // One chord reproduces a straight segment exactly; curved ones are cut into 100.
        const int steps = spline && spline->type == VN_SPLINETYPE_LINEAR ? 1 : 100;
        const int count = spline ? VN_splineNbSegment(spline) * steps : nurbs->noLengths - 1;
        // For a curved spline, i = 250 gives 2.5, the middle of the third segment. NURBS curves
        // use their table of parameters instead.
        auto parameter = [&](int i) { return spline ? double(i) / steps : nurbs->lengthParams[i]; };

        double nearest = parameter(0), least = INFINITY;
        VN_Vector from = valueAt(nearest);
        for (int i = 0; i < count; ++i) {
            const VN_Vector to = valueAt(parameter(i + 1)), chord = to - from;
            const float squaredLength = dot(chord, chord);
            // Clamping keeps the projection on the chord. A chord without length, as between
            // coinciding keys, counts as its start point, which avoids a division by zero.
            const float fraction = squaredLength > 0.0f
                                       ? std::clamp(dot(position - from, chord) / squaredLength, 0.0f, 1.0f)
                                       : 0.0f;
            const VN_Vector offset = position - (from + chord * fraction);
            // The strict comparison keeps the first of several equally near places.
            if (dot(offset, offset) < least) {
                least = dot(offset, offset);
                nearest = parameter(i) + fraction * (parameter(i + 1) - parameter(i));
            }
            from = to;
        }
        return spline ? VN_splineFactorToDistance(spline, float(nearest))
                      : float(VN_nurbsFactorToDistance(nurbs, nearest));
    }

  private:
    VN_Vector valueAt(double u) const
    {
        VN_Vector point = VN_origin;
        if (spline)
            VN_splineValue(spline, float(u), &point);
        return spline ? point : toFloat(VN_nurbsCrvValue(nurbs, u));
    }

    VN_Vector pointAt(float distance) const
    {
        return valueAt(spline ? VN_splineDistanceToFactor(spline, distance)
                              : VN_nurbsDistanceToFactor(nurbs, distance));
    }

    VN_Vector tangentAt(float distance) const
    {
        VN_Vector tangent = VN_origin;
        if (spline)
            VN_splineTangent(spline, VN_splineDistanceToFactor(spline, distance), &tangent);
        return spline ? tangent
                      : toFloat(VN_nurbsCrvValue(nurbs, VN_nurbsDistanceToFactor(nurbs, distance),
                                                 /*derivative=*/1));
    }

    VN_Spline *spline = nullptr;
    __VN_NurbsCrv *nurbs = nullptr;
};
} // namespace

// Converts a direction to a unit vector in the world. False: it has no length
static bool toWorldDirection(const __VN_Model *curve, VN_Vector direction, VN_Vector *tangent)
{
    const VN_Vector world = vn_transformDirection(direction, vn_geometryPlacement(curve));
    const float size = length(world);
    // Written as a negation so that NaN is refused too; *tangent then stays unchanged.
    if (!(size > 0.0f))
        return false;

    *tangent = {world.x / size, world.y / size, world.z / size};
    return true;
}

tangent_data *vn_tanConstrCreateData()
{
    return static_cast<tangent_data *>(VN_calloc(1, sizeof(tangent_data)));
}

int vn_tanConstrComputeTanVector(__VN_Model *model, __VN_Model *curveModel, VN_Vector *tangent)
{
    const Curve curve(curveModel);
    float inverse[4][4];
    VN_Vector position;
    // The length is tested first, since nearestTo needs an existing curve.
    if (!(curve.length() > 0.0f) || !vn_positionInSpaceOf(curveModel, model, inverse, &position))
        return 0;

    return toWorldDirection(curveModel, curve.directionAt(curve.nearestTo(position), SMALLEST_STEP), tangent);
}

int vn_tanVectorFromPath(tangent_data *data, __VN_Model *curveModel, VN_Vector *tangent)
{
    const Curve curve(curveModel);
    const float curveLength = curve.length();
    if (!data || !(curveLength > 0.0f))
        return 0;

    // Without samePath the place is a percentage: 25 on a curve of length 8 gives distance 2.
    const float distance = data->samePath ? data->distance : float(data->percent * 0.01 * curveLength);
    // The step grows with the curve: length 50 gives 0.005, while lengths below 10 use the
    // minimum.
    const float step = std::max(float(curveLength / 10000.0), SMALLEST_STEP);
    return toWorldDirection(curveModel, curve.directionAt(distance, step), tangent);
}
