#include <errno.h>
#include <fcntl.h>
#include <glob.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/system/new_file.h"
#include "core/system/process.h"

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

int VN_dbSetFileLock(const char *path, int lock)
{
    const int mode = VN_dbGetFileAccess(path) & 07777;
    if (!VN_dbGetFileAccess(path))
        return 0;
    return chmod(path, lock ? mode & ~0222 : mode | 0222) == 0;
}

// The bit of the file, not the power of the user: an administrator keeps locked files too.
static bool isLocked(const char *path)
{
    return !(VN_dbGetFileAccess(path) & 0200);
}

int VN_dbSystemCommand(const char *program, const char *const *args, int background)
{
    // The shell gets the words ready made, and leaves a program behind that nobody waits for.
    std::vector<const char *> words;
    if (background)
        words = {"/bin/sh", "-c", "\"$0\" \"$@\" &"};
    words.push_back(program);
    for (; args && *args; ++args)
        words.push_back(*args);
    words.push_back(nullptr);

    return VN_runProgram(words.data());
}

static bool copyFile(const std::string &source, const std::string &target)
{
    const bool fresh = access(target.c_str(), F_OK) != 0;
    const int from = open(source.c_str(), O_RDONLY | O_CLOEXEC);
    if (from < 0)
        return false;

    NewFile copy(target.c_str());
    struct stat status, made;
    bool whole = copy.file() && fstat(from, &status) == 0 && fstat(fileno(copy.file()), &made) == 0;

    // A new file takes over what the user's mask leaves of the permissions: a locked element stays locked.
    if (whole && fresh)
        fchmod(fileno(copy.file()), status.st_mode & (made.st_mode | (made.st_mode & 0444) >> 2) & 0777);

    char buffer[1 << 16];
    ssize_t got = 0;
    while (whole && (got = read(from, buffer, sizeof buffer)) > 0)
        whole = fwrite(buffer, 1, got, copy.file()) == size_t(got);
    close(from);

    return whole && got == 0 && copy.keep();
}

// Between two file systems a move is a copy that keeps its time: the latest scene is told by it.
static bool moveFile(const std::string &source, const std::string &target)
{
    if (rename(source.c_str(), target.c_str()) == 0)
        return true;
    if (errno != EXDEV || !copyFile(source, target))
        return false;

    struct stat status;
    if (stat(source.c_str(), &status) == 0) {
        const timespec times[2] = {status.st_atim, status.st_mtim};
        utimensat(AT_FDCWD, target.c_str(), times, 0);
    }
    return unlink(source.c_str()) == 0;
}

// "host:path" is read once more by a shell at the other end.
static std::string forFarShell(const std::string &path)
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
        const std::string from = forFarShell(source), to = forFarShell(target);
        const char *const args[] = {"--", from.c_str(), to.c_str(), nullptr};
        return VN_dbSystemCommand("rcp", args, 0) == 0;
    }

    struct stat from, to;
    if (stat(source.c_str(), &from) != 0 || !S_ISREG(from.st_mode))
        return false;
    if (stat(target.c_str(), &to) == 0 && S_ISDIR(to.st_mode))
        target += "/" + std::string(VN_dbfilenameRemovePath(source.c_str()));

    // Neither onto itself nor over a locked file.
    if (stat(target.c_str(), &to) == 0) {
        const bool same = from.st_dev == to.st_dev && from.st_ino == to.st_ino;
        if (same || isLocked(target.c_str()))
            return false;
    }
    return copy ? copyFile(source, target) : moveFile(source, target);
}

std::vector<std::string> matchFiles(const char *pattern)
{
    const char *name = strrchr(pattern, '/') ? strrchr(pattern, '/') + 1 : pattern;
    if (!strchr(name, '*') || access(pattern, F_OK) == 0)
        return {pattern};

    // Only a star in the name itself is a wildcard.
    std::string literal;
    for (const char *at = pattern; *at; ++at) {
        if (strchr("?[\\", *at) || (*at == '*' && at < name))
            literal += '\\';
        literal += *at;
    }

    glob_t found = {};
    std::vector<std::string> files;
    if (glob(literal.c_str(), 0, nullptr, &found) == 0)
        files.assign(found.gl_pathv, found.gl_pathv + found.gl_pathc);
    globfree(&found);

    return files;
}

int VN_dbFileMove(const char *source, const char *dest, int copy, int remote, int checkWrite)
{
    const std::vector<std::string> files = remote ? std::vector<std::string>{source} : matchFiles(source);
    bool done = !files.empty();
    for (const std::string &file : files) {
        const bool refused = !copy && checkWrite && isLocked(file.c_str());
        done = !refused && transferFile(file, dest, copy, remote) && done;
    }
    return done;
}

// "car-wheel.3-0.hrc" has the icon "car-wheel.icn". Empty when the name lacks its two dots.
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
    return VN_dbFileMove(from.c_str(), to.c_str(), copy, remote, 1);
}

// Frames are "car.12.pic". What has one more dot between belongs to another sequence.
static bool isFrame(std::string_view name, std::string_view sequence, std::string_view ending)
{
    if (name.size() <= sequence.size() + ending.size() || !name.starts_with(sequence) ||
        !name.ends_with(ending))
        return false;
    name.remove_prefix(sequence.size());
    name.remove_suffix(ending.size());
    return name.find('.') == name.npos;
}

static int deleteSequence(const std::string &path, const std::string &ending)
{
    const size_t name = path.rfind('/') + 1;
    const std::string directory = path.substr(0, name), sequence = path.substr(name);

    std::vector<std::string> frames;
    const FileScan scan{.root = directory, .match = FileMatch::suffix};
    scanFiles(scan, [&](const FoundFile &file) {
        if (isFrame(file.name, sequence, ending))
            frames.push_back(directory + file.name);
    });

    bool removed = !frames.empty();
    for (const std::string &frame : frames)
        removed = unlink(frame.c_str()) == 0 && removed;

    return removed;
}

int VN_dbfileDelete(VN_DbInfo *db, VN_ElemList *list, __VN_Elem *elem, int addSuffix, int allFrames)
{
    const VN_DbListNode *node = elem->listNode;
    if (!node || !node->fullName)
        return 0;

    std::string path;
    if (list->kind == VN_STORED_OUTSIDE)
        path = (list->outsideDir ? list->outsideDir : "") + std::string("/");
    else
        path = db->curChapPath ? db->curChapPath : "";
    path += node->subdir ? node->subdir : "";
    path += node->fullName;

    const char *suffix = addSuffix ? VN_dbInfoGetSuffix(db, list->name) : nullptr;
    const std::string ending = suffix ? std::string(".") + suffix : "";
    if (allFrames)
        return deleteSequence(path, ending);

    path += ending;
    if (isLocked(path.c_str()))
        return -1;
    return unlink(path.c_str()) == 0;
}
