#pragma once

#include <limits.h>

#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/render/ray/scanlines.h"
#include "core/system/fetch.h"

// Which triangles samples may meet: the spans of a frame (ray/scanlines.h), found by scanline.

// The columns of a scanline that a span covers, from..to within a window; none when from > to
void vn_spanColumns(const vn_SampleSpan &span, int scanline, const vn_SampleWindow &window, int &from,
                    int &to);

// Calls meet(covered) for the samples of a window that a span may cover: a box of them, or row by row
template <class Meet>
void vn_coverSamples(const vn_SampleSpan &span, const vn_SampleWindow &window, const Meet &meet)
{
    if (VN_ren.antalias) {
        const vn_SampleWindow &pixels = span.pixels; // samples lie on their corners
        const vn_SampleWindow covered = {
            std::max(window.left, pixels.left + 1), std::min(window.right, pixels.right),
            std::max(window.low, pixels.low + 1), std::min(window.high, pixels.high)};
        if (covered.left <= covered.right && covered.low <= covered.high)
            meet(covered);
        return;
    }
    const bool isBox = span.sides.leftStep == 0 && span.sides.rightStep == 0;
    const int lowest = std::max(window.low, span.last);
    for (int high = std::min(window.high, span.first), low; high >= lowest; high = low - 1) {
        low = isBox ? lowest : high;
        int from, to;
        vn_spanColumns(span, high, window, from, to);
        if (from <= to)
            meet(vn_SampleWindow{from, to, low, high});
    }
}

// All that are filed when it is made
class vn_SpanIndex
{
  public:
    vn_SpanIndex();

    int highest() const { return nbRows - 1; }

    // visit(span) for all that cover scanlines from `high` down to `low`, in the order in which they are filed
    template <class Visit>
    void visit(int high, int low, const Visit &visit) const
    {
        for (int number = int(groups.size()) - 1; number >= low / groupHeight; --number) {
            const Group &group = groups[number];
            const int above = number * groupHeight - high; // of the lowest row
            if (above >= 0) {
                if (group.lowest > high)
                    continue;
                const auto &spans = above <= groupHeight ? group.leaving : group.far;
                for (size_t i = 0; i < spans.size(); ++i) {
                    vn_fetch(spans[std::min(i + 8, spans.size() - 1)]);
                    if (spans[i]->last <= high)
                        visit(*spans[i]);
                }
                continue;
            }
            for (const vn_SpanRun &run : group.runs)
                for (const vn_SampleSpan *span = run.spans; span < run.spans + run.count; ++span)
                    if (span->last <= high && span->first >= low)
                        visit(*span);
        }
    }

  private:
    // Neighbouring scanlines. Some spans reach the lowest of them or the group below, few farther
    struct Group {
        std::vector<vn_SpanRun> runs;
        std::vector<const vn_SampleSpan *> leaving, far;
        int lowest = INT_MAX; // that any reaches
    };

    static constexpr int groupHeight = 8;

    void fill(int number, const std::vector<const vn_SpanPiece *> &pieces);

    int nbRows;
    std::vector<Group> groups;
};
