#pragma once

#include <memory>

#include "core/anim/expression.h"

struct vn_ExprProgram;

// The parser makes trees from the leaves up. No tree is deeper than this: what walks one calls itself at each level.
constexpr int vn_expDeepest = 1000;

struct vn_ExpDisposeTree {
    void operator()(expr_node *node) const;
};
using vn_ExpTree = std::unique_ptr<expr_node, vn_ExpDisposeTree>;

VN_Expression *vn_expNew();
void vn_expDispose(VN_Expression *expression);              // with its record; null is fine
VN_ExprRelData *vn_expNewRelData(const VN_ExpArgNode *arg); // that names this parameter, or none
vn_ExpTree vn_expNewNode(int type, vn_ExpTree left, vn_ExpTree right);
vn_ExpTree vn_expNewLeaf(int kind); // with its record, all zero
void vn_expAddArgument(VN_ExpFctNode *call, vn_ExpTree argument);
void vn_expAddVariable(VN_Expression *expression, const char *name, vn_ExpTree tree);

inline bool vn_expIsAssignment(const expr_node *node)
{
    const int type = VN_expGetOper(node);
    return type >= VN_EXPNODE_ASSIGN && type <= VN_EXPNODE_DIV_ASSIGN;
}

// Of a node that is a parameter of an element, else null
VN_ExpArgNode *vn_expArgOf(const expr_node *node);
VN_ExpArgNode *vn_expTargetOf(const VN_Expression *expression);
// It starts from what the target is: "+=" and its like, or "= ball.etrny + 1" for the ball itself, as files have them
bool vn_expChangesItsValue(const VN_Expression *expression);
expr_node *vn_expSourceOf(const VN_Expression *expression); // what is evaluated: without the target
expr_node *vn_expVariable(const VN_Expression *expression, const char *name); // null: there is none

// The one of that serial number that drives the target, with its element. False: the relation is damaged and stays
bool vn_expUninstall(VN_ElemDict *dict, __VN_Elem *target, int chapter, int index, int serial);

// visit(leaf), in the order of the text
template <class Visit>
void vn_expEachLeaf(expr_node *tree, Visit visit)
{
    const VN_ExprVisitFunc callback = [](expr_node *, VN_ExpNopNode *leaf, void *data) {
        (*static_cast<Visit *>(data))(leaf);
        return 0;
    };
    VN_exprTraverse(tree, callback, &visit);
}

// The parameters that an expression reads: those of its source, then those of its variables
template <class Visit>
void vn_expEachArgument(const VN_Expression *expression, Visit visit)
{
    const auto visitArguments = [&](expr_node *tree) {
        vn_expEachLeaf(tree, [&](VN_ExpNopNode *leaf) {
            if (leaf->kind == VN_EXPNOP_ARG || leaf->kind == VN_EXPNOP_NAMED_ARG)
                visit(leaf->data.arg);
        });
    };
    visitArguments(vn_expSourceOf(expression));
    for (int i = 0; i < expression->nbVars; ++i)
        visitArguments(expression->vars[i].tree);
}
