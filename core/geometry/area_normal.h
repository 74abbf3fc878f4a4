#pragma once

#include <vector>

#include "core/system/vector_operators.h"

// The area vector of a closed polygon by Newell's method, in single precision. It is perpendicular to the polygon, and
// points to the side from which the corners turn left. Its length is twice the polygon's area.
inline VN_Vector vn_areaNormal(const std::vector<VN_Vector> &polygon)
{
    VN_Vector sum{};
    for (size_t i = 0; i < polygon.size(); ++i) {
        const VN_Vector &a = polygon[i > 0 ? i - 1 : polygon.size() - 1], &b = polygon[i];
        sum += {(a.y - b.y) * (a.z + b.z), (a.z - b.z) * (a.x + b.x), (a.x - b.x) * (a.y + b.y)};
    }
    return sum;
}
