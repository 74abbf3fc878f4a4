#pragma once

#include <stdint.h>

#include "core/geometry/spline_types.h"
#include "core/system/vector.h"

struct __VN_Textnode;
struct VN_Hvector;
struct VN_SplineKey;
struct VN_Vector;

// A cubic curve: model type 6, contour of a face, path of whatever moves along it. Its segments run, by type,
//
//     linear      from key i to key i + 1
//     bezier      the same, bent by the first one's out-handle and the second one's in-handle
//     b-spline    near keys i + 1 and i + 2, drawn by keys i to i + 3
//     cardinal    from key i + 1 to key i + 2, drawn by keys i to i + 3
//
// A closed curve returns from its last key to the first. An open b-spline or cardinal curve needs a key beyond
// each end: with `phantom` these two are placed by VN_splineTouch, and nobody edits them. The parameter u counts
// segments, from 0 to VN_splineNbSegment.
//
// VN_splineAllocate makes one. Fill it with VN_splineAddPoint, or give it a whole array of keys and end with
// VN_splineUpdateMatrix and VN_splineTouch.
extern const char *const VN_splName[4];           // "LINEAR", "BEZIER", "BSPLINE", "CARDINAL"
VN_SplineType vn_splineGetType(const char *text); // of such a name; cardinal for any other text

// How the two handles of a bezier key go together
enum VN_HandleConstraint : int16_t {
    VN_HANDLES_UNSET,
    VN_HANDLES_FREE,
    VN_HANDLES_SYMMETRIC,
    VN_HANDLES_MIRRORED, // symmetric too; of keys that were inserted
    VN_HANDLES_ALIGNED   // opposite, each with a length of its own
};

// The segment that arrives at a bezier key
enum VN_SegmentShape : int16_t { VN_SEGMENT_CURVED = 1, VN_SEGMENT_STRAIGHT };

enum VN_SplineFlag : uint16_t { VN_SPLINE_CHANGED = 0x10 };

struct VN_Spline {
    char *name;      // owned, null in faces
    uint16_t flags;  // = VN_SPLINE_CHANGED
    int16_t phantom; // the end keys follow their neighbours
    int16_t closed;
    VN_SplineType type;
    int32_t nbKey;         // 16 bits in files
    VN_SplineKey *keys;    // owned, room for a multiple of 16
    float tension;         // 0.5 for cardinal, set by who makes one
    int32_t step;          // = 10; samples a segment for display, linear 1; 16 bits in files
    float matrix[4][4];    // of step, type and tension: VN_splineUpdateMatrix
    int32_t defConstraint; // = VN_HANDLES_SYMMETRIC; for new keys
    int32_t defSegment;    // = VN_SEGMENT_CURVED
    int32_t lengthStep;    // samples a segment of lengths
    float *lengths;        // owned arc lengths, lengthStep x segments + 1; null: to be made again
    int32_t path;          // 1 while a path f-curve has keys on it
};

// The three vectors lie together in this order: shapes and cluster keys copy nine floats. Point numbers with
// handles: 3k in-handle, 3k + 1 key k, 3k + 2 out-handle.
struct VN_SplineKey {
    VN_Vector inHandle; // handles shape only bezier curves
    VN_Vector position;
    VN_Vector outHandle;
    int16_t constraint; // VN_HandleConstraint
    int16_t segment;    // VN_SegmentShape
    uint16_t flags;     // VN_PointFlag
};
static_assert(offsetof(VN_SplineKey, position) == offsetof(VN_SplineKey, inHandle) + 12);
static_assert(offsetof(VN_SplineKey, outHandle) == offsetof(VN_SplineKey, position) + 12);

// A frame that moves along a curve; three unit axes. (VN_CoordSys, an int of model_types.h, is another thing.)
struct VN_Coordsys {
    VN_Vector xAxis; // carried along, turning no more than the curve does
    VN_Vector yAxis; // the curve's direction
    VN_Vector zAxis; // x cross y
};

// the reader frees texts, array and record
struct VN_IntersectionList {
    int32_t count;
    __VN_Textnode *entries; // each with an owned text of 64 characters
};

// ---- The record

VN_Spline *VN_splineAllocate();              // empty, linear, named "spl" and a number
void VN_splineInit(VN_Spline *spline);       // for an embedded record; frees nothing
VN_Spline *VN_splineCopy(VN_Spline *spline); // with a name of its own; null without memory
void VN_splineDispose(VN_Spline **spline);
void vn_splineRelease(VN_Spline *spline);      // what it owns; for an embedded record, which stays
VN_SplineKey *VN_splineKeyAllocate(int count); // zeroed, room for a multiple of 16; null for 0

// keys and settings; does not free the keys that `to` had
void VN_splineTransfer(VN_Spline *from, VN_Spline *to);
void VN_splineTransferPoints(VN_Spline *from, VN_Spline *to); // positions and handles, same key count

// ---- Keys. Where VN_gblIndex is set, these write the keys' new numbers into it

// the new key, valid until the next insertion; index is clamped; null without memory
VN_SplineKey *VN_splineAddPoint(VN_Spline *spline, int index, const VN_Vector *point);

// handles too; a phantom key stays
void VN_splineChangePoint(VN_Spline *spline, int index, const VN_Vector *point);
int VN_splineDeletePoint(VN_Spline *spline, int index); // 0 = no such key
int VN_splineDeleteSelection(VN_Spline *spline);        // tagged keys; 1 = some went

// Ends every edit: places the phantom keys, drops the tables of lengths and frames, marks the models that show
// the curve, and brings path keys up to date. It walks the scene: once for many keys, not once a key.
void VN_splineTouch(VN_Spline *spline);
void VN_splineSetDummy(VN_Spline *spline); // only places the phantom keys
void VN_allDummy(VN_Spline *spline); // gives a b-spline or cardinal curve its phantom keys, and three in all

// the key in front of a, as a, b, c run on
void splineSetEnds(VN_Vector *end, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// ---- Segments, bases, differences

int VN_splineNbSegment(VN_Spline *spline);

// Segments of rows of patches and expanded beziers, where a handle is a point of its own: a bezier segment takes
// three. step: from one segment's first point to the next one's
void VN_splineNbSegmentStep(VN_SplineType type, int count, int closed, int *segments, int *step);

// the four control points of a segment that exists
void vn_splineSegmentPoints(const VN_Spline *spline, int segment, VN_Vector points[4]);

// A segment's point at t is (t^3 t^2 t 1) x basis x its control points.
void VN_splineBasisMatrix(VN_SplineType type, float tension,
                          float matrix[4][4]); // untouched for another type
void VN_matrixBezier(float matrix[4][4]);
void vn_matrixBspline(float matrix[4][4]);
void vn_matrixLinear(float matrix[4][4]);
void vn_matrixCardinal(float matrix[4][4], float tension);

// Differences for a walk in equal steps (cubic.h): this x basis x control points. steps >= 1
void VN_matrixPrecision(float matrix[4][4], int steps);
void VN_matrixDerivativePrecision(float matrix[4][4], int steps); // of the first derivative
void VN_splineUpdateMatrix(VN_Spline *spline);                    // after a change of type, tension or step

// ---- Evaluation. Beyond its ends an open curve stays at its ends, a closed one goes round

int VN_splineValue(VN_Spline *spline, float u, VN_Vector *point);               // 0 = no keys, point 0 0 0
int VN_splineTangent(VN_Spline *spline, float u, VN_Vector *tangent);           // 0 = no keys
int VN_splineAcceleration(VN_Spline *spline, float u, VN_Vector *acceleration); // 0 = no segment

// The first question makes a table of lengths, 100 samples a segment.
float VN_splineLength(VN_Spline *spline);
float VN_splineDistanceToFactor(VN_Spline *spline, float distance); // parameter u
float VN_splineFactorToDistance(VN_Spline *spline, float u);

// another number of samples; touch 0 only when there is no table
void VN_splineUpdateLength(VN_Spline *spline, int steps, int touch);

// *frames: one for each entry of lengths. The caller keeps it with the curve and frees it; null: made here. An edit
// of the curve makes it stale: VN_splineTouch drops those of the scene's deformations.
int vn_splineUpdateFrenet(VN_Spline *spline, VN_Coordsys **frames); // new table; 0 = no segment, untouched
int vn_splineFactorToFrenet(VN_Spline *spline, float u, VN_Coordsys **frames, VN_Coordsys *frame);

// point and frame at a distance; an open curve runs on straight beyond its ends
void VN_splineDistanceToValueFrenet(VN_Spline *spline, float distance, VN_Vector *point, VN_Coordsys **frames,
                                    VN_Coordsys *frame);

// ---- New curves from old

// bySteps 1: `steps` a segment, -1 the curve's own; else as few keys as stay within `tolerance`. Null = no keys
VN_Spline *VN_splineConvertToLinear(VN_Spline *spline, int bySteps, int steps, float tolerance);
VN_Spline *VN_splineConvertToBezier(VN_Spline *spline); // the same curve; null = too few keys
void VN_splineCleanup(VN_Spline *spline);               // linear: drops keys on a straight line
VN_Spline *VN_bezierExpand(VN_Spline *spline);          // handles become keys; null = no keys
VN_Spline *VN_bezierShrink(VN_Spline *expanded);        // and back

// 0 append, straight; 1 append; 2 move b by *offset and join; null = one is closed
VN_Spline *VN_bezierMerge(VN_Spline *a, VN_Spline *b, int mode, VN_Vector *offset);
VN_Spline *VN_splineMerge(VN_Spline *a, VN_Spline *b, float blend); // same type

// a, b: new empty splines; key ends the picked segment; a flag at 0 = no such piece
void VN_splineCut(VN_Spline *spline, VN_Spline *a, VN_Spline *b, int *keepA, int *keepB, VN_Hvector pick,
                  int key);

// ---- Edits of a whole curve

void VN_splineInverse(VN_Spline *spline); // with its path keys
void vn_splineToggleClosed(
    VN_Spline *spline); // keys beyond the ends come when it opens, and go when it closes
void VN_splineMultiplyDefinition(VN_Spline *spline, const float matrix[4][4]); // transforms, then touches
void VN_splineTransform(VN_Spline *spline, const float matrix[4][4]);          // transforms only
void VN_splineRandomize(VN_Spline *spline, const VN_Vector *amplitude, int passes, int taggedOnly);

// constraints and straight segments from the handles
void VN_bezierSetMaximumConstraint(VN_Spline *spline);

// index 3k + 1 = key k, beside it its handles
void VN_bezierGetPoint(VN_Spline *spline, int index, VN_Vector *point);
int VN_bezierMovePoint(VN_Spline *spline, int index, const VN_Vector *point); // 0 = no such key

// ---- Crossings

// number of roots; c0 first; changes c0: pass a fresh copy
int VN_solveCubic(float *coefficients, float *roots, float value);

// axis 0 z, 1 y, 2 x; null = none; insert: adds keys, the list is empty
VN_IntersectionList *VN_intersectionPerform(VN_Spline *spline, int axis, float x, float y, float z,
                                            int insert);

void vn_splineIndexToValue(VN_SplineType type, int nbKeys, int key, float *value); // parameter at a key
