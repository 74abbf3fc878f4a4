// Tuning arrows change the number beside them. Each mouse button has its own step, which is repeated while the button
// is held.

#include <algorithm>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "core/opensyst/custom_dialog.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Steps the number in a text field while the pointer's button stays down on its arrows. The press
// takes one step at once, then a loop repeats steps until the release, reading the held buttons
// anew each time. The running value stays in the tracking function, which writes it to the field
// after each step. One arrow is drawn dark meanwhile.
static void drawHeld(const VN_Scroll *item, int direction)
{
    const vn_DialogDrawing drawing(item);
    const int x = item->x1 + (item->x2 - item->x1) / 2, y = item->y1 + (item->y2 - item->y1) / 2;
    // A corner pair 10 wide and one 2 wide form the arrow; direction -1 mirrors it below the
    // centre.
    const int points[][2] = {{x - 5, y + direction * VN_arrHOff},
                             {x + 5, y + direction * VN_arrHOff},
                             {x + 1, y + direction * VN_arrWOff},
                             {x - 1, y + direction * VN_arrWOff}};
    vn_dialogColour(VN_dialogDark);
    gl::bgnpolygon();
    for (const auto &point : points)
        gl::v2i(point);
    gl::endpolygon();
}

// Several buttons held together make larger steps.
static float stepHeld(const VN_ArrowData *arrows)
{
    const bool left = vn_isPressed(gl::LEFTMOUSE), middle = vn_isPressed(gl::MIDDLEMOUSE),
               right = vn_isPressed(gl::RIGHTMOUSE);
    const float leftAndMiddle = arrows->steps[0] + arrows->steps[1];
    if (left && middle)
        return right ? leftAndMiddle + arrows->steps[2] : leftAndMiddle;
    return left ? arrows->steps[0] : middle ? arrows->steps[1] : right ? arrows->steps[2] : 0;
}

static float stepOf(const VN_ArrowData *arrows, int button)
{
    return arrows->steps[button == VN_buttonLeft ? 0 : button == VN_buttonMiddle ? 1 : 2];
}

void vn_tuningArrowsTrack(__VN_Dialog *dialog, int item, int button, int y)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const auto *arrows = vn_dataOf<VN_ArrowData>(scroll);
    const auto *edit = arrows ? vn_dataOf<VN_TextEdit>(dialog, arrows->textItem) : nullptr;
    if (!edit)
        return;

    // y grows upwards, so a press in the lower half counts down.
    const int direction = y < scroll->y1 + (scroll->y2 - scroll->y1) / 2 ? -1 : 1;
    float value = VN_getTexedFloat(dialog, arrows->textItem);
    const auto step = [&](float size) {
        // Clamped to the field's range: 9.5 plus 1 with a maximum of 10 gives 10.
        value = std::min(std::max(value + float(direction) * size, edit->min), edit->max);
        vn_fieldSetNumber(dialog, arrows->textItem, value);
    };
    drawHeld(scroll, direction);
    // Uses the button of the press itself, so even a click already released makes one step.
    step(stepOf(arrows, button));

    constexpr double beforeRepeat = 0.5, betweenSteps = 0.08;
    double next = irix::now() + beforeRepeat;
    while (vn_buttonHeld()) {
        if (irix::now() < next) {
            irix::pause(0.005);
            continue;
        }
        // Counted from now, so slow steps don't pile up.
        next = irix::now() + betweenSteps;
        step(stepHeld(arrows));
        if (dialog->customFlag)
            VN_cusHandleDragEvents(dialog, item - 1);
    }
    vn_logRelease();
    // Replaces the dark arrow.
    VN_scrollDraw(scroll);
}
