#pragma once

#include <stdint.h>

#include <vector>

enum VN_ModelType : int32_t;

// For each point and polygon of one geometry its number in another, -1 gone
struct qln_PointMatch {
    std::vector<int32_t> points, polygons;
};

// When a model gets another geometry, its clusters and their kin want to know which point is which. Two geometries of
// the same build are taken point by point, wherever the points lie now. Else those belong together that lie in one
// place, and then those that lie alike among them; polygons are all gone.
qln_PointMatch qln_matchPoints(VN_ModelType type, void *from, void *to);
