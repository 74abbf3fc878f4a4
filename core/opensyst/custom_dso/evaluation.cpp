// Calls the effects in shared objects when the scene is evaluated, saved or closed.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/deform/envelope.h"
#include "core/deform/move_points.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/scene_hooks.h"

int32_t VN_cusInteractiveEdit = 0;

bool vn_cusIsBehindDeformations(const custom_effect_list_struct *effect)
{
    return vn_cusIsDso(effect) && effect->dsoData->rank == VN_CUS_RANK_POST_DEF;
}

static __VN_Model *modelAt(int index)
{
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::models, index);
    return vn_modelOf(elem);
}

// Returns the effect of a node. Its icon is the last input of each result.
static custom_effect_list_struct *effectOf(const VN_UpdNode &node)
{
    if (node.nbInputs == 0 || node.inputs[node.nbInputs - 1].chapter != chapters::models)
        return nullptr;
    __VN_CustomStatus *module;
    return VN_cusGetEffectByIcon(modelAt(node.inputs[node.nbInputs - 1].element), &module);
}

// ---- The order of evaluation

// Returns the node's model if deformers of an ancestor bend it, otherwise null.
static __VN_Model *bentFromAbove(const VN_UpdNode &node)
{
    const bool isShape = node.chapter == chapters::models && node.group == VN_RELGR_GEOM;
    __VN_Model *model = isShape ? modelAt(node.element) : nullptr;
    return model && model->latdep && model->latdep != model ? model : nullptr;
}

// Returns the element of the model after whose deformations the effect of this node has to work. -1: the place of the
// node in the list is right.
static int modelToFollow(const VN_UpdNode &node)
{
    if (node.relation != VN_REL_CUSTOM_EFFECT || node.chapter != chapters::models ||
        node.group != VN_RELGR_GEOM)
        return -1;
    if (const __VN_Model *bent = bentFromAbove(node))
        return bent->latdep->elem; // whose deformers would undo what the effect does
    return vn_cusIsBehindDeformations(effectOf(node)) ? node.element : -1;
}

// Moves effects that work on the deformed shape behind the deformations of their model, and keeps their order.
int VN_cusResortUpdList(VN_UpdList *list)
{
    if (!list)
        return 0;
    if (std::none_of(list->nodes, list->nodes + list->count,
                     [](const VN_UpdNode &node) { return modelToFollow(node) >= 0; }))
        return 1;

    std::vector<std::pair<int, std::vector<VN_UpdNode>>> waiting; // by element; the latest comes first
    std::vector<VN_UpdNode> sorted;
    sorted.reserve(size_t(list->count));
    const auto waitingFor = [&](int element) {
        return std::find_if(waiting.begin(), waiting.end(),
                            [=](const auto &one) { return one.first == element; });
    };
    for (int i = 0; i < list->count; ++i) {
        const VN_UpdNode &node = list->nodes[i];
        if (const int element = modelToFollow(node); element >= 0) {
            auto own = waitingFor(element);
            if (own == waiting.end())
                own = waiting.insert(waiting.begin(), {element, {}});
            own->second.push_back(node);
            continue;
        }
        sorted.push_back(node);
        if (node.relation != VN_UPD_END_OF_GEOMETRY || node.chapter != chapters::models)
            continue;
        if (const auto own = waitingFor(node.element); own != waiting.end()) {
            sorted.insert(sorted.end(), own->second.begin(), own->second.end());
            waiting.erase(own);
        }
    }
    for (const auto &[element, nodes] : waiting)
        sorted.insert(sorted.end(), nodes.begin(), nodes.end());
    std::copy(sorted.begin(), sorted.end(), list->nodes);
    return 1;
}

// ---- Evaluation of an effect

static bool changesGeometry(int relation)
{
    static constexpr int relations[] = {VN_REL_CUSTOM_EFFECT,        VN_REL_MODEL_ENVELOPE,
                                        VN_REL_NODE_LATTICE,         VN_REL_BRANCH_LATTICE,
                                        VN_REL_NODE_CURVE_FITTING,   VN_REL_BRANCH_CURVE_FITTING,
                                        VN_REL_NODE_SURFACE_FITTING, VN_REL_BRANCH_SURFACE_FITTING,
                                        VN_REL_QUICK_STRETCH,        VN_REL_NODE_WAVE,
                                        VN_REL_BRANCH_WAVE};
    return std::find(std::begin(relations), std::end(relations), relation) != std::end(relations);
}

// Resets the model to its own shape before the first effect changes it, because it still has the result of the last
// frame.
static void resetGeometry(const VN_UpdNode &node)
{
    if (node.chapter != chapters::models || node.group != VN_RELGR_GEOM)
        return;
    __VN_Model *model = modelAt(node.element);
    if (!model || !model->data || model->definition == model->data[0])
        return;

    const bool isBent = bentFromAbove(node);
    const VN_UpdList *list = VN_updListGetCurrent();
    const bool isListed = list && &node >= list->nodes && &node < list->nodes + list->count;
    if (isListed &&
        std::any_of(static_cast<const VN_UpdNode *>(list->nodes), &node, [&](const VN_UpdNode &before) {
            return before.chapter == node.chapter && before.element == node.element &&
                   before.group == node.group &&
                   (isBent ? before.relation == VN_REL_CUSTOM_EFFECT : changesGeometry(before.relation));
        }))
        return;
    if (isBent) {
        model->flags &= ~VN_MARK_SKIN_POSED; // deformers may have changed the pose already
        VN_modelReadjustDefinition(model);
        return;
    }
    VN_modelDeleteDefinition(model, VN_WORKING_COPY);
    VN_modelTouchDefinition(model);
}

// Updates what depends on the points of a model, as effects only move points.
static void finishGeometry(const VN_UpdNode &node)
{
    const bool isShape = node.chapter == chapters::models && node.group == VN_RELGR_GEOM;
    __VN_Model *model = isShape ? modelAt(node.element) : nullptr;
    if (!model || !model->data || model->definition == model->data[0])
        return;
    vn_finishMove(model->type, model->definition);
    VN_modelTouchDefinition(model);
}

static bool haveFailed = false;

bool vn_cusHaveNewFailures()
{
    return std::exchange(haveFailed, false);
}

void vn_cusUpdateEffect(custom_effect_list_struct *effect, float time, const VN_UpdNode *node)
{
    const VN_CustomDsoData &data = *effect->dsoData;
    for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
        if (value->type == VN_CUSTOM_FLOAT && value->fcv[0] && value->fcv[0]->nbKeys > 0 && !value->state)
            value->fvalue = VN_fcurveValue(value->fcv[0], time, VN_READ_ANY_TIME);
        else if (value->type == VN_CUSTOM_COLOUR)
            for (int i = 0; i < 4; ++i)
                if (value->fcv[i] && value->fcv[i]->nbKeys > 0)
                    value->color[i] = VN_fcurveValue(value->fcv[i], time, VN_READ_ANY_TIME);

    const VN_CustomElem *end = data.results + data.nbResults;
    const VN_CustomElem *result =
        std::find_if(static_cast<const VN_CustomElem *>(data.results), end, [=](const VN_CustomElem &one) {
            return node && one.chapid == node->chapter && one.elemid == node->element &&
                   one.groupid == node->group;
        });
    const VN_CusCallState state =
        VN_cusInteractiveEdit ? VN_CUS_STATE_INTERACTIVE_UPDATE : VN_CUS_STATE_UPDATE;
    if (vn_cusIsRefusal(vn_cusCall(effect, VN_CUS_ENTRY_UPDATE, state,
                                   result == end ? -1 : int(result - data.results)))) {
        vn_cusDisable(effect);
        haveFailed = node != nullptr;
    }
    if (node)
        finishGeometry(*node);
}

namespace
{
// Effects work in the model's own space, while the working copy of a bent model is in that of an ancestor.
class InOwnSpace
{
  public:
    explicit InOwnSpace(__VN_Model *bent) : model(bent), bender(bent ? bent->latdep : nullptr)
    {
        if (!model)
            return;
        vn_modelToOwnSpace(model, model->type, model->definition);
        model->latdep = model;
    }
    ~InOwnSpace()
    {
        if (!model)
            return;
        model->latdep = bender;
        vn_modelFromOwnSpace(model, model->type, model->definition);
        VN_modelTouchDefinition(model);
    }
    InOwnSpace(const InOwnSpace &) = delete;

  private:
    __VN_Model *const model, *const bender;
};
} // namespace

void VN_cusUpdateEffect(VN_UpdNode *node, float time)
{
    custom_effect_list_struct *effect = effectOf(*node);
    if (!vn_cusIsDso(effect) || effect->dsoData->noAutoUpdate)
        return;

    resetGeometry(*node); // also removes the result of a detached effect
    if (!effect->active)
        return;
    const InOwnSpace ownSpace(bentFromAbove(*node));
    vn_cusUpdateEffect(effect, time, node);
}

// ---- Saving and closing

void VN_cusExit(VN_CusCallState state)
{
    vn_cusEachInstance([=](__VN_CustomStatus *, custom_effect_list_struct *effect) {
        vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, state);
    });
}

void VN_cusSceneSave(VN_CusCallState state)
{
    vn_cusEachInstance([=](__VN_CustomStatus *, custom_effect_list_struct *effect) {
        if (vn_cusIsRefusal(vn_cusCall(effect, VN_CUS_ENTRY_SAVE, state)))
            vn_cusDisable(effect);
    });
}
