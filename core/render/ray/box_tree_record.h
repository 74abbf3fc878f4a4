#pragma once

#include <stdint.h>

#include "core/geometry/render_triangle.h"
#include "core/system/lanes.h"

// The memory layout of a box tree, for functions that build it and follow rays through it.

struct alignas(64) vn_BoxNode {
    // Bounds of the eight children: x minima, x maxima, y minima and so on. Unused children have inverted bounds
    VN_Floats bounds[6];
    int32_t child[8]; // index of a node, or ~ index of a block
};
constexpr int32_t vn_noChild = INT32_MAX;

// A triangle's index, and its flags that matter for hits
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

// Up to eight triangles in five cache lines. Most of the memory that rays read consists of these
struct alignas(64) vn_TriangleBlock {
    VN_Floats corners[3][3]; // x of the three corners, then y, then z. Unused lanes are 0: no ray hits them
    vn_BlockMember members[8];
};
static_assert(sizeof(vn_TriangleBlock) == 320);

// A page of triangles that are adjacent in memory. Indexes of triangles run through all pages, with vn_pageSize of them
// for each. The last page of a model may be shorter, so some indexes are unused
struct vn_TrianglePage {
    tn *triangles;
    int32_t count;
};
constexpr int32_t vn_pageBits = 12, vn_pageSize = 1 << vn_pageBits;

struct vn_BoxTree {
    int32_t root; // like a child of a node
    vn_BoxNode *nodes;
    vn_TriangleBlock *blocks;
    const vn_TrianglePage *pages;

    tn *triangle(int32_t number) const
    {
        return pages[number >> vn_pageBits].triangles + (number & (vn_pageSize - 1));
    }
};

// The largest depth. Cuts make a deep tree where triangles get smaller and smaller, so below some depth they halve the
// number of triangles: a billion triangles then need 30 more levels.
constexpr int vn_mostPartCuts = 16, vn_mostFreeCuts = 32,
              vn_boxTreeDepth = vn_mostPartCuts + vn_mostFreeCuts + 32;
