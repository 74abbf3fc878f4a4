/*
 * Saves the state of drawing in constructors and puts it back in destructors, for two kinds of
 * guard objects. Both keep window, draw mode, colour, write mask and font; only OnWholeScreen also
 * changes buffers, viewport and projection.
 */
#include "editor/ui/canvas/main_window.h"

#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "draw/interface_colours.h"
#include "platform/gl/gl.h"

OnWholeScreen::OnWholeScreen(Buffers into)
{
    window = gl::winget();
    gl::winset(VN_sysid);
    planes = gl::getdrawmode();
    // GL keeps colour and write mask separately for each draw mode, so the mode is set before they
    // are read, and restored after them.
    gl::drawmode(gl::NORMALDRAW);
    colour = gl::getcolor();
    mask = gl::getwritemask();
    font = gl::getfont();
    buffers = gl::getbuffer();

    gl::font(VN_irisf);
    if (into != BACK)
        gl::frontbuffer(1);
    if (into != FRONT) {
        gl::backbuffer(1);
        if (VN_bitPlanes > 8)
            gl::writemask(VN_systemWM);
    }
    gl::pushviewport();
    gl::pushmatrix();
    // The half units put whole coordinates on pixel centres.
    gl::ortho2(-0.5f, static_cast<float>(VN_xmaxscreen) + 0.5f, -0.5f,
               static_cast<float>(VN_ymaxscreen) + 0.5f);
    gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
}

OnWholeScreen::~OnWholeScreen()
{
    gl::popmatrix();
    gl::popviewport();
    gl::frontbuffer(buffers & gl::FRNTBUFFER);
    gl::backbuffer(buffers & gl::BCKBUFFER);
    gl::font(font);
    gl::writemask(mask);
    gl::color(colour);
    gl::drawmode(planes);
    gl::winset(window);
}

InMainWindow::InMainWindow() : window(gl::winget())
{
    gl::winset(VN_sysid);
    planes = gl::getdrawmode();
    gl::drawmode(gl::NORMALDRAW);
    mask = gl::getwritemask();
    colour = gl::getcolor();
    font = gl::getfont();
}

InMainWindow::~InMainWindow()
{
    // The window and mode may have changed since the constructor, and the saved values belong to
    // these.
    gl::winset(VN_sysid);
    gl::drawmode(gl::NORMALDRAW);
    gl::writemask(mask);
    gl::color(colour);
    gl::font(font);
    gl::drawmode(planes);
    gl::winset(window);
}

bool hasMainWindow()
{
    return !VN_standaloneRenderer && VN_sysid > 0;
}
