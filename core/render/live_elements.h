#pragma once

#include "core/database/chapters.h"
#include "core/database/elemdict.h"

// Calls apply(element, object) for the live elements of a kind that have an object
template <class Object, class Apply>
void vn_forLiveElements(VN_ElemDict *dict, VN_ChapKind kind, Apply apply)
{
    const VN_ElemList &chapter = dict->chapters[VN_cid.id[kind]];
    for (int i = 0; i < chapter.nbElems; ++i) {
        __VN_Elem *elem = chapter.elems[i];
        if (elem->deleteState == VN_ELEM_LIVE && elem->data)
            apply(elem, static_cast<Object *>(elem->data));
    }
}
