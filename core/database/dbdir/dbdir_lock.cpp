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

// --- who holds a lock

namespace
{
struct Holder {
    int process = 0;
    std::string machine;
    std::string begin, system; // of the process, and where it runs; older programs don't tell them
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

// When a process began, after which start of the machine. Numbers of processes come again
static std::string beginOf(int process)
{
    // The program's name comes second, in brackets, and may have blanks and brackets itself.
    const std::string status = firstLine("/proc/" + std::to_string(process) + "/stat"),
                      start = firstLine("/proc/sys/kernel/random/boot_id");
    std::istringstream rest(status.substr(std::min(status.rfind(')'), status.size())));
    std::string ticks;
    for (int field = 2; field <= 22; ++field)
        rest >> ticks;
    return rest && !start.empty() ? start + "/" + ticks : "";
}

// Tells machines of one name apart. Their own numbers are nobody else's business: this one is made of it. Empty: it has none
static std::string systemNumber()
{
    static const std::string number = [] {
        const std::string own = firstLine("/etc/machine-id");
        if (own.size() != 32 || own.find_first_not_of("0123456789abcdef") != own.npos)
            return std::string();
        vn_Digest digest;
        digest.add("VN_DB_LOCK__", 12);
        digest.add(own.data(), own.size());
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

// Everybody must be able to read who holds the lock, whatever the user's mask. The second line is for the programs. False: the
// disk is full. Without its lines nobody would know whose lock it is, and it would stay for good
static bool tellHolder(int file)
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

// A process of this machine that has died, perhaps before a restart
static bool isLeft(const Holder &holder)
{
    if (holder.process <= 0 || holder.machine != machine())
        return false;
    const std::string system = systemNumber();
    if (!holder.system.empty() && !system.empty() && holder.system != system)
        return false; // another machine of the same name, "localhost" perhaps
    const std::string begin = beginOf(holder.process); // empty where others may not know
    return (kill(holder.process, 0) != 0 && errno == ESRCH) ||
           (!holder.begin.empty() && !begin.empty() && holder.begin != begin);
}

// --- the file

constexpr int mostTries = 100;

enum class Made { done, taken, impossible };

static Made writeLock(const std::string &path)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | O_EXCL, 0644);
    if (file < 0)
        return errno == EEXIST ? Made::taken : Made::impossible;
    const bool isTold = tellHolder(file);
    close(file);
    if (!isTold)
        unlink(path.c_str());
    return isTold ? Made::done : Made::impossible;
}

// Only one of several who ask at the same time makes it. Where the file system can do it, the lock comes with its lines: one
// without them, of a process that died meanwhile, would stay for good
static Made makeLock(const std::string &folder, const std::string &path)
{
    const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0644);
    if (file < 0)
        return writeLock(path);
    if (!tellHolder(file)) {
        close(file);
        return access(path.c_str(), F_OK) == 0 ? Made::taken : Made::impossible;
    }
    const std::string nameless = "/proc/self/fd/" + std::to_string(file);
    const bool isMade = linkat(AT_FDCWD, nameless.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0;
    const bool isTaken = !isMade && errno == EEXIST;
    close(file);
    return isMade ? Made::done : isTaken ? Made::taken : writeLock(path);
}

// Removes the lock if its holder is one of those. Whoever removes one holds the file meanwhile: else it might be the next
// lock of that name that goes
static bool removeLock(const std::string &path, bool (*isMeant)(const Holder &))
{
    const int file = vn_openRegularFile(path.c_str());
    if (file < 0)
        return false;

    struct stat status;
    flock(file, LOCK_EX); // some networks can't
    const bool isRemoved = isMeant(readHolder(file)) && fstat(file, &status) == 0 &&
                           status.st_nlink > 0 && // nobody else was faster
                           unlink(path.c_str()) == 0;
    close(file);
    return isRemoved;
}

// False: there is none, or nobody may read it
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

    // Empty: the other one is just writing it.
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s%s%s",
             line[0] ? line : "Lock in progress. (file not readable)", machine.empty() ? "" : "at ",
             machine.c_str());
    return true;
}

// By force, or in place of a lock that nobody can read, perhaps another user's
static void replaceLock(const std::string &folder, const std::string &path)
{
    for (int i = 0; i < mostTries; ++i) { // others may take it in between, and lose it, too
        if (!removeLock(path, [](const Holder &) { return true; }))
            unlink(path.c_str());
        if (makeLock(folder, path) != Made::taken)
            return;
    }
}

int VN_dbSetDbWriteLock(VN_DbInfo *db, int mode)
{
    if (!db || !db->path)
        return 0;
    const std::string path = std::string(db->path) + "/VN_DB_LOCK__";
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", path.c_str());

    // Another one may have taken it by force since.
    if (mode != VN_DBLOCK_TAKE && mode != VN_DBLOCK_FORCE)
        return removeLock(path, [](const Holder &holder) { return holder == self(); });

    // It may be given back while one looks who has it. A lock that can't be read stays.
    for (int i = 0; mode == VN_DBLOCK_TAKE && i < mostTries; ++i) {
        if (makeLock(db->path, path) != Made::taken)
            return 1; // where none can be made, nobody is kept away
        if (removeLock(path, isLeft))
            continue;
        if (tellWhoHolds(path))
            return 0;
    }
    replaceLock(db->path, path);

    return 1;
}
