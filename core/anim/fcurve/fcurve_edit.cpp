/*
 * Changes the times, values and slopes of a curve's keys in place, and switches ranges of on/off
 * curves. Time edits such as vn_fcurveScale first set new times, which may put keys out of order,
 * and then call VN_fcurveSortKeys, which also renews the automatic slopes. Value edits such as
 * fcurveIncValueAfter keep the order and call VN_fcurveDefaultSlope directly. Neither call
 * recomputes slopes of the user, so scaling has to adapt them itself.
 */
#include "core/anim/fcurve.h"

#include <algorithm>
#include <iterator>
#include <math.h>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// Edits of many keys at once. Times have single precision, so results depend on the order of the operations.

static bool isLocked(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_LOCKED;
}

static bool isPathKey(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_PATH;
}

static bool hasKeys(const fcurve *fcv)
{
    return fcv && fcv->keys && fcv->nbKeys > 0;
}

static bool hasUserSlopes(const VN_Fcvkey &key)
{
    return key.slopeFlags & VN_SLOPE_SET_BY_USER;
}

// Slopes are values per second, so those of the user change when the times are stretched. Those of a linear key too,
// since the curve may arrive there from a spline key.
static void stretchSlopes(VN_Fcvkey &key, float factor)
{
    if (!hasUserSlopes(key))
        return;
    // A factor of 2 turns a slope of 10 per second into 5. A factor of 0 would divide by zero, so
    // a fixed steep value is used.
    for (float *slope : {&key.leftSlope, &key.rightSlope})
        *slope = factor == 0.0f ? 100000.0f : *slope / factor;
    // A negative factor mirrors the curve, so the side that arrived at the key now leaves it. With
    // -2, slopes of 4 and 6 become -2 and -3, and after the exchange -3 and -2.
    if (factor < 0)
        std::swap(key.leftSlope, key.rightSlope);
}

static bool isOne(float factor)
{
    return factor > 0.99999 && factor < 1.00001;
}

// --- units and spans

void VN_fcvConvertAngleUnitToDegree(fcurve *fcv)
{
    // The binary search below needs ascending numeric values. A type put in the wrong place may
    // not be found.
    static const int16_t angles[] = {VN_FCV_CAMERA_ROLL,
                                     VN_FCV_FIELD_OF_VIEW,
                                     VN_FCV_SPOT_CONE,
                                     VN_FCV_SPOT_SPREAD,
                                     VN_FCV_TEXTURE2D_ROTATION,
                                     VN_FCV_TEXTURE3D_ANGLE,
                                     VN_FCV_TEXTURE3D_ROTATION_X,
                                     VN_FCV_TEXTURE3D_ROTATION_Y,
                                     VN_FCV_TEXTURE3D_ROTATION_Z,
                                     VN_FCV_NODE_CURVE_FITTING_ROLL,
                                     VN_FCV_BRANCH_CURVE_FITTING_ROLL,
                                     VN_FCV_NODE_SURFACE_FITTING_ROTATION_X,
                                     VN_FCV_NODE_SURFACE_FITTING_ROTATION_Y,
                                     VN_FCV_NODE_SURFACE_FITTING_ROTATION_Z,
                                     VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_X,
                                     VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_Y,
                                     VN_FCV_BRANCH_SURFACE_FITTING_ROTATION_Z,
                                     VN_FCV_WAVE_ROTATION_X,
                                     VN_FCV_WAVE_ROTATION_Y,
                                     VN_FCV_WAVE_ROTATION_Z};
    if (!fcv || !std::binary_search(std::begin(angles), std::end(angles), fcv->type))
        return;

    // Slopes are values per second, so they take the same factor as the values.
    vn_eachKey(fcv, [](VN_Fcvkey &key) {
        for (float *number : {&key.value, &key.leftSlope, &key.rightSlope})
            *number = float(*number * 57.29577951308232);
    });
}

float vn_fcurveDuration(const fcurve *fcv)
{
    // The frame of the last key counts too: at 25 frames per second, keys at 0 and 1 second give
    // 1.04 seconds.
    const float frame = 1.0f / VN_frameRate;
    return hasKeys(fcv) ? frame + (fcv->keys[fcv->nbKeys - 1].time - fcv->keys[0].time) : frame;
}

int fcurveFrameRange(const fcurve *fcv)
{
    return VN_secToFrame(vn_fcurveDuration(fcv));
}

// --- times

// Sets new times for the keys of a range. Returns true if there were any.
template <class Moves, class NewTime>
static bool retimeRange(fcurve *fcv, float from, float to, bool structOnly, Moves moves, NewTime newTime)
{
    if (!hasKeys(fcv))
        return false;

    bool moved = false;
    vn_eachKey(fcv, [&](VN_Fcvkey &key) {
        if (key.time < from || key.time > to || (structOnly && !(key.keyType & VN_KEY_STRUCTURE)) ||
            !moves(key))
            return;
        key.time = newTime(key.time);
        moved = true;
    });

    if (moved)
        VN_fcurveSortKeys(fcv);
    return moved;
}

int VN_fcvMoveKeyTime(fcurve *fcv, float from, float to, float offset, int structOnly)
{
    return retimeRange(
        fcv, from, to, structOnly, [](const VN_Fcvkey &) { return true; },
        [&](float time) { return time + offset; });
}

int vn_fcvScaleKeyTime(fcurve *fcv, float from, float origin, float to, float scale, int structOnly)
{
    // Equals origin + scale * (time - origin), reckoned from the start of the range. With from 2,
    // origin 1 and scale 3, a key at 4 goes to 3 + 1 + 6 = 10.
    return retimeRange(
        fcv, from, to, structOnly, [](const VN_Fcvkey &key) { return !isLocked(key) && !isPathKey(key); },
        [&](float time) { return (from - origin) * scale + origin + scale * (time - from); });
}

int vn_fcvSetKeysOnFrames(fcurve *fcv, float from, float to)
{
    if (!fcv || !fcv->keys)
        return 0;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (key.time >= from && key.time <= to)
            key.time = VN_frameToSec(VN_fkeyFrame(&key));
    });
    // Keys of one frame get exactly equal times from VN_frameToSec, so == finds them. Both stay in
    // the curve.
    const VN_Fcvkey *end = fcv->keys + fcv->nbKeys;
    if (std::adjacent_find<const VN_Fcvkey *>(
            fcv->keys, end, [](const VN_Fcvkey &a, const VN_Fcvkey &b) { return a.time == b.time; }) != end)
        VN_statusDisplayMessage("Keys set to same frame", VN_SEVERITY_WARNING);
    return 1;
}

int vn_fcvFrameStretch(fcurve *fcv, int start, int end, int count, int step, int insert)
{
    if (!hasKeys(fcv) || start >= end || step < 1)
        return 0;

    if (!insert)
        count = -count;
    const float shift = float(count) / VN_frameRate;
    // Each pass starts where the earlier shifts have put the next step, hence step + count.
    // Inserting 2 frames at every 10 from 0 to 20 takes 3 passes, at 0, 12 and 24, which were 0,
    // 10 and 20.
    const int64_t passes = (int64_t(end) - start) / step + 1, advance = int64_t(step) + count;

    int64_t frame = start;
    for (int64_t pass = 0; pass < passes && fcv->nbKeys > 0; ++pass, frame += advance) {
        const float time = float(frame) / VN_frameRate;
        const float last = vn_fcurveLastKey(fcv)->time;
        // When more frames are taken out than a step has, the passes go backwards and may still
        // meet keys.
        if (time > last && advance > 0)
            break;
        // The shift is negative here, so this clears the frames that vanish before later keys move
        // into them. The margin includes a key at `time` and spares one at the end of the gap.
        if (!insert)
            VN_fcurveRemoveKeyBetweenTimes(fcv, /*start=*/0, float(time - 0.00001),
                                           float(time - shift - 0.00001), VN_ALL_KEYS);
        VN_fcvMoveKeyTime(fcv, time, last, shift, VN_ALL_KEYS);
    }

    VN_fcurveDefaultSlope(fcv);
    return 1;
}

fcurve *VN_fcurveOffset(fcurve *fcv, float offset)
{
    if (!hasKeys(fcv))
        return nullptr;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (!isLocked(key))
            key.time += offset;
    });
    VN_fcurveSortKeys(fcv);
    return fcv;
}

fcurve *vn_fcurveScale(fcurve *fcv, float factor)
{
    if (!hasKeys(fcv))
        return nullptr;
    if (isOne(factor))
        return fcv;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (isLocked(key))
            return;
        key.time *= factor;
        stretchSlopes(key, factor);
    });
    VN_fcurveSortKeys(fcv);
    return fcv;
}

void VN_fcurveScaleOrigin(fcurve *fcv, float factor, float origin)
{
    if (!hasKeys(fcv))
        return;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (!isLocked(key) && !isPathKey(key))
            key.time = (key.time - origin) * factor + origin;
        stretchSlopes(key, factor);
    });
    VN_fcurveSortKeys(fcv);
}

fcurve *fcurveSpread(fcurve *fcv, float amount)
{
    if (!hasKeys(fcv) || fcv->nbKeys < 2)
        return nullptr;

    // The shift grows with the index, not the time: 5 keys and an amount of 2 give 0, 0.5, 1, 1.5
    // and 2.
    for (int i = 1; i < fcv->nbKeys; ++i)
        if (!isLocked(fcv->keys[i]))
            fcv->keys[i].time += amount * float(i) / float(fcv->nbKeys - 1);
    VN_fcurveSortKeys(fcv);
    return fcv;
}

// A negative scale exchanges the ends of the range, so keys on both of them must go along, even if their times are
// slightly off.
static bool isInRange(float time, float start, float end, float scale)
{
    const float margin = scale < 0 ? 0.5f / VN_frameRate : 0;
    return time >= start - margin && time < end + margin;
}

float vn_timeOffsetAndScale(float time, float start, float origin, float end, float offset, float scale)
{
    if (isInRange(time, start, end, scale))
        return (start - origin) * scale + origin + scale * (time - start) + offset;
    // Keys outside the range move as a block and keep their distance from it. With start and
    // origin 2, end 4 and scale 2, the range becomes 2 to 6, and a key at 5 goes to 7. With a
    // negative scale, keys before the range follow its former end.
    const bool isBefore = time < start;
    const float former = isBefore ? start : end, now = isBefore == (scale < 0) ? end : start;
    return time + ((now - origin) * scale + origin - former) + offset;
}

void vn_fcurveOffsetAndScale(fcurve *fcv, float start, float origin, float end, float offset, float scale)
{
    if (!hasKeys(fcv))
        return;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (isLocked(key))
            return;

        // This must precede the new time, since the range refers to former times.
        if (isInRange(key.time, start, end, scale))
            stretchSlopes(key, scale);
        key.time = vn_timeOffsetAndScale(key.time, start, origin, end, offset, scale);
    });
    VN_fcurveSortKeys(fcv);
}

// --- values

void fcurveIncValueAfter(fcurve *fcv, const VN_Fcvkey *key, float amount)
{
    if (!hasKeys(fcv))
        return;

    VN_Fcvkey *end = fcv->keys + fcv->nbKeys;
    // Found by address. If the key is null or of another curve, the values of all keys change,
    // otherwise only those after it.
    VN_Fcvkey *next = std::find_if(fcv->keys, end, [&](const VN_Fcvkey &k) { return &k == key; });
    for (next = next == end ? fcv->keys : next + 1; next != end; ++next)
        next->value += amount;
    VN_fcurveDefaultSlope(fcv);
}

void vn_fcurveIncValueAbove(fcurve *fcv, float threshold, float amount)
{
    if (!hasKeys(fcv))
        return;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (key.value > threshold)
            key.value += amount;
    });
    VN_fcurveDefaultSlope(fcv);
}

fcurve *vn_fcurveValScale(fcurve *fcv, float factor, float origin)
{
    if (!hasKeys(fcv) || isOne(factor))
        return fcv;

    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        if (isPathKey(key))
            return;
        key.value = origin + (key.value - origin) * factor;
        // The call below derives the automatic slopes from the new values, so only the user's are
        // scaled.
        if (hasUserSlopes(key)) {
            key.leftSlope *= factor;
            key.rightSlope *= factor;
        }
    });
    VN_fcurveDefaultSlope(fcv);
    return fcv;
}

// --- curves that switch something on and off

static void removeKeysOf(fcurve *fcv, float start, float end)
{
    int first = 0;
    while (first < fcv->nbKeys && fcv->keys[first].time < start)
        ++first;
    int last = first;
    while (last < fcv->nbKeys && fcv->keys[last].time <= end)
        ++last;

    // The removal counts from 1 and includes the last key: indices 2 and 3 are numbers 3 to 4.
    if (last > first)
        vn_fcurveRemoveKeyRange(fcv, first + 1, last, VN_ALL_KEYS);
}

void vn_fcurveActiveRangeSet(fcurve *fcv, float start, float end, int on)
{
    const int inside = on ? 1 : 0, outside = 1 - inside;
    const bool isFirst = fcv->nbKeys > 0 && start <= fcv->keys[0].time; // no key before it holds its value
    // Both decisions read the curve before keys are removed, since that changes its values. The
    // start needs no key if the wanted state already holds just before it.
    const bool startKey =
        isFirst || VN_fcurveIntegerValue(fcv, start - 0.0001f, VN_READ_ANY_TIME, VN_AS_SWITCH) != inside;
    // This key brings back the state after the range. An end of HUGE_VALF leaves the range open.
    const bool endKey =
        end < HUGE_VALF && (VN_fcurveIntegerValue(fcv, end, VN_READ_ANY_TIME, VN_AS_SWITCH) != inside ||
                            (fcv->nbKeys < 1 && outside == 1));

    removeKeysOf(fcv, start, end);
    if (startKey)
        VN_fcurveAddKey(fcv, vn_newKey(start, float(inside), fcv->interp));
    if (endKey)
        VN_fcurveAddKey(fcv, vn_newKey(end, float(outside), fcv->interp));

    // Removes keys that don't change the curve.
    for (int i = 1; i + 1 < fcv->nbKeys;) {
        // Number i + 1 is the key at index i. After a removal i stays, since the next key has
        // moved there: 1, 1, 1, 0 becomes 1, 1, 0.
        const float value = fcv->keys[i].value;
        if (fcv->keys[i - 1].value == value && fcv->keys[i + 1].value == value)
            VN_fcurveRemoveKeyIndex(fcv, i + 1);
        else
            ++i;
    }
}
