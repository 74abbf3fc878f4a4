#include <grp.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <optional>

#include "core/database/autosave.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/saved_state.h"
#include "core/database/scene_files.h"
#include "core/picture/picture.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/question_of_three.h"
#include "dialogs/save.h"
#include "dialogs/save_scene.h"
#include "editor/database/scenefile.h"
#include "editor/paint/clips.h"
#include "editor/ui/dialog.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace
{

std::string told;

// Two people have the same scene open, a ball and a bowl on a floor. One of them is this process.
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
        ASSERT_TRUE(saveHere());
        told = "";
        VN_statusSetHandler([](int, const char *text) { told += text; });
    }

    void TearDown() override
    {
        VN_statusSetHandler(nullptr);
        VN_pDbiout = VN_pDbiin = nullptr;
        SavedScene::TearDown();
    }

    // By the command. Whether it was saved, which the questions may have kept
    bool saveHere(std::deque<int> answers = {}, const std::string &newName = "")
    {
        using namespace dialogs;
        const std::string before = filesOf("db/SCENES");
        user.dialogs = {{{save_scene::SAVE}}};
        if (!newName.empty())
            user.dialogs.push_back({{save::SAVE, -1, newName, save::NAME}});
        user.answers = std::move(answers);
        user.asked.clear();
        VN_dialogSaveInDatabase(1, -1);
        return filesOf("db/SCENES") != before;
    }

    // By the command; others act at each question and notice, whose last button he presses then.
    void saveHereWhile(const std::function<void()> &othersAct)
    {
        const auto act = [&]() -> std::vector<gl::Step> {
            const __VN_Dialog &shown = *vn_dialogsShown().back();
            int button = dialogs::save_scene::SAVE;
            if (vn_isQuestion(shown.number)) {
                EXPECT_FALSE(std::filesystem::exists(folder / "db/VN_DB_LOCK__"));
                othersAct();
                button = 0;
                while (shown.items[button].type == VN_ITEM_BUTTON)
                    ++button;
            }
            const VN_Scroll &item = shown.items[button - 1];
            return {gl::pointer((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2), gl::press(gl::LEFTMOUSE),
                    gl::release(gl::LEFTMOUSE)};
        };
        gl::seat(gl::Person{[] { return true; }, act});
        VN_dialogSaveInDatabase(1, -1);
    }

    bool saveByProgram()
    {
        VN_standaloneRenderer = 1;
        const int saved = save(db);
        VN_standaloneRenderer = 0;
        return saved == 1;
    }

    // He opens the latest version, changes that model as nobody did before, and saves.
    void colleagueChanges(const std::string &name, bool byProgram = false)
    {
        ++changes;
        const pid_t colleague = fork();
        if (colleague == 0) {
            VN_standaloneRenderer = 1;
            clearScene();
            const std::string latest = VN_findSceneFile(db->path, "town");
            bool isChanged = false;
            if (load(db, latest.substr(0, latest.rfind('.')).c_str()))
                for (__VN_Model *model : models)
                    if (elemOf(model)->listNode->name == name + "1") {
                        model->renderMode += 10 * changes;
                        isChanged = true;
                    }
            VN_standaloneRenderer = byProgram;
            const bool isSaved = isChanged && save(db);
            LockWhenWriting::giveBack(); // of the save in which this process began
            _exit(isSaved ? 0 : 7);
        }
        int status = 1;
        waitpid(colleague, &status, 0);
        ASSERT_EQ(0, status);
    }

    void shareFloor()
    {
        std::filesystem::create_directory(folder / "db/MODELS/SHARE");
        std::filesystem::rename(folder / "db/MODELS/town-floor1.1-0.hrc",
                                folder / "db/MODELS/SHARE/town-floor1.1-0.hrc");
    }

    std::string sharedFloor() const { return read("db/MODELS/SHARE/town-floor1.1-0.hrc"); }

    // Versions of ball and bowl in a scene
    std::string partsOf(const char *scene)
    {
        const std::string text = read((std::string("db/SCENES/") + scene + ".dsc").c_str());
        std::string parts;
        for (const std::string part : {"town-ball1.", "town-bowl1."})
            if (const size_t found = text.find(part); found != text.npos)
                parts += text[found + part.size()];
        return parts;
    }

    static std::string preselected()
    {
        const __VN_Dialog *question = VN_dialogGet(dialogs::question_of_three::DIALOG);
        return DialogUser::textOf(question->items[question->defaultItem - 1]);
    }

    DatabaseUser user;
    int changes = 0;
    __VN_Model *ball = nullptr, *bowl = nullptr, *floor = nullptr;
};

TEST_F(Colleagues, AreAskedBeforeTheyFollowAnotherOnesVersion)
{
    ++bowl->renderMode;
    ASSERT_TRUE(saveHere());
    EXPECT_TRUE(user.asked.empty()) << "nobody else was there";

    colleagueChanges("ball");
    ++bowl->renderMode;
    enum { CANCEL, NEW_NAME, SAVE };
    EXPECT_FALSE(saveHere({CANCEL}));
    ASSERT_EQ(1u, user.asked.size());
    const std::string question = std::string("town was saved by ") + VN_username + " at ";
    EXPECT_EQ(question, user.asked[0].substr(0, question.size()));
    EXPECT_EQ("Cancel", preselected());
    EXPECT_EQ("22", partsOf("town.3-0"));

    EXPECT_TRUE(saveHere({NEW_NAME}, "village"));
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
        EXPECT_TRUE(saveHere({2}));
        EXPECT_EQ(1u, user.asked.size());
        ++bowl->renderMode;
        EXPECT_TRUE(saveHere());
        EXPECT_TRUE(user.asked.empty()) << "until another one comes";
    }
}

// A program saves as if it were alone, and hears whose work it has passed over.
TEST_F(Colleagues, AreToldOfByPrograms)
{
    ++bowl->renderMode;
    EXPECT_TRUE(saveByProgram());
    EXPECT_EQ("", told);
    colleagueChanges("ball");
    ++bowl->renderMode;
    EXPECT_TRUE(saveByProgram());
    EXPECT_TRUE(user.asked.empty());
    EXPECT_EQ(std::string("town.3-0 was saved by ") + VN_username, told.substr(0, told.find(" at ")));
    EXPECT_NE(told.find("isn't in town.4-0"), std::string::npos) << told;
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
    for (const auto &[what, changesFloor, byProgram, answers, isSaved, isReplaced] : cases) {
        SCOPED_TRACE(what);
        colleagueChanges("floor");
        const std::string his = sharedFloor();
        ++bowl->renderMode;
        floor->renderMode += changesFloor;
        EXPECT_EQ(isSaved, byProgram ? saveByProgram() : saveHere(answers));
        EXPECT_EQ(byProgram ? 0 : answers.size(), byProgram ? 0 : user.asked.size());
        EXPECT_EQ(isReplaced, sharedFloor() != his);
        EXPECT_EQ(isReplaced, his == read("db/MODELS/SHARE/town-floor1.1-0.bak"));
    }
}

// It writes all that it has loaded, since nobody notes what programs change.
TEST_F(Colleagues, KeepSharedModelsThatAProgramHasOnlyLoaded)
{
    shareFloor();
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    colleagueChanges("floor", true);
    const std::string his = sharedFloor();
    const std::string first = read("db/MODELS/SHARE/town-floor1.1-0.bak");
    vn_savedState(dict).digest.reset();
    ASSERT_TRUE(saveByProgram());
    EXPECT_EQ(his, sharedFloor());

    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    vn_savedState(dict).digest.reset();
    ASSERT_TRUE(saveByProgram());
    EXPECT_EQ(his, sharedFloor());
    EXPECT_EQ(first, read("db/MODELS/SHARE/town-floor1.1-0.bak")) << "the older one is still of use";
}

// While the user thinks, others save: they aren't kept waiting, and he is asked about them, too.
TEST_F(Colleagues, SaveWhileOneIsAsked)
{
    colleagueChanges("ball");
    ++bowl->renderMode;
    int questions = 0;
    saveHereWhile([&] {
        if (++questions == 1)
            colleagueChanges("bowl", true);
    });
    EXPECT_EQ(2, questions);
    EXPECT_EQ("town.1-0.dsc town.2-0.dsc town.3-0.dsc town.4-0.dsc", filesOf("db/SCENES"));
}

TEST_F(Colleagues, SaveAtTheSameMoment)
{
    const pid_t colleague = fork();
    if (colleague == 0) {
        std::optional<WriteLock> lock(db);
        usleep(300'000);
        lock.reset();
        _exit(0);
    }
    while (!std::filesystem::exists(folder / "db/VN_DB_LOCK__"))
        usleep(1000);
    ++bowl->renderMode;
    EXPECT_TRUE(saveHere());
    EXPECT_TRUE(user.asked.empty()) << "he only waits";
    waitpid(colleague, nullptr, 0);
}

TEST_F(Colleagues, SaveWhileOneReadsThatTheDiskIsFull)
{
    ++bowl->renderMode;
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full = {150, usual.rlim_max}; // has room for the lock
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    int notices = 0;
    saveHereWhile([&] {
        ++notices;
        setrlimit(RLIMIT_FSIZE, &usual);
        colleagueChanges("ball", true);
    });
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(1, notices);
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
    static constexpr Account anna = {70001, 70000}, bert = {70002, 70000}, stranger = {70003, 70003};

    // Others may go through the folders of the test to that of the team.
    std::filesystem::path makeTeamFolder(const std::string &name)
    {
        namespace fs = std::filesystem;
        const fs::path made = folder / name;
        fs::create_directory(made);
        EXPECT_TRUE(geteuid() != 0 || chown(made.c_str(), uid_t(-1), anna.group) == 0);
        EXPECT_EQ(0, chmod(made.c_str(), 02775));
        for (fs::path above = folder; geteuid() == 0 && above != fs::temp_directory_path().root_path();
             above = above.parent_path())
            fs::permissions(above, fs::perms::others_exec, fs::perm_options::add);
        return made;
    }

    // Whose name nobody can take without being root: then all are one user
    template <class Work>
    static bool does(const Account &who, int mask, Work work)
    {
        const pid_t person = fork();
        if (person == 0) {
            umask(mode_t(mask));
            if (geteuid() == 0 &&
                (setgroups(0, nullptr) != 0 || setresgid(who.group, who.group, who.group) != 0 ||
                 setresuid(who.user, who.user, who.user) != 0))
                _exit(8);
            _exit(work() ? 0 : 7);
        }
        int status = 1;
        waitpid(person, &status, 0);
        EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) != 8) << status;
        return status == 0;
    }

    bool changesAll(VN_DbInfo *where, const char *scene)
    {
        clearScene();
        if (!load(where, scene) || models.size() != 2)
            return false;
        for (__VN_Model *model : models)
            ++model->renderMode;
        return save(where) == 1;
    }
};

TEST_F(Team, SavesOneSceneInTurns)
{
    for (const int mask : {022, 002}) {
        SCOPED_TRACE(testing::Message() << "mask " << std::oct << mask);
        const std::string name = "team" + std::to_string(mask) + "/db";
        makeTeamFolder("team" + std::to_string(mask));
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
            std::filesystem::rename(models / "town-floor1.1-0.hrc", models / "SHARE/town-floor1.1-0.hrc");
            return true;
        }));
        const std::string floor = name + "/MODELS/SHARE/town-floor1.1-0.hrc", first = read(floor.c_str());
        EXPECT_TRUE(does(bert, mask, [&] { return changesAll(shared, "town.1-0"); }));
        const std::string second = read(floor.c_str());
        EXPECT_NE(first, second);
        EXPECT_TRUE(does(anna, mask, [&] { return changesAll(shared, "town.2-0"); }));
        EXPECT_NE(second, read(floor.c_str()));
        EXPECT_EQ(second, read((name + "/MODELS/SHARE/town-floor1.1-0.bak").c_str()));

        // Who is no member reads what everybody may read. Where all are one user, nobody may write.
        if (geteuid() != 0)
            for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
                if (entry.is_directory())
                    chmod(entry.path().c_str(), 0555);
        EXPECT_TRUE(does(stranger, mask, [&] {
            clearScene();
            return load(shared, "town.3-0") == 1 && models.size() == 2;
        }));
        EXPECT_FALSE(does(stranger, mask, [&] { return changesAll(shared, "town.3-0"); }));
        EXPECT_EQ("town.1-0.dsc town.2-0.dsc town.3-0.dsc", filesOf((name + "/SCENES").c_str()));
        if (geteuid() != 0)
            for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
                if (entry.is_directory())
                    chmod(entry.path().c_str(), 0755);
    }
}

// Each has the scene that he was at, whoever comes last.
TEST_F(Team, BacksUpIntoOneDatabase)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "needs several accounts";
    for (const int mask : {077, 002}) {
        SCOPED_TRACE(testing::Message() << "mask " << std::oct << mask);
        const std::string team = "backups" + std::to_string(mask);
        makeTeamFolder(team);
        VN_DbInfo *shared = makeDatabase((team + "/BACKUP").c_str());
        shared->name = (free(shared->name), strdup("BACKUP"));
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / team))
            ASSERT_EQ(0, lchown(entry.path().c_str(), uid_t(-1), anna.group));
        for (const auto &entry : std::filesystem::directory_iterator(folder / team / "BACKUP"))
            std::filesystem::permissions(entry, std::filesystem::perms(0775));
        std::filesystem::permissions(folder / team / "BACKUP", std::filesystem::perms(0775));

        const auto backUp = [&](const char *login, const char *scene) {
            clearScene();
            show("ball");
            nameScene(scene);
            VN_username = strdup(login);
            VN_backupActive = 1;
            VN_autosavetime = 0;
            vn_autosaveWhenDue();
            return true;
        };
        for (int round = 0; round < 2; ++round) {
            EXPECT_TRUE(does(anna, mask, [&] { return backUp("anna", "town"); }));
            EXPECT_TRUE(does(bert, mask, [&] { return backUp("bert", "village"); }));
        }
        EXPECT_EQ("BACKUP BACKUP_of_bert", filesOf(team.c_str()));
        EXPECT_EQ("town.1-0.dsc", filesOf((team + "/BACKUP/SCENES").c_str()));
        EXPECT_EQ("village.1-0.dsc", filesOf((team + "/BACKUP_of_bert/SCENES").c_str()));
        VN_dbDatabaseDelete(&VN_dbdir, shared, 0, 0, 0, nullptr);
    }
}

// Pictures have no versions: whoever agrees to replace one gets its place, unless its owner has locked it.
TEST_F(Team, ReplacesPicturesOfEachOther)
{
    const std::filesystem::path ball = makeTeamFolder("pictures") / "ball";
    const auto paint = [&] {
        vn_PaintClip clip;
        clip.picture = vn_paintTaken(VN_PictureRGBAAllocate(2, 2));
        return vn_paintClipWrite(clip, ball);
    };
    EXPECT_TRUE(does(anna, 022, paint));
    EXPECT_TRUE(does(bert, 022, paint));
    chmod((ball.string() + ".pic").c_str(), 0444);
    EXPECT_FALSE(does(anna, 022, paint));
}

} // namespace
