#include "core/anim/expression/users_values.h"

#include <algorithm>
#include <atomic>
#include <ranges>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_program.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/bare_model.h"
#include "core/model/history/new_objects.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

// The numbers of a changed value: one, or for the placement of a model all that belong to it (numbersOf)
using Numbers = std::array<float, 8>;

// ---- Where the numbers are stored

static int placementTypeOf(int chapter, int fcvType)
{
    if (chapter == chapters::models)
        for (const int first : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_TRANSLATION_X})
            if (fcvType >= first && fcvType < first + 3)
                return first;
    return 0;
}

static __VN_Model *modelOf(const vn_ChangedValue &value)
{
    return value.placementType ? static_cast<__VN_Model *>(value.parameter.record) : nullptr;
}

// An effector only moves towards its goal as far as the chain reaches. Formulas change its goal, since changing the
// position would stretch the chain with each evaluation.
static bool isGoal(const vn_ChangedValue &value)
{
    const __VN_Model *model = modelOf(value);
    return value.placementType == VN_FCV_MODEL_TRANSLATION_X && model->role == VN_ALGO_EFFECTOR &&
           model->invKin;
}

// When the chain is moved, its effector comes along and has no goal until the next evaluation.
static bool isGoalDropped(const vn_ChangedValue &value)
{
    return isGoal(value) && modelOf(value)->invKin->goalState == VN_IKGOAL_NONE;
}

// A rotation includes the roll that direction constraints leave to the model, and the preferred angles of its chain.
static std::array<float *, 8> numbersOf(const vn_ChangedValue &value)
{
    __VN_Model *model = modelOf(value);
    if (isGoal(value))
        model->invKin->goal = vn_goalOf(model);
    VN_Vector &first = isGoal(value)                                    ? model->invKin->goal
                       : value.placementType == VN_FCV_MODEL_SCALING_X  ? model->scal
                       : value.placementType == VN_FCV_MODEL_ROTATION_X ? model->vrot
                                                                        : model->trans;
    std::array<float *, 8> numbers = {&first.x, &first.y, &first.z};
    if (value.placementType == VN_FCV_MODEL_ROTATION_X) {
        numbers[3] = &model->pathParam[0];
        numbers[4] = &model->pathParam[1];
        for (int axis = 0; model->invKin && axis < 3; ++axis)
            numbers[size_t(5 + axis)] = &vn_axis(model->invKin->prot, axis);
    }
    return numbers;
}

static Numbers read(const vn_ChangedValue &value)
{
    Numbers numbers = {};
    if (value.placementType) {
        std::ranges::transform(numbersOf(value), numbers.begin(),
                               [](float *from) { return from ? *from : 0; });
        return numbers;
    }
    VN_AttributeValue single = vn_exprFloat(0);
    vn_parameterGet(value.parameter, &single);
    numbers[0] = VN_getAttrValInFloat(&single);
    return numbers;
}

static void write(const vn_ChangedValue &value, const Numbers &numbers)
{
    if (!value.placementType) {
        VN_AttributeValue single = vn_exprFloat(numbers[0]);
        vn_parameterSet(value.parameter, &single);
        return;
    }
    const std::array<float *, 8> targets = numbersOf(value);
    for (size_t i = 0; i < targets.size() && targets[i]; ++i)
        *targets[i] = numbers[i];
    if (isGoalDropped(value))
        modelOf(value)->invKin->goalState = VN_IKGOAL_SOLVED;
    vn_modelMarkChanged(modelOf(value), VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION);
}

static float valueBefore(const vn_ExprAssignment &assignment, float after)
{
    switch (assignment.type) {
    case VN_EXPNODE_ADD_ASSIGN:
        return after - assignment.value;
    case VN_EXPNODE_SUB_ASSIGN:
        return after + assignment.value;
    case VN_EXPNODE_MUL_ASSIGN:
        return assignment.value != 0 ? after / assignment.value : assignment.former;
    case VN_EXPNODE_DIV_ASSIGN:
        return assignment.value != 0 ? after * assignment.value : assignment.former;
    default:
        return assignment.former;
    }
}

// Repeats the assignments of the last evaluation on a placement below this father, or undoes them (isReversed)
static Numbers assign(const vn_ChangedValue &value, const Numbers &numbers, __VN_Model *father,
                      bool isReversed)
{
    __VN_Model model = vn_bareModel(*modelOf(value));
    model.latdep = &model; // no other model bends it
    model.father = father;
    model.invKin = nullptr; // its preferred angles aren't to be changed
    vn_ChangedValue tried = value;
    tried.parameter.record = &model;
    write(tried, numbers);
    VN_modelUpdateSonState(father, &model, VN_MODEL_ALONE);

    if (isReversed)
        std::ranges::reverse(tried.assignments);
    for (const vn_ExprAssignment &assignment : tried.assignments) {
        VN_AttributeValue number = vn_exprFloat(0);
        VN_modelGetParam(assignment.fcvType, &model, nullptr, &number, assignment.coordSys);
        VN_exprErrors error = VN_EXPRERR_NONE;
        number.value.f = isReversed
                             ? valueBefore(assignment, number.value.f)
                             : vn_exprAssigned(assignment.type, number.value.f, assignment.value, &error);
        VN_modelSetParam(assignment.fcvType, &model, nullptr, &number, assignment.coordSys);
    }

    // The roll and the preferred angles change by as much as in the last evaluation.
    Numbers result = read(tried);
    for (size_t i = 3; i < result.size(); ++i)
        result[i] = numbers[i] + (value.shown[i] - value.own[i]) * (isReversed ? -1.0f : 1.0f);
    return result;
}

// The user's value from which the formulas lead to what is seen now
static Numbers ownFor(const vn_ChangedValue &value, Numbers seen)
{
    if (value.placementType && !isGoal(value))
        return assign(value, seen, modelOf(value)->father, /*isReversed=*/true);
    if (value.placementType)
        for (size_t i = 0; i < seen.size(); ++i)
            seen[i] -= value.shown[i] - value.own[i];
    else
        for (size_t i = value.assignments.size(); i-- > 0;)
            seen[0] = valueBefore(value.assignments[i], seen[0]);
    return seen;
}

// Takes over what was changed since the last evaluation: commands change what is seen, programs the user's value.
// Returns whether there was a change
static bool noteEdit(vn_ChangedValue &value)
{
    const Numbers now = read(value);
    if (now == value.shown)
        return false;
    if (history::commandIsOpen() || isGoalDropped(value))
        value.own = ownFor(value, now);
    else
        for (size_t i = 0; i < now.size(); ++i)
            value.own[i] = now[i] != value.shown[i] ? now[i] : value.own[i];
    value.shown = now;
    return true;
}

// Sets one of the record's two states. It is read again, since parameters may round or limit what they get, which isn't
// to be taken for an edit.
static void set(const vn_ChangedValue &value, Numbers &state)
{
    write(value, state);
    state = read(value);
}

static void setOwn(vn_ChangedValue &value)
{
    noteEdit(value);
    if (value.shown != value.own)
        set(value, value.own);
}

// Numbers that were set instead of the user's stay as they are until the next evaluation.
static void setShown(vn_ChangedValue &value)
{
    const Numbers now = read(value);
    for (size_t i = 0; i < now.size(); ++i)
        if (now[i] != value.own[i])
            value.own[i] = value.shown[i] = now[i];
    if (now != value.shown)
        set(value, value.shown);
}

// ---- While the scene is evaluated

static vn_ChangedValues &changedValues(VN_ElemDict *dict = vn_currentDict())
{
    return vn_savedState(dict).changedValues;
}

vn_ChangedValue *vn_exprChangedValue(VN_ElemDict *dict, const VN_UpdNode &node, const vn_Parameter &parameter,
                                     bool adds)
{
    const auto *data = static_cast<const VN_ExprRelData *>(node.data);
    const int placementType = placementTypeOf(node.chapter, data->fcvType);
    if (!adds && !(placementType && parameter.coordSys == QLN_COORDSYS_GLOBAL))
        return nullptr;
    const VN_FcvAccessInfo access = placementType ? VN_FcvAccessInfo() : data->access;
    vn_ChangedValue &value =
        changedValues(dict)[{node.object, placementType ? placementType : data->fcvType, access.first,
                             access.second, data->customName ? data->customName : ""}];
    value.chapter = node.chapter;
    value.element = node.element;
    value.placementType = placementType;
    value.parameter = parameter;
    return &value;
}

// Null: the node has no formula that changes a value
static vn_ChangedValue *changedBy(const VN_UpdNode &node)
{
    const auto *data =
        node.relation == VN_REL_EXPRESSION_LINK ? static_cast<const VN_ExprRelData *>(node.data) : nullptr;
    return data && data->program ? data->program->changed : nullptr;
}

// Also null if the node isn't evaluated now, since nothing would be added to the user's value again.
static vn_ChangedValue *changedNowBy(const VN_UpdNode &node)
{
    vn_ChangedValue *value = changedBy(node);
    return value && !vn_isLeftOut(node) ? value : nullptr;
}

// The values that nodes change, with sons before their fathers. Collected first, since writing a value may sort the
// list again.
static std::vector<vn_ChangedValue *> valuesOf(const VN_UpdList *list,
                                               vn_ChangedValue *(*ofNode)(const VN_UpdNode &),
                                               VN_ElemDict *dict = vn_currentDict())
{
    std::vector<vn_ChangedValue *> changed;
    if (list && dict && !changedValues(dict).empty()) // most scenes have none, and save the loop
        for (int i = list->count; i-- > 0;)
            if (vn_ChangedValue *value = ofNode(list->nodes[i]))
                changed.push_back(value);
    return changed;
}

// Sets the user's value and updates the matrices, since some formulas read these before the model is evaluated.
static void restoreUsersValue(vn_ChangedValue &value)
{
    if (value.state == vn_ChangedValue::SHOWN)
        setOwn(value);
    if (std::exchange(value.state, vn_ChangedValue::EVALUATING) != vn_ChangedValue::EVALUATING &&
        value.placementType && !isGoal(value))
        VN_modelUpdateSonState(modelOf(value)->father, modelOf(value), VN_MODEL_ALONE);
}

void vn_exprSetUsersValues(VN_UpdList *list)
{
    for (vn_ChangedValue *value : valuesOf(list, changedNowBy))
        restoreUsersValue(*value);
}

void vn_exprSetUsersValues(VN_UpdList *list, const std::vector<int32_t> &nodes)
{
    for (const int32_t node : nodes) {
        if (node >= list->count)
            continue;
        if (vn_ChangedValue *value = changedNowBy(list->nodes[node])) {
            value->shown = read(*value);
            restoreUsersValue(*value);
        }
    }
}

void vn_exprNoteShown(VN_UpdList *list)
{
    for (vn_ChangedValue *value : valuesOf(list, changedNowBy))
        if (value->state == vn_ChangedValue::SHOWN)
            value->shown = read(*value);
}

void vn_exprRunChanging(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error)
{
    vn_ChangedValue &value = *program->changed;
    if (value.state != vn_ChangedValue::SHOWN) { // else another formula has changed it in this evaluation
        value.own = read(value);
        value.isSum = false;
        value.assignments.clear();
    }
    const bool adds = program->adds; // the run may make the program anew
    value.isSum |= adds;
    value.state = vn_ChangedValue::SHOWN;
    __VN_Model *end = isGoal(value) ? modelOf(value) : nullptr; // formulas read the goal as position
    const VN_Vector position = end ? std::exchange(end->gtrs, vn_goalOf(end)) : VN_Vector();
    vn_ExprAssignment assignment = {};
    vn_exprRun(program, moment, error, &assignment);
    if (end)
        end->gtrs = position;
    value.shown = read(value);
    if (assignment.fcvType) {
        if (adds && assignment.type == VN_EXPNODE_ASSIGN) { // "= ball.etrny + 1" for the ball itself
            assignment.type = VN_EXPNODE_ADD_ASSIGN;
            assignment.value -= assignment.former;
        }
        value.assignments.push_back(assignment);
    }
}

// ---- Outside of evaluations

static vn_Parameter parameterOf(__VN_Elem *elem, const vn_ChangedValues::value_type &known)
{
    const auto &[object, type, rank, cluster, name] = known.first;
    const VN_FcvAccessInfo access = {rank, cluster, 0};
    return vn_edFindParameter(elem, known.second.chapter, type, &access, name.c_str());
}

// The same value for an element, which may be another one, with its present record
static vn_ChangedValue valueOf(__VN_Elem *elem, const vn_ChangedValues::value_type &known)
{
    vn_ChangedValue value = known.second;
    value.parameter = parameterOf(elem, known);
    return value;
}

void vn_exprForgetUnused(VN_ElemDict *dict)
{
    std::vector<vn_ChangedValue *> changed = valuesOf(&dict->updList, changedBy, dict);
    std::ranges::sort(changed);
    std::unordered_set<__VN_Model *> released; // no other node may move them any more
    std::erase_if(changedValues(dict), [&](auto &known) {
        if (std::ranges::binary_search(changed, &known.second))
            return false;
        __VN_Elem *elem = vn_elemdictLiveElem(dict, known.second.chapter, known.second.element);
        if (elem && elem->data == std::get<0>(known.first)) {
            vn_ChangedValue last = valueOf(elem, known);
            if (last.state == vn_ChangedValue::SHOWN)
                setOwn(last);
            if (last.placementType)
                released.insert(modelOf(last));
        }
        return true;
    });
    for (__VN_Model *model : released) {
        __VN_Model *above = model->father;
        while (above && !released.contains(above))
            above = above->father;
        if (!above)
            vn_modelUpdateBranch(model->father, model);
    }
}

// Null: no formula drives the element any more. Until the next sorting, the record may also be a new one at the address
// of one that was deleted.
static __VN_Elem *drivenElement(const vn_ChangedValue &value, const void *record)
{
    __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), value.chapter, value.element);
    if (elem && elem->data.object == record)
        for (const VN_ARelation &relation : vn_relations(elem->forward))
            if (relation.id == VN_REL_EXPRESSION_LINK)
                return elem;
    return nullptr;
}

// Until the next sorting, the curve or the part of the record that holds a value may also be deleted or replaced.
static bool findAnew(vn_ChangedValues::value_type &known, __VN_Elem *elem)
{
    vn_ChangedValue &value = known.second;
    if (value.placementType)
        return true;
    value.parameter = parameterOf(elem, known);
    VN_AttributeValue number = vn_exprFloat(0);
    return vn_parameterGet(value.parameter, &number) != 0;
}

// Visits the wanted values of one object. It must not write to others, since several threads may do this at the same
// time, each for its own object.
template <class Test, class Visit>
static void eachValueOf(const void *record, Test isWanted, Visit visit)
{
    vn_ChangedValues &values = changedValues();
    for (auto known = values.lower_bound({record, 0, 0, 0, ""});
         known != values.end() && std::get<0>(known->first) == record; ++known)
        if (isWanted(known->second))
            if (__VN_Elem *elem = drivenElement(known->second, record); elem && findAnew(*known, elem))
                visit(*known);
}

static bool isShown(const vn_ChangedValue &value)
{
    return value.state == vn_ChangedValue::SHOWN;
}

static void switchState(vn_ChangedValue &value, int32_t to)
{
    value.state = to;
    to == vn_ChangedValue::SHOWN ? setShown(value) : setOwn(value);
}

// Sets values from one state to another. record: null for all; sorting then first drops those whose formulas or
// elements were deleted.
static void switchStates(VN_ElemDict *dict, const void *record, int32_t from, int32_t to)
{
    if (!dict || dict != vn_currentDict() || changedValues().empty()) // the scene may have been deleted
        return;
    const auto isInFromState = [=](const vn_ChangedValue &value) { return value.state == from; };
    if (record)
        eachValueOf(record, isInFromState, [=](auto &known) { switchState(known.second, to); });
    else if (std::ranges::any_of(changedValues() | std::views::values, isInFromState) &&
             VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE))
        for (auto &[key, value] : changedValues())
            if (isInFromState(value))
                switchState(value, to);
}

vn_WithUsersValues::vn_WithUsersValues(VN_ElemDict *dict, const void *ofRecord) : dict(dict), record(ofRecord)
{
    // The undo history copies curves on several threads.
    static std::atomic<int32_t> last = vn_ChangedValue::SHOWN;
    number = ++last;
    switchStates(dict, record, vn_ChangedValue::SHOWN, number);
}

vn_WithUsersValues::~vn_WithUsersValues()
{
    switchStates(dict, record, number, vn_ChangedValue::SHOWN);
}

bool vn_hasUsersValues(const VN_ElemDict *dict, const void *record)
{
    if (!dict || dict != vn_currentDict())
        return true;
    const auto differs = [](const vn_ChangedValue &value) {
        return isShown(value) && value.shown != value.own;
    };
    if (!record)
        return std::ranges::none_of(changedValues() | std::views::values, differs);
    bool isFound = false;
    eachValueOf(record, differs, [&](const auto &) { isFound = true; });
    return !isFound;
}

void vn_exprCopyUsersValues(const __VN_Elem *source, __VN_Elem *copy)
{
    eachValueOf(source->data, isShown, [=](auto &known) {
        noteEdit(known.second);
        const vn_ChangedValue value = valueOf(copy, known);
        Numbers own = read(value);
        for (size_t i = 0; i < own.size(); ++i)
            if (own[i] == value.shown[i])
                own[i] = value.own[i];
        set(value, own);
    });
}

void vn_exprRestoreUsersValue(const __VN_Elem *target, const VN_ExprRelData &driven)
{
    if (history::commandIsOpen()) // it may keep other objects where they are seen
        return;
    const vn_ChangedValueKey single(target->data, driven.fcvType, driven.access.first, driven.access.second,
                                    driven.customName ? driven.customName : "");
    const auto isOfDriven = [&](const vn_ExprAssignment &assignment) {
        return assignment.fcvType == driven.fcvType && assignment.coordSys == driven.access.first;
    };
    eachValueOf(target->data, isShown, [&](auto &known) {
        vn_ChangedValue &value = known.second;
        if (!(value.placementType || known.first == single) ||
            std::ranges::none_of(value.assignments, isOfDriven))
            return;
        setOwn(value);
        std::erase_if(value.assignments, isOfDriven);
        __VN_Model *model = modelOf(value);
        value.shown = value.own;
        if (!value.assignments.empty() && model && !isGoal(value)) { // other formulas change it, too
            value.shown = assign(value, value.own, model->father, /*isReversed=*/false);
            set(value, value.shown);
        }
        if (model)
            vn_modelUpdateBranch(model->father, model);
    });
}

void vn_exprKeepShown()
{
    for (auto &[key, value] : changedValues())
        if (value.state == vn_ChangedValue::SHOWN)
            value.own = value.shown;
}

VN_Vector vn_exprAdded(const __VN_Elem *elem, int firstType, const VN_FcvAccessInfo &access,
                       const char *customName)
{
    const std::tuple which(access.first, access.second, std::string(customName ? customName : ""));
    VN_Vector added = {};
    eachValueOf(elem->data, isShown, [&](const auto &known) {
        const auto &[object, type, rank, cluster, name] = known.first;
        const vn_ChangedValue &value = known.second;
        if (!value.isSum || (!value.placementType && std::tie(rank, cluster, name) != which))
            return;
        const float unit = value.placementType == VN_FCV_MODEL_ROTATION_X ? float(57.29577951308232) : 1;
        for (int i = 0; i < (value.placementType ? 3 : 1); ++i)
            if (const int axis = type + i - firstType; axis >= 0 && axis < 3)
                vn_axis(added, axis) = unit * (value.shown[size_t(i)] - value.own[size_t(i)]);
    });
    return added;
}

// ---- Edits of placements

// Visits the placements of a model. During an evaluation there are none, since it starts again from the user's values.
template <class Visit>
static void eachPlacement(const __VN_Model *model, Visit visit)
{
    if (vn_currentDict() && !changedValues().empty() && !vn_isEvaluating())
        eachValueOf(
            model, [](const vn_ChangedValue &value) { return value.placementType && !isGoal(value); },
            [&](auto &known) { visit(known.second); });
}

bool vn_exprShowEdited(__VN_Model *model)
{
    bool isEdited = false;
    eachPlacement(model, [&](vn_ChangedValue &value) {
        if (value.state != vn_ChangedValue::SHOWN || !noteEdit(value))
            return;
        value.shown = assign(value, value.own, model->father, /*isReversed=*/false);
        write(value, value.shown);
        isEdited = true;
    });
    return isEdited;
}

vn_ShownPlacement::vn_ShownPlacement(__VN_Model *of) : vn_ShownPlacement(of, of->father) {}

vn_ShownPlacement::vn_ShownPlacement(__VN_Model *model, __VN_Model *newFather)
    : model(model), father(newFather)
{
    if (history::commandIsOpen())
        return;
    if (vn_exprShowEdited(model))
        vn_modelUpdateBranch(model->father, model);
    eachPlacement(model, [this](vn_ChangedValue &value) {
        if (value.state == vn_ChangedValue::SHOWN) {
            value.state = vn_ChangedValue::EDITED;
            hasBegun = true;
        }
    });
}

vn_ShownPlacement::~vn_ShownPlacement()
{
    if (!hasBegun)
        return;
    eachPlacement(model, [this](vn_ChangedValue &value) {
        if (value.state != vn_ChangedValue::EDITED)
            return;
        value.state = vn_ChangedValue::SHOWN;
        const Numbers now = read(value);
        if (now == value.shown)
            return; // computing would only add rounding errors
        value.own = assign(value, now, father, /*isReversed=*/true);
        value.shown = now;
    });
}
