// Keys in dialogs: typing into the active text, and going from text to text

#include <algorithm>
#include <cctype>
#include <string>
#include <utility>

#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/status.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/devices.h"
#include "platform/gl/text_keys.h"

enum Character { BACKSPACE = 8, TAB = 9, LINE_FEED = 10, RETURN = 13, ESCAPE = 27, DELETE = 127 };

// The text that was typed into and not committed yet, and its former content. Texts that the user hasn't changed keep
// their exact values.
static struct {
    const __VN_Dialog *dialog = nullptr;
    const VN_TextEdit *edit = nullptr;
    std::string former;
} typing;

// The text that the user has changed and committed by the present event
static struct {
    const __VN_Dialog *dialog = nullptr;
    int item = 0;
} changed;

void vn_dialogCommit(__VN_Dialog *dialog)
{
    VN_Scroll *item = vn_dialogActiveText(dialog);
    if (item && vn_dataOf<VN_TextEdit>(item) == typing.edit) {
        changed = {dialog, dialog->active + 1};
        if (auto *edit = vn_dataOf<VN_TextEdit>(item); !vn_textedIsFinite(edit)) {
            vn_fieldSetText(edit, typing.former.c_str());
            VN_statusDisplayMessage("This is no number", VN_SEVERITY_WARNING);
        }
        vn_calculateTextEdit(dialog, vn_dialogItem(dialog, dialog->active + 1));
    }
    typing = {};
}

bool vn_isBeingTyped(const VN_Scroll *item)
{
    return typing.edit && vn_dataOf<VN_TextEdit>(item) == typing.edit;
}

void vn_dialogForgetTyping(const __VN_Dialog *dialog)
{
    if (typing.dialog == dialog)
        typing = {};
}

int vn_dialogTypedItem(const __VN_Dialog *dialog)
{
    return changed.dialog == dialog ? changed.item : 0;
}

void vn_dialogForgetTypedItem()
{
    changed = {};
}

// ---- From text to text

// Returns the item of the next text, or of the previous one if `step` is -1; 0: none. Colour sliders are one item with
// several texts.
static int nextText(const __VN_Dialog *dialog, int active, int step)
{
    std::vector<int> order = vn_dialogReadingOrder(dialog);
    if (step < 0)
        std::reverse(order.begin(), order.end());
    const auto current = std::find(order.begin(), order.end(), active + 1);
    for (auto next = current == order.end() ? order.begin() : current + 1; next != order.end(); ++next) {
        const VN_Scroll &item = dialog->item(*next);
        const auto *group = vn_dataOf<VN_StructColSliders>(&item);
        if (item.state != VN_STATE_GHOSTED &&
            (vn_dataOf<VN_TextEdit>(&item) ||
             (group && group->subDialog && nextText(group->subDialog, /*active=*/-1, step))))
            return *next;
    }
    return 0;
}

// Returns false if there is no further text.
static bool focusNext(__VN_Dialog *dialog, int step)
{
    if (const auto *group = vn_dataOf<VN_StructColSliders>(dialog, dialog->active + 1))
        if (group->subDialog && focusNext(group->subDialog, step))
            return true;

    const int item = nextText(dialog, dialog->active, step);
    if (!item)
        return false;
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    if (const auto *group = vn_dataOf<VN_StructColSliders>(scroll)) {
        group->subDialog->active = -1;
        focusNext(group->subDialog, step);
        vn_dialogActivate(dialog, item);
        return true;
    }
    auto *edit = vn_dataOf<VN_TextEdit>(scroll);
    vn_dialogActivate(dialog, item);
    vn_fieldSelect(edit, /*fixed=*/0, edit->length);
    edit->firstVisible = 0;
    VN_scrollTextEditDraw(scroll, /*active=*/1);
    return true;
}

bool vn_dialogReturnConfirms(const __VN_Dialog *dialog)
{
    const auto *group = vn_dataOf<VN_StructColSliders>(dialog, dialog->active + 1);
    return !nextText(dialog, dialog->active, /*step=*/1) &&
           !(group && group->subDialog && nextText(group->subDialog, group->subDialog->active, /*step=*/1));
}

// ---- Typing

static void redrawTyped(VN_Scroll *item)
{
    vn_fieldScrollToCursor(item);
    VN_scrollTextEditDraw(item, /*active=*/1);
    if (vn_dataOf<VN_TextEdit>(item)->fieldType == VN_FIELD_TEXT)
        VN_scrollPosDraw(item, VN_ARROWS_BOTH, /*pressed=*/0);
}

static void type(const __VN_Dialog *dialog, VN_Scroll *item, int character)
{
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    if (character == ',' && !vn_textedAcceptChar(',', item))
        character = '.'; // the number pads of many keyboards type a comma
    std::string before = edit->text ? edit->text : "";
    if (character == BACKSPACE || character == DELETE) {
        if (edit->selectionEnd == edit->cursor)
            vn_fieldSelect(edit, edit->cursor, edit->cursor + (character == DELETE ? 1 : -1));
        vn_fieldReplaceSelection(edit, "");
    } else if (vn_textedAcceptChar(character, item) || character == '.') {
        // Fields for whole numbers take the point as well, so that 8.5 becomes 8, not 85.
        const char piece[] = {char(character), 0};
        vn_fieldReplaceSelection(edit, piece);
    } else {
        if (isalpha(uint8_t(character))) // fields for texts accept all letters
            VN_statusDisplayMessage("This is no number", VN_SEVERITY_WARNING);
        return;
    }
    if (typing.edit != edit)
        typing = {dialog, edit, std::move(before)};
    redrawTyped(item);
}

// Returns the new position of the cursor for a key; -1: the key doesn't move it
static int cursorAfter(int key, const VN_TextEdit &edit)
{
    switch (key) {
    case gl::LEFTARROWKEY:
        return std::max(edit.movingEnd - 1, 0);
    case gl::RIGHTARROWKEY:
        return edit.movingEnd + 1;
    case gl::HOMEKEY:
        return 0;
    case gl::ENDKEY:
        return edit.length;
    default:
        return -1;
    }
}

// With Shift, only the end of the selection moves.
static void moveCursor(VN_Scroll *item, int end)
{
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    const int fixed = edit->movingEnd == edit->cursor ? edit->selectionEnd : edit->cursor;
    vn_fieldSelect(edit, vn_shiftHeld() ? fixed : end, end);
    redrawTyped(item);
}

static bool characterTyped(__VN_Dialog *dialog, int character, VN_Event *event)
{
    switch (character) {
    case RETURN:
    case LINE_FEED: {
        vn_dialogCommit(dialog);
        const int item = dialog->active + 1;
        if (!focusNext(dialog, /*step=*/1))
            return true;
        event->type = VN_EVENT_DIALOG_ITEM;
        event->code = item;
        return false;
    }
    case TAB:
        vn_dialogCommit(dialog);
        focusNext(dialog, vn_shiftHeld() ? -1 : 1);
        return false;
    case ESCAPE: // acts when the key is released
        return false;
    }
    VN_Scroll *item = vn_dialogActiveText(dialog);
    if (item && item->state != VN_STATE_GHOSTED)
        type(dialog, item, character);
    return false;
}

int vn_dialogHandleKeyDown(__VN_Dialog *dialog, int device, int value, VN_Event *event)
{
    VN_log(VN_LOGTYPE_USER, "[%d] dialog \"%s\": key %d state %d", dialog->number,
           dialog->title ? dialog->title : "", device, value);
    if (device == gl::KEYBD)
        return characterTyped(dialog, value, event);
    if (device == gl::ESCKEY)
        return 1;
    VN_Scroll *item = vn_dialogActiveText(dialog);
    if (const int cursor = item ? cursorAfter(device, *vn_dataOf<VN_TextEdit>(item)) : -1; cursor >= 0)
        moveCursor(item, cursor);
    return 0;
}
