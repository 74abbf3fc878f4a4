/*
 * Runs the commands that save a scene, selected elements or a single file, with scripted answers
 * in place of a user, and checks the outcome in real database folders. A test builds a small
 * scene, queues dialog steps and answers, calls the command, then compares file names, element
 * names and change marks with what it expects. Some tests also clear the scene and load the new
 * file, to see that its contents are complete. The database pointers, the scene dictionary and the
 * undo history are global, so a test sets what it needs beforehand and the order of its steps
 * matters.
 */
#include <functional>
#include <numbers>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/deform/lattice.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history.h"
#include "core/system/text.h"
#include "dialogs/database_browser.h"
#include "dialogs/save.h"
#include "dialogs/save_scene.h"
#include "editor/database/scenefile.h"
#include "editor/ui/dialog.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"
#include "tests/formula.h"
#include "tests/one_command.h"

using namespace dialogs;

namespace
{

// Adds to the saved scene a user whose dialog steps and answers are fixed in advance. A command
// writes to VN_pDbiout, so a test that wants another target changes that pointer before the call.
class SaveCommands : public SavedScene
{
  protected:
    // The base goes first, so that the values set here are the ones in force when a test starts.
    void SetUp() override
    {
        SavedScene::SetUp();
        VN_standaloneRenderer = 0;
        VN_pauseFactor = 0.01f; // hardly waits for locks
        VN_pDbiout = db;
    }

    // The globals let go of the database before the base cleans up, so they don't point to it
    // during or after that.
    void TearDown() override
    {
        VN_pauseFactor = 1;
        VN_pDbiout = VN_pDbiin = nullptr;
        SavedScene::TearDown();
    }

    // Confirms each dialog with its first button.
    void confirm(int dialogs, std::deque<int> answers = {})
    {
        // Replaces the old script instead of adding to it, so steps left from an earlier command
        // can't leak into the next. A test that needs more than one click overwrites an entry of
        // user.dialogs after this call. Answers are button numbers counted from 0, and their
        // meaning depends on the question asked.
        user.dialogs.assign(size_t(dialogs), {{save_scene::SAVE}});
        user.answers = std::move(answers);
        // Emptied so that a test can count the questions of the next command alone.
        user.asked.clear();
    }

    // Works only while the scene is called "town", as that is the old prefix to be replaced:
    // "town-car1" becomes "city-car1" for the name "city". The history must record the name before
    // it changes, otherwise undo would have nothing to go back to.
    void changeNameOfTown(const char *name)
    {
        vn_sceneSaveHistoryName();
        nameScene(name);
        VN_elemdictChangeDscName(dict, /*unused=*/0, name, /*fillEmpty=*/0, /*replaceOld=*/1, "town");
    }
    // Puts the scene name and the element names into one command, so a single undo takes back
    // both.
    void renameTown(const char *name)
    {
        inOneCommand([&] { changeNameOfTown(name); });
    }

    // Plays the dialogs and message boxes, and keeps the text of the questions in "asked".
    DatabaseUser user;
};

// Checks both sides of the lock: a finished save leaves no lock file behind, and a foreign lock
// file stops a save unless the user insists.
TEST_F(SaveCommands, OfTheSceneHoldTheLock)
{
    __VN_Model *car = show("car");
    nameScene("town");
    confirm(1);
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ("town-car1.1-0.hrc", filesOf("db/MODELS"));
    // A save through the dialog ties the scene to the database it was written to, which also
    // becomes the one to read from.
    EXPECT_EQ(db, dict->db);
    EXPECT_EQ(db, VN_pDbiin);
    EXPECT_FALSE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));

    // The database is locked by someone else. The user can wait or insist.
    ++car->renderMode;
    // The lock is just a file with this name. Nobody removes it during the test, so waiting for it
    // can't succeed.
    std::ofstream(folder / "db/VN_DB_LOCK__") << "somebody";
    for (const bool insists : {false, true}) {
        // Answer 1 doesn't insist and leaves only town.1-0; answer 0 writes town.2-0 in spite of
        // the lock. The refused case must come first, because the other adds a file.
        confirm(1, {insists ? 0 : 1});
        VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
        EXPECT_EQ(insists ? "town.1-0.dsc town.2-0.dsc" : "town.1-0.dsc", filesOf("db/SCENES"));
    }
}

// A model from another scene has the name of one in this scene, so it gets a new name.
TEST_F(SaveCommands, GiveNamesThatUndoTakesBack)
{
    show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    // Switched off for one call, so that the second model really gets the name "car1", which the
    // first already has after numbering. Left off, it would change the names of later models too.
    const int32_t numbersNames = std::exchange(VN_uniqueNameFlag, 0);
    __VN_Model *car = show("car1");
    VN_uniqueNameFlag = numbersNames;

    // Starts from an empty history, so the undo loop below meets just the two commands of this
    // test.
    VN_historyDispose();
    const bool wasActive = vn_historyIsActive();
    VN_historySetActive(1);
    // Not undone here: undo checks the scene, in which two models still have one name.
    vn_historyBeginCommand("Rename");
    changeNameOfTown("village");
    vn_historyEndCommand();
    confirm(1);
    // The save needs a command of its own, since the new name it gives to the model must be
    // undoable as well.
    vn_historyBeginCommand("Save, Scene");
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    vn_historyEndCommand();
    EXPECT_STREQ("car1_1", car->name);
    // Goes on until nothing can be undone, through the save and then the renaming.
    while (VN_historyUndoRedo(VN_UNDO) == 1)
        ;
    // The name is held both in the dictionary's list node and in the model itself. Undo has to
    // restore the two together.
    EXPECT_STREQ("car1", vn_elementOf(car)->listNode->name);
    EXPECT_STREQ("car1", car->name);
    VN_historyDispose();
    VN_historySetActive(wasActive);
}

// "town" is saved twice, renamed, saved, and gets its first name back by undo. Its older files no longer match the
// scene.
TEST_F(SaveCommands, AfterAnUndoneNameFindTheNewestFiles)
{
    __VN_Model *car = show("car");
    nameScene("town");
    const auto saveHere = [&] {
        // The answers are a supply for whatever is asked; this test doesn't check how many are
        // used.
        confirm(1, {1, 1, 1});
        VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    };
    saveHere();
    // Makes the model differ from its first file, so the second save has a reason to write version
    // 2.
    ++car->renderMode;
    saveHere();

    VN_historyDispose();
    const bool wasActive = vn_historyIsActive();
    VN_historySetActive(1);
    renameTown("city");
    saveHere();
    EXPECT_STREQ("city-car1.1-0", vn_elementOf(car)->listNode->fullName);
    // One step is enough, as renameTown() made a single command. The saves in between were not
    // wrapped in one.
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    saveHere();
    // Under "town" there are versions 1-0 and 2-0, and under "city" only 1-0. After the undo the
    // element must refer to town-car1.2-0, the newest under its old name, and not to the version
    // it had under the other name.
    EXPECT_STREQ("town-car1.2-0", vn_elementOf(car)->listNode->fullName);
    VN_historyDispose();
    VN_historySetActive(wasActive);
}

// The user renames the scene in the dialog, but the database is locked by someone else.
TEST_F(SaveCommands, ThatFailLeaveAllNames)
{
    using enum dialogs::save_scene::Item;
    __VN_Model *car = show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    // Makes the scene count as coming from this database, as it would after a save through the
    // dialog.
    dict->db = db;

    std::ofstream(folder / "db/VN_DB_LOCK__") << "somebody";
    confirm(1, {1});
    // Replaces the plain click from confirm() by a script that first types a new scene name.
    user.dialogs[0] = {DialogUser::typedThen(NAME, "village", SAVE)};
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    // The typed name must not stick when nothing was written. Otherwise the open scene would be
    // called "village" with no such file in the database.
    EXPECT_STREQ("town", VN_elemdictCreateDefaultDsc(dict)->listNode->name);
    EXPECT_STREQ("town-car1.1-0", vn_elementOf(car)->listNode->fullName);
    EXPECT_EQ(VN_ELEM_SETTLED, vn_elementOf(car)->isNew);

    // The same again, without the lock
    std::filesystem::remove(folder / "db/VN_DB_LOCK__");
    // The script was used up by the failed attempt. No answers are given now, since without the
    // lock no question is expected.
    confirm(1);
    user.dialogs[0] = {DialogUser::typedThen(NAME, "village", SAVE)};
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    EXPECT_EQ("town.1-0.dsc village.1-0.dsc", filesOf("db/SCENES"));
    // The renamed scene gets model files of its own, and those of "town" stay, so both scenes
    // remain complete.
    EXPECT_EQ("town-car1.1-0.hrc village-car1.1-0.hrc", filesOf("db/MODELS"));
}

// The user chooses another database and then cancels the dialog.
TEST_F(SaveCommands, ThatAreCancelledLeaveTheNextOneItsDatabase)
{
    using enum dialogs::save_scene::Item;
    VN_elemdictInit(&VN_dbed);
    VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
    show("car");
    nameScene("town");
    VN_DbInfo *client = makeDatabase("client");
    for (const int end : {int(CANCEL), int(SAVE)}) {
        // One script covers both dialogs: the browser is opened from the save dialog, a row is
        // chosen and confirmed there, and the last step ends the save dialog itself.
        user.dialogs = {{{DATABASE}, {database_browser::ROWS, 2}, {database_browser::OK}, {end}}};
        VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
        // Cancelling must put the output database back. The cancelled pass runs first, so the
        // second one also shows that choosing again still works.
        EXPECT_EQ(end == SAVE ? client : db, VN_pDbiout);
        EXPECT_EQ(end == SAVE ? "town.1-0.dsc" : "", filesOf("client/SCENES"));
    }
    EXPECT_EQ("", filesOf("db/SCENES"));
    VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
}

// The picture elements are made anew during the save, so restoring the old names must leave them out.
TEST_F(SaveCommands, ThatFailPassOverThePictures)
{
    show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    VN_elemdictAddPicture(dict, "outside/wall", /*map=*/nullptr, /*oncePerFile=*/1);
    // As a newly made element the scene no longer counts as the owner of town.1-0, which is
    // already in the database. The save is then cancelled at the question.
    elem(VN_CHAP_SCENES, 0)->isNew = VN_ELEM_MADE;
    confirm(1, {3}); // "Cancel All"
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ("", names(VN_CHAP_PICTURES));
}

// Change marks decide what a later save writes, so a partial save may clear them only for what it
// stored in the scene's own database.
TEST_F(SaveCommands, OfSelectedElementsLeaveTheRestChanged)
{
    __VN_Model *car = show("car"), *road = show("road");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    car->renderMode = road->renderMode = 1;
    // The fields are written directly, so the marks have to be set by hand.
    car->changed = road->changed = VN_CHANGED_GEOMETRY;
    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    confirm(1);
    VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
    // Only the car gets a version 2. The road keeps its single file and, as checked below, its
    // mark.
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_EQ(0u, car->changed);
    EXPECT_EQ(VN_CHANGED_GEOMETRY, road->changed);

    // Copying the road to a library doesn't save it in its own scene.
    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    VN_findGlData(list, road, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    VN_DbInfo *library = makeDatabase("library");
    VN_pDbiout = library;
    confirm(1);
    VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
    EXPECT_EQ("town-road1.1-0.hrc", filesOf("library/MODELS"));
    VN_pDbiout = db;
    // If the copy in the library had cleared the road's mark, this save would skip it and
    // town-road1.2-0 would be missing.
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc town-road1.2-0.hrc",
              filesOf("db/MODELS"));
}

// The project of a model in a library may be deleted or unreadable for others. Its own scene keeps its picture.
TEST_F(SaveCommands, OfAModelForALibraryTakeItsPictureAlong)
{
    __VN_Model *wall = show("wall");
    __VN_LclMap *bricks = VN_textureAllocate();
    // The path has no extension, because the texture stores it that way; ".pic" is added just for
    // the file on disk.
    const std::string picture = folder / "db/PICTURES/bricks";
    std::ofstream(picture + ".pic") << "bricks";
    VN_strSet(&bricks->picName, picture.c_str());
    VN_graflistAddData(list, bricks, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_textureLink(&wall->txt, &wall->gTxt, &wall->nbTxt, bricks);
    VN_edModelSetGTexture2D(wall, bricks);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    VN_DbInfo *library = makeDatabase("library");
    VN_findGlData(list, wall, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    VN_pDbiout = library;
    constexpr int COPY_ALL = 1;
    confirm(1, {COPY_ALL});
    VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
    EXPECT_EQ("bricks", read("library/PICTURES/bricks.pic"));
    // Only the saved copy may point into the library. The texture in the open scene keeps its
    // path, and the model its element name.
    EXPECT_EQ(picture, bricks->picName);
    EXPECT_STREQ("town-wall1.1-0", vn_elementOf(wall)->listNode->fullName);

    // Read straight from the library file, to see which picture path was written there. This model
    // belongs to the test and is disposed of below.
    __VN_Model *copy = VN_elemdictReadModel((folder / "library/MODELS/town-wall1.1-0").c_str());
    ASSERT_TRUE(copy && copy->txt);
    EXPECT_EQ(folder / "library/PICTURES/bricks", copy->txt->picName);
    VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);

    // Also from a scene that was never saved.
    dict->db = nullptr;
    // With no database of its own, the scene has nothing to compare the target with, yet the
    // picture must still be copied.
    VN_pDbiout = makeDatabase("props");
    confirm(1, {COPY_ALL});
    VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
    EXPECT_EQ("bricks", read("props/PICTURES/bricks.pic"));
    EXPECT_EQ(picture, bricks->picName);
}

// The user is warned of an instance without its master, and of a model without what bends it.
TEST_F(SaveCommands, OfModelsFindWhatOtherScenesWouldShowOtherwise)
{
    __VN_Model *row = newModel("row"), *other = show("other");
    // The instance sits below "row" and isn't selected itself, so the check has to look into the
    // branch of a selected model.
    newModel("copy", row)->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, row, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(other, /*branch=*/true, vn_latticeAround(other, /*branch=*/true, cells, kinds));
    // Selects one model at a time. Each must trigger its own warning and not the other's.
    for (__VN_Model *selected : {row, other}) {
        VN_graflistUnselectAll(list);
        VN_findGlData(list, selected, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        EXPECT_EQ(selected == row, vn_isAnyInstanceSelected(dict));
        EXPECT_EQ(selected == other, vn_isAnyBentModelSelected(dict));
    }
    // Takes off the lattice that this test put around the model before the scene is cleaned up.
    VN_modelRemoveLattice(other, /*branch=*/1, /*updateDependents=*/0);
}

// The database already has files with these names, so the user types another one. It is asked only once, as animation
// is named after its model. Cancelling the second dialog must rename nothing.
TEST_F(SaveCommands, OfRenamedElementsTakeTheirAnimationAlong)
{
    __VN_Model *car = show("car");
    show("bus");
    animate(car, VN_FCV_MODEL_ROTATION_Y, 90);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    // Numbers of the buttons in the question about an existing file.
    constexpr int RENAME = 0, CANCEL_ALL = 3;
    const struct {
        const char *name;
        std::deque<int> answers;
        std::string models, animation;
    } cases[] = {{"bus1", {RENAME, CANCEL_ALL}, "town-bus1.1-0.hrc town-car1.1-0.hrc", "town-car1"},
                 {"van", {RENAME}, "town-bus1.1-0.hrc town-car1.1-0.hrc town-van.1-0.hrc", "town-van"}};
    for (const auto &[name, answers, models, animation] : cases) {
        SCOPED_TRACE(name);
        // Without a database of its own the scene doesn't own the files saved above, so
        // town-car1.1-0 counts as a clash.
        dict->db = nullptr;
        confirm(2, answers);
        // The first dialog starts the save; the second one, opened by the answer RENAME, takes the
        // new name.
        user.dialogs[1] = {DialogUser::typedThen(save::NAME, name, save::SAVE)};
        VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
        // Every answer must be used and no more asked for. A separate question about the animation
        // would show up here.
        EXPECT_EQ(user.asked.size(), answers.size());
        EXPECT_EQ(models, filesOf("db/MODELS"));
        EXPECT_EQ(animation + ".1-0", vn_elementOf(car)->listNode->fullName);
        // Cuts off the five characters of "town-", which leaves "car1" or "van" to look for among
        // the animation names.
        EXPECT_NE(names(VN_CHAP_ANIMATION).find(animation.substr(5)), std::string::npos)
            << names(VN_CHAP_ANIMATION);
    }
}

// The selection is saved as a scene of its own, with all that moves it. The open scene must keep its name, its files
// and its changes.
TEST_F(SaveCommands, OfTheSelectionMakeAnotherScene)
{
    __VN_Model *ball = newModel("ball"), *wheel = newModel("wheel", ball);
    // Names with characters beyond ASCII, here and in the scene name, must come through the save
    // too.
    newModel("T\xfcr", ball);
    VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *road = show("road");
    animate(ball, VN_FCV_MODEL_ROTATION_Y, 90);
    nameScene("d\xf6rfchen");
    // Read back from the dictionary, as the formulas must use the names that the elements really
    // got.
    const std::string name = vn_elementOf(ball)->listNode->name, inside = vn_elementOf(wheel)->listNode->name;
    // Both sides lie in the selected branch, so this formula has to be in the new scene. The third
    // one concerns only the road and is left out without a question.
    addFormula("MOD " + inside + ".etrnx = 3 + " + name + ".etrny");
    addFormula("MOD " + name + ".etrnz = 5 + road1.etrnx"); // the road isn't selected
    addFormula("MOD road1.etrny = 7");
    ASSERT_EQ(1, save(db));
    dict->db = db;
    VN_DbInfo *client = makeDatabase("client");
    const std::string before = filesOf("db/MODELS") + filesOf("db/SCENES");
    const auto select = [&](const __VN_Model *model, VN_SelectState state) {
        VN_findGlData(list, const_cast<__VN_Model *>(model), VN_GRAF_MODEL)->selected = state;
    };

    // Nothing is selected, or nothing that has a file of its own.
    using enum dialogs::save_scene::Item;
    // The first pass has no selection. In the second only the wheel is selected, which is stored
    // in the file of its parent, the ball. Both times the dialog stays open after SAVE_SELECTED,
    // so CANCEL is needed to end it.
    for (const bool isBelow : {false, true}) {
        if (isBelow)
            select(wheel, VN_SELECTED_NODE);
        user.dialogs = {{{SAVE_SELECTED}, {CANCEL}}};
        VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
        EXPECT_EQ(before, filesOf("db/MODELS") + filesOf("db/SCENES"));
        // An empty queue shows that the dialog really came up and used its script.
        EXPECT_TRUE(user.dialogs.empty());
    }

    select(wheel, VN_SELECTED_NOT);
    select(ball, VN_SELECTED_NODE);
    VN_pDbiout = client;
    user.dialogs = {{DialogUser::typedThen(NAME, "part", SAVE_SELECTED)}};
    user.asked.clear();
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    EXPECT_EQ(before, filesOf("db/MODELS") + filesOf("db/SCENES"));
    EXPECT_EQ("part.1-0.dsc", filesOf("client/SCENES"));
    EXPECT_EQ(1u, user.asked.size()) << "one formula had to stay out";
    EXPECT_EQ(db, dict->db);
    EXPECT_STREQ("d\xf6rfchen.1-0", VN_elemdictCreateDefaultDsc(dict)->listNode->fullName);
    EXPECT_EQ("d\xf6rfchen-" + name + ".1-0", vn_elementOf(ball)->listNode->fullName);
    EXPECT_EQ(VN_ELEM_SETTLED, vn_elementOf(road)->isNew);
    // All three formulas must still be in the open scene, even those left out of the new one. The
    // chapter holds one element more, hence the subtraction.
    EXPECT_EQ(3, VN_elemlistCountValidElems(&dict->chapters[chapters::expressions]) - 1);

    clearScene();
    ASSERT_EQ(1, load(client, "part.1-0"));
    ASSERT_EQ(1u, models.size());
    EXPECT_STREQ(name.c_str(), models[0]->name);
    // By this frame the animation has reached its 90 degrees, which the model holds as pi/2
    // radians.
    VN_sceneFrameUpdate(31);
    EXPECT_FLOAT_EQ(std::numbers::pi_v<float> / 2, models[0]->vrot.y);
    // Input for the first formula: with y = 2 the wheel's x must become 3 + 2 = 5 at the next
    // update.
    models[0]->trans.y = 2;
    VN_sceneFrameUpdate(1);
    const VN_ElemList &loaded = dict->chapters[chapters::models];
    // "models" has only the ball at the top level, so the wheel is looked up in the dictionary.
    const int index = VN_elemdictFindElemByNameOnly(dict, chapter(VN_CHAP_MODELS), /*skip=*/nullptr,
                                                    inside.c_str(), /*root=*/-1, /*loadedOnly=*/0);
    ASSERT_LE(0, index);
    EXPECT_EQ(5, vn_modelOf(loaded.elems[index])->trans.x);
    // Had the formula with the road come along, z would not have stayed 0.
    EXPECT_EQ(0, models[0]->trans.z);
}

// The lamp is selected without its interest, and the car without the road that it follows.
TEST_F(SaveCommands, OfTheSelectionHaveWholeLampsAndTellWhatIsLeftOut)
{
    using enum dialogs::save_scene::Item;
    __VN_Model *car = show("car"), *road = show("road");
    VN_itemSetConstraint(car, VN_GRAF_MODEL, road, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    light *lamp = VN_newLight(VN_LIGHT_SPOT);
    nameScene("town");
    // The two objects have different types, so they are looked up with VN_GRAF_ANY.
    for (void *object : {static_cast<void *>(lamp), static_cast<void *>(car)})
        VN_findGlData(list, object, VN_GRAF_ANY)->selected = VN_SELECTED_NODE;
    user.dialogs = {{DialogUser::typedThen(NAME, "part", SAVE_SELECTED)}};
    VN_dialogSaveInDatabase(/*wholeScene=*/1, /*chapter=*/-1);
    // Reads the current selection, so it must be called before the scene is cleared.
    EXPECT_EQ("road1, which car1 follows", vn_missedBySelection(dict));

    clearScene();
    ASSERT_EQ(1, load(db, "part.1-0"));
    EXPECT_EQ(1u, objectsOf(VN_CHAP_LIGHTS).size());
    // The road is only reported, not added to the saved scene.
    EXPECT_EQ(1u, models.size());
}

// After a complete save, all changes must be in the scene's files, whether the object is in use or not. That must hold
// even if a save before has left something out.
TEST_F(SaveCommands, OfAllBringWhatOthersHaveLeftOut)
{
    VN_standaloneRenderer = 1; // no display
    __VN_Model *wall = newModel("wall");
    newModel("door", wall);
    VN_graflistAddData(list, wall, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    show("bowl");
    for (const char *name : {"paint", "spare"}) {
        __VN_Material *material = VN_materialAllocate();
        snprintf(material->name, sizeof material->name, "%s", name);
        VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        // "paint" is used by the wall, while "spare" is only in the list. Both must be saved.
        if (material->name[0] == 'p')
            VN_materialAssociate(wall, material);
        __VN_LclMap *texture = VN_textureAllocate();
        VN_strSet(&texture->name, name);
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        if (material->name[0] == 'p') {
            vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
            VN_edModelSetLTexture2D(material, texture);
        }
    }
    nameScene("town");
    addFormula("SCENE town.fostrt = 3 + bowl1.etrnx");

    // Looks up the object each time, because every pass clears and reloads the scene and old
    // pointers would be dangling. The start of the name is enough, as a number may have been added
    // to it. If nothing is found, the test fails and null is returned.
    const auto object = [this](VN_ChapKind kind, const std::string &name) {
        const VN_ElemList &elems = dict->chapters[chapter(kind)];
        for (int i = 0; i < elems.nbElems; ++i)
            if (elems.elems[i]->data && std::string(elems.elems[i]->listNode->name).starts_with(name))
                return elems.elems[i]->data.object;
        ADD_FAILURE() << name;
        return static_cast<void *>(nullptr);
    };
    const auto material = [&](const char *name) {
        return static_cast<__VN_Material *>(object(VN_CHAP_MATERIALS, name));
    };
    const auto texture = [&](const char *name) {
        return static_cast<__VN_LclMap *>(object(VN_CHAP_TEXTURES2D, name));
    };
    const auto model = [&](const char *name) {
        return static_cast<__VN_Model *>(object(VN_CHAP_MODELS, name));
    };
    // Selects exactly one model and unselects all else. With nullptr nothing stays selected.
    const auto select = [&](const char *name) {
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            node->selected = name && node->data == model(name) ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    };

    // Each entry is a save that leaves something out. The last does nothing and shows that the
    // complete save works by itself.
    const struct {
        const char *what;
        std::function<void()> save;
    } others[] = {{"the scene, only what is selected",
                   [&] {
                       select("bowl");
                       EXPECT_EQ(1, save(db, /*backup=*/false, /*selectedOnly=*/true));
                   }},
                  {"the selected models",
                   [&] {
                       select("wall");
                       confirm(1);
                       VN_dialogSaveInDatabase(/*wholeScene=*/0, chapter(VN_CHAP_MODELS));
                   }},
                  {"the scene without materials and textures",
                   [&] {
                       // The options outlive the call, so they must be set back, or the complete
                       // save would leave out materials and textures as well.
                       VN_elemdictSetSaveOptions(/*noMatTxt=*/1, /*keepOldVersions=*/0);
                       EXPECT_EQ(1, save(db));
                       VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
                   }},
                  {"none", [] {}}};
    // Grows by 0.125 in each pass, from 0.375 to 0.75, so a file from the pass before can't
    // satisfy the checks. These values are exact in binary, which allows comparing floats for
    // equality.
    float value = 0.25f;
    for (const auto &other : others) {
        SCOPED_TRACE(other.what);
        ASSERT_EQ(1, save(db)); // loaded elements count as changed
        dict->db = db;
        value += 0.125f;
        for (const char *name : {"paint", "spare"}) {
            material(name)->reflect = texture(name)->uOffset = value;
            VN_materialSetDirty(material(name), VN_CHANGED_MATERIALS);
            VN_texture2DSetDirty(texture(name));
        }
        // The door is stored with the wall above it, so its change has to lead to a new file for
        // the wall.
        model("door")->trans.y = value;
        vn_modelMarkChanged(model("door"), VN_CHANGED_TRANSLATION);

        other.save();
        select(nullptr);
        ASSERT_EQ(1, save(db));
        // Copied into a string, because clearing the scene takes away the element that holds the
        // name.
        const std::string latest = VN_elemdictCreateDefaultDsc(dict)->listNode->fullName;
        clearScene();
        ASSERT_EQ(1, load(db, latest.c_str()));
        for (const char *name : {"paint", "spare"}) {
            EXPECT_EQ(value, material(name)->reflect) << name;
            EXPECT_EQ(value, texture(name)->uOffset) << name;
        }
        EXPECT_EQ(value, model("door")->trans.y);
        // Tests that the formula survived: in the first pass bowl1 moves to 0.375, so the fog must
        // start at 3.375.
        model("bowl")->trans.x = value;
        VN_sceneFrameUpdate(1);
        EXPECT_EQ(3 + value, VN_defaultControl.fog.fostrt);
    }
}

// The prefix goes into the file name, and palettes get a version number while pictures don't.
TEST_F(SaveCommands, OfOneFileTellItsPath)
{
    using enum dialogs::save::Item;
    const struct {
        VN_ChapKind chapter;
        const char *file;
    } cases[] = {{VN_CHAP_PALETTES, "PALETTES/my-ramp.1-0"}, {VN_CHAP_PICTURES, "PICTURES/my-ramp"}};
    for (const auto &given : cases) {
        // Allocated with strdup() because the function takes the address of the pointer; it is
        // released with free() at the end of the pass.
        char *name = strdup("ramp");
        confirm(0);
        user.dialogs = {{DialogUser::typed(PREFIX, "my"), DialogUser::typed(NAME, "ramp"), {SAVE}}};
        EXPECT_EQ(1, VN_dbSaveElement(chapter(given.chapter), &name, "pal", /*several=*/0));
        EXPECT_EQ((folder / "db" / given.file).string(), VN_dBWorkFname);
        EXPECT_EQ((folder / "db" / given.file).string() + ".pal", VN_dBWorkFnameExt);
        // The caller gets back the bare name, without prefix or version.
        EXPECT_STREQ("ramp", name);
        ::free(name);
    }
}

TEST_F(SaveCommands, MakeAMissingChapterAndAskAgain)
{
    std::filesystem::remove_all(folder / "db/PALETTES");
    char *name = strdup("ramp");
    // The first dialog fails for lack of the folder. After "Ok" creates it, the dialog comes up
    // again and needs its own confirmation.
    confirm(2, {0}); // "Ok"
    EXPECT_EQ(1, VN_dbSaveElement(chapter(VN_CHAP_PALETTES), &name, "pal", /*several=*/0));
    ASSERT_EQ(1u, user.asked.size());
    EXPECT_EQ("Impossible to save in Chapter: PALETTES|It cannot be found or write access is denied|"
              "Ok to try to create the chapter?",
              user.asked[0]);
    // Opening the dialog again must not leave the count of open dialogs raised.
    EXPECT_EQ(0, VN_dialogsOpen);
    EXPECT_TRUE(std::filesystem::exists(folder / "db/PALETTES"));

    // Without a database there is nothing to choose.
    while (VN_dbdir.count > 0)
        VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            /*listDir=*/nullptr);
    // Button 0 means "Cancel" in this question, whereas it meant "Ok" in the one before.
    confirm(1, {0}); // "Cancel"
    EXPECT_EQ(0, VN_dbSaveElement(chapter(VN_CHAP_PALETTES), &name, "pal", /*several=*/0));
    EXPECT_EQ("A database must be provided|Use Ok to be able to create a new database.|", user.asked.at(0));
    ::free(name);
}

} // namespace
