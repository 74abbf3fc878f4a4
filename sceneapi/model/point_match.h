#pragma once

#include <stdint.h>

#include <vector>

enum VN_ModelType : int32_t;

// The new number of each point and polygon of a geometry, -1 for those that are gone
struct qln_PointMatch {
    std::vector<int32_t> points, polygons;
};

// When a model gets another geometry, its clusters, envelopes and the like need to know which old point became which
// new one. If both geometries are built alike, the numbers stay, wherever the points lie now. Else points in the same
// place belong together, and then points whose neighbours do; all polygons count as gone.
qln_PointMatch qln_matchPoints(VN_ModelType type, void *from, void *to);
