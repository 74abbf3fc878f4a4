/*
 * Splits a mesh into its points, which differ from shape to shape, and a frame with all the rest,
 * which meshes of the same build share through a shared_ptr. vn_meshFoldedCopy makes such a mesh:
 * it reuses the frame of `like` if that fits, else builds one, and stores normals only if the
 * points don't yield exactly the same ones. A folded mesh has counts and settings but no arrays;
 * its shape hangs on `waiting`. vn_meshMakeArrays turns it into an ordinary mesh in place,
 * vn_WholeMesh gives a temporary whole one, and the functions at the end read it as it is.
 */
#include "core/geometry/folded_mesh.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>
#include <atomic>
#include <new>
#include <utility>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_sectors.h"

namespace
{

// findGroups divides by this to find its batch, so vn_sumByBatch and the loop that uses its sums
// must both get the same size.
constexpr int64_t batchSize = 8192;

template <class Value>
using Row = std::vector<Value, VN_LargeAllocator<Value>>;

// Corners that normally share a normal, since they belong to one sector (mesh_sectors.h)
struct Group {
    int32_t vertex;       // -1: a corner without sector, which takes its normal from the frame
    int32_t first, count; // entries of the fan; without sector, `first` is the corner
};

// What shapes share: polygons and edges, with materials, texture coordinates, colours and marks
struct SharedMesh {
    vn_MeshPtr mesh;      // a mesh with all arrays and all corners in one block
    // After findGroups every corner has a valid index here, separators included, so readers don't
    // check for -1.
    Row<int32_t> groupOf; // index in `groups`, by corner
    Row<Group> groups;
    bool hasMarks;
};

} // namespace

// The normals have three forms: none, one per group, or one per corner. If each of the 8 vertices
// of a cube has a single sector, its 24 corners need 8 normals in the second form and 24 in the
// third. Polygon normals aren't stored; unfolding computes them from the points.
struct vn_FoldedMesh {
    std::shared_ptr<const SharedMesh> frame;
    Row<VN_Vector> points;
    Row<VN_Vector>
        normals; // by group, or by corner if hasCornerNormals is set; empty: computed from the points
    bool hasCornerNormals = false;
};

// Only for folded meshes: `waiting` and its `folded` are used without a check.
static const vn_FoldedMesh &shapeOf(const VN_Mesh &mesh)
{
    return *mesh.waiting->folded;
}

// Calls `test` from several threads at once, so it may only read. The first failure makes the
// other batches stop before their next element. A count of 0 gives true.
template <class Test>
static bool areAll(int64_t count, const Test &test)
{
    std::atomic<bool> isTrueSoFar = true;
    VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
        while (first < last && isTrueSoFar && test(int(first)))
            ++first;
        if (first < last)
            isTrueSoFar = false;
    });
    return isTrueSoFar;
}

// Compares bits, not values: 0 and -0 differ, and a NaN equals itself. So a normal that is left
// out because it can be computed comes back bit for bit.
static bool isSame(const VN_Vector &a, const VN_Vector &b)
{
    return memcmp(&a, &b, sizeof a) == 0;
}

// ---- Frames

static bool isSamePolygon(const VN_Polygon &a, const VN_Polygon &b)
{
    // Polygon and corner normals are left out on purpose, since they belong to the shape and not
    // to the frame. The test of nbNodes has to come first, as std::equal reads that many corners
    // of b.
    return a.nbNodes == b.nbNodes && a.material == b.material && a.flags == b.flags &&
           std::equal(a.nodes, a.nodes + a.nbNodes, b.nodes, [](const VN_Node &x, const VN_Node &y) {
               return x.vertex == y.vertex && x.edge == y.edge && x.color == y.color &&
                      memcmp(&x.u, &y.u, sizeof x.u) == 0 && memcmp(&x.v, &y.v, sizeof x.v) == 0;
           });
}

static bool isSameFan(const VN_Vertex &a, const VN_Vertex &b)
{
    // The position isn't compared, because it may differ between shapes. Without neighbours the
    // pointers may be null, which memcmp doesn't allow even for 0 bytes.
    return a.flags == b.flags && a.nbNeighbors == b.nbNeighbors &&
           (a.nbNeighbors <= 0 ||
            memcmp(a.neighbors, b.neighbors, size_t(a.nbNeighbors) * sizeof *a.neighbors) == 0);
}

static bool isSameEdge(const VN_Edge &a, const VN_Edge &b)
{
    // The comparison of bytes ends before the flags, because padding follows these 16 bits and its
    // content is arbitrary.
    return memcmp(&a, &b, offsetof(VN_Edge, flags)) == 0 && a.flags == b.flags;
}

static bool fitsSharedMesh(const VN_Mesh &mesh, const SharedMesh &frame)
{
    const VN_Mesh &other = *frame.mesh;
    // The counts are compared first because the tests below use one index for both meshes. The
    // flags and crease angle of the mesh itself don't matter here: each folded mesh keeps its own.
    return mesh.nbVertices == other.nbVertices && mesh.nbPolygons == other.nbPolygons &&
           mesh.nbEdges == other.nbEdges &&
           areAll(mesh.nbVertices, [&](int i) { return isSameFan(mesh.vertices[i], other.vertices[i]); }) &&
           areAll(mesh.nbPolygons,
                  [&](int i) { return isSamePolygon(mesh.polygons[i], other.polygons[i]); }) &&
           areAll(mesh.nbEdges + 1,
                  [&](int i) { return isSameEdge(vn_meshEdge(&mesh, i), vn_meshEdge(&other, i)); });
}

static void findGroups(SharedMesh &frame)
{
    const VN_Mesh *mesh = frame.mesh.get();
    // Counting first lets the second pass fill `groups` in parallel without locks. With 5 sectors
    // in the first batch and 7 in the second, the batches start at groups[0] and groups[5], and
    // sums.back() is 12.
    const std::vector<size_t> sums = vn_sumByBatch(mesh->nbVertices, batchSize, [mesh](int64_t i) {
        size_t count = 0;
        vn_eachSector(mesh, mesh->vertices[i], [&](int, int, bool) { ++count; });
        return count;
    });
    frame.groups.resize(sums.back());
    frame.groupOf.resize(size_t(mesh->nbCorners));
    std::fill(frame.groupOf.begin(), frame.groupOf.end(), -1);
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t from, int64_t to) {
        size_t next = sums[size_t(from / batchSize)];
        for (int64_t i = from; i < to; ++i) {
            const VN_Vertex &vertex = mesh->vertices[i];
            vn_eachSector(mesh, vertex, [&](int first, int count, bool allCorners) {
                frame.groups[next] = {int32_t(i), first, count};
                vn_eachInSector(vertex, first, count, [&](int polygon) {
                    vn_eachCornerAt(mesh->polygons[polygon], int(i), allCorners, [&](const VN_Node &corner) {
                        // This subtraction gives the index of a corner only because the copy in
                        // the frame has all corners in one block.
                        frame.groupOf[size_t(&corner - mesh->corners)] = int32_t(next);
                    });
                });
                ++next;
            });
        }
    });
    // Corners that no sector has reached get a group of their own, with their index as `first`.
    // This runs on one thread because push_back may move the array.
    for (size_t i = 0; i < frame.groupOf.size(); ++i)
        if (frame.groupOf[i] < 0) {
            frame.groupOf[i] = int32_t(frame.groups.size());
            frame.groups.push_back({-1, int32_t(i), 0});
        }
}

static bool hasMarks(const VN_Mesh &mesh)
{
    // Hardness, visibility and borders of edges don't count as marks, only these flags do. Of
    // vertices and polygons, any flag counts.
    constexpr uint16_t edgeMarks = VN_EDGE_SELECTED | VN_EDGE_MODIFIED | VN_EDGE_MARKED;
    return !areAll(mesh.nbVertices, [&](int i) { return mesh.vertices[i].flags == 0; }) ||
           !areAll(mesh.nbPolygons, [&](int i) { return mesh.polygons[i].flags == 0; }) ||
           !areAll(mesh.nbEdges, [&](int i) { return !(vn_meshEdge(&mesh, i + 1).flags & edgeMarks); });
}

static std::shared_ptr<const SharedMesh> newSharedMesh(VN_Mesh *mesh)
{
    auto frame = std::make_shared<SharedMesh>();
    frame->mesh.reset(VN_meshCopy(mesh));
    if (!frame->mesh)
        throw std::bad_alloc();
    // Wire lines and lists would only burden the shared copy: the lists contain centres and mean
    // normals, which depend on the points of a single shape.
    vn_meshForgetDisplay(frame->mesh.get());
    VN_meshFreeList(&frame->mesh->polygonList);
    VN_meshFreeList(&frame->mesh->vertexList);
    findGroups(*frame);
    frame->hasMarks = hasMarks(*frame->mesh);
    return frame;
}

// ---- Normals

static Row<VN_Vector> polygonNormals(const VN_Mesh &mesh, const vn_FoldedMesh &shape)
{
    // When unfolding, `mesh` has no arrays yet. So the corners come from the frame and the
    // positions from the shape.
    Row<VN_Vector> normals(size_t(mesh.nbPolygons));
    VN_parallelFor(mesh.nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            normals[size_t(i)] =
                vn_polygonNormalAt(&mesh, shape.frame->mesh->polygons[i], shape.points.data());
    });
    return normals;
}

static Row<VN_Vector> groupNormals(const SharedMesh &frame, const Row<VN_Vector> &normalsOfPolygons)
{
    Row<VN_Vector> normals(frame.groups.size());
    VN_parallelFor(int64_t(frame.groups.size()), batchSize, [&](int64_t from, int64_t to) {
        for (int64_t i = from; i < to; ++i) {
            const auto [vertex, first, count] = frame.groups[size_t(i)];
            // A corner without sector gets the normal of the mesh from which the frame was made.
            // If another shape has a different one there, areOfGroups notices it and foldNormals
            // stores the normals.
            normals[size_t(i)] =
                vertex < 0 ? frame.mesh->corners[first].normal
                           : vn_sectorNormal(frame.mesh->vertices[vertex], first, count,
                                             [&](int polygon) { return normalsOfPolygons[size_t(polygon)]; });
        }
    });
    return normals;
}

// Calls visit(corner, its index in the frame's block) on all cores
template <class Visit>
static void eachCorner(const VN_Mesh &mesh, const SharedMesh &frame, const Visit &visit)
{
    VN_parallelFor(mesh.nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i) {
            // The offset is taken from the frame because the corners of `mesh` may be allocated
            // singly. If polygon 0 has corners 0 to 3 in the block, corner 2 of polygon 1 gets the
            // index 4 + 2 = 6.
            const int64_t offset = frame.mesh->polygons[i].nodes - frame.mesh->corners;
            for (int n = 0; n < mesh.polygons[i].nbNodes; ++n)
                visit(mesh.polygons[i].nodes[n], size_t(offset + n));
        }
    });
}

// Whether each corner has the normal of its group
static bool areOfGroups(const VN_Mesh &mesh, const SharedMesh &frame, const Row<VN_Vector> &normals)
{
    std::atomic<bool> haveThem = true;
    eachCorner(mesh, frame, [&](const VN_Node &corner, size_t index) {
        if (!isSame(corner.normal, normals[size_t(frame.groupOf[index])]))
            haveThem = false;
    });
    return haveThem;
}

// Tries the cheapest form first and needs the points in the shape already. If the computed normals
// match, `normals` stays empty, which means that they are computed again when needed.
static void foldNormals(const VN_Mesh &mesh, vn_FoldedMesh *shape)
{
    const SharedMesh &frame = *shape->frame;
    Row<VN_Vector> normals = groupNormals(frame, polygonNormals(mesh, *shape));
    if (areOfGroups(mesh, frame, normals))
        return;

    Row<VN_Vector> cornerNormals(frame.groupOf.size());
    eachCorner(mesh, frame,
               [&](const VN_Node &corner, size_t index) { cornerNormals[index] = corner.normal; });
    // The last corner of a group wins, and the check below shows whether the others agree. If
    // corners 0 and 1 of a group have normals A and B, the group gets B, corner 0 differs, and all
    // normals are stored by corner.
    for (size_t i = 0; i < cornerNormals.size(); ++i)
        normals[size_t(frame.groupOf[i])] = cornerNormals[i];
    shape->hasCornerNormals = !areOfGroups(mesh, frame, normals);
    shape->normals = std::move(shape->hasCornerNormals ? cornerNormals : normals);
}

// ---- Folding and unfolding

static std::shared_ptr<const vn_FoldedMesh> fold(VN_Mesh *mesh, const VN_Mesh *like)
{
    auto shape = std::make_shared<vn_FoldedMesh>();
    const bool isSharing = like && vn_meshIsFolded(like) && fitsSharedMesh(*mesh, *shapeOf(*like).frame);
    shape->frame = isSharing ? shapeOf(*like).frame : newSharedMesh(mesh);
    shape->points.resize(size_t(mesh->nbVertices));
    VN_parallelFor(mesh->nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            shape->points[size_t(i)] = mesh->vertices[i].position;
    });
    foldNormals(*mesh, shape.get());
    return shape;
}

static void copySettings(const VN_Mesh &from, VN_Mesh *to)
{
    to->creaseAngle = from.creaseAngle;
    to->creaseCos = from.creaseCos;
    to->flags = from.flags;
}

// A copy of a folded mesh shares the whole shape, and `like` plays no part then. Returns null if
// memory runs out.
VN_Mesh *vn_meshFoldedCopy(VN_Mesh *mesh, const VN_Mesh *like)
try {
    std::shared_ptr<const vn_FoldedMesh> shape;
    if (vn_meshIsFolded(mesh)) {
        shape = mesh->waiting->folded;
    } else {
        vn_meshNeedLinks(mesh);
        // Without arrays there is nothing to split, and while normals are postponed the corners
        // may still hold outdated ones. Such a mesh gets an ordinary deep copy.
        if (!mesh->vertices || !mesh->polygons || !mesh->edges || mesh->flags & VN_MESH_POSTPONES_NORMALS)
            return VN_meshCopy(mesh);
        shape = fold(mesh, like);
    }

    vn_MeshPtr copy(VN_meshAllocate());
    if (!copy)
        return nullptr;
    copySettings(*mesh, copy.get());
    copy->waiting = new vn_StoredEdges;
    copy->waiting->folded = std::move(shape);
    // The counts are set although the arrays are null: unfolding takes the number of points and
    // polygons from here.
    copy->nbVertices = mesh->nbVertices;
    copy->nbPolygons = mesh->nbPolygons;
    copy->nbEdges = mesh->nbEdges;
    return copy.release();
} catch (const std::bad_alloc &) {
    return nullptr;
}

// Works on a copy of the frame, so other shapes that share it don't change. Throws std::bad_alloc
// if the copy fails.
static vn_MeshPtr unfolded(const VN_Mesh &mesh, const vn_FoldedMesh &shape)
{
    const SharedMesh &frame = *shape.frame;
    vn_MeshPtr wholeMesh(VN_meshCopy(frame.mesh.get()));
    if (!wholeMesh)
        throw std::bad_alloc();
    copySettings(mesh, wholeMesh.get());

    const Row<VN_Vector> normalsOfPolygons = polygonNormals(mesh, shape);
    const Row<VN_Vector> computed =
        shape.normals.empty() ? groupNormals(frame, normalsOfPolygons) : Row<VN_Vector>();
    const Row<VN_Vector> &normals = shape.normals.empty() ? computed : shape.normals;
    eachCorner(*wholeMesh, frame, [&](VN_Node &corner, size_t index) {
        corner.normal = normals[shape.hasCornerNormals ? index : size_t(frame.groupOf[index])];
    });
    VN_parallelFor(mesh.nbVertices, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            wholeMesh->vertices[i].position = shape.points[size_t(i)];
    });
    VN_parallelFor(mesh.nbPolygons, batchSize, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            wholeMesh->polygons[i].normal = normalsOfPolygons[size_t(i)];
    });
    // Has to come last, since the lists hold values that depend on the positions and normals set
    // above.
    VN_meshUpdatePolygonLists(wholeMesh.get());
    return wholeMesh;
}

void vn_meshUnfold(const VN_Mesh *mesh)
{
    if (vn_meshIsFolded(mesh))
        vn_meshNeedEdges(mesh);
}

// Builds everything aside and then swaps, so a failed allocation leaves the mesh folded and its
// address stays the same. It keeps its state numbers, so data made for them remain valid.
void vn_meshMakeArrays(VN_Mesh *mesh, const vn_FoldedMesh &folded)
{
    const vn_MeshPtr wholeMesh = unfolded(*mesh, folded);
    wholeMesh->state = mesh->state;
    wholeMesh->stateWithoutPoints = mesh->stateWithoutPoints;
    wholeMesh->waiting = mesh->waiting; // vn_meshNeedEdges still needs it
    std::swap(*wholeMesh, *mesh);
    // After the swap wholeMesh has the old contents and is about to be disposed of. Both meshes
    // point to the same `waiting`, which must survive, and the old counts have no arrays behind
    // them.
    wholeMesh->waiting = nullptr;
    wholeMesh->nbVertices = wholeMesh->nbPolygons = wholeMesh->nbEdges = 0;
}

// ---- Reading a mesh that stays folded

bool vn_areFoldedAlike(const VN_Mesh *a, const VN_Mesh *b)
{
    // Compares the address of the shape, not its contents. Copies of one folded mesh are alike;
    // meshes folded separately aren't, even with equal points.
    return vn_meshIsFolded(a) && vn_meshIsFolded(b) && &shapeOf(*a) == &shapeOf(*b) && a->flags == b->flags &&
           a->creaseAngle == b->creaseAngle;
}

// An ordinary mesh is passed through, so writing to `whole` changes it. For a folded one `whole`
// is a separate copy, and the given mesh stays folded.
vn_WholeMesh::vn_WholeMesh(VN_Mesh *mesh)
    : given(mesh), whole(vn_meshIsFolded(mesh) ? unfolded(*mesh, shapeOf(*mesh)).release() : mesh)
{
}

vn_WholeMesh::~vn_WholeMesh()
{
    VN_Mesh *copy = whole;
    if (copy != given)
        VN_meshDispose(&copy);
}

// Only for folded meshes. The points belong to the shape, so the pointer is valid only while some
// mesh still holds it.
const VN_Vector *vn_foldedPoints(const VN_Mesh *mesh)
{
    return shapeOf(*mesh).points.data();
}

// Null also if the shape stores its own normals. Treat the result as read-only, since other shapes
// share it; its positions and normals are those of the mesh from which the frame was made.
VN_Mesh *vn_foldedSharedMesh(const VN_Mesh *mesh)
{
    return vn_meshIsFolded(mesh) && shapeOf(*mesh).normals.empty() ? shapeOf(*mesh).frame->mesh.get()
                                                                   : nullptr;
}

bool vn_foldedHasMarks(const VN_Mesh *mesh)
{
    return shapeOf(*mesh).frame->hasMarks;
}

vn_CornerNormals::vn_CornerNormals(const VN_Mesh *mesh)
{
    if (!vn_meshIsFolded(mesh)) {
        vn_meshNeedCornerNormals(mesh);
        polygons = mesh->polygons;
        return;
    }
    const vn_FoldedMesh &shape = shapeOf(*mesh);
    polygons = shape.frame->mesh->polygons;
    corners = shape.frame->mesh->corners;
    // Null means that `normals` is indexed by corner, otherwise by group. Computed normals are
    // always by group, which fits because hasCornerNormals is false when none are stored.
    groupOf = shape.hasCornerNormals ? nullptr : shape.frame->groupOf.data();
    normals = shape.normals.data();
    if (shape.normals.empty()) {
        const auto row =
            std::make_shared<const Row<VN_Vector>>(groupNormals(*shape.frame, polygonNormals(*mesh, shape)));
        normals = row->data();
        // Keeps the computed row alive as long as this object. Stored normals aren't copied, so
        // there the shape has to outlive it.
        computed = row;
    }
}
