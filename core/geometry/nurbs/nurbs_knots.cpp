/*
 * Checks, copies and searches the knots of one direction, and chooses the parameters at which it
 * is sampled. The fields start and end repeat two entries of the knot array, so they have to be
 * set again whenever the knots or the order change; the span search clamps to them. Both sampling
 * functions take their density from SpanDensity. The one state kept between calls is a guess in
 * the span search, held by each thread, which affects speed but not the result.
 */
#include "core/geometry/nurbs/nurbs_span.h"

#include <algorithm>
#include <stdlib.h>

#include "core/system/alloc.h"

bool vn_nurbsKnotsUsable(const VN_NurbsDir &dir)
{
    if (!vn_nurbsDirFilled(dir))
        return false;
    // NaN compares false with everything, so the order test alone would let it through; hence the
    // test for finite values. Equal neighbours are allowed, as they are multiple knots.
    for (int i = 0; i < dir.noKnots; ++i)
        if (!std::isfinite(dir.knots[i]) || (i > 0 && dir.knots[i] < dir.knots[i - 1]))
            return false;
    return dir.knots[vn_firstKnot(dir)] < dir.knots[vn_lastKnot(dir)];
}

// The range may be narrower than the knots allow, but not wider, and there is no tolerance.
bool vn_nurbsDirValid(const VN_NurbsDir *dir)
{
    return vn_nurbsKnotsUsable(*dir) && dir->start < dir->end &&
           dir->start >= dir->knots[vn_firstKnot(*dir)] && dir->end <= dir->knots[vn_lastKnot(*dir)];
}

void vn_nurbsDirSetRange(VN_NurbsDir *dir)
{
    dir->start = dir->knots[vn_firstKnot(*dir)];
    dir->end = dir->knots[vn_lastKnot(*dir)];
}

bool vn_nurbsDirCopy(const VN_NurbsDir &from, VN_NurbsDir *to)
{
    *to = from;
    // Until the new array exists, both directions would own the same one. The array that `to` had
    // before isn't freed here.
    to->knots = nullptr;
    if (!from.knots || from.noKnots <= 0) {
        to->noKnots = 0;
        return true;
    }

    to->knots = vn_knotsAllocate(from.noKnots);
    if (!to->knots)
        to->noKnots = 0;
    else
        std::copy_n(from.knots, from.noKnots, to->knots);
    return to->knots;
}

void VN_nurbsTransferDirKnots(const VN_NurbsDir *from, VN_NurbsDir *to)
{
    std::copy_n(from->knots, std::min(from->noKnots, to->noKnots), to->knots);
    to->start = from->start;
    to->end = from->end;
}

void vn_nurbsClampFactor(double *u, VN_NurbsDir *dir)
{
    *u = *u > dir->end ? dir->end : *u < dir->start ? dir->start : *u;
}

// --- spans

int vn_nurbsInterv(const VN_NurbsDir *dir, double u, int open)
{
    constexpr double TOP = 1e-5;
    const double *knots = dir->knots;
    const int low = open ? dir->order - 2 : 0;
    const int high = open ? dir->noKnots - dir->order + 1 : dir->noKnots - 1;
    u = std::min(std::max(u, dir->start), dir->end);

    // The search below works with half-open spans and could end in one without length if inner
    // knots coincide with the last. Here u gets the last span that has a length.
    if (std::fabs(u - knots[high]) < TOP) {
        // Spans without length are skipped.
        int span = high - 1;
        while (span > low && (dir->closed ? std::fabs(u - knots[span]) < TOP : knots[span] == knots[high]))
            --span;
        return span;
    }

    // Curves are mostly evaluated in order, so the last span found or the next one is likely.
    static thread_local int last;
    // The guess may stem from another curve, so it counts only if it is within this direction's
    // limits and really contains u.
    for (int span = last; span <= last + 1; ++span)
        if (span >= low && span < high && knots[span] <= u && u < knots[span + 1])
            return last = span;

    // Of several equal knots this finds the last, so the span has a length.
    return last = int(std::upper_bound(knots + low + 1, knots + high, u) - knots) - 1;
}

void VN_nurbsKnotsCorrectMultAndValue(const VN_NurbsDir *dir, double *u, int span, int *times)
{
    // The end of the range belongs to the span before it.
    if (std::fabs(*u - dir->end) < NURBS_SAME) {
        span = dir->noKnots - 1;
        while (span > 0 && dir->knots[span] - dir->end > NURBS_SAME)
            --span;
    }
    if (std::fabs(*u - dir->knots[span]) >= NURBS_SAME)
        return;

    // In a closed direction, copies of the first knot may be at the end of the array.
    *u = dir->knots[span];
    // A knot may occur at most order - 1 times. With order 4 and a knot that is there twice, a
    // request for 3 becomes 1. The result can be 0, which prepareInsertion() rejects.
    int room = dir->order - 1;
    const int lowest = dir->closed ? span - dir->noPoints : 0;
    for (int i = span; i >= lowest && std::fabs(vn_knotAt(*dir, i) - *u) < NURBS_SAME; --i)
        --room;
    *times = std::min(*times, room);
}

// --- creases

std::vector<double> vn_nurbsCreases(const VN_NurbsDir &dir)
{
    const int degree = dir.order - 1;
    const int end = dir.closed ? dir.noKnots - 1 : dir.noKnots - degree;
    std::vector<double> result;
    for (int i = dir.closed ? 0 : degree; i < end;) {
        int equalKnots = 1;
        while (i + equalKnots < end && dir.knots[i + equalKnots] - dir.knots[i] < NURBS_SAME)
            ++equalKnots;
        if (equalKnots >= degree)
            result.push_back(dir.knots[i]);
        i += equalKnots;
    }
    return result;
}

double vn_nurbsBeforeCrease(const VN_NurbsDir &dir, double crease)
{
    const auto knot =
        int(std::lower_bound(dir.knots, dir.knots + dir.noKnots, crease - NURBS_SAME) - dir.knots);
    // The step back is 1% of the span before the crease, at most 0.001: for a span of 0.05 it is
    // 0.0005. At the first knot of an open direction it is 0.
    const double span = knot > 0 || dir.closed ? crease - vn_knotAt(dir, knot - 1) : 0.0;
    return crease - std::min(0.001, 0.01 * span);
}

// --- samples

// A limit, since a damaged file can ask for any number.
static constexpr int64_t MOST_SAMPLES = 1 << 17;

namespace
{
// Decides how densely each span is sampled
struct SpanDensity {
    const VN_NurbsDir &dir;
    int64_t steps;
    double mean; // mean length of a span

    SpanDensity(const VN_NurbsDir &dir, int64_t steps) : dir(dir), steps(std::max<int64_t>(steps, 1))
    {
        double sum = 0.0;
        int counted = 0;
        // Tiny spans would pull the mean down and make ordinary spans look long.
        for (int i = vn_firstKnot(dir); i < vn_lastKnot(dir); ++i)
            if (length(i) > 0.01) {
                sum += length(i);
                ++counted;
            }
        mean = std::max(counted ? sum / counted : 0.0, 0.1);
    }

    double length(int span) const { return dir.knots[span + 1] - dir.knots[span]; }

    int64_t samples(int span) const
    {
        if (!(length(span) > NURBS_SAME))
            return 0;
        // A span longer than four times the mean gets four times the steps. With nine spans of 1
        // and one of 11, the mean is 2, so only the last exceeds 8.
        return 4.0 * steps < length(span) * (steps / mean) ? 4 * steps : steps;
    }
};
} // namespace

std::vector<double> vn_nurbsSampleParams(const VN_NurbsDir &dir, int64_t steps)
{
    // In a linear direction with one step, only the knots are needed, however long a span is.
    const SpanDensity density(dir, steps);
    const bool onlyKnots = dir.order == 2 && density.steps == 1;
    const int first = vn_firstKnot(dir), last = vn_lastKnot(dir);
    const auto samplesOf = [&](int span) {
        return onlyKnots ? std::min<int64_t>(density.samples(span), 1) : density.samples(span);
    };

    int64_t total = 1;
    for (int span = first; span < last; ++span)
        total += samplesOf(span);
    if (total > MOST_SAMPLES)
        return {};

    std::vector<double> params;
    params.reserve(total);
    // Each span adds its start but not its end, so no knot is doubled. Spans of 1 and 2 with two
    // steps give 0, 0.5, 1, 2 and, from the line after the loop, 3.
    for (int span = first; span < last; ++span)
        for (int64_t i = 0, count = samplesOf(span); i < count; ++i)
            params.push_back(dir.knots[span] + i * density.length(span) / count);
    params.push_back(dir.knots[last]);
    return params;
}

void VN_SampleKnotVector(const VN_NurbsDir *dir, int steps, double **params, int *count)
{
    // Both outputs stay untouched here, so the caller has to initialise them. Too many samples
    // give a count of 0.
    if (!dir || !dir->knots)
        return;

    const std::vector<double> samples = vn_nurbsSampleParams(*dir, steps);
    *params = vn_knotsAllocate(int(samples.size()));
    *count = *params ? int(samples.size()) : 0;
    std::copy_n(samples.begin(), *count, *params);
}

int VN_samplesPerKnot(const VN_NurbsDir *dir, int steps, double **counts, int *spans)
{
    const SpanDensity density(*dir, steps);
    const int first = vn_firstKnot(*dir);
    *spans = std::max(vn_lastKnot(*dir) - first, 0);
    *counts = vn_knotsAllocate(*spans);
    if (!*counts)
        *spans = 0;

    // The sum leaves out the closing knot, which vn_nurbsSampleParams() adds.
    int64_t total = 0;
    for (int i = 0; i < *spans; ++i)
        total += int64_t((*counts)[i] = double(density.samples(first + i)));
    return int(std::min<int64_t>(total, INT32_MAX));
}
