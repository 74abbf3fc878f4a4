#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// NURBS surfaces, from a grid of weighted vertices: (u, v) is vertex v x countU + u. Degrees, closed flags and counts are
// pairs, for U and for V. `param` and the number of knots are those of nurbs_curve.h, in each direction.

int QLN_nurbsSurfaceCreate(const QLN_Scene *scn, const int *pnDegree, int param, const short *pbClosed,
                           const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices, QLN_Elem *pelmSrf);

// Gives an existing surface and all its shapes another geometry, as QLN_meshEdit does
int QLN_nurbsSurfaceEdit(const QLN_Scene *scn, const QLN_Elem *el, const int *pnDegree, int param,
                         const short *pbClosed, const int *pnCtrlVertices,
                         const QLN_DVector *pvecCtrlVertices);
int QLN_nurbsSurfaceEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                 const int *pnDegree, int param, const short *pbClosed,
                                 const int *pnCtrlVertices, const QLN_DVector *pvecCtrlVertices);

// A count of 0 leaves a direction out. QLN_ERR_COUNT: there are more or fewer knots. VN_ERR_ERROR: the knots aren't
// in ascending order, or more than `degree` of them are equal
int QLN_nurbsSurfaceGetNbKnots(const QLN_Scene *scn, const QLN_Elem *el, int *nbKnotsU, int *nbKnotsV);
int QLN_nurbsSurfaceGetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                             int nbKnotsU, int nbKnotsV, double *knotsU, double *knotsV);
int QLN_nurbsSurfaceSetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                             int nbKnotsU, int nbKnotsV, const double *knotsU, const double *knotsV);

// Makes closed directions begin `u` and `v` vertices later
int QLN_nurbsSurfaceShiftParameterization(const QLN_Scene *scn, const QLN_Elem *el, int u, int v);

// Gives all surfaces the same degree, range and knots in U (direction 0) or V (1) without changing their shape.
// VN_ERR_NOT_SUPPORTED: a model has several shapes
int QLN_nurbsSurfaceMakeCompatible(const QLN_Scene *scn, int nb, const QLN_Elem *surfaces, int direction);

// QLN_ERR_ELEMENT_KIND: no NURBS surface, if models are checked
int qln_nurbsSurfaceVerify(const QLN_Scene *scn, const QLN_Elem *el);
int qln_nurbsSurfaceCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb,
                                         QLN_SubElem *sub_el, int *vtx_idx);
