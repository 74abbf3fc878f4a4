// A number typed over the value field of a transformation. Behind the value that stands there, a sum says what to do
// with it: "2+5" adds 5 to every selected object where 2 was shown.

#include "core/ui/canvas/number_entry.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/model/transform.h"
#include "core/system/tokens.h"
#include "core/ui/canvas.h"
#include "core/ui/canvas/main_window.h"
#include "core/ui/dialog.h"
#include "core/ui/event.h"

// Items count from 1, so the text field is items[TEXT - 1].
enum : int { ENTRY_DIALOG = 1526, TEXT = 1, CANCEL = 3 };

// The string from VN_getTexed belongs to the caller and is freed here; a null one becomes an empty
// text.
static std::string textOf(__VN_Dialog *dialog)
{
    char *text = nullptr;
    VN_getTexed(dialog, TEXT, &text);
    const std::string copy = text ? text : "";
    free(text);
    return copy;
}

struct Typed {
    float value;
    char operation; // '\0': the value itself
};

// With 2 shown, "2+5" gives {5, '+'}, a change relative to each object, whereas "3+5" doesn't
// start with the shown value and becomes the plain value 8. A blank text gives the old value,
// which changes nothing.
static Typed interpret(__VN_Dialog *dialog, float old)
{
    const std::string text = textOf(dialog);
    const size_t first = text.find_first_not_of(" \t");
    if (first == text.npos)
        return {old, '\0'};

    // A sign in front belongs to the number.
    const size_t sign = strchr("+-*/", text[first]) ? first + 1 : first;
    // The search begins behind a leading sign: in "-2-5" it starts at index 1 and finds the minus
    // at 2, not the one at 0.
    size_t place = text.npos;
    for (const char operation : {'+', '-', '/', '*'})
        if (place == text.npos)
            place = text.find(operation, sign);
    if (place == text.npos) {
        // A leading minus is read with the number, any other leading sign is skipped: "-3" gives
        // -3, "+3" gives 3.
        const size_t digits = text[first] == '-' ? first : sign;
        return {vn_textToFloat(text.c_str() + digits), '\0'};
    }
    if (vn_textToFloat(text.c_str() + first) == old)
        return {vn_textToFloat(text.c_str() + place + 1), text[place]};
    // The field works out the sum itself, so its text has to be read again afterwards.
    vn_calculateTextEdit(dialog, &dialog->items[TEXT - 1]);
    return {vn_textToFloat(textOf(dialog).c_str()), '\0'};
}

static void placeOver(__VN_Dialog *dialog, const VN_Control *control)
{
    // Dialog and item get the same rectangle, so that the dialog covers just the value box.
    VN_Scroll &item = dialog->items[TEXT - 1];
    dialog->x1 = item.x1 = control->x1 + vn_left_box;
    dialog->x2 = item.x2 = control->x1 + vn_right_box + 1;
    dialog->y1 = item.y1 = control->y1 + 4;
    dialog->y2 = item.y2 = control->y1 + vn_top_box + 4;
}

// 1 accepted
static int typeNumber(__VN_Dialog *dialog)
{
    dialog->window = VN_sysid;
    VN_dialogStart();
    // Codes of 0 or below never end the loop, even if they equal defaultItem. When no more input
    // can come, the entry counts as cancelled instead of waiting forever.
    int item = 0;
    while (item != CANCEL && (item <= 0 || item != dialog->defaultItem))
        item = gl::inputPossible() ? VN_dialogHandleEvent(dialog)->code : int(CANCEL);
    VN_dialogEnd();
    dialog->window = -1;

    const OnMainWindow window;
    // Wipes what the dialog drew in the pop-up planes.
    gl::drawmode(gl::PUPDRAW);
    gl::color(0);
    gl::clear();
    return item != CANCEL;
}

int vn_typePanelValue(VN_Group *group, VN_Control *control)
{
    __VN_Dialog *dialog = VN_dialogGet(ENTRY_DIALOG);
    if (!dialog || dialog->nitems < TEXT || dialog->items[0].type != VN_ITEM_TEXTEDIT || !hasMainWindow())
        return 0;

    auto *edit = static_cast<VN_TextEdit *>(dialog->items[TEXT - 1].data);
    const VN_FieldType type = edit->fieldType;
    // Changed only after the checks above, so the early return leaves the dialog as it was.
    edit->fieldType = VN_FIELD_FLOAT_PLAIN; // the sum isn't for the field to work out
    const float old = vn_get_ctrl_values(group->id, control->id);
    char text[64];
    snprintf(text, sizeof text, "%.4f", double(old));
    VN_setTexed(dialog, TEXT, text);
    placeOver(dialog, control);

    const int accepted = typeNumber(dialog);
    // Put back after a cancel too, and before interpret has the field calculate.
    edit->fieldType = type;
    const Typed typed = accepted ? interpret(dialog, old) : Typed{old, '\0'};
    // The operation counts even when the number equals the old value: "2+2" with 2 shown gives {2,
    // '+'} and must still add 2.
    if (typed.value != old || typed.operation)
        VN_directSrtHandle(group->id, control->id, typed.value, typed.operation);
    vn_groupDraw(group, 1);
    VN_refreshAllControls();
    return 1;
}
