// Sliders: the length of the bar stands for a number. Dragging the bar writes the number into its text field.

#include <math.h>

#include <algorithm>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "core/opensyst/custom_dialog.h"
#include "core/system/tokens.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// Length in pixels along the direction in which the bar grows: width for horizontal sliders,
// height for vertical ones.
static int lengthOf(const VN_Scroll *item)
{
    return item->type == VN_ITEM_HSLIDER ? item->x2 - item->x1 : item->y2 - item->y1;
}

static void drawBar(const VN_Scroll *item, int position)
{
    const vn_DialogDrawing drawing(item);
    // Keeps the bar inside the item's edges and visible even at the minimum. In a slider 100
    // pixels long, the position stays between 1 and 98.
    position = std::max(1, std::min(position, lengthOf(item) - 2));
    vn_dialogFill(item->state == VN_STATE_ACTIVE ? VN_dialogBack : VN_dialogLight, item->x1 + 1, item->y1 + 2,
                  item->x2 - 1, item->y2 - 2);
    if (item->type == VN_ITEM_HSLIDER)
        vn_dialogFill(VN_dialogGray, item->x1 + 2, item->y1 + 4, item->x1 + position, item->y2 - 4);
    else
        vn_dialogFill(VN_dialogGray, item->x1 + 4, item->y1 + 1, item->x2 - 4, item->y1 + position);
}

// Redraws the bar for a number given as text. The number itself isn't stored here, and hidden
// sliders are left alone.
void VN_sliderSet(__VN_Dialog *dialog, int item, const char *text, int)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    const auto *slider = vn_dataOf<VN_SliderData>(scroll);
    if (!slider || !scroll->visible)
        return;

    const int length = lengthOf(scroll);
    const float range = slider->max - slider->min;
    // The share of the range that the bar fills. With a range from 0 to 10 and 200 pixels, "2.5"
    // gives 0.25 and a bar of 50 pixels. An empty range gives a full bar, which also avoids a
    // division by zero.
    const float fraction = range > 0 ? (vn_textToFloat(text) - slider->min) / range : 1;
    drawBar(scroll, int(std::clamp(fraction, 0.0f, 1.0f) * float(length)));
}

// ---- Dragging

static void drag(__VN_Dialog *dialog, int item)
{
    const VN_Scroll *scroll = vn_dialogItem(dialog, item);
    auto *slider = vn_dataOf<VN_SliderData>(scroll);
    const int length = slider ? lengthOf(scroll) : 0;
    const float range = slider ? slider->max - slider->min : 0;
    // The scale computed below divides by the range, and moves are divided by that scale, so both
    // length and range must be positive. The negated comparison also rejects a range that is not a
    // number.
    if (length <= 0 || !(range > 1.1920929e-7f))
        return;

    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, slider->textItem);
    const float min = slider->min, max = slider->max; // the field may accept numbers outside this range
    const bool isHorizontal = scroll->type == VN_ITEM_HSLIDER,
               rounds = isHorizontal && edit && vn_fieldIsInteger(edit);
    // Rounding affects only what the field gets. `value` keeps its fraction, so that slow moves
    // add up: at 20 pixels per unit each pixel adds 0.05, which would be lost if the rounded
    // number were carried on.
    const auto show = [&](float value) {
        if (edit)
            vn_fieldSetNumber(dialog, slider->textItem, rounds ? floorf(value + 0.5f) : value);
        else
            VN_sliderSet(dialog, item, std::to_string(value).c_str(), /*redraw=*/1);
    };
    // Pointer position in pixels from the end of the slider where the bar starts.
    const auto position = [&] {
        int x, y;
        VN_getMouse(&x, &y);
        return isHorizontal ? x - scroll->x1 : y - scroll->y1;
    };

    // The bar jumps to the pointer at the press, then follows its moves. So it leaves an end as soon as the pointer
    // turns back.
    slider->pixelsPerUnit = float(length) / range;
    int lastPosition = position();
    float value = std::clamp(min + float(lastPosition) / slider->pixelsPerUnit, min, max);
    show(value);
    while (vn_buttonHeld()) {
        const int newPosition = position();
        if (newPosition != lastPosition) {
            // Adds only the latest move to the clamped value. At 20 pixels per unit, 30 pixels to
            // the right add 1.5.
            value = std::clamp(value + float(newPosition - lastPosition) / slider->pixelsPerUnit, min, max);
            lastPosition = newPosition;
            show(value);
        }
        // Custom dialogs are told at each turn of the loop, even if the pointer rests. They count
        // items from 0, hence the `- 1`.
        if (dialog->customFlag)
            VN_cusHandleDragEvents(dialog, item - 1);
        // Waits for the next screen refresh, so the loop doesn't spin at full speed while the
        // button is held.
        gl::gsync();
    }
    vn_logRelease();
}

void VN_handleHsliderBut(__VN_Dialog *dialog, int item)
{
    drag(dialog, item);
}

void VN_handleVsliderBut(__VN_Dialog *dialog, int item)
{
    drag(dialog, item);
}
