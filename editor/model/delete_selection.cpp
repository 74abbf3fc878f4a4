// The command that deletes the selection. It first checks whether everything selected may be deleted, and asks about
// models with unsaved changes.

#include <algorithm>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/saved_state.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/camera/shown_camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/delete_one.h"
#include "dialogs/delete_several.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/view/draw_list.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Deleting one node can delete others, so each node is looked up again just before it is deleted.
struct SelectedNode {
    // Data and type together identify the node; its address isn't kept, as it could dangle after
    // another deletion.
    void *data;
    VN_GrafType type;
    bool isUnsaved = false; // only for models

    // Returns null if the node is gone and also if it is no longer selected. VN_deleteSelection()
    // counts these nulls to learn how many nodes were deleted.
    __VN_GrafNode *node() const
    {
        __VN_GrafNode *grafNode = VN_findGlData(vn_currentGrafList(), data, type);
        return grafNode && VN_grafNodeIsSelected(grafNode) ? grafNode : nullptr;
    }
};

// Collects the selection before anything is deleted, because deletions change the list that is
// walked here.
static std::vector<SelectedNode> selectedNodes()
{
    std::vector<SelectedNode> selected;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (VN_grafNodeIsSelected(node))
            selected.push_back({node->data, node->type});
    return selected;
}

static bool isCamera(const __VN_GrafNode *node)
{
    return vn_kindOfNode(node->type) == VN_CHAP_CAMERAS;
}

// Returns the message for the user, or null if the node may be deleted. Nodes that aren't models
// are never refused here.
static const char *whyNotDeleted(const __VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return nullptr;
    if (!VN_skeValidateCopyDelete(model, node->selected))
        return "A part of a chain cannot be deleted";
    if (const char *refusal = vn_dynaDeleteRefusal(model, node->selected))
        return refusal;
    if (model->father && vn_nullMakesSurface(model->father))
        return "Can't delete a part of a hierarchy in relation.";
    return nullptr;
}

// Returns whether a model has changes that no file has. The changed flag alone isn't enough: it can be set right after
// a load. present: the digest of the current scene, made when it is first needed.
static bool isUnsaved(const __VN_GrafNode *node, std::optional<vn_SceneDigest> *present)
{
    VN_ElemDict *dict = vn_currentDict();
    __VN_Model *model = vn_modelOf(node);
    const bool isBranch = node->selected == VN_SELECTED_HEAD;
    // Covers all models below a selected head, but otherwise just the model itself. A node without
    // a model ends the loop at once and counts as saved.
    for (__VN_Model *each = model; each; each = isBranch ? VN_modelNextSon(model, each) : nullptr) {
        vn_forgetAnimatedChanges(each);
        if (!each->changed)
            continue;
        const __VN_Elem *elem = vn_elementOf(each);
        const std::optional<vn_SceneDigest> &saved = vn_savedState(dict).digest;
        // Without an element or a saved digest there is nothing to compare with, and an element
        // that was made here has no file yet. All these count as unsaved.
        if (!elem || !saved || elem->isNew == VN_ELEM_MADE)
            return true;
        // `present` belongs to the caller, so one digest serves all nodes of the command.
        if (!*present)
            *present = vn_sceneDigest(dict);
        if ((*present)->of(chapters::models, elem->index) != saved->of(chapters::models, elem->index))
            return true;
    }
    return false;
}

// Highlights the nodes that will be deleted.
static void highlight(std::span<const SelectedNode> selected)
{
    std::vector<__VN_GrafNode *> nodes;
    for (const SelectedNode &each : selected) {
        __VN_GrafNode *node = each.node();
        // The nodes of a branch follow their head in the list. A head with nbSub 3 thus adds four
        // nodes, itself included; any other node adds only itself.
        const int below = vn_modelOf(node) && node->selected == VN_SELECTED_HEAD ? node->nbSub : 0;
        for (int i = 0; i <= below && node; ++i, node = node->next)
            nodes.push_back(node);
    }
    VN_myclearSelect();
    vn_showNodes(/*highlight=*/3, nodes);
    // Brings the highlighting to the screen before a dialog waits for the user.
    gl::swapbuffers();
}

static void deleteNode(__VN_GrafNode *node)
{
    // The envelope is released first, while the node and its model still exist.
    if (vn_modelOf(node))
        vn_envelopeReleaseDeleted(node, node->selected == VN_SELECTED_HEAD);
    VN_graflistDeleteSelection(vn_currentGrafList(), node);
}

static void deleteAll(std::span<const SelectedNode> selected)
{
    // Refusals are checked again here, since noQuestions skips howToDelete() and earlier deletions
    // may have changed the hierarchy. Cameras are passed over.
    for (const SelectedNode &each : selected)
        if (__VN_GrafNode *node = each.node(); node && !isCamera(node) && !whyNotDeleted(node))
            deleteNode(node);
}

// ---- One by one

namespace
{
// The values follow the order of the buttons in ask(), whose number is cast to this type.
enum class Answer : int { YES, ALL, NO, CANCEL };
}

static Answer ask(const SelectedNode &selected)
{
    __VN_GrafNode *node = selected.node();
    const char *question = nullptr;
    if (vn_modelOf(node))
        question = selected.isUnsaved ? "Do you want to delete this model?" : nullptr;
    else if (vn_kindOfNode(node->type) == VN_CHAP_LIGHTS)
        question = "Do you want to delete this light?";
    else if (node->type == VN_GRAF_WAVE)
        question = "Do you want to delete this wave?";
    else if (node->type == VN_GRAF_SELECTION)
        question = "Do you want to delete this named selection?";
    // Saved models, materials, textures and animations have no question and are deleted without
    // one.
    if (!question)
        return Answer::YES;

    highlight({&selected, 1});
    const int answer = vn_dialogAskLoss(question, "", "", "Yes", "Delete All", "No", "Cancel");
    // A negative number is none of the four buttons and counts as Yes.
    return answer < 0 ? Answer::YES : Answer(answer);
}

static bool canBeDeleted(VN_GrafType type)
{
    return vn_graftypeIsModel(type) || vn_kindOfNode(type) == VN_CHAP_LIGHTS || type == VN_GRAF_WAVE ||
           type == VN_GRAF_SELECTION || type == VN_GRAF_MATERIAL || type == VN_GRAF_TEXTURE2D ||
           type == VN_GRAF_TEXTURE3D || type == VN_GRAF_ANIMATION;
}

// Asks for each node before any is deleted. Returns nothing if the user cancels.
static std::optional<std::vector<SelectedNode>> chooseOneByOne(std::span<const SelectedNode> selected)
{
    std::vector<SelectedNode> chosen;
    const void *last = nullptr; // a spot and its interest are one light
    for (size_t i = 0; i < selected.size(); ++i) {
        __VN_GrafNode *node = selected[i].node();
        // `last` is updated for each node found, so only neighbours with the same data are
        // recognized. Data L, L, M leads to a question for the first L and for M.
        const bool isAsked = node && std::exchange(last, node->data) == node->data;
        if (!node || isAsked || !canBeDeleted(node->type))
            continue;

        switch (ask(selected[i])) {
        case Answer::YES:
            chosen.push_back(selected[i]);
            break;
        case Answer::ALL: // nodes that the user answered No for aren't deleted
            // Takes the present node and all after it, without further questions. With five nodes,
            // No for the first, Yes for the second and Delete All at the third choose the last
            // four. Cameras among them are left out by deleteAll().
            chosen.insert(chosen.end(), selected.begin() + ptrdiff_t(i), selected.end());
            return chosen;
        case Answer::NO:
            break;
        case Answer::CANCEL:
            // Nothing has been deleted yet, so the caller can simply return.
            return std::nullopt;
        }
    }
    return chosen;
}

static void deleteOneByOne(std::span<const SelectedNode> selected)
{
    const std::optional<std::vector<SelectedNode>> chosen = chooseOneByOne(selected);
    if (!chosen)
        return;
    // Cameras are hidden only after all questions, so that Cancel leaves them shown.
    for (const SelectedNode &each : selected)
        if (const __VN_GrafNode *node = each.node(); node && isCamera(node)) { // cameras are only hidden
            // The display of the camera and of its interest is saved before both change, for undo.
            vn_grafnodeSaveHistoryDisplay(vn_cameraNode(VN_procData->camera, VN_GRAF_CAMERA));
            vn_grafnodeSaveHistoryDisplay(vn_cameraNode(VN_procData->camera, VN_GRAF_CAMERA_INTEREST));
            VN_hideCamera();
            VN_itemRelaxConstraint(node->data, node->type);
        }
    deleteAll(*chosen);
}

// ---- Checks before the deletion

enum class Manner { ALL, ONE_BY_ONE };

// Asks how to delete one node or several. Returns nothing if the user cancels.
static std::optional<Manner> confirm(bool several)
{
    __VN_Dialog *dialog =
        VN_dialogOpen(several ? int(dialogs::delete_several::DIALOG) : dialogs::delete_one::DIALOG);
    if (!dialog)
        return Manner::ALL;

    VN_dialogDraw(dialog);
    const int cancel = several ? int(dialogs::delete_several::CANCEL) : dialogs::delete_one::CANCEL;
    int item;
    // Other items are ignored. The range works because Cancel has the highest number of the
    // buttons.
    do
        item = VN_dialogGetEvent(dialog);
    while (item < 1 || item > cancel);
    VN_dialogClose(dialog);
    return item == cancel ? std::nullopt
                          : std::optional(item == dialogs::delete_several::DELETE_ALL ? Manner::ALL
                                                                                      : Manner::ONE_BY_ONE);
}

// One refused node stops the whole command, with a message. The unsaved marks set here are what
// ask() later uses to decide about a question for a model.
static std::optional<Manner> howToDelete(std::vector<SelectedNode> &selected)
{
    bool anyUnsaved = false;
    std::optional<vn_SceneDigest> present;
    for (SelectedNode &each : selected) {
        const __VN_GrafNode *node = each.node();
        if (const char *refusal = whyNotDeleted(node)) {
            VN_statusDisplayMessage(refusal, VN_SEVERITY_WARNING);
            return std::nullopt;
        }
        each.isUnsaved = isUnsaved(node, &present);
        anyUnsaved |= each.isUnsaved;
    }
    // Without unsaved models the general dialog is skipped, but ask() still asks about lights,
    // waves and named selections.
    if (!anyUnsaved)
        return Manner::ONE_BY_ONE;

    highlight(selected);
    return confirm(selected.size() > 1);
}

void vn_nameDeletion(const std::string &deleted)
{
    vn_historyNameStep(("deletion of " + deleted).c_str());
}

void VN_deleteSelection(int noQuestions)
{
    std::vector<SelectedNode> selected = selectedNodes();
    if (selected.empty())
        return;

    // With noQuestions the checks and dialogs are skipped, and deleteAll() silently leaves out
    // nodes that may not be deleted.
    const std::optional<Manner> manner = noQuestions ? Manner::ALL : howToDelete(selected);
    // Redraws, as the nodes may still be highlighted from the question.
    if (!manner)
        return vn_refreshContents();

    // The name has to be copied now, because the node may not exist after the deletion.
    const char *name = VN_grafnodeGetName(selected[0].node());
    const std::string single = name ? name : "object";
    // Gathers all deletions in one step for undo. If no cluster was opened by this call, it must
    // not close one below.
    const int opened = VN_historyOpenCluster();
    {
        // Set only while nodes are deleted; the end of the block restores the former value.
        const TemporaryValue slides(VN_schemSlideItem, selected.size() == 1);
        *manner == Manner::ALL ? deleteAll(selected) : deleteOneByOne(selected);
    }
    // Counts the nodes that are really gone, also those deleted along with others. If three were
    // selected and one was kept, the step is named after "2 objects"; if none is gone, it gets no
    // name.
    if (const auto deletedCount =
            std::ranges::count_if(selected, [](const SelectedNode &each) { return !each.node(); }))
        vn_nameDeletion(selected.size() == 1 ? single : std::to_string(deletedCount) + " objects");
    if (opened)
        VN_historyCloseCluster();

    VN_elemdictRemoveAllEmptyAnim(vn_currentDict(), chapters::animation);
    VN_schemComputeHierarchiesBBox(vn_currentDict());
    vn_checkScene();
    vn_cusRefreshAll();
    vn_historyTellLostFormulas();
}
