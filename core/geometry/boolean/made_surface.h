#pragma once

#include <stdint.h>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector.h"

// Polygons and vertices before they are put into a mesh
struct vn_MadeSurface {
    std::vector<VN_Dvector> positions; // positions by vertex
    std::vector<VN_Polygon> polygons;
    std::vector<int32_t> sources; // by corner: where its edge comes from; a number of the maker's choice

    vn_MadeSurface() = default;
    vn_MadeSurface(const vn_MadeSurface &) = delete;
    ~vn_MadeSurface()
    {
        for (VN_Polygon &polygon : polygons)
            free(polygon.nodes);
    }

    int32_t addVertex(VN_Dvector position)
    {
        positions.push_back(position);
        return int32_t(positions.size()) - 1;
    }
};

// Separates bodies that touch, since in a mesh an edge joins only two polygons, and the polygons at a vertex form a
// single fan. Where bodies touch in a vertex or along an edge, each gets its own vertices. If the surface is connected
// around both ends of such an edge, one pair of polygons gets a new vertex in the middle of it. `where` marks the
// vertices at which this can happen
void vn_separateTouchingBodies(vn_MadeSurface &made, std::vector<bool> where);
