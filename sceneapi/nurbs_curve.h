#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// NURBS curves, from weighted vertices. curve.h measures and evaluates them. `param` says how the knots are made: a
// VN_NurbsKnots (core/geometry/nurbs.h). There are vertices + degree - 1 knots, of a closed curve vertices + 1.

int QLN_nurbsCurveCreate(const QLN_Scene *scn, int degree, int param, short closed, int nbCtrlVertices,
                         const QLN_DVector *ctrlVertices, QLN_Elem *pelmCrv);

// Gives an existing curve and all its shapes another geometry, as QLN_meshEdit does
int QLN_nurbsCurveEdit(const QLN_Scene *scn, const QLN_Elem *el, int degree, int param, short closed,
                       int nbCtrlVertices, const QLN_DVector *ctrlVertices);
int QLN_nurbsCurveEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                               int degree, int param, short closed, int nbCtrlVertices,
                               const QLN_DVector *ctrlVertices);

// QLN_ERR_COUNT: there are more or fewer knots. VN_ERR_ERROR: the knots aren't in ascending order, or more than
// `degree` of them are equal
int QLN_nurbsCurveGetNbKnots(const QLN_Scene *scn, const QLN_Elem *el, int *nbKnots);
int QLN_nurbsCurveGetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int nbKnots,
                           double *knots);
int QLN_nurbsCurveSetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int nbKnots,
                           const double *knots);
int QLN_nurbsCurveEvalDerivative(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                 int order, double param, QLN_DVector *deriv);

// Makes a closed curve begin `shift` vertices later
int QLN_nurbsCurveShiftParameterization(const QLN_Scene *scn, const QLN_Elem *el, int shift);

// Gives all curves the same degree, range and knots without changing their shape. VN_ERR_NOT_SUPPORTED: a model has
// several shapes
int QLN_nurbsCurveMakeCompatible(const QLN_Scene *scn, int nb, const QLN_Elem *curves);

// QLN_ERR_ELEMENT_KIND: no NURBS curve, if models are checked
int qln_nurbsCurveVerify(const QLN_Scene *scn, const QLN_Elem *el);
int qln_nurbsCurveCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                       int *vtx_idx);
