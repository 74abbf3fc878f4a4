/*
 * Checks which cursor shapes are set, from recorded graphics calls, and how mouse settings are
 * rounded.
 */
#include <algorithm>

#include "core/system/status.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/status.h"
#include "tests/editor/ui/main_window.h"

namespace
{

using Cursor = MainWindow;

// Returns the first argument of each setcursor call, followed by a blank; the prefix "setcursor("
// has 10 characters.
std::string shown(const std::function<void()> &work)
{
    std::string shapes;
    for (const std::string &call : gl::record(work))
        if (call.starts_with("setcursor("))
            shapes += call.substr(10, call.find(',') - 10) + " ";
    return shapes;
}

TEST_F(Cursor, ShowsThatTheSystemIsBusyAndElseTheArrowOfTheUser)
{
    // Shapes 3 and 99 cause no call, so only busy (5) and normal (0) appear.
    EXPECT_EQ("5 0 ", shown([] {
                  VN_cursorChange(VN_CURSOR_BUSY);
                  VN_cursorChange(3); // a corner mark
                  VN_cursorChange(99);
                  VN_cursorChange(VN_CURSOR_NORMAL);
              }));
    vn_mouse.largeArrow = 1;
    EXPECT_EQ("12 ", shown([] { VN_cursorChange(VN_CURSOR_NORMAL); }));
    vn_mouse.largeArrow = 0;
}

TEST_F(Cursor, TheMouseTakesWholeNumbersAndSixteenths)
{
    float warp = 0, disp = 0;
    // 2.9 is cut to 2, and 1.53 * 16 = 24.48 to 24 sixteenths, which is 1.5.
    EXPECT_EQ(1, VN_mouseWarpSet(2.9f, 1.53f));
    EXPECT_EQ(1, VN_mouseWarpGet(&warp, &disp));
    EXPECT_EQ(2, warp);
    EXPECT_EQ(1.5f, disp);
}

} // namespace
