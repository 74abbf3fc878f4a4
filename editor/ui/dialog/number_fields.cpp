/*
 * Converts between floats in a record and the texts of a dialog. Showing divides by the unit and
 * storing multiplies by it; both use textOf(), so storing can tell an untouched field from an
 * edited one.
 */
#include "editor/ui/dialog/number_fields.h"

#include <stdio.h>

#include <string>

#include "core/dialog/dialog.h"
#include "core/system/tokens.h"

static std::string textOf(const vn_NumberField &field, float value)
{
    char text[64];
    if (field.unit != 1) { // floats have seven digits, and a conversion leaves random digits behind them
        snprintf(text, sizeof text, "%.7g", double(value));
        value = vn_textToFloat(text);
    }
    snprintf(text, sizeof text, field.format, double(value));
    return text;
}

void vn_numberFieldsShow(__VN_Dialog *dialog, std::span<const vn_NumberField> fields)
{
    for (const vn_NumberField &field : fields)
        VN_setTexed(dialog, field.item, textOf(field, *field.value / field.unit).c_str());
}

void vn_numberFieldsStore(__VN_Dialog *dialog, std::span<const vn_NumberField> fields)
{
    for (const vn_NumberField &field : fields) {
        // Compares with the text as shown, not with the stored value: 0.12345 appears as "0.123",
        // and an untouched field reads 0.123 again, so 0.12345 stays.
        const float typed = VN_getTexedFloat(dialog, field.item),
                    former = vn_textToFloat(textOf(field, *field.value / field.unit).c_str());
        if (typed != former)
            *field.value = typed * field.unit;
    }
}
