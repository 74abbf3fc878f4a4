#pragma once

#include <vector>

#include "core/geometry/contour.h"
#include "core/geometry/triangles.h"

struct VN_Mesh;
struct VN_Polygon;

// A polygon of a mesh projected to the XY plane for the functions of contour.h. The polygon's normal becomes +Z.
struct VN_FlatPolygon {
    std::vector<VN_Vector> points; // each vertex once, in the order of the corners
    std::vector<int> indices;      // for each corner its point, -1 in front of a hole
    std::vector<int> corners;      // for each point the first corner that uses it

    // False: the polygon has invalid vertex indexes
    bool project(const VN_Mesh *mesh, const VN_Polygon &polygon);

    // Returns the first corner of a hole that doesn't lie inside the outer loop and outside the other holes, or -1
    int strayCorner() const;
};

// Triangulates one polygon after the other and reuses its memory.
struct VN_PolygonCutter {
    std::vector<VN_Itriangle> triangles; // indexes of corners of the last polygon

    // False: there are no triangles, since a hole can't be reached or vertex indexes are invalid
    bool cut(const VN_Mesh *mesh, const VN_Polygon &polygon);

  private:
    VN_FlatPolygon flat;
    VN_ContourCutter contour;
};

// Whether the polygon is a triangle or a clearly convex quadrilateral. Such polygons are always cut from their first
// corner, whatever rounding does
bool vn_isPlainPolygon(const VN_Mesh *mesh, const VN_Polygon &polygon);

// The largest number of triangles that a polygon can give
int vn_polygonMostTriangles(const VN_Polygon &polygon);
