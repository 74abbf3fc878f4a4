#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

class vn_BezierTree;
enum VN_SplineType : int32_t;
struct GenList;
struct VN_Coordsys;
struct VN_Dvector;
struct VN_Face;
struct VN_GenMatrixDbl;
struct VN_Mesh;
struct VN_NurbsCompCrv;
struct VN_NurbsLine;
struct VN_NurbsLinePoint;
struct VN_NurbsSegments;
struct VN_Spline;
struct VN_Vector;

// NURBS curves and surfaces.
//
// Control points are homogeneous: x, y and z are stored multiplied by the weight w. Whoever stores a position
// multiplies, whoever needs one divides.
//
// Knots: of the n + order knots of a textbook, the first and the last never influence the curve and are not
// stored. An open direction holds n + order - 2 knots and is valid from knot order - 2 to knot n - 1: a single
// cubic span has 0 0 0 1 1 1. A closed direction holds n + 1 knots, one period, valid from the first to the last.
// Span s lies between knots s and s + 1; the control points s - order + 2 to s + 1 act on it.

enum VN_NurbsPointFlag : uint32_t {
    VN_NURBSPT_TAGGED = 0x1,
    VN_NURBSPT_MOVING = 0x2,      // dragged, or its weight being edited
    VN_NURBSPT_MODIFIED = 0x20,   // highlighted
    VN_NURBSPT_ENVELOPE = 0x0F00, // the colour of its joint
    VN_NURBSPT_AT_KNOT = 0x10000, // a sample; with the next one where several knots lie
    VN_NURBSPT_AT_MULTIPLE_KNOT = 0x100000,
    VN_NURBSPT_ZIP_MARK = 0x200000,
    VN_NURBSPT_MOVED = 0x80000000
};

// `flags` of curves and surfaces
enum VN_NurbsFlag : uint32_t {
    VN_NURBS_STALE = 0x20000000,   // samples and lines no longer fit
    VN_NURBS_CHANGED = 0x60000000, // points were moved, which makes them stale; points have it, too

    // curves
    VN_NURBS_PLAIN = 0x1,         // one of a surface's curveList2 that isn't highlighted
    VN_NURBS_PATH_CHANGED = 0x10, // what moves along it is to be refreshed

    // surfaces
    VN_NURBS_SHOWS_NET = 0x1,              // the control net in place of the lines
    VN_NURBS_TRIMS_ON_BORDER = 0x01000000, // they run along it or across
    VN_NURBS_NEW_LINES = 0x80000000        // the array of lines is to be made anew
};

// VN_nurbsPointsAllocate, free
struct VN_NurbsPoint {
    double x, y, z; // multiplied by w
    double w;       // = 1
    uint32_t flags; // VN_NurbsPointFlag, VN_NURBS_CHANGED
};

// One parametric direction. Usable with 2 or more as order and at least as many points
struct VN_NurbsDir {
    int32_t order; // = 4; degree + 1
    int32_t noPoints;
    int32_t noKnots;   // open noPoints + order - 2, closed noPoints + 1
    double *knots;     // owned, rising. In linear working curves of trims the way to the next point
    double start, end; // valid range, from the knots
    int16_t closed;
    int16_t countsBack; // 1 = reversed: knots that are made of lengths go by its former start
};

// curve, model type 9; by value in faces. VN_nurbsCrvAllocate, VN_nurbsCrvCopy, VN_nurbsCrvDispose;
// a face's curves VN_nurbsCrvInit, their owner frees the arrays
struct __VN_NurbsCrv {
    VN_NurbsDir dir;          // first
    int32_t uniformity;       // parametrisation, below
    int32_t rational;         // carried; evaluation always divides by w
    VN_NurbsPoint *points;    // owned, dir.noPoints
    int32_t curveDraw;        // = 1; last closing mode: 1 normal, 2 smooth, 4 linear
    int32_t noStep;           // = 10; samples per span
    uint32_t flags;           // VN_NurbsFlag
    double pickParam;         // marked parameter
    int32_t highlighted;      // draw it
    VN_NurbsSegments *auxRef; // not owned, not copied
    int16_t pathKeys;         // 1 while a path f-curve has keys on it
    int32_t noLengths;        // arc-length samples, 0 = none
    double *lengthParams;     // owned
    double *lengths;          // owned, cumulative from 0
    int32_t auxWord;          // trim loop that the curve reproduces, -1 a piece
};

// Segments drawn with a curve, owned by TrimArrows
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
    uint32_t flags;        // VN_NurbsFlag
    int16_t autoBorder;    // 1 = the first trim loop is the automatic border
    int32_t noTrims;
    VN_NurbsCompCrv **trims; // owned with its curves
    int32_t noProjs;
    VN_NurbsCompCrv **projs;        // owned with its curves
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
    // of CurveOrient, not owned: the trim preview; while set, drawn in place of curveList2
    GenList *curveList1;
    GenList *curveList2;       // owned, of __VN_NurbsCrv: highlighted curves
    vn_BezierTree *bezPatches; // owned, for ray casting; trims disposal keeps it
};

enum VN_NurbsLineKind : int32_t {
    VN_LINE_NONE = -1,
    VN_LINE_CONSTANT_U,
    VN_LINE_CONSTANT_V,
    VN_LINE_TRIM,
    VN_LINE_PROJECTED
};

// A display line, in the order of the kinds. Without trims there are VN_nurbsSrfNoVlines of constant u and
// VN_nurbsSrfNoUlines of constant v. With trims only what is left of them, in pieces from one crossing to the next
struct VN_NurbsLine {
    VN_NurbsLineKind kind;
    int32_t curve;               // of the surface's trims, -1 its own border, or of its projected curves
    int32_t noPoints;            // 0 = not computed
    int32_t dirty;               // 1 = recompute only the next range
    int32_t firstSpan, lastSpan; // of the direction along the line, from 0; may wrap in a closed one
    VN_NurbsLinePoint *points;   // owned
};

struct VN_NurbsLinePoint {
    double u, v;
    double x, y, z;
};

// Parametrisation, `uniformity`: 0 "UNIFORM" (knots kept; whole numbers when there are none), 1 "OPEN UNIFORM"
// (as 3), 2 "NON UNIFORM" (knots kept, from 0), 3 "CHORD LENGTH", 4 "CENTRIPETAL"
extern const char *const NURBS_KNOTS_NAME[5];

// orders 2 to 7: "LINEAR", "QUADRATIC", "CUBIC", "QUARTIC", "QUINTIC", "SEXTIC"
extern const char *const VN_NURBS_ORDER_NAME[6];
// Closing mode as an argument: 0 normal, 1 smooth, 2 linear; stored as 1, 2, 4.

// Maps a Cartesian position
using VN_NurbsPointFunc = void (*)(double x, double y, double z, double *newX, double *newY, double *newZ);

// ---- Records

__VN_NurbsCrv *VN_nurbsCrvAllocate();
__VN_NurbsCrv *VN_nurbsCrvCopy(const __VN_NurbsCrv *curve);

// into an empty record: nothing is freed
void VN_nurbsCrvInit(__VN_NurbsCrv *to, const __VN_NurbsCrv *from);
void VN_nurbsCrvDispose(__VN_NurbsCrv **curve);
void vn_nurbsCrvRelease(__VN_NurbsCrv *curve); // what it owns; for a face's record, which ends zeroed
VN_NurbsSrf *VN_nurbsSrfAllocate();
VN_NurbsSrf *VN_nurbsSrfCopy(const VN_NurbsSrf *srf); // with trims and projected curves, without caches
void VN_nurbsSrfDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfDisposeLines(VN_NurbsSrf *srf); // drops display lines and bezier patches

int VN_nurbsSrfAddTrim(VN_NurbsSrf *srf, const VN_NurbsCompCrv *trim); // a copy of it; 0 without memory

// dispose of the old ones before
void VN_nurbsSrfTrmCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from);
void VN_nurbsSrfProjCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from);

// its trims, and the lines, but not the bezier patches; the surface stays
void VN_nurbsSrfTrmDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfProjDispose(VN_NurbsSrf **srf);   // its projected curves; the surface stays
VN_NurbsPoint *VN_nurbsPointsAllocate(int count); // w = 1; null for 0
double *vn_knotsAllocate(int count);              // zeroed; null for 0
void VN_nurbsCrvDump(FILE *file, const __VN_NurbsCrv *curve);
void VN_nurbsSrfDump(FILE *file, const VN_NurbsSrf *srf);

// ---- Knots

// 1 = can be evaluated: counts that fit each other, finite knots that never fall, a range. For what comes
// from files and from callers outside
int vn_nurbsDirValid(const VN_NurbsDir *dir);

// Builds the knots that `uniformity` asks for; nothing with fewer points than the order. Where it keeps knots, those
// that don't fit the points, or are damaged, count as none
void VN_knotsCrvReparametrization(__VN_NurbsCrv *curve);
void VN_knotsSrfReparametrization(VN_NurbsSrf *srf);                     // both directions
void VN_shiftDirKnotsClosed(VN_NurbsDir *dir, int spans);                // turns the knot spacing
void VN_nurbsTransferDirKnots(const VN_NurbsDir *from, VN_NurbsDir *to); // same count; with start and end

// Lengths of the control polygon's legs, at least 0.01: noPoints - 1 + closed entries. The closing leg is the
// last one and not in the total
void vn_nurbsCrvFillDistancePoints(const __VN_NurbsCrv *curve, double *distances, double *total, int closed);

// from these, the length up to each span: noPoints - order + 2 entries
void vn_nurbsCrvFillSegmentPoints(const __VN_NurbsCrv *curve, const double *distances, double *segments);

// The span that holds u; open = not closed, 0 searches all knots. The end belongs to the last span
int vn_nurbsInterv(const VN_NurbsDir *dir, double u, int open);
void vn_nurbsClampFactor(double *u, VN_NurbsDir *dir); // into start to end

// snaps u to the knot below, limits times so that no knot is there more than order - 1 times
void VN_nurbsKnotsCorrectMultAndValue(const VN_NurbsDir *dir, double *u, int span, int *times);

// Parameters at which to sample, `steps` a span and four times as many in very long ones. New array; nothing
// written without knots
void VN_SampleKnotVector(const VN_NurbsDir *dir, int steps, double **params, int *count);

// total; new array, samples of each span
int VN_samplesPerKnot(const VN_NurbsDir *dir, int steps, double **counts, int *spans);

// New, order x order: how the control points of a span, from *first on, make those of its piece before u (mode 0) or
// after it. null for a direction that can't be evaluated
VN_GenMatrixDbl *VN_nurbsMatrixBasisFunction(VN_NurbsDir *dir, double u, int *first, int mode);

// New: what each of them weighs in the point at u; the mode of the matrix
double *VN_nurbsCrvBasisFunctions(VN_GenMatrixDbl *matrix, int mode);

// ---- Values. Beyond its range a curve goes on as its last span does

VN_Dvector VN_nurbsCrvValue(const __VN_NurbsCrv *curve, double u, int derivative); // 0 = the point
VN_NurbsPoint VN_nurbsCrvValue4D(const __VN_NurbsCrv *curve, double u);            // x, y, z times w
VN_Dvector VN_nurbsSrfValue(const VN_NurbsSrf *srf, double u, double v);
VN_NurbsPoint VN_nurbsSrfValue4D(const VN_NurbsSrf *srf, double u, double v);

// The point; *normal = unit dS/du x dS/dv, at a pole that of the surface beside it. For many points of one v:
// VN_nurbsSrfExtractCurve(srf, v, 1, 0) and (srf, v, 1, 1), else null both
VN_Dvector VN_nurbsSrfValueAndNormal(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *normal,
                                     const __VN_NurbsCrv *row, const __VN_NurbsCrv *rowDerivative);

// New curve: direction 0 along V at u = t, else along U at v = t. derivative: its points are those of the
// homogeneous derivative across the curve
__VN_NurbsCrv *VN_nurbsSrfExtractCurve(const VN_NurbsSrf *srf, double t, int direction, int derivative);

// only its span around (u, v)
__VN_NurbsCrv *VN_nurbsSrfExtractCurveSeg(const VN_NurbsSrf *srf, double u, double v, int direction,
                                          int derivative);

// start, start + step and so on up to end; new array; mode 0 only
void VN_nurbsCrvSamples(const __VN_NurbsCrv *curve, int mode, double step, int *count, VN_DblPnt **points);
int vn_binom(int n, int k);

// ---- Moving control points. Positions are Cartesian. Knots stay as they are, display lines are marked

void VN_nurbsCrvMovePoint(__VN_NurbsCrv *curve, int index, double x, double y, double z); // keeps the weight

// redoes the capping
void VN_nurbsSrfMovePoint(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);
void VN_nurbsSrfMovePointNoCap(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);

// points with a flag of mask; 0 all
void VN_nurbsCrvApplyMatrix(__VN_NurbsCrv *curve, const float matrix[4][4], int mask);
void VN_nurbsSrfApplyMatrix(VN_NurbsSrf *srf, const float matrix[4][4], int mask);

// may be one array; flags stay
void VN_nrbPtsMultiplyMatrix(const VN_NurbsPoint *in, const float matrix[4][4], VN_NurbsPoint *out,
                             int count);

// may be one record
void VN_nurbsCrvApplyFunc2Points(__VN_NurbsCrv *from, __VN_NurbsCrv *to, VN_NurbsPointFunc func, int mask);
void VN_nurbsSrfApplyFunc2Points(VN_NurbsSrf *from, VN_NurbsSrf *to, VN_NurbsPointFunc func, int mask);

// between records of the same counts
void VN_nurbsCrvTransferPoints(const __VN_NurbsCrv *from, __VN_NurbsCrv *to);
void VN_nurbsCrvTransferPointsKnots(const __VN_NurbsCrv *from, __VN_NurbsCrv *to);
void VN_nurbsSrfTransferPoints(const VN_NurbsSrf *from, VN_NurbsSrf *to);
void VN_nurbsSrfTransferPointsKnots(const VN_NurbsSrf *from, VN_NurbsSrf *to);

// ---- The same shape otherwise described. Where VN_gblIndex is set, these write the points' new numbers into it

void VN_nurbsCrvInverse(__VN_NurbsCrv *curve);               // with its path keys
void VN_nurbsSrfInverse(VN_NurbsSrf *srf, int inU, int inV); // with its trims
int VN_nurbsSrfSwapUV(VN_NurbsSrf *srf);                     // 0 = no points

// 0 = nothing inserted; correct: limit the multiplicity
int VN_nurbsCrvKnotInsert(__VN_NurbsCrv *curve, double u, int times, int correct);

// 0 U, else V; always corrects
int VN_nurbsSrfKnotInsert(VN_NurbsSrf *srf, double u, int times, int direction);

// Two new ones, the source stays. A closed one is opened there and gives only the first, as does an open one
// cut at its end
void VN_nurbsCrvSplit(const __VN_NurbsCrv *curve, double u, __VN_NurbsCrv **first, __VN_NurbsCrv **second);
void VN_nurbsSrfSplit(const VN_NurbsSrf *srf, double t, int direction, VN_NurbsSrf **first,
                      VN_NurbsSrf **second); // 0 in U, 1 in V

// ---- Editing points, rows and ends

// no further 0
void VN_nurbsCrvAddPoint(__VN_NurbsCrv *curve, int index, double u, double x, double y, double z, double w);

// where to insert; 0: *index is a sample, 1: *u is given; 0 = not possible
int VN_nurbsCrvIndexHit(__VN_NurbsCrv *curve, int *index, double *u, int byParam);
void VN_nurbsCrvDeletePoint(__VN_NurbsCrv *curve, int index);
int VN_crvDeleteTagPoints(__VN_NurbsCrv *curve); // 1 = some went

// 0 its row (same V), else its column; 0 = refused
int VN_nurbsSrfDeleteRow(VN_NurbsSrf *srf, int point, int column);
void VN_nurbsCapping(VN_NurbsSrf *srf); // all capped ends again

// sides 0 vStart, 1 vEnd, 2 uStart, 3 uEnd; average 1: to the mean of the row, 0: to its first
// point
void VN_nurbsSrfForceCapping(VN_NurbsSrf *srf, int side, int average);
void VN_nurbsCrvClose(__VN_NurbsCrv *curve, int mode); // opens a closed one; 0 normal, 1 smooth, 2 linear
void VN_nurbsSrfClose(VN_NurbsSrf *srf, int mode);     // V only

// One order, the highest, one range and one knot vector for all; the shapes stay. Nothing when only some are closed
void VN_nurbsCrvMakeCompatible(__VN_NurbsCrv **curves, int count);
void VN_nurbsSrfMakeCompatible(VN_NurbsSrf **surfaces, int count, int direction); // 0 U, else V

// ---- Joining: the end of a to the start of b, of surfaces in U. New ones; null when a direction is closed or the
// orders or numbers of rows differ. first, middle, last: the parameter lengths of the way between them. VN_gblIndex
// gets the points of a, VN_gblIndex2 those of b

// Both stay where they are, with a smooth way between them
__VN_NurbsCrv *VN_nurbsCrvMerge(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double middle, double last);
VN_NurbsSrf *VN_nurbsSrfMerge(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double middle, double last);

// They share a control point: 0 the last one of a, 1 the first one of b
__VN_NurbsCrv *VN_nurbsCrvBlend(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double share, double last);
VN_NurbsSrf *VN_nurbsSrfBlend(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double share, double last);

// A straight piece between them
__VN_NurbsCrv *VN_nurbsCrvMergeLinear(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double length);
VN_NurbsSrf *VN_nurbsSrfMergeLinear(VN_NurbsSrf *a, VN_NurbsSrf *b, double length);

// b moves to the end of a
__VN_NurbsCrv *VN_nurbsCrvMergeJoin(__VN_NurbsCrv *a, __VN_NurbsCrv *b);
VN_NurbsSrf *VN_nurbsSrfMergeJoin(VN_NurbsSrf *a, VN_NurbsSrf *b);

// Only the knots beyond the end of a and before the start of b, with the control points there; the shapes stay. With
// a = b the first noPoints + 1 knots then close it smoothly
void vn_nurbsCrvExtendKnot(__VN_NurbsCrv *a, __VN_NurbsCrv *b, int degree, double first, double middle,
                           double last);
void vn_nurbsSrfExtendKnot(VN_NurbsSrf *a, VN_NurbsSrf *b, int degree, double first, double middle,
                           double last);

// ---- Conversions. The results are new

// the same curve; null = too few keys
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCurve(VN_Spline *spline);
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCP(VN_Spline *spline); // the same points
VN_Spline *VN_nurbsCrv2SplineKeepCP(const __VN_NurbsCrv *curve, VN_SplineType type);

// the same curve up to order 4 and without weights; null above order 4
VN_Spline *VN_nurbsCrvConvertToBezier(const __VN_NurbsCrv *curve);
__VN_NurbsCrv *VN_nurbsCrvConvertToLinear(const __VN_NurbsCrv *curve); // by its own noStep
VN_NurbsSrf *VN_nurbsSrfConvertToLinear(const VN_NurbsSrf *srf);       // by its own samples a span

// Polyline through the samples of display, for trimming: its knots are their parameters, its points tell knots of the
// curve
__VN_NurbsCrv *VN_nurbsCrvFlatten(__VN_NurbsCrv *curve);

// a reversed copy as the only contour: the curve stays the caller's
void VN_nurbsConvertToFace(const __VN_NurbsCrv *curve, VN_Face *face);

int VN_nurbsSrfNoTriangles(VN_NurbsSrf *srf); // that VN_nurbs2Triangle makes

// ---- Display

int VN_nurbsSrfNoVlines(const VN_NurbsSrf *srf);  // lines of constant u, the first in `lines`
int VN_nurbsSrfNoUlines(const VN_NurbsSrf *srf);  // of constant v, behind them
void VN_nurbSrfUpdateLines(VN_NurbsSrf *srf);     // display lines
void markDirtyCcrvs(VN_NurbsSrf *srf, int point); // marks the stretches of lines that follow a control point
int vn_nurbsCrvNoSamples(const __VN_NurbsCrv *curve); // that it has for display

// ---- Arc length

void VN_nurbsCrvAnimUpdate(__VN_NurbsCrv *curve); // after a change: lengths, path keys, models bent along it
void VN_nurbsCurveUpdateLength(__VN_NurbsCrv *curve, int density, int notify);
double VN_nurbsCurveLength(__VN_NurbsCrv *curve); // makes the table of lengths when missing
double VN_nurbsDistanceToFactor(__VN_NurbsCrv *curve, double distance); // a parameter
double VN_nurbsFactorToDistance(__VN_NurbsCrv *curve, double factor);

// the caller owns *frames; nbFrames is new: rebuilt when not the table's
void VN_nurbsDistanceToValueFrenet(__VN_NurbsCrv *curve, float distance, VN_Vector *position,
                                   VN_Coordsys **frames, int *nbFrames, VN_Coordsys *frame);
