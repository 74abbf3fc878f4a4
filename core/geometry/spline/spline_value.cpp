/*
 * Evaluates linear, bezier, b-spline and cardinal curves, with one cubic for each segment. Four
 * control points, weighted by the basis matrix of the type, give the coefficients of t^3, t^2, t
 * and 1; value, tangent and acceleration differ only in the powers of t that these are multiplied
 * with. For drawing in equal steps, the basis is instead combined with a forward-difference matrix
 * and kept in spline->matrix, which has to be updated after a change of type, tension or step.
 * Open b-spline and cardinal curves also need a key beyond each end, and the last part can place
 * these phantom keys.
 */
#include <algorithm>
#include <cmath>

#include "core/geometry/cubic.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// ---- Bases and differences

static void setMatrix(const float rows[4][4], float matrix[4][4])
{
    VN_matrixCopy(rows, matrix);
}

void vn_matrixLinear(float matrix[4][4])
{
    setMatrix((const float[4][4]){{0, 0, 0, 0}, {0, 0, 0, 0}, {-1, 1, 0, 0}, {1, 0, 0, 0}}, matrix);
}

void VN_matrixBezier(float matrix[4][4])
{
    setMatrix((const float[4][4]){{-1, 3, -3, 1}, {3, -6, 3, 0}, {-3, 3, 0, 0}, {1, 0, 0, 0}}, matrix);
}

void vn_matrixBspline(float matrix[4][4])
{
    const float sixth = 1.0f / 6.0f;
    // The last row is the value at t = 0: 1/6, 4/6 and 1/6 of the first three points. So the curve
    // generally passes near its keys, not through them.
    const float rows[4][4] = {
        {-sixth, 0.5f, -0.5f, sixth}, {0.5f, -1, 0.5f, 0}, {-0.5f, 0, 0.5f, 0}, {sixth, 4 * sixth, sixth, 0}};
    setMatrix(rows, matrix);
}

void vn_matrixCardinal(float matrix[4][4], float tension)
{
    // The segment runs from the second point to the third. Its slope at the start is tension times
    // the offset from the first point to the third.
    const float rows[4][4] = {{-tension, 2 - tension, tension - 2, tension},
                              {2 * tension, tension - 3, 3 - 2 * tension, -tension},
                              {-tension, 0, tension, 0},
                              {0, 1, 0, 0}};
    setMatrix(rows, matrix);
}

void VN_splineBasisMatrix(VN_SplineType type, float tension, float matrix[4][4])
{
    switch (type) {
    case VN_SPLINETYPE_LINEAR:
        return vn_matrixLinear(matrix);
    case VN_SPLINETYPE_BEZIER:
        return VN_matrixBezier(matrix);
    case VN_SPLINETYPE_BSPLINE:
        return vn_matrixBspline(matrix);
    case VN_SPLINETYPE_CARDINAL:
        return vn_matrixCardinal(matrix, tension);
    }
}

void VN_matrixPrecision(float matrix[4][4], int steps)
{
    const float h = 1.0f / steps, h2 = h * h, h3 = h2 * h;
    // The rows turn the coefficients into the third, second and first difference and the value at
    // t = 0. For t^3 in 2 steps they give 0.75, 0.75, 0.125 and 0: the value goes to 0.125, the
    // first difference grows to 0.875, and the next value is 1.
    const float rows[4][4] = {{6 * h3, 0, 0, 0}, {6 * h3, 2 * h2, 0, 0}, {h3, h2, h, 0}, {0, 0, 0, 1}};
    setMatrix(rows, matrix);
}

void VN_matrixDerivativePrecision(float matrix[4][4], int steps)
{
    const float h = 1.0f / steps, h2 = h * h;
    // The same scheme for the derivative 3at^2 + 2bt + c. It is only quadratic, so its third
    // difference is 0.
    const float rows[4][4] = {{0, 0, 0, 0}, {6 * h2, 0, 0, 0}, {3 * h2, 2 * h, 0, 0}, {0, 0, 1, 0}};
    setMatrix(rows, matrix);
}

void VN_splineUpdateMatrix(VN_Spline *spline)
{
    // At least 1, since VN_matrixPrecision divides by it. A linear segment needs no places between
    // its ends.
    const int steps = spline->type == VN_SPLINETYPE_LINEAR ? 1 : std::max(spline->step, 1);
    float basis[4][4] = {}, precision[4][4];
    VN_splineBasisMatrix(spline->type, spline->tension, basis);
    VN_matrixPrecision(precision, steps);
    VN_matrixMultiply(precision, basis, spline->matrix);
}

// ---- Segments

int VN_splineNbSegment(VN_Spline *spline)
{
    const int keys = spline->nbKey, closed = spline->closed != 0;
    if (spline->type == VN_SPLINETYPE_LINEAR || spline->type == VN_SPLINETYPE_BEZIER)
        return keys >= 2 ? keys + closed - 1 : 0;
    // Each segment takes four successive keys, so 5 open keys give 2 segments. On a closed curve
    // they wrap round, and 5 keys give 5. The minimum is 4 open or 3 closed keys.
    return keys > 3 - closed ? keys + 3 * closed - 3 : 0;
}

void VN_splineNbSegmentStep(VN_SplineType type, int count, int closed, int *segments, int *step)
{
    closed = closed != 0;
    *segments = 0;
    *step = 1;
    if (count <= (type == VN_SPLINETYPE_LINEAR ? 1 : 3 - closed))
        return;

    switch (type) {
    case VN_SPLINETYPE_LINEAR:
        *segments = count + closed - 1;
        return;
    // Here count includes the handles. Neighbouring segments share an end point, so 4 open points
    // make one segment and 7 make two, each starting 3 points after the one before.
    case VN_SPLINETYPE_BEZIER:
        *segments = (count + closed - 1) / 3;
        *step = 3;
        return;
    case VN_SPLINETYPE_BSPLINE:
    case VN_SPLINETYPE_CARDINAL:
        *segments = count + 3 * closed - 3;
        return;
    }
}

// For the inner control points of a straight bezier segment, which divide the chord into thirds, whatever the handles
// are.
static VN_Vector between(const VN_Vector &from, const VN_Vector &to, double fromPart, double toPart)
{
    return toFloat(toDouble(from) * fromPart + toDouble(to) * toPart);
}

void vn_splineSegmentPoints(const VN_Spline *spline, int segment, VN_Vector points[4])
{
    const auto key = [&](int offset) -> const VN_SplineKey & {
        return spline->keys[(segment + offset) % spline->nbKey];
    };

    if (spline->type != VN_SPLINETYPE_BEZIER) {
        // In the last segment of an open linear curve, the later offsets wrap round to the first
        // keys. This does no harm, as the linear basis gives points 2 and 3 no weight.
        for (int i = 0; i < 4; ++i)
            points[i] = key(i).position;
        return;
    }

    const VN_SplineKey &start = key(0), &end = key(1);
    const bool isStraight = end.segment == VN_SEGMENT_STRAIGHT;
    points[0] = start.position;
    // With the inner points at the thirds, the cubic becomes linear in t, so equal steps of t
    // cover equal distances on the chord.
    points[1] = isStraight ? between(start.position, end.position, 0.6666667, 0.3333333) : start.outHandle;
    points[2] = isStraight ? between(start.position, end.position, 0.3333333, 0.6666667) : end.inHandle;
    points[3] = end.position;
}

// ---- Values

// Finds the segment of a parameter, and the place in it. Clamps to an open curve; a closed one wraps. False: there is
// no segment.
static bool findSegment(VN_Spline *spline, float u, int &segment, float &t)
{
    const int segments = VN_splineNbSegment(spline);
    if (segments < 1)
        return false;

    if (spline->closed) {
        u = wrapParameter(u, segments);
        if (u >= segments)
            u = 0;
    }
    // Written so that NaN becomes 0.
    u = u > 0 ? std::min(u, float(segments)) : 0;

    // The end of an open curve belongs to the last segment: with 3 segments, u = 3 gives segment 2
    // and t = 1. NaN must be gone by now, as its conversion to int is undefined.
    segment = std::min(int(u), segments - 1);
    t = u - segment;
    return true;
}

// Computes the coefficients of the cubic, starting with that of t^3, and multiplies them with powersAt(t).
template <class Powers>
static bool evaluate(VN_Spline *spline, float u, VN_Vector *out, Powers powersAt)
{
    int segment;
    float t;
    // The output stays untouched here; the callers decide what a curve without segments gives.
    if (!findSegment(spline, u, segment, t))
        return false;

    VN_Vector points[4];
    vn_splineSegmentPoints(spline, segment, points);
    const vn_Lanes control[4] = {toLanes(points[0]), toLanes(points[1]), toLanes(points[2]),
                                 toLanes(points[3])};

    float basis[4][4] = {};
    VN_splineBasisMatrix(spline->type, spline->tension, basis);
    vn_Lanes coefficients[4];
    for (int i = 0; i < 4; ++i)
        coefficients[i] = weightedSum(basis[i], control);

    const VN_Hvector powers = powersAt(t);
    *out = toVector(weightedSum(&powers.x, coefficients));
    return true;
}

int VN_splineValue(VN_Spline *spline, float u, VN_Vector *point)
{
    const auto powers = [](float t) { return VN_Hvector{t * t * t, t * t, t, 1}; };
    if (evaluate(spline, u, point, powers))
        return 1;

    // With too few keys for a segment, the curve is only its first key.
    *point = spline->nbKey > 0 ? spline->keys[0].position : VN_Vector{};
    return spline->nbKey > 0;
}

int VN_splineTangent(VN_Spline *spline, float u, VN_Vector *tangent)
{
    // The derivative with respect to u, which isn't normalized.
    const auto powers = [](float t) { return VN_Hvector{3 * (t * t), 2 * t, 1, 0}; };
    if (evaluate(spline, u, tangent, powers))
        return 1;

    // A curve without segments has no direction, so the tangent is zero. Without any key, the
    // output isn't written.
    if (spline->nbKey > 0)
        *tangent = {};
    return spline->nbKey > 0;
}

// Without a segment this returns 0 and leaves the output unwritten, even if there are keys.
int VN_splineAcceleration(VN_Spline *spline, float u, VN_Vector *acceleration)
{
    return evaluate(spline, u, acceleration, [](float t) { return VN_Hvector{6 * t, 2, 0, 0}; });
}

// ---- Phantom keys

// Returns the phantom key before a, which continues the curve through a, b and c. If c is null, it repeats the distance
// from b to a.
static VN_Vector continued(const VN_Vector &a, const VN_Vector &b, const VN_Vector *c)
{
    // With c, c is mirrored at b and the result at a: a = (0, 0), b = (1, 0) and c = (1, 1) give
    // (1, -1), then (-1, 1).
    return c ? 2 * a - (2 * b - *c) : 2 * a - b;
}

void splineSetEnds(VN_Vector *end, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c)
{
    *end = continued(*a, *b, VN_pointsColinear(a, b, c) ? nullptr : c);
}

static void placeKey(VN_SplineKey &key, const VN_Vector &position)
{
    key.inHandle = key.position = key.outHandle = position;
}

void VN_splineSetDummy(VN_Spline *spline)
{
    const int count = spline->nbKey;
    const bool isCardinal = spline->type == VN_SPLINETYPE_CARDINAL;
    if (!spline->phantom || spline->closed || count < 3 ||
        !(isCardinal || spline->type == VN_SPLINETYPE_BSPLINE))
        return;

    VN_SplineKey *first = spline->keys, *last = spline->keys + count - 1;
    // The middle key is the only real one. Three open keys make no segment, so VN_splineValue
    // returns the first key, which therefore has to lie on the real one.
    if (count == 3) {
        placeKey(*first, first[1].position);
        placeKey(*last, first[1].position);
        return;
    }

    // With four keys only two are real, and first[3] would be the other phantom key.
    const bool bends = isCardinal && count > 4;
    const VN_Vector before =
        continued(first[1].position, first[2].position, bends ? &first[3].position : nullptr);
    const VN_Vector behind =
        continued(last[-1].position, last[-2].position, bends ? &last[-3].position : nullptr);
    placeKey(*first, before);
    placeKey(*last, behind);
}

void VN_allDummy(VN_Spline *spline)
{
    if (spline->type != VN_SPLINETYPE_BSPLINE && spline->type != VN_SPLINETYPE_CARDINAL)
        return;

    spline->phantom = 1;
    // A single key ends up between two new ones, while a pair only gets a key behind it.
    if (spline->nbKey < 2)
        VN_splineAddPoint(spline, /*index=*/0, &VN_origin);
    if (spline->nbKey < 3)
        VN_splineAddPoint(spline, spline->nbKey, &VN_origin);
}

// For bezier curves, key counts handles too: point 3, the second key, gives 0.99999. With 6
// b-spline keys, keys 0 and 1 give 0, and keys 4 and 5 give 3, the end of the curve.
void vn_splineIndexToValue(VN_SplineType type, int nbKeys, int key, float *value)
{
    if (type == VN_SPLINETYPE_LINEAR)
        *value = float(key);
    else if (type == VN_SPLINETYPE_BEZIER) // two of three points are handles
        *value = 0.33333f * float(key);
    else if (type == VN_SPLINETYPE_BSPLINE ||
             type == VN_SPLINETYPE_CARDINAL) // the end keys aren't on the curve
        *value = float(key == 0 ? 0 : key == nbKeys - 1 ? key - 2 : key - 1);
}
