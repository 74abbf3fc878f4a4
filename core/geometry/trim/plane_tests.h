#pragma once

#include "core/system/vector.h"

// Intersections of lines in the (u, v) plane, and tests whether a point lies inside a polygon.

// Intersects the infinite lines through p1, p2 and through q1, q2. The intersection is at p1 + *s (p2 - p1), and at q1
// + *t (q2 - q1). z of *point isn't written. 0: the lines are parallel, and nothing is written
int vn_nurbsTrimComputeLineInter(VN_DblPnt p1, VN_DblPnt p2, VN_DblPnt q1, VN_DblPnt q2, VN_DblPnt *point,
                                 double *s, double *t);

// Returns 1 if the closed polygon, seen in the direction `view`, surrounds the point. `towards` is any other point: the
// test counts crossings with the half-line that leads there. Also returns 0 if this half-line is parallel to `view`
int vn_nurbsCurveOrientPointInCurve(const VN_DblPnt *polygon, int count, VN_DblPnt point, VN_DblPnt towards,
                                    VN_Dvector view);

// Returns normal . point + offset, which is positive on the side to which the normal points
double pointRelativeToPlane(VN_Dvector normal, double offset, VN_DblPnt point);
