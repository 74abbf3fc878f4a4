// The expressions that drive an element, before the user edits them.

#include <algorithm>
#include <stdlib.h>

#include "core/anim/expression/expression_tree.h"
#include "core/database/attdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/model/history.h"
#include "core/model/history/formula.h"
#include "core/model/history/state.h"

using namespace history;

Formula::Formula(const __VN_Elem *expression, const VN_ARelation *relation)
    : place(relation->elem), name(expression->listNode->name),
      copy(VN_expDataCopy(static_cast<VN_Expression *>(expression->data))), acting(relation)
{
}

// After a successful install `copy` is null, so the expression that now belongs to the scene isn't
// freed here.
Formula::~Formula()
{
    VN_expressDataDispose(copy);
    free(copy);
}

void Formula::install()
{
    char *given = name.data();
    // The scene takes over the copy if this succeeds. If it fails, the formula keeps the copy and
    // the destructor frees it.
    VN_ARelation *made = VN_edElementSetExpression(copy, &given, -1);
    if (!made)
        return;
    // The target has to be read from the copy before the pointer is given up below.
    const VN_ExpArgNode *target = vn_expTargetOf(copy);
    acting.give(made, VN_elemdictGetElem(vn_currentDict(), target->chapter, target->elemIndex),
                target->chapter);
    copy = nullptr;
}

namespace
{

class Expressions : public State
{
  public:
    Expressions(const __VN_Elem *elem, int ofChapter)
        : chapter(ofChapter), data(elem->data), saved(formulasOf(elem))
    {
    }

    bool exchange(Changes &changes) override
    {
        VN_ElemDict *dict = vn_currentDict();
        // The element is looked up by its data, so an index that has changed since does no harm.
        // If it is gone, the saved formulas stay as they are.
        __VN_Elem *elem = VN_elemdictGetElemFromData(dict, chapter, data, nullptr);
        if (!elem)
            return true;
        // Has to come before the removal, which takes these expressions out of the scene. With A
        // saved and B present, undo copies B, removes it, installs A and keeps B for redo.
        std::vector<Formula> present = formulasOf(elem);
        VN_edRemoveElemExpressions(dict, elem, chapter, elem->index);
        for (Formula &formula : saved)
            formula.install();
        saved = std::move(present);
        changes.placement = true;
        return true;
    }

  private:
    static std::vector<Formula> formulasOf(const __VN_Elem *elem)
    {
        std::vector<Formula> found;
        const int expressions = VN_cid.id[VN_CHAP_EXPRESSIONS];
        for (int group = 0; group < elem->forward.nbGroups; ++group)
            for (int i = 0; i < elem->forward.groups[group].nbRels; ++i) {
                // The forward relations of an element lead to many things; a formula is made only
                // for links into the chapter of expressions whose element still has data.
                const VN_ARelation *rel = elem->forward.groups[group].rels[i];
                const __VN_Elem *expression =
                    rel->id == VN_REL_EXPRESSION_LINK && rel->chapter == expressions
                        ? VN_elemdictGetElem(vn_currentDict(), expressions, rel->elem)
                        : nullptr;
                if (expression && expression->data)
                    found.emplace_back(expression, rel);
            }
        // Sorted by index, so that install() adds them in that order, however the relations were
        // grouped: places 7 and 3 are installed as 3, 7.
        std::sort(found.begin(), found.end(),
                  [](const Formula &a, const Formula &b) { return a.place < b.place; });
        return found;
    }

    int chapter;
    void *data;
    std::vector<Formula> saved;
};

} // namespace

int vn_elementSaveHistoryExpressions(__VN_Elem *elem, int chapter, int fcvType)
{
    if (!records() || !elem || !elem->data)
        return 0;
    // An element without expressions is saved too. Its list is empty, and undo then just removes
    // what was added.
    save(std::make_unique<Expressions>(elem, chapter));

    const VN_ElemIdentity identity = {chapter, elem->index, -1, elem};
    VN_AttGrpIndex attribute;
    // The value of the attribute is saved as well, if the curve type belongs to one; the result is
    // 1 either way.
    if (VN_attdictGetGrpIndexFromFcurve(&VN_ATD, fcvType, &attribute))
        VN_sprdSaveHistory(&identity, &attribute);
    return 1;
}
