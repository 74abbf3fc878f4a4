#pragma once

#include <stdint.h>

#include "core/system/lanes.h"

struct tn;

// How a box tree lies in memory; for those who build and follow it.

struct vn_BoxNode {
    VN_Floats
        bounds[3][2]; // of the eight children: each direction's minima and maxima; unused ones are inside out
    int32_t child[8]; // a node, or ~ a block
};

// Up to eight triangles. Each is tested in the plane across its normal's largest part, with coordinates u and v: those
// behind that part's direction, in the order x y z x y
struct vn_TriangleBlock {
    VN_Floats normal[3], d; // 0 in unused lanes, which no ray hits
    VN_Floats u[3], v[3];   // of P1, P2, P0
    VN_Ints kind;           // the direction, 1 to 3, and the flags below
    tn *triangle[8];
};
constexpr int32_t vn_blockDirection = 3, vn_blockHidden = 4, vn_blockSeeThrough = 8;

struct vn_BoxTree {
    int32_t root; // as a child
    const vn_BoxNode *nodes;
    const vn_TriangleBlock *blocks;
};

// What the way down may take
constexpr int vn_boxTreeDepth = 48;
