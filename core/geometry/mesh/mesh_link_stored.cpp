// A mesh that comes from a file makes its own edges, and they get the marks that the file tells of them.

#include <atomic>
#include <mutex>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"

static constexpr int64_t piece = 1 << 14; // edges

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
            edge.flags = stored[size_t(i)].flags;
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
            vn_meshEdge(mesh, number).flags = edge.flags;
}

static void linkNow(VN_Mesh *mesh, const vn_StoredEdges &stored)
{
    vn_meshLinkPolygons(mesh);
    if (markInOrder(mesh, stored))
        return;
    for (int i = 1; i <= mesh->nbEdges; ++i)
        vn_meshEdge(mesh, i).flags = 0;
    VN_meshComputeHardEdge(mesh, -1);
    vn_meshMarkEdges(mesh, stored);
}

void vn_meshLinkAsStored(VN_Mesh *mesh, vn_StoredEdges stored, bool canWait)
{
    if (canWait)
        mesh->waiting = new vn_StoredEdges(std::move(stored));
    else
        linkNow(mesh, stored);
}

void vn_meshNeedLinks(const VN_Mesh *asked)
{
    auto *mesh = const_cast<VN_Mesh *>(asked);
    if (!mesh)
        return;
    const std::atomic_ref waiting(mesh->waiting);
    if (!waiting.load(std::memory_order_acquire))
        return;

    static std::mutex making;
    const std::lock_guard guard(making);
    const std::unique_ptr<vn_StoredEdges> stored(waiting.load(std::memory_order_relaxed));
    if (!stored)
        return;

    // Others that need them wait until all is there. The mesh stays what it is: its state is the same.
    VN_Mesh whole = *mesh;
    whole.waiting = nullptr;
    linkNow(&whole, *stored);
    mesh->edges = whole.edges;
    mesh->nbEdges = whole.nbEdges;
    mesh->fans = whole.fans;
    mesh->nbFans = whole.nbFans;
    waiting.store(nullptr, std::memory_order_release);
}
