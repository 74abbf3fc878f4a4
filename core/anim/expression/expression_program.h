#pragma once

#include <vector>

#include "core/anim/attribute_value.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_functions.h"
#include "core/channel/channel.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"

// A compiled formula: a list of steps that work on a stack of values, with references to all that it reads. It is valid
// until elements or relations change.

enum vn_ExprStep : uint8_t {
    VN_EXPRSTEP_CONSTANT,
    VN_EXPRSTEP_FRAME_START,
    VN_EXPRSTEP_FRAME_END,
    VN_EXPRSTEP_FRAME,
    VN_EXPRSTEP_TIME,
    VN_EXPRSTEP_RANDOM,
    VN_EXPRSTEP_SEEDED_RANDOM,
    VN_EXPRSTEP_PARAMETER,
    VN_EXPRSTEP_ATTRIBUTE, // in queries it also reads texts and enumerated values
    VN_EXPRSTEP_CHANNEL,
    VN_EXPRSTEP_CALL,
    VN_EXPRSTEP_NEGATE,
    VN_EXPRSTEP_NOT,
    VN_EXPRSTEP_OPERATOR,
    VN_EXPRSTEP_SKIP_IF_FALSE, // with the result 0
    VN_EXPRSTEP_SKIP_IF_TRUE,  // with the result 1
    VN_EXPRSTEP_VARIABLE,      // jumps to the steps of a variable, which come after those of the formula
    VN_EXPRSTEP_RETURN,
    VN_EXPRSTEP_SET_PARAMETER,
    VN_EXPRSTEP_SET_CHANNEL,
    VN_EXPRSTEP_END
};

struct vn_ExprInstruction {
    vn_ExprStep step;
    uint8_t type;     // VN_ExpNodeTypes of OPERATOR and SET_PARAMETER
    int32_t operand;  // index of what is read or set; a CALL's first element; the step to jump to
    int32_t nbValues; // of a CALL
    union {
        VN_AttributeValue constant;
        const VN_ExpRandFctNode *random;
        const vn_ExpFunction *function;
    };
};

struct vn_ExprAttribute {
    VN_ElemIdentity elem;
    VN_AttGrpIndex index;
};

struct vn_ExprChannel {
    _vn_ChnDrvRef *driver;
    int32_t dof;
};

struct vn_ExprProgram {
    std::vector<vn_ExprInstruction> steps;
    std::vector<vn_Parameter> parameters;
    std::vector<vn_ExprAttribute> attributes;
    std::vector<vn_ExprChannel> channels;
    std::vector<vn_ExpElement> elements;
    std::vector<VN_AttributeValue> stack;      // as large as the formula needs
    bool adds = false;                         // "+=" and the like
    struct vn_ChangedValue *changed = nullptr; // for formulas that start from the present value
};

// node: a node of the expression's tree, which must live longer than the program
vn_ExprProgram vn_exprCompile(const VN_Expression *expression, const expr_node *node);
void vn_exprProgramDispose(vn_ExprProgram *program);

struct vn_ExprAssignment;
struct vn_ExprMoment {
    int index; // of the frame, from the scene's first one; selects the random values that have a seed
    float frame, time;
};
// assignment: gets the program's assignment, if it has one
VN_AttributeValue vn_exprRun(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error,
                             vn_ExprAssignment *assignment = nullptr);

// The result of a step OPERATOR for two values
VN_AttributeValue vn_exprOperate(int type, const VN_AttributeValue &a, const VN_AttributeValue &b,
                                 VN_exprErrors *error);
// The result of an assignment, such as +=, for a parameter
float vn_exprAssigned(int type, float former, float value, VN_exprErrors *error);

inline VN_AttributeValue vn_exprFloat(float number)
{
    VN_AttributeValue value = {VN_TYP_FLOAT, {}};
    value.value.f = number;
    return value;
}

inline VN_AttributeValue vn_exprInteger(int number)
{
    VN_AttributeValue value = {VN_TYP_INTEGER, {}};
    value.value.i = number;
    return value;
}
