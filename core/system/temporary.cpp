#include "core/system/temporary.h"

#include <ctype.h>
#include <errno.h>
#include <fcntl.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <mutex>
#include <set>
#include <string_view>

#include "core/system/folder_names.h"

namespace fs = std::filesystem;

static const std::string filePrefix = ".new", folderPrefix = ".lumacast-", lockName = "/.lock";

static std::mutex guard;
static std::set<std::string> held;    // temporary files of this process
static std::set<std::string> visited; // folders that have been cleaned up already

// ---- Leftovers of killed processes

static bool isTemporary(std::string_view name)
{
    return name.starts_with(folderPrefix) ||
           (name.starts_with(filePrefix) && name.size() > filePrefix.size() &&
            isdigit(name[filePrefix.size()]));
}

// Whether a process on another machine may use the file: some networks don't show locks of other machines. Nothing is
// in use for longer than a day.
static bool mayBeHeldElsewhere(const std::string &path, const struct stat &status)
{
    constexpr time_t DAY = 24 * 3600;
    return time(nullptr) - status.st_mtime < DAY && !vn_isOnLocalDisk(path);
}

static void removeUnheld(const std::string &path)
{
    struct stat status;
    if (lstat(path.c_str(), &status) != 0 || status.st_uid != geteuid() || mayBeHeldElsewhere(path, status))
        return;

    const bool isFolder = S_ISDIR(status.st_mode);
    const std::string locked = isFolder ? path + lockName : path;
    const int file = open(locked.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) {
        // A folder without a lock file. If it is empty, its process may be about to lock it, and will create another
        // one. If not, its removal was cut short.
        std::error_code ignored;
        if (rmdir(path.c_str()) != 0 && errno == ENOTEMPTY && !fs::exists(locked, ignored))
            fs::remove_all(path, ignored);
        return;
    }

    // The file is deleted before the lock is released, so a process that waits for the lock sees that the file is gone.
    const bool isLeftover = flock(file, LOCK_EX | LOCK_NB) == 0 && unlink(locked.c_str()) == 0;
    close(file);
    std::error_code ignored;
    if (isLeftover && isFolder)
        fs::remove_all(path, ignored);
}

static void removeLeftovers(const std::string &directory)
{
    {
        const std::lock_guard lock(guard);
        if (held.contains(directory) || !visited.insert(directory).second)
            return;
    }
    std::error_code ignored;
    for (const fs::directory_entry &entry :
         fs::directory_iterator(directory.empty() ? "." : directory, ignored))
        if (isTemporary(entry.path().filename().native()))
            removeUnheld(entry.path());
}

// ---- Creating one

// Locks the file. False: another process took it for a leftover and deleted it before. On disks without locks nothing
// is ever cleaned up. The caller holds `guard` from before the file is created, so that removeAll() finds all files.
bool Temporary::lockFile(const std::string &path, int opened)
{
    flock(opened, LOCK_EX);
    struct stat status;
    if (fstat(opened, &status) == 0 && status.st_nlink == 0) {
        close(opened);
        return false;
    }

    name = path;
    descriptor = opened;
    held.insert(name);
    return true;
}

bool Temporary::makeFile(const std::string &directory)
{
    static std::atomic<int> number{0};

    remove();
    removeLeftovers(directory);
    const std::lock_guard lock(guard);
    for (;;) {
        // On a network disk the name may be taken, by a process with the same number on another machine.
        const std::string path =
            fs::path(directory) / (filePrefix + std::to_string(getpid()) + "_" + std::to_string(++number));
        const int file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file < 0 && errno != EEXIST)
            return false;
        if (file >= 0 && lockFile(path, file))
            return true;
    }
}

bool Temporary::makeFolder(const std::string &directory)
{
    remove();
    removeLeftovers(directory);
    const std::lock_guard lock(guard);
    for (;;) {
        std::string path = fs::path(directory) / (folderPrefix + "XXXXXX");
        if (!mkdtemp(path.data()))
            return false;
        const int file = open((path + lockName).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file < 0 && errno != ENOENT) {
            const int reason = errno;
            rmdir(path.c_str());
            errno = reason;
            return false;
        }
        if (file >= 0 && lockFile(path, file))
            return true;
    }
}

// ---- Removing them

void Temporary::forget()
{
    close(descriptor);
    descriptor = -1;
    held.erase(name);
    name.clear();
}

void Temporary::release()
{
    if (name.empty())
        return;

    const std::lock_guard lock(guard);
    forget();
}

void Temporary::remove()
{
    if (name.empty())
        return;

    const int reason = errno; // callers still need it to report a failure
    const std::lock_guard lock(guard);
    std::string path;
    held.erase(name);
    path.swap(name); // a copy might need memory, and there may be none
    forget();        // first closes the file: on network disks an open file can't be deleted
    std::error_code ignored;
    if (unlink(path.c_str()) != 0)
        fs::remove_all(path, ignored);
    errno = reason;
}

void Temporary::removeAll()
{
    guard.lock(); // for good, so that no further ones are created
    std::error_code ignored;
    for (const std::string &path : held)
        for (int attempt = 0; attempt < 100 && fs::exists(path, ignored); attempt++)
            fs::remove_all(path, ignored); // may fail while other processes still write into it
}
