#pragma once

#include <stdint.h>

struct tn;

// The position of a triangle relative to the camera, as far as it follows from its corners: a bit for each property

enum vn_Standing : int32_t {
    VN_STANDS_NOWHERE = 1,  // undefined, or so far away that the areas of boxes around it overflow
    VN_STANDS_OUTSIDE = 2,  // outside the picture
    VN_STANDS_ACROSS = 4,   // crosses the near or far plane, which cuts it
    VN_STANDS_FLAT = 8,     // almost a line
    VN_STANDS_AWAY = 16,    // shows its back
    VN_STANDS_EDGE_ON = 32, // the eye lies in its plane
};

// Computes the bits of up to eight triangles in parallel: it takes as long as for one
void vn_triangleStandings(const tn *triangles, int count, int32_t (&standings)[8]);
