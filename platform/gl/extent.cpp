#include "platform/gl/extent.h"

#include <algorithm>
#include <utility>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

namespace gl
{

Extent::Extent() : former(std::exchange(thread().extent, this)) {}

Extent::~Extent()
{
    thread().extent = former;
}

void Extent::add(const Box &pixels)
{
    box = box.empty() ? pixels
                      : Box{std::min(box.left, pixels.left), std::max(box.right, pixels.right),
                            std::min(box.bottom, pixels.bottom), std::max(box.top, pixels.top)};
}

void Extent::add(const Window &window, const Point &at, int margin)
{
    Spot spot;
    if (!place(window, at, spot)) {
        isKnown = false;
        return;
    }
    const int x = spot.column(), y = spot.row(), reach = margin + window.lineWidth + 1;
    add({x - reach, x + reach, y - reach, y + reach});
}

unsigned changes()
{
    noted(__func__);
    const Held window;
    if (!window)
        return 0;
    drawWaiting(*window);
    return window->changes;
}

} // namespace gl
