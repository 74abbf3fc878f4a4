#pragma once

#include <new>
#include <stdlib.h>

#include "core/geometry/boolean/outline.h"
#include "core/geometry/mesh/mesh_edit.h"

// Before they have their place in the mesh
struct vn_MadePolygons {
    std::vector<VN_Polygon> polygons;
    std::vector<int32_t> sources;
    std::vector<int32_t> edges; // the source's, of each corner

    ~vn_MadePolygons()
    {
        for (VN_Polygon &polygon : polygons)
            free(polygon.nodes);
    }

    VN_Node *add(const vn_CutFace &face, const vn_CutSource &source, int nbNodes, int materialLimit)
    {
        const VN_Polygon &from = source.mesh->polygons[face.polygon];
        VN_Polygon made = {};
        made.nodes = VN_polygonNodeAllocate(nbNodes);
        if (!made.nodes)
            throw std::bad_alloc();
        made.nbNodes = nbNodes;
        const int material = from.material + source.materialOffset;
        made.material = int16_t(material > materialLimit ? 0 : material);
        made.flags = from.flags & 0x3;
        polygons.push_back(made);
        sources.push_back(face.source);
        return made.nodes;
    }
};

// An edge joins two polygons, and the polygons at a vertex go round it once. So where bodies touch in a vertex or along an
// edge, each gets its own vertices. Where the surface is in one piece all around both ends of the edge, one pair of
// polygons gets a vertex in the middle. `where`: the vertices at which that may be
void vn_partBodies(vn_MadePolygons &made, vn_CutShape &shape, std::vector<bool> where);
