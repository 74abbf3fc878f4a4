// Takes the initial settings of the interface from the values in its dialogs

#include <algorithm>
#include <string>

#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "dialogs/first_frame.h"
#include "dialogs/last_frame.h"
#include "dialogs/path_timing.h"
#include "dialogs/play_control.h"
#include "dialogs/transform_value.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/canvas.h"
#include "editor/view/layout.h"

using enum dialogs::play_control::Item;

static void setFrames()
{
    // These values stay if the dialog doesn't exist.
    VN_frameCurrent = VN_frameStart = VN_frameStep = 1;
    VN_frameEnd = 100;
    VN_framePause = 0;
    VN_frameRate = 30;
    if (__VN_Dialog *dialog = VN_dialogGet(DIALOG)) {
        const int start = VN_getTexedLong(dialog, START), end = VN_getTexedLong(dialog, END);
        // A reversed range is dropped as a whole: 50 to 10 leaves 1 to 100. The clamp of the
        // current frame below relies on this, since std::clamp needs a lower limit that isn't
        // above the upper one.
        if (start <= end) {
            VN_frameStart = start;
            VN_frameEnd = end;
        }
        VN_frameCurrent = std::clamp(VN_getTexedLong(dialog, CURRENT), VN_frameStart, VN_frameEnd);
        // A negative step becomes 0, and 0 turns on VN_stepAdaptive at the end.
        VN_frameStep = std::max(VN_getTexedLong(dialog, STEP), 0);
        VN_framePause = std::max(VN_getTexedLong(dialog, PAUSE), 0);
        const float rate = VN_getTexedFloat(dialog, RATE);
        // Times are computed as frame / VN_frameRate, for example by the frame slider, so zero and
        // negative rates are replaced.
        VN_frameRate = rate > 0 ? rate : 30;
    }
    VN_stepAdaptive = VN_frameStep == 0;
}

// Other dialogs show the range of frames too.
static void showFrames()
{
    const struct {
        int dialog, item, frame;
    } fields[] = {{dialogs::first_frame::DIALOG, dialogs::transform_value::TEXT, VN_frameStart},
                  {dialogs::last_frame::DIALOG, dialogs::transform_value::TEXT, VN_frameEnd},
                  {dialogs::path_timing::DIALOG, dialogs::path_timing::START, VN_frameStart},
                  {dialogs::path_timing::DIALOG, dialogs::path_timing::END, VN_frameEnd}};
    for (const auto &field : fields)
        if (__VN_Dialog *dialog = VN_dialogGet(field.dialog))
            VN_setTexed(dialog, field.item, std::to_string(field.frame).c_str());
}

void VN_initDefault()
{
    // The range has to be set first, since showFrames copies it into the other dialogs.
    setFrames();
    showFrames();
    vn_mouseInit();
    vn_autosaveInit();
    vn_resetToggleFlag();
}
