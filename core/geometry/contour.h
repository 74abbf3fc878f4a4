#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_Itriangle;

// Polygons that lie in the XY plane, seen from +Z: the outer contour turns left, holes turn right, so that the
// inside is always on the left. A polygon is a list of indexes into an array of points; -1 stands before each
// hole. z plays no part. Tolerances are absolute.

// 1: they cross, or an end of one lies on the other. Common ends and segments on one line don't count
int VN_segmentIntersect(const VN_Vector *p1, const VN_Vector *p2, const VN_Vector *p3, const VN_Vector *p4);

// 1: inside the outer contour and outside the holes
int vn_pointInLoops(const VN_Vector &point, const VN_Vector *points, int nbIndices, const int *indices);

// Makes one closed contour: a bridge leads to each hole and back. False: a hole can't be reached
bool vn_joinHoles(const VN_Vector *points, std::vector<int> &indices);

// Cuts one polygon after the other, without new memory for each. VN_triangulateContour is the same for one.
struct VN_ContourCutter {
    std::vector<VN_Itriangle> triangles; // of the last polygon, turning as it does

    // Rounds the points, drops repeated indexes. False: a hole can't be reached, or an index is wrong
    bool cut(int nbPoints, VN_Vector *points, int nbIndices, int *indices);

  private:
    // A corner that is cut off has next -1. The others form a ring
    struct Corner {
        float x, y;
        int32_t index, next, before;
    };
    // holds all edges that begin at some corners in a row
    struct Box {
        float xMin, xMax, yMin, yMax;
    };

    std::vector<int> indices;
    std::vector<Corner> corners;
    std::vector<Box> boxes;
    int64_t testsLeft = 0;

    void makeRing(const VN_Vector *points);
    void addToBox(int corner);
    bool isEar(int corner, int left);
    bool diagonalCrosses(int from, int to);
    void clipEars();
};
