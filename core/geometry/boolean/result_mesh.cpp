// Converts faces to a mesh.

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

#include "core/geometry/boolean/made_surface.h"
#include "core/geometry/boolean/tree.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// Splits mix normals without normalising them, so it is done here. The edge stays 0 until the mesh
// gets its edges.
static VN_Node cornerOf(const edge_list *edgeNode, int vertex)
{
    const VN_BoolCorner &corner = vn_cornerAtStart(edgeNode);
    VN_Node node = {vertex,   0,        {corner.normal[0], corner.normal[1], corner.normal[2]},
                    corner.u, corner.v, corner.color};
    VN_vectorNormalize(&node.normal);
    return node;
}

namespace
{
struct Surface : vn_MadeSurface {
    std::vector<const edge_list *> nodes; // `sources` holds indexes into this array
    std::vector<bool> isShared;           // by vertex

    void add(const csg_face *face)
    {
        // Starts at -1 because there is one separator less than there are contours: a ring of 4
        // and a hole of 3 need 4 + 1 + 3 = 8 nodes.
        int count = -1;
        for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next) {
            ++count;
            vn_eachNode(contour->edges, [&](const edge_list *) { ++count; });
        }
        if (count < 3)
            return;
        VN_Polygon &polygon = polygons.emplace_back();
        if (!(polygon.nodes = VN_polygonNodeAllocate(count)))
            throw std::bad_alloc();
        polygon.material = int16_t(face->material);
        polygon.flags = uint16_t(face->flags & (VN_POLYGON_SELECTED | VN_POLYGON_HIGHLIGHTED));
        for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next) {
            if (contour != face->contours) {
                // The separator gets an entry in `sources` too, which keeps one entry per node;
                // markEdges() counts on that.
                polygon.nodes[polygon.nbNodes++].vertex = -1;
                sources.push_back(-1);
            }
            vn_eachNode(contour->edges, [&](const edge_list *node) {
                VN_BoolVertex *vertex = vn_startOf(node);
                // `mark` is the vertex's number in the mesh, or -1 until the first corner reaches
                // it. `isShared` grows in step with the added vertices.
                if (vertex->mark < 0) {
                    vertex->mark = addVertex(vn_vertexPosition(vertex));
                    isShared.push_back(vertex->isShared);
                }
                polygon.nodes[polygon.nbNodes++] = cornerOf(node, vertex->mark);
                sources.push_back(int32_t(nodes.size()));
                nodes.push_back(node);
            });
        }
    }
};
} // namespace

// Edges of the sources keep their marks. Edges where two operands meet become hard, whatever their angle.
static void markEdges(VN_Mesh *mesh, const Surface &surface)
{
    // Runs on over the polygons, in the order in which add() filled `sources`.
    size_t corner = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k, ++corner) {
            const int number = mesh->polygons[i].nodes[k].edge;
            if (!number)
                continue;
            VN_Edge &edge = vn_meshEdge(mesh, number);
            const VN_BoolEdge &from = *surface.nodes[size_t(surface.sources[corner])]->edge;
            // Asks for two polygons in the result as well as two source faces, so an edge left
            // open isn't hardened. Below, the border flag comes from the new mesh and the other
            // flags from the source edge.
            if (edge.polygon1 != -1 && edge.polygon2 != -1 && from.face[0] && from.face[1] &&
                from.face[0]->operand != from.face[1]->operand)
                edge.flags = VN_EDGE_HARD_BY_HAND;
            else if (!from.onCut)
                edge.flags = uint16_t((from.flags & ~VN_EDGE_BORDER) | (edge.flags & VN_EDGE_BORDER));
        }
}

// Returns 0 with a null result if no face has enough corners, otherwise the answer of
// VN_meshUpdateNodes(). Must be called within the run, whose scale and records it needs.
int vn_buildMesh(VN_Mesh **result, csg_face *faces, const VN_Mesh *like)
{
    *result = nullptr;
    // Faces share vertices, so the marks must be -1 everywhere before the first face is added.
    Surface surface;
    for (const csg_face *face = faces; face; face = face->next)
        vn_eachNode(face, [](const edge_list *node) { vn_startOf(node)->mark = -1; });
    for (const csg_face *face = faces; face; face = face->next) {
        vn_throwIfStopped();
        surface.add(face);
    }
    // Back to 0, which the face splitter takes for a vertex without a point.
    for (const csg_face *face = faces; face; face = face->next)
        vn_eachNode(face, [](const edge_list *node) { vn_startOf(node)->mark = 0; });
    if (surface.polygons.empty())
        return 0;
    vn_separateTouchingBodies(surface, std::move(surface.isShared));
    vn_throwIfStopped();

    vn_MeshPtr mesh(VN_meshAllocate());
    if (!mesh || !(mesh->polygons = VN_polygonAllocate(int(surface.polygons.size()))) ||
        !(mesh->vertices = VN_vertexAllocate(int(surface.positions.size()))))
        throw std::bad_alloc();
    mesh->nbVertices = int(surface.positions.size());
    // Undoes the scale of the run.
    for (size_t i = 0; i < surface.positions.size(); ++i)
        mesh->vertices[i].position = toFloat(surface.positions[i] * (1 / vn_bool.scale));
    mesh->nbPolygons = int(surface.polygons.size());
    // Leaves an empty polygon behind, so that the nodes have one owner.
    for (size_t i = 0; i < surface.polygons.size(); ++i)
        mesh->polygons[i] = std::exchange(surface.polygons[i], {});

    mesh->creaseAngle = like->creaseAngle;
    mesh->creaseCos = like->creaseCos;
    mesh->flags = like->flags & 0xff; // without the flags for normals that are still to be computed
    const int answer = VN_meshUpdateNodes(mesh.get(), VN_KEEP_CORNER_NORMALS); // also makes the edges
    // Needs the edge numbers that the update has just put into the nodes.
    markEdges(mesh.get(), surface);
    *result = mesh.release();
    return answer;
}
