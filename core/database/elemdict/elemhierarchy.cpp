// Hierarchies of elements. Each element stores the root of its hierarchy and its level, and a chapter may have a list
// of its elements sorted by hierarchy.

#include "core/database/elemdict.h"

#include <numeric>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/check.h"
#include "core/system/errors.h"
#include "core/system/status.h"

namespace
{
// The live elements of a chapter by the root of their hierarchy. Those with the same root are sorted by index.
struct Trees {
    std::vector<int> starts; // start of each root's members, and the end of the last ones
    std::vector<int> members;

    explicit Trees(const VN_ElemList &list) : starts(list.nbElems + 1), members(list.nbElems)
    {
        const auto isInTree = [&](const __VN_Elem *elem) {
            return elem->hierRoot >= 0 && elem->hierRoot < list.nbElems;
        };

        for (const __VN_Elem *elem : vn_liveElements(list))
            if (isInTree(elem))
                starts[elem->hierRoot + 1]++;
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        std::vector<int> next = starts;
        for (const __VN_Elem *elem : vn_liveElements(list))
            if (isInTree(elem))
                members[next[elem->hierRoot]++] = elem->index;
    }
};
} // namespace

// Sets level and root of all elements below `top`, whose own are right. A damaged scene may contain a cycle, or an
// element in two hierarchies, so each element is visited only once.
static void updateLevelsBelow(VN_ElemList &list, int chapter, int top, int group, int relId,
                              std::vector<bool> &visited)
{
    const int root = list.elems[top]->hierRoot;
    std::vector<int> pending = {top};
    visited[top] = true;

    while (!pending.empty()) {
        const __VN_Elem *parent = list.elems[pending.back()];
        pending.pop_back();
        if (group >= parent->backward.nbGroups)
            continue;
        for (const VN_ARelation &rel : vn_relations(parent->backward.groups[group])) {
            if (rel.id != relId || rel.chapter != chapter || rel.elem < 0 || rel.elem >= list.nbElems ||
                visited[rel.elem])
                continue;
            visited[rel.elem] = true;
            list.elems[rel.elem]->hierRoot = root;
            list.elems[rel.elem]->hierLevel = parent->hierLevel + 1;
            pending.push_back(rel.elem);
        }
    }
}

void VN_elemdictUpdateHierInfo(VN_ElemDict *dict, int chapter, int group, int relId)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters || group < 0)
        return;

    VN_ElemList &list = dict->chapters[chapter];
    for (int i = 0; i < list.nbElems; ++i) {
        list.elems[i]->hierLevel = 0;
        list.elems[i]->hierRoot = i;
    }

    std::vector<bool> visited(list.nbElems);
    for (const __VN_Elem *elem : vn_liveElements(list))
        if (vn_relCheck(&elem->backward, group, relId) >= 0 && vn_relCheck(&elem->forward, group, relId) < 0)
            updateLevelsBelow(list, chapter, elem->index, group, relId, visited);
}

void vn_elemdictUpdateRoots(VN_ElemDict *dict, int chapter, int group, int relId,
                            const std::vector<__VN_Elem *> &roots)
{
    VN_ElemList &list = dict->chapters[chapter];
    std::vector<bool> visited(list.nbElems);
    for (__VN_Elem *root : roots) {
        root->hierRoot = root->index;
        root->hierLevel = 0;
        updateLevelsBelow(list, chapter, root->index, group, relId, visited);
    }
    vn_elemlistHierChanged(&list);
}

void vn_elemdictUpdateChild(VN_ElemDict *dict, int chapter, int group, int relId, __VN_Elem *elem,
                            const __VN_Elem *parent)
{
    VN_CHECK(elem != parent && parent->hierRoot >= 0 && parent->deleteState == VN_ELEM_LIVE);
    VN_ElemList &list = dict->chapters[chapter];
    elem->hierRoot = parent->hierRoot;
    elem->hierLevel = parent->hierLevel + 1;
    std::vector<bool> visited(list.nbElems);
    updateLevelsBelow(list, chapter, elem->index, group, relId, visited);
    vn_elemlistHierChanged(&list);
}

void VN_elemdictSortAnimElements(VN_ElemList *list)
{
    if (!list || list->nbElems == 0)
        return;

    list->hierStale = 0;
    const int count = list->nbElems;
    free(list->hierOrder);
    free(list->hierCounts);
    list->hierOrder = newArray<int32_t>(count);
    list->hierCounts = newArray<int32_t>(count);

    // Members come before their root, whose entry contains their number.
    const Trees trees(*list);
    int index = 0;
    auto append = [&](int i, int members) {
        if (index >= count)
            return false;
        list->hierOrder[index] = i;
        list->hierCounts[index++] = members;
        return true;
    };
    for (int i = 0; i < count; ++i) {
        const __VN_Elem *elem = list->elems[i];
        if (elem->deleteState == VN_ELEM_LIVE && elem->hierLevel != 0)
            continue;

        int members = 0;
        if (elem->deleteState == VN_ELEM_LIVE)
            for (int m = trees.starts[i]; m < trees.starts[i + 1]; ++m)
                members += trees.members[m] != i && append(trees.members[m], 0);
        if (!append(i, members)) {
            vn_printMessage(VN_SEVERITY_ERROR, "ANIM HierSort: #%d ind > nbelems (%d)", i, count);
            return;
        }
    }
}

void vn_elemlistHierChanged(VN_ElemList *list)
{
    list->hierStale = 1;
}

void vn_elemlistSortStale(VN_ElemList *list, int chapter)
{
    if (!list->hierStale)
        return;

    // The hierarchy of models is defined by relations, which need the dictionary.
    list->hierStale = 0;
    for (int i = 0; i < VN_nbElemDicts && chapter == chapters::models; ++i)
        if (chapter < VN_elemDicts[i]->nbChapters && &VN_elemDicts[i]->chapters[chapter] == list)
            return VN_elemdictSortHierElements(VN_elemDicts[i], chapter);
    VN_elemdictSortAnimElements(list);
}

std::vector<VN_TreeElem> vn_elemdictTree(VN_ElemDict *dict, __VN_Elem *root)
{
    std::vector<VN_TreeElem> tree, pending = {{root, -1}};
    std::unordered_set<const __VN_Elem *> visited = {root}; // a damaged scene may contain a cycle
    while (!pending.empty()) {
        const VN_TreeElem next = pending.back();
        pending.pop_back();
        tree.push_back(next);

        const std::vector<__VN_Elem *> sons =
            vn_relationSources(dict, next.elem, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK, chapters::models);
        const auto index = static_cast<int>(tree.size()) - 1;
        for (size_t i = sons.size(); i-- > 0;)
            if (visited.insert(sons[i]).second)
                pending.push_back({sons[i], index});
    }
    return tree;
}

__VN_Elem *VN_elemdictFindSon(VN_ElemDict *dict, __VN_Elem *elem)
{
    return dict ? VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK,
                                             chapters::models, nullptr, nullptr)
                : nullptr;
}

__VN_Elem *VN_elemdictFindNextSon(VN_ElemDict *dict, __VN_Elem *elem)
{
    return dict ? VN_elemdictFindNextRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO,
                                                 VN_REL_PARENT_LINK, chapters::models, nullptr, nullptr)
                : nullptr;
}

void VN_elemdictSetSelection(VN_ElemDict *dict, int selected)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (int i = 0; i < dict->chapters[chapter].nbElems; ++i)
            dict->chapters[chapter].elems[i]->selected = selected;
}

// Selects only the element with this name, and deselects all others.
static bool selectByName(VN_ElemDict *dict, int chapter, const char *fullName)
{
    VN_elemdictUpdateHierInfo(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    VN_elemdictUpdateHierInfo(dict, chapters::cameras, VN_RELGR_TRANSFO, VN_REL_CAMERA_PAIR);
    VN_elemdictUpdateHierInfo(dict, chapters::lights, VN_RELGR_TRANSFO, VN_REL_LIGHT_PAIR);
    VN_elemdictSetSelection(dict, /*selected=*/0);
    for (int i = 0; i < dict->nbChapters; ++i)
        VN_elemlistClearWorkFlag(dict, i);

    const int index = VN_elemdictFindElemByFullName(dict, chapter, nullptr, fullName, /*loadedOnly=*/0);
    __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (elem)
        elem->selected = 1;
    return elem != nullptr;
}

// True: the element wasn't selected before.
static bool select(__VN_Elem *elem)
{
    return !std::exchange(elem->selected, 1);
}

// Selects the elements in the given chapters to which an element has relations. Returns how many are newly selected.
static int selectRelated(VN_ElemDict *dict, const __VN_Elem *elem, int nbChapters, const int *chapters)
{
    auto isListed = [=](int chapter) {
        bool isListed = nbChapters <= 0;
        for (int i = 0; i < nbChapters; ++i)
            isListed |= chapters[i] == chapter;
        return isListed;
    };

    int added = 0;
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        __VN_Elem *other = isListed(rel.chapter) ? vn_elementAt(dict, rel) : nullptr;
        added += other && select(other);
    }

    return added;
}

// Selects what the currently selected elements need, one step further. Returns how many were added. Members of a
// hierarchy count, too: they may come before its root, and only another step finds what they need.
static int selectNeeded(VN_ElemDict *dict, int nbChapters, const int *chapters)
{
    int added = 0;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        const VN_ElemList &list = dict->chapters[chapter];
        const Trees trees(list);
        for (__VN_Elem *elem : vn_liveElements(list)) {
            if (!elem->selected || elem->workFlag)
                continue;
            if (elem->hierLevel == 0)
                for (int m = trees.starts[elem->index]; m < trees.starts[elem->index + 1]; ++m)
                    added += select(list.elems[trees.members[m]]);
            if (elem->forward.groups) {
                added += selectRelated(dict, elem, nbChapters, chapters);
                elem->workFlag = 1;
            }
        }
    }

    return added;
}

int VN_elemdictRecursiveSelect(VN_ElemDict *dict, int chapter, const char *fullName, int pass, int nbChapters,
                               const int *chapters)
{
    if (pass == 0 && !selectByName(dict, chapter, fullName))
        return 0;

    while (selectNeeded(dict, nbChapters, chapters) > 0)
        ;
    return 1;
}

void vn_elemdictUpdateHierarchies(VN_ElemDict *dict)
{
    VN_elemdictUpdateHierInfo(dict, chapters::models, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    VN_elemdictUpdateHierInfo(dict, chapters::cameras, VN_RELGR_TRANSFO, VN_REL_CAMERA_PAIR);
    VN_elemdictUpdateHierInfo(dict, chapters::lights, VN_RELGR_TRANSFO, VN_REL_LIGHT_PAIR);
}
