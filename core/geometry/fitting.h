#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;
struct my_contour;

// An outline traced from a picture
struct my_contour {
    int32_t nbPoints;
    VN_Vector *points; // the last point repeats the first
};

// ---- Bezier curves. Only one fit can run at a time, since its result grows in a global

extern VN_Spline *VN_cBez;   // receives the fitted segments; the caller sets and owns it
extern int32_t vn_fitBreak;  // 1: the next segment starts behind a corner
VN_Spline *vn_fitBezBegin(); // sets VN_cBez to a new, empty curve and returns it; null without memory

// Fits segments to the points and appends them to VN_cBez. `tolerance` is a SQUARED distance
void VN_fitBezCurve(const VN_DblPnt *points, int count, double tolerance);

// Fits a curve to the keys of a spline, with corners where it turns by more than `angle` RADIANS. `tolerance` is a
// plain distance. The result is also left in VN_cBez
VN_Spline *VN_fitCurve(VN_Spline *spline, double angle, double tolerance);

// The cosine of the angle by which the path a, b, c turns at b: 1 straight on, 0 a right angle, -1 back
double vn_turnCosine(VN_Dvector a, VN_Dvector b, VN_Dvector c);

// ---- Outlines traced from pictures, in pixels

extern int32_t vn_contourCornerWindow; // = 7; points on each side by which a corner is judged
extern double vn_contourFitTolerance;  // = 0.05
extern double vn_contourSplitDistance; // = 1.5; a line is split at a point that is farther away from it
// = 0.2; a long line stays straight if all its points are nearer than this
extern double vn_contourStraightDistance;

void VN_findDiscontinuity(my_contour *contour, int16_t *marks); // 1 at corners; nbPoints + 1 entries

// Fits a curve in at least two pieces, which run from mark to mark. It has no keys if all points lie in one place, and
// is closed if the last point is near the first. The result is also left in VN_cBez
VN_Spline *VN_bezierFitContour(my_contour *contour, int16_t *marks);

// ---- NURBS curves

// Returns a curve that passes each control point of `curve` within `tolerance`. It keeps corners where the control
// polygon turns by more than `angle` DEGREES; its parameters are lengths along the polygon. Order 2 returns `curve`
// itself, so do not free it twice. Null: all points lie in one place
__VN_NurbsCrv *VN_fitNurbsCurve(__VN_NurbsCrv *curve, int order, double tolerance, double angle);

// Does the same, but a symmetric curve gets the same number of points wherever it lies. With the function above,
// rounding decides it, and existing surfaces depend on that
__VN_NurbsCrv *vn_fitNurbsCurveSteadily(__VN_NurbsCrv *curve, int order, double tolerance, double angle);

// Settings for curves drawn by the user; trimming uses a tenth of the tolerance
extern float vn_nurbsErrorTolerance;       // = 0.01; from 0.001 to 1
extern int32_t vn_nurbsAngleDiscontinuity; // = 60; corner angle in degrees, up to 180
double VN_nurbsCrvErrorToleranceGet();
int VN_nurbsCrvAngleDiscontinuityGet();
