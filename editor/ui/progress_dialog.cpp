#include "editor/ui/progress_dialog.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "dialogs/progress.h"
#include "editor/ui/dialog.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

using enum dialogs::progress::Item;

// Limits how often the dialog is drawn, since thousands of files take less time than showing each of them. Visible
// moves of the bar, the beginning and the end are always shown
static bool isWorthShowing(float percent)
{
    static double last = 0;
    static float shown = 0;
    constexpr double interval = 0.03;
    constexpr float visibleStep = 5;
    const double now = irix::now();
    if (percent > 0 && percent < 100 && percent >= shown && percent < shown + visibleStep &&
        now < last + interval)
        return false;
    last = now;
    shown = percent;
    return true;
}

void vn_progressShow(const char *work, const char *part, float percent)
{
    static __VN_Dialog *dialog = nullptr;
    static std::string title;
    if (!work) {
        if (dialog)
            VN_dialogClose(std::exchange(dialog, nullptr));
        return;
    }
    if (!part)
        dialog = VN_dialogOpen(DIALOG);
    if (!dialog || !isWorthShowing(percent))
        return;

    VN_setItemTitle(dialog, LABEL, part ? part : " ");
    if (!part || title != work) {
        title = work;
        VN_setItemTitle(dialog, TITLE, work);
        VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    if (part)
        VN_sliderSet(dialog, BAR, std::to_string(std::min(percent, 100.0f)).c_str(), /*redraw=*/1);
    gl::gflush(); // shows it now, since the command may not read input until it ends
}
