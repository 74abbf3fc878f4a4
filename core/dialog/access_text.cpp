// The content, selection and cursor of text edits

#include <algorithm>
#include <limits.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/dialog/field.h"
#include "core/dialog/typed_text.h"
#include "core/system/plain_numbers.h"
#include "core/system/text.h"
#include "core/system/tokens.h"

void VN_setTexed(__VN_Dialog *dialog, int item, const char *text)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    // For a colour item the text goes to the active field of its sub-dialog. `active` counts from
    // 0 and items from 1, hence the added 1; if it is negative, no field is active and nothing is
    // set.
    if (const auto *group = vn_dataOf<VN_StructColSliders>(scroll)) {
        if (group->subDialog && group->subDialog->active >= 0)
            VN_setTexed(group->subDialog, group->subDialog->active + 1, text);
        return;
    }
    auto *edit = vn_dataOf<VN_TextEdit>(scroll);
    if (!edit)
        return;

    // Has to come before the scrolling below, which needs the length of the new text. With 50
    // characters and 20 columns, the first 30 are hidden.
    vn_fieldSetText(edit, text);
    if (text && *text == '/') // shows the end of a long path, which has the file's name
        edit->firstVisible = std::max(0, edit->length - vn_fieldColumns(scroll));
    // In a closed dialog, fields can be filled without running their refresh functions.
    if (vn_isOpen(dialog) && scroll->refresh)
        scroll->refresh(dialog);
}

// Gives an empty text instead of null, so that the callers can parse it directly. The pointer is
// into the field and is good only until its text changes.
static const char *textOf(const __VN_Dialog *dialog, int item)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    return edit && edit->text ? edit->text : "";
}

void VN_getTexed(__VN_Dialog *dialog, int item, char **text)
{
    // Three outcomes: an item that isn't a text edit leaves `text` untouched, an edit without text
    // gives null, and otherwise the caller gets a new string to free.
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    if (!edit)
        return;
    *text = edit->text ? stringCopy(vn_typedText(dialog, item).c_str()) : nullptr;
}

std::string vn_typedText(__VN_Dialog *dialog, int item)
{
    const std::string text = textOf(dialog, item);
    // Only spaces at the end are dropped. If there is nothing but spaces, the search gives npos,
    // and npos + 1 wraps to 0, so the result is empty.
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

void vn_showNumber(__VN_Dialog *dialog, int item, double value, int decimals)
{
    // The largest double has 309 digits. With sign, point and final zero, 88 decimals still fit;
    // snprintf cuts off what goes beyond.
    char text[400]; // fits the largest double
    {
        // The block ends the life of `plain` before VN_setTexed, which may run a refresh function.
        const PlainNumbers plain;
        snprintf(text, sizeof text, "%.*f", decimals, value);
    }
    VN_setTexed(dialog, item, text);
}

// Keeps copies of the texts as they are now, without spaces at the end. The dialog must live as
// long as this object, which stores only its pointer.
vn_FormerTexts::vn_FormerTexts(__VN_Dialog *shown, std::initializer_list<int> items) : dialog(shown)
{
    for (const int item : items)
        texts.emplace_back(item, vn_typedText(dialog, item));
}

void vn_FormerTexts::putBack() const
{
    // Texts return in the order of `items`, and in an open dialog each may run its refresh
    // function while later fields still have their newer texts.
    for (const auto &[item, text] : texts)
        VN_setTexed(dialog, item, text.c_str());
}

float VN_getTexedFloat(__VN_Dialog *dialog, int item)
{
    return vn_textToFloat(textOf(dialog, item));
}

int VN_getTexedLong(__VN_Dialog *dialog, int item)
{
    // Reads the leading whole number: "12.7" gives 12, and a text without one gives 0. A long can
    // be wider than an int, so "3000000000" is limited to 2147483647 instead of wrapping.
    return int(std::clamp<long>(strtol(textOf(dialog, item), nullptr, 10), INT_MIN, INT_MAX));
}

void VN_getShort(__VN_Dialog *dialog, int item, int *value)
{
    *value = VN_getTexedLong(dialog, item);
}

void VN_getInt(__VN_Dialog *dialog, int item, int *value)
{
    *value = VN_getTexedLong(dialog, item);
}

void VN_getFloat(__VN_Dialog *dialog, int item, float *value)
{
    *value = VN_getTexedFloat(dialog, item);
}

void VN_setTextedState(__VN_Dialog *dialog, int index, VN_FieldType type)
{
    // `index` counts from 0, unlike `item` elsewhere.
    if (auto *edit = vn_dataOf<VN_TextEdit>(dialog, index + 1))
        edit->fieldType = type;
}

// ---- Selection and cursor

int VN_setTextedSelectionCursor(__VN_Dialog *dialog, int item, int from, int to, int)
{
    auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    if (!edit)
        return 0;
    // A `to` of -1 stands for the end of the text.
    vn_fieldSelect(edit, from, to == -1 ? edit->length : to);
    return 1;
}

int VN_getTextedSelectionCursor(__VN_Dialog *dialog, int item, int *from, int *to)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    // The result 0 means that `from` and `to` weren't set.
    if (!edit)
        return 0;
    *from = edit->cursor;
    *to = edit->selectionEnd;
    return 1;
}

void VN_getTexedSelection(__VN_Dialog *dialog, int item, char **text)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    *text = nullptr;
    // The selection includes `cursor` but not `selectionEnd`: in "hello", 1 and 3 give "el". An
    // empty selection gives null. `selectionEnd` mustn't exceed the text's length, since that many
    // characters are copied first.
    if (edit && edit->text && edit->selectionEnd > edit->cursor)
        *text = stringCopy(
            std::string(edit->text, size_t(edit->selectionEnd)).substr(size_t(edit->cursor)).c_str());
}

int VN_getTexedCursorLowPos(__VN_Dialog *dialog, int *item)
{
    // Looks at the active item only. If that isn't a text edit, both the item and the result are
    // -1.
    const auto *edit = dialog ? vn_dataOf<VN_TextEdit>(dialog, dialog->active + 1) : nullptr;
    *item = edit ? dialog->active + 1 : -1;
    return edit ? edit->cursor : -1;
}

void VN_setTexedCursorPos(__VN_Dialog *dialog, int item, int position)
{
    auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    if (!edit)
        return;
    // Activation comes first, so that the position set below is the one that remains.
    vn_dialogActivate(dialog, item);
    position = position == -1 ? edit->length : position;
    vn_fieldSelect(edit, position, position);
}

void VN_setTexedSelectedWord(__VN_Dialog *dialog, int item, const char *text, const char *position)
{
    auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    if (!edit)
        return;
    // `position` must point into `text`. The index is taken before the text is set, because `text`
    // may be the field's own text, which is replaced then.
    const int cursorIndex = text && position ? int(position - text) : 0;
    VN_setTexed(dialog, item, text);
    vn_dialogActivate(dialog, item);
    vn_fieldSelect(edit, cursorIndex, cursorIndex);
    vn_fieldSelectWord(edit);
}

void VN_insertTexedWord(__VN_Dialog *dialog, int item, const char *word)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    auto *edit = vn_dataOf<VN_TextEdit>(scroll);
    if (!edit || !word)
        return;

    // The whole text is set again, so that the linked slider and the refresh callback follow.
    VN_TextEdit typed = *edit;
    // Copying the record copies only the pointer to the text. The working copy needs its own
    // string, or the replacement would work on the field's text.
    typed.text = stringCopy(edit->text ? edit->text : "");
    vn_fieldReplaceSelection(&typed, word);
    VN_setTexed(dialog, item, typed.text);
    free(typed.text);
    // Setting the text doesn't keep the cursor of the working copy, so it is carried over. It
    // needs only the number, which is still there after the text is freed.
    vn_fieldSelect(edit, typed.movingEnd, typed.movingEnd);
    vn_fieldScrollToCursor(scroll);
}
