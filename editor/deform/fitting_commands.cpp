// Commands that fit a model to a curve or over a surface, reset its place there, and switch off or remove the fitting.

#include "editor/deform/fitting_commands.h"

#include <type_traits>

#include "core/deform/fitting/fitted_box.h"
#include "core/deform/selected_model.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/model/commands.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"

namespace
{
// What the commands do differently for curves and surfaces
struct OnCurve {
    using Fitting = VN_SplFitting;
    // Besides choosing messages, this lets pickCarrier hand back a model that isn't a curve.
    static constexpr bool isCurve = true;
    static constexpr VN_TrsfTarget target = VN_TRSFTARGET_CURVE_DEFORM;
    static constexpr const char *create = "To deform an object on a curve,",
                                *reset = "To reset a curve deformation,",
                                *deactivate = "To deactivate a curve deformation,",
                                *remove = "To remove a curve deformation,",
                                *noClay = "Curves can't deform meta-clay elements.",
                                *mode = "Deformation by Curve", *pick = "Select a Curve",
                                *reactivated[2] = {"Node curve deformation is being reactivated...",
                                                   "Tree curve deformation is being reactivated..."},
                                *present[2] = {"Selected model already has node curve deformation...",
                                               "Selected model already has branch curve deformation..."},
                                *unusable = "This curve has no length to lie along.";

    // Node and branch fittings are kept in separate slots, so a model can have one of both kinds
    // at once. Null means that there is none.
    static Fitting *&of(__VN_Model *model, bool branch)
    {
        return branch ? model->branchSplFit : model->nodeSplFit;
    }
    static bool carries(const __VN_Model *model)
    {
        return model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE;
    }
    // These aliases give both kinds the same names, so the templates below can call them alike.
    // fit returns false when it refuses the carrier.
    static constexpr auto fit = vn_modelFitToCurve;
    static constexpr auto place = vn_placeOnFittedCurve;
    static constexpr auto touch = VN_splineFitTouch;
};

// The counterpart of OnCurve for surfaces. The templates use both through the same member names,
// so a member they need has to be added to both.
struct OnSurface {
    using Fitting = VN_PtchFitting;
    static constexpr bool isCurve = false;
    static constexpr VN_TrsfTarget target = VN_TRSFTARGET_SURFACE_DEFORM;
    static constexpr const char *create = "To deform an object on a surface,",
                                *reset = "To reset a surface deformation,",
                                *deactivate = "To deactivate a surface deformation,",
                                *remove = "To remove a surface deformation,",
                                *noClay = "Surfaces can't deform meta-clay elements.",
                                *mode = "Deformation by Surface", *pick = "Select a Surface",
                                *reactivated[2] = {"Node surface deformation is being reactivated...",
                                                   "Branch surface deformation is being reactivated..."},
                                *present[2] = {"Selected model already has node surface deformation.",
                                               "Selected model already has branch surface deformation."},
                                *unusable = "This surface has no extent to lie on.";

    static Fitting *&of(__VN_Model *model, bool branch)
    {
        return branch ? model->branchPtchFit : model->nodePtchFit;
    }
    static bool carries(const __VN_Model *model)
    {
        return model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_NURBS_SURFACE;
    }
    static constexpr auto fit = vn_modelFitToSurface;
    static constexpr auto place = vn_placeOnFittedSurface;
    static constexpr auto touch = VN_patchFitTouch;
};
} // namespace

// Starts at the root of the model's tree, so the update isn't limited to the model itself.
static void updateDependents(__VN_Model *model)
{
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
}

// ---- Fit

// Waits for a click on a model that can carry the selected one. Where a curve is expected, but there is none, another
// model is returned. Null: the user cancels.
template <class Kind>
static __VN_Model *pickCarrier(VN_Event **event)
{
    VN_statusDisplayMessage(Kind::mode, VN_SEVERITY_MODE);
    VN_displayMouse(Kind::pick, Kind::pick, "Cancel");
    // Tells vn_pickForSelected which nodes qualify; a node without a model doesn't.
    const auto canCarry = [](const __VN_GrafNode *node) {
        const __VN_Model *model = vn_modelOf(node);
        return model && Kind::carries(model);
    };
    while (const __VN_GrafNode *node = VN_pickGrafNode(event, /*abortButtons=*/1)) {
        // Reads the view from *event, so it has to come after the pick. A suitable carrier found
        // there takes precedence over the node that was picked.
        const __VN_GrafNode *carrier =
            vn_pickForSelected(static_cast<__VN_Grafport *>((*event)->data), canCarry);
        __VN_Model *model = vn_modelOf(carrier ? carrier : node);
        // For curves, one click on some other model ends the wait, and the caller reports it. For
        // surfaces, such a click gives a message and the loop waits for another.
        if (model && (Kind::isCurve || Kind::carries(model)))
            return model;
        vn_statusNothingPicked("patch or NURBS surface");
    }
    return nullptr;
}

// Either switches an existing fitting back on or lets the user pick a carrier for a new one. The
// checks on the selected model come first, so an unsuitable one is refused before any picking
// starts.
template <class Kind>
static void fitToPicked(VN_Event **event, int branch)
{
    __VN_Model *model = vn_modelToDeform(Kind::create);
    if (!model)
        return;
    if (model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL)
        return displayStatusWarning(Kind::noClay);
    // A model with children but no points of its own has nothing to deform at node level, so the
    // user is pointed to the branch command.
    if (!branch && model->nbdef == 0 && model->son)
        return displayStatusWarning(Kind::isCurve
                                        ? "It has no points itself: choose \"Curve, Branch\"."
                                        : "It has no points itself: choose \"Surface, Branch\".");

    // branch indexes the message pairs below, so it must be exactly 0 or 1; a value of 2 becomes
    // 1.
    branch = branch != 0;
    if (auto *present = Kind::of(model, branch)) {
        if (present->active)
            return displayStatusWarning(Kind::present[branch]);
        VN_displayStatusMessage(Kind::reactivated[branch]);
        // Saved before active changes, so that the saved state still has the fitting switched off.
        // No pick is needed, since the fitting still exists.
        vn_saveDeformers();
        present->active = 1;
        updateDependents(model);
        return Kind::touch(model, branch);
    }

    __VN_Model *carrier = pickCarrier<Kind>(event);
    const bool carries = carrier && Kind::carries(carrier);
    // Saved before the fit changes the model, and skipped when the user cancels, picks an
    // unsuitable model or picks the model itself.
    if (carries && carrier != model)
        vn_saveDeformers();
    // fit is called only for a suitable carrier, so a cancelled or wrong pick doesn't count as
    // refused and gets its own treatment below.
    const bool isRefused = carries && !Kind::fit(model, carrier, branch);
    // With VN_gotcha set, another event has ended the command and is still to be handled, so the
    // status lines are left alone.
    if (!VN_gotcha)
        VN_mdlStatusMessages();
    if (carrier && !carries)
        vn_statusNothingPicked("curve");
    // Null gives no warning, an unsuitable model gives the one above, and a refused carrier gives
    // this one, worded by whether it is the model itself.
    if (isRefused)
        displayStatusWarning(carrier == model ? "A model can't be deformed by itself." : Kind::unusable);
    vn_checkScene();
}

void vn_splineFittingCreate(VN_Event **event, int branch)
{
    fitToPicked<OnCurve>(event, branch);
}

void vn_patchFittingCreate(VN_Event **event, int branch)
{
    fitToPicked<OnSurface>(event, branch);
}

// ---- Reset, deactivate, remove

// Returns the active fitting. Null: there is none, and the user was told.
template <class Kind>
static typename Kind::Fitting *activeOn(__VN_Model *model, int branch)
{
    // Callers pass on the selected model unchecked, so null is accepted here and ends the command.
    if (!model)
        return nullptr;
    auto *fitting = Kind::of(model, branch);
    // A fitting that is switched off counts as missing for reset and deactivate, but remove still
    // accepts it.
    if (fitting && fitting->active)
        return fitting;
    vn_tellMissingFitting(Kind::isCurve);
    return nullptr;
}

// Moves the model back along its carrier. The fitting itself stays, so the history gets the
// transform rather than the deformers.
template <class Kind>
static void reset(int branch)
{
    __VN_GrafNode *node = vn_nodeToDeform(Kind::reset);
    __VN_Model *model = vn_modelOf(node);
    auto *fitting = activeOn<Kind>(model, branch);
    if (!fitting)
        return;
    // Has to precede place, which changes the values being saved. The history call takes the node,
    // which is why this command asks for a node and derives the model from it.
    VN_modelSaveHistoryTransform(node, branch, /*compensate=*/0, Kind::target);
    Kind::place(fitting, model, branch);
    Kind::touch(model, branch);
}

// Keeps the fitting in its slot with active at 0. Calling the create command with the same branch
// value later finds it there and switches it on again without a pick.
template <class Kind>
static void deactivate(int branch)
{
    __VN_Model *model = vn_modelToDeform(Kind::deactivate);
    auto *fitting = activeOn<Kind>(model, branch);
    if (!fitting)
        return;
    vn_saveDeformers();
    fitting->active = 0;
    // Runs after active has changed, so that dependents are updated for the model without its
    // fitting.
    updateDependents(model);
    Kind::touch(model, branch);
}

// Works on active and inactive fittings alike, unlike reset and deactivate, because it tests the
// slot and not the active flag.
template <class Kind>
static void remove(int branch)
{
    __VN_Model *model = vn_modelToDeform(Kind::remove);
    if (!model)
        return;
    if (!Kind::of(model, branch))
        return vn_tellMissingFitting(Kind::isCurve);
    vn_saveDeformers();
    // This call is told to update the dependents itself, so updateDependents isn't called here as
    // it is in deactivate.
    VN_modelRemoveFitting(model, Kind::isCurve, branch, /*updateDependents=*/1);
    Kind::touch(model, branch);
    vn_checkScene();
}

// This and the functions below merely fix the kind; branch is passed on unchanged, and any nonzero
// value selects the branch slot.
void vn_resetSplineFitting(int branch)
{
    reset<OnCurve>(branch);
}

void vn_deactivateSplineFitting(int branch)
{
    deactivate<OnCurve>(branch);
}

void vn_removeSplineFitting(int branch)
{
    remove<OnCurve>(branch);
}

void vn_resetPatchFitting(int branch)
{
    reset<OnSurface>(branch);
}

void vn_deactivatePatchFitting(int branch)
{
    deactivate<OnSurface>(branch);
}

void vn_removePatchFitting(int branch)
{
    remove<OnSurface>(branch);
}
