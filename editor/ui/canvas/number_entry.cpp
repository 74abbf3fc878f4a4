// A number typed over the value field of a transformation. Behind the value that stands there, a sum says what to do
// with it: "2+5" adds 5 to every selected object where 2 was shown.

#include "core/system/hardware.h"
#include "editor/ui/canvas/number_entry.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/tokens.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/dialog/numbers.h"
#include "platform/gl/gl.h"

enum : int { TEXT = 1, ACCEPT = 2, CANCEL = 3 };

struct Typed {
    float value;
    char operation; // '\0': the value itself
};

static Typed interpret(__VN_Dialog *dialog, float old)
{
    const std::string text = vn_typedText(dialog, TEXT);
    const size_t first = text.find_first_not_of(" \t");
    if (first == text.npos)
        return {old, '\0'};

    // A sign in front belongs to the number.
    const size_t sign = strchr("+-*/", text[first]) ? first + 1 : first;
    size_t place = text.npos;
    for (const char operation : {'+', '-', '/', '*'})
        if (place == text.npos)
            place = text.find(operation, sign);
    if (place == text.npos) {
        const size_t digits = text[first] == '-' ? first : sign;
        return {vn_textToFloat(text.c_str() + digits), '\0'};
    }
    if (vn_textToFloat(text.c_str() + first) == old)
        return {vn_textToFloat(text.c_str() + place + 1), text[place]};
    vn_calculateTextEdit(dialog, &dialog->items[TEXT - 1]);
    return {vn_textToFloat(vn_typedText(dialog, TEXT).c_str()), '\0'};
}

int vn_editInPlace(__VN_Dialog *dialog, const VN_Irect &place)
{
    if (!dialog || dialog->nitems < TEXT || !hasMainWindow() || !gl::inputPossible())
        return 0;

    VN_Scroll &item = dialog->items[TEXT - 1];
    dialog->x1 = item.x1 = place.xmin;
    dialog->x2 = item.x2 = place.xmax;
    dialog->y1 = item.y1 = place.ymin;
    dialog->y2 = item.y2 = place.ymax;
    const int32_t rgbmode = VN_rgbmode, defaultItem = dialog->defaultItem;
    VN_rgbmode = 0;
    dialog->defaultItem = ACCEPT; // cells of spreadsheets are edited in one of them too, in their own way
    dialog->window = VN_sysid;
    VN_dialogStart();

    const OnMainWindow window;
    int code = 0;
    while (code != CANCEL && code != ACCEPT)
        code = gl::inputPossible() ? VN_dialogHandleEvent(dialog)->code : int(CANCEL);
    gl::drawmode(gl::PUPDRAW);
    gl::color(0);
    VN_sboxfi(place.xmin, place.ymin, place.xmax, place.ymax);

    VN_dialogEnd();
    dialog->window = -1;
    dialog->defaultItem = defaultItem;
    VN_rgbmode = rgbmode;
    return code != CANCEL;
}

void vn_typePanelValue(VN_Group *group, VN_Control *control)
{
    __VN_Dialog *dialog = VN_dialogGet(VN_DIALOG_PANEL_VALUE);
    if (!dialog || dialog->nitems < TEXT || dialog->items[TEXT - 1].type != VN_ITEM_TEXTEDIT)
        return;

    // The sum isn't for the field to work out.
    auto *edit = static_cast<VN_TextEdit *>(dialog->items[TEXT - 1].data);
    const VN_FieldType type = edit->fieldType;
    edit->fieldType = VN_FIELD_FLOAT_PLAIN;
    const float old = vn_get_ctrl_values(group->id, control->id);
    char text[64];
    snprintf(text, sizeof text, "%.4f", double(old));
    VN_setTexed(dialog, TEXT, text);
    const int accepted = vn_editInPlace(dialog, {control->x1 + vn_left_box, control->x1 + vn_right_box,
                                                 control->y1 + 4, control->y1 + vn_top_box + 4});
    edit->fieldType = type;

    const Typed typed = accepted ? interpret(dialog, old) : Typed{old, '\0'};
    if (typed.value != old || typed.operation)
        VN_directSrtHandle(group->id, control->id, typed.value, typed.operation);
    vn_groupDraw(group, 1);
    VN_refreshAllControls();
}
