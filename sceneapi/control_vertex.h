#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Control vertices of any geometry, by handles (vertices.h): corners of meshes and of triangles, and points of
// splines, NURBS curves, NURBS surfaces and patches. All handles of a list are of one kind. QLN_ERR_SUBELEMENT: the
// kind lacks what is asked for.

int QLN_ctrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                             int *vtx_idx); // numbers of the vertices, -1 for none

// ---- Of corners

int QLN_ctrlVertexGetPositions(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                               QLN_DVector *pos);
int QLN_ctrlVertexGetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                             QLN_DVector *normals);
int QLN_ctrlVertexSetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                             const QLN_DVector *normal); // of meshes only

// One pair for each corner of a mesh. Corners of triangles have a pair for each texture of their material: nbTxtCoords
// in all
int QLN_ctrlVertexGetUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *ctrl_vertices,
                                 int nbTxtCoords, float *uTxt, float *vTxt);
