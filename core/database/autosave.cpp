// Every few minutes the scene is saved into the database named "BACKUP".

#include <errno.h>
#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>

#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/latin.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/temporary.h"

namespace fs = std::filesystem;

int32_t VN_backupActive = 0;
int32_t VN_autosaveperiode = 0;
int64_t VN_autosavetime = 0;

static void warn(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_WARNING);
}

// ---- The files. Even if the program dies at any moment, one complete backup exists

// The path in the user's list may end in "/".
static fs::path pathOf(const VN_DbInfo &database)
{
    const fs::path path = database.path;
    return path.has_filename() ? path : path.parent_path();
}

static std::optional<uid_t> ownerOfFile(const fs::path &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? std::optional(status.st_uid) : std::nullopt;
}

// The owner of the scene in a database, if there is a complete one. Its description is the last file of a save
static std::optional<uid_t> ownerOf(const fs::path &database)
{
    const fs::path scenes = database / "SCENES";
    if (access(scenes.c_str(), R_OK | X_OK) != 0 && errno == EACCES) // its owner lets nobody else read it
        return ownerOfFile(database);
    for (const auto &[scene, file] : VN_latestSceneFiles(database))
        if (VN_dbDescriptionIsWhole((scenes / file).c_str()))
            return ownerOfFile(scenes / file);
    return std::nullopt;
}

// Deletes the descriptions first, so that an incomplete deletion leaves nothing that looks like a scene.
static void deleteDatabase(const fs::path &database)
{
    std::error_code ignored;
    fs::remove_all(database / "SCENES", ignored);
    fs::remove_all(database, ignored);
}

static fs::path siblingPath(const fs::path &path, const std::string &ending)
{
    return path.parent_path() / (path.filename().string() + ending);
}

// Where the former backup is while a new one replaces it
static fs::path formerBackupPath(const fs::path &path)
{
    return siblingPath(path, "_TMP");
}

static void restoreFormerBackup(const fs::path &path)
{
    if (!ownerOf(formerBackupPath(path)) || ownerOf(path))
        return;
    deleteDatabase(path);
    std::error_code ignored;
    fs::rename(formerBackupPath(path), path, ignored);
}

// Exchanges both folders, so the former backup is deleted with the temporary folder. Not all file systems can exchange
// folders in one step.
static bool replaceBackup(const fs::path &made, const fs::path &path)
{
    if (renameat2(AT_FDCWD, made.c_str(), AT_FDCWD, path.c_str(), RENAME_EXCHANGE) == 0)
        return true;

    std::error_code none, error;
    deleteDatabase(formerBackupPath(path));
    fs::rename(path, formerBackupPath(path), none);
    fs::rename(made, path, error);
    if (error)
        fs::rename(formerBackupPath(path), path, none);
    return !error;
}

// Several users may share one "BACKUP", and none may replace another user's scene. made: a folder of this user, to
// compare owners, since on some file systems all files have the same owner
static fs::path targetPath(const fs::path &path, const fs::path &made)
{
    const std::optional<uid_t> owner = ownerOf(path);
    return owner && owner != ownerOf(made) ? siblingPath(path, std::string("_of_") + VN_username) : path;
}

// Returns the folder with the new backup. Empty: failed, and the former backup still exists
static fs::path saveInPlaceOfFormer(const VN_DbInfo &backup)
{
    Temporary folder;
    if (!folder.makeFolder(pathOf(backup).parent_path()))
        return {};

    std::string path = folder.path() + "/BACKUP";
    VN_DbInfo made = backup;
    made.path = path.data();
    made.curChap = made.curChapPath = nullptr;
    const bool saved =
        VN_dbCreateExtDatabase(&made) &&
        VN_dbSaveScene(&made, vn_currentDict(), /*backup=*/1, /*selectedOnly=*/0, nullptr, /*noNameCheck=*/0);
    free(made.curChap);
    free(made.curChapPath);
    if (!saved)
        return {};

    const fs::path ownPath = targetPath(pathOf(backup), path);
    restoreFormerBackup(ownPath);
    if (!replaceBackup(path, ownPath))
        return {};
    deleteDatabase(formerBackupPath(ownPath));
    return ownPath;
}

// ---- Timing

static void postponeByMinute(const char *why)
{
    VN_autosavetime = time(nullptr) + 60 - VN_autosaveperiode;
    warn(why);
}

// Restores these two paths, in which file dialogs keep their choice.
class KeptPaths
{
  public:
    KeptPaths() : name(VN_dBWorkFname), nameExt(VN_dBWorkFnameExt) {}
    ~KeptPaths()
    {
        snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", name.c_str());
        snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", nameExt.c_str());
    }
    KeptPaths(const KeptPaths &) = delete;

  private:
    const std::string name, nameExt;
};

void vn_autosaveWhenDue()
{
    const int64_t now = time(nullptr);
    VN_autosavetime = std::min(VN_autosavetime, now); // the clock may have been set back
    if (!VN_backupActive || now < VN_autosavetime + VN_autosaveperiode)
        return;
    const KeptPaths paths;

    VN_showActivity();
    VN_DbInfo *backup = VN_dbDirGetBackupDatabase(&VN_dbdir);
    if (backup)
        restoreFormerBackup(pathOf(*backup));
    if (!backup) {
        warn("AutoSave Deactivated - no BACKUP database");
        VN_backupActive = 0;
    } else if (!VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE))
        postponeByMinute("AutoSave not done: BACKUP database is locked");
    else {
        const fs::path path = saveInPlaceOfFormer(*backup);
        const bool isOwn = path == pathOf(*backup); // then the lock file was deleted with the former backup
        if (!isOwn)
            VN_dbSetDbWriteLock(backup, VN_DBLOCK_GIVE_BACK);
        if (isOwn && !backup->valid) // the database was missing when the program started
            backup->valid = VN_dbDatabaseListChapters(vn_currentDict(), backup, /*quiet=*/1) > 0;
        VN_autosavetime = time(nullptr);
        if (path.empty())
            warn("AutoSave failed: the former backup stands");
        else
            VN_displayStatus(isOwn ? "Scene backed up"
                                   : ("Scene backed up in " + VN_latinFromUtf8(path.string())).c_str());
    }
}
