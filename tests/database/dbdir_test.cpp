/*
 * Tests the database list and the databases it names on real files: reading, editing and searching
 * the list, the settings of chapters, and how databases are made, renamed, deleted and locked. The
 * tests share the global VN_dbdir, which forgetDatabases() empties before a list is read afresh.
 * Tests of simultaneous use fork processes, which report through their exit status, because a
 * failed expectation in a child would not reach the test.
 */
#include "core/database/dbdir.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "core/database/dbdir/file_versions.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

// Shows the whole list as one text, so that entries, their order and their validity are compared
// at once. Most paths in these tests don't exist, hence the many "?".
class DatabaseList : public DatabaseFolder
{
  protected:
    // "name path" of each entry, with "?" after an invalid one.
    std::string entries() const
    {
        std::string text;
        for (int i = 0; i < VN_dbdir.count; ++i)
            text += std::string(VN_dbdir.dbs[i]->name) + " " + VN_dbdir.dbs[i]->path +
                    (VN_dbdir.dbs[i]->valid ? "; " : "?; ");
        return text;
    }
    void readList(const std::string &text, int system = 0)
    {
        // Uses a file name of its own, so that the DatabaseDir.rsrc under test isn't overwritten.
        // Reading adds to the entries that are already in the list.
        write("list", text);
        ASSERT_EQ(1, VN_dbDatabaseDirRead(&VN_dbdir, path("list").c_str(), system, 1));
    }
    void add(const char *name, const char *location)
    {
        VN_dbDirAddDatabase(&VN_dbdir, strdup(name), strdup(location));
    }
};

TEST_F(DatabaseList, IsReadWhateverTheFileLooksLike)
{
    // An entry is a duplicate only if name and path both repeat, so the third case keeps a twice.
    // In the fourth, "#" hides the rest of its line, and the PATH behind the unknown word JUNK
    // changes neither a nor b. The fifth also shows that "/x/.." is resolved.
    const struct {
        const char *text, *entries;
    } cases[] = {
        {"DATABASE a PATH /x DATABASE b DATABASE c PATH /y ", "a /x?; c /y?; "}, // b has no path
        {"DATABASE a MASTER 1 ", ""},                                            // an entry without a path is dropped
        {"DATABASE a PATH /x DATABASE a PATH /x DATABASE a PATH /y ", "a /x?; a /y?; "},
        {"# PATH /no # words\nDATABASE a PATH /x\nJUNK PATH /z DATABASE b PATH /y ", "a /x?; b /y?; "},
        {"DATABASE a PATH /x/../y", "a /y?; "}, // the last word ends at the end of the file
        {"DATABASE a PATH ", ""},
    };
    for (const auto &given : cases) {
        // Without this, the entries of the case before would still be in the list.
        forgetDatabases();
        readList(given.text);
        EXPECT_EQ(given.entries, entries()) << given.text;
    }
}

TEST_F(DatabaseList, SurvivesAWriteAndARead)
{
    const std::string own = "DATABASE lib PATH /lib TYPE SHADERLIB DATABASE shared PATH /shared MASTER 1 ";
    readList(own);
    // Entries from the system's list stand in memory beside the user's own, but must not get into
    // the user's file. That is why "installed" is missing after the second read.
    readList("DATABASE installed PATH /installed ", /*system=*/1);
    ASSERT_EQ(VN_DBM_LIST_SAVED, VN_dbDatabaseDirWrite(&VN_dbdir, folder.c_str(), nullptr, 0));
    EXPECT_EQ(0, VN_dbdir.modified);

    forgetDatabases();
    readList(read("DatabaseDir.rsrc"));
    EXPECT_EQ("lib /lib?; shared /shared?; ", entries());
    EXPECT_EQ(VN_DB_SHADER_LIBRARY, VN_dbdir.dbs[0]->type);
    // MASTER 1 comes back as the system mark. The entry was written all the same, since it came
    // from the user's own list.
    EXPECT_EQ(1, VN_dbdir.dbs[1]->system);
}

// A list that can't be written completely must be reported, and must not replace the old file.
TEST_F(DatabaseList, ReportsWhatItCannotWrite)
{
    write("DatabaseDir.rsrc", "DATABASE old PATH /old");
    add("new", "/new");
    // With 1 as the last argument, the new entry goes behind the text of the file. The old text
    // doesn't end with a line break, so one has to be put in between.
    EXPECT_EQ(VN_DBM_LIST_SAVED, VN_dbDatabaseDirWrite(&VN_dbdir, folder.c_str(), nullptr, 1));
    EXPECT_EQ("DATABASE old PATH /old\nDATABASE new \nPATH /new \n", read("DatabaseDir.rsrc"));

    // The folder doesn't exist, so the file can't be made.
    EXPECT_EQ(VN_DBM_LIST_NOT_UPDATED, VN_dbDatabaseDirWrite(&VN_dbdir, path("missing").c_str(), nullptr, 0));
    add("blank", "/with blank");
    // Words in the file are separated by blanks, so this path would come back as "/with".
    EXPECT_EQ(VN_DBM_LIST_NOT_UPDATED, VN_dbDatabaseDirWrite(&VN_dbdir, folder.c_str(), nullptr, 1));
    EXPECT_EQ(std::string::npos, read("DatabaseDir.rsrc").find("blank"));
}

// Other programs write the file, too, and this process may never have read it.
TEST_F(DatabaseList, ChangesOneEntryOfTheFileAsItStands)
{
    // Makes "~/own" in the file and path("own") in the call the same place.
    setenv("HOME", folder.c_str(), 1);
    const std::string own = "DATABASE own PATH ~/own TYPE SHADERLIB MASTER 1 ; my own\n",
                      other = "# of others\nDATABASE other PATH /other", far = "DATABASE own PATH /far\n";
    // Name and path must both match: "own" at ~/own goes with its TYPE and MASTER words, while
    // "own" at /far and the remark behind the removed entry stay. A null name matches every entry
    // with the path, so the fourth case loses a and b, the fifth only b. Where an entry was
    // removed, the rest ends with a line break.
    const struct {
        const char *name;
        std::string path, before, after;
    } cases[] = {
        {"own", path("own"), own + far + other, "; my own\n" + far + other + "\n"},
        {"own", path("own"), other + "\n" + far + "DATABASE own PATH ~/own", other + "\n" + far},
        {"own", path("own"), far + other, far + other}, // the file stays the same to the byte
        {nullptr, "/far", "DATABASE a PATH /far DATABASE b PATH /far " + own, own},
        {"b", "/far", "DATABASE a PATH /far DATABASE b PATH /far " + own, "DATABASE a PATH /far " + own},
    };
    for (const auto &given : cases) {
        write("DatabaseDir.rsrc", given.before);
        EXPECT_EQ(VN_DBM_LIST_SAVED,
                  VN_dbDatabaseDirRemoveEntry(folder.c_str(), given.name, given.path.c_str()));
        EXPECT_EQ(given.after, read("DatabaseDir.rsrc")) << given.before;
    }

    // A missing file counts as one without the entry: the call succeeds and doesn't create an
    // empty file.
    std::filesystem::remove(path("DatabaseDir.rsrc"));
    EXPECT_EQ(VN_DBM_LIST_SAVED, VN_dbDatabaseDirRemoveEntry(folder.c_str(), "own", "/far"));
    EXPECT_FALSE(exists("DatabaseDir.rsrc"));

    add("other", "/other");
    write("DatabaseDir.rsrc", far + other);
    // An entry that the file already has is moved as it is written there, on one line. The remark
    // that stood above it keeps its place.
    EXPECT_EQ(VN_DBM_LIST_SAVED, VN_dbDatabaseDirPutFirst(folder.c_str(), VN_dbdir.dbs[0]));
    EXPECT_EQ("DATABASE other PATH /other\n" + far + "# of others\n", read("DatabaseDir.rsrc"));
    // Now the file lacks the entry, so it is written from memory, in the program's own form with a
    // line for each pair of words.
    write("DatabaseDir.rsrc", far);
    EXPECT_EQ(VN_DBM_LIST_SAVED, VN_dbDatabaseDirPutFirst(folder.c_str(), VN_dbdir.dbs[0]));
    EXPECT_EQ("DATABASE other \nPATH /other \n" + far, read("DatabaseDir.rsrc"));
}

TEST_F(DatabaseList, IsSearchedByNameAndPath)
{
    // The first name is the beginning of the second, and the second path is the beginning of the
    // first, so a plain comparison of beginnings would find both.
    add("scene", "/d/db1");
    add("scenes", "/d/db");
    VN_DbInfo *first = VN_dbdir.dbs[0], *db;
    int count;
    // A name that fits exactly wins over a longer one. "sc" is merely a part of both, so no
    // database is chosen and the count tells how many fit.
    EXPECT_EQ(VN_DBT_FOUND, VN_dbDirSearchDatabaseFromName(&VN_dbdir, "scene", &db, &count));
    EXPECT_EQ(first, db);
    EXPECT_EQ(VN_DBT_SEVERAL, VN_dbDirSearchDatabaseFromName(&VN_dbdir, "sc", &db, &count));
    EXPECT_EQ(2, count);
    EXPECT_EQ(nullptr, db);
    EXPECT_EQ(VN_DBT_NONE, VN_dbDirSearchDatabaseFromName(&VN_dbdir, "x", &db, &count));

    const auto search = [&](const char *text, VN_DbtSearch mode) {
        return VN_dbDirSearchDatabaseFromPath(&VN_dbdir, text, mode, &db, &count);
    };
    // The text also begins with "/d/db", but a "1" follows there and not a slash, so it lies in
    // the first database alone.
    EXPECT_EQ(VN_DBT_FOUND, search("/d/db1/MODELS", VN_DBTSEARCH_INSIDE));
    EXPECT_EQ(first, db);
    EXPECT_EQ(VN_DBT_SEVERAL, search("db", VN_DBTSEARCH_CONTAINS));
    EXPECT_EQ(VN_DBT_NONE, search("/d/db1/MODELS", VN_DBTSEARCH_EXACT));
}

TEST_F(DatabaseList, LoadsTheFirstValidDatabaseOnRequest)
{
    makeDatabase("good");
    // The files of "good" stay on disk, which makes it the one valid place in the lists below.
    forgetDatabases();
    write("DatabaseDir.rsrc", "DATABASE bad PATH /nowhere DATABASE good PATH " + path("good") +
                                  " DATABASE next PATH " + path("good") + " ");
    write("rsrc/DatabaseSys.rsrc", "DATABASE installed PATH /installed ");
    setenv("VN_DBDIR", folder.c_str(), 1);

    // Without readAll, reading ends with the first valid database. The invalid one before it stays
    // in the list, but "next" and the system's "installed" are not reached.
    VN_databaseDirectoryLoad(&VN_dbdir, path("rsrc").c_str(), /*readAll=*/0);
    EXPECT_EQ("bad /nowhere?; good " + path("good") + "; ", entries());
    EXPECT_EQ(VN_dbdir.dbs[1], VN_dbSetCurrentDatabase(&VN_dbdir));

    // Without VN_DBDIR, the list in the working directory counts.
    forgetDatabases();
    unsetenv("VN_DBDIR");
    // The program takes its working directory from this global, so the test replaces the value and
    // leaves the directory of the process alone.
    const TemporaryValue here(VN_cwd, const_cast<char *>(folder.c_str()));
    VN_databaseDirectoryLoad(&VN_dbdir, path("rsrc").c_str(), /*readAll=*/0);
    EXPECT_EQ("bad /nowhere?; good " + path("good") + "; ", entries());
}

class DatabaseChapters : public DatabaseFolder
{
};

TEST_F(DatabaseChapters, AreListedWithWhatTheirFilesSay)
{
    write("db/MODELS/Chapter.rsrc", "SUFFIX xyz BROWSER look VERSIONS 0");
    write("db/SETUP_VANT/Chapter.rsrc", "SUFFIX xyz ");
    write("db/aside/file");
    write("db/.hidden/file");
    VN_DbInfo *db = VN_dbDirAddDatabase(&VN_dbdir, strdup("db"), strdup(path("db").c_str()));

    // Three folders are listed but two are counted: "aside" has neither the name of a chapter nor
    // a Chapter.rsrc. The hidden folder isn't listed at all.
    ASSERT_EQ(2, VN_dbDatabaseListChapters(dict, db, 0));
    ASSERT_EQ(3, db->nbChaps);
    EXPECT_STREQ("MODELS", db->chaps[0].name);
    EXPECT_STREQ("xyz", db->chaps[0].suffix);
    EXPECT_STREQ("look", db->chaps[0].browser);
    // The file asks for 0 versions, which is raised to 1.
    EXPECT_EQ(1, db->chaps[0].nbVersions);
    // This chapter keeps its own suffix, although its file says xyz.
    EXPECT_STREQ("sts", db->chaps[1].suffix);
    EXPECT_STREQ("aside", db->chaps[2].name);
    // 4 versions apply where no file gives a number, and also to a chapter that the database
    // lacks, such as LIGHTS.
    EXPECT_EQ(4, db->chaps[2].nbVersions);
    EXPECT_EQ(4, VN_dbInfoGetNbVersions(db, "LIGHTS", 1));

    EXPECT_EQ(1, VN_dbChapterSetNbVersions(db, "MODELS", 7));
    EXPECT_EQ("SUFFIX xyz \nVERSIONS 7 ", read("db/MODELS/Chapter.rsrc"));
    // Makes memory differ from the file. The 7 below shows that the call with 1 asks the file
    // again.
    db->chaps[0].nbVersions = 2;
    EXPECT_EQ(7, VN_dbInfoGetNbVersions(db, "MODELS", 1));
}

TEST_F(DatabaseChapters, TellADatabaseFromOtherFolders)
{
    write("db/MODELS/x");
    write("db/SCENES/x");
    // MODELS alone doesn't make a database; the first folder has SCENES as well.
    write("other/MODELS/x");
    std::string database = path("db"), inside = path("db/MODELS"), other = path("other");
    EXPECT_EQ(1, VN_dbCheckDatabaseExistence(database.data(), dict));
    // The function writes into its argument: a path inside a database is cut to that of the
    // database, so "db/MODELS" becomes "db". A path that belongs to no database stays as it was.
    EXPECT_EQ(1, VN_dbCheckDatabaseExistence(inside.data(), dict));
    EXPECT_STREQ(path("db").c_str(), inside.c_str());
    EXPECT_EQ(0, VN_dbCheckDatabaseExistence(other.data(), dict));
    EXPECT_EQ(path("other"), other);
}

class Databases : public DatabaseFolder
{
  protected:
    // Returns the code, where makeDatabase() expects success, so that refusals can be tested. It
    // also writes the list file.
    int create(const std::string &name, const std::string &location)
    {
        VN_DbInfo *db = nullptr;
        return VN_dbCreateDatabase(dict, &VN_dbdir, &db, &VN_cid, name.c_str(), path(location).c_str(),
                                   folder.c_str(), /*writeList=*/1);
    }
};

TEST_F(Databases, AreCreatedWithAllChapters)
{
    EXPECT_EQ(VN_DBM_DATABASE_CREATED, create("db", "db"));
    EXPECT_EQ("SUFFIX hrc \nVERSIONS 4 ", read("db/MODELS/Chapter.rsrc"));
    // Chapters that are not stored in the database get no folder.
    EXPECT_FALSE(exists("db/OUTSIDE_DB_FILES"));
    EXPECT_FALSE(exists("db/NSELECTIONS"));

    // An ordinary file takes this path, and no folder can be made below it either.
    write("file");
    EXPECT_EQ(VN_DBM_DATABASE_EXISTS, create("db", "db"));
    EXPECT_EQ(VN_DBM_INSIDE_ANOTHER_DATABASE, create("inner", "db/inner"));
    EXPECT_EQ(VN_DBM_INSIDE_ANOTHER_DATABASE, create("inner", "db/MODELS/inner"));
    EXPECT_EQ(VN_DBM_PATH_EXISTS, create("file", "file"));
    EXPECT_EQ(VN_DBM_PATH_NOT_CREATED, create("deep", "file/deep"));
    // A path with a blank could not be read back from the list, so it is refused before anything
    // is listed.
    EXPECT_EQ(VN_DBM_PATH_NOT_CREATED, create("blank", "with blank"));
    // None of the refused databases may have got into the list.
    EXPECT_EQ("DATABASE db \nPATH " + path("db") + " \n", read("DatabaseDir.rsrc"));
}

// A folder that its group may write, and that passes the group on (setgid), belongs to a team. The folders of a
// database in it get the same rights.
TEST_F(Databases, BelongToTheTeamOfTheirFolder)
{
    constexpr int setgid = 02000, writes = 020;
    for (const int mask : {002, 022, 077})
        for (const int above : {0, writes, setgid, setgid | writes}) {
            SCOPED_TRACE(testing::Message()
                         << std::oct << "mask " << mask << ", folder above " << (0755 | above));
            const std::string team = "team" + std::to_string(mask) + "-" + std::to_string(above);
            std::filesystem::create_directory(folder / team);
            chmod(path(team).c_str(), mode_t(0755 | above));

            // The folder above has its rights from chmod, which ignores the mask. The mask holds
            // for the whole process, so it is set just while the database makes its folders, and
            // put back before the checks.
            const mode_t former = umask(mode_t(mask));
            VN_DbInfo *db = makeDatabase((team + "/db").c_str());
            VN_dbCheckCreateShareSubdir(db, chapter(VN_CHAP_MODELS));
            enter(db, "SCENES");
            const __VN_Elem *shot = addElement(VN_CHAP_SCENES, "shot.1-0");
            // Two levels at once: the call below must make "film" and "film/day", both with the
            // right access.
            VN_strSet(&shot->listNode->subdir, "film/day/");
            vn_provideFolder(db, shot->listNode);
            umask(former);

            // A mask of 077 shuts the group out, and this wish of the user counts more than the
            // team's folder.
            const bool isTeams = above == (setgid | writes) && mask != 077;
            // With mask 022, a team's folder gives 0755 | 02000 | 020 = 02775. If the folder above
            // has setgid but isn't writable for the group, the result is 02755, and with mask 077
            // it is 02700.
            const int expected = (0777 & ~mask) | (above & setgid) | (isTeams ? writes : 0);
            for (const char *made : {"", "/MODELS", "/MODELS/SHARE", "/SCENES/film", "/SCENES/film/day"})
                EXPECT_EQ(expected, VN_dbGetFileAccess(path(team + "/db" + made).c_str()) & 07777) << made;
            // Files follow the mask alone, even in a team's database: mask 022 gives 0644.
            EXPECT_EQ(0666 & ~mask,
                      VN_dbGetFileAccess(path(team + "/db/MODELS/Chapter.rsrc").c_str()) & 07777);
        }
}

// Saves go to the database in VN_pDbiout: after a deletion the pointer must not refer to another database by chance.
TEST_F(Databases, LeaveTheListWithoutMovingTheOthers)
{
    VN_DbInfo *first = makeDatabase("first"), *second = makeDatabase("second");
    VN_pDbiin = second;
    VN_pDbiout = first;
    dict->db = first;
    // One element file is enough to make the database count as not empty.
    write("first/MODELS/a.1-0.hrc");

    // Deletes whatever stands first, so each call works on the database that the last deletion
    // left in front.
    const auto remove = [&](bool deleteFiles, bool onlyIfEmpty) {
        return VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], deleteFiles, onlyIfEmpty, /*writeList=*/1,
                                   folder.c_str());
    };
    EXPECT_EQ(VN_DBM_DATABASE_NOT_EMPTY, remove(true, true));
    EXPECT_TRUE(exists("first/MODELS/a.1-0.hrc"));
    EXPECT_EQ(VN_DBM_DATABASE_DELETED, remove(true, false));
    EXPECT_FALSE(exists("first"));
    EXPECT_EQ(second, VN_pDbiin);
    // VN_pDbiout pointed to the deleted database and moves to the one that is left, while the
    // dictionary's pointer is cleared. When the last database goes, VN_pDbiout becomes null as
    // well.
    EXPECT_EQ(second, VN_pDbiout);
    EXPECT_EQ(nullptr, dict->db);

    // Without deleteFiles, the database leaves the list and its files stay.
    EXPECT_EQ(VN_DBM_DATABASE_UNLISTED, remove(false, false));
    EXPECT_TRUE(exists("second"));
    EXPECT_EQ("", read("DatabaseDir.rsrc"));
    EXPECT_EQ(nullptr, VN_pDbiout);

    makeDatabase("third");
    // This folder is no chapter. It must survive and keeps the database's folder in place, yet the
    // deletion counts as done.
    write("third/letters/to_mother");
    EXPECT_EQ(VN_DBM_DATABASE_DELETED, remove(true, false));
    EXPECT_FALSE(exists("third/MODELS"));
    EXPECT_TRUE(exists("third/letters/to_mother"));
}

// An autosave renames its database, whose name may differ from that of its directory.
TEST_F(Databases, AreRenamedByTheirDirectory)
{
    std::string name = "BACKUP", location = path("bkp");
    VN_DbInfo db;
    VN_dbInfoInit(&db);
    // Both pointers lead into the local strings, which must live as long as db is used.
    db.name = name.data();
    db.path = location.data();
    ASSERT_EQ(1, VN_dbCreateExtDatabase(&db));
    EXPECT_TRUE(exists("bkp/SCENES/Chapter.rsrc"));

    // Here 0 means success, while the calls that create and delete return 1 for it.
    EXPECT_EQ(0, VN_dbRenameExtDatabase(&db, "BACKUP_TMP"));
    // The new path is left in a global buffer. The folder takes the new name in the place where it
    // was, whatever the database was called.
    EXPECT_EQ(path("BACKUP_TMP"), VN_dBWorkFname);
    EXPECT_TRUE(exists("BACKUP_TMP/SCENES"));
    EXPECT_FALSE(exists("bkp"));

    EXPECT_EQ(1, VN_dbDeleteExtDatabase(path("BACKUP_TMP").c_str()));
    EXPECT_FALSE(exists("BACKUP_TMP"));
    // Nothing is left to delete, so the second call reports failure.
    EXPECT_EQ(0, VN_dbDeleteExtDatabase(path("BACKUP_TMP").c_str()));
}

TEST_F(Databases, ShareElementsInASubdirectory)
{
    VN_DbInfo *db = makeDatabase("db");
    // The first call makes the subdirectory and returns 0; the second finds it and returns 1.
    EXPECT_EQ(0, VN_dbCheckCreateShareSubdir(db, chapter(VN_CHAP_MODELS)));
    EXPECT_EQ(1, VN_dbCheckCreateShareSubdir(db, chapter(VN_CHAP_MODELS)));

    const int index = VN_dbInfoGetChapterIndex(db, "MODELS");
    EXPECT_EQ(VN_DBM_CHAPTER_NOT_EMPTY,
              VN_dbChapterDelete(db, &db->chaps[index], 1)); // the empty subdirectory counts
    // With 0, the chapter goes together with what is in it.
    EXPECT_EQ(VN_DBM_CHAPTER_DELETED, VN_dbChapterDelete(db, &db->chaps[index], 0));
    EXPECT_FALSE(exists("db/MODELS"));
}

TEST_F(Databases, AreLockedByOneAtATime)
{
    VN_DbInfo *db = makeDatabase("db");
    // Under this mask an ordinary new file would get 0600.
    const mode_t mask = umask(077);
    EXPECT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    umask(mask);
    EXPECT_EQ(0644, VN_dbGetFileAccess(path("db/VN_DB_LOCK__").c_str()) & 0777); // other users must see the lock

    // The lock can't be taken twice, not even by the process that holds it. The refusal leaves the
    // text about the holder in VN_dBWorkFnameExt.
    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    EXPECT_EQ(0u, std::string(VN_dBWorkFnameExt).find(std::string("Locked by user ") + VN_username + " on "));

    // Replaces the lock by text that names no holder; forcing must write a complete lock in its
    // place.
    write("db/VN_DB_LOCK__", "old");
    EXPECT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_FORCE));
    EXPECT_EQ(0u, read("db/VN_DB_LOCK__").find("Locked by user"));
    EXPECT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK));
    // The lock is already given back, so there is nothing to return.
    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK));
    EXPECT_FALSE(exists("db/VN_DB_LOCK__"));
}

// Runs `work` in another process, whose exit status is the result of `work`. Returns the process.
template <class Work>
static pid_t startProcess(Work work)
{
    const pid_t process = fork();
    // The child must leave through _exit(): otherwise it would go on with the test and then run
    // the fixture's TearDown and the exit handlers of its parent.
    if (process == 0)
        _exit(work());
    return process;
}

// Waits for the process and returns the status as waitpid() gives it. The exit code stands above
// the low 8 bits, so an exit with 3 gives 768.
static int endOf(pid_t process)
{
    int status = -1;
    waitpid(process, &status, 0);
    return status;
}

// No process may see a half-made database, and a process that comes later uses the one that exists.
TEST_F(Databases, AreMadeByManyAtOnce)
{
    for (int round = 0; round < 10; ++round) {
        const std::string name = "db" + std::to_string(round);
        const auto make = [&] {
            std::string location = path(name);
            const int code = create(name, name);
            // Losing the race is fine, provided that the path which is in the way is already a
            // complete database at that moment.
            return code == VN_DBM_DATABASE_CREATED ||
                           (code == VN_DBM_PATH_EXISTS && VN_dbCheckDatabaseExistence(location.data(), dict))
                       ? 0
                       : code;
        };
        // Looks the moment the folder appears. If the folder were made first and filled
        // afterwards, some of these chapters could still be missing.
        const auto look = [&] {
            while (!exists(name))
                usleep(10);
            return exists(name + "/SCENES") && exists(name + "/WAVES") && exists(name + "/ANIMATION") ? 0 : 1;
        };
        // The watcher starts first, so that it is likely to be waiting when the folder appears.
        const pid_t processes[] = {startProcess(look), startProcess(make), startProcess(make),
                                   startProcess(make)};
        for (const pid_t process : processes)
            EXPECT_EQ(0, endOf(process) >> 8);
    }
}

TEST_F(Databases, NeverHaveTwoHoldersOfTheirLock)
{
    VN_DbInfo *db = makeDatabase("db");
    const std::string inside = path("inside");
    const auto race = [&] {
        // Counts successful takes only, and tries again at once after a refusal. The three
        // processes together take the lock 10002 times.
        for (int taken = 0; taken < 3334;) {
            if (!VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE))
                continue;
            // O_EXCL makes this fail if the file exists, which means that another process is
            // between taking the lock and giving it back.
            const int alone = open(inside.c_str(), O_CREAT | O_EXCL, 0600);
            if (alone < 0)
                return 1;
            close(alone);
            // The file must be gone before the lock is given back, or the next holder would find
            // it and report a second holder that isn't there.
            if (unlink(inside.c_str()) != 0 || !VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK))
                return 2;
            ++taken;
        }
        return 0;
    };
    const pid_t racers[] = {startProcess(race), startProcess(race), startProcess(race)};
    for (const pid_t racer : racers)
        EXPECT_EQ(0, endOf(racer));
    EXPECT_FALSE(exists("db/VN_DB_LOCK__"));
}

TEST_F(Databases, StayLockedByWhoForcedTheLock)
{
    VN_DbInfo *db = makeDatabase("db");
    int forced[2];
    ASSERT_EQ(0, pipe(forced));
    ASSERT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    // The child takes over the lock, reports this with one byte, and then waits in pause(), so
    // that the lock has a living holder until the child is killed.
    const pid_t other = startProcess([&] {
        VN_dbSetDbWriteLock(db, VN_DBLOCK_FORCE);
        return int(::write(forced[1], "", 1)) + pause();
    });
    char byte;
    // Blocks until the child has forced the lock; without this the checks below could run too
    // early.
    ASSERT_EQ(1, ::read(forced[0], &byte, 1));

    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_GIVE_BACK)); // the lock now belongs to the other process
    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    kill(other, SIGKILL);
    // A killed process keeps its number until its parent has waited for it, so this must come
    // before the next attempt to take the lock.
    endOf(other);
    EXPECT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE)); // the process that held the lock has ended
    close(forced[0]);
    close(forced[1]);
}

// After a restart another process may have the number of the lock's holder. Older programs write nothing but that
// number.
TEST_F(Databases, LoseTheLockOfAProcessFromBeforeARestart)
{
    VN_DbInfo *db = makeDatabase("db");
    const std::string lock = "db/VN_DB_LOCK__";
    ASSERT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    // The second line of the lock describes its holder. Its first two words go into process, so "A
    // B C D" would give "A B", and older is the lock without the words after them.
    const std::string own = read(lock), second = own.substr(own.find('\n') + 1),
                      process = second.substr(0, second.find(' ', second.find(' ') + 1)),
                      older = own.substr(0, own.find('\n') + 1) + process + "\n";
    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    write(lock, older);
    // The older form lacks the mark of the start, but its process, this one, is still running, so
    // the lock holds.
    EXPECT_EQ(0, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    // Cuts off the line break and adds the mark of another start. The number belongs to a running
    // process, but not to the one that took the lock, so the lock is lost.
    write(lock, older.substr(0, older.size() - 1) + " another-start/77\n");
    EXPECT_EQ(1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
    // The new lock must describe this process just as the first one did. The first line is left
    // out; its length in the old lock is used for both.
    EXPECT_EQ(own.substr(own.find('\n')), read(lock).substr(own.find('\n')));

    // Processes of another machine can't be checked, even if the name of the machine is the same.
    write(lock, older.substr(0, older.size() - 1) + " another-start/77 another-machine\n");
    // Without this file there is nothing to tell machines apart by, so the other start decides and
    // the lock can be taken.
    EXPECT_EQ(std::filesystem::exists("/etc/machine-id") ? 0 : 1, VN_dbSetDbWriteLock(db, VN_DBLOCK_TAKE));
}

} // namespace
