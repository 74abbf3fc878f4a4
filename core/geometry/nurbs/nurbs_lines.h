#pragma once

#include <algorithm>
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

// The samples along a direction, and what its control points weigh there: the same for all lines that run along it
class vn_NurbsSamples
{
  public:
    vn_NurbsSamples(const VN_NurbsDir &dir, int steps);

    size_t count() const { return params.size(); }
    double at(size_t i) const { return params[i]; }
    int span(size_t i) const { return spans[i]; } // from 0
    VN_Dvector place(const __VN_NurbsCrv &line, size_t i) const;

    // The first sample behind a parameter
    size_t behind(double at) const
    {
        return size_t(std::upper_bound(params.begin(), params.end(), at) - params.begin());
    }

  private:
    int order;
    std::vector<double> params, weights;
    std::vector<int> firsts, spans;
};

// A line of that many points that are still to be given; without memory of none
VN_NurbsLine vn_nurbsNewLine(VN_NurbsLineKind kind, int curve, size_t noPoints);

// All lines of a trimmed surface but those of its projected curves
std::vector<VN_NurbsLine> vn_nurbsTrimmedLines(const VN_NurbsSrf &srf);

VN_NurbsLine vn_nurbsProjectedLine(const VN_NurbsSrf &srf, int curve);
