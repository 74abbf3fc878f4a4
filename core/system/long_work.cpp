#include "core/system/long_work.h"

#include <string>
#include <utility>

#include "core/editor_calls.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/message_field.h"
#include "platform/gl/devices.h"
#include "platform/irix/clock.h"

static thread_local int depth = 0, finishing = 0;
static double nextLook = 0;
static const char *mouse[3]; // the help for the mouse buttons, to be shown again afterwards
static bool isGivenUp = false, wasGivenUp = false;

vn_LongWork::vn_LongWork(const char *what)
{
    if (depth++ == 0) {
        isGivenUp = false;
        nextLook = 0;
        mouse[0] = VN_currentLeftmouse;
        mouse[1] = VN_currentMiddlemouse;
        mouse[2] = VN_currentRightmouse;
        VN_statusDisplayMouse("", "", "");
    }
    vn_statusWork((std::string(what) + "... Escape ends it.").c_str());
}

vn_LongWork::~vn_LongWork()
{
    if (--depth == 0)
        VN_statusDisplayMouse(mouse[0], mouse[1], mouse[2]);
}

vn_FinishedWork::vn_FinishedWork()
{
    ++finishing;
}

vn_FinishedWork::~vn_FinishedWork()
{
    --finishing;
}

bool vn_isGivenUp()
{
    if (!depth || VN_standaloneRenderer || isGivenUp)
        return depth && isGivenUp;

    const double now = irix::now();
    if (now < nextLook)
        return false;
    nextLook = now + 0.1;
    VN_showActivity();
    isGivenUp = vn_wasPressed(gl::ESCKEY);
    if (isGivenUp)
        VN_mouseInterrupt(); // takes away the key press, which would also end a mode
    wasGivenUp |= isGivenUp;
    return isGivenUp;
}

bool vn_wasStopped()
{
    return std::exchange(wasGivenUp, false);
}

void vn_leaveIfGivenUp()
{
    if (finishing == 0 && vn_isGivenUp())
        throw vn_WorkStopped();
}
