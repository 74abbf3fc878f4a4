/*
 * Sets, clears or flips the tag or the lock of f-curve keys: on all keys of the selected curves,
 * on a key under the pointer, or on the keys in a dragged rectangle. Each command wraps its change
 * in a lambda and passes it to one of three templates, which find the keys and apply it. The
 * templates share selectedCurve(), so nodes that are unselected, are no f-curves or have no keys
 * are passed over. The pointer and rectangle commands take their view from the event's data.
 */
#include "editor/fcurve_editor/key_marks.h"
#include "core/anim/fcurve.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/devices.h"

// ---- Edits of one key

static void setTag(VN_Fcvkey &key, int tag)
{
    key.tag = int16_t(tag);
}

static void flipTag(VN_Fcvkey &key)
{
    // Any tag other than 0 counts as set, so 5 becomes 0, and 0 becomes 1.
    key.tag = !key.tag;
}

static void flipLock(VN_Fcvkey &key)
{
    // Tests for free rather than for locked, so a key of any other type becomes free.
    vn_fkeySetType(key, vn_fkeyType(key) == VN_KEY_FREE ? VN_KEY_LOCKED : VN_KEY_FREE);
}

// ---- Keys to edit

static fcurve *selectedCurve(const __VN_GrafNode *node)
{
    fcurve *fcv = node->type == VN_GRAF_FCURVE && node->selected ? vn_curveOf(node) : nullptr;
    return fcv && fcv->nbKeys > 0 ? fcv : nullptr;
}

// Edits all keys of the selected curves.
template <class Edit>
static void editAllKeys(Edit edit)
{
    bool hasCurve = false;
    for (const __VN_GrafNode *node : vn_nodes(VN_scngl)) {
        fcurve *fcv = selectedCurve(node);
        if (!fcv)
            continue;
        hasCurve = true;
        for (int i = 0; i < fcv->nbKeys; ++i)
            edit(fcv->keys[i]);
    }
    // Selected curves without keys count as not selected here, so they lead to the warning too.
    if (!hasCurve)
        displayStatusWarning("An f-curve must be selected.");
}

static const VN_GrafList *curvesOf(const __VN_Grafport *view)
{
    return view ? vn_viewGrafList(view) : nullptr;
}

// In a view, each key has three points: the key itself, and the ends of its two slope handles.
static constexpr int pointsOfKey = 3;

// Edits the key under the pointer in each selected curve. Stops if a slope handle is there, as the click is meant for
// that.
template <class Edit>
static void editPickedKeys(VN_Event *event, Edit edit)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    for (__VN_GrafNode *node : vn_nodes(curvesOf(view))) {
        fcurve *fcv = selectedCurve(node);
        if (!fcv)
            continue;

        int distance;
        // Points are numbered through the curve, three to a key: point 6 is key 2 itself, while 7
        // and 8 are its handles.
        const int point = vn_hitCurvePoint(view, node, event->x, event->y, &distance);
        if (point < 0)
            continue;
        // This ends the whole search, not just this curve. Curves earlier in the list keep the
        // edit they already got.
        if (point % pointsOfKey != 0)
            return;
        if (point / pointsOfKey < fcv->nbKeys)
            edit(fcv->keys[point / pointsOfKey]);
    }
}

// Edits the keys inside a rectangle that the user drags.
template <class Edit>
static void editKeysInRectangle(VN_Event *event, Edit edit)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    const VN_GrafList *curves = curvesOf(view);
    // Checked before the rectangle is asked for, so the user need not drag one when the view has
    // no curves.
    if (!curves || !curves->first)
        return;

    int x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    VN_screenRectangleGet(view, &x1, &x2, &y1, &y2);
    for (__VN_GrafNode *node : vn_nodes(curves)) {
        fcurve *fcv = selectedCurve(node);
        if (!fcv)
            continue;

        // The points are read through the view, so each curve must be projected before its keys
        // are compared with the rectangle.
        VN_grafnodeInitProjection(view, node, /*unused=*/0, /*selectedOnly=*/0, /*checkFitting=*/1);
        const VN_PickProjection *points = view->pickProjection;
        // Bounded by the projected points as well as the keys, as there may be fewer points than
        // three per key.
        for (int i = 0; points && i < fcv->nbKeys && i * pointsOfKey < points->count; ++i) {
            const VN_PickPoint &point = points->entries[i * pointsOfKey];
            if (point.x >= x1 && point.x <= x2 && point.y >= y1 && point.y <= y2)
                edit(fcv->keys[i]);
        }
    }
}

// ---- Commands

void vn_fcurveSetAllKeyTags(int tag, int toggle)
{
    editAllKeys([=](VN_Fcvkey &key) { toggle ? flipTag(key) : setTag(key, tag); });
}

void vn_fcurveSetAllKeyLocks(int lock, int toggle)
{
    editAllKeys([=](VN_Fcvkey &key) {
        // Without toggle, lock itself is the new type. If it is 0, only locked keys change, and
        // the others keep the type they have.
        const bool locked = vn_fkeyType(key) == VN_KEY_LOCKED;
        if (toggle)
            vn_fkeySetType(key, locked ? VN_KEY_FREE : VN_KEY_LOCKED);
        else if (locked || lock)
            vn_fkeySetType(key, lock);
    });
}

void vn_fcurveSetKeyTags(VN_Event *event, int tag, int toggle)
{
    editPickedKeys(event, [=](VN_Fcvkey &key) { toggle ? flipTag(key) : setTag(key, tag); });
}

void vn_fcurveSetKeyLocks(VN_Event *event, int lock, int toggle)
{
    editPickedKeys(event, [=](VN_Fcvkey &key) { toggle ? flipLock(key) : vn_fkeySetType(key, lock); });
}

// The mouse buttons, by what they do
enum ButtonAction { TOGGLE = gl::RIGHTMOUSE, CLEAR = gl::MIDDLEMOUSE, SET = gl::LEFTMOUSE };

void VN_fcurveRectSetKeyTags(VN_Event *event, int button)
{
    // A button other than these three leaves the keys as they are.
    editKeysInRectangle(event, [=](VN_Fcvkey &key) {
        if (button == TOGGLE)
            flipTag(key);
        else if (button == CLEAR || button == SET)
            setTag(key, button == SET);
    });
}

void vn_fcurveRectSetKeyLocks(VN_Event *event, int button)
{
    editKeysInRectangle(event, [=](VN_Fcvkey &key) {
        if (button == TOGGLE)
            flipLock(key);
        else if (button == CLEAR || button == SET)
            vn_fkeySetType(key, button == SET ? VN_KEY_LOCKED : VN_KEY_FREE);
    });
}
