/*
 * Keeps the three forms of a spreadsheet condition in step and tests elements against it. Text is
 * the source: vn_sprdSetQuery parses it and derives the tree and, where possible, a row of
 * clauses, while vn_sprdSetClauses writes clauses as text and goes through the same function.
 * vn_sprdFits then binds "this" in the tree to one element, compiles the tree and runs it. A query
 * must have been set before it is tested, because a default one is invalid and fits nothing.
 */
#include "core/database/spreadsheet/query.h"

#include <stdlib.h>
#include <string.h>

#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_text.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/database/playctrl.h"

const char *const vn_sprdAllElements = "this.chptyp == ALL";

// Copies of a query share one parsed tree, and the last copy to go frees it. vn_sprdFits writes
// the tested element into this tree, so the copies share that state as well.
struct vn_SprdCondition {
    VN_Expression *expression;
    ~vn_SprdCondition()
    {
        VN_expressDataDispose(expression);
        free(expression);
    }
};

// ---- Clauses

const char *vn_sprdOperator(int oper)
{
    // One buffer serves all calls, so a caller must copy the result before asking for another
    // operator.
    static char text[8];
    *text = '\0';
    VN_getExprOperStr(oper, text);
    return text;
}

// One opening parenthesis on the default clause gives "( this.chptyp == ALL". The link is appended
// only if another clause follows, so the last clause's link has no effect.
std::string vn_sprdClauseText(const std::vector<VN_SprdClause> &clauses, size_t index)
{
    const VN_SprdClause &clause = clauses[index];
    std::string text;
    for (int i = 0; i < clause.openParens; ++i)
        text += "( ";
    text += "this." + clause.attribute + " " + vn_sprdOperator(clause.oper) + " " + clause.value;
    for (int i = 0; i < clause.closeParens; ++i)
        text += " )";
    return index + 1 < clauses.size() ? text + " " + vn_sprdOperator(clause.link) : text;
}

static bool isValue(const expr_node *node)
{
    // A minus sign is a node of its own, so a negated number is accepted by looking at what it
    // negates.
    if (VN_expGetOper(node) == VN_EXPNODE_NEG)
        return node->left && isValue(node->left);
    if (VN_expGetOper(node) != VN_EXPNODE_LEAF || !node->leaf)
        return false;
    switch (node->leaf->kind) {
    case VN_EXPNOP_INT:
    case VN_EXPNOP_FLOAT:
    case VN_EXPNOP_TEXT:
    case VN_EXPNOP_ENUM:
    case VN_EXPNOP_RELATION:
    case VN_EXPNOP_TRUE:
    case VN_EXPNOP_FALSE:
        return true;
    default:
        return false;
    }
}

static std::string textOf(const VN_Expression *expression, const expr_node *node)
{
    std::string text = vn_expText(expression, node, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME);
    while (!text.empty() && text.back() == ' ')
        text.pop_back();
    return text;
}

// False: the expression isn't a row of comparisons.
static bool addClauses(const VN_Expression *expression, const expr_node *node,
                       std::vector<VN_SprdClause> *clauses)
{
    // A missing node is treated as a leaf, which ends in the refusal below.
    const int type = node ? VN_expGetOper(node) : VN_EXPNODE_LEAF;
    // Clauses of this subtree start at this index. Parentheses around the subtree open there and
    // close at the last clause present when it is done.
    const size_t first = clauses->size();
    if (type == VN_EXPNODE_AND || type == VN_EXPNODE_OR) {
        if (!addClauses(expression, node->left, clauses))
            return false;
        // A link belongs to the clause before the operator, so it must be set before the right
        // side adds its clauses.
        clauses->back().link = type;
        if (!addClauses(expression, node->right, clauses))
            return false;
    } else if (type >= VN_EXPNODE_LIKE && type <= VN_EXPNODE_GE) {
        const VN_ExpArgNode *arg = vn_expArgOf(node->left);
        // The left side must be an attribute of "this"; what follows the first dot becomes the
        // clause's attribute.
        const std::string name = arg && arg->isThis ? textOf(expression, node->left) : "";
        const size_t dot = name.find('.');
        if (dot == name.npos || !isValue(node->right))
            return false;
        clauses->push_back({name.substr(dot + 1), type, textOf(expression, node->right)});
    } else {
        return false;
    }

    // In "(this.a == 1 OR this.b == 2) AND this.c == 3" the OR node carries the flag, so clause 0
    // opens and clause 1 closes.
    if (node->type & vn_expnodeParentheses) {
        ++(*clauses)[first].openParens;
        ++clauses->back().closeParens;
    }
    return true;
}

// ---- Texts

void vn_sprdSetQuery(VN_SprdQuery *query, const std::string &text)
{
    const vn_QueryMode mode;
    const std::string formula = "= " + text;
    *query = {};
    // `text` must not refer to the query's own text, which the reset has just emptied.
    query->text = text;
    query->valid = !VN_validCustomExpress(formula.c_str(), nullptr, /*nbVars=*/0, nullptr, /*validate=*/1);
    if (!query->valid)
        return;

    VN_Expression *expression = nullptr;
    VN_genCusExprParsingTree(formula.c_str(), nullptr, /*nbVars=*/0, &expression, /*validate=*/1, nullptr);
    if (!expression)
        return;
    query->condition = std::make_shared<vn_SprdCondition>(expression);
    query->hasClauses = addClauses(expression, vn_expSourceOf(expression), &query->clauses);
    // A failure deep in the tree can leave clauses from the parts before it.
    if (!query->hasClauses)
        query->clauses.clear();
    // Compares the exact text. The clauses stay, so this query can still be edited as a row.
    if (text == vn_sprdAllElements)
        query->condition = nullptr; // null means that all elements fit
}

void vn_sprdSetClauses(VN_SprdQuery *query, std::vector<VN_SprdClause> clauses)
{
    std::string text;
    for (size_t i = 0; i < clauses.size(); ++i)
        text += (i ? " " : "") + vn_sprdClauseText(clauses, i);
    vn_sprdSetQuery(query, text.empty() ? vn_sprdAllElements : text);
}

__VN_SprdSetupGroup *vn_sprdInvalidQuery(__VN_SprdSetupGroup *root, std::string *where)
{
    if (!root->query.valid) {
        const vn_QueryMode mode;
        const std::string formula = "= " + root->query.text;
        // The query stores no message, so the text is checked again to get it. Parents are
        // examined before their subqueries.
        const char *mistake =
            VN_validCustomExpress(formula.c_str(), nullptr, /*nbVars=*/0, nullptr, /*validate=*/1);
        if (where)
            *where = mistake ? mistake : root->query.text;
        return root;
    }
    for (__VN_SprdSetupGroup &sub : root->subs)
        if (__VN_SprdSetupGroup *result = vn_sprdInvalidQuery(&sub, where))
            return result;
    return nullptr;
}

// ---- Evaluation

bool vn_sprdFits(const VN_SprdQuery &query, const VN_ElemIdentity &id)
{
    if (!query.valid)
        return false;
    if (!query.condition)
        return true;

    const vn_QueryMode mode;
    VN_Expression *expression = query.condition->expression;
    // The query is const, but its tree isn't: arguments that mean "this" are pointed at the
    // element before compiling.
    vn_expEachArgument(expression, [&](VN_ExpArgNode *arg) {
        if (!arg->isThis)
            return;
        arg->chapter = id.chapter;
        arg->elemIndex = id.elem;
    });
    vn_ExprProgram program = vn_exprCompile(expression, vn_expSourceOf(expression));
    // Attributes of other elements keep their own sub number.
    for (vn_ExprAttribute &attribute : program.attributes)
        if (attribute.elem.chapter == id.chapter && attribute.elem.elem == id.elem)
            attribute.elem.sub = id.sub; // number of the element's vertex or key

    VN_exprErrors error = VN_EXPRERR_NONE;
    const VN_AttributeValue value = vn_exprRun(
        &program, {VN_frameCurrent - VN_frameStart, float(VN_frameCurrent), VN_frameToSec(VN_frameCurrent)},
        &error);
    // An expression that fails for an element, whatever the reason, counts as not fitting.
    return error == VN_EXPRERR_NONE && VN_getAttrValInFloat(&value) != 0;
}
