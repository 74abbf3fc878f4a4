#pragma once

#include <stdint.h>

#include "core/geometry/render_triangle.h"
#include "core/system/lanes.h"

// How a box tree lies in memory; for those who build and follow it.

struct alignas(64) vn_BoxNode {
    // Of the eight children: x minima, x maxima, y minima and so on; unused ones are inside out
    VN_Floats bounds[6];
    int32_t child[8]; // a node, or ~ a block
};
constexpr int32_t vn_noChild = INT32_MAX;

// A triangle's number, and what a hit has to know of it
class vn_BlockMember
{
  public:
    vn_BlockMember() = default;
    vn_BlockMember(int32_t number, bool isHidden, bool isSeeThrough)
        : bits(uint32_t(number) << 2 | uint32_t(isHidden) << 1 | uint32_t(isSeeThrough))
    {
    }

    bool isThere() const { return bits != UINT32_MAX; }
    int32_t number() const { return int32_t(bits >> 2); }
    bool isHidden() const { return bits & 2; }
    bool isSeeThrough() const { return bits & 1; }

  private:
    uint32_t bits = UINT32_MAX;
};

// Up to eight triangles, in five lines of the cache: most of the memory that rays need
struct alignas(64) vn_TriangleBlock {
    VN_Floats corners[3][3]; // x of the three, then y, then z. All 0 in unused lanes, which no ray hits
    vn_BlockMember members[8];
};
static_assert(sizeof(vn_TriangleBlock) == 320);

// Triangles under running numbers, wherever they lie: pages of neighbours, of which the last ones of a model are shorter
struct vn_TrianglePage {
    tn *triangles;
    int32_t count;
};
constexpr int32_t vn_pageBits = 12, vn_pageSize = 1 << vn_pageBits;

struct vn_BoxTree {
    int32_t root; // as a child
    vn_BoxNode *nodes;
    vn_TriangleBlock *blocks;
    const vn_TrianglePage *pages;

    tn *triangle(int32_t number) const
    {
        return pages[number >> vn_pageBits].triangles + (number & (vn_pageSize - 1));
    }
};

// Cuts lead deep where triangles grow smaller and smaller. From some depth on they go by count: what a billion triangles
// need then is 30 more.
constexpr int vn_mostPartCuts = 16, vn_mostFreeCuts = 32,
              vn_boxTreeDepth = vn_mostPartCuts + vn_mostFreeCuts + 32;
