// Runs programs, for a single value or in each frame of a scene.

#include <limits.h>
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>

#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression/expression_update.h"
#include "core/anim/expression/users_values.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"

int32_t VN_queryMode = 0;

// The texts are literals, so callers must not free them. An error outside the enumeration gives
// null, while VN_EXPRERR_NONE gives an empty text.
const char *VN_exprGetErrorMsg(VN_exprErrors error)
{
    switch (error) {
    case VN_EXPRERR_NONE:
        return "";
    case VN_EXPRERR_CLUSTER_TYPE:
        return "The given cluster doesn't match the fcurve interpolation type.";
    case VN_EXPRERR_FCURVE_ID:
        return "Invalid sub fcurve id.";
    case VN_EXPRERR_CLUSTER_NAME:
        return "Invalid cluster name.";
    case VN_EXPRERR_DIVISION:
        return "Expression divided by 0";
    case VN_EXPRERR_SQRT:
        return "Square root: Argument Invalid ";
    case VN_EXPRERR_POWER:
        return "Power : Domain error ";
    case VN_EXPRERR_LOGARITHM:
        return "Logarithm : Argument Invalid";
    case VN_EXPRERR_INFINITE:
        return "The value of an expression is infinite";
    }
    return nullptr;
}

// --- random values

// The same on every machine, so that a seed always gives a scene the same values.
static constexpr uint32_t factor = 1103515245, increment = 12345;

// Uses bits 16 to 30 of the state, a number from 0 to 32767, so both ends of the range can occur.
// With min 5 and range 10, 0 gives 5 and 32767 gives 15. Leaves that aren't real round the result
// to a whole number.
static float randomValue(const VN_ExpRandFctNode &leaf, uint32_t state)
{
    const float value = float(state >> 16 & 0x7fff) * leaf.range / 32767.0f + leaf.min;
    return leaf.isReal ? value : rintf(value);
}

// All leaves without a seed share this one state, so a value depends on how many were drawn before
// it, not on the frame.
static float nextRandom(const VN_ExpRandFctNode &leaf)
{
    static uint32_t state = 1;
    state = state * factor + increment;
    return randomValue(leaf, state);
}

// Computes the value that is `steps` after the seed, from the steps for each power of two, since frames are evaluated
// in any order.
static float seededRandom(const VN_ExpRandFctNode &leaf, uint32_t steps)
{
    // The pair a, b stands for a jump of 1, 2, 4, ... steps, as state * a + b. Overflow is
    // intended: the sequence is defined modulo 2^32, and unsigned arithmetic wraps that way.
    uint32_t state = uint32_t(leaf.seed), a = factor, b = increment;
    // One pass for each binary digit of the count, so at most 32. For 5 steps, binary 101, the
    // jumps of 1 and of 4 are applied. Zero steps leave the seed itself.
    for (; steps > 0; steps >>= 1) {
        if (steps & 1)
            state = state * a + b;
        // Doing a jump twice gives a * (a * s + b) + b, which is a * a * s + b * (a + 1). So b
        // must be updated while a still has its former value.
        b *= a + 1;
        a *= a;
    }
    return randomValue(leaf, state);
}

// --- operators

static float number(const VN_AttributeValue &value)
{
    return value.type == VN_TYP_FLOAT ? value.value.f : VN_getAttrValInFloat(&value);
}

// Words are only compared with words of the same type. As operands of a sign, a NOT or an
// assignment they count as 0 or are refused.
static bool isWord(const VN_AttributeValue &value)
{
    return value.type == VN_TYP_STRING || value.type == VN_TYP_ENUMERATED;
}

// Operators that aren't comparisons give false. calculate sends its remaining types here, so an
// unknown operator between numbers results in 0.
template <class Item>
static bool compare(int type, Item a, Item b)
{
    switch (type) {
    case VN_EXPNODE_EQ:
        return a == b;
    case VN_EXPNODE_NE:
        return a != b;
    case VN_EXPNODE_LT:
        return a < b;
    case VN_EXPNODE_LE:
        return a <= b;
    case VN_EXPNODE_GT:
        return a > b;
    case VN_EXPNODE_GE:
        return a >= b;
    default:
        return false;
    }
}

// A missing text comes before all others.
static bool compareTexts(int type, const char *a, const char *b)
{
    // True if b occurs anywhere in a, with case respected. An empty b is found in any text, a
    // missing one in none.
    if (type == VN_EXPNODE_LIKE)
        return a && b && strstr(a, b);
    // The order of the texts is turned into a number that is compared with 0. If only a is missing
    // this is -1, so a is less; if both are missing it is 0, so they are equal.
    return compare(type, a && b ? strcmp(a, b) : int(!b) - int(!a), 0);
}

// ALL equals every other value.
static bool compareEnumerated(int type, const int32_t a[2], const int32_t b[2])
{
    const auto isAll = [](const int32_t pair[2]) { return pair[0] == -1 && pair[1] == -1; };
    const bool alike = isAll(a) || isAll(b) || (a[0] == b[0] && a[1] == b[1]);
    // Only VN_EXPNODE_NE is told apart; every other operator gives the result of an equality. {2,
    // 5} against {-1, -1} gives 1 for EQ and 0 for NE.
    return alike == (type != VN_EXPNODE_NE);
}

static float divide(int type, float a, float b, VN_exprErrors *error)
{
    const VN_AttributeValue dividend = vn_exprFloat(a), divisor = vn_exprFloat(b);
    const int intDivisor = VN_getAttrValInInt(&divisor);
    // A remainder is taken of integers, so a divisor that isn't 0 itself may become 0 by the
    // conversion and has to be caught too.
    if (b == 0 || (type == VN_EXPNODE_MOD && intDivisor == 0)) {
        *error = VN_EXPRERR_DIVISION;
        // The program goes on with the dividend: 7 / 0 gives 7, and the caller learns of the fault
        // only through the error.
        return a;
    }
    if (type == VN_EXPNODE_DIV)
        return a / b;
    // INT_MIN % -1 overflows, so it is 0
    return intDivisor == -1 ? 0.0f : float(VN_getAttrValInInt(&dividend) % intDivisor);
}

// Logical operators and comparisons give 1 or 0 as a float, so their results can be used in
// further arithmetic. Both operands have been computed by now.
static float calculate(int type, float a, float b, VN_exprErrors *error)
{
    switch (type) {
    case VN_EXPNODE_ADD:
        return a + b;
    case VN_EXPNODE_SUB:
        return a - b;
    case VN_EXPNODE_MUL:
        return a * b;
    case VN_EXPNODE_DIV:
    case VN_EXPNODE_MOD:
        return divide(type, a, b, error);
    case VN_EXPNODE_AND:
        return a != 0 && b != 0;
    case VN_EXPNODE_OR:
        return a != 0 || b != 0;
    case VN_EXPNODE_LIKE: // only for texts
        return a;
    default:
        return compare(type, a, b);
    }
}

VN_AttributeValue vn_exprOperate(int type, const VN_AttributeValue &a, const VN_AttributeValue &b,
                                 VN_exprErrors *error)
{
    if (!isWord(a) && !isWord(b))
        return vn_exprFloat(calculate(type, number(a), number(b), error));
    // A word and a number, or a text and an enumerated value, can't be compared. The result is 0
    // for every operator, even for VN_EXPNODE_NE.
    if (a.type != b.type)
        return vn_exprFloat(0);
    return vn_exprFloat(a.type == VN_TYP_STRING ? compareTexts(type, a.value.s, b.value.s)
                                                : compareEnumerated(type, a.value.pair, b.value.pair));
}

// --- steps

static float assigned(int type, float former, float value, VN_exprErrors *error)
{
    switch (type) {
    case VN_EXPNODE_ADD_ASSIGN:
        return former + value;
    case VN_EXPNODE_SUB_ASSIGN:
        return former - value;
    case VN_EXPNODE_MUL_ASSIGN:
        return former * value;
    case VN_EXPNODE_DIV_ASSIGN:
        if (value == 0)
            *error = VN_EXPRERR_DIVISION;
        // Here a division by 0 gives 0, unlike divide, which keeps the dividend.
        return value == 0 ? 0.0f : former / value;
    default:
        return value;
    }
}

// Keeps infinities and NaN out of parameters, wherever in the formula they arose. For example, a
// former value of 1e38 multiplied by 100 exceeds the range of a float, so the result is 0 with
// VN_EXPRERR_INFINITE.
float vn_exprAssigned(int type, float former, float value, VN_exprErrors *error)
{
    const float result = assigned(type, former, value, error);
    if (std::isfinite(result))
        return result;
    *error = VN_EXPRERR_INFINITE;
    return 0;
}

// A text can't be assigned to a parameter.
static VN_AttributeValue setParameter(const vn_Parameter &parameter, int type, const VN_AttributeValue &value,
                                      VN_exprErrors *error, vn_ExprAssignment *assignment)
{
    // The parameter keeps its value, no error is set and `assignment` isn't filled.
    if (isWord(value))
        return vn_exprFloat(0);

    VN_AttributeValue former = vn_exprFloat(0);
    // A plain assignment needs the former value only for the record, so without one the read is
    // saved.
    if (type != VN_EXPNODE_ASSIGN || assignment)
        vn_parameterGet(parameter, &former);
    // Records the operands rather than the result: adding 2 to a parameter that is 5 is stored as
    // 5 and 2, with the operator.
    if (assignment)
        *assignment = {parameter.fcvType, parameter.coordSys, type, number(former), number(value)};
    const VN_AttributeValue result = vn_exprFloat(
        vn_exprAssigned(type, number(former), number(value), error) + 0.0f); // turns -0 into 0, for messages
    // The setter gets a copy through its pointer, so whatever it does with it, the caller receives
    // the computed value.
    VN_AttributeValue written = result;
    vn_parameterSet(parameter, &written);
    return result;
}

// The step's kind of assignment isn't passed on: the channel simply takes the value.
static VN_AttributeValue setChannel(const vn_ExprChannel &channel, float value)
{
    VN_chnSetValue(channel.driver, channel.dof, value);
    return vn_exprFloat(value);
}

// A stack machine: `top` points to the latest value, operands are pushed, and operators replace
// them by their result. For 2 + 3 two constants are pushed, the operator leaves 5, and the end
// step returns it. The stack isn't checked here, so the program must have been compiled with
// enough room and must finish with an end or set step. The error is only written on a fault, so
// callers clear it first.
VN_AttributeValue vn_exprRun(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error,
                             vn_ExprAssignment *assignment)
{
    const vn_ExprInstruction *const steps = program->steps.data();
    const vn_ExprInstruction *step = steps, *formula = nullptr;
    VN_AttributeValue *top = program->stack.data(); // its first place isn't used
    for (;; ++step)                                 // so jumps go to the step before their target
        switch (step->step) {
        case VN_EXPRSTEP_CONSTANT:
            *++top = step->constant;
            break;
        case VN_EXPRSTEP_FRAME_START:
            *++top = vn_exprFloat(float(VN_frameStart));
            break;
        case VN_EXPRSTEP_FRAME_END:
            *++top = vn_exprFloat(float(VN_frameEnd));
            break;
        case VN_EXPRSTEP_FRAME:
            *++top = vn_exprFloat(moment.frame);
            break;
        case VN_EXPRSTEP_TIME:
            *++top = vn_exprFloat(moment.time);
            break;
        case VN_EXPRSTEP_RANDOM:
            *++top = vn_exprFloat(nextRandom(*step->random));
            break;
        // One step more than the index, so that the first frame, with index 0, already gives a
        // value after the seed and not the seed itself.
        case VN_EXPRSTEP_SEEDED_RANDOM:
            *++top = vn_exprFloat(seededRandom(*step->random, uint32_t(moment.index) + 1));
            break;
        case VN_EXPRSTEP_PARAMETER:
            *++top = vn_exprFloat(0);
            // The place was set to 0 before, which remains the value if the read stores nothing.
            vn_parameterGet(program->parameters[step->operand], top);
            break;
        case VN_EXPRSTEP_ATTRIBUTE: {
            vn_ExprAttribute &attribute = program->attributes[step->operand];
            *++top = vn_exprFloat(0);
            VN_edElementAttValueGet(&attribute.elem, &attribute.index, top);
            break;
        }
        case VN_EXPRSTEP_CHANNEL: {
            const vn_ExprChannel &channel = program->channels[step->operand];
            *++top = vn_exprFloat(VN_chnGetValue(channel.driver, channel.dof, moment.time));
            break;
        }
        case VN_EXPRSTEP_CALL:
            // Goes back to the first argument, whose place takes the result: with three values in
            // places 4 to 6, top moves from 6 to 4. A function with only elements as arguments has
            // no values, so top moves up by one and the result is pushed.
            top -= step->nbValues - 1;
            *top = vn_exprFloat(
                step->function->run({top, step->nbValues, program->elements.data() + step->operand}));
            break;
        case VN_EXPRSTEP_NEGATE:
            *top = vn_exprFloat(isWord(*top) ? 0.0f : -number(*top));
            break;
        // A word is neither true nor false: NOT gives 0 for it, as the sign does.
        case VN_EXPRSTEP_NOT:
            *top = vn_exprFloat(!isWord(*top) && number(*top) == 0);
            break;
        case VN_EXPRSTEP_OPERATOR:
            // Drops the right operand from the stack, but it is still intact just above top when
            // the operator reads it.
            --top;
            *top = vn_exprOperate(step->type, top[0], top[1], error);
            break;
        case VN_EXPRSTEP_SKIP_IF_FALSE:
        case VN_EXPRSTEP_SKIP_IF_TRUE: {
            const bool isTrue = number(*top) != 0;
            // On a jump the value becomes a plain 0 or 1, so 5 at a skip if true leaves 1, just as
            // VN_EXPNODE_OR would. Without a jump it stays unchanged on the stack for the steps
            // that follow.
            if (isTrue == (step->step == VN_EXPRSTEP_SKIP_IF_TRUE)) {
                *top = vn_exprFloat(isTrue);
                step = steps + step->operand - 1;
            }
            break;
        }
        case VN_EXPRSTEP_VARIABLE:
            // Works like a call: the return step comes back to this one, and the loop goes on with
            // the next. There is only one place to remember, so the steps of a variable must not
            // use another variable step.
            formula = step;
            step = steps + step->operand - 1;
            break;
        case VN_EXPRSTEP_RETURN:
            step = formula;
            break;
        // These return at once: setting a value may sort the scene, which makes its programs anew.
        case VN_EXPRSTEP_SET_PARAMETER:
            // The parameter and the value are copied since both lie in the program, which may be
            // gone before the call ends.
            return setParameter(vn_Parameter(program->parameters[step->operand]), step->type,
                                VN_AttributeValue(*top), error, assignment);
        case VN_EXPRSTEP_SET_CHANNEL:
            return setChannel(vn_ExprChannel(program->channels[step->operand]), number(*top));
        case VN_EXPRSTEP_END:
            return *top;
        }
}

// --- expressions

void VN_expressionEvaluate(VN_Expression *expression, VN_ExprRelData *data, int index, int frame, float time,
                           float *value, VN_exprErrors *error)
{
    *error = VN_EXPRERR_NONE;
    // Compiled for this one run and dropped afterwards. Without a target only the source is
    // computed; otherwise the whole formula runs, including its assignment.
    vn_ExprProgram program =
        vn_exprCompile(expression, data->noTarget ? vn_expSourceOf(expression) : expression->root);
    const VN_AttributeValue result = vn_exprRun(&program, {index, float(frame), time}, error);
    *value = VN_getAttrValInFloat(&result);
}

// The first input of the node is the expression, the others are what it reads.
void vn_exprBindNode(VN_ElemDict *dict, VN_UpdNode *node)
{
    const VN_UpdElem *first = node->nbInputs > 0 ? node->inputs : nullptr;
    auto *data = static_cast<VN_ExprRelData *>(node->data);
    if (!data || !first || first->chapter != chapters::expressions)
        return;

    // The pointer is cleared at once, so a node whose expression has lost its formula isn't
    // evaluated with the former program.
    vn_exprProgramDispose(data->program);
    data->program = nullptr;
    const auto *expression = static_cast<const VN_Expression *>(first->object);
    if (!expression || !expression->root)
        return;
    // Belongs to the node's data until the node is bound again.
    data->program = new vn_ExprProgram(vn_exprCompile(expression, expression->root));
    for (const vn_ExprInstruction &step : data->program->steps)
        if (step.step == VN_EXPRSTEP_SET_PARAMETER) {
            // A reference, since the change has to reach the parameter in the program and not a
            // copy.
            vn_Parameter &parameter = data->program->parameters[step.operand];
            vn_parameterDeferMatrices(&parameter);
            // Must be set before the next line, which passes it on to find the changed value.
            data->program->adds = vn_expChangesItsValue(expression);
            data->program->changed = vn_exprChangedValue(dict, *node, parameter, data->program->adds);
        }
}

// Tells whether the result can differ from frame to frame by itself, without a changed parameter.
// Each function call counts, even the sine of a constant, since the functions aren't told apart
// here. Without a program the answer is false.
bool vn_exprReadsTime(const VN_ExprRelData *data)
{
    constexpr vn_ExprStep clocks[] = {VN_EXPRSTEP_FRAME,         VN_EXPRSTEP_TIME,    VN_EXPRSTEP_RANDOM,
                                      VN_EXPRSTEP_SEEDED_RANDOM, VN_EXPRSTEP_CHANNEL, VN_EXPRSTEP_CALL};
    return data && data->program &&
           std::ranges::any_of(data->program->steps, [&](const vn_ExprInstruction &step) {
               return std::ranges::find(clocks, step.step) != std::end(clocks);
           });
}

void VN_animExpressionEvaluate(VN_UpdNode *node, float time)
{
    auto *data = static_cast<VN_ExprRelData *>(node->data);
    // Settings of the scene have no record
    const bool isThere = node->object || node->chapter == chapters::scenes;
    // The inputs are looked at last: a program exists only if vn_exprBindNode found a first input.
    if (!isThere || !data || !data->program || !vn_inputIsOn(node->inputs[0], time))
        return;

    VN_exprErrors error = VN_EXPRERR_NONE;
    // The index counts from the start of the scene, whatever its number: with a start at 101,
    // frame 105 has index 4. So seeded values don't change when the range is moved together with
    // the current frame.
    const vn_ExprMoment moment = {VN_frameCurrent - VN_frameStart, vn_shownFrame(), time};
    // A set `changed` means that the formula works on a value that other code keeps track of, so a
    // plain run would miss that bookkeeping.
    if (data->program->changed)
        vn_exprRunChanging(data->program, moment, &error);
    else
        vn_exprRun(data->program, moment, &error);
    // Later faults overwrite earlier ones, so at most one message appears for a run.
    if (error != VN_EXPRERR_NONE)
        VN_statusDisplayMessage(VN_exprGetErrorMsg(error), VN_SEVERITY_WARNING);
}
