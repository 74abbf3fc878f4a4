#include <algorithm>
#include <stdlib.h>
#include <unordered_map>

#include "core/deform/point_remap.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/system/vector_operators.h"

// ---- Polygons that go

// The last one takes the number of each. From the highest down, so that none of those to come moves
static void removePolygons(VN_Mesh *mesh, std::vector<int> numbers)
{
    std::sort(numbers.rbegin(), numbers.rend());
    std::unordered_map<int, int> moved; // who has this number now, where it isn't the one of before
    const auto former = [&](int number) {
        const auto found = moved.find(number);
        return found == moved.end() ? number : found->second;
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

// The later ones move up.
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

    const auto rename = [&](int32_t &polygon) {
        if (polygon != -1)
            polygon = becomes[size_t(polygon)];
    };
    for (int i = 0; i < mesh->nbVertices; ++i)
        for (int k = 0; k < mesh->vertices[i].nbNeighbors; ++k)
            rename(mesh->vertices[i].neighbors[k].polygon);
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        rename(vn_meshEdge(mesh, e).polygon1);
        rename(vn_meshEdge(mesh, e).polygon2);
    }
    if (VN_gblIndex2)
        std::copy(becomes.begin(), becomes.end(), VN_gblIndex2);
}

// ---- Vertices

// False: the outside has fewer than three corners left. A hole may shrink to a slit of two
static bool leaveOut(const VN_Mesh *mesh, VN_Polygon &polygon, int vertex)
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
    if (stays)
        vn_polygonSetNodes(mesh, polygon, kept);
    return stays && !kept.empty();
}

void vn_removeVertexFromMesh(VN_Mesh *mesh, int vertex)
{
    VN_CHECK(vn_meshHasVertex(mesh, vertex));
    std::vector<int> around, gone; // also those that could never be linked
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (vn_polygonCorner(mesh->polygons[i], vertex))
            around.push_back(i);

    vn_PolygonRewrite rewrite(mesh, around);
    for (const int number : around)
        if (!leaveOut(mesh, mesh->polygons[number], vertex) || !rewrite.link(number))
            gone.push_back(number);
    rewrite.finish();

    removePolygons(mesh, gone);
    vn_meshCompressVerticesArray(mesh, vertex);
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
}

// ---- Edges

namespace
{
// The loops of a polygon, each a row of whole corners
using Loops = std::vector<std::vector<VN_Node>>;

struct Place {
    size_t loop, corner;
};

Loops takeLoops(const VN_Polygon &polygon)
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
            nodes.push_back({-1, 0, {}, 0, 0, 0xB2B2B2});
        nodes.insert(nodes.end(), loop.begin(), loop.end());
    }
    return nodes;
}

// The corner that an edge leaves, in this direction
Place findRun(const Loops &loops, int edge)
{
    for (size_t loop = 0; loop < loops.size(); ++loop)
        for (size_t i = 0; i < loops[loop].size(); ++i)
            if (loops[loop][i].edge == edge)
                return {loop, i};
    VN_CHECK(!"the polygon runs its edges");
    return {0, 0};
}

// Above 0: it turns left, seen from where the normal points to
double areaOf(const VN_Mesh *mesh, const std::vector<VN_Node> &loop, const VN_Vector &normal)
{
    VN_Dvector sum = {0, 0, 0};
    const auto placeOf = [&](size_t i) { return toDouble(mesh->vertices[loop[i].vertex].position); };
    for (size_t i = 2; i < loop.size(); ++i)
        sum += cross(placeOf(i - 1) - placeOf(0), placeOf(i) - placeOf(0));
    return dot(sum, toDouble(normal));
}

// The corners of a loop from one on, round to where it began
std::vector<VN_Node> turned(std::vector<VN_Node> loop, size_t start)
{
    std::rotate(loop.begin(), loop.begin() + ptrdiff_t(start % loop.size()), loop.end());
    return loop;
}
} // namespace

// Two loops become one where one runs an edge and the other one runs it backwards.
static std::vector<VN_Node> spliced(const std::vector<VN_Node> &loop, size_t run,
                                    const std::vector<VN_Node> &other, size_t back)
{
    std::vector<VN_Node> whole = turned(loop, run + 1);
    const std::vector<VN_Node> rest = turned(other, back + 1);
    whole.pop_back();
    whole.insert(whole.end(), rest.begin(), rest.end() - 1);
    return whole;
}

// The polygon lies on both sides. A loop that runs there and back falls apart into two.
static Loops withoutBridge(const VN_Mesh *mesh, const VN_Polygon &polygon, int edge)
{
    Loops loops = takeLoops(polygon);
    const Place there = findRun(loops, edge), back = findRun(loops, -edge);
    if (there.loop != back.loop) {
        const size_t first = std::min(there.loop, back.loop), second = std::max(there.loop, back.loop);
        loops[first] = spliced(loops[there.loop], there.corner, loops[back.loop], back.corner);
        loops.erase(loops.begin() + ptrdiff_t(second));
        return loops;
    }

    const std::vector<VN_Node> loop = turned(loops[there.loop], there.corner + 1); // ends with the way there
    const size_t split = (back.corner + loop.size() - there.corner - 1) % loop.size();
    std::vector<VN_Node> far(loop.begin(), loop.begin() + ptrdiff_t(split));
    std::vector<VN_Node> near(loop.begin() + ptrdiff_t(split) + 1, loop.end() - 1);
    if (there.loop == 0 && areaOf(mesh, far, polygon.normal) > areaOf(mesh, near, polygon.normal))
        std::swap(far, near);
    if (there.loop == 0 && near.size() < 3)
        return {};

    loops[there.loop] = near;
    loops.push_back(far);
    std::erase_if(loops, [](const std::vector<VN_Node> &rest) { return rest.size() < 2; });
    return loops;
}

// One polygon lies outside of the edge, or fills a hole of the other one.
static Loops joined(const VN_Polygon &polygon1, const VN_Polygon &polygon2, int edge)
{
    Loops kept = takeLoops(polygon2), other = takeLoops(polygon1);
    Place back = findRun(kept, -edge), run = findRun(other, edge);
    if (run.loop != 0) {
        std::swap(kept, other);
        std::swap(back, run);
    }

    kept[back.loop] = spliced(kept[back.loop], back.corner, other[run.loop], run.corner);
    other.erase(other.begin() + ptrdiff_t(run.loop));
    kept.insert(kept.end(), other.begin(), other.end());
    return kept;
}

void vn_removeEdgeFromMesh(VN_Mesh *mesh, int number)
{
    number = abs(number);
    VN_CHECK(number >= 1 && number <= mesh->nbEdges);
    const VN_Edge edge = vn_meshEdge(mesh, number);
    if (edge.polygon1 == -1 || edge.polygon2 == -1) {
        const int only = std::max(edge.polygon1, edge.polygon2);
        vn_PolygonRewrite rewrite(mesh, {only});
        removePolygons(mesh, {only});
        rewrite.finish();
    } else {
        const int kept = edge.polygon1, other = edge.polygon2;
        const Loops loops = kept == other ? withoutBridge(mesh, mesh->polygons[kept], number)
                                          : joined(mesh->polygons[kept], mesh->polygons[other], number);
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
