#pragma once

#include "core/geometry/nurbs.h"

// The same shape with more control points: on a finer knot vector, or of a higher degree. Knots are those that the
// records store, without the outermost ones. The results keep their knots ("NON UNIFORM"); VN_gblIndex is left alone.

// ---- Onto a given knot vector. It must hold each old knot, as often as it was there, and leave the range; no knot
// may be there `order` times. 1 = done, 0 = refused and unchanged. The knots are copied

int vn_nurbsCrvChangeKnotsSeq(__VN_NurbsCrv *curve, int32_t noKnots, const double *knots);

// Refines U and then EXCHANGES U and V: a second call refines the other direction and puts them back
int vn_nurbsSrfChangeKnotsSeq(VN_NurbsSrf *srf, int32_t noKnots, const double *knots);

// One knot more, 0 in U, 1 in V, both stay what they are. Its index, in front of equal ones; -1 = refused
int32_t VN_nurbsSrfInsertKnot(VN_NurbsSrf *srf, double u, int32_t direction);

// ---- One degree higher. New records, null = not possible; the source stays. Open directions end clamped

__VN_NurbsCrv *VN_nurbsCrvElevateDegree(const __VN_NurbsCrv *curve);
VN_NurbsSrf *VN_nurbsSrfElevateDegree(const VN_NurbsSrf *srf); // in U

// Order, counts, range and new knots of the higher degree. Knots nearer than 1e-5 become one
void nurbsDirElevateOrder(const VN_NurbsDir *from, VN_NurbsDir *to);
