// Commands that bind skins to skeletons.

#include <algorithm>
#include <limits>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/skeleton.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/kinematics/actor_command.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/brothers.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "dialogs/automatic_envelope.h"
#include "dialogs/envelope_assignment.h"
#include "editor/deform/envelope.h"
#include "editor/kinematics/actor_pick.h"
#include "editor/kinematics/dynamic_link_commands.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/view/pick.h"
#include "platform/gl/gl.h"

// ---- Dialogs

namespace
{
using enum dialogs::envelope_assignment::Item;

// What the user set in the assignment dialog. vn_askAssignment keeps a copy between calls. The two
// numbers aren't in it, as the joint count lives in VN_AssgnJntsDefNb and the level count belongs
// to the caller.
struct Assignment {
    vn_Choice method = {METHOD, 2}; // nearest, weighted
    vn_Choice depth = {DEPTH, 2};   // all levels, or the typed number
    bool asksLevels = false;

    void show(__VN_Dialog *dialog) const
    {
        method.show(dialog);
        depth.show(dialog);
        VN_setStateGhost(dialog, JOINTS, method.chosen == 0);
        // The buttons of a choice have consecutive item numbers. Without levels to ask for, the
        // whole depth part is ghosted; with them, the number is ghosted only while "all levels" is
        // chosen.
        for (int i = 0; i < depth.count; ++i)
            VN_setStateGhost(dialog, DEPTH + i, !asksLevels);
        VN_setStateGhost(dialog, LEVELS, !asksLevels || depth.chosen == 0);
    }
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *assignment = static_cast<Assignment *>(data);
        if (assignment->method.handleClick(dialog, item) || assignment->depth.handleClick(dialog, item))
            assignment->show(dialog);
    }
};
} // namespace

VN_AssMthd vn_askAssignment(int *levels)
{
    // The edited copy replaces this only after OK, so a cancelled dialog leaves the next one as it
    // was.
    static Assignment remembered;
    Assignment assignment = remembered;
    assignment.asksLevels = levels != nullptr;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return VN_ASSMTHD_CANCELLED;
    vn_showNumber(dialog, JOINTS, VN_AssgnJntsDefNb, /*decimals=*/0);
    if (levels)
        vn_showNumber(dialog, LEVELS, *levels, /*decimals=*/0);
    assignment.show(dialog);
    if (!vn_askDialog(dialog, OK, CANCEL, Assignment::click, &assignment))
        return VN_ASSMTHD_CANCELLED;

    remembered = assignment;
    // With "all levels" the number stays as passed in, so the caller must pass the full depth. A
    // typed 0 or -3 becomes 1. The pointer is tested too, since the remembered depth choice may
    // come from a call that did ask for levels.
    if (levels && assignment.depth.chosen == 1)
        *levels = std::max(1, VN_getTexedLong(dialog, LEVELS));
    if (assignment.method.chosen == 0)
        return VN_ASSMTHD_NEAREST;
    VN_AssgnJntsDefNb = std::max(1, VN_getTexedLong(dialog, JOINTS));
    return VN_ASSMTHD_WEIGHTED;
}

namespace
{
struct Tube {
    int steps = 8; // for each joint
    bool capsFirst = true, capsSecond = true;
    vn_Choice kind = {dialogs::automatic_envelope::KIND, 2}; // patch, NURBS surface
};
} // namespace

static bool askTube(bool hasCurve, Tube *tube)
{
    using enum dialogs::automatic_envelope::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    static Tube remembered;
    Tube edited = remembered;
    // One function serves the clicks and the first display, where it is called with item 0. It
    // changes only the edited copy, so a cancel loses the changes.
    const auto show = [](__VN_Dialog *shown, int item, void *data) {
        auto *tubeData = static_cast<Tube *>(data);
        tubeData->kind.handleClick(shown, item);
        if (item == CAP_FIRST)
            tubeData->capsFirst = !tubeData->capsFirst;
        if (item == CAP_SECOND)
            tubeData->capsSecond = !tubeData->capsSecond;
        VN_setStateItem(shown, CAP_FIRST, tubeData->capsFirst);
        VN_setStateItem(shown, CAP_SECOND, tubeData->capsSecond);
    };
    show(dialog, /*item=*/0, &edited);
    edited.kind.show(dialog);
    vn_showNumber(dialog, STEPS, edited.steps, /*decimals=*/0);
    for (const int item : {int(KIND), KIND + 1, int(KIND_LABEL)}) // a picked curve decides the kind
        VN_setStateGhost(dialog, item, hasCurve);
    if (!vn_askDialog(dialog, OK, CANCEL, show, &edited))
        return false;
    // A typed 1 gives 2 and 250 gives 100. The limited number is also the one remembered for the
    // next dialog.
    edited.steps = std::clamp(VN_getTexedLong(dialog, STEPS), 2, 100);
    *tube = remembered = edited;
    return true;
}

// ---- Which models can be skeletons and skins

static bool canBeSkeleton(const __VN_Model *model)
{
    return !vn_isAssignmentBound(model) && (model->envRole == VN_ENV_NONE ||
                                            model->envRole == VN_ENV_PARENT || model->envRole == VN_ENV_SKEL);
}

static const char *whyNoSkeleton(__VN_Model *model)
{
    // A level of 0 or more means that the model already belongs to a bound skeleton. This is
    // tested first, as its message says more than the general one.
    if (VN_envelopLevel(model) >= 0)
        return "This skeleton is already assigned to an envelope";
    return canBeSkeleton(model) ? nullptr : "This model cannot be set as a skeleton model";
}

// Prepares a model to be a skin. Skins are moved by their joints alone, so a simulation is removed; the user can
// refuse.
static bool prepareSkin(__VN_Model *envelope, __VN_Model *skeleton)
{
    // The user's refusal comes before the adjustment for classical scaling, so that a refused
    // command leaves the scaling as it was.
    if (envelope->chnVars && !vn_dynamicEnvelopPrepare(envelope))
        return false;
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        vn_envAdjustBeforeSet(skeleton, envelope);
    return true;
}

// Returns the root of the hierarchy that the user picked. Bones lie inside their skin, so a click on both takes the
// hierarchy that isn't selected.
static __VN_GrafNode *pickedRoot(const VN_Event *event, __VN_Model *selected)
{
    // The root of the selected model is looked up once, when the test is made. Nodes that aren't
    // models fail the test.
    const auto isInOtherHierarchy = [ownRoot = VN_modelRoot(selected)](const __VN_GrafNode *node) {
        __VN_Model *model = vn_modelOf(node);
        return model && VN_modelRoot(model) != ownRoot;
    };
    __VN_GrafNode *node = vn_actorPicked(event, isInOtherHierarchy);
    return node ? VN_graflistFindRoot(node) : nullptr;
}

// ---- Attach a skeleton to a skin

static bool isUntransformed(const __VN_Model *model)
{
    return VN_matrixEqual(model->gmat, VN_identite);
}

// Returns whether f-curves, constraints or the like move the model or one of its ancestors.
static bool isMoved(const __VN_Model *model)
{
    for (; model; model = model->father) {
        const __VN_Elem *elem = vn_elementOf(model);
        // The group exists only if nbGroups exceeds its index, so this is tested before groups is
        // read. A parent link in it doesn't count as movement, as it merely ties the model to its
        // father.
        const bool hasGroup = elem && elem->forward.nbGroups > VN_RELGR_TRANSFO;
        if (hasGroup)
            for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_TRANSFO]))
                if (relation.id != VN_REL_PARENT_LINK)
                    return true;
    }
    return false;
}

static bool hasKeyedSon(const __VN_Model *model)
{
    for (const __VN_Model *son = model->son; son; son = son->brother)
        if (vn_isKeyedBelowParent(son))
            return true;
    return false;
}

static void removeKeysOfPosition(__VN_Model *model)
{
    for (const int attribute : {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION, VN_ATTR_MODEL_TRANSLATION})
        vn_edFcvRemove(model, chapters::models, VN_RELGR_TRANSFO, attribute, attribute);
    VN_edCheckAnimFileDispose(vn_elementOf(model), chapters::models);
}

namespace
{
// STAYS: nothing had to be done. FROZEN: the skin's transformation went into its points.
// GOES_ALONG: the user accepts that the skeleton leaves its place. GIVEN_UP: the user cancelled or
// the freeze failed, and the caller must stop before joining the two.
enum class Pose { STAYS, FROZEN, GOES_ALONG, GIVEN_UP };
}

// Below the skin, the keys of the skeleton are relative to the skin. If the skeleton is keyed, the transformation of
// the skin is therefore frozen into its points first, so that the keys still mean places in the world.
static Pose keepPose(__VN_GrafNode *envelopeNode, const __VN_Model *skeleton)
{
    __VN_Model *envelope = vn_modelOf(envelopeNode);
    const bool moves = isMoved(envelope);
    // Nothing is at stake if the skeleton has no keys, or if the envelope has the identity matrix
    // and nothing moves it, so that places relative to it and in the world agree.
    if (!vn_isKeyedBelowParent(skeleton) || (isUntransformed(envelope) && !moves))
        return Pose::STAYS;

    // Freezing helps only if no son of the envelope is keyed, as such keys count from the envelope
    // too, and if the father is absent or neither transformed nor moved, as it would still carry
    // the skeleton afterwards.
    const bool canStay =
        !hasKeyedSon(envelope) &&
        (!envelope->father || (isUntransformed(envelope->father) && !isMoved(envelope->father)));
    if (!canStay || moves) {
        constexpr int FREEZE = 2;
        const char *what = "The skeleton is keyed, and will leave its place:",
                   *why = "its keys will count from the envelope.";
        // An answer of 1 goes on and 2 freezes; anything else gives up. The third button is
        // offered only if freezing can work and the envelope has keys of its own to remove. An
        // envelope moved by constraints alone gets two buttons.
        const int answer =
            canStay && vn_isKeyedBelowParent(envelope)
                ? VN_dialogRequest3(what, why, "Or freeze the envelope as it stands, without its own keys?",
                                    "Cancel", "Continue", "Freeze")
                : VN_dialogRequest2(what, why, "", "Cancel", "Continue");
        if (answer < FREEZE)
            return answer == 1 ? Pose::GOES_ALONG : Pose::GIVEN_UP;
        // Reached only after the answer "Freeze". The keys must go before the freeze, as they
        // would move the frozen points again.
        removeKeysOfPosition(envelope);
    }
    return vn_freezeTransformation(envelopeNode) ? Pose::FROZEN : Pose::GIVEN_UP;
}

// A rigid envelope moves its parts as wholes, but not its topmost model.
static bool standsStill(const __VN_Model *envelope)
{
    // Looks for the first direct son that is rigid too. If the sons have other roles only, such as
    // the skeleton, the search ends at null and nothing can move.
    const __VN_Model *son = envelope->envRole == VN_ENV_RIGID ? envelope->son : nullptr;
    while (son && son->envRole != VN_ENV_RIGID)
        son = son->brother;
    return envelope->envRole == VN_ENV_RIGID && !son;
}

// The selected model is the skin, and the picked hierarchy is the skeleton, which becomes a child
// of the skin. The checks and the assignment dialog come first, then the history is saved, then
// the two are joined and bound. The saves must see the state before the joining.
void vn_chainAttach(VN_Event *event, int global)
{
    __VN_GrafNode *envelopeNode = vn_actorSelected();
    __VN_Model *envelope = vn_modelOf(envelopeNode);
    if (!envelope)
        return;
    if (vn_isLocalEnvelope(envelope))
        return displayStatusWarning("The selected model is already used as a local envelope");
    // The walk goes up to the model for which VN_mainGlobEnv holds. It can run past the root, so
    // envelope may be null until the test below.
    if (vn_isGlobalEnvelope(envelope)) // skeletons belong to the topmost model of the envelope
        while (envelope && !VN_mainGlobEnv(envelope))
            envelope = envelope->father;
    // An envelope that is global already skips vn_canBeSkin, so that it can take further
    // skeletons.
    const VN_EnvRole role = global ? VN_ENV_GLOBAL : VN_ENV_RIGID;
    if (!envelope || (!vn_isGlobalEnvelope(envelope) && !vn_canBeSkin(envelope, role)))
        return displayStatusWarning("The selected model cannot be assigned as an envelope");
    envelopeNode = VN_findGlData(vn_currentGrafList(), envelope, VN_GRAF_MODEL);

    __VN_GrafNode *skeletonNode = pickedRoot(event, envelope);
    __VN_Model *skeleton = vn_modelOf(skeletonNode);
    if (!skeleton)
        return;
    if (VN_modelRoot(envelope) == skeleton)
        return displayStatusWarning("Envelope and skeleton already share a hierarchy.");
    if (const char *why = whyNoSkeleton(skeleton))
        return displayStatusWarning(why);
    if (!prepareSkin(envelope, skeleton) || !vn_modelMayJoin(envelope, skeleton))
        return;

    // The suggested number is the greatest depth among the new skeleton and the top-level
    // skeletons already below the skin, local roots left out. With 3 for the new one and 5 for an
    // older one, the dialog starts at 5.
    int levels = vn_skeletonDepth(skeleton);
    for (__VN_Model *son = envelope->son; son; son = son->brother)
        if (VN_envelopLevel(son) == 0 && !vn_isLocalRoot(son))
            levels = std::max(levels, vn_skeletonDepth(son));
    const VN_AssMthd method = vn_askAssignment(&levels);
    if (method == VN_ASSMTHD_CANCELLED)
        return;

    // Begun before keepPose, which can remove keys and freeze points. If that gives up, the two
    // hierarchies haven't been joined yet.
    const vn_HistoryStep step;
    const Pose pose = keepPose(envelopeNode, skeleton);
    if (pose == Pose::GIVEN_UP)
        return;
    // The skins are saved first, as the second loop moves other along its brothers and leaves it
    // null. That loop skips local roots and models that aren't at level 0.
    if (__VN_Model *other = VN_envelopSkelRoot(envelope)) { // the new joints take over points
        for (__VN_Model *skin : vn_skinsOfSkeleton(other))
            vn_envelopeSaveHistoryWeights(VN_findGlData(vn_currentGrafList(), skin, VN_GRAF_MODEL));
        for (; other; other = other->brother) // their levels may change
            if (VN_envelopLevel(other) == 0 && !vn_isLocalRoot(other))
                vn_modelSaveHistorySkeleton(other);
    }
    vn_modelSaveHistorySkeleton(skeleton);
    VN_modelSaveHistoryParenting(skeletonNode, envelopeNode, VN_SAVE_JOIN);
    VN_modelCreateParent(envelopeNode, skeletonNode, VN_SELECT_FATHER);
    vn_modelPlaceBefore(skeleton, envelope->son);
    skeleton->envRole = VN_ENV_SKEL;
    vn_envelopeBind(envelope, role, skeleton, levels, method);
    vn_checkScene();
    if (pose == Pose::FROZEN)
        return vn_printMessage(VN_SEVERITY_MESSAGE, "\"%s\" was frozen, so that the keyed skeleton stays.",
                               envelope->name);
    if (standsStill(envelope))
        return VN_displayStatusMessage("Nothing will move: only parts of a rigid envelope do.");
    VN_displayStatusMessage(pose == Pose::GOES_ALONG ? "Done. Skeleton keys are relative to the envelope."
                                                     : "Done");
}

// ---- Attach a skin to a skeleton

// Returns the model that carries the skin: in a chain, the first joint.
static __VN_Model *carrierOf(__VN_Model *skeleton)
{
    // For a chain root R with first joint J this gives J, so the skin hangs below J, while
    // vn_envelopeBind still gets R as the skeleton.
    return vn_modelIsChainRoot(skeleton) ? skeleton->son : skeleton;
}

static void placeBehindFirst(__VN_Model *envelope)
{
    // With sons A, B and the new E, the order becomes A, E, B. The envelope must be joined
    // already, as its father and the father's first son are read here.
    vn_modelPlaceBefore(envelope, envelope->father->son->brother);
}

// The reverse of vn_chainAttach: the selected model is the skeleton, and the picked skin becomes a
// child of it. The pose of a keyed skin isn't kept; the closing message says that its keys now
// count from the skeleton.
void vn_envelopeAttach(VN_Event *event)
{
    __VN_GrafNode *skeletonNode = vn_actorSelected();
    __VN_Model *skeleton = vn_modelOf(skeletonNode);
    if (!skeleton)
        return;
    if (const char *why = whyNoSkeleton(skeleton))
        return displayStatusWarning(why);
    // One direct son that can be a skeleton is enough, as the selected model is the other of the
    // two. Models further down aren't looked at.
    bool hasParts = false;
    for (const __VN_Model *son = skeleton->son; son; son = son->brother)
        hasParts |= canBeSkeleton(son);
    if (!hasParts)
        return displayStatusWarning("Local envelopes need a skeleton of two valid models.");

    __VN_GrafNode *envelopeNode = pickedRoot(event, skeleton);
    __VN_Model *envelope = vn_modelOf(envelopeNode);
    if (!envelope)
        return;
    if (VN_modelRoot(skeleton) == envelope)
        return displayStatusWarning("Envelope and skeleton already share a hierarchy.");
    if (envelope->envRole != VN_ENV_NONE)
        return displayStatusWarning("This model is already part of an envelope or skeleton");
    if (!vn_canBeSkin(envelope, VN_ENV_LOCAL))
        return displayStatusWarning("The selected model cannot be assigned as an envelope");
    __VN_Model *carrier = carrierOf(skeleton);
    if (!prepareSkin(envelope, skeleton) || !vn_modelMayJoin(carrier, envelope))
        return;

    int levels = vn_skeletonDepth(skeleton);
    const VN_AssMthd method = vn_askAssignment(&levels);
    if (method == VN_ASSMTHD_CANCELLED)
        return;

    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *carrierNode = VN_findGlData(list, carrier, VN_GRAF_MODEL);
    const vn_HistoryStep step;
    VN_unselectGrafnode(list, skeletonNode);
    vn_modelSaveHistorySkeleton(skeleton);
    VN_modelSaveHistoryParenting(envelopeNode, carrierNode, VN_SAVE_JOIN);
    VN_modelCreateParent(carrierNode, envelopeNode, VN_SELECT_FATHER);
    placeBehindFirst(envelope);
    vn_envelopeBind(envelope, VN_ENV_LOCAL, skeleton, levels, method);
    vn_checkScene();
    VN_displayStatusMessage(
        vn_isKeyedBelowParent(envelope) ? "Done. Envelope keys are relative to the skeleton." : "Done");
}

// ---- Make a tube round a chain

void vn_autoEnvelopSet(VN_Event *event)
{
    __VN_GrafNode *rootNode = vn_actorSelected();
    __VN_Model *root = vn_modelOf(rootNode);
    if (!root || (event->code != gl::LEFTMOUSE && event->code != gl::MIDDLEMOUSE))
        return;
    if (!vn_modelIsChainRoot(root) || !root->son)
        return displayStatusWarning("A chain root must be selected.");
    if (VN_envelopLevel(root) >= 0)
        return displayStatusWarning("This skeleton is already assigned to an envelope");

    // The left button makes the tube with a picked curve, the middle one leaves curve null and
    // makes it without.
    __VN_Model *curve = nullptr;
    if (event->code == gl::LEFTMOUSE) {
        const __VN_GrafNode *picked = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
        curve = vn_modelOf(picked);
        if (!curve || (curve->type != VN_MODELTYPE_SPLINE && curve->type != VN_MODELTYPE_NURBS_CURVE))
            return displayStatusWarning("You must pick a curve (spline or NURBS)");
    }
    Tube tube;
    // The assignment is asked for only if the tube dialog was accepted. The null ghosts the depth
    // choice, as the whole chain is bound in any case.
    const VN_AssMthd method = askTube(curve, &tube) ? vn_askAssignment(nullptr) : VN_ASSMTHD_CANCELLED;
    if (method == VN_ASSMTHD_CANCELLED)
        return;

    // The scaling is frozen before the tube is made, so that the tube is built round the chain as
    // it will stay.
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        vn_classicFreezeRootScaling(root, /*recurse=*/1);
    __VN_Model *envelope =
        vn_skeAutoEnvelope(root, curve, tube.steps, tube.capsFirst, tube.capsSecond, tube.kind.chosen);
    VN_GrafList *list = vn_currentGrafList();
    __VN_GrafNode *node =
        envelope ? VN_graflistAddData(list, envelope, VN_GRAF_MODEL, VN_ADD_SELECTED) : nullptr;
    if (!node)
        return displayStatusWarning("No envelope could be made of this curve");

    __VN_Model *joint = root->son;
    __VN_GrafNode *jointNode = VN_findGlData(list, joint, VN_GRAF_MODEL);
    const vn_HistoryStep step;
    vn_modelSaveHistorySkeleton(root);
    vn_grafnodeSaveHistoryAdd(node);
    VN_modelSaveHistoryParenting(node, jointNode, VN_SAVE_JOIN);
    VN_modelCreateParentship(joint, envelope);
    placeBehindFirst(envelope);
    VN_graflistLinkModel(list, jointNode, node, /*select=*/1);
    VN_modelUpdateSonState(joint, envelope, VN_MODEL_ALONE);
    // The largest int sets no limit to the levels, so the whole chain takes part, however deep it
    // is.
    vn_envelopeBind(envelope, VN_ENV_FLEXIBLE, root, std::numeric_limits<int>::max(), method);
    vn_checkScene();
}
