#pragma once

#include "core/model/graflist/colour.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "platform/gl/gl.h"

// Screen coordinates in the main window for as long as this lives, whatever is being drawn in it or elsewhere. What
// stays beside the views goes into both buffers, so that their redraws leave it; what lies below them only into the
// back one, as they do.
class OnMainWindow
{
  public:
    enum Buffers { BACK, FRONT, BOTH };

    explicit OnMainWindow(Buffers into = BOTH)
    {
        window = gl::winget();
        gl::winset(VN_sysid);
        planes = gl::getdrawmode();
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
        gl::ortho2(-0.5f, static_cast<float>(VN_xmaxscreen) + 0.5f, -0.5f,
                   static_cast<float>(VN_ymaxscreen) + 0.5f);
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    }
    ~OnMainWindow()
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
    OnMainWindow(const OnMainWindow &) = delete;

  private:
    int window, planes, colour, mask, font, buffers;
};

// Without a screen nothing is drawn.
inline bool hasMainWindow()
{
    return !VN_standaloneRenderer && VN_sysid > 0;
}
