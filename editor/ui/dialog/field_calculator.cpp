// Number fields accept a small sum: 12*4 becomes 48 when the user leaves the field. There can be only one operation;
// anything after a second operator is ignored.

#include <ctype.h>
#include <limits.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "core/dialog/field.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/tokens.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"

// Checks what is typed into number fields and evaluates it when the field is left.
// vn_textedAcceptChar filters single characters by the type of the field. Later
// vn_calculateTextEdit hands the text to vn_textedPerformCalc, which looks for an operator, splits
// the text there, calculates and returns the result as a new string. This goes back into the field
// before the linked slider and the refresh function are told. vn_dialogCommit calls
// vn_textedIsFinite before that, to restore the former text if a real number is out of range.
static bool isReal(int fieldType)
{
    return fieldType == VN_FIELD_FLOAT || fieldType == VN_FIELD_FLOAT_FROM0;
}

int vn_textedAcceptChar(int character, const VN_Scroll *item)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(item);
    // Zero has to be refused here, because strchr would find it as the end of the string and so
    // accept it.
    if (!edit || character <= 0 || character > 255)
        return 0;
    if (edit->fieldType == VN_FIELD_TEXT)
        return character >= 0x80 || isprint(character);

    // A minus at the start would make the number negative; further on it is a subtraction, which
    // fields from 0 or 1 allow as well.
    const bool isNegative = character == '-' && edit->cursor == 0;
    switch (edit->fieldType) {
    case VN_FIELD_FLOAT_FROM0:
        return !isNegative && strchr("0123456789.-+*/", character);
    case VN_FIELD_FLOAT:
    case VN_FIELD_FLOAT_PLAIN:
        return strchr("0123456789.-+*/", character) != nullptr;
    case VN_FIELD_INT_FROM0:
    case VN_FIELD_INT_FROM1:
        return !isNegative && strchr("0123456789-+*/", character);
    case VN_FIELD_INT:
    case VN_FIELD_INT_PLAIN:
        return strchr("0123456789-+*/", character) != nullptr;
    default:
        return 0;
    }
}

// ---- Sums

// Clamps numbers beyond the range of int
static int integerIn(const char *text)
{
    // strtol stops at the first character that doesn't belong to the number, so "4*2" gives 4 and
    // "8.5" gives 8. Text without a number gives 0.
    return int(std::clamp<long>(strtol(text, nullptr, 10), INT_MIN, INT_MAX));
}

// The position must point to the operator within the same text: "12*4" with the position at the
// star gives 12 and 4, and returns the star.
int vn_textedExtractI(const char *text, const char *position, int *left, int *right)
{
    *left = integerIn(std::string(text, position).c_str());
    *right = integerIn(position + 1);
    return *position;
}

int vn_textedExtractF(const char *text, const char *position, float *left, float *right)
{
    *left = vn_textToFloat(std::string(text, position).c_str());
    *right = vn_textToFloat(position + 1);
    return *position;
}

// Division by zero and unknown operators return the left number unchanged.
template <class Number>
static Number sum(Number left, Number right, int oper)
{
    switch (oper) {
    case '+':
        return left + right;
    case '-':
        return left - right;
    case '*':
        return left * right;
    case '/':
        return right == 0 ? left : left / right;
    default:
        return left;
    }
}

// Results too large for an int wrap around.
int vn_doCalcI(int left, int right, int oper)
{
    // Calculating in 64 bits keeps the sum or product of two ints from overflowing before it is
    // narrowed: 2147483647 + 1 becomes -2147483648.
    return int(sum<int64_t>(left, right, oper));
}

float vn_doCalcF(float left, float right, int oper)
{
    return sum(left, right, oper);
}

// Returns the operator that is used. A sign before the first number is no operator.
static const char *operatorIn(const char *sum)
{
    // For "-5-3" the search starts at the 5, so the text is split at the second minus into -5 and
    // 3, which gives -8.
    const char *rest = *sum == '+' || *sum == '-' ? sum + 1 : sum;
    for (const char oper : {'+', '-', '/', '*'})
        if (const char *result = strchr(rest, oper))
            return result;
    return nullptr;
}

// The user is warned only if the value had to be raised.
template <class Number>
static Number atLeast(Number least, Number value, const char *message)
{
    if (value >= least)
        return value;
    VN_statusDisplayMessage(message, VN_SEVERITY_WARNING);
    return least;
}

// The format must suit the type of the value: callers pass a double for real fields and an int for
// the others.
static std::string formatted(const char *format, auto value)
{
    char text[400];
    snprintf(text, sizeof text, format, value);
    return text;
}

static float realSum(const char *text, const char *oper)
{
    if (!oper)
        return vn_textToFloat(text);
    float left, right;
    const int operation = vn_textedExtractF(text, oper, &left, &right);
    return vn_doCalcF(left, right, operation);
}

// Other types are always finite. The text of a plain field is read as one number, without looking
// for an operator.
bool vn_textedIsFinite(const VN_TextEdit *edit)
{
    const bool isPlain = edit->fieldType == VN_FIELD_FLOAT_PLAIN;
    return !(isPlain || isReal(edit->fieldType)) ||
           std::isfinite(realSum(edit->text, isPlain ? nullptr : operatorIn(edit->text)));
}

// The caller has to free the result. Null means that there was no text or that this type of field
// isn't calculated.
char *vn_textedPerformCalc(const char *text, int fieldType, const char *format)
{
    if (!text || fieldType < VN_FIELD_FLOAT || fieldType > VN_FIELD_INT_FROM1)
        return nullptr;
    // operatorIn looks for a sign at the very first character. With blanks before it, the minus of
    // " -5" would be taken for an operator.
    text += strspn(text, " \t");
    const char *oper = operatorIn(text);

    if (isReal(fieldType)) {
        float value = realSum(text, oper);
        if (fieldType == VN_FIELD_FLOAT_FROM0)
            value = atLeast(0.0f, value, "Value of text edit has been rounded to 0.0");
        return stringCopy(formatted(oper ? "%3.4f" : format ? format : "%f", double(value)).c_str());
    }

    int left = integerIn(text), right = 0;
    if (oper) {
        const int operation = vn_textedExtractI(text, oper, &left, &right);
        left = vn_doCalcI(left, right, operation);
    }
    // The limit applies to the result, not to the numbers in the sum: 3-5 becomes 0 here, and 1 in
    // fields from 1.
    if (fieldType == VN_FIELD_INT_FROM0)
        left = atLeast(/*least=*/0, left, "Value of text edit has been rounded to 0");
    if (fieldType == VN_FIELD_INT_FROM1)
        left = atLeast(/*least=*/1, left, "Value of text edit has been changed to 1");
    return stringCopy(formatted(oper || !format ? "%d" : format, left).c_str());
}

// ---- Leaving a field

void vn_calculateTextEdit(__VN_Dialog *dialog, VN_Scroll *item)
{
    if (const auto *group = vn_dataOf<VN_StructColSliders>(item)) {
        // active counts from 0, but items count from 1.
        if (VN_Scroll *field =
                group->subDialog ? vn_dialogItem(group->subDialog, group->subDialog->active + 1) : nullptr)
            vn_calculateTextEdit(group->subDialog, field);
        return;
    }
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    if (!edit || item->state == VN_STATE_GHOSTED)
        return;
    char *result =
        vn_textedPerformCalc(edit->text, edit->fieldType, isReal(edit->fieldType) ? "%3.4f" : "%d");
    const bool isPlain = edit->fieldType == VN_FIELD_FLOAT_PLAIN || edit->fieldType == VN_FIELD_INT_PLAIN;
    if (!result && !isPlain)
        return;

    if (result) { // fields for plain numbers keep the typed text
        vn_fieldSetText(edit, result);
        free(result);
        vn_fieldSelect(edit, /*fixed=*/0, /*moving=*/0);
    }
    // The slider reads the text of the field, so it has to come after the result was stored there.
    if (edit->linkedSlider)
        VN_sliderSet(dialog, edit->linkedSlider, edit->text, /*redraw=*/0);
    if (item->refresh)
        item->refresh(dialog);
    if (vn_isOpen(dialog))
        VN_scrollTextEditDraw(item, /*active=*/1);
}
