#pragma once

#include <vector>

#include "core/geometry/trim/trim.h"

// Boolean operations on regions of the unit square. A region is given by the loops around it, which have it on their
// left. What runs less than a millionth apart is one.

// `source` tells the caller in the result where each part of it comes from
struct vn_Outline {
    std::vector<VN_Dpoint2D> points;
    int source; // 0 or more
    bool
        open; // from border to border, and back along it, counter-clockwise; else from the last point to the first
    std::vector<int> parts = {}; // of the source, for the way from each point to the next; empty: it has none
};

// One simple loop of the result
struct vn_RegionLoop {
    std::vector<VN_Dpoint2D> points;
    std::vector<int>
        sources; // of the way from each point to the next. VN_REGION_BORDER along that of the square
    double area; // below 0 for a hole
    int whole;   // the source that this is all of, unchanged; else -1
    std::vector<int> parts = {}; // of those sources; -1: it has none
};
enum : int32_t { VN_REGION_BORDER = -1 };

// Outlines that surround nothing but holes bound the rest of the square. Those of the result are followed by their
// holes. What is smaller than `smallest` is dropped, and so are slivers, which rounding leaves between two lines
constexpr double vn_smallestRegion = 1e-6;
std::vector<vn_RegionLoop> vn_combineRegions(std::vector<vn_Outline> kept, const std::vector<vn_Outline> &cut,
                                             trimOpType operation, double smallest = vn_smallestRegion);

// How much of the square is neither in nor outside of a region, as its outlines cross themselves or each other
double vn_crossedArea(const std::vector<vn_Outline> &outlines);

double vn_areaOf(const std::vector<VN_Dpoint2D> &loop); // above 0: it turns left
