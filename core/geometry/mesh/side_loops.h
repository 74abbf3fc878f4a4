#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

// Polygons that become one are known by their sides alone: a side runs from one vertex to the next with the polygon at its
// left. Two that run the same way back and forth cancel each other; contours and holes are found in what is left.
struct vn_MeshSide {
    int32_t from, to;
    int32_t polygon, corner; // where it starts
};

struct vn_SideLoop {
    std::vector<int32_t> sides; // by number, one after the other
    int32_t outer;              // the loop that it is a hole of, -1: a contour
};

// Takes out sides that run back and forth, and those that lead nowhere
void vn_cancelSides(std::vector<vn_MeshSide> &sides);

// seen from the tip of the normal
std::vector<vn_SideLoop> vn_findLoops(const std::vector<vn_MeshSide> &sides,
                                      const std::vector<VN_Dvector> &places, VN_Dvector normal);
