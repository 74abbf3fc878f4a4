/*
 * Drives the periodic autosave into a database called BACKUP, and the dialog that switches it on
 * and sets its period. The tests make a save due by moving VN_autosavetime into the past, call
 * vn_autosaveWhenDue() and then look at the folders on disk. The switch, the period and the time
 * of the last save are global, so both fixtures switch autosaving off again in TearDown().
 * Failures are produced by refusing one kind of rename, by a file size limit of zero, and by
 * killing a second process while it saves.
 */
#include "core/database/autosave.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/dialog.h"

#include <gtest/gtest.h>

#include <errno.h>
#include <signal.h>
#include <stdio.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>

#include "core/system/temporary_value.h"
#include "dialogs/auto_save.h"
#include "tests/database/database_folder.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace fs = std::filesystem;

static bool canExchangeFolders = true; // in one step, as most file systems can

// Takes the place of the system's function.
extern "C" int renameat2(int fromFolder, const char *from, int toFolder, const char *to,
                         unsigned flags) noexcept
{
    // Only the exchange is refused; renames with other flags still reach the kernel. EINVAL is
    // what a file system without this feature reports, so the caller sees the same as on such a
    // disk.
    if (!canExchangeFolders && flags & RENAME_EXCHANGE) {
        errno = EINVAL;
        return -1;
    }
    // The raw system call is needed here, as a call of renameat2() would end up in this function
    // again.
    return int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}

namespace
{

// A scene with one model, and a database "BACKUP" for which an autosave is due
struct Autosave : SavedScene {
    void SetUp() override
    {
        SavedScene::SetUp();
        backup = makeDatabase("BACKUP");
        show("box");
        nameScene("shot");
        VN_backupActive = 1;
        VN_autosaveperiode = 60;
        // The last save counts as 61 seconds ago, one more than the period of 60, so the first
        // call of vn_autosaveWhenDue() must save at once.
        VN_autosavetime = time(nullptr) - 61;
    }
    void TearDown() override
    {
        VN_backupActive = 0;
        SavedScene::TearDown();
    }

    // Returns the number of scene descriptions in a folder beside the databases, and whether it is locked.
    std::string scenesIn(const char *name) const
    {
        // A missing folder counts as 0 scenes, so "0" fits whether the folder is gone or just
        // empty. With one scene and a lock file the result is "1 locked".
        int scenes = 0;
        if (fs::exists(folder / name / "SCENES"))
            for (const fs::directory_entry &entry : fs::directory_iterator(folder / name / "SCENES"))
                scenes += entry.path().extension() == ".dsc";
        return std::to_string(scenes) + (fs::exists(folder / name / "VN_DB_LOCK__") ? " locked" : "");
    }

    // Registers the database again, as a program does at its start with those of the user's list.
    void start()
    {
        // No files are deleted here, just the entry, so that the new entry finds on disk what the
        // test has prepared.
        VN_dbDatabaseDelete(&VN_dbdir, backup, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            nullptr);
        backup = VN_dbDirAddDatabase(&VN_dbdir, strdup("BACKUP"), strdup((folder / "BACKUP/").c_str()));
        backup->valid = VN_dbDatabaseListChapters(dict, backup, /*quiet=*/1) > 0;
    }

    VN_DbInfo *backup = nullptr;
};

// With isFull, nothing can be written to files during its lifetime.
class FullDisk
{
  public:
    explicit FullDisk(bool isFull)
    {
        getrlimit(RLIMIT_FSIZE, &former);
        // Only the soft limit is lowered. Without privileges, a lowered hard limit could not be
        // raised again, and the destructor could not restore the former state.
        const rlimit none = {0, former.rlim_max};
        if (isFull)
            setrlimit(RLIMIT_FSIZE, &none);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &former);
        signal(SIGXFSZ, handler);
    }
    FullDisk(const FullDisk &) = delete;
    FullDisk &operator=(const FullDisk &) = delete;

  private:
    rlimit former;
    // A write beyond the limit raises SIGXFSZ, which would end the process. While the signal is
    // ignored, the write fails with an error instead. This initialiser runs before the
    // constructor's body, so the signal is ignored before the limit applies.
    void (*const handler)(int) = signal(SIGXFSZ, SIG_IGN);
};

TEST_F(Autosave, KeepsOneCopyAndSavesOncePerPeriod)
{
    vn_autosaveWhenDue();
    EXPECT_EQ(scenesIn("BACKUP"), "1");
    EXPECT_FALSE(fs::exists(folder / "BACKUP_TMP"));

    // Without the scenes a second save becomes visible, because it would fill the folder again.
    fs::remove_all(folder / "BACKUP" / "SCENES");
    vn_autosaveWhenDue();
    EXPECT_EQ(scenesIn("BACKUP"), "0") << "not due";
    VN_autosavetime -= 61;
    vn_autosaveWhenDue();
    EXPECT_EQ(scenesIn("BACKUP"), "1");
}

TEST_F(Autosave, GoesOnAfterTheClockWasSetBack)
{
    constexpr int64_t twoDays = 2 * 24 * 3600;
    // The last save now lies two days ahead. Waiting until the clock passes that time plus the
    // period would stop autosaving for two days.
    VN_autosavetime = time(nullptr) + twoDays;
    VN_autosaveperiode = 1;
    vn_autosaveWhenDue();
    // The first call need not save yet, but with a period of one second a save must follow soon.
    // The loop ends with the first scene or after about ten seconds.
    for (const time_t start = time(nullptr); scenesIn("BACKUP") == "0" && time(nullptr) < start + 10;) {
        usleep(50000);
        vn_autosaveWhenDue();
    }
    EXPECT_EQ(scenesIn("BACKUP"), "1");
}

// Whatever a crash, the user or a full disk has left behind, autosaving must go on, and must never lose the former
// copy.
TEST_F(Autosave, NeverLosesTheFormerCopy)
{
    vn_autosaveWhenDue();
    ASSERT_EQ(scenesIn("BACKUP"), "1");
    const fs::path backupFolder = folder / "BACKUP", aside = folder / "BACKUP_TMP",
                   original = folder / "whole";
    // The whole copy becomes the template for the cases. The marker file "former" tells an old
    // copy in BACKUP from a new one, which doesn't contain it.
    fs::rename(backupFolder, original);
    std::ofstream(original / "former");

    const auto copy = [&](const fs::path &target) {
        fs::copy(original, target, fs::copy_options::recursive);
    };
    const struct {
        const char *left;
        std::function<void()> make;
        const char *kept; // if the next save fails
    } cases[] = {
        {"all", [&] { copy(backupFolder); }, "1"},
        {"the former aside", [&] { copy(aside); }, "1"},
        {"the former aside, and a part of the new one",
         [&] {
             copy(aside);
             fs::create_directories(backupFolder / "SCENES");
             std::ofstream(backupFolder / "SCENES/shot.1-0.dsc") << "SDSC3.7\nELEMENTS\n";
         },
         "1"},
        {"a part of the former aside",
         [&] {
             copy(backupFolder);
             copy(aside);
             fs::remove_all(aside / "MODELS");
         },
         "1"},
        {"nothing", [] {}, "0"},
    };
    for (const auto &test : cases)
        for (const auto &[isFull, exchanges] : {std::pair{true, true}, {false, true}, {false, false}}) {
            SCOPED_TRACE(test.left + std::string(isFull       ? ", on a full disk"
                                                 : !exchanges ? ", on an old file system"
                                                              : ""));
            const TemporaryValue fileSystem(canExchangeFolders, exchanges);
            fs::remove_all(backupFolder);
            fs::remove_all(aside);
            test.make();
            // Must come after the folders were arranged, because it looks for chapters in them to
            // decide whether the database is valid.
            start();
            VN_autosavetime -= 61;
            {
                const FullDisk disk(isFull);
                vn_autosaveWhenDue();
            }
            EXPECT_EQ(scenesIn("BACKUP"), isFull ? test.kept : "1");
            EXPECT_TRUE(isFull || !fs::exists(backupFolder / "former"));
            // A scene counts only together with its model. If a part of the new copy had been
            // taken for a whole one, the scene would be there without this file.
            EXPECT_EQ(fs::exists(backupFolder / "MODELS/shot-box1.1-0.hrc"), scenesIn("BACKUP") == "1");
            EXPECT_TRUE(isFull || !fs::exists(aside));
            EXPECT_TRUE(isFull || backup->valid);
        }

    ASSERT_EQ(VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE), 1); // locks it as another user
    VN_autosavetime -= 61;
    vn_autosaveWhenDue();
    EXPECT_EQ(scenesIn("BACKUP"), "1 locked");
}

// Runs in another process, which saves until it is killed.
TEST_F(Autosave, DISABLED_GoesOn)
{
    // This process runs its own SetUp(), so it must be pointed to the database of the parent,
    // which passes the path in the environment.
    backup->path = strdup(getenv("TEST_BACKUP"));
    for (;; VN_autosavetime -= 61) {
        vn_autosaveWhenDue();
        // Tells the parent that at least one call has returned, so that from now on there is a
        // copy to lose.
        std::ofstream(std::string(backup->path) + ".begun");
    }
}

TEST_F(Autosave, LeavesAWholeSceneWheneverItIsKilled)
{
    const std::string begun = folder / "BACKUP.begun";
    setenv("TEST_BACKUP", backup->path, 1);
    // The delays 0, 3, 6 and so on up to 39 milliseconds make 14 runs, which are killed at
    // different moments.
    for (int delay = 0; delay < 40; delay += 3) {
        SCOPED_TRACE(delay);
        fs::remove(begun);
        const pid_t victim = fork();
        if (victim == 0) {
            execl("/proc/self/exe", "saver", "--gtest_filter=*GoesOn", "--gtest_also_run_disabled_tests",
                  "--gtest_brief=1", nullptr);
            _exit(1);
        }
        for (int i = 0; i < 6000 && !fs::exists(begun); ++i)
            usleep(10000);
        usleep(1000 * delay);
        kill(victim, SIGKILL);
        // Once the process has been waited for, nothing writes into the folder any more while the
        // scene is loaded from it.
        waitpid(victim, nullptr, 0);

        clearScene();
        testing::internal::CaptureStderr();
        EXPECT_EQ(load(backup, "shot.1-0"), 1);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        EXPECT_EQ(models.size(), 1u);
    }

    VN_autosavetime -= 61;
    vn_autosaveWhenDue(); // the process that held the lock is dead
    EXPECT_EQ(scenesIn("BACKUP"), "1");
    for (const fs::directory_entry &entry : fs::directory_iterator(folder))
        EXPECT_NE(entry.path().filename().string()[0], '.') << entry.path() << " is left over";
}

TEST_F(Autosave, GivesUpWithoutItsDatabase)
{
    VN_dbDatabaseDelete(&VN_dbdir, backup, /*deleteFiles=*/1, /*onlyIfEmpty=*/0, /*writeList=*/0, nullptr);
    vn_autosaveWhenDue();
    EXPECT_EQ(VN_backupActive, 0);
}

// ---- Its dialog

struct AutosaveDialog : DatabaseFolder {
    void TearDown() override
    {
        VN_backupActive = 0;
        DatabaseFolder::TearDown();
    }
    void use(std::deque<DialogUser::Action> actions)
    {
        user.dialogs = {std::move(actions)};
        VN_dialogAutoSave();
        EXPECT_EQ(0, VN_dialogsOpen);
    }

    DatabaseUser user;
};

using enum dialogs::auto_save::Item;

TEST_F(AutosaveDialog, SwitchesItOnOnceThereIsADatabaseForIt)
{
    VN_autosaveperiode = 120;
    use({{ACTIVE}, {OK}});
    EXPECT_EQ(0, VN_backupActive);
    // OK is refused without the database. The period of 120 seconds is shown as 2 minutes under
    // "other".
    EXPECT_TRUE(user.asked.at(0).starts_with("A Database named BACKUP must be provided"));
    EXPECT_EQ("1", user.seen[0][OTHER]);
    EXPECT_EQ("2", user.seen[0][MINUTES]);

    makeDatabase("BACKUP");
    use({{ACTIVE}, {EVERY_15}, {OK}});
    EXPECT_EQ(1, VN_backupActive);
    EXPECT_EQ(900, VN_autosaveperiode);
    EXPECT_GE(VN_autosavetime, time(nullptr) - 10);

    // The dialog must stay open until the interval is valid.
    use({{OTHER}, DialogUser::typedThen(MINUTES, "40000", OK), DialogUser::typedThen(MINUTES, "7", OK)});
    // If 40000 had been accepted, the dialog would have closed before the 7 was typed. 7 minutes
    // are 420 seconds.
    EXPECT_EQ(420, VN_autosaveperiode);
    use({{ACTIVE}, {OK}});
    EXPECT_EQ(0, VN_backupActive);
}

} // namespace
