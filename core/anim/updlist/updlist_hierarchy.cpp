// Sorts the elements of a chapter by trees, with each element after those of its sons.

#include <stdlib.h>

#include <utility>
#include <vector>

#include "core/anim/updlist/updlist_sort.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"

void VN_elemdictSortHierElements(VN_ElemDict *dict, int chapter)
{
    if (!dict || chapter < 0 || chapter >= dict->nbChapters || dict->chapters[chapter].nbElems == 0)
        return;

    VN_ElemList *list = &dict->chapters[chapter];
    free(list->hierOrder);
    free(list->hierCounts);
    list->hierOrder = newArray<int32_t>(list->nbElems);
    list->hierCounts = newArray<int32_t>(list->nbElems);
    if (!list->hierOrder || !list->hierCounts) {
        free(list->hierOrder);
        free(list->hierCounts);
        list->hierOrder = list->hierCounts = nullptr;
        return;
    }

    // Lists each element after all elements below it. Damaged scenes may have cycles, or an element in two trees.
    int index = 0;
    std::vector<bool> seen(size_t(list->nbElems));
    std::vector<std::pair<int, int>> open; // elements, and the place of the first one below; -1: not seen yet
    const auto listTree = [&](int root) {
        open.push_back({root, -1});
        while (!open.empty()) {
            auto &[i, first] = open.back();
            if (first < 0 && !seen[i]) {
                seen[i] = true;
                first = index;
                const VN_Relations &side = list->elems[i]->backward;
                const VN_RelList *sons =
                    side.nbGroups > VN_RELGR_TRANSFO ? &side.groups[VN_RELGR_TRANSFO] : nullptr;
                for (int k = sons ? sons->nbRels : 0; k-- > 0;)
                    if (const VN_ARelation &son = *sons->rels[k];
                        son.id == VN_REL_PARENT_LINK && son.chapter == chapter &&
                        vn_elemdictLiveElem(dict, chapter, son.elem))
                        open.push_back({son.elem, -1});
                continue;
            }
            if (first >= 0) {
                list->hierOrder[index] = i;
                list->hierCounts[index] = index - first;
                ++index;
            }
            open.pop_back();
        }
    };

    // Roots first. All that is left afterwards belongs to cycles.
    for (const bool rootsOnly : {true, false})
        for (int i = 0; i < list->nbElems; ++i)
            if (!seen[i] && (!rootsOnly || list->elems[i]->deleteState != VN_ELEM_LIVE ||
                             vn_relCheck(&list->elems[i]->forward, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK) < 0))
                listTree(i);
}

__VN_Elem *VN_elemdictFindRoot(VN_ElemList *list, int index, int *root)
{
    const auto elemAt = [=](int i) { return list && i >= 0 && i < list->nbElems ? list->elems[i] : nullptr; };

    // The elements know their root even if the order isn't up to date.
    const __VN_Elem *elem = elemAt(index);
    __VN_Elem *result = elem ? elemAt(elem->hierRoot) : nullptr;
    if (result)
        *root = result->index;
    return result;
}
