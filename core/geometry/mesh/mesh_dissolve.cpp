#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <unordered_map>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/geometry/point_numbers.h"
#include "core/system/vector_operators.h"

// ---- Removing polygons

// Removes polygons. The last polygon takes the number of each removed one. Going from the highest number down keeps the
// numbers of those still to be removed valid
static void removePolygons(VN_Mesh *mesh, std::vector<int> numbers)
{
    std::sort(numbers.rbegin(), numbers.rend());
    std::unordered_map<int, int> moved; // for reused numbers: the former number of the polygon there
    const auto former = [&](int number) {
        const auto entry = moved.find(number);
        return entry == moved.end() ? number : entry->second;
    };

    for (const int number : numbers) {
        const int removed = former(number), last = former(mesh->nbPolygons - 1);
        vn_meshCompressPolygonsArray(mesh, number);
        moved[number] = last;
        if (!VN_gblIndex2)
            continue;
        VN_gblIndex2[last] = number;
        VN_gblIndex2[removed] = -1;
    }
}

// Removes polygons and keeps the order of the others.
static void removePolygonsInOrder(VN_Mesh *mesh, std::initializer_list<int> numbers)
{
    std::vector<int32_t> becomes(size_t(mesh->nbPolygons), 0);
    for (const int number : numbers)
        becomes[size_t(number)] = -1;
    int kept = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        if (becomes[size_t(i)] == -1)
            vn_meshFreeCorners(mesh, mesh->polygons[i]);
        else
            mesh->polygons[becomes[size_t(i)] = kept++] = mesh->polygons[i];
    }
    std::fill(mesh->polygons + kept, mesh->polygons + mesh->nbPolygons, VN_Polygon{});
    mesh->nbPolygons = kept;
    vn_meshChanged(mesh);

    const auto renumber = [&](int32_t &polygon) {
        if (polygon != -1)
            polygon = becomes[size_t(polygon)];
    };
    for (int i = 0; i < mesh->nbVertices; ++i)
        for (int k = 0; k < mesh->vertices[i].nbNeighbors; ++k)
            renumber(mesh->vertices[i].neighbors[k].polygon);
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        renumber(vn_meshEdge(mesh, e).polygon1);
        renumber(vn_meshEdge(mesh, e).polygon2);
    }
    if (VN_gblIndex2)
        std::copy(becomes.begin(), becomes.end(), VN_gblIndex2);
}

// ---- Vertices

// Returns the corners of a polygon without a vertex. Empty: the outer contour would have fewer than three corners. A
// hole may be left with two
static std::vector<VN_Node> cornersWithout(const VN_Polygon &polygon, int vertex)
{
    std::vector<VN_Node> kept;
    const bool stays = vn_eachLoop(polygon, [&](int first, int last) {
        std::vector<VN_Node> loop;
        for (int i = first; i <= last; ++i)
            if (polygon.nodes[i].vertex != vertex &&
                (loop.empty() || polygon.nodes[i].vertex != loop.back().vertex))
                loop.push_back(polygon.nodes[i]);
        if (loop.size() > 1 && loop.front().vertex == loop.back().vertex)
            loop.pop_back();

        if (first == 0 && loop.size() < 3)
            return false;
        if (loop.size() >= 2) {
            if (first != 0)
                kept.push_back(polygon.nodes[first - 1]);
            kept.insert(kept.end(), loop.begin(), loop.end());
        }
        return true;
    });
    return stays ? kept : std::vector<VN_Node>();
}

static std::vector<int> polygonsAround(const VN_Mesh *mesh, int vertex)
{
    std::vector<int> around; // includes polygons that aren't linked
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (vn_polygonCorner(mesh->polygons[i], vertex))
            around.push_back(i);
    return around;
}

// Positive if c is on the left of the line from a to b
static double side(const VN_Vector &a, const VN_Vector &b, const VN_Vector &c)
{
    return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}

// Without this corner, the polygon loses or gains the triangle between the corner and its neighbours. Returns false if
// another corner lies in this triangle
static bool changesOnlyItself(const VN_FlatPolygon &flat, int before, int corner, int next)
{
    const VN_Vector &a = flat.points[size_t(before)], &b = flat.points[size_t(corner)],
                    &c = flat.points[size_t(next)];
    const double area = side(a, b, c), turn = area < 0 ? -1 : 1, tolerance = 1e-5 * std::fabs(area);
    return area == 0 || std::none_of(flat.points.begin(), flat.points.end(), [&](const VN_Vector &point) {
               return turn * side(a, b, point) > tolerance && turn * side(b, c, point) > tolerance &&
                      turn * side(c, a, point) > tolerance;
           });
}

static bool crosses(const VN_Vector &a, const VN_Vector &b, const VN_Vector &c, const VN_Vector &d)
{
    return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

// Returns false if the new edge past the vertex crosses an edge that the old edges didn't cross.
static bool keepsOutlineSound(const VN_FlatPolygon &flat, int before, int corner, int next)
{
    const VN_Vector &a = flat.points[size_t(before)], &b = flat.points[size_t(corner)],
                    &c = flat.points[size_t(next)];
    for (size_t i = 0; i < flat.indices.size(); ++i) {
        const VN_Vector &from = flat.points[size_t(flat.indices[i])],
                        &to = flat.points[size_t(flat.indices[(i + 1) % flat.indices.size()])];
        if (crosses(a, c, from, to) && !crosses(a, b, from, to) && !crosses(b, c, from, to))
            return false;
    }
    return true;
}

bool vn_mayRemoveVertex(const VN_Mesh *mesh, int vertex)
{
    VN_CHECK(vn_meshHasVertex(mesh, vertex));
    VN_FlatPolygon flat;
    for (const int number : polygonsAround(mesh, vertex)) {
        const VN_Polygon &polygon = mesh->polygons[number];
        if (cornersWithout(polygon, vertex).empty() || !flat.project(mesh, polygon))
            continue; // the polygon will be removed
        // The polygon has neither holes nor edges that lead to them
        const bool isPlain = flat.points.size() == flat.indices.size();
        const auto keepsShape = isPlain ? keepsOutlineSound : changesOnlyItself;
        const bool isSound = vn_eachLoop(polygon, [&](int first, int last) {
            for (int i = first; i <= last; ++i)
                if (polygon.nodes[i].vertex == vertex &&
                    !keepsShape(flat, flat.indices[size_t(i > first ? i - 1 : last)], flat.indices[size_t(i)],
                                flat.indices[size_t(i < last ? i + 1 : first)]))
                    return false;
            return true;
        });
        if (!isSound)
            return false;
    }
    return true;
}

void vn_removeVertexFromMesh(VN_Mesh *mesh, int vertex)
{
    VN_CHECK(vn_meshHasVertex(mesh, vertex));
    const std::vector<int> around = polygonsAround(mesh, vertex);
    std::vector<int> removed;
    vn_PolygonRewrite rewrite(mesh, around);
    for (const int number : around) {
        const std::vector<VN_Node> kept = cornersWithout(mesh->polygons[number], vertex);
        vn_polygonSetNodes(mesh, mesh->polygons[number], kept);
        if (kept.empty() || !rewrite.link(number))
            removed.push_back(number);
    }
    rewrite.finish();

    removePolygons(mesh, removed);
    vn_meshCompressVerticesArray(mesh, vertex);
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
}

// ---- Edges

namespace
{
// The corners of a polygon, loop by loop
using Loops = std::vector<std::vector<VN_Node>>;

struct CornerIndex {
    size_t loop, corner;
};

Loops loopsOf(const VN_Polygon &polygon)
{
    Loops loops;
    vn_eachLoop(polygon, [&](int first, int last) {
        loops.emplace_back(polygon.nodes + first, polygon.nodes + last + 1);
        return true;
    });
    return loops;
}

std::vector<VN_Node> joinLoops(const Loops &loops)
{
    std::vector<VN_Node> nodes;
    for (const std::vector<VN_Node> &loop : loops) {
        if (!nodes.empty())
            nodes.push_back({-1, 0, {}, 0, 0, VN_CORNER_GREY});
        nodes.insert(nodes.end(), loop.begin(), loop.end());
    }
    return nodes;
}

// Finds the corner where the polygon starts to run along an edge, in the direction of its sign
CornerIndex findRun(const Loops &loops, int edge)
{
    for (size_t loop = 0; loop < loops.size(); ++loop)
        for (size_t i = 0; i < loops[loop].size(); ++i)
            if (loops[loop][i].edge == edge)
                return {loop, i};
    VN_CHECK(!"the polygon runs its edges");
    return {0, 0};
}

// Positive if the loop turns left, seen from the side to which the normal points
double areaOf(const VN_Mesh *mesh, const std::vector<VN_Node> &loop, const VN_Vector &normal)
{
    VN_Dvector sum = {0, 0, 0};
    const auto positionOf = [&](size_t i) { return toDouble(mesh->vertices[loop[i].vertex].position); };
    for (size_t i = 2; i < loop.size(); ++i)
        sum += cross(positionOf(i - 1) - positionOf(0), positionOf(i) - positionOf(0));
    return dot(sum, toDouble(normal));
}

// Rotates a loop so that it begins at the corner `start`
std::vector<VN_Node> turned(std::vector<VN_Node> loop, size_t start)
{
    std::rotate(loop.begin(), loop.begin() + ptrdiff_t(start % loop.size()), loop.end());
    return loop;
}
} // namespace

// Joins two loops that run along the same edge in opposite directions. `start` and `back` are the corners where they
// do.
static std::vector<VN_Node> spliced(const std::vector<VN_Node> &loop, size_t start,
                                    const std::vector<VN_Node> &other, size_t back)
{
    std::vector<VN_Node> result = turned(loop, start + 1);
    const std::vector<VN_Node> rest = turned(other, back + 1);
    result.pop_back();
    result.insert(result.end(), rest.begin(), rest.end() - 1);
    return result;
}

// For an edge with the same polygon on both sides. If one loop runs along it there and back, this loop splits in two.
static Loops withoutBridge(const VN_Mesh *mesh, const VN_Polygon &polygon, int edge)
{
    Loops loops = loopsOf(polygon);
    const CornerIndex run = findRun(loops, edge), back = findRun(loops, -edge);
    if (run.loop != back.loop) {
        const size_t first = std::min(run.loop, back.loop), second = std::max(run.loop, back.loop);
        loops[first] = spliced(loops[run.loop], run.corner, loops[back.loop], back.corner);
        loops.erase(loops.begin() + ptrdiff_t(second));
        return loops;
    }

    const std::vector<VN_Node> loop = turned(loops[run.loop], run.corner + 1); // last side: the edge
    const size_t split = (back.corner + loop.size() - run.corner - 1) % loop.size();
    std::vector<VN_Node> far(loop.begin(), loop.begin() + ptrdiff_t(split));
    std::vector<VN_Node> near(loop.begin() + ptrdiff_t(split) + 1, loop.end() - 1);
    if (run.loop == 0 && areaOf(mesh, far, polygon.normal) > areaOf(mesh, near, polygon.normal))
        std::swap(far, near);
    if (run.loop == 0 && near.size() < 3)
        return {};

    loops[run.loop] = near;
    loops.push_back(far);
    std::erase_if(loops, [](const std::vector<VN_Node> &rest) { return rest.size() < 2; });
    return loops;
}

// For an edge between two polygons. If the edge belongs to a hole of one of them, the other polygon fills that hole.
static Loops joined(const VN_Polygon &polygon1, const VN_Polygon &polygon2, int edge)
{
    Loops kept = loopsOf(polygon2), other = loopsOf(polygon1);
    CornerIndex back = findRun(kept, -edge), run = findRun(other, edge);
    if (run.loop != 0) {
        std::swap(kept, other);
        std::swap(back, run);
    }

    kept[back.loop] = spliced(kept[back.loop], back.corner, other[run.loop], run.corner);
    other.erase(other.begin() + ptrdiff_t(run.loop));
    kept.insert(kept.end(), other.begin(), other.end());
    return kept;
}

// Returns the loops of the polygon that is left without the edge, or none if too few corners are left
static Loops loopsWithout(const VN_Mesh *mesh, int number)
{
    const VN_Edge &edge = vn_meshEdge(mesh, number);
    const VN_Polygon &polygon = mesh->polygons[edge.polygon1];
    return edge.polygon1 == edge.polygon2 ? withoutBridge(mesh, polygon, number)
                                          : joined(polygon, mesh->polygons[edge.polygon2], number);
}

static bool isBorder(const VN_Edge &edge)
{
    return edge.polygon1 == -1 || edge.polygon2 == -1;
}

// Refuses if the joined polygon would have a hole outside of its contour. Polygons that bend sharply can overlap when
// they are flattened, and a contour may already cross itself.
bool vn_mayRemoveEdge(const VN_Mesh *mesh, int edge)
{
    edge = abs(edge);
    VN_CHECK(edge >= 1 && edge <= mesh->nbEdges);
    if (isBorder(vn_meshEdge(mesh, edge)))
        return true;
    const Loops loops = loopsWithout(mesh, edge);
    if (loops.size() < 2)
        return true;

    std::vector<VN_Node> nodes = joinLoops(loops);
    VN_Polygon polygon = {};
    polygon.nodes = nodes.data();
    polygon.nbNodes = int(nodes.size());
    polygon.normal = vn_polygonNormal(mesh, polygon);
    VN_FlatPolygon flat;
    return !flat.project(mesh, polygon) || flat.strayCorner() < 0;
}

void vn_removeEdgeFromMesh(VN_Mesh *mesh, int number)
{
    number = abs(number);
    VN_CHECK(number >= 1 && number <= mesh->nbEdges);
    const VN_Edge edge = vn_meshEdge(mesh, number);
    if (isBorder(edge)) {
        const int only = std::max(edge.polygon1, edge.polygon2);
        vn_PolygonRewrite rewrite(mesh, {only});
        removePolygons(mesh, {only});
        rewrite.finish();
    } else {
        const int kept = edge.polygon1, other = edge.polygon2;
        const Loops loops = loopsWithout(mesh, number);
        vn_PolygonRewrite rewrite(mesh, {kept, other});
        vn_polygonSetNodes(mesh, mesh->polygons[kept], joinLoops(loops));
        const bool stays = !loops.empty() && rewrite.link(kept);
        rewrite.finish();
        if (!stays)
            removePolygonsInOrder(mesh, {kept, other});
        else if (kept != other)
            removePolygonsInOrder(mesh, {other});
    }
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
}
