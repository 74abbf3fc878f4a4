/*
 * Computes the plane and edge planes of up to eight triangles at once, one per lane, then
 * transposes the results into one record per triangle. `count` must be at least 1, since the first
 * triangle fills the unused lanes.
 */
#include "core/render/ray/eye_triangle.h"

#include <stddef.h>
#include <string.h>

#include "core/render/ray/triangle_corners.h"
#include "core/render/ray/triangle_plane.h"
#include "core/render/render_flags.h"

VN_EIGHT_LANES void vn_prepareTriangles(tn *const *triangles, int count, vn_EyeTriangle *prepared)
{
    const tn *eight[8]; // unused lanes repeat the first one
    for (int i = 0; i < 8; ++i)
        eight[i] = triangles[i < count ? i : 0];
    VN_Vectors p[3];
    vn_gatherCorners(eight, p);

    const vn_PlaneOf<VN_Vectors> plane(p);
    // (a + b) x (b - a) is 2 (a x b). Swapping a and b only flips its sign, even after rounding;
    // the factor 2 cancels when intersect() divides by the sum.
    const VN_Vectors edges[3] = {cross(p[1] + p[2], p[2] - p[1]), cross(p[2] + p[0], p[0] - p[2]),
                                 cross(p[0] + p[1], p[1] - p[0])};

    // In the order of the fields of vn_EyeTriangle
    VN_Floats first[8] = {plane.normal.x, plane.normal.y, plane.normal.z, 1.0f / plane.d,
                          plane.size(),   edges[0].x,     edges[0].y,     edges[0].z},
              rest[8] = {edges[1].x, edges[1].y, edges[1].z, edges[2].x, edges[2].y, edges[2].z};
    static_assert(offsetof(vn_EyeTriangle, triangle) == 14 * sizeof(float));
    // Afterwards first[i] holds eight numbers of triangle i, and rest[i] its last six and two
    // unused zeros.
    vn_transposeLanes(first);
    vn_transposeLanes(rest);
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
