#include "core/geometry/interpolation.h"

#include "core/geometry/nurbs.h"
#include "core/system/check.h"

double vn_Interpolation::span(int i) const
{
    const int count = int(spans.size());
    if (closed)
        return spans[(i + count) % count];
    return i >= 0 && i < count ? spans[i] : 0.0;
}

int vn_Interpolation::nbPoints() const
{
    return int(spans.size()) + (closed ? 0 : 1);
}

int vn_Interpolation::nbControls() const
{
    return nbPoints() + (closed ? 0 : 2);
}

vn_Interpolation::vn_Interpolation(std::vector<double> spansToNext, bool isClosed)
    : spans(std::move(spansToNext)), closed(isClosed)
{
    VN_CHECK(spans.size() >= (closed ? 3 : 1));

    // Where two spans of the cubic curve meet, the curve's point is a weighted sum of three control points:
    //     before[i] control[i - 1] + pivot[i] control[i] + after[i] control[i + 1] = point[i]
    // The ends of an open curve are given.
    const int count = nbPoints();
    before.assign(count, 0.0);
    pivot.assign(count, 1.0);
    after.assign(count, 0.0);
    for (int i = closed ? 0 : 1; i < (closed ? count : count - 1); ++i) {
        const double spanBefore = span(i - 1), spanAfter = span(i);
        before[i] = spanAfter * spanAfter / (span(i - 2) + spanBefore + spanAfter) / (spanBefore + spanAfter);
        after[i] =
            spanBefore * spanBefore / (spanBefore + spanAfter + span(i + 1)) / (spanBefore + spanAfter);
        pivot[i] = 1.0 - before[i] - after[i];
    }

    const int rows = closed ? count - 1 : count;
    if (closed) {
        share.assign(rows, 0.0);
        share[0] = before[0];
        share[rows - 1] = after[rows - 1];
        before[0] = after[rows - 1] = 0.0;
    }
    for (int i = 0; i < rows; ++i) {
        if (i > 0)
            pivot[i] -= before[i] * after[i - 1];
        after[i] /= pivot[i];
    }
    if (closed) {
        eliminate(share);
        pivot[rows] -= after[rows] * share[0] + before[rows] * share[rows - 1];
    }
}

// Solves the rows of `pivot`, without the last one of a closed curve
void vn_Interpolation::eliminate(std::vector<double> &values) const
{
    const int rows = closed ? nbPoints() - 1 : nbPoints();
    values[0] /= pivot[0];
    for (int i = 1; i < rows; ++i)
        values[i] = (values[i] - before[i] * values[i - 1]) / pivot[i];
    for (int i = rows - 2; i >= 0; --i)
        values[i] -= after[i] * values[i + 1];
}

// Returns the control point next to the end `a`, for a curve that starts with the tangent of the parabola through a, b
// and c. With t = spanAb / (spanAb + spanBc) and s = 1 - t, the parabola passes b at
//     b = s s a + 2 s t middle + t t c
// Its piece from a to b has the control points a, s a + t middle and b. Raised to a cubic, the second control point is
// a third of a plus two thirds of s a + t middle
static double besselTangent(double a, double b, double c, double spanAb, double spanBc)
{
    const double s = spanBc / (spanAb + spanBc), t = 1.0 - s;
    const double middle = (b - s * s * a - t * t * c) / (2.0 * s * t);
    return a / 3.0 + (s * a + t * middle) * 2.0 / 3.0;
}

void vn_Interpolation::solve(const VN_NurbsPoint *given, VN_NurbsPoint *controls, const VN_NurbsPoint *second,
                             const VN_NurbsPoint *secondLast) const
{
    const int count = nbPoints(), last = count - 1;
    std::vector<double> values(count);
    for (double VN_NurbsPoint::*axis :
         {&VN_NurbsPoint::x, &VN_NurbsPoint::y, &VN_NurbsPoint::z, &VN_NurbsPoint::w}) {
        const auto coordinate = [&](int i) { return given[i].*axis; };
        for (int i = 0; i < count; ++i)
            values[i] = coordinate(i);

        if (closed) {
            eliminate(values);
            values[last] =
                (values[last] - after[last] * values[0] - before[last] * values[last - 1]) / pivot[last];
            for (int i = 0; i < last; ++i)
                values[i] -= share[i] * values[last];
        } else {
            // Two points give a straight line.
            const bool isStraight = count == 2;
            values[0] = second ? second->*axis
                        : isStraight
                            ? coordinate(0) + (coordinate(1) - coordinate(0)) / 3.0
                            : besselTangent(coordinate(0), coordinate(1), coordinate(2), spans[0], spans[1]);
            values[last] = secondLast ? secondLast->*axis
                           : isStraight
                               ? coordinate(1) + (coordinate(0) - coordinate(1)) / 3.0
                               : besselTangent(coordinate(last), coordinate(last - 1), coordinate(last - 2),
                                               spans[last - 1], spans[last - 2]);
            eliminate(values);
            controls[0].*axis = coordinate(0);
            controls[count + 1].*axis = coordinate(last);
        }
        for (int i = 0; i < count; ++i)
            controls[closed ? i : i + 1].*axis = values[i];
    }
}

__VN_NurbsCrv *VN_besselEndNurbsCrv(__VN_NurbsCrv *data, int givenEnds, VN_Hvector second,
                                    VN_Hvector secondLast)
{
    if (data->dir.noPoints < 2)
        return nullptr;
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve)
        return nullptr;

    const vn_Interpolation through(std::vector<double>(data->dir.noPoints - 1, 1.0), /*closed=*/false);
    curve->points = VN_nurbsPointsAllocate(through.nbControls());
    if (!curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }
    curve->dir.noPoints = through.nbControls();
    curve->uniformity = data->uniformity;

    const VN_NurbsPoint ends[] = {{second.x, second.y, second.z, second.w, 0},
                                  {secondLast.x, secondLast.y, secondLast.z, secondLast.w, 0}};
    through.solve(data->points, curve->points, givenEnds ? &ends[0] : nullptr,
                  givenEnds ? &ends[1] : nullptr);
    return curve;
}
