#pragma once

#include <memory>

#include "core/anim/expression.h"

struct vn_ExprProgram;

// The parser builds trees from the leaves up. No tree is deeper than this, since functions that walk a tree are
// recursive.
constexpr int vn_expDeepest = 1000;

struct vn_ExpDisposeTree {
    void operator()(expr_node *node) const;
};
using vn_ExpTree = std::unique_ptr<expr_node, vn_ExpDisposeTree>;

VN_Expression *vn_expNew();
void vn_expDispose(VN_Expression *expression);              // also frees the record; null is allowed
VN_ExprRelData *vn_expNewRelData(const VN_ExpArgNode *arg); // for this parameter; null: without one
vn_ExpTree vn_expNewNode(int type, vn_ExpTree left, vn_ExpTree right);
vn_ExpTree vn_expNewLeaf(int kind); // with its leaf record, which is zeroed
void vn_expAddArgument(VN_ExpFctNode *call, vn_ExpTree argument);
void vn_expAddVariable(VN_Expression *expression, const char *name, vn_ExpTree tree);

inline bool vn_expIsAssignment(const expr_node *node)
{
    const int type = VN_expGetOper(node);
    return type >= VN_EXPNODE_ASSIGN && type <= VN_EXPNODE_DIV_ASSIGN;
}

// The parameter of a node, or null if the node is no parameter of an element
VN_ExpArgNode *vn_expArgOf(const expr_node *node);
VN_ExpArgNode *vn_expTargetOf(const VN_Expression *expression);
// Whether the expression drives this parameter
bool vn_expDrives(const VN_Expression *expression, const VN_ExpArgNode *arg);
// Whether the result starts from the target's own value: "+=" and similar assignments, or "= ball.etrny + 1" for the
// ball itself, which occurs in files
bool vn_expChangesItsValue(const VN_Expression *expression);
expr_node *vn_expSourceOf(const VN_Expression *expression); // the part that is evaluated, without the target
expr_node *vn_expVariable(const VN_Expression *expression, const char *name); // null: no such variable

// Removes the expression with this serial number from its target, and deletes its element. False: the relation is
// damaged and stays
bool vn_expUninstall(VN_ElemDict *dict, __VN_Elem *target, int chapter, int index, int serial);

// Calls visit(leaf) in the order of the text
template <class Visit>
void vn_expEachLeaf(expr_node *tree, Visit visit)
{
    const VN_ExprVisitFunc callback = [](expr_node *, VN_ExpNopNode *leaf, void *data) {
        (*static_cast<Visit *>(data))(leaf);
        return 0;
    };
    VN_exprTraverse(tree, callback, &visit);
}

// Visits the parameters that an expression reads, first those of its source, then those of its variables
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
