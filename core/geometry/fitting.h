#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;
struct my_contour;

// traced from a picture
struct my_contour {
    int32_t nbPoints;
    VN_Vector *points; // the last repeats the first
};

// ---- Bezier curves. One fit at a time, as its result grows in a global

extern VN_Spline *VN_cBez;   // receives the fitted segments; set by the caller, who owns it
extern int32_t vn_fitBreak;  // the next segment starts a new piece
VN_Spline *vn_fitBezBegin(); // a new, empty VN_cBez; null without memory

// appends to VN_cBez, which the caller makes first; compared with SQUARED distances
void VN_fitBezCurve(const VN_DblPnt *points, int count, double tolerance);

// corner angle in RADIANS; a plain distance; also left in VN_cBez
VN_Spline *VN_fitCurve(VN_Spline *spline, double angle, double tolerance);

// How much a row of points turns at b: 1 straight on, 0 at a right angle, -1 back
double vn_turnCosine(VN_Dvector a, VN_Dvector b, VN_Dvector c);

// ---- Outlines traced from pictures, in pixels

extern int32_t vn_contourCornerWindow; // = 7; points on each side by which a corner is judged
extern double vn_contourFitTolerance;  // = 0.05
extern double vn_contourSplitDistance; // = 1.5; points nearer to a straight line don't count
extern double
    vn_contourStraightDistance; // = 0.2; long lines that are so near to all their points stay straight

void VN_findDiscontinuity(my_contour *contour, int16_t *marks); // 1 at corners; nbPoints + 1 entries

// A curve in pieces from mark to mark, and at least two; without keys when all points lie in one place. Closed when the
// last point is near the first. Also left in VN_cBez
VN_Spline *VN_bezierFitContour(my_contour *contour, int16_t *marks);

// ---- NURBS curves

// A curve that passes each control point of `curve` at a distance of no more than the tolerance. It keeps the corners,
// where the control polygon turns by more than `angle` DEGREES; its parameters are lengths along the polygon. Order 2
// gives the input itself: do not free it twice. null: all points in one place
__VN_NurbsCrv *VN_fitNurbsCurve(__VN_NurbsCrv *curve, int order, double tolerance, double angle);

// Settings of drawn curves; trimming takes a tenth of the tolerance
extern float vn_nurbsErrorTolerance;       // = 0.01; from 0.001 to 1
extern int32_t vn_nurbsAngleDiscontinuity; // = 60; corner angle in degrees, up to 180
double VN_nurbsCrvErrorToleranceGet();
int VN_nurbsCrvAngleDiscontinuityGet();
