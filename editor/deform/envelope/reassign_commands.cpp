// Commands that assign points of skins to other joints.

#include <algorithm>
#include <vector>

#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/pose.h"
#include "core/deform/envelope/skeleton.h"
#include "core/kinematics/actor_command.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/deform/envelope.h"
#include "editor/deform/envelope/selection.h"
#include "editor/kinematics/actor_pick.h"
#include "platform/gl/devices.h"

// Numbers the points through all runs of the current shape: if the runs have 4 and 3 points, index
// 1 of the second run is point 5. The result is in ascending order.
std::vector<int> vn_taggedPoints(const __VN_Model *model)
{
    std::vector<int> points;
    void *shape = model->data && model->curdef < model->nbdef ? model->data[model->curdef] : nullptr;
    vn_PointRun run;
    int firstOfRun = 0;
    for (int i = 0; vn_pointRun(shape, model->type, i, &run); firstOfRun += run.count, ++i)
        for (int index = 0; index < run.count; ++index)
            if (vn_isTagged(run, index))
                points.push_back(firstOfRun + index);
    return points;
}

// ---- The skins to edit

namespace
{
// The selected skins. If a skeleton or skin is selected with its branch, these are all selected skins of the skeleton.
struct Skins {
    __VN_Model *root = nullptr; // of the skeleton; null: nothing valid is selected, and the user was told
    std::vector<__VN_Model *> models;
};
} // namespace

// A part of a skeleton is accepted only if it is a local root at level 0 and is selected with its
// branch. A skin is accepted either way. With a valid root the list of models can still be empty,
// so callers must allow for that.
static Skins selectedSkins()
{
    const __VN_GrafNode *node = vn_actorSelected();
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return {};

    const bool isSingle = node->selected == VN_SELECTED_NODE, isSkeleton = vn_isEnvelopeSkeleton(model);
    Skins skins;
    if (!isSkeleton)
        skins.root = VN_envelopSkelRoot(model);
    else if (!isSingle && VN_envelopLevel(model) == 0 && vn_isLocalRoot(model))
        skins.root = model;
    if (!skins.root) {
        displayStatusWarning("A valid envelope must be selected.");
        return {};
    }

    // Only a skin gets here when selected alone, since a single skeleton part has left the root
    // null and returned above.
    if (isSingle)
        skins.models = {model};
    else
        for (__VN_Model *skin : vn_skinsOfSkeleton(skins.root))
            if (VN_stateGlData(vn_currentGrafList(), skin) != VN_SELECTED_NOT)
                skins.models.push_back(skin);
    return skins;
}

// Must run before the weights change, or undo would bring back the new ones. Both callers create a
// vn_HistoryStep just before.
static void saveWeights(const Skins &skins)
{
    for (__VN_Model *skin : skins.models)
        vn_envelopeSaveHistoryWeights(VN_findGlData(vn_currentGrafList(), skin, VN_GRAF_MODEL));
}

// ---- By distance

void vn_envelopReassignAuto()
{
    const Skins skins = selectedSkins();
    // The answers count from 0, so 1 is "Yes".
    if (!skins.root || skins.models.empty() ||
        VN_dialogRequest2("An automatic reassignment will", "destroy the current assignment.",
                          "Do you want to do it anyway?", "No", "Yes") != 1)
        return;
    const VN_AssMthd method = vn_askAssignment(nullptr);
    if (method == VN_ASSMTHD_CANCELLED)
        return;

    // Created only after both questions are answered, so a cancelled command leaves no step
    // behind.
    const vn_HistoryStep step;
    saveWeights(skins);
    for (__VN_Model *skin : skins.models)
        vn_envelopReassign(skin, /*selected=*/false, method);
    VN_displayStatusMessage("Reassignment done");
}

// Does nothing for a model without a skeleton root. Otherwise the user chooses how the changed
// model's points are assigned, or cancels to keep them.
void VN_envelopNewVertAssign(__VN_Model *envelope)
{
    if (!VN_envelopSkelRoot(envelope))
        return;

    VN_statusDisplayMessage("The envelope has changed: \"Cancel\" keeps its points.", VN_SEVERITY_WARNING);
    const VN_AssMthd method = vn_askAssignment(nullptr);
    if (method != VN_ASSMTHD_CANCELLED)
        return vn_envelopReassign(envelope, /*selected=*/false, method);
    // Reached only on cancel: no weights are assigned anew, but the model is still updated, after
    // its mark is cleared.
    envelope->flags &= ~VN_MARK_SKIN_POSED;
    VN_envelopCompUpdate(envelope);
}

// Only the models that vn_newSkins returns are added. If there are none, the user isn't asked.
void VN_envelopAddNewParts(__VN_Model *envelope, __VN_Model *part)
{
    const std::vector<__VN_Model *> added = vn_newSkins(envelope, part);
    if (added.empty())
        return;

    // The user has agreed to add these models, so their points must be assigned even if this question is cancelled.
    const VN_AssMthd method = vn_askAssignment(nullptr);
    vn_envelopeAddSkins(envelope, added, method == VN_ASSMTHD_CANCELLED ? VN_ASSMTHD_WEIGHTED : method);
}

// ---- By hand

// Returns why the tagged points can't be assigned to the joint; null: they can. The joint must be bound to all the
// skins.
static const char *whyNotJoint(__VN_Model *joint, const Skins &skins)
{
    if (VN_envelopLevel(joint) < 0)
        return "An assigned skeleton model must be selected.";
    const auto isBoundToJoint = [joint](const __VN_Model *skin) {
        return vn_bonePoints(joint, skin) != nullptr;
    };
    // With no skins, all_of is true and the joint passes. vn_envelopReassignMan then counts no
    // assigned skin and warns.
    if (vn_modelIsChainRoot(joint) || joint->envRole == VN_ENV_ROOT_LOCAL ||
        !std::all_of(skins.models.begin(), skins.models.end(), isBoundToJoint))
        return "Cannot assign tagged vertices to this model";
    return nullptr;
}

// Assigns the tagged points to the joint; null: to no joint. Returns false if no points are tagged.
static bool assignPoints(__VN_Model *skin, __VN_Model *root, __VN_Model *joint)
{
    // Weights are percentages, so 100 gives the joint the whole point. Without a joint, the weight
    // set is 0.
    const float weight = joint ? 100 : 0;
    // A rigid skin is assigned as a whole, so its tags don't matter and it always counts as
    // assigned.
    if (skin->envRole == VN_ENV_RIGID) {
        VN_envelopWeightUpdate(skin, root, joint, weight, VN_WEIGHT_SET);
        return true;
    }
    const std::vector<int> points = vn_taggedPoints(skin);
    // Stays in scope until the function returns, and so spans all weight changes of this skin.
    const vn_SkeletonAtRest atRest(skin);
    for (const int point : points)
        VN_envelopVertWeightUpdate(skin, root, joint, point, weight, VN_WEIGHT_SET, /*reach=*/nullptr);
    return !points.empty();
}

// The left button assigns the tagged points to a joint that the user picks. The middle button
// skips the pick, so the joint stays null and the points go to no joint.
void vn_envelopReassignMan(VN_Event *event)
{
    if (event->code != gl::LEFTMOUSE && event->code != gl::MIDDLEMOUSE)
        return;
    const Skins skins = selectedSkins();
    if (!skins.root)
        return;

    __VN_Model *joint = nullptr;
    if (event->code == gl::LEFTMOUSE) {
        const char *noModel = "A skeleton model must be selected.";
        const auto isJoint = [&](const __VN_GrafNode *node) {
            __VN_Model *model = vn_modelOf(node);
            return model && !whyNotJoint(model, skins);
        };
        const __VN_GrafNode *picked = vn_actorPicked(event, isJoint, noModel);
        if (!picked)
            return displayStatusWarning(noModel);
        joint = vn_modelOf(picked);
        // The filter for picking only says yes or no. This second call gets the reason as text for
        // the user.
        if (const char *why = whyNotJoint(joint, skins))
            return displayStatusWarning(why);
    }

    const vn_HistoryStep step;
    saveWeights(skins);
    // Counts skins, not points: each true from assignPoints adds 1. With three skins, one of them
    // flexible and without tags, the count is 2, so the other two are reassigned and the user is
    // told that one was ignored.
    size_t assigned = 0;
    for (__VN_Model *skin : skins.models)
        assigned += assignPoints(skin, skins.root, joint);
    if (assigned == 0)
        return displayStatusWarning("An envelope with tagged vertices must be selected.");
    // One update after the loop covers all skins, as they share this root.
    VN_envelopHierUpdate(skins.root);
    if (assigned < skins.models.size())
        displayStatusWarning("Flexible envelopes with no tagged vertices are ignored");
    else
        VN_displayStatusMessage("Reassignment done");
}
