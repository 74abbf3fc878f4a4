#pragma once

#include <stdint.h>

struct VN_RVertex;
struct __VN_Material;
struct tn;

// The output arguments of the functions of triangles.h: two arrays and their lengths. The caller owns the arrays
// afterwards.
struct vn_RenderArrays {
    int *nbVertices;
    VN_RVertex **vertices;
    int *nbTriangles;
    tn **triangles;

    void clear() const;

    // Makes new arrays, with grey vertices and with triangles of one model. Throws std::bad_alloc without memory; the
    // arrays are null then
    void allocate(int64_t vertexCount, int64_t triangleCount, __VN_Material *material, int elem) const;
};
