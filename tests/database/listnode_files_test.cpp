/*
 * Moves, copies, locks, deletes and edits real files in the folder of the fixture, and runs
 * programs to compare their results. The fixture turns short names into paths in that folder. The
 * order of steps within a test matters, since a step works on what the one before has left: a file
 * is copied before it is moved away, and locked before the attempt that the lock must stop. The
 * tests of programs need no folder.
 */
#include "core/database/dbdir/manager.h"
#include "core/system/process.h"
#include "core/system/textlist.h"
#include "tests/database/database_folder.h"

namespace
{

class Files : public DatabaseFolder
{
  protected:
    // Any result but 0 counts as success here.
    bool move(const char *source, const char *target, bool copy = false, bool checkWrite = false)
    {
        return VN_dbFileMove(path(source).c_str(), path(target).c_str(), copy, /*remote=*/0, checkWrite);
    }
    // A failed ASSERT leaves only this method, and the test that called it goes on.
    void lock(const char *name) { ASSERT_EQ(1, VN_dbSetFileLock(path(name).c_str(), 1)); }
};

TEST_F(Files, AreMovedAndCopiedWhateverTheyAreCalled)
{
    // In a shell the first name would create a file called evil, and a command would take the
    // second for options. Each file contains its own name, so reading the target shows which file
    // arrived.
    for (const char *name : {"with blank;$(touch evil)", "-rf", "'quote"}) {
        write(name, name);
        EXPECT_TRUE(move(name, "copy", true)) << name;
        EXPECT_EQ(name, read("copy"));
        EXPECT_TRUE(move(name, "moved")) << name;
        EXPECT_EQ(name, read("moved"));
        EXPECT_FALSE(exists(name));
    }
    EXPECT_FALSE(exists("evil"));
    EXPECT_FALSE(move("missing", "copy", true));
    // The copy of the missing file failed without touching the target, which still holds the last
    // name of the loop.
    EXPECT_EQ("'quote", read("copy"));
}

TEST_F(Files, ThatAreLockedStayAsTheyAre)
{
    write("source", "new");
    write("target", "old");
    lock("target");
    EXPECT_EQ(0444, VN_dbGetFileAccess(path("target").c_str()) & 0777);
    EXPECT_FALSE(move("source", "target", true));
    EXPECT_EQ("old", read("target"));

    // The locked file is now the source. It is refused only if the caller asks for the check,
    // since renaming needs rights to the folder and not to the file.
    EXPECT_FALSE(move("target", "elsewhere", false, true));
    EXPECT_TRUE(move("target", "elsewhere", false, false));
    EXPECT_EQ(0, VN_dbSetFileLock(path("missing").c_str(), 1));
}

// Files get the rights of a new file. Users who can't read a file don't get the right to write it
TEST_F(Files, AreUnlockedForThoseWhomTheMaskAdmits)
{
    // With mask 002, 0644 is locked to 0444. A new file would get 0666 without 002, which is 0664,
    // so the group gains the right to write. 0600 stays 0600, because group and others can't read
    // it. With 077 only the owner may write again, but the others keep their right to read.
    const struct {
        int mask, before, after;
    } cases[] = {{022, 0644, 0644}, {002, 0644, 0664}, {002, 0600, 0600}, {077, 0644, 0644}, {0, 0664, 0666}};
    write("car.hrc");
    const std::string file = path("car.hrc");
    for (const auto &[mask, before, after] : cases) {
        chmod(file.c_str(), mode_t(before));
        ASSERT_EQ(1, VN_dbSetFileLock(file.c_str(), 1));
        EXPECT_EQ(before & 0444, VN_dbGetFileAccess(file.c_str()) & 0777);
        // The mask holds for the whole process, so it is changed just for this call.
        const mode_t former = umask(mode_t(mask));
        EXPECT_EQ(1, VN_dbSetFileLock(file.c_str(), 0));
        umask(former);
        EXPECT_EQ(after, VN_dbGetFileAccess(file.c_str()) & 0777) << std::oct << mask << " " << before;
    }
}

TEST_F(Files, OfASequenceAreFoundByOneFrame)
{
    for (const char *frame :
         {"car.1.pic", "car.12.pic", "car.pic", "cart.1.pic", "car.left.1.pic", "car.3.tga"})
        write(frame);
    // Frames share everything before the number. cart and car.left are other names, car.pic has no
    // number, and the tga file is left out as well.
    EXPECT_EQ((std::vector<std::string>{path("car.1.pic"), path("car.12.pic")}),
              vn_dbFramesOf(path("car.1")));
    EXPECT_EQ(std::vector{path("car.pic")}, vn_dbFramesOf(path("car")));
    EXPECT_EQ(std::vector{path("car.left.1.pic")}, vn_dbFramesOf(path("car.left.1")));
}

TEST_F(Files, TakeTheirIconsAlong)
{
    // An icon carries no version, so this one serves car-wheel.3-0.hrc.
    write("car-wheel.icn");
    const auto moveIcon = [&](const char *from, const char *to) {
        return VN_dbFileMoveIcon(path(from).c_str(), path(to).c_str(), /*copy=*/0, /*remote=*/0);
    };
    EXPECT_EQ(1, moveIcon("other.3-0.hrc", "x.1-0.hrc")); // there is no icon to move
    EXPECT_EQ(1, moveIcon("car-wheel.3-0.hrc", "bus-wheel.1-0.hrc"));
    EXPECT_TRUE(exists("bus-wheel.icn"));
    EXPECT_FALSE(exists("car-wheel.icn"));
}

TEST_F(Files, AreDeletedFromTheirChapter)
{
    VN_DbInfo *db = makeDatabase("db");
    write("db/PICTURES/sun.pic");
    // Each call adds the element anew, so the last one fails for want of the file and not of the
    // element.
    const auto remove = [&](const char *name) {
        return VN_dbfileDelete(db, chapter(VN_CHAP_PICTURES), addElement(VN_CHAP_PICTURES, name),
                               /*addSuffix=*/1, /*allFrames=*/0);
    };
    lock("db/PICTURES/sun.pic");
    EXPECT_EQ(-1, remove("sun"));
    VN_dbSetFileLock(path("db/PICTURES/sun.pic").c_str(), /*lock=*/0);
    EXPECT_EQ(1, remove("sun"));
    EXPECT_EQ(-1, remove("sun"));
}

TEST_F(Files, HaveTheirTextsReplaced)
{
    using namespace std::string_literals;
    write("file", "ab/usr/x\0/usr/x/y\0"s);
    const std::string file = path("file");
    EXPECT_STREQ("/usr/x", VN_dbfileSeekPath(file.c_str()));
    // The shorter /usr/x before it doesn't match and stays. The new text has 14 characters instead
    // of 8, so what follows must move by 6.
    EXPECT_EQ(1, VN_dbfileSeekEditString(file.c_str(), "/usr/x/y", "/home/longer/y", 1));
    EXPECT_EQ("ab/usr/x\0/home/longer/y\0"s, read("file"));
    EXPECT_EQ(0, VN_dbfileSeekEditString(file.c_str(), "/home", "/", 1)); // the search goes on after the replaced text
    // With no new text and 0, the text that the call before passed over is found, and the file
    // stays as it is.
    EXPECT_EQ(1, VN_dbfileSeekEditString(file.c_str(), "/home", nullptr, 0));
    EXPECT_EQ("ab/usr/x\0/home/longer/y\0"s, read("file"));
}

static void dispose(VN_Textlist *lines)
{
    for (int i = 0; i < lines->count; ++i)
        free(lines->entries[i].text);
    free(lines->entries);
    free(lines);
}

TEST_F(Files, AreShownLineByLine)
{
    write("text", "one\nEndOfELEMENTS \n" + std::string(150, 'x') + "\n");
    VN_Textlist *lines = nullptr;
    ASSERT_EQ(1, VN_dbfileGetContents(path("text").c_str(), 0, &lines));
    ASSERT_EQ(4, lines->count);
    EXPECT_EQ("one" + std::string(77, ' '), lines->entries[0].text);
    // Rows are 80 characters wide. The 150 letters fill one row and leave 70 for the next, which
    // gets 10 blanks.
    EXPECT_EQ(std::string(70, 'x') + std::string(10, ' '), lines->entries[3].text)
        << "the rest of the long one";
    dispose(lines);
    ASSERT_EQ(1, VN_dbfileGetContents(path("text").c_str(), 1, &lines));
    EXPECT_EQ(2, lines->count);
    dispose(lines);
    EXPECT_EQ(0, VN_dbfileGetContents(path("missing").c_str(), 0, &lines));
}

TEST(Programs, TellHowTheyEnded)
{
    EXPECT_EQ(3, VN_system("exit 3"));
    // The shell kills itself, so there is no exit status to pass on.
    EXPECT_EQ(-1, VN_system("kill -9 $$"));

    // After -c and the command, sh takes "name" as $0. That leaves "a b" and "c" for $#, which
    // gives 2. If the blank split an argument, it would be 3.
    const char *const args[] = {"-c", "exit $#", "name", "a b", "c", nullptr};
    EXPECT_EQ(2, VN_dbSystemCommand("sh", args, 0));
    // With 1 the same command gives 0 and not its exit status.
    EXPECT_EQ(0, VN_dbSystemCommand("sh", args, 1));
    EXPECT_EQ(-1, VN_dbSystemCommand("no such program", nullptr, 0));
}

// Hosts that ignore SIGCHLD would hide the exit status of a program.
TEST(Programs, TellItToAHostThatIgnoresItsChildren)
{
    // When SIGCHLD is ignored, the system drops the status of ended children and waiting for them
    // fails.
    const auto former = signal(SIGCHLD, SIG_IGN);
    EXPECT_EQ(3, VN_system("exit 3"));
    // signal returns the handler it replaces, so this line restores the former one and also shows
    // that VN_system put SIG_IGN back.
    EXPECT_EQ(SIG_IGN, signal(SIGCHLD, former));
}

} // namespace
