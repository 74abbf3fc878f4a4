#include "core/anim/fcurve.h"

#include <algorithm>
#include <math.h>
#include <stdio.h>

#include "core/anim/fcurve/key_on_curve.h"
#include "core/anim/fcurve_types.h"
#include "core/model/graflist/gprops.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Computes the value of a curve at a time. Each evaluation stores its time, value and segment in the curve, and the
// next search starts at that segment.

// Times that are closer than this are equal.
static constexpr double timeTolerance = 1e-5;

static bool coincide(float a, float b)
{
    return fabs(double(a) - double(b)) < timeTolerance;
}

// --- finding the segment

namespace
{
enum class CurvePart { Nowhere, Before, Inside, After };
}

// Moves a time outside of the keys by the smallest number of periods that puts it between them.
static float intoPeriod(float time, float first, float last)
{
    const float period = last - first;
    const bool before = time < first;
    const auto movedBy = [&](double periods) {
        return before ? time + float(periods) * period : time - float(periods) * period;
    };
    const auto arrives = [&](float moved) { return before ? moved >= first : moved <= last; };

    // The division may be off by one, since the sum is rounded to single precision.
    const double distance = before ? double(first) - time : double(time) - last;
    double periods = std::max(1.0, ceil(distance / period));
    if (periods > 1.0 && arrives(movedBy(periods - 1.0)))
        periods -= 1.0;
    else if (!arrives(movedBy(periods)))
        periods += 1.0;

    // At the border of two periods, the end of the first one counts.
    const float moved = movedBy(periods);
    return moved > first + timeTolerance && moved < last ? moved : last;
}

// Tells where a time lies. For a cycling curve, first moves it between the keys.
static CurvePart locate(const fcurve *fcv, float *time)
{
    const float first = fcv->keys[0].time, last = fcv->keys[fcv->nbKeys - 1].time;
    const bool canCycle = fabs(double(last) - double(first)) > timeTolerance;

    if (*time < first) {
        if (fcv->preExtrap < VN_EXTRAP_CONSTANT || fcv->preExtrap > VN_EXTRAP_CYCLE) {
            vn_printMessage(VN_SEVERITY_ERROR, "Error - fcurvePreValue: illegal extrapolation mode.");
            return CurvePart::Nowhere;
        }
        if (fcv->preExtrap != VN_EXTRAP_CYCLE || !canCycle)
            return CurvePart::Before;
        *time = intoPeriod(*time, first, last);
    }

    if (*time >= last) {
        if (fcv->postExtrap < VN_EXTRAP_CONSTANT || fcv->postExtrap > VN_EXTRAP_CYCLE) {
            vn_printMessage(VN_SEVERITY_ERROR, "Error - fcurvePostValue: illegal extrapolation mode");
            return CurvePart::Nowhere;
        }
        if (fcv->postExtrap != VN_EXTRAP_CYCLE || !canCycle)
            return CurvePart::After;
        if (*time > last)
            *time = intoPeriod(*time, first, last);
    }
    return CurvePart::Inside;
}

// The last key before or at this time. Since time mostly advances by a frame, it first checks the key that was found
// last, and the next one.
static int reachedKey(fcurve *fcv, float time)
{
    const VN_Fcvkey *keys = fcv->keys;
    const int count = fcv->nbKeys;
    const double limit = double(time) + timeTolerance;
    const auto reached = [&](const VN_Fcvkey &key) { return double(key.time) <= limit; };

    int index = fcv->segment;
    const bool near = index >= 0 && index < count && reached(keys[index]);
    if (near && index + 1 < count && reached(keys[index + 1]))
        ++index;
    if (!near || (index + 1 < count && reached(keys[index + 1])))
        index = std::max(0, int(std::partition_point(keys, keys + count, reached) - keys) - 1);

    fcv->segment = index;
    return index;
}

// Finds the time at which the curve is read. Returns false if it can't be read.
static bool startReading(fcurve *fcv, float *time, bool activeRange)
{
    if (!fcv || fcv->nbKeys <= 0 || !fcv->keys)
        return false;

    if (activeRange && !fcv->active)
        *time = 0.0f;
    else if (activeRange && fabs(double(fcv->rangeStart) - double(fcv->rangeEnd)) > timeTolerance)
        *time = *time < fcv->rangeStart ? fcv->rangeStart : *time > fcv->rangeEnd ? fcv->rangeEnd : *time;
    if (!isfinite(*time))
        return false;

    fcv->lastTime = *time;
    return true;
}

// --- numbers

static float segmentValue(const VN_Fcvkey &from, const VN_Fcvkey &to, float time)
{
    const float s = time - from.time;
    if (from.interp == VN_INTERP_LINEAR)
        return from.value + (to.value - from.value) * s / (to.time - from.time);

    // A cubic through both keys with their slopes
    const double h = 1.0 / (to.time - from.time), h2 = h * h, h3 = h2 * h;
    const float s2 = s * s, s3 = s2 * s;
    return float(from.value * (2 * s3 * h3 - 3 * s2 * h2 + 1) + to.value * (3 * s2 * h2 - 2 * s3 * h3) +
                 from.rightSlope * (s3 * h2 - 2 * s2 * h + s) + to.leftSlope * (s3 * h2 - s2 * h));
}

static float segmentSlope(const VN_Fcvkey &from, const VN_Fcvkey &to, float time)
{
    const double length = double(to.time) - from.time;
    if (from.interp == VN_INTERP_CONSTANT || length <= 0)
        return 0;

    const double rise = (double(to.value) - from.value) / length, s = (double(time) - from.time) / length;
    if (from.interp == VN_INTERP_LINEAR)
        return float(rise);
    return float(6 * s * (1 - s) * rise + (3 * s * s - 4 * s + 1) * from.rightSlope +
                 (3 * s * s - 2 * s) * to.leftSlope);
}

// Linear curves continue in the direction of their end segment, others with the slope of the end key.
static float endSlope(const fcurve *fcv, int segment, float keySlope)
{
    const VN_Fcvkey &a = fcv->keys[segment], &b = fcv->keys[segment + 1];
    return fcv->interp == VN_INTERP_LINEAR && b.time != a.time ? (b.value - a.value) / (b.time - a.time)
                                                               : keySlope;
}

static float valueBefore(const fcurve *fcv, float time)
{
    const VN_Fcvkey &first = fcv->keys[0];
    if (fcv->preExtrap != VN_EXTRAP_LINEAR || fcv->nbKeys == 1)
        return first.value;
    return first.value - (first.time - time) * endSlope(fcv, /*segment=*/0, first.leftSlope);
}

static float valueAfter(const fcurve *fcv, float time)
{
    const VN_Fcvkey &last = fcv->keys[fcv->nbKeys - 1];
    if (fcv->postExtrap != VN_EXTRAP_LINEAR || fcv->nbKeys == 1)
        return last.value;
    return last.value + (time - last.time) * endSlope(fcv, fcv->nbKeys - 2, last.rightSlope);
}

float vn_fcurveFloatValue(fcurve *fcv, float time, int activeRange)
{
    if (!startReading(fcv, &time, activeRange))
        return 0.0f;

    switch (locate(fcv, &time)) {
    case CurvePart::Nowhere:
        return 0.0f;
    case CurvePart::Before:
        return fcv->lastValue = valueBefore(fcv, time);
    case CurvePart::After:
        return fcv->lastValue = valueAfter(fcv, time);
    case CurvePart::Inside:
        break;
    }

    // If several keys are at the same time, the first one counts; at the end of a cycle the last.
    const int last = fcv->nbKeys - 1;
    int index = reachedKey(fcv, time);
    while (index > 0 && coincide(time, fcv->keys[index - 1].time) && time < fcv->keys[last].time)
        --index;

    const VN_Fcvkey &key = fcv->keys[index];
    if (index == last || coincide(time, key.time) || key.interp == VN_INTERP_CONSTANT)
        return fcv->lastValue = key.value;
    if (key.interp < VN_INTERP_CONSTANT || key.interp > VN_INTERP_PLATEAU)
        return 0.0f;
    return fcv->lastValue = segmentValue(key, fcv->keys[index + 1], time);
}

VN_Fcvkey vn_keyOnCurve(fcurve *fcv, float time)
{
    VN_Fcvkey key = {};
    VN_fkeyInitialize(&key);
    key.time = time;
    key.value = VN_fcurveValue(fcv, time, VN_READ_ANY_TIME);
    key.slopeFlags = VN_SLOPE_SET_BY_USER;
    key.interp = VN_INTERP_LINEAR; // curves are linear outside of their keys
    if (fcv->nbKeys <= 0)
        return key;

    const CurvePart part = locate(fcv, &time);
    const int last = fcv->nbKeys - 1, index = part == CurvePart::Inside ? reachedKey(fcv, time) : 0;
    if (part == CurvePart::Inside) {
        const int segment = std::min(index, std::max(last - 1, 0));
        key.interp = fcv->keys[segment].interp;
        if (segment < last)
            key.leftSlope = segmentSlope(fcv->keys[segment], fcv->keys[segment + 1], time);
    } else if (part == CurvePart::Before && fcv->preExtrap == VN_EXTRAP_LINEAR && last > 0) {
        key.leftSlope = endSlope(fcv, /*segment=*/0, fcv->keys[0].leftSlope);
    } else if (part == CurvePart::After && fcv->postExtrap == VN_EXTRAP_LINEAR && last > 0) {
        key.leftSlope = endSlope(fcv, last - 1, fcv->keys[last].rightSlope);
    }
    key.rightSlope = key.leftSlope;
    return key;
}

int VN_fcurveIntegerValue(fcurve *fcv, float time, int activeRange, int boolean)
{
    if (!startReading(fcv, &time, activeRange))
        return 0;

    int index = 0;
    switch (locate(fcv, &time)) {
    case CurvePart::Nowhere:
        return 0;
    case CurvePart::Before:
        break;
    case CurvePart::After:
        index = fcv->nbKeys - 1;
        break;
    case CurvePart::Inside:
        index = reachedKey(fcv, time);
        break;
    }

    const float value = fcv->keys[index].value;
    fcv->lastValue = boolean ? float(value > 0) : float(trunc(value + 0.5));
    return int(fcv->lastValue);
}

float VN_fcurveValue(fcurve *fcv, float time, int activeRange)
{
    if (!fcv)
        return 0.0f;

    switch (fcv->type) {
    case VN_FCV_NODE_VISIBLE: // hidden, shown, or either of them for the matte alone
        return float(VN_fcurveIntegerValue(fcv, time, activeRange, !VN_useHiddenForMatte));
    case VN_FCV_LIGHT_VISIBLE:
    case VN_FCV_CAMERA_VISIBLE:
    case VN_FCV_MODEL_ALGORITHM:
    case VN_FCV_ROOT_ATTACHED:
    case VN_FCV_ACTIVATION_CURVE:
    case VN_FCV_BRANCH_VISIBLE:
    case VN_FCV_PLANE_ACTIVE:
        return float(VN_fcurveIntegerValue(fcv, time, activeRange, VN_AS_SWITCH));
    default:
        return vn_fcurveFloatValue(fcv, time, activeRange);
    }
}

float VN_fcurveFrameValue(fcurve *fcv, int frame)
{
    return VN_fcurveValue(fcv, VN_frameToSec(frame), VN_READ_ANY_TIME);
}

void VN_fcvMinMaxValue(fcurve *fcv)
{
    if (!fcv)
        return;

    fcv->minValue = fcv->maxValue = fcv->nbKeys > 0 ? fcv->keys[0].value : 0.0f;
    for (int i = 1; i < fcv->nbKeys; ++i) {
        fcv->minValue = std::min(fcv->minValue, fcv->keys[i].value);
        fcv->maxValue = std::max(fcv->maxValue, fcv->keys[i].value);
    }
}

// --- stepping from key to key

int VN_fcurveNextKey(const fcurve *fcv, int frame, int *next)
{
    if (!fcv || fcv->nbKeys <= 0)
        return 0;

    const VN_Fcvkey *keys = fcv->keys, *end = keys + fcv->nbKeys;
    const VN_Fcvkey *key =
        std::partition_point(keys, end, [&](const VN_Fcvkey &k) { return VN_fkeyFrame(&k) <= frame; });
    while (key != end && vn_fkeyType(*key) == VN_KEY_RAW)
        ++key;
    if (key == end)
        return 0;

    *next = VN_fkeyFrame(key);
    return 1;
}

int VN_fcurvePreviousKey(const fcurve *fcv, int frame, int *previous)
{
    if (!fcv || fcv->nbKeys <= 0)
        return 0;

    const VN_Fcvkey *key = std::partition_point(fcv->keys, fcv->keys + fcv->nbKeys,
                                                [&](const VN_Fcvkey &k) { return VN_fkeyFrame(&k) < frame; });
    while (key != fcv->keys && vn_fkeyType(key[-1]) == VN_KEY_RAW)
        --key;
    if (key == fcv->keys)
        return 0;

    *previous = VN_fkeyFrame(key - 1);
    return 1;
}
