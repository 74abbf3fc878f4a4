/*
 * Takes polygons out of a linked mesh, together with edges and vertices that fall out of use, and
 * marks polygons by selection or by tagged vertices. Fans, corners and edges refer to each other
 * by number, so a polygon is first unlinked corner by corner, and then the arrays are closed up
 * and the references renumbered. Edge numbers begin at 1, and 0 means no edge; a positive number
 * puts the polygon in polygon1 of the edge, a negative one in polygon2. Deleting the selection
 * closes the polygon array after each removal, but the vertex array once at the end.
 */
#include <algorithm>
#include <numeric>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/point_numbers.h"

// ---- Marks by tagged vertices

static bool allVerticesHave(const VN_Mesh *mesh, const VN_Polygon &polygon, int flags)
{
    // One bit in common with flags is enough for a vertex. Corners without a valid vertex don't
    // count, so a polygon that has no other corners passes.
    return std::all_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &corner) {
        return !vn_meshHasVertex(mesh, corner.vertex) || mesh->vertices[corner.vertex].flags & flags;
    });
}

int VN_meshTagPolygonByVertex(VN_Mesh *mesh, int flags)
{
    int areMarked = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.flags &= uint16_t(~VN_POLYGON_CHANGED);
        if (allVerticesHave(mesh, polygon, flags)) {
            polygon.flags |= VN_POLYGON_CHANGED;
            areMarked = 1;
        }
    }
    return areMarked;
}

// Only adds to the selection: polygons that fail the test keep the flag they had.
int meshSelectPolygonByVertex(VN_Mesh *mesh)
{
    int areSelected = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (allVerticesHave(mesh, mesh->polygons[i], VN_VERTEX_TAGGED)) {
            mesh->polygons[i].flags |= VN_POLYGON_SELECTED;
            areSelected = 1;
        }
    return areSelected;
}

// ---- Links

// Changes the number of an edge in the fans and corners that refer to it.
static void renumberEdge(VN_Mesh *mesh, int from, int to)
{
    // The sign has to survive, as it selects the side of the edge: when edge 9 becomes 4, -9 turns
    // into -4.
    const auto renumber = [&](int32_t &edge) {
        if (abs(edge) == from)
            edge = edge < 0 ? -to : to;
    };

    const VN_Edge &edge = vn_meshEdge(mesh, from);
    for (const int number : {edge.vertex1, edge.vertex2}) {
        const VN_Vertex &vertex = mesh->vertices[number];
        for (int i = 0; i < vertex.nbNeighbors; ++i)
            renumber(vertex.neighbors[i].edge);
    }
    for (const int number : {edge.polygon1, edge.polygon2})
        for (int i = 0; number != -1 && i < mesh->polygons[number].nbNodes; ++i)
            renumber(mesh->polygons[number].nodes[i].edge);
}

// Deletes an edge. The last edge takes its number.
static void deleteEdge(VN_Mesh *mesh, int number)
{
    const int last = mesh->nbEdges;
    VN_CHECK(number >= 1 && number <= last);
    if (number != last) {
        // Has to run before the last edge is cleared, because its vertices and polygons tell where
        // its number is used.
        renumberEdge(mesh, last, number);
        vn_meshEdge(mesh, number) = vn_meshEdge(mesh, last);
    }
    vn_meshEdge(mesh, last) = {-1, -1, -1, -1, 0};

    // The last page was only needed for this edge.
    if (last % VN_EDGES_PER_PAGE == 0) {
        free(mesh->edges[last / VN_EDGES_PER_PAGE]);
        mesh->edges[last / VN_EDGES_PER_PAGE] = nullptr;
    }
    --mesh->nbEdges;
}

static void dropNeighbor(const VN_Mesh *mesh, VN_Vertex &vertex, int entry)
{
    std::copy(vertex.neighbors + entry + 1, vertex.neighbors + vertex.nbNeighbors, vertex.neighbors + entry);
    if (--vertex.nbNeighbors == 0)
        vn_meshFreeFan(mesh, vertex);
}

// Removes the sector of a polygon from the fan of c, where a is the corner before c and b the one
// after it. The polygon of an entry lies between this entry and the next, cyclically, so the
// sector is an entry for b with this polygon, followed by a. If there is none, the result is 0 and
// nothing has changed. For example, a fan of b with the polygon and a with -1 loses a, then b, and
// is freed.
int vn_meshUnlinkCorner(VN_Mesh *mesh, int c, int polygon, int a, int b)
{
    if (!vn_meshHasVertex(mesh, c))
        return 0;

    VN_Vertex &vertex = mesh->vertices[c];
    const auto next = [&](int i) { return (i + 1) % vertex.nbNeighbors; };
    int atB = 0;
    while (atB < vertex.nbNeighbors &&
           (vertex.neighbors[atB].vertex != b || vertex.neighbors[atB].polygon != polygon))
        ++atB;
    if (atB == vertex.nbNeighbors || vertex.neighbors[next(atB)].vertex != a)
        return 0;

    VN_VertexNeighbor &entry = vertex.neighbors[atB];
    entry.polygon = -1;
    // Releases only the side from c to b. The side from a to c is released when corner a is
    // unlinked.
    if (entry.edge) {
        VN_Edge &edge = vn_meshEdge(mesh, entry.edge);
        (entry.edge > 0 ? edge.polygon1 : edge.polygon2) = -1;
        // Afterwards the deleted number may belong to the former last edge, so entry.edge can't be
        // used any more.
        if (edge.polygon1 == -1 && edge.polygon2 == -1)
            deleteEdge(mesh, abs(entry.edge));
    }

    // An entry without polygons on both sides is removed.
    if (const int atA = next(atB); vertex.neighbors[atA].polygon == -1) {
        dropNeighbor(mesh, vertex, atA);
        // In a fan that wraps around, a stands before b: with three entries and atB = 2, atA is 0,
        // and dropping it moves b to 1.
        atB -= atA < atB;
    }
    // The sector after b was cleared above, so the one before it decides. If b is the only entry
    // left, the index leads back to b itself, and it is dropped.
    if (vertex.nbNeighbors &&
        vertex.neighbors[(atB + vertex.nbNeighbors - 1) % vertex.nbNeighbors].polygon == -1)
        dropNeighbor(mesh, vertex, atB);
    return 1;
}

// Corners that couldn't be linked have no edge, and are skipped.
static bool unlinkPolygon(VN_Mesh *mesh, int number)
{
    vn_meshChanged(mesh);
    VN_Node *nodes = mesh->polygons[number].nodes;
    return vn_eachLoop(mesh->polygons[number], [&](int first, int last) {
        const auto unlink = [&](int c) {
            const int a = c > first ? c - 1 : last, b = c < last ? c + 1 : first;
            // The edge number only shows whether the corner is linked; vn_meshUnlinkCorner takes
            // the edge from the fan.
            if (nodes[c].edge &&
                !vn_meshUnlinkCorner(mesh, nodes[c].vertex, number, nodes[a].vertex, nodes[b].vertex))
                return false;
            nodes[c].edge = 0;
            return true;
        };

        if (!unlink(last))
            return false;
        for (int i = first; i < last; ++i)
            if (!unlink(i))
                return false;
        return true;
    });
}

// Without compress, the polygon keeps its place and its corners, and the numbers of other polygons
// stay valid.
int meshRemoveIPolygon(VN_Mesh *mesh, int polygon, int compress)
{
    if (polygon < 0 || polygon >= mesh->nbPolygons || !unlinkPolygon(mesh, polygon))
        return 0;

    if (compress)
        vn_meshCompressPolygonsArray(mesh, polygon);
    return 1;
}

// ---- Numbers

void vn_meshCompressPolygonsArray(VN_Mesh *mesh, int polygon)
{
    // The polygon must be unlinked already: fans and edges that still had its number would then
    // refer to the polygon that moves in.
    VN_CHECK(polygon >= 0 && polygon < mesh->nbPolygons);
    vn_meshChanged(mesh);
    const int last = mesh->nbPolygons - 1;
    vn_meshFreeCorners(mesh, mesh->polygons[polygon]);
    mesh->polygons[polygon] = {};
    --mesh->nbPolygons;
    if (polygon == last)
        return;

    const VN_Polygon &moved = mesh->polygons[polygon] = mesh->polygons[last];
    // The corner array now belongs to the new place, and must not have a second owner.
    mesh->polygons[last] = {};
    for (int i = 0; i < moved.nbNodes; ++i) {
        const VN_Node &corner = moved.nodes[i];
        if (!vn_meshHasVertex(mesh, corner.vertex))
            continue;
        const VN_Vertex &vertex = mesh->vertices[corner.vertex];
        for (int k = 0; k < vertex.nbNeighbors; ++k)
            if (vertex.neighbors[k].polygon == last)
                vertex.neighbors[k].polygon = polygon;
        if (corner.edge) {
            VN_Edge &edge = vn_meshEdge(mesh, corner.edge);
            (corner.edge > 0 ? edge.polygon1 : edge.polygon2) = polygon;
        }
    }
}

// Replaces all vertex numbers in fans, corners and edges by rename(number); -1 stays.
template <class Rename>
static void renumberVertices(VN_Mesh *mesh, Rename rename)
{
    vn_meshChanged(mesh);
    const auto set = [&](int32_t &vertex) {
        if (vertex >= 0)
            vertex = rename(vertex);
    };

    for (int i = 0; i < mesh->nbVertices; ++i)
        for (int k = 0; k < mesh->vertices[i].nbNeighbors; ++k)
            set(mesh->vertices[i].neighbors[k].vertex);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            set(mesh->polygons[i].nodes[k].vertex);
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        set(vn_meshEdge(mesh, e).vertex1);
        set(vn_meshEdge(mesh, e).vertex2);
    }
}

// The last vertex takes the free number. Each call walks through the whole mesh, so
// vn_meshDropIsolatedVertices is cheaper for many vertices.
void vn_meshCompressVerticesArray(VN_Mesh *mesh, int number)
{
    VN_CHECK(vn_meshHasVertex(mesh, number) && mesh->vertices[number].nbNeighbors == 0);
    const int last = mesh->nbVertices - 1;
    if (VN_gblIndex) {
        VN_gblIndex[last] = number;
        // Comes second so that -1 remains if the last vertex itself is removed. Removing 3 of 10
        // vertices sets entry 9 to 3 and entry 3 to -1.
        VN_gblIndex[number] = -1;
    }

    vn_meshFreeFan(mesh, mesh->vertices[number]);
    mesh->vertices[number] = {};
    if (number != last) {
        std::swap(mesh->vertices[number], mesh->vertices[last]);
        renumberVertices(mesh, [&](int vertex) { return vertex == last ? number : vertex; });
    }
    --mesh->nbVertices;
    vn_meshChanged(mesh);
}

// The remaining vertices keep their order. In numbers, 0 first marks a vertex that a corner needs,
// and is then replaced by the new number: if 1 of four vertices is isolated, the result is 0, -1,
// 1, 2.
void vn_meshDropIsolatedVertices(VN_Mesh *mesh)
{
    // Vertices of polygons that couldn't be linked have no neighbours, but are needed.
    std::vector<int> numbers(size_t(mesh->nbVertices), -1);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (const int vertex = mesh->polygons[i].nodes[k].vertex; vn_meshHasVertex(mesh, vertex))
                numbers[size_t(vertex)] = 0;

    int kept = 0;
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vertex &vertex = mesh->vertices[i];
        if (vertex.nbNeighbors || numbers[size_t(i)] == 0) {
            numbers[size_t(i)] = kept;
            // Places from kept up to i are already empty, so this fills a gap or swaps the vertex
            // with itself.
            std::swap(mesh->vertices[kept++], vertex);
        } else {
            vn_meshFreeFan(mesh, vertex);
            vertex = {};
        }
    }
    if (VN_gblIndex)
        std::copy(numbers.begin(), numbers.end(), VN_gblIndex);

    mesh->nbVertices = kept;
    const auto rename = [&](int vertex) {
        // Corners may have numbers beyond the old vertices, which pass unchanged.
        return size_t(vertex) < numbers.size() ? numbers[size_t(vertex)] : vertex;
    };
    renumberVertices(mesh, rename);
}

// ---- Deletion

static int markSelected(VN_Mesh *mesh)
{
    int areSelected = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        uint16_t &flags = mesh->polygons[i].flags;
        // Old marks are cleared because the deletion goes by VN_POLYGON_CHANGED alone.
        flags =
            uint16_t(flags & VN_POLYGON_SELECTED ? flags | VN_POLYGON_CHANGED : flags & ~VN_POLYGON_CHANGED);
        areSelected |= flags & VN_POLYGON_SELECTED;
    }
    return areSelected;
}

// Returns 0 only if nothing was marked. Marked polygons that can't be unlinked stay and lose their
// mark.
int VN_meshDeletePolygonSelected(VN_Mesh *mesh, int byTag)
{
    if (!(byTag ? VN_meshTagPolygonByVertex(mesh, VN_VERTEX_TAGGED) : markSelected(mesh)))
        return 0;

    // The last polygon moves to the place of a removed one, and may have to be removed, too.
    std::vector<int> former(size_t(mesh->nbPolygons));
    // former has the original number of the polygon that is now at each place.
    std::iota(former.begin(), former.end(), 0);
    for (int i = 0; i < mesh->nbPolygons;) {
        const int removed = former[size_t(i)];
        if (!(mesh->polygons[i].flags & VN_POLYGON_CHANGED) ||
            !meshRemoveIPolygon(mesh, i, VN_REMOVE_POLYGON)) {
            mesh->polygons[i++].flags &= uint16_t(~VN_POLYGON_CHANGED);
            continue;
        }
        if (VN_gblIndex2)
            VN_gblIndex2[removed] = -1;
        // The count is already lowered, so it is the old place of the polygon that moved here,
        // which is examined next. If 1 and 3 of four polygons are marked, 3 moves to 1 and is
        // removed there, then 2 moves in; VN_gblIndex2 gets -1 for 1 and 3, and 1 for 2.
        former[size_t(i)] = former[size_t(mesh->nbPolygons)];
    }
    // Entries of polygons that kept their place are not written.
    for (int i = 0; VN_gblIndex2 && i < mesh->nbPolygons; ++i)
        if (former[size_t(i)] != i)
            VN_gblIndex2[former[size_t(i)]] = i;

    vn_meshDropIsolatedVertices(mesh);
    vn_meshForgetDisplay(mesh);
    VN_meshUpdatePolygonLists(mesh);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    return 1;
}
