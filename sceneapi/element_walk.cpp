// Walks from element to element

#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "sceneapi/element.h"
#include "sceneapi/element_files.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/scene_table.h"

// Relations from an element to its curves have lower numbers than those to the files of its animation.
static constexpr int anyCurve = -1, lastCurve = VN_REL_MOD_ANIMATION - 1;

// --- by name

QLN_Elem *QLN_elemGet(int ed, int chapid, const char *name, QLN_Elem *out)
{
    VN_ElemDict *dict;
    // There is no handle to test yet, so null is passed and the dictionary is given by its number.
    if (QLN_elemTestArgument(nullptr, ed, &dict, nullptr, nullptr, /*wantedChapter=*/-1,
                             "QLN_elemGet():", /*report=*/1) != 0)
        return nullptr;
    // Valid chapters run from 0 to nbChapters - 1. The searches below need one of these.
    if (chapid < 0 || chapid >= dict->nbChapters) {
        VN_error(VN_ERR_CHAPTER, "QLN_elemGet():", chapid);
        return nullptr;
    }

    VN_DbListNode *wanted = VN_dbListNodeAllocate();
    qln_setFileName(wanted, name ? name : "");
    // Looks for prefix and name only, passing over the element given as besides. Called once with
    // null and once with the first hit, it shows whether a second version exists.
    const auto find = [&](__VN_Elem *besides) {
        return VN_elemdictFindElemByPrjName(dict, chapid, besides, wanted->prefix, wanted->name);
    };
    int index = find(nullptr);
    // Kept apart from index, which the search by full name may replace. With versions at 3 and 7,
    // the first search gives 3 and the second 7, so the full name decides. Even if it fits
    // neither, found stays true and the caller gets a handle, not null.
    const bool found = index >= 0;

    // If there are several versions, the name has to tell which one; else the handle names no element.
    if (found && find(VN_elemdictGetElem(dict, chapid, index)) >= 0)
        index = VN_elemdictFindElemByFullName(dict, chapid, nullptr, VN_latinFromUtf8(name).c_str(),
                                              /*loadedOnly=*/0);
    // Not earlier, since find reads the prefix and name of this node.
    VN_dbListNodeFree(wanted);
    if (!found) {
        VN_error(VN_ERR_ELEMENT_NOT_FOUND, "QLN_elemGet()", name ? name : "");
        return nullptr;
    }

    return QLN_elemInit(out, ed, chapid, index, /*groupid=*/-1);
}

// --- through a chapter

static QLN_Elem *firstFrom(const QLN_Elem &start, const VN_ElemList &list, bool rootsOnly, QLN_Elem *out)
{
    // The start itself is included. For live elements with levels 0, 1, 1, 0, a search for roots
    // from index 1 passes over 1 and 2 and returns 3. The group of the start is carried over to
    // the result.
    for (int i = start.elemid; i < list.nbElems; ++i)
        if (list.elems[i]->deleteState == VN_ELEM_LIVE && !(rootsOnly && list.elems[i]->hierLevel != 0))
            return QLN_elemInit(out, start.ed, start.chapid, i, start.groupid);
    return nullptr;
}

QLN_Elem *QLN_elemGetFirstInChap(int ed, int chapid, int rootsOnly, QLN_Elem *out)
{
    const QLN_Elem first = {ed, chapid, 0, -1, 0};
    VN_ElemDict *dict;
    VN_ElemList *list;
    // No report here, unlike in QLN_elemGetNextInChap: index 0 is only a place to start and
    // needn't exist, for instance in an empty chapter.
    if (QLN_elemTestArgument(&first, /*dictionary=*/-1, &dict, &list, nullptr, /*wantedChapter=*/-1,
                             "QLN_elemGetFirstInChap():", /*report=*/0) != 0)
        return nullptr;

    return firstFrom(first, *list, rootsOnly, out);
}

QLN_Elem *QLN_elemGetNextInChap(const QLN_Elem *el, int rootsOnly, QLN_Elem *out)
{
    VN_ElemDict *dict;
    VN_ElemList *list;
    if (QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, nullptr, /*wantedChapter=*/-1,
                             "QLN_elemGetNextInChap():", /*report=*/1) != 0)
        return nullptr;

    // Works on a copy, so the caller's handle isn't changed and out may be the same handle as el,
    // as in a loop that steps one variable. Behind the last element the search finds nothing and
    // null ends the loop.
    QLN_Elem next = *el;
    ++next.elemid;

    return firstFrom(next, *list, rootsOnly, out);
}

// --- through a hierarchy

QLN_Elem *QLN_elemGetRoot(const QLN_Elem *el, QLN_Elem *out)
{
    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *elem;
    if (QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem, /*wantedChapter=*/-1,
                             "QLN_elemGetRoot():", /*report=*/1) != 0)
        return nullptr;
    // Must come before hierRoot is read, which it brings up to date. In a chapter without
    // hierarchies, out is returned untouched.
    if (!qln_updateHierarchyInfo(dict, el->chapid))
        return out;

    return QLN_elemInit(out, el->ed, el->chapid, elem->hierRoot, el->groupid);
}

static int indexOf(VN_ElemDict *dict, int chapter, __VN_Model *model)
{
    // Models remember the index of their element, so that a walk through a large scene isn't a search at every step.
    const __VN_Elem *remembered = VN_elemdictGetElem(dict, chapter, model->elem);
    // The remembered index may be out of date, so it counts only if the element found there still
    // holds this very model. Otherwise the dictionary is searched, and the index in the model
    // stays as it is.
    return remembered && remembered->data == model ? model->elem
                                                   : VN_elemdictFindElemByData(dict, chapter, model);
}

static QLN_Elem *relative(const QLN_Elem *el, __VN_Model *__VN_Model::*link, const char *caller,
                          QLN_Elem *out)
{
    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *elem;
    // Only the models chapter is accepted, because the links belong to models. An element without
    // data has no model to follow and gives null.
    if (QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem, chapters::models, caller,
                             /*report=*/1) != 0 ||
        !elem->data)
        return nullptr;

    // The link is a pointer to a member, so one function serves father, son and brother.
    __VN_Model *model = vn_modelOf(elem)->*link;
    const int index = model ? indexOf(dict, chapters::models, model) : -1;

    // Null means either that there is no such relative or that its model has no element in the
    // dictionary.
    return index < 0 ? nullptr : QLN_elemInit(out, el->ed, chapters::models, index, el->groupid);
}

QLN_Elem *QLN_elemGetParent(const QLN_Elem *el, QLN_Elem *out)
{
    return relative(el, &__VN_Model::father, "QLN_elemGetParent():", out);
}

QLN_Elem *QLN_elemGetChild(const QLN_Elem *el, QLN_Elem *out)
{
    return relative(el, &__VN_Model::son, "QLN_elemGetChild():", out);
}

QLN_Elem *QLN_elemGetSibling(const QLN_Elem *el, QLN_Elem *out)
{
    // To visit all children of an element, call QLN_elemGetChild once and then this function on
    // each result until it returns null.
    return relative(el, &__VN_Model::brother, "QLN_elemGetSibling():", out);
}

int qln_elementValidateInterest(const QLN_Scene *scene, int chapter, int element)
{
    const VN_ChapIds &ids = scene->chapIds;
    if (chapter != ids.id[VN_CHAP_CAMERAS] && chapter != ids.id[VN_CHAP_LIGHTS])
        return 1;

    // For cameras and lights only the root of a hierarchy passes: element 4 with root 4 gives 1,
    // element 5 with root 4 gives 0. The roots aren't updated here, and chapter and element are
    // used as indices directly, so both must exist.
    return VN_elemDicts[scene->dictIndex]->chapters[chapter].elems[element]->hierRoot == element;
}

// --- through the curves that animate it

using FindCurve = decltype(VN_elemdictFindRangeRelatedElem);

static QLN_Elem *relatedCurve(const QLN_Elem *el, int group, int fcvId, FindCurve *find, const char *caller,
                              QLN_Elem *out)
{
    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *elem;
    if (QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem, /*wantedChapter=*/-1, caller,
                             /*report=*/1) != 0)
        return nullptr;

    // A single curve makes a range of one: 12 searches from 12 to 12, while -1 searches from 0 to
    // lastCurve.
    const int from = fcvId == anyCurve ? 0 : fcvId, to = fcvId == anyCurve ? lastCurve : fcvId;
    // Both are set afresh at each call, and the previous curve isn't an argument. A walk therefore
    // has to begin with QLN_elemGetFirstFcurve and keep the same element, group and fcvId for each
    // next call.
    int relation = 0, index = -1;
    const __VN_Elem *curveElem =
        find(dict, elem, VN_FORWARD, group, from, to, chapters::animation, &relation, &index);
    // With anyCurve the range ends below these relations, so this matters only if fcvId itself
    // names one of them. The hit is then passed over once for the next one in the same range.
    if (curveElem && relation >= VN_REL_MOD_ANIMATION && relation <= VN_REL_SHP_ANIMATION)
        curveElem = VN_elemdictFindRangeNextRelatedElem(dict, elem, VN_FORWARD, group, from, to,
                                                        chapters::animation, &relation, &index);

    // The handle gets the group that was searched, not that of el.
    return curveElem ? QLN_elemInit(out, el->ed, chapters::animation, index, group) : nullptr;
}

QLN_Elem *QLN_elemGetFirstFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out)
{
    return relatedCurve(el, group, fcvId, VN_elemdictFindRangeRelatedElem, "elemGetFirstFcurve():", out);
}

QLN_Elem *QLN_elemGetNextFcurve(const QLN_Elem *el, int group, int fcvId, QLN_Elem *out)
{
    return relatedCurve(el, group, fcvId, VN_elemdictFindRangeNextRelatedElem, "elemGetNextFcurve():", out);
}

// --- names of handles

const char *QLN_elemGetName(const QLN_Elem *el)
{
    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *elem;
    if (QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem, /*wantedChapter=*/-1,
                             "QLN_elemGetName():", /*report=*/0) != 0)
        return nullptr;

    // This is the node's own string, not a copy: the caller must not free it, and has to copy it
    // to keep it beyond a rename.
    return elem->listNode->fullName;
}

int QLN_elemChangeName(const QLN_Elem *el, const char *newName, char **proposal)
{
    // Cleared before the first return, so that the caller can test it after any outcome.
    if (proposal)
        *proposal = nullptr;

    VN_ElemDict *dict;
    VN_ElemList *list;
    __VN_Elem *elem;
    if (const int status = QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem,
                                                /*wantedChapter=*/-1, "QLN_elemChangeName()", /*report=*/1))
        return status;

    VN_DbListNode *wanted = VN_dbListNodeAllocate();
    qln_setFileName(wanted, newName ? newName : "");
    // Copied because the node is freed next. A version or suffix in the new name is dropped here,
    // as only these two parts are used.
    const std::string prefix = wanted->prefix, name = wanted->name;
    VN_dbListNodeFree(wanted);

    const QLN_Scene scene = qln_sceneOfDict(el->ed);
    return qln_inScene(&scene, [&] {
        // Must come from malloc: VN_edElementChangeName gets the address and may put another
        // string there. Whatever it points to afterwards is freed below.
        char *used = strdup(name.c_str());
        int status = 0;
        if (!VN_edElementChangeName(elem, el->chapid, prefix.c_str(), &used))
            status = VN_error(VN_ERR_DUPLICATE_NAME, "QLN_elemChangeName()", name.c_str(), used);
        else if (name != elem->listNode->name)
            status = VN_error(VN_ERR_NAME_FORMAT, "QLN_elemChangeName()", name.c_str(), elem->listNode->name);

        // The caller has to free this copy. For a duplicate it is the name in used, otherwise the
        // name the element really got, as a name that was altered on the way isn't set back.
        if (status && proposal)
            *proposal = strdup(status == VN_ERR_DUPLICATE_NAME ? used : elem->listNode->name);
        free(used);
        return status;
    });
}

void QLN_elemDump(const QLN_Elem *el, FILE *file)
{
    if (!el) {
        fprintf(file, "QLN_Elem: NULL\n");
        return;
    }

    fprintf(file, "QLN_Elem: \n");
    // The dictionary number and user data are printed in hexadecimal, the rest in decimal:
    // dictionary 16 shows as 10, element 16 as 16.
    fprintf(file, "   ed = %x\n", el->ed);
    fprintf(file, "   chapid = %d\n", el->chapid);
    fprintf(file, "   elemid = %d\n", el->elemid);
    fprintf(file, "   groupid = %d\n", el->groupid);
    fprintf(file, "   user_data = %x\n", el->user_data);
}
