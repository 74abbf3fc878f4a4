#pragma once

#include <vector>

#include "core/geometry/triangles.h"
#include "core/geometry/trim/trim_line.h"

// Divides a trimmed region into bands between lines of constant v, and the polygons of each band into triangles.
//
// A region is given by closed loops that have it on their left: outlines turn left, holes turn right.

struct vn_Loops {
    std::vector<VN_Dpoint2D> points;
    std::vector<int> ends; // by loop: the index in `points` after its last point

    int count() const { return int(ends.size()); }
    int begin(int loop) const { return loop > 0 ? ends[loop - 1] : 0; }
};

// Points closer than this count as the same.
constexpr double TRIM_SAME = 1e-5;

// The polygons of a region. Each lies in one band, has no holes and turns left, starting with its leftmost corner.
//
// On a line, polygons have corners at the given columns and wherever a loop meets the line, both above and below it. So
// no corner of one band lies on an edge of the next. These places are numbered in ascending order, from line to line
// and from left to right.
struct vn_Bands {
    struct Corner {
        double u, v;
        int placeIndex; // on a line; -1: between the lines
    };
    struct Polygon {
        int band; // number of the line below it
        int first, end;
    };

    std::vector<Corner> corners;
    std::vector<Polygon> polygons; // sorted from the lowest band to the highest, and from left to right
    std::vector<int> firstPlace;   // by line: its first place; with one more entry at the end

    // Lines and columns must ascend, and all loops must lie between the first and the last line. Loops may touch each
    // other
    vn_Bands(const vn_Loops &loops, const std::vector<double> &lines, const std::vector<double> &columns);
};

// Adds the triangles of a polygon, with the indexes of their corners. Its lower and upper side must lead from left to
// right, and down where they are vertical. Other polygons, which result from loops that cross each other, are only
// covered in part
void vn_addBandTriangles(const vn_Bands &bands, const vn_Bands::Polygon &polygon,
                         std::vector<VN_Itriangle> *triangles);
