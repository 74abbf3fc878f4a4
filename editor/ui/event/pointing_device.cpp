// The pointer can follow the mouse or a graphics tablet.

#include "core/system/question.h"
#include "editor/devices/tablet.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

using namespace gl;

// The rest of the event code reads the pointer through these five globals, so position and buttons
// change together. After a switch to the tablet, for example, VN_mouseDown(LEFTMOUSE) tests BPAD1.
static void attach(int x, int y, int left, int middle, int right)
{
    attachcursor(x, y);
    VN_coordx = x;
    VN_coordy = y;
    VN_buttonLeft = left;
    VN_buttonMiddle = middle;
    VN_buttonRight = right;
}

void deviceTablet()
{
    // The question comes only when the mouse is in use; if the tablet already is, it is simply
    // attached again. Any answer but 1 leaves the mouse attached.
    if (!VN_deviceUse && VN_dialogRequest2("Change mode to Tablet mode ?", "",
                                           "(Use F10 key to return to mouse input)", "Cancel", "OK") != 1)
        return;

    VN_deviceUse = 1;
    attach(BPADX, BPADY, BPAD1, BPAD0, BPAD3);
    for (const int button : {BPAD3, BPAD1, BPAD0})
        qdevice(button);
    curson();
}

void vn_deviceMouse()
{
    VN_deviceUse = 0;
    attach(MOUSEX, MOUSEY, LEFTMOUSE, MIDDLEMOUSE, RIGHTMOUSE);
    for (const int button : {BPAD1, BPAD0, BPAD2, BPAD3})
        qdevice(button); // presses on the tablet are still reported
}

// A button of 0 asks for any of the three. Pending dialog changes are shown first, as loops may
// call this while the button is held.
bool vn_buttonHeld(int button)
{
    vn_dialogsShowChanges();
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    if (button)
        return vn_isPressed(button);
    return vn_isPressed(LEFTMOUSE) || vn_isPressed(MIDDLEMOUSE) || vn_isPressed(RIGHTMOUSE);
}
