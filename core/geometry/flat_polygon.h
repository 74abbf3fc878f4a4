#pragma once

#include <vector>

#include "core/geometry/contour.h"
#include "core/geometry/triangles.h"

struct VN_Mesh;
struct VN_Polygon;

// A polygon of a mesh laid into the XY plane, for the functions of contour.h: the side that its normal points to
// looks up to +Z.
struct VN_FlatPolygon {
    std::vector<VN_Vector> points; // each vertex once, in the order of the corners
    std::vector<int> indices;      // for each corner its point, -1 in front of a hole
    std::vector<int> corners;      // for each point the first corner that stands there

    bool lay(const VN_Mesh *mesh, const VN_Polygon &polygon); // false: it names vertices that aren't there

    // The first corner of a hole that doesn't lie inside the outer loop and outside the other holes; -1 none
    int strayCorner() const;
};

// Cuts one polygon after the other without new memory for each.
struct VN_PolygonCutter {
    std::vector<VN_Itriangle> triangles; // by corners of the last polygon

    // False: no triangles, since a hole can't be reached or vertices aren't there
    bool cut(const VN_Mesh *mesh, const VN_Polygon &polygon);

  private:
    VN_FlatPolygon flat;
    VN_ContourCutter contour;
};

// Triangles, and quadrilaterals that bend outwards by so much that no rounding could tell otherwise: they are cut from their
// first corner
bool vn_isPlainPolygon(const VN_Mesh *mesh, const VN_Polygon &polygon);

// Most triangles that a polygon can give
int vn_polygonNbTriangles(const VN_Polygon &polygon);
