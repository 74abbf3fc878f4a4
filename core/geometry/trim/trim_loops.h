#pragma once

#include "core/geometry/trim/bands.h"

struct VN_NurbsDir;
struct VN_NurbsSrf;

// Loops are cut in parameters times this, so that distances between them mean the same on surfaces with a short range.
double vn_trimScale(const VN_NurbsDir &dir);

// The trims of a surface as polygons, in order; first the border of the surface where they don't say it. Their points
// lie on a grid, so that loops which should touch do. `trims`: which one each loop is, -1 that border
vn_Loops vn_trimLoops(const VN_NurbsSrf &srf, std::vector<int> *trims = nullptr);

// Adds the lines and columns that the loops need: every loop meets a line, and none turns back in u between two.
void vn_addTurns(const vn_Loops &loops, std::vector<double> *lines, std::vector<double> *columns);

// Bends the loops at the columns that they cross, as the surface is bent there
void vn_splitAtColumns(const std::vector<double> &columns, vn_Loops *loops);
