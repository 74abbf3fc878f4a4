#pragma once

#include <math.h>

#include <algorithm>

#include "core/system/vector.h"

// An axis-aligned bounding box
struct VN_Bound {
    float xMin, xMax, yMin, yMax, zMin, zMax;
};

// The empty box, to which points are then added
constexpr VN_Bound vn_emptyBound = {INFINITY, -INFINITY, INFINITY, -INFINITY, INFINITY, -INFINITY};

inline void vn_include(VN_Bound *box, const VN_Vector &point)
{
    *box = {std::min(box->xMin, point.x), std::max(box->xMax, point.x), std::min(box->yMin, point.y),
            std::max(box->yMax, point.y), std::min(box->zMin, point.z), std::max(box->zMax, point.z)};
}

inline bool vn_isEmpty(const VN_Bound &box)
{
    return box.xMin > box.xMax;
}

inline VN_Vector vn_cornerOf(const VN_Bound &box, int i) // i: 0 to 7; its bits choose the maximum in x, y, z
{
    return {i & 1 ? box.xMax : box.xMin, i & 2 ? box.yMax : box.yMin, i & 4 ? box.zMax : box.zMin};
}
inline VN_Vector vn_lowOf(const VN_Bound &box)
{
    return vn_cornerOf(box, 0);
}
inline VN_Vector vn_highOf(const VN_Bound &box)
{
    return vn_cornerOf(box, 7);
}
inline VN_Vector vn_middleOf(const VN_Bound &box)
{
    return {0.5f * (box.xMin + box.xMax), 0.5f * (box.yMin + box.yMax), 0.5f * (box.zMin + box.zMax)};
}
