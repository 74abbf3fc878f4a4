// Functions by which programs read and set the items of a dialog

#include <gtest/gtest.h>

#include <limits.h>
#include <stdlib.h>

#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "tests/heard.h"

namespace
{

// Takes ownership of the text. A null pointer becomes "(null)", so that it differs from an empty
// text.
std::string copyAndFree(char *text)
{
    const std::string copy = text ? text : "(null)";
    free(text);
    return copy;
}

// Item numbers start at 1, while dialog.items is indexed from 0. Direct accesses therefore
// subtract 1.
enum Item { NAME = 1, COUNT, BAR, LIST, BOX, LABEL, ARROWS };

// Reads a dialog with one item of each needed kind from text in memory. The list only points to
// rows, and these point to the characters in texts, so both are members and last as long as the
// dialog.
struct DialogAccess : testing::Test {
    __VN_Dialog dialog = {};
    std::vector<std::string> texts;
    std::vector<__VN_Textnode> rows;

    DialogAccess()
    {
        // After the line of the dialog, each line has the number, kind, title and rectangle of an
        // item, then values of its kind. The 3 at the end of item 2 and the 2 after the rectangle
        // of item 3 join the number and its slider.
        const std::string text = "7, \"Test\", 7, 0, 0, 0, 0, 400, 300\n"
                                 "1, 5, \"two words\", 10, 10, 100, 30, 0, MIN, MAX, 0\n"
                                 "2, 5, \"4\", 10, 40, 100, 60, 2, 0, 10, 3\n"
                                 "3, 9, \"\", 110, 40, 200, 60, 2, 0, 10, 1\n"
                                 "4, 7, \"\", 10, 100, 200, 200, 0\n"
                                 "5, 3, \"On\", 10, 70, 30, 90, 0\n"
                                 "6, 0, \"Label\", 210, 10, 300, 30, 0\n"
                                 "7, 11, \"\", 210, 40, 230, 60, 2, 0, 1, 2, 3\n";
        FILE *file = fmemopen(const_cast<char *>(text.data()), text.size(), "r");
        vn_dialogRead(file, &dialog);
        fclose(file);
    }
    ~DialogAccess() override { VN_dialogDispose(&dialog); }

    std::string textOf(int item)
    {
        char *text = nullptr;
        VN_getTexed(&dialog, item, &text);
        return copyAndFree(text);
    }
    std::pair<int, int> selection(int item)
    {
        // Starts with -1, so that a call that writes nothing isn't taken for a selection at 0.
        int from = -1, to = -1;
        VN_getTextedSelectionCursor(&dialog, item, &from, &to);
        return {from, to};
    }
    // The texts are completed before pointers to them are taken, because a growing vector moves
    // its strings and short ones keep their characters inside themselves.
    void fill(int count)
    {
        texts.clear();
        for (int i = 0; i < count; ++i)
            texts.push_back("row " + std::to_string(i));
        rows.assign(size_t(count), {});
        for (int i = 0; i < count; ++i)
            rows[size_t(i)].text = texts[size_t(i)].data();
    }
};

using Range = std::pair<int, int>;

TEST_F(DialogAccess, TextsAreSelectedWhenSetAndReadWithoutTheirLastBlanks)
{
    VN_setTexed(&dialog, NAME, "12.5   ");
    // The selection covers all 7 characters, including the three blanks that reading drops.
    EXPECT_EQ(Range(0, 7), selection(NAME));
    EXPECT_EQ("12.5", textOf(NAME));
    EXPECT_FLOAT_EQ(12.5f, VN_getTexedFloat(&dialog, NAME));
    EXPECT_EQ(12, VN_getTexedLong(&dialog, NAME));

    VN_setTexed(&dialog, NAME, "   ");
    EXPECT_EQ("", textOf(NAME));
    // A null pointer empties the field, and an empty field counts as 0.
    VN_setTexed(&dialog, NAME, nullptr);
    EXPECT_EQ("", textOf(NAME));
    EXPECT_EQ(0, VN_getTexedLong(&dialog, NAME));
    VN_setTexed(&dialog, NAME, "99999999999");
    // Too large a number ends at the largest int instead of wrapping around.
    EXPECT_EQ(2147483647, VN_getTexedLong(&dialog, NAME));
}

TEST_F(DialogAccess, SelectionsRunForwardsAndStayInTheText)
{
    // The text "two words" has 9 characters. Ends in the wrong order are swapped, an end of -1
    // means the end of the text, and positions outside are moved to 0 or 9.
    const struct {
        int from, to;
        Range selected;
    } cases[] = {{7, 3, {3, 7}}, {2, -1, {2, 9}}, {-5, 100, {0, 9}}, {4, 4, {4, 4}}};
    for (const auto &c : cases) {
        ASSERT_EQ(1, VN_setTextedSelectionCursor(&dialog, NAME, c.from, c.to, /*redraw=*/0));
        EXPECT_EQ(c.selected, selection(NAME)) << c.from << ", " << c.to;
    }
    // A list has no text cursor, and 8 is one more than the number of items. Both are refused with
    // 0.
    EXPECT_EQ(0, VN_setTextedSelectionCursor(&dialog, LIST, 0, 1, /*redraw=*/0));
    EXPECT_EQ(0, VN_setTextedSelectionCursor(&dialog, 8, 0, 1, /*redraw=*/0));

    // An inserted word must also replace text that was selected backwards.
    VN_setTextedSelectionCursor(&dialog, NAME, 9, 4, /*redraw=*/0);
    char *selected = nullptr;
    VN_getTexedSelection(&dialog, NAME, &selected);
    EXPECT_EQ("words", copyAndFree(selected));
    // The word replaces characters 4 to 9, and the cursor goes behind it: 4 + 8 = 12. Without a
    // selection, as below, the word is only inserted.
    VN_insertTexedWord(&dialog, NAME, "or three");
    EXPECT_EQ("two or three", textOf(NAME));
    EXPECT_EQ(Range(12, 12), selection(NAME));
    VN_setTexedCursorPos(&dialog, NAME, 3);
    VN_insertTexedWord(&dialog, NAME, "!");
    EXPECT_EQ("two! or three", textOf(NAME));

    int active = 0;
    EXPECT_EQ(4, VN_getTexedCursorLowPos(&dialog, &active));
    EXPECT_EQ(NAME, active);
    const char *const path = "one two three";
    // The second pointer must lead into the first text. Character 5 is the "w" of "two", so the
    // word from 4 to 7 is selected.
    VN_setTexedSelectedWord(&dialog, NAME, path, path + 5);
    EXPECT_EQ(Range(4, 7), selection(NAME));
}

TEST_F(DialogAccess, ListsScrollWhenTheyHaveMoreRowsThanRoom)
{
    // -1 means that no row is selected, as 0 is a valid row.
    EXPECT_EQ(-1, VN_getTexviewSel(&dialog, LIST));
    fill(5);
    // The last argument asks for row 3 at the top. The list is 100 pixels high and has room for 5
    // rows, so with 5 rows there is nothing to scroll.
    VN_setTexView(&dialog, LIST, 5, rows.data(), 3);
    EXPECT_EQ(5, VN_getTexviewNbVisRows(&dialog, LIST));
    EXPECT_EQ(0, VN_textviewGetTopItem(&dialog, LIST)) << "all rows are seen";

    fill(12);
    VN_setTexView(&dialog, LIST, 12, rows.data(), 3);
    EXPECT_EQ(3, VN_textviewGetTopItem(&dialog, LIST));
    const auto *view = static_cast<const VN_TextView *>(dialog.items[LIST - 1].data);
    EXPECT_FLOAT_EQ(3.6f, view->thumbScale) << "54 pixels of bar for 3 pages of 5 rows";
    // With 12 rows and room for 5, the last possible top row is 12 - 5 = 7.
    VN_textviewSetTopItem(&dialog, LIST, 10);
    EXPECT_EQ(7, VN_textviewGetTopItem(&dialog, LIST));
    VN_setTexView(&dialog, LIST, 12, rows.data(), 40);
    EXPECT_LT(VN_textviewGetTopItem(&dialog, LIST), 12) << "never past the end";
}

TEST_F(DialogAccess, ListsTellWhatIsSelected)
{
    fill(8);
    VN_setTexview(&dialog, LIST, 8, rows.data());
    EXPECT_EQ(1, VN_setTexviewSel(&dialog, LIST, 2, /*value=*/1, /*redraw=*/0));
    EXPECT_EQ(1, VN_setTexviewSel(&dialog, LIST, 6, /*value=*/1, /*redraw=*/0));
    EXPECT_EQ(6, VN_getTexviewSel(&dialog, LIST)) << "one at a time";
    // Rows are counted from 0, so 8 is already behind the last of 8 rows.
    EXPECT_EQ(0, VN_setTexviewSel(&dialog, LIST, 8, /*value=*/1, /*redraw=*/0));

    static_cast<VN_TextView *>(dialog.items[LIST - 1].data)->multiSelect = 1;
    rows[2].kind = 5;
    // With multiSelect, row 2 joins row 6, which is still selected. The caller must free the array
    // of entries.
    VN_setTexviewSel(&dialog, LIST, 2, /*value=*/1, /*redraw=*/0);
    int count = 0, *entries = nullptr, kind = 0;
    VN_getTexviewMultSel(&dialog, LIST, &count, &entries);
    EXPECT_EQ((std::vector<int>{2, 6}), std::vector<int>(entries, entries + count));
    free(entries);
    // With several rows selected, the kind and the text are those of the first, row 2.
    VN_getTexviewType(&dialog, LIST, &kind);
    EXPECT_EQ(5, kind);
    char *text = nullptr;
    VN_getTexviewEntry(&dialog, LIST, &text);
    EXPECT_EQ("row 2", copyAndFree(text));
}

TEST_F(DialogAccess, RangesOfANumberAndItsSliderAreSetTogether)
{
    const auto *edit = static_cast<const VN_TextEdit *>(dialog.items[COUNT - 1].data);
    const auto *slider = static_cast<const VN_SliderData *>(dialog.items[BAR - 1].data);
    // This function takes the number of an item, VN_scrollSetInterval below takes its index.
    // Either end of the pair may be named, and both items get the range.
    VN_setSliderMinMaxi(&dialog, COUNT, 2, 50);
    EXPECT_EQ(50, edit->max);
    EXPECT_EQ(2, slider->min);
    VN_scrollSetInterval(&dialog, BAR - 1, -1, 1);
    EXPECT_EQ(-1, edit->min);
    EXPECT_EQ(1, slider->max);
}

TEST_F(DialogAccess, StatesAndTitlesArePlacedAndReadBack)
{
    int on = 0;
    VN_setStateItem(&dialog, BOX, 1);
    VN_getStateItem(&dialog, BOX, &on);
    EXPECT_EQ(1, on);
    // Not only 1 but also another value such as 7 ghosts an item. The state 3, in contrast, is
    // ignored and leaves the item ghosted.
    VN_setStateGhost(&dialog, BOX, 7);
    EXPECT_EQ(VN_STATE_GHOSTED, VN_getStateControl(&dialog, BOX));
    VN_setStateControl(&dialog, BOX, VN_StateControl(3));
    EXPECT_EQ(VN_STATE_GHOSTED, VN_getStateControl(&dialog, BOX));

    char *title = nullptr;
    VN_setItemTitleGhost(&dialog, LABEL, "Other", /*ghost=*/1);
    VN_getItemTitle(&dialog, LABEL, &title);
    EXPECT_EQ("Other", copyAndFree(title));
    EXPECT_EQ(1, VN_getStateGhost(&dialog, LABEL));

    // Missing items and items of another kind are ignored.
    VN_setItemTitle(&dialog, 30, "x");
    VN_setStateItem(&dialog, NAME, 1);
    VN_setTexed(nullptr, NAME, "x");
    EXPECT_EQ("two words", textOf(NAME));
}

// Calls the calculator directly with the text of a field and its type. A null result, "(null)"
// here, means that fields of this type aren't calculated. In "5*-2" and "1e-5" the minus is the
// operation that counts: 5 - 2 = 3 and 1 - 5 = -4. Division by 0 keeps the first number.
TEST(DialogCalculator, NumbersAreWorkedOutWhenTheyAreLeft)
{
    const struct {
        VN_FieldType type;
        const char *typed, *result, *warning;
    } cases[] = {
        {VN_FIELD_INT, "12*4", "48", ""},
        {VN_FIELD_INT, "2*3+4", "6", ""}, // only one operation is allowed
        {VN_FIELD_INT, "-5-3", "-8", ""}, // the first minus is a sign
        {VN_FIELD_INT, "5*-2", "3", ""},
        {VN_FIELD_INT, "-7/2", "-3", ""},
        {VN_FIELD_INT, "10/0", "10", ""},
        {VN_FIELD_INT, "99999999999", "2147483647", ""},
        {VN_FIELD_INT, "", "0", ""},
        {VN_FIELD_FLOAT, "  2.5", "2.5000", ""},
        {VN_FIELD_FLOAT, "1/4", "0.2500", ""},
        {VN_FIELD_FLOAT, "1e-5", "-4.0000", ""},
        {VN_FIELD_FLOAT_FROM0, "2-5", "0.0000", "rounded to 0.0"},
        {VN_FIELD_INT_FROM0, "-3", "0", "rounded to 0"},
        {VN_FIELD_INT_FROM1, "0", "1", "changed to 1"},
        {VN_FIELD_TEXT, "1+1", "(null)", ""},
        {VN_FIELD_INT_PLAIN, "1+1", "(null)", ""},
    };
    // The quotient 2147483648 doesn't fit in an int, and a plain division would stop the program
    // on many processors.
    EXPECT_EQ(INT_MIN, vn_doCalcI(INT_MIN, -1, '/'));

    std::string messages;
    VN_standaloneRenderer = 1;
    // Collects the warnings while it exists. The text is emptied before each case.
    const Heard heard([&messages](const vn_Message &message) { messages += message.text; });
    for (const auto &c : cases) {
        messages.clear();
        const bool isReal = c.type == VN_FIELD_FLOAT || c.type == VN_FIELD_FLOAT_FROM0;
        EXPECT_EQ(c.result, copyAndFree(vn_textedPerformCalc(c.typed, c.type, isReal ? "%3.4f" : "%d")))
            << c.typed;
        EXPECT_NE(messages.npos, messages.find(c.warning)) << messages;
        // An empty warning is found in any message, so the check above can't notice an unexpected
        // one. This one does.
        EXPECT_EQ(messages.empty(), !*c.warning) << messages;
    }
    VN_standaloneRenderer = 0;
}

} // namespace
