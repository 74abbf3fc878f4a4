// Messages and questions of the renderer, shown over its picture

#include <string>

#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/devices/tablet.h"
#include "editor/render/render_window.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

namespace
{
// Shows a line over the picture for as long as this object lives. The pop-up planes keep it readable and the picture
// unchanged.
class Notice
{
  public:
    explicit Notice(const std::string &text) : drawMode(gl::getdrawmode()), isDouble(gl::getdisplaymode() > 1)
    {
        if (isDouble) {
            gl::pushviewport();
            gl::viewport(0, VN_xmaxscreen, 0, VN_ymaxscreen);
        }
        gl::drawmode(gl::PUPDRAW);
        gl::font(VN_irisf);
        width = gl::strwidth(text.c_str());
        left = (VN_xmaxscreen + 1 - width) / 2;
        fill(VN_dialogLight);
        gl::color(VN_dialogDark);
        gl::cmov2i(left, low);
        gl::charstr(text.c_str());
        gl::gflush();
    }
    ~Notice()
    {
        fill(0);
        gl::drawmode(drawMode);
        if (isDouble)
            gl::popviewport();
        gl::gflush();
    }
    Notice(const Notice &) = delete;
    Notice &operator=(const Notice &) = delete;

  private:
    void fill(int colour) const
    {
        constexpr int margin = 8;
        gl::color(colour);
        VN_sboxfi(left - margin, low - margin, left + width + margin, low + VN_texheight + margin - 4);
    }

    const int drawMode;
    const bool isDouble;
    const int low = VN_screenRes == VN_SCREEN_SMALL ? 60 : 80;
    int left, width;
};
} // namespace

void vn_tellOverPicture(const vn_Message &message)
{
    const Notice notice(message.text);
    VN_pause(message.seconds);
}

// ---- Stopping a render

// Waits for the middle or the left button. Returns true for the middle one.
static bool waitForAnswer()
{
    while (gl::inputPossible()) {
        while (VN_tabletActive && !gl::qtest())
            VN_tabletGetData();
        short isDown;
        const int device = gl::qread(&isDown);
        if (vn_requeuesQuit(device))
            return true;
        if (isDown && (device == gl::MIDDLEMOUSE || device == gl::LEFTMOUSE))
            return device == gl::MIDDLEMOUSE;
    }
    return true;
}

int vn_askDuringRender(const vn_Question &question)
{
    const std::string text = std::string("<middle mouse> to ") + question.buttons.begin()[0] +
                             ", <left mouse> to " + question.buttons.begin()[1];
    gl::qreset(); // only a new press answers
    if (VN_ren.dispfb) {
        const Notice notice(text);
        return waitForAnswer() ? 0 : 1;
    }

    VN_statusDisplayMessage(text.c_str(), VN_SEVERITY_STATUS);
    const bool stops = waitForAnswer();
    if (!stops)
        VN_statusDisplayMessage("", VN_SEVERITY_STATUS);
    return stops ? 0 : 1;
}

// A tablet must be polled. The mouse queue can wait and also keeps short clicks.
void vn_waitForClick()
{
    if (vn_takeStopPress({})) // Escape was pressed after the render had last asked for it
        return;
    gl::qreset(); // clicks during the render
    if (!gl::inputPossible())
        return;

    const auto ends = [](int button) {
        return button == gl::LEFTMOUSE || button == gl::MIDDLEMOUSE || button == gl::RIGHTMOUSE ||
               button == gl::ESCKEY;
    };
    while (VN_tabletActive && !vn_isPressed(gl::LEFTMOUSE) && !vn_isPressed(gl::MIDDLEMOUSE) &&
           !vn_isPressed(gl::RIGHTMOUSE))
        VN_tabletGetData();
    short isDown = VN_tabletActive;
    while (!isDown) {
        const int device = gl::qread(&isDown);
        if (vn_requeuesQuit(device))
            return;
        if (!ends(device))
            isDown = 0;
    }
}
