// Clicks in lists: scrolling by the scroll bar, and selecting rows

#include <algorithm>

#include "core/dialog/items.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Handles presses on the scroll bar and the rows of a list. vn_handleSliderView decides by the
// height of the press whether an arrow, the thumb or the bar around it was hit, and its branches,
// like vn_listScroll, go through scrollTo, which limits the first visible row and redraws.
// vn_scrollHandleTextView turns a press into a row, whose selection clickRow changes through mark.
// The entry points check visibleRows first, because pageCount divides by it. Heights grow upwards,
// so y2 is the top of the list.
static constexpr int ROW = 20, ARROW_BOX = 20, MARGIN = 3;

// ---- The scroll bar. The end of the list is filled up to a whole page

static int pageCount(const VN_TextView *view)
{
    // Rounds up: 45 entries with 20 visible rows make (45 + 19) / 20 = 3 pages.
    return (view->count + view->visibleRows - 1) / view->visibleRows;
}

static void scrollTo(VN_Scroll *item, int row, bool inDialog)
{
    auto *view = vn_dataOf<VN_TextView>(item);
    // With 45 entries and 20 visible rows, the last first row is 3 * 20 - 20 = 40. An empty list
    // stays at row 0.
    row = std::clamp(row, 0, std::max(0, pageCount(view) * view->visibleRows - view->visibleRows));
    if (row == view->topRow)
        return;
    view->topRow = row;
    VN_scrollTextViewDraw(item, inDialog, /*front=*/1);
}

// direction 1: towards the end. Scrolls only while the pointer is on the arrow
static void holdArrow(VN_Scroll *item, int direction, bool inDialog)
{
    auto *view = vn_dataOf<VN_TextView>(item);
    // The body runs before the button is checked, so even a quick click on the arrow scrolls by
    // one row.
    do {
        int x, y;
        VN_getMouse(&x, &y);
        const int edge = direction > 0 ? item->y1 : item->y2;
        const bool isOn = x >= item->x2 && x <= item->x2 + ARROW_BOX && (edge - y) * -direction >= 0 &&
                          (edge - y) * -direction <= ARROW_BOX;
        const int state = !isOn ? 0 : direction > 0 ? 2 : 1; // as VN_TextView numbers the arrows
        if (state != view->arrowState) {
            view->arrowState = state;
            VN_scrollTextViewDraw(item, inDialog, /*front=*/1);
        }
        if (isOn)
            scrollTo(item, view->topRow + direction, inDialog);
        irix::pause(0.02);
    } while (vn_buttonHeld());
    view->arrowState = 0;
    VN_scrollTextViewDraw(item, inDialog, /*front=*/1);
}

static void dragThumb(VN_Scroll *item, bool inDialog)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    // Pixels per page. A scale of 2 with 20 rows gives 40, so a pointer 90 pixels below the start
    // of the bar selects page 2 and scrolls to row 40.
    const float page = view->thumbScale * float(view->visibleRows);
    while (vn_buttonHeld()) {
        int x, y;
        VN_getMouse(&x, &y);
        const int pages = page > 0 ? int(float(item->y2 - ARROW_BOX - MARGIN - y) / page) : 0;
        scrollTo(item, pages * view->visibleRows, inDialog);
        gl::gsync();
    }
}

void vn_handleSliderView(VN_Scroll *item, int, int y, int inDialog)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    if (!view || view->count <= 0 || view->visibleRows <= 0)
        return;

    constexpr int leastThumb = 15;
    const int top = item->y2 - ARROW_BOX - MARGIN - int(float(view->topRow) * view->thumbScale);
    int length = int(view->thumbScale * float(view->visibleRows));
    // A thumb of 6 pixels counts as 21 pixels long, so that it can still be hit.
    if (length < leastThumb)
        length += leastThumb;

    if (y >= item->y2 - ARROW_BOX)
        holdArrow(item, /*direction=*/-1, inDialog);
    else if (y <= item->y1 + ARROW_BOX)
        holdArrow(item, /*direction=*/1, inDialog);
    else if (y > top)
        scrollTo(item, view->topRow - view->visibleRows, inDialog);
    else if (y < top - length)
        scrollTo(item, view->topRow + view->visibleRows, inDialog);
    else
        dragThumb(item, inDialog);
    vn_logRelease();
}

void vn_listScroll(VN_Scroll *item, int rows)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    if (view && view->count > view->visibleRows && view->visibleRows > 0)
        scrollTo(item, view->topRow + rows, /*inDialog=*/true);
}

// ---- Rows

static void mark(VN_Scroll *item, int row, bool selected, bool inDialog)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    if (view->entries[row].selected == selected)
        return;
    view->entries[row].selected = selected;
    // Rows out of view change only their flag.
    if (row >= view->topRow && row < view->topRow + view->visibleRows)
        vn_scrollTextViewRowDraw(item, row, inDialog);
}

// A click selects a row instead of the former ones, or deselects it. In lists with multiple selection, Shift adds rows.
// Greyed rows are titles and the like, which can only be selected alone.
static void clickRow(VN_Scroll *item, int row, bool inDialog)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    const __VN_Textnode &clicked = view->entries[row];
    if (view->multiSelect && vn_shiftHeld()) {
        if (!clicked.kind)
            mark(item, row, /*selected=*/true, inDialog);
        return;
    }
    // In lists with multiple selection, the other selected rows stay as they are.
    if (clicked.selected && (!view->multiSelect || !clicked.kind))
        return mark(item, row, /*selected=*/false, inDialog);

    bool isFirst = true, wasClicked = false;
    for (int i = 0; i < view->count; ++i) {
        if (!view->entries[i].selected)
            continue;
        if (isFirst || !view->entries[i].kind)
            mark(item, i, /*selected=*/false, inDialog);
        // Only a greyed row in a list with multiple selection can still be selected when it gets
        // here. The click has to leave it deselected, not select it again below.
        wasClicked |= isFirst && i == row;
        isFirst = false;
    }
    if (!wasClicked)
        mark(item, row, /*selected=*/true, inDialog);
}

int vn_scrollHandleTextView(VN_Scroll *item, int inDialog, int, int y)
{
    const auto *view = vn_dataOf<VN_TextView>(item);
    if (!view || !view->entries || view->visibleRows <= 0)
        return -1;
    // With y2 = 300, a press at y = 255 is 45 / 20 = 2 rows below topRow. Presses beyond the
    // visible rows count as the nearest one.
    const int row = view->topRow + std::clamp((item->y2 - y) / ROW, 0, view->visibleRows - 1);
    if (row >= view->count)
        return -1;
    clickRow(item, row, inDialog);
    return row;
}
