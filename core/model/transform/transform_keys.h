#pragma once

#include "core/system/vector.h"

struct fcurve;
struct VN_Fcvkey;

// Keys of f-curves that the user transforms as he does objects: x is time, y the value.

// Of a whole curve or of its marked keys; factors, or a way in frames and values. False: nothing moved
bool vn_scaleKeys(fcurve *curve, const VN_Vector &factors, bool markedOnly);
bool vn_moveKeys(fcurve *curve, const VN_Vector &delta, bool markedOnly);

void vn_scaleSlopes(VN_Fcvkey &key, float inTime, float inValue); // those that the user set
