// The dialog for symmetries. If the cycles change, the user can have them applied to the existing keys.

#include <algorithm>
#include <set>
#include <vector>

#include "core/anim/always_evaluated.h"
#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/present_frame.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/symmetry.h"
#include "editor/kinematics/constraint.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/constrain.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

// ---- Apply new cycles to the keys

static std::vector<fcurve *> placementCurves(__VN_Model *model)
{
    std::vector<fcurve *> curves;
    // Can be null, and then the result is empty.
    const __VN_Elem *elem = vn_elementOf(model);
    // Only transformations with an active relation count, and targets without a curve are left
    // out, so the result can hold fewer curves than the model has attributes.
    for (const int attribute : {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION, VN_ATTR_MODEL_TRANSLATION})
        if (elem && VN_reldictIsRelActive(&VN_RD, attribute, /*dependent=*/0))
            for (const __VN_Elem *curve :
                 vn_relationTargets(vn_currentDict(), elem, VN_RELGR_TRANSFO, attribute, chapters::animation))
                if (fcurve *fcv = vn_curveOf(curve))
                    curves.push_back(fcv);
    return curves;
}

// Moves the keys, so that each stays at its place within the half cycle.
static void moveKeys(__VN_Model *model, const VN_RelSymmData &former, const VN_RelSymmData &now)
{
    // Half cycles that grow from 10 to 15 frames give 1.5. If either length is 0 there is no cycle
    // to fit, and the keys are only shifted.
    const float scale = former.hcLen > 0 && now.hcLen > 0 ? float(now.hcLen) / float(former.hcLen) : 1.0f;
    // Keys are timed in seconds, so the start frames are converted before they are compared.
    const float start = VN_frameToSec(former.fStrt), offset = VN_frameToSec(now.fStrt) - start;
    for (fcurve *fcv : placementCurves(model))
        if (fcv->nbKeys > 0)
            vn_fcurveOffsetAndScale(fcv, std::min(start, fcv->keys[0].time), start,
                                    vn_fcurveLastKey(fcv)->time + 1, offset, scale);
}

// Removes the keys in half cycles that no longer exist. VN_mdlCharDefineKey() treats the half cycles that the
// relation's data describe, so for a while these are the removed ones.
static void removeHalfCycles(__VN_Model *model, __VN_Model *partner, VN_RelSymmData *data, int formerCount)
{
    // `data` belongs to the relation itself, so its real values are kept here and must be put back
    // before returning.
    const VN_RelSymmData remaining = *data;
    // fDurn counts the half cycles after the first. With start 0, length 10 and a count that falls
    // from 5 to 2, frames 0 to 29 remain; the removed part starts at 0 + 10 * 3 = 30 and has 5 - 2
    // - 1 = 2 half cycles after its first.
    data->fStrt = remaining.fStrt + remaining.hcLen * (remaining.fDurn + 1);
    data->fDurn = formerCount - remaining.fDurn - 1;
    // Going through the first removed half cycle is enough, since each call also treats the others
    // that `data` describes.
    for (int frame = data->fStrt; frame < data->fStrt + remaining.hcLen; ++frame)
        for (__VN_Model *each : {model, partner})
            VN_mdlCharDefineKey(each, frame, VN_REMOVE_KEYS);
    *data = remaining;
}

namespace
{
// Selects only this model. Restores the former selection at the end.
class OnlySelected
{
  public:
    explicit OnlySelected(const __VN_Model *model)
    {
        __VN_GrafNode *node = nullptr;
        while (VN_nextGrafnode(vn_currentGrafList(), &node)) {
            // Saves the state of every node in the list, not just of the selected ones. The nodes
            // must outlive this object, which keeps plain pointers to them.
            former.emplace_back(node, node->selected);
            node->selected = vn_modelOf(node) == model ? VN_SELECTED_NODE : VN_SELECTED_NOT;
        }
    }
    // A copy would restore the selection a second time, perhaps after it has changed again.
    OnlySelected(const OnlySelected &) = delete;
    ~OnlySelected()
    {
        for (const auto &[node, state] : former)
            node->selected = state;
    }

  private:
    std::vector<std::pair<__VN_GrafNode *, VN_SelectState>> former;
};
} // namespace

// Repeats the keys of a model in the half cycles that were added.
static void fillHalfCycles(__VN_Model *model, const VN_RelSymmData &data)
{
    // VN_sceneKeyEdit() below isn't told which model to treat, so only this one is selected while
    // it runs.
    const OnlySelected selected(model);
    // The first frame after the last half cycle, by the new count: start 0, length 10 and count 3
    // give 40.
    const int end = data.fStrt + data.hcLen * (data.fDurn + 1);
    // The frames are collected before any key is made, because the loop below changes the very
    // curves that are read here. The set makes a frame with keys on several curves count once.
    // Propagated keys are skipped, since they are themselves repeats.
    std::set<int> frames;
    for (const fcurve *fcv : placementCurves(model))
        for (int i = 0; i < fcv->nbKeys; ++i)
            if (const int frame = VN_fkeyFrame(&fcv->keys[i]);
                frame >= data.fStrt && frame < end && !(fcv->keys[i].keyType & VN_KEY_PROPAGATED))
                frames.insert(frame);

    // Declared after `selected`, so it ends first, while the model is still the only one selected.
    const vn_BackToPresentFrame present;
    for (const int frame : frames) {
        const TemporaryValue now(VN_frameCurrent, frame);
        // The scene must be at this frame before its keys are made. They are set for all three
        // transformations, even if only one had a key here, and then repeated in the other half
        // cycles.
        VN_sceneUpdate(VN_frameToSec(frame));
        for (const int transfo : {VN_CNSMODE_SCALING, VN_CNSMODE_ROTATION, VN_CNSMODE_TRANSLATION})
            VN_sceneKeyEdit(transfo, frame, /*update=*/0);
        VN_mdlCharDefineKey(model, frame, VN_SET_KEYS);
    }
}

static void applyToKeys(__VN_Model *model, __VN_Model *partner, const VN_RelSymmData &former,
                        VN_RelSymmData *now)
{
    // Keys move first, because the steps below expect them to fit the new start and length.
    if (former.fStrt != now->fStrt || former.hcLen != now->hcLen)
        for (__VN_Model *each : {model, partner})
            moveKeys(each, former, *now);
    // Without a length there are no half cycles to remove or fill, and the loops over their frames
    // would have nothing to do.
    if (now->hcLen <= 0)
        return;
    // `now` is the data of the relation, which removeHalfCycles() changes for a while. If the
    // count is the same, moving the keys was all.
    if (now->fDurn < former.fDurn)
        removeHalfCycles(model, partner, now, former.fDurn);
    else if (now->fDurn > former.fDurn)
        for (__VN_Model *each : {model, partner})
            fillHalfCycles(each, *now);
}

// ---- The dialog

namespace
{
// Two models and the one set of data that they share. `data` points into the relation, so writing
// to it changes the symmetry.
struct Pair {
    __VN_Model *model, *partner;
    VN_RelSymmData *data;
};
} // namespace

static std::vector<Pair> pairsOf(__VN_Model *given)
{
    std::vector<__VN_Model *> models;
    // A given model replaces the selection, even if others are selected.
    if (given)
        models = {given};
    else
        for (const __VN_GrafNode *node : vn_selectedNodes())
            if (__VN_Model *model = vn_modelOf(node))
                models.push_back(model);

    std::vector<Pair> pairs;
    for (__VN_Model *model : models) {
        VN_RelSymmData *data = nullptr;
        const __VN_Elem *partner = VN_symmetryGetElem(model, nullptr, &data, VN_ANY_SYMMETRY, VN_GET_PARTNER);
        // If both models of a symmetry are selected, each leads to the same data. Comparing the
        // pointers keeps one pair, so that store() treats each relation once.
        const bool isKnown = std::ranges::any_of(pairs, [=](const Pair &pair) { return pair.data == data; });
        if (partner && data && !isKnown)
            pairs.push_back({model, vn_modelOf(partner), data});
    }
    return pairs;
}

static void store(const std::vector<Pair> &pairs, const VN_RelSymmData &entered, bool withKeys)
{
    const vn_AlwaysEvaluated evaluated; // keys are made at other frames
    // Closed below only if it was opened here, so that a cluster of the caller stays open.
    const int opened = VN_historyOpenCluster();
    for (const auto &[model, partner, data] : pairs) {
        // Copied before the data is overwritten: moving the keys and the test for a new place both
        // need the old values.
        const VN_RelSymmData former = *data;
        data->plane = entered.plane;
        data->hcLen = entered.hcLen;
        data->fStrt = entered.fStrt;
        data->fDurn = entered.fDurn;
        data->ref = entered.ref;
        // A model that mirrors itself keeps its keys as they are.
        if (withKeys && partner && partner != model)
            applyToKeys(model, partner, former, data);
        // New cycles alone don't move the mirrored place, so they leave the goals valid.
        const bool isMoved = data->plane != former.plane || data->ref != former.ref;
        for (__VN_Model *each : {model, partner}) {
            VN_symmetryCheckTagPropagation(each);
            if (isMoved) // mirrored to another place
                VN_invKinGoalInvalidate(each);
        }
    }
    if (opened)
        VN_historyCloseCluster();
    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    VN_sceneRefresh();
}

void VN_dialogSymmetrySetup(__VN_Model *model)
{
    using enum dialogs::symmetry::Item;
    const std::vector<Pair> pairs = pairsOf(model);
    // With several pairs, the dialog shows the values of the first, and storing gives them to all.
    // Without a pair, it edits the defaults.
    VN_RelSymmData entered = pairs.empty() ? vn_symmetryDefaults : *pairs[0].data;
    const vn_RecordField fields[] = {{XY, &entered.plane, VN_CHOICE, VN_MIRROR_XY},
                                     {XZ, &entered.plane, VN_CHOICE, VN_MIRROR_XZ},
                                     {YZ, &entered.plane, VN_CHOICE, VN_MIRROR_YZ},
                                     {HALF_CYCLE, &entered.hcLen},
                                     {FIRST, &entered.fStrt},
                                     {COUNT, &entered.fDurn},
                                     {WORLD, &entered.ref, VN_CHOICE, 0},
                                     {COMMON_ANCESTOR, &entered.ref, VN_CHOICE, 1}};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    vn_recordShow(dialog, fields);
    VN_dialogDraw(dialog);
    // OK stores and closes; APPLY also changes the keys and stays open. CANCEL reaches `continue`
    // and then ends the loop by its condition, so what was applied earlier remains.
    for (int item = 0; item != CANCEL;) {
        item = VN_dialogGetEvent(dialog);
        if (vn_recordClick(dialog, fields, item) || (item != OK && item != APPLY))
            continue;

        vn_recordStore(dialog, fields);
        // The limits keep the frame arithmetic within an int. The count depends on the length, so
        // that one must be clamped first: a length of 30 allows 1048576 / 30 = 34952 half cycles.
        // The last frame then stays below 2^24 + 2^21. std::max() avoids a division by zero when
        // there is no cycle.
        entered.hcLen = std::clamp(entered.hcLen, 0, 1 << 20);
        entered.fDurn = std::clamp(entered.fDurn, 0, (1 << 20) / std::max(entered.hcLen, 1));
        entered.fStrt = std::clamp(entered.fStrt, -(1 << 24), 1 << 24);
        // Shows the user the numbers after clamping, which are the ones that will be stored.
        vn_recordShow(dialog, fields);
        // Nothing is stored for this combination. The dialog stays open, so that the user can
        // change the reference or set the length to 0.
        if (entered.ref && entered.hcLen) {
            VN_dialogRequest("Cyclic propagation in the common ancestor reference",
                             "will not give expected results for sub-nodes,",
                             "for now.  Please use the 'world' reference.", "Ok");
            continue;
        }
        if (!pairs.empty())
            store(pairs, entered, item == APPLY);
        else
            vn_symmetryDefaults = entered;
        if (item == OK)
            break;
    }
    VN_dialogClose(dialog);
}

void VN_symmetrySet(VN_Event *event)
{
    // Without an event, or with nothing under the pointer, the command ends silently.
    __VN_GrafNode *picked = event ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data)) : nullptr;
    if (!picked)
        return;
    __VN_Model *reference = vn_modelOf(picked);
    if (!reference) {
        VN_displayStatusError("Symmetry can be applied to models only");
        return;
    }

    __VN_GrafNode *selected;
    // Sets `selected`, which is valid only if the count is 1. The picked model isn't counted,
    // unless it is the selected one itself.
    if (vn_countSelectedModels(&selected) != 1)
        return VN_displayStatusError("Select the one model that is to mirror the other.");
    vn_flashNodes({selected, picked});
    vn_symmetrySetPair(vn_modelOf(selected), reference);
    // The test comes after the pair is set. If it refuses, the dope sheets are not refreshed from
    // here.
    if (vn_refusesNewCycle(selected, picked, VN_REL_SYMMETRY_CONSTRAINT))
        return;
    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    vn_refreshDopeSheets();
}
