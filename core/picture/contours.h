#pragma once

#include <vector>

#include "core/system/vector.h"

struct VN_Picture;

// The outlines of what is bright, or dark, in a picture: of whichever covers less of it. threshold: of brightness, 0 to 1.
// gap: so many pixels may be missing in a line. Points are pixels, y downwards from 0 at the top to -height; each outline
// is closed, its last point repeats the first
std::vector<std::vector<VN_Vector>> vn_traceContours(const VN_Picture &picture, float threshold, int gap);
