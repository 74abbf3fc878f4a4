#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/geometry/spline.h"
#include "core/system/vector.h"

struct VN_Face;
struct VN_Hvector;
struct VN_Mesh;
struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;

// planar face with holes, model type 2. VN_faceAllocate, VN_faceCopy, VN_faceDispose
struct VN_Face {
    char *name;                 // owned, not in files
    VN_Spline contour;          // outer contour; empty in a NURBS face
    int32_t nbHoles;            // spline face: holes; NURBS face: all curves, the outer one included; 16 bits in files
    VN_Spline *holes;           // owned array of records
    __VN_NurbsCrv *nurbsCurves; // owned array of records, the outer contour first
    int16_t isSpline;           // = 1; 0 NURBS face
};

// Curve numbers of a face, also in clusters and dialogs: spline face -1 outer, 0 on the holes;
// NURBS face 0 outer, 1 on the holes; only VN_faceDeleteHole counts 0 outer, 1 on in both. Point
// numbers run on over the curves; where the caller asks for handles a spline key counts three.

VN_Face *VN_faceAllocate(); // empty spline face
VN_Face *VN_faceCopy(VN_Face *face);
void VN_faceDispose(VN_Face **face);
void VN_faceTransferPoints(VN_Face *from, VN_Face *to); // same kind and shape
void VN_faceTransform(VN_Face *face, const float matrix[4][4]);
void VN_faceTouch(VN_Face *face); // its splines
void VN_faceInverse(VN_Face *face);
void VN_faceRandomize(VN_Face *face, const VN_Vector *amplitude, int passes, int taggedOnly);

// handles 1: a spline key counts three
void VN_faceGlobalToLocalIndex(VN_Face *face, int index, int *curve, int *point, int handles);
void VN_faceLocalToGlobalIndex(VN_Face *face, int curve, int point, int *index, int handles);
int VN_faceSegmentToPoint(VN_Face *face, int index); // key number to number with handles; NURBS face: + 1

// count of (curve, point); *pairs null: new array; -1 no memory
int VN_faceGetIndexes(VN_Face *face, int **pairs, int countOnly, int taggedOnly);

// NURBS face: in the picked sample, out the new point
void VN_faceAddPoint(VN_Face *face, int *index, const VN_Hvector *point);
int VN_faceDeletePoint(VN_Face *face, int index); // with handles; 1 also when refused with a message
void VN_faceDeleteSelection(VN_Face *face);       // tagged keys; NURBS faces stay as they are
void VN_faceDeleteHole(VN_Face *face, int hole);  // from 1; 0 or beyond the last: nothing

// steps -1 the splines' own; null = empty contour
VN_Face *VN_faceConvertToLinear(VN_Face *face, int steps, int cleanup);

// ONE polygon with holes, not triangles; null = empty contour
VN_Mesh *VN_faceConvertToMesh(VN_Face *face, int cleanup);
int VN_faceNbTriangles(VN_Face *face);

// 0 = a hole runs like the contour, or (towardsZ) the contour looks away
int VN_isFaceVisible(VN_Face *face, int towardsZ);
void VN_faceDraw(VN_Face *face);
void VN_faceDrawModif(VN_Face *face);
