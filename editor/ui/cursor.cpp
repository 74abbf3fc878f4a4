// The cursor shows what the program is doing: a turning disc means that the user has to wait.

#include <time.h>

#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/helping_thread.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/menu.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

float VN_oldmouse1, VN_oldmouse2;

// Cursor shapes. The disc turns by stepping from DISC_FIRST down to DISC_LAST.
static constexpr int DISC_LAST = 6, DISC_FIRST = 11, LARGE_ARROW = 12, LEARNING = 13;

static void setEverywhere(int shape)
{
    const int window = gl::winget();
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNext(&view))
        if (view->glWindow != -1) {
            gl::winset(view->glWindow);
            gl::setcursor(shape, /*unused1=*/0, /*unused2=*/0);
        }
    vn_dialogsSetCursor(shape);
    gl::winset(VN_sysid);
    gl::setcursor(shape, /*unused1=*/0, /*unused2=*/0);
    gl::winset(window);
}

void VN_cursorChange(int shape)
{
    if (VN_standaloneRenderer)
        return;
    if (shape == VN_CURSOR_NORMAL)
        shape = vn_learnMode() ? LEARNING : vn_mouse.largeArrow ? LARGE_ARROW : VN_CURSOR_NORMAL;
    else if (!(shape >= VN_CURSOR_BUSY && shape <= DISC_FIRST) && shape != LEARNING)
        return;

    if (shape == VN_CURSOR_BUSY)
        vn_dialogsShowChanges(); // changes from now on are shown when the work is done
    gl::setcursor(shape, /*unused1=*/0, /*unused2=*/0);
    if (VN_rgbActive)
        setEverywhere(shape);
}

// Inner loops call this, so most calls only check the time.
void vn_cursorTurn()
{
    static double next = 0;
    static int shape = DISC_FIRST;
    if (!VN_busyCursor || VN_standaloneRenderer || vn_HelpingThread::isThis())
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
