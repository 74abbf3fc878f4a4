/*
 * Writes a file under a temporary name and gives it the final one only after the stream has been
 * closed without an error. NewFile's constructor decides where the bytes go: into memory, straight
 * to a device or pipe, or into a temporary file. Its keep then closes the stream, and moveInPlace
 * and takeName do the renaming. The other classes are scopes that change this for their own
 * thread. Each kind has a thread-local pointer to its innermost object, which remembers the outer
 * one, so these objects must be destroyed on the same thread in reverse order.
 */
#include "core/system/new_file.h"

#include <errno.h>
#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <new>
#include <vector>

#include "core/system/caught_files.h"
#include "core/system/same_content.h"

// Many small writes cost more than their bytes.
static constexpr size_t bufferSize = 256 << 10;

static thread_local UnlessRepeated *repetition;

UnlessRepeated::UnlessRepeated(std::string path) : older(std::move(path)), outer(repetition)
{
    repetition = this;
}

UnlessRepeated::~UnlessRepeated()
{
    repetition = outer;
}

// Asks this scope first, then the outer ones, and stops at the first match, so only that object
// reports a repetition. The written file must already be closed, or buffered bytes would be absent
// from the comparison.
bool UnlessRepeated::compare(const std::string &written)
{
    isRepeated = !older.empty() && vn_haveSameContent(written, older);
    return isRepeated || (outer && outer->compare(written));
}

static thread_local UnlessTaken *claims;

UnlessTaken::UnlessTaken(std::string wanted) : path(std::move(wanted)), outer(claims)
{
    claims = this;
}

UnlessTaken::~UnlessTaken()
{
    claims = outer;
}

// Looks only at the innermost claim and compares the path as spelled: "./a.hrc" doesn't match a
// claim for "a.hrc".
UnlessTaken *UnlessTaken::of(const char *path)
{
    return claims && claims->path == path ? claims : nullptr;
}

static void removeFiles(const std::vector<std::string> &paths)
{
    for (const std::string &path : paths)
        unlink(path.c_str());
}

static thread_local CaughtFiles *caught;

CaughtFiles::CaughtFiles() : outer(caught)
{
    caught = this;
}

CaughtFiles::~CaughtFiles()
{
    caught = outer;
}

static FILE *openCaught()
{
    const auto append = [](void *into, const char *bytes, size_t count) -> ssize_t {
        try {
            static_cast<CaughtFiles *>(into)->bytes.append(bytes, count);
        } catch (const std::bad_alloc &) { // exceptions must not pass through the C library
            errno = ENOMEM;
            // For stdio, 0 means a failed write. The stream's error state then makes NewFile::keep
            // return false.
            return 0;
        }
        return ssize_t(count);
    };
    // The stream writes into the CaughtFiles object itself, which must therefore outlive it.
    // Several files end up one after another in the same bytes.
    return fopencookie(caught, "w", {nullptr, append, nullptr, nullptr});
}

static thread_local AllOrNone *currentGroup;

AllOrNone::AllOrNone() : outer(currentGroup)
{
    currentGroup = this;
}

// After keep the list is empty, and nothing is deleted here. Without keep, the superfluous files
// stay, as the new ones that should replace them are gone.
AllOrNone::~AllOrNone()
{
    currentGroup = outer;
    removeFiles(made);
}

void AllOrNone::keep(const std::function<bool(const std::string &)> &isNeeded)
{
    made.clear();
    if (isNeeded)
        std::erase_if(superfluous, isNeeded);
    removeFiles(superfluous);
    superfluous.clear();
}

void AllOrNone::removeSuperfluous(const std::vector<std::string> &paths)
{
    if (currentGroup)
        currentGroup->superfluous.insert(currentGroup->superfluous.end(), paths.begin(), paths.end());
    else
        removeFiles(paths);
}

// Follows links: the file behind a link is replaced, and the link stays.
static std::string resolve(const char *path)
{
    char resolved[PATH_MAX];
    // For a file that doesn't exist yet, realpath fails, and the path is used as given.
    return realpath(path, resolved) ? resolved : path;
}

NewFile::NewFile(const char *path)
    : target(caught ? "" : resolve(path)), claim(UnlessTaken::of(path)),
      buffer(caught ? nullptr : new char[bufferSize])
{
    if (caught) {
        stream = openCaught();
        return;
    }

    struct stat older;
    const bool exists = stat(target.c_str(), &older) == 0;
    if (exists && !S_ISREG(older.st_mode)) {
        stream = fopen(target.c_str(), "we");
        return;
    }

    // Finds a taken name before any work is done. Another process can still create the file later,
    // so takeName checks again.
    if (exists && claim) {
        claim->isTaken = true;
        errno = EEXIST;
        return;
    }

    // A rename would replace a read-only file, too, so this is checked here.
    const bool canReplaceOthers = ReplaceOthersFiles::depth > 0 && older.st_mode & S_IWUSR;
    if (exists && !canReplaceOthers && access(target.c_str(), W_OK) != 0)
        return;

    if (!temporary.makeFile(std::filesystem::path(target).parent_path()))
        return;
    // The new file would otherwise lose the permissions of the one it replaces.
    if (exists)
        fchmod(temporary.file(), older.st_mode & 07777);
    // The stream gets a descriptor of its own. The other one holds the lock until the file has its final name.
    const int descriptor = fcntl(temporary.file(), F_DUPFD_CLOEXEC, 0);
    stream = descriptor < 0 ? nullptr : fdopen(descriptor, "w+");
    if (stream)
        setvbuf(stream, buffer.get(), _IOFBF, bufferSize);
}

// Runs before the members are destroyed, which matters because fclose still flushes from buffer.
NewFile::~NewFile()
{
    if (stream)
        fclose(stream);
}

// Writes the names in a folder to the disk.
static void putOnDisk(const std::filesystem::path &folder)
{
    const int opened = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (opened < 0)
        return;
    fsync(opened);
    close(opened);
}

bool NewFile::moveInPlace()
{
    // Must be asked before takeName, after which the file exists in any case. Only new files enter
    // the group's list, since deleting a replaced one would leave neither version.
    const bool isNew = access(target.c_str(), F_OK) != 0;
    // syncfs writes the whole file system, and thus also the files made earlier there, before this
    // name appears.
    if ((waitsForDisk && syncfs(temporary.file()) != 0) || !takeName())
        return false;
    if (waitsForDisk)
        putOnDisk(std::filesystem::path(target).parent_path());
    if (isNew && currentGroup)
        currentGroup->made.push_back(target);
    return true;
}

bool NewFile::takeName()
{
    if (claim) {
        // A link doesn't replace an existing file, as a rename would.
        if (link(temporary.path().c_str(), target.c_str()) == 0)
            return true;
        claim->isTaken = errno == EEXIST;
        if (claim->isTaken)
            return false;
        // This file system has no links.
    }
    if (rename(temporary.path().c_str(), target.c_str()) != 0)
        return false;
    // The temporary name no longer exists after a rename. After a link it does, and keep removes
    // it.
    temporary.release();
    return true;
}

bool NewFile::keepOnDisk()
{
    waitsForDisk = true;
    return keep();
}

bool NewFile::keep()
{
    if (!stream)
        return false;

    // Has to be read before fclose, which ends the stream. fclose can fail as well, when the last
    // buffered bytes don't fit on the disk.
    const bool written = !ferror(stream);
    const bool closed = fclose(stream) == 0;
    stream = nullptr;

    const bool isWhole = written && closed;
    // No temporary file means that the bytes went to a device, a pipe or memory, so there is
    // nothing to rename.
    if (temporary.path().empty())
        return isWhole;

    // A repeated file counts as kept but never gets its name; the next line deletes it.
    const bool isKept = isWhole && ((repetition && repetition->compare(temporary.path())) || moveInPlace());
    temporary.remove();

    return isKept;
}
