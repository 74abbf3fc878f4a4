#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_SplineType : int32_t;
struct GenList;
struct GenTree;
struct VN_Coordsys;
struct VN_CtrlVertex;
struct VN_Dvector;
struct VN_Face;
struct VN_GenMatrixDbl;
struct VN_Itriangle;
struct VN_Mesh;
struct VN_NurbsCompCrv;
struct VN_NurbsDir;
struct VN_NurbsLine;
struct VN_NurbsLinePoint;
struct VN_NurbsPoint;
struct VN_NurbsSegments;
struct VN_NurbsSrf;
struct VN_Spline;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_NurbsCrv;
struct vn_TessResult;

// control point. VN_nurbsPointsAllocate, free
struct VN_NurbsPoint {
    double x, y, z; // multiplied by w
    double w;       // = 1
    // 0x1 tagged; 0x2 dragged or weight being edited; 0x4 weight to the minimum; 0x20 highlighted;
    // 0x0F00 envelope colour; 0x10000 sample at a knot, 0x100000 at a multiple knot, both: crossing
    // of trims; 0x200000 zip mark; 0x20000000 and 0x40000000 changed
    uint32_t flags;
};

struct VN_NurbsDir {
    int32_t order; // = 4; degree + 1
    int32_t noPoints;
    int32_t noKnots;   // open noPoints + order - 2, closed noPoints + 1
    double *knots;     // owned. In linear working curves of 28 the SPAN to the next point
    double start, end; // range
    int16_t closed;
};

// curve, model type 9; by value in faces. VN_nurbsCrvAllocate, VN_nurbsCrvCopy, VN_nurbsCrvDispose;
// a face's curves VN_nurbsCrvInit, their owner frees the arrays
struct __VN_NurbsCrv {
    VN_NurbsDir dir;       // first
    int32_t uniformity;    // parametrisation, below
    int32_t rational;      // carried; evaluation always divides by w
    VN_NurbsPoint *points; // owned, dir.noPoints
    int32_t curveDraw;     // = 1; last closing mode: 1 normal, 2 smooth, 4 linear
    int32_t noStep;        // = 10; samples per span
    // 0x1 drawn plain in a surface's curveList2, without it highlighted; 0x10 path animation to
    // refresh; 0x20000000 samples stale, 0x40000000 changed. Working curves of 28: 0x2 hole, 0x4
    // other trim, 0x8 first piece, 0x10 last piece
    uint32_t flags;
    double pickParam;         // marked parameter
    int32_t highlighted;      // draw it
    VN_NurbsSegments *auxRef; // not owned, not copied
    int16_t pathKeys;         // 1 while a path f-curve has keys on it
    int32_t noLengths;        // arc-length samples, 0 = none
    double *lengthParams;     // owned
    double *lengths;          // owned, cumulative from 0
    int32_t auxWord;          // trim loop that the curve reproduces, -1 a piece
};

// 's auxFlag2 and cache have no user: left out.
// nameless there; segments drawn with a curve, owned by TrimArrows
struct VN_NurbsSegments {
    int32_t count;
    VN_DblPnt *starts, *ends; // owned
};

// surface, model type 10. VN_nurbsSrfAllocate, VN_nurbsSrfCopy, VN_nurbsSrfDispose
struct VN_NurbsSrf {
    VN_NurbsDir uDir, vDir;
    int32_t noPoints; // U times V
    int32_t uniformity;
    int32_t rational;
    VN_NurbsPoint *points; // owned; (u, v) at v x uDir.noPoints + u: the reverse of a patch
    // 0x1 control net drawn in place of the lines; 0x01000000 trims run along or across the border;
    // 0x20000000 lines stale, cleared by their rebuild; 0x40000000 changed; 0x80000000 line array to
    // rebuild
    uint32_t flags;
    int16_t autoBorder; // 1 = the first trim loop is the automatic border
    int32_t noTrims;
    VN_NurbsCompCrv **trims; // owned with its curves
    int32_t noProjs;
    VN_NurbsCompCrv **projs;        // likewise
    int32_t uNoStep, vNoStep;       // = 3; samples per span
    int32_t uCurveDraw, vCurveDraw; // = 1; lines along U per V span, along V per U span
    int32_t noLines;
    VN_NurbsLine *lines; // owned cache
    int16_t uStartCap, uEndCap, vStartCap, vEndCap;
    int32_t uOption, vOption; // = 1; last closing modes
    int16_t approxMethod;     // = 1; as the patch's
    int16_t approxViewDependent;
    float approxSpatialLength;                // = 5
    float approxCurvatureDistance;            // = 0.1
    float approxCurvatureAngle;               // = 45
    int16_t approxMinSubdiv, approxMaxSubdiv; // = 1, 10
    int16_t approxUseSubdiv;
    int32_t highlighted;   // draw the iso-curves at pickU, pickV
    int32_t showPickedRow; // mark a row of control points
    double pickU, pickV;
    int32_t pickedRow;     // row, or column when pickDirection is 1
    int32_t pickDirection; // 0 U, 1 V, 2 both
    // of CurveOrient, not owned: the trim preview; while set, drawn in place of the next
    GenList *curveList1;
    GenList *curveList2; // of __VN_NurbsCrv, owned by the tool that made it: highlighted curves
    // owned, nodes BezPatch, its aux the float it was made with; trims disposal keeps it
    GenTree *bezPatches;
};

// "display line"
struct VN_NurbsLine {
    int32_t noPoints;            // 0 = not computed
    int32_t dirty;               // 1 = recompute only the next range
    int32_t firstSpan, lastSpan; // spans; may wrap
    VN_NurbsLinePoint *points;   // owned
};

struct VN_NurbsLinePoint {
    double u, v;
    double x, y, z; // untrimmed surfaces: the line's own parameter first, in both families
};

// Parametrisation

// 0 "UNIFORM", 1 "OPEN UNIFORM", 2 "NON UNIFORM" (stored knots kept), 3 "CHORD LENGTH", 4
// "CENTRIPETAL"
extern const char *const NURBS_KNOTS_NAME[5];

// orders 2 to 7: "LINEAR", "QUADRATIC", "CUBIC", "QUARTIC", "QUINTIC", "SEXTIC"
extern const char *const VN_NURBS_ORDER_NAME[6];
// Closing mode as an argument: 0 normal, 1 smooth, 2 linear; stored as 1, 2, 4.
// better an out parameter
struct vn_TessResult {
    int32_t rows, columns;
    int32_t indexed;         // index triangles wanted
    VN_Itriangle *triangles; // frees them
};
extern vn_TessResult vn_tess;

// Cartesian; our name
using VN_NurbsPointFunc = void (*)(double x, double y, double z, double *newX, double *newY, double *newZ);
__VN_NurbsCrv *VN_nurbsCrvAllocate();
__VN_NurbsCrv *VN_nurbsCrvCopy(__VN_NurbsCrv *curve);

// TARGET FIRST; an empty record, nothing freed
void VN_nurbsCrvInit(__VN_NurbsCrv *to, __VN_NurbsCrv *from);
void VN_nurbsCrvDispose(__VN_NurbsCrv **curve);
void vn_nurbsCrvRelease(__VN_NurbsCrv *curve); // what it owns; for a face's record, which ends zeroed
VN_NurbsSrf *VN_nurbsSrfAllocate();
VN_NurbsSrf *VN_nurbsSrfCopy(VN_NurbsSrf *srf); // with trims and projected curves
void VN_nurbsSrfDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfDisposeLines(VN_NurbsSrf *srf);              // drops display lines and bezier patches
void VN_nurbsSrfTrmCpy(VN_NurbsSrf *to, VN_NurbsSrf *from);  // TARGET FIRST; dispose the old ones before
void VN_nurbsSrfProjCpy(VN_NurbsSrf *to, VN_NurbsSrf *from); // likewise

// its trims, and the lines, but not the bezier patches; the surface stays
void VN_nurbsSrfTrmDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfProjDispose(VN_NurbsSrf **srf);   // its projected curves, likewise
VN_NurbsPoint *VN_nurbsPointsAllocate(int count); // w = 1; null for 0
double *vn_knotsAllocate(int count);              // zeroed; null for 0

// knots for its `uniformity`; after edits free the old ones first
void VN_knotsCrvReparametrization(__VN_NurbsCrv *curve);
void VN_knotsSrfReparametrization(VN_NurbsSrf *srf);               // both directions
void VN_shiftDirKnotsClosed(VN_NurbsDir *dir, int spans);          // turns the knot spacing
void VN_nurbsTransferDirKnots(VN_NurbsDir *from, VN_NurbsDir *to); // same count; with start and end

// noPoints - 1 + closed entries
void vn_nurbsCrvFillDistancePoints(__VN_NurbsCrv *curve, double *distances, double *total, int closed);

// noPoints - order + 2 entries
void vn_nurbsCrvFillSegmentPoints(__VN_NurbsCrv *curve, double *distances, double *segments);
int vn_nurbsInterv(VN_NurbsDir *dir, double u, int open); // span
void vn_nurbsClampFactor(double *u, VN_NurbsDir *dir);    // into start to end

// snaps u to the knot below, limits times
void VN_nurbsKnotsCorrectMultAndValue(VN_NurbsDir *dir, double *u, int span, int *times);

// new array; callers that pass a curve: &curve->dir
void VN_SampleKnotVector(VN_NurbsDir *dir, int steps, double **params, int *count);

// total; new array, samples of each span
int VN_samplesPerKnot(VN_NurbsDir *dir, int steps, double **counts, int *spans);
int vn_binom(int n, int k);

// new; *first control point of the span; null for order 1
VN_GenMatrixDbl *VN_nurbsMatrixBasisFunction(VN_NurbsDir *dir, double u, int *first, int mode);
double *VN_nurbsCrvBasisFunctions(VN_GenMatrixDbl *matrix, int mode); // new; mode as above, no derivative
VN_Dvector VN_nurbsCrvValue(__VN_NurbsCrv *curve, double u, int derivative); // BY VALUE
VN_NurbsPoint VN_nurbsCrvValue4D(__VN_NurbsCrv *curve, double u);            // by value, x, y, z times w
VN_Dvector VN_nurbsSrfValue(VN_NurbsSrf *srf, double u, double v);           // by value

// the point; both curves or none
VN_Dvector VN_nurbsSrfValueAndNormal(VN_NurbsSrf *srf, double u, double v, VN_Dvector *normal,
                                     __VN_NurbsCrv *row, __VN_NurbsCrv *rowDerivative);

// 0 along V at u = t, else along U at v = t
__VN_NurbsCrv *VN_nurbsSrfExtractCurve(VN_NurbsSrf *srf, double t, int direction, int derivative);

// one span of it
__VN_NurbsCrv *VN_nurbsSrfExtractCurveSeg(VN_NurbsSrf *srf, double u, double v, int direction,
                                          int derivative);

// Cartesian, keeps the weight
void VN_nurbsCrvMovePoint(__VN_NurbsCrv *curve, int index, double x, double y, double z);

// Cartesian; redoes the capping
void VN_nurbsSrfMovePoint(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);
void VN_nurbsSrfMovePointNoCap(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);

// 0 done, 59 = no such point
int VN_nurbsCrvGetCtrlVertex(__VN_NurbsCrv *curve, int index, VN_CtrlVertex *vertex);
int VN_nurbsSrfGetCtrlVertex(VN_NurbsSrf *srf, int index, VN_CtrlVertex *vertex);

// points with a flag of mask; 0 all
void VN_nurbsCrvApplyMatrix(__VN_NurbsCrv *curve, const float matrix[4][4], int mask);
void VN_nurbsSrfApplyMatrix(VN_NurbsSrf *srf, const float matrix[4][4], int mask);

// may be one array
void VN_nrbPtsMultiplyMatrix(const VN_NurbsPoint *in, const float matrix[4][4], VN_NurbsPoint *out,
                             int count);
void VN_nurbsCrvApplyFunc2Points(__VN_NurbsCrv *from, __VN_NurbsCrv *to, VN_NurbsPointFunc func, int mask);
void VN_nurbsSrfApplyFunc2Points(VN_NurbsSrf *from, VN_NurbsSrf *to, VN_NurbsPointFunc func, int mask);
void VN_nurbsCrvTransferPointsKnots(__VN_NurbsCrv *from, __VN_NurbsCrv *to); // same counts
void VN_nurbsSrfTransferPoints(VN_NurbsSrf *from, VN_NurbsSrf *to);
void VN_nurbsSrfTransferPointsKnots(VN_NurbsSrf *from, VN_NurbsSrf *to);
void VN_nurbsCrvInverse(__VN_NurbsCrv *curve);               // with its path keys
void VN_nurbsSrfInverse(VN_NurbsSrf *srf, int inU, int inV); // with its trims
int VN_nurbsSrfSwapUV(VN_NurbsSrf *srf);                     // 0 = no points

// 0 = nothing inserted; correct: limit the multiplicity
int VN_nurbsCrvKnotInsert(__VN_NurbsCrv *curve, double u, int times, int correct);

// 0 U, else V; always corrects
int VN_nurbsSrfKnotInsert(VN_NurbsSrf *srf, double u, int times, int direction);

// new; closed: only the first
void VN_nurbsCrvSplit(__VN_NurbsCrv *curve, double u, __VN_NurbsCrv **first, __VN_NurbsCrv **second);
void VN_nurbsSrfSplit(VN_NurbsSrf *srf, double t, int direction, VN_NurbsSrf **first, VN_NurbsSrf **second);

// no further 0
void VN_nurbsCrvAddPoint(__VN_NurbsCrv *curve, int index, double u, double x, double y, double z, double w);

// where to insert; 0: *index is a sample, 1: *u is given; 0 = not possible
int VN_nurbsCrvIndexHit(__VN_NurbsCrv *curve, int *index, double *u, int byParam);
void VN_nurbsCrvDeletePoint(__VN_NurbsCrv *curve, int index);
int VN_crvDeleteTagPoints(__VN_NurbsCrv *curve); // 1 = some went

// 0 its row (same V), else its column; 0 = refused
int VN_nurbsSrfDeleteRow(VN_NurbsSrf *srf, int point, int column);
void VN_nurbsSrfAddRowCol(__VN_Model *model, int hit, int atPick); // dialog
void VN_nurbsCapping(VN_NurbsSrf *srf);                            // all capped ends again

// sides 0 vStart, 1 vEnd, 2 uStart, 3 uEnd; average 1: to the mean of the row, 0: to its first
// point
void VN_nurbsSrfForceCapping(VN_NurbsSrf *srf, int side, int average);
void VN_nurbsCrvClose(__VN_NurbsCrv *curve, int mode); // opens a closed one; 0 normal, 1 smooth, 2 linear
void VN_nurbsSrfClose(VN_NurbsSrf *srf, int mode);     // V only
int VN_dialogNurbsCrvClose(__VN_Model *model);         // 1 = confirmed and done
int VN_dialogNurbsSrfClose(__VN_Model *model);
void VN_nurbsCrvMakeCompatible(__VN_NurbsCrv **curves, int count); // one order, one knot vector
void VN_nurbsSrfMakeCompatible(VN_NurbsSrf **surfaces, int count, int direction); // 0 U, else V

// end of a to start of b, here and below; both open and of one order: not tested
__VN_NurbsCrv *VN_nurbsCrvMerge(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double middle, double last);

// order 4
__VN_NurbsCrv *VN_nurbsCrvBlend(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double blend, double last);
__VN_NurbsCrv *VN_nurbsCrvMergeLinear(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double length);
__VN_NurbsCrv *VN_nurbsCrvMergeJoin(__VN_NurbsCrv *a, __VN_NurbsCrv *b); // order 4

// in U
VN_NurbsSrf *VN_nurbsSrfMerge(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double middle, double last);
VN_NurbsSrf *VN_nurbsSrfBlend(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double blend, double last);
VN_NurbsSrf *VN_nurbsSrfMergeLinear(VN_NurbsSrf *a, VN_NurbsSrf *b, double length);
VN_NurbsSrf *VN_nurbsSrfMergeJoin(VN_NurbsSrf *a, VN_NurbsSrf *b);

// changes both; a = b closes smoothly
void vn_nurbsCrvExtendKnot(__VN_NurbsCrv *a, __VN_NurbsCrv *b, int degree, double first, double middle,
                           double last);

// in U
void vn_nurbsSrfExtendKnot(VN_NurbsSrf *a, VN_NurbsSrf *b, int degree, double first, double middle,
                           double last);

// the same curve; null = too few keys, here and below
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCurve(VN_Spline *spline);
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCP(VN_Spline *spline); // the same points
VN_Spline *VN_nurbsCrv2SplineKeepCP(__VN_NurbsCrv *curve, VN_SplineType type);
VN_Spline *VN_nurbsCrvConvertToBezier(__VN_NurbsCrv *curve);
__VN_NurbsCrv *VN_nurbsCrvConvertToLinear(__VN_NurbsCrv *curve); // by its own noStep

// polyline whose knots are the parameters, for trimming
__VN_NurbsCrv *VN_nurbsCrvFlatten(__VN_NurbsCrv *curve);

// reversed COPY as the only contour: the curve stays the caller's
void VN_nurbsConvertToFace(__VN_NurbsCrv *curve, VN_Face *face);

// null also beyond VN_nbPolMax; empties the model's render arrays
VN_Mesh *VN_nurbsConvertToMesh(__VN_Model *model, VN_NurbsSrf *srf);
int VN_nurbsSrfNoTriangles(VN_NurbsSrf *srf);
int VN_nurbsSrfNoVlines(VN_NurbsSrf *srf); // lines of constant u, the first in `lines`

// new array; mode 0 only
void VN_nurbsCrvSamples(__VN_NurbsCrv *curve, int mode, double step, int *count, VN_DblPnt **points);
void VN_nurbSrfUpdateLines(VN_NurbsSrf *srf); // display lines
void VN_nurbsSrfDraw(VN_NurbsSrf *srf, int unused);
void VN_nurbsSrfDrawControlMesh(VN_NurbsSrf *srf);
void VN_nurbsCrvDraw(__VN_NurbsCrv *curve);

// 1 = hit; *hit = SAMPLE, no control point, as the next
int VN_nurbsCrvHit(__VN_Grafport *view, __VN_NurbsCrv *curve, const float matrix[4][4], int *hit);

// over all lines
int VN_nurbsSrfHit(__VN_Grafport *view, VN_NurbsSrf *srf, const float matrix[4][4], int *hit);

// kind 0 line of constant u, 1 of constant v, 2 trim, 3 projected, -1; along 1: place on the line
void VN_nurbsSrfIndHit(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);

// the same for trimmed surfaces; trim: index among VN_nurbsTrimRemvPtsOnBorder
void vn_trmSrfHitInd(VN_NurbsSrf *srf, int hit, int along, int *kind, int *curve, double *param);
void VN_nurbsCrvDump(FILE *file, __VN_NurbsCrv *curve);
void VN_nurbsSrfDump(FILE *file, VN_NurbsSrf *srf);
void VN_nurbsCrvAnimUpdate(__VN_NurbsCrv *curve); // after a change: lengths, path keys, models bent along it
void VN_nurbsCurveUpdateLength(__VN_NurbsCrv *curve, int density, int notify);
double VN_nurbsCurveLength(__VN_NurbsCrv *curve); // makes the table when missing, as the rest
double VN_nurbsDistanceToFactor(__VN_NurbsCrv *curve, double distance); // a parameter
double VN_nurbsFactorToDistance(__VN_NurbsCrv *curve, double factor);

// the caller owns *frames; nbFrames is new: rebuilt when not the table's
void VN_nurbsDistanceToValueFrenet(__VN_NurbsCrv *curve, float distance, VN_Vector *position,
                                   VN_Coordsys **frames, int *nbFrames, VN_Coordsys *frame);
