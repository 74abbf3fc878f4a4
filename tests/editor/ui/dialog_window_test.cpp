/*
 * Opens, changes and closes dialogs on a simulated display and compares pixels, counters and queue
 * entries from before and after. Most tests build their dialogs with define(), draw them with
 * VN_dialogDraw and take pictures with seen(), which first has pending changes drawn. Pictures are
 * compared only with others from the same test, so no stored images are needed. The fixture owns
 * the defined dialogs and disposes of them at the end, even if a test leaves them open. The last
 * test runs without the fixture and puts back by itself the globals it changes.
 */
#include "core/system/process.h"
#include "core/system/question.h"
#include "dialogs/question_of_two.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/canvas.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/dialog_screen.h"

namespace
{

using DialogWindow = DialogScreen;

TEST_F(DialogWindow, AClosedDialogUncoversWhatWasBelow)
{
    gl::color(3);
    gl::clear();
    gl::swapbuffers();
    const std::vector<uint32_t> picture = seen();
    // Both pointers stay valid, because the fixture keeps its dialogs in a deque, where appending
    // moves no element.
    __VN_Dialog *large = define({"2,\"Ok\",20,20,120,46,0"}),
                *small = define({"2,\"No\",20,20,80,46,0"}, 100, 60);
    small->ownWindow = 0;

    VN_dialogDraw(large);
    const std::vector<uint32_t> one = seen();
    EXPECT_NE(picture, one);
    VN_dialogDraw(small);
    EXPECT_NE(one, seen());
    EXPECT_EQ(2, VN_dialogsOpen);
    EXPECT_EQ(small, vn_fndDialogActive(VN_sysid));
    VN_dialogClose(small);
    EXPECT_EQ(one, seen());
    // This hides the large dialog only for a while: VN_dialogOpenTmp must bring back the same
    // pixels, and the dialog still has to be closed afterwards.
    VN_dialogClosedTmp();
    EXPECT_EQ(picture, seen());
    VN_dialogOpenTmp();
    EXPECT_EQ(one, seen());
    VN_dialogClose(large);
    EXPECT_EQ(picture, seen());
    EXPECT_EQ(0, VN_dialogsOpen);
    VN_dialogClose(large);
    EXPECT_EQ(0, VN_dialogsOpen) << "closed twice";
}

// Values change at any time, also under another dialog. They are seen when the program waits, but not through it.
TEST_F(DialogWindow, ChangedItemsAreDrawnBelowTheDialogsOverThem)
{
    __VN_Dialog *below = define(
        {"0,\"Frame 1\",10,10,190,30,0", "5,\"1\",10,50,90,76,1,0,10,3", "9,,100,50,390,76,2,0,10,29"});
    // Both dialogs are centred, so this one covers about 150 to 250 across and 70 to 130 up of the
    // lower one. Item 2, at 10 to 90 across, stays visible and its change can be seen.
    __VN_Dialog *above = define({"2,\"Ok\",10,10,90,34,0"}, 100, 60);
    VN_dialogDraw(below);
    VN_setItemTitle(below, 1, "Frame 7");
    VN_setTexed(below, 2, "7");
    VN_setStateGhost(below, 3, /*ghost=*/1);
    const std::vector<uint32_t> changed = seen();
    // An explicit redraw must not alter a pixel, which shows that the three changes had already
    // been drawn completely by seen().
    VN_dialDraw(below, 0);
    EXPECT_EQ(changed, seen());

    VN_dialogDraw(above);
    const std::vector<uint32_t> both = seen();
    VN_setTexed(below, 2, "3");
    EXPECT_NE(both, seen());
    VN_setTexed(below, 2, "7");
    EXPECT_EQ(both, seen());
    VN_dialogClose(above);
    EXPECT_EQ(changed, seen());
}

// Dialogs in full colour have windows of their own. Whichever is closed first, the former colour mode must be restored
// in the end.
TEST_F(DialogWindow, FullColourEndsWithTheLastDialogThatWantsIt)
{
    __VN_Dialog *editor = define({}), *question = define({}, 100, 60);
    editor->rgb = 1;
    for (const bool editorFirst : {false, true}) {
        VN_dialogDraw(editor);
        EXPECT_NE(VN_sysid, editor->window);
        VN_dialogDraw(question);
        EXPECT_NE(VN_sysid, question->window) << "the editor's window would cover it";
        EXPECT_EQ(1, vn_dialIsOpenWinId(question->window));
        // The mode must stay on while either dialog is open, even if the editor, the only one with
        // rgb set here, goes first.
        VN_dialogClose(editorFirst ? editor : question);
        EXPECT_EQ(1, VN_rgbmode);
        VN_dialogClose(editorFirst ? question : editor);
        EXPECT_EQ(0, VN_rgbmode);
        EXPECT_EQ(0, VN_rgbActive);
        EXPECT_EQ(-1, editor->window);
    }
}

TEST_F(DialogWindow, TheFirstTextThatTakesKeysIsSelected)
{
    __VN_Dialog *dialog = define({"5,\"ghosted\",20,20,180,43,1,MIN,MAX,0", "2,\"Ok\",20,60,80,86,0",
                                  "5,\"chosen\",20,100,180,123,1,MIN,MAX,0"});
    dialog->items[0].state = VN_STATE_GHOSTED;
    VN_dialogDraw(dialog);
    // The index counts from 0, so 2 is the third item. The first is a text too, but ghosted, and
    // the second is a button. The selection ends at 6, the length of "chosen".
    EXPECT_EQ(2, dialog->active);
    EXPECT_EQ(6, static_cast<VN_TextEdit *>(dialog->items[2].data)->selectionEnd);

    static_cast<VN_TextEdit *>(dialog->items[2].data)->selectionEnd = 0;
    VN_dialogRefresh();
    EXPECT_EQ(0, static_cast<VN_TextEdit *>(dialog->items[2].data)->selectionEnd)
        << "typing goes on where it was";
}

TEST_F(DialogWindow, ThePointerGoesWhereTheUserWantsIt)
{
    __VN_Dialog *dialog = define({"2,\"Ok\",20,20,80,46,0"});
    dialog->defaultItem = 1;
    const int middle = (dialog->x1 + dialog->x2) / 2,
              button = (dialog->items[0].x1 + dialog->items[0].x2) / 2;
    // Indexed by the preference. The button's middle is 50 from the left edge of the dialog and
    // the dialog's own middle 200, so the expected places differ.
    const int positions[] = {7, button, middle};
    for (int preference = 0; preference < 3; ++preference) {
        vn_mouse.dialogJump = preference;
        gl::setvaluator(gl::MOUSEX, 7, 0, VN_xmaxscreen);
        VN_dialogDraw(dialog);
        EXPECT_EQ(positions[preference], gl::getvaluator(gl::MOUSEX));
        VN_dialogClose(dialog);
    }
    // The setting is global and TearDown does not put it back, so later tests would inherit the
    // last preference.
    vn_mouse.dialogJump = VN_POINTER_STAYS;
}

// The hook of an editor shows the values of the dialog in the views.
TEST_F(DialogWindow, AHookMayDrawElsewhere)
{
    __VN_Dialog *dialog = define({"2,\"Ok\",20,20,80,46,0"});
    gl::prefposition(0, 99, 0, 99);
    // Static, so that the hook can use it without a capture.
    static const int view = gl::winopen("view");
    gl::winset(VN_sysid);
    gl::viewport(5, 50, 5, 50);
    dialog->changeHook = [](__VN_Dialog *) {
        gl::winset(view);
        return 0;
    };
    VN_dialogDraw(dialog);
    EXPECT_EQ(VN_sysid, gl::winget());
    EXPECT_EQ(gl::NORMALDRAW, gl::getdrawmode());
    short left, right, bottom, top;
    gl::getviewport(&left, &right, &bottom, &top);
    EXPECT_EQ(50, right);
}

// Keys typed before the question was visible must not answer it. But a request to close the window must be kept.
TEST_F(DialogWindow, OpeningForgetsKeysButNotWindows)
{
    gl::qenter(gl::KEYBD, 13);
    // The request stands between two characters, so dropping just the start or the end of the
    // queue would not pass.
    gl::qenter(gl::WINQUIT, VN_sysid);
    gl::qenter(gl::KEYBD, 13);
    EXPECT_EQ(nullptr, VN_dialogOpen(-5));
    EXPECT_EQ(gl::WINQUIT, gl::qtest());
    short value;
    gl::qread(&value);
    EXPECT_EQ(VN_sysid, value);
    EXPECT_EQ(0, gl::qtest());
}

TEST_F(DialogWindow, EveryDialogOfTheSystemOpensAndLeavesNothingBehind)
{
    modulePages();
    const std::vector<uint32_t> before = gl::image(0).pixels;
    for (__VN_Dialog &dialog : VN_systemDialog) {
        ASSERT_EQ(&dialog, VN_dialogOpen(dialog.number));
        VN_dialogDraw(&dialog);
        EXPECT_EQ(1, VN_dialogsOpen) << dialog.number;
        VN_dialogClose(&dialog);
        // Compared inside EXPECT_TRUE, so that a failure names the dialog instead of printing
        // pixels.
        EXPECT_TRUE(before == gl::image(0).pixels) << dialog.number;
    }
}

TEST(Dialogs, WithoutAScreenEachQuestionHasItsHarmlessAnswer)
{
    gl::resetAll();
    // The list gets an entry with this number, so that the null below comes from the lacking
    // screen and not from an unknown dialog.
    __VN_Dialog &dialog = VN_systemDialog.emplace_back();
    dialog.number = dialogs::question_of_two::DIALOG;
    for (const int batch : {0, 1}) {
        VN_standaloneRenderer = batch;
        EXPECT_EQ(nullptr, VN_dialogOpen(dialogs::question_of_two::DIALOG));
        VN_dialogDraw(nullptr);
        VN_dialogClose(nullptr);
        EXPECT_EQ(-1, VN_dialogRequest2("Delete", "all", "", "Ok", "Cancel"));
        EXPECT_EQ(0, VN_systemWarning("Delete", "all", ""));
        testing::internal::CaptureStderr();
        // The empty middle part must not leave a second space in the output.
        VN_systemNotice("This can't", "", "be done.");
        EXPECT_EQ("This can't be done.\n", testing::internal::GetCapturedStderr());
    }
    VN_standaloneRenderer = 0;
    VN_systemDialog.pop_back();
}

} // namespace
