#pragma once

#include "core/database/elemdict.h"
#include "core/database/relation.h"

// visit(relation) for all that lead from an element, group by group in their order. Nobody may add or remove any meanwhile
template <class Visit>
void vn_eachRelation(const __VN_Elem *elem, const Visit &visit)
{
    for (int group = 0; elem && group < elem->forward.nbGroups; ++group)
        for (int i = 0; i < elem->forward.groups[group].nbRels; ++i)
            visit(*elem->forward.groups[group].rels[i]);
}
