/*
 * Runs the save commands as a user would meet them, with dialogs answered from a script. A test
 * builds a scene in a temporary database, prepares the answers, calls the command and then looks
 * at the files written and at the names in the dictionary. Most of the cases are about what is
 * left after a save that was given up: files, names and change flags must be as before. The script
 * has to match the dialogs in number and order, so it is set up anew before each command.
 */
#include "core/anim/element_anim.h"
#include "core/database/listnode.h"
#include "tests/database/saved_scene.h"
#include "tests/database/scripted_dialogs.h"

namespace
{

class SaveCommands : public SavedScene
{
  protected:
    void SetUp() override
    {
        SavedScene::SetUp();
        // The commands are tried as in the interactive program, where dialogs are shown.
        VN_standaloneRenderer = 0;
        VN_pDbiout = db;
    }

    void TearDown() override
    {
        // These globals point to a database of the fixture and must not outlive it.
        VN_pDbiout = VN_pDbiin = nullptr;
        SavedScene::TearDown();
    }

    // The user confirms each dialog with its first button.
    void confirm(int dialogs, std::deque<int> answers = {})
    {
        user.dialogs.assign(size_t(dialogs), {{1}});
        user.answers = std::move(answers);
        user.asked.clear();
    }

    DatabaseUser user;
};

TEST_F(SaveCommands, OfTheSceneHoldTheLock)
{
    __VN_Model *car = show("car");
    nameScene("town");
    confirm(1);
    VN_dialogSaveInDatabase(1, -1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ("town-car1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_EQ(db, dict->db);
    EXPECT_EQ(db, VN_pDbiin);
    EXPECT_FALSE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));

    // Somebody else writes there: the user waits, or insists.
    car->changed = VN_CHANGED_GEOMETRY;
    std::ofstream(folder / "db/VN_DB_LOCK__") << "somebody";
    for (const bool insists : {false, true}) {
        // Answer 1 gives up, and the folder still has one scene. Answer 0 goes on in spite of the
        // lock, and the scene gets its second version, town.2-0.
        confirm(1, {insists ? 0 : 1});
        VN_dialogSaveInDatabase(1, -1);
        EXPECT_EQ(insists ? "town.1-0.dsc town.2-0.dsc" : "town.1-0.dsc", filesOf("db/SCENES"));
    }
}

// The user gives the scene a new name, but somebody else writes into the database.
TEST_F(SaveCommands, ThatFailLeaveAllNames)
{
    __VN_Model *car = show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;

    std::ofstream(folder / "db/VN_DB_LOCK__") << "somebody";
    confirm(1, {1});
    // Replaces the plain confirmation that was just set up, so it has to come after it.
    user.dialogs[0] = {{1, -1, "village", 8}};
    VN_dialogSaveInDatabase(1, -1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    // The new name was entered before the lock was met, so both the scene and its car must get
    // their old names back.
    EXPECT_STREQ("town", VN_elemdictCreateDefaultDsc(dict)->listNode->name);
    EXPECT_STREQ("town-car1.1-0", elemOf(car)->listNode->fullName);
    EXPECT_EQ(VN_ELEM_SETTLED, elemOf(car)->isNew);

    // The same once more, and alone
    std::filesystem::remove(folder / "db/VN_DB_LOCK__");
    // The same input now succeeds. This also shows that the failed attempt left nothing behind
    // that would stand in the way.
    confirm(1);
    user.dialogs[0] = {{1, -1, "village", 8}};
    VN_dialogSaveInDatabase(1, -1);
    EXPECT_EQ("town.1-0.dsc village.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ("town-car1.1-0.hrc village-car1.1-0.hrc", filesOf("db/MODELS"));
}

// The elements of its pictures are made anew on the way. The names from before must not go back to those that were there.
TEST_F(SaveCommands, ThatFailPassOverThePictures)
{
    show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    VN_elemdictAddPicture(dict, "outside/wall", nullptr, 1);
    // Marks the scene as not yet saved, so that the command has something to do.
    elem(VN_CHAP_SCENES, 0)->isNew = VN_ELEM_MADE;
    confirm(1, {3}); // "Cancel All"
    VN_dialogSaveInDatabase(1, -1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    // The picture was added before the save, but its element is not brought back when the names
    // are.
    EXPECT_EQ("", names(VN_CHAP_PICTURES));
}

TEST_F(SaveCommands, OfSelectedElementsLeaveTheRestChanged)
{
    __VN_Model *car = show("car"), *road = show("road");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    // Both models are changed and only the car is selected, so the road shows whether the command
    // goes beyond the selection.
    car->changed = road->changed = VN_CHANGED_GEOMETRY;
    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    confirm(1);
    VN_dialogSaveInDatabase(0, chapter(VN_CHAP_MODELS));
    // Only the car gets a second version. The flag of the road has to stay, or its change would be
    // missed by the next save.
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_EQ(0u, car->changed);
    EXPECT_EQ(VN_CHANGED_GEOMETRY, road->changed);
}

TEST_F(SaveCommands, OfOneFileTellItsPath)
{
    // A palette gets a version in its file name, and a picture does not.
    const struct {
        VN_ChapKind chapter;
        const char *file;
    } cases[] = {{VN_CHAP_PALETTES, "PALETTES/my-ramp.1-0"}, {VN_CHAP_PICTURES, "PICTURES/my-ramp"}};
    for (const auto &given : cases) {
        char *name = strdup("ramp");
        confirm(0);
        // One dialog with three steps: the prefix and the name are typed before the button is
        // pressed.
        user.dialogs = {{DialogUser::typed(5, "my"), DialogUser::typed(7, "ramp"), {1}}};
        EXPECT_EQ(1, VN_dbSaveElement(chapter(given.chapter), &name, "pal", 0));
        EXPECT_EQ((folder / "db" / given.file).string(), VN_dBWorkFname);
        EXPECT_EQ((folder / "db" / given.file).string() + ".pal", VN_dBWorkFnameExt);
        // The prefix goes into the path only; the name handed in comes back without it.
        EXPECT_STREQ("ramp", name);
        ::free(name);
    }
}

TEST_F(SaveCommands, MakeAMissingChapterAndAskAgain)
{
    std::filesystem::remove_all(folder / "db/PALETTES");
    char *name = strdup("ramp");
    // Two dialogs but one question: after the chapter has been made, the user has to confirm the
    // choice of the file once more.
    confirm(2, {0}); // "Ok"
    EXPECT_EQ(1, VN_dbSaveElement(chapter(VN_CHAP_PALETTES), &name, "pal", 0));
    ASSERT_EQ(1u, user.asked.size());
    EXPECT_EQ("Impossible to save in Chapter: PALETTES|It cannot be found or write access is denied|"
              "Ok to try to create the chapter?",
              user.asked[0]);
    // The dialog shown a second time must not leave the first one open.
    EXPECT_EQ(0, VN_dialogsOpen);
    EXPECT_TRUE(std::filesystem::exists(folder / "db/PALETTES"));

    // Without a database there is nothing to choose.
    while (VN_dbdir.count > 0)
        VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], 0, 0, 0, nullptr);
    confirm(1, {0}); // "Cancel"
    EXPECT_EQ(0, VN_dbSaveElement(chapter(VN_CHAP_PALETTES), &name, "pal", 0));
    EXPECT_EQ("A database must be provided|Use Ok to be able to create a new database.|", user.asked.at(0));
    ::free(name);
}

} // namespace
