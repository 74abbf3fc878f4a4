#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/system/alloc.h"
#include "core/system/progress.h"

// For the sparse display: finds edges that can be left out, since all their vertices are reached by other edges
static std::vector<bool> findSpareEdges(const VN_Mesh *mesh)
{
    std::vector<bool> spare(size_t(mesh->nbEdges) + 1, true), reached(size_t(mesh->nbVertices), false);
    // The first round takes edges that reach two new vertices, the second those that reach one.
    for (const int wanted : {2, 1})
        for (int e = 1; e <= mesh->nbEdges; ++e) {
            const size_t vertex1 = size_t(vn_meshEdge(mesh, e).vertex1),
                         vertex2 = size_t(vn_meshEdge(mesh, e).vertex2);
            if (!reached[vertex1] + !reached[vertex2] >= wanted) {
                reached[vertex1] = reached[vertex2] = true;
                spare[size_t(e)] = false;
            }
        }
    return spare;
}

void vn_meshForgetDisplay(VN_Mesh *mesh)
{
    free(mesh->displayIndices);
    mesh->displayIndices = nullptr;
    mesh->nbDisplayIndices = 0;
    vn_meshForgetLineReaches(mesh); // the bounding boxes of parts of these lines
}

void VN_meshOptimizeDisplay(VN_Mesh *mesh)
{
    vn_meshNeedLinks(mesh);
    vn_meshForgetDisplay(mesh);
    if (!mesh->edges || mesh->nbEdges <= 0)
        return;

    // This is enough: each edge adds one vertex, or the start, end and -1 of a new line.
    int32_t *line = static_cast<int32_t *>(VN_malloc(size_t(mesh->nbEdges) * 3 * sizeof(int32_t)));
    if (!line)
        return;

    std::vector<bool> drawn = mesh->flags & VN_MESH_SPARSE_WIRE
                                  ? findSpareEdges(mesh)
                                  : std::vector<bool>(size_t(mesh->nbEdges) + 1);
    drawn[0] = true; // number 0 is no edge
    // Entries of a fan before next[v] are drawn already. Without it, a pole would be searched again and again.
    std::vector<int32_t> next(size_t(mesh->nbVertices), 0);
    // Draws an edge that isn't drawn yet, and returns the vertex at its other end, or -1
    const auto followNewEdge = [&](int from) {
        const VN_Vertex &vertex = mesh->vertices[from];
        for (int32_t &i = next[size_t(from)]; i < vertex.nbNeighbors;) {
            const VN_VertexNeighbor &entry = vertex.neighbors[i++];
            const size_t edge = size_t(abs(entry.edge));
            if (drawn[edge])
                continue;
            drawn[edge] = true;
            return entry.vertex;
        }
        return -1;
    };

    // A line ends when its vertex numbers are far from its start. So lines that are drawn one after the other share
    // points in the processor's cache.
    constexpr int FAR = 1 << 13;
    size_t count = 0;
    for (int start = 0; start < mesh->nbVertices; ++start) {
        if (start % 64 == 0)
            VN_showActivity();
        for (int vertex = followNewEdge(start); vertex != -1; vertex = followNewEdge(start)) {
            line[count++] = start;
            do {
                line[count++] = vertex;
                vertex = abs(vertex - start) < FAR ? followNewEdge(vertex) : -1;
            } while (vertex != -1);
            line[count++] = -1;
        }
    }
    if (!count) {
        free(line);
        return;
    }

    void *fitted = VN_realloc(line, count * sizeof(int32_t));
    mesh->displayIndices = fitted ? static_cast<int32_t *>(fitted) : line;
    mesh->nbDisplayIndices = int32_t(count) - 1;
}
