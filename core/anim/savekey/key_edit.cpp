// Changes keys after the user has transformed models, and keys that switch relations on and off.

#include <algorithm>
#include <vector>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/dopesheet.h"
#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/anim/savekey/symmetric_cycle.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/present_frame.h"
#include "core/model/transform.h"
#include "core/system/temporary_value.h"

// Adding a mode means adding its attribute at the same index. VN_sceneKeyEdit checks the range
// before it looks here.
static constexpr int attributes[] = {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION,
                                     VN_ATTR_MODEL_TRANSLATION}; // indexed by VN_CNSMODE_

// --- one model

static bool setValueAt(fcurve *fcv, float time, float value)
{
    // Comes before the search, which compares the times of keys. Note that this takes a frame,
    // while the rest works in seconds.
    vn_fcurveSnapKey(fcv, VN_secToFrame(time));
    // The binary search needs keys sorted by time. It finds the first key later than time - 0.01,
    // so for time 2 the loop changes keys between 1.99 and 2.01 s.
    const VN_Fcvkey *first = std::partition_point(
        fcv->keys, fcv->keys + fcv->nbKeys, [=](const VN_Fcvkey &key) { return key.time <= time - 0.01f; });

    bool found = false;
    for (int i = int(first - fcv->keys); i < fcv->nbKeys && fcv->keys[i].time < time + 0.01f; ++i) {
        fcv->keys[i].value = value;
        // The bounds only grow here. If a curve from 4 to 5 has its key of 5 changed to 3, they
        // become 3 and 5, although no key has the value 5 any more.
        fcv->minValue = std::min(fcv->minValue, value);
        fcv->maxValue = std::max(fcv->maxValue, value);
        // A new value also changes how the curve runs to the keys on either side, so their slopes
        // are handled too.
        for (const int neighbour : {i - 1, i, i + 1})
            VN_fcnManageSlope(fcv, neighbour);
        found = true;
    }
    if (found)
        vn_fcurveSetChanged(fcv);
    return found;
}

static bool editKeys(__VN_Model *model, int transfo, float time)
{
    const __VN_Elem *elem = vn_elementOf(model);
    if (!elem)
        return false;

    const int attribute = attributes[transfo];
    // The new values are read from the model itself, so it must already have been transformed. One
    // vector holds the three components, and each curve's target tells which one it takes.
    VN_Vector position = vn_placementForKeys(model, attribute);
    bool changed = false;
    vn_anyRelated(vn_currentDict(), elem, chapters::animation,
                  [&](__VN_Elem *curve, const VN_ARelation &rel, int) {
                      fcurve *fcv = vn_curveOf(curve);
                      const vn_CurveTarget *target =
                          rel.id == attribute && fcv ? vn_curveTarget(attribute, fcv->type) : nullptr;
                      // Only keys that exist are changed; neither curves nor keys are made. A
                      // model without a key at this time gives false.
                      if (target)
                          changed |= setValueAt(fcv, time, vn_axis(position, target->component));
                      return false;
                  });
    // Only a translation key that really changed is noted as a new position.
    if (changed && attribute == VN_ATTR_MODEL_TRANSLATION)
        vn_notePositionKeyed(model);
    return changed;
}

static bool isSelected(__VN_Model *model)
{
    const __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
    return node && VN_grafNodeIsSelected(node);
}

// Also changes the keys of sons that kept their place while their father moved, since they have new values. Selected
// sons are handled by themselves.
static bool editKeysOfBranch(__VN_Model *top, int transfo, float time)
{
    // The result tells about the top model alone. Changes to its sons don't count, so the caller
    // treats the branch as unchanged if the top has no key there.
    const bool changed = editKeys(top, transfo, time);
    std::vector<__VN_Model *> fathers;
    if (VN_glbManip.hierarchyManip)
        fathers.push_back(top);

    // Goes down with a list of fathers still to be visited. A selected son isn't added, so its
    // whole branch is left to its own turn in VN_sceneKeyEdit.
    while (!fathers.empty()) {
        const __VN_Model *father = fathers.back();
        fathers.pop_back();
        for (__VN_Model *son = father->son; son; son = son->brother)
            if (!isSelected(son)) {
                editKeys(son, transfo, time);
                fathers.push_back(son);
            }
    }
    return changed;
}

// --- symmetric cycles: what one model does in a half cycle its partner does, mirrored, in the next one

static void mirror(__VN_Model *target, __VN_Model *source, int transfo, VN_RelSymmData *data)
{
    VN_Vector value;
    // A model that moves by a goal gets the mirrored position as a global goal. Otherwise the
    // mirrored value is local and is set directly.
    if (transfo == VN_CNSMODE_TRANSLATION && vn_movesByGoal(target)) {
        vn_symmetryVector(target, source, transfo, data, VN_MIRROR_GLOBAL, &value);
        VN_invKinSetGoal(target, value);
        return;
    }

    vn_symmetryVector(target, source, transfo, data, VN_MIRROR_LOCAL, &value);
    // What is neither scaling nor rotation is a translation, so transfo has to be checked before.
    const auto set = transfo == VN_CNSMODE_SCALING    ? VN_modelSetScaling
                     : transfo == VN_CNSMODE_ROTATION ? VN_modelSetRotation
                                                      : VN_modelSetTranslation;
    set(target, &value, VN_ONLY_NODE, /*compensate=*/0);
}

// Mirrors sons in pairs, as far as they have symmetries themselves.
static void mirrorBranch(__VN_Model *target, __VN_Model *source, int transfo, VN_RelSymmData *data)
{
    // Hierarchical manipulation is on while the branch is mirrored, and gets the user's setting
    // back on return.
    const TemporaryValue hierarchies(VN_glbManip.hierarchyManip, 1);

    struct Pair {
        __VN_Model *target, *source;
        VN_RelSymmData *data;
    };
    // A pair is mirrored before its sons are added, so fathers have their new placement before
    // their sons are set.
    std::vector<Pair> pairs = {{target, source, data}};
    while (!pairs.empty()) {
        const Pair pair = pairs.back();
        pairs.pop_back();
        mirror(pair.target, pair.source, transfo, pair.data);

        __VN_Model *from = pair.source->son;
        // Sons are paired by their order: the first with the first, the second with the second.
        // With three sons on one side and two on the other, the third is left out.
        for (__VN_Model *to = pair.target->son; to && from; to = to->brother, from = from->brother) {
            VN_RelSymmData *own = nullptr;
            VN_symmetryGetElem(to, nullptr, &own, VN_ANY_SYMMETRY, VN_GET_PARTNER);
            // A son without a symmetry of its own isn't mirrored, and neither is anything below
            // it.
            if (own)
                pairs.push_back({to, from, own});
        }
    }
}

// Changes the keys of all other half cycles. False: the model has no partner in a symmetry with cycles
static bool editCycles(__VN_Model *model, int transfo, int frame)
{
    const vn_SymmetricCycle cycle(model, frame);
    if (!cycle.partner)
        return false;

    bool mirrored = false;
    cycle.eachFrame([&](int cycleFrame, bool byPartner) {
        // The partner is mirrored once, before its first half cycle is keyed. The model keeps the
        // same placement during the whole loop, so the same mirrored values fit all of the
        // partner's later turns.
        if (byPartner && !mirrored)
            mirrorBranch(cycle.partner, model, transfo, cycle.data);
        mirrored |= byPartner;
        // Visits each frame of the cycle, but changes only keys that are already there.
        editKeysOfBranch(byPartner ? cycle.partner : model, transfo, VN_frameToSec(cycleFrame));
    });
    return true;
}

int VN_sceneKeyEdit(int transfo, int frame, int update)
{
    const VN_GrafList *list = vn_currentGrafList();
    // The range of transfo is tested before it is used as an index into attributes. A kind that is
    // switched off in the relation dictionary isn't edited.
    if (!vn_currentDict() || !list || transfo < VN_CNSMODE_SCALING || transfo > VN_CNSMODE_TRANSLATION ||
        !VN_reldictIsRelActive(&VN_RD, attributes[transfo], /*dependent=*/0))
        return 0;

    const vn_WithUsersValues users(vn_currentDict()); // expressions still add to the values of keys
    bool changed = false, cycles = false;
    for (__VN_GrafNode *node : vn_nodes(list))
        if (vn_graftypeIsModel(node->type) && VN_grafNodeIsSelected(node)) {
            __VN_Model *model = vn_modelOf(node);
            // The other half cycles follow only if the model itself had a key on this frame;
            // otherwise there is no change to carry over.
            if (editKeysOfBranch(model, transfo, VN_frameToSec(frame))) {
                changed = true;
                cycles |= editCycles(model, transfo, frame);
            }
        }

    // Mirroring has put the partners into the placement of another half cycle, and the evaluation
    // brings them back to the present frame. A caller that passes update 0 has to see to that
    // itself.
    if (cycles && update)
        vn_evaluatePresentFrame();
    return changed;
}

// --- switching relations

static constexpr float BEFORE_ALL = -1000000; // seconds

static fcurve *addSwitch(VN_ARelation *relation, __VN_Elem *owner, int chapter)
{
    fcurve *fcv = VN_fcurveAllocate(VN_FCV_ACTIVATION_CURVE, nullptr);
    if (!fcv)
        return nullptr;

    // The first key holds the relation on from long before the scene, so a new curve changes
    // nothing until a range is set on it.
    VN_fcurveAddKey(fcv, vn_newKey(BEFORE_ALL, /*value=*/1, fcv->interp));
    // The relation keeps the index of its curve's element. A negative index means that the curve
    // couldn't be added, and then it is disposed of.
    relation->fcvElem = VN_edFcvAdd(fcv, owner, chapter, owner->index);
    if (relation->fcvElem < 0)
        VN_fcurveDispose(&fcv);
    return fcv;
}

void vn_relationActiveRangeSetKey(VN_ARelation *relation, __VN_Elem *owner, int chapter, float start,
                                  float end, int active)
{
    if (!relation || !owner || !vn_currentDict() || end < start)
        return;

    fcurve *fcv = VN_edGetFcvFromRelation(relation);
    // A relation without a curve is always on, so switching it on needs no curve, and the method
    // ends below.
    if (!fcv && !active)
        fcv = addSwitch(relation, owner, chapter);
    if (!fcv)
        return;

    // With an open start, relations that check their inputs are switched from the first key on,
    // which is at -1000000 s for a curve made by addSwitch. The others begin at the first played
    // frame, or at end if that is earlier, so the early key stays on before it.
    if (start == -HUGE_VALF) // a relation that holds its object as it was when switched off must be on before
        start = vn_checksItsInputs(relation->id) && fcv->nbKeys > 0
                    ? fcv->keys[0].time
                    : std::min(VN_frameToSec(VN_frameStart), end);
    vn_fcurveActiveRangeSet(fcv, start, end, active);
    // A single key with a positive value means on at all times, the same as no curve. The index is
    // reset before the curve is removed, so the relation doesn't point to an element that is gone.
    if (fcv->nbKeys == 1 && fcv->keys[0].value > 0) {
        relation->fcvElem = -1;
        vn_edFcvRemoveCurve(owner->data, chapter, fcv);
    }
    vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
}

void vn_relationSetActive(const __VN_Elem *owner, VN_ARelation *relation, bool active)
{
    // The stored state is compared as on or off, so any value other than 0 counts as on.
    if ((relation->active != 0) == active) // also the state of its other end, which is slow to find
        return;
    vn_elemdictSetChanged(vn_currentDict()); // update lists have copies
    relation->active = active;
    // The other end has its own copy of the relation in a backward group. If the element or the
    // group can't be found, only the owner's copy is changed.
    const __VN_Elem *dest = vn_elementAt(vn_currentDict(), *relation);
    if (!dest || relation->group < 0 || relation->group >= dest->backward.nbGroups)
        return;

    const VN_RelList &list = dest->backward.groups[relation->group];
    // Copies are recognised by the relation's id together with the owner's index, since the group
    // can hold relations from other owners.
    for (VN_ARelation &one : vn_relations(list))
        if (one.id == relation->id && one.elem == owner->index)
            one.active = relation->active;
}
