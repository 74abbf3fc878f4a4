/*
 * Makes NURBS curves and surfaces with repeatable points, and works out reference values for them
 * by a slow but direct way. makeCurve and makeSurface fill each direction from a Layout, store
 * weighted points and then have the knots reparametrized. textbookPoint sums the points by their
 * shares from basis, which reads its knots through textbookKnot. Points stay multiplied by their
 * weights until divided takes these out at the very end.
 */
#include "tests/geometry/sample_nurbs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/system/vector_operators.h"

Layout randomLayout(std::mt19937 &random)
{
    const auto upTo = [&](int most) { return int(random() % unsigned(most + 1)); };
    const int order = 2 + upTo(5), points = order + upTo(6), closed = upTo(1);
    const bool clamped = !closed && upTo(2) > 0;
    Layout layout = {order, points, closed, {}};
    // The first and last knots of the full vector are not stored, so an open direction has points
    // + order - 2. Order 4 with 6 points and clamped ends makes 8 knots: 3 equal ones, 2 inside
    // and 3 equal ones.
    const int count = closed ? points + 1 : points + order - 2;
    double knot = upTo(3);
    for (int i = 0, same = 1; i < count; ++i) {
        layout.knots.push_back(knot);
        const bool inEnd = clamped && (i < order - 2 || i >= points - 1);
        // A knot comes at most order - 1 times, and multiple knots keep away from both ends.
        // `same` counts how often the current value has occurred.
        const bool repeat = !clamped && i >= order && i + order < count && same < order - 1 && upTo(3) == 0;
        same = repeat ? same + 1 : 1;
        if (!inEnd && !repeat)
            knot += 0.25 + upTo(8) / 8.0;
    }
    return layout;
}

static void setLayout(VN_NurbsDir &dir, const Layout &layout)
{
    dir.order = layout.order;
    dir.noPoints = layout.points;
    dir.closed = int16_t(layout.closed);
    dir.noKnots = int(layout.knots.size());
    dir.knots = vn_knotsAllocate(dir.noKnots);
    std::copy(layout.knots.begin(), layout.knots.end(), dir.knots);
}

static void place(VN_NurbsPoint &point, double x, double y, double z, double w)
{
    // Coordinates are stored multiplied by the weight: (1, 2, 3) with weight 2 becomes (2, 4, 6)
    // and 2.
    point = {x * w, y * w, z * w, w, 0};
}

static double weight(int i, bool rational)
{
    return rational ? 1.5 + 0.5 * std::sin(1.7 * i) : 1.0;
}

CurvePtr makeCurve(const Layout &layout, bool rational)
{
    CurvePtr curve(VN_nurbsCrvAllocate());
    setLayout(curve->dir, layout);
    curve->points = VN_nurbsPointsAllocate(layout.points);
    for (int i = 0; i < layout.points; ++i)
        place(curve->points[i], i, 3 * std::sin(1.3 * i), std::cos(2.1 * i), weight(i, rational));
    VN_knotsCrvReparametrization(curve.get());
    return curve;
}

SurfacePtr makeSurface(const Layout &u, const Layout &v, bool rational)
{
    SurfacePtr srf(VN_nurbsSrfAllocate());
    setLayout(srf->uDir, u);
    setLayout(srf->vDir, v);
    srf->noPoints = u.points * v.points;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    for (int i = 0; i < srf->noPoints; ++i) {
        // u runs fastest: point i is row * u.points + column. textbookValue relies on this order.
        const int column = i % u.points, row = i / u.points;
        place(srf->points[i], column + 0.2 * std::sin(row), row + 0.3 * std::cos(column), std::sin(i * 0.7),
              weight(i, rational));
    }
    VN_knotsSrfReparametrization(srf.get());
    return srf;
}

SurfacePtr makeSquare()
{
    SurfacePtr srf = makeSurface({2, 2, 0, {}}, {2, 2, 0, {}});
    // These corners replace the wavy points, in the order (0, 0), (1, 0), (0, 1), (1, 1).
    for (int i = 0; i < 4; ++i)
        place(srf->points[i], i % 2, i / 2, 0, 1);
    return srf;
}

// A knot of the full knot vector. It has the number of the stored knot; -1 is the knot before the first stored one.
static double textbookKnot(const VN_NurbsDir &dir, int i)
{
    // An open direction repeats its outermost stored knots beyond the ends. A closed one goes
    // round: with the knots 0, 1, 3, 4 the period is 4, and knot -1 is 3 - 4 = -1. It needs at
    // least two knots, or the loops below would not advance.
    const int spans = dir.noKnots - 1;
    if (!dir.closed)
        return dir.knots[std::clamp(i, 0, spans)];
    const double period = dir.knots[spans] - dir.knots[0];
    int turns = 0;
    for (; i < 0; i += spans)
        --turns;
    for (; i >= spans; i -= spans)
        ++turns;
    return dir.knots[i] + turns * period;
}

static double basis(const VN_NurbsDir &dir, int knot, int order, double u)
{
    const double a = textbookKnot(dir, knot), b = textbookKnot(dir, knot + 1);
    if (order == 1)
        return u >= a && u < b;

    // Multiple knots make spans of length 0. Their terms count as 0, which also avoids a division
    // by 0.
    const double left = textbookKnot(dir, knot + order - 1) - a, right = textbookKnot(dir, knot + order) - b;
    return (left > 0 ? (u - a) / left * basis(dir, knot, order - 1, u) : 0) +
           (right > 0 ? (textbookKnot(dir, knot + order) - u) / right * basis(dir, knot + 1, order - 1, u)
                      : 0);
}

VN_NurbsPoint textbookPoint(const VN_NurbsDir &dir, const std::vector<VN_NurbsPoint> &points, double u)
{
    // The spans of order 1 are half-open, so at the very end no basis function would have a share
    // and the sum would be 0.
    u = std::min(u, std::nextafter(dir.end, dir.start)); // the definition excludes the end
    const int n = dir.noPoints;
    VN_NurbsPoint sum = {};
    // A closed direction also takes points from the turns before and after: with 4 points, i = -1
    // stands for point (-1 + 8) % 4 = 3. Indices too far from u just get a share of 0.
    for (int i = dir.closed ? -dir.order : 0; i < (dir.closed ? n + dir.order : n); ++i) {
        const double share = basis(dir, i - 1, dir.order, u);
        const VN_NurbsPoint &point = points[(i + 2 * n) % n];
        sum.x += share * point.x;
        sum.y += share * point.y;
        sum.z += share * point.z;
        sum.w += share * point.w;
    }
    return sum;
}

static VN_Dvector divided(const VN_NurbsPoint &point)
{
    return {point.x / point.w, point.y / point.w, point.z / point.w};
}

VN_Dvector textbookValue(const __VN_NurbsCrv &curve, double u)
{
    return divided(textbookPoint(curve.dir, {curve.points, curve.points + curve.dir.noPoints}, u));
}

VN_Dvector textbookValue(const VN_NurbsSrf &srf, double u, double v)
{
    std::vector<VN_NurbsPoint> column;
    // Each row is reduced to one point along u, and these points form the column for v. They keep
    // their weights, because dividing each row first would give another surface.
    for (int row = 0; row < srf.vDir.noPoints; ++row) {
        const VN_NurbsPoint *points = srf.points + row * srf.uDir.noPoints;
        column.push_back(textbookPoint(srf.uDir, {points, points + srf.uDir.noPoints}, u));
    }
    return divided(textbookPoint(srf.vDir, column, v));
}

std::vector<double> knotsOf(const VN_NurbsDir &dir)
{
    return {dir.knots, dir.knots + dir.noKnots};
}

std::vector<double> along(const VN_NurbsDir &dir, int count)
{
    std::vector<double> params;
    // The last parameter is dir.end itself, which the division could miss by rounding. With a
    // count of 0 it is the only one.
    for (int i = 0; i <= count; ++i)
        params.push_back(i < count ? dir.start + (dir.end - dir.start) * i / count : dir.end);
    return params;
}

void expectNear(VN_Dvector a, VN_Dvector b, double tolerance)
{
    EXPECT_LE(length(a - b), tolerance)
        << a.x << " " << a.y << " " << a.z << " is not " << b.x << " " << b.y << " " << b.z;
}
