#pragma once

#include <vector>

#include "core/geometry/mesh/mesh_edit.h"

// Single vertices, edges and polygons come and go. Each function leaves the mesh linked, with normals, display and
// lists of what is there now. The definitions of a model share their numbers: whoever changes one changes all of
// them in the same way, with the tables of point_remap.h set for the first only (vn_IndexTablesAside).

// ---- Added. VN_addVertexToMesh (mesh.h) splits an edge

enum vn_EdgeRefusal : int {
    VN_EDGE_EXISTS = -1,
    VN_EDGE_APART = -2, // no polygon has both vertices
    VN_EDGE_CROSSES = -3,
    VN_EDGE_OUTSIDE = -5
};

// An edge between two vertices of one polygon cuts it in two, or leads to one of its holes: then the polygon lies on
// both sides. Where it may run depends on the shape, so that one definition decides for all.
struct vn_PolygonCut {
    int polygon;
    std::vector<int> kept, made; // old corners of the polygon and of a new one, -1 in front of a hole
};
int vn_findPolygonCut(const VN_Mesh *mesh, int a, int b, vn_PolygonCut *cut); // 0, or an vn_EdgeRefusal
void vn_cutPolygon(VN_Mesh *mesh, const vn_PolygonCut &cut);
int vn_addEdgeToMesh(VN_Mesh *mesh, int a, int b); // both in one

enum vn_PolygonRefusal : int {
    VN_POLYGON_CLOSED = -1,    // one of the vertices has polygons all round, or would have and others besides
    VN_POLYGON_TWO_LOOPS = -2, // they lie on the outside and on a hole of the same polygon
    VN_POLYGON_WRONG_WAY = -3  // it would run an edge as its neighbour does
};

// May there be a polygon over these vertices, each named once, -1 for one that is still to come? 0, or a
// vn_PolygonRefusal
int vn_checkNewPolygon(const VN_Mesh *mesh, const std::vector<int> &vertices);

// Three vertices or more. 0, or the refusal
int vn_addPolygonToMesh(VN_Mesh *mesh, const std::vector<int> &vertices);

// ---- Removed. Both write the tables when they are set

// The polygons around it close up; those that keep fewer than three corners go
void vn_removeVertexFromMesh(VN_Mesh *mesh, int vertex);

// Joins the polygons on its sides into the first one; a border edge takes its polygon along
void vn_removeEdgeFromMesh(VN_Mesh *mesh, int edge);

// False: a polygon would cross itself then, or part of a hole lie outside of it. The shapes of a model share their numbers, so that the one
// that is shown decides for all, and the functions above don't ask
bool vn_mayRemoveVertex(const VN_Mesh *mesh, int vertex);
bool vn_mayRemoveEdge(const VN_Mesh *mesh, int edge);

// ---- For both

// Polygons whose corners are rewritten: taken out of edges and fans, and put back one by one. Edges that are there
// again in the end have what the user had set of them.
class vn_PolygonRewrite
{
  public:
    vn_PolygonRewrite(VN_Mesh *mesh, std::vector<int> polygons);

    // False: another polygon runs one of its edges the same way. It is not linked then
    bool link(int polygon);
    void finish(); // normals and hard edges

  private:
    struct Edge {
        int vertex1, vertex2;
        uint16_t flags;
    };
    VN_Mesh *mesh;
    std::vector<Edge> edges;
    std::vector<int> linked;
};

void vn_polygonSetNodes(const VN_Mesh *mesh, VN_Polygon &polygon, const std::vector<VN_Node> &nodes);
