// The dialogs for the columns and sort keys of a query, and for the options of a view

#include <algorithm>
#include <string>
#include <utility>

#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "dialogs/spreadsheet_options.h"
#include "editor/spreadsheet.h"
#include "editor/spreadsheet/choices.h"
#include "editor/ui/dialog.h"
#include "editor/ui/text_rows.h"

// ---- Options

void VN_sprdSetupDialogue(VN_SprdSetup *setup)
{
    using enum dialogs::spreadsheet_options::Item;
    // Pairs each radio item with its mode, so that showing and choosing use the same table and a
    // new mode needs only a new entry.
    static constexpr struct {
        int item, mode;
    } modes[] = {
        {ALL_CELLS, VN_SPRD_ALL_CELLS}, {SELECTED, VN_SPRD_SELECTED_CELLS}, {ON_REQUEST, VN_SPRD_ON_REQUEST}};

    __VN_Dialog *dialog = setup ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return;
    // The choices are kept in local copies and reach the setup only after OK, so Cancel has
    // nothing to restore.
    int refreshScene = setup->refreshScene, mode = setup->updateMode, item = 0;
    // Sets every radio item from the two local values, which keeps one item on in each group even
    // after a click on the one that is already on.
    const auto show = [&] {
        VN_setStateItem(dialog, SCENE_YES, refreshScene != 0);
        VN_setStateItem(dialog, SCENE_NO, refreshScene == 0);
        for (const auto &each : modes)
            VN_setStateItem(dialog, each.item, mode == each.mode);
    };
    show();
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    while (item != OK && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        if (item == SCENE_YES || item == SCENE_NO)
            refreshScene = item == SCENE_YES;
        for (const auto &each : modes)
            if (each.item == item)
                mode = each.mode;
        show();
    }
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return;
    setup->refreshScene = refreshScene;
    setup->updateMode = mode;
}

// ---- Columns and sort keys

enum : int {
    FIELDS_DIALOG = 10050,
    SORT_DIALOG,
    OK = 1,
    CANCEL,
    ATTRIBUTES = 3,
    COLUMNS = 5,
    ADD,
    REMOVE,
    REMOVE_ALL,
    UP,
    DOWN,
    QUERIES,
    MESSAGE = 13,
    ASCENDING,
    WIDTH,
    // Both are 15: the dialog for columns has the width there, the one for sort keys the
    // descending order. Code that handles this number must know which list is being edited.
    DESCENDING = WIDTH
};

// The unnamed parameter only selects the overload by the type of the list, so add() can create
// either kind of item without knowing which.
static VN_SprdField newItem(const std::vector<VN_SprdField> &, const VN_AttGrpIndex &index)
{
    return {index, VN_attdictAttribGetDefWidth(&VN_ATD, &index)};
}

static VN_SprdSortKey newItem(const std::vector<VN_SprdSortKey> &, const VN_AttGrpIndex &index)
{
    return {index, true};
}

static std::string textOf(const VN_SprdField &field)
{
    return std::to_string(field.width);
}

static std::string textOf(const VN_SprdSortKey &key)
{
    return key.ascending ? "up" : "down";
}

namespace
{
// Both lists are edited in the same way. Item: VN_SprdField or VN_SprdSortKey
template <class Item>
class ColumnsDialog
{
  public:
    // `list` names the member to edit, fields or sortKeys, and list() applies it to the chosen
    // query. Since vn_sprdQueries always returns the main query, the clamp has a valid range: with
    // three queries a start of 7 becomes 2.
    ColumnsDialog(__VN_Dialog *open, VN_SprdSetup *edited, std::vector<Item> __VN_SprdSetupGroup::*list,
                  int query)
        : dialog(open), setup(edited), items(list), queryRows(open, QUERIES), attributeRows(open, ATTRIBUTES),
          columnRows(open, COLUMNS), queries(vn_sprdQueries(edited)),
          chosen(std::clamp(query, 0, int(queries.size()) - 1))
    {
        // Allows several rows to be marked at once; add, remove, move and changeDetails all work
        // on the whole set.
        for (const int item : {ATTRIBUTES, COLUMNS})
            vn_dataOf<VN_TextView>(&dialog->item(item))->multiSelect = 1;
        std::vector<std::string> texts;
        for (const vn_SprdQueryRow &row : queries)
            texts.push_back(vn_sprdQueryText(row));
        queryRows.set(texts);
        queryRows.mark([=, this](int row) { return row == chosen; });
        VN_setItemTitle(dialog, MESSAGE, "");
        showAttributes();
        showColumns();
    }

    // Returns false if the user cancels.
    bool run(int *query)
    {
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        int item = 0;
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            // Clears the former hint before the item is handled, because handle may put a new one
            // there.
            if (item > 0)
                VN_setItemTitle(dialog, MESSAGE, "");
            handle(item, VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE);
        }
        *query = chosen;
        return item == OK;
    }

  private:
    // Refers to the list in the setup itself, so each edit changes the setup at once. The result
    // depends on `chosen` and must be fetched anew when another query is picked.
    std::vector<Item> &list() { return queries[size_t(chosen)].group->*items; }

    void showAttributes()
    {
        // Entry i belongs to row i of the view, and clickAttribute and add use row numbers as
        // indices here. So the entries and the shown texts must always be replaced together.
        attributes = vn_sprdAttributes(*queries[size_t(chosen)].group);
        std::vector<std::string> texts;
        for (const vn_SprdAttributeRow &row : attributes)
            texts.push_back(row.text);
        attributeRows.set(texts, /*drawMark=*/nullptr,
                          /*keepsScroll=*/true); // keeps the scroll position when a group is opened
    }

    // Rebuilds the rows after each change and marks the given ones, whose numbers must be those
    // after the change. Without an argument nothing stays marked.
    void showColumns(const std::vector<int> &selected = {})
    {
        std::vector<std::string> texts;
        for (const Item &item : list()) {
            const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, &item.attribute);
            texts.push_back(textOf(item) + "  " + vn_sprdAttributeName(item.attribute) + " (" +
                            (attribute ? attribute->name : "?") + ")");
        }
        columnRows.set(texts);
        columnRows.mark(
            [&](int row) { return std::find(selected.begin(), selected.end(), row) != selected.end(); });
        showDetails(selected);
    }

    void showDetails(const std::vector<int> &selected)
    {
        // Needs `if constexpr`, as a field has no `ascending` and a sort key no `width`: the other
        // branch wouldn't compile. With several rows marked, the last one supplies what is shown.
        if constexpr (std::is_same_v<Item, VN_SprdField>) {
            VN_setTexed(dialog, WIDTH,
                        selected.empty() ? "" : textOf(list()[size_t(selected.back())]).c_str());
        } else {
            const bool up = !selected.empty() && list()[size_t(selected.back())].ascending;
            VN_setStateItem(dialog, ASCENDING, up);
            // Tests for a selection separately, so that both radio items are off when no key is
            // marked.
            VN_setStateItem(dialog, DESCENDING, !selected.empty() && !up);
        }
    }

    void handle(int item, bool isDouble)
    {
        switch (item) {
        case QUERIES:
            // A click beside the rows gives a negative number, which must not become `chosen`,
            // since that is used as an index without another check.
            if (queryRows.clicked() < 0)
                return;
            chosen = queryRows.clicked();
            showAttributes();
            return showColumns();
        case ATTRIBUTES:
            return clickAttribute(isDouble);
        case COLUMNS:
            return showDetails(columnRows.marked());
        case ADD:
            return add();
        case REMOVE:
        case REMOVE_ALL:
            return remove(item == REMOVE_ALL);
        case UP:
        case DOWN:
            return move(item == UP ? -1 : 1);
        case ASCENDING:
        // Stands for DESCENDING as well, which has the same number; a separate case for it would
        // be a duplicate and not compile.
        case WIDTH:
            return changeDetails(item);
        }
    }

    void clickAttribute(bool isDouble)
    {
        const int row = attributeRows.clicked();
        if (row < 0)
            return;
        // This reference points into `attributes`, which showAttributes replaces. It must not be
        // used after that call.
        const vn_SprdAttributeRow &clicked = attributes[size_t(row)];
        if (isDouble && clicked.group) {
            clicked.group->collapsed = !clicked.group->collapsed;
            showAttributes();
        } else if (isDouble) {
            add();
        } else if (clicked.attribute && clicked.attribute->description) {
            VN_setItemTitle(dialog, MESSAGE, clicked.attribute->description);
        }
    }

    void add()
    {
        const std::vector<int> present = columnRows.marked();
        // New items go behind the last marked column, or to the end if none is marked. With
        // columns 1 and 3 marked, two additions land at 4 and 5, in the order of the attribute
        // list.
        int index = present.empty() ? int(list().size()) : present.back() + 1;
        std::vector<int> added;
        for (const int row : attributeRows.marked())
            if (attributes[size_t(row)].attribute) {
                list().insert(list().begin() + index, newItem(list(), attributes[size_t(row)].index));
                added.push_back(index++);
            }
        // Happens when nothing or only headings are marked, as headings have no attribute to add.
        // The setup then isn't marked as edited.
        if (added.empty())
            return VN_setItemTitle(
                dialog, MESSAGE,
                "Select one or many available columns. Double-click on headings to open/collapse.");
        vn_sprdMarkEdited(setup);
        // The new rows become the marked ones, so a further addition follows behind them.
        showColumns(added);
    }

    void remove(bool all)
    {
        std::vector<int> rows = columnRows.marked();
        if (all)
            list().clear();
        else
            for (auto row = rows.rbegin(); row != rows.rend(); ++row)
                list().erase(list().begin() + *row);
        vn_sprdMarkEdited(setup);
        showColumns();
    }

    // Moves the selected rows by one. Does nothing if one of them is already at that end of the list.
    void move(int direction)
    {
        std::vector<int> rows = columnRows.marked();
        if (rows.empty() || (direction < 0 ? rows.front() == 0 : rows.back() == int(list().size()) - 1))
            return;
        // Going down, the lowest row must move first so that neighbours don't swap with each
        // other. Rows 1 and 2 move as 2 to 3, then 1 to 2; in the other order the first item would
        // be carried along twice and end at 3.
        if (direction > 0)
            std::reverse(rows.begin(), rows.end());
        for (int &row : rows) {
            std::swap(list()[size_t(row)], list()[size_t(row + direction)]);
            // The number follows its item, so showColumns marks the same items at their new
            // places.
            row += direction;
        }
        vn_sprdMarkEdited(setup);
        showColumns(rows);
    }

    void changeDetails(int item)
    {
        const std::vector<int> rows = columnRows.marked();
        if (rows.empty())
            return;
        // Applies the value to each marked row. A width is kept within 1 to 200, so 500 becomes
        // 200, and showColumns then writes the limited number back into the field. For sort keys,
        // an item other than ASCENDING means descending.
        for (const int row : rows)
            if constexpr (std::is_same_v<Item, VN_SprdField>)
                list()[size_t(row)].width = std::clamp(VN_getTexedLong(dialog, WIDTH), 1, 200);
            else
                list()[size_t(row)].ascending = item == ASCENDING;
        vn_sprdMarkEdited(setup);
        showColumns(rows);
    }

    __VN_Dialog *const dialog;
    VN_SprdSetup *const setup;
    std::vector<Item> __VN_SprdSetupGroup::*const items;
    vn_TextRows queryRows, attributeRows, columnRows;
    // Has to be declared before `chosen`: members are initialized in this order, and the start
    // value of `chosen` needs the size of this list.
    std::vector<vn_SprdQueryRow> queries;
    std::vector<vn_SprdAttributeRow> attributes;
    int chosen;
};
} // namespace

void VN_sprdSprdSetupDialogue(VN_SprdSetup *setup, int *group, int sort)
{
    __VN_Dialog *dialog = setup ? VN_dialogOpen(sort ? SORT_DIALOG : FIELDS_DIALOG) : nullptr;
    if (!dialog)
        return;
    // The dialog edits the setup directly, so a copy is kept for Cancel.
    VN_SprdSetup former = *setup;
    // Without `group` the dialog starts at the main query, which is row 0.
    int query = group ? *group : 0;
    // The ColumnsDialog is a temporary that ends with this statement, so its pointers into the
    // setup are gone before Cancel replaces the contents below.
    const bool accepted =
        sort ? ColumnsDialog<VN_SprdSortKey>(dialog, setup, &__VN_SprdSetupGroup::sortKeys, query).run(&query)
             : ColumnsDialog<VN_SprdField>(dialog, setup, &__VN_SprdSetupGroup::fields, query).run(&query);
    // Puts back the whole setup, including the marks that vn_sprdMarkEdited changed. The number of
    // the query is passed on only after OK.
    if (!accepted)
        *setup = std::move(former);
    else if (group)
        *group = query;
    VN_dialogClose(dialog);
}
