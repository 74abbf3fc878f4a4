/*
 * Reads and writes meshes as records of numbered fields, with shortcuts for the current layout.
 * When reading, meshField passes vertices, polygons and edges to their readers, which share a
 * MeshReader. Each of these tries large blocks in parallel first, then rows in turn, and falls
 * back to single fields for other layouts. What they learn about edges, normals and stray vertices
 * goes with the mesh to vn_linkReadMesh, after the last field. Writing asks for the links first,
 * then writes plain rows to untagged files and single fields to tagged ones.
 */
#include <algorithm>
#include <atomic>
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/file_rows.h"
#include "core/database/elementfile/link_meshes.h"
#include "core/database/elementfile/mesh_rows.h"
#include "core/geometry/folded_mesh.h"

// Meshes are the largest part of a scene, with millions of corners. In files with the current layout, vertices, corners
// and edges have fixed sizes and are read many at a time; files with other layouts are read field by field.

static void writeVector(unsigned char *&cursor, const VN_Vector &v)
{
    writeNumber<float>(cursor, v.x);
    writeNumber<float>(cursor, v.y);
    writeNumber<float>(cursor, v.z);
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
    // Codes 1 and 3 fill the same vertex number, from 16 and from 32 bits. 16 bits end at 32767,
    // so larger meshes need code 3. Edges have the same pair in codes 1 and 4.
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
    return false; // fields 2 and 5 of old files contain no data
}

// --- reading

struct MeshReader {
    RecordReader &in;
    VN_Mesh *mesh;
    vn_StoredEdges edges = {};
    // hasEdges tells a mesh whose edge field is empty from one without such a field: the first
    // passes an empty list to vn_linkReadMesh, the second null.
    bool hasEdges = false, hasNormals = false;
    bool hasStrays = true; // polygons may have vertices that don't exist
};

static constexpr int64_t parallelMinimum = 4096; // for fewer records, reading in parallel isn't faster

// Reads records of fixed size on all cores. False: the file is damaged, a pipe or has another layout, and must be read
// from start to end
static bool readVerticesAtOnce(MeshReader &reader, int64_t count)
{
    if (count < parallelMinimum)
        return false;

    const FileRows rows(reader.in, count, vertexBytes);
    VN_Vertex *vertices = rows.areThere() && hasCurrentLayout(reader.in, RECORD_VERTEX)
                              ? vn_vertexAllocateUnset(int(count))
                              : nullptr;
    if (!vertices || !rows.read([=](const unsigned char *cursor, int64_t i) {
            const VN_Vector position = readVector(cursor);
            // The memory comes unset, so every member must be given a value here. Threads share
            // the array, and each record goes to its own index i, whatever the order in which they
            // are read.
            vertices[i] = {position, /*neighbors=*/nullptr, /*nbNeighbors=*/0, readNumber<uint16_t>(cursor)};
        })) {
        // The mesh is still unchanged at this point, so readVertices can read the same records
        // again in turn.
        free(vertices);
        return false;
    }
    // The rows were read by their position in the file, so the reader has to be moved behind them
    // before the next field.
    rows.skip(reader.in);
    free(reader.mesh->vertices);
    reader.mesh->vertices = vertices;
    reader.mesh->nbVertices = int32_t(count);
    return true;
}

static void readVertices(MeshReader &reader, int64_t count)
{
    vn_meshChanged(reader.mesh);
    // readPolygonsAt checks corners against the number of vertices at that time. New vertices make
    // its result worthless: if 50 replace 100, a corner with vertex 80 becomes a stray.
    reader.hasStrays = true;
    if (readVerticesAtOnce(reader, count))
        return;

    RecordReader &in = reader.in;
    GrowingRow<VN_Vertex> vertices{count, /*multiple=*/32};

    if (hasCurrentLayout(in, RECORD_VERTEX)) {
        eachRow(in, count, vertexBytes, [&](const unsigned char *cursor, int64_t) {
            // Without memory for another vertex the remaining rows are still passed over, so that
            // the next field is found at its place.
            if (VN_Vertex *vertex = vertices.next()) {
                vertex->position = readVector(cursor);
                vertex->flags = readNumber<uint16_t>(cursor);
            }
        });
    } else {
        while (vertices.count < count) {
            VN_Vertex *vertex = vertices.next();
            if (!vertex)
                break;
            if (!eachField(in, RECORD_VERTEX, [&](int code) { return vertexField(in, code, *vertex); })) {
                // The last vertex is incomplete if its record breaks off, so it is removed and the
                // ones before it are kept.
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

    // A record may contain this field twice, so earlier corners are freed. The polygon gets a
    // block of its own here, whereas the faster readers put the corners of the whole mesh into
    // one. nbNodes counts complete corners, so it stays right if the file ends early.
    free(polygon.nodes);
    polygon.nbNodes = 0;
    polygon.nodes = count > 0 ? VN_polygonNodeAllocate(count) : nullptr;
    if (!polygon.nodes)
        return;

    while (polygon.nbNodes < count) {
        VN_Node &corner = polygon.nodes[polygon.nbNodes];
        const auto field = [&](int code) {
            reader.hasNormals |= code == 2;
            return cornerField(in, code, corner);
        };
        if (!eachField(in, RECORD_CORNER, field))
            break;
        ++polygon.nbNodes;
    }
}

// The positions of polygons in the file. These have any number of corners, so every 2048th position is stored
class PolygonOffsets
{
  public:
    static constexpr int64_t batchSize = 2048;

    // 4 bytes are the least that a polygon takes: 2 for the number of its corners and 2 for the
    // material.
    PolygonOffsets(const RecordReader &in, int64_t count, bool withFlags)
        : withFlags(withFlags), count(count), rows(in, count, /*size=*/4)
    {
        // Usually all polygons have as many corners as the first; read() detects others.
        unsigned char first[2];
        if (rows.areThere() && rows.readAt(rows.start, first, sizeof first))
            nbCorners = cornersAt(first);
    }

    bool areAlike() const
    {
        // The guess must at least fit into the file: 5000 polygons with 4 corners and flags take
        // 118 bytes each, 590000 together. If the first polygon has no corners, no guess is made
        // and find() has to search.
        return nbCorners > 0 && rows.start + count * bytesOf(nbCorners) <= rows.fileSize;
    }

    // Searches all polygons for their positions. False: the file is too short, or doesn't allow random access
    bool find()
    {
        if (!rows.areThere())
            return false;

        starts.clear();
        std::vector<unsigned char> window(size_t(std::min<int64_t>(rows.fileSize - rows.start, 4 << 20)));
        int64_t offset = rows.start, from = 0, to = 0, corners = 0;
        for (int64_t i = 0; i < count; ++i) {
            // The window is loaded again when the 2 bytes with the number of corners aren't
            // completely inside it. It then begins at this polygon, so a polygon longer than the
            // window does no harm. If 2 bytes are still missing after that, the file ends here.
            if (offset + 2 > to) {
                from = offset;
                to = std::min(from + int64_t(window.size()), rows.fileSize);
                if (offset + 2 > to || !rows.readAt(from, window.data(), size_t(to - from)))
                    return false;
            }
            // For 5000 polygons this stores the starts of 0, 2048 and 4096, and the line after the
            // loop adds the end.
            if (i % batchSize == 0)
                starts.push_back({offset, corners});
            const int nbOwnCorners = cornersAt(window.data() + (offset - from));
            offset += bytesOf(nbOwnCorners);
            corners += nbOwnCorners;
        }
        starts.push_back({offset, corners});
        // Of the last polygon only the first 2 bytes were looked at, so its end may lie behind the
        // end of the file.
        return offset <= rows.fileSize;
    }

    // Calls visit(polygon, number of corners, number of its first corner, bytes). False: polygons have other positions
    // than expected
    template <class Visit>
    bool read(Visit visit) const
    {
        std::atomic<bool> isSound = true;
        VN_parallelFor(count, batchSize, [&](int64_t first, int64_t last) {
            const Start from = startOf(first), to = startOf(last);
            std::vector<unsigned char> bytes(size_t(to.offset - from.offset));
            if (!rows.readAt(from.offset, bytes.data(), bytes.size()))
                isSound = false; // no thread sets it to true again
            const unsigned char *cursor = bytes.data();
            int64_t corner = from.corner;
            for (int64_t i = first; i < last && isSound; ++i) {
                const int nbOwnCorners = cornersAt(cursor);
                // One polygon of another size shifts those after it, so the guessed positions are
                // wrong. The check comes before visit(), which keeps the cursor inside the piece's
                // bytes. Positions from find() already follow the real sizes and need no check.
                if (starts.empty() && nbOwnCorners != nbCorners) {
                    isSound = false;
                    return;
                }
                visit(i, nbOwnCorners, corner, cursor + 2);
                cursor += bytesOf(nbOwnCorners);
                corner += nbOwnCorners;
            }
        });
        return isSound;
    }

    int64_t nbAllCorners() const { return startOf(count).corner; }
    void skip(RecordReader &in) const { rows.skipTo(in, startOf(count).offset); }
    const bool withFlags;

  private:
    struct Start {
        int64_t offset, corner;
    };

    // 2 bytes for the number of corners, 2 for the material and 2 for flags if there are any: a
    // triangle with flags takes 6 + 3 * 28 = 90.
    int64_t bytesOf(int corners) const { return 4 + 2 * withFlags + int64_t(cornerBytes) * corners; }
    Start startOf(int64_t polygon) const
    {
        if (starts.empty())
            return {rows.start + polygon * bytesOf(nbCorners), polygon * nbCorners};
        // The argument must be a multiple of batchSize or the number of all polygons, since other
        // positions aren't stored. Rounding up makes the latter find the end: for 5000 polygons,
        // (5000 + 2047) / 2048 is 3, the entry behind 0, 2048 and 4096.
        return starts[size_t((polygon + batchSize - 1) / batchSize)];
    }

    int64_t count;
    FileRows rows;
    int nbCorners = 0;
    std::vector<Start> starts; // of each piece, and the end; empty: all polygons have the same size
};

// Computes everything for a polygon in one pass, while it is in the processor's cache.
static bool readPolygonsAt(MeshReader &reader, int64_t count, const PolygonOffsets &offsets)
{
    VN_Mesh *mesh = reader.mesh;
    vn_meshDisposePolygons(mesh);
    mesh->polygons = vn_polygonAllocateUnset(int(count));
    mesh->nbCorners = offsets.nbAllCorners();
    mesh->corners = static_cast<VN_Node *>(VN_malloc(size_t(mesh->nbCorners) * sizeof(VN_Node)));

    std::atomic<bool> hasStrays = false;
    // Runs on several threads. The number of the first corner gives each polygon its own part of
    // the common block, so they don't need a lock; hasStrays is shared and therefore atomic.
    const auto readPolygon = [&](int64_t number, int nbCorners, int64_t first, const unsigned char *cursor) {
        VN_Polygon polygon = {
            {}, nbCorners ? mesh->corners + first : nullptr, nbCorners, /*material=*/0, /*flags=*/0};
        // readCorner gets a copy of the cursor, so the loop moves it. Afterwards it stands at the
        // material.
        for (int i = 0; i < nbCorners; ++i, cursor += cornerBytes)
            readCorner(cursor, polygon.nodes[i]);
        polygon.material = readNumber<int16_t>(cursor);
        if (offsets.withFlags)
            polygon.flags = readNumber<uint16_t>(cursor);
        polygon.normal = vn_polygonNormal(mesh, polygon);
        mesh->polygons[number] = polygon;
        if (isStray(mesh, polygon))
            hasStrays = true;
    };
    const bool isRead = mesh->polygons && (mesh->corners || !mesh->nbCorners) && offsets.read(readPolygon);
    // The count is set only after success. Otherwise everything is disposed of, so that the next
    // attempt starts with a mesh without polygons.
    mesh->nbPolygons = isRead ? int32_t(count) : 0;
    if (!isRead) {
        vn_meshDisposePolygons(mesh);
        return false;
    }
    mesh->normalsState = vn_meshState(mesh);
    reader.hasStrays = hasStrays;
    return true;
}

static bool readPolygonsAtOnce(MeshReader &reader, int64_t count, bool withFlags)
{
    PolygonOffsets offsets(reader.in, count, withFlags);
    // The first attempt assumes polygons of equal size and saves the search. If 10000 quads
    // contain one triangle, it fails there; find() then fills in the real starts, which also
    // switches startOf() to them, and the polygons are read a second time.
    if (!((offsets.areAlike() && readPolygonsAt(reader, count, offsets)) ||
          (offsets.find() && readPolygonsAt(reader, count, offsets))))
        return false;
    // The current layout of corners includes a normal, so no field codes need to be looked at.
    reader.hasNormals = true;
    offsets.skip(reader.in);
    return true;
}

// Reads polygons one after the other. Their corners are stored as in the file until the number of all corners is known,
// and then converted into one block.
static void readPolygonsInTurn(MeshReader &reader, int64_t count, bool withFlags)
{
    RecordReader &in = reader.in;
    GrowingRow<VN_Polygon> polygons{count, 32};
    std::vector<unsigned char> rows;
    // A guess of three corners per polygon, at most 4096 * 3 * 28 = 344064 bytes. The count comes
    // from the file and may be negative or huge, so it is clamped before memory is reserved.
    rows.reserve(size_t(std::clamp<int64_t>(count, 0, parallelMinimum)) * 3 * cornerBytes);
    int64_t nbCorners = 0;
    while (polygons.count < count) {
        VN_Polygon *polygon = polygons.next();
        if (!polygon)
            break;
        const size_t nbOwnCorners = size_t(std::max<int>(in.next<int16_t>(), 0)),
                     end = size_t(nbCorners) * cornerBytes;
        rows.resize(end + nbOwnCorners * cornerBytes);
        in.ended |= fread(rows.data() + end, cornerBytes, nbOwnCorners, in.file) < nbOwnCorners;
        polygon->nbNodes = int32_t(nbOwnCorners);
        polygon->material = in.next<int16_t>();
        if (withFlags)
            polygon->flags = in.next<uint16_t>();
        // Checked after the last field, so a polygon that is cut off anywhere is dropped. Its
        // bytes stay in rows, but nbCorners doesn't include them and they aren't converted.
        if (in.ended) {
            polygons.dropLast();
            break;
        }
        nbCorners += polygon->nbNodes;
    }

    VN_Mesh *mesh = reader.mesh;
    vn_meshDisposePolygons(mesh);
    mesh->corners = static_cast<VN_Node *>(VN_malloc(size_t(nbCorners) * sizeof(VN_Node)));
    if (!mesh->corners && nbCorners > 0)
        return free(polygons.items);

    mesh->polygons = polygons.items;
    mesh->nbPolygons = int32_t(polygons.count);
    mesh->nbCorners = nbCorners;
    for (int64_t i = 0; i < nbCorners; ++i)
        readCorner(&rows[size_t(i) * cornerBytes], mesh->corners[i]);
    // The corner pointers can be set only now that the block exists. Polygons take their parts in
    // file order, and one without corners gets null.
    VN_Node *next = mesh->corners;
    for (VN_Polygon *polygon = mesh->polygons; polygon < mesh->polygons + mesh->nbPolygons; ++polygon) {
        polygon->nodes = polygon->nbNodes ? next : nullptr;
        next += polygon->nbNodes;
    }
    reader.hasNormals |= nbCorners > 0;
}

static void readPolygons(MeshReader &reader, int64_t count)
{
    vn_meshChanged(reader.mesh);
    reader.hasStrays = true;
    bool withFlags;
    const bool isCurrentLayout = hasCurrentPolygonLayout(reader.in, &withFlags);
    // If reading in parallel fails, the next step reads the same polygons in turn. Only the
    // parallel way checks for strays; after the others hasStrays stays true.
    if (isCurrentLayout && count >= parallelMinimum && readPolygonsAtOnce(reader, count, withFlags))
        return;
    if (isCurrentLayout)
        return readPolygonsInTurn(reader, count, withFlags);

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
                // readCorners frees the polygon's earlier corners first, so next() has to deliver
                // polygons whose nodes are null.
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
            // dropLast() takes back the polygon, but its corners are a separate block.
            free(polygon->nodes);
            polygons.dropLast();
            break;
        }
    }

    vn_meshDisposePolygons(reader.mesh);
    reader.mesh->polygons = polygons.items;
    reader.mesh->nbPolygons = int32_t(polygons.count);
}

static void readEdges(MeshReader &reader, int64_t count)
{
    RecordReader &in = reader.in;
    reader.hasEdges = true;
    reader.edges.clear();

    if (hasCurrentLayout(in, RECORD_EDGE)) {
        const FileRows rows = count < parallelMinimum ? FileRows() : FileRows(in, count, edgeBytes);
        if (rows.areThere()) {
            // Threads write by index, so the elements must exist before. Unlike vertices, edges
            // have no second attempt: a failed read counts as the end of the file.
            reader.edges.resize(size_t(count));
            in.ended |= !rows.read(
                [&](const unsigned char *cursor, int64_t i) { reader.edges[size_t(i)] = readEdge(cursor); });
            rows.skip(in);
        } else {
            eachRow(in, count, edgeBytes,
                    [&](const unsigned char *cursor, int64_t) { reader.edges.push_back(readEdge(cursor)); });
        }
        return;
    }

    for (int64_t i = 0; i < count; ++i) {
        VN_Edge edge = {/*vertex1=*/-1, /*vertex2=*/-1, /*polygon1=*/-1, /*polygon2=*/-1, /*flags=*/0};
        if (!eachField(in, RECORD_EDGE, [&](int code) { return edgeField(in, code, edge); }))
            break;
        // The polygons beside an edge aren't kept, as linking the mesh finds them.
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
            mesh->flags |= VN_MESH_FACETED;
        return true;
    case 2:
        stored<float>(in, mesh->creaseAngle);
        // Sets creaseCos along with the angle; storing the angle alone would leave the old cosine.
        // 60 degrees give 0.5.
        setCreaseAngle(mesh, mesh->creaseAngle);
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
        // Replaces the flags as a whole, including the one that field 1 may have set.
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

VN_Mesh *vn_meshBinaryRead(RecordReader &in)
{
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;

    MeshReader reader{in, mesh};
    eachField(in, RECORD_MESH, [&](int code) { return meshField(reader, code); });
    // Linking waits for the last field because it needs vertices, polygons and edges together.
    // While a vn_LinkMeshesTogether exists, the mesh may be returned without edges and normals.
    vn_linkReadMesh(mesh, reader.hasEdges ? &reader.edges : nullptr, reader.hasNormals, reader.hasStrays);
    return mesh;
}

// --- writing

static void writeVertices(RecordWriter &out, const VN_Mesh *mesh)
{
    out.write<int32_t>(mesh->nbVertices);
    if (!out.tagged) {
        eachRow(out, mesh->nbVertices, vertexBytes, [&](unsigned char *cursor, int64_t i) {
            writeVector(cursor, mesh->vertices[i].position);
            writeNumber<uint16_t>(cursor, mesh->vertices[i].flags);
        });
        return;
    }
    for (int i = 0; i < mesh->nbVertices; ++i)
        eachField(out, RECORD_VERTEX, [&](int code) { return vertexField(out, code, mesh->vertices[i]); });
}

// Polygons are small and have different sizes, so they are collected in a block before they are written.
static void writePolygonsInBlocks(RecordWriter &out, const VN_Mesh *mesh)
{
    // The fields are the corners, the material and, except in old versions, the flags.
    const bool withFlags = recordCodes(recordLayout(RECORD_POLYGON), out.version).size() == 3;

    std::vector<unsigned char> block(1 << 16);
    unsigned char *cursor = block.data();
    const auto flush = [&] {
        fwrite(block.data(), 1, cursor - block.data(), out.file);
        cursor = block.data();
    };

    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        out.refused |= polygon.nbNodes > INT16_MAX;

        // 6 bytes cover the number of corners, the material and the flags. Without flags this is 2
        // more than needed, which only flushes a little earlier.
        const size_t bytes = polygon.nbNodes * cornerBytes + 6;
        if (size_t(block.data() + block.size() - cursor) < bytes) {
            flush();
            // A polygon may be larger than the block: 3000 corners need 84006 bytes, more than
            // 65536. Growing can move the block, so the cursor is set again.
            block.resize(std::max(block.size(), bytes));
            cursor = block.data();
        }

        writeNumber<int16_t>(cursor, int16_t(polygon.nbNodes));
        for (int n = 0; n < polygon.nbNodes; ++n) {
            const VN_Node &corner = polygon.nodes[n];
            writeNumber<int32_t>(cursor, corner.vertex);
            writeVector(cursor, corner.normal);
            writeNumber<float>(cursor, corner.u);
            writeNumber<float>(cursor, corner.v);
            writeNumber<uint32_t>(cursor, corner.color);
        }
        writeNumber<int16_t>(cursor, polygon.material);
        if (withFlags)
            writeNumber<uint16_t>(cursor, polygon.flags);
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

            // What isn't code 3 or 4 is taken for the corners. Their number comes first, as
            // readCorners expects.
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
        eachRow(out, count, edgeBytes, [&](unsigned char *cursor, int64_t i) {
            // Edges are numbered from 1, rows from 0.
            const VN_Edge &edge = vn_meshEdge(mesh, int(i) + 1);
            writeNumber<int32_t>(cursor, edge.vertex1);
            writeNumber<int32_t>(cursor, edge.vertex2);
            writeNumber<uint16_t>(cursor, edge.flags);
        });
        return;
    }
    for (int i = 1; i <= count; ++i)
        eachField(out, RECORD_EDGE, [&](int code) { return edgeField(out, code, vn_meshEdge(mesh, i)); });
}

int vn_meshBinaryWrite(RecordWriter &out, VN_Mesh *given)
{
    const vn_WholeMesh wholeMesh(given);
    VN_Mesh *mesh = wholeMesh.get();
    // A mesh that is still waiting to be linked has no edges, and writeEdges would store a count
    // of 0.
    vn_meshNeedLinks(mesh);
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
