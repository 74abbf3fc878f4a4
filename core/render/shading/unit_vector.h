#pragma once

#include <math.h>

#include "core/system/vector_operators.h"

// What has no length stays as it is.
inline VN_Vector vn_unit(const VN_Vector &v)
{
    const float square = dot(v, v);
    return square == 0 ? v : v * (1 / sqrtf(square));
}
