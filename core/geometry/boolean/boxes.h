#pragma once

#include <algorithm>
#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct vn_BoolBox {
    VN_Dvector low, high;

    bool meets(const vn_BoolBox &other) const
    {
        return low.x <= other.high.x && other.low.x <= high.x && low.y <= other.high.y &&
               other.low.y <= high.y && low.z <= other.high.z && other.low.z <= high.z;
    }
    void add(const vn_BoolBox &other)
    {
        low = {std::min(low.x, other.low.x), std::min(low.y, other.low.y), std::min(low.z, other.low.z)};
        high = {std::max(high.x, other.high.x), std::max(high.y, other.high.y),
                std::max(high.z, other.high.z)};
    }
    void widen(double by)
    {
        low = {low.x - by, low.y - by, low.z - by};
        high = {high.x + by, high.y + by, high.z + by};
    }
};

// A bounding volume hierarchy, which finds the boxes that overlap a given one.
class vn_BoolBoxes
{
  public:
    explicit vn_BoolBoxes(std::vector<vn_BoolBox> boxes);

    // Calls visit(number) for each box that overlaps `box`
    template <class Visit>
    void eachMeeting(const vn_BoolBox &box, Visit visit) const
    {
        int32_t waiting[64];
        int count = 0;
        if (!nodes.empty())
            waiting[count++] = 0;
        while (count > 0) {
            const Node &node = nodes[size_t(waiting[--count])];
            if (!node.box.meets(box))
                continue;
            if (node.count == 0) {
                waiting[count++] = node.first + 1;
                waiting[count++] = node.first;
                continue;
            }
            for (int32_t i = node.first; i < node.first + node.count; ++i)
                if (items[size_t(order[size_t(i)])].meets(box))
                    visit(order[size_t(i)]);
        }
    }

  private:
    struct Node {
        vn_BoolBox box;
        int32_t first; // the first item, or the first of two child nodes
        int32_t count; // number of items; 0: the node has child nodes
    };
    void fill(int32_t node, int32_t first, int32_t count);

    std::vector<vn_BoolBox> items;
    std::vector<int32_t> order;
    std::vector<Node> nodes;
};
