// Compiles trees into programs.

#include <algorithm>

#include "core/anim/expression/expression_program.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/model/graflist.h"
#include "core/opensyst/scene_hooks.h"

// Relies on the types of the X, Y and Z components having consecutive numbers.
static bool isComponentOf(int type, int first)
{
    return type >= first && type <= first + 2;
}

// The element of an argument. If a camera or light is given by one of its parameters, this decides whether it or its
// interest is meant.
static vn_ExpElement elementOf(const expr_node *node)
{
    // Starts empty and is returned as far as it could be filled, so a caller may get an argument
    // without an element, or an element without an object.
    vn_ExpElement element = {};
    element.arg = vn_expArgOf(node);
    if (!element.arg)
        return element;

    const VN_ExpArgNode &arg = *element.arg;
    element.elem = VN_elemdictGetElem(vn_currentDict(), arg.chapter, arg.elemIndex);
    if (!element.elem)
        return element;

    // For a named value only the curve is fetched, while object and type stay empty.
    if (node->leaf->kind == VN_EXPNOP_NAMED_ARG) {
        VN_cusFetchCustomValue(vn_modelOf(element.elem), arg.name, &element.fcv);
        return element;
    }
    int relation, group, found;
    element.fcv = VN_edElementStaticFcvGet(element.elem, arg.fcvType, &arg.access, &relation, &group,
                                           /*customName=*/nullptr, &found);

    element.object = element.elem->data;
    if (arg.chapter == chapters::models)
        element.type = VN_GRAF_MODEL;
    else if (isComponentOf(arg.fcvType, VN_FCV_CAMERA_POSITION_X))
        element.type = VN_GRAF_CAMERA;
    else if (isComponentOf(arg.fcvType, VN_FCV_LIGHT_POSITION_X))
        element.type = VN_GRAF_SPOT;
    else
        element.type = VN_dbChapter2GrafType(arg.chapter, arg.elemIndex);
    return element;
}

namespace
{
// Turns a tree into steps for a stack: operands first, then their operator. While steps are added,
// `depth` follows how many values the stack will hold, and `deepest` keeps the maximum. "x * 2 +
// 1" becomes parameter, constant, operator, constant, operator and end, with depths 1, 2, 1, 2, 1
// and 1. An object compiles just once, since the finished program is moved out of it.
class Compiler
{
  public:
    explicit Compiler(const VN_Expression *source) : expression(source) {}

    vn_ExprProgram compile(const expr_node *node)
    {
        addValue(node);
        // The end step separates the formula from the variables behind it, which are reached only
        // through VARIABLE steps. The variables must come second, because compiling the formula
        // shows which of them are used and how deep its stack gets.
        add(VN_EXPRSTEP_END, /*change=*/0);
        addVariables();
        program.stack.resize(deepest + 1); // the first place isn't used
        return std::move(program);
    }

  private:
    // --- steps. Except for jumps, each step removes the values that it uses from the stack and adds one.

    vn_ExprInstruction &add(vn_ExprStep step, int change)
    {
        // `change` is the number of values added minus the number removed. A wrong count would
        // give the stack a wrong size.
        depth += change;
        deepest = std::max(deepest, depth);
        vn_ExprInstruction &added = program.steps.emplace_back();
        added.step = step;
        // The reference holds only until the next step is added, since the vector may move then.
        // Callers fill in the step before that.
        return added;
    }

    void addConstant(const VN_AttributeValue &number)
    {
        add(VN_EXPRSTEP_CONSTANT, /*change=*/1).constant = number;
    }

    // Returns the row of the new item, which steps keep as their operand. A row stays valid when
    // the vector grows, while a pointer might not.
    template <class Item>
    static int append(std::vector<Item> &items, const Item &item)
    {
        items.push_back(item);
        return int(items.size()) - 1;
    }

    // --- trees

    void addValue(const expr_node *node)
    {
        // A missing node still has to leave one value, or the operator above it would find too few
        // on the stack.
        if (!node)
            return addConstant(vn_exprFloat(0));
        if (node->leaf)
            return addLeaf(node);

        const int type = VN_expGetOper(node);
        if (vn_expIsAssignment(node))
            return addAssignment(type, node);

        // Remembered so that foldConstants can tell whether both operands took one step each.
        const size_t start = program.steps.size();
        addValue(node->left);
        if (type == VN_EXPNODE_NEG || type == VN_EXPNODE_NOT) {
            add(type == VN_EXPNODE_NEG ? VN_EXPRSTEP_NEGATE : VN_EXPRSTEP_NOT, /*change=*/0);
            return;
        }

        // This is the row of the skip step, if one is added. Its destination isn't known until the
        // right side has been compiled.
        const size_t skip = program.steps.size();
        if (type == VN_EXPNODE_AND || type == VN_EXPNODE_OR)
            add(type == VN_EXPNODE_AND ? VN_EXPRSTEP_SKIP_IF_FALSE : VN_EXPRSTEP_SKIP_IF_TRUE, /*change=*/0);
        addValue(node->right);
        if (foldConstants(type, start))
            return;
        add(VN_EXPRSTEP_OPERATOR, /*change=*/-1).type = uint8_t(type);
        // The jump leads behind the operator. With the left side in step 0, the skip is step 1,
        // the right side step 2 and the operator step 3, so the operand becomes 4. After a jump,
        // the one value on the stack stands for the result.
        if (type == VN_EXPNODE_AND || type == VN_EXPNODE_OR)
            program.steps[skip].operand = int(program.steps.size());
    }

    // An operation with an error isn't folded, so that each frame reports it.
    bool foldConstants(int type, size_t start)
    {
        std::vector<vn_ExprInstruction> &steps = program.steps;
        // Works from the inside out: in "2 + 3 * 4" the product becomes 12 first, and then both
        // sides are constants again and give 14. AND and OR are never folded, since their skip
        // step lies between the operands. A negated number isn't either, as NEGATE is a step of
        // its own.
        if (steps.size() != start + 2 || steps[start].step != VN_EXPRSTEP_CONSTANT ||
            steps[start + 1].step != VN_EXPRSTEP_CONSTANT)
            return false;

        VN_exprErrors error = VN_EXPRERR_NONE;
        const VN_AttributeValue result =
            vn_exprOperate(type, steps[start].constant, steps[start + 1].constant, &error);
        if (error != VN_EXPRERR_NONE)
            return false;
        steps.pop_back();
        steps[start].constant = result;
        // Two values have become one, just as the operator step would have counted it.
        --depth;
        return true;
    }

    void addLeaf(const expr_node *node)
    {
        const VN_ExpNopNode &item = *node->leaf;
        switch (item.kind) {
        case VN_EXPNOP_INT:
        case VN_EXPNOP_RELATION:
            return addConstant(vn_exprInteger(item.data.i));
        case VN_EXPNOP_FLOAT:
            return addConstant(vn_exprFloat(item.data.f));
        case VN_EXPNOP_TEXT:
            // The text isn't copied, so the expression has to live as long as the program. The
            // same holds for the records of random values.
            return addConstant({VN_TYP_STRING, {.s = item.data.text}});
        case VN_EXPNOP_ENUM:
            return addConstant({VN_TYP_ENUMERATED, {.pair = {item.data.pair[0], item.data.pair[1]}}});
        case VN_EXPNOP_PI:
            return addConstant(vn_exprFloat(3.1415927f));
        case VN_EXPNOP_E:
            return addConstant(vn_exprFloat(2.7182817f));
        case VN_EXPNOP_TRUE:
        case VN_EXPNOP_LINEAR_INTERP:
        case VN_EXPNOP_FORWARD:
            return addConstant(vn_exprInteger(1));
        case VN_EXPNOP_FALSE:
        case VN_EXPNOP_BACKWARD:
            return addConstant(vn_exprInteger(0));
        case VN_EXPNOP_SPLINE_INTERP:
            return addConstant(vn_exprInteger(2));
        case VN_EXPNOP_FRAME_START:
            add(VN_EXPRSTEP_FRAME_START, /*change=*/1);
            return;
        case VN_EXPNOP_FRAME_END:
            add(VN_EXPRSTEP_FRAME_END, /*change=*/1);
            return;
        case VN_EXPNOP_FRAME_CURRENT:
            add(VN_EXPRSTEP_FRAME, /*change=*/1);
            return;
        case VN_EXPNOP_TIME:
            add(VN_EXPRSTEP_TIME, /*change=*/1);
            return;
        case VN_EXPNOP_RANDOM:
            return addRandom(*item.data.random);
        case VN_EXPNOP_ARG:
        case VN_EXPNOP_NAMED_ARG:
            return addParameter(*item.data.arg);
        case VN_EXPNOP_CALL:
            return addCall(*item.data.call);
        case VN_EXPNOP_VARIABLE:
            return addVariable(item.data.text);
        default: // a CHANNEL: a running input device is an element, and addParameter reads its values
            return addConstant(vn_exprFloat(0));
        }
    }

    // A seeded value takes seed and range from the leaf with its index in a list that begins with the variables. Since
    // indexes are counted separately in each text, this may be another leaf. It stays like this so that existing scenes
    // keep their values.
    void addRandom(const VN_ExpRandFctNode &leaf)
    {
        std::vector<const VN_ExpRandFctNode *> all;
        const auto collect = [&](const VN_ExpNopNode *item) {
            if (item->kind == VN_EXPNOP_RANDOM)
                all.push_back(item->data.random);
        };
        for (int i = 0; i < expression->nbVars; ++i)
            vn_expEachLeaf(expression->vars[i].tree, collect);
        vn_expEachLeaf(vn_expSourceOf(expression), collect);

        // Suppose a variable and the formula each have a leaf with index 0, and the formula's is
        // seeded. Row 0 of the list is the variable's leaf. If that has a seed, the formula takes
        // its seed and range; if not, the formula's value is random each time, within its own
        // range.
        const VN_ExpRandFctNode *seeded = leaf.seed >= 0 ? all[leaf.index] : nullptr;
        if (seeded && seeded->seed >= 0)
            add(VN_EXPRSTEP_SEEDED_RANDOM, /*change=*/1).random = seeded;
        else
            add(VN_EXPRSTEP_RANDOM, /*change=*/1).random = &leaf;
    }

    // The element of a scene has no record, since its parameters belong to the process.
    static bool hasParameters(const __VN_Elem *elem, int chapter)
    {
        return elem && (elem->data || chapter == chapters::scenes);
    }

    void addParameter(const VN_ExpArgNode &arg)
    {
        VN_ElemDict *dict = vn_currentDict();
        __VN_Elem *elem = VN_elemdictGetElem(dict, arg.chapter, arg.elemIndex);
        if (!hasParameters(elem, arg.chapter))
            return addConstant(vn_exprFloat(0));

        // Input devices are tested before the query mode, so a query reads their channels as well.
        if (arg.chapter == chapters::channelDrivers) {
            add(VN_EXPRSTEP_CHANNEL, /*change=*/1).operand = append(program.channels, channelOf(elem, arg));
        } else if (VN_queryMode) {
            vn_ExprAttribute attribute = {{arg.chapter, arg.elemIndex, /*sub=*/-1, /*ptr=*/nullptr}, {}};
            // Named values, and types for which the dictionary has no attribute, count as 0 in a
            // query.
            if (arg.name || !VN_attdictGetGrpIndexFromFcurve(&VN_ATD, arg.fcvType, &attribute.index))
                return addConstant(vn_exprFloat(0));
            add(VN_EXPRSTEP_ATTRIBUTE, /*change=*/1).operand = append(program.attributes, attribute);
        } else {
            add(VN_EXPRSTEP_PARAMETER, /*change=*/1).operand =
                append(program.parameters, parameterOf(elem, arg));
        }
    }

    static vn_ExprChannel channelOf(const __VN_Elem *elem, const VN_ExpArgNode &arg)
    {
        // Keeps a pointer to the device's record, so the program must not be run after that record
        // is gone.
        return {static_cast<_vn_ChnDrvRef *>(elem->data), arg.access.first};
    }

    static vn_Parameter parameterOf(__VN_Elem *elem, const VN_ExpArgNode &arg)
    {
        return vn_edFindParameter(elem, arg.chapter, arg.fcvType, &arg.access, arg.name);
    }

    void addAssignment(int type, const expr_node *node)
    {
        const VN_ExpArgNode *target = vn_expArgOf(node->left);
        __VN_Elem *elem =
            target ? VN_elemdictGetElem(vn_currentDict(), target->chapter, target->elemIndex) : nullptr;
        // The right side comes first because the set steps take the value on top of the stack.
        // They leave it there, so an assignment ends with one value like any other formula.
        addValue(node->right);
        if (!hasParameters(elem, target->chapter))
            return;
        if (target->chapter == chapters::channelDrivers) {
            add(VN_EXPRSTEP_SET_CHANNEL, /*change=*/0).operand =
                append(program.channels, channelOf(elem, *target));
            return;
        }
        vn_ExprInstruction &set = add(VN_EXPRSTEP_SET_PARAMETER, /*change=*/0);
        // Keeps which assignment it is, so that the step can tell "+=" from "=".
        set.type = uint8_t(type);
        set.operand = append(program.parameters, parameterOf(elem, *target));
    }

    void addCall(const VN_ExpFctNode &node)
    {
        const vn_ExpFunction &function = vn_expFunctions[node.function];
        // With a wrong number of arguments the whole call becomes 0, and its arguments aren't
        // compiled at all.
        if (!function.takes(node.nbArgs))
            return addConstant(vn_exprFloat(0));

        const int base = depth;
        // Collected here first, because calls among the arguments add their own elements to the
        // program meanwhile. Appending this call's elements at the end keeps them in consecutive
        // rows, beginning at the step's operand.
        std::vector<vn_ExpElement> elements;
        for (int i = 0; i < node.nbArgs; ++i)
            if (i < 2 && function.elements & 1 << i)
                elements.push_back(elementOf(node.args[i]));
            else
                addValue(node.args[i]);

        const int nbValues = depth - base;
        // With three arguments of which the first is an element, two values are on the stack. The
        // change is 1 - 2 = -1, which leaves just the result.
        vn_ExprInstruction &step = add(VN_EXPRSTEP_CALL, 1 - nbValues);
        step.function = &function;
        step.nbValues = nbValues;
        step.operand = int(program.elements.size());
        program.elements.insert(program.elements.end(), elements.begin(), elements.end());
    }

    // --- variables

    void addVariable(const char *name)
    {
        // Within a variable, other variables count as 0, as unknown names do. So `uses` is
        // complete before addVariables starts, and a variable that names itself can't recurse
        // without end.
        const expr_node *tree = inVariable ? nullptr : vn_expVariable(expression, name);
        if (!tree)
            return addConstant(vn_exprFloat(0));
        // The number of steps so far is the row that the next step gets. Its operand is filled in
        // by addVariables.
        uses.push_back({int(program.steps.size()), tree});
        add(VN_EXPRSTEP_VARIABLE, /*change=*/1);
    }

    // Adds the steps of the variables. They may be called with any depth of the stack that the formula reaches.
    void addVariables()
    {
        inVariable = true;
        const int formulaDepth = deepest;
        for (int i = 0; i < expression->nbVars; ++i) {
            const int start = int(program.steps.size());
            bool used = false;
            // The steps of a variable are written once, and each place that uses it gets the same
            // start.
            for (const Use &use : uses)
                if (use.tree == expression->vars[i].tree) {
                    program.steps[use.step].operand = start;
                    used = true;
                }
            if (!used)
                continue;
            // Counts from the deepest point of the formula, wherever the variable is really used.
            // If the formula needs 3 places and the variable 2, `deepest` becomes 5 and the stack
            // gets 6, with the unused one.
            depth = formulaDepth;
            addValue(expression->vars[i].tree);
            // Changes nothing in the count, since the VARIABLE step has already counted the value
            // that is left behind.
            add(VN_EXPRSTEP_RETURN, /*change=*/0);
        }
    }

    struct Use {
        int step;
        const expr_node *tree;
    };

    const VN_Expression *const expression;
    vn_ExprProgram program;
    std::vector<Use> uses;
    int depth = 0, deepest = 0;
    bool inVariable = false;
};
} // namespace

// `node` may be just a part of the formula. The expression is needed as well, for its variables
// and for the list of random values.
vn_ExprProgram vn_exprCompile(const VN_Expression *expression, const expr_node *node)
{
    return Compiler(expression).compile(node);
}

// Takes programs made with new; null does nothing.
void vn_exprProgramDispose(vn_ExprProgram *program)
{
    delete program;
}
