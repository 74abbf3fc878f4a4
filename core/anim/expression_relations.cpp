// Expressions go with the elements that they drive or read.

#include "core/anim/expression.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"

static constexpr int groups[] = {VN_RELGR_PARAM, VN_RELGR_TRANSFO, VN_RELGR_GEOM, VN_RELGR_RENDER,
                                 VN_RELGR_OTHER};

// Of the relations that one expression has, the first leads to its own element.
// False: the relation is damaged and stays.
static bool remove(VN_ElemDict *dict, __VN_Elem *target, int chapter, int index, int serial)
{
    // The lookup must come before the removal, since the expression's place is read from the
    // relation that the removal deletes. With no relation, place is -1 and nothing is disposed of.
    // A failed removal keeps the expression too.
    const VN_ARelation *rel = VN_elemdictSetRelToSerialid(dict, target, VN_REL_EXPRESSION_LINK, serial, 1);
    const int place = rel ? rel->elem : -1;
    if (!VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, index, VN_REL_EXPRESSION_LINK, serial))
        return false;
    if (place >= 0)
        VN_edDisposeExpression(place);
    return true;
}

void VN_edRemoveElemExpressions(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index)
{
    // Each search sets the current relation of the group, whose serial the removal then takes.
    // Every pass removes one, so the loop ends when none is left or one can't be removed.
    for (const int group : groups)
        while (
            VN_elemdictFindRelatedElem(dict, elem, 1, group, VN_REL_EXPRESSION_LINK, -1, nullptr, nullptr) &&
            remove(dict, elem, chapter, index, VN_elemdictGetCurRelation(dict, elem, 1, group)->serial)) {
        }
}

void VN_edRemoveExpressionsFromArg(VN_ElemDict *dict, __VN_Elem *elem)
{
    for (const int group : groups) {
        int chapter = -1, index = -1;
        // Here the element is read by the formula, so the search goes the other way and yields the
        // driven element, from which the relation is removed. A failure ends only this group.
        while (__VN_Elem *target = VN_elemdictFindRelatedElem(dict, elem, 0, group, VN_REL_EXPRESSION_LINK,
                                                              -1, &chapter, &index))
            if (!remove(dict, target, chapter, index,
                        VN_elemdictGetCurRelation(dict, elem, 0, group)->serial))
                break;
    }
}
