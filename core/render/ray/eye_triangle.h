#pragma once

#include <algorithm>
#include <vector>

#include "core/geometry/render_triangle.h"
#include "core/system/prefetch.h"
#include "core/system/lanes.h"

// Triangles prepared for eye rays: many samples of a scanline are tested against one triangle at a time. All rays start
// at the origin, so a single product with the triangle's plane gives the distance.

// Unit directions of up to eight rays
struct vn_EyeRays {
    VN_Floats direction[3];
};

struct vn_EyeTriangle {
    float normal[3], invD;
    float size; // the largest component of the normal

    // For each vertex the plane through the eye and the opposite edge. The sign of its product with a direction says
    // on which side of the edge a ray passes. The neighbouring triangle has exactly the negative plane, so that no ray
    // passes between the two.
    float edges[3][3];
    tn *triangle;
    bool isLayered; // surfaces behind it may be visible

    // Computes 1 / distance and the weights of VN_Ray; `hit` says which rays hit the triangle.
    VN_LANES_INLINE void intersect(const vn_EyeRays &rays, VN_Floats &key, VN_Floats (&weights)[3],
                                   VN_Ints &hit) const
    {
        const VN_Floats(&d)[3] = rays.direction;
        key = invD * (d[0] * normal[0] + d[1] * normal[1] + d[2] * normal[2]);
#pragma GCC unroll 3 // else they are stored in memory
        for (int i = 0; i < 3; ++i)
            weights[i] = d[0] * edges[i][0] + d[1] * edges[i][1] + d[2] * edges[i][2];

        const VN_Floats sum = weights[0] + weights[1] + weights[2];
        hit = (key > 0.0f) & (sum != 0.0f) &
              (((weights[0] >= 0.0f) & (weights[1] >= 0.0f) & (weights[2] >= 0.0f)) |
               ((weights[0] <= 0.0f) & (weights[1] <= 0.0f) & (weights[2] <= 0.0f)));
        const VN_Floats scale = size / sum;
#pragma GCC unroll 3
        for (VN_Floats &weight : weights)
            weight *= scale;
    }
};

// Prepares up to eight triangles at once, which takes as long as one
void vn_prepareTriangles(tn *const *triangles, int count, vn_EyeTriangle *prepared);

// Calls visit(index, prepared triangle) for each. The triangles are scattered in memory, so they are loaded into the
// cache some steps ahead
template <class Visit>
void vn_forTriangles(const std::vector<tn *> &triangles, const Visit &visit)
{
    const size_t count = triangles.size();
    vn_EyeTriangle eight[8];
    for (size_t i = 0; i < count + 16; i += 8) {
        for (size_t k = i; k < std::min(i + 8, count); ++k) {
            vn_prefetch(triangles[k]);
            vn_prefetch(&triangles[k]->renderFlags); // a record may span two cache lines
        }
        if (i < 8)
            continue;
        for (size_t k = i - 8; k < std::min(i, count); ++k)
            for (const VN_RVertex *vertex : triangles[k]->vertex)
                vn_prefetch(&vertex->camPosition);
        if (i < 16)
            continue;
        const size_t first = i - 16;
        const int nbInBatch = int(std::min<size_t>(8, count - first));
        vn_prepareTriangles(&triangles[first], nbInBatch, eight);
        for (int k = 0; k < nbInBatch; ++k)
            visit(first + size_t(k), eight[k]);
    }
}
