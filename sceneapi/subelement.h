#pragma once

#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/types.h"

// Lists of handles that name parts of a model: polygons, edges, control vertices. Functions take a whole list and give
// each handle a status of its own, so that one bad handle doesn't stop the others. A bad handle gets kind 0 and is left
// out from then on.

// Makes the handle of a part of `element`, with `index2` -1
QLN_SubElem qln_subElement(const QLN_Elem *element, VN_GeomType which, int shape, int kind, int index);

// Returns 0 if all handles are good, QLN_ERR_SUBELEMENT if some are, and VN_ERR_SUBELEMENTS if none is. Messages
// begin with `function`, which ends in "():"
int qln_subElementsResult(const char *function, int count, int nbGood);

// Sets the status of each handle to what check(handle) returns.
template <class Check>
int qln_subElementsVerify(const char *function, int count, QLN_SubElem *handles, Check check)
{
    int nbGood = 0;
    for (int i = 0; i < count; ++i) {
        const int status = check(handles[i]);
        handles[i].status = status;
        if (status)
            handles[i].kind = 0;
        else
            ++nbGood;
    }
    return qln_subElementsResult(function, count, nbGood);
}

// Checks control vertices of splines, NURBS curves, NURBS surfaces and patches, if models are checked
int qln_ctrlVertexVerify(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_SubElem *sub_el);
