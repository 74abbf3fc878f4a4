#pragma once

#include <stddef.h>

#include <vector>

// Clips a convex polygon by a plane. heightOf(point): distance from the plane, above 0 on the side that is kept
template <class Vector, class Height>
std::vector<Vector> vn_clipped(const std::vector<Vector> &polygon, Height heightOf)
{
    std::vector<Vector> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vector &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const auto a = heightOf(from), b = heightOf(to);
        if (a >= 0)
            kept.push_back(from);
        if ((a > 0 && b < 0) || (a < 0 && b > 0))
            kept.push_back(from + (to - from) * static_cast<decltype(from.x + 0)>(a / (a - b)));
    }
    return kept;
}

// The same at a limit along an axis. side 1: keeps the part above the limit, -1: the part below
template <class Vector>
std::vector<Vector> vn_clipped(const std::vector<Vector> &polygon, int axis, double limit, int side)
{
    return vn_clipped(polygon, [=](const Vector &point) { return side * ((&point.x)[axis] - limit); });
}
