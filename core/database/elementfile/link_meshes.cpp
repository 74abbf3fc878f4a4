#include "core/database/elementfile/link_meshes.h"

#include <stdlib.h>

#include <exception>
#include <span>
#include <utility>
#include <vector>

#include "core/database/elementfile/files_ahead.h"
#include "core/database/elementfile/mesh_rows.h"
#include "core/geometry/mesh_changes.h"
#include "core/model/model.h"
#include "core/system/parallel.h"
#include "core/system/process.h"

static void dropStrayPolygons(VN_Mesh *mesh)
{
    constexpr int64_t batchSize = 2048;
    const std::vector<size_t> strays = vn_sumByBatch(
        mesh->nbPolygons, batchSize, [&](int64_t i) { return isStray(mesh, mesh->polygons[i]); });
    if (strays.back() == 0)
        return;

    int kept = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        if (isStray(mesh, polygon)) {
            vn_meshFreeCorners(mesh, polygon);
            continue;
        }
        if (kept < i)
            mesh->polygons[kept] = polygon;
        ++kept;
    }
    std::fill(mesh->polygons + kept, mesh->polygons + mesh->nbPolygons, VN_Polygon{});
    mesh->nbPolygons = kept;
}

// The parts of a mesh in a file that is in memory. They were checked to be complete
struct MeshBytes {
    const __VN_Model *model = nullptr; // the model that gets the mesh; null: the mesh was read already
    const unsigned char *vertices = nullptr, *polygons = nullptr, *edges = nullptr;
    int32_t nbVertices = 0, nbPolygons = 0, nbEdges = 0;
    int64_t nbCorners = 0;
    bool withFlags = false; // whether polygons have flags
};

// Data of a mesh in the file, apart from vertices and polygons, which is kept until the mesh is linked
struct StoredLinks {
    VN_Mesh *mesh;
    vn_StoredEdges edges;
    bool hasEdges, hasNormals, hasStrays;
    MeshBytes bytes = {}; // the whole mesh, if it wasn't read yet
};

// Reads vertices and polygons of a mesh that is still in memory
static void readVerticesAndPolygons(MeshBytes &bytes, VN_Mesh *mesh)
{
    const int nbMaterials = std::exchange(bytes.model, nullptr)->nbMtrl;
    mesh->vertices = VN_vertexAllocate(bytes.nbVertices);
    mesh->nbVertices = mesh->vertices ? bytes.nbVertices : 0;
    const unsigned char *cursor = bytes.vertices;
    for (VN_Vertex *vertex = mesh->vertices; vertex < mesh->vertices + mesh->nbVertices; ++vertex) {
        vertex->position = readVector(cursor);
        vertex->flags = readNumber<uint16_t>(cursor);
    }

    mesh->polygons = VN_polygonAllocate(bytes.nbPolygons);
    mesh->corners = static_cast<VN_Node *>(VN_malloc(size_t(bytes.nbCorners) * sizeof(VN_Node)));
    if (!mesh->polygons || (!mesh->corners && bytes.nbCorners > 0))
        return;
    mesh->nbPolygons = bytes.nbPolygons;
    mesh->nbCorners = bytes.nbCorners;
    VN_Node *corner = mesh->corners;
    cursor = bytes.polygons;
    for (VN_Polygon *polygon = mesh->polygons; polygon < mesh->polygons + mesh->nbPolygons; ++polygon) {
        polygon->nbNodes = cornersAt(cursor);
        polygon->nodes = polygon->nbNodes ? corner : nullptr;
        cursor += 2;
        for (const VN_Node *end = corner + polygon->nbNodes; corner < end; ++corner, cursor += cornerBytes)
            readCorner(cursor, *corner);
        polygon->material = readNumber<int16_t>(cursor);
        if (polygon->material < 0 || polygon->material >= nbMaterials)
            polygon->material = 0;
        if (bytes.withFlags)
            polygon->flags = readNumber<uint16_t>(cursor);
    }
}

// Most pictures need no edges and fans. So processes that only render create them for a large mesh when they are first
// used. With LUMACAST_CHECKS this also applies to small meshes, to find code that uses them without asking for them.
#ifdef LUMACAST_CHECKS
static constexpr bool smallMeshesWait = true;
#else
static constexpr bool smallMeshesWait = false;
#endif

static void link(StoredLinks &stored, bool isLarge)
{
    VN_Mesh *mesh = stored.mesh;
    // These bits describe a mesh in memory, and may have other meanings in old files.
    mesh->flags &= uint16_t(
        ~(VN_MESH_POSTPONES_NORMALS | VN_MESH_POLYGONS_WAIT | VN_MESH_CORNERS_WAIT | VN_MESH_MIRRORED));
    if (stored.bytes.model)
        readVerticesAndPolygons(stored.bytes, mesh);
    stored.edges.reserve(size_t(stored.bytes.nbEdges));
    for (int64_t i = 0; i < stored.bytes.nbEdges; ++i)
        stored.edges.push_back(readEdge(stored.bytes.edges + i * edgeBytes));
    if (stored.hasStrays)
        dropStrayPolygons(mesh);

    if (stored.hasEdges && stored.hasNormals) {
        vn_meshRenewPolygonNormals(mesh);
        vn_meshLinkAsStored(mesh, std::move(stored.edges),
                            (isLarge || smallMeshesWait) && VN_standaloneRenderer);
        VN_meshUpdatePolygonLists(mesh);
        if (isLarge && !VN_standaloneRenderer)
            vn_meshNoteIfUpToDate(mesh); // normals that are the computed ones can be updated in parts
        return;
    }

    VN_meshUpdateNodes(mesh, /*cornerNormals=*/!stored.hasNormals);
    if (stored.hasEdges) {
        vn_meshMarkEdges(mesh, stored.edges);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
}

// --- collecting small meshes

// The collected meshes; null while no vn_LinkMeshesTogether exists
static thread_local std::vector<StoredLinks> *waiting;
static thread_local int64_t nbWaitingPolygons;

vn_LinkMeshesTogether::vn_LinkMeshesTogether() : isOutermost(!waiting)
{
    if (isOutermost)
        waiting = new std::vector<StoredLinks>;
}

vn_LinkMeshesTogether::~vn_LinkMeshesTogether()
{
    if (std::uncaught_exceptions() == 0) // otherwise memory may have run out, and the models will be freed
        now();
    if (isOutermost)
        delete std::exchange(waiting, nullptr);
}

void vn_LinkMeshesTogether::now()
{
    nbWaitingPolygons = 0;
    if (!waiting)
        return;
    std::vector<StoredLinks> meshes = std::move(*waiting);
    waiting->clear();
    const bool foundInfinite = vn_foundInfinite; // of the current file; these meshes were reported already
    VN_parallelFor(int64_t(meshes.size()), /*batchSize=*/1,
                   [&](int64_t i, int64_t) { link(meshes[size_t(i)], /*isLarge=*/false); });
    vn_foundInfinite = foundInfinite;
}

void vn_LinkMeshesTogether::nowIfMany()
{
    constexpr int64_t manyPolygons = 1 << 18;
    if (nbWaitingPolygons > manyPolygons)
        now();
}

// Searches backwards, since the mesh is usually the last one.
static StoredLinks *findWaiting(const void *mesh)
{
    for (size_t i = waiting ? waiting->size() : 0; i-- > 0;)
        if ((*waiting)[i].mesh == mesh)
            return &(*waiting)[i];
    return nullptr;
}

void vn_LinkMeshesTogether::forget(const void *mesh)
{
    if (const StoredLinks *stored = findWaiting(mesh))
        waiting->erase(waiting->begin() + (stored - waiting->data()));
}

void vn_LinkMeshesTogether::needPoints(const void *mesh)
{
    StoredLinks *stored = findWaiting(mesh);
    if (stored && stored->bytes.model)
        readVerticesAndPolygons(stored->bytes, stored->mesh);
}

void vn_linkReadMesh(VN_Mesh *mesh, vn_StoredEdges *edges, bool hasNormals, bool hasStrays)
{
    constexpr int fewPolygons = 1 << 14;
    StoredLinks stored = {mesh, edges ? std::move(*edges) : vn_StoredEdges(), edges != nullptr, hasNormals,
                          hasStrays};
    const bool isLarge = mesh->nbPolygons > fewPolygons;
    if (!waiting || isLarge)
        return link(stored, isLarge);

    nbWaitingPolygons += mesh->nbPolygons;
    waiting->push_back(std::move(stored));
}

// --- meshes in memory

static bool skipPolygons(const unsigned char *&cursor, const unsigned char *end, MeshBytes *bytes)
{
    const int64_t rest = bytes->withFlags ? 6 : 4;
    const auto bytesOf = [=](int corners) { return rest + int64_t(cornerBytes) * corners; };

    // Usually all polygons have as many corners as the first. Checking this is fast, since no position depends on the
    // polygon before.
    const int first = end - cursor >= 2 ? cornersAt(cursor) : 0;
    if (bytes->nbPolygons <= (end - cursor) / bytesOf(first)) {
        bool areAlike = true;
        for (int64_t i = 0; i < bytes->nbPolygons; ++i)
            areAlike &= cornersAt(cursor + i * bytesOf(first)) == first;
        if (areAlike) {
            cursor += bytes->nbPolygons * bytesOf(first);
            bytes->nbCorners = int64_t(bytes->nbPolygons) * first;
            return true;
        }
    }

    for (int i = 0; i < bytes->nbPolygons; ++i) {
        const int nbOwnCorners = end - cursor >= 2 ? cornersAt(cursor) : 0;
        if (end - cursor < bytesOf(nbOwnCorners))
            return false;
        cursor += bytesOf(nbOwnCorners);
        bytes->nbCorners += nbOwnCorners;
    }
    return true;
}

// Finds the parts of the next mesh in memory. False: it has another layout, or is damaged
static bool findParts(const RecordReader &in, std::span<const unsigned char> file, VN_Mesh *mesh,
                      MeshBytes *bytes, size_t *length)
{
    if (!hasCurrentLayout(in, RECORD_MESH) || !hasCurrentLayout(in, RECORD_VERTEX) ||
        !hasCurrentLayout(in, RECORD_EDGE) || !hasCurrentPolygonLayout(in, &bytes->withFlags))
        return false;

    constexpr int64_t headSize = 2 + 4 + 4; // flags, crease angle and number of vertices
    const unsigned char *cursor = file.data(), *end = cursor + file.size();
    const auto skipRow = [&](int64_t count, size_t size) {
        if (count < 0 || (end - cursor) / int64_t(size) < count)
            return false;
        cursor += count * int64_t(size);
        return true;
    };
    const auto readCount = [&] { return end - cursor >= 4 ? readNumber<int32_t>(cursor) : -1; };
    if (end - cursor < headSize)
        return false;

    const auto flags = readNumber<uint16_t>(cursor);
    const auto creaseAngle = readNumber<float>(cursor);
    bytes->nbVertices = readNumber<int32_t>(cursor);
    bytes->vertices = cursor;
    if (!skipRow(bytes->nbVertices, vertexBytes))
        return false;
    for (const unsigned char *vertex = bytes->vertices; vertex < cursor;
         vertex += vertexBytes - sizeof(VN_Vector))
        readVector(vertex); // reports infinite values now, while their file is known

    bytes->nbPolygons = readCount();
    bytes->polygons = cursor;
    if (bytes->nbPolygons < 0 || !skipPolygons(cursor, end, bytes))
        return false;

    bytes->nbEdges = readCount();
    bytes->edges = cursor;
    if (!skipRow(bytes->nbEdges, edgeBytes))
        return false;

    mesh->flags = flags;
    setCreaseAngle(mesh, creaseAngle);
    *length = size_t(cursor - file.data());
    return true;
}

VN_Mesh *vn_meshBinaryReadLater(RecordReader &in, const __VN_Model *model)
{
    const std::span<const unsigned char> file =
        waiting ? FileInMemory::bytesBehind(in.file) : std::span<const unsigned char>();
    VN_Mesh *mesh = file.empty() ? nullptr : VN_meshAllocate();
    MeshBytes bytes{model};
    size_t length;
    if (!mesh || !findParts(in, file, mesh, &bytes, &length) ||
        fseeko(in.file, off_t(length), SEEK_CUR) != 0) {
        free(mesh);
        return nullptr;
    }
    nbWaitingPolygons += bytes.nbPolygons;
    waiting->push_back({.mesh = mesh,
                        .edges = {},
                        .hasEdges = true,
                        .hasNormals = bytes.nbCorners > 0,
                        .hasStrays = true,
                        .bytes = bytes});
    return mesh;
}
