/*
 * Evaluates curves and surfaces given by weighted control points and knots: positions,
 * derivatives, unit normals, and curves of constant u or v taken out of a surface. A vn_NurbsSpan
 * finds the knot interval of a parameter once; its weights then mix the control points from
 * `first` on. Mixing stays in homogeneous coordinates, and the division by w comes last, because
 * derivatives of a rational shape need those of w too. Surfaces apply the same scheme in u and in
 * v, and extracted curves apply it in one direction and keep the control structure of the other.
 */
#include "core/geometry/nurbs/nurbs_span.h"

#include <algorithm>

#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// --- de Boor's scheme

vn_NurbsSpan::vn_NurbsSpan(const VN_NurbsDir &dir, double u)
    : span(vn_nurbsInterv(&dir, u, !dir.closed)), first(span - dir.order + 2), order(dir.order),
      left(order - 1), right(order - 1)
{
    // Both arrays count outwards from the interval that holds u. With order 4 and knots 0 0 0 1 1
    // 1, span is 2 and first is 0; at u = 0.25, left is 0.25 three times and right is 0.75 three
    // times. The sum of a left and a right entry is therefore a distance between two knots,
    // whatever u is.
    for (int i = 0; i < order - 1; ++i) {
        left[i] = u - vn_knotAt(dir, span - i);
        right[i] = vn_knotAt(dir, span + 1 + i) - u;
    }
}

// The first `derivative` levels of the scheme take differences, the others interpolate. The loop runs backwards from
// the result, and divides the weight of each entry between the two entries from which it is computed.
int vn_NurbsSpan::weights(int derivative, double *weights) const
{
    std::fill_n(weights, order, 0.0);
    // A piece of order n has degree n - 1, so its derivatives from the n-th on vanish, and the
    // cleared weights are already the answer.
    if (derivative >= order)
        return 0;

    weights[0] = 1.0;
    int flagged = 0;
    for (int level = order - 2; level >= 0; --level) {
        const int entries = order - 1 - level;
        // Follows a single control point through the interpolating levels, moving on where an
        // entry takes nothing from its first source. The callers copy the flags of that point,
        // since flags can't be blended like coordinates.
        if (level >= derivative && share(level, flagged) == 0.0)
            ++flagged;

        // Descending order matters: entry i + 1 must have passed on its old weight before it
        // receives a part of entry i. For the second derivative with order 3 and knots 0 0 1 1,
        // the weights grow from 1 to -1, 1 and then to 2, -4, 2.
        for (int i = entries - 1; i >= 0; --i) {
            const double weight = weights[i];
            if (level < derivative) {
                const double length = left[entries - 1 - i] + right[i];
                // Coinciding knots give a length of 0. Their difference then contributes nothing
                // instead of dividing by 0.
                const double slope = length > 0.0 ? entries / length : 0.0;
                weights[i + 1] += weight * slope;
                weights[i] = -weight * slope;
            } else {
                const double kept = share(level, i);
                weights[i + 1] += weight * (1.0 - kept);
                weights[i] = weight * kept;
            }
        }
    }
    return flagged;
}

// --- curves

static VN_NurbsPoint homogeneous(const __VN_NurbsCrv &curve, const vn_NurbsSpan &span, int derivative)
{
    vn_SmallBuffer<double> weights(span.order);
    const int flagged = span.weights(derivative, weights);
    const int count = curve.dir.noPoints;
    VN_NurbsPoint point = vn_nurbsMix(curve.points, /*stride=*/1, count, span.first, weights, span.order);
    point.flags = curve.points[vn_wrapped(span.first + flagged, count)].flags;
    return point;
}

static bool isUsable(const __VN_NurbsCrv *curve)
{
    return curve && curve->points && vn_nurbsDirFilled(curve->dir);
}

VN_NurbsPoint VN_nurbsCrvValue4D(const __VN_NurbsCrv *curve, double u)
{
    // The weight of 1 makes this a valid homogeneous origin, so that a later division by w does no
    // harm.
    if (!isUsable(curve))
        return {0, 0, 0, 1, 0};
    return homogeneous(*curve, vn_NurbsSpan(curve->dir, u), /*derivative=*/0);
}

// The stored points describe A = w R, where R is the curve. So A' = w' R + w R', and likewise for higher derivatives.
VN_Dvector VN_nurbsCrvValue(const __VN_NurbsCrv *curve, double u, int derivative)
{
    if (!isUsable(curve) || derivative < 0)
        return {};

    const vn_NurbsSpan span(curve->dir, u);
    const VN_NurbsPoint point = homogeneous(*curve, span, /*derivative=*/0);
    // A weight close to 0 would blow up the result, so the derivatives are then left undivided.
    const double factor = std::fabs(point.w) > 1e-6 ? 1.0 / point.w : 1.0;

    // w[0] is not filled in, as i - j below is at least 1.
    vn_SmallBuffer<double> w(derivative + 1);
    vn_SmallBuffer<VN_Dvector> projected(derivative + 1);
    projected[0] = vn_cartesian(point);
    // Solves the product rule for the highest derivative of R, which needs the lower ones first.
    // For i = 2 this is R'' = (A'' - w'' R - 2 w' R') / w. Even where A and w have no more
    // derivatives of their own, a rational curve can still have some, so the loop doesn't stop at
    // the order.
    for (int i = 1; i <= derivative; ++i) {
        const VN_NurbsPoint a = homogeneous(*curve, span, i);
        w[i] = a.w;
        VN_Dvector rest = {a.x, a.y, a.z};
        for (int j = 0; j < i; ++j)
            rest = rest - vn_binom(i, j) * w[i - j] * projected[j];
        projected[i] = rest * factor;
    }
    return projected[derivative];
}

// Expects k from 0 to n. The division leaves no remainder, because the product after step i is
// itself the binomial of n and i + 1: for 5 over 2, it runs 1, 5, 10.
int vn_binom(int n, int k)
{
    int64_t result = 1;
    for (int i = 0; i < std::min(k, n - k); ++i)
        result = result * (n - i) / (i + 1);
    return int(result);
}

// With a mode other than 0, count and points are left untouched, so the caller has to initialize
// them. Otherwise the caller owns the array and must free it.
void VN_nurbsCrvSamples(const __VN_NurbsCrv *curve, int mode, double step, int *count, VN_DblPnt **points)
{
    if (mode != 0)
        return;

    const double steps = std::floor((curve->dir.end - curve->dir.start) / step);
    // Checked as a floating-point number, before the conversion to int could overflow. A step of
    // 0, a reversed range or a NaN gives no samples. A range of 1 with step 0.25 gives 4 steps and
    // so 5 samples.
    const bool isCountable = step > 0.0 && steps >= 0.0 && steps < INT32_MAX / 16;
    *count = isCountable ? int(steps) + 1 : 0;
    *points = static_cast<VN_DblPnt *>(VN_calloc(*count, sizeof(VN_DblPnt)));
    if (!*points)
        *count = 0;

    double u = curve->dir.start;
    // Repeated addition gathers rounding errors, so the last parameter may slip past the end and
    // is held back there.
    for (int i = 0; i < *count; ++i, u += step)
        (*points)[i] = VN_nurbsCrvValue(curve, std::min(u, curve->dir.end));
}

// --- surfaces

static bool isUsable(const VN_NurbsSrf *srf)
{
    return srf && srf->points && vn_nurbsDirFilled(srf->uDir) && vn_nurbsDirFilled(srf->vDir);
}

// Mixes along u within each row that matters, then blends these row points along v. With order 4
// in both directions, 16 control points take part. The result is still homogeneous, also for
// derivatives.
static VN_NurbsPoint homogeneous(const VN_NurbsSrf &srf, const vn_NurbsSpan &u, int uDerivative,
                                 const vn_NurbsSpan &v, int vDerivative)
{
    vn_SmallBuffer<double> uWeights(u.order), vWeights(v.order);
    const int uFlagged = u.weights(uDerivative, uWeights);
    const int vFlagged = v.weights(vDerivative, vWeights);
    const int64_t columns = srf.uDir.noPoints;
    const int rows = srf.vDir.noPoints;

    VN_NurbsPoint sum = {};
    for (int j = 0; j < v.order; ++j) {
        // Points with the same v index lie next to each other, so a row starts at a multiple of
        // the u count. That count is 64 bits wide to keep the product from overflowing.
        const VN_NurbsPoint *row = srf.points + vn_wrapped(v.first + j, rows) * columns;
        const VN_NurbsPoint rowPoint =
            vn_nurbsMix(row, /*stride=*/1, int(columns), u.first, uWeights, u.order);
        sum.x += vWeights[j] * rowPoint.x;
        sum.y += vWeights[j] * rowPoint.y;
        sum.z += vWeights[j] * rowPoint.z;
        sum.w += vWeights[j] * rowPoint.w;
    }
    sum.flags = srf.points[vn_wrapped(v.first + vFlagged, rows) * columns +
                           vn_wrapped(u.first + uFlagged, int(columns))]
                    .flags;
    return sum;
}

VN_NurbsPoint VN_nurbsSrfValue4D(const VN_NurbsSrf *srf, double u, double v)
{
    if (!isUsable(srf))
        return {0, 0, 0, 1, 0};
    return homogeneous(*srf, vn_NurbsSpan(srf->uDir, u), /*uDerivative=*/0, vn_NurbsSpan(srf->vDir, v),
                       /*vDerivative=*/0);
}

VN_Dvector VN_nurbsSrfValue(const VN_NurbsSrf *srf, double u, double v)
{
    return vn_cartesian(VN_nurbsSrfValue4D(srf, u, v));
}

// Measures how large the coordinates are, as a scale for deciding when a derivative counts as 0.
// Without points it is 0.
double vn_nurbsReach(const VN_NurbsPoint *points, int64_t count)
{
    double reach = 0.0;
    for (int64_t i = 0; i < count; ++i) {
        const VN_Dvector position = vn_cartesian(points[i]);
        reach = std::max({reach, std::fabs(position.x), std::fabs(position.y), std::fabs(position.z)});
    }
    return reach;
}

// A hundredth of the range below 1, then a constant 0.01 up to a range of 100, and a
// ten-thousandth beyond: ranges of 0.5, 10 and 1000 give 0.005, 0.01 and 0.1.
double vn_nurbsSmallStep(const VN_NurbsDir &dir)
{
    const double range = dir.end - dir.start;
    return range < 1.0 ? 0.01 * range : std::max(0.01, 1e-4 * range);
}

// Tries neighbouring places, with two steps in v for each step in u, until a derivative isn't 0, or a hundred tries
// have failed.
static VN_Dvector nearbyDerivative(const VN_NurbsSrf &srf, bool inU, const vn_NurbsParameters &place,
                                   VN_Dvector here)
{
    const double least = inU ? place.uLeast : place.vLeast;
    // The first places tried, in steps of u and v, are (0, 1), (0, 2) and (1, 3). Moving in both
    // directions helps where the derivative vanishes along a whole line of constant u or v.
    for (int attempt = 1, uSteps = 0, vSteps = 1; attempt < 100; ++attempt) {
        const bool moveU = attempt % 3 == 0;
        uSteps += moveU;
        const vn_NurbsSpan uSpan(srf.uDir, place.u + uSteps * place.uStep),
            vSpan(srf.vDir, place.v + vSteps * place.vStep);
        vSteps += !moveU;

        // inU doubles as the order of the derivative: true asks for 1 in u and 0 in v, false for
        // the reverse.
        const VN_Dvector derivative =
            vn_projectedDerivative(homogeneous(srf, uSpan, inU, vSpan, !inU),
                                   homogeneous(srf, uSpan, /*uDerivative=*/0, vSpan, /*vDerivative=*/0));
        if (dot(derivative, derivative) > least * least)
            return derivative;
    }
    return here;
}

// Where control points coincide, as at a pole, one derivative vanishes and the cross product would
// have no direction. A derivative from nearby then stands in. du and dv are copies, so the
// tangents that a caller reports stay those of the place itself.
VN_Dvector vn_nurbsNormal(const VN_NurbsSrf &srf, const vn_NurbsParameters &place, VN_Dvector du,
                          VN_Dvector dv)
{
    if (dot(du, du) <= place.uLeast * place.uLeast)
        du = nearbyDerivative(srf, /*inU=*/true, place, du);
    if (dot(dv, dv) <= place.vLeast * place.vLeast)
        dv = nearbyDerivative(srf, /*inU=*/false, place, dv);

    const VN_Dvector normal = cross(du, dv);
    const double size = length(normal);
    // If the derivatives are parallel or still 0, the zero vector is returned, and callers must be
    // prepared for a normal without length.
    return size > 0.0 ? normal * (1.0 / size) : normal;
}

// Returns the largest coordinate of the control points that act on a place
static double reachAround(const VN_NurbsSrf &srf, const vn_NurbsSpan &u, const vn_NurbsSpan &v)
{
    double reach = 0.0;
    const int columns = srf.uDir.noPoints;
    for (int j = 0; j < v.order; ++j) {
        const VN_NurbsPoint *row = srf.points + int64_t(vn_wrapped(v.first + j, srf.vDir.noPoints)) * columns;
        for (int i = 0; i < u.order; ++i)
            reach = std::max(reach, vn_nurbsReach(row + vn_wrapped(u.first + i, columns), 1));
    }
    return reach;
}

// du and dv are the derivatives at this place
static VN_Dvector normalAt(const VN_NurbsSrf &srf, double u, double v, const vn_NurbsSpan &uSpan,
                           const vn_NurbsSpan &vSpan, VN_Dvector du, VN_Dvector dv)
{
    // At the end of the range, the step must lead backwards to stay on the surface.
    const auto stepFrom = [](double parameter, const VN_NurbsDir &dir) {
        const double step = vn_nurbsSmallStep(dir);
        // For a range from 0 to 1 the step is 0.01, and it turns round within 0.0001 of the end.
        return dir.end - parameter < 0.01 * step ? -step : step;
    };
    // Taking only nearby control points keeps a distant, large part of the surface from raising
    // the limits here.
    const double reach = reachAround(srf, uSpan, vSpan);
    return vn_nurbsNormal(srf,
                          {u, v, stepFrom(u, srf.uDir), stepFrom(v, srf.vDir),
                           vn_nurbsLeastSlope(uSpan, reach), vn_nurbsLeastSlope(vSpan, reach)},
                          du, dv);
}

VN_Dvector VN_nurbsSrfValueAndNormal(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *normal,
                                     const __VN_NurbsCrv *row, const __VN_NurbsCrv *rowDerivative)
{
    *normal = {};
    if (!isUsable(srf))
        return {};

    VN_NurbsPoint point, du, dv;
    const vn_NurbsSpan uSpan(srf->uDir, u), vSpan(srf->vDir, v);
    // A shortcut for many places with the same v: `row` must be the curve extracted at this v, and
    // `rowDerivative` the one extracted there with derivative 1. One mix of a few points then
    // replaces a mix over several rows. Both must share the knots in u, as the weights come from
    // the surface.
    if (isUsable(row) && isUsable(rowDerivative)) {
        vn_SmallBuffer<double> weights(uSpan.order), slopes(uSpan.order);
        uSpan.weights(/*derivative=*/0, weights);
        uSpan.weights(/*derivative=*/1, slopes);
        const auto mix = [&](const __VN_NurbsCrv *curve, const double *by) {
            return vn_nurbsMix(curve->points, /*stride=*/1, curve->dir.noPoints, uSpan.first, by,
                               uSpan.order);
        };
        point = mix(row, weights);
        du = mix(row, slopes);
        dv = mix(rowDerivative, weights);
    } else {
        point = homogeneous(*srf, uSpan, /*uDerivative=*/0, vSpan, /*vDerivative=*/0);
        du = homogeneous(*srf, uSpan, /*uDerivative=*/1, vSpan, /*vDerivative=*/0);
        dv = homogeneous(*srf, uSpan, /*uDerivative=*/0, vSpan, /*vDerivative=*/1);
    }

    *normal = normalAt(*srf, u, v, uSpan, vSpan, vn_projectedDerivative(du, point),
                       vn_projectedDerivative(dv, point));
    return vn_cartesian(point);
}

// The tangents keep their lengths as derivatives by u and v; the normal alone is scaled to length
// 1. All three are zero vectors if the surface can't be evaluated.
VN_Dvector vn_nurbsSrfValueAndTangents(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *du,
                                       VN_Dvector *dv, VN_Dvector *normal)
{
    *du = *dv = *normal = {};
    if (!isUsable(srf))
        return {};

    const vn_NurbsSpan uSpan(srf->uDir, u), vSpan(srf->vDir, v);
    const VN_NurbsPoint point = homogeneous(*srf, uSpan, /*uDerivative=*/0, vSpan, /*vDerivative=*/0);
    *du =
        vn_projectedDerivative(homogeneous(*srf, uSpan, /*uDerivative=*/1, vSpan, /*vDerivative=*/0), point);
    *dv =
        vn_projectedDerivative(homogeneous(*srf, uSpan, /*uDerivative=*/0, vSpan, /*vDerivative=*/1), point);
    *normal = normalAt(*srf, u, v, uSpan, vSpan, *du, *dv);
    return vn_cartesian(point);
}

// --- curves on a surface

namespace
{
// The two directions of a surface: the curve runs `along` one, and its parameter is a value of `across`.
struct Lines {
    // These refer into the surface, which must outlive this object.
    const VN_NurbsDir &across, &along;
    // Distances in the point array between neighbours in either direction. With 5 points in u, a
    // curve along v has strides 1 across and 5 along, and a curve along u has 5 and 1.
    int64_t acrossStride, alongStride;

    Lines(const VN_NurbsSrf &srf, bool alongV)
        : across(alongV ? srf.uDir : srf.vDir), along(alongV ? srf.vDir : srf.uDir),
          acrossStride(alongV ? 1 : srf.uDir.noPoints), alongStride(alongV ? srf.uDir.noPoints : 1)
    {
    }
};
} // namespace

// Returns `count` control points of the curve, from `first` on
static VN_NurbsPoint *mixLines(const VN_NurbsSrf &srf, const Lines &lines, double t, int derivative,
                               int first, int count)
{
    VN_NurbsPoint *points = VN_nurbsPointsAllocate(count);
    if (!points)
        return nullptr;

    const vn_NurbsSpan span(lines.across, t);
    vn_SmallBuffer<double> weights(span.order);
    const int flagged = span.weights(derivative, weights);
    const int width = lines.across.noPoints;
    for (int i = 0; i < count; ++i) {
        // With t fixed, the weights across are the same for each control point of the curve, so
        // each line of the surface shrinks to one point. For a derivative, these points are
        // homogeneous derivatives, which still have to be combined with the undifferentiated curve
        // if weights vary.
        const VN_NurbsPoint *line =
            srf.points + vn_wrapped(first + i, lines.along.noPoints) * lines.alongStride;
        points[i] = vn_nurbsMix(line, lines.acrossStride, width, span.first, weights, span.order);
        points[i].flags = line[vn_wrapped(span.first + flagged, width) * lines.acrossStride].flags;
    }
    return points;
}

// `direction` names the parameter that is held at t, so VN_NURBS_U gives a curve that runs along
// v. The caller must dispose of the curve.
__VN_NurbsCrv *VN_nurbsSrfExtractCurve(const VN_NurbsSrf *srf, double t, int direction, int derivative)
{
    __VN_NurbsCrv *curve = isUsable(srf) ? VN_nurbsCrvAllocate() : nullptr;
    if (!curve)
        return nullptr;

    const Lines lines(*srf, direction == VN_NURBS_U);
    const bool copied = vn_nurbsDirCopy(lines.along, &curve->dir);
    curve->points = mixLines(*srf, lines, t, derivative, /*first=*/0, lines.along.noPoints);
    curve->noStep = direction == VN_NURBS_U ? srf->vNoStep : srf->uNoStep;
    curve->uniformity = srf->uniformity;
    if (!copied || !curve->points)
        VN_nurbsCrvDispose(&curve);
    return curve;
}

// Extracts just the piece around (u, v). One parameter fixes the curve, and the other one selects
// the knot interval along it.
__VN_NurbsCrv *VN_nurbsSrfExtractCurveSeg(const VN_NurbsSrf *srf, double u, double v, int direction,
                                          int derivative)
{
    __VN_NurbsCrv *curve = isUsable(srf) ? VN_nurbsCrvAllocate() : nullptr;
    if (!curve)
        return nullptr;

    const Lines lines(*srf, direction == VN_NURBS_U);
    const int order = lines.along.order;
    const int span = vn_nurbsInterv(&lines.along, direction == VN_NURBS_U ? v : u, !lines.along.closed);
    // Points and knots are both taken from this index on. With order 4 and span 5, these are
    // points 3 to 6 and knots 3 to 8, and the interval lies between the two middle knots, 5 and 6.
    const int first = span - order + 2;

    curve->dir.order = order;
    curve->dir.noPoints = order;
    curve->dir.noKnots = 2 * order - 2;
    curve->dir.knots = vn_knotsAllocate(curve->dir.noKnots);
    curve->points = mixLines(*srf, lines, direction == VN_NURBS_U ? u : v, derivative, first, order);
    if (!curve->dir.knots || !curve->points) {
        VN_nurbsCrvDispose(&curve);
        return nullptr;
    }

    for (int i = 0; i < curve->dir.noKnots; ++i)
        curve->dir.knots[i] = vn_knotAt(lines.along, first + i);
    // Works on the direction alone, so it has to come after the order, the counts and the knots
    // are in place.
    vn_nurbsDirSetRange(&curve->dir);
    curve->noStep = 0;
    curve->curveDraw = 0;
    return curve;
}
