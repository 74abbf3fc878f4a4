/*
 * Shows the renderer's messages and lets the user stop a render. A standalone renderer reports
 * through the status functions; otherwise texts are drawn over the picture, and erased by drawing
 * them again in a dark colour. A stop travels as the exception vn_RenderStopped, so callers of
 * vn_fatal, VN_voluntaryExit and vn_renInterruptPoll must expect to be unwound.
 */
#include "core/render/messages.h"

#include <stdio.h>

#include <string>

#include "core/channel/tablet.h"
#include "core/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/ui/event.h"
#include "core/ui/press.h"
#include "core/ui/status.h"
#include "platform/gl/gl.h"

char VN_renMessage[1024];

const char *vn_RenderStopped::what() const noexcept
{
    return "the render was stopped";
}

// ---- Texts on the screen

namespace
{
struct Colour {
    short red, green, blue;
};
} // namespace
// Erasing paints the same text almost black at the same place; the picture beneath doesn't come
// back.
static constexpr Colour alert = {255, 0, 0}, erased = {0, 0, 1};

static void drawText(const std::string &text, int x, Colour colour)
{
    gl::font(VN_irisf);
    gl::RGBcolor(colour.red, colour.green, colour.blue);
    gl::cmov2i(x, VN_screenRes == 1 ? 60 : 80);
    gl::charstr(text.c_str());
}

static int centred(const std::string &text)
{
    // strwidth measures in the current font, so it is set here too, before drawText sets it.
    gl::font(VN_irisf);
    return (VN_xmaxscreen + 1 - gl::strwidth(text.c_str())) / 2;
}

// Draws over what is seen, whatever buffers the window has
class OverPicture
{
  public:
    // With two buffers, the text goes to the front one, since it would otherwise stay unseen until
    // a swap. The destructor undoes this in reverse order.
    OverPicture() : isDouble(gl::getdisplaymode() > 1)
    {
        if (!isDouble)
            return;
        gl::pushviewport();
        gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        gl::frontbuffer(1);
    }
    ~OverPicture()
    {
        if (!isDouble)
            return;
        gl::frontbuffer(0);
        gl::popviewport();
    }
    // A copy would pop the viewport a second time.
    OverPicture(const OverPicture &) = delete;
    OverPicture &operator=(const OverPicture &) = delete;

  private:
    const bool isDouble;
};

static void keepMessage(const std::string &text)
{
    // Texts are cut at 1023 characters. Percent signs in them are harmless, as the text isn't the
    // format.
    snprintf(VN_renMessage, sizeof VN_renMessage, "%s", text.c_str());
}

// This doesn't return. The seconds count only when the text is drawn on the picture, and the
// drawing state is restored before the throw.
void vn_fatal(const char *text1, const char *text2, int seconds)
{
    const std::string text = std::string(text1) + text2;
    if (VN_standaloneRenderer) {
        VN_displayStatusError(text.c_str());
        if (VN_ren.output == VN_RENDER_TRACER)
            VN_statusDisplayMessageToFileOnly(text.c_str(), VN_SEVERITY_ERROR);
    } else {
        keepMessage(text);
        const OverPicture over;
        drawText(text, centred(text), alert);
        // Buffered drawing commands have to be sent before the pause, or the text might appear
        // only after it.
        gl::gflush();
        VN_pause(float(seconds));
    }
    throw vn_RenderStopped();
}

void VN_warning(const char *text1, const char *text2, int seconds)
{
    const std::string text = std::string(text1) + text2;
    if (VN_standaloneRenderer)
        return displayStatusWarning(text.c_str());

    if (VN_ren.renmode == 1)
        keepMessage(text);
    const OverPicture over;
    drawText(text, centred(text), alert);
    gl::gflush();
    VN_pause(float(seconds));
    drawText(text, centred(text), erased);
}

// ---- The user's stop

// The next press of one of the two buttons that answer. True: the middle one.
static bool waitForAnswer()
{
    while (gl::inputPossible()) {
        // qread would block and keep the tablet from being asked, so the tablet is polled until
        // the queue has an event.
        while (VN_tabletActive && !gl::qtest())
            VN_tabletGetData();
        short isDown;
        const int device = gl::qread(&isDown);
        if (isDown && (device == gl::MIDDLEMOUSE || device == gl::LEFTMOUSE))
            return device == gl::MIDDLEMOUSE;
    }
    // Where no input is possible, nobody can answer, and that counts as a stop.
    return true;
}

static bool userStops(int useStatusLine)
{
    static const char question[] = "<middle mouse> to exit, <left mouse> to continue";
    if (useStatusLine) {
        VN_statusDisplayMessage(question, VN_SEVERITY_STATUS);
        const bool stops = waitForAnswer();
        if (!stops)
            VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
        return stops;
    }

    const OverPicture over;
    // The question must be erased at the same x, so it is computed once.
    const int x = (VN_xmaxscreen + 1) / 2 - 200;
    drawText(question, x, alert);
    const bool stops = waitForAnswer();
    if (!stops)
        drawText(question, x, erased);
    return stops;
}

// Returns 0 if the user continues, and 1 for a stop with status 9; any other stop throws. With
// renmode 1 there is no question, and the stop is taken as given.
int VN_voluntaryExit(int status, int useStatusLine)
{
    // Clicks made before the question must not answer it.
    gl::qreset();
    if (VN_ren.renmode != 1) {
        if (!userStops(useStatusLine)) {
            // One event that followed the answer, such as the button's release, is dropped.
            short value;
            if (gl::qtest())
                gl::qread(&value);
            return 0;
        }
        keepMessage("Voluntary exit...");
    }

    if (status == 9)
        return 1;
    throw vn_RenderStopped();
}

int vn_renInterruptPoll()
{
    if (VN_standaloneRenderer)
        return 0;

    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    if (!VN_abortion())
        return 0;

    // With status 4, a stop throws. So the 1 below means that the user was asked and chose to
    // continue.
    VN_voluntaryExit(4, !VN_ren.dispfb);
    return 1;
}

// A tablet has to be asked; else the queue waits, and misses no short click.
void vn_waitForClick()
{
    if (VN_standaloneRenderer || !gl::inputPossible())
        return;

    const auto ends = [](int button) {
        return button == gl::LEFTMOUSE || button == gl::MIDDLEMOUSE || button == gl::RIGHTMOUSE ||
               button == gl::ESCKEY;
    };
    while (VN_tabletActive && !vn_isPressed(gl::LEFTMOUSE) && !vn_isPressed(gl::MIDDLEMOUSE) &&
           !vn_isPressed(gl::RIGHTMOUSE))
        VN_tabletGetData();
    // With a tablet, the loop above has already seen the press, so the queue isn't read. Otherwise
    // releases and other keys set isDown back to 0, and the wait goes on.
    short isDown = VN_tabletActive;
    while (!isDown)
        if (!ends(gl::qread(&isDown)))
            isDown = 0;
}

int VN_abortion()
{
    return vn_wasPressed(gl::ESCKEY) || vn_wasPressed(gl::MIDDLEMOUSE);
}
