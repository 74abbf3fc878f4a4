#pragma once

#include "core/geometry/mesh.h"
#include "core/system/vector_operators.h"

// Returns what vn_polygonNormal would if the vertices were at `positions`
VN_Vector vn_polygonNormalAt(const VN_Mesh *mesh, const VN_Polygon &polygon, const VN_Vector *positions);

// Hard edges and borders divide the fan of a vertex into sectors. The polygons of a sector share one normal at the
// vertex: the mean of theirs.

inline uint16_t vn_edgeFlagsOf(const VN_Mesh *mesh, const VN_VertexNeighbor &entry)
{
    return mesh->edges ? vn_meshEdge(mesh, entry.edge).flags : 0;
}

// Calls visit(first, count, allCorners) for each sector, with its range of entries, which may wrap at the end of the
// fan. allCorners: the normal is that of all the polygon's corners at the vertex, else only of the last one
template <class Visit>
void vn_eachSector(const VN_Mesh *mesh, const VN_Vertex &vertex, const Visit &visit)
{
    const int count = vertex.nbNeighbors;
    int start = -1;
    bool isSmooth = true;
    for (int i = count - 1; i >= 0; --i) {
        const uint16_t flags = vn_edgeFlagsOf(mesh, vertex.neighbors[i]);
        if (flags & VN_EDGE_PARTS_NORMALS)
            start = i;
        isSmooth &= !(flags & VN_EDGE_IS_HARD) && vertex.neighbors[i].polygon != -1;
    }
    if (start < 0 || isSmooth)
        return visit(0, count, isSmooth);

    for (int nbVisited = 0, first = start; nbVisited < count;) {
        int size = 1;
        while (nbVisited + size < count &&
               !(vn_edgeFlagsOf(mesh, vertex.neighbors[(first + size) % count]) & VN_EDGE_PARTS_NORMALS))
            ++size;
        visit(first, size, false);
        nbVisited += size;
        first = (first + size) % count;
    }
}

// Calls visit(polygon) for the polygons of a sector
template <class Visit>
void vn_eachInSector(const VN_Vertex &vertex, int first, int count, const Visit &visit)
{
    for (int i = first; count > 0; --count, i = i + 1 < vertex.nbNeighbors ? i + 1 : 0)
        if (const int polygon = vertex.neighbors[i].polygon; polygon != -1)
            visit(polygon);
}

template <class NormalOf>
VN_Vector vn_sectorNormal(const VN_Vertex &vertex, int first, int count, const NormalOf &normalOf)
{
    VN_Vector sum = {0, 0, 0};
    vn_eachInSector(vertex, first, count, [&](int polygon) { sum += normalOf(polygon); });

    const float size = length(sum);
    if (size > 1e-4f)
        sum = {sum.x / size, sum.y / size, sum.z / size};
    return sum;
}

// Calls visit(corner) for the polygon's corners at the vertex: all of them, or only the last one
template <class Visit>
void vn_eachCornerAt(const VN_Polygon &polygon, int vertex, bool allCorners, const Visit &visit)
{
    for (int i = polygon.nbNodes - 1; i >= 0; --i)
        if (polygon.nodes[i].vertex == vertex) {
            visit(polygon.nodes[i]);
            if (!allCorners)
                return;
        }
}
