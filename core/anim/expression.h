#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/anim/access_info.h"

enum VN_ArgType : int32_t;
enum VN_ExpNodeTypes : int32_t;
enum VN_ExpNopTypes : int32_t;
enum VN_ExprDialogMode : int32_t;
enum VN_ExprVarType : int32_t;
enum VN_exprErrors : int32_t;
struct VN_ARelation;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_ElemIdentity;
struct VN_ExpArgNode;
struct VN_ExpFctNode;
struct VN_ExpNopNode;
struct VN_ExpRandFctNode;
struct VN_ExpVarDef;
struct VN_ExprRelData;
struct VN_Expression;
struct VN_FcvAccessInfo;
struct VN_SprdQuery;
struct VN_UpdNode;
struct __VN_Elem;
struct __VN_SprdSetupGroup;
struct expr_node;
struct tree;

// a parsed text with its variables. Made by VN_genCusExprParsingTree, VN_expDataCopy,
// VN_expressionRead; VN_expressDataDispose frees the contents, the holder (expression element,
// query, channel item) the record
struct VN_Expression {
    expr_node *root; // null: did not parse
    int32_t nbVars;
    struct {
        char *name;
        expr_node *tree;
    } * vars; // in the order given, without the empty ones
};

// what callers pass in; theirs
struct VN_ExpVarDef {
    char *name, *text; // right side without a leading "="
};

struct expr_node {
    int32_t type;        // VN_ExpNodeTypes; bit 0x80 = in parentheses: read it with VN_expGetOper
    expr_node *left;     // null target for "= ..."
    VN_ExpNopNode *leaf; // type 0 only
    expr_node *right;
};

// a leaf
struct VN_ExpNopNode {
    int32_t kind; // VN_ExpNopTypes
    // by kind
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

// a parameter of an element
struct VN_ExpArgNode {
    // in reading order, or the place in the argument-name list: check it against the table
    int32_t argNumber;
    int32_t isThis; // elemIndex is -1
    int32_t chapter;
    int32_t elemIndex; // -1 "this" of a query, -2 not looked up
    int32_t fcvType;   // VN_FcurveType; 0 no parameter, 566 custom value
    // first: 1 global scope (types 1 to 6, 139 to 141), shape or key number (154, 184), -1 (8, 183);
    // second: cluster element (183, 184); third 0
    VN_FcvAccessInfo access;
    char *clusterName; // until the cluster is found
    char *name;        // kind 23 only
};

struct VN_ExpRandFctNode {
    int32_t kind;  // 0 RAND, 1 randBool, 2 rand_0_1
    int32_t index; // counted within its own text
    int32_t seed;  // -1 none
    int32_t isReal;
    float min, range;
};

struct VN_ExpFctNode {
    int32_t function; // row of the function table
    int32_t nbArgs;
    expr_node **args;
};

// data of each relation 20010 and of a query; freed by VN_exprRelDataDispose
struct VN_ExprRelData {
    int32_t fcvType; // the driven parameter; on argument relations the read one
    VN_FcvAccessInfo access;
    char *customName; // type 566 only; a copy on argument relations too
    int32_t noTarget; // 1 query or sampling: only the right side is evaluated
    int32_t nbRandom; // random leaves
    int32_t nbValues; // for each leaf: frames of the scene's range
    float **random;   // [leaf][frame - first frame]; null for a leaf without a seed
};

// also in VN_SprdClause
enum VN_ExpNodeTypes : int32_t {
    // = += -= *= /=
    VN_EXPNODE_LEAF,
    VN_EXPNODE_ASSIGN,
    VN_EXPNODE_ADD_ASSIGN,
    VN_EXPNODE_SUB_ASSIGN,
    VN_EXPNODE_MUL_ASSIGN,
    VN_EXPNODE_DIV_ASSIGN,
    VN_EXPNODE_ADD,
    VN_EXPNODE_SUB,
    VN_EXPNODE_MUL,
    VN_EXPNODE_DIV,
    VN_EXPNODE_MOD,
    VN_EXPNODE_NEG,
    VN_EXPNODE_NOT,
    VN_EXPNODE_LIKE,
    VN_EXPNODE_EQ,
    VN_EXPNODE_NE,
    VN_EXPNODE_LT,
    VN_EXPNODE_LE,
    VN_EXPNODE_GT,
    VN_EXPNODE_GE,
    VN_EXPNODE_AND,
    VN_EXPNODE_OR
};

// leaf kinds with their data; a leaf owns the data of 8 to 13 and 23
enum VN_ExpNopTypes : int32_t {
    // i, f, text, pair  (text and pair shared by copies; -1, -1 = ALL)
    VN_EXPNOP_INT,
    VN_EXPNOP_FLOAT,
    VN_EXPNOP_TEXT,
    VN_EXPNOP_ENUM,
    VN_EXPNOP_FRAME_START,
    VN_EXPNOP_FRAME_END,
    VN_EXPNOP_FRAME_CURRENT,
    VN_EXPNOP_TIME, // Fs, Fe, Fc, T
    VN_EXPNOP_RANDOM,
    VN_EXPNOP_ARG,
    VN_EXPNOP_CALL, // random, arg, call
    VN_EXPNOP_VARIABLE,
    VN_EXPNOP_RESERVED, // text: variable name, reserved name
    VN_EXPNOP_CHANNEL,  // pair
    VN_EXPNOP_PI,
    VN_EXPNOP_E,
    VN_EXPNOP_TRUE,
    VN_EXPNOP_FALSE,
    VN_EXPNOP_LINEAR_INTERP,
    VN_EXPNOP_SPLINE_INTERP,
    VN_EXPNOP_RELATION,
    VN_EXPNOP_FORWARD,
    VN_EXPNOP_BACKWARD, // 20: i, a relation id
    VN_EXPNOP_NAMED_ARG // arg with name
};

// 1 cluster does not match the type, 2 sub f-curve id
enum VN_exprErrors : int32_t {
    VN_EXPRERR_NONE,
    VN_EXPRERR_CLUSTER_TYPE,
    VN_EXPRERR_FCURVE_ID,
    VN_EXPRERR_CLUSTER_NAME,
    VN_EXPRERR_DIVISION,
    VN_EXPRERR_SQRT,
    VN_EXPRERR_POWER,
    VN_EXPRERR_LOGARITHM
};
enum VN_ArgType : int32_t { VN_ARGTYPE_ELEMENT = 1, VN_ARGTYPE_NUMBER }; // element names, "arg%d"
enum VN_ExprVarType : int32_t { VN_EXPRVAR_NAME, VN_EXPRVAR_EXPANDED };

// expressions of the selected element, formula for sampling, channel connection, query
enum VN_ExprDialogMode : int32_t {
    VN_EXPRDIALOG_ELEMENT,
    VN_EXPRDIALOG_SAMPLING,
    VN_EXPRDIALOG_CHANNEL,
    VN_EXPRDIALOG_QUERY
};
extern int32_t VN_queryMode; // "this" is allowed

VN_Expression *VN_expDataCopy(VN_Expression *expression); // new, deep
void VN_expressDataDispose(VN_Expression *expression);    // frees the contents, not the record; null ignored
int VN_expGetOper(const expr_node *node);                 // VN_ExpNodeTypes, without the mark for parentheses
using VN_ExprVisitFunc = int (*)(expr_node *node, VN_ExpNopNode *leaf, void *data); // not 0 ends the walk

// the leaf at which visit ended the walk, else null; visits leaves only, not calls
VN_ExpNopNode *VN_exprTraverse(expr_node *root, VN_ExprVisitFunc visit, void *data);

// new array of borrowed leaves; 0 and null when none
void VN_exprSearchNopNodes(VN_Expression *expression, int kind, int *count, VN_ExpNopNode ***leaves,
                           int sourceOnly);

// 1: target = scale x source + offset; source: the node, not its leaf record
int VN_checkExprScalingOffsetOnly(VN_Expression *expression, float *scale, float *offset, expr_node **source);

// new text; null for a null node
char *VN_getExprNodeFormat(VN_Expression *expression, expr_node *node, VN_ArgType args, VN_ExprVarType vars);

// new text of the right side; the rest new too, or null: not wanted
char *VN_getCompleteExprFormat(VN_Expression *expression, char **target, int *nbVars, VN_ExpVarDef **vars,
                               VN_ArgType args, VN_ExprVarType varForm);

// new text of the parameter; elem null: looked up
char *VN_expGetFtypeName(VN_ExpArgNode *arg, __VN_Elem *elem);

// at most 5 bytes; writes nothing for 0, 11, 12: clear text first
void VN_getExprOperStr(int nodeType, char *text);
void VN_expPrint(VN_Expression *expression); // to standard error

// new; noTarget 1 for a query or sampling; nbValues: frames of the scene's range
VN_ExprRelData *vn_exprInitRelData(VN_Expression *expression, int noTarget, int nbValues);
void VN_exprRelDataDispose(VN_ExprRelData *data); // frees the record too; null ignored

// index: frame - VN_frameStart
void VN_expressionEvaluate(VN_Expression *expression, VN_ExprRelData *data, int index, int frame, float time,
                           float *value, VN_exprErrors *error);

// one node, recursive
void vn_evalExprExec(VN_Expression *expression, expr_node *node, VN_AttributeValue *result, float **random,
                     int index, int frame, float time, VN_exprErrors *error);
void VN_animExpressionEvaluate(VN_UpdNode *node, float time); // relation 20010, in every update group
const char *VN_exprGetErrorMsg(VN_exprErrors error);          // "" for 0, null for an unknown code

// target's new relation, the element then owns expression; null: refused, nothing changed. index
// -1: new; *name null: gets a new text
VN_ARelation *VN_edElementSetExpression(VN_Expression *expression, char **name, int index);

// 1 when the element existed; may empty the chapter: keep no element pointer
int VN_edDisposeExpression(int index);

// those that drive elem
void VN_edRemoveElemExpressions(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index);
void VN_edRemoveExpressionsFromArg(VN_ElemDict *dict, __VN_Elem *elem); // those that read elem

// 1 when a copy was taken back because of a cycle
int VN_copyElemExpression(__VN_Elem *source, __VN_Elem *target, int targetIndex, int targetChapter);

// types, reused or new; start with 0 and nulls; free both and *names (may be null); -1 any type
int *VN_getExprFcurveUsed(__VN_Elem *elem, int *count, int *types, const char ***names,
                          VN_FcvAccessInfo **access, int fcvType);
VN_Expression *VN_expressionRead(FILE *file);                  // new; null: does not parse
int VN_expressionWrite(FILE *file, VN_Expression *expression); // 1 written
void VN_expressionsRegenerate(VN_ElemDict *dict); // ties the expressions of this load to their elements

// 1 closed with OK, *expression then new; mode 0 passes null
int VN_expressDialogBox(VN_ExprDialogMode mode, VN_Expression **expression);
void VN_expressOnFcurves(); // command: samples a formula into the selected f-curves
void VN_generateQueryFromClause(VN_SprdQuery *query);
void VN_getClauseFromQuery(VN_SprdQuery *query);
int VN_queryOnAnElement(VN_ElemIdentity *id, VN_SprdQuery *query); // 1 selected
int VN_queryWithExpressionDial(__VN_SprdSetupGroup *group);        // 1 when the query was replaced
VN_Expression *VN_expressionLoad(const char *path); // first one of the file, with suffix; null none
int VN_writeAnExpression(const char *path, const char *name, VN_Expression *expr);
