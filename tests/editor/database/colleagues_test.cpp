/*
 * Checks that several users and programs can save into one scene database without losing each
 * other's work. The colleague is a child made with fork(): it starts with a copy of the scene in
 * memory and afterwards shares the files on disk with its parent, but no variables. Helpers save
 * through the dialogs, save as a program, or let the child act while a question is open, and the
 * tests then compare file names, contents and messages. VN_standaloneRenderer decides whether a
 * process acts as a program, which saves without asking. The fixture Team adds several accounts by
 * changing the user of the child.
 */
#include <grp.h>
#include <optional>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <map>
#include <utility>

#include "core/database/autosave.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/saved_state.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile/load_steps.h"
#include "core/matter/own_picture.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history.h"
#include "core/picture/picture.h"
#include "core/picture/png.h"
#include "core/system/question.h"
#include "core/system/replace_files.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "dialogs/question_of_three.h"
#include "dialogs/save.h"
#include "dialogs/save_scene.h"
#include "editor/database/scenefile.h"
#include "editor/paint/clips.h"
#include "editor/paint/session.h"
#include "editor/ui/dialog.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"
#include "tests/formula.h"
#include "tests/heard.h"
#include "tests/one_command.h"

namespace
{

// Collects the texts of the messages since it was last emptied. A test that looks for a message
// must empty it before the step that it checks.
std::string told;

// Two people work on the same scene: a ball and a bowl on a floor. One of them is this process, the other one is called
// the colleague.
class Colleagues : public SavedScene
{
  protected:
    void SetUp() override
    {
        SavedScene::SetUp();
        VN_standaloneRenderer = 0;
        VN_pDbiout = db;
        ball = show("ball");
        bowl = show("bowl");
        floor = show("floor");
        nameScene("town");
        // This writes town.1-0 with version 1 of each model, the state from which the tests go on.
        ASSERT_TRUE(saveHere());
        // Text from the test before may still be in here, as the variable outlives the fixture.
        told = "";
        heard.emplace([](const vn_Message &message) { told += message.text; });
    }

    void TearDown() override
    {
        // The listener goes first, so that messages from tearing down are no longer collected.
        heard.reset();
        VN_pDbiout = VN_pDbiin = nullptr;
        SavedScene::TearDown();
    }

    std::optional<Heard> heard;

    // Saves with the command and returns whether a new version was written. The answers to questions can prevent that.
    bool saveHere(std::deque<int> answers = {}, const std::string &newName = "")
    {
        using namespace dialogs;
        // The result is found by comparing the names of the scene files before and after. A scene
        // file that was replaced under its old name would therefore not count as a new version.
        const std::string before = filesOf("db/SCENES");
        user.dialogs = {{{save_scene::SAVE}}};
        // The second dialog asks for the name. It is prepared only for those calls whose answer
        // leads to it.
        if (!newName.empty())
            user.dialogs.push_back({DialogUser::typedThen(save::NAME, newName, save::SAVE)});
        user.answers = std::move(answers);
        // Afterwards the list holds just the questions of this call, so that tests can check its
        // size directly.
        user.asked.clear();
        VN_dialogSaveInDatabase(/*wholeScene=*/1, -1);
        return filesOf("db/SCENES") != before;
    }

    // Runs a command. At each question and message, `othersAct` is called first. Then the command is continued with the
    // last button that neither cancels nor does less.
    void doHereWhile(const std::function<void()> &othersAct, const std::function<void()> &command)
    {
        // Called for the dialog on top whenever the simulated user has to do something. It returns
        // the mouse steps that press one button. Buttons are counted from 1, while the items are
        // stored from 0.
        const auto act = [&]() -> std::vector<gl::Step> {
            const __VN_Dialog &shown = *vn_dialogsShown().back();
            int button = shown.number == dialogs::save_scene::DIALOG ? saveButton : 1;
            if (vn_isQuestion(shown.number)) {
                // Nobody knows how long a user thinks about a question. If the database stayed
                // locked meanwhile, colleagues would have to wait for the answer.
                EXPECT_FALSE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));
                othersAct();
                // The buttons are the first items of a question. The loop stops at the first item
                // of another type, and `button` is then the number of the last button.
                button = 0;
                while (shown.items[button].type == VN_ITEM_BUTTON)
                    ++button;
                const auto goesOn = [&] {
                    const std::string text = DialogUser::textOf(shown.items[button - 1]);
                    return !text.starts_with("Cancel") && text != "Scn Only";
                };
                // Goes back from the last button until one goes on with the whole command. With
                // the buttons "Rename", "Save All" and "Cancel", for example, it starts at 3,
                // passes over "Cancel" and presses 2. Button 1 is taken if no other one fits.
                while (button > 1 && !goesOn())
                    --button;
            }
            const VN_Scroll &item = shown.items[button - 1];
            // Clicks in the middle of the button.
            return {gl::pointer((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2), gl::press(gl::LEFTMOUSE),
                    gl::release(gl::LEFTMOUSE)};
        };
        gl::simulateUser(gl::Person{[] { return true; }, act});
        command();
    }
    void saveHereWhile(const std::function<void()> &othersAct)
    {
        doHereWhile(othersAct, [] { VN_dialogSaveInDatabase(/*wholeScene=*/1, -1); });
    }

    // The same, but a colleague acts during one of the questions. Returns the number of questions.
    int doWhileColleague(const std::function<void()> &acts, int question,
                         const std::function<void()> &command, const std::function<void()> &afterwards)
    {
        // The process of the colleague must start before the command, or it would inherit the open dialogs.
        int word[2], questions = 0, status = 1;
        // Through this pipe the colleague is told when to begin. The child is forked early and
        // then blocks in read() until the byte arrives.
        EXPECT_EQ(0, pipe(word));
        const pid_t colleague = fork();
        if (colleague == 0) {
            // The child inherits the test's failures so far. They must not be reported as its own,
            // so only a failure that is new makes its exit status 1.
            const bool hadFailure = HasFailure();
            char go;
            if (::read(word[0], &go, 1) == 1)
                acts();
            // _exit() ends the child at once. Returning from here would let it run the rest of the
            // test and the clean-up that belong to its parent.
            _exit(HasFailure() && !hadFailure);
        }
        doHereWhile(
            [&] {
                // The questions are counted from 1, and the colleague acts only at the given one.
                // The count goes on afterwards, because the caller wants to know how often the
                // user was asked in all.
                if (++questions != question)
                    return;
                EXPECT_EQ(1, ::write(word[1], "!", 1));
                // The question stays open until the colleague has finished, so that all of the
                // files are there before the answer is given.
                waitpid(colleague, &status, 0);
                afterwards();
            },
            command);
        // Still has its initial value 1 if the question never came, so that a test in which the
        // colleague didn't act fails.
        EXPECT_EQ(0, status);
        close(word[0]);
        close(word[1]);
        return questions;
    }

    // Moves a scene to another database with the database manager, or deletes it.
    void removeScene(const std::string &scene, VN_DbInfo *to)
    {
        VN_ElemDict files;
        VN_ChapIds ids;
        VN_elemdictInit(&files);
        VN_elemdictLoadChapters(&files, &ids, /*isScene=*/0);
        const int scenes = chapter(VN_CHAP_SCENES);
        VN_ElemList *list = &files.chapters[scenes];
        VN_dbSetChapter(db, "SCENES");
        VN_dbfilepathBuild(db);
        VN_Textlist *picked = VN_dbMBuildTextlistFromName(scene.c_str());
        // Files leave one database and arrive in the other one, so the lock is asked for both.
        // `to` is null if the scene is to be deleted.
        LockWhenWriting lock(db, to);
        if (VN_dbMBuildElemDictFromName(scene.c_str(), db, &files, list, scenes, /*trySuffix=*/1))
            VN_dbMSceneFilesMoveDel(db, to, &files, dict, list, to ? &dict->chapters[scenes] : nullptr,
                                    picked, /*copy=*/0, !to, /*pics=*/0, /*scn=*/0, /*remote=*/0,
                                    to != nullptr, /*force=*/0, /*rename=*/0, /*name=*/nullptr);
        lock.end();
        VN_textListDispose(&picked);
        VN_elemdictDispose(&files, /*keepSelectedNodes=*/0);
    }

    // Moves or deletes a model that no scene uses.
    void removeTree(VN_DbInfo *to)
    {
        VN_ElemDict files;
        VN_ChapIds ids;
        VN_elemdictInit(&files);
        VN_elemdictLoadChapters(&files, &ids, /*isScene=*/0);
        const int models = chapter(VN_CHAP_MODELS);
        VN_dbMElemHeadersGet(db, &files, models, /*recurse=*/0);
        VN_ElemList *list = &files.chapters[models];
        VN_Textlist *picked = VN_dbMBuildTextlistFromName("park-tree1.1-0");
        // The entry must hold the index of the tree in `list`. It is counted up until the full
        // name fits, so the tree must exist in the database before this is called.
        while (std::string(list->elems[picked->entries[0].value]->listNode->fullName) != "park-tree1.1-0")
            ++picked->entries[0].value;
        LockWhenWriting lock(db, to);
        if (to)
            VN_dbMFilesMove(db, to, &files, dict, list, &dict->chapters[models], models, models, picked,
                            /*copy=*/0, /*remote=*/0, /*ask=*/1, /*keep=*/0, /*rename=*/0, /*name=*/nullptr);
        else
            VN_dbMFilesDelete(db, &files, list, models, picked, /*sceneOnly=*/0);
        lock.end();
        VN_textListDispose(&picked);
        VN_elemdictDispose(&files, /*keepSelectedNodes=*/0);
    }

    // Adds scenes that use no files.
    void addScenes(const std::string &database, int count)
    {
        for (int i = 0; i < count; ++i)
            std::ofstream(folder / database / "SCENES" / ("empty" + std::to_string(i) + ".1-0.dsc"))
                << "DSC ;";
    }

    // Returns the files that are used by scenes of the database but don't exist.
    std::string missing(const std::string &database)
    {
        // The stem of "town-ball1.1-0.hrc" is "town-ball1.1-0", the form in which scenes name
        // their files. The folder is not compared, so a model that was moved into SHARE is found
        // as well.
        std::set<std::string> there;
        for (const auto &file : std::filesystem::recursive_directory_iterator(folder / database))
            there.insert(file.path().stem());
        // Each missing file adds a text such as "town.2-0 lacks MODELS/town-ball1.1-0 ". The
        // result is empty if the database is complete, and otherwise a failed comparison shows
        // what is lacking.
        std::string lacking;
        for (const auto &file : std::filesystem::recursive_directory_iterator(folder / database / "SCENES"))
            if (file.path().extension() == ".dsc")
                for (const auto &[chapter, names] : readSceneUses(file.path()).chapters)
                    for (const std::string &name : names)
                        if (!there.contains(name))
                            lacking += file.path().stem().string() + " lacks " + chapter + "/" + name + " ";
        return lacking;
    }

    // The name includes the extension, as in "town.3-0.dsc". It is empty once no version is left,
    // which ends the loop that removes all of them.
    std::string latest() const { return VN_findSceneFile(db->path, "town"); }

    // Acts as a program for one save. The flag is then set to 0 and not to its former value, so a
    // test that wants to go on as a program must set it again.
    bool saveByProgram()
    {
        VN_standaloneRenderer = 1;
        const bool saved = save(db);
        VN_standaloneRenderer = 0;
        return saved;
    }

    // Opens the latest or the given version, changes this model in a new way and saves.
    bool change(const std::string &name, bool byProgram, std::string scene = "")
    {
        // The first change adds 10 to the render mode, the second one 20, and so on. Two changes
        // of the same version therefore give different models.
        ++changes;
        if (scene.empty())
            scene = latest();
        // The scene is loaded as a program in any case. `byProgram` decides only how it is saved.
        VN_standaloneRenderer = 1;
        clearScene();
        bool isChanged = false;
        if (load(db, scene.substr(0, scene.rfind(".dsc")).c_str()))
            for (__VN_Model *model : models)
                if (vn_elementOf(model)->listNode->name == name + "1") {
                    model->renderMode += 10 * changes;
                    isChanged = true;
                }
        VN_standaloneRenderer = byProgram;
        // Nothing is saved if the scene could not be loaded or has no such model. The caller then
        // gets false instead of a version without a change.
        return isChanged && save(db);
    }

    void colleagueChanges(const std::string &name, bool byProgram = false)
    {
        colleagueDoes([&] { return change(name, byProgram); });
        // The child has counted in its own memory only. Without counting here as well, the next
        // colleague would begin with the same number and make the same change.
        ++changes;
    }

    void colleagueDoes(const std::function<bool()> &work)
    {
        // The child starts with the scene as it is in this process. What it does to its memory is
        // lost at its end, so this process still holds the older version and doesn't notice the
        // new one before it saves.
        const pid_t colleague = fork();
        if (colleague == 0) {
            const bool isDone = work();
            LockWhenWriting::giveBack(); // it was taken by this process, from which the colleague was forked
            _exit(isDone ? 0 : 7);
        }
        int status = 1;
        waitpid(colleague, &status, 0);
        // This ends only the helper. The test itself goes on after a failure here.
        ASSERT_EQ(0, status);
    }

    // Makes a file unreadable, though it exists.
    static void blockFile(const std::filesystem::path &file)
    {
        // A link to itself can't be opened, but its name stays in the folder. Taking away
        // permissions would not be enough, because root could still read the file.
        std::filesystem::remove(file);
        std::filesystem::create_symlink(file, file);
    }

    static void doAndUndo(const std::function<void()> &command, const std::function<void()> &meanwhile = {})
    {
        // With an empty history, the one undo below can't reach back to anything that was done
        // before the command.
        VN_historyDispose();
        const bool wasActive = vn_historyIsActive();
        VN_historySetActive(1);
        inOneCommand(command);
        // Runs between the command and its undo. Whatever it does must leave the command as the
        // next one to undo, or the undo below would take back something else.
        if (meanwhile)
            meanwhile();
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        VN_historyDispose();
        VN_historySetActive(wasActive);
    }

    // Saves two scenes with a formula each. Both formulas have the same name.
    void saveTownAndPark()
    {
        // After this there are town.2-0, where the ball is at height 5, and park.1-0, where the
        // tree is at height 7. The scene park remains in memory.
        addFormula("MOD ball1.etrnz = 5");
        ASSERT_TRUE(saveHere());
        clearScene();
        show("tree");
        nameScene("park");
        addFormula("MOD tree1.etrnz = 7");
        ASSERT_TRUE(saveByProgram());
    }

    // A model in SHARE keeps its file name when it is saved, where others get a new version. The
    // content before the last save stays beside it with the extension .bak, which the tests use to
    // see whose work was replaced.
    void shareFloor()
    {
        std::filesystem::create_directory(folder / "db/MODELS/SHARE");
        std::filesystem::rename(folder / "db/MODELS/town-floor1.1-0.hrc",
                                folder / "db/MODELS/SHARE/town-floor1.1-0.hrc");
    }

    std::string sharedFloor() const { return read("db/MODELS/SHARE/town-floor1.1-0.hrc"); }

    // Returns the versions of ball and bowl that a scene uses.
    std::string partsOf(const char *scene)
    {
        // Takes the one character after each name, so "21" means ball version 2 and bowl version
        // 1. A model that the scene doesn't use is left out. Versions of 10 and more would be cut
        // to their first digit, so tests must stay below that.
        const std::string text = read((std::string("db/SCENES/") + scene + ".dsc").c_str());
        std::string parts;
        for (const std::string part : {"town-ball1.", "town-bowl1."})
            if (const size_t position = text.find(part); position != text.npos)
                parts += text[position + part.size()];
        return parts;
    }

    static std::string preselected()
    {
        // The dialog still exists after it was closed, so this can be called when the command has
        // ended. Its default item is counted from 1.
        const __VN_Dialog *question = VN_dialogGet(dialogs::question_of_three::DIALOG);
        return DialogUser::textOf(question->items[question->defaultItem - 1]);
    }

    DatabaseUser user;
    // The button that doHereWhile() presses in the dialog for saving. A test can change it to save
    // only the selection.
    int saveButton = dialogs::save_scene::SAVE;
    std::string first; // first version of the scene
    // Makes each change differ from the ones before. Every child continues with its own copy of
    // the number.
    int changes = 0;
    __VN_Model *ball = nullptr, *bowl = nullptr, *floor = nullptr;
};

TEST_F(Colleagues, AreAskedBeforeTheyFollowAnotherOnesVersion)
{
    ++bowl->renderMode;
    ASSERT_TRUE(saveHere());
    EXPECT_TRUE(user.asked.empty()) << "nobody else was there";

    // The colleague starts from town.2-0 and writes town.3-0 with a new ball, while this process
    // still holds town.2-0.
    colleagueChanges("ball");
    ++bowl->renderMode;
    enum { CANCEL, NEW_NAME, SAVE };
    EXPECT_FALSE(saveHere({CANCEL}));
    ASSERT_EQ(1u, user.asked.size());
    // Both processes run under the same account, so the question names the own user. It is asked
    // because of the version, not because of its owner.
    const std::string question = std::string("town was saved by ") + VN_username + " at ";
    EXPECT_EQ(question, user.asked[0].substr(0, question.size()));
    EXPECT_EQ("Cancel", preselected());
    // The ball of version 2 is the colleague's and the bowl of version 2 came with town.2-0. As
    // saving was cancelled, the bowl's latest change is not in any file yet.
    EXPECT_EQ("22", partsOf("town.3-0"));

    EXPECT_TRUE(saveHere({NEW_NAME}, "village"));
    // There is no town.4-0: the cancelled save has left nothing, and the other one went to the new
    // name, which begins at 1-0.
    EXPECT_EQ("town.1-0.dsc town.2-0.dsc town.3-0.dsc village.1-0.dsc", filesOf("db/SCENES"));
    ++bowl->renderMode;
    EXPECT_TRUE(saveHere());
    EXPECT_TRUE(user.asked.empty()) << "his own scene now";
}

TEST_F(Colleagues, GoOnWithTheirOwnVersionOnceTheyWantThat)
{
    for (const bool byProgram : {false, true}) {
        colleagueChanges("ball", byProgram);
        ++bowl->renderMode;
        // The answer 2 saves in spite of the colleague's version. From then on the own version is
        // the latest again, so the next save has no reason to ask.
        EXPECT_TRUE(saveHere({2}));
        EXPECT_EQ(1u, user.asked.size());
        ++bowl->renderMode;
        EXPECT_TRUE(saveHere());
        EXPECT_TRUE(user.asked.empty()) << "until another one comes";
    }
}

// A new scene doesn't continue a version, even if it was rescued after a crash. So the question must name the
// colleague's scene.
TEST_F(Colleagues, AreNamedWhereANewSceneHasTheNameOfTheirs)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs several accounts";
    // Makes a scene from nothing and gives it a name that exists. It continues no version, so
    // saving must ask even though nobody has saved in between.
    const auto nameAsTheirs = [&](const char *model) {
        clearScene();
        show(model);
        nameScene("town");
        EXPECT_TRUE(saveHere({2})); // "Save All"
        ASSERT_EQ(1u, user.asked.size());
    };
    nameAsTheirs("tree");
    EXPECT_EQ("New SCENES town.1-0|exists in database...|Change Name or Save New Version?", user.asked[0]);
    // Gives the latest version to another account, which is why the test needs root. The group
    // stays as it is, because -1 means no change.
    ASSERT_EQ(0, chown((folder / "db/SCENES" / latest()).c_str(), 70002, gid_t(-1)));
    nameAsTheirs("oak");
    EXPECT_TRUE(user.asked[0].starts_with("New SCENES town.1-0|was saved by user 70002 at "))
        << user.asked[0];
}

// Programs save without asking, but must report whose work isn't in the new version.
TEST_F(Colleagues, AreToldOfByPrograms)
{
    // Nobody else has saved since town.1-0, so writing town.2-0 must cause no message.
    ++bowl->renderMode;
    EXPECT_TRUE(saveByProgram());
    EXPECT_EQ("", told);
    colleagueChanges("ball");
    ++bowl->renderMode;
    EXPECT_TRUE(saveByProgram());
    EXPECT_TRUE(user.asked.empty());
    // The colleague made town.3-0 from town.2-0, and the program's own version became town.4-0.
    // The message must name both, as the ball of town.3-0 is not in town.4-0.
    EXPECT_EQ(std::string("town.3-0 was saved by ") + VN_username, told.substr(0, told.find(" at ")));
    EXPECT_NE(told.find("isn't in town.4-0"), std::string::npos) << told;
}

TEST_F(Colleagues, HearOnceOfASceneThatTheyCannotRead)
{
    // These four saves write town.2-0 to town.5-0. Removing old versions requires knowing which
    // scenes use their files, so from here on the other scenes are read.
    for (int i = 0; i < 4; ++i) { // until old versions would be removed
        ++ball->renderMode;
        ASSERT_TRUE(saveHere());
    }
    // Cuts the text 20 characters after the beginning of "NBELEM". What is left begins like a
    // scene but ends too early to be read as a whole.
    const std::string content = read("db/SCENES/town.5-0.dsc"),
                      half = content.substr(0, content.find("NBELEM") + 20);
    std::filesystem::create_directory(folder / "db/SCENES/day");
    for (const char *version : {"1-0", "2-0"}) {
        std::ofstream(folder / ("db/SCENES/day/hers." + std::string(version) + ".dsc")) << half;
        told = "";
        ++ball->renderMode;
        ASSERT_TRUE(saveByProgram());
        const bool isFirst = version[0] == '1';
        // The first save must name the unreadable scene. The second one must be silent, although
        // another unreadable version was added and the first is still there. Otherwise the same
        // message would come with every save.
        EXPECT_EQ(isFirst, told.find("Scene day/hers.1-0 cannot be read") != std::string::npos) << told;
        EXPECT_EQ(isFirst, told.find("cannot be read") != std::string::npos) << told;
    }
}

TEST_F(Colleagues, KeepTheirWorkInSharedModels)
{
    shareFloor();
    ++bowl->renderMode;
    ASSERT_TRUE(saveHere());
    EXPECT_EQ("SHARE town-ball1.1-0.hrc town-bowl1.1-0.hrc town-bowl1.2-0.hrc", filesOf("db/MODELS"))
        << "it stays shared for those who had it open";

    enum { CANCEL_ALL, SKIP, REPLACE };
    const struct {
        const char *what;
        bool changesFloor, byProgram;
        std::deque<int> answers;
        bool isSaved, isReplaced;
    } cases[] = {
        {"the floor is as it was here", false, false, {}, true, false},
        {"both have changed it", true, false, {CANCEL_ALL}, false, false},
        {"all but the floor is saved", true, false, {SKIP}, true, false},
        {"the floor that was skipped is still unsaved", false, false, {SKIP}, true, false},
        {"his own is wanted", true, false, {REPLACE}, true, true},
        {"a program has changed it", true, true, {}, true, true},
    };
    // The cases build on each other. In the third one the changed floor is skipped and stays
    // unsaved here, so the fourth one must ask again though it changes nothing in the floor.
    for (const auto &[what, changesFloor, byProgram, answers, isSaved, isReplaced] : cases) {
        SCOPED_TRACE(what);
        // Each case starts with a colleague who has replaced the shared floor since this process
        // last knew it.
        colleagueChanges("floor");
        const std::string his = sharedFloor();
        ++bowl->renderMode;
        // Adds 1 or 0, so the floor is touched only in those cases that need an own change.
        floor->renderMode += changesFloor;
        EXPECT_EQ(isSaved, byProgram ? saveByProgram() : saveHere(answers));
        // There must be as many questions as prepared answers. For programs both sides are 0,
        // since saveByProgram() doesn't empty the list of questions.
        EXPECT_EQ(byProgram ? 0 : answers.size(), byProgram ? 0 : user.asked.size());
        EXPECT_EQ(isReplaced, sharedFloor() != his);
        // The colleague's floor must be in the .bak file exactly when it was replaced, so that it
        // can still be brought back.
        EXPECT_EQ(isReplaced, his == read("db/MODELS/SHARE/town-floor1.1-0.bak"));
    }
}

// Some disks give files new numbers when they are no longer cached. That must not look like a change by a colleague.
TEST_F(Colleagues, AreNotTakenForADiskThatNumbersItsFilesAnew)
{
    namespace fs = std::filesystem;
    shareFloor();
    clearScene();
    ASSERT_TRUE(load(db, "town.1-0"));
    for (const char *since : {"the load", "a save"}) {
        SCOPED_TRACE(since);
        for (const auto &file : fs::recursive_directory_iterator(folder / "db"))
            if (file.is_regular_file()) {
                // Copying a file and renaming the copy over it gives it a new inode number. Name
                // and content stay, and the time of the last change is set back to the old one, so
                // nothing but the number speaks for a change.
                const fs::path copy = folder / "copy";
                fs::copy_file(file, copy);
                fs::last_write_time(copy, fs::last_write_time(file));
                fs::rename(copy, file);
            }
        // The shared floor is changed as well. If its new number were taken for a colleague's
        // change, saving would ask whether to replace it.
        for (__VN_Model *model : models)
            ++model->renderMode;
        EXPECT_TRUE(saveHere());
        EXPECT_TRUE(user.asked.empty()) << user.asked.size();
    }
}

// If a file can't be read, a default object stands in for it, which curves may move. "Save" and programs must keep the
// old file until the user edits the default object. The same holds for scenes restored from an autosave.
TEST_F(Colleagues, KeepWhatCouldNotBeReadHere)
{
    // Adds a curve that goes from 0 at 0 to 1 at 1. Updating the scene to another frame can then
    // change a default object without any edit by the user, which saving must not mistake for one.
    const auto animate = [&](VN_ChapKind kind, void *object, int type) {
        const int index = VN_elemdictFindElemByData(dict, chapter(kind), object);
        fcurve *curve = VN_fcurveAllocate(type, nullptr);
        VN_fcurveAddKey(curve, VN_fkeyCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_fcurveAddKey(curve, VN_fkeyCreate(1, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, elem(kind, index), chapter(kind), index);
    };
    animate(VN_CHAP_LIGHTS, VN_newLight(VN_LIGHT_POINT), VN_FCV_LIGHT_COLOUR_RED);
    __VN_Material *paint = VN_materialAllocate();
    snprintf(paint->name, sizeof paint->name, "paint");
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(ball, paint, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
    animate(VN_CHAP_MATERIALS, paint, VN_FCV_MATERIAL_DIFFUSE_RED);
    addFormula("MOD ball1.etrnz = 5 + bowl1.etrnx");
    ASSERT_TRUE(saveHere());

    const auto only = [&](VN_ChapKind kind) { return *objectsOf(kind).begin(); };
    const struct {
        const char *chapter;
        std::function<void()> edit;
    } parts[] = {
        {"LIGHTS", [&] { static_cast<light *>(only(VN_CHAP_LIGHTS))->umbra -= 0.25f; }},
        {"MATERIALS", [&] { static_cast<__VN_Material *>(only(VN_CHAP_MATERIALS))->reflect += 0.25f; }},
        {"SETUP_VANT", [&] { VN_defaultControl.xres += 8; }},
        {"EXPRESSIONS", [&] { addFormula("MOD bowl1.etrnz = 7"); }},
    };
    // town.2-0 is the first version with all four parts. Each round without an edit writes one
    // more version, and the counter follows it.
    int version = 2;
    for (const auto &part : parts) {
        const std::string chapter = std::string("db/") + part.chapter;
        const std::filesystem::path kept = folder / "kept";
        std::filesystem::copy(folder / chapter, kept);
        // All files of the chapter are blocked except its description, so that the folder itself
        // can still be read as a chapter.
        for (const auto &file : std::filesystem::directory_iterator(kept))
            if (file.path().stem() != "Chapter")
                blockFile(folder / chapter / file.path().filename());
        enum { BY_EDITOR, BY_PROGRAM, RESTORED };
        // The rounds without an edit come first. They must leave the blocked file in use, so the
        // later rounds, which load their results, still refer to it.
        for (const bool isEdited : {false, true})
            for (const int method : {BY_PROGRAM, BY_EDITOR, RESTORED}) {
                SCOPED_TRACE(std::string(part.chapter) + (isEdited ? ", edited " : " ") +
                             std::to_string(method));
                const bool byProgram = method != BY_EDITOR;
                clearScene();
                VN_standaloneRenderer = byProgram;
                ASSERT_EQ(1, load(db, ("town." + std::to_string(version) + "-0").c_str()));
                VN_sceneFrameUpdate(12);
                // Gives the save something to write in any case. Without a change the scene might
                // get no new version, and the test would check nothing.
                ++models.at(0)->renderMode;
                const int kind = VN_elemdictFindListByName(dict, part.chapter);
                // Comes before the edit, because until then the name must be refused for each
                // element of the chapter: it is the link to the file that can't be read.
                for (__VN_Elem *elem : vn_liveElements(dict->chapters[kind]))
                    EXPECT_FALSE(vn_edNameElement(elem, kind, "other")) << elem->listNode->fullName;
                if (isEdited)
                    part.edit();
                if (method == RESTORED) {
                    const std::string databaseName = std::string(part.chapter) + (isEdited ? "2" : "1");
                    // Goes the way of an autosave: the scene is written to a database of its own,
                    // loaded from there and then saved into the first one. The name, such as
                    // "LIGHTS1" or "LIGHTS2", differs for each round, so that no round finds files
                    // of another.
                    VN_DbInfo *backup = makeDatabase(databaseName.c_str());
                    ASSERT_EQ(1, save(backup, true));
                    const std::filesystem::path scenes = filesOf((databaseName + "/SCENES").c_str());
                    clearScene();
                    ASSERT_EQ(1, load(backup, scenes.stem().c_str()));
                    VN_elemdictSetNewFlag(dict, -1, VN_ELEM_MADE);
                }
                const std::string before = filesOf(chapter.c_str());
                EXPECT_TRUE(byProgram ? save(db) : saveHere());
                // Without an edit the chapter must list the same files as before. With one, the
                // default object must have got a file of its own.
                EXPECT_EQ(isEdited, before != filesOf(chapter.c_str())) << filesOf(chapter.c_str());
                // The new version stays and is loaded by the next round. The reference to the
                // unreadable file must thus survive several saves in a row.
                if (!isEdited) {
                    ++version;
                    continue;
                }
                std::filesystem::remove( // the next case needs the original state
                    folder / ("db/SCENES/town." + std::to_string(version + 1) + "-0.dsc"));
                // Also removes the files that the edit has added. They are recognised by their
                // names, which were not in the list taken before the save.
                for (const auto &file : std::filesystem::directory_iterator(folder / chapter))
                    if (before.find(file.path().filename()) == before.npos && file.path().stem() != "Chapter")
                        std::filesystem::remove(file);
            }

        // A scene saved under another name must still find the files.
        clearScene();
        ASSERT_EQ(1, load(db, ("town." + std::to_string(version) + "-0").c_str()));
        nameScene((std::string("city") + part.chapter).c_str());
        vn_edGetDirtyFlags(dict);
        ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, "town", /*noNameCheck=*/0));
        const std::string other = VN_elemdictCreateDefaultDsc(dict)->listNode->fullName;
        clearScene();
        told = "";
        ASSERT_EQ(1, load(db, other.c_str()));
        // The renamed scene must still look for the file under the old name, so the message about
        // the unreadable file has to contain, for example, "LIGHTS/town".
        EXPECT_NE(told.npos, told.find(part.chapter + std::string("/town"))) << told;
        VN_standaloneRenderer = 0;
        std::filesystem::remove_all(folder / chapter);
        // Puts the readable files back, so that the next part is tested with one blocked chapter
        // and not with two.
        std::filesystem::rename(kept, folder / chapter);
    }
}

// Scenes find the file by its name, so an unreadable object can't be renamed. Once the default object is edited, it
// gets a file of its own and any name.
TEST_F(Colleagues, CannotRenameWhatTheyCannotRead)
{
    // The number 7 marks the real ball. The default object that replaces it later has another one,
    // so the test can tell which of them a scene contains.
    ball->renderMode = 7;
    ASSERT_TRUE(saveHere());
    const std::filesystem::path file = folder / "db/MODELS/town-ball1.2-0.hrc", kept = folder / "kept";
    std::filesystem::copy(file, kept);
    for (const bool isEdited : {false, true}) {
        blockFile(file);
        clearScene();
        ASSERT_EQ(1, load(db, "town.2-0"));
        // The models are loaded in the order in which they were shown, so the first one stands in
        // for the ball.
        __VN_Model *cube = models.at(0);
        if (isEdited) {
            cube->renderMode = 3;
            cube->changed = VN_CHANGED_MATERIALS;
        }
        // The name is passed by its address, because the call may replace it. If the new name is
        // refused, "ball1" comes back in it, and the caller must free whatever is there
        // afterwards.
        char *name = strdup("apple");
        EXPECT_EQ(isEdited,
                  VN_edElementChangeName(vn_elementOf(cube), chapter(VN_CHAP_MODELS), "town", &name));
        EXPECT_STREQ(isEdited ? "apple" : "ball1", name);
        ::free(name);
        // The second way to rename an element must decide in the same way as the first one.
        EXPECT_EQ(isEdited, vn_edNameElement(vn_elementOf(cube), chapter(VN_CHAP_MODELS), "arch"));
        // Another model is changed as well, so that a new version is written even in the round
        // without an edit.
        ++models.at(1)->renderMode;
        ASSERT_TRUE(saveByProgram());

        std::filesystem::remove(file);
        std::filesystem::copy(kept, file);
        clearScene();
        // The first round wrote town.3-0 and the second one town.4-0, both from town.2-0.
        ASSERT_EQ(1, load(db, isEdited ? "town.4-0" : "town.3-0"));
        EXPECT_STREQ(isEdited ? "arch" : "ball1", models.at(0)->name);
        // Once the file can be read again, the unedited scene shows the real ball with 7. The
        // edited one shows the cube with 3 under its last name, "arch".
        EXPECT_EQ(isEdited ? 3 : 7, models.at(0)->renderMode);
    }
}

// Undo leaves the marks of the changes that it takes back. They must not count as an edit.
TEST_F(Colleagues, HaveNotEditedWhatTheyUndo)
{
    const std::string files = filesOf("db/MODELS");
    blockFile(folder / "db/MODELS/town-ball1.1-0.hrc");
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    // The command sets the mark and changes the model. The undo takes back the change, but the
    // mark stays and is all that is left of the command.
    doAndUndo([&] {
        ++models.at(0)->renderMode;
        models.at(0)->changed |= VN_CHANGED_MATERIALS;
    });
    // This change gives the save a reason, while no model needs a new file.
    VN_defaultControl.xres += 8;
    ASSERT_TRUE(saveHere());
    // If the mark had counted as an edit, the default object would have been written as another
    // version of the ball.
    EXPECT_EQ(files, filesOf("db/MODELS"));
}

// Formulas added since then are in a file of their own, until both files can be read.
TEST_F(Colleagues, HaveAllFormulasWhereOneCouldNotReadThoseOfTheOther)
{
    addFormula("MOD ball1.etrnz = 5 + bowl1.etrnx");
    ASSERT_TRUE(saveHere());
    // filesOf() returns the names in the folder as one text. It can be used as a path here because
    // there is only one file in it.
    const std::filesystem::path file = folder / "db/EXPRESSIONS" / filesOf("db/EXPRESSIONS"),
                                kept = folder / "kept";
    std::filesystem::copy(file, kept);
    blockFile(file);
    // town.2-0 and town.3-0 are loaded while the file is blocked, which writes town.3-0 and
    // town.4-0. The formula is added only in the first round, so the second one must carry on both
    // the unreadable file and the new one.
    for (int version = 2; version < 4; ++version) {
        clearScene();
        ASSERT_EQ(1, load(db, ("town." + std::to_string(version) + "-0").c_str()));
        if (version == 2)
            addFormula("MOD bowl1.etrnz = 7");
        ++models.at(0)->renderMode;
        ASSERT_TRUE(saveHere());
    }
    std::filesystem::remove(file);
    std::filesystem::rename(kept, file);

    // Now both files can be read. The second round loads what the first one has saved, so the
    // formulas must also survive being brought together.
    for (int version = 4; version < 6; ++version) {
        clearScene();
        told = "";
        ASSERT_EQ(1, load(db, ("town." + std::to_string(version) + "-0").c_str()));
        EXPECT_EQ(told.npos, told.find("damaged")) << told;
        VN_sceneFrameUpdate(12);
        std::set<float> positions;
        for (const __VN_Model *model : models)
            positions.insert(model->trans.z);
        // The floor stays at 0 and the bowl is at 7. The ball is at 5, because its formula adds
        // the bowl's x position, which is 0.
        EXPECT_EQ((std::set<float>{0, 5, 7}), positions);
        ++models.at(0)->renderMode;
        ASSERT_TRUE(saveHere());
    }
}

// When the formulas can be read again, they must belong to the same models, which were deleted and restored meanwhile.
TEST_F(Colleagues, GetFormulasBackWithWhatTheyDriveOrRead)
{
    addFormula("MOD ball1.etrnz = 5 + bowl1.etrnx");
    ASSERT_TRUE(saveHere());
    const std::filesystem::path file = folder / "db/EXPRESSIONS" / filesOf("db/EXPRESSIONS"),
                                kept = folder / "kept";
    std::filesystem::copy(file, kept);
    // Model 0 is the ball, which the formula moves, and model 1 is the bowl, whose position it
    // reads. The formula needs both.
    for (const size_t deleted : {0, 1}) {
        blockFile(file);
        clearScene();
        ASSERT_EQ(1, load(db, "town.2-0"));
        const auto remove = [&] {
            VN_graflistDeleteNode(list, VN_findGlData(list, models.at(deleted), VN_GRAF_MODEL),
                                  /*deleteBranch=*/1);
        };
        // The model is deleted, restored, deleted again and saved in that state. The undo at the
        // end of doAndUndo() then restores it once more, and the formulas of the unreadable file
        // must still find it.
        doAndUndo(remove, [&] {
            EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
            EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
            ASSERT_TRUE(saveByProgram());
            // The new formula belongs to the model that is left. Adding and removing it while the
            // other one is gone must not drop the reference to the unreadable file.
            addFormula(deleted == 0 ? "MOD bowl1.etrnz = 3" : "MOD ball1.etrnz = 3");
            VN_edRemoveExpressionsFromArg(dict, vn_elementOf(models.at(1 - deleted))); // removes the last one
        });
        takeModels();
        ASSERT_TRUE(saveByProgram());
        std::filesystem::remove(file);
        std::filesystem::copy(kept, file);
        clearScene();
        // Each round writes two versions, one while the model is deleted and one after it was
        // restored. So the last ones are town.4-0 and town.6-0.
        ASSERT_EQ(1, load(db, deleted == 0 ? "town.4-0" : "town.6-0"));
        VN_sceneFrameUpdate(12);
        EXPECT_EQ(5, models.at(0)->trans.z) << deleted;
    }
}

// A scene that was loaded and removed meanwhile has formulas with the same names.
TEST_F(Colleagues, GetFormulasBackUnderTheirNames)
{
    ASSERT_NO_FATAL_FAILURE(saveTownAndPark());
    const std::filesystem::path file = folder / "db/EXPRESSIONS/town.1-0.exp", kept = folder / "kept";
    std::filesystem::copy(file, kept);
    blockFile(file);

    clearScene();
    ASSERT_EQ(1, load(db, "town.2-0"));
    const auto remove = [&] {
        VN_graflistDeleteNode(list, VN_findGlData(list, models.at(0), VN_GRAF_MODEL), /*deleteBranch=*/1);
    };
    doAndUndo(remove, [&] {
        // Loading park brings formulas with the names of the unreadable ones, and the undo removes
        // them again. Afterwards the undo in doAndUndo() reaches the deletion of the ball, which
        // was done before.
        inOneCommand([&] { ASSERT_EQ(1, VN_dbLoadScene(dict, db, "park.1-0")); });
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    });
    takeModels();
    ASSERT_TRUE(saveByProgram());
    std::filesystem::remove(file);
    std::filesystem::rename(kept, file);
    clearScene();
    ASSERT_EQ(1, load(db, "town.3-0"));
    VN_sceneFrameUpdate(12);
    // 5 is the height from town's own file. The formula of park would have moved the tree to 7.
    EXPECT_EQ(5, models.at(0)->trans.z);
}

// The first save leaves out materials, the second one doesn't.
TEST_F(Colleagues, SaveMaterialsThatTheyCouldNotReadAndHaveEdited)
{
    __VN_Material *paint = VN_materialAllocate();
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(ball, paint, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
    ASSERT_TRUE(saveHere());
    const std::string his = filesOf("db/MATERIALS");
    blockFile(folder / "db/MATERIALS" / his);
    clearScene();
    ASSERT_EQ(1, load(db, "town.2-0"));
    static_cast<__VN_Material *>(*objectsOf(VN_CHAP_MATERIALS).begin())->reflect += 0.25f;
    for (const bool leavesOut : {true, false}) {
        // While the option is set, the save writes the models but leaves out the edited material.
        // The option is global and is off again after the second round.
        VN_elemdictSetSaveOptions(leavesOut, /*keepOldVersions=*/0);
        ++models.at(1)->renderMode;
        EXPECT_TRUE(saveHere());
        // The first save must not touch the folder. It must not forget the edit either, or the
        // second save would find nothing to write and the list would stay the same.
        EXPECT_EQ(leavesOut, filesOf("db/MATERIALS") == his);
    }
}

// The formulas of both scenes have the same names.
TEST_F(Colleagues, KeepTheirFormulasBesideThoseOfASceneThatTheyCannotRead)
{
    ASSERT_NO_FATAL_FAILURE(saveTownAndPark());
    const std::filesystem::path file = folder / "db/EXPRESSIONS/park.1-0.exp", kept = folder / "kept";
    std::filesystem::copy(file, kept);
    blockFile(file);

    clearScene();
    // Loads both scenes into one. Town's formula is read normally, while that of park with the
    // same name is known only as part of an unreadable file. The result is saved as town.3-0.
    ASSERT_EQ(1, load(db, "town.2-0"));
    ASSERT_EQ(1, load(db, "park.1-0"));
    ASSERT_TRUE(saveByProgram());
    std::filesystem::remove(file);
    std::filesystem::rename(kept, file);
    clearScene();
    ASSERT_EQ(1, load(db, "town.3-0"));
    VN_sceneFrameUpdate(12);
    std::map<std::string, float> positions;
    for (const __VN_Model *model : models)
        positions[model->name] = model->trans.z;
    // Both formulas must work when the file is back: 5 for the ball and 7 for the tree. If one had
    // taken the other's place, a model would be left at 0.
    EXPECT_EQ((std::map<std::string, float>{{"ball1", 5}, {"bowl1", 0}, {"floor1", 0}, {"tree1", 7}}),
              positions);
}

// The other scene was loaded and undone. Its formulas have the same names as those added since.
TEST_F(Colleagues, ForgetFormulasThatNothingNeedsAnyMore)
{
    addFormula("MOD ball1.etrnz = 5");
    ASSERT_TRUE(saveHere());
    const std::filesystem::path file = folder / "db/EXPRESSIONS/town.1-0.exp", kept = folder / "kept";
    std::filesystem::copy(file, kept);
    blockFile(file);
    clearScene();
    show("host");
    nameScene("host");

    // After the undo nothing in memory uses town's formulas any more, so the reference to their
    // unreadable file must go, too.
    doAndUndo([&] { ASSERT_EQ(1, load(db, "town.2-0")); });
    takeModels();
    addFormula("MOD host1.etrnz = 3");
    ASSERT_TRUE(saveByProgram());
    std::filesystem::remove(file);
    std::filesystem::rename(kept, file);
    clearScene();
    ASSERT_EQ(1, load(db, "host.1-0"));
    VN_sceneFrameUpdate(12);
    // 3 comes from the formula that was added here. Had host.1-0 kept the reference, town's file,
    // which can now be read, would bring a formula for a model that isn't in the scene.
    EXPECT_EQ(3, models.at(0)->trans.z);
}

// Programs save all that they have loaded, as their changes aren't marked. A shared model that wasn't changed must
// stay.
TEST_F(Colleagues, KeepSharedModelsThatAProgramHasOnlyLoaded)
{
    shareFloor();
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    colleagueChanges("floor", /*byProgram=*/true);
    const std::string his = sharedFloor();
    // The colleague's save has moved the first floor to the .bak file. It is the content that must
    // still be there at the end.
    const std::string first = read("db/MODELS/SHARE/town-floor1.1-0.bak");
    // Without the stored digest, the save can't compare the scene with the state in which it was
    // loaded.
    vn_savedState(dict).digest.reset();
    ASSERT_TRUE(saveByProgram());
    EXPECT_EQ(his, sharedFloor());

    // The first part held an older floor than the disk, this one has loaded the same as is there.
    // Neither may write it: the second write would leave the colleague's floor in the .bak file
    // and lose the first one.
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    vn_savedState(dict).digest.reset();
    ASSERT_TRUE(saveByProgram());
    EXPECT_EQ(his, sharedFloor());
    EXPECT_EQ(first, read("db/MODELS/SHARE/town-floor1.1-0.bak")) << "the older one is still of use";
}

// While a question is open, others can save without waiting. The user must then be asked about their version, too.
TEST_F(Colleagues, SaveWhileOneIsAsked)
{
    colleagueChanges("ball");
    ++bowl->renderMode;
    int questions = 0;
    // The colleague's town.2-0 causes the first question. While it is open, another colleague
    // writes town.3-0, which the answer can't cover, so a second question must follow. The own
    // version then becomes town.4-0.
    saveHereWhile([&] {
        // Acts only at the first question. A colleague who saved at each one would cause another
        // question every time.
        if (++questions == 1)
            colleagueChanges("bowl", /*byProgram=*/true);
    });
    EXPECT_EQ(2, questions);
    EXPECT_EQ("town.1-0.dsc town.2-0.dsc town.3-0.dsc town.4-0.dsc", filesOf("db/SCENES"));
}

// The number of a deleted version can be used again.
TEST_F(Colleagues, KeepModelsWhoseVersionSomebodyHasMadeAnew)
{
    for (const bool byProgram : {false, true}) {
        SCOPED_TRACE(byProgram);
        ++ball->renderMode;
        ASSERT_TRUE(saveHere({2}));
        const std::string his = latest(), before = partsOf(his.substr(0, his.rfind('.')).c_str());
        // The colleague deletes the latest version and makes another one from the version before
        // it. In the first round town.2-0 is replaced by a different town.2-0, whose ball is also
        // called version 2.
        colleagueDoes([&] {
            VN_dbtStandalone = VN_standaloneRenderer = 1; // no display
            removeScene(his, nullptr);
            return latest() != his && change("ball", /*byProgram=*/true);
        });
        // Only with equal numbers does the test show anything, because otherwise the names alone
        // would give the colleague's work away.
        ASSERT_EQ(his, latest());
        ASSERT_EQ(before, partsOf(his.substr(0, his.rfind('.')).c_str())) << "it has the same numbers";

        ++bowl->renderMode;
        EXPECT_TRUE(byProgram ? saveByProgram() : saveHere({2}));
        const std::string own = latest(), now = partsOf(own.substr(0, own.rfind('.')).c_str());
        // The ball must be written again under the next number, from '2' to '3' in the first
        // round. Otherwise the scene would refer to a ball of the right name with the colleague's
        // content. The sum works on the digit itself.
        EXPECT_EQ(before[0] + 1, now[0]) << "his ball isn't that of the other one";
    }
}

// Whatever colleagues do while a question is open, no scene may lack a file afterwards, and no latest version may be
// lost or end up behind an older one.
TEST_F(Colleagues, LoseNothingWhileOneIsAsked)
{
    VN_DbInfo *other = makeDatabase("other");
    first = latest();
    // Together with the first version there are now town.1-0 to town.4-0, so that the colleague
    // has several versions to remove or to continue.
    for (int i = 0; i < 3; ++i)
        colleagueChanges("ball");
    colleagueDoes([&] {
        clearScene();
        show("tree");
        nameScene("park");
        return saveByProgram();
    });
    namespace fs = std::filesystem;
    fs::rename(folder / "db/SCENES/park.1-0.dsc", folder / "park"); // so that no scene uses the tree
    ++ball->renderMode;
    show("tree"); // also the name of another model
    fs::copy_file(folder / "db/MODELS/town-ball1.1-0.hrc", folder / "db/MODELS/town-tree1.1-0.hrc");

    const auto removeAll = [&](VN_DbInfo *to) {
        VN_dbtStandalone = VN_standaloneRenderer = 1; // no display
        // Removes the latest version until none is left. The check in the loop leaves it if a
        // removal had no effect, as it would otherwise run forever.
        for (std::string scene; scene = latest(), !scene.empty();) {
            removeScene(scene, to);
            ASSERT_NE(scene, latest());
        }
    };
    const struct {
        const char *what;
        std::function<void()> act;
        bool saves, ofTree = false;
    } events[] = {
        {"does nothing", [] {}, false},
        {"saves once", [&] { EXPECT_TRUE(change("ball", /*byProgram=*/true)); }, true},
        {"saves five times",
         [&] {
             for (int i = 0; i < 5; ++i)
                 EXPECT_TRUE(change("ball", /*byProgram=*/true));
         },
         true},
        {"goes on with the first version", [&] { EXPECT_TRUE(change("bowl", true, first)); }, true},
        {"shows the tree, too", [&] { fs::copy_file(folder / "park", folder / "db/SCENES/park.1-0.dsc"); },
         false, true},
        {"moves all versions", [&] { removeAll(other); }, false},
        {"deletes all versions", [&] { removeAll(nullptr); }, false},
    };
    const struct {
        const char *what;
        std::function<void()> act;
        // The save asks about the colleague's versions and about the tree's name. Taking the last
        // question puts the event after all the other answers, where it is hardest to notice.
        int question; // which is open meanwhile: the last one
        // The file that must be gone after the command. It is null for the save, which removes
        // none that the test asks about.
        const char *leaves;
        bool ofTree = false;
    } commands[] = {
        {"saves the scene", [] { VN_dialogSaveInDatabase(/*wholeScene=*/1, -1); }, 2, nullptr},
        {"deletes the first version", [&] { removeScene(first, nullptr); }, 1, "SCENES/town.1-0.dsc"},
        {"moves the first version", [&] { removeScene(first, other); }, 1, "SCENES/town.1-0.dsc"},
        {"deletes the tree", [&] { removeTree(nullptr); }, 1, "MODELS/park-tree1.1-0.hrc", true},
        {"moves the tree", [&] { removeTree(other); }, 1, "MODELS/park-tree1.1-0.hrc", true},
    };
    const auto linkAll = [&](const char *from, const char *to) { // files are replaced, never changed
        fs::remove_all(folder / to);
        fs::copy(folder / from, folder / to,
                 fs::copy_options::recursive | fs::copy_options::create_hard_links);
    };
    linkAll("db", "before");
    for (const auto &[command, act, question, leaves, isTree] : commands)
        for (const auto &[event, othersAct, saves, isOfTree] : events) {
            // Tree events go only with tree commands. That makes 3 commands with 6 events each and
            // 2 commands with 1 event, 20 pairs in all.
            if (isTree != isOfTree)
                continue;
            SCOPED_TRACE(std::string("one ") + command + " while another one " + event);
            // Each pair runs in a child of its own, which forks the colleague in turn. What the
            // command does to the scene in memory is thus gone before the next pair, and only the
            // files must be restored.
            colleagueDoes([&, act = act, question = question, leaves = leaves, othersAct = othersAct,
                           saves = saves] {
                const bool hadFailure = HasFailure();
                std::string his;
                const int questions = doWhileColleague(othersAct, question, act, [&] {
                    // Remembers the version that the colleague has just saved. It stays empty for
                    // events that save nothing.
                    if (saves)
                        his = latest();
                });
                // With fewer questions the colleague would not have acted at all. More are fine,
                // because the event can cause another one.
                EXPECT_LE(question, questions);
                EXPECT_EQ("", missing("db"));
                EXPECT_EQ("", missing("other"));
                EXPECT_TRUE(his.empty() || fs::exists(folder / "db/SCENES" / his)) << his;
                if (!leaves) {
                    // The own scene must end up as the latest version. If its number had been
                    // chosen before the colleague saved, it could lie behind his.
                    EXPECT_EQ(latest(),
                              VN_elemdictCreateDefaultDsc(dict)->listNode->fullName + std::string(".dsc"));
                } else if (!fs::exists(folder / "db/SCENES/park.1-0.dsc")) {
                    // Not checked if the colleague has brought back the scene that uses the tree.
                    // Then the file may have to stay, and the two checks for missing files decide.
                    EXPECT_FALSE(fs::exists(folder / "db" / leaves));
                }
                // A failure that was there before the fork must not fail this pair as well.
                return hadFailure || !HasFailure();
            });
            // Restores the state from before the first pair. The other database is emptied by
            // hand, except for the descriptions of its chapters, because the scenes and models
            // moved there would disturb the next pair.
            linkAll("before", "db");
            for (const auto &file : fs::recursive_directory_iterator(folder / "other"))
                if (file.is_regular_file() && file.path().filename() != "Chapter.rsrc")
                    fs::remove(file.path());
        }
}

TEST_F(Colleagues, HearThatASceneHasGoneWhileTheyWereAsked)
{
    VN_DbInfo *other = makeDatabase("other");
    std::string last;
    const auto act = [&] {
        // Overwritten at each question and notice, so in the end it holds the text of the last
        // one. The file is gone after the first, so the command has to tell the user at the next.
        last = DialogUser::textOf(vn_dialogsShown().back()->items[1]);
        std::filesystem::remove(folder / "db/SCENES/town.1-0.dsc");
    };
    doHereWhile(act, [&] { removeScene("town.1-0.dsc", other); });
    EXPECT_EQ("town.1-0 can't be read.", last);
}

// While many scenes are read for the first time, colleagues may write. The command must then plan again, but must come
// to an end.
TEST_F(Colleagues, AreLetInOnceForEachDatabaseOfManyScenes)
{
    VN_DbInfo *other = makeDatabase("other");
    // These scenes use no files, but they must be read to find that out. Neither database has been
    // looked through yet, so each of them gives colleagues one chance to write.
    addScenes("db", 12);
    addScenes("other", 12);
    for (int version = 1; version <= 20; ++version) // more than are kept, so that it looks for scenes that use them
        std::filesystem::copy_file(folder / "db/MODELS/town-ball1.1-0.hrc",
                                   folder /
                                       ("other/MODELS/town-ball1." + std::to_string(version) + "-0.hrc"));
    // Reaching the next line is a part of the test: with a new chance at each plan, the command
    // would not end.
    doHereWhile([] {}, [&] { removeScene("town.1-0.dsc", other); });
    EXPECT_TRUE(std::filesystem::exists(folder / "other/SCENES/town.1-0.dsc"));
    EXPECT_EQ("", missing("other"));
}

// A program that lets a colleague write must plan again with the new files before it goes on.
TEST_F(Colleagues, HaveWrittenWhenAProgramGoesOnThatLetThemIn)
{
    VN_standaloneRenderer = 1;
    LockWhenWriting own(db);
    bool isLent = false, isWritten = false;
    // Returns as soon as the colleague holds the lock, about 0.3 seconds before he has written.
    // Going on at once would therefore miss his file, and the plan has to wait for the lock.
    const auto letIn = [&] {
        const pid_t colleague = fork();
        if (colleague == 0) {
            VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE);
            std::ofstream(folder / "begun");
            usleep(300'000);
            std::ofstream(folder / "written");
            VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK);
            _exit(0);
        }
        while (!std::filesystem::exists(folder / "begun"))
            usleep(1000);
    };
    EXPECT_TRUE(vn_planUnderLock(db, [&] {
        // Lends the lock in the first plan only. std::exchange() returns the former value, which
        // is false just once.
        if (!std::exchange(isLent, true))
            LockWhenWriting::withoutLock(letIn);
        // Set again by each plan, so that the last one counts. It is the one whose result is used.
        isWritten = std::filesystem::exists(folder / "written");
        return true;
    }));
    EXPECT_TRUE(isWritten);
    // After the plan the program must hold the lock again, as it is about to write. It is given up
    // only by end().
    EXPECT_TRUE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));
    own.end();
    EXPECT_FALSE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));
    VN_standaloneRenderer = 0;
    // letIn() doesn't wait for its child, so that is done here.
    while (wait(nullptr) > 0)
        ;
}

// During the second plan the lock must be kept: a name found free for a scene must stay free while names for its
// elements are looked for.
TEST_F(Colleagues, WaitWhileAProgramReadsForItsSecondPlan)
{
    VN_standaloneRenderer = 1;
    LockWhenWriting own(db);
    // Both rounds use the same lock. In the first one it is lent during the plan, so `look` must
    // find no lock file. In the second one the program has already let others in once and must
    // keep the lock, although withoutLock() still runs its work.
    for (const bool isFirst : {true, false}) {
        bool isHeld = false;
        const auto look = [&] { isHeld = std::filesystem::exists(folder / "db/VN_DB_LOCK__"); };
        bool isLent = false;
        EXPECT_TRUE(vn_planUnderLock(db, [&] {
            if (!std::exchange(isLent, true))
                LockWhenWriting::withoutLock(look);
            return true;
        }));
        EXPECT_EQ(!isFirst, isHeld);
    }
    own.end();
    VN_standaloneRenderer = 0;
}

// The program deletes a scene. Before, it reads which other scenes use its files.
TEST_F(Colleagues, KeepFilesOfScenesThatTheySaveWhileAProgramReads)
{
    // So many scenes make the reading last long enough for the colleague to save during it.
    addScenes("db", 500);
    const pid_t colleague = fork();
    if (colleague == 0) {
        VN_standaloneRenderer = 1;
        ++ball->renderMode;
        // Waits until the parent has begun. The second condition ends the loop if the lock came
        // and went unnoticed and the scene is already deleted.
        while (!std::filesystem::exists(folder / "db/VN_DB_LOCK__") &&
               std::filesystem::exists(folder / "db/SCENES/town.1-0.dsc"))
            usleep(100); // the lock can be free again between two looks
        // The colleague saves a scene with the parent's bowl and floor of version 1. Deleting
        // town.1-0 must leave these files, though at the time of the first reading no other scene
        // used them.
        LockWhenWriting lock(db);
        const bool isSaved = save(db);
        lock.end();
        _exit(isSaved ? 0 : 1);
    }
    VN_dbtStandalone = VN_standaloneRenderer = 1;
    removeScene("town.1-0.dsc", nullptr);
    VN_dbtStandalone = VN_standaloneRenderer = 0;
    int status = 1;
    waitpid(colleague, &status, 0);
    // The colleague's save must also succeed when he had to wait for the lock.
    EXPECT_EQ(0, status);
    EXPECT_NE("", latest());
    // A scene that was saved during the reading must be taken into account before files are
    // deleted. Otherwise it would now lack its bowl and its floor.
    EXPECT_EQ("", missing("db"));
}

// "Yes" and "All" only hold for the files that existed when the question was shown.
TEST_F(Colleagues, KeepFilesThatCameAfterTheAnswer)
{
    // Each call writes one more character than the last one. A replaced file thus differs in its
    // size, even if both were written within the same tick of the clock.
    const auto write = [this](const char *name) {
        std::ofstream(folder / name) << std::string(++changes, '.');
    };
    const struct {
        const char *what;
        std::vector<const char *> there, written;
        size_t questions;
    } cases[] = {
        {"nothing has changed", {"a", "b"}, {}, 1},
        {"one was replaced", {"a", "b"}, {"b"}, 2},
        {"one is new", {"a", "b"}, {"c"}, 2},
        {"the only one was replaced", {"a"}, {"a"}, 2},
    };
    for (const auto &[what, there, written, questions] : cases) {
        SCOPED_TRACE(what);
        for (const char *name : {"a", "b", "c"})
            std::filesystem::remove(folder / name);
        for (const char *name : there)
            write(name);
        size_t asked = 0;
        doHereWhile(
            [&, written = written] {
                // The files change once, while the first question is open. The second question
                // then sees the final state, and its answer holds.
                if (++asked == 1)
                    for (const char *name : written)
                        write(name);
            },
            [&] {
                LockWhenWriting lock(db);
                EXPECT_TRUE(vn_planUnderLock(db, [&] {
                    // The list is made anew in each plan. It names all three files, though some of
                    // them don't exist, as a file that is new in the second plan must be noticed,
                    // too.
                    std::vector<vn_NewFiles> files = {{folder / "a"}, {folder / "b"}, {folder / "c"}};
                    return vn_askToReplace(&files);
                }));
            });
        // Two questions mean that the first answer was dropped because the files were no longer
        // the same.
        EXPECT_EQ(questions, asked);
    }
}

TEST_F(Colleagues, SaveWhileOneReadsThatHisPictureCannotBeWritten)
{
    vn_PaintSession session;
    vn_paintSession = &session;
    vn_paintClipDummy();
    vn_PaintClip *clip = vn_paintClipFromPicture(vn_paintPictureTake(VN_PictureRGBAAllocate(2, 2)), "wall");
    clip->picture.pixels[0] = 0xFF123456;
    // A folder that isn't empty lies where the picture should go, so no file can take its place.
    // That fails for root as well.
    std::filesystem::create_directories(folder / "db/PICTURES/wall.pic/inside");
    int questions = 0;
    // Nothing is done at the notice except counting. What matters is the check in doHereWhile()
    // that the database isn't locked while the notice is shown.
    doHereWhile([&] { ++questions; }, [] { EXPECT_FALSE(vn_paintClipsSave()); });
    EXPECT_EQ(1, questions) << "the notice";
    // The session is a local variable, so the global pointer must not outlast it.
    vn_paintSession = nullptr;
}

// "Replace All" only holds for the picture that existed when the question was shown.
TEST_F(Colleagues, KeepPicturesThatCameAfterTheAnswer)
{
    vn_PaintSession session;
    vn_paintSession = &session;
    vn_paintClipDummy();
    vn_PaintClip *clip = vn_paintClipFromPicture(vn_paintPictureTake(VN_PictureRGBAAllocate(2, 2)), "wall");
    clip->picture.pixels[0] = 0xFF123456;
    // An older picture under the same name makes the save ask before it replaces it.
    std::ofstream(folder / "db/PICTURES/wall.pic") << "older";
    int questions = 0;
    doHereWhile(
        [&] {
            // While the first question is open, the picture is replaced by one that the user has
            // not been asked about. The first answer must not hold for it.
            if (++questions == 1)
                std::ofstream(folder / "db/PICTURES/wall.pic") << "a colleague's";
        },
        [] { EXPECT_TRUE(vn_paintClipsSave()); });
    EXPECT_EQ(2, questions);
    vn_paintSession = nullptr;
}

// Saving a selection leaves out formulas that read other objects. An emergency save at that moment must contain them.
TEST_F(Colleagues, AreRescuedWithAllFormulasWhileASelectionIsSaved)
{
    VN_DbInfo *rescued = makeDatabase("rescued");
    addFormula("MOD ball1.etrnz = 5 + bowl1.etrnx");
    std::filesystem::copy_file(folder / "db/MODELS/town-ball1.1-0.hrc",
                               folder / "db/MODELS/town-tree1.1-0.hrc"); // another model's file
    // Selects the ball and the tree but not the bowl, so that the ball's formula reads an object
    // outside of the selection.
    for (const __VN_Model *model : {ball, show("tree")})
        VN_findGlData(list, const_cast<__VN_Model *>(model), VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    saveButton = dialogs::save_scene::SAVE_SELECTED;
    int questions = 0;
    saveHereWhile([&] {
        // The child inherits the scene at the moment of the question, in whatever state the
        // half-finished save has put it. It rescues the whole scene from there into another
        // database.
        if (++questions == 1)
            colleagueDoes([&] {
                vn_emergencySavingNow = VN_standaloneRenderer = 1;
                return VN_dbSaveScene(rescued, dict, /*backup=*/1, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                      /*noNameCheck=*/0) == 1;
            });
    });
    EXPECT_EQ(2, questions) << "about the name and the formula";
    clearScene();
    // The rescued scene is read back from its own database, where it is the first version.
    ASSERT_EQ(1, load(rescued, "town.1-0"));
    EXPECT_EQ(2, VN_elemlistCountValidElems(&dict->chapters[chapters::expressions]));
}

TEST_F(Colleagues, SaveAtTheSameMoment)
{
    const pid_t colleague = fork();
    if (colleague == 0) {
        VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE);
        usleep(300'000);
        VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK);
        _exit(0);
    }
    // The save must not begin before the colleague has the lock, or there would be nothing to wait
    // for.
    while (!std::filesystem::exists(folder / "db/VN_DB_LOCK__"))
        usleep(1000);
    ++bowl->renderMode;
    EXPECT_TRUE(saveHere());
    EXPECT_TRUE(user.asked.empty()) << "he only waits";
    // Collects the child, which has long given back the lock.
    waitpid(colleague, nullptr, 0);
}

// Without its prefix, the object has the name of another one in the database.
TEST_F(Colleagues, GetAroundANameWithoutItsPrefix)
{
    using namespace dialogs;
    // Saving the tree as "town-tree1" now meets a foreign file and leads to the question about the
    // name.
    std::filesystem::copy_file(folder / "db/MODELS/town-ball1.1-0.hrc",
                               folder / "db/MODELS/town-tree1.1-0.hrc");
    show("tree");
    // The second dialog opens after the answer "Rename". There the prefix is emptied, so the file
    // is called "oak" instead of "town-oak".
    user.dialogs = {
        {{save_scene::SAVE}},
        {DialogUser::typed(save::PREFIX, ""), DialogUser::typed(save::NAME, "oak"), {save::SAVE}}};
    user.answers = {0}; // "Rename"
    VN_dialogSaveInDatabase(/*wholeScene=*/1, -1);
    EXPECT_EQ(1u, user.asked.size());
    EXPECT_TRUE(std::filesystem::exists(folder / "db/MODELS/oak.1-0.hrc")) << filesOf("db/MODELS");
}

// Programs can't ask, so they wait only for new locks. An old lock is ignored, and stays until a user removes it.
TEST_F(Colleagues, WaitAsProgramsOnlyForALockThatIsNew)
{
    VN_standaloneRenderer = 1;
    const std::filesystem::path lock = folder / "db/VN_DB_LOCK__";
    for (const bool isNew : {true, false}) {
        std::ofstream(lock) << "somebody";
        // One minute counts as old here. The lock in the other round has just been written.
        if (!isNew)
            std::filesystem::last_write_time(lock, std::filesystem::file_time_type::clock::now() -
                                                       std::chrono::minutes(1));
        const pid_t colleague = fork();
        if (colleague == 0) {
            // A new lock goes away after 0.3 seconds, as if its owner had finished. In the other
            // round nobody removes it, so a program that waited for that would not come to an end.
            usleep(300'000);
            if (isNew)
                std::filesystem::remove(lock);
            _exit(0);
        }
        LockWhenWriting own(db);
        std::string holder;
        EXPECT_TRUE(vn_planUnderLock(db, [&] {
            // Shows who has the lock during the plan. After waiting it is this program, whereas
            // the old lock still contains "somebody".
            holder = read("db/VN_DB_LOCK__");
            return true;
        }));
        own.end();
        EXPECT_EQ(isNew, holder != "somebody") << holder;
        // end() may remove only the program's own lock, so the old one must still be there.
        EXPECT_EQ(!isNew, std::filesystem::exists(lock));
        waitpid(colleague, nullptr, 0);
    }
    VN_standaloneRenderer = 0;
}

TEST_F(Colleagues, SaveWhileOneReadsThatTheDiskIsFull)
{
    ++bowl->renderMode;
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full = {150, usual.rlim_max}; // enough for the lock
    // With the default action, the first write beyond the limit would end the test. Ignored, it
    // makes the write fail, which the save has to report.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    int notices = 0;
    saveHereWhile([&] {
        ++notices;
        // A child inherits the limit, so it must be lifted before the colleague is forked, or his
        // save would fail as well.
        setrlimit(RLIMIT_FSIZE, &usual);
        colleagueChanges("ball", /*byProgram=*/true);
    });
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(1, notices);
    // town.2-0 is the colleague's version with a new ball and the old bowl. The failed save has
    // thus neither used up the number nor left its bowl in the scene.
    EXPECT_EQ("21", partsOf("town.2-0"));
}

// ---- Several accounts

class Team : public SavedScene
{
  protected:
    struct Account {
        uid_t user;
        gid_t group;
    };
    // Anna and Bert have different users but share the group 70000. The stranger is in neither.
    // The numbers need no entry in the system's list of accounts.
    static constexpr Account anna = {70001, 70000}, bert = {70002, 70000}, stranger = {70003, 70003};

    // Makes a folder that the members of the team can write into and others can reach.
    std::filesystem::path makeTeamFolder(const std::string &name)
    {
        namespace fs = std::filesystem;
        const fs::path made = folder / name;
        fs::create_directory(made);
        EXPECT_TRUE(geteuid() != 0 || chown(made.c_str(), uid_t(-1), anna.group) == 0);
        // With the set-group-ID bit, whatever is created inside gets the group of the folder
        // instead of that of its creator. Otherwise the members could lose access to each other's
        // files.
        EXPECT_EQ(0, chmod(made.c_str(), 02775));
        // Another account needs the right to pass through each folder above, so it is added from
        // the test's folder upwards until the root is reached.
        for (fs::path above = folder; geteuid() == 0 && above != fs::temp_directory_path().root_path();
             above = above.parent_path())
            fs::permissions(above, fs::perms::others_exec, fs::perm_options::add);
        return made;
    }

    // Does the work as another account. That needs root; otherwise all accounts are the same user.
    template <class Work>
    static bool does(const Account &who, int mask, Work work)
    {
        const pid_t person = fork();
        if (person == 0) {
            umask(mode_t(mask));
            // The order matters: the additional groups go first, then the group, then the user.
            // Once the process is no longer root, it could not change its groups any more.
            if (geteuid() == 0 &&
                (setgroups(0, nullptr) != 0 || setresgid(who.group, who.group, who.group) != 0 ||
                 setresuid(who.user, who.user, who.user) != 0))
                _exit(8);
            _exit(work() ? 0 : 7);
        }
        int status = 1;
        waitpid(person, &status, 0);
        // Status 8 means that the account could not be changed, and a process ended by a signal
        // has no exit status. Both are failures of the test, while 7 just makes this return false,
        // which some callers expect.
        EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) != 8) << status;
        return status == 0;
    }

    bool changesAll(VN_DbInfo *where, const char *scene)
    {
        clearScene();
        // Both models are needed. If one could not be read, the account has no business saving,
        // and the result is false.
        if (!load(where, scene) || models.size() != 2)
            return false;
        for (__VN_Model *model : models)
            ++model->renderMode;
        return save(where);
    }
};

TEST_F(Team, SavesOneSceneInTurns)
{
    // With mask 022 new files can't be written by the group, with 002 they can. Saving in turns
    // must work either way. The folder names contain the mask as a decimal number, "team18" and
    // "team2".
    for (const int mask : {022, 002}) {
        SCOPED_TRACE(testing::Message() << "mask " << std::oct << mask);
        const std::string name = "team" + std::to_string(mask) + "/db";
        makeTeamFolder("team" + std::to_string(mask));
        // The parent creates the database, so it needs the same mask as the accounts for the
        // moment.
        const mode_t former = umask(mode_t(mask));
        VN_DbInfo *shared = makeDatabase(name.c_str());
        umask(former);
        ASSERT_TRUE(does(anna, mask, [&] {
            show("ball");
            show("floor");
            nameScene("town");
            if (!save(shared) ||
                VN_dbCheckCreateShareSubdir(shared, &dict->chapters[chapter(VN_CHAP_MODELS)]) < 0)
                return false;
            const std::filesystem::path models = folder / name / "MODELS";
            // From here on the floor is a shared file that belongs to Anna. Bert has to replace it
            // although he isn't its owner.
            std::filesystem::rename(models / "town-floor1.1-0.hrc", models / "SHARE/town-floor1.1-0.hrc");
            return true;
        }));
        const std::string floor = name + "/MODELS/SHARE/town-floor1.1-0.hrc", first = read(floor.c_str());
        EXPECT_TRUE(does(bert, mask, [&] { return changesAll(shared, "town.1-0"); }));
        const std::string second = read(floor.c_str());
        EXPECT_NE(first, second);
        EXPECT_TRUE(does(anna, mask, [&] { return changesAll(shared, "town.2-0"); }));
        EXPECT_NE(second, read(floor.c_str()));
        // Anna's second save must have kept Bert's floor, so the .bak file has changed its owner
        // as well.
        EXPECT_EQ(second, read((name + "/MODELS/SHARE/town-floor1.1-0.bak").c_str()));

        // Users outside the team can read what is public. Without root, all are the same user, so writing is forbidden
        // for everyone.
        if (geteuid() != 0)
            for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
                if (entry.is_directory())
                    chmod(entry.path().c_str(), 0555);
        EXPECT_TRUE(does(stranger, mask, [&] {
            clearScene();
            return load(shared, "town.3-0") && models.size() == 2;
        }));
        // The stranger may load but not save, and the failed attempt must leave no town.4-0
        // behind.
        EXPECT_FALSE(does(stranger, mask, [&] { return changesAll(shared, "town.3-0"); }));
        EXPECT_EQ("town.1-0.dsc town.2-0.dsc town.3-0.dsc", filesOf((name + "/SCENES").c_str()));
        // Gives back the right to write, without which the folders could not be emptied.
        if (geteuid() != 0)
            for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
                if (entry.is_directory())
                    chmod(entry.path().c_str(), 0755);
    }
}

// All users must get back their own scene, whichever of them saved last.
TEST_F(Team, BacksUpIntoOneDatabase)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs several accounts";
    // With mask 077 nobody else can enter or read what an account creates, so the accounts can't
    // look into each other's copies. With 002 the group may do everything.
    for (const int mask : {077, 002}) {
        SCOPED_TRACE(testing::Message() << "mask " << std::oct << mask);
        const std::string team = "backups" + std::to_string(mask);
        makeTeamFolder(team);
        VN_DbInfo *shared = makeDatabase((team + "/BACKUP").c_str());
        // The database was made with the path as its name, but autosaving looks for one called
        // "BACKUP". The comma expression frees the old name before the copy takes its place.
        shared->name = (free(shared->name), strdup("BACKUP"));
        // Gives all that was created to the group, and the following lines allow the group to
        // write. Mask and creator thus don't matter for the database itself, only for what the
        // accounts add.
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / team))
            ASSERT_EQ(0, lchown(entry.path().c_str(), uid_t(-1), anna.group));
        for (const auto &entry : std::filesystem::directory_iterator(folder / team / "BACKUP"))
            std::filesystem::permissions(entry, std::filesystem::perms(0775));
        std::filesystem::permissions(folder / team / "BACKUP", std::filesystem::perms(0775));

        const auto backUp = [&](const char *login, const char *scene) {
            clearScene();
            show("ball");
            nameScene(scene);
            // These settings are made in the child, so they end with it, and the next account
            // starts from the parent's state.
            VN_username = strdup(login);
            VN_backupActive = 1;
            // A last save at 0 lies so far back that one is due.
            VN_autosavetime = 0;
            vn_autosaveWhenDue();
            return true;
        };
        // In the second round both find copies from the first one. Each must replace its own, even
        // though the other account was the last to save.
        for (int round = 0; round < 2; ++round) {
            EXPECT_TRUE(does(anna, mask, [&] { return backUp("anna", "town"); }));
            EXPECT_TRUE(does(bert, mask, [&] { return backUp("bert", "village"); }));
        }
        // Anna came first and has BACKUP. Bert found her copy there and got a database beside it
        // that carries his name.
        EXPECT_EQ("BACKUP BACKUP_of_bert", filesOf(team.c_str()));
        EXPECT_EQ("town.1-0.dsc", filesOf((team + "/BACKUP/SCENES").c_str()));
        EXPECT_EQ("village.1-0.dsc", filesOf((team + "/BACKUP_of_bert/SCENES").c_str()));
        // Removes the entry, so that in the next round there aren't two databases called BACKUP.
        // The files are left.
        VN_dbDatabaseDelete(&VN_dbdir, shared, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            nullptr);
    }
}

// Pictures have no versions. A picture can be replaced after a question, unless its owner has locked it.
TEST_F(Team, ReplacesPicturesOfEachOther)
{
    const std::filesystem::path ball = makeTeamFolder("pictures") / "ball";
    // Writes a new picture to the same place each time. The extension .pic is added by the
    // function that writes it.
    const auto paint = [&] {
        vn_PaintClip clip;
        clip.picture = vn_paintPictureTake(VN_PictureRGBAAllocate(2, 2));
        return vn_paintClipWrite(clip, ball);
    };
    EXPECT_TRUE(does(anna, 022, paint));
    EXPECT_TRUE(does(bert, 022, paint));
    // The owner of a picture locks it by making it read-only. The folder can still be written, so
    // the file could be replaced by renaming another one over it. Saving must look at the
    // permissions of the file itself.
    chmod((ball.string() + ".pic").c_str(), 0444);
    EXPECT_FALSE(does(anna, 022, paint));
}

// The database contains one copy of the studio's logo, which belongs to the first user who chose it. Others must be
// able to use it.
TEST_F(Team, ChoosesPicturesThatAColleagueHasUsed)
{
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    for (const int mask : {022, 002}) {
        SCOPED_TRACE(testing::Message() << "mask " << std::oct << mask);
        const std::filesystem::path team = makeTeamFolder("logos" + std::to_string(mask)), db = team / "db";
        const mode_t former = umask(mode_t(mask));
        VN_pDbiout = makeDatabase(std::filesystem::relative(db, folder).c_str());
        umask(former);
        const auto draw = [&](const char *file, uint32_t colour) {
            EXPECT_TRUE(writePng((team / file).c_str(), 1, 1, &colour));
            // The sources must be readable for all accounts, whatever the mask is, since the test
            // is about the copies.
            EXPECT_EQ(0, chmod((team / file).c_str(), 0644));
        };
        // Succeeds if the account is given the path of the expected copy in the database, whether
        // that was made now or was already there.
        const auto chooses = [&](const Account &who, const char *file, const std::string &copy) {
            return does(who, mask, [&] {
                return vn_pictureInOwnFormat(team / file, /*isNumbered=*/true) ==
                       (db / "PICTURES" / copy).string();
            });
        };
        // Takes the state of each copy, so that two calls can be compared. Equal results mean that
        // no file was added, removed or written in between.
        const auto states = [&] {
            std::map<std::string, uint64_t> result;
            for (const auto &file : std::filesystem::directory_iterator(db / "PICTURES"))
                result[file.path().filename()] = vn_fileState(file.path());
            return result;
        };
        for (const char *file : {"tiles.png", "walk.1.png", "walk.2.png"})
            draw(file, 0xff0000ff);
        EXPECT_TRUE(chooses(anna, "tiles.png", "tiles"));
        // Anna chooses just one picture of the numbered sequence.
        EXPECT_TRUE(chooses(anna, "walk.1.png", "walk.1"));

        const std::map<std::string, uint64_t> before = states();
        EXPECT_TRUE(chooses(bert, "tiles.png", "tiles"));
        // Bert's choice of the second picture must change nothing. So the copy of walk.2.png was
        // already made when Anna chose the first one.
        EXPECT_TRUE(chooses(bert, "walk.2.png", "walk.2"));
        EXPECT_EQ(before, states());

        // Two of the sources now have another colour, so their old copies no longer fit. They
        // belong to Anna, and Bert must get copies under new names.
        draw("tiles.png", 0xff00ff00);
        draw("walk.2.png", 0xff00ff00);
        EXPECT_TRUE(chooses(bert, "tiles.png", "tiles_1"));
        // The sequence gets a new name as a whole, even for walk.1.png, which hasn't changed. The
        // "_1" goes before the number, so that the copies still form a sequence.
        EXPECT_TRUE(chooses(bert, "walk.1.png", "walk_1.1"));
        VN_pDbiout = nullptr;
    }
}

} // namespace
