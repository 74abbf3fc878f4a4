// Shows the progress of a long command: in a small dialog, or without a screen in a line that is overwritten again and
// again

#include <algorithm>
#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "dialogs/progress.h"
#include "editor/ui/dialog.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

static __VN_Dialog *dialog = nullptr;

using enum dialogs::progress::Item;

// Limits how often the dialog is drawn, since thousands of files take less time than showing each of them. Visible
// moves of the bar, the beginning and the end are always shown
static bool isShownNow(float percent)
{
    static double last = 0;
    static float shown = 0;
    constexpr double seconds = 0.03;
    constexpr float seen = 5;
    const double now = irix::now();
    if (percent > 0 && percent < 100 && percent >= shown && percent < shown + seen && now < last + seconds)
        return false;
    last = now;
    shown = percent;
    return true;
}

static bool isAllowed()
{
    return (VN_cusDsoGetRefreshFlag() & 1) != 0;
}

// The emergency save runs in a forked process without access to the screen, where drawing would wait for ever.
static __VN_Dialog *shown()
{
    return VN_standaloneRenderer ? nullptr : dialog;
}

static bool isLine()
{
    return VN_standaloneRenderer && VN_tellsProgress;
}

void VN_dialogInProgressOpen(const char *title)
{
    if (!isAllowed())
        return;
    if (isLine())
        fprintf(stderr, "\n%s \n", title);
    if (VN_standaloneRenderer)
        return;

    dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    VN_setItemTitle(dialog, TITLE, title);
    VN_setItemTitle(dialog, LABEL, " ");
    VN_dialDraw(dialog, 0);
}

void VN_dialogInProgressSetTexts(const char *title, const char *label)
{
    if (!shown())
        return;
    VN_setItemTitle(dialog, TITLE, title);
    VN_setItemTitle(dialog, LABEL, label);
}

int VN_dialogInProgressIsOpen()
{
    return shown() != nullptr;
}

void VN_dialogInProgressRedraw()
{
    if (shown())
        VN_dialDraw(dialog, 0);
}

void VN_dialogInProgressSet(const char *label, float percent)
{
    if (!isAllowed())
        return;
    if (shown() && isShownNow(percent)) {
        VN_setItemTitle(dialog, LABEL, label);
        VN_sliderSet(dialog, BAR, std::to_string(std::min(percent, 100.0f)).c_str(), 1);
        gl::gflush(); // shows it now, since the command may not read input until it ends
    }
    if (!isLine())
        return;

    fprintf(stderr, "%70s\r%s: %2.2f%% \r", " ", label, double(percent));
    if (percent != 100)
        return;
    if (VN_emergencySaving()) {
        gl::setbell(1);
        gl::ringbell();
    }
    fputc('\n', stderr);
}

void VN_dialogInProgressClose()
{
    if (!isAllowed())
        return;
    if (shown())
        VN_dialogClose(std::exchange(dialog, nullptr));
    if (isLine())
        fprintf(stderr, "%70s\n", " ");
}
