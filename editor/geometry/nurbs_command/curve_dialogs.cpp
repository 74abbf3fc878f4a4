/*
 * Runs two modal dialogs on a NURBS curve, one that cuts it and one that inserts knots, and holds
 * the slider helpers that other dialogs share. The curve being worked on sits in the static
 * pointer current, because the refresh callback receives just the dialog. showCurve sets that
 * pointer and installs the callback, and hideCurve undoes both, so the two have to be paired
 * around each change of curve. A cut goes on with one of the resulting pieces, while the
 * subdivision edits the model in place and relies on vn_FormerShapes to undo it on Cancel.
 */
#include <algorithm>
#include <stdio.h>
#include <utility>
#include <vector>

#include "core/construction/surface_of_curves.h"
#include "core/deform/cluster.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "dialogs/cut_nurbs_curve.h"
#include "dialogs/subdivide_nurbs_curve.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// ---- The slider for parameters

void vn_parameterSliderSet(__VN_Dialog *dialog, const VN_NurbsDir &dir, double value, int text)
{
    // The arrows, one item after the field, step by 1, 5 or 10 percent of the range: a range of 0
    // to 5 gives 0.05, 0.25 and 0.5.
    const float step = float(dir.end - dir.start) / 100;
    VN_setSliderStepsFloat(dialog, text + 1, step, 5 * step, 10 * step);
    VN_setSliderMinMaxf(dialog, text, float(dir.start), float(dir.end));
    char shown[32];
    snprintf(shown, sizeof shown, "%1.6f", value);
    VN_setTexed(dialog, text, shown);
}

double vn_parameterSliderGet(__VN_Dialog *dialog, const VN_NurbsDir &dir, int text)
{
    // The clamp takes a pointer it could write through, so it gets a copy and the caller's
    // direction stays const.
    VN_NurbsDir range = dir;
    double value = VN_getTexedFloat(dialog, text);
    vn_nurbsClampFactor(&value, &range);
    return value;
}

void vn_refreshUnderDialog()
{
    // The window and draw mode are put back afterwards, so that drawing by the open dialog
    // continues where it was.
    const int window = gl::winget(), mode = gl::getdrawmode();
    gl::winset(VN_sysid);
    gl::drawmode(gl::NORMALDRAW);
    vn_refreshForStep(VN_REFRESH_GHOSTED);
    gl::winset(window);
    gl::drawmode(mode);
}

// ---- The curve of the dialog, with a mark at the parameter

static __VN_NurbsCrv *current;
static constexpr int PARAMETER = dialogs::cut_nurbs_curve::PARAMETER; // also for subdivisions

// Refresh callback of the parameter field. It dereferences current, so it may be installed only
// while a curve is shown.
static int showCut(__VN_Dialog *dialog)
{
    current->pickParam = vn_parameterSliderGet(dialog, current->dir, PARAMETER);
    vn_refreshUnderDialog();
    return 1;
}

static void showCurve(__VN_Dialog *dialog, __VN_NurbsCrv *curve, double u)
{
    // current has to be set before the callback is installed and called, since showCut reads the
    // curve from it.
    current = curve;
    current->highlighted = 1;
    vn_parameterSliderSet(dialog, curve->dir, u, PARAMETER);
    dialog->item(PARAMETER).refresh = showCut;
    showCut(dialog);
}

static void hideCurve(__VN_Dialog *dialog)
{
    // The callback goes first: once current is null, a late refresh would dereference it.
    dialog->item(PARAMETER).refresh = nullptr;
    current->highlighted = 0;
    current->pickParam = 0;
    current = nullptr;
}

static double middleOf(const __VN_NurbsCrv *curve)
{
    return (curve->dir.start + curve->dir.end) / 2;
}

// ---- Cut. Each further cut divides the first piece of the former one

void VN_nurbsCrvCut(__VN_Model *model, int sample)
{
    using enum dialogs::cut_nurbs_curve::Item;
    __VN_Dialog *dialog = vn_modelNurbsCrv(model) ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    auto *curve = static_cast<__VN_NurbsCrv *>(model->definition);
    // The middle is the starting value unless the hit test writes the clicked parameter into u.
    double u = middleOf(curve);
    VN_nurbsCrvIndexHit(curve, &sample, &u, VN_HIT_BY_SAMPLE);
    showCurve(dialog, curve, u);
    VN_setStateGhost(dialog, CUT, 0);
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != EXIT) {
        if (item != CUT)
            continue;
        const vn_Pieces pieces = vn_cutNurbsCurve(model, current, VN_getTexedFloat(dialog, PARAMETER));
        // If the cut yields neither piece, the loop goes on with the same curve and slider value.
        __VN_Model *next = pieces.first ? pieces.first : pieces.second;
        if (!next)
            continue;
        VN_GrafList *list = vn_currentGrafList();
        vn_unselectAll();
        VN_selectGrafnode(list, VN_findGlData(list, next, VN_GRAF_MODEL), VN_ONLY_NODE);
        // Takes the mark off the old curve while current still points to it; showCurve then starts
        // the piece at the middle of its own range.
        hideCurve(dialog);
        model = next;
        auto *piece = static_cast<__VN_NurbsCrv *>(next->definition);
        showCurve(dialog, piece, middleOf(piece));
    }
    hideCurve(dialog);
    VN_dialogClose(dialog);
}

// ---- Subdivision

static void showContinuity(__VN_Dialog *dialog, int order)
{
    using enum dialogs::subdivide_nurbs_curve::Item;
    // Order 4 allows 0 to 2, so a typed 7 becomes 2 and the label reads C2. The order must be at
    // least 2, as std::clamp needs an upper limit not below the lower one.
    const int continuity = std::clamp(VN_getTexedLong(dialog, CONTINUITY), 0, order - 2);
    char text[16];
    snprintf(text, sizeof text, "%d", continuity);
    VN_setTexed(dialog, CONTINUITY, text);
    snprintf(text, sizeof text, "C%d", continuity);
    VN_setItemTitle(dialog, LABEL, text);
}

void VN_nurbsSubdivision(__VN_Model *model)
{
    using enum dialogs::subdivide_nurbs_curve::Item;
    const bool isCurve = model->type == VN_MODELTYPE_NURBS_CURVE && model->definition;
    __VN_Dialog *dialog = isCurve ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    // Copied before showCurve highlights the curve, so that the mark doesn't get into the backup.
    vn_FormerShapes former(model);
    auto *curve = static_cast<__VN_NurbsCrv *>(model->definition);
    const int order = curve->dir.order;
    showCurve(dialog, curve, middleOf(curve));
    VN_setSliderMinMaxf(dialog, CONTINUITY, 0, float(order - 2));
    VN_setTexed(dialog, CONTINUITY, "1000"); // limited to the smoothest value
    showContinuity(dialog, order);
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);

    int item;
    while ((item = vn_dialogGetItem(dialog)) != OK && item != CANCEL) {
        if (item >= CONTINUITY && item <= CONTINUITY_SLIDER) {
            showContinuity(dialog, order);
        } else if (item == APPLY) {
            // Changes the model at once, and APPLY can be repeated; Cancel takes back the whole
            // series.
            vn_subdivideNurbsCurve(model, vn_parameterSliderGet(dialog, current->dir, PARAMETER),
                                   VN_getTexedLong(dialog, CONTINUITY));
            current = static_cast<__VN_NurbsCrv *>(model->definition); // a deformation may have replaced it
        }
    }
    // Must come before finish, because a restore replaces the definition that current points to.
    hideCurve(dialog);
    VN_dialogClose(dialog);
    former.finish(item == CANCEL);
}
