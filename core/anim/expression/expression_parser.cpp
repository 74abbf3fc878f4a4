// Parses formulas into trees. Operators are grouped by precedence and from the left; signs bind tightest.

#include "core/anim/expression_parse.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/anim/expression/expression_element.h"
#include "core/anim/expression/expression_functions.h"
#include "core/anim/expression/expression_words.h"
#include "core/channel/channel.h"
#include "core/database/attdict.h"
#include "core/system/text.h"

int vn_expNewObjectsOnly = 0;
// Shared by all parses: each one clears it first, and a later one replaces the message of an
// earlier one.
static std::string lastMessage;

// Null, an empty text and one of spaces and tabs are equally blank.
static bool isBlank(const char *text)
{
    return !text || text[strspn(text, " \t")] == 0;
}

namespace
{
// A recursive descent parser that looks one token ahead. Its functions start with `token` as the
// first token of their part and leave it on the first one behind. A null tree means that refuse()
// has noted the reason, and callers pass it up until the parse ends. An object reads one formula,
// through either variable() or statement(), and the formula must outlive it and its fault, which
// points into the text.
class Parser
{
  public:
    // variables: those that the formula may use; null: it is the formula of a variable itself.
    Parser(const char *formula, const VN_ExpVarDef *variables, int nbVariables, vn_ExpNames *elementNames)
        : lexer(formula), token(lexer.next()), vars(variables), nbVars(nbVariables), names(elementNames)
    {
    }

    // Null: fault() has the reason.
    vn_ExpTree variable() { return complete(operand(0)); }

    vn_ExpTree statement()
    {
        vn_ExpTree target;
        int assignment = VN_EXPNODE_ASSIGN;
        // A formula may start with "=" and then has no target; its node gets a null one.
        if (!isOperator(VN_EXPNODE_ASSIGN)) {
            target = parameter(vn_ExpRole::Target);
            assignment = token.kind == VN_EXPTOKEN_OPERATOR ? token.number : 0;
            // If parameter() has failed, its own message stays, since refuse() ignores the second
            // one.
            if (!target || assignment < VN_EXPNODE_ASSIGN || assignment > VN_EXPNODE_DIV_ASSIGN)
                return syntaxError();
        }
        readToken();

        vn_ExpTree source = complete(operand(0));
        return source ? vn_expNewNode(assignment, std::move(target), std::move(source)) : nullptr;
    }

    const vn_ExpFault &fault() const { return failure; }

  private:
    // Only the first message is kept.
    vn_ExpTree refuse(const char *message, std::string_view location)
    {
        // Callers may refuse again on the way up, so the first message is the one closest to the
        // cause.
        if (!failure.message)
            failure = {message, location};
        return nullptr;
    }

    vn_ExpTree syntaxError() { return refuse("syntax error", token.text); }

    void readToken() { token = lexer.next(); }
    bool isOperator(int type) const { return token.kind == VN_EXPTOKEN_OPERATOR && token.number == type; }

    // Steps over the symbol if it is there; otherwise the token stays and the fault is noted.
    bool expectSymbol(char symbol)
    {
        if (token.kind != VN_EXPTOKEN_SYMBOL || token.number != symbol) {
            syntaxError();
            return false;
        }
        readToken();
        return true;
    }

    // Tokens left over behind a valid tree are a fault, as in "1 2" or "(1))".
    vn_ExpTree complete(vn_ExpTree tree)
    {
        return tree && token.kind != VN_EXPTOKEN_END ? syntaxError() : std::move(tree);
    }

    // Parses an operand with all following operators that bind tighter than `precedence`
    vn_ExpTree operand(int precedence)
    {
        // In "a - b - c" the inner call for "b" gets the precedence of "-" and stops at the second
        // "-", which isn't higher. The loop then makes (a - b) - c. An operator that binds tighter
        // is taken by the inner call and becomes part of the right side. Operators with precedence
        // 0 or less end the expression.
        vn_ExpTree tree = deeper(&Parser::prefixed);
        while (tree && token.kind == VN_EXPTOKEN_OPERATOR &&
               vn_expOperators[token.number].precedence > precedence) {
            // The height of the left side must be saved, because parsing the right side overwrites
            // it.
            const int type = token.number, left = height;
            readToken();
            vn_ExpTree right = operand(vn_expOperators[type].precedence);
            tree = right ? withHeightAbove(std::max(left, height),
                                           vn_expNewNode(type, std::move(tree), std::move(right)))
                         : nullptr;
        }
        return tree;
    }

    vn_ExpTree prefixed()
    {
        // A plus sign leaves no node, so "+x" is the tree of "x".
        if (isOperator(VN_EXPNODE_ADD)) {
            readToken();
            return deeper(&Parser::prefixed);
        }
        if (!isOperator(VN_EXPNODE_SUB) && !isOperator(VN_EXPNODE_NOT))
            return primary();

        const bool minus = isOperator(VN_EXPNODE_SUB);
        readToken();
        // Reads one signed operand rather than a whole expression, so "-a * b" is (-a) * b.
        vn_ExpTree tree = deeper(&Parser::prefixed);
        // "-5" becomes a leaf with -5 and "- -5" one with 5; a NEG node is made for other
        // operands.
        if (!tree || (minus && negate(tree.get())))
            return tree;
        return withHeightAbove(
            height, vn_expNewNode(minus ? VN_EXPNODE_NEG : VN_EXPNODE_NOT, std::move(tree), nullptr));
    }

    // Limits the depth, since functions that walk a tree are recursive at each level, and this parser at each
    // parenthesis.
    vn_ExpTree deeper(vn_ExpTree (Parser::*read)())
    {
        // `depth` isn't lowered again here, because the refusal ends the whole parse.
        if (++depth > vn_expDeepest)
            return refuse("yacc stack overflow", token.text);
        vn_ExpTree tree = (this->*read)();
        --depth;
        return tree;
    }

    // `depth` alone isn't enough: "1+2+3" is built in a loop without nesting, yet its tree grows
    // by a level with each operator. The leaves have height 1, "1+2" has 2, and the whole has 3.
    // Parentheses add depth but no height.
    vn_ExpTree withHeightAbove(int highest, vn_ExpTree tree)
    {
        height = highest + 1;
        return height > vn_expDeepest ? refuse("yacc stack overflow", token.text) : std::move(tree);
    }

    // Applies the sign to a number itself.
    static bool negate(expr_node *node)
    {
        // -1 stands for what isn't a bare leaf. That includes a number in parentheses, whose type
        // carries an extra flag, so "-(5)" gets a NEG node. Numbers of the lexer lie between 0 and
        // INT_MAX, so their sign can change without overflow.
        const int kind = node->type == VN_EXPNODE_LEAF ? node->leaf->kind : -1;
        if (kind == VN_EXPNOP_INT)
            node->leaf->data.i = -node->leaf->data.i;
        else if (kind == VN_EXPNOP_FLOAT)
            node->leaf->data.f = -node->leaf->data.f;
        return kind == VN_EXPNOP_INT || kind == VN_EXPNOP_FLOAT;
    }

    // Channels are matched by element and parameter name together, the other kinds by the element
    // alone. "this" counts as an element while VN_queryMode is on.
    bool exists(VN_ChapKind kind, const vn_ExpToken &parameter) const
    {
        int driver, dof;
        const std::string element(parameter.element);
        return kind == VN_CHAP_SETUP_CHANNELS
                   ? VN_chnMatchNames(element.c_str(), std::string(parameter.name).c_str(), &driver, &dof)
                   : (VN_queryMode && element == "this") || vn_expFindElement(VN_cid.id[kind], element) >= 0;
    }

    // "ball.etrnx-wheel.etrnx" and "5-ball.etrnx" are differences, unless an element has this name.
    void cutDifference(VN_ChapKind kind)
    {
        // If elements needn't exist, there is nothing to decide by, and "5-ball.etrnx" stays a
        // parameter of the element "5-ball".
        if (token.kind != VN_EXPTOKEN_PARAMETER || !names->elementsMustExist || exists(kind, token))
            return;
        // Tries the dashes from the right, so the longest known first part wins and an element
        // such as "T-1" keeps its dash. If no part is known, the token stays whole and the message
        // is about the full name.
        for (size_t dash = token.text.rfind('-'); dash != token.text.npos && dash > 0;
             dash = token.text.rfind('-', dash - 1)) {
            // cut() moves the lexer even if the part turns out to be unknown, so each attempt
            // works on a copy.
            vn_ExpLexer after = lexer;
            const vn_ExpToken first = after.cut(token, dash);
            // "5-ball.etrnx" is cut at 1, and the number "5" is accepted without a lookup. A
            // parameter needs an existing element, and a plain name must be a variable with a
            // text.
            const bool isKnown = first.kind == VN_EXPTOKEN_PARAMETER ? exists(kind, first)
                                 : first.kind == VN_EXPTOKEN_NAME
                                     ? isVariable(std::string(first.name))
                                     : first.kind == VN_EXPTOKEN_INT || first.kind == VN_EXPTOKEN_REAL ||
                                           first.kind == VN_EXPTOKEN_WORD;
            if (isKnown) {
                lexer = after;
                token = first;
                return;
            }
        }
    }

    vn_ExpTree primary()
    {
        // Right for a single leaf; operators, signs and calls raise it through withHeightAbove().
        height = 1;
        // Must come before the switch, since a cut can change the kind of the token.
        cutDifference(VN_CHAP_MODELS);
        switch (token.kind) {
        case VN_EXPTOKEN_SYMBOL:
            // Refuses symbols other than "(", among them the one with number 0 that stands for a
            // token that is too long.
            return inParentheses();
        case VN_EXPTOKEN_INT:
            return leaf(VN_EXPNOP_INT, [&](VN_ExpNopNode *newLeaf) { newLeaf->data.i = token.number; });
        case VN_EXPTOKEN_REAL:
            return leaf(VN_EXPNOP_FLOAT, [&](VN_ExpNopNode *newLeaf) { newLeaf->data.f = token.real; });
        case VN_EXPTOKEN_TEXT:
            return leaf(VN_EXPNOP_TEXT, [&](VN_ExpNopNode *newLeaf) { setText(newLeaf, token.name); });
        case VN_EXPTOKEN_RELATION:
            return leaf(VN_EXPNOP_RELATION, [&](VN_ExpNopNode *newLeaf) { newLeaf->data.i = token.number; });
        case VN_EXPTOKEN_WORD:
            return word(vn_expWords[token.number]);
        case VN_EXPTOKEN_NAME:
            return nameOrCall();
        case VN_EXPTOKEN_ENUM:
        case VN_EXPTOKEN_PARAMETER:
            return parameter(nbOpenCalls > 0 ? vn_ExpRole::Argument : vn_ExpRole::Source);
        default:
            // The formula has ended, or an operator stands where an operand should.
            return syntaxError();
        }
    }

    static void setText(VN_ExpNopNode *leaf, std::string_view text)
    {
        // The view isn't terminated, so a terminated copy is passed, which lasts for this call.
        VN_strSet(&leaf->data.text, std::string(text).c_str());
    }

    template <class Fill>
    vn_ExpTree leaf(int kind, Fill fill)
    {
        vn_ExpTree tree = vn_expNewLeaf(kind);
        // The fill functions read `token` by reference, so they must run before the next one is
        // read.
        fill(tree->leaf);
        readToken();
        return tree;
    }

    vn_ExpTree inParentheses()
    {
        if (!expectSymbol('('))
            return nullptr;
        vn_ExpTree tree = operand(0);
        if (!tree || !expectSymbol(')'))
            return nullptr;
        // The flag is added to the type, so a comparison with a plain node type no longer matches;
        // negate() depends on this.
        tree->type |= vn_expnodeParentheses;
        return tree;
    }

    // The kind of an element may stand before it: "CAM main.fov". Without an element, this word is an enumerated value.
    vn_ExpTree parameter(vn_ExpRole role)
    {
        VN_ChapKind kind = VN_CHAP_MODELS;
        if (token.kind == VN_EXPTOKEN_ENUM) {
            // Kept because the next token must be seen before the meaning of this one is clear.
            const vn_ExpToken value = token;
            readToken();
            // The value has been read already, so the tree can be returned as it is. A target
            // can't be a value and goes on to the checks below.
            if (token.kind != VN_EXPTOKEN_PARAMETER && role != vn_ExpRole::Target)
                return enumeration(value);

            const char *code = VN_enmdictEnumCodeGetByValue(&VN_EVD, value.pair[0], value.pair[1]);
            const int chapterKind = code ? vn_expChapterKind(code) : -1;
            if (chapterKind < 0)
                return refuse(code ? "Invalid Chapter Id" : "", value.text);
            kind = VN_ChapKind(chapterKind);
            // primary() saw the word for the kind and not the parameter, so the cut happens here,
            // among elements of that kind. In "CAM main.fov-1.0" it leaves "main.fov" if there is
            // such a camera. A target is never a difference.
            if (role != vn_ExpRole::Target)
                cutDifference(kind);
        }
        if (token.kind != VN_EXPTOKEN_PARAMETER)
            return syntaxError();

        vn_ExpFault wrong;
        vn_ExpTree tree = vn_expReadParameter(token, kind, role, names, &wrong);
        if (!tree)
            return refuse(wrong.message, wrong.location);
        readToken();
        return tree;
    }

    static vn_ExpTree enumeration(const vn_ExpToken &value)
    {
        vn_ExpTree tree = vn_expNewLeaf(VN_EXPNOP_ENUM);
        std::copy_n(value.pair, 2, tree->leaf->data.pair);
        return tree;
    }

    vn_ExpTree word(const vn_ExpWord &row)
    {
        // `row` refers to the table and not to the token, so it stays valid when the token is
        // replaced.
        readToken();
        vn_ExpTree tree = vn_expNewLeaf(row.leaf);
        return row.leaf != VN_EXPNOP_RANDOM || random(row.randomKind, tree->leaf->data.random)
                   ? std::move(tree)
                   : nullptr;
    }

    // Parses "randBool( 7 )" or "RAND( , 0.0 , 1.5 )"
    bool random(int kind, VN_ExpRandFctNode *value)
    {
        *value = {kind,      nbRandom++, /*seed=*/-1, /*isReal=*/kind == VN_EXPRANDOM_UNIT,
                  /*min=*/0, /*range=*/1};
        // The calls are numbered from 0 in the order in which the formula has them. The seed stays
        // -1 unless a whole number follows; a negative one is a syntax error, because "-" stands
        // alone.
        if (!expectSymbol('('))
            return false;
        if (isOperator(VN_EXPNODE_SUB)) { // "-" means no seed
            readToken();
        } else if (token.kind == VN_EXPTOKEN_INT) {
            value->seed = token.number;
            readToken();
        }
        // "randBool( 7 )" has seed 7 and ends here. "RAND( , 0.0 , 1.5 )" has no seed and goes on
        // to its bounds, which give min 0 and range 1.5.
        return (kind != VN_EXPRANDOM_RANGE || (expectSymbol(',') && range(value))) && expectSymbol(')');
    }

    bool range(VN_ExpRandFctNode *value)
    {
        double bounds[2];
        bool real[2];
        if (!bound(&bounds[0], &real[0]) || !expectSymbol(',') || !bound(&bounds[1], &real[1]))
            return false;

        value->isReal = real[0];
        value->min = float(bounds[0]);
        // Whole bounds are subtracted as doubles, which hold them exactly. As floats, 16777217 and
        // 16777216 would be equal and the range 0 instead of 1.
        value->range = real[0] ? float(bounds[1]) - float(bounds[0]) : float(bounds[1] - bounds[0]);
        // Bounds must be both whole or both real: "0 , 1.5" is refused.
        if (real[0] != real[1])
            syntaxError();
        return real[0] == real[1];
    }

    bool bound(double *value, bool *real)
    {
        // Bounds are plain numbers and not trees, so the sign is handled here, and there can be
        // just one.
        const bool minus = isOperator(VN_EXPNODE_SUB);
        if (minus || isOperator(VN_EXPNODE_ADD))
            readToken();
        *real = token.kind == VN_EXPTOKEN_REAL;
        if (!*real && token.kind != VN_EXPTOKEN_INT) {
            syntaxError();
            return false;
        }
        *value = (minus ? -1 : 1) * (*real ? double(token.real) : double(token.number));
        readToken();
        return true;
    }

    vn_ExpTree nameOrCall()
    {
        const vn_ExpToken name = token;
        const std::string text(name.name);
        // Looked up before the parenthesis is checked, so that a function without arguments gets a
        // message of its own.
        const int function = vn_expFindFunction(text.c_str());
        readToken();
        if (token.kind != VN_EXPTOKEN_SYMBOL || token.number != '(') {
            if (function >= 0)
                return refuse("Incomplete function. Argument(s) missing.", name.text);
            // Null `vars` marks the formula of a variable, which can't use other variables.
            if (!vars)
                return refuse("Cannot use a variable within a variable.", name.text);
            if (!isVariable(text))
                return refuse("Variable not defined or empty", name.text);
            vn_ExpTree tree = vn_expNewLeaf(VN_EXPNOP_VARIABLE);
            setText(tree->leaf, text);
            return tree;
        }

        vn_ExpTree tree = vn_expNewLeaf(VN_EXPNOP_CALL);
        VN_ExpFctNode *call = tree->leaf->data.call;
        int highest = 0;
        // Parameters inside a call get the role Argument. This is a count and not a flag because
        // calls nest: in "f(g(a.x), b.x)" it is still 1 at "b.x".
        ++nbOpenCalls;
        do {
            // Steps over "(" the first time and over a comma after that. Each must be followed by
            // an operand, so "f()" is a syntax error.
            readToken();
            vn_ExpTree argument = operand(0);
            if (!argument)
                return nullptr;
            vn_expAddArgument(call, std::move(argument));
            // Read after each argument, since the next one overwrites `height`.
            highest = std::max(highest, height);
        } while (token.kind == VN_EXPTOKEN_SYMBOL && token.number == ',');
        --nbOpenCalls;
        if (!expectSymbol(')'))
            return nullptr;

        // Checked after the arguments, so a fault inside them is reported first.
        if (function < 0)
            return refuse("Unknown function", name.text);
        if (!vn_expFunctions[function].takes(call->nbArgs))
            return refuse("The number of arguments doesn't match.", name.text);
        call->function = function;
        return withHeightAbove(highest, std::move(tree));
    }

    bool isVariable(const std::string &name) const
    {
        // A variable with a blank text counts as undefined, because parse() skips it and adds no
        // tree for it.
        return vars && std::any_of(vars, vars + nbVars, [&](const VN_ExpVarDef &var) {
                   return name == var.name && !isBlank(var.text);
               });
    }

    // Must be declared before `token`, whose initializer already reads from it.
    vn_ExpLexer lexer;
    vn_ExpToken token; // the next token
    const VN_ExpVarDef *const vars;
    const int nbVars;
    vn_ExpNames *const names;
    vn_ExpFault failure;
    int depth = 0;
    int height = 0; // height of the tree that was made last
    int nbRandom = 0, nbOpenCalls = 0;
};
} // namespace

// Returns the place of the fault in the text, or null.
static const char *parseVariable(const VN_ExpVarDef &var, vn_ExpNames *names, vn_ExpTree *tree)
{
    // The body of an expression in a file ends with the word "return".
    if (!var.name || !vn_expIsWord(var.name) || strncmp(var.name, "return", 6) == 0) {
        // The name isn't part of the text, so the fault is placed at the start of the text. The
        // test covers names that merely begin with "return", such as "returned".
        lastMessage = "syntax error";
        return var.text;
    }

    Parser parser(var.text, nullptr, 0, names);
    *tree = parser.variable();
    if (*tree)
        return nullptr;
    lastMessage = parser.fault().message;
    // Tokens are views, so this points into var.text itself.
    return parser.fault().location.data();
}

// Adds all parts that are valid to the expression, and returns the place of the first fault like VN_validCustomExpress.
static const char *parse(const char *text, const VN_ExpVarDef *vars, int nbVars, vn_ExpNames names,
                         VN_Expression *expression, int *failed)
{
    // Stands in for missing variables, since null would make the parser treat the formula as that
    // of a variable and give the wrong message.
    static const VN_ExpVarDef none = {};
    lastMessage.clear();
    // The caller's index is the loop counter itself, so an early return leaves it at the faulty
    // variable. It is -1 if the fault is in the formula or there is none.
    for (*failed = 0; *failed < nbVars; ++*failed) {
        if (isBlank(vars[*failed].text))
            continue;
        vn_ExpTree tree;
        if (const char *location = parseVariable(vars[*failed], &names, &tree))
            return location;
        vn_expAddVariable(expression, vars[*failed].name, std::move(tree));
    }

    *failed = -1;
    Parser parser(text ? text : "", vars ? vars : &none, nbVars, &names);
    // The expression takes over the tree; the root is null if the statement was refused.
    expression->root = parser.statement().release();
    if (expression->root)
        return nullptr;
    lastMessage = parser.fault().message;
    return parser.fault().location.data();
}

const char *VN_validCustomExpress(const char *text, VN_ExpVarDef *vars, int nbVars, int *failed,
                                  int elementsMustExist)
{
    VN_Expression parsed = {};
    int variable;
    // The place found lies in the caller's texts and not in the parsed data, so it outlives the
    // disposal below. `failed` tells which text it belongs to and may be null.
    const char *location =
        parse(text, vars, nbVars, {elementsMustExist != 0, /*argNames=*/nullptr, /*nextNumber=*/0}, &parsed,
              failed ? failed : &variable);
    VN_expressDataDispose(&parsed);
    return location;
}

void VN_genCusExprParsingTree(const char *text, VN_ExpVarDef *vars, int nbVars, VN_Expression **expression,
                              int elementsMustExist, const char **argNames)
{
    int variable;
    *expression = vn_expNew();
    // The place of a fault is dropped here. The caller still gets an expression, with the
    // variables that came before the fault, and can ask VN_expGetParsingErrorMsg() for the reason.
    parse(text, vars, nbVars, {elementsMustExist != 0, argNames, /*nextNumber=*/0}, *expression, &variable);
}

const char *VN_expGetParsingErrorMsg()
{
    // Empty after a successful parse. The pointer holds until the next parse changes the message.
    return lastMessage.c_str();
}

int VN_expValidString(const char *text)
{
    // Asks the lexer itself, so the rules are those for quoted texts in formulas: "wheel-1.2"
    // passes, while an empty text or "two words" doesn't. The quotes count toward the limit of
    // 199, so 198 characters are too many. The text must not be null.
    const std::string quoted = '"' + std::string(text) + '"';
    return vn_ExpLexer(quoted.c_str()).next().kind == VN_EXPTOKEN_TEXT;
}

void VN_expCheckNewObjOnly(int on)
{
    // Parsing doesn't reset this, so it stays on for later formulas until it is set again.
    vn_expNewObjectsOnly = on;
}
