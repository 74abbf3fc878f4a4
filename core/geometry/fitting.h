#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_FitSpan;
struct VN_Spline;
struct VN_Vector;
struct __VN_NurbsCrv;
struct my_contour;

// traced from a picture
struct my_contour {
    int32_t nbPoints;
    VN_Vector *points; // the last repeats the first
};

extern VN_Spline *VN_cBez;                // receives the fitted segments; set by the caller, who owns it
extern int32_t vn_fitBreak;               // the next segment starts a new piece
extern int32_t vn_contourCornerWindow;    // = 7
extern double vn_contourFitTolerance;     // = 0.05
extern double vn_contourSplitDistance;    // = 1.5
extern double vn_contourStraightDistance; // = 0.2
struct VN_FitSpan {
    VN_FitSpan *prev, *next;
    double start;
    int32_t first, count; // data points
    double gram[4][4];
};

// appends to VN_cBez, which the caller makes first; compared with SQUARED distances
void VN_fitBezCurve(const VN_DblPnt *points, int count, double tolerance);

// corner angle in RADIANS; a plain distance; also left in VN_cBez
VN_Spline *VN_fitCurve(VN_Spline *spline, double angle, double tolerance);
void VN_findDiscontinuity(my_contour *contour, int16_t *marks);      // marks: nbPoints + 4 entries, not + 1
VN_Spline *VN_bezierFitContour(my_contour *contour, int16_t *marks); // also left in VN_cBez

// DEGREES; order 2 gives the input itself: do not free it twice
__VN_NurbsCrv *VN_fitNurbsCurve(__VN_NurbsCrv *curve, int order, double tolerance, double angle);
double VN_nurbsCrvErrorToleranceGet();  // settings of drawn curves; trimming takes a tenth
int VN_nurbsCrvAngleDiscontinuityGet(); // degrees
