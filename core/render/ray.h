#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct VN_Ancestors;
struct VN_Bound;
struct VN_RGBAZO;
struct VN_Ray;
struct VN_Vector;
struct link;
struct slice;
struct tn;
struct tree;

// all in the arena VN_renChunk
struct VN_Ray {
    VN_Vector origin, direction, invDirection;
    float t;          // distance
    float weights[3]; // times the triangle's invAxis = barycentric
    tn *triangle;
    tree *cell;
    int32_t tag;      // copied into child rays
    int32_t depth;    // from 1
    float pathLength; // only while fade or fog is on
};

// a triangle's span of scanlines
struct slice {
    float key;                              // 1 / t
    float left, leftStep, right, rightStep; // per scanline downwards; right is x + 1
    int32_t last;                           // lowest scanline
    tn *triangle;
    slice *next, *nextPixel, *nextDepth; // bin or active list; candidates; depth order
};

// <unistd.h> has a function link: write struct link everywhere
struct link {
    VN_Bound box;
    tn *triangle;
    struct link *next; // <unistd.h> has a function link: write struct link everywhere
};

struct VN_Ancestors {
    tree *lowX, *lowY, *lowZ, *highX, *highY, *highZ;
};

// leaf and inner fields side by side, no union
struct tree {
    int32_t kind; // 0 leaf, 1 x, 2 y, 3 z split, 4 outside the scene
    int32_t level;
    int32_t mark; // ray number, never set
    float split;
    tree *low, *high;
    struct link *links;
    VN_Ancestors ancestors;
};

// colours one sample; normalises direction in place; rays: room for 100
void VN_Sample(slice *candidates, VN_Vector *direction, int reorder, VN_RGBAZO *result, VN_Ray *rays);

// the ray's hit over what lies behind; eye 0 for reflected and refracted rays
VN_RGBAZO VN_shade(VN_Ray *ray, VN_RGBAZO behind, int eye);

// 0 HIT, fills the ray; 2 missed, or triangle is from
int VN_Intersect(VN_Ray *ray, tn *triangle, tn *from, float tmin);

// 0 HIT, without weights; 2 missed (VN_Intersect1: 1 is a hit)
int VN_Intersect2(VN_Ray *ray, slice *span);
VN_Ancestors *vn_initAncestry(); // boundary nodes of the scene, in the arena; before the next

// never null; relinks the list; VN_update starts at depth 2
tree *vn_bsptree(struct link *links, int count, const VN_Bound *box, const VN_Ancestors *ancestors,
                 int depth);
tree *vn_search(VN_Vector point, tree *node); // leaf that holds the point; null outside the scene
int vn_trace(VN_Ray *ray, tn *from);          // 1 hit, 0 left the scene; needs the ray's cell
