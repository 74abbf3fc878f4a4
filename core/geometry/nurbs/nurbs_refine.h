#pragma once

#include "core/geometry/nurbs.h"

// Describe the same shape with more control points: with more knots or a higher degree. Knots are those of the records,
// without the outermost ones of a textbook. The results keep their knots ("NON UNIFORM"). These functions don't use
// VN_gblIndex.

// ---- Changing to given knots, which are copied. They must contain each old knot as often as it was there, and have
// the same range. No knot may occur `order` times. 1: done, 0: refused, nothing changed

int vn_nurbsCrvChangeKnotsSeq(__VN_NurbsCrv *curve, int32_t noKnots, const double *knots);

// Refines U and then EXCHANGES U and V. So a second call refines the other direction and restores the order
int vn_nurbsSrfChangeKnotsSeq(VN_NurbsSrf *srf, int32_t noKnots, const double *knots);

// Inserts a knot. direction: a VN_NurbsDirection. Returns its index, before equal knots, or -1 if refused
int32_t VN_nurbsSrfInsertKnot(VN_NurbsSrf *srf, double u, int32_t direction);

// ---- Elevating the degree by one. Returns a new record, or null if it isn't possible. Open directions of the result
// are clamped

__VN_NurbsCrv *VN_nurbsCrvElevateDegree(const __VN_NurbsCrv *curve);
VN_NurbsSrf *VN_nurbsSrfElevateDegree(const VN_NurbsSrf *srf); // only in U

// Gives the order, counts, range and new knots of a direction with one degree more. Knots closer than 1e-5 become equal
void nurbsDirElevateOrder(const VN_NurbsDir *from, VN_NurbsDir *to);
