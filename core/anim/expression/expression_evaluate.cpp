// Programs run, for one value or in each frame of a scene.

#include <limits.h>
#include <math.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>
#include <vector>

#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression/expression_update.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/shown_moment.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

int32_t VN_queryMode = 0;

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

// The same on every machine, so that a seed gives a scene the same values for ever.
static constexpr uint32_t factor = 1103515245, increment = 12345;

static float randomValue(const VN_ExpRandFctNode &leaf, uint32_t state)
{
    const float value = float(state >> 16 & 0x7fff) * leaf.range / 32767.0f + leaf.min;
    return leaf.isReal ? value : rintf(value);
}

static float nextRandom(const VN_ExpRandFctNode &leaf)
{
    static uint32_t state = 1;
    state = state * factor + increment;
    return randomValue(leaf, state);
}

// The value that many steps behind the seed, by the steps for each power of two: frames are asked for in any order.
static float seededRandom(const VN_ExpRandFctNode &leaf, uint32_t steps)
{
    uint32_t state = uint32_t(leaf.seed), a = factor, b = increment;
    for (; steps > 0; steps >>= 1) {
        if (steps & 1)
            state = state * a + b;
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

static bool isWord(const VN_AttributeValue &value)
{
    return value.type == VN_TYP_STRING || value.type == VN_TYP_ENUMERATED;
}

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
    if (type == VN_EXPNODE_LIKE)
        return a && b && strstr(a, b);
    return compare(type, a && b ? strcmp(a, b) : int(!b) - int(!a), 0);
}

// ALL is like every other value.
static bool compareEnumerated(int type, const int32_t a[2], const int32_t b[2])
{
    const auto isAll = [](const int32_t pair[2]) { return pair[0] == -1 && pair[1] == -1; };
    const bool alike = isAll(a) || isAll(b) || (a[0] == b[0] && a[1] == b[1]);
    return alike == (type != VN_EXPNODE_NE);
}

static float divide(int type, float a, float b, VN_exprErrors *error)
{
    const VN_AttributeValue dividend = vn_exprFloat(a), divisor = vn_exprFloat(b);
    const int whole = VN_getAttrValInInt(&divisor);
    if (b == 0 || (type == VN_EXPNODE_MOD && whole == 0)) {
        *error = VN_EXPRERR_DIVISION;
        return a;
    }
    if (type == VN_EXPNODE_DIV)
        return a / b;
    return whole == -1 ? 0.0f
                       : float(VN_getAttrValInInt(&dividend) % whole); // the least number has no opposite
}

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
    case VN_EXPNODE_LIKE: // is for texts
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
        return value == 0 ? 0.0f : former / value;
    default:
        return value;
    }
}

float vn_exprAssigned(int type, float former, float value, VN_exprErrors *error)
{
    const float result = assigned(type, former, value, error);
    if (std::isfinite(result))
        return result;
    *error = VN_EXPRERR_INFINITE;
    return 0;
}

// Texts can't be given to a parameter.
static VN_AttributeValue setParameter(const vn_Parameter &parameter, int type, const VN_AttributeValue &value,
                                      VN_exprErrors *error)
{
    if (isWord(value))
        return vn_exprFloat(0);

    VN_AttributeValue former = vn_exprFloat(0);
    if (type != VN_EXPNODE_ASSIGN)
        vn_parameterGet(parameter, &former);
    const VN_AttributeValue result = vn_exprFloat(
        vn_exprAssigned(type, number(former), number(value), error) + 0.0f); // so that nobody reads "-0.0000"
    VN_AttributeValue given = result;
    vn_parameterSet(parameter, &given);
    return result;
}

static VN_AttributeValue setChannel(const vn_ExprChannel &channel, float value)
{
    VN_chnSetValue(channel.driver, channel.dof, value);
    return vn_exprFloat(value);
}

VN_AttributeValue vn_exprRun(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error)
{
    const vn_ExprInstruction *const steps = program->steps.data();
    const vn_ExprInstruction *step = steps, *formula = nullptr;
    VN_AttributeValue *top = program->stack.data(); // its first place stays free
    for (;; ++step)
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
        case VN_EXPRSTEP_SEEDED_RANDOM:
            *++top = vn_exprFloat(seededRandom(*step->random, uint32_t(moment.index) + 1));
            break;
        case VN_EXPRSTEP_PARAMETER:
            *++top = vn_exprFloat(0);
            vn_parameterGet(program->parameters[step->place], top);
            break;
        case VN_EXPRSTEP_ATTRIBUTE: {
            vn_ExprAttribute &attribute = program->attributes[step->place];
            *++top = vn_exprFloat(0);
            VN_edElementAttValueGet(&attribute.elem, &attribute.index, top);
            break;
        }
        case VN_EXPRSTEP_CHANNEL: {
            const vn_ExprChannel &channel = program->channels[step->place];
            *++top = vn_exprFloat(VN_chnGetValue(channel.driver, channel.dof, moment.time));
            break;
        }
        case VN_EXPRSTEP_CALL:
            top -= step->nbValues - 1;
            *top = vn_exprFloat(
                step->function->run({top, step->nbValues, program->elements.data() + step->place}));
            break;
        case VN_EXPRSTEP_NEGATE:
            *top = vn_exprFloat(isWord(*top) ? 0.0f : -number(*top));
            break;
        case VN_EXPRSTEP_NOT:
            *top = vn_exprFloat(!isWord(*top) && number(*top) == 0);
            break;
        case VN_EXPRSTEP_OPERATOR:
            --top;
            *top = vn_exprOperate(step->type, top[0], top[1], error);
            break;
        case VN_EXPRSTEP_SKIP_IF_FALSE:
        case VN_EXPRSTEP_SKIP_IF_TRUE: {
            const bool isTrue = number(*top) != 0;
            if (isTrue == (step->step == VN_EXPRSTEP_SKIP_IF_TRUE)) {
                *top = vn_exprFloat(isTrue);
                step = steps + step->place - 1;
            }
            break;
        }
        case VN_EXPRSTEP_VARIABLE:
            formula = step;
            step = steps + step->place - 1;
            break;
        case VN_EXPRSTEP_RETURN:
            step = formula;
            break;
        // The last steps: what is set may have the scene sorted, which makes its programs anew.
        case VN_EXPRSTEP_SET_PARAMETER:
            return setParameter(vn_Parameter(program->parameters[step->place]), step->type,
                                VN_AttributeValue(*top), error);
        case VN_EXPRSTEP_SET_CHANNEL:
            return setChannel(vn_ExprChannel(program->channels[step->place]), number(*top));
        case VN_EXPRSTEP_END:
            return *top;
        }
}

// --- expressions

void VN_expressionEvaluate(VN_Expression *expression, VN_ExprRelData *data, int index, int frame, float time,
                           float *value, VN_exprErrors *error)
{
    *error = VN_EXPRERR_NONE;
    vn_ExprProgram program =
        vn_exprCompile(expression, data->noTarget ? vn_expSourceOf(expression) : expression->root);
    const VN_AttributeValue result = vn_exprRun(&program, {index, float(frame), time}, error);
    *value = VN_getAttrValInFloat(&result);
}

// The first input is the expression, the others are what it reads.
void vn_exprBindNode(VN_UpdNode *node)
{
    const VN_UpdElem *first = node->nbInputs > 0 ? node->inputs : nullptr;
    auto *data = static_cast<VN_ExprRelData *>(node->data);
    if (!data || !first || first->chapter != VN_cid.id[VN_CHAP_EXPRESSIONS])
        return;

    vn_exprProgramDispose(data->program);
    data->program = nullptr;
    const auto *expression = static_cast<const VN_Expression *>(first->object);
    if (!expression || !expression->root)
        return;
    data->program = new vn_ExprProgram(vn_exprCompile(expression, expression->root));
    data->program->changesItsValue = vn_expChangesItsValue(expression);
    for (const vn_ExprInstruction &step : data->program->steps)
        if (step.step == VN_EXPRSTEP_SET_PARAMETER)
            vn_parameterInTurn(&data->program->parameters[step.place]);
}

// ---- What adds to a value

enum : int { TAKEN_BACK = 1, GIVEN = 2 }; // hasChanged

// null: it gives a value of its own
static const vn_Parameter *changedBy(const VN_ExprRelData &data)
{
    if (data.program && data.program->changesItsValue)
        for (const vn_ExprInstruction &step : data.program->steps)
            if (step.step == VN_EXPRSTEP_SET_PARAMETER)
                return &data.program->parameters[size_t(step.place)];
    return nullptr;
}

static float valueOf(const vn_Parameter &parameter)
{
    VN_AttributeValue value = vn_exprFloat(0);
    vn_parameterGet(parameter, &value);
    return number(value);
}

static bool isEnd(const __VN_Model &model)
{
    return model.role == VN_ALGO_EFFECTOR && model.invKin;
}

// The end of a chain goes towards its goal as far as it can reach. To that is added, or the chain would stretch with each
// evaluation. Null: another parameter
static __VN_Model *endOf(const vn_Parameter &parameter)
{
    const bool isPlace =
        parameter.fcvType >= VN_FCV_MODEL_TRANSLATION_X && parameter.fcvType <= VN_FCV_MODEL_TRANSLATION_Z;
    auto *model = isPlace ? static_cast<__VN_Model *>(parameter.record) : nullptr;
    return model && isEnd(*model) ? model : nullptr;
}

// While a formula reads it, the end is where its goal is.
class AtGoal
{
  public:
    explicit AtGoal(const vn_Parameter &parameter) : end(endOf(parameter))
    {
        if (end)
            former = std::exchange(end->gtrs, vn_goalOf(end));
    }
    ~AtGoal()
    {
        if (end)
            end->gtrs = former;
    }
    AtGoal(const AtGoal &) = delete;

  private:
    __VN_Model *const end;
    VN_Vector former = {};
};

// A place in the world is kept by what makes it: it comes out a little different from each evaluation, and goes where the father
// does. The type of the model's own value along X, 0 for other parameters
static int ownPlaceOf(const vn_Parameter &parameter)
{
    if (parameter.coordSys == QLN_COORDSYS_GLOBAL)
        for (const int first : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_TRANSLATION_X})
            if (parameter.fcvType >= first && parameter.fcvType < first + 3)
                return endOf(parameter) ? 0 : first;
    return 0;
}

// Matrices follow in their turn, as when other formulas are taken back.
static vn_Parameter ownValue(vn_Parameter parameter, int axis)
{
    parameter.fcvType = ownPlaceOf(parameter) + axis;
    parameter.coordSys = QLN_COORDSYS_LOCAL;
    vn_parameterInTurn(&parameter);
    return parameter;
}

static VN_Vector stateOf(const vn_Parameter &parameter)
{
    if (const __VN_Model *end = endOf(parameter)) {
        VN_Vector goal = vn_goalOf(end);
        return {vn_axis(goal, parameter.fcvType - VN_FCV_MODEL_TRANSLATION_X), 0, 0};
    }
    if (!ownPlaceOf(parameter))
        return {valueOf(parameter), 0, 0};
    return {valueOf(ownValue(parameter, 0)), valueOf(ownValue(parameter, 1)),
            valueOf(ownValue(parameter, 2))};
}

// Whether the parameter is still where a formula has brought it. Of a place it may have left some of the three alone, but for
// rounding: these are free to move
static bool isStill(const vn_Parameter &parameter, VN_Vector given, VN_Vector former)
{
    const bool isPlace = ownPlaceOf(parameter) != 0;
    VN_Vector now = stateOf(parameter);
    for (int axis = 0; axis < (isPlace ? 3 : 1); ++axis) {
        const float value = vn_axis(given, axis), change = std::fabs(value - vn_axis(former, axis));
        if (vn_axis(now, axis) != value && (!isPlace || change > 1e-5f * (1 + std::fabs(value))))
            return false;
    }
    return true;
}

static void bring(const vn_Parameter &parameter, VN_Vector from, VN_Vector to)
{
    if (__VN_Model *end = endOf(parameter)) { // the chain stays as it is until then
        vn_axis(end->invKin->goal, parameter.fcvType - VN_FCV_MODEL_TRANSLATION_X) = to.x;
        return;
    }
    const bool isPlace = ownPlaceOf(parameter) != 0;
    VN_Vector now = stateOf(parameter);
    for (int axis = 0; axis < (isPlace ? 3 : 1); ++axis) {
        VN_AttributeValue value = vn_exprFloat(vn_axis(to, axis));
        if (vn_axis(now, axis) == vn_axis(from, axis))
            vn_parameterSet(isPlace ? ownValue(parameter, axis) : parameter, &value);
    }
}

// Where the parameter still is `from`. Several may add to one: the last one begins, or ends, as it is asked, and all of them
// leave a value alone that the user has changed.
static std::vector<const VN_ExprRelData *> exchangeValues(VN_UpdList *list, VN_Vector VN_ExprRelData::*from,
                                                          VN_Vector VN_ExprRelData::*to, bool isBackward,
                                                          int mark,
                                                          const std::vector<const VN_ExprRelData *> *only)
{
    struct Change {
        vn_Parameter parameter;
        VN_ExprRelData *data;
        std::pair<const void *, int> target;
    };
    std::vector<Change> changes; // what is set may have the list sorted anew
    for (int i = 0; list && i < list->count; ++i) {
        const VN_UpdNode &node = list->nodes[i];
        auto *data =
            node.relation == VN_REL_EXPRESSION_LINK ? static_cast<VN_ExprRelData *>(node.data) : nullptr;
        const vn_Parameter *parameter =
            data && data->hasChanged == (mark == GIVEN ? TAKEN_BACK : GIVEN) ? changedBy(*data) : nullptr;
        if (parameter && (!only || std::find(only->begin(), only->end(), data) != only->end()))
            changes.push_back({*parameter, data, {node.object, data->fcvType}});
    }
    if (isBackward)
        std::reverse(changes.begin(), changes.end());
    std::set<std::pair<const void *, int>> users;
    std::vector<const VN_ExprRelData *> exchanged;
    for (const Change &change : changes) {
        const bool isSame =
            !users.contains(change.target) && isStill(change.parameter, change.data->*from, change.data->*to);
        if (!isSame)
            users.insert(change.target);
        change.data->hasChanged = isSame ? mark : 0;
        if (isSame) {
            bring(change.parameter, change.data->*from, change.data->*to);
            exchanged.push_back(change.data);
        }
    }
    return exchanged;
}

static bool anyAdds = false; // most scenes have none, and need no look

// Programs are good for a list that knows of all changes.
static VN_UpdList *sortedList(VN_ElemDict *dict)
{
    return VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, 0, 0) ? &dict->updList : nullptr;
}

// With its matrices, when it is a place in the world: formulas for its other axes read them.
static void placeAnew(const vn_Parameter &parameter)
{
    if (auto *model = ownPlaceOf(parameter) ? static_cast<__VN_Model *>(parameter.record) : nullptr)
        VN_modelUpdateSonState(model->father, model, 0);
}

static void takeBack(VN_UpdList *list, const std::vector<const VN_ExprRelData *> *only)
{
    for (const VN_ExprRelData *data :
         exchangeValues(list, &VN_ExprRelData::given, &VN_ExprRelData::former, true, TAKEN_BACK, only))
        if (const vn_Parameter *parameter = changedBy(*data))
            placeAnew(*parameter);
}

void vn_exprTakeBack(VN_UpdList *list)
{
    if (anyAdds)
        takeBack(list, nullptr);
}

void vn_exprTakeBack(VN_UpdList *list, const std::vector<int32_t> &nodes)
{
    if (!anyAdds || nodes.empty() || nodes.back() >= list->count)
        return;
    std::vector<const VN_ExprRelData *> due;
    for (const int32_t i : nodes)
        if (list->nodes[i].relation == VN_REL_EXPRESSION_LINK)
            due.push_back(static_cast<const VN_ExprRelData *>(list->nodes[i].data));
    VN_UpdList part = {}; // there may be thousands of such parts
    part.nodes = list->nodes + nodes.front();
    part.count = due.empty() ? 0 : nodes.back() + 1 - nodes.front();
    takeBack(&part, &due);
}

vn_UsersValues::vn_UsersValues(VN_ElemDict *of) : dict(anyAdds ? of : nullptr)
{
    if (dict)
        taken = exchangeValues(sortedList(dict), &VN_ExprRelData::given, &VN_ExprRelData::former, true,
                               TAKEN_BACK, nullptr);
}

vn_UsersValues::~vn_UsersValues()
{
    if (dict && !taken.empty() && dict == vn_currentDict()) // its scene may have gone
        exchangeValues(sortedList(dict), &VN_ExprRelData::former, &VN_ExprRelData::given, false, GIVEN,
                       &taken);
}

void vn_exprStartAlike(const __VN_Elem *source, __VN_Elem *copy, int chapter)
{
    std::vector<const VN_ExprRelData *> adding;
    for (const VN_ARelation &rel : vn_relations(source->forward))
        if (const auto *data = static_cast<const VN_ExprRelData *>(rel.data);
            rel.id == VN_REL_EXPRESSION_LINK && data && data->hasChanged == GIVEN)
            adding.push_back(data);

    const auto parameterOf = [=](const VN_ExprRelData *data) {
        return vn_edFindParameter(copy, chapter, data->fcvType, &data->access, data->customName);
    };
    const auto isLast = [&](const VN_ExprRelData *data) {
        return isStill(parameterOf(data), data->given, data->former);
    };
    for (auto last = std::ranges::find_if(adding, isLast); last != adding.end();
         last = std::ranges::find_if(adding, isLast)) { // several may have added to one
        bring(parameterOf(*last), (*last)->given, (*last)->former);
        adding.erase(last);
    }
}

VN_Vector vn_exprAdded(const __VN_Elem *elem, int firstType)
{
    VN_Vector added = {};
    const bool isGoal =
        firstType == VN_FCV_MODEL_TRANSLATION_X && isEnd(*static_cast<const __VN_Model *>(elem->data));
    for (const VN_ARelation &rel : vn_relations(elem->forward)) {
        const auto *data =
            rel.id == VN_REL_EXPRESSION_LINK ? static_cast<const VN_ExprRelData *>(rel.data) : nullptr;
        if (!data || data->hasChanged != GIVEN || data->fcvType < firstType || data->fcvType >= firstType + 3)
            continue;
        const VN_Vector by = data->given - data->former;
        if (data->access.first == QLN_COORDSYS_GLOBAL && !isGoal)
            added += by;
        else
            vn_axis(added, data->fcvType - firstType) += by.x;
    }
    return added;
}

static void runAdding(VN_ExprRelData *data, const vn_Parameter &parameter, const vn_ExprMoment &moment,
                      VN_exprErrors *error)
{
    if (data->hasChanged == GIVEN && isStill(parameter, data->given, data->former)) {
        bring(parameter, data->given, data->former); // by itself, without its list
        placeAnew(parameter);
    }
    data->former = stateOf(parameter);
    {
        const AtGoal goal(parameter);
        vn_exprRun(data->program, moment, error);
    }
    data->given = stateOf(parameter);
    data->hasChanged = GIVEN;
    anyAdds = true;
}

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
    const bool isThere =
        node->object || node->chapter == VN_cid.id[VN_CHAP_SCENES]; // settings have no object
    if (!isThere || !data || !data->program || !vn_inputIsOn(node->inputs[0], time))
        return;

    VN_exprErrors error = VN_EXPRERR_NONE;
    const vn_ExprMoment moment = {VN_frameCurrent - VN_frameStart, vn_shownFrame(), time};
    if (const vn_Parameter *parameter = changedBy(*data))
        runAdding(data, vn_Parameter(*parameter), moment, &error);
    else
        vn_exprRun(data->program, moment, &error);
    if (error != VN_EXPRERR_NONE)
        VN_statusDisplayMessage(VN_exprGetErrorMsg(error), VN_SEVERITY_WARNING);
}
