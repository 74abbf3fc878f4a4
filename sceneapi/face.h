#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// Planar faces with holes, from closed curves. A face keeps to the kind of its curve: a spline, or a NURBS curve.
//
// Calls that take handles of holes do what they can: 78 some named no hole, and their `status` says so; 113 none did.

// Where the curve lies. One that isn't closed makes a face too, with a message
int QLN_faceCreate(const QLN_Scene *scene, const QLN_Elem *curve, VN_GeomType geom, int index,
                   QLN_Elem *face);
int QLN_faceGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int *nbVertices); // without its holes

// A hole for each curve, where it lies. 4: one isn't closed, is of the other kind, or would spoil the face; none is added
int QLN_faceAddHoles(const QLN_Scene *scene, const QLN_Elem *face, int nbCurves, const QLN_Elem *curves);

// 75 there are more or fewer; handles left over have kind 0
int QLN_faceGetHoles(const QLN_Scene *scene, const QLN_Elem *face, VN_GeomType geom, int index, int nbHoles,
                     QLN_SubElem *holes);
int QLN_holeGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                          int *nbVertices);
int QLN_holeDestroy(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes);

// New curves that lie where the holes do. The face keeps them
int QLN_holeExtract(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                    QLN_Elem *curves);
