/*
 * Adds vertices, edges and polygons to an existing mesh while keeping its fans, edges and normals
 * consistent. A new vertex can split an edge, a new edge cuts a polygon or joins two of its loops,
 * and a new polygon is linked to those around it. Edges and polygons are checked first, without
 * changing the mesh, and a refusal comes back as a nonzero code. Changes to polygons then go
 * through vn_PolygonRewrite: constructing it unlinks the old polygons, link() puts each one back
 * after a trial on copied fans, and finish() restores edge flags and updates normals once all are
 * linked.
 */
#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <unordered_map>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_fan.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// ---- Adding records

// Returns the index of the first new record, or -1 without memory
template <class Record>
static int append(Record *&row, int32_t &used, int count)
{
    // No capacity is stored: a row is taken to have room for its used count rounded up to 32. With
    // 30 used records, adding 3 makes room(33) = 64 exceed room(30) = 32, so the row grows to 64;
    // adding 2 fits without growing. Code that allocates such a row elsewhere must round in the
    // same way.
    const auto room = [](int64_t records) { return size_t((records + 31) / 32 * 32); };
    if (!row || room(int64_t(used) + count) > room(used)) {
        void *grown = VN_realloc(row, room(int64_t(used) + count) * sizeof(Record));
        // The old row and its count are still valid here, so a failure leaves the mesh usable.
        // After a success the row may have moved, and references to its records taken before are
        // void.
        if (!grown)
            return -1;
        row = static_cast<Record *>(grown);
    }

    std::fill_n(row + used, count, Record{});
    used += count;
    return used - count;
}

int vn_meshAppendVertices(VN_Mesh *mesh, int count)
{
    vn_meshChanged(mesh);
    return append(mesh->vertices, mesh->nbVertices, count);
}

int vn_meshAppendPolygons(VN_Mesh *mesh, int count)
{
    vn_meshChanged(mesh);
    return append(mesh->polygons, mesh->nbPolygons, count);
}

void vn_polygonSetNodes(const VN_Mesh *mesh, VN_Polygon &polygon, const std::vector<VN_Node> &nodes)
{
    VN_Node *row = VN_polygonNodeAllocate(int(nodes.size()));
    if (!row && !nodes.empty())
        return;
    // The old corners are released only after the new row is filled. Without memory the polygon
    // therefore keeps the corners it had. An empty list may come with a null row, which doesn't
    // count as a failure.
    std::copy(nodes.begin(), nodes.end(), row);
    vn_meshFreeCorners(mesh, polygon);
    polygon.nodes = row;
    polygon.nbNodes = int(nodes.size());
}

// ---- Rewriting polygons

// VN_EDGE_HARD is kept only with one of the others
static constexpr uint16_t setByUser = VN_EDGE_SELECTED | VN_EDGE_VISIBLE | VN_EDGE_IS_HARD | VN_EDGE_MODIFIED;

vn_PolygonRewrite::vn_PolygonRewrite(VN_Mesh *rewritten, std::vector<int> polygons) : mesh(rewritten)
{
    std::sort(polygons.begin(), polygons.end());
    // A polygon that is named twice would otherwise be unlinked twice.
    polygons.erase(std::unique(polygons.begin(), polygons.end()), polygons.end());
    for (const int number : polygons)
        for (int i = 0; i < mesh->polygons[number].nbNodes; ++i)
            if (const int corner = mesh->polygons[number].nodes[i].edge) {
                // All edges are noted before the first polygon is unlinked, since they are found
                // again by their vertices and not by number. An edge with only VN_EDGE_HARD is
                // noted with flags 0, while VN_EDGE_HARD with VN_EDGE_SELECTED keeps both. Edges
                // with flags 0 are needed too: finish() recomputes hardness and normals along
                // them.
                const VN_Edge &edge = vn_meshEdge(mesh, corner);
                const bool byHand = edge.flags & setByUser & ~VN_EDGE_HARD;
                edges.push_back({edge.vertex1, edge.vertex2, uint16_t(byHand ? edge.flags & setByUser : 0)});
            }
    for (const int number : polygons)
        meshRemoveIPolygon(mesh, number, VN_ONLY_UNLINK_POLYGON);
}

// Returns whether the fan of a vertex stays valid with a corner a, c, b. A fan is either one closed ring or a set of
// open runs. So a vertex can't have polygons all around and others besides, as where two solids touch in a corner.
static bool staysFan(const VN_Vertex &vertex, int a, int b)
{
    const int count = vertex.nbNeighbors;
    const auto before = [=](int i) { return (i + count - 1) % count; };
    const auto isEnd = [&](int i) { return vertex.neighbors[i].polygon == -1; };
    int ends = 0;
    for (int i = 0; i < count; ++i)
        ends += isEnd(i);
    // An empty fan takes any corner. A fan without an end is a closed ring and takes none.
    if (count == 0 || ends == 0)
        return count == 0;

    const int atA = vn_fanFind(vertex, a), atB = vn_fanFind(vertex, b);
    // With a == b the corner goes all the way around the vertex, so there can't be any neighbor
    // but this one.
    if (a == b)
        return atA >= 0 && count == 1;
    // Joining two runs or extending one closes nothing, and closing the only run gives a valid
    // ring. What remains is a fan of several runs with both neighbors in it.
    if (atA < 0 || atB < 0 || ends == 1)
        return true;
    // Goes back from b to the start of its run. If a is that start, the corner would close this
    // run beside the others. With the runs (0, 1) and (2, 3), b at 1 and a at 0 is refused, but b
    // at 1 and a at 2 joins the two runs.
    int start = atB;
    while (!isEnd(before(start)))
        start = before(start);
    return start != atA;
}

namespace
{
// For copies of fans that already have enough room
struct TrialRoom {
    // Moves the entries from `index` on back by `count`, from the last to the first as the ranges
    // overlap. The array must already have the room, which addCorner provides.
    static bool makeRoom(VN_Vertex &vertex, int index, int count)
    {
        VN_VertexNeighbor *fan = vertex.neighbors;
        std::copy_backward(fan + index, fan + vertex.nbNeighbors, fan + vertex.nbNeighbors + count);
        vertex.nbNeighbors += count;
        return true;
    }
    // On trial, any polygon that already runs along the edge in this direction is a reason to
    // refuse.
    static bool collides(int, int other, int, int) { return other != -1; }
};

// Copies of fans, in which a polygon is tried out corner by corner
struct FansOnTrial {
    const VN_Mesh *mesh;
    // By vertex. A copy stays for the whole trial, so when a polygon passes a vertex more than
    // once, its later corners are tried against a fan that has the earlier ones.
    std::unordered_map<int, std::vector<VN_VertexNeighbor>> fans;

    bool addCorner(int polygon, int a, int c, int b); // false: the fan of c can't have it
};
} // namespace

bool FansOnTrial::addCorner(int polygon, int a, int c, int b)
{
    const VN_Vertex &original = mesh->vertices[c];
    const auto [entry, isNew] = fans.try_emplace(c);
    std::vector<VN_VertexNeighbor> &fan = entry->second;
    if (isNew)
        fan.assign(original.neighbors, original.neighbors + original.nbNeighbors);

    VN_Vertex vertex = {};
    vertex.nbNeighbors = int(fan.size());
    // Two entries are the most that vn_fanLink asks for, when it starts a new run. The count is
    // taken before and the pointer after, because resizing changes both. A fan of 3 entries gets
    // room for 5 and is cut back to 4 below if its run was extended by one, or to 3 if the corner
    // was refused.
    fan.resize(fan.size() + 2);
    vertex.neighbors = fan.data();
    const bool fits = staysFan(vertex, a, b) && vn_fanLink(vertex, polygon, a, c, b, TrialRoom{}).b >= 0;
    fan.resize(size_t(vertex.nbNeighbors));
    return fits;
}

// Returns whether a polygon can be linked: no other polygon runs along one of its edges in the same direction, and the
// fans of its corners accept it. Linking it in part would take edges away from the other polygon.
static bool canLink(const VN_Mesh *mesh, int number)
{
    const VN_Polygon &polygon = mesh->polygons[number];
    const VN_Node *nodes = polygon.nodes;
    FansOnTrial fans = {mesh, {}};
    return vn_eachLoop(polygon, [&](int first, int last) {
        // Neighbors wrap around within the loop: in a loop of corners 0 to 3, corner 0 lies
        // between 3 and 1.
        for (int i = first; i <= last; ++i)
            if (!fans.addCorner(number, nodes[i > first ? i - 1 : last].vertex, nodes[i].vertex,
                                nodes[i < last ? i + 1 : first].vertex))
                return false;
        return true;
    });
}

bool vn_PolygonRewrite::link(int polygon)
{
    if (!canLink(mesh, polygon))
        return false;
    // The trial has changed nothing, so a refusal above needs no undoing. An insertion that fails
    // is taken back by unlinking. Only polygons that were linked get into `linked`, which finish()
    // updates.
    if (!vn_meshInsertIPolygon(mesh, polygon)) {
        meshRemoveIPolygon(mesh, polygon, VN_ONLY_UNLINK_POLYGON);
        return false;
    }
    linked.push_back(polygon);
    return true;
}

// Call it after the last link(), since edges are looked up as they are then. An edge that no
// longer exists loses its flags. The normals at its ends are still computed, because these
// vertices may not belong to any linked polygon now.
void vn_PolygonRewrite::finish()
{
    const bool cornerNormals = mesh->flags & VN_MESH_CREASED;
    vn_meshUpdateAround(mesh, linked, cornerNormals);
    for (const Edge &edge : edges) {
        if (const int number = abs(vn_meshFindEdge(mesh, edge.vertex1, edge.vertex2))) {
            vn_meshEdge(mesh, number).flags |= edge.flags;
            VN_meshComputeHardEdge(mesh, number);
        }
        if (cornerNormals) {
            VN_meshComputesVertexNormal(mesh, edge.vertex1);
            VN_meshComputesVertexNormal(mesh, edge.vertex2);
        }
    }
}

// ---- Vertices

static uint32_t mixColors(uint32_t a, uint32_t b, float t)
{
    // Each of the four bytes is mixed by itself. t must be from 0 to 1, or a result could spill
    // into the next byte. Halfway between 0 and 255 is 127.5, which rounds to 128.
    uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const float from = float(a >> shift & 0xff), to = float(b >> shift & 0xff);
        mixed |= uint32_t(std::lround(from + t * (to - from))) << shift;
    }
    return mixed;
}

// Inserts a corner on an edge of a polygon. The polygon then runs along the edges `first` and `second` instead.
static void splitSide(VN_Mesh *mesh, int number, int edge, int vertex, int first, int second, float t)
{
    if (number == -1)
        return;
    VN_Polygon &polygon = mesh->polygons[number];
    std::vector<VN_Node> nodes(polygon.nodes, polygon.nodes + polygon.nbNodes);
    vn_eachLoop(polygon, [&](int from, int to) {
        for (int i = from; i <= to; ++i) {
            // The sign of `edge` tells the direction, so a polygon that runs along both sides of
            // the edge is split once for each side. Splitting edge 7 into 7 and 12 turns the edges
            // 5, 7, 9 of a triangle into 5, 7, 12, 9.
            if (polygon.nodes[i].edge != edge)
                continue;
            const VN_Node &a = polygon.nodes[i], &b = polygon.nodes[i < to ? i + 1 : from];
            nodes[size_t(i)].edge = first;
            // After the last corner of a loop, the new one goes in at to + 1, which still is ahead
            // of the separator of the next loop. a and b refer to the polygon's own row, so they
            // survive the insertion.
            nodes.insert(nodes.begin() + i + 1,
                         VN_Node{vertex, second, a.normal + (b.normal - a.normal) * t, a.u + t * (b.u - a.u),
                                 a.v + t * (b.v - a.v), mixColors(a.color, b.color, t)});
            return false;
        }
        return true;
    });
    vn_polygonSetNodes(mesh, polygon, nodes);
}

static void renameNeighbor(VN_Vertex &vertex, int edge, int newEdge, int newVertex)
{
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        if (vertex.neighbors[i].edge == edge) {
            vertex.neighbors[i].edge = newEdge;
            vertex.neighbors[i].vertex = newVertex;
        }
}

// Splits an edge. It now ends at the new vertex, and a new edge leads on from there.
static void splitEdge(VN_Mesh *mesh, int edge, int number)
{
    // A copy, since the record's second vertex is replaced below while the former one is still
    // needed.
    const VN_Edge old = vn_meshEdge(mesh, edge);
    VN_Vertex &vertex = mesh->vertices[number];
    auto *fan = static_cast<VN_VertexNeighbor *>(VN_calloc(4, sizeof(VN_VertexNeighbor)));
    const int rest = fan ? vn_meshNewEdge(mesh, number, old.vertex2, old.polygon1, old.polygon2) : 0;
    // Both allocations come before any change to the edge. If one fails, the edge stays whole and
    // the new vertex stays without neighbors.
    if (!rest) {
        free(fan);
        return;
    }

    vn_meshEdge(mesh, rest).flags = old.flags;
    vn_meshEdge(mesh, edge).vertex2 = number;
    // Seen from the new vertex, the first half leads backwards, hence -edge and the polygon on the
    // other side. Each of the two polygons fills the angle on its side, so the entries form a
    // ring; a side without a polygon has -1 and leaves it open.
    fan[0] = {old.vertex1, -edge, old.polygon2};
    fan[1] = {old.vertex2, rest, old.polygon1};
    vertex.neighbors = fan;
    vertex.nbNeighbors = 2;
    renameNeighbor(mesh->vertices[old.vertex1], edge, edge, number);
    renameNeighbor(mesh->vertices[old.vertex2], -edge, -rest, number);

    const VN_Vector &from = mesh->vertices[old.vertex1].position, &to = mesh->vertices[old.vertex2].position;
    const float total = length(to - from);
    // The share of the edge before the new vertex, by distance, for mixing the corner values. At
    // 2.5 of a length of 10, t is 0.25, and the second polygon, which runs the other way, gets
    // 0.75. An edge without length gives 0, and a vertex farther away than the end counts as the
    // end.
    const float t = total > 0 ? std::min(length(vertex.position - from) / total, 1.0f) : 0;
    splitSide(mesh, old.polygon1, edge, number, edge, rest, t);
    splitSide(mesh, old.polygon2, -edge, number, -rest, -edge, 1 - t);

    std::vector<int> changed;
    for (const int polygon : {old.polygon1, old.polygon2})
        if (polygon != -1)
            changed.push_back(polygon);
    vn_meshUpdateAround(mesh, changed, /*cornerNormals=*/false); // corner normals are already there
}

void VN_addVertexToMesh(VN_Mesh *mesh, VN_Vector position, int edge)
{
    const int number = mesh ? vn_meshAppendVertices(mesh, 1) : -1;
    if (number < 0)
        return;

    mesh->vertices[number].position = position;
    // The third vertex of a mesh without polygons makes the first triangle, and `edge` is ignored
    // then.
    if (mesh->nbVertices == 3 && mesh->nbPolygons == 0) {
        if (vn_meshAppendPolygons(mesh, 1) < 0)
            return;
        VN_polygonInitialize(&mesh->polygons[0], 3, 0, 1, 2);
        VN_meshUpdate(mesh);
        return;
    }

    // Edges are numbered from 1. Any other number, such as 0, adds a vertex that is not connected
    // to anything.
    if (edge >= 1 && edge <= mesh->nbEdges)
        splitEdge(mesh, edge, number);
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
}

// ---- Edges

namespace
{
// Finds out whether and how a new edge between two vertices cuts a polygon, which is flattened for this
class CutFinder
{
  public:
    CutFinder(const VN_Mesh *mesh, int number) : polygon(mesh->polygons[number])
    {
        flat.project(mesh, polygon);
        vn_eachLoop(polygon, [&](int first, int last) {
            loops.push_back({first, last});
            return true;
        });
    }

    int find(int a, int b, vn_PolygonCut *cut) const;

  private:
    struct Loop {
        int first, last;
        int next(int corner) const { return corner < last ? corner + 1 : first; }
        int before(int corner) const { return corner > first ? corner - 1 : last; }
    };
    struct CornerIndex {
        int corner = -1;
        int loop = -1;
    };

    const VN_Vector &at(int corner) const { return flat.points[size_t(flat.indices[size_t(corner)])]; }
    bool crosses(const VN_Vector &from, const VN_Vector &to) const;
    bool opensTowards(const Loop &loop, int corner, const VN_Vector &target) const;
    CornerIndex findCorner(int vertex, const VN_Vector &target) const;
    std::vector<int> walk(const Loop &loop, int from, int to) const;
    bool contains(const std::vector<int> &corners, int corner) const;
    double area(const std::vector<int> &corners) const;
    void addHole(std::vector<int> &corners, const Loop &hole) const;

    // Refers to the mesh's own record, so a finder must not outlive a change to the row of
    // polygons.
    const VN_Polygon &polygon;
    VN_FlatPolygon flat;
    std::vector<Loop> loops; // the outer loop first
};

// Returns whether a point lies on a line, but for rounding, and not at one of its ends
static bool liesBetween(const VN_Vector &position, const VN_Vector &from, const VN_Vector &to)
{
    const double alongX = double(to.x) - from.x, alongY = double(to.y) - from.y;
    const double x = double(position.x) - from.x, y = double(position.y) - from.y;
    const double squaredLength = alongX * alongX + alongY * alongY, projection = alongX * x + alongY * y;
    // Both products below are distances multiplied by the line's length, so this stands for a
    // distance of 1e-5 of that length. For a line of length 100 the tolerance is 0.1, which is
    // 0.001 from the line or from its ends.
    const double tolerance = 1e-5 * squaredLength;
    return projection > tolerance && projection < squaredLength - tolerance &&
           std::fabs(alongX * y - alongY * x) <= tolerance;
}

// Also refuses an edge that would pass over a vertex or along existing sides, since the polygon has no area between
// them.
bool CutFinder::crosses(const VN_Vector &from, const VN_Vector &to) const
{
    for (const Loop &loop : loops)
        for (int i = loop.first; i <= loop.last; ++i)
            if (VN_segmentIntersect(&from, &to, &at(i), &at(loop.next(i))) || liesBetween(at(i), from, to))
                return true;
    return false;
}

// Returns whether the target lies within the polygon's angle at the corner: between the next and the previous side,
// turning left.
bool CutFinder::opensTowards(const Loop &loop, int corner, const VN_Vector &target) const
{
    const VN_Vector &here = at(corner), &next = at(loop.next(corner)), &before = at(loop.before(corner));
    // Both sides lie on each other here, so the turn computed below would be 0 and refuse nearly
    // every target.
    if (polygon.nodes[loop.next(corner)].vertex == polygon.nodes[loop.before(corner)].vertex)
        return true; // the end of a line that leads into the polygon

    const auto angleTo = [&](const VN_Vector &p) {
        return std::atan2(double(p.y) - here.y, double(p.x) - here.x);
    };
    const double start = angleTo(next);
    const auto turn = [&](const VN_Vector &p) {
        const double angle = angleTo(p) - start;
        // Brings the turn into the range from 0 to a full circle. With the next side at 350
        // degrees and the target at 10, the difference of -340 becomes 20.
        return angle < 0 ? angle + 2 * M_PI : angle;
    };
    return turn(target) <= turn(before);
}

// A vertex can have several corners in one polygon, for example where a line leads into it. Only a
// corner whose angle holds the target can be the end of the cut.
CutFinder::CornerIndex CutFinder::findCorner(int vertex, const VN_Vector &target) const
{
    for (size_t loop = 0; loop < loops.size(); ++loop)
        for (int i = loops[loop].first; i <= loops[loop].last; ++i)
            if (polygon.nodes[i].vertex == vertex && opensTowards(loops[loop], i, target))
                return {i, int(loop)};
    return {};
}

// Returns the corners from `from` to `to`, both included; if they are the same, the whole loop with this corner at both
// ends
std::vector<int> CutFinder::walk(const Loop &loop, int from, int to) const
{
    std::vector<int> corners = {from};
    // Starting behind `from` lets equal ends go all the way around. In a loop of corners 0 to 3,
    // walking from 2 to 1 gives 2, 3, 0, 1, and from 1 to 1 gives 1, 2, 3, 0, 1.
    for (int i = loop.next(from); i != to; i = loop.next(i))
        corners.push_back(i);
    corners.push_back(to);
    return corners;
}

bool CutFinder::contains(const std::vector<int> &corners, int corner) const
{
    std::vector<int> indices;
    for (const int i : corners)
        indices.push_back(i == -1 ? -1 : flat.indices[size_t(i)]);
    return vn_pointInLoops(at(corner), flat.points.data(), int(indices.size()), indices.data());
}

// Returns twice the area, positive if the corners turn left: the unit square 0,0 1,0 1,1 0,1 gives
// 2. `corners` must not have separators, as -1 is no valid corner for at().
double CutFinder::area(const std::vector<int> &corners) const
{
    double sum = 0;
    for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
        const VN_Vector &p = at(corners[before]), &q = at(corners[i]);
        sum += (double(p.x) - q.x) * (double(p.y) + q.y);
    }
    return sum;
}

void CutFinder::addHole(std::vector<int> &corners, const Loop &hole) const
{
    corners.push_back(-1);
    for (int i = hole.first; i <= hole.last; ++i)
        corners.push_back(i);
}

int CutFinder::find(int a, int b, vn_PolygonCut *cut) const
{
    const auto pointOf = [&](int vertex) {
        int corner = 0;
        // Has no bound, so the polygon must have both vertices. vn_findPolygonCut makes sure of
        // this.
        while (polygon.nodes[corner].vertex != vertex)
            ++corner;
        return at(corner);
    };
    const VN_Vector from = pointOf(a), to = pointOf(b);
    if (crosses(from, to))
        return VN_EDGE_CROSSES;

    CornerIndex start = findCorner(a, to), end = findCorner(b, from);
    if (start.corner < 0 || end.corner < 0)
        return VN_EDGE_OUTSIDE;
    // Loops lie one after the other, so this also puts the outer loop first if only one end is on
    // it. A start.loop other than 0 therefore means that both ends are on holes.
    if (end.corner < start.corner)
        std::swap(start, end);

    const Loop &loop = loops[size_t(start.loop)], &other = loops[size_t(end.loop)];
    std::vector<int> &kept = cut->kept, &made = cut->made;
    if (start.loop != end.loop) {
        // The polygon runs to the other loop, around it, and back
        kept = walk(loop, start.corner, start.corner);
        // With an outer loop 0 to 3 and a hole 5 to 7, a cut from 1 to 6 gives 1, 2, 3, 0, 1, 6,
        // 7, 5, 6. The new edge is passed twice, once each way, and no second polygon arises.
        const std::vector<int> around = walk(other, end.corner, end.corner);
        kept.insert(kept.end(), around.begin(), around.end());
        made.clear();
    } else {
        // In a loop 0 to 5, a cut from 1 to 4 keeps 1, 2, 3, 4 and makes 4, 5, 0, 1. The two parts
        // run along the new edge in opposite directions.
        kept = walk(loop, start.corner, end.corner);
        made = walk(loop, end.corner, start.corner);
        // If both corners belong to a hole, one part is the area beside the hole and the other one is the hole.
        if (start.loop != 0 && area(kept) > 0)
            std::swap(kept, made);
    }
    if (start.loop != 0) {
        std::vector<int> hole = {-1};
        hole.insert(hole.end(), kept.begin(), kept.end());
        // The outer loop must stay the first one, so the changed hole goes behind it. walk()
        // returns the first corner at both ends, and the second one is dropped.
        kept = walk(loops[0], loops[0].first, loops[0].first);
        kept.pop_back();
        kept.insert(kept.end(), hole.begin(), hole.end());
    }

    // A copy, because `made` grows by the holes that are added to it, while holes are to be tested
    // against its outline alone. One corner is enough for the test, since crosses() has ruled out
    // that the cut passes through a hole.
    const std::vector<int> pocket = made;
    for (size_t i = 1; i < loops.size(); ++i)
        if (int(i) != start.loop && int(i) != end.loop)
            addHole(!pocket.empty() && contains(pocket, loops[i].first) ? made : kept, loops[i]);
    return 0;
}
} // namespace

int vn_findPolygonCut(const VN_Mesh *mesh, int a, int b, vn_PolygonCut *cut)
{
    VN_CHECK(vn_meshHasVertex(mesh, a) && vn_meshHasVertex(mesh, b) && a != b);
    if (vn_meshFindEdge(mesh, a, b))
        return VN_EDGE_EXISTS;

    // Two polygons may both have the two vertices. The first one that has room for the edge is cut.
    int refusal = VN_EDGE_APART;
    const VN_Vertex &vertex = mesh->vertices[a];
    for (int i = 0; i < vertex.nbNeighbors; ++i) {
        // Written for every candidate, so *cut is only meaningful if the result is 0.
        cut->polygon = vertex.neighbors[i].polygon;
        if (cut->polygon == -1 || !vn_polygonCorner(mesh->polygons[cut->polygon], b))
            continue;
        const int result = CutFinder(mesh, cut->polygon).find(a, b, cut);
        if (result == 0)
            return 0;
        // Keeps the reason from the first polygon that has both vertices. VN_EDGE_APART remains
        // only if there is none.
        if (refusal == VN_EDGE_APART)
            refusal = result;
    }
    return refusal;
}

void vn_cutPolygon(VN_Mesh *mesh, const vn_PolygonCut &cut)
{
    // Comes first because it can move the polygons, which `polygon` below refers to, and because
    // nothing has been unlinked yet if memory runs out. The corner numbers in `cut` refer to the
    // polygon's present nodes, so the mesh must not change between finding a cut and making it.
    const int made = cut.made.empty() ? -1 : vn_meshAppendPolygons(mesh, 1);
    if (!cut.made.empty() && made < 0)
        return;

    vn_PolygonRewrite rewrite(mesh, {cut.polygon});
    VN_Polygon &polygon = mesh->polygons[cut.polygon];
    // The nodes of both parts are taken from this copy, as the polygon's own row is replaced
    // first. Corners at the ends of the cut go into both parts with their texture coordinates and
    // colors.
    const std::vector<VN_Node> old(polygon.nodes, polygon.nodes + polygon.nbNodes);
    const auto nodesOf = [&](const std::vector<int> &corners) {
        std::vector<VN_Node> nodes;
        for (const int i : corners)
            nodes.push_back(i == -1 ? VN_Node{-1, 0, {}, 0, 0, VN_CORNER_GREY} : old[size_t(i)]);
        return nodes;
    };

    vn_polygonSetNodes(mesh, polygon, nodesOf(cut.kept));
    rewrite.link(cut.polygon);
    if (made >= 0) {
        mesh->polygons[made].flags = polygon.flags;
        mesh->polygons[made].material = polygon.material;
        vn_polygonSetNodes(mesh, mesh->polygons[made], nodesOf(cut.made));
        rewrite.link(made);
    }
    rewrite.finish();
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
}

int vn_addEdgeToMesh(VN_Mesh *mesh, int a, int b)
{
    vn_PolygonCut cut;
    const int refusal = vn_findPolygonCut(mesh, a, b, &cut);
    if (refusal == 0)
        vn_cutPolygon(mesh, cut);
    return refusal;
}

// ---- Polygons

// A neighbour must run through the shared vertices in the opposite order, and have all of them in one loop.
static int checkNeighbor(const VN_Polygon &neighbor, const std::vector<int> &vertices)
{
    int refusal = 0, loopWithHits = -1;
    vn_eachLoop(neighbor, [&](int first, int last) {
        int start = -1, before = 0;
        for (const int vertex : vertices) {
            int corner = first;
            while (corner <= last && neighbor.nodes[corner].vertex != vertex)
                ++corner;
            if (corner > last)
                continue;

            if (loopWithHits != -1 && loopWithHits != first)
                refusal = VN_POLYGON_TWO_LOOPS;
            loopWithHits = first;
            if (start < 0) {
                start = before = corner;
                continue;
            }
            // Corners behind the first hit count as lying before it, so a walk in the opposite
            // direction gives falling numbers across the loop's end. In a loop 0 to 3, hits at 1,
            // 0, 3 become 1, 0, -1 and pass. Hits at 1, 2, 3 become 1, -2, -1, and the rise to -1
            // is refused.
            const int index = corner > start ? corner - (last - first + 1) : corner;
            if (index >= before && !refusal)
                refusal = VN_POLYGON_WRONG_WAY;
            before = index;
        }
        return refusal == 0;
    });
    return refusal;
}

int vn_checkNewPolygon(const VN_Mesh *mesh, const std::vector<int> &vertices)
{
    std::vector<int> neighbors;
    for (const int number : vertices) {
        if (number == -1)
            continue;
        const VN_Vertex &vertex = mesh->vertices[number];
        bool isOpen = vertex.nbNeighbors == 0;
        for (int i = 0; i < vertex.nbNeighbors; ++i) {
            isOpen |= vertex.neighbors[i].polygon == -1;
            neighbors.push_back(vertex.neighbors[i].polygon);
        }
        // The vertex has neighbors but no entry without a polygon, so it is surrounded completely.
        if (!isOpen)
            return VN_POLYGON_CLOSED;
    }

    std::sort(neighbors.begin(), neighbors.end());
    neighbors.erase(std::unique(neighbors.begin(), neighbors.end()), neighbors.end());
    for (const int neighbor : neighbors)
        if (const int refusal = neighbor == -1 ? 0 : checkNeighbor(mesh->polygons[neighbor], vertices))
            return refusal;

    // Two shared vertices have no order, so the direction of the edge between them is checked.
    for (size_t i = 0, before = vertices.size() - 1; i < vertices.size(); before = i++)
        if (const int edge = vn_meshFindEdge(mesh, vertices[before], vertices[i])) {
            const VN_Edge &record = vn_meshEdge(mesh, edge);
            // A positive number means that the new polygon would run from the edge's first vertex
            // to its second, which is the side of polygon1; a negative one means the side of
            // polygon2. That side must be free.
            if ((edge > 0 ? record.polygon1 : record.polygon2) != -1)
                return VN_POLYGON_WRONG_WAY;
        }

    FansOnTrial fans = {mesh, {}};
    const size_t count = vertices.size();
    // nbPolygons is the number the new polygon would get. This trial finds vertices where each
    // edge is free but the corner would close one run beside others.
    for (size_t i = 0; i < count; ++i)
        if (vertices[i] != -1 && !fans.addCorner(mesh->nbPolygons, vertices[(i + count - 1) % count],
                                                 vertices[i], vertices[(i + 1) % count]))
            return VN_POLYGON_CLOSED;
    return 0;
}

int vn_addPolygonToMesh(VN_Mesh *mesh, const std::vector<int> &vertices)
{
    VN_CHECK(vertices.size() >= 3);
    if (const int refusal = vn_checkNewPolygon(mesh, vertices))
        return refusal;

    const int number = vn_meshAppendPolygons(mesh, 1);
    if (number < 0)
        return VN_POLYGON_WRONG_WAY;
    std::vector<VN_Node> nodes;
    for (const int vertex : vertices)
        nodes.push_back({vertex, 0, {}, 0, 0, VN_CORNER_GREY});
    VN_Polygon &polygon = mesh->polygons[number];
    vn_polygonSetNodes(mesh, polygon, nodes);

    // Nothing is unlinked here; the rewrite only serves to link the new polygon and update around
    // it.
    vn_PolygonRewrite rewrite(mesh, {});
    const bool isLinked = rewrite.link(number);
    if (!isLinked)
        vn_meshCompressPolygonsArray(mesh, number);
    rewrite.finish();
    // Without VN_MESH_CREASED, finish() leaves out corner normals, so the corners get the normal
    // of the polygon. This has to wait until finish() has updated that normal.
    if (isLinked && !(mesh->flags & VN_MESH_CREASED))
        for (int i = 0; i < polygon.nbNodes; ++i)
            polygon.nodes[i].normal = polygon.normal;
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    return isLinked ? 0 : VN_POLYGON_WRONG_WAY;
}
