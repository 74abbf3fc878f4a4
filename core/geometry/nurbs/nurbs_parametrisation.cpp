#include "core/geometry/nurbs/nurbs_span.h"

#include <algorithm>
#include <numeric>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/system/vector_operators.h"

const char *const NURBS_KNOTS_NAME[5] = {"UNIFORM", "OPEN UNIFORM", "NON UNIFORM", "CHORD LENGTH",
                                         "CENTRIPETAL"};
const char *const VN_NURBS_ORDER_NAME[6] = {"LINEAR", "QUADRATIC", "CUBIC", "QUARTIC", "QUINTIC", "SEXTIC"};

// --- legs of the control polygon

double vn_nurbsLeastLegLength(std::span<const double> legs)
{
    const double longest = legs.empty() ? 0 : *std::max_element(legs.begin(), legs.end());
    return longest > 0 ? std::min(0.01, longest / 10) : 0.01;
}

static double curveLeg(const __VN_NurbsCrv &curve, int from, int to)
{
    // In single precision, so that the knots are the same as in files.
    const VN_Vector a = toFloat(vn_cartesian(curve.points[from])),
                    b = toFloat(vn_cartesian(curve.points[to]));
    double leg = std::sqrt(dot(b - a, b - a));
    if (curve.uniformity == VN_KNOTS_CENTRIPETAL)
        leg = std::sqrt(leg);
    return leg;
}

void vn_nurbsCrvFillDistancePoints(const __VN_NurbsCrv *curve, double *distances, double *total, int closed)
{
    const int legs = curve->dir.noPoints - 1, count = legs + (closed ? 1 : 0);
    for (int i = 0; i < count; ++i)
        distances[i] = curveLeg(*curve, i, (i + 1) % curve->dir.noPoints);
    const double shortest = vn_nurbsLeastLegLength({distances, size_t(count)});
    for (int i = 0; i < count; ++i)
        distances[i] = std::max(distances[i], shortest);
    *total = std::accumulate(distances, distances + legs, 0.0);
}

void vn_nurbsCrvFillSegmentPoints(const __VN_NurbsCrv *curve, const double *distances, double *segments)
{
    const int legs = curve->dir.order - 1;
    segments[0] = 0.0;
    for (int i = 1; i <= curve->dir.noPoints - legs; ++i)
        segments[i] = std::accumulate(distances + i - 1, distances + i - 1 + legs, segments[i - 1]);
}

// In a closed direction the first knot span belongs to the closing leg.
static void moveClosingLegFirst(std::vector<double> &legs)
{
    std::rotate(legs.begin(), legs.end() - 1, legs.end());
}

static std::vector<double> curveLegs(const __VN_NurbsCrv &curve)
{
    double total;
    std::vector<double> legs(curve.dir.noPoints - 1 + (curve.dir.closed ? 1 : 0));
    vn_nurbsCrvFillDistancePoints(&curve, legs.data(), &total, curve.dir.closed);
    if (curve.dir.closed)
        moveClosingLegFirst(legs);
    return legs;
}

// Returns the mean legs of all rows (inU) or columns.
static std::vector<double> surfaceLegs(const VN_NurbsSrf &srf, bool inU)
{
    const VN_NurbsDir &dir = inU ? srf.uDir : srf.vDir;
    const int64_t columns = srf.uDir.noPoints, stride = inU ? 1 : columns, lineStride = inU ? columns : 1;
    const int lines = (inU ? srf.vDir : srf.uDir).noPoints;

    std::vector<double> legs(dir.noPoints - 1 + (dir.closed ? 1 : 0));
    for (int line = 0; line < lines; ++line)
        for (size_t i = 0; i < legs.size(); ++i) {
            const VN_NurbsPoint *points = srf.points + line * lineStride;
            const VN_Dvector from = vn_cartesian(points[i * stride]);
            const VN_Dvector to = vn_cartesian(points[(i + 1) % dir.noPoints * stride]);
            const double leg = length(to - from);
            legs[i] += srf.uniformity == VN_KNOTS_CENTRIPETAL ? std::sqrt(leg) : leg;
        }
    for (double &leg : legs)
        leg /= lines;

    if (dir.closed) {
        legs.back() = std::max(legs.back(), vn_nurbsLeastLegLength(legs));
        moveClosingLegFirst(legs);
    }
    return legs;
}

// --- knots

static bool renewKnots(VN_NurbsDir &dir)
{
    free(dir.knots);
    dir.noKnots = dir.closed ? dir.noPoints + 1 : dir.noPoints + dir.order - 2;
    dir.knots = vn_knotsAllocate(dir.noKnots);
    if (!dir.knots)
        dir.noKnots = 0;
    return dir.knots;
}

// Makes the knots 0 1 2 3; in an open direction the ends repeat: 0 0 0 1 2 2 2
void vn_nurbsMakeUniformKnots(VN_NurbsDir &dir)
{
    if (!renewKnots(dir))
        return;
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] = dir.closed ? i : std::clamp(i - (dir.order - 2), 0, dir.noPoints - dir.order + 1);
    vn_nurbsDirSetRange(&dir);
}

// For order 3, each knot lies at the middle of a leg.
static void makeQuadraticKnots(const VN_NurbsDir &dir, const std::vector<double> &legs)
{
    const int last = dir.noKnots - 1;
    double *knots = dir.knots;
    if (dir.closed) {
        for (int i = 1; i < last; ++i)
            knots[i] = knots[i - 1] + (legs[i - 1] + legs[i]) / 2.0;
        knots[last] = std::accumulate(legs.begin(), legs.end(), 0.0);
        return;
    }

    double sum = legs[0];
    for (int i = 2; i < last - 1; ++i) {
        knots[i] = sum + legs[i - 1] / 2.0;
        sum += legs[i - 1];
    }
    knots[last - 1] = knots[last] = sum + legs.back();
}

// Each span gets the length of one leg. In an open direction, the first and the last span also get the legs at the
// ends.
static void makeKnotsFromLegs(const VN_NurbsDir &dir, const std::vector<double> &legs)
{
    const int order = dir.order, count = dir.noKnots;
    double *knots = dir.knots;
    if (dir.closed || order == 2) {
        for (int i = 1; i < count; ++i)
            knots[i] = knots[i - 1] + legs[i - 1];
        return;
    }

    knots[order - 1] = std::accumulate(legs.begin(), legs.begin() + order - 2, 0.0);
    for (int i = order; i <= count - order; ++i)
        knots[i] = knots[i - 1] + legs[i - 2];

    const int inner = count - order; // the last knot whose span has a single leg
    const double end =
        order < dir.noPoints ? knots[inner] + legs[legs.size() - 2] + legs.back() : knots[order - 1];
    std::fill(knots + inner + 1, knots + count, end);
}

// True if no leg is at the middle of a span, or if the first span has more legs than the last one.
bool vn_nurbsKnotsDependOnStart(const VN_NurbsDir &dir)
{
    return dir.closed ? dir.order != 3 && dir.order != 4
                      : dir.order > 4 || (dir.order == 4 && dir.noPoints == 4);
}

static void makeChordKnots(VN_NurbsDir &dir, std::vector<double> legs)
{
    if (!renewKnots(dir))
        return;

    // The legs are put into the order they had before the reversal, and the knots are then reversed. In a closed
    // direction only the assignment of legs to spans changes.
    const bool mirrored = dir.countsBack && !dir.closed;
    if (mirrored)
        std::reverse(legs.begin(), legs.end());
    else if (dir.countsBack)
        std::rotate(legs.begin(), legs.begin() + vn_wrapped(4 - dir.order, dir.noPoints), legs.end());
    if (dir.order == 3)
        makeQuadraticKnots(dir, legs);
    else
        makeKnotsFromLegs(dir, legs);
    if (mirrored)
        vn_nurbsMirrorKnots(dir);
    vn_nurbsDirSetRange(&dir);
}

// Moves the first knot to 0 and makes nearly equal knots equal. Returns by how much the range has moved down
static double normaliseKnots(VN_NurbsDir &dir)
{
    const double first = dir.knots[0], shift = std::fabs(first) > NURBS_SAME ? first : 0.0;
    for (int i = 0; i < dir.noKnots; ++i) {
        dir.knots[i] -= shift;
        if (shift != 0.0 && std::fabs(dir.knots[i]) < NURBS_SAME)
            dir.knots[i] = 0.0;
        if (i > 0 && dir.knots[i] - dir.knots[i - 1] < NURBS_SAME)
            dir.knots[i] = dir.knots[i - 1];
    }
    vn_nurbsDirSetRange(&dir);
    return shift;
}

// --- curves

void VN_knotsCrvReparametrization(__VN_NurbsCrv *curve)
{
    VN_NurbsDir &dir = curve->dir;
    if (dir.order < 2 || dir.noPoints < dir.order)
        return;

    const bool areUsable = vn_nurbsKnotsUsable(dir);
    if (curve->uniformity == VN_KNOTS_UNIFORM) {
        if (areUsable)
            vn_nurbsDirSetRange(&dir);
        else
            vn_nurbsMakeUniformKnots(dir);
        return;
    }

    if (curve->uniformity != VN_KNOTS_NON_UNIFORM || !areUsable)
        makeChordKnots(dir, curveLegs(*curve));
    if (curve->uniformity == VN_KNOTS_NON_UNIFORM && dir.knots)
        normaliseKnots(dir);
}

// --- surfaces

// Moves trims and projected curves with the range, since they are stored in (u, v).
static void shiftCurvesOn(VN_NurbsSrf *srf, double u, double v)
{
    if (u == 0.0 && v == 0.0)
        return;

    const auto shift = [=](VN_NurbsCompCrv *composite) {
        vn_nurbsCompMove(composite, [=](double x, double y) { return VN_Dpoint2D{x - u, y - v}; });
    };
    std::for_each_n(srf->trims, srf->noTrims, shift);
    std::for_each_n(srf->projs, srf->noProjs, shift);
}

void VN_knotsSrfReparametrization(VN_NurbsSrf *srf)
{
    VN_nurbsSrfDisposeLines(srf);

    const auto hasTooFewPoints = [](const VN_NurbsDir &dir) {
        return dir.order < 2 || dir.noPoints < dir.order;
    };
    if (hasTooFewPoints(srf->uDir) || hasTooFewPoints(srf->vDir))
        return;

    double shift[2] = {};
    for (const bool inU : {true, false}) {
        VN_NurbsDir &dir = inU ? srf->uDir : srf->vDir;
        const bool areUsable = vn_nurbsKnotsUsable(dir);
        if (srf->uniformity == VN_KNOTS_UNIFORM && !areUsable)
            vn_nurbsMakeUniformKnots(dir);
        else if (srf->uniformity == VN_KNOTS_UNIFORM)
            vn_nurbsDirSetRange(&dir);
        else if (srf->uniformity != VN_KNOTS_NON_UNIFORM || !areUsable)
            makeChordKnots(dir, surfaceLegs(*srf, inU));

        if (srf->uniformity == VN_KNOTS_NON_UNIFORM && dir.knots)
            shift[inU ? 0 : 1] = normaliseKnots(dir);
    }
    shiftCurvesOn(srf, shift[0], shift[1]);
}

// --- knots for bezier segments

void vn_nurbsMakeBezierKnots(VN_NurbsDir *dir, int onCurve)
{
    if (!renewKnots(*dir))
        return;

    // Existing files have spans of this length
    const double span = 3.0 / std::max(dir->noKnots - 5, 1);
    for (int i = 0; i < dir->noKnots; ++i)
        dir->knots[i] = (i + 2 * onCurve) / 3 * span;
    vn_nurbsDirSetRange(dir);
}

// --- rotating the knot distances

void VN_shiftDirKnotsClosed(VN_NurbsDir *dir, int spans)
{
    const int first = vn_firstKnot(*dir), last = vn_lastKnot(*dir);
    if (spans < 1 || last <= first)
        return;

    // In an open direction, the knots outside the valid range coincide with its ends and stay there.
    std::vector<double> gaps;
    for (int i = first; i < last; ++i)
        gaps.push_back(dir->knots[i + 1] - dir->knots[i]);
    std::rotate(gaps.begin(), gaps.begin() + spans % gaps.size(), gaps.end());
    for (int i = first + 1; i < last; ++i)
        dir->knots[i] = dir->knots[i - 1] + gaps[i - first - 1];
    vn_nurbsDirSetRange(dir);
}
