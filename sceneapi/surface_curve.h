#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Curves on NURBS surfaces: projected ones, which are only drawn there, those that trim the surface, and isoparametric
// curves, along which U or V stays the same. All lie in the surface's (u, v). `which` is 1 for the projected ones, 2 for
// the trims, 3 for both.
//
// Calls that take handles do what they can: 78 some named no curve, and their `status` says so; 113 none did.

int QLN_nurbsSurfaceGetNbTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which, int *nCrv);
int QLN_nurbsSurfaceGetTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom,
                                  int index, int which, int nb, QLN_SubElem *psubelmCrv);

// At these values of U, direction 0, or of V, 1. A value that the surface doesn't have gives a handle of kind 0
int QLN_nurbsSurfaceGetIsoCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom, int index,
                                 int direction, int nb, const double *values, QLN_SubElem *psubelmCrv);

// Their points, one after the other: nbSamples[i] of curve i
int QLN_surfaceCurveGetNbLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                       QLN_SubElem *psubelmCrv, int *nbSamples);
int QLN_surfaceCurveGetLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                     QLN_SubElem *psubelmCrv, const int *nbSamples, double *uSamples,
                                     double *vSamples);

// Those that the views draw highlighted, in place of those before
int QLN_surfaceCurveSetHighlight(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                 QLN_SubElem *psubelmCrv, const short *highlight);
int QLN_nurbsSurfaceUnhighlightSurfaceCurves(const QLN_Scene *scene, const QLN_Elem *surface);

// New NURBS curves that lie where they do. After the first failure the others stay untouched
int QLN_surfaceCurveExtract(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv,
                            QLN_Elem *out);

// Projects NURBS curves onto the surface, or trims it with them. operation 0 cuts a hole, 1 keeps the inside alone, 2 brings
// it back; projection 0 along vecDir, 1 from vecCtr. These are the world's with flag 1; else those of the curve, or for a
// centre those of the surface. step: samples for each span of a curve, 0: as it is drawn. 4: a curve failed; the others are
// done
int QLN_nurbsSurfaceTrim(const QLN_Scene *scene, const QLN_Elem *surface, int nbCrv, const QLN_Elem *pelmCrv,
                         int which, int operation, int projection, int flag, const QLN_DVector *vecCtr,
                         const QLN_DVector *vecDir, int step);

// One trim at a time: of several in a list none goes
int QLN_trimCurveDestroy(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv);
int QLN_nurbsSurfaceDestroyTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which);
