#pragma once

#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/types.h"

// Lists of handles that name parts of a model: polygons, edges, control vertices. A call takes a whole list and tells of
// each handle whether it was good, so that one bad handle doesn't cost the others. What is refused gets kind 0, and
// everybody passes over it.

// A handle of a part of `element`, `index2` -1
QLN_SubElem qln_subElement(const QLN_Elem *element, VN_GeomType which, int shape, int kind, int index);

// 0 all are good, 78 some, 113 none, with a message that begins with `function`, which ends in "():"
int qln_subElementsResult(const char *function, int count, int good);

// Gives each handle the status that check(handle) has for it.
template <class Check>
int qln_subElementsVerify(const char *function, int count, QLN_SubElem *handles, Check check)
{
    int good = 0;
    for (int i = 0; i < count; ++i) {
        const int status = check(handles[i]);
        handles[i].status = status;
        if (status)
            handles[i].kind = 0;
        else
            ++good;
    }
    return qln_subElementsResult(function, count, good);
}

// Control vertices of splines, NURBS curves, NURBS surfaces and patches, if models are checked
int qln_ctrlVertexVerify(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_SubElem *sub_el);
