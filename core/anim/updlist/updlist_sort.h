#pragma once

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"

// Shared by the sources that sort the relations of a scene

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
bool vn_needsOwnPlace(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *model);
