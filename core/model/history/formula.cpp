/*
 * Keeps an expression apart from the scene and can put it back after the elements it uses have got
 * other indexes. Beside the copy, the constructor notes the data pointer of each parameter, the
 * target first, and the switches of the relations with the same serial. install() walks the
 * parameters in the same order, corrects their indexes by these pointers, links the expression and
 * then applies the switches one by one, so both orders have to stay as they are.
 */
#include "core/model/history/formula.h"

#include <algorithm>

#include "core/anim/expression/expression_tree.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"

using namespace history;

static std::vector<VN_ARelation *> relationsOf(const __VN_Elem *target, int serial)
{
    std::vector<VN_ARelation *> result;
    for (VN_ARelation &rel : vn_relations(target->forward)) {
        if (rel.id == VN_REL_EXPRESSION_LINK && rel.serial == serial)
            result.push_back(&rel);
    }
    return result;
}

template <class Visit>
static void eachParameter(const VN_Expression *expression, Visit visit)
{
    // The target comes first, which makes it objects[0]; target() relies on that.
    if (VN_ExpArgNode *driven = vn_expTargetOf(expression))
        visit(driven);
    vn_expEachArgument(expression, visit);
}

void *history::objectOf(const VN_ExpArgNode *parameter)
{
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), parameter->chapter, parameter->elemIndex);
    return elem ? static_cast<void *>(elem->data) : nullptr;
}

Formula::Formula(const __VN_Elem *expression, const __VN_Elem *target, const VN_ARelation *relation)
    : elemIndex(relation->elem), name(expression->listNode->name),
      copy(VN_expDataCopy(vn_expressionOf(expression)), vn_expDispose)
{
    for (const VN_ARelation *each : relationsOf(target, relation->serial))
        switches.emplace_back(each);
    eachParameter(copy.get(), [&](const VN_ExpArgNode *arg) { objects.push_back(objectOf(arg)); });
}

bool Formula::hasSwitchesOf(const __VN_Elem *target, const VN_ARelation *relation) const
{
    return std::ranges::equal(switches, relationsOf(target, relation->serial), &Switch::isOf);
}

const __VN_Elem *Formula::target() const
{
    const VN_ExpArgNode *driven = vn_expTargetOf(copy.get());
    // If another element has taken the index since, its data pointer differs and the target counts
    // as deleted.
    return objectOf(driven) == objects[0]
               ? vn_elemdictLiveElem(vn_currentDict(), driven->chapter, driven->elemIndex)
               : nullptr;
}

void Formula::install() const
{
    // The scene gets a copy of the copy, so this can be called again for a later undo or redo.
    VN_Expression *expression = VN_expDataCopy(copy.get());
    auto object = objects.begin();
    eachParameter(expression, [&](VN_ExpArgNode *arg) {
        int elemIndex = -1;
        // An object saved at index 5 that came back at 8 no longer matches what is at 5, so the
        // lookup by pointer sets 8. If it isn't found, the old index stays.
        if (*object && *object != objectOf(arg) &&
            VN_elemdictGetElemFromData(vn_currentDict(), arg->chapter, *object, &elemIndex))
            arg->elemIndex = elemIndex;
        ++object;
    });
    char *wantedName = const_cast<char *>(name.c_str());
    VN_ARelation *link =
        VN_edElementSetExpression(expression, &wantedName, /*index=*/-1, /*isRestored=*/true);
    if (!link)
        return vn_expDispose(expression);
    const VN_ExpArgNode *driven = vn_expTargetOf(expression);
    __VN_Elem *target = VN_elemdictGetElem(vn_currentDict(), driven->chapter, driven->elemIndex);
    const std::vector<VN_ARelation *> relations = relationsOf(target, link->serial);
    // Applies a temporary copy of the switch, so the kept one stays unchanged.
    for (size_t i = 0; i < std::min(relations.size(), switches.size()); ++i)
        Switch(switches[i]).apply(relations[i], target, driven->chapter);
}
