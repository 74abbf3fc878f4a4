// Finds out whether a new relation closes a cycle, without sorting the whole scene if possible.

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/updlist/many_followers.h"
#include "core/anim/updlist/relation_traits.h"
#include "core/anim/updlist/updlist_sort.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"

// Whether a model is related to other models of its hierarchy without a stored relation
static bool ordersTree(const __VN_Elem *elem, __VN_Model *model)
{
    if (vn_modelOrdersTree(model))
        return true;
    if (elem)
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (vn_relationIs(relation.id, VN_ORDERS_TREE))
                return true;
    return false;
}

// All elements of a hierarchy if it contains such a model, else none
static std::vector<const __VN_Elem *> orderedTree(__VN_Model *root)
{
    std::vector<const __VN_Elem *> tree;
    bool isOrdered = false;
    for (__VN_Model *node = root; node; node = VN_modelNextSon(root, node)) {
        const __VN_Elem *elem = vn_elementOf(node);
        isOrdered = isOrdered || ordersTree(elem, node);
        if (elem)
            tree.push_back(elem);
    }
    return isOrdered ? tree : std::vector<const __VN_Elem *>();
}

using ElemSet = std::unordered_set<const __VN_Elem *>;

static bool isModel(VN_ElemDict *dict, const __VN_Elem *elem)
{
    return VN_elemdictGetElem(dict, chapters::models, elem->index) == elem;
}

// Returns these elements with all that may depend on them, if `side` is the backward relations, else with all on
// which they may depend. In a hierarchy with a model that orders the tree, any element may depend on any other.
static ElemSet listLinked(VN_ElemDict *dict, std::vector<const __VN_Elem *> open,
                          VN_Relations __VN_Elem::*side)
{
    ElemSet result(open.begin(), open.end());
    std::unordered_set<const __VN_Model *> seenRoots;
    const auto add = [&](const __VN_Elem *elem) {
        if (elem && result.insert(elem).second)
            open.push_back(elem);
    };
    while (!open.empty()) {
        const __VN_Elem *elem = open.back();
        open.pop_back();
        for (VN_ARelation &relation : vn_relations(elem->*side))
            add(vn_liveTarget(dict, &relation));

        __VN_Model *model = isModel(dict, elem) ? vn_modelOf(elem) : nullptr;
        if (!model || (!model->father && !model->son))
            continue;
        __VN_Model *root = VN_modelRoot(model);
        if (seenRoots.insert(root).second)
            std::ranges::for_each(orderedTree(root), add);
    }
    return result;
}

// Whether a shape is made from a model or from something below it. The surfaces of a solid are below a null, which has
// the relations to what they are made from.
static bool isMadeOf(VN_ElemDict *dict, const __VN_Elem *shape, const __VN_Elem *model)
{
    std::unordered_set<const __VN_Elem *> visited = {shape};
    std::vector<const __VN_Elem *> open = {shape};
    const auto add = [&](const __VN_Elem *next) {
        if (next && visited.insert(next).second)
            open.push_back(next);
    };
    while (!open.empty()) {
        const __VN_Elem *elem = open.back();
        open.pop_back();
        const __VN_Model *linkedModel = vn_modelOf(elem);
        __VN_Model *above = linkedModel ? linkedModel->father : nullptr;
        if (above && above->type == VN_MODELTYPE_NULL)
            add(vn_elementOf(above));
        if (elem->forward.nbGroups <= VN_RELGR_GEOM)
            continue;
        for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_GEOM])) {
            if (relation.chapter != chapters::models)
                continue;
            const __VN_Elem *source = vn_liveTarget(dict, &relation);
            if (!source)
                continue;
            for (__VN_Model *ancestor = vn_modelOf(source); ancestor; ancestor = ancestor->father)
                if (ancestor == model->data)
                    return true;
            add(source);
        }
    }
    return false;
}

// Whether the model is turned by a shape that is made from the model itself. Sorting doesn't see this cycle, since it
// doesn't wait for the shape.
static bool isTurnedByOwnShape(VN_ElemDict *dict, const __VN_Elem *elem)
{
    for (const VN_ARelation &relation : vn_relations(elem->forward))
        if (vn_relationIs(relation.id, VN_FOLLOWS_SHAPE))
            if (const __VN_Elem *shape =
                    relation.chapter == chapters::models ? vn_liveTarget(dict, &relation) : nullptr;
                shape && isMadeOf(dict, shape, elem))
                return true;
    return false;
}

// Also includes hierarchies with implicit dependencies, since a constraint may change these.
vn_ManyFollowers::vn_ManyFollowers(VN_ElemDict *dict, std::vector<const __VN_Elem *> followed)
{
    if (!VN_elemdictCheckCycle(&VN_RD, dict)) {
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
            if (__VN_Model *model = vn_modelOf(elem); model && model->son && !model->father)
                std::ranges::copy(orderedTree(model), std::back_inserter(followed));
        sources = listLinked(dict, std::move(followed), &__VN_Elem::forward);
    }
}

// Whether the element is free of the cycles that VN_elemdictCheckCycle doesn't find: a model that is turned by a shape
// made from it, and relations between a model on a plane and its parts, which may lead back when a scene is sorted.
static bool isSound(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed)
{
    return !isModel(dict, changed) ||
           (!isTurnedByOwnShape(dict, changed) && !vn_needsOwnPosition(reldict, dict, changed));
}

bool vn_elemdictClosesCycle(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed,
                            const vn_ManyFollowers *followers)
{
    if (followers && !followers->mayCloseCycle(changed))
        return false;
    const ElemSet dependants = listLinked(dict, {changed}, &__VN_Elem::backward);
    for (VN_ARelation &relation : vn_relations(changed->forward)) {
        const __VN_Elem *read = vn_liveTarget(dict, &relation);
        if (read && read != changed && dependants.contains(read))
            return VN_elemdictCheckCycle(reldict, dict) || !isSound(reldict, dict, changed);
    }
    return false;
}
