// The memory pool of a run, and functions that make records.

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <vector>

#include "core/geometry/boolean/tree.h"
#include "core/geometry/mesh.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

thread_local vn_BoolState vn_bool;

namespace
{
class Pool
{
  public:
    // Hands out zeroed memory. Single records can't be given back: the blocks go together with the
    // pool, and no destructors of the records run.
    void *take(size_t size)
    {
        // Rounds up to a multiple of 16, so 40 bytes take 48 and the next record starts aligned
        // too.
        size = (size + 15) & ~size_t(15);
        if (used + size > room) {
            vn_throwIfStopped();
            // Blocks grow from 131072 bytes to 393216 and on, up to 4 MiB; a larger request gets a
            // block of its own size. What was left of the block before stays unused.
            room = std::max(size, std::min<size_t>(2 * room + (size_t(1) << 17), size_t(1) << 22));
            blocks.emplace_back(new char[room]);
            used = 0;
        }
        char *record = blocks.back().get() + used;
        used += size;
        return memset(record, 0, size);
    }

  private:
    std::vector<std::unique_ptr<char[]>> blocks;
    size_t used = 0, room = 0; // bytes of the last block
};

// A spatial hash of vertices
class VertexGrid
{
  public:
    void add(VN_BoolVertex *vertex)
    {
        vertex->number = int32_t(vertices.size());
        // The table grows fourfold, from 1024, so its size stays a power of two as slotOf() needs.
        // Growing changes the slots, hence the vertices so far are linked anew.
        if (vertices.size() >= heads.size()) {
            heads.assign(std::max<size_t>(1024, 4 * heads.size()), -1);
            for (size_t i = 0; i < vertices.size(); ++i)
                link(i);
        }
        vertices.push_back(vertex);
        next.push_back(-1);
        link(vertices.size() - 1);
    }

    // Returns the oldest vertex nearer than `reach`, not the nearest one, so the answer doesn't
    // depend on the order in the chains.
    VN_BoolVertex *find(const double (&position)[3]) const
    {
        int32_t first = -1;
        int64_t low[3], high[3];
        for (int k = 0; k < 3; ++k) {
            // The box is two `reach` wide and a cell four, so it meets at most two cells along an
            // axis, eight in total.
            low[k] = cellOf(position[k] - reach);
            high[k] = cellOf(position[k] + reach);
        }
        if (heads.empty())
            return nullptr;
        for (int64_t x = low[0]; x <= high[0]; ++x)
            for (int64_t y = low[1]; y <= high[1]; ++y)
                for (int64_t z = low[2]; z <= high[2]; ++z)
                    for (int32_t i = heads[slotOf(x, y, z)]; i >= 0; i = next[size_t(i)])
                        if ((first < 0 || i < first) && isNear(vertices[size_t(i)]->position, position))
                            first = i;
        return first < 0 ? nullptr : vertices[size_t(first)];
    }

  private:
    // The clamp keeps the quotient of a huge coordinate within what int64_t can hold.
    int64_t cellOf(double x) const { return int64_t(std::floor(std::clamp(x / cell, -1e18, 1e18))); }
    size_t slotOf(int64_t x, int64_t y, int64_t z) const
    {
        const uint64_t mixed = uint64_t(x) * 0x9e3779b97f4a7c15u ^ uint64_t(y) * 0xc2b2ae3d27d4eb4fu ^
                               uint64_t(z) * 0x165667b19e3779f9u;
        return size_t((mixed ^ mixed >> 29) & (heads.size() - 1));
    }
    void link(size_t i)
    {
        const double(&position)[3] = vertices[i]->position;
        int32_t &head = heads[slotOf(cellOf(position[0]), cellOf(position[1]), cellOf(position[2]))];
        next[i] = head;
        head = int32_t(i);
    }
    static bool isNear(const double (&a)[3], const double (&b)[3])
    {
        const double x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
        return x * x + y * y + z * z < reach * reach;
    }

    static constexpr double reach = 3.2e-5, cell = 4 * reach;
    std::vector<VN_BoolVertex *> vertices;
    std::vector<int32_t> heads, next;
};

struct Records {
    Pool pool;
    VertexGrid grid;
    vn_BoolState before;
    Records *outer;
};
} // namespace

static thread_local Records *records;

// Runs can nest: the state so far is saved with the new records before it is reset.
vn_BoolRun::vn_BoolRun(double farthest)
{
    records = new Records{{}, {}, vn_bool, records};
    vn_bool = {};
    // The scale is a power of two, so it costs no precision, and brings the farthest coordinate to
    // between 64 and 128, where fixed tolerances fit: 1000 has the exponent 9, gets the scale 1/8
    // and becomes 125.
    vn_bool.scale = farthest > 0 ? std::exp2(6 - std::ilogb(farthest)) : 1;
}

// Vertices, edges and faces made in the run die here, so a result must be built before.
vn_BoolRun::~vn_BoolRun()
{
    vn_bool = records->before;
    const std::unique_ptr<Records> own(records);
    records = own->outer;
}

double vn_largestCoordinate(const VN_Mesh *mesh, const float matrix[4][4])
{
    std::vector<double> distances;
    distances.reserve(size_t(mesh->nbVertices));
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Dvector p = toDouble(mesh->vertices[i].position);
        if (matrix) {
            const auto coordinate = [&](int k) {
                return p.x * matrix[0][k] + p.y * matrix[1][k] + p.z * matrix[2][k] + matrix[3][k];
            };
            p = {coordinate(0), coordinate(1), coordinate(2)};
        }
        const double distance = std::max({std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
        if (std::isfinite(p.x + p.y + p.z) && distance > 0)
            distances.push_back(distance);
    }
    if (distances.empty())
        return 0;
    // Coordinates beyond 100000 times the median are ignored: of 1, 2 and 3000000 the median is 2,
    // the limit 200000 and the result 2.
    const auto middle = distances.begin() + ptrdiff_t(distances.size() / 2);
    std::nth_element(distances.begin(), middle, distances.end());
    const double most = 1e5 * *middle;
    double farthest = 0;
    for (const double distance : distances)
        farthest = distance <= most ? std::max(farthest, distance) : farthest;
    return farthest;
}

void *vn_getMem(size_t size)
{
    return records->pool.take(size);
}

edge_list *vn_createEdgeNode(VN_BoolEdge *edge, int side)
{
    auto *node = vn_newRecord<edge_list>();
    node->edge = edge;
    node->side = uint8_t(side);
    node->prev = node->next = node;
    return node;
}

VN_BoolContour *vn_createContour(edge_list *edges)
{
    auto *contour = vn_newRecord<VN_BoolContour>();
    contour->edges = edges;
    return contour;
}

// The copy of a model is shallow: until the caller sets new contours, both faces point to the same
// ones.
csg_face *vn_createBoolFace(const csg_face *model)
{
    auto *face = vn_newRecord<csg_face>();
    if (model)
        *face = *model;
    face->prev = face->next = nullptr;
    return face;
}

bsp_tree *vn_createRegBspNode(VN_RegionType type)
{
    auto *leaf = vn_newRecord<bsp_tree>();
    leaf->isLeaf = true;
    leaf->type = type;
    return leaf;
}

// Doesn't look for a vertex already there; a caller that wants to share one asks
// vn_findBoolVertex() first.
VN_BoolVertex *vn_newBoolVertex(const double (&position)[3])
{
    auto *vertex = vn_newRecord<VN_BoolVertex>();
    std::copy(position, position + 3, vertex->position);
    records->grid.add(vertex);
    return vertex;
}

VN_BoolEdge *vn_newBoolEdge(VN_BoolVertex *from, VN_BoolVertex *to)
{
    auto *edge = vn_newRecord<VN_BoolEdge>();
    edge->vertex[0] = from;
    edge->vertex[1] = to;
    edge->sibling = edge;
    return edge;
}

VN_BoolVertex *vn_findBoolVertex(const double (&position)[3])
{
    return records->grid.find(position);
}
