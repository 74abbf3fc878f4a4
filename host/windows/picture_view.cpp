/*
 * Keeps the picture as it was given and a copy of it in the window's size. A new picture, dimming
 * and a resize make the copy anew with fit() and put it on the screen with draw(); an expose event
 * needs draw() alone. Both do nothing until the widget is realized, as they need its window.
 */
#include "host/windows/picture_view.h"

#include <Xm/DrawingA.h>
#include <stdlib.h>

#include <algorithm>

#include "platform/viewkit/widgets.h"

PictureView::PictureView(Widget parent)
    : area(XtVaCreateManagedWidget("picture", xmDrawingAreaWidgetClass, parent, XmNwidth, 720, XmNheight, 540,
                                   nullptr))
{
    vk::on(area, XmNexposeCallback, [this] { draw(); });
    vk::on(area, XmNresizeCallback, [this] {
        fit();
        draw();
    });
}

PictureView::~PictureView()
{
    if (fitted)
        XDestroyImage(fitted);
    if (context)
        XFreeGC(XtDisplay(area), context);
}

void PictureView::show(int newWidth, int newHeight, std::vector<uint32_t> newPixels)
{
    width = newWidth;
    height = newHeight;
    pixels = std::move(newPixels);
    isDimmed = false;
    fit();
    draw();
}

void PictureView::dim()
{
    isDimmed = true;
    fit();
    draw();
}

// Converts a pixel to the colour format of the display.
static unsigned long packed(const Visual &visual, uint32_t pixel)
{
    // Scales the value from 0 to 255 to the range of the mask's bits.
    const auto channel = [](unsigned long mask, uint32_t value) {
        // mask & -mask is the mask's lowest bit. For 0xf800, it is 0x800, and the mask has 32
        // levels: 255 * 0x800 * 32 >> 8 is 0xff00, of which the mask leaves 0xf800, the brightest
        // value.
        return mask ? (value * (mask & -mask) * ((mask / (mask & -mask)) + 1) >> 8) & mask : 0;
    };
    return channel(visual.red_mask, pixel & 255) | channel(visual.green_mask, pixel >> 8 & 255) |
           channel(visual.blue_mask, pixel >> 16 & 255);
}

// Each pixel of the window is the average of the picture pixels that it covers, at least one.
void PictureView::fit()
{
    Dimension areaWidth = 0, areaHeight = 0;
    XtVaGetValues(area, XmNwidth, &areaWidth, XmNheight, &areaHeight, nullptr);
    // Comes before the former image is destroyed, which stays in use if nothing can be computed.
    if (!XtIsRealized(area) || width < 1 || height < 1 || areaWidth < 1 || areaHeight < 1)
        return;

    // The smaller ratio lets both sides fit: 1920 x 1080 in an area of 720 x 540 gives 0.375, thus
    // 720 x 405.
    const double scale = std::min(double(areaWidth) / width, double(areaHeight) / height);
    const int wide = std::max(static_cast<int>(width * scale), 1),
              high = std::max(static_cast<int>(height * scale), 1);
    Display *display = XtDisplay(area);
    XWindowAttributes window;
    XGetWindowAttributes(display, XtWindow(area), &window);
    if (fitted)
        XDestroyImage(fitted);
    fitted = XCreateImage(display, window.visual, window.depth, ZPixmap, 0, nullptr, wide, high, 32, 0);
    fitted->data = static_cast<char *>(calloc(high, fitted->bytes_per_line)); // freed with the image

    for (int y = 0; y < high; y++) {
        // Rows of the picture count from the bottom, those of the image from the top: with 4 rows
        // shown in 2, y = 0 covers rows 2 and 3. 64 bits keep the product from overflowing.
        const int bottom = int64_t(high - 1 - y) * height / high;
        const int top = std::max<int>(int64_t(high - y) * height / high, bottom + 1);
        for (int x = 0; x < wide; x++) {
            const int left = int64_t(x) * width / wide,
                      right = std::max<int>(int64_t(x + 1) * width / wide, left + 1);
            uint32_t red = 0, green = 0, blue = 0;
            // A dimmed picture has a third of its brightness.
            const uint32_t count = (right - left) * (top - bottom), divisor = isDimmed ? 3 * count : count;
            for (int row = bottom; row < top; row++)
                for (int column = left; column < right; column++) {
                    const uint32_t pixel = pixels[size_t(row) * width + column];
                    red += pixel & 255;
                    green += pixel >> 8 & 255;
                    blue += pixel >> 16 & 255;
                }
            const uint32_t mean = red / divisor | green / divisor << 8 | blue / divisor << 16;
            XPutPixel(fitted, x, y, packed(*window.visual, mean));
        }
    }
}

void PictureView::draw()
{
    if (!XtIsRealized(area))
        return;
    Display *display = XtDisplay(area);
    if (!context)
        context = XCreateGC(display, XtWindow(area), 0, nullptr);
    if (!fitted)
        return;

    Dimension areaWidth, areaHeight;
    XtVaGetValues(area, XmNwidth, &areaWidth, XmNheight, &areaHeight, nullptr);
    const int left = (areaWidth - fitted->width) / 2, top = (areaHeight - fitted->height) / 2;
    const int right = left + fitted->width, bottom = top + fitted->height;
    // Just the margins are cleared, as the picture covers the rest. XClearArea() takes a size of 0
    // as "up to the window's edge", so an empty margin at the top or left is given one pixel,
    // which the picture then covers.
    XClearArea(display, XtWindow(area), 0, 0, areaWidth, std::max(top, 1), False);
    XClearArea(display, XtWindow(area), 0, bottom, areaWidth, 0, False);
    XClearArea(display, XtWindow(area), 0, 0, std::max(left, 1), areaHeight, False);
    XClearArea(display, XtWindow(area), right, 0, 0, areaHeight, False);
    XPutImage(display, XtWindow(area), context, fitted, 0, 0, left, top, fitted->width, fitted->height);
}
