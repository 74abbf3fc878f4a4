#pragma once

#include <functional>
#include <span>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/trim_line.h"

// Edits like those of nurbs.h, for temporary curves and surfaces. They write the new numbers of the points into the
// given map, or nowhere if it is null, and don't use VN_gblIndex.

// Reverse a shape. A closed direction keeps its seam; with `movesSeam` it starts at its former last point instead.
// Models that are computed from curves need the latter, since clusters and textures in saved scenes rely on it. Not for
// surfaces with trims or projected curves
enum vn_ReversedSeam : bool { VN_KEEP_SEAM, VN_MOVE_SEAM };
void vn_nurbsCrvReverse(__VN_NurbsCrv *curve, int32_t *map, bool movesSeam = false);
void vn_nurbsSrfReverse(VN_NurbsSrf *srf, bool inU, bool inV, int32_t *map, bool movesSeam = false);
bool vn_nurbsSrfExchangeUV(VN_NurbsSrf *srf, int32_t *map);
int vn_nurbsReversedPoint(const VN_NurbsDir &dir, int point); // after a reversal that keeps the seam

// Like VN_nurbsCrvKnotInsert, but *u becomes the value of the inserted knot
bool vn_nurbsCrvInsert(__VN_NurbsCrv *curve, double *u, int times, bool correct, int32_t *map = nullptr);
bool vn_nurbsSrfInsert(VN_NurbsSrf *srf, double *u, int times, int direction, int32_t *map = nullptr);

// Describe the same shape with the knots of `to`, which has the same order or one more, and may be open where the shape
// was closed. They take over the knots of `to`; if they fail, they free them, return false and change nothing else.
// Points that don't move keep their flags
bool vn_nurbsCrvRewrite(__VN_NurbsCrv *curve, const VN_NurbsDir &to);
enum vn_RewrittenDirection : bool { VN_REWRITE_V, VN_REWRITE_U };
bool vn_nurbsSrfRewrite(VN_NurbsSrf *srf, bool inU, const VN_NurbsDir &to);

// Make open directions start and end at their first and last control points. The number of points and their flags stay,
// unless an inner knot coincides with an end of the range. Such a knot is removed together with its point
void vn_nurbsCrvClamp(__VN_NurbsCrv *curve);
void vn_nurbsSrfClamp(VN_NurbsSrf *srf, int direction);

// Makes knots for control points that are those of bezier segments. Point `onCurve`, and every third one after it, lie
// on the curve; it is 0, or 1 in a closed direction
void vn_nurbsMakeBezierKnots(VN_NurbsDir *dir, int onCurve);

// Returns the length that legs of a control polygon have at least when knots are made from them, since knots mustn't
// coincide: 0.01, but less if all legs are short
double vn_nurbsLeastLegLength(std::span<const double> legs);

// Returns new knots without the one that belongs to a control point, row or column. In an open direction, a knot inside
// the range is removed
double *vn_nurbsKnotsWithout(const VN_NurbsDir &dir, int point);

// Returns the control point that weighs most at u
int vn_nurbsCrvHeaviestPoint(const __VN_NurbsCrv *curve, double u);

// Returns the parameter that belongs to a control point. For the first and last point of an open curve it is an end of
// the range. For the last points of a closed direction it may lie beyond the end, in the next period
double vn_nurbsPointParam(const VN_NurbsDir &dir, int point);

// Drops the table of arc lengths. Call it after an edit
void vn_nurbsCrvDropLengths(__VN_NurbsCrv *curve);

// Moves everything that is stored in (u, v): control points, samples, the trim line and its bounding box
void vn_nurbsCompMove(VN_NurbsCompCrv *composite, const std::function<VN_Dpoint2D(double u, double v)> &move);
