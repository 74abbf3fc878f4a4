#pragma once

#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"

// Shared by the sources that sort the relations of a scene

// One group of relations of an element. Groups are what is sorted, since a model is placed, shaped and given its values
// in separate steps.
struct vn_Group {
    __VN_Elem *elem;       // null: nothing
    VN_RelList *relations; // null: the element has no such group
    int16_t chapter, group;

    explicit operator bool() const { return relations && relations->nbRels > 0; }
    int16_t &mark() const { return relations->visit; }
    bool placesModel() const { return group == VN_RELGR_TRANSFO && chapter == chapters::models; }
};

// side: &__VN_Elem::forward for what an element depends on, backward for what depends on it
inline vn_Group vn_groupOf(__VN_Elem *elem, int chapter, int group,
                           VN_Relations __VN_Elem::*side = &__VN_Elem::forward)
{
    const VN_Relations &all = elem->*side;
    VN_RelList *relations = group >= 0 && group < all.nbGroups ? &all.groups[group] : nullptr;
    return {elem, relations, int16_t(chapter), int16_t(group)};
}

inline bool vn_takesPart(const VN_ElemDict *dict, int chapter)
{
    return chapter >= 0 && chapter < dict->nbChapters &&
           dict->chapters[chapter].kind == VN_STORED_IN_DATABASE;
}

// The element at the other end of the relation, or null if it was deleted or isn't evaluated
inline __VN_Elem *vn_liveTarget(VN_ElemDict *dict, const VN_ARelation *rel)
{
    __VN_Elem *elem = vn_takesPart(dict, rel->chapter) ? vn_elementAt(dict, *rel) : nullptr;
    return elem && elem->deleteState == VN_ELEM_LIVE ? elem : nullptr;
}

// Whether the stored relations that place a model lead back to it
bool vn_needsOwnPosition(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *model);
