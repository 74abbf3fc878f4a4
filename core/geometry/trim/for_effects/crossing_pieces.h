#pragma once

#include <vector>

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// A line that leaves the surface and comes back, or crosses its seam, is in pieces. These functions join the pieces
// along the border to closed loops.

// The points from where the line enters the surface to where it leaves, both exactly on the border
using vn_CrossingPiece = std::vector<VN_Dpoint2D>;

// Replaces the line by loops that together enclose the region to the left of all its pieces. The loops turn left, and
// the first takes the line's index. Returns 0: done; 1: more than vn_mostTrimLines loops, or no memory; the line is
// unchanged.
int vn_closePieces(const vn_Border &border, VN_TrimStatus *status, int index,
                   std::vector<vn_CrossingPiece> pieces);

// Does the same for a line whose gaps are marked: the point after each gap has VN_TRIM_COMES_IN. The line encloses the
// region on its left, or on its right if `dir` is 1. Returns the same as vn_closePieces, and 0 if the line has no gaps.
int vn_splitAtCrossings(const vn_Border &border, VN_TrimStatus *status, int index);
