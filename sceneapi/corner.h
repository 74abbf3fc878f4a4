#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// The corners of the polygons of a mesh: each has a normal, texture coordinates and a colour of its own. Their handles
// come from QLN_polygonGetCtrlVertices (polygon.h) or from QLN_modelGetCtrlVertices (vertices.h). The latter also gives
// handles of vertices that no polygon uses, which have a position and nothing else. control_vertex.h has what corners
// share with the points of other models.
//
// Each call takes `nb` handles of one mesh. QLN_ERR_SUBELEMENT: some handles name nothing, or no corner where one is
// needed; their `status` tells which. VN_ERR_SUBELEMENTS: no handle is good. The separator between a polygon and its
// holes reads as the first corner before it.

int QLN_polyCtrlVertexSetUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                     const float *uTxt, const float *vTxt);
int QLN_polyCtrlVertexGetColors(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                unsigned char *red, unsigned char *green, unsigned char *blue,
                                unsigned char *alpha);
int QLN_polyCtrlVertexSetColors(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                const unsigned char *red, const unsigned char *green,
                                const unsigned char *blue, const unsigned char *alpha);

// The coordinates at which a projected texture of the mesh or of its materials lies at the corners; the mesh stays as
// it is. VN_ERR_UNRELATED_TEXTURE: the texture is another model's; VN_ERR_UV_CONVERT: it isn't projected, but lies by
// the corners' coordinates or reflects
int QLN_polyCtrlVertexComputeUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, const QLN_Elem *t2d,
                                         int nb, QLN_SubElem *sub_el, float *uTxt, float *vTxt);

// ---- Inside the scene API, for control_vertex.h

int qln_polyCtrlVertexGetIndices(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 int *vtx_idx);
int qln_polyCtrlVertexGetPositions(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                   QLN_DVector *pos);
int qln_polyCtrlVertexGetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 QLN_DVector *normal);
int qln_polyCtrlVertexSetNormals(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                 const QLN_DVector *normal);
int qln_polyCtrlVertexGetUVTxtCoords(const QLN_Scene *scene, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                     float *uTxt, float *vTxt);
