#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Planar faces with holes, made from closed curves. A face is of the same kind as its curve: spline or NURBS curve.
//
// Functions that take handles of holes do as much as they can. QLN_ERR_SUBELEMENT: some handles name no hole, and
// their `status` tells which; VN_ERR_SUBELEMENTS: no handle does.

// The face lies where the curve does. An open curve makes a face, too, with a message
int QLN_faceCreate(const QLN_Scene *scene, const QLN_Elem *curve, VN_GeomType geom, int index,
                   QLN_Elem *face);
int QLN_faceGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int *nbVertices); // without its holes

// Adds a hole for each curve, where the curve lies. VN_ERR_ERROR: a curve is open, is of the other kind, or would
// damage the face; no hole is added then
int QLN_faceAddHoles(const QLN_Scene *scene, const QLN_Elem *face, int nbCurves, const QLN_Elem *curves);

// QLN_ERR_COUNT: there are more or fewer holes than handles. Handles that are left over get the kind 0
int QLN_faceGetHoles(const QLN_Scene *scene, const QLN_Elem *face, VN_GeomType geom, int index, int nbHoles,
                     QLN_SubElem *holes);
int QLN_holeGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                          int *nbVertices);
int QLN_holeDestroy(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes);

// Makes new curves that lie where the holes do. The face keeps its holes
int QLN_holeExtract(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                    QLN_Elem *curves);
