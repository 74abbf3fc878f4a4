#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <span>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/system/vector_operators.h"

// Joins two open curves, or two surfaces row by row along U. First, knots are added beyond the end of the first shape
// and before the start of the second. Each shape is then described with these knots, without changing. Its control
// points then also define the bridge between the two.

static constexpr double SHORTEST = 0.0001; // least length of the bridge; without it, there would be a gap

// --- functions for both curves and surfaces

// The direction along which shapes are joined
static VN_NurbsDir &along(__VN_NurbsCrv &curve)
{
    return curve.dir;
}
static VN_NurbsDir &along(VN_NurbsSrf &srf)
{
    return srf.uDir;
}

static int countRows(const __VN_NurbsCrv &)
{
    return 1;
}
static int countRows(const VN_NurbsSrf &srf)
{
    return srf.vDir.noPoints;
}

static bool rewrite(__VN_NurbsCrv &curve, const VN_NurbsDir &to)
{
    return vn_nurbsCrvRewrite(&curve, to);
}
static bool rewrite(VN_NurbsSrf &srf, const VN_NurbsDir &to)
{
    return vn_nurbsSrfRewrite(&srf, VN_REWRITE_U, to);
}

namespace
{
struct Disposer {
    void operator()(__VN_NurbsCrv *curve) const { VN_nurbsCrvDispose(&curve); }
    void operator()(VN_NurbsSrf *srf) const { VN_nurbsSrfDispose(&srf); }
};
template <class Shape>
using Owned = std::unique_ptr<Shape, Disposer>;
} // namespace

static Owned<__VN_NurbsCrv> clampedCopy(const __VN_NurbsCrv &curve)
{
    Owned<__VN_NurbsCrv> copy(VN_nurbsCrvCopy(&curve));
    if (copy)
        vn_nurbsCrvClamp(copy.get());
    return copy;
}
static Owned<VN_NurbsSrf> clampedCopy(const VN_NurbsSrf &srf)
{
    Owned<VN_NurbsSrf> copy(VN_nurbsSrfCopy(&srf));
    if (copy)
        vn_nurbsSrfClamp(copy.get(), VN_NURBS_U);
    return copy;
}

// Returns a new shape that still needs points and knots along the joined direction
static Owned<__VN_NurbsCrv> emptyResult(const __VN_NurbsCrv &a, const __VN_NurbsCrv &b)
{
    Owned<__VN_NurbsCrv> result(VN_nurbsCrvAllocate());
    if (result)
        result->noStep = std::max(a.noStep, b.noStep);
    return result;
}
static Owned<VN_NurbsSrf> emptyResult(const VN_NurbsSrf &a, const VN_NurbsSrf &b)
{
    Owned<VN_NurbsSrf> result(VN_nurbsSrfAllocate());
    if (!result || !vn_nurbsDirCopy(a.vDir, &result->vDir))
        return nullptr;
    result->uNoStep = std::max(a.uNoStep, b.uNoStep);
    result->vNoStep = std::max(a.vNoStep, b.vNoStep);
    result->uCurveDraw = std::max(a.uCurveDraw, b.uCurveDraw);
    result->vCurveDraw = std::max(a.vCurveDraw, b.vCurveDraw);
    return result;
}

static void setPointCount(__VN_NurbsCrv &, int) {}
static void setPointCount(VN_NurbsSrf &srf, int count)
{
    srf.noPoints = count;
}

template <class Shape>
static bool canJoin(Shape *a, Shape *b)
{
    return a && b && vn_nurbsKnotsUsable(along(*a)) && vn_nurbsKnotsUsable(along(*b)) && !along(*a).closed &&
           !along(*b).closed && along(*a).order == along(*b).order && countRows(*a) == countRows(*b);
}

// --- knots beyond the ends

// Returns the lengths of the spans from the end of one shape towards the other. There are degree - 1 of them; from
// degree 4 on, some have no length
static std::vector<double> spansFrom(int degree, double near, double middle, double far)
{
    if (degree == 3)
        return {near, middle};

    std::vector<double> spans(degree - 1);
    if (degree == 2)
        spans[0] = middle;
    else if (degree % 2 == 1 && degree > 1)
        spans[degree / 2] = middle;
    else if (degree > 1) {
        spans[degree / 2 - 1] = near;
        spans[degree / 2] = far;
    }
    return spans;
}

enum KnotEnd : bool { AT_END, AT_START };

// Changes the knots outside the range, but not the shape. If `atStart` is set, the first knot becomes 0
template <class Shape>
static void extend(Shape &shape, const std::vector<double> &spans, bool atStart)
{
    VN_NurbsDir &dir = along(shape), to;
    const int count = dir.noPoints, rows = countRows(shape), outside = int(spans.size());
    if (!vn_nurbsDirCopy(dir, &to))
        return;
    for (int i = 0; i < outside; ++i)
        if (atStart)
            to.knots[outside - 1 - i] = to.knots[outside - i] - spans[outside - 1 - i];
        else
            to.knots[count + i] = to.knots[count + i - 1] + spans[i];

    std::vector<uint32_t> flags;
    for (int i = 0; i < count * rows; ++i)
        flags.push_back(shape.points[i].flags);
    if (!rewrite(shape, to))
        return;
    for (int i = 0; i < count * rows; ++i)
        shape.points[i].flags = flags[i];

    const double first = atStart ? dir.knots[0] : 0.0;
    for (int i = 0; i < dir.noKnots; ++i)
        dir.knots[i] -= first;
    vn_nurbsDirSetRange(&dir);
}

template <class Shape>
static void extendBoth(Shape &a, Shape &b, int degree, double first, double middle, double last)
{
    std::vector<double> before = spansFrom(degree, last, middle, first);
    std::reverse(before.begin(), before.end());
    extend(a, spansFrom(degree, first, middle, last), AT_END);
    extend(b, before, AT_START);
}

void vn_nurbsCrvExtendKnot(__VN_NurbsCrv *a, __VN_NurbsCrv *b, int degree, double first, double middle,
                           double last)
{
    if (canJoin(a, b) && a->dir.order == degree + 1)
        extendBoth(*a, *b, degree, first, middle, last);
}

void vn_nurbsSrfExtendKnot(VN_NurbsSrf *a, VN_NurbsSrf *b, int degree, double first, double middle,
                           double last)
{
    if (canJoin(a, b) && a->uDir.order == degree + 1)
        extendBoth(*a, *b, degree, first, middle, last);
}

// --- joining

// Returns the knots of a, one after the bridge, and then those of b from number `from` on, with their former distances.
// Adding up the distances makes sure that rounding never lets the knots descend
static std::vector<double> joinedKnots(const VN_NurbsDir &a, const VN_NurbsDir &b, int from,
                                       double bridge = 0.0)
{
    std::vector<double> knots(a.knots, a.knots + a.noKnots);
    if (bridge > 0.0)
        knots.push_back(knots.back() + bridge);
    for (int i = from; i < b.noKnots; ++i)
        knots.push_back(knots.back() + (b.knots[i] - b.knots[i - 1]));
    return knots;
}

// Returns a point between the last control point of a and the first one of b, with the mean of their weights
static VN_NurbsPoint between(const VN_NurbsPoint &a, const VN_NurbsPoint &b, double share)
{
    const VN_Dvector position = (1.0 - share) * vn_cartesian(a) + share * vn_cartesian(b);
    const double w = (a.w + b.w) / 2.0;
    return {position.x * w, position.y * w, position.z * w, w, 0};
}

// Each row gets the points of a, new points at `shares` of the way to b, and the points of b. isBlended: the last point
// of a and the first one of b are left out.
template <class Shape>
static Shape *join(Shape &a, Shape &b, const std::vector<double> &knots, const std::vector<double> &shares,
                   bool isBlended)
{
    const int countA = along(a).noPoints, countB = along(b).noPoints, rows = countRows(a);
    const int keptA = countA - isBlended, firstB = keptA + int(shares.size()) - isBlended;
    const int count = firstB + countB;
    Owned<Shape> result = emptyResult(a, b);
    if (!result || int64_t(count) * rows > INT32_MAX)
        return nullptr;

    VN_NurbsDir &dir = along(*result);
    dir.order = along(a).order;
    dir.knots = vn_knotsAllocate(int(knots.size()));
    result->points = VN_nurbsPointsAllocate(count * rows);
    if (!dir.knots || !result->points)
        return nullptr;
    dir.noPoints = count;
    dir.noKnots = int(knots.size());
    std::copy(knots.begin(), knots.end(), dir.knots);
    vn_nurbsDirSetRange(&dir);
    setPointCount(*result, count * rows);
    result->uniformity = VN_KNOTS_NON_UNIFORM;
    result->rational = a.rational || b.rational;

    for (int row = 0; row < rows; ++row) {
        const VN_NurbsPoint *fromA = a.points + row * countA, *fromB = b.points + row * countB;
        VN_NurbsPoint *to = std::copy_n(fromA, keptA, result->points + row * count);
        for (const double share : shares)
            *to++ = between(fromA[countA - 1], fromB[0], share);
        std::copy(fromB + isBlended, fromB + countB, to);

        for (int i = 0; VN_gblIndex && i < countA; ++i)
            VN_gblIndex[row * countA + i] = i < keptA ? row * count + i : -1;
        for (int i = 0; VN_gblIndex2 && i < countB; ++i)
            VN_gblIndex2[row * countB + i] = i >= isBlended ? row * count + firstB + i : -1;
    }
    return result.release();
}

template <class Shape>
static Shape *joinStraight(Shape *a, Shape *b, double length)
{
    if (!canJoin(a, b))
        return nullptr;
    const Owned<Shape> first = clampedCopy(*a), second = clampedCopy(*b);
    if (!first || !second)
        return nullptr;

    const int degree = along(*a).order - 1;
    std::vector<double> shares;
    for (int i = 1; i < degree; ++i)
        shares.push_back(double(i) / degree);
    const double bridge = std::max(SHORTEST, length);
    return join(*first, *second, joinedKnots(along(*first), along(*second), /*from=*/1, bridge), shares,
                /*isBlended=*/false);
}

template <class Shape>
static Shape *merge(Shape *a, Shape *b, double first, double middle, double last)
{
    if (!canJoin(a, b))
        return nullptr;
    const int degree = along(*a).order - 1;
    if (degree == 1)
        return joinStraight(a, b, middle);

    first = std::max(0.0, first);
    middle = std::max(0.0, middle);
    last = std::max(0.0, last);
    const std::vector<double> spans = spansFrom(degree, first, middle, last);
    if (std::accumulate(spans.begin(), spans.end(), degree == 3 ? last : 0.0) < SHORTEST)
        first = middle = last = SHORTEST;

    const Owned<Shape> from = clampedCopy(*a), to = clampedCopy(*b);
    if (!from || !to)
        return nullptr;
    extendBoth(*from, *to, degree, first, middle, last);
    return join(*from, *to, joinedKnots(along(*from), along(*to), degree - 1), {}, /*isBlended=*/false);
}

template <class Shape>
static Shape *blend(Shape *a, Shape *b, double first, double share, double last)
{
    if (!canJoin(a, b))
        return nullptr;
    const Owned<Shape> from = clampedCopy(*a), to = clampedCopy(*b);
    if (!from || !to)
        return nullptr;

    const int degree = along(*a).order - 1;
    first = std::max(0.0, first);
    last = std::max(0.0, last);
    const std::vector<double> spans = spansFrom(degree, first, degree == 3 ? last : first + last, last);
    extend(*from, spans, AT_END);
    extend(*to, spans, AT_START);
    return join(*from, *to, joinedKnots(along(*from), along(*to), degree), {share}, /*isBlended=*/true);
}

// Multiplies all weights of the second shape by a factor, which doesn't change the shape, so that both have the same
// weight where they meet. Does nothing if the rows need different factors
template <class Shape>
static void weighLike(Shape &first, Shape &second)
{
    const int countA = along(first).noPoints, countB = along(second).noPoints, rows = countRows(first);
    const auto factorOf = [&](int row) {
        return first.points[(row + 1) * countA - 1].w / second.points[row * countB].w;
    };
    const double factor = factorOf(0);
    if (!std::isfinite(factor) || factor <= 0)
        return;
    for (int row = 1; row < rows; ++row)
        if (!(std::fabs(factorOf(row) - factor) < 1e-6 * factor))
            return;
    for (VN_NurbsPoint &point : std::span(second.points, size_t(rows) * size_t(countB)))
        point = {point.x * factor, point.y * factor, point.z * factor, point.w * factor, point.flags};
}

// Moves each row of b so that it starts at the end of the row of a.
template <class Shape>
static Shape *joinMoved(Shape *a, Shape *b)
{
    if (!canJoin(a, b))
        return nullptr;
    const Owned<Shape> first = clampedCopy(*a), second = clampedCopy(*b);
    if (!first || !second)
        return nullptr;

    // Clamping may have removed points, so they are counted again.
    const int countA = along(*first).noPoints, countB = along(*second).noPoints;
    for (int row = 0; row < countRows(*first); ++row) {
        VN_NurbsPoint *points = second->points + row * countB;
        const VN_Dvector offset =
            vn_cartesian(first->points[(row + 1) * countA - 1]) - vn_cartesian(points[0]);
        for (int i = 0; i < countB; ++i) {
            points[i].x += offset.x * points[i].w;
            points[i].y += offset.y * points[i].w;
            points[i].z += offset.z * points[i].w;
        }
    }
    weighLike(*first, *second);
    return blend(first.get(), second.get(), 0.0, 0.5, 0.0);
}

__VN_NurbsCrv *VN_nurbsCrvMerge(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double middle, double last)
{
    return merge(a, b, first, middle, last);
}
VN_NurbsSrf *VN_nurbsSrfMerge(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double middle, double last)
{
    return merge(a, b, first, middle, last);
}

__VN_NurbsCrv *VN_nurbsCrvBlend(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double share, double last)
{
    return blend(a, b, first, share, last);
}
VN_NurbsSrf *VN_nurbsSrfBlend(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double share, double last)
{
    return blend(a, b, first, share, last);
}

__VN_NurbsCrv *VN_nurbsCrvMergeLinear(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double length)
{
    return joinStraight(a, b, length);
}
VN_NurbsSrf *VN_nurbsSrfMergeLinear(VN_NurbsSrf *a, VN_NurbsSrf *b, double length)
{
    return joinStraight(a, b, length);
}

__VN_NurbsCrv *VN_nurbsCrvMergeJoin(__VN_NurbsCrv *a, __VN_NurbsCrv *b)
{
    return joinMoved(a, b);
}
VN_NurbsSrf *VN_nurbsSrfMergeJoin(VN_NurbsSrf *a, VN_NurbsSrf *b)
{
    return joinMoved(a, b);
}
