#pragma once

#include <vector>

#include "core/system/vector_operators.h"

// Newell's sum over a closed polygon, in single precision: perpendicular to it on the side from which it turns left,
// and as long as twice its area.
inline VN_Vector vn_areaNormal(const std::vector<VN_Vector> &polygon)
{
    VN_Vector sum{};
    for (size_t i = 0; i < polygon.size(); ++i) {
        const VN_Vector &a = polygon[i > 0 ? i - 1 : polygon.size() - 1], &b = polygon[i];
        sum += {(a.y - b.y) * (a.z + b.z), (a.z - b.z) * (a.x + b.x), (a.x - b.x) * (a.y + b.y)};
    }
    return sum;
}
