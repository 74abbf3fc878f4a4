// Scenes and single elements are saved into databases and loaded again.

#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <set>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/particle.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/picture/png.h"
#include "core/system/latin.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/texture.h"
#include "sceneapi/types.h"
#include "sceneapi/updatelist.h"
#include "tests/built.h"
#include "tests/formula.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Adds the database `shots` and the scene `loaded` to what Databases provides. Tests save `other`,
// which has the roots car and ball and the wheel below the car, and load into `loaded`, so what
// comes from the files is kept apart from what was built in memory.
class SceneFiles : public Databases
{
  protected:
    // Makes a car with a wheel, and a ball, in a scene that isn't the current one.
    void SetUp() override
    {
        Databases::SetUp();
        models = chapters::models;
        shots = makeDatabase("shots");
        __VN_Model *car = VN_modelAllocate("car");
        VN_modelCreateParentship(car, VN_modelAllocate("wheel"));
        // Only the root is added; the wheel comes into the scene with it, as names() shows after a
        // load.
        add(other, car);
        add(other, VN_modelAllocate("ball"));
        ASSERT_EQ(0, QLN_sceneSetName(&other, "opening")); // so all elements are named "opening-..."
        ASSERT_EQ(0, QLN_sceneCreate(&loaded));
    }

    void TearDown() override
    {
        QLN_sceneDestroy(&loaded);
        Databases::TearDown();
    }

    QLN_Elem get(const char *name)
    {
        QLN_Elem el = {};
        // GoogleTest allows ASSERT_NE only in functions without a result, so after a missing
        // element the test goes on with the handle as it is.
        EXPECT_NE(nullptr,
                  QLN_elemGet(other.dictIndex, models, (std::string("opening-") + name).c_str(), &el));
        return el;
    }

    // In alphabetical order
    static std::string names(const QLN_Scene &scene)
    {
        // Names come with their versions, and a space follows even the last one, as in "truck.1-0
        // wheel.1-0 ". The set would hide a second model with the same name.
        std::set<std::string> names;
        QLN_Elem el;
        for (QLN_Elem *handle =
                 QLN_elemGetFirstInChap(scene.dictIndex, chapters::models, /*rootsOnly=*/0, &el);
             handle; handle = QLN_elemGetNextInChap(handle, /*rootsOnly=*/0, &el))
            names.insert(QLN_elemGetName(handle));

        std::string text;
        for (const std::string &name : names)
            text += name + " ";
        return text;
    }

    int countFiles(const char *folder) const
    {
        // Counts the entries directly in the folder, subfolders among them, but not what these
        // contain.
        const std::filesystem::directory_iterator files(path(folder));
        return int(std::distance(begin(files), end(files)));
    }

    int shots, models;
    QLN_Scene loaded;
};

TEST_F(SceneFiles, ASceneIsFoundWithAndWithoutVersionAndSuffix)
{
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    // The cone is only in the second version, so it tells which one was loaded.
    add(other, VN_modelAllocate("cone"));
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    ASSERT_TRUE(exists("shots/SCENES/opening.2-0.dsc"));

    const struct {
        const char *name;
        bool latest;
    } cases[] = {
        {"opening", true}, {"opening.dsc", true}, {"opening.1-0.dsc", false}, {"opening.1-0", false}};
    for (const auto &test : cases) {
        QLN_Scene scene;
        ASSERT_EQ(0, QLN_sceneCreate(&scene));
        EXPECT_EQ(0, QLN_sceneLoad(&shots, test.name, &scene)) << test.name << said();
        EXPECT_EQ(test.latest, names(scene).find("cone") != std::string::npos) << test.name << names(scene);
        QLN_sceneDestroy(&scene);
    }
}

// Users can sort scenes into folders below their chapter. The scenes must be found there by their names, and must stay
// there.
TEST_F(SceneFiles, AScenesFolderIsFoundAndKept)
{
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    const std::string folder = "shots/SCENES/fr\u00fcher";
    std::filesystem::create_directories(path(folder));
    // Only the description moves; the models stay in their chapter, and the scene must find them
    // from its new place.
    std::filesystem::rename(path("shots/SCENES/opening.1-0.dsc"), path(folder + "/opening.1-0.dsc"));
    for (const std::string name : {"opening", "opening.1-0", "fr\u00fcher/opening", "fr\u00fcher/opening.dsc",
                                   "fr\u00fcher/opening.1-0"}) {
        // Without this, the exact list of names below could contain models of the round before.
        ASSERT_EQ(0, QLN_sceneClear(&loaded));
        EXPECT_EQ(0, QLN_sceneLoad(&shots, name.c_str(), &loaded)) << name << said();
        EXPECT_EQ("opening-ball.1-0 opening-car.1-0 opening-wheel.1-0 ", names(loaded)) << name;
    }
    // A folder in the name is binding: the scene isn't taken from elsewhere when it isn't in that
    // folder.
    EXPECT_EQ(VN_ERR_READ_SCENE, QLN_sceneLoad(&shots, "later/opening.1-0", &loaded));

    // The cone is a change, so the save makes version 2-0, in the folder from which the scene was
    // loaded.
    add(loaded, VN_modelAllocate("cone"));
    EXPECT_EQ(0, QLN_sceneSave(&shots, &loaded)) << said();
    EXPECT_TRUE(exists(folder + "/opening.2-0.dsc"));
    EXPECT_EQ(0, QLN_sceneSaveAs(&shots, &loaded, "ending")) << said();
    EXPECT_TRUE(exists(folder + "/ending.1-0.dsc"));
    EXPECT_EQ(VN_ERR_FILE_EXISTS, QLN_sceneSaveAs(&shots, &loaded, "ending"));
    const int copy = makeDatabase("copy"); // has no such folder yet
    // The version goes on from the scene in memory, so the first file in this database is 2-0.
    EXPECT_EQ(0, QLN_sceneSave(&copy, &loaded)) << said();
    EXPECT_TRUE(exists("copy/SCENES/fr\u00fcher/opening.2-0.dsc"));
}

// No list would show such a scene.
TEST_F(SceneFiles, ASceneWithoutANameIsNotSaved)
{
    // Without suffix and version, nothing is left of these names.
    for (const char *name : {"", ".dsc", ".1-0.dsc", ".1-0"})
        EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneSaveAs(&shots, &other, name)) << name;
    for (const auto &file : std::filesystem::directory_iterator(path("shots/SCENES")))
        EXPECT_FALSE(file.path().string().ends_with(".dsc")) << file.path();
    char name[20];
    QLN_sceneGetName(&other, sizeof name, name);
    EXPECT_STREQ("opening", name);
}

// Names come in UTF-8 from shells, and in Latin-1 from dialogs.
TEST_F(SceneFiles, NamesOnDiskAreUtf8AndOlderOnesAreFound)
{
    // The folder and the scene have UTF-8 names, while the model and the material below get
    // Latin-1 bytes. Where char is signed, the letter 0xFF is -1, the same as EOF.
    const std::string name = "H\xc3\xa4user", scene = "Fr\xc3\xbch-Ha\xc3\xbf";
    const int database = makeDatabase(name.c_str());
    add(other, VN_modelAllocate("W\xfcrfel\xff"));
    qln_inScene(&other, [] {
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
        __VN_Material *paint = VN_materialAllocate();
        strcpy(paint->name, "Lack\xff");
        VN_graflistAddData(vn_currentGrafList(), paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        return 0;
    });
    ASSERT_EQ(0, QLN_sceneSaveAs(&database, &other, scene.c_str())) << said();
    EXPECT_TRUE(exists(name + "/SCENES/" + scene + ".1-0.dsc"));

    const auto loadAgain = [&] {
        // Takes the databases out of the list in memory but leaves their files, so that the load
        // has to read the names from the disk again.
        while (VN_dbdir.count > 0)
            VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                                /*writeList=*/0, nullptr);
        int result = 0;
        ASSERT_EQ(0, QLN_databaseLoad(path(name).c_str(), &result)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&loaded));
        ASSERT_EQ(0, QLN_sceneLoad(&result, scene.c_str(), &loaded)) << said();
        EXPECT_NE(std::string::npos, names(loaded).find("rfel")) << names(loaded);
        EXPECT_NE(std::string::npos, names(loaded).find("wheel"));
        QLN_Elem paint;
        ASSERT_TRUE(QLN_elemGetFirstInChap(loaded.dictIndex, chapters::materials, /*rootsOnly=*/0, &paint));
        EXPECT_TRUE(strstr(QLN_elemGetName(&paint), "Lack")) << QLN_elemGetName(&paint);
        EXPECT_EQ(std::string::npos, said().find("missing")) << said();
    };
    loadAgain();

    std::vector<std::filesystem::path> files = {path(name)};
    for (const auto &file : std::filesystem::recursive_directory_iterator(path(name)))
        files.push_back(file.path());
    int renamed = 0;
    for (size_t i = files.size(); i-- > 0;) { // the content of a folder before the folder itself
        // VN_latinFromUtf8 turns the two bytes c3 bc of an umlaut into the one byte fc.
        // VN_utf8FromLatin must leave a name alone that is UTF-8 already, or it would be encoded
        // twice.
        const std::string file = files[i].filename(), former = VN_latinFromUtf8(file);
        EXPECT_EQ(file, VN_utf8FromLatin(file));
        renamed += former != file;
        std::filesystem::rename(files[i], files[i].parent_path() / former);
    }
    // Unless some names have changed, the second load would prove nothing.
    EXPECT_GE(renamed, 3);
    loadAgain();
}

// When a scene is copied, this list tells which pictures belong to it.
TEST_F(SceneFiles, DescriptionsListThePicturesOfTheirTextures)
{
    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
    std::string before;
    // Both rounds use the same texture, so the second description must have "stone" and no longer
    // "wood".
    for (const std::string picture : {"wood", "stone"}) {
        write(picture + ".pic");
        ASSERT_EQ(0, QLN_texture2DSetPicName(&other, &texture, path(picture).c_str())) << said();
        ASSERT_EQ(0, QLN_sceneSaveAs(&shots, &other, ("of_" + picture).c_str())) << said();
        const std::string text = read("shots/SCENES/of_" + picture + ".1-0.dsc");
        EXPECT_NE(std::string::npos, text.find(path(picture) + " ;")) << text;
        if (!before.empty()) {
            EXPECT_EQ(std::string::npos, text.find(path(before) + " ;")) << text;
        }
        before = picture;
    }
}

TEST_F(SceneFiles, TexturesTakePicturesOfOtherPrograms)
{
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    const uint32_t pixel = 0xFF102030;
    ASSERT_TRUE(writePng(path("logo.png").c_str(), 1, 1, &pixel));
    // This file has the signature of a PNG and nothing behind it, so it starts like a picture but
    // has none.
    write("cut.png", "\x89PNG\r\n\x1a\n");
    int former, swapped;
    // `shots` becomes the input database, where the converted pictures go; `former` keeps the one
    // to swap back at the end.
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/0, &shots, &former, &swapped));

    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
    // After the cut file, the texture must still have the logo. The third round sets the logo
    // again and must use the existing copy instead of making "logo_1".
    for (const auto &[file, status] :
         {std::pair("logo.png", 0), {"cut.png", int(QLN_ERR_PICTURE)}, {"logo.png", 0}}) {
        char name[PATH_MAX] = "";
        EXPECT_EQ(status, QLN_texture2DSetPicName(&other, &texture, path(file).c_str())) << file;
        EXPECT_EQ(0, QLN_texture2DGetPicName(&other, &texture, sizeof name, name));
        EXPECT_EQ(path("shots/PICTURES/logo"), name) << file;
    }
    EXPECT_TRUE(std::filesystem::exists(path("shots/PICTURES/logo.pic")));
    EXPECT_FALSE(std::filesystem::exists(path("shots/PICTURES/logo_1.pic"))) << "it is the same picture";
    EXPECT_EQ(0, QLN_databaseSwap(/*input=*/0, &former, &shots, &swapped));
}

// So they are there for colleagues who open the scene.
TEST_F(SceneFiles, PicturesOfOtherProgramsGoIntoTheDatabaseOfTheScene)
{
    setenv("VN_IMAGE_PATH", built("3D/dso/vnl").c_str(), 1);
    const uint32_t pixel = 0xFF102030;
    int usual = makeDatabase("usual"), former, swapped; // the database of the user's list
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/0, &usual, &former, &swapped));
    // `other` belongs to `shots` by being saved there, and `loaded` by being loaded from there.
    // Both must count for more than the user's database.
    ASSERT_EQ(0, QLN_sceneSaveAs(&shots, &other, "saved")) << said();
    ASSERT_EQ(0, QLN_sceneLoad(&shots, "saved", &loaded)) << said();

    const auto copyOf = [&](const QLN_Scene &scene, const std::string &name) {
        EXPECT_TRUE(writePng(path(name + ".png").c_str(), 1, 1, &pixel));
        QLN_Elem texture;
        char copy[PATH_MAX] = "";
        EXPECT_EQ(0, QLN_texture2DCreate(&scene, &texture)) << said();
        EXPECT_EQ(0, QLN_texture2DSetPicName(&scene, &texture, path(name + ".png").c_str())) << said();
        EXPECT_EQ(0, QLN_texture2DGetPicName(&scene, &texture, sizeof copy, copy));
        return std::string(copy);
    };
    EXPECT_EQ(path("shots/PICTURES/logo"), copyOf(other, "logo"));
    EXPECT_EQ(path("shots/PICTURES/sign"), copyOf(loaded, "sign"));
    // Without its PICTURES folder the scene's database can't take the copy, so the user's database
    // gets it.
    std::filesystem::remove_all(path("shots/PICTURES"));
    EXPECT_EQ(path("usual/PICTURES/flag"), copyOf(loaded, "flag")) << "the next best";
    // The folder is back, so that the next result is due to the cleared scene alone.
    std::filesystem::create_directory(path("shots/PICTURES"));
    EXPECT_EQ(0, QLN_sceneClear(&loaded));
    EXPECT_EQ(path("usual/PICTURES/new"), copyOf(loaded, "new")) << "another scene, which has none yet";
    EXPECT_EQ(0, QLN_databaseSwap(/*input=*/0, &former, &usual, &swapped));
}

TEST_F(SceneFiles, ANameWithoutVersionMeansTheFirst)
{
    // The write, the read and the delete take "late" for "late.1-0". With force=1 the write
    // doesn't look for a free version, but would replace a description that has this one.
    ASSERT_EQ(0, QLN_dbSceneWrite(shots, other.dictIndex, "late", /*force=*/1, /*mode=*/1)) << said();
    EXPECT_TRUE(exists("shots/SCENES/late.1-0.dsc"));
    EXPECT_EQ(0, QLN_dbSceneRead(shots, loaded.dictIndex, "late")) << said();
    EXPECT_NE(std::string::npos, names(loaded).find("wheel"));
    EXPECT_EQ(0, QLN_dbSceneDelete(shots, "late", 1)) << said();
    EXPECT_FALSE(exists("shots/SCENES/late.1-0.dsc"));
}

// A lock that was left behind must not keep programs waiting.
TEST_F(SceneFiles, ProgramsThatWriteASceneAtOnceGetAVersionEach)
{
    // A lock file that is a minute old stands for one whose program has ended.
    write("shots/VN_DB_LOCK__");
    std::filesystem::last_write_time(path("shots/VN_DB_LOCK__"),
                                     std::filesystem::file_time_type::clock::now() - std::chrono::minutes(1));
    // Starts four processes that wait at a pipe, lets them go at once and returns how many had
    // success.
    const auto countWritten = [](const std::function<int()> &writeScene) {
        int start[2], written = 0;
        EXPECT_EQ(0, pipe(start));
        std::vector<pid_t> programs;
        for (int i = 0; i < 4; ++i) {
            programs.push_back(fork());
            if (programs.back() == 0) {
                // The read ends only when no process has the writing end open, so a child must
                // close its own copy, or it would wait for itself forever.
                close(start[1]);
                char none;
                const bool isTogether = ::read(start[0], &none, 1) == 0;
                // _exit leaves out the cleanup of the test program, which is the parent's
                // business. The result becomes the exit status, 0 for a scene that was written.
                _exit(isTogether ? writeScene() : -1);
            }
        }
        close(start[0]);
        // With the parent's writing end closed, read returns 0 in the children, and they start.
        close(start[1]);
        for (const pid_t program : programs) {
            int status = -1;
            waitpid(program, &status, 0);
            written += status == 0;
        }
        return written;
    };
    // Without force, writers that want the same name get the versions 1 to 4 rather than an error.
    EXPECT_EQ(4, countWritten([&] {
                  return QLN_dbSceneWrite(shots, other.dictIndex, "late", /*force=*/0, /*mode=*/0);
              }));
    for (const char *version : {"1", "2", "3", "4"})
        EXPECT_TRUE(exists(std::string("shots/SCENES/late.") + version + "-0.dsc")) << version;

    // How many succeed depends on the timing, so the test only asks that the folder grows by one
    // file for each success. `before` is counted first, as the variables of a declaration are
    // initialised in order.
    const int before = countFiles("shots/SCENES"),
              written = countWritten([&] { return QLN_sceneSaveAs(&shots, &other, "new"); });
    EXPECT_EQ(before + written, countFiles("shots/SCENES")) << "who comes too late for the name is refused";
}

TEST_F(SceneFiles, ALoadLeavesEverythingElseAsItWas)
{
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    // The test sets values that it can recognise, and looks at them after one load that worked and
    // one that failed.
    const TemporaryValue interactive(VN_standaloneRenderer, 0);
    VN_cusDsoSetRefreshFlag(3);
    VN_DbInfo *input = VN_pDbiin;

    EXPECT_EQ(0, QLN_sceneLoad(&shots, "opening", &loaded)) << said();
    EXPECT_EQ("opening-ball.1-0 opening-car.1-0 opening-wheel.1-0 ", names(loaded));
    EXPECT_EQ(VN_ERR_READ_SCENE, QLN_sceneLoad(&shots, "closing", &loaded));

    EXPECT_TRUE(isCurrent(own));
    EXPECT_EQ(0, VN_standaloneRenderer);
    EXPECT_EQ(3, VN_cusDsoGetRefreshFlag());
    EXPECT_EQ(input, VN_pDbiin);
    VN_cusDsoSetRefreshFlag(1);
}

// A truncated description would load as a smaller scene, which the next save would make the latest version.
TEST_F(SceneFiles, ADescriptionThatWasCutIsRefused)
{
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    const std::string original = read("shots/SCENES/opening.1-0.dsc");
    const std::string before = names(loaded);
    // Cuts to nothing, to half, and just before the last "EndOfENVIRONMENT", where only the end
    // mark and what follows it are lost.
    for (const size_t length : {size_t(0), original.size() / 2, original.rfind("EndOfENVIRONMENT")}) {
        write("shots/SCENES/opening.1-0.dsc", original.substr(0, length));
        EXPECT_EQ(VN_ERR_READ_SCENE, QLN_sceneLoad(&shots, "opening", &loaded)) << length;
        // A refused file must not leave some of its models behind.
        EXPECT_EQ(before, names(loaded));
    }
}

TEST_F(SceneFiles, SaveAsKeepsTheNameInMemory)
{
    ASSERT_EQ(0, QLN_sceneSaveAs(&shots, &other, "closing")) << said();
    EXPECT_TRUE(exists("shots/SCENES/closing.1-0.dsc"));
    char name[20];
    QLN_sceneGetName(&other, sizeof name, name);
    EXPECT_STREQ("opening", name);

    said().clear();
    // Here the version is part of the name, and the file with it exists from the save above.
    EXPECT_EQ(VN_ERR_FILE_EXISTS, QLN_sceneSaveAs(&shots, &other, "closing.1-0"));
    EXPECT_EQ("117 qln_saveAs(): File " + path("shots/SCENES/closing.1-0.dsc") + " already exists|", said());
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSaveAs(&shots, &other, "folder/closing"));
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSaveAs(nullptr, &other, "closing"));
}

// A program that only copies scenes doesn't have their settings in memory. The settings file must be copied with the
// next scene only.
TEST_F(SceneFiles, SettingsAreCarriedToTheNextDatabase)
{
    if (!VN_chnSetupDefault() || !VN_particleSetupDefault())
        GTEST_SKIP() << "settings of devices can't be written yet";

    const int props = makeDatabase("props");
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    const std::string setup = "shots/SETUP_VANT/opening.1-0.sts";
    ASSERT_TRUE(exists(setup));
    // The extra line marks the file: settings written anew would lack it, so equal contents prove
    // a copy.
    const std::string settings = read(setup) + "\n";
    write(setup, settings);

    ASSERT_EQ(0, QLN_dbSceneRead(shots, loaded.dictIndex, "opening.1-0")) << said();
    // The copy of the settings gets the name and version of the new scene, 4-0, not those of its
    // source.
    ASSERT_EQ(0, QLN_dbSceneWrite(props, loaded.dictIndex, "closing.4-0", /*force=*/1, /*mode=*/0)) << said();
    EXPECT_TRUE(exists("props/SCENES/closing.4-0.dsc"));
    EXPECT_EQ(settings, read("props/SETUP_VANT/closing.4-0.sts"));

    ASSERT_EQ(0, QLN_dbSceneWrite(props, loaded.dictIndex, "end", /*force=*/1, /*mode=*/0)) << said();
    EXPECT_TRUE(exists("props/SCENES/end.1-0.dsc"));
    EXPECT_NE(settings, read("props/SETUP_VANT/end.1-0.sts"));

    // A scene saved under its own name must refer to a new settings file, too.
    ASSERT_EQ(0, QLN_dbSceneRead(shots, loaded.dictIndex, "opening.1-0")) << said();
    // Force writes over the description 1-0, but a settings file 1-0 exists already, so the copy
    // becomes 2-0 and the description must name that one.
    ASSERT_EQ(0, QLN_dbSceneWrite(shots, loaded.dictIndex, "opening", /*force=*/1, /*mode=*/0)) << said();
    EXPECT_NE(std::string::npos, read("shots/SCENES/opening.1-0.dsc").find("opening.2-0"));
    EXPECT_EQ(settings, read("shots/SETUP_VANT/opening.2-0.sts"));
    EXPECT_TRUE(isCurrent(own));
}

// The files must contain the scene at its current frame, whatever time the client has evaluated.
TEST_F(SceneFiles, ASaveLeavesTheSceneAtTheTimeOfItsEvaluation)
{
    const QLN_Elem car = get("car");
    __VN_Model *model = nullptr;
    qln_inScene(&other, [&] {
        model = vn_modelOf(VN_elemdictGetElem(vn_currentDict(), models, car.elemid));
        // The curve goes from 0 to 10 within a second in a straight line, so the car's position is
        // 10 times the time: 5 at 0.5 s and 2 at 0.2 s.
        fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, model);
        for (const float seconds : {0.0f, 1.0f})
            VN_fcurveAddKey(
                curve, VN_fkeyCreate(seconds, 10 * seconds, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, vn_elementOf(model), models, model->elem);
        return 0;
    });
    ASSERT_EQ(0, QLN_updatelistGet(&other));
    ASSERT_EQ(0, QLN_updatelistEvalScene(&other, 0.5f));
    const int frame = VN_frameCurrent;
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    // Whatever the save did to write the current frame, the car must be back at 0.5 s afterwards,
    // and the frame number must be the same.
    EXPECT_FLOAT_EQ(5, model->gmat[3][0]);
    EXPECT_EQ(frame, VN_frameCurrent);

    // Only the evaluated time differs between the two saves, and that must not count as a change
    // of the models.
    ASSERT_EQ(0, QLN_updatelistEvalScene(&other, 0.2f));
    const int files = countFiles("shots/MODELS");
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    EXPECT_FLOAT_EQ(2, model->gmat[3][0]);
    EXPECT_EQ(files, countFiles("shots/MODELS")) << "nothing has changed";
}

// Elements without a prefix take the scene's name as their prefix. Here the ball would overwrite the file of the car.
TEST_F(SceneFiles, NoElementIsWrittenOverAnother)
{
    VN_ElemDict *dict = VN_elemDicts[other.dictIndex];
    const int ball =
        VN_elemdictFindElemByNameOnly(dict, models, nullptr, "ball", /*root=*/-1, /*loadedOnly=*/0);
    // In memory the names "car" and "opening-car" differ, but on disk both would be
    // opening-car.1-0.hrc.
    ASSERT_EQ(1, VN_elemdictChangeName(dict, models, VN_elemdictGetElem(dict, models, ball), nullptr, "car"));

    ASSERT_EQ(0, QLN_dbSceneWrite(shots, other.dictIndex, "opening", /*force=*/1, /*mode=*/0)) << said();
    EXPECT_TRUE(exists("shots/MODELS/opening-car.1-0.hrc"));
    EXPECT_TRUE(exists("shots/MODELS/opening-car_1.1-0.hrc"));
}

TEST_F(SceneFiles, ANamelessOrUnknownSceneIsNotWritten)
{
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT,
              QLN_dbSceneWrite(shots, other.dictIndex, nullptr, /*force=*/1, /*mode=*/0));
    // A negative index is a bad argument, while one just past the last dictionary, as used below,
    // is an unknown scene.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_dbSceneWrite(shots, -1, "closing", /*force=*/1, /*mode=*/0));
    EXPECT_EQ(VN_ERR_DATABASE, QLN_dbSceneWrite(99, other.dictIndex, "closing", /*force=*/1, /*mode=*/0));
    EXPECT_EQ(QLN_ERR_SCENE, QLN_dbSceneWrite(shots, VN_nbElemDicts, "closing", /*force=*/1, /*mode=*/0));
    EXPECT_FALSE(exists("shots/SCENES/closing.1-0.dsc"));
}

// On a full disk or in a read-only folder, the client must be told that the scene wasn't saved.
TEST_F(SceneFiles, ASaveThatFailsSaysSo)
{
    std::filesystem::remove_all(path("shots/MODELS"));
    // A file takes the place of the folder, so no model can be written below it. This works for
    // root, too, whom a read-only folder wouldn't stop.
    write("shots/MODELS");
    EXPECT_EQ(VN_ERR_WRITE_SCENE, QLN_sceneSave(&shots, &other));
    // The description must not appear when its models are missing, or the scene would look as if
    // it had been saved.
    EXPECT_FALSE(exists("shots/SCENES/opening.1-0.dsc"));
}

TEST_F(SceneFiles, OnlyRootsAreSavedByThemselves)
{
    const QLN_Elem wheel = get("wheel"), car = get("car");
    EXPECT_EQ(VN_ERR_WRITE_NON_ROOT, QLN_elementSave(&shots, &other, &wheel));
    EXPECT_EQ("50 QLN_elementSave() Cannot write non-root element opening-wheel.1-0|", said());
    EXPECT_FALSE(exists("shots/MODELS/opening-wheel.1-0.hrc"));
    EXPECT_EQ(0, QLN_elementSave(&shots, &other, &car)) << said();
    EXPECT_TRUE(exists("shots/MODELS/opening-car.1-0.hrc"));
    EXPECT_FALSE(exists("shots/MODELS/opening-ball.1-0.hrc"));
    EXPECT_EQ(VN_ERR_WRITE_NON_ROOT, QLN_dbElemWrite(shots, &wheel, 0));
    EXPECT_EQ(0, QLN_dbElemWrite(shots, &car, 0)) << said();
}

// Formulas have files of their own, and go on adding after a load.
TEST_F(SceneFiles, AModelIsSavedWithoutWhatFormulasAdd)
{
    const QLN_Elem car = get("car");
    // Two databases let the files have the same names, so that the name can't make a difference in
    // their contents.
    const int plain = makeDatabase("plain"), driven = makeDatabase("driven");
    ASSERT_EQ(0, QLN_elementSave(&plain, &other, &car)) << said();
    ASSERT_EQ(0, QLN_elementSaveAs(&plain, &other, &car, "alone")) << said();
    qln_inScene(&other, [] {
        addFormula("MOD car.etrnx += 3");
        // The formula must have been evaluated before the save, or there would be nothing of it to
        // leave out.
        VN_sceneFrameUpdate(VN_frameCurrent);
        return 0;
    });
    ASSERT_EQ(0, QLN_elementSave(&driven, &other, &car)) << said();
    ASSERT_EQ(0, QLN_elementSaveAs(&driven, &other, &car, "alone")) << said();
    for (const std::string file : {"/MODELS/opening-car.1-0.hrc", "/MODELS/alone.1-0.hrc"}) {
        EXPECT_TRUE(exists("plain" + file)) << file;
        // Compared inside EXPECT_TRUE, so that a failure prints the name and not two whole files.
        EXPECT_TRUE(read("plain" + file) == read("driven" + file)) << file;
    }
}

// The formulas and the settings of a scene are files without an object in the scene. Descriptions and pictures are
// written by other functions.
TEST_F(SceneFiles, WhatHasAFileIsSavedAndTheRestRefused)
{
    qln_inScene(&other, [] {
        addFormula("MOD car.etrnx = 3");
        return 0;
    });
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    ASSERT_EQ(0, QLN_sceneLoad(&shots, "opening", &loaded)) << said();
    const int copy = makeDatabase("copy");
    const struct {
        VN_ChapKind chapter;
        const char *file; // null: refused
    } cases[] = {{VN_CHAP_EXPRESSIONS, "copy/EXPRESSIONS/opening.1-0.exp"},
                 {VN_CHAP_SETUP_VANT, "copy/SETUP_VANT/opening.1-0.sts"},
                 {VN_CHAP_SCENES, ""}};
    for (const auto &given : cases) {
        const VN_ElemList &list = vn_chapterOfKind(VN_elemDicts[loaded.dictIndex], given.chapter);
        // The chapter must have an entry of level 0, as this search has no other end.
        int root = 0;
        while (list.elems[root]->hierLevel != 0)
            ++root;
        QLN_Elem el;
        QLN_elemInit(&el, loaded.dictIndex, VN_cid.id[given.chapter], root, -1);
        // A case with a file name must return 0 and leave that file; one whose name has no
        // characters must be refused.
        EXPECT_EQ(*given.file ? 0 : VN_ERR_WRITE_ELEMENT, QLN_elementSave(&copy, &loaded, &el))
            << given.chapter << said();
        EXPECT_TRUE(!*given.file || exists(given.file)) << given.file;
    }
}

TEST_F(SceneFiles, AnElementGoesToAnyPathAndComesFromThere)
{
    const QLN_Elem car = get("car");
    std::filesystem::create_directory(path("models"));
    // Without a database the path itself says where the file goes; version and suffix are added to
    // it.
    ASSERT_EQ(0, QLN_elementSaveAs(nullptr, &other, &car, path("models/truck").c_str())) << said();
    EXPECT_TRUE(exists("models/truck.1-0.hrc"));
    EXPECT_STREQ("opening-car.1-0", QLN_elemGetName(&car));

    QLN_Elem el;
    // The same file comes twice, by a relative and an absolute path, and brings the wheel along.
    // The second pair gets "_1", as the names are taken.
    EXPECT_EQ(0, QLN_elementLoad(nullptr, &loaded, "models/truck.1-0.hrc", &el)) << said();
    EXPECT_EQ(0, QLN_elementLoad(nullptr, &loaded, path("models/truck.1-0.hrc").c_str(), &el)) << said();
    EXPECT_EQ("truck.1-0 truck_1.1-0 wheel.1-0 wheel_1.1-0 ", names(loaded));
}

TEST_F(SceneFiles, AnElementOfADatabaseHasALatestVersion)
{
    const QLN_Elem car = get("car");
    // As text, "12" comes before "3", so the latest version is only found when versions are
    // compared as numbers.
    for (const char *version : {"car.3-0", "car.12-0"})
        ASSERT_EQ(0, QLN_elementSaveAs(&shots, &other, &car, version)) << said();

    QLN_Elem el;
    EXPECT_EQ(0, QLN_elementLoad(&shots, &loaded, "car.hrc", &el)) << said();
    EXPECT_STREQ("car.12-0", QLN_elemGetName(&el));
    EXPECT_EQ(0, QLN_elementLoad(&shots, &loaded, "car.3-0.hrc", &el)) << said();
    EXPECT_EQ("3",
              std::string(VN_elemDicts[loaded.dictIndex]->chapters[models].elems[el.elemid]->listNode->vers));
    // Scenes are no elements for this function, so their chapter gives null.
    EXPECT_EQ(nullptr, QLN_dbElemRead(shots, loaded.dictIndex, chapters::scenes, "opening", &el));
    EXPECT_NE(nullptr, QLN_dbElemRead(shots, loaded.dictIndex, models, "car.3-0", &el)) << said();
}

TEST_F(SceneFiles, WhatIsNoElementFileIsRefused)
{
    QLN_Elem el;
    // The suffix tells the chapter. Without one nothing can be read, ".dsc" and ".xyz" lead to no
    // chapter of elements, and "car.9-0.hrc" has a right suffix but no file.
    EXPECT_EQ(VN_ERR_READ_ELEMENT, QLN_elementLoad(&shots, &loaded, "car", &el));
    EXPECT_EQ(VN_ERR_CHAPTER, QLN_elementLoad(&shots, &loaded, "opening.dsc", &el));
    EXPECT_EQ(VN_ERR_CHAPTER, QLN_elementLoad(&shots, &loaded, "car.xyz", &el));
    EXPECT_EQ(VN_ERR_READ_ELEMENT, QLN_elementLoad(&shots, &loaded, "car.9-0.hrc", &el));

    // No live element may be left without an object.
    int nb;
    EXPECT_EQ(0, QLN_sceneGetNbModels(&loaded, &nb));
    EXPECT_EQ(0, nb);
}

} // namespace
