// Input in dialogs: clicks, keys and drags, and their results

#include <gtest/gtest.h>

#include <stdlib.h>

#include <algorithm>
#include <initializer_list>
#include <string>
#include <vector>

#include "core/dialog/field.h"
#include "core/system/textlist.h"
#include "dialogs/colour_sliders.h"
#include "dialogs/cylinder.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/gl/text_keys.h"
#include "platform/gl/wheel.h"
#include "platform/irix/clock.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/dialog_screen.h"

namespace
{

using Steps = std::vector<gl::Step>;

// Joins two scripts, so that they are played as one uninterrupted sequence of input.
Steps operator+(Steps a, const Steps &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

Steps clickAt(int x, int y, int button = gl::LEFTMOUSE)
{
    return {gl::pointer(x, y), gl::press(button), gl::release(button)};
}

// Makes characters as the keyboard delivers them, without presses of keys. For keys without a
// character, and for Escape here, key() is used.
Steps typed(const std::string &text)
{
    Steps steps;
    for (const char character : text)
        steps.push_back(gl::type(character));
    return steps;
}

Steps key(int device)
{
    return {gl::press(device), gl::release(device)};
}

// Runs dialogs with scripted input and a clock that moves only when a test or a wait advances it.
// Double clicks thus don't depend on the speed of the computer. A test calls open(), then
// answers() with the steps of the user.
struct DialogEvents : DialogScreen {
    __VN_Dialog *dialog = nullptr;

    void SetUp() override
    {
        DialogScreen::SetUp();
        VN_initEvent();
        passed = 0;
        // setClock returns the former clock, which TearDown puts back. The second function makes
        // waiting advance the time without any delay.
        clock = irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
        VN_doubleClickDelay = 30;
    }
    void TearDown() override
    {
        irix::setClock(clock);
        DialogScreen::TearDown();
    }

    // The first item becomes the default, which Return confirms, so tests put their Ok button
    // there.
    void open(const std::vector<std::string> &items)
    {
        dialog = define(items);
        dialog->defaultItem = 1;
        VN_dialogStart();
        VN_dialogDraw(dialog);
    }

    // Takes item numbers from 1. Positions are read from the dialog at the time of the call, so
    // steps must be made after it has been defined and again after it has moved.
    VN_Scroll &item(int number) { return dialog->items[number - 1]; }
    Steps clickOn(int number, int button = gl::LEFTMOUSE)
    {
        // The time advances while the steps are made, not while they are played. This separates
        // the click from earlier input, but not from another click in the same script.
        passed += 1; // prevents a double click
        return clickAt((item(number).x1 + item(number).x2) / 2, (item(number).y1 + item(number).y2) / 2,
                       button);
    }
    // The first position is where the button is pressed, the last one where it is released.
    Steps drag(int x1, int y1, std::initializer_list<std::pair<int, int>> positions)
    {
        Steps steps = {gl::pointer(x1, y1), gl::press(gl::LEFTMOUSE)};
        for (const auto &[x, y] : positions)
            steps.push_back(gl::pointer(x, y));
        steps.push_back(gl::release(gl::LEFTMOUSE));
        return steps;
    }

    // Returns the answers of the dialog: "1 2" are item numbers, "2!" is a double click.
    std::string answers(const Steps &steps)
    {
        passed += 1;
        gl::play(steps);
        std::string chosen;
        try {
            for (;;) {
                const VN_Event *event = VN_dialogHandleEvent(dialog);
                if (event->type == VN_EVENT_DIALOG_ITEM || event->type == VN_EVENT_DIALOG_DOUBLE)
                    chosen += (chosen.empty() ? "" : " ") + std::to_string(event->code) +
                              (event->type == VN_EVENT_DIALOG_DOUBLE ? "!" : "");
            }
        } catch (const gl::NoInput &) {
        }
        return chosen;
    }
    // The field hands over a copy, which is freed here after it has been turned into a string.
    std::string text(int number)
    {
        char *text = nullptr;
        VN_getTexed(dialog, number, &text);
        const std::string copy = text ? text : "(null)";
        free(text);
        return copy;
    }

    // Static, so that the functions of the clock and the callbacks of items can use it without
    // captures.
    static inline double passed = 0; // seconds

  private:
    irix::Clock clock;
};

TEST_F(DialogEvents, AButtonIsChosenWhereItIsReleased)
{
    open({"2,\"Ok\",10,10,90,34,0", "2,\"Cancel\",110,10,190,34,0", "3,\"Box\",10,50,90,68,0",
          "0,\"Label\",10,100,90,115,0"});
    const int x = item(1).x1 + 5, y = item(1).y1 + 5, other = item(2).x1 + 5;
    const struct {
        const char *what;
        Steps steps;
        const char *answer;
    } cases[] = {
        {"a click", clickOn(1), "1"},
        {"a box", clickOn(3), "3"},
        {"a label", clickOn(4), ""},
        {"released beside it", drag(x, y, {{x, y + 30}}), ""},
        {"released on another", drag(x, y, {{other, y}}), ""},
        {"left and come back to", drag(x, y, {{x, y + 30}, {x + 1, y}}), "1"},
        {"Return", typed("\r"), "1"},
        {"Escape", key(gl::ESCKEY), "2"},
        {"Escape that has ended a picture", {gl::release(gl::ESCKEY)}, ""},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.answer, answers(c.steps)) << c.what;
    // A ghosted button takes no clicks, although the same click has chosen it above.
    VN_setStateGhost(dialog, 1, /*ghost=*/1);
    EXPECT_EQ("", answers(clickOn(1)));
}

TEST_F(DialogEvents, EscapeClosesADialogThatCanOnlyBeAccepted)
{
    open({"2,\"Ok\",10,10,90,34,0", "3,\"Box\",10,50,90,68,0"});
    gl::play(key(gl::ESCKEY));
    // Without a Cancel button, Escape answers with Ok as well. Only vn_dialogEscaped tells the two
    // apart, and the next real confirmation must clear it.
    while (VN_dialogGetEvent(dialog) != 1) {
    }
    EXPECT_TRUE(vn_dialogEscaped);
    gl::play(typed("\r"));
    while (VN_dialogGetEvent(dialog) != 1) {
    }
    EXPECT_FALSE(vn_dialogEscaped);
}

// The button of the window manager cancels the dialog. After that, the code below the dialog must get the event.
TEST_F(DialogEvents, TheWindowCanBeClosedUnderADialog)
{
    open({"2,\"Ok\",10,10,90,34,0", "2,\"Cancel\",110,10,190,34,0"});
    // An index from 0, so this is item 2.
    dialog->cancelItem = 1;
    EXPECT_EQ("2", answers({gl::post(gl::WINQUIT, VN_sysid)}));
    // The dialog holds the event back while it is open, as otherwise it would read it again
    // itself. VN_dialogEnd puts it into the queue.
    EXPECT_EQ(0, gl::qtest());
    VN_dialogEnd();
    EXPECT_EQ(gl::WINQUIT, gl::qtest());
    gl::qread(nullptr);

    // The program couldn't be closed, and the user has gone on working with it.
    EXPECT_EQ("2", answers({gl::post(gl::WINQUIT, VN_sysid)}));
    // An ordinary choice after the request drops the held event, so nothing comes into the queue
    // at the end.
    EXPECT_EQ("1", answers(clickOn(1)));
    VN_dialogEnd();
    EXPECT_EQ(0, gl::qtest());
}

TEST_F(DialogEvents, AHeldButtonLooksPressedWhileThePointerIsOnIt)
{
    open({"2,\"Ok\",10,10,90,34,0"});
    const auto before = seen();
    const int x = item(1).x1 + 5, y = item(1).y1 + 5;
    // The button is pressed and left before the release. It must look as before, with no trace of
    // being pressed.
    EXPECT_EQ("", answers(drag(x, y, {{x, y + 60}})));
    EXPECT_EQ(before, seen());
}

TEST_F(DialogEvents, NumbersAreWorkedOutWhenTheyAreLeft)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"7\",10,110,190,136,2,MIN,MAX,0",
          "5,\"0.123456\",10,80,190,106,1,MIN,MAX,0", "5,\"name\",10,50,190,76,0,MIN,MAX,0"});
    // Counts the calls of refresh. It is static for the lambda without captures and is reset
    // because it would keep its value if the test were repeated.
    static int refreshed;
    refreshed = 0;
    item(2).refresh = [](__VN_Dialog *) { return ++refreshed; };

    // When the dialog opens, the first text is selected and replaced by what is typed. Letters are ignored. Whole
    // numbers end at a point.
    EXPECT_EQ("2", answers(typed("1x2.5*4\r")));
    EXPECT_EQ("48", text(2));
    EXPECT_EQ(1, refreshed);
    // active is an index from 0, so the cursor is now in item 3.
    EXPECT_EQ(3, dialog->active + 1);
    // Leaving a field in which nothing was typed must not format its number again, which could
    // lose digits.
    EXPECT_EQ("1", answers(clickOn(1)));
    EXPECT_EQ("0.123456", text(3)) << "nobody typed there";

    EXPECT_EQ("", answers(typed("\t")));
    EXPECT_EQ("1", answers(typed("two, words\b!\r")));
    EXPECT_EQ("two, word!", text(4));
    Steps back = {gl::press(gl::LEFTSHIFTKEY), gl::type('\t'), gl::release(gl::LEFTSHIFTKEY)};
    // Shift and Tab go back to item 3, where 2.5 / 8 = 0.3125 is worked out by the click on Ok.
    EXPECT_EQ("1", answers(back + typed("2,5/8") + clickOn(1)));
    EXPECT_EQ("0.3125", text(3)) << "a comma is a point";
    // Each factor, about 1e30, fits in a float, but the product of about 1e60 doesn't. The field
    // then returns to its former number.
    EXPECT_EQ("1", answers(typed("\t\t") + back + typed(std::string(30, '9') + "*" + std::string(30, '9')) +
                           clickOn(1)));
    EXPECT_EQ("0.3125", text(3)) << "an infinite product is no number";
}

TEST_F(DialogEvents, ADoubleClickCountsAlsoIfItsFirstClickTakesLong)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"7\",10,110,190,136,2,MIN,MAX,0",
          "5,\"0.123456\",10,80,190,106,1,MIN,MAX,0"});
    // Leaving the changed item 2 calls this during the first click and lets a second pass. The
    // time between the clicks must not include it.
    item(2).refresh = [](__VN_Dialog *) { return int(passed += 1); };
    const Steps click = clickOn(3);
    // The same steps are used twice, so that the clock doesn't advance between them. The double
    // click selects the number, and the 8 replaces it; a single click would only insert the 8 into
    // it.
    answers(typed("5") + click + click + typed("8") + clickOn(1));
    EXPECT_EQ("8.0000", text(3));
}

// Points and signs belong to numbers, even where a field refuses them.
TEST_F(DialogEvents, TheBellRingsForLettersInNumbers)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"7\",10,110,190,136,4,MIN,MAX,0"});
    // The record of the calls contains a ringbell() for each refused letter. Both pieces are typed
    // into the same field, one after the other.
    for (const auto &[piece, rings] : {std::pair{"-.", 0}, {"a", 1}}) {
        const std::vector<std::string> calls = gl::record([&] { answers(typed(piece)); });
        EXPECT_EQ(rings, std::ranges::count(calls, "ringbell()")) << piece;
    }
}

// The same record is shown again later and must not contain the abandoned text.
TEST_F(DialogEvents, TypedTextIsForgottenWhenItsDialogIsCancelled)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"1\",10,110,190,136,1,MIN,MAX,0"});
    answers(typed("5") + key(gl::ESCKEY));
    // The field still had an unfinished 5 when Escape ended the dialog. If that were remembered,
    // Return below would work out the field again and change the text set here.
    VN_dialogClose(dialog);

    VN_setTexed(dialog, 2, "0.123456");
    VN_dialogStart();
    VN_dialogDraw(dialog);
    EXPECT_EQ("1", answers(typed("\r")));
    EXPECT_EQ("0.123456", text(2)) << "nobody typed there";
}

TEST_F(DialogEvents, ReturnReadsABlockToItsEndBeforeTheOneBesideItAndConfirmsInTheLastText)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"low\",10,40,390,66,0,MIN,MAX,0",
          "5,\"right\",200,130,390,156,0,MIN,MAX,0", "5,\"right, below\",200,100,390,126,0,MIN,MAX,0",
          "5,\"left, below\",10,86,190,112,0,MIN,MAX,0", "5,\"left\",10,115,190,141,0,MIN,MAX,0"});
    // Index 5 is item 6, the upper left text. Heights grow upwards, so the order is 6, 5 at the
    // left, 3, 4 at the right, then 2 below both. Each Return answers with the text it leaves, and
    // the one in item 2 confirms with 1.
    dialog->active = 5;
    EXPECT_EQ("6 5 3 4 1", answers(typed("\r\r\r\r\r")));
}

TEST_F(DialogEvents, OnlyWhereReturnConfirmsTheButtonIsMarked)
{
    open({"2,\"Ok\",10,10,90,34,0", "5,\"first\",10,110,190,136,0,MIN,MAX,0",
          "5,\"last\",10,80,190,106,0,MIN,MAX,0"});
    const auto button = [this] {
        const VN_Scroll &ok = item(1);
        // Both corners belong to the button, hence the + 1 in each direction.
        std::vector<uint32_t> pixels(size_t((ok.x2 - ok.x1 + 1) * (ok.y2 - ok.y1 + 1)));
        gl::readdisplay(ok.x1, ok.y1, ok.x2, ok.y2, pixels.data());
        return pixels;
    };
    // The cursor starts in the first text, where Return only goes on to the next one. Tab and a
    // click lead to the last text, where Return confirms.
    const std::vector<uint32_t> plain = button();
    answers(typed("\t"));
    const std::vector<uint32_t> marked = button();
    EXPECT_NE(plain, marked);
    answers({gl::press(gl::LEFTSHIFTKEY), gl::type('\t'), gl::release(gl::LEFTSHIFTKEY)});
    EXPECT_EQ(plain, button());
    answers(clickOn(3));
    EXPECT_EQ(marked, button());
}

// For blocks of items beside each other, with rows at the same heights
TEST(ReadingOrder, GoesDownTheColumnsOfDialogs)
{
    modulePages(); // with the dialogs
    const struct {
        int dialog;
        std::vector<int> texts;
    } cases[] = {
        {9001, {37, 41, 45, 20, 24}}, {2089, {6, 7, 14, 16}}, {1130, {2, 4, 8, 41}}, {1090, {19, 20, 21}}};
    for (const auto &each : cases) {
        std::vector<int> order = vn_dialogReadingOrder(VN_dialogGet(each.dialog));
        // The order contains other items too. Only the texts of the case are kept, in the order
        // they were found.
        std::erase_if(order,
                      [&](int item) { return std::ranges::find(each.texts, item) == each.texts.end(); });
        EXPECT_EQ(each.texts, order) << each.dialog;
    }
}

TEST_F(DialogEvents, TheMouseAndTheArrowsSelectInTexts)
{
    open({"5,\"one two three\",10,50,190,76,0,MIN,MAX,0"});
    const int left = item(1).x1 + 15 + (item(1).y2 - item(1).y1 + 2 - VN_texheight) / 2, y = item(1).y1 + 10;
    // Gives the left edge of a character, which is also the place of the cursor before it.
    const auto columnAt = [left](int column) { return left + column * VN_texwidth; };
    const auto shifted = [](const Steps &steps) {
        return Steps{gl::press(gl::LEFTSHIFTKEY)} + steps + Steps{gl::release(gl::LEFTSHIFTKEY)};
    };
    // The cases follow each other in one field, and those with keys alone start from the cursor
    // and selection of the case before. Shift with two arrows from 3 selects " t", an arrow back
    // leaves " ", and an arrow without Shift ends the selection.
    const struct {
        const char *what;
        Steps steps;
        const char *selected;
    } cases[] = {
        {"a word by the middle button", clickAt(columnAt(5), y, gl::MIDDLEMOUSE), "two"},
        {"all by the right one", clickAt(columnAt(5), y, gl::RIGHTMOUSE), "one two three"},
        {"dragged", drag(columnAt(4), y, {{columnAt(6), y}, {columnAt(9), y}}), "two t"},
        {"dragged backwards", drag(columnAt(7), y, {{columnAt(2), y}}), "e two"},
        {"by Shift and an arrow",
         clickAt(columnAt(3), y) + shifted(key(gl::RIGHTARROWKEY) + key(gl::RIGHTARROWKEY)), " t"},
        {"back again", shifted(key(gl::LEFTARROWKEY)), " "},
        {"the cursor alone", key(gl::LEFTARROWKEY), "(null)"},
        {"to the end", clickAt(columnAt(8), y) + shifted(key(gl::ENDKEY)), "three"},
        {"to the start", clickAt(columnAt(4), y) + shifted(key(gl::HOMEKEY)), "one "},
        {"from the start", key(gl::HOMEKEY) + shifted(key(gl::RIGHTARROWKEY)), "o"},
    };
    for (const auto &c : cases) {
        answers(c.steps);
        char *selected = nullptr;
        VN_getTexedSelection(dialog, 1, &selected);
        EXPECT_STREQ(c.selected, selected ? selected : "(null)") << c.what;
        free(selected);
    }
    // The typed X replaces the characters 2 to 7, "e two", although they were selected backwards.
    answers(drag(columnAt(7), y, {{columnAt(2), y}}) + typed("X"));
    EXPECT_EQ("onX three", text(1));
    // Two Deletes at the start remove "on". At the end, Backspace removes the last "e", and Delete
    // finds nothing behind the cursor.
    answers(key(gl::HOMEKEY) + typed("\177\177") + key(gl::ENDKEY) + typed("\b\177"));
    EXPECT_EQ("X thre", text(1)) << "Delete takes what is behind the cursor";
}

// A dialog with a list as item 2. The list refers to rows and texts of this object without copying
// them, so TearDown detaches them before the dialog is dealt with.
struct DialogLists : DialogEvents {
    static constexpr int LIST = 2;
    std::vector<std::string> texts;
    std::vector<__VN_Textnode> rows;

    void fill(int count)
    {
        open({"2,\"Ok\",10,10,90,34,0", "7,\"\",10,50,190,150,0"});
        for (int i = 0; i < count; ++i)
            texts.push_back("row " + std::to_string(i));
        rows.assign(size_t(count), {});
        for (int i = 0; i < count; ++i)
            rows[size_t(i)].text = texts[size_t(i)].data();
        VN_setTexview(dialog, LIST, count, rows.data());
    }
    void TearDown() override
    {
        VN_setTexview(dialog, LIST, 0, nullptr);
        DialogEvents::TearDown();
    }
    // Rows are 20 pixels high and counted from the top; 10 pixels further down is the middle of a
    // row. After scrolling, 0 is the first visible row and not the first of all.
    Steps row(int number) // of the visible rows
    {
        return clickAt(item(LIST).x1 + 50, item(LIST).y2 - 10 - 20 * number);
    }
    // Reads the marks in the rows themselves, with a blank behind each number.
    std::string selected()
    {
        std::string all;
        for (size_t i = 0; i < rows.size(); ++i)
            all += rows[i].selected ? std::to_string(i) + " " : "";
        return all;
    }
};

TEST_F(DialogLists, ClicksSelectRows)
{
    fill(12);
    EXPECT_EQ("2", answers(row(1)));
    EXPECT_EQ("1 ", selected());
    EXPECT_EQ("2", answers(row(3)));
    EXPECT_EQ("3 ", selected());
    // A second click, too late for a double click, takes the selection back.
    EXPECT_EQ("2", answers(row(3)));
    EXPECT_EQ("", selected());
    EXPECT_EQ("2 2!", answers(row(2) + row(2)));
    EXPECT_EQ("2 ", selected()) << "a double click chooses the row";

    static_cast<VN_TextView *>(item(LIST).data)->multiSelect = 1;
    // Row 0 now differs in kind from the others, which have 0. Rows of different kinds aren't
    // selected together: Shift adds row 4 to row 2, but row 0 is refused. A plain click on row 0
    // selects it in place of the others.
    rows[0].kind = 1;
    const auto shifted = [&](int number) {
        return answers(Steps{gl::press(gl::LEFTSHIFTKEY)} + row(number) +
                       Steps{gl::release(gl::LEFTSHIFTKEY)});
    };
    shifted(4);
    shifted(0);
    EXPECT_EQ("2 4 ", selected());
    // A plain click on a selected row takes only this row out of the selection.
    answers(row(4));
    EXPECT_EQ("2 ", selected());
    answers(row(0));
    EXPECT_EQ("0 ", selected());
    answers(row(1));
    EXPECT_EQ("1 ", selected());
}

TEST_F(DialogLists, TheBarScrollsThem)
{
    fill(12); // 3 pages of 5 rows
    // The bar stands at the right, outside of the rectangle of the list.
    const int x = item(LIST).x2 + 10, top = item(LIST).y2, low = item(LIST).y1;
    // Each case starts from the top row that the one before has left. A click beside the thumb
    // moves by a page of 5 rows, an arrow by 1 and the wheel by 3. The last page starts at row 10,
    // although only rows 10 and 11 are on it.
    const struct {
        const char *what;
        Steps steps;
        int topRow;
    } cases[] = {
        {"below the thumb", clickAt(x, low + 25), 5},
        {"again", clickAt(x, low + 25), 10},
        {"at the end", clickAt(x, low + 22), 10},
        {"above the thumb", clickAt(x, top - 25), 5},
        {"the upper arrow", clickAt(x, top - 5), 4},
        {"the lower arrow", clickAt(x, low + 5), 5},
        {"the thumb, dragged to the end", drag(x, top - 45, {{x, low + 22}}), 10},
        {"and back", drag(x, low + 25, {{x, low + 40}, {x, top}}), 0},
        {"the wheel of the mouse", {gl::pointer(x - 50, low + 25), gl::post(gl::WHEELDOWN, 1)}, 3},
        {"and back", {gl::post(gl::WHEELUP, 1)}, 0},
    };
    for (const auto &c : cases) {
        // Scrolling is no choice, so the dialog must not answer, and no row may become selected.
        EXPECT_EQ("", answers(c.steps)) << c.what;
        EXPECT_EQ(c.topRow, VN_textviewGetTopItem(dialog, LIST)) << c.what;
    }
    EXPECT_EQ("", selected());
}

TEST_F(DialogEvents, TuningArrowsStepTheirNumber)
{
    open({"5,\"3\",10,50,90,76,4,0,20,0", "11,\"\",100,50,120,76,1,0,0.5,2,5",
          "5,\"1\",10,80,90,106,1,-2,2,0", "11,\"\",100,80,120,106,3,0,0.5,1,5"});
    // Clicks 4 pixels from the upper or lower edge, clearly in one of the two arrows.
    const auto half = [&](int number, bool upper, int button) {
        return clickAt(item(number).x1 + 10, upper ? item(number).y2 - 4 : item(number).y1 + 4, button);
    };
    // The first arrows step by 0.5, 2 or 5 with the left, middle or right button: 3 - 0.5 = 2.5,
    // cut to 2, then 2 + 5 = 7.
    EXPECT_EQ("2", answers(half(2, false, gl::LEFTMOUSE)));
    EXPECT_EQ("2", text(1)) << "2.5, without what stands behind the point";
    answers(half(2, true, gl::RIGHTMOUSE));
    EXPECT_EQ("7", text(1));
    // 1 + 5 = 6 is more than the field allows, so it stops at 2.
    answers(half(4, true, gl::RIGHTMOUSE));
    EXPECT_EQ("2.000000", text(3)) << "its largest";

    // While the button is held, the number goes on changing after half a second.
    gl::play({gl::pointer(item(2).x1 + 10, item(2).y2 - 4), gl::press(gl::MIDDLEMOUSE), gl::polls(400),
              gl::release(gl::MIDDLEMOUSE)});
    VN_dialogHandleEvent(dialog);
    // A single step would only lead from 7 to 9, so a number above 10 proves that the steps were
    // repeated.
    EXPECT_GT(VN_getTexedLong(dialog, 1), 10);
}

TEST_F(DialogEvents, SlidersWriteTheirNumber)
{
    // Items 2 and 5 write to item 1, item 4 to item 3 and item 7 to item 6. Item 5 has the empty
    // range from 0 to 0, where the length of its bar can't be found by division.
    open({"5,\"0\",10,50,90,76,2,0,10,2", "9,\"\",100,50,300,76,1,0,10,20", "5,\"0\",10,80,90,106,2,0,10,4",
          "10,\"\",320,10,340,190,3,0,10,20", "9,\"\",100,120,300,146,1,0,0,0",
          "5,\"0\",10,150,90,176,7,-2147483648,2147483647,2", "9,\"\",100,150,300,176,6,-10,10,10"});
    const int x = item(2).x1, y = item(2).y1 + 5;
    // The slider is 200 pixels long for 0 to 10, so 150 pixels are 7.5. The upright one has 180
    // pixels, of which 135 are 7.5 as well.
    EXPECT_EQ("2", answers(clickAt(x + 150, y)));
    EXPECT_EQ("8", text(1)) << "7.5, rounded";
    answers(clickAt(item(4).x1 + 5, item(4).y1 + 135));
    EXPECT_EQ("7", text(3)) << "up and down it is cut";

    // Beyond the end the value stays at the limit, and it follows the pointer back.
    answers(drag(x + 150, y, {{x + 300, y}, {x + 260, y}}));
    EXPECT_EQ("8", text(1));
    answers(drag(x + 20, y, {{x - 100, y}}));
    EXPECT_EQ("0", text(1));

    // Also if the field itself accepts any number
    answers(drag(x + 150, item(7).y1 + 5, {{x + 50, item(7).y1 + 5}}));
    EXPECT_EQ("-5.000000", text(6));

    // The length of the bar is proportional to the number.
    const auto barEnd = [&] {
        // Changes of texts are shown later than they are made, so they must be brought to the
        // screen before the picture is taken. The bar ends at the first pixel of another colour.
        vn_dialogsShowChanges();
        const gl::Image image = gl::image(0);
        const uint32_t bar = image.at(x + 3, y + 4);
        int end = x + 3;
        while (image.at(end, y + 4) == bar)
            ++end;
        return end - x;
    };
    VN_setTexed(dialog, 1, "5");
    EXPECT_NEAR(100, barEnd(), 2);
    // 50 is beyond the range, and the bar must stop within its frame instead of growing to five
    // times the length.
    VN_setTexed(dialog, 1, "50");
    EXPECT_NEAR(198, barEnd(), 2);
}

TEST_F(DialogEvents, PopupsAnswerWithTheChosenEntry)
{
    open({"2,\"Ok\",10,10,90,34,0", "12,\"\",10,50,190,76\n7\n1\n3\n0\nFirst\n0\nSecond\n0\nThird"});
    const auto before = seen();
    // Opens the popup by a click and plays the steps in its menu. The result is the item number
    // and the index of the entry, counted from 0, or "0:-1" if the menu was left without a choice.
    const auto chosen = [&](const Steps &steps) {
        passed += 1;
        gl::play(clickOn(2) + steps);
        const VN_Event *event = VN_dialogHandleEvent(dialog);
        while (event->device == gl::INPUTCHANGE)
            event = VN_dialogHandleEvent(dialog);
        return std::to_string(event->code) + ":" + std::to_string(event->value);
    };
    const auto inMenu = [](int device) { // menus read the keyboard continuously
        return Steps{gl::polls(99), gl::press(device), gl::polls(99), gl::release(device)};
    };
    EXPECT_EQ("0:-1", chosen(inMenu(gl::ESCKEY)));
    EXPECT_EQ(before, seen());
    EXPECT_EQ("2:1", chosen(inMenu(gl::DOWNARROWKEY) + inMenu(gl::RETKEY)));
    EXPECT_EQ(1, VN_popupGetSelItem(dialog, 2));
    EXPECT_NE(before, seen()) << "its label";
    // The first entry is selected again, so the picture must be the one from the beginning. The 7
    // is the number behind the line of the popup in its record.
    VN_setPopMenuSel(dialog, 2, 7, 0);
    EXPECT_EQ(before, seen());

    const char *const labels[] = {"One", "Two"};
    VN_popupReplaceItemList(dialog, 2, 7, 2, labels);
    EXPECT_EQ(1, VN_popupSelectByText(dialog, 2, 7, "Two"));
    EXPECT_STREQ("Two", VN_popupGetItemName(dialog, 2));
    // An unknown text is reported with 0, and the selection goes to the first entry instead of
    // staying at "Two".
    EXPECT_EQ(0, VN_popupSelectByText(dialog, 2, 7, "Third"));
    EXPECT_STREQ("One", VN_popupGetItemName(dialog, 2));
}

TEST_F(DialogEvents, ColourSlidersKeepTheirColourInEachModel)
{
    modulePages(); // with the template of the sliders
    dialog =
        define({"2,\"Ok\",10,10,90,34,0", "13,\"Paint\",20,50,380,180,0,0,0,1,0,0.25,0.5,0.75,1"}, 420, 400);
    dialog->rgb = 1;
    VN_dialogStart();
    VN_dialogDraw(dialog);
    auto *group = static_cast<VN_StructColSliders *>(item(2).data);
    ASSERT_NE(nullptr, group->subDialog);
    // The sliders are items of a dialog within the dialog, with item numbers of their own.
    const auto itemOf = [&](int number) { return &group->subDialog->items[number - 1]; };
    const auto onPart = [&](int number) {
        passed += 1;
        return clickAt((itemOf(number)->x1 + itemOf(number)->x2) / 2,
                       (itemOf(number)->y1 + itemOf(number)->y2) / 2);
    };
    // Compares the colour twice: as the accessor returns it, and as it is seen in the sample, item
    // 2 of the inner dialog. A pixel has red in its lowest byte, then green, then blue.
    const auto expectColour = [&](float red, float green, float blue) {
        const VN_RGBA colour = VN_getColor(dialog, 2);
        EXPECT_NEAR(red, colour.red, 1e-4f);
        EXPECT_NEAR(green, colour.green, 1e-4f);
        EXPECT_NEAR(blue, colour.blue, 1e-4f);
        const uint32_t swatch = gl::image(0).at(itemOf(2)->x1 + 5, itemOf(2)->y1 + 5);
        EXPECT_NEAR(red * 255, swatch & 0xff, 1);
        EXPECT_NEAR(green * 255, swatch >> 8 & 0xff, 1);
        EXPECT_NEAR(blue * 255, swatch >> 16 & 0xff, 1);
    };
    using enum dialogs::colour_sliders::Item;
    expectColour(0.25f, 0.5f, 0.75f);

    // Three clicks go through the models and end at RGB. The labels must change each time, to one
    // letter of the model each, while the colour stays the same. The three labels are 4 item
    // numbers apart.
    for (const char *labels : {"HLS", "HSV", "RGB"}) {
        EXPECT_EQ("", answers(onPart(MODEL)));
        expectColour(0.25f, 0.5f, 0.75f);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(labels[i], static_cast<VN_TitleData *>(itemOf(RED_LABEL + 4 * i)->data)->title[0]);
    }

    VN_setColor(dialog, 2, {1, 0, 0.5f, 0});
    expectColour(1, 0, 0.5f);
    // The right button selects the whole number, so that 0.2 replaces it. Return goes on to green
    // and the Tab below to blue, where the second Tab makes the typed 1 count.
    answers(onPart(RED) + Steps{gl::press(gl::RIGHTMOUSE), gl::release(gl::RIGHTMOUSE)} + typed("0.2\r"));
    expectColour(0.2f, 0, 0.5f);
    answers(typed("\t1\t"));
    expectColour(0.2f, 0, 1);
}

TEST_F(DialogEvents, DialogsAreDraggedByTheirTitle)
{
    for (const bool hasWindow : {false, true}) {
        SCOPED_TRACE(hasWindow ? "in a window" : "in the main window");
        dialog = define({"2,\"Ok\",10,10,90,34,0"});
        dialog->ownWindow = hasWindow;
        gl::play({gl::pointer(1, 1)}); // as if a user were there
        VN_dialogStart();
        VN_dialogDraw(dialog);
        ASSERT_GT(dialog->window, 0);
        // The point is 10 pixels above the dialog, in its title. Positions are kept from before
        // the drag, to compare them with the new ones.
        const int x = dialog->x1 + 50, y = dialog->y2 + 10, button = item(1).x1;
        // Takes the picture at the present place of the dialog, with the title above it, so that
        // pictures from before and after the move can be compared. Every third row is enough.
        const auto looks = [&] {
            const gl::Image image = gl::image(0);
            std::vector<uint32_t> pixels;
            for (int row = dialog->y1; row <= dialog->y2 + 20; row += 3)
                for (int column = dialog->x1; column <= dialog->x2; ++column)
                    pixels.push_back(image.at(column, row));
            return pixels;
        };
        const auto before = looks();
        const uint32_t beside = gl::image(0).at(3, 3);
        EXPECT_EQ("", answers(drag(x, y, {{x + 100, y + 20}, {x - 300, y + 100}})));
        // The pointer ends 300 pixels further left. The left edge was at x - 50 and is now at x -
        // 350; the items must move by the same 300 pixels, or clicks would miss them.
        EXPECT_EQ(x - 350, dialog->x1);
        EXPECT_EQ(button - 300, item(1).x1);
        EXPECT_EQ(before, looks());
        EXPECT_EQ(beside, gl::image(0).at(x + 250, y - 100)) << "nothing stays behind";
        EXPECT_EQ("1", answers(clickOn(1)));
        VN_dialogClose(dialog);
    }
}

TEST_F(DialogEvents, EditsOverAValueEndWithAClickBesideThem)
{
    // The last two items have no title and no place. They serve only as answers: 2 for a click
    // beside the dialog, 3 for Escape.
    open({"5,\"1\",10,50,90,76,2,MIN,MAX,0", "1", "1"});
    dialog->number = 1525;
    dialog->defaultItem = 2;
    // The click also ends the typing, so 2+3 is worked out before the dialog answers.
    EXPECT_EQ("2", answers(typed("2+3") + clickAt(5, 500)));
    EXPECT_EQ("5", text(1));
    EXPECT_EQ("3", answers(key(gl::ESCKEY)));
}

TEST_F(DialogEvents, TablesOfHandlersRunDialogs)
{
    modulePages();
    // The callbacks are plain function pointers without captures, so they write to a static
    // string, which records their order.
    static std::string told;
    told.clear();
    const auto note = [](int16_t *, VN_Event *event, void *data) {
        told += std::to_string(event->code) + static_cast<const char *>(data) + " ";
    };
    char first[] = "a", second[] = "b";
    // The table ends with item 0. The handler gets the data of its row, here a letter, and the
    // dialog runs until a handler sets done.
    VN_DialogEventStruct rows[] = {{3, note, first},
                                   {3, note, second}, // replaces the first one
                                   {1, [](int16_t *done, VN_Event *, void *) { *done = 1; }, nullptr},
                                   {0, nullptr, nullptr}};
    dialog = VN_dialogGet(dialogs::cylinder::DIALOG);
    // The dialog is fetched first, because the clicks need the places of its items. All input is
    // queued beforehand, as VN_manageDialog returns only when the dialog is over. Item 4 has no
    // handler, so its click leaves no trace.
    gl::play(clickOn(3) + clickOn(4) + clickOn(1));
    EXPECT_EQ(1, VN_manageDialog(
                     dialogs::cylinder::DIALOG, rows, [](__VN_Dialog *, void *) { told += "draw "; },
                     [](__VN_Dialog *, void *) { told += "drawn "; }, nullptr,
                     [](__VN_Dialog *closed, void *) { told += closed->window == -1 ? "closed" : "open"; },
                     nullptr));
    // The last callback runs after the window has been closed, when window is already -1.
    EXPECT_EQ("draw drawn 3b closed", told);
    // Without such a dialog, nothing is run and 0 is returned.
    EXPECT_EQ(0, VN_manageDialog(99999, rows, nullptr, nullptr, nullptr, nullptr, nullptr));
}

} // namespace
