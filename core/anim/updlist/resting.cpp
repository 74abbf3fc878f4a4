#include "core/anim/updlist/resting.h"

#include <string.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/saved_state.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

static constexpr int MOST_ROUNDS = 10;
static constexpr float HARDLY_LESS = 0.9f, FAR_ABOVE = 2;

// By an element. Null: none has to see it
static VN_UpdCarried *carriedBy(VN_UpdList *list, int head)
{
    auto &carried = vn_updlistIndex(list)->carried;
    const auto found = carried.find(head);
    return found != carried.end() ? &found->second : nullptr;
}

vn_Resting::vn_Resting(VN_UpdList *of, int plane)
    : list(of), node(plane), element(list->nodes[node].element),
      model(static_cast<__VN_Model *>(list->nodes[node].object)), begun(model->gtrs), place(begun)
{
    if (const VN_UpdCarried *carried = carriedBy(list, element))
        nodes = carried->nodes;
}

bool vn_Resting::hasMoved()
{
    if (VN_UpdCarried *carried = carriedBy(list, element))
        VN_matrixCopy(model->gmat, carried->seen);
    const VN_Vector former = std::exchange(way, model->gtrs - place);
    if (length(way) == 0 || nodes.empty() || rounds == MOST_ROUNDS)
        return false;
    place = model->gtrs;
    if (rounds++ == 0) {
        place = farAbove();
    } else if (dot(way, former) > HARDLY_LESS * dot(former, former)) {
        place = begun;
        rounds = MOST_ROUNDS;
    } else {
        return true;
    }
    const vn_OwnSubtreeOnly each;
    VN_modelSetGlobalTranslation(model, &place, VN_SELECT_BRANCH, 0);
    return true;
}

VN_Vector vn_Resting::farAbove() const
{
    const VN_UpdElem &input = list->nodes[node].inputs[0];
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), input.chapter, input.element);
    if (!elem)
        return place;
    const auto *plane = static_cast<const __VN_Model *>(elem->data);
    const VN_Vector up = {plane->grot[1][0], plane->grot[1][1], plane->grot[1][2]};
    const float lifted = dot(way, up), height = dot(place - plane->gtrs, up);
    return lifted > 0 ? place + FAR_ABOVE * (lifted + std::fabs(height)) * up : place;
}

std::vector<int32_t> vn_partsLeftBehind(VN_UpdList *list, int node)
{
    VN_UpdIndex *index = vn_updlistIndex(list);
    const VN_UpdNode &end = list->nodes[node];
    if (index->carried.empty() || end.relation != VN_UPD_MODEL_MATRICES ||
        index->model(end.element)->matrices != node)
        return {};
    const VN_UpdCarried *carried = carriedBy(list, end.element);
    const auto *model = static_cast<const __VN_Model *>(end.object);
    const bool isLeft = carried && memcmp(carried->seen, model->gmat, sizeof carried->seen) != 0;
    return isLeft ? carried->nodes : std::vector<int32_t>();
}

// ---- From frame to frame

// A pivot goes on from where it was, and who is let go stays where he lies.
static bool laysDown(const VN_UpdNode &node, float time)
{
    return node.relation == VN_REL_BOUND_PLANE &&
           std::any_of(node.inputs, node.inputs + node.nbInputs,
                       [=](const VN_UpdElem &input) { return vn_inputIsOn(input, time); });
}

static bool isAt(const __VN_Model *model, const VN_Vector &place)
{
    return length(model->trans - place) == 0;
}

void vn_restTakeBack(VN_UpdList *list, float time)
{
    for (const int32_t plane : vn_updlistIndex(list)->planes) {
        auto *model = static_cast<__VN_Model *>(list->nodes[plane].object);
        vn_SavedState &state = vn_savedState(vn_currentDict());
        if (!laysDown(list->nodes[plane], time)) {
            if (const auto former = state.rests.find(model); former != state.rests.end())
                former->second.isLaid = false;
            continue;
        }
        vn_Rest &rest = state.rests[model];
        rest.isLaid = true;
        const bool isNew = !isAt(model, rest.left);
        rest.settles = isNew && state.evaluatedAt == time;
        if (isNew)
            rest.own = model->trans;
        else
            model->trans = rest.own;
    }
}

void vn_restForgetOthers(VN_UpdList *list)
{
    std::erase_if(vn_savedState(vn_currentDict()).rests, [=](const auto &rest) {
        return !VN_edFindUpdateNode(list, const_cast<__VN_Model *>(rest.first), VN_REL_BOUND_PLANE, nullptr);
    });
}

void vn_restNote(const VN_UpdNode &node)
{
    if (node.relation != VN_REL_BOUND_PLANE && node.relation != VN_REL_POSITION_LIMIT)
        return;
    auto &rests = vn_savedState(vn_currentDict()).rests;
    const auto *model = static_cast<const __VN_Model *>(node.object);
    const auto rest = rests.find(model);
    if (rest == rests.end() || !rest->second.isLaid)
        return;
    rest->second.left = model->trans;
    if (rest->second.settles)
        rest->second.own = model->trans;
}

VN_Vector vn_placeBeforePlane(VN_ElemDict *dict, const __VN_Model *model)
{
    const vn_Rests &rests = vn_savedState(dict).rests;
    const auto rest = rests.find(model);
    const bool isLaid = rest != rests.end() && rest->second.isLaid && isAt(model, rest->second.left);
    return isLaid ? rest->second.own : model->trans;
}

void vn_restExchange(VN_ElemDict *dict, vn_Rests &others)
{
    vn_Rests &rests = vn_savedState(dict).rests;
    rests.swap(others);
    for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, VN_CHAP_MODELS))) {
        const auto *model = static_cast<const __VN_Model *>(elem->data);
        const auto rest = rests.find(model), now = others.find(model);
        // It may lie there though its plane is off.
        const bool liesStill = now != others.end() && isAt(model, now->second.left);
        if (rest != rests.end() && (rest->second.isLaid || liesStill))
            rest->second.left = model->trans;
    }
}
