#include <algorithm>
#include <stdlib.h>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/ui/status.h"

// A fan is one or more runs: entries joined by polygons, up to one that names none. A new polygon starts a run,
// makes one longer or joins two, until at an inner vertex the run closes.

static int capacityFor(int count)
{
    return (count + 3) / 4 * 4;
}

// Opens `count` entries in front of entry `at`. False: no memory, nothing changed
static bool makeRoom(VN_Vertex &vertex, int at, int count)
{
    const int before = vertex.nbNeighbors, after = before + count;
    if (!vertex.neighbors || capacityFor(after) > capacityFor(before)) {
        void *grown = VN_realloc(vertex.neighbors, capacityFor(after) * sizeof(VN_VertexNeighbor));
        if (!grown)
            return false;
        vertex.neighbors = static_cast<VN_VertexNeighbor *>(grown);
    }

    std::copy_backward(vertex.neighbors + at, vertex.neighbors + before, vertex.neighbors + after);
    vertex.nbNeighbors = after;
    return true;
}

static int findNeighbor(const VN_Vertex &vertex, int neighbor)
{
    for (int i = vertex.nbNeighbors - 1; i >= 0; --i)
        if (vertex.neighbors[i].vertex == neighbor)
            return i;
    return -1;
}

// Where the entries of b and a stand, a right behind b unless the vertex has other runs; b -1: refused
struct CornerPlace {
    int b, a;
};

// Puts the run that begins with a behind the run that ends with b.
static CornerPlace joinRuns(VN_Vertex &vertex, int b, int a)
{
    VN_VertexNeighbor *fan = vertex.neighbors;
    const int count = vertex.nbNeighbors;

    int start = b;
    while (fan[(start + count - 1) % count].polygon != -1)
        start = (start + count - 1) % count;
    if (start == a)
        return {b, a}; // the run closes

    const int length = (b - start + count) % count + 1;
    const int gap = (a - start + count) % count;
    std::rotate(fan, fan + start, fan + count);
    std::rotate(fan + length, fan + gap, fan + count);
    return {length - 1, length};
}

static bool collides(int polygon, int other, int from, int to)
{
    if (other == -1)
        return false;
    vn_printMessage(VN_SEVERITY_WARNING,
                    "collision of polygons: %d & %d, that have the same oriented edge (%d, %d)\n", polygon,
                    other, from, to);
    return true;
}

// Gives the fan of corner c the polygon that comes from a and goes on to b.
static CornerPlace linkFan(VN_Vertex &vertex, int polygon, int a, int c, int b)
{
    constexpr CornerPlace refused = {-1, -1};
    const int count = vertex.nbNeighbors;
    const int atB = findNeighbor(vertex, b), atA = a == b ? atB : findNeighbor(vertex, a);
    if (atB >= 0 && collides(polygon, vertex.neighbors[atB].polygon, c, b))
        return refused;
    if (atA >= 0 && collides(polygon, vertex.neighbors[(atA + count - 1) % count].polygon, a, c))
        return refused;

    if (atA >= 0 && atB >= 0) {
        const CornerPlace place = joinRuns(vertex, atB, atA);
        vertex.neighbors[place.b].polygon = polygon;
        return place;
    }
    if (atB >= 0) {
        if (!makeRoom(vertex, atB + 1, 1))
            return refused;
        vertex.neighbors[atB].polygon = polygon;
        vertex.neighbors[atB + 1] = {a, 0, -1};
        return {atB, atB + 1};
    }
    if (atA >= 0) {
        if (!makeRoom(vertex, atA, 1))
            return refused;
        vertex.neighbors[atA] = {b, 0, polygon};
        return {atA, atA + 1};
    }

    if (a == b && count == 0) {
        if (!makeRoom(vertex, 0, 1))
            return refused;
        vertex.neighbors[0] = {b, 0, polygon};
        return {0, 0};
    }

    // A new run stands behind the last that is open.
    int at = count;
    while (at > 0 && vertex.neighbors[at - 1].polygon != -1)
        --at;
    if (!makeRoom(vertex, at, 2))
        return refused;
    vertex.neighbors[at] = {b, 0, polygon};
    vertex.neighbors[at + 1] = {a, 0, -1};
    return {at, at + 1};
}

int vn_meshNewEdge(VN_Mesh *mesh, int vertex1, int vertex2, int polygon1, int polygon2)
{
    const int number = mesh->nbEdges + 1;
    if (!mesh->edges) {
        mesh->edges = VN_edgeAllocate(0);
        if (!mesh->edges)
            return 0;
    }
    const int used = number % 1024; // of the last page
    if (used == 0) {
        void *table = VN_realloc(mesh->edges, (size_t(number) / 1024 + 1) * sizeof(VN_Edge *));
        if (!table)
            return 0;
        mesh->edges = static_cast<VN_Edge **>(table);
        mesh->edges[number / 1024] = nullptr;
    }
    if (used == 0 || vn_edgePageRoom(used + 1) > vn_edgePageRoom(used)) {
        VN_Edge *&last = mesh->edges[number / 1024];
        void *page = VN_realloc(last, vn_edgePageRoom(used + 1) * sizeof(VN_Edge));
        if (!page)
            return 0;
        last = static_cast<VN_Edge *>(page);
    }

    mesh->nbEdges = number;
    vn_meshEdge(mesh, number) = {vertex1, vertex2, polygon1, polygon2, 0, 0};
    return number;
}

// The signed edge from c to its neighbour: the entry's own, the one that the neighbour knows, or a new one. The
// polygon runs it from c, or towards c
static int linkEdge(VN_Mesh *mesh, int polygon, int c, VN_VertexNeighbor &entry, bool towards)
{
    int edge = entry.edge;
    if (!edge && entry.vertex != c) {
        const VN_Vertex &other = mesh->vertices[entry.vertex];
        const int at = findNeighbor(other, c);
        edge = at < 0 ? 0 : -other.neighbors[at].edge;
    }

    if (edge) {
        VN_Edge &record = vn_meshEdge(mesh, edge);
        ((edge > 0) != towards ? record.polygon1 : record.polygon2) = polygon;
    } else {
        edge = towards ? -vn_meshNewEdge(mesh, entry.vertex, c, polygon, -1)
                       : vn_meshNewEdge(mesh, c, entry.vertex, polygon, -1);
    }
    return entry.edge = edge;
}

int vn_meshLinkCorner(VN_Mesh *mesh, int polygon, int a, int c, int b)
{
    if (!vn_meshHasVertex(mesh, a) || !vn_meshHasVertex(mesh, c) || !vn_meshHasVertex(mesh, b))
        return 0;

    VN_Vertex &vertex = mesh->vertices[c];
    const CornerPlace place = linkFan(vertex, polygon, a, c, b);
    if (place.b < 0)
        return 0;

    // The edge from a comes first: edges are numbered in the order in which the loop runs them.
    if (!linkEdge(mesh, polygon, c, vertex.neighbors[place.a], true))
        return 0;
    return linkEdge(mesh, polygon, c, vertex.neighbors[place.b], false);
}

int vn_meshInsertIPolygon(VN_Mesh *mesh, int number)
{
    if (!mesh || number < 0 || number >= mesh->nbPolygons)
        return 0;

    vn_meshChanged(mesh);
    VN_Node *nodes = mesh->polygons[number].nodes;
    return vn_eachLoop(mesh->polygons[number], [&](int first, int last) {
        if (first == last)
            return false;

        const auto link = [&](int a, int c, int b) {
            nodes[c].edge =
                vn_meshLinkCorner(mesh, number, nodes[a].vertex, nodes[c].vertex, nodes[b].vertex);
            return nodes[c].edge != 0;
        };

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

    // Both know it. A pole has an edge to every other vertex.
    const VN_Vertex &start = mesh->vertices[from], &end = mesh->vertices[to];
    const bool back = end.nbNeighbors < start.nbNeighbors;
    const int at = back ? findNeighbor(end, from) : findNeighbor(start, to);
    if (at < 0)
        return 0;
    return back ? -end.neighbors[at].edge : start.neighbors[at].edge;
}

void vn_meshRelink(VN_Mesh *mesh)
{
    constexpr uint16_t borderAndMarks = 0x8020;
    struct Kept {
        int polygon, corner;
        uint16_t flags;
    };
    std::vector<Kept> kept;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (const int edge = mesh->polygons[i].nodes[k].edge)
                if (const uint16_t flags = vn_meshEdge(mesh, edge).flags; flags & ~(borderAndMarks | 0x10))
                    kept.push_back({i, k, uint16_t(flags & ~borderAndMarks)});

    vn_meshUnlink(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        vn_meshInsertIPolygon(mesh, i);
    for (const Kept &edge : kept)
        if (const int number = mesh->polygons[edge.polygon].nodes[edge.corner].edge)
            vn_meshEdge(mesh, number).flags |= edge.flags;

    VN_meshComputesPolygonNormal(mesh, -1);
    VN_meshComputeHardEdge(mesh, -1);
}

int VN_meshUpdateNodes(VN_Mesh *mesh, int cornerNormals)
{
    if (!mesh)
        return 0;

    int linked = 1;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        linked &= vn_meshInsertIPolygon(mesh, i);

    VN_showActivity();
    VN_meshComputesPolygonNormal(mesh, -1);
    VN_showActivity();
    VN_meshComputeHardEdge(mesh, -1);
    if (cornerNormals) {
        VN_showActivity();
        VN_meshComputesVertexNormal(mesh, -1);
    }
    VN_showActivity();
    VN_meshOptimizeDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    return linked;
}

void VN_meshUpdate(VN_Mesh *mesh)
{
    VN_meshUpdateNodes(mesh, 1);
}
