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

// A point on a grid laid over one polygon
struct VN_ContourPlace {
    int32_t x, y;
};

// Cuts one polygon after the other, without new memory for each. VN_triangulateContour is the same for one. Contours
// may touch each other and themselves; where they cross, triangles overlap.
struct VN_ContourCutter {
    std::vector<VN_Itriangle> triangles; // of the last polygon, turning as it does

    // Drops repeated indexes from the list. False: a hole can't be reached, or an index is wrong
    bool cut(int nbPoints, const VN_Vector *points, int nbIndices, int *indices);

  private:
    // The corners that are left form a ring
    struct Corner {
        VN_ContourPlace at;
        int32_t index, next, before;
        bool inwards; // bends inwards, or not at all
    };
    // holds the edges at the inward ones of some corners in a row
    struct Box {
        int32_t xMin, xMax, yMin, yMax;
    };
    enum Fit { EXACT, NEARLY, FLAT }; // what counts as an ear

    std::vector<int> indices;
    std::vector<VN_ContourPlace> places; // of each point
    std::vector<Corner> corners;
    std::vector<Box> boxes;
    int boxSize = 0; // corners of each
    int64_t testsLeft = 0;

    bool cutFew(const VN_Vector *points, const int *indices, int count);
    void makeRing();
    void updateCorner(int corner);
    bool runsBack(const VN_ContourPlace triangle[3], const Corner &other) const;
    bool isClear(int corner, int64_t near);
    bool isEar(int corner, Fit fit);
    int smallestCorner(int from, int left);
    void clipEars();
};
