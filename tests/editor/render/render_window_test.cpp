/*
 * Checks what the render window draws and how it answers the mouse and the keyboard. Input is
 * scripted before the call under test, since such a call returns only after it has read its
 * answer: gl::play lists steps to come, and gl::qenter puts events into the queue at once. The
 * result is then read back as pixels or as recorded GL calls. Whole renders start with
 * VN_sequenceRender, which takes its settings from the global VN_defaultControl, so tests change
 * that in place. Expected positions are worked out for a screen of 1280 x 1024 pixels.
 */
#include "core/dialog/dialog.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/model/view.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sequence.h"
#include "core/render/subregion.h"
#include "core/system/hardware.h"
#include "core/system/status.h"
#include "dialogs/sub_region.h"
#include "editor/render/frame_render.h"
#include "editor/render/render_window.h"
#include "editor/render/rgb_window.h"
#include "editor/render/subregion_fields.h"
#include "editor/render/subregion_tool.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/editor/dialog_user.h"
#include "tests/render/rendered_scene.h"

// The render window with a display, as the user sees it
class RenderWindow : public RenderedScene
{
  protected:
    void SetUp() override
    {
        RenderedScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        VN_standaloneRenderer = 0;
        // The factor is global and would outlive the test, so TearDown needs the former value.
        // TellsOnceThatFramesAreEmpty sets it to 1 again, since a factor of 0 would hide a wait.
        formerPause = VN_pauseFactor;
        VN_pauseFactor = 0;
    }
    void TearDown() override
    {
        gl::resetAll();
        VN_pauseFactor = formerPause;
        // LetsTheUserDrawTheSubRegion points this at a view on its own stack, which is gone by
        // now.
        VN_mdlPers = nullptr;
        RenderedScene::TearDown();
    }

    float formerPause = 1;
};

TEST_F(RenderWindow, PutsThePictureInTheMiddle)
{
    struct Case {
        const char *what;
        int width, height, x, y;
    };
    // The corners agree with half of what the picture leaves of the highest pixel, 1279 or 1023:
    // (1279 - 720) / 2 = 279 and (1023 - 486) / 2 = 268. A picture that is too large is reduced
    // first and keeps its proportions: 500 * 1280 / 1400 gives 457 lines, and (1023 - 457) / 2 =
    // 283.
    const Case cases[] = {{"fits", 720, 486, 279, 268},
                          {"too wide: 1280 x 457", 1400, 500, 0, 283},
                          {"too high: 512 x 1024", 2000, 4000, 383, 0}};
    for (const Case &c : cases) {
        // A copy, because opening the window writes the corner into the control that it gets.
        VN_RenControl control = VN_defaultControl;
        control.xres = int16_t(c.width);
        control.yres = int16_t(c.height);
        control.outtofil = 0;
        control.dispfb = 1;
        control.fborgx = control.fborgy = 0;
        VN_openRenderWindow(&control);
        EXPECT_EQ(1, control.dispfb) << c.what;
        EXPECT_EQ(c.x, control.fborgx) << c.what;
        EXPECT_EQ(c.y, control.fborgy) << c.what;
        // Black is the current colour now, so the colour found below must come from the arguments
        // of vn_drawPictureArea.
        gl::RGBcolor(0, 0, 0);
        vn_drawPictureArea(control, 1, 2, 3);
        // The pixel diagonally outside the lower left corner exists only if neither coordinate is
        // 0, which holds for the first case alone. Red is in the lowest byte, so 1, 2, 3 reads as
        // 0x030201.
        if (c.x && c.y) {
            EXPECT_EQ(0x030201u, gl::image(gl::winget()).at(c.x - 1, c.y - 1) & 0xffffff) << c.what;
        }
        VN_closeRenderWindow(&control);
    }
}

// The parts are reduced one by one, and each pixel on the screen must belong to exactly one of them.
TEST_F(RenderWindow, ShowsALargePictureWholeFromItsParts)
{
    VN_rgbwindow();
    const vn_ShownPicture shown = vn_sizeOnDisplay(3000, 100);
    // 100 * 1280 / 3000 is 42.67, and the fraction is dropped.
    ASSERT_EQ(std::pair(1280, 42), std::pair(shown.width, shown.height));
    // These borders don't fall on borders of screen pixels: 1499 * 1280 / 3000 is 639.57. Screen
    // column 639 shows picture column 1497 of the middle part, and column 640 shows 1500 of the
    // last one. A part may also be a single line high, as the lowest row is.
    const int lefts[] = {0, 7, 1499, 3000}, lows[] = {0, 1, 33, 100};
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) {
            const vn_PicturePart part = {lefts[column], lows[row], lefts[column + 1] - lefts[column],
                                         lows[row + 1] - lows[row]};
            std::vector<uint32_t> pixels;
            // The colour tells where a pixel comes from. Lines stay below 128, so column * 128 +
            // line is different for each pixel, and its greatest value of about 384000 fits below
            // the alpha byte.
            for (int y = 0; y < part.height; ++y)
                for (int x = 0; x < part.width; ++x)
                    pixels.push_back(0xFF000000u + uint32_t(part.left + x) * 128u + uint32_t(part.low + y));
            vn_drawPicturePart(shown, 0, 0, part, pixels.data());
        }
    std::vector<uint32_t> seen(1280 * 42);
    gl::lrectread(0, 0, 1279, 41, seen.data());
    // The first picture pixel under each screen pixel is expected, by integer division: column 3
    // shows 3 * 3000 / 1280 = 7, the first column of the second part. A gap or an overlap between
    // parts would show here as a wrong number.
    for (int y = 0; y < 42; ++y)
        for (int x = 0; x < 1280; ++x)
            ASSERT_EQ(0xFF000000u + uint32_t(x * 3000 / 1280) * 128u + uint32_t(y * 100 / 42),
                      seen[size_t(y * 1280 + x)])
                << x << ", " << y;
}

TEST_F(RenderWindow, KeepsAPictureThatIsNotSavedUntilAClick)
{
    addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    VN_RenControl &control = VN_defaultControl;
    control.dispfb = control.zinfo = 1;
    control.outtofil = 0;
    int looks = 0;
    // Buttons enter the event queue only after qdevice has asked for them.
    gl::qdevice(gl::LEFTMOUSE);
    // The condition holds until the first look, so this user clicks once and then does nothing
    // more.
    gl::simulateUser(
        gl::Person{[&] { return looks == 0; },
                   [&] {
                       ++looks;
                       return std::vector<gl::Step>{gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)};
                   }});
    VN_sequenceRender();
    EXPECT_EQ(1, looks);
    // The click ends the wait without counting as a stop, which would leave a text here as in
    // ShowsLinesAsTheyAreFinished.
    EXPECT_STREQ("", VN_renMessage);
    EXPECT_TRUE(std::filesystem::is_empty(folder)) << "nor are its depths saved";
}

// The render doesn't ask any more after its last line.
TEST_F(RenderWindow, EscapeAtTheEndOfARenderClosesThePicture)
{
    gl::qdevice(gl::LEFTMOUSE);
    gl::play({gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    // Escape is in the queue before the wait begins, ahead of the scripted click. Both steps of
    // the click must therefore be left over.
    gl::qenter(gl::ESCKEY, 1);
    gl::qenter(gl::ESCKEY, 0);
    vn_waitForClick();
    EXPECT_EQ(2u, gl::stepsLeft()) << "no click is needed";
}

TEST_F(RenderWindow, TheEditorCanBeClosedWhileAPictureWaits)
{
    gl::play({gl::post(gl::WINQUIT, 1)});
    vn_waitForClick();
    // qtest looks at the first event without removing it, so the wait must have left it in the
    // queue or put it back.
    EXPECT_EQ(gl::WINQUIT, gl::qtest()) << "its main loop reads it next";
}

// There must be no pause for each frame in which nothing is visible.
TEST_F(RenderWindow, TellsOnceThatFramesAreEmpty)
{
    VN_pauseFactor = 1;
    VN_defaultControl.rendfrm = 20;
    testing::internal::CaptureStderr();
    // Static, because the clock takes plain functions, and lambdas that capture nothing can still
    // reach it. It is set to 0 separately so that a repeated run starts afresh.
    static double waited; // seconds
    waited = 0;
    // Time stands still except for what is slept, so the sum is exactly the length of the pauses,
    // and the test doesn't have to sit through them.
    const irix::Clock former =
        irix::setClock({[] { return waited; }, [](double seconds) { waited += seconds; }});
    VN_sequenceRender();
    irix::setClock(former);
    EXPECT_EQ(0, waited);
    const std::string told = testing::internal::GetCapturedStderr(), warning = "no visible triangles\n";
    // The warning comes at the very beginning, for the first empty frame, and again at the end of
    // the summary. The frames are written all the same, up to the twentieth.
    EXPECT_EQ(told.find(warning), 0u) << told;
    EXPECT_NE(told.find("20 frames written into "), std::string::npos) << told;
    EXPECT_TRUE(told.ends_with("; " + warning)) << told;
    EXPECT_TRUE(std::filesystem::exists(path("shot.20.pic")));
}

TEST_F(RenderWindow, ShowsLinesAsTheyAreFinished)
{
    addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    VN_RenControl &control = VN_defaultControl;
    std::vector<uint32_t> pixels(4);
    control.dispfb = 1;
    gl::qdevice(gl::MIDDLEMOUSE);
    // The first press comes while the lines are being rendered, and the second one answers the
    // question that it raises.
    gl::play({gl::polls(40), gl::press(gl::MIDDLEMOUSE), gl::release(gl::MIDDLEMOUSE), gl::polls(3),
              gl::press(gl::MIDDLEMOUSE), gl::release(gl::MIDDLEMOUSE)});
    VN_sequenceRender();
    EXPECT_STREQ("Voluntary exit...", VN_renMessage)
        << "the middle button asks for a stop, and then confirms it";

    // VN_fbWrite is called without a render here, so the window, the corner of the picture and the
    // colours of the line are set by hand.
    gl::resetAll();
    VN_rgbwindow();
    VN_ren = control;
    VN_ren.fborgx = 100;
    VN_ren.fborgy = 200;
    uint8_t row[64];
    std::fill_n(row, 64, uint8_t(200));
    // One array serves as red, green and blue, which makes every pixel grey: 200 reads as C8C8C8
    // and 7 as 070707.
    VN_database.outR = VN_database.outG = VN_database.outB = row;
    row[3] = 7;
    VN_fbWrite(5);
    gl::lrectread(102, 205, 105, 205, pixels.data());
    EXPECT_EQ(std::vector<uint32_t>({0xFFC8C8C8, 0xFF070707, 0xFFC8C8C8, 0xFFC8C8C8}), pixels);
}

TEST_F(RenderWindow, AQuestionLeavesThePictureAsItIs)
{
    VN_rgbwindow();
    gl::RGBcolor(250, 240, 200);
    gl::clear();
    const auto picture = gl::image(0).pixels;
    VN_ren = VN_defaultControl;
    gl::qdevice(gl::LEFTMOUSE);
    gl::play({gl::polls(1), gl::press(gl::LEFTMOUSE)});
    // The left button declines, and 0 lets the render go on.
    EXPECT_EQ(0, VN_voluntaryExit(VN_EXIT_BY_EXCEPTION));
    // Not EXPECT_EQ, which would print all the pixels of both pictures on a failure.
    EXPECT_TRUE(picture == gl::image(0).pixels);
}

TEST_F(RenderWindow, TakesSubRegionsFromDialogs)
{
    VN_RenControl &control = VN_defaultControl;
    modulePages();
    using enum dialogs::sub_region::Item;
    const vn_SubregionItems items = {{LEFT, BOTTOM, RIGHT, TOP},
                                     {LEFT_PERCENT, BOTTOM_PERCENT, RIGHT_PERCENT, TOP_PERCENT}};
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    const auto fill = [dialog](const std::map<int, const char *> &texts) {
        for (const auto &[item, text] : texts)
            VN_setTexed(dialog, item, text);
    };
    // Items are numbered from 1, but the array begins at 0.
    const auto shown = [dialog](int item) { return DialogUser::textOf(dialog->items[item - 1]); };
    fill({{LEFT, "-5"}, {RIGHT, "800"}, {BOTTOM, "100"}, {TOP, "243"}});
    vn_subregionPixFieldsUpdate(dialog, items, 720, 486);
    EXPECT_EQ("0", shown(LEFT));
    EXPECT_EQ("720", shown(RIGHT));
    EXPECT_EQ("50.000000", shown(TOP_PERCENT));
    EXPECT_FLOAT_EQ(0, control.rgtsfo);
    EXPECT_FLOAT_EQ(0.5f, control.topsfo);

    fill({{LEFT_PERCENT, "60"}, {RIGHT_PERCENT, "40"}, {BOTTOM_PERCENT, "0"}, {TOP_PERCENT, "120"}});
    vn_subregionPctFieldsUpdate(dialog, items, 720, 486, /*checkOrder=*/1);
    EXPECT_FLOAT_EQ(0.4f, control.lftsfo);
    EXPECT_FLOAT_EQ(0.4f, control.rgtsfo);
    EXPECT_FLOAT_EQ(0, control.topsfo);
    EXPECT_EQ("288", shown(LEFT));
    EXPECT_EQ("486", shown(TOP));

    VN_RenControl copy = control;
    // The margins add up to 1.2 of the width, so the difference would be negative.
    copy.lftsfo = copy.rgtsfo = 0.6f;
    copy.xres = 100;
    VN_updateSubregionValues(&copy);
    EXPECT_EQ(1, copy.sfoxres) << "nothing is left: one pixel";
}

TEST_F(RenderWindow, LetsTheUserDrawTheSubRegion)
{
    __VN_Grafport view = {};
    view.visible = 1;
    // The view is drawn in the main window. One with a window of its own follows at the end of the
    // test.
    view.glWindow = -1;
    view.camera = &camera;
    view.viewport = {100, 500, 100, 500};
    camera.viewType = VN_VIEW_PERSPECTIVE;
    VN_mdlPers = &view;
    VN_RenControl &control = VN_defaultControl;

    struct Case {
        const char *what;
        gl::Step from, to;
        int accepting, result;
        float left, right, low, high;
        int width = 400;
    };
    // The view covers 100 to 500 both ways, so margins of 0.25 put the edges at 200 and 400. A
    // press at 209 still takes the left edge, and 50 pixels of 400 add 0.125. The picture is
    // centred on the view: one 800 wide runs from -100 to 700, its left edge is at 100, and 100
    // pixels are again 0.125 of it. One 200 wide has that edge at 250, and 20 pixels are 0.1.
    const Case cases[] = {
        {"the left edge", gl::pointer(209, 300), gl::pointer(259, 300), gl::MIDDLEMOUSE, 1, 0.375f, 0.25f,
         0.25f, 0.25f},
        {"a corner", gl::pointer(395, 403), gl::pointer(445, 353), gl::MIDDLEMOUSE, 1, 0.25f, 0.125f, 0.25f,
         0.375f},
        {"all of it", gl::pointer(300, 300), gl::pointer(320, 290), gl::MIDDLEMOUSE, 1, 0.3f, 0.2f, 0.225f,
         0.275f},
        {"given up", gl::pointer(300, 300), gl::pointer(320, 290), gl::RIGHTMOUSE, 0, 0.25f, 0.25f, 0.25f,
         0.25f},
        {"in a picture twice as wide as the view", gl::pointer(105, 300), gl::pointer(205, 300),
         gl::MIDDLEMOUSE, 1, 0.375f, 0.25f, 0.25f, 0.25f, 800},
        {"not beyond the view", gl::pointer(300, 300), gl::pointer(320, 300), gl::MIDDLEMOUSE, 1, 0.25f,
         0.25f, 0.25f, 0.25f, 800},
        {"in one half as wide", gl::pointer(255, 300), gl::pointer(235, 300), gl::MIDDLEMOUSE, 1, 0.15f,
         0.25f, 0.25f, 0.25f, 200},
    };
    for (const Case &c : cases) {
        // Each case starts from the same margins, because an accepted one leaves its own in the
        // global control.
        control.lftsfo = control.rgtsfo = control.topsfo = control.botsfo = 0.25f;
        gl::resetAll();
        for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
            gl::qdevice(button);
        gl::play({gl::polls(1), c.from, gl::polls(3), gl::press(gl::LEFTMOUSE), c.to,
                  gl::release(gl::LEFTMOUSE), gl::polls(1), gl::press(c.accepting),
                  gl::release(c.accepting)});
        int result = 0;
        std::string labels;
        // Only the places and texts of the labels are kept, and compared with the accepted output.
        // The margins are checked as numbers below.
        for (const std::string &call : gl::record([&] { result = VN_doSubregion(c.width, 400); }))
            if (call.starts_with("cmov2i") || call.starts_with("charstr"))
                labels += " " + call;
        addToAccepted(std::string(c.what) + ":" + labels + "\n");
        EXPECT_EQ(c.result, result) << c.what;
        EXPECT_FLOAT_EQ(c.left, control.lftsfo) << c.what;
        EXPECT_FLOAT_EQ(c.right, control.rgtsfo) << c.what;
        EXPECT_FLOAT_EQ(c.low, control.botsfo) << c.what;
        EXPECT_FLOAT_EQ(c.high, control.topsfo) << c.what;
    }

    // A shaded view has a window of its own, and must be drawn as before afterwards.
    gl::resetAll();
    const int main = gl::winopen("main");
    view.glWindow = gl::winopen("shaded");
    // The matrix mode belongs to the current window, and that is the shaded one, since winopen has
    // just made it current.
    gl::mmode(gl::MVIEWING);
    gl::winset(main);
    gl::qdevice(gl::RIGHTMOUSE);
    gl::play({gl::press(gl::RIGHTMOUSE), gl::release(gl::RIGHTMOUSE)});
    EXPECT_EQ(0, VN_doSubregion(400, 400));
    EXPECT_EQ(main, gl::winget());
    gl::winset(view.glWindow);
    EXPECT_EQ(gl::MVIEWING, gl::getmmode());
}

TEST_F(RenderWindow, PreviewsAFrameInADialog)
{
    __VN_Model *sheet = addSquare("sheet", paint("red", 1, 0, 0), 100, 0);
    VN_RenControl &control = VN_defaultControl;
    control.prv = {1, 1, 1, 1, 1, 1, 0, /*xres=*/720, /*yres=*/30};
    control.rndsbfrm = 1;
    control.dispfb = 0; // for renders into files alone
    gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    gl::winopen("");
    // RGB mode takes effect with gconfig.
    gl::RGBmode();
    gl::gconfig();

    __VN_Dialog dialog = {};
    vn_statusNoteInput(); // by a click
    vn_frameRender(/*allVisible=*/0, &dialog);
    EXPECT_STREQ("A model must be selected.", VN_currentMsg);

    // The first call has stopped at the missing selection. With a selected model the same call
    // renders.
    vn_elementOf(sheet)->grafNode->selected = VN_SELECTED_NODE;
    vn_frameRender(/*allVisible=*/0, &dialog);
    uint32_t pixels[2];
    // The width of 720 is reduced to 500, so the last column is left + 499 = 888. It must be red,
    // and the next one must not be.
    const int left = (1280 - 500) / 2 - 1, low = (1024 - 30) / 2 - 1;
    gl::lrectread(left + 499, low + 10, left + 500, low + 10, pixels);
    EXPECT_EQ(0xFF0000FFu, pixels[0]) << "at most 500 pixels wide";
    EXPECT_NE(0xFF0000FFu, pixels[1]);
    // The preview has settings of its own in prv, and the control for full renders must come back
    // unchanged.
    EXPECT_EQ(1, control.rndsbfrm);
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic")));
}
