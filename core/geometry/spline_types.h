#pragma once

#include <stdint.h>

// How a curve is controlled by its keys: see spline.h
enum VN_SplineType : int32_t {
    VN_SPLINETYPE_LINEAR,
    VN_SPLINETYPE_BEZIER,
    VN_SPLINETYPE_BSPLINE,
    VN_SPLINETYPE_CARDINAL
};
