/*
 * Passes a render's messages to the user and lets the user stop it. Fatal errors end in
 * vn_RenderStopped, while warnings gather in a list until vn_tellWritten adds them to its closing
 * line. That list and VN_renMessage outlive a render, so vn_forgetRenderMessages has to run before
 * the next one, or warnings it repeats stay hidden.
 */
#include "core/matter/render/messages.h"

#include <algorithm>
#include <filesystem>
#include <stdio.h>
#include <string>
#include <vector>

#include "core/matter/render/rencontrol.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/user.h"
#include "platform/gl/devices.h"

char VN_renMessage[1024];

const char *vn_RenderStopped::what() const noexcept
{
    return "the render was stopped";
}

static void keepMessage(const std::string &text)
{
    snprintf(VN_renMessage, sizeof VN_renMessage, "%s", text.c_str());
}

void vn_fatal(const char *text1, const char *text2, int seconds)
{
    const std::string text = std::string(text1) + text2;
    if (VN_standaloneRenderer) {
        VN_displayStatusError(text.c_str());
        if (VN_ren.output == VN_RENDER_TRACER)
            VN_statusDisplayMessageToFileOnly(text.c_str(), VN_SEVERITY_ERROR);
    } else {
        keepMessage(text);
        if (seconds > 0)
            vn_user().tell({text.c_str(), VN_SEVERITY_ERROR, float(seconds)});
    }
    throw vn_RenderStopped();
}

static std::vector<std::string> warnings;

void VN_warning(const char *text)
{
    // Compares characters, not pointers, so a text with a different number in it counts as a new
    // warning.
    if (std::find(warnings.begin(), warnings.end(), text) != warnings.end())
        return;
    warnings.emplace_back(text);
    displayStatusWarning(text);
}

void vn_forgetRenderMessages()
{
    VN_renMessage[0] = 0;
    warnings.clear();
}

void vn_tellWritten(const VN_RenControl &control, bool withWarnings)
{
    if (VN_standaloneRenderer)
        return;
    // A step of 0 would divide by zero. Frames 1 to 10 with step 3 give 9 / 3 + 1 = 4: 1, 4, 7 and
    // 10.
    const int step = std::max<int>(control.rfrminc, 1),
              count = (control.rendfrm - control.rstrtfrm) / step + 1;
    // With an error code, a path that can't be resolved gives an empty folder instead of an
    // exception.
    std::error_code error;
    const std::string folder = std::filesystem::absolute(control.rleprefx, error).parent_path();
    std::string notes;
    for (const std::string &warning : warnings)
        notes += "; " + warning;
    vn_printMessage(VN_SEVERITY_MESSAGE, "%d %s written into %s%s", count, count == 1 ? "frame" : "frames",
                    folder.c_str(), withWarnings ? notes.c_str() : "");
}

// ---- The user's stop

int VN_abortion()
{
    return vn_user().wantsToStop({gl::MIDDLEMOUSE});
}

int VN_voluntaryExit(int status, int)
{
    if (VN_ren.renmode != VN_RENDERS_FRAME) {
        // 0 is exit, 1 is continue; any other answer also stops, but keeps no message.
        const int answer = vn_user().ask({{"exit", "continue"}, {}});
        if (answer == 1)
            return 0;
        if (answer == 0)
            keepMessage("Voluntary exit...");
    }

    if (status == VN_EXIT_BY_RESULT)
        return 1;
    throw vn_RenderStopped();
}

int vn_renInterruptPoll()
{
    if (!VN_abortion())
        return 0;
    // Comes back only if the user chose to continue.
    VN_voluntaryExit(VN_EXIT_BY_EXCEPTION);
    return 1;
}
