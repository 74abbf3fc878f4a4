#include "core/geometry/nurbs/nurbs_refine.h"

#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"

// Uses the polar form, or blossom, of a span's polynomial, which has as many parameters as the degree. Its value at
// consecutive knots is a control point, whatever knots the curve has.

// Adds to `weights` the weight of each control point of a span in its polar form at `params`. This runs de Boor's
// scheme backwards: the weight of a single entry is divided, level by level.
static void addPolarWeights(const VN_NurbsDir &dir, int span, const double *params, double share,
                            double *weights)
{
    const int order = dir.order;
    vn_SmallBuffer<double> parts(order);
    std::fill_n(&parts[0], order, 0.0);
    parts[0] = share;
    for (int level = order - 1; level > 0; --level)
        for (int i = order - 1 - level; i >= 0; --i) {
            const double low = vn_knotAt(dir, span - order + 1 + level + i);
            const double high = vn_knotAt(dir, span + 1 + i);
            const double fraction = (params[level - 1] - low) / (high - low);
            parts[i + 1] += fraction * parts[i];
            parts[i] *= 1.0 - fraction;
        }
    for (int i = 0; i < order; ++i)
        weights[i] += parts[i];
}

namespace
{
// Computes the control points for new knots from those for the present knots
class Rewriting
{
  public:
    Rewriting(const VN_NurbsDir &from, const VN_NurbsDir &to)
        : order(from.order), oldCount(from.noPoints), firsts(to.noPoints),
          weights(size_t(to.noPoints) * from.order)
    {
        for (int i = 0; i < to.noPoints && isPossible; ++i)
            isPossible = weighOldPoints(from, to, i);
    }

    bool isPossible = true;

    // `stride` is the distance between control points in both arrays
    void apply(const VN_NurbsPoint *from, VN_NurbsPoint *to, int64_t stride) const
    {
        for (size_t i = 0; i < firsts.size(); ++i) {
            const double *shares = &weights[i * order];
            const int heaviest = int(std::max_element(shares, shares + order) - shares);
            const bool isUnchanged = std::fabs(shares[heaviest] - 1.0) < 1e-12 &&
                                     std::count_if(shares, shares + order, [](double share) {
                                         return std::fabs(share) > 1e-12;
                                     }) == 1;
            to[i * stride] = isUnchanged ? from[vn_wrapped(firsts[i] + heaviest, oldCount) * stride]
                                         : vn_nurbsMix(from, stride, oldCount, firsts[i], shares, order);
        }
    }

  private:
    // Returns false if the new point acts on no span
    bool weighOldPoints(const VN_NurbsDir &from, const VN_NurbsDir &to, int point)
    {
        int span = point - 1, last = point + to.order - 2;
        if (!to.closed) {
            span = std::max(span, vn_firstKnot(to));
            last = std::min(last, vn_lastKnot(to) - 1);
        }
        while (span <= last && !(vn_knotAt(to, span) < vn_knotAt(to, span + 1)))
            ++span;
        if (span > last)
            return false;

        // The place is moved to the period whose knots a closed direction stores.
        const double reach = from.knots[from.noKnots - 1] - from.knots[0];
        const double inSpan = (vn_knotAt(to, span) + vn_knotAt(to, span + 1)) / 2.0;
        const double shift = from.closed ? std::floor((inSpan - from.knots[0]) / reach) * reach : 0.0;
        const double middle = inSpan - shift;
        const double *begin = from.knots + vn_firstKnot(from), *end = from.knots + vn_lastKnot(from);
        const int oldSpan = int(std::upper_bound(begin + 1, end, middle) - from.knots) - 1;
        firsts[point] = oldSpan - order + 2;

        std::vector<double> params;
        for (int i = to.order - 2; i >= 0; --i)
            params.push_back(vn_knotAt(to, point + i) - shift);
        double *shares = &weights[size_t(point) * order];
        if (to.order == order) {
            addPolarWeights(from, oldSpan, params.data(), /*share=*/1.0, shares);
            return true;
        }

        // The degree is one higher, so there is one parameter too many: the mean of all results with one parameter left
        // out
        for (size_t i = 0; i < params.size(); ++i) {
            std::vector<double> others = params;
            others.erase(others.begin() + i);
            addPolarWeights(from, oldSpan, others.data(), 1.0 / double(params.size()), shares);
        }
        return true;
    }

    int order, oldCount;
    std::vector<int> firsts;
    std::vector<double> weights; // `order` weights for each new point
};
} // namespace

bool vn_nurbsCrvRewrite(__VN_NurbsCrv *curve, const VN_NurbsDir &to)
{
    const Rewriting rewriting(curve->dir, to);
    VN_NurbsPoint *points = rewriting.isPossible ? VN_nurbsPointsAllocate(to.noPoints) : nullptr;
    if (!points) {
        free(to.knots);
        return false;
    }

    rewriting.apply(curve->points, points, /*stride=*/1);
    free(curve->points);
    free(curve->dir.knots);
    curve->points = points;
    curve->dir = to;
    curve->uniformity = VN_KNOTS_NON_UNIFORM;
    return true;
}

bool vn_nurbsSrfRewrite(VN_NurbsSrf *srf, bool inU, const VN_NurbsDir &to)
{
    VN_NurbsDir &dir = inU ? srf->uDir : srf->vDir;
    const int lines = (inU ? srf->vDir : srf->uDir).noPoints;
    const int64_t total = int64_t(lines) * to.noPoints;
    const Rewriting rewriting(dir, to);
    VN_NurbsPoint *points =
        rewriting.isPossible && total <= INT32_MAX ? VN_nurbsPointsAllocate(int(total)) : nullptr;
    if (!points) {
        free(to.knots);
        return false;
    }

    for (int64_t line = 0; line < lines; ++line)
        rewriting.apply(srf->points + line * (inU ? dir.noPoints : 1),
                        points + line * (inU ? to.noPoints : 1), inU ? 1 : lines);
    free(srf->points);
    free(dir.knots);
    srf->points = points;
    srf->noPoints = int(total);
    dir = to;
    srf->uniformity = VN_KNOTS_NON_UNIFORM;
    VN_nurbsSrfDisposeLines(srf);
    return true;
}

// --- changing to given knots

// Returns the direction with a copy of the new knots, or without knots if they don't contain the old ones
static VN_NurbsDir refined(const VN_NurbsDir &from, int noKnots, const double *knots)
{
    VN_NurbsDir to = from;
    to.knots = nullptr;
    if (!knots || !vn_nurbsKnotsUsable(from) || noKnots < from.noKnots)
        return to;

    to.noKnots = noKnots;
    to.noPoints += noKnots - from.noKnots;
    to.knots = vn_knotsAllocate(noKnots);
    if (!to.knots)
        return to;

    std::copy(knots, knots + noKnots, to.knots);
    const bool refines = vn_nurbsKnotsUsable(to) &&
                         std::includes(knots, knots + noKnots, from.knots, from.knots + from.noKnots) &&
                         knots[vn_firstKnot(to)] == from.knots[vn_firstKnot(from)] &&
                         knots[vn_lastKnot(to)] == from.knots[vn_lastKnot(from)];
    if (!refines) {
        free(to.knots);
        to.knots = nullptr;
    }
    return to;
}

int vn_nurbsCrvChangeKnotsSeq(__VN_NurbsCrv *curve, int32_t noKnots, const double *knots)
{
    const VN_NurbsDir to = refined(curve->dir, noKnots, knots);
    return to.knots && vn_nurbsCrvRewrite(curve, to);
}

int vn_nurbsSrfChangeKnotsSeq(VN_NurbsSrf *srf, int32_t noKnots, const double *knots)
{
    const VN_NurbsDir to = refined(srf->uDir, noKnots, knots);
    return to.knots && vn_nurbsSrfRewrite(srf, VN_REWRITE_U, to) &&
           vn_nurbsSrfExchangeUV(srf, /*map=*/nullptr);
}

int32_t VN_nurbsSrfInsertKnot(VN_NurbsSrf *srf, double u, int32_t direction)
{
    const VN_NurbsDir &dir = direction == VN_NURBS_U ? srf->uDir : srf->vDir;
    if (!vn_nurbsKnotsUsable(dir) || !(u >= dir.knots[0]))
        return -1;

    std::vector<double> knots(dir.knots, dir.knots + dir.noKnots);
    const auto inserted = knots.insert(std::lower_bound(knots.begin() + 1, knots.end(), u), u);
    const int index = int(inserted - knots.begin());
    const VN_NurbsDir to = refined(dir, int(knots.size()), knots.data());
    return to.knots && vn_nurbsSrfRewrite(srf, direction == VN_NURBS_U, to) ? index : -1;
}

// --- elevating the degree

void nurbsDirElevateOrder(const VN_NurbsDir *from, VN_NurbsDir *to)
{
    constexpr double SAME_GROUP = 1e-5;
    const int order = from->order;
    const double start = from->knots[vn_firstKnot(*from)], end = from->knots[vn_lastKnot(*from)];

    // Each group of equal knots gets one knot more. In a closed direction, the first and the last group are the same,
    // so only the first one grows.
    std::vector<double> knots;
    if (!from->closed)
        knots.assign(order, start);
    for (int i = vn_firstKnot(*from); i <= vn_lastKnot(*from); ++i) {
        const double knot = from->knots[i];
        const bool atStart = knot - start < SAME_GROUP, atEnd = end - knot < SAME_GROUP;
        if (!from->closed && (atStart || atEnd))
            continue;
        if (atEnd)
            knots.push_back(end);
        else if (knots.empty() || knot - knots.back() >= SAME_GROUP)
            knots.insert(knots.end(), 2, knot);
        else
            knots.push_back(knots.back());
    }
    if (!from->closed)
        knots.insert(knots.end(), order, end);

    *to = *from;
    to->order = order + 1;
    to->noKnots = int(knots.size());
    to->noPoints = from->closed ? to->noKnots - 1 : to->noKnots - to->order + 2;
    to->knots = vn_knotsAllocate(to->noKnots);
    if (to->knots)
        std::copy(knots.begin(), knots.end(), to->knots);
}

// Returns a direction without knots if it can't be elevated
static VN_NurbsDir elevated(const VN_NurbsDir &from)
{
    VN_NurbsDir to = {};
    if (vn_nurbsKnotsUsable(from))
        nurbsDirElevateOrder(&from, &to);
    if (to.knots && !vn_nurbsKnotsUsable(to)) {
        free(to.knots);
        to.knots = nullptr;
    }
    return to;
}

__VN_NurbsCrv *VN_nurbsCrvElevateDegree(const __VN_NurbsCrv *curve)
{
    const VN_NurbsDir to = elevated(curve->dir);
    if (!to.knots)
        return nullptr;

    __VN_NurbsCrv *result = VN_nurbsCrvCopy(curve);
    if (!result)
        free(to.knots);
    else if (!vn_nurbsCrvRewrite(result, to))
        VN_nurbsCrvDispose(&result);
    return result;
}

VN_NurbsSrf *VN_nurbsSrfElevateDegree(const VN_NurbsSrf *srf)
{
    const VN_NurbsDir to = elevated(srf->uDir);
    if (!to.knots)
        return nullptr;

    VN_NurbsSrf *result = VN_nurbsSrfCopy(srf);
    if (!result)
        free(to.knots);
    else if (!vn_nurbsSrfRewrite(result, VN_REWRITE_U, to))
        VN_nurbsSrfDispose(&result);
    return result;
}
