#pragma once

#include <vector>

#include "core/geometry/triangles.h"
#include "core/geometry/trim/trim_line.h"

// A trimmed region, cut into the bands between lines of constant v, and each band's polygons cut into triangles.
//
// Regions are given by closed loops that have them on their left: outlines turn left, holes turn right.

struct vn_Loops {
    std::vector<VN_Dpoint2D> points;
    std::vector<int> ends; // of each loop in `points`

    int count() const { return int(ends.size()); }
    int begin(int loop) const { return loop > 0 ? ends[loop - 1] : 0; }
};

// Points this near are one.
constexpr double TRIM_SAME = 1e-5;

// The pieces of the region. Each is a polygon without holes in one band, that turns left from its leftmost corner.
//
// On the lines polygons have corners at the given columns and wherever a loop meets the line, above it as below: no
// corner of one band lies on an edge of the next. Such places have numbers, ascending from line to line and from left
// to right.
struct vn_Bands {
    struct Corner {
        double u, v;
        int place; // -1 between the lines
    };
    struct Polygon {
        int band; // above the line of this number
        int first, end;
    };

    std::vector<Corner> corners;
    std::vector<Polygon> polygons; // from the lowest band to the highest, from left to right
    std::vector<int> firstPlace;   // of each line, and after the last

    // Lines and columns ascend, the first and last line bound the loops. Loops may touch each other
    vn_Bands(const vn_Loops &loops, const std::vector<double> &lines, const std::vector<double> &columns);
};

// Adds the triangles of a polygon, by the numbers of their corners. Its lower and upper side must lead from left to
// right and, where they are upright, down; of others, as loops that cross leave them, only some part is covered
void vn_bandTriangles(const vn_Bands &bands, const vn_Bands::Polygon &polygon,
                      std::vector<VN_Itriangle> *triangles);
