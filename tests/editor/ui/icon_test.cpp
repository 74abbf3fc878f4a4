/*
 * Shows a folder on disk as icons in the file dialog and works on them with played pointer and
 * button steps. The fixture makes the files, the table that gives some kinds of icons an action or
 * a value function, and the dialog; show() then makes the view and reads the folder. use() sends
 * steps through the event loop until the input runs out and tells which icon was chosen. After
 * that the tests compare the list of icons, their positions and the scrolling. The last test needs
 * no window and checks how single frame numbers are merged into ranges.
 */
#include "editor/ui/icon.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <limits.h>
#include <map>
#include <string>

#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/model/view.h"
#include "core/picture/picture.h"
#include "core/system/process.h"
#include "dialogs/browser.h"
#include "editor/ui/dialog.h"
#include "editor/ui/icon/environment.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/ui/main_window.h"
#include "tests/folder.h"

namespace fs = std::filesystem;

namespace
{
using enum dialogs::browser::Item;

// A folder with some kinds of files, shown in the file dialog
struct Icons : MainWindow {
    void SetUp() override
    {
        MainWindow::SetUp();
        modulePages();
        for (const char *file : {"boat.hrc", "notes.txt", "noise", "take.lin"})
            std::ofstream(folder / file) << "x";
        // Both levels are needed: a test opens `old` and must find something in it.
        fs::create_directories(folder / "old/older");
        // The frames 1, 2 and 5 leave a gap, which the test of sequences relies on. The width of
        // 40 is checked there, too.
        for (const char *file : {"shot.1.pic", "shot.2.pic", "shot.5.pic", "still.pic"}) {
            VN_PictureRGBA *picture = VN_PictureRGBAAllocate(40, 30);
            EXPECT_EQ(1, VN_pictureRGBAWrite((folder / file).c_str(), picture, /*comment=*/nullptr));
            VN_pictureDisposeRGBA(&picture);
        }

        // Folders get an action, which opens them on a double click. Pictures and texts get a
        // function for their value instead, so a double click on them goes back to the caller as a
        // chosen icon.
        VN_iconFnTabAddEntry(table, VN_dirIconStdAction, nullptr, VN_ICONTAG_DIRECTORY);
        VN_iconFnTabAddEntry(table, nullptr, vn_pictIconStdValue, VN_ICONTAG_PIC);
        VN_iconFnTabAddEntry(table, nullptr, vn_fileIconStdValue, VN_ICONTAG_TXT);
        gl::play({gl::pointer(3, 3)});
        dialog = VN_dialogOpen(DIALOG);
        ASSERT_NE(nullptr, dialog);
        // The mode is set before the dialog is drawn and put back in TearDown, as both variables
        // are global.
        VN_rgbmode = VN_rgbActive = 1;
        VN_dialogDraw(dialog);
    }
    void TearDown() override
    {
        // The view goes first, since it was made with the table and the dialog that are released
        // after it.
        VN_dirViewFree(&view);
        iconFnTabFree(table);
        VN_dialogClose(dialog);
        VN_rgbmode = VN_rgbActive = 0;
        MainWindow::TearDown();
    }

    // Makes the view, attaches it to the dialog item and reads the folder, in this order. The view
    // member is overwritten, so a test that calls this twice must free the first view in between.
    void show(const char *filter)
    {
        view = VN_dirViewMake(dialog, ICONS, filter, table, {1, 1, 1}, {0, 0, 0}, {1, 0.5f, 0},
                              /*userData=*/nullptr);
        ASSERT_LT(0, VN_dirViewOpen(dialog, ICONS, view));
        ASSERT_EQ(1, VN_dirViewOpenDir(view, folder.c_str()));
    }

    // Reads the first field of the icon's data as its label without asking for the kind. This
    // holds as long as the data of each kind begins with the pointer to the label.
    static std::string labelOf(const __VN_Icon *icon) { return *static_cast<char **>(icon->data); }

    // Joins the labels in the order of the list, with a space after each one, so the text ends
    // with a space. That order can change: once noise has been clicked, it comes before the icon
    // of the folder itself.
    std::string labels(bool onlySelected = false) const
    {
        std::string text;
        for (const __VN_Icon *icon = view->env->head; icon; icon = icon->next)
            if (icon->selected || !onlySelected)
                text += labelOf(icon) + " ";
        return text;
    }

    // Returns null if no icon has this label, which the tests also use to show that one is absent.
    __VN_Icon *find(const std::string &label) const
    {
        __VN_Icon *icon = view->env->head;
        while (icon && labelOf(icon) != label)
            icon = icon->next;
        return icon;
    }

    // Moves the pointer to the middle of this icon.
    gl::Step pointerOn(const std::string &label) const
    {
        const __VN_Icon *icon = find(label);
        // The layout must be current before positions and offset are read. An icon 40 wide at x =
        // 100, with an offset of -10 in a window that begins at 200, has its middle at 200 - 10 +
        // 100 + 20 = 310. An unknown label gives the corner 0, 0, so the test fails in its own
        // check and not on a null pointer.
        vn_iconEnvLayOut(view->env);
        const vn_IconOffset offset = vn_iconEnvOffset(view->env);
        return icon ? gl::pointer(view->env->windowRect.xmin + offset.x + icon->x + icon->width / 2,
                                  view->env->windowRect.ymin + offset.y + icon->y + icon->height / 2)
                    : gl::pointer(0, 0);
    }

    // Runs these steps and returns the icon that was chosen last.
    __VN_Icon *use(std::vector<gl::Step> steps)
    {
        passed += 10; // prevents a double click with the steps before
        gl::play(std::move(steps));
        __VN_Icon *chosen = nullptr;
        // The loop has no other end: gl throws NoInput when the played steps are used up.
        try {
            for (;;)
                if (VN_Event *event = VN_dialogHandleEvent(dialog); event->code == ICONS && event->value)
                    chosen = VN_dirViewHandleEvent(view, event);
        } catch (const gl::NoInput &) {
        }
        return chosen;
    }

    const OwnFolder folder;
    VN_IconFnTable *table = static_cast<VN_IconFnTable *>(calloc(1, sizeof(VN_IconFnTable)));
    __VN_Dialog *dialog = nullptr;
    VN_DirView *view = nullptr;
};

const gl::Step down = gl::press(gl::LEFTMOUSE), up = gl::release(gl::LEFTMOUSE);

TEST_F(Icons, ShowFoldersAndFilesAndWithAFilterSequences)
{
    // VN_resdir takes a pointer to writable characters, hence the array. It must be put back
    // before the array goes out of scope at the end of the test.
    char resources[] = "rsrc";
    char *const former = std::exchange(VN_resdir, resources);
    show(nullptr);
    EXPECT_EQ(". .. boat.hrc noise notes.txt old shot.1.pic shot.2.pic shot.5.pic still.pic take.lin ",
              labels());
    // The model has a kind of its own, while take.lin falls back to the general kind for files.
    EXPECT_EQ(VN_ICONTAG_HRC, find("boat.hrc")->kind);
    EXPECT_EQ(VN_ICONTAG_FILE, find("take.lin")->kind);
    EXPECT_NE(nullptr, find("boat.hrc")->image) << "a model without a picture has that of its kind";
    EXPECT_EQ(40, find("still.pic")->width);
    const int betweenRows = 20;
    // Compares each pair once. An icon that comes earlier in the list must end left of the later
    // one or lie in a higher row: with y = 100 and a height of 30 for the later one, the earlier
    // one must begin at 150 or above.
    for (const __VN_Icon *icon = view->env->head; icon; icon = icon->next)
        for (const __VN_Icon *other = view->env->head; other != icon; other = other->next)
            EXPECT_TRUE(other->x + other->width <= icon->x ||
                        other->y >= icon->y + icon->height + betweenRows)
                << labelOf(other) << " and " << labelOf(icon);
    VN_dirViewFree(&view);
    VN_resdir = former;

    // With a filter the folders stay, other files vanish, the suffix is cut off and the numbered
    // pictures become one icon.
    show(".pic");
    EXPECT_EQ(". .. old shot still ", labels());
    auto *shot = static_cast<VN_PictIcon *>(find("shot")->data);
    EXPECT_TRUE(VN_pictIconFrameInSeq(shot, 2) && !VN_pictIconFrameInSeq(shot, 3) && shot->last == 5);

    const int32_t formerFrame = VN_frameCurrent;
    // Frame 2 exists and is taken as it is. Frame 3 falls into the gap and gives the first file,
    // and 12 lies behind the end and gives the last one, 5.
    for (const auto &[frame, file] : std::map<int, const char *>{{2, "2"}, {3, "1"}, {12, "5"}}) {
        VN_frameCurrent = frame;
        char *value = vn_pictIconStdValue(find("shot"));
        EXPECT_EQ(folder / ("shot." + std::string(file) + ".pic"), value) << frame;
        // The value is a string of its own that the caller must free.
        free(value);
    }
    VN_frameCurrent = formerFrame;
}

TEST_F(Icons, AFolderOpensByADoubleClick)
{
    show(nullptr);
    EXPECT_EQ(find("old"), use({pointerOn("old"), down, up})) << "one click only selects";
    // Both clicks are in one call of use(), because each call moves the clock on and would split
    // the double click.
    EXPECT_EQ(nullptr, use({pointerOn("old"), down, up, down, up}));
    EXPECT_EQ(". .. older ", labels());
    EXPECT_EQ(folder / "old", view->currentDir);
    use({pointerOn(".."), down, up, down, up});
    EXPECT_EQ(folder, view->currentDir);
    EXPECT_EQ(find("notes.txt"), use({pointerOn("notes.txt"), down, up, down, up}));

    // Opening a file as a folder fails with -1, and the view must keep its former folder and
    // icons.
    EXPECT_EQ(-1, VN_dirViewOpenDir(view, (folder / "notes.txt").c_str()));
    EXPECT_EQ(folder, view->currentDir);
    EXPECT_NE(nullptr, find("old")) << "what can't be read changes nothing";
}

TEST_F(Icons, AreSelectedAndDragged)
{
    show(nullptr);
    use({pointerOn("old"), down, up});
    use({pointerOn("noise"), down, up});
    // Without Shift, the second click replaces the selection of the first.
    EXPECT_EQ("noise ", labels(true));

    // With Shift, the rectangle adds the icons that it touches to the selection.
    VN_iconEnvSetMultiSelection(view->env);
    use({gl::press(gl::LEFTSHIFTKEY), pointerOn("."), down, pointerOn(".."), up,
         gl::release(gl::LEFTSHIFTKEY)});
    EXPECT_EQ("noise . .. ", labels(true));
    // Shift and a click on a selected icon take it out of the selection.
    use({gl::press(gl::LEFTSHIFTKEY), pointerOn("noise"), down, up, gl::release(gl::LEFTSHIFTKEY)});
    EXPECT_EQ(". .. ", labels(true));

    const int x = dialog->x1 + 50, y = dialog->y2 + 10;
    // This drag begins 10 above the upper edge of the dialog. The positions below are looked up
    // only afterwards, so they fit the place where the window is then.
    use({gl::pointer(x, y), down, gl::pointer(x - 200, y + 100), up});

    const gl::Step from = pointerOn(".");
    // These are copies, because dragging changes the icons in the list.
    const __VN_Icon moved = *find(".."), still = *find("old");
    const std::vector<std::string> calls = gl::record([&] {
        use({from, down, gl::pointer(from.a + 30, from.b - 20), up});
    });
    const auto isFrame = [](const std::string &call) { return call.starts_with("gsync"); };
    const auto firstFrame = std::ranges::find_if(calls, isFrame);
    // base() of the reverse iterator points just behind the last frame. The search thus covers the
    // calls between the first and the last frame, and it returns lastFrame if the name wasn't
    // drawn there.
    const auto lastFrame = std::find_if(calls.rbegin(), calls.rend(), isFrame).base();
    ASSERT_NE(calls.end(), firstFrame);
    EXPECT_NE(lastFrame, std::find(firstFrame, lastFrame, "charstr(\"..\")"))
        << "their names are drawn while the button is held";
    EXPECT_EQ(". .. ", labels(true)) << "all that are selected go along";
    // The pointer holds another icon of the selection, yet this one moves by the same 30 and -20;
    // `old` isn't selected and stays.
    EXPECT_EQ(moved.x + 30, find("..")->x);
    EXPECT_EQ(moved.y - 20, find("..")->y);
    EXPECT_EQ(still.x, find("old")->x);
}

TEST_F(Icons, AreScrolledByTheBarAndByTheGround)
{
    // So many files don't fit into the window, otherwise there would be nothing to scroll.
    for (int i = 0; i < 60; ++i)
        std::ofstream(folder / ("more" + std::to_string(i)));
    show(nullptr);
    const __VN_IconEnv &env = *view->env;
    const int x = env.windowRect.xmin + env.frameRect.xmin + 10, y = env.windowRect.ymin + env.frameRect.ymin;
    use({gl::pointer(x, y + 30), down, up});
    // The offset turns negative on the way down: with a step of 20 it must be -20 or less.
    EXPECT_GE(-env.arrowStep, env.scroll.y) << "down arrow";
    use({gl::pointer(x, y + 50), down, up});
    EXPECT_GE(-env.visibleSize.y, env.scroll.y) << "a page";

    const VN_Coord before = env.scroll;
    // Near the right edge of the view the press meets the ground and no icon.
    const int ground = env.windowRect.xmin + env.viewRect.xmax - 3;
    use({gl::pointer(ground, y + 100), down, gl::pointer(ground - 5, y + 140), up});
    // The offset changes against the pointer, which went 5 to the left and 40 up.
    EXPECT_EQ(before.x + 5, env.scroll.x);
    EXPECT_EQ(before.y - 40, env.scroll.y);
}

TEST_F(Icons, AllThreeButtonsStopTheReadingOfADirectory)
{
    // This repeats show() without reading the folder, because the buttons must be down before that
    // begins.
    view = VN_dirViewMake(dialog, ICONS, nullptr, table, {1, 1, 1}, {0, 0, 0}, {1, 0.5f, 0},
                          /*userData=*/nullptr);
    VN_dirViewOpen(dialog, ICONS, view);
    gl::play({gl::press(gl::LEFTMOUSE), gl::press(gl::MIDDLEMOUSE), gl::press(gl::RIGHTMOUSE), gl::polls(40),
              gl::release(gl::LEFTMOUSE), gl::release(gl::MIDDLEMOUSE), gl::release(gl::RIGHTMOUSE)});
    // Three presses with a button, an x and a y each make nine entries. Taking them out leaves the
    // buttons held, as the releases come after the polls.
    short value;
    for (int i = 0; i < 9; ++i) // each button comes with its position
        gl::qread(&value);
    // A reading that is stopped still counts as opened, but it leaves a message, and the last name
    // in the order is missing.
    EXPECT_EQ(1, VN_dirViewOpenDir(view, folder.c_str()));
    EXPECT_NE(nullptr, view->env->message);
    EXPECT_EQ(nullptr, find("take.lin"));
}

TEST(IconSequence, KnowsItsFramesInWhateverOrderTheyCome)
{
    // The frames come in the order of names, where 10 precedes 2, or in no order. In the fourth
    // case, 4 joins 3 and 5 to 3-5, then 2 joins 1 to that. Repeated frames change nothing. The
    // last case has the largest int, for which frame + 1 would overflow.
    const struct {
        std::vector<int> frames;
        std::string ranges;
    } cases[] = {{{1, 10, 2, 3, 4, 5, 6, 7, 8, 9}, "1-10 "},
                 {{1, 2, 3, 10, 11}, "1-3 10-11 "},
                 {{5, 3, 1, 1, 3}, "1-1 3-3 5-5 "},
                 {{5, 1, 3, 4, 2}, "1-5 "},
                 {{INT_MAX, 0, INT_MAX - 1}, "0-0 2147483646-2147483647 "}};
    for (const auto &[frames, ranges] : cases) {
        // An icon filled with zeros is a valid empty sequence.
        VN_PictIcon icon = {};
        for (const int frame : frames)
            vn_pictIconAddFrame(&icon, frame);
        std::string actual;
        for (int i = 0; i < icon.rangeCount; ++i)
            actual += std::to_string(icon.rangeStart[i]) + "-" + std::to_string(icon.rangeEnd[i]) + " ";
        EXPECT_EQ(ranges, actual);
        EXPECT_EQ(icon.rangeCount == 1, icon.hasNoGaps != 0);
        // The icon lies on the stack, but its two arrays grow on the heap and are released here.
        free(icon.rangeStart);
        free(icon.rangeEnd);
    }
}

} // namespace
