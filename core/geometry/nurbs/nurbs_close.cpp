#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/point_numbers.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// Opening and closing of directions. A curve is treated like a surface with one column.

namespace
{

struct Rows {
    VN_NurbsDir &dir;
    VN_NurbsPoint *&points;
    int32_t &uniformity;
    int columns;
    std::function<void()> clamp;                        // vn_nurbsCrvClamp or vn_nurbsSrfClamp
    std::function<bool(const VN_NurbsDir &to)> rewrite; // vn_nurbsCrvRewrite or vn_nurbsSrfRewrite
};
} // namespace

// Drops the knots, so that the parametrisation makes new ones.
static void dropKnots(VN_NurbsDir &dir)
{
    free(dir.knots);
    dir.knots = nullptr;
    dir.noKnots = 0;
}

static void replaceKnots(VN_NurbsDir &dir, const std::vector<double> &knots)
{
    dropKnots(dir);
    dir.knots = vn_knotsAllocate(int(knots.size()));
    if (!dir.knots)
        return;
    dir.noKnots = int(knots.size());
    std::copy(knots.begin(), knots.end(), dir.knots);
}

static void keepFirstRows(const Rows &rows, int count)
{
    const int64_t first = int64_t(count) * rows.columns, end = int64_t(rows.dir.noPoints) * rows.columns;
    if (VN_gblIndex)
        std::fill(VN_gblIndex + first, VN_gblIndex + end, -1);
    rows.dir.noPoints = count;
}

// --- linear mode: adds or removes a straight piece between the ends

static bool closeLinearly(const Rows &rows)
{
    const int uniformity = rows.uniformity;
    rows.clamp();

    VN_NurbsDir &dir = rows.dir;
    const int added = dir.order - 2, columns = rows.columns;
    const int64_t old = int64_t(dir.noPoints) * columns, total = old + int64_t(added) * columns;
    if (total > INT32_MAX)
        return false;
    auto *points =
        static_cast<VN_NurbsPoint *>(VN_realloc(rows.points, size_t(total) * sizeof(VN_NurbsPoint)));
    if (!points)
        return false;
    rows.points = points;

    for (int column = 0; column < columns; ++column) {
        const VN_NurbsPoint &first = points[column], &last = points[old - columns + column];
        const VN_Dvector from = vn_cartesian(last), offset = vn_cartesian(first) - from;
        const double w = (first.w + last.w) / 2.0;
        for (int i = 1; i <= added; ++i) {
            const VN_Dvector position = from + offset * (double(i) / (added + 1));
            points[old + int64_t(i - 1) * columns + column] = {position.x * w, position.y * w, position.z * w,
                                                               w, 0};
        }
    }

    // This span must have a length even if the ends meet, or too many knots would be equal.
    double span = length(vn_cartesian(points[0]) - vn_cartesian(points[old - columns]));
    if (uniformity == VN_KNOTS_CENTRIPETAL)
        span = std::sqrt(span);
    std::vector<double> knots(dir.knots, dir.knots + dir.noKnots);
    const double range[] = {knots.back() - knots.front()};
    span = uniformity == VN_KNOTS_UNIFORM ? 1.0 : std::max(span, vn_nurbsLeastLegLength(range));
    knots.push_back(knots.back() + span);
    replaceKnots(dir, knots);
    dir.noPoints += added;
    rows.uniformity = VN_KNOTS_NON_UNIFORM;
    return true;
}

static bool openLinearly(const Rows &rows)
{
    VN_NurbsDir &dir = rows.dir;
    const int order = dir.order, removed = order - 2, least = 2 * order - 2;
    if (dir.noPoints < least) {
        vn_printMessage(VN_SEVERITY_WARNING, "To open it linearly you must have at least %d points.", least);
        return false;
    }

    std::vector<double> knots(dir.knots, dir.knots + dir.noPoints);
    std::fill_n(knots.begin(), removed, knots[removed]);
    std::fill_n(knots.end() - removed, removed, knots[knots.size() - removed - 1]);
    keepFirstRows(rows, dir.noPoints - removed);
    rows.uniformity = VN_KNOTS_NON_UNIFORM;

    // If too many knots are equal at an end, the end would be cut off, so new knots are needed.
    const auto isSame = [](double a, double b) { return std::fabs(a - b) < NURBS_SAME; };
    if (isSame(knots[0], knots[order - 1]) || isSame(knots.back(), knots[knots.size() - order]))
        dropKnots(dir);
    else
        replaceKnots(dir, knots);
    return true;
}

// --- normal mode: the control points stay, and the shape changes

// Returns the mean distance from each row to the next one, and from the last to the first
static std::vector<double> legsAround(const Rows &rows)
{
    const int count = rows.dir.noPoints, columns = rows.columns;
    std::vector<double> legs(count);
    for (int row = 0; row < count; ++row) {
        const VN_NurbsPoint *from = rows.points + int64_t(row) * columns;
        const VN_NurbsPoint *to = rows.points + int64_t((row + 1) % count) * columns;
        for (int column = 0; column < columns; ++column)
            legs[row] += length(vn_cartesian(to[column]) - vn_cartesian(from[column])) / columns;
    }
    const double shortest = vn_nurbsLeastLegLength(legs);
    for (double &leg : legs)
        leg = std::max(leg, shortest);
    return legs;
}

// Keeps the knots inside the range. The others are spaced like the control polygon there.
static void closeKnots(const Rows &rows)
{
    VN_NurbsDir &dir = rows.dir;
    const int order = dir.order, count = dir.noPoints;
    const std::vector<double> legs = legsAround(rows);
    const auto legsFrom = [&](int first) {
        double sum = 0.0;
        for (int i = 0; i < order - 1; ++i)
            sum += legs[(first + i) % count];
        return sum;
    };

    double total = 0.0;
    for (int i = 0; i <= count - order; ++i)
        total += legsFrom(i);
    const double scale = (dir.knots[count - 1] - dir.knots[order - 2]) / total;

    std::vector<double> knots(dir.knots, dir.knots + count);
    for (int i = order - 3, leg = count - 1; i >= 0; --i, --leg)
        knots[i] = knots[i + 1] - legsFrom(leg) * scale;
    knots.push_back(knots.back() + legsFrom(count - order + 1) * scale);
    replaceKnots(dir, knots);
}

// Chooses a range that starts and ends where the first and the last control points alone define the shape.
static void openKnots(const Rows &rows)
{
    VN_NurbsDir &dir = rows.dir;
    const int order = dir.order, last = dir.noKnots - 1;
    const auto hasLength = [&](int span) { return dir.knots[span + 1] - dir.knots[span] > NURBS_SAME; };

    int start = 0;
    for (int passed = 0; start < last && passed < order - 2; ++start)
        passed += hasLength(start);
    while (start < last && !hasLength(start))
        ++start;

    int end = last - 1, missing = order - 2; // number of copies of the last knot to be added
    while (end > 0 && !hasLength(end))
        --end;
    for (; end > 0 && !hasLength(end - 1); --end)
        --missing;
    if (end <= start || missing < 0)
        return dropKnots(dir);

    std::vector<double> knots(order - 1, dir.knots[start]);
    knots.insert(knots.end(), dir.knots + start + 1, dir.knots + end + order - 1 - missing);
    knots.insert(knots.end(), missing, dir.knots[end]);
    keepFirstRows(rows, int(knots.size()) - order + 2);
    replaceKnots(dir, knots);
}

// --- smooth mode: the part that is left keeps its shape

// Returns the open direction that is left of a closed one. *first is the old number of its first control point
static VN_NurbsDir smoothlyOpened(const VN_NurbsDir &dir, int *first)
{
    const int order = dir.order, last = dir.noKnots - 1;
    const auto hasLength = [&](int span) { return dir.knots[span + 1] - dir.knots[span] > NURBS_SAME; };

    int from = 0, to = last - 1;
    for (int passed = 0; from < last && passed < order - 2; ++from)
        passed += hasLength(from);
    while (to > 0 && !hasLength(to))
        --to;
    if (from > to)
        std::swap(from, to);

    // If nothing lies between the two ends, the whole closed shape is kept.
    const double start = dir.knots[from];
    const bool isWhole = dir.knots[to] - start <= NURBS_SAME;
    const double end = isWhole ? start + dir.knots[last] - dir.knots[0] : dir.knots[to];
    while (vn_knotAt(dir, from + 1) - start <= NURBS_SAME)
        ++from;
    *first = from - order + 2;

    std::vector<double> knots(order - 1, start);
    for (int i = from + 1; end - vn_knotAt(dir, i) > NURBS_SAME; ++i)
        knots.push_back(vn_knotAt(dir, i));
    knots.insert(knots.end(), order - 1, end);

    VN_NurbsDir opened = dir;
    opened.knots = nullptr;
    opened.closed = 0;
    replaceKnots(opened, knots);
    opened.noPoints = opened.noKnots - order + 2;
    if (opened.knots)
        vn_nurbsDirSetRange(&opened);
    return opened;
}

static bool openSmoothly(const Rows &rows)
{
    const int old = rows.dir.noPoints, columns = rows.columns;
    std::vector<uint32_t> flags;
    for (int64_t i = 0; i < int64_t(old) * columns; ++i)
        flags.push_back(rows.points[i].flags);

    int first;
    const VN_NurbsDir opened = smoothlyOpened(rows.dir, &first);
    if (!opened.knots || !rows.rewrite(opened))
        return false;

    if (VN_gblIndex)
        std::fill_n(VN_gblIndex, flags.size(), -1);
    for (int row = rows.dir.noPoints - 1; row >= 0; --row)
        for (int column = 0; column < columns; ++column) {
            const int64_t from = int64_t(vn_wrapped(first + row, old)) * columns + column;
            const int64_t to = int64_t(row) * columns + column;
            rows.points[to].flags = flags[from];
            if (VN_gblIndex)
                VN_gblIndex[from] = int32_t(to);
        }
    return true;
}

// --- all modes together

// Returns false if refused. Otherwise the direction is opened or closed, and its knots either fit or are dropped.
static bool toggle(const Rows &rows, int mode)
{
    VN_NurbsDir &dir = rows.dir;
    const bool isClosed = dir.closed;
    if (!vn_nurbsKnotsUsable(dir))
        dropKnots(dir);
    else if (mode == VN_CLOSE_LINEAR) {
        if (!(isClosed ? openLinearly(rows) : closeLinearly(rows)))
            return false;
    } else if (mode == VN_CLOSE_SMOOTH && isClosed) {
        if (!openSmoothly(rows))
            return false;
    } else if (mode == VN_CLOSE_SMOOTH || rows.uniformity != VN_KNOTS_NON_UNIFORM)
        dropKnots(dir);
    else if (isClosed)
        openKnots(rows);
    else
        closeKnots(rows);

    dir.closed = !isClosed;
    return true;
}

void VN_nurbsCrvClose(__VN_NurbsCrv *curve, int mode)
{
    if (!curve)
        return;

    const Rows rows = {curve->dir,
                       curve->points,
                       curve->uniformity,
                       /*columns=*/1,
                       [=] { vn_nurbsCrvClamp(curve); },
                       [=](const VN_NurbsDir &to) { return vn_nurbsCrvRewrite(curve, to); }};
    if (!toggle(rows, mode))
        return;

    VN_knotsCrvReparametrization(curve);
    vn_nurbsCrvDropLengths(curve);
}

void VN_nurbsSrfClose(VN_NurbsSrf *srf, int mode)
{
    if (!srf)
        return;

    const Rows rows = {srf->vDir,
                       srf->points,
                       srf->uniformity,
                       srf->uDir.noPoints,
                       [=] { vn_nurbsSrfClamp(srf, VN_NURBS_V); },
                       [=](const VN_NurbsDir &to) { return vn_nurbsSrfRewrite(srf, VN_REWRITE_V, to); }};
    if (!toggle(rows, mode))
        return;

    srf->noPoints = srf->uDir.noPoints * srf->vDir.noPoints;
    VN_knotsSrfReparametrization(srf);
}
