/*
 * Checks the message field and the mouse help by recording graphics calls or reading pixels back,
 * and checks how the hardware is described. Prompts, warnings, status texts and notes about work
 * in progress compete for one field; input and the end of work decide what comes to the top again.
 * The fixture opens a new window with known colour indices for each test, but pending messages are
 * global and have to be ended by calls.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "draw/interface_colours.h"
#include "editor/system/hardware.h"
#include "editor/ui/message_field.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"
#include "platform/gl/gl_test.h"

namespace
{

// The main window on the whole screen in colour index mode, as opened by the interactive program
struct StatusArea : testing::Test {
    void SetUp() override
    {
        gl::resetAll();
        VN_checkHardware();
        gl::noborder();
        gl::prefposition(0, 1279, 0, 1023);
        VN_sysid = gl::winopen("main");
        VN_statusBack = 4;
        VN_statusText = 7;
        VN_statusWarning2 = 1;
        VN_systemWM = 0x3f;
        vn_statusDisplayInitPos();
    }
    void TearDown() override
    {
        VN_sysid = 0;
        gl::resetAll();
    }

    // Finds a string that ends in `text`, since the closing quote is added here. Callers that put
    // a quote in front as well demand the whole string.
    static bool drew(const std::vector<std::string> &calls, const std::string &text)
    {
        return std::any_of(calls.begin(), calls.end(), [&](const std::string &call) {
            return call.find("charstr") == 0 && call.find(text + "\"") != std::string::npos;
        });
    }
};

TEST_F(StatusArea, OfALongTextTheEndIsShown)
{
    // The path has 72 characters, of which the first 21 give way to three dots.
    const std::string fits(55, 'f'), path = "/" + std::string(20, 'x') + std::string(51, 'p');
    EXPECT_TRUE(drew(gl::record([&] { VN_displayStatus(fits.c_str()); }), "\"" + fits));
    EXPECT_TRUE(
        drew(gl::record([&] { VN_displayStatusError(path.c_str()); }), "\"..." + std::string(51, 'p')));
}

TEST_F(StatusArea, SeveralLinesAreShownAsOne)
{
    EXPECT_TRUE(drew(gl::record([] { VN_displayStatusError("The driver\nlever\nis missing"); }),
                     "\"The driver lever is missing"));
}

// Each step reports a message and checks what the field shows afterwards.
TEST_F(StatusArea, AMessageStaysUntilTheNextInput)
{
    enum Act { TELL, WORK, PRESS, WAIT };
    // The warning outlasts prompts and status texts, and work covers it only until it is done. The
    // prompt "Select" is kept meanwhile and appears once input ends the warning. An empty status
    // text can't remove a warning, but it erases another status text.
    const struct {
        Act act;
        const char *text;
        int kind;
        const char *shown;
    } steps[] = {
        {TELL, "Draw", VN_SEVERITY_MODE, "Draw"},
        {TELL, "A curve must be selected.", VN_SEVERITY_WARNING, "A curve must be selected."},
        {TELL, "Select", VN_SEVERITY_MODE, "A curve must be selected."}, // the module's prompt
        {TELL, "", VN_SEVERITY_STATUS, "A curve must be selected."},
        {TELL, "Drag Point", VN_SEVERITY_STATUS, "A curve must be selected."}, // the help of a held key
        {WORK, "Extruding, please wait...", 0, "Extruding, please wait..."},
        {WAIT, "", 0, "A curve must be selected."},
        {PRESS, "", 0, "Select"},
        {TELL, "3 keys cut.", VN_SEVERITY_STATUS, "3 keys cut."},
        {TELL, "Select", VN_SEVERITY_MODE, "3 keys cut."},
        {TELL, "", VN_SEVERITY_STATUS, ""}, // erased
        {WORK, "Reading, please wait...", 0, "Reading, please wait..."},
        {WAIT, "", 0, ""},
    };
    // Ends work and messages that earlier tests may have left, as the first step expects a free
    // field.
    vn_statusWorkDone();
    vn_statusNoteInput();
    for (const auto &step : steps) {
        if (step.act == TELL)
            VN_statusDisplayMessage(step.text, step.kind);
        if (step.act == WORK)
            vn_statusWork(step.text);
        if (step.act == PRESS)
            vn_statusNoteInput();
        if (step.act == WAIT)
            vn_statusWorkDone();
        EXPECT_TRUE(drew(gl::record([] { vn_statusRedraw(); }), std::string("\"") + step.shown))
            << step.text << " must show " << step.shown;
    }
}

TEST_F(StatusArea, AMessageDuringAnotherDrawingHitsItsFieldAndNothingElse)
{
    // The main window is left with a small viewport, another projection and a chosen font, while a
    // different window is current. The message has to appear in its place in spite of this, and
    // the current window, its colour and the font must be the same afterwards.
    const int other = gl::winopen("view");
    gl::winset(VN_sysid);
    gl::viewport(600, 700, 600, 700);
    gl::ortho2(/*left=*/0, /*right=*/1, /*bottom=*/0, /*top=*/1);
    gl::font(VN_appf);
    gl::winset(other);
    gl::color(3);

    VN_displayStatusError("red");
    EXPECT_EQ(other, gl::winget());
    EXPECT_EQ(3, gl::getcolor());

    gl::winset(VN_sysid);
    EXPECT_EQ(VN_appf, gl::getfont());
    const gl::Image image = gl::image(VN_sysid);
    // Red is in the lowest byte of a pixel, blue in the third.
    const uint32_t blue = 0xffff0000, red = 0xff0000ff, black = 0xff000000;
    EXPECT_EQ(blue, image.at(927, 20)); // both corners of the field
    EXPECT_EQ(blue, image.at(286, 3));
    EXPECT_EQ(black, image.at(928, 20));
    // This point is inside the small viewport set above, where the field could land if it were
    // drawn through that.
    EXPECT_EQ(black, image.at(650, 650));
    EXPECT_GT(std::count(image.pixels.begin(), image.pixels.end(), red), 50);
}

TEST_F(StatusArea, TheHelpOfTheMouseIsRemembered)
{
    const auto calls = gl::record([] { vn_statusDisplayMouseMenuDefault(); });
    EXPECT_TRUE(drew(calls, "\"select menu item"));
    EXPECT_STREQ("Exit popup menu", VN_currentRightmouse);
    // Hiding draws over the texts but doesn't forget them, so showing can repeat them without
    // arguments.
    EXPECT_FALSE(gl::record(vn_statusHideMouseHelp).empty()) << "long work doesn't listen";
    EXPECT_TRUE(drew(gl::record(vn_statusShowMouseHelp), "\"select menu item"));

    // With this flag set, the call neither draws nor replaces the remembered texts.
    VN_standaloneRenderer = 1;
    EXPECT_TRUE(gl::record([] { VN_displayMouse("a", "b", "c"); }).empty());
    EXPECT_STREQ("Exit popup menu", VN_currentRightmouse);
    VN_standaloneRenderer = 0;
}

TEST(Hardware, IsDescribedAsTheGraphicsLayerProvidesIt)
{
    EXPECT_EQ(1, VN_checkHardware());
    EXPECT_TRUE(VN_screenRes == 0 && VN_xmaxscreen == 1279 && VN_ymaxscreen == 1023);
    EXPECT_TRUE(VN_bitPlanes == 12 && VN_zbufferMax == 0x7fffff && VN_twoSide == 1);
    EXPECT_GT(VN_operSys, 1.0f);
    EXPECT_GT(VN_getphysmem(), 16 << 20);
}

} // namespace
