#pragma once

#include "core/system/vector.h"

struct __VN_Model;

// Scalings are multiplied and divided axis by axis. A scaling never reaches zero, since no matrix could undo that: a
// value below the floor counts as the floor, with its own sign.

inline float vn_keepFromZero(float value, float floor)
{
    if (value >= 0.0f)
        return value < floor ? floor : value;

    return value > -floor ? -floor : value;
}

inline VN_Vector vn_scaleTimes(const VN_Vector &a, const VN_Vector &b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

inline VN_Vector vn_scaleOver(const VN_Vector &a, const VN_Vector &b, float floor)
{
    return {a.x / vn_keepFromZero(b.x, floor), a.y / vn_keepFromZero(b.y, floor),
            a.z / vn_keepFromZero(b.z, floor)};
}

// The size of the model before it is scaled, without its sons. 0 0 0: it has no points. A mesh is measured only once
// until it changes
VN_Vector vn_sizeUnscaled(__VN_Model *model);
