// The dialog that edits the setup of a view: its queries and subqueries, their conditions by clause or as text, and,
// through two further dialogs, their columns. It works on a copy of the setup.

#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <string>
#include <utility>

#include "core/anim/attribute_value.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/spreadsheet/parentheses.h"
#include "core/database/spreadsheet/query.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "dialogs/spreadsheet_query.h"
#include "editor/anim/expression.h"
#include "editor/database/chosen_file.h"
#include "editor/spreadsheet.h"
#include "editor/spreadsheet/choices.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

using enum dialogs::spreadsheet_query::Item;

// The order here is the order of the rows in the OPERATORS list. The constructor fills the list
// from this table, and loadClause() and handle() use a row number as an index into it, so the rows
// must not be sorted or filtered separately.
static constexpr struct {
    int oper;
    const char *meaning;
} operators[] = {{VN_EXPNODE_EQ, "Equal to"},     {VN_EXPNODE_NE, "NOT Equal to"},
                 {VN_EXPNODE_LT, "Less than"},    {VN_EXPNODE_LE, "Less than or Equal to"},
                 {VN_EXPNODE_GT, "Greater than"}, {VN_EXPNODE_GE, "Greater than or Equal to"},
                 {VN_EXPNODE_LIKE, "Contains"}};

// Answer 1 stands for "Yes"; whatever else the request returns counts as a refusal.
static bool confirm(const char *line1, const char *line2)
{
    return VN_dialogRequest2(line1, line2, "Please Confirm?", "No", "Yes") == 1;
}

// Edits the condition as text. The box gets the address of a heap copy, so the string freed at the
// end is the one it leaves there, and the query stays as it was unless the user accepts.
int VN_queryWithExpressionDial(__VN_SprdSetupGroup *group)
{
    char *condition = stringCopy(group->query.text.c_str());
    const bool accepted = vn_expressQueryBox(&condition);
    if (accepted)
        vn_sprdSetQuery(&group->query, condition);
    free(condition);
    return accepted;
}

// Finds the attribute in two steps, from the name to a curve type and from there to the index of
// the attribute. An unknown name gives null, which the dialog uses as its test for a valid field
// name.
static const VN_Attribute *attributeOf(const std::string &name)
{
    VN_AttGrpIndex index;
    const int type = VN_attdictGetFcurveFromName(&VN_ATD, name.c_str());
    return type >= 0 && VN_attdictGetGrpIndexFromFcurve(&VN_ATD, type, &index)
               ? VN_attdictAttributeGetByIndex(&VN_ATD, &index)
               : nullptr;
}

namespace
{
// Each list of the dialog has a vector whose indices are its row numbers: queries, the clauses of
// the chosen query, fields, operators and values. The queries point into the setup, so whatever
// adds, removes or replaces groups must call showQueries() before group() is used again. Edits of
// clauses go through setClauses(), and other edits of the setup call change() or set the flags
// themselves. The caller takes the setup and the two flags after run().
class QueryDialog
{
  public:
    QueryDialog(__VN_Dialog *open, const VN_SprdSetup &given)
        : setup(given), dialog(open), queryRows(open, QUERIES), clauseRows(open, CLAUSES),
          fieldRows(open, FIELDS), operatorRows(open, OPERATORS), valueRows(open, VALUES)
    {
        // Several clauses can be selected for the sake of setParentheses(). The functions that
        // edit one clause use clause(), which treats such a selection as none.
        vn_dataOf<VN_TextView>(&dialog->item(CLAUSES))->multiSelect = 1;
        std::vector<std::string> texts;
        for (const auto &each : operators)
            texts.push_back(vn_sprdOperator(each.oper));
        operatorRows.set(texts);
        VN_setTexed(dialog, NAME, setup.name.c_str());
        tell("");
        showQueries();
    }

    bool run() // true if the user accepts
    {
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        // An OK that mayLeave() refuses falls through both conditions below, so the loop goes on
        // and handle() never sees that item.
        for (;;) {
            const int item = VN_dialogGetEvent(dialog);
            if (item == CANCEL)
                return false;
            if (item == OK && mayLeave())
                break;
            if (item > 0 && item != OK)
                handle(item, VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE);
        }
        // The name field is read here and not while the user types. An empty field keeps the old
        // name. A new name sets the flag directly instead of calling change(), so a rename alone
        // doesn't make a saved setup count as unsaved.
        const std::string name = typed(NAME);
        if (!name.empty() && name != setup.name) {
            setup.name = name;
            edited = true;
        }
        if (edited)
            vn_sprdMarkEdited(&setup);
        // This also runs if the setup was saved but not edited, since the flag can then differ
        // from the one the view had. It comes after vn_sprdMarkEdited(), so the value set here is
        // the one that stays.
        if (edited || wasSaved)
            setup.saved = isInFile;
        return true;
    }

    VN_SprdSetup setup;
    bool edited = false;   // the setup differs from that of the view
    bool wasSaved = false; // by this dialog

  private:
    // To be called with each edit of the setup's content. Loading sets both flags to true instead,
    // because the new content differs from the view but equals a file.
    void change()
    {
        edited = true;
        isInFile = false;
    }

    // The reference leads into the setup through the pointers in queries. It must not be kept
    // across anything that adds or removes subqueries, as their vectors can then move.
    __VN_SprdSetupGroup &group() { return *queries[size_t(chosen)].group; }

    void tell(const std::string &text) { VN_setItemTitle(dialog, MESSAGE, text.c_str()); }

    // The dialog hands over an allocated string that must be freed here. A null result is read as
    // an empty text.
    std::string typed(int item)
    {
        char *text = nullptr;
        VN_getTexed(dialog, item, &text);
        const std::string copy = text ? text : "";
        free(text);
        return copy;
    }

    // ---- Showing the setup

    void showQueries()
    {
        // The pointers are fetched anew because the tree may have changed. Clamping keeps the
        // choice in range after a removal: with 3 rows left, a choice of 3 becomes 2. The main
        // query is there in any case, so there is at least one row.
        queries = vn_sprdQueries(&setup);
        chosen = std::clamp(chosen, 0, int(queries.size()) - 1);
        listQueries();
        showClauses(/*selected=*/0);
    }

    // Renews the texts but not the pointers, which is enough if a condition has changed and the
    // tree has not.
    void listQueries()
    {
        std::vector<std::string> texts;
        for (const vn_SprdQueryRow &row : queries)
            texts.push_back(vn_sprdQueryText(row));
        queryRows.set(texts);
        queryRows.mark([this](int row) { return row == chosen; });
    }

    void showClauses(int selected)
    {
        const VN_SprdQuery &query = group().query;
        const bool isFixed = vn_sprdListsParts(group());
        std::vector<std::string> texts;
        // A query that lists all vertices or keys shows no clauses, whatever its query holds.
        for (size_t i = 0; i < query.clauses.size() && !isFixed; ++i)
            texts.push_back(vn_sprdClauseText(query.clauses, i));
        clauseRows.set(texts);
        clauseRows.mark([=](int row) { return row == selected; });
        if (isFixed)
            tell("All of them are listed.");
        else if (!query.hasClauses)
            tell("Press the \"Edit Expr.\" button to edit this query.");
        VN_setStateGhost(dialog, EDIT_TEXT, isFixed);
        // Must come last, since it finds the clause through the mark that was set above.
        loadClause();
    }

    // Returns the clause to edit: the selected one, or -1 if none or several are selected.
    int clause() const
    {
        const std::vector<int> rows = clauseRows.marked();
        return rows.size() == 1 ? rows.front() : -1;
    }

    void loadClause()
    {
        const bool has = clause() >= 0;
        const VN_SprdClause shown = has ? group().query.clauses[size_t(clause())] : VN_SprdClause();
        VN_setTexed(dialog, FIELD, has ? shown.attribute.c_str() : "??");
        VN_setTexed(dialog, OPERATOR, has ? vn_sprdOperator(shown.oper) : "??");
        showFields();
        showValues();
        VN_setTexed(dialog, VALUE, has ? shown.value.c_str() : "??");
        operatorRows.mark([&](int row) { return has && operators[row].oper == shown.oper; });
        valueRows.mark([&](int row) { return values[size_t(row)] == shown.value; });
        // Without a single selected clause there is nothing to change, copy or cut. Inserting and
        // pasting stay possible, as insert() can append.
        for (const int item : {FIELD, OPERATOR, VALUE, ACCEPT, COPY, CUT})
            VN_setStateGhost(dialog, item, !has);
    }

    // Lists the attributes for the chosen query and marks the one whose name is in the FIELD text.
    // The scroll position is kept because this also runs after each typed name and when a group is
    // folded.
    void showFields()
    {
        fields = vn_sprdAttributes(group());
        const std::string name = typed(FIELD);
        std::vector<std::string> texts;
        for (const vn_SprdAttributeRow &row : fields)
            texts.push_back(row.text);
        fieldRows.set(texts, /*drawMark=*/nullptr, /*keepsScroll=*/true);
        fieldRows.mark([&](int row) { return fields[size_t(row)].name == name; });
    }

    // Offers values for the attribute in the FIELD text if it is a boolean or an enumeration. For
    // other types the list becomes empty and the value has to be typed.
    void showValues()
    {
        const VN_Attribute *attribute = attributeOf(typed(FIELD));
        const int type = attribute ? attribute->type : 0;
        values.clear();
        if (type == VN_TYP_BOOLEAN)
            values = {"TRUE", "FALSE"};
        // The type number is an index into the dictionary of enumerations, so it is checked
        // against both ends first.
        if (type == VN_TYP_ENUMERATED && attribute->enumType >= 0 && attribute->enumType < VN_EVD.nbTypes) {
            const VN_EnumValType &enumeration = VN_EVD.types[attribute->enumType];
            // Being first, "ALL" is also what clickField() enters as the value of an enumeration.
            values = {"ALL"};
            for (int i = 0; i < enumeration.nbValues; ++i)
                values.push_back(enumeration.values[i].code);
        }
        valueRows.set(values);
    }

    // ---- Clauses

    // Sets the clauses if they form a valid condition. Otherwise returns false and changes nothing.
    bool setClauses(std::vector<VN_SprdClause> clauses, int selected)
    {
        // The clauses are tried in a scratch group, where vn_sprdSetClauses() determines whether
        // the condition is valid and can be shown as clauses. The real query is replaced only if
        // both are true.
        __VN_SprdSetupGroup changed;
        vn_sprdSetClauses(&changed.query, std::move(clauses));
        if (!changed.query.valid || !changed.query.hasClauses) {
            tell("The modified clause is not valid.");
            return false;
        }
        group().query = changed.query;
        change();
        listQueries();
        // After a cut the old index can lie behind the end: if the last of 3 clauses is cut,
        // min(2, 1) selects the new last one.
        showClauses(std::min(selected, int(group().query.clauses.size()) - 1));
        return true;
    }

    // Asks before typed changes of a clause are lost. Returns false if the user wants to accept them first.
    bool mayDropEdit(const char *question)
    {
        // With no clause or several selected, the edit fields belong to no clause and nothing can
        // be lost.
        if (clause() < 0)
            return true;
        const VN_SprdClause &kept = group().query.clauses[size_t(clause())];
        // The user is asked only if one of the three texts differs from the kept clause. Accepted
        // values compare equal because setClauses() loads them back into the fields, including the
        // quotes that accept() may have added.
        return (typed(FIELD) == kept.attribute && typed(OPERATOR) == vn_sprdOperator(kept.oper) &&
                typed(VALUE) == kept.value) ||
               confirm("You have not accepted the last edited clause.", question);
    }

    // Turns the edit fields into the selected clause. All checks come before the copy is changed,
    // and setClauses() has the last word on whether the whole condition holds.
    void accept()
    {
        const int index = clause();
        const VN_Attribute *attribute = attributeOf(typed(FIELD));
        if (index < 0 || !attribute)
            return tell(index < 0 ? "Select a clause." : "Invalid Field Name.");
        const std::string wanted = typed(OPERATOR);
        // The operator is compared as text, so it must match one of the table's spellings exactly.
        const auto oper = std::find_if(std::begin(operators), std::end(operators), [&](const auto &each) {
            return wanted == vn_sprdOperator(each.oper);
        });
        if (oper == std::end(operators))
            return tell("The operator is not valid.");

        std::vector<VN_SprdClause> clauses = group().query.clauses;
        VN_SprdClause &changed = clauses[size_t(index)];
        changed.attribute = typed(FIELD);
        changed.oper = oper->oper;
        changed.value = typed(VALUE);
        const bool isText = attribute->type == VN_TYP_STRING;
        // Text values are kept in quotes: Lamp becomes "Lamp", while a value that already has both
        // stays as it is. The test of the size keeps a single quote character from passing as both
        // the opening and the closing one.
        if (isText &&
            (changed.value.size() < 2 || changed.value.front() != '"' || changed.value.back() != '"'))
            changed.value = '"' + changed.value + '"';
        setClauses(clauses, index);
    }

    // Puts the clause behind the first selected one, or at the end if none is selected. With rows
    // 1 and 2 selected, the new clause gets index 2.
    void insert(const VN_SprdClause &clause)
    {
        std::vector<VN_SprdClause> clauses = group().query.clauses;
        const std::vector<int> rows = clauseRows.marked();
        const int index = rows.empty() ? int(clauses.size()) : rows.front() + 1;
        vn_sprdInsertClause(&clauses, size_t(index), clause);
        setClauses(clauses, index);
    }

    void copy(bool cut)
    {
        const int index = clause();
        if (index < 0)
            return tell("Select a clause.");
        std::vector<VN_SprdClause> clauses = group().query.clauses;
        clipboard = {clauses[size_t(index)]};
        // The matching parentheses are in other clauses and don't come along, so a pasted clause
        // must not bring its own.
        clipboard.front().openParens = clipboard.front().closeParens = 0;
        if (!cut)
            return;
        // The clipboard is already filled here. If setClauses() refuses the remaining clauses, the
        // clause stays in the query and can still be pasted.
        vn_sprdRemoveClause(&clauses, size_t(index));
        setClauses(clauses, index);
    }

    void switchLink()
    {
        const std::vector<int> rows = clauseRows.marked();
        if (rows.empty())
            return tell("Select a clause.");
        std::vector<VN_SprdClause> clauses = group().query.clauses;
        int32_t &link = clauses[size_t(rows.front())].link;
        // A link that is neither of the two becomes AND.
        link = link == VN_EXPNODE_AND ? VN_EXPNODE_OR : VN_EXPNODE_AND;
        setClauses(clauses, rows.front());
    }

    void setParentheses(bool on)
    {
        const std::vector<int> rows = clauseRows.marked();
        std::vector<VN_SprdClause> clauses = group().query.clauses;
        // The rows must follow each other without a gap, which is tested by their span: rows 2, 3
        // and 4 give 4 - 2 = 3 - 1, but rows 1 and 3 give 2 instead of 1. A single clause is
        // refused as well.
        const bool isRun = rows.size() > 1 && rows.back() - rows.front() == int(rows.size()) - 1;
        if (!isRun || !vn_sprdSetParentheses(&clauses, size_t(rows.front()), size_t(rows.back()), on))
            return tell("Select a group of clauses.");
        setClauses(clauses, rows.front());
    }

    // ---- Queries

    void removeQuery()
    {
        const vn_SprdQueryRow row = queries[size_t(chosen)];
        const bool hasSubs = !row.group->subs.empty();
        if (!confirm(row.parent ? "You are about to remove a subquery"
                                : "You are about to remove the Main Query",
                     hasSubs ? "and all its subqueries." : ""))
            return;
        change();
        if (row.parent) {
            // The index of the subquery is the distance of its pointer from the start of its
            // parent's vector. After the erasure the pointers in queries are out of date, so
            // showQueries() follows at once.
            row.parent->subs.erase(row.parent->subs.begin() + (row.group - row.parent->subs.data()));
            return showQueries();
        }
        // The main query can't be missing, so it is replaced by a default one that finds all
        // elements, without subqueries.
        setup.root = {};
        setup.root.name = "Main_Query";
        vn_sprdSetQuery(&setup.root.query, vn_sprdAllElements);
        vn_sprdSetDefaultFields(&setup.root);
        showQueries();
        // Comes after showQueries(), whose own message could otherwise replace it.
        tell("Main Query restored to default.");
    }

    void addSubquery()
    {
        if (!mayDropEdit("Do you still want to add a subquery?") || !vn_sprdAddSubquery(&group()))
            return;
        change();
        const __VN_SprdSetupGroup *added = &group().subs.back();
        // Adding can move the other subqueries in memory, so the rows are fetched again before the
        // search. It starts at the parent's row and has no end test: it needs vn_sprdQueries() to
        // list a new subquery below its parent.
        queries = vn_sprdQueries(&setup);
        while (queries[size_t(chosen)].group != added)
            ++chosen;
        showQueries();
    }

    void editText()
    {
        // The test is needed although the button is ghosted, because a double click on a query or
        // clause leads here too.
        if (vn_sprdListsParts(group()) || !VN_queryWithExpressionDial(&group()))
            return;
        change();
        showQueries();
    }

    // ---- Files

    void load()
    {
        // Nothing is asked if the edits are already in a file.
        if (edited && !isInFile &&
            !confirm("You have not saved the query.", "Do you still want to load a new one?"))
            return;
        VN_SprdSetup *read = nullptr;
        const auto chosenFile = vn_chooseElementFile(chapters::spreadsheets, "spd");
        if (!chosenFile)
            return;
        if (VN_sprdSetupRead(chosenFile->file.c_str(), &VN_ATD, &read)) {
            // Only the queries are taken from the file. The name goes to the NAME field, from
            // where run() reads it if the user accepts.
            setup.root = read->root;
            edited = isInFile = true;
            VN_setTexed(dialog, NAME, chosenFile->name.c_str());
            chosen = 0;
            showQueries();
        } else {
            tell("Cannot load selected file.");
        }
        delete read;
    }

    void save()
    {
        // A clause that was typed but not accepted isn't part of the setup and would be missing
        // from the file.
        if (!mayDropEdit("Do you still want to save the query as is?"))
            return;
        const auto file = vn_chooseElementPlace(chapters::spreadsheets, "spd", typed(NAME));
        if (!file)
            return;
        const bool written =
            VN_sprdSetupWrite(file->file.c_str(), &VN_ATD, &setup, /*skipPredefined=*/0) != 0;
        tell(written ? "Saved." : "Cannot save selected file.");
        if (written) {
            VN_setTexed(dialog, NAME, file->name.c_str());
            // Set after a successful write only. wasSaved makes the caller take over the setup
            // even if nothing else was edited.
            isInFile = wasSaved = true;
        }
    }

    // Asks first about an unaccepted clause and then about an invalid query. "Ignore" is answer 1
    // and lets the user leave with the error; otherwise run() continues.
    bool mayLeave()
    {
        if (!mayDropEdit("Do you still want to exit?"))
            return false;
        std::string where;
        return !vn_sprdInvalidQuery(&setup.root, &where) ||
               VN_dialogRequest2("There is an error in the query near:", where.substr(0, 20).c_str(), "",
                                 "Edit", "Ignore") == 1;
    }

    // ---- Events

    void handle(int item, bool isDouble)
    {
        // The old message goes before the event is handled, so what is shown afterwards comes from
        // this event.
        if (item != MESSAGE)
            tell("");
        switch (item) {
        case QUERIES:
            if (queryRows.clicked() >= 0) {
                chosen = queryRows.clicked();
                showClauses(/*selected=*/0);
            }
            // The query was chosen just above, so a double click edits the one under the pointer.
            return isDouble ? editText() : void();
        case CLAUSES:
            return isDouble ? editText() : loadClause();
        case FIELDS:
            return clickField(isDouble);
        case FIELD:
            showFields();
            showValues();
            return attributeOf(typed(FIELD)) ? void() : tell("Invalid Field Name.");
        case OPERATORS:
            if (operatorRows.clicked() >= 0) {
                // A click on an operator or a value fills the edit field and no more. The clause
                // changes with ACCEPT.
                VN_setTexed(dialog, OPERATOR, vn_sprdOperator(operators[operatorRows.clicked()].oper));
                tell(operators[operatorRows.clicked()].meaning);
            }
            return;
        case VALUES:
            if (valueRows.clicked() >= 0)
                VN_setTexed(dialog, VALUE, values[size_t(valueRows.clicked())].c_str());
            return;
        case ACCEPT:
            return accept();
        case INSERT:
            return insert({});
        case PASTE:
            return clipboard.empty() ? tell("Nothing to paste.") : insert(clipboard.front());
        case COPY:
        case CUT:
            return copy(item == CUT);
        case AND_OR:
            return switchLink();
        case ADD_PARENTHESES:
        case REMOVE_PARENTHESES:
            return setParentheses(item == ADD_PARENTHESES);
        case REMOVE_QUERY:
            return removeQuery();
        case ADD_SUBQUERY:
            return addSubquery();
        case EDIT_TEXT:
            return editText();
        case COLUMNS:
        case SORT: {
            // The flags are cleared so that the dialog's own changes can be told from earlier
            // ones, and merged again afterwards. If they were 1 and the dialog changes nothing,
            // change() isn't called and they are 1 again.
            const int32_t modified = std::exchange(setup.modified, 0);
            VN_sprdSprdSetupDialogue(&setup, &chosen, item == SORT);
            if (setup.modified)
                change();
            setup.modified |= modified;
            return showQueries();
        }
        case LOAD:
            return load();
        case SAVE:
            return save();
        }
    }

    void clickField(bool isDouble)
    {
        const int row = fieldRows.clicked();
        if (row < 0)
            return;
        // Refers into fields, which showFields() replaces, so it must not be used after that call.
        const vn_SprdAttributeRow &clicked = fields[size_t(row)];
        if (clicked.group) {
            if (isDouble) {
                clicked.group->collapsed = !clicked.group->collapsed;
                showFields();
            }
            return;
        }
        // Must precede showValues(), which looks up the attribute by this text.
        VN_setTexed(dialog, FIELD, clicked.name.c_str());
        if (clicked.attribute->description)
            tell(clicked.attribute->description);
        showValues();
        VN_setTexed(dialog, VALUE, values.empty() ? "0" : values.front().c_str());
    }

    __VN_Dialog *const dialog;
    vn_TextRows queryRows, clauseRows, fieldRows, operatorRows, valueRows;
    std::vector<vn_SprdQueryRow> queries;
    std::vector<vn_SprdAttributeRow> fields;
    std::vector<std::string> values;
    std::vector<VN_SprdClause> clipboard; // empty, or with one clause
    int chosen = 0;
    // A setup without modifications counts as being in a file. The initial value reads the copy,
    // so setup has to be declared before this member.
    bool isInFile = setup.saved || !setup.modified; // the current state is in a file
};
} // namespace

// Runs the dialog on a copy and replaces the caller's setup only if the user accepts and something
// was edited or saved. Without a setup or a dialog it does nothing.
void VN_sprdQueryDialogue(VN_SprdSetup **setup)
{
    __VN_Dialog *dialog = setup && *setup ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;
    VN_SprdSetup accepted;
    bool isChanged;
    {
        // The inner block ends the life of the object and its lists before the dialog they refer
        // to is closed.
        QueryDialog query(dialog, **setup);
        // run() must be evaluated first, as it sets the two flags.
        isChanged = query.run() && (query.edited || query.wasSaved);
        accepted = query.setup;
    }
    VN_dialogClose(dialog);
    if (!isChanged)
        return;

    **setup = accepted;
    // The setup may also be an element of the database, whose list shows its name; a negative
    // index means that it isn't.
    const int index = VN_elemdictFindElemByData(vn_currentDict(), chapters::spreadsheets, *setup);
    if (index >= 0)
        vn_dbListNodeSetName(VN_elemdictGetElem(vn_currentDict(), chapters::spreadsheets, index)->listNode,
                             accepted.name.c_str());
}
