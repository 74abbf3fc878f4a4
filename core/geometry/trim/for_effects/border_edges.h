#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"

struct VN_NurbsSrf;

// Positions of points along the border of a surface's (u, v) rectangle, and across the seams of closed directions.

enum vn_BorderEdge { VN_NO_EDGE, VN_EDGE_U_START, VN_EDGE_U_END, VN_EDGE_V_START, VN_EDGE_V_END };

struct vn_BorderRange {
    double start, end;
    bool closed; // start and end are the same seam
    double step; // distance of the points added along an edge; above 0, at most the range

    double size() const { return end - start; }
    double band() const { return 0.05 * size(); } // a point closer to an edge than this belongs to the edge
    double snap() const { return 1e-4 * band(); } // a point closer to an edge than this lies on it
};

struct vn_Border {
    vn_BorderRange u, v;
};

vn_Border vn_borderOf(const VN_NurbsSrf &srf);

// Returns the longest of `count` knot intervals, divided by `divisions`.
double vn_getEdgeSteps(const double *knots, int count, int divisions);

vn_BorderEdge vn_nearestEdge(const vn_Border &border, double u, double v);
vn_BorderEdge vn_edgeBand(const vn_Border &border, double u, double v); // VN_NO_EDGE: far from all edges

// Returns the distance along the border from the corner (u start, v start): up the left edge, along the top edge, down
// the right edge and back along the bottom edge. VN_NO_EDGE: takes the nearest edge.
double vn_perimeterPos(const vn_Border &border, double u, double v, vn_BorderEdge edge);

// Returns 1 if p1 lies between p0 and p2 in the direction in which vn_perimeterPos rises, else -1. If p0 and p2 are the
// same point, where a line both leaves and enters, the edges decide.
int vn_perimeterSide(const vn_Border &border, const VN_trimData *p0, const VN_trimData *p1,
                     const VN_trimData *p2, vn_BorderEdge e0, vn_BorderEdge e1, vn_BorderEdge e2);

// Moves a point that is within snap() of the edge onto it and marks it VN_TRIM_BORDER_END. In a corner, `edge` becomes
// the adjacent edge.
void vn_snapToEdge(const vn_Border &border, VN_trimData *point, vn_BorderEdge *edge);
// Moves the point to 1e-5 inside the edge
void vn_pushInside(const vn_Border &border, VN_trimData *point, vn_BorderEdge edge);

// Whether two (u, v) are the same point of the surface, directly or across a seam
enum vn_SamePoint { VN_POINT_SAME, VN_POINT_OTHER, VN_POINT_ACROSS_U, VN_POINT_ACROSS_V };
vn_SamePoint vn_uniqueD(const VN_NurbsSrf *srf, double uA, double vA, double uB, double vB);

// Returns the y at which the line from (x1, y1) to (x2, y2) crosses the seam of x.
double vn_seamCrossValue(const vn_BorderRange &x, double x1, double y1, double x2, double y2);
