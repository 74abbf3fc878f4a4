#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Curves on NURBS surfaces: projected curves, which are only drawn on the surface; trim curves, which cut it; and
// isoparametric curves, along which U or V is constant. All are given in the surface's (u, v). `which` is a
// QLN_SurfaceCurves.
//
// A bad handle doesn't stop the others: the result is QLN_ERR_SUBELEMENT if some name no curve, whose `status` tells
// so, and VN_ERR_SUBELEMENTS if none does.

enum QLN_SurfaceCurves : int32_t { QLN_CURVES_PROJECTED = 1, QLN_CURVES_TRIM, QLN_CURVES_BOTH };

int QLN_nurbsSurfaceGetNbTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which, int *nCrv);
int QLN_nurbsSurfaceGetTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom,
                                  int index, int which, int nb, QLN_SubElem *psubelmCrv);

// Isoparametric curves at the given values of U (direction 0) or V (1). A value outside the surface gives a handle of
// kind 0
int QLN_nurbsSurfaceGetIsoCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom, int index,
                                 int direction, int nb, const double *values, QLN_SubElem *psubelmCrv);

// The points of the curves, one curve after the other: nbSamples[i] points of curve i
int QLN_surfaceCurveGetNbLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                       QLN_SubElem *psubelmCrv, int *nbSamples);
int QLN_surfaceCurveGetLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                     QLN_SubElem *psubelmCrv, const int *nbSamples, double *uSamples,
                                     double *vSamples);

// Chooses the curves that views draw highlighted, in place of the former choice
int QLN_surfaceCurveSetHighlight(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                 QLN_SubElem *psubelmCrv, const short *highlight);
int QLN_nurbsSurfaceUnhighlightSurfaceCurves(const QLN_Scene *scene, const QLN_Elem *surface);

// Makes new NURBS curves that lie where these do. It stops at the first failure
int QLN_surfaceCurveExtract(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv,
                            QLN_Elem *out);

// Projects NURBS curves onto the surface, or trims it with them. `operation` is a trimOpType, and `projection` a
// trimProjType (core/geometry/trim/trim.h): along vecDir, or from the point vecCtr. With flag 1 these are in world
// coordinates; else vecDir is in the axes of the curve, and vecCtr in those of the surface. step: samples for each
// span of a curve, 0 for as many as views draw. After VN_ERR_ERROR one curve has failed, and the others are done
int QLN_nurbsSurfaceTrim(const QLN_Scene *scene, const QLN_Elem *surface, int nbCrv, const QLN_Elem *pelmCrv,
                         int which, int operation, int projection, int flag, const QLN_DVector *vecCtr,
                         const QLN_DVector *vecDir, int step);

// Removes one trim curve at a time: if the list has several, none is removed
int QLN_trimCurveDestroy(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv);
int QLN_nurbsSurfaceDestroyTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which);
