#pragma once

#include <algorithm>
#include <stdint.h>
#include <vector>

#include "core/geometry/nurbs.h"

// Functions that make the display lines of a surface. Others call VN_nurbSrfUpdateLines.

void vn_nurbsSrfDropLines(VN_NurbsSrf *srf); // keeps the bezier patches

// The parameter of a display line, and its index among the lines of its kind
struct vn_LineParameter {
    int slot;
    double value;
};

// Returns the parameters of the lines that cross a direction, in ascending order: `perSpan` lines in each span, and one
// at the end of an open direction
std::vector<vn_LineParameter> vn_nurbsLineParameters(const VN_NurbsDir &dir, int perSpan);

// The samples along a direction, with the weights of the control points. All lines along this direction share them
class vn_NurbsSamples
{
  public:
    vn_NurbsSamples(const VN_NurbsDir &dir, int steps);

    size_t count() const { return params.size(); }
    double parameter(size_t i) const { return params[i]; }
    int span(size_t i) const { return spans[i]; } // counted from 0
    VN_Dvector position(const __VN_NurbsCrv &line, size_t i) const;

    // Returns the first sample after a parameter
    size_t firstAfter(double u) const
    {
        return size_t(std::upper_bound(params.begin(), params.end(), u) - params.begin());
    }

  private:
    int order;
    std::vector<double> params, weights;
    std::vector<int> firsts, spans;
};

// Returns a line with room for this many points, or with none if there is no memory
VN_NurbsLine vn_nurbsNewLine(VN_NurbsLineKind kind, int curve, size_t noPoints);

// Returns all lines of a trimmed surface, except the projected curves
std::vector<VN_NurbsLine> vn_nurbsTrimmedLines(const VN_NurbsSrf &srf);

VN_NurbsLine vn_nurbsProjectedLine(const VN_NurbsSrf &srf, int curve);
