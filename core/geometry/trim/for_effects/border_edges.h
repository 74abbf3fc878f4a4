#pragma once

#include <stdint.h>

#include "core/geometry/trim/trim_line.h"

struct VN_NurbsSrf;

// Where points lie along the border of a surface's (u, v) rectangle, and across the seams of closed directions.

enum vn_BorderEdge { VN_NO_EDGE, VN_EDGE_U_START, VN_EDGE_U_END, VN_EDGE_V_START, VN_EDGE_V_END };

struct vn_BorderRange {
    double start, end;
    bool closed; // both ends are one seam
    double step; // between points along an edge; above 0, at most the range

    double size() const { return end - start; }
    double band() const { return 0.05 * size(); } // so near to an edge a point belongs to it
    double snap() const { return 1e-4 * band(); } // and so near it lies on it
};

struct vn_Border {
    vn_BorderRange u, v;
};

vn_Border vn_borderOf(const VN_NurbsSrf &srf);

// The longest of `count` knot intervals, divided
double vn_getEdgeSteps(const double *knots, int count, int divisions);

vn_BorderEdge vn_nearestEdge(const vn_Border &border, double u, double v);
vn_BorderEdge vn_edgeBand(const vn_Border &border, double u, double v); // VN_NO_EDGE inside

// Way along the border from (start, start): up, to the right at the top, down, and back. Without an edge, on the nearest
double vn_perimeterPos(const vn_Border &border, double u, double v, vn_BorderEdge edge);

// 1 = p1 lies on the way from p0 to p2, as vn_perimeterPos rises; -1 = beside it. Where p0 is p2, a line that goes out and
// comes in there, the edges decide
int vn_perimeterSide(const vn_Border &border, const VN_trimData *p0, const VN_trimData *p1,
                     const VN_trimData *p2, vn_BorderEdge e0, vn_BorderEdge e1, vn_BorderEdge e2);

// Onto the edge, if it is that near, and marked VN_TRIM_BORDER_END; in a corner `edge` becomes the other one
void vn_snapToEdge(const vn_Border &border, VN_trimData *point, vn_BorderEdge *edge);
void vn_pushInside(const vn_Border &border, VN_trimData *point,
                   vn_BorderEdge edge); // beside the edge, 1e-5 inside

// Are two (u, v) one point of the surface?
enum vn_SamePoint { VN_POINT_SAME, VN_POINT_OTHER, VN_POINT_ACROSS_U, VN_POINT_ACROSS_V };
vn_SamePoint vn_uniqueD(const VN_NurbsSrf *srf, double uA, double vA, double uB, double vB);

// Where the way from (x1, y1) to (x2, y2) over the seam of x meets it: its y
double vn_seamCrossValue(const vn_BorderRange &x, double x1, double y1, double x2, double y2);
