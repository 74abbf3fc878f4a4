#include <algorithm>
#include <stdlib.h>

#include "core/geometry/curve_frames.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Frames that move along a curve, one for each sample of its table of lengths. The first call makes both tables, so
// make one call before several threads use a curve.

// The first x axis is the world's Z axis, projected perpendicular to the curve; if the curve runs along Z, the X axis.
static void setFirstXAxis(VN_Coordsys &frame)
{
    const VN_Vector &tangent = frame.yAxis;
    const bool isAlongZ = tangent.x * tangent.x + tangent.y * tangent.y <= 0.0001f;
    const VN_Vector side = isAlongZ ? VN_xAxis : VN_zAxis;
    frame.xAxis = side - dot(side, tangent) * tangent;
    VN_vectorNormalize(&frame.xAxis);
}

static VN_Coordsys *makeFrames(const __VN_NurbsCrv *curve)
{
    const int count = curve->noLengths;
    auto *frames = static_cast<VN_Coordsys *>(VN_calloc(count, sizeof(VN_Coordsys)));
    if (!frames)
        return nullptr;

    // A speed far below the mean speed is rounding: the curve stands still there.
    const double slow = 1e-6 * curve->lengths[count - 1] / (curve->dir.end - curve->dir.start);
    for (int i = 0; i < count; ++i) {
        const VN_Dvector tangent = VN_nurbsCrvValue(curve, curve->lengthParams[i], /*derivative=*/1);
        if (const double speed = length(tangent); speed > slow)
            frames[i].yAxis = toFloat(tangent * (1.0 / speed));
    }
    vn_framesMendTangents(frames, count - 1);
    setFirstXAxis(frames[0]);
    vn_transportFrames(frames, count - 1, curve->dir.closed);
    return frames;
}

static VN_Coordsys frameAt(const __VN_NurbsCrv *curve, const VN_Coordsys *frames, double u)
{
    const double *params = curve->lengthParams;
    const int last = curve->noLengths - 1;
    const int above = int(std::upper_bound(params, params + last + 1, u) - params);
    if (above < 1 || above > last)
        return frames[above < 1 ? 0 : last];

    const double fraction = (u - params[above - 1]) / (params[above] - params[above - 1]);
    return vn_frameBetween(frames[above - 1], frames[above], float(fraction));
}

void VN_nurbsDistanceToValueFrenet(__VN_NurbsCrv *curve, float distance, VN_Vector *position,
                                   VN_Coordsys **frames, int *nbFrames, VN_Coordsys *frame)
{
    *position = {};
    *frame = {VN_xAxis, VN_yAxis, VN_zAxis};
    if (!curve)
        return;

    const double curveLength = VN_nurbsCurveLength(curve);
    if (!(curveLength > 0)) {
        *position = toFloat(VN_nurbsCrvValue(curve, curve->dir.start));
        return;
    }
    if (!*frames || *nbFrames != curve->noLengths) {
        free(*frames);
        *frames = makeFrames(curve);
        *nbFrames = *frames ? curve->noLengths : 0;
    }

    double beyond = 0.0; // an open curve continues straight
    if (!curve->dir.closed)
        beyond = distance < 0 ? distance : std::max(distance - curveLength, 0.0);

    const double u = beyond < 0.0   ? curve->dir.start
                     : beyond > 0.0 ? curve->dir.end
                                    : VN_nurbsDistanceToFactor(curve, distance);
    *position = toFloat(VN_nurbsCrvValue(curve, u));
    if (*frames)
        *frame = frameAt(curve, *frames, u);
    *position += float(beyond) * frame->yAxis;
}
