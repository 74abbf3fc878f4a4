#pragma once

#include <vector>

#include "core/system/vector.h"

struct VN_Picture;

// Traces the outlines of the bright areas of a picture, or those of the dark areas if these are smaller in total.
// threshold: brightness from 0 to 1. gap: the most pixels that may be missing in an outline. Points are in pixels, with
// y from 0 at the top down to -height. Each outline is closed: its last point repeats the first
std::vector<std::vector<VN_Vector>> vn_traceContours(const VN_Picture &picture, float threshold, int gap);
