#pragma once

#include <vector>

#include "core/geometry/trim/trim.h"

// Boolean operations on regions of the unit square. A region is given by the loops around it, which have it on their
// left. Lines less than a millionth apart count as one.

// `source` identifies the outline, so that the caller can see in the result where each part comes from
struct vn_Outline {
    std::vector<VN_Dpoint2D> points;
    int source; // at least 0
    // true: the line runs from border to border and is closed along the border, counter-clockwise
    bool open = false;
    std::vector<int> parts = {}; // by point: the part of the source that leads to the next one; may be empty
};

// A simple loop of the result
struct vn_RegionLoop {
    std::vector<VN_Dpoint2D> points;
    std::vector<int> sources; // by point: source of the edge to the next; VN_REGION_BORDER along the border
    double area = 0;          // negative for a hole
    int wholeSource = -1;     // if the loop is exactly the outline of this source; else -1
    std::vector<int> parts = {}; // by point: the part of that source; -1: none
};
enum : int32_t { VN_REGION_BORDER = -1 };

// If the outlines of a region surround only holes, the region is the rest of the square. In the result, each outline is
// followed by its holes. Loops smaller than `smallest` are dropped, and so are slivers, which are left by rounding
// between two lines
constexpr double vn_smallestRegion = 1e-6;
std::vector<vn_RegionLoop> vn_combineRegions(std::vector<vn_Outline> kept, const std::vector<vn_Outline> &cut,
                                             trimOpType operation, double smallest = vn_smallestRegion);

// Returns how much area is wrongly covered because outlines cross themselves or each other; 0 for a valid region
double vn_crossedArea(const std::vector<vn_Outline> &outlines);

double vn_areaOf(const std::vector<VN_Dpoint2D> &loop); // positive if the loop turns left
