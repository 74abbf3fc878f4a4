#include <algorithm>
#include <cmath>
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/geometry/mesh/mesh_edit.h"

// Meshes are the bulk of a scene, millions of corners each. In files of today's layout, vertices, corners and
// edges are rows of one size and move many at a time; files of any other layout go field by field.

static constexpr size_t vertexBytes = 14, cornerBytes = 28, edgeBytes = 10;

static bool laidOutAsToday(const RecordReader &in, int kind)
{
    const uint16_t *codes = in.codes(kind);
    if (!codes)
        return false;

    for (const uint16_t code : recordLayout(kind).groups[0].codes)
        if (*codes++ != code)
            return false;
    return *codes == 0;
}

static VN_Vector takeVector(const unsigned char *&at)
{
    const float x = takeNumber<float>(at), y = takeNumber<float>(at), z = takeNumber<float>(at);
    return {x, y, z};
}

static void putVector(unsigned char *&at, const VN_Vector &v)
{
    putNumber<float>(at, v.x);
    putNumber<float>(at, v.y);
    putNumber<float>(at, v.z);
}

// --- the records, field by field

template <class Io>
static bool vertexField(Io &io, int code, VN_Vertex &vertex)
{
    switch (code) {
    case 1:
        return stored<VN_Vector>(io, vertex.position);
    case 4:
        return stored<uint16_t>(io, vertex.flags);
    }
    return false;
}

template <class Io>
static bool cornerField(Io &io, int code, VN_Node &corner)
{
    switch (code) {
    case 1:
        return stored<int16_t>(io, corner.vertex);
    case 2:
        return stored<VN_Vector>(io, corner.normal);
    case 3:
        return stored<int32_t>(io, corner.vertex);
    case 4:
        return stored<float>(io, corner.u) && stored<float>(io, corner.v);
    case 0x0405:
        return stored<uint32_t>(io, corner.color);
    }
    return false;
}

template <class Io>
static bool edgeField(Io &io, int code, VN_Edge &edge)
{
    switch (code) {
    case 1:
        return stored<int16_t>(io, edge.vertex1) && stored<int16_t>(io, edge.vertex2);
    case 3:
        return stored<uint16_t>(io, edge.flags);
    case 4:
        return stored<int32_t>(io, edge.vertex1) && stored<int32_t>(io, edge.vertex2);
    }
    return false; // 2 and 5 of old files have no data
}

// --- reading

struct StoredEdge {
    int32_t vertex1, vertex2;
    uint16_t flags;
};

struct MeshReader {
    RecordReader &in;
    VN_Mesh *mesh;
    bool cornersAsToday;
    std::vector<StoredEdge> edges;
    bool hasEdges = false, normals = false;
};

static void readVertices(MeshReader &reader, int64_t count)
{
    RecordReader &in = reader.in;
    GrowingRow<VN_Vertex> vertices{count, 32};

    if (laidOutAsToday(in, RECORD_VERTEX)) {
        eachRow(in, count, vertexBytes, [&](const unsigned char *at, int64_t) {
            if (VN_Vertex *vertex = vertices.next()) {
                vertex->position = takeVector(at);
                vertex->flags = takeNumber<uint16_t>(at);
            }
        });
    } else {
        while (vertices.count < count) {
            VN_Vertex *vertex = vertices.next();
            if (!vertex)
                break;
            if (!eachField(in, RECORD_VERTEX, [&](int code) { return vertexField(in, code, *vertex); })) {
                vertices.dropLast();
                break;
            }
        }
    }

    free(reader.mesh->vertices);
    reader.mesh->vertices = vertices.items;
    reader.mesh->nbVertices = int32_t(vertices.count);
}

static void readCorners(MeshReader &reader, VN_Polygon &polygon)
{
    RecordReader &in = reader.in;
    const int count = in.next<int16_t>();

    free(polygon.nodes);
    polygon.nbNodes = 0;
    polygon.nodes = count > 0 ? VN_polygonNodeAllocate(count) : nullptr;
    if (!polygon.nodes)
        return;

    if (reader.cornersAsToday) {
        polygon.nbNodes = int32_t(eachRow(in, count, cornerBytes, [&](const unsigned char *at, int64_t i) {
            VN_Node &corner = polygon.nodes[i];
            corner.vertex = takeNumber<int32_t>(at);
            corner.normal = takeVector(at);
            corner.u = takeNumber<float>(at);
            corner.v = takeNumber<float>(at);
            corner.color = takeNumber<uint32_t>(at);
        }));
        reader.normals = true;
        return;
    }

    while (polygon.nbNodes < count) {
        VN_Node &corner = polygon.nodes[polygon.nbNodes];
        const auto field = [&](int code) {
            reader.normals |= code == 2;
            return cornerField(in, code, corner);
        };
        if (!eachField(in, RECORD_CORNER, field))
            break;
        ++polygon.nbNodes;
    }
}

static void disposePolygons(VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        free(mesh->polygons[i].nodes);
    free(mesh->polygons);
    mesh->polygons = nullptr;
    mesh->nbPolygons = 0;
}

static void readPolygons(MeshReader &reader, int64_t count)
{
    RecordReader &in = reader.in;
    GrowingRow<VN_Polygon> polygons{count, 32};

    while (polygons.count < count) {
        VN_Polygon *polygon = polygons.next();
        if (!polygon)
            break;
        const auto field = [&](int code) {
            switch (code) {
            case 1:
                return stored<VN_Vector>(in, polygon->normal);
            case 2:
                readCorners(reader, *polygon);
                return true;
            case 3:
                return stored<int16_t>(in, polygon->material);
            case 4:
                return stored<uint16_t>(in, polygon->flags);
            }
            return false;
        };
        if (!eachField(in, RECORD_POLYGON, field)) {
            free(polygon->nodes);
            polygons.dropLast();
            break;
        }
    }

    disposePolygons(reader.mesh);
    reader.mesh->polygons = polygons.items;
    reader.mesh->nbPolygons = int32_t(polygons.count);
}

static void readEdges(MeshReader &reader, int64_t count)
{
    RecordReader &in = reader.in;
    reader.hasEdges = true;
    reader.edges.clear();

    if (laidOutAsToday(in, RECORD_EDGE)) {
        eachRow(in, count, edgeBytes, [&](const unsigned char *at, int64_t) {
            StoredEdge edge;
            edge.vertex1 = takeNumber<int32_t>(at);
            edge.vertex2 = takeNumber<int32_t>(at);
            edge.flags = takeNumber<uint16_t>(at);
            reader.edges.push_back(edge);
        });
        return;
    }

    for (int64_t i = 0; i < count; ++i) {
        VN_Edge edge = {-1, -1, -1, -1, 0, 0};
        if (!eachField(in, RECORD_EDGE, [&](int code) { return edgeField(in, code, edge); }))
            break;
        reader.edges.push_back({edge.vertex1, edge.vertex2, edge.flags});
    }
}

static bool meshField(MeshReader &reader, int code)
{
    RecordReader &in = reader.in;
    VN_Mesh *mesh = reader.mesh;

    switch (code) {
    case 1:
        if (in.next<int16_t>())
            mesh->flags |= 0x2;
        return true;
    case 2:
        stored<float>(in, mesh->creaseAngle);
        mesh->creaseCos = std::cos(mesh->creaseAngle * 0.0174532925f);
        return true;
    case 3:
        readVertices(reader, in.next<int16_t>());
        return true;
    case 4:
        readPolygons(reader, in.next<int16_t>());
        return true;
    case 5:
        readEdges(reader, in.next<int16_t>());
        return true;
    case 6:
        return stored<uint16_t>(in, mesh->flags);
    case 7:
        readVertices(reader, in.next<int32_t>());
        return true;
    case 8:
        readPolygons(reader, in.next<int32_t>());
        return true;
    case 9:
        readEdges(reader, in.next<int32_t>());
        return true;
    }
    return false;
}

// Polygons of a damaged file may name vertices that aren't there.
static void dropStrayPolygons(VN_Mesh *mesh)
{
    const auto strays = [&](const VN_Node &corner) {
        return corner.vertex < -1 || corner.vertex >= mesh->nbVertices;
    };

    int kept = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        if (std::any_of(polygon.nodes, polygon.nodes + polygon.nbNodes, strays)) {
            free(polygon.nodes);
            continue;
        }
        if (kept < i)
            mesh->polygons[kept] = polygon;
        ++kept;
    }
    std::fill(mesh->polygons + kept, mesh->polygons + mesh->nbPolygons, VN_Polygon{});
    mesh->nbPolygons = kept;
}

// The mesh made its own edges, in most cases in the order of the file. What the file knows of them are marks.
static void markEdges(VN_Mesh *mesh, const std::vector<StoredEdge> &edges)
{
    for (int i = 0; i < int(edges.size()); ++i) {
        const StoredEdge &stored = edges[i];
        const VN_Edge *same = i < mesh->nbEdges ? &vn_meshEdge(mesh, i + 1) : nullptr;
        const bool inPlace = same && same->vertex1 == stored.vertex1 && same->vertex2 == stored.vertex2;

        if (const int number = inPlace ? i + 1 : vn_meshFindEdge(mesh, stored.vertex1, stored.vertex2))
            vn_meshEdge(mesh, number).flags = stored.flags;
    }
}

VN_Mesh *vn_meshBinaryRead(RecordReader &in)
{
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;

    MeshReader reader{in, mesh, laidOutAsToday(in, RECORD_CORNER), {}};
    eachField(in, RECORD_MESH, [&](int code) { return meshField(reader, code); });

    dropStrayPolygons(mesh);
    VN_meshUpdateNodes(mesh, !reader.normals);
    if (!reader.hasEdges)
        return mesh;

    markEdges(mesh, reader.edges);
    if (!reader.normals) {
        VN_meshComputesPolygonNormal(mesh, -1);
        VN_meshComputeHardEdge(mesh, -1);
        VN_meshComputesVertexNormal(mesh, -1);
    }
    return mesh;
}

// --- writing

static void writeVertices(RecordWriter &out, const VN_Mesh *mesh)
{
    out.write<int32_t>(mesh->nbVertices);
    if (!out.tagged) {
        eachRow(out, mesh->nbVertices, vertexBytes, [&](unsigned char *at, int64_t i) {
            putVector(at, mesh->vertices[i].position);
            putNumber<uint16_t>(at, mesh->vertices[i].flags);
        });
        return;
    }
    for (int i = 0; i < mesh->nbVertices; ++i)
        eachField(out, RECORD_VERTEX, [&](int code) { return vertexField(out, code, mesh->vertices[i]); });
}

// Polygons are small and of any size, so that they gather in a block before they go to the stream.
static void writePolygonsInBlocks(RecordWriter &out, const VN_Mesh *mesh)
{
    const bool withFlags = recordCodes(recordLayout(RECORD_POLYGON), out.version).size() == 3;

    std::vector<unsigned char> block(1 << 16);
    unsigned char *at = block.data();
    const auto flush = [&] {
        fwrite(block.data(), 1, at - block.data(), out.file);
        at = block.data();
    };

    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        out.refused |= polygon.nbNodes > INT16_MAX;

        const size_t bytes = polygon.nbNodes * cornerBytes + 6;
        if (size_t(block.data() + block.size() - at) < bytes) {
            flush();
            block.resize(std::max(block.size(), bytes));
            at = block.data();
        }

        putNumber<int16_t>(at, int16_t(polygon.nbNodes));
        for (int n = 0; n < polygon.nbNodes; ++n) {
            const VN_Node &corner = polygon.nodes[n];
            putNumber<int32_t>(at, corner.vertex);
            putVector(at, corner.normal);
            putNumber<float>(at, corner.u);
            putNumber<float>(at, corner.v);
            putNumber<uint32_t>(at, corner.color);
        }
        putNumber<int16_t>(at, polygon.material);
        if (withFlags)
            putNumber<uint16_t>(at, polygon.flags);
    }
    flush();
}

static void writePolygons(RecordWriter &out, const VN_Mesh *mesh)
{
    out.write<int32_t>(mesh->nbPolygons);
    if (!out.tagged) {
        writePolygonsInBlocks(out, mesh);
        return;
    }

    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        eachField(out, RECORD_POLYGON, [&](int code) {
            if (code == 3)
                return stored<int16_t>(out, polygon.material);
            if (code == 4)
                return stored<uint16_t>(out, polygon.flags);

            stored<int16_t>(out, polygon.nbNodes);
            for (int n = 0; n < polygon.nbNodes; ++n)
                eachField(out, RECORD_CORNER,
                          [&](int field) { return cornerField(out, field, polygon.nodes[n]); });
            return true;
        });
    }
}

static void writeEdges(RecordWriter &out, VN_Mesh *mesh)
{
    const int count = mesh->edges ? mesh->nbEdges : 0;
    out.write<int32_t>(count);
    if (!out.tagged) {
        eachRow(out, count, edgeBytes, [&](unsigned char *at, int64_t i) {
            const VN_Edge &edge = vn_meshEdge(mesh, int(i) + 1);
            putNumber<int32_t>(at, edge.vertex1);
            putNumber<int32_t>(at, edge.vertex2);
            putNumber<uint16_t>(at, edge.flags);
        });
        return;
    }
    for (int i = 1; i <= count; ++i)
        eachField(out, RECORD_EDGE, [&](int code) { return edgeField(out, code, vn_meshEdge(mesh, i)); });
}

int vn_meshBinaryWrite(RecordWriter &out, VN_Mesh *mesh)
{
    eachField(out, RECORD_MESH, [&](int code) {
        switch (code) {
        case 2:
            stored<float>(out, mesh->creaseAngle);
            break;
        case 6:
            stored<uint16_t>(out, mesh->flags);
            break;
        case 7:
            writeVertices(out, mesh);
            break;
        case 8:
            writePolygons(out, mesh);
            break;
        case 9:
            writeEdges(out, mesh);
            break;
        }
    });
    return 1;
}
