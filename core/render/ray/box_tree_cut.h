#pragma once

#include <math.h>
#include <stdint.h>

#include <algorithm>
#include <bit>
#include <limits>

// The surface area heuristic: splits a set of triangles so that rays which hit the box of one part mostly miss the
// other. This is the case where the surfaces of the two boxes are smallest. Candidates are the borders of a few bins in
// each direction.

// x, y, z, and an unused component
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

    float surface() const // half of the surface
    {
        const vn_Quad size = high - low;
        return size[0] * size[1] + size[1] * size[2] + size[2] * size[0];
    }
};

// One triangle, or two neighbours that fill a box together: meshes have many such pairs, and they halve the time to
// build a tree. Index and number of the triangles are stored in the unused components.
class vn_BoxItem
{
  public:
    vn_BoxItem() = default;
    vn_BoxItem(const vn_Box &box, int32_t first, int32_t count) : least(box.low), most(box.high)
    {
        least[3] = hide(first);
        most[3] = hide(count);
    }

    const vn_Quad &low() const { return least; }
    const vn_Quad &high() const { return most; }
    vn_Quad middle() const { return least + most; } // twice the middle: the factor doesn't matter

    int32_t firstTriangle() const { return shown(least); }
    int32_t nbTriangles() const { return shown(most); }

  private:
    // Makes an integer look like an ordinary float, since denormal numbers and NaN slow down sums.
    static float hide(int32_t number) { return std::bit_cast<float>(number | 0x40000000); }
    static int32_t shown(const vn_Quad &quad) { return ((vn_QuadInts)quad)[3] & 0x3fffffff; }

    vn_Quad least, most;
};

// A range of items that stay together
struct vn_BoxItems {
    vn_BoxItem *items = nullptr;
    int64_t count = 0, triangles = 0;
    vn_Box box, middles;

    void place(const vn_BoxItem &item) // updates box and number of triangles; the caller updates `count`
    {
        triangles += item.nbTriangles();
        box.add(item.low(), item.high());
        const vn_Quad middle = item.middle();
        middles.add(middle, middle);
    }
    void join(const vn_BoxItems &other)
    {
        count += other.count;
        triangles += other.triangles;
        box.add(other.box);
        middles.add(other.middles);
    }
};

constexpr int vn_mostBoxBins = 16;

struct vn_BoxCut {
    int direction = -1;    // -1: there is no cut, or all middles coincide
    int nbBins;            // smaller for few items
    int32_t bin = 0;       // the first bin of the high part
    vn_Quad origin, scale; // convert middles into bins

    explicit vn_BoxCut(const vn_BoxItems &range);

    vn_QuadInts binOf(const vn_BoxItem &item) const
    {
        return __builtin_convertvector((item.middle() - origin) * scale, vn_QuadInts);
    }
    bool isLow(const vn_BoxItem &item) const { return binOf(item)[direction] < bin; }
};

struct vn_BoxBins {
    vn_Box box[3][vn_mostBoxBins];
    int32_t items[3][vn_mostBoxBins] = {}, triangles[3][vn_mostBoxBins] = {};

    void add(const vn_BoxItem &item, const vn_BoxCut &cut)
    {
        const vn_QuadInts at = cut.binOf(item);
        for (int direction = 0; direction < 3; ++direction) {
            box[direction][at[direction]].add(item.low(), item.high());
            ++items[direction][at[direction]];
            triangles[direction][at[direction]] += item.nbTriangles();
        }
    }
    void add(const vn_BoxBins &other);

    void choose(vn_BoxCut &cut) const; // stores the best cut in `cut`
    int64_t nbLow(const vn_BoxCut &cut) const;
};

// Splits a range on one core, and reorders its items. If there is no good cut, or `byCount` is true, both parts get the
// same number of items
void vn_divideBoxItems(const vn_BoxItems &range, bool byCount, vn_BoxItems &low, vn_BoxItems &high);
