#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/geometry/spline.h"

struct __VN_NurbsCrv;
struct VN_Hvector;
struct VN_Mesh;
struct VN_Spline;
struct VN_Vector;

// A planar face with holes, model type 2. Its curves are all splines or all NURBS curves. Seen from the side to which
// the face's normal points, the outer contour turns left and the holes turn right (VN_faceOrdinatePoints).
//
//                  outer contour     holes
//     splines      curve -1          curves 0 to nbHoles - 1
//     NURBS        curve 0           curves 1 to nbHoles - 1
//
// Clusters and dialogs use these curve numbers too. Points are numbered through all curves: each key or control point
// has one number, and each spline key three where the caller asks for handles.
struct VN_Face {
    char *name;                 // owned, not in files
    VN_Spline contour;          // empty in a NURBS face
    int32_t nbHoles;            // splines: records in holes; NURBS: records in nurbsCurves; 16 bits in files
    VN_Spline *holes;           // owned array of records
    __VN_NurbsCrv *nurbsCurves; // owned array of records, the outer contour first
    int16_t isSpline;           // = 1; 0: a NURBS face
};

VN_Face *VN_faceAllocate(); // an empty spline face
VN_Face *VN_faceCopy(VN_Face *face);
void VN_faceDispose(VN_Face **face);
VN_Spline *vn_faceSpline(VN_Face *face, int curve); // a curve of a spline face, by its number

// ---- All curves

void VN_faceTransferPoints(VN_Face *from, VN_Face *to); // copies all points; kind and counts must be equal
void VN_faceTransform(VN_Face *face, const float matrix[4][4]);
void VN_faceTouch(VN_Face *face); // VN_splineTouch for each spline
void VN_faceInverse(VN_Face *face);
void VN_faceRandomize(VN_Face *face, const VN_Vector *amplitude, int passes, int taggedOnly);

// ---- Points. handles: whether a spline key counts as one point or, with its handles, as three

enum VN_HandleNumbers : int32_t { VN_WITHOUT_HANDLES, VN_WITH_HANDLES };
void VN_faceGlobalToLocalIndex(VN_Face *face, int index, int *curve, int *point, int handles);
void VN_faceLocalToGlobalIndex(VN_Face *face, int curve, int point, int *index, int handles);
// Converts a number without handles to one with handles. For a NURBS face, it returns index + 1.
int VN_faceSegmentToPoint(VN_Face *face, int index);

// Gives the points as pairs (curve, point) without handles, and returns their number, or -1 without memory. *pairs
// null: a new array is made; else it must be large enough. countOnly: a VN_FaceIndexes
enum VN_FaceIndexes : int32_t { VN_GIVE_INDEXES, VN_ONLY_COUNT_INDEXES };
int VN_faceGetIndexes(VN_Face *face, int **pairs, int countOnly, int taggedOnly = 0);

// In a NURBS face *index is the number of the picked sample, counted over all curves. It becomes the number of the new
// point, or stays as it is where no point can be added
void VN_faceAddPoint(VN_Face *face, int *index, const VN_Hvector *point);
int VN_faceDeletePoint(VN_Face *face, int index); // index with handles; 1 also when refused with a message
int VN_faceDeleteSelection(VN_Face *face);        // deletes tagged keys, but no NURBS points; returns 1
void VN_faceDeleteHole(VN_Face *face, int hole);  // hole: from 1 in both kinds; no such hole: does nothing

// ---- Conversion

// steps -1: each spline's own step; cleanup: drops keys on straight lines. Null: the contour is empty
VN_Face *VN_faceConvertToLinear(VN_Face *face, int steps, int cleanup);

// Returns a mesh of a single polygon with holes; null: the contour is empty
VN_Mesh *VN_faceConvertToMesh(VN_Face *face, int cleanup = 0);
int VN_faceNbTriangles(VN_Face *face);  // the number of triangles that the face's mesh would have
bool vn_faceCanBeFilled(VN_Face *face); // false: a hole crosses a contour, or lies outside the face

// Reverses holes that turn like the contour. towardsZ: first reverses the contour if its normal points away from +Z
void VN_faceOrdinatePoints(VN_Face *face, int towardsZ = 0);
// 1: VN_faceOrdinatePoints would change nothing, or it is a NURBS face
int VN_isFaceVisible(VN_Face *face, int towardsZ = 0);

int VN_faceDump(FILE *file, VN_Face *face, const char *title); // returns 0
