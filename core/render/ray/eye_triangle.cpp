#include "core/render/ray/eye_triangle.h"

#include "core/render/ray/triangle_plane.h"
#include "core/render/render_flags.h"
#include "core/system/vector_operators.h"

vn_EyeTriangle::vn_EyeTriangle(tn *triangle)
    : triangle(triangle), isLayered(triangle->renderFlags & VN_RENDER_LAYERED)
{
    const vn_TrianglePlane plane(*triangle);
    normal[0] = plane.normal.x;
    normal[1] = plane.normal.y;
    normal[2] = plane.normal.z;
    invD = 1 / plane.d;
    size = plane.size();

    for (int i = 0; i < 3; ++i) {
        const VN_Vector &from = triangle->vertex[i == 2 ? 0 : i + 1]->camPosition,
                        &to = triangle->vertex[i == 0 ? 2 : i - 1]->camPosition;
        const VN_Vector plane = cross(from + to, to - from);
        edges[i][0] = plane.x;
        edges[i][1] = plane.y;
        edges[i][2] = plane.z;
    }
}
