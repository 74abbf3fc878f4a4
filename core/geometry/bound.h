#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Bound;

// define it alike
struct VN_Bound {
    float xMin, xMax, yMin, yMax, zMin, zMax;
};
