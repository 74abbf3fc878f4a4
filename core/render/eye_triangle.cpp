/*
 * Prepares triangles and their screen spans for tests against samples seen from the eye. A
 * triangle becomes its normal and three edge planes, and a box becomes a range of whole samples or
 * pixels. Spans are followed downwards row by row, and those reaching below their group of rows
 * are listed for the groups above.
 */
#include "core/render/eye_triangle.h"

#include "core/render/rendertri.h"
#include "core/system/parallel.h"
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
        // Edge i lies opposite vertex i. The product is twice from x to, the normal of the plane
        // through the eye and the edge. A neighbour that runs the edge the other way gets exactly
        // the negated plane.
        const VN_Vector plane = cross(from + to, to - from);
        edges[i][0] = plane.x;
        edges[i][1] = plane.y;
        edges[i][2] = plane.z;
    }
}

// Screen positions are rounded, which must not open gaps between triangles: boxes are taken a little larger.
static constexpr float margin = 0.01f;

static int floorOf(float value)
{
    const float near = std::clamp(value, -1e6f, 1e6f);
    // The conversion cuts towards 0, so -1.5 gives -1 and is lowered to -2.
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
    // A span beside the window gives from > to, which means no samples.
    from = !(left > leftmost) ? window.left : left < rightmost + 1 ? int(left) : window.right + 1;
    to = !(right < rightmost) ? window.right : right > leftmost - 1 ? int(right) : window.left - 1;
}

vn_SliceIndex::vn_SliceIndex() : nbRows(int(VN_database.winYMax) + 1), longs((nbRows - 1) / groupHeight + 1)
{
    VN_parallelFor(nbRows, groupHeight, [this](int64_t low, int64_t end) {
        // Each range must start at a group's first row, so that no two threads fill the same list.
        std::vector<Long> &reaching = longs[low / groupHeight];
        for (int64_t row = end - 1; row >= low; --row)
            for (const slice *span = VN_database.bins[row]; span; span = span->next)
                if (span->last < low)
                    reaching.push_back({span, int(row)});
    });
}
