#include "core/anim/updlist/group_needs.h"

#include "core/anim/updlist/relation_traits.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"

vn_Step<vn_Group> vn_needOf(const vn_Group &from, int relation, const vn_Group &to)
{
    const bool toParts = vn_leadsToParts(relation);
    int traits = 0;
    if (toParts || to.elem == from.elem)
        traits |= VN_BEGUN_WILL_DO;
    if (toParts || relation == VN_REL_ORDER_SHAPE_MODEL || to.chapter == chapters::channelDrivers)
        traits |= VN_MAY_LEAD_BACK;
    // A hierarchy may be visited from below, and many expressions may depend on each other in a row.
    if (relation == VN_REL_PARENT_LINK || relation == VN_REL_EXPRESSION_LINK)
        traits |= VN_SAME_LEVEL;
    return {to, traits};
}

vn_OtherNeeds::vn_OtherNeeds(VN_ElemDict *dict) : heads(dict)
{
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
        if (vn_relCheck(&elem->forward, VN_RELGR_GEOM, VN_REL_ANIMATED_BOOLEAN) >= 0)
            booleans.insert(elem);
}

// Whether the shape is made from points in the world, so that its model has to be placed first
static bool isShapedInWorld(const __VN_Elem *elem)
{
    if (elem->forward.nbGroups > VN_RELGR_GEOM)
        for (const VN_ARelation &rel : vn_relations(elem->forward.groups[VN_RELGR_GEOM]))
            if (vn_relationIs(rel.id, VN_SHAPES_IN_WORLD))
                return true;
    return false;
}

void vn_OtherNeeds::list(const vn_Group &from, int relation, const vn_Group &to, bool onlyFirm,
                         vn_Steps &steps) const
{
    constexpr int FIRST = VN_ONLY_ORDER | VN_BEGUN_WILL_DO | VN_SAME_LEVEL,
                  IF_POSSIBLE = VN_UNLESS_CYCLE | VN_MAY_LEAD_BACK | VN_SAME_LEVEL;
    const auto need = [&](__VN_Elem *elem, int group, int traits) {
        if (const vn_Group needed = elem ? vn_groupOf(elem, to.chapter, group) : vn_Group())
            steps.push_back({needed, traits});
    };

    // Bodies may be obstacles for each other, so they are simulated together after everything else is placed. A nail
    // also holds chains that aren't simulated.
    if (vn_relGetDynConsType(relation) >= 0) {
        if (relation == VN_REL_NAIL_CONSTRAINT && !onlyFirm)
            need(to.elem, to.group, IF_POSSIBLE);
        return;
    }

    // A head rests on its plane with all its parts, and they move with it. So it comes before all that reads a part.
    need(heads.headOf(to), VN_RELGR_TRANSFO, FIRST);
    if (onlyFirm)
        return;

    // The results of booleans are placed with their shape.
    const bool isModel = to.chapter == chapters::models,
               needsShape =
                   vn_relationIs(relation, VN_READS_SHAPE) || (isModel && booleans.contains(to.elem)),
               readsShape = needsShape || to.group == VN_RELGR_GEOM;
    if (readsShape && isShapedInWorld(to.elem)) {
        need(isModel ? heads.headOf(to.elem->index) : nullptr, VN_RELGR_TRANSFO, FIRST | VN_MAY_LEAD_BACK);
        need(to.elem, VN_RELGR_TRANSFO, FIRST | VN_MAY_LEAD_BACK);
    }
    if (needsShape)
        need(to.elem, VN_RELGR_GEOM, IF_POSSIBLE);

    const __VN_Model *followed = isModel && relation > 0 ? vn_modelOf(to.elem) : nullptr;
    if (!followed)
        return;
    // The goal of a chain's hand turns its joints once more. Sons of joints come before the hand.
    if (!needsShape && relation != VN_REL_PARENT_LINK)
        need(vn_elementOf(vn_handOf(followed)), VN_RELGR_TRANSFO, IF_POSSIBLE);
    // A model above may bend the followed model in each frame, but not the follower. Its shape then comes first.
    const __VN_Model *follower = vn_modelOf(from.elem, from.chapter), *bender = followed->latdep;
    if (readsShape && bender != followed && !(follower && follower->latdep == bender))
        need(vn_elementOf(bender), VN_RELGR_GEOM, IF_POSSIBLE);
}
