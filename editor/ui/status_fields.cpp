/*
 * Draws the fields for messages, mouse help and the user's name below the views. All of them take
 * their positions from one shared layout, which is chosen for the screen's resolution and widened
 * before the first drawing. Each drawing function opens the whole screen for drawing, clears the
 * box of its field and then writes the texts over it. The texts for the mouse buttons are
 * remembered, so that they can be hidden and shown again without the caller's help.
 */
#include "editor/ui/status.h"

#include <string.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas/main_window.h"
#include "platform/gl/gl.h"

using namespace gl;

namespace
{
// Two opposite corners; x1 and y1 are the smaller values.
struct Box {
    int x1, y1, x2, y2;
};

// Positions in pixels of the screen. Texts in the mouse box are relative to its left edge.
struct Layout {
    Box message;
    int labelX, messageY;
    int markX;  // the star for unread messages; the text begins 15 pixels to its right
    int length; // largest number of characters

    Box mouse;
    int mouseY;
    int mouseX[3][2]; // positions of label and text for each button

    Box user;
    int userX, nameX, userY;
};
} // namespace

// For the normal and for the small font
static const Layout layouts[] = {
    {{286, 3, 927, 20},
     290,
     7,
     365,
     55,
     {131, 28, 923, 49},
     34,
     {{9, 30}, {264, 291}, {528, 555}},
     {131, 3, 335, 23},
     140,
     190,
     7},
    {{260, 2, 737, 15},
     262,
     5,
     320,
     54,
     {105, 22, 735, 37},
     25,
     {{5, 22}, {215, 234}, {430, 449}},
     {105, 2, 268, 17},
     110,
     156,
     4},
};
static Layout layout = layouts[0];

void vn_statusDisplayInitPos()
{
    // Starts from the constant table each time, so repeated calls don't add up the growth.
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL;
    const int growth = vn_screenGrowth().x;
    layout = layouts[isSmall];
    layout.message.x2 += growth;
    // With the normal font, a growth of 90 pixels allows 10 more characters, 65 instead of 55.
    layout.length += growth / (isSmall ? 7 : 9); // the width of a letter
    layout.mouse.x2 += growth;
    // The buttons share the additional width: with a growth of 300, the left one stays, the middle
    // one moves by 100 and the right one by 200.
    for (int button = 0; button < 3; ++button)
        for (int &x : layout.mouseX[button])
            x += growth * button / 3;
}

static void fill(const Box &box)
{
    color(VN_statusBack);
    VN_sboxfi(box.x1, box.y1, box.x2, box.y2);
}

static void write(int x, int y, const char *text)
{
    cmov2i(x, y);
    charstr(text ? text : "");
}

void vn_statusDrawMessage(const char *text, int kind)
{
    const bool isUnread = vn_statusIsUnread();
    static const struct {
        const char *label;
        // A pointer, so that the colour is read at each drawing and later changes of the variable
        // take effect.
        const int32_t *colour;
    } kinds[] = {{"Status : ", &VN_statusText},
                 {"Message: ", &VN_statusText},
                 {"Warning: ", &VN_statusWarning1},
                 {"Error  : ", &VN_statusWarning2},
                 {"Mode   : ", &VN_statusText}};
    // An unknown kind is shown as a status. The order of the table must match the severity
    // numbers.
    const auto &shown = kinds[kind >= 0 && kind <= VN_SEVERITY_MODE ? kind : 0];

    const OnWholeScreen area(OnWholeScreen::FRONT);
    fill(layout.message);
    color(*shown.colour);
    write(layout.labelX, layout.messageY, shown.label);
    write(layout.markX, layout.messageY, isUnread ? "*" : " ");
    if (isUnread)
        sboxi(layout.labelX - 2, layout.message.y1 + 1, layout.markX - 3, layout.message.y2);

    // Cuts long texts at the start, since most are paths, whose end says more.
    std::string end = text;
    // Keeps the message on one line. Unlike in write, the text must not be null.
    std::replace(end.begin(), end.end(), '\n', ' ');
    const size_t length = static_cast<size_t>(layout.length);
    if (end.size() > length)
        end = "..." + end.substr(end.size() - (length - 4));
    write(layout.markX + 15, layout.messageY, end.c_str());
}

const char *VN_currentLeftmouse = "";
const char *VN_currentMiddlemouse = "";
const char *VN_currentRightmouse = "";
static bool isMouseHidden = false;

// Doesn't change the remembered texts, which is why hiding can draw empty ones.
static void drawMouse(const char *left, const char *middle, const char *right)
{
    const OnWholeScreen area;
    fill(layout.mouse);
    color(VN_statusText);
    const char *const labels[] = {"L: ", "M: ", "R: "};
    const char *const texts[] = {left, middle, right};
    for (int button = 0; button < 3; ++button) {
        write(layout.mouse.x1 + layout.mouseX[button][0], layout.mouseY, labels[button]);
        write(layout.mouse.x1 + layout.mouseX[button][1], layout.mouseY, texts[button]);
    }
}

void VN_statusDisplayMouse(const char *left, const char *middle, const char *right)
{
    if (VN_standaloneRenderer)
        return;
    // The pointers are kept, not the characters, so the texts must stay alive until others replace
    // them; string literals do.
    VN_currentLeftmouse = left;
    VN_currentMiddlemouse = middle;
    VN_currentRightmouse = right;
    // New texts end the hiding, so a later call to show them again has nothing to do.
    isMouseHidden = false;
    drawMouse(left, middle, right);
}

void vn_statusHideMouseHelp()
{
    // Hiding isn't counted: further calls draw nothing, and a single call to show the texts undoes
    // them all.
    if (!std::exchange(isMouseHidden, true))
        drawMouse("", "", "");
}

void vn_statusShowMouseHelp()
{
    if (std::exchange(isMouseHidden, false))
        drawMouse(VN_currentLeftmouse, VN_currentMiddlemouse, VN_currentRightmouse);
}

void VN_displayMouse(const char *left, const char *middle, const char *right)
{
    VN_statusDisplayMouse(left, middle, right);
}

void vn_statusDisplayMouseMenuDefault()
{
    VN_statusDisplayMouse("select menu item", "Execute previous submenu", "Exit popup menu");
}

void VN_statusDisplayPrompt(const char *first, const char *second)
{
    if (VN_standaloneRenderer)
        return;
    const OnWholeScreen area;
    fill(layout.message);
    color(VN_statusText);
    write(layout.labelX, layout.messageY, first);
    // The second text has a fixed place, so a first text wider than 180 pixels would run into it.
    write(layout.labelX + 180, layout.messageY, second);
}

void vn_statusDisplayUserLogin()
{
    if (VN_standaloneRenderer)
        return;
    const OnWholeScreen area;
    fill(layout.user);
    color(VN_statusText);
    write(layout.userX, layout.userY, "User: ");
    write(layout.nameX, layout.userY, VN_username);
}

// Does nothing: the field stays empty. Callers still report the pointer's position.
void VN_statusDisplayCoordinates(const char *) {}
