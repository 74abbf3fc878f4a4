#include "core/geometry/curve_frames.h"

#include <cmath>
#include <initializer_list>

#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"

static constexpr double nearZero = 0.0001;

static bool isNull(const VN_Vector &v)
{
    return !(length(v) > nearZero);
}

// Where the curve stands still, as at the end of a bezier without handles, there is no tangent. The tangent of the next
// sample is used, and at the end of the curve that of the sample before.
void vn_framesMendTangents(VN_Coordsys *frames, int last)
{
    for (int i = last - 1; i >= 0; --i)
        if (isNull(frames[i].yAxis))
            frames[i].yAxis = frames[i + 1].yAxis;
    for (int i = 1; i <= last; ++i)
        if (isNull(frames[i].yAxis))
            frames[i].yAxis = frames[i - 1].yAxis;
}

static VN_Vector turned(const VN_Vector &v, const float matrix[4][4])
{
    VN_Vector out;
    VN_vectorMultiplyMatrix(&v, matrix, &out, 1);
    return out;
}

// Turns the frame `from` by the smallest rotation that makes it follow the tangent of `to`.
static void turnToTangent(const VN_Coordsys &from, VN_Coordsys &to)
{
    to.xAxis = from.xAxis;
    VN_Vector axis = cross(from.yAxis, to.yAxis);
    VN_vectorNormalize(&axis);
    if (std::abs(axis.x) + std::abs(axis.y) + std::abs(axis.z) > 0.5) {
        float turn[4][4];
        VN_matrixAxisRotation(VN_vectorAngle(&from.yAxis, &to.yAxis), &axis, turn);
        to.xAxis = turned(from.xAxis, turn);
    }
    to.zAxis = cross(to.xAxis, to.yAxis);
}

// After a round on a closed curve the last frame may be turned against the first one. This angle is spread over all
// frames. A corner where the curve closes is no such turn.
static void untwist(VN_Coordsys *frames, int last)
{
    VN_Coordsys carried = frames[0];
    turnToTangent(frames[last], carried);
    float angle = VN_vectorAngle(&frames[0].xAxis, &carried.xAxis);
    if (dot(cross(frames[0].xAxis, carried.xAxis), frames[0].yAxis) < 0)
        angle = -angle;

    for (int i = 1; i <= last; ++i) {
        float turn[4][4];
        VN_matrixAxisRotation(float(i) * (-angle / float(last)), &frames[i].yAxis, turn);
        for (VN_Vector *axis : {&frames[i].xAxis, &frames[i].yAxis, &frames[i].zAxis}) {
            *axis = turned(*axis, turn);
            VN_vectorNormalize(axis);
        }
    }
}

void vn_transportFrames(VN_Coordsys *frames, int last, bool closed)
{
    frames[0].zAxis = cross(frames[0].xAxis, frames[0].yAxis);
    for (int i = 1; i <= last; ++i)
        turnToTangent(frames[i - 1], frames[i]);
    if (closed && last > 0)
        untwist(frames, last);
}

static VN_Vector blended(const VN_Vector &a, const VN_Vector &b, float fraction)
{
    VN_Vector axis = a + fraction * (b - a);
    VN_vectorNormalize(&axis);
    return axis;
}

VN_Coordsys vn_frameBetween(const VN_Coordsys &a, const VN_Coordsys &b, float fraction)
{
    return {blended(a.xAxis, b.xAxis, fraction), blended(a.yAxis, b.yAxis, fraction),
            blended(a.zAxis, b.zAxis, fraction)};
}
