#pragma once

#include <vector>

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// A line that leaves the surface and comes back, or crosses its seam, is in pieces. Along the border they become loops again.

// From where the line comes in to where it goes out, both exactly on the border
using vn_CrossingPiece = std::vector<VN_Dpoint2D>;

// In place of the line: the loops that surround together what is on the left of all its pieces. They turn left, and the first
// one takes the line's place. 0 = done, 1 = there is no room for so many, and the line is as it was
int vn_closePieces(const vn_Border &border, VN_TrimStatus *status, int index,
                   std::vector<vn_CrossingPiece> pieces);

// The points of the line behind its gaps are marked VN_TRIM_COMES_IN. What it surrounds is on its left, on its right with a
// `dir` of 1. As vn_closePieces; 0 also without gaps
int vn_splitAtCrossings(const vn_Border &border, VN_TrimStatus *status, int index);
