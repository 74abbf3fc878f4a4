#include "core/render/ray/clip.h"

#include <algorithm>
#include <vector>

#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/ray/scanlines.h"
#include "core/system/vector_operators.h"

namespace
{
struct Corner {
    VN_RVertex *vertex;
    float weights[3]; // of the whole triangle's vertices
};
} // namespace

// The vertex where the line from a to b is cut. It needs only a position: everything else is read from the whole
// triangle.
static Corner between(const Corner &a, const Corner &b, float t)
{
    const auto blend = [t](const auto &from, const auto &to) { return from + (to - from) * t; };
    auto *vertex = vn_fromArena<VN_RVertex>(1);
    *vertex = *a.vertex;
    vertex->camPosition = blend(a.vertex->camPosition, b.vertex->camPosition);
    VN_worldToPrsp2(&vertex->camPosition, &vertex->screen);
    ++VN_stats.vertices;

    Corner corner = {vertex, {}};
    for (int i = 0; i < 3; ++i)
        corner.weights[i] = blend(a.weights[i], b.weights[i]);
    return corner;
}

static constexpr float BEHIND = 1, IN_FRONT = -1; // sides of a plane, seen from the eye

// Keeps the part of a polygon on one side of the plane at z.
static std::vector<Corner> cut(const std::vector<Corner> &polygon, float z, float side)
{
    std::vector<Corner> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Corner &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const float a = (z - from.vertex->camPosition.z) * side, b = (z - to.vertex->camPosition.z) * side;
        if (a >= 0)
            kept.push_back(from);
        // Neighbouring triangles go through a shared edge in opposite directions. Both compute the point from the end
        // that is kept, since different rounding would leave a gap between them.
        if (a > 0 && b < 0)
            kept.push_back(between(from, to, a / (a - b)));
        else if (a < 0 && b > 0)
            kept.push_back(between(to, from, b / (b - a)));
    }
    return kept;
}

void vn_binClipped(const tn &triangle)
{
    const auto &vertex = triangle.vertex;
    std::vector<Corner> polygon = {{vertex[0], {1, 0, 0}}, {vertex[1], {0, 1, 0}}, {vertex[2], {0, 0, 1}}};
    polygon = cut(cut(polygon, VN_database.nearZ, BEHIND), VN_database.farZ, IN_FRONT);

    for (size_t i = 2; i < polygon.size(); ++i) {
        auto *part = vn_fromArena<vn_TrianglePart>(1);
        static_cast<tn &>(*part) = triangle;
        part->uncut = const_cast<tn *>(&triangle);
        const Corner *const corners[3] = {&polygon[0], &polygon[i - 1], &polygon[i]};
        for (int k = 0; k < 3; ++k) {
            part->vertex[k] = corners[k]->vertex;
            std::copy_n(corners[k]->weights, 3, part->corners[k]);
        }
        part->renderFlags &= ~uint32_t{VN_RENDER_HIDDEN_FROM_EYE};
        part->renderFlags |= VN_RENDER_CUT;
        vn_setTrianglePlane(part);
        vn_binByScanline(part, /*count=*/1);
        ++VN_stats.triangles;
    }
}
