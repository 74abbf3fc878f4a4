#pragma once

#include <stddef.h>

#include <vector>

// Clips a convex polygon at a limit along an axis. side 1: keeps the part above the limit, -1: the part below
template <class Vector>
std::vector<Vector> vn_clipped(const std::vector<Vector> &polygon, int axis, double limit, int side)
{
    std::vector<Vector> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vector &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        const auto a = side * ((&from.x)[axis] - limit), b = side * ((&to.x)[axis] - limit);
        if (a >= 0)
            kept.push_back(from);
        if ((a > 0 && b < 0) || (a < 0 && b > 0))
            kept.push_back(from + (to - from) * static_cast<decltype(from.x + 0)>(a / (a - b)));
    }
    return kept;
}
