// Converts formulas to text that parses to an equal tree. Each word is followed by a blank.

#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <charconv>
#include <iterator>

#include "core/anim/expression/expression_element.h"
#include "core/anim/expression/expression_functions.h"
#include "core/anim/expression/expression_text.h"
#include "core/anim/expression/expression_words.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/channel.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/growing_array.h"
#include "core/database/listnode.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/system/text.h"

void VN_getExprOperStr(int nodeType, char *text)
{
    // Leaves, negation and "!" have no text in the table. For them, and for types out of range,
    // the buffer stays untouched, so a caller that wants an empty text has to set it before.
    if (nodeType > VN_EXPNODE_LEAF && nodeType <= VN_EXPNODE_OR && *vn_expOperators[nodeType].text)
        strcpy(text, vn_expOperators[nodeType].text);
}

// With one to six decimals
static std::string realText(float value)
{
    // The largest float has 39 digits before the point, so with sign, point and six decimals it
    // fits. to_chars writes a point whatever the locale is.
    char digits[64];
    std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 6).ptr);
    // Cuts the zeros at the end but leaves one after the point: 0.5 goes from "0.500000" to "0.5",
    // and 2 from "2.000000" to "2.0", which keeps it apart from the integer "2".
    const size_t last = text.find_last_not_of('0');
    text.resize(text[last] == '.' ? last + 2 : last + 1);
    return text;
}

// --- parameters

std::string vn_expParameterText(const VN_ExpArgNode *arg, __VN_Elem *elem)
{
    // A custom value is known by its own name and not by its type, so it is handled before the
    // dictionary is asked.
    if (arg->fcvType == VN_FCV_CUSTOM_VALUE)
        return arg->name ? vn_expCustomWord(arg->name) : "";
    if (arg->fcvType == 0)
        return "";

    const std::string name = VN_attdictGetNameFromFcurve(&VN_ATD, arg->fcvType);
    if (arg->chapter != chapters::models)
        return name;

    // The meaning of access depends on the type. For weights, "first" is a number that is added to
    // the name, such as "_3", and -1 adds nothing.
    const std::string number = arg->access.first != -1 ? "_" + std::to_string(arg->access.first) : "";
    const bool weights = arg->fcvType == VN_FCV_CLUSTER_WEIGHTS;
    if (arg->fcvType == VN_FCV_SHAPE_WEIGHTS)
        return name + number;
    // Cluster parameters also carry the word of the cluster that access.second selects, and
    // weights have their number after it. The element is needed to find the cluster, so it is
    // looked up in the current dictionary if the caller gave none. A cluster that is not found
    // leaves its word empty.
    if (weights || arg->fcvType == VN_FCV_CLUSTER_INTERPOLATION) {
        if (!elem)
            elem = VN_elemdictGetElem(vn_currentDict(), arg->chapter, arg->elemIndex);
        const kluster *cluster = elem ? VN_edGetClusterFromModel(elem, arg->access.second) : nullptr;
        return name + "_" + (cluster ? vn_expClusterWord(cluster) : "") + (weights ? number : "");
    }
    // For the remaining parameters of models, "first" is a choice and no number: 1 puts "G."
    // before the name.
    return arg->access.first == 1 ? "G." + name : name;
}

char *VN_expGetFtypeName(VN_ExpArgNode *arg, __VN_Elem *elem)
{
    // The string ends with this statement, so the caller gets a copy that it owns.
    return stringCopy(vn_expParameterText(arg, elem).c_str());
}

static std::string elementText(const VN_ExpArgNode *arg)
{
    // For cameras and lights the stored index is converted first, since the dictionary is asked
    // for the index of the element.
    const int index = arg->chapter == chapters::cameras  ? VN_edGetCamFromCamInt(arg->elemIndex)
                      : arg->chapter == chapters::lights ? VN_edGetLigFromLigInt(arg->elemIndex)
                                                         : arg->elemIndex;
    const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), arg->chapter, index);
    const VN_DbListNode *names = elem ? elem->listNode : nullptr;
    if (!names || !names->name)
        return "";
    // With the prefix "a" the name "ball" becomes "a-ball"; a null or empty prefix adds no dash.
    return (names->prefix && *names->prefix ? std::string(names->prefix) + "-" : "") + names->name;
}

// --- trees

namespace
{
// Walks a tree recursively and collects its text. Whole words go through word(), which adds the
// blank, while pieces that must touch what follows, such as a sign, are added to the text
// directly. The text is never cleared, so a Printer serves for one print().
class Printer
{
  public:
    Printer(const VN_Expression *source, VN_ArgType argForm, VN_ExprVarType variableForm,
            const std::string &ofOwnValue)
        : expression(source), args(argForm), vars(variableForm), ownValue(ofOwnValue)
    {
        // Without a target the number stays -1, and arguments are then written by their own
        // numbers.
        if (const VN_ExpArgNode *arg = vn_expTargetOf(source))
            target = arg->argNumber;
    }

    std::string print(const expr_node *node)
    {
        write(node);
        endWithoutBlank();
        return text;
    }

  private:
    void word(const std::string &piece) { text += piece + " "; }

    void endWithoutBlank()
    {
        while (!text.empty() && text.back() == ' ')
            text.pop_back();
    }

    void write(const expr_node *node)
    {
        // Parentheses are a flag of the node. Precedences are not compared here, so a tree whose
        // shape needs parentheses must have the flag, or its text would parse to another tree.
        const bool parentheses = node->type & vn_expnodeParentheses;
        const int type = VN_expGetOper(node);
        if (parentheses)
            word("(");
        if (node->leaf) {
            write(node->leaf);
        } else {
            // Signs come before the operand without a blank, as in "-2". The table has an empty
            // text for both, so the operator step below adds nothing for them.
            text += type == VN_EXPNODE_NEG ? "-" : type == VN_EXPNODE_NOT ? "!" : "";
            if (node->left)
                write(node->left);
            if (*vn_expOperators[type].text)
                word(vn_expOperators[type].text);
            if (node->right)
                write(node->right);
        }
        if (parentheses)
            word(")");
    }

    void write(const VN_ExpNopNode *leaf)
    {
        switch (leaf->kind) {
        case VN_EXPNOP_INT:
            return word(std::to_string(leaf->data.i));
        case VN_EXPNOP_FLOAT:
            return word(realText(leaf->data.f));
        case VN_EXPNOP_TEXT:
            return word("\"" + std::string(leaf->data.text) + "\"");
        case VN_EXPNOP_ENUM:
            return word(codeOf(leaf->data.pair));
        case VN_EXPNOP_RELATION:
            return word(VN_reldictGetRelName(&VN_RD, leaf->data.i));
        case VN_EXPNOP_RANDOM:
            return write(*leaf->data.random);
        case VN_EXPNOP_ARG:
        case VN_EXPNOP_NAMED_ARG:
            return write(leaf->data.arg);
        case VN_EXPNOP_CALL:
            return write(*leaf->data.call);
        case VN_EXPNOP_VARIABLE:
            return writeVariable(leaf->data.text);
        case VN_EXPNOP_CHANNEL:
            return writeChannel(leaf->data.pair);
        // The remaining kinds, such as the current frame or PI, carry no data and are found in the
        // word table by their kind alone.
        default:
            return word(nameOf(leaf->kind, /*randomKind=*/0));
        }
    }

    static const char *codeOf(const int32_t pair[2])
    {
        // The pair is an enumeration and a value in it; -1 as the enumeration stands for "ALL".
        const char *code = pair[0] == -1 ? "ALL" : VN_enmdictEnumCodeGetByValue(&VN_EVD, pair[0], pair[1]);
        return code ? code : "";
    }

    static const char *nameOf(int leaf, int randomKind)
    {
        // All random functions share one leaf kind, so the second number is needed to tell
        // "randBool" from "rand_0_1".
        for (const vn_ExpWord &row : vn_expWords)
            if (row.leaf == leaf && row.randomKind == randomKind)
                return row.name;
        return "";
    }

    void write(const VN_ExpRandFctNode &random)
    {
        word(std::string(nameOf(VN_EXPNOP_RANDOM, random.kind)) + "(");
        // A negative seed means that there is none, and a blank takes its place. An integer range
        // with seed 7, min 0 and range 10 gives "RAND( 7, 0, 10 )".
        text += random.seed >= 0 ? std::to_string(random.seed) : " ";
        if (random.kind == VN_EXPRANDOM_RANGE) {
            // The node holds the width of the range, while the text has its upper end.
            const float max = random.min + random.range;
            const auto number = [&](float value) {
                return random.isReal ? realText(value) : std::to_string(int64_t(value));
            };
            word(", " + number(random.min) + ",");
            text += number(max);
        }
        word(" )");
    }

    void write(const VN_ExpArgNode *arg)
    {
        // Both tests are needed: the argument must be what the expression drives, and its text
        // must equal the target's, before the given value may replace it.
        if (!ownValue.empty() && vn_expDrives(expression, arg) &&
            vn_expParameterText(arg) == vn_expParameterText(vn_expTargetOf(expression)))
            return word(ownValue);
        // Models are written without a kind. For others it comes first, and as it already ends
        // with a blank it is added directly, giving "CAM arg1." and then the parameter.
        if (arg->chapter != chapters::models) {
            char kind[vn_expKindSize];
            VN_getObjTypeFromChapid(arg->chapter, kind);
            text += kind;
        }
        word(nameOf(arg) + "." + vn_expParameterText(arg));
    }

    std::string nameOf(const VN_ExpArgNode *arg) const
    {
        // "this" goes before everything else, whatever form the caller chose for the arguments.
        if (arg->isThis)
            return "this";
        if (args == VN_ARGTYPE_ELEMENT)
            return elementText(arg);
        return arg->argNumber == target ? "ret_el" : "arg" + std::to_string(arg->argNumber);
    }

    void write(const VN_ExpFctNode &call)
    {
        word(vn_expFunctions[call.function].name + std::string("("));
        for (int i = 0; i < call.nbArgs; ++i) {
            if (i > 0) {
                // The argument before has left a blank, which is removed so that the comma follows
                // directly, as in "1, 2".
                endWithoutBlank();
                word(",");
            }
            write(call.args[i]);
        }
        word(")");
    }

    void writeVariable(const char *name)
    {
        if (vars == VN_EXPRVAR_NAME)
            return word(name);
        // The variable's formula follows its name, as in "[A=]2 * 3". Variables within it are
        // expanded in the same way, and a name without a formula gives "?".
        text += "[" + std::string(name) + "=]";
        const expr_node *tree = vn_expVariable(expression, name);
        tree ? write(tree) : word("?");
    }

    void writeChannel(const int32_t pair[2])
    {
        // The two names are released here after use. They start as null, which free() accepts, in
        // case no name is set.
        char *driver = nullptr, *dof = nullptr;
        VN_chnGetDriverAndDofNames(pair[0], pair[1], &driver, &dof);
        word("CHN " + std::string(driver ? driver : "") + "." + (dof ? dof : ""));
        free(driver);
        free(dof);
    }

    const VN_Expression *const expression;
    const VN_ArgType args;
    const VN_ExprVarType vars;
    const std::string ownValue;
    int target = -1; // number of the target
    std::string text;
};
} // namespace

std::string vn_expText(const VN_Expression *expression, const expr_node *node, VN_ArgType args,
                       VN_ExprVarType vars, const std::string &ownValue)
{
    return node ? Printer(expression, args, vars, ownValue).print(node) : "";
}

char *VN_getExprNodeFormat(VN_Expression *expression, expr_node *node, VN_ArgType args, VN_ExprVarType vars)
{
    // Unlike vn_expText(), which gives an empty text, this returns null for a missing node.
    return node ? stringCopy(vn_expText(expression, node, args, vars).c_str()) : nullptr;
}

char *VN_getCompleteExprFormat(VN_Expression *expression, char **target, int *nbVars, VN_ExpVarDef **vars,
                               VN_ArgType args, VN_ExprVarType varForm)
{
    const auto textOf = [=](expr_node *node) {
        return VN_getExprNodeFormat(expression, node, args, varForm);
    };
    // The variables are given only if both pointers are set. The names and texts in the array are
    // copies, so the caller owns them along with the array, which is null if there are no
    // variables.
    if (nbVars && vars) {
        *nbVars = expression->nbVars;
        *vars = *nbVars > 0 ? newArray<VN_ExpVarDef>(*nbVars) : nullptr;
        for (int i = 0; *vars && i < *nbVars; ++i)
            (*vars)[i] = {stringCopy(expression->vars[i].name), textOf(expression->vars[i].tree)};
    }
    if (target)
        *target = textOf(expression->root ? expression->root->left : nullptr);
    // The target is not part of this text; a caller gets it through its own pointer.
    return textOf(vn_expSourceOf(expression));
}

void VN_expPrint(VN_Expression *expression)
{
    // Prints from the root, so the target and the assignment are included, with the names of
    // elements instead of numbers.
    fprintf(stderr, "EXPRESSION:\n%s\n",
            vn_expText(expression, expression->root, VN_ARGTYPE_ELEMENT).c_str());
}
