#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

// Insert paths along the border of a surface into a trim line, after its point `last`, which becomes the end of the
// path. Points that the line already has at either end of the path aren't repeated. Both edges of a seam get the same
// points.

void vn_addEdgeStepsU(const vn_Border &border, VN_trimLine *line, double v, double uFrom, double uTo);
void vn_addEdgeStepsV(const vn_Border &border, VN_trimLine *line, double u, double vFrom, double vTo);

// Insert the path from a point on the edge `exit` around the corners to a point on the edge `entry`, with the region on
// the right (Pos: vn_perimeterPos rises) or on the left (Neg). They do nothing if an edge is VN_NO_EDGE.
void vn_addBorderPathPos(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to);
void vn_addBorderPathNeg(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to);
