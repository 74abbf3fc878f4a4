// Directories in the list of a file dialog

#include <fstream>

#include "core/system/textlist.h"
#include "dialogs/database_browser.h"
#include "editor/ui/dialog.h"
#include "editor/ui/file_lists.h"
#include "tests/editor/database/scene_user.h"

// Keeps the database browser open during each test and fills its rows through open(). The list
// belongs to the fixture: openDir receives the address of the pointer, and TearDown disposes of
// what it finds there.
class DirectoryInADialog : public SceneUser
{
  protected:
    // The database browser has all items of a file dialog.
    using enum dialogs::database_browser::Item;
    void SetUp() override
    {
        SceneUser::SetUp();
        user.readsMessages = true;
        dialog = VN_dialogOpen(dialogs::database_browser::DIALOG);
        ASSERT_TRUE(dialog);
    }
    void TearDown() override
    {
        // The item must let go of the list before the list is disposed of, or the dialog would
        // still refer to freed rows while it closes.
        VN_setTexview(dialog, ROWS, 0, nullptr);
        VN_textListDispose(&shown);
        VN_dialogClose(dialog);
        SceneUser::TearDown();
    }

    bool open(const std::string &path, bool isQuiet = false)
    {
        return openDir(dialog, path.c_str(), {".pic", ".rla"}, &shown, ROWS, PLACE, MESSAGE, isQuiet);
    }
    std::string textOf(int item) const { return DialogUser::textOf(dialog->items[item - 1]); }

    __VN_Dialog *dialog = nullptr;
    VN_Textlist *shown = nullptr;
};

TEST_F(DirectoryInADialog, ListsEachFolderOnceAndFilesByTheirSuffixes)
{
    for (const char *name : {"a.rla", "b.pic", "c.txt"})
        std::ofstream(folder / name);
    std::filesystem::create_directory(folder / "sub");
    ASSERT_TRUE(open(folder));
    // Folders are marked with "-" and stand among the files of the first suffix, hence b before
    // sub. Files of the second suffix follow, so a.rla comes last; c.txt matches neither.
    EXPECT_EQ("-., -.., b, -sub, a", textOf(ROWS));
    EXPECT_EQ(folder, textOf(PLACE));
    ASSERT_TRUE(open(folder / "sub"));
    EXPECT_EQ("-., -..", textOf(ROWS));

    EXPECT_FALSE(open(folder / "a.rla"));
    EXPECT_EQ("Not a directory", textOf(MESSAGE));
    EXPECT_EQ(folder / "sub", textOf(PLACE)) << "what was shown stays";
    EXPECT_EQ(2, shown->count);
}

TEST_F(DirectoryInADialog, CanBeMade)
{
    const std::string missing = folder / "new";
    EXPECT_FALSE(open(missing, true));
    EXPECT_TRUE(user.asked.empty());

    // Answers are positions of buttons, counted from 0.
    enum { OK, CANCEL };
    user.answers = {CANCEL};
    EXPECT_FALSE(open(missing));
    EXPECT_EQ("No such file or directory", textOf(MESSAGE));
    user.answers = {OK};
    ASSERT_TRUE(open(missing));
    EXPECT_EQ("Do you want to create the directory :|" + missing + "|", user.asked.back());
    EXPECT_EQ("Directory created.", textOf(MESSAGE));
    EXPECT_EQ("-., -..", textOf(ROWS));

    user.answers = {OK};
    // Only the last part of a path can be created. Here "far" is missing as well, so it fails even
    // though the user agrees.
    EXPECT_FALSE(open(missing + "/far/away"));
    EXPECT_EQ("No such file or directory", textOf(MESSAGE));
}
