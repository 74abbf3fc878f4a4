// Typing a number over the value field of a transformation. An operation after the shown value applies to each selected
// object: if 2 is shown, "2+5" adds 5 to all of them. "+=5" does the same whatever is shown.

#include "editor/ui/canvas/number_entry.h"

#include <stdio.h>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/transform_value.h"
#include "draw/boxes.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/spreadsheet.h"
#include "platform/gl/gl.h"

using enum dialogs::transform_value::Item; // all dialogs for values on the screen have the same items

bool vn_typeInPlace(__VN_Dialog *dialog, const VN_Irect &area)
{
    if (!dialog || dialog->nitems < TEXT || !hasMainWindow())
        return false;
    int x, y;
    VN_getMouse(&x, &y);
    if (x < area.xmin || x > area.xmax || y < area.ymin || y > area.ymax) {
        x = (area.xmin + area.xmax) / 2;
        y = (area.ymin + area.ymax) / 2;
    }
    // Simulates a click with the right button, which selects the whole text. It is at the user's click, so that a
    // second click there is a double click.
    gl::qenter(gl::RIGHTMOUSE, 1);
    gl::qenter(VN_coordx, x);
    gl::qenter(VN_coordy, y);

    VN_Scroll &item = dialog->item(TEXT);
    dialog->x1 = item.x1 = area.xmin;
    dialog->x2 = item.x2 = area.xmax;
    dialog->y1 = item.y1 = area.ymin;
    dialog->y2 = item.y2 = area.ymax;
    dialog->defined = {};
    const TemporaryValue rgbmode(VN_rgbmode, 0);
    // Some of these dialogs have no default item.
    const TemporaryValue defaultItem(dialog->defaultItem, ACCEPT);
    dialog->window = VN_sysid;
    VN_dialogStart();

    const OnWholeScreen window;
    int code = 0;
    while (code != CANCEL && code != ACCEPT)
        code = gl::inputPossible() ? VN_dialogHandleEvent(dialog)->code : int(CANCEL);
    gl::drawmode(gl::PUPDRAW);
    gl::color(0);
    VN_sboxfi(area.xmin, area.ymin, area.xmax, area.ymax);

    VN_dialogEnd();
    dialog->window = -1;
    return code != CANCEL;
}

void vn_typePanelValue(VN_Group *group, VN_Control *control)
{
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    if (!dialog || dialog->nitems < TEXT || dialog->item(TEXT).type != VN_ITEM_TEXTEDIT)
        return;

    // The field must not calculate the sum, since vn_typedSum does.
    auto *edit = static_cast<VN_TextEdit *>(dialog->item(TEXT).data);
    const VN_FieldType type = edit->fieldType;
    edit->fieldType = VN_FIELD_TEXT;
    char text[64];
    snprintf(text, sizeof text, "%.4f", double(vn_get_ctrl_values(group->id, control->id)));
    VN_setTexed(dialog, TEXT, text);
    const bool accepted = vn_typeInPlace(dialog, {control->x1 + vn_left_box, control->x1 + vn_right_box,
                                                  control->y1 + 4, control->y1 + vn_top_box + 4});
    edit->fieldType = type;

    const std::string typed = vn_typedText(dialog, TEXT);
    if (accepted && typed != text) { // an unchanged text would only lose the exact value
        const vn_TypedSum sum = vn_typedSum(typed, text);
        if (sum.valid)
            VN_directSrtHandle(group->id, control->id, float(sum.value), sum.operation);
        else
            VN_statusDisplayMessage("This is no number", VN_SEVERITY_WARNING);
    }
    vn_groupDraw(group, /*front=*/1);
    VN_refreshAllControls();
}
