/*
 * Gives the sub-scenes that a scene lists their elements. A scene file is read only if no other
 * scene of the same name has its elements already; otherwise those are copied. This takes two
 * passes: expandSubScenes makes the elements, and relateCopiedSubScenes later links the copies. In
 * between, a copied scene keeps workFlag 0, by which the second pass finds it. An original and its
 * copy are matched by chapter and dscId.
 */
#include <stdio.h>
#include <string.h>

#include "core/database/description.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"

static const int expressionLink = 20010;

// The dictionary must already have a SCENES chapter.
static VN_ElemList *scenesOf(VN_ElemDict *dict)
{
    return &dict->chapters[VN_elemdictFindListByName(dict, "SCENES")];
}

// A scene that `including` lists and nobody has expanded yet.
static bool isWaiting(const __VN_Elem *elem, int including)
{
    return elem->deleteState == 0 && elem->listNode && elem->sceneId == including && elem->workFlag == 0;
}

// The first other scene of the same name that has its elements, or -1.
static int findExpanded(const VN_ElemList &scenes, const __VN_Elem *wanted)
{
    // `wanted` must have a list node, which isWaiting has checked for both callers.
    for (int i = 0; i < scenes.nbElems; ++i) {
        const __VN_Elem *elem = scenes.elems[i];
        if (elem != wanted && elem->deleteState == 0 && elem->workFlag && elem->listNode &&
            strcmp(elem->listNode->fullName, wanted->listNode->fullName) == 0)
            return i;
    }
    return -1;
}

// isNew 1 is VN_ELEM_LOADING. Settled elements don't count, so the source has to be copied while
// it is still loading.
static bool belongsTo(const __VN_Elem *elem, int scene)
{
    return elem->deleteState == 0 && elem->isNew == 1 && elem->listNode && elem->sceneId == scene;
}

static void copyElements(VN_ElemDict *dict, int from, int to)
{
    const char *alias = scenesOf(dict)->elems[to]->listNode->extra;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        // A copy may also land in a free slot below `count`. The loop then meets it but passes
        // over it, since its sceneId is `to` and not `from`.
        const int count = list.nbElems; // without the copies
        for (int i = 0; i < count; ++i) {
            const __VN_Elem *elem = list.elems[i];
            if (!belongsTo(elem, from))
                continue;
            VN_DbListNode *node = VN_dbScnGetListNode(elem->listNode->fullName, alias, 0);
            // Keeping the dscId lets copyAllRelations find this copy again. If adding fails, the
            // index is -1, the lookup below gives null, and the element is left out.
            const int index = VN_elemdictAddElem(dict, chapter, node, nullptr, nullptr, to, elem->dscId);
            if (__VN_Elem *copy = VN_elemdictGetElem(dict, chapter, index)) {
                VN_elemCopyPlacement(elem, copy);
                // A new element starts as VN_ELEM_MADE, which belongsTo rejects. With 1, the copy
                // can itself be the source of a further copy.
                copy->isNew = 1;
                copy->hierLevel = elem->hierLevel;
            }
        }
    }
}

// The copies get their relations without data: what needs it can't work and is left out.
static void copyRelations(VN_ElemDict *dict, VN_RelDict *rd, const ElementNumbers &copies, int chapter,
                          const __VN_Elem *elem, int copy)
{
    for (int group = 0; group < elem->forward.nbGroups; ++group) {
        const VN_RelList &relations = elem->forward.groups[group];
        for (int i = 0; i < relations.nbRels; ++i) {
            const VN_ARelation *rel = relations.rels[i];
            const __VN_Elem *end = VN_elemdictGetElem(dict, rel->chapter, rel->elem);
            // The end of the relation must have a copy as well, otherwise the relation is dropped.
            const int copiedEnd = end ? copies.find(rel->chapter, end->dscId) : -1;
            if (copiedEnd < 0 || rel->id == expressionLink)
                continue;
            const int rule =
                vn_reldictGetRelSub(rd, rel->id, chapter, rel->chapter, group, rel->group, nullptr);
            VN_elemdictAddUnCompleteRelation(dict, rd, chapter, rel->chapter, copy, copiedEnd, rel->id, rule,
                                             0, nullptr, 1);
        }
    }
}

static void copyAllRelations(VN_ElemDict *dict, VN_RelDict *rd, int from, int to)
{
    // Built once for the whole loop, which adds relations but no elements, so the indexes stay
    // right.
    const ElementNumbers copies(dict, to);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        for (int i = 0; i < list.nbElems; ++i) {
            const __VN_Elem *elem = list.elems[i];
            const int copy = belongsTo(elem, from) ? copies.find(chapter, elem->dscId) : -1;
            if (copy < 0)
                continue;
            // Copied a second time, so that the copy also gets what the original's placement has
            // gained since copyElements ran.
            VN_elemCopyPlacement(elem, list.elems[copy]);
            copyRelations(dict, rd, copies, chapter, elem, copy);
        }
    }
}

void expandSubScenes(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, int depth)
{
    // The count and the array are fetched anew in each round, because both branches below can add
    // elements to SCENES.
    for (int i = 0; i < scenesOf(dict)->nbElems; ++i) {
        __VN_Elem *elem = scenesOf(dict)->elems[i];
        if (!isWaiting(elem, scene))
            continue;
        const int expanded = findExpanded(*scenesOf(dict), elem);
        if (expanded >= 0)
            copyElements(dict, expanded, i);
        else
            VN_elemdictExpandDscFile(db, dict, rd, i, elem, depth + 1);
    }
}

void relateCopiedSubScenes(VN_ElemDict *dict, VN_RelDict *rd, int scene)
{
    for (int i = 0; i < scenesOf(dict)->nbElems; ++i) {
        __VN_Elem *elem = scenesOf(dict)->elems[i];
        const int expanded = isWaiting(elem, scene) ? findExpanded(*scenesOf(dict), elem) : -1;
        if (expanded < 0)
            continue;
        copyAllRelations(dict, rd, expanded, i);
        // From now on the scene counts as expanded: another call won't copy its relations again.
        elem->workFlag = 1;
    }
}
