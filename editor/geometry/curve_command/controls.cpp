// The dialog that sets where a curve or surface begins, which way it runs, and whether it is closed. The views show the
// result.

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/construction/closing.h"
#include "core/construction/point_order.h"
#include "core/database/settings.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/curve_controls.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
using enum dialogs::curve_controls::Item;

// Collects the reversals, swaps and open or close clicks of the dialog, plus a shift for each
// direction, and replays them all on the geometry whenever something changes. A click or a moved
// slider ends in show(), which previews the whole list and then sets the fields from the limits of
// the result. The toolkit's callbacks reach the dialog through one static pointer, which is valid
// only while the dialog runs. On OK the preview is taken back and the same list is replayed as one
// history step; on cancel only the preview is taken back.
struct Controls {
    std::vector<int> operations; // the clicked items, in their order
    int shiftU = 0, shiftV = 0;
};

// What the dialog offers for a geometry
struct ControlLimits {
    bool isSurface = false;
    int mostU = 0, mostV = 0; // largest shifts
    int closedU = 0, closedV = 0;
    bool fixedU = false, fixedV = false; // can't be opened or closed
};
} // namespace

// The geometry must be of one of the four types that vn_dialogCurveControls() admits, because
// whatever isn't a spline, NURBS curve or patch is read as a NURBS surface. For curves the V
// values keep their defaults of 0.
static ControlLimits limitsOf(VN_ModelType type, const void *geometry)
{
    if (type == VN_MODELTYPE_SPLINE) {
        const auto *spline = static_cast<const VN_Spline *>(geometry);
        const bool hasOuterKeys =
            spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
        // An open B-spline or cardinal with phantom set has two keys fewer to shift over. With 8
        // keys the largest shift is 5 instead of 7.
        const int fixedKeys = spline->phantom && !spline->closed && hasOuterKeys ? 2 : 0;
        return {.mostU = spline->nbKey - 1 - fixedKeys, .closedU = spline->closed};
    }
    if (type == VN_MODELTYPE_NURBS_CURVE) {
        const VN_NurbsDir &dir = static_cast<const __VN_NurbsCrv *>(geometry)->dir;
        return {.mostU = dir.noPoints - 1, .closedU = dir.closed};
    }
    if (type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<const VN_Patch *>(geometry);
        // Shifts count segments rather than points, and a bezier segment takes three points. With
        // 13 points the largest shift is 12 / 3 = 4 for a bezier basis and 12 for the others.
        const auto most = [](int points, VN_SplineType basis) {
            return (points - 1) / (basis == VN_SPLINETYPE_BEZIER ? 3 : 1);
        };
        return {true,
                most(patch->uNbPoints, patch->uType),
                most(patch->vNbPoints, patch->vType),
                patch->uClosed,
                patch->vClosed,
                patch->capUStart || patch->capUEnd,
                patch->capVStart || patch->capVEnd};
    }
    const auto *srf = static_cast<const VN_NurbsSrf *>(geometry);
    // Trims or projections fix both directions, while a cap fixes only the direction that it
    // belongs to.
    const bool isDrawnOn = srf->noTrims || srf->noProjs;
    return {true,
            srf->uDir.noPoints - 1,
            srf->vDir.noPoints - 1,
            srf->uDir.closed,
            srf->vDir.closed,
            isDrawnOn || srf->uStartCap || srf->uEndCap,
            isDrawnOn || srf->vStartCap || srf->vEndCap};
}

// ---- The edit

static void applyControl(__VN_Model *model, void *geometry, int item)
{
    // Relies on the order of the dialog's items: the two closing items come after the reversals
    // and the swap.
    if (item >= CLOSED_U)
        return vn_toggleClosed(model, geometry, item == CLOSED_V);
    switch (model->type) {
    case VN_MODELTYPE_SPLINE:
        VN_splineInverse(static_cast<VN_Spline *>(geometry));
        break;
    case VN_MODELTYPE_PATCH:
        VN_patchPerformControls(static_cast<VN_Patch *>(geometry), item - REVERSE_U, VN_gblIndex);
        break;
    case VN_MODELTYPE_NURBS_CURVE:
        VN_nurbsCrvInverse(static_cast<__VN_NurbsCrv *>(geometry));
        break;
    default: {
        // Only a NURBS surface is left here. Exactly one of the two flags is true unless the item
        // is the swap.
        auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        if (item == SWAP)
            VN_nurbsSrfSwapUV(srf);
        else
            VN_nurbsSrfInverse(srf, item == REVERSE_U, item == REVERSE_V);
    }
    }
}

static void applyControl(__VN_Model *model, void *geometry, const Controls &controls)
{
    // The order matters: reversing U and then swapping gives another surface than swapping first.
    // The clusters are updated after each operation, before the next one changes the points again.
    for (const int item : controls.operations) {
        applyControl(model, geometry, item);
        vn_clustersFollow(model);
    }
    // The shifts come last, so they count from the start that the operations have left, whenever
    // the user entered them.
    vn_shiftStart(model->type, geometry, controls.shiftU, controls.shiftV, VN_gblIndex);
}

// ---- The dialog

namespace
{
struct ControlsDialog {
    __VN_Model *model;
    __VN_Dialog *dialog;
    // Initialized from the member above, so model must stay declared before it.
    vn_ShapePreview preview{model};
    Controls controls;
    bool isWriting = false; // the fields are being set, which also calls back

    void readShifts();
    void write(int item, int value, int most);
    void show();
    void click(int item);
};
} // namespace

// Set before the refresh callbacks are installed and cleared after they are removed, since
// showRunning() uses it without a check.
static ControlsDialog *running; // callbacks of the toolkit only get the dialog

void ControlsDialog::write(int item, int value, int most)
{
    // Without this flag, setting one field would call showRunning(), which would read the other
    // field before it has its new value and start show() again from within itself.
    isWriting = true;
    VN_setSliderMinMaxf(dialog, item, 0, float(most));
    VN_setTexed(dialog, item, std::to_string(value).c_str());
    isWriting = false;
}

void ControlsDialog::readShifts()
{
    // The limits are those of the geometry as it is previewed now, the same that the fields were
    // written with.
    const ControlLimits limits = limitsOf(model->type, model->definition);
    // A geometry without points gives a limit of -1, and std::clamp needs an upper bound that
    // isn't below the lower one.
    controls.shiftU = std::clamp(VN_getTexedLong(dialog, SHIFT_U), 0, std::max(limits.mostU, 0));
    controls.shiftV = std::clamp(VN_getTexedLong(dialog, SHIFT_V), 0, std::max(limits.mostV, 0));
}

void ControlsDialog::show()
{
    // Must come before limitsOf(), because the operations change the limits: after a swap, the
    // largest U shift is the former V one.
    preview.show([this](void *geometry) { applyControl(model, geometry, controls); });
    const ControlLimits limits = limitsOf(model->type, model->definition);
    write(SHIFT_U, controls.shiftU, limits.mostU);
    write(SHIFT_V, controls.shiftV, limits.mostV);
    for (const int item :
         {int(SHIFT_V), SHIFT_V + 1, SHIFT_V + 2, int(SHIFT_V_LABEL), int(REVERSE_V), int(SWAP)})
        VN_setStateGhost(dialog, item, !limits.isSurface);
    VN_setStateItem(dialog, CLOSED_U, limits.closedU != 0);
    VN_setStateItem(dialog, CLOSED_V, limits.closedV != 0);
    VN_setStateGhost(dialog, CLOSED_U, limits.fixedU);
    VN_setStateGhost(dialog, CLOSED_V, limits.fixedV || !limits.isSurface);
    vn_refreshUnderDialog();
}

void ControlsDialog::click(int item)
{
    // Takes the shifts from the fields before the new operation changes what U and V mean.
    readShifts();
    if (item >= REVERSE_U && item <= CLOSED_V)
        controls.operations.push_back(item);
    // Each shift stays with its own side of the surface: 2 and 5 become 5 and 2 when the
    // directions change places.
    if (item == SWAP)
        std::swap(controls.shiftU, controls.shiftV);
    show();
}

static int showRunning(__VN_Dialog *)
{
    if (!running->isWriting) {
        running->readShifts();
        running->show();
    }
    return 1;
}

void vn_dialogCurveControls()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (list->multiSelect) {
        VN_systemNotice("To make curve controls,", "you must be in single selection mode.", "");
        return;
    }
    __VN_GrafNode *node = list->lastSelected;
    __VN_Model *model = vn_modelOf(node);
    if (model && vn_modelIsSkin(model)) {
        VN_dialogRequest("You can't change the geometry", "of an envelope.", "", "Ok");
        return;
    }
    const bool isPossible =
        model && (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_PATCH ||
                  model->type == VN_MODELTYPE_NURBS_CURVE || model->type == VN_MODELTYPE_NURBS_SURFACE);
    if (!isPossible)
        return vn_warnUser("A curve or a surface must be selected.");
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    ControlsDialog asked = {.model = model, .dialog = dialog, .controls = {}};
    // The cast is made for every type, but the pointer is used only after the type has been
    // checked.
    if (const auto *srf = static_cast<const VN_NurbsSrf *>(model->definition);
        model->type == VN_MODELTYPE_NURBS_SURFACE && (srf->noTrims || srf->noProjs))
        displayStatusWarning("Surfaces with trims can't be opened or closed.");
    int item;
    {
        const TemporaryValue edges(VN_shwEdg, 1);
        asked.show();
        running = &asked;
        for (const int shift : {SHIFT_U, SHIFT_V})
            dialog->item(shift).refresh = showRunning;
        dialog->ownWindow = 1;
        VN_dialogDraw(dialog);
        while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
            asked.click(item);
        // Takes a value that was typed last without another event. It has to happen while the
        // dialog is open and the preview still stands, as the limits come from the previewed
        // geometry.
        asked.readShifts();
        for (const int shift : {SHIFT_U, SHIFT_V})
            dialog->item(shift).refresh = nullptr;
        running = nullptr;
        VN_dialogClose(dialog);
    }

    // Needed for OK too: the edit below replays the whole list, and on top of the preview a single
    // reversal would cancel itself out.
    asked.preview.restore();
    if (item == OK) {
        const vn_HistoryStep step;
        vn_changeDefinitions(node, [&](void *geometry) { applyControl(model, geometry, asked.controls); });
    }
}
