// A whole mesh is linked on all cores. Each vertex joins its fan by itself, from the polygons around it in their order;
// then the edges get their numbers, by the first polygon that runs them.

#include <atomic>
#include <utility>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_fan.h"
#include "core/system/alloc.h"

static constexpr int64_t piece = 4096; // vertices or polygons

template <class Item>
using Large = std::vector<Item, VN_LargeAllocator<Item>>;

namespace
{
// One fan after the other grows at the end of a block that is large enough. Whatever isn't plain ends the whole: then
// polygons are linked one by one, with words on what is wrong.
struct Growing {
    static bool makeRoom(VN_Vertex &vertex, int at, int count)
    {
        const int before = vertex.nbNeighbors, after = before + count;
        std::copy_backward(vertex.neighbors + at, vertex.neighbors + before, vertex.neighbors + after);
        vertex.nbNeighbors = after;
        return true;
    }
    static bool collides(int, int other, int, int) { return other != -1; }
};

class Linker
{
  public:
    explicit Linker(VN_Mesh *whole)
        : mesh(whole), isOnePiece(whole->nbPolygons <= piece && whole->nbVertices < piece)
    {
    }

    bool link()
    {
        gatherPolygons();
        if (isPlain)
            makeFans();
        if (!isPlain)
            return false;
        numberEdges();
        return isPlain;
    }

  private:
    // Calls visit(corner, next) for the sides of a polygon, in the order in which edges are numbered: from the last corner
    // but one on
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

    void gatherPolygons();
    void makeFans();
    void fitFans(int64_t used);
    void numberEdges();
    bool linkCorner(VN_Vertex &vertex, int number, int polygon) const;

    VN_VertexNeighbor &entryOf(int vertex, int neighbor) const
    {
        const VN_Vertex &centre = mesh->vertices[vertex];
        return centre.neighbors[vn_fanFind(centre, neighbor)];
    }
    // Who runs a side the other way, -1 nobody
    int32_t beyond(int from, int to) const
    {
        const VN_Vertex &centre = mesh->vertices[from];
        const int at = vn_fanFind(centre, to);
        return centre.neighbors[at > 0 ? at - 1 : centre.nbNeighbors - 1].polygon;
    }

    // Adds to a number that other threads may add to; the former one
    int32_t add(int32_t &number, int32_t what) const
    {
        return isOnePiece ? std::exchange(number, number + what)
                          : std::atomic_ref(number).fetch_add(what, std::memory_order_relaxed);
    }

    VN_Mesh *mesh;
    const bool isOnePiece; // for one thread: one of many small meshes
    std::atomic<bool> isPlain = true;

    // The polygons around each vertex, from first[vertex] on
    Large<int32_t> first, around;
};
} // namespace

void Linker::gatherPolygons()
{
    const int64_t nbVertices = mesh->nbVertices;
    first.resize(size_t(nbVertices) + 1);
    VN_parallelFor(nbVertices + 1, 1 << 16, [&](int64_t from, int64_t to) {
        std::fill(first.begin() + from, first.begin() + to, 0);
        for (int64_t i = from; i < std::min(to, nbVertices); ++i)
            if (mesh->vertices[i].nbNeighbors)
                isPlain = false;
    });

    const auto eachCorner = [&](int64_t from, int64_t to, auto visit) {
        for (int64_t i = to; i-- > from;) // backwards, since their places are taken from the end
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                if (const int vertex = mesh->polygons[i].nodes[k].vertex; vertex != -1)
                    visit(vertex, int32_t(i));
    };
    VN_parallelFor(mesh->nbPolygons, piece, [&](int64_t from, int64_t to) {
        eachCorner(from, to, [&](int vertex, int32_t) {
            if (vn_meshHasVertex(mesh, vertex))
                add(first[size_t(vertex)], 1);
            else
                isPlain = false;
        });
    });
    if (!isPlain)
        return;

    // first[i] is where the places of vertex i end, and moves down to their beginning as they are taken.
    int64_t sum = 0;
    for (int32_t &place : first) {
        sum += place;
        place = int32_t(sum);
    }
    if (sum > INT32_MAX) {
        isPlain = false;
        return;
    }
    around.resize(size_t(sum));
    VN_parallelFor(mesh->nbPolygons, piece, [&](int64_t from, int64_t to) {
        eachCorner(from, to, [&](int vertex, int32_t polygon) {
            around[size_t(add(first[size_t(vertex)], -1) - 1)] = polygon;
        });
    });
}

// False: the polygon comes by twice, or turns back there
bool Linker::linkCorner(VN_Vertex &vertex, int number, int polygon) const
{
    const VN_Polygon &record = mesh->polygons[polygon];
    int found = 0;
    const bool isLinked = vn_eachLoop(record, [&](int start, int last) {
        for (int i = start; i <= last; ++i) {
            if (record.nodes[i].vertex != number)
                continue;
            const int a = record.nodes[i > start ? i - 1 : last].vertex,
                      b = record.nodes[i < last ? i + 1 : start].vertex;
            if (++found > 1 || a == b || a == number || b == number ||
                vn_fanLink(vertex, polygon, a, number, b, Growing{}).b < 0)
                return false;
        }
        return true;
    });
    return isLinked;
}

void Linker::makeFans()
{
    // Each polygon around a vertex adds an entry, and each run one more. Memory that isn't used costs nothing.
    const int64_t most = 2 * int64_t(around.size());
    mesh->fans = static_cast<VN_VertexNeighbor *>(VN_malloc(size_t(most) * sizeof(VN_VertexNeighbor)));
    mesh->nbFans = mesh->fans ? most : 0;
    isPlain = isPlain && (mesh->fans || most == 0);
    std::atomic<int64_t> used = 0;
    VN_parallelFor(isPlain ? mesh->nbVertices : 0, piece, [&](int64_t from, int64_t to) {
        std::unique_ptr<VN_VertexNeighbor[]> apart;
        if (!isOnePiece)
            apart.reset(new VN_VertexNeighbor[2 * size_t(first[size_t(to)] - first[size_t(from)])]);
        VN_VertexNeighbor *made = isOnePiece ? mesh->fans : apart.get(), *next = made;
        for (int64_t i = from; i < to && isPlain; ++i) {
            int32_t *begin = around.data() + first[size_t(i)], *end = around.data() + first[size_t(i) + 1];
            std::sort(begin, end);
            VN_Vertex &vertex = mesh->vertices[i];
            vertex.neighbors = next;
            for (const int32_t *polygon = begin; polygon < end; ++polygon)
                if (!linkCorner(vertex, int(i), *polygon))
                    isPlain = false;
            next += vertex.nbNeighbors;
        }

        VN_VertexNeighbor *place = mesh->fans + used.fetch_add(next - made);
        if (place != made)
            std::copy(made, next, place);
        for (int64_t i = from; i < to; ++i) {
            VN_Vertex &vertex = mesh->vertices[i];
            vertex.neighbors = vertex.nbNeighbors ? place : nullptr;
            place += vertex.nbNeighbors;
        }
    });
    if (isPlain)
        fitFans(used);
    else
        vn_meshUnlink(mesh);
}

// Gives back what is left of the block. It may move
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
    // Until a corner has its edge, it keeps who runs that the other way, if that one comes later
    constexpr int32_t earlier = -1, nobody = INT32_MAX;
    const std::vector<size_t> before = vn_sumByPiece(mesh->nbPolygons, piece, [&](int64_t i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        size_t count = 0;
        eachSide(polygon, [&](int corner, int next) {
            const int32_t other = beyond(polygon.nodes[corner].vertex, polygon.nodes[next].vertex);
            polygon.nodes[corner].edge = other == -1 ? nobody : i < other ? other : earlier;
            count += other == -1 || i < other;
        });
        return count;
    });

    mesh->edges = before.back() < INT32_MAX ? VN_edgeAllocate(int(before.back())) : nullptr;
    if (!mesh->edges) {
        isPlain = false;
        vn_meshUnlink(mesh);
        return;
    }
    mesh->nbEdges = int32_t(before.back());
    VN_parallelFor(mesh->nbPolygons, piece, [&](int64_t from, int64_t to) {
        auto number = int32_t(before[size_t(from / piece)]);
        for (int64_t i = from; i < to; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            eachSide(polygon, [&](int corner, int next) {
                const int32_t start = polygon.nodes[corner].vertex, end = polygon.nodes[next].vertex;
                const std::atomic_ref edge(polygon.nodes[corner].edge);
                const int32_t other = edge.load(std::memory_order_relaxed);
                if (other < 0) // the earlier one numbers it, or has done so
                    return;
                edge.store(++number, std::memory_order_relaxed);
                vn_meshEdge(mesh, number) = {start, end, int32_t(i), other == nobody ? -1 : other, 0};
                entryOf(start, end).edge = number;
                entryOf(end, start).edge = -number;
                if (other == nobody)
                    return;
                const VN_Polygon &back = mesh->polygons[other];
                eachSide(back, [&](int backCorner, int backNext) {
                    if (back.nodes[backCorner].vertex == end && back.nodes[backNext].vertex == start)
                        std::atomic_ref(back.nodes[backCorner].edge)
                            .store(-number, std::memory_order_relaxed);
                });
            });
        }
    });
}

bool vn_meshLinkAll(VN_Mesh *mesh)
{
    if (mesh->edges || mesh->nbPolygons <= 0 || mesh->nbVertices <= 0)
        return false;
    vn_meshChanged(mesh);
    return Linker(mesh).link();
}
