// Cuts polygons into convex ones. This program doesn't call it itself, but effects do. For display and renders,
// mesh_triangulate.cpp cuts polygons.

#include <algorithm>
#include <cfloat>
#include <map>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// A greedy partition: starting from the reflex corners, the longest convex run is cut off again and again. Then
// neighbouring pieces are joined wherever the result is convex.

using Chain = std::vector<int>; // indexes of the points of a closed contour

// ---- Convex runs

static bool bendsOutwards(const VN_Vector &before, const VN_Vector &corner, const VN_Vector &next)
{
    const VN_Dvector here = toDouble(corner);
    return cross(toDouble(next) - here, toDouble(before) - here).z > 0.0001;
}

static bool isWithin(const VN_Vector &before, const VN_Vector &corner, const VN_Vector &next,
                     const VN_Vector &point)
{
    return bendsOutwards(before, corner, point) && bendsOutwards(point, corner, next);
}

struct ConvexCutter {
    const std::vector<VN_Vector> &points;
    Chain chain;

    int size() const { return int(chain.size()); }
    const VN_Vector &at(int i) const { return points[size_t(chain[size_t((i % size() + size()) % size())])]; }

    // Returns the first reflex corner from `start` on, or -1
    int nextInwardCorner(int start) const
    {
        for (int i = start; i < size(); ++i)
            if (!bendsOutwards(at(i - 1), at(i), at(i + 1)))
                return i;
        return -1;
    }

    // Returns whether a run is convex when the chord from its last to its first corner closes it. The chord must not
    // cross the rest of the contour. If one of the two corners is the end of a bridge to a hole, the bridge must not
    // lead into the run
    bool isConvexRun(int start, int length) const
    {
        for (int i = 0; i < length; ++i)
            if (!bendsOutwards(at(start + (i ? i : length) - 1), at(start + i), at(start + (i + 1) % length)))
                return false;
        const int end = start + length - 1;
        if (isWithin(at(end - 1), at(end), at(start), at(end + 1)) ||
            isWithin(at(end), at(start), at(start + 1), at(start - 1)))
            return false;
        for (int i = end; i < start + size(); ++i)
            if (VN_segmentIntersect(&at(end), &at(start), &at(i), &at(i + 1)))
                return false;
        return true;
    }

    struct Run {
        int start = 0, length = 0;
    };
    Run longestRun() const;
    int trimmedLength(Run run, int corner) const;
    Chain cutOff(Run run);
};

// If a corner could be cut from both sides, the run ends at the corner nearest to its bisector, so that both pieces are
// well shaped.
int ConvexCutter::trimmedLength(Run run, int corner) const
{
    const auto direction = [&](int to) {
        VN_Vector v = at(to) - at(corner);
        VN_vectorNormalize(&v);
        return v;
    };
    VN_Vector bisector = (direction(corner - 1) + direction(corner + 1)) * 0.5f;
    VN_vectorNormalize(&bisector);

    float nearest = FLT_MAX;
    int length = run.length + 1;
    while (length > 3) {
        const VN_Vector away = cross(bisector, cross(bisector, at(run.start + length - 2) - at(corner)));
        if (dot(away, away) >= nearest)
            break;
        nearest = dot(away, away);
        --length;
    }
    return length;
}

ConvexCutter::Run ConvexCutter::longestRun() const
{
    Run best;
    for (int corner = nextInwardCorner(0); corner != -1; corner = nextInwardCorner(corner + 1)) {
        int forward = 2, backward = 2;
        while (forward < size() && isConvexRun(corner, forward + 1))
            ++forward;
        while (backward < size() && isConvexRun(corner - backward + size(), backward + 1))
            ++backward;

        const int before = best.length;
        if (forward > std::max(2, best.length))
            best = {corner, forward};
        if (backward > std::max(2, best.length))
            best = {corner - backward + 1 + size(), backward};
        if (best.length != before && forward + backward > size() && forward > 3 && backward > 3)
            best.length = trimmedLength(best, corner);
    }
    best.start %= size();
    return best;
}

// Returns the run. Its first and last corner also stay in the contour.
Chain ConvexCutter::cutOff(Run run)
{
    Chain piece, rest;
    for (int i = 0; i < run.length; ++i)
        piece.push_back(chain[size_t((run.start + i) % size())]);

    const int end = run.start + run.length - 1;
    if (end < size()) {
        rest.assign(chain.begin(), chain.begin() + run.start + 1);
        rest.insert(rest.end(), chain.begin() + end, chain.end());
    } else {
        rest.assign(chain.begin() + end % size(), chain.begin() + run.start + 1);
    }
    chain = std::move(rest);
    return piece;
}

// ---- Pieces

struct PieceEdge {
    int from, to;          // in the direction of the first piece
    int piece, other = -1; // the second piece runs along it in the opposite direction
};

struct Partition {
    const std::vector<VN_Vector> &points;
    std::vector<Chain> pieces; // a piece that was joined to another one is empty
    std::vector<PieceEdge> edges;
    std::map<std::pair<int, int>, size_t> edgeAt;

    void add(Chain piece);
    bool join(PieceEdge edge);
};

void Partition::add(Chain piece)
{
    const int number = int(pieces.size());
    for (size_t i = 0; i < piece.size(); ++i) {
        const int from = piece[i], to = piece[(i + 1) % piece.size()];
        const auto back = edgeAt.find({to, from});
        if (back != edgeAt.end() && edges[back->second].other == -1) {
            edges[back->second].other = number;
        } else {
            edgeAt[{from, to}] = edges.size();
            edges.push_back({from, to, number});
        }
    }
    pieces.push_back(std::move(piece));
}

bool Partition::join(PieceEdge edge)
{
    const Chain &first = pieces[size_t(edge.piece)], &second = pieces[size_t(edge.other)];
    const size_t gap = size_t(std::find(first.begin(), first.end(), edge.from) - first.begin()) + 1;
    const size_t start = size_t(std::find(second.begin(), second.end(), edge.from) - second.begin());

    Chain joined(first.begin(), first.begin() + gap);
    for (size_t i = 1; i + 1 < second.size(); ++i)
        joined.push_back(second[(start + i) % second.size()]);
    joined.insert(joined.end(), first.begin() + gap, first.end());

    const ConvexCutter cutter = {points, joined};
    if (cutter.nextInwardCorner(0) != -1)
        return false;

    const int number = int(pieces.size());
    for (PieceEdge &other : edges)
        for (int *piece : {&other.piece, &other.other})
            if (*piece == edge.piece || *piece == edge.other)
                *piece = number;
    pieces[size_t(edge.piece)].clear();
    pieces[size_t(edge.other)].clear();
    pieces.push_back(std::move(joined));
    return true;
}

// Returns no pieces if a hole can't be reached
static std::vector<Chain> cutConvex(const std::vector<VN_Vector> &points, Chain contour)
{
    if (contour.size() < 3 || !vn_joinHoles(points.data(), contour))
        return {};

    Partition partition = {points, {}, {}, {}};
    ConvexCutter cutter = {points, std::move(contour)};
    while (cutter.size() > 2) {
        const ConvexCutter::Run run = cutter.longestRun();
        if (run.length < 3)
            break;
        partition.add(cutter.cutOff(run));
    }
    if (cutter.size() > 2)
        partition.add(std::move(cutter.chain));

    for (size_t i = 0; i < partition.edges.size(); ++i)
        if (const PieceEdge &edge = partition.edges[i]; edge.other != -1 && edge.other != edge.piece)
            partition.join(edge);

    std::reverse(partition.pieces.begin(), partition.pieces.end()); // the last piece comes first
    std::erase_if(partition.pieces, [](const Chain &piece) { return piece.empty(); });
    return std::move(partition.pieces);
}

// ---- The mesh

static VN_Polygon makePolygon(const VN_Polygon &source, const std::vector<int> &corners, const Chain &piece)
{
    VN_Polygon polygon = source;
    polygon.nodes = VN_polygonNodeAllocate(int(piece.size()));
    polygon.nbNodes = polygon.nodes ? int(piece.size()) : 0;
    for (int i = 0; i < polygon.nbNodes; ++i) {
        const int vertex = source.nodes[corners[size_t(piece[size_t(i)])]].vertex;
        polygon.nodes[i] = {vertex, 0, {}, 0, 0, 0};
        for (int k = 0; k < source.nbNodes; ++k)
            if (source.nodes[k].vertex == vertex)
                polygon.nodes[i].normal = source.nodes[k].normal;
    }
    return polygon;
}

VN_Mesh *makeConvexMesh(VN_Mesh *mesh)
{
    vn_meshNeedLinks(mesh);
    VN_Mesh *convex = VN_meshAllocate();
    if (!convex)
        return nullptr;

    convex->vertices = VN_vertexAllocate(mesh->nbVertices);
    convex->nbVertices = convex->vertices ? mesh->nbVertices : 0;
    for (int i = 0; i < convex->nbVertices; ++i)
        convex->vertices[i].position = mesh->vertices[i].position;

    std::vector<VN_Polygon> polygons;
    VN_FlatPolygon flat;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (flat.project(mesh, mesh->polygons[i]))
            for (const Chain &piece : cutConvex(flat.points, flat.indices))
                polygons.push_back(makePolygon(mesh->polygons[i], flat.corners, piece));

    convex->polygons = VN_polygonAllocate(int(polygons.size()));
    convex->nbPolygons = convex->polygons ? int(polygons.size()) : 0;
    std::copy_n(polygons.begin(), convex->nbPolygons, convex->polygons);
    VN_meshUpdateNodes(convex, VN_KEEP_CORNER_NORMALS);

    for (int e = 1; e <= convex->nbEdges; ++e) {
        VN_Edge &edge = vn_meshEdge(convex, e);
        if (const int former = vn_meshFindEdge(mesh, edge.vertex1, edge.vertex2))
            edge.flags = vn_meshEdge(mesh, former).flags;
    }
    return convex;
}
