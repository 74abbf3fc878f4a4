#pragma once

#include "core/system/vector.h"

// Where lines of the (u, v) plane meet, and whether a point lies inside a polygon.

// The lines through p1, p2 and through q1, q2, without end on both sides. They meet at p1 + *s (p2 - p1), which is
// q1 + *t (q2 - q1); z of *point stays. 0 = parallel, nothing written
int vn_nurbsTrimComputeLineInter(VN_DblPnt p1, VN_DblPnt p2, VN_DblPnt q1, VN_DblPnt q2, VN_DblPnt *point,
                                 double *s, double *t);

// 1 = the closed polygon, seen along `view`, surrounds the point. `towards` is any other point: the crossings with
// the half-line that leads there are counted. 0 also when it leads along `view`
int vn_nurbsCurveOrientPointInCurve(const VN_DblPnt *polygon, int count, VN_DblPnt point, VN_DblPnt towards,
                                    VN_Dvector view);

// normal . point + offset: above 0 on the side to which the normal points
double pointRelativeToPlane(VN_Dvector normal, double offset, VN_DblPnt point);
