/*
 * Allocates the vertex and triangle arrays for the renderer and fills in their common starting
 * values.
 */
#include "core/geometry/render_arrays.h"

#include <new>
#include <stdlib.h>

#include "core/geometry/mesh.h"
#include "core/geometry/render_triangle.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

void vn_RenderArrays::clear() const
{
    *nbVertices = *nbTriangles = 0;
    *vertices = nullptr;
    *triangles = nullptr;
}

void vn_RenderArrays::allocate(int64_t vertexCount, int64_t triangleCount, __VN_Material *material,
                               int elem) const
{
    // Only forgets the previous pointers, without freeing them. It comes first so that the outputs
    // are empty if the function throws.
    clear();
    // The lengths are handed out as int, so larger counts are treated like a lack of memory.
    const bool isCountable = vertexCount <= INT32_MAX && triangleCount <= INT32_MAX;
    auto *newVertices =
        static_cast<VN_RVertex *>(isCountable ? VN_calloc(vertexCount, sizeof(VN_RVertex)) : nullptr);
    auto *newTriangles = static_cast<tn *>(newVertices ? VN_calloc(triangleCount, sizeof(tn)) : nullptr);
    // The triangles are only requested once the vertices exist, so this one test covers all three
    // failures.
    if (!newTriangles) {
        free(newVertices);
        throw std::bad_alloc();
    }

    VN_parallelFor(vertexCount, 8192, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            newVertices[i].color = VN_CORNER_GREY;
    });
    VN_parallelFor(triangleCount, 8192, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            newTriangles[i].material = material;
            newTriangles[i].elemIndex = elem;
        }
    });

    *nbVertices = int(vertexCount);
    *vertices = newVertices;
    *nbTriangles = int(triangleCount);
    *triangles = newTriangles;
}
