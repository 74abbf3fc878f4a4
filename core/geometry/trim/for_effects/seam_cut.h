#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// Cuts a closed line that crosses the seam of U or V, however often, into lines that stay on one side of it. They run along
// the seam, and round the border if the line goes round the surface, and surround together what it surrounds: what is on its
// left, on its right with a `dir` of 1. All turn left; the first one takes the line's place. 0 = done, 1 = there is no room
// for so many, and the line is as it was
int vn_cutSeamCrossU(const vn_Border &border, VN_TrimStatus *status, int index);
int vn_cutSeamCrossV(const vn_Border &border, VN_TrimStatus *status, int index);
