#pragma once

#include <stddef.h>
#include <stdint.h>

#include "core/system/matrix.h"
#include "core/system/matrix3.h"

// Value types: plain records, copied freely. Binary files hold their fields in this order, each big-endian
// (byteorder.h). Sums, dot and cross products for sources that calculate: vector_operators.h

// Position, direction, scaling factors or three angles about X, Y and Z in radians
struct VN_Vector {
    float x, y, z;
};
struct VN_Hvector {
    float x, y, z, w;
};
struct VN_Dvector {
    double x, y, z;
};
using VN_DblPnt = VN_Dvector; // used for points
struct VN_RGB {
    float red, green, blue;
};
struct VN_RGBA {
    float red, green, blue, alpha; // 0..1
};
struct VN_Fcoor2D {
    float x, y;
};
using VN_Coord = VN_Fcoor2D;

// Inclusive pixels; the order is that of the viewport call. Not in files. Pictures may pass 32767
struct VN_Irect {
    int32_t xmin, xmax, ymin, ymax;
};

// Window pixels: another order than VN_Irect
struct VN_Rect {
    int16_t x0, y0, x1, y1;
};

// Direction and normal need no unit length
struct VN_Line {
    VN_Vector point, direction;
};
struct VN_Plane {
    VN_Vector point, normal;
};

// ax + by + cz + d = 0
struct VN_PlaneCoef {
    double a, b, c, d;
};

// Files, and callers that pass a record as an array of numbers, rely on the order and on nothing between.
static_assert(offsetof(VN_Vector, y) == 4 && offsetof(VN_Vector, z) == 8 && sizeof(VN_Vector) == 12);
static_assert(offsetof(VN_Hvector, y) == 4 && offsetof(VN_Hvector, z) == 8);
static_assert(offsetof(VN_Hvector, w) == 12 && sizeof(VN_Hvector) == 16);
static_assert(offsetof(VN_Dvector, y) == 8 && offsetof(VN_Dvector, z) == 16 && sizeof(VN_Dvector) == 24);
static_assert(offsetof(VN_RGB, green) == 4 && offsetof(VN_RGB, blue) == 8 && sizeof(VN_RGB) == 12);
static_assert(offsetof(VN_RGBA, green) == 4 && offsetof(VN_RGBA, blue) == 8);
static_assert(offsetof(VN_RGBA, alpha) == 12 && sizeof(VN_RGBA) == 16);
static_assert(offsetof(VN_Fcoor2D, y) == 4 && sizeof(VN_Fcoor2D) == 8);
static_assert(offsetof(VN_Irect, xmax) == 4 && offsetof(VN_Irect, ymin) == 8);
static_assert(offsetof(VN_Irect, ymax) == 12 && sizeof(VN_Irect) == 16);
static_assert(offsetof(VN_Rect, y0) == 2 && offsetof(VN_Rect, x1) == 4 && offsetof(VN_Rect, y1) == 6);
static_assert(offsetof(VN_Line, direction) == 12 && sizeof(VN_Line) == 24);
static_assert(offsetof(VN_Plane, normal) == 12 && sizeof(VN_Plane) == 24);

extern const VN_Vector VN_xAxis, VN_yAxis, VN_zAxis, VN_origin;

// Vectors. Angles are radians

float VN_vectorAngle(const VN_Vector *a, const VN_Vector *b);    // 0 to pi; no guard for length 0
float VN_vectorCosAngle(const VN_Vector *a, const VN_Vector *b); // 1 when a length is near 0
float VN_vectorDistance(const VN_Vector *a, const VN_Vector *b);
void VN_vectorNormalize(VN_Vector *v); // in place; shorter than 0.0001 stays as it is

// out = the part of b square to a, and may be b; 0: parallel, out untouched
int VN_vectorOrthogonize(const VN_Vector *a, const VN_Vector *b, VN_Vector *out);

// Points. The tolerances are absolute

float VN_pointsAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // at b; pi when straight

// at b, below 0 when a, b, c turn clockwise in XY
float VN_pointsAngleSigned(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// of the TURN at b: 1 when straight, unlike VN_pointsAngle
float VN_pointsCosAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);
int VN_pointsColinear(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);      // strict tolerance
int VN_pointsColinearDelta(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // loose tolerance
int VN_pointBetween(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b); // in XY; a counts, b doesn't
int VN_pointInEdge(VN_Vector p, VN_Vector a, VN_Vector b); // 1 = no farther than |ab| from both ends

// Triangles and planes

// in XY: 2 inside, 1 on an edge, both below 0 for a clockwise triangle; 0 outside and at a corner
int VN_pointInsideTriangle(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// unit, by the right hand; 0: no area, out is 0 0 0
int VN_triangleNormal(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c, VN_Vector *out);
float VN_areaTriangle3D(VN_Vector a, VN_Vector b, VN_Vector c);                 // TWICE the area
float VN_pointToPlaneDist(VN_Vector p, VN_Vector a, VN_Vector b, VN_Vector c);  // never negative
VN_Vector VN_linePlaneIntersection(const VN_Line *line, const VN_Plane *plane); // no guard for parallels

// in the YZ plane; out.x is always a's; 0: parallel there, the rest of out untouched
int VN_lineLineIntersection(const VN_Line *a, const VN_Line *b, VN_Vector *out);

// Uniform cubic B-spline segment at t, 0 to 1: its point and its derivative

void VN_bsplineInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                           const VN_Vector *p2, const VN_Vector *p3);
void VN_bsplineTangentInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                                  const VN_Vector *p2, const VN_Vector *p3);

// Numbers

float VN_myfmod(float value, float step); // never negative for step > 0

// Solves the rows of [A | B] in place: the first `variables` columns are A, the solutions replace B. 0:
// singular, m partly reduced
int VN_resolveLinearSystem(float *m, int rows, int cols, int variables);
void VN_dumpLinearSystem(const float *m, int rows, int cols,
                         int bar); // standard output; "|" before column bar

// Nothing here calls these; modules loaded at run time may resolve them
int VN_add(int a, int b, int unused);
int VN_sub(int a, int b, int unused); // a - b
void VN_start3();
void VN_end3();
