#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

// To join polygons, only their sides are needed. A side runs from one vertex to the next, with the polygon on its left.
// Two sides in opposite directions cancel each other out, and the others form the contours and holes of the joined
// polygon.
struct vn_MeshSide {
    int32_t from, to;
    int32_t polygon, corner; // the corner where it starts
};

struct vn_SideLoop {
    std::vector<int32_t> sides; // their numbers, in order
    int32_t outer;              // the loop in which this hole lies; -1: a contour
};

// Removes pairs of sides in opposite directions, and sides without length
void vn_cancelSides(std::vector<vn_MeshSide> &sides);

// The loops are oriented as seen from the tip of the normal
std::vector<vn_SideLoop> vn_findLoops(const std::vector<vn_MeshSide> &sides,
                                      const std::vector<VN_Dvector> &positions, VN_Dvector normal);
