#include "core/render/hiddenline/line_scene.h"

#include <math.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <numeric>
#include <unordered_map>

#include "core/construction/model_mesh.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/geometry/boolean.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/render/hiddenline/seams.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

static constexpr int64_t batchSize = 8192; // vertices, polygons or edges that a thread takes at once

using Matrix = double[4][4];

static size_t nbPieces(int64_t count)
{
    return size_t((count + batchSize - 1) / batchSize);
}

vn_LineScene::vn_LineScene(const float (&matrix)[4][4], bool twoSided, bool allEdges)
    : hasTwoSides(twoSided), showsAllEdges(allEdges)
{
    for (int i = 0; i < 4; ++i)
        std::copy(matrix[i], matrix[i] + 4, projection[i]);
    isPerspective = matrix[0][3] != 0 || matrix[1][3] != 0 || matrix[2][3] != 0;

    const auto column = [this](int i) {
        return sqrt(projection[0][i] * projection[0][i] + projection[1][i] * projection[1][i] +
                    projection[2][i] * projection[2][i]);
    };
    if (!isPerspective && column(2) > 0)
        depthScale = column(1) / column(2);
}

// ---- Points

namespace
{
struct Clip {
    double x, y, z, w;
};

struct DepthRange {
    // Whether there are vertices before the near plane, between both planes, and behind the far plane
    bool isBefore = false, isWithin = false, isBeyond = false;

    void add(const DepthRange &other)
    {
        isBefore |= other.isBefore;
        isWithin |= other.isWithin;
        isBeyond |= other.isBeyond;
    }
};
} // namespace

static Clip transform(const VN_Vector &p, const Matrix &m)
{
    const auto column = [&](int i) { return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i]; };
    return {column(0), column(1), column(2), column(3)};
}

// Finds on which sides of the planes a mesh has vertices. Near maps to z = w, far to -w.
static DepthRange depthsOf(const VN_Mesh *mesh, const Matrix &matrix)
{
    std::vector<DepthRange> pieces(nbPieces(mesh->nbVertices));
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        DepthRange depths;
        for (int64_t i = first; i < last; ++i) {
            const Clip p = transform(mesh->vertices[i].position, matrix);
            const bool isBefore = p.z > p.w, isBeyond = !isBefore && p.z < -p.w;
            if (isfinite(p.z + p.w)) // undefined points can't be clipped either
                depths.add({isBefore, !isBefore && !isBeyond, isBeyond});
        }
        pieces[size_t(first / batchSize)] = depths;
    });
    DepthRange range;
    for (const DepthRange &piece : pieces)
        range.add(piece);
    return range;
}

// Clips a mesh by the near and far planes, converted into its own space
static VN_Mesh *clip(VN_Mesh *mesh, const Matrix &m)
{
    const auto plane = [&](double z) {
        return VN_PlaneCoef{z * m[0][2] - m[0][3], z * m[1][2] - m[1][3], z * m[2][2] - m[2][3],
                            z * m[3][2] - m[3][3]};
    };
    const VN_PlaneCoef planes[] = {plane(1), plane(-1)};
    return vn_meshClip(mesh, 2, planes, VN_EDGE_HARD);
}

// ---- Triangles

namespace
{
// The triangle on each side of each edge of a mesh. Several cores may fill it.
class EdgeSides
{
  public:
    explicit EdgeSides(int nbEdges) : sides(2 * (size_t(nbEdges) + 1), -1) {}

    void set(int edge, int64_t triangle)
    {
        const size_t index = 2 * size_t(abs(edge)) + (edge < 0);
        if (edge != 0 && index < sides.size())
            std::atomic_ref(sides[index]).store(triangle, std::memory_order_relaxed);
    }
    // offsets: index of the first triangle of each piece
    std::array<int32_t, 2> trianglesAt(int edge, const std::vector<int32_t> &offsets) const
    {
        const auto triangleOn = [&](size_t i) {
            return sides[i] < 0 ? -1 : offsets[size_t(sides[i] >> 32)] + int32_t(sides[i] & 0xffffffff);
        };
        return {triangleOn(2 * size_t(edge)), triangleOn(2 * size_t(edge) + 1)};
    }

  private:
    std::vector<int64_t> sides;
};

// A line that cuts a polygon into triangles: its corners, the lower index first, and one of the triangles beside it
struct Cut {
    int from, to;
    int32_t triangle;

    bool isSame(const Cut &other) const { return from == other.from && to == other.to; }
    bool operator<(const Cut &other) const { return from != other.from ? from < other.from : to < other.to; }
};

// A triangle without area in a polygon without any area, with the longest edges of the polygon; their signs give the
// direction
struct Sliver {
    int32_t triangle;
    std::array<int, 2> edges;
};

struct PolygonPiece {
    std::vector<vn_LineTriangle> triangles;
    std::vector<Sliver> slivers;   // their triangles are also indexes within this piece
    std::vector<vn_LineEdge> cuts; // their sides are indexes within this piece
};

class PolygonReader
{
  public:
    PolygonReader(const VN_Mesh *from, const std::vector<vn_LinePoint> &allPoints, int32_t offset,
                  bool twoSided, bool mirrored)
        : mesh(from), points(allPoints), first(offset), hasTwoSides(twoSided), isMirrored(mirrored)
    {
    }

    void read(const VN_Polygon &polygon, int64_t number, PolygonPiece *out, EdgeSides *sides)
    {
        if (!cutter.cut(mesh, polygon))
            return;
        findNextCorners(polygon);
        cuts.clear();
        const size_t before = out->triangles.size();
        for (const VN_Itriangle &corners : cutter.triangles) {
            const int corner[3] = {corners.a, corners.b, corners.c};
            const auto triangle = int32_t(out->triangles.size());
            out->triangles.push_back(makeTriangle(polygon, corner));
            for (int i = 0; i < 3; ++i) {
                const int from = corner[i], to = corner[(i + 1) % 3];
                if (nextCorner[size_t(from)] != to)
                    cuts.push_back({std::min(from, to), std::max(from, to), triangle});
            }
        }
        findStandIns(out->triangles, before);
        const auto isSliver = [&](int32_t i) {
            return out->triangles[size_t(i)].facing == vn_Facing::DEGENERATE;
        };
        if (std::any_of(standIns.begin(), standIns.end(), isSliver)) {
            const std::array<int, 2> edges = longestEdges(polygon);
            for (const int32_t i : standIns)
                if (isSliver(i))
                    out->slivers.push_back({i, edges});
        }

        for (size_t i = 0; i < cutter.triangles.size(); ++i)
            for (const int corner : {cutter.triangles[i].a, cutter.triangles[i].b, cutter.triangles[i].c})
                if (isOwnSide(cutter.triangles[i], corner))
                    sides->set(polygon.nodes[corner].edge, number << 32 | standIns[i]);
        eachCut([&](const Cut &cut, int32_t a, int32_t b) {
            if (a != b)
                out->cuts.push_back({first + polygon.nodes[cut.from].vertex,
                                     first + polygon.nodes[cut.to].vertex,
                                     {{a, b}},
                                     false});
        });
    }

  private:
    // Returns the longest edge of a polygon, and a second one if that is about as long, else 0
    std::array<int, 2> longestEdges(const VN_Polygon &polygon) const
    {
        std::array<std::pair<float, int>, 2> longest = {};
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (polygon.nodes[i].vertex >= 0) {
                const VN_Vector offset =
                    mesh->vertices[polygon.nodes[nextCorner[size_t(i)]].vertex].position -
                    mesh->vertices[polygon.nodes[i].vertex].position;
                const std::pair<float, int> edge = {length(offset), polygon.nodes[i].edge};
                if (edge.first > longest[0].first)
                    longest = {edge, longest[0]};
                else if (edge.first > longest[1].first)
                    longest[1] = edge;
            }
        return {longest[0].second, longest[1].first > 0.9f * longest[0].first ? longest[1].second : 0};
    }

    // Whether the side of a triangle that begins at this corner is an edge of the polygon.
    bool isOwnSide(const VN_Itriangle &triangle, int corner) const
    {
        const int to = corner == triangle.a ? triangle.b : corner == triangle.b ? triangle.c : triangle.a;
        return nextCorner[size_t(corner)] == to;
    }

    // Calls apply(cut, a, b) for each cut with the triangles beside it, or those that replace them
    template <class Apply>
    void eachCut(Apply apply)
    {
        for (size_t i = 1; i < cuts.size(); ++i)
            if (cuts[i].isSame(cuts[i - 1]))
                apply(cuts[i], standIns[size_t(cuts[i - 1].triangle - start)],
                      standIns[size_t(cuts[i].triangle - start)]);
    }

    // Finds replacements for triangles without area, which occur where corners coincide or lie on a line: the triangle
    // behind takes over their edges.
    void findStandIns(const std::vector<vn_LineTriangle> &triangles, size_t from)
    {
        start = int32_t(from);
        standIns.resize(triangles.size() - from);
        std::iota(standIns.begin(), standIns.end(), start);
        std::sort(cuts.begin(), cuts.end());
        const auto isEmpty = [&](int32_t i) { return triangles[size_t(i)].facing == vn_Facing::DEGENERATE; };
        for (bool isSettled = false; !isSettled;) {
            isSettled = true;
            eachCut([&](const Cut &, int32_t a, int32_t b) {
                if (isEmpty(a) == isEmpty(b))
                    return;
                std::replace(standIns.begin(), standIns.end(), isEmpty(a) ? a : b, isEmpty(a) ? b : a);
                isSettled = false;
            });
        }
    }

    // Finds the next corner of each corner; polygons with holes have several loops
    void findNextCorners(const VN_Polygon &polygon)
    {
        nextCorner.resize(size_t(polygon.nbNodes));
        for (int i = 0, start = 0; i < polygon.nbNodes; ++i) {
            const bool isLast = i + 1 == polygon.nbNodes || polygon.nodes[i + 1].vertex < 0;
            nextCorner[size_t(i)] = isLast ? start : i + 1;
            if (polygon.nodes[i].vertex < 0)
                start = i + 1;
        }
    }

    vn_LineTriangle makeTriangle(const VN_Polygon &polygon, const int (&corner)[3]) const
    {
        vn_LineTriangle triangle = {};
        for (int i = 0; i < 3; ++i)
            triangle.corner[i] = first + polygon.nodes[corner[isMirrored ? 2 - i : i]].vertex;
        triangle.facing = hasArea(polygon, corner) ? facingOf(triangle) : vn_Facing::DEGENERATE;
        return triangle;
    }

    bool hasArea(const VN_Polygon &polygon, const int (&corner)[3]) const
    {
        const auto positionOf = [&](int i) {
            return mesh->vertices[polygon.nodes[corner[i]].vertex].position;
        };
        const VN_Vector a = positionOf(1) - positionOf(0), b = positionOf(2) - positionOf(0), c = b - a;
        return length(cross(a, b)) > 1e-6f * std::max({dot(a, a), dot(b, b), dot(c, c)});
    }

    vn_Facing facingOf(const vn_LineTriangle &triangle) const
    {
        const vn_LinePoint &a = points[size_t(triangle.corner[0])], &b = points[size_t(triangle.corner[1])],
                           &c = points[size_t(triangle.corner[2])];
        const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (area > 0)
            return vn_Facing::FRONT;
        return area < 0 && hasTwoSides ? vn_Facing::BACK : vn_Facing::UNSEEN;
    }

    const VN_Mesh *mesh;
    const std::vector<vn_LinePoint> &points;
    const int32_t first;
    const bool hasTwoSides, isMirrored;
    VN_PolygonCutter cutter;
    std::vector<int> nextCorner;
    std::vector<Cut> cuts;
    int32_t start = 0;             // index of the polygon's first triangle
    std::vector<int32_t> standIns; // for each triangle of the polygon
};

// Replaces slivers by their neighbours: the triangle on one long edge of a sliver also gets the other edges.
class SliverNeighbours
{
  public:
    SliverNeighbours(const std::vector<vn_LineTriangle> &triangles, const std::vector<PolygonPiece> &pieces,
                     const std::vector<int32_t> &offsets, const EdgeSides &sides)
    {
        // There may be several slivers side by side.
        constexpr int mostRounds = 4;
        bool isSettled = false;
        for (int round = 0; round < mostRounds && !isSettled; ++round) {
            const size_t before = neighbours.size();
            for (size_t i = 0; i < pieces.size(); ++i)
                for (const Sliver &sliver : pieces[i].slivers)
                    for (const int edge : sliver.edges) {
                        if (edge == 0)
                            continue;
                        const int32_t next = behind(sides.trianglesAt(abs(edge), offsets)[edge > 0]);
                        if (next < 0 || triangles[size_t(next)].facing != vn_Facing::DEGENERATE)
                            neighbours.emplace(offsets[i] + sliver.triangle, next);
                    }
            isSettled = neighbours.size() == before;
        }
    }

    std::array<int32_t, 2> behind(const std::array<int32_t, 2> &both) const
    {
        if (neighbours.empty())
            return both;
        const std::array<int32_t, 2> triangles = {behind(both[0]), behind(both[1])};
        // The whole surface may consist of slivers.
        return triangles[0] < 0 && triangles[1] < 0 ? both : triangles;
    }

  private:
    int32_t behind(int32_t triangle) const
    {
        const auto entry = neighbours.find(triangle);
        return entry == neighbours.end() ? triangle : entry->second;
    }

    std::unordered_map<int32_t, int32_t> neighbours;
};

// ---- Edges

class EdgeChooser
{
  public:
    EdgeChooser(const std::vector<vn_LineTriangle> &all, bool allEdges)
        : triangles(all), showsAllEdges(allEdges)
    {
    }

    // Adds an edge with its visible triangles, unless both are invisible
    void choose(vn_LineEdge edge, int flags, std::vector<vn_LineEdge> *out) const
    {
        bool isOutline = false;
        if (edge.side[0] >= 0 || edge.side[1] >= 0) {
            const vn_Facing a = facing(edge.side[0]), b = facing(edge.side[1]);
            const bool isWhole = a != vn_Facing::DEGENERATE && b != vn_Facing::DEGENERATE;
            isOutline = isWhole && a != b;
            for (int32_t &side : edge.side)
                if (side >= 0 && !triangles[size_t(side)].isSeen())
                    side = -1;
            if (edge.side[0] < 0 && edge.side[1] < 0)
                return;
        }
        edge.isDrawn = isOutline || isMarked(flags);
        out->push_back(edge);
    }

  private:
    vn_Facing facing(int32_t triangle) const
    {
        return triangle < 0 ? vn_Facing::UNSEEN : triangles[size_t(triangle)].facing;
    }
    bool isMarked(int flags) const
    {
        return flags & VN_EDGE_VISIBLE || (!(flags & VN_EDGE_HIDDEN) &&
                                           (showsAllEdges || flags & (VN_EDGE_HARD_BY_HAND | VN_EDGE_HARD)));
    }

    const std::vector<vn_LineTriangle> &triangles;
    const bool showsAllEdges;
};

struct EdgePiece {
    std::vector<vn_LineEdge> edges;
};

// Appends the items of all pieces, on all cores. Returns where each piece begins
template <class Item, class Piece>
std::vector<int32_t> append(std::vector<Item> *to, const std::vector<Piece> &pieces,
                            std::vector<Item> Piece::*items)
{
    std::vector<int32_t> starts;
    size_t end = to->size();
    for (const Piece &piece : pieces) {
        starts.push_back(int32_t(end));
        end += (piece.*items).size();
    }
    to->resize(end);
    VN_parallelFor(int64_t(pieces.size()), /*batchSize=*/1, [&](int64_t first, int64_t) {
        const std::vector<Item> &from = pieces[size_t(first)].*items;
        std::copy(from.begin(), from.end(), to->begin() + starts[size_t(first)]);
    });
    return starts;
}
} // namespace

static bool isFlat(const VN_Mesh *mesh, int polygon, int other)
{
    return dot(mesh->polygons[polygon].normal, mesh->polygons[other].normal) > 0.99999f;
}

// The flags of an edge, with changes to those that are hard by the crease angle. In a faceted mesh all such edges are
// hard. Edges between coplanar polygons are invisible, though an angle of 0 also makes them hard. Bevels make all edges
// between their sides hard, which would look like a comb on round ones, so edges with a small angle aren't drawn.
static int marksOf(const VN_Mesh *mesh, const VN_Edge &edge)
{
    if (edge.polygon1 < 0 || edge.polygon2 < 0)
        return edge.flags;
    if (isFlat(mesh, edge.polygon1, edge.polygon2))
        return edge.flags & ~VN_EDGE_HARD;
    if (mesh->flags & VN_MESH_FACETED)
        return edge.flags | VN_EDGE_HARD;

    constexpr float roundCos = 0.906f; // 25 degrees: a quarter circle has at least four sides
    const float bendCos = dot(mesh->polygons[edge.polygon1].normal, mesh->polygons[edge.polygon2].normal);
    return bendCos > std::max(roundCos, mesh->creaseCos) ? edge.flags & ~VN_EDGE_HARD : edge.flags;
}

static bool hasNoArea(const VN_Mesh *mesh, int polygon)
{
    return polygon >= 0 && dot(mesh->polygons[polygon].normal, mesh->polygons[polygon].normal) < 0.01f;
}

int32_t vn_LineScene::addPoints(const VN_Mesh *mesh, const Matrix &matrix)
{
    const auto start = int32_t(points.size());
    points.resize(points.size() + size_t(mesh->nbVertices));
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const Clip p = transform(mesh->vertices[i].position, matrix);
            points[size_t(start + i)] = {p.x / p.w, p.y / p.w, isPerspective ? 1 / p.w : p.z * depthScale};
        }
    });
    return start;
}

void vn_LineScene::addMesh(const VN_Mesh *mesh, const Matrix &matrix, bool isMirrored)
{
    const int32_t firstPoint = addPoints(mesh, matrix);

    // The triangles that hide lines
    EdgeSides sides(mesh->nbEdges);
    std::vector<PolygonPiece> polygons(nbPieces(mesh->nbPolygons));
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        PolygonReader reader(mesh, points, firstPoint, hasTwoSides, isMirrored);
        for (int64_t i = first; i < last; ++i)
            reader.read(mesh->polygons[i], first / batchSize, &polygons[size_t(first / batchSize)], &sides);
    });
    const std::vector<int32_t> offsets = append(&triangles, polygons, &PolygonPiece::triangles);

    const SliverNeighbours slivers(triangles, polygons, offsets, sides);

    // The edges that may be visible: first the mesh's own, then those that cut its polygons
    const EdgeChooser chooser(triangles, showsAllEdges);
    const std::vector<vn_Seam> seams = vn_findSeams(mesh);
    std::vector<uint8_t> isInSeam(seams.empty() ? 0 : size_t(mesh->nbEdges) + 1);
    for (const vn_Seam &seam : seams)
        isInSeam[size_t(seam.edge)] = isInSeam[size_t(seam.other)] = 1;

    // Turned shapes often have two rows of points at a sharp edge, with polygons without area in between. Such an edge
    // is as hard as the surfaces behind those polygons make it.
    const auto normalOf = [&](int32_t triangle) {
        const auto positionOf = [&](int i) {
            return mesh->vertices[triangles[size_t(triangle)].corner[i] - firstPoint].position;
        };
        const VN_Vector normal = cross(positionOf(1) - positionOf(0), positionOf(2) - positionOf(0));
        return normal * (1 / length(normal));
    };
    const auto isHardRow = [&](const VN_Edge &edge, const std::array<int32_t, 2> &side) {
        return (hasNoArea(mesh, edge.polygon1) || hasNoArea(mesh, edge.polygon2)) && side[0] >= 0 &&
               side[1] >= 0 && side[0] != side[1] &&
               dot(normalOf(side[0]), normalOf(side[1])) <= mesh->creaseCos;
    };

    const size_t nbEdgePieces = nbPieces(mesh->nbEdges);
    std::vector<EdgePiece> chosen(nbEdgePieces + polygons.size());
    VN_parallelFor(mesh->nbEdges, batchSize, [&](int64_t first, int64_t last) {
        std::vector<vn_LineEdge> &out = chosen[size_t(first / batchSize)].edges;
        out.reserve(size_t(last - first));
        for (int e = int(first) + 1; e <= last; ++e) {
            const VN_Edge &edge = vn_meshEdge(mesh, e);
            if (edge.vertex1 < 0 || edge.vertex2 < 0 || (!seams.empty() && isInSeam[size_t(e)]))
                continue;
            const std::array<int32_t, 2> side = slivers.behind(sides.trianglesAt(e, offsets));
            chooser.choose({firstPoint + edge.vertex1, firstPoint + edge.vertex2, side, false},
                           marksOf(mesh, edge) | (isHardRow(edge, side) ? VN_EDGE_HARD_BY_HAND : 0), &out);
        }
    });
    VN_parallelFor(int64_t(polygons.size()), /*batchSize=*/1, [&](int64_t number, int64_t) {
        for (vn_LineEdge cut : polygons[size_t(number)].cuts) {
            for (int32_t &side : cut.side)
                side += offsets[size_t(number)];
            chooser.choose(cut, VN_EDGE_HIDDEN, &chosen[nbEdgePieces + size_t(number)].edges);
        }
    });
    append(&edges, chosen, &EdgePiece::edges);
    for (const vn_Seam &seam : seams) {
        const VN_Edge &edge = vn_meshEdge(mesh, seam.edge), &other = vn_meshEdge(mesh, seam.other);
        const auto triangleOf = [&](int e) {
            const std::array<int32_t, 2> both = slivers.behind(sides.trianglesAt(e, offsets));
            return std::max(both[0], both[1]);
        };
        const bool isHidden =
            isFlat(mesh, std::max(edge.polygon1, edge.polygon2), std::max(other.polygon1, other.polygon2));
        chooser.choose({firstPoint + edge.vertex1,
                        firstPoint + edge.vertex2,
                        {triangleOf(seam.edge), triangleOf(seam.other)},
                        false},
                       isHidden ? 0 : VN_EDGE_HARD_BY_HAND, &edges);
    }
}

// ---- Models

void vn_LineScene::add(__VN_Model *model)
{
    const auto dispose = [](VN_Mesh *mesh) { VN_meshDispose(&mesh); };
    using OwnMesh = std::unique_ptr<VN_Mesh, decltype(dispose)>;

    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    OwnMesh ownMesh(nullptr, dispose);
    if (model->bboxDisp)
        ownMesh.reset(VN_meshCube(model->bmax, model->bmin));
    else if (model->type == VN_MODELTYPE_META_SYSTEM && model->definition) // outlines must match renders
        ownMesh.reset(vn_metaMesh(static_cast<VN_MetaSystem *>(model->definition), !showsAllEdges));
    else if (model->type != VN_MODELTYPE_MESH)
        ownMesh.reset(vn_modelShownMesh(model));
    if (ownMesh || model->type != VN_MODELTYPE_MESH)
        mesh = ownMesh.get();
    if (mesh)
        vn_meshNeedLinks(mesh);
    if (!mesh || !mesh->edges)
        return;

    Matrix matrix = {};
    const float(&toWorld)[4][4] = (model->latdep ? model->latdep : model)->gmat;
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            for (int n = 0; n < 4; ++n)
                matrix[i][k] += double(toWorld[i][n]) * projection[n][k];

    const bool isMirrored = vn_isShownMirrored(model);

    const DepthRange depths = depthsOf(mesh, matrix);
    if (!depths.isWithin && !(depths.isBefore && depths.isBeyond))
        return;
    if (!depths.isBefore && !depths.isBeyond)
        return addMesh(mesh, matrix, isMirrored);

    const OwnMesh within(clip(mesh, matrix), dispose);
    if (within && within->edges)
        addMesh(within.get(), matrix, isMirrored);
}
