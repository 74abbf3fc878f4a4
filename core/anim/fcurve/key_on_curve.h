#pragma once

#include "core/anim/fcurve.h"

// What a curve is at a time, as a key of its own: value, slope, and how the curve goes on from there. A curve that takes
// it in keeps its shape, as long as the keys beside it keep their slopes.
VN_Fcvkey vn_keyOnCurve(fcurve *fcv, float time);
