#include <errno.h>
#include <fcntl.h>
#include <signal.h>
#include <stdio.h>
#include <string.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <string>

#include "core/database/dbdir.h"
#include "core/database/listnode.h"
#include "core/system/process.h"
#include "core/system/read_file.h"

int VN_dbDatabaseCheckAccess(VN_DbInfo *db, int mode)
{
    return db->path && access(db->path, mode) == 0;
}

int VN_dbChapterCheckAccess(VN_DbInfo *db, int mode)
{
    return db->curChapPath && access(db->curChapPath, mode) == 0;
}

static std::string machine()
{
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

// Everybody must be able to read who holds the lock, whatever the user's mask. The second line is for the programs.
static void tellHolder(int file)
{
    fchmod(file, 0644);

    char date[32];
    const time_t now = time(nullptr);
    struct tm local;
    strftime(date, sizeof date, "%y/%m/%d %H:%M", localtime_r(&now, &local));
    dprintf(file, "Locked by user %s on %s \n%d %s\n", VN_username, date, int(getpid()), machine().c_str());
}

static bool writeLock(const std::string &path, int flags)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | flags, 0644);
    if (file < 0)
        return false;
    tellHolder(file);
    close(file);
    return true;
}

// Where the file system can do it, the lock comes with its lines: one without them, of a process that died meanwhile, would stay
// for good. False: somebody has it, or it can't be made
static bool makeLock(const std::string &folder, const std::string &path)
{
    const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0644);
    if (file < 0)
        return writeLock(path, O_EXCL);
    tellHolder(file);
    const std::string nameless = "/proc/self/fd/" + std::to_string(file);
    const bool isMade = linkat(AT_FDCWD, nameless.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
    const bool isTaken = !isMade && errno == EEXIST;
    close(file);
    return isMade || (!isTaken && writeLock(path, O_EXCL));
}

// The lock of a process of this machine that has died goes. True: it did
static bool removeLeftLock(const std::string &path)
{
    const int file = vn_openRegularFile(path.c_str());
    if (file < 0)
        return false;

    char text[512] = "", name[256] = "";
    int process = 0;
    struct stat status;
    const bool isLeft = flock(file, LOCK_EX) == 0 && read(file, text, sizeof text - 1) > 0 &&
                        sscanf(text, "%*[^\n]\n%d %255s", &process, name) == 2 && name == machine() &&
                        process > 0 && kill(process, 0) != 0 && errno == ESRCH && fstat(file, &status) == 0 &&
                        status.st_nlink > 0; // nobody else was faster
    const bool isRemoved = isLeft && unlink(path.c_str()) == 0;
    close(file);
    return isRemoved;
}

static void readHolder(const std::string &path)
{
    char line[100] = "";
    FILE *file = vn_openToRead(path.c_str());
    if (file) {
        if (!fgets(line, sizeof line, file))
            line[0] = 0;
        fclose(file);
    }
    line[strcspn(line, "\n")] = 0;

    // Empty: the other one is just writing it.
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s",
             line[0] ? line : "Lock in progress. (file not readable)");
}

int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode)
{
    if (!db || !db->path)
        return 0;
    const std::string path = std::string(db->path) + "/VN_DB_LOCK__";
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());

    if (mode != VN_DBLOCK_TAKE && mode != VN_DBLOCK_FORCE)
        return VN_dbCheckFileExistence(path.c_str()) && unlink(path.c_str()) == 0;

    // Only one of two who ask at the same time makes the file.
    if (mode == VN_DBLOCK_TAKE) {
        if (makeLock(db->path, path) || (removeLeftLock(path) && makeLock(db->path, path)))
            return 1;
        if (VN_dbCheckFileExistence(path.c_str())) {
            readHolder(path);
            return 0;
        }
    }

    // By force, or in place of a lock that nobody can read. The file may be another user's.
    unlink(path.c_str());
    writeLock(path, O_TRUNC);

    return 1;
}
