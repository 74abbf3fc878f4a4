// Trees of formulas: making, copying, freeing and walking them

#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_tree.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/elemdict/growing_array.h"
#include "core/system/text.h"

// Fills the new record by plain assignment, and its owner later releases it with free, so Record
// must not need a destructor. Without an argument the record starts empty. Callers don't check for
// null, since a failed allocation throws.
template <class Record>
static Record *newRecord(const Record &value = {})
{
    auto *record = static_cast<Record *>(VN_malloc(sizeof(Record)));
    if (!record)
        throw std::bad_alloc();
    *record = value;
    return record;
}

// --- making

VN_Expression *vn_expNew()
{
    return newRecord<VN_Expression>();
}

// Takes over both operands. The leaf stays null, so a caller that wants one sets it afterwards, as
// copyTree does.
vn_ExpTree vn_expNewNode(int type, vn_ExpTree left, vn_ExpTree right)
{
    return vn_ExpTree(newRecord<expr_node>({type, left.release(), nullptr, right.release()}));
}

// Kinds that keep their data in a record of their own get it here, still empty, because
// disposeLeaf and copyLeaf follow that pointer without a check. The caller fills in the rest of
// the data.
vn_ExpTree vn_expNewLeaf(int kind)
{
    VN_ExpNopNode *leaf = newRecord<VN_ExpNopNode>();
    leaf->kind = kind;
    vn_ExpTree tree(newRecord<expr_node>({VN_EXPNODE_LEAF, nullptr, leaf, nullptr}));
    if (kind == VN_EXPNOP_RANDOM)
        leaf->data.random = newRecord<VN_ExpRandFctNode>();
    else if (kind == VN_EXPNOP_CALL)
        leaf->data.call = newRecord<VN_ExpFctNode>();
    else if (kind == VN_EXPNOP_ARG || kind == VN_EXPNOP_NAMED_ARG)
        leaf->data.arg = newRecord<VN_ExpArgNode>();
    return tree;
}

// The call takes over the argument. Its count goes up only once there is room, so it always
// matches the filled places.
void vn_expAddArgument(VN_ExpFctNode *call, vn_ExpTree argument)
{
    if (!growArray(call->args, call->nbArgs))
        throw std::bad_alloc();
    call->args[call->nbArgs++] = argument.release();
}

// Copies the name but takes over the tree, so the caller goes on owning only its text.
void vn_expAddVariable(VN_Expression *expression, const char *name, vn_ExpTree tree)
{
    if (!growArray(expression->vars, expression->nbVars))
        throw std::bad_alloc();
    expression->vars[expression->nbVars++] = {stringCopy(name), tree.release()};
}

// The record gets its own copy of the name, since it is freed separately from the formula that
// `arg` belongs to.
VN_ExprRelData *vn_expNewRelData(const VN_ExpArgNode *arg)
{
    return arg ? newRecord<VN_ExprRelData>(
                     {arg->fcvType, arg->access, stringCopy(arg->name), /*noTarget=*/0, /*program=*/nullptr})
               : newRecord<VN_ExprRelData>();
}

VN_ExprRelData *vn_exprInitRelData(VN_Expression *expression, int noTarget)
{
    // Without a target the record describes no parameter. That happens with noTarget, and also if
    // vn_expTargetOf finds none.
    VN_ExprRelData *data = vn_expNewRelData(noTarget ? nullptr : vn_expTargetOf(expression));
    data->noTarget = noTarget;
    return data;
}

// --- freeing

static void disposeLeaf(VN_ExpNopNode *leaf)
{
    // The kinds listed here must match those in copyLeaf. If a kind that owns memory were missing
    // here, it would leak; if it were missing there, the copy would share the pointer, and it
    // would be freed twice.
    switch (leaf->kind) {
    case VN_EXPNOP_TEXT:
    case VN_EXPNOP_VARIABLE:
    case VN_EXPNOP_RESERVED:
        free(leaf->data.text);
        break;
    case VN_EXPNOP_RANDOM:
        free(leaf->data.random);
        break;
    case VN_EXPNOP_ARG:
    case VN_EXPNOP_NAMED_ARG:
        free(leaf->data.arg->clusterName);
        free(leaf->data.arg->name);
        free(leaf->data.arg);
        break;
    case VN_EXPNOP_CALL:
        // Arguments are whole trees and may contain further calls, so this leads back into the
        // recursion.
        for (int i = 0; i < leaf->data.call->nbArgs; ++i)
            vn_ExpDisposeTree()(leaf->data.call->args[i]);
        free(leaf->data.call->args);
        free(leaf->data.call);
        break;
    default:
        break;
    }
    free(leaf);
}

// Serves as the deleter of vn_ExpTree and is also called directly for trees behind raw pointers.
// The node goes last, because its children are read from it.
void vn_ExpDisposeTree::operator()(expr_node *node) const
{
    if (!node)
        return;
    if (node->leaf)
        disposeLeaf(node->leaf);
    (*this)(node->left);
    (*this)(node->right);
    free(node);
}

// Leaves an empty expression behind, so a second call, or vn_expDispose after it, frees nothing
// twice.
void VN_expressDataDispose(VN_Expression *expression)
{
    if (!expression)
        return;

    for (int i = 0; i < expression->nbVars; ++i) {
        free(expression->vars[i].name);
        vn_ExpDisposeTree()(expression->vars[i].tree);
    }
    free(expression->vars);
    vn_ExpDisposeTree()(expression->root);
    *expression = {};
}

void vn_expDispose(VN_Expression *expression)
{
    VN_expressDataDispose(expression);
    free(expression);
}

void VN_exprRelDataDispose(VN_ExprRelData *data)
{
    if (!data)
        return;

    free(data->customName);
    // The program is a C++ object that is released with delete, unlike the other parts, so it
    // needs its own function.
    vn_exprProgramDispose(data->program);
    free(data);
}

// --- copying

static vn_ExpTree copyTree(const expr_node *node);

static VN_ExpNopNode *copyLeaf(const VN_ExpNopNode *leaf)
{
    // This flat copy is enough for kinds that hold plain numbers. For those that own memory, the
    // switch replaces the shared pointers with copies.
    VN_ExpNopNode *copy = newRecord(*leaf);
    switch (leaf->kind) {
    case VN_EXPNOP_TEXT:
    case VN_EXPNOP_VARIABLE:
    case VN_EXPNOP_RESERVED:
        copy->data.text = stringCopy(leaf->data.text);
        break;
    case VN_EXPNOP_RANDOM:
        copy->data.random = newRecord(*leaf->data.random);
        break;
    case VN_EXPNOP_ARG:
    case VN_EXPNOP_NAMED_ARG:
        copy->data.arg = newRecord(*leaf->data.arg);
        copy->data.arg->clusterName = stringCopy(leaf->data.arg->clusterName);
        copy->data.arg->name = stringCopy(leaf->data.arg->name);
        break;
    case VN_EXPNOP_CALL:
        // The count starts at 0 because vn_expAddArgument raises it for each argument. With the
        // old count, the copies would land behind empty places.
        copy->data.call = newRecord<VN_ExpFctNode>({leaf->data.call->function, 0, nullptr});
        for (int i = 0; i < leaf->data.call->nbArgs; ++i)
            vn_expAddArgument(copy->data.call, copyTree(leaf->data.call->args[i]));
        break;
    default:
        break;
    }
    return copy;
}

static vn_ExpTree copyTree(const expr_node *node)
{
    if (!node)
        return nullptr;

    // The type is copied with its mark for parentheses, which VN_expGetOper would remove.
    vn_ExpTree copy = vn_expNewNode(node->type, copyTree(node->left), copyTree(node->right));
    if (node->leaf)
        copy->leaf = copyLeaf(node->leaf);
    return copy;
}

VN_Expression *VN_expDataCopy(VN_Expression *expression)
{
    if (!expression) // its file couldn't be read
        return nullptr;
    VN_Expression *copy = vn_expNew();
    copy->root = copyTree(expression->root).release();
    for (int i = 0; i < expression->nbVars; ++i)
        vn_expAddVariable(copy, expression->vars[i].name, copyTree(expression->vars[i].tree));
    return copy;
}

// --- parts

int VN_expGetOper(const expr_node *node)
{
    // A sum in parentheses has the type 0x80 + 6 = 134, and clearing the mark gives 6,
    // VN_EXPNODE_ADD. Comparing the raw type would miss it.
    return node->type & ~vn_expnodeParentheses;
}

// Gives null for a null node, an operator or another kind of leaf, so callers can pass a side of
// an assignment without checking it.
VN_ExpArgNode *vn_expArgOf(const expr_node *node)
{
    const VN_ExpNopNode *leaf = node ? node->leaf : nullptr;
    return leaf && (leaf->kind == VN_EXPNOP_ARG || leaf->kind == VN_EXPNOP_NAMED_ARG) ? leaf->data.arg
                                                                                      : nullptr;
}

VN_ExpArgNode *vn_expTargetOf(const VN_Expression *expression)
{
    const expr_node *root = expression ? expression->root : nullptr;
    return root && vn_expIsAssignment(root) ? vn_expArgOf(root->left) : nullptr;
}

// A formula without an assignment is its own source. Unlike vn_expTargetOf, this needs an
// expression that isn't null.
expr_node *vn_expSourceOf(const VN_Expression *expression)
{
    expr_node *root = expression->root;
    return root && vn_expIsAssignment(root) ? root->right : root;
}

bool vn_expDrives(const VN_Expression *expression, const VN_ExpArgNode *arg)
{
    const VN_ExpArgNode *target = vn_expTargetOf(expression);
    if (!target || arg->chapter != target->chapter || arg->fcvType != target->fcvType ||
        (arg->name && !vn_textsEqual(arg->name, target->name))) // values of effects differ only by name
        return false;
    // Indexes below 0 don't count, since two parameters whose elements haven't been looked up both
    // have -2 and would seem to be the same.
    return arg->argNumber == target->argNumber ||
           (arg->elemIndex >= 0 && arg->elemIndex == target->elemIndex);
}

// Tells whether the result depends on the value that the target had before. "a += 1" is found by
// its operator and "a = a + 1" by the walk over the leaves, while "a = b" gives false. The
// variables are searched too, whether the formula uses them or not, since the right side may read
// the target through one.
bool vn_expChangesItsValue(const VN_Expression *expression)
{
    if (!vn_expTargetOf(expression))
        return false;
    bool changes = VN_expGetOper(expression->root) != VN_EXPNODE_ASSIGN;
    const auto checkLeaf = [&](const VN_ExpNopNode *leaf) {
        const bool isParameter = leaf->kind == VN_EXPNOP_ARG || leaf->kind == VN_EXPNOP_NAMED_ARG;
        changes |= isParameter && vn_expDrives(expression, leaf->data.arg);
    };
    vn_expEachLeaf(expression->root->right, checkLeaf);
    for (int i = 0; i < expression->nbVars; ++i)
        vn_expEachLeaf(expression->vars[i].tree, checkLeaf);
    return changes;
}

expr_node *vn_expVariable(const VN_Expression *expression, const char *name)
{
    // Names must match exactly, including upper and lower case, and the first match wins.
    for (int i = 0; i < expression->nbVars; ++i)
        if (strcmp(expression->vars[i].name, name) == 0)
            return expression->vars[i].tree;
    return nullptr;
}

// Walks depth first from left to right: "f(x, y) + 2" visits x, y and 2. Each level returns the
// found leaf at once, so a non-zero result from `visit` also ends the walks further out.
VN_ExpNopNode *VN_exprTraverse(expr_node *root, VN_ExprVisitFunc visit, void *data)
{
    if (!root)
        return nullptr;

    VN_ExpNopNode *leaf = root->leaf;
    if (leaf && leaf->kind != VN_EXPNOP_CALL)
        return visit(root, leaf, data) ? leaf : nullptr;

    VN_ExpNopNode *node = nullptr;
    for (int i = 0; leaf && !node && i < leaf->data.call->nbArgs; ++i)
        node = VN_exprTraverse(leaf->data.call->args[i], visit, data);
    if (!node)
        node = VN_exprTraverse(root->left, visit, data);
    return node ? node : VN_exprTraverse(root->right, visit, data);
}

void VN_exprSearchNopNodes(VN_Expression *expression, int kind, int *count, VN_ExpNopNode ***leaves,
                           int sourceOnly)
{
    *count = 0;
    *leaves = nullptr;
    // The lambda copies the two pointers, not what they point to, so the count and array that grow
    // are the caller's.
    vn_expEachLeaf(sourceOnly ? vn_expSourceOf(expression) : expression->root, [=](VN_ExpNopNode *leaf) {
        if (leaf->kind == kind && growArray(*leaves, *count))
            (*leaves)[(*count)++] = leaf;
    });
}

// --- simple formulas

// Whether the node is a number, possibly with a sign or "!" before it
static bool isConstant(const expr_node *node, float *value)
{
    // For other kinds of leaves this reads unrelated bits of the union, so the value counts only
    // if the function returns true.
    if (const VN_ExpNopNode *leaf = node->leaf) {
        *value = leaf->kind == VN_EXPNOP_INT ? float(leaf->data.i) : leaf->data.f;
        return leaf->kind == VN_EXPNOP_INT || leaf->kind == VN_EXPNOP_FLOAT;
    }

    const int type = VN_expGetOper(node);
    // Signs may be nested: "-(-3)" gives 3, and "!5" gives 0.
    if ((type != VN_EXPNODE_NEG && type != VN_EXPNODE_NOT) || !isConstant(node->left, value))
        return false;
    *value = type == VN_EXPNODE_NEG ? -*value : float(*value == 0);
    return true;
}

// Splits a sum or product into a constant and the rest.
static bool splitConstant(expr_node **node, float *constant, bool *constantFirst)
{
    *constantFirst = !isConstant((*node)->right, constant);
    // The right side was tried first. If both sides are numbers, the right one becomes the
    // constant and the left one stays as the rest.
    if (*constantFirst && !isConstant((*node)->left, constant))
        return false;
    *node = *constantFirst ? (*node)->right : (*node)->left;
    return true;
}

// Peels off at most one sum and then one product. For "a = 3 - 2 * x" the offset is 3 and the rest
// 2 * x is subtracted, so the scale 2 becomes -2. For "a = x * 2 - 3" the constant comes second,
// which gives scale 2 and offset -3. "a = x + 1 + 2" is refused, because x + 1 is left after the
// offset 2. On 0, scale and offset may hold leftovers.
int VN_checkExprScalingOffsetOnly(VN_Expression *expression, float *scale, float *offset, expr_node **source)
{
    *scale = 1;
    *offset = 0;
    if (!expression->root || !vn_expIsAssignment(expression->root))
        return 0;

    expr_node *node = expression->root->right;
    bool constantFirst, isSubtracted = false;
    const int sum = VN_expGetOper(node);
    if (sum == VN_EXPNODE_ADD || sum == VN_EXPNODE_SUB) {
        if (!splitConstant(&node, offset, &constantFirst))
            return 0;
        isSubtracted = sum == VN_EXPNODE_SUB && constantFirst;
        if (sum == VN_EXPNODE_SUB && !constantFirst)
            *offset = -*offset;
    }
    if (VN_expGetOper(node) == VN_EXPNODE_MUL && !splitConstant(&node, scale, &constantFirst))
        return 0;
    if (isSubtracted)
        *scale = -*scale;

    *source = node;
    // A number or a call is a leaf too, so callers that need a parameter have to check the kind of
    // the source.
    return VN_expGetOper(node) == VN_EXPNODE_LEAF;
}
