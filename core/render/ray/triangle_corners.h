#pragma once

#include <stddef.h>
#include <string.h>

#include "core/geometry/render_triangle.h"
#include "core/system/lane_vectors.h"

// Reads the corners of eight triangles, in camera space
VN_LANES_INLINE void vn_gatherCorners(const tn *const (&triangles)[8], VN_Vectors (&corners)[3])
{
    // Reads four floats from each vertex and ignores the last one; eight lanes hold two vertices.
    using Half = float __attribute__((vector_size(16)));
    static_assert(offsetof(VN_RVertex, camPosition) + sizeof(Half) <= sizeof(VN_RVertex));
#pragma GCC unroll 3 // else they are stored in memory
    for (int k = 0; k < 3; ++k) {
        VN_Floats rows[4];
#pragma GCC unroll 4
        for (int i = 0; i < 4; ++i) {
            Half low, high;
            memcpy(&low, &triangles[i]->vertex[k]->camPosition, sizeof low);
            memcpy(&high, &triangles[i + 4]->vertex[k]->camPosition, sizeof high);
            rows[i] = __builtin_shufflevector(low, high, 0, 1, 2, 3, 4, 5, 6, 7);
        }
        const VN_Floats xy = __builtin_shufflevector(rows[0], rows[1], 0, 8, 1, 9, 4, 12, 5, 13),
                        xyNext = __builtin_shufflevector(rows[2], rows[3], 0, 8, 1, 9, 4, 12, 5, 13),
                        z = __builtin_shufflevector(rows[0], rows[1], 2, 10, 3, 11, 6, 14, 7, 15),
                        zNext = __builtin_shufflevector(rows[2], rows[3], 2, 10, 3, 11, 6, 14, 7, 15);
        corners[k] = {__builtin_shufflevector(xy, xyNext, 0, 1, 8, 9, 4, 5, 12, 13),
                      __builtin_shufflevector(xy, xyNext, 2, 3, 10, 11, 6, 7, 14, 15),
                      __builtin_shufflevector(z, zNext, 0, 1, 8, 9, 4, 5, 12, 13)};
    }
}
