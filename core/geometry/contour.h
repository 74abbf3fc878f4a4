#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_Itriangle;

// Polygons in the XY plane, seen from +Z: the outer contour turns left and holes turn right, so that the inside is
// always on the left. A polygon is a list of indexes into an array of points, with -1 before each hole. z is ignored.
// Tolerances are absolute.

// Returns 1 if the segments cross, or if an end of one lies on the other. Shared ends and collinear segments don't
// count
int VN_segmentIntersect(const VN_Vector *p1, const VN_Vector *p2, const VN_Vector *p3, const VN_Vector *p4);

// Returns 1 if the point is inside the outer contour and outside the holes
int vn_pointInLoops(const VN_Vector &point, const VN_Vector *points, int nbIndices, const int *indices);

// Joins the holes to the outer contour by bridges, which run to each hole and back. False: a hole can't be reached
bool vn_joinHoles(const VN_Vector *points, std::vector<int> &indices);

// A point on an integer grid that is laid over one polygon
struct VN_GridPoint {
    int32_t x, y;
};

// Triangulates one polygon after the other and reuses its memory; VN_triangulateContour does a single one. Contours may
// touch each other and themselves. Where contours cross, triangles overlap.
struct VN_ContourCutter {
    std::vector<VN_Itriangle> triangles; // of the last polygon, with the same orientation

    // Drops repeated indexes from the list. False: a hole can't be reached, or an index is wrong
    bool cut(int nbPoints, const VN_Vector *points, int nbIndices, int *indices);

  private:
    // The corners that are not cut off yet form a ring
    struct Corner {
        VN_GridPoint at;
        int32_t index, next, before;
        bool inwards; // reflex or straight: only such corners can lie in an ear
    };
    // The bounding box of the edges at the reflex corners among `boxSize` corners in a row
    struct Box {
        int32_t xMin, xMax, yMin, yMax;
    };
    enum Fit { EXACT, NEARLY, FLAT }; // how strictly a corner is tested for being an ear

    std::vector<int> indices;
    std::vector<VN_GridPoint> gridPoints; // by point
    std::vector<Corner> corners;
    std::vector<Box> boxes;
    int boxSize = 0; // corners in each box
    int64_t testsLeft = 0;

    bool cutFew(const VN_Vector *points, const int *indices, int count);
    void makeRing();
    void updateCorner(int corner);
    bool runsBack(const VN_GridPoint triangle[3], const Corner &other) const;
    bool isClear(int corner, int64_t near);
    bool isEar(int corner, Fit fit);
    int findSmallestCorner(int from, int left);
    void clipEars();
};
