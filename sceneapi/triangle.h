#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// The triangles that a model is rendered with, by the handles of QLN_modelGetTriangles (vertices.h), which makes
// them. QLN_ERR_NO_TRIANGLES: there are no triangles, because they were never made or are cleared. control_vertex.h
// reads positions and normals of their corners.
//
// A bad handle doesn't stop the others: QLN_ERR_SUBELEMENT if some name nothing, and their `status` tells which;
// VN_ERR_SUBELEMENTS if none is good.

int QLN_triangleGetMaterials(const QLN_Scene *scn, const QLN_Elem *el, int nbTriangles,
                             QLN_SubElem *triangles,
                             QLN_Elem *materials); // `elemid` -1: no material

// Three corners for each triangle
int QLN_triangleGetCtrlVertices(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                int nbTriangles, QLN_SubElem *triangles, QLN_SubElem *ctrl_vertices);

// Texture coordinates at corners: for each corner a pair for each texture that the caller names. If a texture isn't
// there, its pair stays unchanged. Local textures are named triangle by triangle, nb_local_txt[k] of them for triangle
// k; global textures are those of the model
int QLN_triCtrlVertexGetLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                         QLN_SubElem *ctrl_vertices, int nbTriangles, QLN_SubElem *triangles,
                                         int *nb_local_txt, QLN_Elem *textures, float *uTxt, float *vTxt);
int QLN_triCtrlVertexGetGlobalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                          QLN_SubElem *ctrl_vertices, int nbTextures, QLN_Elem *textures,
                                          float *uTxt, float *vTxt);

// ---- Inside the scene API, for control_vertex.h

int qln_triCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                int *vtx_idx);
int qln_triCtrlVertexGetPositions(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                  QLN_DVector *pos);
int qln_triCtrlVertexGetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                QLN_DVector *normals);

// The pairs for all textures of the corners' materials, nbTxtCoords in all
int qln_triCtrlVertexGetAllLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                            QLN_SubElem *ctrl_vertices, int nbTxtCoords, float *uTxt,
                                            float *vTxt);
