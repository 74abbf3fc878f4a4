#pragma once

#include "core/anim/fcurve.h"

// Returns a key with the value and slope of the curve at a time, and with the interpolation that follows. A curve to
// which it is added keeps its shape, as long as the slopes of the neighbouring keys don't change.
VN_Fcvkey vn_keyOnCurve(fcurve *fcv, float time);
