/*
 * Lets the user delete trim curves or projected curves of a NURBS surface one by one, with undo
 * and redo inside the dialog. The command checks the selection, finds the curve under the click
 * and hands its index to the dialog. Each deletion is made on a copy of the surface and then
 * copied to all shapes of the model, after which the list and the polylines on the surface are
 * built afresh. The dialog counts its own history steps, so that Cancel can take back just these.
 */
#include "core/anim/updlist.h"
#include "core/construction/live_surface.h"
#include "core/construction/live_trim.h"
#include "core/construction/surface_of_curves.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/delete_trim_curves.h"
#include "draw/geometry.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/geometry/trim/trim_command.h"
#include "editor/ui/dialog.h"
#include "editor/view/pick.h"

namespace
{
using enum dialogs::delete_trim_curves::Item;

class DeleteDialog
{
  public:
    DeleteDialog(__VN_GrafNode *selected, surfaceOpType kind)
        : node(selected), model(vn_modelOf(selected)), kind(kind)
    {
    }
    void run(int chosen); // chosen: index of a curve, or -1

  private:
    // Not stored, as an undo replaces the geometry of the model
    VN_NurbsSrf *surface() const { return static_cast<VN_NurbsSrf *>(model->definition); }
    void listCurves(int chosen);
    void choose(int index);
    void remove();
    void replay(bool redo);

    __VN_GrafNode *const node;
    __VN_Model *const model;
    const surfaceOpType kind;
    __VN_Dialog *dialog = nullptr;
    // The pointers dangle as soon as vn_showDrawnCurves() replaces the polylines, so listCurves()
    // has to follow before they are used again.
    std::vector<__VN_NurbsCrv *> curves; // owned by the surface, which shows them
    vn_CurveNames names;
    int highlighted = -1;
    int deleted = 0, undone = 0; // steps that can be undone, and redone
};
} // namespace

void DeleteDialog::listCurves(int chosen)
{
    // The rows are taken out of the dialog first, since it refers to their memory.
    names.clear(dialog, LIST);
    curves = vn_listDrawnCurves(surface(), kind);
    vn_showDrawnCurves(surface(), curves);
    names.add(kind, int(curves.size()), /*selected=*/false);
    // The polylines are new and none of them is highlighted, so the index of the former one must
    // not make choose() return early.
    highlighted = -1;
    if (chosen >= 0 && chosen < int(curves.size())) {
        names.entries[size_t(chosen)].selected = 1;
        choose(chosen);
    }
    names.show(dialog, LIST);
}

void DeleteDialog::choose(int index)
{
    if (index == highlighted)
        return;
    // Without a chosen row, the former curve is switched off. Otherwise the exclusive flag lets
    // the new curve replace it in one call.
    if (index < 0)
        VN_nurbsSrfHighlightTrimCurve(surface(), highlighted, /*on=*/0, /*exclusive=*/1);
    else
        VN_nurbsSrfHighlightTrimCurve(surface(), index, /*on=*/1, /*exclusive=*/1);
    highlighted = index;
}

void DeleteDialog::remove()
{
    const int index = VN_getTexviewSel(dialog, LIST);
    if (index < 0)
        return;

    // Work on a copy, so that nothing has changed if this fails.
    vn_historyNextStep();
    const int saved = VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    vn_NurbsSrfPtr changed;
    const bool isLive = vn_trimIsLive(model);
    if (isLive) {
        // On a surface that follows another, the curve comes from a relation, so the removal goes
        // through the relation. A null result means that the curve belongs to the source.
        changed.reset(vn_trimRemoveCurve(model, kind, *curves[size_t(index)]));
        if (!changed)
            return displayStatusWarning("The source surface has this curve: delete it there.");
    } else {
        changed.reset(VN_nurbsSrfCopy(surface()));
        // The trim list leaves out the border, so the index counts within the listed polylines,
        // and these are passed along with it.
        const bool isDone = changed && (kind == surfaceOpTrim
                                            ? VN_nurbsNoBorderTrimDelete(changed.get(), curves.data(), index)
                                            : VN_nurbsProjectedCurveDelete(changed.get(), index));
        if (!isDone)
            return VN_displayStatusError("Internal error, operation not performed.");
    }

    // The polylines go before the geometry is replaced. From here until listCurves(), the pointers
    // in `curves` are invalid.
    vn_showDrawnCurves(surface(), {});
    deleted += saved;
    // A new deletion ends the chance to redo the steps undone before it.
    undone = 0;
    vn_copyDrawnCurves(model, *changed, kind);
    if (isLive)
        vn_rememberSurface(model);
    listCurves(/*chosen=*/-1);
}

void DeleteDialog::replay(bool redo)
{
    // A step moves from one counter to the other. After two deletions and one undo both are 1; a
    // redo makes them 2 and 0. The test for 0 keeps the dialog from undoing work done before it
    // was opened.
    int &from = redo ? undone : deleted, &to = redo ? deleted : undone;
    if (from == 0)
        return;
    vn_showDrawnCurves(surface(), {});
    if (VN_historyUndoRedo(redo)) {
        --from;
        ++to;
    }
    // The list is rebuilt even if the history call failed, because the polylines were removed
    // above.
    listCurves(/*chosen=*/-1);
}

void DeleteDialog::run(int chosen)
{
    // Cancel needs this copy, so the dialog isn't opened if it can't be made.
    const vn_NurbsSrfPtr initial(VN_nurbsSrfCopy(surface()));
    dialog = initial ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;

    VN_setTitle(dialog, kind == surfaceOpTrim ? "Delete trim curves" : "Delete projection curves");
    listCurves(chosen);
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        if (item == LIST)
            choose(VN_getTexviewSel(dialog, LIST));
        else if (item == DELETE)
            remove();
        else if (item == UNDO || item == REDO)
            replay(item == REDO);
    }

    // The dialog must let go of the rows, and the surface of its polylines, before the undo below
    // can replace the geometry.
    names.clear(dialog, LIST);
    vn_showDrawnCurves(surface(), {});
    if (item == CANCEL) {
        while (deleted > 0 && VN_historyUndoRedo(VN_UNDO)) // also restores removed relations
            --deleted;
        // The undo loop ends early if a step fails; copying the initial curves brings them back in
        // that case too.
        vn_copyDrawnCurves(model, *initial, kind);
        vn_rememberSurface(model);
    }
    VN_dialogClose(dialog);
    if (item == OK)
        VN_updateGeometryRelation(); // other models may follow the changed surface
}

// ---- The command

void VN_nurbsDelTrimOrProj(VN_Event *event, surfaceOpType kind)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (list->multiSelect)
        return VN_systemNotice("To delete a trim curve,", "you must be in single selection mode.", "");
    __VN_GrafNode *node = list->lastSelected;
    __VN_Model *model = vn_modelOf(node);
    if (!model || !node->selected || model->type != VN_MODELTYPE_NURBS_SURFACE || !model->definition)
        return displayStatusWarning("A NURBS surface must be selected.");

    auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
    const bool isTrim = kind == surfaceOpTrim;
    // This test keeps the dialog from opening with an empty list.
    if ((isTrim ? srf->noTrims : srf->noProjs) < 1)
        return vn_surfaceMessage(isTrim ? "No trimmed curves on surface." : "No projected curves on surface.",
                                 VN_SEVERITY_WARNING);
    int hit = 0;
    if (!VN_graflistHitSelectionOnGrafNode(static_cast<__VN_Grafport *>(event->data), &hit, node))
        return displayStatusWarning("You must pick on the selected surface.");

    int line = VN_LINE_NONE, curve = -1;
    double unused = 0;
    VN_nurbsSrfIndHit(srf, hit, /*alongLine=*/0, &line, &curve, &unused);
    // The click may have hit another kind of line, whose index means nothing in this list. Then -1
    // opens the dialog without a chosen row.
    DeleteDialog(node, kind).run(line == (isTrim ? VN_LINE_TRIM : VN_LINE_PROJECTED) ? curve : -1);
    vn_checkScene();
}
