#pragma once

#include <math.h>
#include <stdint.h>

#include <algorithm>
#include <limits>

// Where to part a heap of triangles, so that rays which meet one part mostly miss the other: where the boxes of both
// have the smallest surfaces. Candidates are the borders of a few bins in each direction.

// x, y, z, and a spare number that nobody looks at
using vn_Quad = float __attribute__((vector_size(16)));
using vn_QuadInts = int32_t __attribute__((vector_size(16)));

struct vn_Box {
    vn_Quad low = vn_Quad{} + std::numeric_limits<float>::infinity();
    vn_Quad high = vn_Quad{} - std::numeric_limits<float>::infinity();

    void add(const vn_Quad &otherLow, const vn_Quad &otherHigh)
    {
        low = otherLow < low ? otherLow : low;
        high = otherHigh > high ? otherHigh : high;
    }
    void add(const vn_Box &other) { add(other.low, other.high); }

    float surface(const vn_Quad &margin) const // half of it
    {
        const vn_Quad size = high - low + margin;
        return size[0] * size[1] + size[1] * size[2] + size[2] * size[0];
    }
};

// Items that stay together. An item has low(), high() and middle(), which is twice the middle: nobody needs the half
template <class Item>
struct vn_BoxedItems {
    Item *items = nullptr;
    int64_t count = 0;
    vn_Box box, middles;

    void place(const Item &item)
    {
        box.add(item.low(), item.high());
        middles.add(item.middle(), item.middle());
    }
    void join(const vn_BoxedItems &other)
    {
        count += other.count;
        box.add(other.box);
        middles.add(other.middles);
    }
    int longest() const
    {
        const vn_Quad size = middles.high - middles.low;
        return size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
    }
};

constexpr int vn_nbBoxBins = 16;

struct vn_BoxCut {
    int direction = -1;    // none: all middles are in one place
    int32_t bin = 0;       // first one of the high part
    vn_Quad origin, scale; // from middles to bins

    // The grid of bins over the items' middles, a little smaller than the bins for the sake of the last one
    template <class Item>
    explicit vn_BoxCut(const vn_BoxedItems<Item> &range) : origin(range.middles.low)
    {
        const vn_Quad size = range.middles.high - origin;
        for (int i = 0; i < 4; ++i)
            scale[i] = i < 3 && size[i] > 0 ? std::min(0.9999f * vn_nbBoxBins / size[i], 1e30f) : 0;
    }

    template <class Item>
    vn_QuadInts binOf(const Item &item) const
    {
        return __builtin_convertvector((item.middle() - origin) * scale, vn_QuadInts);
    }
    template <class Item>
    bool isLow(const Item &item) const
    {
        return binOf(item)[direction] < bin;
    }
};

struct vn_BoxBins {
    vn_Box box[3][vn_nbBoxBins];
    int32_t count[3][vn_nbBoxBins] = {};

    template <class Item>
    void add(const Item &item, const vn_BoxCut &cut)
    {
        const vn_QuadInts at = cut.binOf(item);
        for (int direction = 0; direction < 3; ++direction) {
            box[direction][at[direction]].add(item.low(), item.high());
            ++count[direction][at[direction]];
        }
    }

    void add(const vn_BoxBins &other)
    {
        for (int direction = 0; direction < 3; ++direction)
            for (int i = 0; i < vn_nbBoxBins; ++i) {
                box[direction][i].add(other.box[direction][i]);
                count[direction][i] += other.count[direction][i];
            }
    }

    int64_t countLow(const vn_BoxCut &cut) const
    {
        int64_t sum = 0;
        for (int i = 0; i < cut.bin; ++i)
            sum += count[cut.direction][i];
        return sum;
    }

    // Into `cut`. A ray pays by eight triangles, whether there are as many or not; all boxes grow by the margin.
    void choose(vn_BoxCut &cut, const vn_Quad &margin) const;
};
