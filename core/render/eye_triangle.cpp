#include "core/render/eye_triangle.h"

#include "core/render/rendertri.h"
#include "core/system/parallel.h"

vn_EyeTriangle::vn_EyeTriangle(tn *triangle)
    : invD(triangle->invD), direction(triangle->axis - 1), triangle(triangle)
{
    const auto part = [](const VN_Vector &p, int i) { return i == 0 ? p.x : i == 1 ? p.y : p.z; };
    for (int i = 0; i < 3; ++i)
        normal[i] = part(triangle->normal, i);
    size = normal[direction];

    const int alongU = direction == 2 ? 0 : direction + 1, alongV = direction == 0 ? 2 : direction - 1;
    for (int i = 0; i < 3; ++i) {
        const VN_Vector &point = triangle->vertex[i == 2 ? 0 : i + 1]->camPosition;
        u[i] = part(point, alongU);
        v[i] = part(point, alongV);
    }
    for (int i = 0; i < 3; ++i) {
        const int next = i == 2 ? 0 : i + 1;
        uEdge[i] = u[next] - u[i];
        vEdge[i] = v[next] - v[i];
    }
}

vn_SliceIndex::vn_SliceIndex() : nbRows(int(VN_database.winYMax) + 1), longs((nbRows - 1) / groupHeight + 1)
{
    VN_parallelFor(nbRows, groupHeight, [this](int64_t low, int64_t end) {
        std::vector<Long> &reaching = longs[low / groupHeight];
        for (int64_t row = end - 1; row >= low; --row)
            for (const slice *span = VN_database.bins[row]; span; span = span->next)
                if (span->last < low)
                    reaching.push_back({span, int(row)});
    });
}
