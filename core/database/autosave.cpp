// Every few minutes the scene is saved into the database named "BACKUP".

#include <fcntl.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

#include <algorithm>
#include <filesystem>
#include <string>

#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile.h"
#include "core/editor_calls.h"
#include "core/system/errors.h"
#include "core/system/event.h"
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

// ---- The files. Whenever the program dies, one whole backup is there

// The user's list may have it with a "/" at the end.
static fs::path placeOf(const VN_DbInfo &database)
{
    const fs::path path = database.path;
    return path.has_filename() ? path : path.parent_path();
}

// A scene's description is the last file that a save writes.
static bool holdsScene(const fs::path &database)
{
    return std::ranges::any_of(VN_latestSceneFiles(database), [&](const auto &scene) {
        return VN_dbDescriptionIsWhole((database / "SCENES" / scene.second).c_str()) != 0;
    });
}

// The descriptions first: what is left of it, should that be cut short, holds no scene.
static void discard(const fs::path &database)
{
    std::error_code ignored;
    fs::remove_all(database / "SCENES", ignored);
    fs::remove_all(database, ignored);
}

// Where the former backup stands for a moment, if at all
static fs::path besides(const fs::path &place)
{
    return place.parent_path() / "BACKUP_TMP";
}

static void bringFormerBack(const fs::path &place)
{
    if (!holdsScene(besides(place)) || holdsScene(place))
        return;
    discard(place);
    std::error_code ignored;
    fs::rename(besides(place), place, ignored);
}

// The former one has the place of the new one then, and goes with it. Not all file systems exchange two folders at once.
static bool takePlace(const fs::path &made, const fs::path &place)
{
    if (renameat2(AT_FDCWD, made.c_str(), AT_FDCWD, place.c_str(), RENAME_EXCHANGE) == 0)
        return true;

    std::error_code none, error;
    discard(besides(place));
    fs::rename(place, besides(place), none);
    fs::rename(made, place, error);
    if (error)
        fs::rename(besides(place), place, none);
    return !error;
}

static bool saveInPlaceOfFormer(const VN_DbInfo &backup)
{
    const fs::path place = placeOf(backup);
    Temporary folder;
    if (!folder.makeFolder(place.parent_path()))
        return false;

    std::string path = folder.path() + "/BACKUP";
    VN_DbInfo made = backup;
    made.path = path.data();
    made.curChap = made.curChapPath = nullptr;
    const bool saved =
        VN_dbCreateExtDatabase(&made) && VN_dbSaveScene(&made, vn_currentDict(), 1, 0, nullptr, 0);
    free(made.curChap);
    free(made.curChapPath);
    if (!saved || !takePlace(path, place))
        return false;
    discard(besides(place));
    return true;
}

// ---- When it is time

// Until the next minute
static void putOff(const char *why)
{
    VN_autosavetime = time(nullptr) + 60 - VN_autosaveperiode;
    warn(why);
}

// File dialogs keep their choice in these two.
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
    VN_autosavetime = std::min(VN_autosavetime, now); // the clock may have been set back since
    if (!VN_backupActive || now < VN_autosavetime + VN_autosaveperiode)
        return;
    const KeptPaths paths;

    VN_cursorChange(VN_CURSOR_BUSY);
    VN_DbInfo *backup = VN_dbDirGetBackupDatabase(&VN_dbdir);
    if (backup)
        bringFormerBack(placeOf(*backup));
    if (!backup) {
        warn("AutoSave Deactivated - no BACKUP database");
        VN_backupActive = 0;
    } else if (!VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE))
        putOff("AutoSave not done: BACKUP database is locked");
    else {
        const bool saved = saveInPlaceOfFormer(*backup);
        if (!saved) // else the lock went with the former one
            VN_dbSetDbWriteLock(backup, VN_DBLOCK_GIVE_BACK);
        if (saved && !backup->valid) // it was missing when the program started
            backup->valid = VN_dbDatabaseListChapters(vn_currentDict(), backup, 1) > 0;
        VN_autosavetime = time(nullptr);
        if (saved)
            VN_displayStatus("Scene backed up");
        else
            warn("AutoSave failed: the former backup stands");
    }
    VN_cursorChange(VN_CURSOR_NORMAL);
}
