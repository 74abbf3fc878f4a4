#pragma once

#include <stdint.h>
#include <stdio.h>
#include <string>
#include <vector>

#include "core/anim/access_info.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Model;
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

// Expressions are formulas that drive parameters of elements: "wheel.rotz = -2 * axle.rotz + A" sets the rotation of
// one model from that of another whenever the scene is evaluated, after all that it reads. A is a variable, which is a
// formula with a name.
//
//     VN_ExpVarDef slip = {name, text};                                   // "A", "5 * Fc"
//     if (!VN_validCustomExpress(formula, &slip, /*nbVars=*/1, nullptr, /*elementsMustExist=*/1)) {
//         VN_Expression *expression;                                      // expression_parse.h
//         VN_genCusExprParsingTree(formula, &slip, /*nbVars=*/1, &expression, /*elementsMustExist=*/1, nullptr);
//         VN_edElementSetExpression(expression, &name, /*index=*/-1);
//     }
//
// An installed expression is an element of EXPRESSIONS. It has relations of type VN_REL_EXPRESSION_LINK, all with the
// same serial number. They lead from its target, the element that it drives, first to the expression and then to each
// element that it reads.

// A parsed formula with its variables. VN_expressDataDispose frees all that it owns. The record itself is freed by its
// owner, which is an element, a query or a channel item
struct VN_Expression {
    expr_node *root; // an assignment, or the formula alone; null: the text couldn't be parsed
    int32_t nbVars;
    struct {
        char *name;
        expr_node *tree;
    } * vars; // in the order in which they were given, without empty ones
};

// A variable as callers pass it; the caller owns the texts
struct VN_ExpVarDef {
    char *name, *text; // the text without a leading "="
};

enum VN_ExpNodeTypes : int32_t {
    VN_EXPNODE_LEAF,
    VN_EXPNODE_ASSIGN, // = and the next four occur only at the root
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
    int32_t type;        // VN_ExpNodeTypes and the mark; read it with VN_expGetOper
    expr_node *left;     // the operand of NEG and NOT; the target of an assignment, null for "= ..."
    VN_ExpNopNode *leaf; // of a LEAF only
    expr_node *right;
};

// Types of leaves. The comments name the member of `data` that they use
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
    VN_EXPNOP_RESERVED,      // text; no formula contains it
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
    // The leaf owns what these point to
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
    // Number in the order of reading. In an installed expression 0 is the target, and the others number the
    // expression's relations. Numbers from files may be wrong, so check them against the relations
    int32_t argNumber;
    int32_t isThis; // 1: "this" of a query
    int32_t chapter;
    int32_t elemIndex; // -1: isThis, -2: not looked up yet
    int32_t fcvType; // VN_FcurveType; 0: the element without a parameter; VN_FCV_CUSTOM_VALUE for a NAMED_ARG
    // first: 1 for global coordinates (scaling, rotation, translation), number of the shape or key (weights), -1 (shape
    // and cluster interpolation); second: element of the cluster; third: 0
    VN_FcvAccessInfo access;
    char *clusterName; // only until the cluster is found
    char *name;        // of a NAMED_ARG
};

enum VN_ExpRandomKind : int32_t {
    VN_EXPRANDOM_RANGE, // RAND
    VN_EXPRANDOM_BOOL,  // randBool
    VN_EXPRANDOM_UNIT   // rand_0_1
};

struct VN_ExpRandFctNode {
    int32_t kind;  // VN_ExpRandomKind
    int32_t index; // counted separately in each text
    int32_t seed;  // -1: no seed, another value each time
    int32_t isReal;
    float min, range;
};

struct VN_ExpFctNode {
    int32_t function; // row in the table of functions
    int32_t nbArgs;
    expr_node **args;
};

// Data of a VN_REL_EXPRESSION_LINK relation, and of a query. On the relation to the expression it describes the driven
// parameter and holds what the evaluation needs; on the others it only describes the parameter that is read
struct VN_ExprRelData {
    int32_t fcvType;
    VN_FcvAccessInfo access;
    char *customName;        // for VN_FCV_CUSTOM_VALUE
    int32_t noTarget;        // 1: query or sampling, which only evaluate the right side
    vn_ExprProgram *program; // private: the compiled formula, made when the update list is sorted
};

// "+=" and similar assignments start from the value that the user has set, since otherwise each evaluation would add
// once more. While an object of this class lives, the parameters have the user's values, which undo, keys and files
// store. All other code works with the shown values. If a command changes a shown value, the user's value changes,
// too, so that the expressions lead to the new shown value. A value that a program with the scene API sets without a
// command becomes the user's value.
class vn_WithUsersValues
{
  public:
    explicit vn_WithUsersValues(VN_ElemDict *dict, const void *record = nullptr); // null: for all objects
    ~vn_WithUsersValues(); // values that weren't changed meanwhile get their former state
    vn_WithUsersValues(const vn_WithUsersValues &) = delete;

  private:
    VN_ElemDict *dict;
    const void *record;
    int32_t number; // tells nested objects apart
};
// Whether the parameters have the user's values now. Functions that store values check this
bool vn_hasUsersValues(const VN_ElemDict *dict, const void *record = nullptr);
// For functions that compute a new placement from the present one: while an object of this class lives, programs change
// what is seen of the model, too.
class vn_ShownPlacement
{
  public:
    explicit vn_ShownPlacement(__VN_Model *model);
    vn_ShownPlacement(__VN_Model *model, __VN_Model *newFather); // null: the model becomes a root
    ~vn_ShownPlacement();
    vn_ShownPlacement(const vn_ShownPlacement &) = delete;

  private:
    __VN_Model *const model, *const father;
    // False in commands, within another object for the same model, and without expressions
    bool hasBegun = false;
};
// To be called after an edit, and before matrices are updated: the model's scaling, rotation and translation get what
// the next evaluation will show, so that the edit can keep points or sons in place. Returns whether the model was
// edited
bool vn_exprShowEdited(__VN_Model *model);
// To be called before an element gets the expressions of another, as copies do: where both show the same value,
// `copy` also gets the user's value of `source`, from which the expressions start
void vn_exprCopyUsersValues(const __VN_Elem *source, __VN_Elem *copy);
// To be called before an expression is removed. Unless a command is open, its target goes back to the user's value at
// once, for programs that don't evaluate the scene before they read it. `driven` describes the parameter
void vn_exprRestoreUsersValue(const __VN_Elem *target, const VN_ExprRelData &driven);
// To be called before expressions are removed for good: what they have set stays
void vn_exprKeepShown();
// What "+=" and similar assignments added in the last evaluation to the parameter `firstType` and the two after it.
// Keys that are made from the evaluated values subtract this, since the expressions go on adding it
VN_Vector vn_exprAdded(const __VN_Elem *elem, int firstType, const VN_FcvAccessInfo &access = {},
                       const char *customName = nullptr);
void vn_exprSetUsersValues(VN_UpdList *list); // before the list is evaluated
void vn_exprNoteShown(VN_UpdList *list);      // after the list was evaluated
// Before these nodes of the list, in their order, are evaluated once more
void vn_exprSetUsersValues(VN_UpdList *list, const std::vector<int32_t> &nodes);

bool vn_exprReadsTime(const VN_ExprRelData *data); // of a node: its result may change with the time alone

enum VN_exprErrors : int32_t {
    VN_EXPRERR_NONE,
    VN_EXPRERR_CLUSTER_TYPE, // the cluster's animation has no curve of this type
    VN_EXPRERR_FCURVE_ID,    // the cluster has no key with this number
    VN_EXPRERR_CLUSTER_NAME,
    VN_EXPRERR_DIVISION,
    VN_EXPRERR_SQRT,
    VN_EXPRERR_POWER,
    VN_EXPRERR_LOGARITHM,
    VN_EXPRERR_INFINITE // or NaN
};

// ---- Trees

VN_Expression *VN_expDataCopy(VN_Expression *expression);                           // deep copy
void VN_expressDataDispose(VN_Expression *expression);                              // null is fine
int VN_expGetOper(const expr_node *node);                                           // VN_ExpNodeTypes
using VN_ExprVisitFunc = int (*)(expr_node *node, VN_ExpNopNode *leaf, void *data); // non-zero ends the walk

// Returns the leaf at which `visit` ended the walk, else null. Arguments of calls count as leaves, the calls don't
VN_ExpNopNode *VN_exprTraverse(expr_node *root, VN_ExprVisitFunc visit, void *data);

// Returns a new array of borrowed leaves of one type (VN_ExpNopTypes), without those in variables. 0 and null if there
// are none. sourceOnly 1: without the target
void VN_exprSearchNopNodes(VN_Expression *expression, int kind, int *count, VN_ExpNopNode ***leaves,
                           int sourceOnly);

// Returns 1 if the expression is target = scale * source + offset. `source` is the node, not its leaf record
int VN_checkExprScalingOffsetOnly(VN_Expression *expression, float *scale, float *offset, expr_node **source);

// ---- Converting to text

// Elements are written by their names or as "arg%d" by their numbers; variables by their names or, for display, with
// their formulas
enum VN_ArgType : int32_t { VN_ARGTYPE_ELEMENT = 1, VN_ARGTYPE_NUMBER };
enum VN_ExprVarType : int32_t { VN_EXPRVAR_NAME, VN_EXPRVAR_EXPANDED };

// Returns a new text; null for a null node
char *VN_getExprNodeFormat(VN_Expression *expression, expr_node *node, VN_ArgType args, VN_ExprVarType vars);

// Returns a new text of the right side. If `target` isn't null, or `nbVars` and `vars` aren't, they get new texts too
char *VN_getCompleteExprFormat(VN_Expression *expression, char **target, int *nbVars, VN_ExpVarDef **vars,
                               VN_ArgType args, VN_ExprVarType varForm);
// New text of a parameter; elem null: looks the element up
char *VN_expGetFtypeName(VN_ExpArgNode *arg, __VN_Elem *elem);

// Writes at most 5 bytes. Writes nothing for LEAF, NEG and NOT, so clear the text first
void VN_getExprOperStr(int nodeType, char *text);
void VN_expPrint(VN_Expression *expression); // to standard error

// ---- Evaluation

VN_ExprRelData *vn_exprInitRelData(VN_Expression *expression, int noTarget); // new
void VN_exprRelDataDispose(VN_ExprRelData *data); // frees the record too; null is fine

// Sets the target, unless `data` says noTarget. index: frame - VN_frameStart
void VN_expressionEvaluate(VN_Expression *expression, VN_ExprRelData *data, int index, int frame, float time,
                           float *value, VN_exprErrors *error);
void VN_animExpressionEvaluate(VN_UpdNode *node, float time); // for a node of an update list
const char *VN_exprGetErrorMsg(VN_exprErrors error);          // "" for NONE, null for an unknown code

// ---- Expressions of the current scene

// Installs an expression or replaces one, and returns the target's new relation. The element then owns the expression.
// Null: there is no live target, and nothing has changed. index -1: a new element; if *name is null, it gets a new
// text. isRestored: undo brings the expression back, so held chains stay where they are
VN_ARelation *VN_edElementSetExpression(VN_Expression *expression, char **name, int index,
                                        bool isRestored = false);

int vn_exprRelationGroup(int fcvType); // of the relation to an element that is read by this parameter, or 0

// Returns 1 if the element existed. The whole chapter is emptied with its last expression, so don't keep pointers to
// its elements
int VN_edDisposeExpression(int index);
void VN_edRemoveElemExpressions(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index); // that drive it
void VN_edRemoveExpressionsFromArg(VN_ElemDict *dict, __VN_Elem *elem);                      // that read it

// Copies the expressions that drive `source` to parameters of `target` that no expression drives. Returns 1 if some
// were left out because they would have closed a cycle
int VN_copyElemExpression(__VN_Elem *source, __VN_Elem *target, int targetIndex, int targetChapter);

// Whether an expression drives a parameter of `elem` in this range of VN_AttributeType
bool vn_isDrivenByFormula(const __VN_Elem *elem, int first, int last);

// Whether an expression replaces this parameter of `elem`, rather than adding to it
bool vn_exprReplaces(const __VN_Elem *elem, int fcvType);

// The parameters of `elem` that expressions drive, of one type or, for -1, of any. Returns their types, and the access
// info and names of their values. The arrays have *count entries and are reused or allocated: start with 0 and nulls,
// and free all three at the end. `names` may be null
int *VN_getExprFcurveUsed(__VN_Elem *elem, int *count, int *types, const char ***names,
                          VN_FcvAccessInfo **access, int fcvType);

// ---- Files

VN_Expression *VN_expressionRead(FILE *file);                  // new; null: the text couldn't be parsed
int VN_expressionWrite(FILE *file, VN_Expression *expression); // 1 written
void VN_expressionsRegenerate(VN_ElemDict *dict);   // connects the expressions of this load with elements
VN_Expression *VN_expressionLoad(const char *path); // the file's first; `path` includes the suffix
int VN_writeAnExpression(const char *path, const char *name, VN_Expression *expr);

// ---- Dialogs and queries

// For the expressions of the selected element, a formula for sampling, a channel connection, or a query
enum VN_ExprDialogMode : int32_t {
    VN_EXPRDIALOG_ELEMENT,
    VN_EXPRDIALOG_SAMPLING,
    VN_EXPRDIALOG_CHANNEL,
    VN_EXPRDIALOG_QUERY
};
extern int32_t VN_queryMode; // 1: "this" is an element, and parameters are read as attributes

// Sets VN_queryMode to 1 while an object of this class lives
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
