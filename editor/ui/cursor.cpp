// The cursor tells what the system is doing: a disc that turns means patience.

#include <time.h>

#include <algorithm>

#include "core/database/settings.h"
#include "core/editor_calls.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/menu.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

float VN_oldmouse1, VN_oldmouse2;

static constexpr int DISC_LAST = 6, DISC_FIRST = 11, LARGE_ARROW = 12, LEARNING = 13;

static void setEverywhere(int shape)
{
    const int window = gl::winget();
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNext(&view))
        if (view->glWindow != -1) {
            gl::winset(view->glWindow);
            gl::setcursor(shape, 0, 0);
        }
    vn_dialogsSetCursor(shape);
    gl::winset(VN_sysid);
    gl::setcursor(shape, 0, 0);
    gl::winset(window);
}

void VN_cursorChange(int shape)
{
    if (VN_standaloneRenderer)
        return;
    if (shape == VN_CURSOR_NORMAL)
        shape = vn_learnMode() ? LEARNING : VN_template.cursorShape ? LARGE_ARROW : VN_CURSOR_NORMAL;
    else if (!(shape >= VN_CURSOR_BUSY && shape <= DISC_FIRST) && shape != LEARNING)
        return;

    gl::setcursor(shape, 0, 0);
    if (VN_rgbActive)
        setEverywhere(shape);
}

// Inner loops call this: it mostly only looks at the clock.
void VN_showActivity()
{
    static double next = 0;
    static int shape = DISC_FIRST;
    if (!VN_busyCursor || VN_standaloneRenderer)
        return;

    timespec time;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
    const double now = double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
    if (next >= now)
        return;
    next = now + 1;
    VN_cursorChange(shape);
    shape = shape == DISC_LAST ? DISC_FIRST : shape - 1;
}

void VN_stopActivity()
{
    if (VN_busyCursor)
        VN_cursorChange(VN_CURSOR_NORMAL);
}

void VN_toggleActivity()
{
    VN_busyCursor = !VN_busyCursor;
    if (!VN_busyCursor)
        VN_cursorChange(VN_CURSOR_NORMAL);
}

// The window system takes two whole numbers, the second in sixteenths.
int VN_mouseWarpSet(float warp, float disp)
{
    const auto whole = [](float value) { return short(std::clamp(value, -32768.0f, 32767.0f)); };
    const short values[] = {whole(warp), whole(disp * 16)};
    if (gl::qcontrol(gl::QC_SETMOUSEWARP, 2, values, 0, nullptr) >= 0)
        return 1;
    VN_displayStatusError("The window system refuses the speed of the mouse");
    return 0;
}

int VN_mouseWarpGet(float *warp, float *disp)
{
    short values[2];
    if (gl::qcontrol(gl::QC_GETMOUSEWARP, 0, nullptr, 2, values) < 0)
        return 0;
    *warp = values[0];
    *disp = values[1] / 16.0f;
    return 1;
}
