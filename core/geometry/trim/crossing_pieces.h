#pragma once

#include "core/geometry/trim/border_edges.h"

struct VN_TrimStatus;

// A line that leaves the surface and comes back several times surrounds several pieces of it. Its points before a crossing
// are marked 0x200, those behind one 0x100, and its `dir` is set: the border closes each piece on the side that it surrounds.

// The points behind `before` up to `out` become a line of their own, closed along the border from `from` to `to`, where they
// go out and come in, and turned left. Null: there is no room for another line, and this one is as it was
VN_trimLine *vn_extractCrossPiece(const vn_Border &border, VN_TrimStatus *status, int index,
                                  VN_trimData *before, VN_trimData *out, VN_Dpoint2D from, VN_Dpoint2D to);

// Every piece becomes a line; the one that the first point lies in stays. 0 = done, 1 = no room, the line is as it was
int vn_splitAtCrossings(const vn_Border &border, VN_TrimStatus *status, int index);
