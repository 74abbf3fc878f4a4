// Links a whole mesh on all cores. First, the polygons at each vertex are put into a linked list. Then each vertex
// makes its fan from this list. At last the edges are numbered, each by the first polygon that runs along it.

#include <atomic>
#include <utility>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_fan.h"
#include "core/system/alloc.h"

static constexpr int64_t batchSize = 4096; // vertices or polygons in one task

// Until its edge is numbered, a corner stores which polygon is on the other side of the edge: its number if it comes
// later, else one of these
static constexpr int32_t numberedEarlier = -1, noNeighbour = INT32_MAX;

namespace
{
// For fans that already have enough room. Refuses all special cases: then the mesh is linked one by one, which also
// reports what is wrong.
struct ReservedRoom {
    static bool makeRoom(VN_Vertex &vertex, int index, int count)
    {
        const int before = vertex.nbNeighbors, after = before + count;
        std::copy_backward(vertex.neighbors + index, vertex.neighbors + before, vertex.neighbors + after);
        vertex.nbNeighbors = after;
        return true;
    }
    static bool collides(int, int other, int, int) { return other != -1; }
};

// A polygon's corner at the vertex whose fan is being made
struct Corner {
    int32_t polygon;
    VN_Node *node;
    int32_t before, next; // the neighbouring vertices in its loop
};

class Linker
{
  public:
    explicit Linker(VN_Mesh *linked)
        : mesh(linked), isOneBatch(linked->nbPolygons <= batchSize && linked->nbVertices < batchSize),
          last(size_t(linked->nbVertices)), nbEdges(size_t((linked->nbPolygons - 1) / batchSize + 1))
    {
    }

    bool link()
    {
        try {
            chainPolygons();
            if (isPlain)
                makeFans();
            if (isPlain)
                numberEdges();
        } catch (const std::bad_alloc &) {
            giveUp();
            throw;
        }
        if (!isPlain)
            giveUp();
        return isPlain;
    }

  private:
    // Calls visit(corner, next) for the sides of a polygon in the order in which edges are numbered, starting with the
    // last but one corner
    template <class Visit>
    static void eachSide(const VN_Polygon &polygon, Visit visit)
    {
        vn_eachLoop(polygon, [&](int first, int last) {
            visit(last - 1, last);
            visit(last, first);
            for (int i = first; i < last - 1; ++i)
                visit(i, i + 1);
            return true;
        });
    }

    void chainPolygons();
    void makeFans();
    bool makeFan(int number, std::vector<Corner> &corners, std::vector<VN_VertexNeighbor> &made,
                 std::vector<int32_t> &nbOwn) const;
    bool findCorners(int vertex, std::vector<Corner> &corners) const;
    void fitFans(int64_t used);
    void numberEdges();
    void giveUp();

    int32_t &edgeOf(int vertex, int neighbor) const
    {
        const VN_Vertex &centre = mesh->vertices[vertex];
        return centre.neighbors[vn_fanFind(centre, neighbor)].edge;
    }

    // Replaces a number that other threads may also write, and returns the former one
    int32_t exchange(int32_t &number, int32_t value) const
    {
        return isOneBatch ? std::exchange(number, value)
                          : std::atomic_ref(number).exchange(value, std::memory_order_relaxed);
    }

    VN_Mesh *mesh;
    const bool isOneBatch; // a small mesh, which one thread links alone
    std::atomic<bool> isPlain = true;

    // By vertex: the last polygon in its list, or -1. Each corner stores the previous polygon in its `edge` field
    std::vector<int32_t, VN_LargeAllocator<int32_t>> last;
    std::atomic<int64_t> nbCorners = 0;

    std::vector<std::atomic<int32_t>> nbEdges; // by piece of polygons: how many edges they number
};
} // namespace

void Linker::chainPolygons()
{
    VN_parallelFor(mesh->nbVertices, 1 << 16, [&](int64_t from, int64_t to) {
        std::fill(last.begin() + from, last.begin() + to, -1);
        for (int64_t i = from; i < to; ++i)
            if (mesh->vertices[i].nbNeighbors)
                isPlain = false;
    });
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t from, int64_t to) {
        int64_t count = 0;
        for (int64_t i = from; i < to; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            for (VN_Node *corner = polygon.nodes; corner < polygon.nodes + polygon.nbNodes; ++corner)
                if (vn_meshHasVertex(mesh, corner->vertex))
                    corner->edge = exchange(last[size_t(corner->vertex)], int32_t(i));
                else if (corner->vertex != -1)
                    isPlain = false;
            count += polygon.nbNodes;
        }
        nbCorners += count;
    });
}

// Returns false if the polygon has several corners at the vertex, or turns back there
static bool findCorner(const VN_Polygon &polygon, int vertex, Corner *corner)
{
    // Looking at all corners is faster than stopping at the right one, since the processor can't predict where that is.
    int found = 0, nbFound = 0, nbLoops = 1;
    for (int i = 0; i < polygon.nbNodes; ++i) {
        found = polygon.nodes[i].vertex == vertex ? i : found;
        nbFound += polygon.nodes[i].vertex == vertex;
        nbLoops += polygon.nodes[i].vertex == -1;
    }
    int first = 0, last = polygon.nbNodes - 1;
    if (nbLoops > 1)
        vn_eachLoop(polygon, [&](int start, int end) {
            first = start;
            last = end;
            return found > end;
        });
    corner->node = &polygon.nodes[found];
    corner->before = polygon.nodes[found > first ? found - 1 : last].vertex;
    corner->next = polygon.nodes[found < last ? found + 1 : first].vertex;
    return nbFound == 1 && corner->before != corner->next && corner->before != vertex &&
           corner->next != vertex;
}

// Lists the corners at a vertex, the last polygon first.
bool Linker::findCorners(int vertex, std::vector<Corner> &corners) const
{
    corners.clear();
    for (int32_t polygon = last[size_t(vertex)]; polygon != -1; polygon = corners.back().node->edge) {
        corners.push_back({polygon, nullptr, 0, 0});
        if (!findCorner(mesh->polygons[polygon], vertex, &corners.back()))
            return false;
    }
    const auto isLater = [](const Corner &a, const Corner &b) { return a.polygon > b.polygon; };
    if (!std::is_sorted(corners.begin(), corners.end(), isLater))
        std::sort(corners.begin(), corners.end(), isLater);
    return true;
}

// Makes the fan of a vertex that is surrounded by polygons, as most are. It begins where the last polygon closes it, as
// if polygons were linked one by one. Returns false if the fan isn't closed
static bool makeClosedFan(const std::vector<Corner> &corners, VN_VertexNeighbor *entry)
{
    constexpr size_t most = 16;
    if (corners.empty() || corners.size() > most)
        return false;

    const int32_t start = corners.front().before;
    int32_t vertex = start;
    for (size_t k = 0; k < corners.size(); ++k) {
        int found = -1;
        for (size_t i = 0; i < corners.size(); ++i)
            found = corners[i].next == vertex ? int(i) : found;
        if (found == -1 || (k > 0 && vertex == start))
            return false;
        *entry++ = {vertex, 0, found};
        vertex = corners[size_t(found)].before;
    }
    return vertex == start;
}

// Makes the fan of a vertex behind those already in `made`
bool Linker::makeFan(int number, std::vector<Corner> &corners, std::vector<VN_VertexNeighbor> &made,
                     std::vector<int32_t> &nbOwn) const
{
    if (!findCorners(number, corners))
        return false;

    // A polygon adds at most two entries. At first, entries have indexes into `corners` instead of polygon numbers.
    const size_t before = made.size();
    made.resize(before + 2 * corners.size());
    VN_Vertex &vertex = mesh->vertices[number];
    vertex.neighbors = made.data() + before;
    if (makeClosedFan(corners, vertex.neighbors))
        vertex.nbNeighbors = int32_t(corners.size());
    else
        for (size_t i = corners.size(); i-- > 0;)
            if (vn_fanLink(vertex, int(i), corners[i].before, number, corners[i].next, ReservedRoom{}).b < 0)
                return false;
    made.resize(before + size_t(vertex.nbNeighbors));

    int32_t other = -1; // the polygon on the other side of the edge to this neighbour
    if (vertex.nbNeighbors > 0)
        if (const int i = vertex.neighbors[vertex.nbNeighbors - 1].polygon; i != -1)
            other = corners[size_t(i)].polygon;
    for (VN_VertexNeighbor *entry = vertex.neighbors; entry < vertex.neighbors + vertex.nbNeighbors;
         ++entry) {
        if (entry->polygon != -1) {
            const Corner &corner = corners[size_t(entry->polygon)];
            entry->polygon = corner.polygon;
            corner.node->edge = other == -1 ? noNeighbour : corner.polygon < other ? other : numberedEarlier;
            if (corner.node->edge != numberedEarlier)
                ++nbOwn[size_t(corner.polygon / batchSize)];
        }
        other = entry->polygon;
    }
    return true;
}

void Linker::makeFans()
{
    // This is more than needed, but memory that isn't written costs nothing.
    const int64_t most = 2 * nbCorners;
    mesh->fans = static_cast<VN_VertexNeighbor *>(VN_malloc(size_t(most) * sizeof(VN_VertexNeighbor)));
    if (!mesh->fans && most > 0)
        throw std::bad_alloc(); // fans that are made one by one need even more memory
    mesh->nbFans = most;
    std::atomic<int64_t> used = 0;
    VN_parallelFor(isPlain ? mesh->nbVertices : 0, batchSize, [&](int64_t from, int64_t to) {
        std::vector<int32_t> nbOwn(nbEdges.size());
        std::vector<Corner> corners;
        std::vector<VN_VertexNeighbor> made;
        made.reserve(size_t(to - from) * 8);
        try {
            for (int64_t i = from; i < to && isPlain; ++i)
                if (!makeFan(int(i), corners, made, nbOwn))
                    isPlain = false;
        } catch (const std::bad_alloc &) { // vertices must not point to fans that are freed now
            for (int64_t i = from; i < to; ++i) {
                mesh->vertices[i].neighbors = nullptr;
                mesh->vertices[i].nbNeighbors = 0;
            }
            throw;
        }

        for (size_t i = 0; i < nbOwn.size(); ++i)
            if (nbOwn[i])
                nbEdges[i] += nbOwn[i];

        VN_VertexNeighbor *next = mesh->fans + used.fetch_add(int64_t(made.size()));
        std::copy(made.begin(), made.end(), next);
        for (int64_t i = from; i < to; ++i) {
            VN_Vertex &vertex = mesh->vertices[i];
            vertex.neighbors = vertex.nbNeighbors ? next : nullptr;
            next += vertex.nbNeighbors;
        }
    });
    if (isPlain)
        fitFans(used);
}

// Returns the unused part of the block to the system. The block may move
void Linker::fitFans(int64_t used)
{
    VN_VertexNeighbor *former = mesh->fans;
    void *fitted = VN_realloc(former, size_t(used) * sizeof(VN_VertexNeighbor));
    if (!fitted || used == 0)
        return;
    mesh->fans = static_cast<VN_VertexNeighbor *>(fitted);
    mesh->nbFans = used;
    for (int i = 0; mesh->fans != former && i < mesh->nbVertices; ++i)
        if (VN_Vertex &vertex = mesh->vertices[i]; vertex.neighbors)
            vertex.neighbors = mesh->fans + (vertex.neighbors - former);
}

void Linker::numberEdges()
{
    std::vector<int64_t> before = {0};
    for (const int32_t count : nbEdges)
        before.push_back(before.back() + count);

    mesh->edges = before.back() < INT32_MAX ? VN_edgeAllocate(int(before.back())) : nullptr;
    if (!mesh->edges) {
        isPlain = false;
        return;
    }
    mesh->nbEdges = int32_t(before.back());
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t from, int64_t to) {
        auto number = int32_t(before[size_t(from / batchSize)]);
        for (int64_t i = from; i < to; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            eachSide(polygon, [&](int corner, int next) {
                const int32_t start = polygon.nodes[corner].vertex, end = polygon.nodes[next].vertex;
                const std::atomic_ref edge(polygon.nodes[corner].edge);
                const int32_t other = edge.load(std::memory_order_relaxed);
                if (other < 0) // the polygon on the other side numbers this edge
                    return;
                edge.store(++number, std::memory_order_relaxed);
                vn_meshEdge(mesh, number) = {start, end, int32_t(i), other == noNeighbour ? -1 : other, 0};
                edgeOf(start, end) = number;
                edgeOf(end, start) = -number;
                if (other == noNeighbour)
                    return;
                Corner back;
                findCorner(mesh->polygons[other], end, &back);
                std::atomic_ref(back.node->edge).store(-number, std::memory_order_relaxed);
            });
        }
    });
}

void Linker::giveUp()
{
    vn_meshFreeLinks(mesh);
    for (VN_Polygon *polygon = mesh->polygons; polygon < mesh->polygons + mesh->nbPolygons; ++polygon)
        for (int i = 0; i < polygon->nbNodes; ++i)
            polygon->nodes[i].edge = 0;
}

bool vn_meshLinkAll(VN_Mesh *mesh)
{
    if (mesh->edges || mesh->nbPolygons <= 0 || mesh->nbVertices <= 0)
        return false;
    vn_meshChanged(mesh);
    return Linker(mesh).link();
}
