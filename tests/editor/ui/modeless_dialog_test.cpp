/*
 * Hands made-up clicks to vn_eventFilter while a dialog is open and after it was closed. The
 * filter keeps the press to itself and turns the release into an event that names the item,
 * counted from 1, so items[0] gives code 1.
 */
#include "core/dialog/dialog.h"
#include "dialogs/held_keys.h"
#include "editor/ui/dialog.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"

namespace
{

using ModelessDialog = MainWindow;

// The dialog stays open while the module reads events, and gets the clicks on its own items.
TEST_F(ModelessDialog, AnswersThroughTheEventsOfItsModule)
{
    modulePages();
    gl::play({gl::pointer(1, 1)});
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::held_keys::DIALOG);
    VN_dialogDraw(dialog);
    const VN_Scroll &button = dialog->items[0];

    const auto click = [&](int state) {
        VN_Event event = {};
        event.type = VN_EVENT_OTHER;
        event.value = event.device = gl::LEFTMOUSE;
        event.code = state;
        event.x = button.x1 + 5;
        event.y = button.y1 + 5;
        event.data = dialog;
        return event;
    };
    VN_Event press = click(1), release = click(0);
    EXPECT_EQ(1, vn_eventFilter(&press));
    EXPECT_EQ(0, vn_eventFilter(&release));
    EXPECT_TRUE(release.type == VN_EVENT_DIALOG_ITEM && release.code == 1);

    VN_dialogClose(dialog);
    // This click still carries the closed dialog in data, and the filter has to let it pass
    // unchanged.
    VN_Event late = click(1);
    EXPECT_EQ(0, vn_eventFilter(&late));
    EXPECT_EQ(VN_EVENT_OTHER, late.type);
}

} // namespace
