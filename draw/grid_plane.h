#pragma once

#include <cmath>

#include "core/matter/camera.h"
#include "platform/gl/gl.h"

// The world plane in which a camera's grid lies, and its lines. Axes are numbers: x 0, y 1, z 2
struct VN_GridPlane {
    int u, v, across;
    float height = 0; // of the plane, along the third axis

    void line(float u1, float v1, float u2, float v2) const
    {
        float from[3], to[3];
        from[across] = to[across] = height;
        from[u] = u1;
        from[v] = v1;
        to[u] = u2;
        to[v] = v2;
        gl::bgnline();
        gl::v3f(from);
        gl::v3f(to);
        gl::endline();
    }
};

inline VN_GridPlane vn_gridPlane(const VN_Camera &camera)
{
    static constexpr VN_GridPlane xy = {0, 1, 2}, xz = {0, 2, 1}, zy = {2, 1, 0};
    switch (camera.viewType) {
    case VN_VIEW_FRONT:
    case VN_VIEW_FCURVES:
    case VN_VIEW_DOPESHEET:
        return xy;
    case VN_VIEW_RIGHT:
        return zy;
    case VN_VIEW_ORTHOGRAPHIC: {
        // The plane that the camera faces most directly
        const float x = std::fabs(camera.position.x - camera.interest.x),
                    y = std::fabs(camera.position.y - camera.interest.y),
                    z = std::fabs(camera.position.z - camera.interest.z);
        return z > x && z > y ? xy : x > y ? zy : xz;
    }
    default:
        return xz;
    }
}
