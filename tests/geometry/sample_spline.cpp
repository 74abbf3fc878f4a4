/*
 * Builds splines for tests and reads values from them. makeSpline sets type and tension before it
 * updates the matrix, then appends the keys. makeBezier spreads the handles afterwards and touches
 * the spline, because it has written to the keys directly.
 */
#include "tests/geometry/sample_spline.h"

SplinePtr makeSpline(VN_SplineType type, const std::vector<VN_Vector> &positions, bool closed)
{
    SplinePtr spline(VN_splineAllocate());
    spline->type = type;
    spline->closed = closed;
    spline->tension = 0.5f;
    VN_splineUpdateMatrix(spline.get());
    for (const VN_Vector &position : positions)
        VN_splineAddPoint(spline.get(), spline->nbKey, &position);
    return spline;
}

SplinePtr makeBezier(bool closed)
{
    SplinePtr spline = makeSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {4, 0, 1}, {4, 4, 2}, {0, 4, 0}}, closed);
    const VN_Vector offsets[] = {{1, -1, 0}, {1, 1, 0.5f}, {-1, 1, 0}, {-1, -1, 0}};
    for (int i = 0; i < 4; ++i) {
        VN_SplineKey &key = spline->keys[i];
        // The handles lie opposite each other: key 1 at (4, 0, 1) gets (3, -1, 0.5) and (5, 1,
        // 1.5).
        const VN_Vector p = key.position, d = offsets[i];
        key.inHandle = {p.x - d.x, p.y - d.y, p.z - d.z};
        key.outHandle = {p.x + d.x, p.y + d.y, p.z + d.z};
    }
    // A key holds the kind of the segment that follows it, here the one to key 3.
    spline->keys[2].segment = VN_SEGMENT_STRAIGHT;
    VN_splineTouch(spline.get());
    return spline;
}

VN_Vector valueAt(const SplinePtr &spline, float u)
{
    VN_Vector point{};
    VN_splineValue(spline.get(), u, &point);
    return point;
}

float apart(const VN_Vector &a, const VN_Vector &b)
{
    return VN_vectorDistance(&a, &b);
}
