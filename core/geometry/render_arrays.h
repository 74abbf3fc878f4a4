#pragma once

#include <stdint.h>

struct VN_RVertex;
struct __VN_Material;
struct tn;

// Where a geometry's render triangles go: the four results of the functions of triangles.h. The arrays become the
// caller's.
struct vn_RenderArrays {
    int *nbVertices;
    VN_RVertex **vertices;
    int *nbTriangles;
    tn **triangles;

    void clear() const;

    // New arrays: grey vertices, and triangles of one model. std::bad_alloc without memory; they are empty then
    void allocate(int64_t vertexCount, int64_t triangleCount, __VN_Material *material, int elem) const;
};
