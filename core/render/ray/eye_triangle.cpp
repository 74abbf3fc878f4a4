#include "core/render/ray/eye_triangle.h"

#include <stddef.h>
#include <string.h>

#include "core/render/ray/triangle_plane.h"
#include "core/render/render_flags.h"

VN_LANES_INLINE void gatherCorners(const tn *const (&triangles)[8], int vertex, VN_Vectors &corner)
{
    // Four numbers from each, of which the last is not wanted: lanes hold those of two triangles.
    using Half = float __attribute__((vector_size(16)));
    static_assert(offsetof(VN_RVertex, camPosition) + sizeof(Half) <= sizeof(VN_RVertex));
    VN_Floats rows[4];
#pragma GCC unroll 4 // else they lie in memory
    for (int i = 0; i < 4; ++i) {
        Half low, high;
        memcpy(&low, &triangles[i]->vertex[vertex]->camPosition, sizeof low);
        memcpy(&high, &triangles[i + 4]->vertex[vertex]->camPosition, sizeof high);
        rows[i] = __builtin_shufflevector(low, high, 0, 1, 2, 3, 4, 5, 6, 7);
    }
    const VN_Floats xy = __builtin_shufflevector(rows[0], rows[1], 0, 8, 1, 9, 4, 12, 5, 13),
                    xyNext = __builtin_shufflevector(rows[2], rows[3], 0, 8, 1, 9, 4, 12, 5, 13),
                    z = __builtin_shufflevector(rows[0], rows[1], 2, 10, 3, 11, 6, 14, 7, 15),
                    zNext = __builtin_shufflevector(rows[2], rows[3], 2, 10, 3, 11, 6, 14, 7, 15);
    corner = {__builtin_shufflevector(xy, xyNext, 0, 1, 8, 9, 4, 5, 12, 13),
              __builtin_shufflevector(xy, xyNext, 2, 3, 10, 11, 6, 7, 14, 15),
              __builtin_shufflevector(z, zNext, 0, 1, 8, 9, 4, 5, 12, 13)};
}

VN_EIGHT_LANES void vn_prepareTriangles(tn *const *triangles, int count, vn_EyeTriangle *prepared)
{
    const tn *eight[8]; // idle lanes repeat the first one
    for (int i = 0; i < 8; ++i)
        eight[i] = triangles[i < count ? i : 0];
    VN_Vectors p[3];
#pragma GCC unroll 3
    for (int i = 0; i < 3; ++i)
        gatherCorners(eight, i, p[i]);

    const vn_PlaneOf<VN_Vectors> plane(p);
    const VN_Vectors edges[3] = {cross(p[1] + p[2], p[2] - p[1]), cross(p[2] + p[0], p[0] - p[2]),
                                 cross(p[0] + p[1], p[1] - p[0])};

    // In the order of the record
    VN_Floats first[8] = {plane.normal.x, plane.normal.y, plane.normal.z, 1.0f / plane.d,
                          plane.size(),   edges[0].x,     edges[0].y,     edges[0].z},
              rest[8] = {edges[1].x, edges[1].y, edges[1].z, edges[2].x, edges[2].y, edges[2].z};
    static_assert(offsetof(vn_EyeTriangle, triangle) == 14 * sizeof(float));
    vn_turnOver(first);
    vn_turnOver(rest);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i)
        if (i < count) {
            char *numbers = reinterpret_cast<char *>(&prepared[i]);
            memcpy(numbers, &first[i], 8 * sizeof(float));
            memcpy(numbers + 8 * sizeof(float), &rest[i], 6 * sizeof(float));
            prepared[i].triangle = triangles[i];
            prepared[i].isLayered = triangles[i]->renderFlags & VN_RENDER_LAYERED;
        }
}
