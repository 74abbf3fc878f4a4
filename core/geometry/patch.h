#pragma once

#include <stdint.h>
#include <stdio.h>

enum VN_SplineType : int32_t;
struct VN_Hvector;
struct VN_NurbsSrf;
struct VN_Spline;
struct VN_Vector;

enum VN_SurfaceFlag : uint32_t { VN_SURFACE_NOT_COMPUTED = 0x1 }; // the control hull is drawn instead

// A bicubic surface, model type 1: a grid of control points, of which each row and each column is read as an
// expanded spline (VN_splineNbSegmentStep). The parameters u and v count segments. In the views it is a net of
// lines, sampled once after a change; for rendering a finer grid of points and normals is made when first asked for.
//
//     patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;    patch->uNbPoints = patch->vNbPoints = 4;
//     patch->points = ...                                     patch->pointFlags = ...
//     VN_patchUpdateMatrix(patch);                            // after counts, types, tensions, steps, line counts
//     VN_patchUpdateSurface(patch);                           // then, after the same changes
//     VN_patchComputeSurface(patch, 0);                       // whenever control points have moved
struct VN_Patch {
    char *name; // owned
    VN_SplineType uType, vType;
    int32_t uNbPoints, vNbPoints; // 16 bits in files
    int16_t uClosed, vClosed;
    float uTension, vTension;
    int32_t uStep, vStep;   // = 3; samples per segment, linear 1; 16 bits in files
    int32_t uCurve, vCurve; // = 1; U lines per V segment, V lines per U segment; 16 bits in files
    float uBasis[4][4];
    float vBasisT[4][4]; // transposed
    // = identity; all six matrices by VN_patchUpdateMatrix
    float vLinesUDiff[4][4], uLinesVDiff[4][4], vLinesVDiffT[4][4], uLinesUDiffT[4][4];
    VN_Hvector *points;   // owned; (u, v) at u x vNbPoints + v
    uint16_t *pointFlags; // owned, as points: VN_PointFlag
    int32_t curPoint;     // the moved point, for partial updates
    VN_Vector *uLines;    // owned samples, line after line. They run along U, the first at v = 0
    int32_t uLinePoints, nbULines;
    VN_Vector *vLines; // owned; along V
    int32_t vLinePoints, nbVLines;
    int32_t subdivDone;                             // 1 = subdivPoints and subdivNormals hold
    VN_Vector *subdivPoints, *subdivNormals;        // owned, for rendering: VN_patchComputesSubdivision
    int16_t capUStart, capUEnd, capVStart, capVEnd; // 1 = this open border is drawn together in one point
    int16_t hiddenLineFlag;                         // mesh flag 0x2 in the hidden-line renderer
    uint16_t *uLineFlags, *vLineFlags;              // owned, one a sample, not 0 = modified
    int32_t partialUpdate;                          // 1 = only the samples with a flag were computed
    uint32_t surfFlags;                             // VN_SurfaceFlag
    int16_t approxView;
    float approxLength;   // = 5
    float approxDistance; // = 0.1
    float approxAngle;    // = 45; degrees
    int16_t approxMin;    // = 1
    int16_t approxMax;    // = 10
    int16_t approxMinMax; // 1 = use the two limits
    int16_t approxMethod; // = 1 parametric, 2 spatial, 3 curvature
};

VN_Patch *VN_patchAllocate();
VN_Patch *VN_patchCopy(VN_Patch *patch); // nameless, samples computed anew; null without memory
void VN_patchDispose(VN_Patch **patch);

// A new one from a text file, as far as it can be read; VN_patchUpdateSurface is still to come. In any order:
//
//     "name" { utype BSPLINE upoint 4 uclosed utens 0.5 ustep 3 ucurve 1 vtype ... point 0 x y z w  1 x y z w ... }
VN_Patch *patchRead(FILE *file);

// ---- Upkeep

void VN_patchUpdateMatrix(VN_Patch *patch);
void VN_patchUpdateSurface(VN_Patch *patch); // new line samples; none without segments

// Draws capped borders together and samples the lines. mode 0 all, 1 what depends on curPoint, 2 on tagged points
void VN_patchComputeSurface(VN_Patch *patch, int mode);

// Points and unit normals for rendering, unless subdivDone is 1. Segment by segment, V faster, each with a grid of
// uStep + 1 by vStep + 1 samples, V faster: borders between segments are there twice.
void VN_patchComputesSubdivision(VN_Patch *patch);

// Draws a border together. sides 0 vStart, 1 vEnd, 2 uStart, 3 uEnd; average 1: to the mean of the row, 0: to its
// first point
void VN_patchForceCapping(VN_Patch *patch, int side, int average);

// ---- Control points

void VN_patchTransferPoints(VN_Patch *from, VN_Patch *to); // same counts and steps; the samples too
void VN_patchTransform(VN_Patch *patch, const float matrix[4][4]);
void VN_patchRandomize(VN_Patch *patch, const VN_Vector *amplitude, int passes, int taggedOnly);

// Into `map`, when there is one, go the new numbers of the points that move.
// 0 reverses U, 1 V, else exchanges them
void VN_patchPerformControls(VN_Patch *patch, int operation, int *map);
void vn_patchInverse(VN_Patch *patch, int *map); // reverses V

// Puts a row between its neighbours, where a sample of a line was picked (VN_patchHitAll); bezier three, which halve the
// segment. 0 a row of the same u, for picks on U lines, else of the same v
void VN_patchAddRow(VN_Patch *patch, int pick, int direction, int *map);

// The row of a control point: 0 that of the same v, else of the same u. 0 = refused
int VN_patchDeleteRow(VN_Patch *patch, int point, int direction, int *map);

// In two at the border between segments that is next to the picked line, which both pieces keep. a, b: copies of the
// patch; 1 = the line was none of these borders; flags at 0: nothing cut
int VN_patchCut(VN_Patch *patch, VN_Patch *a, VN_Patch *b, int *keepA, int *keepB, int pick, int *mapA,
                int *mapB);

// ---- Evaluation. Beyond an open border the surface runs on straight, round a closed one it goes on

// 0 = no segment, nothing written
int VN_patchValueAndTangent(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *tangentU,
                            VN_Vector *tangentV);

// the point and the normal there, which is that of a left turn from V to U, not unit where the surface has none
int VN_patchValueAndNormal(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *normal);

// only the point; below 0 the first segment's own curve goes on
void VN_patchValue(VN_Patch *patch, float u, float v, VN_Vector *point);

// new grid with uStep and vStep samples a segment, (a, b) at a x nV + b; null without segments. A closed direction
// doesn't repeat its first row
void VN_patchSurface(VN_Patch *patch, VN_Vector **points, int *nU, int *nV);
int VN_patchNbTriangles(VN_Patch *patch);

// ---- Conversion

// 0 along U at v = t, else along V at u = t
VN_Spline *VN_patchExtractSpline(VN_Patch *patch, int direction, float t);
VN_NurbsSrf *VN_patchConvertToNurbsSrf(VN_Patch *patch);
