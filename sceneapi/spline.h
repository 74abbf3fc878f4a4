#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;
struct VN_Spline;

// Splines of a VN_SplineType, made from vertices. curve.h measures and evaluates them. Open B-splines and cardinal
// splines have an additional key at each end, which the system places; QLN_modelGetNbVertices counts these keys, too.

int QLN_splineCreate(const QLN_Scene *scn, int type, short closed, int nbCtrlVertices,
                     const QLN_DVector *ctrlVertices, QLN_Elem *pelmSpl);

// Gives an existing spline and all its shapes another geometry, as QLN_meshEdit does
int QLN_splineEdit(const QLN_Scene *scn, const QLN_Elem *el, int type, short closed, int nbCtrlVertices,
                   const QLN_DVector *ctrlVertices);
int QLN_splineEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int type,
                           short closed, int nbCtrlVertices, const QLN_DVector *ctrlVertices);
int QLN_splineSetClosed(const QLN_Scene *scn, const QLN_Elem *el, short closed); // in all its shapes

// QLN_ERR_ELEMENT_KIND: no spline, if models are checked
int qln_splineVerify(const QLN_Scene *scn, const QLN_Elem *el);
int qln_splineCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                   int *vtx_idx);
