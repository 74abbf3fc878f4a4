#include <algorithm>
#include <numeric>
#include <stdlib.h>

#include "core/geometry/curve_followers.h"
#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/system/alloc.h"

// Adding and deleting control points, which changes the shape of a curve. Knots that the user has set are kept as far
// as possible; others are computed anew from the points.

// knots null: drops the former ones, so that the parametrisation makes new ones
static void replaceKnots(VN_NurbsDir &dir, double *knots, int count)
{
    free(dir.knots);
    dir.knots = knots;
    dir.noKnots = knots ? count : 0;
}

// --- adding

// Gives the last spans the lengths of the legs of the control polygon there.
static void setLastKnots(const __VN_NurbsCrv &curve, double *knots, int count)
{
    const VN_NurbsDir &dir = curve.dir;
    const int points = dir.noPoints, inner = points - 2; // inner: the last knot inside the range
    std::vector<double> legs(points);
    double total;
    vn_nurbsCrvFillDistancePoints(&curve, legs.data(), &total, /*closed=*/0);

    if (inner == dir.order - 1)
        knots[inner] = std::accumulate(legs.begin(), legs.begin() + inner - 1, knots[0]);
    else
        knots[inner] = knots[inner - 1] + legs[inner - 2];
    std::fill(knots + inner + 1, knots + count, knots[inner] + legs[inner - 1] + legs[inner]);
}

// Updates the knots after a point was added. If it drops them, the parametrisation makes new ones.
static void followNewPoint(__VN_NurbsCrv *curve, int index, double u)
{
    VN_NurbsDir &dir = curve->dir;
    const bool isFirst = !dir.closed && index == 0, isLast = !dir.closed && index == dir.noPoints - 1;
    if (dir.noPoints < dir.order)
        return;
    if (curve->uniformity != VN_KNOTS_NON_UNIFORM || dir.order <= 3 || dir.noPoints == dir.order || isFirst ||
        !dir.knots) {
        replaceKnots(dir, /*knots=*/nullptr, /*count=*/0);
        return;
    }

    const int count = dir.noKnots + 1;
    double *knots = vn_knotsAllocate(count);
    if (knots) {
        const int span = isLast ? dir.noKnots - 1 : vn_nurbsInterv(&dir, u, !dir.closed);
        std::copy(dir.knots, dir.knots + span + 1, knots);
        knots[span + 1] = u;
        std::copy(dir.knots + span + 1, dir.knots + dir.noKnots, knots + span + 2);
        if (isLast)
            setLastKnots(*curve, knots, count);
    }
    replaceKnots(dir, knots, count);
}

void VN_nurbsCrvAddPoint(__VN_NurbsCrv *curve, int index, double u, double x, double y, double z, double w)
{
    if (!curve)
        return;

    const int count = curve->points ? curve->dir.noPoints : 0;
    auto *points =
        static_cast<VN_NurbsPoint *>(VN_realloc(curve->points, (size_t(count) + 1) * sizeof(VN_NurbsPoint)));
    if (!points)
        return;

    index = std::clamp(index, 0, count);
    std::copy_backward(points + index, points + count, points + count + 1);
    for (int i = index; VN_gblIndex && i < count; ++i)
        VN_gblIndex[i] = i + 1;
    points[index] = {x * w, y * w, z * w, w, 0};

    curve->points = points;
    curve->dir.noPoints = count + 1;
    followNewPoint(curve, index, u);
    VN_knotsCrvReparametrization(curve);
    vn_nurbsCrvDropLengths(curve);
    if (curve->pathKeys)
        vn_curveFollowers.pointAdded(curve, index);
}

int vn_nurbsCrvHeaviestPoint(const __VN_NurbsCrv *curve, double u)
{
    if (!curve || !vn_nurbsDirValid(&curve->dir))
        return -1;

    const vn_NurbsSpan span(curve->dir, u);
    vn_SmallBuffer<double> weights(span.order);
    span.weights(/*derivative=*/0, weights);
    const int heaviest = int(std::max_element(&weights[0], &weights[0] + span.order) - &weights[0]);
    return vn_wrapped(span.first + heaviest, curve->dir.noPoints);
}

// Returns the Greville abscissa: the mean of the knots that belong to the control point
double vn_nurbsPointParam(const VN_NurbsDir &dir, int point)
{
    double sum = 0.0;
    for (int i = 0; i < dir.order - 1; ++i)
        sum += vn_knotAt(dir, point + i);
    const double u = sum / (dir.order - 1);
    return dir.closed ? u : std::clamp(u, dir.start, dir.end);
}

// The new point goes beside the control point that weighs most at u, on the side of the heavier neighbour
int VN_nurbsCrvIndexHit(__VN_NurbsCrv *curve, int *index, double *u, int hit)
{
    if (!curve || !vn_nurbsDirValid(&curve->dir))
        return 0;

    const VN_NurbsDir &dir = curve->dir;
    if (hit == VN_HIT_BY_SAMPLE) {
        const std::vector<double> samples = vn_nurbsShownParams(dir, curve->noStep);
        if (*index < 0 || *index >= int(samples.size()))
            return 0;
        *u = samples[size_t(*index)];
    }

    int times = 1;
    VN_nurbsKnotsCorrectMultAndValue(&dir, u, vn_nurbsInterv(&dir, *u, !dir.closed), &times);
    if (times < 1)
        return 0;

    const vn_NurbsSpan span(dir, *u);
    vn_SmallBuffer<double> weights(span.order);
    span.weights(/*derivative=*/0, weights);
    const int last = span.order - 1;
    const int heaviest = int(std::max_element(&weights[0], &weights[0] + span.order) - &weights[0]);
    const bool isBefore = heaviest == last || (heaviest > 0 && weights[heaviest + 1] < weights[heaviest - 1]);

    const int point = vn_wrapped(span.first, dir.noPoints) + heaviest + (isBefore ? 0 : 1);
    *index = point > dir.noPoints ? point - dir.noPoints : point;
    return 1;
}

// --- deleting

double *vn_nurbsKnotsWithout(const VN_NurbsDir &dir, int point)
{
    const int count = dir.noKnots, ends = dir.closed ? 0 : dir.order - 1;
    double *knots = vn_knotsAllocate(count - 1);
    if (!knots)
        return nullptr;

    const int removedKnot = std::clamp(point + 1, ends, std::max(ends, count - 1 - ends));
    std::copy(dir.knots, dir.knots + removedKnot, knots);
    std::copy(dir.knots + removedKnot + 1, dir.knots + count, knots + removedKnot);
    return knots;
}

void VN_nurbsCrvDeletePoint(__VN_NurbsCrv *curve, int index)
{
    if (!curve || !curve->points || index < 0 || index >= curve->dir.noPoints)
        return;

    if (curve->pathKeys)
        vn_curveFollowers.pointDeleted(curve, index);

    VN_NurbsDir &dir = curve->dir;
    std::copy(curve->points + index + 1, curve->points + dir.noPoints, curve->points + index);
    --dir.noPoints;
    if (VN_gblIndex)
        VN_gblIndex[index] = -1;
    for (int i = index; VN_gblIndex && i < dir.noPoints; ++i)
        VN_gblIndex[i + 1] = i;

    if (dir.noPoints >= dir.order) {
        const bool keepsKnots = curve->uniformity == VN_KNOTS_NON_UNIFORM && dir.order > 2 && dir.knots;
        replaceKnots(dir, keepsKnots ? vn_nurbsKnotsWithout(dir, index) : nullptr, dir.noKnots - 1);
        VN_knotsCrvReparametrization(curve);
    }
    vn_nurbsCrvDropLengths(curve);
}

int VN_crvDeleteTagPoints(__VN_NurbsCrv *curve)
{
    VN_NurbsDir &dir = curve->dir;
    const auto isTagged = [](const VN_NurbsPoint &point) { return (point.flags & VN_NURBSPT_TAGGED) != 0; };
    if (!curve->points || std::none_of(curve->points, curve->points + dir.noPoints, isTagged))
        return 0;

    // Going from the end keeps the numbers of earlier points valid.
    for (int i = dir.noPoints - 1; curve->pathKeys && i >= 0; --i)
        if (isTagged(curve->points[i]))
            vn_curveFollowers.pointDeleted(curve, i);

    int kept = 0;
    for (int i = 0; i < dir.noPoints; ++i) {
        const bool isRemoved = isTagged(curve->points[i]);
        if (VN_gblIndex)
            VN_gblIndex[i] = isRemoved ? -1 : kept;
        if (!isRemoved)
            curve->points[kept++] = curve->points[i];
    }
    dir.noPoints = kept;

    replaceKnots(dir, /*knots=*/nullptr, /*count=*/0);
    VN_knotsCrvReparametrization(curve);
    vn_nurbsCrvDropLengths(curve);
    return 1;
}
