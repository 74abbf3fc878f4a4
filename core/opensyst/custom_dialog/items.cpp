// Shows values in the items of a dialog, and reads them back. A number is read only if its text was changed, because
// the text has fewer digits.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/dialog/menu.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/system/plain_numbers.h"
#include "core/system/text.h"

// Carries values between the records of an effect and the items of its dialog, with the kind of
// data that an item holds deciding how it is written or read. On the way to the screen, setToFrame
// first takes the values of curves with keys and showValue then writes the item; on the way back,
// readValue changes the record. When the frame changes, VN_cusDialogSetAnimatedValues repeats the
// first path for keyed values and reports each rewritten item to an effect in a shared object. A
// curve without keys counts as no curve, so the stored value stays.
static bool hasKeys(const fcurve *curve)
{
    return curve && curve->nbKeys > 0;
}

static void setToFrame(custom_value_struct *value, int frame)
{
    // A number has one curve, a colour has one for each channel. A channel without keys keeps its
    // value: if fcv[1] alone has keys, color[1] alone changes.
    if (value->type == VN_CUSTOM_FLOAT && hasKeys(value->fcv[0]))
        value->fvalue = VN_fcurveFrameValue(value->fcv[0], frame);
    for (size_t i = 0; value->type == VN_CUSTOM_COLOUR && i < std::size(value->fcv); ++i)
        if (hasKeys(value->fcv[i]))
            value->color[i] = VN_fcurveFrameValue(value->fcv[i], frame);
}

// A float gets six decimals, so 0.12345678 becomes 0.123457. readValue compares the item with this
// text to find out whether it was edited, so showing and reading must both use this function.
static std::string textOf(const custom_value_struct *value)
{
    const PlainNumbers plain;
    return value->type == VN_CUSTOM_FLOAT     ? std::to_string(value->fvalue)
           : value->type == VN_CUSTOM_INTEGER ? std::to_string(value->ivalue)
           : value->text                      ? value->text
                                              : "";
}

static void showValue(__VN_Dialog *dialog, const custom_value_struct *value)
{
    const VN_Scroll *item = vn_dialogItem(dialog, value->item);
    if (const auto *popup = vn_dataOf<VN_PopupData>(item)) {
        if (popup->menu)
            VN_setPopMenuSel(dialog, value->item, popup->menu->id, value->ivalue);
    }
    if (vn_dataOf<VN_CheckData>(item) || vn_dataOf<VN_RadioData>(item))
        VN_setStateItem(dialog, value->item, value->state);
    else if (vn_dataOf<VN_TextEdit>(item))
        VN_setTexed(dialog, value->item, textOf(value).c_str());
    else if (vn_dataOf<VN_StructColSliders>(item))
        VN_setColor(dialog, value->item,
                    {value->color[0], value->color[1], value->color[2], value->color[3]});
}

// Expects the first value itself, whereas VN_cusDialogSetAnimatedValues expects the head of the
// list and starts behind it. Without a dialog, the values aren't set to the frame either.
void vn_cusShowValues(__VN_Dialog *dialog, custom_value_struct *first, int frame)
{
    for (custom_value_struct *value = first; dialog && value; value = value->next) {
        setToFrame(value, frame);
        showValue(dialog, value);
    }
}

static void readValue(__VN_Dialog *dialog, custom_value_struct *value)
{
    const VN_Scroll *item = vn_dialogItem(dialog, value->item);
    if (vn_dataOf<VN_PopupData>(item)) {
        value->ivalue = VN_popupGetSelItem(dialog, value->item);
    } else if (vn_dataOf<VN_CheckData>(item) || vn_dataOf<VN_RadioData>(item)) {
        int state = 0;
        VN_getStateItem(dialog, value->item, &state);
        value->state = int16_t(state);
    } else if (const auto *edit = vn_dataOf<VN_TextEdit>(item)) {
        if (value->type == VN_CUSTOM_TEXT) {
            // The record owns its text, so the old one is freed and the pointer cleared before
            // VN_getTexed gets its address.
            free(std::exchange(value->text, nullptr));
            VN_getTexed(dialog, value->item, &value->text);
        } else if (value->type == VN_CUSTOM_INTEGER) {
            value->ivalue = VN_getTexedLong(dialog, value->item);
        } else if (value->type == VN_CUSTOM_FLOAT && !vn_textsEqual(edit->text, textOf(value).c_str())) {
            value->fvalue = VN_getTexedFloat(dialog, value->item);
        }
    } else if (vn_dataOf<VN_StructColSliders>(item)) {
        const VN_RGBA colour = VN_getColor(dialog, value->item);
        const float channels[] = {colour.red, colour.green, colour.blue, colour.alpha};
        std::copy(channels, channels + 4, value->color);
    }
}

void vn_cusTakeValues(VN_CustomDialog *dialog)
{
    for (custom_value_struct *value = dialog->values.next; dialog->dialog && value; value = value->next)
        readValue(dialog->dialog, value);
}

// ---- Changes of the frame while a dialog is open

void VN_cusDialogSetAnimatedValues(__VN_Dialog *dialog, custom_value_struct *values, int frame)
{
    custom_effect_list_struct *effect = vn_cusDialogEffect;
    const bool isDso = vn_cusIsDso(effect);
    if (!dialog || !values || (effect && effect->disabled))
        return;

    // Set before the items change, so that code called through vn_cusItemChanged finds the new
    // frame here.
    vn_cusDialogRun.frame = frame;
    constexpr int frameItem = 7;
    if (vn_dataOf<VN_TextEdit>(dialog, frameItem)) {
        VN_setTexed(dialog, frameItem, std::to_string(frame).c_str());
        if (isDso && vn_cusIsRefusal(vn_cusItemChanged(effect, frameItem)))
            return;
    }
    for (custom_value_struct *value = values->next; value; value = value->next) {
        // One keyed channel is enough. Other values don't depend on the frame, and showing them
        // again could replace what the user has typed since.
        const bool isKeyed = hasKeys(value->fcv[0]) || hasKeys(value->fcv[1]) || hasKeys(value->fcv[2]) ||
                             hasKeys(value->fcv[3]);
        if (!isKeyed)
            continue;
        setToFrame(value, frame);
        showValue(dialog, value);
        // A refusal ends the update, so the values behind this one keep those of the former frame.
        if (isDso && vn_cusIsRefusal(vn_cusItemChanged(effect, value->item)))
            return;
    }
}
