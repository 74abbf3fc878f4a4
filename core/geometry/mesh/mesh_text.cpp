/*
 * Reads a mesh from named blocks of text and prints meshes in readable form. The reader takes one
 * token at a time and hands the stream to the function for that block. Polygons are checked
 * against the vertices present at that moment, so the vertices have to come first. Hard edges are
 * kept as pairs of vertices until the mesh is linked, because only then can their edges be found.
 * The dumps share helpers for a position, a fan and a polygon, whose rows end their line when they
 * go out of scope.
 */
#include <algorithm>
#include <stdlib.h>
#include <string.h>

#include <utility>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

// ---- Blocks of text files

static constexpr int MOST = 1 << 28; // the most records in a block

// Each vertex has a number in front, which is ignored. withNormals: a normal, which is ignored, and the flags follow
enum TextNormals : bool { WITHOUT_NORMALS, WITH_NORMALS };

// The list grows with the records actually read, so a count that is too large reserves nothing in
// advance. A missing or negative count gives no vertices. An incomplete record ends the block, but
// those before it are kept. The result replaces an earlier block, even if it is empty.
static void readVertices(FILE *file, bool withNormals, VN_Mesh *mesh)
{
    int32_t count = 0, number, flags = 0;
    vn_inIvalue(file, &count);
    std::vector<VN_Vertex> vertices;
    while (int(vertices.size()) < std::min(count, MOST)) {
        VN_Vertex vertex = {};
        VN_Vector normal;
        if (!vn_inIvalue(file, &number) || !vn_vectorAsciiRead(file, &vertex.position) ||
            (withNormals && (!vn_vectorAsciiRead(file, &normal) || !vn_inIvalue(file, &flags))))
            break;
        vertex.flags = uint16_t(flags);
        vertices.push_back(vertex);
    }

    free(mesh->vertices);
    mesh->vertices = VN_vertexAllocate(int(vertices.size()));
    // Without memory the count becomes 0, so nothing is copied below and the check of the polygons
    // finds no valid vertex.
    mesh->nbVertices = mesh->vertices ? int(vertices.size()) : 0;
    std::copy_n(vertices.begin(), mesh->nbVertices, mesh->vertices);
}

// Reads the numbers of a line. Other characters count as blanks
static bool readNumbers(FILE *file, std::vector<int> &numbers)
{
    numbers.clear();
    int next;
    while ((next = fgetc(file)) != '\n' && next != EOF) {
        if (next != '-' && (next < '0' || next > '9'))
            continue;
        // The character is part of the number, so fscanf has to see it again. The width of 9 keeps
        // the value within an int: "12, -1 7" gives 12, -1 and 7, while 1234567890 is split into
        // 123456789 and 0.
        ungetc(next, file);
        int number;
        if (fscanf(file, "%9d", &number) == 1)
            numbers.push_back(number);
        else
            fgetc(file); // a minus without digits
    }
    // A last line without a line break still counts. The result is false when the file ends before
    // a number was found.
    return next != EOF || !numbers.empty();
}

// Reads polygons, one on each line
static void readPolygons(FILE *file, VN_Mesh *mesh)
{
    int32_t count = 0;
    vn_inIvalue(file, &count);
    vn_meshDisposePolygons(mesh);

    std::vector<int> corners;
    while (mesh->nbPolygons < std::min(count, MOST) && readNumbers(file, corners)) {
        // The first call gets the rest of the line that holds the count, which normally has no
        // numbers. Lines without numbers don't use up a polygon number.
        if (corners.empty())
            continue;
        const int number = vn_meshAppendPolygons(mesh, 1);
        if (number < 0)
            return;

        // A polygon with invalid vertex numbers keeps its place, but gets no corners.
        const bool isSound = std::all_of(corners.begin(), corners.end(), [&](int vertex) {
            return vertex == -1 || vn_meshHasVertex(mesh, vertex);
        });
        VN_Polygon &polygon = mesh->polygons[number];
        polygon.nodes = VN_polygonNodeAllocate(isSound ? int(corners.size()) : 0);
        // The count follows the allocation, so a polygon without memory for its corners is simply
        // empty.
        polygon.nbNodes = polygon.nodes ? int(corners.size()) : 0;
        for (int i = 0; i < polygon.nbNodes; ++i)
            polygon.nodes[i].vertex = corners[size_t(i)];
    }
}

static std::vector<std::pair<int, int>> readPairs(FILE *file)
{
    int32_t count = 0, from, to;
    vn_inIvalue(file, &count);
    std::vector<std::pair<int, int>> pairs;
    while (int(pairs.size()) < std::min(count, MOST) && vn_inIvalue(file, &from) && vn_inIvalue(file, &to))
        pairs.push_back({from, to});
    return pairs;
}

// Returns null only if the mesh can't be allocated. If the brace is missing, the caller gets the
// mesh without vertices and polygons, besides the message. Unknown words between the blocks are
// skipped one by one.
VN_Mesh *meshRead(FILE *file)
{
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;

    char *name = nullptr;
    VN_agetString(file, &name);
    free(name);
    if (!vn_inToken(file) || !vn_isToken("{")) {
        vn_printMessage(VN_SEVERITY_ERROR, " { expected");
        return mesh;
    }

    bool computeNormals = true;
    std::vector<std::pair<int, int>> hardEdges;
    while (vn_inToken(file) && !vn_isToken("}")) {
        if (vn_isToken("VERTICES")) {
            computeNormals = false;
            readVertices(file, WITH_NORMALS, mesh);
        } else if (vn_isToken("vertices")) {
            readVertices(file, WITHOUT_NORMALS, mesh);
        } else if (vn_isToken("polygons")) {
            readPolygons(file, mesh);
        } else if (vn_isToken("hard_edges")) {
            // A second block of this kind replaces the pairs of the first.
            hardEdges = readPairs(file);
        }
    }

    // Another block of vertices may have followed the polygons.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (mesh->polygons[i].nodes[k].vertex >= mesh->nbVertices)
                mesh->polygons[i].nbNodes = 0;
    // This has to come before the loop below, which looks up edges by their two vertices. Edge
    // numbers start at 1, so 0 means that no edge joins them, and the pair is dropped.
    VN_meshUpdateNodes(mesh, computeNormals);
    for (const auto &[from, to] : hardEdges)
        if (const int edge = vn_meshFindEdge(mesh, from, to))
            vn_meshEdge(mesh, edge).flags |= VN_EDGE_HARD_BY_HAND;
    return mesh;
}

// ---- Dumps for debugging

namespace
{
// Writes a title and then the items, 18 on each line
class ItemRow
{
  public:
    ItemRow(FILE *file, const char *title, int blanks) : file(file), indent(blanks) { fputs(title, file); }
    ~ItemRow() { fputc('\n', file); }

    template <class... Values>
    void add(const char *format, Values... values)
    {
        // The break comes before the 19th item instead of after the 18th, so a row of exactly 18
        // items doesn't end with an empty line.
        if (count && count % 18 == 0)
            fprintf(file, "\n%*s", indent, "");
        fprintf(file, format, values...);
        ++count;
    }

  private:
    FILE *file;
    int indent, count = 0;
};
} // namespace

static void dumpFan(FILE *file, const VN_Vertex &vertex)
{
    // Each row walks the whole fan for one field, so the vertex, edge and polygon of an entry
    // appear at the same place in the three rows.
    const struct {
        const char *title;
        int32_t VN_VertexNeighbor::*field;
        int blanks;
    } rows[] = {{"       neighbors: VRT", &VN_VertexNeighbor::vertex, 20},
                {"                  EDG", &VN_VertexNeighbor::edge, 19},
                {"                  POL", &VN_VertexNeighbor::polygon, 19}};
    for (const auto &line : rows) {
        ItemRow row(file, line.title, line.blanks);
        for (int i = 0; i < vertex.nbNeighbors; ++i)
            row.add(" %d", vertex.neighbors[i].*line.field);
    }
}

static void dumpPosition(FILE *file, int number, const VN_Vertex &vertex)
{
    const VN_Vector &p = vertex.position;
    fprintf(file, "  %d) pos (%6.4f %6.4f %6.4f)", number, p.x, p.y, p.z);
}

static void dumpPolygon(FILE *file, int number, const VN_Polygon &polygon, bool withNormals)
{
    const VN_Vector &n = polygon.normal;
    fprintf(file, "  %d) nrm (%6.4f %6.4f %6.4f)  flg: 0x%x\n", number, n.x, n.y, n.z, polygon.flags);
    {
        // The braces matter: the destructor of this row writes the line break, which must happen
        // before the constructor of the next one prints its title.
        ItemRow vertices(file, "       nodes: VRT", 19);
        for (int i = 0; i < polygon.nbNodes; ++i)
            vertices.add(" %d", polygon.nodes[i].vertex);
    }
    {
        ItemRow edges(file, "              EDG", 19);
        for (int i = 0; i < polygon.nbNodes; ++i)
            edges.add(" %d", polygon.nodes[i].edge);
    }
    if (!withNormals)
        return;
    ItemRow normals(file, "              NRM", 19);
    for (int i = 0; i < polygon.nbNodes; ++i) {
        const VN_Vector &corner = polygon.nodes[i].normal;
        normals.add(" (%4.2f %4.2f %4.2f)", corner.x, corner.y, corner.z);
    }
}

void VN_meshDump(FILE *file, VN_Mesh *mesh, int, const char *title)
{
    // The fans, corner edges and edge list printed below are all part of the links, so these must
    // be up to date first.
    vn_meshNeedLinks(mesh);
    fprintf(file, "DUMP mesh\n---------\n\n--- %s ---\n", title);
    fprintf(file, "vertices (%d)\n-----------------\n", mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        vn_throwIfStopped();
        dumpPosition(file, i, mesh->vertices[i]);
        fprintf(file, "  flag: 0x%x\n", mesh->vertices[i].flags);
        dumpFan(file, mesh->vertices[i]);
    }
    fprintf(file, "polygons (%d)\n-----------------\n", mesh->nbPolygons);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        vn_throwIfStopped();
        dumpPolygon(file, i, mesh->polygons[i], WITH_NORMALS);
    }
    fprintf(file, "edges (%d)\n--------------\n", mesh->nbEdges);
    // Edges are counted from 1, unlike vertices and polygons, and are printed with the numbers
    // that fans and corners use for them.
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        vn_throwIfStopped();
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        fprintf(file, "  %d) vrt (%d %d)  pol (%d %d) flg: 0x%x\n", e, edge.vertex1, edge.vertex2,
                edge.polygon1, edge.polygon2, edge.flags);
    }
    fputc('\n', file);
    fflush(file);
}

// Prints the corners and their edge numbers as they are stored. In contrast to VN_meshDump, it
// doesn't request links and leaves the mesh untouched.
void VN_meshDumpVertexPolygon(FILE *file, VN_Mesh *mesh)
{
    fputs("polygons\n--------\n", file);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        dumpPolygon(file, i, mesh->polygons[i], WITHOUT_NORMALS);
    fflush(file);
}

void VN_meshDumpPolygonVertex(FILE *file, VN_Mesh *mesh)
{
    fputs("vertices\n--------\n", file);
    for (int i = 0; i < mesh->nbVertices; ++i) {
        dumpPosition(file, i, mesh->vertices[i]);
        dumpFan(file, mesh->vertices[i]);
    }
    fflush(file);
}
