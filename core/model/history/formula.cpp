#include "core/model/history/formula.h"

#include "core/anim/expression/expression_tree.h"
#include "core/database/listnode.h"

using namespace history;

Formula::Formula(const __VN_Elem *expression, const VN_ARelation *relation)
    : place(relation->elem), name(expression->listNode->name),
      copy(VN_expDataCopy(static_cast<VN_Expression *>(expression->data)), vn_expDispose), acting(relation)
{
}

void Formula::install() const
{
    VN_Expression *own = VN_expDataCopy(copy.get());
    char *given = const_cast<char *>(name.c_str());
    VN_ARelation *made = VN_edElementSetExpression(own, &given, -1);
    if (!made)
        return vn_expDispose(own);
    const VN_ExpArgNode *target = vn_expTargetOf(own);
    Switch(acting).give(made, VN_elemdictGetElem(vn_currentDict(), target->chapter, target->elemIndex),
                        target->chapter);
}
