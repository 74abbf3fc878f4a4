/*
 * Runs the mouse dialog twice with a scripted user, first cancelled and then confirmed, and checks
 * that only the second run changes the pointer's settings and its speed.
 */
#include "editor/system/mouse_settings.h"
#include "editor/system/settings_dialogs.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "dialogs/mouse_preferences.h"
#include "editor/ui/status.h"
#include "tests/editor/dialog_user.h"

namespace
{

TEST(MouseDialog, SetsHowThePointerBehavesUnlessItIsCancelled)
{
    using enum dialogs::mouse_preferences::Item;
    PresentUser user;
    float threshold, factor;
    VN_mouseWarpSet(5, 2);
    vn_mouseInit();
    EXPECT_EQ(5, VN_oldmouse1) << "the user's own, for the end";
    EXPECT_EQ(2, VN_oldmouse2);

    // Each outer entry is one run of the dialog. The first run switches the bell too, so the next
    // one reveals whether cancelling undid that.
    user.dialogs = {{{TO_DIALOG_CENTRE}, {LARGE_ARROW}, {BELL}, {CANCEL}},
                    {DialogUser::typedThen(THRESHOLD, "4", TO_DIALOG_CENTRE),
                     DialogUser::typedThen(MULTIPLIER, "3", LARGE_ARROW),
                     {OK}}};
    vn_dialogMouseWarp();
    EXPECT_EQ(0, vn_mouse.dialogJump);
    EXPECT_EQ(0, vn_mouse.largeArrow);
    const auto calls = gl::record(vn_dialogMouseWarp);
    EXPECT_TRUE(std::ranges::any_of(calls, [](auto &call) { return call.starts_with("setcursor(12,"); }));
    EXPECT_EQ("1", user.seen.back()[BELL]) << "as it was before the first";
    EXPECT_EQ(2, vn_mouse.dialogJump);
    EXPECT_EQ(1, vn_mouse.largeArrow);
    VN_mouseWarpGet(&threshold, &factor);
    EXPECT_EQ(4, threshold);
    EXPECT_EQ(3, factor);
    // These settings are global and would otherwise affect the dialogs of later tests.
    vn_mouse.dialogJump = vn_mouse.largeArrow = 0;
}

} // namespace
