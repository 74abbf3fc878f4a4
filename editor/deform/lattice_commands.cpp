// Commands that put models into lattices, and set, reset and remove lattices.

#include <algorithm>
#include <array>
#include <string>

#include "core/deform/lattice.h"
#include "core/deform/selected_model.h"
#include "core/dialog/dialog.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/lattice.h"
#include "dialogs/lattice_information.h"
#include "editor/deform/lattice_commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/spreadsheet.h"

// Returns the first lattice of the model, active or not; null: it has none.
static VN_Lattice *firstLattice(const __VN_Model *model, bool branch)
{
    // Both the count and the array are tested before the first entry is read, so a model whose
    // array is null counts as having no lattice.
    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    return (branch ? model->nbBranchLat : model->nbNodeLat) > 0 && lattices ? lattices[0] : nullptr;
}

// Callers run this after they have written the fields of a lattice. The dependency update starts
// at the root of the model's hierarchy, not at the model itself, and the lattice is touched after
// that.
static void applyChange(__VN_Model *model, bool branch)
{
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    VN_latticeTouch(model, branch);
}

// ---- Dialogs

namespace
{
// Interpolation along each axis, chosen by a pair of buttons
struct Interpolations {
    std::array<vn_Choice, 3> axes;

    // The six buttons must have consecutive item numbers, two for each axis: with a first item of
    // 10, x has 10 and 11, y has 12 and 13, z has 14 and 15.
    explicit Interpolations(int firstItem) : axes{{{firstItem, 2}, {firstItem + 2, 2}, {firstItem + 4, 2}}} {}
    void show(__VN_Dialog *dialog) const
    {
        for (const vn_Choice &axis : axes)
            axis.show(dialog);
    }
    // Static, with its object passed through `data`, so that it can be handed to vn_askDialog as a
    // callback. Every axis is offered the click, because the item number alone tells whose button
    // it is.
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        for (vn_Choice &axis : static_cast<Interpolations *>(data)->axes)
            axis.handleClick(dialog, item);
    }
    // The index of the chosen button is cast straight to the enum, so the two buttons of an axis
    // must stand in the order of the enum's values.
    VN_LatInterp operator[](int axis) const { return VN_LatInterp(axes[axis].chosen); }
};
} // namespace

// Asks for cells and interpolations, builds a lattice around the model and puts the model into it.
// Every way out before vn_saveDeformers leaves the model as it was.
static void createLattice(__VN_Model *model, bool branch)
{
    using enum dialogs::lattice::Item;
    // Keeps the last accepted choice between calls. The dialog edits a copy, so a cancelled dialog
    // doesn't change what the next one starts with.
    static Interpolations remembered(INTERPOLATION);
    Interpolations interpolations = remembered;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    interpolations.show(dialog);
    if (!vn_askDialog(dialog, CREATE, CANCEL, Interpolations::click, &interpolations))
        return;

    remembered = interpolations;
    int cells[3];
    VN_LatInterp kinds[3];
    for (int axis = 0; axis < 3; ++axis) {
        // A typed 0 or negative number becomes 1, the smallest lattice: one cell along an axis,
        // with a point at either end.
        cells[axis] = std::max(1, VN_getTexedLong(dialog, CELLS + axis));
        kinds[axis] = interpolations[axis];
    }
    // Null is handled before anything is saved or attached, so a refused size only costs the user
    // a message.
    VN_Lattice *lattice = vn_latticeAround(model, branch, cells, kinds);
    if (!lattice)
        return displayStatusWarning("A lattice can't have that many subdivisions.");
    // The points of a lattice around a flat model lie behind each other, so a single one may not move the model.
    const VN_Vector size = lattice->boxMax - lattice->boxMin;
    // The limit lies a little above 0.01 because the subtraction of two floats rarely gives
    // exactly that. A side of 0.01 counts as flat, one of 0.02 doesn't. One flat side is enough.
    const bool isFlat = std::min({size.x, size.y, size.z}) < 0.011f; // the box gets flat sides of 0.01
    // Has to come before the model gets its lattice, so that the state without it is what is
    // saved.
    vn_saveDeformers();
    vn_modelPutIntoLattice(model, branch, lattice);
    vn_checkScene();
    if (isFlat)
        displayStatusWarning("It's flat: tag its lattice's points by a rectangle.");
}

// Has three outcomes: a model without a lattice goes through the creation dialog, an inactive
// lattice is switched on again without any dialog, and an active one only causes a warning.
void vn_dialogGetLattice(int branch)
{
    __VN_Model *model = vn_modelToDeform("To create a lattice,");
    if (!model)
        return;
    // Only the node lattice is refused here. A branch lattice covers the whole hierarchy, so it
    // makes sense on a model that has no points of its own.
    if (model->type == VN_MODELTYPE_NULL && !branch)
        return displayStatusWarning("It has no points itself: choose \"Lattice, Branch\".");
    if (model->type == VN_MODELTYPE_META_SYSTEM || model->type == VN_MODELTYPE_METABALL)
        return displayStatusWarning("Meta clay elements are not supported by lattice.");

    VN_Lattice *present = firstLattice(model, branch);
    if (!present)
        return createLattice(model, branch);
    if (present->active)
        return displayStatusWarning(branch ? "Selected model already has branch lattice..."
                                           : "Selected model already has local lattice...");
    VN_displayStatusMessage(branch ? "Branch lattice is being reactivated..."
                                   : "Local lattice is being reactivated...");
    vn_saveDeformers();
    // Only the flag changes: the lattice comes back with the points and interpolations it had when
    // it was switched off.
    present->active = 1;
    applyChange(model, branch);
}

// Shows the size, kind, state and interpolations of the first lattice, and lets the user edit the
// last two. The edits go into a local copy, which is written to the lattice only after Apply.
void vn_dialogInfoLattice(int branch)
{
    using enum dialogs::lattice_information::Item;
    __VN_Model *model = vn_modelToDeform("To get info on a lattice,");
    if (!model)
        return;
    VN_Lattice *lattice = firstLattice(model, branch);
    if (!lattice)
        return vn_tellMissingLattice(branch);
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    struct Settings {
        int active;
        Interpolations interpolations{INTERPOLATION};
    } settings = {lattice->active != 0};
    // Pointers to the three fields let one loop over the axes read them here, and another write
    // them back after Apply.
    VN_LatInterp *const kinds[3] = {&lattice->interpX, &lattice->interpY, &lattice->interpZ};
    const int points[3] = {lattice->nx, lattice->ny, lattice->nz};
    for (int axis = 0; axis < 3; ++axis) {
        // The comparison gives the button index: 0 for linear, 1 otherwise. It is the reverse of
        // the cast in Interpolations::operator[].
        settings.interpolations.axes[axis].chosen = *kinds[axis] != VN_LATINTERP_LINEAR;
        // The lattice counts points but the dialog shows cells, which are one fewer: 4 points
        // along an axis are shown as 3.
        VN_setItemTitle(dialog, CELLS + axis, std::to_string(points[axis] - 1).c_str());
    }
    settings.interpolations.show(dialog);
    VN_setItemTitle(dialog, KIND, branch ? "Branch" : "Node");
    VN_setStateItem(dialog, ACTIVE, settings.active);

    // Captures nothing, so it can serve as a plain function like Interpolations::click. The copy
    // being edited reaches it through `data`.
    const auto click = [](__VN_Dialog *clicked, int item, void *data) {
        auto *edited = static_cast<Settings *>(data);
        if (item == ACTIVE)
            VN_setStateItem(clicked, ACTIVE, edited->active = !edited->active);
        Interpolations::click(clicked, item, &edited->interpolations);
    };
    if (!vn_askDialog(dialog, APPLY, CANCEL, click, &settings))
        return;

    // Saves before the first write, so that the old flag and interpolations are what is saved.
    vn_saveDeformers();
    lattice->active = int16_t(settings.active);
    for (int axis = 0; axis < 3; ++axis)
        *kinds[axis] = settings.interpolations[axis];
    applyChange(model, branch);
}

// ---- Without a dialog

void vn_resetLattice(int branch)
{
    // Asks for the node and not just the model, because the history call below takes a node.
    __VN_GrafNode *node = vn_nodeToDeform("To reset a lattice,");
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;
    VN_Lattice *lattice = branch ? VN_modelTreeLattice(model) : VN_modelNodeLattice(model);
    if (!lattice)
        return vn_tellMissingLattice(branch);

    // Saves just the geometry of the lattices of this kind, where the other commands here call
    // vn_saveDeformers. It must precede the reset, which overwrites that geometry.
    VN_modelSaveHistoryGeometry(node, branch ? VN_GEOTARGET_BRANCH_LATTICES : VN_GEOTARGET_NODE_LATTICES);
    VN_latticeReset(lattice);
    VN_latticeTouch(model, branch);
}

void vn_deactivateLattice(int branch)
{
    __VN_Model *model = vn_modelToDeform("To deactivate a lattice,");
    if (!model)
        return;
    VN_Lattice *lattice = branch ? VN_modelTreeLattice(model) : VN_modelNodeLattice(model);
    if (!lattice)
        return vn_tellMissingLattice(branch);
    vn_saveDeformers();
    // The lattice stays in the model, so vn_dialogGetLattice can find it and switch it on again.
    lattice->active = 0;
    applyChange(model, branch);
}

void vn_removeLattice(int branch)
{
    __VN_Model *model = vn_modelToDeform("To remove a lattice,");
    if (!model)
        return;
    // firstLattice also finds inactive lattices, so a lattice can be removed without being
    // reactivated first.
    if (!firstLattice(model, branch))
        return vn_tellMissingLattice(branch);
    vn_saveDeformers();
    // The removal is itself told to update the dependents, so only the touch follows here and not
    // the whole of applyChange.
    VN_modelRemoveLattice(model, branch, /*updateDependents=*/1);
    VN_latticeTouch(model, branch);
    vn_checkScene();
}
