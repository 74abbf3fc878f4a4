#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/read_file.h"

int VN_dbCheckFileExistence(const char *path)
{
    return path && access(path, R_OK) == 0;
}

int VN_dbGetFileAccess(const char *path)
{
    struct stat status;
    return path && stat(path, &status) == 0 ? status.st_mode & 0xFFFF : 0;
}

void VN_dbFileAccessDump(int mode)
{
    printf(" File acces = %X  [", (unsigned)mode);
    for (int bit = 15; bit >= 0; --bit)
        printf("%d", mode >> bit & 1);
    printf("]\n");
}

// Write permissions that the umask allows. It is read from /proc, since umask() would change it for other threads
static int allowedWriters()
{
    int mask = 022;
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("Umask:"))
            mask = (int)strtol(line.c_str() + strlen("Umask:"), nullptr, 8);
    return 0222 & ~mask;
}

int VN_dbSetFileLock(const char *path, int lock)
{
    const int mode = VN_dbGetFileAccess(path) & 07777;
    if (!VN_dbGetFileAccess(path))
        return 0;
    // Users who may not read the file don't get permission to write to it.
    const int writers = 0200 | (allowedWriters() & (mode & 0444) >> 1);
    return chmod(path, lock ? mode & ~0222 : mode | writers) == 0;
}

// Checks only the file's permission, so that locked files are also safe from an administrator.
static bool isLocked(const char *path)
{
    return !(VN_dbGetFileAccess(path) & 0200);
}

int VN_dbSystemCommand(const char *program, const char *const *args, int background)
{
    // The shell gets the finished words, and starts the program without waiting for it.
    std::vector<const char *> words;
    if (background)
        words = {"/bin/sh", "-c", "\"$0\" \"$@\" &"};
    words.push_back(program);
    for (; args && *args; ++args)
        words.push_back(*args);
    words.push_back(nullptr);

    return VN_runProgram(words.data());
}

// When copyFile returns. If the source will be deleted, the copy has to be on the disk first, or a power cut
// could destroy both
enum CopyEnd { WHEN_WRITTEN, WHEN_ON_DISK };

static bool copyFile(const std::string &source, const std::string &target, CopyEnd end)
{
    const bool isNew = access(target.c_str(), F_OK) != 0;
    const int from = vn_openRegularFile(source.c_str());
    if (from < 0)
        return false;

    NewFile copy(target.c_str());
    struct stat status, made;
    bool isWhole = copy.file() && fstat(from, &status) == 0 && fstat(fileno(copy.file()), &made) == 0;

    // A new file gets the source's permissions as far as the umask allows, so locked elements stay locked. If an older
    // file is replaced, its permissions stay, but the copy never gets more readers than the source.
    if (isWhole)
        fchmod(fileno(copy.file()), isNew
                                        ? status.st_mode & (made.st_mode | (made.st_mode & 0444) >> 2) & 0777
                                        : made.st_mode & (status.st_mode | 0333) & 07777);

    char buffer[1 << 16];
    ssize_t bytesRead = 0;
    while (isWhole && (bytesRead = read(from, buffer, sizeof buffer)) > 0)
        isWhole = fwrite(buffer, 1, bytesRead, copy.file()) == size_t(bytesRead);
    close(from);

    return isWhole && bytesRead == 0 && (end == WHEN_ON_DISK ? copy.keepOnDisk() : copy.keep());
}

// A move between two file systems copies the file and keeps its time, which decides which scene is the latest.
static bool moveFile(const std::string &source, const std::string &target)
{
    if (rename(source.c_str(), target.c_str()) == 0)
        return true;
    if (errno != EXDEV || !copyFile(source, target, WHEN_ON_DISK))
        return false;

    struct stat status;
    if (stat(source.c_str(), &status) == 0) {
        const timespec times[2] = {status.st_atim, status.st_mtim};
        utimensat(AT_FDCWD, target.c_str(), times, 0);
    }
    return unlink(source.c_str()) == 0;
}

// The part after "host:" is interpreted by a shell on the other machine, so it is quoted.
static std::string quotedForRemoteShell(const std::string &path)
{
    const size_t colon = path.find(':');
    if (colon == path.npos || path.find('/') < colon)
        return path;

    std::string quoted = path.substr(0, colon + 1);
    for (const char character : path.substr(colon + 1)) {
        if (!isalnum((unsigned char)character) && !strchr("_./-*", character))
            quoted += '\\';
        quoted += character;
    }
    return quoted;
}

static bool transferFile(const std::string &source, std::string target, bool copy, bool remote)
{
    if (remote && copy) {
        const std::string from = quotedForRemoteShell(source), to = quotedForRemoteShell(target);
        const char *const args[] = {"--", from.c_str(), to.c_str(), nullptr};
        return VN_dbSystemCommand("rcp", args, /*background=*/0) == 0;
    }

    struct stat from, to;
    if (stat(source.c_str(), &from) != 0 || !S_ISREG(from.st_mode))
        return false;
    if (stat(target.c_str(), &to) == 0 && S_ISDIR(to.st_mode))
        target += "/" + std::string(VN_dbfilenameRemovePath(source.c_str()));

    // Refuses to copy a file onto itself or onto a locked file.
    if (stat(target.c_str(), &to) == 0) {
        const bool isSame = from.st_dev == to.st_dev && from.st_ino == to.st_ino;
        if (isSame || isLocked(target.c_str()))
            return false;
    }
    return copy ? copyFile(source, target, WHEN_WRITTEN) : moveFile(source, target);
}

int VN_dbFileMove(const char *source, const char *dest, int copy, int remote, int checkWrite)
{
    const bool isRefused = !remote && !copy && checkWrite && isLocked(source);
    return !isRefused && transferFile(source, dest, copy, remote);
}

// "car-wheel.3-0.hrc" has the icon "car-wheel.icn". Empty: the name has fewer than two dots.
static std::string iconPath(std::string path)
{
    const size_t slash = path.rfind('/');
    const size_t name = slash == path.npos ? 0 : slash + 1;
    for (int i = 0; i < 2; ++i) {
        const size_t dot = path.rfind('.');
        if (dot == path.npos || dot < name)
            return "";
        path.resize(dot);
    }
    return path + ".icn";
}

int VN_dbFileMoveIcon(const char *source, const char *dest, int copy, int remote)
{
    const std::string from = iconPath(source), to = iconPath(dest);
    if (from.empty() || to.empty() || access(from.c_str(), F_OK) != 0)
        return 1;
    return VN_dbFileMove(from.c_str(), to.c_str(), copy, remote, /*checkWrite=*/1);
}

int VN_dbfileDelete(VN_DbInfo *db, VN_ElemList *list, __VN_Elem *elem, int addSuffix, int allFrames)
{
    if (!elem->listNode || !elem->listNode->fullName)
        return 0;

    std::vector<std::string> files;
    for (__VN_Elem *frame : allFrames ? vn_dbElementsOfRow(list, elem) : std::vector{elem}) {
        char name[sizeof VN_dBWorkFname], fullName[sizeof VN_dBWorkFname];
        vn_dbMElemBuildName(db, list, /*chapter=*/0, frame, name, fullName);
        files.push_back(addSuffix ? fullName : name);
    }
    // If one frame of a sequence is locked, nothing is deleted.
    if (std::ranges::any_of(files, [](const std::string &file) { return isLocked(file.c_str()); }))
        return -1;

    bool isRemoved = true;
    for (const std::string &file : files)
        isRemoved = unlink(file.c_str()) == 0 && isRemoved;
    return isRemoved;
}
