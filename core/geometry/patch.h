#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/geometry/capped_border.h"

enum VN_SplineType : int32_t;
struct VN_Hvector;
struct VN_NurbsSrf;
struct VN_Spline;
struct VN_Vector;

// The samples that VN_patchComputeSurface computes: all, or those that depend on curPoint or on tagged points
enum VN_PatchUpdate : int32_t { VN_PATCH_ALL, VN_PATCH_CURRENT_POINT, VN_PATCH_TAGGED_POINTS };

// The direction in which a row or a curve of a patch runs
enum VN_PatchLine : int32_t { VN_PATCH_ALONG_U, VN_PATCH_ALONG_V };

// How render settings divide a surface
enum VN_ApproxMethod : int16_t { VN_APPROX_PARAMETRIC = 1, VN_APPROX_SPATIAL, VN_APPROX_CURVATURE };

enum VN_SurfaceFlag : uint32_t { VN_SURFACE_NOT_COMPUTED = 0x1 }; // the hull is drawn instead of the surface

// A bicubic surface, model type 1: a grid of control points, of which each row and each column is read as an expanded
// spline (VN_splineNbSegmentStep). The parameters u and v count segments. Views show a net of lines, whose samples are
// updated after each change. For rendering, a finer grid of points and normals is made when it is first needed.
//
//     patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;    patch->uNbPoints = patch->vNbPoints = 4;
//     patch->points = ...                                     patch->pointFlags = ...
//     VN_patchUpdateMatrix(patch);                            // after counts, types, tensions, steps, line counts
//     VN_patchUpdateSurface(patch);                           // then, after the same changes
//     VN_patchComputeSurface(patch);                          // whenever control points have moved
struct VN_Patch {
    char *name; // owned
    VN_SplineType uType, vType;
    int32_t uNbPoints, vNbPoints; // 16 bits in files
    int16_t uClosed, vClosed;
    float uTension, vTension;
    int32_t uStep, vStep;   // = 3; samples in each segment, 1 if linear; 16 bits in files
    int32_t uCurve, vCurve; // = 1; U lines in each V segment, V lines in each U segment; 16 bits in files
    float uBasis[4][4];
    float vBasisT[4][4]; // transposed matrix
    // = identity; VN_patchUpdateMatrix sets all six matrices
    float vLinesUDiff[4][4], uLinesVDiff[4][4], vLinesVDiffT[4][4], uLinesUDiffT[4][4];
    VN_Hvector *points;   // owned; (u, v) is at u x vNbPoints + v
    uint16_t *pointFlags; // owned; VN_PointFlag for each of `points`
    int32_t curPoint;     // the point that was moved, for partial updates
    VN_Vector *uLines;    // owned; the samples of the lines along U, line after line from v = 0 on
    int32_t uLinePoints, nbULines;
    VN_Vector *vLines; // owned; the same for the lines along V
    int32_t vLinePoints, nbVLines;
    int32_t subdivDone;                             // 1: subdivPoints and subdivNormals are up to date
    VN_Vector *subdivPoints, *subdivNormals;        // owned; for rendering, by VN_patchComputesSubdivision
    int16_t capUStart, capUEnd, capVStart, capVEnd; // 1: this open border is collapsed to one point
    int16_t hiddenLineFlag;                         // only stored in files
    uint16_t *uLineFlags, *vLineFlags;              // owned; by sample; not 0: the sample has changed
    int32_t partialUpdate;                          // 1: only the samples with a flag were computed
    uint32_t surfFlags;                             // VN_SurfaceFlag
    int16_t approxView;   // 1: the external ray tracer adapts its precision to the view
    float approxLength;   // = 5
    float approxDistance; // = 0.1
    float approxAngle;    // = 45; degrees
    int16_t approxMin;    // = 1
    int16_t approxMax;    // = 10
    int16_t approxMinMax; // 1: use approxMin and approxMax
    int16_t approxMethod; // = VN_APPROX_PARAMETRIC; VN_ApproxMethod
};

VN_Patch *VN_patchAllocate();
VN_Patch *VN_patchCopy(VN_Patch *patch); // without the name, with new samples; null without memory
void VN_patchDispose(VN_Patch **patch);

// Reads a new patch from a text file, as far as the text is valid. Call VN_patchUpdateSurface afterwards. Entries may
// have any order:
//
//     "name" { utype BSPLINE upoint 4 uclosed utens 0.5 ustep 3 ucurve 1 vtype ... point 0 x y z w  1 x y z w ... }
VN_Patch *patchRead(FILE *file);

// ---- Upkeep

void VN_patchUpdateMatrix(VN_Patch *patch);
void VN_patchUpdateSurface(VN_Patch *patch); // makes new line samples, or none if there are no segments

// Collapses capped borders and computes the line samples. mode: a VN_PatchUpdate
void VN_patchComputeSurface(VN_Patch *patch, int mode = VN_PATCH_ALL);

// Makes points and unit normals for rendering, unless subdivDone is 1. Each segment has a grid of uStep + 1 by vStep +
// 1 samples, so borders between segments are there twice. Among segments and within a grid, v changes faster.
void VN_patchComputesSubdivision(VN_Patch *patch);

// Collapses a border to one point. side: a VN_CappedBorder; average: a VN_CapPoint
void VN_patchForceCapping(VN_Patch *patch, int side, int average);

// ---- Control points

void VN_patchTransferPoints(VN_Patch *from, VN_Patch *to); // also the samples; counts and steps must be equal
void VN_patchTransform(VN_Patch *patch, const float matrix[4][4]);
void VN_patchRandomize(VN_Patch *patch, const VN_Vector *amplitude, int passes, int taggedOnly);

// The functions below write the new numbers of the points into `map`, unless it is null.

// Reverses a direction, or exchanges both. operation: a VN_PatchControl
enum VN_PatchControl : int32_t { VN_PATCH_REVERSE_U, VN_PATCH_REVERSE_V, VN_PATCH_SWAP_UV };
void VN_patchPerformControls(VN_Patch *patch, int operation, int *map);
void vn_patchInverse(VN_Patch *patch, int *map); // reverses V

// Inserts a row halfway between its neighbours, at the picked sample of a line (VN_patchHitAll). A bezier patch gets
// three rows, which split the segment. direction: a VN_PatchLine, in which the picked line runs; the new row crosses
// it
void VN_patchAddRow(VN_Patch *patch, int pick, int direction, int *map);

// Deletes the row of a control point that runs along `direction`, a VN_PatchLine. Returns 0 if refused
int VN_patchDeleteRow(VN_Patch *patch, int point, int direction, int *map);

// Cuts the patch at the segment border nearest to the picked line; both pieces keep this border. a and b must be copies
// of the patch. Returns 1 if the picked line isn't itself a segment border. If nothing can be cut, *keepA and *keepB
// become 0
int VN_patchCut(VN_Patch *patch, VN_Patch *a, VN_Patch *b, int *keepA, int *keepB, int pick, int *mapA,
                int *mapB);

// ---- Evaluation. Beyond an open border the surface continues straight; a closed direction wraps

// 0: there is no segment, and nothing is written
int VN_patchValueAndTangent(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *tangentU,
                            VN_Vector *tangentV);

// The normal is tangentV x tangentU, of unit length, or 0 where the surface has no normal
int VN_patchValueAndNormal(VN_Patch *patch, float u, float v, VN_Vector *point, VN_Vector *normal);

// Gives only the point. Below 0, the polynomial of the first segment continues
void VN_patchValue(VN_Patch *patch, float u, float v, VN_Vector *point);

// Gives a new grid of samples, uStep and vStep in each segment; (a, b) is at a x nV + b. Null: there are no segments. A
// closed direction doesn't repeat its first row
void VN_patchSurface(VN_Patch *patch, VN_Vector **points, int *nU, int *nV);
int VN_patchNbTriangles(VN_Patch *patch);

// ---- Conversion

// Returns the curve along `direction`, a VN_PatchLine, at the value t of the other parameter
VN_Spline *VN_patchExtractSpline(VN_Patch *patch, int direction, float t);
VN_NurbsSrf *VN_patchConvertToNurbsSrf(VN_Patch *patch);
