#pragma once

#include <functional>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/trim_line.h"

// The edits of nurbs.h for curves and surfaces that are only in between: they write the points' new numbers into
// the given map, or nowhere when it is null, and leave VN_gblIndex alone.

// A closed direction begins where it began. `movesSeam`: with the point that was its last. So live models are made anew, whose
// clusters and textures in saved scenes count on it; not for surfaces with trims or projected curves
void vn_nurbsCrvReverse(__VN_NurbsCrv *curve, int32_t *map, bool movesSeam = false);
void vn_nurbsSrfReverse(VN_NurbsSrf *srf, int inU, int inV, int32_t *map, bool movesSeam = false);
int vn_nurbsSrfSwap(VN_NurbsSrf *srf, int32_t *map);
int vn_nurbsReversedPoint(const VN_NurbsDir &dir, int point); // its number after a reversal

// u becomes the knot that it stands for
int vn_nurbsCrvInsert(__VN_NurbsCrv *curve, double *u, int times, int correct, int32_t *map);
int vn_nurbsSrfInsert(VN_NurbsSrf *srf, double *u, int times, int direction, int32_t *map);

// The same shape on the knots of `to`, of the same order or one more, which may be open where the shape was closed.
// Takes over the knots, or frees them and changes nothing: false. Points that stay keep their flags
bool vn_nurbsCrvRewrite(__VN_NurbsCrv *curve, const VN_NurbsDir &to);
bool vn_nurbsSrfRewrite(VN_NurbsSrf *srf, bool inU, const VN_NurbsDir &to);

// Open directions end at their range: their last control points are the ends of the curve. The number of points and
// their flags stay, unless a knot inside the range lies on one of its ends: that one goes, with its point
void vn_nurbsCrvClamp(__VN_NurbsCrv *curve);
void vn_nurbsSrfClamp(VN_NurbsSrf *srf, int direction);

// Knots under which the control points are those of bezier pieces. Point `onCurve`, 0 or 1, and each third one after
// it lie on the curve; 1 only in closed directions
void vn_nurbsBezierKnots(VN_NurbsDir *dir, int onCurve);

// New knots without the one that belongs to a control point, row or column; inside the range where the direction is
// open
double *vn_nurbsKnotsWithout(const VN_NurbsDir &dir, int point);

// The control point that weighs most at u
int vn_nurbsCrvHeaviestPoint(const __VN_NurbsCrv *curve, double u);

// Where a control point has its place along a direction: the first and last one of an open curve at its ends. The last
// ones of a closed direction may lie beyond its end, in the next round
double vn_nurbsPointParam(const VN_NurbsDir &dir, int point);

// The table of arc lengths, which an edit makes stale
void vn_nurbsCrvDropLengths(__VN_NurbsCrv *curve);

// Takes all that lies in (u, v) to new places: control points, samples, the trim line and its box
void vn_nurbsCompMove(VN_NurbsCompCrv *composite, const std::function<VN_Dpoint2D(double u, double v)> &move);
