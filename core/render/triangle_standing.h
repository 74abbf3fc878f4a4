#pragma once

#include <stdint.h>

struct tn;

// How triangles stand to the camera, as far as their corners tell: a bit for each

enum vn_Standing : int32_t {
    VN_STANDS_NOWHERE = 1,  // or so far away that the areas of boxes around it are no numbers any more
    VN_STANDS_OUTSIDE = 2,  // of the picture
    VN_STANDS_ACROSS = 4,   // the near or far plane, which cuts it
    VN_STANDS_FLAT = 8,     // is as good as a line
    VN_STANDS_AWAY = 16,    // shows its back
    VN_STANDS_EDGE_ON = 32, // the eye lies in its plane
};

// Of up to eight triangles side by side: it takes as long as one
void vn_triangleStandings(const tn *triangles, int count, int32_t (&standings)[8]);
