#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/geometry/spline.h"

struct __VN_NurbsCrv;
struct VN_Hvector;
struct VN_Mesh;
struct VN_Spline;
struct VN_Vector;

// A planar face with holes, model type 2. Its curves are all splines or all NURBS curves. Seen from the side that
// it looks to, the outer contour turns left and the holes turn right (VN_faceOrdinatePoints).
//
//                  outer contour     holes
//     splines      curve -1          curves 0 to nbHoles - 1
//     NURBS        curve 0           curves 1 to nbHoles - 1
//
// Clusters and dialogs use these curve numbers too. Point numbers run on over the curves, one for a key or a
// control point; where the caller asks for handles, a spline key counts three.
struct VN_Face {
    char *name;                 // owned, not in files
    VN_Spline contour;          // empty in a NURBS face
    int32_t nbHoles;            // splines: records in holes; NURBS: records in nurbsCurves; 16 bits in files
    VN_Spline *holes;           // owned array of records
    __VN_NurbsCrv *nurbsCurves; // owned array of records, the outer contour first
    int16_t isSpline;           // = 1; 0 NURBS face
};

VN_Face *VN_faceAllocate(); // empty spline face
VN_Face *VN_faceCopy(VN_Face *face);
void VN_faceDispose(VN_Face **face);
VN_Spline *vn_faceSpline(VN_Face *face, int curve); // of a spline face

// ---- All curves

void VN_faceTransferPoints(VN_Face *from, VN_Face *to); // same kind and shape
void VN_faceTransform(VN_Face *face, const float matrix[4][4]);
void VN_faceTouch(VN_Face *face); // its splines
void VN_faceInverse(VN_Face *face);
void VN_faceRandomize(VN_Face *face, const VN_Vector *amplitude, int passes, int taggedOnly);

// ---- Points. handles 1: a spline key counts three

void VN_faceGlobalToLocalIndex(VN_Face *face, int index, int *curve, int *point, int handles);
void VN_faceLocalToGlobalIndex(VN_Face *face, int curve, int point, int *index, int handles);
int VN_faceSegmentToPoint(VN_Face *face, int index); // key number to number with handles; NURBS face: + 1

// Number of points, as pairs (curve, point) without handles. *pairs null: a new array; else it is large enough. -1
// no memory
int VN_faceGetIndexes(VN_Face *face, int **pairs, int countOnly, int taggedOnly);

// NURBS face: in the picked sample, counted over all curves, out the new point, or unchanged where none can be
void VN_faceAddPoint(VN_Face *face, int *index, const VN_Hvector *point);
int VN_faceDeletePoint(VN_Face *face, int index); // with handles; 1 also when refused with a message
int VN_faceDeleteSelection(VN_Face *face);        // tagged keys, always 1; NURBS faces stay as they are
void VN_faceDeleteHole(VN_Face *face, int hole);  // from 1 in both kinds; 0 or beyond the last: nothing

// ---- Conversion

// steps -1 the splines' own; cleanup drops keys on straight lines; null = empty contour
VN_Face *VN_faceConvertToLinear(VN_Face *face, int steps, int cleanup);

// a single polygon with holes; null = empty contour
VN_Mesh *VN_faceConvertToMesh(VN_Face *face, int cleanup);
int VN_faceNbTriangles(VN_Face *face);  // of its mesh, without making it
bool vn_faceCanBeFilled(VN_Face *face); // no hole crosses the contour or another one, or lies beside the face

// Turns holes that run like the contour. towardsZ: first the contour, when it looks away from +Z
void VN_faceOrdinatePoints(VN_Face *face, int towardsZ);
int VN_isFaceVisible(VN_Face *face,
                     int towardsZ); // 1 = VN_faceOrdinatePoints would turn nothing, or a NURBS face

int VN_faceDump(FILE *file, VN_Face *face, const char *title); // 0
