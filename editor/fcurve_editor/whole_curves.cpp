// Commands on whole selected curves, or on all their tagged keys

#include <algorithm>
#include <cmath>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim/value_curves.h"
#include "core/anim/fcurve/key_on_curve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "platform/gl/gl.h"

// ---- Copy, cut and paste tagged keys

static void copyTagged(fcurve *fcv, bool cut)
{
    // The buffer is filled before any key is removed or loses its tag, as both the copy and the
    // loop below go by the tags.
    const int count = vn_copyFkeyToBuffer(fcv, /*taggedOnly=*/1);
    vn_printMessage(VN_SEVERITY_STATUS, cut ? "%d keys cut." : "%d keys copied.", count);
    if (count == 0)
        return;

    if (cut)
        vn_curvesWillChange({fcv});
    // Goes backwards so that a removal does not shift the keys still to be visited. A copy removes
    // nothing but clears the tags.
    for (int number = fcv->nbKeys; number >= 1; --number)
        if (!cut)
            fcv->keys[number - 1].tag = 0;
        else if (fcv->keys[number - 1].tag)
            VN_fcurveRemoveKeyIndex(fcv, number);
}

static void pasteTagged(fcurve *fcv, const VN_Event *event)
{
    VN_Vector position;
    if (!vn_curveViewPosition(static_cast<__VN_Grafport *>(event->data), event->x, event->y, /*onGrid=*/true,
                              &position))
        return;
    vn_curvesWillChange({fcv});
    // The position is in frames but keys are timed in seconds: at 24 frames per second, frame 48
    // becomes 2 seconds. The message shows the frame.
    const int count = vn_pasteFkeyToBuffer(fcv, position.x / VN_frameRate);
    vn_printMessage(VN_SEVERITY_STATUS, "%d keys pasted at time %g.", count, double(position.x));
}

void VN_fcurveCopyCutPasteTag(VN_Event *event)
{
    fcurve *fcv = vn_isCurveView(event) ? vn_getSelectedFcurvePointer() : nullptr;
    if (!fcv)
        return;
    // The right button pastes, the middle one cuts, and any other event code copies.
    if (event->code == gl::RIGHTMOUSE)
        pasteTagged(fcv, event);
    else
        copyTagged(fcv, event->code == gl::MIDDLEMOUSE);
    vn_showCurves();
}

// ---- Snapshots

void VN_snapshotSelectedFcvs()
{
    for (fcurve *fcv : vn_curvesToChange())
        VN_fcvSnapshot(fcv);
    vn_showCurves();
}

void VN_swapSelectedFcvsToAux()
{
    // The list is fetched once, so that the curves announced are the same ones that are swapped.
    const std::vector<fcurve *> curves = vn_curvesToChange();
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves) {
        VN_fcvSwapWithAux(fcv);
        vn_fcurveSetChanged(fcv);
    }
    VN_sceneRefresh();
}

// ---- Change the times and values of all keys

template <class Change>
static void changeSelected(Change change)
{
    std::vector<fcurve *> curves = vn_curvesToChange();
    // Curves without keys are dropped first, so a change may read keys[0] and the last key without
    // a check.
    std::erase_if(curves, [](const fcurve *fcv) { return fcv->nbKeys <= 0; });
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves) {
        change(fcv);
        vn_keysChanged(fcv);
    }
}

void VN_snapSelectedFcvs()
{
    changeSelected(
        [](fcurve *fcv) { vn_fcvSetKeysOnFrames(fcv, fcv->keys[0].time, vn_fcurveLastKey(fcv)->time); });
}

static bool isRotation(const fcurve *fcv)
{
    return fcv->type >= VN_FCV_MODEL_ROTATION_X && fcv->type <= VN_FCV_MODEL_ROTATION_Z;
}

// Returns the full turns, in degrees, by which the angle is outside the range from -180 to 180.
static float turns(float angle)
{
    // For 190, floor(370 / 360) is 1, so 360 is returned and the caller gets -170. Exactly 180
    // also gives 360 and becomes -180, while -180 stays.
    return 360 * float(std::floor((double(angle) + 180) / 360));
}

void vn_fcvSetLimitedAngles()
{
    changeSelected([](fcurve *fcv) {
        for (int i = 0; i < fcv->nbKeys && isRotation(fcv); ++i)
            fcv->keys[i].value -= turns(fcv->keys[i].value);
    });
}

void vn_fcvSetContinuousAngles()
{
    changeSelected([](fcurve *fcv) {
        // Starts at the second key, and compares each key with its predecessor after that one was
        // changed, so whole turns add up along the curve.
        for (int i = 1; i < fcv->nbKeys && isRotation(fcv); ++i) {
            const float back = fcv->keys[i - 1].value - fcv->keys[i].value;
            // From 170 to -170, back is 340 and turns() gives 360, so the key becomes 190, only 20
            // away from its predecessor. A step of exactly 180 is kept.
            if (std::fabs(back) > 180)
                fcv->keys[i].value += turns(back);
        }
    });
}

// Scales all times. vn_fcurveScale() leaves out locked keys, which would then be between the wrong keys.
static void scaleAllTimes(fcurve *fcv, float factor)
{
    // The caller also passes the aux curve, which may be null.
    if (!fcv)
        return;
    vn_eachKey(fcv, [=](VN_Fcvkey &key) {
        // Only locked keys are handled here. The others are left to vn_fcurveScale() below, or
        // they would be scaled twice.
        if (vn_fkeyType(key) != VN_KEY_LOCKED)
            return;
        key.time *= factor;
        // A slope is value per time, so it shrinks as times grow: with factor 2, a slope of 6
        // becomes 3.
        if (key.slopeFlags & VN_SLOPE_SET_BY_USER) {
            key.leftSlope /= factor;
            key.rightSlope /= factor;
        }
    });
    vn_fcurveScale(fcv, factor);
}

void vn_dictFcurvesScale(VN_ElemDict *dict, float factor)
{
    if (!dict)
        return;
    const auto scale = [=](fcurve *fcv) {
        scaleAllTimes(fcv, factor);
        scaleAllTimes(fcv->aux, factor);
    };
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::animation]))
        if (elem->hierLevel > 0 && elem->data)
            scale(vn_curveOf(elem));
    vn_eachValueCurve(dict, scale);
}

// ---- Turn cycles into keys

namespace
{
// What addPeriod() needs to copy one period, taken from the curve before its keys are replaced.
struct Cycle {
    std::vector<VN_Fcvkey> keys;  // of one period
    VN_Fcvkey second, secondLast; // keys on the curve, one frame after its start and one before its end
    double period;
};
} // namespace

// Limits the keys that freezing one curve may create.
static constexpr int MOST_KEYS = 100000;

static VN_Fcvkey copyAt(const VN_Fcvkey &from, double time)
{
    VN_Fcvkey key = from;
    key.time = float(time);
    // A copy of a locked key is free, so that the new keys can be edited. The original keeps its
    // lock.
    if (vn_fkeyType(key) == VN_KEY_LOCKED)
        vn_fkeySetType(key, VN_KEY_FREE);
    // Keeps the copied slopes from being recalculated from the new neighbours.
    key.slopeFlags |= VN_SLOPE_SET_BY_USER;
    return key;
}

// Adds the keys of a copied period. number: 1 for the first period after the original one, -1 for the one before it.
// Where two periods meet, the curve has two values at one time, so the later period starts a frame later, or the
// earlier one ends a frame earlier.
static void addPeriod(const Cycle &cycle, int number, double from, double to, std::vector<VN_Fcvkey> &keys)
{
    const double shift = number * cycle.period;
    for (size_t i = 0; i < cycle.keys.size(); ++i) {
        // With keys from 0 to 1 second at 24 frames per second, period 1 starts at 1 + 1/24,
        // beside the original last key. Period -1 ends at -1/24, beside the original first key.
        // Period -2 keeps its last key, as period -1 starts a frame later.
        const bool replacesFirst = i == 0, meetsKeys = number == -1 && i + 1 == cycle.keys.size();
        const VN_Fcvkey &key = replacesFirst ? cycle.second : meetsKeys ? cycle.secondLast : cycle.keys[i];
        const double time = double(key.time) + shift;
        if (time >= from && time <= to)
            keys.push_back(copyAt(key, time));
    }
}

static bool onSameFrame(const VN_Fcvkey &a, const VN_Fcvkey &b)
{
    return std::fabs(VN_secAsFrame(a.time) - VN_secAsFrame(b.time)) <= VN_glbAnim.keyTolerance;
}

static bool cyclesWithin(const fcurve *fcv, float from, float to)
{
    if (fcv->nbKeys < 2)
        return false;
    const float first = fcv->keys[0].time, last = fcv->keys[fcv->nbKeys - 1].time;
    // The cycle must span two frames, so that the key a frame after its start does not come after
    // the one a frame before its end. The range must also pass the curve on a side that cycles.
    return last - first >= 2 / VN_frameRate && ((fcv->preExtrap == VN_EXTRAP_CYCLE && from < first) ||
                                                (fcv->postExtrap == VN_EXTRAP_CYCLE && to > last));
}

static void freezeCycle(fcurve *fcv, float from, float to)
{
    const float first = fcv->keys[0].time, last = vn_fcurveLastKey(fcv)->time, frame = 1 / VN_frameRate;
    const Cycle cycle = {{fcv->keys, fcv->keys + fcv->nbKeys},
                         vn_keyOnCurve(fcv, first + frame),
                         vn_keyOnCurve(fcv, last - frame),
                         double(last) - first};
    const auto periods = [&cycle](int extrapolation, double length) {
        // Rounds up to cover a partial period: 2.5 seconds with a period of 1 second takes 3
        // copies, and addPeriod() drops the keys outside the range.
        return extrapolation == VN_EXTRAP_CYCLE && length > 0 ? std::ceil(length / cycle.period) : 0.0;
    };
    const double before = periods(fcv->preExtrap, double(first) - from),
                 after = periods(fcv->postExtrap, double(to) - last);
    // Compared before the counts become int, and written as a negation so that a result that is
    // not a number is refused too.
    if (!((before + after) * fcv->nbKeys < MOST_KEYS))
        return VN_displayStatusError("The range is too long for this cycle.");

    // Slack in seconds, so that a key meant to lie exactly on an end of the range is not lost to
    // rounding.
    constexpr double rounding = 1e-4;
    std::vector<VN_Fcvkey> keys;
    for (int number = -int(before); number <= int(after); ++number)
        if (number != 0)
            addPeriod(cycle, number, double(from) - rounding, double(to) + rounding, keys);
    for (VN_Fcvkey key : cycle.keys) {
        if (key.time == first || key.time == last) // the cycle's copies add keys next to them
            key.slopeFlags |= VN_SLOPE_SET_BY_USER;
        keys.push_back(key);
    }
    // An end of the range beyond the original keys gets a key from the old extrapolation, unless
    // one is on that frame. This must come before the keys are replaced, while the curve still
    // cycles.
    for (const float end : {from, to}) {
        const VN_Fcvkey key = vn_keyOnCurve(fcv, end);
        const auto isThere = [&](const VN_Fcvkey &each) { return onSameFrame(each, key); };
        if ((end < first || end > last) && std::ranges::none_of(keys, isThere))
            keys.push_back(key);
    }
    std::stable_sort(keys.begin(), keys.end(),
                     [](const VN_Fcvkey &a, const VN_Fcvkey &b) { return a.time < b.time; });
    // Needs sorted keys, as it compares neighbours only. Of keys on the same frame, the earliest
    // stays.
    keys.erase(std::unique(keys.begin(), keys.end(), onSameFrame), keys.end());
    // The copies now stand in for the cycle, so the curve holds its end values outside them. If
    // the keys cannot be replaced, the extrapolation stays as it was.
    if (vn_replaceKeys(fcv, keys))
        fcv->preExtrap = fcv->postExtrap = VN_EXTRAP_CONSTANT;
}

int vn_freezeSelectedFcurveCycle(__VN_GrafNode *node, float from, float to)
{
    std::vector<fcurve *> curves;
    // Walks the list from the given node on, and collects the curves first so that they are
    // announced together. If none qualifies, the result is 0 and nothing is announced.
    for (; node; node = node->next)
        if (fcurve *fcv = vn_curveOf(node);
            node->type == VN_GRAF_FCURVE && node->selected && fcv && cyclesWithin(fcv, from, to))
            curves.push_back(fcv);
    if (curves.empty())
        return 0;
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves)
        freezeCycle(fcv, from, to);
    vn_showCurves();
    return 1;
}
