#pragma once

#include <vector>

#include "core/anim/fcurve.h"

// Makes a key for each frame, for sampled or plotted values. Calls value(frame) in ascending order. Linear keys get
// slopes with which they stay linear when slopes are computed again
template <class Value>
std::vector<VN_Fcvkey> vn_frameKeys(int first, int last, int keyType, int interp, Value value)
{
    std::vector<VN_Fcvkey> keys;
    for (int frame = first; frame <= last; ++frame) {
        VN_Fcvkey key = {};
        VN_fkeyInitialize(&key);
        key.time = VN_frameToSec(frame);
        key.value = value(frame);
        key.interp = int16_t(interp);
        key.slopeFlags = interp == VN_INTERP_LINEAR ? VN_SLOPE_SET_BY_USER : 0;
        key.keyType = int16_t(keyType);
        keys.push_back(key);
    }
    return keys;
}

// Replaces all keys of the curve. False: no memory, and the former keys stay
bool vn_fcurveReplaceKeys(fcurve *fcv, const std::vector<VN_Fcvkey> &keys);
