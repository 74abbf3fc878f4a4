// Runs the queries: the main query over all elements, and each subquery over the elements related to those that its
// parent query has found.

#include <algorithm>

#include "core/anim/attribute_value.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/spreadsheet/query.h"
#include "core/model/model.h"
#include "editor/spreadsheet/sheet.h"

using FoundElements = std::vector<vn_SprdFound>;

// Declared early because collect() and collectUnder() call each other, going one level of
// subqueries deeper each time.
static void collect(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, const VN_ElemIdentity &id,
                    FoundElements *result);

// Returns null and adds nothing if the element no longer exists.
static __VN_Elem *collectLive(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, int chapter, int index,
                              FoundElements *result)
{
    __VN_Elem *elem = vn_elemdictLiveElem(dict, chapter, index);
    if (elem)
        collect(dict, group, {chapter, index, /*sub=*/-1, elem}, result);
    return elem;
}

// Collects the vertices of a model or the keys of a curve.
static void collectParts(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, VN_ElemIdentity id, int count,
                         FoundElements *result)
{
    // The identity is passed by value so that its part number can count here. A number from 0
    // marks a part, -1 the element itself.
    for (id.sub = 0; id.sub < count; ++id.sub)
        collect(dict, group, id, result);
}

static void collectRelated(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, const VN_ElemIdentity &id,
                           FoundElements *result)
{
    const bool toCurves = group.relation == VN_REL_ANY_FCURVE;
    // Curves are looked up on the forward side whatever the direction of the subquery.
    const VN_Relations &side = group.forward || toCurves ? id.ptr->forward : id.ptr->backward;
    for (int g = 0; g < side.nbGroups; ++g) {
        std::vector<std::pair<int, int>> listed; // several relations can link the same two elements
        for (const VN_ARelation &rel : vn_relations(side.groups[g])) {
            const std::pair<int, int> other = {rel.chapter, rel.elem};
            // For curves any relation of the animation chapter below the limit will do; otherwise
            // it must be exactly the wanted one.
            const bool fits =
                toCurves ? rel.chapter == chapters::animation && rel.id >= 0 && rel.id < VN_REL_MOD_ANIMATION
                         : rel.id == group.relation;
            if (!fits || std::find(listed.begin(), listed.end(), other) != listed.end())
                continue;
            listed.push_back(other);
            collectLive(dict, group, rel.chapter, rel.elem, result);
        }
    }
}

static void collectUnder(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, const VN_ElemIdentity &id,
                         FoundElements *result)
{
    if (id.sub >= 0)
        return; // vertices and keys have no relations
    if (group.relation == VN_REL_CONTROL_VERTICES) {
        if (id.chapter == chapters::models)
            collectParts(dict, group, id, VN_elemGetNbVertices(id.ptr, id.chapter, /*shape=*/0), result);
    } else if (group.relation == VN_REL_FCURVE_KEYS) {
        // Both are checked before the curve is accessed for its number of keys.
        const bool isCurve = id.chapter == chapters::animation && id.ptr->hierLevel && id.ptr->data;
        if (isCurve)
            collectParts(dict, group, id, vn_curveOf(id.ptr)->nbKeys, result);
    } else {
        collectRelated(dict, group, id, result);
    }
}

static void collect(VN_ElemDict *dict, const __VN_SprdSetupGroup &group, const VN_ElemIdentity &id,
                    FoundElements *result)
{
    // An element that doesn't fit ends the search here, so its relations aren't followed.
    if (!vn_sprdFits(group.query, id))
        return;
    // There is one list for each subquery, even if it stays empty, so that lists[i] belongs to
    // subs[i]. The pointer to the last entry stays valid in the loop because deeper calls append
    // to the inner lists and not to this one.
    result->push_back({id, std::vector<FoundElements>(group.subs.size())});
    for (size_t i = 0; i < group.subs.size(); ++i)
        collectUnder(dict, group.subs[i], id, &result->back().lists[i]);
}

static void sort(const __VN_SprdSetupGroup &group, FoundElements *result)
{
    const auto comesFirst = [&](const vn_SprdFound &a, const vn_SprdFound &b) {
        // Copies, because the comparison takes pointers to identities that it may change.
        VN_ElemIdentity first = a.id, second = b.id;
        for (VN_SprdSortKey key : group.sortKeys) {
            int order = 0;
            // If the values can't be compared or are equal, the next key decides. With a
            // descending key, an order of 1 puts a first.
            if (VN_edElementAttCompValue(&first, &second, &key.attribute, &order) && order)
                return key.ascending ? order < 0 : order > 0;
        }
        return false;
    };
    // Elements that are equal in all keys keep the order in which they were found.
    if (!group.sortKeys.empty())
        std::stable_sort(result->begin(), result->end(), comesFirst);
    for (vn_SprdFound &each : *result)
        for (size_t i = 0; i < group.subs.size(); ++i)
            sort(group.subs[i], &each.lists[i]);
}

// Only the main query goes through all chapters. Sorting waits until everything is collected, and
// without a dictionary the result is empty.
std::vector<vn_SprdFound> vn_sprdRun(VN_ElemDict *dict, const __VN_SprdSetupGroup &root)
{
    FoundElements result;
    for (int chapter = 0; dict && chapter < dict->nbChapters; ++chapter)
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            collect(dict, root, {chapter, elem->index, /*sub=*/-1, elem}, &result);
    sort(root, &result);
    return result;
}
