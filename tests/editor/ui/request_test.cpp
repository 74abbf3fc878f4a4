/*
 * Opens the real questions of the editor and answers them with input that is queued beforehand by
 * gl::play, then checks the number of the chosen button, counted from 0. The questions differ in
 * what Escape and Return do, in whether a text can be typed, and in how much room their texts
 * need. Requests prepares the main window and the module pages for each test.
 */
#include "core/dialog/dialog.h"
#include "core/system/question.h"
#include "dialogs/question_of_four.h"
#include "editor/ui/dialog.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"

namespace
{

struct Requests : MainWindow {
    void SetUp() override
    {
        MainWindow::SetUp();
        modulePages();
    }

    // Presses Escape, and then Return, which chooses the first button if Escape has had no effect.
    static std::vector<gl::Step> escapeElseReturn() { return {gl::type('\x1b'), gl::type('\r')}; }
};

TEST_F(Requests, EscapeChoosesTheFirstButtonThatCancels)
{
    // A missing third title is null and selects the question with two buttons. Capitals don't
    // matter, and "No" serves for Escape beside "Yes", but gives way to "Cancel All": there the
    // answer is 2 and not 1.
    const struct {
        const char *buttons[3];
        int answer;
    } cases[] = {{{"Ok", "cancel"}, 1}, {{"Go", "EXIT", "Cancel"}, 1},
                 {{"No", "Yes"}, 0},    {{"Exit", "Add", "Cancel"}, 0},
                 {{"Yes", "No"}, 1},    {{"Yes", "No", "Cancel All"}, 2}};
    for (const auto &[buttons, answer] : cases) {
        // The question returns only when it has ended, so the keys must be queued before it is
        // asked.
        gl::play(escapeElseReturn());
        EXPECT_EQ(answer, buttons[2] ? VN_dialogRequest3("a", "b", "c", buttons[0], buttons[1], buttons[2])
                                     : VN_dialogRequest2("a", "b", "c", buttons[0], buttons[1]))
            << buttons[0] << " " << buttons[1];
        EXPECT_EQ(0, VN_dialogsOpen);
    }
    gl::play(escapeElseReturn());
    EXPECT_EQ(0, VN_systemWarning("Delete", "all", "?"));
}

TEST_F(Requests, ReturnLosesNothing)
{
    gl::play({gl::type('\r')});
    EXPECT_EQ(1, vn_dialogAskLoss("Delete", "it", "?", "Ok", "Cancel"));
    gl::play({gl::type('\r')});
    EXPECT_EQ(1, vn_dialogAskLoss("Replace", "one of", "many?", "Yes", "No", "Cancel All"));
    gl::play({gl::type('\r')});
    // A plain question after two about losses: Return must choose the first button again, so
    // nothing of the earlier default may remain in the dialog that they share.
    EXPECT_EQ(0, VN_dialogRequest2("Go", "on", "?", "Ok", "Cancel")) << "the dialog is the same";
}

TEST_F(Requests, ATextCanBeTypedIntoAQuestion)
{
    // The first typed letter replaces the whole proposed text, and the blank at the end is
    // dropped: the keys "new " give "new". Escape answers with button 2 and still hands over the
    // proposal.
    const struct {
        std::vector<gl::Step> keys;
        int button;
        const char *answer;
    } cases[] = {{{gl::type('\r')}, 0, "left as it is"},
                 {{gl::type('n'), gl::type('e'), gl::type('w'), gl::type(' '), gl::type('\r')}, 0, "new"},
                 {{gl::type('\x1b')}, 2, "left as it is"}};
    for (const auto &[keys, button, answer] : cases) {
        gl::play(keys);
        char *typed = nullptr;
        EXPECT_EQ(button, dialogRequest4("Name", "of the copy", "left as it is", &typed));
        EXPECT_STREQ(answer, typed);
        // The typed text belongs to the caller, also after Escape.
        free(typed);
    }
}

// Paths and some button titles are long: the dialog must be large enough.
TEST_F(Requests, NothingOfAQuestionIsCutOff)
{
    const std::string path(90, 'x'), title = "Save as a new version";
    const auto calls = gl::record([&] {
        gl::play({gl::type('\r')});
        VN_dialogRequest34("Picture", path.c_str(), "", title.c_str(), "Save", "Leave", "Cancel");
    });
    // Each text must appear whole in one drawing call; a shortened one wouldn't match.
    for (const std::string &text : {path, title})
        EXPECT_NE(calls.end(), std::find(calls.begin(), calls.end(), "charstr(\"" + text + "\")")) << text;
    const __VN_Dialog *dialog = VN_dialogGet(dialogs::question_of_four::DIALOG);
    for (int i = 0; i < dialog->nitems; ++i) {
        const VN_Scroll &item = dialog->items[i];
        EXPECT_TRUE(item.x1 > dialog->x1 && item.x2 < dialog->x2 && item.y1 > dialog->y1 &&
                    item.y2 < dialog->y2)
            << i + 1;
        // In a shared row, a visible item must stand to the right of those before it in the list;
        // standing to their left counts as lying over them.
        for (int j = 0; j < i; ++j)
            EXPECT_TRUE(!item.visible || item.x1 > dialog->items[j].x2 || item.y1 > dialog->items[j].y2 ||
                        item.y2 < dialog->items[j].y1)
                << i + 1 << " lies over " << j + 1;
    }
}

// If the display is lost while a question is open, it can't be answered any more.
TEST_F(Requests, AQuestionEndsWhenNobodyCanAnswerAnyMore)
{
    // No key or button follows the pointer's move, so the question has to end by itself with -1,
    // which is no button's number.
    gl::play({gl::pointer(3, 3)});
    EXPECT_EQ(-1, VN_dialogRequest2("a", "b", "c", "Ok", "Cancel"));
    EXPECT_EQ(0, VN_dialogsOpen);
}

} // namespace
