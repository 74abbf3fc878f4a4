#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_SplineType : int32_t;
struct VN_Coordsys;
struct VN_Hvector;
struct VN_IntersectionList;
struct VN_Spline;
struct VN_SplineKey;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;
struct __VN_Textnode;

enum VN_SplineType : int32_t {
    VN_SPLINETYPE_LINEAR,
    VN_SPLINETYPE_BEZIER,
    VN_SPLINETYPE_BSPLINE,
    VN_SPLINETYPE_CARDINAL
};
extern const char *const VN_splName[4]; // "LINEAR", "BEZIER", "BSPLINE", "CARDINAL"
// curve, model type 6; embedded in faces. VN_splineAllocate, VN_splineDispose; an embedded one
// VN_splineInit, its owner frees keys and lengths
struct VN_Spline {
    char *name;      // owned, null in faces
    uint16_t flags;  // = 0x10 changed
    int16_t phantom; // the end keys follow their neighbours (types 2 and 3, open)
    int16_t closed;
    VN_SplineType type;
    int32_t nbKey;         // 16 bits in files
    VN_SplineKey *keys;    // owned, room for a multiple of 16
    float tension;         // 0.5 for cardinal, set by who makes one
    int32_t step;          // = 10; samples per segment, linear 1; 16 bits in files
    float matrix[4][4];    // difference matrix for step times the basis (VN_splineUpdateMatrix)
    int32_t defConstraint; // = 2; for new keys
    int32_t defSegment;    // = 1
    int32_t lengthStep;    // samples per segment of lengths
    float *lengths;        // owned, lengthStep x segments + 1 arc lengths; null = stale
    int32_t path;          // 1 while a path f-curve has keys on it
};

// A plain bezier of n keys has n - 1 segments (n closed)
// The three vectors lie together in this order: shapes and cluster keys copy nine floats
struct VN_SplineKey {
    VN_Vector inHandle;
    VN_Vector position;
    VN_Vector outHandle;
    int16_t constraint; // 0 unset, 1 free, 2 symmetric, 3 like 2, 4 aligned
    int16_t segment;    // of the arriving segment: 2 straight, else curved
    // 0x1 tagged; 0x20 modified, drawn highlighted; 0x0F00 envelope colour, or 0x100, 0x200, 0x400
    // mirrors a tagged key across plane 0, 1, 2 and 0x800 in an odd half cycle; 0x8000 moved
    uint16_t flags;
};
static_assert(offsetof(VN_SplineKey, position) == offsetof(VN_SplineKey, inHandle) + 12);
static_assert(offsetof(VN_SplineKey, outHandle) == offsetof(VN_SplineKey, position) + 12);

// Point numbers with handles: 3k in-handle, 3k + 1 key k, 3k + 2 out-handle.
// spline.h; frame on a curve. Not VN_CoordSys, an int of model_types.h. Arrays belong to who passes
// the pointer: VN_SplFitting.frames, freed by VN_splineTouch
struct VN_Coordsys {
    VN_Vector xAxis; // carried along the curve
    VN_Vector yAxis; // unit tangent
    VN_Vector zAxis; // x cross y
};

// the reader frees texts, array and record
struct VN_IntersectionList {
    int32_t count;
    __VN_Textnode *entries; // each with an owned text of 64 characters
};

VN_Spline *VN_splineAllocate();              // empty, linear, named "spl" and a number
void VN_splineInit(VN_Spline *spline);       // for an embedded record; frees nothing
VN_Spline *VN_splineCopy(VN_Spline *spline); // with a new name
void VN_splineDispose(VN_Spline **spline);
void vn_splineRelease(VN_Spline *spline);      // what it owns; for an embedded record, which stays
VN_SplineKey *VN_splineKeyAllocate(int count); // room for a multiple of 16

// keys and settings; does not free the keys that `to` had
void VN_splineTransfer(VN_Spline *from, VN_Spline *to);
void VN_splineTransferPoints(VN_Spline *from, VN_Spline *to); // positions and handles, same key count

// the new key, valid until the next insertion; index is clamped
VN_SplineKey *VN_splineAddPoint(VN_Spline *spline, int index, const VN_Vector *point);

// handles too; not a phantom key
void VN_splineChangePoint(VN_Spline *spline, int index, const VN_Vector *point);
int VN_splineDeletePoint(VN_Spline *spline, int index); // 0 = no such key
int VN_splineDeleteSelection(VN_Spline *spline);        // 1 = keys went

// ends every edit: phantom keys, caches, models and path keys that use it
void VN_splineTouch(VN_Spline *spline);
void VN_splineSetDummy(VN_Spline *spline); // places the phantom keys
void VN_allDummy(VN_Spline *spline);       // gives a b-spline or cardinal spline its phantom keys
int VN_splineNbSegment(VN_Spline *spline); // plain bezier: keys - 1, or keys when closed

// patches and expanded beziers: 3 points a segment
void VN_splineNbSegmentStep(VN_SplineType type, int count, int closed, int *segments, int *step);
void VN_splineUpdateMatrix(VN_Spline *spline); // after a change of type, tension or step

// untouched for another type
void VN_splineBasisMatrix(VN_SplineType type, float tension, float matrix[4][4]);
void VN_matrixBezier(float matrix[4][4]); // bases of the four types
void vn_matrixBspline(float matrix[4][4]);
void vn_matrixLinear(float matrix[4][4]);
void vn_matrixCardinal(float matrix[4][4], float tension);

// forward differences; formulas write it as a function of steps
void VN_matrixPrecision(float matrix[4][4], int steps);
void VN_matrixDerivativePrecision(float matrix[4][4], int steps);               // of the first derivative
int VN_splineValue(VN_Spline *spline, float u, VN_Vector *point);               // u in segments; 0 = no keys
int VN_splineTangent(VN_Spline *spline, float u, VN_Vector *tangent);           // likewise
int VN_splineAcceleration(VN_Spline *spline, float u, VN_Vector *acceleration); // 0 = no segment
float VN_splineLength(VN_Spline *spline);

// table of lengths; touch 0 only when there is none
void VN_splineUpdateLength(VN_Spline *spline, int steps, int touch);
float VN_splineDistanceToFactor(VN_Spline *spline, float distance); // parameter u
float VN_splineFactorToDistance(VN_Spline *spline, float u);
int vn_splineUpdateFrenet(VN_Spline *spline, VN_Coordsys **frames); // new table; 0 = no segment, untouched

// makes *frames when null; the caller keeps it
void VN_splineDistanceToValueFrenet(VN_Spline *spline, float distance, VN_Vector *point, VN_Coordsys **frames,
                                    VN_Coordsys *frame);

// steps -1 the spline's own; null = no keys
VN_Spline *VN_splineConvertToLinear(VN_Spline *spline, int bySteps, int steps, float tolerance);
VN_Spline *VN_splineConvertToBezier(VN_Spline *spline); // null = too few keys
void VN_splineCleanup(VN_Spline *spline);               // linear: drops keys on a straight line
VN_Spline *VN_bezierExpand(VN_Spline *spline);          // handles become keys
VN_Spline *VN_bezierShrink(VN_Spline *expanded);        // and back

// constraints and straight segments from the handles
void VN_bezierSetMaximumConstraint(VN_Spline *spline);

// index 3k + 1 = key k, beside it its handles
void VN_bezierGetPoint(VN_Spline *spline, int index, VN_Vector *point);
int VN_bezierMovePoint(VN_Spline *spline, int index, const VN_Vector *point); // likewise; 0 = no such key

// 0 append, straight; 1 append; 2 move b by *offset and join; null = one is closed
VN_Spline *VN_bezierMerge(VN_Spline *a, VN_Spline *b, int mode, VN_Vector *offset);
VN_Spline *VN_splineMerge(VN_Spline *a, VN_Spline *b, float blend); // same type

// a, b: new empty splines; key ends the picked segment; a flag at 0 = no such piece
void VN_splineCut(VN_Spline *spline, VN_Spline *a, VN_Spline *b, int *keepA, int *keepB, VN_Hvector pick,
                  int key);
void VN_splineInverse(VN_Spline *spline);                                      // with its path keys
void VN_splineMultiplyDefinition(VN_Spline *spline, const float matrix[4][4]); // transforms, then touches
void VN_splineTransform(VN_Spline *spline, const float matrix[4][4]);          // transforms only
void VN_splineRandomize(VN_Spline *spline, const VN_Vector *amplitude, int passes, int taggedOnly);
int VN_splineIsPath(__VN_Model *model);     // 1 = spline or NURBS curve in use as a path or for a deformation
int VN_splineIsInExtRel(__VN_Model *model); // path of an extrusion

// number of roots; c0 first; changes c0: pass a fresh copy
int VN_solveCubic(float *coefficients, float *roots, float value);

// axis 0 z, 1 y, 2 x; null = none; insert: adds keys, the list is empty
VN_IntersectionList *VN_intersectionPerform(VN_Spline *spline, int axis, float x, float y, float z,
                                            int insert);
void VN_splineDraw(VN_Spline *spline);
void VN_splineDrawModif(VN_Spline *spline); // segments at keys with flag 0x20
void VN_splineDrawStart(VN_Spline *spline); // start marker

// 1 = hit; *hit = key + base
int VN_splineHit(__VN_Grafport *view, VN_Spline *spline, const float matrix[4][4], int base, int *hit);
void vn_splineIndexToValue(VN_SplineType type, int nbKeys, int key, float *value); // parameter at a key
