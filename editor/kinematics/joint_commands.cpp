// Draws chains joint by joint with the mouse, and moves their joints.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/constraint/limit.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/kinematics/inverse_kinematics/limb.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "dialogs/joints.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/model/transform/panel_numbers.h"
#include "editor/model/transform/step.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/message_field.h"
#include "editor/ui/text_rows.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// A missing view or camera counts as a schematic and gives false, so after a true result both view
// and view->camera can be used without a further check.
static bool showsScene(const __VN_Grafport *view)
{
    const int kind = view && view->camera ? int(view->camera->viewType) : VN_VIEW_SCHEMATIC;
    return kind != VN_VIEW_FCURVES && kind != VN_VIEW_SCHEMATIC && kind != VN_VIEW_DOPESHEET &&
           kind != VN_VIEW_SPREADSHEET;
}

// Gets the place under the pointer, in the plane on which the view draws. Returns false if there is none.
static bool positionUnder(__VN_Grafport *view, int x, int y, VN_Vector *position)
{
    VN_Vector inWorld = view->camera->interest;
    VN_getVisiblePlane(view->camera, &inWorld);
    // The result is copied out only on success, so on failure the caller's position keeps its old
    // value.
    if (VN_screenToWorld(view, x, y, &inWorld) != 0)
        return false;
    *position = inWorld;
    return true;
}

// Calls move(position) for each new position of the pointer, until the buttons are released.
template <class Move>
static void followPointer(__VN_Grafport *view, VN_Vector last, const Move &move)
{
    while (vn_heldButtons().any()) {
        int x, y;
        VN_getMouse(&x, &y);
        VN_Vector position;
        // The order of the tests matters: positionUnder fills position, which is unset until it
        // succeeds. A pointer at rest or off the plane causes no move and no redraw; gsync then
        // waits for the next screen refresh, so the loop doesn't spin.
        if (!positionUnder(view, x, y, &position) || length(position - last) == 0) {
            gl::gsync();
            continue;
        }
        // last is updated before the call, so the next comparison is with the place just applied
        // and not with the start of the drag.
        move(last = position);
        vn_refreshForStep(VN_REFRESH_GHOSTED);
        VN_refreshCounter();
    }
}

// ---- New chains

int vn_jointInsertNull(VN_Event *event, int is3D)
{
    const VN_GrafList *list = vn_currentGrafList();
    auto *view = static_cast<__VN_Grafport *>(event->data);
    if (!list)
        return 0;
    if (list->multiSelect) {
        VN_systemNotice("To create a chain,", "you must be in single selection mode.", "");
        return 0;
    }
    VN_Vector position;
    if (!showsScene(view) || !positionUnder(view, event->x, event->y, &position))
        return 0;

    // A planar chain lies in the plane of the view.
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    // A 3D chain is treated as if drawn in the front view, where both angles are 0. A planar one
    // gets a quarter turn back about x in the top view, or a quarter turn about y in the right
    // view; other views leave the root unrotated.
    const int kind = is3D ? int(VN_VIEW_FRONT) : int(view->camera->viewType);
    __VN_Model *root = VN_chainCreate(
        position, {kind == VN_VIEW_TOP ? -quarter : 0, kind == VN_VIEW_RIGHT ? quarter : 0, 0});
    if (!root)
        return 0;
    vn_refreshForStep(VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    VN_refreshCounter();
    // The drag starts from the position that the root already has, so a plain click doesn't move
    // it. The world position goes straight into trans, which fits only because the new root is
    // updated here without a father.
    followPointer(view, position, [root](const VN_Vector &to) {
        root->trans = to;
        VN_modelUpdateSonState(nullptr, root, VN_MODEL_ALONE);
    });
    vn_checkScene();
    return 1;
}

// The length from which a click adds a bone, so that a double click adds none. In a scene in metres, fingers are far
// shorter than the usual limit, so a close view has a lower one.
static float shortestBone(__VN_Grafport *view, const VN_Event *event, const VN_Vector &position)
{
    constexpr float usual = 0.2f; // units
    constexpr int onScreen = 10;  // pixels
    VN_Vector beside;
    // If 10 pixels cover 0.05 units, the limit drops to 0.05; if they cover 1 unit, it stays at
    // 0.2. It also stays at 0.2 if the point beside the pointer can't be found.
    return positionUnder(view, event->x + onScreen, event->y, &beside)
               ? std::min(usual, length(beside - position))
               : usual;
}

// Puts the up vector of a new chain on the side on which the chain bends as it was drawn. From the other side it would
// turn the chain over.
static void placeUpVector(const __VN_Model *effector)
{
    __VN_Model *root = VN_skeChainRoot(const_cast<__VN_Model *>(effector));
    const VN_ARelation *tie = root->son ? vn_constraintOf(root->son, VN_REL_UP_VECTOR_CONSTRAINT) : nullptr;
    const __VN_Elem *elem = tie ? vn_elementAt(vn_currentDict(), *tie) : nullptr;
    __VN_Model *holder = vn_modelOf(elem);
    // Only a holder that hangs directly from the root and is offset purely along y is adjusted.
    // For such a holder, changing the sign of y moves it to exactly the opposite side; one placed
    // elsewhere is left alone.
    if (!holder || holder->father != root || holder->trans.x != 0 || holder->trans.z != 0)
        return;

    const VN_Vector offset = effector->gtrs - root->gtrs;
    // This is the dot product of the root's x axis in the world with the way from root to
    // effector. With the axis (1, 0, 0) and an offset of (-3, 1, 0) it is -3, so the chain was
    // drawn backwards.
    const bool isBackwards =
        root->grot[0][0] * offset.x + root->grot[0][1] * offset.y + root->grot[0][2] * offset.z < 0;
    // The sign is set, not toggled, so running this again after each added bone doesn't flip the
    // holder back and forth.
    holder->trans.y = std::copysign(holder->trans.y, isBackwards ? -1.0f : 1.0f);
    VN_modelUpdateSonState(root, holder, VN_MODEL_ALONE);
}

static void insertJoint(const VN_Event *event, bool is3D)
{
    const VN_GrafList *list = vn_currentGrafList();
    auto *view = static_cast<__VN_Grafport *>(event->data);
    __VN_Model *model = list && list->first && list->lastSelected ? vn_modelOf(list->lastSelected) : nullptr;
    VN_Vector position;
    if (!model || !showsScene(view) || !positionUnder(view, event->x, event->y, &position))
        return;

    // This is asked before vn_chainAddBone changes the hierarchy, because the renaming below needs
    // to know what the model was before the click.
    const bool isNewChain = !vn_modelIsSkeletonPart(model);
    __VN_Model *effector =
        vn_chainAddBone(model, is3D, VN_BONE_TO_POSITION, position, /*length=*/0,
                        VN_IKCnsType(VN_glbAnim.ikCnsType), shortestBone(view, event, position));
    if (!effector)
        return;
    vn_refreshForStep(VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
    VN_refreshCounter();
    followPointer(view, position, [effector](const VN_Vector &to) { vn_skeMoveJointBranch(effector, to); });

    // These steps wait until the drag has ended: the preferred angles are taken from the joint's
    // final rotation, and placeUpVector depends on where the effector came to rest.
    __VN_Model *joint = effector->father;
    VN_skeChainRename(VN_skeChainRoot(effector), isNewChain);
    VN_invKinResetPrefAngle(joint, VN_ALL_AXES, joint->vrot);
    placeUpVector(effector);
    vn_checkScene();
}

void vn_jointInsert(VN_Event *event, int /*mode*/, int is3D)
{
    // The setting applies for the whole of insertJoint, including the drag, and is restored
    // however that function returns.
    const TemporaryValue atOnce(VN_schemSlideItem, 0); // boxes in the schematic don't slide to their places
    insertJoint(event, is3D);
}

// ---- Moving joints

bool vn_jointIsFirst(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_JOINT && model->father && vn_modelIsChainRoot(model->father);
}

static void moveRoot(__VN_Model *root, const VN_Vector &offset, bool isBranch)
{
    const VN_Vector position = root->gtrs + offset;
    VN_elemConvertPos(nullptr, root->father, &position, &root->trans);
    vn_modelMarkChanged(root, VN_CHANGED_TRANSLATION);
    // Without a joint after the first one there is no bone to adapt, so the whole subtree simply
    // moves along, as it does for a branch.
    if (isBranch || !root->son || !root->son->son)
        return VN_modelUpdateSonState(root->father, root, VN_WITH_SUBTREE);

    // The rest of the chain stays where it is, and the first bone is adapted.
    VN_modelUpdateSonState(root->father, root, VN_MODEL_ALONE);
    // Root and first joint are updated alone and in this order, since the joint's place follows
    // from the root's. The next joint still has its old world position, so a translation by zero
    // makes the first bone reach for that place again.
    VN_modelUpdateSonState(root, root->son, VN_MODEL_ALONE);
    VN_Vector noOffset = {};
    vn_skeJointBranchTranslate(root->son->son, &noOffset);
}

// The left button moves the joint along the bone before it. The middle button moves it freely, and the bone turns
// towards it.
static void drag(__VN_Grafport *view, __VN_Model *model, bool branch)
{
    __VN_Model *root = VN_skeChainRoot(model);
    // The state is saved once, before the first step, and for the root, because moving one joint
    // can also change other parts of the chain.
    VN_modelSaveHistoryTransform(VN_findGlData(vn_currentGrafList(), root, VN_GRAF_MODEL), VN_SONS_STAY,
                                 VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    const Dragging dragging(view);
    GridSnap snap(view, VN_glbManip.inputKind);
    bool aims = false;
    for (HeldButtons held = vn_heldButtons(); held.any(); held = vn_heldButtons()) {
        // The middle button wins if both are held. If neither is, but another button still keeps
        // the loop going, the last mode stays in force.
        if (held.left || held.middle)
            aims = held.middle;
        VN_Vector offset = snap(vn_dragStep(DRAG_FREELY));
        if (length(offset) == 0) {
            gl::gsync();
            continue;
        }

        if (model == root)
            moveRoot(root, offset, branch);
        else
            vn_skeJointBranchTranslate(model, &offset, aims, branch);
        // The envelopes follow the skeleton, so they are updated after each move and before the
        // redraw.
        VN_envelopHierUpdate(root);
        vn_refreshForStep(VN_REFRESH_GHOSTED);
        VN_displayModelTrans(model, /*show=*/1);
    }
    vn_checkScene();
}

void vn_jointMoveTo(__VN_Model *joint, const VN_Vector &position)
{
    // If only the length of the bone changes, it must keep its roll.
    VN_Vector onBone;
    VN_elemConvertPos(nullptr, joint->father, &position, &onBone);
    // In the father's space the bone runs along x. For a target at (5, 0.0003, 0) the sideways
    // part is below the tolerance of 0.0005, so only the length changes. At (5, 0.001, 0) the bone
    // has to turn, and also at (-2, 0, 0), which lies behind its start.
    const bool aims = onBone.x <= 0 || std::hypot(onBone.y, onBone.z) > 1e-4f * onBone.x;
    VN_Vector offset = position - joint->gtrs;
    vn_skeJointBranchTranslate(joint, &offset, aims);
    VN_envelopHierUpdate(VN_skeChainRoot(joint));
}

void vn_jointBranchMove(VN_Event *event, int branch)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    // An unsuitable view is handled like a click on nothing, so drag is reached only with a view
    // that has a camera.
    const __VN_GrafNode *node = showsScene(view) ? vn_pickSelectedFirst(view) : nullptr;
    __VN_Model *model = vn_modelOf(node);
    if (!model || !vn_modelIsSkeletonPart(model))
        return vn_statusNothingPicked("joint");
    if (!node->selected)
        return displayStatusWarning("A joint must be selected.");
    if (vn_jointIsFirst(model))
        return displayStatusWarning("Don't move the first joint");
    drag(view, model, branch);
}

namespace
{
// Draws a selected node in another colour, for as long as this object exists.
class Highlight
{
  public:
    // The old colour is saved before painting, and the destructor puts it back. The node isn't
    // owned and must outlive this object.
    explicit Highlight(__VN_GrafNode *marked) : node(marked), colour(marked->colour)
    {
        paint((colour & VN_unselectWM) | VN_select2WM);
    }
    ~Highlight() { paint(colour); }
    // A copy would restore the colour a second time when it is destroyed, perhaps over a newer
    // one.
    Highlight(const Highlight &) = delete;

  private:
    void paint(int32_t newColour) { node->colour = newColour; }

    __VN_GrafNode *node;
    int32_t colour;
};
} // namespace

void vn_dialogJointOrBranchMove(VN_Event *event, __VN_Model *model, int branch)
{
    VN_GrafList *list = vn_currentGrafList();
    auto *view = static_cast<__VN_Grafport *>(event->data);
    if (!list || !list->first || !showsScene(view))
        return;
    // A null model gives a null node and returns below, so the test for the first joint can rely
    // on a model.
    __VN_GrafNode *node = model ? VN_findGlData(list, model, VN_GRAF_MODEL) : nullptr;
    if (!node || !node->selected)
        return displayStatusWarning(model ? "A joint must be selected." : "Invalid model");
    if (vn_jointIsFirst(model))
        return displayStatusWarning("Don't move the first joint");

    const Highlight highlight(node);
    drag(view, model, branch);
}

__VN_Model *vn_dialogJointSelected()
{
    using enum dialogs::joints::Item;
    std::vector<__VN_GrafNode *> nodes;
    std::vector<std::string> names;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (const __VN_Model *model = node->selected ? vn_modelOf(node) : nullptr;
            model && vn_modelIsSkeletonPart(model)) {
            // Both lists grow together, so a row number in the dialog is also the index of its
            // node.
            nodes.push_back(node);
            names.emplace_back(model->name);
        }
    if (nodes.empty()) {
        displayStatusWarning("A joint must be selected.");
        return nullptr;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;

    size_t chosen = 0;
    {
        // The inner block ends the life of the rows before the dialog they belong to is closed.
        vn_TextRows rows(dialog, LIST);
        rows.set(names);
        VN_dialogDraw(dialog);
        for (int item = 0; item != OK;) {
            rows.mark([&](int row) { return size_t(row) == chosen; });
            // Each pass makes a new highlight. The previous node gets its colour back at the end
            // of the pass, before another one is painted.
            const Highlight highlight(nodes[chosen]);
            while ((item = VN_dialogGetEvent(dialog)) != OK && item != LIST) {
            }
            // A click in the list that hits no row gives a negative number and leaves the choice
            // as it was.
            if (item == LIST && rows.clicked() >= 0)
                chosen = size_t(rows.clicked());
        }
    }
    // The loop ends only with OK, even when the user escapes, so this flag alone tells whether the
    // choice counts.
    const bool isChosen = !vn_dialogEscaped;
    VN_dialogClose(dialog);
    if (!isChosen)
        return nullptr;

    __VN_Model *model = vn_modelOf(nodes[chosen]);
    if (!vn_jointIsFirst(model))
        return model;
    displayStatusWarning("Don't move the first joint");
    return nullptr;
}

int VN_skeJointScale(__VN_Model *model, const VN_Vector *factors, int absolute)
{
    // A model outside a skeleton is left untouched and gives 0. Otherwise the scaling applies to
    // the whole branch, whether the factors replace the present scaling or change it.
    if (!vn_modelIsSkeletonPart(model))
        return 0;

    if (absolute)
        VN_modelSetScaling(model, factors, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    else
        VN_modelAddScaling(model, factors, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_displayModelScal(model, /*show=*/1);
    return 1;
}
