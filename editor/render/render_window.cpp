// Shows rendered pictures in the middle of the screen

#include "editor/render/render_window.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "draw/boxes.h"
#include "editor/render/rgb_window.h"
#include "platform/gl/detail.h"
#include "platform/gl/gl.h"

// Opens a window for a rendered picture, copies finished parts into it, reduced if the screen is
// too small, and closes it again. A renderer calls vn_openPicture, then vn_showPicture for its
// parts, then vn_closePicture; traced pictures take a separate path at each of these steps. The
// size on display is worked out anew from the render settings each time, so these mustn't change
// while the window is open. `isOpen` lets several pictures share a window and makes a second
// closing harmless.
static bool isOpen;

void vn_tellIfReduced(const vn_ShownPicture &picture)
{
    if (picture.isReduced())
        VN_statusDisplayMessage("Image too large for screen. It was shown smaller.", VN_SEVERITY_WARNING);
}

void VN_openRenderWindow(VN_RenControl *control)
{
    const vn_ShownPicture shown = vn_sizeOnDisplay(*control);
    control->fborgx = int16_t((VN_xmaxscreen - shown.width) / 2);
    control->fborgy = int16_t((VN_ymaxscreen - shown.height) / 2);

    VN_rgbwindow();
    const int border = control->rndsbfrm || control->prvsbfrm ? 2 : 1;
    gl::RGBcolor(100, 100, 100);
    VN_sboxfi(control->fborgx - 1, control->fborgy - 1, control->fborgx + shown.width + border,
              control->fborgy + shown.height + border);
    isOpen = true;
}

void VN_closeRenderWindow(const VN_RenControl *control)
{
    // Tests and clears the flag in one step, so the menu window and the notice come once for each
    // opening.
    if (!std::exchange(isOpen, false))
        return;
    VN_menuwindow(nullptr);
    vn_tellIfReduced(vn_sizeOnDisplay(*control));
}

// ---- The picture in the window

vn_ShownPicture vn_sizeOnDisplay(int width, int height)
{
    const int detail = gl::detail();
    const int64_t maxWidth = (VN_xmaxscreen + 1) * detail, maxHeight = (VN_ymaxscreen + 1) * detail;
    int64_t fineWidth = width, fineHeight = height;
    if (width > maxWidth || height > maxHeight) {
        // Compares the proportions without dividing. With detail 1 and a screen of 1280 x 1024, a
        // picture of 2560 x 1024 is wide, as 2560 * 1024 >= 1024 * 1280; it becomes 1280 x 512.
        const bool isWide = width * maxHeight >= height * maxWidth;
        fineWidth = isWide ? maxWidth : std::max<int64_t>(width * maxHeight / height, 1);
        // The lower limit of 1 keeps a very thin picture from vanishing and later divisions from
        // having a zero divisor.
        fineHeight = isWide ? std::max<int64_t>(height * maxWidth / width, 1) : maxHeight;
    }
    // Rounds up to whole display pixels: with detail 2, 1281 fine pixels take 641.
    return {int(fineWidth + detail - 1) / detail,
            int(fineHeight + detail - 1) / detail,
            int(fineWidth),
            int(fineHeight),
            width,
            height};
}

vn_ShownPicture vn_sizeOnDisplay(const VN_RenControl &control)
{
    const bool isPart = control.rndsbfrm || control.prvsbfrm;
    return isPart ? vn_sizeOnDisplay(control.sfoxres, control.sfoyres)
                  : vn_sizeOnDisplay(control.xres, control.yres);
}

void vn_drawPicturePart(const vn_ShownPicture &picture, int x, int y, const vn_PicturePart &part,
                        const uint32_t *pixels)
{
    // Each display pixel shows the picture pixel at its lower left corner.
    const auto firstAt = [](int pixel, int full, int shown) {
        // Rounds up where shownBy rounds down, so only pixels inside the part are looked up.
        // Reduced from 4 to 2, display pixels 0 and 1 show picture pixels 0 and 2; a part with
        // only pixel 1 gets left = right = 1 and draws nothing. Neighbouring parts meet without
        // gap or overlap, since one's right is the next one's left.
        return int((int64_t(pixel) * shown + full - 1) / full);
    };
    const auto shownBy = [](int pixel, int full, int shown) { return int(int64_t(pixel) * full / shown); };
    const int left = firstAt(part.left, picture.fullWidth, picture.fineWidth),
              right = firstAt(part.left + part.width, picture.fullWidth, picture.fineWidth),
              low = firstAt(part.low, picture.fullHeight, picture.fineHeight),
              high = firstAt(part.low + part.height, picture.fullHeight, picture.fineHeight);
    if (right <= left)
        return;

    const int detail = gl::detail(), fineX = x * detail, fineY = y * detail;
    std::vector<uint32_t> row(size_t(right - left));
    for (int line = low; line < high; ++line) {
        // `pixels` holds just this part, lowest row first, hence the subtraction of part.low.
        const uint32_t *from =
            pixels +
            size_t(shownBy(line, picture.fullHeight, picture.fineHeight) - part.low) * size_t(part.width);
        for (int i = left; i < right; ++i)
            row[size_t(i - left)] = from[shownBy(i, picture.fullWidth, picture.fineWidth) - part.left];
        gl::finewrite(fineX + left, fineY + line, fineX + right - 1, fineY + line, row.data());
    }
}

void vn_showPicture(const VN_Irect &area, const uint32_t *pixels)
{
    // The corners of `area` are included: 10 to 19 is 10 pixels wide.
    const vn_PicturePart part = {area.xmin, area.ymin, area.xmax - area.xmin + 1, area.ymax - area.ymin + 1};
    if (vn_isTracedPictureOpen())
        return vn_showTracedPart(part, pixels);

    // fborgx and fborgy count from the screen's corner, but drawing counts from the window's.
    int originX = 0, originY = 0;
    gl::getorigin(&originX, &originY);
    const int x = VN_ren.fborgx - originX, y = VN_ren.fborgy - originY;
    const vn_ShownPicture shown = vn_sizeOnDisplay(VN_ren);
    vn_drawPicturePart(shown, x, y, part, pixels);

    // Marks the progress with black lines below the rendered rows.
    const int shownRow = int(int64_t(part.low) * shown.height / shown.fullHeight);
    // Keeps both lines inside the picture: for row 250 they cover 248 and 249.
    if (shownRow > 2) {
        gl::cpack(0);
        gl::rectf(float(x), float(y + shownRow - 2), float(x + shown.width - 1), float(y + shownRow - 1));
    }
    if (part.low == 0)
        gl::gflush(); // the picture is done, and the next query for input may be long from now
}

void vn_writeAbovePicture(const char *text, int top)
{
    gl::font(VN_irisf);
    int width = 0, height = 0;
    gl::getsize(&width, &height);
    // The font has to be set before this, as the centring depends on the text's width in it.
    const int length = gl::strwidth(text), x = (width - length) / 2, base = top + 30;
    gl::RGBcolor(100, 100, 100);
    gl::rectf(float(x - 2), float(base - 5), float(x + length + 3), float(base + 15));
    gl::RGBcolor(0, 0, 0);
    gl::cmov2i(x, base);
    gl::charstr(text);
}

// ---- For the renderers

void vn_openPicture(int width, int height, const char *title)
{
    if (VN_ren.output == VN_RENDER_TRACER)
        return vn_openTracedPicture(width, height, title);
    if (!isOpen)
        VN_openRenderWindow(&VN_ren);
    if (title)
        vn_writeAbovePicture(title, VN_ren.fborgy + vn_sizeOnDisplay(VN_ren).height);
}

void vn_closePicture(bool waits)
{
    if (vn_isTracedPictureOpen())
        return vn_closeTracedPicture(waits);
    if (waits)
        vn_waitForClick();
    VN_closeRenderWindow(&VN_ren);
}
