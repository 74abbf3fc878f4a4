#include "core/geometry/nurbs/nurbs_span.h"

#include <algorithm>

// Counts the display lines of a surface, and marks the parts of them that a moved control point changes.

static int linesAcross(const VN_NurbsDir &dir, int linesPerSpan)
{
    return linesPerSpan * (vn_lastKnot(dir) - vn_firstKnot(dir)) + (dir.closed ? 0 : 1);
}

int VN_nurbsSrfNoVlines(const VN_NurbsSrf *srf)
{
    return linesAcross(srf->uDir, srf->vCurveDraw);
}

int VN_nurbsSrfNoUlines(const VN_NurbsSrf *srf)
{
    return linesAcross(srf->vDir, srf->uCurveDraw);
}

namespace
{
// A range of spans, counted from the first valid one. In a closed direction it may wrap, so that `last` is below
// `first`.
struct SpanRange {
    int first, last, count;
};
} // namespace

// Returns the spans on which a control point acts
static SpanRange spansOfPoint(const VN_NurbsDir &dir, int point)
{
    const int spans = vn_lastKnot(dir) - vn_firstKnot(dir);
    if (dir.closed) {
        const int first = vn_wrapped(point - 1, spans);
        return {first, (first + dir.order - 1) % spans, dir.order};
    }

    const int first = std::max(point - dir.order + 1, 0), last = std::min(point, spans - 1);
    return {first, last, last - first + 1};
}

// If the line is marked already, returns a range that also includes its former one.
static SpanRange mergedRange(const VN_NurbsDir &dir, const VN_NurbsLine &line, const SpanRange &range)
{
    if (!line.dirty)
        return range;

    const bool wraps = range.last <= range.first || line.lastSpan <= line.firstSpan;
    if (dir.closed && wraps)
        return {range.first, vn_wrapped(range.first - 1, dir.noKnots - 1), 0};
    return {std::min(line.firstSpan, range.first), std::max(line.lastSpan, range.last), 0};
}

// Returns the first line of a span's group, or -1. If several knots are equal, all lines belong to the first of them,
// and the other groups are empty.
static int groupWithPoints(const VN_NurbsSrf *srf, int group, int linesPerSpan, int base)
{
    if (linesPerSpan < 1 || group + linesPerSpan > srf->noLines)
        return -1;
    while (group >= base && srf->lines[group].noPoints == 0)
        group -= linesPerSpan;
    return group >= base ? group : -1;
}

// Marks a part of each line that crosses the direction `across` in the given spans. `stretch` is that part, in spans of
// `along`
static void markLines(VN_NurbsSrf *srf, const VN_NurbsDir &across, const SpanRange &spans, int linesPerSpan,
                      int base, const VN_NurbsDir &along, const SpanRange &stretch)
{
    const int nbSpans = vn_lastKnot(across) - vn_firstKnot(across);
    for (int i = 0; i < spans.count; ++i) {
        const int group =
            groupWithPoints(srf, base + (spans.first + i) % nbSpans * linesPerSpan, linesPerSpan, base);
        if (group < 0)
            continue;

        const SpanRange merged = mergedRange(along, srf->lines[group], stretch);
        for (int line = group; line < group + linesPerSpan; ++line) {
            srf->lines[line].dirty = 1;
            srf->lines[line].firstSpan = merged.first;
            srf->lines[line].lastSpan = merged.last;
        }
    }
}

void markDirtyCcrvs(VN_NurbsSrf *srf, int point)
{
    if (!srf->lines || !vn_nurbsDirFilled(srf->uDir) || !vn_nurbsDirFilled(srf->vDir))
        return;

    const int ofConstantU = VN_nurbsSrfNoVlines(srf), ofConstantV = VN_nurbsSrfNoUlines(srf);
    const SpanRange u = spansOfPoint(srf->uDir, point % srf->uDir.noPoints);
    const SpanRange v = spansOfPoint(srf->vDir, point / srf->uDir.noPoints);
    markLines(srf, srf->uDir, u, srf->vCurveDraw, /*base=*/0, srf->vDir, v);
    markLines(srf, srf->vDir, v, srf->uCurveDraw, ofConstantU, srf->uDir, u);

    // An open direction has one more line at its end, which belongs to no span.
    const int closing[] = {srf->uDir.closed ? -1 : ofConstantU - 1,
                           srf->vDir.closed ? -1 : ofConstantU + ofConstantV - 1};
    for (const int line : closing)
        if (line >= 0 && line < srf->noLines)
            srf->lines[line].dirty = 1;
}
