#pragma once

#include <stdint.h>

struct VN_RVertex;

// Matrices that take render vertices from their model's own space into camera space; projection follows

struct vn_VertexMatrices {
    float points[4][4], normals[4][4];
    bool isSolid; // false: the model is flattened, and its normals can't be converted
};

void vn_placeVertices(VN_RVertex *vertices, int64_t count, const vn_VertexMatrices &matrices);
