#pragma once

#include "core/geometry/render_triangle.h"
#include "core/render/render_flags.h"

// What lies before the near or behind the far plane is cut off a triangle: its parts lie among the scanlines in its place.
// Traced rays meet the whole one, and so it is the whole one that is shaded, and that rays leave: it never shades itself.
struct vn_TrianglePart : tn {
    tn *whole;
    float corners[3][3]; // for each of its own vertices the weights of the whole's
};

void vn_fileClipped(const tn &triangle);

inline const tn &vn_wholeOf(const tn &triangle)
{
    return triangle.renderFlags & VN_RENDER_CUT ? *static_cast<const vn_TrianglePart &>(triangle).whole
                                                : triangle;
}

// The triangle that an eye ray has met, with the ray's weights. Of a part it is the whole one
inline tn *vn_meetWhole(tn *met, float (&weights)[3])
{
    if (!(met->renderFlags & VN_RENDER_CUT))
        return met;

    const auto *part = static_cast<vn_TrianglePart *>(met);
    const auto &[a, b, c] = part->corners;
    const float own[3] = {weights[0], weights[1], weights[2]};
    for (int i = 0; i < 3; ++i)
        weights[i] = own[0] * a[i] + own[1] * b[i] + own[2] * c[i];
    return part->whole;
}
