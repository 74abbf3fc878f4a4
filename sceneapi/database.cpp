// The list of databases

#include "sceneapi/database.h"

#include <errno.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <optional>
#include <string>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/types.h"
#include "sceneapi/unlisted_database.h"

// Lets clients work with the core's list of databases, VN_dbdir, through numbers. A number is
// worked out from the place in the list on each call and isn't stored here, so it stays right only
// as long as the list keeps its order. The newer functions return a status and give their result
// through a pointer, while most of the older ones return the number itself. Both share the helpers
// that find, list and create databases, and loading or creating one through the newer functions
// needs the dictionary that vn_currentDict() returns.
static constexpr size_t pathLimit = 1023; // of new paths; file names are added to them in buffers of 1024

// ---- Numbers

static int databaseGetId(VN_DbInfo *db)
{
    // Null gives 0, the number for none, so callers can pass on the result of a failed search. The
    // first entry has index 0 and gets number 1.
    return db ? VN_dbDirGetDatabaseIndex(&VN_dbdir, db) + 1 : 0;
}

static bool isListed(int dbase)
{
    // Guards the access to dbs[dbase - 1]: with three databases 1 to 3 pass, while 0 and 4 don't.
    return dbase >= 1 && dbase <= VN_dbdir.count;
}

int qln_databaseGetInfo(int dbase, VN_DbInfo **db, const char *caller)
{
    if (!isListed(dbase))
        return VN_error(VN_ERR_DATABASE, caller);

    *db = VN_dbdir.dbs[dbase - 1];

    return 0;
}

int QLN_databaseQLN2VANT(int dbase, VN_DbInfo **db)
{
    if (!db)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseQLN2VANT():vn_db:");
    // Without the flag a wrong number is refused silently. With it the call goes on to
    // qln_databaseGetInfo, which fails on the same test but also reports it.
    if (!isListed(dbase) && !qln_verifyFlagGet(QLN_VERIFY_DATABASES))
        return VN_ERR_DATABASE;

    return qln_databaseGetInfo(dbase, db, "QLN_databaseQLN2VANT:");
}

char *QLN_extractPathSeparator(const char *path)
{
    // The result points into the caller's text and isn't to be freed. Within this file it serves
    // to tell a path from a plain name.
    return path ? const_cast<char *>(strrchr(path, '/')) : nullptr;
}

// ---- Searches

// Finds a database by the folder that the path leads to, whatever links are on the way.
static VN_DbInfo *databaseGetByPath(const char *path)
{
    struct stat wanted, listed;
    // stat follows links, so two different paths to one folder give the same device and inode.
    if (stat(VN_diskPath(path).c_str(), &wanted) != 0)
        return nullptr;

    // A listed database whose folder is gone fails in stat and is passed over; the search goes on
    // behind it.
    for (int i = 0; i < VN_dbdir.count; ++i)
        if (stat(VN_dbdir.dbs[i]->path, &listed) == 0 && listed.st_dev == wanted.st_dev &&
            listed.st_ino == wanted.st_ino)
            return VN_dbdir.dbs[i];
    return nullptr;
}

// The beginning of a name is enough if it fits a single database.
static VN_DbInfo *databaseGet(const char *path)
{
    // The "/" decides: "./shots" is looked up as a folder, "shots" as a name in the list.
    if (QLN_extractPathSeparator(path))
        return databaseGetByPath(path);

    VN_DbInfo *db = nullptr;
    int count;
    // A beginning that fits several names gives null like an unknown name: "sho" finds nothing if
    // both "shots" and "shops" are listed.
    return VN_dbDirSearchDatabaseFromName(&VN_dbdir, path, &db, &count) == VN_DBT_FOUND ? db : nullptr;
}

static std::string fullPath(const char *name)
{
    // "shots" becomes VN_cwd + "/shots"; a text with a "/" in it keeps its own folder.
    return VN_diskPath(QLN_extractPathSeparator(name) ? name : std::string(VN_cwd) + "/" + name);
}

// Refuses work before QLN_Init, which reads what a database consists of.
static int refuseBeforeInit(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/database", line);
}

static bool isDatabase(std::string path)
{
    // Without a dictionary there is nothing to compare the folder with, so the answer is false.
    // The path is taken by value because the core's function wants text that it may write to.
    return vn_currentDict() && VN_dbCheckDatabaseExistence(path.data(), vn_currentDict());
}

// ---- The newer functions

int QLN_databaseGetCurrent(int *dbase, int input)
{
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseGetCurrent:dbase:");

    *dbase = databaseGetId(input ? VN_pDbiin : VN_pDbiout);

    return 0;
}

int QLN_databaseSwap(int input, const int *dbase, int *old, int *swapped)
{
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseSwap:new_dbase:");
    if (!swapped)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseSwap:swapped:");

    // Stays null for number 0, which leaves the core without a current database. A wrong number
    // returns before anything has changed.
    VN_DbInfo *wanted = nullptr;
    if (*dbase != 0)
        if (const int status = QLN_databaseQLN2VANT(*dbase, &wanted))
            return status;

    // A reference to the core's own pointer, so that the assignment below switches the database
    // for the core and not just a copy.
    VN_DbInfo *&current = input ? VN_pDbiin : VN_pDbiout;
    // Has to come before the assignment, which overwrites the former database. The wanted number
    // has been read by now, so `old` may point to the same variable as `dbase`. If 2 is current,
    // asking for 3 sets *swapped to 1, asking for 2 sets it to 0.
    if (old)
        *old = databaseGetId(current);
    *swapped = old && wanted != current;
    current = wanted;

    return 0;
}

int QLN_databaseIsExistent(const char *name, int *exists)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseIsExistent():dbname:");
    if (!exists)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseIsExistent():exists:");

    *exists = isDatabase(fullPath(name));

    return 0;
}

// A folder with neither scenes nor models is a library of shaders.
static void databaseCheckKind(VN_DbInfo *db)
{
    // One of the two folders is enough to leave the type as it is.
    for (const char *chapter : {"SCENES", "MODELS"})
        if (access((db->path + std::string("/") + chapter).c_str(), F_OK) == 0)
            return;
    db->type = VN_DB_SHADER_LIBRARY;
}

// Databases are listed by their whole paths, since scenes name their pictures by them and are also read from other
// folders. A "/" at the end would make it another path.
static std::string listedPath(const std::string &path)
{
    // Just a relative path is completed and tidied: "../lib/./a" in /work/x becomes "/work/lib/a".
    // One that begins with "/" keeps its ".." parts and links.
    std::string absolutePath =
        path.starts_with('/') ? path : std::filesystem::absolute(path).lexically_normal().string();
    // The size test keeps the root folder "/" from becoming an empty text.
    while (absolutePath.size() > 1 && absolutePath.ends_with('/'))
        absolutePath.pop_back();
    return absolutePath;
}

static VN_DbInfo *listDatabase(const char *name, const char *path, bool quiet)
{
    // Both texts are handed over as heap copies, since the string from listedPath ends with this
    // statement.
    VN_DbInfo *db = VN_dbDirAddDatabase(&VN_dbdir, strdup(name), strdup(listedPath(path).c_str()));
    // The chapters can be listed only for an entry that exists, so it is added first and taken out
    // again if no chapter is found. deleteFiles 0 matters here: the folder may be anything that
    // the client named, and must stay on the disk.
    if (db && VN_dbDatabaseListChapters(vn_currentDict(), db, quiet) < 1) {
        VN_dbDatabaseDelete(&VN_dbdir, db, /*deleteFiles=*/0, /*onlyIfEmpty=*/1, /*writeList=*/0, VN_cwd);
        return nullptr;
    }
    return db;
}

// The message differs where the folder can't be read, since there may well be a database.
static int tellNoDatabase(const char *caller, const char *path)
{
    // errno means something only after access has failed, hence the order of the tests. A folder
    // needs both rights, reading to list it and execution to enter it.
    if (access(fullPath(path).c_str(), R_OK | X_OK) != 0 && errno == EACCES) {
        // The message has a general code, but the status returned is the same as for a missing
        // database, so clients have one value to test.
        VN_error(VN_ERR_ERROR,
                 (std::string(caller) + " " + path + " can't be read: " + strerror(EACCES)).c_str());
        return VN_ERR_NOT_A_DATABASE;
    }
    return VN_error(VN_ERR_NOT_A_DATABASE, caller, path);
}

int QLN_databaseLoad(const char *path, int *dbase)
{
    if (!path)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseLoad():dbpath:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseLoad():dbase:");
    if (!vn_currentDict())
        return refuseBeforeInit(__LINE__);

    // The list comes first, so a database that is in it already keeps its number and isn't added
    // twice. Just if the search fails is the folder itself tested and listed.
    VN_DbInfo *db = databaseGet(path);
    if (!db && isDatabase(fullPath(path)))
        db = listDatabase(vn_unnamedDatabase, path, /*quiet=*/true);
    if (!db)
        return tellNoDatabase("QLN_databaseLoad()", path);

    // Also done for a database that was found in the list.
    databaseCheckKind(db);
    *dbase = databaseGetId(db);

    return 0;
}

// Some of the texts come from errno as the failed creation left it, so nothing that may change
// errno can go between that call and this one.
static std::string whyNotCreated(int result, const std::string &path)
{
    switch (result) {
    case VN_DBM_INSIDE_ANOTHER_DATABASE:
        return "it would lie in another database";
    case VN_DBM_DATABASE_EXISTS:
        return "there is one already";
    case VN_DBM_PATH_EXISTS:
        // access fails with EACCES where rights are missing, and then that is the reason given.
        // Otherwise the path is simply taken by something that isn't a database.
        return access(VN_diskPath(path).c_str(), R_OK) != 0 && errno == EACCES ? strerror(EACCES)
                                                                               : "something else is there";
    case VN_DBM_PATH_NOT_CREATED:
        // EINVAL gets a text of its own, as the system's text wouldn't point to the name.
        return errno == EINVAL ? "the list of databases can't have such a name" : strerror(errno);
    case VN_DBM_LIST_NOT_WRITTEN:
        return "the list of databases can't be written";
    }
    // Results without a case of their own end here.
    return std::string("a folder in it can't be made: ") + strerror(errno);
}

// Null, with a message that tells the client why, if the database can't be made.
static VN_DbInfo *create(const char *caller, const char *name, const std::string &path, int writeList)
{
    VN_DbInfo *db = nullptr;
    const int result =
        VN_dbCreateDatabase(vn_currentDict(), &VN_dbdir, &db, &VN_cid, name, path.c_str(), VN_cwd, writeList);
    if (result == VN_DBM_DATABASE_CREATED)
        return db;
    // The path leads the message, as in "/projects/shots: there is one already". Callers needn't
    // report the failure again.
    VN_error(VN_ERR_CREATE_DATABASE, caller, (path + ": " + whyNotCreated(result, path)).c_str());
    return nullptr;
}

int QLN_databaseNew(const char *path, const char *name, int writeList, int *dbase)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseNew():dbname:");
    if (!path)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseNew():dbpath:");
    if (!dbase)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseNew():dbase:");
    // The "/" between them takes one more character: lengths of 1000 and 22 give 1023, which is
    // just allowed, and 1000 and 23 are refused.
    if (strlen(path) + strlen(name) >= pathLimit)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseNew: path and name strings too long");
    if (!vn_currentDict())
        return refuseBeforeInit(__LINE__);

    // A relative path is made absolute before the creation, so the same text serves for the
    // folder, the list and the message.
    const std::string full = listedPath(std::string(path) + "/" + name);
    VN_DbInfo *db = create("QLN_databaseNew()", name, full, writeList);
    if (!db)
        return VN_ERR_CREATE_DATABASE;
    *dbase = databaseGetId(db);

    return 0;
}

int QLN_databaseIsEmpty(const char *name, int *isEmpty)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseIsEmpty:dbname:");
    if (!isEmpty)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseIsEmpty:is_empty:");

    // A listed database is answered for at once, and the beginning of its name is enough, unlike
    // for deletion.
    if (VN_DbInfo *db = databaseGet(name)) {
        *isEmpty = VN_dbDatabaseIsEmpty(db);
        return 0;
    }

    const std::string path = fullPath(name);
    if (!isDatabase(path))
        return VN_error(VN_ERR_DATABASE_NOT_FOUND, "QLN_databaseIsEmpty()", name);

    UnlistedDatabase unlisted(path);
    // The record is new, so its chapters have to be listed before it can be asked whether it is
    // empty.
    if (VN_dbDatabaseListChapters(vn_currentDict(), unlisted.db, /*quiet=*/1) < 1)
        return VN_error(VN_ERR_NOT_A_DATABASE, "QLN_databaseIsEmpty()", name);
    *isEmpty = VN_dbDatabaseIsEmpty(unlisted.db);

    return 0;
}

int QLN_databaseDelete(const char *name)
{
    if (!name)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_databaseDelete:dbname:");

    // The beginning of a name isn't enough to delete a database.
    VN_DbInfo *db = databaseGet(name);
    // If "shots" is the only match, databaseGet("sho") returns it, but the names differ and it is
    // dropped; "sho" is then tried as a folder of the working directory. A path is exempt, because
    // it was matched by the folder itself.
    if (db && !QLN_extractPathSeparator(name) && strcmp(db->name, name) != 0)
        db = nullptr;

    // A copy, since the message after a failed deletion needs the path and shouldn't rely on the
    // record any more.
    const std::string path = db ? db->path : fullPath(name);
    if (!db && !isDatabase(path))
        return VN_error(VN_ERR_NOT_A_DATABASE, "QLN_databaseDelete()", name);

    // Declared outside the condition, so that the record which db then points to lives until the
    // deletion is over.
    std::optional<UnlistedDatabase> unlisted;
    if (!db)
        db = unlisted.emplace(path).db;
    // onlyIfEmpty is 0, so a database with scenes in it is deleted as well.
    if (VN_dbDatabaseDelete(&VN_dbdir, db, /*deleteFiles=*/1, /*onlyIfEmpty=*/0, /*writeList=*/1, VN_cwd) !=
        VN_DBM_DATABASE_DELETED)
        return VN_error(VN_ERR_DELETE_DATABASE_AT, "QLN_databaseDelete()", path.c_str());

    return 0;
}

// ---- Its texts

static int getLength(int dbase, char *VN_DbInfo::*text, int *length, const char *missing)
{
    if (!length)
        return VN_error(VN_ERR_BAD_ARGUMENT, missing);

    VN_DbInfo *db = nullptr;
    // The member pointer picks the name or the path. A null text has length 0.
    if (const int status = QLN_databaseQLN2VANT(dbase, &db))
        return status;
    *length = db->*text ? int(strlen(db->*text)) : 0;

    return 0;
}

static int getText(int dbase, char *VN_DbInfo::*text, int size, char *buffer, const char *missing,
                   const char *tooSmall)
{
    if (!buffer)
        return VN_error(VN_ERR_BAD_ARGUMENT, missing);

    // Done before the number is checked, so that a caller who ignores the status finds an empty
    // text even for a wrong number. With size 0 the buffer isn't touched.
    if (size > 0)
        buffer[0] = 0;
    VN_DbInfo *db = nullptr;
    if (const int status = QLN_databaseQLN2VANT(dbase, &db))
        return status;

    return qln_copyText(db->*text, size, buffer, tooSmall);
}

int QLN_databaseGetNameLength(int dbase, int *length)
{
    return getLength(dbase, &VN_DbInfo::name, length, "QLN_databaseGetNameLength()lengthName:");
}

int QLN_databaseGetName(int dbase, int size, char *name)
{
    return getText(dbase, &VN_DbInfo::name, size, name,
                   "QLN_databaseGetName()name:", "Buffer is too small for the database name.\n");
}

int QLN_databaseGetPathLength(int dbase, int *length)
{
    return getLength(dbase, &VN_DbInfo::path, length, "QLN_databaseGetPathLength()lengthPath:");
}

int QLN_databaseGetPath(int dbase, int size, char *path)
{
    return getText(dbase, &VN_DbInfo::path, size, path,
                   "QLN_databaseGetPath()path:", "Buffer is too small for the database path.\n");
}

// ---- The older functions

int QLN_dbGet(const char *name)
{
    // A null name takes the same way as an unknown one: a message and 0.
    VN_DbInfo *db = name ? VN_dbDirGetDatabaseFromName(&VN_dbdir, name) : nullptr;
    if (!db)
        VN_error(VN_ERR_DATABASE_NOT_FOUND, "QLN_dbGet()", name ? name : "");

    return databaseGetId(db);
}

int QLN_dbOpen(const char *path)
{
    if (!path)
        return 0;

    const std::string full = fullPath(path);
    // Unlike QLN_databaseLoad this doesn't search the list first, and it names the entry after the
    // path instead of vn_unnamedDatabase. A folder without chapters is turned down by
    // listDatabase.
    VN_DbInfo *db = listDatabase(VN_dbfilenameRemovePath(path), full.c_str(), /*quiet=*/false);
    if (!db)
        VN_error(VN_ERR_NOT_A_DATABASE, "QLN_dbOpen()", full.c_str());

    return databaseGetId(db);
}

int QLN_dbCreate(const char *path, const char *name, int writeList)
{
    if (!path)
        return 0;
    if (!name)
        name = vn_unnamedDatabase;

    std::string full = path;
    // "/projects" and "/projects/" both lead to "/projects/shots".
    if (!full.ends_with('/'))
        full += '/';
    full += name;

    // The separator is part of the text by now, so 1023 characters still pass, as in
    // QLN_databaseNew.
    if (full.size() > pathLimit) {
        VN_error(VN_ERR_CREATE_DATABASE, "QLN_dbCreate()", full.c_str());
        return 0;
    }
    return databaseGetId(create("QLN_dbCreate()", name, full, writeList));
}

int QLN_dbDelete(int dbase, int force)
{
    VN_DbInfo *db = nullptr;
    if (const int status = qln_databaseGetInfo(dbase, &db, "QLN_dbDelete()"))
        return status;

    // Copied for the message, as db shouldn't be used after the deletion.
    const std::string path = db->path;
    // `force` is turned round: 0 becomes onlyIfEmpty 1.
    if (VN_dbDatabaseDelete(&VN_dbdir, db, /*deleteFiles=*/1, !force, /*writeList=*/1, VN_cwd) !=
        VN_DBM_DATABASE_DELETED)
        return VN_error(VN_ERR_DELETE_DATABASE_AT, "QLN_dbDelete()", path.c_str());

    return 0;
}
