/*
 * Moves vertices of a mesh and renews what depends on them: first polygon normals, then hard
 * edges, then corner normals. The polygons to renew are found through the neighbours of the moved
 * vertices. Few changes are handled with sorted lists of numbers, many with one byte per polygon,
 * which vn_meshUpdateAroundMarked works through in parallel. Vertices can also be moved first and
 * their polygons marked with VN_POLYGON_CHANGED, which VN_meshUpdateTagged then updates together.
 */
#include <algorithm>
#include <atomic>
#include <span>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/geometry/mesh_changes.h"

// Sorting comes first because std::unique removes only neighbouring duplicates: 5, 2, 5 becomes 2,
// 5.
static void makeUnique(std::vector<int> &numbers)
{
    std::sort(numbers.begin(), numbers.end());
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
}

// A drag calls this at every step, so only the surroundings of the polygons are searched.
static std::vector<int> updateAround(VN_Mesh *mesh, std::vector<int> polygons, bool cornerNormals)
{
    makeUnique(polygons);
    std::vector<int> edges, vertices;
    for (const int number : polygons) {
        // This loop has to finish before the edges are updated, since an edge compares the normals
        // of both its polygons.
        VN_meshComputesPolygonNormal(mesh, number);
        const VN_Polygon &polygon = mesh->polygons[number];
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (vn_meshHasVertex(mesh, polygon.nodes[i].vertex)) {
                // Edge numbers can be negative here, while VN_meshComputeHardEdge expects them
                // from 1 on.
                edges.push_back(abs(polygon.nodes[i].edge));
                vertices.push_back(polygon.nodes[i].vertex);
            }
    }

    makeUnique(edges);
    for (const int edge : edges)
        VN_meshComputeHardEdge(mesh, edge);
    makeUnique(vertices);
    for (size_t i = 0; cornerNormals && i < vertices.size(); ++i)
        VN_meshComputesVertexNormal(mesh, vertices[i]);
    // Holds the vertices of all updated polygons, not just those that moved, and also if their
    // corner normals were left out.
    return vertices;
}

void vn_meshUpdateAround(VN_Mesh *mesh, std::vector<int> polygons, bool cornerNormals)
{
    updateAround(mesh, std::move(polygons), cornerNormals);
}

bool vn_meshHasChangedPolygons(const VN_Mesh *mesh)
{
    const std::vector<size_t> sums = vn_sumByBatch(mesh->nbPolygons, 1 << 14, [=](int64_t i) {
        return size_t((mesh->polygons[i].flags & VN_POLYGON_CHANGED) != 0);
    });
    // The last sum is the total over all batches.
    return sums.back() > 0;
}

void VN_meshUpdateTagged(VN_Mesh *mesh)
{
    if (vn_meshIsUpToDate(mesh)) {
        VN_CHECK(!vn_meshHasChangedPolygons(mesh));
        return;
    }
    std::vector<uint8_t> changed(size_t(mesh->nbPolygons));
    const std::vector<size_t> sums = vn_sumByBatch(mesh->nbPolygons, 1 << 14, [&](int64_t i) {
        changed[size_t(i)] = (mesh->polygons[i].flags & VN_POLYGON_CHANGED) != 0;
        return size_t(changed[size_t(i)]);
    });
    if (sums.back() == 0)
        return;

    // Above an eighth of the polygons, marks replace the list. With 8000 polygons, 1000 changed
    // ones still go into the list, but 1001 don't.
    const bool areMany = sums.back() > changed.size() / 8;
    std::vector<int> numbers;
    for (size_t i = 0; i < changed.size(); ++i)
        if (changed[i]) {
            // The flag must be gone before the update, because computeCornerNormals leaves the
            // corners of marked polygons alone.
            mesh->polygons[i].flags &= uint16_t(~VN_POLYGON_CHANGED);
            if (!areMany)
                numbers.push_back(int(i));
        }
    if (areMany)
        vn_meshUpdateAroundMarked(mesh, changed);
    else
        updateAround(mesh, std::move(numbers), /*cornerNormals=*/true);
}

template <class Visit>
static void eachPolygonAt(const VN_Mesh *mesh, int vertex, const Visit &visit)
{
    const VN_Vertex &centre = mesh->vertices[vertex];
    for (int i = 0; i < centre.nbNeighbors; ++i)
        if (const int polygon = centre.neighbors[i].polygon; polygon != -1)
            visit(polygon);
}

static void moveMany(VN_Mesh *mesh, std::span<const int32_t> vertices, std::span<const VN_Vector> positions)
{
    // Several threads may mark the same polygon, hence the atomic store below. It can be relaxed,
    // since the marks are read only after the loop. Positions are written without such protection,
    // so no vertex may be listed twice.
    std::vector<uint8_t> isTouched(size_t(mesh->nbPolygons));
    VN_parallelFor(int64_t(vertices.size()), 1 << 13, [&](int64_t first, int64_t last) {
        for (auto i = size_t(first); i < size_t(last); ++i) {
            mesh->vertices[vertices[i]].position = positions[i];
            eachPolygonAt(mesh, vertices[i], [&](int polygon) {
                std::atomic_ref(isTouched[size_t(polygon)]).store(1, std::memory_order_relaxed);
            });
        }
    });
    vn_meshUpdateAroundMarked(mesh, isTouched);
}

static void moveFew(VN_Mesh *mesh, std::span<const int32_t> vertices, std::span<const VN_Vector> positions,
                    vn_MeshChange *change)
{
    std::vector<int> touchedPolygons;
    for (size_t i = 0; i < vertices.size(); ++i) {
        VN_Vector &position = mesh->vertices[vertices[i]].position;
        // Former positions are kept in the order of the given vertices.
        change->formerPositions.push_back(std::exchange(position, positions[i]));
        eachPolygonAt(mesh, vertices[i], [&](int polygon) { touchedPolygons.push_back(polygon); });
    }
    change->vertices = updateAround(mesh, std::move(touchedPolygons), /*cornerNormals=*/true);
    // The moved vertices come last, in the order of formerPositions, even if they are already
    // among the others. This also covers vertices without a polygon.
    change->vertices.insert(change->vertices.end(), vertices.begin(), vertices.end());
}

void vn_meshMoveVertices(VN_Mesh *mesh, std::span<const int32_t> vertices,
                         std::span<const VN_Vector> positions)
{
    if (vertices.empty())
        return;
    // The neighbours lead to the touched polygons, so the links must exist before anything moves.
    vn_meshNeedLinks(mesh);
    vn_OverrideMeshChange recordedChange(mesh);
    vn_meshChangedExceptNormals(mesh);
    // The 64 keeps small meshes on the path that records each vertex. With 800 vertices, the limit
    // is 800 / 8 + 64 = 164, so moving 165 counts as everywhere.
    recordedChange.isEverywhere = vertices.size() > size_t(mesh->nbVertices) / 8 + 64;
    if (recordedChange.isEverywhere)
        moveMany(mesh, vertices, positions);
    else
        moveFew(mesh, vertices, positions, &recordedChange.change);

    // Corners of polygons with VN_POLYGON_CHANGED keep their normals, so these aren't up to date.
    const auto isChanged = [&](int32_t vertex) {
        bool isAny = false;
        eachPolygonAt(mesh, vertex, [&](int polygon) {
            isAny |= (mesh->polygons[polygon].flags & VN_POLYGON_CHANGED) != 0;
        });
        return isAny;
    };
    // Can only turn the value from true to false. After a small move, it is enough to look at the
    // polygons around the recorded vertices.
    recordedChange.isUpToDate =
        recordedChange.isUpToDate &&
        !(recordedChange.isEverywhere ? vn_meshHasChangedPolygons(mesh)
                                      : std::ranges::any_of(recordedChange.change.vertices, isChanged));
}

int VN_meshMoveVertex(VN_Mesh *mesh, int vertex, const VN_Vector *position)
{
    if (!vn_meshHasVertex(mesh, vertex))
        return 0;
    vn_meshMoveVertices(mesh, {&vertex, 1}, {position, 1});
    return 1;
}

void VN_meshTransformSelectedVertices(VN_Mesh *mesh, const VN_Vector *position, int absolute,
                                      const float matrix[4][4])
{
    vn_meshChangedExceptNormals(mesh);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vertex &vertex = mesh->vertices[i];
        if (!(vertex.flags & VN_VERTEX_TAGGED))
            continue;
        // In absolute mode, all tagged vertices end up at the same point.
        if (absolute)
            vertex.position = *position;
        else
            VN_vectorMultiplyMatrix(&vertex.position, matrix, &vertex.position, /*count=*/1);
        // Only marks the polygon here, so one with several tagged vertices is computed once, at
        // the end.
        eachPolygonAt(mesh, i, [&](int polygon) { mesh->polygons[polygon].flags |= VN_POLYGON_CHANGED; });
    }

    // This also updates polygons that were marked before: an extrusion leaves its polygons marked until they are moved.
    VN_meshUpdateTagged(mesh);
}

// Copies by number, up to the smaller count of each kind, so the result makes sense only if both
// meshes are numbered alike.
void VN_meshTransferVertices(VN_Mesh *from, VN_Mesh *to)
{
    vn_meshNeedCornerNormals(from);
    // Polygons beyond the end of the source keep their own corner normals. If these are still
    // waiting, they must be computed now, before the flag is cleared.
    if (from->nbPolygons < to->nbPolygons)
        vn_meshNeedCornerNormals(to);
    // With the flag still set, a later vn_meshNeedCornerNormals would overwrite the copied
    // normals.
    to->flags &= uint16_t(~VN_MESH_CORNERS_WAIT);
    vn_meshChanged(to);
    VN_parallelFor(std::min(from->nbVertices, to->nbVertices), 1 << 15, [=](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            to->vertices[i].position = from->vertices[i].position;
    });
    VN_parallelFor(std::min(from->nbPolygons, to->nbPolygons), 1 << 13, [=](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            const VN_Polygon &source = from->polygons[i];
            VN_Polygon &target = to->polygons[i];
            target.normal = source.normal;
            // Separators before holes have no vertex, so there is no normal to copy.
            for (int k = std::min(source.nbNodes, target.nbNodes); k-- > 0;)
                if (source.nodes[k].vertex != -1)
                    target.nodes[k].normal = source.nodes[k].normal;
        }
    });
}
