#pragma once

#include "core/matter/render/rendertri.h"
#include "core/system/vector_operators.h"

// Where a triangle lies in camera space: dot(normal, point) = d.
struct vn_TrianglePlane {
    VN_Vector normal; // (P1 - P0) x (P2 - P0), not unit
    float d;
    int axis; // of the largest normal part: 1 x, 2 y, 3 z

    explicit vn_TrianglePlane(const tn &triangle)
    {
        const VN_Vector &p0 = triangle.vertex[0]->camPosition;
        normal = cross(triangle.vertex[1]->camPosition - p0, triangle.vertex[2]->camPosition - p0);
        d = dot(normal, p0);
        const float x = fabsf(normal.x), y = fabsf(normal.y), z = fabsf(normal.z);
        axis = x >= y && x >= z ? 1 : y >= z ? 2 : 3;
    }

    float size() const { return axis == 1 ? normal.x : axis == 2 ? normal.y : normal.z; } // that part
};
