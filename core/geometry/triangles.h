#pragma once

#include <stdint.h>

#include <vector>

#include "core/system/alloc.h"

struct __VN_LclMap;
struct __VN_Material;
struct tn;
struct VN_Face;
struct VN_Mesh;
struct VN_NurbsSrf;
struct VN_Patch;
struct VN_RVertex;
struct VN_Vector;

// Geometry becomes triangles for the renderer and the shaded display (render_triangle.h): render vertices,
// shared by the triangles between which the surface goes on smoothly, and triangles that point to them. The
// arrays are the caller's, free; those passed in are overwritten, not freed. `ref` is the same geometry at rest,
// where textures are projected from; `elem` the model's element index. Without memory there are none, or
// some are missing, or std::bad_alloc: VN_makeVertices, by which renders and views make them, tells it.

struct VN_Itriangle {
    int32_t a, b, c; // indexes into the caller's points. Arrays are the caller's, free
};

// the caller frees each array
struct VN_PolyTriangles {
    int32_t nbTriangles;
    tn **triangles;
};

// the render vertices of one corner
struct VN_NodeRVertex {
    int32_t nbRVertex;
    VN_RVertex **rvertex;
};

// Cuts a flat polygon in the XY plane (contour.h); an index of -1 stands before each hole. Rounds the points, drops
// repeated indexes. 0: a hole can't be reached
int VN_triangulateContour(int nbPoints, VN_Vector *points, int nbIndices, int *indices, int *nbTriangles,
                          VN_Itriangle **triangles, int unused);

// Does a material show a picture beside `map`? Asked once for each of several materials. = none does: geometry doesn't know what a
// material is, the scene tells
extern bool (*vn_hasOwnTexture)(const __VN_Material *material, const __VN_LclMap *map);

// A vertex gets one render vertex for each run of polygons around it, cut at hard edges and borders, at steps in
// texture coordinates or colours, and between two materials if one has a texture other than `map`. `flat`: at every
// edge. `poly` and `node` may be null, else they are arrays with an entry for each polygon
void VN_meshTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map, int flat,
                      VN_PolyTriangles **poly, VN_NodeRVertex ***node);

// Into the arrays of its last triangles, or none. Once a mesh bends on it remembers which of its corners they show
void vn_meshRenewTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                           VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map);

struct vn_CutPolygon {
    int32_t polygon;
    std::vector<VN_Itriangle> triangles; // of its corners
};

struct vn_MadeTriangles {
    uint64_t frameState;                                      // of the mesh
    std::vector<int32_t, VN_LargeAllocator<int32_t>> corners; // by render vertex, in the mesh's block
    std::vector<vn_CutPolygon> cuts; // of polygons that aren't plain: others may come of other points
    bool haveVertexNormals = false;  // vn_meshHasVertexNormals
    uint64_t source = 0,
             looks = 0; // for the caller, who tells his arrays by them. No looks: they can't follow
};

// Of a mesh that only bends nothing but points and normals is new. False, and nothing is done: they can't just follow
bool vn_meshMoveTriangles(VN_Mesh *mesh, int nbVrt, VN_RVertex *vrt);

// With one material for all, or null: it never cuts between polygons
void VN_convertMesh2Triangles(VN_Mesh *ref, VN_Mesh *mesh, int unused, __VN_Material *mat, int elem,
                              int *nbVrt, VN_RVertex **vrt, int *nbTri, tn **tri);
void VN_face2triangle(VN_Face *ref, VN_Face *face, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri);

// mat: one for all, or null
void VN_convertFace2triangle(VN_Face *ref, VN_Face *face, __VN_Material *mat, int elem, int *nbVrt,
                             VN_RVertex **vrt, int *nbTri, tn **tri);

// step above 0 replaces the patch's
void vn_patch2triangle(VN_Patch *ref, VN_Patch *patch, int unused, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step);

// step above 0 replaces the surface's
void VN_nurbs2Triangle(VN_NurbsSrf *ref, VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step);
