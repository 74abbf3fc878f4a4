#include <algorithm>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"

static void makeUnique(std::vector<int> &numbers)
{
    std::sort(numbers.begin(), numbers.end());
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

// Normals and hard edges of and around these polygons. A drag calls it at every step: the rest of the mesh isn't
// looked at.
static void updateAround(VN_Mesh *mesh, std::vector<int> polygons)
{
    makeUnique(polygons);
    std::vector<int> edges, vertices;
    for (const int number : polygons) {
        VN_meshComputesPolygonNormal(mesh, number);
        const VN_Polygon &polygon = mesh->polygons[number];
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (vn_meshHasVertex(mesh, polygon.nodes[i].vertex)) {
                edges.push_back(abs(polygon.nodes[i].edge));
                vertices.push_back(polygon.nodes[i].vertex);
            }
    }

    makeUnique(edges);
    for (const int edge : edges)
        VN_meshComputeHardEdge(mesh, edge);
    makeUnique(vertices);
    for (const int vertex : vertices)
        VN_meshComputesVertexNormal(mesh, vertex);
}

int VN_meshMoveVertex(VN_Mesh *mesh, int number, const VN_Vector *position)
{
    if (!vn_meshHasVertex(mesh, number))
        return 0;

    VN_Vertex &vertex = mesh->vertices[number];
    vertex.position = *position;
    vn_meshNormalsChanged(mesh);

    std::vector<int> changed;
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        if (vertex.neighbors[i].polygon != -1)
            changed.push_back(vertex.neighbors[i].polygon);
    updateAround(mesh, std::move(changed));
    return 1;
}

void VN_meshTransformSelectedVertices(VN_Mesh *mesh, const VN_Vector *position, int absolute,
                                      const float matrix[4][4])
{
    vn_meshNormalsChanged(mesh);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vertex &vertex = mesh->vertices[i];
        if (!(vertex.flags & 0x1))
            continue;
        if (absolute)
            vertex.position = *position;
        else
            VN_vectorMultiplyMatrix(&vertex.position, matrix, &vertex.position, 1);
        for (int k = 0; k < vertex.nbNeighbors; ++k)
            if (vertex.neighbors[k].polygon != -1)
                mesh->polygons[vertex.neighbors[k].polygon].flags |= 0x400;
    }

    // Some waited before: an extrusion leaves its polygons marked until their next move.
    std::vector<int> changed;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (mesh->polygons[i].flags & 0x400) {
            mesh->polygons[i].flags &= uint16_t(~0x400);
            changed.push_back(i);
        }
    updateAround(mesh, std::move(changed));
}

void VN_meshTransferVertices(VN_Mesh *from, VN_Mesh *to)
{
    vn_meshChanged(to);
    for (int i = std::min(from->nbVertices, to->nbVertices); i-- > 0;)
        to->vertices[i].position = from->vertices[i].position;

    for (int i = std::min(from->nbPolygons, to->nbPolygons); i-- > 0;) {
        const VN_Polygon &source = from->polygons[i], &target = to->polygons[i];
        for (int k = std::min(source.nbNodes, target.nbNodes); k-- > 0;)
            if (source.nodes[k].vertex != -1)
                target.nodes[k].normal = source.nodes[k].normal;
    }
}
