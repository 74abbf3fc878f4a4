#pragma once

#include <stdint.h>

#include <algorithm>
#include <vector>

#include "core/system/vector_operators.h"

struct VN_Mesh;

// A bounding volume hierarchy over the polygons of a mesh, to find the nearest polygon quickly.
class vn_PolygonBoxes
{
  public:
    explicit vn_PolygonBoxes(const VN_Mesh *mesh);

    // Calls look(polygon) for all polygons whose boxes are within reach() of the point. The reach may shrink during the
    // search
    template <class Look, class Reach>
    void eachNear(VN_Vector point, Reach reach, Look look) const
    {
        struct Waiting {
            int32_t box;
            float distance;
        } waiting[64];
        int count = 0;
        waiting[count++] = {0, distanceTo(point)};
        while (count > 0) {
            const auto [number, distance] = waiting[--count];
            if (distance > reach())
                continue;
            const Box &box = boxes[size_t(number)];
            for (int i = 0; i < box.count; ++i)
                look(polygons[size_t(box.first + i)]);
            if (box.count != DIVIDED)
                continue;
            // Visits the nearer box first
            const float first = boxes[size_t(box.first)].distanceTo(point),
                        second = boxes[size_t(box.first + 1)].distanceTo(point);
            const bool swapped = first < second;
            waiting[count++] = {box.first + swapped, swapped ? second : first};
            waiting[count++] = {box.first + !swapped, swapped ? first : second};
        }
    }

    // Calls look(polygon) for all polygons, but leaves out boxes for which isNear(centre, radius) is false, where
    // both describe the sphere around the box
    template <class IsNear, class Look>
    void eachIn(IsNear isNear, Look look) const
    {
        int32_t waiting[64];
        int count = 0;
        waiting[count++] = 0;
        while (count > 0) {
            const Box &box = boxes[size_t(waiting[--count])];
            if (!isNear((box.low + box.high) * 0.5f, length(box.high - box.low) * 0.5f))
                continue;
            for (int i = 0; i < box.count; ++i)
                look(polygons[size_t(box.first + i)]);
            if (box.count == DIVIDED) {
                waiting[count++] = box.first;
                waiting[count++] = box.first + 1;
            }
        }
    }

    // Distance from the box around all polygons
    float distanceTo(VN_Vector point) const { return boxes[0].distanceTo(point); }

  private:
    static constexpr int32_t DIVIDED = -1; // the box contains two boxes
    struct Box {
        VN_Vector low, high;
        int32_t first; // first polygon, or first of the two boxes inside
        int32_t count; // number of polygons, or DIVIDED

        float distanceTo(VN_Vector point) const
        {
            const auto beside = [](float at, float from, float to) {
                return std::max({from - at, at - to, 0.0f});
            };
            return length(VN_Vector{beside(point.x, low.x, high.x), beside(point.y, low.y, high.y),
                                    beside(point.z, low.z, high.z)});
        }
    };
    struct Item;
    void fill(int32_t box, Item *items, int32_t first, int32_t count);

    std::vector<Box> boxes;
    std::vector<int32_t> polygons;
};
