// Small dialogs that edit several curves of the f-curve editor at once

#include <stdio.h>
#include <string>
#include <vector>

#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/model/graflist.h"
#include "core/system/status.h"
#include "dialogs/f_curve_manager.h"
#include "dialogs/freeze_cycle.h"
#include "editor/anim/dialogs.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// The fields show frames, but the curves work in seconds, hence the division by the frame rate: at
// 30 frames per second, 15 to 60 becomes 0.5 to 2 seconds. The range starts out as that of the
// whole film.
void vn_freezeCycleDialog(__VN_GrafNode *first)
{
    using enum dialogs::freeze_cycle::Item;
    vn_runDialog(
        DIALOG,
        [](__VN_Dialog *dialog) {
            VN_setTexed(dialog, START, std::to_string(VN_frameStart).c_str());
            VN_setTexed(dialog, END, std::to_string(VN_frameEnd).c_str());
        },
        [](__VN_Dialog *, int) {},
        [first](__VN_Dialog *dialog) {
            if (!vn_freezeSelectedFcurveCycle(first, VN_getTexedFloat(dialog, START) / VN_frameRate,
                                              VN_getTexedFloat(dialog, END) / VN_frameRate))
                displayStatusWarning("No selected f-curve has cycles in these frames.");
        });
}

// Removes the keys near the current time, within a tolerance.
void vn_dialogFcurveManager()
{
    using enum dialogs::f_curve_manager::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    char text[40];
    // The time is only shown, in seconds; the user can't choose another one here.
    snprintf(text, sizeof text, "%2.3f", double(VN_frameToSec(VN_frameCurrent)));
    VN_setItemTitle(dialog, TIME, text);
    VN_dialogDraw(dialog);
    int item;
    // Other events, such as typing the tolerance, just keep the loop going. Only the three buttons
    // end it.
    do
        item = VN_dialogGetEvent(dialog);
    while (item != SELECTED && item != CANCEL && item != ALL);
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;

    const float tolerance = VN_getTexedFloat(dialog, TOLERANCE);
    // The button decides how far the removal reaches: all curves in the editor, or only those that
    // vn_curvesToChange returns.
    const std::vector<fcurve *> curves = item == ALL ? vn_editedCurves() : vn_curvesToChange();
    // Announces all curves together while they still have their keys.
    vn_curvesWillChange(curves);
    for (fcurve *fcv : curves)
        vn_fcurveRemoveKeyRound(fcv, tolerance);
    vn_showCurves();
}
