// The formula editor. For an element, the dialog shows the installed expressions one after the other, and installs
// changed ones. Other callers get the formula.

#include <stdlib.h>

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/access_info.h"
#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_text.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression/expression_words.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "dialogs/expression.h"
#include "dialogs/query_expression.h"
#include "editor/anim/expression/expression_picker.h"
#include "editor/database/chosen_file.h"
#include "editor/database/scenefile.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/dialog.h"
#include "editor/view/refresh.h"

namespace
{
using enum dialogs::expression::Item;

// What the fields hold, as plain text. Being comparable is the point: apply() compares typed()
// with shown to find out whether the user changed anything.
struct Texts {
    std::string target, formula;
    std::array<std::string, 4> variables; // A to D
    // It is the offset from VN_EXPNODE_ASSIGN: textsOf() subtracts that constant from the node
    // type and apply() adds it again, so the popup must list the operators in the order of the
    // node types.
    int oper = 0;                         // index of the assignment operator, from "="
    bool operator==(const Texts &) const = default;
};

// run() fills the fields and then passes events to handle() until OK or Cancel. OK, Previous and
// Next go through apply(), which parses the fields and, by mode, installs the expression on elem,
// sets the condition text or stores the formula in *result. In element mode, shownIndex selects
// the entry of expressions that the fields belong to, and install(), remove() and step() must keep
// the two in line.
class ExpressionDialog
{
  public:
    ExpressionDialog(__VN_Dialog *opened, VN_ExprDialogMode given, VN_Expression **out,
                     const __VN_GrafNode *node, char **outText);
    bool run();

  private:
    // In these two modes the text in the target field is parsed as the left side of the
    // assignment. In the others parse() leaves that side empty, even if the field shows something,
    // as with the curve name for sampling.
    bool hasTarget() const { return mode == VN_EXPRDIALOG_ELEMENT || mode == VN_EXPRDIALOG_CHANNEL; }
    void enable();
    void fill();
    void placeCursor();
    Texts typed() const;
    void show(const Texts &texts);
    void tell(const char *text) { VN_setItemTitle(dialog, MESSAGE, text); }

    VN_ARelation *installed() const;
    void showCurrent();
    bool install(VN_Expression *expression);
    void remove();
    void step(int direction);

    VN_Expression *parse(bool validate);
    void showFault(const Texts &texts, const std::string &text, const char *where, int variable);
    bool apply();
    void load();
    void save();
    void insert(const std::string &word, const char *kind);
    void clickList(int list, int other, bool isDouble);
    void handle(int item, bool isDouble);

    __VN_Dialog *dialog;
    const VN_ExprDialogMode mode;
    // Null for queries and in element mode, so apply() must leave through condition or install()
    // before it writes here.
    VN_Expression **const result;
    char **const condition; // for queries, the result in place of an expression
    // Stays null without a node. The functions that use it are reached in element mode, where
    // runDialog() has made sure that the node has an element.
    __VN_Elem *elem = nullptr;
    int chapter = -1, index = -1; // of elem
    // Element numbers are kept instead of pointers to relations, because install() removes the
    // relation of an expression and makes another one.
    std::vector<int> expressions; // elements of those installed on elem, in the order in which they are shown
    size_t shownIndex = 0;        // of the expression; behind the last one: a new one
    // Set by install() and used up by the next step(), which must then stay at shownIndex when it
    // goes forward.
    std::string movedTo;          // element that the last installed expression drives, if it isn't elem
    // Read back from the fields by show(). load() puts the earlier value back, so that a loaded
    // formula counts as a change.
    Texts shown;                  // before the user changed them
    std::string shownName;        // name of the expression
};
} // namespace

// Static, so a text copied in one dialog can be pasted in a later one.
static std::string copied; // text copied with the dialog's own buttons

// The formula that was last used for sampling
static Texts sampled;

// The text from the dialog is a copy that must be freed here. A null text becomes an empty string.
static std::string textOf(__VN_Dialog *dialog, int item)
{
    char *text = nullptr;
    VN_getTexed(dialog, item, &text);
    const std::string result = text ? text : "";
    free(text);
    return result;
}

// The second character must be the end of the text: "B" is accepted, "B2" and "E" are not.
static bool isLetter(const char *variable)
{
    return variable[0] >= 'A' && variable[0] <= 'D' && !variable[1];
}

// Renames variables of other names, which files can have, to those letters from A to D that are free.
static void nameVariables(VN_Expression *expression)
{
    // Letters in use are taken out before anything is renamed. Otherwise, with the variables
    // "speed" and "A", the first would become a second "A". As it is, "speed" becomes "B", in its
    // definition and in the leaves that use it.
    std::string letters = "ABCD";
    for (int i = 0; i < expression->nbVars; ++i)
        if (isLetter(expression->vars[i].name))
            std::erase(letters, expression->vars[i].name[0]);
    // Stops when the letters run out. A variable that is left with another name gets no field in
    // textsOf().
    for (int i = 0; i < expression->nbVars && !letters.empty(); ++i) {
        char *&name = expression->vars[i].name;
        if (isLetter(name))
            continue;
        const std::string former = name, letter = letters.substr(0, 1);
        letters.erase(0, 1);
        vn_expEachLeaf(expression->root, [&](VN_ExpNopNode *leaf) {
            if (leaf->kind == VN_EXPNOP_VARIABLE && former == leaf->data.text)
                VN_strSet(&leaf->data.text, letter.c_str());
        });
        VN_strSet(&name, letter.c_str());
    }
}

// Turns an expression into the texts for the fields; one that is null or has no root gives empty
// texts. args selects how elements are written, vars whether variables appear by name or expanded.
// The source stays as it is.
static Texts textsOf(VN_Expression *source, VN_ArgType args, VN_ExprVarType vars)
{
    Texts texts;
    if (!source || !source->root)
        return texts;
    // Works on a copy, because renaming the variables would otherwise change an expression that
    // may be installed.
    VN_Expression *expression = VN_expDataCopy(source);
    nameVariables(expression);
    // An assignment can lack its left side: parse() puts " = " before the formula in modes without
    // a target too.
    const bool isAssignment = vn_expIsAssignment(expression->root),
               hasTarget = isAssignment && expression->root->left;
    texts.oper = isAssignment ? VN_expGetOper(expression->root) - VN_EXPNODE_ASSIGN : 0;
    texts.target = hasTarget ? vn_expText(expression, expression->root->left, args, vars) : "";
    texts.formula = vn_expText(expression, vn_expSourceOf(expression), args, vars);
    // The variable fields are filled when the formula refers to variables by name. With expanded
    // variables they stay empty.
    for (int i = 0; i < expression->nbVars && vars == VN_EXPRVAR_NAME; ++i)
        if (const char *name = expression->vars[i].name; isLetter(name))
            texts.variables[size_t(*name - 'A')] =
                vn_expText(expression, expression->vars[i].tree, args, vars);
    vn_expDispose(expression);
    return texts;
}

// ---- Display

static bool isInstalled(const VN_ARelation &relation)
{
    return relation.id == VN_REL_EXPRESSION_LINK && relation.chapter == chapters::expressions;
}

ExpressionDialog::ExpressionDialog(__VN_Dialog *opened, VN_ExprDialogMode given, VN_Expression **out,
                                   const __VN_GrafNode *node, char **outText)
    : dialog(opened), mode(given), result(out), condition(outText)
{
    if (!node)
        return;
    // Also sets chapter and index, with which the expression functions address elem.
    elem = VN_elemdictFindElemFromGrafNode(const_cast<__VN_GrafNode *>(node), &chapter, &index);
    for (const VN_ARelation &relation : vn_relations(elem->forward))
        if (isInstalled(relation))
            expressions.push_back(relation.elem);
}

void ExpressionDialog::enable()
{
    const bool ofElement = mode == VN_EXPRDIALOG_ELEMENT, forChannel = mode == VN_EXPRDIALOG_CHANNEL,
               samples = mode == VN_EXPRDIALOG_SAMPLING;
    // Ghosts a whole range of items, so the calls below rely on consecutive item numbers, such as
    // the four from VARIABLES to VARIABLES + 3.
    const auto set = [this](int first, int last, bool on) {
        for (int item = first; item <= last; ++item)
            VN_setStateGhost(dialog, item, !on);
    };
    set(TARGET_LABEL, TARGET, ofElement);
    set(OPERATOR_LABEL, OPERATOR, ofElement || samples || forChannel);
    set(PREVIOUS, NEXT, ofElement);
    set(DELETE, DELETE, ofElement || forChannel);
    set(VARIABLES, VARIABLES + 3, ofElement || samples);
    set(INSERT, INSERT, /*on=*/false);
}

Texts ExpressionDialog::typed() const
{
    Texts texts = {textOf(dialog, TARGET), textOf(dialog, FORMULA), {}};
    for (int i = 0; i < 4; ++i)
        texts.variables[size_t(i)] = textOf(dialog, VARIABLES + i);
    // A negative selection counts as the first operator, "=", because the value is added to a node
    // type later.
    texts.oper = std::max(VN_popupGetSelItem(dialog, OPERATOR), 0);
    return texts;
}

void ExpressionDialog::show(const Texts &texts)
{
    VN_setTexed(dialog, TARGET, texts.target.c_str());
    VN_setTexed(dialog, FORMULA, texts.formula.c_str());
    for (int i = 0; i < 4; ++i)
        VN_setTexed(dialog, VARIABLES + i, texts.variables[size_t(i)].c_str());
    VN_setPopMenuSel(dialog, OPERATOR, /*menuId=*/1, texts.oper);
    // Reads the fields back instead of keeping texts, so that a field that alters its text, or a
    // popup without a selection, doesn't look like a change by the user.
    shown = typed();
}

void ExpressionDialog::fill()
{
    // The lists are fetched once and shared by later dialogs. Their selection marks would
    // therefore survive from the previous dialog, so they are cleared below.
    static __VN_Textnode *functions, *tokens;
    static const int nbFunctions = vn_getFctListDial(&functions),
                     nbTokens = vn_getPredefTokenListDial(&tokens);
    for (int i = 0; i < nbFunctions; ++i)
        functions[i].selected = 0;
    for (int i = 0; i < nbTokens; ++i)
        tokens[i].selected = 0;
    VN_setTexview(dialog, FUNCTIONS, nbFunctions, functions);
    VN_setTexview(dialog, TOKENS, nbTokens, tokens);
    for (const int item : {MESSAGE, COUNTER, HELP})
        VN_setItemTitle(dialog, item, "");
    VN_setTexed(dialog, NAME, "");
    enable();

    if (mode == VN_EXPRDIALOG_ELEMENT) {
        showCurrent();
    } else if (mode == VN_EXPRDIALOG_SAMPLING) {
        Texts texts = sampled;
        // The target field is for information here: it names the curve if exactly one is selected,
        // and is empty for several.
        const std::vector<fcurve *> curves = vn_selectedCurves();
        texts.target = curves.size() == 1 ? curves[0]->name : "";
        show(texts);
    } else if (condition) {
        // *condition must not be null, since a string is made from it.
        show({"", *condition, {}});
    } else {
        show(textsOf(*result, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME));
    }
}

// Places the cursor at the end of the field in which the user will type next.
void ExpressionDialog::placeCursor()
{
    // A new expression still needs its parameter after the "." that showCurrent() puts there, so
    // typing starts in the target field. An installed one has a formula, and typing goes on there.
    VN_setTexedCursorPos(dialog, mode == VN_EXPRDIALOG_ELEMENT && shown.formula.empty() ? TARGET : FORMULA,
                         /*position=*/-1);
}

// ---- The expressions of an element

// The relation of the expression shown; null: it is a new one
VN_ARelation *ExpressionDialog::installed() const
{
    // The list of relations is searched on each call, so the result fits the present state even
    // after install() has made a new relation.
    if (shownIndex < expressions.size())
        for (VN_ARelation &relation : vn_relations(elem->forward))
            if (isInstalled(relation) && relation.elem == expressions[shownIndex])
                return &relation;
    return nullptr;
}

// Fills the fields from shownIndex. What the user typed before is lost, so step() is called after
// a successful apply().
void ExpressionDialog::showCurrent()
{
    if (shownIndex < expressions.size()) {
        const __VN_Elem *shownElem =
            VN_elemdictGetElem(vn_currentDict(), chapters::expressions, expressions[shownIndex]);
        VN_Expression *expression = vn_expressionOf(shownElem);
        show(textsOf(expression, VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME));
        VN_setTexed(dialog, NAME, shownElem ? shownElem->listNode->name : "");
    } else {
        // The target starts with the element and a ".", ready for the name of a parameter. The
        // formula is empty, which apply() takes as nothing to install if the rest is unchanged
        // too.
        show({vn_expElementReference(chapter, elem) + ".", {}, {}});
        VN_setTexed(dialog, NAME, VN_elemdictGetNewName(vn_currentDict(), chapters::expressions, "expr"));
    }
    // With two installed expressions, the first shows "1 of 2". The place for a new one has index
    // 2 and shows "3 of 3", because the total is at least the number shown.
    const std::string counter = std::to_string(shownIndex + 1) + " of " +
                                std::to_string(std::max(expressions.size(), shownIndex + 1));
    VN_setItemTitle(dialog, COUNTER, counter.c_str());
    shownName = textOf(dialog, NAME);
}

// Gives an empty text if there is no target, or if its element or name is missing.
static std::string nameOfDriven(const VN_Expression *expression)
{
    const VN_ExpArgNode *target = vn_expTargetOf(expression);
    const __VN_Elem *elem =
        target ? VN_elemdictGetElem(vn_currentDict(), target->chapter, target->elemIndex) : nullptr;
    return elem && elem->listNode && elem->listNode->name ? elem->listNode->name : "";
}

// Marks the f-curve of the parameter as changed, for effects that depend on it.
static void markTargetChanged(const VN_ExpArgNode *target)
{
    // relid, group and found are filled by the call but not needed. A parameter without such a
    // curve has nothing to mark.
    int relid, group, found;
    __VN_Elem *driven = VN_elemdictGetElem(vn_currentDict(), target->chapter, target->elemIndex);
    if (fcurve *fcv = driven ? VN_edElementStaticFcvGet(driven, target->fcvType, &target->access, &relid,
                                                        &group, target->name, &found)
                             : nullptr)
        vn_fcurveSetChanged(fcv);
}

// A missing name equals an empty one. If either parameter is null the answer is no, so an
// expression without a target doesn't pass on its switch.
static bool isSameParameter(const VN_ExpArgNode *a, const VN_ExpArgNode *b)
{
    return a && b && a->chapter == b->chapter && a->elemIndex == b->elemIndex && a->fcvType == b->fcvType &&
           a->access.first == b->access.first && a->access.second == b->access.second &&
           vn_textsEqual(a->name ? a->name : "", b->name ? b->name : "");
}

// Installs the expression in place of the shown one. Restores that one if the new expression would depend on itself.
bool ExpressionDialog::install(VN_Expression *expression)
{
    // Takes over expression: it either goes into the dictionary or is disposed of here. The steps
    // are to copy the former expression and remove its relation, add the new one, check for
    // cycles, and on failure undo the new one and add the copy. The caller must have checked that
    // the expression has a target.
    movedTo.clear();
    VN_ElemDict *dict = vn_currentDict();
    VN_ARelation *const rel = installed();
    // Remembered as a flag, because rel must not be used after its relation has been removed
    // below.
    const bool replaces = rel != nullptr;
    int former = -1, fcvElem = -1;
    int16_t active = 1;
    VN_Expression *formerExpression = nullptr;
    std::string formerName;
    if (replaces) {
        const __VN_Elem *old = VN_elemdictGetElem(dict, chapters::expressions, rel->elem);
        former = rel->elem;
        active = rel->active;
        fcvElem = std::exchange(rel->fcvElem, -1); // the new relation takes over the f-curve
        // Expression and name are copied before the relation is removed, since they are needed to
        // put everything back if the new expression is refused.
        formerExpression = VN_expDataCopy(vn_expressionOf(old));
        formerName = old->listNode->name;
        VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapter, index, VN_REL_EXPRESSION_LINK, rel->serial);
    }
    // The switch of the former expression applies only to the same parameter.
    const bool keepsSwitch =
        replaces && isSameParameter(vn_expTargetOf(formerExpression), vn_expTargetOf(expression));
    // Used for the new expression and for restoring the former one. Both get the former element
    // number, or -1 if there was none. The active state and the switch curve are set here because
    // they belong to the relation, which is new.
    const auto addExpression = [&](VN_Expression *entered, const std::string &name, bool takesSwitch) {
        char *text = stringCopy(name.c_str());
        VN_ARelation *newRelation =
            VN_edElementSetExpression(entered, &text, former, entered == formerExpression);
        free(text);
        if (newRelation && takesSwitch) {
            newRelation->active = active;
            newRelation->fcvElem = fcvElem;
        }
        return newRelation;
    };

    VN_ARelation *newRelation = addExpression(expression, textOf(dialog, NAME), keepsSwitch);
    // The cycle is looked for in the dictionary itself, so the expression has to be installed
    // before it can be checked.
    if (newRelation && !VN_elemdictCheckCycle(&VN_RD, dict)) {
        // The switch curve belonged to another parameter. It is attached to the new relation just
        // so that vn_edRemoveSwitchCurve() can find and remove it.
        if (fcvElem >= 0 && !keepsSwitch) {
            newRelation->fcvElem = fcvElem;
            vn_edRemoveSwitchCurve(newRelation, elem->data, chapter);
        }
        vn_expDispose(formerExpression);
        // A new expression was shown behind the last one, so its entry lands exactly at
        // shownIndex. A replaced one keeps its entry, as it was given the former element number.
        if (!replaces)
            expressions.push_back(newRelation->elem);
        const VN_ExpArgNode *target = vn_expTargetOf(expression);
        // The user may have typed another element as the target. Then the expression leaves this
        // list, and the entry that followed it moves to shownIndex, which step() takes into
        // account.
        if (target->chapter != chapter || target->elemIndex != index) {
            expressions.erase(expressions.begin() + ptrdiff_t(shownIndex));
            movedTo = nameOfDriven(expression);
        }
        markTargetChanged(target);
        VN_sceneRefresh();
        return true;
    }

    tell(newRelation ? "The expression would depend on itself: change it."
                     : "The affected element is not there any more.");
    // Without a relation nothing has taken over the expression, so it is disposed of here.
    // Otherwise it goes with what is removed below.
    if (!newRelation) {
        vn_expDispose(expression);
    } else {
        const VN_ExpArgNode *target = vn_expTargetOf(expression);
        // These numbers are copied first, because removing the relation can free the expression
        // that target points into.
        const int targetChapter = target->chapter, targetIndex = target->elemIndex,
                  serial = newRelation->serial;
        // After a replacement just the relation is removed, the same way as the former one above.
        // An expression that was new is uninstalled as in remove().
        if (replaces)
            VN_elemdictRemoveSerialRelId(dict, &VN_RD, targetChapter, targetIndex, VN_REL_EXPRESSION_LINK,
                                         serial);
        else
            vn_expUninstall(dict, VN_elemdictGetElem(dict, targetChapter, targetIndex), targetChapter,
                            targetIndex, serial);
    }
    // The copy goes back with its old name, active state and switch curve. Returning false then
    // keeps the dialog open with the text the user typed.
    if (formerExpression)
        addExpression(formerExpression, formerName, /*takesSwitch=*/true);
    return false;
}

void ExpressionDialog::remove()
{
    // For a channel nothing is installed from here: the formula becomes "0", and the caller gets
    // it when the user confirms with OK.
    if (mode == VN_EXPRDIALOG_CHANNEL) {
        VN_setTexed(dialog, FORMULA, "0");
        return;
    }
    if (const VN_ARelation *relation = installed()) {
        vn_expUninstall(vn_currentDict(), elem, chapter, index, relation->serial);
        // shownIndex stays, so the next expression moves into view, or the place for a new one if
        // this was the last. On a new one nothing is removed and the fields are reset.
        expressions.erase(expressions.begin() + ptrdiff_t(shownIndex));
        vn_refreshDopeSheets();
    }
    showCurrent();
    placeCursor();
}

// Goes to the next or previous expression, or to the place of a new one at the end. If the last installed expression
// went to another element, the next one is already in its place.
void ExpressionDialog::step(int direction)
{
    // One more than the installed ones, for the place of a new one. Adding count keeps the sum
    // from going below zero: with two installed, going back from 0 gives (0 + 3 + 2) % 3 = 2, the
    // new one.
    const size_t count = expressions.size() + 1;
    if (movedTo.empty() || direction < 0)
        shownIndex = (shownIndex + count + size_t(direction + int(count))) % count;
    showCurrent();
    placeCursor();
    if (!movedTo.empty())
        tell(("The last one is with the expressions of " + movedTo + ".").c_str());
    movedTo.clear();
}

// ---- Parsing

void ExpressionDialog::showFault(const Texts &texts, const std::string &text, const char *where, int variable)
{
    // For a variable, where points into its own string in texts, so it can be passed on as it is.
    if (variable >= 0) {
        const std::string &faulty = texts.variables[size_t(variable)];
        VN_setTexedSelectedWord(dialog, VARIABLES + variable, faulty.c_str(), where);
    } else {
        // text is the target, " = " and the formula. For "a.x" and "sin(", it has 10 characters
        // and the formula starts at 6, so a fault at 9 is at offset 3 of the formula. A fault at
        // 4, in the operator, is limited to 3, the end of the target.
        const size_t at = size_t(where - text.c_str()), start = text.size() - texts.formula.size();
        const bool inFormula = at >= start || !hasTarget();
        const std::string &faulty = inFormula ? texts.formula : texts.target;
        const size_t offset = std::min(inFormula ? at - std::min(at, start) : at, faulty.size());
        VN_setTexedSelectedWord(dialog, inFormula ? FORMULA : TARGET, faulty.c_str(),
                                faulty.c_str() + offset);
    }
    tell(VN_expGetParsingErrorMsg());
}

// Returns null if the formula is invalid, and shows the user where.
VN_Expression *ExpressionDialog::parse(bool validate)
{
    // Lives until the function returns, so checking and building the tree happen in the same mode.
    const vn_QueryMode queryMode(mode == VN_EXPRDIALOG_QUERY);
    // A formula that is only saved may lack a target
    const bool needsTarget = validate;
    // variables and the position of a fault point into these strings, so texts and text must stay
    // unchanged until showFault() is done.
    Texts texts = typed();
    // The operator is parsed as "=" whatever the popup says; apply() puts the chosen one into the
    // tree afterwards.
    const std::string text = (hasTarget() ? texts.target : "") + " = " + texts.formula;
    char names[][2] = {"A", "B", "C", "D"};
    VN_ExpVarDef variables[4];
    for (size_t i = 0; i < 4; ++i)
        variables[i] = {names[i], texts.variables[i].data()};
    int failed = -1;
    // A name with a minus sign can also be a difference. Only validation can tell, which needs all elements to exist.
    validate =
        validate || !VN_validCustomExpress(text.c_str(), variables, /*nbVars=*/4, &failed, /*validate=*/true);
    if (const char *where = VN_validCustomExpress(text.c_str(), variables, /*nbVars=*/4, &failed, validate)) {
        showFault(texts, text, where, failed);
        return nullptr;
    }
    VN_Expression *expression = nullptr;
    VN_genCusExprParsingTree(text.c_str(), variables, /*nbVars=*/4, &expression, validate, nullptr);
    if (expression && !expression->root) {
        vn_expDispose(expression);
        expression = nullptr;
    }
    if (expression && needsTarget && mode == VN_EXPRDIALOG_ELEMENT && !vn_expTargetOf(expression)) {
        vn_expDispose(expression);
        VN_setTexedCursorPos(dialog, TARGET, /*position=*/-1);
        tell("The affected element must be a parameter of an object.");
        return nullptr;
    }
    return expression;
}

// Returns false if the dialog must stay open.
bool ExpressionDialog::apply()
{
    const Texts texts = typed();
    // Nothing to do if an installed expression has the same texts and name, or if a new one has no
    // formula yet. This lets the user leave with OK, or move on, without installing anything.
    if (mode == VN_EXPRDIALOG_ELEMENT && texts == shown &&
        (shownIndex < expressions.size() ? textOf(dialog, NAME) == shownName : texts.formula.empty()))
        return true;
    VN_Expression *expression = parse(/*validate=*/true);
    if (!expression)
        return false;
    if (vn_expIsAssignment(expression->root))
        expression->root->type = VN_EXPNODE_ASSIGN + texts.oper;
    // install() takes over the expression, also when it fails, so it must not be used afterwards.
    if (mode == VN_EXPRDIALOG_ELEMENT)
        return install(expression);

    // The parsed expression served just to check the condition: the query keeps the text. This
    // must come before *result, which is null for queries.
    if (condition) {
        vn_expDispose(expression);
        VN_strSet(condition, texts.formula.c_str());
        return true;
    }

    if (mode == VN_EXPRDIALOG_SAMPLING)
        sampled = texts;
    *result = expression;
    return true;
}

// ---- Files

void ExpressionDialog::load()
{
    // The question is asked if there is a formula to lose; any answer but 1 leaves the dialog as
    // it is.
    if (!textOf(dialog, FORMULA).empty() &&
        VN_dialogRequest2("After loading an expression, the current",
                          "expression in the dialog will be lost.", "Wish to continue ?", "Cancel",
                          "Continue") != 1)
        return;
    const auto chosen =
        vn_chooseElementFile(chapters::expressions, VN_edGetSuffixFromChapter(chapters::expressions));
    if (!chosen)
        return;
    const vn_QueryMode queryMode(mode == VN_EXPRDIALOG_QUERY);
    VN_Expression *loaded = VN_expressionLoad(chosen->file.c_str());
    if (!loaded)
        return displayStatusWarning("Cannot load the expression.");

    // The elements of a file belong to another scene, so they are shown by number.
    const bool forChannel = mode == VN_EXPRDIALOG_CHANNEL;
    const Texts before = shown;
    // A channel has no variable fields enabled, so its variables are written out within the
    // formula.
    Texts texts = textsOf(loaded, VN_ARGTYPE_NUMBER, forChannel ? VN_EXPRVAR_EXPANDED : VN_EXPRVAR_NAME);
    // Just the formula and variables come from the file. The target and the operator stay as they
    // are in the dialog.
    texts.target = textOf(dialog, TARGET);
    texts.oper = typed().oper;
    if (forChannel && loaded->nbVars > 0)
        tell("Variables not supported in the context of channels");
    vn_expDispose(loaded);
    show(texts);
    // show() has made the loaded texts the unchanged state. Setting the earlier ones again makes
    // apply() see a change and install the formula.
    shown = before;
    VN_displayStatus("Expression loaded.");
}

void ExpressionDialog::save()
{
    VN_Expression *expression = parse(/*validate=*/false);
    if (!expression)
        return;
    if (const auto chosen = vn_chooseElementPlace(
            chapters::expressions, VN_edGetSuffixFromChapter(chapters::expressions), textOf(dialog, NAME))) {
        if (VN_writeAnExpression(chosen->file.c_str(), chosen->name.c_str(), expression)) {
            // If this differs from shownName, apply() treats the installed expression as changed
            // and installs it again under the new name.
            VN_setTexed(dialog, NAME, chosen->name.c_str());
            VN_displayStatus("Expression saved.");
        } else
            displayStatusWarning("Cannot save the expression.");
    }
    vn_expDispose(expression);
}

// ---- Buttons that insert text into the formula

// kind: describes the text in the message for users whose cursor is in a field that can't take it
void ExpressionDialog::insert(const std::string &word, const char *kind)
{
    int item = -1;
    // item stays -1 if the call sets no field; then nothing is inserted and there is no message.
    VN_getTexedCursorLowPos(dialog, &item);
    if (item == TARGET || item == NAME)
        return tell((kind + std::string(" cannot be inserted in the affected element entry.")).c_str());
    if (!word.empty() && item > 0)
        VN_insertTexedWord(dialog, item, word.c_str());
}

static std::string wordOf(__VN_Dialog *dialog, int list)
{
    const int row = VN_getTexviewSel(dialog, list);
    // An empty text stands for no selected row; callers use this to ghost the button or to try the
    // other list.
    return row < 0 ? "" : list == FUNCTIONS ? vn_getFctText(row) : vn_getPredefValidToken(row);
}

void ExpressionDialog::clickList(int list, int other, bool isDouble)
{
    // Clears the selection in the other list, so that the Insert button has one word to choose
    // from.
    if (const int row = VN_getTexviewSel(dialog, other); row >= 0)
        VN_setTexviewSel(dialog, other, row, /*value=*/0, /*redraw=*/1);
    const std::string word = wordOf(dialog, list);
    VN_setItemTitle(dialog, HELP, word.c_str());
    VN_setStateGhost(dialog, INSERT, word.empty());
    if (isDouble)
        insert(word, list == FUNCTIONS ? "Functions" : "Tokens");
}

void ExpressionDialog::handle(int item, bool isDouble)
{
    switch (item) {
    case CHECK:
        if (VN_Expression *expression = parse(/*validate=*/true)) {
            tell("Valid Expression.");
            vn_expDispose(expression);
        }
        return;
    case PREVIOUS:
    case NEXT:
        if (apply())
            step(item == NEXT ? 1 : -1);
        return;
    case DELETE:
        return remove();
    case LOAD:
        return load();
    case SAVE:
        return save();
    case FUNCTIONS:
        return clickList(FUNCTIONS, TOKENS, isDouble);
    case TOKENS:
        return clickList(TOKENS, FUNCTIONS, isDouble);
    case INSERT: {
        // At most one of the lists has a selection, thanks to clickList(), so an empty token means
        // that the word comes from the functions.
        const std::string token = wordOf(dialog, TOKENS);
        return token.empty() ? insert(wordOf(dialog, FUNCTIONS), "Functions") : insert(token, "Tokens");
    }
    case ELEMENT:
    case PARAMETER:
    case CUSTOM: {
        int field = -1;
        // The position is kept because the pickers get the text before it and the picked text has
        // to go in at the same place.
        const int cursor = VN_getTexedCursorLowPos(dialog, &field);
        const std::string text = field > 0 ? textOf(dialog, field) : "";
        const vn_ExpPicked picked =
            field <= 0 || field == NAME ? vn_ExpPicked{"", "Click first into the text that it goes into."}
            : item == ELEMENT
                ? vn_expPickElement(field == TARGET ? "" : text.substr(0, size_t(cursor)))
                : vn_expPickParameter(text.substr(0, size_t(cursor)), item == CUSTOM, field == TARGET);
        if (picked.message)
            return tell(picked.message);
        if (item == ELEMENT && field == TARGET && !picked.text.empty()) {
            VN_setTexed(dialog, TARGET, picked.text.c_str()); // a formula has only one target
            VN_setTexedCursorPos(dialog, TARGET, /*position=*/-1);
        } else if (!picked.text.empty()) {
            // Puts the cursor back to where the text was cut before the picker ran.
            VN_setTexedCursorPos(dialog, field, cursor);
            VN_insertTexedWord(dialog, field, picked.text.c_str());
        }
        return;
    }
    case COPY: {
        int field = -1;
        VN_getTexedCursorLowPos(dialog, &field);
        char *text = nullptr;
        VN_getTexedSelection(dialog, field, &text);
        // An empty selection leaves the text copied earlier in place.
        if (text && *text)
            copied = text;
        free(text);
        return;
    }
    case PASTE: {
        int field = -1;
        VN_getTexedCursorLowPos(dialog, &field);
        if (field > 0 && !copied.empty())
            VN_insertTexedWord(dialog, field, copied.c_str());
        return;
    }
    }
}

bool ExpressionDialog::run()
{
    fill();
    VN_dialogDraw(dialog);
    placeCursor(); // drawing selects the text of the first field
    int item = 0;
    while (item != CANCEL) {
        const VN_Event event = *VN_dialogHandleEvent(dialog);
        item = event.type == VN_EVENT_DIALOG_NONE ? 0 : event.code;
        // Events that don't concern an item are skipped before the message is cleared, so it stays
        // readable until the user does something.
        if (item <= 0)
            continue;
        tell("");
        // If apply() fails, the loop goes on: handle() has no case for OK, so its message remains.
        // Cancel leaves without undoing expressions already installed through Previous or Next.
        if (item == OK && apply())
            break;
        handle(item, event.type == VN_EVENT_DIALOG_DOUBLE);
    }
    VN_dialogClose(dialog);
    // The entries are static and outlive the dialog, so its lists are emptied to stop referring to
    // them.
    for (const int list : {FUNCTIONS, TOKENS})
        VN_setTexview(dialog, list, /*count=*/0, /*entries=*/nullptr);
    return item == OK;
}

// Returns null if there is no single selected node, and tells the user.
static __VN_GrafNode *selectedNode()
{
    const VN_GrafList *list = vn_currentGrafList();
    const char *obstacle = !list || !list->first ? "An object must be selected."
                           : list->multiSelect   ? "You must be in single selection mode"
                           : !list->lastSelected ? "An object must be selected."
                                                 : nullptr;
    if (!obstacle)
        return list->lastSelected;
    displayStatusWarning(obstacle);
    return nullptr;
}

static bool runDialog(VN_ExprDialogMode mode, VN_Expression **expression, char **condition)
{
    __VN_GrafNode *node = nullptr;
    if (mode == VN_EXPRDIALOG_ELEMENT) {
        node = selectedNode();
        int chapter, index;
        // The constructor uses the element without checking it, so a node that has none is turned
        // away here.
        if (!node || !VN_elemdictFindElemFromGrafNode(node, &chapter, &index))
            return false;
    }
    __VN_Dialog *dialog =
        VN_dialogOpen(mode == VN_EXPRDIALOG_QUERY ? int(dialogs::query_expression::DIALOG) : DIALOG);
    if (!dialog)
        return false;
    // Everything installed or removed while the dialog is open goes into one history cluster. It
    // is closed here only if this call opened it.
    const int opened = VN_historyOpenCluster();
    const bool accepted = ExpressionDialog(dialog, mode, expression, node, condition).run();
    if (opened)
        VN_historyCloseCluster();
    return accepted;
}

int VN_expressDialogBox(VN_ExprDialogMode mode, VN_Expression **expression)
{
    return runDialog(mode, expression, /*condition=*/nullptr);
}

bool vn_expressQueryBox(char **condition)
{
    return runDialog(VN_EXPRDIALOG_QUERY, /*expression=*/nullptr, condition);
}
