#include "core/anim/updlist/resting.h"

#include <string.h>

#include <algorithm>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

static constexpr int MOST_ROUNDS = 2;

// By the element of the model on the plane. Null: no node needs its final place
static VN_UpdCarried *carriedBy(VN_UpdList *list, int head)
{
    auto &carried = vn_updlistIndex(list)->carried;
    const auto entry = carried.find(head);
    return entry != carried.end() ? &entry->second : nullptr;
}

vn_Resting::vn_Resting(VN_UpdList *list, int node)
    : list(list), element(list->nodes[node].element), model(vn_modelOf(&list->nodes[node])),
      start(model->gtrs), position(start)
{
    if (const VN_UpdCarried *carried = carriedBy(list, element)) // nodes behind the plane's come later anyway
        nodes.assign(carried->nodes.begin(), std::ranges::upper_bound(carried->nodes, node));
}

bool vn_Resting::beginNextRound()
{
    if (VN_UpdCarried *carried = carriedBy(list, element))
        VN_matrixCopy(model->gmat, carried->seen);
    const VN_Vector former = std::exchange(offset, model->gtrs - position);
    if (length(offset) == 0 || nodes.empty() || rounds == MOST_ROUNDS)
        return false;
    position = model->gtrs;
    if (rounds++ > 0) {
        const float held = std::clamp(dot(offset, former) / dot(former, former), 0.0f, 1.0f);
        position = start + (1 - held) * former;
        const vn_OwnSubtreeOnly ownSubtree;
        VN_modelSetGlobalTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    }
    return true;
}

std::vector<int32_t> vn_partsLeftBehind(VN_UpdList *list, int node)
{
    VN_UpdIndex *index = vn_updlistIndex(list);
    const VN_UpdNode &end = list->nodes[node];
    if (index->carried.empty() || end.relation != VN_UPD_MODEL_MATRICES ||
        index->model(end.element)->matricesNode != node)
        return {};
    const VN_UpdCarried *carried = carriedBy(list, end.element);
    const auto *model = static_cast<const __VN_Model *>(end.object);
    const bool isLeft = carried && memcmp(carried->seen, model->gmat, sizeof carried->seen) != 0;
    return isLeft ? carried->nodes : std::vector<int32_t>();
}

// ---- From frame to frame

static constexpr int holders[] = {VN_REL_BOUND_PLANE, VN_REL_POSITION_LIMIT};

static bool isHolder(int relation)
{
    return std::ranges::find(holders, relation) != std::end(holders);
}

bool vn_startsFromOwnPosition(const VN_UpdNode &node)
{
    const __VN_Model *model = vn_modelOf(&node);
    return isHolder(node.relation) && model && !vn_movesByGoal(model);
}

// Whether the node holds its model at this time. A model that is released from its plane stays where it is.
static bool isHolding(const VN_UpdNode &node, float time)
{
    return std::any_of(node.inputs, node.inputs + node.nbInputs,
                       [=](const VN_UpdElem &input) { return vn_inputIsOn(input, time); });
}

// Whether a model is where the last evaluation has left it. Formulas that add to an axis have been taken back by then,
// but not those that set it.
static bool isWhereLeft(const VN_Vector &position, const vn_Rest &rest)
{
    const auto isSame = [&](float VN_Vector::*axis) {
        return position.*axis == rest.left.*axis || position.*axis == rest.shown.*axis;
    };
    return isSame(&VN_Vector::x) && isSame(&VN_Vector::y) && isSame(&VN_Vector::z);
}

void vn_restSetUsersPositions(VN_UpdList *list, float time)
{
    std::vector<int32_t> starts = vn_updlistIndex(list)->starts;
    // Models that aren't evaluated stay on their planes.
    std::erase_if(starts, [list](int node) { return vn_isLeftOut(list->nodes[node]); });
    vn_SavedState &state = vn_savedState(vn_currentDict());
    const auto modelOf = [list](int node) { return vn_modelOf(&list->nodes[node]); };
    for (const int32_t node : starts)
        if (const auto former = state.rests.find(modelOf(node)); former != state.rests.end())
            former->second.isLaid = false;

    for (const int32_t node : starts) {
        if (!isHolding(list->nodes[node], time))
            continue;
        __VN_Model *model = modelOf(node);
        vn_Rest &rest = state.rests[model];
        if (std::exchange(rest.isLaid, true)) // by its plane, and now by its limits
            continue;
        const bool isNew = !isWhereLeft(model->trans, rest);
        // If the part on which the model rests is held elsewhere, the model continues from its place on the plane;
        // otherwise the next frame would be off by another step.
        rest.settles = (isNew || rest.isMoved) && state.evaluatedAt == time &&
                       !carriedBy(list, list->nodes[node].element);
        rest.isMoved = false;
        if (isNew)
            rest.own = model->trans;
        else
            model->trans = rest.own;
        rest.driven = model->trans;
    }
}

void vn_restForgetUnused(VN_ElemDict *dict)
{
    std::erase_if(vn_savedState(dict).rests, [=](const auto &rest) {
        return std::ranges::none_of(holders, [&](int relation) {
            return VN_edFindUpdateNode(&dict->updList, const_cast<__VN_Model *>(rest.first), relation,
                                       nullptr);
        });
    });
}

// Whether a sloping plane has moved the model along axes with keys. The next evaluation sets these values again, and
// starting from the present position would put the model elsewhere on the plane.
static bool isMovedOffItsKeys(__VN_Model *model)
{
    fcurve *curves[3] = {};
    VN_getFcvTriplet(vn_elementOf(model), &curves[0], &curves[1], &curves[2], VN_RELGR_TRANSFO,
                     VN_ATTR_MODEL_TRANSLATION);
    for (int axis = 0; axis < 3; ++axis) {
        const float position = vn_axis(model->trans, axis);
        if (curves[axis] && fabsf(position - curves[axis]->lastValue) > 1e-5f * (1 + fabsf(position)))
            return true;
    }
    return false;
}

void vn_restNotePosition(const VN_UpdNode &node)
{
    const bool isFormula = node.relation == VN_REL_EXPRESSION_LINK;
    const bool isCurve = node.relation == VN_ATTR_MODEL_TRANSLATION || node.relation == VN_REL_MODEL_PATH;
    if (!isFormula && !isCurve && !isHolder(node.relation))
        return;
    auto &rests = vn_savedState(vn_currentDict()).rests;
    __VN_Model *model = vn_modelOf(&node);
    const auto rest = rests.find(model);
    if (rest == rests.end() || !rest->second.isLaid)
        return;
    if (isCurve) {
        rest->second.driven = model->trans;
        return;
    }
    rest->second.shown = model->trans;
    if (isFormula)
        return;
    rest->second.left = model->trans;
    // Damping would act once more on the damped place.
    const bool isDamped = node.relation == VN_REL_POSITION_LIMIT && node.data &&
                          static_cast<const VN_RelPosLimData *>(node.data)->dampingWidth > 0;
    // A model that is moved along with its plane still starts from its former position.
    if (rest->second.settles && !isDamped && !VN_glbAnim.constraintUpdating && !isMovedOffItsKeys(model))
        rest->second.own = model->trans;
}

bool vn_restIsUnchanged(const VN_UpdNode &node)
{
    const vn_Rests &rests = vn_savedState(vn_currentDict()).rests;
    const __VN_Model *model = vn_modelOf(&node);
    const auto rest = isHolder(node.relation) ? rests.find(model) : rests.end();
    return rest != rests.end() && rest->second.isLaid && isWhereLeft(model->trans, rest->second);
}

VN_Vector vn_positionInCurves(const __VN_Model *model)
{
    const vn_Rests &rests = vn_savedState(vn_currentDict()).rests;
    const auto rest = rests.find(model);
    return rest != rests.end() && rest->second.isLaid && isWhereLeft(model->trans, rest->second)
               ? rest->second.driven
               : model->trans;
}

void vn_restNoteKeyed(const __VN_Model *model)
{
    vn_Rests &rests = vn_savedState(vn_currentDict()).rests;
    if (const auto rest = rests.find(model); rest != rests.end())
        rest->second.driven = model->trans;
}

VN_Vector vn_usersTranslation(VN_ElemDict *dict, __VN_Model *model)
{
    const vn_Rests &rests = vn_savedState(dict).rests;
    const auto rest = rests.find(model);
    const bool isLaid = rest != rests.end() && rest->second.isLaid &&
                        isWhereLeft(model->trans, rest->second) &&
                        std::ranges::any_of(holders, [&](int relation) { // false: it was released since
                            return VN_edIsItemConstrained(dict, model, chapters::models, relation,
                                                          /*atTime=*/1, vn_evaluatedTime());
                        });
    return isLaid ? rest->second.own : model->trans;
}

bool vn_isPlacedByScene(const __VN_Elem *elem)
{
    const __VN_Model *model = vn_modelOf(elem);
    const bool hasGoal = model && vn_modelIsEffector(model);
    return elem->hierLevel == 0 || (!hasGoal && std::ranges::any_of(holders, [=](int relation) {
               return vn_relCheck(&elem->forward, VN_RELGR_TRANSFO, relation) >= 0;
           }));
}

void vn_restNoteMoved(VN_ElemDict *dict)
{
    vn_Rests &rests = vn_savedState(dict).rests;
    if (rests.empty())
        return;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        const __VN_Model *model = vn_modelOf(elem);
        if (const auto rest = rests.find(model);
            rest != rests.end() && !isWhereLeft(model->trans, rest->second)) {
            rest->second.own = rest->second.left = rest->second.driven = rest->second.shown = model->trans;
            rest->second.isMoved = true;
        }
    }
}

void vn_restChangeFather(const __VN_Model *model, VN_Vector formerTranslation, const float change[4][4])
{
    VN_ElemDict *dict = vn_currentDict();
    if (!dict)
        return;
    vn_Rests &rests = vn_savedState(dict).rests;
    const auto rest = rests.find(model);
    if (rest == rests.end() || !isWhereLeft(formerTranslation, rest->second))
        return;
    VN_vectorMultiplyMatrix(&rest->second.own, change, &rest->second.own, 1);
    rest->second.left = rest->second.shown = model->trans;
}

void vn_restExchange(VN_ElemDict *dict, vn_Rests &others)
{
    vn_Rests &rests = vn_savedState(dict).rests;
    rests.swap(others);
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        const __VN_Model *model = vn_modelOf(elem);
        const auto rest = rests.find(model), now = others.find(model);
        // It may still be at its place on the plane although the constraint is switched off.
        const bool liesStill = now != others.end() && isWhereLeft(model->trans, now->second);
        if (rest != rests.end() && (rest->second.isLaid || liesStill))
            rest->second.left = rest->second.shown = model->trans;
    }
}
