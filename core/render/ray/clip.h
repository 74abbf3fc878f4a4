#pragma once

#include "core/geometry/render_triangle.h"
#include "core/render/render_flags.h"

// Parts of triangles in front of the near plane or behind the far plane are cut off, and the remaining parts are binned
// by scanline instead. Traced rays hit the whole triangle. It is also the one that is shaded and that rays leave, so
// that it never casts a shadow on itself.
struct vn_TrianglePart : tn {
    tn *uncut;
    float corners[3][3]; // for each vertex of the part, its weights in the whole triangle
};

void vn_binClipped(const tn &triangle);

inline const tn &vn_unclipped(const tn &triangle)
{
    return triangle.renderFlags & VN_RENDER_CUT ? *static_cast<const vn_TrianglePart &>(triangle).uncut
                                                : triangle;
}

// Returns the triangle that an eye ray has hit: for a part the whole triangle, and converts the weights
inline tn *vn_unclippedHit(tn *met, float (&weights)[3])
{
    if (!(met->renderFlags & VN_RENDER_CUT))
        return met;

    const auto *part = static_cast<vn_TrianglePart *>(met);
    const auto &[a, b, c] = part->corners;
    const float own[3] = {weights[0], weights[1], weights[2]};
    for (int i = 0; i < 3; ++i)
        weights[i] = own[0] * a[i] + own[1] * b[i] + own[2] * c[i];
    return part->uncut;
}
