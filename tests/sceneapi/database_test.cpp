/*
 * Checks how databases and their elements are found, created, listed, named and deleted. Tests
 * with the Databases fixture work on real folders and look at the global list VN_dbdir, whose
 * entry n - 1 belongs to the database number n, so that 0 can mean none. Messages gather in
 * said(), so some tests clear it before they look for a later one. Where access rights matter, a
 * forked child gives up root and reports by its exit code.
 */
#include "sceneapi/database.h"

#include <sys/wait.h>
#include <unistd.h>

#include <utility>

#include "core/database/listnode.h"
#include "core/model/model.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/databases.h"

namespace
{

TEST_F(Databases, AFolderIsListedOnceHoweverItIsNamed)
{
    makeDatabase("shots");
    // The new database is already listed. Emptying the list but keeping the files lets the loads
    // below start at number 1.
    while (VN_dbdir.count > 0)
        VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            nullptr);
    std::filesystem::create_directory_symlink(path("shots"), path("link"));

    int dbase = 0, again = 0;
    ASSERT_EQ(0, QLN_databaseLoad(path("shots").c_str(), &dbase)) << said();
    EXPECT_EQ(1, dbase);
    EXPECT_EQ(0, QLN_databaseLoad(path("link").c_str(), &again));
    EXPECT_EQ(dbase, again);
    EXPECT_EQ(0, QLN_databaseLoad("NO_NAME", &again));
    EXPECT_EQ(dbase, again);
    EXPECT_EQ(1, VN_dbdir.count);
    EXPECT_EQ("", said());

    // Databases need absolute paths, as scenes use them in the names of their pictures and can be rendered anywhere.
    VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                        nullptr);
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    EXPECT_EQ(0, QLN_databaseLoad("./shots/", &again));
    EXPECT_EQ(0, QLN_databaseNew(".", "takes", /*writeList=*/0, &dbase));
    // The working directory belongs to the whole process, so it is set back before the ASSERT
    // below can leave the test.
    std::filesystem::current_path(former);
    ASSERT_EQ(2, VN_dbdir.count);
    EXPECT_EQ(path("shots"), VN_dbdir.dbs[0]->path);
    EXPECT_EQ(path("takes"), VN_dbdir.dbs[1]->path);
}

TEST_F(Databases, WhatIsNoDatabaseLeavesNoTrace)
{
    const int shots = makeDatabase("shots");
    int swapped;
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/1, &shots, nullptr, &swapped));
    std::filesystem::create_directory(path("empty"));

    int dbase = 7;
    EXPECT_EQ(VN_ERR_NOT_A_DATABASE, QLN_databaseLoad(path("empty").c_str(), &dbase));
    EXPECT_EQ(VN_ERR_NOT_A_DATABASE, QLN_databaseLoad(path("nowhere").c_str(), &dbase));
    said().clear();
    // Opening returns a number rather than a status, so 0 is a failure here. Clearing the messages
    // first makes sure that the one found is its own.
    EXPECT_EQ(0, QLN_dbOpen(path("empty").c_str()));
    EXPECT_NE("", said());
    EXPECT_EQ(7, dbase);
    EXPECT_EQ(1, VN_dbdir.count);
    EXPECT_EQ(0, QLN_databaseGetCurrent(&dbase, /*input=*/1));
    EXPECT_EQ(shots, dbase);
}

TEST_F(Databases, SayWhereNobodyMayLook)
{
    namespace fs = std::filesystem;
    fs::create_directories(path("hers/db"));
    fs::permissions(path("hers"), fs::perms(0));
    const bool isRoot = geteuid() == 0;
    // Root may enter any folder, so the child becomes another user. That user must be able to pass
    // through the folders above "hers", or the refusal would come from one of them. The fixture's
    // folder has to lie below /tmp, where the loop stops.
    for (fs::path above = folder; isRoot && above != "/tmp"; above = above.parent_path())
        fs::permissions(above, fs::perms::others_exec, fs::perm_options::add);
    const pid_t user = fork();
    if (user == 0) {
        int database;
        // The group goes first, because a process that has given up its root user may no longer
        // change its group.
        const bool isOther =
            !isRoot || (setresgid(70002, 70002, 70002) == 0 && setresuid(70002, 70002, 70002) == 0);
        // Takes the messages out while it looks, so the second call can't succeed with the message
        // of the first.
        const auto saysWhy = [] {
            return std::exchange(said(), "").find("Permission denied") != std::string::npos;
        };
        const bool isLoadTold =
            QLN_databaseLoad(path("hers/db").c_str(), &database) == VN_ERR_NOT_A_DATABASE && saysWhy();
        const bool isNewTold =
            QLN_databaseNew(folder.c_str(), "hers", /*writeList=*/0, &database) == VN_ERR_CREATE_DATABASE &&
            saysWhy();
        // _exit leaves out the exit handlers and the buffered output that the child has copied
        // from the test program.
        _exit(isOther && isLoadTold && isNewTold ? 0 : 1);
    }
    // If fork or waitpid fails, the -1 stays and fails the test.
    int status = -1;
    waitpid(user, &status, 0);
    EXPECT_EQ(0, status);
    fs::permissions(path("hers"), fs::perms(0755));
}

TEST_F(Databases, AreMadeWhereverThereIsRoom)
{
    std::filesystem::create_directory(folder / "empty");
    write("full/letter");
    makeDatabase("shots");
    // "two words" is refused because it is to be listed; "my models" has a space, too, but isn't
    // listed. "shots/deep/inside" needs a search through more than the next folder above, since
    // "shots/deep" doesn't exist.
    const struct {
        const char *name;
        int listed;
        const char *reason; // null: the database is made
    } cases[] = {{"my models", 0, nullptr},
                 {"new/sub", 0, nullptr},
                 {"empty", 0, nullptr},
                 {"full", 0, "something else is there"},
                 {"shots/inside", 0, "it would lie in another database"},
                 {"shots/deep/inside", 0, "it would lie in another database"},
                 {"two words", 1, "the list of databases can't have such a name"},
                 {"full/letter/x", 0, "Not a directory"}};
    for (const auto &given : cases) {
        int made = 0;
        said().clear();
        const int status = QLN_databaseNew(folder.c_str(), given.name, given.listed, &made);
        EXPECT_EQ(given.reason ? VN_ERR_CREATE_DATABASE : 0, status) << given.name << said();
        EXPECT_EQ(!given.reason, exists(given.name + std::string("/SCENES"))) << given.name;
        if (given.reason) {
            EXPECT_NE(std::string::npos, said().find(given.reason)) << said();
        }
    }
}

// The making of the database was interrupted, or parts of it were removed.
TEST_F(Databases, TakeASaveHoweverLittleOfThemIsThere)
{
    namespace fs = std::filesystem;
    makeDatabase("whole");
    add(other, VN_modelAllocate("car"));
    ASSERT_EQ(0, QLN_sceneSetName(&other, "town"));
    const struct {
        const char *what;
        std::vector<const char *> chapters; // the only folders there
        std::vector<const char *> removed;  // folders that are missing
    } cases[] = {{"nothing", {}, {}},
                 {"the folder of one chapter", {"ANIMATION"}, {}},
                 {"all but two", {}, {"ANIMATION", "SHAPES"}},
                 {"all but the scenes", {}, {"SCENES"}},
                 {"all but the models and the setups", {}, {"MODELS", "SETUP_VANT"}}};
    for (const auto &given : cases) {
        SCOPED_TRACE(given.what);
        const fs::path target = folder / "readonly/db";
        fs::create_directories(target);
        for (const char *chapter : given.chapters)
            fs::create_directory(target / chapter);
        if (!given.removed.empty())
            fs::copy(folder / "whole", target, fs::copy_options::recursive);
        for (const char *chapter : given.removed)
            fs::remove_all(target / chapter);
        // The test saves as a user who may write into this folder only.
        const bool isRoot = geteuid() == 0;
        if (isRoot)
            for (fs::path above = folder; above != "/tmp"; above = above.parent_path())
                fs::permissions(above, fs::perms::others_exec, fs::perm_options::add);
        // The iterator doesn't return "readonly" itself. When root runs the test, the child thus
        // owns the database but not the folder around it, and with mode 0555 a save can't put
        // anything beside the database.
        for (const auto &entry : fs::recursive_directory_iterator(folder / "readonly"))
            EXPECT_TRUE(!isRoot || chown(entry.path().c_str(), 70002, 70000) == 0);
        fs::permissions(folder / "readonly", fs::perms(0555));

        const pid_t user = fork();
        if (user == 0) {
            if (isRoot && (setresgid(70000, 70000, 70000) != 0 || setresuid(70002, 70002, 70002) != 0))
                _exit(1);
            int isThere = 0, database = 0;
            // A folder with few or no chapters may not count as a database yet; the child then
            // creates one in its place and loads it otherwise. As this happens in the child, the
            // parent's list stays as it was for the next case.
            QLN_databaseIsExistent(target.c_str(), &isThere);
            if ((isThere
                     ? QLN_databaseLoad(target.c_str(), &database)
                     : QLN_databaseNew((folder / "readonly").c_str(), "db", /*writeList=*/0, &database)) != 0)
                _exit(2);
            if (QLN_sceneSave(&database, &other) != 0)
                _exit(3);
            _exit(QLN_sceneLoad(&database, "town", &own) == 0 ? 0 : 4);
        }
        int status = -1;
        waitpid(user, &status, 0);
        // The exit code lies above the lowest 8 bits: _exit(3) gives a status of 768, and 768 >> 8
        // is 3, which names the save as the step that failed.
        EXPECT_EQ(0, status >> 8);
        // Without write permission an ordinary user couldn't remove the folder's entries, and the
        // next case needs a fresh folder.
        fs::permissions(folder / "readonly", fs::perms(0755));
        fs::remove_all(folder / "readonly");
    }
}

TEST_F(Databases, AFolderWithoutScenesAndModelsIsAShaderLibrary)
{
    write("shaders/MATERIAL_SHADERS/Chapter.rsrc", "VERSIONS 4");
    write("shaders/LIGHT_SHADERS/Chapter.rsrc", "VERSIONS 4");
    int shaders, shots = makeDatabase("shots");
    ASSERT_EQ(0, QLN_databaseLoad(path("shaders").c_str(), &shaders)) << said();
    EXPECT_EQ(VN_DB_SHADER_LIBRARY, VN_dbdir.dbs[shaders - 1]->type);
    EXPECT_EQ(0, QLN_databaseLoad(path("shots").c_str(), &shots));
    EXPECT_EQ(VN_DB_SCENES, VN_dbdir.dbs[shots - 1]->type);
}

// A failed open returns 0. The numbers of removed databases are invalid, too.
TEST_F(Databases, NumbersOfNoDatabaseAreRefused)
{
    qln_verifyFlagClear(/*bits=*/-1);
    const int shots = makeDatabase("shots");
    VN_DbInfo *db = nullptr;
    // Covers the value for none, a negative one, the first number past the new database's and one
    // far beyond it. With the verify flags cleared, refusing prints nothing.
    for (const int wrong : {0, -1, shots + 1, 1 << 30}) {
        EXPECT_EQ(VN_ERR_DATABASE, QLN_databaseQLN2VANT(wrong, &db));
        EXPECT_EQ(nullptr, db);
    }
    EXPECT_EQ("", said());

    qln_verifyFlagSet(QLN_VERIFY_DATABASES);
    EXPECT_EQ(VN_ERR_DATABASE, QLN_databaseQLN2VANT(0, &db));
    qln_verifyFlagClear(QLN_VERIFY_DATABASES);
    EXPECT_EQ("17 QLN_databaseQLN2VANT: Invalid database|", said());
}

TEST_F(Databases, SwapReturnsTheFormerDatabase)
{
    const int shots = makeDatabase("shots"), props = makeDatabase("props"), none = 0;
    int old, swapped, current;
    VN_pDbiin = nullptr;

    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/1, &shots, &old, &swapped));
    EXPECT_EQ(0, old);
    EXPECT_EQ(1, swapped);
    // Nothing changes here: swapped is 0, though the former database is still returned.
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/1, &shots, &old, &swapped));
    EXPECT_EQ(shots, old);
    EXPECT_EQ(0, swapped);
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/1, &props, &old, &swapped));
    EXPECT_EQ(shots, old);
    ASSERT_EQ(0, QLN_databaseSwap(/*input=*/1, &none, nullptr, &swapped));
    EXPECT_EQ(0, QLN_databaseGetCurrent(&current, /*input=*/1));
    EXPECT_EQ(0, current);
}

TEST_F(Databases, OnlyWhatIsNamedInFullIsDeleted)
{
    const int shots = makeDatabase("shots");
    write("shots/MODELS/cube.1-0.hrc");
    write("DatabaseDir.rsrc", "DATABASE mine PATH /mine"); // this process hasn't read it

    EXPECT_EQ(VN_ERR_DELETE_DATABASE_AT, QLN_dbDelete(shots, /*force=*/0)); // not empty
    // The beginning of a name must not match. The full name below deletes the database with its
    // files, even though the call above refused it as not empty.
    EXPECT_EQ(VN_ERR_NOT_A_DATABASE, QLN_databaseDelete("sho"));
    EXPECT_TRUE(exists("shots/MODELS/cube.1-0.hrc"));

    int isEmpty = 1;
    EXPECT_EQ(0, QLN_databaseIsEmpty("shots", &isEmpty));
    EXPECT_EQ(0, isEmpty);
    EXPECT_EQ(0, QLN_databaseDelete("shots"));
    EXPECT_FALSE(exists("shots"));
    EXPECT_EQ(0, VN_dbdir.count);
    // Deleting must not write this process's list over entries that it hasn't read.
    EXPECT_EQ("DATABASE mine PATH /mine", read("DatabaseDir.rsrc"));
}

TEST_F(Databases, UnlistedFoldersAreFoundFromTheWorkingDirectory)
{
    makeDatabase("shots");
    while (VN_dbdir.count > 0)
        VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                            nullptr);

    // These questions need no entry in the list and add none that the test relies on; opening adds
    // one with the absolute path and returns its number, 1.
    int exists = 0, isEmpty = 0;
    EXPECT_EQ(0, QLN_databaseIsExistent("shots", &exists));
    EXPECT_EQ(1, exists);
    EXPECT_EQ(0, QLN_databaseIsEmpty("shots", &isEmpty)) << said();
    EXPECT_EQ(1, isEmpty);
    EXPECT_EQ(VN_ERR_DATABASE_NOT_FOUND, QLN_databaseIsEmpty("props", &isEmpty));
    said().clear();
    EXPECT_EQ(1, QLN_dbOpen("shots"));
    EXPECT_EQ("", said());
    EXPECT_EQ(path("shots"), VN_dbdir.dbs[0]->path);
}

TEST_F(Databases, TextsNeedRoomForTheirEnd)
{
    const int shots = makeDatabase("shots");
    int length;
    ASSERT_EQ(0, QLN_databaseGetNameLength(shots, &length));
    EXPECT_EQ(5, length);

    char name[8] = "before";
    // The length 5 leaves out the terminator, so "shots" needs 6 bytes. With 5 the result is an
    // empty text rather than a cut one. With 0 there is no room even for a terminator, so the
    // buffer keeps its former text.
    EXPECT_EQ(VN_ERR_ERROR, QLN_databaseGetName(shots, 5, name));
    EXPECT_STREQ("", name);
    EXPECT_EQ(0, QLN_databaseGetName(shots, 6, name));
    EXPECT_STREQ("shots", name);
    EXPECT_EQ(VN_ERR_ERROR, QLN_databaseGetName(shots, 0, name));
    EXPECT_STREQ("shots", name);
}

TEST_F(Databases, PathsThatAreTooLongAreRefused)
{
    int dbase;
    // The folder, a slash and the name make 1024 characters whatever the folder's length, such as
    // 20 + 1 + 1003.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT,
              QLN_databaseNew(folder.c_str(), std::string(1023 - folder.string().size(), 'x').c_str(),
                              /*writeList=*/0, &dbase));
    EXPECT_EQ(0, QLN_dbCreate(folder.c_str(), std::string(5000, 'x').c_str(), /*writeList=*/0));
}

TEST(FileNames, AreTakenApart)
{
    // The five parts are joined by spaces, so a leading space means an empty prefix and a trailing
    // one an empty suffix. Only the first hyphen ends a prefix: "a-b-c.2-3.dsc" gives a, b-c, 2, 3
    // and dsc. Without a version, 1 and 0 are filled in.
    const struct {
        const char *file, *parts;
    } cases[] = {
        {"cube.3-1.hrc", " cube 3 1 hrc"},
        {"lib-cube.3-1", "lib cube 3 1 "},
        {"lib-cube.hrc", "lib cube.hrc 1 0 "}, // no version, so no suffix
        {"cube.03-1", "cube.03 1 1 0 "},       // versions aren't written like this
        {"a-b-c.2-3.dsc", "a b-c 2 3 dsc"},
        {"cube.3-1.", " cube 3 1 "},
        {"", "  1 0 "},
    };
    for (const auto &test : cases) {
        char prefix[20], name[20], vers[20], prec[20], suffix[20];
        QLN_dbfilenameExpand(test.file, prefix, name, vers, prec, suffix);
        EXPECT_EQ(test.parts, std::string(prefix) + " " + name + " " + vers + " " + prec + " " + suffix)
            << test.file;
    }
}

TEST(FileNames, OfElementsNeverKeepASuffix)
{
    VN_DbListNode *node = VN_dbListNodeAllocate();
    // QLN_dbfilenameExpand keeps "cube.hrc" as the name in this file name; here the suffix is
    // dropped even without a version.
    ASSERT_EQ(0, QLN_filenameExpand("lib-cube.hrc", node));
    EXPECT_STREQ("lib", node->prefix);
    EXPECT_STREQ("cube", node->name);
    EXPECT_STREQ("1", node->vers);
    VN_dbListNodeFree(node);
}

TEST(FileNames, BecomeValid)
{
    // A dot that starts no version and hyphens after the first become underscores, and a missing
    // version becomes ".1-0". An empty text here also stands for a null result.
    const struct {
        const char *file, *valid;
    } cases[] = {
        {"my.scene", "my_scene.1-0"},
        {"a-b-c.2-3.dsc", "a-b_c.2-3.dsc"},
        {"a-b", "a-b.1-0"},
        {"", ""},
        {"a-", ""},
    };
    for (const auto &test : cases) {
        char *valid = QLN_dbFilenameVerify(test.file);
        EXPECT_STREQ(test.valid, valid ? valid : "") << test.file;
        free(valid);
    }
    EXPECT_EQ(nullptr, QLN_dbFilenameVerify(std::string(300, 'x').c_str()));
}

TEST_F(Databases, VersionsAndLocksOfElements)
{
    const int shots = makeDatabase("shots");
    for (const char *file : {"cube.2-0.hrc", "cube.7-0.hrc", "cubes.9-0.hrc"})
        write(std::string("shots/MODELS/") + file);

    int oldest, latest, count;
    // The version in "cube.1-0" doesn't matter: cube.2-0 and cube.7-0 give oldest 2, latest 7 and
    // count 2. The file cubes.9-0 must not count, although its name begins with "cube".
    EXPECT_EQ(0, QLN_dbElemGetVersionInfo(shots, "MODELS", "cube.1-0", &oldest, &latest, &count));
    EXPECT_EQ("2 7 2", std::to_string(oldest) + " " + std::to_string(latest) + " " + std::to_string(count));
    EXPECT_EQ(VN_ERR_NO_VERSION, QLN_dbElemGetVersionInfo(shots, "MODELS", "ball", &oldest, &latest, &count));
    EXPECT_EQ(-1, latest);

    // Asking for version 0 gives 1 here, not the 7 of the given name. The caller has to free the
    // result.
    char *name = QLN_dbElemGetVersionName("cube.7-0", /*version=*/0);
    EXPECT_STREQ("cube.1-0", name);
    free(name);

    EXPECT_EQ(0, QLN_dbElemIsLocked(shots, "MODELS", "cube.2-0"));
    EXPECT_EQ(0, QLN_dbElemSetLock(shots, "MODELS", "cube.2-0", /*lock=*/1));
    EXPECT_EQ(1, QLN_dbElemIsLocked(shots, "MODELS", "cube.2-0"));
    // An element that doesn't exist counts as locked, and locking it fails.
    EXPECT_EQ(1, QLN_dbElemIsLocked(shots, "MODELS", "ball.1-0"));
    EXPECT_EQ(VN_ERR_LOCK, QLN_dbElemSetLock(shots, "MODELS", "ball.1-0", /*lock=*/1));
}

} // namespace
