// Expressions in files. They are written like functions of the elements that they read, and are connected with these
// when the scene is loaded.

#include <string.h>

#include <string>
#include <vector>

#include "core/anim/expression/expression_element.h"
#include "core/anim/expression/expression_text.h"
#include "core/anim/expression/expression_words.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict/relation_words.h"
#include "core/system/tokens.h"

// MOD etrnx ret_el
//     (
//        arg1
//     )
//  {
//     A = arg1.rotz ;
//     return( 2 * A );
//  }

// --- writing

static std::string textOf(const VN_Expression *expression, const expr_node *node)
{
    // VN_ARGTYPE_NUMBER writes parameters with "ret_el" or "arg2" in place of the element's name,
    // so the text of the record does not depend on what the elements of a scene are called.
    return vn_expText(expression, node, VN_ARGTYPE_NUMBER);
}

// "ball.etrnx += 2" is written as "ball.etrnx + ( 2 )", since the returned value replaces the parameter.
static std::string returnedText(const VN_Expression *expression)
{
    // The source is the formula without its target, so for a plain "=" it already is all that the
    // record returns.
    const std::string source = textOf(expression, vn_expSourceOf(expression));
    const int type = expression->root ? VN_expGetOper(expression->root) : 0;
    if (!vn_expTargetOf(expression) || type == VN_EXPNODE_ASSIGN)
        return source;
    // The first character of the assignment's text is the operator to apply, "*" for "*=". The
    // parentheses keep the source together as one operand: "*= 1 + 2" has to become "* ( 1 + 2 )",
    // since "*" binds tighter than "+".
    return textOf(expression, expression->root->left) + " " + vn_expOperators[type].text[0] + " ( " + source +
           " )";
}

int VN_expressionWrite(FILE *file, VN_Expression *expression)
{
    if (!file)
        return 0;

    // The record starts with the kind and the parameter of the target. Without a target both still
    // have to be there, because RecordReader::read() takes the first two words for them, so a
    // model's X translation stands in.
    const VN_ExpArgNode *target = vn_expTargetOf(expression);
    char kind[vn_expKindSize] = "MOD ";
    if (target)
        VN_getObjTypeFromChapid(target->chapter, kind);
    fprintf(file, "%s %s ret_el \n    ( \n", kind,
            target ? vn_expParameterText(target).c_str() : VN_fcvGetNameFromType(VN_FCV_MODEL_TRANSLATION_X));

    // Lists what the formula reads, apart from arguments with the target's number, which the
    // printer writes as "ret_el". The blank after each name makes the comma a word of its own,
    // which readNames() drops.
    std::string names;
    vn_expEachArgument(expression, [&](const VN_ExpArgNode *arg) {
        if (!target || arg->argNumber != target->argNumber)
            names += (names.empty() ? "" : ", \n") + ("       arg" + std::to_string(arg->argNumber)) + " ";
    });
    fprintf(file, "%s%s    ) \n{ \n", names.c_str(), names.empty() ? "" : "\n");

    // Variables come before the return, since readBody() stops there. The blank before ";" matters
    // too: the reader ends a variable's text only at a word that is exactly ";".
    for (int i = 0; i < expression->nbVars; ++i)
        fprintf(file, "    %s = %s ; \n", expression->vars[i].name,
                textOf(expression, expression->vars[i].tree).c_str());
    fprintf(file, "    return( %s ); \n} \n", returnedText(expression).c_str());
    return 1;
}

// --- reading

namespace
{
// Functions return false if the file ends within the record.
class RecordReader
{
  public:
    explicit RecordReader(FILE *stream) : file(stream) {}

    // Takes the parts in the order of the file and stops at the first that fails. The words "MOD"
    // and "etrnx" give the formula the beginning "MOD ret_el.etrnx = ", to which readReturned()
    // adds the returned text.
    bool read()
    {
        std::string kind, parameter;
        if (!word(&kind) || !word(&parameter))
            return false;
        formula = kind + " ret_el." + parameter + " = ";
        return VN_fileTokenReach(file, "(", ';') && readNames() && VN_fileTokenReach(file, "{", ';') &&
               readBody();
    }

    VN_Expression *parse()
    {
        // These records only point into the strings of "variables", so the loop has to go by
        // reference, and the strings must stay unchanged until parsing is done.
        std::vector<VN_ExpVarDef> vars;
        for (auto &[name, text] : variables)
            vars.push_back({name.data(), text.data()});
        // "ret_el" stands first and the arguments follow in the order of the record, in line with
        // connect(), where number 0 is the target and number 1 the first argument. A null ends the
        // list.
        std::vector<const char *> names = {"ret_el"};
        for (const std::string &name : arguments)
            names.push_back(name.c_str());
        names.push_back(nullptr);

        const int count = int(vars.size());
        VN_Expression *expression = nullptr;
        // The tree is built only if the check returns 0; otherwise the result stays null. Elements
        // need not exist, since "ret_el" and "arg1" are placeholders until connect() sets the real
        // ones.
        if (!VN_validCustomExpress(formula.c_str(), vars.data(), count, nullptr, /*elementsMustExist=*/0))
            VN_genCusExprParsingTree(formula.c_str(), vars.data(), count, &expression,
                                     /*elementsMustExist=*/0, names.data());
        return expression;
    }

  private:
    bool word(std::string *text)
    {
        // Every word passes through the same VN_dbInToken, so it is copied before the next one is
        // read.
        const bool more = VN_fileTokenRead(file);
        *text = VN_dbInToken;
        return more;
    }

    bool readNames()
    {
        std::string name;
        while (word(&name)) {
            if (name == ")")
                return true;
            // "arg1," and "arg1 ," both give "arg1": a comma is cut from the end of a word, and
            // one that stood alone leaves an empty name, which is skipped.
            if (name.ends_with(','))
                name.pop_back();
            if (!name.empty())
                arguments.push_back(name);
        }
        return false;
    }

    bool readBody()
    {
        std::string name;
        while (word(&name)) {
            // Only the beginning is compared, because the parenthesis may be part of the word, as
            // in "return(". The word is passed on so that its parenthesis gets counted.
            if (name.starts_with("return"))
                return readReturned(name);
            std::string text, piece;
            if (!VN_fileTokenReach(file, "=", ';'))
                return false;
            while (word(&piece) && piece != ";")
                text += piece + " ";
            variables.push_back({name, text});
        }
        return false;
    }

    // Reads the text between the parentheses after "return"
    bool readReturned(std::string piece)
    {
        // Counts the open parentheses. The outermost pair is not copied: its "(" is met while the
        // count is 0, and its ")" brings the count back to 0 and ends the text. For "return( ( 1 +
        // 2 ) * 3 )" the inner pair raises the count to 2 and is kept.
        int open = 0;
        do {
            for (const char c : piece) {
                // The second test accepts a "}" that was read although reaching it returned false.
                if (c == ')' && open > 0 && --open == 0)
                    return VN_fileTokenReach(file, "}", ';') || vn_wordIs("}");
                if (open > 0)
                    formula += c;
                open += c == '(';
            }
            formula += " ";
        } while (word(&piece));
        return false;
    }

    FILE *file;
    std::string formula;
    std::vector<std::string> arguments;
    std::vector<std::pair<std::string, std::string>> variables;
};
} // namespace

VN_Expression *VN_expressionRead(FILE *file)
{
    if (!file)
        return nullptr;
    RecordReader record(file);
    return record.read() ? record.parse() : nullptr;
}

// --- connecting with elements

// Sets the elements of an expression from the target's relations. The one to the expression comes first, then those to
// what it reads in the order of their numbers.
static void connect(VN_Expression *expression, int chapter, int index, const VN_RelList &relations,
                    int serial)
{
    // Relations of several expressions may be in one list, so the serial number picks those of
    // this one. The first argument's relation becomes args[0], which belongs to arg1.
    VN_ARelation *own = nullptr;
    std::vector<VN_ARelation *> args;
    for (VN_ARelation &rel : vn_relations(relations)) {
        if (rel.id != VN_REL_EXPRESSION_LINK || rel.serial != serial)
            continue;
        if (rel.chapter == chapters::expressions)
            own = &rel;
        else if (own)
            args.push_back(&rel);
    }
    if (!own)
        return;

    // Number 0 is the target itself, even when the formula reads it. A number without a relation
    // leaves the argument as it is.
    const auto resolve = [&](VN_ExpArgNode *arg) {
        const int argIndex = arg->argNumber - 1;
        if (argIndex == -1)
            vn_expResolve(arg, chapter, index);
        if (argIndex < 0 || argIndex >= int(args.size()))
            return;
        vn_expResolve(arg, args[argIndex]->chapter, args[argIndex]->elem);
        if (auto *data = static_cast<VN_ExprRelData *>(args[argIndex]->data))
            data->access = arg->access;
    };
    // The visit covers the source and the variables but not the target, which therefore gets its
    // element separately.
    vn_expEachArgument(expression, resolve);
    if (VN_ExpArgNode *target = vn_expTargetOf(expression))
        resolve(target);

    // Comes last, so that the new data is made from an expression whose elements are set. The
    // former data is freed first, as the relation holds the only pointer used here.
    VN_exprRelDataDispose(static_cast<VN_ExprRelData *>(own->data));
    own->data = vn_exprInitRelData(expression, /*noTarget=*/0);
}

void VN_expressionsRegenerate(VN_ElemDict *dict)
{
    const VN_ElemList &list = dict->chapters[chapters::expressions];
    for (const __VN_Elem *elem : vn_liveElements(list)) {
        VN_Expression *expression = vn_expressionOf(elem);
        // Only elements that are just being loaded are connected; those already in the scene keep
        // their relations as they are.
        if (elem->isNew != VN_ELEM_LOADING || !expression || !expression->root)
            continue;

        // A backward relation names the target by chapter and index. Its group selects the list of
        // the target's forward relations in which connect() looks for the serial number.
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            const __VN_Elem *target = vn_elementAt(dict, rel);
            if (target && rel.id == VN_REL_EXPRESSION_LINK)
                connect(expression, rel.chapter, rel.elem, target->forward.groups[rel.group], rel.serial);
        }
    }
    vn_elemdictSetChanged(dict);
}
