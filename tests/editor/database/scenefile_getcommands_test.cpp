/*
 * Loads scenes, elements and single files through the dialogs, as a user would, and checks what is
 * then in the open scene. Before each test a scene "town" with one car is saved and cleared again,
 * so its files lie in the database while the scene is empty. A test scripts the clicks and typed
 * texts of a dialog, and get() plays them and returns the names of the models that are there
 * afterwards. Models stay until clearScene(), so a second load in the same test adds to the first.
 */
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/matter/udf.h"
#include "core/system/long_work.h"
#include "core/system/text.h"
#include "dialogs/browser.h"
#include "dialogs/database_browser.h"
#include "dialogs/scene_information.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/scenefile.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/dialog_user.h"

namespace
{

class GetCommands : public SavedScene
{
  protected:
    // The scene must be saved before it is cleared, since the tests load it from its files.
    // VN_pDbiout isn't set here, as the first test checks that a load points it at the database
    // that was read.
    void SetUp() override
    {
        SavedScene::SetUp();
        VN_elemdictInit(&VN_dbed);
        VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
        show("car");
        nameScene("town");
        ASSERT_EQ(1, save(db));
        clearScene();
        VN_pDbiin = db;
    }
    void TearDown() override
    {
        VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
        VN_pDbiout = VN_pDbiin = nullptr;
        SavedScene::TearDown();
    }

    // The user exists only in the inner block, so it is gone before the models are collected. Each
    // name is followed by a space: two cars give "car1 car1_1 ", and a cancelled dialog in an
    // empty scene gives an empty string. With -1 as chosen, no chapter is open at first.
    std::string get(int chosen, std::deque<DialogUser::Action> actions)
    {
        {
            PresentUser user;
            user.dialogs = {std::move(actions)};
            VN_dialogGetFromDatabase(chosen, VN_DBMODE_LOAD);
        }
        takeModels();
        std::string names;
        for (const __VN_Model *model : models)
            names += model->name + std::string(" ");
        return names;
    }
};

TEST_F(GetCommands, LoadScenesAndElements)
{
    using enum dialogs::database_browser::Item;
    EXPECT_EQ("", get(chapter(VN_CHAP_SCENES), {{ROWS, 1}, {CANCEL}}));
    EXPECT_EQ("car1 ", get(chapter(VN_CHAP_SCENES), {{ROWS, 1}, {OK}}));
    EXPECT_EQ("town", std::string(elem(VN_CHAP_SCENES, 0)->listNode->name));
    EXPECT_EQ(db, VN_pDbiout) << "wherever the scene before was saved";
    {
        PresentUser user;
        user.dialogs = {{{dialogs::scene_information::CANCEL}}};
        VN_dialogDescrInfo(nullptr); // tells its name, and how many objects there are of each kind
    }

    const int models = VN_dbInfoGetChapterIndex(db, "MODELS") + 1;
    // MODELS must be clicked twice before row 1 means a file in it. The car of the scene loaded
    // above is still there, so the new one gets the suffix "_1".
    EXPECT_EQ("car1 car1_1 ", get(-1, {{ROWS, models}, {ROWS, models}, {ROWS, 1}, {OK}}));
    EXPECT_STREQ(": town-car1_1", VN_selectedString(nullptr)) << "typed numbers are for the new model";
}

// The number that is typed next must move only what was loaded.
TEST_F(GetCommands, SelectWhatWasSelectedInTheLoadedScene)
{
    using enum dialogs::database_browser::Item;
    const auto showSelected = [&](const char *name) {
        VN_selectGrafnode(list, VN_findGlData(list, show(name), VN_GRAF_MODEL), VN_ONLY_NODE);
    };
    showSelected("wheel");
    nameScene("works");
    ASSERT_EQ(1, save(db));
    // Row 1 is "town", whose car wasn't selected, so the crate stays selected. Row 2 is "works",
    // which was saved with its wheel selected, so the selection passes to that wheel.
    for (const auto &[row, selected] : {std::pair(1, ": crate1"), {2, ": works-wheel1"}}) {
        clearScene();
        showSelected("crate");
        get(chapter(VN_CHAP_SCENES), {{ROWS, row}, {OK}});
        EXPECT_STREQ(selected, VN_selectedString(nullptr));
        EXPECT_EQ(0, list->multiSelect);
    }

    clearScene(); // a scene without models
    VN_selectGrafnode(list, VN_findGlData(list, VN_newLight(VN_LIGHT_POINT), VN_GRAF_ANY), VN_ONLY_NODE);
    get(chapter(VN_CHAP_SCENES), {{ROWS, 2}, {OK}});
    EXPECT_STREQ(": works-wheel1", VN_selectedString(nullptr));
}

// Escape is pressed while the models are read.
TEST_F(GetCommands, LeaveTheSceneAsItWas)
{
    __VN_Model *crate = show("crate");
    __VN_UDF *lens = VN_udfAllocate();
    VN_udfSetName(lens, "lens");
    lens->chapterId = chapter(VN_CHAP_CAMERA_SHADERS);
    VN_edAddUDF(/*owner=*/nullptr, chapter(VN_CHAP_SCENES), lens);
    // Counts over all chapters, so that anything the interrupted load leaves behind shows,
    // whatever its kind.
    const auto elements = [&] {
        int count = 0;
        for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
            count += VN_elemlistCountValidElems(&dict->chapters[chapter]);
        return count;
    };
    const int before = elements();
    {
        const PresentUser user;
        const vn_LongWork work("Loading");
        const auto press = [] {
            return gl::qenter(gl::ESCKEY, 1), 0.0;
        }; // at the next check of the clock
        // The former clock must come back right after the load. Otherwise later checks would press
        // Escape again, and the complete load below could be interrupted too.
        const irix::Clock former = irix::setClock({press, [](double) {}});
        EXPECT_EQ(0, VN_dbLoadScene(dict, db, "town.1-0"));
        irix::setClock(former);
    }
    EXPECT_EQ(before, elements());
    EXPECT_EQ(nullptr, VN_findGlData(list, crate, VN_GRAF_MODEL)->next);
    EXPECT_EQ("lens1", names(VN_CHAP_CAMERA_SHADERS));

    EXPECT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ("lens1", names(VN_CHAP_CAMERA_SHADERS)) << "they are settings of the open scene";
    VN_edCameraRemoveShader(dict);
}

// The field for names is grey until a chapter is open.
TEST_F(GetCommands, TakeWhatIsTypedOnceAChapterIsOpen)
{
    using enum dialogs::database_browser::Item;
    const int models = VN_dbInfoGetChapterIndex(db, "MODELS") + 1;
    clearScene();
    EXPECT_EQ("car1 ", get(-1, {{ROWS, models}, {ROWS, models}, {OK, -1, "town-car1", -1}}));
}

// Rows begin with the oldest version.
TEST_F(GetCommands, LoadTheLatestVersionOfATypedName)
{
    using enum dialogs::database_browser::Item;
    for (const char *model : {"second", "third"}) {
        clearScene();
        show(model);
        nameScene("town");
        ASSERT_EQ(1, save(db));
    }
    // The setup saved version 1 with the car and the loop added versions 2 and 3, so the bare name
    // must give "third" and "town.2-0" must give "second".
    const struct {
        const char *guards, *name;
        int clicks;
        const char *loaded;
    } cases[] = {{"the whole name", "town", 1, "third1 "},
                 {"a version", "town.2-0", 1, "second1 "},
                 {"the first click selects a similar name", "tow", 2, "third1 "}};
    for (const auto &[guards, name, clicks, loaded] : cases) {
        clearScene();
        std::deque<DialogUser::Action> actions = {DialogUser::typed(NAME, name)};
        // Appends one OK for each click behind the typed text: for "tow" the script grows to 3
        // actions.
        actions.resize(size_t(1 + clicks), {OK});
        EXPECT_EQ(loaded, get(chapter(VN_CHAP_SCENES), actions)) << guards;
    }
}

// From a folder that is no database, a model can be loaded alone. A scene can't, as it needs its elements.
TEST_F(GetCommands, LoadFilesOfOtherPlaces)
{
    using enum dialogs::database_browser::Item;
    std::filesystem::create_directory(folder / "out");
    std::filesystem::copy(folder / "db/MODELS/town-car1.1-0.hrc", folder / "out/bus.hrc");
    std::filesystem::copy(folder / "db/SCENES/town.1-0.dsc", folder / "out/town.dsc");
    const auto type = [&](const char *file) { return DialogUser::typed(NAME, folder / file); };
    const int scenes = chapter(VN_CHAP_SCENES);
    // The refused scene leaves the dialog open, so the script has to cancel it.
    EXPECT_EQ("", get(scenes, {type("out/town.dsc"), {OK}, {CANCEL}}));
    EXPECT_EQ("bus ", get(scenes, {type("out/bus.hrc"), {OK}}));
}

// Custom effects call VN_modelRead. Models are named by their files, wherever these are.
TEST_F(GetCommands, ReadPickedFiles)
{
    using enum dialogs::browser::Item;
    std::filesystem::create_directory(folder / "out");
    for (const char *file : {"bus.hrc", "out/m\u00fcll.hrc"})
        std::filesystem::copy(folder / "db/MODELS/town-car1.1-0.hrc", folder / file);
    // The names typed below are relative and lack ".hrc", so they are looked up from this
    // directory.
    VN_strSet(&VN_cwd, folder.c_str());
    for (const char *file : {"bus", "out/m\u00fcll"}) {
        PresentUser user;
        user.dialogs = {{DialogUser::typed(NAME, file), {OK}}};
        VN_modelRead();
    }
    VN_strSet(&VN_cwd, nullptr);
    takeModels();
    ASSERT_EQ(2u, models.size());
    EXPECT_STREQ("bus", models[0]->name);
    // The path holds the letter as two bytes of UTF-8, but the model's name has the single byte of
    // Latin-1.
    EXPECT_STREQ("m\xfcll", models[1]->name);
}

} // namespace
