// Commands on the skeletons of envelopes: their parts, colours, bounds, the areas in which joints bend, and the rest
// position.

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/pose.h"
#include "core/deform/envelope/skeleton.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/kinematics/actor_command.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "dialogs/joint_area.h"
#include "draw/icons.h"
#include "editor/deform/envelope.h"
#include "editor/deform/envelope/selection.h"
#include "editor/ui/dialog.h"
#include "platform/gl/devices.h"

static constexpr const char *noSkeleton = "A skeleton model must be selected.";

// ---- Parts of the skeleton

static bool hasSpecialRole(const __VN_Model *model)
{
    // Relies on the order of the enumerators: VN_ALGO_OLD_BOX counts as special, VN_ALGO_RESTORING
    // no longer does. New roles must be placed with this range in mind.
    return model->role >= VN_ALGO_OLD_BOX && model->role < VN_ALGO_RESTORING;
}

// The left button makes the selected model a part of a skeleton, and the middle button undoes
// that. Both act on this model without its siblings.
void vn_envelopSkeletonSet(VN_Event *event)
{
    __VN_GrafNode *node = vn_actorSelected();
    if (!node)
        return;

    __VN_Model *model = vn_modelOf(node);
    if (event->code == gl::LEFTMOUSE) {
        // A model marked VN_ENV_PARENT may still become a skeleton part. Any other role except
        // none is refused.
        if (model->envRole != VN_ENV_NONE && model->envRole != VN_ENV_PARENT)
            return displayStatusWarning("The model is already part of a skeleton or envelope.");
        if (hasSpecialRole(model))
            return displayStatusWarning("This model cannot be set as a skeleton model");
        // The state is saved only once the checks have passed, and before the change, so that undo
        // finds the old one.
        vn_modelSaveHistorySkeleton(model);
        VN_envelopSkelSet(model, VN_select3WM, VN_WITHOUT_SIBLINGS);
    } else if (event->code == gl::MIDDLEMOUSE) {
        // A part with lists of assigned points can't be removed here. One without envInfo has no
        // lists and passes.
        if (model->envRole != VN_ENV_SKEL || (model->envInfo && model->envInfo->lists))
            return displayStatusWarning("Select a skeleton part that isn't assigned yet.");
        vn_modelSaveHistorySkeleton(model);
        VN_envelopSkelReset(model, VN_WITHOUT_SIBLINGS);
    } else {
        return;
    }
    VN_displayStatusMessage("Done");
}

// ---- Colours

static void copyColour(const __VN_GrafNode *from, __VN_GrafNode *node)
{
    if (node)
        node->colour = from->colour;
}

// Colours a bone, its bounds, and the points that have more than half of their weight there.
static void paintBone(__VN_GrafNode *node, int colour)
{
    __VN_Model *bone = vn_modelOf(node);
    // Replaces only the colour bits and keeps the node's other bits.
    node->colour = (node->colour & VN_unselectWM) | colour;
    for (__VN_Model *son = bone->son; son; son = son->brother)
        if (vn_isAssignmentBound(son))
            copyColour(node, VN_findGlData(vn_currentGrafList(), son, VN_GRAF_MODEL));
    // Exactly 50 isn't enough: a point shared equally by two bones keeps its colour. Lists without
    // a model and negative point numbers are skipped.
    for (const envlist *list = vn_firstSkin(bone->envInfo); list; list = list->next)
        for (const envvert *vertex = list->verts; vertex && list->model; vertex = vertex->next)
            if (vertex->weight > 50 && vertex->vertex >= 0)
                vn_envelopVrtColSet(list->model, vertex->vertex, colour);
}

// inTurn: each bone gets the next colour
static void paintSkeleton(__VN_Model *model, int colour, bool inTurn, bool siblings)
{
    // The colour is passed by value, so sons and the next brother both continue from the colour
    // after this bone's. Colours used deeper in one branch don't affect its neighbours.
    for (; model; model = siblings ? model->brother : nullptr) {
        // Skips the model's whole branch too, as the recursion comes later in the loop.
        if (!vn_isEnvelopeSkeleton(model))
            continue;
        __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
        // Chain roots and effectors neither take a colour nor use one up when colours go in turn.
        // With a single colour for all, they are painted like the rest.
        const bool keepsColour = inTurn && (vn_modelIsChainRoot(model) || vn_modelIsEffector(model));
        if (node && !keepsColour) {
            paintBone(node, colour);
            // The colours cycle from VN_select3WM to VN_select6WM and then start again.
            if (inTurn)
                colour = colour == VN_select6WM ? VN_select3WM : colour + VN_selectStep;
        }
        paintSkeleton(model->son, colour, inTurn, /*siblings=*/true);
    }
}

// Saves the colours of the skeleton and of its points for undo.
static void saveColours(__VN_Model *bone)
{
    vn_modelSaveHistorySkeleton(bone);
    // Several bones can list the same skin. The set makes sure that its weights are saved once.
    std::set<__VN_Model *> skins;
    for (__VN_Model *model = bone; model; model = VN_modelNextSon(bone, model))
        for (const envlist *list = vn_firstSkin(model->envInfo); list; list = list->next)
            skins.insert(list->model);
    for (__VN_Model *skin : skins)
        vn_envelopeSaveHistoryWeights(skin ? VN_findGlData(vn_currentGrafList(), skin, VN_GRAF_MODEL)
                                           : nullptr);
}

// With set, the bones get colours in turn; without it, all get VN_select7WM. A selected skeleton
// part is painted with its branch, a skin by way of all its sons.
void vn_envelopSkelColour(int set)
{
    __VN_GrafNode *node = vn_actorSelected();
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;
    const bool isSkin = vn_isGlobalEnvelope(model);
    if (!isSkin && !vn_isEnvelopeSkeleton(model))
        return displayStatusWarning(noSkeleton);

    // Must come before the painting, which overwrites the colours of nodes and points.
    saveColours(model);
    paintSkeleton(isSkin ? model->son : model, set ? VN_select3WM : VN_select7WM, set, isSkin);
    VN_displayStatusMessage("Done");
}

void vn_envelopJntColour(VN_Event *event)
{
    __VN_GrafNode *node = vn_actorSelected();
    if (!node || (event->code != gl::LEFTMOUSE && event->code != gl::MIDDLEMOUSE))
        return;
    if (!vn_isEnvelopeSkeleton(vn_modelOf(node)))
        return displayStatusWarning(noSkeleton);

    const int colour = node->colour & VN_select7WM;
    saveColours(vn_modelOf(node));
    // Steps this bone alone to the next colour. From VN_select6WM or VN_select7WM it goes back to
    // VN_select1WM, so repeated clicks go through 1 to 6.
    paintBone(node, colour >= VN_select6WM ? VN_select1WM : colour + VN_selectStep);
}

// ---- Bounds

void vn_envJntAssBound(VN_Event *event, VN_EnvBndMdlType type)
{
    // The rows follow the values of VN_EnvBndMdlType and the columns the mouse buttons, so the
    // order of both matters.
    static constexpr VN_AlgoType kinds[][3] = {
        {VN_ALGO_MESHBOX_FORCING, VN_ALGO_CYLINDER_FORCING, VN_ALGO_ELLIPSOID_FORCING},
        {VN_ALGO_MESHBOX_LIMITING, VN_ALGO_CYLINDER_LIMITING, VN_ALGO_ELLIPSOID_LIMITING},
        {VN_ALGO_MESHBOX_EXCLUDING, VN_ALGO_CYLINDER_EXCLUDING, VN_ALGO_ELLIPSOID_EXCLUDING}};
    const __VN_GrafNode *node = vn_actorSelected();
    // The device codes of the left, middle and right buttons descend by one, which gives 0, 1 and
    // 2: box, cylinder and ellipsoid. Any other event falls outside this range.
    const int button = gl::LEFTMOUSE - event->code;
    if (!node || button < 0 || button > 2)
        return;
    __VN_Model *model = vn_modelOf(node);
    if (!vn_isEnvelopeSkeleton(model))
        return displayStatusWarning(noSkeleton);

    VN_envJntAssBoundCreate(model, kinds[type][button], node->selected == VN_SELECTED_HEAD);
    vn_checkScene();
    VN_displayStatusMessage("\"Reassign\" by \"Weighted\" heeds the new bounds.");
}

// ---- The area in which a joint bends

std::vector<__VN_Model *> vn_jointsToEdit(const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    const bool isJoint = model->type == VN_MODELTYPE_JOINT;
    std::vector<__VN_Model *> joints;
    if (!isJoint && !vn_modelIsChainRoot(model)) {
        displayStatusWarning("A chain or a joint must be selected.");
        return joints;
    }
    // For a selected joint the loop runs once. For a chain root it follows the first sons down to
    // the first model that isn't a joint. Joints without envInfo are left out but don't end the
    // walk.
    for (__VN_Model *joint = isJoint ? model : model->son; joint && joint->type == VN_MODELTYPE_JOINT;
         joint = isJoint ? nullptr : joint->son)
        if (joint->envInfo)
            joints.push_back(joint);
    if (joints.empty())
        displayStatusWarning("Parameters for flexible envelope only");
    return joints;
}

namespace
{
using enum dialogs::joint_area::Item;

// Writes the limit into the joints while the dialog is open and keeps the former values for
// Cancel. Changing the limit and updating the skeleton are separate steps, so the user can delay
// the costly one.
class AreaDialog
{
  public:
    AreaDialog(__VN_Dialog *dialog, const std::vector<__VN_Model *> &joints);
    void run();

  private:
    void applyLimit();
    void update();

    __VN_Dialog *dialog;
    // A reference: the caller's vector must outlive the dialog and keep its order, which
    // formerLimits shares.
    const std::vector<__VN_Model *> &joints;
    std::vector<float> formerLimits;
    std::string appliedText; // text of the field when it was last applied
    int atOnce;
    // True while the joints have a limit that the skeleton hasn't been updated for.
    bool isPending = false;
};
} // namespace

AreaDialog::AreaDialog(__VN_Dialog *dialog, const std::vector<__VN_Model *> &edited)
    : dialog(dialog), joints(edited)
{
    for (const __VN_Model *joint : joints)
        formerLimits.push_back(joint->envInfo->areaLimit);
    VN_getStateItem(dialog, AT_ONCE, &atOnce);
    VN_setStateGhost(dialog, UPDATE, atOnce);
    // One field stands for all joints and shows the last one's limit in percent: 0.25 appears as
    // 25.
    vn_showNumber(dialog, LIMIT, double(formerLimits.back()) * 100);
    // Read back from the field, so OK without any edit finds the same text and leaves joints with
    // different limits as they are.
    appliedText = vn_typedText(dialog, LIMIT);
}

void AreaDialog::applyLimit()
{
    appliedText = vn_typedText(dialog, LIMIT);
    // The field is in percent and the limit ends at half: 30 gives 0.3, while 80 is cut to 0.5.
    const float limit = std::clamp(VN_getTexedFloat(dialog, LIMIT) * 0.01f, 0.0f, 0.5f);
    for (__VN_Model *joint : joints)
        joint->envInfo->areaLimit = limit;
    isPending = true;
}

void AreaDialog::update()
{
    if (!isPending)
        return;
    // All edited joints belong to one chain, so updating from its root covers them.
    VN_envelopHierUpdate(VN_skeChainRoot(joints.front()));
    isPending = false;
}

void AreaDialog::run()
{
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        // Typing counts only when ended by Return. The items after LIMIT, up to the slider, apply
        // at once.
        if (item == LIMIT ? vn_isEndedByReturn() : item > LIMIT && item <= LIMIT_SLIDER)
            applyLimit();
        // Switching this on also carries out a change that was still waiting, because the test
        // below then calls update.
        if (item == AT_ONCE) {
            VN_setStateItem(dialog, AT_ONCE, atOnce = !atOnce);
            VN_setStateGhost(dialog, UPDATE, atOnce);
        }
        if (atOnce || item == UPDATE)
            update();
    }
    if (item == OK && vn_typedText(dialog, LIMIT) != appliedText)
        applyLimit(); // the user typed it without Return
    // Gives each joint its own former limit, even if they differed. The caller's update then
    // restores the shape.
    for (size_t i = 0; item == CANCEL && i < joints.size(); ++i)
        joints[i]->envInfo->areaLimit = formerLimits[i];
}

void vn_dialogEnvJntArea()
{
    const __VN_GrafNode *node = vn_actorSelected();
    std::vector<__VN_Model *> joints = node ? vn_jointsToEdit(node) : std::vector<__VN_Model *>();
    if (joints.empty())
        return;
    if (!VN_glbAnim.envFirstJoint && vn_modelIsChainRoot(joints.front()->father))
        joints.erase(joints.begin()); // the first joint has no bone before it that could bend
    // Tested again because the only joint may just have been removed, and front() needs at least
    // one.
    if (joints.empty())
        return displayStatusWarning("The first joint of a chain can't change this.");
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    AreaDialog(dialog, joints).run();
    VN_dialogClose(dialog);
    // Needed after OK and Cancel alike: run can end with limits applied or restored but not yet
    // shown.
    VN_envelopHierUpdate(VN_skeChainRoot(joints.front()));
}

// ---- Rest position

static std::vector<__VN_Model *> rootsToReset(__VN_Model *model)
{
    std::vector<__VN_Model *> roots;
    // A local skin yields just its own root. Any other skin yields all the roots from its first
    // one on that have envInfo and aren't local.
    if (!vn_isEnvelopeSkeleton(model)) {
        __VN_Model *root = VN_envelopSkelRoot(model);
        if (root && vn_isLocalEnvelope(model))
            return {root};
        for (; root; root = root->brother)
            if (root->envInfo && !vn_isLocalRoot(root))
                roots.push_back(root);
    } else if (__VN_Model *root = VN_envelopLevel(model) >= 0 ? vn_skeletonRoot(model) : nullptr) {
        roots = {root};
    } else if (model->envRole == VN_ENV_SKEL) {
        // A part that isn't assigned yet has no skeleton root to go to, so it is reset by itself.
        roots = {model};
    }
    return roots;
}

void vn_envelopReset()
{
    const __VN_GrafNode *node = vn_actorSelected();
    if (!node)
        return;
    const std::vector<__VN_Model *> roots = rootsToReset(vn_modelOf(node));
    if (roots.empty())
        return displayStatusWarning("Not a valid model for this operation");

    // One step for all roots, so a single undo takes back the whole reset.
    const vn_HistoryStep step;
    for (__VN_Model *root : roots) {
        // The transform must be saved before the next call changes it.
        VN_modelSaveHistoryTransform(VN_findGlData(vn_currentGrafList(), root, VN_GRAF_MODEL), VN_SONS_STAY,
                                     VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        VN_envelopSkelPosReset(root, VN_WITHOUT_SIBLINGS);
        // Brings the branch up to date with its new position before the goal is dropped and the
        // skins are updated.
        vn_modelUpdateBranch(root->father, root);
        VN_invKinGoalInvalidate(root); // otherwise chains that are held at a goal would go back to it
    }
    VN_envelopHierUpdate(roots.front());
}
