// Dialogs stay open while the frame changes or a long command runs.

#include "core/anim/fcurve_types.h"
#include "core/dialog/dialog.h"
#include "core/matter/light.h"
#include "core/system/event.h"
#include "core/system/progress.h"
#include "dialogs/create_light.h"
#include "dialogs/progress.h"
#include "draw/graphic_start.h"
#include "editor/ui/dialog.h"
#include "platform/gl/gl_test.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/module_pages.h"

// Each test runs with one window, "main", whose id is held in VN_sysid. The base scene is set up
// first and torn down last, so the dialogs and window state are cleared while it still exists.
class DialogsMeanwhile : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        modulePages();
        // In IRIS GL, noborder and prefposition shape the next window to be opened, so both must
        // come before winopen.
        gl::noborder();
        gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        VN_sysid = gl::winopen("main");
        VN_graphicInit();
        gl::play({gl::pointer(1, 1)}); // as if a user were there
    }
    void TearDown() override
    {
        vn_dialogCloseId(0);
        VN_sysid = 0;
        gl::resetAll();
        AnimatedScene::TearDown();
    }
};

TEST_F(DialogsMeanwhile, ShowWhatIsAnimated)
{
    light *lamp = VN_lightAllocate(VN_LIGHT_SPOT);
    const int index = add(VN_CHAP_LIGHTS, "lamp", lamp);
    // Green and the spot cone get curves while red gets none, so one update can show both
    // outcomes.
    animate(VN_CHAP_LIGHTS, index, VN_FCV_LIGHT_COLOUR_GREEN);
    animate(VN_CHAP_LIGHTS, index, VN_FCV_SPOT_CONE);
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::create_light::DIALOG);
    ASSERT_NE(nullptr, dialog);
    dialog->source = lamp;
    dialog->sourceKind = VN_SOURCE_LIGHT;
    VN_dialogDraw(dialog);

    // Animated values show the light's current colour. Values without a curve must keep what the user has typed.
    using enum dialogs::create_light::Item;
    // Both fields get a value that differs from the lamp's new colour. After the update green must
    // read 0.25 from the lamp, while red must still read 0.125 although the lamp has 0.5.
    VN_setTexed(dialog, RED, "0.125");
    VN_setTexed(dialog, GREEN, "0.125");
    lamp->colour = {0.5f, 0.25f, 0, 0};
    VN_setTexed(dialog, CONE, "7");
    VN_dialogUpdateFcv();
    EXPECT_FLOAT_EQ(30, VN_getTexedFloat(dialog, CONE));
    EXPECT_FLOAT_EQ(0.25f, VN_getTexedFloat(dialog, GREEN));
    EXPECT_FLOAT_EQ(0.125f, VN_getTexedFloat(dialog, RED));
    // With no source the update has nothing to read, so green stays at 0.25 even though the lamp
    // now has 1.
    dialog->source = nullptr;
    lamp->colour.green = 1;
    VN_dialogUpdateFcv();
    EXPECT_FLOAT_EQ(0.25f, VN_getTexedFloat(dialog, GREEN));
    VN_dialogClose(dialog);
    VN_lightDispose(lamp);
}

TEST_F(DialogsMeanwhile, ProgressIsABarThatGrows)
{
    // Measures the bar from the screen: walks right along its middle row until the colour differs
    // from the pixel at x1 + 2, then returns that distance as a percentage of the width. For a bar
    // from 10 to 210 whose colour changes at 60, that is 50 * 100 / 200 = 25. Integer division
    // rounds down, hence the tolerance of 2 below.
    const auto barLength = [] {
        const VN_Scroll &bar = VN_dialogGet(dialogs::progress::DIALOG)->items[0];
        const gl::Image image = gl::image(0);
        const int y = (bar.y1 + bar.y2) / 2;
        int end = bar.x1 + 3;
        while (end < bar.x2 && image.at(end, y) == image.at(bar.x1 + 2, y))
            ++end;
        return (end - bar.x1) * 100 / (bar.x2 - bar.x1);
    };
    // Kept to check that closing the dialog restores every pixel it covered.
    const auto before = gl::image(0).pixels;
    VN_dialogInProgressOpen("Load Scene");
    EXPECT_EQ(1, VN_dialogInProgressIsOpen());
    EXPECT_NE(before, gl::image(0).pixels);
    for (const int percent : {25, 60, 100}) {
        VN_dialogInProgressSet("models", float(percent));
        EXPECT_NEAR(percent, barLength(), 2);
    }
    // A value above 100 must still draw as a full bar.
    VN_dialogInProgressSet("models", 150);
    EXPECT_NEAR(100, barLength(), 2);
    VN_dialogInProgressClose();
    EXPECT_EQ(0, VN_dialogInProgressIsOpen());
    EXPECT_EQ(before, gl::image(0).pixels);
}
