#pragma once

#include <limits.h>

#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/render/ray/scanlines.h"
#include "core/system/fetch.h"

// Which triangles samples may meet: the spans of a frame (ray/scanlines.h), found by scanline.

// Columns and rows, all ends included
struct vn_SampleWindow {
    int left, right, low, high;

    // Of an adaptive sampler's span: the samples on corners of pixels within its box, and the pixels that it touches
    static vn_SampleWindow ofCorners(const vn_SampleSpan &box)
    {
        const vn_SampleWindow pixels = ofPixels(box);
        return {pixels.left + 1, pixels.right, pixels.low + 1, pixels.high};
    }

    static vn_SampleWindow ofPixels(const vn_SampleSpan &box)
    {
        // Screen positions are rounded, which must not open gaps between triangles: boxes are taken a little larger.
        constexpr float margin = 0.01f;
        using Sides = float __attribute__((vector_size(16)));
        using Whole = int32_t __attribute__((vector_size(16)));
        const Sides sides = Sides{box.left, box.right - 1, box.leftStep, box.rightStep} +
                            Sides{-margin, margin, -margin, margin};
        const Sides near = sides < -1e6f ? -1e6f : sides > 1e6f ? 1e6f : sides;
        const Whole whole = __builtin_convertvector(near, Whole);
        const Whole floors = whole + (__builtin_convertvector(whole, Sides) > near); // true is -1
        return {floors[0], floors[1], floors[2], floors[3]};
    }
};

// Goes down the scanlines of a span whose sides are aslant.
class vn_SpanWalk
{
  public:
    explicit vn_SpanWalk(const vn_SampleSpan &span)
        : span(span), row(span.first), left(span.left), right(span.right)
    {
    }

    // Columns from..to within a window; none when from > to. Scanlines must follow from above.
    void columns(int scanline, const vn_SampleWindow &window, int &from, int &to);

  private:
    const vn_SampleSpan &span;
    int row;
    float left, right;
};

// Calls meet(covered) for the samples of a window that a span may cover: a box of them, or row by row
template <class Meet>
void vn_coverSamples(const vn_SampleSpan &span, const vn_SampleWindow &window, const Meet &meet)
{
    if (VN_ren.antalias) {
        const vn_SampleWindow box = vn_SampleWindow::ofCorners(span),
                              covered = {std::max(window.left, box.left), std::min(window.right, box.right),
                                         std::max(window.low, box.low), std::min(window.high, box.high)};
        if (covered.left <= covered.right && covered.low <= covered.high)
            meet(covered);
        return;
    }
    vn_SpanWalk walk(span);
    for (int row = std::min(window.high, span.first); row >= std::max(window.low, span.last); --row) {
        int from, to;
        walk.columns(row, window, from, to);
        if (from <= to)
            meet(vn_SampleWindow{from, to, row, row});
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
