/*
 * Overwrites the normals or colours of all corners of a mesh, and averages the corner normals
 * around one vertex by walking its fan.
 */
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"

void VN_removeFaceted(VN_Mesh *mesh)
{
    if (!mesh)
        return;

    // This call keeps the state of the polygon normals, which the loop copies to the corners.
    vn_meshChangedExceptNormals(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            mesh->polygons[i].nodes[k].normal = mesh->polygons[i].normal;
}

void VN_meshInitVertexColors(VN_Mesh *mesh)
{
    vn_meshChangedExceptNormals(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            mesh->polygons[i].nodes[k].color = VN_CORNER_GREY;
}

VN_Vector VN_computeMeshVertexNormal(VN_Mesh *mesh, int number)
{
    vn_meshNeedLinks(mesh);
    VN_Vector sum = {0, 0, 0};
    int count = 0;
    const VN_Vertex &vertex = mesh->vertices[number];
    for (int i = 0; i < vertex.nbNeighbors; ++i) {
        if (vertex.neighbors[i].polygon == -1)
            continue;
        const VN_Polygon &polygon = mesh->polygons[vertex.neighbors[i].polygon];
        ++count;
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex == number)
                sum += polygon.nodes[k].normal;
    }
    // The mean isn't scaled to unit length: two perpendicular unit normals give a length of about
    // 0.71. Without polygons around the vertex, the result is the zero vector.
    return count ? sum * (1.0f / float(count)) : sum;
}
