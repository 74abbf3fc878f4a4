/*
 * Changes a mesh in place: by a matrix, by turning it inside out, or by random shifts. The matrix
 * acts on positions and stored normals, and the links stay as they are. Turning inside out keeps
 * the positions, but reverses fans, polygon loops and edges, which must happen together because
 * they refer to each other's direction. The random shifts touch positions alone, so normals and
 * hard edges are computed anew afterwards.
 */
#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

static constexpr int64_t batchSize = 8192;

// If the matrix mirrors, the loops turn the other way, seen from outside. The normals follow the loops, so they point
// inwards then.
void VN_meshTransform(VN_Mesh *mesh, const float matrix[4][4], const float normalMatrix[4][4])
{
    // The loops below transform stored normals, so those that are still waiting have to be made
    // before the positions move.
    vn_meshNeedCornerNormals(mesh);
    vn_meshChanged(mesh);
    const float sign = VN_matrixDeterminant3(matrix) < 0 ? -1.0f : 1.0f;
    const auto transformNormal = [&](VN_Vector &normal, float newLength) {
        VN_vectorMultiplyMatrix(&normal, normalMatrix, &normal, /*count=*/1);
        // Polygon normals get length 1, while corner normals keep the length they had before the
        // call. If the matrix turns (0, 0, 1) into (0, 0, 0.5), the factor is 1 / 0.5 = 2. A
        // normal close to zero isn't divided and only gets the sign.
        const float size = length(normal);
        normal *= size > 1e-4f ? sign * newLength / size : sign;
    };

    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            VN_Vector &position = mesh->vertices[i].position;
            VN_vectorMultiplyMatrix(&position, matrix, &position, /*count=*/1);
        }
    });
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            VN_Polygon &polygon = mesh->polygons[i];
            transformNormal(polygon.normal, 1);
            for (int k = 0; k < polygon.nbNodes; ++k)
                if (polygon.nodes[k].vertex != -1)
                    transformNormal(polygon.nodes[k].normal, length(polygon.nodes[k].normal));
        }
    });
}

// ---- Orientation

static void reverseFan(VN_Vertex &vertex)
{
    const int count = vertex.nbNeighbors;
    if (!count)
        return;

    // The polygon of an entry lies between its edge and that of the next entry. Edges e0 e1 e2
    // with polygons p0 p1 p2 first become e0/p2, e1/p0, e2/p1. Reversed, they read e2/p1, e1/p0,
    // e0/p2, so p1 still lies between e2 and e1.
    int32_t before = vertex.neighbors[count - 1].polygon;
    for (int i = 0; i < count; ++i) {
        // The sign gives the direction of the edge, whose two ends vn_meshInverse swaps.
        vertex.neighbors[i].edge *= -1;
        std::swap(vertex.neighbors[i].polygon, before);
    }
    std::reverse(vertex.neighbors, vertex.neighbors + count);
}

static void reversePolygon(VN_Polygon &polygon)
{
    polygon.normal = -polygon.normal;
    for (int i = 0; i < polygon.nbNodes; ++i)
        polygon.nodes[i].normal = -polygon.nodes[i].normal;

    vn_eachLoop(polygon, [&](int first, int last) {
        // A corner holds the edge to its successor, which is its predecessor after the reversal,
        // so the edges move on by one corner first. Doing this loop by loop keeps the outer
        // contour and the holes in their places.
        int32_t before = polygon.nodes[last].edge;
        for (int i = first; i <= last; ++i)
            std::swap(polygon.nodes[i].edge, before);
        std::reverse(polygon.nodes + first, polygon.nodes + last + 1);
        return true;
    });
}

void vn_meshInverse(VN_Mesh *mesh)
{
    vn_meshNeedLinks(mesh);
    vn_meshChanged(mesh);
    for (int i = 0; i < mesh->nbVertices; ++i)
        reverseFan(mesh->vertices[i]);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        reversePolygon(mesh->polygons[i]);
    // The polygons on both sides stay the same, since the edges are reversed together with them.
    for (int e = 1; e <= mesh->nbEdges; ++e)
        std::swap(vn_meshEdge(mesh, e).vertex1, vn_meshEdge(mesh, e).vertex2);
}

// ---- Jitter

void VN_meshRandomize(VN_Mesh *mesh, const VN_Vector *amplitude, int passes, int taggedOnly)
{
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vertex &vertex = mesh->vertices[i];
        if (taggedOnly && !(vertex.flags & VN_VERTEX_TAGGED))
            continue;
        for (int pass = 0; pass < passes; ++pass) {
            // drand48 returns values from 0 up to but not including 1, so one pass shifts by at
            // most half the amplitude: 0.75 with an amplitude of 2 gives +0.5. The passes add up.
            vertex.position.x += (float(drand48()) - 0.5f) * amplitude->x;
            vertex.position.y += (float(drand48()) - 0.5f) * amplitude->y;
            vertex.position.z += (float(drand48()) - 0.5f) * amplitude->z;
        }
    }

    // The order counts: hard edges divide the fans into the sectors over which vertex normals are
    // averaged, so they must be settled before the last call.
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}
