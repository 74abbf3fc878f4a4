// Transforming keys of f-curves with the mouse: X is time, Y the value.

#include <cmath>
#include <utility>

#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/model/transform/transform_keys.h"
#include "core/system/status.h"
#include "core/system/vector.h"

// Scales or moves the keys of one curve. Both operations hand a lambda for a single key to a
// shared loop, which skips unmarked keys on request and locked keys in any case. The keys are
// sorted and the curve's range renewed only after the loop, because the lambdas can put times out
// of order while it still runs by index.
static constexpr float STEEPEST = 100000;

// Calls change(key, whether its value may change). A locked key doesn't change.
template <class Change>
static bool changeKeys(fcurve *curve, bool markedOnly, Change change)
{
    bool hasChanged = false;
    for (int i = 0; i < curve->nbKeys; ++i) {
        VN_Fcvkey &key = curve->keys[i];
        if (markedOnly && !key.tag)
            continue;
        if (vn_fkeyType(key) == VN_KEY_LOCKED) {
            VN_displayStatus("Cannot move keyframe value");
            continue;
        }
        change(key, vn_fkeyType(key) == VN_KEY_FREE);
        hasChanged = true;
    }
    if (hasChanged) {
        VN_fcurveSortKeys(curve);
        VN_fcvMinMaxValue(curve);
        vn_fcurveSetChanged(curve);
    }
    return hasChanged;
}

static float scaledSlope(float slope, float inTime, float inValue)
{
    // With all times scaled by 0 the quotient doesn't exist. Otherwise a slope of 4 with inTime 2
    // and inValue 3 becomes 4 * 3 / 2 = 6.
    return inTime != 0 ? slope * inValue / inTime : STEEPEST;
}

void vn_scaleSlopes(VN_Fcvkey &key, float inTime, float inValue)
{
    if (key.interp != VN_INTERP_SPLINE || !(key.slopeFlags & VN_SLOPE_SET_BY_USER))
        return;
    key.leftSlope = scaledSlope(key.leftSlope, inTime, inValue);
    key.rightSlope = scaledSlope(key.rightSlope, inTime, inValue);
    // A negative time factor mirrors the curve, so what came before the key now comes after it.
    if (inTime < 0)
        std::swap(key.leftSlope, key.rightSlope);
}

bool vn_scaleKeys(fcurve *curve, const VN_Vector &factors, bool markedOnly)
{
    return changeKeys(curve, markedOnly, [&](VN_Fcvkey &key, bool hasValue) {
        // If the value is held, factor 1 also lets the slopes change by time alone.
        const float inValue = hasValue ? factors.y : 1;
        key.time *= factors.x;
        key.value *= inValue;
        vn_scaleSlopes(key, factors.x, inValue);
    });
}

bool vn_moveKeys(fcurve *curve, const VN_Vector &delta, bool markedOnly)
{
    return changeKeys(curve, markedOnly, [&](VN_Fcvkey &key, bool hasValue) {
        // Key times are in seconds: at 25 frames per second, 5 frames add 0.2.
        key.time += delta.x / VN_frameRate;
        if (hasValue)
            key.value += delta.y;
    });
}
