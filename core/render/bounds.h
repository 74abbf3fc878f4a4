#pragma once

#include <math.h>

#include <algorithm>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct __VN_Model;

// Boxes that grow by what they have to hold
constexpr VN_Bound vn_emptyBound = {INFINITY, -INFINITY, INFINITY, -INFINITY, INFINITY, -INFINITY};

inline void vn_include(VN_Bound *box, const VN_Vector &point)
{
    *box = {std::min(box->xMin, point.x), std::max(box->xMax, point.x), std::min(box->yMin, point.y),
            std::max(box->yMax, point.y), std::min(box->zMin, point.z), std::max(box->zMax, point.z)};
}

inline VN_Vector vn_cornerOf(const VN_Bound &box, int i) // 0 to 7: by its bits x, y and z
{
    return {i & 1 ? box.xMax : box.xMin, i & 2 ? box.yMax : box.yMin, i & 4 ? box.zMax : box.zMin};
}

VN_Bound vn_renderBox(const __VN_Model *model); // of its render vertices, in its own space
