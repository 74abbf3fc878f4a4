/*
 * Computes the normals of polygons, marks hard edges and computes the normals of polygon corners.
 * The order matters: edges compare polygon normals, and corner normals are made from the polygon
 * normals in a sector around a vertex. While a mesh postpones its normals, flags record which
 * kinds are missing, and vn_meshResumeNormals or vn_meshNeedCornerNormals computes them later.
 * normalsState holds the state of the mesh at the last full computation of polygon normals, which
 * allows that work to be skipped. Loops run in parallel batches and report to shared atomics, and
 * mesh->made is deleted when an edge's flags change.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <string.h>
#include <utility>

#include "core/geometry/digest.h"
#include "core/geometry/flat_polygon.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/geometry/mesh/mesh_sectors.h"
#include "core/geometry/triangles.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"

static constexpr int64_t batchSize = 8192;

// ---- Normals that are computed later

// While the mesh holds normals, sets the flag of those that are missing, and returns true
static bool postponeNormals(VN_Mesh *mesh, uint16_t missing)
{
    if (!(mesh->flags & VN_MESH_POSTPONES_NORMALS))
        return false;
    // Several kinds can be missing at once, so flags add up.
    mesh->flags |= missing;
    vn_meshChanged(mesh);
    return true;
}

void vn_meshPostponeNormals(VN_Mesh *mesh)
{
    mesh->flags |= VN_MESH_POSTPONES_NORMALS;
}

void vn_meshResumeNormals(VN_Mesh *mesh)
{
    const uint16_t former = mesh->flags;
    // VN_MESH_POSTPONES_NORMALS must be cleared before the call below, which would otherwise
    // postpone the normals again. The former flags still tell whether polygons were waiting.
    mesh->flags &= uint16_t(~(VN_MESH_POSTPONES_NORMALS | VN_MESH_POLYGONS_WAIT));
    if (former & VN_MESH_POLYGONS_WAIT)
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    // In the standalone renderer, corner normals keep waiting until vn_meshNeedCornerNormals is
    // called.
    if (!VN_standaloneRenderer)
        vn_meshNeedCornerNormals(mesh);
}

// ---- Polygons

// Newell's method. The length is twice the area, also for a polygon that isn't quite flat; holes reduce it. A sum that
// is very small compared with its terms is only rounding.
template <class PositionOf>
static VN_Vector normalOver(const VN_Mesh *mesh, const VN_Polygon &polygon, const PositionOf &positionOf)
{
    VN_Dvector sum = {0, 0, 0};
    double terms = 0;
    const bool isSound = vn_eachLoop(polygon, [&](int first, int last) {
        // Starting with the last corner includes the edge that closes the loop.
        int before = polygon.nodes[last].vertex;
        for (int i = first; i <= last; ++i) {
            const int vertex = polygon.nodes[i].vertex;
            // One missing vertex makes the whole normal zero, since a partial sum could point
            // anywhere.
            if (!vn_meshHasVertex(mesh, before) || !vn_meshHasVertex(mesh, vertex))
                return false;
            const VN_Dvector p = toDouble(positionOf(before));
            const VN_Dvector q = toDouble(positionOf(vertex));
            // For the unit square (0, 0), (1, 0), (1, 1), (0, 1) in the XY plane, only the edge
            // from (1, 1) to (0, 1) gives something: (1 - 0) * (1 + 1) = 2 for z. That is twice
            // the area, and the normal is (0, 0, 1).
            const VN_Dvector term = {(p.y - q.y) * (p.z + q.z), (p.z - q.z) * (p.x + q.x),
                                     (p.x - q.x) * (p.y + q.y)};
            sum += term;
            terms += std::fabs(term.x) + std::fabs(term.y) + std::fabs(term.z);
            before = vertex;
        }
        return true;
    });

    // Dividing by a negative size turns the normal of a mirrored mesh around.
    const double size = mesh->flags & VN_MESH_MIRRORED ? -length(sum) : length(sum);
    // The bound is relative, so tiny polygons get a normal, too. If all corners coincide, 0 > 0 is
    // false and nothing is divided by zero.
    return isSound && std::fabs(size) > 1e-12 * terms ? toFloat({sum.x / size, sum.y / size, sum.z / size})
                                                      : VN_Vector{0, 0, 0};
}

VN_Vector vn_polygonNormal(const VN_Mesh *mesh, const VN_Polygon &polygon)
{
    return normalOver(mesh, polygon,
                      [mesh](int vertex) -> const VN_Vector & { return mesh->vertices[vertex].position; });
}

// Reads the points from positions, which is indexed by the mesh's vertex numbers. The mesh's own
// points aren't used.
VN_Vector vn_polygonNormalAt(const VN_Mesh *mesh, const VN_Polygon &polygon, const VN_Vector *positions)
{
    return normalOver(mesh, polygon,
                      [positions](int vertex) -> const VN_Vector & { return positions[vertex]; });
}

void VN_meshComputesPolygonNormal(VN_Mesh *mesh, int polygon)
{
    std::atomic<bool> arePlain = true;
    const auto compute = [&](int64_t first, int64_t last) {
        // Each batch collects its result locally and writes to the shared atomic at most once.
        bool isPlain = true;
        for (int64_t i = first; i < last; ++i) {
            mesh->polygons[i].normal = vn_polygonNormal(mesh, mesh->polygons[i]);
            isPlain = isPlain && vn_isPlainPolygon(mesh, mesh->polygons[i]);
        }
        if (!isPlain)
            arePlain = false;
    };

    // A single polygon is computed at once, even while the mesh postpones its normals.
    if (polygon >= 0 && polygon < mesh->nbPolygons) {
        compute(polygon, polygon + 1);
        // One polygon can only show that the mesh isn't plain. Only the pass over all polygons can
        // set isPlain to true again.
        mesh->isPlain &= arePlain;
        vn_meshChangedExceptNormals(mesh);
    } else if (polygon == VN_MESH_ALL && !postponeNormals(mesh, VN_MESH_POLYGONS_WAIT)) {
        VN_parallelFor(mesh->nbPolygons, batchSize, compute);
        mesh->isPlain = arePlain;
        vn_meshChanged(mesh);
        // Must follow vn_meshChanged, so that the stored state is that of the mesh after this
        // change.
        mesh->normalsState = vn_meshState(mesh);
    }
}

// Finds points that were moved without a call of vn_meshChanged.
static bool hasCorrectNormals(const VN_Mesh *mesh)
{
    return std::all_of(mesh->polygons, mesh->polygons + mesh->nbPolygons, [=](const VN_Polygon &polygon) {
        return length(polygon.normal - vn_polygonNormal(mesh, polygon)) < 1e-4f;
    });
}

void vn_meshRenewPolygonNormals(VN_Mesh *mesh)
{
    if (mesh->normalsState == vn_meshState(mesh)) {
        VN_CHECK(hasCorrectNormals(mesh));
        return;
    }
    // Computing all normals reports a change of the whole mesh. The earlier value is put back
    // afterwards, since nothing but normals was renewed.
    const uint64_t frame = vn_meshStateWithoutPoints(mesh);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    mesh->stateWithoutPoints = frame;
}

// ---- Edges

// Returns whether the edge's flags have changed
static bool markEdge(const VN_Mesh *mesh, VN_Edge &edge)
{
    const uint16_t before = edge.flags;
    // A border edge lacks a polygon on one side. It has to be sorted out before the normals below
    // are read, or -1 would be used as an index.
    const bool isBorder = edge.polygon1 == -1 || edge.polygon2 == -1;
    edge.flags = uint16_t(isBorder ? edge.flags | VN_EDGE_BORDER : edge.flags & ~VN_EDGE_BORDER);
    if (edge.flags & (VN_EDGE_HARD_BY_HAND | VN_EDGE_BORDER))
        return edge.flags != before; // borders and edges that were marked by hand keep their flags

    const VN_Vector &normal1 = mesh->polygons[edge.polygon1].normal;
    const VN_Vector &normal2 = mesh->polygons[edge.polygon2].normal;
    // The cosine falls as the angle grows, so hard means at or below the limit. With creaseCos =
    // 0.5, which is 60 degrees, normals 90 degrees apart (0) make a hard edge, and normals 30
    // degrees apart (0.87) don't.
    const bool isHard = VN_vectorCosAngle(&normal1, &normal2) <= mesh->creaseCos;
    edge.flags = uint16_t(isHard ? edge.flags | VN_EDGE_HARD : edge.flags & ~VN_EDGE_HARD);
    return edge.flags != before;
}

void VN_meshComputeHardEdge(VN_Mesh *mesh, int edge)
{
    vn_meshNeedLinks(mesh);
    if (!mesh->edges)
        return;

    vn_meshChangedExceptNormals(mesh);
    std::atomic<bool> haveChanged = false;
    const auto mark = [&](int64_t first, int64_t last) {
        bool hasChanged = false;
        // Edges are numbered from 1, but batches count from 0. Edge 5 alone is mark(4, 5), which
        // visits only i = 5.
        for (int64_t i = first + 1; i <= last; ++i)
            hasChanged |= markEdge(mesh, vn_meshEdge(mesh, int(i)));
        if (hasChanged)
            haveChanged = true;
    };
    if (edge == VN_MESH_ALL)
        VN_parallelFor(mesh->nbEdges, batchSize, mark);
    else if (edge >= 1 && edge <= mesh->nbEdges)
        mark(edge - 1, edge);
    if (haveChanged) // render vertices are now split elsewhere, even if only points have moved
        delete std::exchange(mesh->made, nullptr);
}

// ---- Corners

static VN_Vector sectorNormal(const VN_Mesh *mesh, const VN_Vertex &vertex, int first, int count)
{
    return vn_sectorNormal(vertex, first, count, [mesh](int polygon) -> const VN_Vector & {
        return mesh->polygons[polygon].normal;
    });
}

// Calls visit(polygon, normal, allCorners). allCorners: the normal is that of all the polygon's corners at the vertex,
// else only of the last one
template <class Visit>
static void eachCornerNormal(const VN_Mesh *mesh, int number, const Visit &visit)
{
    // Computing, comparing and digesting corner normals all go through here, so they agree on the
    // sectors and their normals.
    const VN_Vertex &vertex = mesh->vertices[number];
    vn_eachSector(mesh, vertex, [&](int first, int count, bool allCorners) {
        const VN_Vector normal = sectorNormal(mesh, vertex, first, count);
        vn_eachInSector(vertex, first, count,
                        [&](int polygon) { visit(mesh->polygons[polygon], normal, allCorners); });
    });
}

static void computeCornerNormals(VN_Mesh *mesh, int number)
{
    eachCornerNormal(mesh, number, [=](VN_Polygon &polygon, const VN_Vector &normal, bool allCorners) {
        // Polygons still marked as changed keep their corner normals, so callers that want them
        // renewed must clear the flag first. Only corners at this vertex are written, so threads
        // that handle different vertices don't interfere.
        if (!(polygon.flags & VN_POLYGON_CHANGED))
            vn_eachCornerAt(polygon, number, allCorners, [&](VN_Node &corner) { corner.normal = normal; });
    });
}

// Uses a sum, which doesn't depend on the order, since fans may start at another entry after the mesh was linked anew.
uint64_t vn_givenNormalsDigest(const VN_Mesh *mesh, int first, int last)
{
    constexpr float rounding = 1e-2f; // the normals of polygons that nearly cancel each other out are inexact
    // Stays 0 if no corner differs noticeably from its computed normal. Digests of adjoining
    // ranges can be added to get that of the whole range.
    uint64_t sum = 0;
    for (int number = first; number < last; ++number)
        eachCornerNormal(mesh, number, [&](VN_Polygon &polygon, const VN_Vector &computed, bool allCorners) {
            vn_eachCornerAt(polygon, number, allCorners, [&](const VN_Node &corner) {
                if (length(corner.normal - computed) < rounding)
                    return;
                vn_Digest given;
                // The polygon is in the upper half and the vertex in the lower: polygon 2 and
                // vertex 5 give 0x200000005. So the same normal at another corner gives another
                // digest.
                given.add(uint64_t(&polygon - mesh->polygons) << 32 | uint32_t(number));
                given.add(&corner.normal, sizeof corner.normal);
                sum += given.value();
            });
        });
    return sum;
}

static bool isSame(const VN_Vector &a, const VN_Vector &b)
{
    // Compares bits, so 0 and -0 count as different, while a NaN equals an identical one.
    return memcmp(&a, &b, sizeof a) == 0;
}

static bool hasComputedCorners(const VN_Mesh *mesh, int number)
{
    bool areComputed = true;
    eachCornerNormal(mesh, number, [&](VN_Polygon &polygon, const VN_Vector &normal, bool allCorners) {
        vn_eachCornerAt(polygon, number, allCorners,
                        [&](const VN_Node &corner) { areComputed &= isSame(corner.normal, normal); });
    });
    return areComputed;
}

// Tests polygon normals, then edges, then corners against what would be computed now, without
// storing the results. Each kind is compared only if no difference was found before.
bool vn_meshIsAsComputed(VN_Mesh *mesh)
{
    vn_meshNeedLinks(mesh);
    // A mesh without edges never counts as computed.
    std::atomic<bool> isSameSoFar = mesh->edges != nullptr;
    const auto compareAll = [&isSameSoFar](int64_t count, const auto &test) {
        VN_parallelFor(isSameSoFar ? count : 0, batchSize, [&](int64_t first, int64_t last) {
            // The shared flag is read at every step, so one difference soon stops the other
            // batches as well.
            while (first < last && isSameSoFar && test(int(first)))
                ++first;
            if (first < last)
                isSameSoFar = false;
        });
    };
    // If the state hasn't changed since all polygon normals were computed, there is no need to
    // compute them again.
    if (mesh->normalsState != vn_meshState(mesh))
        compareAll(mesh->nbPolygons, [mesh](int i) {
            return isSame(mesh->polygons[i].normal, vn_polygonNormal(mesh, mesh->polygons[i]));
        });
    compareAll(mesh->nbEdges, [mesh](int i) {
        // This is a copy, because markEdge writes the flags it finds.
        VN_Edge edge = vn_meshEdge(mesh, i + 1);
        return !markEdge(mesh, edge);
    });
    compareAll(mesh->nbVertices, [mesh](int i) { return hasComputedCorners(mesh, i); });
    return isSameSoFar;
}

static void computeAllCorners(VN_Mesh *mesh, bool markedOnly)
{
    // Done once before the batches start, as they all read the edges and neighbours.
    vn_meshNeedEdges(mesh);
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            if (!markedOnly || mesh->vertices[i].flags & VN_VERTEX_MARKED)
                computeCornerNormals(mesh, int(i));
    });
}

void VN_meshComputesVertexNormal(VN_Mesh *mesh, int vertex)
{
    mesh->flags |= VN_MESH_CREASED;
    // Only a request for all vertices can wait. A single vertex or the marked ones are computed
    // right away.
    if (vertex == VN_MESH_ALL && postponeNormals(mesh, VN_MESH_CORNERS_WAIT))
        return;
    if (vertex == VN_MESH_ALL)
        mesh->flags &= uint16_t(~VN_MESH_CORNERS_WAIT);
    else
        vn_meshNeedLinks(mesh);
    vn_meshChangedExceptNormals(mesh);
    // Any negative number other than VN_MESH_MARKED means all vertices. Numbers past the end do
    // nothing.
    if (vertex < 0)
        computeAllCorners(mesh, vertex == VN_MESH_MARKED);
    else if (vertex < mesh->nbVertices)
        computeCornerNormals(mesh, vertex);
}

static void mark(std::vector<uint8_t> &marks, int number)
{
    // Polygons in different batches share edges and vertices, so two threads may set the same
    // byte. The order doesn't matter, because the marks are read only in later loops.
    std::atomic_ref(marks[size_t(number)]).store(1, std::memory_order_relaxed);
}

// Expects one byte per polygon, nonzero for those to update. Each of the three loops finishes
// before the next begins, since edges need the new polygon normals and corners come after both.
void vn_meshUpdateAroundMarked(VN_Mesh *mesh, const std::vector<uint8_t> &polygons)
{
    vn_meshNeedLinks(mesh);
    vn_meshChangedExceptNormals(mesh);
    mesh->flags |= VN_MESH_CREASED;
    // Edges are numbered from 1, so there is one entry more than there are edges, and entry 0
    // isn't read.
    std::vector<uint8_t> edges(size_t(mesh->nbEdges) + 1), vertices(size_t(mesh->nbVertices));
    std::atomic<bool> arePlain = true, haveChanged = false;
    VN_parallelFor(mesh->nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            if (!polygons[size_t(i)])
                continue;
            VN_Polygon &polygon = mesh->polygons[i];
            polygon.normal = vn_polygonNormal(mesh, polygon);
            if (!vn_isPlainPolygon(mesh, polygon))
                arePlain = false;
            for (int k = 0; k < polygon.nbNodes; ++k)
                if (vn_meshHasVertex(mesh, polygon.nodes[k].vertex)) {
                    mark(edges, std::abs(polygon.nodes[k].edge));
                    mark(vertices, polygon.nodes[k].vertex);
                }
        }
    });
    VN_parallelFor(mesh->edges ? mesh->nbEdges : 0, batchSize, [&](int64_t first, int64_t last) {
        bool hasChanged = false;
        for (int64_t i = first + 1; i <= last; ++i)
            if (edges[size_t(i)])
                hasChanged |= markEdge(mesh, vn_meshEdge(mesh, int(i)));
        if (hasChanged)
            haveChanged = true;
    });
    // This also renews corners of unmarked polygons, where they meet a marked one.
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            if (vertices[size_t(i)])
                computeCornerNormals(mesh, int(i));
    });
    mesh->isPlain &= arePlain;
    if (haveChanged)
        delete std::exchange(mesh->made, nullptr);
}

void vn_meshNeedCornerNormals(const VN_Mesh *constMesh)
{
    vn_meshUnfold(constMesh);
    auto *mesh = const_cast<VN_Mesh *>(constMesh);
    std::atomic_ref flags(mesh->flags);
    // Goes with the release at the end: a thread that finds the flag cleared also sees the
    // finished normals, without taking the lock.
    if (!(flags.load(std::memory_order_acquire) & VN_MESH_CORNERS_WAIT))
        return;

    // One lock serves all meshes, so two meshes can't be completed here at the same time.
    static std::mutex making;
    const std::lock_guard guard(making);
    // Another thread may have computed the normals while this one waited for the lock.
    if (!(flags & VN_MESH_CORNERS_WAIT))
        return;
    if (flags & VN_MESH_POLYGONS_WAIT) { // called between two deformers
        // While VN_MESH_POSTPONES_NORMALS is set, the next call would only postpone the polygon
        // normals again. It is set again afterwards, so the deformers that follow can still
        // postpone theirs.
        mesh->flags &= uint16_t(~(VN_MESH_POSTPONES_NORMALS | VN_MESH_POLYGONS_WAIT));
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        vn_meshPostponeNormals(mesh);
    }
    computeAllCorners(mesh, /*markedOnly=*/false);
    // Cleared only now, since other threads take the cleared flag as a sign that the corners are
    // ready.
    flags.fetch_and(uint16_t(~VN_MESH_CORNERS_WAIT), std::memory_order_release);
}

// If polygons surround the vertex in one sector, all corners share a normal, wherever the sector begins.
VN_Vector vn_meshVertexNormal(const VN_Mesh *mesh, int number)
{
    const VN_Vertex &vertex = mesh->vertices[number];
    int first = 0;
    // An entry of -1 is a gap in the fan, and the sector has to begin right behind it. For
    // neighbours 4, -1, 7 it begins at entry 2; for 4, 7, -1 the gap is at the end, so it begins
    // at 0.
    for (int i = 0; i < vertex.nbNeighbors; ++i)
        if (vertex.neighbors[i].polygon == -1)
            first = i + 1 < vertex.nbNeighbors ? i + 1 : 0;
    // Takes all entries as one sector, so hard edges don't divide this normal.
    return sectorNormal(mesh, vertex, first, vertex.nbNeighbors);
}
