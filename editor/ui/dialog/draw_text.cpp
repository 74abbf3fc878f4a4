// Draws text fields and lists

#include <string.h>

#include <algorithm>
#include <string>

#include "core/dialog/dialog.h"
#include "core/dialog/field.h"
#include "core/model/graflist/colour.h"
#include "core/system/hardware.h"
#include "core/system/textlist.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog/draw.h"
#include "platform/gl/gl.h"

using namespace gl;

// The part is copied because charstr needs a terminated string. An empty or reversed range draws
// nothing.
static void writeChars(const char *text, int from, int to)
{
    if (to > from)
        charstr(std::string(text + from, size_t(to - from)).c_str());
}

// ---- Text fields. Fields for plain text have scroll arrows at both ends

static constexpr int ARROW = 15;

void vn_textEditDraw(VN_Scroll *item, bool active)
{
    auto *edit = static_cast<VN_TextEdit *>(item->data);
    const bool hasArrows = edit->fieldType == VN_FIELD_TEXT, isGhosted = item->state == VN_STATE_GHOSTED;
    active = active && !isGhosted; // the selection mark would hide the text
    const int colour = vn_itemTextColour(item), side = hasArrows ? ARROW : 0;
    // Centres the text in the height and serves as the left margin too: a field 24 high with a
    // text height of 16 gets (26 - 16) / 2 = 5.
    const int margin = (item->y2 - item->y1 + 2 - VN_texheight) / 2;
    const int left = item->x1 + margin + side, low = item->y1 + margin;

    const char *text = edit->text ? edit->text : "";
    const int length = int(strlen(text));
    // The corrected value is stored in the field, since the text may have become shorter: 12
    // becomes 5 for a text of 5 characters.
    const int first = edit->firstVisible = std::clamp(edit->firstVisible, 0, length);
    // A width of 200 with arrows and letters of 8 pixels gives (200 - 30 - 8) / 8 = 20 columns. A
    // field too narrow for a letter gives 0, not a negative number.
    const int columns = std::max(0, (item->x2 - item->x1 - 2 * side - 8) / VN_texwidth);
    const int last = std::min(length, first + columns);

    // Spares the outline and the space of the arrows, which are drawn separately.
    vn_dialogFill(VN_dialogBack, item->x1 + side + 1, item->y1 + 1, item->x2 - side - 1, item->y2 - 1);
    if (item->state == VN_STATE_STIPPLED)
        vn_dialogStipple(item->x1 + side + 1, item->y1 + 1, item->x2 - side - 1, item->y2 - 1);
    vn_dialogColour(colour);
    if (edit->frame)
        sboxi(item->x1 + 2, item->y1 + 2, item->x2 - 2, item->y2 - 2);

    // A field that loses the cursor also loses its selection, and this is stored, not just left
    // undrawn. A ghosted field counts as inactive.
    if (!active)
        edit->selectionEnd = edit->movingEnd = edit->cursor;
    // Limits a selection to the visible columns: with columns 10 to 30 shown, a selection from 5
    // to 15 is marked from 10 to 15.
    const auto shown = [first, last](int column) { return std::clamp(column, first, std::max(first, last)); };
    const int from = shown(std::min(edit->cursor, edit->selectionEnd)),
              to = shown(std::max(edit->cursor, edit->selectionEnd));
    // Without a selection both ends are equal and the box shrinks to a line one pixel wide, which
    // is the cursor.
    if (active)
        VN_sboxfi(left + (from - first) * VN_texwidth, std::max(low - 2, item->y1 + 1),
                  left + (to - first) * VN_texwidth, std::min(low + VN_texheight, item->y2 - 1));

    // The position is set once. charstr moves it on, so the parts before, in and after the
    // selection join up.
    cmov2i(left, low + VN_dleading + VN_texdescend - 2);
    writeChars(text, first, from);
    if (!isGhosted)
        vn_dialogColour(VN_dialogLight);
    writeChars(text, from, to);
    vn_dialogColour(colour);
    writeChars(text, to, last);
}

void VN_scrollTextEditDraw(VN_Scroll *item, int active)
{
    const vn_DialogDrawing drawing(item);
    // The texts of colour sliders are items of a small dialog, so the whole group is drawn to
    // reach the active one.
    if (item->type == VN_ITEM_COLSLIDERS)
        vn_itemDraw(item, active);
    else if (item->visible && item->data)
        vn_textEditDraw(item, active);
}

// direction: -1 left arrow, 1 right arrow
static void drawScrollArrow(const VN_Scroll *item, int direction, bool leadsOn, bool pressed)
{
    // inner is the edge next to the text, and direction points away from it, so one set of offsets
    // serves both arrows. The tip is 13 pixels out, 2 short of the item's edge.
    const int inner = direction < 0 ? item->x1 + ARROW : item->x2 - ARROW, colour = vn_itemTextColour(item);
    const int points[][2] = {{inner + direction * 13, item->y1 + (item->y2 - item->y1) / 2},
                             {inner + direction * 3, item->y2 - 3},
                             {inner + direction * 3, item->y1 + 3}};
    const auto fillArrow = [&points] {
        vn_dialogTriangle(points[0][0], points[0][1], points[1][0], points[1][1], points[2][0], points[2][1]);
    };

    const bool isGhosted = item->state == VN_STATE_GHOSTED;
    vn_dialogFill(leadsOn && !isGhosted ? VN_dialogGray : VN_dialogBack, inner, item->y1 + 1,
                  inner + direction * (ARROW - 1), item->y2 - 1);
    // The arrow is filled with the background colour on grey while there is more text on its side.
    // A pressed arrow is then filled over that in the text colour.
    if (leadsOn && !isGhosted) {
        vn_dialogColour(VN_dialogBack);
        fillArrow();
    }
    vn_dialogColour(colour);
    if (pressed)
        fillArrow();
    bgnclosedline();
    for (const auto &point : points)
        v2i(point);
    endclosedline();
    move2i(inner, item->y1);
    draw2i(inner, item->y2);
}

void VN_scrollPosDraw(VN_Scroll *item, int which, int pressed)
{
    if (item->type != VN_ITEM_TEXTEDIT || !item->visible || !item->data)
        return;
    const vn_DialogDrawing drawing(item);
    const auto *edit = static_cast<VN_TextEdit *>(item->data);
    // Has to agree with the columns in vn_textEditDraw, or the right arrow would be wrong about
    // hidden text.
    const int columns = (item->x2 - item->x1 - 2 * ARROW - 8) / VN_texwidth;
    if (which != VN_ARROW_RIGHT)
        drawScrollArrow(item, /*direction=*/-1, edit->firstVisible > 0, pressed);
    // With 20 columns from position 5, a text of 25 characters ends in view and one of 26 leads
    // on.
    if (which != VN_ARROW_LEFT)
        drawScrollArrow(item, /*direction=*/1,
                        edit->text && edit->firstVisible + columns < int(strlen(edit->text)), pressed);
}

// ---- Lists: rows from the top down, and a scroll bar to the right of the rectangle

static constexpr int ROW = 20, BAR = 20;

namespace
{
// The colours of a list. Outside dialogs these are the colours of views, and each entry defines the colour of its text
struct ListColours {
    int isInDialog, isGhosted;

    void colour(int inDialog, int elsewhere) const
    {
        // Outside dialogs colours are set by index; in dialogs vn_dialogColour chooses between
        // index and RGB.
        isInDialog ? vn_dialogColour(inDialog) : color(elsewhere);
    }
    void background() const { colour(VN_dialogLight, VN_windowViewport); }
    void foreground() const { colour(isGhosted ? VN_dialogGhost : VN_dialogDark, VN_windowText); }
    void thumb() const { colour(VN_dialogGray, VN_sliderColor); }
};
} // namespace

static ListColours coloursOf(const VN_Scroll *item, int inDialog)
{
    return {inDialog, item->state == VN_STATE_GHOSTED};
}

static void drawRow(const VN_Scroll *item, const VN_TextView *view, int index, const ListColours &colours)
{
    // Rows are counted down from the upper edge: with y2 at 200 and top row 4, entry 6 fills y 140
    // to 159.
    const int top = item->y2 - ROW * (index - view->topRow), base = top - VN_texascend - 3;
    // A row after the last entry has no entry. It is still cleared, so nothing old stays there
    // after scrolling.
    __VN_Textnode *entry = index < view->count && view->entries ? &view->entries[index] : nullptr;
    const bool isSelected = entry && entry->selected && !colours.isGhosted;

    if (!isSelected)
        colours.background();
    else
        colours.colour(entry->kind ? VN_dialogGhost : VN_dialogDark, VN_windowText);
    VN_sboxfi(item->x1 + 1, std::max(top - ROW, item->y1 + 1), item->x2 - 1, top - 1);
    if (!entry)
        return;

    const int left = item->x1 + (colours.isInDialog ? 20 : 5), mask = getwritemask();
    int columns = (item->x2 - left - 8) / VN_texwidth;
    if (colours.isInDialog) {
        // Has to contrast with the background chosen above: entries with a kind are ghost
        // coloured, or dark on ghost when selected; the others are dark, or light on dark when
        // selected.
        vn_dialogColour(colours.isGhosted             ? VN_dialogGhost
                        : !isSelected && !entry->kind ? VN_dialogDark
                        : !isSelected                 ? VN_dialogGhost
                        : entry->kind                 ? VN_dialogDark
                                                      : VN_dialogLight);
    } else {
        columns = (item->x2 - item->x1 - 5) / 7;
        writemask(isSelected ? VN_select7WM : VN_unselectWM);
        // Outside dialogs user has to be null or point to an int32_t with the colour index of the
        // text.
        color(entry->user ? *static_cast<const int32_t *>(entry->user) : VN_windowText);
    }
    const char *text = entry->text ? entry->text : "";
    cmov2i(left, base);
    writeChars(text, /*from=*/0, std::min(int(strlen(text)), columns));
    // Restored before the mark, which is drawn with the write mask of the caller.
    writemask(mask);
    if (entry->drawMark)
        entry->drawMark(view->entries, index, item->x1 + 20, base);
}

// direction 1: the upper arrow, -1: the lower one
static void drawBarArrow(const VN_Scroll *item, const VN_TextView *view, const ListColours &colours,
                         int direction)
{
    // arrowState is 1 while the upper arrow is held and 2 for the lower one. A held arrow swaps
    // its foreground and background.
    const bool isHeld = view->scrollable && view->arrowState == (direction > 0 ? 1 : 2);
    const int end = direction > 0 ? item->y2 : item->y1;
    isHeld ? colours.foreground() : colours.background();
    VN_sboxfi(item->x2 + 1, end - direction, item->x2 + BAR - 1, end - direction * (BAR - 1));

    if (!view->scrollable)
        colours.thumb();
    else
        isHeld ? colours.background() : colours.foreground();
    vn_dialogTriangle(item->x2 + 5, end - direction * 14, item->x2 + 15, end - direction * 14, item->x2 + 10,
                      end - direction * 6);
}

static void drawBar(const VN_Scroll *item, const VN_TextView *view, const ListColours &colours)
{
    drawBarArrow(item, view, colours, /*direction=*/1);
    drawBarArrow(item, view, colours, /*direction=*/-1);
    // Clears the track first, which removes the thumb from its old position.
    colours.background();
    VN_sboxfi(item->x2 + 1, item->y1 + BAR + 1, item->x2 + BAR - 1, item->y2 - BAR - 1);
    if (!view->scrollable)
        return;

    const int lowest = item->y1 + BAR + 3;
    // With y2 at 200, top row 5, 5 visible rows and a scale of 4, the thumb reaches from 157 down
    // to 137.
    int top = item->y2 - BAR - 3 - int(view->topRow * view->thumbScale);
    int bottom = top - int(view->thumbScale * view->visibleRows);
    // Keeps the thumb at least 15 pixels high. With a lowest position of 123, a thumb from 130 to
    // 125 is first extended to 110, then limited to 123, and its top is raised to 138.
    if (top - bottom < 15)
        bottom -= 15;
    bottom = std::max(bottom, lowest);
    top = std::max(top, bottom + 15);
    colours.thumb();
    VN_sboxfi(item->x2 + 3, bottom, item->x2 + BAR - 3, top);
}

static void drawRowsAndBar(VN_Scroll *item, const ListColours &colours)
{
    const auto *view = static_cast<VN_TextView *>(item->data);
    const int face = getfont();
    if (!colours.isInDialog)
        font(VN_appf);
    drawBar(item, view, colours);
    // An empty list draws no rows at all, so old rows go away only through
    // vn_scrollTextViewFrameDraw, which clears the inside first.
    if (view->count > 0)
        for (int row = 0; row < view->visibleRows; ++row)
            drawRow(item, view, view->topRow + row, colours);
    font(face);
}

// Draws rows and scroll bar without the frame. Outside dialogs the current window is used, and
// front also sends the drawing to the visible buffer, so it appears without a swap.
void VN_scrollTextViewDraw(VN_Scroll *item, int inDialog, int front)
{
    if (!item->visible || !item->data)
        return;
    if (inDialog) {
        const vn_DialogDrawing drawing(item);
        return drawRowsAndBar(item, coloursOf(item, /*inDialog=*/1));
    }
    if (front)
        frontbuffer(1);
    drawRowsAndBar(item, coloursOf(item, /*inDialog=*/0));
    if (front)
        frontbuffer(0);
}

void vn_scrollTextViewFrameDraw(VN_Scroll *item, int inDialog)
{
    // A view smaller than one row in either direction is left undrawn outside dialogs.
    if (!inDialog && (item->y2 - item->y1 < ROW || item->x2 - item->x1 < ROW))
        return;
    const ListColours colours = coloursOf(item, inDialog);
    const int mask = getwritemask();
    if (!inDialog)
        writemask(VN_fullSystemWM);

    colours.background();
    // Also clears the strip below the last whole row, which the rows don't reach: 10 pixels for a
    // height of 110.
    VN_sboxfi(item->x1 + 1, item->y1 + 1, item->x2 - 1, item->y2 - 1);
    drawRowsAndBar(item, colours);
    // The lines come last, over the fills: the list, the whole bar, and the boxes of its lower and
    // upper arrow.
    colours.foreground();
    sboxi(item->x1, item->y1, item->x2, item->y2);
    sboxi(item->x2, item->y1, item->x2 + BAR, item->y2);
    sboxi(item->x2, item->y1, item->x2 + BAR, item->y1 + BAR);
    sboxi(item->x2, item->y2 - BAR, item->x2 + BAR, item->y2);
    writemask(mask);
}

void vn_scrollTextViewRowDraw(VN_Scroll *item, int entry, bool inDialog)
{
    const auto *view = static_cast<VN_TextView *>(item->data);
    // Only whole rows are drawn, so the partly visible one that vn_texViewItemIsVisible accepts is
    // skipped here.
    if (!view || entry < view->topRow || entry >= view->topRow + view->visibleRows)
        return;
    if (!inDialog) {
        const int face = getfont();
        font(VN_appf); // as in drawRowsAndBar; larger letters would reach beyond the list
        drawRow(item, view, entry, coloursOf(item, /*inDialog=*/0));
        return font(face);
    }
    const vn_DialogDrawing drawing(item);
    drawRow(item, view, entry, coloursOf(item, /*inDialog=*/1));
}
