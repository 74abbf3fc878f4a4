/*
 * Sorts the binned spans into groups of neighbouring scanlines, so that a band of samples needn't
 * search the whole frame. The constructor gathers the pieces and fills the groups in parallel;
 * fill() writes only its own group and only reads the pieces, so it needs no lock.
 * vn_spanColumns() narrows a span to its columns on one scanline.
 */
#include "core/render/sampling/sample_spans.h"

#include "core/matter/render/framestate.h"
#include "core/system/parallel.h"

void vn_spanColumns(const vn_SampleSpan &span, int scanline, const vn_SampleWindow &window, int &from,
                    int &to)
{
    // Computed from the first scanline, since rounding errors would add up over thousands of scanlines.
    const auto steps = float(span.first - scanline);
    const float left = span.sides.left + steps * span.sides.leftStep,
                right = span.sides.right + steps * span.sides.rightStep;

    // With NaN the span covers the whole scanline, and the test against the triangle decides.
    const auto leftmost = float(window.left), rightmost = float(window.right);
    // Compared as floats first, since a value far outside the window may not fit an int. In
    // columns 0 to 99, a left side at 12.7 gives 12, and one at 100 gives 100, so that from > to.
    from = !(left > leftmost) ? window.left : left < rightmost + 1 ? int(left) : window.right + 1;
    to = !(right < rightmost) ? window.right : right > leftmost - 1 ? int(right) : window.left - 1;
}

vn_SpanIndex::vn_SpanIndex() : nbRows(int(VN_database.winYMax) + 1), groups((nbRows - 1) / groupHeight + 1)
{
    std::vector<const vn_SpanPiece *> pieces;
    for (const vn_SpanPiece *piece = vn_binWaitingSpans(); piece; piece = piece->before)
        pieces.push_back(piece);
    VN_parallelFor(int64_t(groups.size()), /*batchSize=*/1,
                   [&](int64_t number, int64_t) { fill(int(number), pieces); });
}

void vn_SpanIndex::fill(int number, const std::vector<const vn_SpanPiece *> &pieces)
{
    Group &group = groups[number];
    const int low = number * groupHeight, high = std::min(low + groupHeight, nbRows) - 1;
    std::vector<const vn_SpanRun *> next; // next run of each piece
    // The search needs runs sorted by falling scanline, and the loop below takes at most one run
    // of a piece for each scanline.
    for (const vn_SpanPiece *piece : pieces)
        next.push_back(std::partition_point(piece->runs, piece->runs + piece->nbRuns,
                                            [=](const vn_SpanRun &run) { return run.scanline > high; }));
    for (int scanline = high; scanline >= low; --scanline)
        for (size_t i = 0; i < pieces.size(); ++i)
            if (next[i] < pieces[i]->runs + pieces[i]->nbRuns && next[i]->scanline == scanline)
                group.runs.push_back(*next[i]++);

    for (const vn_SpanRun &run : group.runs)
        for (const vn_SampleSpan *span = run.spans; span < run.spans + run.count; ++span) {
            group.lowest = std::min<int>(group.lowest, span->last);
            // For a group that begins at scanline 16, `leaving` gets the spans that end at 16 or
            // lower, and `far` those that end below 8.
            if (span->last <= low)
                group.leaving.push_back(span);
            if (span->last < low - groupHeight)
                group.far.push_back(span);
        }
    group.leaving.shrink_to_fit(); // there are very many entries in total
    group.far.shrink_to_fit();
}
