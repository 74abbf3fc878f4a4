// Links a mesh that was read from a file, and gives its edges the numbers and flags that the file has for them.

#include <atomic>
#include <mutex>
#include <utility>

#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/memory_refusals.h"

static constexpr int64_t batchSize = 1 << 14; // edges

// Sets the flags of an edge. Borders are taken from the polygons, whatever the file says.
static void mark(VN_Edge &edge, uint16_t stored)
{
    edge.flags = uint16_t(stored & ~VN_EDGE_BORDER);
    if (edge.polygon1 < 0 || edge.polygon2 < 0)
        edge.flags |= VN_EDGE_BORDER;
}

// Marks the edges if the file has all of them in the order of their numbers, as most files do. Otherwise returns false
static bool markInOrder(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    std::atomic<bool> isInOrder = int64_t(stored.size()) == mesh->nbEdges;
    VN_parallelFor(isInOrder ? mesh->nbEdges : 0, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            VN_Edge &edge = vn_meshEdge(mesh, int(i) + 1);
            if (edge.vertex1 != stored[size_t(i)].vertex1 || edge.vertex2 != stored[size_t(i)].vertex2) {
                isInOrder = false;
                return;
            }
            mark(edge, stored[size_t(i)].flags);
        }
    });
    return isInOrder;
}

// Gives the edges the numbers and directions of the file, which differ from those of a newly linked mesh if polygons
// were edited. Programs identify edges by them, and some commands depend on the order. Returns false if the file has
// other edges
static bool takeNumbers(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    if (int64_t(stored.size()) != mesh->nbEdges)
        return false;
    vn_LargeRow numbers(stored.size() + 1, 0); // new numbers by present ones; negative: the direction changes
    for (size_t i = 0; i < stored.size(); ++i) {
        const int present = vn_meshFindEdge(mesh, stored[i].vertex1, stored[i].vertex2);
        int32_t &number = numbers[size_t(abs(present))];
        if (present == 0 || number != 0)
            return false;
        number = present < 0 ? -int32_t(i + 1) : int32_t(i + 1);
    }

    std::vector<VN_Edge, VN_LargeAllocator<VN_Edge>> edges(stored.size() + 1);
    for (int i = 1; i <= mesh->nbEdges; ++i) {
        const int32_t number = numbers[size_t(i)];
        VN_Edge &edge = edges[size_t(abs(number))] = vn_meshEdge(mesh, i);
        if (number < 0) {
            std::swap(edge.vertex1, edge.vertex2);
            std::swap(edge.polygon1, edge.polygon2);
        }
    }
    for (int i = 1; i <= mesh->nbEdges; ++i)
        vn_meshEdge(mesh, i) = edges[size_t(i)];

    const auto renumber = [&](int32_t &edge) {
        edge = edge < 0 ? -numbers[size_t(-edge)] : numbers[size_t(edge)];
    };
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int k = 0; k < mesh->vertices[i].nbNeighbors; ++k)
                renumber(mesh->vertices[i].neighbors[k].edge);
    });
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                renumber(mesh->polygons[i].nodes[k].edge);
    });
    return true;
}

// Returns false if the file has other edges than the polygons
static bool markAll(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    return markInOrder(mesh, stored) || (takeNumbers(mesh, stored) && markInOrder(mesh, stored));
}

static void markKnown(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    for (const vn_StoredEdge &edge : stored)
        if (const int number = vn_meshFindEdge(mesh, edge.vertex1, edge.vertex2))
            mark(vn_meshEdge(mesh, number), edge.flags);
}

void vn_meshMarkEdges(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    if (!markAll(mesh, stored))
        markKnown(mesh, stored);
}

static void markBorders(VN_Mesh *mesh)
{
    VN_parallelFor(mesh->nbEdges, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            mark(vn_meshEdge(mesh, int(i) + 1), /*stored=*/0);
    });
}

static void linkAndMark(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    const int64_t refusals = vn_memoryRefusals();
    vn_meshLinkPolygons(mesh);
    if (vn_memoryRefusals() != refusals)
        throw std::bad_alloc();
    if (stored.arePlain) {
        markBorders(mesh);
    } else if (!markAll(mesh, stored)) {
        for (int i = 1; i <= mesh->nbEdges; ++i)
            vn_meshEdge(mesh, i).flags = 0;
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        markKnown(mesh, stored);
    }
}

// Makes the links. The state of the mesh doesn't change, and other threads may read its points meanwhile. On
// std::bad_alloc the mesh has no links
static void makeLinks(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    // The copy must not compute corner normals, since the thread that computes them may be waiting for these links. The
    // record `made` stays with the mesh.
    VN_Mesh linked = *mesh;
    linked.waiting = nullptr;
    linked.made = nullptr;
    linked.flags &= uint16_t(~VN_MESH_CORNERS_WAIT);
    try {
        linkAndMark(&linked, stored);
    } catch (const std::bad_alloc &) {
        vn_meshFreeLinks(&linked);
        throw;
    }
    mesh->edges = linked.edges;
    mesh->nbEdges = linked.nbEdges;
    mesh->fans = linked.fans;
    mesh->nbFans = linked.nbFans;
}

// Returns whether the file has an edge for each side of each polygon. If not, a polygon couldn't be linked or has a
// hole
static bool hasAllSides(const vn_StoredEdges &stored, const VN_Mesh *mesh)
{
    const std::vector<size_t> sides = vn_sumByBatch(int64_t(stored.size()), batchSize, [&](int64_t i) {
        return size_t(stored[size_t(i)].flags & VN_EDGE_BORDER ? 1 : 2);
    });
    return int64_t(sides.back()) == mesh->nbCorners;
}

static bool arePlain(const vn_StoredEdges &stored)
{
    std::atomic<bool> result = true;
    VN_parallelFor(int64_t(stored.size()), batchSize, [&](int64_t first, int64_t last) {
        uint16_t flags = 0;
        for (int64_t i = first; i < last && result; ++i)
            flags |= stored[size_t(i)].flags;
        if (flags & ~VN_EDGE_BORDER)
            result = false;
    });
    return result;
}

void vn_meshLinkAsStored(VN_Mesh *mesh, vn_StoredEdges stored, bool canWait)
{
    if (!canWait || !hasAllSides(stored, mesh))
        return makeLinks(mesh, stored);
    mesh->waiting = new vn_StoredEdges;
    if (arePlain(stored))
        mesh->waiting->arePlain = true;
    else
        *mesh->waiting = std::move(stored);
}

void vn_meshNeedLinks(const VN_Mesh *mesh)
{
    if (!mesh)
        return;
    vn_meshNeedEdges(mesh);
    if (!(mesh->flags & VN_MESH_POSTPONES_NORMALS))
        vn_meshNeedCornerNormals(mesh);
}

void vn_meshNeedEdges(const VN_Mesh *constMesh)
{
    auto *mesh = const_cast<VN_Mesh *>(constMesh);
    const std::atomic_ref waiting(mesh->waiting);
    if (!waiting.load(std::memory_order_acquire))
        return;

    static std::mutex making;
    const std::lock_guard guard(making);
    if (const vn_StoredEdges *stored = waiting.load(std::memory_order_relaxed)) {
        if (stored->folded)
            vn_meshMakeArrays(mesh, *stored->folded);
        else
            makeLinks(mesh, *stored); // if it throws, `waiting` stays
        waiting.store(nullptr, std::memory_order_release);
        delete stored;
    }
}
