// Every few minutes the scene is saved into the database named "BACKUP".

#include <filesystem>
#include <stdio.h>
#include <string>
#include <time.h>

#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scenefile.h"
#include "core/system/errors.h"
#include "core/system/log.h"
#include "core/ui/status.h"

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

void vn_autosaveWhenDue()
{
    if (!VN_backupActive || time(nullptr) < VN_autosavetime + VN_autosaveperiode)
        return;

    VN_cursorChange(VN_CURSOR_BUSY);
    VN_DbInfo *backup = VN_dbDirGetBackupDatabase(&VN_dbdir);
    if (!backup) {
        warn("AutoSave Deactivated - no BACKUP database");
        VN_backupActive = 0;
    } else if (!VN_dbSetDbWriteLock(backup, VN_DBLOCK_TAKE))
        warn("AutoSave not done: BACKUP database is locked");
    else {
        const bool saved = saveInPlaceOfFormer(backup);
        VN_dbSetDbWriteLock(backup, VN_DBLOCK_GIVE_BACK);
        VN_autosavetime = time(nullptr);
        if (saved)
            VN_displayStatus("Scene backuped");
        else
            warn("AutoSave failed: the former backup stands");
    }
    VN_cursorChange(VN_CURSOR_NORMAL);
}
