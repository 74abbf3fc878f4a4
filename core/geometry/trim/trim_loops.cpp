/*
 * Turns the trims of a surface into closed loops of (u, v) points, ready to be cut into polygons
 * along lines of constant v and columns of constant u. The loops lie one after another in a single
 * point array, with the end index of each in `ends`; the first point is not repeated. Points are
 * scaled and snapped to a grid, so edges shared by two loops coincide. The turns of the loops then
 * add lines and columns, and splitting the edges at the columns has to follow, or the added
 * columns would be missed.
 */
#include "core/geometry/trim/trim_loops.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/loop_curves.h"

// --- loops

static double onGrid(double parameter)
{
    constexpr double GRID = 2e-5;
    // Rounds to the nearest multiple: 0.100013 is 5000.65 steps, plus 0.5 and truncated 5001,
    // which gives 0.10002.
    return GRID * std::trunc(parameter / GRID + 0.5);
}

double vn_trimScale(const VN_NurbsDir &dir)
{
    // A range shorter than 1 is stretched to length 1, so that the fixed grid and tolerances stay
    // fine enough for it: 0 to 0.25 gets the factor 4, 0 to 3 keeps 1.
    return 1.0 / std::min(dir.end - dir.start, 1.0);
}

static double onGrid(double parameter, const VN_NurbsDir &dir)
{
    const double scale = vn_trimScale(dir);
    // The ends of the range need not be on the grid, so rounding could step past them; the clamp
    // brings the point back to the border.
    return std::clamp(onGrid(parameter * scale), dir.start * scale, dir.end * scale);
}

static bool isSame(const VN_Dpoint2D &a, const VN_Dpoint2D &b)
{
    return std::fabs(a.u - b.u) <= TRIM_SAME && std::fabs(a.v - b.v) <= TRIM_SAME;
}

// Returns twice the area, positive if the loop turns left
static double area(const VN_Dpoint2D *points, int count)
{
    double sum = 0.0;
    // Sums cross products of neighbouring points, taken relative to the first point. The unit
    // square (0,0), (1,0), (1,1), (0,1) gives 0 + 0 + 1 + 1 = 2. Without points the loop doesn't
    // run and the sum is 0.
    for (int i = 0, before = count - 1; i < count; before = i++)
        sum += (points[before].u - points[0].u) * (points[i].v - points[0].v) -
               (points[i].u - points[0].u) * (points[before].v - points[0].v);
    return sum;
}

static void addTrim(const VN_NurbsSrf &srf, const VN_NurbsCompCrv &trim, vn_Loops *loops)
{
    std::vector<VN_Dpoint2D> &points = loops->points;
    const size_t first = points.size();
    for (const VN_Dpoint2D &sample : vn_compositePoints(trim, VN_WITHOUT_LAST_POINT)) {
        const VN_Dpoint2D point = {onGrid(sample.u, srf.uDir), onGrid(sample.v, srf.vDir)};
        // Snapping can make neighbouring samples coincide; only the first of them is kept, so no
        // edge has zero length.
        if (points.size() == first || !isSame(points.back(), point))
            points.push_back(point);
    }
    while (points.size() > first + 1 && isSame(points.back(), points[first]))
        points.pop_back();

    const double size = area(points.data() + first, int(points.size() - first));
    // A trim that collapsed to a point or a line, or has no samples, is taken out again and gets
    // no entry in `ends`.
    if (std::fabs(size) < TRIM_SAME * TRIM_SAME) {
        points.resize(first);
        return;
    }
    // Boundaries have to turn left and holes right, so the inside of the surface is on the left of
    // both. The reversal leaves the first point in its place.
    if ((size > 0.0) != (trim.boundary != 0))
        std::reverse(points.begin() + int64_t(first) + 1, points.end());
    loops->ends.push_back(int(points.size()));
}

vn_Loops vn_trimLoops(const VN_NurbsSrf &srf, std::vector<int> *trims)
{
    vn_Loops loops;
    std::vector<int> numbers;
    const bool isBounded = std::any_of(srf.trims, srf.trims + srf.noTrims,
                                       [](const VN_NurbsCompCrv *trim) { return trim && trim->boundary; });
    // The full rectangle is the outer loop if no trim is a boundary, or if trim 0 stands for the
    // border. In the latter case it gets number 0 and the loop below starts at trim 1; otherwise
    // its number is -1.
    if (srf.autoBorder || !isBounded) {
        const auto first = [](const VN_NurbsDir &dir) {
            return dir.knots[vn_firstKnot(dir)] * vn_trimScale(dir);
        };
        const auto last = [](const VN_NurbsDir &dir) {
            return dir.knots[vn_lastKnot(dir)] * vn_trimScale(dir);
        };
        loops.points = {{first(srf.uDir), first(srf.vDir)},
                        {last(srf.uDir), first(srf.vDir)},
                        {last(srf.uDir), last(srf.vDir)},
                        {first(srf.uDir), last(srf.vDir)}};
        loops.ends = {4};
        numbers = {srf.autoBorder ? 0 : -1};
    }
    for (int i = srf.autoBorder ? 1 : 0; i < srf.noTrims; ++i) {
        if (srf.trims[i])
            addTrim(srf, *srf.trims[i], &loops);
        // Grows only if a loop was added, so `numbers` stays parallel to `ends`. If trim 0 is a
        // boundary, trim 1 collapses and trim 2 is a hole, the result is {0, 2}.
        numbers.resize(loops.ends.size(), i);
    }
    if (trims)
        *trims = std::move(numbers);
    return loops;
}

// --- lines and columns

// Inserts new samples, except those that coincide with present ones or lie beyond the ends.
static void merge(std::vector<double> added, std::vector<double> *samples)
{
    std::sort(added.begin(), added.end());
    std::vector<double> merged;
    merged.reserve(samples->size() + added.size());
    size_t next = 0;
    for (const double sample : *samples) {
        // `samples` must be rising. Values before the first sample are passed over while `merged`
        // is empty, and those beyond the last are never reached: {0, 1} with -0.5, 0.3, 0.3 and 2
        // becomes {0, 0.3, 1}.
        for (; next < added.size() && added[next] <= sample + TRIM_SAME; ++next)
            if (!merged.empty() && added[next] > merged.back() + TRIM_SAME &&
                added[next] < sample - TRIM_SAME)
                merged.push_back(added[next]);
        merged.push_back(sample);
    }
    samples->swap(merged);
}

// Finds where lines are needed. Between two lines, a loop must not turn back in u or have a vertical part that leads
// up, since polygons are triangulated from left to right and from top to bottom. So where the loop is vertical and then
// turns back, a line is added at the end of the vertical part, and for a long part at both ends.
static void findTurns(const VN_Dpoint2D *points, int count, std::vector<double> *lines,
                      std::vector<double> *columns)
{
    constexpr double LONG = 0.005;
    const auto direction = [&](int i) {
        const double step = points[(i + 1) % count].u - points[i % count].u;
        return std::fabs(step) <= TRIM_SAME ? 0 : step > 0.0 ? 1 : -1;
    };

    int start = 0;
    // Starts at a step that isn't vertical, so that no vertical part is split between the
    // beginning and the end of the walk.
    while (start < count && direction(start) == 0)
        ++start;
    for (int before = start, after; before < start + count; before = after) {
        after = before + 1;
        while (after < start + count && direction(after) == 0)
            ++after;

        // `before` and `after` are the steps on either side of a vertical part that leads from
        // `from` to `to`. Without such a part both are the same point. The indices wrap, so the
        // last step is compared with the first.
        const VN_Dpoint2D &from = points[(before + 1) % count], &to = points[after % count];
        const bool turns = direction(before) != direction(after), upright = after > before + 1;
        if (turns || upright)
            lines->push_back(to.v);
        if (upright && (!turns || std::fabs(to.v - from.v) > LONG))
            lines->push_back(from.v);
        // A sharp tip also gets a column through it.
        if (turns && !upright)
            columns->push_back(to.u);
    }
}

void vn_addLinesAtTurns(const vn_Loops &loops, std::vector<double> *lines, std::vector<double> *columns)
{
    std::vector<double> newLines, newColumns;
    for (int i = 0; i < loops.count(); ++i)
        findTurns(&loops.points[loops.begin(i)], loops.ends[i] - loops.begin(i), &newLines, &newColumns);
    merge(std::move(newLines), lines);
    merge(std::move(newColumns), columns);
}

// Always computed from left to right, so that two loops with a common edge are bent in the same places.
static void addEdge(const VN_Dpoint2D &from, const VN_Dpoint2D &to, const std::vector<double> &columns,
                    std::vector<VN_Dpoint2D> *points)
{
    // `to` is left out, since the next edge of the loop begins with it.
    points->push_back(from);
    const bool right = from.u < to.u;
    const VN_Dpoint2D &low = right ? from : to, &high = right ? to : from;
    const auto first = std::upper_bound(columns.begin(), columns.end(), low.u + TRIM_SAME),
               last = std::lower_bound(first, columns.end(), high.u - TRIM_SAME);
    const auto add = [&](double u) {
        const double rise = (high.v - low.v) * ((u - low.u) / (high.u - low.u));
        // A level edge keeps its exact v, which may be a border value off the grid.
        points->push_back({u, rise == 0.0 ? low.v : onGrid(low.v + rise)});
    };
    if (right)
        std::for_each(first, last, add);
    else
        std::for_each(std::reverse_iterator(last), std::reverse_iterator(first), add);
}

void vn_splitAtColumns(const std::vector<double> &columns, vn_Loops *loops)
{
    vn_Loops split;
    split.points.reserve(loops->points.size() + columns.size());
    for (int i = 0; i < loops->count(); ++i) {
        const int begin = loops->begin(i), end = loops->ends[i];
        // The last point is joined to the first. Loops keep their number and order, so trim
        // numbers from vn_trimLoops still fit.
        for (int k = begin; k < end; ++k)
            addEdge(loops->points[k], loops->points[k + 1 < end ? k + 1 : begin], columns, &split.points);
        split.ends.push_back(int(split.points.size()));
    }
    *loops = std::move(split);
}
