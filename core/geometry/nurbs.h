#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/geometry/capped_border.h"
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
// Control points are homogeneous: x, y and z are stored multiplied by the weight w. Multiply a position by w to store
// it, and divide by w to read it.
//
// Knots: of the n + order knots of a textbook, the first and the last never influence the curve and are not stored. An
// open direction holds n + order - 2 knots and is valid from knot order - 2 to knot n - 1: a single cubic span has 0 0
// 0 1 1 1. A closed direction holds n + 1 knots, one period, valid from the first to the last. Span s lies between
// knots s and s + 1; the control points s - order + 2 to s + 1 act on it.

// The direction to which a parameter, a row or an edit belongs
enum VN_NurbsDirection : int32_t { VN_NURBS_U, VN_NURBS_V, VN_NURBS_BOTH };

// Parametrisations, the values of `uniformity`: how new knots are made
enum VN_NurbsKnots : int32_t {
    VN_KNOTS_UNIFORM,      // keeps the knots; without any, they become whole numbers
    VN_KNOTS_OPEN_UNIFORM, // the same as VN_KNOTS_CHORD_LENGTH
    VN_KNOTS_NON_UNIFORM,  // keeps the knots, but starts at 0
    VN_KNOTS_CHORD_LENGTH,
    VN_KNOTS_CENTRIPETAL
};

// Ways to close a direction. Records store them as 1, 2 and 4
enum VN_NurbsClosing : int32_t { VN_CLOSE_NORMAL, VN_CLOSE_SMOOTH, VN_CLOSE_LINEAR };

enum VN_NurbsPointFlag : uint32_t {
    VN_NURBSPT_TAGGED = 0x1,
    VN_NURBSPT_MOVING = 0x2,      // the user drags the point or edits its weight
    VN_NURBSPT_MODIFIED = 0x20,   // highlighted
    VN_NURBSPT_ENVELOPE = 0x0F00, // the colour of the point's joint
    VN_NURBSPT_AT_KNOT = 0x10000, // a sample that lies at a knot; with the next flag, at several equal knots
    VN_NURBSPT_AT_MULTIPLE_KNOT = 0x100000,
    VN_NURBSPT_ZIP_MARK = 0x200000,
    VN_NURBSPT_MOVED = 0x80000000
};

// `flags` of curves and surfaces
enum VN_NurbsFlag : uint32_t {
    VN_NURBS_STALE = 0x20000000,   // samples and display lines are out of date
    VN_NURBS_CHANGED = 0x60000000, // points were moved; includes VN_NURBS_STALE; also a flag of points

    // curves
    VN_NURBS_PLAIN = 0x1,         // in a surface's curveList2, but not highlighted
    VN_NURBS_PATH_CHANGED = 0x10, // the curve has changed since the things that move along it were updated

    // surfaces
    VN_NURBS_SHOWS_NET = 0x1,              // the control net is drawn instead of the lines
    VN_NURBS_TRIMS_ON_BORDER = 0x01000000, // no automatic border loop: some trims touch or cross the border
    VN_NURBS_NEW_LINES = 0x80000000        // the array of display lines has to be rebuilt
};

// Arrays come from VN_nurbsPointsAllocate and are released by free()
struct VN_NurbsPoint {
    double x, y, z; // multiplied by w
    double w;       // = 1
    uint32_t flags; // VN_NurbsPointFlag, VN_NURBS_CHANGED
};

// One parametric direction. It can be evaluated if the order is at least 2 and there are at least as many points
struct VN_NurbsDir {
    int32_t order; // = 4; degree + 1
    int32_t noPoints;
    int32_t noKnots;   // open: noPoints + order - 2, closed: noPoints + 1
    double *knots;     // owned, ascending
    double start, end; // the valid range, taken from the knots
    int16_t closed;
    int16_t countsBack; // 1: the direction was reversed, so knots made from lengths start from the other end
};

// A NURBS curve, model type 9: VN_nurbsCrvAllocate, VN_nurbsCrvCopy, VN_nurbsCrvDispose. Faces hold their curves by
// value: VN_nurbsCrvInit fills such a record, and vn_nurbsCrvRelease frees its arrays
struct __VN_NurbsCrv {
    VN_NurbsDir dir;          // must be the first field
    int32_t uniformity;       // VN_NurbsKnots
    int32_t rational;         // only stored; evaluation always divides by w
    VN_NurbsPoint *points;    // owned; dir.noPoints of them
    int32_t curveDraw;        // = 1; the last closing mode: 1 << VN_NurbsClosing
    int32_t noStep;           // = 10; samples per span
    uint32_t flags;           // VN_NurbsFlag
    double pickParam;         // the parameter that is marked on the curve
    int32_t highlighted;      // 1: draw the mark at pickParam
    VN_NurbsSegments *auxRef; // arrows that the trim dialog draws with it; not owned, not copied
    int16_t pathKeys;         // 1 while a path f-curve has keys on it
    int32_t noLengths;        // number of arc-length samples; 0: none
    double *lengthParams;     // owned; the parameter of each sample
    double *lengths;          // owned; the length from the start up to each sample
    int32_t auxWord;          // number of the trim loop that this curve shows as a whole; -1: part of one
};

// Line segments drawn with a curve; TrimArrows owns the record
struct VN_NurbsSegments {
    int32_t count;
    VN_DblPnt *starts, *ends; // owned
};

// A NURBS surface, model type 10: VN_nurbsSrfAllocate, VN_nurbsSrfCopy, VN_nurbsSrfDispose
struct VN_NurbsSrf {
    VN_NurbsDir uDir, vDir;
    int32_t noPoints; // uDir.noPoints x vDir.noPoints
    int32_t uniformity;
    int32_t rational;
    VN_NurbsPoint *points;    // owned; (u, v) is at v x uDir.noPoints + u, while a patch stores columns first
    uint32_t flags;           // VN_NurbsFlag
    int16_t autoBorder;       // 1: the first trim loop is the automatic border
    int32_t noTrims;          // NUMBER of trims; 0: untrimmed
    VN_NurbsCompCrv **trims;  // owned with its curves
    int32_t noProjs;          // number of projected curves
    VN_NurbsCompCrv **projs;  // owned with its curves
    int32_t uNoStep, vNoStep; // = 3; samples per span
    int32_t uCurveDraw, vCurveDraw; // = 1; display lines along U in each V span, and along V in each U span
    int32_t noLines;
    VN_NurbsLine *lines; // owned cache of display lines
    int16_t uStartCap, uEndCap, vStartCap, vEndCap;
    int32_t uOption, vOption; // = 1; the last closing modes, as in a curve's curveDraw
    int16_t approxMethod;     // = VN_APPROX_PARAMETRIC; VN_ApproxMethod in patch.h
    int16_t approxViewDependent;
    float approxSpatialLength;                // = 5
    float approxCurvatureDistance;            // = 0.1
    float approxCurvatureAngle;               // = 45
    int16_t approxMinSubdiv, approxMaxSubdiv; // = 1, 10
    int16_t approxUseSubdiv;
    int32_t highlighted;   // 1: draw the curves of constant u and v at pickU and pickV
    int32_t showPickedRow; // 1: mark a row of control points
    double pickU, pickV;
    int32_t pickedRow;     // number of the row, or of the column if pickDirection is VN_NURBS_V
    int32_t pickDirection; // VN_NurbsDirection
    // The trim preview, owned by CurveOrient. If it is set, it is drawn instead of curveList2
    GenList *curveList1;
    GenList *curveList2;       // owned; a list of __VN_NurbsCrv: the highlighted curves
    vn_BezierTree *bezPatches; // owned; for ray casting. It stays when the trims are disposed of
};

enum VN_NurbsLineKind : int32_t {
    VN_LINE_NONE = -1,
    VN_LINE_CONSTANT_U,
    VN_LINE_CONSTANT_V,
    VN_LINE_TRIM,
    VN_LINE_PROJECTED
};

// A display line. The lines are sorted by their kinds. Without trims there are VN_nurbsSrfNoVlines of constant u and
// VN_nurbsSrfNoUlines of constant v. With trims only the visible parts of these are there, in pieces from crossing to
// crossing
struct VN_NurbsLine {
    VN_NurbsLineKind kind;
    int32_t curve;               // number of the trim or the projected curve; -1: the surface's own border
    int32_t noPoints;            // 0: not computed yet
    int32_t dirty;               // 1: only the spans below have to be recomputed
    int32_t firstSpan, lastSpan; // spans along the line, from 0; in a closed direction the range may wrap
    VN_NurbsLinePoint *points;   // owned
};

struct VN_NurbsLinePoint {
    double u, v;
    double x, y, z;
};

// Names of the parametrisations: "UNIFORM", "OPEN UNIFORM", "NON UNIFORM", "CHORD LENGTH", "CENTRIPETAL"
extern const char *const NURBS_KNOTS_NAME[5];

// Names of the orders 2 to 7: "LINEAR", "QUADRATIC", "CUBIC", "QUARTIC", "QUINTIC", "SEXTIC"
extern const char *const VN_NURBS_ORDER_NAME[6];

// A callback that maps a position in Cartesian coordinates
using VN_NurbsPointFunc = void (*)(double x, double y, double z, double *newX, double *newY, double *newZ);

// ---- Records

__VN_NurbsCrv *VN_nurbsCrvAllocate();
__VN_NurbsCrv *VN_nurbsCrvCopy(const __VN_NurbsCrv *curve);

// Copies into an empty record; nothing in `to` is freed
void VN_nurbsCrvInit(__VN_NurbsCrv *to, const __VN_NurbsCrv *from);
void VN_nurbsCrvDispose(__VN_NurbsCrv **curve);
void vn_nurbsCrvRelease(__VN_NurbsCrv *curve); // frees what a face's record owns and zeroes the record
VN_NurbsSrf *VN_nurbsSrfAllocate();
VN_NurbsSrf *VN_nurbsSrfCopy(const VN_NurbsSrf *srf); // copies trims and projected curves, but no caches
void VN_nurbsSrfDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfDisposeLines(VN_NurbsSrf *srf); // drops display lines and bezier patches

int VN_nurbsSrfAddTrim(VN_NurbsSrf *srf, const VN_NurbsCompCrv *trim); // adds a copy; 0: no memory

// Copies the trims of `from`. Dispose of the former trims of `to` before
void VN_nurbsSrfTrmCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from);
void VN_nurbsSrfProjCpy(VN_NurbsSrf *to, const VN_NurbsSrf *from);

// Disposes of the trims and the display lines, but not of the bezier patches nor the surface
void VN_nurbsSrfTrmDispose(VN_NurbsSrf **srf);
void VN_nurbsSrfProjDispose(VN_NurbsSrf **srf);   // disposes of the projected curves, not of the surface
VN_NurbsPoint *VN_nurbsPointsAllocate(int count); // weights are 1; null for 0
double *vn_knotsAllocate(int count);              // zeroed; null for 0
void VN_nurbsCrvDump(FILE *file, const __VN_NurbsCrv *curve);
void VN_nurbsSrfDump(FILE *file, const VN_NurbsSrf *srf);

// ---- Knots

// Returns true if the direction can be evaluated: its counts fit each other, its knots are finite and never descend,
// and its range isn't empty. For data that come from files or clients
bool vn_nurbsDirValid(const VN_NurbsDir *dir);

// Builds the knots that `uniformity` asks for; does nothing with fewer points than the order. Where knots are to be
// kept, but are damaged or don't fit the number of points, new ones are made
void VN_knotsCrvReparametrization(__VN_NurbsCrv *curve);
void VN_knotsSrfReparametrization(VN_NurbsSrf *srf);                     // the same for both directions
void VN_shiftDirKnotsClosed(VN_NurbsDir *dir, int spans);                // rotates the knot distances
void VN_nurbsTransferDirKnots(const VN_NurbsDir *from, VN_NurbsDir *to); // knots and range; counts must match

// Gives the distances between consecutive control points: noPoints - 1 + closed entries. Each is at least 0.01, or a
// tenth of the longest one if that is less. The last one of a closed curve leads back to the first point and doesn't
// count in *total
void vn_nurbsCrvFillDistancePoints(const __VN_NurbsCrv *curve, double *distances, double *total, int closed);

// From `distances`, gives the length up to the start of each span: noPoints - order + 2 entries
void vn_nurbsCrvFillSegmentPoints(const __VN_NurbsCrv *curve, const double *distances, double *segments);

// Returns the span that contains u; the end of the range belongs to the last span. open: pass `not closed`; 0 searches
// all knots
int vn_nurbsInterv(const VN_NurbsDir *dir, double u, int open);
void vn_nurbsClampFactor(double *u, VN_NurbsDir *dir); // clamps *u to the range

// If *u is nearly at the knot that starts the span, moves it there, and limits *times so that after that many
// insertions no more than order - 1 knots are equal
void VN_nurbsKnotsCorrectMultAndValue(const VN_NurbsDir *dir, double *u, int span, int *times);

// Gives the parameters at which to sample: `steps` in each span, and four times as many in very long ones. The array is
// new. Without knots nothing is written
void VN_SampleKnotVector(const VN_NurbsDir *dir, int steps, double **params, int *count);

// Returns the total number of samples, and in a new array the number in each span
int VN_samplesPerKnot(const VN_NurbsDir *dir, int steps, double **counts, int *spans);

// For a span cut at u: returns a new matrix, order x order, that says how to mix the span's control points to get those
// of the piece before u (mode 0) or after it. *first is the first of these control points. Null: the direction can't be
// evaluated
VN_GenMatrixDbl *VN_nurbsMatrixBasisFunction(VN_NurbsDir *dir, double u, int *first, int mode);

// From such a matrix and its mode, returns a new array with the weight of each control point in the curve's point at u
double *VN_nurbsCrvBasisFunctions(VN_GenMatrixDbl *matrix, int mode);

// ---- Values. Beyond its range a curve continues the polynomial of its last span

// Returns the point, or a derivative: 1 the first, 2 the second
VN_Dvector VN_nurbsCrvValue(const __VN_NurbsCrv *curve, double u, int derivative = 0);
VN_NurbsPoint VN_nurbsCrvValue4D(const __VN_NurbsCrv *curve, double u);            // x, y, z multiplied by w
VN_Dvector VN_nurbsSrfValue(const VN_NurbsSrf *srf, double u, double v);
VN_NurbsPoint VN_nurbsSrfValue4D(const VN_NurbsSrf *srf, double u, double v);

// Returns the point. *normal is the unit vector of dS/du x dS/dv; at a pole it is taken from the surface nearby. To
// evaluate many points with the same v, pass the results of VN_nurbsSrfExtractCurve(srf, v, VN_NURBS_V) and (srf, v,
// VN_NURBS_V, 1), else two null pointers
VN_Dvector VN_nurbsSrfValueAndNormal(const VN_NurbsSrf *srf, double u, double v, VN_Dvector *normal,
                                     const __VN_NurbsCrv *row, const __VN_NurbsCrv *rowDerivative);

// Returns a new curve across one direction: VN_NURBS_U gives the curve at u = t, which runs along V. derivative 1:
// instead of the points, the curve has the homogeneous derivative across itself
__VN_NurbsCrv *VN_nurbsSrfExtractCurve(const VN_NurbsSrf *srf, double t, int direction, int derivative = 0);

// The same, but only for the span around (u, v)
__VN_NurbsCrv *VN_nurbsSrfExtractCurveSeg(const VN_NurbsSrf *srf, double u, double v, int direction,
                                          int derivative = 0);

// Gives the points at start, start + step and so on up to end, in a new array. mode must be 0
void VN_nurbsCrvSamples(const __VN_NurbsCrv *curve, int mode, double step, int *count, VN_DblPnt **points);
int vn_binom(int n, int k);

// ---- Moving control points. Positions are Cartesian. Knots don't change, and display lines are marked as out of date

void VN_nurbsCrvMovePoint(__VN_NurbsCrv *curve, int index, double x, double y, double z); // keeps the weight

// Also collapses capped ends again
void VN_nurbsSrfMovePoint(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);
void VN_nurbsSrfMovePointNoCap(VN_NurbsSrf *srf, int index, double x, double y, double z, double w);

// Transform the points that have any flag of `mask`; 0: all points
void VN_nurbsCrvApplyMatrix(__VN_NurbsCrv *curve, const float matrix[4][4], int mask = 0);
void VN_nurbsSrfApplyMatrix(VN_NurbsSrf *srf, const float matrix[4][4], int mask = 0);

// `in` and `out` may be the same array. Flags don't change
void VN_nrbPtsMultiplyMatrix(const VN_NurbsPoint *in, const float matrix[4][4], VN_NurbsPoint *out,
                             int count);

// `from` and `to` may be the same record
void VN_nurbsCrvApplyFunc2Points(__VN_NurbsCrv *from, __VN_NurbsCrv *to, VN_NurbsPointFunc func, int mask);
void VN_nurbsSrfApplyFunc2Points(VN_NurbsSrf *from, VN_NurbsSrf *to, VN_NurbsPointFunc func, int mask);

// Copies the points between records with the same counts
void VN_nurbsCrvTransferPoints(const __VN_NurbsCrv *from, __VN_NurbsCrv *to);
void VN_nurbsCrvTransferPointsKnots(const __VN_NurbsCrv *from, __VN_NurbsCrv *to);
void VN_nurbsSrfTransferPoints(const VN_NurbsSrf *from, VN_NurbsSrf *to);
void VN_nurbsSrfTransferPointsKnots(const VN_NurbsSrf *from, VN_NurbsSrf *to);

// ---- Other descriptions of the same shape. If VN_gblIndex (point_numbers.h) is set, these functions write the new
// numbers of the points into it

void VN_nurbsCrvInverse(__VN_NurbsCrv *curve);               // also reverses its path keys
void VN_nurbsSrfInverse(VN_NurbsSrf *srf, int inU, int inV); // also moves its trims
int VN_nurbsSrfSwapUV(VN_NurbsSrf *srf);                     // 0: the surface has no points

// Inserts a knot `times` times; 0: nothing was inserted. correct: a VN_EqualKnots
enum VN_EqualKnots : int32_t {
    VN_ANY_EQUAL_KNOTS,
    VN_LIMIT_EQUAL_KNOTS // to order - 1
};
int VN_nurbsCrvKnotInsert(__VN_NurbsCrv *curve, double u, int times, int correct);

// direction: a VN_NurbsDirection. Always limits the number of equal knots
int VN_nurbsSrfKnotInsert(VN_NurbsSrf *srf, double u, int times, int direction);

// Gives two new curves; the source doesn't change. A closed curve is opened at u and gives only the first, and so does
// an open curve that is cut at its end
void VN_nurbsCrvSplit(const __VN_NurbsCrv *curve, double u, __VN_NurbsCrv **first, __VN_NurbsCrv **second);
// direction: VN_NURBS_U cuts at u = t
void VN_nurbsSrfSplit(const VN_NurbsSrf *srf, double t, int direction, VN_NurbsSrf **first,
                      VN_NurbsSrf **second);

// ---- Editing points, rows and ends

// Inserts a control point at `index`, which is clamped. The other points don't move, so the shape changes. If knots are
// kept, the new one is at u
void VN_nurbsCrvAddPoint(__VN_NurbsCrv *curve, int index, double u, double x, double y, double z, double w);

// Finds where to insert a control point. hit: a VN_NurbsHit. Gives both the index and u; 0: no point can be inserted
// there
enum VN_NurbsHit : int32_t {
    VN_HIT_BY_SAMPLE,   // *index is the number of a picked sample
    VN_HIT_BY_PARAMETER // *u is given
};
int VN_nurbsCrvIndexHit(__VN_NurbsCrv *curve, int *index, double *u, int hit);
void VN_nurbsCrvDeletePoint(__VN_NurbsCrv *curve, int index);
int VN_crvDeleteTagPoints(__VN_NurbsCrv *curve); // deletes tagged points; 1: there were any

// Deletes the row of a point, which has the same v, or, if `column` is set, its column. 0: refused
int VN_nurbsSrfDeleteRow(VN_NurbsSrf *srf, int point, int column);
void VN_nurbsCapping(VN_NurbsSrf *srf); // collapses all capped ends to one point again

// Moves all points of a border to one place. side: a VN_CappedBorder; average: a VN_CapPoint
void VN_nurbsSrfForceCapping(VN_NurbsSrf *srf, int side, int average);
void VN_nurbsCrvClose(__VN_NurbsCrv *curve, int mode); // toggles; mode: a VN_NurbsClosing
void VN_nurbsSrfClose(VN_NurbsSrf *srf, int mode);     // the same in V

// Gives all curves the highest order among them, the same range and the same knots; their shapes don't change. Does
// nothing if only some are closed
void VN_nurbsCrvMakeCompatible(__VN_NurbsCrv **curves, int count);
void VN_nurbsSrfMakeCompatible(VN_NurbsSrf **surfaces, int count, int direction); // of one VN_NurbsDirection

// ---- Joining the end of a to the start of b; surfaces are joined in U. Returns a new curve or surface, or null if a
// direction is closed, or if the orders or the numbers of rows differ. first, middle and last are the parameter lengths
// of the spans that lead from a to b. VN_gblIndex gets the new numbers of the points of a, VN_gblIndex2 those of b

// Both stay in place, and a smooth bridge joins them
__VN_NurbsCrv *VN_nurbsCrvMerge(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double middle, double last);
VN_NurbsSrf *VN_nurbsSrfMerge(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double middle, double last);

// Both get a common control point between their ends. share 0: at the last point of a, 1: at the first point of b
__VN_NurbsCrv *VN_nurbsCrvBlend(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double first, double share, double last);
VN_NurbsSrf *VN_nurbsSrfBlend(VN_NurbsSrf *a, VN_NurbsSrf *b, double first, double share, double last);

// Both stay in place, and a straight piece joins them
__VN_NurbsCrv *VN_nurbsCrvMergeLinear(__VN_NurbsCrv *a, __VN_NurbsCrv *b, double length);
VN_NurbsSrf *VN_nurbsSrfMergeLinear(VN_NurbsSrf *a, VN_NurbsSrf *b, double length);

// Moves b so that it starts at the end of a
__VN_NurbsCrv *VN_nurbsCrvMergeJoin(__VN_NurbsCrv *a, __VN_NurbsCrv *b);
VN_NurbsSrf *VN_nurbsSrfMergeJoin(VN_NurbsSrf *a, VN_NurbsSrf *b);

// Changes only the knots beyond the end of a and before the start of b, and the control points that belong to them; the
// shapes don't change. If a and b are the same curve, its first noPoints + 1 knots then close it smoothly
void vn_nurbsCrvExtendKnot(__VN_NurbsCrv *a, __VN_NurbsCrv *b, int degree, double first, double middle,
                           double last);
void vn_nurbsSrfExtendKnot(VN_NurbsSrf *a, VN_NurbsSrf *b, int degree, double first, double middle,
                           double last);

// ---- Conversions. All results are new

// Returns the same curve; null: too few keys
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCurve(VN_Spline *spline);
__VN_NurbsCrv *VN_spline2NurbsCrvKeepCP(VN_Spline *spline); // keeps the control points instead of the shape
VN_Spline *VN_nurbsCrv2SplineKeepCP(const __VN_NurbsCrv *curve, VN_SplineType type);

// Returns the same curve, exactly so up to order 4 and without weights; null above order 4
VN_Spline *VN_nurbsCrvConvertToBezier(const __VN_NurbsCrv *curve);
__VN_NurbsCrv *VN_nurbsCrvConvertToLinear(const __VN_NurbsCrv *curve); // with noStep samples in each span
VN_NurbsSrf *VN_nurbsSrfConvertToLinear(const VN_NurbsSrf *srf);       // uNoStep and vNoStep samples per span

// Returns a polyline through the display samples, for trimming. Its knots are the parameters of the samples, and the
// flags of its points mark samples at knots of the curve
__VN_NurbsCrv *VN_nurbsCrvFlatten(__VN_NurbsCrv *curve);

// Makes a reversed copy of the curve the only contour of the face
void VN_nurbsConvertToFace(const __VN_NurbsCrv *curve, VN_Face *face);

int VN_nurbsSrfNoTriangles(VN_NurbsSrf *srf); // the number that VN_nurbs2Triangle makes

// ---- Display

int VN_nurbsSrfNoVlines(const VN_NurbsSrf *srf);  // number of lines of constant u, first in `lines`
int VN_nurbsSrfNoUlines(const VN_NurbsSrf *srf);  // number of lines of constant v, which follow
void VN_nurbSrfUpdateLines(VN_NurbsSrf *srf);     // updates the display lines
void markDirtyCcrvs(VN_NurbsSrf *srf, int point); // marks the spans of lines on which a control point acts
int vn_nurbsCrvNoSamples(const __VN_NurbsCrv *curve); // number of display samples

// ---- Arc length

void VN_nurbsCrvAnimUpdate(__VN_NurbsCrv *curve); // after a change: updates lengths, path keys, bent models
// Makes the table of lengths, with `density` samples per span. notify 1: also reports a change of the curve
void VN_nurbsCurveUpdateLength(__VN_NurbsCrv *curve, int density, int notify = 0);
double VN_nurbsCurveLength(__VN_NurbsCrv *curve); // makes the table of lengths if there is none
double VN_nurbsDistanceToFactor(__VN_NurbsCrv *curve, double distance); // returns a parameter
double VN_nurbsFactorToDistance(__VN_NurbsCrv *curve, double factor);

// Gives the position and the frame at a distance. The caller owns *frames, a table that is rebuilt if *nbFrames doesn't
// match the table of lengths
void VN_nurbsDistanceToValueFrenet(__VN_NurbsCrv *curve, float distance, VN_Vector *position,
                                   VN_Coordsys **frames, int *nbFrames, VN_Coordsys *frame);
