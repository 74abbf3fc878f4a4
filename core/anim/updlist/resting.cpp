#include "core/anim/updlist/resting.h"

#include <utility>

#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/saved_state.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

static constexpr int MOST_ROUNDS = 10;
static constexpr float HARDLY_LESS = 0.9f;

vn_Resting::vn_Resting(VN_UpdList *list, int node)
    : model(static_cast<__VN_Model *>(list->nodes[node].object)), own(model->trans), begun(model->gtrs),
      place(begun), isPivot(list->nodes[node].relation == VN_REL_PIVOT_PLANE)
{
    const auto &carried = vn_updlistIndex(list)->carried;
    if (const auto found = carried.find(list->nodes[node].element); found != carried.end())
        nodes = found->second;
}

// Where the user has just put it, the plane takes it at once: that is its place from now on.
vn_Resting::~vn_Resting()
{
    if (isPivot)
        return;
    vn_SavedState &state = vn_savedState(vn_currentDict());
    const bool isSameTime = state.evaluatedAt == vn_evaluatedTime();
    const auto [rest, isNew] = state.rests.try_emplace(model);
    if (isNew)
        rest->second.own = isSameTime ? model->trans : own;
    rest->second.left = model->trans;
}

bool vn_Resting::hasMoved()
{
    const VN_Vector former = std::exchange(way, model->gtrs - place);
    if (length(way) == 0 || nodes.empty() || rounds == MOST_ROUNDS)
        return false;
    place = model->gtrs;
    if (rounds++ > 0 && length(way) > HARDLY_LESS * length(former)) {
        const vn_OwnSubtreeOnly each;
        VN_modelSetGlobalTranslation(model, &begun, VN_SELECT_BRANCH, 0);
        place = begun;
        rounds = MOST_ROUNDS;
    }
    return true;
}

void vn_restTakeBack(VN_UpdList *list)
{
    VN_ElemDict *dict = vn_currentDict();
    if (!list || !dict)
        return;
    for (const int32_t plane : vn_updlistIndex(list)->planes) {
        auto &rests = vn_savedState(dict).rests;
        auto *model = static_cast<__VN_Model *>(list->nodes[plane].object);
        const auto found = rests.find(model);
        if (found == rests.end())
            continue;
        if (length(model->trans - found->second.left) == 0)
            model->trans = found->second.own;
        else
            rests.erase(found);
    }
}
