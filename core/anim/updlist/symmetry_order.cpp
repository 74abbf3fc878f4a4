#include "core/anim/updlist/symmetry_order.h"

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

bool vn_leadsByAnimation(VN_ElemDict *dict, __VN_Elem *model, __VN_Elem *partner)
{
    // Asked about related elements, VN_edIsElementAnimated would also count other members of the group.
    const auto isAnimated = [=](__VN_Elem *elem) {
        return std::ranges::any_of(vn_elemdictTree(dict, elem), [=](const VN_TreeElem &part) {
            return VN_edIsElementAnimated(dict, chapters::models, part.elem, VN_ELEMENT_ALONE,
                                          VN_WITH_INTEREST) != 0;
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

std::vector<VN_ARelation *> vn_addTurnedSymmetries(VN_ElemDict *dict, vn_Leader rule)
{
    std::vector<VN_ARelation *> turned;
    for (__VN_Elem *leader : vn_liveElements(dict->chapters[chapters::models])) {
        VN_ARelation *stored = findSymmetry(leader->forward, /*partner=*/-1);
        __VN_Elem *follower = stored && stored->active ? vn_elementAt(dict, *stored) : nullptr;
        if (rule == vn_Leader::AS_STORED || !follower || follower->deleteState != VN_ELEM_LIVE ||
            findSymmetry(follower->forward, /*partner=*/-1))
            continue; // a model can only mirror one other
        if (rule == vn_Leader::SELECTED ? !leader->selected || follower->selected
                                        : !vn_leadsByAnimation(dict, leader, follower))
            continue;

        VN_ARelation *copy =
            findSymmetry(follower->backward, leader->index); // the same relation at its other end
        vn_relAddForSort(dict, follower->index, leader->index, VN_REL_SYMMETRY_CONSTRAINT);
        VN_ARelation *forSort = findSymmetry(follower->forward, leader->index);
        if (!copy || !forSort)
            continue;
        forSort->data = stored->data;
        forSort->fcvElem = stored->fcvElem;
        stored->active = copy->active = 0;
        turned.insert(turned.end(), {stored, copy});
    }
    return turned;
}
