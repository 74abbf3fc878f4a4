/*
 * Creates, copies and frees meshes, and numbers their states. Arrays get spare room and defined
 * initial values. VN_meshCopy packs all fans into one block and all corners into another, which is
 * why the disposal functions handle both the rows and these blocks. Changes reset the state
 * numbers to 0, and the next query draws a new one, so a user of derived data can compare numbers
 * instead of contents. A folded mesh has counts but no arrays, and copying and deleting treat it
 * separately.
 */
#include "core/geometry/mesh.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <stdarg.h>
#include <stdlib.h>
#include <string>
#include <utility>

#include "core/geometry/folded_mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_follow.h"
#include "core/geometry/triangles.h"
#include "core/system/alloc.h"
#include "core/system/question.h"

int32_t VN_nbPolMax = 60000;

// `count` is rounded up to a multiple of `step`. All records are zeroed
template <class Record>
static Record *allocateRow(int count, int step)
{
    // Null also stands for an empty row, so callers must look at the count before they take it for
    // a lack of memory.
    if (count <= 0)
        return nullptr;
    // With a step of 32, 33 records get room for 64.
    return static_cast<Record *>(VN_calloc((size_t(count) + step - 1) / step * step, sizeof(Record)));
}

// Like allocateRow, but clears only the records after the first `count`
template <class Record>
static Record *allocateUnfilled(int count, int step)
{
    // The first `count` records hold arbitrary bytes, and the caller must fill all of them before
    // they are read.
    const size_t used = size_t(std::max(count, 0)), capacity = (used + step - 1) / step * step;
    auto *row = static_cast<Record *>(VN_malloc(capacity * sizeof(Record)));
    if (row)
        std::fill(row + used, row + capacity, Record{});
    return row;
}

VN_Mesh *VN_meshAllocate()
{
    VN_Mesh *mesh = allocateRow<VN_Mesh>(1, /*step=*/1);
    if (!mesh)
        return nullptr;

    mesh->creaseAngle = 60.0f;
    // The cosine of 60 degrees. Angle and cosine are stored side by side and have to change
    // together, as in vn_meshSetLook.
    mesh->creaseCos = 0.5f;
    mesh->flags = VN_MESH_KEEPS_NORMALS;
    return mesh;
}

VN_Vertex *VN_vertexAllocate(int count)
{
    return allocateRow<VN_Vertex>(count, /*step=*/32);
}

VN_Polygon *VN_polygonAllocate(int count)
{
    return allocateRow<VN_Polygon>(count, /*step=*/32);
}

VN_Vertex *vn_vertexAllocateUnset(int count)
{
    return allocateUnfilled<VN_Vertex>(count, /*step=*/32);
}

VN_Polygon *vn_polygonAllocateUnset(int count)
{
    return allocateUnfilled<VN_Polygon>(count, /*step=*/32);
}

VN_Node *VN_polygonNodeAllocate(int count)
{
    VN_Node *nodes = allocateRow<VN_Node>(count, /*step=*/4);
    // Just the requested corners get these values; the spare ones from rounding up stay zero.
    if (nodes)
        std::fill_n(nodes, count, VN_Node{-1, 0, {}, 0, 0, VN_CORNER_GREY});
    return nodes;
}

int vn_edgePageRoom(int used)
{
    // A power of two from 32 up to a full page: 5 edges get room for 32, and 33 get 64.
    return std::clamp(int(std::bit_ceil(unsigned(used))), 32, VN_EDGES_PER_PAGE);
}

VN_Edge **VN_edgeAllocate(int last)
{
    // The argument is the highest index, not a count. So 0 still gives one page, and a negative
    // value gives null.
    if (last < 0)
        return nullptr;

    const int nbPages = last / VN_EDGES_PER_PAGE + 1;
    VN_Edge **pages = allocateRow<VN_Edge *>(nbPages, /*step=*/1);
    const auto roomOf = [=](int64_t page) {
        // Pages before the last are full. The last one holds the rest, including index `last`
        // itself, hence the + 1.
        return vn_edgePageRoom(std::min(VN_EDGES_PER_PAGE, last - int(page) * VN_EDGES_PER_PAGE + 1));
    };
    for (int page = 0; pages && page < nbPages; ++page) {
        pages[page] = static_cast<VN_Edge *>(VN_malloc(size_t(roomOf(page)) * sizeof(VN_Edge)));
        if (!pages[page]) {
            // `page` is the one that failed, so the pages before it are freed and the caller gets
            // all or nothing.
            while (page-- > 0)
                free(pages[page]);
            free(pages);
            return nullptr;
        }
    }
    // The spare room is filled as well, so edges up to the capacity of a page read as unset.
    VN_parallelFor(pages ? nbPages : 0, /*batchSize=*/16, [=](int64_t from, int64_t to) {
        for (int64_t page = from; page < to; ++page)
            std::fill_n(pages[page], roomOf(page), VN_Edge{-1, -1, -1, -1, 0});
    });
    return pages;
}

void VN_polygonInitialize(VN_Polygon *polygon, int nbNodes, ...)
{
    polygon->nodes = VN_polygonNodeAllocate(nbNodes);
    // Without memory the polygon is left with no corners, and the loop below reads none of the
    // arguments. Otherwise there must be one int for each corner.
    polygon->nbNodes = polygon->nodes ? nbNodes : 0;

    va_list vertices;
    va_start(vertices, nbNodes);
    for (int i = 0; i < polygon->nbNodes; ++i)
        polygon->nodes[i].vertex = va_arg(vertices, int);
    va_end(vertices);
}

// ---- States

// Returns the state, which gets a new number if it was 0
static uint64_t numberOf(uint64_t &state)
{
    // One counter serves all meshes and both kinds of state, so a number is handed out once in a
    // run. 0 is reserved for "no number yet".
    static std::atomic<uint64_t> last = 0;
    if (state == 0)
        state = ++last;
    return state;
}

uint64_t vn_meshState(VN_Mesh *mesh)
{
    return numberOf(mesh->state);
}

uint64_t vn_meshStateWithoutPoints(VN_Mesh *mesh)
{
    return numberOf(mesh->stateWithoutPoints);
}

void vn_meshChanged(VN_Mesh *mesh)
{
    // No new number is drawn here, so a long series of changes costs no more than one at the next
    // query.
    mesh->state = mesh->stateWithoutPoints = 0;
}

void vn_meshChangedExceptNormals(VN_Mesh *mesh)
{
    // Normals are current if their number equals that of the mesh. This must be tested before
    // vn_meshChanged clears the number, and 0 is excluded because two unset numbers would be
    // equal, too.
    const bool haveNormals = mesh->state != 0 && mesh->normalsState == mesh->state;
    vn_meshChanged(mesh);
    // Draws the new number at once and gives it to the normals, so they still count as current.
    if (haveNormals)
        mesh->normalsState = vn_meshState(mesh);
}

// ---- Copy

template <class Record>
static bool copyRow(Record *&to, Record *room, const Record *from, int count)
{
    // `to` takes over the block even if the copy fails later, so disposing of the mesh frees it.
    to = room;
    if (!to)
        return count <= 0;
    std::copy_n(from, std::max(count, 0), to);
    return true;
}

static constexpr int64_t copyBatch = 4096;

// In a copy, all fans share one block, and so do all corners.
static bool copyVertices(const VN_Mesh &from, VN_Mesh &to)
{
    const int count = std::max(from.nbVertices, 0);
    to.vertices = VN_vertexAllocate(count);
    if (!to.vertices)
        return count == 0;

    // Sums up the fans by batch, so each batch knows where its part of the block begins and
    // batches can be copied in parallel. If two batches have 10 and 7 neighbours, they start at 0
    // and 10, and the block has 17. The loop below must use the same batch size.
    const std::vector<size_t> sums = vn_sumByBatch(
        count, copyBatch, [&](int64_t i) { return size_t(std::max(from.vertices[i].nbNeighbors, 0)); });
    to.fans = static_cast<VN_VertexNeighbor *>(VN_malloc(sums.back() * sizeof(VN_VertexNeighbor)));
    if (!to.fans && sums.back())
        return false;

    // Set after both allocations have succeeded. After a failure the count is still 0, and
    // VN_meshDispose doesn't walk through records that were not filled.
    to.nbVertices = count;
    to.nbFans = int64_t(sums.back());
    VN_parallelFor(count, copyBatch, [&](int64_t first, int64_t last) {
        VN_VertexNeighbor *next = to.fans + sums[size_t(first / copyBatch)];
        for (int64_t i = first; i < last; ++i) {
            const VN_Vertex &source = from.vertices[i];
            VN_Vertex &vertex = to.vertices[i];
            vertex = source;
            // The assignment above also copied the pointer to the source's fan. It must be
            // replaced, or both meshes would own the same memory.
            vertex.neighbors = source.nbNeighbors > 0 ? next : nullptr;
            next = std::copy_n(source.neighbors, std::max(source.nbNeighbors, 0), next);
        }
    });
    return true;
}

static bool copyPolygons(const VN_Mesh &from, VN_Mesh &to)
{
    const int count = std::max(from.nbPolygons, 0);
    to.polygons = VN_polygonAllocate(count);
    if (!to.polygons)
        return count == 0;

    // Works like copyVertices: sums by batch give each batch its place in the common block of
    // corners.
    const std::vector<size_t> sums = vn_sumByBatch(
        count, copyBatch, [&](int64_t i) { return size_t(std::max(from.polygons[i].nbNodes, 0)); });
    to.corners = static_cast<VN_Node *>(VN_malloc(sums.back() * sizeof(VN_Node)));
    if (!to.corners && sums.back())
        return false;

    to.nbPolygons = count;
    to.nbCorners = int64_t(sums.back());
    VN_parallelFor(count, copyBatch, [&](int64_t first, int64_t last) {
        VN_Node *next = to.corners + sums[size_t(first / copyBatch)];
        for (int64_t i = first; i < last; ++i) {
            const VN_Polygon &source = from.polygons[i];
            VN_Polygon &polygon = to.polygons[i];
            polygon = source;
            // Points into the copy's own block instead of the corners of the source.
            polygon.nodes = source.nbNodes > 0 ? next : nullptr;
            next = std::copy_n(source.nodes, std::max(source.nbNodes, 0), next);
        }
    });
    return true;
}

static bool copyEdges(const VN_Mesh &from, VN_Mesh &to)
{
    // nbEdges is the highest index, so even 0 gives a page. If the source has no pages, the copy's
    // edges stay unset.
    to.edges = VN_edgeAllocate(from.nbEdges);
    if (!to.edges)
        return false;

    to.nbEdges = from.nbEdges;
    for (int page = 0; from.edges && page <= from.nbEdges / VN_EDGES_PER_PAGE; ++page)
        std::copy_n(from.edges[page],
                    std::min(VN_EDGES_PER_PAGE, from.nbEdges - page * VN_EDGES_PER_PAGE + 1), to.edges[page]);
    return true;
}

static bool copyDisplay(const VN_Mesh &from, VN_Mesh &to)
{
    // nbDisplayIndices doesn't count the last -1.
    const int entries = from.displayIndices && from.nbDisplayIndices > 0 ? from.nbDisplayIndices + 1 : 0;
    to.nbDisplayIndices = from.nbDisplayIndices;
    return copyRow(to.displayIndices, allocateRow<int32_t>(entries, /*step=*/64), from.displayIndices,
                   entries);
}

VN_Mesh *VN_meshCopy(VN_Mesh *mesh)
{
    // Copying the folded data avoids making arrays for either mesh.
    if (mesh && vn_meshIsFolded(mesh))
        return vn_meshFoldedCopy(mesh, /*like=*/nullptr);
    VN_Mesh *copy = mesh ? VN_meshAllocate() : nullptr;
    if (!copy)
        return nullptr;
    // Must come before the copying below, which reads the fans and edges directly.
    vn_meshNeedLinks(mesh);

    copy->creaseAngle = mesh->creaseAngle;
    copy->creaseCos = mesh->creaseCos;
    copy->flags = mesh->flags;
    if (!copyVertices(*mesh, *copy) || !copyPolygons(*mesh, *copy) || !copyEdges(*mesh, *copy) ||
        !copyDisplay(*mesh, *copy)) {
        // The copy may be half made here. Counts that were not set are 0 and pointers null, so it
        // can be disposed of like any other mesh.
        VN_meshDispose(&copy);
        return nullptr;
    }

    VN_meshCopyPolygonLists(mesh, copy);
    return copy;
}

void vn_meshSetLook(VN_Mesh *mesh, float creaseAngle, uint16_t flags)
{
    constexpr uint16_t look = VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS;
    mesh->creaseAngle = creaseAngle;
    // The divisor is 180 / pi and turns degrees into radians; 60 degrees give 0.5.
    mesh->creaseCos = float(std::cos(double(creaseAngle) / 57.29577951308232));
    // Takes over the two bits of the look and keeps all other flags of the mesh.
    mesh->flags = uint16_t((mesh->flags & ~look) | (flags & look));
}

// ---- Disposal

void vn_meshDisposeEdges(VN_Mesh *mesh)
{
    if (!mesh->edges)
        return;

    // nbEdges also determines the number of pages, so it must still match the allocation. If it
    // equals VN_EDGES_PER_PAGE, there are two pages.
    for (int page = 0; page <= mesh->nbEdges / VN_EDGES_PER_PAGE; ++page)
        free(mesh->edges[page]);
    free(mesh->edges);
    mesh->edges = nullptr;
    mesh->nbEdges = 0;
}

void vn_meshFreeLinks(VN_Mesh *mesh)
{
    // From here on the mesh no longer counts as folded.
    delete std::exchange(mesh->waiting, nullptr);
    // Goes through the vertices while the common block still exists, since a fan may lie in it or
    // have memory of its own.
    for (int i = 0; i < mesh->nbVertices; ++i)
        vn_meshFreeFan(mesh, mesh->vertices[i]);
    free(mesh->fans);
    mesh->fans = nullptr;
    mesh->nbFans = 0;
    vn_meshDisposeEdges(mesh);
    vn_meshChanged(mesh);
}

void vn_meshDisposePolygons(VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        vn_meshFreeCorners(mesh, mesh->polygons[i]);
    free(mesh->corners);
    free(mesh->polygons);
    mesh->corners = nullptr;
    mesh->polygons = nullptr;
    mesh->nbCorners = mesh->nbPolygons = 0;
}

void vn_meshDelete(VN_Mesh *mesh)
{
    if (!mesh)
        return;

    // The counts of a folded mesh describe arrays that don't exist. Without this, the loops over
    // vertices and polygons would read through null pointers. It has to happen before
    // vn_meshFreeLinks, which removes the mark of a folded mesh.
    if (vn_meshIsFolded(mesh))
        mesh->nbVertices = mesh->nbPolygons = mesh->nbEdges = 0;
    VN_meshFreeList(&mesh->polygonList);
    VN_meshFreeList(&mesh->vertexList);
    vn_meshFreeLinks(mesh);

    // Freed after the links, because vn_meshFreeLinks reads the vertices to find their fans.
    free(mesh->vertices);
    mesh->vertices = nullptr;
    mesh->nbVertices = 0;

    vn_meshDisposePolygons(mesh);
    vn_meshForgetDisplay(mesh);
    delete std::exchange(mesh->made, nullptr);
    vn_meshForgetChanges(mesh);
}

void VN_meshDispose(VN_Mesh **mesh)
{
    if (!mesh || !*mesh)
        return;

    // vn_meshDelete empties the mesh but leaves the record itself, which is freed here. The
    // caller's pointer becomes null, so a second call does nothing.
    vn_meshDelete(*mesh);
    free(*mesh);
    *mesh = nullptr;
}

// ---- The limit

void VN_maxNbPolWarning()
{
    // Keeps the text in a variable because the dialog gets a pointer into it.
    const std::string limit =
        "objects will exceed " + std::to_string(VN_nbPolMax) + ". You can modify the limit";
    VN_dialogRequestLong("This operation has not been performed on all objects",
                         "because the resulting number of polygons for these", limit.c_str(),
                         "by setting the environment variable: VN_MAX_NB_POL.", "", "Ok");
}

void VN_polyGLLimitation(int nbNodes)
{
    static std::atomic<bool> hasWarned = false;
    // The size is tested first, so smaller polygons don't use up the single warning: 255 corners
    // pass, 256 warn. The exchange lets one thread through if several arrive together.
    if (nbNodes > 255 && !hasWarned.exchange(true))
        VN_dialogRequestLong("System limitation: A selected polygon with more than 255",
                             "vertices may not be highlighted properly.  The selection and",
                             "ensuing operation will be valid notwithstanding.  For more",
                             "accurate highlighting, try subdividing the polygons.", "", "Continue");
}
