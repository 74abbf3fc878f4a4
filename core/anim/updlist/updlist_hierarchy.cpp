// Sorts the elements of a chapter by trees, with each element after those of its sons.

#include <stdlib.h>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

namespace
{
class Order
{
  public:
    Order(VN_ElemList *elems, int number) : list(elems), chapter(number), listed(elems->nbElems) {}

    // Adds an element after all elements below it. Damaged scenes may have cycles, or an element in two trees.
    void tree(int root)
    {
        open(root);
        while (!levels.empty()) {
            Level &level = levels.back();
            const int son = nextSon(level);
            if (son >= 0) {
                open(son);
                continue;
            }
            list->hierOrder[place] = level.element;
            list->hierCounts[place] = place - level.first;
            ++place;
            levels.pop_back();
        }
    }

    bool isListed(int i) const { return listed[i]; }

  private:
    struct Level {
        int element;
        int first; // place of the first element below
        int next;  // next relation to check
    };

    void open(int element)
    {
        listed[element] = true;
        levels.push_back({element, place, 0});
    }

    int nextSon(Level &level) const
    {
        const VN_Relations &side = list->elems[level.element]->backward;
        if (side.nbGroups <= VN_RELGR_TRANSFO)
            return -1;

        const VN_RelList &relations = side.groups[VN_RELGR_TRANSFO];
        while (level.next < relations.nbRels) {
            const VN_ARelation *rel = relations.rels[level.next++];
            const bool son = rel->id == VN_REL_PARENT_LINK && rel->chapter == chapter && rel->elem >= 0 &&
                             rel->elem < list->nbElems && !listed[rel->elem];
            if (son && list->elems[rel->elem]->deleteState == VN_ELEM_LIVE)
                return rel->elem;
        }
        return -1;
    }

    VN_ElemList *list;
    int chapter;
    std::vector<bool> listed;
    std::vector<Level> levels;
    int place = 0;
};
} // namespace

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

    // Roots first. All that is left afterwards belongs to cycles.
    Order order(list, chapter);
    for (const bool rootsOnly : {true, false})
        for (int i = 0; i < list->nbElems; ++i) {
            const __VN_Elem *elem = list->elems[i];
            const bool isRoot = elem->deleteState != VN_ELEM_LIVE ||
                                vn_relCheck(&elem->forward, VN_RELGR_TRANSFO, VN_REL_PARENT_LINK) < 0;
            if (!order.isListed(i) && (isRoot || !rootsOnly))
                order.tree(i);
        }
}

__VN_Elem *VN_elemdictFindRoot(VN_ElemList *list, int index, int *root)
{
    const auto elemAt = [=](int i) { return list && i >= 0 && i < list->nbElems ? list->elems[i] : nullptr; };

    // The elements know their root even if the order isn't up to date.
    const __VN_Elem *elem = elemAt(index);
    __VN_Elem *found = elem ? elemAt(elem->hierRoot) : nullptr;
    if (found)
        *root = found->index;
    return found;
}
