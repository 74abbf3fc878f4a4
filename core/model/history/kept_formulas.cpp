/*
 * Keeps the expressions of the scene as a list of texts with Formula objects, and makes the scene
 * match such a list again. allInstalled() finds the expressions that drive a live target, and
 * textOf() turns each into a text for comparison. ofScene() builds the list and reuses entries of
 * a former one where text and switches are the same. apply() matches present and wanted
 * expressions in the same way, uninstalls those that aren't wanted, installs the missing ones and
 * finally restores the name of their file.
 */
#include "core/model/history/kept_formulas.h"

#include <stdlib.h>

#include <algorithm>
#include <map>

#include "core/anim/expression/expression_tree.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/system/status.h"

using namespace history;

namespace
{
// An entry without a result has only null members; allInstalled() tests `relation` to drop it.
struct InstalledFormula {
    const __VN_Elem *expression;
    __VN_Elem *target;
    int chapter;                  // of the target
    const VN_ARelation *relation; // from the target to the expression
};
} // namespace

// The first relation of an expression comes from its target.
static InstalledFormula installed(const __VN_Elem *elem)
{
    VN_ElemDict *dict = vn_currentDict();
    const VN_ExpArgNode *driven = vn_expTargetOf(vn_expressionOf(elem));
    __VN_Elem *target = driven ? vn_elemdictLiveElem(dict, driven->chapter, driven->elemIndex) : nullptr;
    // The link is found from the side of the expression. Its serial number then leads to the same
    // relation as seen from the target, which is the one that holds the switches.
    if (target)
        for (const VN_ARelation &back : vn_relations(elem->backward))
            if (back.id == VN_REL_EXPRESSION_LINK)
                return {elem, target, driven->chapter,
                        VN_elemdictSetRelToSerialid(dict, target, back.id, back.serial, VN_FORWARD)};
    return {};
}

static std::vector<InstalledFormula> allInstalled()
{
    std::vector<InstalledFormula> result;
    const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), chapters::expressions);
    for (const __VN_Elem *elem : vn_liveElements(list)) {
        // The element at level 0 stands for the expression file and is no expression itself.
        if (elem->hierLevel == 0 || !elem->data)
            continue;
        if (const InstalledFormula entry = installed(elem); entry.relation)
            result.push_back(entry);
    }
    return result;
}

// The text of an expression with addresses in place of objects, so that renaming or reordering objects is no change.
static std::string textOf(const __VN_Elem *elem)
{
    // Needs an expression with a target, since addArgument() reads it without a test. Entries of
    // allInstalled() have one.
    VN_Expression *expression = vn_expressionOf(elem);
    std::string text = elem->listNode->name;
    const auto addTree = [&](expr_node *tree) {
        char *line = VN_getExprNodeFormat(expression, tree, VN_ARGTYPE_NUMBER, VN_EXPRVAR_NAME);
        text += std::string("\n") + (line ? line : "");
        free(line);
    };
    const auto addArgument = [&](const VN_ExpArgNode *arg) {
        for (const int value : {arg->chapter, arg->fcvType, int(arg->access.first), int(arg->access.second)})
            text += " " + std::to_string(value);
        // Falls back on the index if there is no object, so that such arguments still differ from
        // each other.
        const auto object = reinterpret_cast<uintptr_t>(objectOf(arg));
        text += " " + std::to_string(object ? object : uintptr_t(arg->elemIndex));
        text += std::string(" ") + (arg->name ? arg->name : "");
    };
    addTree(expression->root);
    for (int i = 0; i < expression->nbVars; ++i) {
        text += std::string("\n") + expression->vars[i].name + " =";
        addTree(expression->vars[i].tree);
    }
    // The target is part of the text, so the same formula on another object counts as a different
    // one.
    addArgument(vn_expTargetOf(expression));
    vn_expEachArgument(expression, addArgument);
    return text;
}

// The element of the scene's expression file; null: there are no expressions
static __VN_Elem *fileElement()
{
    const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), chapters::expressions);
    for (__VN_Elem *elem : vn_liveElements(list))
        if (elem->hierLevel == 0)
            return elem;
    return nullptr;
}

std::shared_ptr<const KeptFormulas> KeptFormulas::ofScene(const KeptFormulas *former)
{
    const std::vector<InstalledFormula> present = allInstalled();
    if (present.empty())
        return nullptr;
    auto kept = std::make_shared<KeptFormulas>();
    for (const InstalledFormula &entry : present) {
        const std::string text = textOf(entry.expression);
        const size_t index = kept->formulas.size();
        // Compares by position only. If A, B, C were kept and B is gone, A is shared, but C now
        // stands where B was and gets a new Formula. That costs a copy and does no harm, since
        // lists are compared by content.
        const KeptFormula *same =
            former && index < former->formulas.size() ? &former->formulas[index] : nullptr;
        // The switches are compared on their own because the text doesn't contain them.
        if (same && same->text == text && same->formula->hasSwitchesOf(entry.target, entry.relation))
            kept->formulas.push_back(*same);
        else
            kept->formulas.push_back(
                {text, std::make_shared<Formula>(entry.expression, entry.target, entry.relation)});
    }
    if (const __VN_Elem *file = fileElement()) {
        kept->file = vn_FileName(file->listNode);
        kept->isNew = file->isNew;
    }
    return kept;
}

void KeptFormulas::tellLost() const
{
    // Counts up for kept formulas and down for present ones. A target with 2 kept and 1 present
    // ends at 1 and is reported; with 1 kept and 2 present it ends at -1 and is dropped. Both
    // passes read the present name of the target, so a renamed object isn't reported.
    std::map<std::string, int> lost; // how many, by the names of their targets
    for (const KeptFormula &entry : formulas)
        if (const __VN_Elem *target = entry.formula->target())
            ++lost[target->listNode->name];
    for (const InstalledFormula &entry : allInstalled())
        --lost[entry.target->listNode->name];
    // Has to come before the message, which takes the number of remaining names from the size of
    // the map.
    std::erase_if(lost, [](const auto &target) { return target.second <= 0; });
    if (!lost.empty())
        VN_displayStatusMessage(
            ("Deleted, too: formulas of " + lost.begin()->first + vn_andMore(int(lost.size()))).c_str());
}

bool KeptFormulas::operator==(const KeptFormulas &other) const
{
    // The order of the formulas counts, but not the name of their file or its `isNew`.
    return formulas == other.formulas;
}

void KeptFormulas::apply(const KeptFormulas *wanted)
{
    VN_ElemDict *dict = vn_currentDict();
    // Wanted formulas that haven't been matched yet. A match takes out one entry, so of two equal
    // ones the second still needs a partner of its own.
    std::vector<const KeptFormula *> missing;
    for (size_t i = 0; wanted && i < wanted->formulas.size(); ++i)
        missing.push_back(&wanted->formulas[i]);

    // The expression file is deleted with its last expression, so the expressions are collected first.
    std::vector<std::tuple<__VN_Elem *, int, int>> leaving; // target, chapter, serial number
    for (const InstalledFormula &entry : allInstalled()) {
        const std::string text = textOf(entry.expression);
        const auto same = std::ranges::find_if(missing, [&](const KeptFormula *each) {
            return each->text == text && each->formula->hasSwitchesOf(entry.target, entry.relation);
        });
        if (same != missing.end())
            missing.erase(same);
        else
            leaving.emplace_back(entry.target, entry.chapter, entry.relation->serial);
    }
    for (const auto &[target, chapter, serial] : leaving)
        vn_expUninstall(dict, target, chapter, target->index, serial);
    // Comes after the uninstalling: an edited formula is in both lists, and its old form has to
    // leave the target before the kept one drives it.
    for (const KeptFormula *entry : missing)
        entry->formula->install();

    // Looked up only now, because the steps above may have deleted the file and made another. If
    // `wanted` is null, `file` is too, and the next test returns before it reads `wanted`.
    __VN_Elem *file = wanted ? fileElement() : nullptr;
    // The kept name is only for a file that was newly made, and only if the kept one wasn't in
    // that state itself. In other cases the present file keeps its name.
    if (!file || file->isNew != VN_ELEM_MADE || wanted->isNew == VN_ELEM_MADE)
        return;
    VN_elemdictChangeName(dict, chapters::expressions, file, wanted->file.prefix.c_str(),
                          wanted->file.name.c_str());
    wanted->file.giveBack(file->listNode);
    file->isNew = wanted->isNew;
}
