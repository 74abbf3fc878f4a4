// Every few minutes the scene is saved into the database named "BACKUP".

#include <filesystem>
#include <stdio.h>
#include <string>
#include <time.h>

#include "core/database/autosave.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/editor_calls.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/status.h"
#include "platform/gl/gl.h"
#include "platform/gl/wake.h"

int32_t VN_backupActive = 0;
int32_t VN_autosaveperiode = 0;
int64_t VN_autosavetime = 0;

static void warn(const char *text)
{
    VN_statusDisplayMessage(text, VN_SEVERITY_WARNING);
}

// The former backup stays until the new one is whole. The lock lies in the database and goes away with it.
static bool saveInPlaceOfFormer(VN_DbInfo *backup)
{
    const std::string place = backup->path;
    const std::string leftOver = std::filesystem::path(place).parent_path() / "BACKUP_TMP";
    VN_dbDeleteExtDatabase(leftOver.c_str());
    if (VN_dbRenameExtDatabase(backup, "BACKUP_TMP"))
        return false;
    const std::string former = VN_dBWorkFname;

    if (VN_dbCreateExtDatabase(backup) && VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE) &&
        VN_dbSaveScene(backup, vn_currentDict(), 1, 0, nullptr, 0)) {
        VN_dbDeleteExtDatabase(former.c_str());
        return true;
    }
    VN_dbDeleteExtDatabase(place.c_str());
    rename(former.c_str(), place.c_str());
    return false;
}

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

void vn_autosaveWhileIdle()
{
    if (!VN_backupActive || vn_saveUnderWay() || gl::qtest())
        return;
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (vn_isPressed(button))
            return;
    vn_autosaveWhenDue();
    gl::wakeAfter(double(VN_autosavetime + VN_autosaveperiode - time(nullptr)) + 0.1);
}

void vn_autosaveWhenDue()
{
    if (!VN_backupActive || time(nullptr) < VN_autosavetime + VN_autosaveperiode)
        return;
    const KeptPaths paths;

    VN_cursorChange(VN_CURSOR_BUSY);
    VN_DbInfo *backup = VN_dbDirGetBackupDatabase(&VN_dbdir);
    if (!backup) {
        warn("AutoSave Deactivated - no BACKUP database");
        VN_backupActive = 0;
    } else if (!VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE))
        putOff("AutoSave not done: BACKUP database is locked");
    else {
        const bool saved = saveInPlaceOfFormer(backup);
        VN_dbSetDbWriteLock(backup, VN_DBLOCK_GIVE_BACK);
        VN_autosavetime = time(nullptr);
        if (saved)
            VN_displayStatus("Scene backed up");
        else
            warn("AutoSave failed: the former backup stands");
    }
    VN_cursorChange(VN_CURSOR_NORMAL);
}
