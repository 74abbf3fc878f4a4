#include <string>

#include "core/dialog/dialog.h"
#include "core/model/history.h"
#include "editor/model/history_dialog.h"
#include "editor/ui/dialog.h"

enum : int { DIALOG = 2002, OK = 1, CANCEL, ACTIVE, LEVELS = 5 };

static void show(__VN_Dialog *dialog, int active, int levels)
{
    VN_setStateItem(dialog, ACTIVE, active);
    VN_setTexed(dialog, LEVELS, std::to_string(levels).c_str());
}

void VN_historySetup()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    int active = vn_historyIsActive();
    show(dialog, active, vn_historyLevels());
    VN_dialogDraw(dialog);
    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item == ACTIVE)
            VN_setStateItem(dialog, ACTIVE, active = !active);
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;

    VN_historySetActive(active);
    vn_historySetLevels(VN_getTexedLong(dialog, LEVELS));
    if (!active)
        VN_historyDispose();
}
