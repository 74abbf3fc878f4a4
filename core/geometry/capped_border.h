#pragma once

#include <stdint.h>

// The borders of patches and NURBS surfaces that can be capped: collapsed to one point
enum VN_CappedBorder : int32_t { VN_CAP_V_START, VN_CAP_V_END, VN_CAP_U_START, VN_CAP_U_END };

// The point to which a cap collapses its border
enum VN_CapPoint : int32_t { VN_CAP_AT_FIRST_POINT, VN_CAP_AT_MEAN };
