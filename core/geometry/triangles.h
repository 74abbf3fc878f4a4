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

// Conversion of geometry to triangles for the renderer and the shaded display (render_triangle.h). Triangles share a
// render vertex where the surface is smooth between them. The caller owns the arrays and releases them with free();
// arrays passed in are overwritten, not freed. `ref` is the same geometry at rest, from which textures are projected;
// `elem` is the model's element index. Without memory, arrays are null or incomplete, or std::bad_alloc is thrown.
// Renders and views call these functions through VN_makeVertices, which reports it.

struct VN_Itriangle {
    int32_t a, b, c; // indexes into the caller's points
};

// The triangles of a polygon; the caller frees each array
struct VN_PolyTriangles {
    int32_t nbTriangles;
    tn **triangles;
};

// The render vertices of one corner
struct VN_NodeRVertex {
    int32_t nbRVertex;
    VN_RVertex **rvertex;
};

// Triangulates a polygon in the XY plane (contour.h), with an index of -1 before each hole. Rounds the points and drops
// repeated indexes. 0: a hole can't be reached. The caller frees *triangles
int VN_triangulateContour(int nbPoints, VN_Vector *points, int nbIndices, int *indices, int *nbTriangles,
                          VN_Itriangle **triangles, int unused = 0);

// Returns whether a material has a texture besides `map`. It is called once for each material if there are several. By
// default it returns false; the scene sets it, since geometry knows no materials
extern bool (*vn_hasOwnTexture)(const __VN_Material *material, const __VN_LclMap *map);

// A vertex gets one render vertex for each run of polygons around it. Runs end at hard edges and borders, where texture
// coordinates or colours change, and between two materials if one has a texture other than `map`. flat: at every edge.
// `poly` and `node` may be null, else they are arrays with an entry for each polygon
void VN_meshTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map = nullptr, int flat = 0,
                      VN_PolyTriangles **poly = nullptr, VN_NodeRVertex ***node = nullptr);

// Like VN_meshTriangles, but reuses the arrays of the mesh's last triangles, if there are any. If a mesh is deformed
// repeatedly, it also records which corner each render vertex shows, for vn_meshMoveTriangles
void vn_meshRenewTriangles(VN_Mesh *ref, VN_Mesh *mesh, int nMat, __VN_Material **mat, int elem, int *nbVrt,
                           VN_RVertex **vrt, int *nbTri, tn **tri, __VN_LclMap *map);

struct vn_CutPolygon {
    int32_t polygon;
    std::vector<VN_Itriangle> triangles; // indexes of the polygon's corners
};

struct vn_MadeTriangles {
    uint64_t stateWithoutPoints;                              // vn_meshStateWithoutPoints of the mesh
    std::vector<int32_t, VN_LargeAllocator<int32_t>> corners; // by render vertex: a corner in the mesh
    std::vector<vn_CutPolygon> cuts; // of polygons that may be cut differently when points move
    bool haveVertexNormals = false;  // result of vn_meshHasVertexNormals

    // Set by the caller: a hash of all that the triangles were made from, and one of its part besides the mesh. looks
    // 0: that part depends on the mesh's points, so the triangles can't follow
    uint64_t source = 0, looks = 0;
};

// For a mesh that was only deformed: updates the positions and normals of its render vertices. Returns false, without
// changing anything, if the triangles have to be made anew
bool vn_meshMoveTriangles(VN_Mesh *mesh, int nbVrt, VN_RVertex *vrt);

// `mat` is the single material of all polygons, or null, so no edge lies between two materials
void VN_convertMesh2Triangles(VN_Mesh *ref, VN_Mesh *mesh, int unused, __VN_Material *mat, int elem,
                              int *nbVrt, VN_RVertex **vrt, int *nbTri, tn **tri);
void VN_face2triangle(VN_Face *ref, VN_Face *face, __VN_Material **mat, int elem, int *nbVrt,
                      VN_RVertex **vrt, int *nbTri, tn **tri);

// `mat` is the single material, or null
void VN_convertFace2triangle(VN_Face *ref, VN_Face *face, __VN_Material *mat, int elem, int *nbVrt,
                             VN_RVertex **vrt, int *nbTri, tn **tri);

// step: if above 0, it replaces the patch's own steps
void vn_patch2triangle(VN_Patch *ref, VN_Patch *patch, int unused, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step);

// step: if above 0, it replaces the surface's own steps
void VN_nurbs2Triangle(VN_NurbsSrf *ref, VN_NurbsSrf *srf, __VN_Material **mat, int elem, int *nbVrt,
                       VN_RVertex **vrt, int *nbTri, tn **tri, int step);
