#include "core/geometry/mesh.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <stdarg.h>
#include <stdlib.h>
#include <string>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/alloc.h"
#include "core/ui/dialog.h"

int32_t VN_nbPolMax = 60000;

static constexpr uint32_t grey = 0x00B2B2B2;

template <class Record>
static Record *allocateRow(int count, int step)
{
    if (count <= 0)
        return nullptr;
    return static_cast<Record *>(VN_calloc((size_t(count) + step - 1) / step * step, sizeof(Record)));
}

VN_Mesh *VN_meshAllocate()
{
    VN_Mesh *mesh = allocateRow<VN_Mesh>(1, 1);
    if (!mesh)
        return nullptr;

    mesh->creaseAngle = 60.0f;
    mesh->creaseCos = 0.5f;
    mesh->flags = 0x4;
    return mesh;
}

VN_Vertex *VN_vertexAllocate(int count)
{
    return allocateRow<VN_Vertex>(count, 32);
}

VN_Polygon *VN_polygonAllocate(int count)
{
    return allocateRow<VN_Polygon>(count, 32);
}

VN_Node *VN_polygonNodeAllocate(int count)
{
    VN_Node *nodes = allocateRow<VN_Node>(count, 4);
    if (nodes)
        std::fill_n(nodes, count, VN_Node{-1, 0, {}, 0, 0, grey});
    return nodes;
}

int vn_edgePageRoom(int used)
{
    return std::clamp(int(std::bit_ceil(unsigned(used))), 32, 1024);
}

VN_Edge **VN_edgeAllocate(int last)
{
    if (last < 0)
        return nullptr;

    const int nbPages = last / 1024 + 1;
    VN_Edge **pages = allocateRow<VN_Edge *>(nbPages, 1);
    for (int page = 0; pages && page < nbPages; ++page) {
        const int used = std::min(1024, last - page * 1024 + 1);
        pages[page] = allocateRow<VN_Edge>(vn_edgePageRoom(used), 1);
        if (!pages[page]) {
            while (page-- > 0)
                free(pages[page]);
            free(pages);
            return nullptr;
        }
        std::fill_n(pages[page], used, VN_Edge{-1, -1, -1, -1, 0, 0});
    }
    return pages;
}

void VN_polygonInitialize(VN_Polygon *polygon, int nbNodes, ...)
{
    polygon->nodes = VN_polygonNodeAllocate(nbNodes);
    polygon->nbNodes = polygon->nodes ? nbNodes : 0;

    va_list vertices;
    va_start(vertices, nbNodes);
    for (int i = 0; i < polygon->nbNodes; ++i)
        polygon->nodes[i].vertex = va_arg(vertices, int);
    va_end(vertices);
}

// ---- States

uint64_t vn_meshState(VN_Mesh *mesh)
{
    static std::atomic<uint64_t> last = 0;
    if (mesh->state == 0)
        mesh->state = ++last;
    return mesh->state;
}

void vn_meshChanged(VN_Mesh *mesh)
{
    mesh->state = 0;
}

void vn_meshNormalsChanged(VN_Mesh *mesh)
{
    const bool fit = mesh->state != 0 && mesh->normalsState == mesh->state;
    vn_meshChanged(mesh);
    if (fit)
        mesh->normalsState = vn_meshState(mesh);
}

// ---- Copy

template <class Record>
static bool copyRow(Record *&to, Record *room, const Record *from, int count)
{
    to = room;
    if (!to)
        return count <= 0;
    std::copy_n(from, std::max(count, 0), to);
    return true;
}

static bool copyVertices(const VN_Mesh &from, VN_Mesh &to)
{
    to.vertices = VN_vertexAllocate(from.nbVertices);
    if (!to.vertices)
        return from.nbVertices <= 0;

    for (; to.nbVertices < from.nbVertices; ++to.nbVertices) {
        const VN_Vertex &source = from.vertices[to.nbVertices];
        VN_Vertex &vertex = to.vertices[to.nbVertices];
        const int count = source.nbNeighbors;
        if (!copyRow(vertex.neighbors, allocateRow<VN_VertexNeighbor>(count, 4), source.neighbors, count))
            return false;
        vertex.position = source.position;
        vertex.nbNeighbors = count;
        vertex.flags = source.flags;
    }
    return true;
}

static bool copyPolygons(const VN_Mesh &from, VN_Mesh &to)
{
    to.polygons = VN_polygonAllocate(from.nbPolygons);
    if (!to.polygons)
        return from.nbPolygons <= 0;

    for (; to.nbPolygons < from.nbPolygons; ++to.nbPolygons) {
        const VN_Polygon &source = from.polygons[to.nbPolygons];
        VN_Polygon &polygon = to.polygons[to.nbPolygons];
        polygon = source;
        if (!copyRow(polygon.nodes, allocateRow<VN_Node>(source.nbNodes, 4), source.nodes, source.nbNodes))
            return false;
    }
    return true;
}

static bool copyEdges(const VN_Mesh &from, VN_Mesh &to)
{
    to.edges = VN_edgeAllocate(from.nbEdges);
    if (!to.edges)
        return false;

    to.nbEdges = from.nbEdges;
    for (int page = 0; from.edges && page <= from.nbEdges / 1024; ++page)
        std::copy_n(from.edges[page], std::min(1024, from.nbEdges - page * 1024 + 1), to.edges[page]);
    return true;
}

static bool copyDisplay(const VN_Mesh &from, VN_Mesh &to)
{
    // The last -1 stands behind the count.
    const int entries = from.displayIndices && from.nbDisplayIndices > 0 ? from.nbDisplayIndices + 1 : 0;
    to.nbDisplayIndices = from.nbDisplayIndices;
    return copyRow(to.displayIndices, allocateRow<int32_t>(entries, 64), from.displayIndices, entries);
}

VN_Mesh *VN_meshCopy(VN_Mesh *mesh)
{
    VN_Mesh *copy = mesh ? VN_meshAllocate() : nullptr;
    if (!copy)
        return nullptr;

    copy->creaseAngle = mesh->creaseAngle;
    copy->creaseCos = mesh->creaseCos;
    copy->flags = mesh->flags;
    if (!copyVertices(*mesh, *copy) || !copyPolygons(*mesh, *copy) || !copyEdges(*mesh, *copy) ||
        !copyDisplay(*mesh, *copy)) {
        VN_meshDispose(&copy);
        return nullptr;
    }

    VN_meshCopyPolygonLists(mesh, copy);
    return copy;
}

// ---- Disposal

void vn_meshDisposeEdges(VN_Mesh *mesh)
{
    if (!mesh->edges)
        return;

    for (int page = 0; page <= mesh->nbEdges / 1024; ++page)
        free(mesh->edges[page]);
    free(mesh->edges);
    mesh->edges = nullptr;
    mesh->nbEdges = 0;
}

void vn_meshUnlink(VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbVertices; ++i) {
        free(mesh->vertices[i].neighbors);
        mesh->vertices[i].neighbors = nullptr;
        mesh->vertices[i].nbNeighbors = 0;
    }
    vn_meshDisposeEdges(mesh);
    vn_meshChanged(mesh);
}

void vn_meshDelete(VN_Mesh *mesh)
{
    if (!mesh)
        return;

    VN_meshFreeList(&mesh->polygonList);
    VN_meshFreeList(&mesh->vertexList);
    vn_meshUnlink(mesh);

    free(mesh->vertices);
    mesh->vertices = nullptr;
    mesh->nbVertices = 0;

    for (int i = 0; i < mesh->nbPolygons; ++i)
        free(mesh->polygons[i].nodes);
    free(mesh->polygons);
    mesh->polygons = nullptr;
    mesh->nbPolygons = 0;

    free(mesh->displayIndices);
    mesh->displayIndices = nullptr;
    mesh->nbDisplayIndices = 0;
}

void VN_meshDispose(VN_Mesh **mesh)
{
    if (!mesh || !*mesh)
        return;

    vn_meshDelete(*mesh);
    free(*mesh);
    *mesh = nullptr;
}

// ---- The limit

void VN_maxNbPolWarning()
{
    const std::string limit =
        "objects will exceed " + std::to_string(VN_nbPolMax) + ". You can modify the limit";
    VN_dialogRequestLong("This operation has not been performed on all objects",
                         "because the resulting number of polygons for these", limit.c_str(),
                         "by setting the environment variable: VN_MAX_NB_POL.", "", "Ok");
}

void VN_polyGLLimitation(int nbNodes)
{
    static std::atomic<bool> told = false;
    if (nbNodes > 255 && !told.exchange(true))
        VN_dialogRequestLong("System limitation: A selected polygon with more than 255",
                             "vertices may not be highlighted properly.  The selection and",
                             "ensuing operation will be valid notwithstanding.  For more",
                             "accurate highlighting, try subdividing the polygons.", "", "Continue");
}
