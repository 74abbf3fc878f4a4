#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// Cuts a closed line that crosses the seam of u or v into lines that stay on one side of it. These run along the seam,
// and around the border if the line goes around the surface. Together they enclose the same region as the line: the one
// on its left, or on its right if `dir` is 1. All of them turn left, and the first takes the line's index. Returns 0:
// done; 1: more than vn_mostTrimLines lines, or no memory; the line is unchanged.
int vn_cutSeamCrossU(const vn_Border &border, VN_TrimStatus *status, int index);
int vn_cutSeamCrossV(const vn_Border &border, VN_TrimStatus *status, int index);
