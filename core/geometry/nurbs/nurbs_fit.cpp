#include "core/geometry/fitting.h"

#include <algorithm>
#include <memory>
#include <span>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_refine.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/progress.h"
#include "core/system/vector_operators.h"

// Fits NURBS curves to long rows of points by least squares, and inserts a knot wherever a point is still too far from
// the curve. The row is split at its corners, and each part is fitted separately. Parameters are lengths along the row.

float vn_nurbsErrorTolerance = 0.01f;
int32_t vn_nurbsAngleDiscontinuity = 60;

double VN_nurbsCrvErrorToleranceGet()
{
    return vn_nurbsErrorTolerance;
}

int VN_nurbsCrvAngleDiscontinuityGet()
{
    return vn_nurbsAngleDiscontinuity;
}

namespace
{
struct CurveDisposer {
    void operator()(__VN_NurbsCrv *curve) const { VN_nurbsCrvDispose(&curve); }
};
using CurvePtr = std::unique_ptr<__VN_NurbsCrv, CurveDisposer>;

// A row of points to be fitted. A closed row returns from its last point to the first
struct Row {
    std::span<const VN_Dvector> points;
    std::span<const double> params; // by point; a closed row has one more: the whole length
    bool closed;
    bool steady; // rounding doesn't choose between places for a knot that are equally good

    int count() const { return int(points.size()); }

    // The place at u on the polyline through the points
    VN_Dvector at(double u) const
    {
        const double start = params.front(), range = params.back() - start;
        if (closed)
            u -= std::floor((u - start) / range) * range;
        const auto next = std::upper_bound(params.begin() + 1, params.end() - 1, u);
        const int i = int(next - params.begin());
        const double fraction = (u - params[i - 1]) / (params[i] - params[i - 1]);
        return (1.0 - fraction) * points[i - 1] + fraction * points[i % count()];
    }
};

// A symmetric band matrix; for a closed curve the band wraps
struct Band {
    int count, width;
    std::vector<double> entries; // row i has the columns i to i + width - 1

    Band(int count, int width) : count(count), width(width), entries(size_t(count) * width) {}

    double &at(int row, int column) { return entries[size_t(row) * width + column]; }

    void multiply(const std::vector<VN_Dvector> &v, std::vector<VN_Dvector> &out) const
    {
        std::fill(out.begin(), out.end(), VN_Dvector{});
        const double *entry = entries.data();
        for (int i = 0; i < count; ++i) {
            out[i] += *entry++ * v[i];
            for (int column = 1; column < width; ++column, ++entry) {
                const int j = i + column < count ? i + column : i + column - count;
                out[i] += *entry * v[j];
                out[j] += *entry * v[i];
            }
        }
    }
};
} // namespace

// Returns a first guess for a control point: the place on the row at the mean of its knots. On a straight row this is
// exact.
static VN_Dvector roughPoint(const Row &row, const VN_NurbsDir &dir, int point)
{
    double sum = 0.0;
    for (int knot = 0; knot < dir.order - 1; ++knot)
        sum += vn_knotAt(dir, point + knot);
    return row.at(sum / (dir.order - 1));
}

// Solves the equations by the conjugate gradient method. `scale` is the inverse of the diagonal; where it is 0, the
// unknown stays 0
static std::vector<VN_Dvector> solve(const Band &band, const std::vector<double> &scale,
                                     std::vector<VN_Dvector> residual)
{
    constexpr int MOST_ROUNDS = 200;
    constexpr double ENOUGH = 1e-12;
    std::vector<VN_Dvector> result(residual.size()), direction(residual.size()), image(residual.size());
    double size = 0.0, least = 0.0;
    for (int round = 0; round < MOST_ROUNDS; ++round) {
        double squaredRest = 0.0;
        for (size_t i = 0; i < residual.size(); ++i)
            squaredRest += scale[i] * dot(residual[i], residual[i]);
        if (round == 0)
            least = squaredRest * ENOUGH;
        if (!(squaredRest > least))
            break;

        const double kept = round > 0 ? squaredRest / size : 0.0;
        size = squaredRest;
        for (size_t i = 0; i < residual.size(); ++i)
            direction[i] = scale[i] * residual[i] + kept * direction[i];
        band.multiply(direction, image);

        double energy = 0.0;
        for (size_t i = 0; i < residual.size(); ++i)
            energy += dot(direction[i], image[i]);
        if (!(energy > 0.0))
            break;
        for (size_t i = 0; i < residual.size(); ++i) {
            result[i] += size / energy * direction[i];
            residual[i] -= size / energy * image[i];
        }
    }
    return result;
}

// --- fitting one part

namespace
{
// A curve that is being fitted to a row
class Fit
{
  public:
    Fit(__VN_NurbsCrv &curve, const Row &row) : curve(curve), dir(curve.dir), row(row) {}

    // Moves the control points to the least-squares solution for the present knots. The ends of an open curve stay.
    // `damping` is a weight that pulls control points towards the row. Without it, points that hardly influence any
    // sample would run away
    void approach(double damping)
    {
        computeWeights();
        const int count = dir.noPoints, order = dir.order;
        Band band(count, order);
        std::vector<VN_Dvector> pull(count);
        for (int i = 0; i < row.count(); ++i) {
            const VN_Dvector offset = offsetTo(i);
            const double *shares = &weights[size_t(i) * order];
            for (int a = 0; a < order; ++a) {
                const int point = vn_wrapped(spans[i].first + a, count);
                pull[point] += shares[a] * offset;
                for (int b = a; b < order; ++b)
                    band.at(point, b - a) += shares[a] * shares[b];
            }
        }

        std::vector<double> scale(count);
        for (int i = 0; i < count; ++i) {
            const VN_NurbsPoint &now = curve.points[i];
            pull[i] += damping * (roughPoint(row, dir, i) - VN_Dvector{now.x, now.y, now.z});
            band.at(i, /*column=*/0) += damping;
            scale[i] = 1.0 / band.at(i, /*column=*/0);
        }
        if (!row.closed)
            scale.front() = scale.back() = 0.0;

        const std::vector<VN_Dvector> steps = solve(band, scale, std::move(pull));
        for (int i = 0; i < count; ++i) {
            curve.points[i].x += steps[i].x;
            curve.points[i].y += steps[i].y;
            curve.points[i].z += steps[i].z;
        }
    }

    // Call it after approach(). Returns whether all points are within the tolerance, and records the spans where they
    // aren't
    bool isNear(double tolerance)
    {
        bool near = true;
        isPoor.assign(dir.noKnots, false);
        for (int i = 0; i < row.count(); ++i) {
            const VN_Dvector offset = offsetTo(i);
            if (dot(offset, offset) <= tolerance * tolerance)
                continue;
            near = false;
            const int span = spans[i].span;
            isPoor[span] = true;
            if (row.params[i] - dir.knots[span] < NURBS_SAME)
                isPoor[span > vn_firstKnot(dir) ? span - 1 : vn_lastKnot(dir) - 1] = true;
        }
        return near;
    }

    // Inserts a knot near the middle of each recorded span. If there is no room in any of them, it tries their
    // neighbours. Returns false if there is no room either
    bool refine()
    {
        for (int reach = 0; reach < dir.order; ++reach) {
            const std::vector<double> knots = finerKnots();
            if (int(knots.size()) > dir.noKnots)
                return vn_nurbsCrvChangeKnotsSeq(&curve, int(knots.size()), knots.data());

            const std::vector<bool> before = isPoor;
            for (int i = 0; i < dir.noKnots; ++i)
                isPoor[i] =
                    before[i] || before[std::max(i - 1, 0)] || before[std::min(i + 1, dir.noKnots - 1)];
        }
        return false;
    }

  private:
    struct KnotSpan {
        int span, first; // first: the first control point that acts on the span
    };

    __VN_NurbsCrv &curve;
    const VN_NurbsDir &dir;
    const Row &row;
    std::vector<KnotSpan> spans;  // by point of the row
    std::vector<double> weights;  // by point of the row: the weights of its `order` control points
    std::vector<bool> isPoor;     // by span: a point is too far from the curve

    // A curve through points oscillates least if its knots lie at the points, or between them for an even degree.
    double knotAfter(int i) const
    {
        const bool isBetween = dir.order % 2 == 1 && i + 1 < int(row.params.size());
        return isBetween ? (row.params[i] + row.params[i + 1]) / 2.0 : row.params[i];
    }

    std::vector<double> finerKnots() const
    {
        const double margin = row.steady ? 1e-4 : 0; // a part of the span
        std::vector<double> knots(dir.knots, dir.knots + dir.noKnots);
        for (int i = 0; i < row.count();) {
            const int span = spans[i].span;
            const double start = dir.knots[span], end = dir.knots[span + 1], middle = (start + end) / 2.0;
            double best = start;
            for (; i < row.count() && spans[i].span == span; ++i)
                if (std::fabs(knotAfter(i) - middle) < std::fabs(best - middle) - margin * (end - start))
                    best = knotAfter(i);
            if (isPoor[span] && best - start > NURBS_SAME && end - best > NURBS_SAME)
                knots.push_back(best);
        }
        std::inplace_merge(knots.begin(), knots.begin() + dir.noKnots, knots.end());
        return knots;
    }

    void computeWeights()
    {
        spans.resize(row.count());
        weights.resize(size_t(row.count()) * dir.order);
        for (int i = 0; i < row.count(); ++i) {
            const vn_NurbsSpan span(dir, row.params[i]);
            span.weights(/*derivative=*/0, &weights[size_t(i) * dir.order]);
            spans[i] = {span.span, span.first};
        }
    }

    // Returns the vector from the curve to a point of the row
    VN_Dvector offsetTo(int i) const
    {
        const VN_NurbsPoint position = vn_nurbsMix(curve.points, /*stride=*/1, dir.noPoints, spans[i].first,
                                                   &weights[size_t(i) * dir.order], dir.order);
        return row.points[i] - VN_Dvector{position.x, position.y, position.z};
    }
};
} // namespace

// Returns a curve with these knots and all points at 0
static CurvePtr curveOn(const std::vector<double> &knots, int order, bool closed)
{
    CurvePtr curve(VN_nurbsCrvAllocate());
    if (!curve)
        return nullptr;

    VN_NurbsDir &dir = curve->dir;
    dir.order = order;
    dir.closed = closed;
    dir.knots = vn_knotsAllocate(int(knots.size()));
    const int count = int(knots.size()) - (closed ? 1 : order - 2);
    curve->points = VN_nurbsPointsAllocate(count);
    if (!curve->points || !dir.knots)
        return nullptr;

    dir.noPoints = count;
    dir.noKnots = int(knots.size());
    std::copy(knots.begin(), knots.end(), dir.knots);
    vn_nurbsDirSetRange(&dir);
    curve->uniformity = VN_KNOTS_NON_UNIFORM;
    return curve;
}

static std::vector<double> singleSpan(const Row &row, int order)
{
    std::vector<double> knots(order - 1, row.params.front());
    knots.insert(knots.end(), order - 1, row.params.back());
    return knots;
}

static bool elevate(__VN_NurbsCrv *curve, const Row &row)
{
    VN_NurbsDir to = curve->dir;
    ++to.order;
    ++to.noPoints;
    const std::vector<double> knots = singleSpan(row, to.order);
    to.noKnots = int(knots.size());
    to.knots = vn_knotsAllocate(to.noKnots);
    if (!to.knots)
        return false;
    std::copy(knots.begin(), knots.end(), to.knots);
    return vn_nurbsCrvRewrite(curve, to);
}

static CurvePtr fitRow(const Row &row, int order, std::vector<double> knots, double tolerance)
{
    // So few points can be met by a single polynomial.
    const bool hasFewPoints = !row.closed && row.count() <= order;
    const int fittedOrder = hasFewPoints ? row.count() : order;
    if (!row.closed)
        knots = singleSpan(row, fittedOrder);
    CurvePtr curve = curveOn(knots, fittedOrder, row.closed);
    if (!curve)
        return nullptr;
    for (int i = 0; i < curve->dir.noPoints; ++i) {
        const VN_Dvector position = roughPoint(row, curve->dir, i);
        curve->points[i] = {position.x, position.y, position.z, 1.0, 0};
    }

    // If no further knot can be inserted, `damping` is what keeps the curve away from the points, so it is reduced. Few
    // points are fitted without it.
    Fit fit(*curve, row);
    double damping = hasFewPoints ? 0 : 1e-3;
    for (fit.approach(damping); !fit.isNear(tolerance) && damping > 1e-12; fit.approach(damping))
        if (hasFewPoints || !fit.refine())
            damping *= 0.01;

    while (curve->dir.order < order)
        if (!elevate(curve.get(), row))
            return nullptr;
    return curve;
}

// --- the whole curve

// Returns the Cartesian positions, without repeated points
static std::vector<VN_Dvector> pointsOf(const __VN_NurbsCrv &curve)
{
    const auto coincide = [](VN_Dvector a, VN_Dvector b) { return !(length(a - b) > NURBS_SAME); };
    std::vector<VN_Dvector> points;
    for (int i = 0; i < curve.dir.noPoints; ++i)
        if (const VN_Dvector point = vn_cartesian(curve.points[i]);
            points.empty() || !coincide(point, points.back()))
            points.push_back(point);
    if (points.empty())
        return points;

    const VN_Dvector end = curve.dir.closed ? points[0] : vn_cartesian(curve.points[curve.dir.noPoints - 1]);
    while (points.size() > 1 && coincide(points.back(), end))
        points.pop_back();
    if (!curve.dir.closed && !coincide(points.back(), end))
        points.push_back(end);
    return points;
}

// Returns the points at which the row turns by more than `degrees`, and the ends of an open row
static std::vector<int> findCorners(const std::vector<VN_Dvector> &points, bool closed, double degrees)
{
    constexpr double ROUNDING = 1e-9; // a turn by exactly this angle isn't a corner
    const double limit = std::cos(degrees * M_PI / 180.0) - ROUNDING;
    const int count = int(points.size());
    std::vector<int> corners;
    for (int i = 0; i < count; ++i) {
        const VN_Dvector in = points[i] - points[(i + count - 1) % count];
        const VN_Dvector out = points[(i + 1) % count] - points[i];
        const bool isEnd = !closed && (i == 0 || i == count - 1);
        if (isEnd || dot(in, out) < limit * length(in) * length(out))
            corners.push_back(i);
    }
    return corners;
}

// Returns the outermost points along the longest axis of the row and perpendicular to it, in the order of the row
static std::vector<int> findExtremes(const std::vector<VN_Dvector> &points)
{
    VN_Dvector centre = {};
    for (const VN_Dvector &point : points)
        centre += point * (1.0 / double(points.size()));

    std::vector<int> extremes;
    VN_Dvector axis = {};
    for (int across = 0; across < 2; ++across) {
        VN_Dvector farthest = {};
        for (const VN_Dvector &point : points) {
            const VN_Dvector offset = point - centre, aside = offset - dot(offset, axis) * axis;
            if (dot(aside, aside) > dot(farthest, farthest))
                farthest = aside;
        }
        if (!(length(farthest) > NURBS_SAME))
            break;
        axis = farthest * (1.0 / length(farthest));

        int lowest = 0, highest = 0;
        for (int i = 1; i < int(points.size()); ++i) {
            if (dot(points[i] - points[lowest], axis) < -NURBS_SAME)
                lowest = i;
            if (dot(points[i] - points[highest], axis) > NURBS_SAME)
                highest = i;
        }
        extremes.insert(extremes.end(), {lowest, highest});
    }
    std::sort(extremes.begin(), extremes.end());
    extremes.erase(std::unique(extremes.begin(), extremes.end()), extremes.end());
    return extremes;
}

// Between two parts, the knot occurs as often as the degree, so that the curve can have a corner there.
static CurvePtr joinParts(const std::vector<CurvePtr> &parts, bool closed)
{
    const int order = parts[0]->dir.order;
    std::vector<double> knots;
    std::vector<VN_NurbsPoint> points;
    for (const CurvePtr &part : parts) {
        knots.insert(knots.end(), part->dir.knots, part->dir.knots + part->dir.noPoints - 1);
        points.insert(points.end(), part->points, part->points + part->dir.noPoints - 1);
    }
    const __VN_NurbsCrv &last = *parts.back();
    knots.insert(knots.end(), closed ? 1 : order - 1, last.dir.end);
    if (!closed)
        points.push_back(last.points[last.dir.noPoints - 1]);

    CurvePtr curve = curveOn(knots, order, closed);
    if (curve)
        std::copy(points.begin(), points.end(), curve->points);
    return curve;
}

static __VN_NurbsCrv *fitCurve(__VN_NurbsCrv *curve, int order, double tolerance, double angle, bool steady)
{
    if (order == 2 || !curve)
        return curve;
    std::vector<VN_Dvector> points = pointsOf(*curve);
    if (order < 2 || points.size() < 2)
        return nullptr;

    // The start of a closed row is moved to a corner, or to an extreme if there are no corners.
    const bool closed = curve->dir.closed;
    const int count = int(points.size());
    std::vector<int> corners = findCorners(points, closed, angle);
    const bool isSmooth = corners.empty();
    std::vector<int> knotsAt = isSmooth ? findExtremes(points) : std::move(corners);
    if (closed) {
        const int start = knotsAt[0];
        std::rotate(points.begin(), points.begin() + start, points.end());
        for (int &index : knotsAt)
            index -= start;
        knotsAt.push_back(count);
        points.push_back(points[0]);
    }

    std::vector<double> params(points.size());
    for (size_t i = 1; i < points.size(); ++i)
        params[i] = params[i - 1] + length(points[i] - points[i - 1]);

    if (isSmooth) {
        std::vector<double> knots;
        for (const int index : knotsAt)
            knots.push_back(params[index]);
        while (int(knots.size()) <= order) {
            size_t longest = 1;
            for (size_t i = 2; i < knots.size(); ++i)
                if (knots[i] - knots[i - 1] > knots[longest] - knots[longest - 1])
                    longest = i;
            knots.insert(knots.begin() + longest, (knots[longest - 1] + knots[longest]) / 2.0);
        }
        return fitRow({{points.data(), size_t(count)}, params, /*closed=*/true, steady}, order, knots,
                      tolerance)
            .release();
    }

    std::vector<CurvePtr> parts;
    for (size_t i = 1; i < knotsAt.size(); ++i) {
        VN_showActivity();
        const size_t first = knotsAt[i - 1], size = knotsAt[i] - first + 1;
        parts.push_back(fitRow({{&points[first], size}, {&params[first], size}, /*closed=*/false, steady},
                               order, {}, tolerance));
        if (!parts.back())
            return nullptr;
    }

    // In a closed curve, the first and the last point become one. Another knot makes up for it if there are too few
    // points.
    if (__VN_NurbsCrv *only = parts[0].get(); closed && parts.size() == 1 && only->dir.noPoints <= order)
        VN_nurbsCrvKnotInsert(only, (only->dir.start + only->dir.end) / 2.0, /*times=*/1, VN_ANY_EQUAL_KNOTS);
    return joinParts(parts, closed).release();
}

__VN_NurbsCrv *VN_fitNurbsCurve(__VN_NurbsCrv *curve, int order, double tolerance, double angle)
{
    return fitCurve(curve, order, tolerance, angle, /*steady=*/false);
}

__VN_NurbsCrv *vn_fitNurbsCurveSteadily(__VN_NurbsCrv *curve, int order, double tolerance, double angle)
{
    return fitCurve(curve, order, tolerance, angle, /*steady=*/true);
}
