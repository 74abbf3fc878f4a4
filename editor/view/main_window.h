#pragma once

#include "core/system/event.h"
#include "platform/gl/gl.h"

// While it lives, drawing goes into the picture of the main window, in screen coordinates, whatever is current elsewhere.
class InMainWindow
{
  public:
    InMainWindow() : window(gl::winget())
    {
        gl::winset(VN_sysid);
        planes = gl::getdrawmode();
        gl::drawmode(gl::NORMALDRAW);
        mask = gl::getwritemask();
        colour = gl::getcolor();
        font = gl::getfont();
    }
    ~InMainWindow()
    {
        gl::winset(VN_sysid);
        gl::drawmode(gl::NORMALDRAW);
        gl::writemask(mask);
        gl::color(colour);
        gl::font(font);
        gl::drawmode(planes);
        gl::winset(window);
    }
    InMainWindow(const InMainWindow &) = delete;

  private:
    int window, planes, mask, colour, font;
};
