// Edits single keys with the mouse: moves, adds and deletes them, and changes their slopes and segments.

#include <algorithm>

#include "core/anim/edited_curves.h"
#include "core/anim/fcurve/key_on_curve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "editor/anim/dialogs.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/message_field.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

static bool isLocked(const VN_Fcvkey &key)
{
    return vn_fkeyType(key) == VN_KEY_LOCKED;
}

// ---- Keys by their numbers, which start at 1

int VN_fcurveKeySetVectorFrame(fcurve *fcv, int key, const VN_Vector *point)
{
    // A number outside the curve comes back unchanged, and no key is touched.
    if (!fcv || key < 1 || key > fcv->nbKeys)
        return key;

    const int from = key - 1;
    VN_Fcvkey *keys = fcv->keys;
    vn_fkeySetVectorFrame(&keys[from], point);
    int to = from;
    // At most one of the two loops moves, because the other keys are in order. The comparisons are
    // strict, so the key does not pass another one at the same time.
    while (to > 0 && keys[to - 1].time > keys[from].time)
        --to;
    while (to + 1 < fcv->nbKeys && keys[to + 1].time < keys[from].time)
        ++to;
    // Rotating shifts the keys in between by one place and keeps their order. With keys at frames
    // 0, 10, 20 and 30, moving number 2 to frame 25 gives from = 1 and to = 2; the frames become
    // 0, 20, 25, 30, and the result is 3. If the place stays the same, the rotation does nothing.
    if (to < from)
        std::rotate(keys + to, keys + from, keys + from + 1);
    else
        std::rotate(keys + from, keys + from + 1, keys + to + 1);

    // Neighbours have changed both where the key was and where it is now, so slopes are updated
    // around both places.
    for (const int index : {from, to})
        for (int i = index - 1; i <= index + 1; ++i)
            VN_fcnManageSlope(fcv, i);
    return to + 1;
}

int vn_checkKeyLock(fcurve *fcv, VN_Fcvkey *key, float frame)
{
    // Both sides are compared as whole frames, so small differences in time do not hide a lock.
    // The key itself is recognised by its address and must therefore point into the curve's own
    // array.
    const int wanted = VN_secToFrame(frame / VN_frameRate);
    for (int i = 0; fcv && i < fcv->nbKeys; ++i)
        if (&fcv->keys[i] != key && isLocked(fcv->keys[i]) && VN_fkeyFrame(&fcv->keys[i]) == wanted)
            return 1;
    return 0;
}

// ---- Dragging

static bool isTransition(const fcurve *fcv)
{
    return fcv->type == VN_FCV_MODEL_ALGORITHM;
}

static void dragKey(const VN_Event *event, const vn_PickedKey &picked, bool freely)
{
    fcurve *fcv = picked.curve;
    if (isTransition(fcv))
        return VN_displayStatusError("Cannot move a Transition fcurve key");
    if (isLocked(fcv->keys[picked.key]))
        return VN_displayStatus("Cannot move keyframe value.");

    // Without free motion, the middle button moves a key only in time and the right one only in
    // value. A key on a path keeps its value in either case.
    const bool keepsValue =
        (event->code == gl::MIDDLEMOUSE && !freely) || vn_fkeyType(fcv->keys[picked.key]) == VN_KEY_PATH;
    const bool keepsFrame = event->code == gl::RIGHTMOUSE && !freely;
    int number = picked.key + 1, x, y;
    for (vn_PointerPath path(event); path.next(&x, &y);) {
        VN_Vector position;
        if (!vn_curveViewPosition(static_cast<__VN_Grafport *>(event->data), x, y, /*onGrid=*/true,
                                  &position))
            continue;
        vn_curvesWillChange({fcv});

        // The key is looked up again for each position, because it may have changed places with
        // its neighbours. This reference must not be used after the key is moved below.
        const VN_Fcvkey &key = fcv->keys[number - 1];
        if (keepsValue)
            position.y = key.value;
        if (keepsFrame)
            position.x = VN_secAsFrame(key.time);
        number = VN_fcurveKeySetVectorFrame(fcv, number, &position);
        vn_printMessage(VN_SEVERITY_STATUS, "Edit point # %d: x = %10.4f y = %10.4f", number,
                        double(position.x), double(position.y));
        vn_refreshFcurves();
    }
    // While dragging, only the slopes near the key are kept up to date; the full update, including
    // the curve's range of values, follows once at the end.
    vn_keysChanged(fcv);
}

static void setSlope(VN_Fcvkey &key, const VN_Vector &handle, bool out)
{
    constexpr float leastMove = 0.001f; // frames
    // Distances are in frames but slopes are per second, hence the frame rate. At 25 frames per
    // second, a key at frame 10 with value 2 and a handle at frame 15 with value 4 give 2 / 5 * 25
    // = 10. A handle exactly above or below its key would divide by zero, so a tiny distance is
    // used instead.
    const float distance = handle.x - VN_secAsFrame(key.time);
    const float slope = (handle.y - key.value) / (distance != 0 ? distance : leastMove) * VN_frameRate;
    const bool sidesDiffer = key.slopeFlags & VN_SLOPE_SIDES_DIFFER;
    // Both sides get the slope unless the key allows them to differ; then only the side of the
    // dragged handle changes.
    if (out || !sidesDiffer)
        key.rightSlope = slope;
    if (!out || !sidesDiffer)
        key.leftSlope = slope;
    key.slopeFlags |= VN_SLOPE_SET_BY_USER;
}

static void dragHandle(const VN_Event *event, const vn_PickedKey &picked)
{
    if (!vn_slopePick)
        return;
    vn_printMessage(VN_SEVERITY_STATUS, "Edit point # %d.", picked.key + 1);
    int x, y;
    for (vn_PointerPath path(event); path.next(&x, &y);) {
        VN_Vector position;
        // Off the grid, so that slopes can be set in finer steps than its lines allow.
        if (!vn_curveViewPosition(static_cast<__VN_Grafport *>(event->data), x, y, /*onGrid=*/false,
                                  &position))
            continue;
        vn_curvesWillChange({picked.curve});
        setSlope(picked.curve->keys[picked.key], position, picked.part == vn_KeyPart::OUT_HANDLE);
        vn_refreshFcurves();
    }
    vn_keysChanged(picked.curve);
}

// The event must come from a view, because picking reads it as one without a check;
// VN_fcurveMoveKey() tests this before it calls. The second parameter is ignored, and the key is
// always the one at the pointer.
void VN_cdragVector(VN_Event *event, int, int freely)
{
    const vn_PickedKey picked = vn_pickKey(event, vn_PickRange::AROUND);
    if (!picked)
        return;
    if (picked.part == vn_KeyPart::KEY)
        dragKey(event, picked, freely);
    else
        dragHandle(event, picked);
    vn_showCurves();
}

// ---- Adding and deleting

// Fixes the slopes of the keys beside this time, so that a new key doesn't change them.
static void fixNeighbourSlopes(fcurve *fcv, float time)
{
    // With keys at 1 and 2 seconds and a new one at 1.5, next is 1, and keys 0 and 1 are marked.
    // Before the first key or after the last one, only one neighbour exists.
    const int next = VN_fcvKeyTimeGreaterThan(fcv, /*start=*/0, time);
    for (const int i : {next - 1, next})
        if (i >= 0 && i < fcv->nbKeys)
            fcv->keys[i].slopeFlags |= VN_SLOPE_SET_BY_USER;
}

// Adds a key at the pointer, which the user can drag at once. With Shift, adds the key on the curve, which keeps its
// shape.
static void addKey(const VN_Event *event)
{
    fcurve *fcv = vn_getSelectedFcurvePointer();
    VN_Vector position;
    if (!fcv || !vn_curveViewPosition(static_cast<__VN_Grafport *>(event->data), event->x, event->y,
                                      /*onGrid=*/true, &position))
        return;
    if (isTransition(fcv))
        return VN_displayStatusError("Cannot add a Transition fcurve key here");

    const float time = position.x / VN_frameRate;
    // An empty curve has no shape to keep, so Shift has no effect there.
    const bool onCurve = vn_shiftHeld() && fcv->nbKeys > 0;
    // Taken before anything is changed, so it describes the curve as the user sees it.
    const VN_Fcvkey curveKey = vn_keyOnCurve(fcv, time);
    vn_curvesWillChange({fcv});
    if (onCurve)
        fixNeighbourSlopes(fcv, time);
    const int slot =
        VN_fcurveAddKey(fcv, onCurve ? VN_fkeyCopy(&curveKey) : vn_newKey(time, position.y, fcv->interp));
    if (slot < 0)
        return;
    vn_refreshFcurves();
    // The slot counts from 0, as vn_PickedKey does. Dragging must be free: the middle button is
    // held, which would otherwise keep the new key's value fixed.
    if (!onCurve)
        dragKey(event, {fcv, slot}, /*freely=*/true);
}

static void deleteKey(const VN_Event *event)
{
    if (!vn_getSelectedFcurvePointer())
        return;
    const vn_PickedKey picked = vn_pickKey(event, vn_PickRange::NEAR);
    if (!picked || picked.part != vn_KeyPart::KEY)
        return vn_statusNothingPicked("key");
    // The last key of a curve is never deleted here.
    if (picked.curve->nbKeys < 2)
        return;
    if (isTransition(picked.curve))
        return VN_displayStatusError("Cannot delete a Transition fcurve key");
    if (isLocked(picked.curve->keys[picked.key]))
        return VN_displayStatusError("Cannot delete keyframe value, unlock it first.");

    vn_curvesWillChange({picked.curve});
    // Removal counts keys from 1, while picking counts from 0.
    VN_fcurveRemoveKeyIndex(picked.curve, picked.key + 1);
    VN_fcvMinMaxValue(picked.curve);
}

void VN_fcurveMoveKey(VN_Event *event)
{
    if (!vn_isCurveView(event))
        return;
    if (event->code == gl::LEFTMOUSE)
        VN_cdragVector(event, VN_KEY_AT_POINTER, VN_DRAG_FREELY);
    else if (event->code == gl::MIDDLEMOUSE)
        addKey(event);
    else if (event->code == gl::RIGHTMOUSE)
        deleteKey(event);
    // After a drag with the left button the curves have already been shown, so this call only
    // redraws them.
    vn_showCurves();
}

// ---- Slopes and segments

// Changes the key under the pointer. Clicks on a slope handle do nothing.
template <class Change>
static void changePicked(const VN_Event *event, Change change)
{
    // The kind of view is tested before picking, which relies on it. In any other view the empty
    // result leads to the same message as a miss.
    const vn_PickedKey picked =
        vn_isCurveView(event) ? vn_pickKey(event, vn_PickRange::AROUND) : vn_PickedKey();
    if (!picked || picked.part != vn_KeyPart::KEY)
        return vn_statusNothingPicked("key");
    vn_curvesWillChange({picked.curve});
    change(picked.curve->keys[picked.key]);
    vn_keysChanged(picked.curve);
    vn_showCurves();
}

void VN_fcurveSlopeManagement(VN_Event *event, int)
{
    changePicked(event, [event](VN_Fcvkey &key) {
        // Only flags are set. The left button keeps one slope for both sides, the middle one lets
        // them differ, and any other button clears the flags, so that the slopes are computed
        // again in vn_keysChanged().
        key.slopeFlags = event->code == gl::LEFTMOUSE     ? VN_SLOPE_SET_BY_USER
                         : event->code == gl::MIDDLEMOUSE ? VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER
                                                          : 0;
    });
}

void VN_fcurveInterpPoint(VN_Event *event, int)
{
    changePicked(event, [event](VN_Fcvkey &key) {
        // This sets the segment that starts at the key; the one before it belongs to the previous
        // key.
        key.interp = event->code == gl::LEFTMOUSE     ? VN_INTERP_SPLINE
                     : event->code == gl::MIDDLEMOUSE ? VN_INTERP_LINEAR
                                                      : VN_INTERP_CONSTANT;
    });
}

void VN_editFcurvePoint(VN_Event *event)
{
    if (event->code == gl::MIDDLEMOUSE) {
        changePicked(event, [](VN_Fcvkey &key) {
            // Without this flag, the update after the change would replace the zero slopes by
            // automatic ones. The assignment also removes the flag for different sides.
            key.slopeFlags = VN_SLOPE_SET_BY_USER;
            key.leftSlope = key.rightSlope = 0;
        });
    } else if (vn_isCurveView(event)) {
        const vn_PickedKey picked = vn_pickKey(event, vn_PickRange::AROUND);
        if (picked && picked.part == vn_KeyPart::KEY)
            vn_fcurveSetKeyDialog(picked.curve, picked.key + 1);
        else
            vn_statusNothingPicked("key");
    }
    VN_displayStatus("");
}
