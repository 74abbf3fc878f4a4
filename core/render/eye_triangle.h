#pragma once

#include <stdint.h>

#include <vector>

#include "core/render/framestate.h"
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
    int32_t direction; // of the normal's largest part: 0 x, 1 y, 2 z
    float size;        // that part
    float u[3], v[3];  // P1, P2, P0 in the two directions behind it, in the order x y z x y
    float uEdge[3], vEdge[3];
    tn *triangle;

    explicit vn_EyeTriangle(tn *triangle);

    // 1 / distance, and the weights of VN_Ray. hit tells which rays do.
    VN_LANES_INLINE void meet(const vn_EyeRays &rays, VN_Floats &key, VN_Floats (&weights)[3],
                              VN_Ints &hit) const
    {
        const VN_Floats(&d)[3] = rays.direction;
        key = invD * (d[0] * normal[0] + d[1] * normal[1] + d[2] * normal[2]);
        const VN_Floats t = 1.0f / key;
        const VN_Floats pu = t * d[direction == 2 ? 0 : direction + 1],
                        pv = t * d[direction == 0 ? 2 : direction - 1];

        // Weights run from 0 to the normal's part, which may be negative.
        const float least = size > 0 ? 0 : size, most = size > 0 ? size : 0;
        hit = key > 0.0f;
        for (int i = 0; i < 3; ++i) {
            weights[i] = uEdge[i] * (pv - v[i]) - (pu - u[i]) * vEdge[i];
            hit &= (weights[i] >= least) & (weights[i] <= most);
        }
    }
};

// Goes down the scanlines of a slice.
class vn_SliceWalk
{
  public:
    vn_SliceWalk(const slice &span, int row) : span(span), row(row), left(span.left), right(span.right) {}

    // Columns from..to between two limits; none when from > to. Scanlines must follow from above.
    void columns(int scanline, int leftmost, int rightmost, int &from, int &to)
    {
        // Step by step: a product would decide other samples at the edges.
        if (span.leftStep != 0 || span.rightStep != 0)
            for (; row > scanline; --row) {
                left += span.leftStep;
                right += span.rightStep;
            }

        // What is no number covers the whole scanline: the triangle itself decides then.
        from = !(left > float(leftmost)) ? leftmost : left < float(rightmost) + 1 ? int(left) : rightmost + 1;
        to = !(right < float(rightmost))   ? rightmost
             : right > float(leftmost) - 1 ? int(right)
                                           : leftmost - 1;
    }

  private:
    const slice &span;
    int row;
    float left, right;
};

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
