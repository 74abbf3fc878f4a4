/*
 * Replaces a mesh's polygons with triangles while keeping the flags of the former edges. The edges
 * are noted by their end vertices, batches of polygons are cut in parallel into separate lists,
 * and the lists are joined in batch order into one array. The polygons are replaced only once that
 * array exists; the edge flags come last, since they need the edges of the new triangles.
 */
#include <algorithm>
#include <numeric>
#include <stdlib.h>
#include <vector>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/system/long_work.h"
#include "core/system/parallel.h"

static constexpr int64_t batchSize = 2048;

struct MarkedEdge {
    int vertex1, vertex2;
    uint16_t flags;
};

static bool makeTriangle(const VN_Polygon &polygon, const VN_Itriangle &corners, VN_Polygon &triangle)
{
    triangle.nodes = VN_polygonNodeAllocate(3);
    if (!triangle.nodes)
        return false;

    triangle.nbNodes = 3;
    triangle.material = polygon.material;
    int i = 0;
    for (const int corner : {corners.a, corners.b, corners.c}) {
        triangle.nodes[i] = polygon.nodes[corner];
        // The copied number belongs to a side of the former polygon, which needn't be a side of
        // the triangle, so the corner starts unlinked.
        triangle.nodes[i++].edge = 0;
    }
    return true;
}

// Returns the triangles of the polygons from `first` to `last`, excluded. If one can't be cut, `areAllCut` becomes 0
static std::vector<VN_Polygon> cutPolygons(const VN_Mesh *mesh, int64_t first, int64_t last, int &areAllCut)
{
    VN_PolygonCutter cutter;
    std::vector<VN_Polygon> made;
    for (int64_t i = first; i < last; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        // After a failed cut, the triangles the cutter holds are still added; only the flag tells.
        if (!cutter.cut(mesh, polygon))
            areAllCut = 0;

        for (const VN_Itriangle &corners : cutter.triangles) {
            VN_Polygon triangle = {};
            if (makeTriangle(polygon, corners, triangle))
                made.push_back(triangle);
            else
                areAllCut = 0;
        }
    }
    return made;
}

// Former edges keep their marks; new edges inside former polygons are hidden.
static void markEdges(VN_Mesh *mesh, const std::vector<MarkedEdge> &former)
{
    // Edge numbers start at 1, so 0 can mean "not found" below. For a quad cut in two, the four
    // sides get their flags back and only the diagonal stays hidden.
    for (int e = 1; e <= mesh->nbEdges; ++e)
        vn_meshEdge(mesh, e).flags |= VN_EDGE_HIDDEN;
    for (const MarkedEdge &edge : former)
        if (const int index = vn_meshFindEdge(mesh, edge.vertex1, edge.vertex2))
            vn_meshEdge(mesh, index).flags = edge.flags;
}

int VN_meshTriangulate(VN_Mesh *mesh, int)
{
    vn_throwIfStopped();
    vn_meshNeedLinks(mesh);
    std::vector<MarkedEdge> former;
    former.reserve(size_t(mesh->nbEdges));
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        former.push_back({edge.vertex1, edge.vertex2, edge.flags});
    }

    // Rounds up: 5000 polygons give 7047 / 2048 = 3 batches, the last with 904 polygons.
    const size_t pieces = size_t((mesh->nbPolygons + batchSize - 1) / batchSize);
    std::vector<std::vector<VN_Polygon>> made(pieces);
    std::vector<int> areAllCut(pieces, 1);
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        // Relies on ranges that start at multiples of batchSize: 4096 gives batch 2. Each batch
        // writes only its own elements, so no lock is needed. A vector<bool> wouldn't do for
        // areAllCut, since its elements share bytes.
        const size_t number = size_t(first / batchSize);
        made[number] = cutPolygons(mesh, first, last, areAllCut[number]);
    });

    const size_t count = std::accumulate(made.begin(), made.end(), size_t(0),
                                         [](size_t sum, const auto &batch) { return sum + batch.size(); });
    VN_Polygon *triangles = VN_polygonAllocate(int(count));
    // Without triangles, a null array is no failure. Otherwise the mesh doesn't own the node
    // arrays yet, so they are freed here, and its polygons stay as they were.
    if (count && !triangles) {
        for (const auto &batch : made)
            for (const VN_Polygon &triangle : batch)
                free(triangle.nodes);
        return 0;
    }

    vn_meshDisposePolygons(mesh);
    mesh->polygons = triangles;
    mesh->nbPolygons = int(count);
    for (const auto &batch : made)
        triangles = std::copy(batch.begin(), batch.end(), triangles);

    vn_throwIfStopped();
    vn_meshFreeLinks(mesh);
    VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
    markEdges(mesh, former);
    return std::find(areAllCut.begin(), areAllCut.end(), 0) == areAllCut.end();
}
