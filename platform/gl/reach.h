#pragma once

#include <algorithm>

#include "platform/gl/vertex_arrays.h"

// Where the parts of large arrays lie: of these only what reaches into the picture is drawn.
namespace gl
{

using Reach = Arrays::Reach;

constexpr size_t REACH_SIZE = 1 << 12; // of a part: triangles, or steps of a line's course
constexpr Reach NOWHERE_YET = {{1e38f, 1e38f, 1e38f}, {-1e38f, -1e38f, -1e38f}, ~0u, 0};

inline void addPlace(Reach *reach, const float *place)
{
    for (int i = 0; i < 3; i++) {
        reach->min[i] = std::min(reach->min[i], place[i]);
        reach->max[i] = std::max(reach->max[i], place[i]);
    }
}

inline void addPoint(Reach *reach, const float *place, uint32_t number)
{
    addPlace(reach, place);
    reach->first = std::min(reach->first, number);
    reach->end = std::max(reach->end, number + 1);
}

} // namespace gl
