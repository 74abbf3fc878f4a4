#pragma once

#include <stdint.h>

enum VN_ExpTokenCode : int32_t;
struct VN_AttributeValue;
struct VN_ExpVarDef;
struct VN_Expression;
struct expr_node;
struct vn_ExpFunction;
struct vn_ExpParser;
struct vn_ExpToken;

// one parser in the process, written by the entry points
struct vn_ExpParser {
    int32_t vn_checkExprSyntaxOnly, vn_validateArgs, vn_loadingMode;           // modes
    int32_t vn_parserGenAssNode, vn_parseVariableAccepted, vn_checkNewObjOnly; // modes
    expr_node *result;       // vn_setReturnedExpression; cleared before a parse, read after it
    char *message;           // VN_expGetParsingErrorMsg
    int32_t argCounter;      // next argNumber; reset by each entry point, not by each text
    const char **argNames;   // loading mode; "ret_el" first
    VN_ExpVarDef *variables; // against which bare names are checked
    int32_t leftSide;        // the target is being read
};

extern vn_ExpParser vn_expParser;

// value of a token
struct vn_ExpToken {
    int32_t i; // T_INT, T_RELID, token code of 259 to 273
    float f;
    char *text;             // T_STRING, T_IDENT
    int32_t enumeration[2]; // T_ENUM
    struct {
        char *element, *name;
        char scope;
    } param; // T_IDENT_AND_OBJECT_PARAM; scope D none, G, L
};

extern vn_ExpToken EXP_yylval;

// row of the function table; trees store its number
struct vn_ExpFunction {
    const char *description, *name, *help;
    float (*function)(unsigned long, VN_AttributeValue *);
    int32_t nbArgs;    // -1 any
    int32_t *argTypes; // 1 number, 4 integer, 10 the tree, unevaluated
};

// Rows: 0 sin, cos, log, exp, abs, 5 sqrt, pow, MIN, MAX, av, 10 cond, at_time, at_frame, ctr_dist,
// ctr_dist_cam, 15 ctr_dist_cam_int, sinus, oscil, ease_in, ease_out, 20 noise, fmod, has_relation.
enum VN_ExpTokenCode : int32_t {
    T_INT = 257,
    T_RELID,
    T_FRAME_START,
    T_FRAME_END,
    T_FRAME_CURRENT,
    T_TIME,
    T_RANDOM,
    T_RANDOM_BOOL,
    T_RANDOM_0_1,
    T_PI,
    T_E,
    T_TRUE,
    T_FALSE,
    T_LINEAR_INTERP,
    T_SPLINE_INTERP,
    T_FORWARD,
    T_BACKWARD,
    T_MOD,
    T_MAT,
    T_T2D,
    T_T3D,
    T_CAM,
    T_LIG,
    T_WAV,
    T_CHN,
    T_EQUAL_COND_OP,
    T_LIKE_OP,
    T_NOT_OP,
    T_NOT_EQUAL_COND_OP,
    T_ASS_ADD_OP,
    T_ASS_SUB_OP,
    T_ASS_MUL_OP,
    T_ASS_DIV_OP,
    T_LESS_COND_OP,
    T_LESS_EQUAL_COND_OP,
    T_GREATER_COND_OP,
    T_GREATER_EQUAL_COND_OP,
    T_AND_COND_OP,
    T_OR_COND_OP,
    T_REAL,
    T_IDENT,
    T_STRING,
    T_TYPE,
    T_IDENT_AND_OBJECT_PARAM,
    T_ENUM
};

// null: valid; else where in text, or in vars[*failed]; failed may be null
const char *VN_validCustomExpress(const char *text, VN_ExpVarDef *vars, int nbVars, int *failed,
                                  int validate);

// always new; root null: did not parse; argNames: for loading, no error text
void VN_genCusExprParsingTree(const char *text, VN_ExpVarDef *vars, int nbVars, VN_Expression **expression,
                              int validate, const char **argNames);
int VN_expValidString(const char *text);               // 1: scans as one string literal
const char *VN_expGetParsingErrorMsg();                // of the last parse, or ""
void VN_expCheckNewObjOnly(int on);                    // 1: names mean elements of this load only; put 0 back
void VN_getObjTypeFromChapid(int chapter, char *text); // "CAM ", "MOD " ...: 5 bytes
