#pragma once

#include <stdlib.h>

#include "core/system/vector.h"

// Moves a point at random, `passes` times by up to half the amplitude in each direction. Random numbers are drawn for
// x, y and z in turn, so the same seed always gives the same result.
template <class Point>
void vn_jitter(Point &point, const VN_Vector &amplitude, int passes)
{
    const auto draw = [](float size) { return (float(drand48()) - 0.5f) * size; };
    for (int pass = 0; pass < passes; ++pass) {
        point.x += draw(amplitude.x);
        point.y += draw(amplitude.y);
        point.z += draw(amplitude.z);
    }
}
