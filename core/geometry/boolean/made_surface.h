#pragma once

#include <stdint.h>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector.h"

// Polygons before they have their place in a mesh
struct vn_MadeSurface {
    std::vector<VN_Dvector> places; // of the vertices
    std::vector<VN_Polygon> polygons;
    std::vector<int32_t> edges; // of each corner, whatever the maker notes there

    vn_MadeSurface() = default;
    vn_MadeSurface(const vn_MadeSurface &) = delete;
    ~vn_MadeSurface()
    {
        for (VN_Polygon &polygon : polygons)
            free(polygon.nodes);
    }

    int32_t addVertex(VN_Dvector place)
    {
        places.push_back(place);
        return int32_t(places.size()) - 1;
    }
};

// An edge joins two polygons, and the polygons at a vertex go round it once. So where bodies touch in a vertex or along an
// edge, each gets its own vertices. Where the surface is in one piece all around both ends of the edge, one pair of
// polygons gets a vertex in the middle. `where`: the vertices at which that may be
void vn_partBodies(vn_MadeSurface &made, std::vector<bool> where);
