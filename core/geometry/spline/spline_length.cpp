#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/curve_frames.h"
#include "core/geometry/spline/spline_walk.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Distances along a curve, and the frames along it. Both are tables of samples at equal parameter steps, which the
// first call after an edit makes. So ask for the length before several threads use a curve.

static constexpr int SAMPLES = 100; // in each segment

// ---- Lengths

void VN_splineUpdateLength(VN_Spline *spline, int steps, int touch)
{
    if (touch == 1)
        VN_splineTouch(spline);

    // VN_splineTouch may already have made a table, for a path.
    free(spline->lengths);
    spline->lengths = nullptr;

    const int segments = VN_splineNbSegment(spline);
    if (segments < 1 || steps < 1)
        return;
    if (spline->type == VN_SPLINETYPE_LINEAR)
        steps = 1;

    spline->lengths = static_cast<float *>(VN_calloc(size_t(steps) * segments + 1, sizeof(float)));
    if (!spline->lengths)
        return;
    spline->lengthStep = steps;

    // The sum is a double, since a float would lose small steps at the end of a long curve.
    float *entry = spline->lengths;
    double along = 0;
    vn_splineEachSegment(spline, steps, VN_matrixPrecision, VN_FROM_SEGMENT_START,
                         [&](vn_CurveDifferences differences) {
                             for (int step = 0; step < steps; ++step) {
                                 const vn_Lanes before = differences.value();
                                 differences.advance();
                                 const VN_Vector offset = toVector(differences.value() - before);
                                 *++entry = float(along += std::sqrt(double(dot(offset, offset))));
                             }
                         });
}

// Returns the index of the last entry of the table, and makes the table if necessary; 0: there are no segments
static int lastLengthIndex(VN_Spline *spline)
{
    if (!spline->lengths)
        VN_splineUpdateLength(spline, SAMPLES);
    return spline->lengths ? spline->lengthStep * VN_splineNbSegment(spline) : 0;
}

float VN_splineLength(VN_Spline *spline)
{
    const int last = lastLengthIndex(spline);
    return last > 0 ? spline->lengths[last] : 0.0f;
}

// Clamps a place to an open curve; on a closed one it wraps.
static float intoCurve(const VN_Spline *spline, float parameter, float period)
{
    if (spline->closed)
        return wrapParameter(parameter, period);
    return parameter > 0 ? std::min(parameter, period) : 0;
}

float VN_splineDistanceToFactor(VN_Spline *spline, float distance)
{
    const int last = lastLengthIndex(spline);
    const float *lengths = spline->lengths;
    const float curveLength = last > 0 ? lengths[last] : 0;
    const double near = vn_nearCurveEnd(curveLength);
    if (!(std::abs(distance) > near) || !(curveLength > 0))
        return 0.0f;

    distance = intoCurve(spline, distance, curveLength);
    if (std::abs(distance - curveLength) <= near)
        return float(VN_splineNbSegment(spline));

    const float *above = std::upper_bound(lengths + 1, lengths + last, distance + 0.01 * near);
    const float start = above[-1], stretch = *above - start;
    const float fraction = stretch > 0 ? (distance - start) / stretch : 0;
    return (float(above - lengths - 1) + fraction) / float(spline->lengthStep);
}

namespace
{
// A place between two samples of the table
struct Sample {
    int index;
    float fraction; // from this sample to the next one, 0 to 1; 0 at the last sample
};
} // namespace

static Sample sampleAt(const VN_Spline *spline, float u, int last)
{
    const float position = intoCurve(spline, u, float(last / spline->lengthStep)) * float(spline->lengthStep);
    const int index = std::min(int(position), last);
    return {index, index < last ? position - float(index) : 0};
}

float VN_splineFactorToDistance(VN_Spline *spline, float u)
{
    const int last = lastLengthIndex(spline);
    if (last < 1)
        return 0.0f;

    const auto [index, fraction] = sampleAt(spline, u, last);
    const float *entry = spline->lengths + index;
    return fraction > 0 ? entry[0] + fraction * (entry[1] - entry[0]) : entry[0];
}

// ---- Frames

// The first x axis is the world's X axis, with the rotation that turns the Z axis into the tangent.
static void setFirstXAxis(VN_Coordsys &frame)
{
    float ontoZ[4][4], ontoTangent[4][4];
    VN_matrixZAlign(&frame.yAxis, ontoZ);
    VN_matrixCopy(VN_identite, ontoTangent);
    VN_matrixInverse(ontoZ, ontoTangent);
    VN_vectorMultiplyMatrix(&VN_xAxis, ontoTangent, &frame.xAxis, 1);
}

// The curve is touched only if it has no table of lengths, so that other models that bend along it keep their frames.
int vn_splineUpdateFrenet(VN_Spline *spline, VN_Coordsys **frames)
{
    const int last = lastLengthIndex(spline);
    if (last < 1)
        return 0;

    VN_Coordsys *made = static_cast<VN_Coordsys *>(VN_calloc(size_t(last) + 1, sizeof(VN_Coordsys)));
    if (!made)
        return 0;

    VN_Coordsys *frame = made;
    vn_splineWalk(spline, spline->lengthStep, VN_matrixDerivativePrecision, [&](VN_Vector tangent) {
        VN_vectorNormalize(&tangent);
        frame++->yAxis = tangent;
    });
    vn_framesMendTangents(made, last);
    setFirstXAxis(made[0]);
    vn_transportFrames(made, last, spline->closed);

    *frames = made;
    return 1;
}

int vn_splineFactorToFrenet(VN_Spline *spline, float u, VN_Coordsys **frames, VN_Coordsys *frame)
{
    *frame = {};
    if (!*frames && !vn_splineUpdateFrenet(spline, frames))
        return 0;

    const int last = lastLengthIndex(spline);
    if (last < 1)
        return 0;

    const auto [index, fraction] = sampleAt(spline, u, last);
    const VN_Coordsys &a = (*frames)[index];
    *frame = a;
    if (index < last) {
        *frame = vn_frameBetween(a, (*frames)[index + 1], fraction);
    }
    return 1;
}

void VN_splineDistanceToValueFrenet(VN_Spline *spline, float distance, VN_Vector *point, VN_Coordsys **frames,
                                    VN_Coordsys *frame)
{
    *point = {};
    *frame = {VN_xAxis, VN_yAxis, VN_zAxis};

    const float curveLength = VN_splineLength(spline);
    if (!(curveLength > 0)) {
        VN_splineValue(spline, 0, point);
        return;
    }

    float beyond = 0; // an open curve continues straight
    if (!spline->closed)
        beyond = distance < 0 ? distance : distance > curveLength ? distance - curveLength : 0;

    const float u = beyond < 0   ? 0
                    : beyond > 0 ? float(VN_splineNbSegment(spline))
                                 : VN_splineDistanceToFactor(spline, distance);
    VN_splineValue(spline, u, point);
    vn_splineFactorToFrenet(spline, u, frames, frame);
    *point += beyond * frame->yAxis;
}
