/*
 * Runs a modal dialog that either splits a NURBS surface at a parameter or extracts curves from
 * it. run opens the dialog, turns the click into a first choice and then loops over events; the
 * choose methods change the state and redraw through show, and apply acts on it. The toolkit's
 * callbacks reach the object through the static pointer running, which is valid only during run. A
 * split moves model and srf on to one of the pieces, so the following steps work on that piece.
 * When extracting, a drawn curve can be chosen instead of a line of constant u or v.
 */
#include <algorithm>
#include <vector>

#include "core/construction/curve_extraction.h"
#include "core/database/reldata.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/status.h"
#include "dialogs/extract_curve.h"
#include "dialogs/split_nurbs_surface.h"
#include "draw/geometry.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/ui/dialog.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh.h"

namespace
{
using enum dialogs::extract_curve::Item;

// The dialog that cuts a surface, or extracts curves from it: lines of constant u or v, or curves drawn on the surface.
// The surface shows these curves from its curveList2.
class SurfaceDialog
{
  public:
    SurfaceDialog(__VN_Model *model, bool extracts)
        : model(model), srf(static_cast<VN_NurbsSrf *>(model->definition)), extracts(extracts)
    {
    }

    void run(int sample);
    bool show(); // shows the choice on the surface

  private:
    const VN_NurbsDir &direction() const { return inV ? srf->vDir : srf->uDir; }
    void listDrawnCurves();
    void chooseDirection(bool v);
    void chooseKind(bool drawn);
    void apply();
    // Does nothing while no drawn curve is chosen, which is the case throughout when cutting.
    void highlight(bool on)
    {
        if (chosen >= 0)
            VN_nurbsSrfHighlightTrimCurve(srf, chosen, on, /*exclusive=*/1);
    }

    __VN_Model *model; // after a cut, the first piece
    VN_NurbsSrf *srf;
    const bool extracts;
    __VN_Dialog *dialog = nullptr;
    bool inV = false;
    bool isDrawn = false;         // the choice is a trim curve or a projected curve
    // With 2 trim curves and 3 projected ones, chosen 3 is the projected curve with index 1. A
    // value of -1 means none.
    int nbTrims = 0, chosen = -1; // chosen: index among the trim curves, followed by the projected ones
    vn_CurveNames names;
};

SurfaceDialog *running; // callbacks of the toolkit only get the dialog

int showRunning(__VN_Dialog *)
{
    return running->show();
}
} // namespace

bool SurfaceDialog::show()
{
    srf->highlighted = !isDrawn;
    srf->pickDirection = inV;
    // Both get the same value, as pickDirection tells which of them counts.
    srf->pickU = srf->pickV = vn_parameterSliderGet(dialog, direction(), PARAMETER);
    vn_refreshUnderDialog();
    return true;
}

void SurfaceDialog::listDrawnCurves()
{
    std::vector<__VN_NurbsCrv *> curves = vn_listDrawnCurves(srf, surfaceOpTrim);
    // Counted before the projected curves are appended, because nbTrims is the border between the
    // two kinds.
    nbTrims = int(curves.size());
    names.add(surfaceOpTrim, nbTrims, /*selected=*/false);
    const std::vector<__VN_NurbsCrv *> projected = vn_listDrawnCurves(srf, surfaceOpProject);
    names.add(surfaceOpProject, int(projected.size()), /*selected=*/false);
    // The curves are joined in the order in which the names were added, so a row of the list is
    // also the index for highlighting.
    curves.insert(curves.end(), projected.begin(), projected.end());
    vn_showDrawnCurves(srf, curves);
    names.show(dialog, LIST);
}

void SurfaceDialog::chooseDirection(bool v)
{
    inV = v;
    VN_setStateItem(dialog, IN_U, !inV);
    VN_setStateItem(dialog, IN_V, inV);
    // The old value belongs to the range of the other direction or of the uncut surface, so the
    // slider starts again in the middle.
    vn_parameterSliderSet(dialog, direction(), (direction().start + direction().end) / 2, PARAMETER);
    show();
}

void SurfaceDialog::chooseKind(bool drawn)
{
    // Without any drawn curves the choice stays with lines of constant u or v. The names must
    // therefore be listed before this is called.
    isDrawn = drawn && !names.entries.empty();
    VN_setStateItem(dialog, ISO_CURVE, !isDrawn);
    VN_setStateItem(dialog, DRAWN_CURVE, isDrawn);
    VN_setStateGhost(dialog, LIST, !isDrawn);
    for (const int item : {IN_U, IN_V, PARAMETER, PARAMETER_ARROWS, PARAMETER_SLIDER})
        VN_setStateGhost(dialog, item, isDrawn);
    highlight(isDrawn);
    show();
}

void SurfaceDialog::apply()
{
    const double t = vn_parameterSliderGet(dialog, direction(), PARAMETER);
    if (extracts) {
        __VN_ExtractData extraction = {};
        // A line of constant v runs along u, so the flag for the u direction is inV.
        extraction.inUDir = inV;
        extraction.location = t;
        if (isDrawn) {
            extraction.crvType = chosen < nbTrims ? VN_EXTRACT_TRIM : VN_EXTRACT_PROJECTED;
            // Projected curves are numbered from 0 again: with 2 trim curves, chosen 3 becomes 1.
            extraction.trimNo = chosen < nbTrims ? chosen : chosen - nbTrims;
        }
        if (__VN_Model *curve = vn_modelExtractCurve(model, extraction, /*select=*/false))
            VN_graflistHiliteData(vn_currentGrafList(), curve);
    } else {
        const vn_Pieces pieces = vn_cutNurbsSurface(model, srf, t, inV);
        // Goes on with the first piece, or the second if there is no first. If the cut gives none,
        // the dialog keeps the present surface.
        __VN_Model *next = pieces.first ? pieces.first : pieces.second;
        if (!next)
            return;
        // The mark must leave the old surface before srf moves to the piece.
        srf->highlighted = 0;
        model = next;
        srf = static_cast<VN_NurbsSrf *>(next->definition);
        VN_GrafList *list = vn_currentGrafList();
        VN_selectGrafnode(list, VN_findGlData(list, next, VN_GRAF_MODEL), VN_ONLY_NODE);
        chooseDirection(inV);
    }
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_BOTH | VN_REFRESH_SWAP);
}

void SurfaceDialog::run(int sample)
{
    dialog = VN_dialogOpen(extracts ? DIALOG : int(dialogs::split_nurbs_surface::DIALOG));
    if (!dialog)
        return;

    int kind = VN_LINE_NONE;
    double t = srf->uDir.start;
    // With alongLine 0, t is the parameter of the clicked line itself, unlike in the dialog that
    // adds rows. chosen receives the index within its own kind.
    VN_nurbsSrfIndHit(srf, sample, /*alongLine=*/0, &kind, &chosen, &t);
    const bool isDrawnPicked = kind == VN_LINE_TRIM || kind == VN_LINE_PROJECTED;
    if (isDrawnPicked && !extracts)
        displayStatusWarning("Trimmed surfaces are cut without their curves.");
    running = this;
    if (extracts)
        listDrawnCurves();
    // Needs nbTrims, so the curves are listed first. The second projected curve after 2 trim
    // curves becomes 2 + 1 = 3.
    chosen = !isDrawnPicked || !extracts ? -1 : kind == VN_LINE_PROJECTED ? nbTrims + chosen : chosen;
    chooseDirection(kind == VN_LINE_CONSTANT_V);
    // Replaces the middle that chooseDirection has just set. After a click on a drawn curve t is
    // no u or v value, and the middle remains.
    if (!isDrawnPicked)
        vn_parameterSliderSet(dialog, direction(), t, PARAMETER);
    if (extracts)
        chooseKind(isDrawnPicked);
    if (chosen >= 0)
        VN_setTexviewSel(dialog, LIST, chosen, /*value=*/1, /*redraw=*/0);
    dialog->item(PARAMETER).refresh = showRunning;
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);
    dialog->changeHook = showRunning;

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != EXIT) {
        if (item == IN_U || item == IN_V)
            chooseDirection(item == IN_V);
        else if (item == ISO_CURVE || item == DRAWN_CURVE)
            chooseKind(item == DRAWN_CURVE);
        else if (item == LIST) {
            chosen = VN_getTexviewSel(dialog, LIST);
            highlight(true);
            show();
        } else if (item == APPLY && (!isDrawn || chosen >= 0)) {
            apply();
        }
    }

    // Both callbacks are removed before running becomes null, since showRunning dereferences it.
    dialog->changeHook = nullptr;
    dialog->item(PARAMETER).refresh = nullptr;
    if (extracts)
        names.clear(dialog, LIST);
    VN_dialogClose(dialog);
    running = nullptr;
    srf->highlighted = 0;
    // An empty list stops the surface from showing the drawn curves after the dialog.
    vn_showDrawnCurves(srf, {});
    vn_refreshSelected();
}

void VN_nurbsSrfExtract(__VN_Model *model, int extract, int sample)
{
    // The temporary object lives until run returns, which covers the time in which running points
    // to it.
    if (model->type == VN_MODELTYPE_NURBS_SURFACE && model->definition)
        SurfaceDialog(model, extract != 0).run(sample);
}
