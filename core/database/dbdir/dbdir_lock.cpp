#include <errno.h>
#include <fcntl.h>
#include <inttypes.h>
#include <signal.h>
#include <stdio.h>
#include <string.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <sstream>
#include <string>

#include "core/database/dbdir.h"
#include "core/database/listnode.h"
#include "core/geometry/digest.h"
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

// --- the holder of a lock

namespace
{
struct Holder {
    int process = 0;
    std::string machine;
    std::string begin, system; // start of the process, and its machine; older programs don't write them
    bool operator==(const Holder &) const = default;
};
} // namespace

static std::string machine()
{
    char name[256] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

static std::string firstLine(const std::string &path)
{
    std::string line;
    std::getline(std::ifstream(path), line);
    return line;
}

// Identifies the start of a process and of the machine, since process ids are used again
static std::string beginOf(int process)
{
    // The program's name comes second, in brackets, and may contain blanks and brackets.
    const std::string status = firstLine("/proc/" + std::to_string(process) + "/stat"),
                      start = firstLine("/proc/sys/kernel/random/boot_id");
    std::istringstream rest(status.substr(std::min(status.rfind(')'), status.size())));
    std::string ticks;
    constexpr int startTime = 22; // the number of its field
    for (int field = 2; field <= startTime; ++field)
        rest >> ticks;
    return rest && !start.empty() ? start + "/" + ticks : "";
}

// Distinguishes machines with the same name. It is a digest, since the id of a machine is confidential. Empty: the
// machine has no id
static std::string systemNumber()
{
    static const std::string number = [] {
        const std::string machineId = firstLine("/etc/machine-id");
        if (machineId.size() != 32 || machineId.find_first_not_of("0123456789abcdef") != machineId.npos)
            return std::string();
        vn_Digest digest;
        digest.add("VN_DB_LOCK__", 12);
        digest.add(machineId.data(), machineId.size());
        char text[17];
        snprintf(text, sizeof text, "%016" PRIx64, digest.value());
        return std::string(text);
    }();
    return number;
}

static Holder self()
{
    const std::string begin = beginOf(getpid());
    return {int(getpid()), machine(), begin, begin.empty() ? "" : systemNumber()};
}

// Writes the holder into the lock file: a first line for users, and a second one for programs. All users must be able
// to read it, whatever the umask is. False: the disk is full; a lock without these lines would never be removed
static bool writeHolder(int file)
{
    fchmod(file, 0644);

    char date[32];
    const time_t now = time(nullptr);
    struct tm local;
    strftime(date, sizeof date, "%y/%m/%d %H:%M", localtime_r(&now, &local));
    const Holder holder = self();
    return dprintf(file, "Locked by user %s on %s \n%d %s %s %s\n", VN_username, date, holder.process,
                   holder.machine.c_str(), holder.begin.c_str(), holder.system.c_str()) > 0;
}

static Holder readHolder(int file)
{
    char text[1024] = "", name[256] = "", begin[256] = "", system[256] = "";
    Holder holder;
    if (read(file, text, sizeof text - 1) > 0 &&
        sscanf(text, "%*[^\n]\n%d %255s %255s %255s", &holder.process, name, begin, system) >= 2) {
        holder.machine = name;
        holder.begin = begin;
        holder.system = system;
    }
    return holder;
}

// Whether the holder was a process of this machine that is dead, perhaps since before a restart
static bool isStale(const Holder &holder)
{
    if (holder.process <= 0 || holder.machine != machine())
        return false;
    const std::string system = systemNumber();
    if (!holder.system.empty() && !system.empty() && holder.system != system)
        return false; // another machine with the same name, perhaps "localhost"
    const std::string begin = beginOf(holder.process); // empty if this isn't known to other users
    return (kill(holder.process, 0) != 0 && errno == ESRCH) ||
           (!holder.begin.empty() && !begin.empty() && holder.begin != begin);
}

// --- the lock file

constexpr int mostTries = 100;

enum class LockResult { done, taken, impossible };

static LockResult writeLock(const std::string &path)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | O_EXCL, 0644);
    if (file < 0)
        return errno == EEXIST ? LockResult::taken : LockResult::impossible;
    const bool isWritten = writeHolder(file);
    close(file);
    if (!isWritten)
        unlink(path.c_str());
    return isWritten ? LockResult::done : LockResult::impossible;
}

// Creates the lock file; if several processes try this at once, only one succeeds. If the file system allows it, the
// file appears with its lines, since a file without them would stay for ever if the process died before writing them
static LockResult makeLock(const std::string &folder, const std::string &path)
{
    const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0644);
    if (file < 0)
        return writeLock(path);
    if (!writeHolder(file)) {
        close(file);
        return access(path.c_str(), F_OK) == 0 ? LockResult::taken : LockResult::impossible;
    }
    const std::string nameless = "/proc/self/fd/" + std::to_string(file);
    const bool isMade = linkat(AT_FDCWD, nameless.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
    const bool isTaken = !isMade && errno == EEXIST;
    close(file);
    if (isMade)
        return LockResult::done;
    return isTaken ? LockResult::taken : writeLock(path);
}

// Removes the lock if isMeant() accepts its holder. The file is locked meanwhile, since otherwise a new lock with the
// same name could be removed
static bool removeLock(const std::string &path, bool (*isMeant)(const Holder &))
{
    const int file = vn_openRegularFile(path.c_str());
    if (file < 0)
        return false;

    struct stat status;
    flock(file, LOCK_EX); // fails on some network disks
    const bool isRemoved = isMeant(readHolder(file)) && fstat(file, &status) == 0 &&
                           status.st_nlink > 0 && // no other process has removed it meanwhile
                           unlink(path.c_str()) == 0;
    close(file);
    return isRemoved;
}

// Writes the holder's name to VN_dBWorkFnameExt. False: there is no lock, or it can't be read
static bool tellWhoHolds(const std::string &path)
{
    const int file = vn_openRegularFile(path.c_str());
    if (file < 0)
        return false;
    const std::string machine = readHolder(file).machine;
    char line[100] = "";
    if (pread(file, line, sizeof line - 1, 0) <= 0)
        line[0] = 0;
    close(file);
    line[strcspn(line, "\n")] = 0;

    // Empty: its holder is just writing the file.
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s%s%s",
             line[0] ? line : "Lock in progress. (file not readable)", machine.empty() ? "" : "at ",
             machine.c_str());
    return true;
}

// Replaces a lock by force, or one that can't be read, perhaps because it belongs to another user
static void replaceLock(const std::string &folder, const std::string &path)
{
    for (int i = 0; i < mostTries; ++i) { // other processes may take the lock in between
        if (!removeLock(path, [](const Holder &) { return true; }))
            unlink(path.c_str());
        if (makeLock(folder, path) != LockResult::taken)
            return;
    }
}

int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode)
{
    if (!db || !db->path)
        return 0;
    const std::string path = std::string(db->path) + "/VN_DB_LOCK__";
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());

    // Gives back only the process's own lock, since another process may have taken it by force.
    if (mode != VN_DBLOCK_TAKE && mode != VN_DBLOCK_FORCE)
        return removeLock(path, [](const Holder &holder) { return holder == self(); });

    // The lock may be given back while its holder is being read. A lock that can't be read is replaced.
    for (int i = 0; mode == VN_DBLOCK_TAKE && i < mostTries; ++i) {
        if (makeLock(db->path, path) != LockResult::taken)
            return 1; // if no lock can be created, everybody may write
        if (removeLock(path, isStale))
            continue;
        if (tellWhoHolds(path))
            return 0;
    }
    replaceLock(db->path, path);

    return 1;
}
