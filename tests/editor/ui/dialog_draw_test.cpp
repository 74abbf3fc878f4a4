/*
 * Checks how the items of dialogs are drawn, either by the pixels on the screen or by the graphics
 * calls, recorded as text. A test defines a dialog from item records, changes the data of an item
 * directly and calls a drawing function. For pixels it first keeps a picture, against which
 * differences() later counts the changes within and outside of a rectangle.
 */
#include <algorithm>
#include <utility>

#include "core/dialog/menu.h"
#include "core/system/textlist.h"
#include "editor/ui/dialog/draw.h"
#include "tests/editor/ui/dialog_screen.h"

namespace
{

struct Drawing : DialogScreen {
    // Compares whole calls: a text that was written in pieces is only found by its pieces.
    static bool wrote(const std::vector<std::string> &calls, const std::string &text)
    {
        return std::find(calls.begin(), calls.end(), "charstr(\"" + text + "\")") != calls.end();
    }

    // Counts the pixels that differ inside and outside of a rectangle of the screen.
    static std::pair<int, int> differences(const std::vector<uint32_t> &before, int x1, int y1, int x2,
                                           int y2)
    {
        // Both counts start at 0, since a pair initialises its numbers. The picture is a sequence
        // of rows of WIDTH pixels that starts at LEFT, LOW, from which the position is worked out.
        std::pair<int, int> count;
        const std::vector<uint32_t> now = seen();
        for (size_t i = 0; i < now.size(); ++i) {
            const int x = LEFT + int(i) % WIDTH, y = LOW + int(i) / WIDTH;
            if (now[i] != before[i])
                ++(x >= x1 && x <= x2 && y >= y1 && y <= y2 ? count.first : count.second);
        }
        return count;
    }
};

// In no state may an item cover its neighbours, and its states must look different.
TEST_F(Drawing, EachKindOfItemKeepsToItsPlaceInEachState)
{
    const std::string area = ",100,100,200,123";
    // The fields below and right give the pixels by which an item may exceed its rectangle: 20 at
    // the right for the scroll bar of a list, 2 on both sides for a shadow.
    const struct {
        const char *what;
        std::string definition;
        int below, right;
        bool hasStates;
    } kinds[] = {
        {"label", "0,\"Width:\"" + area + ",0", 3, 0, true},
        {"button, too narrow for its title", "2,\"A title that is far too long\"" + area + ",0", 0, 0, true},
        {"check box", "3,\"on\"" + area + ",1", 0, 0, true},
        {"check box of an animated value", "3,\"on\"" + area + ",101,7", 0, 0, true},
        {"radio button", "4,\"on\"" + area + ",1", 0, 0, true},
        {"text", "5,\"some text that is longer than its field\"" + area + ",0,MIN,MAX,0", 0, 0, true},
        {"number", "5,\"12345678901234567890\"" + area + ",1,MIN,MAX,0", 0, 0, true},
        {"drawing area", "6,\"\"" + area + ",1", 0, 0, true},
        {"list", "7,\"\",100,100,200,180,0", 0, 20, true},
        {"button with a shadow", "8,\"A title that is far too long\"" + area + ",0", 2, 2, true},
        {"slider", "9,," + area.substr(1) + ",0,0,1,0", 0, 0, true},
        {"tuning arrows", "11,,100,100,120,140,0,0,1,1,1", 0, 0, true},
        {"popup", "12,\"\"" + area + "\n5\n1\n1\n0\nAn entry that is far too long", 0, 0, true},
    };
    std::vector<std::string> definitions;
    for (const auto &kind : kinds)
        definitions.push_back(kind.definition);
    __VN_Dialog *dialog = define(definitions);

    // All items are hidden first, so that the picture of the empty dialog can serve for each of
    // them. They can share one place because only one is visible at a time.
    for (int i = 0; i < dialog->nitems; ++i)
        dialog->items[i].visible = 0;
    VN_dialogDraw(dialog);
    const std::vector<uint32_t> empty = seen();
    for (int i = 0; i < dialog->nitems; ++i) {
        VN_Scroll &item = dialog->items[i];
        item.visible = 1;
        std::vector<std::vector<uint32_t>> looks;
        for (const VN_StateControl state : {VN_STATE_ACTIVE, VN_STATE_GHOSTED}) {
            item.state = state;
            VN_scrollDraw(&item);
            const auto [inside, outside] =
                differences(empty, item.x1, item.y1 - kinds[i].below, item.x2 + kinds[i].right, item.y2);
            EXPECT_GT(inside, 0) << kinds[i].what;
            EXPECT_EQ(0, outside) << kinds[i].what;
            looks.push_back(seen());
        }
        EXPECT_NE(looks[0], looks[1]) << kinds[i].what;
        // Draws the dialog with the item and then without it. The second drawing must remove
        // everything the first has left.
        VN_dialDraw(dialog, 0);
        item.visible = 0;
        VN_dialDraw(dialog, 0);
        EXPECT_EQ(empty, seen()) << kinds[i].what << ", hidden";
    }
}

// Items can be redrawn by accessors while something else is being drawn.
TEST_F(Drawing, AnItemIsDrawnInItsDialogWhateverElseIsBeingDrawn)
{
    __VN_Dialog *dialog = define({"3,\"on\",20,20,120,38,0"});
    VN_dialogDraw(dialog);
    const std::vector<uint32_t> off = seen();
    static_cast<VN_CheckData *>(dialog->items[0].data)->state = 1;
    VN_dialDraw(dialog, 0);
    const std::vector<uint32_t> on = seen();
    static_cast<VN_CheckData *>(dialog->items[0].data)->state = 0;
    VN_dialDraw(dialog, 0);
    ASSERT_EQ(off, seen());

    // Gives the window of VN_sysid another viewport, projection and font and then makes a
    // different window the current one. The item must still look as in the picture above, and all
    // this must be as before when it has been drawn.
    gl::prefposition(0, 99, 0, 99);
    const int view = gl::winopen("view");
    gl::winpush();
    gl::winset(VN_sysid);
    gl::viewport(5, 50, 5, 50);
    gl::ortho2(0, 1, 0, 1);
    gl::font(VN_appf);
    gl::winset(view);
    static_cast<VN_CheckData *>(dialog->items[0].data)->state = 1;
    VN_scrollDraw(&dialog->items[0]);
    EXPECT_EQ(on, seen());

    EXPECT_EQ(view, gl::winget());
    EXPECT_EQ(gl::NORMALDRAW, gl::getdrawmode());
    gl::winset(VN_sysid);
    EXPECT_EQ(VN_appf, gl::getfont());
    short left, right, bottom, top;
    gl::getviewport(&left, &right, &bottom, &top);
    EXPECT_EQ(50, right);
}

TEST_F(Drawing, ASelectionIsHighlightedFromWhicheverEndItWasMade)
{
    VN_Scroll &item = define({"5,\"0123456789\",20,20,220,43,1,MIN,MAX,0"})->items[0];
    auto *edit = static_cast<VN_TextEdit *>(item.data);
    const auto draw = [&](int cursor, int end, int first) {
        edit->cursor = cursor;
        edit->selectionEnd = end;
        edit->firstVisible = first;
        return gl::record([&] { VN_scrollTextEditDraw(&item, /*active=*/1); });
    };
    const std::vector<std::string> forward = draw(2, 5, 0);
    // The text is written in three pieces, before, in and behind the selection from 2 to 5. The
    // pieces are the same if cursor and end are exchanged.
    EXPECT_TRUE(wrote(forward, "01") && wrote(forward, "234") && wrote(forward, "56789"));
    EXPECT_EQ(forward, draw(5, 2, 0));
    EXPECT_TRUE(wrote(draw(2, 5, 3), "34")) << "its beginning has been scrolled out";
    // Drawing corrects a first visible character behind the end and stores it: the text has 10
    // characters, so 50 becomes 10.
    draw(0, 99, 50);
    EXPECT_EQ(10, edit->firstVisible) << "beyond the text";
}

TEST_F(Drawing, ALongPathShowsItsFile)
{
    __VN_Dialog *dialog = define({"5,\"\",20,20,120,43,1,MIN,MAX,0"});
    VN_setTexed(dialog, 1, "/a/folder/with/a/long/name/tiles");
    // The field is too narrow for the path. Since it isn't active, the end of the text must be
    // visible instead of its beginning.
    const std::vector<std::string> calls =
        gl::record([&] { VN_scrollTextEditDraw(&dialog->items[0], /*active=*/0); });
    EXPECT_TRUE(std::any_of(calls.begin(), calls.end(),
                            [](const std::string &call) { return call.ends_with("tiles\")"); }));
}

// On small screens, the panel has fields that are hardly higher than their text.
TEST_F(Drawing, ASelectionKeepsToALowField)
{
    // The field is only 13 pixels high, from 100 to 113. The picture is taken while it is hidden,
    // so each pixel it draws counts.
    __VN_Dialog *dialog = define({"5,\"0123456789\",100,100,200,113,1,MIN,MAX,0"});
    VN_Scroll &item = dialog->items[0];
    item.visible = 0;
    VN_dialogDraw(dialog);
    const std::vector<uint32_t> before = seen();
    item.visible = 1;
    auto *edit = static_cast<VN_TextEdit *>(item.data);
    edit->cursor = 0;
    edit->selectionEnd = 10;
    VN_scrollTextEditDraw(&item, /*active=*/1);
    const auto [inside, outside] = differences(before, item.x1, item.y1, item.x2, item.y2);
    EXPECT_GT(inside, 0);
    EXPECT_EQ(0, outside);
}

TEST_F(Drawing, AListShowsTheRowsFromItsTopAndMarksSelectedOnes)
{
    VN_Scroll &item = define({"7,\"\",20,20,140,100,0"})->items[0];
    std::string texts[] = {"first", "second", "a name that is too long for this list", "fourth"};
    __VN_Textnode rows[4] = {};
    for (int i = 0; i < 4; ++i)
        rows[i].text = texts[i].data();
    // Static, because a lambda without captures is needed for the function pointer and can only
    // reach static variables.
    static int marked;
    rows[3].drawMark = [](__VN_Textnode *, int index, int, int) { marked = index; };
    auto *view = static_cast<VN_TextView *>(item.data);
    *view = {rows, 1, 1, 4, 0, 4, 10, 0};

    // The list starts at row 1, and 10 characters fit beside each other. The long name is cut for
    // drawing only; the text of its owner must stay whole.
    const auto calls = gl::record([&] { VN_scrollTextViewDraw(&item, /*inDialog=*/1, /*front=*/0); });
    EXPECT_FALSE(wrote(calls, "first"));
    EXPECT_TRUE(wrote(calls, "second"));
    EXPECT_TRUE(wrote(calls, "a name tha"));
    EXPECT_EQ(3, marked);
    EXPECT_EQ("a name that is too long for this list", texts[2]);

    const std::vector<uint32_t> before = seen();
    rows[1].selected = 1;
    vn_scrollTextViewRowDraw(&item, /*entry=*/1, /*inDialog=*/true);
    // Row 1 is at the top, so its strip is the 20 pixels below the upper frame. It has 119 * 20 =
    // 2380 pixels; more than 1000 changed ones show that the background is marked and not only the
    // letters.
    const auto [inside, outside] = differences(before, item.x1 + 1, item.y2 - 20, item.x2 - 1, item.y2 - 1);
    EXPECT_GT(inside, 1000);
    EXPECT_EQ(0, outside);
}

} // namespace
