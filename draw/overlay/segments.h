#pragma once

#include <array>
#include <stdint.h>
#include <utility>
#include <vector>

#include "core/system/vector.h"
#include "platform/gl/point_arrays.h"

// Collects many short lines of one colour, which are drawn faster together
class vn_Segments
{
  public:
    void add(const VN_Vector &from, const VN_Vector &end)
    {
        const auto first = int32_t(points.size());
        points.push_back({from.x, from.y, from.z});
        points.push_back({end.x, end.y, end.z});
        course.insert(course.end(), {first, first + 1, -1});
    }
    void draw() { gl::drawlines(std::exchange(points, {}), std::exchange(course, {})); }

  private:
    std::vector<std::array<float, 3>> points;
    std::vector<int32_t> course; // for each line the indexes of its two points, then -1
};
