/*
 * Changes the text, cursor and selection of text edits, and tracks which one has the keyboard
 * focus. New text passes through one helper that sets text and length together. The selection is
 * set after it, since its ends are clamped to the new length. Focus is followed through colour
 * sliders into their sub-dialog.
 */
#include "core/dialog/field.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>

#include "core/dialog/typed_text.h"
#include "core/system/text.h"

int32_t VN_texwidth = 9;

static void replaceText(VN_TextEdit *edit, const std::string &text)
{
    // Copied before the old text is freed. If memory runs out, text and length stay as they were
    // and still match.
    char *copy = stringCopy(text.c_str());
    if (!copy)
        return;
    free(edit->text);
    edit->text = copy;
    edit->length = int32_t(text.size());
}

void vn_fieldSetText(VN_TextEdit *edit, const char *text)
{
    replaceText(edit, text ? text : "");
    edit->firstVisible = 0;
    vn_fieldSelect(edit, /*fixed=*/0, edit->length);
}

void vn_fieldSelect(VN_TextEdit *edit, int fixed, int moving)
{
    // With 5 characters, fixed 4 and moving 1 give cursor 1, selectionEnd 4 and movingEnd 1.
    fixed = std::clamp(fixed, 0, edit->length);
    edit->movingEnd = std::clamp(moving, 0, edit->length);
    edit->cursor = std::min(fixed, edit->movingEnd);
    edit->selectionEnd = std::max(fixed, edit->movingEnd);
}

void vn_fieldSelectWord(VN_TextEdit *edit)
{
    const std::string text = edit->text ? edit->text : "";
    const size_t cursor = size_t(edit->cursor);
    if (cursor < text.size() && text[cursor] == ' ')
        return;
    // At cursor 0 there is nothing before to search, and cursor - 1 would wrap around. In "red
    // green" with cursor 6, the blank is at 3, so 4 to 9 is selected, with the start as the moving
    // end.
    const size_t blank = cursor > 0 ? text.rfind(' ', cursor - 1) : text.npos;
    vn_fieldSelect(edit, int(std::min(text.find(' ', cursor), text.size())),
                   blank == text.npos ? 0 : int(blank) + 1);
}

void vn_fieldReplaceSelection(VN_TextEdit *edit, const char *piece)
{
    std::string text = edit->text ? edit->text : "";
    const size_t from = size_t(edit->cursor);
    text.replace(from, size_t(edit->selectionEnd) - from, piece);
    replaceText(edit, text);
    const int end = int(from + strlen(piece));
    vn_fieldSelect(edit, end, end);
}

// ---- Numbers

bool vn_fieldIsInteger(const VN_TextEdit *edit)
{
    return edit->fieldType == VN_FIELD_INT || edit->fieldType == VN_FIELD_INT_FROM0 ||
           edit->fieldType == VN_FIELD_INT_FROM1;
}

void vn_fieldSetNumber(__VN_Dialog *dialog, int item, float value)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, item);
    if (!edit)
        return;
    // Clamped as a double, because float can't hold INT32_MAX exactly, and before the conversion,
    // which is undefined out of range. 3e9 becomes 2147483647, and -2.7 becomes -2.
    const auto integer = int64_t(std::clamp<double>(value, INT32_MIN, INT32_MAX));
    if (vn_fieldIsInteger(edit))
        VN_setTexed(dialog, item, std::to_string(integer).c_str());
    else
        vn_showNumber(dialog, item, value);
}

// ---- Visible part

int vn_fieldColumns(const VN_Scroll *item)
{
    const auto *edit = vn_dataOf<VN_TextEdit>(item);
    const int arrows = edit && edit->fieldType == VN_FIELD_TEXT ? 30 : 0;
    constexpr int margins = 8;
    // A text field 128 pixels wide has (128 - 30 - 8) / 9 = 10 columns.
    return std::max(1, (item->x2 - item->x1 - arrows - margins) / std::max(1, VN_texwidth));
}

void vn_fieldScrollToCursor(VN_Scroll *item)
{
    // Scrolls no further than needed: with 10 columns and movingEnd 25, firstVisible 0 becomes 15,
    // but 20 stays.
    if (auto *edit = vn_dataOf<VN_TextEdit>(item))
        edit->firstVisible = std::clamp(
            edit->firstVisible, std::max(0, edit->movingEnd - vn_fieldColumns(item)), edit->movingEnd);
}

// ---- Active text edit

VN_Scroll *vn_dialogActiveText(__VN_Dialog *dialog)
{
    // active counts from 0, so -1 asks for item 0, which doesn't exist.
    VN_Scroll *item = dialog ? vn_dialogItem(dialog, dialog->active + 1) : nullptr;
    if (const auto *group = vn_dataOf<VN_StructColSliders>(item))
        return vn_dialogActiveText(group->subDialog);
    return vn_dataOf<VN_TextEdit>(item) ? item : nullptr;
}

void vn_dialogActivate(__VN_Dialog *dialog, int item)
{
    const int former = dialog->active + 1;
    dialog->active = item - 1;
    if (former == item)
        return;
    // Item 0 in the sub-dialog means none, so its own active field loses focus and selection too.
    if (const auto *group = vn_dataOf<VN_StructColSliders>(dialog, former))
        return group->subDialog ? vn_dialogActivate(group->subDialog, /*item=*/0) : void();
    if (auto *edit = vn_dataOf<VN_TextEdit>(dialog, former))
        vn_fieldSelect(edit, /*fixed=*/0, /*moving=*/0);
}
