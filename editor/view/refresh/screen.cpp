// Redraws the whole screen, after something was drawn over it or its colours changed.

#include <stdint.h>

#include "core/database/playctrl.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "draw/colour_map.h"
#include "draw/interface_colours.h"
#include "draw/over_picture.h"
#include "editor/ui/canvas.h"
#include "editor/ui/status.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Views over a picture read their pictures again.
static void forgetPicturesBehind()
{
    for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
        if (vn_isOverPicture(*view))
            view->rotoSettings.dovShown = INT32_MAX;
}

static void drawScreen()
{
    gl::drawmode(gl::NORMALDRAW);
    gl::writemask(VN_systemWM);
    VN_canvasDraw(VN_activeCanvas, /*full=*/1);
    VN_windowDrawAll();
    VN_controlInit(VN_activeCanvas, /*front=*/0);
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR);
    vn_refreshChanged(); // so that the views aren't drawn again when the program waits
    if (vn_refreshNow())
        return;
    gl::swapbuffers(); // there are no views to draw
    gl::samebuffers();
}

void VN_redrawEverything(int restoreColourMap)
{
    if (VN_standaloneRenderer || VN_sysid <= 0)
        return;

    VN_cursorChange(VN_CURSOR_BUSY);
    if (restoreColourMap)
        VN_colorMapRestore(VN_PROGRAM_COLOURS);
    forgetPicturesBehind();

    gl::unqdevice(gl::REDRAW);
    gl::winset(VN_sysid);
    const int mask = gl::getwritemask();
    drawScreen();
    gl::winset(VN_sysid);
    gl::writemask(mask);
    gl::qdevice(gl::REDRAW);
    for (short window; gl::qtest() == gl::REDRAW;) // drop redraw events caused by this drawing
        gl::qread(&window);
    VN_cursorChange(VN_CURSOR_NORMAL);
}
