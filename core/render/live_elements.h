#pragma once

#include "core/database/chapters.h"
#include "core/database/elemdict.h"

// Calls apply(element, object) for each live element of a kind that has an object
template <class Object, class Apply>
void vn_forLiveElements(VN_ElemDict *dict, VN_ChapKind kind, Apply apply)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[VN_cid.id[kind]]))
        if (elem->data)
            apply(elem, static_cast<Object *>(elem->data));
}
