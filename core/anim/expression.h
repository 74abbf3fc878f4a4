#pragma once

#include <stdint.h>
#include <stdio.h>
#include <string>
#include <vector>

#include "core/anim/access_info.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct expr_node;
struct VN_ARelation;
struct VN_ElemDict;
struct VN_ExpArgNode;
struct VN_ExpFctNode;
struct VN_ExpNopNode;
struct VN_ExpRandFctNode;
struct vn_ExprProgram;
struct VN_FcvAccessInfo;
struct VN_UpdList;
struct VN_UpdNode;

// Formulas that drive parameters of elements: "wheel.rotz = -2 * axle.rotz + A" sets the turn of one model from that of
// another whenever the scene is evaluated, after all that it reads. A is a variable, a formula with a name.
//
//     VN_ExpVarDef slip = {name, text};                                   // "A", "5 * Fc"
//     if (!VN_validCustomExpress(formula, &slip, 1, nullptr, 1)) {        // expression_parse.h
//         VN_Expression *expression;
//         VN_genCusExprParsingTree(formula, &slip, 1, &expression, 1, nullptr);
//         VN_edElementSetExpression(expression, &name, -1);
//     }
//
// An installed expression is an element of EXPRESSIONS. Relations of type VN_REL_EXPRESSION_LINK, all with one serial
// number, lead from the element that it drives, its target, first to it and then to each element that it reads.

// A parsed formula with its variables. VN_expressDataDispose frees what it holds, the holder (an element, a query, a
// channel item) the record
struct VN_Expression {
    expr_node *root; // an assignment, or the formula alone; null: did not parse
    int32_t nbVars;
    struct {
        char *name;
        expr_node *tree;
    } * vars; // in the order given, without the empty ones
};

// A variable as callers give it; the texts stay theirs
struct VN_ExpVarDef {
    char *name, *text; // the text without a leading "="
};

enum VN_ExpNodeTypes : int32_t {
    VN_EXPNODE_LEAF,
    VN_EXPNODE_ASSIGN, // = and the next four: the root alone
    VN_EXPNODE_ADD_ASSIGN,
    VN_EXPNODE_SUB_ASSIGN,
    VN_EXPNODE_MUL_ASSIGN,
    VN_EXPNODE_DIV_ASSIGN,
    VN_EXPNODE_ADD,
    VN_EXPNODE_SUB,
    VN_EXPNODE_MUL,
    VN_EXPNODE_DIV,
    VN_EXPNODE_MOD, // of whole numbers
    VN_EXPNODE_NEG,
    VN_EXPNODE_NOT,
    VN_EXPNODE_LIKE, // the right text occurs in the left one
    VN_EXPNODE_EQ,
    VN_EXPNODE_NE,
    VN_EXPNODE_LT,
    VN_EXPNODE_LE,
    VN_EXPNODE_GT,
    VN_EXPNODE_GE,
    VN_EXPNODE_AND,
    VN_EXPNODE_OR
};

constexpr int vn_expnodeParentheses = 0x80; // mark in expr_node::type

struct expr_node {
    int32_t type;        // VN_ExpNodeTypes and the mark: read it with VN_expGetOper
    expr_node *left;     // the operand of NEG and NOT; the target of an assignment, null for "= ..."
    VN_ExpNopNode *leaf; // of a LEAF only
    expr_node *right;
};

// The kinds of leaves, with the member of `data` that they use
enum VN_ExpNopTypes : int32_t {
    VN_EXPNOP_INT,           // i
    VN_EXPNOP_FLOAT,         // f
    VN_EXPNOP_TEXT,          // text
    VN_EXPNOP_ENUM,          // pair: type and value; -1, -1 is ALL
    VN_EXPNOP_FRAME_START,   // Fs
    VN_EXPNOP_FRAME_END,     // Fe
    VN_EXPNOP_FRAME_CURRENT, // Fc
    VN_EXPNOP_TIME,          // T
    VN_EXPNOP_RANDOM,        // random
    VN_EXPNOP_ARG,           // arg: a parameter of an element
    VN_EXPNOP_CALL,          // call
    VN_EXPNOP_VARIABLE,      // text: its name
    VN_EXPNOP_RESERVED,      // text; no formula gives it
    VN_EXPNOP_CHANNEL,       // pair: driver and degree of freedom of an input device
    VN_EXPNOP_PI,
    VN_EXPNOP_E,
    VN_EXPNOP_TRUE,
    VN_EXPNOP_FALSE,
    VN_EXPNOP_LINEAR_INTERP,
    VN_EXPNOP_SPLINE_INTERP,
    VN_EXPNOP_RELATION, // i: VN_RelationType
    VN_EXPNOP_FORWARD,
    VN_EXPNOP_BACKWARD,
    VN_EXPNOP_NAMED_ARG // arg: a value of a custom effect
};

struct VN_ExpNopNode {
    int32_t kind; // VN_ExpNopTypes
    // what it points to is the leaf's own
    union {
        int32_t i;
        float f;
        char *text;
        int32_t pair[2];
        VN_ExpRandFctNode *random;
        VN_ExpArgNode *arg;
        VN_ExpFctNode *call;
    } data;
};

struct VN_ExpArgNode {
    // In the order in which they are read. In an installed expression 0 is the target, the others number the relations
    // of the expression, and so they do in files: check it against what is there
    int32_t argNumber;
    int32_t isThis; // elemIndex is -1
    int32_t chapter;
    int32_t elemIndex; // -1 "this" of a query, -2 not looked up
    int32_t fcvType; // VN_FcurveType; 0 the element without a parameter, VN_FCV_CUSTOM_VALUE for a NAMED_ARG
    // first: 1 global scope (scaling, rotation, translation), number of the shape or key (weights), -1 (shape and
    // cluster interpolation); second: cluster element; third 0
    VN_FcvAccessInfo access;
    char *clusterName; // until the cluster is found
    char *name;        // of a NAMED_ARG
};

enum VN_ExpRandomKind : int32_t {
    VN_EXPRANDOM_RANGE,
    VN_EXPRANDOM_BOOL,
    VN_EXPRANDOM_UNIT
}; // RAND, randBool, rand_0_1

struct VN_ExpRandFctNode {
    int32_t kind;  // VN_ExpRandomKind
    int32_t index; // counted within its own text
    int32_t seed;  // -1 none: another value each time
    int32_t isReal;
    float min, range;
};

struct VN_ExpFctNode {
    int32_t function; // row of the function table
    int32_t nbArgs;
    expr_node **args;
};

// Data of a relation VN_REL_EXPRESSION_LINK, and of a query. On the relation to the expression it tells the driven
// parameter and holds what evaluation needs, on the others only the parameter that is read
struct VN_ExprRelData {
    int32_t fcvType;
    VN_FcvAccessInfo access;
    char *customName;        // of VN_FCV_CUSTOM_VALUE
    int32_t noTarget;        // 1 query or sampling: only the right side is evaluated
    vn_ExprProgram *program; // private: what runs, made when the update list is sorted
};

// "+=" and the like start from the value that the user gave, or else each evaluation would add once more. He has it back while
// this lives: so long commands, undo and saves see the scene as it is his.
class vn_UsersValues
{
  public:
    explicit vn_UsersValues(VN_ElemDict *dict);
    ~vn_UsersValues(); // what he hasn't changed meanwhile is as it was
    vn_UsersValues(const vn_UsersValues &) = delete;

  private:
    VN_ElemDict *dict;
    int32_t number; // it may lie within another
};
// A copy that gets the same formulas starts from there, too, whether the scene was evaluated or not
void vn_exprStartAlike(const __VN_Elem *source, __VN_Elem *copy);
// What they have added, in the last evaluation, to the parameter of the first type and the two behind it. Keys that are made of
// what is seen leave it out, as the formulas go on working on them
VN_Vector vn_exprAdded(const __VN_Elem *elem, int firstType, const VN_FcvAccessInfo &access = {},
                       const char *customName = nullptr);
void vn_exprTakeBack(VN_UpdList *list);  // before the list is evaluated
void vn_exprNoteShown(VN_UpdList *list); // and behind it
// Before these of its nodes, in their order, have their turn once more
void vn_exprTakeBack(VN_UpdList *list, const std::vector<int32_t> &nodes);

bool vn_exprReadsTime(const VN_ExprRelData *data); // of a node: it changes though all parameters may stay

enum VN_exprErrors : int32_t {
    VN_EXPRERR_NONE,
    VN_EXPRERR_CLUSTER_TYPE, // the cluster's animation isn't driven by such a curve
    VN_EXPRERR_FCURVE_ID,    // a number that the cluster has no key for
    VN_EXPRERR_CLUSTER_NAME,
    VN_EXPRERR_DIVISION,
    VN_EXPRERR_SQRT,
    VN_EXPRERR_POWER,
    VN_EXPRERR_LOGARITHM,
    VN_EXPRERR_INFINITE // or no number at all
};

// ---- Trees

VN_Expression *VN_expDataCopy(VN_Expression *expression);                           // new, deep
void VN_expressDataDispose(VN_Expression *expression);                              // null is fine
int VN_expGetOper(const expr_node *node);                                           // VN_ExpNodeTypes
using VN_ExprVisitFunc = int (*)(expr_node *node, VN_ExpNopNode *leaf, void *data); // not 0 ends the walk

// The leaf at which visit ended the walk, else null. Arguments of calls are leaves, the calls are not
VN_ExpNopNode *VN_exprTraverse(expr_node *root, VN_ExprVisitFunc visit, void *data);

// New array of borrowed leaves of a VN_ExpNopTypes, variables not searched; 0 and null when none
void VN_exprSearchNopNodes(VN_Expression *expression, int kind, int *count, VN_ExpNopNode ***leaves,
                           int sourceOnly);

// 1: target = scale x source + offset; source: the node, not its leaf record
int VN_checkExprScalingOffsetOnly(VN_Expression *expression, float *scale, float *offset, expr_node **source);

// ---- Back to text

// Elements by their names, or as "arg%d" by their numbers; a variable by its name, or with its formula for display
enum VN_ArgType : int32_t { VN_ARGTYPE_ELEMENT = 1, VN_ARGTYPE_NUMBER };
enum VN_ExprVarType : int32_t { VN_EXPRVAR_NAME, VN_EXPRVAR_EXPANDED };

// new text; null for a null node
char *VN_getExprNodeFormat(VN_Expression *expression, expr_node *node, VN_ArgType args, VN_ExprVarType vars);

// New text of the right side. Where target, or both nbVars and vars, aren't null they get new texts too
char *VN_getCompleteExprFormat(VN_Expression *expression, char **target, int *nbVars, VN_ExpVarDef **vars,
                               VN_ArgType args, VN_ExprVarType varForm);
char *VN_expGetFtypeName(VN_ExpArgNode *arg,
                         __VN_Elem *elem); // new text of the parameter; elem null: looked up

// at most 5 bytes; writes nothing for LEAF, NEG and NOT: clear the text first
void VN_getExprOperStr(int nodeType, char *text);
void VN_expPrint(VN_Expression *expression); // to standard error

// ---- Evaluation

VN_ExprRelData *vn_exprInitRelData(VN_Expression *expression, int noTarget); // new
void VN_exprRelDataDispose(VN_ExprRelData *data); // frees the record too; null is fine

// Sets the target unless data says noTarget; index: frame - VN_frameStart
void VN_expressionEvaluate(VN_Expression *expression, VN_ExprRelData *data, int index, int frame, float time,
                           float *value, VN_exprErrors *error);
void VN_animExpressionEvaluate(VN_UpdNode *node, float time); // of an update list
const char *VN_exprGetErrorMsg(VN_exprErrors error);          // "" for NONE, null for an unknown code

// ---- Expressions of the current scene

// The target's new relation; the element then owns the expression. Null: it has no live target, and nothing has changed.
// index -1: new; *name null: gets a new text. isBack: it drove the target before, and held chains stay where they are
VN_ARelation *VN_edElementSetExpression(VN_Expression *expression, char **name, int index,
                                        bool isBack = false);

int vn_exprRelationGroup(int fcvType); // of the relation to an element of which this parameter, or 0, is read

// 1 when the element existed. The chapter goes with its last expression: keep no pointer to its elements
int VN_edDisposeExpression(int index);
void VN_edRemoveElemExpressions(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index); // that drive it
void VN_edRemoveExpressionsFromArg(VN_ElemDict *dict, __VN_Elem *elem);                      // that read it

// Those that drive source, for the parameters of target that none drives. 1 when some would have closed a circle
int VN_copyElemExpression(__VN_Elem *source, __VN_Elem *target, int targetIndex, int targetChapter);

// Whether one drives a parameter of elem, from one VN_AttributeType to another
bool vn_isDrivenByFormula(const __VN_Elem *elem, int first, int last);

// The parameters of elem that expressions drive, of one type or, -1, of any: their types, and what access and names
// tell of them. The arrays are reused or new, *count entries: start with 0 and nulls, and free all three at the end;
// names may be null
int *VN_getExprFcurveUsed(__VN_Elem *elem, int *count, int *types, const char ***names,
                          VN_FcvAccessInfo **access, int fcvType);

// ---- Files

VN_Expression *VN_expressionRead(FILE *file);                  // new; null: does not parse
int VN_expressionWrite(FILE *file, VN_Expression *expression); // 1 written
void VN_expressionsRegenerate(VN_ElemDict *dict);   // ties the expressions of this load to their elements
VN_Expression *VN_expressionLoad(const char *path); // first one of the file, with suffix; null none
int VN_writeAnExpression(const char *path, const char *name, VN_Expression *expr);

// ---- Dialogs and queries

// expressions of the selected element, formula for sampling, channel connection, query
enum VN_ExprDialogMode : int32_t {
    VN_EXPRDIALOG_ELEMENT,
    VN_EXPRDIALOG_SAMPLING,
    VN_EXPRDIALOG_CHANNEL,
    VN_EXPRDIALOG_QUERY
};
extern int32_t VN_queryMode; // 1: "this" is an element, and parameters are read as attributes, texts too

// Turns that on as long as it lives
class vn_QueryMode
{
  public:
    explicit vn_QueryMode(bool on = true) : former(VN_queryMode) { VN_queryMode = on || former; }
    ~vn_QueryMode() { VN_queryMode = former; }
    vn_QueryMode(const vn_QueryMode &) = delete;

  private:
    const int32_t former;
};

std::string vn_expElementReference(int chapter, const __VN_Elem *elem); // "LIG lamp"
