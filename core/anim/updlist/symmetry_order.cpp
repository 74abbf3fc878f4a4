#include "core/anim/updlist/symmetry_order.h"

#include <algorithm>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

bool vn_leadsByAnimation(VN_ElemDict *dict, __VN_Elem *model, __VN_Elem *partner)
{
    // Asked about related elements, VN_edIsElementAnimated would also count other members of the group.
    const auto isAnimated = [=](__VN_Elem *elem) {
        return std::ranges::any_of(vn_elemdictTree(dict, elem), [=](const VN_TreeElem &part) {
            return VN_edIsElementAnimated(dict, chapters::models, part.elem, 0, 0) != 0;
        });
    };
    return isAnimated(model) && !isAnimated(partner);
}

// The first symmetry with this partner; below 0: with any partner
static VN_ARelation *findSymmetry(const VN_Relations &side, int partner)
{
    if (side.nbGroups > VN_RELGR_TRANSFO)
        for (VN_ARelation &rel : vn_relations(side.groups[VN_RELGR_TRANSFO]))
            if (rel.id == VN_REL_SYMMETRY_CONSTRAINT && (partner < 0 || rel.elem == partner))
                return &rel;
    return nullptr;
}

vn_LeadersFirst::vn_LeadersFirst(VN_ElemDict *elemDict, Rule rule) : dict(elemDict)
{
    for (__VN_Elem *leader : vn_liveElements(dict->chapters[chapters::models])) {
        VN_ARelation *stored = findSymmetry(leader->forward, -1);
        __VN_Elem *follower = stored && stored->active ? vn_elementAt(dict, *stored) : nullptr;
        if (!follower || follower->deleteState != VN_ELEM_LIVE || findSymmetry(follower->forward, -1))
            continue; // a model can only mirror one other
        if (rule == SELECTED_LEAD ? !leader->selected || follower->selected
                                  : !vn_leadsByAnimation(dict, leader, follower))
            continue;

        VN_ARelation *copy = findSymmetry(follower->backward, leader->index);
        VN_elemdictAddRelation(dict, &VN_RD, follower->index, leader->index, VN_REL_SYMMETRY_CONSTRAINT, 1,
                               0);
        VN_ARelation *forSort = findSymmetry(follower->forward, leader->index);
        if (!copy || !forSort)
            continue;
        forSort->data = stored->data;
        forSort->fcvElem = stored->fcvElem;
        stored->active = copy->active = 0;
        turned.push_back({stored, copy, leader, follower});
    }
}

bool vn_LeadersFirst::giveUp()
{
    for (const auto &[stored, copy, leader, follower] : turned) {
        VN_ARelation *forSort = findSymmetry(follower->forward, leader->index);
        forSort->data = nullptr; // data and curve belong to the stored relation
        forSort->fcvElem = -1;
        VN_elemdictRemoveRelationPair(dict, &VN_RD, follower->index, leader->index,
                                      VN_REL_SYMMETRY_CONSTRAINT, 1, 0);
        stored->active = copy->active = 1;
    }
    return !std::exchange(turned, {}).empty();
}
