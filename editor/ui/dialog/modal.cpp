// Runs dialogs by a table with a handler for each item

#include <stdio.h>

#include <algorithm>

#include "core/dialog/items.h"
#include "core/system/event.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "platform/gl/gl.h"

// If an item has several rows, the last one is used.
static const VN_DialogEventStruct *rowFor(const VN_DialogEventStruct *rows, int item)
{
    const VN_DialogEventStruct *result = nullptr;
    // The table must end with a row without a handler, which is where the search stops.
    for (; rows->handler; ++rows)
        if (rows->item == item)
            result = rows;
    return result;
}

int VN_manageDialog(int number, VN_DialogEventStruct *rows, VN_DialogStepFunc beforeDraw,
                    VN_DialogStepFunc afterDraw, VN_DialogStepFunc beforeClose, VN_DialogStepFunc afterClose,
                    void *data)
{
    __VN_Dialog *dialog = VN_dialogOpen(number);
    // None of the steps run in this case, not even afterClose.
    if (!dialog)
        return 0;
    const auto runStep = [dialog, data](VN_DialogStepFunc step) {
        if (step)
            step(dialog, data);
    };

    runStep(beforeDraw);
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    runStep(afterDraw);
    // Only a handler can end the loop, by setting done to a value other than 0. A table without
    // such a handler would keep the dialog open.
    for (int16_t done = 0; !done;) {
        VN_Event *event = VN_dialogHandleEvent(dialog);
        // Events without an item, and items without a row in the table, are passed over.
        const bool isChosen = event->type != VN_EVENT_DIALOG_NONE && event->code > 0;
        if (const VN_DialogEventStruct *row = isChosen ? rowFor(rows, event->code) : nullptr)
            row->handler(&done, event, row->data);
    }
    runStep(beforeClose);
    VN_dialogClose(dialog);
    runStep(afterClose);
    return 1;
}

// Draws a second outline inside the button, but only if Return chooses it at present.
void vn_dialogDefaultButtonMark(__VN_Dialog *dialog)
{
    // The mark needs a visible button as default item, and no further text that Return would go to
    // first.
    const VN_Scroll *item = vn_dialogItem(dialog, dialog->defaultItem);
    if (!item || item->type != VN_ITEM_BUTTON || !item->visible || !vn_dialogReturnConfirms(dialog))
        return;

    constexpr int inset = 2, corner = 3;
    const int x1 = item->x1 + inset, x2 = item->x2 - inset, y1 = item->y1 + inset, y2 = item->y2 - inset;
    vn_dialogColour(item->state == VN_STATE_GHOSTED ? VN_dialogGhost : VN_dialogDark);
    // Eight points cut the corners off. For a button from x = 10 to 90, the outline reaches from
    // 12 to 88, and its horizontal edges from 15 to 85.
    const int points[][2] = {{x1 + corner, y1}, {x2 - corner, y1}, {x2, y1 + corner}, {x2, y2 - corner},
                             {x2 - corner, y2}, {x1 + corner, y2}, {x1, y2 - corner}, {x1, y1 + corner}};
    gl::bgnclosedline();
    for (const auto &point : points)
        gl::v2i(point);
    gl::endclosedline();
}
