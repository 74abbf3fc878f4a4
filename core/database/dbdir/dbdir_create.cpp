#include <errno.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/dbdir/new_folder.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile/load_steps.h"
#include "core/system/latin.h"
#include "core/system/temporary.h"

// The result doesn't end in "/"; "/a/b" gives "/a".
static std::string parentDirectory(std::string path)
{
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();
    const size_t slash = path.rfind('/');
    if (slash == path.npos)
        return ".";
    return path.substr(0, std::max<size_t>(slash, 1));
}

// Folders that don't exist yet are skipped: the first existing folder above decides.
static bool liesInDatabase(VN_ElemDict *dict, VN_DbDir *dir, const char *path)
{
    std::string parent = parentDirectory(path);
    while (access(parent.c_str(), F_OK) != 0 && parent != "." && parent != "/")
        parent = parentDirectory(parent);
    VN_DbInfo *db;
    int count;
    return VN_dbDirSearchDatabaseFromPath(dir, parent.c_str(), VN_DBTSEARCH_EXACT, &db, &count) ==
               VN_DBT_FOUND ||
           VN_dbCheckDatabaseExistence(parent.data(), dict);
}

// Whether a folder is empty or contains nothing but some chapters: its creation as a database was interrupted, or
// chapters were deleted. Folders with other contents aren't used, since these may belong to somebody
static bool canBecomeDatabase(const VN_ElemDict *dict, const std::string &path)
{
    namespace fs = std::filesystem;
    std::error_code error;
    int present = 0, missing = 0, entries = 0;
    for (int i = 0; i < dict->nbChapters; ++i)
        if (dict->chapters[i].kind == VN_STORED_IN_DATABASE)
            ++(fs::is_directory(path + "/" + dict->chapters[i].name, error) ? present : missing);
    for (auto entry = fs::directory_iterator(path, error); !error && entry != fs::end(entry);
         entry.increment(error))
        ++entries;
    return !error && missing > 0 && entries == present;
}

static int createChapters(VN_ElemDict *dict, const std::string &path)
{
    std::string folder = path;
    VN_DbInfo db;
    VN_dbInfoInit(&db);
    db.path = folder.data();
    return vn_dbCreateChapters(dict, &db, /*noRecord=*/1) ? VN_DBM_DATABASE_CREATED
                                                          : VN_DBM_CHAPTERS_NOT_CREATED;
}

// Creates the database under a temporary name first, so that nobody finds an incomplete one, even if this process dies.
static int createWholeDatabase(VN_ElemDict *dict, const std::string &path)
{
    const std::string parent = parentDirectory(path);
    if (!vn_makeFolders(parent)) {
        errno = errno == EEXIST ? ENOTDIR : errno;
        return VN_DBM_PATH_NOT_CREATED;
    }
    // "/." makes this another name: Temporary searches a folder only once by one name for what killed processes have
    // left, and must not skip this folder later.
    Temporary temporary;
    if (!temporary.makeFolder(parent + "/."))
        return VN_DBM_PATH_NOT_CREATED;
    const std::string made = temporary.path() + "/database";
    if (!vn_makeFolderFor(parent, made))
        return VN_DBM_PATH_NOT_CREATED;
    if (const int code = createChapters(dict, made); code != VN_DBM_DATABASE_CREATED)
        return code;
    if (rename(made.c_str(), path.c_str()) == 0)
        return VN_DBM_DATABASE_CREATED;
    // Another process has created a database there meanwhile: both use it.
    const bool isThere = errno == ENOTEMPTY || errno == EEXIST;
    return isThere ? createChapters(dict, path) : VN_DBM_PATH_NOT_CREATED;
}

int VN_dbCreateDatabase(VN_ElemDict *dict, VN_DbDir *dir, VN_DbInfo **db, const VN_ChapIds *,
                        const char *name, const char *text, const char *listDir, int writeList)
{
    const std::string diskPath = VN_diskPath(text);
    const char *path = diskPath.c_str();
    int index;
    if (VN_dbDirDbExistInList(dir, name, path, &index))
        return VN_DBM_DATABASE_EXISTS;
    if (liesInDatabase(dict, dir, path))
        return VN_DBM_INSIDE_ANOTHER_DATABASE;
    const bool isThere = access(path, F_OK) == 0;
    if (isThere && !canBecomeDatabase(dict, diskPath))
        return VN_DBM_PATH_EXISTS;
    errno = EINVAL;
    if (!name[0] || (writeList && !vn_dbCanBeListed(name, path)))
        return VN_DBM_PATH_NOT_CREATED;

    // An existing folder may be a mount point, or the user may have no permission to create others beside it.
    const int code = isThere ? createChapters(dict, diskPath) : createWholeDatabase(dict, diskPath);
    if (code != VN_DBM_DATABASE_CREATED)
        return code;
    VN_DbInfo *added = VN_dbDirAddDatabase(dir, strdup(name), strdup(path));
    if (!added || !VN_dbDatabaseListChapters(dict, added, /*quiet=*/0))
        return VN_DBM_CHAPTERS_NOT_CREATED;
    if (writeList && VN_dbDatabaseDirWrite(dir, listDir, nullptr, /*append=*/1) != VN_DBM_LIST_SAVED)
        return VN_DBM_LIST_NOT_WRITTEN;
    *db = added;

    return VN_DBM_DATABASE_CREATED;
}

int VN_dbCreateExtDatabase(VN_DbInfo *db)
{
    VN_ElemDict *dict = vn_currentDict();
    return db && db->path && dict && vn_makeFolder(db->path) && vn_dbCreateChapters(dict, db, /*noRecord=*/1);
}

int VN_dbRenameExtDatabase(VN_DbInfo *db, const char *name)
{
    if (!db || !db->path)
        return -1;

    const std::string target = parentDirectory(db->path) + "/" + name;
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", target.c_str());
    return rename(db->path, target.c_str()) == 0 ? 0 : -1;
}

int VN_dbDeleteExtDatabase(const char *path)
{
    if (!path || access(path, W_OK) != 0)
        return 0;

    std::error_code error;
    std::filesystem::remove_all(path, error);
    return !std::filesystem::exists(std::filesystem::symlink_status(path, error));
}

int VN_dbDatabaseIsEmpty(VN_DbInfo *db)
{
    for (int i = 0; i < db->nbChaps; ++i)
        if (VN_dbChapterGetNbFiles(db, &db->chaps[i]) > 0)
            return 0;
    return 1;
}

// Deletes only chapters. If the directory has other contents, it stays.
static bool deleteChapters(const std::string &path)
{
    namespace fs = std::filesystem;
    std::error_code error;
    bool isDone = access(path.c_str(), W_OK) == 0;
    for (const fs::path &chapter : fs::directory_iterator(path, error)) {
        const bool isKnown =
            std::any_of(std::begin(VN_chapInfo), std::end(VN_chapInfo),
                        [&](const auto &info) { return info.name && chapter.filename() == info.name; });
        if (isDone && (isKnown || fs::exists(chapter / "Chapter.rsrc", error)))
            isDone = VN_dbDeleteExtDatabase(chapter.c_str());
    }
    rmdir(path.c_str());
    return isDone;
}

// Takes an entry out of the list without freeing it, since elements use its path and dialogs may point to it.
static void removeFromList(VN_DbDir *dir, int index)
{
    static auto &retired = *new std::vector<VN_DbInfo *>;
    VN_DbInfo *db = dir->dbs[index];
    retired.push_back(db);
    std::copy(dir->dbs + index + 1, dir->dbs + dir->count, dir->dbs + index);
    --dir->count;

    for (VN_DbInfo **current : {&VN_pDbiin, &VN_pDbiout})
        if (*current == db)
            *current = VN_dbSetCurrentDatabase(dir);
    if (VN_pDbLib == db)
        VN_pDbLib = nullptr;

    for (int i = 0; i < VN_nbElemDicts; ++i)
        if (VN_elemDicts[i] && VN_elemDicts[i]->db == db)
            VN_elemDicts[i]->db = nullptr;
    if (VN_dbed.db == db)
        VN_dbed.db = nullptr;
}

int VN_dbDatabaseDelete(VN_DbDir *dir, VN_DbInfo *db, int deleteFiles, int onlyIfEmpty, int writeList,
                        const char *listDir)
{
    if (deleteFiles && onlyIfEmpty && !VN_dbDatabaseIsEmpty(db))
        return VN_DBM_DATABASE_NOT_EMPTY;
    if (deleteFiles && !deleteChapters(db->path))
        return VN_DBM_NO_ACCESS_TO_DELETE_DATABASE;

    if (VN_ElemDict *dict = vn_currentDict())
        vn_elemdictResetOriginDB(dict, db->path);

    const int index = VN_dbDirGetDatabaseIndex(dir, db);
    if (index >= 0) {
        removeFromList(dir, index);
        dir->modified = !writeList;
    }

    // A deleted database is removed from the user's list under all its names, even if this process hasn't read it.
    if (writeList && VN_dbDatabaseDirRemoveEntry(listDir, deleteFiles ? nullptr : db->name, db->path) !=
                         VN_DBM_LIST_SAVED) {
        dir->modified = 1;
        return VN_DBM_LIST_NOT_UPDATED;
    }
    return deleteFiles ? VN_DBM_DATABASE_DELETED : VN_DBM_DATABASE_UNLISTED;
}

int VN_dbChapterDelete(VN_DbInfo *db, VN_DbChap *chapter, int onlyIfEmpty)
{
    if (onlyIfEmpty && VN_dbChapterGetNbFiles(db, chapter) > 0)
        return VN_DBM_CHAPTER_NOT_EMPTY;

    const std::string path = std::string(db->path) + "/" + chapter->name;
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());
    return VN_dbDeleteExtDatabase(path.c_str()) ? VN_DBM_CHAPTER_DELETED : VN_DBM_NO_ACCESS_TO_DELETE_CHAPTER;
}

int VN_dbCheckCreateShareSubdir(VN_DbInfo *db, VN_ElemList *list)
{
    VN_dbSetChapter(db, list->name);
    VN_dbfilepathBuild(db);

    const std::string share = db->curChapPath + std::string("SHARE");
    if (access(share.c_str(), F_OK) == 0)
        return access(share.c_str(), W_OK) == 0 ? 1 : -2;
    return vn_makeFolder(share) ? 0 : -1;
}
