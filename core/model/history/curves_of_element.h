#pragma once

#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/model/current_scene.h"
#include "core/model/history/curve_copy.h"

namespace history
{

// visit(relation, curve) for the curves of an element itself
template <class Visit>
void eachCurve(const __VN_Elem *elem, const Visit &visit)
{
    const int animation = VN_cid.id[VN_CHAP_ANIMATION];
    for (int group = 0; elem && group < elem->forward.nbGroups; ++group)
        for (int i = 0; i < elem->forward.groups[group].nbRels; ++i) {
            const VN_ARelation *rel = elem->forward.groups[group].rels[i];
            const __VN_Elem *holder = rel->chapter == animation
                                          ? VN_elemdictGetElem(vn_currentDict(), animation, rel->elem)
                                          : nullptr;
            if (holder && holder->hierLevel > 0 && holder->data)
                visit(*rel, static_cast<fcurve *>(holder->data));
        }
}

inline void giveCurve(CurveCopy &copy, __VN_Elem *elem, int chapter)
{
    fcurve *own = copy.release(elem->data);
    if (own && VN_edFcvAdd(own, elem, chapter, elem->index) < 0)
        VN_fcurveDispose(&own);
}

} // namespace history
