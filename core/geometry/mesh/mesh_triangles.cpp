/*
 * Converts meshes into arrays of render vertices and triangles that point into them.
 * CornerVertices connects the two halves: making the vertices records a number for each linked
 * corner, and cutting the polygons looks it up. Large arrays are filled in parallel, with counts
 * or upper limits per batch that tell each batch where to write. A smaller serial path does the
 * same for chosen polygons. For meshes that are deformed repeatedly, vn_meshRenewTriangles also
 * notes which corner a render vertex came from, so that vn_meshMoveTriangles can later refresh
 * positions and normals without a new conversion.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <iterator>
#include <memory>
#include <span>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/render_triangle.h"
#include "core/geometry/triangles.h"
#include "core/system/alloc.h"
#include "core/system/parallel.h"

// First the edges that separate render vertices are marked. Then the fan of each vertex is divided there, and each part
// becomes a render vertex, which is recorded for the corners of its polygons. Then the polygons are cut into triangles.
// In a smooth mesh each vertex is one render vertex.

static constexpr uint16_t splitMark = VN_EDGE_MARKED;
// Results of a batch are stored under first / batch size. So a VN_parallelFor that uses starts
// from vn_sumByBatch, or from an earlier loop, must have the same batch size as that.
static constexpr int64_t edgeBatch = 8192, vertexBatch = 4096, polygonBatch = 2048;

static bool assumeNoTexture(const __VN_Material *, const __VN_LclMap *)
{
    return false;
}

// A pointer that other code can replace with a real test. constinit guarantees that the default is
// in place before any dynamic initialisation runs.
constinit decltype(&assumeNoTexture) vn_hasOwnTexture = assumeNoTexture;

// Refers to the caller's list without copying it, so the list must outlive this object. An index
// outside the list stands for the first material, both in `of` and in differInTexture.
class Materials
{
  public:
    Materials(__VN_Material *const *materials, int number, const __VN_LclMap *map)
        : list(materials), count(materials ? number : 0)
    {
        // With a single material nothing can differ, so the vector stays empty and
        // vn_hasOwnTexture isn't called.
        for (int i = 0; count > 1 && i < count; ++i)
            haveTexture.push_back(list[i] && vn_hasOwnTexture(list[i], map));
    }

    __VN_Material *of(int index) const { return index >= 0 && index < count ? list[index] : first(); }
    bool canDiffer() const
    {
        return std::find(haveTexture.begin(), haveTexture.end(), 1) != haveTexture.end();
    }
    bool differInTexture(int a, int b) const
    {
        // Indices are mapped as in `of`: with three materials, 1 and 7 are compared as 1 and 0.
        // With one material or none, both become 0, and a != b then prevents access to the empty
        // vector.
        a = a >= 0 && a < count ? a : 0;
        b = b >= 0 && b < count ? b : 0;
        return a != b && (haveTexture[size_t(a)] || haveTexture[size_t(b)]);
    }

  private:
    __VN_Material *first() const { return list && count > 0 ? list[0] : nullptr; }

    __VN_Material *const *list; // may be null
    int count;
    std::vector<char> haveTexture; // by material: has a texture besides the model's; empty: a single material
};

// ---- Edges

static bool cornersDiffer(const VN_Polygon &a, const VN_Polygon &b, int vertex)
{
    // A polygon without a corner at the vertex counts as equal. Texture coordinates have a
    // tolerance: 0.5 and 0.5005 share a render vertex, 0.5 and 0.502 don't. Colours must match
    // exactly.
    const VN_Node *p = vn_polygonCorner(a, vertex), *q = vn_polygonCorner(b, vertex);
    return p && q &&
           (std::fabs(p->u - q->u) > 0.001f || std::fabs(p->v - q->v) > 0.001f || p->color != q->color);
}

static bool separates(const VN_Mesh *mesh, const VN_Edge &edge, const Materials &materials)
{
    if (edge.flags & VN_EDGE_PARTS_NORMALS)
        return true;
    // A border edge has a polygon on one side at most, so there is nothing to compare, and -1 must
    // not be used as an index.
    if (edge.polygon1 == -1 || edge.polygon2 == -1)
        return false;
    const VN_Polygon &a = mesh->polygons[edge.polygon1], &b = mesh->polygons[edge.polygon2];
    return materials.differInTexture(a.material, b.material) || cornersDiffer(a, b, edge.vertex1) ||
           cornersDiffer(a, b, edge.vertex2);
}

// Sets the mark where the test holds and clears it elsewhere, so marks from before don't matter,
// and a test that returns false removes them all. Other flags are kept.
template <class Test>
static void markEdges(VN_Mesh *mesh, Test test)
{
    VN_parallelFor(mesh->edges ? mesh->nbEdges : 0, edgeBatch, [&](int64_t first, int64_t last) {
        // Batches count from 0 and edges from 1, so the range from 0 to 8192 covers edges 1 to
        // 8192.
        for (int64_t i = first + 1; i <= last; ++i) {
            VN_Edge &edge = vn_meshEdge(mesh, int(i));
            edge.flags = uint16_t(test(edge) ? edge.flags | splitMark : edge.flags & ~splitMark);
        }
    });
}

// ---- Render vertices

// Walks the fan of a vertex. Calls begin(entry) where a render vertex begins, and follow(entry) for each entry
template <class Begin, class Follow>
static void walkFan(const VN_Mesh *mesh, const VN_Vertex &vertex, Begin begin, Follow follow)
{
    const auto isSplit = [&](int i) {
        return mesh->edges && vn_meshEdge(mesh, vertex.neighbors[i].edge).flags & splitMark;
    };
    const int count = vertex.nbNeighbors;
    // Starts at the first split, since a render vertex may continue past the end of the fan. With
    // five entries and splits at 2 and 4, the walk is 2 3 4 0 1: one vertex covers 2 and 3, the
    // other 4, 0 and 1. From entry 0, the second would be begun twice.
    int start = 0;
    while (start < count && !isSplit(start))
        ++start;
    start = start < count ? start : 0;

    bool hasBegun = false;
    for (int k = 0, i = start; k < count; ++k, i = i + 1 < count ? i + 1 : 0) {
        // A gap has no polygon to take values from, so nothing begins there. Without splits, the
        // first entry with a polygon begins the single render vertex. Entries before that are
        // followed without one.
        if (vertex.neighbors[i].polygon != -1 && (!hasBegun || isSplit(i))) {
            begin(i);
            hasBegun = true;
        }
        follow(i);
    }
}

// The render vertex of each corner; -1: none
class CornerVertices
{
  public:
    explicit CornerVertices(const VN_Mesh *given) : mesh(given) {}

    // Takes over a row indexed by vertex number. This suffices when all corners at a vertex share
    // one render vertex.
    void makeByVertex(vn_LargeRow numbers)
    {
        isByVertex = true;
        index = std::move(numbers);
    }

    void makeByCorner()
    {
        const VN_Mesh *source = mesh;
        // If all corners lie in the mesh's common block, their places there serve as indices and
        // no table is needed. A single polygon with corners elsewhere makes countCorners number
        // them all. Polygons without corners don't matter.
        const std::vector<size_t> outsideBlock =
            vn_sumByBatch(mesh->nbPolygons, polygonBatch, [=](int64_t i) {
                const VN_Polygon &polygon = source->polygons[i];
                return polygon.nbNodes > 0 && !vn_meshHasCornersInBlock(source, polygon);
            });
        if (outsideBlock.back() > 0)
            countCorners();
        index.resize(outsideBlock.back() > 0 ? first.back() : size_t(mesh->nbCorners));
        VN_parallelFor(int64_t(index.size()), 1 << 16, [&](int64_t from, int64_t to) {
            std::fill(index.data() + from, index.data() + to, -1);
        });
    }

    // For a sorted list of polygons only; values for others are dropped
    void makeFor(std::span<const int32_t> chosen)
    {
        // Keeps a view of the list, which must stay alive and unchanged while `of` is in use. The
        // order is needed for the binary search there.
        polygons = chosen;
        // Starts of the polygons in `index`, with the total at the end: polygons with 3 and 4
        // corners give 0, 3, 7.
        first = {0};
        for (const int32_t polygon : chosen)
            first.push_back(first.back() + size_t(mesh->polygons[polygon].nbNodes));
        index.resize(first.back());
        std::ranges::fill(index, -1);
    }

    // Returns a reference for both writing and reading. After makeFor, polygons outside the list
    // share one variable, so what is read for them means nothing, and several threads must not
    // write through it. With the other layouts, corners of different vertices have separate
    // elements, which lets makeVertices write in parallel.
    int32_t &of(int polygon, int corner)
    {
        if (!polygons.empty()) {
            const auto match = std::ranges::lower_bound(polygons, polygon);
            return match != polygons.end() && *match == polygon
                       ? index[first[size_t(match - polygons.begin())] + size_t(corner)]
                       : dropped;
        }
        if (isByVertex)
            return index[size_t(mesh->polygons[polygon].nodes[corner].vertex)];
        const size_t start =
            first.empty() ? size_t(mesh->polygons[polygon].nodes - mesh->corners) : first[size_t(polygon)];
        return index[start + size_t(corner)];
    }

  private:
    void countCorners()
    {
        const VN_Polygon *polygons = mesh->polygons;
        // The total of each batch is known first, so each batch can number its polygons without
        // waiting for those before it. The additional last element holds the number of corners.
        const std::vector<size_t> start = vn_sumByBatch(
            mesh->nbPolygons, polygonBatch, [=](int64_t i) { return size_t(polygons[i].nbNodes); });
        first.resize(size_t(mesh->nbPolygons) + 1);
        first.back() = start.back();
        VN_parallelFor(mesh->nbPolygons, polygonBatch, [&](int64_t from, int64_t to) {
            size_t corner = start[size_t(from / polygonBatch)];
            for (int64_t i = from; i < to; ++i) {
                first[size_t(i)] = corner;
                corner += size_t(polygons[i].nbNodes);
            }
        });
    }

    const VN_Mesh *mesh;
    bool isByVertex = false;
    vn_LargeRow index;
    // By polygon: its first corner in `index`; empty if the corners have the same places as in the mesh's block
    std::vector<size_t, VN_LargeAllocator<size_t>> first;
    std::span<const int32_t> polygons; // the polygons of makeFor
    int32_t dropped = -1;
};

struct VertexMaker {
    const VN_Mesh *reference, *mesh;
    CornerVertices &corners;
    VN_RVertex *made = nullptr;
    int32_t *shown = nullptr;     // by render vertex: receives the corner that it shows; may be null
    std::vector<int32_t> vertexOfEntry; // by entry of the current fan: its render vertex

    static void fill(const VN_Mesh *reference, const VN_Mesh *mesh, int vertex, const VN_Polygon &polygon,
                     VN_RVertex &out);
    int add(int number, int next);
};

void VertexMaker::fill(const VN_Mesh *reference, const VN_Mesh *mesh, int vertex, const VN_Polygon &polygon,
                       VN_RVertex &out)
{
    // Arrays come unzeroed from makeRoom or still hold former vertices, so everything is reset
    // first. If the polygon has no corner here, only the positions are set.
    out = {};
    out.position = out.refPosition = mesh->vertices[vertex].position;
    // The reference mesh may have fewer vertices; then the vertex's own position serves as its
    // reference too.
    if (vn_meshHasVertex(reference, vertex))
        out.refPosition = reference->vertices[vertex].position;

    const VN_Node *corner = vn_polygonCorner(polygon, vertex);
    if (!corner)
        return;
    out.normal = mesh->flags & VN_MESH_FACETED ? polygon.normal : corner->normal;
    out.u = 1 - corner->u; // render vertices count u from the other end; vn_uvOfVertex turns it back
    out.v = corner->v;
    out.color = corner->color;
}

// Returns -1 if the corner isn't in the mesh's block
static int32_t cornerInBlock(const VN_Mesh *mesh, const VN_Polygon &polygon, int vertex)
{
    const VN_Node *corner = vn_polygonCorner(polygon, vertex);
    return corner && vn_meshHasCornersInBlock(mesh, polygon) ? int32_t(corner - mesh->corners) : -1;
}

// Makes the render vertices of one vertex, numbered from `next`. Returns the number after the last one.
int VertexMaker::add(int number, int next)
{
    const VN_Vertex &vertex = mesh->vertices[number];
    // Entries keep -1 until a render vertex begins, so a vertex without polygons makes nothing.
    // The vector is a member so that its memory is reused from one vertex to the next.
    vertexOfEntry.assign(size_t(vertex.nbNeighbors), -1);
    int current = -1;
    walkFan(
        mesh, vertex,
        [&](int i) {
            // Writes without checking for room. The array must have been sized by countVertices,
            // with the same marks on the edges.
            current = next++;
            const VN_Polygon &polygon = mesh->polygons[vertex.neighbors[i].polygon];
            fill(reference, mesh, number, polygon, made[current]);
            if (shown)
                shown[current] = cornerInBlock(mesh, polygon, number);
        },
        [&](int i) { vertexOfEntry[size_t(i)] = current; });

    // If a polygon is in the fan twice, the later entry counts.
    for (int i = 0; i < vertex.nbNeighbors; ++i) {
        const int polygon = vertex.neighbors[i].polygon;
        const VN_Node *corner = polygon == -1 ? nullptr : vn_polygonCorner(mesh->polygons[polygon], number);
        if (corner)
            corners.of(polygon, int(corner - mesh->polygons[polygon].nodes)) = vertexOfEntry[size_t(i)];
    }
    return next;
}

// Uses the same walk as VertexMaker::add, so that the count agrees with the number of vertices
// made later.
static int countVertices(const VN_Mesh *mesh, int64_t first, int64_t last)
{
    int count = 0;
    for (int64_t i = first; i < last; ++i)
        walkFan(
            mesh, mesh->vertices[i], [&](int) { ++count; }, [](int) {});
    return count;
}

// Reuses or replaces the former array. Null without memory or without items. It isn't zeroed, since one core would need
// longer for that than all cores need to fill it
template <class Item>
static void makeRoom(Item **items, int *count, size_t wanted)
{
    // Keeps the array only if its size matches exactly. Its former contents remain then, so the
    // caller has to write each item completely.
    if (!*items || size_t(*count) != wanted) {
        free(*items);
        *items = static_cast<Item *>(VN_malloc(wanted * sizeof(Item)));
    }
    *count = *items ? int(wanted) : 0;
}

static void makeVertices(const VN_Mesh *reference, const VN_Mesh *mesh, CornerVertices &corners,
                         VN_RVertex **vertices, int *count, vn_LargeRow *shown)
{
    // Element b + 1 receives the count of batch b. For 10000 vertices there are 10000 / 4096 + 2 =
    // 4 elements; counts of 5000, 4500 and 2000 add up to starts 0, 5000, 9500 and the total
    // 11500.
    std::vector<int> start(size_t(mesh->nbVertices / vertexBatch) + 2);
    VN_parallelFor(mesh->nbVertices, vertexBatch, [&](int64_t first, int64_t last) {
        start[size_t(first / vertexBatch) + 1] = countVertices(mesh, first, last);
    });
    for (size_t i = 1; i < start.size(); ++i)
        start[i] += start[i - 1];

    makeRoom(vertices, count, size_t(start.back()));
    if (shown)
        shown->resize(size_t(*count));
    // Without memory the count is 0 and the loop is skipped, so the corners keep their -1.
    VN_parallelFor(*count ? mesh->nbVertices : 0, vertexBatch, [&](int64_t first, int64_t last) {
        // Each batch has its own maker because vertexOfEntry is a scratch list. The corners may be
        // shared, since batches handle different vertices.
        VertexMaker maker = {reference, mesh, corners, *vertices, shown ? shown->data() : nullptr, {}};
        int next = start[size_t(first / vertexBatch)];
        for (int64_t i = first; i < last; ++i)
            next = maker.add(int(i), next);
    });
}

// For a mesh in which each vertex is one render vertex. polygonOf comes from vn_meshIsSmooth
static void makeSmoothVertices(const VN_Mesh *reference, const VN_Mesh *mesh, vn_LargeRow polygonOf,
                               CornerVertices &corners, VN_RVertex **vertices, int *count)
{
    // Vertices that no polygon uses get no render vertex, so the numbers of the two can drift
    // apart.
    const std::vector<size_t> start =
        vn_sumByBatch(mesh->nbVertices, vertexBatch, [&](int64_t i) { return polygonOf[size_t(i)] != -1; });
    makeRoom(vertices, count, start.back());
    VN_parallelFor(*count ? mesh->nbVertices : 0, vertexBatch, [&](int64_t first, int64_t last) {
        auto next = int32_t(start[size_t(first / vertexBatch)]);
        for (int64_t i = first; i < last; ++i)
            if (int32_t &number = polygonOf[size_t(i)]; number != -1) {
                // The entry is first read as a polygon and then overwritten with the number of the
                // render vertex: {7, -1, 7} becomes {0, -1, 1}. That row is what CornerVertices
                // needs, so no second one is allocated.
                VertexMaker::fill(reference, mesh, int(i), mesh->polygons[number], (*vertices)[next]);
                number = next++;
            }
    });
    corners.makeByVertex(std::move(polygonOf));
}

// ---- Triangles

struct TriangleMaker {
    const VN_Mesh *mesh;
    // The references must outlive the maker. One maker serves all threads, while the cutter, which
    // holds the triangles of the current polygon, is separate for each batch.
    const Materials &materials;
    CornerVertices &corners;
    VN_RVertex *vertices;
    int elem;
    VN_PolyTriangles *polygons; // may be null

    tn *cutPolygon(VN_PolygonCutter &cutter, int number, tn *out) const;
    tn *cutPolygons(int64_t first, int64_t last, tn *out) const;
};

// Writes the triangles of a polygon and returns the place after the last one.
tn *TriangleMaker::cutPolygon(VN_PolygonCutter &cutter, int number, tn *out) const
{
    const VN_Polygon &polygon = mesh->polygons[number];
    // A polygon that can't be cut keeps its zeroed entry in `polygons`, which stands for no
    // triangles.
    if (!cutter.cut(mesh, polygon) || cutter.triangles.empty())
        return out;

    tn **list = nullptr;
    if (polygons) {
        // One pointer for each triangle of the cut. It stays null if the triangle is left out
        // below, so readers of the list have to expect gaps. Without memory for the list, the
        // triangles are still made.
        list = static_cast<tn **>(VN_calloc(cutter.triangles.size(), sizeof(tn *)));
        polygons[number] = {list ? int(cutter.triangles.size()) : 0, list};
    }

    for (size_t i = 0; i < cutter.triangles.size(); ++i) {
        // The cutter numbers the corners within the polygon; `of` turns these into render
        // vertices.
        const VN_Itriangle &triangle = cutter.triangles[i];
        const int32_t a = corners.of(number, triangle.a), b = corners.of(number, triangle.b),
                      c = corners.of(number, triangle.c);
        // `out` stays in place here, so the written triangles follow one another without holes,
        // and the batch ends up with fewer than expected.
        if (a < 0 || b < 0 || c < 0)
            continue; // a corner isn't linked
        *out = {};
        out->vertex[0] = &vertices[a];
        out->vertex[1] = &vertices[b];
        out->vertex[2] = &vertices[c];
        out->material = materials.of(polygon.material);
        out->elemIndex = elem;
        if (list)
            list[i] = out;
        ++out;
    }
    return out;
}

tn *TriangleMaker::cutPolygons(int64_t first, int64_t last, tn *out) const
{
    VN_PolygonCutter cutter;
    for (int64_t i = first; i < last; ++i)
        out = cutPolygon(cutter, int(i), out);
    return out;
}

// Moves triangles back over the gap that is left if polygons gave fewer triangles than expected.
static int closeGap(tn *triangles, size_t from, size_t to, size_t count, VN_PolyTriangles *polygons,
                    int nbPolygons)
{
    // The target lies before the source, so copying forwards is correct even if the two overlap.
    std::copy_n(triangles + from, count, triangles + to);
    // The lists point at the triangles themselves, so they have to move by the same distance: from
    // 10 to 8 means two places back. Null entries stay null.
    for (int i = 0; polygons && i < nbPolygons; ++i)
        for (int k = 0; k < polygons[i].nbTriangles; ++k)
            if (polygons[i].triangles[k])
                polygons[i].triangles[k] -= from - to;
    return int(count);
}

static void makeTriangles(const TriangleMaker &maker, tn **triangles, int *count)
{
    const VN_Mesh *mesh = maker.mesh;
    // Reserves the most triangles that the polygons can give. The real number is known only after
    // cutting, and this way the polygons are cut just once.
    const std::vector<size_t> start = vn_sumByBatch(mesh->nbPolygons, polygonBatch, [=](int64_t i) {
        return size_t(vn_polygonMostTriangles(mesh->polygons[i]));
    });
    const size_t pieces = start.size() - 1;
    std::vector<size_t> made(pieces);

    makeRoom(triangles, count, start.back());
    if (!*triangles)
        return;
    VN_parallelFor(mesh->nbPolygons, polygonBatch, [&](int64_t first, int64_t last) {
        const size_t number = size_t(first / polygonBatch);
        tn *out = *triangles + start[number];
        made[number] = size_t(maker.cutPolygons(first, last, out) - out);
    });

    // Closes the gaps in order, so that `end` doesn't pass the start of a piece that is still to
    // be moved. With starts 0 and 10 and 8 and 10 triangles made, the second piece moves from 10
    // to 8, and the count is 18. The array itself isn't shrunk.
    size_t end = 0;
    for (size_t i = 0; i < pieces; ++i) {
        const int first = int(i * polygonBatch);
        if (end < start[i])
            closeGap(*triangles, start[i], end, made[i], maker.polygons ? maker.polygons + first : nullptr,
                     std::min(int(polygonBatch), mesh->nbPolygons - first));
        end += made[i];
    }
    *count = int(end);
}

// ---- Lists for the texture paint view

// By polygon and corner: the render vertices that begin there
static VN_NodeRVertex **makeCornerLists(const VN_Mesh *mesh, VN_RVertex *vertices)
{
    auto **lists =
        static_cast<VN_NodeRVertex **>(VN_calloc(size_t(mesh->nbPolygons), sizeof(VN_NodeRVertex *)));
    for (int i = 0; lists && i < mesh->nbPolygons; ++i) {
        const int count = mesh->polygons[i].nbNodes;
        lists[i] = static_cast<VN_NodeRVertex *>(VN_calloc(size_t(count), sizeof(VN_NodeRVertex)));
        for (int k = 0; lists[i] && k < count; ++k)
            lists[i][k].rvertex = static_cast<VN_RVertex **>(VN_calloc(1, sizeof(VN_RVertex *)));
    }
    if (!lists || !vertices)
        return lists;

    // Repeats the walk of makeVertices in the same order, so `next` gives the same numbers. This
    // works only while the marks on the edges are still those used for making the vertices.
    for (int v = 0, next = 0; v < mesh->nbVertices; ++v)
        walkFan(
            mesh, mesh->vertices[v],
            [&](int i) {
                // Counted before the checks below, so that a skipped corner doesn't shift the
                // numbers of the following vertices.
                VN_RVertex *vertex = &vertices[next++];
                const int polygon = mesh->vertices[v].neighbors[i].polygon;
                const VN_Node *corner = vn_polygonCorner(mesh->polygons[polygon], v);
                if (!corner || !lists[polygon])
                    return;
                VN_NodeRVertex &list = lists[polygon][corner - mesh->polygons[polygon].nodes];
                const size_t size = size_t(list.nbRVertex + 1) * sizeof(VN_RVertex *);
                // If there is no memory, the former list stays valid and the vertex is just
                // missing from it.
                if (void *grown = VN_realloc(list.rvertex, size)) {
                    list.rvertex = static_cast<VN_RVertex **>(grown);
                    list.rvertex[list.nbRVertex++] = vertex;
                }
            },
            [](int) {});
    return lists;
}

// ---- The whole conversion

struct RenderArrays {
    int *nbVertices;
    VN_RVertex **vertices;
    int *nbTriangles;
    tn **triangles;
    VN_PolyTriangles **polygons;
    VN_NodeRVertex ***corners;
    vn_LargeRow *shown = nullptr; // by render vertex: the corner that it shows, for vn_meshMoveTriangles
};

static void convert(const VN_Mesh *reference, VN_Mesh *mesh, const Materials &materials, int elem,
                    bool isFlat, const RenderArrays &out)
{
    // Zeroed, so polygons that give no triangles have an empty entry.
    if (out.polygons)
        *out.polygons = static_cast<VN_PolyTriangles *>(
            VN_calloc(size_t(std::max(0, mesh->nbPolygons)), sizeof(VN_PolyTriangles)));

    // Corner normals are compared in vn_meshIsSmooth and copied into the render vertices, so they
    // must exist before either.
    vn_meshNeedCornerNormals(mesh);
    const bool splitsEverywhere = isFlat || mesh->flags & VN_MESH_FACETED;
    CornerVertices corners(mesh);
    vn_LargeRow polygonOf;
    // The smooth path has no walk around the fans, so it can't supply the corner lists or the
    // shown corners. The cheap conditions come first, as vn_meshIsSmooth visits the corners.
    const bool isSmooth = !splitsEverywhere && !materials.canDiffer() && !out.corners && !out.shown &&
                          vn_meshIsSmooth(mesh, &polygonOf);
    if (isSmooth) {
        makeSmoothVertices(reference, mesh, std::move(polygonOf), corners, out.vertices, out.nbVertices);
    } else {
        // Requested only now, because the smooth path does without fans.
        vn_meshNeedLinks(mesh);
        markEdges(mesh,
                  [&](const VN_Edge &edge) { return splitsEverywhere || separates(mesh, edge, materials); });
        corners.makeByCorner();
        makeVertices(reference, mesh, corners, out.vertices, out.nbVertices, out.shown);
    }
    if (*out.vertices) {
        const TriangleMaker maker = {mesh,          materials, corners,
                                     *out.vertices, elem,      out.polygons ? *out.polygons : nullptr};
        makeTriangles(maker, out.triangles, out.nbTriangles);
    } else {
        makeRoom(out.triangles, out.nbTriangles, /*wanted=*/0);
    }
    // Must come before the marks are removed, since it walks the fans once more.
    if (out.corners)
        *out.corners = makeCornerLists(mesh, *out.vertices);

    // Leaves no marks behind: vn_meshTrianglesOf sets marks just at its own edges and relies on
    // the others in its fans being clear. The smooth path sets none.
    if (!isSmooth)
        markEdges(mesh, [](const VN_Edge &) { return false; });
}

// The array pointers are cleared first, so new arrays are made instead of former ones being freed
// or reused, and the counts may be uninitialised on entry.
void VN_meshTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map, int flat,
                      VN_PolyTriangles **poly, VN_NodeRVertex ***node)
{
    *vrt = nullptr;
    *tri = nullptr;
    convert(ref, mesh, {mat, mat ? nMat : 0, map}, elem, flat != 0, {nbVrt, vrt, nbTri, tri, poly, node});
}

void VN_convertMesh2Triangles(VN_Mesh *ref, VN_Mesh *mesh, int, __VN_Material *mat, int elem, int *nbVrt,
                              VN_RVertex **vrt, int *nbTri, tn **tri)
{
    *vrt = nullptr;
    *tri = nullptr;
    // The address of the parameter serves as a list with one element. That is enough, because the
    // list is used only until convert returns.
    convert(ref, mesh, {&mat, 1, nullptr}, elem, /*flat=*/false, {nbVrt, vrt, nbTri, tri, nullptr, nullptr});
}

// ---- Triangles of some polygons

// Returns the edges at these vertices
static std::vector<int32_t> edgesAround(const VN_Mesh *mesh, const std::vector<int32_t> &vertices)
{
    // An edge with both ends in the list appears twice, which does no harm to setting or clearing
    // a mark. The sign is the direction, so it is dropped.
    std::vector<int32_t> edges;
    for (const int32_t vertex : vertices)
        for (int i = 0; i < mesh->vertices[vertex].nbNeighbors; ++i)
            if (const int edge = mesh->vertices[vertex].neighbors[i].edge)
                edges.push_back(std::abs(edge));
    return edges;
}

static std::vector<int32_t> verticesOf(const VN_Mesh *mesh, std::span<const int32_t> polygons)
{
    std::vector<int32_t> vertices;
    for (const int32_t number : polygons)
        for (int i = 0; i < mesh->polygons[number].nbNodes; ++i)
            if (vn_meshHasVertex(mesh, mesh->polygons[number].nodes[i].vertex))
                vertices.push_back(mesh->polygons[number].nodes[i].vertex);
    // Sorted, so that duplicates lie side by side for unique; a repeated vertex would get its
    // render vertices twice.
    std::ranges::sort(vertices);
    vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
    return vertices;
}

// The polygons must be sorted. Triangles point into *made, so that vector must not be resized
// while they are in use. Render vertices are made for the whole fans, including parts that no
// chosen polygon uses.
bool vn_meshTrianglesOf(VN_Mesh *mesh, std::span<const int32_t> polygons, int nMat, __VN_Material **mat,
                        __VN_LclMap *map, std::vector<VN_RVertex> *made, std::vector<tn> *triangles)
{
    vn_meshNeedLinks(mesh);
    const Materials materials = {mat, mat ? nMat : 0, map};
    const std::vector<int32_t> vertices = verticesOf(mesh, polygons);
    const std::vector<int32_t> edges = mesh->edges ? edgesAround(mesh, vertices) : std::vector<int32_t>();
    for (const int32_t number : edges)
        if (VN_Edge &edge = vn_meshEdge(mesh, number);
            mesh->flags & VN_MESH_FACETED || separates(mesh, edge, materials))
            edge.flags |= splitMark;

    int count = 0;
    for (const int32_t vertex : vertices)
        count += countVertices(mesh, vertex, vertex + 1);
    // Sized before its address is taken, because VertexMaker and the triangles keep plain pointers
    // into it.
    made->resize(size_t(count));
    CornerVertices corners(mesh);
    corners.makeFor(polygons);
    VertexMaker maker = {mesh, mesh, corners, made->data(), /*shown=*/nullptr, {}};
    int next = 0;
    for (const int32_t vertex : vertices)
        next = maker.add(vertex, next);
    for (const int32_t edge : edges)
        vn_meshEdge(mesh, edge).flags &= uint16_t(~splitMark);

    size_t room = 0;
    for (const int32_t polygon : polygons)
        room += size_t(vn_polygonMostTriangles(mesh->polygons[polygon]));
    triangles->resize(room);
    const TriangleMaker cutter = {mesh, materials, corners, made->data(), /*elem=*/-1, /*polygons=*/nullptr};
    VN_PolygonCutter cut;
    tn *out = triangles->data();
    for (const int32_t polygon : polygons)
        out = cutter.cutPolygon(cut, polygon, out);
    // False if the polygons gave fewer triangles than reserved; the vector then has unused
    // elements at its end.
    return out == triangles->data() + room;
}

// ---- Triangles that follow their mesh

// Finds the polygons that aren't plain, in order. Returns false if there are too many to compare them in every frame
static bool findChangeableCuts(const VN_Mesh *mesh, std::vector<vn_CutPolygon> *cuts)
{
    // For 800 polygons the limit is 800 / 8 + 16 = 116. A batch stops once it has passed the limit
    // alone, which already makes the final check fail.
    const size_t most = size_t(mesh->nbPolygons) / 8 + 16;
    std::vector<std::vector<vn_CutPolygon>> cutsOfBatches(size_t(mesh->nbPolygons / polygonBatch) + 1);
    VN_parallelFor(mesh->nbPolygons, polygonBatch, [&](int64_t first, int64_t last) {
        std::vector<vn_CutPolygon> &own = cutsOfBatches[size_t(first / polygonBatch)];
        VN_PolygonCutter cutter;
        for (int64_t i = first; i < last && own.size() <= most; ++i)
            if (!vn_isPlainPolygon(mesh, mesh->polygons[i])) {
                cutter.cut(mesh, mesh->polygons[i]);
                own.push_back({int32_t(i), cutter.triangles});
            }
    });
    // Joining the batches in order keeps the list sorted by polygon, as the binary search in
    // cutsAsBefore requires.
    for (std::vector<vn_CutPolygon> &cutsOfBatch : cutsOfBatches)
        std::move(cutsOfBatch.begin(), cutsOfBatch.end(), std::back_inserter(*cuts));
    return cuts->size() <= most;
}

static bool isSameCut(const std::vector<VN_Itriangle> &a, const std::vector<VN_Itriangle> &b)
{
    return std::equal(
        a.begin(), a.end(), b.begin(), b.end(),
        [](const VN_Itriangle &x, const VN_Itriangle &y) { return x.a == y.a && x.b == y.b && x.c == y.c; });
}

// Polygons missing from the list were plain when it was made. If they still are, their cut is the
// same; otherwise they are cut and compared with the two triangles of a plain one. Listed polygons
// are compared with their recorded cut.
static bool cutsAsBefore(const VN_Mesh *mesh, const std::vector<vn_CutPolygon> &before)
{
    if (mesh->isPlain && before.empty())
        return true;

    const std::vector<VN_Itriangle> plain = {{0, 1, 2}, {0, 2, 3}};
    std::atomic<bool> isSame = true;
    VN_parallelFor(mesh->nbPolygons, polygonBatch, [&](int64_t first, int64_t last) {
        VN_PolygonCutter cutter;
        // Each batch finds its first recorded cut by itself and then advances along the list
        // together with the polygons.
        auto known = std::lower_bound(before.begin(), before.end(), first,
                                      [](const vn_CutPolygon &cut, int64_t i) { return cut.polygon < i; });
        for (int64_t i = first; i < last && isSame; ++i) {
            const VN_Polygon &polygon = mesh->polygons[i];
            const bool isKnown = known != before.end() && known->polygon == i;
            if (!isKnown && vn_isPlainPolygon(mesh, polygon))
                continue;
            cutter.cut(mesh, polygon);
            if (!isSameCut(cutter.triangles, isKnown ? (known++)->triangles : plain))
                isSame = false;
        }
    });
    return isSame;
}

static bool trianglesCanFollow(VN_Mesh *mesh)
{
    // Faceted meshes are excluded because their render vertices carry polygon normals, while
    // vn_meshMoveTriangles writes corner or vertex normals.
    return mesh->normalsState == vn_meshState(mesh) && !(mesh->flags & VN_MESH_FACETED);
}

void vn_meshRenewTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                           VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map)
{
    const uint64_t frame = vn_meshStateWithoutPoints(mesh);
    // Takes the former record out of the mesh, so it is freed at the end of this function, and the
    // mesh doesn't keep an outdated one if the conversion is interrupted.
    const std::unique_ptr<vn_MadeTriangles> before(std::exchange(mesh->made, nullptr));
    std::unique_ptr<vn_MadeTriangles> made(*vrt ? new vn_MadeTriangles{frame, {}, {}} : nullptr);
    // Recording costs extra and rules out the smooth path, so it waits for a repeated change.
    // Starting without arrays, the first call leaves no record, the second an empty one, and the
    // third can be the first to note corners, if the other conditions hold.
    const bool isDeformedAgain =
        made && before && before->stateWithoutPoints == frame && before->looks && trianglesCanFollow(mesh);

    RenderArrays out = {nbVrt, vrt, nbTri, tri, nullptr, nullptr};
    if (isDeformedAgain && findChangeableCuts(mesh, &made->cuts)) {
        made->haveVertexNormals = vn_meshHasVertexNormals(mesh);
        out.shown = &made->corners;
    }
    convert(ref, mesh, {mat, mat ? nMat : 0, map}, elem, /*flat=*/false, out);
    // A single vertex without a place in the block makes the row useless. Once it is cleared, its
    // size no longer matches the vertices, and vn_meshMoveTriangles refuses.
    if (out.shown && std::find(out.shown->begin(), out.shown->end(), -1) != out.shown->end())
        out.shown->clear();
    mesh->made = made.release();
}

// Returns false without touching the vertices if the record doesn't fit the mesh any more; a new
// conversion is needed then. Triangles, colours, texture coordinates and reference positions stay
// as they are. The comparison of cuts comes last because it may visit all polygons.
bool vn_meshMoveTriangles(VN_Mesh *mesh, int nbVrt, VN_RVertex *vrt)
{
    const vn_MadeTriangles *made = mesh->made;
    if (!made || made->stateWithoutPoints != vn_meshStateWithoutPoints(mesh) ||
        made->corners.size() != size_t(nbVrt) || !trianglesCanFollow(mesh) || !cutsAsBefore(mesh, made->cuts))
        return false;

    // If one normal per vertex is enough, it is computed here directly, and the waiting corner
    // normals needn't be made for the whole mesh.
    const bool normalsWait = made->haveVertexNormals && mesh->flags & VN_MESH_CORNERS_WAIT;
    if (!normalsWait)
        vn_meshNeedCornerNormals(mesh);
    VN_parallelFor(nbVrt, vertexBatch, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const VN_Node &corner = mesh->corners[made->corners[size_t(i)]];
            vrt[i].position = mesh->vertices[corner.vertex].position;
            vrt[i].normal = normalsWait ? vn_meshVertexNormal(mesh, corner.vertex) : corner.normal;
        }
    });
    return true;
}
