#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <functional>
#include <set>

#include "core/anim/fcurve_types.h"
#include "core/matter/light_types.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

// Replaces the system's function, so that the tests don't wait for a disk.
static std::function<void()> atSync;
extern "C" int syncfs(int) noexcept
{
    if (atSync)
        atSync();
    return 0;
}

namespace
{

class SceneSave : public SavedScene
{
  protected:
    void keepVersions(int count)
    {
        for (const char *kept : {"MODELS", "SCENES", "ANIMATION", "SETUP_VANT"}) {
            VN_dbSetChapter(db, kept);
            VN_dbfilepathBuild(db);
            VN_dbChapterSetNbVersions(db, kept, count);
        }
    }

    bool describes(const char *scene, const char *text)
    {
        return read((std::string("db/SCENES/") + scene + ".dsc").c_str()).find(text) != std::string::npos;
    }
};

TEST_F(SceneSave, WritesOnlyWhatChanged)
{
    __VN_Model *car = show("car");
    show("road");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("town-car1.1-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ(0, vn_elementOf(car)->isNew + vn_elementOf(car)->dirty + static_cast<int>(car->changed));

    car->renderMode = 2; // the change isn't marked
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_TRUE(describes("town.2-0", "town-car1.2-0 ROOT"));
    EXPECT_TRUE(describes("town.2-0", "town-road1.1-0 ROOT"));

    // Missing files are written even without a change, in this database and in others.
    std::filesystem::remove(folder / "db/MODELS/town-road1.1-0.hrc");
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    ASSERT_EQ(1, save(makeDatabase("other")));
    EXPECT_EQ("town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("other/MODELS"));
    ASSERT_EQ(1, save(db)); // back in the first database
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
}

// The scene API doesn't mark changes before it saves. And a mark alone isn't a change.
TEST_F(SceneSave, FindsTheChangesItself)
{
    __VN_Model *car = newModel("car"), *wheel = newModel("wheel", car), *road = show("road");
    VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    nameScene("town");
    ASSERT_EQ(1, save(db));

    wheel->renderMode = 2;
    ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                /*noNameCheck=*/0));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    vn_elementOf(wheel)->dirty = vn_elementOf(road)->dirty = 1;
    ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                /*noNameCheck=*/0));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.2-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
}

TEST_F(SceneSave, OfTheSelectionLeavesTheRestUnsaved)
{
    __VN_Model *car = show("car"), *road = show("road");
    show("wheel", car);
    nameScene("town");
    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    ASSERT_EQ(1, save(db, /*backup=*/false, /*selectedOnly=*/true));
    EXPECT_EQ("town-car1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_FALSE(describes("town.1-0", "road"));

    VN_findGlData(list, car, VN_GRAF_MODEL)->selected = VN_SELECTED_NOT;
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("town-car1.1-0.hrc town-road1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_EQ(VN_ELEM_SETTLED, vn_elementOf(road)->isNew);
}

// A backup has its own versions. If the scene took them over, its next description could name old files.
TEST_F(SceneSave, ABackupChangesNothingInTheScene)
{
    __VN_Model *car = show("car");
    nameScene("town");
    for (int i = 0; i < 3; ++i) {
        car->renderMode = i + 1;
        ASSERT_EQ(1, save(db));
    }
    car->renderMode = 0;
    car->changed = VN_CHANGED_NAME;
    VN_DbInfo *backup = makeDatabase("backup");
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(1, VN_dbSaveScene(backup, dict, /*backup=*/1, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                    /*noNameCheck=*/0));
    EXPECT_EQ("town-car1.3-0.hrc town-car1.4-0.hrc", filesOf("backup/MODELS"));
    EXPECT_STREQ("town-car1.3-0", vn_elementOf(car)->listNode->fullName);
    EXPECT_EQ(VN_CHANGED_NAME, car->changed);
    ASSERT_EQ(1, save(db));
    EXPECT_TRUE(describes("town.4-0", "town-car1.4-0"));
}

TEST_F(SceneSave, ThatTheUserCancelsWritesNothing)
{
    show("car");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    elem(VN_CHAP_SCENES, 0)->isNew = VN_ELEM_MADE;
    DatabaseUser user;
    user.answers = {3}; // Cancel All
    EXPECT_EQ(0, save(db));
    EXPECT_EQ("New SCENES town.1-0|exists in database...|Change Name or Save New Version?", user.asked.at(0));
    EXPECT_EQ("town.1-0.dsc", filesOf("db/SCENES"));
    EXPECT_EQ("town-car1.1-0.hrc", filesOf("db/MODELS"));
}

// Animation is saved last, when the models would already be written. Undo can make the animation of the scene's own
// models anew, which must not cause a question.
TEST_F(SceneSave, ThatTheUserCancelsAtTheAnimationWritesNothing)
{
    __VN_Model *car = show("car");
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 5);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const auto renew = [&] {
        const VN_ElemList &files = dict->chapters[chapters::animation];
        for (int i = 0; i < files.nbElems; ++i)
            files.elems[i]->isNew = VN_ELEM_MADE;
        ++car->renderMode;
    };
    DatabaseUser user;
    renew();
    EXPECT_EQ(1, save(db));
    EXPECT_TRUE(user.asked.empty());

    const std::string files = filesOf("db/SCENES") + filesOf("db/MODELS") + filesOf("db/ANIMATION");
    renew();
    vn_elementOf(car)->isNew = VN_ELEM_MADE;
    user.answers = {1, 3}; // "Save", "Cancel All"
    EXPECT_EQ(0, save(db));
    EXPECT_EQ(2u, user.asked.size());
    EXPECT_EQ(files, filesOf("db/SCENES") + filesOf("db/MODELS") + filesOf("db/ANIMATION"));
}

// All processes find the same next versions. Each must get its own, and its description must name the right files.
TEST_F(SceneSave, OfManyProcessesAtOnceLosesNone)
{
    __VN_Model *car = show("car");
    nameScene("town");
    keepVersions(99);
    ASSERT_EQ(1, save(db));

    int start[2];
    ASSERT_EQ(0, pipe(start));
    std::vector<pid_t> children;
    for (int i = 1; i <= 6; ++i) {
        children.push_back(fork());
        if (children.back() == 0) {
            close(start[1]);
            char none;
            const bool together = ::read(start[0], &none, 1) == 0;
            car->trans.x = float(i);
            car->changed = VN_CHANGED_GEOMETRY;
            _exit(together && save(db) ? 0 : 7);
        }
    }
    close(start[0]);
    close(start[1]);
    for (const pid_t child : children) {
        int status = 1;
        waitpid(child, &status, 0);
        EXPECT_EQ(0, status);
    }

    std::set<std::string> cars, named;
    for (int version = 1; version <= 7; ++version) {
        const std::string ending = "." + std::to_string(version) + "-0";
        cars.insert(read(("db/MODELS/town-car1" + ending + ".hrc").c_str()));
        const std::string description = read(("db/SCENES/town" + ending + ".dsc").c_str());
        const size_t car1 = description.find("town-car1.");
        named.insert(car1 == std::string::npos ? "" : description.substr(car1, strlen("town-car1.1-0")));
    }
    EXPECT_EQ(7u, cars.size());
    EXPECT_EQ(0u, cars.count(""));
    EXPECT_EQ(7u, named.size());
    EXPECT_EQ(0u, named.count(""));
}

// If the missing file comes back, both the older and the new scene must find it unchanged.
TEST_F(SceneSave, NeverPutsADefaultObjectInPlaceOfAMissingFile)
{
    __VN_Model *car = show("car");
    nameScene("town");
    for (int i = 0; i < 2; ++i) {
        ++car->renderMode;
        ASSERT_EQ(1, save(db));
    }
    std::filesystem::remove(folder / "db/MODELS/town-car1.2-0.hrc");
    clearScene();
    ASSERT_EQ(1, load(db, "town.2-0"));
    ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                /*noNameCheck=*/0));
    EXPECT_EQ("town-car1.1-0.hrc", filesOf("db/MODELS"));
    EXPECT_TRUE(describes("town.2-0", "town-car1.2-0"));

    const VN_ElemList &models = dict->chapters[chapters::models];
    ASSERT_EQ(1, VN_elemlistCountValidElems(&dict->chapters[chapters::models]));
    car = vn_modelOf(models.elems[0]);
    ++car->renderMode;
    car->changed = VN_CHANGED_MATERIALS;
    ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                /*noNameCheck=*/0));
    EXPECT_EQ("town-car1.1-0.hrc town-car1.3-0.hrc", filesOf("db/MODELS"));
}

TEST_F(SceneSave, GoesOnNamingWhatCannotBeReadButNotWhatIsGone)
{
    animate(show("ball"), VN_FCV_MODEL_TRANSLATION_X, 5);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const std::filesystem::path file = folder / "db/ANIMATION" / filesOf("db/ANIMATION");
    std::filesystem::remove(file);
    std::filesystem::create_symlink(file, file); // exists, but leads nowhere
    const auto isNamedAfterSave = [&](const char *former, const char *next) {
        clearScene();
        EXPECT_EQ(1, load(db, former));
        ++models.at(0)->renderMode;
        EXPECT_EQ(1, save(db));
        return read(next).find("ANIMATION") != std::string::npos;
    };
    EXPECT_TRUE(isNamedAfterSave("town.1-0", "db/SCENES/town.2-0.dsc"));
    std::filesystem::remove(file);
    EXPECT_FALSE(isNamedAfterSave("town.2-0", "db/SCENES/town.3-0.dsc"));
}

TEST_F(SceneSave, NeverPutsADefaultLightInPlaceOfAMissingFile)
{
    VN_newLight(VN_LIGHT_SPOT)->colour.red = 0.5f;
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const std::string file = filesOf("db/LIGHTS");
    ASSERT_TRUE(std::filesystem::remove(folder / "db/LIGHTS" / file)) << file;
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    ASSERT_EQ(1, save(db));
    EXPECT_EQ("", filesOf("db/LIGHTS"));

    const std::set<void *> lights = objectsOf(VN_CHAP_LIGHTS);
    ASSERT_EQ(1u, lights.size());
    static_cast<light *>(*lights.begin())->colour.red = 0.25f;
    ASSERT_EQ(1, save(db));
    EXPECT_NE("", filesOf("db/LIGHTS"));
    EXPECT_NE(file, filesOf("db/LIGHTS"));
}

// The power can fail at any time. So the description gets its final name only after its files are on disk, and old
// files are deleted only after that.
TEST_F(SceneSave, WaitsForTheDiskOnce)
{
    __VN_Model *car = show("car");
    nameScene("town");
    keepVersions(1);
    std::vector<std::string> there;
    atSync = [&] {
        there.emplace_back();
        for (const char *file : {"MODELS/town-car1.1-0.hrc", "MODELS/town-car1.3-0.hrc",
                                 "SCENES/town.2-0.dsc", "SCENES/town.3-0.dsc"})
            there.back() += exists(folder / "db" / file) ? '+' : '-';
    };
    for (int i = 0; i < 3; ++i) {
        ++car->renderMode;
        ASSERT_EQ(1, save(db));
    }
    EXPECT_EQ((std::vector<std::string>{"+---", "+---", "+++-"}), there);
    atSync();
    EXPECT_EQ("-+-+", there.back());
    atSync = nullptr;
}

// The database keeps only one version of each file, so a save may delete what the last scene needs. A limit on file
// sizes simulates a full disk. Without a signal handler, the process is killed at that write.
TEST_F(SceneSave, ThatFailsLeavesTheSceneBefore)
{
    __VN_Model *car = show("car");
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 5);
    nameScene("town");
    keepVersions(1);
    ASSERT_EQ(1, save(db));
    const std::string description = read("db/SCENES/town.1-0.dsc");
    const std::string model = read("db/MODELS/town-car1.1-0.hrc");
    const std::string animation = filesOf("db/ANIMATION");
    ASSERT_TRUE(!model.empty() && !animation.empty());

    auto saveWithin = [&](rlim_t size, bool killed) {
        ++car->renderMode;
        const pid_t child = fork();
        if (child == 0) {
            signal(SIGXFSZ, killed ? SIG_DFL : SIG_IGN);
            const rlimit limit = {size, size};
            setrlimit(RLIMIT_FSIZE, &limit);
            _exit(save(db) ? 0 : 7);
        }
        int status = 0;
        waitpid(child, &status, 0);
        return status;
    };

    const auto allFiles = [&] {
        std::set<std::string> files;
        for (const auto &file : std::filesystem::recursive_directory_iterator(folder / "db"))
            files.insert(file.path());
        return files;
    };
    int failed = 0;
    for (rlim_t size = 0; size < 4096; size = size * 3 / 2 + 16)
        for (const bool killed : {false, true}) {
            const std::set<std::string> before = allFiles();
            const int status = saveWithin(size, killed);
            if (!killed && WEXITSTATUS(status) == 7) {
                EXPECT_TRUE(std::ranges::includes(before, allFiles())) << size;
            }
            if (WIFEXITED(status) && WEXITSTATUS(status) == 0)
                continue; // all files are smaller
            EXPECT_TRUE(killed ? WIFSIGNALED(status) : WEXITSTATUS(status) == 7) << size;
            EXPECT_EQ(description, read("db/SCENES/town.1-0.dsc")) << size;
            EXPECT_EQ(model, read("db/MODELS/town-car1.1-0.hrc")) << size;
            EXPECT_TRUE(exists(folder / "db/ANIMATION" / animation.substr(0, animation.find(' ')))) << size;
            if (::testing::Test::HasFailure())
                return;
            ++failed;
        }
    EXPECT_GT(failed, 8);

    for (int i = 0; i < 2; ++i) // the files of the old scene are deleted with the next save
        ASSERT_EQ(0, saveWithin(1 << 20, false));
    EXPECT_EQ(std::string::npos, filesOf("db/MODELS").find("town-car1.1-0.hrc"));
    EXPECT_EQ("", read("db/SCENES/town.1-0.dsc"));
}

} // namespace
