#pragma once

#include <vector>

#include "core/geometry/mesh/mesh_edit.h"

// Adding and removing single vertices, edges and polygons. Each function leaves the mesh linked, with updated normals,
// display and lists. All shapes of a model share their numbers, so change all of them in the same way. Set the tables
// of point_remap.h only for the first one (vn_IgnoreIndexTables).

// ---- Adding. VN_addVertexToMesh (mesh.h) splits an edge

enum vn_EdgeRefusal : int {
    VN_EDGE_EXISTS = -1,
    VN_EDGE_APART = -2, // no polygon has both vertices
    VN_EDGE_CROSSES = -3,
    VN_EDGE_OUTSIDE = -5
};

// An edge between two vertices of a polygon cuts it in two. If it leads to a hole, the same polygon is on both sides.
// Whether this is possible depends on the shape, so check only one shape of a model and apply the result to all.
struct vn_PolygonCut {
    int polygon;
    std::vector<int> kept, made; // former corners of the polygon and of the new one; -1 before each hole
};
int vn_findPolygonCut(const VN_Mesh *mesh, int a, int b, vn_PolygonCut *cut); // returns 0 or a vn_EdgeRefusal
void vn_cutPolygon(VN_Mesh *mesh, const vn_PolygonCut &cut);
int vn_addEdgeToMesh(VN_Mesh *mesh, int a, int b); // finds the cut and applies it; 0 or a vn_EdgeRefusal

enum vn_PolygonRefusal : int {
    VN_POLYGON_CLOSED = -1,    // polygons would surround a vertex completely, or do so already besides others
    VN_POLYGON_TWO_LOOPS = -2, // the vertices lie on the outer contour and on a hole of the same polygon
    VN_POLYGON_WRONG_WAY = -3  // it would run along an edge in the same direction as its neighbour
};

// Returns whether a polygon with these vertices could be added: 0 or a vn_PolygonRefusal. Each vertex may occur once;
// -1 stands for a vertex that doesn't exist yet
int vn_checkNewPolygon(const VN_Mesh *mesh, const std::vector<int> &vertices);

// Needs at least three vertices. Returns 0 or a vn_PolygonRefusal
int vn_addPolygonToMesh(VN_Mesh *mesh, const std::vector<int> &vertices);

// ---- Removing. If VN_gblIndex and VN_gblIndex2 are set, the new numbers are written into them

// Removes the corners at this vertex from all polygons. Polygons with fewer than three corners left are removed
void vn_removeVertexFromMesh(VN_Mesh *mesh, int vertex);

// Joins the polygons on both sides into the first one. With a border edge, its polygon is removed
void vn_removeEdgeFromMesh(VN_Mesh *mesh, int edge);

// Return false if a polygon would cross itself, or have a hole that is partly outside. Ask only for the visible shape
// of a model, since all shapes are changed alike; the functions above don't check it
bool vn_mayRemoveVertex(const VN_Mesh *mesh, int vertex);
bool vn_mayRemoveEdge(const VN_Mesh *mesh, int edge);

// ---- For adding and removing

// For changing the corners of polygons: the constructor unlinks them, and link() links them again one by one. Edges
// that exist again in the end keep the user's marks.
class vn_PolygonRewrite
{
  public:
    vn_PolygonRewrite(VN_Mesh *mesh, std::vector<int> polygons);

    // Returns false, and leaves the polygon unlinked, if another polygon runs along one of its edges in the same
    // direction
    bool link(int polygon);
    void finish(); // computes normals and hard edges, and restores the marks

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
