// Scanned and modelled surfaces are mostly smooth all over. Then a vertex has one normal, colour and texture place, and the
// renderer needs no edges to find out which polygons share them.

#include <array>
#include <atomic>
#include <bit>
#include <stddef.h>

#include "core/geometry/mesh/mesh_edit.h"

static constexpr int64_t polygonPiece = 4096, edgePiece = 1 << 14;

// Counts the sides of polygons that edges know of. Polygons that couldn't be linked have others, too. -1: an edge is hard
static int64_t countLinkedSides(const VN_Mesh *mesh)
{
    constexpr uint16_t hard = 0x18, border = 0x20;
    std::atomic<bool> isHard = false;
    const auto sidesOf = [&](uint16_t flags, int sides) {
        if (flags & hard)
            isHard = true;
        return size_t(sides);
    };

    std::vector<size_t> sums;
    if (const vn_StoredEdges *stored = mesh->waiting)
        sums = vn_sumByPiece(int64_t(stored->size()), edgePiece, [&](int64_t i) {
            const uint16_t flags = (*stored)[size_t(i)].flags;
            return sidesOf(flags, flags & border ? 1 : 2);
        });
    else
        sums = vn_sumByPiece(mesh->edges ? mesh->nbEdges : 0, edgePiece, [&](int64_t i) {
            const VN_Edge &edge = vn_meshEdge(mesh, int(i) + 1);
            return sidesOf(edge.flags, (edge.polygon1 != -1) + (edge.polygon2 != -1));
        });
    return isHard ? -1 : int64_t(sums.back());
}

// To the last bit, so that it doesn't matter which one is taken
static bool areAlike(const VN_Node &a, const VN_Node &b)
{
    using Words = std::array<uint32_t, sizeof(VN_Node) / sizeof(uint32_t)>;
    constexpr size_t behindLinks = offsetof(VN_Node, normal) / sizeof(uint32_t);
    const auto p = std::bit_cast<Words>(a), q = std::bit_cast<Words>(b);
    return std::equal(p.begin() + behindLinks, p.end(), q.begin() + behindLinks);
}

bool vn_meshIsSmooth(const VN_Mesh *mesh, vn_LargeRow *polygonOf)
{
    const int64_t nbLinked = countLinkedSides(mesh);
    if (nbLinked <= 0)
        return false;

    polygonOf->resize(size_t(mesh->nbVertices));
    VN_parallelFor(mesh->nbVertices, 1 << 16,
                   [=](int64_t from, int64_t to) { std::fill_n(polygonOf->data() + from, to - from, -1); });

    const std::vector<size_t> sides = vn_sumByPiece(mesh->nbPolygons, polygonPiece, [=](int64_t i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        size_t count = 0;
        for (const VN_Node *corner = polygon.nodes; corner < polygon.nodes + polygon.nbNodes; ++corner)
            if (vn_meshHasVertex(mesh, corner->vertex)) {
                std::atomic_ref((*polygonOf)[size_t(corner->vertex)]).store(int32_t(i), std::memory_order_relaxed);
                ++count;
            }
        return count;
    });
    if (int64_t(sides.back()) != nbLinked)
        return false;

    std::atomic<bool> isSmooth = true;
    VN_parallelFor(mesh->nbPolygons, polygonPiece, [&](int64_t from, int64_t to) {
        for (const VN_Polygon *polygon = mesh->polygons + from; polygon < mesh->polygons + to && isSmooth; ++polygon)
            for (const VN_Node *corner = polygon->nodes; corner < polygon->nodes + polygon->nbNodes; ++corner)
                if (vn_meshHasVertex(mesh, corner->vertex) &&
                    !areAlike(*corner, *vn_polygonCorner(
                                           mesh->polygons[(*polygonOf)[size_t(corner->vertex)]], corner->vertex)))
                    isSmooth = false;
    });
    return isSmooth;
}
