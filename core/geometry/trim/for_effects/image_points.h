#pragma once

#include "core/geometry/trim/for_effects/trim_status.h"
#include "core/system/vector.h"

// Lines on a surface that grow by the images of one point after the other.

// The `count` images of a point of `sourcePoints`, nearest first, each to the line that it goes on; `points` gets where they
// lie. Those added are marked as behind a crossing if `crossed`, and counted. With fewer or more images than lines, images that
// lie together share a line, unless they are far apart as seen from its end
void vn_addImageData(VN_TrimStatus *status, int source, int count, const VN_Dpoint2D *uv, VN_DblPnt *points,
                     bool crossed);

// Two planes a x + b y + c z + d = 0 that meet in the line through `point`: 8 numbers. 0 = it has no direction
int vn_divLnTo2Planes(VN_DblPnt point, VN_Dvector direction, float *planes);
