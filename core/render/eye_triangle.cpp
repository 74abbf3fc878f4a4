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

// Screen positions are rounded, which must not open gaps between triangles: boxes are taken a little larger.
static constexpr float margin = 0.01f;

static int floorOf(float value)
{
    const float near = std::clamp(value, -1e6f, 1e6f);
    return int(near) - (float(int(near)) > near);
}

vn_SampleWindow vn_SampleWindow::ofCorners(const slice &box)
{
    return {floorOf(box.left - margin) + 1, floorOf(box.right - 1 + margin),
            floorOf(box.leftStep - margin) + 1, floorOf(box.rightStep + margin)};
}

vn_SampleWindow vn_SampleWindow::ofPixels(const slice &box)
{
    return {floorOf(box.left - margin), floorOf(box.right - 1 + margin), floorOf(box.leftStep - margin),
            floorOf(box.rightStep + margin)};
}

void vn_SliceWalk::columns(int scanline, const vn_SampleWindow &window, int &from, int &to)
{
    // Step by step: a product would decide other samples at the edges.
    for (; row > scanline; --row) {
        left += span.leftStep;
        right += span.rightStep;
    }

    // What is no number covers the whole scanline: the triangle itself decides then.
    const auto leftmost = float(window.left), rightmost = float(window.right);
    from = !(left > leftmost) ? window.left : left < rightmost + 1 ? int(left) : window.right + 1;
    to = !(right < rightmost) ? window.right : right > leftmost - 1 ? int(right) : window.left - 1;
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
