/*
 * Stores the keys of a curve in an array ordered by time, and keeps their slopes up to date. A new
 * key goes through VN_fcurveAddKeyAfter, which finds a key on the same frame to overwrite or opens
 * a slot, and then through VN_fcurveInitKey, which fills the slot and renews the slopes around it.
 * The searches are binary, so code that changes times directly must restore the order, as
 * VN_fcurveSortKeys does. Adding or removing keys moves others in memory, so pointers to them
 * don't last.
 */
#include "core/anim/fcurve.h"

#include <algorithm>
#include <math.h>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

// Adding keys to a curve, changing their times and finding them. Two keys are never on the same frame: their distance
// is larger than the key tolerance.

int32_t VN_keyTypePropagMode;

// The room of the array isn't stored but follows from the count: it grows when the count is a
// multiple of this. Code that allocates keys must therefore round up in the same way, or openSlot
// would write past the end.
static constexpr int roomStep = 8;

static int clampedIndex(const fcurve *fcv, int start)
{
    return std::max(0, std::min(start, fcv->nbKeys - 1));
}

// The first key, from `start` on, that is on the frame of this time, within the tolerance, or later.
static int firstNear(const fcurve *fcv, int start, float time)
{
    const float frame = VN_secAsFrame(time);
    const VN_Fcvkey *keys = fcv->keys;
    const VN_Fcvkey *match =
        std::partition_point(keys + start, keys + fcv->nbKeys, [&](const VN_Fcvkey &key) {
            // True for keys clearly before the frame. With a tolerance of 0.1, a key at frame 10
            // is still found for 10.05, but not for 10.2.
            return frame - VN_secAsFrame(key.time) > VN_glbAnim.keyTolerance;
        });
    return int(match - keys);
}

static bool sameFrame(const VN_Fcvkey &key, float time)
{
    return fabsf(VN_secAsFrame(key.time) - VN_secAsFrame(time)) <= VN_glbAnim.keyTolerance;
}

static int firstLater(const fcurve *fcv, int start, float time)
{
    const VN_Fcvkey *keys = fcv->keys;
    // Keys at exactly this time are passed over, so a new key goes behind them.
    const VN_Fcvkey *match = std::partition_point(keys + start, keys + fcv->nbKeys,
                                                  [&](const VN_Fcvkey &key) { return key.time <= time; });
    return int(match - keys);
}

// --- adding

// Makes room for a key at this time and returns its index. -1: no memory, and the curve is unchanged.
static int openSlot(fcurve *fcv, float time)
{
    if (fcv->nbKeys % roomStep == 0) {
        auto *keys = static_cast<VN_Fcvkey *>(
            VN_realloc(fcv->keys, (size_t(fcv->nbKeys) + roomStep) * sizeof(VN_Fcvkey)));
        if (!keys)
            return -1;
        fcv->keys = keys;
    }

    const int slot = firstLater(fcv, /*start=*/0, time);
    // The ranges overlap and the keys move up, so the copy has to start at the end.
    std::copy_backward(fcv->keys + slot, fcv->keys + fcv->nbKeys, fcv->keys + fcv->nbKeys + 1);
    ++fcv->nbKeys;
    return slot;
}

static bool mayReplace(const VN_Fcvkey &key)
{
    if (vn_fkeyType(key) != VN_KEY_LOCKED) {
        VN_statusDisplayMessage("Overlapping keys, new one replaces old.", VN_SEVERITY_STATUS);
        return true;
    }
    return VN_dialogRequest2("Do you want to replace the locked key?", "", "", "No", "Yes") != 0;
}

int VN_fcurveAddKey(fcurve *fcv, VN_Fcvkey *key)
{
    return VN_fcurveAddKeyAfter(fcv, key, /*start=*/0, /*ask=*/1);
}

// Takes over the key, which must come from malloc: it is freed on failure here and on success in
// VN_fcurveInitKey. Returns the index, or -1.
int VN_fcurveAddKeyAfter(fcurve *fcv, VN_Fcvkey *key, int start, int ask, int setTime)
{
    if (!key)
        return -1;
    if (!fcv) {
        free(key);
        return -1;
    }

    // Only keys from `start` on are compared, so it mustn't lie behind a key on the same frame.
    int slot = fcv->nbKeys > 0 ? firstNear(fcv, clampedIndex(fcv, start), key->time) : 0;
    bool replacesLocked = false;
    if (slot < fcv->nbKeys && sameFrame(fcv->keys[slot], key->time)) {
        if (ask && !mayReplace(fcv->keys[slot])) {
            free(key);
            return -1;
        }
        // The lock passes to the new key only if the user was asked. Without `ask` the locked key
        // is simply overwritten.
        replacesLocked = ask && vn_fkeyType(fcv->keys[slot]) == VN_KEY_LOCKED;
    } else {
        slot = openSlot(fcv, key->time);
        if (slot < 0) {
            free(key);
            return -1;
        }
        // The slot still holds a copy of another key, so its time can't be kept.
        setTime = 1;
    }

    VN_fcurveInitKey(fcv, key, slot, replacesLocked, setTime);
    vn_fcurveSetChanged(fcv);
    return slot;
}

void VN_fcurveInitKey(fcurve *fcv, VN_Fcvkey *key, int slot, int replaceKeyframe, int setTime)
{
    VN_Fcvkey &entered = fcv->keys[slot];
    const float formerTime = entered.time;
    entered = *key;
    entered.owner = fcv;
    if (!setTime)
        entered.time = formerTime;
    if (VN_keyTypePropagMode)
        entered.keyType |= VN_KEY_PROPAGATED;
    if (replaceKeyframe)
        entered.keyType = int16_t((entered.keyType & VN_KEY_MARKS) | VN_KEY_LOCKED);

    fcv->segment = slot;
    // The limits only widen here, even if the replaced key was an extreme.
    fcv->minValue = std::min(fcv->minValue, entered.value);
    fcv->maxValue = std::max(fcv->maxValue, entered.value);
    // Automatic slopes of the neighbours depend on this key. At the ends of the curve an index is
    // out of range, which VN_fcnManageSlope ignores.
    for (int index : {slot, slot - 1, slot + 1})
        VN_fcnManageSlope(fcv, index);
    free(key);
}

bool vn_fcurveSetKeys(fcurve *fcv, const VN_Fcvkey *keys, int count)
{
    // The copy is made before the old array is freed, so `keys` may point into it, and without
    // memory the curve stays as it was.
    VN_Fcvkey *copies = nullptr;
    if (count > 0) {
        // Rounds up to whole steps: 9 keys get room for 16.
        const size_t room = (size_t(count) + roomStep - 1) / roomStep * roomStep;
        copies = static_cast<VN_Fcvkey *>(VN_calloc(room, sizeof(VN_Fcvkey)));
        if (!copies)
            return false;
        std::copy_n(keys, count, copies);
    }

    free(fcv->keys);
    fcv->keys = copies;
    fcv->nbKeys = count;
    // VN_fkeySetTime works on the owner, so copies from another curve must not keep theirs.
    for (int i = 0; i < count; ++i)
        copies[i].owner = fcv;
    return true;
}

bool vn_fcurveAddDisplaced(fcurve *fcv, const VN_Fcvkey *keys, int count)
{
    if (count <= 0)
        return true;
    const size_t room = size_t(fcv->nbDisplaced) + size_t(count);
    auto *displaced = static_cast<VN_Fcvkey *>(VN_realloc(fcv->displaced, room * sizeof(VN_Fcvkey)));
    if (!displaced)
        return false;

    std::copy_n(keys, count, displaced + fcv->nbDisplaced);
    fcv->displaced = displaced;
    fcv->nbDisplaced = int32_t(room);
    return true;
}

// --- finding

VN_Fcvkey *VN_fcurveKey(fcurve *fcv, int number)
{
    if (number < 1 || number > fcv->nbKeys) {
        vn_printMessage(VN_SEVERITY_ERROR, "Fatal Error: fcurveKey, index out of range %d (1, %d)", number,
                        fcv->nbKeys);
        return nullptr;
    }
    return &fcv->keys[number - 1];
}

VN_Fcvkey *vn_fcurveLastKey(fcurve *fcv)
{
    return fcv->nbKeys > 0 ? &fcv->keys[fcv->nbKeys - 1] : nullptr;
}

int VN_fcurveFindKey(fcurve *fcv, int start, float time)
{
    if (!fcv || fcv->nbKeys <= 0)
        return -1;

    start = clampedIndex(fcv, start);
    const int index = firstNear(fcv, start, time);
    if (index < fcv->nbKeys && sameFrame(fcv->keys[index], time))
        return index;
    // Without a key on the frame, the one before it counts: with keys at frames 0, 10 and 20,
    // frame 15 gives index 1. Searching from index 2 gives -1, since earlier keys are ignored.
    return index > start ? index - 1 : -1;
}

int VN_fcvKeyTimeGreaterThan(fcurve *fcv, int start, float time)
{
    if (!fcv)
        return -1;
    return fcv->nbKeys > 0 ? firstLater(fcv, clampedIndex(fcv, start), time) : 0;
}

VN_Fcvkey *VN_fcvGetKeyFrame(fcurve *fcv, float time)
{
    if (!fcv || fcv->nbKeys <= 0)
        return nullptr;

    const float tolerance = VN_glbAnim.keyTolerance / VN_frameRate;
    VN_Fcvkey *end = fcv->keys + fcv->nbKeys;
    VN_Fcvkey *key =
        std::partition_point(fcv->keys, end, [&](const VN_Fcvkey &k) { return time - k.time > tolerance; });
    return key != end && fabsf(time - key->time) <= tolerance ? key : nullptr;
}

void vn_fcurveSnapKey(fcurve *fcv, int frame)
{
    const float time = VN_frameToSec(frame);
    VN_Fcvkey *end = fcv->keys + fcv->nbKeys, *nearest = nullptr;
    VN_Fcvkey *key =
        std::partition_point(fcv->keys, end, [=](const VN_Fcvkey &k) { return VN_fkeyFrame(&k) < frame; });
    // Several keys can round to this frame. Only the nearest moves, so none lies between it and
    // its new time, and the order holds.
    for (; key != end && VN_fkeyFrame(key) == frame; ++key)
        if (!nearest || fabsf(key->time - time) < fabsf(nearest->time - time))
            nearest = key;
    if (nearest)
        nearest->time = time;
}

// --- changing times and values in place

void VN_fkeySetTime(VN_Fcvkey *key, float time)
{
    fcurve *fcv = key->owner;
    if (!fcv) {
        key->time = time;
        return;
    }

    // Both copies are made before the removal, which overwrites the array element. Afterwards
    // `key` may point to a different key or past the last one.
    VN_Fcvkey former = *key;
    VN_Fcvkey *moved = VN_fkeyCopy(key);
    if (!moved)
        return;
    moved->time = time;
    VN_fcurveRemoveKeyIndex(fcv, int(key - fcv->keys) + 1);

    // If the key is refused, it goes back to its former time, where no other key is.
    if (VN_fcurveAddKey(fcv, moved) < 0)
        VN_fcurveAddKeyAfter(fcv, VN_fkeyCopy(&former));
}

void VN_fkeySetValue(VN_Fcvkey *key, float value)
{
    key->value = value;
    if (key->owner)
        VN_fcurveDefaultSlope(key->owner);
}

static bool clearlyEarlier(const VN_Fcvkey &a, const VN_Fcvkey &b)
{
    // Not transitive: 1.0 and 1.000008 count as equal, and so do 1.000008 and 1.000016, but 1.0 is
    // earlier than 1.000016.
    return double(a.time) + 1e-5 < double(b.time);
}

// A merge sort, since keys at nearly the same time keep their order, and this relation isn't a valid order for
// std::sort.
static void mergeSort(VN_Fcvkey *keys, VN_Fcvkey *spare, int count)
{
    // The spare array needs room for half of the keys, rounded down, since only the left half is
    // copied out.
    if (count < 2)
        return;

    const int half = count / 2;
    mergeSort(keys, spare, half);
    mergeSort(keys + half, spare, count - half);

    std::copy_n(keys, half, spare);
    const VN_Fcvkey *left = spare, *leftEnd = spare + half, *right = keys + half, *rightEnd = keys + count;
    // On a tie the left key goes first, which keeps the order. Once the left half is used up, the
    // remaining right keys are already in place.
    for (VN_Fcvkey *out = keys; left != leftEnd; ++out)
        *out = right != rightEnd && clearlyEarlier(*right, *left) ? *right++ : *left++;
}

void VN_fcurveSortKeys(fcurve *fcv)
{
    if (!fcv || fcv->nbKeys < 2)
        return;

    bool inOrder = true;
    for (int i = 1; i < fcv->nbKeys && inOrder; ++i)
        inOrder = !clearlyEarlier(fcv->keys[i], fcv->keys[i - 1]);
    if (!inOrder) {
        std::vector<VN_Fcvkey> spare(size_t(fcv->nbKeys / 2));
        mergeSort(fcv->keys, spare.data(), fcv->nbKeys);
    }

    // Needed even if the order was right, since callers have changed times.
    VN_fcurveDefaultSlope(fcv);
}

// --- slopes

static float slopeBetween(const VN_Fcvkey &a, const VN_Fcvkey &b)
{
    return b.time != a.time ? (b.value - a.value) / (b.time - a.time) : 0.0f;
}

// Whether the curve must be level at this key: it is an extreme, or nearly equals a neighbour.
static bool isPlateau(const VN_Fcvkey &previous, const VN_Fcvkey &key, const VN_Fcvkey &next)
{
    // One percent of the value: at 100, a neighbour at 99.5 makes the key level. At 0 only an
    // equal neighbour is that near.
    const float tolerance = float(fabs(key.value * 0.01));
    const float fromPrevious = key.value - previous.value, fromNext = key.value - next.value;
    return fabsf(fromPrevious) <= tolerance || fabsf(fromNext) <= tolerance ||
           (fromPrevious > 0.0001 && fromNext > 0.0001) || (fromPrevious < -0.0001 && fromNext < -0.0001);
}

// The key after this one; null: none. A simulation leaves the animation before it as it is: its keys don't count, but
// those of the user that they have displaced.
static const VN_Fcvkey *nextOfUser(const fcurve *fcv, const VN_Fcvkey *key)
{
    const VN_Fcvkey *end = fcv->keys + fcv->nbKeys, *next = key + 1;
    if (next != end && !vn_fkeyIsSimulated(*next))
        return next;

    next = std::find_if_not(next, end, vn_fkeyIsSimulated);
    if (next == end)
        next = nullptr;
    // The displaced keys are in no order, so all are searched for the earliest one after this key.
    for (int i = 0; i < fcv->nbDisplaced; ++i)
        if (const VN_Fcvkey &each = fcv->displaced[i];
            each.time > key->time && (!next || each.time < next->time))
            next = &each;
    return next;
}

int VN_fcnManageSlope(fcurve *fcv, int index)
{
    if (index < 0 || index >= fcv->nbKeys)
        return 0;

    VN_Fcvkey &key = fcv->keys[index];
    if (key.slopeFlags & VN_SLOPE_SET_BY_USER) {
        // With equal sides, the right slope decides.
        if (!(key.slopeFlags & VN_SLOPE_SIDES_DIFFER))
            key.leftSlope = key.rightSlope;
        return 1;
    }

    key.leftSlope = key.rightSlope = 0.0f;
    const VN_Fcvkey *next = nextOfUser(fcv, &key);
    if (index == 0 || !next || key.interp == VN_INTERP_FLAT)
        return 1;

    const VN_Fcvkey &previous = fcv->keys[index - 1];
    if (key.interp == VN_INTERP_PLATEAU && isPlateau(previous, key, *next))
        return 1;

    // For keys (0, 0), (1, 10) and (2, 30), the middle one gets 10 on the left and 20 on the right
    // if the sides differ, otherwise 15 on both.
    if (key.slopeFlags & VN_SLOPE_SIDES_DIFFER) {
        key.leftSlope = slopeBetween(previous, key);
        key.rightSlope = slopeBetween(key, *next);
    } else {
        key.leftSlope = key.rightSlope = slopeBetween(previous, *next);
    }
    return 1;
}

void VN_fcurveDefaultSlope(fcurve *fcv)
{
    if (!fcv || fcv->nbKeys <= 0)
        return;

    for (int i = 0; i < fcv->nbKeys; ++i)
        VN_fcnManageSlope(fcv, i);
    vn_fcurveSetChanged(fcv);
}

void VN_fcurveSetInterp(fcurve *fcv, int interp)
{
    if (!fcv || fcv->nbKeys <= 0)
        return;

    // Also kept in the curve, where vn_fcurveActiveRangeSet takes it for new keys.
    fcv->interp = int16_t(interp);
    for (int i = 0; i < fcv->nbKeys; ++i)
        fcv->keys[i].interp = int16_t(interp);
    VN_fcurveDefaultSlope(fcv);
}
