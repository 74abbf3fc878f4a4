// Draws groups of controls. For a lit group, its background, controls and texts are highlighted

#include <algorithm>
#include <string>

#include "core/dialog/menu.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/canvas/main_window.h"
#include "platform/gl/gl.h"

using namespace gl;

// States are compared by order: off is caught first, other states below VN_CONTROL_BY_KEY get the
// first highlight, and VN_CONTROL_BY_KEY and those above it get the second.
static int backOf(const VN_Group &group)
{
    return group.state == VN_CONTROL_OFF     ? VN_buttonBack
           : group.state < VN_CONTROL_BY_KEY ? VN_buttonBackHilite1
                                             : VN_buttonBackHilite2;
}

static bool isLit(const VN_Group &group, const VN_Control &control)
{
    return group.state != VN_CONTROL_OFF || control.state != VN_CONTROL_OFF;
}

// Depends on the control's own state only, so a control that is off keeps the normal text colour
// even on the lit background of its group.
static int textColour(const VN_Control &control)
{
    return control.state == VN_CONTROL_OFF ? VN_controlText : VN_controlTextHilite;
}

static void write(int x, int y, const std::string &text)
{
    cmov2i(x, y);
    charstr(text.c_str());
}

static int widthOf(const std::string &text)
{
    return strwidth(text.c_str());
}

// Centres a text between two edges; the end of a text that is too long is cut off
static void writeCentred(int x1, int x2, int y, const std::string &text)
{
    // With edges 10 and 50, a text 20 wide starts at (60 - 20) / 2 + 1 = 21. One 60 wide would
    // start at 1, so the maximum moves it to 12.
    write(std::max((x1 + x2 - widthOf(text)) / 2 + 1, x1 + 2), y, text);
}

// ---- Buttons ----

static void underline(const VN_Control &control, int x, int y, const std::string &text)
{
    if (control.mnemonicType == VN_MNEMONIC_NONE || control.mnemonicPos < 0)
        return;
    const int left = x + widthOf(text.substr(0, size_t(control.mnemonicPos)));
    const int right = left + strwidth(control.mnemonic) - 2;
    const bool isAlt = control.mnemonicType == VN_MNEMONIC_ALT;
    if (isAlt)
        color(VN_serverBack);
    // An Alt mnemonic gets two lines, at y - 3 and y - 4; others get one, in the colour left from
    // the text.
    for (int line = 0; line <= int(isAlt); ++line) {
        move2i(left, y - 3 - line);
        draw2i(right, y - 3 - line);
    }
}

static void drawButton(const VN_Control &control, const std::string &text)
{
    const int x = (control.x1 + control.x2 - widthOf(text)) / 2 + 1, y = (control.y1 + control.y2) / 2 - 3;
    write(x, y, text);
    underline(control, x, y, text);
}

// ---- Fields ----

// Draws a value inside its field; the end of a value that is too long is cut off
static void drawValue(const VN_Group &group, const VN_Control &control, std::string text)
{
    const int x1 = control.x1 + vn_left_box, x2 = control.x1 + vn_right_box;
    const int y1 = control.y1 + 4, y2 = control.y1 + vn_top_box + 4, baseline = (y1 + y2) / 2 - 3;
    const PanelValue *value = panelValue(group.id, control.id);

    // The area to the left of the box shows a mark if the selected objects differ.
    color(isLit(group, control) ? VN_controlBackHilite : VN_controlBack);
    // Filling this area each time also removes an earlier mark when the objects no longer differ.
    VN_sboxfi(control.x1 + 3, y1, x1 - 1, y2);
    color(VN_statusLight);
    VN_sboxfi(x1, y1, x2, y2);
    color(backOf(group));
    sboxi(x1, y1, x2, y2);
    color(textColour(control));
    if (value && value->differs)
        write(control.x1 + 2, baseline, "d");

    const int formerFont = getfont();
    // Changes to VN_appf before cutting anything, and the loop then measures in that font. A box
    // from 100 to 160 leaves 56 for the text, which ends 3 before the right edge.
    if (widthOf(text) > x2 - x1 - 4)
        font(VN_appf);
    while (!text.empty() && widthOf(text) > x2 - x1 - 4)
        text.pop_back();
    write(x2 - 3 - widthOf(text), baseline, text);
    // Controls drawn after this one use whatever font is current, so it must be put back.
    font(formerFont);
}

// Draws the lower line of a label
static void drawLabelText(const VN_Group &group, const VN_Control &control, const std::string &text)
{
    const int y = control.y1 + VN_dleading + VN_descend + 4, left = group.side ? 0 : 3,
              right = group.side ? 3 : 0;
    color(isLit(group, control) ? VN_controlBackHilite : VN_controlBack);
    // Clears the lower line only, so that the upper line written by drawField stays. The insets
    // match those in drawControl, which keeps the shadow at the side.
    VN_sboxfi(control.x1 + left, y - 4, control.x2 - right, y + VN_ascend);
    color(textColour(control));
    writeCentred(control.x1, control.x2, y, text);
}

void drawFieldText(const VN_Group &group, const VN_Control &control, const std::string &text)
{
    if (control.kind == VN_CONTROL_LABEL)
        drawLabelText(group, control, text);
    else
        drawValue(group, control, text);
}

static void drawField(const VN_Group &group, const VN_Control &control, const std::string &text)
{
    // Splits at the first blank: "Move all X" gives "Move" and "all X". Without a blank, npos
    // makes substr return the whole text, and a label gets no second line.
    const size_t blank = text.find(' ');
    const int top = control.y2 - VN_uleading - VN_ascend - 3;
    if (control.kind == VN_CONTROL_LABEL) {
        writeCentred(control.x1, control.x2, top, text.substr(0, blank));
        if (blank != text.npos)
            writeCentred(control.x1, control.x2, control.y1 + VN_dleading + VN_descend + 4,
                         text.substr(blank + 1));
        return;
    }

    writeCentred(control.x1 + VALUE_CORNER, control.x2, top, text.substr(0, blank));
    color(backOf(group));
    const int left = control.x1 + (group.side ? 0 : 3), cornerSize = VALUE_CORNER - 5;
    // A triangle in the group's background colour makes the corner look cut off. For x1 = 100, y2
    // = 200 and side 0, its points are (103, 201), (103, 187) and (116, 201).
    const int corners[][2] = {
        {left, control.y2 + 1}, {left, control.y2 - cornerSize}, {left + cornerSize, control.y2 + 1}};
    bgnpolygon();
    for (const auto &corner : corners)
        v2i(corner);
    endpolygon();
    const PanelValue *value = panelValue(group.id, control.id);
    drawValue(group, control, value ? value->text : "");
}

// ---- Groups ----

static void drawControl(const VN_Group &group, const VN_Control &control)
{
    // The light comes from the views, so the shadow is below, on the side of the screen's edge.
    const int left = group.side ? 0 : 3, right = group.side ? 3 : 0;
    const bool lit = isLit(group, control);
    // The shadow must come first, since the face covers most of it. For side 0 it spans x1 to x2 -
    // 3, and the face x1 + 3 to x2 and 3 higher, which leaves a strip 3 wide at the left and
    // below.
    color(lit ? VN_buttonShadowHilite : VN_buttonShadow);
    VN_sboxfi(control.x1 + right, control.y1, control.x2 - left, control.y2 - 3);
    color(lit ? VN_controlBackHilite : VN_controlBack);
    VN_sboxfi(control.x1 + left, control.y1 + 3, control.x2 - right, control.y2);

    color(textColour(control));
    const std::string text = control.label ? control.label : "";
    if (control.kind == VN_CONTROL_LABEL || control.kind == VN_CONTROL_VALUE)
        drawField(group, control, text);
    else
        drawButton(control, text);
}

// Draws into both buffers in either case; `front` only decides whether the commands are flushed at
// once. The background is filled first, or it would cover the controls.
void vn_groupDraw(VN_Group *group, int front)
{
    if (!group || !hasMainWindow())
        return;
    const OnWholeScreen window;
    color(backOf(*group));
    VN_sboxfi(group->x1, group->y1, group->x2, group->y2);
    for (int i = 0; i < group->count; ++i)
        drawControl(*group, group->controls[i]);
    if (front)
        gflush();
}
