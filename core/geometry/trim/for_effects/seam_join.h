#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// Lines that jump over a seam get a point on each side of it, and two that are halves of one outline become one. A point
// marked VN_TRIM_COMES_IN tells where a line crosses.

// One line that crosses once more than it comes back: points at the seam beside the mark
void vn_fixSeamCrossOne(const vn_Border &border, VN_trimLine *line);

// Two lines of about as many points, one mark in the longer one: joined there. Else they stay
void vn_fixSeamCrossTwo(const vn_Border &border, VN_TrimStatus *status);

// ---- Two lines become the first one, which goes through the second one backwards

// End to end; not with several marks in the second one
void vn_joinTrimLineEnds(const vn_Border &border, VN_TrimStatus *status);

// The second one, closed, opens behind q, and goes into the first one behind p
void vn_spliceTrimLine(const vn_Border &border, VN_TrimStatus *status, VN_trimData *p, VN_trimData *q);

// Between a point and the next one (behind the last, the first): a point on each side of the seam, if the way over it is
// shorter
void vn_seamBridge(const vn_Border &border, VN_trimLine *line, VN_trimData *point);

void vn_reverseTrimLine(VN_trimLine *line); // marks stay, `last` is its end

// Box, and direction unless points are marked or the line goes round the surface. Over seams the short way
void vn_trmCrvBBox(const vn_Border &border, VN_trimLine *line);
