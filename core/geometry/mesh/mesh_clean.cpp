// The cleanup of a mesh. It joins vertices that nearly coincide, removes polygons without area, joins polygons that are
// nearly coplanar, and removes vertices on nearly straight edges.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/geometry/bound.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/side_loops.h"
#include "core/system/alloc.h"
#include "core/system/groups.h"
#include "core/system/long_work.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

static constexpr int64_t batchSize = 4096;

// ---- Vertices that nearly coincide

static float squaredDistance(const VN_Vector &a, const VN_Vector &b)
{
    const VN_Vector offset = a - b;
    return dot(offset, offset);
}

static std::vector<VN_Vector> positionsOf(const VN_Mesh *mesh)
{
    std::vector<VN_Vector> positions(size_t(mesh->nbVertices));
    for (int i = 0; i < mesh->nbVertices; ++i)
        positions[size_t(i)] = mesh->vertices[i].position;
    return positions;
}

// A spatial hash. Its cells are twice as wide as the distance, so all points near to a given one are in the eight cells
// around the nearest corner of a cell.
class PointCells
{
  public:
    PointCells(const std::vector<VN_Vector> &positions, float distance)
        : positions(positions), scale(0.5 / double(distance))
    {
        size_t size = 1;
        while (size < positions.size())
            size *= 2;
        first.resize(size + 1);
        std::vector<uint32_t> cells(positions.size());
        for (size_t i = 0; i < positions.size(); ++i) {
            const VN_Vector &p = positions[i];
            cells[i] = cellOf(std::floor(p.x * scale), std::floor(p.y * scale), std::floor(p.z * scale));
            ++first[cells[i] + 1];
        }
        std::partial_sum(first.begin(), first.end(), first.begin());
        points.resize(cells.size());
        std::vector<uint32_t> next(first.begin(), first.end() - 1);
        for (size_t i = 0; i < cells.size(); ++i)
            points[next[cells[i]]++] = int32_t(i);
    }

    // Calls look(other, squared distance) for points with lower numbers in these cells, in ascending order within each
    // cell
    template <class Look>
    void eachBefore(int point, Look look) const
    {
        const VN_Vector &p = positions[size_t(point)];
        const double x = std::floor(p.x * scale - 0.5), y = std::floor(p.y * scale - 0.5),
                     z = std::floor(p.z * scale - 0.5);
        for (int i = 0; i < 8; ++i) {
            const uint32_t cell = cellOf(x + (i & 1), y + (i >> 1 & 1), z + (i >> 2));
            for (uint32_t k = first[cell]; k < first[cell + 1] && points[k] < point; ++k)
                look(points[k], squaredDistance(positions[size_t(points[k])], p));
        }
    }

  private:
    uint32_t cellOf(double x, double y, double z) const
    {
        const auto bits = [](double number) { return uint64_t(int64_t(std::fmod(number, 1e15))); };
        uint64_t mixed =
            bits(x) * 0x9e3779b97f4a7c15 + bits(y) * 0xbf58476d1ce4e5b9 + bits(z) * 0x94d049bb133111eb;
        mixed = (mixed ^ mixed >> 32) * 0xd6e8feb86659fd93;
        return uint32_t((mixed >> 32) & (first.size() - 2));
    }

    const std::vector<VN_Vector> &positions;
    double scale;
    std::vector<uint32_t> first; // by cell: its first index in `points`
    std::vector<int32_t> points;
};

// For each open point, finds the nearest point with a lower number that is closer than `distance`. Other points get
// their own number
template <class IsOpen>
static std::vector<int32_t> findNearest(const std::vector<VN_Vector> &positions, float distance,
                                        IsOpen isOpen)
{
    const PointCells cells(positions, distance);
    std::vector<int32_t> nearest(positions.size());
    VN_parallelFor(int64_t(positions.size()), batchSize, [&](int64_t first, int64_t last) {
        vn_throwIfStopped();
        for (int64_t i = first; i < last; ++i) {
            int32_t best = int32_t(i);
            float least = distance * distance;
            if (isOpen(size_t(i)))
                cells.eachBefore(int(i), [&](int32_t other, float away) {
                    if (away < least || (away == least && best != i && other < best)) {
                        best = other;
                        least = away;
                    }
                });
            nearest[size_t(i)] = best;
        }
    });
    return nearest;
}

// Joins each point to its nearest one. The joined point moves to the mean of all its vertices. This is repeated until
// no two points are closer than `distance`.
static vn_Groups groupAll(const VN_Mesh *mesh, float distance)
{
    struct Point {
        VN_Vector position;
        int32_t vertex; // one of the vertices that were joined to this point
        int32_t count;  // number of these vertices; 0: the point was itself joined to another one
        bool isMoved;
        bool isOpen; // a point with a lower number may be near enough
    };
    std::vector<VN_Vector> positions = positionsOf(mesh);
    std::vector<int32_t> nearest = findNearest(positions, distance, [](size_t) { return true; });
    vn_Groups groups(positions.size());
    bool isDone = true; // if all near points coincide, no point moves, and one round is enough
    for (size_t i = 0; i < positions.size() && isDone; ++i) {
        const auto other = size_t(nearest[i]);
        isDone = nearest[other] == nearest[i] && squaredDistance(positions[i], positions[other]) == 0;
    }
    for (size_t i = 0; i < positions.size() && isDone; ++i)
        groups.join(nearest[i], int32_t(i));
    if (isDone)
        return groups;

    std::vector<Point> points;
    points.reserve(positions.size());
    for (const VN_Vector &position : positions)
        points.push_back({position, int32_t(points.size()), 1, false, true});
    while (true) {
        for (size_t i = 0; i < points.size(); ++i) {
            Point &point = points[i], &other = points[size_t(nearest[i])];
            point.isOpen = &other != &point; // it stays open if the other point was joined to a third one
            if (!point.isOpen || other.count == 0)
                continue;
            groups.join(other.vertex, point.vertex);
            const VN_Vector offset =
                (point.position - other.position) * (float(point.count) / float(other.count + point.count));
            other.position += offset;
            other.isMoved |= dot(offset, offset) > 0;
            other.count += std::exchange(point.count, 0);
        }

        // Moved points are put last, since each point looks only at those before it.
        std::vector<Point> unmoved, moved;
        bool isAnyOpen = false;
        for (Point &point : points)
            if (point.count > 0) {
                point.isOpen |= point.isMoved;
                isAnyOpen |= point.isOpen;
                (std::exchange(point.isMoved, false) ? moved : unmoved).push_back(point);
            }
        if (!isAnyOpen)
            return groups;
        unmoved.insert(unmoved.end(), moved.begin(), moved.end());
        points.swap(unmoved);
        positions.resize(points.size());
        std::ranges::transform(points, positions.begin(), &Point::position);
        nearest = findNearest(positions, distance, [&](size_t i) { return points[i].isOpen; });
    }
}

// Joins the ends of short edges, so that a whole row of short edges becomes one point.
static vn_Groups groupNeighbours(const VN_Mesh *mesh, float distance)
{
    vn_Groups groups(size_t(mesh->nbVertices));
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vertex &vertex = mesh->vertices[i];
        for (int k = 0; k < vertex.nbNeighbors; ++k)
            if (const int32_t other = vertex.neighbors[k].vertex;
                squaredDistance(vertex.position, mesh->vertices[other].position) < distance * distance)
                groups.join(i, other);
    }
    return groups;
}

// Returns whether an edge between two polygons becomes a point, so that the surface shrinks there.
static bool shrinks(const VN_Mesh *mesh, vn_Groups &near)
{
    vn_meshNeedLinks(mesh);
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        if (edge.polygon1 != -1 && edge.polygon2 != -1 &&
            near.leader(edge.vertex1) == near.leader(edge.vertex2) &&
            squaredDistance(mesh->vertices[edge.vertex1].position, mesh->vertices[edge.vertex2].position) > 0)
            return true;
    }
    return false;
}

// Returns whether the surface has shrunk.
static bool joinVertices(VN_Mesh *mesh, float distance, bool neighboursOnly)
{
    const int count = mesh->nbVertices;
    vn_Groups near = neighboursOnly ? groupNeighbours(mesh, distance) : groupAll(mesh, distance);
    std::vector<std::vector<int32_t>> groups;
    // groupOf: the group of each first vertex; becomes: the new vertex
    std::vector<int32_t> groupOf(size_t(count), -1), becomes(size_t(count), -1);
    for (int i = 0; i < count; ++i)
        if (const int32_t first = near.leader(i); first != i) {
            if (groupOf[size_t(first)] < 0) {
                groupOf[size_t(first)] = int32_t(groups.size());
                groups.push_back({first});
            }
            groups[size_t(groupOf[size_t(first)])].push_back(i);
        }
    if (groups.empty())
        return false;
    std::sort(groups.begin(), groups.end());
    const bool hasShrunk = shrinks(mesh, near);

    struct JoinedVertex {
        VN_Vector position, normal;
    };
    std::vector<JoinedVertex> made;
    std::vector<VN_Vector> normals(size_t(count), VN_Vector{0, 0, 0});
    for (const std::vector<int32_t> &group : groups) {
        vn_throwIfStopped();
        JoinedVertex joined = {{0, 0, 0}, {0, 0, 0}};
        for (const int32_t vertex : group) {
            becomes[size_t(vertex)] = count + int32_t(made.size());
            normals[size_t(vertex)] = VN_computeMeshVertexNormal(mesh, vertex);
            joined.position += mesh->vertices[vertex].position;
            joined.normal += normals[size_t(vertex)];
        }
        joined.position *= 1.0f / float(group.size());
        joined.normal *= 1.0f / float(group.size());
        made.push_back(joined);
    }

    VN_Vertex *vertices = VN_vertexAllocate(count + int(made.size()));
    if (!vertices)
        return false;
    std::copy_n(mesh->vertices, count, vertices);
    free(mesh->vertices);
    mesh->vertices = vertices;
    for (const JoinedVertex &joined : made)
        vertices[mesh->nbVertices++].position = joined.position;

    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            VN_Node &corner = mesh->polygons[i].nodes[k];
            if (!vn_meshHasVertex(mesh, corner.vertex) || becomes[size_t(corner.vertex)] < 0)
                continue;
            const int32_t joined = becomes[size_t(corner.vertex)];
            corner.normal += made[size_t(joined - count)].normal - normals[size_t(corner.vertex)];
            VN_vectorNormalize(&corner.normal);
            corner.vertex = joined;
        }
    return hasShrunk;
}

// ---- Polygons without area

// Removes corners that repeat the vertex before, and spikes. Loops with fewer than three corners left are removed; if
// that is the outer contour, all its holes are, too
static void repairCorners(VN_Polygon &polygon)
{
    std::vector<VN_Node> kept;
    bool changed = false;
    vn_eachLoop(polygon, [&](int first, int last) {
        std::vector<VN_Node> loop(polygon.nodes + first, polygon.nodes + last + 1);
        for (size_t i = 0; i < loop.size() && loop.size() > 1;) {
            const size_t next = (i + 1) % loop.size(), before = (i + loop.size() - 1) % loop.size();
            if (loop[i].vertex == loop[before].vertex) {
                loop.erase(loop.begin() + ptrdiff_t(i));
            } else if (loop.size() > 2 && loop[before].vertex == loop[next].vertex) {
                // Removes the tip of the spike and the second corner at its foot
                loop.erase(loop.begin() + ptrdiff_t(std::max(i, next == 0 ? before : next)));
                loop.erase(loop.begin() + ptrdiff_t(next == 0 ? before : i));
            } else {
                ++i;
                continue;
            }
            i = i > 1 ? i - 2 : 0;
            changed = true;
        }
        if (loop.size() < 3) {
            changed = true;
            return first != 0;
        }
        if (first != 0)
            kept.push_back(polygon.nodes[first - 1]);
        kept.insert(kept.end(), loop.begin(), loop.end());
        return true;
    });
    if (changed) {
        std::copy(kept.begin(), kept.end(), polygon.nodes);
        polygon.nbNodes = int(kept.size());
    }
}

// Removes polygons. The last polygon moves to the place of each removed one.
template <class IsRemoved>
static void dropPolygons(VN_Mesh *mesh, IsRemoved isRemoved)
{
    for (int i = 0; i < mesh->nbPolygons;) {
        if (!isRemoved(i)) {
            ++i;
            continue;
        }
        vn_meshFreeCorners(mesh, mesh->polygons[i]);
        mesh->polygons[i] = mesh->polygons[--mesh->nbPolygons];
        mesh->polygons[mesh->nbPolygons] = {};
    }
}

// ---- Polygons that are nearly coplanar

// Joins groups of polygons. Each group takes the array place of one of its polygons. When two groups unite, the last
// group moves to the place that becomes free
class PolygonJoiner
{
  public:
    PolygonJoiner(VN_Mesh *mesh, float limit)
        : mesh(mesh), cosine(limit), members(size_t(mesh->nbPolygons)), groups(size_t(mesh->nbPolygons)),
          groupAt(size_t(mesh->nbPolygons))
    {
        for (int i = 0; i < mesh->nbPolygons; ++i) {
            groups[size_t(i)] = {i, i, areaOf(mesh->polygons[i]), mesh->polygons[i].nbNodes, {i}, {}};
            groupAt[size_t(i)] = i;
        }
    }

    void join()
    {
        for (int e = 1; e <= mesh->nbEdges; ++e) {
            const VN_Edge &edge = vn_meshEdge(mesh, e);
            if (edge.polygon1 != -1 && edge.polygon2 != -1 && edge.polygon1 != edge.polygon2 &&
                (isWanted(edge) || !cornersMatch(e))) {
                groups[size_t(edge.polygon1)].barred.push_back(edge.polygon2);
                groups[size_t(edge.polygon2)].barred.push_back(edge.polygon1);
            }
        }
        for (int e = 1; e <= mesh->nbEdges; ++e) {
            vn_throwIfStopped();
            const VN_Edge &edge = vn_meshEdge(mesh, e);
            if (edge.polygon1 == -1 || edge.polygon2 == -1)
                continue;
            const int one = members.leader(edge.polygon1), other = members.leader(edge.polygon2);
            if (one != other && mayJoin(groups[size_t(one)], groups[size_t(other)]))
                joinGroups(one, other);
        }
        writePolygons();
    }

  private:
    struct Group {
        int32_t leader, index; // index: its place in groupAt
        VN_Dvector area;       // the area vector: along the normal, and twice as long as the area
        int nbCorners;
        std::vector<int32_t> polygons, barred; // barred: polygons behind edges that must stay
    };

    VN_Dvector areaOf(const VN_Polygon &polygon) const
    {
        VN_Dvector sum = {0, 0, 0};
        vn_eachLoop(polygon, [&](int first, int last) {
            const auto positionOf = [&](int i) {
                return toDouble(mesh->vertices[polygon.nodes[i].vertex].position);
            };
            for (int i = first + 1; i < last; ++i)
                sum += cross(positionOf(i) - positionOf(first), positionOf(i + 1) - positionOf(first));
            return true;
        });
        return sum;
    }

    // Returns whether the edge must stay because its mark has a visible effect. Booleans also leave hard edges between
    // coplanar polygons, where these have none.
    bool isWanted(const VN_Edge &edge) const
    {
        constexpr double leastCosine = 0.999998; // cosine of a tenth of a degree
        const VN_Dvector &a = groups[size_t(edge.polygon1)].area, &b = groups[size_t(edge.polygon2)].area;
        return (edge.flags & VN_EDGE_VISIBLE) ||
               ((edge.flags & VN_EDGE_HARD_BY_HAND) && dot(a, b) < leastCosine * length(a) * length(b));
    }

    // Returns whether texture coordinates and colours are continuous across the edge
    bool cornersMatch(int number) const
    {
        const VN_Edge &edge = vn_meshEdge(mesh, number);
        const auto match = [&](int vertex) {
            const VN_Node *a = vn_polygonCorner(mesh->polygons[edge.polygon1], vertex);
            const VN_Node *b = vn_polygonCorner(mesh->polygons[edge.polygon2], vertex);
            return a && b && std::fabs(a->u - b->u) < 1e-6f && std::fabs(a->v - b->v) < 1e-6f &&
                   a->color == b->color;
        };
        return match(edge.vertex1) && match(edge.vertex2);
    }

    bool mayJoin(const Group &a, const Group &b)
    {
        constexpr int mostCorners = 65535; // the limit of the file format
        const double sizes = length(a.area) * length(b.area);
        if (!(sizes > 0) || dot(a.area, b.area) <= double(cosine) * sizes ||
            mesh->polygons[a.polygons[0]].material != mesh->polygons[b.polygons[0]].material ||
            a.nbCorners + b.nbCorners - 2 > mostCorners)
            return false;
        const bool isFirst = a.barred.size() < b.barred.size();
        const std::vector<int32_t> &barred = isFirst ? a.barred : b.barred;
        const int32_t other = isFirst ? b.leader : a.leader;
        return std::none_of(barred.begin(), barred.end(),
                            [&](int32_t polygon) { return members.leader(polygon) == other; });
    }

    void joinGroups(int one, int other)
    {
        members.join(one, other);
        const bool isFirst = members.leader(one) == one;
        Group *kept = &groups[size_t(isFirst ? one : other)],
              *absorbed = &groups[size_t(isFirst ? other : one)];
        const int32_t low = std::min(kept->index, absorbed->index),
                      high = std::max(kept->index, absorbed->index);
        kept->area += absorbed->area;
        kept->nbCorners += absorbed->nbCorners - 2;
        for (std::vector<int32_t> Group::*list : {&Group::polygons, &Group::barred}) {
            if ((kept->*list).size() < (absorbed->*list).size())
                std::swap(kept->*list, absorbed->*list);
            (kept->*list).insert((kept->*list).end(), (absorbed->*list).begin(), (absorbed->*list).end());
            absorbed->*list = {};
        }

        kept->index = low;
        groupAt[size_t(low)] = kept->leader;
        if (groupAt.back() != absorbed->leader && high != int32_t(groupAt.size()) - 1) {
            groupAt[size_t(high)] = groupAt.back();
            groups[size_t(groupAt.back())].index = high;
        }
        groupAt.pop_back();
    }

    void writePolygons()
    {
        std::vector<VN_Dvector> positions;
        for (int i = 0; i < mesh->nbVertices; ++i)
            positions.push_back(toDouble(mesh->vertices[i].position));

        std::vector<VN_Polygon> made(groupAt.size()), extraPolygons;
        for (size_t i = 0; i < groupAt.size(); ++i) {
            const Group &group = groups[size_t(groupAt[i])];
            if (group.polygons.size() == 1)
                std::swap(made[i], mesh->polygons[group.polygons[0]]);
            else
                writeGroup(group, positions, made[i], extraPolygons);
        }
        made.insert(made.end(), extraPolygons.begin(), extraPolygons.end());

        for (int i = 0; i < mesh->nbPolygons; ++i)
            vn_meshFreeCorners(mesh, mesh->polygons[i]);
        free(mesh->polygons);
        mesh->polygons = VN_polygonAllocate(int(made.size()));
        mesh->nbPolygons = mesh->polygons ? int(made.size()) : 0;
        std::copy_n(made.begin(), mesh->nbPolygons, mesh->polygons);
    }

    // Writes the joined polygon of a group. A group that touches itself may give several polygons.
    void writeGroup(const Group &group, const std::vector<VN_Dvector> &positions, VN_Polygon &made,
                    std::vector<VN_Polygon> &extraPolygons)
    {
        std::vector<vn_MeshSide> sides;
        for (const int32_t number : group.polygons) {
            const VN_Polygon &polygon = mesh->polygons[number];
            vn_eachLoop(polygon, [&](int first, int last) {
                for (int i = first; i <= last; ++i)
                    sides.push_back(
                        {polygon.nodes[i].vertex, polygon.nodes[i < last ? i + 1 : first].vertex, number, i});
                return true;
            });
        }
        vn_cancelSides(sides);
        const std::vector<vn_SideLoop> loops =
            vn_findLoops(sides, positions, group.area * (1 / std::max(length(group.area), 1e-300)));
        for (size_t i = 0; i < loops.size(); ++i) {
            if (loops[i].outer >= 0)
                continue;
            std::vector<VN_Node> nodes;
            const auto addCorners = [&](const vn_SideLoop &loop) {
                for (const int32_t side : loop.sides)
                    nodes.push_back(
                        mesh->polygons[sides[size_t(side)].polygon].nodes[sides[size_t(side)].corner]);
            };
            addCorners(loops[i]);
            for (const vn_SideLoop &hole : loops)
                if (hole.outer == int32_t(i)) {
                    nodes.push_back({-1, 0, {0, 0, 0}, 0, 0, VN_CORNER_GREY});
                    addCorners(hole);
                }

            VN_Polygon polygon = {};
            polygon.material = mesh->polygons[group.polygons[0]].material;
            polygon.nodes = VN_polygonNodeAllocate(int(nodes.size()));
            polygon.nbNodes = polygon.nodes ? int(nodes.size()) : 0;
            std::copy_n(nodes.begin(), polygon.nbNodes, polygon.nodes);
            if (made.nodes)
                extraPolygons.push_back(polygon);
            else
                made = polygon;
        }
    }

    VN_Mesh *mesh;
    float cosine;
    vn_Groups members;
    std::vector<Group> groups;    // by leading polygon; the entries of other polygons are empty
    std::vector<int32_t> groupAt; // the group at each place of the new array
};

// ---- Edge marks set by users

// Unlinks the mesh and returns the marks. Each side is described by the present vertices of its corners, which may have
// changed since the mesh was linked
static std::vector<vn_MarkedSide> unlinkMesh(VN_Mesh *mesh)
{
    std::vector<vn_MarkedSide> marked;
    for (int i = 0; mesh->edges && i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        vn_eachLoop(polygon, [&](int first, int last) {
            for (int k = first; k <= last; ++k)
                if (const int edge = polygon.nodes[k].edge)
                    if (const auto set = uint16_t(vn_meshEdge(mesh, edge).flags & VN_EDGE_SET_BY_USER))
                        marked.push_back(
                            {polygon.nodes[k].vertex, polygon.nodes[k < last ? k + 1 : first].vertex, set});
            return true;
        });
    }
    vn_meshFreeLinks(mesh);
    return marked;
}

// A surface that has shrunk may be folded, so that more than two polygons meet at an edge, or several sheets in a
// point. Such sheets are separated.
static void linkMesh(VN_Mesh *mesh, std::vector<vn_MarkedSide> &marked, bool hasShrunk)
{
    if (!hasShrunk) {
        vn_meshLinkMarked(mesh, marked);
        return;
    }
    const vn_SilenceMeshFaults silence;
    if (!vn_meshLinkMarked(mesh, marked) || !VN_validMesh(mesh, /*verbose=*/0))
        vn_meshSeparateSheets(mesh, marked);
}

// ---- Vertices on nearly straight lines

// VN_pointsCosAngle takes every corner between very short edges for straight. So the angle is also compared without
// dividing by the lengths.
static bool isStraight(const VN_Vector &before, const VN_Vector &corner, const VN_Vector &next, float cosine)
{
    const VN_Vector in = corner - before, out = next - corner;
    const float sizes = length(in) * length(out), rounding = 1e-5f * sizes;
    return VN_pointsCosAngle(&before, &corner, &next) > cosine && dot(in, out) >= cosine * sizes - rounding;
}

// Removes vertices on straight lines between two polygons. Vertices on a border stay, and those where an edge mark
// ends.
static void dropStraightVertices(VN_Mesh *mesh, float cosine)
{
    for (int v = 0; v < mesh->nbVertices; ++v) {
        VN_Vertex &vertex = mesh->vertices[v];
        if (vertex.nbNeighbors != 2)
            continue;
        const VN_VertexNeighbor a = vertex.neighbors[0], b = vertex.neighbors[1];
        const auto marksTo = [&](const VN_VertexNeighbor &other) {
            return vn_meshEdge(mesh, other.edge).flags & VN_EDGE_SET_BY_USER;
        };
        if (a.polygon == -1 || b.polygon == -1 || a.polygon == b.polygon || marksTo(a) != marksTo(b) ||
            !isStraight(mesh->vertices[a.vertex].position, vertex.position, mesh->vertices[b.vertex].position,
                        cosine))
            continue;
        for (const int number : {a.polygon, b.polygon}) {
            VN_Polygon &polygon = mesh->polygons[number];
            VN_Node *const end = polygon.nodes + polygon.nbNodes;
            polygon.nbNodes = int(std::remove_if(polygon.nodes, end,
                                                 [&](const VN_Node &corner) { return corner.vertex == v; }) -
                                  polygon.nodes);
        }
    }
}

// Removes vertices without polygons; the others keep their order.
static void dropUnusedVertices(VN_Mesh *mesh, std::vector<vn_MarkedSide> &marked)
{
    std::vector<int32_t> number(size_t(mesh->nbVertices), -1);
    const auto eachCorner = [&](auto visit) {
        for (int i = 0; i < mesh->nbPolygons; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                if (int32_t &vertex = mesh->polygons[i].nodes[k].vertex; vn_meshHasVertex(mesh, vertex))
                    visit(vertex);
    };
    eachCorner([&](int32_t vertex) { number[size_t(vertex)] = 0; });
    int32_t count = 0;
    for (int i = 0; i < mesh->nbVertices; ++i)
        if (number[size_t(i)] == 0) {
            number[size_t(i)] = count;
            mesh->vertices[count++] = mesh->vertices[i];
        }
    eachCorner([&](int32_t &vertex) { vertex = number[size_t(vertex)]; });
    for (vn_MarkedSide &side : marked)
        side = {number[size_t(side.from)], number[size_t(side.to)], side.marks};
    std::fill(mesh->vertices + count, mesh->vertices + mesh->nbVertices, VN_Vertex{});
    mesh->nbVertices = count;
}

// ---- The whole cleanup

void VN_newMeshCleanup(VN_Mesh *mesh, float distance, float angle, int mergeVertices, int mergePolygons,
                       int neighboursOnly)
{
    if (!mesh)
        return;

    vn_throwIfStopped();
    const bool hasShrunk = mergeVertices && distance > 0 && joinVertices(mesh, distance, neighboursOnly);
    std::vector<vn_MarkedSide> marked = unlinkMesh(mesh);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        repairCorners(mesh->polygons[i]);
    vn_throwIfStopped();
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    dropPolygons(mesh, [&](int i) {
        return mesh->polygons[i].nbNodes < 3 ||
               dot(mesh->polygons[i].normal, mesh->polygons[i].normal) < 0.01f;
    });

    const float cosine = std::cos(angle);
    if (mergePolygons && cosine < 1) {
        vn_throwIfStopped();
        linkMesh(mesh, marked, hasShrunk);
        PolygonJoiner(mesh, cosine).join();
        vn_meshFreeLinks(mesh);
    }
    if (cosine < 1) {
        vn_throwIfStopped();
        linkMesh(mesh, marked, hasShrunk);
        dropStraightVertices(mesh, cosine);
        marked = unlinkMesh(mesh);
        dropPolygons(mesh, [&](int i) { return mesh->polygons[i].nbNodes < 3; });
    }
    dropUnusedVertices(mesh, marked);
    vn_throwIfStopped();
    linkMesh(mesh, marked, hasShrunk);
}

void vn_meshCloseSeams(VN_Mesh *mesh, bool neighboursOnly)
{
    VN_Bound box = vn_emptyBound;
    for (int i = 0; i < mesh->nbVertices; ++i)
        vn_include(&box, mesh->vertices[i].position);
    const VN_Vector low = vn_lowOf(box), high = vn_highOf(box), size = high - low;
    const float largest = std::max({size.x, size.y, size.z});
    const float farthest = std::max({-low.x, -low.y, -low.z, high.x, high.y, high.z});

    // The positions of a large surface, or of one far from the origin, are less exact. But a small one far away must
    // not shrink to a point.
    constexpr float fraction = 1e-5f, rounding = 1e-6f, most = 0.001f, mostPart = 1e-4f;
    const float distance = std::max(std::min(most, std::max(fraction * largest, rounding * farthest)),
                                    std::min(mostPart * largest, rounding * farthest));
    if (!(distance > 0))
        return;

    // The cleanup joins vertices in the same place in one round, and needs several for vertices that are only near. So
    // near vertices are moved to the same place first.
    const std::vector<VN_Vector> positions = positionsOf(mesh);
    const PointCells cells(positions, distance);
    std::vector<int32_t> first(size_t(mesh->nbVertices));
    for (int i = 0; i < mesh->nbVertices; ++i) {
        vn_throwIfStopped();
        int32_t &target = first[size_t(i)] = i;
        cells.eachBefore(i, [&](int32_t other, float away) {
            if (other < target && first[size_t(other)] == other && away < distance * distance)
                target = other;
        });
    }
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = mesh->vertices[first[size_t(i)]].position;
    VN_newMeshCleanup(mesh, distance, /*angle=*/0, /*mergeVertices=*/1, /*mergePolygons=*/0, neighboursOnly);
}
