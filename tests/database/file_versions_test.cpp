/*
 * Finds out which version a new file of an element gets and which old files may then be deleted.
 * The tests write files called name.version-precision.extension into the folder of the models, and
 * scene files that name some of them. vn_dbfileCheckExistence answers with the next version and a
 * list of superfluous files, which stay on the disk until VN_dbfileRemoveVersions gets the list.
 * FileVersions and NamedByScenes are built once for many elements, and vn_dbfileCheckExistence2
 * must give the same answers with them.
 */
#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/scene_uses.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

class Versions : public DatabaseFolder
{
  protected:
    VN_DbInfo *db = nullptr;
    std::vector<std::string> superfluous;

    void SetUp() override
    {
        DatabaseFolder::SetUp();
        db = makeDatabase("db");
        enter(db, "MODELS");
    }
    void writeModels(std::initializer_list<const char *> files)
    {
        for (const char *file : files)
            write(std::string("db/MODELS/") + file);
    }
    void writeScene(const char *name, const std::string &models)
    {
        // NBELEM is fixed at 2, so models has to hold two entries, each with its semicolon. A
        // second call with the same name replaces the scene.
        write(std::string("db/SCENES/") + name, "SDSC3.7\nELEMENTS \n CHAPTER MODELS NBELEM 2 \n " + models +
                                                    " \n EndOfCHAPTER \nEndOfELEMENTS \n");
    }

    // "next version: superfluous files"
    std::string nextVersion(const char *name, const char *precision = "0")
    {
        superfluous.clear();
        std::string text = std::to_string(
            vn_dbfileCheckExistence(db, name, precision, chapter(VN_CHAP_MODELS), &superfluous));
        for (const std::string &file : superfluous)
            text += " " + std::filesystem::path(file).filename().string();
        return text;
    }
};

TEST_F(Versions, AreCountedForEachPrecision)
{
    writeModels({"car-wheel.1-0.hrc", "car-wheel.2-0.hrc", "car-wheel.2-1.hrc", "car-wheel.icn",
                 "car-wheel.left.9-0.hrc", "car-wheels.9-0.hrc"});
    // Version 2 is the highest for precision 0 and for precision 1, so both get 3. Precision 2 has
    // no file and gives -9998. car-wheel.left and car-wheels are other elements, and their 9
    // doesn't count.
    EXPECT_EQ("3", nextVersion("car-wheel"));
    EXPECT_EQ("3", nextVersion("car-wheel", "1"));
    EXPECT_EQ("-9998", nextVersion("car-wheel", "2"));

    __VN_Elem *elem = addElement(VN_CHAP_MODELS, "car-wheel.1-0");
    int lowest, count;
    // All three files of the element are counted, whatever their precision, and the element itself
    // moves on from 1-0 to 2-0.
    EXPECT_EQ(2, VN_dbfileFindElemLatestVersion(db, elem->listNode, 1, &lowest, &count));
    EXPECT_EQ(1, lowest);
    EXPECT_EQ(3, count);
    EXPECT_STREQ("car-wheel.2-0", elem->listNode->fullName);
    EXPECT_EQ(2, vn_dbfileFindSubstitutionFile(db, elem));

    char *latest = VN_dbfileFindLatestVersion(db, "car-wheel.1-1");
    EXPECT_STREQ("car-wheel.2-0", latest);
    free(latest);
}

// A version that any scene needs must not be deleted, whichever user made the scene.
TEST_F(Versions, AreSuperfluousOnlyWhenNoSceneNamesThem)
{
    VN_dbChapterSetNbVersions(db, "MODELS", 2);
    writeModels(
        {"car-big-wheel.1-0.hrc", "car-big-wheel.2-0.hrc", "car-big-wheel.3-0.hrc", "car-big-wheel.1-0.bak"});
    // Two versions are kept and the new 4 is one of them, so only 3 stays. The .bak file has
    // another extension and isn't listed.
    EXPECT_EQ("4 car-big-wheel.1-0.hrc car-big-wheel.2-0.hrc", nextVersion("car-big-wheel"));

    // The first entry resembles the element, and must not hide the second one.
    writeScene("a.1-0.dsc", "car-big-tyre.7-0 ; \n car-big-wheel.1-0 ;");
    EXPECT_EQ("4 car-big-wheel.2-0.hrc", nextVersion("car-big-wheel"));
    writeScene("a.1-0.dsc", "car-big-tyre.7-0 ; \n car-big-wheel.2-0 ;"); // now the scene needs the other version
    EXPECT_EQ("4 car-big-wheel.1-0.hrc", nextVersion("car-big-wheel"));
    writeScene("a.1-0.dsc", "car-big-tyre.7-0 ; \n car-big-wheel.1-0 ;");

    VN_dbSetFileLock(path("db/MODELS/car-big-wheel.2-0.hrc").c_str(), /*lock=*/1);
    // 1-0 is held by the scene and 2-0 by its lock, so nothing is left to delete.
    EXPECT_EQ("4", nextVersion("car-big-wheel"));
    VN_dbSetFileLock(path("db/MODELS/car-big-wheel.2-0.hrc").c_str(), /*lock=*/0);

    write("db/SCENES/b.1-0.dsc", "SDSC3.7\nELEMENTS \n CHAPTER MODELS NBELEM 2 \n x ; ");
    EXPECT_EQ("4", nextVersion("car-big-wheel")); // a scene that is cut short may need any version

    std::filesystem::remove(folder / "db/SCENES/b.1-0.dsc");
    nextVersion("car-big-wheel");
    EXPECT_TRUE(exists("db/MODELS/car-big-wheel.2-0.hrc")); // the old version stays until the new one is written
    VN_dbfileRemoveVersions(superfluous);
    EXPECT_FALSE(exists("db/MODELS/car-big-wheel.2-0.hrc"));
    EXPECT_TRUE(exists("db/MODELS/car-big-wheel.1-0.hrc"));
}

// An element with the same name in another folder is a different element, and keeps all its files.
TEST_F(Versions, AreSuperfluousInTheirOwnFolderAlone)
{
    VN_dbChapterSetNbVersions(db, "MODELS", 2);
    writeModels({"day/a.1-0.hrc", "a.2-0.hrc", "day/a.3-0.hrc", "a.4-0.hrc", "night/a.5-0.hrc"});
    VN_ElemList *list = chapter(VN_CHAP_MODELS);
    NamedByScenes uses(db);
    const FileVersions files(db, "hrc", {addElement(VN_CHAP_MODELS, "a.1-0")}, &uses);
    const struct {
        std::string folder;
        std::vector<std::string> superfluous;
    } cases[] = {{"", {path("db/MODELS/a.2-0.hrc")}},
                 {"day/", {path("db/MODELS/day/a.1-0.hrc")}},
                 {"night/", {}},
                 {"new/", {}}};
    for (const auto &[own, expected] : cases) {
        std::vector<std::string> one, many;
        // The number is 6 in each case, since night/a.5-0 is the highest version of all folders.
        // What may go is judged in one folder: day/ has 1 and 3, of which 3 stays beside the new
        // 6, while night/ has one old file and new/ has none.
        EXPECT_EQ(6, vn_dbfileCheckExistence(db, "a", "0", list, &one, own)) << own;
        EXPECT_EQ(6, vn_dbfileCheckExistence2(db, "a", "0", list, &many, files, own)) << own;
        EXPECT_EQ(expected, one) << own;
        EXPECT_EQ(expected, many) << own;
    }
}

TEST_F(Versions, AreLookedUpForManyElementsAtOnce)
{
    VN_dbChapterSetNbVersions(db, "MODELS", 1);
    writeModels({"a.1-0.hrc", "a.2-0.hrc", "a.5-1.hrc", "a.left.7-0.hrc", "a.8-0.bak", "b.9-0.hrc"});
    writeScene("s.1-0.dsc", "a.1-0 ; \n b.9-0 ;");
    VN_ElemList *list = chapter(VN_CHAP_MODELS);
    NamedByScenes uses(db);
    const FileVersions files(
        db, "hrc", {addElement(VN_CHAP_MODELS, "a.1-0"), addElement(VN_CHAP_MODELS, "c.1-0")}, &uses);

    // a.5-1 has another precision, a.left another name and a.8-0.bak another extension, so 2 is
    // the highest. With a limit of one version both old files could go, but the scene needs 1-0.
    EXPECT_EQ(3, vn_dbfileCheckExistence2(db, "a", "0", list, &superfluous, files));
    EXPECT_EQ(std::vector<std::string>{path("db/MODELS/a.2-0.hrc")}, superfluous);
    EXPECT_EQ(-9998, vn_dbfileCheckExistence2(db, "c", "0", list, &superfluous, files));
    // The user gave an element this name
    EXPECT_EQ(10, vn_dbfileCheckExistence2(db, "b", "0", list, nullptr, files));
}

TEST_F(Versions, OfScenesAreToldByTheirTime)
{
    EXPECT_EQ(nullptr, VN_dbGetLatestScene(db));
    const auto now = std::filesystem::file_time_type::clock::now();
    for (const char *scene : {"a.1-0.dsc", "b.1-0.dsc", "sub/c.1-0.dsc"}) {
        write(std::string("db/SCENES/") + scene);
        // One time is set for all three, since the times of writing could differ a little. For
        // equal times a.1-0 is expected.
        std::filesystem::last_write_time(folder / "db/SCENES" / scene, now);
    }
    char *latest = VN_dbGetLatestScene(db);
    EXPECT_STREQ("a.1-0", latest);
    free(latest);
    std::filesystem::last_write_time(folder / "db/SCENES/sub/c.1-0.dsc", now + std::chrono::hours(1));
    latest = VN_dbGetLatestScene(db);
    EXPECT_STREQ("sub/c.1-0", latest); // not a scene c in the top folder
    free(latest);
}

TEST_F(Versions, AreFoundWhereverTheyLieInTheChapter)
{
    writeModels({"a.1-0.hrc", "SHARE/b.1-0.hrc", "c.hrc"});
    VN_ElemList *list = chapter(VN_CHAP_MODELS);
    VN_dbChapterGetSubDirs(db, list, /*recurse=*/1);
    const char *subdir;
    const auto find = [&](__VN_Elem *elem, int retry) {
        return VN_dbFileFindInChapter(db, dict, list, chapters::models, elem, &subdir, retry);
    };

    __VN_Elem *moved = addElement(VN_CHAP_MODELS, "a.1-0");
    VN_strSet(&moved->listNode->subdir, "old/");
    // The folder old/ that the element remembers is wrong. The search corrects it, and leaves the
    // full path in the global VN_dBWorkFnameExt.
    EXPECT_EQ(1, find(moved, 0));
    EXPECT_STREQ("", moved->listNode->subdir);
    EXPECT_EQ(path("db/MODELS/a.1-0.hrc"), VN_dBWorkFnameExt);

    __VN_Elem *shared = addElement(VN_CHAP_MODELS, "b.1-0");
    // With retry 1 neither the file in SHARE/ nor, below, the one without a version is found, with
    // 0 both are.
    EXPECT_EQ(0, find(shared, 1));
    EXPECT_EQ(1, find(shared, 0));
    EXPECT_STREQ("SHARE/", subdir);
    EXPECT_EQ(1, shared->shared);

    __VN_Elem *plain = addElement(VN_CHAP_MODELS, "c.3-0");
    EXPECT_EQ(0, find(plain, 1));
    EXPECT_EQ(1, find(plain, 0)); // "c.hrc" counts as any version
    EXPECT_STREQ("c.3-0", plain->listNode->fullName);

    __VN_Elem *outside = addElement(VN_CHAP_MODELS, "a.1-0.hrc");
    VN_strSet(&outside->listNode->subdir, path("db/MODELS").c_str());
    EXPECT_EQ(1, find(outside, 0));
    EXPECT_EQ(path("db/MODELS/a.1-0"), VN_dBWorkFname);
}

} // namespace
