#pragma once

#include "core/geometry/render_triangle.h"
#include "core/system/lane_vectors.h"
#include "core/system/vector_operators.h"

// The plane of a triangle in camera space: dot(normal, point) = d. For one triangle, or for eight in lanes
template <class Vector>
struct vn_PlaneOf {
    Vector normal; // (P1 - P0) x (P2 - P0), not unit
    VN_NumberOf<Vector> d;

    VN_LANES_INLINE explicit vn_PlaneOf(const Vector (&p)[3])
        : normal(cross(p[1] - p[0], p[2] - p[0])), d(dot(normal, p[0]))
    {
    }

    // The axis of the normal's largest component: 1 x, 2 y, 3 z
    VN_LANES_INLINE auto axis() const
    {
        const auto x = vn_absolute(normal.x), y = vn_absolute(normal.y), z = vn_absolute(normal.z);
        return ((x >= y) & (x >= z)) ? 1 : y >= z ? 2 : 3;
    }

    VN_LANES_INLINE VN_NumberOf<Vector> size() const // that component
    {
        const auto largest = axis();
        return largest == 1 ? normal.x : largest == 2 ? normal.y : normal.z;
    }
};

struct vn_TrianglePlane : vn_PlaneOf<VN_Vector> {
    explicit vn_TrianglePlane(const tn &triangle)
        : vn_PlaneOf({triangle.vertex[0]->camPosition, triangle.vertex[1]->camPosition,
                      triangle.vertex[2]->camPosition})
    {
    }
};
