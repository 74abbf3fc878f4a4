#include "core/database/autosave.h"
#include "core/system/log.h"
#include "editor/system/settings_dialogs.h"
#include "editor/ui/dialog.h"

#include <gtest/gtest.h>

#include <time.h>

#include "tests/database/database_folder.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace fs = std::filesystem;

namespace
{

// A scene of one model, and a database "BACKUP" that is due
struct Autosave : SavedScene {
    void SetUp() override
    {
        SavedScene::SetUp();
        backup = makeDatabase("BACKUP");
        show("box");
        nameScene("shot");
        VN_backupActive = 1;
        VN_autosaveperiode = 60;
        VN_autosavetime = time(nullptr) - 61;
    }
    void TearDown() override
    {
        VN_backupActive = 0;
        SavedScene::TearDown();
    }

    // Descriptions of scenes in a folder beside the databases, and whether it is locked
    std::string holds(const char *name) const
    {
        int scenes = 0;
        if (fs::exists(folder / name / "SCENES"))
            for (const fs::directory_entry &entry : fs::directory_iterator(folder / name / "SCENES"))
                scenes += entry.path().extension() == ".dsc";
        return std::to_string(scenes) + (fs::exists(folder / name / "VN_DB_LOCK__") ? " locked" : "");
    }

    VN_DbInfo *backup = nullptr;
};

TEST_F(Autosave, KeepsOneCopyAndSavesOncePerPeriod)
{
    vn_autosaveWhenDue();
    EXPECT_EQ(holds("BACKUP"), "1");
    EXPECT_FALSE(fs::exists(folder / "BACKUP_TMP"));

    fs::remove_all(folder / "BACKUP" / "SCENES");
    vn_autosaveWhenDue();
    EXPECT_EQ(holds("BACKUP"), "0") << "not due";
    VN_autosavetime -= 61;
    vn_autosaveWhenDue();
    EXPECT_EQ(holds("BACKUP"), "1");
}

// What a crash or a full disk left must not stop it, and the former copy is worth more than none.
TEST_F(Autosave, NeverLosesTheFormerCopy)
{
    vn_autosaveWhenDue();
    fs::create_directories(folder / "BACKUP_TMP" / "SCENES");
    VN_autosavetime -= 61;
    vn_autosaveWhenDue();
    EXPECT_EQ(holds("BACKUP"), "1");
    EXPECT_FALSE(fs::exists(folder / "BACKUP_TMP"));

    ASSERT_EQ(VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE), 1); // another user
    VN_autosavetime -= 61;
    vn_autosaveWhenDue();
    EXPECT_EQ(holds("BACKUP"), "1 locked");
}

TEST_F(Autosave, GivesUpWithoutItsDatabase)
{
    VN_dbDatabaseDelete(&VN_dbdir, backup, 1, 0, 0, nullptr);
    vn_autosaveWhenDue();
    EXPECT_EQ(VN_backupActive, 0);
}

// ---- Its dialog ----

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

enum { CLOSE = 1, SWITCH = 4, QUARTER = 6, OTHER = 9, MINUTES = 10 };

TEST_F(AutosaveDialog, SwitchesItOnOnceThereIsADatabaseForIt)
{
    VN_autosaveperiode = 120;
    use({{SWITCH}, {CLOSE}});
    EXPECT_EQ(0, VN_backupActive);
    EXPECT_TRUE(user.asked.at(0).starts_with("A Database named BACKUP must be provided"));
    EXPECT_EQ("1", user.seen[0][OTHER]);
    EXPECT_EQ("2", user.seen[0][MINUTES]);

    makeDatabase("BACKUP");
    use({{SWITCH}, {QUARTER}, {CLOSE}});
    EXPECT_EQ(1, VN_backupActive);
    EXPECT_EQ(900, VN_autosaveperiode);
    EXPECT_GE(VN_autosavetime, time(nullptr) - 10);

    // It stays open until the period can be used.
    use({{OTHER}, {CLOSE, -1, "40000", MINUTES}, {CLOSE, -1, "7", MINUTES}});
    EXPECT_EQ(420, VN_autosaveperiode);
    use({{SWITCH}, {CLOSE}});
    EXPECT_EQ(0, VN_backupActive);
}

} // namespace
