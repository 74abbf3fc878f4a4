// The window in which the external ray tracer shows its pictures

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "core/system/hardware.h"
#include "editor/render/render_window.h"
#include "editor/render/rgb_window.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

// Used by two threads: one shows the picture, the other waits for the user.
static struct {
    int window = -1;
    vn_ShownPicture picture;
    int x, y; // lower left corner of the picture on the screen
} traced;

bool vn_isTracedPictureOpen()
{
    return traced.window >= 0;
}

static void openWindow(int width, int height)
{
    const vn_ShownPicture picture = vn_sizeOnDisplay(width, height);
    const int x = (VN_xmaxscreen - picture.width) / 2, y = (VN_ymaxscreen - picture.height) / 2;
    traced = {VN_rgbwindow(), picture, x, y};
    gl::RGBcolor(100, 100, 100);
    gl::sboxi(x - 1, y - 1, x + picture.width + 2, y + picture.height + 2);
    gl::gflush();
}

// Reduces the brightness of some rows to a third.
static void dimPicture()
{
    const int x = traced.x, width = traced.picture.width, height = traced.picture.height;
    std::vector<uint32_t> row(size_t(std::max(width, 0)));
    for (int line = traced.y; line < traced.y + height; line += height / 200 + 1) {
        if (gl::lrectread(x, line, x + width - 1, line, row.data()) != width)
            return;
        for (uint32_t &pixel : row)
            pixel = (pixel & 0xff) / 3 | ((pixel >> 8 & 0xff) / 3) << 8 | ((pixel >> 16 & 0xff) / 3) << 16 |
                    ((pixel >> 24) / 3) << 24;
        gl::lrectwrite(x, line, x + width - 1, line, row.data());
    }
}

void vn_openTracedPicture(int width, int height, const char *title)
{
    if (vn_isTracedPictureOpen())
        dimPicture(); // the next one is drawn over it
    else
        openWindow(width, height);
    if (title)
        vn_writeAbovePicture(title, traced.y + traced.picture.height);
}

void vn_showTracedPart(const vn_PicturePart &part, const uint32_t *pixels)
{
    vn_drawPicturePart(traced.picture, traced.x, traced.y, part, pixels);
    gl::gflush();
}

// Tells that the picture is done, and waits for the middle mouse button or Escape.
static void waitForUser()
{
    static const char text[] = "Done. Press middle mouse button.";
    gl::winset(traced.window);
    const bool isDouble = gl::getdisplaymode() > 1;
    if (isDouble) {
        gl::pushviewport();
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    }
    gl::frontbuffer(1);
    const auto draw = [](short red, short green, short blue) {
        gl::RGBcolor(red, green, blue);
        gl::cmov2i(VN_xmaxscreen / 2 - gl::strwidth(text) / 2, VN_screenRes == VN_SCREEN_SMALL ? 60 : 80);
        gl::charstr(text);
        gl::gflush();
    };
    draw(255, 0, 0);
    while (gl::inputPossible() && !vn_takeStopPress({gl::MIDDLEMOUSE}))
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    draw(0, 0, 1);
    gl::frontbuffer(0);
    if (isDouble)
        gl::popviewport();
}

void vn_closeTracedPicture(bool waits)
{
    if (waits)
        waitForUser();
    traced.window = -1;
    VN_menuwindow(nullptr);
    vn_tellIfReduced(traced.picture);
}
