// The buttons of a dialog that key all its values at once, and go from key to key

#include <math.h>

#include <algorithm>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/system/status.h"
#include "editor/effects/custom_dialog/parts.h"

// Limits the loops over the curves of a value: a colour has one curve for each of its four
// components, other types use only the first.
static int nbComponents(const custom_value_struct *value)
{
    return value->type == VN_CUSTOM_COLOUR ? 4 : 1;
}

static void setKey(custom_value_struct *value, int component, int frame, float number)
{
    // A reference to the value's own pointer, so a newly allocated curve is stored there at once.
    // If the allocation fails, no key is added.
    fcurve *&curve = value->fcv[component];
    if (!curve && (curve = VN_fcurveAllocate(/*type=*/0, value)))
        curve->interp = VN_INTERP_SPLINE;
    if (curve)
        VN_fcurveAddKey(curve, vn_newFrameKey(frame, number, VN_INTERP_SPLINE));
}

// With isDso, a value can be keyed if its first curve exists, whatever its type. Otherwise the
// type decides, and setKey creates missing curves.
static bool canKey(const custom_value_struct *value, bool isDso)
{
    return isDso ? value->fcv[0] != nullptr
                 : value->type == VN_CUSTOM_FLOAT || value->type == VN_CUSTOM_COLOUR;
}

static bool setKeys(VN_CustomDialog *dialog, int frame, bool isDso)
{
    bool isAnySet = false;
    for (custom_value_struct *value = dialog->values.next; value; value = value->next)
        for (int i = 0; canKey(value, isDso) && i < nbComponents(value); ++i) {
            // Curves hold floats, so integers and states are converted. They get here only with
            // isDso, since canKey refuses them otherwise.
            const float number = value->type == VN_CUSTOM_COLOUR    ? value->color[i]
                                 : value->type == VN_CUSTOM_INTEGER ? float(value->ivalue)
                                 : value->type == VN_CUSTOM_STATE   ? float(value->state)
                                                                    : value->fvalue;
            setKey(value, i, frame, number);
            isAnySet = true;
        }
    return isAnySet;
}

// Collects the addresses of the pointers rather than the curves, so that deleteKeys can hand the
// value's own pointer to VN_fcurveRemove.
static std::vector<fcurve **> keyedCurves(VN_CustomDialog *dialog)
{
    std::vector<fcurve **> curves;
    for (custom_value_struct *value = dialog->values.next; value; value = value->next)
        for (int i = 0; i < nbComponents(value); ++i)
            if (value->fcv[i] && value->fcv[i]->nbKeys > 0)
                curves.push_back(&value->fcv[i]);
    return curves;
}

// Returns the frame of the next or previous key. The last key is followed by the first one.
static int nearestKey(const std::vector<fcurve **> &curves, int frame, bool isForward)
{
    // At least one key must exist, as front() and back() need it; keyedCurves leaves out curves
    // without keys, and the caller refuses an empty list.
    std::vector<int> frames;
    for (fcurve **curve : curves)
        for (int i = 0; i < (*curve)->nbKeys; ++i)
            frames.push_back(VN_fkeyFrame(&(*curve)->keys[i]));
    std::sort(frames.begin(), frames.end());
    if (isForward) {
        // With keys at 5, 12 and 30, the next one from 12 is 30, as upper_bound passes over the
        // present frame, and from 30 it is 5.
        const auto next = std::upper_bound(frames.begin(), frames.end(), frame);
        return next == frames.end() ? frames.front() : *next;
    }
    // lower_bound stops at the present frame or after it, so the entry before it is the previous
    // key: 5 from 12, and 30 from 5.
    const auto position = std::lower_bound(frames.begin(), frames.end(), frame);
    return position == frames.begin() ? frames.back() : position[-1];
}

// isKept: a key wasn't deleted, as it was the last one of its curve
static bool deleteKeys(const std::vector<fcurve **> &curves, int frame, bool isDso, bool *isKept)
{
    bool isAnyFound = false;
    for (fcurve **curve : curves) {
        const VN_Fcvkey *keys = (*curve)->keys, *end = keys + (*curve)->nbKeys;
        const VN_Fcvkey *key =
            std::find_if(keys, end, [=](const VN_Fcvkey &one) { return VN_fkeyFrame(&one) == frame; });
        if (key == end)
            continue;
        // Set before the test for the last key, so the caller can tell a key that had to stay from
        // a frame without keys.
        isAnyFound = true;
        if (isDso && (*curve)->nbKeys == 1) {
            *isKept = true;
            continue;
        }
        // The function counts keys from 1, the pointer difference from 0.
        VN_fcurveRemoveKeyIndex(*curve, int(key - keys) + 1);
        // With isDso this is never reached with 0 keys, since the last key was skipped above.
        if ((*curve)->nbKeys == 0)
            VN_fcurveRemove(curve);
    }
    return isAnyFound;
}

static int refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return -1;
}

int vn_cusKeyValues(VN_CustomDialog *dialog, vn_CusKeyStep step, int frame, bool isDso)
{
    // Setting comes first because it works without existing keys; the other steps need at least
    // one.
    if (step == VN_CUS_KEY_SET) {
        if (!setKeys(dialog, frame, isDso))
            return refuse("No values to key in this dialog!");
        VN_displayStatus("Key set");
        return frame;
    }

    const std::vector<fcurve **> curves = keyedCurves(dialog);
    if (curves.empty())
        return refuse("No keyed values in this dialog!");
    if (step != VN_CUS_KEY_DELETE)
        return nearestKey(curves, frame, step == VN_CUS_KEY_NEXT);

    bool isKept = false;
    if (!deleteKeys(curves, frame, isDso, &isKept))
        return refuse("Not currently at a key!");
    // One kept key is enough for this message, even if keys of other curves were deleted.
    if (isKept)
        VN_displayStatusError("Cannot delete last key!");
    else
        VN_displayStatus("Key deleted");
    return frame;
}

static bool isLevel(const fcurve *curve)
{
    return std::all_of(curve->keys, curve->keys + curve->nbKeys,
                       [=](const VN_Fcvkey &key) { return key.value == curve->keys[0].value; });
}

bool vn_cusFlattenCurves(VN_CustomDialog *dialog, int frame)
{
    bool hasMore = false;
    for (custom_value_struct *value = dialog->values.next; value; value = value->next) {
        fcurve *curve = value->fcv[0];
        if (!curve || curve->nbKeys == 0 || value->type != VN_CUSTOM_FLOAT)
            continue;
        const float shown = VN_fcurveFrameValue(curve, frame);
        // The tolerance grows with the value: about 0.002 at 200, but never below 0.00001, so that
        // values near 0 don't count as changed through rounding.
        if (fabsf(value->fvalue - shown) <= 1e-5f * std::max(1.0f, fabsf(shown)))
            continue;
        if (!isLevel(curve)) {
            // The loop goes on, so level curves further down the list still get their new values.
            hasMore = true;
            continue;
        }
        vn_cusMakeLevel(curve, value->fvalue);
    }
    return hasMore;
}
