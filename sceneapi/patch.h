#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Bicubic patches, from a grid of vertices: (u, v) is vertex v x countU + u. Types are VN_SplineType; types, closed flags
// and counts are pairs, for U and for V. QLN_modelGetVertices, handles, shapes and clusters count the points in the same way.

int QLN_patchCreate(const QLN_Scene *pscn, const int *pType, const short *pbClosed, const int *pnCtrlVertices,
                    const QLN_DVector *pvecCtrlVertices, QLN_Elem *pelmPtc);

// Gives an existing patch and all its shapes another geometry, as QLN_meshEdit does
int QLN_patchEdit(const QLN_Scene *pscn, const QLN_Elem *pelmPtc, const int *pType, const short *pbClosed,
                  const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices);
int QLN_patchEditExtended(const QLN_Scene *pscn, const QLN_Elem *pelmPtc, VN_GeomType geom, int index,
                          const int *pType, const short *pbClosed, const int *pnCtrlVertices,
                          const QLN_DVector *pvecCtrlVertices);

// QLN_ERR_ELEMENT_KIND: no patch, if models are checked
int qln_patchVerify(const QLN_Scene *scene, const QLN_Elem *el);
int qln_patchCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                  int *vtx_idx);
