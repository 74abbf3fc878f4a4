// Presses in text fields. The left button sets the cursor, and selects while it is dragged. The middle button selects a
// word. The right button and double clicks select the whole text.

#include <algorithm>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/dialog/items.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

static constexpr int ARROW = 15;

static bool hasArrows(const VN_Scroll *item)
{
    return vn_dataOf<VN_TextEdit>(item)->fieldType == VN_FIELD_TEXT;
}

// Returns the character at x. All characters have the same width.
static int characterAt(const VN_Scroll *item, int x)
{
    const int margin = (item->y2 - item->y1 + 2 - VN_texheight) / 2;
    const int left = item->x1 + margin + (hasArrows(item) ? ARROW : 0), width = std::max(1, VN_texwidth);
    return vn_dataOf<VN_TextEdit>(item)->firstVisible + std::max(0, (x - left + width / 2) / width);
}

// Returns -1 on or beyond the left arrow, 1 on or beyond the right one, else 0
static int arrowAt(const VN_Scroll *item, int x)
{
    const int side = hasArrows(item) ? ARROW : 0;
    return x < item->x1 + side ? -1 : x > item->x2 - side ? 1 : 0;
}

static void scrollStep(VN_Scroll *item, int direction)
{
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    const int last = std::max(0, edit->length - vn_fieldColumns(item));
    edit->firstVisible = std::clamp(edit->firstVisible + direction, 0, last);
    if (hasArrows(item))
        VN_scrollPosDraw(item, direction < 0 ? VN_ARROW_LEFT : VN_ARROW_RIGHT, /*pressed=*/1);
    vn_waitToRepeat();
}

static void dragSelection(VN_Scroll *item, int x)
{
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    const int fixed = std::min(characterAt(item, x), edit->length);
    vn_fieldSelect(edit, fixed, fixed);
    VN_scrollTextEditDraw(item, /*active=*/1);

    int pressedArrow = 0;
    while (vn_buttonHeld()) {
        int y;
        VN_getMouse(&x, &y);
        const int arrow = arrowAt(item, x);
        if (pressedArrow && arrow != pressedArrow && hasArrows(item))
            VN_scrollPosDraw(item, VN_ARROWS_BOTH, /*pressed=*/0);
        pressedArrow = arrow;
        if (arrow)
            scrollStep(item, arrow);

        const int moving = arrow < 0   ? edit->firstVisible
                           : arrow > 0 ? edit->firstVisible + vn_fieldColumns(item)
                                       : characterAt(item, x);
        if (arrow || moving != edit->movingEnd) {
            vn_fieldSelect(edit, fixed, moving);
            VN_scrollTextEditDraw(item, /*active=*/1);
        }
        gl::gsync();
    }
}

void vn_textEditPress(VN_Scroll *item, int button, int x, int)
{
    auto *edit = vn_dataOf<VN_TextEdit>(item);
    if (!edit)
        return;

    const bool isInText = arrowAt(item, x) == 0;
    if (isInText && button == VN_buttonMiddle) {
        const int character = characterAt(item, x);
        vn_fieldSelect(edit, character, character);
        vn_fieldSelectWord(edit);
    } else if (isInText && button == VN_buttonRight) {
        edit->firstVisible = 0;
        vn_fieldSelect(edit, /*fixed=*/0, edit->length);
    } else {
        dragSelection(item, x);
    }
    vn_logRelease();
    VN_scrollTextEditDraw(item, /*active=*/1);
    if (hasArrows(item))
        VN_scrollPosDraw(item, VN_ARROWS_BOTH, /*pressed=*/0);
}
