// Moves whole curves, or their tagged keys, with the pointer, or scales them in time or value. If the user grabs the
// first or the last key of a curve, all selected curves follow, and their other ends stay fixed when scaled. Any other
// key changes only its own curve. The new keys are always computed from those at the press, so moving the pointer back
// restores them.

#include <algorithm>
#include <cmath>

#include "core/database/playctrl.h"
#include "core/model/transform/transform_keys.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

using Keys = std::vector<VN_Fcvkey>;

namespace
{
struct Curve {
    fcurve *fcv;
    Keys keysAtPress;
};

struct Grip {
    std::vector<Curve> curves; // the curves that follow the pointer
    Keys keys;                 // of the grabbed curve, at the press
    int key;                   // index of the grabbed key
    bool taggedOnly;

    bool isFirst() const { return key == 0; }
    bool isLast() const { return key + 1 == int(keys.size()); }
};
} // namespace

static bool isLocked(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_LOCKED;
}

// Returns whether the value of the key can change. Keys on a path get their value from the path.
static bool hasFreeValue(const VN_Fcvkey &key)
{
    return !isLocked(key) && vn_fkeyType(key) != VN_KEY_PATH;
}

// Calls change(key, its index, all keys of the curve at the press) for each key that follows.
template <class Change>
static void changeKeys(const Grip &grip, Change change)
{
    for (const Curve &curve : grip.curves) {
        Keys keys = curve.keysAtPress;
        for (size_t i = 0; i < keys.size(); ++i)
            if (!isLocked(keys[i]) && (keys[i].tag || !grip.taggedOnly))
                change(keys[i], int(i), curve.keysAtPress);
        vn_replaceKeys(curve.fcv, keys);
    }
}

static void move(const Grip &grip, float seconds, float value)
{
    changeKeys(grip, [=](VN_Fcvkey &key, int, const Keys &) {
        key.time += seconds;
        if (hasFreeValue(key))
            key.value += value;
    });
}

static constexpr float LEAST_SPAN = 1e-6f;

static void scaleTime(VN_Fcvkey &key, float factor, float origin)
{
    key.time = (key.time - origin) * factor + origin;
    vn_scaleSlopes(key, factor, /*inValue=*/1);
}

// Moves a key between the ends and scales the times on both sides of it. The ends stay fixed.
static void scaleTimeAround(const Grip &grip, float seconds)
{
    const float first = grip.keys.front().time, last = grip.keys.back().time,
                from = grip.keys[size_t(grip.key)].time;
    const float to = std::clamp(from + seconds, first, last);
    changeKeys(grip, [=](VN_Fcvkey &key, int index, const Keys &) {
        if (index == grip.key)
            key.time = to;
        else if (index < grip.key && from - first > LEAST_SPAN)
            scaleTime(key, (to - first) / (from - first), first);
        else if (index > grip.key && last - from > LEAST_SPAN)
            scaleTime(key, (last - to) / (last - from), last);
    });
}

static void scaleTimes(const Grip &grip, float seconds)
{
    const float span = grip.keys.back().time - grip.keys.front().time;
    if (span < LEAST_SPAN)
        return;
    if (!grip.isFirst() && !grip.isLast())
        return scaleTimeAround(grip, seconds);
    const float factor = (grip.isFirst() ? span - seconds : span + seconds) / span;
    changeKeys(grip, [=, &grip](VN_Fcvkey &key, int, const Keys &keysAtPress) {
        scaleTime(key, factor, grip.isFirst() ? keysAtPress.back().time : keysAtPress.front().time);
    });
}

static float meanValue(const Keys &keys)
{
    double sum = 0;
    for (const VN_Fcvkey &key : keys)
        sum += key.value;
    return float(sum / double(keys.size()));
}

static void scaleValues(const Grip &grip, float value)
{
    const auto origin = [&grip](const Keys &keys) {
        return grip.isFirst() ? keys.back().value : grip.isLast() ? keys.front().value : meanValue(keys);
    };
    const float span = grip.keys[size_t(grip.key)].value - origin(grip.keys);
    if (std::fabs(span) < LEAST_SPAN)
        return;
    const float factor = (span + value) / span;
    changeKeys(grip, [&](VN_Fcvkey &key, int, const Keys &keysAtPress) {
        if (!hasFreeValue(key))
            return;
        const float fixed = origin(keysAtPress);
        key.value = (key.value - fixed) * factor + fixed;
        vn_scaleSlopes(key, /*inTime=*/1, factor);
    });
}

static Grip grab(const vn_PickedKey &picked, bool taggedOnly)
{
    const auto keysOf = [](const fcurve *fcv) { return Keys(fcv->keys, fcv->keys + fcv->nbKeys); };
    Grip grip = {{}, keysOf(picked.curve), picked.key, taggedOnly};
    const bool all = grip.isFirst() || grip.isLast();
    for (fcurve *fcv : vn_selectedCurves())
        if (fcv->nbKeys > 0 && (all || fcv == picked.curve))
            grip.curves.push_back({fcv, keysOf(fcv)});
    return grip;
}

static void drag(const VN_Event *event, bool taggedOnly)
{
    const vn_PickedKey picked =
        vn_isCurveView(event) ? vn_pickKey(event, vn_PickRange::NEAR) : vn_PickedKey();
    if (!picked || picked.part != vn_KeyPart::KEY || (taggedOnly && !picked.curve->keys[picked.key].tag))
        return;

    const Grip grip = grab(picked, taggedOnly);
    const VN_Fcvkey &grabbed = grip.keys[size_t(grip.key)];
    std::vector<fcurve *> curves;
    for (const Curve &curve : grip.curves)
        curves.push_back(curve.fcv);
    int x, y;
    for (vn_PointerPath path(event); path.next(&x, &y);) {
        VN_Vector position;
        if (!vn_curveViewPosition(static_cast<__VN_Grafport *>(event->data), x, y, /*onGrid=*/true,
                                  &position))
            continue;
        vn_curvesWillChange(curves);

        const float seconds = position.x / VN_frameRate - grabbed.time, value = position.y - grabbed.value;
        if (event->code == gl::MIDDLEMOUSE)
            scaleTimes(grip, seconds);
        else if (event->code == gl::RIGHTMOUSE)
            scaleValues(grip, value);
        else
            move(grip, seconds, value);
        vn_printMessage(VN_SEVERITY_STATUS, "Edit point # %d: x = %10.4f y = %10.4f", grip.key + 1,
                        double(position.x), double(position.y));
        vn_refreshFcurves();
    }
    vn_showCurves();
}

void VN_fcurveTransScl(VN_Event *event)
{
    drag(event, /*taggedOnly=*/false);
}

void VN_fcurveTransSclTag(VN_Event *event)
{
    drag(event, /*taggedOnly=*/true);
}
