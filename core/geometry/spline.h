#pragma once

#include <stdint.h>

#include "core/geometry/spline_types.h"
#include "core/system/vector.h"

struct __VN_Textnode;
struct VN_Hvector;
struct VN_SplineKey;
struct VN_Vector;

// A cubic curve: a model of type 6, a contour of a face, or a path. Its segments run, by type,
//
//     linear      from key i to key i + 1
//     bezier      the same, bent by the out-handle of key i and the in-handle of key i + 1
//     b-spline    near keys i + 1 and i + 2, controlled by keys i to i + 3
//     cardinal    from key i + 1 to key i + 2, controlled by keys i to i + 3
//
// A closed curve returns from its last key to the first. An open b-spline or cardinal curve needs a key beyond each
// end. If `phantom` is set, VN_splineTouch places these two keys, and they can't be edited. The parameter u counts
// segments, from 0 to VN_splineNbSegment.
//
// To make a spline, call VN_splineAllocate and add keys with VN_splineAddPoint. Or set a whole array of keys, and then
// call VN_splineUpdateMatrix and VN_splineTouch.
extern const char *const VN_splName[4];           // "LINEAR", "BEZIER", "BSPLINE", "CARDINAL"
VN_SplineType vn_splineGetType(const char *text); // the type with this name; cardinal for any other text

// The constraint between the two handles of a bezier key
enum VN_HandleConstraint : int16_t {
    VN_HANDLES_UNSET,
    VN_HANDLES_FREE,
    VN_HANDLES_SYMMETRIC,
    VN_HANDLES_MIRRORED, // also symmetric; for keys that were inserted into a curve
    VN_HANDLES_ALIGNED   // opposite directions, but independent lengths
};

// The shape of the segment that ends at a bezier key
enum VN_SegmentShape : int16_t { VN_SEGMENT_CURVED = 1, VN_SEGMENT_STRAIGHT };

enum VN_SplineFlag : uint16_t { VN_SPLINE_CHANGED = 0x10 };

struct VN_Spline {
    char *name;      // owned; null in faces
    uint16_t flags;  // = VN_SPLINE_CHANGED
    int16_t phantom; // 1: the end keys are placed automatically
    int16_t closed;
    VN_SplineType type;
    int32_t nbKey;         // 16 bits in files
    VN_SplineKey *keys;    // owned, room for a multiple of 16
    float tension;         // 0.5 for cardinal curves; the code that makes a curve sets it
    int32_t step;          // = 10; display samples in each segment, 1 if linear; 16 bits in files
    float matrix[4][4];    // computed by VN_splineUpdateMatrix from step, type and tension
    int32_t defConstraint; // = VN_HANDLES_SYMMETRIC; the constraint of new keys
    int32_t defSegment;    // = VN_SEGMENT_CURVED; the shape of new segments
    int32_t lengthStep;    // samples in each segment of `lengths`
    float *lengths;        // owned; arc lengths, lengthStep x segments + 1 entries. Null: not computed
    int32_t path;          // 1: a path f-curve has keys on this curve
};

// The three vectors must stay together in this order, since shapes and cluster keys copy nine floats. In point numbers
// with handles, 3k is the in-handle of key k, 3k + 1 the key and 3k + 2 its out-handle.
struct VN_SplineKey {
    VN_Vector inHandle; // handles have an effect only on bezier curves
    VN_Vector position;
    VN_Vector outHandle;
    int16_t constraint; // VN_HandleConstraint
    int16_t segment;    // VN_SegmentShape
    uint16_t flags;     // VN_PointFlag
};
static_assert(offsetof(VN_SplineKey, position) == offsetof(VN_SplineKey, inHandle) + 12);
static_assert(offsetof(VN_SplineKey, outHandle) == offsetof(VN_SplineKey, position) + 12);

// A frame that moves along a curve; the three axes are unit vectors. (VN_CoordSys in model_types.h is something else,
// an int.)
struct VN_Coordsys {
    VN_Vector xAxis; // turns no more than the curve does
    VN_Vector yAxis; // the direction of the curve
    VN_Vector zAxis; // x cross y
};

// The reader frees the texts, the array and the record
struct VN_IntersectionList {
    int32_t count;
    __VN_Textnode *entries; // each has an owned text with room for at least 64 characters
};

// ---- The record

VN_Spline *VN_splineAllocate();              // an empty linear spline, named "spl" and a number
void VN_splineInit(VN_Spline *spline);       // initialises an embedded record, without freeing anything
VN_Spline *VN_splineCopy(VN_Spline *spline); // the copy gets a new name; null without memory
void VN_splineDispose(VN_Spline **spline);
void vn_splineRelease(VN_Spline *spline);      // frees what the spline owns; for an embedded record
VN_SplineKey *VN_splineKeyAllocate(int count); // zeroed, room for a multiple of 16; null for 0

// Copies keys and settings; doesn't free the former keys of `to`
void VN_splineTransfer(VN_Spline *from, VN_Spline *to);
void VN_splineTransferPoints(VN_Spline *from, VN_Spline *to); // positions and handles; key counts must match

// ---- Keys. If VN_gblIndex is set, these functions write the keys' new numbers into it

// Returns the new key, which is valid until the next insertion, or null without memory. `index` is clamped
VN_SplineKey *VN_splineAddPoint(VN_Spline *spline, int index, const VN_Vector *point);

// Moves a key with its handles; a phantom key doesn't move
void VN_splineChangePoint(VN_Spline *spline, int index, const VN_Vector *point);
int VN_splineDeletePoint(VN_Spline *spline, int index); // 0: no such key
int VN_splineDeleteSelection(VN_Spline *spline);        // deletes tagged keys; 1: there were any

// Call this at the end of every edit. It places the phantom keys, drops the tables of lengths and frames, marks the
// models that show the curve, and updates path keys. Since it searches the scene, call it once for many keys, not for
// each key.
void VN_splineTouch(VN_Spline *spline);
void VN_splineSetDummy(VN_Spline *spline); // only places the phantom keys
void VN_allDummy(VN_Spline *spline); // gives a b-spline or cardinal curve phantom keys, and at least 3 keys

// Places the key before `a` by continuing the curve through a, b and c
void splineSetEnds(VN_Vector *end, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// ---- Segments, bases, differences

int VN_splineNbSegment(VN_Spline *spline);

// Gives the number of segments in rows of patches and in expanded beziers, where a handle is a point of its own: each
// bezier segment takes three points. step: the distance from the first point of a segment to that of the next one
void VN_splineNbSegmentStep(VN_SplineType type, int count, int closed, int *segments, int *step);

// Gives the four control points of a segment, which must exist
void vn_splineSegmentPoints(const VN_Spline *spline, int segment, VN_Vector points[4]);

// The point of a segment at t is (t^3 t^2 t 1) x basis x control points. The matrix isn't written for an unknown type
void VN_splineBasisMatrix(VN_SplineType type, float tension, float matrix[4][4]);
void VN_matrixBezier(float matrix[4][4]);
void vn_matrixBspline(float matrix[4][4]);
void vn_matrixLinear(float matrix[4][4]);
void vn_matrixCardinal(float matrix[4][4], float tension);

// Gives the matrix for forward differences (cubic.h): multiply it by the basis and the control points. steps >= 1
void VN_matrixPrecision(float matrix[4][4], int steps);
void VN_matrixDerivativePrecision(float matrix[4][4], int steps); // the same for the first derivative
void VN_splineUpdateMatrix(VN_Spline *spline);                    // after a change of type, tension or step

// ---- Evaluation. u is clamped to the range of an open curve; a closed one wraps

int VN_splineValue(VN_Spline *spline, float u, VN_Vector *point);     // 0: no keys; the point is 0 0 0
int VN_splineTangent(VN_Spline *spline, float u, VN_Vector *tangent); // 0: no keys
int VN_splineAcceleration(VN_Spline *spline, float u, VN_Vector *acceleration); // 0: no segment

// The first call makes a table of lengths, with 100 samples in each segment.
float VN_splineLength(VN_Spline *spline);
float VN_splineDistanceToFactor(VN_Spline *spline, float distance); // returns the parameter u
float VN_splineFactorToDistance(VN_Spline *spline, float u);

// Makes the table of lengths with `steps` samples in each segment. touch 1: also calls VN_splineTouch; pass 0 only if
// there is no table yet
void VN_splineUpdateLength(VN_Spline *spline, int steps, int touch = 1);

// The table *frames has a frame for each entry of `lengths`. The caller keeps it with the curve and frees it; if it is
// null, it is made here. An edit of the curve makes it invalid: VN_splineTouch drops the tables of the scene's
// deformations.
int vn_splineUpdateFrenet(VN_Spline *spline, VN_Coordsys **frames); // makes a new table; 0: no segment
int vn_splineFactorToFrenet(VN_Spline *spline, float u, VN_Coordsys **frames, VN_Coordsys *frame);

// Gives the point and the frame at a distance; beyond its ends an open curve continues straight
void VN_splineDistanceToValueFrenet(VN_Spline *spline, float distance, VN_Vector *point, VN_Coordsys **frames,
                                    VN_Coordsys *frame);

// ---- New curves from old

// Returns a linear curve: with VN_LINEAR_BY_STEPS, with `steps` samples in each segment (-1: the curve's own step),
// else with as few keys as keep within `tolerance`. Null: there are no keys
enum VN_LinearKeys : int32_t { VN_LINEAR_BY_TOLERANCE, VN_LINEAR_BY_STEPS };
VN_Spline *VN_splineConvertToLinear(VN_Spline *spline, int bySteps, int steps, float tolerance = 0);
VN_Spline *VN_splineConvertToBezier(VN_Spline *spline); // returns the same curve; null: too few keys
void VN_splineCleanup(VN_Spline *spline);               // drops keys of a linear curve that lie on a line
VN_Spline *VN_bezierExpand(VN_Spline *spline);          // turns handles into keys; null: there are no keys
VN_Spline *VN_bezierShrink(VN_Spline *expanded);        // turns them back into handles

// Appends b to a. Null: a curve is closed or has no keys. mode: a VN_BezierMerge; offset: by how much
// VN_MERGE_END_KEYS moved b
enum VN_BezierMerge : int32_t {
    VN_MERGE_STRAIGHT, // with a straight segment in between
    VN_MERGE_CURVED,   // with a curved one
    VN_MERGE_END_KEYS  // moves b to the end of a, and makes one key of both ends
};
VN_Spline *VN_bezierMerge(VN_Spline *a, VN_Spline *b, int mode, VN_Vector *offset);
VN_Spline *VN_splineMerge(VN_Spline *a, VN_Spline *b, float blend); // both must have the same type

// Cuts an open curve at the end of the picked segment that is nearer to `pick`; `key` is the key at which this segment
// ends. a and b are new, empty splines. If nothing can be cut, *keepA and *keepB become 0
void VN_splineCut(VN_Spline *spline, VN_Spline *a, VN_Spline *b, int *keepA, int *keepB, VN_Hvector pick,
                  int key);

// ---- Edits of a whole curve

void VN_splineInverse(VN_Spline *spline); // also reverses its path keys
// An opened curve gets keys beyond its ends; a closed one loses them
void vn_splineToggleClosed(VN_Spline *spline);
// Transforms the curve, and calls VN_splineTouch
void VN_splineMultiplyDefinition(VN_Spline *spline, const float matrix[4][4]);
void VN_splineTransform(VN_Spline *spline, const float matrix[4][4]); // only transforms
void VN_splineRandomize(VN_Spline *spline, const VN_Vector *amplitude, int passes, int taggedOnly);

// Sets the constraints and the shapes of segments to what the handles show
void VN_bezierSetMaximumConstraint(VN_Spline *spline);

// Point numbers with handles: 3k + 1 is key k, and its handles are beside it
void VN_bezierGetPoint(VN_Spline *spline, int index, VN_Vector *point);
int VN_bezierMovePoint(VN_Spline *spline, int index, const VN_Vector *point); // 0: no such key

// ---- Crossings

// Solves for `value` and returns the number of roots. coefficients[0] is the constant term; it is changed, so pass a
// copy
int VN_solveCubic(float *coefficients, float *roots, float value);

// Finds where the curve crosses a plane. Null: nowhere. axis: a VN_CrossedAxis, which is at a right angle to the
// plane; of x, y and z, only its coordinate is read. With `insert` it adds keys there, and the list is empty
enum VN_CrossedAxis : int32_t { VN_CROSS_Z, VN_CROSS_Y, VN_CROSS_X };
VN_IntersectionList *VN_intersectionPerform(VN_Spline *spline, int axis, float x, float y, float z,
                                            int insert);

void vn_splineIndexToValue(VN_SplineType type, int nbKeys, int key, float *value); // parameter at a key
