// Displaces the points of the selected models at random, and changes the parametrisation of NURBS.

#include <algorithm>
#include <cstdlib>

#include "core/deform/lattice.h"
#include "core/dialog/dialog.h"
#include "core/geometry/face.h"
#include "core/geometry/jitter.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "dialogs/nurbs_parametrisation.h"
#include "dialogs/randomize.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/module.h"

// ---- Random displacement

namespace
{
// The settings of one run, filled by vn_randomizeSelection before the first model is displaced.
struct Shake {
    VN_Vector size; // twice the largest displacement
    int steps;
    int taggedOnly;
};
Shake shake; // global, as the function for NURBS points can't get it as an argument
} // namespace

// Gets its amounts from `shake`, so that must be set before this function is passed on.
static void shakePoint(double x, double y, double z, double *newX, double *newY, double *newZ)
{
    VN_Vector offset = {};
    vn_jitter(offset, shake.size, shake.steps);
    *newX = x + double(offset.x);
    *newY = y + double(offset.y);
    *newZ = z + double(offset.z);
}

// Changes one definition in place. Points of NURBS go through shakePoint; the other types have
// functions of their own that take the amounts directly.
static void shakeGeometry(VN_ModelType type, void *geometry)
{
    const int steps = shake.steps, tagged = shake.taggedOnly;
    if (type == VN_MODELTYPE_MESH) {
        VN_meshRandomize(static_cast<VN_Mesh *>(geometry), &shake.size, steps, tagged);
    } else if (type == VN_MODELTYPE_PATCH) {
        VN_patchRandomize(static_cast<VN_Patch *>(geometry), &shake.size, steps, tagged);
    } else if (type == VN_MODELTYPE_FACE) {
        VN_faceRandomize(static_cast<VN_Face *>(geometry), &shake.size, steps, tagged);
    } else if (type == VN_MODELTYPE_SPLINE) {
        VN_splineRandomize(static_cast<VN_Spline *>(geometry), &shake.size, steps, tagged);
    } else if (type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        // The curve is both source and destination, so its points are overwritten.
        VN_nurbsCrvApplyFunc2Points(curve, curve, shakePoint, tagged);
        // Chord-length knots follow the distances between the points, which have just changed, so
        // they are computed again. Uniform knots don't depend on where the points are.
        if (curve->uniformity >= VN_KNOTS_CHORD_LENGTH)
            VN_knotsCrvReparametrization(curve);
    } else if (type == VN_MODELTYPE_NURBS_SURFACE) {
        auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        // The lines belong to the old shape, so they go before the points move.
        VN_nurbsSrfDisposeLines(srf);
        VN_nurbsSrfApplyFunc2Points(srf, srf, shakePoint, tagged);
        if (srf->uniformity >= VN_KNOTS_CHORD_LENGTH)
            VN_knotsSrfReparametrization(srf);
    }
}

static bool hasPoints(const __VN_Model *model)
{
    // The count must not be 0, because shakeModel reads the current definition without checking
    // that there is one.
    return model->nbdef && (vn_modelIsSurface(model) || model->type == VN_MODELTYPE_SPLINE ||
                            model->type == VN_MODELTYPE_NURBS_CURVE);
}

static void shakeModel(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    int branch = 0;
    // A lattice takes precedence: its points are displaced, and those of the model are left alone.
    // `branch` is filled by this call and handed on to VN_latticeTouch.
    if (VN_Lattice *lattice = VN_modelLattice(model, &branch)) {
        vn_savePointsForUndo(node);
        VN_latticeRandomize(lattice, &shake.size, shake.steps, shake.taggedOnly);
        return VN_latticeTouch(model, branch);
    }
    if (!hasPoints(model))
        return displayStatusWarning("Wrong object type ...");
    vn_modelSaveHistoryPoints(node);
    // Displaces the current definition only, whereas the parametrisation below goes through all of
    // them.
    shakeGeometry(model->type, model->data[model->curdef]);
    VN_modelTouchGeometry(model);
}

int vn_randomizeSelection()
{
    using enum dialogs::randomize::Item;
    std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ONCE);
    // This list only decides whether the command can start. The work itself walks the selection
    // again with VN_WALK_ALL.
    std::erase_if(nodes, [](const __VN_GrafNode *node) { return !hasPoints(vn_modelOf(node)); });
    const bool taggedOnly = VN_glbManip.target == VN_MANIP_TAG;
    // An empty selection is reported first. Tags matter only in tag mode, where one model with
    // tagged points is enough to go on.
    const char *refusal = nodes.empty() ? "No valid item selected."
                          : taggedOnly && std::none_of(nodes.begin(), nodes.end(),
                                                       [](const __VN_GrafNode *node) {
                                                           return VN_objectIsTagged(vn_modelOf(node));
                                                       })
                              ? "There are no tagged points..."
                              : nullptr;
    if (refusal) {
        displayStatusWarning(refusal);
        return 0;
    }

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!vn_askDialog(dialog, OK, CANCEL))
        return 1;
    // The dialog asks for the largest displacement, while the size spans both directions: 3
    // becomes 6, for offsets from -3 to 3.
    const auto doubled = [=](int item) { return 2 * VN_getTexedFloat(dialog, item); };
    // The sign of the steps is dropped, so -5 means 5. The limits are symmetric, so that the
    // result also fits in 16 bits: -40000 becomes -32767 and then 32767.
    shake = {{doubled(X), doubled(Y), doubled(Z)},
             abs(std::clamp(VN_getTexedLong(dialog, STEPS), -INT16_MAX, INT16_MAX)),
             taggedOnly};
    const vn_LongWork work("Randomizing the selection");
    {
        // The block ends the history step before the messages and the check of the scene.
        const vn_HistoryStep step;
        for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
            // Models that are already done stay displaced, within the same history step.
            if (vn_isWorkStopped())
                break;
            shakeModel(node);
        }
    }
    VN_mdlStatusMessages();
    vn_checkScene();
    return 1;
}

// ---- Parametrisation

namespace
{
// Clears the pointer and the count along with the memory, so that nothing refers to the freed
// knots. setParameters then has the knots worked out again.
void dropKnots(VN_NurbsDir &dir)
{
    free(dir.knots);
    dir.knots = nullptr;
    dir.noKnots = 0;
    dir.countsBack = 0;
}

bool isTrimmed(const VN_NurbsSrf *srf)
{
    // Curves projected onto the surface count as well as trims, since both are placed by its
    // parameters.
    return srf->noTrims > 0 || srf->noProjs > 0;
}

void setParameters(VN_ModelType type, void *geometry, int uniformity)
{
    if (type == VN_MODELTYPE_NURBS_CURVE) {
        auto *curve = static_cast<__VN_NurbsCrv *>(geometry);
        curve->uniformity = uniformity;
        // Knots that follow a rule are dropped and built anew. For the non-uniform kind the
        // present ones are kept as the starting point.
        if (uniformity != VN_KNOTS_NON_UNIFORM)
            dropKnots(curve->dir);
        VN_knotsCrvReparametrization(curve);
    } else {
        auto *srf = static_cast<VN_NurbsSrf *>(geometry);
        srf->uniformity = uniformity;
        if (uniformity != VN_KNOTS_NON_UNIFORM) {
            dropKnots(srf->uDir);
            dropKnots(srf->vDir);
        }
        VN_knotsSrfReparametrization(srf);
        // Comes last, so that no lines from the old parameters are left.
        VN_nurbsSrfDisposeLines(srf);
    }
}
} // namespace

void vn_nurbsParametrization()
{
    using enum dialogs::nurbs_parametrisation::Item;
    // Changes only after OK. The dialog works on a copy, so cancelling leaves the last accepted
    // choice in place.
    static vn_Choice accepted = {PARAMETRISATIONS, /*count=*/4, /*chosen=*/3};
    // Indexed by the chosen button, so the order must match that of the dialog.
    static constexpr int uniformities[] = {VN_KNOTS_UNIFORM, VN_KNOTS_CHORD_LENGTH, VN_KNOTS_CENTRIPETAL,
                                           VN_KNOTS_NON_UNIFORM};

    // Curves drawn on a surface are placed by its parameters, so they move.
    std::vector<__VN_GrafNode *> nodes;
    bool wasTrimmed = false;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        const __VN_Model *model = vn_modelOf(node);
        // The count is tested first, as the next line reads definition 0.
        const bool isSurface = model->type == VN_MODELTYPE_NURBS_SURFACE && model->nbdef;
        if (isSurface && isTrimmed(static_cast<VN_NurbsSrf *>(model->data[0])))
            wasTrimmed = true;
        else if (isSurface || (model->type == VN_MODELTYPE_NURBS_CURVE && model->nbdef))
            nodes.push_back(node);
    }
    // With a mixed selection this is only a warning: trimmed surfaces are left out and the rest
    // goes on to the dialog. The command ends here if nothing is left.
    if (wasTrimmed)
        vn_warnUser("Surfaces with trims can't be reparameterized.");
    else if (nodes.empty())
        vn_warnUser("A NURBS curve or surface must be selected.");
    if (nodes.empty())
        return;

    vn_Choice choice = accepted;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (dialog)
        choice.show(dialog);
    const vn_ItemHandler choose = [](__VN_Dialog *shown, int item, void *data) {
        static_cast<vn_Choice *>(data)->handleClick(shown, item);
    };
    if (!vn_askDialog(dialog, OK, CANCEL, choose, &choice))
        return;
    accepted = choice;
    {
        const vn_HistoryStep step;
        for (__VN_GrafNode *node : nodes) {
            __VN_Model *model = vn_modelOf(node);
            // Saved before the loop below replaces the knots.
            VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
            int next = 0;
            // Goes through the definitions one after the other, with `next` as the place in the
            // list, until there are no more. So they all end up with the same kind of
            // parametrisation.
            while (void *geometry = VN_modelNextDefGet(model, &next))
                setParameters(model->type, geometry, uniformities[choice.chosen]);
            VN_modelTouchGeometry(model);
        }
    }
    VN_mdlStatusMessages();
    vn_checkScene();
}
