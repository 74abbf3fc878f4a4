// The dialog that sets the weights of points at each joint by numbers.

#include <math.h>
#include <stdio.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/deform/envelope.h"
#include "core/deform/envelope/pose.h"
#include "core/deform/envelope/skeleton.h"
#include "core/deform/envelope/weights_copy.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/dialog/typed_text.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/graflist/former_selection.h"
#include "core/model/history.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/envelope_weights.h"
#include "draw/overlay.h"
#include "editor/deform/envelope.h"
#include "editor/deform/envelope/selection.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"

namespace
{
// Edits in a dialog how strongly joints hold the points of the selected skins. The command gathers
// the skins with copies of their former weights, then the editor writes new weights straight into
// the models while the dialog is open. Choices flow downwards: the skins decide which points are
// listed, the shown point decides the weights listed beside the joints, and the chosen joint
// receives the edit. Weights and deformed shape are separate states, so an edit stays pending
// until the shape is computed. After closing, swapping the copies back in either cancels the edits
// or lets the history record the former weights.
struct Skin {
    __VN_GrafNode *node;
    __VN_Model *model;
    __VN_Model *root;        // of the skeleton
    std::vector<int> points; // tagged points; empty for rigid skins, which have a single weight
    // Holds the weights from before the dialog opened. Being a unique_ptr, it makes a Skin movable
    // but not copyable.
    std::unique_ptr<vn_WeightsCopy> former;

    bool isRigid() const { return model->envRole == VN_ENV_RIGID; }
};

// Clears the selection of the scene while the dialog is open, and restores it in the end.
class ClearedSelection
{
  public:
    // The member former is initialized before this body runs, so it is constructed while the old
    // selection still stands.
    ClearedSelection()
    {
        VN_graflistUnselectAll(vn_currentGrafList());
        vn_currentGrafList()->multiSelect = 1;
    }
    ~ClearedSelection() { former.restore(); }
    // A copy would restore the selection a second time when destroyed.
    ClearedSelection(const ClearedSelection &) = delete;

  private:
    const vn_FormerSelection former;
};

using enum dialogs::envelope_weights::Item;

// Keeps chosen, point and joint in step with the three lists. Once showJoints has returned, joint
// is either null or an element of joints, which is filled only when a skin is chosen. That is why
// weightOf can read chosen[0] for a non-null joint without a test.
class WeightEditor
{
  public:
    WeightEditor(__VN_Dialog *dialog, std::vector<Skin> &skins);
    bool run(); // false: cancelled
    bool hasChanged() const { return isChanged; }

  private:
    void handle(int item);
    void chooseSkins();
    void choosePoint(int row);
    void chooseJoint(int row);
    void showJoints();
    void ghostUnused();
    void apply();
    void applyTo(Skin &skin, const std::vector<int> &points, float weight, VN_WeightEdit edit);
    void update();

    // A negative selection counts as entry 0. The cast requires the menu entries to stand in the
    // order of the VN_WeightEdit values.
    VN_WeightEdit chosenEdit() const { return VN_WeightEdit(std::max(0, VN_popupGetSelItem(dialog, EDIT))); }
    float weightOf(const __VN_Model *joint) const;
    std::vector<int> markedPoints() const;
    static bool holdsPoints(const __VN_Model *bone)
    {
        return !vn_modelIsChainRoot(bone) && bone->envRole != VN_ENV_ROOT_LOCAL;
    }

    __VN_Dialog *dialog;
    std::vector<Skin> &skins;
    vn_TextRows skinRows, pointRows, jointRows;
    std::vector<size_t> chosen; // indexes of the chosen skins; the first one is shown
    std::vector<__VN_Model *> joints;
    // The number of the shown point, not its row. It is -1 when no skin is chosen or the first
    // chosen one lists no points.
    int point = -1;
    __VN_Model *joint = nullptr;
    // A chosen value of 1 means all points, so the state of ALL_POINTS can be read straight into
    // it.
    vn_Choice pointScope = {MARKED_POINTS, 2};
    int atOnce = 0, byDistance = 0;
    // isPending means that weights were written but the shape is not computed yet. isChanged is
    // never reset, so it tells the command whether there is anything to record or take back.
    bool isPending = false, isChanged = false;
    bool isTyped = false; // a weight was typed but not yet applied
};
} // namespace

WeightEditor::WeightEditor(__VN_Dialog *dialog, std::vector<Skin> &edited)
    : dialog(dialog), skins(edited), skinRows(dialog, SKINS), pointRows(dialog, POINTS),
      jointRows(dialog, JOINTS)
{
    // JOINTS is left out because an edit goes to a single joint.
    for (const int item : {SKINS, POINTS})
        if (auto *view = vn_dataOf<VN_TextView>(dialog, item))
            view->multiSelect = 1;
    VN_getStateItem(dialog, AT_ONCE, &atOnce);
    VN_getStateItem(dialog, BY_DISTANCE, &byDistance);
    VN_getStateItem(dialog, ALL_POINTS, &pointScope.chosen);
    VN_setStateGhost(dialog, UPDATE, atOnce);
    vn_showNumber(dialog, WEIGHT, 0);

    std::vector<std::string> names;
    for (const Skin &skin : skins)
        names.emplace_back(skin.model->name);
    skinRows.set(names);
    // chooseSkins reads the marks, so the rows have to be filled and marked before it is called.
    skinRows.mark([](int) { return 1; });
    chooseSkins();
}

// ---- Display

void WeightEditor::ghostUnused()
{
    const bool isRigid = !chosen.empty() && skins[chosen[0]].isRigid();
    if (chosen.size() > 1) // marked points always belong to a single skin
        pointScope.chosen = 1;
    pointScope.show(dialog);
    VN_setStateGhost(dialog, MARKED_POINTS, isRigid || chosen.size() > 1);
    VN_setStateGhost(dialog, ALL_POINTS, isRigid);
    // Falloff applies to relative edits, not to replacing a weight. applyTo makes the same test,
    // so a switch that was left on has no effect with VN_WEIGHT_SET.
    VN_setStateGhost(dialog, BY_DISTANCE, isRigid || chosenEdit() == VN_WEIGHT_SET);
}

void WeightEditor::chooseSkins()
{
    chosen.clear();
    const std::vector<int> marked = skinRows.marked();
    for (const int row : marked)
        chosen.push_back(size_t(row));
    // Rows and skins share their indexes. With rows 0 and 2 of three marked, nodes 0 and 2 become
    // selected and node 1 is deselected.
    for (size_t i = 0; i < skins.size(); ++i)
        skins[i].node->selected =
            std::find(chosen.begin(), chosen.end(), i) != chosen.end() ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    VN_mdlGrafnode = chosen.empty() ? nullptr : skins[chosen[0]].node;

    std::vector<std::string> numbers;
    if (!chosen.empty())
        for (const int number : skins[chosen[0]].points)
            numbers.push_back(std::to_string(number));
    pointRows.set(numbers);
    ghostUnused();
    choosePoint(/*row=*/0);
}

// Shows the weights of the point in this row. Marks the row if no other one is marked.
void WeightEditor::choosePoint(int row)
{
    point = -1;
    if (!chosen.empty() && !skins[chosen[0]].points.empty()) {
        const std::vector<int> &points = skins[chosen[0]].points;
        // With points {12, 15, 40}, row 1 gives point 15, and a row past the end gives 40.
        row = std::clamp(row, 0, int(points.size()) - 1);
        if (pointRows.marked().empty())
            pointRows.mark([row](int each) { return each == row; });
        point = points[size_t(row)];
    }
    // A point number is ambiguous among several skins, so the global gets -1 then, while point
    // still serves to show weights of the first skin.
    VN_mdlPnt = chosen.size() > 1 ? -1 : point;
    showJoints();
}

// Searches the joint's linked list for the shown point. A joint without a list, or a list without
// the point, gives 0.
float WeightEditor::weightOf(const __VN_Model *bone) const
{
    const envlist *list = vn_bonePoints(bone, skins[chosen[0]].model);
    for (const envvert *each = list ? list->verts : nullptr; each; each = each->next)
        if (each->vertex == point)
            return each->weight;
    return 0;
}

void WeightEditor::showJoints()
{
    joints.clear();
    std::vector<std::string> rows;
    if (!chosen.empty()) {
        const Skin &skin = skins[chosen[0]];
        for (const vn_Bone &bone : vn_bonesOf(skin.model, skin.root)) {
            if (!holdsPoints(bone.model) || !vn_bonePoints(bone.model, skin.model))
                continue;
            char text[64];
            // Pads or cuts the name to 35 characters so that the weights line up; a weight of
            // 33.333 is shown as 33.3. joints and rows grow together, which lets a clicked row
            // index joints.
            snprintf(text, sizeof text, "%-35.35s %5.1f", bone.model->name, double(weightOf(bone.model)));
            joints.push_back(bone.model);
            rows.emplace_back(text);
        }
    }
    // The chosen joint may not belong to the newly shown skin. Dropping it here also deselects its
    // node and keeps apply from writing to a joint that isn't listed.
    if (std::find(joints.begin(), joints.end(), joint) == joints.end())
        chooseJoint(/*row=*/-1);
    jointRows.set(rows);
    jointRows.mark([this](int row) { return joints[size_t(row)] == joint; });
}

void WeightEditor::chooseJoint(int row)
{
    VN_GrafList *list = vn_currentGrafList();
    const auto select = [list](__VN_Model *bone, VN_SelectState state) {
        if (__VN_GrafNode *node = bone ? VN_findGlData(list, bone, VN_GRAF_MODEL) : nullptr)
            node->selected = state;
    };
    // Must come before joint is overwritten, or the old node would stay selected. Choosing the
    // same joint again ends with it selected.
    select(joint, VN_SELECTED_NOT);
    joint = row >= 0 && row < int(joints.size()) ? joints[size_t(row)] : nullptr;
    select(joint, VN_SELECTED_NODE);
    vn_showNumber(dialog, WEIGHT, joint ? double(weightOf(joint)) : 0);
    // The number field was just overwritten, so there is no typed weight left for OK to apply.
    isTyped = false;
}

// ---- Edits

std::vector<int> WeightEditor::markedPoints() const
{
    std::vector<int> points;
    for (const int row : pointRows.marked())
        points.push_back(skins[chosen[0]].points[size_t(row)]);
    return points;
}

void WeightEditor::applyTo(Skin &skin, const std::vector<int> &points, float weight, VN_WeightEdit edit)
{
    // A rigid skin has one weight for the whole model, so neither points nor distances matter.
    if (skin.isRigid())
        return VN_envelopWeightUpdate(skin.model, skin.root, joint, weight, edit);

    const vn_SkeletonAtRest atRest(skin.model);
    // The full range of distances has to be known before the first weight changes, hence two
    // passes. Starting from infinity and 0 lets the first point set both ends.
    float nearest = INFINITY, farthest = 0;
    const bool fallsOff = byDistance && edit != VN_WEIGHT_SET;
    for (const int each : fallsOff ? points : std::vector<int>())
        VN_envelopVertDistMinMaxCompute(skin.model, joint, each, &nearest, &farthest);
    // For distances from 2 to 6 the second value is 1 / 4 = 0.25. The lower bound avoids dividing
    // by zero when all points are equally far, as with a single point.
    const vn_WeightReach distances = {farthest, 1 / std::max(farthest - nearest, 0.0001f)};
    for (const int each : points)
        VN_envelopVertWeightUpdate(skin.model, skin.root, joint, each, weight, edit,
                                   fallsOff ? &distances : nullptr);
}

void WeightEditor::apply()
{
    if (chosen.empty())
        return displayStatusWarning("An envelope must be selected.");
    if (!joint)
        return displayStatusWarning("A skeleton model must be selected.");

    const VN_WeightEdit edit = chosenEdit();
    float weight = VN_getTexedFloat(dialog, WEIGHT);
    // A weight can't be set below 0, and the field shows the corrected number. Other edits keep a
    // negative value.
    if (edit == VN_WEIGHT_SET && weight < 0)
        vn_showNumber(dialog, WEIGHT, weight = 0);
    for (const size_t i : chosen)
        if (vn_bonePoints(joint, skins[i].model)) // other skins may belong to another skeleton
            applyTo(skins[i], pointScope.chosen == 1 ? skins[i].points : markedPoints(), weight, edit);
    isPending = isChanged = true;
    isTyped = false;
    // Lists the weights again, since the edit may have changed those of other joints too.
    showJoints();
}

// Computes the shape of the chosen skins if edits are waiting. It relies on chosen being the same
// as when they were applied, so it has to run before the choice changes.
void WeightEditor::update()
{
    if (!isPending)
        return;
    for (const size_t i : chosen)
        VN_envelopCompUpdate(skins[i].model);
    isPending = false;
}

void WeightEditor::handle(int item)
{
    pointScope.handleClick(dialog, item);
    if (item == SKINS) {
        update(); // the skins that were chosen before
        chooseSkins();
    } else if (item == POINTS) {
        const std::vector<int> marked = pointRows.marked();
        choosePoint(marked.empty() ? 0 : marked[0]);
    } else if (item == JOINTS) {
        chooseJoint(jointRows.clicked());
    } else if (item == WEIGHT ? vn_isEndedByReturn() : item > WEIGHT && item <= WEIGHT_SLIDER) {
        // Events in the WEIGHT field count only when Return ended the typing, while items numbered
        // after it up to WEIGHT_SLIDER apply directly. The item numbers must keep that order.
        apply();
    } else if (item == BY_DISTANCE) {
        VN_setStateItem(dialog, BY_DISTANCE, byDistance = !byDistance);
    } else if (item == EDIT) {
        ghostUnused();
    } else if (item == AT_ONCE) {
        VN_setStateItem(dialog, AT_ONCE, atOnce = !atOnce);
        VN_setStateGhost(dialog, UPDATE, atOnce);
    }
    // Switching AT_ONCE on also gets here, so edits that were still waiting are computed right
    // away.
    if (atOnce || item == UPDATE)
        update();
}

bool WeightEditor::run()
{
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        // Set before handle, so that applying the weight or choosing a joint during the same event
        // clears it again.
        isTyped |= vn_dialogTypedItem(dialog) == WEIGHT;
        handle(item);
    }
    // OK ends the loop without reaching handle, so a number typed without Return is applied here.
    if (item == OK && isTyped)
        apply();
    // Deselects the joint's node before the caller restores the former selection.
    chooseJoint(/*row=*/-1);
    return item == OK;
}

// ---- The command

static std::vector<Skin> selectedSkins(bool *hasUntagged)
{
    std::vector<Skin> skins;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        __VN_Model *model = vn_modelOf(node);
        const bool isRigid = model->envRole == VN_ENV_RIGID;
        __VN_Model *root = isRigid || vn_modelIsSkin(model) ? VN_envelopSkelRoot(model) : nullptr;
        if (!root || (isRigid && VN_mainGlobEnv(model)))
            continue;
        // Flexible skins need at least one tagged point. Those without are skipped and reported
        // through hasUntagged, which is only ever set to true here, so the caller must initialize
        // it.
        std::vector<int> points = isRigid ? std::vector<int>() : vn_taggedPoints(model);
        if (isRigid || !points.empty())
            skins.push_back({node, model, root, std::move(points), std::make_unique<vn_WeightsCopy>(model)});
        else
            *hasUntagged = true;
    }
    return skins;
}

// Swaps the weights in the models with the copies. Calling it twice brings back the starting
// state.
static void exchangeWeights(std::vector<Skin> &skins)
{
    for (Skin &skin : skins)
        skin.former->exchange(skin.model);
}

void vn_dialogEnvWeight()
{
    bool hasUntagged = false;
    std::vector<Skin> skins = selectedSkins(&hasUntagged);
    if (skins.empty())
        return displayStatusWarning(hasUntagged ? "An envelope with tagged vertices must be selected."
                                                : "A valid envelope must be selected.");
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    if (hasUntagged)
        displayStatusWarning("Flexible envelopes with no tagged vertices are ignored");

    {
        const ClearedSelection cleared;
        bool isAccepted, isChanged;
        {
            const TemporaryValue isShown(VN_mdlDragPoint, 1);
            {
                // The inner scope destroys the editor, whose lists refer to the dialog, before the
                // dialog is closed.
                WeightEditor editor(dialog, skins);
                isAccepted = editor.run();
                isChanged = editor.hasChanged();
            }
            VN_dialogClose(dialog);
        }
        VN_mdlGrafnode = nullptr;

        // Puts the former weights back into the models. After Cancel that is the whole undoing;
        // after OK the history needs them in place, and the second exchange returns the new ones.
        if (isChanged)
            exchangeWeights(skins);
        if (isChanged && isAccepted) {
            const vn_HistoryStep step;
            for (const Skin &skin : skins)
                vn_envelopeSaveHistoryWeights(skin.node);
            exchangeWeights(skins); // the weights that the user has set
        }
        // Needed on both paths: the weights may just have been swapped, or edits may still have
        // been pending when the dialog closed.
        for (const Skin &skin : skins)
            VN_envelopCompUpdate(skin.model);
    }
    vn_dopeRequest(VN_DOPE_NEW_SELECTION);
}
