// Mirrors the selected models, and aligns models with each other.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "core/construction/surface_frame.h"
#include "core/database/settings.h"
#include "core/deform/metaball.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/mirror.h"
#include "core/model/mirror_looks.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/alignment.h"
#include "dialogs/symmetry_plane.h"
#include "editor/geometry/model_command.h"
#include "editor/model/duplicate.h"
#include "editor/model/duplicate/copy_in_scene.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/module.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

// ---- Mirror images

// Gets the plane ax + by + cz = d. Returns false if a, b and c are all 0.
static bool planeOf(const float (&equation)[4], VN_Plane *plane)
{
    *plane = {VN_origin, {equation[0], equation[1], equation[2]}};
    // Looks for an axis that the plane crosses, and takes the crossing as its point: x + 2z = 6
    // gives (0, 0, 3). Coefficients up to 0.0001 count as 0, as dividing by them would put the
    // point extremely far away.
    for (const int axis : {2, 1, 0})
        if (std::fabs(equation[axis]) > 0.0001f) {
            (&plane->point.x)[axis] = equation[3] / equation[axis];
            return true;
        }
    return false;
}

// Instances show points that aren't mirrored. So they keep the original textures, not the mirrored ones of their
// parents.
static void keepPicturesOfInstances(__VN_Model *source, __VN_Model *image)
{
    // Walks both branches in step, which relies on the image having its parts in the same order as
    // the source. It stops when either one ends.
    __VN_Model *part = VN_modelNextSon(image, nullptr), *original = VN_modelNextSon(source, nullptr);
    for (; part && original;
         part = VN_modelNextSon(image, part), original = VN_modelNextSon(source, original))
        if (part->role == VN_ALGO_INSTANCE)
            vn_keepInherited(part, original->father, VN_glbDuplic.materialDup);
}

// Returns the mirror image. Null: there is none.
static __VN_Model *mirror(__VN_GrafNode *node, VN_Plane plane)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *source = vn_modelOf(node);
    // A selected head stands for its whole branch; otherwise only the node itself is mirrored.
    const bool isBranch = node->selected == VN_SELECTED_HEAD;
    // This refusal and the next come before anything is changed, so a refused node stays selected
    // as it was.
    if (!VN_skeValidateCopyDelete(source, node->selected)) {
        displayStatusWarning("A part of a chain cannot be symmetrised");
        return nullptr;
    }
    if (const __VN_Model *instance = vn_unmirrorableInstance(source, isBranch)) {
        vn_printMessage(VN_SEVERITY_WARNING, "The instance \"%s\" can't be mirrored: expand it first",
                        instance->name);
        return nullptr;
    }

    const vn_CopiedBranch copied = {source};
    // The classical method may replace this pointer by a branch that includes the ancestors.
    // Whether it still equals `source` tells below which case applies.
    __VN_Model *withAncestors = source;
    __VN_Model *image = VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL
                            ? VN_classicModelSymmetry(&withAncestors, &plane, isBranch, copied)
                            : VN_modelSymmetry(source, &plane, isBranch, copied);
    if (!image)
        return nullptr;
    // The selection passes from the source to its image. The caller therefore has to read the
    // node's state before it calls this function.
    VN_unselectGrafnode(list, node);
    __VN_GrafNode *added = VN_graflistAddData(list, image, VN_GRAF_MODEL, VN_ADD_SELECTED);
    __VN_Model *part = image; // the image of the source itself
    // With ancestors, `image` is the copy of the topmost one. One step down for each ancestor of
    // the source leads to its own image: with a father and a grandfather, that is two steps.
    if (withAncestors != source) {
        for (const __VN_Model *above = source->father; above; above = above->father)
            part = part->son;
        // Needed only while the image was made, so it goes once `part` has been found.
        VN_modelDispose(&withAncestors, VN_WITHOUT_BROTHERS);
    }
    // These steps pair the source with its own image, hence `part` and not `image`, which may be
    // an ancestor's copy. The renaming takes the whole of the new branch.
    VN_copyInstanceRelation(source, part, /*siblings=*/0);
    vn_CopiedTogether together;
    VN_modelCopyFromSetup(source, part, copied, together);
    vn_modelMirrorCopied(source, part, &plane);
    VN_modelRename(image, /*recurse=*/1, /*newChain=*/1);

    // The image of a metaball joins the system of the original, without moving. If there is no
    // system, or it has no node in the list, the image stays where it is.
    if (image->type == VN_MODELTYPE_METABALL && source->definition) {
        __VN_Model *system = VN_metaballGetParentSystem(static_cast<VN_Metaball *>(source->definition));
        if (__VN_GrafNode *father = system ? VN_findGlData(list, system, VN_GRAF_MODEL) : nullptr)
            vn_modelJoinInPlace(father, added);
    }
    // The image isn't a son of the source's father, so what the source inherits from there must be
    // given to it explicitly.
    if (VN_glbDuplic.materialDup || VN_glbDuplic.materialShr) {
        vn_keepInherited(image, vn_modelOf(node)->father, VN_glbDuplic.materialDup);
        if (VN_glbManip.scalingMethod != VN_SCALING_CLASSICAL)
            keepPicturesOfInstances(source, image);
    }
    if (vn_branchHasLattice(image))
        VN_modelUpdateDependency(image, nullptr);
    return image;
}

// Returns 0 if nothing is selected or the equation is invalid, and 1 otherwise, even if the user
// cancels.
int vn_symmetrySelection()
{
    using enum dialogs::symmetry_plane::Item;
    constexpr int byEquation = 3; // index in PLANES
    static vn_Choice choice = {PLANES, /*count=*/4};
    // Collected before the loop, as mirror() changes the selection and adds nodes to the list.
    const std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ONCE);
    if (nodes.empty()) {
        displayStatusWarning("No valid item selected.");
        return 0;
    }

    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (dialog)
        choice.show(dialog);
    const auto choose = [](__VN_Dialog *shown, int item, void *) { choice.handleClick(shown, item); };
    if (!vn_askDialog(dialog, OK, CANCEL, choose))
        return 1;

    // Starts as all 0, so the three ready-made planes pass through the origin. Choice 0, the plane
    // XY, sets only index 2 and gives z = 0.
    float equation[4] = {};
    if (choice.chosen == byEquation)
        for (int i = 0; i < 4; ++i)
            equation[i] = VN_getTexedFloat(dialog, FIRST_NUMBER + i);
    else
        equation[2 - choice.chosen] = 1; // the planes XY, XZ and YZ are across Z, Y and X
    VN_Plane plane;
    if (!planeOf(equation, &plane)) {
        VN_displayStatusError("This is an invalid equation for the plane.");
        return 0;
    }

    // An image that follows the same curve or surface would be at the place of the original. So it keeps the present
    // shape instead.
    const vn_LongWork work("Mirroring the selection");
    // The setting has its old value back when the function returns, on whatever path.
    const TemporaryValue keepShapes(VN_glbDuplic.deformAnim, 0);
    std::vector<std::pair<__VN_GrafNode *, VN_SelectState>> mirrored;
    std::vector<__VN_Model *> images;
    for (__VN_GrafNode *node : nodes) {
        // Stopping keeps the images made so far, and the steps after the loop still finish them.
        if (vn_isWorkStopped())
            break;
        // Must be read before mirror() unselects the node. The warnings at the end need it.
        const VN_SelectState state = node->selected;
        if (__VN_Model *image = mirror(node, plane)) {
            mirrored.emplace_back(node, state);
            images.push_back(image);
        }
    }
    // Takes the images together, after the loop, rather than one by one.
    vn_mirrorLooks(images);
    VN_dynamicChainsUpdate();
    VN_mdlStatusMessages();
    for (const auto &[node, state] : mirrored)
        vn_warnOfIncompleteCopies(node, state);
    vn_checkScene();
    return 1;
}

// ---- Alignment

namespace
{
// Bounding box of the control points in the world. An instance counts with all that it shows. The positions of joints
// and nulls only count if there are no control points.
struct WorldBox {
    VN_Vector min, max;
};
} // namespace

static void addToBox(WorldBox &box, __VN_Model *model)
{
    // The lambda captures nothing, so the box travels through `data`. This way the same function
    // serves both the traversal and the single position of a null or joint.
    const VN_PointFunc add = [](VN_Vector *point, int, void **data) {
        auto *worldBox = static_cast<WorldBox *>(*data);
        for (int axis = 0; axis < 3; ++axis) {
            const float coordinate = (&point->x)[axis];
            (&worldBox->min.x)[axis] = std::min((&worldBox->min.x)[axis], coordinate);
            (&worldBox->max.x)[axis] = std::max((&worldBox->max.x)[axis], coordinate);
        }
    };
    void *data = &box;
    if (model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT) {
        // The last row of the matrix holds the position in the world.
        VN_Vector position = {model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};
        add(&position, /*index=*/0, &data);
    } else {
        VN_modelTraverseCVs(model, add, &data, /*ownMatrix=*/0);
    }
}

static WorldBox worldBox(__VN_Model *root, bool withBranch)
{
    // Both boxes start inside out, so the first point sets both limits, and min above max means
    // that nothing was added. Positions of nulls and joints are collected apart in `centres`, to
    // be used only if `box` stays empty.
    WorldBox box = {{1e10f, 1e10f, 1e10f}, {-1e10f, -1e10f, -1e10f}}, centres = box;
    const auto boxOf = [&](const __VN_Model *model) -> WorldBox & {
        return model->type == VN_MODELTYPE_NULL || model->type == VN_MODELTYPE_JOINT ? centres : box;
    };
    // Without the branch the loop ends after the root.
    for (__VN_Model *model = root; model; model = withBranch ? VN_modelNextSon(root, model) : nullptr) {
        __VN_Model *master = model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : nullptr;
        // What an instance shows is built as a temporary copy of its master, measured part by part
        // and disposed of at the end of the turn.
        __VN_Model *shown =
            master ? VN_modelExpandAllWithoutGeometry(master, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES)
                   : nullptr;
        // Either the model isn't an instance or nothing could be built from its master, so the
        // model itself is measured.
        if (!shown) {
            addToBox(boxOf(model), model);
            continue;
        }
        // Has to come before the measuring, as the copy was built from the master and knows
        // nothing of this instance.
        VN_expandCopyInfoFromInstance(model, shown);
        for (__VN_Model *part = shown; part; part = VN_modelNextSon(shown, part))
            addToBox(boxOf(part), part);
        VN_instanceDispose(&shown, VN_WITHOUT_BROTHERS);
    }
    // A null at height 9 doesn't stretch the box of a cube from 0 to 1 below it. A branch of nulls
    // alone gets the box around their positions.
    if (box.min.x > box.max.x) // no control points
        box = centres;
    // Nothing was added to either box. The root's position then serves as a box without size, so
    // the callers don't get one that is inside out.
    if (box.min.x > box.max.x)
        box.min = box.max = {root->gmat[3][0], root->gmat[3][1], root->gmat[3][2]};
    return box;
}

namespace
{
// Alignment along one axis: whether it is on, and which sides are aligned
struct AxisChoice {
    int button;
    vn_Choice moved, reference;
    int isOn = 0;

    void show(__VN_Dialog *dialog) const
    {
        VN_setStateItem(dialog, button, isOn);
        // Loops over copies: -1 shows no side as pressed while the axis is off, and the real
        // choice returns when it is switched on again.
        for (vn_Choice side : {moved, reference}) {
            if (!isOn)
                side.chosen = -1;
            side.show(dialog);
        }
    }
    static float sideOf(const WorldBox &box, int axis, const vn_Choice &side)
    {
        // For a box from 2 to 6, the choices 0, 1 and 2 give 2, 4 and 6. The middle is worked out
        // in double and rounded once.
        const float low = (&box.min.x)[axis], high = (&box.max.x)[axis];
        // The buttons stand for the lower side, the middle and the upper side.
        return side.chosen == 0 ? low : side.chosen == 2 ? high : float((double(low) + double(high)) / 2);
    }
};

using enum dialogs::alignment::Item;
// The order must stay X, Y, Z, since align() uses the index as the number of the coordinate.
AxisChoice axes[] = {{X, {X_SIDES, 3}, {X_REFERENCE, 3}},
                     {Y, {Y_SIDES, 3}, {Y_REFERENCE, 3}},
                     {Z, {Z_SIDES, 3}, {Z_REFERENCE, 3}}}; // kept for the next time
} // namespace

static bool askForAxes()
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    for (const AxisChoice &axis : axes)
        axis.show(dialog);
    // Writes straight into `axes`, so changes stay even if the dialog is cancelled. A click on a
    // side counts only while its axis is on, and the buttons of the axes are shown anew after it.
    return vn_askDialog(dialog, OK, CANCEL, [](__VN_Dialog *shown, int item, void *) {
        for (AxisChoice &axis : axes) {
            if (item == axis.button)
                axis.isOn = !axis.isOn;
            else if (axis.isOn) {
                axis.moved.handleClick(shown, item);
                axis.reference.handleClick(shown, item);
            }
            axis.show(shown);
        }
    });
}

// Gets the bounding box of the node, or with the middle button, of the branch that the user picks. Returns false if
// cancelled.
static bool pickReference(WorldBox *box)
{
    VN_statusDisplayMessage("Alignment", VN_SEVERITY_MODE);
    VN_displayMouse("Select node", "Select branch", "Cancel");
    while (const VN_Event *event = VN_getEvent()) {
        if (event->type == VN_EVENT_NONE)
            continue;
        // Input from outside the views ends the command, unlike a click in a view that hits
        // nothing, after which the loop goes on waiting.
        if (event->type != VN_EVENT_VIEW) {
            VN_gotcha = 1;
            VN_displayStatusMessage("Alignment operation aborted !!!");
            return false;
        }
        if (event->code == VN_buttonRight)
            return false;
        const __VN_GrafNode *node = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data));
        if (__VN_Model *model = vn_modelOf(node)) {
            *box = worldBox(model, event->code == VN_buttonMiddle);
            return true;
        }
    }
    return false;
}

static void align(__VN_GrafNode *node, const WorldBox &reference)
{
    __VN_Model *model = vn_modelOf(node);
    const bool isBranch = node->selected == VN_SELECTED_HEAD;
    // Measured with the same extent that is moved below: the whole branch for a head, else the
    // single node.
    const WorldBox box = worldBox(model, isBranch);
    VN_Vector position = {model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};
    // Shifts the model's origin by the distance between the two sides. If its lower side is at 2
    // and the reference's upper side at 10, the origin moves by -(2 - 10) = 8. Axes that are off
    // keep their coordinate.
    for (int i = 0; i < 3; ++i)
        if (axes[i].isOn)
            (&position.x)[i] -= AxisChoice::sideOf(box, i, axes[i].moved) -
                                AxisChoice::sideOf(reference, i, axes[i].reference);
    // Has to come before the move, to record the old place.
    VN_modelSaveHistoryTransform(node, isBranch, /*compensate=*/0, VN_TRSFTARGET_MODEL);
    VN_modelSetGlobalTranslation(model, &position, isBranch ? VN_WHOLE_BRANCH : VN_ONLY_NODE,
                                 VN_POINTS_FOLLOW);
    if (isBranch) // chains with a goal move as well
        VN_invKinGoalInvalidate(model);
}

int vn_dialogAlignment()
{
    std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ONCE);
    // Joints and effectors are left out without a message. If nothing else was selected, the
    // command ends before the dialog.
    std::erase_if(nodes, [](const __VN_GrafNode *node) {
        const __VN_Model *model = vn_modelOf(node);
        return model->type == VN_MODELTYPE_JOINT || vn_modelIsEffector(model);
    });
    if (nodes.empty() || !askForAxes())
        return 1;
    if (std::none_of(std::begin(axes), std::end(axes), [](const AxisChoice &axis) { return axis.isOn; })) {
        displayStatusWarning("Nothing is aligned: no axis was switched on.");
        return 0;
    }

    // Measured once, before anything moves. So the target stays put even if the picked model is
    // among those being aligned.
    WorldBox reference;
    const bool isPicked = pickReference(&reference);
    if (isPicked) {
        const vn_HistoryStep step;
        // Created before the first move, and follow() is called after the last, so it brackets the
        // whole change.
        vn_MoveSurfaceFrames frames(vn_MoveSurfaceFrames::STAY);
        for (__VN_GrafNode *node : nodes)
            align(node, reference);
        frames.follow();
    }
    vn_checkScene();
    // Returns 0 if the user gave up picking, although the axes chosen in the dialog are kept.
    return isPicked;
}
