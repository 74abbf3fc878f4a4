#pragma once

#include "core/geometry/trim/for_effects/border_edges.h"

struct VN_TrimStatus;

// Adds points on both sides of a seam to lines that jump over it, and joins two lines that are halves of one outline.
// The mark VN_TRIM_COMES_IN tells where a line crosses.

// For a single line with one mark that crosses the seam once elsewhere: adds points at the seam before the mark.
void vn_fixSeamCrossOne(const vn_Border &border, VN_trimLine *line);

// Joins two lines at the mark of the longer one. They stay separate if their numbers of points differ by more than 2 or
// if the longer one doesn't have exactly one mark.
void vn_fixSeamCrossTwo(const vn_Border &border, VN_TrimStatus *status);

// ---- Join two lines: the second is appended to the first in reverse order

// Joins the lines end to end. Does nothing if the second line has several marks.
void vn_joinTrimLineEnds(const vn_Border &border, VN_TrimStatus *status);

// Opens the second line, which is closed, after its point q, and inserts it into the first line after p.
void vn_spliceTrimLine(const vn_Border &border, VN_TrimStatus *status, VN_trimData *p, VN_trimData *q);

// Adds a point on each side of the seam between `point` and the next one (after the last point: the first), if the way
// across the seam is the shorter one.
void vn_seamBridge(const vn_Border &border, VN_trimLine *line, VN_trimData *point);

void vn_reverseTrimLine(VN_trimLine *line); // points keep their marks; `last` is set to the end

// Updates the bounding box. Updates the direction too, unless points are marked or the line goes around the surface.
// Steps longer than half the range count as crossing the seam.
void vn_trmCrvBBox(const vn_Border &border, VN_trimLine *line);
