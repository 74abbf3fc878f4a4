#pragma once

#include <algorithm>

#include "platform/gl/vertex_arrays.h"

// Bounds of the parts of large arrays, so that only the parts that reach into the picture are drawn.
namespace gl
{

using Reach = Arrays::Reach;

constexpr size_t REACH_SIZE = 1 << 12; // the size of a part: triangles, or steps of a line's course
constexpr size_t CELL_SIZE = 1 << 6;   // triangles or steps
constexpr Reach NOWHERE_YET = {{1e38f, 1e38f, 1e38f}, {-1e38f, -1e38f, -1e38f}, ~0u, 0};

template <class Space>
void addPlace(Space *space, const float *position)
{
    for (int i = 0; i < 3; i++) {
        space->min[i] = std::min(space->min[i], position[i]);
        space->max[i] = std::max(space->max[i], position[i]);
    }
}

inline void addPoint(Reach *reach, const float *position, uint32_t number)
{
    addPlace(reach, position);
    reach->first = std::min(reach->first, number);
    reach->end = std::max(reach->end, number + 1);
}

} // namespace gl
