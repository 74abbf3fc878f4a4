/*
 * Tests whether the links between a mesh's vertices, edges and polygons agree with each other, and
 * whether normals, border flags and holes fit the geometry. VN_validMesh brings the links up to
 * date, then runs the checks in a fixed order and stops at the first that fails, so one call
 * reports at most one fault. In these links an edge number is signed: a positive one means the
 * edge is used from vertex1 to vertex2 with polygon1 beside it, a negative one the reverse with
 * polygon2, and 0 no edge.
 */
#include <algorithm>
#include <cmath>
#include <stdarg.h>
#include <stdio.h>
#include <vector>

#include "core/geometry/flat_polygon.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/system/vector_operators.h"

// The checks of VN_validMesh. Each returns false at the first fault, and prints it if asked to.

struct MeshCheck {
    VN_Mesh *mesh;
    bool verbose;

    // The result is false in both cases, so a check can report and fail in one return statement.
    // The format attribute counts from 2 because the hidden object pointer is argument 1.
    [[gnu::format(printf, 2, 3)]] bool fault(const char *format, ...) const
    {
        if (!verbose)
            return false;
        va_list values;
        va_start(values, format);
        vprintf(format, values);
        va_end(values);
        return false;
    }

    // Prints `text`, the numbers a to d in the format `where`, and the edge
    bool edgeFault(const char *text, const char *where, int a, int b, int c, int d,
                   const VN_Edge &edge) const;

    bool fans() const;
    bool normal(int number) const;
    bool corners(int number) const;
    bool fanOrder(int number) const;
    bool edges() const;
    bool holes(int number) const;
};

bool MeshCheck::edgeFault(const char *text, const char *where, int a, int b, int c, int d,
                          const VN_Edge &edge) const
{
    if (!verbose)
        return false;
    printf("%s", text);
    // The compiler can't check this format, so `where` must hold at most four conversions, each
    // for an int.
    printf(where, a, b, c, d);
    return fault("Vertex (%3d,%3d) - Polygon (%3d, %3d)\n\n", edge.vertex1, edge.vertex2, edge.polygon1,
                 edge.polygon2);
}

bool MeshCheck::fans() const
{
    for (int v = 0; v < mesh->nbVertices; ++v)
        for (int k = 0; k < mesh->vertices[v].nbNeighbors; ++k) {
            const VN_VertexNeighbor &entry = mesh->vertices[v].neighbors[k];
            if (!entry.edge)
                continue;
            // The signed number goes in as it is; the sign only decides which end and which
            // polygon to compare. If edge 7 runs from vertex 3 to vertex 9, vertex 3 must list 7
            // with polygon1, and vertex 9 must list -7 with polygon2.
            const VN_Edge &edge = vn_meshEdge(mesh, entry.edge);
            const bool isReversed = entry.edge < 0;
            const char *text = v != (isReversed ? edge.vertex2 : edge.vertex1)
                                   ? "Vertex not first edge point\n"
                               : entry.polygon != (isReversed ? edge.polygon2 : edge.polygon1)
                                   ? "Polygon information does not match.\n"
                                   : nullptr;
            if (text)
                return edgeFault(text, "Vertex %3d - Neighbor %3d - Edge %3d - Polygon %3d\n", v, k,
                                 entry.edge, entry.polygon, edge);
        }
    return true;
}

bool MeshCheck::normal(int number) const
{
    // A reference, because the new normal is computed into the mesh itself and compared with the
    // stored copy. For that moment the mesh is changed although the method is const, so no other
    // thread may use this normal meanwhile.
    VN_Vector &normal = mesh->polygons[number].normal;
    const VN_Vector stored = normal;
    VN_meshComputesPolygonNormal(mesh, number);

    const VN_Vector difference = normal - stored;
    normal = stored; // the check must not change the mesh
    // The three differences are added up: 0.00006 + 0.00003 + 0 passes, 0.00006 twice doesn't. A
    // NaN makes the comparison false and so counts as a fault.
    return std::fabs(difference.x) + std::fabs(difference.y) + std::fabs(difference.z) <= 0.0001f ||
           fault("normal of polygon %d is not updated\n", number);
}

bool MeshCheck::corners(int number) const
{
    const VN_Polygon &polygon = mesh->polygons[number];
    return vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            const VN_Node &corner = polygon.nodes[i];
            // The last corner of a loop is followed by the first of the same loop, so the contour
            // and each hole close on their own.
            const int next = polygon.nodes[i < last ? i + 1 : first].vertex;
            // Corners that aren't linked have edge 0, which is valid only if the mesh has edges.
            if (!mesh->edges || std::abs(corner.edge) > mesh->nbEdges)
                return fault("Vertices does not match edge.\n");

            const VN_Edge &edge = vn_meshEdge(mesh, corner.edge);
            const bool isReversed = corner.edge < 0;
            // Edge 0 is rejected first, whatever the looked-up edge contains. For corner 9
            // followed by corner 3, an edge stored from 3 to 9 fits only with a negative number.
            const bool hasItsEnds = corner.edge && edge.vertex1 == (isReversed ? next : corner.vertex) &&
                                    edge.vertex2 == (isReversed ? corner.vertex : next);
            const char *text = !hasItsEnds ? "Vertices does not match edge.\n"
                               : (isReversed ? edge.polygon2 : edge.polygon1) != number
                                   ? "Polygon information does not match.\n"
                                   : nullptr;
            if (text)
                return edgeFault(text, "Polygon %3d - Node %3d - Vertex %3d - Edge %3d\n", number, i,
                                 corner.vertex, corner.edge, edge);
        }
        return true;
    });
}

// Takes a vertex's neighbors as a ring in which each polygon corner fills the gap between two
// successive entries: the next vertex of the loop, then the one before.
bool MeshCheck::fanOrder(int number) const
{
    const VN_Polygon &polygon = mesh->polygons[number];
    return vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            const int here = polygon.nodes[i].vertex;
            const int before = polygon.nodes[i > first ? i - 1 : last].vertex;
            const int next = polygon.nodes[i < last ? i + 1 : first].vertex;
            const VN_Vertex &vertex = mesh->vertices[here];

            // Searches from the end, so the last entry counts if a neighbor is listed twice. A
            // vertex without neighbors ends with -1 and fails before the modulo below could divide
            // by zero.
            int entry = vertex.nbNeighbors - 1;
            while (entry >= 0 && vertex.neighbors[entry].vertex != next)
                --entry;
            if (entry < 0)
                return fault("Polygon %3d is not inserted correctly at vertex %3d\n", number, next);
            // The ring wraps around: with 4 neighbors and `next` at entry 3, `before` must be at
            // entry 0.
            if (vertex.neighbors[(entry + 1) % vertex.nbNeighbors].vertex != before)
                return fault("Neighbors VRTs %3d & %3d are not in right order at vrt %3d according pol %3d\n",
                             next, before, here, number);
        }
        return true;
    });
}

bool MeshCheck::edges() const
{
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        if (edge.polygon1 == -1 && edge.polygon2 == -1)
            return fault("edge %d is not connect to any polygon... ", e);
        // An edge with no polygon at all has already failed, so the flag must be set exactly when
        // one side is free: polygons 5 and -1 need it, 5 and 8 must not have it. The conversion to
        // bool is needed because the masked flag may have a value other than 1.
        if (bool(edge.flags & VN_EDGE_BORDER) != (edge.polygon1 == -1 || edge.polygon2 == -1))
            return fault("border bit of edge %d is not set correctly\n", e);
    }
    return true;
}

bool MeshCheck::holes(int number) const
{
    const VN_Polygon &polygon = mesh->polygons[number];
    // Vertex -1 separates the loops of a polygon. Without a separator there are no holes, and the
    // projection is skipped.
    const auto isSeparator = [](const VN_Node &corner) { return corner.vertex == -1; };
    if (std::none_of(polygon.nodes, polygon.nodes + polygon.nbNodes, isSeparator))
        return true;

    VN_FlatPolygon flat;
    if (!flat.project(mesh, polygon))
        return fault("polygon %d names vertices that aren't there\n", number);
    // A negative number means that no corner is stray.
    const int stray = flat.strayCorner();
    return stray < 0 || fault("point %d of polygon %d is outside\n", stray, number);
}

int VN_validMesh(VN_Mesh *mesh, int verbose)
{
    vn_meshNeedLinks(mesh);
    if (!mesh)
        return 0;

    const MeshCheck check = {mesh, verbose != 0};
    // Stops at the first polygon that fails; a mesh without polygons passes.
    const auto eachPolygon = [&](auto test) {
        for (int i = 0; i < mesh->nbPolygons; ++i)
            if (!test(i))
                return false;
        return true;
    };
    // The normal and corners of one polygon are checked before the next polygon, but the fan order
    // waits until the corners of the whole mesh have passed. `verbose` affects only the printing,
    // not the result.
    return check.fans() && eachPolygon([&](int i) { return check.normal(i) && check.corners(i); }) &&
           eachPolygon([&](int i) { return check.fanOrder(i); }) && check.edges() &&
           eachPolygon([&](int i) { return check.holes(i); });
}
