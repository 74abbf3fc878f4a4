#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

struct VN_Mesh;

// A bounding volume hierarchy over the polygons of a mesh: who looks for the nearest one passes over most of them.
class vn_PolygonBoxes
{
  public:
    explicit vn_PolygonBoxes(const VN_Mesh *mesh);

    // look(polygon) for all that may be within reach() of the point, which shrinks while they are looked at
    template <class Look, class Reach>
    void eachNear(VN_Vector point, Reach reach, Look look) const
    {
        int32_t waiting[64];
        int count = 0;
        waiting[count++] = 0;
        while (count > 0) {
            const Box &box = boxes[waiting[--count]];
            if (box.distanceTo(point) > reach())
                continue;
            if (box.count > 0) {
                for (int i = 0; i < box.count; ++i)
                    look(polygons[box.first + i]);
                continue;
            }
            // The nearer one first
            const bool swapped = boxes[box.first].distanceTo(point) < boxes[box.first + 1].distanceTo(point);
            waiting[count++] = box.first + swapped;
            waiting[count++] = box.first + !swapped;
        }
    }

  private:
    struct Box {
        VN_Vector low, high;
        int32_t first; // of the polygons, or of two boxes inside
        int32_t count; // of the polygons, 0 for boxes

        float distanceTo(VN_Vector point) const;
    };
    struct Item;
    void fill(int32_t box, Item *items, int32_t first, int32_t count);

    std::vector<Box> boxes;
    std::vector<int32_t> polygons;
};
