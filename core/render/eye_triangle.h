#pragma once

#include <stdint.h>

#include <algorithm>
#include <vector>

#include "core/render/framestate.h"
#include "core/render/rencontrol.h"
#include "core/render/slice.h"
#include "core/system/lanes.h"

// Triangles as eye rays meet them: many samples of a scanline against one triangle at a time. All rays start at the
// origin, so that a triangle's plane tells the distance with one product.

// Unit directions of up to eight rays
struct vn_EyeRays {
    VN_Floats direction[3];
};

struct vn_EyeTriangle {
    float normal[3], invD;
    float size; // the normal's largest part

    // For each vertex the plane through the eye and the edge opposite to it. Its product with a direction tells the side
    // where a ray passes. The triangle beyond that edge has the same plane turned round, to the last bit: no ray gets
    // through between the two.
    float edges[3][3];
    tn *triangle;

    explicit vn_EyeTriangle(tn *triangle);

    // 1 / distance, and the weights of VN_Ray. hit tells which rays do.
    VN_LANES_INLINE void meet(const vn_EyeRays &rays, VN_Floats &key, VN_Floats (&weights)[3],
                              VN_Ints &hit) const
    {
        const VN_Floats(&d)[3] = rays.direction;
        key = invD * (d[0] * normal[0] + d[1] * normal[1] + d[2] * normal[2]);
        for (int i = 0; i < 3; ++i)
            weights[i] = d[0] * edges[i][0] + d[1] * edges[i][1] + d[2] * edges[i][2];

        const VN_Floats sum = weights[0] + weights[1] + weights[2];
        hit = (key > 0.0f) & (sum != 0.0f) &
              (((weights[0] >= 0.0f) & (weights[1] >= 0.0f) & (weights[2] >= 0.0f)) |
               ((weights[0] <= 0.0f) & (weights[1] <= 0.0f) & (weights[2] <= 0.0f)));
        const VN_Floats scale = size / sum;
        for (VN_Floats &weight : weights)
            weight *= scale;
    }
};

// Columns and rows, all ends included
struct vn_SampleWindow {
    int left, right, low, high;

    // Of an adaptive sampler's slice: the samples on corners of pixels within its box, and the pixels that it touches
    static vn_SampleWindow ofCorners(const slice &box);
    static vn_SampleWindow ofPixels(const slice &box);
};

// Goes down the scanlines of a slice whose sides are aslant.
class vn_SliceWalk
{
  public:
    vn_SliceWalk(const slice &span, int row) : span(span), row(row), left(span.left), right(span.right) {}

    // Columns from..to within a window; none when from > to. Scanlines must follow from above.
    void columns(int scanline, const vn_SampleWindow &window, int &from, int &to);

  private:
    const slice &span;
    int row;
    float left, right;
};

// Calls meet(row, from, to) for the samples of a window that a slice may cover, row by row. first is its highest
// scanline
template <class Meet>
void vn_coverSamples(const slice &span, int first, const vn_SampleWindow &window, Meet meet)
{
    if (VN_ren.antalias) {
        const vn_SampleWindow box = vn_SampleWindow::ofCorners(span);
        const int from = std::max(window.left, box.left), to = std::min(window.right, box.right);
        if (from <= to)
            for (int row = std::min(window.high, box.high); row >= std::max(window.low, box.low); --row)
                meet(row, from, to);
        return;
    }
    vn_SliceWalk walk(span, first);
    for (int row = std::min(window.high, first); row >= std::max(window.low, span.last); --row) {
        int from, to;
        walk.columns(row, window, from, to);
        if (from <= to)
            meet(row, from, to);
    }
}

// The slices of a frame by scanlines. Reads VN_database.bins once, on all cores; the slices must stay.
class vn_SliceIndex
{
  public:
    vn_SliceIndex();

    int highest() const { return nbRows - 1; }

    // visit(slice, its highest scanline) for all that cover scanlines from `high` down to `low`, in the order in which
    // they are filed
    template <class Visit>
    void visit(int high, int low, Visit visit) const
    {
        for (int row = nbRows - 1; row >= low;) {
            const int group = row / groupHeight;
            if (group * groupHeight > high) {
                for (const Long &entry : longs[group])
                    if (entry.span->last <= high)
                        visit(*entry.span, entry.row);
                row = group * groupHeight - 1;
                continue;
            }
            for (const slice *span = VN_database.bins[row]; span; span = span->next)
                if (span->last <= high)
                    visit(*span, row);
            --row;
        }
    }

  private:
    struct Long {
        const slice *span;
        int row;
    };

    static constexpr int groupHeight = 16;
    int nbRows;
    std::vector<std::vector<Long>> longs; // for each group of scanlines what reaches below it
};
