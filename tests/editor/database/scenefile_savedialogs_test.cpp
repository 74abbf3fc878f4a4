/*
 * Drives the dialogs that save a scene or a single element with scripted user actions, and checks
 * what they return, show and write into the element. A test puts one list of actions for each
 * dialog into "user.dialogs", calls the dialog, then reads the texts it showed from "user.seen"
 * and the questions it raised from "user.asked". Both grow from call to call, so a test takes the
 * last entry or counts on from the first. The fixture makes one database and one settled scene
 * anew for each test.
 */
#include <functional>

#include "core/database/elemdict/elemname.h"
#include "core/database/scenefile.h"
#include "core/model/graflist.h"
#include "dialogs/database_browser.h"
#include "dialogs/save.h"
#include "dialogs/save_scene.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"
#include "tests/database/database_folder.h"
#include "tests/editor/database/scripted_dialogs.h"

using enum dialogs::save_scene::Item;

namespace
{

class SaveDialogs : public DatabaseFolder
{
  protected:
    DatabaseUser user;
    VN_DbInfo *db = nullptr;
    __VN_Elem *scene = nullptr;
    // Starts at -1, which is neither answer, so that a 0 or 1 found later must have been written
    // by the dialog.
    int selectedOnly = -1;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        scene = addElement(VN_CHAP_SCENES, "old-city.1-0");
        scene->isNew = VN_ELEM_SETTLED;
    }
    bool save(std::deque<DialogUser::Action> actions)
    {
        // Replaces the whole script, so what an earlier call left over can't leak into this one.
        user.dialogs = {std::move(actions)};
        return VN_dialogAskSaveScene(dict, db, scene, &selectedOnly);
    }
};

TEST_F(SaveDialogs, TakeTheNamesOfTheScene)
{
    // The refused SAVE_SELECTED leaves the dialog open, which is why the script needs CANCEL to
    // end it.
    EXPECT_FALSE(save({{SAVE_SELECTED}, {CANCEL}})) << "nothing is selected";
    __VN_GrafNode node = {};
    node.selected = VN_SELECTED_NODE;
    addElement(VN_CHAP_MODELS, "car.1-0")->grafNode = &node;
    EXPECT_TRUE(save({{SAVE_SELECTED}}));
    EXPECT_EQ(1, selectedOnly);
    EXPECT_STREQ("city", scene->listNode->name);
    EXPECT_EQ(VN_ELEM_SETTLED, scene->isNew);
    EXPECT_EQ("Saving in Database <db>", user.seen.back()[DATABASE_NAME]);
    EXPECT_FALSE(save({{CANCEL}}));
    EXPECT_EQ(0, VN_dialogsOpen);
    user.end();
    EXPECT_FALSE(save({{SAVE_SELECTED}})); // no display
}

TEST_F(SaveDialogs, AskBeforeTheDiskIsFull)
{
    EXPECT_TRUE(save({{SAVE}}));
    EXPECT_TRUE(user.asked.empty());
    EXPECT_TRUE(user.seen.back()[SPACE_LEFT].ends_with(" Meg."));

    // The replacement comes from strdup because it is freed below; the database's own path must be
    // back before the fixture cleans up.
    char *const former = std::exchange(db->path, strdup("/proc")); // no files can be made there
    // The answers are used in order: 1 stops the first save, 0 lets the second go on.
    user.answers = {1, 0};
    EXPECT_FALSE(save({{SAVE}}));
    EXPECT_TRUE(save({{SAVE}}));
    EXPECT_EQ("0 Meg.", user.seen.back()[SPACE_LEFT]);
    free(std::exchange(db->path, former));
    EXPECT_EQ("Disk space is very low.|The scene might be incomplete.|Continue to save?", user.asked[0]);
}

TEST_F(SaveDialogs, RefuseTheNamesOfANewScene)
{
    // The names "no_name" and, below, "no_prefix" count as missing, whereas an empty prefix is
    // accepted.
    VN_elemdictChangeName(dict, chapters::scenes, scene, "", "no_name");
    EXPECT_FALSE(save({{SAVE}, {CANCEL}}));
    EXPECT_EQ("Please give a name to the scene||", user.asked.at(0));
    VN_elemdictChangeName(dict, chapters::scenes, scene, "no_prefix", "city");
    EXPECT_FALSE(save({{SAVE}, {CANCEL}}));
    EXPECT_EQ("Please give a prefix to the scene|name. A blank prefix is also valid.|", user.asked.at(1));
}

// A "/" in a name doesn't make a folder. What is typed after it must stay in order.
TEST_F(SaveDialogs, ShowTheNamesThatTheFilesGet)
{
    // A space and a "/" each become "_", while dots and hyphens stay.
    EXPECT_TRUE(save({DialogUser::typed(PREFIX, "v1.2 b"), DialogUser::typed(NAME, "night/lamp-1"), {SAVE}}));
    EXPECT_EQ("v1.2_b", user.seen.back()[PREFIX]);
    EXPECT_EQ("night_lamp-1", user.seen.back()[NAME]);
    EXPECT_STREQ("night_lamp-1", scene->listNode->name);
}

// Each dialog begins with the text that was left in its fields.
TEST_F(SaveDialogs, ShowNoPrefixOfAnotherScene)
{
    using dialogs::database_browser::ROWS, dialogs::database_browser::OK;
    VN_elemdictInit(&VN_dbed);
    VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
    VN_pDbiout = db;
    write("db/SCENES/plain.1-0.dsc");
    __VN_Elem *other = addElement(VN_CHAP_SCENES, "town.1-0");
    // This scene has no prefix, so whatever its prefix field shows was left there by an earlier
    // dialog.
    VN_elemdictChangeName(dict, chapters::scenes, other, "", "city");
    const auto openFor = [&](__VN_Elem *elem, std::deque<DialogUser::Action> actions) {
        user.dialogs = {std::move(actions)};
        VN_dialogAskSaveScene(dict, db, elem, &selectedOnly);
    };
    const auto renameFor = [&](__VN_Elem *elem) {
        user.dialogs = {{{dialogs::save::CANCEL}}};
        VN_dialogSaveElement(dict, db, chapters::scenes, elem, /*several=*/0);
    };
    // Each "act" ends with a dialog for something without a prefix. The field's number is part of
    // the case because the two dialogs number their items separately.
    const struct {
        const char *after;
        std::function<void()> act;
        int prefix;
    } cases[] = {
        {"a prefix was typed, and given up",
         [&] {
             openFor(other, {DialogUser::typed(PREFIX, "act"), {CANCEL}});
             openFor(other, {{CANCEL}});
         },
         PREFIX},
        {"a scene with a prefix",
         [&] {
             openFor(scene, {{SAVE}});
             openFor(other, {{CANCEL}});
         },
         PREFIX},
        {"another one was chosen",
         [&] {
             // The prefix of the first scene must vanish within the same dialog, once the chosen
             // row has replaced the names.
             openFor(scene, {{BROWSE}, {ROWS, 0}, {OK}, {CANCEL}});
         },
         PREFIX},
        {"\"Rename\"",
         [&] {
             renameFor(scene);
             renameFor(other);
         },
         dialogs::save::PREFIX},
    };
    for (const auto &[after, act, prefix] : cases) {
        SCOPED_TRACE(after);
        act();
        EXPECT_EQ("", user.seen.back()[prefix]);
    }
    VN_pDbiout = nullptr;
    VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
}

TEST_F(SaveDialogs, SaveOneOfSeveralWithoutPrefix)
{
    __VN_Elem *model = addElement(VN_CHAP_MODELS, "car-wheel.1-0");
    const auto saveModel = [&](int event, bool several) {
        user.dialogs = {{{event}}};
        return VN_dialogSaveElement(dict, db, chapters::models, model, several);
    };
    EXPECT_EQ(0, saveModel(dialogs::save::CANCEL, false));
    // With several elements to save, CANCEL only passes over this one and is labelled "Next";
    // CANCEL_ALL returns 2 to tell the two apart.
    EXPECT_EQ(2, saveModel(dialogs::save::CANCEL_ALL, true));
    EXPECT_EQ("Next", user.seen.back()[dialogs::save::CANCEL]);
    EXPECT_EQ(1, saveModel(dialogs::save::SAVE, false));
    EXPECT_STREQ("car", model->listNode->prefix);
    EXPECT_EQ(1, saveModel(dialogs::save::SAVE, true));
    // Saved as one of several, the model loses the prefix "car" that the single save kept. A null
    // prefix and an empty one mean the same here.
    EXPECT_TRUE(!model->listNode->prefix || !model->listNode->prefix[0]);
    EXPECT_STREQ("wheel", model->listNode->name);
}

} // namespace
