#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

// Ways along the border of a surface, put into a trim line behind its `last`, which moves on to the end of the way. They
// lead to the point that follows there, or to the first one. Points that the line has at either end aren't repeated.
// Along a seam both edges get the same points.

void vn_addEdgeStepsU(const vn_Border &border, VN_trimLine *line, double v, double uFrom, double uTo);
void vn_addEdgeStepsV(const vn_Border &border, VN_trimLine *line, double u, double vFrom, double vTo);

// From a point on one edge round the corners to one on another, with the region on the right (Pos: as vn_perimeterPos
// rises) or on the left (Neg). Without an edge, nothing
void vn_addBorderPathPos(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to);
void vn_addBorderPathNeg(const vn_Border &border, VN_trimLine *line, vn_BorderEdge exit, vn_BorderEdge entry,
                         VN_Dpoint2D from, VN_Dpoint2D to);
