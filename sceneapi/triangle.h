#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// The triangles that a model is rendered with, by the handles of QLN_modelGetTriangles (vertices.h), which makes them. 80
// they were never made, or are cleared. control_vertex.h reads positions and normals of their corners.
//
// Calls do what they can: 78 some handles named nothing, and their `status` says so; 113 none did.

int QLN_triangleGetMaterials(const QLN_Scene *scn, const QLN_Elem *el, int nbTriangles,
                             QLN_SubElem *triangles,
                             QLN_Elem *materials); // `elemid` -1 for none

// Three for each
int QLN_triangleGetCtrlVertices(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                int nbTriangles, QLN_SubElem *triangles, QLN_SubElem *ctrl_vertices);

// Where textures lie at corners: for each corner one pair for each texture that is asked for, which stays as it was when
// the texture isn't there. Local ones are given for each triangle, nb_local_txt[k] for triangle k, one after the other;
// global ones are the model's own
int QLN_triCtrlVertexGetLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                         QLN_SubElem *ctrl_vertices, int nbTriangles, QLN_SubElem *triangles,
                                         int *nb_local_txt, QLN_Elem *textures, float *uTxt, float *vTxt);
int QLN_triCtrlVertexGetGlobalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                          QLN_SubElem *ctrl_vertices, int nbTextures, QLN_Elem *textures,
                                          float *uTxt, float *vTxt);

// --- Inside the scene API, for control_vertex.h

int qln_triCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                int *vtx_idx);
int qln_triCtrlVertexGetPositions(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                  QLN_DVector *pos);
int qln_triCtrlVertexGetNormals(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *vertices,
                                QLN_DVector *normals);

// all that the corners' materials have, nbTxtCoords pairs in all
int qln_triCtrlVertexGetAllLocalUVTxtCoords(const QLN_Scene *scn, const QLN_Elem *el, int nbVertices,
                                            QLN_SubElem *ctrl_vertices, int nbTxtCoords, float *uTxt,
                                            float *vTxt);
