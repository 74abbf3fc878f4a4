#pragma once

#include <vector>

#include "core/geometry/trim/trim.h"

// The images of the curve on the surface. False, after a message, when it cannot be projected
bool vn_projectCurve(const Trim &trim, std::vector<CurveOrient> *images);
