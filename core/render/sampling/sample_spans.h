#pragma once

#include <limits.h>

#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/render/ray/scanlines.h"
#include "core/system/prefetch.h"

// Finds the triangles that samples may hit: the spans of a frame (ray/scanlines.h), indexed by scanline.

// Computes the columns from..to within a window that a span covers on a scanline; from > to: none
void vn_spanColumns(const vn_SampleSpan &span, int scanline, const vn_SampleWindow &window, int &from,
                    int &to);

// Calls intersect(covered) for the samples of a window that a span may cover: once for a box, else row by row
template <class Intersect>
void vn_coverSamples(const vn_SampleSpan &span, const vn_SampleWindow &window, const Intersect &intersect)
{
    if (VN_ren.antalias) {
        const vn_SampleWindow &pixels = span.pixels; // samples lie on the corners of pixels
        const vn_SampleWindow covered = {
            std::max(window.left, pixels.left + 1), std::min(window.right, pixels.right),
            std::max(window.low, pixels.low + 1), std::min(window.high, pixels.high)};
        if (covered.left <= covered.right && covered.low <= covered.high)
            intersect(covered);
        return;
    }
    const bool isBox = span.sides.leftStep == 0 && span.sides.rightStep == 0;
    const int lowest = std::max(window.low, span.last);
    for (int high = std::min(window.high, span.first), low; high >= lowest; high = low - 1) {
        low = isBox ? lowest : high;
        int from, to;
        vn_spanColumns(span, high, window, from, to);
        if (from <= to)
            intersect(vn_SampleWindow{from, to, low, high});
    }
}

// An index of all spans that are binned when it is constructed
class vn_SpanIndex
{
  public:
    vn_SpanIndex();

    int highest() const { return nbRows - 1; }

    // Calls visit(span) for all spans that cover a scanline between `high` and `low`, in the order in which they were
    // binned
    template <class Visit>
    void visit(int high, int low, const Visit &visit) const
    {
        for (int number = int(groups.size()) - 1; number >= low / groupHeight; --number) {
            const Group &group = groups[number];
            const int above = number * groupHeight - high; // rows from `high` up to the group's lowest one
            if (above >= 0) {
                if (group.lowest > high)
                    continue;
                const auto &spans = above <= groupHeight ? group.leaving : group.far;
                for (size_t i = 0; i < spans.size(); ++i) {
                    vn_prefetch(spans[std::min(i + 8, spans.size() - 1)]);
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
    // Neighbouring scanlines. Some of their spans reach the lowest one or the group below, few go farther
    struct Group {
        std::vector<vn_SpanRun> runs;
        std::vector<const vn_SampleSpan *> leaving, far;
        int lowest = INT_MAX; // the lowest scanline that any span reaches
    };

    static constexpr int groupHeight = 8;

    void fill(int number, const std::vector<const vn_SpanPiece *> &pieces);

    int nbRows;
    std::vector<Group> groups;
};
