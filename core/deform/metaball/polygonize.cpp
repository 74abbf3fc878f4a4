// Builds the surface of the engine's field by marching cubes. An octree finds the blocks of cubes that may contain the
// surface: the distances of the primitives limit the density in a block, and blocks that are clearly inside or outside
// are skipped. So the time depends on the size of the surface.

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <new>
#include <stdlib.h>
#include <unordered_map>

#include "core/deform/metaball/field.h"
#include "core/deform/metaball_engine.h"
#include "core/system/long_work.h"
#include "core/system/parallel.h"

// --- cubes. Corner (x, y, z) has the number x + 2 y + 4 z; an edge connects two corners.

constexpr int edgeCorners[12][2] = {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {0, 4}, {1, 5},
                                    {3, 7}, {2, 6}, {4, 5}, {5, 7}, {7, 6}, {6, 4}};

constexpr int faces[6][4] = {{0, 1, 3, 2}, {1, 0, 4, 5}, {0, 2, 6, 4},
                             {1, 5, 7, 3}, {2, 3, 7, 6}, {4, 6, 7, 5}};

// Divides polygons of up to seven corners into triangles, always in the same way.
constexpr int fans[8][5][3] = {{},
                               {},
                               {},
                               {{0, 1, 2}},
                               {{0, 1, 2}, {2, 3, 0}},
                               {{1, 2, 3}, {3, 4, 1}, {4, 0, 1}},
                               {{0, 1, 5}, {1, 2, 5}, {2, 4, 5}, {2, 3, 4}},
                               {{0, 1, 6}, {1, 5, 6}, {1, 2, 5}, {2, 4, 5}, {2, 3, 4}}};

// The triangles of a cube as numbers of edges. Depends on which corners are outside
struct CubeCase {
    int nbTriangles = 0;
    uint8_t edges[10][3];
};

static int cornerBehind(int from, int to)
{
    for (const auto &face : faces)
        for (int i = 0; i < 4; ++i)
            if (face[i] == from && face[(i + 1) % 4] == to)
                return face[(i + 2) % 4];
    return -1;
}

static int edgeBetween(int a, int b)
{
    return int(std::find_if(edgeCorners, edgeCorners + 12,
                            [=](const int(&ends)[2]) {
                                return (ends[0] == a && ends[1] == b) || (ends[0] == b && ends[1] == a);
                            }) -
               edgeCorners);
}

// Follows the polygons of the surface from face to face of the cube. If the corners of a face alternate between inside
// and outside, each inside corner is cut off separately. Neighbouring cubes do the same, so there are no gaps.
static CubeCase traceCube(int outside)
{
    CubeCase cube;
    const auto isOutside = [=](int corner) { return outside >> corner & 1; };

    bool open[12];
    for (int edge = 0; edge < 12; ++edge)
        open[edge] = isOutside(edgeCorners[edge][0]) != isOutside(edgeCorners[edge][1]);

    for (int first = 0; first < 12; ++first) {
        if (!open[first])
            continue;

        int polygon[12], count = 0, edge = first;
        do {
            open[edge] = false;
            polygon[count++] = edge;
            const auto &ends = edgeCorners[edge];
            const int from = isOutside(ends[0]) ? ends[0] : ends[1];
            int last = ends[0] + ends[1] - from, next = cornerBehind(from, last);
            while (!isOutside(next)) {
                const int behind = cornerBehind(last, next);
                last = next;
                next = behind;
            }
            edge = edgeBetween(last, next);
        } while (edge != first);

        for (int i = 0; i < count - 2; ++i) {
            for (int k = 0; k < 3; ++k)
                cube.edges[cube.nbTriangles][k] = uint8_t(polygon[fans[count][i][k]]);
            ++cube.nbTriangles;
        }
    }
    return cube;
}

static const CubeCase &cubeCase(int outside)
{
    static const std::vector<CubeCase> cases = [] {
        std::vector<CubeCase> all;
        for (int i = 0; i < 256; ++i)
            all.push_back(traceCube(i));
        return all;
    }();
    return cases[outside];
}

// --- blocks of cubes

constexpr int SIDE = 4, ROW = SIDE + 1; // cubes and corners along an edge of the smallest blocks

// Limits the surface to about a million triangles, since each needs some hundred bytes in the renderer.
constexpr int MOST_BLOCKS = 50000;

struct Block {
    int32_t firstCube[3];                       // position of its first cube
    std::vector<const vn_MetaPrimitive *> near; // primitives whose fields reach it or the cubes next to it
};

struct Range {
    double low, high;
};

// The range of a primitive's field within a box
static Range fieldRange(const vn_MetaPrimitive &primitive, const double centre[3], const double half[3])
{
    double nearest[3], farthest[3];
    bool reaches = true, covers = true;
    for (int axis = 0; axis < 3; ++axis) {
        double middle = 0.0, extent = 0.0;
        for (int row = 0; row < 3; ++row) {
            middle += (centre[row] - primitive.transform[3][row]) * primitive.inverse[row][axis];
            extent += half[row] * std::fabs(primitive.inverse[row][axis]);
        }
        nearest[axis] = std::max(0.0, std::fabs(middle) - extent);
        farthest[axis] = std::fabs(middle) + extent;
        reaches = reaches && nearest[axis] < 1.0;
        covers = covers && farthest[axis] < 1.0;
    }

    const auto field = [&](bool isInside, const double local[3]) {
        const double distance = isInside ? vn_metaSquaredDistance(primitive, local) : 1.0;
        return distance < 1.0 ? primitive.weight * vn_metaFalloff(distance) : 0.0;
    };
    const double a = field(covers, farthest), b = field(reaches, nearest);
    return {std::min(a, b), std::max(a, b)};
}

// The part of the surface in one block. A vertex on an edge of a cube belongs to the block in which the edge begins.
namespace
{
struct Piece {
    int32_t firstCube[3];
    uint8_t outside[SIDE][SIDE][SIDE]; // which corners of each cube are outside, as bits
    int16_t onEdge[3][ROW][ROW][ROW];  // vertex on the edge that starts at a corner along an axis, -1: none
    std::vector<vcVtxDataStruct> vertices;
    int32_t firstVertex, firstTriangle;
};
} // namespace

class Polygonizer
{
  public:
    Polygonizer(const vcGrid &given, bool withNormals) : grid(given), normals(withNormals) {}

    std::vector<std::unique_ptr<Piece>> makePieces();
    bool isLast(const Piece &piece, int axis) const { return piece.firstCube[axis] + SIDE == cubes; }

  private:
    bool mayHoldSurface(Block &block, int size, const Block &parent) const;
    std::vector<Block> split(const Block &parent, int size) const;
    void descend(const Block &block, int size, std::vector<std::unique_ptr<Piece>> &pieces);
    std::unique_ptr<Piece> march(const Block &block) const;
    vcVtxDataStruct findVertex(vn_NearField &field, double ends[2][3], double density[2]) const;

    const vcGrid grid;
    const bool normals;
    const int cubes = 1 << grid.level;
    std::atomic<int> nbPieces = 0;
};

// Also lists the primitives that reach into the block in `near`, which its parts need
bool Polygonizer::mayHoldSurface(Block &block, int size, const Block &parent) const
{
    double centre[3], half[3];
    for (int axis = 0; axis < 3; ++axis) {
        centre[axis] = grid.origin[axis] + grid.cell * (block.firstCube[axis] + 0.5 * size);
        half[axis] = grid.cell * 0.5 * size;
    }

    // If some groups don't blend, only the strongest primitive is sure to count, and with negative primitives not even
    // that.
    const bool allBlend = vn_metaEngine().unblended.empty();
    double low = 0.0, high = 0.0, strongest = 0.0;
    bool negative = false;
    for (const vn_MetaPrimitive *primitive : parent.near) {
        bool reaches = true;
        for (int axis = 0; axis < 3; ++axis)
            reaches = reaches && std::fabs(centre[axis] - primitive->transform[3][axis]) <
                                     half[axis] + grid.cell + primitive->halfExtent[axis];
        if (!reaches)
            continue;

        block.near.push_back(primitive);
        const Range range = fieldRange(*primitive, centre, half);
        low += range.low;
        high += allBlend ? range.high : std::max(0.0, range.high);
        strongest = std::max(strongest, range.low);
        negative = negative || primitive->weight < 0.0;
    }
    if (!allBlend)
        low = negative ? 0.0 : strongest;

    constexpr double rounding = 1e-6;
    return vn_metaEmptyDensity + high >= vn_metaSurfaceDensity - rounding &&
           vn_metaEmptyDensity + low < vn_metaSurfaceDensity + rounding;
}

// Divides a block into eight; `size` is that of the parts.
std::vector<Block> Polygonizer::split(const Block &parent, int size) const
{
    std::vector<Block> parts;
    for (int i = 0; i < 8; ++i) {
        Block part = {{parent.firstCube[0] + (i & 1) * size, parent.firstCube[1] + (i >> 1 & 1) * size,
                       parent.firstCube[2] + (i >> 2) * size},
                      {}};
        if (mayHoldSurface(part, size, parent))
            parts.push_back(std::move(part));
    }
    return parts;
}

void Polygonizer::descend(const Block &block, int size, std::vector<std::unique_ptr<Piece>> &pieces)
{
    if (size > SIDE) {
        for (const Block &part : split(block, size / 2))
            descend(part, size / 2, pieces);
    } else if (auto piece = march(block)) {
        if (++nbPieces > MOST_BLOCKS)
            throw std::bad_alloc();
        pieces.push_back(std::move(piece));
    }
}

std::vector<std::unique_ptr<Piece>> Polygonizer::makePieces()
{
    std::vector<Block> blocks(1);
    for (const vn_MetaPrimitive &primitive : vn_metaEngine().primitives)
        if (primitive.group >= 0 && primitive.hasField && std::isfinite(primitive.weight) &&
            std::isfinite(primitive.exponents[0] + primitive.exponents[1] + primitive.exponents[2]))
            blocks[0].near.push_back(&primitive);

    // Divides the volume until there are enough blocks for all cores
    int size = cubes;
    for (; size > SIDE && blocks.size() < 200; size /= 2) {
        std::vector<Block> parts;
        for (const Block &block : blocks)
            for (Block &part : split(block, size / 2))
                parts.push_back(std::move(part));
        blocks = std::move(parts);
        if (blocks.empty())
            return {};
    }

    // A surface through a block of twice the size has four times as many small blocks. Gives up early if the limit is
    // far away.
    const double blocksAcross = double(size) / SIDE;
    if (blocks.size() * blocksAcross * blocksAcross > 8.0 * MOST_BLOCKS)
        throw std::bad_alloc();

    std::vector<std::vector<std::unique_ptr<Piece>>> piecesOf(blocks.size());
    VN_parallelFor(int64_t(blocks.size()), 4, [&](int64_t first, int64_t last) {
        vn_throwIfStopped();
        for (int64_t i = first; i < last; ++i)
            descend(blocks[i], size, piecesOf[i]);
    });

    std::vector<std::unique_ptr<Piece>> pieces;
    for (auto &some : piecesOf)
        std::move(some.begin(), some.end(), std::back_inserter(pieces));
    return pieces;
}

// Finds the vertex on an edge with one end outside and one inside. Alternates between interpolation and bisection,
// since interpolation alone converges badly where a field ends abruptly.
vcVtxDataStruct Polygonizer::findVertex(vn_NearField &field, double ends[2][3], double density[2]) const
{
    vcVtxDataStruct vertex = {};
    const int inside = density[1] >= vn_metaSurfaceDensity;
    for (int i = 0; i < 10; ++i) {
        const double fraction =
            i % 2 ? 0.5 : (vn_metaSurfaceDensity - density[0]) / (density[1] - density[0]);
        for (int axis = 0; axis < 3; ++axis)
            vertex.position[axis] = (1.0 - fraction) * ends[0][axis] + fraction * ends[1][axis];
        if (!normals)
            return vertex;

        const double densityHere = field.density(vertex.position);
        if (std::fabs(densityHere - vn_metaSurfaceDensity) < 0.001)
            break;
        const int end = densityHere >= vn_metaSurfaceDensity ? inside : !inside;
        std::copy_n(vertex.position, 3, ends[end]);
        density[end] = densityHere;
    }

    field.normal(vertex.position, grid.cell / 128.0, vertex.normal);
    field.colour(vertex.position, vertex.surface);
    return vertex;
}

std::unique_ptr<Piece> Polygonizer::march(const Block &block) const
{
    static_assert(ROW * ROW * ROW <= vn_NearField::ROW);
    double points[3][vn_NearField::ROW] = {}, density[vn_NearField::ROW];
    const auto corner = [](int x, int y, int z) { return (z * ROW + y) * ROW + x; };
    for (int i = 0; i < ROW * ROW * ROW; ++i) {
        const int at[3] = {i % ROW, i / ROW % ROW, i / (ROW * ROW)};
        for (int axis = 0; axis < 3; ++axis)
            points[axis][i] = grid.origin[axis] + grid.cell * (block.firstCube[axis] + at[axis]);
    }
    vn_NearField field(block.near);
    field.densities(points, density);

    const auto isOutside = [&](int i) { return density[i] < vn_metaSurfaceDensity; };
    const auto end = density + ROW * ROW * ROW;
    const auto nbOutside = std::count_if(density, end, [](double d) { return d < vn_metaSurfaceDensity; });
    if (nbOutside == 0 || nbOutside == ROW * ROW * ROW)
        return nullptr;

    auto piece = std::make_unique<Piece>();
    std::copy_n(block.firstCube, 3, piece->firstCube);
    for (int z = 0; z < SIDE; ++z)
        for (int y = 0; y < SIDE; ++y)
            for (int x = 0; x < SIDE; ++x) {
                int outside = 0;
                for (int i = 0; i < 8; ++i)
                    outside |= isOutside(corner(x + (i & 1), y + (i >> 1 & 1), z + (i >> 2))) << i;
                piece->outside[z][y][x] = uint8_t(outside);
            }

    vcVtxDataStruct vertices[3 * ROW * ROW * ROW];
    int nbVertices = 0;
    const int step[3] = {1, ROW, ROW * ROW};
    for (int axis = 0; axis < 3; ++axis)
        for (int i = 0; i < ROW * ROW * ROW; ++i) {
            const int at[3] = {i % ROW, i / ROW % ROW, i / (ROW * ROW)};
            int16_t &vertex = piece->onEdge[axis][at[2]][at[1]][at[0]];
            vertex = -1;
            bool isOwn = at[axis] < SIDE;
            for (int k = 0; k < 3; ++k)
                isOwn = isOwn && (at[k] < SIDE || isLast(*piece, k));
            const int ends[2] = {i, i + step[axis]};
            if (!isOwn || isOutside(ends[0]) == isOutside(ends[1]))
                continue;

            double positions[2][3];
            for (int k = 0; k < 3; ++k)
                for (int j = 0; j < 2; ++j)
                    positions[j][k] = points[k][ends[j]];
            double densities[2] = {density[ends[0]], density[ends[1]]};
            vertex = int16_t(nbVertices);
            vertices[nbVertices++] = findVertex(field, positions, densities);
        }
    piece->vertices.assign(vertices, vertices + nbVertices);
    return piece;
}

// --- joining the pieces

class JoinedPieces
{
  public:
    JoinedPieces(const Polygonizer &maker, std::vector<std::unique_ptr<Piece>> madePieces);

    void copyVertices(vcVtxDataStruct *vertices) const;
    void makeTriangles(const vcVtxDataStruct *vertices, vcPolyDataStruct *polygons, int32_t *corners) const;

    int32_t nbVertices = 0, nbTriangles = 0;

  private:
    static uint64_t key(int x, int y, int z) { return uint64_t(z) << 42 | uint64_t(y) << 21 | uint64_t(x); }
    int32_t vertexOn(const Piece &piece, const int cube[3], int edge) const;
    template <class Work>
    void eachPiece(Work work) const;

    const Polygonizer &maker;
    const std::vector<std::unique_ptr<Piece>> pieces;
    std::unordered_map<uint64_t, const Piece *> pieceAt;
};

JoinedPieces::JoinedPieces(const Polygonizer &maker, std::vector<std::unique_ptr<Piece>> madePieces)
    : maker(maker), pieces(std::move(madePieces))
{
    for (const auto &piece : pieces) {
        pieceAt[key(piece->firstCube[0], piece->firstCube[1], piece->firstCube[2])] = piece.get();
        piece->firstVertex = nbVertices;
        piece->firstTriangle = nbTriangles;
        nbVertices += int32_t(piece->vertices.size());
        for (const auto &layer : piece->outside)
            for (const auto &row : layer)
                for (uint8_t outside : row)
                    nbTriangles += cubeCase(outside).nbTriangles;
    }
}

template <class Work>
void JoinedPieces::eachPiece(Work work) const
{
    VN_parallelFor(int64_t(pieces.size()), 64, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            work(*pieces[i]);
    });
}

int32_t JoinedPieces::vertexOn(const Piece &piece, const int cube[3], int edge) const
{
    const int a = edgeCorners[edge][0], b = edgeCorners[edge][1];
    const int axis = (a ^ b) >> 1; // 0, 1 or 2
    int at[3], neighbour[3];
    bool isOwn = true;
    for (int k = 0; k < 3; ++k) {
        at[k] = cube[k] + ((a & b) >> k & 1);
        const bool beyond = at[k] == SIDE && !maker.isLast(piece, k);
        neighbour[k] = piece.firstCube[k] + beyond * SIDE;
        at[k] -= beyond * SIDE;
        isOwn = isOwn && !beyond;
    }

    const Piece *owner = &piece;
    if (!isOwn) {
        const auto entry = pieceAt.find(key(neighbour[0], neighbour[1], neighbour[2]));
        owner = entry != pieceAt.end() ? entry->second : nullptr;
    }
    const int vertex = owner ? owner->onEdge[axis][at[2]][at[1]][at[0]] : -1;
    return vertex >= 0 ? owner->firstVertex + vertex : -1;
}

void JoinedPieces::copyVertices(vcVtxDataStruct *vertices) const
{
    eachPiece([=](const Piece &piece) {
        std::copy(piece.vertices.begin(), piece.vertices.end(), vertices + piece.firstVertex);
    });
}

static void crossEdges(const double a[3], const double b[3], const double c[3], double out[3])
{
    for (int x = 0; x < 3; ++x) {
        const int y = (x + 1) % 3, z = (x + 2) % 3;
        out[x] = (c[y] - a[y]) * (b[z] - a[z]) - (c[z] - a[z]) * (b[y] - a[y]);
    }
}

void JoinedPieces::makeTriangles(const vcVtxDataStruct *vertices, vcPolyDataStruct *polygons,
                                 int32_t *corners) const
{
    eachPiece([=, this](const Piece &piece) {
        int32_t triangle = piece.firstTriangle;
        for (int i = 0; i < SIDE * SIDE * SIDE; ++i) {
            const int cube[3] = {i % SIDE, i / SIDE % SIDE, i / (SIDE * SIDE)};
            const CubeCase &shape = cubeCase(piece.outside[cube[2]][cube[1]][cube[0]]);
            for (int t = 0; t < shape.nbTriangles; ++t, ++triangle) {
                int32_t *triangleCorners = corners + 3 * size_t(triangle);
                for (int k = 0; k < 3; ++k)
                    triangleCorners[k] = vertexOn(piece, cube, shape.edges[t][k]);
                // A vertex can be missing if weights are extremely large, since the estimated limits are wrong then.
                if (std::min({triangleCorners[0], triangleCorners[1], triangleCorners[2]}) < 0)
                    std::fill_n(triangleCorners, 3, 0);
                vcPolyDataStruct &polygon = polygons[triangle];
                polygon.nbVertices = 3;
                polygon.vertices = triangleCorners;
                crossEdges(vertices[triangleCorners[0]].position, vertices[triangleCorners[1]].position,
                           vertices[triangleCorners[2]].position, polygon.normal);
            }
        }
    });
}

int VCGenPolyData(const vcGrid *grid, int normals, int *nbVertices, vcVtxDataStruct **vertices,
                  int *nbPolygons, vcPolyDataStruct **polygons)
{
    *nbVertices = *nbPolygons = 0;
    *vertices = nullptr;
    *polygons = nullptr;
    try {
        Polygonizer polygonizer(*grid, normals != 0);
        const JoinedPieces surface(polygonizer, polygonizer.makePieces());
        if (surface.nbTriangles == 0)
            return VC_NO_SURFACE;

        *vertices = static_cast<vcVtxDataStruct *>(malloc(surface.nbVertices * sizeof(vcVtxDataStruct)));
        *polygons = static_cast<vcPolyDataStruct *>(malloc(surface.nbTriangles * sizeof(vcPolyDataStruct)));
        auto *corners = static_cast<int32_t *>(malloc(3 * sizeof(int32_t) * surface.nbTriangles));
        if (!*vertices || !*polygons || !corners) {
            free(*vertices);
            free(*polygons);
            free(corners);
            *vertices = nullptr;
            *polygons = nullptr;
            return VC_NO_MEMORY;
        }

        surface.copyVertices(*vertices);
        surface.makeTriangles(*vertices, *polygons, corners);
        *nbVertices = surface.nbVertices;
        *nbPolygons = surface.nbTriangles;
        return VC_DONE;
    } catch (const std::bad_alloc &) {
        return VC_NO_MEMORY;
    }
}

void vc_freeSurface(vcVtxDataStruct *vertices, vcPolyDataStruct *polygons)
{
    free(vertices);
    if (polygons)
        free(polygons[0].vertices);
    free(polygons);
}
