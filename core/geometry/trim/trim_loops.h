#pragma once

#include "core/geometry/trim/bands.h"

struct VN_NurbsDir;
struct VN_NurbsSrf;

// The factor by which parameters are scaled before loops are cut, so that tolerances also suit surfaces with a short
// range.
double vn_trimScale(const VN_NurbsDir &dir);

// Returns the trims of a surface as polygons, in order. If they don't include the border of the surface, it comes
// first. The points lie on a grid, so that loops that should touch do touch. trims: by loop, the number of its trim;
// -1: that border
vn_Loops vn_trimLoops(const VN_NurbsSrf &srf, std::vector<int> *trims = nullptr);

// Adds the lines and columns that the loops need, so that each loop meets a line, and none turns back in u between two
// lines.
void vn_addLinesAtTurns(const vn_Loops &loops, std::vector<double> *lines, std::vector<double> *columns);

// Adds points to the loops where they cross the columns, since the surface bends there
void vn_splitAtColumns(const std::vector<double> &columns, vn_Loops *loops);
