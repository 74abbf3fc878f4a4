#pragma once

#include <algorithm>

#include "platform/gl/vertex_arrays.h"

// Bounding boxes of the parts of large arrays, so that only the parts that reach into the picture are drawn. A part
// consists of smaller cells, which have boxes of their own.
namespace gl
{

using Reach = Arrays::Reach;

constexpr size_t REACH_SIZE = 1 << 12; // triangles in a part, or steps of a line's course
constexpr size_t CELL_SIZE = 1 << 6;   // the same in a cell
constexpr Reach EMPTY_REACH = {{1e38f, 1e38f, 1e38f}, {-1e38f, -1e38f, -1e38f}, ~0u, 0};

template <class Space>
void extendTo(Space *space, const float *position)
{
    for (int i = 0; i < 3; i++) {
        space->min[i] = std::min(space->min[i], position[i]);
        space->max[i] = std::max(space->max[i], position[i]);
    }
}

inline void addPoint(Reach *reach, const float *position, uint32_t number)
{
    extendTo(reach, position);
    reach->first = std::min(reach->first, number);
    reach->end = std::max(reach->end, number + 1);
}

} // namespace gl
