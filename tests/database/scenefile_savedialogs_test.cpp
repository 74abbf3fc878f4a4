/*
 * Runs the save dialogs for a scene and for a single element against a scripted user. Each test
 * fills the shared dialogScript, calls a dialog, and compares the result with the texts shown and
 * the names stored in the elements. SetUp empties the script, so that answers and events of one
 * test don't reach the next.
 */
#include "core/database/scenefile.h"
#include "tests/database/database_folder.h"
#include "tests/database/scripted_dialogs.h"

namespace
{

class SaveDialogs : public DatabaseFolder
{
  protected:
    VN_DbInfo *db = nullptr;
    __VN_Elem *scene = nullptr;
    // Starts at -1, so that a 1 here must have been written by the dialog.
    int selectedOnly = -1;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        dialogScript = {};
        db = makeDatabase("db");
        scene = addElement(VN_CHAP_SCENES, "old-city.1-0");
        scene->isNew = 0;
    }
    // The dialog fills its fields itself: the user's words come with the first event.
    int save(std::vector<int> events)
    {
        dialogScript.events = events;
        return VN_dialogSaveScene(dict, db, scene, &selectedOnly);
    }
};

TEST_F(SaveDialogs, TakeTheNamesOfTheScene)
{
    EXPECT_EQ(1, save({0, 2}));
    EXPECT_EQ(1, selectedOnly);
    EXPECT_STREQ("city", scene->listNode->name);
    EXPECT_EQ(0, scene->isNew);
    EXPECT_EQ("Saving in Database <db>", dialogScript.texts[9]);
    EXPECT_EQ(0, save({3}));
    EXPECT_EQ(2, dialogScript.closed);
    EXPECT_EQ(0, save({})); // no screen
}

TEST_F(SaveDialogs, AskBeforeTheDiskIsFull)
{
    // Exactly 5 asks nothing, while 4.9 does.
    dialogScript.megabytes = 5;
    EXPECT_EQ(1, save({1}));
    EXPECT_TRUE(dialogScript.asked.empty());
    dialogScript.megabytes = 4.9f;
    // The answer 1 makes the first save return 0; the answer 0 lets the second go on.
    dialogScript.answers = {1, 0};
    EXPECT_EQ(0, save({1}));
    EXPECT_EQ(1, save({1}));
    EXPECT_EQ("Disk space is very low.|The scene might be incomplete.|Continue to save?",
              dialogScript.asked[0]);
}

TEST_F(SaveDialogs, RefuseTheNamesOfANewScene)
{
    VN_elemdictChangeName(dict, VN_cid.id[VN_CHAP_SCENES], scene, "", "no_name");
    // Event 1 is refused and leaves the dialog open, so event 3 is needed to leave it.
    EXPECT_EQ(0, save({1, 3}));
    EXPECT_EQ("Please give a name to the scene||", dialogScript.asked.at(0));
    VN_elemdictChangeName(dict, VN_cid.id[VN_CHAP_SCENES], scene, "no_prefix", "city");
    EXPECT_EQ(0, save({1, 3}));
    EXPECT_EQ("Please give a prefix to the scene|name. A blank prefix is also valid.|",
              dialogScript.asked.at(1));
}

TEST_F(SaveDialogs, SaveOneOfSeveralWithoutPrefix)
{
    __VN_Elem *model = addElement(VN_CHAP_MODELS, "car-wheel.1-0");
    const auto saveModel = [&](int event, int several) {
        dialogScript.events = {event};
        return VN_dialogSaveElement(dict, db, VN_cid.id[VN_CHAP_MODELS], model, several);
    };
    EXPECT_EQ(0, saveModel(2, 0));
    EXPECT_EQ(2, saveModel(13, 1));
    EXPECT_EQ("Next", dialogScript.texts[2]);
    EXPECT_EQ(1, saveModel(1, 0));
    EXPECT_STREQ("car", model->listNode->prefix);
    // The same event kept the prefix with several at 0; with 1 it is dropped.
    EXPECT_EQ(1, saveModel(1, 1));
    EXPECT_TRUE(!model->listNode->prefix || !model->listNode->prefix[0]);
    EXPECT_STREQ("wheel", model->listNode->name);
}

} // namespace
