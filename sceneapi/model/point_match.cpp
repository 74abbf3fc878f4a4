#include "sceneapi/model/point_match.h"

#include <math.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <unordered_map>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/control_points.h"

// --- how the points are joined

namespace
{

// The rows and columns of a geometry's points. A curve is a single row; a face has a grid for each contour.
struct Grid {
    int columns, rows;
    bool closedAlong, closedAcross; // whether the last column, or row, is joined to the first
};

// The points next to each point, always in the same order; -1 beyond a border
class Neighbours
{
  public:
    explicit Neighbours(const VN_Mesh &mesh)
    {
        vn_meshNeedLinks(&mesh);
        for (int i = 0; i < mesh.nbVertices; ++i) {
            const VN_Vertex &vertex = mesh.vertices[i];
            for (int j = 0; j < vertex.nbNeighbors; ++j)
                points.push_back(vertex.neighbors[j].vertex);
            ends.push_back(points.size());
        }
    }

    explicit Neighbours(const std::vector<Grid> &grids)
    {
        for (const Grid &grid : grids)
            add(grid, int(ends.size()));
    }

    std::span<const int> of(int point) const
    {
        const size_t start = point == 0 ? 0 : ends[point - 1];
        return {points.data() + start, ends[point] - start};
    }

  private:
    std::vector<int> points;
    std::vector<size_t> ends;

    void add(const Grid &grid, int first)
    {
        const auto wrapped = [](int index, int count, bool closed) {
            return index >= 0 && index < count ? index : closed ? (index + count) % count : -1;
        };
        for (int row = 0; row < grid.rows; ++row)
            for (int column = 0; column < grid.columns; ++column) {
                for (int step : {-1, 1}) {
                    const int to = wrapped(column + step, grid.columns, grid.closedAlong);
                    points.push_back(to < 0 ? -1 : first + row * grid.columns + to);
                }
                for (int step : {-1, 1}) {
                    const int to = wrapped(row + step, grid.rows, grid.closedAcross);
                    points.push_back(to < 0 ? -1 : first + to * grid.columns + column);
                }
                ends.push_back(points.size());
            }
    }
};

} // namespace

static Grid rowOf(const VN_Spline &spline)
{
    return {spline.nbKey, 1, spline.closed != 0, false};
}

static Grid rowOf(const __VN_NurbsCrv &curve)
{
    return {curve.dir.noPoints, 1, curve.dir.closed != 0, false};
}

static std::vector<Grid> gridsOf(VN_ModelType type, const void *geometry)
{
    switch (type) {
    case VN_MODELTYPE_PATCH: {
        const auto *patch = static_cast<const VN_Patch *>(geometry);
        return {{patch->vNbPoints, patch->uNbPoints, patch->vClosed != 0, patch->uClosed != 0}};
    }
    case VN_MODELTYPE_NURBS_SURFACE: {
        const auto *surface = static_cast<const VN_NurbsSrf *>(geometry);
        return {{surface->uDir.noPoints, surface->vDir.noPoints, surface->uDir.closed != 0,
                 surface->vDir.closed != 0}};
    }
    case VN_MODELTYPE_NURBS_CURVE:
        return {rowOf(*static_cast<const __VN_NurbsCrv *>(geometry))};
    case VN_MODELTYPE_FACE: {
        const auto *face = static_cast<const VN_Face *>(geometry);
        std::vector<Grid> contours;
        if (face->isSpline)
            contours.push_back(rowOf(face->contour));
        for (int i = 0; i < face->nbHoles; ++i)
            contours.push_back(face->isSpline ? rowOf(face->holes[i]) : rowOf(face->nurbsCurves[i]));
        return contours;
    }
    default:
        return {rowOf(*static_cast<const VN_Spline *>(geometry))};
    }
}

static Neighbours neighboursOf(VN_ModelType type, const void *geometry)
{
    return type == VN_MODELTYPE_MESH ? Neighbours(*static_cast<const VN_Mesh *>(geometry))
                                     : Neighbours(gridsOf(type, geometry));
}

static bool areBuiltAlike(const VN_Mesh &a, const VN_Mesh &b)
{
    vn_meshNeedLinks(&a);
    vn_meshNeedLinks(&b);
    return a.nbVertices == b.nbVertices && a.nbEdges == b.nbEdges &&
           std::equal(a.polygons, a.polygons + a.nbPolygons, b.polygons, b.polygons + b.nbPolygons,
                      [](const VN_Polygon &p, const VN_Polygon &q) { return p.nbNodes == q.nbNodes; });
}

static bool areBuiltAlike(VN_ModelType type, const void *a, const void *b)
{
    if (type == VN_MODELTYPE_MESH)
        return areBuiltAlike(*static_cast<const VN_Mesh *>(a), *static_cast<const VN_Mesh *>(b));

    if (type == VN_MODELTYPE_FACE &&
        !static_cast<const VN_Face *>(a)->isSpline != !static_cast<const VN_Face *>(b)->isSpline)
        return false;
    return std::ranges::equal(gridsOf(type, a), gridsOf(type, b), [](const Grid &p, const Grid &q) {
        return p.columns == q.columns && p.rows == q.rows;
    });
}

// --- matching by position

namespace
{

using Cell = std::array<double, 3>;

struct CellHash {
    size_t operator()(const Cell &cell) const
    {
        size_t hash = 0;
        for (double coordinate : cell)
            hash = hash * 1000003 ^ std::hash<double>()(coordinate);
        return hash;
    }
};

// Finds points by their position.
class PointFinder
{
  public:
    explicit PointFinder(std::vector<VN_Vector> positions) : points(std::move(positions)), next(points.size())
    {
        for (int i = 0; i < int(points.size()); ++i) {
            int &first = cells.try_emplace(cellOf(points[i], /*offset=*/0), -1).first->second;
            next[i] = first;
            first = i;
        }
    }

    // -1: there is none, or several
    int find(const VN_Vector &wanted) const
    {
        // Near points lie in the same cell or in neighbouring ones, at most two along each axis.
        const Cell low = cellOf(wanted, -tolerance), high = cellOf(wanted, tolerance);
        int index = -1, count = 0;
        for (int corner = 0; corner < 8; ++corner) {
            Cell cell = low;
            bool isNew = true;
            for (int axis = 0; axis < 3; ++axis)
                if (corner & 1 << axis) {
                    isNew &= high[axis] != low[axis];
                    cell[axis] = high[axis];
                }

            const auto first = isNew ? cells.find(cell) : cells.end();
            for (int i = first == cells.end() ? -1 : first->second; i >= 0; i = next[i])
                if (isNear(points[i], wanted)) {
                    index = i;
                    ++count;
                }
        }
        return count == 1 ? index : -1;
    }

  private:
    static constexpr double tolerance = 1e-4, cellSize = 4 * tolerance;

    const std::vector<VN_Vector> points;
    std::unordered_map<Cell, int, CellHash> cells; // the first point of each cell
    std::vector<int> next;                         // the next point in the same cell, or -1

    static Cell cellOf(const VN_Vector &p, double offset)
    {
        return {floor((p.x + offset) / cellSize), floor((p.y + offset) / cellSize),
                floor((p.z + offset) / cellSize)};
    }

    static bool isNear(const VN_Vector &a, const VN_Vector &b)
    {
        return fabs(double(a.x) - b.x) < tolerance && fabs(double(a.y) - b.y) < tolerance &&
               fabs(double(a.z) - b.z) < tolerance;
    }
};

// The points of one geometry, and for each its counterpart in the other geometry, -1 for none yet
struct MatchedPoints {
    const Neighbours neighbours;
    std::vector<int> match;
};

} // namespace

static std::vector<VN_Vector> positionsOf(VN_ModelType type, void *geometry)
{
    std::vector<VN_Vector> positions;
    vn_PointRun run;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            positions.push_back(vn_readPosition(run, index));
    return positions;
}

// If several old points lie in one place, the first gets the new point.
static void matchByPosition(VN_ModelType type, void *from, void *to, MatchedPoints *oldPoints,
                            MatchedPoints *newPoints)
{
    const PointFinder finder(positionsOf(type, to));
    const std::vector<VN_Vector> before = positionsOf(type, from);
    for (size_t i = 0; i < before.size(); ++i) {
        const int counterpart = finder.find(before[i]);
        if (counterpart < 0 || newPoints->match[counterpart] >= 0)
            continue;
        oldPoints->match[i] = counterpart;
        newPoints->match[counterpart] = int(i);
    }
}

// --- matching by neighbours

// Keeps the candidates that are also next to this point. For the first point, all its neighbours without counterpart
// are candidates.
static void narrowCandidates(const MatchedPoints &side, int point, std::vector<int> *candidates)
{
    const std::span<const int> around = side.neighbours.of(point);
    if (!candidates->empty()) {
        std::erase_if(*candidates,
                      [&](int other) { return std::ranges::find(around, other) == around.end(); });
        return;
    }
    for (int other : around)
        if (other >= 0 && side.match[other] < 0)
            candidates->push_back(other);
}

// Two different proposals for a point cancel each other. Returns by how much the number of matches changes
static int propose(std::vector<int> *match, int point, int counterpart)
{
    int &known = (*match)[point];
    if (known == counterpart)
        return 0;

    const bool isNew = known < 0;
    known = isNew ? counterpart : -1;

    return isNew ? 1 : -1;
}

// For each unmatched point, looks for the unmatched points that lie next to all its matched neighbours, and does the
// same in the other geometry. If it finds as many points there, both lists are matched in their order. New matches
// count from the next pass on. Returns how many there are
static int matchAround(MatchedPoints *oldPoints, MatchedPoints *newPoints)
{
    std::vector<int> oldMatch = oldPoints->match, newMatch = newPoints->match, candidates, counterparts;
    int result = 0;
    for (size_t i = 0; i < oldPoints->match.size(); ++i) {
        if (oldPoints->match[i] >= 0)
            continue;

        candidates.clear();
        counterparts.clear();
        for (int neighbour : oldPoints->neighbours.of(int(i))) {
            if (neighbour < 0 || oldPoints->match[neighbour] < 0)
                continue;
            if (candidates.size() != 1)
                narrowCandidates(*oldPoints, neighbour, &candidates);
            narrowCandidates(*newPoints, oldPoints->match[neighbour], &counterparts);
            if (counterparts.empty())
                break;
        }

        if (candidates.size() != counterparts.size())
            continue;
        for (size_t k = 0; k < candidates.size(); ++k)
            result += propose(&oldMatch, candidates[k], counterparts[k]) +
                      propose(&newMatch, counterparts[k], candidates[k]);
    }

    if (result > 0) {
        oldPoints->match = std::move(oldMatch);
        newPoints->match = std::move(newMatch);
    }
    return result;
}

// --- the whole match

static std::vector<int> identity(int count)
{
    std::vector<int> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

qln_PointMatch qln_matchPoints(VN_ModelType type, void *from, void *to)
{
    const int nbPoints = vn_nbControlPoints(from, type);
    const int nbPolygons = type == VN_MODELTYPE_MESH ? static_cast<const VN_Mesh *>(from)->nbPolygons : 0;
    if (areBuiltAlike(type, from, to))
        return {identity(nbPoints), identity(nbPolygons)};

    MatchedPoints oldPoints = {neighboursOf(type, from), std::vector<int>(nbPoints, -1)};
    MatchedPoints newPoints = {neighboursOf(type, to), std::vector<int>(vn_nbControlPoints(to, type), -1)};
    matchByPosition(type, from, to, &oldPoints, &newPoints);
    while (matchAround(&oldPoints, &newPoints) > 0)
        ;

    return {std::move(oldPoints.match), std::vector<int>(nbPolygons, -1)};
}
