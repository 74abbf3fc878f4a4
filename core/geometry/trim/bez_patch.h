#pragma once

#include <stdint.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"

struct BezPatch;
struct VN_NurbsPoint;
struct nurbsBbox;

// VN_bezPatchDestroy
struct BezPatch {
    int32_t sOrder, tOrder; // 1 x 1 in an inner node
    nurbsBbox origRect, box2D, box3D;
    VN_NurbsPoint *points2D, *points3D; // (i, j) at j x sOrder + i
    // used up to 25 points: a copied record must re-aim the pointers
    VN_NurbsPoint inline2D[25], inline3D[25];
    VN_NurbsPoint *owned2D, *owned3D; // for larger ones
};

void VN_bezPatchDestroy(void **patch); // release callback of `bezPatches`
