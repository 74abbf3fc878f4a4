/*
 * Turns a model's mesh into a surface that tells how far a point is from it, negative inside.
 * vn_meshSurface finds or builds the surface: build joins equal vertices, addNormals sums normals
 * for edges and corners, and addNode sorts the triangles into a tree of boxes, which
 * vn_MeshSurface::distance walks. Points and distances include the model's scaling, so a changed
 * scaling needs a new surface.
 */
#include "core/kinematics/dynamics/mesh_surface.h"

#include <algorithm>
#include <array>
#include <map>
#include <string.h>
#include <unordered_map>

#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/scaling.h"

using Triangle = vn_MeshSurface::Triangle;
using Node = vn_MeshSurface::Node;

// ---- Building

// Vertices in one place become one: a seam would look like a hole.
static std::vector<int32_t> joinPoints(const VN_Mesh *mesh, VN_Vector scaling,
                                       std::vector<VN_Dvector> &points)
{
    std::map<std::array<float, 3>, int32_t> known;
    std::vector<int32_t> index;
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector p = vn_scaleTimes(mesh->vertices[i].position, scaling);
        const auto [place, isNew] = known.try_emplace({p.x, p.y, p.z}, int32_t(points.size()));
        if (isNew)
            points.push_back(toDouble(p));
        index.push_back(place->second);
    }
    return index;
}

// On an edge or at a corner the sign of the distance shows by the normals around, weighted by their angles.
static void addNormals(vn_MeshSurface &surface)
{
    std::map<std::pair<int32_t, int32_t>, VN_Dvector> edges;
    const auto edgeBehind = [&](const Triangle &triangle, int i) -> VN_Dvector & {
        // Sorted ends, so that the two triangles at an edge, which run along it in opposite
        // directions, add to one entry.
        return edges[std::minmax(triangle.corner[i], triangle.corner[(i + 1) % 3])];
    };
    surface.cornerNormals.assign(surface.points.size(), {0, 0, 0});
    for (const Triangle &triangle : surface.triangles)
        for (int i = 0; i < 3; ++i) {
            edgeBehind(triangle, i) += triangle.normal;
            const VN_Dvector at = surface.points[triangle.corner[i]];
            const VN_Dvector next = surface.points[triangle.corner[(i + 1) % 3]] - at;
            const VN_Dvector last = surface.points[triangle.corner[(i + 2) % 3]] - at;
            const double angle = atan2(length(cross(next, last)), dot(next, last));
            // The angle makes the sum independent of how a face is cut: a cube's side adds 90
            // degrees at a corner, whole or as 45 + 45.
            surface.cornerNormals[triangle.corner[i]] += triangle.normal * angle;
        }
    for (Triangle &triangle : surface.triangles)
        for (int i = 0; i < 3; ++i)
            triangle.edge[i] = edgeBehind(triangle, i);

    double size = 0;
    for (const VN_Dvector &point : surface.points)
        size = std::max(size, length(point));
    for (const auto &[ends, normals] : edges) {
        const double along = length(surface.points[ends.first] - surface.points[ends.second]);
        // Two unit normals at an angle t add up to 2 cos(t/2), so 1.99 drops folds under about
        // 11.5 degrees. An open edge has one normal, length 1, and passes.
        if (along > size / 4 && length(normals) < 1.99) // of two triangles that lie flat it is 2
            surface.edges.push_back(ends);
    }
}

// Fills the node at index `at` and splits it until a leaf holds at most 4 triangles: 10 become 5
// and 5, then 2 and 3 each.
static void addNode(vn_MeshSurface &surface, size_t at, int32_t first, int32_t count)
{
    Node node = {{1e300, 1e300, 1e300}, {-1e300, -1e300, -1e300}, first, count};
    for (int32_t i = first; i < first + count; ++i)
        for (const int32_t corner : surface.triangles[i].corner) {
            const VN_Dvector &p = surface.points[corner];
            node.min = {std::min(node.min.x, p.x), std::min(node.min.y, p.y), std::min(node.min.z, p.z)};
            node.max = {std::max(node.max.x, p.x), std::max(node.max.y, p.y), std::max(node.max.z, p.z)};
        }
    surface.nodes[at] = node;
    if (count <= 4)
        return;

    // Halves along the longest side
    const VN_Dvector side = node.max - node.min;
    const int axis = side.x >= side.y && side.x >= side.z ? 0 : side.y >= side.z ? 1 : 2;
    const auto middle = [&](const Triangle &triangle) {
        double sum = 0;
        for (const int32_t corner : triangle.corner)
            sum += (&surface.points[corner].x)[axis];
        return sum;
    };
    const auto begin = surface.triangles.begin() + first;
    // Reorders only this node's own range, so the ranges of leaves finished earlier stay valid.
    std::nth_element(begin, begin + count / 2, begin + count,
                     [&](const Triangle &a, const Triangle &b) { return middle(a) < middle(b); });
    const size_t sons = surface.nodes.size();
    // The sons lie side by side, so an inner node stores only the first index, with count 0 as its
    // mark. Resizing may move the nodes, hence the access by index.
    surface.nodes.resize(sons + 2);
    surface.nodes[at].first = int32_t(sons);
    surface.nodes[at].count = 0;
    addNode(surface, sons, first, count / 2);
    addNode(surface, sons + 1, first + count / 2, count - count / 2);
}

static std::shared_ptr<const vn_MeshSurface> build(VN_Mesh *mesh, VN_Vector scaling)
{
    auto surface = std::make_shared<vn_MeshSurface>();
    VN_meshTriangulate(mesh, 1);
    const std::vector<int32_t> index = joinPoints(mesh, scaling, surface->points);
    // A mirroring scaling reverses the winding of the triangles, so their normals are flipped to
    // stay on the same side of the surface.
    const double side = scaling.x * scaling.y * scaling.z < 0 ? -1 : 1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        if (polygon.nbNodes != 3)
            continue;
        Triangle triangle = {};
        for (int k = 0; k < 3; ++k)
            triangle.corner[k] = index[polygon.nodes[k].vertex];
        const VN_Dvector a = surface->points[triangle.corner[0]];
        const VN_Dvector normal =
            cross(surface->points[triangle.corner[1]] - a, surface->points[triangle.corner[2]] - a);
        const double size = length(normal);
        if (size <= 0)
            continue;
        triangle.normal = normal * (side / size);
        surface->triangles.push_back(triangle);
    }
    // distance() reads nodes[0] without a check, so a surface without triangles must not exist.
    if (surface->triangles.empty())
        return nullptr;

    addNormals(*surface);
    surface->nodes.resize(1);
    addNode(*surface, 0, 0, int32_t(surface->triangles.size()));
    return surface;
}

// ---- The surfaces of a run

namespace
{
struct Known {
    uint64_t state = 0;            // of the mesh, vn_meshState
    std::vector<VN_Vector> points; // of what only becomes a mesh
    VN_Vector scaling = {};
    std::shared_ptr<const vn_MeshSurface> surface;
};
} // namespace

// Each thread has its own surfaces, so no lock is needed, and vn_meshSurfacesForget clears only
// those of the calling thread.
static thread_local std::unordered_map<const __VN_Model *, Known> surfaces;

static bool same(VN_Vector a, VN_Vector b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

std::shared_ptr<const vn_MeshSurface> vn_meshSurface(__VN_Model *model)
{
    Known &known = surfaces[model];
    const bool scaled = !same(known.scaling, model->gscl);
    uint64_t state = 0;
    if (model->type == VN_MODELTYPE_MESH && model->definition) {
        state = vn_meshState(static_cast<VN_Mesh *>(model->definition));
        if (state == known.state && !scaled)
            return known.surface;
    }

    VN_Mesh *mesh = VN_modelConvertToMesh(model);
    if (!mesh)
        return nullptr;
    std::vector<VN_Vector> points;
    // State 0 means there is no mesh state to compare, so the points themselves are compared. Such
    // models are converted at each call; only the build is saved.
    for (int i = 0; state == 0 && i < mesh->nbVertices; ++i)
        points.push_back(mesh->vertices[i].position);
    if (state || scaled ||
        !std::equal(points.begin(), points.end(), known.points.begin(), known.points.end(), same))
        known = {state, std::move(points), model->gscl, build(mesh, model->gscl)};
    VN_meshDispose(&mesh);
    return known.surface;
}

void vn_meshSurfacesForget()
{
    surfaces.clear();
}

// ---- Distances

namespace
{
struct Nearest {
    double square;
    VN_Dvector point = {0, 0, 0};
    VN_Dvector normal = {0, 0, 0}; // of what is nearest there; not unit
};
} // namespace

// Projects p onto the plane of the triangle. If that point falls outside, the nearest points of
// the edges it lies beyond compete, and take() keeps the best.
static void visitTriangle(const vn_MeshSurface &surface, const Triangle &triangle, VN_Dvector p,
                          Nearest &nearest)
{
    const auto take = [&](VN_Dvector point, VN_Dvector normal) {
        const double square = dot(p - point, p - point);
        if (square < nearest.square)
            nearest = {square, point, normal};
    };
    const VN_Dvector corner[3] = {surface.points[triangle.corner[0]], surface.points[triangle.corner[1]],
                                  surface.points[triangle.corner[2]]};
    const VN_Dvector above = p - triangle.normal * dot(p - corner[0], triangle.normal);
    // Taken from the order of the corners, not from triangle.normal, which is flipped for mirrored
    // models and would turn the inside test around.
    const VN_Dvector turn = cross(corner[1] - corner[0], corner[2] - corner[0]);
    bool inside = true;
    for (int i = 0; i < 3; ++i) {
        const VN_Dvector &from = corner[i], &to = corner[(i + 1) % 3];
        if (dot(cross(to - from, above - from), turn) >= 0)
            continue;
        inside = false;
        const VN_Dvector edge = to - from;
        // Runs from 0 to 1 between the ends: 0.25 for p at x = 1 beside an edge from x = 0 to 4.
        // Beyond the ends a corner is nearest.
        const double along = dot(p - from, edge) / dot(edge, edge);
        if (along <= 0)
            take(from, surface.cornerNormals[triangle.corner[i]]);
        else if (along >= 1)
            take(to, surface.cornerNormals[triangle.corner[(i + 1) % 3]]);
        else
            take(from + edge * along, triangle.edge[i]);
    }
    if (inside)
        take(above, triangle.normal);
}

static double squareToBox(const Node &node, VN_Dvector p)
{
    const VN_Dvector way = {std::max({node.min.x - p.x, 0.0, p.x - node.max.x}),
                            std::max({node.min.y - p.y, 0.0, p.y - node.max.y}),
                            std::max({node.min.z - p.z, 0.0, p.z - node.max.z})};
    return dot(way, way);
}

// Returns 1e300 and leaves *normal alone if nothing is within reach. For p in the box of the whole
// surface the reach doesn't count, so the result can exceed it.
double vn_MeshSurface::distance(VN_Dvector p, double reach, VN_Dvector *normal) const
{
    // A point deep inside is farther from the surface than any reach: it still has to be found.
    const bool mayBeInside = squareToBox(nodes[0], p) == 0;
    Nearest nearest = {mayBeInside ? 1e300 : reach * reach};
    // An inner node takes one entry off and puts two on, so the stack grows by one per level;
    // halving an int32_t count down to 4 takes about 30 levels.
    int32_t open[64], count = 0;
    open[count++] = 0;
    while (count > 0) {
        const Node &node = nodes[open[--count]];
        if (squareToBox(node, p) >= nearest.square)
            continue;
        for (int32_t i = node.first; i < node.first + node.count; ++i)
            visitTriangle(*this, triangles[i], p, nearest);
        if (node.count == 0) {
            // The nearer son goes on top and is visited first, which shrinks nearest.square early
            // and lets more boxes be skipped.
            const bool near = squareToBox(nodes[node.first], p) < squareToBox(nodes[node.first + 1], p);
            open[count++] = node.first + near;
            open[count++] = node.first + !near;
        }
    }
    if (nearest.square >= (mayBeInside ? 1e300 : reach * reach))
        return 1e300;

    const double away = sqrt(nearest.square);
    const double side = dot(p - nearest.point, nearest.normal) < 0 ? -1 : 1;
    // The result points outwards on both sides: 0.5 below a face with normal (0, 0, 1), side is -1
    // and turns (0, 0, -0.5) into (0, 0, 1). On the surface that way has no direction, so the
    // stored normal serves.
    const double size = length(nearest.normal);
    *normal =
        away > 1e-9 ? (p - nearest.point) * (side / away) : nearest.normal * (1 / std::max(size, 1e-30));
    return side * away;
}
