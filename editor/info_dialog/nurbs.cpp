// The pages of NURBS curves and surfaces

#include <optional>
#include <stdlib.h>

#include <string>
#include <utility>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/temporary_value.h"
#include "dialogs/nurbs_curve_information.h"
#include "dialogs/nurbs_surface_information.h"
#include "dialogs/trimmed_nurbs_surface_information.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/info_dialog/capping.h"
#include "editor/info_dialog/page.h"
#include "editor/ui/event.h"

std::string vn_orderName(const VN_NurbsDir &direction)
{
    // The order of a NURBS direction is its degree plus one, and the table starts at degree 1.
    // Order 4 gives degree 3 and entry 2 of the table; order 8 gives degree 7, which has no entry
    // and is shown as "7".
    const int degree = direction.order - 1;
    return degree >= 1 && degree <= 6 ? VN_NURBS_ORDER_NAME[degree - 1] : std::to_string(degree);
}

static const char *knotsName(int uniformity)
{
    // Values outside 0 to 4 have no entry in the table and leave the item blank.
    return uniformity >= 0 && uniformity < 5 ? NURBS_KNOTS_NAME[uniformity] : "";
}

// ---- Curves

void vn_dialogNurbsCrvInfo(__VN_GrafNode *node)
{
    using enum dialogs::nurbs_curve_information::Item;
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::nurbs_curve_information::Item>();
    __VN_Model *model = vn_modelOf(node);
    const auto *curve = static_cast<const __VN_NurbsCrv *>(model->definition);
    vn_InfoPage page(items, node, /*triangles=*/-1);
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    VN_setItemTitle(dialog, TYPE, "NURBS");
    VN_setItemTitle(dialog, POINTS, std::to_string(curve->dir.noPoints).c_str());
    VN_setItemTitle(dialog, CLOSED, curve->dir.closed ? "yes" : "no");
    VN_setItemTitle(dialog, ORDER, vn_orderName(curve->dir).c_str());
    VN_setItemTitle(dialog, KNOTS, knotsName(curve->uniformity));
    VN_setTexed(dialog, STEPS, std::to_string(curve->noStep).c_str());
    // Kept from the time the field was filled, so that only a change of the field counts. If the
    // model's steps change while the page is open, an untouched field doesn't overwrite them. It
    // also avoids reading `curve` after the loop, when the geometry may have been replaced.
    const int before = curve->noStep;
    while (page.next()) {
    }
    // The dialog is closed by now, but its items still hold what was typed. A stored 0 would be
    // read back as 1 here and so count as a change.
    const int steps = vn_typedCount(dialog, STEPS);
    if (!page.accepted || steps == before)
        return;

    // The history must be saved before the loop writes the new steps, or undoing would bring back
    // the new value.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    // A model can have several definitions. The iterator starts at 0 and is advanced by the call,
    // which returns null after the last one, so that all of them get the same steps.
    int iterator = 0;
    while (auto *shape = static_cast<__VN_NurbsCrv *>(VN_modelNextDefGet(model, &iterator)))
        shape->noStep = steps;
    VN_modelTouchGeometry(model);
}

// ---- Surfaces

using enum dialogs::nurbs_surface_information::Item;
using dialogs::trimmed_nurbs_surface_information::CURVES,
    dialogs::trimmed_nurbs_surface_information::EDIT_CURVE;

static void showSteps(__VN_Dialog *dialog, const VN_NurbsSrf &srf)
{
    // The item for v directly follows that for u. The other paired items of this page rely on the
    // same numbering.
    VN_setTexed(dialog, STEPS, std::to_string(srf.uNoStep).c_str());
    VN_setTexed(dialog, STEPS + 1, std::to_string(srf.vNoStep).c_str());
}

using Steps = std::pair<int, int>; // in u and v

static Steps typedSteps(__VN_Dialog *dialog)
{
    return {vn_typedCount(dialog, STEPS), vn_typedCount(dialog, STEPS + 1)};
}

static void showTriangles(__VN_Dialog *dialog, VN_NurbsSrf *srf, const __VN_GrafNode &node, Steps steps)
{
    if (node.selected == VN_SELECTED_HEAD) // the triangles of the whole branch are shown
        return;
    // The number is counted from the steps stored in the surface, so the typed ones are put there
    // for the count. Both values need names: unnamed temporaries would end before the count is
    // made.
    const TemporaryValue u(srf->uNoStep, steps.first), v(srf->vNoStep, steps.second);
    VN_setItemTitle(dialog, TRIANGLES, std::to_string(VN_nurbsSrfNoTriangles(srf)).c_str());
}

static void showSurface(__VN_Dialog *dialog, const VN_NurbsSrf &srf)
{
    // Index 0 stands for u and 1 for v, here, in `lines` and in the offsets added to the item
    // numbers.
    const VN_NurbsDir *const directions[] = {&srf.uDir, &srf.vDir};
    const int lines[] = {srf.uCurveDraw, srf.vCurveDraw};
    for (int i = 0; i < 2; ++i) {
        VN_setItemTitle(dialog, SURFACE_POINTS + i, std::to_string(directions[i]->noPoints).c_str());
        VN_setItemTitle(dialog, SURFACE_CLOSED + i, directions[i]->closed ? "yes" : "no");
        VN_setItemTitle(dialog, ORDERS + i, vn_orderName(*directions[i]).c_str());
        VN_setTexed(dialog, LINES + i, std::to_string(lines[i]).c_str());
    }
    VN_setItemTitle(dialog, PARAMETRISATION, knotsName(srf.uniformity));
    showSteps(dialog, srf);
}

namespace
{
// Shows the curves on a surface, in the dialog's list and on the surface, while the page is open.
class DrawnCurves
{
  public:
    // Fills the list with the trimming curves first and the projected ones after them, the order
    // in which chosenOf() reads a row. The button for editing starts greyed, as no curve has been
    // chosen yet.
    DrawnCurves(__VN_Dialog *dialog, __VN_GrafNode *node)
        : dialog(dialog), node(node), model(vn_modelOf(node))
    {
        VN_NurbsSrf *srf = surface();
        std::vector<__VN_NurbsCrv *> curves;
        int count = 0;
        __VN_NurbsCrv **trims = VN_nurbsSrfGetTrimCrv(srf, &count);
        names.add(surfaceOpTrim, collect(&curves, trims, count), /*selected=*/false);
        // Reset so that the number of trimming curves isn't taken for that of the projected ones
        // if the next call leaves it as it is.
        count = 0;
        __VN_NurbsCrv **projected = VN_nurbsSrfGetProjCrv(srf, &count);
        names.add(surfaceOpProject, collect(&curves, projected, count), /*selected=*/false);
        vn_showDrawnCurves(srf, curves);
        names.show(dialog, CURVES);
        VN_setStateGhost(dialog, EDIT_CURVE, 1);
    }
    // Takes the curves off every definition of the model, not just the one they were drawn on,
    // since model->definition may point to another one by now.
    ~DrawnCurves()
    {
        names.clear(dialog, CURVES);
        int iterator = 0; // the shape may have changed since
        while (auto *shape = static_cast<VN_NurbsSrf *>(VN_modelNextDefGet(model, &iterator)))
            vn_showDrawnCurves(shape, {});
    }
    DrawnCurves(const DrawnCurves &) = delete;

    void choose()
    {
        VN_nurbsSrfHighlightTrimCurve(surface(), chosen(), /*on=*/1, /*exclusive=*/1);
        // Without a chosen row, chosen() is -1 and the button is greyed.
        VN_setStateGhost(dialog, EDIT_CURVE, chosen() < 0);
    }
    void edit()
    {
        const VN_NurbsCompCrv *composite = chosenOf(surface());
        if (!composite)
            return;
        // Saved before the steps are asked for, so that the history holds the curves as they were.
        // Nothing is saved if no curve is chosen.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        for (int i = 0; i < composite->count; ++i)
            vn_askCurveSteps(model, composite->curves[i]);

        int iterator = 0; // the surface that is shown may be a deformed copy
        while (auto *shape = static_cast<VN_NurbsSrf *>(VN_modelNextDefGet(model, &iterator))) {
            const VN_NurbsCompCrv *same = chosenOf(shape);
            // The same row is looked up in each definition. One that has no such row gives null
            // and is skipped, and where the numbers of curves differ only those that both have are
            // copied.
            for (int i = 0; same && i < std::min(same->count, composite->count); ++i)
                same->curves[i]->noStep = composite->curves[i]->noStep;
            // Set on every definition, including those in which no matching curve was found.
            shape->flags |= VN_NURBS_CHANGED;
        }
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    }

  private:
    __VN_Dialog *dialog;
    __VN_GrafNode *node;
    __VN_Model *model;
    vn_CurveNames names;

    VN_NurbsSrf *surface() const { return static_cast<VN_NurbsSrf *>(model->definition); }

    // Moves the curves that aren't null into `all`, and frees their array. Returns their number.
    static int collect(std::vector<__VN_NurbsCrv *> *all, __VN_NurbsCrv **curves, int count)
    {
        int collected = 0;
        for (int i = 0; curves && i < count; ++i)
            if (curves[i]) {
                curves[i]->flags |= VN_NURBS_PLAIN;
                all->push_back(curves[i]);
                ++collected;
            }
        free(curves);
        return collected;
    }
    int chosen() const { return VN_getTexviewSel(dialog, CURVES); } // row, or -1
    const VN_NurbsCompCrv *chosenOf(const VN_NurbsSrf *srf) const // null: none is chosen
    {
        // Rows count through the trimming curves and go on with the projected ones. With 3
        // trimming curves, row 2 is trims[2] and row 4 is projs[1]. If no row is chosen, trim is
        // -1 and projected is negative too, so the result is null.
        const int trim = chosen(), projected = trim - srf->noTrims;
        if (trim >= 0 && trim < srf->noTrims)
            return srf->trims[trim];
        return projected >= 0 && projected < srf->noProjs ? srf->projs[projected] : nullptr;
    }
};
} // namespace

void vn_dialogNurbsSrfInfo(__VN_GrafNode *node)
{
    static constexpr vn_InfoItems plain = vn_infoItems<dialogs::nurbs_surface_information::Item>();
    // The same item numbers are used with another dialog, so the items of the frame must have
    // equal numbers in both dialogs.
    static constexpr vn_InfoItems withCurves = [] {
        vn_InfoItems items = plain;
        items.dialog = dialogs::trimmed_nurbs_surface_information::DIALOG;
        return items;
    }();
    __VN_Model *model = vn_modelOf(node);
    auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
    const bool hasCurves = srf->noTrims > 0 || srf->noProjs > 0;
    // The page keeps a reference to the items it is given, which is why both sets are static: they
    // must outlive the page.
    vn_InfoPage page(hasCurves ? withCurves : plain, node, VN_nurbsSrfNoTriangles(srf));
    __VN_Dialog *dialog = page.dialog;
    if (!dialog)
        return;

    showSurface(dialog, *srf);
    // The order is u start, u end, v start, v end. The array of pointers that writes the caps back
    // below must keep to it.
    vn_CappingItems capping(CAPPING, {srf->uStartCap, srf->uEndCap, srf->vStartCap, srf->vEndCap},
                            srf->uDir.closed, srf->vDir.closed);
    capping.show(dialog);
    {
        // The block ends the life of `curves` once the loop is over, whether the page was accepted
        // or cancelled, so the drawn curves are gone before the surface is changed below.
        std::optional<DrawnCurves> curves;
        if (hasCurves)
            curves.emplace(dialog, node);
        // Read from the fields rather than from the surface, so that it has the same limits as the
        // values it is compared with.
        Steps shownSteps = typedSteps(dialog); // for which the number of triangles is shown
        while (const int item = page.next()) {
            const bool isDouble = VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE;
            srf = static_cast<VN_NurbsSrf *>(model->definition); // the geometry may have been replaced
            // The render setup can change the steps of the surface. Showing them again keeps the
            // old numbers in the fields from overwriting them on OK, and lets the comparison below
            // notice the change.
            if (item == RENDER_SETUP)
                showSteps(dialog, *srf);
            capping.click(dialog, item);
            if (curves && item == CURVES)
                curves->choose();
            // A double click on the list first passes through choose() above, so the curve is
            // highlighted before its steps are asked for.
            if (curves && (item == EDIT_CURVE || (item == CURVES && isDouble)))
                curves->edit();
            // Counts again only if the steps differ from those of the last count. If (8, 8) was
            // shown and v is now 12, the pair (8, 12) is counted and remembered in the same call.
            if (const Steps typed = typedSteps(dialog); typed != shownSteps)
                showTriangles(dialog, srf, *node, shownSteps = typed);
        }
    }
    // Cancelling drops what was typed on this page, but not the curve steps set through edit(),
    // which were applied at once with their own history.
    if (!page.accepted)
        return;

    srf = static_cast<VN_NurbsSrf *>(model->definition);
    const int lines[] = {vn_typedCount(dialog, LINES), vn_typedCount(dialog, LINES + 1)};
    const int steps[] = {vn_typedCount(dialog, STEPS), vn_typedCount(dialog, STEPS + 1)};
    // Compared with the current definition only, but a difference in one value writes all of them
    // to every definition.
    const bool changed = capping.changed() || lines[0] != srf->uCurveDraw || lines[1] != srf->vCurveDraw ||
                         steps[0] != srf->uNoStep || steps[1] != srf->vNoStep;
    if (changed) {
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        int iterator = 0;
        while (auto *shape = static_cast<VN_NurbsSrf *>(VN_modelNextDefGet(model, &iterator))) {
            shape->uCurveDraw = lines[0];
            shape->vCurveDraw = lines[1];
            shape->uNoStep = steps[0];
            shape->vNoStep = steps[1];
            // If the caps weren't touched, each definition keeps its own, which may differ from
            // those shown.
            if (!capping.changed())
                continue;
            int16_t *const caps[] = {&shape->uStartCap, &shape->uEndCap, &shape->vStartCap, &shape->vEndCap};
            for (size_t i = 0; i < 4; ++i)
                *caps[i] = int16_t(capping.caps[i]);
            // Runs after the new caps are stored in this definition.
            capping.eachSide([&](int side) { VN_nurbsSrfForceCapping(shape, side, VN_CAP_AT_MEAN); });
        }
        VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    }
    // Runs after every OK, even if no value of the surface changed.
    vn_checkScene();
}
