/*
 * Removes keys by number, value, time or type. Apart from clearing the whole curve and dropping
 * raw keys, the work is done by removeKeys, which closes up the array in place and renews the
 * slopes beside each gap. The array isn't made smaller. VN_fcurveRemoveKeyBetweenTimes and
 * vn_fcurveRemoveKeyRange don't mark the curve as changed, so their callers must see to that.
 */
#include "core/anim/fcurve.h"

#include <algorithm>
#include <math.h>
#include <stdlib.h>
#include <vector>

#include "core/database/playctrl.h"

// Removes matching keys between `from` and `to`, without `to`, in one pass. Keys beside a gap get new slopes.
template <class Match>
static void removeKeys(fcurve *fcv, int from, int to, Match match)
{
    std::vector<int> gaps;
    int kept = from;
    for (int i = from; i < fcv->nbKeys; ++i) {
        if (i < to && match(fcv->keys[i])) {
            // Neighbouring removed keys share one gap, noted as an index after closing up.
            // Removing indices 1, 2 and 4 of six keys gives gaps 1 and 2.
            if (gaps.empty() || gaps.back() != kept)
                gaps.push_back(kept);
        } else {
            fcv->keys[kept++] = fcv->keys[i];
        }
    }
    if (gaps.empty())
        return;

    // Must be set before the slopes, since VN_fcnManageSlope takes its neighbours from within this
    // count.
    fcv->nbKeys = kept;
    for (int gap : gaps) {
        VN_fcnManageSlope(fcv, gap - 1);
        VN_fcnManageSlope(fcv, gap);
    }
}

static bool isStructureKey(const VN_Fcvkey &key)
{
    return key.keyType & VN_KEY_STRUCTURE;
}

fcurve *VN_fcurveRemoveKeyIndex(fcurve *fcv, int number)
{
    if (!fcv || number < 1 || number > fcv->nbKeys)
        return nullptr;

    removeKeys(fcv, number - 1, number, [](const VN_Fcvkey &) { return true; });
    vn_fcurveSetChanged(fcv);
    return fcv;
}

fcurve *vn_fcurveRemoveKeyRange(fcurve *fcv, int first, int last, int structOnly)
{
    if (!fcv || last < 1 || first > fcv->nbKeys)
        return nullptr;

    first = std::max(first, 1);
    last = std::min(last, fcv->nbKeys);
    if (last < first)
        return nullptr;

    removeKeys(fcv, first - 1, last,
               [&](const VN_Fcvkey &key) { return !structOnly || isStructureKey(key); });
    return fcv;
}

void VN_fcurveRemoveAllKeys(fcurve *fcv)
{
    free(fcv->keys);
    free(fcv->displaced);
    // Null pointers and zero counts leave an empty curve that can take new keys.
    fcv->keys = fcv->displaced = nullptr;
    fcv->nbKeys = fcv->nbDisplaced = 0;
}

fcurve *vn_fcurveRemoveKeyBetween(fcurve *fcv, float low, float high)
{
    if (!fcv || fcv->nbKeys <= 0)
        return nullptr;

    const int before = fcv->nbKeys;
    // A value equal to `low` is removed, one equal to `high` stays.
    removeKeys(fcv, /*from=*/0, before,
               [&](const VN_Fcvkey &key) { return low <= key.value && key.value < high; });
    if (fcv->nbKeys != before)
        vn_fcurveSetChanged(fcv);
    return fcv;
}

fcurve *VN_fcurveRemoveKeyBetweenTimes(fcurve *fcv, int start, float from, float to, int structOnly)
{
    if (!fcv || fcv->nbKeys <= 0 || to < from)
        return nullptr;

    // `start` is an index from 0, and keys exactly at `from` or `to` stay.
    int first = std::max(start, 0);
    while (first < fcv->nbKeys && fcv->keys[first].time <= from)
        ++first;
    int end = first;
    while (end < fcv->nbKeys && fcv->keys[end].time < to)
        ++end;

    if (end > first)
        vn_fcurveRemoveKeyRange(fcv, first + 1, end, structOnly);
    // Displaced keys must go too, or they would still shape slopes through nextOfUser.
    const auto isRemoved = [=](const VN_Fcvkey &key) {
        return key.time > from && key.time < to && (!structOnly || isStructureKey(key));
    };
    fcv->nbDisplaced = int32_t(std::remove_if(fcv->displaced, fcv->displaced + fcv->nbDisplaced, isRemoved) -
                               fcv->displaced);
    return fcv;
}

fcurve *vn_fcurveRemoveKeyRound(fcurve *fcv, float tolerance)
{
    if (!fcv || fcv->nbKeys < 2)
        return nullptr;

    const float now = VN_frameToSec(VN_frameCurrent);
    const int before = fcv->nbKeys;
    // The tolerance is in seconds, and both ends are included.
    removeKeys(fcv, /*from=*/0, before, [&](const VN_Fcvkey &key) {
        return key.time >= now - tolerance && key.time <= now + tolerance;
    });
    if (fcv->nbKeys != before)
        vn_fcurveSetChanged(fcv);
    return fcv;
}

static bool isRawKey(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_RAW;
}

int VN_fcurveCheckForRawKeys(const fcurve *fcv)
{
    return fcv && std::any_of(fcv->keys, fcv->keys + fcv->nbKeys, isRawKey);
}

void VN_fcurveRemoveRawKeys(fcurve *fcv)
{
    // Closes up the array only; slopes keep their former values.
    fcv->nbKeys = int(std::remove_if(fcv->keys, fcv->keys + fcv->nbKeys, isRawKey) - fcv->keys);
}
