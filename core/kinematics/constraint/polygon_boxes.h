#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/vector.h"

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
            // Visits the nearer box first
            const bool swapped = boxes[box.first].distanceTo(point) < boxes[box.first + 1].distanceTo(point);
            waiting[count++] = box.first + swapped;
            waiting[count++] = box.first + !swapped;
        }
    }

  private:
    struct Box {
        VN_Vector low, high;
        int32_t first; // first polygon, or first of the two boxes inside
        int32_t count; // number of polygons; 0: the box contains two boxes

        float distanceTo(VN_Vector point) const;
    };
    struct Item;
    void fill(int32_t box, Item *items, int32_t first, int32_t count);

    std::vector<Box> boxes;
    std::vector<int32_t> polygons;
};
