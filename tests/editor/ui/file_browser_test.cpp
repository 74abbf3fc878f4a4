/*
 * Drives the file dialog with scripted clicks and typed text and checks the path it hands back.
 * The fixture fills a folder and points the global VN_cwd at it, since that is where the dialog
 * begins to list. Some tests queue their actions in the DialogUser before they call the dialog
 * function; two feed raw pointer steps to gl instead, because they need the place of a button or
 * an icon on the screen. Further tests cover the question before a file is replaced, which must
 * fit the file as it is at that moment, and the redrawing of icons.
 */
#include "editor/ui/file_browser.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "core/database/painted_files.h"
#include "core/system/replace_files.h"
#include "core/system/text.h"
#include "dialogs/browser.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_view.h"
#include "tests/editor/dialog_user.h"
#include "tests/folder.h"

namespace fs = std::filesystem;

namespace
{

using enum dialogs::browser::Item;

// A folder with ., .., in, a.pic, b.pic and c.txt; `in` contains d.pic.
struct FileBrowser : testing::Test {
    void SetUp() override
    {
        // The folder must exist before the loop writes in/d.pic, as an ofstream creates no
        // folders.
        fs::create_directory(folder / "in");
        for (const char *file : {"a.pic", "b.pic", "c.txt", "in/d.pic"})
            std::ofstream(folder / file) << "x";
        VN_strSet(&VN_cwd, folder.c_str());
    }
    // VN_cwd is global and would otherwise still name this folder in the next test.
    void TearDown() override { VN_strSet(&VN_cwd, nullptr); }

    // Runs the dialog once with these actions and gives the chosen path relative to the folder. A
    // null path becomes an empty string.
    std::string ask(const char *suffix, std::deque<DialogUser::Action> actions)
    {
        user.dialogs = {std::move(actions)};
        char *path = VN_dialogGetIconFileName(suffix, "mine", "Load:");
        // lexically_relative compares only the text of the paths, so the file needn't exist. The
        // answer is a copy, made before the path is freed.
        const std::string answer = path ? fs::path(path).lexically_relative(folder).string() : "";
        free(path);
        return answer;
    }

    // Asks for the name of a picture that will be written.
    VN_Textlist *askToSave(const char *startName = nullptr) const
    {
        return VN_dialogGetMultiIconFileNamePath(".pic", startName, /*prompt=*/nullptr, folder.c_str(),
                                                 /*multiple=*/0, /*unused=*/0, /*checkWrite=*/1, "Save");
    }

    const OwnFolder folder;
    PresentUser user;
};

TEST_F(FileBrowser, GivesWhatIsTypedOrClicked)
{
    const auto typed = DialogUser::typed;
    const std::string outside = "/elsewhere/file";
    // NAMES takes a row, counted from 0, in one sorted list of folders and files. Without a suffix
    // or with "all", row 3 is b.pic and row 4 is c.txt; with .pic the rows are ., .., a, b and in,
    // so that row 4 is the folder. Two clicks on the same row are a double click. The byte fc is a
    // u with umlaut in Latin-1 and comes back as the two bytes c3 bc of UTF-8.
    const struct {
        const char *what, *suffix;
        std::deque<DialogUser::Action> actions;
        std::string answer;
    } cases[] = {{"proposed", ".pic", {{OK}}, "mine"},
                 {"typed", nullptr, {typed(NAME, "new.txt"), {OK}}, "new.txt"},
                 {"typed with the suffix", ".pic", {typed(NAME, "new.pic"), {OK}}, "new"},
                 {"typed with other letters", nullptr, {typed(NAME, "gr\xfcn"), {OK}}, "gr\xc3\xbcn"},
                 {"typed in full",
                  nullptr,
                  {typed(NAME, outside), {OK}},
                  fs::path(outside).lexically_relative(folder)},
                 {"nothing", nullptr, {typed(NAME, ""), {OK}}, ""},
                 {"cancelled", nullptr, {{CANCEL}}, ""},
                 {"clicked", nullptr, {{NAMES, 3}, {OK}}, "b.pic"},
                 {"clicked without its suffix", ".pic", {{NAMES, 3}, {OK}}, "b"},
                 {"double click", "all", {{NAMES, 4}, {NAMES, 4}}, "c.txt"},
                 {"in a folder", ".pic", {{NAMES, 4}, {NAMES, 4}, {NAMES, 2}, {OK}}, "in/d"},
                 {"back again", ".pic", {{NAMES, 1}, {NAMES, 1}, {OK}}, "mine"},
                 {"OK on a marked folder opens it", ".pic", {{NAMES, 4}, {OK}, {NAMES, 2}, {OK}}, "in/d"},
                 {"a name typed after that counts", ".pic", {{NAMES, 1}, typed(NAME, "new"), {OK}}, "in/new"},
                 {"out of the folder", ".pic", {{NAMES, 1}, {OK}, {OK}}, "mine"},
                 {"a typed folder is opened",
                  ".pic",
                  {typed(NAME, (folder / "in").string()), {OK}, {NAMES, 2}, {OK}},
                  "in/d"},
                 {"and the one above", ".pic", {typed(NAME, folder.string()), {OK}, {NAMES, 3}, {OK}}, "b"}};
    // The cases must run in this order, because the dialog leaves VN_cwd in the folder where it
    // ended. After "in a folder" that is `in`, so "back again" goes up by a double click on row 1.
    // "a name typed after that counts" gives in/new because the case before it ended in `in`, too.
    for (const auto &test : cases)
        EXPECT_EQ(test.answer, ask(test.suffix, test.actions)) << test.what;
    EXPECT_EQ(folder, VN_cwd) << "the next one begins where the last one ended";
}

TEST_F(FileBrowser, GivesSeveral)
{
    // a.pic is marked first, but switching to icons and back drops the mark. When OK comes, b.pic
    // alone is marked, so one file is returned although several are allowed.
    user.dialogs = {{{NAMES, 2}, {AS_ICONS}, {AS_ICONS}, {NAMES, 3}, {OK}}};
    VN_Textlist *files = VN_dialogGetMultiIconFileName(/*suffix=*/nullptr, /*startName=*/nullptr,
                                                       /*prompt=*/nullptr, /*multiple=*/1);
    ASSERT_NE(nullptr, files);
    ASSERT_EQ(1, files->count) << "other names are listed anew";
    EXPECT_EQ(folder / "b.pic", files->entries[0].text);
    VN_textListDispose(&files);
}

TEST_F(FileBrowser, AsksBeforeAFileIsReplaced)
{
    // The first OK gets the answer 1, No, which leaves the browser open with the typed name; the
    // second gets 0, Yes, which ends it. The question comes for the name "a" because a.pic exists,
    // though the path is returned without its suffix.
    user.dialogs = {{DialogUser::typed(NAME, "a"), {OK}, {OK}}};
    user.answers = {1, 0};
    VN_Textlist *files = askToSave();
    ASSERT_NE(nullptr, files);
    EXPECT_EQ(folder / "a", files->entries[0].text);
    VN_textListDispose(&files);
    EXPECT_EQ(2, user.asked.size()) << "after the first No it asks again";
}

// Two users can paint on the same picture.
TEST_F(FileBrowser, TellsWhoHasSavedSinceTheUserLoadedIt)
{
    const fs::path picture = folder / "a.pic";
    // Chooses a.pic for writing, says Yes and returns the text of the first question, or an empty
    // string if none came. The list of questions is cleared because it grows from call to call.
    const auto askedFor = [&] {
        user.dialogs = {{DialogUser::typed(NAME, "a"), {OK}}};
        user.answers = {0};
        user.asked.clear();
        VN_Textlist *files = askToSave();
        VN_textListDispose(&files);
        return user.asked.empty() ? "" : user.asked[0];
    };
    const auto tellsOfOthers = [&] { return askedFor().find("after you loaded it") != std::string::npos; };
    // The temporary stream is closed at the end of the statement, so the text is in the file
    // before the dialog looks at it.
    std::ofstream(picture) << "painted";
    EXPECT_FALSE(tellsOfOthers()) << "never loaded";
    vn_notePictureFile(picture);
    EXPECT_FALSE(tellsOfOthers());
    // The rename puts a different file with equal contents under the old name. The warning must
    // depend on the contents, not on which file holds them.
    fs::copy_file(picture, folder / "same.pic");
    fs::rename(folder / "same.pic", picture);
    EXPECT_FALSE(tellsOfOthers()) << "another file that says the same";
    std::ofstream(picture) << "painted by another";
    EXPECT_TRUE(tellsOfOthers());
    // Noting the file again makes its new contents the ones to compare with.
    vn_notePictureFile(picture);
    EXPECT_FALSE(tellsOfOthers()) << "replaced";
}

// The answer only holds for the file that existed when the question was shown.
TEST_F(FileBrowser, AsksAgainWhenAColleagueHasReplacedTheFileMeanwhile)
{
    const std::string picture = folder / "a.pic", other = folder / "b.pic";
    const auto browse = [&] {
        VN_Textlist *files = askToSave("a");
        const bool isChosen = files != nullptr;
        VN_textListDispose(&files);
        return isChosen;
    };
    // Only the second file changes while the question is shown, so a change of one among several
    // must be enough to ask again.
    const auto replaceAll = [&] {
        std::vector<vn_NewFiles> files = {{other}, {picture}};
        return vn_askToReplace(&files);
    };
    const struct {
        const char *what;
        std::function<bool()> command;
        int button; // "Yes" or "All"
    } cases[] = {{"a browser", browse, 0},
                 {"one file", [&] { return vn_mayReplace({picture}); }, 1},
                 {"all files", replaceAll, 3}};
    for (const auto &[what, command, button] : cases) {
        SCOPED_TRACE(what);
        int questions = 0;
        // Supplies the clicks: OK in the browser, the expected button in a question. The init
        // capture copies the button, because not every compiler lets a lambda capture a structured
        // binding.
        const auto act = [&, button = button]() -> std::vector<gl::Step> {
            const __VN_Dialog &shown = *vn_dialogsShown().back();
            const bool isQuestion = vn_isQuestion(shown.number);
            // The file grows while the first question is on the screen, so the answer is meant for
            // contents that are gone. The counter is raised for questions alone; OK in the browser
            // doesn't count.
            if (isQuestion && ++questions == 1)
                std::ofstream(picture, std::ios::app) << "painted by another";
            // The buttons of a question are counted from 0 here, whereas the items of a dialog are
            // numbered from 1, hence OK - 1.
            const VN_Scroll &item = shown.items[isQuestion ? button : OK - 1];
            return {gl::pointer((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2), gl::press(gl::LEFTMOUSE),
                    gl::release(gl::LEFTMOUSE)};
        };
        gl::simulateUser({[] { return true; }, act});
        EXPECT_TRUE(command());
        EXPECT_EQ(2, questions);
    }
}

// The third icon is a.pic.
TEST_F(FileBrowser, GivesAnIconThatIsDoubleClicked)
{
    bool isDone = false;
    gl::simulateUser({[&] { return !isDone; },
                      [&] {
                          // The steps are given once; the flag ends the input after them.
                          isDone = true;
                          const VN_Scroll *items = vn_dialogsShown().back()->items;
                          const VN_Scroll &area = items[ICONS - 1], &box = items[AS_ICONS - 1];
                          const gl::Step down = gl::press(gl::LEFTMOUSE), up = gl::release(gl::LEFTMOUSE);
                          // The click in the box turns the icons on, then the third icon gets the
                          // double click. As y grows upwards, y2 - 80 lies 80 below the upper
                          // edge.
                          return std::vector<gl::Step>{gl::pointer(box.x1 + 5, box.y1 + 5),
                                                       down,
                                                       up,
                                                       gl::pointer(area.x1 + 215, area.y2 - 80),
                                                       down,
                                                       up,
                                                       down,
                                                       up};
                      }});
    EXPECT_EQ("a.pic", ask(nullptr, {}));
    // The box keeps its state when the dialog closes, and tests that click in the list of names
    // need it off.
    VN_setStateItem(VN_dialogGet(dialogs::browser::DIALOG), AS_ICONS, 0);
}

TEST_F(FileBrowser, IconsComeBackWithTheirDialog)
{
    user.readsMessages = true;
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::browser::DIALOG);
    ASSERT_NE(nullptr, dialog);
    dialog->rgb = 1; // as callers of the file dialog set it
    // Both edges belong to the dialog, hence the + 1: from x1 = 10 to x2 = 19 there are 10
    // columns.
    const auto seen = [dialog] {
        std::vector<uint32_t> pixels(size_t(dialog->x2 - dialog->x1 + 1) *
                                     size_t(dialog->y2 - dialog->y1 + 1));
        gl::readdisplay(dialog->x1, dialog->y1, dialog->x2, dialog->y2, pixels.data());
        return pixels;
    };
    VN_setStateItem(dialog, AS_ICONS, 1);
    {
        // The block ends the life of the view before the dialog that it draws in is closed.
        vn_FileView files(dialog, nullptr, folder.c_str());
        files.show();
        const std::vector<uint32_t> before = seen();
        VN_dialogClosedTmp();
        VN_dialogOpenTmp();
        // Shows that the reopened dialog lacks the icons. Without this, the last comparison would
        // also pass if showAgain did nothing.
        EXPECT_NE(before, seen());
        files.showAgain();
        EXPECT_EQ(before, seen());
    }
    VN_setStateItem(dialog, AS_ICONS, 0);
    VN_dialogClose(dialog);
}

} // namespace
