/*
 * Turns the trims and projected curves of a surface into polylines in its parameters, and lets a
 * single one be extracted, highlighted or deleted by its number. Trims can also be shown without
 * their parts along the border; the runs that remain are linked across the seams into the curves
 * that a user sees. Both that display and the deletion of such a curve get their numbering from
 * cutsOf, so an index is valid only while the trims stay unchanged. Deleting does not edit the
 * curve: it finds the missing piece of surface next to it and unites it with the region that is
 * left.
 */
#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/surface_trims.h"
#include "core/system/alloc.h"
#include "core/system/genlist.h"

// Access to the single trim and projected curves of a surface: display, extraction and deletion.

// --- conversion to polylines

// Adds points on long edges, since they are curved on the surface.
static std::vector<VN_Dpoint2D> withBends(const VN_NurbsSrf &srf, const std::vector<VN_Dpoint2D> &points,
                                          bool closed)
{
    // Measured in the unit square, so that the spacing does not depend on the knots. An edge of
    // 0.1 gives 1 + int(6.4) = 7 pieces.
    constexpr double LONGEST = 1.0 / 64;
    std::vector<VN_Dpoint2D> result;
    const size_t count = points.size();
    // An open line has no edge from the last point to the first. It gets its last point after the
    // loop, while a closed one does not repeat its first.
    for (size_t i = 0; i + !closed < count; ++i) {
        const VN_Dpoint2D &a = points[i], &b = points[(i + 1) % count];
        const VN_Dpoint2D from = vn_toUnitSquare(srf, a), to = vn_toUnitSquare(srf, b);
        const int pieces = 1 + int(std::max(std::fabs(to.u - from.u), std::fabs(to.v - from.v)) / LONGEST);
        for (int k = 0; k < pieces; ++k)
            result.push_back({a.u + (b.u - a.u) * k / pieces, a.v + (b.v - a.v) * k / pieces});
    }
    if (!closed && count > 0)
        result.push_back(points.back());
    return result;
}

// Takes the highest values of all curves and of the line itself, so that calls for several
// composites add up, as in lineOf.
static void setStyle(const VN_NurbsCompCrv &composite, __VN_NurbsCrv *line)
{
    for (int i = 0; i < composite.count; ++i) {
        line->dir.order = std::max(line->dir.order, composite.curves[i]->dir.order);
        line->noStep = std::max(line->noStep, composite.curves[i]->noStep);
    }
}

enum CurveKind : bool { PROJECTED_CURVES, TRIMS };

// A trim is always closed, a projected curve only if it consists of a single closed curve. `count`
// stays 0 if there is no memory for the array.
static __VN_NurbsCrv **linesOf(const VN_NurbsSrf &srf, bool trims, int *count)
{
    const VN_NurbsCompCrv *const *composites = trims ? srf.trims : srf.projs;
    const int nbComposites = trims ? srf.noTrims : srf.noProjs;
    auto **lines = static_cast<__VN_NurbsCrv **>(VN_calloc(unsigned(nbComposites), sizeof(__VN_NurbsCrv *)));
    *count = 0;
    for (int i = 0; lines && i < nbComposites; ++i) {
        const VN_NurbsCompCrv &composite = *composites[i];
        const bool closed = trims || (composite.count == 1 && composite.curves[0]->dir.closed);
        __VN_NurbsCrv *line =
            vn_polyline(withBends(srf, vn_compositePoints(composite, !closed), closed), closed);
        if (line)
            setStyle(composite, line);
        // A line that could not be made is entered as null, so that the index remains the number
        // of the trim or projected curve.
        lines[(*count)++] = line;
    }
    return lines;
}

__VN_NurbsCrv **VN_nurbsSrfGetTrimCrv(VN_NurbsSrf *srf, int *count)
{
    *count = 0;
    return srf ? linesOf(*srf, TRIMS, count) : nullptr;
}

__VN_NurbsCrv **VN_nurbsSrfGetProjCrv(VN_NurbsSrf *srf, int *count)
{
    *count = 0;
    return srf ? linesOf(*srf, PROJECTED_CURVES, count) : nullptr;
}

// --- trims without the parts along the border

namespace
{
// A part of a loop between two places on the border, or a whole loop
struct Run {
    // Number of the trim that the points come from.
    int loop;
    bool isWhole;
    std::vector<VN_Dpoint2D> points; // in the unit square
};

// A curve as the user sees it: its runs continue across seams
struct Cut {
    std::vector<Run> runs;
    bool closed;
};
} // namespace

// The middle is checked too, since an edge can join two borders through the inside: (0, 0.5) to
// (1, 0.5) has both ends on the border, but not its middle.
static bool isAlongBorder(const VN_Dpoint2D &a, const VN_Dpoint2D &b)
{
    const VN_Dpoint2D middle = {(a.u + b.u) / 2, (a.v + b.v) / 2};
    return vn_isOnBorder(a) && vn_isOnBorder(middle) && vn_isOnBorder(b);
}

// Splits a loop into its stretches off the border. The loop (0, 0), (0.5, 0), (0.5, 0.5), (0, 0.5)
// has its first and last edge on the border and gives one run of the other three points.
static void addRuns(const vn_Outline &loop, std::vector<Run> *runs)
{
    const int count = int(loop.points.size());
    const auto pointAt = [&](int i) { return loop.points[i % count]; };
    int start = 0;
    // Looks for an edge on the border that is followed by one off it. Beginning there ensures that
    // no run is torn apart where the list of points starts.
    while (start < count && !(isAlongBorder(pointAt(start), pointAt(start + 1)) &&
                              !isAlongBorder(pointAt(start + 1), pointAt(start + 2))))
        ++start;
    // Without such a change, the edges are either all off the border or all on it, so the first
    // one decides. A loop that only follows the border gives no run.
    if (start == count) {
        if (!isAlongBorder(pointAt(0), pointAt(1)))
            runs->push_back({loop.source, /*isWhole=*/true, loop.points});
        return;
    }

    for (int i = start + 1; i <= start + count; ++i)
        if (!isAlongBorder(pointAt(i), pointAt(i + 1))) {
            // A new run begins when the edge before was on the border. This holds for the first
            // edge visited off the border, so back() below is a run of this loop.
            if (isAlongBorder(pointAt(i + count - 1), pointAt(i)))
                runs->push_back({loop.source, /*isWhole=*/false, {pointAt(i)}});
            runs->back().points.push_back(pointAt(i + 1));
        }
}

// In a closed direction, two points are the same place if one is at 0, the other at 1, and the
// other coordinate agrees: a run that ends at (1, 0.3) goes on at (0, 0.3).
static bool goesOnAcrossSeam(const VN_NurbsSrf &srf, const VN_Dpoint2D &end, const VN_Dpoint2D &start)
{
    constexpr double SAME = 1e-4;
    const auto joins = [](double a, double b, double along, double otherAlong) {
        return std::fabs(a - b) > 1.0 - SAME && std::fabs(along - otherAlong) < SAME;
    };
    return (srf.uDir.closed && joins(end.u, start.u, end.v, start.v)) ||
           (srf.vDir.closed && joins(end.v, start.v, end.u, start.u));
}

// Returns the curves, whole loops first
static std::vector<Cut> cutsOf(const VN_NurbsSrf &srf)
{
    std::vector<Run> runs;
    for (int i = 0; i < srf.noTrims; ++i)
        addRuns(vn_trimOutline(srf, *srf.trims[i], i), &runs);
    // Keeps the order of the trims within both groups, so that the numbering is the same in each
    // call for the same trims.
    std::stable_partition(runs.begin(), runs.end(), [](const Run &run) { return run.isWhole; });

    std::vector<Cut> cuts;
    std::vector<char> isUsed(runs.size());
    for (size_t i = 0; i < runs.size(); ++i) {
        if (isUsed[i])
            continue;
        Cut cut = {{runs[i]}, runs[i].isWhole};
        // Reads `cut` by reference, so it checks against the end that the curve has reached by
        // now.
        const auto canFollow = [&](size_t k) {
            return !isUsed[k] && !runs[k].isWhole &&
                   goesOnAcrossSeam(srf, cut.runs.back().points.back(), runs[k].points.front());
        };
        // Adds the runs that follow this one, and then those that lead to it.
        for (size_t k = i + 1; !runs[i].isWhole && k < runs.size(); ++k)
            if (canFollow(k)) {
                isUsed[k] = true;
                cut.runs.push_back(runs[k]);
                // Starts the search again, since a run passed over earlier may fit the new end. It
                // ends because each run is used only once.
                k = i;
            }
        for (size_t k = i + 1; !runs[i].isWhole && k < runs.size(); ++k)
            if (!isUsed[k] && !runs[k].isWhole &&
                goesOnAcrossSeam(srf, runs[k].points.back(), cut.runs.front().points.front())) {
                isUsed[k] = true;
                cut.runs.insert(cut.runs.begin(), runs[k]);
                k = i;
            }
        // A single run can also close on itself, such as a line once around a cylinder.
        cut.closed = cut.closed ||
                     goesOnAcrossSeam(srf, cut.runs.back().points.back(), cut.runs.front().points.front());
        cuts.push_back(std::move(cut));
    }
    return cuts;
}

static __VN_NurbsCrv *lineOf(const VN_NurbsSrf &srf, const Cut &cut)
{
    const bool isWhole = cut.runs[0].isWhole;
    std::vector<VN_Dpoint2D> points;
    // By point: the trim it comes from. Kept in step with `points` after each run.
    std::vector<int> loops;
    for (const Run &run : cut.runs) {
        std::vector<VN_Dpoint2D> onSurface;
        for (const VN_Dpoint2D &point : run.points)
            onSurface.push_back(vn_fromUnitSquare(srf, point));
        // Only a whole loop has an edge back to its start. For a run, that edge would lead over
        // the part along the border that was left out.
        onSurface = withBends(srf, onSurface, isWhole);
        // The first point is left out, since both sides of a seam are the same place.
        points.insert(points.end(), onSurface.begin() + (points.empty() ? 0 : 1), onSurface.end());
        loops.resize(points.size(), run.loop);
    }
    // The last point lies across the seam from the first and so is the same place; a closed line
    // must not contain it twice.
    if (cut.closed && !isWhole)
        points.pop_back();

    __VN_NurbsCrv *line = vn_polyline(points, cut.closed);
    if (!line)
        return nullptr;
    // Tells the caller where the line comes from: a whole loop has the number of its trim here,
    // while other lines have -1 and carry the number in the flags of each point.
    line->auxWord = isWhole ? cut.runs[0].loop : -1;
    for (int i = 0; !isWhole && i < line->dir.noPoints; ++i)
        line->points[i].flags = uint32_t(loops[size_t(i)]);
    for (const Run &run : cut.runs)
        setStyle(*srf.trims[run.loop], line);
    return line;
}

__VN_NurbsCrv **VN_nurbsTrimRemvPtsOnBorder(VN_NurbsSrf *srf, int *count)
{
    *count = 0;
    if (!srf || srf->noTrims < 1)
        return nullptr;

    const std::vector<Cut> cuts = cutsOf(*srf);
    auto **lines = static_cast<__VN_NurbsCrv **>(VN_calloc(unsigned(cuts.size()), sizeof(__VN_NurbsCrv *)));
    // As in linesOf, a line that failed stays as null, so that the index still fits the numbering
    // of cutsOf.
    for (size_t i = 0; lines && i < cuts.size(); ++i)
        lines[(*count)++] = lineOf(*srf, cuts[i]);
    return lines;
}

// --- extraction and highlighting

__VN_NurbsCrv *VN_nurbsSrfExtractTrimCurve(VN_NurbsSrf *srf, int index, __VN_NurbsCrv **curves)
{
    // `index` has to lie within `curves`, whose length is not known here.
    if (!srf || index < 0 || !curves || !curves[index])
        return nullptr;
    const __VN_NurbsCrv &line = *curves[index];
    const int count = line.dir.noPoints;
    __VN_NurbsCrv *curve = line.dir.closed ? VN_nurbsCompGetClosedNC(count) : VN_nurbsCompGetOpenNC(count);
    if (!curve)
        return nullptr;
    // The line is in surface parameters; evaluating the surface at its points gives the curve in
    // space. That is why withBends puts enough points on long edges.
    for (int i = 0; i < count; ++i) {
        const VN_DblPnt position = VN_nurbsSrfValue(srf, line.points[i].x, line.points[i].y);
        curve->points[i] = {position.x, position.y, position.z, 1.0, 0};
    }
    return vn_fittedCurve(curve, {line.dir.order, line.noStep}, "extracted curve");
}

void VN_nurbsSrfHighlightTrimCurve(VN_NurbsSrf *srf, int index, int on, int exclusive)
{
    // Kept from call to call, so that an exclusive highlight can take back the one before.
    static int highlighted = 0;
    if (!srf || !srf->curveList2)
        return;

    // The flag works the other way round: a highlighted curve is one without VN_NURBS_PLAIN.
    const auto setPlain = [&](int number, bool plain) {
        GenListElem *elem = number < 0 ? nullptr : VN_genListFindNth(srf->curveList2, number);
        if (auto *curve = static_cast<__VN_NurbsCrv *>(VN_genListElemGetData(elem)))
            curve->flags = plain ? curve->flags | VN_NURBS_PLAIN : curve->flags & ~VN_NURBS_PLAIN;
    };
    // The earlier curve is reset first, so that a curve highlighted twice in a row ends up
    // highlighted.
    if (on && exclusive)
        setPlain(highlighted, true);
    setPlain(index, !on);
    highlighted = index;
}

// --- deletion

int VN_nurbsProjectedCurveDelete(VN_NurbsSrf *srf, int index)
{
    if (!srf || index < 0 || index >= srf->noProjs)
        return 0;
    VN_nurbsCompDispose(&srf->projs[index]);
    // Closes the gap, so the numbers of all later projected curves drop by one.
    std::move(srf->projs + index + 1, srf->projs + srf->noProjs, srf->projs + index);
    if (--srf->noProjs == 0) {
        free(srf->projs);
        srf->projs = nullptr;
    }
    return 1;
}

// Tests only the middle of the first edge of the run. The ends would not do, since they can lie on
// the border, where other loops pass as well.
static bool runsAlong(const vn_RegionLoop &loop, const Run &run)
{
    const VN_Dpoint2D &a = run.points[0], &b = run.points[1];
    const VN_Dpoint2D middle = {(a.u + b.u) / 2, (a.v + b.v) / 2};
    // Wider than the millionth within which the region operations treat lines as one, so that a
    // border they have shifted slightly is still found.
    constexpr double SAME = 5e-6;
    // Begins with the edge from the last point to the first. The nearest place on each edge is
    // found by projecting the middle onto it and limiting the result to the ends.
    for (size_t i = 0, before = loop.points.size() - 1; i < loop.points.size(); before = i++) {
        const VN_Dpoint2D &p = loop.points[before], &q = loop.points[i];
        const double u = q.u - p.u, v = q.v - p.v, squaredLength = u * u + v * v;
        const double fraction =
            std::clamp(((middle.u - p.u) * u + (middle.v - p.v) * v) / squaredLength, 0.0, 1.0);
        if (std::hypot(p.u + fraction * u - middle.u, p.v + fraction * v - middle.v) < SAME)
            return true;
    }
    return false;
}

// Restores the part of the surface that the curve has cut off, with all its borders.
int VN_nurbsNoBorderTrimDelete(VN_NurbsSrf *srf, __VN_NurbsCrv **curves, int index)
{
    if (!srf || !curves || index < 0)
        return 0;
    // Gives the same numbering as VN_nurbsTrimRemvPtsOnBorder; `curves` itself is not read.
    const std::vector<Cut> cuts = cutsOf(*srf);
    if (index >= int(cuts.size()))
        return 0;

    std::vector<vn_CurveStyle> styles;
    const std::vector<vn_Outline> kept = vn_surfaceOutlines(*srf, &styles);
    // What the trims have taken away: the whole surface minus the region that is left.
    const std::vector<vn_RegionLoop> removed =
        vn_combineRegions({vn_wholeSurface(srf->noTrims)}, kept, trimOpHole);
    std::vector<vn_Outline> restored;
    // Each outline is handled together with the holes that follow it. Areas of +, -, -, + make two
    // groups, of three loops and of one.
    for (size_t first = 0, end; first < removed.size(); first = end) {
        end = first + 1;
        while (end < removed.size() && removed[end].area < 0.0) // the holes of this outline
            ++end;
        // One run beside one loop of the group is enough, as the curve may also border the piece
        // from within, along a hole.
        const bool isWanted = std::any_of(
            removed.begin() + int64_t(first), removed.begin() + int64_t(end), [&](const auto &loop) {
                return std::any_of(cuts[size_t(index)].runs.begin(), cuts[size_t(index)].runs.end(),
                                   [&](const Run &run) { return runsAlong(loop, run); });
            });
        for (size_t i = first; isWanted && i < end; ++i)
            restored.push_back({removed[i].points, srf->noTrims});
    }
    // Returns 0 with the trims unchanged if no missing piece lies along the curve.
    return !restored.empty() && vn_replaceTrims(srf, vn_combineRegions(kept, restored, trimOpUnion), styles);
}
