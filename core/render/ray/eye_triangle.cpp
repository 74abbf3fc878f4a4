#include "core/render/ray/eye_triangle.h"

#include "core/render/rendertri.h"
#include "core/system/vector_operators.h"

vn_EyeTriangle::vn_EyeTriangle(tn *triangle) : invD(triangle->invD), triangle(triangle)
{
    const VN_Vector &n = triangle->normal;
    normal[0] = n.x;
    normal[1] = n.y;
    normal[2] = n.z;
    size = normal[triangle->axis - 1];

    for (int i = 0; i < 3; ++i) {
        const VN_Vector &from = triangle->vertex[i == 2 ? 0 : i + 1]->camPosition,
                        &to = triangle->vertex[i == 0 ? 2 : i - 1]->camPosition;
        const VN_Vector plane = cross(from + to, to - from);
        edges[i][0] = plane.x;
        edges[i][1] = plane.y;
        edges[i][2] = plane.z;
    }
}
