// What the interface begins with, as its dialogs have it

#include <algorithm>
#include <string>

#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog/numbers.h"
#include "editor/view/layout.h"

// Items of the play control; those of the path timing begin like them
enum : int { START = 4, END = 6, STEP = 8, CURRENT = 10, PAUSE = 12, RATE = 14 };

static void setFrames()
{
    VN_frameCurrent = VN_frameStart = VN_frameStep = 1;
    VN_frameEnd = 100;
    VN_framePause = 0;
    VN_frameRate = 30;
    if (__VN_Dialog *dialog = VN_dialogGet(VN_DIALOG_PLAY_CONTROL)) {
        const int start = VN_getTexedLong(dialog, START), end = VN_getTexedLong(dialog, END);
        if (start <= end) {
            VN_frameStart = start;
            VN_frameEnd = end;
        }
        VN_frameCurrent = std::clamp(VN_getTexedLong(dialog, CURRENT), VN_frameStart, VN_frameEnd);
        VN_frameStep = std::max(VN_getTexedLong(dialog, STEP), 0);
        VN_framePause = std::max(VN_getTexedLong(dialog, PAUSE), 0);
        const float rate = VN_getTexedFloat(dialog, RATE);
        VN_frameRate = rate > 0 ? rate : 30;
    }
    VN_stepAdaptive = VN_frameStep == 0;
}

// The same range stands in other dialogs too.
static void showFrames()
{
    const struct {
        int dialog, item, frame;
    } fields[] = {{VN_DIALOG_FIRST_FRAME, 1, VN_frameStart},
                  {VN_DIALOG_LAST_FRAME, 1, VN_frameEnd},
                  {VN_DIALOG_PATH_TIMING, START, VN_frameStart},
                  {VN_DIALOG_PATH_TIMING, END, VN_frameEnd}};
    for (const auto &field : fields)
        if (__VN_Dialog *dialog = VN_dialogGet(field.dialog))
            VN_setTexed(dialog, field.item, std::to_string(field.frame).c_str());
}

void VN_initDefault()
{
    setFrames();
    showFrames();
    vn_mouseInit();
    vn_autosaveInit();
    vn_resetToggleFlag();
}
