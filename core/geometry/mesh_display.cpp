/*
 * Turns the edges of a mesh into polylines, so that neighbouring edges share vertices when they
 * are drawn. VN_meshOptimizeDisplay first settles which edges are wanted, then walks along unused
 * ones and stores the vertex numbers in displayIndices, with -1 between lines. VN_meshDraw only
 * replays this list, so the list must be built first.
 */
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

// On an edge: left out, or already in a line. On a vertex, it serves only thinOut: a kept edge
// reaches it.
static constexpr uint16_t drawn = 0x8000;

// Sparse display: only edges that reach a vertex no other edge has reached yet stay to be drawn.
static void thinOut(VN_Mesh *mesh)
{
    for (int e = 1; e <= mesh->nbEdges; ++e)
        vn_meshEdge(mesh, e).flags |= drawn;
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].flags &= uint16_t(~drawn);

    // First the edges that reach two such vertices, then those that reach one.
    for (const int wanted : {2, 1})
        for (int e = 1; e <= mesh->nbEdges; ++e) {
            VN_Edge &edge = vn_meshEdge(mesh, e);
            uint16_t &flags1 = mesh->vertices[edge.vertex1].flags,
                     &flags2 = mesh->vertices[edge.vertex2].flags;
            // In a chain 0-1-2-3-4 with its edges numbered in that order, the first pass keeps 0-1
            // and 2-3, the second adds 3-4, and 1-2 is left out because both its ends are reached.
            if (!(flags1 & drawn) + !(flags2 & drawn) >= wanted) {
                flags1 |= drawn;
                flags2 |= drawn;
                edge.flags &= uint16_t(~drawn);
            }
        }
}

void VN_meshOptimizeDisplay(VN_Mesh *mesh)
{
    // The old list goes first, so an early return leaves an empty list and not an outdated one.
    free(mesh->displayIndices);
    mesh->displayIndices = nullptr;
    mesh->nbDisplayIndices = 0;
    if (!mesh->edges || mesh->nbEdges <= 0)
        return;

    if (mesh->flags & 0x10)
        thinOut(mesh);
    else
        for (int e = 1; e <= mesh->nbEdges; ++e)
            vn_meshEdge(mesh, e).flags &= uint16_t(~drawn);

    // Each edge adds one vertex, or a line's start, end and -1.
    int32_t *line = static_cast<int32_t *>(VN_malloc(size_t(mesh->nbEdges) * 3 * sizeof(int32_t)));
    if (!line)
        return;

    // Entries in front of next[v] are drawn: a pole is passed many times.
    std::vector<int32_t> next(size_t(mesh->nbVertices), 0);
    const auto takeEdge = [&](int from) {
        const VN_Vertex &vertex = mesh->vertices[from];
        for (int32_t &i = next[size_t(from)]; i < vertex.nbNeighbors;) {
            const VN_VertexNeighbor &entry = vertex.neighbors[i++];
            if (!entry.edge || vn_meshEdge(mesh, entry.edge).flags & drawn)
                continue;
            // The other end may list this edge, too; the mark keeps the walk from going back along
            // it.
            vn_meshEdge(mesh, entry.edge).flags |= drawn;
            return entry.vertex;
        }
        return -1;
    };

    size_t count = 0;
    for (int start = 0; start < mesh->nbVertices; ++start) {
        if (start % 64 == 0)
            VN_showActivity();
        for (int vertex = takeEdge(start); vertex != -1; vertex = takeEdge(start)) {
            line[count++] = start;
            for (; vertex != -1; vertex = takeEdge(vertex))
                line[count++] = vertex;
            line[count++] = -1;
        }
    }

    // If shrinking fails, the larger block is kept as it is.
    void *fitted = count ? VN_realloc(line, count * sizeof(int32_t)) : nullptr;
    if (!count)
        free(line);
    mesh->displayIndices = static_cast<int32_t *>(fitted ? fitted : count ? line : nullptr);
    // The last -1 isn't counted, as VN_meshDraw ends the last line itself: a triangle stored as 0
    // 1 2 0 -1 gives 4.
    mesh->nbDisplayIndices = count ? int32_t(count) - 1 : 0;
}

void VN_meshDraw(VN_Mesh *mesh)
{
    gl::bgnline();
    for (int i = 0; i < mesh->nbDisplayIndices; ++i) {
        const int vertex = mesh->displayIndices[i];
        if (vertex == -1) {
            gl::endline();
            gl::bgnline();
        } else if (vn_meshHasVertex(mesh, vertex)) {
            gl::v3f(&mesh->vertices[vertex].position.x);
        }
    }
    gl::endline();
}
