#pragma once

#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/system/vector.h"

// Draws lines on a surface from the images of successive source points.

// Sorts the `count` images of a source point by distance and appends each to the line that it continues. `points`
// receives their positions in space. crossed: the new points are marked VN_TRIM_COMES_IN. If there are fewer or more
// images than lines, images close to each other share a line, unless they are far apart as seen from its end.
void vn_addImageData(VN_TrimStatus *status, int source, int count, const VN_Dpoint2D *uv, VN_DblPnt *points,
                     bool crossed);

// Computes two planes a x + b y + c z + d = 0 whose intersection is the line through `point`. planes: 8 numbers.
// Returns 0 if `direction` is zero.
int vn_divLnTo2Planes(VN_DblPnt point, VN_Dvector direction, float *planes);
