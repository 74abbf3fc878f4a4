// A mesh that comes from a file makes its own edges, and they get the marks that the file tells of them.

#include <atomic>
#include <mutex>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/memory_refusals.h"

static constexpr int64_t piece = 1 << 14; // edges
// Where the mesh ends is told by its polygons, whatever the file says.
static void mark(VN_Edge &edge, uint16_t stored)
{
    edge.flags = uint16_t(stored & ~VN_EDGE_BORDER);
    if (edge.polygon1 < 0 || edge.polygon2 < 0)
        edge.flags |= VN_EDGE_BORDER;
}

// The file tells of all edges, in the order of their numbers: so it is in most cases. False: it isn't so
static bool markInOrder(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    std::atomic<bool> isInOrder = int64_t(stored.size()) == mesh->nbEdges;
    VN_parallelFor(isInOrder ? mesh->nbEdges : 0, piece, [&](int64_t first, int64_t last) {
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

void vn_meshMarkEdges(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    if (markInOrder(mesh, stored))
        return;
    for (const vn_StoredEdge &edge : stored)
        if (const int number = vn_meshFindEdge(mesh, edge.vertex1, edge.vertex2))
            mark(vn_meshEdge(mesh, number), edge.flags);
}

static void markBorders(VN_Mesh *mesh)
{
    VN_parallelFor(mesh->nbEdges, piece, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            mark(vn_meshEdge(mesh, int(i) + 1), 0);
    });
}

// What the mesh is doesn't change by it, so that its state stays. Others may look at its points meanwhile. All links, or
// std::bad_alloc and none
static void makeLinks(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    // Whoever asks for the corners' normals may be waiting for these links, and what was made stays with the mesh.
    VN_Mesh linked = *mesh;
    linked.waiting = nullptr;
    linked.made = nullptr;
    linked.flags &= uint16_t(~VN_MESH_CORNERS_WAIT);
    const int64_t refusals = vn_memoryRefusals();
    vn_meshLinkPolygons(&linked);
    if (vn_memoryRefusals() != refusals) {
        vn_meshUnlink(&linked);
        throw std::bad_alloc();
    }
    if (stored.arePlain) {
        markBorders(&linked);
    } else if (!markInOrder(&linked, stored)) {
        for (int i = 1; i <= linked.nbEdges; ++i)
            vn_meshEdge(&linked, i).flags = 0;
        VN_meshComputeHardEdge(&linked, -1);
        vn_meshMarkEdges(&linked, stored);
    }
    mesh->edges = linked.edges;
    mesh->nbEdges = linked.nbEdges;
    mesh->fans = linked.fans;
    mesh->nbFans = linked.nbFans;
}

// The edges know of each side of each polygon. Where they don't, a polygon couldn't be linked, or has a hole
static bool tellOfAllSides(const vn_StoredEdges &stored, const VN_Mesh *mesh)
{
    const std::vector<size_t> sides = vn_sumByPiece(int64_t(stored.size()), piece, [&](int64_t i) {
        return size_t(stored[size_t(i)].flags & VN_EDGE_BORDER ? 1 : 2);
    });
    return int64_t(sides.back()) == mesh->nbCorners;
}

static bool arePlain(const vn_StoredEdges &stored)
{
    std::atomic<bool> found = true;
    VN_parallelFor(int64_t(stored.size()), piece, [&](int64_t first, int64_t last) {
        uint16_t flags = 0;
        for (int64_t i = first; i < last && found; ++i)
            flags |= stored[size_t(i)].flags;
        if (flags & ~VN_EDGE_BORDER)
            found = false;
    });
    return found;
}

void vn_meshLinkAsStored(VN_Mesh *mesh, vn_StoredEdges stored, bool canWait)
{
    if (!canWait || !tellOfAllSides(stored, mesh))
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
    if (!(mesh->flags & VN_MESH_HOLDS_NORMALS))
        vn_meshNeedCornerNormals(mesh);
}

void vn_meshNeedEdges(const VN_Mesh *asked)
{
    auto *mesh = const_cast<VN_Mesh *>(asked);
    const std::atomic_ref waiting(mesh->waiting);
    if (!waiting.load(std::memory_order_acquire))
        return;

    static std::mutex making;
    const std::lock_guard guard(making);
    if (const vn_StoredEdges *stored = waiting.load(std::memory_order_relaxed)) {
        makeLinks(mesh, *stored); // without memory it goes on waiting
        waiting.store(nullptr, std::memory_order_release);
        delete stored;
    }
}
