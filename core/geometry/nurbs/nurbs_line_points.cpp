/*
 * Turns a surface's control points and knots into arrays of points to draw, kept in `srf->lines`.
 * An update first checks that the surface can be drawn within a size limit, then either replaces
 * the whole array from the trimmed lines or refreshes two families, one at constant U and one at
 * constant V. Each family samples its direction once and shares the weights among its lines. The
 * array holds the constant U lines, then the constant V lines, then the projected curves, and the
 * marking code relies on the same slots.
 */
#include <algorithm>
#include <stdlib.h>

#include "core/geometry/nurbs/nurbs_lines.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/alloc.h"

// Computes the points of a surface's display lines: all, or only those in the spans that markDirtyCcrvs has marked.

VN_NurbsLine vn_nurbsNewLine(VN_NurbsLineKind kind, int curve, size_t noPoints)
{
    VN_NurbsLine line = {};
    line.kind = kind;
    line.curve = curve;
    line.points = static_cast<VN_NurbsLinePoint *>(VN_malloc(noPoints * sizeof(VN_NurbsLinePoint)));
    line.noPoints = line.points ? int32_t(noPoints) : 0;
    return line;
}

// Slots count every knot span, even an empty one, so they agree with VN_nurbsSrfNoVlines and
// VN_nurbsSrfNoUlines. With valid knots 0, 1, 1, 2 in an open direction and `perSpan` 2, the
// values 0, 0.5, 1, 1.5 get slots 0 to 3, slots 4 and 5 stay unused, and the closing line at 2
// gets slot 6.
std::vector<vn_LineParameter> vn_nurbsLineParameters(const VN_NurbsDir &dir, int perSpan)
{
    std::vector<vn_LineParameter> lines;
    const int first = vn_firstKnot(dir), last = vn_lastKnot(dir);
    for (int knot = first; knot < last; ++knot) {
        // If several knots are equal, all lines belong to the first of them.
        const double start = dir.knots[knot];
        if (knot > first && start - dir.knots[knot - 1] < NURBS_SAME)
            continue;
        int next = knot + 1;
        while (next < last && dir.knots[next] - start < NURBS_SAME)
            ++next;

        const double step = (dir.knots[next] - start) / perSpan;
        // A span too short to divide still gets its first line.
        for (int i = 0; i < perSpan && (i == 0 || step >= NURBS_SAME); ++i)
            lines.push_back({(knot - first) * perSpan + i, start + i * step});
    }
    // Left out if the last line already lies at the end, so that two lines don't coincide.
    if (!dir.closed && (lines.empty() || dir.knots[last] - lines.back().value >= NURBS_SAME))
        lines.push_back({(last - first) * perSpan, dir.knots[last]});
    return lines;
}

vn_NurbsSamples::vn_NurbsSamples(const VN_NurbsDir &dir, int steps)
    : order(dir.order), params(vn_nurbsShownParams(dir, steps))
{
    // Sample i owns the `order` weights from i * order on; they apply to control points starting
    // at firsts[i].
    weights.resize(params.size() * size_t(order));
    for (size_t i = 0; i < params.size(); ++i) {
        const vn_NurbsSpan span(dir, params[i]);
        span.weights(/*derivative=*/0, &weights[i * size_t(order)]);
        firsts.push_back(span.first);
        spans.push_back(span.span - vn_firstKnot(dir));
    }
}

// `line` must run along the direction from which the samples were made, as the weights come from
// that direction's knots.
VN_Dvector vn_NurbsSamples::position(const __VN_NurbsCrv &line, size_t i) const
{
    return vn_cartesian(vn_nurbsMix(line.points, /*stride=*/1, line.dir.noPoints, firsts[i],
                                    &weights[i * size_t(order)], order));
}

static void updateLine(const VN_NurbsSrf &srf, VN_NurbsLineKind kind, double parameter,
                       const vn_NurbsSamples &samples, VN_NurbsLine *line)
{
    // True if the line is new, or was sampled with other steps
    const bool isWhole = size_t(line->noPoints) != samples.count();
    if (isWhole) {
        free(line->points);
        *line = vn_nurbsNewLine(kind, /*curve=*/-1, samples.count());
        // With firstSpan 0 from vn_nurbsNewLine, the range now covers the whole line. The closing
        // line of an open direction keeps this range, since markDirtyCcrvs sets only its `dirty`.
        line->lastSpan = samples.span(samples.count() - 1);
    }
    if (line->noPoints == 0 || (!isWhole && !line->dirty))
        return;

    const bool isConstantU = kind == VN_LINE_CONSTANT_U;
    __VN_NurbsCrv *curve = VN_nurbsSrfExtractCurve(&srf, parameter, isConstantU ? VN_NURBS_U : VN_NURBS_V);
    const int first = line->firstSpan, last = line->lastSpan;
    for (size_t i = 0; curve && i < samples.count(); ++i) {
        const int span = samples.span(i);
        // A wrapped range skips only the middle: with first 5 and last 1, spans 2 to 4 keep their
        // points.
        if (first <= last ? span < first || span > last : span < first && span > last)
            continue;
        const VN_Dvector position = samples.position(*curve, i);
        const double along = samples.parameter(i);
        line->points[i] = {isConstantU ? parameter : along, isConstantU ? along : parameter, position.x,
                           position.y, position.z};
    }
    VN_nurbsCrvDispose(&curve);
    line->dirty = 0;
}

static void updateFamily(VN_NurbsSrf *srf, VN_NurbsLineKind kind)
{
    const bool isConstantU = kind == VN_LINE_CONSTANT_U;
    const vn_NurbsSamples samples(isConstantU ? srf->vDir : srf->uDir,
                                  isConstantU ? srf->vNoStep : srf->uNoStep);
    if (samples.count() < 2)
        return;

    // Slots that get no parameter keep zero points, by which groupWithPoints recognizes an empty
    // group.
    VN_NurbsLine *lines = srf->lines + (isConstantU ? 0 : VN_nurbsSrfNoVlines(srf));
    for (const vn_LineParameter &line : vn_nurbsLineParameters(
             isConstantU ? srf->uDir : srf->vDir, isConstantU ? srf->vCurveDraw : srf->uCurveDraw))
        updateLine(*srf, kind, line.value, samples, &lines[line.slot]);
}

// A limit, since a damaged file can ask for any number of lines.
static bool isDrawable(const VN_NurbsSrf &srf)
{
    constexpr double MOST = 1 << 22; // points in all lines
    // The products are taken in double, since they could overflow an int.
    const double knots = double(srf.uDir.noKnots) * srf.vDir.noKnots;
    return srf.points && vn_nurbsDirValid(&srf.uDir) && vn_nurbsDirValid(&srf.vDir) && srf.uCurveDraw > 0 &&
           srf.vCurveDraw > 0 && knots * srf.vCurveDraw * std::max(srf.vNoStep, 1) <= MOST &&
           knots * srf.uCurveDraw * std::max(srf.uNoStep, 1) <= MOST;
}

static bool makeLines(VN_NurbsSrf *srf, size_t count)
{
    vn_nurbsSrfDropLines(srf);
    srf->lines = static_cast<VN_NurbsLine *>(VN_calloc(count, sizeof(VN_NurbsLine)));
    srf->noLines = srf->lines ? int32_t(count) : 0;
    return srf->lines;
}

void VN_nurbSrfUpdateLines(VN_NurbsSrf *srf)
{
    // Must be read before the next line clears the flag.
    const bool isAnew = srf->flags & VN_NURBS_NEW_LINES;
    srf->flags &= ~(VN_NURBS_STALE | VN_NURBS_NEW_LINES);
    if (!isDrawable(*srf))
        return vn_nurbsSrfDropLines(srf);

    if (srf->noTrims > 0) {
        const std::vector<VN_NurbsLine> lines = vn_nurbsTrimmedLines(*srf);
        if (!makeLines(srf, lines.size() + size_t(srf->noProjs)))
            return;
        std::copy(lines.begin(), lines.end(), srf->lines);
    } else {
        const int count = VN_nurbsSrfNoVlines(srf) + VN_nurbsSrfNoUlines(srf) + srf->noProjs;
        // Otherwise the array is kept, because unmarked lines reuse their points.
        if ((isAnew || srf->noLines != count) && !makeLines(srf, size_t(count)))
            return;
        updateFamily(srf, VN_LINE_CONSTANT_U);
        updateFamily(srf, VN_LINE_CONSTANT_V);
    }

    for (int i = 0; i < srf->noProjs; ++i) {
        // Projected curves fill the last slots: with 20 lines and 3 curves, slots 17 to 19. They
        // are computed anew in each update, without regard to marks.
        VN_NurbsLine &line = srf->lines[srf->noLines - srf->noProjs + i];
        free(line.points);
        line = vn_nurbsProjectedLine(*srf, i);
    }
}

// Returns 0 for a curve without points or with an invalid direction, and checks this before asking
// for the parameters.
int vn_nurbsCrvNoSamples(const __VN_NurbsCrv *curve)
{
    const bool isDrawable = curve->points && vn_nurbsDirValid(&curve->dir);
    return isDrawable ? int(vn_nurbsShownParams(curve->dir, curve->noStep).size()) : 0;
}
