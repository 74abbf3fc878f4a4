// Opens the window over the whole screen in which renderers show their pictures, and returns to the program's window.

#include "editor/render/rgb_window.h"
#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "draw/boxes.h"
#include "draw/over_picture.h"
#include "editor/render/render_window.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/refresh.h"
#include "platform/gl/detail.h"
#include "platform/gl/gl.h"

// Covers the display with a window for rendering, marks the picture's area in it, and gives the
// display back to the program's window afterwards. The id of the open window is kept here, with -1
// while there is none. VN_rgbwindow has to come first: until then VN_resetRGBWin does nothing, and
// VN_menuwindow only redraws the main window. Both VN_menuwindow and vn_closePicturesWindow end
// with the same double redraw, so that the two buffers of the main window agree.
static int rgbWindow = -1;

static void clearPlanes(int planes)
{
    gl::drawmode(planes);
    gl::color(0);
    gl::clear();
}

static void clearToBlack()
{
    gl::RGBcolor(0, 0, 0);
    gl::clear();
}

int VN_rgbwindow()
{
    // The position has to be set before gl::winopen, which uses it for the next window.
    gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    rgbWindow = gl::winopen("");
    gl::cursoff();
    gl::singlebuffer();
    gl::RGBmode();
    // The buffer and colour modes requested above take effect only with this call, so drawing has
    // to wait for it.
    gl::gconfig();
    gl::finepixels();
    gl::RGBwritemask(255, 255, 255);
    clearToBlack();
    clearPlanes(gl::PUPDRAW);
    gl::drawmode(gl::NORMALDRAW);
    return rgbWindow;
}

// ---- The frame around the picture

void vn_drawPictureArea(const VN_RenControl &control, int red, int green, int blue)
{
    // The frame lies just outside the picture: with fborgx 100 and a shown width of 640, x runs
    // from 99 to 740 around the picture's 100 to 739.
    const int x = control.fborgx - 1, y = control.fborgy - 1;
    const vn_ShownPicture shown = vn_sizeOnDisplay(control);
    gl::RGBcolor(short(red), short(green), short(blue));
    if (control.prvsbfrm)
        gl::sboxi(x, y, control.fborgx + shown.width, control.fborgy + shown.height + 1);
    else
        VN_sboxfi(x, y, control.fborgx + shown.width, control.fborgy + shown.height);
}

void VN_resetRGBWin()
{
    if (rgbWindow < 0)
        return;

    gl::winset(rgbWindow);
    gl::RGBmode();
    gl::gconfig();
    gl::RGBwritemask(255, 255, 255);
    clearToBlack();
    // In double-buffered modes the front buffer is switched on while the frame is drawn, so that
    // it appears without a swap.
    const bool isDouble = gl::getdisplaymode() > 1;
    if (isDouble) {
        gl::pushviewport();
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        gl::frontbuffer(1);
    }
    vn_drawPictureArea(VN_ren, 255, 0, 0);
    if (isDouble) {
        gl::frontbuffer(0);
        gl::popviewport();
    }
}

// ---- Returning to the program

void VN_resetBackbuffer()
{
    gl::winset(VN_sysid);
    gl::drawmode(gl::NORMALDRAW);
    if (VN_activeCanvas) {
        VN_canvasDraw(VN_activeCanvas, /*full=*/1);
        VN_controlInit(VN_activeCanvas, /*front=*/0);
    }
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR);
}

void vn_closePicturesWindow(int window)
{
    gl::winset(window);
    VN_displayWindowClose(window);
    VN_resetBackbuffer();
    // The first redraw went to the back buffer, which this shows; the second fills the other
    // buffer, which would still hold old contents at the next swap.
    gl::swapbuffers();
    VN_resetBackbuffer();
    for (__VN_Grafport *view = nullptr; VN_windowGetNext(&view);)
        if (vn_isOverPicture(*view))
            VN_overDrawDisplay(view, /*force=*/1);
}

static void closeWindow()
{
    gl::winset(rgbWindow);
    clearToBlack();
    gl::doublebuffer();
    gl::gconfig();
    gl::drawmode(gl::NORMALDRAW);
    gl::frontbuffer(1);
    gl::wmpack(0xFFFFFFFF);
    gl::clear();
    gl::frontbuffer(0);
    gl::gflush();
    if (VN_bitPlanes > 8) {
        clearPlanes(gl::OVERDRAW);
        if (VN_olbitPlanes >= 3) {
            gl::frontbuffer(1);
            gl::clear();
            gl::frontbuffer(0);
        }
    }
    clearPlanes(gl::PUPDRAW);
    gl::drawmode(gl::NORMALDRAW);
    gl::winpush();
    gl::winclose(rgbWindow);
    // Marks the window as closed, so that VN_menuwindow doesn't close it twice.
    rgbWindow = -1;
    gl::winset(VN_sysid);
}

void VN_menuwindow(__VN_Dialog *dialog)
{
    if (rgbWindow >= 0)
        closeWindow();
    VN_dialClose(dialog, /*redraw=*/0);
    VN_rgbmode = 0;
    VN_resetBackbuffer();
    gl::swapbuffers();
    VN_resetBackbuffer();
    gl::curson();
}
