/*
 * Connects the items of a dialog with values in a record through a table of fields. The values are
 * copied into the items first, clicks then change only the items, and the record is written at the
 * end if the user accepts. The type of the item, the kind of the field and the type of the pointer
 * together decide how a value is shown and read back, so show() and vn_recordStore() must treat
 * each combination alike.
 */
#include "editor/ui/dialog/record_dialog.h"

#include <algorithm>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/temporary_value.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"

static bool isText(const __VN_Dialog *dialog, int item)
{
    return vn_dataOf<VN_TextEdit>(dialog, item) != nullptr;
}

static vn_NumberField numberOf(const vn_RecordField &field, float *value)
{
    return {field.item, value, "%1.6f", field.unit};
}

// Works for all three pointer types; a float loses its fraction.
static int integerOf(const vn_RecordField &field)
{
    return std::visit([](const auto *value) { return int(*value); }, field.value);
}

static void show(__VN_Dialog *dialog, const vn_RecordField &field)
{
    if (field.kind == VN_CHOICE) {
        VN_setStateItem(dialog, field.item, integerOf(field) == field.choice);
    } else if (field.kind == VN_ENTRY) {
        // Records count entries from 1, the menu from 0: a stored 3 selects entry 2.
        // vn_recordStore() adds the 1 again.
        VN_setPopMenuSel(dialog, field.item, field.choice, integerOf(field) - 1);
    } else if (!isText(dialog, field.item)) {
        VN_setStateItem(dialog, field.item, integerOf(field) != 0);
    } else if (float *const *real = std::get_if<float *>(&field.value)) {
        const vn_NumberField number = numberOf(field, *real);
        vn_numberFieldsShow(dialog, {&number, 1});
    } else {
        VN_setTexed(dialog, field.item, std::to_string(integerOf(field)).c_str());
    }
}

void vn_recordShow(__VN_Dialog *dialog, std::span<const vn_RecordField> fields)
{
    for (const vn_RecordField &field : fields)
        if (VN_Scroll *item = vn_dialogItem(dialog, field.item)) {
            const TemporaryValue refresh(item->refresh, nullptr);
            show(dialog, field);
        }
}

// Callers may repeat this after each click, since a number that stays usable is not shown again.
void vn_recordGrey(__VN_Dialog *dialog, const vn_RecordField &number, int first, int last, bool isGreyed)
{
    // Must be read before the loop, which changes this state.
    const bool wasGreyed = VN_getStateGhost(dialog, number.item) == VN_STATE_GHOSTED;
    for (int item = first; item <= last; ++item)
        VN_setStateGhost(dialog, item, isGreyed);
    // The number was usable and remains so. Showing it again would replace what the user has typed
    // with the old value of the record.
    if (!isGreyed && !wasGreyed)
        return;
    vn_RecordField shown = number;
    // The 0 is only displayed. The record keeps its value, which returns to the field when the
    // number is no longer greyed.
    int32_t none = 0;
    if (isGreyed)
        shown.value = &none;
    vn_recordShow(dialog, {&shown, 1});
}

bool vn_recordClick(__VN_Dialog *dialog, std::span<const vn_RecordField> fields, int item)
{
    const auto clicked = std::find_if(fields.begin(), fields.end(),
                                      [=](const vn_RecordField &field) { return field.item == item; });
    if (clicked == fields.end() || isText(dialog, item))
        return false;
    if (clicked->kind == VN_CHOICE) {
        // Radio buttons form a group if their fields point to the same value, so exactly the
        // clicked one is switched on and the others of its group off.
        for (const vn_RecordField &field : fields)
            if (field.kind == VN_CHOICE && field.value == clicked->value)
                VN_setStateItem(dialog, field.item, field.item == item);
    } else if (clicked->kind == VN_VALUE) {
        vn_flipItem(dialog, item);
    }
    return true;
}

void vn_recordStore(__VN_Dialog *dialog, std::span<const vn_RecordField> fields)
{
    for (const vn_RecordField &field : fields) {
        float *const *real = std::get_if<float *>(&field.value);
        // A greyed text shows 0 in place of the real value, so storing it would erase that value.
        if (isText(dialog, field.item) && VN_getStateGhost(dialog, field.item) == VN_STATE_GHOSTED)
            continue;
        if (real && field.kind == VN_VALUE) {
            const vn_NumberField number = numberOf(field, *real);
            vn_numberFieldsStore(dialog, {&number, 1});
            continue;
        }
        const bool isTyped = field.kind == VN_VALUE && isText(dialog, field.item),
                   isOn = vn_itemIsOn(dialog, field.item);
        // Several fields share one value here. Only the button that is on may write its `choice`;
        // the others would overwrite it.
        if (field.kind == VN_CHOICE && !isOn)
            continue;
        const int newValue = isTyped                   ? VN_getTexedLong(dialog, field.item)
                             : field.kind == VN_ENTRY  ? VN_popupGetSelItem(dialog, field.item) + 1
                             : field.kind == VN_CHOICE ? field.choice
                                                       : isOn;
        // Typed numbers can exceed 16 bits. They are clamped, so 40000 becomes 32767 and doesn't
        // wrap to a negative number.
        if (int16_t *const *value = std::get_if<int16_t *>(&field.value))
            **value = int16_t(std::clamp<int>(newValue, INT16_MIN, INT16_MAX));
        else if (int32_t *const *value = std::get_if<int32_t *>(&field.value))
            **value = newValue;
    }
}

bool vn_runRecordDialog(int number, std::span<const vn_RecordField> fields,
                        void (*changed)(__VN_Dialog *dialog))
{
    return vn_runDialog(
        number,
        [=](__VN_Dialog *dialog) {
            vn_recordShow(dialog, fields);
            if (changed)
                changed(dialog);
        },
        [=](__VN_Dialog *dialog, int item) {
            // The result isn't needed: `changed` runs after clicks on items outside the table and
            // after typed texts too.
            vn_recordClick(dialog, fields, item);
            if (changed)
                changed(dialog);
        },
        [=](__VN_Dialog *dialog) { vn_recordStore(dialog, fields); });
}
