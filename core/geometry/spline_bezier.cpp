#include "core/geometry/spline.h"

// A bezier curve in its two layouts: handles inside the keys, or expanded, where each handle is a key of its own
// and a segment has three.

static VN_Spline *newBezier(const VN_Spline *like, int nbKeys)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->closed = like->closed;
    spline->type = VN_SPLINETYPE_BEZIER;
    spline->step = like->step;
    VN_splineUpdateMatrix(spline);
    spline->keys = VN_splineKeyAllocate(nbKeys);
    spline->nbKey = spline->keys ? nbKeys : 0;
    return spline;
}

static VN_Vector mirrored(const VN_Vector &centre, const VN_Vector &point)
{
    return {2 * centre.x - point.x, 2 * centre.y - point.y, 2 * centre.z - point.z};
}

VN_Spline *VN_bezierShrink(VN_Spline *expanded)
{
    if (expanded->type != VN_SPLINETYPE_BEZIER)
        return VN_splineCopy(expanded);

    const int points = expanded->nbKey;
    const int keys = points == 0 ? 0 : expanded->closed ? points / 3 : (points - 1) / 3 + 1;
    VN_Spline *spline = newBezier(expanded, keys);
    if (!spline || spline->nbKey == 0)
        return spline;

    for (int i = 0; i < keys; ++i) {
        const VN_SplineKey *point = &expanded->keys[3 * i];
        spline->keys[i].position = point[0].position;
        if (3 * i + 1 < points)
            spline->keys[i].outHandle = point[1].position;
        // The handle before the next key; that of the closing segment belongs to the first.
        if (3 * i + 2 < points && (i + 1 < keys || expanded->closed))
            spline->keys[(i + 1) % keys].inHandle = point[2].position;
    }

    if (!expanded->closed) {
        VN_SplineKey &first = spline->keys[0], &last = spline->keys[keys - 1];
        first.inHandle = mirrored(first.position, first.outHandle);
        first.constraint = 2;
        last.outHandle = mirrored(last.position, last.inHandle);
        last.constraint = 2;
    }
    return spline;
}
