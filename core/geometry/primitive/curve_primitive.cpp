/*
 * Builds circles, squares, arcs and spirals as splines. Apart from the square's corners, keys come
 * from stepping angle, radius and height by constant amounts in keysAlong(). Arcs and spirals
 * reach it through openCurve(), which chooses the number of keys for the type. B-spline radii are
 * enlarged beforehand, since such a curve runs inside its keys.
 */
#include "core/geometry/primitive.h"

#include <cmath>

#include "core/geometry/spline.h"

constexpr int MOST_KEYS = INT16_MAX; // the limit of the file format

// A point of a spiral, or the difference between two keys
struct SpiralPoint {
    float angle, radius, height;
};

// Returns null if count is outside 1 to MOST_KEYS. Handles coincide with their keys, and `step` is
// added after each key, so `point` is the first key itself.
static VN_Spline *keysAlong(VN_SplineType type, SpiralPoint point, const SpiralPoint &step, int count)
{
    VN_Spline *spline = count > 0 && count <= MOST_KEYS ? VN_splineAllocate() : nullptr;
    if (!spline)
        return nullptr;
    spline->keys = VN_splineKeyAllocate(count);
    if (!spline->keys) {
        VN_splineDispose(&spline);
        return nullptr;
    }

    spline->nbKey = count;
    for (int i = 0; i < count; ++i) {
        VN_SplineKey &key = spline->keys[i];
        key.position = {point.radius * std::cos(point.angle), point.radius * std::sin(point.angle),
                        point.height};
        key.inHandle = key.outHandle = key.position;
        point = {point.angle + step.angle, point.radius + step.radius, point.height + step.height};
    }

    spline->type = type;
    if (type == VN_SPLINETYPE_LINEAR)
        spline->step = 1;
    if (type == VN_SPLINETYPE_CARDINAL)
        spline->tension = 0.5f;
    VN_splineUpdateMatrix(spline);
    return spline;
}

// Adds a key beyond each end for b-spline and cardinal curves, which need it.
static VN_Spline *openCurve(VN_SplineType type, const SpiralPoint &start, const SpiralPoint &step, int steps)
{
    if (type == VN_SPLINETYPE_LINEAR)
        return keysAlong(type, start, step, steps + 1);

    // With start 0, a step of 0.5 and 4 steps, the 7 keys run from -0.5 to 2.5, and the curve
    // itself covers 0 to 2.
    const SpiralPoint before = {start.angle - step.angle, start.radius - step.radius,
                                start.height - step.height};
    return keysAlong(type, before, step, steps + 3);
}

static bool canBeOpenCurve(VN_SplineType type, int steps)
{
    // The margin of 3 leaves room for the steps + 3 keys of openCurve(). A positive number of
    // steps also protects the divisions in the callers.
    return type != VN_SPLINETYPE_BEZIER && steps > 0 && steps <= MOST_KEYS - 3;
}

VN_Spline *VN_splineCircle(VN_SplineType type, float radius, int points)
{
    if (points < 1)
        return nullptr;

    const float step = float(2.0 * M_PI / points);
    // With 4 points the cosine is 0 and the keys move out to 1.5 times the radius.
    if (type == VN_SPLINETYPE_BSPLINE)
        radius *= float(vn_bsplineRadiusFactor(std::cos(step)));

    VN_Spline *circle = keysAlong(type, {0.0f, radius, 0.0f}, {step, 0.0f, 0.0f}, points);
    if (circle)
        circle->closed = 1;
    return circle;
}

VN_Spline *VN_splineSquare(float size)
{
    // Only the allocation and the linear settings matter here: all four keys start at the origin
    // and are overwritten below, so the matrix is updated again afterwards.
    VN_Spline *square = keysAlong(VN_SPLINETYPE_LINEAR, {}, {}, 4);
    if (!square)
        return nullptr;

    const float half = size * 0.5f;
    const VN_Vector corners[4] = {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}};
    for (int i = 0; i < 4; ++i)
        square->keys[i].inHandle = square->keys[i].position = square->keys[i].outHandle = corners[i];
    square->closed = 1;
    square->step = 10;
    VN_splineUpdateMatrix(square);
    return square;
}

VN_Spline *VN_splineArc(VN_SplineType type, float radius, float start, float end, int steps)
{
    if (!canBeOpenCurve(type, steps))
        return nullptr;

    // An end below the start gets one full turn added: from 3 to 1 the sweep is about 4.28, still
    // anticlockwise. Equal angles give a sweep of 0, not a circle.
    const float sweep = end < start ? float(end - start + 2.0 * M_PI) : end - start;
    const float step = sweep / steps;
    if (type == VN_SPLINETYPE_BSPLINE)
        radius *= float(vn_bsplineRadiusFactor(std::cos(step)));
    return openCurve(type, {start, radius, 0.0f}, {step, 0.0f, 0.0f}, steps);
}

VN_Spline *VN_splineSpiral(VN_SplineType type, float startRadius, float endRadius, float start, float end,
                           float height, int steps)
{
    if (!canBeOpenCurve(type, steps))
        return nullptr;

    // No turn is added here, so the spiral may wind several times, or clockwise if end is below
    // start.
    const float step = (end - start) / steps;
    if (type == VN_SPLINETYPE_BSPLINE) {
        // The absolute value keeps the factor between 1 and 1.5 even when a step exceeds a quarter
        // turn. Scaling both radii alike also scales the widening per step.
        const float factor = float(vn_bsplineRadiusFactor(std::fabs(std::cos(step))));
        startRadius *= factor;
        endRadius *= factor;
    }
    return openCurve(type, {start, startRadius, 0.0f},
                     {step, (endRadius - startRadius) / steps, height / steps}, steps);
}
