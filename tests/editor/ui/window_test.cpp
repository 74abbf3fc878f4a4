/*
 * Tests the table of extra windows. Opening one gives a place in the table, from which its
 * graphics id can be looked up, and events of the window system go to the callback of each open
 * window. A place stays the same while others close, and a closed one is given out again.
 */
#include "editor/ui/window.h"

#include <string>

#include "core/dialog/dialog.h"
#include "tests/editor/ui/main_window.h"

namespace
{

struct ExtraWindows : MainWindow {
    // `heard` may be null only where no event is delivered, because the callback writes through
    // it. The callback is given the graphics id, not the place returned here.
    static int open(std::string *heard)
    {
        int width = 100, height = 80;
        return VN_uiOpenWindow("extra", 10, 10, &width, &height, heard,
                               [](VN_Event *event, int window, void *heard) {
                                   EXPECT_EQ(gl::winget(), window);
                                   *static_cast<std::string *>(heard) += std::to_string(event->type) + " ";
                               });
    }
};

TEST_F(ExtraWindows, KeepTheirPlacesWhenOthersClose)
{
    int windows[3];
    for (int &window : windows)
        window = open(nullptr);
    const int last = VN_uiGetWindowID(windows[2]);
    VN_uiCloseWindow(windows[1]);
    EXPECT_EQ(VN_uiGetWindowID(windows[1]), -1);
    EXPECT_EQ(VN_uiGetWindowID(windows[2]), last);
    EXPECT_EQ(open(nullptr), windows[1]);
    EXPECT_EQ(VN_uiGetWindowID(-1), -1);
    EXPECT_EQ(VN_uiGetWindowID(1000), -1);
    for (int window : windows)
        VN_uiCloseWindow(window);
}

TEST_F(ExtraWindows, HearOfTheWindowSystemWhileADialogRuns)
{
    std::string heard[2];
    const int windows[] = {open(&heard[0]), open(&heard[1])};
    __VN_Dialog dialog = {};
    dialog.window = VN_sysid;
    VN_Event event = {};
    EXPECT_EQ(vn_uiHandleWindowEvent(&dialog, &event, gl::REDRAW, 0), 1);
    EXPECT_EQ(vn_uiHandleWindowEvent(&dialog, &event, gl::WINFREEZE, 0), 1);
    // The 0 says that the key wasn't handled here, and neither window hears of it.
    EXPECT_EQ(vn_uiHandleWindowEvent(&dialog, &event, gl::AKEY, 1), 0);
    for (const std::string &one : heard)
        EXPECT_EQ(one, "27 22 "); // VN_EVENT_REDRAW, VN_EVENT_STOWED
    EXPECT_EQ(gl::winget(), VN_sysid);
    for (int window : windows)
        VN_uiCloseWindow(window);
}

} // namespace
