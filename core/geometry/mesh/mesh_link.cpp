/*
 * Links the polygons of a mesh through shared, numbered edges. Each vertex has a fan of neighbour
 * entries, and each entry and each polygon corner stores a signed edge number: positive if the
 * edge record starts at that vertex, negative if it ends there, 0 if there is none.
 * vn_meshLinkPolygons first tries to link the whole mesh at once and, if that is refused, inserts
 * the polygons one by one, corner by corner. Collisions met on the way are gathered per thread and
 * reported together when the outermost vn_SumUpCollisions ends.
 */
#include <algorithm>
#include <stdlib.h>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_fan.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/progress.h"
#include "core/system/status.h"

static thread_local struct {
    int scopes, count;
    int polygon, other, from, to; // the first collision
} collisions;

vn_SumUpCollisions::vn_SumUpCollisions()
{
    ++collisions.scopes;
}

vn_SumUpCollisions::~vn_SumUpCollisions()
{
    // Scopes nest, as when vn_meshLinkPolygons calls vn_meshInsertIPolygon, which calls
    // vn_meshLinkCorner. Only the outermost one prints, so a whole mesh gives one message.
    if (--collisions.scopes > 0 || collisions.count == 0)
        return;
    const auto [scopes, count, polygon, other, from, to] = std::exchange(collisions, {});
    vn_printMessage(VN_SEVERITY_WARNING,
                    "collision of polygons: %d & %d, that have the same oriented edge (%d, %d)%s", polygon,
                    other, from, to, vn_andMore(count).c_str());
}

static thread_local bool isSilent = false;

// Keeps the former value, so that an inner object doesn't end the silence of an outer one.
// Collisions are still refused meanwhile, but not counted.
vn_SilenceMeshFaults::vn_SilenceMeshFaults() : before(std::exchange(isSilent, true)) {}

vn_SilenceMeshFaults::~vn_SilenceMeshFaults()
{
    isSilent = before;
}

// Rounds up to a multiple of 4: 4 stays 4, 5 gives (5 + 3) / 4 * 4 = 8. A fan's capacity isn't
// stored anywhere, so it must always follow from its count in this way.
static int capacityFor(int count)
{
    return (count + 3) / 4 * 4;
}

namespace
{
// For linking polygons one by one: allocates fans singly, and reports collisions
struct OneByOne {
    const VN_Mesh *mesh;

    bool makeRoom(VN_Vertex &vertex, int index, int count) const;
    static bool collides(int polygon, int other, int from, int to);
};
} // namespace

bool OneByOne::makeRoom(VN_Vertex &vertex, int index, int count) const
{
    const int before = vertex.nbNeighbors, after = before + count;
    const bool isInBlock = vertex.neighbors && vn_meshFanIsInBlock(mesh, vertex);
    // A fan in the block shared by the mesh isn't an allocation of its own and can't be resized,
    // so its entries are copied to new memory. A separate fan grows only when it passes a multiple
    // of 4, as from 4 to 5 entries. If memory runs out, the vertex is left unchanged.
    if (!vertex.neighbors || isInBlock || capacityFor(after) > capacityFor(before)) {
        auto *grown = static_cast<VN_VertexNeighbor *>(VN_realloc(
            isInBlock ? nullptr : vertex.neighbors, capacityFor(after) * sizeof(VN_VertexNeighbor)));
        if (!grown)
            return false;
        if (isInBlock)
            std::copy_n(vertex.neighbors, before, grown);
        vertex.neighbors = grown;
    }

    // Opens a gap at index by moving the later entries, the last one first because the ranges
    // overlap. The gap still has old contents, which the caller must replace.
    std::copy_backward(vertex.neighbors + index, vertex.neighbors + before, vertex.neighbors + after);
    vertex.nbNeighbors = after;
    return true;
}

bool OneByOne::collides(int polygon, int other, int from, int to)
{
    if (other == -1)
        return false;
    // Only the first collision is stored in detail; later ones just raise the count. The number of
    // open scopes must survive the assignment.
    if (!isSilent && collisions.count++ == 0)
        collisions = {collisions.scopes, 1, polygon, other, from, to};
    return true;
}

// Appends an edge and returns its number, starting from 1, or 0 if memory runs out; nbEdges is
// then unchanged. Pages may move when they grow, so don't hold a reference to an edge across this
// call.
int vn_meshNewEdge(VN_Mesh *mesh, int vertex1, int vertex2, int polygon1, int polygon2)
{
    const int number = mesh->nbEdges + 1;
    if (!mesh->edges) {
        mesh->edges = VN_edgeAllocate(0);
        if (!mesh->edges)
            return 0;
    }
    const int used = number % VN_EDGES_PER_PAGE; // number of edges in the last page
    if (used == 0) {
        void *table = VN_realloc(mesh->edges, (size_t(number) / VN_EDGES_PER_PAGE + 1) * sizeof(VN_Edge *));
        if (!table)
            return 0;
        mesh->edges = static_cast<VN_Edge **>(table);
        // A null page makes the VN_realloc below allocate a new one.
        mesh->edges[number / VN_EDGES_PER_PAGE] = nullptr;
    }
    if (used == 0 || vn_edgePageRoom(used + 1) > vn_edgePageRoom(used)) {
        VN_Edge *&last = mesh->edges[number / VN_EDGES_PER_PAGE];
        void *page = VN_realloc(last, vn_edgePageRoom(used + 1) * sizeof(VN_Edge));
        if (!page)
            return 0;
        last = static_cast<VN_Edge *>(page);
    }

    mesh->nbEdges = number;
    vn_meshEdge(mesh, number) = {vertex1, vertex2, polygon1, polygon2, 0};
    return number;
}

// Returns the signed edge from c to its neighbour: the one that the entry has, the one that the neighbour's fan has, or
// a new one. towards: whether the polygon runs along it towards c
enum RunDirection : bool { AWAY_FROM_C, TOWARDS_C };
static int linkEdge(VN_Mesh *mesh, int polygon, int c, VN_VertexNeighbor &entry, bool towards)
{
    int edge = entry.edge;
    if (!edge && entry.vertex != c) {
        const VN_Vertex &other = mesh->vertices[entry.vertex];
        const int entryOfC = vn_fanFind(other, c);
        // The neighbour sees the same edge from its other end, hence the opposite sign. Its entry
        // may still have 0, and then a new edge is made.
        edge = entryOfC < 0 ? 0 : -other.neighbors[entryOfC].edge;
    }

    if (edge) {
        // polygon1 runs from vertex1 to vertex2, polygon2 the other way. If edge 7 goes from c to
        // its neighbour, a polygon running towards c becomes polygon2; if c has -7, it becomes
        // polygon1.
        VN_Edge &record = vn_meshEdge(mesh, edge);
        ((edge > 0) != towards ? record.polygon1 : record.polygon2) = polygon;
    } else {
        edge = towards ? -vn_meshNewEdge(mesh, entry.vertex, c, polygon, /*polygon2=*/-1)
                       : vn_meshNewEdge(mesh, c, entry.vertex, polygon, /*polygon2=*/-1);
    }
    return entry.edge = edge;
}

// Links one corner, where the polygon comes from a and goes on to b. Returns the signed edge from
// c to b, or 0 on failure.
int vn_meshLinkCorner(VN_Mesh *mesh, int polygon, int a, int c, int b)
{
    if (!vn_meshHasVertex(mesh, a) || !vn_meshHasVertex(mesh, c) || !vn_meshHasVertex(mesh, b))
        return 0;

    const vn_SumUpCollisions summary;
    VN_Vertex &vertex = mesh->vertices[c];
    const vn_FanEntries entries = vn_fanLink(vertex, polygon, a, c, b, OneByOne{mesh});
    if (entries.b < 0)
        return 0;

    // The edge from a is made first, since edges are numbered in the order of the loop.
    if (!linkEdge(mesh, polygon, c, vertex.neighbors[entries.a], TOWARDS_C))
        return 0;
    return linkEdge(mesh, polygon, c, vertex.neighbors[entries.b], AWAY_FROM_C);
}

int vn_meshInsertIPolygon(VN_Mesh *mesh, int polygon)
{
    if (!mesh || polygon < 0 || polygon >= mesh->nbPolygons)
        return 0;

    const vn_SumUpCollisions summary;
    vn_meshChanged(mesh);
    VN_Node *nodes = mesh->polygons[polygon].nodes;
    return vn_eachLoop(mesh->polygons[polygon], [&](int first, int last) {
        if (first == last)
            return false;

        const auto link = [&](int a, int c, int b) {
            nodes[c].edge =
                vn_meshLinkCorner(mesh, polygon, nodes[a].vertex, nodes[c].vertex, nodes[b].vertex);
            return nodes[c].edge != 0;
        };

        // In a loop of corners 0 to 3, this order numbers the new edges 2-3, 3-0, 0-1, 1-2.
        // Linker::eachSide has the same order, so both ways of linking must be changed together.
        if (!link(last - 1, last, first) || !link(last, first, first + 1))
            return false;
        for (int i = first + 1; i < last; ++i)
            if (!link(i - 1, i, i + 1))
                return false;
        return true;
    });
}

int vn_meshFindEdge(const VN_Mesh *mesh, int from, int to)
{
    if (!vn_meshHasVertex(mesh, from) || !vn_meshHasVertex(mesh, to))
        return 0;

    // The edge is in both fans. The smaller one is searched, since a pole has an edge to every other vertex.
    const VN_Vertex &start = mesh->vertices[from], &end = mesh->vertices[to];
    const bool isFromEnd = end.nbNeighbors < start.nbNeighbors;
    const int entry = isFromEnd ? vn_fanFind(end, from) : vn_fanFind(start, to);
    if (entry < 0)
        return 0;
    // Positive if the edge record runs from `from` to `to`, whichever fan was searched.
    return isFromEnd ? -end.neighbors[entry].edge : start.neighbors[entry].edge;
}

bool vn_meshLinkPolygons(VN_Mesh *mesh)
{
    const vn_SumUpCollisions summary;
    delete std::exchange(mesh->waiting, nullptr);
    bool areLinked = true;
    // Goes on after a polygon that fails, so that the others are still linked.
    if (!vn_meshLinkAll(mesh))
        for (int i = 0; i < mesh->nbPolygons; ++i)
            areLinked &= vn_meshInsertIPolygon(mesh, i);
    return areLinked;
}

void vn_meshRelink(VN_Mesh *mesh)
{
    constexpr uint16_t borderAndMarks = VN_EDGE_BORDER | VN_EDGE_MARKED;
    struct CornerFlags {
        int polygon, corner;
        uint16_t flags;
    };
    // Flags are kept by polygon and corner, since edges may get other numbers. An edge that is
    // merely hard isn't listed, as hard edges are computed again below.
    std::vector<CornerFlags> kept;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (const int edge = mesh->polygons[i].nodes[k].edge)
                if (const uint16_t flags = vn_meshEdge(mesh, edge).flags;
                    flags & ~(borderAndMarks | VN_EDGE_HARD))
                    kept.push_back({i, k, uint16_t(flags & ~borderAndMarks)});

    // vn_meshLinkAll refuses a mesh that still has edges.
    vn_meshFreeLinks(mesh);
    vn_meshLinkPolygons(mesh);
    for (const CornerFlags &edge : kept)
        if (const int number = mesh->polygons[edge.polygon].nodes[edge.corner].edge)
            vn_meshEdge(mesh, number).flags |= edge.flags;

    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
}

int VN_meshUpdateNodes(VN_Mesh *mesh, int cornerNormals)
{
    if (!mesh)
        return 0;

    const bool areLinked = vn_meshLinkPolygons(mesh);
    VN_showActivity();
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_showActivity();
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    if (cornerNormals) {
        VN_showActivity();
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        vn_meshNoteUpToDate(mesh);
    }
    VN_showActivity();
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    return areLinked;
}

void VN_meshUpdate(VN_Mesh *mesh)
{
    VN_meshUpdateNodes(mesh, VN_COMPUTE_CORNER_NORMALS);
}

bool vn_meshLinkMarked(VN_Mesh *mesh, const std::vector<vn_MarkedSide> &marked)
{
    const bool areLinked = VN_meshUpdateNodes(mesh, VN_KEEP_CORNER_NORMALS);
    // Sides are given by their vertices, because linking may renumber the edges. Sides without an
    // edge are skipped.
    for (const vn_MarkedSide &side : marked)
        if (const int edge = vn_meshFindEdge(mesh, side.from, side.to))
            vn_meshEdge(mesh, edge).flags |= side.marks;
    return areLinked;
}
