/*
 * Shows the present undo settings in a dialog, keeps edits there while it is open, and writes them
 * back only after OK.
 */
#include <string>

#include "core/dialog/dialog.h"
#include "core/model/history.h"
#include "dialogs/undo_setup.h"
#include "editor/model/history_dialog.h"
#include "editor/ui/dialog.h"

using enum dialogs::undo_setup::Item;

static void show(__VN_Dialog *dialog, bool active, int levels)
{
    VN_setStateItem(dialog, ACTIVE, active);
    VN_setTexed(dialog, LEVELS, std::to_string(levels).c_str());
}

void VN_historySetup()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    // Without a dialog the settings stay as they are.
    if (!dialog)
        return;

    bool active = vn_historyIsActive();
    show(dialog, active, vn_historyLevels());
    VN_dialogDraw(dialog);
    int item = 0;
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        // A click flips just the local flag and its button, so Cancel has nothing to restore.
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
