#pragma once

#include <stdint.h>
#include <vector>

#include "core/geometry/nurbs.h"

// How the display lines of a surface are made. VN_nurbSrfUpdateLines is what others call.

void vn_nurbsSrfDropLines(VN_NurbsSrf *srf); // the bezier patches stay

// Where a line stands in its family; its slot is where markDirtyCcrvs looks for it
struct vn_LinePlace {
    int slot;
    double at;
};

// The lines across a direction, ascending. They start at its knots, `perSpan` for each, and end with one at the end of an
// open direction
std::vector<vn_LinePlace> vn_nurbsLinePlaces(const VN_NurbsDir &dir, int perSpan);

// A line of that many points that are still to be given; without memory of none
VN_NurbsLine vn_nurbsNewLine(VN_NurbsLineKind kind, int curve, size_t noPoints);

// All lines of a trimmed surface but those of its projected curves
std::vector<VN_NurbsLine> vn_nurbsTrimmedLines(const VN_NurbsSrf &srf);

VN_NurbsLine vn_nurbsProjectedLine(const VN_NurbsSrf &srf, int curve);
