#include "core/geometry/trim/plane_tests.h"

#include <cmath>

#include "core/system/vector_operators.h"

static constexpr double SAME = 1e-6;

int vn_nurbsTrimComputeLineInter(VN_DblPnt p1, VN_DblPnt p2, VN_DblPnt q1, VN_DblPnt q2, VN_DblPnt *point,
                                 double *s, double *t)
{
    const VN_Dvector p = p2 - p1, q = q1 - q2, between = p1 - q1;
    const double determinant = p.y * q.x - p.x * q.y;
    if (std::fabs(determinant) < SAME)
        return 0;

    *s = (q.y * between.x - q.x * between.y) / determinant;
    *t = (p.x * between.y - p.y * between.x) / determinant;
    point->x = q1.x + *t * (q2.x - q1.x);
    point->y = q1.y + *t * (q2.y - q1.y);
    return 1;
}

double pointRelativeToPlane(VN_Dvector normal, double offset, VN_DblPnt point)
{
    return dot(normal, point) + offset;
}

// Returns the unit vector, but doesn't change a very short one, which is only rounding.
static VN_Dvector direction(VN_Dvector v)
{
    const double size = length(v);
    return float(size) > 0.0001f ? v * (1.0 / size) : v;
}

int vn_nurbsCurveOrientPointInCurve(const VN_DblPnt *polygon, int count, VN_DblPnt point, VN_DblPnt towards,
                                    VN_Dvector view)
{
    const VN_Dvector along = direction(towards - point);
    VN_Dvector aside = cross(view, along);
    if (dot(aside, aside) < SAME)
        return 0;
    aside = direction(aside);

    // The signed distances of a corner along the half-line and beside it
    const auto ahead = [&](int i) { return pointRelativeToPlane(along, -dot(along, point), polygon[i]); };
    const auto side = [&](int i) {
        const double distance = pointRelativeToPlane(aside, -dot(aside, point), polygon[i]);
        return std::fabs(distance) < SAME ? 0.0 : distance;
    };

    // A corner exactly on the line counts as on the side from which the polygon comes. So a polygon that only touches
    // the line there doesn't cross it. For the first corner, this is the side of the last corner that isn't on the
    // line.
    double before = 0.0;
    for (int i = count - 1; i >= 0 && before == 0.0; --i)
        before = side(i);

    int inside = 0;
    for (int i = 0, last = count - 1; i < count; last = i++) {
        const double here = side(i);
        if (here == 0.0)
            continue;
        if (here * before < 0.0) {
            const double from = side(last), fraction = from / (from - here);
            if (ahead(last) + fraction * (ahead(i) - ahead(last)) > 0.0)
                inside ^= 1;
        }
        before = here;
    }
    return inside;
}
