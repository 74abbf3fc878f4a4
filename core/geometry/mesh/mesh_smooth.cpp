// Scanned and modelled surfaces are mostly smooth everywhere. Then all corners at a vertex have the same normal, colour
// and texture coordinates, and the renderer needs no edges to find out which polygons share them.

#include <array>
#include <atomic>
#include <bit>
#include <stddef.h>

#include "core/geometry/mesh/mesh_edit.h"

static constexpr int64_t polygonBatch = 4096, edgeBatch = 1 << 14;

static bool hasHardEdges(const VN_Mesh *mesh)
{
    // Waiting edges lie in a list that counts from 0, while vn_meshEdge counts from 1. So i = 0
    // reads element 0 of the list in one case and edge 1 in the other.
    const vn_StoredEdges *stored = mesh->waiting;
    std::atomic<bool> isHard = false;
    VN_parallelFor(stored ? int64_t(stored->size()) : mesh->nbEdges, edgeBatch,
                   [&](int64_t from, int64_t to) {
                       // Each batch gathers its flags locally and writes the shared variable at
                       // most once. Reading isHard in the loop condition just lets the other
                       // batches stop early.
                       uint16_t flags = 0;
                       for (int64_t i = from; i < to && !isHard; ++i)
                           flags |= stored ? (*stored)[size_t(i)].flags : vn_meshEdge(mesh, int(i) + 1).flags;
                       if (flags & VN_EDGE_IS_HARD)
                           isHard = true;
                   });
    return isHard;
}

// Compares the bits of two corners, so that either may stand for the other
static bool areAlike(const VN_Node &a, const VN_Node &b)
{
    using Words = std::array<uint32_t, sizeof(VN_Node) / sizeof(uint32_t)>;
    // The fields in front of the normal are left out, since they may differ between polygons.
    // Because bits are compared, 0.0 and -0.0 count as different.
    constexpr size_t behindLinks = offsetof(VN_Node, normal) / sizeof(uint32_t);
    const auto p = std::bit_cast<Words>(a), q = std::bit_cast<Words>(b);
    return std::equal(p.begin() + behindLinks, p.end(), q.begin() + behindLinks);
}

// On success, polygonOf holds for each vertex one polygon that uses it, or -1 if none does. After
// a false result its contents must not be used.
bool vn_meshIsSmooth(const VN_Mesh *mesh, vn_LargeRow *polygonOf)
{
    if (!(mesh->waiting || mesh->edges) || hasHardEdges(mesh))
        return false;

    polygonOf->resize(size_t(mesh->nbVertices));
    VN_parallelFor(mesh->nbVertices, 1 << 16,
                   [=](int64_t from, int64_t to) { std::fill_n(polygonOf->data() + from, to - from, -1); });

    std::atomic<bool> isSmooth = true;
    // Polygons that share a vertex may write its entry at the same time, hence the atomic store.
    // It doesn't matter which one stays, because the second pass compares the others with it.
    VN_parallelFor(mesh->nbPolygons, polygonBatch, [&](int64_t from, int64_t to) {
        for (int64_t i = from; i < to && isSmooth; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            for (const VN_Node *corner = polygon.nodes; corner < polygon.nodes + polygon.nbNodes; ++corner)
                if (!vn_meshHasVertex(mesh, corner->vertex) || (!mesh->waiting && corner->edge == 0))
                    isSmooth = false; // a hole, or a corner that isn't linked
                else
                    std::atomic_ref((*polygonOf)[size_t(corner->vertex)])
                        .store(int32_t(i), std::memory_order_relaxed);
        }
    });
    // Skipped unless the first pass succeeded, since an entry of -1 would then be used as an
    // index. Comparing with one polygon is enough: if the corners of polygons 4 and 7 equal that
    // of 9, they equal each other.
    VN_parallelFor(isSmooth ? mesh->nbPolygons : 0, polygonBatch, [&](int64_t from, int64_t to) {
        for (int64_t i = from; i < to && isSmooth; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            for (const VN_Node *corner = polygon.nodes; corner < polygon.nodes + polygon.nbNodes; ++corner) {
                const VN_Polygon &other = mesh->polygons[(*polygonOf)[size_t(corner->vertex)]];
                if (!areAlike(*corner, *vn_polygonCorner(other, corner->vertex)))
                    isSmooth = false;
            }
        }
    });
    return isSmooth;
}

bool vn_meshHasVertexNormals(const VN_Mesh *mesh)
{
    vn_meshNeedEdges(mesh);
    if (!mesh->edges || hasHardEdges(mesh))
        return false;
    // Counts the vertices with more than one gap in their fan. A vertex on a simple border has one
    // gap and passes; one where two open fans touch has two and fails. The last element of the
    // sums is the total.
    const std::vector<size_t> withGaps = vn_sumByBatch(mesh->nbVertices, polygonBatch, [=](int64_t i) {
        const VN_Vertex &vertex = mesh->vertices[i];
        return std::count_if(vertex.neighbors, vertex.neighbors + vertex.nbNeighbors,
                             [](const VN_VertexNeighbor &entry) { return entry.polygon == -1; }) > 1;
    });
    const std::vector<size_t> kept = vn_sumByBatch(mesh->nbPolygons, polygonBatch, [=](int64_t i) {
        return mesh->polygons[i].flags & VN_POLYGON_CHANGED ? 1 : 0;
    });
    return withGaps.back() == 0 && kept.back() == 0;
}
