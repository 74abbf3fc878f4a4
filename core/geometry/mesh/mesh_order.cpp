#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/long_work.h"

// Orients polygons consistently. Each side of a polygon gets at most one partner: the side of the polygon that
// continues the surface there. The surface is then put together from these pairs, and parts that no pair connects are
// separated. A side has the number of the corner where it begins; corners are numbered through all polygons, separators
// included.

static uint64_t pairKey(int a, int b)
{
    return uint64_t(uint32_t(a)) << 32 | uint32_t(b);
}

enum Orientation : bool { LIKE_FIRST_POLYGON, LIKE_MOST_POLYGONS };

struct Orderer {
    const VN_Mesh *mesh;
    std::vector<int> first;               // by polygon: its first corner
    std::vector<int> owner;               // by corner: its polygon
    std::vector<int> vertex;              // by corner: the vertex in the source; -1: a separator
    std::vector<int> next;                // by corner: the next corner of the loop
    std::vector<int> edge;                // by side: index in `unpaired`
    std::vector<std::vector<int>> unpaired; // by edge: its sides that have no partner yet
    std::vector<int> partner;             // by side: its partner, or -1
    std::vector<char> visited, reversed;  // by polygon
    std::vector<int> resultVertex;        // by corner: the vertex in the result
    std::vector<int> copies;              // sources of the new vertices, which follow mesh->nbVertices

    Orderer(const VN_Mesh *source, bool byMost);
    void findCorners();
    void findEdges();
    int findPartner(int side);
    void orient(bool byMost);
    void assignVertices();
    bool cutDoubleEdges();
    VN_Mesh *build(bool withNormals = false) const; // withNormals: copies the corner normals
    std::vector<vn_MarkedSide> markedSides() const; // with the vertex numbers of the result

    bool runsUp(int side) const
    {
        return (vertex[size_t(side)] < vertex[size_t(next[size_t(side)])]) !=
               bool(reversed[size_t(owner[size_t(side)])]);
    }
    bool cutSide(int side)
    {
        const int other = partner[size_t(side)];
        if (other == -1)
            return false;
        partner[size_t(side)] = partner[size_t(other)] = -1;
        return true;
    }
    int before(int side) const
    {
        int corner = side;
        while (next[size_t(corner)] != side)
            corner = next[size_t(corner)];
        return corner;
    }
};

Orderer::Orderer(const VN_Mesh *source, bool byMost) : mesh(source)
{
    findCorners();
    findEdges();
    orient(byMost);
    do
        assignVertices();
    while (cutDoubleEdges());
}

// Polygons with invalid vertex numbers lose their corners.
void Orderer::findCorners()
{
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const int start = int(vertex.size());
        first.push_back(start);
        const bool isSound =
            std::all_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &corner) {
                return corner.vertex == -1 || vn_meshHasVertex(mesh, corner.vertex);
            });
        if (!isSound)
            continue;

        for (int k = 0; k < polygon.nbNodes; ++k) {
            vertex.push_back(polygon.nodes[k].vertex);
            next.push_back(start + k + 1);
            owner.push_back(i);
        }
        vn_eachLoop(polygon, [&](int from, int to) {
            next[size_t(start + to)] = start + from;
            return true;
        });
    }
    first.push_back(int(vertex.size()));
    edge.assign(vertex.size(), -1);
    partner.assign(vertex.size(), -1);
    visited.assign(size_t(mesh->nbPolygons), 0);
    reversed = visited;
}

void Orderer::findEdges()
{
    std::unordered_map<uint64_t, int> known;
    known.reserve(vertex.size() / 2);
    for (size_t side = 0; side < vertex.size(); ++side) {
        vn_throwIfStopped();
        const int from = vertex[side], to = from == -1 ? -1 : vertex[size_t(next[side])];
        if (from == to)
            continue; // a separator, or a repeated corner
        const auto [entry, isNew] =
            known.try_emplace(pairKey(std::min(from, to), std::max(from, to)), int(unpaired.size()));
        if (isNew)
            unpaired.emplace_back();
        edge[side] = entry->second;
        unpaired[size_t(entry->second)].push_back(int(side));
    }
}

// Looks for a side of another polygon that runs in the opposite direction, or belongs to a polygon that can still be
// reversed. If there is none, or if too many polygons meet here, the side stays without partner.
int Orderer::findPartner(int side)
{
    if (partner[size_t(side)] != -1 || edge[size_t(side)] == -1)
        return partner[size_t(side)];

    std::vector<int> &others = unpaired[size_t(edge[size_t(side)])];
    int result = -1;
    for (const int other : others) {
        if (owner[size_t(other)] == owner[size_t(side)])
            continue;
        if (runsUp(other) != runsUp(side)) {
            result = other;
            break;
        }
        if (!visited[size_t(owner[size_t(other)])])
            result = other;
    }
    std::erase_if(others, [&](int other) { return other == side || other == result; });
    if (result != -1) {
        partner[size_t(side)] = result;
        partner[size_t(result)] = side;
    }
    return result;
}

// Searches each connected part, depth first. Its first polygon keeps its orientation. byMost: the whole part is
// reversed if more than half of it was.
void Orderer::orient(bool byMost)
{
    std::vector<int> path; // for each polygon on the path, the next side to look at
    std::vector<int> connected;
    const auto enter = [&](int polygon) {
        visited[size_t(polygon)] = 1;
        connected.push_back(polygon);
        path.push_back(first[size_t(polygon)]);
    };

    for (int start = 0; start < mesh->nbPolygons; ++start) {
        if (visited[size_t(start)] || first[size_t(start)] == first[size_t(start) + 1])
            continue;
        connected.clear();
        enter(start);
        while (!path.empty()) {
            vn_throwIfStopped();
            const int side = path.back()++;
            const int polygon = owner[size_t(side)];
            if (path.back() == first[size_t(polygon) + 1])
                path.pop_back();
            const int other = findPartner(side);
            if (other == -1 || visited[size_t(owner[size_t(other)])])
                continue;
            if (runsUp(other) == runsUp(side))
                reversed[size_t(owner[size_t(other)])] = 1;
            enter(owner[size_t(other)]);
        }

        const auto isReversed = [&](int polygon) { return reversed[size_t(polygon)] != 0; };
        if (byMost && 2 * std::ranges::count_if(connected, isReversed) > std::ssize(connected))
            for (const int polygon : connected)
                reversed[size_t(polygon)] = !reversed[size_t(polygon)];
    }
}

// Corners that are connected by pairs of sides share a vertex. The first such group keeps the old vertex, others get
// copies.
void Orderer::assignVertices()
{
    std::vector<int> group(vertex.size());
    std::iota(group.begin(), group.end(), 0);
    const auto leader = [&](int corner) {
        while (group[size_t(corner)] != corner)
            corner = group[size_t(corner)] = group[size_t(group[size_t(corner)])];
        return corner;
    };
    const auto join = [&](int a, int b) {
        a = leader(a);
        b = leader(b);
        group[size_t(std::max(a, b))] = std::min(a, b);
    };

    for (int side = 0; side < int(vertex.size()); ++side) {
        const int other = partner[size_t(side)];
        if (other < side)
            continue;
        const int end = next[size_t(side)], otherEnd = next[size_t(other)];
        const bool opposite = vertex[size_t(side)] == vertex[size_t(otherEnd)];
        join(side, opposite ? otherEnd : other);
        join(end, opposite ? other : otherEnd);
    }

    vn_throwIfStopped();
    resultVertex = vertex;
    copies.clear();
    std::vector<char> isTaken(size_t(mesh->nbVertices), 0);
    for (int corner = 0; corner < int(vertex.size()); ++corner) {
        const int source = vertex[size_t(corner)];
        if (source == -1)
            continue;
        if (const int lead = leader(corner); lead < corner) {
            resultVertex[size_t(corner)] = resultVertex[size_t(lead)];
        } else if (isTaken[size_t(source)]) {
            resultVertex[size_t(corner)] = mesh->nbVertices + int(copies.size());
            copies.push_back(source);
        }
        isTaken[size_t(source)] = 1;
    }
}

// Sheets that meet along an edge may still be connected beyond both of its ends. Then one of them is separated from
// its neighbours there. Returns true if this was done, and the vertices have to be assigned again
bool Orderer::cutDoubleEdges()
{
    bool hasCut = false;
    std::unordered_set<uint64_t> known;
    known.reserve(vertex.size());
    for (int side = 0; side < int(vertex.size()); ++side) {
        vn_throwIfStopped();
        if (edge[size_t(side)] == -1)
            continue;
        const int end = next[size_t(side)];
        const bool isReversed = reversed[size_t(owner[size_t(side)])];
        const auto vertexAt = [&](int corner) { return resultVertex[size_t(corner)]; };
        if (known.insert(pairKey(vertexAt(isReversed ? end : side), vertexAt(isReversed ? side : end)))
                .second)
            continue;

        bool isSeparated = false;
        for (const int sheet : {side, partner[size_t(side)]})
            if (sheet != -1) {
                isSeparated |= cutSide(before(sheet));
                isSeparated |= cutSide(next[size_t(sheet)]);
            }
        hasCut |= isSeparated || cutSide(side); // the last call is for polygons with only two corners
    }
    return hasCut;
}

VN_Mesh *Orderer::build(bool withNormals) const
{
    VN_Mesh *ordered = VN_meshAllocate();
    if (!ordered)
        return nullptr;

    const int nbVertices = mesh->nbVertices + int(copies.size());
    ordered->vertices = VN_vertexAllocate(nbVertices);
    ordered->nbVertices = ordered->vertices ? nbVertices : 0;
    for (int i = 0; i < ordered->nbVertices; ++i) {
        const VN_Vertex &source =
            mesh->vertices[i < mesh->nbVertices ? i : copies[size_t(i - mesh->nbVertices)]];
        ordered->vertices[i].position = source.position;
        ordered->vertices[i].flags = source.flags;
    }

    ordered->polygons = VN_polygonAllocate(mesh->nbPolygons);
    ordered->nbPolygons = ordered->polygons ? mesh->nbPolygons : 0;
    for (int i = 0; i < ordered->nbPolygons; ++i) {
        const VN_Polygon &source = mesh->polygons[i];
        VN_Polygon &polygon = ordered->polygons[i];
        const int start = first[size_t(i)], count = first[size_t(i) + 1] - start;
        polygon.material = source.material;
        polygon.nodes = VN_polygonNodeAllocate(count);
        polygon.nbNodes = polygon.nodes ? count : 0;
        for (int k = 0; k < polygon.nbNodes; ++k) {
            polygon.nodes[k] = source.nodes[k];
            polygon.nodes[k].vertex = resultVertex[size_t(start + k)];
            polygon.nodes[k].edge = 0;
            if (!withNormals)
                polygon.nodes[k].normal = {};
        }
        if (reversed[size_t(i)])
            vn_eachLoop(polygon, [&](int from, int to) {
                std::reverse(polygon.nodes + from, polygon.nodes + to + 1);
                return true;
            });
    }
    return ordered;
}

std::vector<vn_MarkedSide> Orderer::markedSides() const
{
    std::vector<vn_MarkedSide> marked;
    for (size_t side = 0; mesh->edges && side < vertex.size(); ++side) {
        const int polygon = owner[side];
        const int number = mesh->polygons[polygon].nodes[int(side) - first[size_t(polygon)]].edge;
        if (const auto marks = uint16_t(vn_meshEdge(mesh, number).flags & VN_EDGE_SET_BY_USER))
            marked.push_back({resultVertex[side], resultVertex[size_t(next[side])], marks});
    }
    return marked;
}

VN_Mesh *VN_orderMesh(VN_Mesh *mesh)
{
    return mesh ? Orderer(mesh, LIKE_FIRST_POLYGON).build() : nullptr;
}

VN_Mesh *vn_orderMeshByMost(VN_Mesh *mesh)
{
    return mesh ? Orderer(mesh, LIKE_MOST_POLYGONS).build(/*withNormals=*/true) : nullptr;
}

VN_Mesh *vn_orderMeshWithLook(VN_Mesh *mesh)
{
    if (!mesh)
        return nullptr;
    const Orderer orderer(mesh, LIKE_FIRST_POLYGON);
    vn_MeshPtr ordered(orderer.build());
    if (!ordered)
        return nullptr;
    vn_meshSetLook(ordered.get(), mesh->creaseAngle, mesh->flags);
    vn_meshLinkMarked(ordered.get(), orderer.markedSides());
    VN_meshComputesVertexNormal(ordered.get(), VN_MESH_ALL);
    return ordered.release();
}

void vn_meshSeparateSheets(VN_Mesh *mesh, std::vector<vn_MarkedSide> &marked)
{
    const Orderer orderer(mesh, LIKE_MOST_POLYGONS);
    const vn_MeshPtr ordered(orderer.build(/*withNormals=*/true));
    if (!ordered || ordered->nbVertices < mesh->nbVertices || ordered->nbPolygons < mesh->nbPolygons)
        return;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        ordered->polygons[i].flags = mesh->polygons[i].flags;
    vn_meshSetLook(ordered.get(), mesh->creaseAngle, mesh->flags);
    marked = orderer.markedSides();
    vn_meshLinkMarked(ordered.get(), marked);
    std::swap(*mesh, *ordered);
}
