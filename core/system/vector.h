#pragma once

#include <stddef.h>
#include <stdint.h>

#include "core/system/matrix.h"
#include "core/system/matrix3.h"

// Plain records, which are copied by value. Binary files hold their fields in this order, each big-endian
// (byteorder.h). vector_operators.h has sums, dot and cross products

// A position, a direction, scaling factors, or three angles about X, Y and Z in radians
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

// Pixels, all edges included, in the order of the viewport call. Not in files. Values may be larger than 32767
struct VN_Irect {
    int32_t xmin, xmax, ymin, ymax;
};

// Window pixels, in another order than VN_Irect
struct VN_Rect {
    int16_t x0, y0, x1, y1;
};

// The directions need no unit length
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

// Files, and callers that use a record as an array of numbers, need this order and no padding.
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

float VN_vectorAngle(const VN_Vector *a, const VN_Vector *b);    // 0 to pi; the lengths must not be 0
float VN_vectorCosAngle(const VN_Vector *a, const VN_Vector *b); // 1 if a length is near 0
float VN_vectorDistance(const VN_Vector *a, const VN_Vector *b);
void VN_vectorNormalize(VN_Vector *v); // in place; vectors shorter than 0.0001 stay as they are

// out = the part of b that is perpendicular to a; out may be b. 0: a and b are parallel, and out stays as it was
int VN_vectorOrthogonize(const VN_Vector *a, const VN_Vector *b, VN_Vector *out);

// Points. The tolerances are absolute distances

float VN_pointsAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // the angle at b; pi if straight

// The angle at b, which is below 0 if a, b, c run clockwise in XY
float VN_pointsAngleSigned(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// The cosine of the change of direction at b: 1 if straight, unlike VN_pointsAngle
float VN_pointsCosAngle(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);
int VN_pointsColinear(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);      // strict tolerance
int VN_pointsColinearDelta(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c); // loose tolerance

// In XY; a belongs to the segment, b doesn't
int VN_pointBetween(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b);
int VN_pointInEdge(VN_Vector p, VN_Vector a, VN_Vector b); // 1: neither end is farther away than |ab|

// Triangles and planes

// In XY. 2: inside, 1: on an edge; both are negative for a clockwise triangle. 0: outside, or at a corner
int VN_pointInsideTriangle(const VN_Vector *p, const VN_Vector *a, const VN_Vector *b, const VN_Vector *c);

// A unit vector by the right-hand rule. 0: the triangle has no area, and out is 0 0 0
int VN_triangleNormal(const VN_Vector *a, const VN_Vector *b, const VN_Vector *c, VN_Vector *out);
float VN_areaTriangle3D(VN_Vector a, VN_Vector b, VN_Vector c);                 // twice the area
float VN_pointToPlaneDist(VN_Vector p, VN_Vector a, VN_Vector b, VN_Vector c);  // never negative
VN_Vector VN_linePlaneIntersection(const VN_Line *line, const VN_Plane *plane); // they must not be parallel

// Intersects two lines in the YZ plane; out.x is always that of a. 0: they are parallel there, and only out.x is set
int VN_lineLineIntersection(const VN_Line *a, const VN_Line *b, VN_Vector *out);

// The point and the derivative of a uniform cubic B-spline segment at t, from 0 to 1

void VN_bsplineInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                           const VN_Vector *p2, const VN_Vector *p3);
void VN_bsplineTangentInterpolate(VN_Vector *out, float t, const VN_Vector *p0, const VN_Vector *p1,
                                  const VN_Vector *p2, const VN_Vector *p3);

// Numbers

float VN_myfmod(float value, float step); // not negative if step > 0

// Solves a linear system in place. Each row is a row of [A | B]: the first `variables` columns are A, and the solutions
// replace B. 0: the system is singular, and m is partly changed
int VN_resolveLinearSystem(float *m, int rows, int cols, int variables);
// Prints on standard output, with "|" before column `bar`
void VN_dumpLinearSystem(const float *m, int rows, int cols, int bar);

// Only for modules that are loaded at run time
int VN_add(int a, int b, int unused);
int VN_sub(int a, int b, int unused); // a - b
void VN_start3();
void VN_end3();
