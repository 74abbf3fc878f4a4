// Makes new keys from the values of a curve: one for each frame, or as few as describe it.

#include "core/anim/fcurve.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <string.h>
#include <vector>

#include "core/anim/fcurve/frame_keys.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/geometry/fitting.h"
#include "core/geometry/spline.h"
#include "core/model/history.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"

bool vn_fcurveReplaceKeys(fcurve *fcv, const std::vector<VN_Fcvkey> &keys)
{
    if (!vn_fcurveSetKeys(fcv, keys.data(), int(keys.size())))
        return false;

    VN_fcurveDefaultSlope(fcv);
    VN_fcvMinMaxValue(fcv);
    return true;
}

void vn_convertToRawFcurve(fcurve *fcv)
{
    if (!fcv || fcv->nbKeys <= 0)
        return;

    const int start = std::min(VN_fkeyFrame(&fcv->keys[0]), VN_frameStart);
    const int end = std::max(VN_fkeyFrame(vn_fcurveLastKey(fcv)), VN_frameEnd);
    vn_fcurveReplaceKeys(fcv, vn_frameKeys(start, end, VN_KEY_RAW, VN_INTERP_LINEAR,
                                           [=](int frame) { return VN_fcurveFrameValue(fcv, frame); }));
}

// --- removing keys that the curve doesn't need

// The cubic between two keys, whatever their interpolation is
static float hermite(const VN_Fcvkey &a, const VN_Fcvkey &b, float time)
{
    const float d = b.time - a.time, u = (time - a.time) / d, u2 = u * u, u3 = u2 * u;
    return a.value * (2 * u3 - 3 * u2 + 1) + b.value * (3 * u2 - 2 * u3) +
           a.rightSlope * d * (u3 - 2 * u2 + u) + b.leftSlope * d * (u3 - u2);
}

static float hermiteSlope(const VN_Fcvkey &a, const VN_Fcvkey &b, float time)
{
    const float d = b.time - a.time, u = (time - a.time) / d;
    return (a.value - b.value) * 6 * (u * u - u) / d + a.rightSlope * (3 * u * u - 4 * u + 1) +
           b.leftSlope * (3 * u * u - 2 * u);
}

// Whether the curve stays within the tolerance without b, checked every 0.03 seconds
static bool isRedundant(const VN_Fcvkey &a, const VN_Fcvkey &b, const VN_Fcvkey &c, float tolerance)
{
    if (a.interp == VN_INTERP_CONSTANT || b.interp == VN_INTERP_CONSTANT)
        return a.interp == b.interp && std::fabs(a.value - b.value) < tolerance;

    constexpr float STEP = 0.03f;
    const float difference = hermite(a, c, b.time) - b.value;
    if (!(std::fabs(difference) < tolerance))
        return false;

    // Between two keys the difference is a cubic that is level at the outer key. If its Bezier points are within the
    // tolerance, the whole cubic is, and long stretches needn't be checked again for each key.
    const auto keeps = [&](const VN_Fcvkey &from, const VN_Fcvkey &to, float innerSlope, float width) {
        const float handle = difference + (hermiteSlope(a, c, b.time) - innerSlope) * width / 3;
        if (std::fabs(handle) < tolerance)
            return true;
        for (int i = 1, count = int((to.time - from.time) / STEP); i <= count; ++i) {
            const float time = from.time + STEP * float(i);
            if (!(std::fabs(hermite(from, to, time) - hermite(a, c, time)) < tolerance))
                return false;
        }
        return true;
    };
    return keeps(a, b, b.leftSlope, a.time - b.time) && keeps(b, c, b.rightSlope, c.time - b.time);
}

// The key with the slopes that a curve would compute between these neighbours; null: no neighbour on that side
static VN_Fcvkey withNewSlopes(const VN_Fcvkey *before, const VN_Fcvkey &key, const VN_Fcvkey *after)
{
    VN_Fcvkey around[3];
    int count = 0;
    if (before)
        around[count++] = *before;
    const int index = count;
    around[count++] = key;
    if (after)
        around[count++] = *after;

    fcurve window = {};
    window.keys = around;
    window.nbKeys = count;
    VN_fcnManageSlope(&window, index);
    return around[index];
}

// Whether the curve from a to c also stays near the keys between them that were removed before: each removal may change
// it by the tolerance, which would add up. Of many keys only some are checked.
static bool isNearRemoved(const VN_Fcvkey &a, const VN_Fcvkey *removed, const VN_Fcvkey *c, float tolerance)
{
    if (a.interp == VN_INTERP_CONSTANT)
        return true; // each of them was compared with a
    const ptrdiff_t step = (c - removed) / 16 + 1;
    for (; removed < c; removed += step)
        if (!(std::fabs(hermite(a, *c, removed->time) - removed->value) < tolerance))
            return false;
    return true;
}

void vn_cleanEFcurveKeys(fcurve *fcv, float tolerance)
{
    if (!fcv)
        return;

    std::vector<VN_Fcvkey> kept;
    VN_Fcvkey *const end = fcv->keys + fcv->nbKeys, *removed = fcv->keys;
    for (VN_Fcvkey *key = fcv->keys; key != end; ++key) {
        if (kept.empty() || key + 1 == end || !isRedundant(kept.back(), *key, key[1], tolerance) ||
            !isNearRemoved(kept.back(), removed, key + 1, tolerance)) {
            kept.push_back(*key);
            removed = key + 1;
            continue;
        }
        VN_Fcvkey &left = kept.back();
        left = withNewSlopes(kept.size() > 1 ? &left - 1 : nullptr, left, key + 1);
        key[1] = withNewSlopes(&left, key[1], key + 2 != end ? key + 2 : nullptr);
    }

    for (VN_Fcvkey &key : kept)
        vn_fkeySetType(key, VN_KEY_FREE);
    vn_fcurveReplaceKeys(fcv, kept);
}

// --- fewer keys through a fit

// The slope at one end of a Bezier piece, whose other points follow in order. A handle can be without length; the next
// point then tells the direction.
static float slopeAt(const VN_Vector &end, const VN_Vector &handle, const VN_Vector &otherHandle,
                     const VN_Vector &otherEnd)
{
    constexpr float NO_LENGTH = 1e-4f;
    const VN_Vector *to = &handle;
    for (const VN_Vector *next : {&otherHandle, &otherEnd})
        if (length(*to - end) < NO_LENGTH)
            to = next;
    return (to->y - end.y) / (to->x - end.x);
}

static VN_Fcvkey cubicKey(float time, float value)
{
    VN_Fcvkey key = {};
    VN_fkeyInitialize(&key);
    key.time = time;
    key.value = value;
    key.interp = VN_INTERP_SPLINE;
    key.slopeFlags = VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER;
    return key;
}

static VN_Fcvkey keyOfFit(const VN_Spline &fit, int index)
{
    const VN_SplineKey *point = &fit.keys[index];
    VN_Fcvkey key = cubicKey(point->position.x, point->position.y);
    if (index > 0)
        key.leftSlope = slopeAt(point->position, point->inHandle, point[-1].outHandle, point[-1].position);
    if (index < fit.nbKey - 1)
        key.rightSlope = slopeAt(point->position, point->outHandle, point[1].inHandle, point[1].position);
    return key;
}

// A former key between two others, with the slope from the one to the other
static VN_Fcvkey smoothKey(const VN_Fcvkey *former)
{
    VN_Fcvkey key = cubicKey(former->time, former->value);
    key.leftSlope = key.rightSlope =
        (former[1].value - former[-1].value) / (former[1].time - former[-1].time);
    return key;
}

namespace
{
struct Nearness {
    float atFrames, between; // how far a new curve may be from the former one
};
} // namespace

// Whether the cubic between two new keys runs along the curve: at its keys from `first` to `last`, and at each frame.
// Between frames it only mustn't swing out, as it would beside a step.
static bool isNear(fcurve *fcv, const VN_Fcvkey *first, const VN_Fcvkey *last, const VN_Fcvkey &from,
                   const VN_Fcvkey &to, const Nearness &nearness)
{
    constexpr float STEEPEST = 6000; // value per second
    if (!(std::fabs(from.rightSlope) < STEEPEST && std::fabs(to.leftSlope) < STEEPEST))
        return false;

    const auto isNearAt = [&](float time, float value, float distance) {
        return std::fabs(hermite(from, to, time) - value) < distance;
    };
    for (const VN_Fcvkey *key = first + 1; key < last; ++key)
        if (!isNearAt(key->time, key->value, nearness.atFrames))
            return false;

    float former = first->value, formerTime = first->time;
    for (int frame = VN_fkeyFrame(first) + 1; formerTime < last->time; ++frame) {
        const bool isInside = frame < VN_fkeyFrame(last);
        const float time = isInside ? VN_frameToSec(frame) : last->time;
        const float value = isInside ? vn_fcurveFloatValue(fcv, time, VN_READ_ANY_TIME) : last->value;
        if ((isInside && !isNearAt(time, value, nearness.atFrames)) ||
            !isNearAt((formerTime + time) / 2, (former + value) / 2, nearness.between))
            return false;
        former = value;
        formerTime = time;
    }
    return true;
}

// Makes the curve between two new keys the same as between these former ones. Lines become cubics too.
static void keepSegment(const VN_Fcvkey &formerFrom, const VN_Fcvkey &formerTo, VN_Fcvkey &from,
                        VN_Fcvkey &to)
{
    const bool isLine = formerFrom.interp == VN_INTERP_LINEAR && formerTo.time > formerFrom.time;
    const float rise = isLine ? (to.value - from.value) / (to.time - from.time) : 0;
    from.interp = isLine ? int16_t(VN_INTERP_SPLINE) : formerFrom.interp;
    from.rightSlope = isLine ? rise : formerFrom.rightSlope;
    to.leftSlope = isLine ? rise : formerTo.leftSlope;
}

// Fits times and values as x and y of a curve. There handles can have any length, but those of an f-curve always reach
// over a third of the time. Where the f-curve would therefore leave its former course, as at steps, the former keys
// stay.
static std::vector<VN_Fcvkey> fittedKeys(fcurve *fcv, double tolerance)
{
    std::vector<VN_DblPnt> points;
    for (int i = 0; i < fcv->nbKeys; ++i)
        points.push_back({fcv->keys[i].time, fcv->keys[i].value, 0});

    VN_Spline *fitted = VN_splineAllocate();
    if (!fitted)
        return {};
    fitted->type = VN_SPLINETYPE_BEZIER;
    VN_splineUpdateMatrix(fitted);
    {
        const TemporaryValue result(VN_cBez, fitted);
        VN_fitBezCurve(points.data(), int(points.size()), tolerance);
    }

    VN_fcvMinMaxValue(fcv);
    const float distance = float(std::sqrt(tolerance));
    const Nearness nearness = {distance, std::max(distance, 0.01f * (fcv->maxValue - fcv->minValue))};
    std::vector<VN_Fcvkey> keys;
    if (fitted->nbKey > 0)
        keys.push_back(keyOfFit(*fitted, /*index=*/0));
    const VN_Fcvkey *first = fcv->keys, *const end = first + fcv->nbKeys;
    for (int i = 1; i < fitted->nbKey; ++i) {
        const VN_Fcvkey next = keyOfFit(*fitted, i);
        const VN_Fcvkey *last = std::find_if(first + 1, end - 1, [&](const VN_Fcvkey &key) {
            return key.time == next.time && key.value == next.value;
        });
        const bool fits = isNear(fcv, first, last, keys.back(), next, nearness);
        for (const VN_Fcvkey *key = fits ? last : first + 1; key <= last; ++key) {
            VN_Fcvkey to = key == last ? next : smoothKey(key);
            if (!fits && !isNear(fcv, key - 1, key, keys.back(), to, nearness))
                keepSegment(key[-1], key[0], keys.back(), to);
            keys.push_back(to);
        }
        first = last;
    }
    VN_splineDispose(&fitted);
    return keys;
}

int vn_fitSplineToFcurve(fcurve *fcv, int mode, double tolerance)
{
    if (!fcv || !fcv->keys)
        return 0;

    std::vector<VN_Fcvkey> keys(fcv->keys, fcv->keys + fcv->nbKeys);
    if (mode == VN_FIT_LINES)
        for (VN_Fcvkey &key : keys)
            key.interp = VN_INTERP_LINEAR;
    if (mode == VN_FIT_BEZIER && keys.size() > 1)
        keys = fittedKeys(fcv, tolerance);
    if (keys.empty())
        return 0;

    // The curve editor can restore the former keys.
    VN_fcvSnapshot(fcv);
    return vn_fcurveReplaceKeys(fcv, keys);
}
