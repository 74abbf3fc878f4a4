// Draws each kind of item

#include <algorithm>
#include <string.h>
#include <string>

#include "core/dialog/items.h"
#include "core/dialog/menu.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "dialogs/colour_sliders.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/menu.h"
#include "platform/gl/gl.h"

using namespace gl;

// ---- Colours

// The pop-up planes have only a light, a dark and a grey colour, which stand for all colours of dialogs.
static void setIndex(int colour)
{
    // Colours not named here, such as the dark and the grey one, pass through unchanged.
    color(colour == VN_dialogBack || colour == VN_dialogBut ? VN_dialogLight
          : colour == VN_dialogTitle                        ? VN_dialogDark
          : colour == VN_dialogGhost                        ? VN_dialogGray
                                                            : colour);
}

void vn_dialogColour(int colour)
{
    // The table holds pointers, not values, so a colour that changes at run time takes effect with
    // the next call.
    static const struct {
        const int32_t *index;
        const int16_t *red, *green, *blue;
    } roles[] = {{&VN_dialogDark, &VN_rgbDialDarkR, &VN_rgbDialDarkG, &VN_rgbDialDarkB},
                 {&VN_dialogGray, &VN_rgbDialGrayR, &VN_rgbDialGrayG, &VN_rgbDialGrayB},
                 {&VN_dialogLight, &VN_rgbDialLightR, &VN_rgbDialLightG, &VN_rgbDialLightB},
                 {&VN_dialogBack, &VN_rgbDialBackR, &VN_rgbDialBackG, &VN_rgbDialBackB},
                 {&VN_dialogBut, &VN_rgbDialButtR, &VN_rgbDialButtG, &VN_rgbDialButtB},
                 {&VN_dialogTitle, &VN_rgbDialTitlR, &VN_rgbDialTitlG, &VN_rgbDialTitlB},
                 {&VN_dialogGhost, &VN_rgbDialGhostR, &VN_rgbDialGhostG, &VN_rgbDialGhostB}};
    if (!VN_rgbmode)
        return setIndex(colour);
    if (colour == VN_dialogClear)
        return RGBcolor(0, 0, 0);

    // Any other colour looks like the last one.
    const auto *role = std::find_if(std::begin(roles), std::end(roles) - 1,
                                    [colour](const auto &r) { return *r.index == colour; });
    // The search stops before the last role, so role points at the ghost colour if nothing
    // matched, and not past the end of the table.
    RGBcolor(*role->red, *role->green, *role->blue);
}

int vn_itemTextColour(const VN_Scroll *item)
{
    return item->state == VN_STATE_GHOSTED ? VN_dialogGhost : VN_dialogDark;
}

// ---- Shapes

vn_DialogSizes vn_dialogSizes()
{
    // The radii 7 and 9 make boxes and buttons 15 and 19 pixels high.
    return VN_screenRes == VN_SCREEN_SMALL ? vn_DialogSizes{7, 4} : vn_DialogSizes{9, 5};
}

void vn_dialogFill(int colour, int x1, int y1, int x2, int y2)
{
    vn_dialogColour(colour);
    VN_sboxfi(x1, y1, x2, y2);
}

// The colour stays set afterwards. drawCheckBox and drawArrows rely on this for the lines they
// add.
static void outline(int colour, int x1, int y1, int x2, int y2)
{
    vn_dialogColour(colour);
    sboxi(x1, y1, x2, y2);
}

void vn_dialogStipple(int x1, int y1, int x2, int y2)
{
    setpattern(1);
    vn_dialogFill(VN_dialogGray, x1, y1, x2, y2);
    // The pattern applies to every later fill, so it has to be switched back to solid here.
    setpattern(0);
}

void vn_dialogTriangle(int x1, int y1, int x2, int y2, int x3, int y3)
{
    const int points[][2] = {{x1, y1}, {x2, y2}, {x3, y3}};
    bgnpolygon();
    for (const auto &point : points)
        v2i(point);
    endpolygon();
}

// The left edge of each row of a round corner. The inner corner leaves a line of one pixel of the outer one.
static const int OUTER_CORNER[] = {5, 3, 2, 1, 1}, INNER_CORNER[] = {4, 2, 1, 1};

// Fills a box with round corners: one block for the middle, then a shortened line for each corner
// row, at the top and bottom alike. N is the number of corner rows and comes from the table.
template <size_t N>
static void fillRound(int colour, const int (&corner)[N], int x1, int y1, int x2, int y2)
{
    // Low boxes get fewer corner rows, so that the middle block can't turn upside down. From y 0
    // to 6 there are 3 rows at each end and the block covers just y 3.
    const int rows = std::min(int(N), (y2 - y1) / 2);
    vn_dialogFill(colour, x1, y1 + rows, x2, y2 - rows);
    for (int i = 0; i < rows; ++i) {
        // Row 0 is the outermost and the shortest: OUTER_CORNER leaves out 5 pixels at each side
        // of it.
        VN_sboxfi(x1 + corner[i], y1 + i, x2 - corner[i], y1 + i);
        VN_sboxfi(x1 + corner[i], y2 - i, x2 - corner[i], y2 - i);
    }
}

static void write(int colour, int x, int y, const char *text)
{
    vn_dialogColour(colour);
    cmov2i(x, y);
    charstr(text);
}

// For items whose record begins with the title
static const char *titleOf(const VN_Scroll *item)
{
    // Works only for items whose record starts like VN_TitleData. Missing data or a null title
    // gives an empty text.
    const auto *data = static_cast<const VN_TitleData *>(item->data);
    return data && data->title ? data->title : "";
}

static int centredBaseline(const VN_Scroll *item)
{
    // From y 0 to 20 with an ascent of 12, the baseline is at (22 - 12) / 2 = 5, so capitals reach
    // up to about 17.
    return item->y1 + (item->y2 - item->y1 + 2 - VN_ascend) / 2;
}

std::string vn_fittedText(std::string text, int room)
{
    // Measured again after each removed character. If the room is zero or negative, the text ends
    // up empty and the loop stops.
    while (!text.empty() && strwidth(text.c_str()) > room)
        text.pop_back();
    return text;
}

static void writeCentred(const VN_Scroll *item, int colour, const char *title)
{
    const std::string text = vn_fittedText(title, item->x2 - item->x1 - 2);
    // A text 40 pixels wide in an item from x 0 to 100 starts at 51 - 20 = 31.
    write(colour, item->x1 + (item->x2 - item->x1 + 2) / 2 - (strwidth(text.c_str()) + 1) / 2,
          centredBaseline(item), text.c_str());
}

// ---- Buttons

static void drawFace(const VN_Scroll *item, bool pressed)
{
    const int line = vn_itemTextColour(item);
    // The whole shape is filled in the line colour first, and the face one pixel further in covers
    // all but the border. A pressed button omits the face and so appears dark.
    fillRound(line, OUTER_CORNER, item->x1, item->y1, item->x2, item->y2);
    if (!pressed)
        fillRound(VN_dialogBut, INNER_CORNER, item->x1 + 1, item->y1 + 1, item->x2 - 1, item->y2 - 1);
}

static int titleColour(const VN_Scroll *item, bool pressed)
{
    // A pressed face is filled with the dark colour, so the title has to turn light to be
    // readable.
    return item->state == VN_STATE_GHOSTED ? VN_dialogGhost : pressed ? VN_dialogLight : VN_dialogDark;
}

static void drawButton(VN_Scroll *item, int pressed)
{
    drawFace(item, pressed);
    writeCentred(item, titleColour(item, pressed), titleOf(item));
}

static void drawShadowButton(VN_Scroll *item, int pressed)
{
    // The released button stays one pixel inside the outline that vn_itemDraw has drawn. Pressing
    // fills the outline's pixels too, and on release the smaller fill leaves a dark line there.
    const int inset = pressed ? 0 : 1;
    vn_dialogFill(pressed ? VN_dialogDark : VN_dialogLight, item->x1 + inset, item->y1 + inset,
                  item->x2 - inset, item->y2 - inset);
    writeCentred(item, titleColour(item, pressed), titleOf(item));
}

// ---- Check boxes and radio buttons

static void writeBeside(const VN_Scroll *item, int size)
{
    write(vn_itemTextColour(item), item->x1 + size + 10, item->y1 + VN_dleading + VN_texdescend,
          titleOf(item));
}

static void drawCheckBox(VN_Scroll *item, int pressed)
{
    const auto *box = static_cast<const VN_CheckData *>(item->data);
    // Rectangles include their corners, so a size of 14 makes a box of 15 pixels.
    const int size = 2 * vn_dialogSizes().boxRadius, colour = vn_itemTextColour(item);
    const int x1 = item->x1, y1 = item->y1, x2 = x1 + size, y2 = y1 + size;

    // Wipes out the old cross and the pressed mark, so the box can be drawn again in place after a
    // click.
    vn_dialogFill(VN_dialogLight, x1 + 1, y1 + 1, x2 - 1, y2 - 1);
    if (item->state == VN_STATE_STIPPLED)
        vn_dialogStipple(x1, y1, x2, y2);
    outline(colour, x1, y1, x2, y2);
    if (box->frame)
        sboxi(x1 + 2, y1 + 2, x2 - 2, y2 - 2);
    // Pressing thickens the outline by a second line inside it. The line and the cross below use
    // the colour that outline() has set.
    if (pressed)
        sboxi(x1 + 1, y1 + 1, x2 - 1, y2 - 1);
    if (box->state) {
        move2i(x1, y1);
        draw2i(x2, y2);
        move2i(x1, y2);
        draw2i(x2, y1);
    }
    writeBeside(item, size);
}

static void drawRadio(VN_Scroll *item, int pressed)
{
    const vn_DialogSizes sizes = vn_dialogSizes();
    // The circle touches the item's left and lower edges, so its diameter matches the space that
    // writeBeside leaves for it. The GL calls used here take short coordinates.
    const short radius = short(sizes.boxRadius), x = short(item->x1 + radius), y = short(item->y1 + radius);

    vn_dialogColour(VN_dialogLight);
    circfs(x, y, radius);
    // vn_dialogStipple fills rectangles and would colour the corners around the circle, so the
    // pattern is set by hand.
    if (item->state == VN_STATE_STIPPLED) {
        setpattern(1);
        vn_dialogColour(VN_dialogGray);
        circfs(x, y, radius);
        setpattern(0);
    }
    vn_dialogColour(vn_itemTextColour(item));
    circs(x, y, radius);
    if (pressed)
        circs(x, y, short(radius - 1));
    if (static_cast<const VN_RadioData *>(item->data)->state)
        circfs(x, y, short(sizes.dotRadius));
    writeBeside(item, 2 * radius);
}

// ---- Other items

static void drawLabel(const VN_Scroll *item)
{
    // The background reaches 3 pixels below the item for letters with descenders, so a changed
    // title leaves no remains of the old one. erase() allows for the same 3 pixels.
    vn_dialogFill(VN_dialogLight, item->x1, item->y1 - 3, item->x2, item->y2);
    if (item->state == VN_STATE_STIPPLED)
        vn_dialogStipple(item->x1, item->y1 - 3, item->x2, item->y2);
    write(vn_itemTextColour(item), item->x1, item->y1, titleOf(item));
}

static void drawArrows(const VN_Scroll *item)
{
    const int colour = vn_itemTextColour(item);
    vn_dialogFill(item->state == VN_STATE_GHOSTED ? VN_dialogLight : VN_dialogBack, item->x1 + 2,
                  item->y1 + 2, item->x2 - 2, item->y2 - 2);
    outline(colour, item->x1, item->y1, item->x2, item->y2);

    const int x = item->x1 + (item->x2 - item->x1) / 2, y = item->y1 + (item->y2 - item->y1) / 2;
    move2i(item->x1, y);
    draw2i(item->x2, y);
    // The two arrow heads mirror each other at the middle line. Each is 10 pixels wide at
    // VN_arrHOff and 2 pixels wide at VN_arrWOff.
    for (const int direction : {-1, 1}) {
        const int points[][2] = {{x - 5, y + direction * VN_arrHOff},
                                 {x + 5, y + direction * VN_arrHOff},
                                 {x + 1, y + direction * VN_arrWOff},
                                 {x - 1, y + direction * VN_arrWOff}};
        bgnclosedline();
        for (const auto &point : points)
            v2i(point);
        endclosedline();
    }
}

// The last choice may be in a submenu.
std::string vn_dialogPopupLabel(const VN_Scroll *item)
{
    // The item has to be a pop-up with data, since the data isn't tested here; vn_itemDraw tests
    // it before drawing.
    __VN_Menu *menu = vn_dataOf<VN_PopupData>(item)->menu;
    if (!menu)
        return "";
    VN_EventType type = VN_EVENT_NONE;
    int menuId = -1, entry = -1, custom = 0;
    VN_popupFindLastSelect(menu, &type, &menuId, &entry, &custom);
    const __VN_Menu *chosen = VN_menuFindRecursive(menu, menuId);
    // If the menu of the last choice isn't found, the current entry of the top menu is used.
    if (!chosen) {
        chosen = menu;
        entry = menu->current;
    }
    // An entry of -1, one beyond the end and an entry without a label all give an empty text.
    const bool isThere = chosen->entries && entry >= 0 && entry < chosen->count;
    return isThere && chosen->entries[entry].label ? chosen->entries[entry].label : "";
}

// Draws the label, and the menu mark to its right
void vn_dialogPopupDraw(const VN_Scroll *item, const std::string &title)
{
    constexpr int GAP = 5, MARGIN = 8;
    const char mark[] = {6, 0};
    drawFace(item, /*pressed=*/false);

    // The mark belongs to another font than the label, so each is measured and written in its own.
    // VN_irisf has to be set again before vn_fittedText, which measures in the present font.
    font(VN_appf);
    const int markWidth = strwidth(mark);
    font(VN_irisf);
    const int width = item->x2 - item->x1 + 1;
    // With a width of 120 and a mark of 10 pixels, the label gets 120 - 5 - 10 - 16 = 89 pixels.
    const std::string label = vn_fittedText(title, width - GAP - markWidth - 2 * MARGIN);

    const int length = strwidth(label.c_str()), colour = vn_itemTextColour(item);
    // Label, gap and mark are centred as one. With the width and mark above and a label of 40
    // pixels, the label starts at 32 and the mark at 77.
    const int x = item->x1 + (width - length - GAP - markWidth) / 2, y = centredBaseline(item);
    write(colour, x, y, label.c_str());
    font(VN_appf);
    write(colour, x + length + GAP, y, mark);
    // The items drawn next expect the font of dialogs.
    font(VN_irisf);
}

static void drawPopup(const VN_Scroll *item)
{
    if (static_cast<const VN_PopupData *>(item->data)->menu)
        vn_dialogPopupDraw(item, vn_dialogPopupLabel(item));
    else
        drawFace(item, /*pressed=*/false);
}

// Both ends are included. Item numbers start at 1 here, while the items array starts at 0, hence
// the "- 1" wherever drawColours uses the array.
static void showItems(__VN_Dialog *dialog, int from, int to, int visible)
{
    for (int i = from; i <= to; ++i)
        dialog->item(i).visible = visible;
}

// Colour sliders are a small dialog inside the item. It has the sliders, texts and swatch, and is moved to the item's
// position.
static void drawColours(VN_Scroll *item, bool active)
{
    using enum dialogs::colour_sliders::Item;
    auto *group = static_cast<VN_StructColSliders *>(item->data);
    // The small dialog is made at the first drawing. If there is none afterwards, or it has too
    // few items, nothing is drawn.
    if (!group->subDialog)
        vn_colSlidersInit(item);
    __VN_Dialog *parts = group->subDialog;
    if (!parts || parts->nitems < ALPHA_SLIDER)
        return;

    const __VN_Dialog *parent = vn_dialogOfItem(item);
    // The parts have no window of their own and take that of the open dialog around the item, or
    // -1 if there is none.
    parts->window = parent ? parent->window : -1;
    VN_Scroll *items = parts->items;
    // The title sets the left edge and the lowest row of arrows the bottom. Without alpha the blue
    // arrows are the lowest, so the hidden alpha row takes no space below. The shift is relative
    // to the present position, so drawing again in place moves nothing.
    vn_dialogMoveBy(parts, item->x1 - items[TITLE - 1].x1,
                    item->y1 - items[(group->hasAlpha ? ALPHA_ARROWS : BLUE_ARROWS) - 1].y1);
    // Must follow the move, since the right edges are absolute positions. The item grows if the
    // palette button would stick out, and then all sliders are stretched to its right edge.
    item->x2 = std::max(item->x2, items[PALETTE - 1].x2);
    for (const int last : {RED_SLIDER, GREEN_SLIDER, BLUE_SLIDER, ALPHA_SLIDER})
        items[last - 1].x2 = item->x2;

    showItems(parts, ALPHA_LABEL, ALPHA_SLIDER, group->hasAlpha);
    // Alpha always brings the swatch along, even if showSwatch isn't set.
    showItems(parts, SWATCH, SWATCH, group->hasAlpha || group->showSwatch);
    showItems(parts, MODEL_TITLE, MODEL_TITLE, /*visible=*/0);
    for (int i = 0; i < parts->nitems; ++i) {
        // Only the active text of the small dialog gets the cursor, and only if the group itself
        // is active.
        vn_itemDraw(&items[i], active && i == parts->active);
        const auto *edit =
            items[i].type == VN_ITEM_TEXTEDIT ? static_cast<VN_TextEdit *>(items[i].data) : nullptr;
        // The texts lead and the sliders follow: each visible field hands its text to its linked
        // slider.
        if (edit && edit->linkedSlider && items[i].visible)
            VN_sliderSet(parts, edit->linkedSlider, edit->text ? edit->text : "", /*redraw=*/0);
    }
    // Called after all parts are drawn, so that they don't cover what it draws. The red text
    // stands for all four, because VN_SetColSliderRefresh gives them the same function.
    if (const VN_DialogFunc refresh = items[RED - 1].refresh)
        refresh(parts);
}

void VN_SetColSliderRefresh(VN_Scroll *item, VN_DialogFunc refresh)
{
    const auto *group =
        item && item->type == VN_ITEM_COLSLIDERS ? static_cast<VN_StructColSliders *>(item->data) : nullptr;
    // Does nothing until the small dialog exists. Once the red text has a function, later calls
    // don't replace it.
    if (!group || !group->subDialog || group->subDialog->nitems < dialogs::colour_sliders::ALPHA ||
        group->subDialog->items[dialogs::colour_sliders::RED - 1].refresh)
        return;
    if (!refresh && group->showSwatch)
        refresh = vn_refreshLightArea;
    using enum dialogs::colour_sliders::Item;
    for (const int text : {RED, GREEN, BLUE, ALPHA})
        group->subDialog->items[text - 1].refresh = refresh;
}

// Draws into the current window, so the caller has to hold a vn_DialogDrawing. Items that are
// hidden or have no data are skipped, which lets the functions below use the data untested.
void vn_itemDraw(VN_Scroll *item, bool active)
{
    if (!item->visible || !item->data)
        return;

    switch (item->type) {
    case VN_ITEM_LABEL:
        return drawLabel(item);
    case VN_ITEM_PLACEHOLDER:
        return;
    case VN_ITEM_BUTTON:
        return drawButton(item, /*pressed=*/0);
    case VN_ITEM_CHECKBOX:
        return drawCheckBox(item, /*pressed=*/0);
    case VN_ITEM_RADIO:
        return drawRadio(item, /*pressed=*/0);
    case VN_ITEM_TEXTEDIT:
        outline(vn_itemTextColour(item), item->x1, item->y1, item->x2, item->y2);
        // The same condition as hasArrows in vn_textEditDraw, which leaves room for the arrows but
        // doesn't draw them.
        if (static_cast<VN_TextEdit *>(item->data)->fieldType == VN_FIELD_TEXT)
            VN_scrollPosDraw(item, VN_ARROWS_BOTH, /*pressed=*/0);
        return vn_textEditDraw(item, active);
    case VN_ITEM_AREA:
        // An area that isn't shown is outlined in the background colour, which wipes out a frame
        // drawn earlier.
        return outline(static_cast<VN_AreaData *>(item->data)->shown ? vn_itemTextColour(item)
                                                                     : VN_dialogLight,
                       item->x1, item->y1, item->x2, item->y2);
    case VN_ITEM_TEXTVIEW:
        return vn_scrollTextViewFrameDraw(item, /*inDialog=*/1);
    case VN_ITEM_SHADOW_BUTTON:
        // The shadow is a bar at the right and one at the bottom, 2 pixels beyond the item. It
        // comes before the outline, which then covers their common edge.
        vn_dialogFill(VN_dialogGray, item->x2, item->y1 - 2, item->x2 + 2, item->y2 - 2);
        VN_sboxfi(item->x1 + 2, item->y1 - 2, item->x2, item->y1);
        outline(vn_itemTextColour(item), item->x1, item->y1, item->x2, item->y2);
        return drawShadowButton(item, /*pressed=*/0);
    case VN_ITEM_HSLIDER:
    case VN_ITEM_VSLIDER:
        return outline(vn_itemTextColour(item), item->x1, item->y1, item->x2, item->y2);
    case VN_ITEM_ARROWS:
        return drawArrows(item);
    case VN_ITEM_POPUP:
        return drawPopup(item);
    case VN_ITEM_COLSLIDERS:
        return drawColours(item, active);
    }
}

// Draws the item as inactive. For a text edit this also collapses the selection to the cursor, as
// vn_textEditDraw does for inactive fields.
void VN_scrollDraw(VN_Scroll *item)
{
    const vn_DialogDrawing drawing(item);
    vn_itemDraw(item, /*active=*/false);
}

void vn_dialogRedraw(const __VN_Dialog *dialog, VN_Scroll *item)
{
    if (vn_isOpen(dialog))
        VN_scrollDraw(item);
}

// Turns each drawing function into one that selects the item's window itself, so that it can be
// handed out as a plain function pointer.
template <void (*draw)(VN_Scroll *, int)>
static void drawPressed(VN_Scroll *item, int pressed)
{
    const vn_DialogDrawing drawing(item);
    draw(item, pressed);
}

// Types without a pressed look give null, so callers have to test the result.
VN_ItemDrawFunc VN_scrollGetDrawFuncPtr(VN_ScrollType type)
{
    switch (type) {
    case VN_ITEM_BUTTON:
        return drawPressed<drawButton>;
    case VN_ITEM_CHECKBOX:
        return drawPressed<drawCheckBox>;
    case VN_ITEM_RADIO:
        return drawPressed<drawRadio>;
    case VN_ITEM_SHADOW_BUTTON:
        return drawPressed<drawShadowButton>;
    default:
        return nullptr;
    }
}

// ---- Visibility

// Some items are drawn beyond their rectangle: a label's foot, a button's shadow, a list's scroll bar.
static void erase(const VN_Scroll *item)
{
    const vn_DialogDrawing drawing(item);
    // These margins repeat what drawLabel, the shadow in vn_itemDraw and BAR in draw_text.cpp draw
    // beyond the rectangle, and have to change with them.
    const int shadow = item->type == VN_ITEM_SHADOW_BUTTON ? 2 : 0,
              foot = item->type == VN_ITEM_LABEL ? 3 : shadow;
    vn_dialogFill(VN_dialogLight, item->x1, item->y1 - foot,
                  item->x2 + (item->type == VN_ITEM_TEXTVIEW ? 20 : shadow), item->y2);
}

void VN_scrollSetVisible(__VN_Dialog *dialog, int item, int visible)
{
    VN_Scroll *scroll = vn_dialogItem(dialog, item);
    if (!scroll)
        return;
    // Hiding erases the item at once if it was visible in an open dialog. Showing sets the flag
    // and draws nothing here.
    if (!visible && scroll->visible && vn_isOpen(dialog))
        erase(scroll);
    scroll->visible = visible;
}
