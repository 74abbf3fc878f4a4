// The mouse as an input device: its position on the screen, in pixels from the lower left corner

#include <xcb/xcb.h>

#include <stdlib.h>

#include "core/channel/driver_program.h"

int main()
{
    enum { NO_SCREEN }; // error number in the device's description
    xcb_connection_t *display = xcb_connect(nullptr, nullptr);
    const bool isThere = !xcb_connection_has_error(display);
    const xcb_screen_t *screen = isThere ? xcb_setup_roots_iterator(xcb_get_setup(display)).data : nullptr;

    ChannelDriver driver;
    while (driver.next()) {
        xcb_query_pointer_reply_t *pointer =
            screen ? xcb_query_pointer_reply(display, xcb_query_pointer(display, screen->root), nullptr)
                   : nullptr;
        if (!pointer) {
            driver.tellError(NO_SCREEN, /*fatal=*/true);
            continue;
        }
        driver.put(0, pointer->root_x);
        driver.put(1, float(screen->height_in_pixels - 1 - pointer->root_y));
        free(pointer);
    }
    xcb_disconnect(display);
}
