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
static std::set<std::string> held;    // by this process
static std::set<std::string> visited; // directories where nothing is left over

// ---- What is left over

static bool isTemporary(std::string_view name)
{
    return name.starts_with(folderPrefix) ||
           (name.starts_with(filePrefix) && name.size() > filePrefix.size() &&
            isdigit(name[filePrefix.size()]));
}

// By another machine, whose locks some networks don't tell. What it works on is hardly a day old.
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
        // An empty one: its maker may be about to lock it, and then makes another. Else its removal was cut short.
        std::error_code ignored;
        if (rmdir(path.c_str()) != 0 && errno == ENOTEMPTY && !fs::exists(locked, ignored))
            fs::remove_all(path, ignored);
        return;
    }

    // The file goes before the lock: who waits for the lock then sees that it came too late.
    const bool isLeft = flock(file, LOCK_EX | LOCK_NB) == 0 && unlink(locked.c_str()) == 0;
    close(file);
    std::error_code ignored;
    if (isLeft && isFolder)
        fs::remove_all(path, ignored);
}

static void tidy(const std::string &directory)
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

// ---- Making one

// False: it was taken for a left one before it was locked. Where there are no locks, nothing is ever tidied.
// The caller has the guard since before it made the file, so that removeAll() misses none.
bool Temporary::hold(const std::string &path, int opened)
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
    tidy(directory);
    const std::lock_guard lock(guard);
    for (;;) {
        // Another machine may have a process of the same number.
        const std::string path =
            fs::path(directory) / (filePrefix + std::to_string(getpid()) + "_" + std::to_string(++number));
        const int file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file < 0 && errno != EEXIST)
            return false;
        if (file >= 0 && hold(path, file))
            return true;
    }
}

bool Temporary::makeFolder(const std::string &directory)
{
    remove();
    tidy(directory);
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
        if (file >= 0 && hold(path, file))
            return true;
    }
}

// ---- Its end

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

    const int reason = errno; // who gives up has still to tell why
    const std::lock_guard lock(guard);
    std::string path;
    held.erase(name);
    path.swap(name); // there may be no memory for another one
    forget();        // over a network, a file that is open stays
    std::error_code ignored;
    if (unlink(path.c_str()) != 0)
        fs::remove_all(path, ignored);
    errno = reason;
}

void Temporary::removeAll()
{
    guard.lock(); // for good: nobody makes another one
    std::error_code ignored;
    for (const std::string &path : held)
        for (int attempt = 0; attempt < 100 && fs::exists(path, ignored); attempt++)
            fs::remove_all(path, ignored); // others may still write into it
}
