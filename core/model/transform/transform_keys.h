#pragma once

#include "core/system/vector.h"

struct fcurve;
struct VN_Fcvkey;

// The user can transform keys of f-curves like objects: x is time, y the value.

// For a whole curve or its marked keys. `factors` scales and `delta` moves, in frames and values. False: nothing has
// changed
bool vn_scaleKeys(fcurve *curve, const VN_Vector &factors, bool markedOnly);
bool vn_moveKeys(fcurve *curve, const VN_Vector &delta, bool markedOnly);

void vn_scaleSlopes(VN_Fcvkey &key, float inTime, float inValue); // only slopes that the user has set
