// The dialog that lists the keys of an f-curve as numbers, which the user can change

#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/present_frame.h"
#include "dialogs/point_list.h"
#include "editor/info_dialog/point_list.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::point_list::Item;
// Copies the keys of an f-curve into rows of numbers, lets the user edit them in a dialog, and
// writes the changed rows back on acceptance. The callbacks share the list and the curve: fill
// shows the rows, clicked passes events to the list, and accept stores the result. Row i stands
// for key i throughout, so neither side may be reordered before the last row is stored.
static constexpr int spaces[] = {LOCAL, GLOBAL};

void vn_dialogCurveKeys(__VN_GrafNode *node)
{
    fcurve *fcv = vn_curveOf(node);
    vn_PointList list;
    list.first = 1;
    for (int i = 0; i < fcv->nbKeys; ++i)
        list.rows.push_back(
            {{double(fcv->keys[i].time), double(fcv->keys[i].value), double(fcv->keys[i].leftSlope), 0},
             false});
    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setItemTitle(dialog, KIND, "FCURVE");
        VN_setItemTitle(dialog, NAME, fcv->name);
        for (const int item : spaces) {
            VN_setStateItem(dialog, item, 0);
            VN_setStateGhost(dialog, item, 1);
        }
        list.show(dialog, /*row=*/0);
    };
    const auto clicked = [&](__VN_Dialog *dialog, int item) { list.click(dialog, item); };
    const auto accept = [&](__VN_Dialog *) {
        if (!list.isChanged())
            return;
        for (int i = 0; i < fcv->nbKeys; ++i) {
            VN_Fcvkey &key = fcv->keys[i];
            const vn_PointRow &row = list.rows[size_t(i)];
            if (!row.changed)
                continue;
            key.time = float(row.values[0]);
            key.value = float(row.values[1]);
            // Compared as float, the key's own precision, so editing only the time or the value
            // leaves the slope and its flags alone.
            if (float(row.values[2]) != key.leftSlope) {
                key.leftSlope = float(row.values[2]);
                key.slopeFlags |= VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER;
            }
        }
        // Sorting must wait until the loop is done: an edited time can move a key past its
        // neighbour, and rows are matched by index.
        VN_fcurveSortKeys(fcv);
        VN_fcvMinMaxValue(fcv);
        vn_fcurveSetChanged(fcv);
        vn_dopeRequest(VN_DOPE_NEW_KEYS);
        vn_evaluatePresentFrame();
    };
    vn_runDialog(DIALOG, fill, clicked, accept);
    // The rows end with this function, so the view is emptied if the dialog still exists.
    if (__VN_Dialog *dialog = VN_dialogGet(DIALOG))
        VN_setTexview(dialog, LIST, 0, nullptr);
}
